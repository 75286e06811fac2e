#pragma once
#include <memory>

#include "routing/search/TAlternativasRuta.h"

class TForm_Alternativas_Ruta;
class TVisor_VarnoGPS;

// Draws the edited track along the roads, while the line editor is in its mode AlongRoads.
//
// The roads that leave the track's end are shown as arrows and in a list; a click on one adds it. A click
// with Ctrl adds the route to that place.
class RoadFollower {
public:
    explicit RoadFollower(TVisor_VarnoGPS& view);
    ~RoadFollower();

    // After the mode or the track's end has changed. False: there are no roads, and the mode is left.
    bool Actu_Alternativas_TrackEdit();
    void Crece_Lineas_Edit_Alternativas(int index);
    void Navega_TrackEdit_Hasta(const TPuntoCoord& place);

    void Pinta_Alternativas_Ruta();  // which also follows an undo, and the editor's end
    void MouseOver(const TPointIG& pixel);
    bool Click(const TPointIG& pixel);  // false: on no arrow

    TAlternativasRuta ways;

private:
    bool Active() const;
    TPuntoCoord TrackEnd() const;  // empty: there is none
    void Append(std::span<const TPuntoCoord> places);
    void ShowList(bool refill);

    TVisor_VarnoGPS& view_;
    TPuntoCoord shownEnd_;
    std::unique_ptr<TForm_Alternativas_Ruta> list_;
};
