/*
 * Gives vector maps their shared behaviour: loading a layer style file, choosing the language,
 * answering questions about addresses and copying a layer's features into another set. The layers
 * come from GetCapas, and the address questions go to addressIndex, which may be missing and then
 * means "no". Walking the features is left to GetFirstPolyline and GetNextPolyline, which the
 * copying calls in two passes.
 */
#include "vectormaps/TMapaVectorialBase.h"

#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "geocoding/index/TIndiceGeoCodesMPVF.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/layers/TCapasPolilineasMain.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

TPolylineInterator::TPolylineInterator() = default;
TPolylineInterator::~TPolylineInterator() = default;

TMapaVectorialBase::TMapaVectorialBase(TTipoObjetoGPS type, TElementoGPS* parent)
    : TElementoGPS(type, parent) {}
TMapaVectorialBase::~TMapaVectorialBase() = default;

// Maps that can't read vectors inherit this refusal, which sets no error text.
bool TMapaVectorialBase::Lee_Vectores(const TStringNomFitx&, const TProyeccion&, int, DString&, TMonitorProc*,
                                      const char*) {
    return false;
}

bool TMapaVectorialBase::Lee_VLAY(const TStringNomFitx& name, DString& error) {
    TFicheroZKV file;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error)) return false;
    DString text;
    file.Lee_Todo_Str(text);
    if (!GetCapas()->Lee_vlay_Str(text)) return false;
    // The rectangles are rebuilt because the layers have just changed.
    Crea_Rects(nullptr);
    return true;
}

// Leaves in `language` the index of the first entry that matches the program's language by full or
// short name. If none does, it is 0 and the result false, so 0 alone doesn't prove a match.
bool TMapaVectorialBase::SetLanguage() {
    for (language = 0; language < languages.Numero(); language++)
        if (languages[language] == TIdiomaDef::Nombre_Idioma() ||
            languages[language] == TIdiomaDef::NomCurtIdioma2())
            return true;
    language = 0;
    return false;
}

TStringNomFitx TMapaVectorialBase::GetPathIcons() { return GetCapas()->path_iconos; }

void TMapaVectorialBase::SetPathIcons(const TStringNomFitx& path) { GetCapas()->SetPathIcons(path); }

// Having an index isn't enough here; it must hold points of interest.
bool TMapaVectorialBase::HayPOIsIndex() const { return addressIndex && addressIndex->HayPOIs(); }

bool TMapaVectorialBase::HayInfoGeocoding() const { return addressIndex != nullptr; }

bool TMapaVectorialBase::GetAdvGeocodingCaps() const { return addressIndex && addressIndex->HasAreas(); }

void TMapaVectorialBase::ClearGeocodeCache() {
    if (addressIndex) addressIndex->ClearGeocodeCache();
}

const char16_t* TMapaVectorialBase::GetCountryKeyboard() const {
    return addressIndex ? addressIndex->GetCountryKeyboard() : nullptr;
}

void TMapaVectorialBase::GetCategoriesPOIS(int options, VectorP<TElementoGPS>& categories) {
    constexpr int kOnlyRoot = 0x10;
    GetCapas()->GetCategoriesPOIS(categories, options & kOnlyRoot);
    Ordena_Por_Nombre(categories);
}

bool Copia_Polilineas_Por_Capa(TMapaVectorialBase* map, TCapaPolilineas* source, TCjtoPolilineasCoords* set,
                               TCapaPolilineas* target) {
    // A set can't be copied into itself, as the walk would meet its own copies.
    if (!map || !source || !set || !map->GetPolilineas() || map->GetPolilineas() == set) return false;
    TPolylineInterator walk;
    // A first pass checks every kind, so a refusal leaves the target without new layers or
    // features.
    for (bool more = map->GetFirstPolyline(source, 0, walk); more; more = map->GetNextPolyline(walk))
        if (!set->TakesKind(walk.polyline->tipo)) return false;
    // Without a target the set gets a layer with the source's id and settings.
    if (!target) target = &(set->capas.AddLayer(source->idcapa) = *source);
    for (bool more = map->GetFirstPolyline(source, 0, walk); more; more = map->GetNextPolyline(walk)) {
        auto* copy = new TPolilineaCoords(*walk.polyline);
        // The row is detached for the copy, so that it doesn't hang on the original feature.
        if (walk.polyline->datos_dbf) copy->datos_dbf = walk.polyline->datos_dbf->Detached(copy);
        // Features from a sublayer keep their layer if the target has one with that id; the others
        // go to the target itself.
        if (!target->subcapas || !target->subcapas->Busca(copy->capa_id)) copy->capa_id = target->idcapa;
        set->Anyade(*copy);
    }
    set->TeModifique();
    return true;
}
