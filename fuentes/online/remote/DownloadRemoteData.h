#pragma once
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

class CJSON;
class CloudAccount;
class MyDruvelClient;
class OnlineHost;
class TElementoGPS;
class TMonitorProc;
class TRemoteElement;
struct TDownloadData;

// A line of the service's lists.
struct RemoteEntry {
    enum Kind { Plain, Item, Folder, Notification };
    Kind kind = Plain;
    DString id, name, image;
    DString description, level;     // of a notification; "ERROR", "WARNING", or any other
    bool needsCredentials = false;  // of a provider
};
using RemoteEntries = std::vector<RemoteEntry>;

// The client of the maker's remote-data service: providers, their folders and items, and the items' files.
// One provider is built in, the cloud storage. docs/services.md has the requests and replies.
//
// The clients of one tree share the list of providers; each keeps the reply to its own last list, in which
// the details and files of those items stand. One thread at a time uses a client. With a monitor the calling
// thread does the requests, without one the wait window shows.
class DownloadRemoteData {
public:
    // `node`: an element whose root shows what is downloaded (OnlineHost). Without one nothing is opened, and
    // the cloud storage can't be reached.
    explicit DownloadRemoteData(TElementoGPS* node = nullptr);
    ~DownloadRemoteData();
    void SetFromOther(const DownloadRemoteData& other) { shared_ = other.shared_; }

    OnlineHost* Host() const;
    CloudAccount& Cloud() const;
    MyDruvelClient& Account() const;
    void NoteVisibleArea() const;  // for the requests of workers, which can't ask the view; main thread
    static bool HasNoServer(DString* reason = nullptr);  // the host is a placeholder

    // ---- Providers. They are asked for once; the first reply also brings the default data.
    bool DownloadDataProviders(DString& error, bool threaded, TMonitorProc* monitor);
    void DownloadDataProvidersTreaded();
    bool GetDataProviders(RemoteEntries& visible, DString& error, TMonitorProc* monitor);
    int GetNumProviders();
    bool GetProviderType(const DString& id, bool& extra) const;  // false: there is none such

    // ---- Lists. `folderId` is empty for a provider's top level.
    bool GetDataFromProvider(const DString& id, const DString& folderId, RemoteEntries& list, DString& error,
                             TMonitorProc* monitor);
    bool GetSearchData(RemoteEntries& found, DString& error) const;  // all of the last list, as items
    // `inList`: only what costs no request.
    bool GetDataDetails(const DString& id, const DString& itemId, TRemoteElement& item, bool inList,
                        DString& error);
    bool GetDataDetails(const DString& id, const DString& itemId, DString& name, DString& description,
                        DString& error);

    // ---- Files (RemoteFiles.cpp). They go to the user's folders, and data among them is opened; a single
    // one is linked to `item`, which may be null.
    bool DownloadFiles(const DString& id, const DString& itemId, DString& error, TRemoteElement* item,
                       TMonitorProc* monitor = nullptr);
    bool DownloadFilesAndRegister(const DString& productList, DString& error, TRemoteElement* item);
    bool DownloadRadars(DString& error);  // the old ones stay until new ones are here
    // Where a file of that kind ("Track", "Map" ...) goes. False: its name leads out of that folder.
    bool GetFilePath(const DString& file, const DString& type, TStringNomFitx& path) const;
    // Into `path`, or beside the user's own file there, which `path` then names. `size` 0: it isn't known.
    bool DownloadFile(const DString& url, long long size, TStringNomFitx& path, DString& error,
                      TMonitorProc* monitor);

    void SetUrlParams(DString& url) const;  // appends
    bool GetResponse(TDownloadData& request, DString& error, bool addParams, TMonitorProc* monitor) const;

private:
    struct Shared;
    struct DonloadFilesData;
    using Files = VectorS<TStringNomFitx>;

    static void FuncCallbackDownloadDataProvider(void* client, TDownloadData& request, DString&, bool done);
    bool DownloadDataProvidersReceived(const DString& reply);
    std::vector<const CJSON*> Providers() const;
    bool KnowsProviders() const;  // the server told them, not something between
    void DownloadDefaultData(TMonitorProc* monitor);
    bool DownloadDataFromProvider(const DString& id, const DString& folderId, RemoteEntries& list,
                                  DString& error, TMonitorProc* monitor);
    bool DownloadDataFromExtraProvider(const DString& path, RemoteEntries& list, DString& error,
                                       TMonitorProc* monitor);
    const std::vector<const CJSON*>& ResultsOf(const DString& itemId) const;
    bool IsCloud(const DString& id) const;

    static bool DownloadFilesFromProvider(void* job, DString& error, TMonitorProc* monitor);
    bool DownloadFilesFromExtraProvider(const DString& path, DString& error, TRemoteElement* item);
    bool Fetch(DonloadFilesData& job, DString& error, TMonitorProc* monitor);
    void Open(const Files& files, TRemoteElement* item) const;
    TElementoGPS* Node() const;

    std::shared_ptr<Shared> shared_;
    std::unique_ptr<CJSON> data_;
    std::unordered_map<std::string, std::vector<const CJSON*>> results_;  // of `data_`, by id
    TStringNomFitx radarsFolder_;                                         // while they are being replaced
    bool queued_ = false;
};
