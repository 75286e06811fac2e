/*
 * Shows the figures of stretches of tracks side by side, either in a window that stays open for a
 * view or modally for stretches that a caller hands in. Both ways end in the private Actualiza,
 * which picks the fields and gives them to the list together with the stretches. view_ tells the
 * two apart: Activa sets it, Ejecuta clears it, and the public Actualiza does nothing while it is
 * null. The export buttons write what the list then holds as a web page.
 */
#include "dialogs/choosers/TForm_Propiedades_Subtrack.h"

#include "base/TRegistroUsuario.h"
#include "dialogs/WindowOfView.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/gpx/XmlNames.h"
#include "frames/lists/TFrame_Lista_Propiedades.h"
#include "tracks/TVolGPS.h"
#include "vcl/controls/Buttons.h"
#include "view/TVisor_VarnoGPS.h"

namespace {

// The file name heads the fields when there are several stretches to tell apart; for a single one
// it is left out.
TCampos Figures(bool several) {
    TCampos fields;
    const auto add = [&](bool wanted, std::initializer_list<TEnumCampo> some) {
        for (const TEnumCampo field : some)
            if (wanted) fields.Anyade(field);
    };
    add(several, {CAMPO_TrackFile});
    add(true, {CAMPO_TrackDate,
               CAMPO_TrackDuration,
               CAMPO_TrackHighestClimbRate,
               CAMPO_TrackHighestSinkRate,
               CAMPO_TrackVerticalSpeed,
               CAMPO_TrackAltitudeRange,
               CAMPO_TrackTurns,
               CAMPO_TrackTurnsToRight,
               CAMPO_TrackTurnsToLeft,
               CAMPO_TrackStart,
               CAMPO_TrackEnd,
               CAMPO_TrackStraightDistance,
               CAMPO_TrackDistance,
               CAMPO_TrackDistanceWithClimbs,
               CAMPO_TrackHighestAltitude,
               CAMPO_TrackLowestAltitude,
               CAMPO_TrackAltitudeFromStartToEnd,
               CAMPO_TrackTotalClimb,
               CAMPO_TrackTotalDescent,
               CAMPO_TrackAltitudeGainedOverStart,
               CAMPO_TrackHighestSpeed,
               CAMPO_TrackAverageSpeed});
    // These two checks are independent of each other and of the number of stretches.
    add(Registro.EsVarnoGPS_Ulsen(), {CAMPO_TrackGlideRatioInStraightLine, CAMPO_TrackGlideRatio});
    add(Registro.EsVarnoGPS_Perdo(), {CAMPO_TrackSlope, CAMPO_TrackSteepestClimb, CAMPO_TrackSteepestDescent,
                                      CAMPO_TrackPower, CAMPO_TrackArea});
    return fields;
}

}  // namespace

TForm_Propiedades_Subtrack::TForm_Propiedades_Subtrack() : stretches_(20, 20, true) {
    Create_wx();
    GetVCL_control<TButton>("BotImprimir")->Visible = Registro.EsModoProto();
}

TForm_Propiedades_Subtrack::~TForm_Propiedades_Subtrack() = default;

void TForm_Propiedades_Subtrack::DeclareControls() {
    using F = TForm_Propiedades_Subtrack;
    DeclareEventVCL(&F::BotImprimirClick, "TForm_Propiedades_Subtrack::BotImprimirClick");
    DeclareEventVCL(&F::BotExportarClick, "TForm_Propiedades_Subtrack::BotExportarClick");
    Embed(list, "Frame_Lista_Propiedades1");
}

TForm_Propiedades_Subtrack* TForm_Propiedades_Subtrack::Of(TVisor_VarnoGPS& view, bool create) {
    return WindowOfView<TForm_Propiedades_Subtrack>(view, create);
}

void TForm_Propiedades_Subtrack::Activa(TVisor_VarnoGPS& view) {
    // ShowStretchesOfView uses view_ without a check, so it has to be set before.
    view_ = &view;
    TranslateCaptions();
    ShowStretchesOfView();
    Show();  // as wide as the first of them need
}

void TForm_Propiedades_Subtrack::Actualiza() {
    // A hidden window isn't kept up to date; Activa fills it again when it is next opened.
    if (view_ && IsShown()) ShowStretchesOfView();
}

void TForm_Propiedades_Subtrack::ShowStretchesOfView() {
    stretches_.Vacia();
    for (const TVolGPS& track : view_->Datos().Tracks()) {
        auto stretch = std::make_unique<TVolGPS>();
        // A track that yields no stretch gets no place in the list. With two tracks of which one
        // yields none, Numero() is 1 below, and the file name is left out as for a single track.
        if (!track.Crea_Subvuelo(*stretch, view_->Tool<TIntervalSubtrack>())) continue;
        stretch->nombre = NameFromFile(track.FileOrName());
        // The stretch is named while the pointer still holds it; release() then gives it up to
        // stretches_.
        stretches_.Anyade(stretch.release());
    }
    Actualiza(stretches_);
}

void TForm_Propiedades_Subtrack::Actualiza(VectorP<TVolGPS>& stretches) {
    fields_ = Figures(stretches.Numero() > 1);
    list->Set_Datos(stretches, fields_);
    list->Activa();
}

void TForm_Propiedades_Subtrack::Ejecuta(VectorP<TVolGPS>& stretches) {
    // Without a view, a call of Actualiza() during the dialog can't replace the caller's stretches
    // by those of the view. It stays so afterwards, until Activa is called again.
    view_ = nullptr;
    Hide();
    Actualiza(stretches);
    ShowModal();
    // The caller's stretches may be gone once this returns, so the list goes back to the form's
    // own.
    Actualiza(stretches_);
}

void TForm_Propiedades_Subtrack::Export(const char* title) {
    if (TStringNomFitx file; Get_Nombre_Archivo(TA_Html, file, GNA_Guardar, title))
        list->Guarda_WEB(file, false);
}

// "Save as a web page"
void TForm_Propiedades_Subtrack::BotImprimirClick(TvclObject*) { Export(PtrIdiomaDef->Menu[51]); }
void TForm_Propiedades_Subtrack::BotExportarClick(TvclObject*) {
    Export(PtrIdiomaDef->Menu[21600]);  // "Export to file..."
}
