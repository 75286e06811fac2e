/*
 * Shows the stored ring radius in the user's units, with the option for parallels, and writes both
 * back on OK. `BotOkClick` changes no setting until the radius has been read.
 */
#include "dialogs/coordinates/TForm_Anillo_Fijo.h"

#include "base/TUnidades.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"

void TForm_Anillo_Fijo::DeclareControls() {
    Find(EditRadio, "EditRadio");
    Find(LabelUnidad, "LabelUnidad");
    Find(CheckBoxParalelas, "CheckBoxParalelas");
    DeclareEventVCL(&TForm_Anillo_Fijo::BotOkClick, "TForm_Anillo_Fijo::BotOkClick");
}

bool TForm_Anillo_Fijo::Ejecuta() {
    radius_.Show(EditRadio, Unidades.Convierte_a_Usuario(Config->TiempoReal.Radio_Anillo_Fijo2, MAG_Radio));
    LabelUnidad->Caption = Unidades.Nombre_Unidad_Mag(MAG_Radio);
    CheckBoxParalelas->Checked = Config->TiempoReal.Usar_Paralelas_Proa2 != 0;
    return Ask();
}

void TForm_Anillo_Fijo::BotOkClick(TvclObject*) {
    double radius = 0;
    if (!radius_.ReadFilled(radius)) return;
    auto& settings = Config->TiempoReal;
    // A radius that wasn't touched isn't converted back, so the rounding of the displayed text
    // can't alter the stored value.
    if (radius_.Touched())
        settings.Radio_Anillo_Fijo2 = static_cast<float>(Unidades.Convierte_a_Metrico(radius, MAG_Radio));
    settings.Usar_Paralelas_Proa2 = CheckBoxParalelas->Checked ? 1 : 0;
    settings.Usar_Anillo_Fijo2 = 1;
    Finish();
}
