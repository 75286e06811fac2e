/*
 * Holds ShownData for the main thread and replaces GLib's poll function by one that releases the
 * lock while it waits for events. Objects may be nested: the first sets this up and the last
 * undoes it.
 */
#include "vcl/toolkit/JobsBetweenEvents.h"

#include <glib.h>

#include "base/threads/MainThread.h"

namespace {

int living = 0;  // a script's commands start jobs within its own
GPollFunc waitForEvents = nullptr;

int LetJobsIn(GPollFD* sources, guint count, int ms) {
    ShownData.unlock();
    const int ready = waitForEvents(sources, count, ms);
    ShownData.lock();
    return ready;
}

}  // namespace

JobsBetweenEvents::JobsBetweenEvents() {
    if (living++) return;
    // Kept because LetJobsIn still waits through it, and the destructor puts it back.
    waitForEvents = g_main_context_get_poll_func(nullptr);
    g_main_context_set_poll_func(nullptr, LetJobsIn);
    ShownData.lock();
}

JobsBetweenEvents::~JobsBetweenEvents() {
    if (--living) return;
    ShownData.unlock();
    g_main_context_set_poll_func(nullptr, waitForEvents);
}
