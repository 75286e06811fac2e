#pragma once

class wxWindow;

// Before a window with a menu bar is first shown: else the toolkit lays it out in one pixel, and complains.
void RealizeAtFullSize(wxWindow& window);

// Ends every modal form, message box, file dialog and open menu, as if the user had cancelled it.
void CancelModalDialogs();
