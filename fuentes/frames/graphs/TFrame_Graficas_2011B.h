#pragma once
#include <string>

#include "charts/graphs/TGraficas_2011B.h"
#include "vcl/forms/Forms.h"

class TFrame_ToolBarVarno;
class TPaintBox;
class TTablaProximidades;
class TVisor_VarnoGPS;

// The graphs of tracks with their toolbar, for the panel and for the window.
//
// What is pointed at and selected here is so on the map too. The left button pans, the right one and the
// wheel zoom, the middle one draws a rectangle to zoom to. A click on the X title switches between time and
// distance, one on a Y title chooses the fields.
class TFrame_Graficas_2011B : public TFrame {
public:
    explicit TFrame_Graficas_2011B(TControl* parent);
    void DeclareControls() override;

    // Shows those that are visible, each with the waypoints that it passes. The view stays while they are the
    // same elements, and only what has changed is read again.
    void Crea_DetallesVuelos(const std::vector<TTrackRutaBase*>& elements, TVisor_VarnoGPS& view,
                             const TTablaProximidades* waypoints = nullptr);
    void Crea_DetallesVuelo(TTrackRutaBase& element, TVisor_VarnoGPS& view) {
        Crea_DetallesVuelos({&element}, view);
    }
    void ShowAlone(TElementoGPS& chosen);  // one or several: they fill the view at first
    void Borra_Graficas();
    void FollowTracks();  // repaints when one has grown, or the play time has moved

    void Set_Senyalado(TElementoGPS* element, int point);
    void Set_Seleccionado(TElementoGPS* element, int point);
    void Actu_Botones();
    bool Ejecuta_Comanda(int command, const char* param);
    void abreSeleccionEjeY();

    TGraficas_2011B model;
    TPaintBox* PaintBoxGraficas = nullptr;

private:
    enum ZoomAxes { BothAxes = 0, OnlyX = 1, OnlyY = 2 };  // as in the settings
    enum class Drag { None, Pan, Band, Zoom };

    void DoEjecutaComanda(int command);
    void ZoomByWheel(int turn, const TPointIG* at);
    void SaveScreenshot();
    void AskForFields(void*) { abreSeleccionEjeY(); }
    void ClickOn(TVarnoCharts::Area area);
    void PointAt(const TPointIG& p);  // marks the point there, on the map too
    bool SelectAt(const TPointIG& p);
    TElementoGPS* LivingParent(const TPuntoGraf& point) const;

    void PaintBoxGraficasPaint(TvclObject*);
    void PaintBoxGraficasMouseDown(TvclObject*, TMouseButton button, TShiftState, int x, int y);
    void PaintBoxGraficasMouseMove(TvclObject*, TShiftState, int x, int y);
    void PaintBoxGraficasMouseUp(TvclObject*, TMouseButton, TShiftState, int x, int y);
    void PaintBoxGraficasContextPopup(TvclObject*, const TPointIG& p, bool& handled);
    void FrameMouseWheel(TvclObject*, TShiftState, int turn, TPointIG& screen, bool& handled);
    void FrameMouseLeave(TvclObject*);

    TVisor_VarnoGPS* view_ = nullptr;
    TFrame_ToolBarVarno* toolbar_ = nullptr;
    std::string elements_, contents_;  // stand for what is graphed, and for how
    std::vector<RefElemento> wanted_;
    double playedTime_ = 0;  // as it was last painted; 0: none
    TPointIG press_{0, 0}, last_{0, 0};
    TPointIG chosen_{-1, -1};  // of the last click: until the mouse moves, all tell of the point that it took
    Drag drag_ = Drag::None;
    ZoomAxes zoomAxes_ = BothAxes;
    bool windowZoom_ = false;
    bool pointAgain_ = false;  // below the resting mouse, once the axes are painted anew
};
