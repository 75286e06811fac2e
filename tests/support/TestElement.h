/*
 * Gives tests a concrete TElementoGPS whose answers they steer through public fields. Children
 * live in hijos, and the lookup, insertion and removal methods all work on that list. The fields
 * fichero and valor decide what the virtual methods report; a negative valor makes saving and
 * streaming out report failure. Notices about other elements end up in destroyed and unlinked for
 * the test to compare.
 */
#pragma once
#include <fstream>
#include <vector>

#include "elements/TElementoGPS.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "files/TFicheroZKV.h"

// An element that owns children and notes what it is told.
class TestElement : public TElementoGPS {
public:
    VectorP<TElementoGPS> hijos{10, 10, true};
    bool fichero = false;
    double valor = 0;  // its field 22
    std::vector<const TElementoGPS*> destroyed, unlinked;

    explicit TestElement(const char* nom = "", TElementoGPS* padre = nullptr, TTipoObjetoGPS tipo = OBJ_Other)
        : TElementoGPS(tipo, padre) {
        nombre = nom;
    }
    // The body runs before hijos is destroyed, so a child that goes with the list finds no parent
    // to call back.
    ~TestElement() override {
        for (TElementoGPS& h : hijos) h.padre = nullptr;
    }

    TestElement& Anyade(const char* nom, TTipoObjetoGPS tipo = OBJ_Other) {
        auto* e = new TestElement(nom, this, tipo);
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
    // Copies and read-only elements are refused before anything changes. Otherwise the pointer
    // itself goes in at p.pos, and the parent is set to match.
    bool Inserta_Hijo(TElementoGPS& e, TParamsInsertaHijo& p, DString&) override {
        if (p.copia || bits.solo_lectura) return false;
        hijos.Anyade(&e, p.pos);
        e.SetPadre(this);
        return true;
    }
    bool Saca_Hijo(TElementoGPS& e) override { return hijos.EliminaP_sinDelete(&e); }
    // The child is already being destroyed, so it leaves the list without a delete. The recorded
    // pointer is good for comparing only, not for use afterwards.
    void Destroying(TElementoGPS* e) override {
        destroyed.push_back(e);
        hijos.EliminaP_sinDelete(e);
        TElementoGPS::Destroying(e);
    }
    // Only nombre and valor are carried over; children and fichero stay behind. The cast isn't
    // checked, so p.destino must be a TestElement.
    bool Clonate(TParamsClonate& p) const override {
        if (p.tipo != Tipo()) return false;
        auto& a = static_cast<TestElement&>(*p.destino);
        a.nombre = nombre;
        a.valor = valor;
        return true;
    }
    size_t MemoriaUsada() override { return 1000; }
    // The text drops the fraction: a valor of 7.9 gives v.valor 7.9 and the text "7".
    bool Retorna_Val_Campo_Global2(TEnumCampo campo, TValCampo& v, TParamsRetValCampo&) override {
        if (int(campo) != 22) return false;
        v.valor = valor;
        v.texto.itoa(int(valor));
        return true;
    }
    bool Modifica_Campo_Global2(TEnumCampo campo, TValCampo& v, DString&) override {
        if (int(campo) != 22) return false;
        valor = v.valor;
        return true;
    }
    bool Retorna_Val_Campo_Global1(TEnumCampo campo, TValCampo& v, bool, bool) override {
        TParamsRetValCampo p{};
        return Retorna_Val_Campo_Global2(campo, v, p);
    }
    // Both values are written before the result is decided, so with valor -1 the caller sees a
    // failure although data has gone out.
    bool GravaStream(TFicheroStreamElementoGPS& s) override {
        *s.fichero << nombre << valor;
        return valor >= 0;
    }
    bool LeeStream(TFicheroStreamElementoGPS& s) override {
        *s.fichero >> nombre >> valor;
        return nombre.strlen() > 0;
    }
    bool GravateComo(const TStringNomFitx& nom, DString&, TMonitorProc*, const char*) override {
        std::ofstream(nom.c_str()) << nombre.c_str();
        return valor >= 0;
    }
    bool PermisoBorrarArchivo() override { return fichero; }
    // Searches depth first and compares addresses, not contents. The element itself doesn't count,
    // only its descendants.
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override {
        for (const TElementoGPS& h : hijos)
            if (&h == &e || h.Busca_Elemento_GPS(e)) return true;
        return false;
    }
    void DesvinculaLink(TElementoGPS* e) override { unlinked.push_back(e); }
};
