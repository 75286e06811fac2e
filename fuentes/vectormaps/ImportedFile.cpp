// A vector map whose file a plug-in reads, and may keep open for single changes.
#include "base/TMonitorProc.h"
#include "elements/undo/ContentStates.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "formats/dbf/TParserDBF.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "mapindex/host/TPlugInVectorMapLoader.h"
#include "settings/TConfig.h"
#include "vectormaps/FeatureTables.h"
#include "vectormaps/TMapaVectorial.h"

constexpr int kSavingWarning = 15001;

// Writes the features' attributes into the table beside their shapes.
static bool SaveRows(std::span<TPolilineaCoords* const> features, const TStringNomFitx& shapes,
                     DString& error) {
    TStringNomFitx file;
    if (!FindSideFile(shapes, "dbf", file)) return true;
    TParserDBF table;
    for (const TPolilineaCoords* feature : features) {
        const TDatosShapeDBF* row = feature->datos_dbf.get();
        if (!row || !row->parser || row->record < 0) continue;
        if (!table.Name().strlen() && !table.Abre(file, error, true)) return false;
        const std::string bytes = row->parser->RawRow(row->record);
        const int record = feature->id_origen - 1;
        if (record < 0 || record >= table.Numero() || bytes == table.ReadRecord(record)) continue;
        if (table.BecomeAsWideAs(*row->parser->table) && table.WriteRecord(record, bytes)) continue;
        error.Dsprintf(PtrIdiomaDef->Vuelos[20504], file.nom_fitx_ext().c_str());  // "... can only be read"
        return false;
    }
    return table.Cierra(&error);
}

// A script may name a feature whose table has no column for that.
static bool HasNameOnlyHere(const TPolilineaCoords& feature) {
    constexpr char kDetails = '|';  // of the table, behind the name
    if (!feature.nombre.strlen() || feature.nombre[0] == kDetails) return false;
    if (!feature.datos_dbf) return true;
    DString name, prefix, suffix, shortName, number;
    feature.datos_dbf->GetName(name, prefix, suffix, shortName, number);
    return !feature.datos_dbf->HoldsName() && !name.strlen() && !number.strlen();
}

void TMapaVectorial::CloseFile() {
    features.lineas.news = nullptr;
    loader_ = nullptr;
}

bool TMapaVectorial::Import(const TStringNomFitx& file, const TProyeccion& projection, int fileDatum,
                            DString& error, TMonitorProc* monitor, const char* options) {
    CloseFile();
    features.lineas.Vacia();
    nombre = file;
    datum = Config->Coordenadas.Datum;
    sourceDatum = fileDatum;
    sourceProjection = projection;
    sourcePrj = "";
    TFicheroZKV prj;
    if (TStringNomFitx side; FindSideFile(file, "prj", side) && prj.Abre(side, prj.MF_Read | prj.MF_Binary))
        prj.Lee_Todo_Str(sourcePrj);
    features.proyeccion = ForDisplay(projection);
    if (file.es_extension("osm")) SetPathIcons("poiicons.zip");
    auto loader = std::make_unique<TPlugInVectorMapLoader>();
    if (!loader->Lee_Vectorial(file, projection, fileDatum, error, monitor, features, options)) return false;

    // "Reading DBF..."
    if (monitor) monitor->Process = PtrIdiomaDef->DudazUZI[24292];
    if (TStringNomFitx table; FindTableBeside(file, table) && !Abre_DBF(table, monitor, error, false))
        return false;
    // The plug-in keeps the file's rows in step with its shapes, and the features keep those of a copy.
    if (DString readOnly; features.dbf && loader->SavingRandomAccess() &&
                          features.dbf->table->WorkOnCopy(GestorArchivosTemporales.Nuevo("dbf"), readOnly))
        features.AlignRows();
    // "Measuring the lines..."
    if (monitor) monitor->Process = PtrIdiomaDef->DudazUZI[24293];
    Crea_Rects(monitor);
    Calcula_Escala_Labels();
    TeGuarde();
    if (!loader->SavingRandomAccess()) return true;
    loader_ = std::move(loader);
    features.lineas.news = std::make_shared<FeatureNews>();
    return true;
}

// All, or those that it answers with are still to be saved.
std::vector<TPolilineaCoords*> TMapaVectorial::SaveFeatures(std::vector<TPolilineaCoords*> features) {
    std::vector<TPolilineaCoords*> written, failed;
    DString error;
    bool together = true;  // the last one writes those that wait with it
    for (TPolilineaCoords* feature : features) {
        const bool isLast = feature == features.back();
        const bool saved = loader_->SavePolyline(*feature, !isLast, error);
        (saved ? written : failed).push_back(feature);
        together = saved || !isLast;
    }
    if (!together || !SaveRows(written, loader_->openFile, error)) failed = std::move(features);
    for (TPolilineaCoords* feature : written) feature->bits.modificado = false;
    for (TPolilineaCoords* feature : failed) feature->bits.modificado = true;
    if (!failed.empty()) Warning_VarnoGPS(kSavingWarning, DString("Error saving polyline: ") << error, 1);
    failedToSave_ |= !failed.empty();
    return failed;
}

// What fails is tried again when the map is saved; what came or left, with the next change, too.
bool TMapaVectorial::TellFile() {
    FeatureNews* const news = features.lineas.news.get();
    if (!loader_ || !news || news->commands) return true;
    std::vector<int> staying;
    for (const int number : news->left) {
        DString error;
        TPolilineaCoords gone;
        gone.id_origen = number;
        const bool isLast = number == news->left.back();
        if (loader_->DeletePolyline(gone, !isLast, error)) continue;
        Warning_VarnoGPS(kSavingWarning, DString("Error saving polyline: ") << error, 1);
        if (isLast)
            staying = news->left;  // it writes those that wait with it
        else
            staying.push_back(number);
    }
    news->left = std::move(staying);
    const auto changed = std::exchange(news->changed, {});
    const bool saved = SaveFeatures({changed.begin(), changed.end()}).empty();
    news->came = SaveFeatures(std::move(news->came));
    return saved && !news->Any();
}

bool TMapaVectorial::SaveElement(TElementoGPS* element) {
    DString error;
    if (!loader_) return false;
    if (element->Tipo() == OBJ_Layer)
        return loader_->SaveLayer(static_cast<TCapaPolilineas&>(*element), error);
    if (element->Tipo() != OBJ_Polyline) return false;
    auto& feature = static_cast<TPolilineaCoords&>(*element);
    if (feature.id_origen > 0) features.lineas.news->changed.insert(&feature);
    if (!TellFile()) return false;
    element->Incre_Extremos(features.extremos);
    element->Incre_Extremos(extent);
    for (const TElementoGPS* e = element; e; e = e->padre)
        ContentTouched(*e);  // what is saved now is another
    if (HasNameOnlyHere(feature)) TZonaMapa::TeModifique(nullptr);
    return true;
}

bool TMapaVectorial::DeleteElement(TElementoGPS* element, int interactive) {
    if (element->Tipo() != OBJ_Polyline) return TZonaMapa::DeleteElement(element, interactive);
    if (!loader_ || !features.Saca_Hijo(*element)) return false;
    delete element;
    if (!TellFile()) TZonaMapa::TeModifique();
    return true;
}

// What the features have told is on the disk then, and the map isn't one to be saved. Layers and the like are
// in no such file.
void TMapaVectorial::TeModifique(TeModifiqueParam* param) {
    if (!loader_ || !TellFile() || failedToSave_ || !features.bits.modificado)
        return TZonaMapa::TeModifique(param);
    features.bits.modificado = false;
    extent.Incrementa(features.extremos);
    if (!padre) return;
    const bool wasChanged = padre->bits.modificado;
    padre->TeModifique(param);
    padre->bits.modificado = wasChanged;
}
