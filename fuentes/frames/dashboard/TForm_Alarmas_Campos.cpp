/*
 * Edits the upper and lower limit of a field's alarm, and its sound if asked to. Ejecuta converts
 * the stored metric limits to a unit that suits the user, fills the controls and waits for the
 * answer. The OK button reads the ticked numbers into each Limit and refuses to finish if one
 * can't be read, and after that Ejecuta converts them back and stores the alarm. The alarm is left
 * as it was unless the dialog is accepted.
 */
#include "frames/dashboard/TForm_Alarmas_Campos.h"

#include "base/DecimalMark.h"
#include "base/Pace.h"
#include "elements/fields/FieldFormat.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/lifetime/RefElemento.h"
#include "files/translations/TIdiomaDef.h"
#include "navigation/fleet/TAlarmaCampo.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"

namespace {

using Limit = TForm_Alarmas_Campos::Limit;

// A way ahead is told in metres, and from afar in kilometres or miles; its limits are, too.
TEnumUnidades UnitOf(TEnumCampo field, double metric) {
    return IsNavigationDistance(field) ? UnitShown(field, metric) : UsersUnit(field, Magnitud_Campo(field));
}

void ShowLimit(Limit& limit, bool on, double metric, TEnumCampo field, double now) {
    limit.on->Checked = on;
    // A limit that is off takes the unit that suits the field's present value. The unit is kept in
    // the Limit because TakeLimit must convert back from the very same one.
    limit.inUnit = UnitOf(field, on ? metric : now);
    const TEnumTipoMagnitudes magnitude = Magnitud_Campo(field);
    limit.number.mostThousands = magnitude == MAG_Altitude ? kThousandsOfHeight : 0;
    const double value =
        Unidades.Convierte(metric, magnitude, Unidades.Unidad_Internacional(magnitude), limit.inUnit);
    if (IsPace(limit.inUnit))
        limit.number.Show(limit.edit, value, MinutesAndSeconds(value));
    else
        limit.number.Show(limit.edit, value,
                          value > 0 && value < 10 ? 3 : 1);  // 50 m are 0.027 nautical miles
    if (!on && metric == 0) limit.edit->Text = "";           // it never had one
    limit.unit->Caption = Unidades.Nombre_Unidad(limit.inUnit);
}

void TakeLimit(const Limit& limit, bool& on, double& metric, TEnumCampo field) {
    on = limit.on->Checked;
    // A limit that is switched off keeps its old number, which is shown again next time. The value
    // is valid here only because BotOkClick has read it for each ticked limit.
    if (on) metric = Unidades.Convierte_a_Metrico(limit.value, Magnitud_Campo(field), limit.inUnit);
}

}  // namespace

void TForm_Alarmas_Campos::DeclareControls() {
    Find(maximum.on, "CheckBoxMaximo");
    Find(maximum.edit, "EditMaximo");
    Find(maximum.unit, "LabelUnitMaximo");
    Find(minimum.on, "CheckBoxMinimo");
    Find(minimum.edit, "EditMinimo");
    Find(minimum.unit, "LabelUnitMinimo");
    Find(CheckBoxSonidos, "CheckBoxSonidos");
    Find(LabelNomSonido, "LabelNomSonido");
    DeclareEventVCL(&TForm_Alarmas_Campos::Actu_Enables, "TForm_Alarmas_Campos::Actu_Enables");
    DeclareEventVCL(&TForm_Alarmas_Campos::BotSelectSonidoClick,
                    "TForm_Alarmas_Campos::BotSelectSonidoClick");
    DeclareEventVCL(&TForm_Alarmas_Campos::BotOkClick, "TForm_Alarmas_Campos::BotOkClick");
}

void TForm_Alarmas_Campos::Ejecuta(TAlarmaCampo& alarm, TEnumCampo field, bool withSound, double now) {
    if (withSound) Caption = PtrIdiomaDef->Menu[683];  // "Alarm"
    DString name;
    Nombre_Campo(field, name);
    GetVCL_control<TLabel>("LabelCampo")->Caption = name;
    ShowLimit(maximum, alarm.maximumOn, alarm.maximum, field, now);
    ShowLimit(minimum, alarm.minimumOn, alarm.minimum, field, now);
    GetVCL_control<TPanel>("PanelSonidos")->Visible = withSound;
    CheckBoxSonidos->Checked = alarm.soundOn;
    // An alarm without a sound starts with the usual one, and OK then stores that name if sounds
    // are being edited.
    sound_ = alarm.sound.strlen() ? alarm.sound : TStringNomFitx(kUsualSound);
    Actu_Enables(this);
    // The alarm belongs to somebody else and may be destroyed while the dialog is open. The
    // reference is then empty and nothing is written.
    const RefElemento alive = &alarm;
    if (!Ask() || !alive) return;

    TakeLimit(maximum, alarm.maximumOn, alarm.maximum, field);
    TakeLimit(minimum, alarm.minimumOn, alarm.minimum, field);
    if (withSound) {
        alarm.soundOn = CheckBoxSonidos->Checked;
        alarm.sound = sound_;
    }
    alarm.Guarda();
}

void TForm_Alarmas_Campos::Actu_Enables(TvclObject*) {
    for (Limit* limit : {&maximum, &minimum})
        limit->edit->Enabled = limit->unit->Enabled = limit->on->Checked;
    GetVCL_control<TButton>("BotSelectSonido")->Enabled = CheckBoxSonidos->Checked;
    LabelNomSonido->Caption = sound_.nom_fitx_ext();
    LabelNomSonido->Enabled = CheckBoxSonidos->Checked;  // hidden, it would change the width
}

void TForm_Alarmas_Campos::BotSelectSonidoClick(TvclObject*) {
    // Cancelling the choice of a file keeps the earlier sound.
    if (TStringNomFitx chosen;
        Get_Nombre_Archivo(TA_SonidosAlarma, chosen, GNA_Abrir, PtrIdiomaDef->Opciones[98]))  // "Sound file"
        sound_ = chosen;
    Actu_Enables(this);
}

void TForm_Alarmas_Campos::BotOkClick(TvclObject*) {
    for (Limit* limit : {&maximum, &minimum})
        if (limit->on->Checked && !limit->number.Read(limit->value)) return;
    Finish();
}
