#include "vcl/toolkit/Scrollbars.h"

#include <gtk/gtk.h>

namespace {

void (*toolkitsAllocate)(GtkWidget*, GtkAllocation*) = nullptr;

void AllocateAtLeastMinimum(GtkWidget* bar, GtkAllocation* given) {
    GtkRequisition least;
    gtk_widget_get_preferred_size(bar, &least, nullptr);
    GtkAllocation room{given->x, given->y, std::max(given->width, least.width), std::max(given->height, least.height)};
    toolkitsAllocate(bar, &room);
}

}  // namespace

void AllowShortScrollbars() {
    if (toolkitsAllocate) return;
    auto* scrollbars = GTK_WIDGET_CLASS(g_type_class_ref(GTK_TYPE_SCROLLBAR));
    toolkitsAllocate = std::exchange(scrollbars->size_allocate, AllocateAtLeastMinimum);
}
