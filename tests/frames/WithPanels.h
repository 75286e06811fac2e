#pragma once
#include <map>

#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "frames/shell/MainWindow.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "support/TestElement.h"
#include "support/WithWindows.h"

// An element with fields of every kind, and children that can be reordered, moved and copied.
class ElementoCampos : public TestElement {
public:
    using TestElement::TestElement;
    ElementoCampos& Nuevo(const char* nom) {
        auto* e = new ElementoCampos(nom, this);
        hijos.Anyade(e);
        return *e;
    }
    // A field of that magnitude, and its number. `grupo`: below that one.
    TEnumCampo Campo(const char* nom, TEnumTipoMagnitudes magnitud, double numero, const char* texto,
                     int grupo = -1);
    const TValCampo& operator[](int campo) { return valores[campo]; }

    TCampos campos;
    std::map<int, TValCampo> valores;
    int cambios = 0;               // how often a field was written
    double filas = -1;             // its height in the tree
    DString descripcion, rechaza;  // rechaza: why no value is taken

    void Obten_Campos_Props(TCampos& c) override { c = campos; }
    bool Campo_Global_Editable(TEnumCampo) const override { return true; }
    bool Visible_Modificable() override { return true; }
    bool TieneHijos() const override { return hijos.Numero() > 0; }
    double GetHeightOnTreeView() override { return filas; }
    bool Retorna_Descripcion_Listas(DString& t) override { return t = descripcion, true; }
    bool Aceptas_Drag(TElementoGPS& e, bool copia) override {
        const auto* suyo = dynamic_cast<ElementoCampos*>(&e);
        return acepta && (copia || !suyo || !suyo->solo_copia);
    }
    int Dragable(int, int) override { return 2; }
    bool acepta = false, solo_copia = false;
    bool Valida(DString& error) override { return error = invalido, !invalido.strlen(); }
    DString invalido;
    bool Desplaza_Orden_hijo(TElementoGPS* hijo, int pasos) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo campo, TValCampo& v, TParamsRetValCampo&) override;
    bool Modifica_Campo_Global2(TEnumCampo campo, TValCampo& v, DString& error) override;
};

// The document, shown in panels of a main window that only tells them the news.
class WithPanels : public WithWindows, public TVentanaPrincipal {
protected:
    void SetUp() override;
    void TearDown() override;
    static void Foto(const char* nombre);  // of the screen, into the folder in PICTURES
    // Real clicks into a panel's window, and keys.
    static void Pincha(const wxWindow& caja, int x, int y, int boton = wxMOUSE_BTN_LEFT);
    static void Teclas(const char* texto);

    intptr_t Ejecuta_Comanda(int id, const char*) override { return comandas.push_back(id), 0; }
    intptr_t EvEjecutaComanda(int id, const char* p, DString&) override { return Ejecuta_Comanda(id, p); }
    void PostComanda(int id, const char* p) override { Ejecuta_Comanda(id, p); }
    int Estado_Comanda(int, const char*) override { return ComandaVisible; }
    void Datos_Modificados(TElementoGPS* e, EFlgaDatosModificados que) override {
        frames->ParaCada([&](TFrameFlotante& p) { p.Datos_Modificados(e, que); });
    }
    void InvalidateAll(const TTipoInvalidate* t) override {
        frames->ParaCada([&](TFrameFlotante& p) { p.InvalidateAll(t); });
    }
    void Actu_Checks_Global() override {}
    void Cambia_Objeto_Seleccionado() override {}
    void Traduce_Todo() override {}
    void Actu_Botones_Configurables() override {}
    void Estado(int, const char*) override {}
    void AbreFicheros(VectorS<TStringNomFitx>&) override {}
    TGestorFormsPpal& Frames() override { return *frames; }
    TDatos_VarnoGPS* Datos() override { return datos.get(); }

    std::unique_ptr<TDatos_VarnoGPS> datos;
    std::unique_ptr<TGestorFormsPpal> frames;
    ElementoCampos* todo = nullptr;  // the open data
    std::vector<int> comandas;       // that were run
    std::vector<std::string> mensajes;
    wxFrame* ventana = nullptr;
};
