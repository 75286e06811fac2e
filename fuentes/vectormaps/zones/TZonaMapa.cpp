/*
 * Keeps a drawing's features in one set and puts the vector map interface on top of it: counting,
 * painting, searching and editing are mostly passed on to that set. Beside it the zone holds its
 * own extent, outline and scale, which have to follow the features: TeModifique widens the extent
 * after an edit, and Crea_Rects takes it afresh from the set. Escala prefers an imposed scale and
 * otherwise remembers a computed one. Vacia drops the content together with the computed scale and
 * the memory estimate, so that both are worked out again for what is read next.
 */
#include "vectormaps/zones/TZonaMapa.h"

#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "geocoding/index/TIndiceGeoCodesMPVF.h"
#include "maps/element/MapConstants.h"
#include "maps/element/TMapa.h"

namespace {
constexpr double kLeastImposedScale = 0.000001, kLeastScale = 0.0000001, kLeastCachedScale = 0.0001;
constexpr char kNewZoneName[] = "Zona Nueva";
}  // namespace

TZonaMapa::TZonaMapa(TElementoGPS* parent, TTipoObjetoGPS type) : TMapaVectorialBase(type, parent) {
    nombre = kNewZoneName;
    bits.nuevo = true;
}

// The set is a member and so is destroyed after this body; cutting its link first keeps it from
// reaching a parent that is half gone.
TZonaMapa::~TZonaMapa() { features.padre = nullptr; }

// ---- Its content

void TZonaMapa::Vacia() {
    addressIndex = nullptr;
    features.Vacia();
    outline.Vacia();
    extent.Vacia();
    nombre = kNewZoneName;
    bits.nuevo = true;
    noEditableZones = false;
    // Zero means not known yet: Escala and Memoria_Estimada then work the figure out when next
    // asked.
    computedScale_ = 0;
    memoryEstimate_ = 0;
}

long long TZonaMapa::Numero_Puntos(float scale) const {
    long long count = 0;
    for (const TPolilineaCoords& feature : features.lineas) {
        const bool layerShows = !feature.capa || feature.capa->EsPintable(scale, 0);
        // A level number past the known ones is under no level's control and counts as showing.
        const bool levelShows =
            feature.nivel >= features.kLevelCount || features.niveles.EsPintable(scale, feature.nivel);
        if (scale <= 0 || (layerShows && levelShows)) count += feature.puntos.Numero();
    }
    return count;
}

long long TZonaMapa::Memoria_Estimada(bool recompute) {
    if (recompute || !memoryEstimate_)
        memoryEstimate_ = unsigned(std::min<size_t>(features.MemoriaUsada(), UINT_MAX));
    return memoryEstimate_;
}

void TZonaMapa::Importa_Poligono_Ruta(const TRuta& route) {
    auto polygon = std::make_unique<TPolilineaCoords>();
    polygon->Importa_Poligono_Ruta(route);
    features.Anyade(*polygon.release());
    extent.Incrementa(features.extremos);
}

void TZonaMapa::Append(const TZonaMapa& other) {
    features.Append(other.features);
    Crea_Rects(nullptr);
}

bool TZonaMapa::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& params, DString& error) {
    return (child.Tipo() == OBJ_Polyline || child.Tipo() == OBJ_PolylineSet) &&
           features.Inserta_Hijo(child, params, error);
}

void TZonaMapa::TeModifique(TeModifiqueParam* param) {
    extent.Incrementa(features.extremos);
    TMapaVectorialBase::TeModifique(param);
}

bool TZonaMapa::Modificado() const { return features.Modificado() || TMapaVectorialBase::Modificado(); }

void TZonaMapa::TeGuarde() {
    features.TeGuarde();
    features.capas.TeGuarde();
    TMapaVectorialBase::TeGuarde();
}

void TZonaMapa::Cambia_Datums_Todo(int from, int to) {
    features.Cambia_Datums_Todo(from, to);
    outline.Cambia_Datums_Todo(from, to);
    extent.Convierte_Datum(from, to);
    datum = to;
}

// ---- Extent, scale and projection

void TZonaMapa::Crea_Rects(TMonitorProc* monitor) {
    if (!wantsRects) return;
    features.Crea_Rects(monitor);
    // Without bounds in the set, the extent that the file's header gave stays.
    if (features.extremos.filled) extent = features.extremos;
    if (outline.puntos.Numero()) outline.Crea_Rects();
}

// If there is an outline, it alone decides. Otherwise the features are asked only when Incrementa
// returns false for the extent.
bool TZonaMapa::Incre_Extremos(TRectCoord& rect) {
    if (outline.puntos.Numero()) return outline.Incre_Extremos(rect);
    return rect.Incrementa(extent) || features.Incre_Extremos(rect);
}

double TZonaMapa::Escala() const {
    if (TieneEscalaImpuesta()) return imposedScale_;
    // A figure of 0.0001 or less counts as not computed and is worked out again at the next call.
    if (computedScale_ <= kLeastCachedScale) computedScale_ = features.Calcula_Escala();
    return computedScale_;
}

double TZonaMapa::Escala_Mpix() const {
    const double scale = Escala();
    return scale < kLeastScale ? 0 : 1 / scale;
}

void TZonaMapa::Set_Escala_Mpix(double metresPerPixel) {
    // 4 metres per pixel is kept as 0.25 pixels per metre. Zero, negative or tiny values are
    // ignored, which avoids a division by zero and leaves the former scale as it was.
    if (metresPerPixel >= kLeastScale) imposedScale_ = 1 / metresPerPixel;
}

// A scale of a millionth or less counts as none: 2,000,000 metres per pixel gives 0.0000005.
bool TZonaMapa::TieneEscalaImpuesta() const { return imposedScale_ > kLeastImposedScale; }

void TZonaMapa::Reproyecta(const TProyeccion& projection) {
    // Set before the points are projected, since the handle passed on below is read from it.
    features.proyeccion = projection;
    Crea_Rects(nullptr);
    features.Calcula_Puntos_Proy(static_cast<unsigned short>(features.proyeccion.GetHandle()));
}

// ---- Painting and searching

void TZonaMapa::Pinta(IDCcoord& idc, int, int& level) {
    features.Pinta(idc);
    level = TMapa::kNoLevel;
}

void TZonaMapa::Pinta_Elemento(IDCcoord& idc, TParamsSubTDib*, TTElementoGPS_Sels* selection) {
    if (!selection || !(selection->flags_pintar & kSecondSelectionBit)) return;
    // ElemN takes its elements from the features, which makes the cast hold, and gives null for an
    // index that isn't there.
    if (auto* feature = static_cast<TPolilineaCoords*>(ElemN(int(selection->indice_sub))))
        feature->Pinta(idc, selection->flags_pintar & kSelectedBit ? PAINT_Editing : PAINT_Highlighted, -1,
                       -1, nullptr, false);
}

void TZonaMapa::Hint_Elemento(THintElementoParams& params) {
    if (TElementoGPS* feature = ElemN(int(params.indice))) feature->Hint_Elemento(params);
}

void TZonaMapa::Localiza_Polilinea(const TPuntoCoord& point, TDatosBuscarPunto& search, float tolerance,
                                   float scale) {
    features.Localiza_Polilinea(point, search, tolerance, scale);
}

bool TZonaMapa::Busca_Objetos_en(const TPuntoCoord& point, float radius, VectorP<TElementoGPS>& found) {
    return features.Busca_Objetos_en(point, radius, found);
}

// ---- In the data tree

int TZonaMapa::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    children.Anyade(features.capas);
    if (GetNiveles()) children.Anyade(features.niveles);
    return children.Numero();
}

bool TZonaMapa::Busca_Elemento_GPS(const TElementoGPS& element) const {
    return &element == this || &element == &features || features.Busca_Elemento_GPS(element) ||
           features.capas.Busca_Elemento_GPS(element) || features.niveles.Busca_Elemento_GPS(element);
}

bool TZonaMapa::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) {
    switch (field) {
        case CAMPO_Map3D:
            value.valor = paintable3D;
            break;
        case CAMPO_MapNumberOfLines:
            value.valor = Numero();
            break;
        case CAMPO_MapNumberOfPoints:
            // Scale 0 lifts the layer and level filter, so all points count.
            value.valor = double(Numero_Puntos(0));
            break;
        case CAMPO_MapVersion:
            value.valor = fileVersion_;
            value.texto = fileVersion_;
            return true;
        default:
            return false;
    }
    Prepara_String_Campo(field, value, params);
    return true;
}

bool TZonaMapa::Campo_Global_Editable(TEnumCampo field) const {
    return field == CAMPO_Map3D || field == CAMPO_MapIconSet;
}

bool TZonaMapa::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString&) {
    if (field == CAMPO_MapScale)
        Set_Escala_Mpix(value.texto.atof(true));
    else if (field == CAMPO_Map3D)
        paintable3D = value.AsInteger() != 0;
    else if (field == CAMPO_MapIconSet)
        SetPathIcons(value.texto);
    else
        return field == CAMPO_MapVectorTransparent;
    // Reached only by the three fields handled above; transparency is accepted without marking the
    // zone as modified.
    TeModifique();
    return true;
}
