#include "view/TVisor_VarnoGPS_Comun.h"

#include "base/TRegistra.h"
#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/colours/TColorVariableHipsometrico.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/MainWindow.h"
#include "settings/TConfig.h"
#include "vcl/dialogs/MessageBox.h"
#include "view/options/TConfigManager.h"

TVisor_VarnoGPS_Comun::TVisor_VarnoGPS_Comun(IDC_VarnoGPS& view) : idc(view) {}
TVisor_VarnoGPS_Comun::~TVisor_VarnoGPS_Comun() = default;

bool TVisor_VarnoGPS_Comun::Config_SetValorStr(const char* sec, const char* clave, const char* texto) {
    if (!Config->SetValorStr(sec, clave, texto)) return false;
    if (DString(clave) == "Hypsometric_Colors") colores_hipsometricos.Lee();
    Invalidate(nullptr);
    return true;
}

void TVisor_VarnoGPS_Comun::Cambia_Idioma(int idioma) {
    TIdiomaDef::Cambia_Idioma(idioma);
    if (opciones_) opciones_->ReTranslate();
}

void TVisor_VarnoGPS_Comun::Cambia_Datum_Interno(int datum) {
    auto& coords = Config->Coordenadas;
    const int antes = coords.Datum;
    TPuntoCoord centro;
    float escala = 0;
    const bool hay_vista = idc.Get_Centro_y_Escala(centro, escala);
    if (hay_vista) centro.Convierte_Datum(antes, datum);
    coords.Datum = datum;
    coords.DatumDisplay = datum;
    if (TDatos_VarnoGPS* datos = VentanaPrincipal ? VentanaPrincipal->Datos() : nullptr)
        for (const ColeccionDocumento& c : datos->Colecciones())
            if (c.nodo) c.nodo->Cambia_Datums_Todo(antes, datum);
    if (hay_vista) idc.Posiciona_Centro_y_Escala(centro, escala);
}

void TVisor_VarnoGPS_Comun::Cambia_Datum_Display(int datum) {
    Config->Coordenadas.DatumDisplay = datum;
    if (VentanaPrincipal) VentanaPrincipal->Datos_Modificados(nullptr, DM_General);
}

TConfigManagerMain* TVisor_VarnoGPS_Comun::GetConfigManagerMain(bool crea) {
    if (!opciones_ && crea) {
        opciones_ = std::make_unique<TConfigManagerMain>(this);
        DString error;
        if (!opciones_->Load_XML(error)) RegistraComun(DString("options.vxml: ") << error);
    }
    return opciones_.get();
}

void TVisor_VarnoGPS_Comun::EndProperties_restartGPS() {
    if (opciones_) opciones_->reinicia_gps = true;
}

int TVisor_VarnoGPS_Comun::AvisarReinicioRequerido() {
    return Application_MessageBox(PtrIdiomaDef->DudazUZI[317], nullptr, MB_Information);
}
