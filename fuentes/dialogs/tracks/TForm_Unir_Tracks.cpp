/*
 * Brings the clocks of two recordings together and imports the data of the second into the first.
 * Execute copies the source and tries an automatic match, which decides the text and whether that
 * button is enabled. Each button then calls Une_Tracks, which adjusts the copy, checks that the
 * times overlap, imports and closes the dialog. Where it returns early, the dialog stays open for
 * another choice.
 */
#include "dialogs/tracks/TForm_Unir_Tracks.h"

#include "dialogs/FormFields.h"
#include "files/translations/TIdiomaDef.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/TrackTools.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"

namespace {

// When it began to move, or stopped.
TTempsUTC Moving(const TVolGPS& track, bool start) {
    // Works on a copy, because the trimming removes points.
    TVolGPS trimmed;
    trimmed.Asigna_Vuelo(track);
    trimmed.Elimina_Parado_Despegue_Aterrizaje(false);
    return start ? trimmed.Hora__Salida() : trimmed.Hora__Llegada();
}

bool Overlap(const TVolGPS& a, const TVolGPS& b) {
    // Each must start no later than the other ends. 10:00-11:00 and 11:00-12:00 overlap; with
    // 11:30-12:00 the second test fails.
    return a.Hora__Salida().Segs1970() <= b.Hora__Llegada().Segs1970() &&
           b.Hora__Salida().Segs1970() <= a.Hora__Llegada().Segs1970();
}

}  // namespace

void TForm_Unir_Tracks::DeclareControls() {
    Find(LabelDescripcion, "LabelDescripcion");
    Find(BotonUnirSincronizado, "BotonUnirSincronizado");
    DeclareEventVCL(&TForm_Unir_Tracks::BotonUnirSincronizadoClick,
                    "TForm_Unir_Tracks::BotonUnirSincronizadoClick");
    DeclareEventVCL(&TForm_Unir_Tracks::BotonUnirInicioClick, "TForm_Unir_Tracks::BotonUnirInicioClick");
    DeclareEventVCL(&TForm_Unir_Tracks::BotonUnirFinalClick, "TForm_Unir_Tracks::BotonUnirFinalClick");
    DeclareEventVCL(&TForm_Unir_Tracks::BotonUnirTalCualClick, "TForm_Unir_Tracks::BotonUnirTalCualClick");
}

bool TForm_Unir_Tracks::Execute(TVolGPS& target, const TVolGPS& source, int mode) {
    TVolGPS copy;
    copy.Asigna_Vuelo(source);
    // The buttons work through these pointers. source_ points to a local variable, which lives
    // until Ask has returned.
    target_ = &target;
    source_ = &copy;
    mode_ = mode;
    const bool automatic = Autoajusta_Temps_Tracks(target, copy, false);
    // "Both tracks seem to record the same trip....", "The times of the two tracks can't be..."
    LabelDescripcion->Caption = automatic ? PtrIdiomaDef->Vuelos[181] : PtrIdiomaDef->Vuelos[112];
    BotonUnirSincronizado->Enabled = automatic;
    // "Import altitudes", "Import heart rate"
    Caption = mode == WithAltitudes ? PtrIdiomaDef->Vuelos[109] : PtrIdiomaDef->Vuelos[198];
    return Ask();
}

void TForm_Unir_Tracks::Une_Tracks(Match match) {
    bool altitudes = mode_ == WithAltitudes;
    if (altitudes && target_->Vuelo_con_Alturas()) {
        // "The track has altitudes of its own. Keep..."
        const int answer = forms::AskYesNoCancel(PtrIdiomaDef->Vuelos[118]);
        // Yes keeps the track's own altitudes and No replaces them. Any other answer goes back to
        // the dialog before a time has been touched.
        if (answer != ANSWER_Yes && answer != ANSWER_No) return;
        altitudes = answer == ANSWER_No;
    }
    if (match == Match::Automatically) {
        Autoajusta_Temps_Tracks(*target_, *source_, true);
    } else if (match != Match::AsTheyAre) {
        // If the target starts moving at 10:00 and the source at 9:58, two minutes are added to
        // each point of the source.
        const double shift =
            Moving(*target_, match == Match::ByStart) - Moving(*source_, match == Match::ByStart);
        for (int i = 0; i < source_->puntos.Numero(); i++) source_->puntos[i].Temps += shift;
    }
    // The times of the points may have changed, so the copy is brought up to date before its start
    // and end are compared.
    source_->RecalculateTodo();
    // "The second track was recorded at another time. Choose another way."
    if (!Overlap(*target_, *source_)) return forms::ShowNote(PtrIdiomaDef->Vuelos[21913]);
    // The mode goes along separately, since `altitudes` is also false when the user keeps the
    // track's own.
    target_->Importa_Alturas_De(*source_, altitudes, mode_ == WithAltitudes);
    forms::ShowNote(PtrIdiomaDef->Vuelos[94]);  // "The data of the second track were imported."
    Finish();
}
