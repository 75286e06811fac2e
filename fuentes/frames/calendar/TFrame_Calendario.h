#pragma once
#include <map>
#include "frames/calendar/TCalendario.h"
#include "vcl/forms/Forms.h"

class TElementoGPS;
class TPaintBox;

// The calendar in a window, with the days of the open tracks and waypoints. A waypoint that is dropped on a
// day gets that date.
class TFrame_Calendario : public TFrame {
public:
    explicit TFrame_Calendario(TControl* parent);
    void DeclareControls() override;

    void SetFecha(const TTemps& date);
    void Set_Seleccionado(TElementoGPS& element);  // goes to its day, if it has one
    void DataChanged();
    void iDragOver(TDragDropDataZKV& drag);
    void DropFiles(TDragDropDataZKV& drag);

    TCalendario calendar;
    TPaintBox* PaintBox = nullptr;

private:
    void PaintBoxPaint(TvclObject*);
    void PaintBoxMouseDown(TvclObject*, TMouseButton button, TShiftState, int x, int y);
    void PaintBoxMouseUp(TvclObject*, TMouseButton, TShiftState, int x, int y);
    void PaintBoxMouseMove(TvclObject*, TShiftState keys, int x, int y);
    void PaintBoxMouseLeave(TvclObject*);
    void PaintBoxDragOver(TvclObject*, TvclObject*, int, int, TDragState, bool& accept) { accept = true; }
    void EvGetDatosDia(TDatosDiaCalendario& day);

    // by their start: the data aren't searched for each painting
    std::map<double, TDatosDiaCalendario> days_;
};
