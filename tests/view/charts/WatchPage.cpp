// watch_page FILE SCRIPT: shows the page in a real browser, runs the script once it is loaded, and prints
// what that, or any error of the page, gives to alert(). It ends with the first such text.
#include <webkit2/webkit2.h>

#include <cstdio>
#include <string>

int main(int argc, char** argv) {
    constexpr int kPatienceSeconds = 60;
    if (argc != 3 || !gtk_init_check(nullptr, nullptr)) return 1;
    const std::string script =
        std::string(
            "addEventListener('error', e => alert('error ' + (e.message || e.target.src)), true);"
            "addEventListener('load', () => setTimeout(() => {") +
        argv[2] + "}, 0));";
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *view = webkit_web_view_new();
    webkit_user_content_manager_add_script(
        webkit_web_view_get_user_content_manager(WEBKIT_WEB_VIEW(view)),
        webkit_user_script_new(script.c_str(), WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                               WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr));
    const auto told = +[](WebKitWebView*, WebKitScriptDialog* dialog, void*) -> gboolean {
        std::fputs(webkit_script_dialog_get_message(dialog), stdout);
        gtk_main_quit();
        return true;
    };
    g_signal_connect(view, "script-dialog", G_CALLBACK(told), nullptr);
    g_timeout_add_seconds(
        kPatienceSeconds, [](void*) -> gboolean { return gtk_main_quit(), false; }, nullptr);
    gtk_container_add(GTK_CONTAINER(window), view);
    gtk_window_set_default_size(GTK_WINDOW(window), 1050, 650);
    gtk_widget_show_all(window);
    webkit_web_view_load_uri(WEBKIT_WEB_VIEW(view), g_filename_to_uri(argv[1], nullptr, nullptr));
    gtk_main();
}
