#pragma once
#include <wx/control.h>
#include <wx/weakref.h>
#include <wx/window.h>

#include <array>
#include <bitset>
#include <memory>
#include <optional>

#include "base/Vectors.h"
#include "geo/colours/TColorIG.h"
#include "vcl/Events.h"
#include "vcl/forms/FormDescription.h"

// What the program talks to when it talks to a window: the base of every control, form and frame.
//
// A control class derives from its toolkit class first and from TControl second (a TLabel is a wxStaticText
// and a TControl), or from TControl alone when it has no window. It is constructed without a window; `Creat`
// makes the window under a parent. A control with a parent is in its parent's list, and is deleted with it.
// Usual properties are members that one assigns and reads like values; that acts on the window at once, or as
// soon as it is made.
// All on the main thread, but for PostExecuteF.
//
// A class of its own looks so (and has its line in ControlClasses.cpp):
//
//     class TCheckBox : public wxCheckBox, public TControl {
//     public:
//         explicit TCheckBox(TControl* = nullptr) : TControl(this) {}
//         TvclObject* Creat(TControl* parent) override;          // wxCheckBox::Create(...); return this;
//         bool CreaEvento_WX(eTipoEventos kind) override {
//             if (kind == eOnClick) return BindEvent(kind, &TCheckBox::OnClicked, wxEVT_CHECKBOX);
//             return TControl::CreaEvento_WX(kind);
//         }
//     private:
//         void OnClicked(wxCommandEvent&) { DoEvent(eOnClick); }
//     };

class TCaptionMng;
class TPopupMenu;
class TwxVCLform;
class wxCursor;

// 1 and above: a slot of `Screen`. 0, -2 arrow; -3 cross; -4 west-east; -5, -11 north-south; -7 hand; -19
// busy.
using TCursor = int;

// The properties. They belong to one control and live in it.

class TCaptionMng {
public:
    explicit TCaptionMng(TControl& owner) : owner_(owner) {}
    TCaptionMng& operator=(const char* text);
    TCaptionMng& operator=(const TCaptionMng& o) { return *this = DString(o).c_str(); }
    operator DString() const;
    bool operator==(const char* text) const { return DString(*this) == text; }

private:
    TControl& owner_;
};

class TVisibleMng {
public:
    explicit TVisibleMng(TControl& owner) : owner_(owner) {}
    TVisibleMng& operator=(bool visible);
    TVisibleMng& operator=(const TVisibleMng& o) { return *this = static_cast<bool>(o); }
    operator bool() const;

private:
    TControl& owner_;
    bool visible_ = true;
};

class TEnableMng {
public:
    explicit TEnableMng(TControl& owner) : owner_(owner) {}
    TEnableMng& operator=(bool enabled);
    TEnableMng& operator=(const TEnableMng& o) { return *this = static_cast<bool>(o); }
    operator bool() const;

private:
    TControl& owner_;
    bool enabled_ = true;
};

class TColorMng {  // the background
public:
    explicit TColorMng(TControl& owner) : owner_(owner) {}
    TColorMng& operator=(const TColorIG& colour);
    TColorMng& operator=(const TColorMng& o) { return *this = static_cast<TColorIG>(o); }
    operator TColorIG() const;

private:
    TControl& owner_;
};

class TAlignMng {  // 0 none, 1 top, 2 bottom, 3 left, 4 right, 5 client; counts at the next layout
public:
    explicit TAlignMng(TControl& owner) : owner_(owner) {}
    TAlignMng& operator=(int align);
    TAlignMng& operator=(const TAlignMng& o) { return *this = static_cast<int>(o); }
    operator int() const;

private:
    TControl& owner_;
};

class TControl : public TvclObject {
public:
    class THintMng {
    public:
        explicit THintMng(TControl& owner) : owner_(owner) {}
        THintMng& operator=(const char* text);
        THintMng& operator=(const THintMng&) = delete;
        void Apply() {
            if (text_.strlen()) *this = text_.c_str();
        }

    private:
        TControl& owner_;
        DString text_;
    };

    class TCursorMng {
    public:
        explicit TCursorMng(TControl& owner) : owner_(owner) {}
        TCursorMng& operator=(TCursor cursor);
        TCursorMng& operator=(const TCursorMng& o) { return *this = o.cursor_; }

    private:
        TControl& owner_;
        TCursor cursor_ = -2;
    };

    class TParentMng {  // a control that has no window yet gets it now
    public:
        explicit TParentMng(TControl& owner) : owner_(owner) {}
        TParentMng& operator=(TControl* parent);
        TParentMng& operator=(const TParentMng& o) { return *this = static_cast<TControl*>(o); }
        operator TControl*() const;
        TControl* operator->() const { return *this; }

    private:
        TControl& owner_;
    };

    class TwxvclRectV {  // x, y, width or height in pixels; assigning lays the parent out again
    public:
        TwxvclRectV(TControl& owner, int which) : owner_(owner), which_(which) {}
        TwxvclRectV& operator=(int value);
        TwxvclRectV& operator=(const TwxvclRectV& o) { return *this = static_cast<int>(o); }
        TwxvclRectV& operator+=(int value) { return *this = *this + value; }
        operator int() const;
        void Apply(int& value) const { value = before_.value_or(value); }

    private:
        TControl& owner_;
        int which_;
        std::optional<int> before_;  // assigned before there was a window
    };

    // The window usually is the object itself, which the toolkit creates later; null without one.
    explicit TControl(wxWindow* window);
    TControl(const TControl&) = delete;
    TControl& operator=(const TControl&) = delete;
    ~TControl() override;

    TDataDFM DfmData;
    TCaptionMng Caption{*this};
    TVisibleMng Visible{*this};
    TEnableMng Enabled{*this};
    THintMng Hint{*this};
    TParentMng Parent{*this};
    TwxvclRectV Top{*this, 1}, Left{*this, 0}, Height{*this, 3}, Width{*this, 2};
    TAlignMng Align{*this};
    TColorMng Color{*this};
    TOnEventMng OnResize{this, eOnResize};
    TCursorMng Cursor{*this};
    TPopupMenu* PopupMenu = nullptr;  // else the one that the description names

    wxWindow* Window() const { return window_.get(); }  // null once the toolkit has destroyed it
    TwxVCLform* FormVCL = nullptr;  // the form or frame that the control belongs to; a form's own is itself
    TwxVCLform* GetForm() const;    // ... and the dialog around that, or null

    // Makes the toolkit's window under the parent, from DfmData. Answers what form code knows the control
    // as.
    virtual TvclObject* Creat(TControl* parent);
    void PostCreate();   // applies the description's font and cursor to the new window
    static int GetID();  // the next window identifier
    virtual void SetCaption(const char* text);
    virtual void iSetVisible(bool visible);

    // The child controls, in the order in which they were added. Change the list only by the functions below.
    VectorP<TControl>& ChildControls() { return children_; }
    void items_Anyade(TControl& child);  // once at most
    bool items_Saca(TControl& child);    // doesn't delete it; false when it wasn't there
    void Vacia_items_Del();
    void Adopt(TControl& child);  // becomes its parent, without a window's move or a layout
    bool ContainsControl(const TControl*) const { return false; }

    // Layout: places the children by alignment and anchors.
    void RelayoutVCL();  // in the client area without the inner margins
    virtual void RelayoutVCL(const wxRect& area);
    virtual void AplyPadding(wxRect&) const {}  // takes the inner margins off a client area
    static int func_ordear_controles(const TControl& a, const TControl& b, void* = nullptr);

    // Points of the client area, also those of mouse events, are so many to one unit of the toolkit.
    virtual int PointsPerUnit() const { return 1; }
    TPointIG ClientToScreenV(const TPointIG& p) const;
    TPointIG ScreenToClientV(const TPointIG& p) const;

    // Events. True when a handler ran (never for eOnDrawItem). The control may be gone afterwards.
    bool DoEvent(eTipoEventos kind, TvclObject* sender = nullptr, TwxvclEventParams* params = nullptr);
    // Makes the toolkit's events that raise this kind reach the control; false for a kind that it can't
    // raise.
    virtual bool CreaEvento_WX(eTipoEventos kind);
    virtual bool AddEvent_RunTime(TvclObject* target, const UEventFuncts& method, eTipoEventos kind);
    wxWindow* cevh();  // the window, with the control's own event handler connected to it

    // Whether the window's own handling goes on after the control's. A control that is drawn by the program
    // alone answers false; lists, trees and grids answer true for the wheel too.
    virtual bool PassesToToolkit(eTipoEventos kind) const {
        return kind != eOnMouseWheel && kind != eOnKeyUp;
    }

    // From the toolkit's events to the control's.
    virtual void DoOnMouseDown(wxMouseEvent& e);
    virtual void DoOnMouseMove(wxMouseEvent& e);
    virtual void DoOnMouseUp(wxMouseEvent& e);  // raises the click too
    virtual void DoOnResize(wxSizeEvent& e);
    virtual void DoOnMove(wxMoveEvent& e);
    virtual void DoOnExit(wxFocusEvent& e);
    void DoOnMouseWheel(wxMouseEvent& e);
    void DoOnKeyDown(wxKeyEvent& e);
    void DoOnKeyUp(wxKeyEvent& e);
    void DoOnContextMenu(wxContextMenuEvent& e);

    // Calls a method later on the main thread, when the present event is over, or after so many milliseconds.
    // The method has one parameter, `void*` or `TvclObject*`: the data. Any thread may call this. Calls
    // without delay run in their order. A call whose control or target is deleted before is dropped, its data
    // too.
    void PostExecuteF(const UEventFuncts& method, void* data = nullptr, int delay = 0,
                      TvclObject* target = nullptr);  // null: this control
    // Drops the delayed calls that wait for this control, whatever their method and data.
    void CancelPostExecuteF(const UEventFuncts& = {}, void* = nullptr);

    // Drag and drop: starts dragging a text and returns when that has ended (the first two are ignored).
    void BeginDrag(bool immediate, int threshold = -1, const char* text = nullptr);
    virtual int OnDragOverW(int x, int y, int result);  // answers the toolkit's drag result
    virtual void OnDragLeaveW();
    virtual int OnDragDropW(int x, int y);

    static void ErrorWXVCL(const char* text);  // a mistake in the program's own forms
    static void WarningWXVCL(const char* text);

protected:
    // Leads events of the control's own window to a method of its class, once for each kind. Always true.
    template <class Class, class Event, class... Types>
    bool BindEvent(eTipoEventos kind, void (Class::*method)(Event&), const Types&... types) {
        if (!IsBound(kind)) {
            auto& control = static_cast<Class&>(*this);
            (control.Bind(types, method, &control), ...);
        }
        return true;
    }
    bool IsBound(eTipoEventos kind);  // whether the kind was bound already; it counts as bound from now on

private:
    friend class TFormM;
    class TVCLEvtH;
    bool CreateDropTarget();
    void ApplyEarlier(bool visible, bool enabled);

    wxWeakRef<wxWindow> window_;
    bool own_window_;  // the object itself is the window
    VectorP<TControl> children_{2, 5, false};
    TControl* parent_ = nullptr;
    std::unique_ptr<TVCLEvtH> handler_;
    std::bitset<NumEventKinds> bound_;
    bool drop_target_ = false;
    TShiftState last_shift_;
    TPointIG press_;
    bool menu_asked_ = false;  // since the last press
};

// A control that lays out its children whenever its size changes.
class TwxVCLsize : public TControl {
public:
    using TControl::TControl;
};

// A control without a window, for objects that only post calls and have events.
class TBasePostExecute : public TControl {
public:
    TBasePostExecute() : TControl(nullptr) {}
};

// A plain window inside a toolkit container that is no control, such as a tool bar: frames are put into it.
class TwxControl : public wxControl, public TControl {
public:
    explicit TwxControl(wxWindow* container);
    TvclObject* Creat(TControl* parent) override { return parent; }
};

// The program's cursors, for `TControl::Cursor`. A slot may be empty: the arrow then.
class TScreen {
public:
    static constexpr int kNumCursors = 50;
    TScreen();
    ~TScreen();
    std::unique_ptr<wxCursor>& operator[](int slot) { return cursors_.at(static_cast<size_t>(slot)); }

private:
    std::array<std::unique_ptr<wxCursor>, kNumCursors> cursors_;
};
extern TScreen* Screen;

// The control that gets all mouse events until the capture ends.
void SetCaptureControl(TControl* control);  // null ends it; a control without a window changes nothing
TControl* GetCaptureControl();

// In the event that is being handled. The toolkit's own function asks the display.
bool CtrlHeld();
