/*
 * Holds the state that a data folder's nodes share and the behaviour of the folder's root. A node
 * that leaves the tree goes through Retire, which unlists it at once, and is destroyed by a later
 * DeleteRetired on the main thread, so a pointer to it stays usable for a while. A change on disk
 * travels from the watcher to FolderChanged, which marks the nodes under the lock and informs them
 * once it is released. The derived roots differ in the menu they offer and the files they accept.
 */
#include "document/folders/TManagerFilesMain.h"

#include "base/Platform.h"
#include "base/threads/TProcesosLentos.h"
#include "commands/Commands.h"
#include "document/collections/FileCollection.h"
#include "document/folders/FolderTree.h"
#include "files/folders/TFitxUtils.h"
#include "files/markup/TItemXML.h"
#include "waypoints/TBalizas.h"

// ---- What the nodes share

void TManagerFilesMain::Shared::SetListed(const TManagerFiles& node, bool on) {
    if (on)
        listed.insert(&node);
    else
        listed.erase(&node);
    // The whole subtree follows the node, so Busca_Elemento_GPS stops finding its descendants at
    // the same moment.
    for (const auto& child : node.hijos) SetListed(*child, on);
}

void TManagerFilesMain::Shared::Retire(std::unique_ptr<TManagerFiles> node) {
    SetListed(*node, false);
    node->padre = nullptr;
    retired.emplace_back(GetTickCountAdvD(), std::move(node));
}

void TManagerFilesMain::Shared::DeleteRetired() {
    // Entries are queued in the order they were retired, so the loop can stop at the first one
    // that is too young. One retired at tick 1000 goes at the first call after tick 31000.
    constexpr double kGraceMs = 30000;
    if (!TThreadZKV::InMainThreadNow()) return;
    while (!retired.empty() && GetTickCountAdvD() - retired.front().first > kGraceMs) {
        // Moved out first, so the node is destroyed at the end of the pass, when the queue no
        // longer holds it.
        const auto doomed = std::move(retired.front().second);
        retired.pop_front();
    }
}

void TManagerFilesMain::Shared::Watch(const std::string& folder) {
    if (!watcher)
        watcher = std::make_unique<FolderWatcher>([root = root](const std::string& changed) {
            // Holds the shared pointer to the root's address, not the root itself. The destructor
            // sets that address to null, so a call that arrives later does nothing.
            const auto tell = [root, changed] {
                if (*root) (*root)->FolderChanged(changed);
            };
            TProcesosLentosCB::Publish ? TProcesosLentosCB::Publish(tell) : tell();
        });
    watcher->Watch(folder);
}

// Never destroyed: nodes go until the very end.
TListDirExpanded& ListDirExpanded = *new TListDirExpanded;

static std::string KeyOf(const TManagerFiles& node) {
    return std::string(node.nombre.View()) + "|" + node.nom_mostrado.c_str();
}

void TListDirExpanded::Anyade(const TManagerFiles& node) {
    const std::lock_guard lock(mutex_);
    keys_.insert(KeyOf(node));
}

bool TListDirExpanded::IsDirExp(const TManagerFiles& node) {
    const std::lock_guard lock(mutex_);
    // Asking uses the key up: a second question about the same node answers false until Anyade is
    // called again.
    return keys_.erase(KeyOf(node));
}

// ---- The root

TManagerFilesMain::TManagerFilesMain(TElementoGPS* owner, TTipoObjetoGPS kind)
    : TManagerFiles(this, owner), tipo_raiz(kind), shared_(std::make_unique<Shared>()) {
    tipo_nodo = NODE_FolderList;
    tipo_objeto = kind;
    shared_->root = std::make_shared<TManagerFilesMain*>(this);
}

TManagerFilesMain::~TManagerFilesMain() {
    const Shared::Exclusive alone(*shared_);
    shared_->watcher.reset();
    *shared_->root = nullptr;
    shared_->listed.clear();
    // The children must go here, while shared_ exists; the base class would destroy them only
    // after it. The exchange leaves the member empty before the nodes' destructors run.
    std::exchange(hijos, {});
    std::exchange(reserva, {});
    std::exchange(shared_->retired, {});
}

void TManagerFilesMain::FolderChanged(const std::string& folder) {
    std::vector<TManagerFiles*> marked;
    {
        const auto lock = Lock();
        shared_->changedFolders.insert(folder);
        MarkChanged(folder, marked);
    }
    for (TManagerFiles* node : marked) node->DirModificat();
}

bool TManagerFilesMain::Busca_Elemento_GPS(const TElementoGPS& e) const {
    const auto lock = Lock();
    return &e == this || shared_->listed.contains(&e);
}

void TManagerFilesMain::ReadXM_friends(TItemXML& shared) {
    const Shared::Exclusive alone(*shared_);
    const auto lock = Lock();
    // A multimap, as several items may have the same url; each item takes one old node at most.
    std::unordered_multimap<std::string, std::unique_ptr<TManagerFiles>> before;
    for (auto& node : std::exchange(hijos, {})) before.emplace(node->nombre.c_str(), std::move(node));
    for (int i = 0; i < shared.Numero(); i++) {
        const TItemXML& item = shared[i];
        if (!(item.Nombre == "File")) continue;
        if (auto known = before.extract(item["url"]))
            hijos.emplace_back(std::move(known.mapped()))->nom_mostrado = item["name"];
        else
            AddEntry(item["url"], item["name"]).CalculaImageIndex();
    }
    // What is left was not in the new list.
    for (auto& [url, gone] : before) shared_->Retire(std::move(gone));
    escaneado = fijo = true;
}

bool TManagerFilesMain::SetMenuPopup2(TVectorComandas& menu, EFlagsContextMenuElemGPS, int,
                                      TManagerFiles& node) {
    const bool file = node.tipo_nodo == NODE_File;
    if (file) menu.Anyade_Comanda(CMD_ShowFile, true);
    if (sin_menus || node.tipo_nodo == NODE_DateGroup) return false;
    if (file) Anyade_Command_Popup_SendTo(menu, &node, tipo_secundario);
    menu.Anyade_Comanda(CMD_ShowInFileBrowser);
    if (file && !sin_borrar) menu.Anyade_Comanda(CMD_DeleteFromDisk);
    menu.Anyade_Comanda(CMD_Properties);
    return false;
}

static bool OfferNew(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, TComandasVarnoGPS command) {
    if (FileCollection::WantsNoMenu(flags)) return false;
    menu.Anyade_Comanda(command);
    return true;
}

bool TManagerFilesRtes::SetMenuPopup2(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int,
                                      TManagerFiles&) {
    return OfferNew(menu, flags, CMD_NewRoute);
}

bool TManagerFilesWpts::SetMenuPopup2(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int,
                                      TManagerFiles&) {
    return OfferNew(menu, flags, CMD_NewWaypointFile);
}

bool TManagerFilesWpts::ValidateFile(const TStringNomFitx& file) {
    // Folders pass untested, and a file is scanned only when the filter is on.
    return !solo_geocaches || TFitxUtils::Verifica_Existencia_Carpeta(file) ||
           TBalizas::ScanIfFileIsGeoCache(file);
}
