#pragma once

// From now on a scroll bar that is given less room than its theme needs keeps its least size and is cut off.
// The toolkit would count that a critical error, and small panels bring it about.
void AllowShortScrollbars();
