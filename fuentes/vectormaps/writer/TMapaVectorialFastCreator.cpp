/*
 * Writes a map of cells at several levels into one file. Crea comes first: it checks the
 * parameters, projects the map's box and makes a TLevelVectorialFastCreator for each level.
 * Features then arrive whole, by bands of rows or from the map of a single cell. LayerFor finds or
 * makes their layer, Prepared gathers what is stored of them, and Anyade projects them and has a
 * level cut them. Guarda_Pincelada can pack finished rows into a side file to free memory. Cierra
 * writes head, layers, networks, index and cells, and goes back to fill in the positions.
 */
#include "vectormaps/writer/TMapaVectorialFastCreator.h"

#include <numeric>

#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "base/threads/Parallel.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/ProjectedBox.h"
#include "geocoding/builder/TIndiceGeoCodesMPVFCreator.h"
#include "mapimport/TMapStats.h"
#include "maps/element/TChartBase.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "routing/network/TRedesMapa.h"
#include "vectormaps/TMapaVectorial.h"
#include "vectormaps/fast/MpvfFormat.h"

namespace {

using Feature = TPolilineaFast;

constexpr int kFirstNewLayerId = 0x3000;
constexpr int kHighestSpeed = 155, kMostLanes = 7;
// Also keeps a cell's index, its row times the cells across plus its column, within an int.
constexpr long long kMostCells = 1 << 26;

bool TooManyLayers(DString& error) {
    return Fail(error, PtrIdiomaDef->Mapas[21400]);  // "The map has more layers and styles than a..."
}

bool IsArea(const TPolilineaCoords& feature) {
    return feature.tipo == POLIL__POLIGONO || feature.tipo == POLIL__AREA_PLUGIN;
}

// The product is taken in 64 bits so that it can't overflow before the test: 10000 by 10000 is 100
// million cells, above the limit of 67108864.
bool IsUsable(const TParamsCreateVectLevel& level) {
    return std::min(level.across, level.down) >= 1 &&
           std::max(level.across, level.down) <= mpvf::kMostCellsAcross &&
           static_cast<long long>(level.across) * level.down <= kMostCells &&
           (level.bits == -12 || (level.bits >= 10 && level.bits <= 12));
}

// The layer's style, with what the feature sets itself.
TAttrLines Overlaid(TAttrLines style, const TAttrLines& own) {
    if (TAttrLines::IsSet(own.color)) style.color = own.color;
    if (TAttrLines::IsSet(own.color_relleno)) style.color_relleno = own.color_relleno;
    // From here on zero means not set, so a feature can't bring a layer's value back to zero.
    if (own.FillStyle() > 0) style.estilo_relleno = own.estilo_relleno;
    if (own.estilo_linea > 0) style.estilo_linea = own.estilo_linea;
    if (own.alfa > 0) style.alfa = own.alfa;
    if (own.ancho_pix > 0) style.ancho_pix = own.ancho_pix;
    if (own.ancho_metros > 0) style.ancho_metros = own.ancho_metros;
    if (own.icono) style.icono = own.icono;
    return style;
}

// Tells styles apart in `styleLayers_`. The icon counts by its address, so equal pictures in two
// objects are two styles; widths in metres count to six digits.
std::string StyleKey(const TAttrLines& s) {
    DString key;
    key.Dsprintf("%x %x %d %d %d %d %g %p", s.color.color, s.color_relleno.color, s.estilo_relleno,
                 s.estilo_linea, s.alfa, s.ancho_pix, s.ancho_metros, static_cast<void*>(s.icono));
    return key.c_str();
}

TDatosF2 Importa_Linea(const TPolilineaCoords& feature, const TCapaPolilineas& layer, int id,
                       const TDatosExtraAnyade& extra, bool textures) {
    const TExtRoutingInfo* road = feature.ext_routing.get();
    TDatosF2 out{{}, feature.nombre.c_str(), feature.Vertices().size(),
                 0,  extra.laneWords,        Trata_Extras_y_Buildings(feature, layer, textures)};
    if (out.building && !out.building->picture.empty()) out.name.clear();  // it named the picture
    // BuildCell compares this count with the points of a piece to see if a building is whole, so a
    // square given as five vertices must count as four.
    if (IsArea(feature) && out.vertexCount > 1 && feature.Vertices().front() == feature.Vertices().back())
        out.vertexCount--;  // rings are stored open
    Feature& f = out.header;
    f.TipoCapa = uint16_t(layer.idcapa);
    // One vertex makes a point, whatever kind the feature claims to be.
    f.Tipo = feature.Vertices().size() == 1 || feature.tipo == POLIL__PUNTO ? Feature::Point
             : IsArea(feature)                                              ? Feature::Polygon
                                                                            : Feature::Line;
    f.IdPoly = id & Feature::kNoId;
    f.SentidoDirecto = feature.sentido > 0, f.SentidoInverso = feature.sentido < 0;
    // The caller's speed wins over the road's unless it is zero: 0 on a road of 90 gives 90, and
    // 200 is cut to 155 before the division.
    f.Speed = uint8_t(std::clamp(extra.speed || !road ? extra.speed : road->speed, 0, kHighestSpeed) /
                      Feature::kKmhPerSpeed);
    // If there are lane words, their number replaces the one given.
    f.NumCarriles = uint8_t(
        std::clamp(extra.laneWords.empty() ? extra.lanes : int(extra.laneWords.size()), 0, kMostLanes));
    f.MarcaExtra = extra.extraMark;
    f.EsTunel = extra.tunnel || (road && road->flags & TExtRoutingInfo::Tunnel);
    // Storeys outside -2 to 1 go to the nearer end, so 5 becomes 1.
    f.H1 = int8_t(std::clamp(extra.firstStorey, -2, 1)), f.H2 = int8_t(std::clamp(extra.lastStorey, -2, 1));
    return out;
}

// The layer and all above it are switched on, and their limits leave something of these scales.
bool ShowsBetween(const TCapaPolilineas* layer, double lowest, double highest, bool evenHidden) {
    // One failing ancestor is enough to hide the layer. With a `zoom_dist` of 50, a band from 20
    // to 80 passes and one from 50 to 80 doesn't. `evenHidden` skips the switches but not the
    // limits, and a null layer shows.
    for (; layer; layer = layer->GetCapaMadre())
        if (!(layer->bits.visible || evenHidden) || (layer->hay_dist && lowest >= layer->zoom_dist) ||
            (layer->hay_prox && highest < layer->zoom_prox))
            return false;
    return true;
}

// What `write` adds to the file counts in each record of the path.
template <class Write>
void Measured(TMapStats* stats, std::initializer_list<const char*> path, TFicheroZKV& file, Write write) {
    // The bytes are added at each step down the path: 1000 written under Geocoding and POIs count
    // in both records. Without `stats` it just writes.
    const long long start = file.PosActual64();
    write();
    for (const char* name : path)
        if (stats) stats = &stats->Get(name, true).Add(file.PosActual64() - start);
}

void WriteCorner(TFicheroZKV& file, const TPuntoCoord& corner) {
    file << corner.Lon() << corner.Lat() << 0.0;
}

void WritePositions(TFicheroZKV& file, const std::vector<long long>& positions) {
    file.PonTokenBin(positions.data(), std::span(positions).size_bytes());
}

// `positions` must be as long as the table already there, or what follows it would be overwritten.
// Writing can go on afterwards where it had stopped.
void RewritePositions(TFicheroZKV& file, long long at, const std::vector<long long>& positions) {
    const long long end = file.PosActual64();
    file.Posicionate64(at);
    WritePositions(file, positions);
    file.Posicionate64(end);
}

}  // namespace

bool TMapaVectorialFastCreator::Crea(const TStringNomFitx& target, const TRectCoord& rect,
                                     const TProyeccion& projection, DString& error,
                                     const TParamsCreateVect& params) {
    target_ = target, rect_ = rect, projection_ = projection, params_ = params;
    // Corrections go into the copy `params_`, which the later steps use.
    if (params_.version <= 0) params_.version = Get_version_mapa_vect_fast_creator();
    if (params_.version >= mpvf::WithBitHeads && params_.codingMode == CellFormat::Unframed)
        params_.codingMode = CellFormat::Plain;
    if (params.levels.empty() || params.levels.size() > mpvf::kMostLevels ||
        !std::ranges::all_of(params.levels, IsUsable) || params.codingMode < CellFormat::Unframed ||
        params.codingMode > CellFormat::Plain)
        return Fail(error, "Error param in TMapaVectorialFast");
    if (params_.version < mpvf::OldestWritten || params_.version > mpvf::Newest)
        return Fail(error, PtrIdiomaDef->Mapas[21401]);  // "Only the versions 15 to 26..."

    // This comes before the box is projected, because the box and the cell edges are in the
    // projection's unit.
    if (!projection_.GetUsaMetros()) projection_.SetUnidadMetros(true);
    if (!rect.filled || !ProjectedBox(rect, projection_, projectedRect_) ||
        !(projectedRect_.Ancho() > 0 && projectedRect_.Alto() > 0))
        return Fail(error, PtrIdiomaDef->Mapas[21402]);  // "The map is empty, or has no extent..."
    for (const TParamsCreateVectLevel& level : params.levels) levels_.emplace_back(projectedRect_, level);
    levelBytes_.resize(levels_.size());
    if (params.allLayersVisible) layers.SetAllVisible();
    return ReduceCapas14bits() || TooManyLayers(error);
}

// ---- Layers: a cell stores only their ids, in 14 bits

bool TMapaVectorialFastCreator::ReduceCapas14bits() {
    const auto fits = [](int id) { return id >= 0 && id < Feature::kMostLayers; };
    // Taken before any id changes, so features that name a layer by its old id still find it.
    bySourceId_ = layers.ById();
    usedIds_.assign(Feature::kMostLayers, false);
    // Marking needs a round of its own. Were new ids handed out at once, one could equal that of a
    // layer not yet visited.
    layers.ForEachLayer([&](TCapaPolilineas& layer) {
        layer.UpdateEscalasMPix();
        if (fits(layer.idcapa)) usedIds_[layer.idcapa] = true;
    });
    bool enough = true;
    layers.ForEachLayer([&](TCapaPolilineas& layer) {
        if (!fits(layer.idcapa)) layer.idcapa = FreeLayerId();
        enough &= layer.idcapa >= 0;
    });
    return enough;
}

// Tries each id once, from kFirstNewLayerId up and then round: with 14 bits, 12288 to 16383 and
// then 0 to 12287. `triedIds_` never goes back, so no id is given twice although `usedIds_` isn't
// updated here. -1: none is left.
int TMapaVectorialFastCreator::FreeLayerId() {
    while (triedIds_ < Feature::kMostLayers)
        if (const int id = (kFirstNewLayerId + triedIds_++) % Feature::kMostLayers; !usedIds_[id]) return id;
    return -1;
}

// Null: no id is left. An unknown source id gets a new layer, which `bySourceId_` remembers for
// later features; attributes of the feature's own lead on to a sublayer.
TCapaPolilineas* TMapaVectorialFastCreator::LayerFor(const TPolilineaCoords& feature) {
    TCapaPolilineas*& layer = bySourceId_[feature.capa_id];
    if (!layer) {
        const int id = FreeLayerId();
        if (id < 0) return nullptr;
        layer = &layers.AddLayer(id);
    }
    return feature.attr_lines ? SearchOrCreateSubLayer(*layer, *feature.attr_lines) : layer;
}

TCapaPolilineas* TMapaVectorialFastCreator::SearchOrCreateSubLayer(TCapaPolilineas& layer,
                                                                   const TAttrLines& own) {
    const TAttrLines day = Overlaid(layer.attr_dia, own);
    // A feature that repeats the layer's style needs no sublayer, which saves an id.
    if (day == layer.attr_dia && day.icono == layer.attr_dia.icono) return &layer;
    // Features of one layer with equal styles share this entry. It stays null when the ids run
    // out.
    TCapaPolilineas*& sublayer = styleLayers_[{layer.idcapa, StyleKey(day)}];
    if (sublayer) return sublayer;
    const int id = FreeLayerId();
    if (id < 0) return nullptr;

    sublayer = &layer.Sublayers().AddLayer(id);
    sublayer->nombre = DString(layer.nombre) << '_' << id;
    sublayer->attr_dia = day;
    sublayer->attr_noche = Overlaid(layer.attr_noche, own);
    // Where the day colour is unchanged, the night keeps the layer's own. Otherwise a feature that
    // merely repeats a red of the day would be red at night too.
    if (day.color == layer.attr_dia.color) sublayer->attr_noche.color = layer.attr_noche.color;
    if (day.color_relleno == layer.attr_dia.color_relleno)
        sublayer->attr_noche.color_relleno = layer.attr_noche.color_relleno;
    sublayer->fitx_icono = own.icono ? TStringNomFitx(own.icono->nom_fitx).nom_fitx_ext() : layer.fitx_icono;
    // PackCells looks up `clase_ruta` by the stored layer id, so roads in a sublayer need their
    // parent's value.
    sublayer->clase_ruta = layer.clase_ruta, sublayer->velocidad = layer.velocidad;
    sublayer->etiquetar = layer.etiquetar, sublayer->opciones_relleno = layer.opciones_relleno;
    sublayer->altura = layer.altura;
    return sublayer;
}

// ---- Features

bool TMapaVectorialFastCreator::Shows(size_t level, const TCjtoPolilineasCoords& source,
                                      const TPolilineaCoords& feature, const TCapaPolilineas& layer) const {
    // Three things can hide a feature in this band: its layer or one above it, its own limit (up
    // to 0.01 counts as none), and its level in the source. Crea has already switched on the map's
    // own layers if all are to show, but the source's levels keep their switches, so the flag is
    // passed for them.
    const TParamsCreateVectLevel& band = params_.levels[level];
    const double scale = band.lowestScale;
    const float ownLimit = feature.attr_lines ? feature.attr_lines->max_mpix : 0;
    return ShowsBetween(&layer, scale, band.highestScale, false) && !(ownLimit > 0.01 && ownLimit <= scale) &&
           ShowsBetween(source.niveles.Busca(feature.nivel), scale, band.highestScale,
                        params_.allLayersVisible);
}

// Empty and hidden features are skipped and still return true. False means that no id was left for
// a layer.
bool TMapaVectorialFastCreator::Anyade_Poly_a_MPVF(const TCjtoPolilineasCoords& source,
                                                   const TPolilineaCoords& feature, int id,
                                                   const TDatosExtraAnyade& extra, DString& error) {
    if (feature.Vertices().empty() || !feature.bits.visible) return true;
    TCapaPolilineas* layer = LayerFor(feature);
    if (!layer) return TooManyLayers(error);
    layer->num_entidades++;
    // Made from the full outline. A building that loses vertices below no longer matches
    // `vertexCount`, so BuildCell leaves out its heights and picture.
    const TDatosF2 prepared = Prepared(feature, *layer, id, extra);

    std::optional<TPolilineaCoords> simplified;
    for (size_t level = 0; level < levels_.size(); level++) {
        if (!Shows(level, source, feature, *layer)) continue;
        if (level && feature.Vertices().size() > 2) {
            // The same copy is thinned further from level to level, so each starts from the result
            // of the one before. This suits levels that run from fine to coarse.
            if (!simplified) simplified.emplace(feature);
            const double tolerance = params_.levels[level].lowestScale;
            // A lowest scale of 5 passes 5 and 25. When the reduction returns true, the loop ends
            // and this level and those after it don't get the feature.
            if (simplified->Reduccion_Douglas_Peucker(projection_, tolerance, tolerance * tolerance)) break;
        }
        Anyade(simplified ? *simplified : feature, prepared, levels_[level], levels_[level].Rows(-1, -1));
    }
    return true;
}

// Adds to one band of one level, with the outline as given, not simplified. Returns its number of
// points, 0 if it is skipped or not shown there, -1 if the ids for layers have run out.
int TMapaVectorialFastCreator::Anyade_Poly_a_MPVF(const TCjtoPolilineasCoords& source,
                                                  const TPolilineaCoords& feature, int id, const Band& band,
                                                  const TDatosExtraAnyade& extra, DString& error) {
    if (feature.Vertices().empty() || !feature.bits.visible) return 0;
    TCapaPolilineas* layer = LayerFor(feature);
    if (!layer) return TooManyLayers(error), -1;
    if (!Shows(band.level, source, feature, *layer)) return 0;
    // A feature may come again for other bands and levels, so it is counted only with the band
    // that starts at the first row of level 0.
    layer->num_entidades += band.level == 0 && band.firstRow <= 0;
    TLevelVectorialFastCreator& level = levels_[band.level];
    Anyade(feature, Prepared(feature, *layer, id, extra), level, level.Rows(band.firstRow, band.lastRow));
    return feature.puntos.Numero();
}

bool TMapaVectorialFastCreator::AddCellMPV(int level, int row, int column, const TStringNomFitx& cellMap,
                                           const TStringNomFitx&, DString& error) {
    // As unsigned numbers negative values become huge, so one comparison checks both ends.
    if (size_t(level) >= levels_.size() || unsigned(row) >= unsigned(levels_[level].grid.down) ||
        unsigned(column) >= unsigned(levels_[level].grid.across))
        return Fail(error, "Error param in TMapaVectorialFast");
    TMapaVectorial source(nullptr);
    if (!source.Lee(cellMap, error, nullptr)) return false;
    for (int id = 0; id < source.Numero(); id++) {
        const TPolilineaCoords& feature = source.features[id];
        TCapaPolilineas* layer = LayerFor(feature);
        if (!layer) return TooManyLayers(error);
        layer->num_entidades++;
        // The range is this single cell, so what reaches beyond it is cut off. Scale limits aren't
        // tested here.
        Anyade(feature, Prepared(feature, *layer, id, {}), levels_[level], {column, column, row, row});
    }
    return true;
}

DString TMapaVectorialFastCreator::InMapPage(DString text) const {
    if (codepage) text.ChangeCodepage(codepage);
    return text;
}

TDatosF2 TMapaVectorialFastCreator::Prepared(const TPolilineaCoords& feature, const TCapaPolilineas& layer,
                                             int id, const TDatosExtraAnyade& extra) const {
    TDatosF2 out = Importa_Linea(feature, layer, id, extra, params_.textureFolder.strlen());
    // The name may be empty because Importa_Linea found that it named a picture; taking it from
    // the feature again would bring that text back.
    if (codepage && !out.name.empty()) out.name = InMapPage(feature.nombre).c_str();
    // The words and their number are stored apart, so both must go.
    if (dropLanes) out.laneWords.clear(), out.header.NumCarriles = 0;
    if (dropHeights) out.header.H1 = out.header.H2 = 0;
    return out;
}

// Projects all vertices at once, then takes them ring by ring. A feature that can't be projected
// is left out without an error.
void TMapaVectorialFastCreator::Anyade(const TPolilineaCoords& feature, const TDatosF2& prepared,
                                       TLevelVectorialFastCreator& level, const CellRange& cells) const {
    std::vector<vector2D> all(feature.Vertices().size());
    if (!projection_.Coords_a_Proyeccion(feature.Vertices(), all, -1)) return;
    gpc_polygon rings;
    feature.ForEachRing([&](int first, int count) {
        std::vector<vector2D> ring(all.begin() + first, all.begin() + first + count);
        if (prepared.header.Tipo == Feature::Polygon) {
            // Rings are gathered rather than added one by one, because clipping must see outlines
            // and holes together.
            if (count >= 3) rings.push_back({std::move(ring)});
        } else if (prepared.header.Tipo == Feature::Point) {
            // Each vertex becomes a feature of its own.
            for (const vector2D& point : ring) level.AddLine(prepared, {&point, 1}, cells);
        } else if (count > 1) {
            // The vertices of a closed kind don't repeat the first one, so without this the last
            // side would be missing.
            if (feature.IsClosedKind()) ring.push_back(all[first]);
            level.AddLine(prepared, ring, cells);
        }
    });
    // For lines and points `rings` is empty, and the call does nothing.
    level.AddPolygon(prepared, rings, cells);
}

// ---- The file

void TMapaVectorialFastCreator::WriteHeader(TFicheroZKV& file) const {
    // The version decides which fields are written. Their order is part of the format, so a new
    // one needs a test of the version.
    const int version = params_.version;
    DString projectionText;
    projection_.Guarda_IMP(projectionText);
    file << version << Datums->Indica_Datum_Usado_Internal();
    if (version >= mpvf::WithDescription)
        file << InMapPage(target_.nom_fitx_sinext() << '|' << params_.description);
    WriteCorner(file, rect_.ExtremoSW());
    WriteCorner(file, rect_.ExtremoNE());
    file << projectionText << projectedRect_.left << projectedRect_.bottom << projectedRect_.right
         << projectedRect_.top;
    file << nominalScale << (params_.flags | (networks && networks->EsOk() ? MAPKIND_Routable : 0));
    if (version >= mpvf::WithCodepage) file << (codepage ? codepage : DString().GetCodepage());
    if (version >= mpvf::WithLanguages) {
        // Without an index the count is 0 and no codes follow.
        const VectorS<DString> none, &languages = addressIndex ? addressIndex->languageCodes : none;
        file << languages.Numero();
        for (const DString& language : languages) file << language;
    }
    if (version >= mpvf::WithIds) file << internationalId << seriesId << (addressIndex != nullptr);
    if (version >= mpvf::WithIds && addressIndex) addressIndex->Guarda_PreListaPaises(file, version);
    if (version < mpvf::WithLanguages) return;
    const bool bordered = border && border->Vertices().size() > 2;
    file << int{bordered};
    if (bordered) border->Guarda_Fitx(file, PROY_LatLon);
}

// Its kind, its length and the position of its places are known last.
void TMapaVectorialFastCreator::WriteAddressIndex(TFicheroZKV& file) const {
    if (!addressIndex) return void(file << uint8_t(mpvf::NoIndex));
    auto* builder = params_.version >= mpvf::WithDescription
                        ? dynamic_cast<TIndiceGeoCodesMPVFCreator*>(addressIndex)
                        : nullptr;
    file << uint8_t(builder ? mpvf::IndexAndPlaces : mpvf::IndexOnly);
    const long long start = file.PosActual64();
    // Leaves room for the length and, with places, their position. The length includes this room:
    // 8 bytes, 1000 of index and 500 of places make 1508, and the places begin at `start` + 1008,
    // stored as a position in the file.
    file.Skip((builder ? 2 : 1) * sizeof(int));
    const auto partsOf = [&](const char* section) {
        return stats ? stats->Get("Geocoding", true).Get(section, true).ForSeries() : FuncStats();
    };
    Measured(stats, {"Geocoding", "Index"}, file, [&] { addressIndex->Guarda_Fitx(file, partsOf("Index")); });
    const int places = file.PosActual();
    if (builder)
        Measured(stats, {"Geocoding", "POIs"}, file,
                 [&] { builder->Guarda_Fitx_POIs(file, rect_, partsOf("POIs")); });
    const long long end = file.PosActual64();
    file.Posicionate64(start);
    file << int(end - start);
    if (builder) file << places;
    file.Posicionate64(end);
}

bool TMapaVectorialFastCreator::WriteNetworks(TFicheroZKV& file, TMonitorProc* monitor,
                                              DString& error) const {
    const bool present = networks && networks->EsOk();
    file << present;
    if (!present) return true;
    const long long start = file.PosActual64();
    // Holds the place of the length, which includes these 8 bytes: networks of 100 bytes give 108.
    file << 0LL;
    bool written = false;
    Measured(stats, {"Network"}, file, [&] {
        written = networks->Guarda_Fitx(file, stats ? &stats->Get("Network", true) : nullptr, monitor, error);
    });
    if (!written) return false;
    RewritePositions(file, start, {file.PosActual64() - start});
    return true;
}

bool TMapaVectorialFastCreator::WriteSections(TFicheroZKV& file, TMonitorProc* monitor, DString& error) {
    constexpr double kCreationValue = 31536000;
    constexpr int kOddVersion = 17, kOddLayerForm = 14, kOldLayerForm = 17, kNewestLayerForm = 0;
    const int version = params_.version;
    if (version >= mpvf::WithCodepage)
        file << (params_.iconFile.strlen() ? params_.iconFile.nom_fitx_ext() : DString(mpvf::kUsualIconFile));
    if (version >= mpvf::WithIconFile) {
        TFicheroZKV icons;
        const bool found = params_.iconFile.strlen() &&
                           icons.Abre(params_.iconFile, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary);
        std::string bytes(found ? std::max(icons.FileSize(), 0) : 0, '\0');
        // An icon file that is missing or can't be read doesn't stop the map: a size of 0 is
        // written, with no bytes behind it.
        if (found && !icons.LeeTokenBin(bytes.data(), std::ssize(bytes))) bytes.clear();
        (file << int(bytes.size())).PonTokenBin(bytes.data(), std::ssize(bytes));
    }
    layers.GuardaL(file,
                   version >= mpvf::WithDescription ? kNewestLayerForm
                   : version == kOddVersion         ? kOddLayerForm
                                                    : kOldLayerForm,
                   layersName, codepage);
    if (!WriteNetworks(file, monitor, error)) return false;
    file << params_.codingMode << 0 << "";  // not enciphered
    WriteAddressIndex(file);
    TTempsUTC now;
    now.Set_Ahora();
    file << now.Anyo << now.Mes << now.Dia << kCreationValue << "";
    return true;
}

// Packs the cells from `first` up to, but not including, `end` and gives them to `take` in the
// order of their indices. If the monitor returns false, so does this, and `error` stays as it was.
bool TMapaVectorialFastCreator::PackCells(size_t index, size_t first, size_t end, TMonitorProc* monitor,
                                          DString& error,
                                          const std::function<void(const std::string&)>& take) {
    constexpr size_t kBatchSize = 16384;
    const TLevelVectorialFastCreator& level = levels_[index];
    // Versions before WithIconFile have no field for a level's bits, so their cells are packed
    // with 12.
    const CellFormat format{params_.codingMode, mpvf::VersionCelda(params_.version),
                            params_.version >= mpvf::WithIconFile ? level.grid.bits : 12};
    std::vector<int> rankOfLayer(Feature::kMostLayers);
    std::vector<char> routing(Feature::kMostLayers);
    int rank = 0;
    layers.ForEachLayer([&](TCapaPolilineas& layer) {
        // Both tables are indexed by layer id, which ReduceCapas14bits has brought below
        // kMostLayers. They are complete before the threads start to read them.
        rankOfLayer[layer.idcapa] = rank++, routing[layer.idcapa] = layer.clase_ruta;
    });
    const TDibVect::LayerTest routes = [&](int id) { return routing[id] != 0; };

    // Batches limit how many packed cells wait in memory: 40000 go as 16384, 16384 and 7232.
    for (; first < end; first += kBatchSize) {
        const size_t count = std::min(kBatchSize, end - first);
        std::vector<std::string> packed(count);
        std::vector<DString> reasons(count);
        // Each task writes only to its own two slots, so no lock is needed. The level must not
        // change meanwhile.
        ParallelFor(count, [&](size_t i) {
            level.BuildCell(int(first + i), rankOfLayer, params_.textureFolder)
                .Guarda(packed[i], format, routes, reasons[i]);
        });
        for (size_t i = 0; i < count; i++) {
            // An empty result means failure, and `overflowedLevel` keeps the level where it
            // happened. Cells before it have already been taken.
            if (packed[i].empty()) return overflowedLevel = int(index), Fail(error, reasons[i]);
            take(packed[i]);
        }
        if (monitor && !monitor->Incre(int(count))) return false;
    }
    return true;
}

// Packs a band of rows into the side file and frees their pieces. Packing goes on from the first
// cell not yet done, so bands must come from row 0 upwards, and only when their features are
// complete: pieces added later to packed rows would not reach the map.
bool TMapaVectorialFastCreator::Guarda_Pincelada(int index, TMonitorProc* monitor, int firstRow, int lastRow,
                                                 DString& error) {
    TLevelVectorialFastCreator& level = levels_.at(index);
    const CellRange rows = level.Rows(firstRow, lastRow);
    auto& packed = levelBytes_[index].packed;
    // One side file serves all levels; `packed` keeps the place and size of each cell in it.
    if (!bands_.Abierto()) {
        bandsName_ = DString(target_) << ".cells";
        if (!bands_.Abre(bandsName_, TFicheroZKV::MF_Write | TFicheroZKV::MF_InPlace | TFicheroZKV::MF_Binary,
                         &error))
            return false;
    }
    // With 10 cells across, rows 0 to 4 end at 50, and the band of rows 5 to 9 then packs cells 50
    // to 99.
    const size_t end = size_t(rows.lastRow + 1) * level.grid.across;
    TMonitorProc::Start(monitor, SaturateInt(int64_t(end) - std::ssize(packed)));
    bool stored = true;
    if (!PackCells(index, packed.size(), end, monitor, error, [&](const std::string& cell) {
            packed.emplace_back(bands_.PosActual64(), int(cell.size()));
            stored &= bands_.PonTokenBin(cell.data(), std::ssize(cell));
        }))
        return false;
    // Not before PackCells is done, as it builds the cells from these pieces.
    level.Release(rows);
    return stored || Fail(error, DString("Error writing the file ") << bandsName_);
}

bool TMapaVectorialFastCreator::Guarda_Celdas(TFicheroZKV& file, size_t index, TMonitorProc* monitor,
                                              DString& error) {
    const TParamsCreateVectLevel& grid = levels_[index].grid;
    const long long start = file.PosActual64();
    file << grid.across << grid.down << grid.highestScale;
    if (params_.version >= mpvf::WithIconFile) file << int8_t(grid.bits);
    const long long table = file.PosActual64();
    std::vector<long long> positions(size_t(grid.across) * grid.down);
    // Zeros hold the place of the table until the positions are known.
    WritePositions(file, positions);
    const long long cells = file.PosActual64();

    size_t done = 0;
    const auto write = [&](const std::string& cell) {
        positions[done++] = file.PosActual64();
        file.PonTokenBin(cell.data(), std::ssize(cell));
    };
    std::string cell;
    // Cells from the side file have the lowest indices and are copied first. `done` then tells
    // PackCells where to go on, so a level without bands is packed here entirely.
    for (const auto& [place, size] : levelBytes_[index].packed) {
        cell.resize(size);
        if (!bands_.LeeBytesPos(place, cell.data(), size))
            return Fail(error, DString("Error writing the file ") << bandsName_);
        write(cell);
        if (monitor && !monitor->Incre()) return false;
    }
    if (!PackCells(index, done, positions.size(), monitor, error, write)) return false;
    RewritePositions(file, table, positions);

    const long long bytes = levelBytes_[index].written = file.PosActual64() - start;
    if (!stats) return true;
    TMapStats& own = stats->Get("Layers", true).Add(bytes).Get(DString("Layer") << index, true).Add(bytes);
    // The table of positions counts as part of the head.
    own.Get("Head", true).Add(cells - start);
    own.Get("Cells", true).Add(file.PosActual64() - cells).SetElements(int(positions.size()));
    return true;
}

// Comes last, when all features have been added, because cells not yet packed are built here.
// Failures close the file with false; it is closed with true only after everything has been
// written.
bool TMapaVectorialFastCreator::Cierra(TMonitorProc* monitor, DString& error) {
    TFicheroZKV file;
    if (!file.Abre(target_, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe, &error))
        return false;
    // A std::runtime_error thrown while the head or the sections are written becomes an ordinary
    // failure with its text.
    try {
        Measured(stats, {"MapHead"}, file, [&] { WriteHeader(file); });
        if (!WriteSections(file, monitor, error)) return file.CierraEx(false), false;
    } catch (const std::runtime_error& failure) {
        return file.CierraEx(false), Fail(error, failure.what());
    }
    file << int(levels_.size());
    const long long table = file.PosActual64();
    // As with the cells, zeros are written first and the positions of the levels replace them at
    // the end.
    std::vector<long long> positions(levels_.size());
    WritePositions(file, positions);

    long long cells = 0;
    // Crea refuses grids above kMostCells, so each product fits an int; the sum over the levels is
    // kept in 64 bits.
    for (const TParamsCreateVectLevel& level : params_.levels) cells += level.across * level.down;
    TMonitorProc::Start(monitor, SaturateInt(cells));
    for (size_t level = 0; level < levels_.size(); level++) {
        positions[level] = file.PosActual64();
        if (!Guarda_Celdas(file, level, monitor, error)) return file.CierraEx(false), false;
    }
    RewritePositions(file, table, positions);
    if (stats) stats->Add(file.PosActual64());
    return file.CierraEx(true, &error);
}

// ---- Reports

void TMapaVectorialFastCreator::Guarda_Stats_Cabecera(DString& text) const {
    for (const bool fast : {false, true})
        if (networks && networks->GetRed(fast).EsOk())
            networks->GetRed(fast).GetStatsSaving(text << "Red " << fast << ":\r\n");
    // Other kinds of index add nothing to the report.
    if (const auto* builder = dynamic_cast<TIndiceGeoCodesMPVFCreator*>(addressIndex))
        builder->GetStats(text << "Indice: \r\n");
}

// Guarda_Celdas sets `written`, so the size on disk is known only after Cierra has written the
// level.
void TMapaVectorialFastCreator::Guarda_Stats(int level, DString& text) const {
    const TParamsCreateVectLevel& grid = levels_.at(level).grid;
    text << "ncapa=" << level << "\r\n  ncells=" << grid.across * grid.down << "  ncellsx=" << grid.across
         << "  ncellsy=" << grid.down << "\r\n  escala=" << grid.highestScale
         << "\r\n  disksize=" << levelBytes_[level].written << "\r\n";
}
