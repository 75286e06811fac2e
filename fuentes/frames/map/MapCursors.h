#pragma once
#include "geo/plane/TPointIG.h"

// The mouse cursors of the map, by their numbers in the control layer's table.

enum MapCursor : int {
    crCursorPointing = -7,
    crCursorCross = -3,
    crCursorArrow = -2,
    crCursorNone = 0,
    crCursorMano = 5,
    crCursorManoCerrada,
    crCursorZoom,
    crCursorEditLinea,
    crCursorSeleccion,
    crCursorDragPlus,
    crCursorUp,
    crCursorDown,
    crCursorLeft,
    crCursorRight,
    crCursorPincelCirc,
    crCursorUpLeft,
    crCursorUpRight,
    crCursorDownLeft,
    crCursorDownRight,
};

void Carga_Cursores();  // from the skin's pictures, once at the start

// The arrow for a point at an edge of a map of that size; crCursorNone further inside, and outside.
MapCursor EdgeCursor(const TPointIG& point, int width, int height);
int GetComandaPorCursor(int cursor);  // that pans in an edge cursor's direction; -1 for the others
