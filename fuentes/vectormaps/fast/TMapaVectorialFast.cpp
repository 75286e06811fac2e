/*
 * Joins the layers, road networks, address index and levels of a fast map and answers for them as
 * one element: fields, children, zoom limits and painting. Pinta chooses a level from the scale or
 * from forcedLevel_ and passes to later levels until one has few enough cells in sight. PaintLevel
 * then fetches those cells through the cache, paints them and keeps them in inSight_. The levels
 * come from reading the header, so Pinta does nothing before that.
 */
#include "vectormaps/fast/TMapaVectorialFast.h"

#include "base/TRegistroUsuario.h"
#include "canvas/IDCcoord.h"
#include "drawing/MapNames.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geocoding/index/TAreaElemGPS.h"
#include "geocoding/index/TIndiceGeoCodesMPVF.h"
#include "maps/element/MapConstants.h"
#include "maps/element/TMapa.h"
#include "maps/raster/RequestModes.h"
#include "polylines/layers/TGestorCapas.h"
#include "vectormaps/paint/CellPainter.h"
#include "vectormaps/roads/MapNetworks.h"

namespace {

constexpr double kFinestNominalScale = 0.45, kLeastThreshold = 1e-5;
constexpr int kMostCells = 100, kMostCellsInScene = 16;
constexpr int kCellsTowardsHorizon = 64;   // so many times as many may lie in sight
constexpr int kPixelsPerCell = 100 * 100;  // a large screen may show more cells

}  // namespace

TMapaVectorialFast::TMapaVectorialFast(TElementoGPS* parent)
    : TMapaVectorialBase(OBJ_VectorMap, parent),
      layers_(new TCapasPolilineasMain(this)),
      networks_(MakeNetworks<TRedMapaMPVF>(*this, *this)) {}

TMapaVectorialFast::~TMapaVectorialFast() {
    networks_ = nullptr;  // waits for those who route on it
    picked_ = nullptr;
    addressIndex = nullptr;  // it reads from the file
    // Layers that GestorCapas doesn't take back are deleted here.
    if (!GestorCapas.Descarga(layers_, this)) delete layers_;
}

// ---- What it is

MapPlane TMapaVectorialFast::Plane() const {
    // -1 stands for a datum that isn't known or is already the current one.
    return {projection_, !Datums->Existe(datum) || &Datums->See(datum) == Datums->Actual() ? -1 : datum};
}

DString TMapaVectorialFast::ProgramText(std::string_view stored) const {
    DString text(stored.data(), int(stored.size()), codepage_);
    text.ChangeCodepage(DString().GetCodepage());
    return text;
}

// A map counts as raised through paintable3D, a building in a cell read so far, or a layer with a
// height. The answer may thus turn true as cells are read. When asScene is false it is true
// regardless.
bool TMapaVectorialFast::Pintable3D(bool asScene) const {
    bool raised = paintable3D ||
                  std::ranges::any_of(levels_, [](const auto& level) { return level->hasBuildings.load(); });
    layers_->ForEachLayer([&](const TCapaPolilineas& layer) { raised |= layer.altura > 0; });
    return !asScene || raised;
}

double TMapaVectorialFast::Escala_Mpix() const {
    // NaN and infinity give 0.45, as does anything finer: 0.2 becomes 0.45, while 3 stays 3.
    return std::isfinite(nominalScale_) ? std::max(nominalScale_, kFinestNominalScale) : kFinestNominalScale;
}

float TMapaVectorialFast::GetFarZoomLevel() const {
    constexpr float kUnlimited = 900;
    constexpr size_t kFullLadder = 4;
    if (levels_.empty()) return -1;
    const float last = levels_.back()->scale;
    bool limitless = false;
    for (const TCapaPolilineas& layer : layers_->lista) limitless |= !layer.hay_dist;
    const float ofLevels =
        last < kLeastThreshold || (last >= kUnlimited && levels_.size() >= kFullLadder) ? -1 : last;
    // -1 means no limit, but it loses to a real one: a last level at 50 and layers with -1 give
    // 50.
    return std::max(ofLevels, limitless || !layers_->TieneHijos() ? -1 : layers_->GetFarZoomLevel());
}

long long TMapaVectorialFast::Memoria_Estimada(bool) {
    // Cells aren't counted here, as they lie in the shared cache, which tells its own memory.
    return sizeof *this + levels_.size() * sizeof(TLevelVectorialFast) + networks_->Memoria_Estimada() +
           (addressIndex ? addressIndex->Memoria_Estimada() : 0);
}

bool TMapaVectorialFast::CreaTrozo(TMapaVectorialBase&, const TRectCoord&, bool, DString& error,
                                   TMonitorProc*) {
    // "Cannot create a map section of mpvf"
    error = PtrIdiomaDef->DudazUZI[24253];
    return false;
}

// ---- In the data tree

void TMapaVectorialFast::Elimina_Capa(TCapaPolilineas* layer, bool) {
    auto* list = dynamic_cast<TCapasPolilineas*>(layer->padre);
    if (list && list->EliminaCapa(layer)) list->TeModifique();
}

int TMapaVectorialFast::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    children.Anyade(*layers_);
    if (addressIndex) children.Anyade(addressIndex->AreaElement());
    if (HayInfoRed()) children.Anyade(*networks_);
    return children.Numero();
}

bool TMapaVectorialFast::Busca_Elemento_GPS(const TElementoGPS& element) const {
    return &element == this || &element == picked_.get() || &element == layers_ ||
           layers_->Busca_Elemento_GPS(element) || (networks_ && networks_->Busca_Elemento_GPS(element)) ||
           (addressIndex && addressIndex->AreaElement().Busca_Elemento_GPS(element));
}

void TMapaVectorialFast::Obten_Campos_Props(TCampos& fields) {
    fields.Anyade(CAMPO_MapRoadNetwork);
    fields.Anyade(CAMPO_MapLevelToDraw);
}

bool TMapaVectorialFast::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value,
                                                   TParamsRetValCampo& params) {
    const auto plain = [&](int number) { return value.valor = number, value.texto = number, true; };
    const auto formatted = [&](int number) {
        return value.valor = number, Prepara_String_Campo(field, value, params), true;
    };
    switch (field) {
        case CAMPO_MapCodePage:
            return plain(codepage_);
        case CAMPO_MapLevelToDraw:
            return plain(forcedLevel_);
        case CAMPO_MapVersion:
            return plain(version_);
        case CAMPO_Map3D:
            return formatted(Pintable3D(true));
        case CAMPO_MapRoadNetwork:
            return formatted(HayInfoRed());
        case CAMPO_MapNumberOfLines:
        case CAMPO_MapNumberOfPoints:
            return formatted(0);
        default:
            return false;
    }
}

bool TMapaVectorialFast::Campo_Global_Editable(TEnumCampo field) const {
    return field == CAMPO_MapLevelToDraw || (field == CAMPO_Map3D && EsModoProto());
}

bool TMapaVectorialFast::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString&) {
    // A number below 0 is stored as 0, which leaves the choice of level to the scale.
    if (field == CAMPO_MapLevelToDraw) forcedLevel_ = std::max(int(value.AsInteger()), 0);
    if (field == CAMPO_Map3D && EsModoProto()) paintable3D = value.AsInteger() != 0;
    return Campo_Global_Editable(field);
}

bool TMapaVectorialFast::Get_Lista_Campo(IDCcoord* idc, TEnumCampo field, VectorP<TValCampo>& values) {
    return field == CAMPO_LineLayer && layers_->Get_Lista_Campo(idc, field, values);
}

// ---- Painting

int TMapaVectorialFast::LevelForScale(double metresPerPixel) const {
    // With scales 5, 20 and 0, 12 metres per pixel picks level 1 and 50 picks level 2. A forced
    // level of 0 counts as none, and one beyond the end is cut to the last.
    const int last = GetNumLevels() - 1;
    if (forcedLevel_ > 0) return std::min(forcedLevel_, last);
    for (int i = 0; i < last; i++)
        if (levels_[i]->scale < kLeastThreshold || levels_[i]->scale >= float(metresPerPixel)) return i;
    return last;
}

void TMapaVectorialFast::Pinta(IDCcoord& idc, int what, int& level) {
    if (!(what & PAINT_Raster) || !idc.Proyeccion() || levels_.empty()) return;
    // A level from the caller stays in forcedLevel_ for later paintings as well.
    if (level >= 0) forcedLevel_ = level;
    // The loop below ends at the last level at the latest, which paints whatever the count.
    int painted = LevelForScale(idc.EscalaMpix());
    while (!PaintLevel(idc, painted, painted == GetNumLevels() - 1)) painted++;
    // A negative level brings back the one painted, coded to stay negative: level 2 gives -3, so
    // passing it in again forces nothing.
    if (level < 0) level = -1 - painted;
    networks_->Pinta(idc);
}

// False: too many of its cells are in sight. The last level then shows those that are nearest.
bool TMapaVectorialFast::PaintLevel(IDCcoord& idc, int index, bool lastResort) {
    TLevelVectorialFast& level = *levels_[index];
    const auto painter = std::make_shared<CellPainter>(idc, Plane(), *layers_, codepage_, nombre.npath());
    const std::vector<TRectIGd> seen = painter->MapInSight(projectedRect_);
    const TRectIG screen = idc.GetClientRectV();
    // A flat screen of 1920 by 1080 pixels allows 207 cells in place of 100; a scene has 16 on any
    // screen.
    const size_t most =
        painter->InScene() ? kMostCellsInScene : std::max(kMostCells, screen.Area(false) / kPixelsPerCell);
    // Counting by arithmetic comes before listing, so a level with far too many cells is refused
    // without building their numbers. Views that aren't flat may see 64 times as many, as the list
    // is cut to the nearest further down.
    long long count = 0;
    for (const TRectIGd& box : seen) count += level.CountCells(box);
    if (!lastResort && size_t(count) > most * (idc.modo == VIEW_Flat ? 1 : kCellsTowardsHorizon))
        return false;

    std::vector<int> cells;
    for (const TRectIGd& box : seen) {
        const std::vector<int> more = level.CellsTouching(box);
        cells.insert(cells.end(), more.begin(), more.end());
    }
    // Several boxes can share cells, and each cell must be painted once.
    if (seen.size() > 1) {
        std::ranges::sort(cells);
        cells.erase(std::unique(cells.begin(), cells.end()), cells.end());
    }
    // In a scene the cells are sorted nearest first even when they are few; squared distances give
    // the same order as real ones.
    if (cells.size() > most || painter->InScene()) {
        const vector2D viewer = painter->ViewerOnMap(seen[0].Centro());
        std::ranges::sort(cells, {}, [&](int cell) { return Distancia2(level.CentreOf(cell), viewer); });
        cells.resize(std::min(cells.size(), most));
    }
    std::vector<HeldCell> held = level.Busca_o_Crea(cells);
    const auto pictureOf = [&](size_t i, TBlockerCelda& holder) {
        return roofPictures_->OfCell(index, cells[i] % level.ncx, cells[i] / level.ncx, holder);
    };
    painter->Paint(held, roofPictures_ ? CellPainter::PictureOf(pictureOf) : nullptr);
    // The names may be painted later, so the lambda keeps the painter and its cells alive until
    // then.
    MapNames::WhenAllIsPainted(idc, [painter, held] { painter->PaintNames(); });
    // Holding the cells keeps the cache from dropping what was painted last.
    if (!idc.miniature) inSight_ = std::move(held);
    return true;
}

void TMapaVectorialFast::Pinta_Elemento(IDCcoord& idc, TParamsSubTDib*, TTElementoGPS_Sels* selection) {
    if (idc.modo == VIEW_Scene || !idc.Proyeccion() || !selection ||
        !(selection->flags_pintar & kSecondSelectionBit))
        return;
    // An index that leads to no cell paints nothing.
    const FoundFeature found = FeatureOf(selection->indice_sub);
    if (!found.cell) return;
    CellPainter(idc, Plane(), *layers_, codepage_, nombre.npath()).PintaSelect(*found.cell, found.feature);
    PaintHouseNumbers(idc, found);
    PaintForbiddenTurns(idc, found);
}
