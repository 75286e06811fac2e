/*
 * Converts between the text of edit fields and numbers, and wraps the message boxes. ParseNumber
 * does the reading for both ReadNumber and NumberField; a text that it can't take leads to Refuse,
 * which puts the user back in the field. NumberField remembers the exact value along with the text
 * shown for it, so Show must come before the other calls.
 */
#include "dialogs/FormFields.h"

#include <charconv>
#include <cmath>

#include "base/CarefulQuestion.h"
#include "base/DecimalMark.h"
#include "vcl/controls/TextControls.h"
#include "vcl/dialogs/MessageBox.h"

namespace forms {

std::optional<double> ParseNumber(const char* text, size_t mostThousands) {
    DString number = text;
    // Must come before commas turn into points: afterwards "1.234,5" would hold two points.
    if (mostThousands) number = WithoutGroups(number.View(), DecimalMark(), mostThousands).c_str();
    number.Saca_EspaciosTabs_AntesDespues();
    number.Sustituye(',', '.');
    std::string_view digits = number.View();
    // from_chars takes a minus sign but no plus.
    if (digits.starts_with('+')) digits.remove_prefix(1);
    double value = 0;
    const char* end = digits.data() + digits.size();
    auto read = std::from_chars(digits.data(), end, value);
    if (double sixtieths = 0; read.ec == std::errc() && read.ptr != end && *read.ptr == ':') {  // "5:30"
        constexpr double kInWhole = 60;
        read = std::from_chars(read.ptr + 1, end, sixtieths);
        if (sixtieths < 0 || sixtieths >= kInWhole) return {};
        // The sign is copied, so "-5:30" gives -5.5, and "-0:30" gives -0.5 because from_chars
        // keeps the sign of zero.
        value += std::copysign(sixtieths / kInWhole, value);
    }
    if (read.ec != std::errc() || read.ptr != end || !std::isfinite(value)) return {};
    return value;
}

bool Refuse(wxWindow& field) {
    field.SetFocus();
    if (auto* entry = dynamic_cast<wxTextEntry*>(&field)) entry->SelectAll();
    wxBell();
    return false;
}

bool ReadNumber(TEdit& edit, double& value) {
    const std::optional<double> typed = edit.IsEmpty() ? 0 : ParseNumber(DString(edit.Text));
    if (!typed) return Refuse(edit);
    value = *typed;
    return true;
}

// As many decimals as say something, `decimals` at most.
void NumberField::Show(TEdit* edit, double value, int decimals) {
    std::string text = DString().Dsprintf("%.*f", decimals, value).c_str();
    // Only with decimals, or "100" would become "1". "5.50" ends as "5.5", and "5.00" as "5." and
    // then "5".
    if (decimals > 0) text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
    Show(edit, value, WithDecimalMark(text.c_str()));
}

void NumberField::Show(TEdit* edit, double value, const DString& text) {
    edit_ = edit;
    exact_ = value;
    shown_ = text;
    edit_->ChangeValue(text);
}

bool NumberField::Empty() const { return edit_->IsEmpty(); }
bool NumberField::Touched() const { return DString(edit_->Text) != shown_; }

std::optional<double> NumberField::Value() const {
    // Comes first: a field shown empty and left so gives the value passed to Show, not 0. Typing
    // the shown text again counts as untouched.
    if (!Touched()) return exact_;
    return Empty() ? 0 : ParseNumber(DString(edit_->Text), mostThousands);
}

bool NumberField::Read(double& value) const {
    const std::optional<double> read = Value();
    if (!read) return Refuse(*edit_);
    value = *read;
    return true;
}

bool NumberField::ReadFilled(double& value) const { return Empty() ? Refuse(*edit_) : Read(value); }

DString Filled(const char* text, const DString& value) {
    std::string filled = text;
    // npos is the largest size_t, so min finds whichever mark comes first. Only that one is
    // replaced; a text without marks comes back unchanged.
    if (const size_t at = std::min(filled.find("%s"), filled.find("%d")); at != filled.npos)
        filled.replace(at, 2, value.c_str());
    return filled.c_str();
}

void ShowError(const char* text) { Application_MessageBox(text, nullptr, MB_Error); }
void ShowNote(const char* text) { Application_MessageBox(text, nullptr, MB_Ok); }
bool AskYesNo(const char* question) {
    return Application_MessageBox(question, nullptr, MB_YesNo | MB_Question) == ANSWER_Yes;
}
bool AskCarefully(const char* question) {
    return Application_MessageBox(question, nullptr, MB_CarefulQuestion) == ANSWER_Yes;
}
int AskYesNoCancel(const char* question) {
    return Application_MessageBox(question, nullptr, MB_YesNoCancel | MB_Question);
}

}  // namespace forms
