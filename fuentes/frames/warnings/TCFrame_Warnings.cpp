/*
 * Opens the warnings panel when the first warning comes and hands the texts on to the list inside
 * it.
 */
#include "frames/warnings/TCFrame_Warnings.h"

#include "files/translations/TIdiomaDef.h"
#include "frames/warnings/TFrame_Warnings.h"

void TCFrame_Warnings::Report(TGestorFormsPpal& frames, int number, const DString& text) {
    auto* panel = frames.Find<TCFrame_Warnings>();
    // A new panel is made only if none is open; when it can't be placed, the warning is dropped.
    if (!panel && !frames.Set_Frame_Inferior_new(panel = new TCFrame_Warnings)) return;
    panel->NewWarining(number, text);
}

void TCFrame_Warnings::NewWarining(int number, const DString& text) { frame_->NewWarining(number, text); }
// Has to run before NewWarining, which uses frame_ untested.
void TCFrame_Warnings::Construct() { frame_ = new TFrame_Warnings(this); }
void TCFrame_Warnings::GetTitle(DString& title) { title = PtrIdiomaDef->Windows[20900]; }  // "Warnings..."
TFrame* TCFrame_Warnings::GetFrame() { return frame_; }
void TCFrame_Warnings::TranslateTexts() { frame_->TranslateCaptions(); }
