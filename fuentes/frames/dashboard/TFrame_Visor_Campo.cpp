/*
 * One tile of the dashboard, which shows a single field as text, dial or picture and watches its
 * alarm. Actualiza is the centre: it fetches the value from the view, asks for a repaint if
 * something visible has changed, keeps the text and the number, and then checks the limits. The
 * mode chosen in the menu is stored for each field and decides how many cells the tile takes, so
 * the dashboard is told when it changes. Menu actions that open a dialog or run a command check
 * afterwards that the tile still exists before they touch it.
 */
#include "frames/dashboard/TFrame_Visor_Campo.h"

#include "base/Platform.h"
#include "base/System.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/fields/FieldFormat.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "frames/dashboard/TForm_Alarmas_Campos.h"
#include "frames/dashboard/TFrame_Visor_Campos.h"
#include "frames/dashboard/TRelojAnalogico.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "navigation/services/TThreadPitidos.h"
#include "settings/TConfig.h"
#include "vcl/controls/PopupMenus.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "view/TVisor_VarnoGPS.h"

namespace {

constexpr const char* kModeSection = "ViewMode";
// The first two are the size of one cell before scaling for the text, the other two are counts of
// cells.
constexpr int kCellWidth = 160, kCellHeight = 60, kWide = 2, kTall = 3;
constexpr double kBetweenSoundsMs = 4000;

constexpr TEnumCampo kMessageFields[] = {CAMPO_FleetNotTreatedMessages, CAMPO_FleetLastMessages};
constexpr TEnumCampo kLargeFields[] = {CAMPO_SatellitesInView, CAMPO_NavDescriptionOfNextPoint};
constexpr TEnumCampo kPictureFields[] = {CAMPO_Compass,
                                         CAMPO_AltitudeGraph,
                                         CAMPO_ArtificialHorizon,
                                         CAMPO_Picture,
                                         CAMPO_NavDirectionOfNextPoint,
                                         CAMPO_NavSymbol,
                                         CAMPO_NavSymbolOfSecondNextPoint,
                                         CAMPO_NavPreview,
                                         CAMPO_NavElevationProfile2,
                                         CAMPO_SeaBoatWindPicture,
                                         CAMPO_PictureOfAuthor};
// Words and places, which have no limits.
constexpr TEnumCampo kWordFields[] = {CAMPO_Coordinates,
                                      CAMPO_MouseCoordinates,
                                      CAMPO_Address2,
                                      CAMPO_NavNextPoint,
                                      CAMPO_NavDescriptionOfNextPoint,
                                      CAMPO_Event,
                                      CAMPO_FleetSelectedMoving,
                                      CAMPO_FleetId,
                                      CAMPO_TrackFile};
// Their pictures change though their own values don't.
constexpr TEnumCampo kMovingPictures[] = {CAMPO_Compass, CAMPO_Picture, CAMPO_SeaBoatWindPicture};

bool Among(TEnumCampo field, std::span<const TEnumCampo> fields) { return std::ranges::count(fields, field); }

}  // namespace

TFrame_Visor_Campo::TFrame_Visor_Campo(TControl* parent, TFrame_Visor_Campos& dashboard,
                                       TVisor_VarnoGPS& view, TEnumCampo field)
    : TFrame(parent), field(field), dashboard_(dashboard), view_(view) {
    // Has to come first, since the menu items and the paint box are used from here on.
    Create_wx(parent);
    alarm_.LeeConfig(field);
    DString mode;
    Config->GetValorStr(kModeSection, DString() << int(field), mode);
    // A stored 1 is ignored for a field that has no dial. Anything else, also a missing entry,
    // means digits.
    dial_ = mode.atoi() == 1 && Campo_Ok_Reloj();
    ShowMode();
    const auto show = [this](const char* item, bool visible) {
        GetVCL_control<TMenuItem>(item)->Visible = visible;
    };
    show("MenuVisorDigital", Campo_Ok_Reloj());
    show("MenuVisorReloj", Campo_Ok_Reloj());
    show("MenuVisorAlarmas",
         !Among(field, kWordFields) && !Among(field, kMessageFields) && !Among(field, kPictureFields));
    show("MenuVisorResetearValor", field == CAMPO_TotalDistance || field == CAMPO_TripDistance);
    show("MenuVisorCopiar", Among(field, kMessageFields));
    // Fills in the value at once, and may already set off the alarm that was read above.
    Actualiza();
}

TFrame_Visor_Campo::~TFrame_Visor_Campo() = default;

void TFrame_Visor_Campo::DeclareControls() {
    Find(PaintBoxCampo, "PaintBoxCampo");
    DeclareEventVCL(&TFrame_Visor_Campo::PaintBoxCampoPaint, "TFrame_Visor_Campo::PaintBoxCampoPaint");
    DeclareEventVCL(&TFrame_Visor_Campo::MenuVisorDigitalClick, "TFrame_Visor_Campo::MenuVisorDigitalClick");
    DeclareEventVCL(&TFrame_Visor_Campo::MenuVisorRelojClick, "TFrame_Visor_Campo::MenuVisorRelojClick");
    DeclareEventVCL(&TFrame_Visor_Campo::MenuVisorAlarmasClick, "TFrame_Visor_Campo::MenuVisorAlarmasClick");
    DeclareEventVCL(&TFrame_Visor_Campo::MenuVisorResetearValorClick,
                    "TFrame_Visor_Campo::MenuVisorResetearValorClick");
    DeclareEventVCL(&TFrame_Visor_Campo::MenuVisorCopiarClick, "TFrame_Visor_Campo::MenuVisorCopiarClick");
    DeclareEventVCL(&TFrame_Visor_Campo::MenuVisorSelecCamposClick,
                    "TFrame_Visor_Campo::MenuVisorSelecCamposClick");
}

wxSize TFrame_Visor_Campo::CellSize() { return {ScaledForText(kCellWidth), ScaledForText(kCellHeight)}; }

// ---- The value

TValCampo TFrame_Visor_Campo::ValueOf(TEnumCampo wanted) const {
    // Until there is a fix, the status bar has these two from under the mouse.
    const bool mayBeOfMouse = wanted == CAMPO_Coordinates || wanted == CAMPO_LiveAltitude;
    if (const auto* mobile = Mobile(); mayBeOfMouse && !(mobile && mobile->EsActivo())) return {};
    TValCampo value;
    // When the view can't tell, an empty value is returned, whatever may have been written to this
    // one.
    return view_.Retorna_Val_Campo_Global1(wanted, value, false, true) ? value : TValCampo();
}

TDatosMovilMovingMap* TFrame_Visor_Campo::Mobile() const { return view_.Datos().Flota().MovilSeleccionado(); }

void TFrame_Visor_Campo::Actualiza() {
    // These two never get a text or a number here, and so no alarm either.
    if (field == CAMPO_AltitudeGraph || field == CAMPO_ArtificialHorizon) return;
    TValCampo now = ValueOf(field);
    // With the lanes in the text, a change in them alone also repaints the tile.
    if (field == CAMPO_NavDescriptionOfNextPoint) now.texto << ValueOf(CAMPO_NavSignpost).texto;  // its lanes
    if (!(now.texto == LabelValor) || Among(field, kMovingPictures)) PaintBoxCampo->Invalidate();
    LabelValor = now.texto;
    // A text without a digit counts as no value: "12 km" is known, "--" isn't. An unknown value
    // can't be beyond a limit, so it also ends an alarm that was on.
    const bool known = now.texto.View().find_first_of("0123456789") != std::string_view::npos;
    value_ = known ? std::optional(now.valor) : std::nullopt;
    // Comes after value_ is set, which it uses to tell whether there is something to check.
    Verifica_Alarma(now);
}

bool TFrame_Visor_Campo::FollowsMouse() const {
    return field == CAMPO_MouseCoordinates || field == CAMPO_DistanceToCursor;
}

void TFrame_Visor_Campo::Verifica_Alarma(const TValCampo& now) {
    const bool beyond = value_ && alarm_.Verifica(InInternationalUnit(field, now));
    // Repaints only on entering or leaving the alarm, not at each update in between.
    if (std::exchange(inAlarm_, beyond) != beyond) PaintBoxCampo->Invalidate();
    // The fleet sounds those that repeat at intervals of their own.
    if (!beyond || !alarm_.soundOn || alarm_.repeatSeconds > 0 ||
        GetTickCountAdvD() - lastSound_ < kBetweenSoundsMs)
        return;
    // Updates may come much faster than a sound should be repeated. After one at 10000 ms, an
    // update at 13000 stays silent and one at 14000 sounds again. The time isn't cleared when the
    // alarm ends, so a value that wavers around its limit doesn't sound more often.
    lastSound_ = GetTickCountAdvD();
    ThreadPitidos->Ejecuta_WAV(
        alarm_.sound.strlen() ? alarm_.sound : TStringNomFitx(TForm_Alarmas_Campos::kUsualSound), WAV_Alarm);
    alarmsSounded++;
}

// ---- Its menu

bool TFrame_Visor_Campo::Campo_Ok_Reloj() const { return TRelojAnalogico::For(field, 0).has_value(); }

void TFrame_Visor_Campo::ShowMode() {
    const bool large = Among(field, kLargeFields);
    // Width and height in cells: a plain number takes 1 by 1, a dial 1 by 3, an address 2 by 1 and
    // the description of the next point 2 by 3.
    cells = {large || Among(field, kMessageFields) || field == CAMPO_Address2 ? kWide : 1,
             large || dial_ || Among(field, kPictureFields) ? kTall : 1};
    GetVCL_control<TMenuItem>("MenuVisorDigital")->Checked = !dial_;
    GetVCL_control<TMenuItem>("MenuVisorReloj")->Checked = dial_;
}

void TFrame_Visor_Campo::SetMode(bool dial) {
    // Fields without a dial fall back to digits, and that is also what gets stored.
    dial_ = dial && Campo_Ok_Reloj();
    Config->SetValorStr(kModeSection, DString() << int(field), dial_ ? "1" : "0");
    ShowMode();
    // Follows ShowMode, as the dashboard has to arrange the tiles by the new count of cells.
    dashboard_.TilesChanged();
}

void TFrame_Visor_Campo::MenuVisorDigitalClick(TvclObject*) { SetMode(false); }
void TFrame_Visor_Campo::MenuVisorRelojClick(TvclObject*) { SetMode(true); }
void TFrame_Visor_Campo::MenuVisorSelecCamposClick(TvclObject*) {
    dashboard_.PupupCamposSeleccionarClick(this);
}
void TFrame_Visor_Campo::MenuVisorCopiarClick(TvclObject*) { Clipboard_SetTextBuf(LabelValor); }

void TFrame_Visor_Campo::MenuVisorAlarmasClick(TvclObject*) {
    // The tile can be destroyed while the dialog is open, and this reference then becomes empty.
    // Ejecuta makes the same check for alarm_, which is a member of the tile.
    const wxWeakRef<wxWindow> alive = this;
    // The present value goes along in its international unit, or 0 if it isn't known, to choose
    // the unit of limits that are off.
    TForm_Alarmas_Campos().Ejecuta(alarm_, field, true,
                                   value_ ? InInternationalUnit(field, ValueOf(field)) : 0);
    if (!alive) return;
    // also heard without this panel
    view_.Datos().Flota().Busca_o_Crea_Alarma(field).LeeConfig(field);
    // Tries the new limits on the present value, so the alarm can start or end without waiting for
    // the next update.
    Actualiza();
}

void TFrame_Visor_Campo::MenuVisorResetearValorClick(TvclObject*) {
    const wxWeakRef<wxWindow> alive = this;
    // The menu offers this for the two distances only, so a field that isn't the total is the
    // trip. The tile may be gone once the command returns.
    view_.Ejecuta_Comanda(field == CAMPO_TotalDistance ? CMD_ResetTotalOdometer : CMD_ResetTripOdometer);
    if (alive) Actualiza();
}
