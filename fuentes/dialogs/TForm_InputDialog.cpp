#include "dialogs/TForm_InputDialog.h"

#include "vcl/lists/Lists.h"

bool Execute_Dialog_Input(const char* question, const char* title, DString& answer,
                          const VectorS<DString>* choices, bool, bool multiLine, bool password,
                          bool allowEmpty) {
    return TForm_InputDialog().Ejecuta(question, title, answer, choices, multiLine, password, allowEmpty);
}

void TForm_InputDialog::DeclareControls() {
    Find(LabelPregunta, "LabelPregunta");
    Find(EditRespuesta, "EditRespuesta");
    Find(ComboBoxRespuesta, "ComboBoxRespuesta");
    Find(MemoRespuesta, "MemoRespuesta");
    DeclareEventVCL(&TForm_InputDialog::BotOkClick, "TForm_InputDialog::BotOkClick");
}

bool TForm_InputDialog::Ejecuta(const char* question, const char* title, DString& answer,
                                const VectorS<DString>* choices, bool multiLine, bool password,
                                bool allowEmpty) {
    Caption = title;
    LabelPregunta->Caption = question;
    allowEmpty_ = allowEmpty;
    const bool listed = choices && !multiLine;
    MemoRespuesta->Visible = multiLine;
    ComboBoxRespuesta->Visible = listed;
    EditRespuesta->Visible = !multiLine && !listed;
    EditRespuesta->PasswordChar = password ? "*" : "";
    if (listed) {
        ComboBoxRespuesta->Items->Clear();
        ComboBoxRespuesta->Items->BeginUpdate();
        for (const DString& choice : *choices) ComboBoxRespuesta->Items->Add(choice);
        ComboBoxRespuesta->Items->EndUpdate();
    }
    text_ = multiLine ? &MemoRespuesta->Text : listed ? &ComboBoxRespuesta->Text : &EditRespuesta->Text;
    *text_ = answer;

    if (!Ask()) return false;
    answer = DString(*text_);
    answer.Saca_Espacios_AntesDespues();
    return true;
}

void TForm_InputDialog::BotOkClick(TvclObject*) {
    if (allowEmpty_ || !(*text_ == "")) Finish();
}
