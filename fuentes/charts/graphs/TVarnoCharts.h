#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "charts/graphs/ChartScale.h"
#include "charts/graphs/Grafica.h"
#include "drawing/TFontIG.h"
#include "geo/plane/TRectIG.h"

class IDC;
class TDibIGyMask;

// A chart of lines with its axes, its view and its marks. It has no window, and knows nothing of tracks.
//
// Each point has two X values, of which one is shown, and two Y values, each on its own scale. Set the axes,
// add series and points, call ReCalculateData, then paint. A picture, a zoom and a hit test cost what the
// plot is wide, not what the series are long. Positions are those of the last paint. Main thread only.
class TVarnoCharts {
public:
    enum PaintResult : int {
        Painted = 0,
        Animating = 1,  // to be painted again
        NoSeries = 2,
        TooFewPoints = 3,
        NoXRange = 4,
        SwitchedToX2 = 5,  // after these two and DroppedY2 the next paint can succeed
        SwitchedToX1 = 6,
        NoY1Range = 7,
        DroppedY2 = 8,  // or Y1, whose place Y2 has taken: the axis without values is Y2 now
    };
    enum Area : int {
        Outside = 0,
        Plot = 1,
        XTitle = 2,
        Y1Title = 3,
        Y2Title = 4,
        Y1Labels = 5,
        Y2Labels = 6
    };
    static constexpr int kAllSeries = -1;

    // Of all but the series: as for paper, until a panel asks for others.
    struct Colours {
        TColorIG paper{255, 255, 255}, ink{0, 0, 0}, grid{232, 232, 232}, band{242, 242, 242};
        TColorIG hint{230, 230, 230}, hintEdge{180, 180, 180}, waypointLine{172, 172, 172};
        float inkInTitles = 0;  // a share, for titles in the colour of a series that the paper would swallow
    };

    TVarnoCharts();

    // ---- Contents (TVarnoCharts.cpp)
    void clean();            // as new
    void Vacia(int series);  // its points; kAllSeries: the series themselves
    int addGrafica(TColorIG colour, TColorIG colour2, const DString& name, int type, TElementoGPS* element);
    bool addPoint(int series, const TPuntoGraf& point);
    void asignaPen(const TPenIG& pen, int series) { Series(series).pen = pen; }
    void ReCalculateData();  // after the last change of the points

    int Numero() const { return int(series_.size()); }
    const Grafica& operator[](int series) const;  // throws TXErrorVectoresDG outside
    int getNumPoints(int series) const { return Has(series) ? (*this)[series].getNumPuntos() : 0; }
    void getPointValues(int series, int i, double& x, double& y, double& x2, double& y2) const;
    void getVuelos(VectorS<TElementoGPS*>& elements) const;  // appends
    // x: on the shown axis
    TPuntoGraf getMaxBound() const { return {.x = x_.max, .y = y_.max, .y2 = y2_.max}; }
    TPuntoGraf getMinBound() const { return {.x = x_.min, .y = y_.min, .y2 = y2_.min}; }
    int64_t getXGlobalMCD() const;  // divides all X values; -1 without points

    ChartQuantity axisX1, axisX2, axisY1, axisY2;  // Y2 exists unless its magnitude is MAG_None
    std::optional<double> firstMidnight;           // from which times on the X axis count, if all do
    bool HasY2() const { return axisY2.magnitude != MAG_None; }
    bool ShowsX1() const { return state_.x1Shown; }

    // ---- Options
    void setPintarParrilla(bool on) { state_.grid = on; }
    void verHora(bool on) { state_.showTime = on; }  // off: X2 is never shown
    void verMosca(bool on) { state_.showMarker = on; }
    void verMagnitudes(bool on) { state_.magnitudeTitles = on; }  // in the place of the fields' names
    void setHayWP(bool on) { state_.hasWaypoints = on; }          // leaves room for icons
    void resaltaWP(bool on) { state_.raiseIcons = on; }
    void setFont(const TFontIG& labels, const TFontIG& titles) { state_.fonts = {labels, titles}; }
    void setSelectedGraph(int series) { state_.selectedSeries = series; }
    int SelectedGraph() const { return state_.selectedSeries; }

    // ---- Painting (ChartPainting.cpp, ChartAxes.cpp, ChartMarks.cpp)
    Colours colours;
    PaintResult OnPaint(IDC& dc, const TRectIG& rect);
    PaintResult PaintWithoutCursor(IDC& dc, const TRectIG& rect);
    bool HasCurve() const { return Check() == Painted; }  // else a text stands in for it
    int getWidth() const { return layout_.whole.Ancho(); }
    int getHeight() const { return layout_.whole.Alto(); }
    const TRectIG& PlotArea() const { return layout_.plot; }
    const ChartScale& ScaleX() const { return x_; }
    const ChartScale& ScaleY() const { return y_; }

    // ---- The user's hand (ChartInteraction.cpp)
    void setActualCoords(int x, int y) { state_.mouse = {x, y}; }
    void mouseLeave() { setActualCoords(-1, -1); }
    bool HasMouse() const { return state_.mouse.x >= 0; }
    void setPintaBolita(bool on) { state_.mouseLine = on; }
    // negative: none
    void pintaMosca(TElementoGPS* element, int point) { state_.pointed = {element, point}; }
    void setSelectedObj(TElementoGPS* element, int point);
    void setDeslizador(TElementoGPS* element, double value, bool onX2) {
        state_.slider = {element, value, onX2};
    }
    TPuntoGraf findPuntoCoords(int x, int y, bool byXAndY) const;  // by X alone: of the selected series
    // Where the line of that point passes the column: at the point if that is near, else 2.25 is a quarter of
    // the way from point 2 to the next. -1: nowhere.
    double PlaceAt(int x, TElementoGPS* element, int point) const;
    Area getObjectOnCoords(int x, int y) const;

    void setSelIniPos(int x, int y) { state_.bandStart = {x, y}; }
    void setSelFinPos(int x, int y) { state_.bandEnd = {x, y}; }
    void setPintaSelect(bool on) { state_.showBand = on; }
    void zoomToSelection();
    void ZoomToSeriesOf(
        const std::vector<const TElementoGPS*>& elements);  // among others: they fill the plot
    // So many pixels leave the plot at each side; negative ones come in. The point, or else the middle,
    // stays.
    void setZoom(float dx, float dy, bool atPoint, int px, int py);
    void setMove(int dx, int dy);
    bool resetZoom(bool = false);  // false: there is nothing to show
    bool AllHaveTimes() const;     // a planned track has none
    bool changeAxisX();            // to the other one, which the settings remember
    bool changeAxisX(bool x1) { return x1 != state_.x1Shown && changeAxisX(); }
    void changeAxisY(bool y1InFront) { state_.y1InFront = y1InFront; }

protected:
    Grafica& Series(int series);

private:
    struct PointOfElement {
        TElementoGPS* element = nullptr;
        int point = -1;
    };
    struct Fonts {
        TFontIG labels, titles;
    };
    struct State {  // what `clean` resets
        bool x1Shown = true, y1InFront = true;
        bool grid = false, showTime = true, showMarker = true, magnitudeTitles = false;
        bool hasWaypoints = false, raiseIcons = true, mouseLine = false, showBand = false;
        std::optional<Fonts> fonts;
        TPointIG mouse{-1, -1}, bandStart{0, 0}, bandEnd{0, 0};
        int selectedSeries = 0;
        PointOfElement selected, pointed;
        struct {
            TElementoGPS* element = nullptr;
            double value = -1;
            bool onX2 = true;
        } slider;
        int iconGrowth = 0;
    };
    enum Labels { WithTitle, Compact, Bare };  // below the plot, as its height allows
    struct Layout {
        TRectIG whole, plot, clip, xTitle, y1Title, y2Title;
        Labels labels = WithTitle;
        Fonts fonts;
        struct Tag {
            int middle, half;
        };
        std::vector<Tag> tags = {};  // painted at the lower edge so far
        int LabelSize() const { return std::abs(fonts.labels.lfHeight); }
    };
    struct Line {  // a piece without a break, in pixels
        std::vector<TPointIG> points;
        std::vector<TColorIG> colours;
    };
    struct Lines {
        std::vector<Line> y1, y2, ground;
    };
    struct Icon {
        const Grafica::Mark* mark;
        int x, point;
    };
    static constexpr int kLineWidth = 3, kAxisWidth = 4, kTickLength = 15;
    static constexpr int kReach = 4;  // of the mouse

    bool Has(int series) const { return series >= 0 && series < Numero(); }
    DString XLabel(double value) const;
    const ChartQuantity& ShownX() const { return state_.x1Shown ? axisX1 : axisX2; }
    const GraphAbscissas& XOf(const Grafica& series) const { return state_.x1Shown ? series.x : series.x2; }
    TColorIG AxisColour(bool second) const;
    bool InPlotColumns(int x) const { return x >= layout_.plot.left && x <= layout_.plot.right; }
    int NearestPoint(const Grafica& series, int x, std::optional<int> y) const;

    void LayOut(IDC& dc, const TRectIG& rect);
    // Brief: the name of its magnitude, if that has one.
    DString Title(const ChartQuantity& axis, const char* unit = nullptr, bool brief = false) const;
    DString XTitleText() const;
    void AvoidEndLabels(TRectIG& title, int room) const;  // half the width of both
    TColorIG TitleColour(const TColorIG& series) const;
    void UseLabelFont(IDC& dc, int smaller = 0, bool bold = false) const;
    void pintaEjes(IDC& dc) const;
    void pintaEjeHorizontal(IDC& dc) const;
    void pintaEjeVertical(IDC& dc, bool second) const;
    void PaintColourBar(IDC& dc, const ChartScale& scale, int right, TColorIG colour) const;
    void PaintBands(IDC& dc, const TickStep& step) const;
    void PaintTitles(IDC& dc) const;

    PaintResult Check() const;
    PaintResult paintError(IDC& dc, PaintResult error);
    void ExchangeY();
    std::vector<Line> Trace(const Grafica& series, const GraphValues& values, const ChartScale& scale,
                            std::span<const GraphValues::Run> runs) const;
    void pintaGraficas(IDC& dc);
    void pintaGraficaLinear(const Grafica& series, const Lines& lines, IDC& dc, bool selected) const;
    void FillBelow(IDC& dc, const std::vector<Line>& lines, TColorIG colour, int alpha) const;

    bool PaintWaypoints(IDC& dc);  // true: an icon is still growing
    std::vector<Icon> IconsOf(const Grafica& series) const;
    void PaintRaisedIcon(IDC& dc, const Icon& icon) const;
    void PaintHighlights(IDC& dc, const Grafica& series) const;
    void PaintEndLabels(IDC& dc);
    static bool HasTimes(const Grafica& series);
    void PaintSlider(IDC& dc);
    double PlaceAt(int x, const Grafica& series, const PointOfElement& near) const;
    void pintaBolita(IDC& dc);
    void pintaBolaEntre(IDC& dc, const Grafica& series, double place);
    void pintaSeleccion(IDC& dc) const;
    void PaintPointed(IDC& dc);
    void pintaSeleccionado(IDC& dc) const;
    void PaintDots(IDC& dc, const Grafica& series, int point, TDibIGyMask* picture, TColorIG plain) const;
    void pintaHint(IDC& dc, const Grafica& series, int point) const;

    std::vector<Grafica> series_;
    State state_;
    Layout layout_;
    ChartScale x_, y_, y2_;
    std::vector<Lines> lines_;  // of each series; emptied by any change of the data or the view
    TDibIGyMask *selectedDot_, *pointedDot_, *plate_, *pinPlate_;  // the symbol cache's; may be null
};
