/*
 * Asks for a date, a time of day and a speed, and hands them to the track as one moment and a
 * metric speed. BotOkClick checks what was typed before it closes the dialog, and leaves the speed
 * in speed_ for Ejecuta to convert.
 */
#include "dialogs/tracks/TForm_Tiempos_Tracks.h"

#include "base/TUnidades.h"
#include "dialogs/FormFields.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/FieldTexts.h"
#include "vcl/controls/DateRichColour.h"

void TForm_Tiempos_Tracks::DeclareControls() {
    Find(DateTimePickerFecha, "DateTimePickerFecha");
    Find(DateTimePickerHora, "DateTimePickerHora");
    Find(EditVelocidad, "EditVelocidad");
    Find(LabelUnitsVel, "LabelUnitsVel");
    DeclareEventVCL(&TForm_Tiempos_Tracks::BotOkClick, "TForm_Tiempos_Tracks::BotOkClick");
}

bool TForm_Tiempos_Tracks::Ejecuta(TVolGPS& track) {
    TTempsUTC moment;
    moment.Set_Ahora();
    // The track's own offset from UTC counts if it has a fixed one.
    const TTempsLocal now =
        track.hora_local_fijada ? TTempsLocal(moment, track.hora_local) : TTempsLocal(moment);
    DateTimePickerFecha->DateTime = now;
    DateTimePickerHora->DateTime = now;
    EditVelocidad->Text = DString();
    LabelUnitsVel->Caption = Unidades.Nombre_Unidad_Mag(MAG_Speed);
    if (!Ask()) return false;

    TTemps local, timeOfDay;
    DateTimePickerFecha->GetTemps(local);
    DateTimePickerHora->GetTemps(timeOfDay);
    // Joins the day of one picker to the time of the other.
    local.Set_Hora(timeOfDay);
    track.Asigna_Fecha_Velocidad(TypedMoment(track, local), Unidades.Convierte_a_Metrico(speed_, MAG_Speed));
    return true;
}

void TForm_Tiempos_Tracks::BotOkClick(TvclObject*) {
    // Compared before the conversion to metric; it also keeps out zero and negative speeds.
    constexpr double kSlowest = 0.00001;
    TEdit& time = DateTimePickerHora->TimeEdit();
    // One colon means that the seconds were left out: "8:30" becomes "8:30:00" before it is read.
    if (DString(time.Text).Cuenta_Caracter(':') == 1) time.AppendText(":00");
    TTemps typed;
    typed.Set_Ahora();
    if (!typed.Lee_Hora(DString(time.Text)) || !typed.Es_Valido())
        forms::Refuse(time);
    else if (forms::ReadNumber(*EditVelocidad, speed_) &&
             (speed_ >= kSlowest || forms::Refuse(*EditVelocidad)))
        Finish();
}
