#pragma once
#include <functional>

#include "document/TDatosDiaCalendario.h"
#include "geo/plane/TRectIG.h"

class IDC;

enum EZonaCalendar { CAL_Nowhere = 0, CAL_PreviousMonth, CAL_NextMonth, CAL_Grid, CAL_Today, CAL_MonthLabel };

// A month's calendar without a window: it draws itself, and takes the mouse to select a day or a range of
// days.
//
// It shows the month of the selected day; weeks begin on Monday. Cells are (column, row), and row 0 holds the
// names of the days. Where things are is known from the last painting, or from Calcula_Rects.
class TCalendario {
public:
    std::function<void(TDatosDiaCalendario&)> dayData;  // fills in what there is to show for a day

    // `tall`: as many weeks as fit, not six.
    void Pinta(IDC& dc, bool tall);
    void Calcula_Rects(const TRectIG& client, bool tall);

    bool SetFecha(const TTemps& date);  // true here and below: it must be painted again
    void GetIntervalSelect(TTemps& from, TTemps& to) const;

    void MouseDown(int x, int y, bool left);
    bool MouseMove(int x, int y, bool left);
    void MouseUp(int x, int y, bool& changed);
    bool MouseLeave();
    bool Localiza_Dia(int x, int y, TTemps& date) const;
    bool DragOver(int x, int y, TTemps& date, bool& repaint);
    DString GetStrHintOver() const;

    void GetZonaCoords(const TPointIG& point, EZonaCalendar& zone, TPointIG& cell) const;
    bool Celda_a_Fecha(int row, int column, TTemps& date) const;
    TRectIG GetRectDia(int row, int column) const;
    void GetDatosDia(TDatosDiaCalendario& day) const;

private:
    static constexpr int kColumns = 7;
    struct Place {
        EZonaCalendar zone = CAL_Nowhere;
        TPointIG cell;
        bool Is(int row, int column) const { return zone == CAL_Grid && cell == TPointIG(column, row); }
        bool operator==(const Place&) const = default;
    };
    Place PlaceAt(int x, int y) const;
    bool DayAt(const Place& place, TTemps& date) const;
    bool InRange(const TTemps& day) const;
    void StepMonth(int months);

    // CalendarPainting.cpp
    void Pinta_Cabecera(IDC& dc) const;
    void Pinta_Boton(IDC& dc, const TRectIG& rect, const char* text, EZonaCalendar zone) const;
    void PaintWeekdays(IDC& dc) const;
    void PaintDays(IDC& dc) const;
    void PintaDia(IDC& dc, int row, int column, const TDatosDiaCalendario& day, const TTemps& now) const;
    void Pinta_Hoy_Inferior(IDC& dc) const;

    TTemps selected_;
    TTemps rangeEnd_, dragStart_, dragEnd_;  // empty while there is no such range
    bool otherButton_ = false;
    TRectIG header_, grid_, today_, monthLabel_, previous_, next_;
    int rows_ = 0, cellWidth_ = 0, cellHeight_ = 0;
    Place pressed_, hovered_;
};
