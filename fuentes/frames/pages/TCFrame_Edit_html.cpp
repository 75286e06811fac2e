/*
 * Keeps at most one page open for editing and guards its changes when it closes. Open loads the
 * new file before it closes the present panel, so a failed load leaves the page being edited
 * untouched. The inner frame exists only once Construct has run, which is why the page is handed
 * over after the panel is shown.
 */
#include "frames/pages/TCFrame_Edit_html.h"

#include "dialogs/FormFields.h"
#include "files/io/FileStamps.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/pages/TFrame_Edit_html.h"
#include "vcl/controls/TRichEdit.h"

TCFrame_Edit_html* TCFrame_Edit_html::Open(TGestorFormsPpal& frames, const TStringNomFitx& file,
                                           TElementoGPS* owner) {
    auto* panel = frames.Find<TCFrame_Edit_html>();
    // The same file isn't loaded again, so its unsaved changes stay.
    if (panel && panel->file_.View() == file.View()) return panel;
    // Before loading, so that a change made by another program meanwhile still counts as one.
    FileStamps::Remember(file);
    RichPage page;
    if (DString error; !page.Load(file, error)) {
        forms::ShowError(error);
        return nullptr;
    }
    // The old panel may refuse, through QueryClose.
    if (panel && !frames.Cierra_Frame_new(panel)) return nullptr;
    panel = new TCFrame_Edit_html(file, owner);
    if (!frames.Muestra_Frame(panel, 0)) return nullptr;
    panel->frame_->Init(std::move(page), file);
    panel->SetFocus();
    return panel;
}

void TCFrame_Edit_html::Construct() { frame_ = new TFrame_Edit_html(this); }
TFrame* TCFrame_Edit_html::GetFrame() { return frame_; }
void TCFrame_Edit_html::TranslateTexts() { frame_->TranslateTexts(); }
bool TCFrame_Edit_html::Ejecuta_Comanda(int command, const char*) {
    return frame_->DoEjecutaComanda(command);
}

void TCFrame_Edit_html::SetFocus() {
    if (frame_) frame_->RichEdit->SetFocus();
}

bool TCFrame_Edit_html::QueryClose() {
    if (!frame_->Modified()) return true;
    DString question;
    question.Dsprintf(PtrIdiomaDef->Menu[20902], file_.nom_fitx_ext().c_str());  // "Save the changes to %s?"
    // Events go on while the question is open and may destroy the panel; then no member may be
    // touched.
    const wxWeakRef<wxWindow> alive = this;
    const int answer = forms::AskYesNoCancel(question);
    if (!alive) return false;
    // Cancelling, or a save that fails, keeps the panel open.
    return answer == ANSWER_No || (answer == ANSWER_Yes && frame_->Save());
}
