#pragma once
#include "dialogs/FormFields.h"
#include "vcl/forms/Forms.h"

class TLabel;

// Asks for the variable range rings of the moving map. OK stores them in the present navigation profile,
// switched on.
class TForm_Anillo_Variable : public TForm {
public:
    explicit TForm_Anillo_Variable(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    bool Ejecuta();

    TEdit *EditRadio = nullptr, *EditNumeroAnillos = nullptr;
    TLabel* LabelUnidad = nullptr;

private:
    void BotOkClick(TvclObject*);

    forms::NumberField radius_, count_;
};
