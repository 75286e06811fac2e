#pragma once

class wxWindow;

// Lets the window's scroll bars be shorter than the theme's least slider, of which the toolkit would
// complain.
void AllowShortScrollbars(wxWindow& window);
