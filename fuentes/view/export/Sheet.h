#pragma once
#include "geo/plane/TRectIGd.h"
#include "geo/projections/TProyeccion.h"

class IDC_VarnoGPS;
class TElementoGPS;
struct TRectCoord;

// Where a picture lies on the ground: an exported image, a band of one, a printed page.
//
// It is a flat view of its own, whatever the map view shows. Its pixels count from the top left corner; the
// plane is that of its projection, in metres.
struct Sheet {
    TProyeccion projection;
    vector2D centre{0, 0};
    double scale = 1;                 // pixels for a metre of the plane
    float heading = 0, mapAngle = 0;  // as the camera's
    int width = 0, height = 0;
    int sharedRows = 0;               // of a band: so many at its top and bottom are its neighbours' too
    float symbolScale = 1;            // of lines, symbols and letters; 1 as on a usual screen
    bool continued = false;           // by other pages
    bool legend = true;               // of coloured tracks; of pages that join, one has it
    TElementoGPS* subject = nullptr;  // if it is a track, no other one, nor a route, is on the sheet
    double shownAt = 0;  // where in a pixel lies what it shows: at its corner, as on the screen, or 0.5

    static Sheet OfView(const IDC_VarnoGPS& view);
    // North up. With a scale of its own it is as large as the box; else the box is fitted into the size.
    static Sheet Covering(const TProyeccion& projection, const TRectIGd& box, double scale);
    static Sheet Fitting(const TProyeccion& projection, const TRectIGd& box, int width, int height);

    vector2D PlaneAt(const vector2D& pixel) const;
    Sheet Part(const TRectIG& pixels) const;  // which may stick out
    void Aim(IDC_VarnoGPS& dc) const;         // a context of this size shows the sheet afterwards
};

// Metres on the ground for one metre of the plane, eastwards and northwards. Grids that are nearly true, such
// as UTM, count as true: their own metres are what people measure with.
vector2D GroundScale(const TProyeccion& projection, const vector2D& place);
