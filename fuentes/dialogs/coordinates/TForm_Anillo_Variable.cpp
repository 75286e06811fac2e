/*
 * Shows the radius and number of the variable rings from the settings and, on OK, writes them back
 * and switches the rings on. The radius is stored metric and shown in the user's unit.
 */
#include "dialogs/coordinates/TForm_Anillo_Variable.h"

#include "base/TUnidades.h"
#include "settings/TConfig.h"
#include "vcl/controls/TextControls.h"

void TForm_Anillo_Variable::DeclareControls() {
    Find(EditRadio, "EditRadio");
    Find(EditNumeroAnillos, "EditNumeroAnillos");
    Find(LabelUnidad, "LabelUnidad");
    DeclareEventVCL(&TForm_Anillo_Variable::BotOkClick, "TForm_Anillo_Variable::BotOkClick");
}

bool TForm_Anillo_Variable::Ejecuta() {
    radius_.Show(EditRadio,
                 Unidades.Convierte_a_Usuario(Config->TiempoReal.Radio_Anillo_Variable2, MAG_Radio));
    count_.Show(EditNumeroAnillos, Config->TiempoReal.Numero_Anillos_Variable2, 0);
    LabelUnidad->Caption = Unidades.Nombre_Unidad_Mag(MAG_Radio);
    return Ask();
}

void TForm_Anillo_Variable::BotOkClick(TvclObject*) {
    constexpr double kMostRings = 10;
    double radius = 0, count = 0;
    if (!radius_.ReadFilled(radius) || !count_.ReadFilled(count)) return;
    auto& settings = Config->TiempoReal;
    // An untouched radius isn't converted back, so the rounding of the shown text can't creep into
    // the stored one.
    if (radius_.Touched())
        settings.Radio_Anillo_Variable2 = static_cast<float>(Unidades.Convierte_a_Metrico(radius, MAG_Radio));
    // Typing 12 stores 10, -3 stores 0 and 2.7 stores 2.
    settings.Numero_Anillos_Variable2 = static_cast<int>(std::clamp(count, 0.0, kMostRings));
    settings.Usar_Anillo_Variable2 = 1;
    Finish();
}
