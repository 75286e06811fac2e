/*
 * Builds forms and frames from descriptions given as text and runs them in real windows. Each form
 * class calls Create_wx in its constructor, and DeclareControls then looks up the controls by name
 * and ties the described handlers to methods. The tests register the description with Describe
 * before they construct the form, and queue with Later whatever must happen while ShowModal
 * blocks. Problems found during the linking are gathered in warnings, which several tests compare
 * word for word.
 */
#include <gtk/gtk.h>
#include <wx/msgdlg.h>
#include <wx/textctrl.h>

#include "support/WithWindows.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"
#include "vcl/toolkit/TopWindows.h"

class TForm_Greeting : public TForm {
public:
    // Called from the constructor of the final class and not of TForm, since a virtual call made
    // in a base constructor would not reach this DeclareControls.
    TForm_Greeting() { Create_wx(); }
    void DeclareControls() override {
        Texto = GetVCL_control<TLabel>("Texto");
        BotOk = GetVCL_control<TButton>("BotOk");
        DeclareEventVCL(&TForm_Greeting::BotOkClick, "TForm_Greeting::BotOkClick");
    }
    void BotOkClick(TvclObject* sender) {
        EXPECT_EQ(sender, BotOk);
        clicks++;
    }
    TLabel* Texto = nullptr;
    TButton* BotOk = nullptr;
    int clicks = 0;
};

class TForm_Closing : public TForm {
public:
    TForm_Closing() { Create_wx(); }
    void DeclareControls() override {
        DeclareEventVCL(&TForm_Closing::Asked, "TForm_Closing::Asked");
        DeclareEventVCL(&TForm_Closing::Closes, "TForm_Closing::Closes");
        DeclareEventVCL(&TForm_Closing::Notes, "TForm_Closing::Notes");
        // No event in the description uses this name, so it must bring a warning.
        DeclareEventVCL(&TForm_Closing::Notes, "TForm_Closing::Nowhere");
    }
    void Asked(TvclObject*, bool& accept) { heard += "?", accept = accepts; }
    void Closes(TvclObject*, TCloseAction&) { heard += "x"; }
    void Notes(TvclObject*) { heard += "."; }
    bool accepts = false;
    std::string heard;
};

class TFrame_Coord : public TFrame {
public:
    explicit TFrame_Coord(TControl* parent) : TFrame(parent) { Create_wx(parent); }
    void DeclareControls() override {
        Ok = GetVCL_control<TButton>("Ok");
        No = GetVCL_control<TButton>("No");
        DeclareEventVCL(&TFrame_Coord::Own, "TFrame_Coord::Own");
    }
    void Own(TvclObject*) { own++; }
    TButton *Ok = nullptr, *No = nullptr;
    int own = 0;
};

class TForm_WithFrame : public TForm {
public:
    TForm_WithFrame() { Create_wx(); }
    void DeclareControls() override {
        DeclareEventVCL(&TForm_WithFrame::Mine, "TForm_WithFrame::Mine");
        TControl* parent = nullptr;
        int index = -1;
        // Fills in the parent that the description gives the frame and the index of its data, both
        // needed for the two steps below.
        BuscaDatosFrame("Coord", parent, index);
        EXPECT_EQ(parent, this);
        Coord = new TFrame_Coord(parent);
        // Comes after the frame has been built from its own description, so that the form's place
        // and handlers are laid over it.
        Coord->InitWithData(*this, index);
    }
    void Mine(TvclObject*) { mine++; }
    TFrame_Coord* Coord = nullptr;
    int mine = 0;
};

namespace {

constexpr auto kGreeting = R"(object Form_Greeting: TForm_Greeting
  Caption = 'Greeting'
  ClientWidth = 300
  ClientHeight = 120
  object Texto: TLabel
    Left = 10
    Top = 10
    Caption = 'Good morning'
  end
  object BotOk: TButton
    Left = 200
    Top = 80
    Width = 80
    Height = 25
    Caption = 'OK'
    ModalResult = 1
    OnClick = BotOkClick
  end
end
)";

TEST_F(WithWindows, AFormRunsUntilItsButtonIsPressed) {
    Describe({{"Unit_Form_Greeting.dfm", kGreeting}});
    TForm_Greeting form;
    ASSERT_TRUE(form.Texto && form.BotOk);
    EXPECT_TRUE(form.Texto->Caption == "Good morning");
    EXPECT_TRUE(form.Caption == "Greeting");
    // Queued first, because ShowModal does not return until the button's ModalResult of 1 ends it.
    Later([&] { PressAt(*form.BotOk); });
    EXPECT_EQ(form.ShowModal(), 1);
    EXPECT_EQ(form.clicks, 1);
    EXPECT_THAT(warnings, testing::IsEmpty());
}

TEST_F(WithWindows, EnterPressesTheOkButton) {
    Describe({{"Unit_Form_Greeting.dfm", kGreeting}});
    TForm_Greeting form;
    // Holds the focus, so Enter goes to a text field and must still reach the button.
    auto* text = new wxTextCtrl(&form, wxID_ANY);
    Later([&] {
        text->SetFocus();
        Wait();
        wxUIActionSimulator().Char(WXK_RETURN);
    });
    EXPECT_EQ(form.ShowModal(), 1);
}

TEST_F(WithWindows, WhoIsTypingAnswersNoQuestion) {
    KeepTypingFromAnswering();
    constexpr int kPause = 600;  // ms
    wxMessageDialog question(nullptr, "Change it?", "Question", wxYES_NO | wxNO_DEFAULT);
    bool paused = false;
    Later([&] {
        // These come in one burst, and although space and Enter would normally press a button, the
        // question must stay open.
        for (const int key : {int('a'), int(WXK_SPACE), int(WXK_RETURN)}) wxUIActionSimulator().Char(key);
        // After 600 ms without a key, Enter counts again and presses the default button, No. The
        // flag proves that the question was still open by then.
        Later([&] { paused = true, wxUIActionSimulator().Char(WXK_RETURN); }, kPause);
    });
    EXPECT_EQ(question.ShowModal(), wxID_NO);
    EXPECT_TRUE(paused);
}

TEST_F(WithWindows, AFormBelongsToTheOneThatOpensIt) {
    Describe({{"Unit_Form_Greeting.dfm", kGreeting}});
    TForm_Greeting first, second;
    GtkWindow* owner = nullptr;
    Later([&] {
        // Runs inside the second form's loop, so the owner is read while that form is open.
        // Closing it lets the outer call go on and close the first.
        Later([&] {
            owner = gtk_window_get_transient_for(GTK_WINDOW(second.GetHandle()));
            second.Close();
        });
        second.ShowModal();
        first.Close();
    });
    first.ShowModal();
    EXPECT_EQ(owner, GTK_WINDOW(first.GetHandle()));
}

TEST_F(WithWindows, AFormMayEndBeforeTheOneThatStandsAboveIt) {
    Describe({{"Unit_Form_Greeting.dfm", kGreeting}});
    TForm_Greeting first, second;
    Later([&] {
        Later([&] {
            // The first form hides at once, but its ShowModal lies below the second one's on the
            // stack and can return 5 only after the second has ended with 6.
            first.Finish(5);
            EXPECT_FALSE(first.IsShown());
            Later([&] { second.Finish(6); });
        });
        EXPECT_EQ(second.ShowModal(), 6);
    });
    EXPECT_EQ(first.ShowModal(), 5);
}

TEST_F(WithWindows, TheTopFormHidesWithoutEnding) {
    Describe({{"Unit_Form_Greeting.dfm", kGreeting}});
    TForm_Greeting form;
    TTopForms::Push(&form);
    Later([&] {
        TTopForms::Hide();
        Wait();
        // Hidden, but its modal loop still runs; had hiding ended it, the button press below would
        // come to nothing.
        EXPECT_TRUE(form.IsModal() && !form.IsShown());
        TTopForms::UnHide();
        Wait(200);
        PressAt(*form.BotOk);
    });
    EXPECT_EQ(form.ShowModal(), 1);
}

// Sends the button's event directly, without the mouse, so it also works on a form that is not
// shown.
void Click(TButton& b) {
    wxCommandEvent e(wxEVT_BUTTON, b.GetId());
    e.SetEventObject(&b);
    b.HandleWindowEvent(e);
}

TEST_F(WithWindows, AFormMayRefuseToClose) {
    // Holds things that the reader must get over: a list with its own "end" lines, an unknown
    // class, and handlers that cannot be linked.
    Describe(
        {{"Unit_Form_Closing.dfm",
          "object F: TForm_Closing\nClientWidth = 200\nOnCloseQuery = Asked\nOnClose = Closes\nOnCreate = "
          "Notes\n"
          "OnPaint = Notes\nOnActivate = Later\nItems = <\nitem\nText = 'a'\nend\nitem\nText = 'b'\nend>\n"
          "object X: TUnknown\nend\nobject Y: TButton\nend\nend\n"}});
    TForm_Closing form;
    EXPECT_EQ(form.heard, ".");
    EXPECT_EQ(form.DfmData.ClientWidth, 200);
    // One warning for each kind of failure: a method declared but not described, an event that is
    // described but not created for a form (OnPaint), and a handler name without a method (Later).
    EXPECT_THAT(warnings, testing::ElementsAre("31001 Event Not Found in DFM-WX-VCL TForm_Closing::Nowhere",
                                               "31001 Event not created in WX Notes en: F",
                                               "31001 Event not linked Later en: F en: F"));
    warnings.clear();
    EXPECT_EQ(form.GetVCL_control<TLabel>("X"), nullptr);
    EXPECT_THAT(warnings, testing::ElementsAre("31001 Control con p-void = NULL    X"));
    form.TwxVCLform::Create_wx(nullptr, true, nullptr);  // stands already
    form.heard.clear();

    Later([&] {
        form.Close();
        EXPECT_TRUE(form.IsShown());
        form.accepts = true;
        wxUIActionSimulator().Char(WXK_ESCAPE);
    });
    form.ModalResult = 7;
    EXPECT_EQ(form.ShowModal(), 7);
    // Close asks and is refused, which gives the first "?". Escape asks again, is accepted and
    // leads to OnClose, which gives "?x". The ModalResult of 7 set beforehand is returned
    // unchanged.
    EXPECT_EQ(form.heard, "??x");
}

TEST_F(WithWindows, AFormTakesAFrameIntoItsPlace) {
    Describe(
        {{"Unit_Frame_Coord.dfm",
          "object Frame_Coord: TFrame_Coord\nClientWidth = 100\nClientHeight = 40\n"
          "object Ok: TButton\nWidth = 30\nHeight = 20\nOnClick = Own\nModalResult = 4\nend\n"
          "object No: TButton\nWidth = 30\nHeight = 20\nLeft = 50\nOnClick = Own\nend\nend\n"},
         {"Unit_Form_WithFrame.dfm",
          "object F: TForm_WithFrame\nClientWidth = 300\nClientHeight = 200\ninline Coord: TFrame_Coord\n"
          "Left = 150\nTop = 100\nWidth = 100\nHeight = 40\nAnchors = [akRight, akBottom]\n"
          "inherited Ok: TButton\nOnClick = Mine\nend\nend\nobject Last: TLabel\nend\nend\n"}});
    TForm_WithFrame form;
    ASSERT_TRUE(form.Coord && form.Coord->Ok && form.Coord->No);
    // Compared as shares of the form's width, 150 of 300 and below 100 of 300, and not as pixels;
    // the 1 allows for rounding.
    EXPECT_NEAR(form.Coord->Left, form.ClientWidth / 2, 1);
    EXPECT_NEAR(form.Coord->Width, form.ClientWidth / 3, 1);
    const int left = form.Coord->Left;
    form.ClientWidth += 50;
    // The frame is anchored to the right edge, so it moves by as much as the form grows.
    EXPECT_EQ(form.Coord->Left, left + 50);

    EXPECT_EQ(form.Coord->GetTopForm(), &form);
    EXPECT_EQ(form.Coord->Ok->GetForm(), &form);
    Click(*form.Coord->Ok);
    Click(*form.Coord->No);
    // The form's description gives Ok the handler Mine in place of Own, while No keeps Own, so
    // each count is 1. The ModalResult of Ok, set in the frame's own description, reaches the
    // form.
    EXPECT_EQ(form.mine, 1);
    EXPECT_EQ(form.Coord->own, 1);
    EXPECT_EQ(form.ModalResult, 4);
    EXPECT_THAT(warnings, testing::IsEmpty());

    form.Show();
    Wait(300);
    const wxPoint inside = form.Coord->No->GetScreenPosition() + wxPoint(5, 5);
    // The search returns the innermost visible control at a screen point. Once the button is
    // hidden, and also after it is deleted, the same point belongs to the frame.
    EXPECT_EQ(form.Coord->Busca_Control_xy(inside), form.Coord->No);
    form.Coord->No->Visible = false;
    EXPECT_EQ(form.Coord->Busca_Control_xy(inside), form.Coord);
    delete form.Coord->No;
    EXPECT_EQ(form.Coord->Busca_Control_xy(inside), form.Coord);
}

TEST_F(WithWindows, AMissingDescriptionLeavesTheFormEmpty) {
    Describe({});
    TForm_Greeting form;
    // The form is still constructed without a description, but its control pointers stay null, so
    // code that uses them has to check.
    EXPECT_EQ(form.Texto, nullptr);
    EXPECT_THAT(warnings,
                testing::ElementsAre("31001 Event Not Found in DFM-WX-VCL TForm_Greeting::BotOkClick"));
}

TEST_F(WithWindows, TheMainWindowStandsForAForm) {
    TApplication application;
    application.SetMainFormWX(wxTheApp->GetTopWindow());
    const TFormM* main = application.MainForm();
    // A null window does not replace the main form that was set before.
    application.SetMainFormWX(nullptr);
    EXPECT_EQ(application.MainForm(), main);
    EXPECT_EQ(main->Window(), wxTheApp->GetTopWindow());

    Describe({{"Unit_Form_Greeting.dfm", kGreeting}});
    TForm_Greeting form;
    TTopForms::Push(&form);
    EXPECT_EQ(TTopForms::GetTopHWND(), form.GetHandle());
    form.Show();
    // Works on a form that is shown without ShowModal, too.
    TTopForms::Hide();
    EXPECT_FALSE(form.IsShown());
    // Takes the top form off even though null is passed, which leaves no top window.
    TTopForms::Pop(nullptr);
    EXPECT_EQ(TTopForms::GetTopHWND(), nullptr);
}

TEST(ChildControls, IdentifiersAvoidThoseOfTheToolkit) {
    const int first = TControl::GetID();
    EXPECT_EQ(TControl::GetID(), first + 1);
    // More calls than there are identifiers below 32767, so the counter has to start again. It
    // must then stay positive and step over the toolkit's own range from wxID_LOWEST to
    // wxID_HIGHEST.
    for (int i = 0; i < 40000; i++) {
        const int id = TControl::GetID();
        ASSERT_TRUE(id > 0 && id < 32767 && (id < wxID_LOWEST || id > wxID_HIGHEST)) << id;
    }
}

}  // namespace
