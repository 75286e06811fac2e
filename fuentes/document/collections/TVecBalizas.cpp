/*
 * Keeps the open waypoint files and decides which of them is the active one, where new waypoints
 * go. The active file is looked up in the list on each use, so it is null once the file is no
 * longer listed. When one is needed, Abre_Baliza_Active takes the current one, or finds or opens
 * the one named in the settings, and hands it to Set_Active, which also settles whether it may be
 * saved unasked. A nameless, empty list serves as a placeholder and is left out of the tree.
 */
#include "document/collections/TVecBalizas.h"

#include "base/ErrorTexts.h"
#include "base/TRegistroUsuario.h"
#include "charts/photos/Geotagging.h"
#include "charts/photos/TFotos.h"
#include "commands/Commands.h"
#include "document/KeepAside.h"
#include "document/folders/TManagerFilesMain.h"
#include "elements/fields/TValCampo.h"
#include "files/folders/FreeNames.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/FileStamps.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"
#include "waypoints/TBaliza.h"
#include "waypoints/TBalizas.h"

namespace {

// Some of it couldn't be read, or it belongs to another program: who writes over it is asked before.
bool HoldsMoreThanWasRead(const TBalizas& file) {
    return file.bits.nuevo && TFitxUtils::Verifica_Existencia_Archivo(file.nombre);
}

bool IsPlaceholder(const TBalizas& file) { return !file.Numero() && !file.nombre.strlen(); }

// Fills an empty setting with the default name as a side effect. A file with the short language
// name added is preferred if it exists; otherwise the plain name is returned, whether or not there
// is such a file.
TStringNomFitx ActiveFileName() {
    auto& setting = Config->Balizas.Name_Active_WPT_File;
    if (!setting.d_str().strlen()) setting = "Waypoints.wpt";
    TStringNomFitx name = setting.d_str();
    name.Set_Path(Config->GetDirWpts());
    TStringNomFitx translated = name;
    translated.StrcatNom(DString("_") << TIdiomaDef::NomCurtIdioma2());
    return TFitxUtils::Verifica_Existencia_Archivo(translated) ? translated : name;
}

// Depth first, nested sets included, in member order. ActiveIn and SetActiveIn count by this
// order, so it must be the same for both.
std::vector<TBalizas*> ListsOf(TElementoGPS& file) {
    if (auto* list = dynamic_cast<TBalizas*>(&file)) return {list};
    std::vector<TBalizas*> lists;
    for (int i = 0; file.Tipo() == OBJ_ElementSet && i < file.Numero(); i++)
        if (TElementoGPS* const member = file.ElemN(i))
            std::ranges::copy(ListsOf(*member), std::back_inserter(lists));
    return lists;
}

}  // namespace

TVecBalizas::TVecBalizas(TElementoGPS* parent, bool)
    : CollectionOf(OBJ_WaypointSet, parent), folder(std::make_unique<TManagerFilesWpts>(this)) {
    nombre = "Balizas";
    folder->opciones_carga = "/mayrun";
}

TVecBalizas::~TVecBalizas() = default;

int TVecBalizas::Anyade(TBalizas& file, DString&, int position, bool own) {
    if (own) file.SetPadre(this);
    const int added = list.Anyade(file, position, own);
    // Saca_Hijo left this mark on the active file; it is cleared as it is read, so the file
    // becomes active again once, when it returns.
    if (std::exchange(file.wasActive, false)) Set_Active(&file);
    return added;
}

bool TVecBalizas::Anyade_Archivo_Balizas(TBalizas& file) {
    DString message;
    return Pos_WPTs(file.nombre) < 0 && Anyade(file, message) >= 0;
}

bool TVecBalizas::HayWpts() const {
    for (const TBalizas& file : list)
        if (!IsPlaceholder(file)) return true;
    return false;
}

// ---- The active file

TBalizas* TVecBalizas::Active() const { return list.Find(active_); }

void TVecBalizas::Set_Active(TBalizas* file) {
    active_ = file;
    if (file) file->bits.autoguardar = !HoldsMoreThanWasRead(*file);
}

// Counts from 1, with 0 for none: the second of three lists gives 2.
int TVecBalizas::ActiveIn(TElementoGPS& file) const {
    const std::vector<TBalizas*> lists = ListsOf(file);
    const auto found = std::ranges::find(lists, Active());
    return found == lists.end() ? 0 : int(found - lists.begin()) + 1;
}

void TVecBalizas::SetActiveIn(TElementoGPS& file, int number) {
    const std::vector<TBalizas*> lists = ListsOf(file);
    // A number beyond the end picks the last list: 5 with three lists gives index 2. With 0 the
    // active file stays.
    if (number > 0 && !lists.empty()) Set_Active(lists[std::min(size_t(number), lists.size()) - 1]);
}

// Opens nothing: the usual file counts only if it is listed, and without that setting the first
// file is taken. A negative position fails Existe and yields null.
const TBalizas* TVecBalizas::OpenForNew() const {
    if (Active()) return Active();
    const int i = Config->Balizas.Use_Active_WPT_File ? Pos_WPTs(ActiveFileName()) : 0;
    return Existe(i) ? &list[i] : nullptr;
}

// Makes active only the file that OpenForNew would have named, so a waypoint put elsewhere changes
// nothing.
void TVecBalizas::HasTakenNew(const TElementoGPS* file) {
    if (Active() || !file || file != OpenForNew() || IsMemberOfSet(*file)) return;
    Set_Active(list.Find(file));
}

void TVecBalizas::WasOpened(const TElementoGPS* file) {
    if (!Config->Balizas.Use_Active_WPT_File || Active() || !file || IsMemberOfSet(*file)) return;
    if (file->nombre == ActiveFileName()) Set_Active(list.Find(file));
}

// When the usual file is a member of a saved, unchanged set, the setting moves to a free name
// beside it, so that the next ActiveFileName no longer leads into the set.
void TVecBalizas::LeaveActiveFileToSet() {
    const TStringNomFitx name = ActiveFileName();
    const int i = Pos_WPTs(name);
    if (i < 0 || !IsMemberOfSet(list[i]) || !TFitxUtils::Verifica_Existencia_Archivo(name)) return;
    const TElementoGPS* const set = list[i].GetPersistentElem();
    if (!set || set->bits.nuevo || set->Modificado()) return;
    const TStringNomFitx next = FreeNameBeside(name, PtrIdiomaDef->DudazUZI[20204]);  // "new"
    Config->Balizas.Name_Active_WPT_File = next.nom_fitx_ext().c_str();
}

// The setting keeps a name without folder, which ActiveFileName puts into the waypoint folder;
// hence only a file from that same folder can be kept.
void TVecBalizas::KeepNameOfActive() const {
    const TBalizas* const active = Active();
    const TStringNomFitx usual = ActiveFileName();
    if (active && !IsMemberOfSet(*active) && !(active->nombre == usual) && MismoPath(active->nombre, usual) &&
        TFitxUtils::Verifica_Existencia_Archivo(active->nombre))
        Config->Balizas.Name_Active_WPT_File = active->nombre.nom_fitx_ext().c_str();
}

// Expects a name that isn't listed yet. A missing file gives an empty list with that name. After a
// failed or partial read the name is kept only if KeepUnreadableFileAside agrees; otherwise the
// list gets a free name beside it.
TBalizas& TVecBalizas::OpenActiveFile(const TStringNomFitx& name) {
    auto file = std::make_unique<TBalizas>(this);
    DString error;
    bool writable = true;
    FileStamps::Remember(name);
    // A note tells of lines that were passed over: saving would lose them.
    if (TFitxUtils::Verifica_Existencia_Archivo(name) &&
        (!file->Lee(name, error, nullptr) || (file->bits.nuevo && error.strlen()))) {
        writable = KeepUnreadableFileAside(name, error);
        file->bits.modificado = file->Numero() > 0;
    }
    file->nombre = writable ? name : FreeNameBeside(name, PtrIdiomaDef->DudazUZI[20204]);  // "new"
    Anyade(*file, error);
    return *file.release();
}

TBalizas* TVecBalizas::Abre_Baliza_Active() {
    if (Active()) return Active();
    const TStringNomFitx name = ActiveFileName();
    const int listed = Pos_WPTs(name);
    TBalizas& file = listed >= 0 ? list[listed] : OpenActiveFile(name);
    // Must come before Set_Active, which reads this bit. For a file just opened, OpenActiveFile
    // has already dealt with unread content; a listed one keeps the bit while the disk holds more.
    if (listed < 0 || !HoldsMoreThanWasRead(file)) file.bits.nuevo = false;
    Set_Active(&file);
    return &file;
}

// Prefers a visible file, then the first one, and turns to the active one only when the list is
// empty. The first two cases leave the active file as it is.
TBalizas* TVecBalizas::BalizasUserC() {
    for (TBalizas& file : list)
        if (file.bits.visible) return &file;
    for (TBalizas& file : list) return &file;
    return Abre_Baliza_Active();
}

// `message` is set only if files are open, none is active and the setting asks for the usual file;
// without that setting the first file becomes active.
TBalizas* TVecBalizas::BalizasUserA(DString& message) {
    if (!Existe(0) || Active()) return Abre_Baliza_Active();
    if (Config->Balizas.Use_Active_WPT_File) {
        message = PtrIdiomaDef->Menu[327];                      // "New waypoints go into %s"
        message.Sustituye("%s", Abre_Baliza_Active()->nombre);  // others may have that name elsewhere
    } else {
        Set_Active(&list[0]);
    }
    return Active();
}

bool TVecBalizas::Saca_Hijo(TElementoGPS& child) {
    if (TBalizas* const file = &child == active_ ? Active() : nullptr) file->wasActive = true;
    if (&child == active_) active_ = nullptr;
    return CollectionOf::Saca_Hijo(child);
}

void TVecBalizas::Destroying(TElementoGPS* e) {
    if (e == active_) active_ = nullptr;
    CollectionOf::Destroying(e);
}

// ---- All files

bool TVecBalizas::Incre_Extremos_B(TRectCoord& area, bool withActive) {
    bool any = false;
    for (TBalizas& file : list)
        if (IsShown(file) && (withActive || &file != active_)) any |= file.Incre_Extremos(area);
    return any;
}

// Distances are negative for what lies behind.
bool TVecBalizas::Busca_Proximidad(const TPuntoCoord& position, float course, float speed, float& distance,
                                   VectorS<TBaliza*>& found) {
    const int first = found.Numero();
    bool cameraFirst = false;
    distance = -1;
    for (TBalizas& file : list) {
        const int nearestOfFile = found.Numero();
        float own = -1;
        if (!file.Busca_Proximidad(position, course, speed, own, found)) continue;
        // Radar files beat others at any distance, and among equals the smaller absolute distance
        // wins. An ordinary 30 gives way to a radar -80, that to a radar 50, and an ordinary 10
        // then changes nothing.
        const bool isNearer =
            file.IsRadar() == cameraFirst ? std::abs(own) < std::abs(distance) : !cameraFirst;
        // The first hits are taken without comparison, since `distance` still holds the -1 of the
        // start.
        if (nearestOfFile != first && !isNearer) continue;
        found.Swap(first, nearestOfFile);
        distance = own;
        cameraFirst = file.IsRadar();
    }
    return found.Numero() > first;
}

// ---- In the data tree

int TVecBalizas::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    if (p && p->tipo != OBJ_WaypointFile && p->tipo != OBJ_None) return 0;
    for (TBalizas& file : list)
        if (!IsPlaceholder(file) && (!onlyGeocaches_ || file.IsGeoCache())) children.Anyade(file);
    return children.Numero();
}

bool TVecBalizas::TieneHijos() const { return Numero() > 1 || (Existe(0) && list[0].nombre.strlen()); }

TDibIG* TVecBalizas::GetIcon(int& index, TStringNomFitx& file) {
    constexpr int kWaypointFilesIcon = 29;
    index = kWaypointFilesIcon;
    file = "";
    return nullptr;
}

bool TVecBalizas::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return folder->Busca_Elemento_GPS(e) || CollectionOf::Busca_Elemento_GPS(e);
}

bool TVecBalizas::Aceptas_Drag(TElementoGPS& e, bool copy) {
    switch (e.Tipo()) {
        case OBJ_WaypointFile:
            return true;
        case OBJ_Layer:
        case OBJ_Route:
        case OBJ_PhotoFolder:
        case OBJ_TrackPoint:
            return copy;
        case OBJ_TrackSection:
            return copy && Registro.EsVarnoGPS_Ulsen();
        case OBJ_Waypoint:
            // With more files it would be unclear which takes the waypoint; Inserta_Hijo refuses
            // it then, too.
            return Numero() < 2;
        default:
            return false;
    }
}

bool TVecBalizas::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    if (auto* file = dynamic_cast<TBalizas*>(&child)) {
        if (p.copia) return false;
        // Dropped before the position is cut to the count: position 1 beside a lone placeholder
        // becomes 0.
        if (Numero() == 1 && Existe(0) && IsPlaceholder(list[0])) Elimina(0);
        if (!file->nombre.strlen()) file->Set_Default_New_Name();
        return Anyade(*file, error, std::min(p.pos, Numero())) >= 0;
    }
    if (const auto* photos = dynamic_cast<TFotos*>(&child); photos && p.copia) {
        std::unique_ptr<TBalizas> file = WaypointsOfPhotos(*photos);
        if (!file->Numero()) return Fail(error, PtrIdiomaDef->Fotos[21704]);  // "No photo of this..."
        TParamsInsertaHijo itself{.pos = p.pos};
        // Released only after it was inserted; on failure the unique_ptr frees it.
        return Inserta_Hijo(*file, itself, error) && (p.copied = file.release());
    }
    const TTipoObjetoGPS kind = child.Tipo();
    if ((kind != OBJ_Waypoint && kind != OBJ_Polyline && kind != OBJ_TrackPoint) || Numero() > 1)
        return false;
    // A single waypoint needs a list to go into; a nameless one is made and marked as changed.
    if (!Numero()) {
        Anyade(*new TBalizas(this), error);
        list[0].TeModifique();
    }
    return list[0].Inserta_Hijo(child, p, error);
}

bool TVecBalizas::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    value.texto = "";
    value.valor = 0;
    return MemoryField(field, value, p);
}

int TVecBalizas::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    constexpr unsigned kShortMenu = 0x040;
    if (WantsNoMenu(flags)) return 0;
    menu.Anyade_Comanda(CMD_NewWaypointFile);
    if (flags & kShortMenu) {
        menu.Anyade_Comanda(CMD_NewWaypoint);
        return 1;
    }
    for (const TComandasVarnoGPS command :
         {CMD_OpenWaypoints, CMD_CloseAllWaypoints, CMD_Properties, CMD_Separator})
        menu.Anyade_Comanda(command);
    AddRecentFiles(menu, "W");
    return 1;
}

bool TVecBalizas::SetMenuRaro(TVectorComandas& menu, const DString& title, const DString& options,
                              bool submenu) const {
    return Existe(0) ? list[0].SetMenuRaro(menu, title, options, submenu)
                     : TElementoGPS::SetMenuRaro(menu, title, options, submenu);
}
