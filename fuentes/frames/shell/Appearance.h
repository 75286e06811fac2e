#pragma once

class wxWindow;

// Makes the toolkit and the skin agree with the desktop's theme and the setting for the night. Call it before
// the first window is painted.
void ApplyAppearance();

// From now on the window and all others follow each change of either.
void FollowAppearance(wxWindow& main);
