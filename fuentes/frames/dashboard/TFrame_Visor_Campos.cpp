/*
 * Keeps a window of tiles in step with the chosen fields, the guidance of the selected mobile and
 * the room it has. `Init` deletes and remakes the tiles, `Reubica` places them, and `Actualiza`
 * and the timer have them read their values. Tiles, sizes and places share one order, so an index
 * holds for all three. When the sizes change, `onTilesChanged` tells the panel, whose `MakeRoom`
 * then grows or shrinks its dock after the current event.
 */
#include "frames/dashboard/TFrame_Visor_Campos.h"

#include <wx/aui/dockart.h>

#include "base/Platform.h"
#include "canvas/TSkinVarnoGPS.h"
#include "commands/Commands.h"
#include "dialogs/choosers/TForm_Seleccion_Campos.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "frames/dashboard/TFrame_Visor_Campo.h"
#include "frames/dashboard/TileGrid.h"
#include "frames/shell/MainWindow.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "settings/TConfig.h"
#include "vcl/controls/TScrollBox.h"
#include "view/TVisor_VarnoGPS.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr double kBeatMs = 4000;
constexpr int kAnyColumns = 1000;

// A few pixels less may give room to one more.
wxSize CellIn(int width) {
    // With cells of 160, a width of 470 counts as (470 + 10) / 160 = 3 columns and the cells
    // shrink to 156. A width too small for one column leaves the cell as it is, so callers must
    // reckon with 0 columns.
    wxSize cell = TFrame_Visor_Campo::CellSize();
    const int columns = (width + cell.x / 16) / cell.x;
    if (columns) cell.x = std::min(cell.x, width / columns);
    return cell;
}

}  // namespace

TFrame_Visor_Campos::TFrame_Visor_Campos(TControl* parent, TVisor_VarnoGPS& view)
    : TFrame(parent), view_(view) {
    // `PanelCampos` is null until `DeclareControls` has found it, so nothing may touch it before
    // this call.
    Create_wx(parent);
    PanelCampos->DfmData.Layout = loPlaced;
    PanelCampos->Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        Reubica();
        e.Skip();
    });
    Init();
}

void TFrame_Visor_Campos::DeclareControls() {
    Find(PanelCampos, "PanelCampos");
    DeclareEventVCL(&TFrame_Visor_Campos::TimerActuTimer, "TFrame_Visor_Campos::TimerActuTimer");
    DeclareEventVCL(&TFrame_Visor_Campos::PupupCamposSeleccionarClick,
                    "TFrame_Visor_Campos::PupupCamposSeleccionarClick");
}

TFrame_Visor_Campos::Guidance TFrame_Visor_Campos::GuidanceNow() const {
    const TDatosMovilMovingMap* const mobile = view_.Datos().Flota().MovilSeleccionado();
    if (!mobile || !mobile->Ruta_Nav) return Guidance::None;
    // A computed way is straight where its end is nearer than the road.
    if (!mobile->Ruta_Nav->EsRutaOnRoad() && !mobile->Navegacion_Ruteada)
        return mobile->Ruta_Nav->EsRuta() ? Guidance::Waypoints : Guidance::None;
    // One turn with a description is enough to count as having signs.
    if (auto* route = dynamic_cast<TRuta*>(mobile->Ruta_Nav.get()))
        for (const TBaliza& turn : *route)
            if (*turn.GetSubString(TBaliza::Description)) return Guidance::TurnsAndSigns;
    return Guidance::Turns;
}

void TFrame_Visor_Campos::Init() {
    // Taken with more columns than a window has, so that the comparison at the end sees the tiles'
    // own sizes and not those cut to the width.
    const std::vector<TSizeIG> before = TileSizes(kAnyColumns);
    // The list is emptied before the deletion, so that whatever runs meanwhile finds no dangling
    // pointers in it.
    for (TFrame_Visor_Campo* tile : std::exchange(tiles, {})) delete tile;
    shownFields_ = Config->TiempoReal.Campos_Status_MovingMap2.GetValor();
    guidance_ = GuidanceNow();
    TCampos chosen, fields;
    chosen << shownFields_;
    const auto addMissing = [&](TEnumCampo field) {
        if (chosen.Busca(field) < 0) fields.Anyade(field);
    };
    // Those that the user hasn't chosen himself come and go with the guidance.
    if (guidance_ >= Guidance::Turns) addMissing(CAMPO_NavSymbol);
    if (guidance_ != Guidance::None) addMissing(CAMPO_NavDistanceToNextPoint), addMissing(CAMPO_NavNextPoint);
    if (guidance_ == Guidance::TurnsAndSigns) addMissing(CAMPO_NavDescriptionOfNextPoint);
    // The missing guidance fields were added first and so stand first: with only the speed chosen
    // and waypoints ahead, the tiles are distance, next point, speed. A guidance field that the
    // user chose himself keeps his place.
    fields << shownFields_;
    for (const TDatosCampo& each : fields)
        if (each.campo != CAMPO_View3DWhileMoving)
            tiles.push_back(new TFrame_Visor_Campo(PanelCampos, *this, view_, each.campo));
    Actu_Paneles_Nocturno();
    // In another language they need no more room, and at the start the window isn't maximised yet.
    std::ranges::equal(before, TileSizes(kAnyColumns)) ? Reubica() : TilesChanged();
}

void TFrame_Visor_Campos::FollowSettings() {
    // Compares with what the last `Init` stored, so calling this at every beat remakes nothing
    // while all stays the same.
    if (guidance_ != GuidanceNow() ||
        !(shownFields_ == Config->TiempoReal.Campos_Status_MovingMap2.GetValor()))
        Init();
}

void TFrame_Visor_Campos::Actu_Paneles_Nocturno() {
    PanelCampos->Color = SkinVarnoGPS[TSkinVarnoGPS::Background];
    Refresh();
}

void TFrame_Visor_Campos::TilesChanged() {
    Reubica();
    if (onTilesChanged) onTilesChanged();
}

int TFrame_Visor_Campos::TallestTile() const {
    int cells = 1;
    for (const TFrame_Visor_Campo* tile : tiles) cells = std::max(cells, tile->cells.y);
    return cells * TFrame_Visor_Campo::CellSize().y;
}

std::vector<TSizeIG> TFrame_Visor_Campos::TileSizes(int columns) const {
    std::vector<TSizeIG> sizes;
    // A tile wider than the grid is cut to it, because `PackTiles` would otherwise widen the grid
    // beyond the window. Columns below 1 count as 1.
    for (const TFrame_Visor_Campo* tile : tiles)
        sizes.push_back({std::min(tile->cells.x, std::max(columns, 1)), tile->cells.y});
    return sizes;
}

// Offers a single row and lets `PackTiles` add those it needs. Eight tiles of one cell in two
// columns take 4 rows but get the height of 3, and the rest is reached by scrolling. A tile taller
// than 3 cells still gets its full height.
int TFrame_Visor_Campos::HeightFor(int width) const {
    constexpr int kMostRows = 3;
    const wxSize cell = CellIn(width);
    const std::vector<TSizeIG> sizes = TileSizes(width / cell.x);
    const std::vector<TPointIG> places =
        PackTiles(sizes, {cell.x, cell.y}, {std::max(width / cell.x, 1) * cell.x, cell.y});
    int rows = 1;
    for (size_t i = 0; i < places.size(); i++) rows = std::max(rows, places[i].y + sizes[i].cy);
    return std::max(std::min(rows, kMostRows) * cell.y, TallestTile());
}

std::vector<wxRect> TFrame_Visor_Campos::PlacesIn(const wxSize& room) const {
    wxSize cell = CellIn(room.x);
    // With a room of at least 1 by 1, which `Reubica` ensures, a cell cut to the room is never 0
    // wide and at least one column results.
    cell.DecTo(room);
    const std::vector<TSizeIG> sizes = TileSizes(room.x / cell.x);
    std::vector<wxRect> places;
    for (const TPointIG& at : PackTiles(sizes, {cell.x, cell.y}, {room.x, room.y})) {
        const TSizeIG& size = sizes[places.size()];
        places.emplace_back(at.x * cell.x, at.y * cell.y, size.cx * cell.x, size.cy * cell.y);
    }
    return places;
}

void TFrame_Visor_Campos::Reubica() {
    // This size includes the scroll bar, so the outcome doesn't depend on whether the bar is
    // showing now.
    wxSize room = PanelCampos->GetSize();
    if (room.x < 1 || room.y < 1) return;
    std::vector<wxRect> places = PlacesIn(room);
    // `GetBottom` is the last pixel inside: in a room 100 high, a tile from 50 with a height of 50
    // ends at 99 and fits. If one doesn't, all are placed again beside a scroll bar.
    if (std::ranges::any_of(places, [&](const wxRect& place) { return place.GetBottom() >= room.y; })) {
        room.x = std::max(room.x - wxSystemSettings::GetMetric(wxSYS_VSCROLL_X, PanelCampos), 1);
        places = PlacesIn(room);
    }
    wxSize all(0, 0);
    for (size_t i = 0; i < tiles.size(); i++) {
        const wxRect& place = places[i];
        // Child windows are placed relative to the scrolled view. Without the flag, wx would take
        // a coordinate of -1 as "not given", and scrolling can produce just that.
        tiles[i]->SetSize({PanelCampos->CalcScrolledPosition(place.GetPosition()), place.GetSize()},
                          wxSIZE_ALLOW_MINUS_ONE);
        all.IncTo({place.x + place.width, place.y + place.height});
    }
    PanelCampos->SetVirtualSize(all);
}

void TFrame_Visor_Campos::Actualiza() {
    lastRefresh_ = GetTickCountAdvD();
    for (TFrame_Visor_Campo* tile : tiles) tile->Actualiza();
}

void TFrame_Visor_Campos::TimerActuTimer(TvclObject*) {
    // This comes first because it may replace the tiles that are read below.
    FollowSettings();
    if (GetTickCountAdvD() - lastRefresh_ > kBeatMs) return Actualiza();
    for (TFrame_Visor_Campo* tile : tiles)
        if (tile->FollowsMouse()) tile->Actualiza();
}

// Later: the tile whose menu asked will be gone.
void TFrame_Visor_Campos::PupupCamposSeleccionarClick(TvclObject*) {
    PostExecuteF(&TFrame_Visor_Campos::pPupupCamposSeleccionarClick);
}

void TFrame_Visor_Campos::pPupupCamposSeleccionarClick(void*) {
    // The frame may be destroyed while the dialog is open; the reference is then null.
    const wxWeakRef<wxWindow> alive = this;
    TForm_Seleccion_Campos().Ejecuta_Barra_MovingMap();
    if (alive) Init();
}

// ---- The panel

void TCFrame_Visor_Campos::Construct() {
    frame = new TFrame_Visor_Campos(this, view_);
    // The frame's constructor has already run `Init` with no callback set, so the first call is
    // made by hand below.
    frame->onTilesChanged = [this] { CallAfter(&TCFrame_Visor_Campos::MakeRoom); };
    frame->onTilesChanged();
}

void TCFrame_Visor_Campos::GetTitle(DString& title) { NomComanda(CMD_LiveData, title); }

void TCFrame_Visor_Campos::GetRecomendedSizes(int& width, int& height) {
    width = 2 * TFrame_Visor_Campo::CellSize().x;
    height = TFrame_Visor_Campo::CellSize().y;
}

void TCFrame_Visor_Campos::TranslateTexts() {
    frame->TranslateCaptions();
    frame->Init();
}

// Its dock asks for it when the panel opens, and when a neighbour has closed.
void TCFrame_Visor_Campos::OnSize() {
    if (!frame || !MainWindow) return;
    const int width = GetClientSize().x;
    wxAuiManager& docks = MainWindow->Frames().Aui();
    wxAuiPaneInfo& pane = docks.GetPane(this);
    if (!pane.IsOk()) return;
    pane.BestSize(width, frame->HeightFor(width));
    if (pane.IsFloating()) return;
    constexpr int kTilesAcross = 4;  // when it is dragged out of the window
    const int across = kTilesAcross * TFrame_Visor_Campo::CellSize().x,
              caption = 2 * docks.GetArtProvider()->GetMetric(wxAUI_DOCKART_CAPTION_SIZE);
    pane.FloatingSize(across, frame->HeightFor(across) + caption);
}

// A dock grows to the least size of its panels, and stays so. One that is left and entered again is as high
// as the panel likes.
void TCFrame_Visor_Campos::MakeRoom() {
    if (!MainWindow) return;
    OnSize();
    wxAuiManager& docks = MainWindow->Frames().Aui();
    const int room = GetClientSize().y;
    // Only the first call settles for the tallest tile; later ones want the height for all tiles.
    const int wanted =  // it opens as low as the user has left it
        std::exchange(isOpen_, true) ? frame->HeightFor(GetClientSize().x) : frame->TallestTile();
    if (room >= wanted) {
        // It shrinks back only if the user hasn't resized it since it grew and the old height is
        // enough again. Grown from 60 to 120, it returns to 60 once 60 will do, but stays if
        // dragged to 150.
        if (room != grownTo_ || wanted > roomBefore_) return;
        grownTo_ = 0;
        docks.GetPane(this).BestSize(GetClientSize().x, roomBefore_).Hide();
        docks.Update();
        docks.GetPane(this).Show();
        docks.Update();
        return;
    }
    // Growing twice, from 60 to 120 to 180, keeps 60 as the height to return to.
    if (!grownTo_) roomBefore_ = room;
    grownTo_ = wanted;
    const wxSize least = docks.GetPane(this).min_size;
    docks.GetPane(this).MinSize(least.x, wanted);
    docks.Update();
    // The raised minimum is only for that one update; left in place, it would keep the user from
    // making the panel lower.
    docks.GetPane(this).MinSize(least);
}
