// A vector map whose file a plug-in reads, and may keep open for single changes.
#include "base/TMonitorProc.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/SafePaths.h"
#include "mapindex/host/TPlugInVectorMapLoader.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorial.h"

bool TMapaVectorial::Import(const TStringNomFitx& file, const TProyeccion& projection, int fileDatum,
                            DString& error, TMonitorProc* monitor, const char* options) {
    loader_ = nullptr;
    features.lineas.Vacia();
    nombre = file;
    datum = Config->Coordenadas.Datum;
    features.proyeccion = ForDisplay(projection);
    if (file.es_extension("osm")) SetPathIcons("poiicons.zip");
    auto loader = std::make_unique<TPlugInVectorMapLoader>();
    if (!loader->Lee_Vectorial(file, projection, fileDatum, error, monitor, features, options)) return false;

    // The plug-in keeps the rows in step with the shapes, so the table is only read here.
    if (monitor) monitor->Proceso = "Reading DBF...";
    if (TStringNomFitx table; FindSideFile(file, "dbf", table) && !Abre_DBF(table, monitor, error, false))
        return false;
    if (monitor) monitor->Proceso = "Makings Rects...";
    Crea_Rects(monitor);
    Calcula_Escala_Labels();
    TeGuarde();
    if (loader->SavingRandomAccess()) loader_ = std::move(loader);
    return true;
}

bool TMapaVectorial::SaveElement(TElementoGPS* element) {
    constexpr int SavingWarning = 15001;
    DString error;
    if (!loader_) return false;
    if (element->Tipo() == OBJ_Capa)
        return loader_->SaveLayer(static_cast<TCapaPolilineas&>(*element), error);
    if (element->Tipo() != OBJ_Polilinea) return false;
    if (!loader_->SavePolyline(static_cast<TPolilineaCoords&>(*element), error)) {
        Warning_VarnoGPS(SavingWarning, DString("Error saving polyline: ") << error, 1);
        return false;
    }
    element->Incre_Extremos(features.extremos);
    element->Incre_Extremos(extent);
    return true;
}

bool TMapaVectorial::DeleteElement(TElementoGPS* element, int interactive) {
    if (element->Tipo() != OBJ_Polilinea) return TZonaMapa::DeleteElement(element, interactive);
    DString error;
    if (!loader_ || !loader_->DeletePolyline(static_cast<TPolilineaCoords&>(*element), error) ||
        !features.Saca_Hijo(*element))
        return false;
    delete element;
    return true;
}

void TMapaVectorial::TeModifique(TeModifiqueParam* param) {
    if (!loader_) return TZonaMapa::TeModifique(param);
    extent.Incrementa(features.extremos);
    if (padre) padre->TeModifique(param);
}
