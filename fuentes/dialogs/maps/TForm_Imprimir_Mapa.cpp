/*
 * Asks how a map is to be printed: fitted to the paper or at a scale, on one page or several,
 * upright or across. Init copies the public fields into the controls and shows the window without
 * waiting for an answer. Each change is written back to those fields, after which the owner's
 * onPreview redraws and its check supplies a message. The answer arrives through onEnd when the
 * window closes.
 */
#include "dialogs/maps/TForm_Imprimir_Mapa.h"

#include <wx/cmndata.h>
#include <cmath>
#include <cstring>

#include "dialogs/FormFields.h"
#include "dialogs/maps/PrinterSetup.h"
#include "files/translations/TIdiomaDef.h"
#include "vcl/controls/Buttons.h"
#include "vcl/lists/Lists.h"

namespace {

constexpr int kPortraitItem = 0, kLandscapeItem = 1;
// Scales are held as the number after "1:", so the largest scale is the smallest number allowed.
constexpr double kLargestScale = 1000;  // 1:1000
constexpr int kThousand = 3;            // digits behind a mark
constexpr const char* kUsualScales[] = {
    "1.000",   "2.000",   "3.000",   "5.000",   "10.000",    "20.000",    "25.000",    "30.000",    "50.000",
    "100.000", "200.000", "300.000", "500.000", "1.000.000", "2.000.000", "5.000.000", "10.000.000"};

// Cuts a scale down to three leading figures: 1234567 has a unit of 10000 and gives 1230000. It
// needs a positive scale, which Init ensures by raising it to at least 1000.
long long ToThreeFigures(double scale) {
    const double unit = std::pow(10.0, std::trunc(std::log10(scale)) - 2);
    return static_cast<long long>(std::trunc(scale / unit) * unit);
}

}  // namespace

void TForm_Imprimir_Mapa::DeclareControls() {
    Find(RadioButtonFitToPaper, "RadioButtonFitToPaper");
    Find(RadioButtonWithScale, "RadioButtonWithScale");
    Find(LabelUnoDosPuntos, "LabelUnoDosPuntos");
    Find(LabelError, "LabelError");
    Find(ComboBoxScale, "ComboBoxScale");
    Find(CheckBoxMultiplesPaginas, "CheckBoxMultiplesPaginas");
    Find(RadioGroupOrientacion, "RadioGroupOrientacion");
    DeclareEventVCL(&TForm_Imprimir_Mapa::RadioButtonFitToPaperClick,
                    "TForm_Imprimir_Mapa::RadioButtonFitToPaperClick");
    DeclareEventVCL(&TForm_Imprimir_Mapa::RadioButtonWithScaleClick,
                    "TForm_Imprimir_Mapa::RadioButtonWithScaleClick");
    DeclareEventVCL(&TForm_Imprimir_Mapa::ComboBoxScaleChange, "TForm_Imprimir_Mapa::ComboBoxScaleChange");
    DeclareEventVCL(&TForm_Imprimir_Mapa::CheckBoxMultiplesPaginasClick,
                    "TForm_Imprimir_Mapa::CheckBoxMultiplesPaginasClick");
    DeclareEventVCL(&TForm_Imprimir_Mapa::RadioGroupOrientacionClick,
                    "TForm_Imprimir_Mapa::RadioGroupOrientacionClick");
    DeclareEventVCL(&TForm_Imprimir_Mapa::BotonSelectImpresoraClick,
                    "TForm_Imprimir_Mapa::BotonSelectImpresoraClick");
    DeclareEventVCL(&TForm_Imprimir_Mapa::BotOkClick, "TForm_Imprimir_Mapa::BotOkClick");
    DeclareEventVCL(&TForm_Imprimir_Mapa::FormClose, "TForm_Imprimir_Mapa::FormClose");
    DeclareEventVCL(&TForm_Imprimir_Mapa::FormMouseWheel, "TForm_Imprimir_Mapa::FormMouseWheel");
    ComboBoxScale->Items->BeginUpdate();
    for (const char* usual : kUsualScales) ComboBoxScale->Items->Add(usual);
    ComboBoxScale->Items->EndUpdate();
    // Must be added in the order of kPortraitItem and kLandscapeItem, which are used as indexes.
    RadioGroupOrientacion->Items->Add(PtrIdiomaDef->Printer[8]);  // "Portrait"
    RadioGroupOrientacion->Items->Add(PtrIdiomaDef->Printer[9]);  // "Landscape"
}

void TForm_Imprimir_Mapa::Init() {
    // Keeps ComboBoxScaleChange from reading the controls back while they are being filled.
    open_ = false;
    constexpr double kSpare = 1.005;  // so that all of the rectangle fits
    const bool scaled = scale > 0;
    // A scale of zero or less means fit to paper. 250000 becomes 251250 here, and 800 ends as
    // 1000.
    if (scaled) scale = std::max(scale * kSpare, kLargestScale);
    (scaled ? RadioButtonWithScale : RadioButtonFitToPaper)->Checked = true;
    // Only the text is shortened: for 251250 it reads 251000, while scale keeps the full value
    // until the text is read.
    ComboBoxScale->ChangeValue(scaled ? DString() << ToThreeFigures(scale) : DString("1.000.000"));
    RadioGroupOrientacion->ItemIndex = landscape ? kLandscapeItem : kPortraitItem;
    CheckBoxMultiplesPaginas->Checked = severalPages;
    // The answer that onEnd gets if the window is closed without another being set.
    ModalResult = ANSWER_Cancel;
    open_ = isScaleRead_ = true;
    ActuEnableEscala();
    RepintarPreview();
    Show();
}

// Reads the controls into scale. Text that is no number returns false and leaves scale at its last
// value; empty text counts as 0 and so becomes 1000.
bool TForm_Imprimir_Mapa::Lee_Escala() {
    if (!RadioButtonWithScale->Checked) {
        scale = kFitToPaper;
        return true;
    }
    DString digits = ComboBoxScale->Text;
    digits.Saca_Espacios_AntesDespues();
    // "25.000", "25,000" and "25 000" are one scale, but "12500,5" is no 125005.
    const int last = digits.strlen() - kThousand - 1;
    // Goes from the right in steps of four, so a removal never shifts the places still to be
    // looked at. "1.000.000" loses the marks at 5 and 1. In "12500,5" place 3 holds a digit, so
    // the loop stops at once and the comma is left for ParseNumber.
    for (int i = last; i > 0 && std::strchr("., ", digits[i]); i -= kThousand + 1) digits.Elimina(i, 1);
    const std::optional<double> typed = digits.strlen() ? forms::ParseNumber(digits) : 0;
    if (typed) scale = std::max(*typed, kLargestScale);
    return typed.has_value();
}

// Several pages can only be asked for along with a scale. Disabling the box does not clear
// severalPages.
void TForm_Imprimir_Mapa::ActuEnableEscala() {
    ComboBoxScale->Enabled = LabelUnoDosPuntos->Enabled = CheckBoxMultiplesPaginas->Enabled =
        bool(RadioButtonWithScale->Checked);
}

void TForm_Imprimir_Mapa::RepintarPreview() {
    if (onPreview) onPreview();
    DString text;
    // The result is ignored here, since a bad choice is only reported while the user is still
    // choosing; BotOkClick is what refuses it. An empty text clears the old message.
    if (check) check(text);
    LabelError->Caption = text;
}

void TForm_Imprimir_Mapa::ComboBoxScaleChange(TvclObject*) {
    if (!open_) return;
    // Remembered for BotOkClick, because after unreadable text scale still holds the previous
    // value and the preview shows that.
    isScaleRead_ = Lee_Escala();
    ActuEnableEscala();
    RepintarPreview();
}

void TForm_Imprimir_Mapa::CheckBoxMultiplesPaginasClick(TvclObject*) {
    severalPages = CheckBoxMultiplesPaginas->Checked;
    RepintarPreview();
}

void TForm_Imprimir_Mapa::RadioGroupOrientacionClick(TvclObject*) {
    landscape = RadioGroupOrientacion->ItemIndex == kLandscapeItem;
    RepintarPreview();
}

void TForm_Imprimir_Mapa::BotonSelectImpresoraClick(TvclObject*) {
    // The printer dialog starts from the orientation chosen here, and may change it. If it is
    // cancelled, landscape stays as it was.
    PageSetup().GetPrintData().SetOrientation(landscape ? wxLANDSCAPE : wxPORTRAIT);
    if (Ejecuta_Print_Dialog()) landscape = PageSetup().GetPrintData().GetOrientation() == wxLANDSCAPE;
    RadioGroupOrientacion->ItemIndex = landscape ? kLandscapeItem : kPortraitItem;
    RepintarPreview();
}

void TForm_Imprimir_Mapa::BotOkClick(TvclObject*) {
    // Tested before check, which would otherwise judge the earlier scale instead of what is typed.
    if (!isScaleRead_) {
        forms::Refuse(*ComboBoxScale);
    } else if (DString text; check && !check(text)) {
        LabelError->Caption = text;
        forms::ShowNote(text);
    } else {
        Finish();
    }
}

void TForm_Imprimir_Mapa::FormClose(TvclObject*, TCloseAction&) {
    Hide();
    // open_ is cleared before onEnd runs, so one showing is reported once even if onEnd closes the
    // window again, and an Init called from onEnd keeps its own open_.
    if (std::exchange(open_, false) && onEnd) onEnd(ModalResult);
}
