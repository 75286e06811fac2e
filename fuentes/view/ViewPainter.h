#pragma once
#include <array>
#include <functional>
#include <memory>

#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "elements/colours/TColorVariableParams.h"
#include "elements/lifetime/RefElemento.h"
#include "geo/plane/TRectIG.h"
#include "tracks/painting/TrackLayer.h"

class IDC_VarnoGPS;
class IDCcoord;
class TMonitorProc;
class TVisor_VarnoGPS;
class TVolGPS;

// The step that the painting of the map view has reached, for the message about one that fails.
inline int tr2d = 0;

// Paints the map view, layer by layer.
//
// Maps and data (the "fixed elements") are painted only after an Invalidate or a move of the camera, and kept
// as the base image. Highlights and tools go on top of a copy of it, so they cost the same whatever is
// loaded. Nothing here opens a window.
class ViewPainter {
public:
    explicit ViewPainter(TVisor_VarnoGPS& view);
    ~ViewPainter();

    void Pinta2();  // into the view's drawing context
    // Into any context that has its view set: a picture to export, a page to print.
    void Pinta_Elementos_Fijos(IDC_VarnoGPS& dc, bool withCompass = true);
    void Pinta_Charts(IDC_VarnoGPS& dc);
    void PaintData(IDC_VarnoGPS& dc);  // tracks, waypoints and routes
    // The `flags` of a context. With either, all tiles are waited for, unless the monitor is cancelled.
    static constexpr int kForPrinter = 1, kForFile = 2;
    static constexpr double kUsualPatienceMs = 10000;  // with the servers of web maps, too
    TMonitorProc* exportMonitor = nullptr;
    bool exportLegend = true;               // of coloured tracks
    TElementoGPS* exportSubject = nullptr;  // a track for which other tracks, and routes, stay away
    // The window's next picture, without highlights and tools. False: there is no window that paints.
    bool Screenshot(TDibIG& picture, int flags = kForPrinter, double patienceMs = kUsualPatienceMs);
    std::function<void()> paintNow;  // of the frame
    void Pinta_Cruz_Ajustes();       // the calibration points of the primary map, while it is calibrated

    void* openGLWindow = nullptr;  // of the frame
    // Nothing is painted anew, as the maps are busy with an export or script: the window shows the picture
    // that HoldPicture kept, if there was one.
    bool blank = false;
    void HoldPicture();
    double lastPaintMs = 0;   // what the fixed elements took
    double lastPaintEnd = 0;  // tick count
    double FramesPerSecond() const;
    int fixedPaints = 0;    // how often they have been painted
    int creditsHeight = 0;  // in the lower right corner

    // While maps are still being read they are painted again and again; and all once more when a worker is
    // done with a track, which can't be painted meanwhile.
    bool Unfinished(bool& repaint);
    void WatchLoadingMaps();  // now and then: some load themselves anew

    // An element from a panel that is dragged over the map; painted once.
    RefElemento draggedIn;
    TPointIG draggedInAt;

    // ---- The overview: all data in a small picture, painted with the view while somebody shows it ----
    std::function<bool()> isFormMiniaturaOn;
    TRectIG miniatureRect;  // its size
    bool miniatureOld = true;
    double miniatureGrowth = 1;  // so many times the data's extent; 0: all maps, the world's with them
    TDibIGrasterizable miniature;
    // turns its pixels into places; null before the first one
    std::unique_ptr<IDC_VarnoGPS> miniatureContext;

    // ---- Tracks coloured by a field (PaintTracks.cpp) ----
    TColorVariableParams colours;
    void Actu_Color_Variable_Tracks();
    void Set_ColorVariable(TEnumCampo field);  // -1: none
    bool VueloPintable(const TVolGPS& track) const;

private:
    bool Inicia_Vista_3D_OpenGL();
    void CalculaVista();
    void Pinta_Elementos_Fijos2();
    void PaintStereoPair();
    bool IsStereo() const;
    bool RestoreBaseImage();
    bool ShowHeldPicture();
    void KeepBaseImage();
    void Pinta_Miniatura();
    void Pinta_Horizonte(IDC_VarnoGPS& dc);
    void PaintWaypoints(IDC_VarnoGPS& dc);
    void PaintPois(IDCcoord& dc);
    void Pinta_Rutas(IDCcoord& dc);
    void PaintMultipleSelection(IDCcoord& dc);
    void PaintDeveloperText(IDC_VarnoGPS& dc);
    void Pinta_Objs_Encima();
    void PaintLegendAndCredits();
    void PaintHighlights();
    void Pinta_Objeto_Focus_Senyalado();
    void Pinta_Objeto_Focus_Seleccionado();
    void PaintDragged();

    int Pinta_Vuelos(IDCcoord& dc);
    void PaintHighlightedTrack(TVolGPS& track);
    void AwaitRecalculated(TVolGPS& track);
    bool TrackPending(bool& repaint);
    bool RequestFor(TVolGPS& track, TDatosPintarTrack& request);
    void Obten_Extremos_Colores_Vuelos();

    TVisor_VarnoGPS& view_;
    TrackLayer tracks_;
    TDibIG base_;
    bool baseValid_ = false;
    std::array<double, 20> paintTicks_{};
    bool mapsPending_ = false;
    RefElemento recalculated_;                // a track that couldn't be painted, as a worker has it
    TDibIG* screenshot_ = nullptr;            // while one is wanted
    unsigned long long colouredVersion_ = 0;  // of the tracks and the settings that `colours` was made for
    int colouredField_ = -1;
};
