/*
 * Replaces Xlib's two handlers for a broken connection: one calls `lost`, the other does nothing
 * where Xlib would end the process. Other displays than X11 are left alone.
 */
#include "vcl/toolkit/LostDisplay.h"

#include <gdk/gdkx.h>

static void (*displayLost)();

void WhenDisplayIsLost(void (*lost)()) {
    GdkDisplay* const display = gdk_display_get_default();
    if (!GDK_IS_X11_DISPLAY(display)) return;
    displayLost = lost;
    XSetIOErrorHandler([](Display*) { return displayLost(), 0; });
    XSetIOErrorExitHandler(
        gdk_x11_display_get_xdisplay(display), [](Display*, void*) {}, nullptr);
}
