#include "app/Core.h"

#include "app/MyFrame.h"
#include "document/TDatos_VarnoGPS_PC.h"
#include "elements/colours/TColorVariableHipsometrico.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "settings/CommandLine.h"
#include "settings/TConfig.h"
#include "vcl/dialogs/MessageBox.h"
#include "view/TVisor_VarnoGPSwx.h"

TNucleo::TNucleo(MyFrame& ventana)
    : ventana_(ventana),
      datos_(std::make_unique<TDatos_VarnoGPS_PC>(nullptr)),
      visor_(std::make_unique<TVisor_VarnoGPSwx>()) {
    visor_->onActuChecks = [&ventana] { ventana.Actu_Checks_Global(); };
    datos_->Set_Ventana(&ventana);
}

TNucleo::~TNucleo() { datos_->Set_Ventana(nullptr); }

bool TNucleo::Inicializa(DString& error) {
    bool ok = true;
    const auto paso = [&](bool hecho, const DString& motivo) {
        if (hecho) return;
        ok = false;
        error << motivo << "\n";
    };
    DString motivo;
    paso(TIdiomaDef::Init2(-1, motivo), motivo);
    paso(!ok || TIdiomaDef::Numero_Idiomas() > 0, "idioma.def holds no texts");
    datos_->Init_Nombres();
    colores_hipsometricos.Lee();
    paso(Datums->Lee(motivo = ""), motivo);
    paso(ListaProyecciones->Init(motivo = ""), motivo);
    visor_->Inicializa();
    return ok;
}

void TNucleo::AbreInicio(bool&) {
    VectorS<TStringNomFitx> ficheros;
    if (GetFiles_CmdLine(ficheros)) AbreFicheros(ficheros);
}

void TNucleo::AbreFicheros(VectorS<TStringNomFitx>& ficheros) {
    DString aviso;
    for (const TStringNomFitx& f : ficheros) {
        const bool hay =
            TFitxUtils::Verifica_Existencia_Archivo(f) || TFitxUtils::Verifica_Existencia_Carpeta(f);
        DString linea;
        linea.Dsprintf(hay ? PtrIdiomaDef->DudazUZI[910] : PtrIdiomaDef->DudazUZI[50], f.c_str());
        aviso << linea << "\n";
    }
    if (aviso.strlen()) Application_MessageBox(aviso, nullptr, MB_Information);
}

bool TNucleo::Comanda(int, const char*, intptr_t&, DString&) { return false; }
int TNucleo::Estado(int, const char*) { return ComandaVisible; }
void TNucleo::Traduce() {
    visor_->Cambia_Idioma(Config->General.num_idioma);
    datos_->Init_Nombres();
}
void TNucleo::Beat() { datos_->basura.TimerBeat(); }
bool TNucleo::PuedeCerrar() { return true; }
