/*
 * Changes how GTK treats scroll bars and hidden children: for the whole scroll bar class, for one
 * window, or for the length of one scroll.
 */
#include "vcl/toolkit/Scrollbars.h"

#include <gtk/gtk.h>
#include <wx/window.h>

namespace {

void (*toolkitsAllocate)(GtkWidget*, GtkAllocation*) = nullptr;

void AllocateAtLeastMinimum(GtkWidget* bar, GtkAllocation* given) {
    GtkRequisition least;
    gtk_widget_get_preferred_size(bar, &least, nullptr);
    // Each side is raised by itself: 5 x 200 with a least size of 14 x 40 becomes 14 x 200.
    GtkAllocation room{given->x, given->y, std::max(given->width, least.width),
                       std::max(given->height, least.height)};
    toolkitsAllocate(bar, &room);
}

}  // namespace

void AllowShortScrollbars() {
    // A second exchange would store our own function as the toolkit's, and it would call itself
    // without end.
    if (toolkitsAllocate) return;
    auto* scrollbars = GTK_WIDGET_CLASS(g_type_class_ref(GTK_TYPE_SCROLLBAR));
    toolkitsAllocate = std::exchange(scrollbars->size_allocate, AllocateAtLeastMinimum);
}

void KeepScrollbarsInSight(const wxWindow& scrolled) {
    gtk_scrolled_window_set_overlay_scrolling(GTK_SCROLLED_WINDOW(scrolled.GetHandle()), false);
}

void ScrollWithHiddenChildren(const wxWindow& window, const std::function<void()>& scroll) {
    // Gathered before anything is shown, so that the last loop hides just these again.
    std::vector<GtkWidget*> hidden;
    for (const wxWindow* child : window.GetChildren())
        if (!gtk_widget_get_visible(child->GetHandle())) hidden.push_back(child->GetHandle());
    for (GtkWidget* child : hidden) {
        gtk_widget_set_child_visible(child, false);  // so that it isn't painted
        gtk_widget_show(child);
    }
    scroll();
    for (GtkWidget* child : hidden) {
        gtk_widget_hide(child);
        gtk_widget_set_child_visible(child, true);
    }
}
