#pragma once
#include <functional>

class wxWindow;

// From now on a scroll bar that is given less room than its theme needs keeps its least size and is cut off.
// The toolkit would count that a critical error, and small panels bring it about.
void AllowShortScrollbars();

// Its scroll bars stand beside what it holds, whenever that doesn't fit. The toolkit would show them only
// while the mouse moves there.
void KeepScrollbarsInSight(const wxWindow& scrolled);

// Scrolls a window while its hidden children pass for shown ones. The toolkit moves them along, and
// complains.
void ScrollWithHiddenChildren(const wxWindow& window, const std::function<void()>& scroll);
