// The fleet's mobiles, and which of them is selected.
#include "elements/fields/TCampos.h"
#include "geocoding/TListaGeoCodes.h"
#include "navigation/TThreadTiempoReal.h"
#include "navigation/mobile/MobileParts.h"

namespace {

constexpr int kIconFleet = 7;
constexpr float kMarginOfOnePoint = 500;

}  // namespace

TControlFlota::TControlFlota(TElementoGPS* parent, TDatos_VarnoGPS& document)
    : TElementoGPS(OBJ_Fleet, parent), document_(document) {
    bits.visible = true;
    for (TDatosGPSActual& state : states_) state.Estado = TDatosGPSActual::kNoData;
    // Goes on from the total that SaveTotals stored.
    chronometer_.before = Config->TiempoReal.Append_Cronometro.ReadValT();
    CreaMovil0();
}

TControlFlota::~TControlFlota() {
    // The order matters: the ports' threads go before the mobiles that their fixes feed, and the
    // totals are saved while ofPort_ still knows the GPS receiver, as DeleteMobiles empties it.
    threads_ = {};
    SaveTotals();
    DeleteMobiles();
}

// It stands where the last run ended.
void TControlFlota::CreaMovil0() {
    // Does nothing when there is a mobile, so it can be called after any removal to keep the list
    // from staying empty.
    if (mobiles_.Numero()) return;
    // With a simulated port, number 0 is itself a player, which is why Fin_Simulador keeps it.
    Mobile& first = IsPortSimulated()
                        ? Add(std::make_unique<TDatosMovilMovingMapPlayTrack>(document_, *this, PORT_Gps))
                        : Add(std::make_unique<Mobile>(document_, *this));
    const TPuntoCoord last = Config->TiempoReal.LastGPSPosition;
    if (!last.Rellenado()) return;
    TPuntVol& point = first.Trail.puntos.Anyade();
    point.Coord = last;
    point.Temps.Set_Ahora();
}

void TControlFlota::Vacia() {
    // False saves them all, not just those that are due, because the mobiles are deleted next.
    SaveRecordings(false);
    DeleteMobiles();
    CreaMovil0();
}

// ---- The list

TDatosMovilMovingMap& TControlFlota::Add(std::unique_ptr<Mobile> owned, int number) {
    Mobile& mobile = *owned;
    // Appending leaves the other numbers alone, so indexing the new one is enough. Put at 1 among
    // three, it moves the old 1 and 2 to 2 and 3, and all must be indexed again.
    const bool atEnd = number < 0 || number >= mobiles_.Numero();
    mobiles_.Anyade(owned.release(), atEnd ? -1 : number);
    atEnd ? Index(mobile, mobiles_.Numero() - 1) : Reindex();
    return mobile;
}

// The caller owns the result; dropping it deletes the mobile. It relies on mobile.number being up
// to date, which each change of the list must see to through Index or Reindex.
std::unique_ptr<TDatosMovilMovingMap> TControlFlota::Take(Mobile& mobile) {
    std::unique_ptr<Mobile> taken(mobiles_.Eliminado_Objeto(mobile.number));
    // These would otherwise point to a mobile that the caller may delete.
    for (Mobile** kept : {&selected_, &simulator_, &lastFed_})
        if (*kept == &mobile) *kept = nullptr;
    Reindex();
    // After Reindex, since the choice depends on own_ and members_.
    if (!selected_) Selecciona_Otro();
    return taken;
}

// They are out of the list before anybody hears that they go.
void TControlFlota::DeleteMobiles() {
    // The mobiles die when this local does, at the end of the function; by then the pointers and
    // the lookups are empty.
    const VectorP<Mobile> going = std::move(mobiles_);
    selected_ = simulator_ = lastFed_ = nullptr;
    Reindex();
}

// Rebuilds all lookups from the list. They hold bare pointers and numbers, so any removal or
// insertion in the middle makes them wrong until this has run.
void TControlFlota::Reindex() {
    byId_.clear(), members_.clear();
    ofPort_ = {};
    own_ = nullptr;
    for (int i = 0; i < mobiles_.Numero(); i++) Index(mobiles_[i], i);
}

void TControlFlota::Index(Mobile& mobile, int number) {
    mobile.number = number;
    members_.insert(&mobile);
    // Those that aren't primary are found by their id only and never become own_ or a port's
    // mobile. With a repeated id the first in the list is kept, as emplace doesn't replace.
    if (!mobile.EsPrimario()) return void(byId_.emplace(mobile.Id_Movil.View(), &mobile));
    // The first primary one in the list, so the order of the mobiles decides which is the user's
    // own.
    if (!own_) own_ = &mobile;
    // A negative port turns into a huge size_t and fails the range check too. The first receiver
    // of a port keeps the place.
    if (const size_t port = size_t(mobile.Num_Puerto);
        mobile.IsOwnReceiver() && port < ofPort_.size() && !ofPort_[port])
        ofPort_[port] = &mobile;
}

TDatosMovilMovingMap* TControlFlota::Find(const TElementoGPS* e) const {
    // Looks up the bare address without reading through it; the cast comes only after a match.
    return members_.contains(e) ? static_cast<Mobile*>(const_cast<TElementoGPS*>(e)) : nullptr;
}

TDatosMovilMovingMap* TControlFlota::Busca_Movil_Id(const char* id) const {
    // Null is looked up as an empty id.
    const auto found = byId_.find(id ? id : "");
    return found == byId_.end() ? nullptr : found->second;
}

int TControlFlota::VueloPropio(const TVolGPS* track) const {
    return track && track->datos_movil ? RecorderOf(*track)->number : -1;
}

void TControlFlota::Desactivate(Mobile* mobile) {
    // Null, or a pointer that isn't in the fleet, is ignored.
    if (!Find(mobile)) return;
    mobile->Desactivate();
    // The result is dropped, and that deletes the mobile.
    Take(*mobile);
}

void TControlFlota::Desactivate(const char* id) { Desactivate(Busca_Movil_Id(id)); }

bool TControlFlota::Saca_Hijo(TElementoGPS& child) {
    Mobile* const mobile = Find(&child);
    // Released, not deleted: from here on the child belongs to the caller.
    return mobile && Take(*mobile).release();
}

void TControlFlota::Cancela_Referencias_A(const TElementoGPS* e) {
    if (e->Tipo() == OBJ_TrackPoint || e->Tipo() == OBJ_TrackSection) return;  // come and go by the thousand
    // Collected first and removed after the loop, because Desactivate changes the list that the
    // loop walks.
    std::vector<Mobile*> idle;
    for (Mobile& mobile : mobiles_) {
        mobile.Cancela_Referencias_A(e);
        if (LiesIn(mobile.GetAnimationTrack(), e)) idle.push_back(&mobile);
    }
    for (Mobile* player : idle) Desactivate(player);
    if (!idle.empty()) CreaMovil0();
}

bool TControlFlota::Uses(const TElementoGPS* e) {
    for (Mobile& mobile : mobiles_)
        if (mobile.Uses(e) || LiesIn(mobile.GetAnimationTrack(), e)) return true;
    return false;
}

// ---- The selected one

int TControlFlota::Movil_Mas_Reciente(bool preferOwn) const {
    if (preferOwn && own_) return own_->number;
    const double now = UtcNow().Segs1970();
    const Mobile* newest = nullptr;
    // Times below 1 or later than now are passed over, so a mobile with a wrong clock can't win.
    // On a tie the lower number stays, and -1 comes back if none qualifies.
    for (const Mobile& mobile : mobiles_)
        if (const double time = mobile.UltimoV().Temps;
            time >= 1 && time <= now && (!newest || time > newest->UltimoV().Temps))
            newest = &mobile;
    return newest ? newest->number : -1;
}

TDatosMovilMovingMap* TControlFlota::MovilSeleccionado(bool orOwn) {
    // The choice is made on first need, so this getter may change selected_. A single mobile is
    // taken as it is; among several the own one goes first, then the newest. It can still be null.
    if (!selected_) Cambia_Seleccionado(mobiles_.Numero() == 1 ? 0 : Movil_Mas_Reciente(true));
    return selected_ || !orOwn ? selected_ : own_;
}

// Without orOwn the result is selected_ itself, so once it isn't null selected_ can be used
// directly; the methods below rely on that.
int TControlFlota::nMovilSeleccionado() { return MovilSeleccionado() ? selected_->number : -1; }

TElementoGPS* TControlFlota::ObtenHijoSelect() { return MovilSeleccionado(); }

// A virtual partner never stands for the user.
void TControlFlota::Selecciona_Otro() {
    // Stays null if no mobile but the partner is active; MovilSeleccionado then chooses when it is
    // next asked.
    selected_ = nullptr;
    const Mobile* const partner = MovilVirtualPartner();
    for (Mobile& mobile : mobiles_)
        if (mobile.EsActivo() && &mobile != partner) return Cambia_Seleccionado(&mobile);
}

void TControlFlota::Cambia_Seleccionado(int number) {
    // An unknown number clears the selection, while the overload below ignores an unknown pointer
    // and keeps it.
    selected_ = mobiles_.Existe(number) ? &mobiles_[number] : nullptr;
}

void TControlFlota::Cambia_Seleccionado(Mobile* mobile) {
    if (Find(mobile)) selected_ = mobile;
}

TPuntoCoord TControlFlota::Ultimo() { return MovilSeleccionado() ? selected_->Ultimo() : TPuntoCoord(); }

TPuntoCoord TControlFlota::Destino() { return MovilSeleccionado() ? selected_->Destino() : TPuntoCoord(); }

TPuntoCoord TControlFlota::CoordParadoMedio() {
    return MovilSeleccionado() ? selected_->CoordParadoMedio() : TPuntoCoord();
}

void TControlFlota::Set_Punt_Mouse(const TPuntoCoord& place, const TPointIG& pixel) {
    if (MovilSeleccionado()) selected_->mousePlace = place, selected_->Punto_Elastico = pixel;
}

// ---- What is counted

void TControlFlota::SaveRecordings(bool onlyDue) {
    for (Mobile& mobile : mobiles_) onlyDue ? mobile.SaveRecordingWhenDue() : void(mobile.SaveRecording());
}

void TControlFlota::ReportSaveFailure(const DString& error) {
    // The message carries only a code, so the text is stored first for TakeSaveFailure. A second
    // failure before that replaces the first.
    saveFailure_ = error;
    if (document_.gpsEvent) document_.gpsEvent->Post_MessageNew(kLiveMessage, LIVE_SaveFailed, 0);
}

void TControlFlota::SaveTotals() {
    // Only the mobile of the GPS port has its totals kept; without one, just the chronometer is
    // saved.
    if (Mobile* const receiver = ofPort_[PORT_Gps]) receiver->SaveTotals();
    Config->TiempoReal.Append_Cronometro = TDifTemps(chronometer_.Seconds());
}

void TControlFlota::Actualiza_Cronometro() {
    IsRecording() ? chronometer_.watch.Start() : chronometer_.watch.Stop();
}

void TControlFlota::Reset_Odometro(ETiposOdometro kind, double unit, int timeUnitMs) {
    if (MovilSeleccionado()) selected_->Odometros[kind].Reset(unit, timeUnitMs);
}

bool TControlFlota::GetOdoData(ETiposOdometro kind, double& value, bool& countingDown) {
    // Without a selected mobile both outputs are left untouched.
    if (!MovilSeleccionado()) return false;
    value = selected_->Odometros[kind].value, countingDown = selected_->Odometros[kind].countingDown;
    return true;
}

void TControlFlota::Reset_Altura_Maxima() {
    if (MovilSeleccionado()) selected_->Max_Altura = 0;
}

void TControlFlota::Reset_Velocidad_Maxima() {
    if (MovilSeleccionado()) selected_->Max_Velocidad = 0;
}

void TControlFlota::Reset_Potencia_Maxima() {
    if (MovilSeleccionado()) selected_->Max_Potencia = 0;
}

// ---- As an element

TElementoGPS* TControlFlota::ElemN(int i) { return mobiles_.Existe(i) ? &mobiles_[i] : nullptr; }

// The receiver's mobile stays when its port closes, and has nothing to show then.
bool TControlFlota::TieneHijos() const {
    for (const Mobile& mobile : mobiles_)
        if (mobile.EsActivo()) return true;
    return false;
}

// Gives only the active mobiles, whereas Numero and ElemN count them all, so a position among
// these children isn't a mobile's number.
int TControlFlota::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    const int before = children.Numero();
    for (Mobile& mobile : mobiles_)
        if (mobile.EsActivo()) children.Anyade(mobile);
    return children.Numero() - before;
}

TDibIG* TControlFlota::GetIcon(int& index, TStringNomFitx&) {
    index = kIconFleet;
    return nullptr;
}

void TControlFlota::Obten_Campos_Listas(TCampos& fields) {
    fields << Config->TiempoReal.Campos_Lista_MultiMovingMap.d_str().c_str();
}

bool TControlFlota::Incre_Extremos(TRectCoord& r) {
    // Gathered apart from `r`, so that the test for a single point sees the fleet alone. One
    // mobile that hasn't moved gives a rectangle without size, which gets a margin before it is
    // merged.
    TRectCoord all;
    for (Mobile& mobile : mobiles_) mobile.Incre_Extremos(all);
    if (all.filled && all.Solo_1_Punto()) all.Expandete(kMarginOfOnePoint);
    return r.Incrementa(all);
}

bool TControlFlota::Busca_Elemento_GPS(const TElementoGPS& e) const {
    if (&e == this || Find(&e) || &e == lastDestination_.get() || alarms_.Busca_Elemento_GPS(e)) return true;
    // Either list may be null.
    for (const TListaGeoCodes* list : {destinations_.get(), itinerary_.get()})
        if (list && list->Busca_Elemento_GPS(e)) return true;
    for (const Mobile& mobile : mobiles_)
        if (mobile.Busca_Elemento_GPS(e)) return true;
    return false;
}
