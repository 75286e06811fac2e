/*
 * Edits one coordinate, a latitude or longitude in one of several angular formats, or a plane x or
 * y in metres. Activa picks the fields for the system and format, shows the value and remembers
 * the shown texts in shown_; exact_ keeps the unrounded value. Lee returns exact_ as long as the
 * texts are untouched, and otherwise parses and checks them. While the user types, the change
 * handlers move hemisphere letters into the choice and drop finer fields that no longer apply. A
 * pasted whole position goes to the owner, because this frame holds only one axis.
 */
#include "dialogs/coordinates/TFrame_Coordenada_Angular.h"

#include <cmath>

#include "base/DecimalMark.h"
#include "base/System.h"
#include "dialogs/FormFields.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TPuntoGrados.h"
#include "settings/TConfig.h"
#include "vcl/lists/Lists.h"

namespace {

constexpr int kNorthOrEast = 0, kSouthOrWest = 1;  // items of the hemisphere choice
constexpr int kWholeWidth = 121, kDegreesWidth = 50, kDecimalMinutesWidth = 80, kMinutesWidth = 35;
// A right angle has 100 grads: 100 * 0.9 = 90 degrees.
constexpr double kDegreesPerGrad = 0.9;

// With messages off it just fails, so that fields can be tried without disturbing the user.
bool Fail(wxWindow& field, bool messages, int kind, const char* detail = nullptr) {
    if (!messages) return false;
    TFrame_Coordenada_Angular::MsgError(kind, detail);
    return forms::Refuse(field);
}

// An empty field counts as 0, so 41 degrees with blank minutes reads as 41. Lee refuses an empty
// first field before it comes to this.
bool ReadField(TEdit& edit, double& value, bool messages, size_t mostThousands = 0) {
    const std::optional<double> typed =
        edit.IsEmpty() ? 0 : forms::ParseNumber(DString(edit.Text), mostThousands);
    // "Type a number, such as 41.5."
    if (!typed)
        return Fail(edit, messages, TFrame_Coordenada_Angular::BadValue, PtrIdiomaDef->DudazUZI[20900]);
    value = *typed;
    return true;
}

// The check for sixtieths runs only on a text that was read as a number, and its error text
// becomes the detail of the message.
bool ReadSixtieths(TEdit& edit, double& value, bool messages) {
    DString error;
    return ReadField(edit, value, messages) &&
           (Verifica_Valor60(value, error) ||
            Fail(edit, messages, TFrame_Coordenada_Angular::BadValue, error));
}

}  // namespace

TFrame_Coordenada_Angular::TFrame_Coordenada_Angular(TControl* parent) : TFrame(parent) {
    Create_wx(parent);
    for (TEdit* edit : {EditGr2, EditMin, EditSeg}) {
        // A whole position is handled here and the event ends; with any other text the field's
        // usual paste goes on.
        edit->Bind(wxEVT_TEXT_PASTE, [this](wxClipboardTextEvent& e) { e.Skip(!PastePosition()); });
        SelectByFirstClick(*edit);
    }
}

// As the Tab key does, so that what is typed replaces the figures. The next click places the caret.
void TFrame_Coordenada_Angular::SelectByFirstClick(TEdit& edit) {
    edit.Bind(wxEVT_KILL_FOCUS, [&](wxFocusEvent& e) {
        if (clicked_ == &edit) clicked_ = nullptr;  // the next field may have been clicked before it hears
        e.Skip();
    });
    edit.Bind(wxEVT_LEFT_UP, [&](wxMouseEvent& e) {
        e.Skip();
        // A second click in the same field finds itself in clicked_ and leaves the caret where it
        // was put.
        if (std::exchange(clicked_, &edit) == &edit) return;
        // Selecting waits until the field has dealt with the click, which could otherwise undo the
        // selection.
        edit.CallAfter([&edit] {
            // A part that the user has marked by dragging stays marked.
            if (!edit.GetStringSelection().empty()) return;
            edit.SetFocus();  // a click on its frame doesn't give it
            edit.SelectAll();
        });
    });
}

void TFrame_Coordenada_Angular::DeclareControls() {
    Find(St, "St");
    Find(LabelMetros, "LabelMetros");
    Find(LabelMin, "LabelMin");
    Find(LabelSeg, "LabelSeg");
    Find(EditGr2, "EditGr2");
    Find(EditMin, "EditMin");
    Find(EditSeg, "EditSeg");
    Find(ComboBoxSigno, "ComboBoxSigno");
    DeclareEventVCL(&TFrame_Coordenada_Angular::EditGr2Change, "TFrame_Coordenada_Angular::EditGr2Change");
    DeclareEventVCL(&TFrame_Coordenada_Angular::EditMinChange, "TFrame_Coordenada_Angular::EditMinChange");
    DeclareEventVCL(&TFrame_Coordenada_Angular::EditSegChange, "TFrame_Coordenada_Angular::EditSegChange");
    DeclareEventVCL(&TFrame_Coordenada_Angular::EditGr2ContextPopup,
                    "TFrame_Coordenada_Angular::EditGr2ContextPopup");
    DeclareEventVCL(&TFrame_Coordenada_Angular::MenuCopyClick, "TFrame_Coordenada_Angular::MenuCopyClick");
    DeclareEventVCL(&TFrame_Coordenada_Angular::MenuPasteClick, "TFrame_Coordenada_Angular::MenuPasteClick");
}

// ---- Showing

void TFrame_Coordenada_Angular::Activa(bool latitude, double value, bool filled, EProyeccion system,
                                       const char* caption) {
    // This goes first: it chooses the format that ShowValue needs, empties the fields, and writes
    // the usual caption that a given one replaces.
    Pon_Casillas_Grados_UTM(latitude, system);
    if (caption) St->Caption = caption;
    if (filled) ShowValue(value);
    // Taken last, so that Touched compares with what the program itself has shown.
    shown_ = Typed();
}

void TFrame_Coordenada_Angular::ActivaTexto(const DString& position, const char* caption) {
    // A whole position as text borrows the plane layout, which has one wide field and no
    // hemisphere choice. exact_ stays empty, as no number stands behind the text.
    Pon_Casillas_Grados_UTM(false, PROY_UTM);
    St->Caption = caption;
    LabelMetros->Caption = "";
    EditGr2->ChangeValue(position);
    shown_ = Typed();
}

void TFrame_Coordenada_Angular::Pon_Casillas_Grados_UTM(bool latitude, EProyeccion system) {
    latitude_ = latitude;
    // A negative system stands for the one in the settings.
    system_ = system < 0 ? EProyeccion(Config->Coordenadas.Sistema.GetValor()) : system;
    const int format = Config->Coordenadas.Modo_Grados_Min_Seg;
    // A format outside the known range falls back to decimal degrees, and plane systems use that
    // layout too.
    format_ = Geographic() && format >= DEG_Decimal && format <= DEG_Grads ? ETipoVisualizacionGrados(format)
                                                                           : DEG_Decimal;
    exact_.reset();
    // ChangeValue sends no change event, unlike SetValue, so filling the fields doesn't count as
    // typing.
    for (TEdit* edit : {EditGr2, EditMin, EditSeg}) edit->ChangeValue("");
    ComboBoxSigno->Items->Clear();
    ComboBoxSigno->Items->Add(latitude ? "N" : "E");
    ComboBoxSigno->Items->Add(latitude ? "S" : "W");
    St->Caption = Geographic() ? (latitude ? "LAT" : "LON") : (latitude ? "y:" : "x:");
    Pon_Casillas_Grados();
}

void TFrame_Coordenada_Angular::Pon_Casillas_Grados() {
    const bool seconds = format_ == DEG_Seconds, minutes = seconds || format_ == DEG_Minutes;
    EditGr2->DfmData.LeastWidth = minutes ? kDegreesWidth : kWholeWidth;
    EditMin->DfmData.LeastWidth = seconds ? kMinutesWidth : kDecimalMinutesWidth;
    LabelMin->Visible = EditMin->Visible = minutes;
    LabelSeg->Visible = EditSeg->Visible = seconds;
    // Grads carry their sign in the text, so they need no hemisphere.
    ComboBoxSigno->Visible = Geographic() && format_ != DEG_Grads;
    LabelMetros->Caption = !Geographic()          ? "m "
                           : format_ == DEG_Grads ? "gr"
                                                  : PtrIdiomaDef->DudazUZI[97];  // "°"
}

void TFrame_Coordenada_Angular::ShowValue(double value) {
    DString degrees, minutes, seconds;
    if (Geographic()) {
        // Outside grads the sign goes to the hemisphere: -3.5 shows as 3 degrees 30 minutes W or
        // S.
        TPuntoGrados::A_Str_Coord_GGMMSS(latitude_, format_ == DEG_Grads ? value : std::abs(value), degrees,
                                         minutes, seconds, format_);
        ComboBoxSigno->ItemIndex = value < 0 ? kSouthOrWest : kNorthOrEast;
    } else if (const int decimals = Config->Coordenadas.Precision_Display; decimals > 0) {
        degrees.Dsprintf("%.*f", decimals, value);
    } else {
        degrees << std::llround(value);
    }
    EditGr2->ChangeValue(degrees);
    EditMin->ChangeValue(minutes);
    EditSeg->ChangeValue(seconds);
    // The texts are rounded. Without decimals 430123.47 shows as 430123, yet Lee still returns
    // 430123.47 if nobody edits it.
    exact_ = value;
}

void TFrame_Coordenada_Angular::SetHemisphere(char letter) {
    // This is asked before the choice changes, since a new hemisphere would itself count as a
    // touch.
    const bool touched = Touched();
    // A letter of the other axis, such as E for a latitude, changes nothing.
    if (letter == (latitude_ ? 'N' : 'E')) ComboBoxSigno->ItemIndex = kNorthOrEast;
    if (letter == (latitude_ ? 'S' : 'W')) ComboBoxSigno->ItemIndex = kSouthOrWest;
    // In an untouched frame without a value the hemisphere is only a proposal, so it joins the
    // shown state. With a value it must count as a change, or Lee would return exact_ with the old
    // sign.
    if (!touched && !exact_) shown_ = Typed();
}

void TFrame_Coordenada_Angular::SetFocusEd() {
    EditGr2->SetFocus();
    EditGr2->SelectAll();
}

// ---- Reading

TFrame_Coordenada_Angular::Fields TFrame_Coordenada_Angular::Typed() const {
    return {{DString(EditGr2->Text), DString(EditMin->Text), DString(EditSeg->Text)},
            ComboBoxSigno->ItemIndex};
}

bool TFrame_Coordenada_Angular::Touched() const { return Typed() != shown_; }

bool TFrame_Coordenada_Angular::Lee(DString& text, bool messages) {
    // The message names the frame's caption for degrees; for plane coordinates the null detail
    // makes MsgError say X or Y.
    if (EditGr2->IsEmpty())
        return Fail(*EditGr2, messages, latitude_ ? MissingY : MissingX,
                    Geographic() ? DString(St->Caption).c_str() : nullptr);
    text = DString(EditGr2->Text);
    return true;
}

bool TFrame_Coordenada_Angular::Lee(double& value, bool messages) {
    DString text;
    if (!Lee(text, messages)) return false;
    // An untouched value comes back as it was given, without rounding or the range check below.
    if (exact_ && !Touched()) {
        value = *exact_;
        return true;
    }
    // Groups of thousands are allowed only here; ReadDegrees reads its fields without them.
    if (!Geographic()) return ReadField(*EditGr2, value, messages, kGroupOfThousands);

    double degrees = 0;
    if (!ReadDegrees(degrees, messages)) return false;
    // Longitudes may count all the way round: 350 passes, and is returned as 350, not as -10.
    constexpr double kPole = 90, kFullTurn = 360;
    // "A latitude is at most 90°.", "A longitude is at most 360°."
    if (std::abs(degrees) > (latitude_ ? kPole : kFullTurn))
        return Fail(*EditGr2, messages, BadValue,
                    latitude_ ? PtrIdiomaDef->DudazUZI[20901] : PtrIdiomaDef->DudazUZI[20902]);
    value = degrees;
    return true;
}

bool TFrame_Coordenada_Angular::ReadDegrees(double& value, bool messages) {
    double degrees = 0, minutes = 0, seconds = 0;
    if (!ReadField(*EditGr2, degrees, messages)) return false;
    if (format_ == DEG_Grads) {
        // Longitudes in grads count from the meridian of Paris, so its own longitude is added;
        // latitudes are only scaled, 50 grads giving 45 degrees.
        value = degrees * kDegreesPerGrad + (latitude_ ? 0 : grados_latitud_paris);
        return true;
    }
    // The sign bit also catches a minus zero, which a comparison with 0 would miss: -0 degrees 30
    // minutes must give -0.5.
    if (std::signbit(degrees)) ComboBoxSigno->ItemIndex = kSouthOrWest;
    if (ComboBoxSigno->ItemIndex < 0) return Fail(*ComboBoxSigno, messages, NoHemisphere);
    if (!ReadSixtieths(*EditMin, minutes, messages) || !ReadSixtieths(*EditSeg, seconds, messages))
        return false;
    // Decimals count in the last field that says something.
    if (seconds > 0) minutes = std::trunc(minutes);
    // 41.5 degrees with 30 minutes thus gives 41 + 30 / 60 = 41.5 and not 42.
    if (seconds > 0 || minutes > 0) degrees = std::trunc(degrees);
    // The sign is already in the choice. 41 degrees, 30 minutes and 36 seconds make 41 + 0.5 +
    // 0.01 = 41.51.
    value = std::abs(degrees) + minutes / 60 + seconds / 3600;
    if (ComboBoxSigno->ItemIndex == kSouthOrWest) value = -value;
    return true;
}

// BadValue goes with a detail that tells what is wrong; for a missing coordinate it may be null.
void TFrame_Coordenada_Angular::MsgError(int kind, const char* detail) {
    const TIdiomaSeccion& texts = PtrIdiomaDef->DudazUZI;
    DString message;
    if (kind == MissingX || kind == MissingY)
        message.Dsprintf(PtrIdiomaDef->DudazUZI[24],  // "The %s coordinate is missing. Please type it."
                         detail             ? detail
                         : kind == MissingX ? "X"
                                            : "Y");
    // "This coordinate can't be read. "
    else if (kind == BadValue)
        message << texts[25] << detail;
    // "The UTM zone isn't valid. Type a number...", "Choose the hemisphere: N or S, E or W."
    else
        message = kind == BadZone ? texts[26] : texts[55];
    forms::ShowError(message);
}

// ---- Typing and pasting

void TFrame_Coordenada_Angular::Changed() {
    if (onChange) onChange(*this);
}

// A mark counts only with a digit after it, so "41." leaves the minutes alone and "41.5" doesn't.
// Point and comma are both taken.
static bool HasDecimals(const TEdit& edit) {
    const std::string text = edit.GetValue().utf8_string();
    const size_t mark = text.find_first_of(".,");
    return mark != text.npos && text.find_first_of("0123456789", mark) != text.npos;
}

// Who types decimals means them, and who types over a proposal means another place: the minutes and seconds
// of the former value go, before his eyes.
void TFrame_Coordenada_Angular::ClearFinerFields(const TEdit& typed) {
    // A proposal counts for one change only; from the second keystroke on, just decimals clear the
    // finer fields.
    const bool overProposal = std::exchange(proposed_, false);
    if (!Geographic() || !(overProposal || HasDecimals(typed))) return;
    // Only figures that still stand as they were shown are cleared, so minutes or seconds that the
    // user typed himself stay.
    if (&typed == EditGr2 && DString(EditMin->Text) == shown_.texts[1]) EditMin->ChangeValue("");
    if (DString(EditSeg->Text) == shown_.texts[2]) EditSeg->ChangeValue("");
}

void TFrame_Coordenada_Angular::EditMinChange(TvclObject*) {
    ClearFinerFields(*EditMin);
    Changed();
}

void TFrame_Coordenada_Angular::EditSegChange(TvclObject*) {
    // No field is finer than the seconds, so there is nothing to clear, but the proposal is used
    // up all the same.
    proposed_ = false;
    Changed();
}

// A hemisphere's letter, or a minus, goes from the text to the choice.
void TFrame_Coordenada_Angular::EditGr2Change(TvclObject*) {
    // Grads have no hemisphere choice, so there a minus has to stay in the text.
    if (Geographic() && format_ != DEG_Grads) {
        wxString text = EditGr2->GetValue();
        const size_t length = text.size();
        // It removes the first occurrence of each letter. Typing "41.5s" in a latitude leaves
        // "41.5" and chooses S.
        const auto take = [&](std::string_view letters, int hemisphere) {
            for (const char letter : letters)
                if (text.Replace(wxString(letter), "", false)) ComboBoxSigno->ItemIndex = hemisphere;
        };
        take(latitude_ ? "nN" : "eE", kNorthOrEast);
        take(latitude_ ? "sS" : "wW", kSouthOrWest);
        if (text.StartsWith("-")) take("-", kSouthOrWest);
        if (text.size() != length) {
            // Replacing the text would move the caret, so it is put back, but not beyond the
            // shortened text.
            const long caret = EditGr2->GetInsertionPoint();
            EditGr2->ChangeValue(text);
            EditGr2->SetInsertionPoint(std::min(caret, static_cast<long>(text.size())));
        }
    }
    ClearFinerFields(*EditGr2);
    Changed();
}

void TFrame_Coordenada_Angular::EditGr2ContextPopup(TvclObject* sender, const TPointIG&, bool&) {
    // The menu commands work on the field in which the menu was opened; for any other sender this
    // is null, and they take the first field.
    menuEdit_ = dynamic_cast<TEdit*>(sender);
}

void TFrame_Coordenada_Angular::MenuCopyClick(TvclObject*) {
    const DString text = (menuEdit_ ? menuEdit_ : EditGr2)->Text;
    // An empty field leaves the clipboard as it is.
    if (text.strlen()) Clipboard_SetTextBuf(text);
}

void TFrame_Coordenada_Angular::MenuPasteClick(TvclObject*) {
    // A whole position is tried first; any other text goes as it stands into the field of the
    // menu.
    if (PastePosition()) return;
    DString text;
    Clipboard_GetTextBuf(text);
    (menuEdit_ ? menuEdit_ : EditGr2)->Text = text;
}

// False when the clipboard holds no whole position. Half of one would be a wrong place, so without an owner
// that takes both nothing changes.
bool TFrame_Coordenada_Angular::PastePosition() {
    DString text, error;
    Clipboard_GetTextBuf(text);
    TPuntoGrados position;
    // A plain number such as 41.5 is one coordinate, not a position, and is left to the ordinary
    // paste.
    if (forms::ParseNumber(text) || !position.LeeEx(text, error)) return false;
    // The owner gets both coordinates, as this frame can't fill the one for the other axis.
    if (onPosition) onPosition(position);
    Changed();
    return true;
}
