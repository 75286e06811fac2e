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

static TForm_Opciones_New* unica = nullptr;

void TForm_Opciones_New::Abre(TVisor_VarnoGPS& visor, const char* pagina) {
    if (!unica) unica = new TForm_Opciones_New;  // the main window deletes it
    unica->Init(visor, pagina);
}

TForm_Opciones_New* TForm_Opciones_New::Abierta() { return unica && unica->IsShown() ? unica : nullptr; }

static DString DataFolders() {
    DString all;
    const auto& folders = Config->Directorios;
    for (const TConfigDirs* kind : {&folders.Maps2, &folders.Vuelos, &folders.Balizas, &folders.Rutas})
        all << kind->Texto.d_str() << "|";
    return all;
}

// Puts a panel of the main window into one of the form's.
static void Pon_Panel(TFrameFlotante& panel, TPanel& sitio) {
    panel.Create(sitio.Ventana());
    panel.Construct();
    panel.DatosDFM.Align = 5;  // fills it
    sitio.RelayoutVCL();
}

TForm_Opciones_New::TForm_Opciones_New() {
    Create_wx();
    propiedades = new TCFrame_Propiedades;
    arbol = new TCFrame_Arbol_Datos;
    arbol->seleccion_multiple = false;
    arbol->solo_lectura = true;
    arbol->onCambiaSelect = [this](TElementoGPS* e) { EvCambiaSelect(e); };
    Pon_Panel(*propiedades, *Panel2);
    Pon_Panel(*arbol, *Panel1);
    propiedades->EscapeCloses(*this);
    RelayoutVCL();
}

TForm_Opciones_New::~TForm_Opciones_New() {
    if (unica == this) unica = nullptr;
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

void TForm_Opciones_New::Pon_Textos() {
    SetTitle(DString(PtrIdiomaDef->Opciones[0]));  // "Options"
    BotonOk->Caption = PtrIdiomaDef->Windows.Aceptar;
    EditSearch->SetHint(DString(PtrIdiomaDef->Opciones[306]));  // "Search settings"
}

void TForm_Opciones_New::Init(TVisor_VarnoGPS& visor, const char* pagina) {
    visor_ = &visor;
    if (!nothingFound_) nothingFound_ = std::make_unique<TConfigManager>(nullptr, nullptr);
    opciones_ = visor.GetConfigManagerMain(true);
    TConfigManager* primera = pagina && *pagina ? opciones_->RetornaPaginaId(pagina) : nullptr;
    if (!primera) primera = opciones_;
    primera_ = primera;
    TConfigManager* mostrada = primera->TieneHijos() ? &primera->Paginas()[0] : primera;

    Pon_Textos();
    arbol->Init(visor_, primera);
    arbol->Selecciona_Elemento(*mostrada);
    propiedades->Init(mostrada, visor_, true);
    folders_ = DataFolders();
    Show();
    Raise();
    TTopForms::Push(this);
}

void TForm_Opciones_New::EvCambiaSelect(TElementoGPS* e) {
    if (e != primera_) propiedades->ReInit(e);
}

void TForm_Opciones_New::EditSearchChange(TvclObject*) {
    if (!opciones_) return;
    DString filtro = EditSearch->GetValue();
    filtro.Saca_EspaciosTabs_AntesDespues();
    filtro.A_Mayusculas();
    opciones_->SetSearchFilter(filtro);
    Datos_Modificados(opciones_);
    // The first page with something on it, when nothing is left of the one shown.
    const TElementoGPS* mostrada = propiedades->GetMainElem();
    if (mostrada && mostrada != nothingFound_.get() && mostrada->bits.visible) return;
    VectorP<TElementoGPS> paginas(10, 10, false);
    opciones_->ObtenHijos_Adv(paginas, nullptr);
    if (paginas.Numero()) return arbol->Selecciona_Elemento(paginas[0]), propiedades->ReInit(&paginas[0]);
    nothingFound_->nombre = PtrIdiomaDef->Opciones[20101];  // "No setting matches the search."
    propiedades->ReInit(nothingFound_.get());
}

void TForm_Opciones_New::Datos_Modificados(TElementoGPS* e) {
    arbol->Datos_Modificados(e, DM_General);
    propiedades->Datos_Modificados(e, DM_General);
}

void TForm_Opciones_New::ReTranslate() {
    Pon_Textos();
    Datos_Modificados(nullptr);
}

bool TForm_Opciones_New::Ejecuta_Comanda(int id, const char* param) {
    return IsShown() && propiedades->Ejecuta_Comanda(id, param);
}

int TForm_Opciones_New::Estado_Comanda(int id, const char* param) {
    return IsShown() ? propiedades->Estado_Comanda(id, param) : -1;
}

void TForm_Opciones_New::FormClose(TvclObject*) {
    propiedades->EndEditors();
    if (!(folders_ == DataFolders())) visor_->Post_Ejecuta_Comanda_ObjD(CMD_ScanMapIndex);
    if (std::exchange(opciones_->reinicia_gps, false) && OpcionesHooks.Reinicia_GPS)
        OpcionesHooks.Reinicia_GPS();
    TTopForms::Pop(this);
}
