#pragma once

class wxAuiDockArt;
class wxWindow;

// Makes the toolkit and the skin agree with the desktop's theme and the setting for the night. Call it before
// the first window is painted.
void ApplyAppearance();

// From now on the window and all others follow each change of either.
void FollowAppearance(wxWindow& main);

// Gives the captions, borders and sashes of the panels the colours of the current theme.
void ColourDocks(wxAuiDockArt& art);
