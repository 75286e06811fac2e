#pragma once
#include "vcl/forms/Forms.h"

class TLabel;
class TRadioGroup;

// Asks for one of a few choices.
class TForm_Pregunta_Radios : public TForm {
public:
    explicit TForm_Pregunta_Radios(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    // `chosen` is proposed (-1: none), and changes only with OK.
    bool Ejecuta(const VectorS<DString>& choices, int& chosen, const char* title, const char* question);

    TLabel* LabelPregunta = nullptr;
    TRadioGroup* RadioGroup = nullptr;

private:
    void BotOkClick(TvclObject*);
};
