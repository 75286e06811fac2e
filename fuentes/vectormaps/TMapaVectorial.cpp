/*
 * Reads, saves, cuts, queries and edits a vector map whose features are all in memory. Zone files
 * and a few text formats are read here and the other kinds go to a plug-in, while saving either
 * passes edits to the file that the plug-in keeps open or stages new files and commits them
 * together. The attribute table hangs on one rule that reading, cutting and saving all keep: each
 * feature finds its row by position, or by its record number in a shapefile. The filter, the label
 * layer and the cut piece build on those rows and on the features' layers.
 */
#include "vectormaps/TMapaVectorial.h"

#include <functional>
#include <set>

#include "base/ErrorTexts.h"
#include "base/TLectorFormulas.h"
#include "base/TMonitorProc.h"
#include "canvas/IDCcoord.h"
#include "canvas/ViewModes.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/FileTypes.h"
#include "files/TFicheroZKV.h"
#include "files/folders/FreeNames.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/io/FileStamps.h"
#include "files/translations/TDiccionarioZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "formats/dbf/TParserDBF.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "mapindex/host/TPlugInVectorMapLoader.h"
#include "maps/element/TMapa.h"
#include "polylines/convert/Conversions.h"
#include "polylines/convert/DrawingFiles.h"
#include "polylines/convert/TDibujoVectorial.h"
#include "polylines/feature/Pieces.h"
#include "polylines/layers/LayerOfNewFeatures.h"
#include "routing/network/TRedesMapa.h"
#include "tracks/TVolGPS.h"
#include "tracks/sections/TTramoTrack.h"
#include "vectormaps/FeatureTables.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Calcula_Escala_Labels multiplies this by the number of letters to get the pixels that the loose
// labels need together.
constexpr double kPixelsPerLetter = 320;  // the area that one takes, with room around it
constexpr int kLabelLayerId = 17000;

// These two extensions get their table through TableOfMpv, and GravateComo writes them under a
// staged name first.
bool IsZoneFile(const TStringNomFitx& file) { return file.es_extension("MPV") || file.es_extension("ZNA"); }

// What Lee accepts; Lee_Vectores offers all other files to the plug-ins.
bool IsOwnReader(const TStringNomFitx& file) {
    return IsZoneFile(file) || std::ranges::any_of(std::initializer_list{"DBX", "TXT", "GML"},
                                                   [&](const char* e) { return file.es_extension(e); });
}

// Settings that belong to this one table win over the default file in its folder. With neither,
// the dictionary stays empty.
int ConfiguredCodepage(const TStringNomFitx& table) {
    TStringNomFitx usual = "default.config.dbf", found;
    usual.Set_Path_del_Fitx(table);
    TDiccionarioZKV settings;
    DString ignored;
    if (FindSideFile(table, "config.dbf", found) || FindInAnyCase(usual, found))
        settings.LeeFitx(found, ignored);
    // A negative number in the settings counts as 0.
    return std::max(settings["codepage"].atoi(), 0);
}

// A point without a layer; or in the one that its set has made up for those that name none.
bool IsLooseLabel(const TPolilineaCoords& feature) {
    // The layer's id must be zero or less as well as its name made up, so a numbered layer called
    // "Layer-3" keeps its points.
    return feature.tipo == POLIL__PUNTO &&
           (!feature.capa || (feature.capa_id <= 0 && feature.capa->nombre.View().starts_with("Layer-")));
}

// Appends what of the feature lies inside the rectangle, all if that is empty; how many pieces.
int AddPart(TPolilineaCoords& feature, const TRectCoord& rect, TCjtoPolilineasCoords& target) {
    // The number returned tells CopyFeatures how many rows to write, so it must equal the features
    // added to the target, here 1.
    if (!rect.filled) return target.NewFeature().CopyExactly(feature), 1;
    TRectCoord own;
    // A shape without an extent, or one that doesn't touch the rectangle, adds nothing and so gets
    // no row.
    if (!feature.Incre_Extremos(own) || !rect.Rect_Contacto(own)) return 0;
    // A single vertex can't be cut, and a shape wholly inside needn't be; both are copied exactly.
    if (feature.puntos.Numero() < 2 || rect.Rect_Interior(own)) {
        target.NewFeature().CopyExactly(feature);
        return 1;
    }
    // A line that leaves the rectangle and comes back gives several pieces, each a feature of its
    // own.
    VectorP<TPolilineaCoords> pieces;
    Recorta_Poligono(feature, rect, pieces);
    for (const TPolilineaCoords& piece : pieces) target.NewFeature().CopyExactly(piece);
    return pieces.Numero();
}

// With their rows; cut by the rectangle if it isn't empty.
bool CopyFeatures(TZonaMapa& source, const TRectCoord& rect,
                  const std::function<bool(const TPolilineaCoords&)>& isWanted, TMapaVectorial& target,
                  DString& error, TMonitorProc* monitor) {
    TCjtoPolilineasCoords& from = source.features;
    TCjtoPolilineasCoords& features = target.features;
    features.capas = from.capas;
    features.niveles = from.niveles;
    features.proyeccion = from.proyeccion;
    target.datum = source.datum;
    target.paintable3D = source.paintable3D;

    // The rows go to a temporary table with the source's header, which is closed and opened again
    // below as the target's own.
    TShapesDBFParser rows;
    const TStringNomFitx tableFile = from.dbf ? GestorArchivosTemporales.Nuevo("dbf") : TStringNomFitx();
    if (from.dbf && !rows.CreaCopiandoHeader(tableFile, *from.dbf, error)) return false;
    TMonitorProc::Start(monitor, from.Numero());
    for (int i = 0; i < from.Numero(); i++) {
        // Skipped before any row is written, so that unwanted features leave no gap between rows
        // and features.
        if (!isWanted(from[i])) continue;
        // The record that the feature was read from counts, since it can differ from its position.
        const int record = from[i].datos_dbf ? from[i].datos_dbf->record : i;
        // Writes the same record once for each piece: a feature cut in three gets three equal
        // rows, and row i still belongs to feature i. Without a table the loop ends at once, but
        // AddPart has run.
        for (int pieces = AddPart(from[i], rect, features); from.dbf && pieces > 0; pieces--) {
            if (rows.CopiaRegistro(*from.dbf, record)) continue;
            error = DString("Error writing the file ") << tableFile;
            return false;
        }
        // When the user cancels, the result is false and no error text is set here.
        if (monitor && !monitor->Incre()) return false;
    }
    // They come from no record of the new file.
    for (TPolilineaCoords& feature : features.lineas) feature.id_origen = -1;

    if (from.dbf) {
        // The table must be complete on disk before Abre reads it below.
        if (!rows.Cierra(&error)) return false;
        // The "prt" file beside the source's table goes along under the temporary table's name;
        // having none is no failure.
        TStringNomFitx pattern, own = tableFile;
        own.Cambia_Ext("prt");
        if (FindSideFile(from.dbf->nombre, "prt", pattern) && !TFitxUtils::Copy(pattern, own, error, true))
            return false;
        features.dbf = std::make_unique<TShapesDBFParser>(&target);
        // Set before Abre, as in Abre_DBF, so that the copy is opened with the source's code page.
        features.dbf->codepage = from.dbf->table->codepage;
        if (!features.dbf->Abre(tableFile, error, nullptr, true)) return false;
        // Matches rows by position, because id_origen was set to -1 above. With the old numbers a
        // map named "shp" would look for row id_origen - 1 of the source, which the copy may not
        // have.
        target.Actu_Atrubutos_DBF(nullptr);
    }
    target.Crea_Rects(nullptr);
    target.Calcula_Escala_Labels();
    return true;
}

// A shapefile holds shapes of one of these.
enum class ShapeKind { Area, Line, Point };

// Whatever is neither polygon nor point counts as a line.
ShapeKind KindOf(const TPolilineaCoords& feature) {
    return feature.tipo == POLIL__POLIGONO ? ShapeKind::Area
           : feature.tipo == POLIL__PUNTO  ? ShapeKind::Point
                                           : ShapeKind::Line;
}

// An empty map gives an empty set, which SaveShapefile treats like a single kind.
std::set<ShapeKind> KindsOf(const TCjtoPolilineasCoords& features) {
    std::set<ShapeKind> kinds;
    for (const TPolilineaCoords& feature : features.lineas) kinds.insert(KindOf(feature));
    return kinds;
}

// The first shape's kind gets the name, the others files beside it.
bool SaveKindByKind(TMapaVectorial& map, const TStringNomFitx& target, DString& error,
                    TMonitorProc* monitor) {
    // The names are indexed by the value of ShapeKind, so their order must follow that of the
    // enumeration.
    const auto& texts = PtrIdiomaDef->Mapas;
    const char* const names[] = {texts[20222], texts[20223], texts[20224]};  // "areas", "lines", "points"
    // Needs at least one feature; SaveShapefile comes here only with two kinds or more.
    const ShapeKind first = KindOf(map.features[0]);
    DString others;
    // If the first feature is a line and the map also has areas and points, the lines get the
    // target's name, and the areas and points get free names beside it.
    for (const ShapeKind kind : KindsOf(map.features)) {
        const TStringNomFitx file = kind == first ? target : FreeNameBeside(target, names[int(kind)]);
        const auto isOfKind = [&](const TPolilineaCoords& f) { return KindOf(f) == kind; };
        // The part holds one kind, so its GravateComo passes through SaveShapefile without coming
        // back here.
        TMapaVectorial part(nullptr);
        part.nombre = map.nombre;
        // CopyFeatures doesn't take these three along, and SaveShapefile reads them from the part
        // to choose its coordinates.
        part.sourceDatum = map.sourceDatum;
        part.sourceProjection = map.sourceProjection;
        part.sourcePrj = map.sourcePrj;
        if (!CopyFeatures(map, {}, isOfKind, part, error, monitor) ||
            !part.GravateComo(file, error, monitor, nullptr))
            return false;
        if (kind != first) others.AddCommaSical(", "), others << file.nom_fitx_ext();
    }
    // "A shapefile holds one kind of shapes. The others are in %s."
    AddNote(error = "", DString().Dsprintf(PtrIdiomaDef->Mapas[20605], others.c_str()));
    // The result is true although error has been given a note, so callers must go by the result
    // and not by the text.
    return true;
}

}  // namespace

// Pinta uses networks_ without asking whether there are any, so a map starts with an empty set.
TMapaVectorial::TMapaVectorial(TElementoGPS* parent)
    : TZonaMapa(parent, OBJ_VectorMap), networks_(NewNetworks()) {}

TMapaVectorial::~TMapaVectorial() = default;

// ---- Files

bool TMapaVectorial::Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    if (!IsOwnReader(file)) {
        error = DString(PtrIdiomaDef->Mapas[24]) << " " << file;  // "Unknown kind of file:"
        return false;
    }
    if (!ReadFile(file, error, monitor, false, false)) return false;
    // DBX, TXT and GML files skip this step and come without a table.
    if (IsZoneFile(file) && !ReadTable(TableOfMpv(file), monitor, error)) return false;
    Calcula_Escala_Labels();
    TeGuarde();
    return true;
}

// For the formats read here projection, datum and options are ignored; they matter to the plug-ins
// alone.
bool TMapaVectorial::Lee_Vectores(const TStringNomFitx& file, const TProyeccion& projection, int fileDatum,
                                  DString& error, TMonitorProc* monitor, const char* options) {
    if (IsOwnReader(file)) return Lee(file, error, monitor);
    if (PlugInFormats.EsFicheroVectImport(file))
        return Import(TStringNomFitx(file), projection, fileDatum, error, monitor, options);
    // Tells a format whose plug-in is missing from an extension that nobody knows.
    error = NeedsMissingPlugIn(file) ? GetErrorAcad(file)
                                     : DString("Unknown file extension ") << file.extension();
    return false;
}

bool TMapaVectorial::GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                                 const char* options) {
    // A copy, because the name may be the map's own nombre, as CreaTrozo passes it, and nombre is
    // assigned below.
    const TStringNomFitx target = name;
    // The short way: the plug-in still has this very file open and no one else has changed it.
    // Modified features that have a record are put back among the changed ones, so that TellFile
    // tries them again.
    if (loader_ && target.View() == loader_->openFile.View() && !FileStamps::ChangedElsewhere(target)) {
        // Edits went into the file as they were made, but for those that failed.
        for (TPolilineaCoords& feature : features.lineas)
            if (feature.bits.modificado && feature.id_origen > 0)
                features.lineas.news->changed.insert(&feature);
        // Abre is called for its error text. If the file does open, access wasn't the trouble and
        // the general message is used.
        if (!TellFile()) {
            TFicheroZKV file;  // tells why it can't be written
            if (file.Abre(target, file.MF_Read | file.MF_InPlace | file.MF_Binary, &error))
                error = "Error saving all on a random save map";
            return false;
        }
        failedToSave_ = false;
        TeGuarde();
        return true;
    }
    // After an export the map's edits go on in its own file.
    if (target == nombre || IsZoneFile(target)) CloseFile();
    // Loose labels move to their layer before anything is written, so the file has that layer too.
    Calcula_Escala_Labels();
    if (target.es_extension("SHP")) {
        const bool written = SaveShapefile(target, error, monitor);
        if (written && target == nombre) TeGuarde();  // else undo takes the state before for the saved one
        return written;
    }
    if (!IsZoneFile(target)) return TZonaMapa::GravateComo(target, error, monitor, options);
    // Kept because the base class is given the staged name below, and nombre must not end up with
    // it.
    const TStringNomFitx former = nombre, table = TableOfMpv(target);
    FileTransaction files;
    // Without a table, one left over from an earlier save under this name is removed in the same
    // transaction. The comma makes that branch false, so saving goes on.
    if (features.dbf ? !StageTable(features, table, files, error, monitor) : (files.Remove(table), false))
        return false;
    // The map is written beside its target, which is replaced at Commit, together with the table.
    // A failure before that leaves both as they were.
    const TStringNomFitx staged = files.Stage(target);
    const bool written = TZonaMapa::GravateComo(staged, error, monitor, options) && files.Commit(error);
    // Messages name the file that the user chose, not the staged one.
    error.Sustituye(staged, target);
    nombre = written ? target : former;
    return written;
}

bool TMapaVectorial::SaveShapefile(const TStringNomFitx& target, DString& error, TMonitorProc* monitor) {
    // Ends the recursion too: the parts that SaveKindByKind saves have one kind each.
    if (KindsOf(features).size() > 1) return SaveKindByKind(*this, target, error, monitor);
    // Others go on with the coordinates of the file that it comes from.
    const bool keepsItsOwn = sourceDatum >= 0 && (target == nombre || ProyeccionExport.Es_NULL());
    // A map from datum 5 saved under its own name is written in datum 5, whatever DatumExport
    // says. Under another name that holds only while no export projection is set.
    const int written = keepsItsOwn ? sourceDatum : DatumExport;
    TDibujoVectorial drawing;
    ShapefileParts parts(target);
    // The source's own text is written back instead of one derived from the projection.
    if (keepsItsOwn) parts.prj = sourcePrj;
    const TProyeccion projection =
        parts.prj.strlen()
            ? InFileUnits(sourceProjection)
            : ProjectionInFile(keepsItsOwn ? sourceProjection : ProyeccionExport, written, target, extent);
    const TStringNomFitx table = parts.Part("dbf");
    // Each step runs only if the one before succeeded, and Commit comes last, so a failure on the
    // way replaces none of the files.
    if (!features.Guarda_Dibujo_Vectorial(drawing, projection, written, monitor, error) ||
        !parts.Write(drawing, projection, written, error, monitor) ||
        !StageTable(features, table, parts.files, error, monitor) || !parts.files.Commit(error))
        return false;
    // If the map's open table is the one just replaced, it is opened again so that the features
    // get their rows from the new file.
    const bool own = features.dbf && features.dbf->table && features.dbf->table->Name() == table;
    return !own || Abre_DBF(table, monitor, error, false);
}

bool TMapaVectorial::CreaTrozo(TMapaVectorialBase& source, const TRectCoord& rect, bool save, DString& error,
                               TMonitorProc* monitor) {
    // A source that isn't a zone gives null and the result false, with error untouched.
    auto* zone = dynamic_cast<TZonaMapa*>(&source);
    const auto* whole = dynamic_cast<const TMapaVectorial*>(zone);
    // Under a filter the piece takes the visible features alone. Other zones have no filter, and
    // all their features are wanted.
    const bool filtered = whole && whole->filter.strlen();
    const auto isWanted = [&](const TPolilineaCoords& f) { return !filtered || f.bits.visible; };
    return zone && CopyFeatures(*zone, rect, isWanted, *this, error, monitor) &&
           (!save || GravateComo(nombre, error, nullptr, nullptr));
}

// ---- Its table

bool TMapaVectorial::Abre_DBF(const TStringNomFitx& name, TMonitorProc* monitor, DString& error,
                              bool writable) {
    // The rows go before the table that filled them.
    for (TPolilineaCoords& feature : features.lineas) feature.datos_dbf = nullptr;
    features.dbf = nullptr;
    TStringNomFitx file;
    // A map without a table is a normal case, not an error.
    if (!FindInAnyCase(name, file)) return true;
    auto table = std::make_unique<TShapesDBFParser>(this);
    table->codepage = ConfiguredCodepage(file);
    if (!table->Abre(file, error, monitor, writable)) return false;
    // Handed over once it is open, so a failed opening leaves the map with no table rather than
    // half of one.
    features.dbf = std::move(table);
    Actu_Atrubutos_DBF(monitor);
    return true;
}

// The rows of a copy follow the features.
bool TMapaVectorial::ReadTable(const TStringNomFitx& file, TMonitorProc* monitor, DString& error) {
    if (!Abre_DBF(file, monitor, error, false)) return false;
    // Abre_DBF also succeeds without a table, hence the test. If the copy can't be made, its
    // message stays in readOnly, the rows aren't aligned and the reading still succeeds.
    if (DString readOnly;
        features.dbf && features.dbf->table->WorkOnCopy(GestorArchivosTemporales.Nuevo("dbf"), readOnly))
        features.AlignRows();
    return true;
}

void TMapaVectorial::Actu_Atrubutos_DBF(TMonitorProc* monitor) {
    if (!features.dbf) return;
    // that keeps their look
    const bool styled = features.dbf->Colores_En_Dbf() && !nombre.es_extension("mpv");
    TMonitorProc::Start(monitor, Numero());
    for (int i = 0; i < Numero(); i++) {
        // With the first two shapes of a shapefile empty and not loaded, feature 0 has id_origen 3
        // and takes row 2. In other maps, and for new features, the position counts.
        TPolilineaCoords& feature = features[i];
        // A shapefile's empty shapes have rows too.
        const int row = nombre.es_extension("shp") && feature.id_origen > 0 ? feature.id_origen - 1 : i;
        if (!feature.datos_dbf) feature.datos_dbf = std::make_unique<TDatosShapeDBF>(&feature);
        // The row's colours and style are applied if it could be read and the table keeps them.
        if (features.dbf->GetDatosShape(row, *feature.datos_dbf) && styled)
            feature.Lee_Atributos_DBF(&features.capas);
        TMonitorProc::Incre(monitor);
    }
}

bool TMapaVectorial::SetQuery_DBF(const DString& text, TMonitorProc* monitor) {
    // Also the way to lift a filter, even when there is no table.
    if (!text.strlen()) {
        for (TPolilineaCoords& feature : features.lineas) feature.bits.visible = true;
        filter = "";
        return true;
    }
    TLectorFormulas formula;
    if (!features.dbf || !formula.InitFormulaVars(text)) return false;
    for (TLectorFormulas::Var& variable : formula.Vars) {
        // A registered field name is tried first, then the plain name of a column.
        variable.columna =
            features.dbf->Busca_Campo(BuscaCampoRegistrado(DString("ShapesDBF::") << variable.nombre));
        if (variable.columna < 0 && features.dbf->table)
            variable.columna = features.dbf->table->GetNumCampo(variable.nombre);
        // Leaves before any feature is touched, so the former filter stays in force.
        if (variable.columna < 0) return false;
    }
    TMonitorProc::Start(monitor, Numero());
    for (TPolilineaCoords& feature : features.lineas) {
        // A result of 3.7 is cut to 3, which is odd, and shows the feature; 2 or 0 hides it. A
        // feature without a row keeps the state it had.
        if (feature.datos_dbf) feature.bits.visible = TruncInt(feature.datos_dbf->EvalQuery(formula)) & 1;
        TMonitorProc::Incre(monitor);
    }
    // Set last, since CreaTrozo takes a non-empty filter as a sign that the visible bits are up to
    // date.
    filter = text;
    return true;
}

// ---- Its features

void TMapaVectorial::Calcula_Escala() { imposedScale_ = features.Calcula_Escala(); }

void TMapaVectorial::Calcula_Escala_Labels() {
    if (!automaticLabels) return;
    double letters = 0;
    for (const TPolilineaCoords& feature : features.lineas)
        if (IsLooseLabel(feature)) letters += feature.nombre.strlen();
    // Areas under one unit, and maps without an extent, get scale 0, which also avoids dividing by
    // zero.
    const double area = extent.filled ? extent.Ancho() * extent.Alto() : 0;
    // With 200 letters on 6,400,000 square metres the labels need 320 * 200 = 64,000 pixels;
    // 64,000 / 6,400,000 = 0.01, and its root is 0.1 pixels per metre.
    labelScale = area >= 1 ? std::sqrt(kPixelsPerLetter * letters / area) : 0;
    // With no letters to place, no layer is made.
    if (labelScale <= 1e-7) return;

    // The layer takes the inverse, metres per pixel: a scale of 0.1 gives 10.
    const int id = features.capas.Anyade("Labels", true, float(1 / labelScale), &TColoresIG::Black,
                                         &TColoresIG::White, 1, kLabelLayerId);
    for (TPolilineaCoords& feature : features.lineas)
        if (IsLooseLabel(feature) && feature.nombre.strlen()) features.MoveToLayer(feature, id);
}

bool TMapaVectorial::TieneGeocodes() const {
    for (const TPolilineaCoords& feature : features.lineas)
        if (feature.ext_routing && feature.ext_routing->TieneStreetNums()) return true;
    return false;
}

void TMapaVectorial::Elimina_Capa(TCapaPolilineas* layer, bool withPolylines) {
    features.Elimina_Capa(layer, withPolylines);
}

// Looks at the first feature of the layer and no further. If that one has no extent the result is
// false, though `first` is set.
bool TMapaVectorial::Busca_Elemento_Capa(int layerId, TRectCoord& found, TElementoGPS*& first,
                                         TMonitorProc*) {
    for (TPolilineaCoords& feature : features.lineas) {
        if (feature.capa_id != layerId) continue;
        first = &feature;
        found.Vacia();
        return feature.Incre_Extremos(found);
    }
    return false;
}

bool TMapaVectorial::GetFirstPolyline(TCapaPolilineas* layer, int value, TPolylineInterator& cursor) {
    cursor.layer = layer;
    cursor.value = value;
    // GetNextPolyline raises the index before it looks, so the walk starts at feature 0.
    cursor.index = -1;
    return GetNextPolyline(cursor);
}

// Finds features of the layer or of one below it. The cursor remembers a position, so taking
// features out during a walk would make it skip some. A null layer ends it at once.
bool TMapaVectorial::GetNextPolyline(TPolylineInterator& cursor) {
    cursor.polyline = nullptr;
    while (cursor.layer && !cursor.polyline && cursor.index + 1 < Numero()) {
        TPolilineaCoords& feature = features[++cursor.index];
        const TCapasPolilineas* below = cursor.layer->subcapas.get();
        if (features.LayerOf(feature) == cursor.layer || (below && below->Busca(feature.capa_id)))
            cursor.polyline = &feature;
    }
    return cursor.polyline != nullptr;
}

// A track or route that is dropped on the map is used up.
bool TMapaVectorial::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& params, DString& error) {
    // The child would be used up, so a request for a copy is refused.
    if (params.copia) return false;
    auto lines = std::make_unique<TCjtoPolilineasCoords>();
    if (child.Tipo() == OBJ_TrackSection) {
        const auto& section = static_cast<const TTramoTrack&>(child);
        const auto* track = static_cast<const TVolGPS*>(child.GetPadreTipo(OBJ_Track));
        // A section without its track leaves the set empty, and the test below refuses it.
        if (track) Convierte_Track_Polilinea(*track, lines->NewFeature(), section.first, section.last);
    } else if (child.Tipo() == OBJ_Track) {
        Convierte_Track_Polilineas(static_cast<const TVolGPS&>(child), *lines);
        const int layer = LayerOfNewFeatures(features.capas);
        // The lines of a whole track go to the layer for new features; sections and routes keep
        // what the conversion gave them.
        for (TPolilineaCoords& line : lines->lineas) line.capa_id = layer;
    } else if (child.Tipo() == OBJ_Route) {
        Convierte_Ruta_Polilineas(static_cast<const TRuta&>(child), *lines);
    } else {
        return TZonaMapa::Inserta_Hijo(child, params, error);
    }
    // On failure the lines are freed here and the child stays with the caller.
    if (!lines->Numero() || !features.Inserta_Hijo(*lines, params, error)) return false;
    // The map's features own the set from here on.
    static_cast<void>(lines.release());
    // The caller must not use a track or route after success. A section is spared, as it is part
    // of its track.
    if (child.Tipo() != OBJ_TrackSection) delete &child;
    return true;
}

// The feature is complete, with vertex, layer, icon and rectangles, before it joins the set, which
// then owns it. TeModifique follows because it may write the change to the open file.
bool TMapaVectorial::Asocia_Icono(const TDibIGyMask& icon, long long, const TPuntoCoord& point) {
    auto feature = std::make_unique<TPolilineaCoords>();
    feature->tipo = POLIL__PUNTO;
    feature->AddVertex(point);
    feature->capa_id = LayerOfNewFeatures(features.capas);
    feature->Asocia_Icono(icon, -1, point);
    feature->Crea_Rects();
    features.Anyade(*feature.release());
    TeModifique();
    return true;
}

void TMapaVectorial::ApoyaSuelo(TAltServer& heights, int* pending) {
    for (TPolilineaCoords& feature : features.lineas) feature.ApoyaSuelo(heights, pending);
}

// The outline decides if there is one. Otherwise the extent does, without the tolerance, and a map
// with neither contains no point.
bool TMapaVectorial::Punto_Interior(const TPuntoCoord& point, float tolerance) {
    return outline.puntos.Numero() ? outline.Punto_Interior(point, tolerance)
                                   : extent.filled && extent.Punto_Interior(point);
}

void TMapaVectorial::Pinta(IDCcoord& idc, int what, int& level) {
    if (!(what & PAINT_Raster)) return;
    // A little nearer than the terrain, which would hide bits of the lines.
    const bool inScene = idc.modo == VIEW_3D && idc.InOpenGL();
    // Must be undone at the end, or what is drawn after this map would be shifted as well; don't
    // return in between.
    if (inScene) idc.Set_Z_Level_OpenGL(1, 1);
    TZonaMapa::Pinta(idc, what, level);
    networks_->Pinta(idc);
    if (inScene) idc.Set_Z_Level_OpenGL(0, 1);
}

bool TMapaVectorial::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value,
                                               TParamsRetValCampo& params) {
    // Answers one field itself, whether there is road information, and leaves the rest to the base
    // class.
    if (field != CAMPO_MapRoadNetwork) return TZonaMapa::Retorna_Val_Campo_Global2(field, value, params);
    value.valor = HayInfoRed();
    Prepara_String_Campo(field, value, params);
    return true;
}
