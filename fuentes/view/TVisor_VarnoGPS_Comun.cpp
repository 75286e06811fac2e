/*
 * Passes changes of language, datum and settings on to what the view has open, and makes the
 * options manager when it is first asked for. A change goes into the settings or the translations
 * first, then to the options or the document, where there are any. A change of datum also carries
 * the centre of the view over.
 */
#include "view/TVisor_VarnoGPS_Comun.h"

#include "base/TRegistra.h"
#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "vcl/dialogs/MessageBox.h"
#include "view/options/TConfigManager.h"

TVisor_VarnoGPS_Comun::TVisor_VarnoGPS_Comun(IDC_VarnoGPS& view)
    : TElementoGPS(OBJ_View, nullptr), idc(view) {}
TVisor_VarnoGPS_Comun::~TVisor_VarnoGPS_Comun() = default;

bool TVisor_VarnoGPS_Comun::Config_SetValorStr(const char* section, const char* key, const char* text) {
    return Config->SetValorStr(section, key, text);
}

void TVisor_VarnoGPS_Comun::Cambia_Idioma(int language) {
    TIdiomaDef::Cambia_Idioma(language);
    if (options_) options_->ReTranslate();
    if (DatosC) DatosC->Mapas().LanguageChanged();
}

void TVisor_VarnoGPS_Comun::Cambia_Datum_Interno(int datum) {
    auto& coords = Config->Coordenadas;
    // The old datum and the centre must be read before the settings change: the centre is
    // converted as well, and put back at the same scale once the document has followed.
    const int former = coords.Datum;
    TPuntoCoord centre;
    float scale = 0;
    const bool hasView = idc.Get_Centro_y_Escala(centre, scale);
    if (hasView) centre.Convierte_Datum(former, datum);
    coords.Datum = datum;
    coords.DatumDisplay = datum;
    if (DatosC) DatosC->Cambia_Datums_Todo(former, datum);
    if (hasView) idc.Posiciona_Centro_y_Escala(centre, scale);
}

void TVisor_VarnoGPS_Comun::Cambia_Datum_Display(int datum) {
    Config->Coordenadas.DatumDisplay = datum;
    Datos_Modificados(nullptr);
}

TConfigManagerMain* TVisor_VarnoGPS_Comun::GetConfigManagerMain(bool create) {
    if (!options_ && create) {
        options_ = std::make_unique<TConfigManagerMain>(this);
        DString error;
        // A failed load is only logged. The manager stays in options_, so it is returned all the
        // same and later calls don't load again.
        if (!options_->Load_XML(error)) RegistraComun(DString("options.vxml: ") << error);
    }
    return options_.get();
}

void TVisor_VarnoGPS_Comun::EndProperties_restartGPS() {
    if (options_) options_->restartGps = true;
}

int TVisor_VarnoGPS_Comun::AvisarReinicioRequerido() {
    // "This change takes effect when the program..."
    return Application_MessageBox(PtrIdiomaDef->DudazUZI[317], nullptr, MB_Information);
}
