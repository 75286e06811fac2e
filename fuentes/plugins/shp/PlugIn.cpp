// Reads, creates and edits shapefiles.
#include "plugins/shp/TPrivateDataSHP.h"

namespace {

// The operation returns false on failure and leaves its reason in the error text, which goes to
// the host here. A cancelled Read also gives false, but sets no reason.
template <class Operation>
bool WithShapefile(TVectorMapPlugIn* map, TStringPlugIn* err, Operation operation) {
    if (!map->handle) return Fail(err, "Error: no SHP file is open.");
    std::string error;
    return operation(*static_cast<TPrivateDataSHP*>(map->handle), error) || Fail(err, error);
}

}  // namespace

int VarnoPlugIn_VersionPriv() { return 1; }
const char* VarnoPlugIn_VersionStr() { return "VarnoGPS SHP & E00 Plug-In, version 1.02"; }
const char* VarnoPlugIn_GetTipoArchivos() { return "6|SHP Vector Maps|shp|"; }

bool VarnoPlugIn_Open_Vector_Map(const char* path, TVectorMapPlugIn* map, TStringPlugIn* err) {
    auto shapefile = std::make_unique<TPrivateDataSHP>(path);
    // The handle stays null unless opening succeeds. On success release() hands the object to the
    // map, which owns it until VarnoPlugIn_Close_Vector_Map.
    map->handle = nullptr;
    std::string error;
    if (!(map->create ? shapefile->Create(error) : shapefile->Open(error))) return Fail(err, error);
    map->writing = map->create != 0;
    map->randomAccess = shapefile->HasIndex();
    map->handle = shapefile.release();
    return true;
}

bool VarnoPlugIn_Read_Vector_Map3(TVectorMapPlugIn* map, TReadVectorMapPlugIn* host, TStringPlugIn* err,
                                  TMonitorProcessPlugIn2* monitor) {
    return WithShapefile(map, err, [&](TPrivateDataSHP& file, std::string& error) {
        return file.Read(*host, Progress(monitor), error);
    });
}

bool VarnoPlugIn_Add_Poliline_Vector_Map(TVectorMapPlugIn* map, TLineAttributesPlugIn* element, int count,
                                         TVectorPointPlugIn* points, TStringPlugIn* err) {
    // The size in the first point shows whether host and plug-in agree on the record's layout.
    // Without points nothing is read through the pointer.
    if (count > 0 && points->size != sizeof *points)
        return Fail(err,
                    "Data Alignment error in TVectorPointPlugIn, VarnoPlugIn_Add_Poliline_Vector_Map SHP");
    return WithShapefile(map, err, [&](TPrivateDataSHP& file, std::string& error) {
        // A negative count becomes 0; converted to size_t as it is, -1 would be the largest size
        // there is.
        if (!file.Save(*element, {points, size_t(std::max(count, 0))}, map->moreFollow != 0, error))
            return false;
        // Set only after a success, so a map opened for reading counts as written from its first
        // stored change.
        map->writing = true;
        return true;
    });
}

bool VarnoPlugIn_Delete_Poliline_Vector_Map(TVectorMapPlugIn* map, int number, TStringPlugIn* err) {
    return WithShapefile(map, err, [&](TPrivateDataSHP& file, std::string& error) {
        if (!file.Delete(number, map->moreFollow != 0, error)) return false;
        map->writing = true;
        return true;
    });
}

bool VarnoPlugIn_Close_Vector_Map(TVectorMapPlugIn* map, TStringPlugIn* err) {
    // Takes the object back from the map, so it is destroyed on return even if Close fails. With
    // the handle null, a second call does nothing and succeeds.
    const std::unique_ptr<TPrivateDataSHP> file(static_cast<TPrivateDataSHP*>(map->handle));
    map->handle = nullptr;
    std::string error;
    return !file || file->Close(error) || Fail(err, error);
}
