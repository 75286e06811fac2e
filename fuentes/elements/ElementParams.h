#pragma once
#include <unordered_set>

#include "base/DString.h"
#include "base/Vectors.h"
#include "elements/TTipoObjetoGPS.h"
#include "geo/plane/TPointIG.h"

// What travels with a request to an element (TElementoGPS).
//
// Sub-objects (the points of a line, the waypoints of a route) are named by an index; -1 is none, or the
// whole element.

class TElementoGPS;
class TMonitorProc;
class IDCcoord;
struct TPuntoCoord;

struct TParamsInsertaHijo {
    int pos = -1;   // -1: at the end
    int copia = 0;  // a copy is to be inserted; who can't copy refuses, and the caller makes the copy
    TElementoGPS* copied = nullptr;  // the copy that was inserted
};

struct TObtenHijosParams {
    bool carpetas = true;            // sub-folders as entries, not the files in them
    bool withoutSymbols = false;     // leaves out attachments that are only the element's picture
    bool withoutMovingMap = false;   // leaves out the tracks that the moving map records
    bool puntos = false;             // the points of a track, not its sections
    bool recursive = false;          // followed by their own children
    TTipoObjetoGPS tipo = OBJ_None;  // only elements of this kind
    TMonitorProc* monitor = nullptr;
};

struct THintElementoParams {
    DString texto;                       // the answer
    long long indice = -1;               // the sub-object under the mouse
    const TPuntoCoord* punto = nullptr;  // the place under the mouse, when known
    long long selIndex = -1;             // the selected sub-object of this element
    IDCcoord* idc = nullptr;
    TPointIG screen;  // an element may move the hint to a place of its own
};

struct TeModifiqueParam {
    int flags = 0;  // 4: the caller recalculates the track himself
};

// How `Desplaza_a` moves; bits.
enum EMoveFlags : int {
    DESPL_Normal = 0,
    DESPL_Try = 2,              // only answers whether it could
    DESPL_WithoutPosition = 4,  // only what has no position yet
};

// Where on the screen the followed element likes to be.
enum EPreferedPosView : int { POSV_Last = 0, POSV_Bottom = 1, POSV_Centre = 2 };

// Where a context menu is asked for; bits.
enum EFlagsContextMenuElemGPS : unsigned {
    CME_None = 0,
    CME_Map = 0x001,
    CME_Tree = 0x002,  // the data tree
    CME_3D = 0x004,
    CME_OnlyElement = 0x080,             // without the view's own entries
    CME_OnlyElementWithoutCopy = 0x100,  // ... and without copy, cut and paste
    CME_OnlyElement2 = 0x400,
    CME_List = 0x800,  // a list or graph
};
constexpr EFlagsContextMenuElemGPS operator|(EFlagsContextMenuElemGPS a, EFlagsContextMenuElemGPS b) {
    return EFlagsContextMenuElemGPS(unsigned(a) | unsigned(b));
}

// What is selected, for one painting of the view: the lists don't change meanwhile.
struct TTElementoGPS_Sels {
    TElementoGPS* sel = nullptr;
    TElementoGPS* sel2 = nullptr;
    VectorP<TElementoGPS>* multi = nullptr;
    VectorP<TElementoGPS>* marcados = nullptr;
    unsigned flags_pintar = 0;  // bit 0: the painted element is `sel`, bit 1: it is `sel2`
    long long indice_sub = -1;  // the selected point of `sel`

    // 1: selected, 2: second selection, 4: marked. `index` is a point of the element, or -1.
    int GetSelMask(const TElementoGPS* e, int index) const;

private:
    // What a list holds, as each painted element is looked up.
    struct Indice {
        const VectorP<TElementoGPS>* de = nullptr;
        int numero = 0;
        std::unordered_set<const TElementoGPS*> elems;
        bool Contiene(const VectorP<TElementoGPS>* list, const TElementoGPS* e);
    };
    mutable Indice multiIndex_, markedIndex_;
};
