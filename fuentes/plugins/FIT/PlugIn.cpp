// Reads and writes the tracks of sports devices.
#include "plugins/FIT/Fit.h"
#include "plugins/common/Files.h"
#include "plugins/common/Host.h"

int VarnoPlugIn_VersionPriv() { return 1; }
const char* VarnoPlugIn_VersionStr() { return "VarnoGPS FIT Plug-In, version 1.00"; }
// 1008 is PLUGIN_TYPE_Track plus PLUGIN_TYPE_Writable: tracks that can also be saved.
const char* VarnoPlugIn_GetTipoArchivos() { return "1008|FIT Tracks|fit|"; }

// The host calls through a C interface, so a decoding exception is turned into an error text here
// and doesn't cross the boundary.
bool VarnoPlugIn_Read_Track2(const char* path, TDataLoaderPlugIn* loader, TStringPlugIn* err) try {
    const std::optional<std::string> file = ReadWholeFile(path);
    if (!file) return Fail(err, WithFile("Error opening file", path));
    std::string error;
    return fit::ReadTrack(*file, *loader, error) || Fail(err, WithFile(error, path));
} catch (const std::exception& e) {
    return Fail(err, WithFile("Exception decoding file: " + std::string(e.what()) + "\n", path));
}

bool VarnoPlugIn_Save_Track_Open(const char* path, TDataHeaderPlugIn*, TDataLoaderPlugIn* loader,
                                 TStringPlugIn* err) {
    auto writer = std::make_unique<fit::Writer>();
    if (!writer->Open(path)) return Fail(err, WithFile("Error opening file test.fit", path));
    // The loader's raw pointer owns the writer from here until VarnoPlugIn_Save_Track_Close takes
    // it back. After a failed open the handle is left as it was.
    loader->handle = writer.release();
    return true;
}

bool VarnoPlugIn_Save_Track_NewPoint(TDataLoaderPlugIn* loader, TDataPointPlugIn* point) {
    if (!loader->handle) return false;
    static_cast<fit::Writer*>(loader->handle)->Add(*point);
    return true;
}

bool VarnoPlugIn_Save_Track_Close(TDataLoaderPlugIn* loader) {
    // The writer is deleted on return, whether or not Close succeeds. With the handle cleared, a
    // second call answers false.
    const std::unique_ptr<fit::Writer> writer(static_cast<fit::Writer*>(loader->handle));
    loader->handle = nullptr;
    return writer && writer->Close();
}
