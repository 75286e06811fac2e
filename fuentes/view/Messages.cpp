/*
 * Shows messages and questions, or gathers errors and notes in the innermost living GatheredErrors
 * instead of showing them. Questions are shown even then.
 */
#include "view/Messages.h"

#include "base/CarefulQuestion.h"
#include "base/ErrorTexts.h"
#include "base/TRegistra.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"

static GatheredErrors* gathering = nullptr;

// Objects nest: the new one takes over and the outer one comes back when it goes, so they must be
// destroyed in the reverse order.
GatheredErrors::GatheredErrors() : outer_(std::exchange(gathering, this)) {}
GatheredErrors::~GatheredErrors() { gathering = outer_; }

int ShowMessage(const char* text, int flags) {
    RegistraComun(DString("MessageBox ") << text, true);
    if (gathering && flags == MB_Error) {
        gathering->text << (gathering->text.strlen() ? "\n" : "") << text;
        return ANSWER_Ok;
    }
    if (gathering && flags == MB_Information) return gathering->notes.emplace_back(text), ANSWER_Ok;
    return ElemsIO.MessageBoxIO(text, PtrIdiomaDef->ProgramName(), flags);
}

void ShowNote(const char* text) {
    text = NoteText(text);
    if (gathering) return void(gathering->notes.emplace_back(text));
    ElemsIO.MessageBoxIO_Warning(text, PtrIdiomaDef->ProgramName());
}

bool AskYesNo(const char* question) { return ShowMessage(question, MB_YesNo | MB_Question) == ANSWER_Yes; }
bool AskCarefully(const char* question) { return ShowMessage(question, MB_CarefulQuestion) == ANSWER_Yes; }

void TellNotUnderstood(const char* answer) {
    ShowMessage(WithName(PtrIdiomaDef->Menu[40064], answer), MB_Error);  // "'%s' isn't understood here."
}

DString WithName(const char* text, const char* name) {
    // The first "%s" is replaced as plain text, so a percent sign in the name stays as it is; a
    // text without one comes back unchanged.
    std::string filled = text;
    if (const size_t place = filled.find("%s"); place != filled.npos) filled.replace(place, 2, name);
    return filled.c_str();
}
