#include "online/remote/TRemoteData.h"

#include "base/TMonitorProc.h"
#include "base/threads/TThreadZKV.h"
#include "commands/Commands.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "online/accounts/Credentials.h"
#include "online/cloud/CloudAccount.h"
#include "online/remote/TRemoteElement.h"
#include "settings/TConfig.h"

namespace {

constexpr int kWarningNoProviders = 46004, kWarningNoList = 46006;

RemoteEntry NamedEntry(RemoteEntry::Kind kind, const DString& name = {}) {
    RemoteEntry entry;
    entry.kind = kind;
    entry.name = name;
    return entry;
}

// Its properties tell the reason. Both follow a change of language.
class MissingServer : public TRemoteNotification {
public:
    explicit MissingServer(TElementoGPS* parent)
        : TRemoteNotification(parent, NamedEntry(RemoteEntry::Notification)) {}

    void Nom__Elemento(DString& text) override {
        text = PtrIdiomaDef->DudazUZI[21012];  // "No server is set up"
    }

private:
    DString Description() const override {
        DString reason;
        DownloadRemoteData::HasNoServer(&reason);
        return reason;
    }
    Icon StockIcon() const override { return ICON_Plain; }
    DString DescriptionFields() const override { return {}; }
};

}  // namespace

RemoteBranch::RemoteBranch(TElementoGPS* parent)
    : TListElement(parent, NamedEntry(RemoteEntry::Folder), OBJ_Remote), client(this) {}

RemoteBranch::RemoteBranch(RemoteBranch& parent, const RemoteEntry& listed, const DString& providerId)
    : TListElement(&parent, listed, OBJ_Remote), providerId_(providerId) {
    client.SetFromOther(parent.client);
    bits.expandido = false;
}

RemoteBranch::~RemoteBranch() {
    for (const auto& child : children_) child->padre = nullptr;
}

bool RemoteBranch::ListFolder(const DString& folderId, Children& made, TMonitorProc* monitor) {
    RemoteEntries list;
    DString error;
    if (!client.GetDataFromProvider(providerId_, folderId, list, error, monitor)) {
        if (error.strlen()) Warning_VarnoGPS(kWarningNoList, error, 1);
        return false;
    }
    for (const RemoteEntry& listed : list) {
        if (listed.kind == RemoteEntry::Folder) {
            made.push_back(std::make_unique<TRemoteGroup>(*this, listed));
        } else if (listed.kind == RemoteEntry::Item) {
            auto item = std::make_unique<TRemoteElement>(*this, listed);
            item->GetExtraData(true);
            made.push_back(std::move(item));
        } else {
            made.push_back(std::make_unique<TRemoteNotification>(this, listed));
        }
    }
    return true;
}

bool RemoteBranch::DownloadData(TMonitorProc* monitor) {
    if (obtained_) return true;
    Children made;
    if ((failed_ = !List(made, monitor))) return false;
    const std::lock_guard lock(mutex_);
    children_.swap(made);
    return obtained_ = true;
}

void RemoteBranch::DropChildren() {
    Children old;
    {
        const std::lock_guard lock(mutex_);
        old.swap(children_);
    }
    for (const auto& child : old) child->PreDelete();
}

// Who opens it asks again, after a failure too.
bool RemoteBranch::CanDoObtenHijos_Adv_Delayed() {
    if (obtained_) return false;
    failed_ = false;
    client.NoteVisibleArea();
    return true;
}

int RemoteBranch::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    if (!failed_) DownloadData(p ? p->monitor : nullptr);
    const std::lock_guard lock(mutex_);
    for (const auto& child : children_) children.Anyade(child.get());
    if (children_.empty() && TThreadZKV::InMainThreadNow()) bits.expandido = false;
    return int(children_.size());
}

bool RemoteBranch::Busca_Elemento_GPS(const TElementoGPS& e) const {
    const std::lock_guard lock(mutex_);
    return &e == this ||
           std::ranges::any_of(children_, [&](auto& child) { return child->Busca_Elemento_GPS(e); });
}

RemoteBranch* RemoteBranch::Child(const DString& id) const {
    const std::lock_guard lock(mutex_);
    for (const auto& child : children_)
        if (child->entry.id == id) return dynamic_cast<RemoteBranch*>(child.get());
    return nullptr;
}

bool RemoteBranch::Refresh() {
    DropChildren();
    obtained_ = false;
    if (DownloadData(nullptr)) return true;
    Post_DatosModificados(this);  // the old ones are gone all the same
    return false;
}

int RemoteBranch::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    if (flags & CME_Tree) menu.Anyade_Comanda(CMD_Refresh);
    return menu.Numero();
}

TRemoteGroup::TRemoteGroup(RemoteBranch& parent, const RemoteEntry& listed)
    : RemoteBranch(parent, listed, parent.ProviderId()) {
    icon_.Fetch(*this, entry.image, DString("rgfic") << entry.id);
}

DString TRemoteGroup::DescriptionFields() const { return Config->Campos.Fields_List_RemoteGroup.d_str(); }

TRemoteProvider::TRemoteProvider(RemoteBranch& parent, const RemoteEntry& listed)
    : RemoteBranch(parent, listed, listed.id) {
    icon_.Fetch(*this, entry.image, DString("rpfic") << entry.id);
}

DString TRemoteProvider::DescriptionFields() const {
    return Config->Campos.Fields_List_RemoteProvider.d_str();
}

// A login needs the main thread.
bool TRemoteProvider::CanDoObtenHijos_Adv_Delayed() {
    if (!RemoteBranch::CanDoObtenHijos_Adv_Delayed()) return false;
    if (entry.id != CloudAccount::kService || !client.Host()) return true;
    const auto cloud = client.Cloud().Client();
    DropBoxFileInfo root;
    DString error;
    return cloud->GetMedadata("", root, error) || !cloud->Unauthorised();
}

int TRemoteProvider::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) {
    RemoteBranch::SetMenuPopup(menu, flags, index);
    if ((flags & CME_Tree) && !(flags & kMenuOfPage) && entry.needsCredentials &&
        Credentials(entry.id, client).IsLogIn())
        menu.Anyade_Comanda(CMD_SignOut, false, nullptr, entry.id);
    return menu.Numero();
}

TRemoteData::TRemoteData(TElementoGPS* parent) : RemoteBranch(parent) { bits.expandido = true; }

void TRemoteData::Nom__Elemento(DString& text) { text = PtrIdiomaDef->Menu[709]; }  // "Online data"

DString TRemoteData::DescriptionFields() const { return Config->Campos.Fields_List_RemoteData.d_str(); }

bool TRemoteData::CanDoObtenHijos_Adv_Delayed() {
    return !DownloadRemoteData::HasNoServer() && RemoteBranch::CanDoObtenHijos_Adv_Delayed();
}

bool TRemoteData::List(Children& made, TMonitorProc* monitor) {
    DString error;
    if (DownloadRemoteData::HasNoServer()) {
        made.push_back(std::make_unique<MissingServer>(this));
        return true;
    }
    RemoteEntries providers;
    if (!client.GetDataProviders(providers, error, monitor) && !TMonitorProc::HayStop(monitor))
        Warning_VarnoGPS(kWarningNoProviders, DString(PtrIdiomaDef->Menu[709]) << ": " << error,
                         1);  // "Online data"
    if (providers.empty() && TMonitorProc::HayStop(monitor)) return false;
    if (error.strlen())
        made.push_back(std::make_unique<TListElement>(this, NamedEntry(RemoteEntry::Plain, error)));
    for (const RemoteEntry& provider : providers)
        made.push_back(std::make_unique<TRemoteProvider>(*this, provider));
    return true;
}

bool TRemoteData::CheckProviderCredentials(const char* params) {
    RemoteBranch* provider = Child(DString(params).GetParam("/providerId=", "!@"));
    return provider && provider->DownloadData(nullptr);
}
