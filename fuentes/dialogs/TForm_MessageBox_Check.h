#pragma once
#include "vcl/forms/Forms.h"

class TButton;
class TCheckBox;
class TLabel;

// A message, or a question with Yes and No, that the user may ask not to see again. The caller keeps that
// wish in a setting of its own: `TForm_MessageBox_Check().Ejecuta(text, title, MB_YesNo, showAgain)`.
class TForm_MessageBox_Check : public TForm {
public:
    explicit TForm_MessageBox_Check(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    // Of the flags only MB_YesNo counts. Answers ANSWER_Ok, ANSWER_Yes or ANSWER_No; closed, ANSWER_Cancel.
    int Ejecuta(const char* text, const char* title, int flags, bool& showAgain, bool large = false,
                const char* belowCheck = nullptr);

    TCheckBox* CheckBoxRepetir = nullptr;
    TLabel *Parrafada = nullptr, *LabelSubCheckRepetir = nullptr;
    TButton *Bot1 = nullptr, *Bot2 = nullptr;
};
