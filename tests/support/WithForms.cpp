/*
 * Drives real modal forms without a user. As a modal dialog hook, Enter() sees each dialog before
 * it is shown: message boxes are recorded and answered at once, while a form is let through with a
 * timer that checks its layout, takes its picture, runs the action next in the queue and closes
 * it. SetUp loads the program's data and registers the hook; TearDown fails the test if actions or
 * warnings are left over. Press and Choose change a control and then raise its event.
 */
#include "support/WithForms.h"

#include <wx/bookctrl.h>
#include <wx/msgdlg.h>
#include <wx/splitter.h>

#include "drawing/text/TFontRender.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TScrollBox.h"
#include "vcl/lists/Lists.h"

namespace {

// Hidden controls, top-level windows and those no larger than one pixel take no part in the layout
// checks.
bool IsSeen(const TControl& control) {
    const wxWindow* window = control.Window();
    return window && window->GetHandle() && window->IsShown() && !window->IsTopLevel() &&
           window->GetSize().x > 1 && window->GetSize().y > 1;
}

// Gives the least size that shows the text. Edits and combo boxes need only the height of a line,
// since their content may be longer than the box; other kinds ask for nothing. A button with text
// 40 pixels wide needs 52.
wxSize NeededByText(wxWindow& window) {
    if (auto* label = dynamic_cast<wxStaticText*>(&window))
        return label->GetTextExtent(label->GetLabelText());
    if (auto* combo = dynamic_cast<TComboBox*>(&window)) return {0, combo->GetCharHeight()};
    if (dynamic_cast<wxTextCtrl*>(&window)) return {0, window.GetCharHeight()};
    if (!dynamic_cast<wxButton*>(&window) && !dynamic_cast<wxCheckBox*>(&window) &&
        !dynamic_cast<wxRadioButton*>(&window))
        return {0, 0};
    return window.GetTextExtent(wxControl::GetLabelText(window.GetLabel())) + wxSize(12, 0);
}

}  // namespace

void WithForms::SetUp() {
    WithWindows::SetUp();
    // The folder made by the base class is kept here before SetFolders replaces it: data is then
    // read from the build, while what is written goes to the test's own folder.
    const DString own = TStringNomFitx::Ret_Path_AppData();
    folder = std::string(own.c_str()) + (own.View().ends_with('/') ? "" : "/");
    TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, own, own, own, own);
    // The new object is in place before the old one is deleted, so Config doesn't point at a dead
    // object meanwhile.
    delete std::exchange(Config, new TConfig);
    Config->Init();
    DString error;
    ASSERT_TRUE(TIdiomaDef::Init2(0, error) && Datums->Lee(error) && ListaProyecciones->Init(error))
        << error.c_str();
    FontRender.Init();
    Register();
}

void WithForms::TearDown() {
    Unregister();
    EXPECT_TRUE(actions_.empty()) << "a form didn't open";
    EXPECT_THAT(warnings, testing::IsEmpty());
    TIdiomaDef::Cambia_Idioma(0);
    ListaProyecciones->Vacia();
    delete std::exchange(Config, new TConfig);
    WithWindows::TearDown();
}

// The result decides what happens: wxID_NONE lets the dialog open, and any other value becomes the
// result of ShowModal without showing it.
int WithForms::Enter(wxDialog* dialog) {
    if (const auto* box = dynamic_cast<wxMessageDialog*>(dialog)) {
        messages.push_back(box->GetMessage().utf8_string());
        return box->GetMessageDialogStyle() & wxYES_NO ? messageAnswer : wxID_OK;
    }
    auto* form = dynamic_cast<TForm*>(dialog);
    if (!form) return wxID_CANCEL;
    // This form opens as usual but uses up no action, so the queue stays in step with the forms
    // the test expects.
    if (form->DfmData.Name == "Form_Esperar_Proceso") return wxID_NONE;
    // A form nobody announced gets an empty action: it is still checked, pictured and closed.
    std::function<void(TForm&)> action = [](TForm&) {};
    if (!actions_.empty()) {
        action = std::move(actions_.front());
        actions_.pop_front();
    }
    constexpr int kUntilShown = 100;  // ms
    // The form isn't on the screen yet, so the work waits for a timer that fires inside its modal
    // loop.
    Later(
        [form, action] {
            ExpectWellLaidOut(*form);
            Picture(*form, form->DfmData.Name.c_str());
            action(*form);
            if (form->IsModal()) form->Close();
            // Close() may leave the form open, for instance when a handler refuses it. Ending the
            // loop here keeps the test from hanging.
            if (form->IsModal()) form->EndModal(wxID_CANCEL);
        },
        kUntilShown);
    return wxID_NONE;
}

// Walks down the tree of controls. Each visible one is compared with the siblings before it, so a
// pair is looked at once. Pages of a book lie on top of each other, so they are exempt from the
// overlap and border checks and only the current one is entered. A scroll box may hold controls
// beyond its visible area.
void WithForms::ExpectWellLaidOut(TControl& container) {
    SCOPED_TRACE(container.DfmData.Name.c_str());
    const bool paged = dynamic_cast<wxBookCtrlBase*>(&container);
    const wxRect room(container.Window()->GetClientSize());
    std::vector<const TControl*> before;
    for (TControl& control : container.ChildControls()) {
        if (!IsSeen(control)) continue;
        const char* name = control.DfmData.Name;
        const wxRect place = control.Window()->GetRect();
        const wxSize needed = NeededByText(*control.Window());
        EXPECT_TRUE(place.width >= needed.x && place.height >= needed.y) << name << " cuts its text";
        EXPECT_TRUE(paged || dynamic_cast<TScrollBox*>(&container) || room.Contains(place))
            << name << " sticks out";
        for (const TControl* other : before)
            EXPECT_TRUE(paged || !place.Intersects(other->Window()->GetRect()))
                << name << " overlaps " << other->DfmData.Name.c_str();
        // code puts its panes into it
        if (!dynamic_cast<wxSplitterWindow*>(&control)) before.push_back(&control);
        if (!paged || static_cast<wxBookCtrlBase*>(container.Window())->GetCurrentPage() == control.Window())
            ExpectWellLaidOut(control);
    }
}

void WithForms::Picture(wxWindow& window, const std::string& name) {
    const char* const pictures = getenv("PICTURES");
    if (!pictures) return;
    // Gives the window time to paint, since the picture is cut from the screen itself.
    Wait(200);
    const wxRect r(window.ClientToScreen(wxPoint(0, 0)), window.GetClientSize());
    EXPECT_EQ(
        0, system(wxString::Format("import -window root -crop %dx%d+%d+%d +repage %s/%s-%s.png", r.width,
                                   r.height, r.x, r.y, pictures, name, TIdiomaDef::Idioma() ? "es" : "en")));
}

void WithForms::Press(TwxVCLform& form, const char* button) {
    wxWindow* window = form.Busca_Control(button);
    ASSERT_TRUE(window && window->IsShown() && window->IsEnabled()) << button;
    auto* check = dynamic_cast<wxCheckBox*>(window);
    auto* radio = dynamic_cast<wxRadioButton*>(window);
    // Setting a value from code raises no event in wxWidgets. The state is changed first and the
    // event sent by hand, so handlers already read the new state.
    if (check) check->SetValue(!check->GetValue());
    if (radio) radio->SetValue(true);
    wxCommandEvent press(check ? wxEVT_CHECKBOX : radio ? wxEVT_RADIOBUTTON : wxEVT_BUTTON, window->GetId());
    press.SetEventObject(window);
    window->HandleWindowEvent(press);
}

void WithForms::Choose(TComboBox& combo, const char* item) {
    const int index = combo.FindString(wxString::FromUTF8(item));
    ASSERT_GE(index, 0) << item << " is none of " << wxJoin(combo.GetStrings(), ',');
    // The index is set before the event, so that the handler finds the new choice.
    combo.ItemIndex = index;
    combo.DoEvent(eOnChange);
}
