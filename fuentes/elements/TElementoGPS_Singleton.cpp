/*
 * Keeps a list of the living singletons, which the constructor joins and the destructor leaves, so
 * that they can be deleted together and looked up. StandIns works apart from that list. It lends a
 * field's slot through asked_ while an element answers, then keeps what was left there for the
 * next call.
 */
#include "elements/TElementoGPS_Singleton.h"

#include <algorithm>
#include <vector>

#include "base/Meanwhile.h"

static std::vector<TElementoGPS_Singleton*>& Singletons() {
    static auto& all = *new std::vector<TElementoGPS_Singleton*>;
    return all;
}

TElementoGPS_Singleton::TElementoGPS_Singleton() : TElementoGPS(OBJ_Other, nullptr) {
    Singletons().push_back(this);
}

TElementoGPS_Singleton::~TElementoGPS_Singleton() {
    padre = nullptr;
    std::erase(Singletons(), this);
}

// Each destructor takes its own entry off the list, which is what ends the loop.
void Singletons_DeleteAll() {
    while (!Singletons().empty()) delete Singletons().back();
}

bool Singletons_Verifica_Objeto(const TElementoGPS* e) {
    return e && std::any_of(Singletons().begin(), Singletons().end(),
                            [=](const auto* s) { return s == e || s->Busca_Elemento_GPS(*e); });
}

StandIns::~StandIns() {
    for (const auto& [field, shown] : shown_) delete static_cast<TElementoGPS*>(shown);
}

TElementoGPS* StandIns::Of(TElementoGPS& e, TEnumCampo field) {
    const auto known = shown_.find(field);
    RefElemento shown = known == shown_.end() ? RefElemento() : known->second;
    const Meanwhile asks(asked_, &shown);
    TElementoGPS* const answer = e.Retorna_Val_Campo_Elemento(field);
    if (shown) shown_[field] = shown;
    return answer;
}
