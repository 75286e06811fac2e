#pragma once
#include <optional>

#include "charts/graphs/TVarnoCharts.h"
#include "elements/lifetime/RefElemento.h"

class TBaliza;
class TDibIG;
class TTempsUTC;
class TTrackRutaBase;

// The graphs of tracks and routes: each is a series, with its distance on X1, its time on X2, and the first
// two fields of the setting Campos/Graficas on the Y axes, all in the user's units. Main thread only.
class TGraficas_2011B : public TVarnoCharts {
public:
    // `points` tells at which point each waypoint is passed. Answers the series; -1: no field is chosen.
    int addVuelo(TTrackRutaBase& element, const VectorP<TBaliza>& waypoints = {},
                 const VectorS<int>& points = {}, bool = false);
    void Vacia();
    void RemoveSeries();  // the view and the options stay
    void Reload();        // with the fields that are chosen now, and without the waypoints that were given
    bool Follow();        // catches up with tracks that have changed; one that only grew is appended to

    void ShowPlayed(TTrackRutaBase* element, const TTempsUTC& time);  // null: nothing is played
    void pintaMosca(TElementoGPS* element, int point);
    void mouseLeave();

    PaintResult Pinta(IDC& dc, const TRectIG& rect) { return OnPaint(dc, rect); }
    bool PaintPicture(TDibIG& picture, int width, int height);  // on white, without the cursor; 24 bits

private:
    struct Source {
        RefElemento element;
        unsigned long long version = 0, epoch = 0;    // of a track
        std::map<int, Grafica::Mark> waypoints = {};  // by point
        std::optional<double> start = {};             // its first time
        double behindUtc = 0;                         // the clock that is shown
        double midnight = 0;                          // by that clock: from there the time of day counts
    };
    bool ChooseAxes();
    void ChooseSecondColours();
    void Fill(int series, int first);
    std::optional<double> SharedMidnight() const;
    double OnTimeAxis(double utc, Source& source) const;

    std::vector<Source> sources_;  // of each series
    bool timeOfDay_ = true;
};
