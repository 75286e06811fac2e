// The road networks of a map that is held in memory.
#include "geocoding/index/TIndiceGeoCodesMPVF.h"
#include "vectormaps/TMapaVectorial.h"
#include "vectormaps/roads/MapNetworks.h"

// Keeps a map's features and its road networks in step: datum changes, memory, children and
// searches go both to the zone base class and to `networks_`. Emptying clears the networks before
// the features. A new set of networks takes the place of the old one as a whole.
bool TMapaVectorial::HayInfoRed() const { return networks_->EsOk(); }

std::unique_ptr<TRedesMapa> TMapaVectorial::NewNetworks() {
    return MakeNetworks<TRedMapaMPV>(*this, features);
}

void TMapaVectorial::SetNetworks(std::unique_ptr<TRedesMapa> networks) {
    // This must come before the move, which destroys the old set: the new one shows its fast
    // network just as the old one did.
    networks->GetRedFastTrack().bits.visible = networks_->GetRedFastTrack().bits.visible;
    networks_ = std::move(networks);
}

void TMapaVectorial::Vacia_RedM() {
    addressIndex = nullptr;
    networks_->Vacia();
}

void TMapaVectorial::Vacia() {
    Vacia_RedM();
    TZonaMapa::Vacia();
}

void TMapaVectorial::Cambia_Datums_Todo(int from, int to) {
    TZonaMapa::Cambia_Datums_Todo(from, to);
    networks_->Cambia_Datums_Todo(from, to);
}

long long TMapaVectorial::Memoria_Estimada(bool recompute) {
    return TZonaMapa::Memoria_Estimada(recompute) + networks_->Memoria_Estimada();
}

int TMapaVectorial::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* params) {
    TZonaMapa::ObtenHijos_Adv(children, params);
    if (HayInfoRed()) children.Anyade(*networks_);
    return children.Numero();
}

bool TMapaVectorial::Busca_Elemento_GPS(const TElementoGPS& element) const {
    return TZonaMapa::Busca_Elemento_GPS(element) || (networks_ && networks_->Busca_Elemento_GPS(element));
}

bool TMapaVectorial::Busca_Objetos_en(const TPuntoCoord& point, float radius, VectorP<TElementoGPS>& found) {
    // Asked first and kept in a variable: behind the `||` it would be left out whenever the
    // features have a hit.
    const bool onNetwork = networks_->PickIfShown(point, found);
    return TZonaMapa::Busca_Objetos_en(point, radius, found) || onNetwork;
}
