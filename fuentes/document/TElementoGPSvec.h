/*
 * Holds elements in a vector and answers the tree's questions from it: how many, which one, and
 * whether an element lies somewhere below. Whether the vector deletes its elements is fixed at
 * construction.
 */
#pragma once
#include "elements/TElementoGPS.h"

// A plain list of elements, for panels that show what belongs together. It owns them if `children` does.
class TElementoGPSvec : public TElementoGPS {
public:
    explicit TElementoGPSvec(TElementoGPS* parent = nullptr, bool owns = false)
        : TElementoGPS(OBJ_Other, parent), children(10, 10, owns) {}

    VectorP<TElementoGPS> children;

    void Vacia() override {
        children.Vacia();
        TElementoGPS::Vacia();
    }
    int Numero() const override { return children.Numero(); }
    TElementoGPS* ElemN(int i) override { return &children[i]; }
    bool TieneHijos() const override { return Numero() > 0; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& list, TObtenHijosParams*) override {
        for (TElementoGPS& child : children) list.Anyade(&child);
        return Numero();
    }
    // Searches depth first through all levels, and counts the list itself as found.
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override {
        for (const TElementoGPS& child : children)
            if (&child == &e || child.Busca_Elemento_GPS(e)) return true;
        return &e == this;
    }
    bool Saca_Hijo(TElementoGPS& child) override {
        const int place = children.Busca_Numero(&child);
        // Taken out without deletion even if the list owns its elements, so the child outlives
        // this call.
        if (place >= 0) children.Elimina_sinDelete(place);
        return place >= 0;
    }
};
