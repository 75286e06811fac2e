// The files of remote items: where they go, and which of them are opened.
#include <fstream>

#include "base/threads/TProcesosLentos.h"
#include "elements/filetypes/FileTypes.h"
#include "files/Warning_VarnoGPS.h"
#include "files/codecs/TCryptZKV.h"
#include "files/folders/FetchedFiles.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "net/TDownloadData.h"
#include "online/JsonReading.h"
#include "online/OnlineHost.h"
#include "online/cloud/CloudAccount.h"
#include "online/remote/DownloadRemoteData.h"
#include "online/remote/TRemoteElement.h"
#include "settings/HostSettings.h"
#include "settings/TConfig.h"

struct DownloadRemoteData::DonloadFilesData {
    DownloadRemoteData& client;
    std::vector<const CJSON*> entries;  // each with "Url", "File" and "Type"
    Files toOpen{};
    int downloaded = 0, failed = 0;
};

namespace {

constexpr char kFetched[] = ".tmp";  // until it is known to be the file
constexpr int kWarningBeside = 46007;

TStringNomFitx FolderOfType(const DString& type) {
    constexpr std::pair<const char*, const char*> kFolders[] = {
        {"Map", "$(VarnoGPSMaps)"},  {"Track", "$(VarnoGPSTracks)"},          {"Route", "$(VarnoGPSRoutes)"},
        {"Wpts", "$(VarnoGPSWpts)"}, {"Radars", "$(VarnoGPSRadarsDownload)"}, {"POIs", "$(VarnoGPSPOIs)"}};
    TStringNomFitx folder = "$(VarnoGPSDownloads)";
    for (const auto& [name, macro] : kFolders)
        if (type == name) folder = macro;
    Config->Decodifica_MacrosVarnoGPS(folder);
    return folder;
}

TTipoObjetoGPS KindOf(const TStringNomFitx& file) { return TipoExtension(file, OBJ_None, TA_None, true); }

const char* TypeOfKind(TTipoObjetoGPS kind) {
    switch (kind) {
        case OBJ_Track:
        case OBJ_Exchange:
            return "Track";
        case OBJ_Route:
            return "Route";
        case OBJ_WaypointFile:
            return "Wpts";
        case OBJ_ElevationModel:
        case OBJ_Map:
        case OBJ_Workspace:
            return "Map";
        default:
            return "Other";
    }
}

bool OpensByItself(const TStringNomFitx& file) {
    constexpr TTipoObjetoGPS kKinds[] = {OBJ_Track, OBJ_WaypointFile, OBJ_ElevationModel,
                                         OBJ_Map,   OBJ_Workspace,    OBJ_Exchange};
    return std::ranges::count(kKinds, KindOf(file));
}

bool RefuseName(const DString& file, DString& error) {
    error.Dsprintf(PtrIdiomaDef->DudazUZI[21002], file.c_str());  // "The server's file name is refused: %s"
    return false;
}

// A login page, a note that the service is closed: whatever a server sends in place of the file.
bool IsWebPage(const TStringNomFitx& file) {
    constexpr std::string_view kStarts[] = {"<!doctype html", "<html"};
    constexpr size_t kEnough = 256;
    std::string start(kEnough, ' ');
    std::ifstream(file.c_str(), std::ios::binary).read(start.data(), kEnough);
    start.erase(0, start.find_first_not_of("\xEF\xBB\xBF \t\r\n"));
    std::ranges::transform(start, start.begin(), [](unsigned char c) { return std::tolower(c); });
    return std::ranges::any_of(kStarts, [&](std::string_view s) { return start.starts_with(s); });
}

// What was fetched under another name goes to its place, which `file` then names. `size` 0: it wasn't told.
// Nothing of another size takes the place of a file that has it.
bool TakeFetched(const TStringNomFitx& fetched, long long size, TStringNomFitx& file, DString& error) {
    const TStringNomFitx wanted = file;
    const bool wantsPage = file.es_extension("html") || file.es_extension("htm");
    const auto isWhole = [size](const TStringNomFitx& f) { return TFitxUtils::Tamanyo_Archivo_b(f) == size; };
    const bool isDamaged =
        (size > 0 && isWhole(file) && !isWhole(fetched)) || (!wantsPage && IsWebPage(fetched));
    if (isDamaged || !PutInPlace(fetched, file)) {
        // "%s is damaged, or of another kind than its name says."
        if (isDamaged)
            error.Dsprintf(PtrIdiomaDef->DudazUZI[24167], file.nom_fitx_ext().c_str());
        else
            error = DString("Error renaming file ") << file;
        TFitxUtils::Delete_File(fetched);
        return false;
    }
    DString notice;
    // "Your own %s stays as it is. The download..."
    notice.Dsprintf(PtrIdiomaDef->DudazUZI[21014], wanted.nom_fitx_ext().c_str(),
                    file.nom_fitx_ext().c_str());
    if (file != wanted) Warning_VarnoGPS(kWarningBeside, notice, 1);
    return true;
}

// `replace`: what else the target holds goes.
bool MoveFiles(const TStringNomFitx& from, const TStringNomFitx& to, bool replace, DString& error) {
    if (!replace) return TFitxUtils::Crea_Carpeta(to) && TFitxUtils::Copy_Carpeta(from, to, error, true);
    const TStringNomFitx old = DString(to) << ".old";
    TFitxUtils::Borra_Carpeta(old);
    TFitxUtils::Move_File(to, old);
    if (TFitxUtils::Move_File(from, to)) return TFitxUtils::Borra_Carpeta(old), true;
    TFitxUtils::Move_File(old, to);
    error = DString("Error renaming file ") << to;
    return false;
}

}  // namespace

bool DownloadRemoteData::GetFilePath(const DString& file, const DString& type, TStringNomFitx& path) const {
    const bool staged = type == "Radars" && radarsFolder_.strlen();
    return JoinInside(staged ? radarsFolder_ : FolderOfType(type), file.View(), path);
}

bool DownloadRemoteData::DownloadFile(const DString& url, long long size, TStringNomFitx& path,
                                      DString& error, TMonitorProc* monitor) {
    TDownloadData request;
    request.url = url;
    request.file = DString(path) << kFetched;
    TFitxUtils::Crea_Carpeta(path, true);
    return GetResponse(request, error, false, monitor) && TakeFetched(request.file, size, path, error);
}

bool DownloadRemoteData::DownloadFilesFromProvider(void* data, DString& error, TMonitorProc* monitor) {
    auto& job = *static_cast<DonloadFilesData*>(data);
    for (const CJSON* entry : job.entries) {
        const DString url = JsonText(*entry, "Url"), file = JsonText(*entry, "File");
        if (!url.strlen() || !file.strlen()) continue;
        TStringNomFitx path;
        const bool safe =
            job.client.GetFilePath(file, JsonText(*entry, "Type"), path) || RefuseName(file, error);
        const long long size = entry->GetObjectValueInt64("Size");
        if (safe && entry->GetObjectValueTrue("DownloadOnce")) {
            const TStringNomFitx there = FetchedFiles().PlaceFor(path, size);
            if (TFitxUtils::Verifica_Existencia_Archivo(there) && TFitxUtils::Check_FileSize2(there, size))
                continue;
        }
        DString reason;
        if (!safe || TMonitorProc::HayStop(monitor) ||
            !job.client.DownloadFile(url, size, path, reason, monitor)) {
            if (reason.strlen()) error = reason;
            job.failed++;
            continue;
        }
        job.downloaded++;
        if (!entry->GetObjectValueTrue("DisableAutoOpen") && OpensByItself(path)) job.toOpen.Anyade(path);
    }
    return job.downloaded > 0;
}

bool DownloadRemoteData::Fetch(DonloadFilesData& job, DString& error, TMonitorProc* monitor) {
    if (monitor) return DownloadFilesFromProvider(&job, error, monitor);
    // "Downloading..."
    return Ejecuta_Proceso_Lento(DownloadFilesFromProvider, &job, error, PtrIdiomaDef->Menu[218],
                                 PtrIdiomaDef->ProgramName());
}

void DownloadRemoteData::Open(const Files& files, TRemoteElement* item) const {
    if (!Host() || !files.Numero()) return;
    if (!item || files.Numero() > 1) return Host()->OpenDownloads(files);
    TStringNomFitx file = files[0];
    item->loaded = Node()->GetMain()->LoadElement(file, nullptr, "/OpenView /mayrun /fromweb", item);
}

bool DownloadRemoteData::DownloadFiles(const DString& id, const DString& itemId, DString& error,
                                       TRemoteElement* item, TMonitorProc* monitor) {
    bool extra = false;
    if (!GetProviderType(id, extra)) return false;
    if (extra) return IsCloud(id) && DownloadFilesFromExtraProvider(itemId, error, item);
    DonloadFilesData job{*this, ResultsOf(itemId)};
    const bool done = Fetch(job, error, monitor);
    Open(job.toOpen, item);
    return done;
}

bool DownloadRemoteData::DownloadFilesFromExtraProvider(const DString& path, DString& error,
                                                        TRemoteElement* item) {
    const TStringNomFitx name = PlainFileName(path.View());
    TStringNomFitx file;
    if (!GetFilePath(name, TypeOfKind(KindOf(name)), file)) return RefuseName(name, error);
    TFitxUtils::Crea_Carpeta(file, true);
    const TStringNomFitx fetched = DString(file) << kFetched;
    if (!Cloud().Client()->GetFile(path, fetched, error) || !TakeFetched(fetched, 0, file, error))
        return false;
    Files files;
    if (OpensByItself(file)) files.Anyade(file);
    Open(files, item);
    return true;
}

bool DownloadRemoteData::DownloadRadars(DString& error) {
    if (!DownloadDataProviders(error, false, nullptr)) return false;
    DString folder = FolderOfType("Radars");
    if (folder.View().ends_with('/')) folder = folder.SubString(0, folder.strlen() - 1);
    const TStringNomFitx staging = DString(folder) << ".new";
    TFitxUtils::Borra_Carpeta(staging);

    DownloadRemoteData client;
    client.SetFromOther(*this);
    client.radarsFolder_ = staging;
    DonloadFilesData job{client, {}};
    for (const CJSON* provider : Providers()) {
        const DString id = JsonText(*provider, "Id");
        if (id.Strcmpi("RADARS") || !provider->GetObjectValueTrue("Hidden")) continue;
        RemoteEntries list;
        if (!client.GetDataFromProvider(id, "", list, error, nullptr)) job.failed++;
        job.entries.clear();
        std::set<DString> seen;
        for (const RemoteEntry& entry : list)
            if (entry.kind == RemoteEntry::Item && seen.insert(entry.id).second)
                std::ranges::copy(client.ResultsOf(entry.id), std::back_inserter(job.entries));
        client.Fetch(job, error, nullptr);
    }
    const bool staged = TFitxUtils::Verifica_Existencia_Carpeta(staging);
    const bool done = job.downloaded && (!staged || MoveFiles(staging, folder, !job.failed, error));
    TFitxUtils::Borra_Carpeta(staging);
    if (!done) return false;
    for (TStringNomFitx& file : job.toOpen) file.Sustituye(staging, folder);
    Open(job.toOpen, nullptr);
    return true;
}

bool DownloadRemoteData::DownloadFilesAndRegister(const DString& productList, DString& error,
                                                  TRemoteElement* item) {
    error = "";
    TCryptZKV cipher("TwoFish");
    cipher.Carga_Llave(HostValue(HOST_ServiceKey));
    DString plain;
    CJSON list;
    if (!*HostValue(HOST_ServiceKey) || !cipher.Desencripta(productList, plain) || !list.Parse(plain))
        return false;
    const auto products = JsonItems(list.GetObjectItem("Products"));
    if (products.empty()) return false;

    DonloadFilesData job{*this, {}};
    for (const CJSON* product : products)
        std::ranges::copy(JsonItems(product->GetObjectItem("Links")), std::back_inserter(job.entries));
    Fetch(job, error, nullptr);
    Files files;
    for (const TStringNomFitx& file : job.toOpen)
        if (const auto kind = KindOf(file); kind == OBJ_Track || kind == OBJ_Map || kind == OBJ_Exchange)
            files.Anyade(file);
    Open(files, item);
    return true;
}
