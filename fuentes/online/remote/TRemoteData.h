#pragma once
#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "online/remote/TListElement.h"

// The remote data in the data tree: its root, the providers below that, and their folders.
//
// A branch asks the service for its children when they are first listed, which a worker may do; after a
// failure it folds, and asks when it is opened again. Children go only on the main thread: by Refresh, by a
// log-out, or with their branch.
class RemoteBranch : public TListElement {
public:
    ~RemoteBranch() override;

    DownloadRemoteData client;  // keeps the details of the children
    const DString& ProviderId() const { return providerId_; }
    bool DownloadData(TMonitorProc* monitor);  // unless the children are here; answers whether they are

    bool CanDoObtenHijos_Adv_Delayed() override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    bool Refresh() override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;

protected:
    using Children = std::vector<std::unique_ptr<TListElement>>;

    explicit RemoteBranch(TElementoGPS* parent);  // the root
    RemoteBranch(RemoteBranch& parent, const RemoteEntry& entry, const DString& providerId);
    virtual bool List(Children& made, TMonitorProc* monitor) = 0;
    bool ListFolder(const DString& folderId, Children& made, TMonitorProc* monitor);
    RemoteBranch* Child(const DString& id) const;
    void DropChildren();

    std::atomic<bool> obtained_ = false;

private:
    std::atomic<bool> failed_ = false;
    DString providerId_;
    mutable std::mutex mutex_;  // for the list itself
    Children children_;
};

class TRemoteGroup : public RemoteBranch {
public:
    TRemoteGroup(RemoteBranch& parent, const RemoteEntry& entry);

protected:
    bool List(Children& made, TMonitorProc* monitor) override { return ListFolder(entry.id, made, monitor); }
    DString DescriptionFields() const override;
};

class TRemoteProvider : public RemoteBranch {
public:
    TRemoteProvider(RemoteBranch& parent, const RemoteEntry& entry);

    void Logout() { DropChildren(); }  // it stays empty until it is refreshed

    bool CanDoObtenHijos_Adv_Delayed() override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;

protected:
    bool List(Children& made, TMonitorProc* monitor) override { return ListFolder("", made, monitor); }
    DString DescriptionFields() const override;
};

// The document owns it. It asks for the providers once, and again when it is refreshed; without them its only
// row says why.
class TRemoteData : public RemoteBranch {
public:
    explicit TRemoteData(TElementoGPS* parent);

    // After a login: lists the provider that "/providerId=ID!@" names.
    bool CheckProviderCredentials(const char* params);
    bool DownloadRadars(DString& error) { return client.DownloadRadars(error); }

    void Nom__Elemento(DString& text) override;
    bool CanDoObtenHijos_Adv_Delayed() override;

protected:
    bool List(Children& made, TMonitorProc* monitor) override;
    Icon StockIcon() const override { return ICON_RemoteData; }
    DString DescriptionFields() const override;
};
