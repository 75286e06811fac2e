#pragma once

class wxDialog;
class wxPoint;
class wxRect;
class wxWindow;

// Before a window with a menu bar is first shown: else the toolkit lays it out in one pixel, and complains.
void RealizeAtFullSize(wxWindow& window);

// A dialog gets the keys as soon as it is asked for, but its fields can't take them before they are painted:
// the toolkit would swallow them and complain.
void IgnoreKeysOfUnseenFields();

// Who is typing when a question comes up would answer it unseen: it takes no letter, blank or Return until he
// pauses.
void KeepTypingFromAnswering();

// Before a control is switched off: if its window would give it the keys, now or once it is in front again,
// another one gets them.
void PassKeysOn(wxWindow& control);

// Ends every modal form, message box, file dialog and open menu, as if the user had cancelled it, and so all
// that would open from now on. Forms for which `stays` answers true end by themselves.
void CancelModalDialogs(bool (*stays)(const wxDialog&));
void CancelComingDialogs(bool (*stays)(const wxDialog&));  // only those from now on
bool WithinOtherEvent();  // the handler of another event waits below, as for a modal form
bool WithinMousePress();  // the event that is being handled is one

// Before a form is shown: it lies above `opener`, which gets the keys when it closes.
void BelongTo(wxWindow& form, wxWindow& opener);

// For a window that floats over another and must not disturb it: it never takes the focus, and the mouse
// reaches what lies below unless `takesMouse`.
void MakeUnobtrusive(wxWindow& window, bool takesMouse);
// Keeps a child window in sight above a neighbour that is painted with OpenGL.
void RaiseAboveOpenGL(wxWindow& window);
// Lets a field be as low as its text, whatever the theme wants.
void MakeCompact(wxWindow& field);
// Gives an open dialog of the toolkit the desktop's own words for its English title.
void TranslateTitle(const char* title);
// The corner for a window that was there last: on that screen, or else on that of `near`.
wxPoint PulledIntoScreens(const wxRect& place, const wxWindow& near);
