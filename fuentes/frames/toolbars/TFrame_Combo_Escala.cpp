/*
 * Draws the scale box of a toolbar and lets the user pick or type another scale. Set_Escala takes
 * the present scale and renews the label, the tooltip and the numbers that the dialogs offer as
 * answers. A click on the arrow opens the menu; presets and typed numbers are turned into a scale
 * in pixels per metre and meet in Choose, which passes it to onChange or, without one, shows it
 * itself. The menu and the dialogs let other events run, so a weak reference tells afterwards
 * whether the frame still exists.
 */
#include "frames/toolbars/TFrame_Combo_Escala.h"

#include <wx/menu.h>

#include "base/DecimalMark.h"
#include "canvas/TSkinVarnoGPS.h"
#include "dialogs/FormFields.h"
#include "dialogs/TForm_InputDialog.h"
#include "drawing/IDCPaintBox.h"
#include "drawing/text/TPDAUIEngineFont.h"
#include "elements/TElementoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/toolbars/TToolBarsVarno.h"
#include "vcl/painting/SmoothShapes.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"

namespace {

// kArrowRoom serves the painting and the mouse test alike, so that the arrow is where the clicks
// count.
constexpr int kWidth = 80, kHeight = 24, kArrowRoom = 22, kCorner = 4;
constexpr double kNoScale = 1e-11, kSmallestInverted = 0.00001, kSmallestTyped = 0.000001, kPercent = 100;

// 0: cancelled, or no number.
double AskNumber(const char* question, DString answer) {
    if (!Execute_Dialog_Input(question, PtrIdiomaDef->ProgramName(), answer)) return 0;
    answer.Elimina_Caracter_Todos('%');
    // Both callers turn the 0 down: Choose wants a scale above 0, and a resolution must reach
    // kSmallestTyped.
    return forms::ParseNumber(answer).value_or(0);
}

}  // namespace

TFrame_Combo_Escala::TFrame_Combo_Escala(TControl* parent, const TToolBarsVarno& colours)
    : TFrame(parent), colours_(colours) {
    Create_wx(parent);
    SetSize(ScaledForText(kWidth), ScaledForText(kHeight));
    // hint keeps the text, since the panel's own Hint is emptied while the menu is open.
    PanelEscala->Hint = hint = PtrIdiomaDef->Menu[115];  // "Scale"
}

void TFrame_Combo_Escala::DeclareControls() {
    Find(PanelEscala, "PanelEscala");
    DeclareEventVCL(&TFrame_Combo_Escala::PanelEscalaPaint, "TFrame_Combo_Escala::PanelEscalaPaint");
    DeclareEventVCL(&TFrame_Combo_Escala::PanelEscalaMouseDown, "TFrame_Combo_Escala::PanelEscalaMouseDown");
    DeclareEventVCL(&TFrame_Combo_Escala::FrameMouseMove, "TFrame_Combo_Escala::FrameMouseMove");
    DeclareEventVCL(&TFrame_Combo_Escala::FrameMouseLeave, "TFrame_Combo_Escala::FrameMouseLeave");
    DeclareEventVCL(&TFrame_Combo_Escala::LabelComboEscalaDblClick,
                    "TFrame_Combo_Escala::LabelComboEscalaDblClick");
}

DString TFrame_Combo_Escala::PorcStr(int percent) { return DString() << percent << "%"; }

void TFrame_Combo_Escala::Set_Escala(double scale, double reference, const char* mapName) {
    // NaN fails these comparisons too, and so counts as unknown.
    const bool known = scale >= kNoScale && reference >= kNoScale;
    // The 0.1 makes up for the cut to an integer: 99.95 becomes 100. Scale 0.5 with reference 0.25
    // gives 200. The minimum keeps the conversion within int.
    const int percent = known ? int(std::min<double>(scale / reference * kPercent + 0.1, INT_MAX)) : 0;
    // An unknown scale leaves the label empty; a ratio of 0.005 gives 0.5 + 0.1, cut to 0, and
    // shows as "<1%".
    const DString label = !known ? DString() : percent ? PorcStr(percent) : DString("<") << PorcStr(1);
    if (!(label == LabelComboEscala)) {
        LabelComboEscala = label;
        PanelEscala->Invalidate();
    }
    // The reference, the offered answers and the tooltip stay those of the last known scale.
    if (!known) return;
    reference_ = reference;
    percentage_ = DString() << percent;

    TValCampo resolution(scale > kSmallestInverted ? 1 / scale : scale, "", nullptr);
    // The bare number for the dialog, in metres per pixel: scale 0.5 gives 2 with two decimals.
    // The tooltip gets the text with its unit instead.
    resolution_ = WithDecimalMark(DString().Dsprintf("%.2f", resolution.valor));
    TParamsRetValCampo withUnit{.con_unidad = true};
    TElementoGPS::Prepara_String_Campo_S(CAMPO_MapScale, resolution, withUnit,
                                         Magnitud_Campo(CAMPO_MapScale));
    DString text = PtrIdiomaDef->Menu[115];  // "Scale"
    text << "\n" << LabelComboEscala;
    if (mapName && *mapName) text << " " << PtrIdiomaDef->Mapas[75] << " " << mapName;  // "of"
    text << "\n" << resolution.texto;
    if (!(text == hint)) PanelEscala->Hint = hint = text;
}

void TFrame_Combo_Escala::Choose(double scale) {
    // Written as a negation so that NaN is refused as well. A double such as 1e39 is finite but
    // overflows the float that onChange gets.
    if (!(scale > 0) || !std::isfinite(float(scale))) return;
    if (onChange)
        onChange(float(scale));
    else
        Set_Escala(scale, 1, nullptr);
}

// With reference_ 0.25, the preset 50 gives 50 / 100 * 0.25 = 0.125.
void TFrame_Combo_Escala::MenuClick(int preset) { Choose(escalas_porc[preset] / kPercent * reference_); }

void TFrame_Combo_Escala::SelectEscalaPorcClick() {
    const wxWeakRef<wxWindow> alive = this;
    // "Percentage of the map's own scale"
    const double percent = AskNumber(PtrIdiomaDef->DudazUZI[112], percentage_);
    // The reference is read after the dialog, so it is the one in force by then.
    if (alive) Choose(percent / kPercent * reference_);
}

void TFrame_Combo_Escala::SelectEscalaMxPClick() {
    const wxWeakRef<wxWindow> alive = this;
    const double metresPerPixel = AskNumber(PtrIdiomaDef->DudazUZI[113], resolution_);  // "Metres per pixel"
    // The lower bound comes before the division and keeps out 0 and negative numbers. 4 metres per
    // pixel give a scale of 0.25.
    if (alive && metresPerPixel >= kSmallestTyped) Choose(1 / metresPerPixel);
}

void TFrame_Combo_Escala::BotComboDownClick() {
    // Presets are numbered from 3 on: entry 2 has the id 5, and 5 - 3 leads back to it. A
    // dismissed menu returns wxID_NONE, which is negative and matches none of the tests below.
    enum { kTypePercentage = 1, kTypeResolution, kFirstPreset };
    wxMenu scalesMenu;
    for (int i = 0; i < int(std::size(escalas_porc)); i++)
        scalesMenu.Append(kFirstPreset + i, PorcStr(escalas_porc[i]));
    scalesMenu.AppendSeparator();
    scalesMenu.Append(kTypePercentage, DString(PtrIdiomaDef->DudazUZI[110]));  // "Percentage..."
    scalesMenu.Append(kTypeResolution, DString(PtrIdiomaDef->DudazUZI[111]));  // "Metres per pixel..."
    const wxWeakRef<wxWindow> alive = this;
    PanelEscala->Hint = "";  // it would cover the menu
    const int chosen = GetPopupMenuSelectionFromUser(scalesMenu, 0, GetSize().y);
    if (!alive) return;
    PanelEscala->Hint = hint;
    // The pointer may have left while the menu was up, so the highlight is taken off here.
    SetHovered(false);
    // These come last because a dialog may outlive the frame; the tests after it read just the
    // local chosen.
    if (chosen == kTypePercentage) SelectEscalaPorcClick();
    if (chosen == kTypeResolution) SelectEscalaMxPClick();
    if (chosen >= kFirstPreset) MenuClick(chosen - kFirstPreset);
}

void TFrame_Combo_Escala::PanelEscalaMouseDown(TvclObject*, TMouseButton button, TShiftState, int x, int) {
    if (button == MouseLeft && x >= GetSize().x - kArrowRoom) BotComboDownClick();
}

void TFrame_Combo_Escala::SetHovered(bool hovered) {
    // Repaints on a change alone, since mouse moves come in streams.
    if (std::exchange(hovered_, hovered) != hovered) PanelEscala->Invalidate();
}

void TFrame_Combo_Escala::PanelEscalaPaint(TvclObject*) {
    IDCPaintBox dc(PanelEscala);
    const TRectIG all = dc.GetClientRect();
    // The rounded corners don't cover the whole rectangle, so the toolbar's colour goes beneath.
    dc.Clear(colours_.background);
    SmoothShapes shapes(dc);
    shapes.RoundedBox(all, kCorner,
                      hovered_ ? colours_.hoverFill : SkinVarnoGPS[TSkinVarnoGPS::BackgroundWin],
                      hovered_ ? colours_.border : SkinVarnoGPS[TSkinVarnoGPS::MenuSeparator]);
    // The lower point of the arrow, in the middle of its strip: in a box 80 wide it is at 69, and
    // the upper edge runs from 65 to 73.
    const vector2D tip(all.right - kArrowRoom / 2, all.Centro().y + 2.5);
    shapes.Polygon({tip, tip + vector2D(-4, -4.5), tip + vector2D(4, -4.5)}, colours_.text);
    TRectIG label(kCorner, 0, all.right - kArrowRoom, all.bottom);
    TFontIG font = PanelFont();
    dc.SetFont(font);
    if (const int wide = dc.GetTextExtent(LabelComboEscala).cx; wide > label.Ancho()) {  // far beyond 100%
        // Shrinks in proportion: a text 108 wide in a room of 54 gets half the height. Multiplying
        // first keeps the integer division from cutting the ratio to 0.
        font.lfHeight = font.lfHeight * label.Ancho() / wide;
        dc.SetFont(font);
    }
    dc.SetTextColor(colours_.text);
    dc.DrawTextA(LabelComboEscala, label, TextFormat::kRight | TextFormat::kMiddleVertical);
}
