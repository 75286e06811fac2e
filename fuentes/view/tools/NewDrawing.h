#pragma once
#include "elements/lifetime/RefElemento.h"

class TVisor_VarnoGPS;

// A track, route, line or area that was begun, to be drawn on the map. When its editor ends before the second
// point, nothing of it stays.
class NewDrawing {
public:
    explicit NewDrawing(TVisor_VarnoGPS& view) : view_(view) {}

    void Begin(TElementoGPS& made);  // whose making is the last step of undo
    void End();                      // what was no more than begun goes, with its steps of undo
    void Keep() { element_ = {}; }   // it stays as it is, to be gone on with later

private:
    bool IsOnlyBegun() const;

    TVisor_VarnoGPS& view_;
    RefElemento element_;
    int undoSteps_ = 0;
};
