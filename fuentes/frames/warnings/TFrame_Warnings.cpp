/*
 * Keeps a list box of warning texts and, beside it, the number of each line. The menu handlers act
 * on the selected line: they look up its number and pass it to CallbackWarningsVarnoGPS, which
 * silences it or stops at it. Texts and numbers share their indices, so both have to change
 * together.
 */
#include "frames/warnings/TFrame_Warnings.h"

#include "base/System.h"
#include "files/Warning_VarnoGPS.h"
#include "vcl/controls/PopupMenus.h"
#include "vcl/lists/Lists.h"

void TFrame_Warnings::DeclareControls() {
    // Controls and handlers are found by these names, which must match those of the form.
    Find(ListBoxWarnings, "ListBoxWarnings");
    Find(MenuDebugNextTime, "MenuDebugNextTime");
    DeclareEventVCL(&TFrame_Warnings::MenuQuitarClick, "TFrame_Warnings::MenuQuitarClick");
    DeclareEventVCL(&TFrame_Warnings::MenuIgnorarClick, "TFrame_Warnings::MenuIgnorarClick");
    DeclareEventVCL(&TFrame_Warnings::MenuDebugNextTimeClick, "TFrame_Warnings::MenuDebugNextTimeClick");
    DeclareEventVCL(&TFrame_Warnings::MenuClearAllClick, "TFrame_Warnings::MenuClearAllClick");
    DeclareEventVCL(&TFrame_Warnings::MenuCopyClick, "TFrame_Warnings::MenuCopyClick");
    DeclareEventVCL(&TFrame_Warnings::MenuCopyAllClick, "TFrame_Warnings::MenuCopyAllClick");
    DeclareEventVCL(&TFrame_Warnings::ListBoxWarningsContextPopup,
                    "TFrame_Warnings::ListBoxWarningsContextPopup");
}

void TFrame_Warnings::NewWarining(int number, const DString& text) {
    numbers_.push_back(number);
    // Selects the new line, so the menu acts on the latest warning.
    ListBoxWarnings->ItemIndex = ListBoxWarnings->Items->Add(text);
}

int TFrame_Warnings::Selected() const { return ListBoxWarnings->ItemIndex; }

void TFrame_Warnings::Remove(int line) {
    // Later lines move up by one in both lists.
    ListBoxWarnings->Items->Delete(line);
    numbers_.erase(numbers_.begin() + line);
}

void TFrame_Warnings::MenuQuitarClick(TvclObject*) {
    if (Selected() >= 0) Remove(Selected());
}

void TFrame_Warnings::MenuIgnorarClick(TvclObject*) {
    if (Selected() < 0) return;
    // Copied first, as the loop erases entries of numbers_.
    const int number = numbers_[Selected()];
    for (int line = static_cast<int>(numbers_.size()) - 1; line >= 0; line--)
        if (numbers_[line] == number) Remove(line);
    CallbackWarningsVarnoGPS.Ignora(number);
}

void TFrame_Warnings::MenuDebugNextTimeClick(TvclObject*) {
    if (Selected() >= 0) CallbackWarningsVarnoGPS.Debuga(numbers_[Selected()]);
}

void TFrame_Warnings::MenuClearAllClick(TvclObject*) {
    ListBoxWarnings->Items->Clear();
    numbers_.clear();
}

void TFrame_Warnings::MenuCopyClick(TvclObject*) {
    if (Selected() >= 0) Clipboard_SetTextBuf(ListBoxWarnings->Items->GetString(Selected()));
}

void TFrame_Warnings::MenuCopyAllClick(TvclObject*) {
    DString all;
    for (int line = 0; line < ListBoxWarnings->Items->GetCount(); line++)
        all << ListBoxWarnings->Items->GetString(line) << "\r\n";
    Clipboard_SetTextBuf(all);
}

void TFrame_Warnings::ListBoxWarningsContextPopup(TvclObject*, const TPointIG&, bool&) {
    // The check mark is brought up to date just before the menu opens.
    if (Selected() >= 0) MenuDebugNextTime->Checked = CallbackWarningsVarnoGPS.InDebug(numbers_[Selected()]);
}
