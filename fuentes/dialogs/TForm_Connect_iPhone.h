#pragma once
#include "vcl/forms/Forms.h"

class TButton;
class TCheckBox;
class TEdit;
class TLabel;
class TListStorageElements;
class TPanel;

// The wizard that connects the maker's app on a phone: one page asks for its address and password, the next
// tells that it has worked.
class TForm_Connect_iPhone : public TForm {
public:
    TForm_Connect_iPhone(TListStorageElements& devices, bool canDiscover);
    void DeclareControls() override;
    void Ejecuta();

private:
    void Set_Frame(bool connected);
    void BotNextClick(TvclObject*);
    void BotBackClick(TvclObject*) { Set_Frame(false); }

    TListStorageElements& devices_;
    const bool canDiscover_;
    bool connected_ = false;
    TLabel* LabelHelp = nullptr;
    TPanel* PanelAddress = nullptr;
    TEdit *EditIPAddress = nullptr, *EditPassword = nullptr;
    TCheckBox* CheckBoxReconectBonjour = nullptr;
    TButton *BotBack = nullptr, *BotNext = nullptr, *BotCancel = nullptr;
};
