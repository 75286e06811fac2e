#pragma once
#include "elements/richtext/RichPage.h"
#include "vcl/forms/Forms.h"

class TRichEdit;
class TFrame_ToolBarVarno;

// The editor of a page: a toolbar with the commands CMD_EditorSave to CMD_EditorTextColour above the text.
//
// The page is saved in the kind that it had. One of plain text takes no styles or pictures.
class TFrame_Edit_html : public TFrame {
public:
    explicit TFrame_Edit_html(TControl* parent);
    void DeclareControls() override;

    void Init(RichPage page, const TStringNomFitx& file);
    bool DoEjecutaComanda(int command);  // false: it is none of the editor's
    bool Modified();
    bool Save();         // false: not wanted after all, or failed, which the user has been told
    void SaveUnasked();  // as the program ends; beside its file, if that holds what would be lost
    void TranslateTexts();

    TRichEdit* RichEdit = nullptr;
    TFrame_ToolBarVarno* toolbar = nullptr;

private:
    bool SaveAs(const TStringNomFitx& file, DString& error);

    bool IsOn(int command);
    void OnKey(wxKeyEvent& e);
    bool CanDo(int command);
    void InsertImageClick();
    void Click_Command_EditRTF_TextColor();

    RichPage page_;  // as it was loaded or saved last
    TStringNomFitx file_;
};
