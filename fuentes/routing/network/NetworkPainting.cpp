// A road network as its makers want to see it: cells, nodes, links and forbidden turns.
#include "base/Platform.h"
#include "canvas/IDCcoord.h"
#include "polylines/paint/RoadMarks.h"
#include "routing/network/TRedMapa.h"

namespace {

// Draws a network for checking it by eye. Pinta goes through the loaded cells and has a
// CellPicture draw the frame, nodes and links of each, with texts when near enough, until its time
// is used up. Pinta_Maniobras_Tramo instead loads the cells at two given points and marks the
// turns that are forbidden when coming from one segment.
constexpr unsigned kLongestPaintingMs = 400;
constexpr int kNodeRadius = 3, kMarkRadius = 6, kFontSize = 12, kDashedLine = 1, kTextOnBackground = 5;
constexpr double kLeastScaleForTexts = 1;  // pixels per metre: farther away they would hide the roads

// The first match wins, so a toll highway is magenta, not light blue.
TColorIG LinkColour(const TUnion2& link) {
    return link.toll                       ? TColoresIG::Magenta
           : link.category == ROAD_Highway ? TColoresIG::LtBlue
           : link.category == ROAD_Ferry   ? TColoresIG::DarkBlue
           : link.category == ROAD_Walking ? TColoresIG::Brown
                                           : TColoresIG::LtRed;
}

// Holds only references, so it must not outlive the cell it draws. Whether texts are shown is
// settled once, from one pixel per metre upwards.
class CellPicture {
public:
    CellPicture(IDCcoord& idc, TRedMapa& network, const TDataCeldaNodos& cell)
        : idc_(idc),
          network_(network),
          cell_(cell),
          withTexts_(idc.EscalaMpix() * kLeastScaleForTexts <= 1) {}

    // Nodes off the screen are left out with their links, so a link shows only if an end where it
    // is entered is on the screen.
    void Paint() {
        TRectCoord rect;
        rect.Importa_LatLon84(cell_.rect.minX, cell_.rect.minY, cell_.rect.maxX, cell_.rect.maxY);
        if (!idc_.Rect_Visible(rect)) return;
        idc_.SetPen(TColoresIG::DarkCyan);
        if (TRectIG frame; idc_.cvar(rect, frame)) idc_.Rectangle_Vacio(frame);
        const TRectIG screen = idc_.GetClientRectV();
        for (int i = 0; i < cell_.NodeCount(); i++)
            if (TPointIG at; idc_.cvar(PlaceAt(cell_.places[i]), at) && screen.Touches({at, at}))
                PaintNode(i, at);
    }

private:
    void Ring(const TPointIG& at, int radius, TColorIG colour) {
        idc_.SetPen(colour);
        idc_.Circle(at, float(radius));
    }

    void PaintNode(int i, const TPointIG& at) {
        Ring(at, kNodeRadius, TColoresIG::LtRed);
        for (const TVecinoCarrEx& entry : cell_.Entries(i)) {
            int map, twin;
            if (entry.otherMap)
                Ring(at, kMarkRadius,
                     network_.GetDataNodoEx(cell_.firstNode + i, map, twin) ? TColoresIG::LtGreen
                                                                            : TColoresIG::LtRed);
            else
                PaintLink(i, entry, at);
        }
        if (withTexts_) idc_.TextOut(at, DString() << cell_.firstNode + i);
    }

    void PaintLink(int i, const TVecinoCarrEx& entry, const TPointIG& at) {
        const TUnion2& link = cell_.links[entry.link];
        // A neighbour in this cell is read directly: node 105 in a cell beginning at 100 has place
        // 5. For others the network is asked.
        const bool near = cell_.Holds(entry.node);
        TPointIG end;
        if (!idc_.cvar(near ? PlaceAt(cell_.places[entry.node - cell_.firstNode])
                            : network_.GetNodoCoords(entry.node),
                       end))
            return;
        if (link.pj) Ring(end, kMarkRadius, TColoresIG::LtBlue);
        idc_.SetPen(LinkColour(link), 1, link.levelUp ? kDashedLine : 0);
        idc_.Line(at, end);
        // The line is drawn in any case, but the text only for a direction that may be driven.
        if (!withTexts_ || !entry.allowed) return;
        DString text;
        // Reads as "50 d120 7 3(2)": 50 km/h, 120 metres, segment 7, category 3 and layer category
        // 2.
        text.Dsprintf("%d d%d %d %d(%d)", link.speed * kKmhPerSpeedCode, link.Metres(), int(link.segment),
                      int(link.category), int(link.layerCategory));
        if (DString code; link.tmc && network_.GetIdTMC(PlaceAt(cell_.places[i]), link.segment, code))
            text << " [" << code << "]";
        idc_.TextOut((at.x + end.x) / 2, (at.y + end.y) / 2, text);
    }

    IDCcoord& idc_;
    TRedMapa& network_;
    const TDataCeldaNodos& cell_;
    const bool withTexts_;
};

// Marks each forbidden way on from `arrival`. The mark measures 5 metres: 10 pixels at 0.5 metres
// per pixel, but 1 at 3, which is below the least size, so nothing is drawn. A scale of zero gives
// size 0 instead of a division by zero.
void Pinta_Restriccion_Nodo_Tramo(IDCcoord& idc, const TNodoMapa3& node, int arrival) {
    constexpr double kSizeMetres = 5;
    constexpr int kLeastSize = 2;
    const int size = idc.EscalaMpix() > 0 ? TruncInt(kSizeMetres / idc.EscalaMpix()) : 0;
    // False for an entry without a neighbour node, which has no direction to draw.
    const auto pixelOf = [&](int entry, TPointIG& pixel) {
        return node.vecinos_node(entry) != kNoNode &&
               idc.cvar(node.network->GetNodoCoords(node.vecinos_node(entry)), pixel);
    };
    TPointIG at, before, next;
    if (size < kLeastSize || !idc.cvar(node.GetCoords(), at) || !pixelOf(arrival, before)) return;
    for (int i = 0; i < node.Numero(); i++)
        if (i != arrival && node.GetPermisos(arrival, i) == TURN_Forbidden && pixelOf(i, next))
            Pinta_Restriccion2(idc, size, at, before, at, next);
}

}  // namespace

// A damaged cell is told by the requests that need it, not by the picture.
void TRedMapa::Pinta(IDCcoord& idc) try {
    const unsigned start = GetTickCount();
    idc.SetFont("Arial", kFontSize);
    idc.SetTextColor(TColoresIG::Black);
    idc.SetBkColor(TColoresIG::White);
    idc.SetBkMode(kTextOnBackground);
    // The time is checked between cells, so a cell once begun is finished. The unsigned difference
    // stays right when the tick counter wraps: from 0xFFFFFFF0 to 0x10 are 32 ms.
    for (const HeldNodes& cell : LoadedCells())
        if (GetTickCount() - start < kLongestPaintingMs) CellPicture(idc, *this, *cell).Paint();
} catch (const TXErrorRouting&) {
}

void TRedMapa::Pinta_Maniobras_Tramo(IDCcoord& idc, const TPuntoCoord& a, const TPuntoCoord& b,
                                     int segment) try {
    // The set makes sure that a cell holding both points is gone through only once. A negative
    // index means that there is no cell at the point.
    for (const int index : std::set{BuscaCeldaCoords(a), BuscaCeldaCoords(b)}) {
        const HeldNodes cell = index < 0 ? nullptr : Carga(index);
        for (int i = 0; cell && i < cell->NodeCount(); i++) {
            // The view points into the cell's own entries and links, so `cell` must be held while
            // it is in use.
            const TNodoMapa3 node{
                cell->firstNode + i, cell->places[i], cell->Entries(i), cell->links.data(), this, {}};
            // A segment can have several entries at a node; each is taken as an arrival of its
            // own.
            for (int entry = 0; entry < node.Numero(); entry++)
                if (node.Link(entry).segment == segment) Pinta_Restriccion_Nodo_Tramo(idc, node, entry);
        }
    }
} catch (const TXErrorRouting&) {
}
