/*
 * Runs the questions that commands ask, and a stack of saving, closing, clearing and opening
 * steps, for modal and deferred user interfaces alike. PopDlgStats takes steps from the top and
 * runs them until one sets waiting_ to something other than DLG_None. With a hook set, the
 * question is shown and the matching End operation later clears waiting_ and carries on from the
 * stored element, filter or text step. Without one, the modal answer goes through the same code at
 * once. Elements are checked again before use, because they may have gone while an answer was
 * awaited.
 */
#include "view/PendingDialogs.h"

#include <ranges>

#include "dialogs/TForm_InputDialog.h"
#include "dialogs/TForm_Pregunta_Radios.h"
#include "document/Losses.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/Losses.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"
#include "view/Messages.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/WindowCallbacks.h"
#include "view/files/Saving.h"

namespace {

// Of the first pattern of a filter's entry.
std::string ExtensionOfEntry(std::string_view filter, int entry) {
    // Patterns stand at the odd places of "description|pattern|...", so entry 0 is word 1 and
    // entry 1 is word 3. From "Tracks|*.abc;*.def|Maps|*.xyz", entry 0 gives "abc" and entry 1
    // "xyz".
    int word = 0;
    for (const auto part : std::views::split(filter, '|'))
        if (word++ == 2 * entry + 1) {
            std::string extension(part.begin(), std::ranges::find(part, ';'));
            std::erase_if(extension, [](char c) { return c == '*' || c == '.'; });
            return extension;
        }
    // An entry beyond the end of the filter gives an empty extension.
    return {};
}

}  // namespace

// ---- Asking

void PendingDialogs::AskText(const char* prompt, DString text, std::function<void(const DString&)> step,
                             bool time) {
    // Modally the step runs before this returns; with a hook it is only stored. A refused question
    // drops it.
    const char* const caption = PtrIdiomaDef->ProgramName();
    bool later = false;
    if (!(time ? Show_Dialog_Input_Time(prompt, caption, text, later)
               : Show_Dialog_Input(prompt, caption, text, later)))
        return;
    if (!later) return step(text);
    // The hook has run by now, so its answer must come after this returns. EndInputTextC would
    // drop an earlier one, as waiting_ isn't DLG_Text yet.
    waiting_ = DLG_Text;
    textStep_ = std::move(step);
}

bool PendingDialogs::Show_Dialog_Input(const char* prompt, const char* caption, DString& text, bool& later,
                                       int kind, const char* unit) {
    // The assignment inside the condition is meant: a hook makes `later` true, and the text is
    // then still the unconfirmed one. `kind` and `unit` reach only the hook.
    if ((later = bool(onInput))) onInput(caption, prompt, text, unit, kind);
    return later || Execute_Dialog_Input(prompt, caption, text);
}

bool PendingDialogs::Show_Dialog_Input_Time(const char* prompt, const char* caption, DString& text,
                                            bool& later) {
    if ((later = bool(onInputTime))) onInputTime(caption, prompt, text);
    return later || Execute_Dialog_Input(prompt, caption, text);
}

// False means either cancelled or asked for later, so the caller has to look at `later` before it
// gives up.
bool PendingDialogs::Ejecuta_Dialog_Radios(const VectorS<DString>& options, int& chosen, const char* prompt,
                                           const char* caption, bool& later) {
    if ((later = bool(onRadios))) onRadios(prompt, caption, options, chosen);
    return !later && TForm_Pregunta_Radios().Ejecuta(options, chosen, caption, prompt);
}

// Also false when the dialog can't be filled in for this type.
bool PendingDialogs::AskFileLater(ETipoArchivo type, const char* title) {
    TOpenFileNameVarnoPriv dialog;
    if (!onFileOpen || !dialog.Rellena(type, "", GNA_Abrir, title)) return false;
    dialog.neverOtherFolders = Config->Directorios.never_show_other_folders;
    // Set before the hook is called, so that the hook may answer even before it returns.
    waiting_ = DLG_Open;
    onFileOpen(dialog);
    return true;
}

int PendingDialogs::ClosePagesUI(int page, const char* text, TElementoGPS* e) {
    return onClosePages ? onClosePages(page, text, e) : 0;
}

// ---- Answers that come later

void PendingDialogs::EndMessageBoxC(int answer) {
    // An answer that comes while no save question is shown drops all the steps that are left.
    if (waiting_ != DLG_SaveQuestionShown) return CancelDlgStats();
    Answered(answer);
    // Goes on with the remaining steps. If the answer led to a file dialog, waiting_ is set again
    // and the loop doesn't start.
    PopDlgStats();
}

int PendingDialogs::EndFileOpen(int result, const char* file, int filterIndex) {
    // Cleared first, because PopDlgStats runs nothing while something is waited for.
    const EDlgStatVisor kind = std::exchange(waiting_, DLG_None);
    if (result != ANSWER_Ok) {
        CancelDlgStats();
    } else if (kind == DLG_Open) {
        Config->Windows.Last_Open_Format = filterIndex;
        view_.Abre_Archivo(file, nullptr, "/mayrun", OPEN_MakeVisible);
    } else if (kind == DLG_Save || kind == DLG_SaveAndClose) {
        // The element may have been deleted while the dialog was open. Then only its saving is
        // skipped and the other steps go on.
        if (view_.Verifica_Objeto(element_))
            SaveUnderName(*element_, file, filterIndex, kind == DLG_SaveAndClose);
        PopDlgStats();
    }
    return result;
}

void PendingDialogs::SaveUnderName(TElementoGPS& e, const char* file, int filterIndex, bool close) {
    TStringNomFitx name(file);
    name.Anyade_Ext_sinohay(ExtensionOfEntry(filter_.View(), filterIndex).c_str());
    const int answer = AskAboutLosses(e, name);
    // No means another name: the same step is pushed again, and the PopDlgStats that follows in
    // EndFileOpen opens the dialog once more. An answer other than Yes or No writes nothing, but
    // the remaining steps still run.
    if (answer == ANSWER_No) PushDlgStats(close ? DLG_SaveAndClose : DLG_Save, &e);
    if (answer != ANSWER_Yes) return;
    const bool saved = ElemsIO.Guarda_Elemento_Directo(name, e);
    // Only a successful write closes the element; after a failed one it stays open.
    if (saved && close) view_.Elimina_Objeto(e);
    view_.Datos().ClearManagerFiles();
    if (saved) view_.Modificado_Objetos(false, nullptr);
}

void PendingDialogs::EndInputTextC(int button, const DString& text) {
    const auto step = std::exchange(textStep_, {});  // it may ask the next question
    // A button other than OK, or an answer when no text is waited for, drops the step without
    // running it.
    if (std::exchange(waiting_, DLG_None) == DLG_Text && button == ANSWER_Ok) step(text);
}

// ---- Steps

void PendingDialogs::PushDlgStats(EDlgStatVisor step, TElementoGPS* e, const char* text) {
    // Push in reverse order: DLG_Clear, then A, then B runs as B, A, DLG_Clear.
    stack_.push_back({step, e, text});
}

void PendingDialogs::CancelDlgStats() {
    // textStep_ may stay behind, but EndInputTextC won't run it once waiting_ is no longer
    // DLG_Text.
    stack_.clear();
    waiting_ = DLG_None;
}

void PendingDialogs::PopDlgStats() {
    while (!stack_.empty() && waiting_ == DLG_None) {
        // Taken off the stack before it runs, since Run may push further steps or clear the stack.
        const TElemPilaDlgStats next = std::move(stack_.back());
        stack_.pop_back();
        if (onStep) onStep(next.step);
        Run(next);
    }
}

void PendingDialogs::Run(const TElemPilaDlgStats& next) {
    // A step whose element has gone is skipped. Clearing and opening by name don't need one.
    TElementoGPS* const e =
        view_.Verifica_Objeto(next.element) ? static_cast<TElementoGPS*>(next.element) : nullptr;
    if (next.step == DLG_Save && e) Save(*e, false);
    if (next.step == DLG_SaveAndClose && e) Save(*e, true);
    if (next.step == DLG_AskSaveAndClose && e) AskSaveCloseFile(*e);
    if (next.step == DLG_Clear || next.step == DLG_ClearAndEnd)
        Clear_All_2(view_, next.step == DLG_ClearAndEnd);
    if (next.step == DLG_OpenNamed) view_.Abre_Archivo(next.text);
}

// A file that can't be written doesn't stop the others; one for which the user gives no name does.
void PendingDialogs::Save(TElementoGPS& e, bool close) {
    // An empty element isn't asked a name for, and a failure to save it doesn't cancel the rest.
    const bool asks = NeedsName(e) && !e.Es_Vacio();
    TOpenFileNameVarnoPriv dialog;
    if (asks && onFileOpen && dialog.Rellena(DialogForSaving(e), e.Get_Nom_Guardar_Como(), GNA_Guardar, "")) {
        waiting_ = close ? DLG_SaveAndClose : DLG_Save;
        element_ = &e;
        filter_ = dialog.filtro;
        onFileOpen(dialog);
    } else if (!view_.SaveFile(e, close) && asks) {
        CancelDlgStats();
    }
}

void PendingDialogs::AskSaveCloseFile(TElementoGPS& e) {
    // "%s has changes that are not saved."
    const DString question = WithName(PtrIdiomaDef->DudazUZI[52], FriendlyNameFitx(e.nombre))
                             << " " << PtrIdiomaDef->DudazUZI[8];  // "Save them?"
    // Both are set before the question is shown, so Answered finds the same state after a hook and
    // after the modal box.
    element_ = &e;
    waiting_ = DLG_SaveQuestionShown;
    if (onSaveQuestion) return onSaveQuestion(question);
    // Here the loop in PopDlgStats simply goes on; after a hook, EndMessageBoxC has to start it
    // again.
    Answered(ShowMessage(question, MB_YesNoCancel | MB_Question));
}

void PendingDialogs::Answered(int answer) {
    // Must come before Save, which may set it anew for the file dialog.
    waiting_ = DLG_None;
    if (answer != ANSWER_Yes && answer != ANSWER_No) return CancelDlgStats();
    if (!view_.Verifica_Objeto(element_)) return;
    if (answer == ANSWER_Yes)
        Save(*element_, true);
    else
        view_.Elimina_Objeto(*element_);
}
