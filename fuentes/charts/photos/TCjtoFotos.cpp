/*
 * Joins the opened folders and the loose photos into one branch of the document's tree. The loose
 * ones are stored in `loose_`, a `TFotos` that is never shown as an element itself: their parent
 * is the set, and `Numero` and `ElemN` count them on after the folders. Work that concerns all
 * photos goes over `AllFolders`, whose order is also that of painting. Elements come in as plain
 * references, and the set owns them from a successful insertion until `Saca_Hijo` hands them back.
 * Before a folder is added, it takes over the photos that are open already.
 */
#include "charts/photos/TCjtoFotos.h"

#include "commands/Commands.h"
#include "document/FileNameIndex.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"

TCjtoFotos::TCjtoFotos(TElementoGPS* parent) : TElementoGPS(OBJ_PhotoSet, parent) {
    nombre = "Fotos";
    bits.visible = bits.expandido = true;
}

TCjtoFotos::~TCjtoFotos() {
    // The folders are destroyed only after this body has run; by then none may still point to a
    // parent that is going away.
    for (const auto& folder : folders_) folder->padre = nullptr;
}

TCjtoFotos& TCjtoFotos::Of(TDatos_VarnoGPS& document) {
    return static_cast<TCjtoFotos&>(*document.Collection(OBJ_PhotoSet));
}

std::vector<TFotos*> TCjtoFotos::AllFolders() const {
    std::vector<TFotos*> all;
    for (const auto& folder : folders_) all.push_back(folder.get());
    // `loose_` is listed even when it is empty; `Groups` relies on its being last to drop it. The
    // cast lets const callers share the list.
    all.push_back(const_cast<TFotos*>(&loose_));
    return all;
}

std::vector<TFotos*> TCjtoFotos::Groups() const {
    std::vector<TFotos*> groups = AllFolders();
    if (!loose_.Numero()) groups.pop_back();
    return groups;
}

TFotos* TCjtoFotos::GroupOf(const TElementoGPS& e) {
    // The parent of a loose photo is the set, which is no `TFotos`, so the cast below would give
    // null for it.
    if (e.Tipo() == OBJ_Photo && e.padre == this) return &loose_;
    return dynamic_cast<TFotos*>(e.Tipo() == OBJ_Photo ? e.padre : const_cast<TElementoGPS*>(&e));
}

void TCjtoFotos::Vacia() {
    loose_.Vacia();
    // `folders_` is empty before the first folder is cleared, so nothing called from there finds a
    // half-cleared list. The folders themselves live until the loop ends.
    for (const auto& folder : std::exchange(folders_, {})) folder->Vacia();  // the view lets go of each photo
}

void TCjtoFotos::Anyade_Suelta(TFoto& photo) {
    // The set, not `loose_`, becomes the parent; `GroupOf` recognizes loose photos by that.
    photo.SetPadre(this);
    loose_.Add(std::unique_ptr<TFoto>(&photo));
}

// After false the child still belongs to the caller; after true it belongs to the set.
bool TCjtoFotos::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString&) {
    if (p.copia) return false;
    if (auto* photo = dynamic_cast<TFoto*>(&child)) return Anyade_Suelta(*photo), true;
    auto* const folder = dynamic_cast<TFotos*>(&child);
    if (!folder) return false;
    // Must come before the folder joins `folders_`, or its own photos would be listed as open
    // already.
    KeepOpenPhotos(*folder);
    folder->SetPadre(this);
    folders_.emplace_back(folder);
    return true;
}

void TCjtoFotos::KeepOpenPhotos(TFotos& opened) {
    TFotos::PhotosByPath open;
    for (TFotos* folder : AllFolders()) folder->ListPhotos(open);
    if (open.empty()) return;
    opened.TakeOver(open, *this);
    const auto isLeftEmpty = [](const auto& folder) { return !folder->HasPhotos(); };
    // Only after `TakeOver`, which may have taken the last photos out of a folder.
    std::erase_if(folders_, isLeftEmpty);  // it was a sub-folder
}

// `read` gets the loose photos first, so that a file which now turns up in the folder isn't open
// twice.
void TCjtoFotos::TakeNews(TFotos& folder, TFotos& read) {
    TFotos::PhotosByPath loose;
    loose_.ListPhotos(loose);
    read.TakeOver(loose, *this);
    folder.TakeNews(read);
}

// Gives up ownership without deleting: the caller has the child afterwards. What isn't one of the
// folders is sought inside each group until one had it.
bool TCjtoFotos::Saca_Hijo(TElementoGPS& child) {
    const auto own =
        std::ranges::find_if(folders_, [&](const auto& folder) { return folder.get() == &child; });
    if (own == folders_.end())
        return std::ranges::any_of(AllFolders(), [&](TFotos* folder) { return folder->Saca_Hijo(child); });
    (void)own->release();
    folders_.erase(own);
    return true;
}

TElementoGPS* TCjtoFotos::ElemN(int i) {
    // With 3 folders, 4 stands for the loose photo 1.
    return size_t(i) < folders_.size() ? folders_[size_t(i)].get() : loose_.ElemN(i - int(folders_.size()));
}

int TCjtoFotos::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    for (int i = 0; i < Numero(); i++) children.Anyade(ElemN(i));
    return Numero();
}

bool TCjtoFotos::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return &e == this || loose_.Busca_Elemento_GPS(e) ||
           std::ranges::any_of(folders_, [&](const auto& folder) { return folder->Busca_Elemento_GPS(e); });
}

TElementoGPS* TCjtoFotos::Busca_Elemento_GPS_nom(const TStringNomFitx& name) {
    for (TFotos* folder : AllFolders()) {
        // `loose_` is no element that a user could name, so only its photos are compared.
        if (folder != &loose_ && SameFile(folder->nombre, name)) return folder;
        if (TElementoGPS* photo = folder->Busca_Elemento_GPS_nom(name)) return photo;
    }
    return nullptr;
}

void TCjtoFotos::Obten_Modificados(VectorP<TElementoGPS>& changed) {
    for (TFotos* folder : AllFolders()) folder->Obten_Modificados(changed);
}

void TCjtoFotos::Pinta(IDCcoord& dc) {
    if (bits.visible)
        for (TFotos* folder : AllFolders()) folder->Pinta(dc);
}

TFoto* TCjtoFotos::Localiza_Foto(IDCcoord& dc, const TPointIG& pixel) {
    const std::vector<TFotos*> all = AllFolders();
    // From the last to the first, as the loose photos are painted over the folders.
    for (auto folder = all.rbegin(); bits.visible && folder != all.rend(); ++folder)
        if (TFoto* photo = (*folder)->Localiza_Foto(dc, pixel)) return photo;
    return nullptr;
}

// True even when no photo has a place; callers must look at `area.filled`, as `SetMenuPopup` does.
bool TCjtoFotos::Incre_Extremos(TRectCoord& area) {
    for (TFotos* folder : AllFolders()) folder->Incre_Extremos(area);
    return true;
}

void TCjtoFotos::Cambia_Datums_Todo(int from, int to) {
    for (TFotos* folder : AllFolders()) folder->Cambia_Datums_Todo(from, to);
}

size_t TCjtoFotos::MemoriaUsada() {
    size_t bytes = 0;
    for (TFotos* folder : AllFolders()) bytes += folder->MemoriaUsada();
    return bytes;
}

TDibIG* TCjtoFotos::GetIcon(int& index, TStringNomFitx&) {
    constexpr int kIconOfPhotos = 10;
    index = kIconOfPhotos;
    return nullptr;
}

int TCjtoFotos::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    if (TRectCoord area; Incre_Extremos(area) && area.filled) menu.Anyade_Comanda(CMD_ZoomToElement);
    for (const int command : {CMD_OpenPhotoFolder, CMD_OpenPhotos, CMD_ClosePhotoFolder})
        menu.Anyade_Comanda(command);
    TVectorComandas recent;
    recent.Anyade_Comanda(CMD_RecentFiles, false, nullptr, "F");
    menu.Anyade_Popup(PtrIdiomaDef->Windows[29], recent);  // "Recent files"
    return true;
}
