// A number on the program's icon. Docks and task bars listen for it on the session's message bus.
#include <gio/gio.h>

#include <memory>

#include "base/TAppIcon.h"

void TAppIcon::SetBadgeNumber(int n) {
    static int shown = 0;
    if (n == shown) return;
    shown = n;
    const std::unique_ptr<GDBusConnection, decltype(&g_object_unref)> bus(
        g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr), g_object_unref);
    if (!bus) return;
    GVariantBuilder properties;
    g_variant_builder_init(&properties, G_VARIANT_TYPE("a{sv}"));
    g_variant_builder_add(&properties, "{sv}", "count", g_variant_new_int64(n));
    g_variant_builder_add(&properties, "{sv}", "count-visible", g_variant_new_boolean(n > 0));
    g_dbus_connection_emit_signal(
        bus.get(), nullptr, "/com/canonical/unity/launcherentry/1", "com.canonical.Unity.LauncherEntry",
        "Update", g_variant_new("(sa{sv})", "application://VarnoGPSPerdo.desktop", &properties), nullptr);
}
