#pragma once
#include <memory>

#include "drawing/bitmaps/TDibIG.h"

class IDC;

// The buttons in the corner of the 3D view that zoom, pan, turn and tilt it.
//
// The controller paints it, gives it the mouse, and repeats the pressed command on its timer, with
// Get_milisegs_rep as the amount. Its look and its areas come from "symbols/skins/ViewControl3D.png"; without
// that picture there is no control. Points are the view's pixels.
class TViewControl3D {
public:
    static constexpr int kNoCommand = -1;

    void Pinta(IDC& dc);
    bool GetCommandAt(const TPointIG& point, int& command, TColorIG& key) const;

    bool MouseDown(const TPointIG& point);  // true: a command is pressed now
    bool MouseMove(const TPointIG& point);  // these two: the view must be painted again
    bool MouseUp(const TPointIG& point);
    int Pressed() const { return pressed_; }
    int Get_milisegs_rep();  // since the press, or since the last call

    TPointIG position{20, 20};  // before the scale of a dense screen

private:
    struct Pictures;
    struct Overlay {
        int command = kNoCommand;  // of which only the area shows
        TDibIG dib;
    };
    void Paint(IDC& dc, Overlay& overlay, const TDibIG& look, int command);
    void PonAlphasPorColor(TDibIG& image, const TColorIG& key) const;

    std::shared_ptr<const Pictures> pictures_;
    bool loaded_ = false;
    TRectIG drawn_;
    float scale_ = 1;  // of the screen
    Overlay pressedOverlay_, highlightOverlay_;
    int highlighted_ = kNoCommand, pressed_ = kNoCommand;
    unsigned lastRepetition_ = 0;
};
