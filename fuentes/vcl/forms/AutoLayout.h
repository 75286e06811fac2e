#pragma once
#include "vcl/TControl.h"

// Lays out the containers whose description has a Layout, by what their controls need with the present texts
// and letters. docs/forms.md has the rules. All sizes are pixels.
//
// The control layer calls these by itself when a form is shown or resized, and when a control gets another
// caption or is shown, hidden or added.

inline bool HasLayout(const TControl& control) { return control.DfmData.Layout != loPlaced; }

wxSize LeastSize(TControl& control);
int HeightWithoutScrolling(TControl& frame, int width);  // 0: it is no frame with a TScrollBox
void Arrange(TControl& container);                       // within its present size
void FitForm(TControl& form);           // gives a dialog the size that it needs, and arranges it
void RequestLayout(TControl& control);  // it needs other room now: all around it is arranged after this event
