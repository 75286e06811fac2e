/*
 * Reads a plug-in's vector file into a set of polylines and writes features back, one by one or as
 * a whole new file. Lee_Vectorial opens the file, lets a FeatureReceiver fill the set, completes
 * the layers and closes again, unless the plug-in offers random access. In that case map_ and
 * openFile stay for SavePolyline and DeletePolyline, which check the file stamps before they write
 * and renew them afterwards. GravateComo closes whatever is open and creates a file in the
 * projection and datum that the last read left behind.
 */
#include "mapindex/host/TPlugInVectorMapLoader.h"

#include "base/TMonitorProc.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/folders/SafePaths.h"
#include "files/io/FileStamps.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/projections/kinds/Mercator.h"
#include "mapindex/host/Channels.h"
#include "mapindex/host/FeatureReceiver.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "polylines/set/ReturningFeature.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

// The icon set is a field of the map, two levels above the set; without such a parent the icon
// steps are left out, while the types are still linked and the polygons reordered.
void UseGarminTypes(TCjtoPolilineasCoords& set) {
    if (TElementoGPS* map = set.padre ? set.padre->padre : nullptr) {
        TStringNomFitx icons = "garmin.zip";
        TValCampo value(0, icons, nullptr);
        DString ignored;
        map->Modifica_Campo_Global2(CAMPO_MapIconSet, value, ignored);
        // The map's field has been given the bare name; the layers need the full path.
        icons.Set_Path_ExeD("symbols");
        set.capas.SetPathIcons(icons);
    }
    set.capas.LinkaGarmin();
    set.Reordena_Poligonos(TCjtoPolilineasCoords::ByDimension);
}

// There is a layer; where there is just one, all features lie on it.
void CompleteLayers(TCjtoPolilineasCoords& set) {
    // This also makes sure that lista[0] below exists.
    if (!set.capas.TieneHijos())
        set.capas.Anyade("0", true, 0, &TColoresIG::Black, &TColoresIG::White, 1, -1);
    const TCapaPolilineas& first = set.capas.lista[0];
    // With sublayers the ids may point to one of those, so they are kept; otherwise the sole
    // layer's id replaces whatever the features brought.
    if (set.capas.lista.Numero() == 1 && !(first.subcapas && first.subcapas->TieneHijos()))
        for (TPolilineaCoords& feature : set.lineas) feature.capa_id = first.idcapa;
    set.capas.LoadIcons();
}

TLineAttributesPlugIn RecordOf(const TAttrLines& style) {
    constexpr float kOpaque = 255;
    // An opacity of 255 becomes 1 and 51 becomes 0.2. A negative one stays exactly -1; divided, it
    // would turn into a tiny fraction such as -0.004.
    return {.colour = int(style.color.color),
            .fillColour = int(style.color_relleno.color),
            .pixelWidth = float(style.ancho_pix),
            .opacity = style.alfa < 0 ? -1 : style.alfa / kOpaque,
            .lineType = style.estilo_linea,
            .fillType = style.estilo_relleno,
            .realWidth = style.ancho_metros};
}

TLineAttributesPlugIn RecordOf(const TCapaPolilineas& layer) {
    TLineAttributesPlugIn record = RecordOf(layer.attr_dia);
    record.layerId = layer.idcapa;
    record.name = layer.nombre;
    record.icon = layer.fitx_icono;
    record.drawTexts = layer.etiquetar != 0;
    record.nearZoom = layer.zoom_prox, record.farZoom = layer.zoom_dist;
    record.visible = layer.bits.visible;
    return record;
}

TLineAttributesPlugIn RecordOf(const TPolilineaCoords& feature) {
    // A feature without a style of its own is written with the defaults of TAttrLines.
    TLineAttributesPlugIn record = RecordOf(feature.attr_lines ? *feature.attr_lines : TAttrLines());
    if (feature.tipo == POLIL__POLIGONO || feature.tipo == POLIL__AREA_PLUGIN)
        record.kind = PLUGIN_KIND_Polygon;
    // Comes after the polygon test and overrides it: a polygon with a single vertex is written as
    // a point.
    if (feature.tipo == POLIL__PUNTO || feature.puntos.Numero() == 1) record.kind = PLUGIN_KIND_Point;
    record.layerId = feature.capa_id;
    record.name = feature.nombre;
    record.extraKind = feature.tipo_dato_aux;
    record.direction = record.oneWay = feature.sentido;
    return record;
}

}  // namespace

TProyeccion InFileUnits(TProyeccion projection) {
    // The empty projection has to become latitude and longitude first, so that the next test also
    // sets its unit. Other projections keep theirs.
    if (projection.Es_NULL()) projection.Set_Proyeccion(PROY_LatLon);
    if (projection.Get_Proyeccion() == PROY_LatLon) projection.SetUnidadMetros(false);
    return projection;
}

TProyeccion ForDisplay(TProyeccion projection) {
    if (projection.Es_NULL()) projection.Set_Proyeccion(PROY_LatLon);
    if (projection.Get_Proyeccion() == PROY_LatLon) projection.SetUnidadMetros(true);
    return projection;
}

TPlugInVectorMapLoader::TPlugInVectorMapLoader() : projection_(InFileUnits({})) {}

TPlugInVectorMapLoader::~TPlugInVectorMapLoader() {
    DString ignored;
    TPlugInVectorMapLoader::Close(ignored);
}

bool TPlugInVectorMapLoader::Open(const TStringNomFitx& file, const TVectorMapPlugIn& mode, DString& error) {
    map_ = mode;
    if (!ListaMapasPlugIn->Vector_Open(file, map_, error)) return false;
    // Set after success alone: a non-empty openFile is what Close, Write and Lee_Vectorial take as
    // the sign of an open file.
    openFile = file;
    return true;
}

bool TPlugInVectorMapLoader::Close(DString& error) {
    if (!openFile.strlen()) return true;
    // Cleared before the plug-in is asked, so a close that fails is not tried again by the
    // destructor.
    openFile = "";
    const bool closed = ListaMapasPlugIn->Vector_Close(map_, error);
    // Also ends random access, which SavingRandomAccess reads from this record.
    map_ = {};
    return closed;
}

bool TPlugInVectorMapLoader::Lee_Vectorial(const TStringNomFitx& file, const TProyeccion& projection,
                                           int datum, DString& error, TMonitorProc* monitor,
                                           TCjtoPolilineasCoords& set, const char* options) {
    if (openFile.strlen()) return Fail(error, "PlugInVectors: Already opened!");
    // Projection and datum outlive the read: Write converts with them, also for GravateComo.
    projection_ = InFileUnits(projection);
    datum_ = datum;
    if (monitor)
        monitor->Process =
            DString().Dsprintf(PtrIdiomaDef->DudazUZI[82], file.nom_fitx_ext().c_str());  // "Opening %s"
    if (!Open(file, {.reading = 1}, error)) return false;
    // A file that is not written in place needs no watch on its table.
    if (SavingRandomAccess() && FindSideFile(file, "dbf", table_)) FileStamps::Remember(table_);

    FeatureReceiver receiver(set, projection_, datum);
    const DString configuration = TListaMapasPlugIn::LayerConfiguration(file);
    receiver.options = options;
    receiver.configuration = configuration;
    if (monitor) monitor->Process = PtrIdiomaDef->Mapas[250];  // "Reading the vector map"
    // The reason of the failed read goes to the caller; that of the closing is dropped, so that it
    // can't replace the first.
    if (DString ignored; !ListaMapasPlugIn->Vector_Read(map_, receiver, error, monitor)) {
        error << " (" << file << ")";
        Close(ignored);
        return false;
    }
    // The path of the icons must be set before CompleteLayers loads them, and CompleteLayers may
    // change the features' layer ids, so it runs before the sorting by layer.
    if (map_.typeFamily == PLUGIN_FAMILY_Garmin) UseGarminTypes(set);
    CompleteLayers(set);
    set.DropStylesOfLayers();
    set.SortPoligonsByLayer(monitor);
    // With random access the file stays open for later saves; otherwise the read succeeds only if
    // the closing does.
    return SavingRandomAccess() || Close(error);
}

// ---- Writing

bool TPlugInVectorMapLoader::Write(const TPolilineaCoords& feature, int& number, DString& error) {
    if (!openFile.strlen()) return Fail(error, PtrIdiomaDef->DudazUZI[343]);  // "The file is not open"
    std::vector<TVectorPointPlugIn> points;
    // Each vertex is a copy, so the change of datum leaves the feature as it is. One vertex that
    // can't be converted ends the write before the plug-in has received anything.
    for (TPuntoCoord vertex : feature.Vertices()) {
        vector3D at;
        vertex.Convierte_Datum(-1, datum_);
        if (!projection_.Coords_a_Proyeccion(vertex, at, datum_)) return Fail(error, "Error in Coordinates");
        points.push_back({.x = at.x,
                          .y = NorthingToUsual(at.y, projection_, datum_),
                          .z = at.z,
                          .extra = feature.tipo_dato_aux ? vertex.GetDatoAux(feature.tipo_dato_aux) : -1});
    }
    // Marks where a further ring begins: with rings at 0 and 4, point 4 gets the mark and point 0
    // gets 0. This relies on ForEachRing counting the vertices in the order of Vertices().
    feature.ForEachRing(
        [&](int first, int) { points[size_t(first)].id = first ? PLUGIN_POINT_StartsPart : 0; });

    TLineAttributesPlugIn record = RecordOf(feature);
    record.number = ReturningFeature::NumberToAskFor(number);
    if (!ListaMapasPlugIn->Vector_Guarda_Polilinea(map_, record, points, error)) return false;
    // Taken over on success alone; a failed write leaves the caller's number unchanged.
    number = record.number;
    return true;
}

// Else the shapes, columns and values that the map knows may have other places by now.
bool TPlugInVectorMapLoader::FilesAreAsRead(DString& error) const {
    for (const TStringNomFitx& file : {openFile, table_}) {
        if (!FileStamps::ChangedElsewhere(file)) continue;
        FileStamps::Recall(openFile, {});  // so that saving the map asks, also for its table
        return Fail(error, DString(file) << " has been changed by another program since it was opened.");
    }
    return true;
}

// Without this the loader's own write would pass for a change by another program, and the next
// save or deletion would be refused.
void TPlugInVectorMapLoader::NoteOwnWrite() const {
    for (const TStringNomFitx& file : {openFile, table_}) FileStamps::Renew(file.c_str());
}

bool TPlugInVectorMapLoader::SavePolyline(TPolilineaCoords& feature, bool moreFollow, DString& error) {
    if (!FilesAreAsRead(error)) return false;
    map_.moreFollow = moreFollow;
    // The plug-in's number lands in id_origen, so that a later save or deletion addresses the same
    // element.
    const bool written = Write(feature, feature.id_origen, error);
    // Holds for one call: a later operation must not inherit it.
    map_.moreFollow = false;
    if (written) NoteOwnWrite();
    return written;
}

bool TPlugInVectorMapLoader::DeletePolyline(TPolilineaCoords& feature, bool moreFollow, DString& error) {
    if (!FilesAreAsRead(error)) return false;
    map_.moreFollow = moreFollow;
    const bool deleted =
        openFile.strlen() &&
        (feature.id_origen < 1 || ListaMapasPlugIn->Vector_Elimina_Polilinea(map_, feature.id_origen, error));
    map_.moreFollow = false;
    if (deleted) NoteOwnWrite();
    return deleted;
}

bool TPlugInVectorMapLoader::WriteAll(TCjtoPolilineasCoords& set, DString& error, TMonitorProc* monitor) {
    // The layers go first, so that the plug-in knows them when features refer to their ids.
    for (const TCapaPolilineas& layer : set.capas.lista)
        if (TLineAttributesPlugIn record = RecordOf(layer);
            !ListaMapasPlugIn->Vector_Guarda_Capa(map_, record, error))
            return false;
    TMonitorProc::Start(monitor, set.Numero());
    for (const TPolilineaCoords& feature : set.lineas) {
        // Starts from 0 for each feature and not from id_origen, which counts in the file that was
        // read. The new number is dropped, and the set keeps its old ones.
        if (int appended = 0; !Write(feature, appended, error)) return false;
        if (monitor && !monitor->Incre()) return Fail(error, "STOP");
    }
    return true;
}

bool TPlugInVectorMapLoader::GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                                         TCjtoPolilineasCoords& set) {
    const TStringNomFitx file = name;  // it may be the open one
    // "Creating the file..."
    if (monitor) monitor->Process = PtrIdiomaDef->DudazUZI[24278];
    // If the old file can't be closed, nothing is created. Opening replaces map_, so random access
    // to the old file ends here.
    if (!Close(error) || !Open(file, {.writing = 1, .create = 1}, error)) return false;
    const bool written = WriteAll(set, error, monitor);
    DString ignored;
    // Closes in either case. After a failed write its reason is kept and that of the closing
    // ignored; success needs both.
    return Close(written ? error : ignored) && written;
}
