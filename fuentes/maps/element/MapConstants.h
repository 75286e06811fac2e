#pragma once
#include "commands/Commands.h"
#include "elements/ElementParams.h"
#include "elements/fields/FieldCatalogue.h"

// Numbers that only the maps, their set and their tiles use.

// Where a context menu is asked for, beside EFlagsContextMenuElemGPS.
inline constexpr unsigned kMenuOfMapList = 0x040, kMenuOfSearchResult = 0x200;
inline constexpr TComandasVarnoGPS kCommandOpenListedMap = 343;

// Cells of the data tree's strip of icons.
enum MapIcon : int {
    ICON_Elevation = 1,
    ICON_Map = 2,
    ICON_RemoteMap = 13,
    ICON_VectorMap = 24,
    ICON_Maps = 25
};

// The bits of TElementoGPS::PuedeCopiarCortarPegarBorrar.
inline constexpr int kMayPaste = 4, kMayCopyCutPasteDelete = 15;

// The bits of a selection mask, and the pens that show them.
inline constexpr int kSelectedBit = 1, kSecondSelectionBit = 2, kMarkedBit = 4;
struct FramePen {
    unsigned colour;
    int width, style;
};
inline constexpr FramePen kSelectedFrame{0xFF00F0, 8, 1241}, kSecondFrame{0xFF0000, 2, 0};
