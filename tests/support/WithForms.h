#pragma once
#include <wx/modalhook.h>
#include <wx/textctrl.h>

#include <deque>

#include "support/WithWindows.h"

// Tests of the program's own forms, with its data, fresh settings and English texts.
//
// A test says what the user does in the next modal form, and then calls what opens it. Each form is really
// shown, its layout checked, and closed when the action leaves it open:
//
//     InForm<TForm_InputDialog>([](auto& form) { form.EditRespuesta->Text = "Ana", Press(form, "BotOk"); });
//     EXPECT_TRUE(Execute_Dialog_Input("Name?", "", name));
//
// With PICTURES set to a folder, each leaves its picture there.
class WithForms : public WithWindows, private wxModalDialogHook {
public:
    template <class Form, class Action>
    void InForm(Action action) {
        actions_.push_back([action](TForm& form) {
            auto* expected = dynamic_cast<Form*>(&form);
            ASSERT_TRUE(expected) << form.DfmData.Name.c_str();
            action(*expected);
        });
    }

    // No control overlaps another, leaves its parent or cuts its text.
    static void ExpectWellLaidOut(TControl& container);
    static void Picture(wxWindow& window, const std::string& name);

    // As the user would: the handlers run.
    static void Press(TwxVCLform& form, const char* button);  // also check boxes and radio buttons
    static void Choose(class TComboBox& combo, const char* item);
    static std::string TextOf(const wxTextEntry* edit) { return edit->GetValue().utf8_string(); }

    std::vector<std::string> messages;  // that message boxes have shown
    int messageAnswer = wxID_YES;
    std::string folder;  // the test's own, with its final "/"

protected:
    void SetUp() override;
    void TearDown() override;

private:
    int Enter(wxDialog* dialog) override;

    std::deque<std::function<void(TForm&)>> actions_;
};
