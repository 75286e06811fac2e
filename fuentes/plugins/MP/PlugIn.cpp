// Reads vector maps in the Polish text format.
#include <memory>

#include "files/folders/SafePaths.h"
#include "plugins/MP/MapReader.h"
#include "plugins/common/Files.h"
#include "plugins/common/Text.h"

namespace {

constexpr const char* kCannotSave =
    "This MP plugin cannot save maps. This will be available in future versions.";

bool OpenText(TFicheroZKV& file, const char* path, TStringPlugIn* err) {
    return file.Abre(path, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text) ||
           Fail(err, std::string("VarnoPlugIn_MP could not open file ") + path);
}

// Searches from the file's current position and keeps WGS84 if the header names no datum. The
// search ends at an empty line, at the section after the header or after 1000 lines.
std::string DatumOf(TFicheroZKV& file) {
    constexpr int kLinesSearched = 1000;
    std::string datum = "WGS84";
    bool inHeader = false;
    DString line;
    for (int i = 0; i < kLinesSearched; i++) {
        file.get_linea(line);
        const std::string_view t = line.View();
        if (t.empty() || (inHeader && t[0] == '[')) break;
        if (inHeader && t.starts_with("Datum=")) datum = text::After(t, "=");
        // Set after the test for '[' above, or the header's own line would end the search.
        inHeader |= t == "[IMG ID]";
    }
    return datum == "W84" ? "WGS84" : datum;  // as the format's editors write it
}

}  // namespace

int VarnoPlugIn_VersionPriv() { return 1; }
const char* VarnoPlugIn_VersionStr() { return "MP Polish Format maps Plug-In, version 2.03"; }
const char* VarnoPlugIn_GetTipoArchivos() {
    return "6|MP Vector Maps (Polish Format)|mp|2|MP Vector Maps (Polish Format)|mp|";
}

bool VarnoPlugIn_Open_Vector_Map(const char* path, TVectorMapPlugIn* map, TStringPlugIn* err) {
    if (map->create) return Fail(err, kCannotSave);
    auto file = std::make_unique<TFicheroZKV>();
    if (!OpenText(*file, path, err)) return false;
    // From here the map owns the file, and VarnoPlugIn_Close_Vector_Map deletes it. If opening
    // fails, the unique_ptr frees it and the handle is left as it was.
    map->handle = file.release();
    map->randomAccess = false;
    map->typeFamily = PLUGIN_FAMILY_Garmin;
    return true;
}

bool VarnoPlugIn_Read_Vector_Map3(TVectorMapPlugIn* map, TReadVectorMapPlugIn* host, TStringPlugIn* err,
                                  TMonitorProcessPlugIn2* monitor) {
    if (!map->handle) return false;
    TFicheroZKV& file = *static_cast<TFicheroZKV*>(map->handle);
    // Rewinding lets the host read the same open map more than once; each call has a new
    // MapReader, so the counts of maps and lines start again.
    file.Posicionate(0);
    VectorSink sink(*host);
    std::string error;
    const TTablaCapas* layers = TTablaCapas::Init(
        LayerTablePath(map->programFolder, host->configuration, "Garmin/LayersGarminPlugin.xml"), sink,
        error);
    // Without a layer table nothing is read, and the host gets the message that Init left in
    // error.
    return (layers && MapReader(*layers, sink).Read(file, Progress(monitor), error)) || Fail(err, error);
}

bool VarnoPlugIn_Close_Vector_Map(TVectorMapPlugIn* map, TStringPlugIn*) {
    delete static_cast<TFicheroZKV*>(map->handle);
    // A second close then deletes null, which does nothing, and a read after closing returns
    // false.
    map->handle = nullptr;
    return true;
}

// A file is only ever open for reading. These two let the host come as far as the refusal to create one.
bool VarnoPlugIn_Add_Layer(TVectorMapPlugIn*, TLineAttributesPlugIn*, TStringPlugIn*) { return true; }
bool VarnoPlugIn_Add_Poliline_Vector_Map(TVectorMapPlugIn*, TLineAttributesPlugIn*, int, TVectorPointPlugIn*,
                                         TStringPlugIn* err) {
    return Fail(err, kCannotSave);
}

bool VarnoPlugIn_Lee_Calibracion(const char* path, TStringPlugIn* calibration, TStringPlugIn* err) {
    TFicheroZKV file;
    // The map must open even when a side file will supply the calibration.
    if (!OpenText(file, path, err)) return false;
    TStringNomFitx own;
    const std::optional<std::string> given =
        FindSideFile(path, "imp", own) ? ReadWholeFile(own.c_str()) : std::nullopt;
    // The text of an "imp" file beside the map goes to the host as it is. If there is none, or it
    // yields no text object, the calibration is built from the path and the datum, and only then
    // is the map's header searched.
    SetText(calibration, given ? *given : VectorCalibration(path, DatumOf(file)));
    return true;
}
