#pragma once
#include <optional>

#include "base/DString.h"

class TEdit;
class wxWindow;

// What all dialogs do with their fields, and the messages that they show.
namespace forms {

// A whole text as a number, with "." or "," before the decimals, or ":" before minutes or seconds; blanks
// around it don't count. `mostThousands`: digits that a mark of the language may part from the others
// (WithoutGroups).
std::optional<double> ParseNumber(const char* text, size_t mostThousands = 0);

// Leads the user back to a field whose text can't be taken. Always false.
bool Refuse(wxWindow& field);

// An empty field reads 0. What is no number leaves `value` alone, and is refused.
bool ReadNumber(TEdit& edit, double& value);

// An edit that shows a rounded number, and gives the exact one back as long as its text stays the same.
class NumberField {
public:
    size_t mostThousands = 0;  // as for ParseNumber

    void Show(TEdit* edit, double value, int decimals = 1);
    void Show(TEdit* edit, double value, const DString& text);

    TEdit& Edit() const { return *edit_; }
    bool Empty() const;
    bool Touched() const;
    std::optional<double> Value() const;   // none: it is no number; an empty field reads 0
    bool Read(double& value) const;        // the same, and refuses the field then
    bool ReadFilled(double& value) const;  // ... and an empty one too

private:
    TEdit* edit_ = nullptr;
    double exact_ = 0;
    DString shown_;
};

// A translated text with the value in the place of its "%s" or "%d".
DString Filled(const char* text, const DString& value);

// Boxes with the program's name as their title.
void ShowError(const char* text);
void ShowNote(const char* text);
bool AskYesNo(const char* question);
bool AskCarefully(const char* question);   // about what can't be undone: Return answers No
int AskYesNoCancel(const char* question);  // a MessageBoxAnswer

}  // namespace forms
