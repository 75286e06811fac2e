/*
 * Runs the nodes of a data folder's tree: lists of folders, folders, date groups and files. Asking
 * a folder for its children scans it first if need be, through FolderScan, and then hands out
 * those that the root and the category filters accept. Methods that change the tree take
 * `changing` and then `mutex`, in that order; those that look take `mutex` alone. A file node
 * either stands for a file, which Load opens in the document, or holds an element of its own,
 * which Load copies there.
 */
#include "document/folders/TManagerFiles.h"

#include "base/TRegistra.h"
#include "document/folders/FolderScan.h"
#include "drawing/IDC.h"
#include "elements/ElementFactory.h"
#include "elements/FindOpenFile.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/FileTypes.h"
#include "elements/lifetime/TTablaLinksElemGPS.h"
#include "files/folders/TFitxUtils.h"
#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPSresum.h"
#include "tracks/fields/CategoryFilters.h"

namespace {

enum TreeIcon {
    ICON_Document = 0,
    ICON_Map = 1,
    ICON_Track = 3,
    ICON_Waypoints = 4,
    ICON_Route = 5,
    ICON_Photo = 8,
    ICON_Folder = 9,
    ICON_Set = 45,
    ICON_Card = 50,
    ICON_OpenFolder = 63,
};

// A list of folders or an FTP path is turned down before any file is asked for. A volume counts as
// a card when it has `DruvelData/RegInfo.ini` and lacks `Druvel/gps.ini`; with both it doesn't.
bool IsDeviceCard(const TStringNomFitx& folder) {
    if (folder.View().starts_with("FTP1:") || folder.strchrs(0, ",;") >= 0) return false;
    const DString volume = folder.Obten_Unidad();
    const auto holds = [&](TStringNomFitx file) {
        file.Set_Path_Volume(volume);
        return TFitxUtils::Verifica_Existencia_Archivo(file);
    };
    return volume.strlen() && !holds("Druvel/gps.ini") && holds("DruvelData/RegInfo.ini");
}

}  // namespace

// In `/a;/b,c;/d,/e` the part `/b,c` stays whole if such a folder exists, while `/d,/e` gives two
// folders if it doesn't. The disk is asked only about an unquoted part with a comma. `/a/` and
// `/a` come out as one folder, at the place of the first.
std::vector<std::string> SplitFolders(const DString& list) {
    std::vector<std::string> folders;
    VectorS<DString> parts, smaller;
    list.Separa_En_Palabras_SinEspacios(";", parts);
    for (DString& part : parts) {
        const bool whole = (part.View().starts_with('"') && part.Saca_Comillas()) || part.strchr(',') < 0 ||
                           TFitxUtils::Verifica_Existencia_Carpeta(part);
        part.Separa_En_Palabras_SinEspacios(whole ? "" : ",", smaller);
        for (const DString& name : smaller) {
            std::string folder = name.c_str();
            if (folder.size() > 1 && folder.back() == '/') folder.pop_back();
            if (std::ranges::find(folders, folder) == folders.end()) folders.push_back(folder);
        }
    }
    return folders;
}

TManagerFiles::TManagerFiles(TManagerFilesMain* root, TElementoGPS* parent)
    : TElementoGPS(OBJ_DataFolder, parent), raiz(root) {
    bits.visible = false;
}

TManagerFiles::~TManagerFiles() {
    if (tipo_nodo != NODE_File && bits.expandido && raiz != this) ListDirExpanded.Anyade(*this);
    // The children go while this node is still whole, as their own destructors may pass them to
    // ListDirExpanded and they point up to it.
    std::exchange(hijos, {});
    std::exchange(reserva, {});
}

std::unique_lock<std::recursive_mutex> TManagerFiles::Lock() const {
    // Without a root there is nothing to lock, and the lock returned owns nothing. The mutex is
    // recursive, so a method that holds it may call another that takes it.
    return raiz ? std::unique_lock(raiz->shared_->mutex) : std::unique_lock<std::recursive_mutex>();
}

// ---- Scanning

std::vector<std::string> TManagerFiles::Folders() const {
    if (tipo_nodo == NODE_FolderList) return SplitFolders(nombre);
    if (tipo_nodo != NODE_Folder) return {};
    // No slash at the end: ScanOne adds its own, and MarkChanged compares these strings as a
    // whole.
    return {std::string(nombre.View().ends_with('/') ? nombre.npath().View() : nombre.View())};
}

void TManagerFiles::Scan(TMonitorProc* monitor) {
    if (escaneado || !raiz || (tipo_nodo != NODE_Folder && tipo_nodo != NODE_FolderList)) return;
    const std::lock_guard alone(raiz->shared_->changing);
    raiz->shared_->DeleteRetired();
    // Asked again under `changing`: another thread may have scanned the node while this one
    // waited.
    if (!escaneado) FolderScan(*this, monitor).Run(Folders());
}

void TManagerFiles::ScanFolder(const char* folders, int, TMonitorProc* monitor) {
    if (!raiz) return;
    const std::lock_guard alone(raiz->shared_->changing);
    FolderScan(*this, monitor).Run(SplitFolders(folders));
}

void TManagerFiles::MarkUnscanned() {
    if (tipo_nodo != NODE_DateGroup) escaneado = false;
    for (const auto& child : hijos) child->MarkUnscanned();
}

void TManagerFiles::ClearScan() {
    if (!raiz || tipo_nodo == NODE_DateGroup) return;
    TManagerFilesMain::Shared& tree = *raiz->shared_;
    const TManagerFilesMain::Shared::Exclusive alone(tree);
    tree.DeleteRetired();
    const auto lock = Lock();
    // Done before the children move out, because it goes down through `hijos`: a folder taken back
    // from the reserve must read its disk again.
    MarkUnscanned();
    for (auto& child : std::exchange(hijos, {})) {
        tree.SetListed(*child, false);
        // The next scan takes nodes back from `reserva` by name, with their summaries. A child
        // with an element of its own would come back even if it is no longer wanted, since
        // NotePrevious keeps those, so it is retired.
        if (child->elem_propio || fijo)
            tree.Retire(std::move(child));
        else
            reserva.push_back(std::move(child));
    }
}

bool TManagerFiles::IsForgotten() const {
    const auto lock = Lock();
    return !escaneado && hijos.empty();
}

// Finds the nodes that list the folder or, where it has none (it was empty), the nearest folder above it.
void TManagerFiles::MarkChanged(const std::string& folder, std::vector<TManagerFiles*>& marked) {
    // For a change in `/t/2024/new`, the node of `/t` asks its children; if the one of `/t/2024`
    // has no node for `new`, that one is marked and `/t` isn't. Date groups have no folders and
    // only pass the question on.
    bool own = false, below = false;
    for (const std::string& listed : Folders()) {
        own |= folder == listed;
        below |= folder.starts_with(listed + "/");
    }
    const size_t before = marked.size();
    if (below || tipo_nodo == NODE_DateGroup)
        for (const auto& child : hijos)
            if (child->tipo_nodo != NODE_File) child->MarkChanged(folder, marked);
    if (own || (below && marked.size() == before)) marked.push_back(this);
}

void TManagerFiles::DirModificat() {
    escaneado = false;
    RegistraComun(DString("Warning 66001 TManagerFiles::DirModificat() ") << nombre, true);
    Post_DatosModificados(this);
}

// ---- Children

int TManagerFiles::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    return ObtenHijos_MF(children, !p || p->carpetas, p ? p->monitor : nullptr);
}

int TManagerFiles::ObtenHijos_MF(VectorP<TElementoGPS>& children, bool folders, TMonitorProc* monitor) {
    constexpr double kSecondsOfYear = 31536000;
    // The lock ends with this `if`, before Scan. Scan waits for `changing`, and a scan that holds
    // it needs `mutex` to finish: waiting with `mutex` held could block both for good.
    if (const auto lock = Lock();
        !fijo && tipo_nodo != NODE_DateGroup && double(std::time(nullptr)) - hora_escaneo > kSecondsOfYear)
        escaneado = false;
    Scan(monitor);
    std::vector<TManagerFiles*> now;
    {
        // Only the pointers are copied under the lock, for the calls below may scan and wait for
        // `changing` too.
        const auto lock = Lock();
        for (const auto& child : hijos) now.push_back(child.get());
    }
    // Without folders, the files below are gathered into the same list at any depth. A date group
    // has no file name for ValidateFile to judge. The number returned includes what the caller
    // already had in `children`.
    for (TManagerFiles* child : now)
        if (child->tipo_nodo != NODE_File && !folders)
            child->ObtenHijos_MF(children, false, nullptr);
        else if ((child->tipo_nodo == NODE_DateGroup || raiz->ValidateFile(child->nombre)) &&
                 child->PassesFilters())
            children.Anyade(child);
    return children.Numero();
}

bool TManagerFiles::PassesFilters() const {
    const auto lock = Lock();
    // A group shows while one of its nodes passes, so a filter leaves no empty groups.
    if (tipo_nodo == NODE_DateGroup)
        return std::ranges::any_of(hijos, [](const auto& child) { return child->PassesFilters(); });
    // A node without categories passes: a folder, or a track that couldn't be read.
    return std::ranges::all_of(categories_, &TCategoria::TrackFiltrado);
}

TManagerFiles::Share TManagerFiles::Filtered() const {
    Share share;
    if (tipo_nodo == NODE_File || !raiz || raiz->tipo_raiz != OBJ_Track || !AnyCategoryFilter()) return share;
    const auto lock = Lock();
    for (const auto& child : hijos) {
        const bool file = child->tipo_nodo == NODE_File;
        // A file counts as one, listed or not; a folder brings its own sums. With 5 of 12 files
        // passing and a subfolder at 3 of 4, the node gives 8 of 16.
        const Share below = file ? Share{child->PassesFilters(), 1} : child->Filtered();
        share.listed += below.listed;
        share.all += below.all;
    }
    return share;
}

// Filtered counts just what has been scanned. This finds the first folder still to be scanned,
// depth first, or null when none is left. An unscanned root without children gives null too.
TManagerFiles* TManagerFiles::NotCounted() {
    if (tipo_nodo == NODE_File || !raiz || raiz->tipo_raiz != OBJ_Track || !AnyCategoryFilter())
        return nullptr;
    const auto lock = Lock();
    const bool wasListed = raiz != this || !hijos.empty();
    if (tipo_nodo != NODE_DateGroup && !escaneado) return wasListed ? this : nullptr;
    for (const auto& child : hijos)
        if (TManagerFiles* const folder = child->NotCounted()) return folder;
    return nullptr;
}

bool TManagerFiles::TieneHijos() const {
    const auto lock = Lock();
    return !hijos.empty() || (tipo_nodo != NODE_File && !escaneado);
}

bool TManagerFiles::Busca_Elemento_GPS(const TElementoGPS& e) const {
    if (&e == this) return true;
    const auto lock = Lock();
    // `e` may refer to an element that is gone, so its address is looked up before anything in it
    // is read.
    if (!raiz || !raiz->shared_->listed.contains(&e)) return false;
    for (const TElementoGPS* above = e.padre; above; above = above->padre)
        if (above == this) return true;
    return false;
}

TManagerFiles& TManagerFiles::AddEntry(const TStringNomFitx& name, const DString& shown) {
    TManagerFiles& entry = *hijos.emplace_back(std::make_unique<TManagerFiles>(raiz, this));
    entry.nombre = name;
    entry.nom_mostrado = shown;
    entry.tipo_objeto = raiz->tipo_raiz;
    raiz->shared_->SetListed(entry, true);
    return entry;
}

// The node becomes the owner of `e`. A running scan is waited for here, where Exclusive would make
// it give up.
void TManagerFiles::AnyadeItemElem(TElementoGPS& e) {
    const std::lock_guard alone(raiz->shared_->changing);
    const auto lock = Lock();
    TManagerFiles& entry = AddEntry(e.nombre, e.nombre.nom_fitx_ext());
    entry.elem_propio.reset(&e);
    entry.con_elem_propio = true;
}

// Looks among the direct children only. The child is no longer listed when it is returned, and it
// belongs to the caller: Elimina lets it be deleted, Saca_Hijo hands it on.
std::unique_ptr<TManagerFiles> TManagerFiles::TakeChild(
    const std::function<bool(const TManagerFiles&)>& wanted) {
    const auto lock = Lock();
    const auto found = std::ranges::find_if(hijos, [&](const auto& child) { return wanted(*child); });
    if (found == hijos.end()) return nullptr;
    auto child = std::move(*found);
    hijos.erase(found);
    raiz->shared_->SetListed(*child, false);
    return child;
}

void TManagerFiles::Elimina(const TStringNomFitx& name) {
    if (!raiz) return;
    const TManagerFilesMain::Shared::Exclusive alone(*raiz->shared_);
    TakeChild([&](const TManagerFiles& child) { return child.nombre == name; });
}

bool TManagerFiles::Saca_Hijo(TElementoGPS& child) {
    if (!raiz) return false;
    const TManagerFilesMain::Shared::Exclusive alone(*raiz->shared_);
    return TakeChild([&](const TManagerFiles& node) { return &node == &child; }).release();
}

// ---- Opening and closing

TElementoGPS* TManagerFiles::OpenElement() const {
    if (tipo_nodo != NODE_File) return nullptr;
    if (elem_propio) return elem_cargado && elem_cargado->padre ? elem_cargado : nullptr;
    // One that waits to be deleted has no parent; one that was saved under another name is another file.
    if (elem_cargado && elem_cargado->padre && (raiz->fijo || elem_cargado->nombre == nombre))
        return elem_cargado;
    return raiz ? FindOpenFile(raiz->padre, nombre) : nullptr;
}

// Load links this node to the element it opens, so that the pointer can be cleared here and
// doesn't outlive the element. `e` is only compared, not read through.
void TManagerFiles::DesvinculaLink(TElementoGPS* e) {
    if (e == elem_cargado) elem_cargado = nullptr;
}

bool TManagerFiles::LoadOwnElement() {
    bool cancelled = false;
    std::unique_ptr<TElementoGPS> whole(raiz->DownloadElem(elem_propio.get(), cancelled));
    if (cancelled) return false;
    // No download and no cancel: a copy of the element held here goes to the document instead. The
    // node keeps its own, so it can be loaded again.
    if (!whole) {
        whole.reset(CreateElement(elem_propio->Tipo(), nullptr));
        TParamsClonate copy{elem_propio->Tipo(), whole.get(), true};
        if (!whole || !elem_propio->Clonate(copy)) return false;
    }
    whole->bits.nuevo = true;  // it has no file yet
    whole->TeModifique();
    TParamsInsertaHijo how;
    DString error;
    // When the document refuses it, `whole` deletes the copy and the answer is still true: false
    // means cancelled or not copied.
    if (!GetMain()->Inserta_Hijo(*whole, how, error)) return true;
    elem_cargado = whole.release();
    elem_cargado->bits.modificado = false;  // the device has it
    TStringNomFitx name = elem_cargado->nombre;
    GetMain()->LoadElement(name, elem_cargado, nullptr, this);
    return true;
}

bool TManagerFiles::Load() {
    if (tipo_nodo != NODE_File || !raiz) return false;
    bits.visible = false;
    if (TElementoGPS* open = OpenElement()) {
        GetMain()->DeleteElement(open, 1);
        return true;
    }
    if (elem_propio) return !con_elem_propio || LoadOwnElement();
    TStringNomFitx file = nombre;
    elem_cargado = GetMain()->LoadElement(file, nullptr, raiz->opciones_carga, this);
    TTablaLinksElemGPS::Linka(this, elem_cargado);
    return true;
}

bool TManagerFiles::UnLoad() {
    bits.visible = false;
    TElementoGPS* open = OpenElement();
    return !open || open->UnLoad();
}

bool TManagerFiles::Visible_Modificable() { return tipo_nodo == NODE_File && raiz && raiz->con_casillas; }

// What is open decides, not `bits.visible`, which Load and UnLoad both clear.
void TManagerFiles::Visible_Modificado() { OpenElement() ? UnLoad() : Load(); }

// ---- Editing

// What came from a device has no file here: its name may be that of a copy.
bool TManagerFiles::PermisoBorrarArchivo() {
    return raiz && !raiz->bits.solo_lectura && !con_elem_propio &&
           (tipo_nodo == NODE_File || tipo_nodo == NODE_Folder);
}

bool TManagerFiles::Aceptas_Drag(TElementoGPS& e, bool copy) {
    if (!raiz || raiz->bits.solo_lectura || !raiz->acepta_soltar || !copy) return false;
    if (tipo_nodo == NODE_File || tipo_nodo == NODE_DateGroup) return false;
    if (raiz->padre && raiz->padre->Tipo() == OBJ_Device && !raiz->padre->Aceptas_Drag(e, copy)) return false;
    if (auto* several = dynamic_cast<TElementoGPSMultipleProps*>(&e)) {
        for (TElementoGPS& one : several->elems)
            if (!Aceptas_Drag(one, copy)) return false;
        return true;
    }
    if (raiz->tipo_raiz == OBJ_None) return e.IsFile();
    return raiz->tipo_raiz ==
           (e.Tipo() == OBJ_DataFolder ? static_cast<TManagerFiles&>(e).tipo_objeto : e.Tipo());
}

bool TManagerFiles::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    // Refusing leaves it the caller's: nobody would own it otherwise.
    return raiz && !raiz->bits.solo_lectura && raiz->padre && raiz->padre->Inserta_Hijo(child, p, error);
}

int TManagerFiles::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) {
    return raiz && raiz->SetMenuPopup2(menu, flags, index, *this);
}

// ---- How it looks

int TManagerFiles::FolderIcon() {
    // The test asks about the volume, so the folders inside a card would pass it too; the card's
    // icon goes only to one whose parent isn't marked as a card.
    es_tarjeta = IsDeviceCard(nombre);
    const auto* above = dynamic_cast<TManagerFiles*>(padre);
    return es_tarjeta && !(above && above->es_tarjeta) ? ICON_Card : ICON_Folder;
}

TDibIG* TManagerFiles::GetIcon(int& index, TStringNomFitx& file) {
    // A negative index means not chosen yet. The choice is kept because FolderIcon asks the disk;
    // only the open folder's icon is decided at each call, since `expandido` changes.
    if (indice_icono < 0 && tipo_nodo != NODE_File) indice_icono = FolderIcon();
    if (indice_icono < 0) {
        indice_icono = tipo_objeto == OBJ_WaypointFile ? ICON_Waypoints
                       : tipo_objeto == OBJ_Track      ? ICON_Track
                                                       : ICON_Route;
    }
    index = indice_icono == ICON_Folder && bits.expandido ? ICON_OpenFolder : indice_icono;
    file = "";
    return nullptr;
}

void TManagerFiles::CalculaImageIndex() {
    static constexpr std::pair<TTipoObjetoGPS, TreeIcon> kIcons[] = {
        {OBJ_Track, ICON_Track}, {OBJ_Route, ICON_Route}, {OBJ_WaypointFile, ICON_Waypoints},
        {OBJ_Map, ICON_Map},     {OBJ_Photo, ICON_Photo}, {OBJ_Exchange, ICON_Set}};
    const auto found =
        std::ranges::find(kIcons, TipoExtension(nombre), [](const auto& row) { return row.first; });
    indice_icono = found != std::end(kIcons) ? found->second : ICON_Document;
}

void TManagerFiles::Obten_Campos_Props(TCampos& fields) {
    if (!raiz || !raiz->sin_menus) fields.Anyade(CAMPO_Name);
}

bool TManagerFiles::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    if (field == CAMPO_Name && tipo_nodo == NODE_DateGroup) return value.texto = nom_mostrado, true;
    if (field == CAMPO_TrackFile) {
        value.texto = nombre.nom_fitx_ext();
        return true;
    }
    const auto lock = Lock();
    if (field == CAMPO_WaypointDistance) {
        TPuntoCoord centre;
        if (!GetCoordProximityCenter(centre)) return false;
        value.valor = coord_inicio.Rellenado() ? Distancia(centre, coord_inicio) : -1;
        if (value.valor < 0)
            value.texto = "?";
        else
            Prepara_String_Campo(field, value, p);
        return true;
    }
    // The first source that knows the field answers. The lock is held throughout because a scan
    // may replace the summary meanwhile.
    return (resumen && resumen->Retorna_Val_Campo_Global2(field, value, p)) ||
           (elem_propio && elem_propio->Retorna_Val_Campo_Global2(field, value, p)) ||
           TElementoGPS::Retorna_Val_Campo_Global2(field, value, p);
}

// Of other programs' files only the first point is read, which tells no figures.
bool TManagerFiles::IsDescribed() const {
    const auto lock = Lock();
    return tipo_nodo == NODE_File && tipo_objeto == OBJ_Track &&
           ((resumen && resumen->distancia != kUnknownTotal) || elem_propio);
}

bool TManagerFiles::SummaryFields(TCampos& fields) const {
    if (!IsDescribed()) return false;
    fields << Config->Campos.Campos_Resumen_Track_.c_str();
    fields.Elimina(CAMPO_TrackLineStyle2);
    return true;
}

bool TManagerFiles::Retorna_Descripcion_Listas(DString& text) {
    TCampos fields;
    if (!SummaryFields(fields)) return false;
    Obten_String_Campos(text, fields, true);
    return true;
}

bool TManagerFiles::Pinta_Descripcion_Listas(IDC& idc, const TRectIG& rect) {
    constexpr int kTransparentText = 4;
    TCampos fields;
    if (!SummaryFields(fields)) return false;
    idc.SetBkMode(kTransparentText);
    Pinta_Lista_Campos(idc, rect, fields);
    return true;
}

double TManagerFiles::GetHeightOnTreeView() {
    constexpr double kWithSummary = 2.6;
    // A described track gets 2.6 times the height only if the settings name fields for the
    // summary; with none there is nothing to draw.
    return IsDescribed() && *Config->Campos.Campos_Resumen_Track_.c_str() ? kWithSummary : 1;
}
