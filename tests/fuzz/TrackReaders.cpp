/*
 * Reads files of tracks, waypoints, routes and related kinds into fresh objects that are dropped
 * afterwards. Most rows go through Open, which differs by element type alone; formats that fill
 * several objects or need settings have a function of their own. Feed has already written the
 * input under the row's file name when these run.
 */
#include "document/logbook/TLibro_de_Vuelos.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/TElemsIO.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "formats/kml/KmlFiles.h"
#include "formats/text/TLectorTXTMapsource.h"
#include "formats/textimport/ImportTxtWpt.h"
#include "formats/textimport/TSchemaImportDataGPS.h"
#include "fuzz/Readers.h"
#include "geocoding/TListaGeoCodes.h"
#include "maps/mapfiles/KmlOverlays.h"
#include "tracks/TVolGPS.h"
#include "tracks/flight/TPolar.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Element must derive from TElementoGPS. The cast makes the call use the base's Lee, which an
// overload of the same name in Element would otherwise hide.
template <class Element>
void Open(const Input& in) {
    Element element;
    DString error;
    static_cast<TElementoGPS&>(element).Lee(in.file, error, nullptr);
}

void OpenXml(const Input& in) {
    // The hooks for overlays are global and set on each run, so the result does not depend on what
    // ran before.
    KmlOverlays = {Lee_KML_GroundOverlay, Post_Process_KMZ};
    // Has to outlive the call to Lee, so it is declared before it.
    const TElemsIO::Unattended noDownloads;
    VectorP<TElementoGPS> elements;
    DString error;
    TGestorGPXvarno().Lee(in.file, in.file, elements, error);
}

void OpenMapSource(const Input& in) {
    TBalizas waypoints;
    TRuta route;
    TVolGPS track;
    DString error;
    LectorTXTMapsource.Lee(in.file, error, &waypoints, &route, &track);
}

void ImportTable(const Input& in) {
    TSchemaImportDataGPS schema;
    // Emptied first, so that the columns are exactly name, Y and X in this order: a row such as
    // "a;41.5;2.1" gives latitude before longitude.
    schema.fields.Vacia();
    for (const TEnumCampo field : {CAMPO_Name, CAMPO_CoordY, CAMPO_CoordX}) schema.fields.Anyade(field);
    schema.separators = ",;\t";
    DString error;
    // The caller owns the result; deleting null is harmless.
    delete ImportTxtWpt::Run(in.file, schema, error);
}

void OpenLogBook(const Input& in) {
    TLibro_de_Vuelos book;
    DString error;
    book.Lee_Libro_GPX(in.file, error);
}

}  // namespace

std::vector<Reader> TrackReaders() {
    // Many rows share one function, and then the file name is all that tells the formats apart: a
    // wrong ending here would test another format unnoticed.
    return {
        {"trk", "a.trk", Open<TVolGPS>},
        {"igc", "a.igc", Open<TVolGPS>},
        {"igz", "a.igz", Open<TVolGPS>},
        {"plt", "a.plt", Open<TVolGPS>},
        {"btrk", "a.btrk", Open<TVolGPS>},
        {"tcx", "a.tcx", Open<TVolGPS>},
        {"log", "a.log", Open<TVolGPS>},
        {"nmea", "a.nmea", Open<TVolGPS>},
        {"aprs", "a.aprs", Open<TVolGPS>},
        {"cmp", "a.cmp", Open<TVolGPS>},
        {"hrm", "a.hrm", Open<TVolGPS>},
        {"csv", "a.csv", Open<TVolGPS>},
        {"mapsource", "a.txt", OpenMapSource},
        {"gpx", "a.gpx", OpenXml},
        {"kml", "a.kml", OpenXml},
        {"kmz", "a.kmz", OpenXml},
        {"wpt", "a.wpt", Open<TBalizas>},
        {"bwpt", "a.bwpt", Open<TBalizas>},
        {"upt", "a.upt", Open<TBalizas>},
        {"loc", "a.loc", Open<TBalizas>},
        {"rte", "a.rte", Open<TRuta>},
        {"olc", "a.olc", Open<TRuta>},
        {"table", "a.txt", ImportTable},
        {"schema", "a.schema_txt", Open<TSchemaImportDataGPS>},
        {"polar", "a.pol", Open<TPolar>},
        {"logbook", "a.gpx", OpenLogBook},
        {"gwpt", "a.gwpt", Open<TListaGeoCodes>},
    };
}
