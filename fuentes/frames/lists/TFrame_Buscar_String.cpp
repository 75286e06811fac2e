/*
 * Turns what is typed and ticked in a search bar into calls of its host. A changed text goes out
 * through onTextoModif with the filter box and a mask of columns; Enter, Escape and the buttons go
 * out as steps or as closing. The host answers with ShowResult. It must set the step and close
 * callbacks before the bar is used, as only onTextoModif is tested for being empty.
 */
#include "frames/lists/TFrame_Buscar_String.h"

#include "files/translations/TIdiomaDef.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"

void TFrame_Buscar_String::DeclareControls() {
    using F = TFrame_Buscar_String;
    Find(LabelTittle, "LabelTittle");
    Find(EditSearch, "EditSearch");
    Find(Button_Previous, "Button_Previous");
    Find(Button_Next, "Button_Next");
    Find(CheckBoxViewOnlyResults, "CheckBoxViewOnlyResults");
    Find(CheckListBoxCampos, "CheckListBoxCampos");
    Find(LabelResult, "LabelResult");
    DeclareEventVCL(&F::EditSearchChange, "TFrame_Buscar_String::EditSearchChange");
    DeclareEventVCL(&F::EditSearchKeyDown, "TFrame_Buscar_String::EditSearchKeyDown");
    DeclareEventVCL(&F::Button_NextClick, "TFrame_Buscar_String::Button_NextClick");
    DeclareEventVCL(&F::Button_PreviousClick, "TFrame_Buscar_String::Button_PreviousClick");
    DeclareEventVCL(&F::ButtonCerrarClick, "TFrame_Buscar_String::ButtonCerrarClick");
}

void TFrame_Buscar_String::Init(const DString& title, const VectorS<DString>& columns) {
    LabelTittle->Caption = title;
    // ChangeValue sends no event, so the search starts in SetColumns, with the new columns.
    EditSearch->ChangeValue("");
    CheckBoxViewOnlyResults->Checked = false;
    SetColumns(columns);
    EditSearch->wxTextCtrl::SetFocus();
}

void TFrame_Buscar_String::SetColumns(const VectorS<DString>& columns) {
    CheckListBoxCampos->Items->Clear();
    for (const DString& name : columns)
        CheckListBoxCampos->Checked[CheckListBoxCampos->Items->Add(name)] = true;
    EditSearchChange(nullptr);
}

void TFrame_Buscar_String::ShowResult(int count, int current, bool final) {
    // At hit 3 of 3 only Previous is enabled, and with a single hit neither is.
    Button_Next->Enabled = count >= 2 && current < count;
    Button_Previous->Enabled = current > 1;
    DString text;
    // "%d of %d"
    if (count) text.Dsprintf(PtrIdiomaDef->DudazUZI[313], current, count);
    // "Not found"
    else if (final && !EditSearch->IsEmpty())
        text = PtrIdiomaDef->Menu[414];
    if (!(DString(LabelResult->Caption) == text)) LabelResult->Caption = text;
}

unsigned long long TFrame_Buscar_String::LeeMaskCampos() const {
    unsigned long long mask = 0;
    // Columns 0 and 2 give 5; column 65 shares bit 1 with column 1. With nothing ticked the mask
    // is 0, which the list takes as all columns.
    for (int i = 0; i < CheckListBoxCampos->Items->GetCount(); i++)
        if (CheckListBoxCampos->Checked[i]) mask |= 1ull << i % 64;
    return mask;
}

void TFrame_Buscar_String::EditSearchChange(TvclObject*) {
    if (onTextoModif) onTextoModif(EditSearch->Text, CheckBoxViewOnlyResults->Checked, LeeMaskCampos());
}

void TFrame_Buscar_String::EditSearchKeyDown(TvclObject*, unsigned short& key, TShiftState shift) {
    if (key != WXK_RETURN && key != WXK_ESCAPE) return;
    // The key is cleared so that the edit doesn't handle it too. Shift+Enter goes backwards.
    std::exchange(key, 0) == WXK_ESCAPE ? onBuscarCerrar()
                                        : onBuscarSiguiente(shift & TShiftState::Shift ? -1 : 1);
}
