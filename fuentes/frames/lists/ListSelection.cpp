// How the selected rows of a list and the selection of the map follow each other.
#include "base/Meanwhile.h"
#include "canvas/IDC_VarnoGPS.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "frames/lists/TFrameListasDatos.h"
#include "tracks/TVolGPS.h"
#include "view/TVisor_VarnoGPS.h"

namespace {

// Above this the rows aren't handed to the map unless a command needs them, nor are they painted
// there.
constexpr int kManyRows = 5000;  // more of them would make each click slow

}  // namespace

void TFrameListasDatos::GetSelects(VectorP<TElementoGPS>& elements) const {
    selection.ForEach([&](int row) {
        // Rows whose element is gone are skipped, so there may be fewer elements than selected
        // rows.
        if (TElementoGPS* element = ElementAt(row)) elements.Anyade(element);
    });
}

// Several points are selected by their flags, as a rectangle on the map does it.
void TFrameListasDatos::MarkPoints(bool selected) {
    auto* track = rows_ ? dynamic_cast<TVolGPS*>(rows_->Element()) : nullptr;
    // Takes back the flags of the last call before new ones are set. `marked_` is emptied first,
    // and points that have gone since are null.
    for (TElementoGPS* point : std::exchange(marked_, {}))
        if (point) static_cast<TPuntVol*>(point)->Estado.selected = false;
    // Beyond the limit the points weren't remembered one by one, so the flags of the whole track
    // are cleared.
    if (std::exchange(markedMany_, false) && track) track->Deselecciona();
    if (!selected || !track) return;
    markedMany_ = SelCount() > kManyRows;
    selection.ForEach([&](int row) {
        auto* point = static_cast<TPuntVol*>(ElementAt(row));
        if (point) point->Estado.selected = true;
        if (!markedMany_) marked_.emplace_back(point);
    });
}

// Hands the selected rows to the view. `forCommand` lifts the limit, because a command has to act
// on all of them: with 6000 rows a click selects just the listed element, a command the 6000.
void TFrameListasDatos::ActuSels_PropertyTable_to_Ppal(bool forCommand) {
    TElementoGPS* const element = Element();
    if (!element) return;
    const int count = SelCount();
    const bool ofPoints = kind_ == LIST_Points || kind_ == LIST_Roadbook;
    heldBack_ = count > kManyRows && !forCommand;
    firstHeldBack_ = heldBack_ ? ElementAt(selection.First()) : nullptr;
    // A track among the selected elements may have points flagged by the map itself. Counting them
    // as many makes `MarkPoints` clear them all, so that they don't mix with the rows.
    markedMany_ |= kind_ == LIST_Points && view_->Datos().selection.elems.Busca_Numero(element) >= 0;
    // Must be read before `MarkPoints` clears the marks; the map is invalidated below for flags
    // that have gone as well as for new ones.
    const bool hadMarks = markedMany_ || !marked_.empty();
    MarkPoints(kind_ == LIST_Points && count > 1 && !heldBack_);

    {
        // While this is on, `TakeSelectionOfView` returns at once, so news from the view can't
        // overwrite the rows being handed over.
        const Meanwhile noOther(handingOver_, true);
        if (!count || heldBack_) {
            view_->SetObjetoSeleccionado(element, -1, true);
        } else if (count == 1 && kind_ == LIST_RouteWaypoints && view_->GetObjetoEditando() == element) {
            // the editor goes on there
            view_->SetObjetoSeleccionado(element, element->Indice_Subobjeto(ElementAt(selection.First())),
                                         true);
        } else if (count > 1 && ofPoints) {
            // The view takes one part of an element, here the first row; the other points of a
            // track are told by their flags.
            view_->SetObjetoSeleccionado(element, element->Indice_Subobjeto(ElementAt(selection.First())),
                                         true);
        } else {
            VectorP<TElementoGPS> elements(count, count, false);
            GetSelects(elements);
            view_->SetObjetosSeleccionados(elements);
        }
    }
    if (ofPoints) hadMarks || !marked_.empty() ? view_->Invalidate(nullptr) : view_->Repaint();
}

// Looks in this order: the selected elements or flagged points, the single selected element, the
// list's own marks, the selected part. Each is a fallback for the one before. `rows_` must be set.
std::vector<int> TFrameListasDatos::RowsSelectedInView() const {
    TDatos_VarnoGPS& document = view_->Datos();
    TElementoGPS* const element = rows_->Element();
    std::vector<int> rows;
    // `IndexOf` counts in the order of the data, and `RowOf` turns that into the row shown.
    // Negative rows are dropped later by `RowRanges::Assign`.
    const auto add = [&](const TElementoGPS* chosen) {
        if (chosen) rows.push_back(RowOf(rows_->IndexOf(*chosen)));
    };
    for (TElementoGPS& chosen : document.selection.elems) {
        if (&chosen != element || kind_ != LIST_Points) {
            if (view_->Verifica_Objeto(&chosen)) add(&chosen);
            continue;
        }
        for (const TPuntVol& point : static_cast<TVolGPS&>(chosen).puntos)
            if (point.Estado.selected) add(&point);
    }
    if (!rows.empty() || !view_->Verifica_Objeto(document.selected)) return rows;
    if (document.selected != element) return add(document.selected), rows;
    for (const TElementoGPS* point : marked_) add(point);
    if (rows.empty() && view_->selectedPart >= 0) add(element->GetSubObjeto(int(view_->selectedPart)));
    return rows;
}

void TFrameListasDatos::TakeSelectionOfView(bool show) {
    if (handingOver_ || !Element()) return;
    // While rows are held back the view knows only their element, so reading its selection would
    // lose them.
    if (!show && heldBack_) return;
    // Empties `marked_`, which `RowsSelectedInView` would otherwise fall back on.
    if (show) MarkPoints(false);
    heldBack_ = false;
    selection.Assign(RowsSelectedInView());
    if (!SelCount()) return;
    // The current row stays if it is still selected, else the first selected one takes over. An
    // empty selection leaves it as it was.
    if (!selection.Contains(current.row)) current.row = anchor_ = selection.First();
    if (show) ShowRow(current.row);
}

void TFrameListasDatos::RevealOnMap() const {
    TElementoGPS* const row = GetSelPtr();
    const bool isPlace = row && (row->Tipo() == OBJ_TrackPoint || row->Tipo() == OBJ_Waypoint);
    const TPuntoCoord* place = isPlace ? row->CoordPtr(-1) : nullptr;
    if (!place || !place->Rellenado() || view_->Visor2DVacio()) return;
    TPointIG pixel;
    // A place already in sight doesn't move the map.
    if (view_->idc.cvar(*place, pixel) && view_->idc.Punto_Visible(pixel, 0)) return;
    TPuntoCoord centre;
    // Only the scale is used, so that the map is moved without zooming; the centre read here is
    // replaced by the place.
    if (float scale = 0; view_->idc.Get_Centro_y_Escala(centre, scale)) {
        view_->idc.DesactivaTemp_ModoDesplaza_MovingMap(HOLD_Position);
        view_->idc.Posiciona_Centro_y_Escala(*place, scale);
        view_->Invalidate(nullptr);
    }
}

void TFrameListasDatos::PaintOnMap(IDCcoord& map) const {
    constexpr float kRadius = 6, kRadiusOfMany = 3;
    if ((kind_ != LIST_Points && kind_ != LIST_Roadbook) || SelCount() > kManyRows || !Element()) return;
    const float radius = (SelCount() > 1 ? kRadiusOfMany : kRadius) * map.screen_scale;
    // All the white discs come before the red ones, so that no rim covers a neighbour's dot. At a
    // screen scale of 1, a single point has a white radius of 8 under a red one of 6, several have
    // 5 under 3.
    for (const auto& [colour, rim] :
         {std::pair(TColoresIG::White, 2 * map.screen_scale), {TColoresIG::LtRed, 0.f}}) {
        map.SetPen(colour);
        map.SetBrush(colour);
        selection.ForEach([&, rim = rim](int row) {
            TElementoGPS* point = ElementAt(row);
            if (TPointIG pixel; point && map.cvar(*point->CoordPtr(-1), pixel) && map.Punto_Visible(pixel, 0))
                static_cast<IDC&>(map).CircleSolid(pixel, radius + rim, true);
        });
    }
}

bool TFrameListasDatos::Carga_Menu_Popup(TVectorComandas& menu, bool onHeader) {
    if (!Element()) return false;
    if (!onHeader && SelCount()) {
        // Rows held back so far are handed over now, before the menu is built from the selection.
        ActuSels_PropertyTable_to_Ppal(true);
        if (kind_ == LIST_Points || kind_ == LIST_Roadbook) {
            if (GetSelPtr()) GetSelPtr()->SetMenuPopup(menu, CME_List, -1);
            menu.SetComandaDefault(CMD_ZoomToElement);
            if (kind_ == LIST_Roadbook) menu.Anyade_Comanda(CMD_Copy);
            if (kind_ == LIST_Roadbook && !ReadOnly()) menu.Anyade_Comanda(CMD_Cut);
            if (!ReadOnly())
                menu.Anyade_Comanda(kind_ == LIST_Points ? CMD_DeleteSelectedPoints : CMD_Delete);
        } else {
            view_->SetMenuPopup1(menu, CME_Tree, GetSelPtr());
            // Goes right after the zoom command. If there is none, `Busca` gives -1 and the
            // position becomes 0, the top.
            if (SelCount() > 1 && menu.Busca(CMD_Properties) < 0)
                menu.Anyade_Comanda(CMD_Properties, false, nullptr, nullptr, nullptr,
                                    menu.Busca(CMD_ZoomToElement) + 1);
        }
        if (kind_ == LIST_Tracks && SelCount() > 1) menu.Anyade_Comanda(CMD_JoinTracks);
        if (kind_ == LIST_Waypoints) menu.Anyade_Comanda(CMD_ExportSelectedWaypoints);
        menu.Anyade_Comanda(CMD_Separator);
    }
    if (PuedeSeleccionarCampos()) menu.Anyade_Comanda(CMD_ChooseColumns);
    menu.Anyade_Comanda(CMD_FindText);
    menu.Anyade_Comanda(CMD_SaveAsWebPage);
    return true;
}
