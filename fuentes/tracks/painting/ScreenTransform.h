#pragma once
#include <memory>
#include <optional>

#include "geo/math/Matrices.h"
#include "geo/plane/TRectIG.h"
#include "geo/plane/TRectIGd.h"
#include "geo/projections/TProyeccion.h"
#include "tracks/BoxTree.h"

class IDCcoord;
class TVolGPS;

// Where places and boxes of a track lie on the screen, for one state of a view. It outlives that state, and
// any thread may use it.
class ScreenTransform {
public:
    struct Sight {
        bool visible = true;
        // The most pixels that a stored unit, and a metre of height, take there. Infinite: not known.
        double per_unit = INFINITY, per_metre = 0;
    };

    // Null: it has no projection. Of a trip over land: it lies on the ground, also where that is a plain.
    static std::shared_ptr<const ScreenTransform> Of(const IDCcoord& dc, const TVolGPS& track);
    static std::shared_ptr<const ScreenTransform> Of(const IDCcoord& dc, bool overLand = false);
    // Of a flat view: another area, with the picture moved by `shift`, and the very same detail.
    ScreenTransform Shifted(const TPointIG& shift, const TRectIG& area) const;

    bool Flat() const { return mode_ == kFlat; }
    bool Solid() const { return mode_ == kSolid; }  // heights count
    bool OnPlain() const { return on_plain_; }      // without an elevation model
    const TRectIG& Area() const { return area_; }
    const TProyeccion& Projection() const { return projection_; }
    double PixelsPerUnit() const { return per_unit_; }  // of a flat view; 0: it varies too much
    // How far a flat view has moved since `earlier`; none when more has changed than that.
    std::optional<vector2D> MoveSince(const ScreenTransform& earlier) const;

    vector3D Homogeneous(const vector2D& projected, double height) const;  // x, y, w: not yet divided
    std::optional<vector2D> Pixel(const TPuntoCoord& place, double height) const;
    std::optional<vector2D> Pixel(const TPuntVol& point) const { return Pixel(point.Coord, Height(point)); }
    double Height(const TPuntVol& point) const;  // at which it is shown, as far as the ground is known
    static TPointIG Round(const vector2D& pixel);

    Sight Look(const TrackBox& box, int margin) const;  // within so many pixels of the area

    // Lower bounds of the pixels between one pixel and boxes or places.
    class Probe {
    public:
        enum Metric { kStraight, kTaxicab };

        Probe(const ScreenTransform& view, const vector2D& pixel, Metric metric);
        double To(const TrackBox& box, double limit) const;           // a rough one may do beyond the limit
        double To(const TPuntoCoord& a, const TPuntoCoord& b) const;  // the step between them

    private:
        double Roughly(const TrackBox& box) const;

        const ScreenTransform& view_;
        vector2D pixel_;
        Metric metric_;
        TPuntoCoord place_;  // empty: bounds need the projection
    };

private:
    enum { kFlat = 0, kTilted = 1, kSolid = 2 };
    struct Footprint {
        bool hidden = false, bounded = false;
        TRectIGd pixels;
        double per_unit = INFINITY, per_metre = 0;
    };

    ScreenTransform(const IDCcoord& dc, bool overLand);
    bool Shows(const IDCcoord& dc) const;
    bool Place(const vector2D& pixel, TPuntoCoord& place) const;
    void MeasureArea();
    double PixelsPerMetre(const TrackBox& box, const vector2D (&corners)[4]) const;
    Footprint Project(const TrackBox& box, int margin) const;

    int mode_, handle_, ground_mode_;
    bool over_land_, on_plain_;
    TProyeccionStock projection_;
    TMatriz3 to_screen_, to_world_;
    TMatriz4 to_screen4_;
    TRectIG area_;
    vector3D eye_;  // of a 3D view
    double ground_under_eye_, focal_length_;

    // The area of a flat view in stored units, known when `per_unit_` is. It may reach beyond 180°.
    double west_ = 0, east_ = 0, south_ = 0, north_ = 0;
    double per_unit_ = 0;
    vector2D units_per_pixel_;  // of longitude and of latitude, at most
};

// How a 3D view puts tracks on the ground: the setting "Modo_Pintar_Track_Suelo_3D".
enum GroundMode : int { kAltitudesOrGround = 0, kAltitudesWithShadow = 1, kOnGround = 2 };
bool StandsAtAltitudes(TVolGPS& track);  // by that setting; else it lies on the ground

// How far a straight line between places of the box may bend on a map, in stored units.
double Bend(const TrackBox& box);
