// The waypoint file as an element: copies, new waypoints, fields and menus.
#include "waypoints/TBalizas.h"

#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/attachments/TContenedorManager.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TCamposXML.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/FileTypes.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"
#include "waypoints/WaypointTexts.h"
#include "waypoints/WaypointTools.h"
#include "waypoints/files/WaypointLines.h"

namespace {

constexpr int kTreeIcon = 4, kActiveTreeIcon = 27;

// Both the natural name and the question about the projection rest on this list, so an extension
// added here changes the two.
bool IsDrawingFormat(const TStringNomFitx& file) {
    return std::ranges::any_of(std::array{"DGN", "DXF", "SHP", "DWG"},
                               [&](const char* e) { return file.es_extension(e); });
}

// Which hold little more than names and places.
bool IsForOthers(const TStringNomFitx& file) {
    return file.es_extension("KML") || file.es_extension("KMZ") || file.es_extension("UPT");
}

}  // namespace

// `kind` matters later: a list of kind TB_TrackOrRoute never gets a default file name, see
// Set_Default_New_Name.
TBalizas::TBalizas(TElementoGPS* parent, ETipoBalizas itsKind) : TBalizasBase(OBJ_WaypointFile, parent) {
    kind = itsKind;
    bits.visible = true;
}

TBalizas::~TBalizas() = default;

// Leaves `kind`, `ownIcon` and the two texts for the owner as they were. With the name gone, the
// next TeModifique makes up a new one, unless the list is read-only or belongs to a track or
// route.
void TBalizas::Vacia() {
    TBalizasBase::Vacia();
    nombre = "";
    readFromOzi = false;
    database.reset();
    // These are bare pointers that are only compared. A new waypoint at the address of an old one
    // would pass for it, so they go together with the contents.
    lastNear.clear();
}

// `database`, `kind` and `wasActive` aren't assigned here. `ownIcon` is shared, as the symbol
// cache owns it. `lastNear` is cleared and not copied, because the other's pointers lead to the
// other's waypoints.
TBalizas& TBalizas::operator=(const TBalizas& other) {
    if (this == &other) return *this;
    CopyContents(other);
    nombre = other.nombre;
    bits.nuevo = other.bits.nuevo;
    readFromOzi = other.readFromOzi;
    ownIcon = other.ownIcon;
    firstText = other.firstText;
    secondText = other.secondText;
    lastNear.clear();
    // Has to come after the name is set: with an empty `nombre` it would number a new file name.
    TeModifique();
    return *this;
}

// The tag in `p.tipo` is all that vouches for the cast, so whoever sets it to OBJ_WaypointFile
// must pass a TBalizas as `destino`.
bool TBalizas::Clonate(TParamsClonate& p) const {
    if (p.tipo != OBJ_WaypointFile) return false;
    auto& copy = *static_cast<TBalizas*>(p.destino);
    copy = *this;
    if (p.all) return true;
    // operator= doesn't assign these two itself; they follow only when `all` is off.
    copy.isFile = isFile;
    copy.bits.visible = bits.visible;
    return true;
}

void TBalizas::Devora(TBalizas& other) {
    TakeAll(other);
    // Attachments aren't merged: if this list has its own, the other keeps its container and only
    // the waypoints change hands.
    if (Contenedor || !other.Contenedor) return;
    Contenedor = std::move(other.Contenedor);
    // The container still names the other list as its parent, which may be deleted after this.
    Contenedor->SetPadre(this);
}

void TBalizas::TeModifique(TeModifiqueParam* p) {
    TBalizasBase::TeModifique(p);
    groundDue = 1;
    // A list that may be written gets its name on its first change, so one that was just made or
    // emptied needs no separate call. A read-only one stays without.
    if (!nombre.strlen() && !bits.solo_lectura) Set_Default_New_Name();
}

void TBalizas::Set_Default_New_Name() {
    if (kind == TB_TrackOrRoute) return;
    TStringNomFitx pattern;
    // The "%d" stays in the pattern as it is; SetNewNameAutoNumeric puts the number there.
    pattern.Set_Path_y_Fitx(Config->GetDirWpts(), DString(WT_DefaultFileName.c_str()) << "%d.wpt");
    SetNewNameAutoNumeric(pattern);
}

bool TBalizas::UnLoad() { return DeleteElement(this, true); }

// ---- Its waypoints

bool TBalizas::Contiene(const TBaliza& waypoint) const {
    // Waypoints are equal when their names are, so one at another place with the same name counts
    // too.
    for (const TBaliza& own : *this)
        if (own == waypoint) return true;
    return false;
}

bool TBalizas::Contiene_Diferente(const TBaliza& waypoint) const {
    // Comparing addresses first leaves out the waypoint itself, so a listed one can be checked for
    // a namesake.
    for (const TBaliza& own : *this)
        if (&own != &waypoint && own == waypoint) return true;
    return false;
}

bool TBalizas::Contiene(const TBalizasBase& other) const {
    // Looks names up in a set rather than running through this list for each waypoint of the
    // other. The views point into the names of the waypoints, which mustn't change meanwhile.
    // Duplicates count once: a list with A and B contains one with A, A. An empty `other` is
    // always contained.
    std::unordered_set<std::string_view> names;
    for (const TBaliza& own : *this) names.insert(own.nombre.View());
    for (const TBaliza& waypoint : other)
        if (!names.contains(waypoint.nombre.View())) return false;
    return true;
}

// An empty `symbol` counts as none, and the one in the settings is taken. The waypoint returned
// belongs to the list; don't delete it.
TBaliza* TBalizas::NuevaBalizaDefault(IDCcoord& dc, const TPuntoCoord& position, const char* symbol) {
    TBaliza& waypoint = Anyade();
    waypoint.Coord = position;
    Set_Nombre_porDefecto(waypoint);
    waypoint.SetSubString(TBaliza::Symbol,
                          symbol && *symbol ? DString(symbol) : Config->Balizas.Simbolo.d_str());
    waypoint.Pinta(dc);
    return &waypoint;
}

int TBalizas::Click_Edit(TPuntoCoord& position, long long& index, TElementoGPS* model, DString& error,
                         unsigned short) {
    error = "";
    auto waypoint = std::make_unique<TBaliza>();
    TParamsClonate clone{OBJ_Waypoint, waypoint.get()};
    // Only a waypoint can serve as model; anything else, or a failed copy, gives a default one.
    // With a good model `position` isn't used, as the copy brings its own.
    if (!model || model->Tipo() != OBJ_Waypoint || !model->Clonate(clone)) {
        waypoint->Coord = position;
        Set_Nombre_porDefecto(*waypoint);
        waypoint->SetSubString(TBaliza::Symbol, SymbolOfNewRoutePoints());
    }
    // Taken before the insertion, which changes both the count and `index`.
    const bool atCount = index == Numero();
    // The new one goes right behind `index`. With 5 waypoints, -1 puts it at 0, 2 at 3, and 4 or
    // more at 5, the end. In an empty list both limits are -1, which gives 0. The list takes the
    // object itself, hence release().
    index = Anyade(*waypoint.release(), int(std::clamp<long long>(index, -1, Numero() - 1)) + 1);
    // False for a waypoint that went to the front, and also when `index` came in equal to the old
    // count, though the waypoint is added in both cases.
    return index > 0 && !atCount;
}

bool TBalizas::Asocia_Icono(const TDibIGyMask& icon, long long index, const TPuntoCoord& position) {
    // Only a negative index makes a new waypoint here; an icon for an existing one is refused.
    if (index >= 0) return false;
    TBaliza& waypoint = Anyade();
    waypoint.Coord = position;
    return waypoint.Asocia_Icono(icon, -1, position);
}

// Everything but the name comes from the first waypoint; the names are joined, as in "A,B,C". With
// an empty list `all` stays untouched.
void TBalizas::Crea_WPT_ParaEditProts(TBaliza& all) const {
    if (!Numero()) return;
    all = (*this)[0];
    for (int i = 1; i < Numero(); i++) all.nombre.Texto() << "," << (*this)[i].nombre;
}

void TBalizas::Set_Nombre_Altura_Brauniger() {
    for (TBaliza& waypoint : *this) waypoint.Set_Nombre_Altura_Brauniger();
}

// ---- Its file

TStringNomFitx TBalizas::Get_Nom_Guardar_Como() const {
    // Works on a copy, so the element keeps its own name until it is really saved.
    TStringNomFitx name = nombre;
    const bool onlyRead =
        name.es_extension("LOC") || name.es_extension("MRK") || PlugInFormats.EsFicheroWpts(name);
    if (onlyRead) name.Cambia_Ext("wpt");
    // LostInWaypointFile gives a text when something wouldn't fit in a file of that name. WPT is
    // tried first, then GPX, which is the last resort and isn't checked again. A GPX that would
    // lose something thus turns into WPT, and back into GPX if WPT loses something as well.
    if (LostInWaypointFile(*this, name).strlen()) name.Cambia_Ext("WPT");
    if (LostInWaypointFile(*this, name).strlen()) name.Cambia_Ext("GPX");
    return name;
}

bool TBalizas::NombreElemNatural() const { return !IsDrawingFormat(nombre) && !IsForOthers(nombre); }

bool TBalizas::RequierePreguntarProy(const TStringNomFitx& file) const {
    return IsDrawingFormat(file) || file.es_extension("CSV");
}

void TBalizas::Lista_Todos_Archivos(VectorS<TStringNomFitx>& main, VectorS<TStringNomFitx>& attached) {
    main.Anyade(nombre);
    // For this format the file stands alone in the list: neither its own attachments nor those of
    // its waypoints are added.
    if (nombre.es_extension("bwpt")) return;
    if (Contenedor) Contenedor->Lista_Todos_Archivos(main, attached);
    for (TBaliza& waypoint : *this)
        if (waypoint.Contenedor) waypoint.Contenedor->Lista_Todos_Archivos(main, attached);
}

size_t TBalizas::MemoriaUsada() {
    size_t bytes = sizeof *this + firstText.strlen() + secondText.strlen() +
                   (Contenedor ? Contenedor->MemoriaUsada() : 0);
    for (TBaliza& waypoint : *this) bytes += waypoint.MemoriaUsada();
    return bytes;
}

// ---- In the tree

TDibIG* TBalizas::GetIcon(int& index, TStringNomFitx& file) {
    // With a symbol of its own the list returns that picture and its file, and `index` isn't set.
    // Otherwise the result is null and `index` tells the icon: 27 for the active element of its
    // parent, 4 for others.
    if (!ownIcon) index = padre && padre->IsActiveElem(*this) ? kActiveTreeIcon : kTreeIcon;
    file = ownIcon ? ownIcon->nom_fitx.c_str() : "";
    return ownIcon;
}

TStringNomFitx TBalizas::GetPathIcons() {
    return TCacheBMP::GetFitxZipSymbols(Config->Directorios.IconosBalizas_Combo_2.d_str());
}

int TBalizas::Dragable(int, int) { return IsFile() ? DragMoves : DragCopies; }
int TBalizas::PuedeCopiarCortarPegarBorrar() { return AllEditCommands; }

// Track points, photos and track sections can only be copied in, never moved, since they would
// have to leave their owner. A list can't be dropped on itself.
bool TBalizas::Aceptas_Drag(TElementoGPS& e, bool copy) {
    switch (e.Tipo()) {
        case OBJ_Waypoint:
        case OBJ_WaypointFile:
        case OBJ_AttachedFile:
        case OBJ_Multiple:
            return &e != this;
        case OBJ_TrackPoint:
        case OBJ_Photo:
            return copy;
        case OBJ_TrackSection:
            return copy && Registro.EsVarnoGPS_Ulsen();
        default:
            return false;
    }
}

// ---- Fields

void TBalizas::Obten_Campos_Props(TCampos& fields) {
    // A definition in the XML comes first; the fields below are used only when it has none. Either
    // way the subfields are expanded at the end.
    if (!CamposXML.Obten_Campos_Props(fields, OBJ_WaypointFile, -1, nullptr)) {
        fields.Anyade(CAMPO_WaypointsFile);
        fields.Anyade(CAMPO_WaypointsCount);
        if (Numero()) fields.Anyade(CAMPO_WaypointsGroup);
        fields.Anyade(CAMPO_WaypointAttachedFiles);
    }
    InflaSubCampos(fields);
}

bool TBalizas::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    // Cleared first, because the cases fill in only what they have. Those that break go on to
    // Prepara_String_Campo for their text; those that return skip it.
    ClearValue(value);
    switch (field) {
        case CAMPO_WaypointAttachedFiles:
            if (Contenedor) value.texto = Contenedor->Descripcion();
            value.objeto = Contenedor.get();
            return true;
        case CAMPO_WaypointsName:
            return TElementoGPS::Retorna_Val_Campo_Global2(CAMPO_FileName, value, p);
        case CAMPO_WaypointsFile:
            return TElementoGPS::Retorna_Val_Campo_Global2(CAMPO_Name, value, p);
        case CAMPO_WaypointsCount:
            value.valor = Numero();
            break;
        case CAMPO_WaypointsVisible:
            value.valor = bits.visible;
            break;
        case CAMPO_WaypointsDatabaseName:
            if (database) value.texto = database->nombre.nom_fitx_ext();
            break;
        case CAMPO_ElementMemoryInUse:
            value.valor = double(MemoriaUsada());
            value.texto << MemoriaUsada();
            break;
        default:
            return TBalizasBase::Retorna_Val_Campo_Global2(field, value, p);
    }
    Prepara_String_Campo(field, value, p);
    return true;
}

bool TBalizas::Campo_Global_Editable(TEnumCampo field) const {
    // These two refusals come before the tests below, so no later yes can override them.
    if (bits.solo_lectura || field == CAMPO_WaypointsGroup) return false;
    return IsListWideField(field) || field == CAMPO_WaypointsVisible || field == CAMPO_FileName ||
           field == CAMPO_WaypointAttachedFiles || TElementoGPS::Campo_Global_Editable(field);
}

bool TBalizas::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) {
    if (bits.solo_lectura) return false;
    if (field != CAMPO_WaypointsVisible) return TBalizasBase::Modifica_Campo_Global2(field, value, error);
    // Only the lowest bit counts: 1 shows the list, 0 and 2 hide it. TeModifique isn't called, as
    // the contents stay the same.
    bits.visible = value.AsInteger() & 1;
    return true;
}

TElementoGPS* TBalizas::Retorna_Val_Campo_Elemento(TEnumCampo field) {
    if (field == CAMPO_WaypointAttachedFiles)
        return TContenedorManager::GetGlobalContenedorManager(this, !bits.solo_lectura);
    return TElementoGPS::Retorna_Val_Campo_Elemento(field);
}

// ---- Menus

void TBalizas::Anyade_Submenu_OrderBy(TVectorComandas& menu) const {
    TCampos fields;
    fields.Anyade(CAMPO_None, WT_Unsorted.c_str());
    for (TEnumCampo field : {CAMPO_WaypointName, CAMPO_WaypointDescription, CAMPO_WaypointSymbolName,
                             CAMPO_WaypointDistance, CAMPO_WaypointDate})
        fields.Anyade(field);
    // The first waypoint with GPX extensions decides which extra fields are offered for sorting;
    // those after it aren't looked at.
    for (const TBaliza& waypoint : *this)
        if (const char* extensions =
                waypoint.Contenedor ? waypoint.Contenedor->GetExtensionsGPX() : nullptr) {
            CamposXML.Obten_Campos_Props_PorOrdenarWpts(fields, OBJ_Waypoint, -1, extensions);
            break;
        }
    menu.Anyade_Submenu_Sort(fields);
}

void TBalizas::Anyade_Submenu_SecondLine(TVectorComandas& menu) {
    menu.Anyade_Comanda(CMD_SecondLineOfNames);
}

bool TBalizas::SetMenuRaro(TVectorComandas& menu, const DString& title, const DString& options,
                           bool submenu) const {
    // strstr gives a position, below 0 when the text isn't there. Menus without that option are
    // left to the base.
    if (options.strstr("+sortby") < 0) return TElementoGPS::SetMenuRaro(menu, title, options, submenu);
    TVectorComandas sorting(title, 1);
    Anyade_Submenu_OrderBy(sorting);
    menu.Anyade(sorting, submenu);
    return true;
}

int TBalizas::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    // The order of these tests matters: the first flag that fits ends the method, and the full
    // menu below is only for calls with none of them.
    if (flags & CME_OnlyElement2) return menu.Anyade_Comanda(CMD_Properties, true), true;
    if (flags & CME_OnlyElement) return false;
    if (flags & +MenuOfListRow) return Anyade_Submenu_OrderBy(menu), false;
    if (flags & +MenuOfNewItems)
        return AddCommands(menu, {CMD_NewWaypointFile, CMD_NewWaypoint, CMD_ZoomToThisPoint}), true;

    AddCommands(menu, {CMD_ZoomToThisPoint, CMD_Separator, CMD_Properties});
    // Filled on the side and hung into `menu` further down. What goes straight into `menu`
    // meanwhile, such as the submenu for a list that isn't a file, therefore stands above "File".
    TVectorComandas file;
    // A new file has nothing on disk to write over yet, so it only gets "save as".
    if (IsFile() && !bits.nuevo) file.Anyade_Comanda(CMD_SaveWaypoints);
    file.Anyade_Comanda(CMD_SaveWaypointsAs);
    IsFile() ? file.Anyade_Comanda(CMD_CloseWaypoints) : Anyade_Submenu_SubItem_Conjunto(menu);
    AddCommands(file, {CMD_Rename, CMD_MakeActiveWaypointFile});
    if (IsFile()) file.Anyade_Comanda(CMD_DeleteFromDisk);
    if (padre && padre->IsActiveElem(*this)) file.Anyade_Comanda(CMD_EmptyFolder);
    menu.Anyade_Popup(PtrIdiomaDef->Menu[306], file, SUBMENU_File);  // "File"
    if (!bits.solo_lectura) menu.Anyade_Comanda(CMD_NewWaypoint);
    AddCommands(menu, {CMD_Separator, CMD_ListOfWaypoints, CMD_Separator});
    Anyade_Command_Popup_SendTo(menu, this, OBJ_None);
    menu.Anyade_Comanda(CMD_Separator);
    if (!(flags & CME_Tree)) return true;
    Anyade_Submenu_OrderBy(menu);
    Anyade_Submenu_SecondLine(menu);
    return true;
}
