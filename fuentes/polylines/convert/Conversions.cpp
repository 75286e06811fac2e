/*
 * Turns tracks, waypoints and routes into features, and features back into them. The functions for
 * a whole track, list or layer go through its parts and mostly leave each one to the function for
 * a single item. A new feature is filled while a unique_ptr holds it and is then released to the
 * set, which owns it from there on. Unknown altitudes are translated on the way, because features
 * from many map files carry 0 where tracks and waypoints have a value of their own for it.
 */
#include "polylines/convert/Conversions.h"

#include <algorithm>

#include "drawing/bitmaps/TDibIGyMask.h"
#include "files/folders/SafePaths.h"
#include "files/translations/TIdiomaDef.h"
#include "polylines/layers/LayerOfNewFeatures.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "tracks/TVolGPS.h"
#include "tracks/TrackWidth.h"
#include "waypoints/TBaliza.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kKilometres = TPolilineaCoords::kKilometreValues;

// A feature that is filled first, and then goes into a set.
std::unique_ptr<TPolilineaCoords> NewInLayer(int id) {
    auto feature = std::make_unique<TPolilineaCoords>();
    feature->capa_id = id;
    return feature;
}

// One vertex makes a point and more make a line; a feature without vertices is in neither list.
// The pointers lead into the set, so it must not change while they are in use.
std::vector<const TPolilineaCoords*> FeaturesOfLayer(const TCjtoPolilineasCoords& set, int layerId,
                                                     bool points) {
    std::vector<const TPolilineaCoords*> found;
    for (const TPolilineaCoords& feature : set.lineas)
        if (feature.capa_id == layerId &&
            (points ? feature.puntos.Numero() == 1 : feature.puntos.Numero() > 1))
            found.push_back(&feature);
    return found;
}

// An altitude of -999 or less means unknown, and then the one in the coordinates stays.
TPuntoCoord PlaceOf(const TPuntVol& point) {
    TPuntoCoord place = point.Coord;
    if (const float altitude = point.Altura(); altitude > -999) place.alt = altitude;
    return place;
}

// Looks in the description first and then in the name, for a text such as "PK 12.5". The mark must
// be at the very start, in capitals and with its space. The views cover whole zero-ended strings,
// so the rest can go to Datof as it is.
std::optional<double> KilometreOf(const TPuntVol& point) {
    constexpr std::string_view kMark = "PK ";
    if (point.Baliza())
        for (const int text : {TBaliza::Description, TBaliza::Name})
            if (const std::string_view comment = point.Baliza()->GetSubString(text);
                comment.starts_with(kMark))
                return Datof(comment.data() + kMark.size());
    return std::nullopt;
}

// The feature's own colour goes first, then the layer's, then black.
TColorIG ColourOf(const TPolilineaCoords& feature, const TCapaPolilineas* layer) {
    if (feature.attr_lines && TAttrLines::IsSet(feature.attr_lines->color)) return feature.attr_lines->color;
    return layer && TAttrLines::IsSet(layer->attr_dia.color) ? layer->attr_dia.color : TColoresIG::Black;
}

// An empty name leaves the track with the names it had. The first name is reduced to what a file
// name may hold, while the short one keeps the text unchanged.
void NameTrack(TVolGPS& track, const DString& name) {
    if (!name.strlen()) return;
    track.nombre = PlainFileName(name.View());
    track.nombre_corto = name;
}

// As those of most map files.
bool HasNoHeights(const TPolilineaCoords& feature) {
    return std::ranges::all_of(feature.Vertices(), [](const TPuntoCoord& p) { return p.alt == 0; });
}

void AppendPoints(const TPolilineaCoords& feature, TVolGPS& track, bool startsSection) {
    const std::span<const TPuntoCoord> vertices = feature.Vertices();
    const double altitudes = std::accumulate(vertices.begin(), vertices.end(), 0.0,
                                             [](double sum, const TPuntoCoord& p) { return sum + p.alt; });
    // One altitude for the whole feature counts only when its vertices bring none. An altitude of
    // 500 over vertices at 0 gives 500 at each point; the same vertices without it give
    // kNoAltitude; vertices at 120 and 130 keep theirs.
    const bool level =
        feature.attr_lines && TAttrLines::IsAltitude(feature.attr_lines->altura) && altitudes < 1;
    const bool unknown = HasNoHeights(feature);
    const auto append = [&](const TPuntoCoord& vertex, bool joined) {
        TPuntVol& point = track.puntos.Anyade();
        point.Coord = vertex;
        point.SetAltura(level ? feature.attr_lines->altura : unknown ? TPuntVol::kNoAltitude : vertex.alt);
        point.Estado.joined = joined;
    };
    feature.ForEachRing([&](int first, int count) {
        for (int i = first; i < first + count; i++) {
            // A ring starts a stretch of its own, except that the feature's first vertex joins the
            // points already in the track unless a section is wanted. With rings of 4 and 3
            // vertices and no section, only vertex 4 isn't joined.
            append(vertices[i], i > first || (i == 0 && !startsSection));
            // Vertices without a kilometre carry -1, as Convierte_Track_Polilinea writes it, while
            // kilometre 0 is a real post. The post goes to the point just added.
            if (const double km = vertices[i].GetDatoAux(feature.tipo_dato_aux); km > -0.1)
                track.Crea_Pk_Punt(track.puntos.Numero() - 1, km);
        }
        // A track has no closed kind, so the first vertex is repeated at the end, unless the ring
        // repeats it already. The repeated point gets no kilometre.
        const bool open = count > 2 && !(vertices[first] == vertices[first + count - 1]);
        if (open && feature.IsClosedKind()) append(vertices[first], true);
    });
}

void StyleAsRoute(const TRuta& route, TPolilineaCoords& feature, int width) {
    feature.tipo = POLIL__LINEA;
    feature.Act_AttrLines().color = route.color;
    feature.attr_lines->ancho_pix = width;
}

}  // namespace

// ---- Tracks

void Importa_Atributos_Track(const TVolGPS& track, int point, TPolilineaCoords& feature) {
    constexpr int kPolygonTrack = 10, kAlarmZoneTrack = 20;
    TAttrLines& style = feature.Act_AttrLines();
    feature.tipo = POLIL__LINEA;
    feature.nombre = track.nombre.nom_fitx_sinext();
    style.color = track.color;
    style.ancho_pix = track.ancho;
    style.ancho_metros = track.ancho_metros;
    if (const TDatosTramoTrack* section =
            track.puntos.Existe(point) ? track.puntos[point].DatosTramo() : nullptr) {
        if (TAttrLines::IsSet(section->Color)) style.color = section->Color;
        if (section->AnchoPx >= 0) style.ancho_pix = section->AnchoPx;
        if (section->Nombre.strlen()) feature.nombre = section->Nombre;
    }
    const auto [type, fillStyle, fillColour] = track.ozi_atributos;
    if (type != kPolygonTrack && type != kAlarmZoneTrack) return;
    feature.tipo = POLIL__POLIGONO;
    style.estilo_relleno = uint8_t(fillStyle);
    style.color_relleno = uint32_t(fillColour);
}

// Points flagged 0 1 1 0 1 as joined give two features, of three and two points. The inner loop
// takes the first point whatever its flag, so each round moves on. Points without a valid fix are
// left out but don't split a section, and a section with none left is dropped.
void Convierte_Track_Polilineas(const TVolGPS& track, TCjtoPolilineasCoords& set) {
    const int count = track.puntos.Numero();
    if (count < 2) return;
    for (int i = 0; i < count;) {
        auto feature = NewInLayer(set.capas.GetNumCapaActiva(true, true));
        Importa_Atributos_Track(track, i, *feature);
        do {
            if (track.puntos[i].Estado.valid_fix) feature->AddVertex(PlaceOf(track.puntos[i]));
        } while (++i < count && track.puntos[i].Estado.joined);
        if (feature->puntos.Numero()) set.Anyade(*feature.release());
    }
    set.Crea_Rects();
}

// Makes one line of the whole range, across sections and with the points that have no valid fix. A
// first of -1 becomes 0, and a last that doesn't exist becomes the last point. The points are
// added to those that the feature has already.
void Convierte_Track_Polilinea(const TVolGPS& track, TPolilineaCoords& feature, int first, int last) {
    if (track.puntos.Numero() < 2) return;
    first = std::max(first, 0);
    if (!track.puntos.Existe(last)) last = track.puntos.Numero() - 1;
    feature.capa_id = 0;
    Importa_Atributos_Track(track, first, feature);
    for (int i = first; i <= last; i++) {
        const std::optional<double> kilometre = KilometreOf(track.puntos[i]);
        // The kind of value is set at the first post that is found; points without a post get -1.
        if (kilometre) feature.SetTipoDatoAux(kKilometres);
        (feature.puntos.Anyade() = PlaceOf(track.puntos[i]))
            .SetDatoAux(feature.tipo_dato_aux, kilometre.value_or(-1));
    }
    // The vertices were written straight into the list, so the feature has to be told.
    feature.VerticesChanged();
}

// As a section, the colour, width and name go to the first new point; otherwise they go to the
// track itself. Both ways only add points. A caller with several features passes false for
// recalculate and does it once at the end.
void Exportar_Polilinea_a_Track(const TPolilineaCoords& feature, const TCapaPolilineas* layer, TVolGPS& track,
                                bool asSection, bool recalculate) {
    const TAttrLines style = feature.attr_lines ? *feature.attr_lines : TAttrLines();
    // Taken before the points are added, because it is the index of the first new one. It doesn't
    // exist afterwards if the feature had no vertices.
    const int start = track.puntos.Numero();
    AppendPoints(feature, track, asSection);
    if (!asSection) {
        NameTrack(track, feature.nombre);
        track.color = ColourOf(feature, layer);
        if (style.ancho_pix >= 0) track.ancho = std::min(style.ancho_pix, kWidestTrack);
        track.ancho_metros = style.ancho_metros;
    } else if (track.puntos.Existe(start)) {
        TDatosTramoTrack& section = track.puntos[start].CreateSectionData();
        section.Color = ColourOf(feature, layer);
        // A width of -1, for unset, passes through min unchanged, and Importa_Atributos_Track
        // reads it back as unset. The cap comes before the narrowing to 16 bits.
        section.AnchoPx = int16_t(std::min(style.ancho_pix, kWidestTrack));
        section.Nombre = feature.nombre;
    }
    track.recalcular = true;
    if (recalculate) track.Recalculate();
    track.bits.nuevo = true;
}

// A single line gives its name and style to the track. Several become sections, the track takes
// the layer's name, and the lengthy recalculation waits until all are in.
bool Exportar_CapaPolilineas_a_Track(TCjtoPolilineasCoords& set, int layerId, TVolGPS& track) {
    const std::vector<const TPolilineaCoords*> lines = FeaturesOfLayer(set, layerId, false);
    const TCapaPolilineas* layer = set.capas.Busca(layerId);
    const bool several = lines.size() > 1;
    for (const TPolilineaCoords* line : lines)
        Exportar_Polilinea_a_Track(*line, layer, track, several, !several);
    if (several) {
        if (layer) NameTrack(track, layer->Nom__Elemento());
        track.LeeHdrTramo0();
        track.Recalculate();
        track.TeModifique();
    }
    return !lines.empty();
}

// ---- Waypoints

void Convierte_Baliza_Polilinea(TBaliza& waypoint, TPolilineaCoords& feature, int layerId) {
    const char *description = waypoint.GetSubString(TBaliza::Description), *address = waypoint.GetURL();
    DString name = waypoint.GetSubString(TBaliza::Name);
    // The address always follows the third bar: "Well| |Deep|address" with a description, "Well| |
    // |address" without one.
    if (*description) name << "| |" << description;
    if (*address) name << (*description ? "|" : "| | |") << address;
    feature.nombre = name;
    feature.tipo = POLIL__PUNTO;
    feature.capa_id = layerId;
    feature.SetVertices({&waypoint.Coord, 1});
    feature.VerticesChanged();
    waypoint.Verifica_Carga_DIB();
    feature.Act_AttrLines().icono = waypoint.Icono;
    // A limit of practically 0 means none, and leaves the feature's own value alone.
    if (const float limit = waypoint.NivZoom.AsFloat(); limit > 1e-10f) feature.attr_lines->max_mpix = limit;
}

void Convierte_Balizas_Polilineas(TBalizas& waypoints, TCjtoPolilineasCoords& set, int layerId) {
    // Settled once, before the loop, so that all the waypoints end up in the same layer.
    if (layerId < 0) layerId = LayerOfNewFeatures(set.capas);
    for (TBaliza& waypoint : waypoints) {
        auto feature = NewInLayer(layerId);
        Convierte_Baliza_Polilinea(waypoint, *feature, layerId);
        set.Anyade(*feature.release());
    }
}

// Only the first vertex counts. The altitude is corrected after the coordinates are copied, as the
// copy would overwrite it. An icon comes from the feature or else from the layer; with neither,
// the waypoint keeps its symbol.
void Exportar_Polilinea_a_WPT(const TPolilineaCoords& feature, const TCapaPolilineas* layer,
                              TBaliza& waypoint) {
    waypoint.SetSubString(TBaliza::Name, feature.nombre);
    if (feature.puntos.Numero()) waypoint.Coord = feature.puntos[0];
    if (HasNoHeights(feature)) waypoint.Coord.alt = TBaliza::kNoAltitude;
    const TDibIGyMask* icon = feature.attr_lines ? feature.attr_lines->icono : nullptr;
    if (!icon && layer) icon = layer->AttrLines()->icono;
    if (icon) waypoint.SetSubString(TBaliza::Symbol, icon->nom_fitx);
}

// Without points the list isn't touched or marked as changed.
bool Exportar_CapaPolilineas_a_WPTs(const TCjtoPolilineasCoords& set, int layerId, TBalizas& waypoints) {
    const std::vector<const TPolilineaCoords*> points = FeaturesOfLayer(set, layerId, true);
    if (points.empty()) return false;
    const TCapaPolilineas* layer = set.capas.Busca(layerId);
    for (const TPolilineaCoords* point : points) Exportar_Polilinea_a_WPT(*point, layer, waypoints.Anyade());
    waypoints.TeModifique();
    return true;
}

// ---- Routes

void TPolilineaCoords::Importa_Poligono_Ruta(const TRuta& route) {
    SetVertices({});
    for (const TBaliza& waypoint : route) AddVertex(waypoint.Coord);
    VerticesChanged();
}

void Convierte_Ruta_Polilineas(const TRuta& route, TCjtoPolilineasCoords& set) {
    if (route.Numero() < 2) return;
    auto feature = NewInLayer(0);
    // The width of -1 leaves it unset, where Convierte_Ruta_Polilinea passes the route's own.
    StyleAsRoute(route, *feature, -1);
    feature->Importa_Poligono_Ruta(route);
    set.Anyade(*feature.release());
    set.Crea_Rects();
}

void Convierte_Ruta_Polilinea(const TRuta& route, TPolilineaCoords& feature) {
    if (route.Numero() < 2) return;
    StyleAsRoute(route, feature, route.width);
    for (const TBaliza& waypoint : route) {
        feature.AddVertex(waypoint.Coord);
        if (!waypoint.Polilinea) continue;
        const std::span<const TPuntoCoord> path = waypoint.Polilinea->Vertices();
        // A path that starts at its waypoint skips that first point, which was added just above:
        // waypoint A with path A, b, c gives A, b, c. The condition counts as 1 or 0 points to
        // skip.
        for (const TPuntoCoord& p : path.subspan(!path.empty() && path[0] == waypoint.Coord))
            feature.AddVertex(p);
    }
    feature.VerticesChanged();
    feature.Calcula_Longitud();
}

void Exportar_Polilinea_a_Ruta(const TPolilineaCoords& feature, TRuta& route) {
    constexpr int kRouteWidth = 5;
    if (feature.puntos.Numero() < 2) return;
    auto path = std::make_unique<TPolilineaCoords>(feature);  // the feature may be the route's own
    route.Vacia();
    // From here on only the copy is read, since emptying the route may have destroyed the feature.
    route.Anyade_coord(path->Vertices().front(), PtrIdiomaDef->Vuelos[12]);  // "Start"
    route.Anyade_coord(path->Vertices().back(), PtrIdiomaDef->Vuelos[13]);   // "End"
    for (TBaliza& waypoint : route) waypoint.Radio = short_float10(0);
    route.width = kRouteWidth;
    // The route keeps just two waypoints; the whole line hangs on the first as the path to the
    // second, and the route takes it over.
    route.Inserta_Polilinea(path.release(), 0, false);
}
