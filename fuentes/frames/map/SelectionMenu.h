#pragma once
#include <functional>
#include <vector>

#include "elements/TTipoObjetoGPS.h"
#include "elements/lifetime/RefElemento.h"
#include "geo/positions/TRectCoord.h"

class TControl;
class TVisor_VarnoGPS;
struct TRectCoordi;
struct TRectIG;

// What can be done with the elements that a rubber band has just put into the document's multiple selection.
class SelectionMenu {
public:
    struct Item {
        const char* caption;
        void (SelectionMenu::*action)();
    };

    SelectionMenu(TVisor_VarnoGPS& view, const TRectIG& pixels);

    std::vector<Item> Items() const;  // those that make sense for the selection
    // Lets the user choose one and does it. Afterwards nothing is selected, unless he wanted the tiles.
    void Popup(TControl& map, const TPointIG& point);

    void PupupSelectCrearSubtrackClick();
    void PupupSelectEliminarPuntosClick();
    void PopupSelectCerrarTracksClick();
    void PopupSelectEliminarWaypointsClick();
    void PopupSelectGuardarCjtoBalizasClick();
    void PopupSelectEliminarPoligClick() { Remove(OBJ_Polyline); }
    void PopupSelectBuscarMapaRectClick();
    void PopupSelectCrearSubMapaClick();
    void PopupSelectCreaSubDEMClick();
    void PopupSelectFixDemHolesClick();
    void PopupSelectTilesClick() { kept_ = OBJ_Tile; }
    void PostVaciaObjsSelect();

private:
    void ForEach(TTipoObjetoGPS kind, const std::function<void(TElementoGPS&)>& action) const;
    int Count(TTipoObjetoGPS kind) const;
    bool HasMap(bool (*fits)(class TMapa&)) const;
    void Remove(TTipoObjetoGPS kind);
    void EmptySelection();
    bool Area(TRectCoordi& area) const;

    TVisor_VarnoGPS& view_;
    TRectCoord area_;  // of the rubber band, wherever the map has moved since; empty: it left the ground
    std::vector<RefElemento> selected_;
    TTipoObjetoGPS kept_ = OBJ_None;
};
