#pragma once
#include <map>

#include "charts/graphs/GraphValues.h"
#include "charts/graphs/TPuntoGraf.h"
#include "drawing/TPenIG.h"

// One series of a chart: its points in the order in which they were added, which is that of X.
//
// A point takes its four numbers and little else: colour, section and parent are kept once for each stretch
// that shares them, icons and legends for the few points that have one.
class Grafica {
public:
    static constexpr int kLine = 0;  // the only type that is painted
    struct Mark {
        TDibIG* icon;
        DString legend;
        bool highlight;
    };

    Grafica(TColorIG colour, TColorIG colour2, const DString& name, int type, TElementoGPS* element);

    void addPoint(const TPuntoGraf& point);
    void Reserve(int points);
    void Truncate(int points);
    void Vacia() { Truncate(0); }
    void Index();  // after changes, before the values are searched

    int getNumPuntos() const { return x.Size(); }
    TPuntoGraf Point(int i) const;
    TColorIG ColourAt(int i) const { return StretchOf(i).colour; }
    // Where these of its values were measured. One missing point, or so many seconds, make no gap.
    std::vector<GraphValues::Run> Measured(const GraphValues& values, double bridged) const;
    std::vector<int> getTramos() const;  // the first point of each section
    const std::map<int, Mark>& Marks() const { return marks_; }

    TColorIG colour, colour2;  // of the lines, titles and bars of Y1 and Y2
    DString name;
    int type;
    TElementoGPS* element;  // not owned, and only compared
    TPenIG pen;

    GraphAbscissas x, x2;
    GraphValues y, y2;
    GraphValues ground;  // shaded below Y1 where it is known, on its scale; one for each point, or none

private:
    struct Stretch {
        int first;
        TColorIG colour;
        int section;
        TElementoGPS* parent;
        int positionOffset;  // from a point's index
    };
    const Stretch& StretchOf(int i) const;

    std::vector<Stretch> stretches_;
    std::map<int, Mark> marks_;
};
