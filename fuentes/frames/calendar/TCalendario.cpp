/*
 * Computes where things lie in the calendar, which date a cell stands for, and how the mouse
 * changes the selection. Points become a Place through the rectangles of Calcula_Rects, so that
 * must have run before the mouse methods can find anything. MouseDown keeps the pressed place,
 * MouseMove follows the hovered one and the dragged range, and MouseUp turns press and release
 * into a new selection. The results tell the caller whether to repaint.
 */
#include "frames/calendar/TCalendario.h"

#include "files/translations/TIdiomaDef.h"

namespace {

constexpr double kSecondsADay = 86400;

TTemps Midnight(const TTemps& time) { return TTemps(time.Anyo, time.Mes, time.Dia, 0, 0, 0); }

// The right and bottom edges are outside, so rectangles that touch don't share a pixel.
bool Inside(const TRectIG& rect, const TPointIG& p) {
    return p.x >= rect.left && p.x < rect.right && p.y >= rect.top && p.y < rect.bottom;
}

}  // namespace

void TCalendario::Calcula_Rects(const TRectIG& client, bool tall) {
    constexpr int kStripHeight = 25, kTallRow = 24, kUsualRows = 7, kLowPanel = 200;
    constexpr int kButtonInset = 10, kButtonWidth = 25, kButtonHeight = 20, kGap = 5;
    const bool low = client.bottom < kLowPanel;  // the days get all its room
    const int headerHeight = low ? kButtonHeight : 2 * kButtonHeight;
    // The strip for today also takes an eighth of the room when six weeks are shown. A client of
    // 300 by 300 has a header of 40 and a strip of 25 + 260 / 8 = 57, which leaves 203 for seven
    // rows of 29.
    const int strip = kStripHeight + (tall ? 0 : (client.bottom - headerHeight) / (kUsualRows + 1));
    const int bottom = client.bottom - (low ? 0 : strip);
    header_ = {client.left, 0, client.right, headerHeight};
    grid_ = {client.left, headerHeight, client.right, bottom};
    today_ = {client.left, bottom, client.right, client.bottom};
    // At least one row, as the height is divided by it below.
    rows_ = tall ? std::max(grid_.Alto() / kTallRow, 1) : kUsualRows;
    cellWidth_ = grid_.Ancho() / kColumns;
    cellHeight_ = grid_.Alto() / rows_;

    const int top = (headerHeight - kButtonHeight) / 2;
    constexpr TSizeIG kButton{kButtonWidth, kButtonHeight};
    previous_ = TRectIG({header_.left + kButtonInset, top}, kButton);
    next_ = TRectIG({header_.right - kButtonInset - kButtonWidth, top}, kButton);
    monthLabel_ = {previous_.right + kGap, top, next_.left - kGap, top + kButtonHeight};
}

TRectIG TCalendario::GetRectDia(int row, int column) const {
    return TRectIG({grid_.left + column * cellWidth_, grid_.top + row * cellHeight_},
                   TSizeIG{cellWidth_, cellHeight_});
}

// The first week always holds a day of the month before.
bool TCalendario::Celda_a_Fecha(int row, int column, TTemps& date) const {
    if (row < 1 || selected_.Es_NULL()) return false;
    const TTemps first(selected_.Anyo, selected_.Mes, 1, 0, 0, 0);
    // Monday is 1. A month that begins on a Wednesday has two days before it, so its 1st is in row
    // 1, column 2. One that begins on a Monday gets a whole week before it.
    const int before = first.Dia_Semana() == 1 ? kColumns : first.Dia_Semana() - 1;
    date = first + TDifTemps((kColumns * (row - 1) + column - before) * kSecondsADay);
    return true;
}

void TCalendario::GetZonaCoords(const TPointIG& point, EZonaCalendar& zone, TPointIG& cell) const {
    cell = {0, 0};
    zone = Inside(today_, point)        ? CAL_Today
           : Inside(previous_, point)   ? CAL_PreviousMonth
           : Inside(next_, point)       ? CAL_NextMonth
           : Inside(monthLabel_, point) ? CAL_MonthLabel
                                        : CAL_Nowhere;
    // A grid too small for its cells keeps the zone found above, and nothing is divided by zero.
    if (!Inside(grid_, point) || cellWidth_ < 1 || cellHeight_ < 1) return;
    zone = CAL_Grid;
    // Cells are rounded down, so a few pixels remain at the edges; they go to the last column or
    // row. In a grid 300 wide with cells of 42, x = 299 would give column 7 and becomes 6.
    cell = {std::min((point.x - grid_.left) / cellWidth_, kColumns - 1),
            std::min((point.y - grid_.top) / cellHeight_, rows_ - 1)};
}

TCalendario::Place TCalendario::PlaceAt(int x, int y) const {
    Place place;
    GetZonaCoords({x, y}, place.zone, place.cell);
    return place;
}

bool TCalendario::DayAt(const Place& place, TTemps& date) const {
    return place.zone == CAL_Grid && Celda_a_Fecha(place.cell.y, place.cell.x, date);
}

bool TCalendario::Localiza_Dia(int x, int y, TTemps& date) const {
    const Place place = PlaceAt(x, y);
    // The strip gives the present moment with its hour, whereas a cell gives midnight.
    if (place.zone == CAL_Today) date.Set_Ahora();
    return place.zone == CAL_Today || DayAt(place, date);
}

void TCalendario::GetDatosDia(TDatosDiaCalendario& day) const {
    if (dayData) dayData(day);
}

DString TCalendario::GetStrHintOver() const {
    TDatosDiaCalendario data;
    DString hint;
    if (!DayAt(hovered_, data.day)) return hint;
    GetDatosDia(data);
    data.day.A_str_dd_mm_aaaa(hint);
    if (data.tasks) hint << "\r\n" << data.tasks << PtrIdiomaDef->Fendrilo[20921];  // " tasks"
    if (data.hint.strlen()) hint << "\r\n" << data.hint;
    return hint;
}

// ---- The selection

bool TCalendario::SetFecha(const TTemps& date) {
    // Dropping a range needs a repaint even if the day stays the same. In that case selected_
    // keeps its hour.
    const bool hadRange = !std::exchange(rangeEnd_, {}).Es_NULL();
    if (Mismo_Dia(date, selected_)) return hadRange;
    selected_ = date;
    return true;
}

void TCalendario::GetIntervalSelect(TTemps& from, TTemps& to) const {
    from = selected_;
    to = rangeEnd_.Es_NULL() ? selected_ : rangeEnd_;
}

bool TCalendario::InRange(const TTemps& day) const {
    // The selected date can carry an hour, and cells are midnights; without Midnight its own day
    // would fall outside.
    return !rangeEnd_.Es_NULL() && day >= Midnight(selected_) && day <= rangeEnd_;
}

void TCalendario::StepMonth(int months) {
    constexpr int kAYear = 12;
    // Months are counted from year 0, so the year turns by itself: January 2024 less one is 24287,
    // which gives 2023 and 11 + 1 = 12.
    const int month = selected_.Anyo * kAYear + selected_.Mes - 1 + months;
    selected_.Anyo = month / kAYear;
    selected_.Mes = month % kAYear + 1;
    // From 31 January a step forward ends on the last day of February.
    selected_.Dia = std::min(selected_.Dia, TTemps::Dias_del_Mes(selected_.Mes, selected_.Anyo));
    rangeEnd_ = {};
}

void TCalendario::MouseDown(int x, int y, bool left) {
    pressed_ = PlaceAt(x, y);
    otherButton_ = !left;
    // Another button pressed inside the range keeps it; any other press drops it.
    if (TTemps day; left || !DayAt(pressed_, day) || !InRange(day)) rangeEnd_ = {};
}

bool TCalendario::MouseMove(int x, int y, bool left) {
    const Place place = PlaceAt(x, y);
    if (left && place.zone == CAL_Grid &&
        !(DayAt(pressed_, dragStart_) && DayAt(place, dragEnd_) && dragStart_ != dragEnd_))
        dragStart_ = dragEnd_ = {};
    return std::exchange(hovered_, place) != place;
}

void TCalendario::MouseUp(int x, int y, bool& changed) {
    // The press is over whatever follows, so pressed_ is emptied before the early returns.
    const Place pressed = std::exchange(pressed_, {}), released = PlaceAt(x, y);
    if (otherButton_ && !rangeEnd_.Es_NULL()) {
        changed = true;
        return;
    }
    dragStart_ = dragEnd_ = {};
    if (released.zone != pressed.zone) return;
    TTemps from, to;
    if (pressed.zone == CAL_PreviousMonth || pressed.zone == CAL_NextMonth) {
        StepMonth(pressed.zone == CAL_NextMonth ? 1 : -1);
    } else if (pressed.zone == CAL_Today) {
        from.Set_Ahora();
        SetFecha(from);
    } else if (DayAt(pressed, from) && DayAt(released, to)) {
        // The dates are put in order, so dragging from the 20th back to the 10th selects the 10th
        // to the 20th. A plain click leaves no range.
        selected_ = std::min(from, to);
        rangeEnd_ = from == to ? TTemps() : std::max(from, to);
    } else {
        return;
    }
    changed = true;
}

bool TCalendario::MouseLeave() { return std::exchange(hovered_, {}).zone != CAL_Nowhere; }

bool TCalendario::DragOver(int x, int y, TTemps& date, bool& repaint) {
    if (!Localiza_Dia(x, y, date)) return false;
    // Passed as no left button, so that the hovered cell follows without starting a range.
    repaint = MouseMove(x, y, false);
    return true;
}
