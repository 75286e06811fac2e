/*
 * Converts between the plain records of a drawing and the program's own collection of polylines.
 * Reading fills the layer list first, because features look up their layer ids in it, then turns
 * entities into features and last the texts into labels. Writing copies the layers and then sends
 * each feature through WriteEntity. Both ways pass through a projection and a datum, where -1
 * stands for the datum in which the collection keeps its places, so no shift is made for it. An
 * entity that can't be placed stops the writing, whereas reading just leaves out the vertex.
 */
#include "polylines/convert/TDibujoVectorial.h"

#include "base/TMonitorProc.h"
#include "files/translations/TIdiomaDef.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "polylines/set/TLabelCoord.h"

namespace {

// The mask drops the top bit, so 0x81 is still a polygon. Numbers without a case of their own,
// such as 4, become lines.
ETipoPolil KindOf(const TPolilinea9& entity) {
    switch (entity.tipo & TPolilinea9::KindBits) {
        case TPolilinea9::Polygon:
            return POLIL__POLIGONO;
        case TPolilinea9::Quadrilaterals:
            return POLIL__POLIGTRANGS;
        case TPolilinea9::Point:
            return POLIL__PUNTO;
        case TPolilinea9::PlugInArea:
            return POLIL__AREA_PLUGIN;
        default:
            return POLIL__LINEA;
    }
}

// The projection gives a place in the drawing's own datum, which is then shifted to -1. On false
// the place must not be used.
bool PlaceOf(const vector3D& point, const TProyeccion& projection, int datum, TPuntoCoord& place) {
    constexpr double kHighest = 100000;
    if (!projection.Proyeccion_a_Coords(point.vec2D(), place, datum)) return false;
    if (datum != -1) place.Convierte_Datum(datum, -1);
    // An altitude beyond 100000 either way counts as unknown and becomes 0; so does NaN, for which
    // the comparison fails.
    place.alt = std::abs(point.z) <= kHighest ? float(point.z) : 0;
    return true;
}

// -> the ids that the drawing's layers have in the list.
std::unordered_map<int, int> ReadLayers(const TDibujoVectorial& drawing, TCapasPolilineas& layers) {
    // Layers without a name are listed under their number and get no entry in the map, so their
    // features keep the drawing's id. Of several named layers with one id, the first stays in the
    // map.
    layers.Vacia();
    std::unordered_map<int, int> ids;
    for (const TCapa9& layer : drawing.layers) {
        if (layer.nombre.strlen())
            ids.try_emplace(layer.idcapa, layers.Anyade(layer.nombre, true, 0, &layer.color, &layer.color, 1,
                                                        layer.idcapa));
        else
            layers.Anyade(layer.idcapa, true, 0, &layer.color, &layer.color, 1);
    }
    // Features need some layer to belong to, even if the drawing brings none.
    if (drawing.layers.empty()) layers.Anyade("0", true, 0, &TColoresIG::Black, &TColoresIG::White, 1, -1);
    return ids;
}

// False: a vertex has no place in the projection.
bool WriteEntity(const TPolilineaCoords& feature, const TProyeccion& projection, int datum,
                 TPolilinea9& entity) {
    // Kinds other than polygon and point go out as lines, so the distinction between them is lost.
    entity.tipo = feature.tipo == POLIL__POLIGONO ? TPolilinea9::Polygon
                  : feature.tipo == POLIL__PUNTO  ? TPolilinea9::Point
                                                  : TPolilinea9::Line;
    entity.capa_id = feature.capa_id;
    entity.nombre = feature.nombre;
    // What the layer gives goes along: a drawing has no unset colours.
    const auto colour = [&](TColorIG TAttrLines::*member) {
        // The feature's own colour goes before that of its layer; black is left when neither is
        // set.
        if (feature.attr_lines && TAttrLines::IsSet(*feature.attr_lines.*member))
            return *feature.attr_lines.*member;
        return feature.capa && TAttrLines::IsSet(feature.capa->attr_dia.*member)
                   ? feature.capa->attr_dia.*member
                   : TColoresIG::Black;
    };
    entity.color = colour(&TAttrLines::color);
    entity.color_relleno = colour(&TAttrLines::color_relleno);
    if (entity.tipo == TPolilinea9::Line)
        feature.ForEachRing([&](int first, int) {
            // The first part begins at vertex 0 without being told: parts at 0, 5 and 9 give 5 and
            // 9.
            if (first) entity.partStarts.push_back(size_t(first));
        });
    // Taken by value, since the datum shift must not reach the feature.
    for (TPuntoCoord p : feature.ClosedRings()) {
        if (datum != -1) p.Convierte_Datum(-1, datum);
        vector3D& point = entity.vertices.emplace_back();
        // The sum is NaN or infinite as soon as one of the two is, so one test covers both.
        if (!projection.Coords_a_Proyeccion(p, point, datum) || !std::isfinite(point.x + point.y))
            return false;
    }
    return true;
}

}  // namespace

// The text belongs to the layer in the drawing: don't keep the pointer beyond a change of the
// layers.
const char* Busca_Capa_Poli9(const TDibujoVectorial& drawing, int id) {
    const auto layer = std::ranges::find(drawing.layers, id, &TCapa9::idcapa);
    return layer == drawing.layers.end() ? "" : layer->nombre.c_str();
}

// Vertices are added to those that the feature already has, and its name stays when the source has
// none.
void TPolilineaCoords::Importa_Polilinea9(const TPolilinea9& source, const TProyeccion& projection,
                                          int datum) {
    tipo = KindOf(source);
    if (source.nombre.strlen()) nombre = source.nombre;
    TAttrLines& style = Act_AttrLines();
    style.color = source.color;
    style.color_relleno = source.color_relleno;
    style.altura = source.altura;
    style.altura_techo = source.altura_techo;
    if (source.grosor > 0) style.ancho_pix = TruncInt(source.grosor);

    puntos.Num_Maximo(puntos.Numero() + int(source.vertices.size()), true);
    auto partStart = source.partStarts.begin();
    for (size_t i = 0; i < source.vertices.size(); i++) {
        const vector3D& point = source.vertices[i];
        // This relies on ascending part starts, as just the next one is compared. The new part is
        // begun before its vertex is added, and even if that vertex is then left out.
        if (partStart != source.partStarts.end() && *partStart == i) partStart++, PolyCounts_NewIsland();
        // Drawings leave the origin for a vertex that they don't know.
        if (TPuntoCoord place; (point.x || point.y) && PlaceOf(point, projection, datum, place))
            AddVertex(place);
    }
    VerticesChanged();
    UseProjection(static_cast<unsigned short>(projection.GetHandle()));
    CalculaPolyCounts();
}

bool TCjtoPolilineasCoords::Lee_Dibujo_Vectorial(const TDibujoVectorial& drawing,
                                                 const TProyeccion& projection, int datum,
                                                 TMonitorProc* monitor, int layer, DString& error) try {
    proyeccion = projection;
    proyeccion.SetUnidadMetros(false);
    lineas.DropIndex();
    const std::unordered_map<int, int> ids = ReadLayers(drawing, capas);
    // With a single layer there is nothing to choose, so features go there whatever id they carry.
    if (layer < 0 && capas.lista.Numero() == 1) layer = capas.lista[0].idcapa;
    if (!TMonitorProc::HayStop(monitor)) TMonitorProc::Start(monitor, int(drawing.polylines.size()));

    for (const TPolilinea9& entity : drawing.polylines) {
        TPolilineaCoords& feature = NewFeature();
        feature.Importa_Polilinea9(entity, proyeccion, datum);
        const auto id = ids.find(entity.capa_id);
        // The caller's layer wins, then the one the id was mapped to, then the id as it stands.
        feature.capa_id = layer >= 0 ? layer : id != ids.end() ? id->second : entity.capa_id;
        if (monitor && !monitor->Incre()) {
            // The empty message tells a stop by the user from a failure. What was read so far
            // stays in the collection.
            error = "";
            return false;
        }
    }
    for (const TLabel9& text : drawing.labels) {
        TLabelCoord label;
        label.texto = text.texto;
        if (label.texto.strlen() && PlaceOf(text.pos, proyeccion, datum, label)) Anyade_Label(label);
    }
    DropStylesOfLayers();
    return true;
} catch (...) {
    error = "Undefined error in TCjtoPolilineasCoords::Lee_Dibujo_Vectorial ";
    return false;
}

// Adds to what the drawing already holds. After false it is half filled, the failing entity
// included, and is of no use. A stop by the user leaves the error text as it was.
bool TCjtoPolilineasCoords::Guarda_Dibujo_Vectorial(TDibujoVectorial& drawing, const TProyeccion& projection,
                                                    int datum, TMonitorProc* monitor, DString& error) const {
    capas.ForEachLayer([&](const TCapaPolilineas& layer) {
        drawing.layers.push_back(
            {layer.idcapa, layer.nombre, layer.attr_dia.color, double(layer.attr_dia.ancho_pix)});
    });
    if (!TMonitorProc::HayStop(monitor)) TMonitorProc::Start(monitor, Numero());
    for (const TPolilineaCoords& feature : lineas) {
        if (!WriteEntity(feature, projection, datum, drawing.polylines.emplace_back())) {
            error = PtrIdiomaDef->Mapas[20602];  // "Some points lie outside what this projection can show."
            return false;
        }
        if (monitor && !monitor->Incre()) return false;
    }
    return true;
}
