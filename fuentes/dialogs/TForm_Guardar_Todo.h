#pragma once
#include "vcl/forms/Forms.h"

class TButton;
class TCheckListBox;
class TElementoGPS;

// Asks which of the changed files are to be saved.
class TForm_Guardar_Todo : public TForm {
public:
    explicit TForm_Guardar_Todo(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    // True after Yes or No: the list then holds what is to be saved. Elements that are saved without asking
    // aren't shown, and stay in it. None is deleted.
    bool Ejecuta(VectorP<TElementoGPS>& modified, bool showNo);

    TCheckListBox* CheckListBoxArchivos = nullptr;
    TButton* BotNo = nullptr;

private:
    void BotNoClick(TvclObject*);
};
