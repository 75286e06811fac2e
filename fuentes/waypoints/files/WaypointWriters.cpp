// Waypoint files of all kinds are written.
#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/TElemsIO.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "files/TFicheroZKV.h"
#include "files/markup/TGestorXML.h"
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/container/TBinaryFormatParser.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "geo/projections/TProyeccion.h"
#include "polylines/convert/DrawingFiles.h"
#include "polylines/convert/TDibujoVectorial.h"
#include "waypoints/TBalizas.h"
#include "waypoints/WaypointTexts.h"
#include "waypoints/files/WaypointLines.h"

namespace {

// For CAD programs each waypoint is a label and a cross, for others a point.
bool Draw(const TBalizas& list, const TProyeccion& projection, bool forCad, TDibujoVectorial& drawing) {
    // The arm of a cross is in the units of the projection: a latitude/longitude drawing gets
    // 0.0001 degrees, the others 5 units. A waypoint at x 500000 then has arms from 499995 to
    // 500005.
    constexpr double kArmDegrees = 0.0001, kArmUnits = 5;
    // The path goes back to the centre before each arm, so that one unbroken polyline draws all
    // four. The first entry, the centre itself, is also the only vertex of a mark that is a point.
    constexpr std::pair<int, int> kCross[] = {{0, 0}, {0, -1}, {0, 0}, {1, 0},
                                              {0, 0}, {0, 1},  {0, 0}, {-1, 0}};
    const double arm = projection.Get_Proyeccion() == PROY_LatLon ? kArmDegrees : kArmUnits;
    for (const TBaliza& waypoint : list) {
        TPuntoCoord position = waypoint.Coord;
        vector3D at;
        // The conversion works on a copy, so the list keeps its own datum. The altitude is taken
        // further down from the waypoint itself, not from this copy.
        position.Convierte_Datum(-1, DatumExport);
        // One waypoint that can't be projected fails the whole drawing, and the caller then writes
        // no file.
        if (!projection.Coords_a_Proyeccion(position, at, DatumExport)) return false;
        at.z = waypoint.HasAltitude() ? waypoint.Coord.alt : 0;
        TPolilinea9& mark = drawing.polylines.emplace_back();
        mark.tipo = forCad ? TPolilinea9::Line : TPolilinea9::Point;
        for (const auto& [x, y] : std::span(kCross, forCad ? std::size(kCross) : 1))
            mark.vertices.emplace_back(at.x + x * arm, at.y + y * arm, at.z);
        if (forCad) drawing.labels.push_back({at, waypoint.nombre});
    }
    return true;
}

}  // namespace

// The list takes the new name only once the file has been written; after a failure it still has
// the old one.
bool TBalizasBase::GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc*, const char*) {
    if (!file.es_extension("UPT") || !Guarda_UPT_Magellan(file, error)) return false;
    nombre = file;
    return true;
}

bool TBalizasBase::Guarda_UPT_Magellan(const TStringNomFitx& file, DString& error) const {
    return WriteMagellanFile(
        file, "$PMGNFMT,%WPL,LAT,HEMI,LON,HEMI,ALT,UNIT,NAME,MSG,ICON,CHKSUM,%META,ASCII", *this, "", error);
}

// The extension picks the writer. Saving as GPX, BWPT or WPT makes that file the list's own,
// whereas drawings, KML and KMZ leave its name as it was.
bool TBalizas::GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                           const char* options) {
    const TStringNomFitx file = name;  // it may be its own
    error = "";
    // This must come before the writers are called: Guarda_WPT refuses to write over the list's
    // own file while the flag is set.
    if (DString(options).strstr(kFileWasChosen) >= 0) readFromOzi = false;
    if (file.es_extension("UPT")) return TBalizasBase::GravateComo(file, error, monitor, options);
    // Drawings return at once, before the lines that rename the list and mark it as saved.
    for (const char* drawing : {"E00", "DGN", "SHP", "DWG", "DXF"})
        if (file.es_extension(drawing)) return Guarda_Export_Vectorial(file, error, monitor);
    const bool saved = file.es_extension("GPX") || file.es_extension("KML") || file.es_extension("KMZ")
                           ? Guarda_GPX(file, error, monitor)
                       : file.es_extension("BWPT") ? Guarda_BWPT(file, error, monitor, options)
                       : file.es_extension("WPT")  ? Guarda_WPT(file, error, monitor)
                                                   : UnknownFormat(file, error);
    if (!saved) return false;
    if (file.es_extension("KML") || file.es_extension("KMZ")) return true;  // an export
    nombre = file;
    readFromOzi = false;
    TeGuarde();
    return true;
}

bool TBalizas::Guarda_WPT(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    // Only writing over the very file that was read is refused. Under another name the same list
    // is saved as usual.
    if (readFromOzi && file.View() == nombre.View()) {
        error =
            "VarnoGPS cannot save waypoints in the OZI original format. To save in VarnoGPS format, select "
            "'Save Waypoints As'";
        return false;
    }
    return WriteTextFile(file, error, [&](TFicheroZKV& text) { return Guarda_WPT(text, monitor); });
}

// The header comes first because it decides the projection in which each waypoint line is written.
// Then come the extents, the database, the attachments and the waypoints.
bool TBalizas::Guarda_WPT(TFicheroZKV& file, TMonitorProc* monitor) {
    const EProyeccion form = WriteTextHeader(file);
    WriteExtentsLine(file, *this);
    if (database) file.fprintf("D  %s\r\n", database->nombre.c_str());
    if (Contenedor) {
        // The attachments are collected as text first, so that a container with nothing to write
        // doesn't leave an empty line among the header lines.
        DString files;
        Contenedor->Guarda_TRK(files, false, file.Nombre(), nullptr);
        if (files.strlen()) file.fprintf("%s\r\n", files.c_str());
    }
    TMonitorProc::Start(monitor, Numero());
    for (const TBaliza& waypoint : *this) {
        waypoint.Grava_Linea_WPT(file, form, -1, true);
        // Cancelling counts as a failure, and the closing blank lines are then not written.
        if (monitor && !monitor->Incre()) return false;
    }
    file.fprintf("\r\n\r\n");
    return true;
}

bool TBalizas::Guarda_GPX(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    return WriteGpxFile(file, *this, error, monitor);
}

// The number of objects is given to the container before the first one is added, and EndSave must
// follow the last one.
bool TBalizas::Guarda_BWPT(const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                           const char* options) {
    TBinaryFormatParserSave container(file);
    if (!container.InitSave(*this, error, options, Numero())) return false;
    TMonitorProc::Start(monitor, Numero());
    bool timed = false;
    for (TBaliza& waypoint : *this) {
        timed |= waypoint.Temps >= 1;
        if (!container.AddObject(waypoint, error) || (monitor && !monitor->Incre())) return false;
    }
    if (!container.EndSave(error)) return false;
    // The save has succeeded here, so error may hold a note although the result is true. Callers
    // have to judge by the result, not by the text.
    if (timed) AddNote(error, WT_TimesNotStored.c_str());
    return true;
}

bool TBalizas::Guarda_Export_Vectorial(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    TDibujoVectorial drawing;
    TRectCoord extent;
    // The extent of the whole list has to be known first, as the projection is chosen from it.
    Incre_Extremos(extent);
    const TProyeccion projection = ProjectionForExport(file, extent);
    if (!Draw(*this, projection, file.es_extension("DWG") || file.es_extension("DXF"), drawing))
        // "Error in Coordinates"
        return Fail(error, PtrIdiomaDef->DudazUZI[24272]);
    if (!file.es_extension("SHP")) return Guarda_Dibujo_Vectorial(file, drawing, error, monitor);
    ShapefileParts parts(file);
    if (!parts.Write(drawing, projection, DatumExport, error, monitor)) return false;

    TCampos columns;
    for (TEnumCampo field :
         {CAMPO_WaypointName, CAMPO_WaypointDescription, CAMPO_WaypointSymbolName, CAMPO_WaypointAltitude})
        columns.Anyade(field);
    // Rows are added in the order of the list, as Draw adds its marks. A shapefile ties the two by
    // position alone: the third row describes the third shape.
    VectorP<TElementoGPS> rows{Numero(), 1, false};
    for (TBaliza& waypoint : *this) rows.Anyade(waypoint);
    // The files are committed last, and only when both the shapes and the table have been written.
    return TShapesDBFParser().Crea(parts.Part("dbf"), columns, rows, error, monitor, &parts.files) &&
           parts.files.Commit(error);
}

// Text is written straight to the stream. GPX is first built as a whole tree, so a cancelled or
// failed conversion writes none of it, and any other format gives false.
bool TBalizas::GravaStream(TFicheroStreamElementoGPS& s) {
    if (s.formato == StreamText) return Guarda_WPT(*s.fichero, s.monitor);
    TItemXML gpx("gpx");
    DString note;
    Anyade_Items_GPX_Varno(gpx);
    return s.formato == StreamGpx && Guarda_GPX_wpt(gpx, "wpt", note, s.monitor) &&
           TGestorXML().Guarda(*s.fichero, gpx, s.error);
}
