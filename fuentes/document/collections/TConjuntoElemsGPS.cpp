/*
 * Holds tracks, routes, waypoint lists and further sets as the owned members of one set, and
 * mirrors them in the document's collections. Whatever comes in is put into members_ and then
 * passes through Adopt, which ends in Show; Hide is the way back out of the collections. A nested
 * set is not shown itself: Join hands it the document, and it does the same for its own members.
 * Reading runs from Lee through LeeEx to InsertaElems, writing through GravateComo. Saving a
 * member of a set that is a file saves the whole set.
 */
#include "document/collections/TConjuntoElemsGPS.h"

#include <algorithm>

#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/FileCollection.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/RelativeLinks.h"
#include "formats/SportNames.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"

namespace {

constexpr TEnumCampo kSummedFields[] = {CAMPO_WaypointsCount, CAMPO_TracksNumberOfTracks,
                                        CAMPO_TracksNumberOfPoints, CAMPO_TrackDistanceWithClimbs};

TConjuntoElemsGPS* AsSet(TElementoGPS& e) { return dynamic_cast<TConjuntoElemsGPS*>(&e); }

void SetOwnFile(TElementoGPS& e, bool own) {
    if (auto* list = dynamic_cast<TBalizasBase*>(&e)) list->isFile = own;
}

}  // namespace

TConjuntoElemsGPS::TConjuntoElemsGPS(TElementoGPS* parent) : TElementoGPS(OBJ_ElementSet, parent) {
    nombre = "Profiles";
}

TConjuntoElemsGPS::TConjuntoElemsGPS(TElementoGPS* parent, TDatos_VarnoGPS& document)
    : TConjuntoElemsGPS(parent) {
    document_ = &document;
}

// The qualified call names this class's Vacia, since a destructor dispatches no further down.
// Members leave the collections before they are deleted.
TConjuntoElemsGPS::~TConjuntoElemsGPS() { TConjuntoElemsGPS::Vacia(); }

// True right below the root, and also where no set lies above. If the root holds an outer set and
// that an inner one, the outer is a file and the inner is not; the parentless set in ReadAgain
// counts as a file.
bool TConjuntoElemsGPS::IsFile() const {
    const auto* above = dynamic_cast<const TConjuntoElemsGPS*>(padre);
    return !IsRoot() && (!above || above->IsRoot());
}

// ---- Members

void TConjuntoElemsGPS::Join(TDatos_VarnoGPS* document) {
    if (document == shownIn_) return;
    // Hide and Show both go by Document(), so the members must be hidden before shownIn_ changes
    // and shown after it.
    for (TElementoGPS& member : members_) Hide(member);
    shownIn_ = document;
    for (TElementoGPS& member : members_) Show(member);
}

void TConjuntoElemsGPS::Show(TElementoGPS& member) {
    if (TConjuntoElemsGPS* nested = AsSet(member))
        nested->Join(Document());
    else if (Document())
        Document()->Conjunto_Arbol_Anyade(member);
}

void TConjuntoElemsGPS::Hide(TElementoGPS& member) {
    if (TConjuntoElemsGPS* nested = AsSet(member))
        nested->Join(nullptr);
    else if (Document())
        Document()->Conjunto_Arbol_Cierra(member);
}

// Parent, file flag and name are settled before Show, so that the document meets a finished
// member. A nameless member gets the set's file name; one with a name keeps it.
void TConjuntoElemsGPS::Adopt(TElementoGPS& member) {
    member.SetPadre(this);
    SetOwnFile(member, false);
    if (!member.nombre.strlen()) member.nombre = nombre.nom_fitx_ext();
    Show(member);
}

void TConjuntoElemsGPS::Vacia() {
    for (int i = members_.Numero(); i-- > 0;)
        if (members_.Existe(i)) Hide(members_[i]);
    // members_ is already empty when the old vector dies at the end of this statement, so a
    // Destroying call from a dying member finds nothing to remove.
    std::exchange(members_, {});
}

// Each of them has it, but they may go, and others come with that of another file.
void TConjuntoElemsGPS::KeepHead(VectorP<TElementoGPS>& read) {
    for (const TElementoGPS& member : read) {
        if (around_) return;
        const auto* const list = dynamic_cast<const TBalizasBase*>(&member);
        const TItemXML* const document = list ? KeptGpx(*list, "gpx") : nullptr;
        if (!document) continue;
        around_ = std::make_unique<TBalizas>();
        KeepGpx(*around_, *document);
        around_->nombre = nombre;
    }
}

// The former members come back to the caller in `read`, hidden but not deleted; LeeEx lets them go
// with its local vector.
void TConjuntoElemsGPS::InsertaElems(VectorP<TElementoGPS>& read) {
    KeepHead(read);
    VectorP<TElementoGPS> former = std::exchange(members_, {});
    for (TElementoGPS& member : former) Hide(member);
    for (TElementoGPS& member : read) {
        if (auto* track = dynamic_cast<TVolGPS*>(&member)) GuessActivity(*track, nombre);
        members_.Anyade(member);
    }
    read.Vacia(false);
    read.Swap(former);
    for (TElementoGPS& member : members_) Adopt(member);
    TeGuarde();
}

void TConjuntoElemsGPS::AddSet(TConjuntoElemsGPS& set) {
    members_.Anyade(set);
    Adopt(set);
}

// Reads the file into a set without parent or document, so nothing gets shown, and picks the
// member by its place. With three members here and four in the file, or another kind at that
// place, the answer is null. Expects a direct member.
std::unique_ptr<TElementoGPS> TConjuntoElemsGPS::ReadAgain(const TElementoGPS& member) const {
    const int place = members_.Busca_Numero(&member);
    TConjuntoElemsGPS inFile(nullptr);
    if (DString unread; !IsFile() || bits.nuevo || !inFile.Lee(nombre, unread, nullptr)) return nullptr;
    if (inFile.Numero() != Numero() || inFile.members_[place].Tipo() != member.Tipo()) return nullptr;
    return std::unique_ptr<TElementoGPS>(inFile.members_.Eliminado_Objeto(place));
}

// The place is noted before the removal, so that the other lands exactly there. The set must be
// shown in a document, which takes the member over as a file of its own.
void TConjuntoElemsGPS::Exchange(TElementoGPS& member, std::unique_ptr<TElementoGPS> other) {
    const int place = members_.Busca_Numero(&member);
    members_.EliminaP_sinDelete(&member);
    SetOwnFile(member, true);
    DString error;
    Document()->Anyade_Objeto(&member, error);  // in its list it stays where it is, as the active one, too
    members_.Anyade(*other, place);
    Adopt(*other.release());
}

TConjuntoElemsGPS* TConjuntoElemsGPS::CreaNuevo() {
    auto* set = new TConjuntoElemsGPS(this);
    TStringNomFitx pattern;
    // "New set"
    pattern.Set_Path_y_Fitx(Config->GetDirVuelos(), DString(PtrIdiomaDef->Menu[412]) << " %d.gpx");
    // Named before AddSet: Adopt would give a nameless set the file name of its parent.
    set->SetNewNameAutoNumeric(pattern);
    set->bits.nuevo = true;
    AddSet(*set);
    return set;
}

bool TConjuntoElemsGPS::Aceptas_Drag(TElementoGPS& e, bool) {
    return !IsRoot() && (e.Tipo() == OBJ_Track || e.Tipo() == OBJ_Route || e.Tipo() == OBJ_WaypointFile);
}

// Of other files: the set's has no place for them.
constexpr TTipoObjetoGPS kPieces[] = {OBJ_Polyline, OBJ_Layer, OBJ_TrackSection, OBJ_AttachedFile};

// What becomes a waypoint goes into the list of them: the set's file has no other place for it.
TBalizas& TConjuntoElemsGPS::Waypoints() {
    for (TElementoGPS& member : members_)
        if (auto* list = dynamic_cast<TBalizas*>(&member)) return *list;
    auto* list = new TBalizas(this);
    members_.Anyade(*list);
    Adopt(*list);
    return *list;
}

bool TConjuntoElemsGPS::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    if (p.copia) return false;
    const TTipoObjetoGPS kind = child.Tipo();
    if (kind == OBJ_Waypoint || kind == OBJ_TrackPoint) {
        // The position counts members of the set, not waypoints in the list, so it is dropped.
        p.pos = -1;
        return !IsRoot() && Waypoints().Inserta_Hijo(child, p, error);
    }
    if (std::ranges::count(kPieces, kind)) return false;
    // A place past the end is cut: 7 in a set of three becomes 3, while -1 passes through.
    members_.Anyade(child, std::min(p.pos, Numero()));
    Adopt(child);
    SettleLinks(child, *this);
    TeModifique();
    return true;
}

// False unless it is a direct member. The child is not deleted and belongs to the caller
// afterwards.
bool TConjuntoElemsGPS::Saca_Hijo(TElementoGPS& child) {
    if (!members_.EliminaP_sinDelete(&child)) return false;
    Hide(child);
    FreeLinks(child, *this);
    if (!IsRoot()) {  // alone it has no file yet, and must never take the set's
        SetOwnFile(child, true);
        child.bits.nuevo = child.bits.modificado = true;
        child.bits.autoguardar = false;
    }
    TeModifique();
    return true;
}

// A member that somebody else has deleted: the collection that showed it is told too.
void TConjuntoElemsGPS::Destroying(TElementoGPS* e) {
    if (e->padre == this && members_.EliminaP_sinDelete(e)) {
        Hide(*e);
        TeModifique();
    }
    TElementoGPS::Destroying(e);
}

void TConjuntoElemsGPS::PreDelete() {
    if (!IsRoot()) Join(nullptr);
    TElementoGPS::PreDelete();
}

// ---- Searches

void TConjuntoElemsGPS::GetElementosTipo(TTipoObjetoGPS kind, VectorP<TElementoGPS>& found) {
    for (TElementoGPS& member : members_) {
        // A hidden set hides all below it. A nested set of the wanted kind is itself the find and
        // isn't searched.
        if (!member.bits.visible) continue;
        if (member.Tipo() == kind)
            found.Anyade(member);
        else if (TConjuntoElemsGPS* nested = AsSet(member))
            nested->GetElementosTipo(kind, found);
    }
}

TConjuntoElemsGPS* TConjuntoElemsGPS::GetPadre2(const TElementoGPS* e) {
    for (TElementoGPS& member : members_) {
        if (!member.bits.visible) continue;
        if (&member == e) return this;
        TConjuntoElemsGPS* nested = AsSet(member);
        if (TConjuntoElemsGPS* holder = nested ? nested->GetPadre2(e) : nullptr) return holder;
    }
    return nullptr;
}

void TConjuntoElemsGPS::Obten_Modificados(VectorP<TElementoGPS>& changed) {
    for (TElementoGPS& member : members_)
        if (member.Modificado()) changed.Anyade(member);
}

bool TConjuntoElemsGPS::Busca_Elemento_GPS(const TElementoGPS& e) const {
    if (&e == this || members_.Busca_Numero(&e) >= 0) return true;
    for (const TElementoGPS& member : members_)
        if (member.Busca_Elemento_GPS(e)) return true;
    return false;
}

void TConjuntoElemsGPS::Lista_Todos_Archivos(VectorS<TStringNomFitx>& main,
                                             VectorS<TStringNomFitx>& attached) {
    TElementoGPS::Lista_Todos_Archivos(main, attached);
    VectorS<TStringNomFitx> names;  // of members, which have no files
    for (TElementoGPS& member : members_) member.Lista_Todos_Archivos(names, attached);
}

// Without `p`, or with OBJ_None, the direct members are given as they are. With a kind, routes
// also pass as waypoint files, and sets of another kind are searched: one track here and two in a
// nested set give three.
int TConjuntoElemsGPS::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    for (TElementoGPS& member : members_)
        if (!p || p->tipo == OBJ_None || member.Tipo() == p->tipo ||
            (member.Tipo() == OBJ_Route && p->tipo == OBJ_WaypointFile))
            children.Anyade(member);
        else if (AsSet(member))
            member.ObtenHijos_Adv(children, p);
    return p ? children.Numero() : Numero();
}

bool TConjuntoElemsGPS::Incre_Extremos(TRectCoord& area) {
    bool any = false;
    // The |= evaluates its right side each time, so every visible member widens the area, not just
    // the first.
    for (TElementoGPS& member : members_)
        any |= bits.visible && member.bits.visible && member.Incre_Extremos(area);
    return any;
}

// ---- Its file

bool TConjuntoElemsGPS::GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                                    const char*) {
    VectorP<TElementoGPS> all(10, 10, false);
    if (around_ && name.es_extension("gpx")) {
        // Links depend on where the file lies, so they move from the old name, which exchange
        // hands out, to the new one.
        RelocateLinks(*around_, std::exchange(around_->nombre, name), name);
        all.Anyade(*around_);
    }
    // Nesting is lost in the file: a track beside a nested set of two routes is written as three
    // elements.
    const std::function<void(TConjuntoElemsGPS&)> collect = [&](TConjuntoElemsGPS& set) {
        for (TElementoGPS& member : set.members_)
            AsSet(member) ? collect(*AsSet(member)) : void(all.Anyade(member));
    };
    collect(*this);
    if (!TGestorGPXvarno().Guarda(name, all, error, monitor)) return false;
    if (IsFile() && name.es_extension("gpx")) nombre = name;  // others are exports
    return true;
}

TStringNomFitx TConjuntoElemsGPS::Get_Nom_Guardar_Como() const {
    TStringNomFitx name = nombre;
    name.Cambia_Ext("gpx");
    return name;
}

bool TConjuntoElemsGPS::Lee(const TStringNomFitx& name, DString& error, TMonitorProc* monitor) {
    return LeeEx(name, error, monitor, false, nullptr);
}

bool TConjuntoElemsGPS::LeeEx(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                              bool checkOnly, const char*) {
    if (checkOnly) return TGestorGPXvarno::Smell_GPX(name, OBJ_None);
    VectorP<TElementoGPS> read;
    // A failed read leaves name, head and members as they were.
    if (!TGestorGPXvarno().Lee(name, name, read, error, monitor)) return false;
    nombre = name;
    // Name and head come before InsertaElems: KeepHead copies the name and doesn't replace a head
    // that is there.
    around_ = nullptr;
    InsertaElems(read);
    return true;
}

// Members are saved with their set, so they are marked along with it. The root doesn't pass it on,
// since each set below it has its own file.
void TConjuntoElemsGPS::TeGuarde() {
    if (!IsRoot())
        for (TElementoGPS& member : members_) member.TeGuarde();
    TElementoGPS::TeGuarde();
}

bool TConjuntoElemsGPS::SaveElement(TElementoGPS* e) {
    // The root, nested sets and the set itself go the way of the base class.
    if (!IsFile() || e == this) return TElementoGPS::SaveElement(e);
    ElemsIO.Guarda_Elemento(*this);
    return true;
}

bool TConjuntoElemsGPS::UnLoad() {
    // Once closed the set may be gone, so its bits are touched only after a refusal.
    const bool closed = DeleteElement(this, 1);
    if (!closed) bits.visible = true;
    return closed;
}

// ---- In the data tree

TDibIG* TConjuntoElemsGPS::GetIcon(int& index, TStringNomFitx&) {
    constexpr int kSetsIcon = 44, kSetIcon = 45;
    index = IsRoot() ? kSetsIcon : kSetIcon;
    return nullptr;
}

void TConjuntoElemsGPS::Obten_Campos_Props(TCampos& fields) {
    if (!IsRoot()) fields.Anyade(CAMPO_Name);
    for (const TEnumCampo field : kSummedFields) fields.Anyade(field);
}

// Adds up the members, nested sets by their own sums. Tracks that don't answer are counted here:
// two with 300 and 200 points give 2 tracks and 500 points. Apart from the name, other fields
// yield false.
bool TConjuntoElemsGPS::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    if (field == CAMPO_Name) return TElementoGPS::Retorna_Val_Campo_Global2(field, value, p);
    if (std::ranges::find(kSummedFields, field) == std::end(kSummedFields)) return false;
    value.valor = 0;
    for (TElementoGPS& member : members_) {
        if (field == CAMPO_WaypointsCount && member.Tipo() == OBJ_Route)
            continue;  // its points are no waypoints
        TValCampo own;
        TParamsRetValCampo international{.internacional = true};
        if (member.Retorna_Val_Campo_Global2(field, own, international))
            value.valor += own.valor;
        else if (field == CAMPO_TracksNumberOfTracks && member.Tipo() == OBJ_Track)
            value.valor++;
        else if (field == CAMPO_TracksNumberOfPoints && member.Tipo() == OBJ_Track)
            value.valor += static_cast<TVolGPS&>(member).NumeroPuntos();
    }
    if (field == CAMPO_TrackDistanceWithClimbs)
        Prepara_String_Campo(field, value, p);
    else
        value.texto = value.AsInteger();
    return true;
}

int TConjuntoElemsGPS::PuedeCopiarCortarPegarBorrar() {
    constexpr int kCopyCutPaste = 7;  // its members
    return IsRoot() ? 0 : kCopyCutPaste;
}

int TConjuntoElemsGPS::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    if (IsRoot()) {
        for (const TComandasVarnoGPS command : {CMD_OpenWorkspace, CMD_NewWorkspace, CMD_CloseWorkspace})
            menu.Anyade_Comanda(command);
        FileCollection::AddRecentFiles(menu, "P");
        return 0;
    }
    for (const TComandasVarnoGPS command : {CMD_ZoomToThisPoint, CMD_Properties, CMD_SaveFile, CMD_SaveAs})
        menu.Anyade_Comanda(command);
    VectorP<TElementoGPS> waypoints(2, 2, false);
    GetElementosTipo(OBJ_WaypointFile, waypoints);
    if (waypoints.Numero()) menu.Anyade_Comanda(CMD_ListOfWaypoints);
    Anyade_Command_Popup_SendTo(menu, this, OBJ_None);
    menu.Anyade_Comanda(CMD_CloseFile);
    return 1;
}
