// Reads OpenStreetMap XML files as vector maps.
#include "plugins/OpenStreetMapVectorial/Elements.h"
#include "plugins/OpenStreetMapVectorial/Xml.h"

int VarnoPlugIn_VersionPriv() { return 1; }
const char* VarnoPlugIn_VersionStr() { return "VarnoGPS OSM Plug-In, version 1.00"; }
const char* VarnoPlugIn_GetTipoArchivos() { return "6|Open Street Maps|osm|2|Open Street Maps|osm|"; }

bool VarnoPlugIn_Open_Vector_Map(const char* path, TVectorMapPlugIn* map, TStringPlugIn*) {
    // A failed open leaves null in the handle, which makes this call and a later read return
    // false.
    map->handle = std::fopen(path, "rb");
    return map->handle;
}

bool VarnoPlugIn_Read_Vector_Map3(TVectorMapPlugIn* map, TReadVectorMapPlugIn* host, TStringPlugIn* err,
                                  TMonitorProcessPlugIn2* monitor) try {
    if (!map->handle) return false;
    Progress progress(monitor);
    parserLayersXML style;
    OsmData data;
    std::string error;
    const std::string stylePath =
        LayerTablePath(map->programFolder, host->configuration, "OSM/LayersOSMPlugin.xml");
    // The style table comes first, so a fault in it ends the call before the map file is read.
    if (!style.parseLayersXML(stylePath, error) ||
        !parser(data).parse(static_cast<std::FILE*>(map->handle), progress, error))
        return Fail(err, error);

    // The host gets nothing of the map until both files have been parsed, so a parse error leaves
    // no half map behind.
    VectorSink sink(*host);
    style.Announce(sink);
    if (!SendElements(data, style, sink, progress)) return false;
    progress.Start(1);
    progress.Text("Finishing");
    return true;
} catch (const std::bad_alloc&) {
    return Fail(err, "Memory exception");
}

bool VarnoPlugIn_Close_Vector_Map(TVectorMapPlugIn* map, TStringPlugIn*) {
    // Closes the file at the end of the scope. A unique_ptr doesn't call its deleter for null, so
    // closing after a failed open does nothing, and nor does a second close, as the handle is null
    // by then.
    const OpenFile file(static_cast<std::FILE*>(map->handle));
    map->handle = nullptr;
    return true;
}

bool VarnoPlugIn_Lee_Calibracion(const char* path, TStringPlugIn* calibration, TStringPlugIn*) {
    SetText(calibration, VectorCalibration(path, "WGS84"));
    return true;
}
