// The web view: the toolkit's, and below it WebKit itself for what the toolkit doesn't tell.
#include <webkit2/webkit2.h>
#include <wx/webview.h>

#include <memory>

#include "frames/web/WebViewModule.h"

namespace {

constexpr int kWindowId = 9001;
constexpr unsigned kFirstErrorStatus = 400;
constexpr char kEventsKey[] = "varno-events";

bool IsAttachment(WebKitURIResponse* response) {
    SoupMessageHeaders* headers = webkit_uri_response_get_http_headers(response);
    const char* disposition =
        headers ? soup_message_headers_get_one(headers, "Content-Disposition") : nullptr;
    return disposition && !g_ascii_strncasecmp(disposition, "attachment", sizeof "attachment" - 1);
}

gboolean OnDecidePolicy(WebKitWebView*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type,
                        WebViewEvents* events) {
    if (type != WEBKIT_POLICY_DECISION_TYPE_RESPONSE) return false;
    auto* reply = WEBKIT_RESPONSE_POLICY_DECISION(decision);
    WebKitURIResponse* response = webkit_response_policy_decision_get_response(reply);
    if (webkit_uri_response_get_status_code(response) >= kFirstErrorStatus) return false;
    if (webkit_response_policy_decision_is_mime_type_supported(reply) && !IsAttachment(response))
        return false;
    events->download(webkit_uri_response_get_uri(response));
    webkit_policy_decision_ignore(decision);
    return true;
}

// Not before: while the next page only begins to load, the old one still runs.
void OnLoadChanged(WebKitWebView* view, WebKitLoadEvent event, WebViewEvents* events) {
    if (const char* address = webkit_web_view_get_uri(view); address && event == WEBKIT_LOAD_COMMITTED)
        events->shown(address);
}

gboolean OnLoadFailed(WebKitWebView*, WebKitLoadEvent, const char*, GError* error, WebViewEvents* events) {
    const bool onPurpose = g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED) ||
                           g_error_matches(error, WEBKIT_POLICY_ERROR,
                                           WEBKIT_POLICY_ERROR_FRAME_LOAD_INTERRUPTED_BY_POLICY_CHANGE);
    return !onPurpose && events->failed();
}

WebViewEvents& EventsOf(GObject* view) {
    return *static_cast<WebViewEvents*>(g_object_get_data(view, kEventsKey));
}

void OnPrinted(GObject* view) { EventsOf(view).printed(true); }

// It "finishes" all the same.
void OnPrintFailed(GObject* view, GError*, WebKitPrintOperation* operation) {
    g_signal_handlers_disconnect_by_func(operation, reinterpret_cast<void*>(OnPrinted), view);
    EventsOf(view).printed(false);
}

// The view may be gone before the printer is done.
gboolean OnPrint(WebKitWebView* view, WebKitPrintOperation* operation, void*) {
    g_signal_connect_object(operation, "failed", G_CALLBACK(OnPrintFailed), view, G_CONNECT_SWAPPED);
    g_signal_connect_object(operation, "finished", G_CALLBACK(OnPrinted), view, G_CONNECT_SWAPPED);
    return false;
}

// WebKit leaves a hole where only a part is to be painted: without a compositor, wherever another window lay
// over the page. A part that is all that shows is asked for once more, not for ever.
gboolean OnDraw(GtkWidget* view, cairo_t* picture, void*) {
    static bool askedAgain = false;
    GdkRectangle part;
    const bool whole = gdk_cairo_get_clip_rectangle(picture, &part) &&
                       part.width >= gtk_widget_get_allocated_width(view) &&
                       part.height >= gtk_widget_get_allocated_height(view);
    askedAgain = !whole && !askedAgain;
    if (askedAgain) gtk_widget_queue_draw(view);
    return false;
}

void Load(wxWindow* view, const char* address) {
    static_cast<wxWebView*>(view)->LoadURL(wxString::FromUTF8(address));
}

void UseProxy(wxWindow* view, const char* address) {
    auto* const native = static_cast<WebKitWebView*>(static_cast<wxWebView*>(view)->GetNativeBackend());
    WebKitWebsiteDataManager* const manager =
        webkit_web_context_get_website_data_manager(webkit_web_view_get_context(native));
    if (!*address) {
        webkit_website_data_manager_set_network_proxy_settings(manager, WEBKIT_NETWORK_PROXY_MODE_DEFAULT,
                                                               nullptr);
        return;
    }
    const char* const direct = g_getenv("no_proxy");
    const std::unique_ptr<char*, void (*)(char**)> hosts(g_strsplit(direct ? direct : "", ",", -1),
                                                         g_strfreev);
    WebKitNetworkProxySettings* const settings = webkit_network_proxy_settings_new(address, hosts.get());
    webkit_website_data_manager_set_network_proxy_settings(manager, WEBKIT_NETWORK_PROXY_MODE_CUSTOM,
                                                           settings);
    webkit_network_proxy_settings_free(settings);
}

wxWindow* Create(wxWindow* parent, const WebViewEvents& given) {
    wxWebView* view = wxWebView::New(parent, kWindowId, "about:blank", wxDefaultPosition, wxDefaultSize,
                                     wxWebViewBackendDefault, 0, "webkitctrl");
    if (!view) return nullptr;
    const auto events = std::make_shared<WebViewEvents>(given);
    void* const native = view->GetNativeBackend();
    g_signal_connect(native, "decide-policy", G_CALLBACK(OnDecidePolicy), events.get());
    g_signal_connect(native, "load-changed", G_CALLBACK(OnLoadChanged), events.get());
    g_signal_connect(native, "draw", G_CALLBACK(OnDraw), nullptr);
    g_signal_connect(native, "load-failed", G_CALLBACK(OnLoadFailed), events.get());
    g_signal_connect(native, "print", G_CALLBACK(OnPrint), nullptr);
    g_object_set_data(G_OBJECT(native), kEventsKey, events.get());

    view->Bind(wxEVT_WEBVIEW_NAVIGATING, [events](wxWebViewEvent& e) {
        if (events->navigating(e.GetURL().utf8_string(), e.GetTarget().utf8_string())) e.Veto();
    });
    view->Bind(wxEVT_WEBVIEW_NEWWINDOW, [events, view](wxWebViewEvent& e) {
        const wxString address = e.GetURL();
        // What the program loads itself isn't held to the page's limits: no local files this way.
        if (!events->navigating(address.utf8_string(), e.GetTarget().utf8_string()) &&
            address.StartsWith("http"))
            view->LoadURL(address);
    });
    return view;
}

}  // namespace

extern "C" __attribute__((visibility("default")))
const WebViewModule varnoWebViewModule{Create, Load, UseProxy};
