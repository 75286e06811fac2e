#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "commands/Commands.h"
#include "drawing/bitmaps/TDibIG.h"

class IDC;
class TFrame;
class TToolBarsVarno;

// Painted toolbars without their window: bars of buttons, how they look and what the mouse hits.
//
// Bars lie one below the other, or side by side when `vertical`. Places are the toolkit's units; a button has
// one after `Arrange` or `Pinta`. TFrame_ToolBarVarno fills the bars and runs the commands.

class TToolButtonZKV {
public:
    enum Kind { Button, Separator, Frame };

    TToolButtonZKV(Kind kind, const TItemComanda& command) : kind(kind), command(command) {}
    ~TToolButtonZKV();

    void LoadIcon();                              // the command's, to suit the theme
    void GetSize(int& width, int& height) const;  // of the icon or the frame
    const TDibIG& Picture();                      // as it is to be painted now

    const Kind kind;
    const TItemComanda command;
    DString caption, hint;
    TFrame* frame = nullptr;  // destroyed with the button
    TRectIG rect;
    bool checked = false, visible = true, enabled = true, hasSubmenu = false;
    bool fits = true;                   // the bar has room for it
    const TDibIG* otherIcon = nullptr;  // shown instead of its own while it is enabled

private:
    void CreaDibDisable();

    TDibIG icon_, disabledIcon_;
};

class TToolBarZKV {
public:
    explicit TToolBarZKV(const TToolBarsVarno& owner) : owner_(owner) {}

    void Clear() { buttons.clear(); }
    TToolButtonZKV& AddControl(const DString& name, const TItemComanda& command, bool hasSubmenu);
    TToolButtonZKV& AddFrame(TFrame* frame, const TItemComanda& command);
    void AddSeparator();
    void ShortenCaptions();  // to what a vertical bar has room for

    // Its band begins so far from the edge. What a `length` other than 0 has no room for is left out.
    void Arrange(IDC& dc, int offset, int length);
    void Pinta(IDC& dc, int hovered, int pressed);
    int BuscaToolXY(const TPointIG& point) const;  // -1: none, or a disabled one

    std::vector<std::unique_ptr<TToolButtonZKV>> buttons;
    int height = 24;
    bool showCaptions = false, visible = true;
    int kind = TC_Buttons;  // of the set that it was built from; -1: one that can't be edited
    DString caption;
    TRectIG more;  // a place to ask for what has no room; empty: all has

private:
    TRectIG Band(int from, int to) const;
    int IconRoom(const TToolButtonZKV& button) const;
    void Pinta_Tool(IDC& dc, TToolButtonZKV& button, bool hovered, bool pressed);

    const TToolBarsVarno& owner_;
    int offset_ = 0;
    TRectIG captionRect_;
};

class TToolBarsVarno {
public:
    struct Place {
        int bar = -1, button = -1;
        bool operator==(const Place&) const = default;
    };

    TToolBarZKV& Get(int bar);                           // made when missing
    TToolButtonZKV* ButtonAt(const Place& place) const;  // null: none
    int Height() const;                                  // of the visible bars together
    bool SetBarVisible(int bar, bool visible);           // true: it changed
    void SetColors(TColorIG background, TColorIG text);

    void Arrange(IDC& dc, int length);
    void Pinta(IDC& dc);
    // `keepBar`: the bar is told also where it has no button.
    Place BuscaToolBarXY(const TPointIG& point, bool keepBar = false) const;
    const TToolBarZKV* BarWithMoreAt(const TPointIG& point) const;  // null: none
    static bool OnArrow(const TToolButtonZKV& button, const TPointIG& point);

    TToolButtonZKV* MouseDown(const TPointIG& point);  // the button that is pressed now
    TToolButtonZKV* MouseUp(const TPointIG& point);    // ... when it is released over it
    bool MouseMove(const TPointIG& point);             // true: to be painted anew
    bool MouseLeave();
    const TToolButtonZKV* Hovered() const { return ButtonAt(hovered_); }  // null: none

    std::vector<std::unique_ptr<TToolBarZKV>> bars;
    bool vertical = false;
    TColorIG background, text, hoverFill, pressedFill, border;

private:
    Place pressed_, hovered_;
};
