/*
 * Runs the page editor, whose toolbar, keys and outside commands all end in DoEjecutaComanda.
 * CanDo decides whether a command applies, for the bar's buttons as well as before it is carried
 * out. The control holds the current text, while page_ holds the state last loaded or saved; the
 * difference between them is what counts as a change. A successful save makes the current text the
 * new page_.
 */
#include "frames/pages/TFrame_Edit_html.h"

#include "commands/Commands.h"
#include "dialogs/FormFields.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/richtext/RichTextCodes.h"
#include "files/folders/FreeNames.h"
#include "files/io/FileStamps.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/pages/PageInEdit.h"
#include "frames/toolbars/TFrame_ToolBarVarno.h"
#include "vcl/controls/DateRichColour.h"
#include "vcl/controls/TRichEdit.h"

namespace {

constexpr int kSizeStep = 2;

// Those that have a key come last: a narrow panel cuts the bar.
constexpr struct Button {
    int command;
    char key = 0;  // with Ctrl
    // Marks what CanDo refuses in a page of plain text.
    bool styles = false;
} kButtons[] = {{CMD_EditorSave, 'S'},
                {CMD_EditorBold, 'B', true},
                {CMD_EditorUnderline, 'U', true},
                {CMD_EditorItalic, 'I', true},
                {CMD_EditorTextColour, 0, true},
                {CMD_EditorInsertImage, 0, true},
                {CMD_EditorLargerFont, 0, true},
                {CMD_EditorSmallerFont, 0, true},
                {CMD_EditorUndo, 'Z'},
                {CMD_EditorCopy, 'C'},
                {CMD_EditorCut, 'X'},
                {CMD_EditorPaste, 'V'}};

}  // namespace

TFrame_Edit_html::TFrame_Edit_html(TControl* parent) : TFrame(parent) {
    Create_wx(parent);
    toolbar = new TFrame_ToolBarVarno(GetVCL_control<TControl>("PanelToolBar"));
    toolbar->onCommand = [this](int command, const char*) { DoEjecutaComanda(command); };
    toolbar->onState = [this](int command, const char*) {
        return CommandState{CanDo(command), IsOn(command)};
    };
    // Fills the bar and colours the edit, so both must exist by now.
    TranslateTexts();
    // Keeps the buttons in step with the caret, for instance Bold inside bold text. Skip lets
    // other handlers have the event too.
    RichEdit->Bind(wxEVT_UPDATE_UI, [this](wxUpdateUIEvent& e) { toolbar->Actu_Botones(), e.Skip(); });
    Bind(wxEVT_CHAR_HOOK, &TFrame_Edit_html::OnKey, this);
}

void TFrame_Edit_html::DeclareControls() { Find(RichEdit, "RichEdit"); }

// The panel's Actu_Botones ends here as well, so colours are set again along with the buttons.
void TFrame_Edit_html::TranslateTexts() {
    TVectorComandas commands;
    for (const Button& button : kButtons) commands.Anyade_Comanda(button.command);
    toolbar->UseSkinColors();
    UseSkinInEdit(*RichEdit);
    toolbar->Crea_Botones(0, TFrame_ToolBarVarno::kFixedSet, &commands, nullptr);
}

void TFrame_Edit_html::Init(RichPage page, const TStringNomFitx& file) {
    file_ = file;
    page_ = std::move(page);
    ShowPageInEdit(*RichEdit, page_, file_.Obten_Carpeta());
    // Read back instead of kept as loaded, because the edit can return the same page in another
    // form: black text loses its colour, for one. Without this, Modified would report changes that
    // nobody made.
    page_.lines = LinesOfEdit(*RichEdit);
}

// Compares contents, so typing a letter and deleting it again leaves the page unmodified. It reads
// the whole buffer on each call.
bool TFrame_Edit_html::Modified() { return LinesOfEdit(*RichEdit) != page_.lines; }

bool TFrame_Edit_html::Save() {
    // "... tables or links ..."
    if (page_.lossy && !forms::AskCarefully(PtrIdiomaDef->Menu[20901])) return false;
    DString error;
    if (SaveAs(file_, error)) return true;
    forms::ShowError(error);
    return false;
}

bool TFrame_Edit_html::SaveAs(const TStringNomFitx& file, DString& error) {
    // Only lines, kind and title are carried over; `lossy` returns to its default, as what was
    // lost is no longer in the file.
    RichPage edited{LinesOfEdit(*RichEdit), page_.kind, page_.title};
    // On failure page_ keeps the old state, and the changes still count as unsaved.
    if (!edited.Save(file, error)) return false;
    page_ = std::move(edited);
    return true;
}

// Overwrites the file only if the page isn't lossy and the file hasn't changed elsewhere. In those
// cases, or when writing fails, the text goes to a free name beside it. The order of the tests
// matters: SaveAs on the file itself is tried last.
void TFrame_Edit_html::SaveUnasked() {
    if (!Modified()) return;
    DString error;
    if (page_.lossy || FileStamps::ChangedElsewhere(file_) || !SaveAs(file_, error))
        SaveAs(FreeNameBeside(file_, PtrIdiomaDef->DudazUZI[20204]), error);  // "new"
}

// ---- Commands

bool TFrame_Edit_html::CanDo(int command) {
    if (command == CMD_EditorUndo) return RichEdit->CanUndo();
    if (command == CMD_EditorCopy || command == CMD_EditorCut) return RichEdit->HasSelection();
    // In a page of plain text the command must be one of kButtons, since its entry is read
    // directly.
    return page_.kind != RichPage::Kind::Text ||
           !std::ranges::find(kButtons, command, &Button::command)->styles;
}

bool TFrame_Edit_html::IsOn(int command) {
    return (command == CMD_EditorBold && RichEdit->IsSelectionBold()) ||
           (command == CMD_EditorUnderline && RichEdit->IsSelectionUnderlined()) ||
           (command == CMD_EditorItalic && RichEdit->IsSelectionItalics());
}

// Here these keys are the editor's, not the main window's.
void TFrame_Edit_html::OnKey(wxKeyEvent& e) {
    // The modifiers must be Ctrl alone, so Ctrl+Shift+Z isn't taken for undo. A key that matches
    // isn't skipped, or the edit would act on it a second time.
    for (const Button& button : kButtons)
        if (button.key && e.GetModifiers() == wxMOD_CONTROL && e.GetKeyCode() == button.key)
            return void(DoEjecutaComanda(button.command));
    // Parents don't get the key, but Skip still lets the edit handle it as usual.
    e.StopPropagation();
    e.Skip();
}

bool TFrame_Edit_html::DoEjecutaComanda(int command) {
    // Relies on the editor's commands being numbered without foreign ones between these two. False
    // leaves the command to others.
    if (command < CMD_EditorSave || command > CMD_EditorTextColour) return false;
    // A command that can't be done now still counts as handled, so nobody else takes it.
    if (!CanDo(command)) return true;
    switch (command) {
        // clang-format off
        case CMD_EditorSave:        Save(); break;
        case CMD_EditorBold:        RichEdit->ApplyBoldToSelection(); break;
        case CMD_EditorUnderline:   RichEdit->ApplyUnderlineToSelection(); break;
        case CMD_EditorItalic:      RichEdit->ApplyItalicToSelection(); break;
        case CMD_EditorInsertImage: InsertImageClick(); break;
        case CMD_EditorLargerFont:  ChangeFontSize(*RichEdit, kSizeStep); break;
        case CMD_EditorSmallerFont: ChangeFontSize(*RichEdit, -kSizeStep); break;
        case CMD_EditorUndo:        RichEdit->Undo(); break;
        case CMD_EditorCopy:        RichEdit->Copy(); break;
        case CMD_EditorCut:         RichEdit->Cut(); break;
        case CMD_EditorPaste:       RichEdit->Paste(); break;
        // Text colour, the one command of kButtons without a case above.
        default:                    Click_Command_EditRTF_TextColor();
            // clang-format on
    }
    // A click on the bar or a dialog may have taken the focus; typing can go on at once.
    RichEdit->SetFocus();
    return true;
}

void TFrame_Edit_html::InsertImageClick() {
    const TStringNomFitx folder = file_.Obten_Carpeta();
    TStringNomFitx chosen;
    // "Insert a picture"
    if (!Get_Nombre_Archivo(TA_Fotos, chosen, GNA_Abrir, PtrIdiomaDef->Menu[1173], nullptr, folder)) return;
    const std::string_view path = chosen.View();
    // The path relative to the page's folder; a picture from elsewhere gives an empty name.
    const std::string name(path.starts_with(folder.View()) ? path.substr(folder.View().size()) : "");
    // "... the page's folder"
    if (!richtext::IsPictureName(name)) return forms::ShowError(PtrIdiomaDef->Menu[1174]);
    DString address = name.c_str();
    // An HTML page holds addresses in encoded form, a page of another kind the plain name.
    if (page_.kind == RichPage::Kind::Html) address.Codifica_String_url(true, false);
    InsertPicture(*RichEdit, {address.c_str()}, folder);
}

void TFrame_Edit_html::Click_Command_EditRTF_TextColor() {
    wxRichTextAttr present, coloured;
    // The dialog starts from the colour at the start of the selection, or else at the caret.
    RichEdit->GetStyle(
        RichEdit->HasSelection() ? RichEdit->GetSelectionRange().GetStart() : RichEdit->GetCaretPosition(),
        present);
    TColorDialog dialog;
    if (present.HasTextColour()) dialog.Color.Set(present.GetTextColour());
    if (!dialog.Execute()) return;
    // Holds nothing but the colour, so applying it leaves the font, size and weight of the text
    // alone.
    coloured.SetTextColour(dialog.Color);
    if (RichEdit->HasSelection()) {
        RichEdit->SetStyleEx(RichEdit->GetSelectionRange(), coloured,
                             wxRICHTEXT_SETSTYLE_WITH_UNDO | wxRICHTEXT_SETSTYLE_CHARACTERS_ONLY);
    } else {
        // Without a selection no existing text changes: the colour joins the style of what is
        // typed next.
        wxRichTextAttr typing = RichEdit->GetDefaultStyleEx();
        typing.Apply(coloured);
        RichEdit->SetAndShowDefaultStyle(typing);
    }
}
