#include "plugins/web/OwnClient.h"

#include <mutex>

#include "files/folders/SafePaths.h"
#include "net/NetOptions.h"
#include "plugins/common/Files.h"
#include "plugins/common/Host.h"
#include "plugins/common/Text.h"

TInternetZKV OwnClient() {
    static std::once_flag once;
    std::call_once(once, [] {
        NetOptions.SettingOfHost = [](const char*) { return DString("[PlugIns] Server"); };
        NetOptions.Proxy = [] {
            const auto value = [](const char* key) { return Setting{key, "", "Internet"}.Value(); };
            ProxySettings proxy;
            // The password is enciphered for the program alone: a proxy with a login is left to the
            // environment.
            if (!value("Proxy_User").empty()) return proxy;
            proxy.host = value("Proxy_Name").c_str();
            proxy.port = text::Integer(value("Proxy_Port"));
            return proxy;
        };
    });
    return TInternetZKV();
}

bool DownloadFromPlugInServer(const char* name, const char* folder, TStringPlugIn* result,
                              TStringPlugIn* err) {
    const std::string url = text::WithFinalSlash(kPlugInServer.Value()) + "plugins/" + name;
    const std::string file = text::WithFinalSlash(folder) + PlainFileName(name).c_str();
    DString error;
    if (!OwnClient().DescargaHTTP_ZKV_File(url.c_str(), file.c_str(), error)) return Fail(err, error.c_str());
    SetText(result, file);
    return true;
}
