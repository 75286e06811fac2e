#pragma once
#include "elements/lifetime/RefElemento.h"
#include "vcl/forms/Forms.h"

class TButton;
class TCFrame_Arbol_Datos;
class TCFrame_Propiedades;
class TConfigManager;
class TConfigManagerMain;
class TEdit;
class TPanel;
class TSplitter;
class TStatusBar;
class TVisor_VarnoGPS;

// The options: a tree of pages, the settings of the chosen one, and a search for both. What is changed counts
// at once; there is no cancel.
//
// There is one window, which stays, hidden or not, until the program ends.
class TForm_Opciones_New : public TForm {
public:
    TForm_Opciones_New();
    ~TForm_Opciones_New() override;
    void DeclareControls() override;

    static void Abre(TVisor_VarnoGPS& view, const char* page);
    static TForm_Opciones_New* OpenOne();  // null while it is hidden

    // pagina: the `id` of a page, which is then shown with what lies below it; null: all.
    void Init(TVisor_VarnoGPS& view, const char* page);
    void Datos_Modificados(TElementoGPS* e);
    void ReTranslate();  // the language has changed
    bool Ejecuta_Comanda(int id, const char* param);
    int GetCommandState(int id, const char* param);  // -1: not one of its commands

    TEdit* EditSearch = nullptr;
    TButton *BotonOk = nullptr, *BotHelp = nullptr;
    TPanel *Panel1 = nullptr, *Panel2 = nullptr, *PanelInferior = nullptr;
    TSplitter* Splitter1 = nullptr;
    TStatusBar* StatusBar1 = nullptr;
    TCFrame_Arbol_Datos* tree = nullptr;
    TCFrame_Propiedades* properties = nullptr;

private:
    void EvCambiaSelect(TElementoGPS* e);
    void BotHelpClick(TvclObject*) {}
    void BotonOkClick(TvclObject*) { Close(); }
    void EditSearchChange(TvclObject*);
    void FormClose(TvclObject*);
    void SetTexts();

    TVisor_VarnoGPS* view_ = nullptr;
    TConfigManagerMain* options_ = nullptr;
    RefElemento first_;  // the page that the tree begins with
    DString folders_;    // of maps and data when the window opened: a change reads them anew
    std::unique_ptr<TConfigManager> nothingFound_;  // a page whose title says so
};
