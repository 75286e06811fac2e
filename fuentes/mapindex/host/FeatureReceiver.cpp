#include "mapindex/host/FeatureReceiver.h"

#include "geo/projections/kinds/Mercator.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

constexpr float kOpaque = 255;

FeatureReceiver& Self(TReadVectorMapPlugIn* record) { return *static_cast<FeatureReceiver*>(record); }

// What lies beyond a shorter record's end has its default.
template <class Record>
Record Whole(const Record* given) {
    Record record;
    std::memcpy(static_cast<void*>(&record), given,
                std::min(size_t(std::max(given->size, 0)), sizeof record));
    return record;
}

ETipoPolil KindOf(const TLineAttributesPlugIn& record) {
    switch (record.kind & ~PLUGIN_KIND_NoAltitude) {
        case PLUGIN_KIND_Polygon:
            return POLIL__POLIGONO;
        case PLUGIN_KIND_TaggedArea:
            return POLIL__POLIGTRANGS;
        case PLUGIN_KIND_Point:
            return POLIL__PUNTO;
        case PLUGIN_KIND_Label:
            return POLIL__LINEA_PLUGIN;
        case PLUGIN_KIND_Building:
            return POLIL__AREA_PLUGIN;
        default:
            return POLIL__LINEA;
    }
}

void TakeStyle(const TLineAttributesPlugIn& record, TAttrLines& style) {
    style.color = uint32_t(record.colour);
    style.color_relleno = uint32_t(record.fillColour);
    style.ancho_pix = TruncInt(record.pixelWidth);
    style.ancho_metros = record.realWidth;
    style.estilo_relleno = record.fillType;
    style.estilo_linea = record.lineType;
    style.alfa = record.opacity < 0 ? int16_t(-1) : int16_t(TruncInt(record.opacity * kOpaque));
}

bool HasOwnStyle(const TLineAttributesPlugIn& record) {
    constexpr float kLeast = 0.001f;
    return record.icon || record.colour != -1 || record.fillColour != -1 || record.pixelWidth > 1 ||
           record.realWidth > kLeast || record.fillType != TAttrLines::kNoFillStyle ||
           record.lineType != -1 || record.opacity > -kLeast || TAttrLines::IsAltitude(record.firstHeight) ||
           TAttrLines::IsAltitude(record.secondHeight);
}

void TakeRouting(const TLineAttributesPlugIn& record, TExtRoutingInfo& road) {
    constexpr int kUnpaved = 32;
    using Road = TExtRoutingInfo;
    road.id = record.number - 1;
    road.speed = uint8_t(record.maxSpeed);
    road.net_category = int8_t(record.usableForRouting);
    road.left_area_id = record.leftCity, road.right_area_id = record.rightCity;
    road.left_start_adress = int16_t(record.houseNumbers[PLUGIN_HOUSE_LeftFirst]);
    road.left_end_adress = int16_t(record.houseNumbers[PLUGIN_HOUSE_LeftLast]);
    road.right_start_adress = int16_t(record.houseNumbers[PLUGIN_HOUSE_RightFirst]);
    road.right_end_adress = int16_t(record.houseNumbers[PLUGIN_HOUSE_RightLast]);
    const std::pair<bool, int> flags[] = {
        {record.toll & 1, Road::Toll},      {record.banned[PLUGIN_BAN_Truck] & 1, Road::NoTrucks},
        {record.tunnel != 0, Road::Tunnel}, {record.roundabout != 0, Road::Roundabout},
        {record.ramp != 0, Road::Ramp},     {record.unpaved != 0, kUnpaved}};
    for (const auto& [set, flag] : flags)
        if (set) road.flags |= uint8_t(flag);
}

}  // namespace

FeatureReceiver::FeatureReceiver(TCjtoPolilineasCoords& set, const TProyeccion& projection, int datum)
    : set_(set), projection_(projection), datum_(datum), toInternal_(datum, -1) {
    using Record = TReadVectorMapPlugIn;
    hostContext = this;
    NewLayer = [](Record* self, TLineAttributesPlugIn* layer) { return Self(self).AddLayer(Whole(layer)); };
    NewLine = [](Record* self, TLineAttributesPlugIn* line) { return Self(self).AddLine(Whole(line)); };
    NewPoint = [](Record* self, int line, TVectorPointPlugIn* point, bool last) {
        return Self(self).AddPoint(line, Whole(point), last);
    };
    NewIsland = [](Record* self, int line) { return Self(self).AddIsland(line); };
    NewRestriction = [](Record* self, TLineRestrictionsPlugIn* turn) {
        TCjtoPolilineasCoords& set = Self(self).set_;
        return !set.acceptRestriction ||
                       set.acceptRestriction(set, int(turn->from), int(turn->via), int(turn->to))
                   ? 1
                   : -1;
    };
}

int FeatureReceiver::AddLayer(const TLineAttributesPlugIn& record) {
    const bool isLevel = record.level > 0;
    if (!isLevel && set_.capas.Busca(record.layerId)) return -1;
    TCapasPolilineas* list = isLevel ? &set_.niveles : &set_.capas;
    if (TCapaPolilineas* parent = record.parentLayerId >= 0 ? list->Busca(record.parentLayerId) : nullptr)
        list = &parent->Sublayers();

    TCapaPolilineas& layer = list->AddLayer(isLevel ? record.level - 1 : record.layerId);
    layer.nombre =
        record.name && *record.name ? DString(record.name) : DString("Layer") << int(record.layerId);
    if (layer.nombre.View().starts_with('|')) {  // "|ENGLISH|SPANISH"
        TListaIdiomasCapas& languages = set_.capas.idiomas;
        if (!languages.lista.strlen()) languages.Lee_Header("English,Español");
        layer.nombre = DString(layer.nombre).SubString(1);
        languages.Filtra(layer.nombre, layer.nombre_idiomas);
    }
    TakeStyle(record, layer.attr_dia);
    layer.attr_noche = layer.attr_dia;
    if (record.nightColour != -1) {
        layer.attr_noche.color = uint32_t(record.nightColour);
        layer.attr_noche.color_relleno = uint32_t(record.nightFillColour);
    }
    layer.etiquetar = record.drawTexts;
    layer.zoom_prox = record.nearZoom, layer.zoom_dist = record.farZoom;
    layer.fitx_icono = DString(record.icon);
    layer.bits.visible = record.visible & 1;
    if (record.hasRouting)
        layer.clase_ruta = uint8_t(record.usableForRouting), layer.velocidad = float(record.maxSpeed);
    layer.UpdateEscalasMPix();
    return -1;
}

int FeatureReceiver::AddLine(const TLineAttributesPlugIn& record) {
    constexpr int kLayerIdBits = 0xFFFFFF, kMostReserved = 1 << 20;  // the count may come from a damaged file
    TPolilineaCoords& feature = set_.NewFeature();
    feature.tipo = KindOf(record);
    feature.capa_id = record.layerId & kLayerIdBits;
    feature.nivel = uint8_t(record.level);
    feature.id_origen = record.number;
    feature.tipo_dato_aux = uint8_t(record.extraKind);
    feature.sentido =
        int8_t(VARNO_HAS(&record, TLineAttributesPlugIn, banned) ? record.oneWay : record.direction);
    if (record.name) feature.nombre = DString(record.name);
    if (HasOwnStyle(record)) {
        TAttrLines& style = feature.Act_AttrLines();
        TakeStyle(record, style);
        style.altura = record.firstHeight, style.altura_techo = record.secondHeight;
    }
    if (const TLabelFontPlugIn* font = record.font)
        feature.Act_AttrFont() = {"Arial", int16_t(TruncInt(font->height)),
                                  int16_t(TruncInt(font->secondValue)), uint8_t(font->style)};
    if (record.hasRouting) TakeRouting(record, feature.RoutingInfo());
    feature.puntos.Num_Maximo(std::min(int(record.pointCount), kMostReserved), true);
    previous_.reset();
    flat_ = record.kind & PLUGIN_KIND_NoAltitude;
    return set_.Numero() - 1;
}

int FeatureReceiver::AddPoint(int line, const TVectorPointPlugIn& record, bool last) {
    if (!set_.lineas.Existe(line)) return -1;
    TPolilineaCoords& feature = set_[line];
    const vector3D at(double(record.x), NorthingFromUsual(record.y, projection_, datum_), double(record.z));
    const bool repeated = previous_ && previous_->x == at.x && previous_->y == at.y && previous_->z == at.z;
    previous_ = at;

    int index = -1;
    if (TPuntoCoord point;
        !repeated && projection_.Proyeccion_a_Coords(at, point, datum_) && point.Rellenado()) {
        toInternal_.Convierte({&point, 1});
        // The shift of the file's altitudes is none. Of a lone point only the 0 tells that it has none.
        if (flat_ || (record.z == 0 && feature.tipo == POLIL__PUNTO)) point.alt = 0;
        if (VARNO_HAS(&record, TVectorPointPlugIn, id)) point.SetAux(record.id);
        if (feature.tipo_dato_aux) point.SetDatoAux(feature.tipo_dato_aux, record.extra);
        index = feature.puntos.Numero();
        feature.AddVertex(point);
    }
    if (last) EndLine(line);
    return index;
}

int FeatureReceiver::AddIsland(int line) {
    if (!set_.lineas.Existe(line)) return -1;
    set_[line].PolyCounts_NewIsland();
    previous_.reset();
    return line;
}

void FeatureReceiver::EndLine(int line) {
    constexpr int kFewestWithIslands = 6;
    TPolilineaCoords& feature = set_[line];
    if (feature.poly_counts || feature.puntos.Numero() >= kFewestWithIslands) feature.CalculaPolyCounts();
    if (feature.puntos.Numero() && (!set_.acceptLine || set_.acceptLine(set_, feature)))
        feature.puntos.Compacta(true);
    else
        set_.lineas.Elimina(line);
}
