/*
 * Gives the element tests a TElementoGPS whose children live in an owning list and whose callbacks
 * leave a record. Anyade builds a child with this element as its parent, and the overrides that
 * count, find and remove children work on that same list.
 */
#pragma once
#include <utility>

#include "elements/TElementoGPS.h"

// An element that owns children and notes what it is told.
class ElementoPrueba : public TElementoGPS {
public:
    VectorP<TElementoGPS> hijos{10, 10, true};
    bool fichero = false;
    std::vector<const TElementoGPS*> destruidos, desvinculados;

    explicit ElementoPrueba(const char* nom = "", TElementoGPS* padre = nullptr,
                            TTipoObjetoGPS tipo = OBJ_Otro)
        : TElementoGPS(tipo, padre) {
        nombre = nom;
    }
    // Clears each child's padre before hijos goes, so that code run while a child is deleted can't
    // reach back into this half-destroyed parent.
    ~ElementoPrueba() override {
        for (TElementoGPS& h : hijos) h.padre = nullptr;
    }

    ElementoPrueba& Anyade(const char* nom, TTipoObjetoGPS tipo = OBJ_Otro) {
        auto* e = new ElementoPrueba(nom, this, tipo);
        hijos.Anyade(e);
        return *e;
    }

    bool IsFile() const override { return fichero; }
    int Numero() const override { return hijos.Numero(); }
    TElementoGPS* ElemN(int i) override { return hijos.Existe(i) ? &hijos[i] : nullptr; }
    int Indice_Subobjeto(const TElementoGPS* e) const override { return hijos.Busca_Numero(e); }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& lista, TObtenHijosParams*) override {
        for (TElementoGPS& h : hijos) lista.Anyade(&h);
        return lista.Numero();
    }
    bool Inserta_Hijo(TElementoGPS& e, TParamsInsertaHijo& p, DString&) override {
        if (p.copia || bits.solo_lectura) return false;
        hijos.Anyade(&e, p.pos);
        e.SetPadre(this);
        return true;
    }
    bool Saca_Hijo(TElementoGPS& e) override { return hijos.EliminaP_sinDelete(&e); }
    // The element is already being destroyed, so it must leave the list without a second delete.
    // destruidos keeps its bare address, good for comparing only.
    void Destroying(TElementoGPS* e) override {
        destruidos.push_back(e);
        hijos.EliminaP_sinDelete(e);
        TElementoGPS::Destroying(e);
    }
    void DesvinculaLink(TElementoGPS* e) override { desvinculados.push_back(e); }
};
