/*
 * Keeps a folder of photos as a tree in which each folder owns its JPEG photos and sub-folders.
 * Lee empties the folder and scans it, Refresh scans it again; both go through RefreshEx to Scan,
 * which keeps the known elements and reads new files in parallel. A folder that was read
 * separately is merged by TakeOver or TakeNews. Beside the owning lists stand bare pointers for
 * lookup and painting, which have to follow whenever a photo comes or goes, and the names of
 * removed children, which later scans leave out.
 */
#include "charts/photos/TFotos.h"

#include "base/TMonitorProc.h"
#include "base/threads/Parallel.h"
#include "commands/Commands.h"
#include "document/FileNameIndex.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TIteradorFitx.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

namespace {

enum TreeIcon { ICON_Folder = 9, ICON_OpenFolder = 63 };
constexpr int kMovable = 2, kWarningUnread = 64002;

// Those of the list whose names are listed, in that order, with an empty slot for each new name. The others
// go.
template <class T>
bool KeepListed(std::vector<std::unique_ptr<T>>& list, const std::vector<TStringNomFitx>& names) {
    // What is left in `old` at the end is no longer listed; it is destroyed on return, and the
    // result is true. With a.jpg and b.jpg known and b.jpg and c.jpg listed, the list becomes
    // b.jpg and an empty slot, and a.jpg goes.
    std::unordered_map<std::string, std::unique_ptr<T>> old;
    for (auto& element : std::exchange(list, {})) old[element->nombre.c_str()] = std::move(element);
    for (const TStringNomFitx& name : names) {
        auto known = old.extract(name.c_str());
        list.push_back(known ? std::move(known.mapped()) : nullptr);
    }
    return !old.empty();
}

// What was read anew, but the known elements in the place of those that are no news. Unsaved ones stay.
template <class T, class IsNews>
std::vector<std::unique_ptr<T>> WithNews(std::vector<std::unique_ptr<T>>& known,
                                         std::vector<std::unique_ptr<T>> read, const IsNews& isNews) {
    // Points to the slots in `known`, so that a kept element can be moved out of its slot. The
    // emptied slot then tells the last loop that this element has its place already.
    std::unordered_map<std::string, std::unique_ptr<T>*> byName;
    for (auto& element : known) byName[element->nombre.nom_fitx_ext().c_str()] = &element;
    std::vector<std::unique_ptr<T>> all;
    for (auto& element : read) {
        const auto same = byName.find(element->nombre.nom_fitx_ext().c_str());
        const bool stays = same != byName.end() && !isNews(**same->second, *element);
        all.push_back(std::move(stays ? *same->second : element));
    }
    for (auto& element : known)
        if (element && element->Modificado()) all.push_back(std::move(element));
    return all;
}

// Gives up ownership without destroying the element, as release empties the slot before erase.
// After true the caller has to look after it.
template <class T>
bool Release(std::vector<std::unique_ptr<T>>& list, const TElementoGPS& element) {
    const auto found = std::ranges::find_if(list, [&](const auto& own) { return own.get() == &element; });
    if (found == list.end()) return false;
    (void)found->release();
    list.erase(found);
    return true;
}

void Report(const std::vector<DString>& failures) {
    constexpr size_t kMostNamed = 10;
    DString text;
    text.Dsprintf(PtrIdiomaDef->Fotos[21702], int(failures.size()));  // "Photos that can't be read (%d):"
    for (size_t i = 0; i < std::min(failures.size(), kMostNamed); i++) text << "\n" << failures[i];
    Warning_VarnoGPS(kWarningUnread, text, 1);
}

}  // namespace

TFotos::TFotos(TElementoGPS* parent) : TElementoGPS(OBJ_PhotoFolder, parent) {
    nombre = PtrIdiomaDef->Fotos[27];  // "Photos"
    bits.visible = true;
}

TFotos::~TFotos() {
    // The children are destroyed after this body, together with the lists. Without a parent they
    // can't reach back through it into a folder that is half gone.
    for (int i = 0; i < TFotos::Numero(); i++) TFotos::ElemN(i)->padre = nullptr;
}

void TFotos::Add(std::unique_ptr<TFoto> photo) {
    members_.insert(photo.get());
    photos_.push_back(std::move(photo));
    index_.reset();
}

void TFotos::ListPhotos(PhotosByPath& photos) const {
    for (const auto& photo : photos_) photos.emplace(ResolvedPath(photo->nombre), photo.get());
    for (const auto& folder : folders_) folder->ListPhotos(photos);
}

bool TFotos::HasPhotos() const {
    return !photos_.empty() || std::ranges::any_of(folders_, &TFotos::HasPhotos);
}

void TFotos::TakeOver(const PhotosByPath& open, TElementoGPS& owner) {
    for (auto& photo : photos_) {
        const auto known = open.find(ResolvedPath(photo->nombre));
        // The owner has to give up the open photo before reset takes it, or two would own it; one
        // that the owner doesn't hold is passed over. The photo read anew leaves members_ before
        // reset destroys it.
        if (known == open.end() || !owner.Saca_Hijo(*known->second)) continue;
        members_.erase(photo.get());
        photo.reset(known->second);
        photo->SetPadre(this);
        members_.insert(photo.get());
    }
    Changed();
    for (const auto& folder : folders_) folder->TakeOver(open, owner);
}

void TFotos::TakeNews(TFotos& read) {
    // Removed names are dropped from `read` first, so that they don't come back. Sub-folders that
    // exist on both sides are merged next, while `read` still holds its own; after that the known
    // folder keeps its place and the emptied counterpart is dropped.
    const auto isRemoved = [&](const auto& e) { return removed_.contains(e->nombre.nom_fitx_ext().c_str()); };
    std::erase_if(read.photos_, isRemoved);
    std::erase_if(read.folders_, isRemoved);
    for (const auto& folder : folders_)
        for (const auto& again : read.folders_)
            if (again->nombre.nom_fitx_ext() == folder->nombre.nom_fitx_ext()) folder->TakeNews(*again);

    auto photos =
        WithNews(photos_, std::exchange(read.photos_, {}), [](const TFoto& known, const TFoto& again) {
            return !known.Modificado() && known.written != again.written;
        });
    auto folders = WithNews(folders_, std::exchange(read.folders_, {}),
                            [](const TFotos&, const TFotos&) { return false; });
    // After the swap the locals hold what was replaced or has gone. It is destroyed on return,
    // when members_, index_ and painted_ no longer refer to it.
    photos_.swap(photos);
    folders_.swap(folders);
    members_.clear();
    for (const auto& photo : photos_) members_.insert(photo.get());
    for (int i = 0; i < TFotos::Numero(); i++) TFotos::ElemN(i)->SetPadre(this);
    Changed();
}

std::vector<std::string> TFotos::Removed() const {
    std::vector<std::string> names(removed_.begin(), removed_.end());
    for (const auto& folder : folders_)
        for (const std::string& name : folder->Removed())
            names.push_back(folder->nombre.nom_fitx_ext().c_str() + ("/" + name));
    return names;
}

void TFotos::Remove(const std::vector<std::string>& names) {
    for (const std::string& name : names) {
        // Names are relative to this folder: in /trip, morning/blurred.jpg is looked up as
        // /trip/morning/blurred.jpg. Saca_Hijo notes the name and gives up ownership, so the
        // element is deleted here.
        const std::string path = nombre.c_str() + ("/" + name);
        TElementoGPS* const child = Busca_Elemento_GPS_nom(path.c_str());
        if (child && Saca_Hijo(*child)) delete child;
    }
}

void TFotos::Vacia() {
    members_.clear();
    removed_.clear();
    Changed();
    // exchange empties the list before its elements are destroyed, so that a look at the list in
    // the meantime finds nothing half destroyed.
    std::exchange(photos_, {});
    std::exchange(folders_, {});
}

// ---- Reading

bool TFotos::Lee(const TStringNomFitx& folder, DString& error, TMonitorProc* monitor) {
    // "photos/" becomes "photos", since Remove and Removed join names with a slash of their own. A
    // lone "/" stays as it is.
    nombre = folder.strlen() > 1 && folder.View().ends_with('/') ? folder.SubString(0, folder.strlen() - 1)
                                                                 : folder;
    Vacia();
    TeGuarde();
    bool changed;
    return RefreshEx(monitor, error, changed);
}

bool TFotos::Refresh() {
    DString error;
    bool changed;
    return RefreshEx(nullptr, error, changed);
}

bool TFotos::RefreshEx(TMonitorProc* monitor, DString& error, bool& changed) {
    std::vector<DString> failures;
    changed = Scan(monitor, failures);
    if (!failures.empty()) Report(failures);
    error = TieneHijos() ? "" : PtrIdiomaDef->Fotos[52];  // "There are no photos in this folder. To open..."
    return TieneHijos();
}

// A link to a folder above.
bool TFotos::LeadsBackUp(const TStringNomFitx& folder) const {
    const std::string path = ResolvedPath(folder);
    // Starts with this folder itself and climbs as long as the parent is a photo folder. If
    // /trip/day holds a link to /trip, the resolved paths match and Scan leaves it out; otherwise
    // it would descend through the link again and again.
    for (const TElementoGPS* above = this; above && above->Tipo() == OBJ_PhotoFolder; above = above->padre)
        if (ResolvedPath(above->nombre) == path) return true;
    return false;
}

bool TFotos::Scan(TMonitorProc* monitor, std::vector<DString>& failures) {
    std::vector<TStringNomFitx> files, folders;
    TStringNomFitx pattern = nombre;
    for (TIteradorFitx entry(pattern << "*.*"); entry.Siguiente();) {
        if (removed_.contains(entry.nom_fitx_ext().c_str())) continue;
        if (!entry.IsFolder && entry.es_extension("jpg")) files.push_back(entry);
        if (entry.IsFolder && Config->Fotos.Abre_Subdirectorios_Fotos && !LeadsBackUp(entry))
            folders.push_back(entry);
    }
    // members_ and painted_ hold bare pointers, and KeepListed destroys the photos whose files
    // have gone, so both are emptied before. members_ is filled again when the reading is over.
    members_.clear();
    Changed();
    bool changed = KeepListed(photos_, files);
    changed |= KeepListed(folders_, folders);
    const auto read = [](const auto& slot) { return slot != nullptr; };
    const auto known = std::ranges::count_if(photos_, read) + std::ranges::count_if(folders_, read);

    // Each file has its own error text and its own slot in photos_, so the workers write to
    // separate places and need no lock. The texts also stay in the order of the files.
    std::vector<DString> errors(files.size());
    const auto readNew = [&](size_t i) {
        if (photos_[i]) return;
        photos_[i] = std::make_unique<TFoto>(this);
        photos_[i]->Lee(files[i], errors[i]);
    };
    ParallelFor(files.size(), readNew, monitor);
    std::ranges::copy_if(errors, std::back_inserter(failures), &DString::strlen);
    // After a cancel the slots of files that weren't reached are still empty. They have to go, as
    // other methods dereference the photos without a check.
    std::erase(photos_, nullptr);
    for (const auto& photo : photos_) members_.insert(photo.get());

    // A cancel leaves known sub-folders in place, just not scanned again; new ones that weren't
    // reached are empty slots and are erased below.
    for (size_t i = 0; i < folders.size() && !TMonitorProc::HayStop(monitor); i++) {
        if (!folders_[i]) folders_[i] = std::make_unique<TFotos>(this);
        folders_[i]->nombre = folders[i];
        changed |= folders_[i]->Scan(monitor, failures);
    }
    std::erase(folders_, nullptr);
    // KeepListed reports what has gone, the count what has come: with 4 known elements and 1 new
    // photo, 5 differs from 4.
    return changed || Numero() != known;
}

// ---- Changes

bool TFotos::GravateComo(const TStringNomFitx&, DString& error, TMonitorProc*, const char*) {
    error = "_!!! TFotos::Gravate";
    return false;
}

// The list of photos is the same, so painted_ stays valid; what may be outdated is their places in
// index_.
void TFotos::TeModifique(TeModifiqueParam*) { index_.reset(); }

bool TFotos::Modificado() const {
    const auto changed = [](const auto& child) { return child->Modificado(); };
    return std::ranges::any_of(photos_, changed) || std::ranges::any_of(folders_, changed);
}

void TFotos::Obten_Modificados(VectorP<TElementoGPS>& changed) {
    for (const auto& photo : photos_)
        if (photo->Modificado()) changed.Anyade(photo.get());
    for (const auto& folder : folders_) folder->Obten_Modificados(changed);
}

bool TFotos::Clonate(TParamsClonate& p) const {
    auto* const copy = dynamic_cast<TFotos*>(p.destino);
    if (!copy) return false;
    copy->Vacia();
    copy->nombre = nombre;
    for (const auto& photo : photos_) {
        auto same = std::make_unique<TFoto>(copy);
        TParamsClonate into{OBJ_Photo, same.get()};
        photo->Clonate(into);
        copy->Add(std::move(same));
    }
    return true;
}

void TFotos::Cambia_Datums_Todo(int from, int to) {
    for (int i = 0; i < Numero(); i++) ElemN(i)->Cambia_Datums_Todo(from, to);
    index_.reset();
}

// ---- Children

TElementoGPS* TFotos::ElemN(int i) {
    if (i < 0 || i >= TFotos::Numero()) return nullptr;
    if (size_t(i) < photos_.size()) return photos_[size_t(i)].get();
    return folders_[size_t(i) - photos_.size()].get();
}

int TFotos::Indice_Subobjeto(const TElementoGPS* e) const {
    const auto found = std::ranges::find_if(photos_, [e](const auto& photo) { return photo.get() == e; });
    return found == photos_.end() ? -1 : int(found - photos_.begin());
}

int TFotos::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    for (int i = 0; i < Numero(); i++) children.Anyade(ElemN(i));
    return Numero();
}

bool TFotos::Busca_Elemento_GPS(const TElementoGPS& e) const {
    // The slot of a new sub-folder is empty until Scan reaches it, hence the check for null.
    return &e == this || members_.contains(&e) || std::ranges::any_of(folders_, [&](const auto& folder) {
        return folder && folder->Busca_Elemento_GPS(e);
    });
}

TElementoGPS* TFotos::Busca_Elemento_GPS_nom(const TStringNomFitx& name) {
    const DString file = name.nom_fitx_ext();
    for (int i = 0; i < TFotos::Numero(); i++)
        if (TElementoGPS* child = TFotos::ElemN(i);
            child->nombre.View().ends_with(file.View()) && SameFile(child->nombre, name))
            return child;
    for (const auto& folder : folders_)
        if (TElementoGPS* found = folder->Busca_Elemento_GPS_nom(name)) return found;
    return nullptr;
}

bool TFotos::Saca_Hijo(TElementoGPS& child) {
    // members_ holds the photos of this folder, not those below, so erase also tells which list to
    // search. The name goes into removed_ of the folder that held the child, which may lie deeper.
    // After true the caller owns the child.
    const bool isPhoto = members_.erase(&child);
    if (isPhoto) Changed();
    if (isPhoto ? Release(photos_, child) : Release(folders_, child))
        return removed_.insert(child.nombre.nom_fitx_ext().c_str()), true;
    return std::ranges::any_of(folders_, [&](const auto& folder) { return folder->Saca_Hijo(child); });
}

bool TFotos::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString&) {
    auto* const photo = dynamic_cast<TFoto*>(&child);
    const auto isSame = [&](const auto& own) { return own->nombre == child.nombre; };
    if (p.copia || !photo || !(child.nombre.npath() == nombre) || std::ranges::any_of(photos_, isSame))
        return false;
    const size_t place = p.pos < 0 ? photos_.size() : std::min(size_t(p.pos), photos_.size());
    // From here on the folder owns the photo; the refusals come before, so after false it is still
    // the caller's. Its name has to leave removed_, or the next Scan would skip the file and drop
    // the photo.
    photos_.emplace(photos_.begin() + ptrdiff_t(place), photo);
    members_.insert(photo);
    removed_.erase(photo->nombre.nom_fitx_ext().c_str());
    photo->SetPadre(this);
    Changed();
    return true;
}

void TFotos::Lista_Todos_Archivos(VectorS<TStringNomFitx>& files, VectorS<TStringNomFitx>& attached) {
    files.Anyade(nombre);
    for (const auto& photo : photos_) files.Anyade(photo->nombre);
    for (const auto& folder : folders_) folder->Lista_Todos_Archivos(files, attached);
}

bool TFotos::Incre_Extremos(TRectCoord& area) {
    for (int i = 0; i < Numero(); i++) ElemN(i)->Incre_Extremos(area);
    return true;
}

size_t TFotos::MemoriaUsada() {
    size_t bytes = sizeof *this;
    for (int i = 0; i < Numero(); i++) bytes += ElemN(i)->MemoriaUsada();
    return bytes;
}

// ---- In the tree

TDibIG* TFotos::GetIcon(int& index, TStringNomFitx&) {
    index = bits.expandido ? ICON_OpenFolder : ICON_Folder;
    return nullptr;
}

int TFotos::Dragable(int, int) { return kMovable; }

int TFotos::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    if (flags & kMenuWithoutFileCommands) return false;
    // Incre_Extremos returns true even for an empty folder; it is area.filled that tells whether
    // there is a place to zoom to.
    if (TRectCoord area; Incre_Extremos(area) && area.filled) menu.Anyade_Comanda(CMD_ZoomToElement);
    menu.Anyade_Comanda(CMD_CloseThisPhotoFolder);
    menu.Anyade_Comanda(CMD_Photos, false, PtrIdiomaDef->Fotos[53]);  // "List of photos"
    menu.Anyade_Comanda(CMD_ShowInFileBrowser);
    return true;
}
