#pragma once
#include <concepts>
#include <functional>

#include "base/DString.h"
#include "geo/plane/TRectIG.h"

// The events of controls, and what their handlers look like.
//
// A handler is a plain method of a form (or of any other TvclObject). The types of its parameters tell which
// of the signatures below it has; another list of parameters doesn't compile:
//
//     void TForm_Datum::BotOkClick(TvclObject* sender) { ... }
//     DeclareEventVCL(&TForm_Datum::BotOkClick, "TForm_Datum::BotOkClick");
//
// Everything here belongs to the main thread.

class TControl;
class TDragObject;
class TListColumn;
class TListItem;
class TStatusBar;
class TStatusPanel;
class TTreeNode;
class wxKeyEvent;
class wxMouseEvent;

// The kinds of events, named as form descriptions name them. Their numbers are fixed.
enum eTipoEventos {
    eNoEvent = 0,
    eOnClick = 1,
    eOnDblClick = 2,
    eOnChanging = 3,
    eOnChange = 4,
    eOnActivate = 5,
    eOnCreate = 6,
    eOnSelectionChange = 7,
    eOnEnter = 8,
    eOnExit = 9,
    eOnResize = 10,
    eOnClose = 11,
    eOnStartDrag = 12,
    eOnEndDrag = 13,
    eOnDragOver = 14,
    eOnDragDrop = 15,
    eOnContextPopup = 16,
    eOnPaint = 17,
    eOnMouseEnter = 18,
    eOnMouseLeave = 19,
    eOnTimer = 20,
    eOnCloseQuery = 21,
    eOnExpanding = 22,
    eOnMouseMove = 23,
    eOnMouseDown = 24,
    eOnMouseUp = 25,
    eOnMouseWheel = 26,
    eOnExpanded = 27,
    eOnCollapsed = 28,
    eOnEdited = 29,
    eOnEditing = 30,
    eOnKeyDown = 31,
    eOnKeyUp = 32,
    eOnKeyPress = 33,  // never raised
    eOnDrawItem = 34,
    eOnDrawCell = 35,
    eOnSetEditText = 36,
    eOnColumnMoved = 37,
    eOnTopLeftChanged = 38,
    eOnColumnClick = 39,
    eOnCompare = 40,
    eOnPostExecute = 41,  // never raised: deferred calls need no handler
    eOnDrawPanel = 42,    // of a status bar
    eOnEndMove = 43,      // never raised
    eOnMoved = 44,
    eOnCanResize = 45,
    NumEventKinds
};

enum class TDragState { Nothing = 0, Leaves = 1, Over = 2 };
enum TMouseButton { MouseLeft = 0, MouseMiddle = 1, MouseRight = 2 };
enum class TCloseAction { Nothing, Close };  // what a handler stores is not used
enum class TItemChange { Nothing };
using TOwnerDrawState = unsigned char;  // 1: selected
using TGridDrawState = unsigned char;

// The keys held down, and the button of a press (kept until its release).
struct TShiftState {
    enum : unsigned { Left = 1, Right = 2, Middle = 4, Ctrl = 0x100, Alt = 0x200, Shift = 0x400 };

    unsigned flags = 0;

    constexpr operator unsigned() const { return flags; }
    void LeeMouseEvent(const wxMouseEvent& e);
    void LeeKeyEvent(const wxKeyEvent& e);
    TMouseButton Get_TMouseButton() const;
};

// The root of controls, and of all that has handlers. A deferred call that still waits for such an object
// goes with it.
class TvclObject {
public:
    TvclObject() = default;
    TvclObject(const TvclObject&) = default;
    TvclObject& operator=(const TvclObject&) = default;
    virtual ~TvclObject();
};

// What an event brings. Each kind uses a few of the fields.
struct TwxvclEventParams {
    TvclObject* Source = nullptr;  // the other object of a drag, or the status panel to draw
    int X = -1, Y = -1;            // in the control, in pixels; of a grid: column and row
    bool Handled = false;          // set by the handler
    bool Accept = true;            // cleared by the handler to refuse
    TPointIG MousePos;
    TDragObject* DragObject = nullptr;
    TDragState State = TDragState::Nothing;
    TTreeNode* Node = nullptr;
    TShiftState Shift;
    DString Text;
    unsigned short Key = 0;  // a handler sets 0 to keep the key for itself
    int WheelRotation = 0;
    int Index = 0;
    TRectIG Rect;
    TOwnerDrawState DrawState = 0;
    TListColumn* Column = nullptr;
    TListItem *Item1 = nullptr, *Item2 = nullptr;
    int Compare = 0;
};

// The handler signatures: number, and how the fields become arguments. `Call` is missing where nothing
// raises such an event.
namespace vcl {

template <class... Parameters>
struct Signature;

template <>
struct Signature<TvclObject*> {
    static constexpr int number = 0;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams&) { h(sender); }
};
// deferred calls: the data
template <>
struct Signature<void*> {
    static constexpr int number = 0;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams&) { h(sender); }
};
template <>
struct Signature<TvclObject*, TCloseAction&> {
    static constexpr int number = 1;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams&) {
        TCloseAction unused{};
        h(sender, unused);
    }
};
template <>
struct Signature<TvclObject*, TDragObject*&> {
    static constexpr int number = 2;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) { h(sender, p.DragObject); }
};
template <>
struct Signature<TvclObject*, TvclObject*, int, int> {
    static constexpr int number = 3;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) { h(sender, p.Source, p.X, p.Y); }
};
template <>
struct Signature<TvclObject*, TListItem*, TItemChange> {
    static constexpr int number = 4;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams&) { h(sender, nullptr, TItemChange{}); }
};
template <>
struct Signature<TvclObject*, const TPointIG&, bool&> {
    static constexpr int number = 5;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) {
        p.Handled = false;
        h(sender, p.MousePos, p.Handled);
    }
};
template <>
struct Signature<TvclObject*, bool&> {
    static constexpr int number = 6;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) {
        p.Accept = true;
        h(sender, p.Accept);
    }
};
template <>
struct Signature<TvclObject*, TvclObject*, int, int, TDragState, bool&> {
    static constexpr int number = 7;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) {
        h(sender, p.Source, p.X, p.Y, p.State, p.Accept);
    }
};
template <>
struct Signature<TvclObject*, TTreeNode*, bool&> {
    static constexpr int number = 8;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) {
        p.Accept = true;
        h(sender, p.Node, p.Accept);
    }
};
template <>
struct Signature<TvclObject*, TShiftState, int, int> {
    static constexpr int number = 9;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) { h(sender, p.Shift, p.X, p.Y); }
};
template <>
struct Signature<TvclObject*, TTreeNode*> {
    static constexpr int number = 10;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) { h(sender, p.Node); }
};
template <>
struct Signature<TvclObject*, TMouseButton, TShiftState, int, int> {
    static constexpr int number = 11;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) {
        h(sender, p.Shift.Get_TMouseButton(), p.Shift, p.X, p.Y);
    }
};
template <>
struct Signature<TvclObject*, TTreeNode*, DString&> {
    static constexpr int number = 12;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) { h(sender, p.Node, p.Text); }
};
template <>
struct Signature<TvclObject*, unsigned short&, TShiftState> {
    static constexpr int number = 13;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) { h(sender, p.Key, p.Shift); }
};
template <>
struct Signature<TvclObject*, TShiftState, int, TPointIG&, bool&> {
    static constexpr int number = 14;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) {
        TPointIG point(p.X, p.Y);
        h(sender, p.Shift, p.WheelRotation, point, p.Handled);
    }
};
template <>
struct Signature<> {
    static constexpr int number = 15;
};
template <>
struct Signature<TControl*, int, const TRectIG&, TOwnerDrawState> {
    static constexpr int number = 16;
    static void Call(auto h, TvclObject*, TwxvclEventParams& p) { h(nullptr, p.Index, p.Rect, p.DrawState); }
};
template <>
struct Signature<TvclObject*, int, int, TRectIG&, TGridDrawState> {
    static constexpr int number = 17;
};
template <>
struct Signature<TvclObject*, int, int, DString> {
    static constexpr int number = 18;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) { h(sender, p.X, p.Y, p.Text); }
};
template <>
struct Signature<TvclObject*, int, int> {
    static constexpr int number = 19;
};
template <>
struct Signature<TvclObject*, TListColumn*> {
    static constexpr int number = 20;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) { h(sender, p.Column); }
};
template <>
struct Signature<TvclObject*, TListItem*, TListItem*, int, int&> {
    static constexpr int number = 21;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) {
        h(sender, p.Item1, p.Item2, 0, p.Compare);
    }
};
template <std::same_as<TStatusBar> Bar, std::same_as<TStatusPanel> Panel>  // needs StatusBar.h
struct Signature<Bar*, Panel*, const TRectIG&> {
    static constexpr int number = 22;
    static void Call(auto h, TvclObject* sender, TwxvclEventParams& p) {
        h(dynamic_cast<Bar*>(sender), dynamic_cast<Panel*>(p.Source), p.Rect);
    }
};
template <>
struct Signature<TvclObject*, int&, int&, bool&> {
    static constexpr int number = 23;
};

}  // namespace vcl

// A handler: a method, for whatever object of its class it is called on.
class UEventFuncts {
public:
    TvclObject* Object = nullptr;  // whose method it is when bound at run time; else the control's form

    UEventFuncts() = default;  // none
    template <class Class, class... Parameters>
    UEventFuncts(void (Class::*method)(Parameters...), TvclObject* object = nullptr)
        : Object(object), signature_(vcl::Signature<Parameters...>::number) {
        using Signature = vcl::Signature<Parameters...>;
        call_ = [method](TvclObject* target, [[maybe_unused]] TvclObject* sender,
                         [[maybe_unused]] TwxvclEventParams& p) {
            auto* object = dynamic_cast<Class*>(target);
            if (!object) return false;
            auto handler = [=](auto&&... a) { (object->*method)(std::forward<decltype(a)>(a)...); };
            if constexpr (requires { Signature::Call(handler, sender, p); }) {
                Signature::Call(handler, sender, p);
                return true;
            }
            return false;
        };
    }

    explicit operator bool() const { return static_cast<bool>(call_); }
    int Signature() const { return signature_; }  // -1: none
    bool NeedsParams() const { return signature_ > 1 && signature_ != 4; }
    // False when nothing was called: no such method, or an object of another class.
    bool operator()(TvclObject* target, TvclObject* sender, TwxvclEventParams& p) const {
        return call_ && call_(target, sender, p);
    }

private:
    int signature_ = -1;
    std::function<bool(TvclObject*, TvclObject*, TwxvclEventParams&)> call_;
};

// What a control does at one kind of event. Only the first record of a kind counts.
struct TwxvclEvent {
    eTipoEventos Kind = eNoEvent;
    DString Name;  // of the handler in the form description; "" for one bound at run time
    UEventFuncts Method;
    TvclObject* Target = nullptr;
};

// An event as a property of a control, for binding at run time: `timer->OnTimer.AddEvent_RunTime(...)`.
// It takes effect where the form description names no handler.
class TOnEventMng {
public:
    TOnEventMng(TControl* owner, eTipoEventos kind) : owner_(owner), kind_(kind) {}
    bool AddEvent_RunTime(const UEventFuncts& method);
    explicit operator bool() const;  // there is a handler, or a description names one

private:
    TControl* owner_;
    eTipoEventos kind_;
};
