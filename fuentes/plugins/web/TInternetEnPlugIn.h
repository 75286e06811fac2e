#pragma once
#include <string>

#include "plugins/Include_DLL_PlugInMapas.h"

// Downloads through the HTTP client that the host lends to an open map; http and https only.
// Any number of threads may use it at once. Without a client every download fails, with no text.
class TInternetEnPlugIn {
public:
    TInternetEnPlugIn() = default;
    explicit TInternetEnPlugIn(const TDatosDibPlugIn& map);

    // A failure leaves no file.
    bool DescargaHTTP_ZKV_File(const std::string& url, const std::string& file, std::string& error,
                               TMonitorProcessPlugIn2* monitor, std::string* contentType = nullptr) const;
    // `reply` is cut at `capacity`, and changes only on success.
    bool DescargaHTTP_ZKV_Str(const std::string& url, std::string& reply, int capacity, std::string& error,
                              TMonitorProcessPlugIn2* monitor) const;

private:
    bool Run(const std::string& url, TInternetPlugInData& request, std::string& error) const;

    TInternetPlugIn* host_ = nullptr;
};
