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
class FieldsElement : public TestElement {
public:
    using TestElement::TestElement;
    FieldsElement& Nuevo(const char* nom) {
        auto* e = new FieldsElement(nom, this);
        hijos.Anyade(e);
        return *e;
    }
    // A field of that magnitude, and its number. `grupo`: below that one.
    TEnumCampo Campo(const char* nom, TEnumTipoMagnitudes magnitud, double numero, const char* texto,
                     int grupo = -1);
    const TValCampo& operator[](int campo) { return values[campo]; }

    TCampos campos;
    std::map<int, TValCampo> values;
    int changes = 0;               // how often a field was written
    double rows = -1;              // its height in the tree
    DString descripcion, refusal;  // refusal: why no value is taken

    void Obten_Campos_Props(TCampos& c) override { c = campos; }
    bool Campo_Global_Editable(TEnumCampo) const override { return true; }
    bool Visible_Modificable() override { return true; }
    bool TieneHijos() const override { return hijos.Numero() > 0; }
    double GetHeightOnTreeView() override { return rows; }
    bool Retorna_Descripcion_Listas(DString& t) override { return t = descripcion, true; }
    bool Aceptas_Drag(TElementoGPS& e, bool copia) override {
        const auto* itsOwn = dynamic_cast<FieldsElement*>(&e);
        return accepts && (takesSeveral || e.Tipo() != OBJ_Multiple) &&
               (copia || !itsOwn || !itsOwn->onlyCopy);
    }
    int Dragable(int, int) override { return 2; }
    bool accepts = false, takesSeveral = false, onlyCopy = false;
    bool Valida(DString& error) override { return error = invalid, !invalid.strlen(); }
    DString invalid;
    bool Desplaza_Orden_hijo(TElementoGPS* hijo, int pasos) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo campo, TValCampo& v, TParamsRetValCampo&) override;
    bool Modifica_Campo_Global2(TEnumCampo campo, TValCampo& v, DString& error) override;
};

// The document, shown in panels of a main window that only tells them the news.
class WithPanels : public WithWindows, public MainWindowBase {
protected:
    void SetUp() override;
    void TearDown() override;
    static void Foto(const char* nombre);  // of the screen, into the folder in PICTURES
    // Real clicks into a panel's window, and keys.
    static void Click(const wxWindow& box, int x, int y, int button = wxMOUSE_BTN_LEFT);
    static void Keys(const char* texto);

    intptr_t Ejecuta_Comanda(int id, const char*) override { return commands.push_back(id), 0; }
    intptr_t EvEjecutaComanda(int id, const char* p, DString&) override { return Ejecuta_Comanda(id, p); }
    void PostCommand(int id, const char* p) override { Ejecuta_Comanda(id, p); }
    int GetCommandState(int, const char*) override { return CommandVisible; }
    void Datos_Modificados(TElementoGPS* e, EFlgaDatosModificados what) override {
        frames->ForEach([&](TFrameFlotante& p) { p.Datos_Modificados(e, what); });
    }
    void InvalidateAll(const TTipoInvalidate* t) override {
        frames->ForEach([&](TFrameFlotante& p) { p.InvalidateAll(t); });
    }
    void Actu_Checks_Global() override {}
    void Cambia_Objeto_Seleccionado() override {}
    void Traduce_Todo() override {}
    void Actu_Botones_Configurables() override {}
    void Estado(int, const char*) override {}
    void OpenFiles(VectorS<TStringNomFitx>&) override {}
    TGestorFormsPpal& Frames() override { return *frames; }
    TDatos_VarnoGPS* Datos() override { return datos.get(); }

    std::unique_ptr<TDatos_VarnoGPS> datos;
    std::unique_ptr<TGestorFormsPpal> frames;
    FieldsElement* all = nullptr;  // the open data
    std::vector<int> commands;     // that were run
    std::vector<std::string> messages;
    wxFrame* ventana = nullptr;
};
