/*
 * Draws the month calendar in layers, from the ground up to the small marks. Pinta first computes
 * the rectangles, which the mouse methods of TCalendario use as well, and then paints the header,
 * the names of the weekdays, the days and the strip for today. PaintDays asks GetDatosDia what a
 * day holds and passes it to PintaDia and on to PaintMarks. What is painted later covers what is
 * below, so the order of the calls matters.
 */
#include <vector>

#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIG.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/calendar/TCalendario.h"
#include "vcl/toolkit/DesktopTheme.h"

namespace {

using Colours = TColoresIG;
using Skin = TSkinVarnoGPS;
constexpr TColorIG kAccent(53, 132, 228);
constexpr int kCentred = 1 | 4, kAtRight = 2, kAtBottom = 8;
// The texts are reached by counting on from here with Next: twelve months take 20900 to 20911, and
// Monday follows at 20912.
constexpr auto kJanuary = TIdiomaDefGPS::Fendrilo(20900);  // "January"
constexpr auto kMonday = TIdiomaDefGPS::Fendrilo(20912);   // "Mon"

enum class Font { Day, Button, Weekday, Label };

// The theme's ground with a share of that colour.
TColorIG Tinted(const TColorIG& colour, float share) {
    TColorIG mixed;
    Media_Colores(colour, SkinVarnoGPS[Skin::BackgroundWin], mixed, share);
    return mixed;
}

TColorIG Ink() { return SkinVarnoGPS[Skin::TextWin]; }
TColorIG FaintInk() { return SkinVarnoGPS[Skin::TextFaint]; }
TColorIG Hovered() { return Tinted(Ink(), 0.15f); }
TColorIG Rule() { return Tinted(Ink(), 0.2f); }

// The size depends on the kind of font, the text scaling and the resolution; days and weekdays
// also shrink with the cell. In a cell 20 high they get at most 14, and in a flat one still 1, not
// 0.
void Write(IDC& dc, const DString& text, TRectIG rect, int format, Font font, const TColorIG& colour) {
    constexpr int kUsualResolution = 96, kBold = 33, kNoBackground = 4;
    const int usual = font == Font::Label ? 9 : font == Font::Weekday ? 14 : 16;
    // Multiplies before dividing, as these are integers: 16 at 120 PPI gives 20, while 120 / 96
    // taken first would leave it at 16.
    int size = ScaledForText(usual) * dc.Get_PPI() / kUsualResolution;
    if (font == Font::Day || font == Font::Weekday)
        size = std::min(size, std::max(rect.Alto() * 7 / 10, 1));  // fits in a ball
    dc.SetFont("Arial", size, 0, 0, 0, font == Font::Button ? kBold : 0);
    dc.SetBkMode(kNoBackground);
    dc.SetTextColor(colour);
    dc.DrawTextA(text, rect, format);
}

// The pen takes the colour too, or the rectangle would keep an outline in the pen used before.
void Fill(IDC& dc, const TRectIG& rect, const TColorIG& colour) {
    dc.SetPen(colour);
    dc.SetBrush(colour);
    dc.Rectangle(rect);
}

void Stroke(IDC& dc, const TColorIG& colour, int x1, int y1, int x2, int y2) {
    dc.SetPen(colour);
    dc.Line(x1, y1, x2, y2);
}

void Dot(IDC& dc, const TColorIG& colour, int x, int y, float radius) {
    dc.SetPen(colour);
    dc.SetBrush(colour);
    dc.CircleSolid({x, y}, radius);
}

// Draws two frames, the second a pixel further in. Shade at the left and top makes it look
// pressed; light there makes it look raised. The plain Line calls go on with the pen that Stroke
// has just set.
void Pinta_Rect_Vacio_3D(IDC& dc, TRectIG r, bool sunken) {
    constexpr TColorIG kLight(220, 220, 200), kShade(100, 100, 100);
    for (int frame = 0; frame < 2; frame++, r.Inflate(-1, -1)) {
        Stroke(dc, sunken ? kShade : kLight, r.left, r.bottom, r.left, r.top);
        dc.Line(r.left, r.top, r.right, r.top);
        Stroke(dc, sunken ? kLight : kShade, r.right, r.top, r.right, r.bottom);
        dc.Line(r.right, r.bottom, r.left, r.bottom);
    }
}

// Around the number, round in cells of any shape.
TRectIG Ball(const TRectIG& cell) {
    // The shorter side decides: a cell of 40 by 30 gets a ball of 30, with 5 pixels free at the
    // left and right.
    const int size = std::min(cell.Ancho(), cell.Alto());
    TRectIG ball(0, 0, size, size);
    ball.Set_Center(cell.Centro());
    return ball;
}

void Pinta_Bola_Dia_Select(IDC& dc, const TRectIG& cell, bool first) {
    // The first day of a range stands out in the full accent; the days after it get 70 % of it
    // over the ground.
    const TColorIG colour = first ? kAccent : Tinted(kAccent, 0.7f);
    dc.SetPen(colour);
    dc.SetBrush(colour);
    dc.Elipse(Ball(cell), true);
}

void Pinta_Bola_Dia_Hoy(IDC& dc, const TRectIG& cell) {
    dc.SetPen(Colours::LtRed, 3);
    dc.Elipse(Ball(cell), false);
}

void PaintLabel(IDC& dc, const TRectIG& cell, DString label) {
    // The marks are cut out before anything is written, so "/b3" writes "3" and adds the small T.
    // The label comes by value because it is changed here.
    const bool tee = label.Sustituye("/b", ""), flag = label.Sustituye("/f", "");
    const int x = cell.right, y = cell.bottom;
    if (label.strlen()) Write(dc, label, cell, kAtRight, Font::Label, Colours::Magenta);
    if (tee) {
        Stroke(dc, Colours::LtRed, x - 3, y - 5, x + 3, y - 5);
        dc.Line(x, y - 5, x, y - 1);
    }
    if (flag) {
        Stroke(dc, Colours::Orange, x - 3, y - 6, x + 3, y - 6);
        Stroke(dc, Colours::Yellow, x - 3, y - 7, x + 3, y - 7);
    }
}

// One icon at the right and one dot at the left stand for all of them; the number stays free.
void PaintObjects(IDC& dc, const TRectIG& cell, const TDatosDiaCalendario& data) {
    // At most 30 % of the width and half the height: 12 pixels in a cell of 40 by 30.
    const int room = std::min(cell.Ancho() * 3 / 10, cell.Alto() / 2);
    const TDibIG* icon = nullptr;
    bool dot = false;
    for (const TDatosDiaCalendario::TObj& object : data.objects) {
        // An object without a picture asks for the dot; the first picture found becomes the icon.
        // A day with both kinds shows both.
        dot = dot || !object.image;
        if (!icon) icon = object.image;
    }
    constexpr int kDot = 3;
    if (dot) Dot(dc, kAccent, cell.left + kDot + 2, cell.bottom - kDot - 2, kDot);
    if (!icon) return;
    // The height of a bitmap is negative when its rows are stored from the top down.
    const TRectIG whole(0, 0, icon->Width(), std::abs(icon->Height()));
    // The longer side is scaled to the room and the other follows; small pictures aren't enlarged.
    // With room for 12, a picture of 32 by 16 becomes 12 by 6, and one of 8 by 8 stays. The 1
    // avoids dividing by zero for an empty picture.
    const int size = std::max({whole.right, whole.bottom, 1});
    const TSizeIG fits{whole.right * std::min(room, size) / size, whole.bottom * std::min(room, size) / size};
    dc.StretchDIBits({{cell.right - fits.cx, cell.bottom - fits.cy}, fits}, whole, *icon);
}

void PaintMarks(IDC& dc, const TRectIG& cell, const TDatosDiaCalendario& data) {
    constexpr int kTasksARow = 12, kLeastHeightWithLine = 24;
    for (int task = 0; task < data.tasks; task++) {
        // Twelve strokes fit in a row, 2 pixels apart, and further rows go upwards. The thirteenth
        // task, index 12, is back at left + 8 but 3 pixels higher.
        const int x = cell.left + 8 + 2 * (task % kTasksARow), y = cell.bottom - 3 - 3 * (task / kTasksARow);
        Stroke(dc, Colours::LtRed, x, y, x, y - 2);
    }
    if (data.blueMark) Dot(dc, Colours::LtBlue, cell.right - 9, cell.top + 3, 2);
    PaintLabel(dc, cell, data.label);
    if (data.orangeMark) Dot(dc, Colours::Orange, cell.left + 5, cell.top + 9, 4);
    // The text itself isn't written here: having one draws the line, if the cell is higher than 24
    // pixels.
    if (data.lineText.strlen() && cell.Alto() > kLeastHeightWithLine)
        Stroke(dc, Colours::LtRed, cell.left, cell.bottom - 8, cell.right, cell.bottom - 8);
    PaintObjects(dc, cell, data);
}

}  // namespace

void TCalendario::Pinta(IDC& dc, bool tall) {
    Fill(dc, dc.GetClientRect(), SkinVarnoGPS[Skin::BackgroundWin]);
    Calcula_Rects(dc.GetClientRect(), tall);
    // Without a selected day there is no month to show, so just the empty ground remains. The
    // rectangles are computed by then all the same.
    if (selected_.Es_NULL()) return;
    Pinta_Cabecera(dc);
    PaintWeekdays(dc);
    PaintDays(dc);
    Pinta_Hoy_Inferior(dc);
}

void TCalendario::Pinta_Cabecera(IDC& dc) const {
    Fill(dc, header_, SkinVarnoGPS[Skin::Background]);
    Pinta_Boton(dc, previous_, "<", CAL_PreviousMonth);
    Pinta_Boton(dc, next_, ">", CAL_NextMonth);
    DString month;
    // The translated format takes the name of the month and then the year. Months count from 1, so
    // January is Next(0).
    month.Dsprintf(PtrIdiomaDef->Fendrilo[20919], kJanuary.Next(selected_.Mes - 1).c_str(), selected_.Anyo);
    Write(dc, month, monthLabel_, kCentred, Font::Button, Ink());
}

void TCalendario::Pinta_Boton(IDC& dc, const TRectIG& rect, const char* text, EZonaCalendar zone) const {
    // The hover ground goes under the text and the pressed frame over it; filling later would wipe
    // out the sign.
    if (hovered_.zone == zone) Fill(dc, rect, Hovered());
    Write(dc, text, rect, kCentred, Font::Button, Ink());
    if (pressed_.zone == zone) Pinta_Rect_Vacio_3D(dc, rect, true);
}

void TCalendario::PaintWeekdays(IDC& dc) const {
    for (int column = 0; column < kColumns; column++) {
        const TRectIG cell = GetRectDia(0, column);
        // Row 0 belongs to the grid, so the names react to the mouse like the days, although they
        // stand for no date.
        if (hovered_.Is(0, column)) Fill(dc, cell, Hovered());
        Write(dc, kMonday.Next(column).c_str(), cell, kCentred, Font::Weekday, FaintInk());
        if (pressed_.Is(0, column)) Pinta_Rect_Vacio_3D(dc, cell, true);
    }
    // The last pixel row of the names. The days start just below, so their grounds don't cover the
    // line.
    const int y = grid_.top + cellHeight_ - 1;
    Stroke(dc, Rule(), grid_.left + 4, y, grid_.right - 4, y);
}

void TCalendario::PaintDays(IDC& dc) const {
    TTemps now;
    now.Set_Ahora();
    // A day counts from its midnight, so this leaves out today, and tomorrow as well from noon on:
    // at 14:00 the limit is 02:00 tomorrow, at 10:00 it is 22:00 today.
    const TTemps soon = now + TDifTemps(12 * 3600);
    int mostTasks = 1;
    std::optional<TRectIG> busiest;
    std::vector<TColorIG> backgrounds;
    for (int row = 1; row < rows_; row++) {
        for (int column = 0; column < kColumns; column++) {
            TDatosDiaCalendario data;
            // The result needs no check: rows start at 1 here, and Pinta has already returned if
            // no day is selected.
            Celda_a_Fecha(row, column, data.day);
            GetDatosDia(data);
            PintaDia(dc, row, column, data, now);

            const TRectIG cell = GetRectDia(row, column);
            // A line separates neighbours whose grounds differ. The current ground isn't in the
            // list yet, so back() is the cell at the left and the seventh from the end is the cell
            // above. Adding it before these tests would shift both.
            if (column > 0 && backgrounds.back() != data.background)
                Stroke(dc, Rule(), cell.left, cell.top, cell.left, cell.bottom);
            if (row > 1 && backgrounds.end()[-kColumns] != data.background)
                Stroke(dc, Rule(), cell.left, cell.top, cell.right + 2, cell.top);
            backgrounds.push_back(data.background);
            // Starting from 1, a day needs two tasks to count as the busiest, and among equals the
            // earliest stays.
            if (data.day > soon && data.tasks > mostTasks) {
                mostTasks = data.tasks;
                busiest = cell;
            }
        }
    }
    if (busiest) Dot(dc, Colours::LtRed, busiest->left + 3, busiest->top + 3, 2);
}

void TCalendario::PintaDia(IDC& dc, int row, int column, const TDatosDiaCalendario& data,
                           const TTemps& now) const {
    const TRectIG cell = GetRectDia(row, column);
    const TTemps& day = data.day;
    const bool today = Mismo_Dia(day, now), first = Mismo_Dia(day, selected_);

    constexpr float kDayShare = 0.15f, kPastShare = 0.06f;
    // White stands for a day without a colour of its own, and with a share of 0 it becomes the
    // plain ground of the theme.
    TColorIG background = Tinted(data.background, data.background == Colours::White ? 0 : kDayShare);
    if (hovered_.Is(row, column)) background = Hovered();
    // Today began before now too, hence the second test. The copy keeps the input apart from the
    // result, which goes into the same variable.
    if (day < now && !today) Media_Colores(Ink(), TColorIG(background), background, kPastShare);
    Fill(dc, {cell.left, cell.top, cell.right + 1, cell.bottom + 1}, background);

    // Counts whole months across the turn of the year: with January 2024 selected, December 2023
    // gives -12 + 12 - 1 = -1, so 1. Odd distances are faint and even ones red, which tells
    // adjoining months apart in a tall calendar.
    const int months = std::abs((day.Anyo - selected_.Anyo) * 12 + day.Mes - selected_.Mes);
    TColorIG ink = months == 0 ? Ink() : months % 2 ? FaintInk() : Colours::LtRed;
    if (first || InRange(day)) {
        Pinta_Bola_Dia_Select(dc, cell, first);
        ink = Colours::White;
    }
    if (today) Pinta_Bola_Dia_Hoy(dc, cell);
    // Written after the ball and the ring, which would otherwise cover the number.
    Write(dc, DString() << day.Dia, cell, kCentred, Font::Day, ink);
    if (pressed_.Is(row, column) || (!dragEnd_.Es_NULL() && day >= dragStart_ && day <= dragEnd_))
        Pinta_Rect_Vacio_3D(dc, cell, true);
    PaintMarks(dc, cell, data);
}

void TCalendario::Pinta_Hoy_Inferior(IDC& dc) const {
    // In a low panel Calcula_Rects leaves this strip without height.
    if (today_.Alto() <= 0) return;
    if (hovered_.zone == CAL_Today) Fill(dc, today_, Hovered());
    // As large as a day's cell, so the ring matches the one around today in the grid.
    const TRectIG ring({today_.left + 2, today_.Centro().y - cellHeight_ / 2},
                       TSizeIG{cellWidth_, cellHeight_});
    Pinta_Bola_Dia_Hoy(dc, ring);
    TTemps now;
    now.Set_Ahora();
    DString date;
    now.A_str_dd_mm_aaaa(date);
    Write(dc, DString(PtrIdiomaDef->Fendrilo[20920]) << date,  // "TODAY: "
          {ring.right + 4, ring.top, today_.right, ring.bottom}, kAtBottom, Font::Button, Ink());
    if (pressed_.zone == CAL_Today) Pinta_Rect_Vacio_3D(dc, today_, true);
}
