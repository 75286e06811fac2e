#include "dialogs/TForm_Opciones_New.h"

#include "commands/Commands.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/properties/TCFrame_Propiedades.h"
#include "frames/tree/TCFrame_Arbol_Datos.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/StatusBar.h"
#include "vcl/controls/TSplitter.h"
#include "vcl/controls/TextControls.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/options/TCampoConfigRaro.h"
#include "view/options/TConfigManager.h"

static TForm_Opciones_New* theOnly = nullptr;

void TForm_Opciones_New::Abre(TVisor_VarnoGPS& view, const char* page) {
    if (!theOnly) theOnly = new TForm_Opciones_New;  // the main window deletes it
    theOnly->Init(view, page);
}

TForm_Opciones_New* TForm_Opciones_New::OpenOne() {
    return theOnly && theOnly->IsShown() ? theOnly : nullptr;
}

static DString DataFolders() {
    DString all;
    const auto& folders = Config->Directorios;
    for (const TConfigDirs* kind : {&folders.Maps2, &folders.Vuelos, &folders.Balizas, &folders.Rutas})
        all << kind->Texto.d_str() << "|";
    return all;
}

// Puts a panel of the main window into one of the form's.
static void PutPanel(TFrameFlotante& panel, TPanel& place) {
    panel.Create(place.Window());
    panel.Construct();
    panel.DfmData.Align = 5;  // fills it
    place.RelayoutVCL();
}

TForm_Opciones_New::TForm_Opciones_New() {
    Create_wx();
    properties = new TCFrame_Propiedades;
    tree = new TCFrame_Arbol_Datos;
    tree->multipleSelection = false;
    tree->solo_lectura = true;
    tree->onSelectionChange = [this](TElementoGPS* e) { EvCambiaSelect(e); };
    properties->onOtherElement = [this](TElementoGPS& page) { tree->Selecciona_Elemento(page); };
    PutPanel(*properties, *Panel2);
    PutPanel(*tree, *Panel1);
    properties->EscapeCloses(*this);
    RelayoutVCL();
}

TForm_Opciones_New::~TForm_Opciones_New() {
    if (theOnly == this) theOnly = nullptr;
}

void TForm_Opciones_New::DeclareControls() {
    EditSearch = GetVCL_control<TEdit>("EditSearch");
    BotonOk = GetVCL_control<TButton>("BotonOk");
    BotHelp = GetVCL_control<TButton>("BotHelp");
    Panel1 = GetVCL_control<TPanel>("Panel1");
    Panel2 = GetVCL_control<TPanel>("Panel2");
    PanelInferior = GetVCL_control<TPanel>("PanelInferior");
    Splitter1 = GetVCL_control<TSplitter>("Splitter1");
    StatusBar1 = GetVCL_control<TStatusBar>("StatusBar1");
    DeclareEventVCL(&TForm_Opciones_New::BotHelpClick, "TForm_Opciones_New::BotHelpClick");
    DeclareEventVCL(&TForm_Opciones_New::BotonOkClick, "TForm_Opciones_New::BotonOkClick");
    DeclareEventVCL(&TForm_Opciones_New::EditSearchChange, "TForm_Opciones_New::EditSearchChange");
    DeclareEventVCL(&TForm_Opciones_New::FormClose, "TForm_Opciones_New::FormClose");
}

void TForm_Opciones_New::SetTexts() {
    SetTitle(DString(PtrIdiomaDef->Opciones[0]));  // "Options"
    BotonOk->Caption = PtrIdiomaDef->Windows.Accept;
    EditSearch->SetHint(DString(PtrIdiomaDef->Opciones[306]));  // "Search settings"
}

void TForm_Opciones_New::Init(TVisor_VarnoGPS& view, const char* page) {
    view_ = &view;
    if (!nothingFound_) nothingFound_ = std::make_unique<TConfigManager>(nullptr, nullptr);
    options_ = view.GetConfigManagerMain(true);
    EditSearch->ChangeValue("");  // the last search would hide what is asked for now
    options_->SetSearchFilter("");
    TConfigManager* first = page && *page ? options_->RetornaPaginaId(page) : nullptr;
    if (!first) first = options_;
    first_ = first;
    TConfigManager* shown = first->TieneHijos() ? &first->Paginas()[0] : first;

    SetTexts();
    tree->Init(view_, first);
    tree->Selecciona_Elemento(*shown);
    properties->Init(shown, view_, true);
    folders_ = DataFolders();
    Show();
    Raise();
    tree->SetFocus();  // each time, as at first
    TTopForms::Push(this);
}

void TForm_Opciones_New::EvCambiaSelect(TElementoGPS* e) {
    if (e != first_) properties->ReInit(e);
}

void TForm_Opciones_New::EditSearchChange(TvclObject*) {
    if (!options_) return;
    DString filter = EditSearch->GetValue();
    filter.Saca_EspaciosTabs_AntesDespues();
    filter.A_Mayusculas();
    options_->SetSearchFilter(filter);
    Datos_Modificados(options_);
    // The first page with something on it, when nothing is left of the one shown.
    const TElementoGPS* shown = properties->GetMainElem();
    if (shown && shown != nothingFound_.get() && shown->bits.visible) return;
    VectorP<TElementoGPS> pages(10, 10, false);
    options_->ObtenHijos_Adv(pages, nullptr);
    if (pages.Numero()) return tree->Selecciona_Elemento(pages[0]), properties->ReInit(&pages[0]);
    nothingFound_->nombre = PtrIdiomaDef->Opciones[20101];  // "No setting matches the search."
    properties->ReInit(nothingFound_.get());
}

void TForm_Opciones_New::Datos_Modificados(TElementoGPS* e) {
    tree->Datos_Modificados(e, DM_General);
    properties->Datos_Modificados(e, DM_General);
}

void TForm_Opciones_New::ReTranslate() {
    SetTexts();
    Datos_Modificados(nullptr);
}

bool TForm_Opciones_New::Ejecuta_Comanda(int id, const char* param) {
    return IsShown() && properties->Ejecuta_Comanda(id, param);
}

int TForm_Opciones_New::GetCommandState(int id, const char* param) {
    return IsShown() ? properties->GetCommandState(id, param) : -1;
}

void TForm_Opciones_New::FormClose(TvclObject*) {
    properties->EndEditors();
    if (!(folders_ == DataFolders())) view_->Post_Ejecuta_Comanda_ObjD(CMD_ScanMapIndex);
    if (std::exchange(options_->restartGps, false) && OptionHooks.RestartGps) OptionHooks.RestartGps();
    TTopForms::Pop(this);
}
