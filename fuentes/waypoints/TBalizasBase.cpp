// The list itself: its members, their order, and its place in the tree of elements.
#include "waypoints/TBalizasBase.h"

#include <string_view>
#include <unordered_set>

#include "base/Meanwhile.h"
#include "base/Platform.h"
#include "base/threads/TThreadZKV.h"
#include "canvas/PlainGround.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/SortElements.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "elements/lifetime/ElementLinks.h"
#include "elements/lifetime/TTablaLinksElemGPS.h"
#include "formats/RelativeLinks.h"
#include "formats/gpx/KeptGpx.h"
#include "geo/index/BoxIndex.h"
#include "polylines/convert/Conversions.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "settings/TConfig.h"
#include "waypoints/WaypointTools.h"

namespace {

// The order counts here: AnyadeSubCampos offers the first kFieldsInGroup of these as a group, so a
// field inserted among them pushes the twelfth out unless that number grows too.
constexpr TEnumCampo kListWideFields[] = {CAMPO_WaypointFont,
                                          CAMPO_WaypointIcon,
                                          CAMPO_WaypointTextColour,
                                          CAMPO_WaypointBackgroundColour,
                                          CAMPO_ProximityRadius,
                                          CAMPO_WaypointShowName,
                                          CAMPO_WaypointShowDescription,
                                          CAMPO_WaypointShowAltitude,
                                          CAMPO_WaypointShowSymbol,
                                          CAMPO_WaypointShowCircle,
                                          CAMPO_WaypointShowLink,
                                          CAMPO_WaypointZoomLevel,
                                          CAMPO_WaypointSymbolBackground,
                                          CAMPO_WaypointTextPosition};
constexpr size_t kFieldsInGroup = 12;  // the last two aren't shown there

constexpr int kAroundTheUser = 0;  // what distances are sorted from

// A photo, a polyline or a track's point with a logo, as a waypoint; null for others.
std::unique_ptr<TBaliza> WaypointFrom(TElementoGPS& e) {
    // It has no parent yet; Anyade sets that when the list takes it over.
    auto waypoint = std::make_unique<TBaliza>();
    if (e.Tipo() == OBJ_Polyline) {
        Exportar_Polilinea_a_WPT(static_cast<TPolilineaCoords&>(e), nullptr, *waypoint);
        return waypoint;
    }
    // Only photos and track points are asked for their place. Any other element gets null here and
    // so is refused, as is one whose position isn't filled in.
    const TPuntoCoord* place = e.Tipo() == OBJ_Photo || e.Tipo() == OBJ_TrackPoint ? e.CoordPtr(-1) : nullptr;
    if (!place || !place->Rellenado()) return nullptr;
    waypoint->Coord = *place;
    if (e.Tipo() == OBJ_Photo) {
        waypoint->nombre = e.nombre.nom_fitx_sinext();
        waypoint->CreateContenedor()->Anyade_Archivo(e.nombre, "", TipoCont_Default);
        return waypoint;
    }
    // A track's point becomes a waypoint only through its logo, whose comment and file name supply
    // the texts. Without one the answer is null and Inserta_Hijo leaves the point where it is.
    const TFitxCont* logo =
        e.GetContenedor(-1) ? e.GetContenedor(-1)->F_Busca_Tipo(TipoCont_Logo, false) : nullptr;
    if (!logo) return nullptr;
    waypoint->SetAllSubStrings(logo->comentario, nullptr, logo->nombre.nom_fitx_sinext());
    return waypoint;
}

}  // namespace

TBalizasBase::TBalizasBase(TTipoObjetoGPS type, TElementoGPS* parent) : TElementoGPS(type, parent) {}

TBalizasBase::~TBalizasBase() {
    ClearWaypoints();
    Contenedor.reset();
}

void TBalizasBase::PreDelete() {
    TTablaLinksElemGPS::Deleted(this);
    TElementoGPS::PreDelete();
}

void TBalizasBase::Vacia() {
    ClearWaypoints();
    Contenedor.reset();
    extremos.Vacia();
    TElementoGPS::Vacia();
}

TContenedor* TBalizasBase::CreateContenedor(TElementoGPS*) {
    if (!Contenedor) Contenedor = std::make_unique<TContenedor>(this);
    return Contenedor.get();
}

void TBalizasBase::DeleteContenedor() { Contenedor.reset(); }

// ---- Members

int TBalizasBase::Anyade(TBaliza& waypoint, int position, bool notify) {
    // A position that doesn't exist turns into -1, which appends: in a list of three, 3, 7 and -1
    // all put the waypoint at the end.
    const int i = waypoints_.Anyade(waypoint, Existe(position) ? position : -1);
    // What it remembered of an earlier list must not survive. The waypoints behind it keep their
    // old numbers, which Busca allows for.
    waypoint.listing_ = TBaliza::Listing();
    waypoint.listing_.position = i;
    if (ownsWaypoints) waypoint.padre = this;
    // With neither index nor summary built there is nothing to bring up to date, so the newcomer
    // needn't be noted.
    if (index_ || summary_) unaccounted_.push_back(&waypoint);
    ListChanged();
    // Callers that add many pass false and call MarkChanged once at the end, if at all.
    if (notify) MarkChanged();
    return i;
}

TBaliza& TBalizasBase::Anyade() { return waypoints_[Anyade(*new TBaliza(this))]; }

void TBalizasBase::Anyade(const TBalizasBase& other) {
    // The count is taken before the loop, so a list can be added to itself: three waypoints become
    // six, and the copies aren't copied again.
    const int count = other.Numero();
    for (int i = 0; i < count; i++) Anyade(*CopyFor(*this, other[i]).release(), -1, false);
    if (count) MarkChanged();
}

// Takes the waypoint out in any case, but hands it over only if the list owns it. Null therefore
// doesn't prove that nothing was removed.
std::unique_ptr<TBaliza> TBalizasBase::Take(int i) {
    if (!Existe(i)) return nullptr;
    // This comes first, while the waypoint is still a member and the index can be told which one
    // goes.
    Unindex(waypoints_[i]);
    TBaliza* waypoint = waypoints_.Eliminado_Objeto(i);
    ListChanged();
    return std::unique_ptr<TBaliza>(ownsWaypoints ? waypoint : nullptr);
}

// The pointer that comes back is dropped at once, which deletes an owned waypoint; one that
// belongs to others merely leaves the list.
void TBalizasBase::Elimina(int i) { Take(i); }

void TBalizasBase::ClearWaypoints() {
    ForgetDerived();
    // Owned waypoints move to this vector, which deletes them on leaving the method. By then
    // waypoints_ is empty, so nothing that runs during their deletion meets a dead member in the
    // list.
    VectorP<TBaliza> gone{0, 1, ownsWaypoints};
    for (TBaliza& waypoint : waypoints_)
        if (ownsWaypoints) gone.Anyade(waypoint);
    waypoints_.Vacia();
}

void TBalizasBase::TakeAll(TBalizasBase& other) {
    // Appending to the list while walking through it would never come to an end.
    if (&other == this) return;
    waypoints_.Num_Maximo(Numero() + other.Numero());
    for (TBaliza& waypoint : other) Anyade(waypoint, -1, false);
    // This only empties the vector, which doesn't own its elements: the waypoints live on here,
    // and Anyade has already made this list their parent if it owns them.
    other.waypoints_.Vacia();
    other.ForgetDerived();
}

void TBalizasBase::CopyContents(const TBalizasBase& other) {
    // The list is emptied before anything is copied, so `other` must be a different one.
    ClearWaypoints();
    for (const TBaliza& waypoint : other) Anyade(*new TBaliza(waypoint), -1, false);
    if (other.Contenedor)
        *CreateContenedor() = *other.Contenedor;
    else
        Contenedor.reset();
    extremos = other.extremos;
    defaultSymbols = other.defaultSymbols;
}

void TBalizasBase::Swap(TBalizasBase& other) {
    // Only the vectors change places. ownsWaypoints stays with each list, so the two must agree on
    // it, or waypoints would be deleted by the wrong list or by none.
    waypoints_.Swap(other.waypoints_);
    for (TBalizasBase* list : {this, &other}) {
        if (list->ownsWaypoints)
            for (TBaliza& waypoint : *list) waypoint.padre = list;
        // Index and summary still describe the waypoints that have just gone to the other list.
        list->ForgetDerived();
    }
}

int TBalizasBase::Busca(const char* name) const {
    for (int i = 0; i < Numero(); i++)
        if (!waypoints_[i].nombre.Strcmpi(name)) return i;
    return -1;
}

// A waypoint has moved by no more places than others came and went before it: the search spreads from where
// it stood, and all are numbered anew when that has become a long way.
int TBalizasBase::Busca(const TBaliza* waypoint) const {
    constexpr int kLongWay = 2048;
    // An owned waypoint names its list as parent, so a stranger is turned away without a search. A
    // list of others' waypoints can't tell by the parent and has to look.
    if (!waypoint || (ownsWaypoints && waypoint->padre != this)) return -1;
    // The list may have shrunk since the position was noted. In an empty one this gives -1, which
    // Existe rejects, and the search ends at once.
    const int from = std::min(waypoint->listing_.position, Numero() - 1);
    // If 5 was noted and two waypoints before it have gone, places 5, 4, 6 and then 3 are tried.
    // The loop goes on until both ends are passed, so a waypoint that is present is always found.
    for (int way = 0; way <= from || from + way < Numero(); way++)
        for (const int i : {from - way, from + way}) {
            if (!Existe(i) || &waypoints_[i] != waypoint) continue;
            // One such search pays for renumbering the whole list, so that lookups of its
            // neighbours start at the right place.
            if (way > kLongWay) Renumber();
            return waypoint->listing_.position = i;
        }
    return -1;
}

// The positions are only hints for Busca, which is why a const method may set them.
void TBalizasBase::Renumber() const {
    for (int i = 0; i < Numero(); i++) waypoints_[i].listing_.position = i;
}

int TBalizasBase::Indice_Subobjeto(const TElementoGPS* e) const {
    // The type is checked before the cast, so elements of other kinds simply aren't found.
    return e && e->Tipo() == OBJ_Waypoint ? Busca(static_cast<const TBaliza*>(e)) : -1;
}

// The element may be gone: only addresses are compared.
bool TBalizasBase::Busca_Elemento_GPS(const TElementoGPS& e) const {
    if (&e == this || (Contenedor && Contenedor->Busca_Elemento_GPS(e))) return true;
    // The qualified call skips virtual dispatch and runs TBaliza's own version directly.
    for (const TBaliza& waypoint : waypoints_)
        if (waypoint.TBaliza::Busca_Elemento_GPS(e)) return true;
    return false;
}

// Atomic, since names can also be given outside the main thread, a case Set_Nombre_porDefecto
// provides for.
static std::atomic<int> defaultNames;  // given so far, in all lists

// A known start must be followed by three or more digits and nothing else. With the start "wpt",
// "wpt007" and "wpt1234" qualify, while "wpt07" and "wpt007a" don't. The start must match in
// letter case as well.
bool IsDefaultName(const TStringNomFitx& name) {
    constexpr size_t kDigits = 3;
    for (const std::string_view start :
         {std::string_view(kRoutePointName), Config->Balizas.Default_Wpt_Name.d_str().View()})
        if (name.View().starts_with(start)) {
            const std::string_view number = name.View().substr(start.size());
            if (number.size() >= kDigits && number.find_first_not_of("0123456789") == number.npos)
                return true;
        }
    return false;
}

// Frees the last number for the next name. Should a waypoint still bear it, the search in
// Set_Nombre_porDefecto steps over it.
void TakeBackDefaultName() { --defaultNames; }

// Nor does another list that is open beside it have the name: on the map they would stand together.
void TBalizasBase::Set_Nombre_porDefecto(TBaliza& waypoint, const char* prefix) {
    // A waypoint without a name counts as new and gets the present time too; renaming one leaves
    // its time alone.
    if (!waypoint.nombre.strlen()) waypoint.Temps.Set_Ahora();
    const DString start = prefix ? DString(prefix) : Config->Balizas.Default_Wpt_Name.d_str();
    // The views point into the names themselves, so no name may change until the last look at this
    // set; the new name is assigned only after it.
    std::unordered_set<std::string_view> taken;  // what follows `start` in their names
    const auto note = [&](const TBalizasBase& list) {
        for (const TBaliza& own : list.waypoints_)
            if (own.nombre.strlen() > start.strlen() && !Dstrncmpi(own.nombre, start, start.strlen()))
                taken.insert(own.nombre.View().substr(size_t(start.strlen())));
    };
    note(*this);
    // The neighbouring lists are read on the main thread only. Elsewhere the name is checked
    // against this list alone.
    for (int i = 0; padre && TThreadZKV::InMainThreadNow() && i < padre->Numero(); i++)
        if (const auto* list = dynamic_cast<TBalizasBase*>(padre->ElemN(i)); list && list != this)
            note(*list);
    DString number;
    // The counter runs on through all lists. If it stands at 4 and "005" is taken, the result is
    // "006". Three digits are the least, so 999 is followed by 1000.
    do number.Dsprintf("%03d", ++defaultNames);
    while (taken.contains(number.View()));
    waypoint.nombre = DString(start) << number;
}

// ---- Changes

void TBalizasBase::TeModifique(TeModifiqueParam* p) {
    // The flag is set only while MarkChanged runs. Any other call may follow changes the list
    // knows nothing of, so index and summary have to go.
    if (!keepDerived_) ForgetDerived();
    TElementoGPS::TeModifique(p);
}

void TBalizasBase::MarkChanged() {
    // For changes that went through Anyade or Take, which keep the index true by themselves. The
    // flag returns to its former value at the end of the scope.
    const Meanwhile kept(keepDerived_, true);
    TeModifique();
}

void TBalizasBase::TeGuarde() {
    for (TBaliza& waypoint : waypoints_) waypoint.TeGuarde();
    TElementoGPS::TeGuarde();
}

void TBalizasBase::Cambia_Datums_Todo(int from, int to) {
    for (TBaliza& waypoint : waypoints_) waypoint.Cambia_Datums_Todo(from, to);
    // New datums mean new coordinates, and the index of boxes was made from the old ones.
    ForgetDerived();
}

bool TBalizasBase::Desplaza_a(TPuntoCoord& to, int i, EMoveFlags flags) {
    return Existe(i) && waypoints_[i].Desplaza_a(to, -1, flags);
}

bool TBalizasBase::Elimina_SubObjeto(int i) {
    if (!Existe(i)) return false;
    Elimina(i);
    MarkChanged();
    return true;
}

bool TBalizasBase::Saca_Hijo(TElementoGPS& child) {
    // The qualified call keeps to the waypoints of this list, even if a derived class overrides
    // the method to count other children.
    const int i = TBalizasBase::Indice_Subobjeto(&child);
    if (i < 0) return Contenedor && Contenedor->Saca_Hijo(child);
    // release() leaves an owned waypoint alive for whoever asked for it. One that belongs to
    // others comes back as null and needs nothing more than its removal.
    if (TBaliza* const waypoint = Take(i).release()) {
        TakeNamespaces(*waypoint, *this);
        FreeLinks(*waypoint, *this);
    }
    MarkChanged();
    return true;
}

// On true a waypoint has been taken over, while a list or a converted element has been copied and
// deleted, so the caller must not touch those again. On false the child is still the caller's.
bool TBalizasBase::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    if (p.copia || &child == this) return false;
    if (child.Tipo() == OBJ_AttachedFile) return CreateContenedor()->Inserta_Hijo(child, p, error);
    if (child.Tipo() == OBJ_Waypoint) {
        SettleLinks(child, *this);
        Anyade(static_cast<TBaliza&>(child), p.pos);
        return true;
    }
    if (child.Tipo() == OBJ_WaypointFile) {
        auto& list = static_cast<TBalizasBase&>(child);
        // Copies are appended in order, whatever p.pos says, so the copy of list[i] stands at
        // first + i: with ten waypoints here, list[2] becomes number 12. Numbers are passed on
        // before the originals are deleted below.
        const int first = Numero();
        Anyade(list);
        for (int i = 0; i < list.Numero(); i++)  // who refers to one means its copy now
            if (list[i].bits.isLinked && HasNumber(&list[i]))
                PassNumber(NumberOfElement(&list[i]), waypoints_[first + i]);
    } else if (std::unique_ptr<TBaliza> waypoint = WaypointFrom(child)) {
        // Tells the caller which element now stands for the child, which is about to be deleted.
        p.copied = waypoint.get();
        Anyade(*waypoint.release(), p.pos);
    } else {
        return false;
    }
    delete &child;
    return true;
}

void TBalizasBase::ApoyaSuelo(TAltServer& heights, int*) {
    // The order matters: the timer is restarted only when all else allows the work, and each run
    // that gets past this line stops it at the end.
    if (!groundDue || GetTickCountAdv() < groundDue || !heights.FillAltsHayDems() || !heights.RestartTimer())
        return;
    int missing = 0;
    for (TBaliza& waypoint : waypoints_) {
        int pending = 0;
        // Heights are filled into a copy, so the waypoint keeps its own altitude until the two
        // have been compared.
        TPuntoCoord ground = waypoint.Coord;
        const bool known = heights.FillAltsCoord(ground, pending);
        // These take the height of the ground, up or down. Others are only lifted out of it: one
        // with its own altitude of 500 rises to 520 if the ground is there, but stays at 500 above
        // ground of 480.
        const bool follows = waypoint.Coord.alt < kLowestOwnAltitude || waypoint.Polilinea;
        if (known && (follows || ground.alt > waypoint.Coord.alt)) waypoint.Coord.alt = ground.alt;
        // Heights still pending count only for those that follow the ground; the rest don't keep
        // the list waiting.
        if (follows) missing = std::max(missing, pending);
        if (!waypoint.Polilinea) continue;
        waypoint.Polilinea->ApoyaSuelo(heights, &pending);
        missing = std::max(missing, pending);
    }
    // Zero ends the work until groundDue is set again; otherwise the whole list is gone through
    // once more after the pause.
    groundDue = missing ? GetTickCountAdv() + kGroundRetryMs : 0;
    heights.StopTimer();
}

// ---- Order

void TBalizasBase::Reorder(const std::vector<TBaliza*>& order) {
    waypoints_.Vacia();
    for (TBaliza* waypoint : order) waypoint->listing_.position = waypoints_.Anyade(waypoint);
    ListChanged();
}

void TBalizasBase::Exchange(int a, int b) {
    // The two noted positions aren't corrected; Busca finds both by searching outwards.
    waypoints_.Swap(a, b);
    ListChanged();
}

void TBalizasBase::Invierte() {
    waypoints_.Invierte();
    // Nearly all noted positions are wrong now: in a list of 10,000 the first waypoint has moved
    // 9,999 places.
    Renumber();
    ListChanged();
}

void TBalizasBase::Reordena(int (*compare)(TBaliza&, TBaliza&, void*)) {
    std::vector<TBaliza*> order;
    for (TBaliza& waypoint : waypoints_) order.push_back(&waypoint);
    // Stable, so waypoints that compare as equal keep their order.
    std::ranges::stable_sort(order, [&](TBaliza* a, TBaliza* b) { return compare(*a, *b, nullptr) < 0; });
    Reorder(order);
}

int TBalizasBase::FuncOrdenarBalizas_latitud(TBaliza& a, TBaliza& b, void*) {
    return Compara_CoordY(a.Coord, b.Coord);
}

// Changes the order of the list itself, whereas SortBy_Config arranges only what is shown. The
// cast back holds because nothing but waypoints went into `sorted`.
void TBalizasBase::SortBy(TEnumCampo field, int direction, const TPuntoCoord* centre) {
    VectorP<TElementoGPS> sorted{Numero(), 1, false};
    for (TBaliza& waypoint : waypoints_) sorted.Anyade(waypoint);
    Sort_VectorP_ElementosGPS(sorted, field, direction, centre);
    std::vector<TBaliza*> order;
    for (TElementoGPS& e : sorted) order.push_back(static_cast<TBaliza*>(&e));
    Reorder(order);
}

void TBalizasBase::SortBy_Config(VectorP<TElementoGPS>& shown) {
    TModoOrdenarElems& order = Config->Balizas.Wpts_Sort;
    const TEnumCampo field = OrderOfWaypointFiles();
    if (kind == TB_TrackOrRoute || field == CAMPO_None) return;
    // The place from the settings serves unless distances go from the user and his position is
    // known.
    TPuntoCoord from = order.Coords, user;
    if (order.KindPos == kAroundTheUser && GetCoordProximityCenter(user)) from = user;
    // Without a centre distances mean nothing, so the list order is left.
    if (field != CAMPO_WaypointDistance || from.Rellenado())
        Sort_VectorP_ElementosGPS(shown, field, order.Direction, &from);
}

bool TBalizasBase::Desplaza_Orden_hijo(TElementoGPS* child, int steps) {
    // While the settings sort the lists, a move by hand wouldn't show, so it is refused.
    if (bits.solo_lectura || (kind != TB_TrackOrRoute && OrderOfWaypointFiles() != CAMPO_None)) return false;
    if (!steps) return true;
    const int i = TBalizasBase::Indice_Subobjeto(child);
    // A move beyond either end is refused, not shortened: in a list of five, the waypoint at 3
    // can't go two steps down.
    if (i < 0 || !Existe(i + steps)) return false;
    waypoints_.Desplaza(i, i + steps);
    ListChanged();
    MarkChanged();
    return true;
}

int TBalizasBase::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    const TTipoObjetoGPS wanted = p ? p->tipo : OBJ_None;
    if (wanted == OBJ_None || wanted == OBJ_Waypoint) {
        // Sorted apart, so that what the caller already had in `children` stays where it was. As
        // some may be hidden or sorted, a place among the children is no index into the list.
        VectorP<TElementoGPS> shown{Numero(), 1, false};
        const bool hideFound = HidesFoundGeocaches();
        for (TBaliza& waypoint : waypoints_)
            if (!hideFound || !waypoint.IsGeocacheFound()) shown.Anyade(waypoint);
        SortBy_Config(shown);
        for (TElementoGPS& waypoint : shown) children.Anyade(waypoint);
    }
    if (wanted != OBJ_None && wanted != OBJ_AttachedFile) return children.Numero();
    if (Contenedor)
        for (TFitxCont& file : Contenedor->fitxers) children.Anyade(file);
    // This goes through the waypoints in list order, including those hidden above.
    if (p && p->recursive)
        for (TBaliza& waypoint : waypoints_) waypoint.ObtenHijos_Adv(children, p);
    // The total, with what was in `children` before the call.
    return children.Numero();
}

// ---- Fields

bool TBalizasBase::IsListWideField(TEnumCampo field) { return std::ranges::count(kListWideFields, field); }

bool TBalizasBase::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    if (!IsListWideField(field)) return TElementoGPS::Retorna_Val_Campo_Global2(field, value, p);
    // The first waypoint gives the value and the others are merged into it, until
    // Fusiona_ValCampos reports that going on is of no use. An empty list leaves `value` as it
    // came and still answers true.
    if (Numero()) waypoints_[0].Retorna_Val_Campo_Global2(field, value, p);
    for (int i = 1; i < Numero(); i++) {
        TValCampo other;
        // Both values must be in the same unit to be compared.
        other.unidad = value.unidad;
        waypoints_[i].Retorna_Val_Campo_Global2(field, other, p);
        if (!Fusiona_ValCampos(value, other)) break;
    }
    return true;
}

bool TBalizasBase::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) {
    if (field == CAMPO_WaypointAttachedFiles && value.objeto) {
        // If the object is the list's own container, it was edited in place and there is nothing
        // to copy.
        if (value.objeto != Contenedor.get()) *CreateContenedor() = *static_cast<TContenedor*>(value.objeto);
        MarkChanged();
        return true;
    }
    if (!IsListWideField(field)) return false;
    // Radius and zoom level, among others, go into the index and the summary.
    ForgetDerived();
    for (TBaliza& waypoint : waypoints_) {
        // Each waypoint gets a fresh copy, since the call takes the value by reference and may
        // alter it.
        TValCampo own = value;
        waypoint.Modifica_Campo_Global2(field, own, error);
    }
    return true;
}

bool TBalizasBase::AnyadeSubCampos(TCampos& fields, TEnumCampo group) {
    if (group != CAMPO_WaypointsGroup) return false;
    for (TEnumCampo field : std::span(kListWideFields, kFieldsInGroup)) fields.Anyade(field);
    return true;
}

int TBalizasBase::PuedeEmpilarPropUndo(TEnumCampo field) {
    enum { KeepsTheField = 1, KeepsTheElement = 2 };
    // One value can't bring back many: if radii of 50 and 100 are both set to 70, only the kept
    // element still knows them apart.
    return IsListWideField(field) ? KeepsTheElement : KeepsTheField;
}

bool TBalizasBase::Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) {
    // Icons come from the cache, so they can be offered for an empty list too.
    if (field == CAMPO_WaypointIcon) return CacheBMP->Get_Lista_Iconos_Wpts(choices, false, true), true;
    // The first waypoint answers for all.
    if (IsListWideField(field) && Numero()) return waypoints_[0].Get_Lista_Campo(dc, field, choices);
    return TElementoGPS::Get_Lista_Campo(dc, field, choices);
}
