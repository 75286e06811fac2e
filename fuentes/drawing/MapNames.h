#pragma once
#include <functional>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "geo/colours/TColorIG.h"
#include "geo/math/Matrices.h"
#include "geo/plane/TRectIG.h"

class DString;
class IDC;

// The names that several maps write into one picture.
//
// They wait until all maps are painted, so that none covers those of another, and then the front map writes
// first. What it has named, maps behind it don't name again, and no name stands on a picture that hides its
// place. While this lives, its context holds it as `map_names`; without one, a map writes at once.
//
// One that lives longer than the painting of the maps, around it, knows where their lines are named: who then
// paints a feature over the picture writes the names again that it covers.
class MapNames {
public:
    explicit MapNames(IDC& dc);
    ~MapNames();
    MapNames(const MapNames&) = delete;
    MapNames& operator=(const MapNames&) = delete;

    // The rearmost map begins. `vagueness`: so many pixels may lie between its place and that of another map.
    void BeginMap(double vagueness);
    struct Opaqueness {  // of a picture: which squares of a grid hide what lies below, row by row
        int columns = 1, rows = 1;
        std::vector<bool> squares{true};
    };
    // That part of a picture was painted, within those bounds on the screen.
    void Hide(const TRectIG& part, const TMatriz3& toScreen, const TRectIG& bounds, Opaqueness opaque);
    bool AnyWaits() const;  // who paints a picture needn't call Hide before
    void Write();

    // For who writes the names of a map:
    static constexpr double kSameNameSpacing = 250;  // pixels between two names of one street
    static void WhenAllIsPainted(IDC& dc, std::function<void()> write);
    // `spacing`: of a line's name from the same one by another map, in pixels; 0: it is a place's.
    static bool MayStand(const IDC& dc, const DString& name, const vector2D& at, double spacing = 0);
    static bool IsHidden(const IDC& dc, const vector2D& at);             // by a picture
    static void Note(IDC& dc, const DString& name, const vector2D& at);  // it stands there now
    // A line's name was written, with its letters there. `only`: which of them are to be written again, on a
    // line of that colour; null: the whole name, as it was.
    using WriteName = std::function<void(const std::vector<bool>* only, TColorIG line)>;
    static void Keep(IDC& dc, std::vector<vector2D> letters, WriteName writeAgain);

    static bool LinesAreNamed(const IDC& dc);  // by the maps, which are painted
    // The names of lines with a letter within `reach` of that path.
    static void WriteAgain(const IDC& dc, std::span<const TPointIG> path, double reach);
    // Those letters alone, on lines of that colour, which other halos would interrupt.
    using Path = std::vector<TPointIG>;
    static void WriteOn(const IDC& dc, std::span<const Path> paths, double reach, TColorIG line);

private:
    struct Map {
        double vagueness;
        size_t hiddenFrom;  // the first of `pictures_` that lies over it
        std::vector<std::function<void()>> writers;
    };
    struct Picture {
        TRectIG part, bounds;
        TMatriz3 fromScreen;
        Opaqueness opaque;
        bool Hides(const vector2D& p) const;
    };
    struct LineName {
        std::vector<vector2D> letters;
        WriteName write;
        bool FindNear(std::span<const TPointIG> path, double reach, std::vector<bool>& near) const;
    };
    using Places = std::map<std::u16string, std::vector<vector2D>>;

    IDC& dc_;
    MapNames* const outer_;
    std::vector<Map> maps_;
    std::vector<Picture> pictures_;
    Places named_, ownNamed_;  // by the maps in front, and by the one that writes
    std::vector<LineName> lineNames_;
    bool mapsNameLines_ = false;
};
