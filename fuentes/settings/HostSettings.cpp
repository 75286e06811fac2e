/*
 * Holds the hosts and keys of the online services as settings, with a table of keys and defaults
 * beside them. BindHostSettings creates one setting per row, and from then on the queries read
 * those; before it, and after ReleaseHostSettings, they answer from the table. Both are indexed by
 * HostSetting, so enum, table and bound settings must keep the same order.
 */
#include "settings/HostSettings.h"

#include "files/translations/TIdiomaDef.h"
#include "net/http/HttpTransfer.h"
#include "settings/ServiceHosts.h"
#include "settings/SettingKinds.h"
#include "settings/TConfig.h"

namespace {

constexpr char kSection[] = "Hosts";

// A `secret` row is bound as an enciphered setting and is left out when SettingOfHost looks for a
// host.
struct Row {
    const char *key, *initial;
    bool secret = false;
};

// In the order of HostSetting.
constexpr Row kRows[] = {
    {"Web", services::kHostWeb},
    {"Hal", services::kHostHal},
    {"Live", services::kLiveHost},
    {"Support", services::kSupportPage},
    {"Contact", services::kContactEmail},
    {"ServiceKey", "", true},
    {"Weather", services::kHostWeather},
    {"WeatherKey", "", true},
    {"CloudApi", "api.cloud.invalid"},
    {"CloudContent", "content.cloud.invalid"},
    {"CloudWeb", "www.cloud.invalid"},
    {"CloudKey", ""},
    {"CloudSecret", "", true},
    {"TilesSRTM3", "https://srtm.kurviger.de/SRTM3"},
    {"TilesSRTM1", "https://srtm.kurviger.de/SRTM1"},
    {"SourceSRTM", ""},
};

// They go with the settings, which may outlive other static objects.
std::vector<std::unique_ptr<TstringConfig>>& Bound() {
    // Allocated and never deleted, so no destructor at program end can take the list away too
    // early; ReleaseHostSettings empties it instead.
    static auto& settings = *new std::vector<std::unique_ptr<TstringConfig>>;
    return settings;
}

}  // namespace

const char* HostValue(HostSetting which) {
    return Bound().empty() ? kRows[which].initial : Bound()[which]->c_str();
}

DString HostAddress(const char* host) {
    DString address = host;
    address.Saca_EspaciosTabs_AntesDespues();
    if (address.View().ends_with('/')) address = address.SubString(0, address.strlen() - 1);
    return !address.strlen() || IsWebAddress(address.View()) ? address : DString("https://") << address;
}

DString HostAddress(HostSetting which) {
    return HostAddress(Bound().empty() ? DString(kRows[which].initial) : Bound()[which]->d_str());
}

// Compares only the host part, without regard to case, and the first row that fits wins. Both
// elevation stores have the same host by default, so TilesSRTM3 is the one named.
DString SettingOfHost(const char* host) {
    for (size_t i = 0; i < std::size(kRows); i++)
        if (!kRows[i].secret && !HostOf(HostAddress(HostSetting(i))).Strcmpi(host))
            return DString("[") << kSection << "] " << kRows[i].key;
    return {};
}

DString WithSettingsFile(const char* setting) { return DString(setting) << " (" << Config->File() << ")"; }

bool IsMissing(HostSetting which, DString* error) {
    // A row with a default holds an address, whose host must lead somewhere; CloudApi therefore
    // counts as missing until its default is replaced. A row without one, such as WeatherKey, only
    // has to be filled.
    if (*kRows[which].initial && *HostValue(which)) return LeadsNowhere(HostOf(HostAddress(which)), error);
    if (*HostValue(which)) return false;
    if (!error) return true;
    const DString setting = DString("[") << kSection << "] " << kRows[which].key;
    // "This service isn't set up. Enter what it needs in this setting:"
    *error = DString(PtrIdiomaDef->DudazUZI[21007]) << " " << WithSettingsFile(setting);
    return true;
}

// The settings are appended in table order, as HostValue uses the enum as index. The one for
// plug-ins must stay last: it has index 16, beyond the enum.
void BindHostSettings(TConfiguracion& store) {
    Bound().clear();
    for (const Row& row : kRows) {
        if (row.secret)
            Bound().push_back(std::make_unique<TCryptStringConfig>(true, kSection, row.key, store, "", true));
        else
            Bound().push_back(std::make_unique<TstringConfig>(true, kSection, row.key, store, row.initial));
    }
    // A plug-in reads it from the file.
    Bound().push_back(std::make_unique<TCryptStringConfig>(true, "PlugIns", "AccessKey", store, "", true));
}

// Picks the enciphered settings by their type, which takes in the access key for plug-ins.
void EncipherHostSecrets() {
    for (const auto& setting : Bound())
        if (auto* secret = dynamic_cast<TCryptStringConfig*>(setting.get())) secret->EncryptPlain();
}

void ReleaseHostSettings() { Bound().clear(); }
