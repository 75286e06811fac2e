/*
 * Fills a radio group with the caller's choices, runs the dialog through Ask() and writes the
 * picked index back only when that answers true.
 */
#include "dialogs/TForm_Pregunta_Radios.h"

#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"

void TForm_Pregunta_Radios::DeclareControls() {
    Find(LabelPregunta, "LabelPregunta");
    Find(RadioGroup, "RadioGroup");
    DeclareEventVCL(&TForm_Pregunta_Radios::BotOkClick, "TForm_Pregunta_Radios::BotOkClick");
}

bool TForm_Pregunta_Radios::Ejecuta(const VectorS<DString>& choices, int& chosen, const char* title,
                                    const char* question) {
    Caption = title;
    LabelPregunta->Caption = question;
    RadioGroup->Items->Clear();
    for (const DString& choice : choices) RadioGroup->Items->Add(choice);
    RadioGroup->ItemIndex = chosen;
    if (!Ask()) return false;
    chosen = RadioGroup->ItemIndex;
    return true;
}

void TForm_Pregunta_Radios::BotOkClick(TvclObject*) {
    // With nothing picked ItemIndex is -1 and OK does nothing, so the dialog stays open until
    // there is a choice.
    if (RadioGroup->ItemIndex >= 0) Finish();
}
