#include "plugins/web/TInternetEnPlugIn.h"

#include <cstdio>

#include "plugins/common/Host.h"
#include "plugins/common/Text.h"

namespace {

std::string ReplyText(const char (&field)[PLUGIN_ReplyTextSize]) {
    return std::string(text::Before({field, PLUGIN_ReplyTextSize}, '\0'));
}

}  // namespace

TInternetEnPlugIn::TInternetEnPlugIn(const TDatosDibPlugIn& map)
    : host_(VARNO_HAS(&map, TDatosDibPlugIn, internet) ? map.internet : nullptr) {}

bool TInternetEnPlugIn::Run(const std::string& url, TInternetPlugInData& request, std::string& error) const {
    if (!host_ || !host_->Download) return false;
    if (!text::StartsInAnyCase(url, "http://") && !text::StartsInAnyCase(url, "https://"))
        return Fail(error, "A web map needs an http or https address. ");
    request.url = url.c_str();
    return host_->Download(host_->context, &request) || Fail(error, ReplyText(request.error));
}

bool TInternetEnPlugIn::DescargaHTTP_ZKV_File(const std::string& url, const std::string& file,
                                              std::string& error, TMonitorProcessPlugIn2* monitor,
                                              std::string* contentType) const {
    TInternetPlugInData request{.toFile = 1, .monitor = monitor, .file = file.c_str()};
    if (!Run(url, request, error)) {
        std::remove(file.c_str());
        return false;
    }
    if (contentType) *contentType = ReplyText(request.contentType);
    return true;
}

bool TInternetEnPlugIn::DescargaHTTP_ZKV_Str(const std::string& url, std::string& reply, int capacity,
                                             std::string& error, TMonitorProcessPlugIn2* monitor) const {
    std::string buffer(size_t(capacity) + 1, '\0');
    TInternetPlugInData request{.monitor = monitor, .buffer = buffer.data(), .capacity = capacity};
    if (!Run(url, request, error)) return false;
    reply = buffer.c_str();
    return true;
}
