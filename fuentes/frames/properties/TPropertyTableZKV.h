#pragma once
#include <functional>

#include "base/Vectors.h"
#include "drawing/TFontIG.h"
#include "elements/lifetime/RefElemento.h"
#include "geo/plane/TRectIG.h"

// A table of properties that paints itself: one row a field, with its name on the left and its value on the
// right of a splitter, in groups that fold.
//
// It knows neither windows nor documents. The owner adds the rows depth first, calls Done, paints the table
// into a paint box, hands over what mouse and keys do there, and acts on the answers. Places are pixels of
// the paint box; those of rows are right from one painting to the next change.

class IDC;
struct TColorIG;
enum TEnumCampo : int;

enum EZonasPropertyItem {
    ZPI_Outside = 0,
    ZPI_Name = 1,  // or the row outside of the other zones
    ZPI_Value = 2,
    ZPI_Arrow = 3,  // of a group
    ZPI_Delete = 4,
    ZPI_Check = 5,
    ZPI_Edit = 6,  // also the face of a button row
};

// What a release of the mouse asks for.
enum EPropertyAction {
    AP_None = 0,
    AP_Check = 1,
    AP_Edit = 2,
    AP_Delete = 3,
    AP_Link = 4,
    AP_Choose = 5,  // from a list, if the row has one
    AP_Fold = 6,    // the group opens or closes
};

class TPropertyItemZKV {
public:
    // Paints a value that is no text.
    using RowPainter = std::function<void(TEnumCampo field, TElementoGPS* e, IDC& dc, const TRectIG& r,
                                          const TColorIG& background, const TColorIG& ink)>;

    DString nombre, valor;
    DString fullText;   // behind a shortened one, as hint of the value
    DString shownText;  // shown instead of `valor`
    DString hint;       // of the name
    TEnumCampo campo{};
    int rowHeight = -1, lineHeight = -1;  // -1: as usual
    int nivel = 0;
    bool editable = false, expandido = false;
    bool deletable = false;  // its value can be cleared
    bool button = false, title = false, enlace = false;
    bool name_cut = false;  // when it was last painted
    bool hasValue = false;  // there is a value to show
    RefElemento elemento;
    RowPainter paint;
    int check = 0;   // 1 ticked, 2 not, 0 no check box
    int hidden = 0;  // 1: the value is hidden until it is clicked, 2: it was

    DString GetValue() const;  // what is shown as the value
    EZonasPropertyItem PuntoInterior(const TPointIG& p) const;

    TRectIG rowRect, valueRect, arrowRect, deleteRect, r_check{0, 0, 0, -10000}, editRect;
    TPropertyItemZKV *siguiente = nullptr, *hijo = nullptr, *padre = nullptr;  // set by Done
};

class TPropertyTableZKV {
public:
    TPropertyTableZKV();

    TPropertyItemZKV& AddItem(int level);
    void Done();  // after the last row
    void Clear();
    VectorP<TPropertyItemZKV>& Items() { return items_; }

    void Paint(IDC& dc);
    void Resize(const TRectIG& r);  // the splitter goes to the middle

    // These answer whether the table is to be painted again. expande: 1 a group was opened, -1 closed.
    bool MouseDown(const TPointIG& p, TEnumCampo& field, int& expand);
    bool MouseMove(const TPointIG& p, bool pressed, int& cursor);  // cursor: 1 moves the splitter, 2 a link
    bool MouseUp(const TPointIG& p, TEnumCampo& field, int& action);
    bool MouseLeave();
    bool MouseWheel(int turn);
    bool KeyArrow(int step);  // selects another row, and scrolls to it
    bool SelectFirst();       // of the rows in view, when none is selected; a click focuses, too
    // Opens the selected group (1), closes it (-1), or turns it over (0). False: it is none, or is so
    // already.
    bool Fold(int expand);

    bool SetSelected(TEnumCampo field);  // opens the groups around it; false: no such row
    TEnumCampo GetSelected() const;      // -1: none
    bool GetSelectedEx(TEnumCampo& field, TRectIG& value, RefElemento& e) const;  // where its value stands
    const TPropertyItemZKV* Selected() const { return sel_; }
    DString GetSelValue() const;
    bool IsSelectEditable() const;  // in place

    void DoShowHint(DString& text) const;  // of what is under the mouse
    bool Item_Visible(const TPropertyItemZKV& item) const;
    TColorIG Color_Background() const;

    bool focused = false;  // the keys go to the selected row
    int scroll = 0;        // pixels above the first one seen
    int content = 0;       // height of all rows, known after painting

private:
    struct Row;  // the row that is being painted
    void PlaceParts(IDC& dc, TPropertyItemZKV& item, int y, Row& f) const;
    void WrapName(IDC& dc, TPropertyItemZKV& item, Row& f) const;
    void PaintRow(IDC& dc, TPropertyItemZKV& item, int& y);
    void PaintName(IDC& dc, TPropertyItemZKV& item, Row& f);
    void PaintValue(IDC& dc, TPropertyItemZKV& item, const Row& f);
    void PaintButtons(IDC& dc, TPropertyItemZKV& item, Row& f);
    void PaintFrame(IDC& dc, const TPropertyItemZKV& item, const TRectIG& row, int& y);
    bool IsPressed(const TPropertyItemZKV& item, EZonasPropertyItem zone) const;
    TPropertyItemZKV* FindXY(const TPointIG& p, EZonasPropertyItem& zone);
    bool IsOnSplitter(const TPointIG& p) const { return std::abs(p.x - divisor_) <= 3; }

    VectorP<TPropertyItemZKV> items_{100, 100};
    VectorP<TPropertyItemZKV> before_{100, 100};  // before Clear: they know where rows stand
    int divisor_ = 100;
    bool movingSplitter_ = false;
    bool splitterChosen_ = false;  // the user has put it there
    int maxLevel_ = 0;             // 0: no groups
    bool frame_ = false;           // a frame around rows has begun
    int frameY_ = 0;
    int paintedScroll_ = 0;  // the rows' places are those of this one
    TRectIG client_;
    TPropertyItemZKV *sel_ = nullptr, *above_ = nullptr;
    EZonasPropertyItem zoneAbove_ = ZPI_Outside;
    EZonasPropertyItem pressed_ = ZPI_Outside;  // what the button went down on, in the selected row
    TFontIG nameFont_, groupFont_, valueFont_, linkFont_;
};
