#pragma once
#include "dialogs/FormFields.h"
#include "vcl/forms/Forms.h"

class TCheckBox;
class TLabel;

// Asks for the fixed range ring of the moving map. OK stores it in the present navigation profile, switched
// on.
class TForm_Anillo_Fijo : public TForm {
public:
    explicit TForm_Anillo_Fijo(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    bool Ejecuta();

    TEdit* EditRadio = nullptr;
    TLabel* LabelUnidad = nullptr;
    TCheckBox* CheckBoxParalelas = nullptr;

private:
    void BotOkClick(TvclObject*);

    forms::NumberField radius_;
};
