/*
 * Holds a map's detailed and fast road networks with the table of traffic codes they share, and
 * treats the pair as one element for reading, writing, drawing and picking. Threads get at them
 * through the gate, which counts who is inside. Reading, emptying, a change of datum and
 * destruction close the gate first and so wait until the last user has left. All but the
 * destructor then put a new gate in its place for later requests.
 */
#include "routing/network/TRedesMapa.h"

#include "base/ErrorTexts.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/io/TFicheroThreaded.h"
#include "mapimport/TMapStats.h"
#include "routing/network/TElementoRedSeleccionado.h"

namespace {

constexpr unsigned kMagic = 0xff894512;
constexpr int kSetVersion = 1, kHeadBytes = 12;

}  // namespace

// ---- The gate

TRedesMapa* NetworkGate::Enter() {
    // Testing the flag and counting go under one lock: a thread is either turned away or already
    // counted when Close looks. Each result that isn't null needs one Leave.
    const std::lock_guard lock(lock_);
    if (closing_) return nullptr;
    inside_++;
    return &networks_;
}

void NetworkGate::Leave() {
    const std::lock_guard lock(lock_);
    if (!--inside_) left_.notify_all();
}

void NetworkGate::Close() {
    std::unique_lock lock(lock_);
    // From here the count can only fall. Nothing resets the flag, so a gate closes for good. A
    // thread that calls this between its own Enter and Leave waits for itself forever.
    closing_ = true;
    left_.wait(lock, [&] { return !inside_; });
}

// ---- The networks

TRedesMapa::TRedesMapa(TElementoGPS* parent, const Maker& make)
    : TElementoGPS(OBJ_Other, parent), gate_(std::make_shared<NetworkGate>(*this)) {
    detailed_ = make ? make(true, &tmc_, this) : std::make_unique<TRedMapa>(true, &tmc_, this);
    fast_ = make ? make(false, &tmc_, this) : std::make_unique<TRedMapa>(false, &tmc_, this);
}

TRedesMapa::~TRedesMapa() {
    // Others may hold the gate longer than this object lives. Once closed, its Enter gives null
    // and no longer the reference to these networks.
    gate_->Close();
    detailed_ = nullptr, fast_ = nullptr;
}

void TRedesMapa::Withdraw() {
    gate_->Close();
    gate_ = std::make_shared<NetworkGate>(*this);
}

void TRedesMapa::Vacia() {
    Withdraw();
    detailed_->Vacia(), fast_->Vacia();
    tmc_.Vacia();
}

void TRedesMapa::Cambia_Datums_Todo(int from, int to) {
    Withdraw();
    detailed_->Cambia_Datums_Todo(from, to), fast_->Cambia_Datums_Todo(from, to);
}

void TRedesMapa::Set_idInternacional(int id, int series) {
    for (TRedMapa* network : {detailed_.get(), fast_.get()})
        network->idInternacional = id, network->idSerie = series;
}

long long TRedesMapa::Memoria_Estimada() const {
    return detailed_->Memoria_Estimada() + fast_->Memoria_Estimada() + tmc_.Numero() * int{sizeof(TTMCbits)};
}

// Networks beyond the second are passed over.
bool TRedesMapa::Lee_Fitx(TFicheroThreaded& file, bool lazy, int datum, TMonitorProc* monitor,
                          DString& error) {
    Vacia();
    unsigned magic, count;
    int version;
    file >> magic >> version >> count;
    if (magic != kMagic || version > kSetVersion) return Fail(error, "Error reading routing info");
    TRedMapa further(false, nullptr);
    for (unsigned i = 0; i < count; i++) {
        TRedMapa& network = i == 0 ? *detailed_ : i == 1 ? *fast_ : further;
        // A failure at any network empties both, so that no half-read set stays behind.
        if (!network.Lee_Fitx(file, lazy || &network == &further, datum, monitor, error))
            return Vacia(), false;
    }
    return true;
}

bool TRedesMapa::Guarda_Fitx(TFicheroZKV& file, TMapStats* stats, TMonitorProc* monitor, DString& error,
                             int compression) try {
    // A network is known by its place in the file, the detailed one first. A fast one without a
    // detailed one is therefore not written: the count is then 0.
    const int count = !detailed_->EsOk() ? 0 : fast_->EsOk() ? 2 : 1;
    file << kMagic << kSetVersion << count;
    if (stats) stats->Get("Head", true).Add(kHeadBytes);
    for (int i = 0; i < count; i++) {
        TMapStats* own = stats ? &stats->Get(i ? "FastNetwork" : "DetailedNetwork", true) : nullptr;
        if (own) own->Start(file);
        if (!GetRed(i).Guarda_Fitx(file, compression, own, monitor)) return false;
        if (own) own->Stop(file);
    }
    return true;
} catch (const std::runtime_error& failure) {
    error = failure.what();
    return false;
}

// ---- As an element

void TRedesMapa::Pinta(IDCcoord& idc) {
    // The fast one goes first, so that the detailed one is drawn over it.
    for (TRedMapa* network : {fast_.get(), detailed_.get()})
        if (bits.visible && network->bits.visible) network->Pinta(idc);
}

TElementoGPS* TRedesMapa::Selecciona_Elemento_Red(const TPuntoCoord& point) {
    return detailed_->Selecciona_Elemento_Red(point);
}

bool TRedesMapa::PickIfShown(const TPuntoCoord& point, VectorP<TElementoGPS>& found) {
    TElementoGPS* picked = detailed_->bits.visible ? Selecciona_Elemento_Red(point) : nullptr;
    if (picked) found.Anyade(*picked);
    return picked;
}

int TRedesMapa::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    children.Anyade(*detailed_);
    if (fast_->EsOk()) children.Anyade(*fast_);
    return children.Numero();
}

bool TRedesMapa::Busca_Elemento_GPS(const TElementoGPS& element) const {
    // The selected road is one shared object, so what counts is whether its network is one of
    // these; a null network is found nowhere.
    const TElementoRedSeleccionado& picked = SelectedRoad();
    const TElementoGPS* sought = &element == &picked ? picked.network : &element;
    return sought && (sought == this || sought == detailed_.get() || sought == fast_.get());
}

bool TRedesMapa::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo&) {
    if (field != CAMPO_ElementMemoryInUse) return false;
    value.valor = double(Memoria_Estimada());
    value.texto << Memoria_Estimada();
    return true;
}
