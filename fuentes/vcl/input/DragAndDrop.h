#pragma once
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"
#include "vcl/Events.h"

// What is dragged over a control or dropped on it, from this program or another. A control that has an
// OnDragOver or OnDragDrop handler takes part. The main window's functions in `Application` get this record
// and decide; TControl::BeginDrag starts a drag.
class TDragDropDataZKV {
public:
    virtual ~TDragDropDataZKV() = default;

    enum { Over = -1, Files = 1, FilesOfWindow = 2, Text = 4, NameOfWindow = 8 };
    int kind = Over;   // Over: nothing is dropped yet, the data isn't known
    int X = 0, Y = 0;  // on the screen
    DString text;
    VectorS<TStringNomFitx> files{10, 10};
    bool accept = false;           // set by who takes it
    TvclObject* source = nullptr;  // the control that is dragged from; null: another program
};
