/*
 * Chooses a scale for a field and paints it as a dial. `For` returns a copy of one of the constant
 * scales, `ValToAng` maps values to angles on it, and `Pinta` uses that one mapping for ticks,
 * labels and needle, so that they agree. The painting goes from back to front, and its order
 * matters: the hub covers the foot of the needle, and the figures stand on the hub.
 */
#include "frames/dashboard/TRelojAnalogico.h"

#include <numbers>

#include "base/DecimalMark.h"
#include "drawing/IDC.h"
#include "drawing/text/TPDAUIEngineFont.h"
#include "elements/fields/FieldFormat.h"
#include "elements/fields/Fields.h"
#include "vcl/painting/SmoothShapes.h"

namespace {

// These must stay in ascending order, as `For` takes the first whose maximum lies above the value:
// 30 gets the scale to 50, and 50 already the one to 140.
constexpr TRelojAnalogico kSpeedScales[] = {{0, 50, 5, 1, 250, 0, -1, false},
                                            {0, 140, 14, 3.5, 250, 0, -1, false},
                                            {0, 220, 27.5, 6.875, 250, 0, -1, false}};
constexpr TRelojAnalogico kCourseScale{0, 360, 45, 3, -270, 90, 1, true};
constexpr TRelojAnalogico kVerticalSpeedScale{-5, 5, 1, 0.2, 345, 15, -1, true};

constexpr TColorIG kRising(0x2F, 0x7F, 0xE1), kSinking(0xE0, 0x3C, 0x31);
constexpr double kFullTurn = 360;
// Shares of the radius.
constexpr double kMajorTick = 0.87, kMinorTick = 0.94, kLabels = 0.72, kHub = 0.38, kNeedleTip = 0.93,
                 kNeedleWidth = 0.055;
constexpr double kLabelSize = 0.155, kFiguresSize = 0.33;
constexpr double kUnitsShare = 0.4;  // of the hub's height

}  // namespace

std::optional<TRelojAnalogico> TRelojAnalogico::For(TEnumCampo field, double value) {
    if (field == CAMPO_Course) return kCourseScale;
    if (field == CAMPO_LiveVerticalSpeed) return kVerticalSpeedScale;
    if (field != CAMPO_Speed) return {};
    for (const TRelojAnalogico& scale : kSpeedScales)
        if (value < scale.maximum) return scale;
    // Faster than all scales: the needle stays at the end of the last one, while the figures show
    // the true value.
    return std::end(kSpeedScales)[-1];
}

double TRelojAnalogico::ValToAng(double value) const {
    // Counts back from the maximum. On the speed scale to 50, which runs from 250 to 0 degrees, 25
    // gives 250 * -1 * -25 / 50 + 0 = 125. On the course scale, 0 gives 450 degrees, which is
    // straight up, and 90 gives 360, to the right.
    const double degrees =
        (angleA - angleAtMaximum) * direction * (value - maximum) / (maximum - minimum) + angleAtMaximum;
    return degrees * 2 * std::numbers::pi / kFullTurn;
}

void TRelojAnalogico::Pinta(IDC& dc, const TRectIG& rect, std::optional<double> value, const char* unit,
                            const TileColours& colours) const {
    const vector2D centre = rect.Centro().vec2D();
    const double radius = std::min(rect.Ancho(), rect.Alto()) / 2.0 - 1;
    const auto at = [&](double mark, double share) {
        return AngToPoint(centre, ValToAng(mark), radius * share);
    };
    // Rounded, so that a quotient just below a whole number doesn't lose the last tick.
    const auto steps = [this](double step) { return int(std::lround((maximum - minimum) / step)); };
    SmoothShapes shapes(dc);
    shapes.Disc(centre, radius, colours.Ink(0.04f));
    for (int i = 0; i <= steps(minorStep); i++)
        shapes.Line(at(minimum + i * minorStep, 1), at(minimum + i * minorStep, kMinorTick),
                    colours.Ink(0.55f), 0.8);
    const bool closed = std::fabs(angleA - angleAtMaximum) >= kFullTurn;  // it ends where it begins
    dc.SetTextColor(colours.Ink(0.8f));
    // On a closed scale the last label would cover the first, so the course ends at 315.
    for (int i = 0; i <= steps(labelStep) - closed; i++) {
        const double mark = minimum + i * labelStep;
        shapes.Line(at(mark, 1), at(mark, kMajorTick), colours.foreground, 1.5);
        // Steps of 27.5 are labelled 28, 55, 83 and so on, though the ticks stand at the exact
        // values.
        PaintLabel(dc, DString() << int(std::lround(mark)), at(mark, kLabels), int(radius * kLabelSize));
    }
    shapes.Ring(centre, radius, colours.foreground, 2);
    if (!value || !std::isfinite(*value)) return;

    const TColorIG needle = !signedColours ? colours.foreground : *value < 0 ? kSinking : kRising;
    // A full circle needs no limits, as 370 points where 10 does.
    const double angle = ValToAng(closed ? *value : std::clamp(*value, minimum, maximum));
    const vector2D foot = AngToPoint(centre, angle, radius * kHub * 0.9);
    const vector2D across = AngToPoint({0, 0}, angle + std::numbers::pi / 2, radius * kNeedleWidth);
    shapes.Polygon({foot + across, AngToPoint(centre, angle, radius * kNeedleTip), foot - across}, needle);
    shapes.Disc(centre, radius * kHub, colours.background);
    shapes.Ring(centre, radius * kHub, needle, 1.5);
    TValCampo figures(0, WithDecimalMark(DString().Dsprintf("%.1f", *value)), nullptr);
    if (closed) {  // as all fields write a course
        // The formatter takes metric values, and this one is in the user's units.
        figures.valor = Unidades.Convierte_a_Metrico(*value, MAG_Angle);
        FieldFormat(CAMPO_Course, MAG_Angle, {}).Format(figures);
    }
    TRectIG hub(rect.Centro(), rect.Centro());
    hub.Inflate(int(radius * kHub) - 3, int(radius * kHub) - 3);
    dc.SetTextColor(colours.foreground);
    if (!closed) {
        // With a radius of 100 the hub's box is 70 high: the unit gets the lower 28 and the
        // figures the 42 above.
        const TRectIG below(hub.left, hub.bottom - int(hub.Alto() * kUnitsShare), hub.right, hub.bottom);
        PaintFittedText(dc, unit, below, int(radius * kLabelSize), false, TextFormat::kCenter);
        hub.bottom = below.top;
    }
    PaintFittedText(dc, figures.texto, hub, int(radius * kFiguresSize), true,
                    TextFormat::kCenter | TextFormat::kMiddleVertical);
}
