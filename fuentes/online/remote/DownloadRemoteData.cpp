#include "online/remote/DownloadRemoteData.h"

#include "base/TRegistroUsuario.h"
#include "base/threads/TProcesosLentos.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "net/TInternetZKV.h"
#include "net/TThreadFileDownload.h"
#include "net/http/HttpTransfer.h"
#include "online/JsonReading.h"
#include "online/OnlineHost.h"
#include "online/accounts/MyDruvelClient.h"
#include "online/cloud/CloudAccount.h"
#include "online/remote/TRemoteElement.h"
#include "settings/HostSettings.h"
#include "settings/TConfig.h"

struct DownloadRemoteData::Shared {
    TElementoGPS* node = nullptr;
    CloudAccount cloud;
    MyDruvelClient account;
    std::atomic<bool> providersDownloading = false;

    std::mutex mutex;  // for the rest
    // The last counts, and none ever changes. A reply that can't be understood, such as a hotel's log-in
    // page, leaves one, too, and the next is asked for again.
    std::vector<std::unique_ptr<CJSON>> providers;
    bool understood = false;
    TRectCoord area;
};

namespace {

constexpr int kWarningNameless = 46001, kWarningDefaultData = 46002;
constexpr int kPollMs = 100;
constexpr std::string_view kRefusal = "ERROR=";

std::atomic<bool> defaultDataDownloaded = false;

DString ServiceAddress(const char* type) {
    return HostAddress(HOST_Web) << "/downloaddata?type=" << type << "&";
}

CJSON& MemberMadeIfMissing(CJSON& object, const char* name, CJSON* (*make)()) {
    if (!object.GetObjectItem(name)) object.AddItemToObject(name, make());
    return *object.GetObjectItem(name);
}

void AddExtraProviders(CJSON& reply) {
    CJSON* cloud = CJSON::CreateObject();
    CJSON& outer = MemberMadeIfMissing(reply, "DownloadDataProviders", CJSON::CreateObject);
    MemberMadeIfMissing(outer, "Providers", CJSON::CreateArray).AddItemToArray(cloud);
    cloud->AddStringToObject("Name", CloudAccount::kService);
    cloud->AddStringToObject("Id", CloudAccount::kService);
    cloud->AddStringToObject("Image", HostAddress(HOST_Web) << "/images/cloud.png");
    cloud->AddStringToObject("Data", "files");
    cloud->AddTrueToObject("ExtraProvider");
    cloud->AddTrueToObject("NeedCredentials");
}

RemoteEntry EntryOf(const CJSON& json, RemoteEntry::Kind kind) {
    RemoteEntry entry;
    entry.kind = kind;
    entry.id = JsonText(json, "Id");
    entry.name = JsonText(json, "Name");
    entry.image = JsonText(json, "Image");
    entry.needsCredentials = json.GetObjectValueTrue("NeedCredentials");
    return entry;
}

bool IsWhole(const RemoteEntry& entry) { return entry.id.strlen() && entry.name.strlen(); }

std::vector<const CJSON*> PartOfList(const CJSON* reply, const char* name) {
    return JsonItems(JsonMember(JsonMember(reply, "DownloadDataRestults"), name));
}

void AppendNotifications(const CJSON& reply, RemoteEntries& list) {
    for (const CJSON* json : PartOfList(&reply, "Notifications")) {
        RemoteEntry note;
        note.kind = RemoteEntry::Notification;
        note.name = JsonText(*json, "Title");
        note.description = JsonText(*json, "Description");
        note.level = JsonText(*json, "Type");
        if (note.name.strlen() && note.description.strlen()) list.push_back(note);
    }
}

constexpr std::pair<const char*, TEnumCampo> kDetailTexts[] = {
    {"File", CAMPO_Name},
    {"Name", CAMPO_PhotoName},
    {"Description", CAMPO_MapDescription},
    {"Author", CAMPO_Author},
    {"AuthorPicture", CAMPO_PictureOfAuthor},
    {"Distance", CAMPO_TrackDistance},
    {"DistanceAlt", CAMPO_TrackDistanceWithClimbs},
    {"MeanSpeed", CAMPO_TrackAverageSpeed},
    {"Pace", CAMPO_TrackPace},
    {"MeanHR", CAMPO_TrackAverageHeartRate},
    {"Energy", CAMPO_TrackEnergy},
    {"CumClimb", CAMPO_TrackTotalClimb},
    {"Duration", CAMPO_TrackDuration},
    {"Activity", CAMPO_CategoryActivity},
    {"Rating", CAMPO_CategoryRating},
    {"Dificulty", CAMPO_CategoryDifficulty},
    {"Terrain", CAMPO_CategoryTerrain},
    {"Graph", CAMPO_NavElevationProfile2},
    {"Image", CAMPO_NavPreview},
    {"ExternalUrl", CAMPO_ElementLink},
};

void SetDetail(TRemoteElement& item, TEnumCampo field, double number, const char* text = "") {
    TValCampo value(number, text, nullptr);
    DString unused;
    item.Modifica_Campo_Global2(field, value, unused);
}

void CopyDetails(const CJSON& json, TRemoteElement& item) {
    for (const auto& [member, field] : kDetailTexts) SetDetail(item, field, 0, JsonText(json, member));
    if (json.GetObjectItem("Lat") && json.GetObjectItem("Lon")) {
        SetDetail(item, CAMPO_CoordLatitude, json.GetObjectValueDouble("Lat"));
        SetDetail(item, CAMPO_CoordLongitude, json.GetObjectValueDouble("Lon"));
    }
    if (json.GetObjectItem("Circular"))
        SetDetail(item, CAMPO_CategoryCircular,
                  json.GetObjectValueTrue("Circular") || json.GetObjectValueInt("Circular"));
    if (json.GetObjectItem("Size"))
        SetDetail(item, CAMPO_ElementSize, double(json.GetObjectValueInt64("Size")));
}

}  // namespace

DownloadRemoteData::DownloadRemoteData(TElementoGPS* node) : shared_(std::make_shared<Shared>()) {
    shared_->node = node;
}

DownloadRemoteData::~DownloadRemoteData() {
    if (!queued_) return;
    TThreadFileDownload::GetInst()->Cancel(this);
    shared_->providersDownloading = false;
}

TElementoGPS* DownloadRemoteData::Node() const { return shared_->node; }
OnlineHost* DownloadRemoteData::Host() const { return OnlineHost::Of(Node()); }
CloudAccount& DownloadRemoteData::Cloud() const { return shared_->cloud; }
MyDruvelClient& DownloadRemoteData::Account() const { return shared_->account; }

bool DownloadRemoteData::HasNoServer(DString* reason) {
    return LeadsNowhere(HostOf(HostAddress(HOST_Web)), reason);
}

void DownloadRemoteData::NoteVisibleArea() const {
    TRectCoord area;
    if (OnlineHost* host = Host(); !host || !host->VisibleArea(area)) area.Vacia();
    const std::lock_guard lock(shared_->mutex);
    shared_->area = area;
}

void DownloadRemoteData::SetUrlParams(DString& url) const {
    url << "version=" << Version_Programa_100() << "&Device_product=VarnoGPS";
    url << "&lang=" << int(Config->General.num_idioma);
    url << "&ptf=" << GetPlatformName() << "&bdn=" << GetBundleName()
        << "&soft=" << PtrIdiomaDef->ProgramName();
    if (TThreadZKV::InMainThreadNow()) NoteVisibleArea();
    const std::lock_guard lock(shared_->mutex);
    if (!shared_->area.filled) return;
    double west, south, east, north;
    shared_->area.Exporta_LatLon84(west, south, east, north);
    url << DString().Dsprintf("&lat1=%.6f&lon1=%.6f&lat2=%.6f&lon2=%.6f", south, west, north, east);
}

bool DownloadRemoteData::GetResponse(TDownloadData& request, DString& error, bool addParams,
                                     TMonitorProc* monitor) const {
    if (addParams) SetUrlParams(request.url);
    // "Downloading..."
    const bool done = monitor ? TInternetZKV::FuncDownloadData(&request, error, monitor)
                              : Ejecuta_Proceso_Lento(TInternetZKV::FuncDownloadData, &request, error,
                                                      PtrIdiomaDef->Menu[218], PtrIdiomaDef->ProgramName());
    if (!done || !request.reply.View().starts_with(kRefusal)) return done;
    error = request.reply.SubString(int(kRefusal.size()));
    return false;
}

// ---- Providers

std::vector<const CJSON*> DownloadRemoteData::Providers() const {
    const std::lock_guard lock(shared_->mutex);
    const CJSON* const last = shared_->providers.empty() ? nullptr : shared_->providers.back().get();
    return JsonItems(JsonMember(JsonMember(last, "DownloadDataProviders"), "Providers"));
}

bool DownloadRemoteData::KnowsProviders() const {
    const std::lock_guard lock(shared_->mutex);
    return shared_->understood;
}

bool DownloadRemoteData::DownloadDataProviders(DString& error, bool threaded, TMonitorProc* monitor) {
    if (shared_->providersDownloading) {
        const TRelojTierra busy;
        while (shared_->providersDownloading && Providers().empty())
            if (!TMonitorProc::Sleep(monitor, kPollMs) && monitor) return false;
    }
    if (KnowsProviders()) return true;

    TDownloadData request;
    request.url = ServiceAddress("providers");
    if (threaded) {
        SetUrlParams(request.url);
        queued_ = shared_->providersDownloading = true;
        TThreadFileDownload::GetInst()->DownLoadFile({}, request.url, {}, FuncCallbackDownloadDataProvider,
                                                     this);
        return true;
    }
    if (!GetResponse(request, error, true, monitor)) return false;
    if (!DownloadDataProvidersReceived(request.reply)) {
        error = PtrIdiomaDef->DudazUZI[21001];  // "The server's reply can't be understood."
        return false;
    }
    DownloadDefaultData(monitor);
    return true;
}

void DownloadRemoteData::DownloadDataProvidersTreaded() {
    DString error;
    DownloadDataProviders(error, true, nullptr);
}

void DownloadRemoteData::FuncCallbackDownloadDataProvider(void* client, TDownloadData& request, DString&,
                                                          bool done) {
    auto& self = *static_cast<DownloadRemoteData*>(client);
    done = done && self.DownloadDataProvidersReceived(request.reply);
    self.shared_->providersDownloading = false;
    if (!done) return;
    self.DownloadDefaultData(nullptr);
    if (self.Node()) self.Node()->Post_DatosModificados(nullptr);
}

bool DownloadRemoteData::DownloadDataProvidersReceived(const DString& reply) {
    auto received = std::make_unique<CJSON>();
    const bool parsed = received->Parse(reply);
    if (!JsonMember(JsonMember(received.get(), "DownloadDataProviders"), "Providers"))
        received.reset(CJSON::CreateObject());
    AddExtraProviders(*received);
    const std::lock_guard lock(shared_->mutex);
    if (shared_->understood) return parsed;
    shared_->providers.push_back(std::move(received));
    return shared_->understood = parsed;
}

bool DownloadRemoteData::GetDataProviders(RemoteEntries& visible, DString& error, TMonitorProc* monitor) {
    const bool known = DownloadDataProviders(error, false, monitor);
    for (const CJSON* provider : Providers()) {
        const RemoteEntry entry = EntryOf(*provider, RemoteEntry::Folder);
        if (IsWhole(entry) && !provider->GetObjectValueTrue("Hidden")) visible.push_back(entry);
    }
    // "No providers found"
    if (known && visible.empty()) error = PtrIdiomaDef->DudazUZI[24262];
    return known && !visible.empty();
}

int DownloadRemoteData::GetNumProviders() {
    DString error;
    DownloadDataProviders(error, false, nullptr);
    return int(Providers().size());
}

bool DownloadRemoteData::GetProviderType(const DString& id, bool& extra) const {
    for (const CJSON* provider : Providers())
        if (JsonText(*provider, "Id") == id)
            return extra = provider->GetObjectValueTrue("ExtraProvider"), true;
    return false;
}

bool DownloadRemoteData::IsCloud(const DString& id) const {
    bool extra = false;
    return id == CloudAccount::kService && Host() && GetProviderType(id, extra) && extra;
}

void DownloadRemoteData::DownloadDefaultData(TMonitorProc* monitor) {
    if (defaultDataDownloaded.exchange(true)) return;
    for (const CJSON* provider : Providers()) {
        if (!provider->GetObjectValueTrue("DownloadAtStart")) continue;
        const DString id = JsonText(*provider, "Id");
        DownloadRemoteData client;
        client.SetFromOther(*this);
        RemoteEntries list;
        DString error;
        bool done = client.GetDataFromProvider(id, "", list, error, monitor);
        for (const RemoteEntry& entry : list)
            if (entry.kind == RemoteEntry::Item)
                done = client.DownloadFiles(id, entry.id, error = "", nullptr, monitor);
        // Without a text all was here already, or the user has cancelled.
        if (!done && error.strlen())
            Warning_VarnoGPS(kWarningDefaultData,
                             DString("DownloadRemoteData::DownloadDefaultData(): ") << error, 1);
    }
}

// ---- Lists

bool DownloadRemoteData::GetDataFromProvider(const DString& id, const DString& folderId, RemoteEntries& list,
                                             DString& error, TMonitorProc* monitor) {
    list.clear();
    bool extra = false;
    if (!GetProviderType(id, extra)) return false;
    if (!extra) return DownloadDataFromProvider(id, folderId, list, error, monitor);
    return !IsCloud(id) || DownloadDataFromExtraProvider(folderId, list, error, monitor);
}

bool DownloadRemoteData::DownloadDataFromProvider(const DString& id, const DString& folderId,
                                                  RemoteEntries& list, DString& error,
                                                  TMonitorProc* monitor) {
    TDownloadData request;
    request.url = ServiceAddress("data") << "providerId=" << id << "&providerDetailId=" << folderId << "&";
    if (!GetResponse(request, error, true, monitor)) {
        if (error.strlen()) error << " url=" << request.url;
        return false;
    }
    results_.clear();
    data_ = std::make_unique<CJSON>();
    if (!data_->Parse(request.reply)) {
        error = PtrIdiomaDef->DudazUZI[21001];  // "The server's reply can't be understood."
        return false;
    }
    AppendNotifications(*data_, list);
    for (const CJSON* result : PartOfList(data_.get(), "Results")) {
        const bool folder = JsonText(*result, "Type") == "Folder";
        const RemoteEntry entry = EntryOf(*result, folder ? RemoteEntry::Folder : RemoteEntry::Item);
        results_[entry.id.c_str()].push_back(result);
        if (IsWhole(entry))
            list.push_back(entry);
        else
            Warning_VarnoGPS(
                kWarningNameless,
                DString("Element data without name or id Name: ") << entry.name << " id: " << entry.id, 1);
    }
    return true;
}

bool DownloadRemoteData::DownloadDataFromExtraProvider(const DString& path, RemoteEntries& list,
                                                       DString& error, TMonitorProc* monitor) {
    DropBoxFileInfo folder;
    if (!Cloud().Client()->GetMedadata(path, folder, error, true, monitor)) {
        const bool mayLogIn = Cloud().Client()->Unauthorised() && TThreadZKV::InMainThreadNow();
        if (!mayLogIn || !Cloud().ServiceAuth(*Host(), error) ||
            !Cloud().Client()->GetMedadata(path, folder, error, true, monitor))
            return false;
    }
    std::ranges::stable_partition(folder.contents, &DropBoxFileInfo::isDir);
    for (const DropBoxFileInfo& file : folder.contents) {
        RemoteEntry& entry = list.emplace_back();
        entry.kind = file.isDir ? RemoteEntry::Folder : RemoteEntry::Item;
        entry.id = file.path;
        entry.name = TStringNomFitx(file.path).nom_fitx_ext();
    }
    return true;
}

bool DownloadRemoteData::GetSearchData(RemoteEntries& found, DString& error) const {
    for (const CJSON* result : PartOfList(data_.get(), "Results"))
        if (const RemoteEntry entry = EntryOf(*result, RemoteEntry::Item); IsWhole(entry))
            found.push_back(entry);
    // "No result with the providers params"
    if (found.empty()) error = PtrIdiomaDef->DudazUZI[24263];
    return !found.empty();
}

const std::vector<const CJSON*>& DownloadRemoteData::ResultsOf(const DString& itemId) const {
    static const std::vector<const CJSON*> none;
    const auto found = results_.find(itemId.c_str());
    return found == results_.end() ? none : found->second;
}

bool DownloadRemoteData::GetDataDetails(const DString& id, const DString& itemId, TRemoteElement& item,
                                        bool inList, DString& error) {
    if (const auto& results = ResultsOf(itemId); !results.empty())
        return CopyDetails(*results[0], item), true;
    DropBoxFileInfo file;
    if (inList || !IsCloud(id) || !Cloud().Client()->GetMedadata(itemId, file, error) || file.isDir)
        return false;
    SetDetail(item, CAMPO_Name, 0, TStringNomFitx(file.path).nom_fitx_ext());
    SetDetail(item, CAMPO_ElementSize, double(file.bytes));
    return true;
}

bool DownloadRemoteData::GetDataDetails(const DString& id, const DString& itemId, DString& name,
                                        DString& description, DString& error) {
    if (const auto& results = ResultsOf(itemId); !results.empty()) {
        const CJSON& json = *results[0];
        name = JsonText(json, "Name");
        description = JsonText(json, "Description");
        const double latitude = json.GetObjectValueDouble("Lat"),
                     longitude = json.GetObjectValueDouble("Lon");
        if (latitude && longitude) description << DString().Dsprintf("\r\nLAT:%fLON:%f", latitude, longitude);
        return true;
    }
    DropBoxFileInfo file;
    if (!IsCloud(id) || !Cloud().Client()->GetMedadata(itemId, file, error) || file.isDir) return false;
    name = TStringNomFitx(file.path).nom_fitx_ext();
    description = DString("Type: ") << file.mimeType << "\r\nSize: " << file.bytes << " bytes \r\n      "
                                    << file.size << " \r\n";
    return true;
}
