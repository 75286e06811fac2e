/*
 * Links the calendar to the open document: it supplies what the days show, passes on the mouse,
 * and lets waypoints be dropped on a date. The calendar asks for a day through dayData, and
 * EvGetDatosDia answers from days_, asking the document the first time. DataChanged must be called
 * when the document changes, or the stored days stay as they were. Clicks select the objects of a
 * day, and a selection made elsewhere turns the calendar to its date.
 */
#include "frames/calendar/TFrame_Calendario.h"

#include <set>

#include "document/TDatos_VarnoGPS.h"
#include "drawing/IDCPaintBox.h"
#include "frames/properties/ElementEditing.h"
#include "tracks/TVolGPS.h"
#include "vcl/input/DragAndDrop.h"
#include "vcl/painting/TPaintBox.h"

namespace {

constexpr int kSetDate = 1, kOnlyAsk = 4;  // modes of SetElemTime
constexpr int kSaturday = 6;

TElementoGPS* DraggedWaypoint(const TDragDropDataZKV& drag) {
    // DraggedElement is read only when the drag has a source. Read-only elements and other kinds
    // than waypoints are refused.
    TElementoGPS* element = drag.source ? static_cast<TElementoGPS*>(DraggedElement) : nullptr;
    return element && element->Tipo() == OBJ_Waypoint && !element->EsSoloLectura() ? element : nullptr;
}

}  // namespace

TFrame_Calendario::TFrame_Calendario(TControl* parent) : TFrame(parent) {
    Create_wx(parent);
    calendar.dayData = [this](TDatosDiaCalendario& day) { EvGetDatosDia(day); };
    TTemps now;
    now.Set_Ahora();
    // Without a first date the calendar would paint nothing but its ground.
    calendar.SetFecha(now);
}

void TFrame_Calendario::DeclareControls() {
    Find(PaintBox, "PaintBox");
    DeclareEventVCL(&TFrame_Calendario::PaintBoxPaint, "TFrame_Calendario::PaintBoxPaint");
    DeclareEventVCL(&TFrame_Calendario::PaintBoxMouseDown, "TFrame_Calendario::PaintBoxMouseDown");
    DeclareEventVCL(&TFrame_Calendario::PaintBoxMouseUp, "TFrame_Calendario::PaintBoxMouseUp");
    DeclareEventVCL(&TFrame_Calendario::PaintBoxMouseMove, "TFrame_Calendario::PaintBoxMouseMove");
    DeclareEventVCL(&TFrame_Calendario::PaintBoxMouseLeave, "TFrame_Calendario::PaintBoxMouseLeave");
    DeclareEventVCL(&TFrame_Calendario::PaintBoxDragOver, "TFrame_Calendario::PaintBoxDragOver");
}

void TFrame_Calendario::SetFecha(const TTemps& date) {
    if (calendar.SetFecha(date)) PaintBox->Invalidate();
}

void TFrame_Calendario::Set_Seleccionado(TElementoGPS& element) {
    TTempsUTC time;
    element.GetElemTime(time);
    // An element without a time leaves the calendar where it is.
    if (time.Es_NULL()) return;
    const auto* const track = dynamic_cast<TVolGPS*>(&element);
    // The offset to local time can decide the day: 23:30 UTC is already the next day two hours
    // further east. A track brings its own.
    SetFecha(track ? TTempsLocal(time, track->Hora_Local_Vol()) : TTempsLocal(time));
}

void TFrame_Calendario::DataChanged() {
    days_.clear();
    PaintBox->Invalidate();
}

// One line for each, as far as they fit in a hint.
static DString NamesOf(const TDatosDiaCalendario& day) {
    constexpr int kMostNamed = 12;
    DString names;
    // With thirteen objects, twelve names appear and then the ellipsis. An object without an
    // element leaves its line empty.
    for (int i = 0; i < std::min(day.objects.Numero(), kMostNamed); i++) {
        DString name;
        if (TElementoGPS* const e = day.objects[i].element) e->Nom__Elemento(name);
        names << (i ? "\r\n" : "") << name;
    }
    return day.objects.Numero() > kMostNamed ? names << "\r\n\u2026" : names;
}

void TFrame_Calendario::EvGetDatosDia(TDatosDiaCalendario& day) {
    // Looks the day up and makes room for it in one step; isNew tells whether it still has to be
    // filled in.
    const auto [known, isNew] = days_.try_emplace(day.day.Segs1970());
    if (isNew) {
        if (day.day.Dia_Semana() >= kSaturday) day.background = TColoresIG::LtCyan;
        if (TDatos_VarnoGPS* document = OpenData()) document->GetDatosDiaCalendario(day);
        // The names are taken before objects with the same picture are dropped, so the hint still
        // counts those.
        day.hint = NamesOf(day);
        std::set<const TDibIG*> drawn;  // the same picture over itself shows nothing more
        // exchange empties the list while the loop runs over the old one. Objects without a
        // picture count as one picture, and the one that stays is enough for the dot.
        for (const TDatosDiaCalendario::TObj& object : std::exchange(day.objects, {}))
            if (drawn.insert(object.image).second) day.objects.Anyade(object);
        known->second = day;
    }
    day = known->second;
}

// ---- Painting and the mouse

void TFrame_Calendario::PaintBoxPaint(TvclObject*) {
    IDCPaintBox dc(PaintBox);
    calendar.Pinta(dc, false);
}

void TFrame_Calendario::PaintBoxMouseDown(TvclObject*, TMouseButton button, TShiftState, int x, int y) {
    calendar.MouseDown(x, y, button == MouseLeft);
    PaintBox->Invalidate();
}

void TFrame_Calendario::PaintBoxMouseUp(TvclObject*, TMouseButton button, TShiftState, int x, int y) {
    TDatosDiaCalendario day;
    const bool onDay = calendar.Localiza_Dia(x, y, day.day);  // a click may turn to another month
    bool changed = false;
    calendar.MouseUp(x, y, changed);
    PaintBox->Invalidate();
    TDatos_VarnoGPS* const document = OpenData();
    if (!changed || button != MouseLeft || !document || !onDay) return;
    // Asked of the document and not of days_, where objects sharing a picture are missing and
    // couldn't be selected.
    document->GetDatosDiaCalendario(day);
    if (!day.objects.Numero()) return;
    // Each click selects the next of them.
    int next = 0;
    // After the last comes the first: with three objects and the third selected, (2 + 1) % 3 is 0.
    // If none of them is selected, the first is taken.
    for (int i = 0; i < day.objects.Numero(); i++)
        if (day.objects[i].element == document->selected) next = (i + 1) % day.objects.Numero();
    SelectObject(day.objects[next].element);
}

void TFrame_Calendario::PaintBoxMouseMove(TvclObject*, TShiftState keys, int x, int y) {
    // Moves within the same cell end here, so the hint isn't built again for each pixel.
    if (!calendar.MouseMove(x, y, keys & TShiftState::Left)) return;
    PaintBox->Hint = calendar.GetStrHintOver();
    PaintBox->Invalidate();
}

void TFrame_Calendario::PaintBoxMouseLeave(TvclObject*) {
    if (calendar.MouseLeave()) PaintBox->Invalidate();
}

// ---- Dropping

void TFrame_Calendario::iDragOver(TDragDropDataZKV& drag) {
    const TPointIG point = PaintBox->ScreenToClientV({drag.X, drag.Y});
    TTempsUTC day;
    bool repaint = false;
    TElementoGPS* waypoint = DraggedWaypoint(drag);
    // The calendar is asked first, so the hovered day follows the mouse even when the drop is
    // refused. kOnlyAsk goes along because the date must not change before the drop.
    drag.accept = calendar.DragOver(point.x, point.y, day, repaint) && waypoint &&
                  waypoint->SetElemTime(day, kSetDate | kOnlyAsk);
    if (repaint) PaintBox->Invalidate();
}

void TFrame_Calendario::DropFiles(TDragDropDataZKV& drag) {
    const TPointIG point = PaintBox->ScreenToClientV({drag.X, drag.Y});
    TTempsUTC day;
    TElementoGPS* waypoint = DraggedWaypoint(drag);
    if (!waypoint || !calendar.Localiza_Dia(point.x, point.y, day)) return;
    // Comes before SetElemTime, while the waypoint still has its old date.
    RememberElement(*waypoint);
    // The calendar turns to the day only if the waypoint took the date.
    if (waypoint->SetElemTime(day, kSetDate)) SetFecha(day);
    Modificado_Objetos(waypoint);
}
