#include "dialogs/TForm_MessageBox_Check.h"

#include "files/translations/TIdiomaDef.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"

void TForm_MessageBox_Check::DeclareControls() {
    Find(CheckBoxRepetir, "CheckBoxRepetir");
    Find(Parrafada, "Parrafada");
    Find(LabelSubCheckRepetir, "LabelSubCheckRepetir");
    Find(Bot1, "Bot1");
    Find(Bot2, "Bot2");
}

int TForm_MessageBox_Check::Ejecuta(const char* text, const char* title, int flags, bool& showAgain,
                                    bool large, const char* belowCheck) {
    constexpr int kUsualWidth = 415, kLargeWidth = 520;
    DfmData.LeastWidth = large ? kLargeWidth : kUsualWidth;
    Caption = title;
    Parrafada->Caption = text;
    LabelSubCheckRepetir->Caption = belowCheck;
    CheckBoxRepetir->Checked = !showAgain;

    const bool question = flags & MB_YesNo;
    Bot1->Caption = question ? PtrIdiomaDef->Windows.Yes : PtrIdiomaDef->Windows.Accept;
    Bot1->ModalResult = question ? ANSWER_Yes : ANSWER_Ok;
    Bot2->Visible = question;
    Bot1->SetFocus();

    const int answer = ShowModal();
    showAgain = !CheckBoxRepetir->Checked;
    return answer;
}
