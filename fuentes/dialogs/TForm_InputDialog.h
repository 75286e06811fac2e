#pragma once
#include "vcl/forms/Forms.h"

class TComboBox;
class TEdit;
class TLabel;
class TMemo;
class TTextMng;

// Asks for a text; true after OK, with the answer trimmed of blanks. `answer` is proposed, and stays as it is
// on Cancel. `choices` are offered in a list beside the typed text; `multiLine` goes before them.
bool Execute_Dialog_Input(const char* question, const char* title, DString& answer,
                          const VectorS<DString>* choices = nullptr, bool unused = false,
                          bool multiLine = false, bool password = false, bool allowEmpty = false);

// Its window.
class TForm_InputDialog : public TForm {
public:
    explicit TForm_InputDialog(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    bool Ejecuta(const char* question, const char* title, DString& answer, const VectorS<DString>* choices,
                 bool multiLine, bool password, bool allowEmpty);

    TLabel* LabelPregunta = nullptr;
    TEdit* EditRespuesta = nullptr;
    TComboBox* ComboBoxRespuesta = nullptr;
    TMemo* MemoRespuesta = nullptr;

private:
    void BotOkClick(TvclObject*);

    TTextMng* text_ = nullptr;  // of the field in use
    bool allowEmpty_ = false;
};
