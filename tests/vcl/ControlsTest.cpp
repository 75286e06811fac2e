/*
 * Checks edits, choices, pages, panels, bars and date pickers as a form creates them from a text
 * description. A test puts the description together with Object, hands it to Describe and only
 * then makes the form, which builds its controls from it. Get fetches a control by name, and the
 * form's handlers note the events, which Heard returns and clears. Where real input matters, the
 * form is shown and the mouse or keyboard is simulated, with waits for the event loop.
 */
#include "drawing/IDCPaintBox.h"
#include "support/WithWindows.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/DateRichColour.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/THotKey.h"
#include "vcl/controls/TRichEdit.h"
#include "vcl/controls/TextControls.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/tabs/PageControl.h"

// The simpler controls, each made from a description.
class TForm_Controls : public TForm {
public:
    TForm_Controls() { Create_wx(); }
    void DeclareControls() override {
        // The description names its handlers without the class, as in OnChange = Changes; they are
        // declared here for the form to find them.
        DeclareEventVCL(&TForm_Controls::Changes, "TForm_Controls::Changes");
        DeclareEventVCL(&TForm_Controls::Clicks, "TForm_Controls::Clicks");
    }
    template <class T>
    T& Get(const char* name) {
        T* control = GetVCL_control<T>(name);
        EXPECT_TRUE(control) << name;
        return *control;
    }
    void Changes(TvclObject* sender) { Note('~', sender); }
    void Clicks(TvclObject* sender) { Note('!', sender); }
    void Asked(TvclObject*, bool& accept) { accept = false; }
    // Empties the record as it returns it, so each check sees only the events since the one
    // before.
    std::string Heard() { return std::exchange(heard_, {}); }

private:
    // Events are kept as control name and mark, in order of arrival: a change in Name and then a
    // click on Two read "Name~Two!".
    void Note(char what, TvclObject* sender) {
        heard_ += dynamic_cast<TControl&>(*sender).DfmData.Name.c_str();
        heard_ += what;
    }
    std::string heard_;
};

namespace {

class FormControls : public WithWindows {
protected:
    // Adds a line break where the lines lack one; nested objects end in one already and can be
    // passed as lines. A TEdit called A with "Top = 3" gives "object A: TEdit", "Top = 3" and
    // "end", each on its own line.
    static std::string Object(const std::string& name, const std::string& type,
                              const std::string& lines = "") {
        return "object " + name + ": " + type + "\n" + lines +
               (lines.empty() || lines.ends_with('\n') ? "" : "\n") + "end\n";
    }
    static void Describe(const std::string& objects) {
        WithWindows::Describe(
            {{"Unit_Form_Controls.dfm",
              "object F: TForm_Controls\nClientWidth = 600\nClientHeight = 400\n" + objects + "end\n"}});
    }
};

TEST_F(FormControls, EditsShowAndTakeTexts) {
    Describe(Object("Name", "TEdit", "Text = 'abcdef'\nOnChange = Changes") +
             Object("Secret", "TEdit", "PasswordChar = '*'\nTop = 40") +
             Object("Mask", "TMaskEdit", "Top = 80") + Object("Notes", "TMemo", "Left = 200") +
             Object("Rich", "TRichEdit", "Text = 'rich text'\nLeft = 200") +
             Object("Town", "TLabeledEdit", "Caption = 'Town'\nText = 'Vic'\nTop = 200"));
    TForm_Controls form;
    auto& name = form.Get<TEdit>("Name");
    name.SelLength = 2;
    EXPECT_EQ(name.GetStringSelection(), "ab");
    // Moving the start keeps the length of 2, so the selection goes from "ab" to "de".
    name.SelStart = 3;
    EXPECT_EQ(name.GetStringSelection(), "de");
    EXPECT_EQ(name.SelStart, 3);
    EXPECT_EQ(name.SelLength, 2);
    EXPECT_EQ(form.Heard(), "");
    name.Text = 12;
    EXPECT_EQ(form.Heard(), "Name~");

    EXPECT_TRUE(form.Get<TEdit>("Secret").HasFlag(wxTE_PASSWORD));
    EXPECT_FALSE(form.Get<TMaskEdit>("Mask").HasFlag(wxTE_PASSWORD));
    name.PasswordChar = "*";
    EXPECT_TRUE(name.HasFlag(wxTE_PASSWORD));
    name.PasswordChar = "";
    EXPECT_FALSE(name.HasFlag(wxTE_PASSWORD));

    auto& notes = form.Get<TMemo>("Notes");
    notes.Text = "one\ntwo";
    EXPECT_EQ(notes.GetNumberOfLines(), 2);
    auto& rich = form.Get<TRichEdit>("Rich");
    rich.SetInsertionPoint(5);
    EXPECT_EQ(rich.getCaretPos(), TPointIG(5, 0));

    auto& town = form.Get<TLabeledEdit>("Town");
    EXPECT_TRUE(town.Text == "Vic");
    EXPECT_TRUE(town.EditLabel()->Caption == "Town");
    // The label is a control of its own, 20 pixels above the edit, and has to follow when the edit
    // is hidden.
    EXPECT_EQ(town.EditLabel()->GetPosition(), town.GetPosition() - wxPoint(0, 20));
    town.Visible = false;
    EXPECT_FALSE(town.EditLabel()->IsShown());
}

TEST_F(FormControls, ChoicesAreTickedByClicks) {
    Describe(Object("Check", "TCheckBox", "Caption = 'check'\nOnClick = Clicks\nWidth = 120\nHeight = 20") +
             Object("One", "TRadioButton", "OnClick = Clicks\nTop = 30\nWidth = 120\nHeight = 20") +
             Object("Two", "TRadioButton", "OnClick = Clicks\nTop = 60\nWidth = 120\nHeight = 20") +
             Object("Group", "TRadioGroup", "OnClick = Clicks\nTop = 100\nWidth = 200") +
             Object("List", "TCheckListBox", "OnClick = Clicks\nLeft = 300"));
    TForm_Controls form;
    auto& group = form.Get<TRadioGroup>("Group");
    auto& list = form.Get<TCheckListBox>("List");
    group.Items->BeginUpdate();
    for (const char* t : {"metres", "feet", "yards", "miles"}) group.Items->Add(t);
    group.Items->EndUpdate();
    EXPECT_EQ(group.Items->GetCount(), 4);
    EXPECT_EQ(group.ItemIndex, -1);
    EXPECT_EQ(group.Items->GetString(1), "feet");
    int data = 0;
    EXPECT_EQ(list.Items->Add("a", &data), 0);
    EXPECT_EQ(list.Items->Add("b"), 1);
    // Goes in front, so "a" moves to 1 with its data and "b" to 2.
    EXPECT_EQ(list.Items->InsertObject(0, "c"), 0);
    EXPECT_EQ(list.Items->GetClientData(1), &data);
    list.Checked[2] = true;
    EXPECT_TRUE(list.Checked[2]);
    EXPECT_FALSE(list.Checked[1]);

    // The presses and keys below are simulated input, which needs a window on the screen.
    form.Show();
    Wait(200);
    auto& check = form.Get<TCheckBox>("Check");
    auto &one = form.Get<TRadioButton>("One"), &two = form.Get<TRadioButton>("Two");
    PressAt(check);
    EXPECT_TRUE(check.Checked);
    // Ticking or choosing from code is silent: neither this nor ItemIndex = 0 appears in what the
    // form has heard at the end.
    one.Checked = true;
    PressAt(two);
    EXPECT_FALSE(one.Checked);
    EXPECT_TRUE(two.Checked);
    group.ItemIndex = 0;
    wxUIActionSimulator keys;
    group.SetFocus();
    Wait();
    keys.Char(WXK_DOWN);
    keys.Char(WXK_SPACE);
    EXPECT_TRUE(WaitUntil([&] { return group.ItemIndex == 1; }));
    EXPECT_EQ(form.Heard(), "Check!Two!Group!");
}

TEST_F(FormControls, PagesAreReachedByTabs) {
    Describe(Object("Pages", "TPageControl",
                    "Width = 400\nHeight = 200\nOnChange = Changes\n" +
                        Object("First", "TTabSheet", Object("Inside", "TEdit", "Align = alClient")) +
                        Object("Second", "TTabSheet")));
    TForm_Controls form;
    form.Show();
    Wait(100);
    auto& pages = form.Get<TPageControl>("Pages");
    auto &first = form.Get<TTabSheet>("First"), &second = form.Get<TTabSheet>("Second");
    // A sheet without a caption shows its name on the tab.
    EXPECT_EQ(pages.GetPageText(1), "Second");
    EXPECT_EQ(pages.GetActivePage(), &first);
    EXPECT_EQ(form.Get<TEdit>("Inside").GetSize(), first.GetClientSize());
    EXPECT_EQ(form.Heard(), "");
    pages.SetActivePageIndex(0);
    EXPECT_EQ(form.Heard(), "");
    pages.SetActivePageIndex(1);
    EXPECT_EQ(form.Heard(), "Pages~");

    // This sheet is made in code and given neither name nor caption, so its tab shows a stand-by
    // text until the caption is set.
    auto* third = new TTabSheet;
    third->Set_PageControl(&pages);
    EXPECT_EQ(pages.GetPageText(2), "!!!!");
    third->Caption = "Third";
    EXPECT_EQ(pages.GetPageText(2), "Third");
    EXPECT_EQ(pages.Pages[2], third);
    pages.SetActivePageIndex(2);
    // Removing the active last page activates the one before it. The sheet itself still exists,
    // but has no index any more.
    pages.RemovePage(third);
    EXPECT_EQ(pages.GetActivePageIndex(), 1);
    EXPECT_EQ(pages.GetPageIndex(third), -1);
    form.Heard();
    // From here on Asked refuses a change of page, whether it comes from code or from a click on a
    // tab, and no OnChange is heard.
    pages.OnChanging.AddEvent_RunTime(&TForm_Controls::Asked);
    pages.SetActivePageIndex(0);
    EXPECT_EQ(pages.GetActivePage(), &second);
    wxUIActionSimulator mouse;
    mouse.MouseMove(pages.GetScreenPosition() + wxPoint(30, 15));
    Wait();
    mouse.MouseClick();
    Wait(100);
    EXPECT_EQ(pages.GetActivePage(), &second);
    EXPECT_EQ(form.Heard(), "");
    // Deleting a sheet takes its page out of the control; second must not be used afterwards.
    delete &second;
    EXPECT_EQ(pages.GetPageCount(), 1u);
}

TEST_F(FormControls, PanelsFrameWhatIsInThem) {
    Describe(Object("Raised", "TPanel",
                    "Width = 200\nPadding.Left = 3\nOnResize = Changes\n" +
                        Object("A", "TEdit", "Align = alClient")) +
             Object("Flat", "TPanel",
                    "BevelOuter = bvNone\nTop = 110\n" + Object("B", "TEdit", "Align = alClient")) +
             Object("Group", "TGroupBox",
                    "Caption = 'Group'\nLeft = 210\n" + Object("C", "TEdit", "Align = alClient")));
    TForm_Controls form;
    form.Show();
    Wait(100);
    auto &raised = form.Get<TPanel>("Raised"), &flat = form.Get<TPanel>("Flat");
    auto& group = form.Get<TGroupBox>("Group");
    const wxSize size = raised.GetSize();
    // The bevel takes 1 pixel on each side and the padding 3 more on the left: x is 1 + 3, and the
    // width loses 1 + 1 + 3.
    EXPECT_EQ(form.Get<TEdit>("A").GetRect(), wxRect(4, 1, size.x - 5, size.y - 2));
    EXPECT_EQ(form.Get<TEdit>("B").GetSize(), flat.GetSize());
    EXPECT_EQ(form.Get<TEdit>("C").GetRect(), wxRect(5, 5, group.Width - 10, group.Height - 15));
    form.Heard();
    // Giving the same width resizes nothing, so there is no event; a real resize is heard once,
    // and the aligned edit follows at once.
    raised.Width = raised.Width;
    EXPECT_EQ(form.Heard(), "");
    raised.Height += 10;
    EXPECT_EQ(form.Heard(), "Raised~");
    EXPECT_EQ(form.Get<TEdit>("A").Height, raised.Height - 2);
    group.Caption = "Other";
    EXPECT_TRUE(group.Caption == "Other");
}

TEST_F(FormControls, BarsKeepTheirValues) {
    Describe(Object("Track", "TTrackBar", "Width = 100\nHeight = 100\nMax = 7\nOnChange = Changes") +
             Object("Tall", "TTrackBar", "Width = 20") +
             Object("Scroll", "TScrollBar", "Width = 200\nHeight = 16\nMax = 50\nOnChange = Changes") +
             Object("Progress", "TProgressBar", "Max = 5") +
             Object("Tools", "TToolBar", "Enabled = False\n" + Object("Tool", "TToolButton")) +
             Object("Cool", "TCoolBar") + Object("Paint", "TPaintBox") +
             Object("Images", "TImageList", "Width = 0") + Object("Key", "THotKey"));
    TForm_Controls form;
    auto& track = form.Get<TTrackBar>("Track");
    // The direction comes from the shape: 100 by 100 lies flat, while 20 wide stands upright.
    EXPECT_FALSE(track.HasFlag(wxSL_VERTICAL));
    EXPECT_TRUE(form.Get<TTrackBar>("Tall").HasFlag(wxSL_VERTICAL));
    EXPECT_EQ(track.GetMax(), 7);
    // Max goes first, as Min = 10 would otherwise lie above the described Max of 7.
    track.Max = 20, track.Min = 10;
    track.Position = 15;
    EXPECT_EQ(track.GetMin(), 10);
    EXPECT_EQ(track.Position, 15);
    form.Show();
    track.SetFocus();
    Wait(100);
    wxUIActionSimulator().Char(WXK_RIGHT);
    EXPECT_TRUE(WaitUntil([&] { return track.Position == 16; }));
    EXPECT_EQ(form.Heard().substr(0, 6), "Track~");

    auto& scroll = form.Get<TScrollBar>("Scroll");
    scroll.PageSize = 10;
    for (const int position : {20, 20}) scroll.iSetPosition(position);
    EXPECT_EQ(form.Heard(), "Scroll~");
    // The position travels as a number in the pointer argument and is set later from the event
    // loop, without an OnChange.
    scroll.PostExecuteF(&TScrollBar::pe_iSetPosition, reinterpret_cast<void*>(30));
    EXPECT_TRUE(WaitUntil([&] { return scroll.Position == 30; }));
    EXPECT_EQ(form.Heard(), "");
    EXPECT_EQ(scroll.GetRange(), 50);

    // After painting something that doesn't fit, and something that does.
    IDCPaintBox dc(&form.Get<TPaintBox>("Paint"));
    int position = 20;
    // With a height of 50, a content of 200 needs the bar and keeps position 20; one of 40 fits,
    // so position is set to 0 and the bar is hidden.
    dc.height = 50;
    dc.ActuScrollPostPaint(&scroll, 200, position);
    EXPECT_EQ(scroll.GetRange(), 200);
    EXPECT_EQ(scroll.Position, 20);
    dc.ActuScrollPostPaint(&scroll, 40, position);
    EXPECT_EQ(position, 0);
    EXPECT_FALSE(scroll.Visible);

    auto& progress = form.Get<TProgressBar>("Progress");
    // The described 5 comes out as 33, and a position above Max is cut to it.
    EXPECT_EQ(progress.Max, 33);
    progress.Position = 10000;
    EXPECT_EQ(progress.Position, 33);
    progress.Max = 10000;
    progress.Position = 5000;
    EXPECT_EQ(progress.Position, 5000);
    EXPECT_TRUE(form.Get<TToolBar>("Tools").IsThisEnabled());
    auto& images = form.Get<TImageList>("Images");
    EXPECT_EQ(images.Width, 16);
    EXPECT_EQ(images.Height, 100);
}

TEST_F(FormControls, DatesAndTimesArePicked) {
    Describe(Object("Date", "TDateTimePicker", "OnChange = Changes\nHeight = 30") +
             Object("Time", "TDateTimePicker", "Kind = dtkTime\nOnChange = Changes\nTop = 40\nHeight = 30"));
    // One zone is at UTC, one ahead and one behind it: a date that slipped on its way through
    // local time would show in one of them.
    for (const char* zone : {"UTC", "Pacific/Auckland", "America/Lima"}) {
        setenv("TZ", zone, 1);
        tzset();
        TForm_Controls form;
        auto &date = form.Get<TDateTimePicker>("Date"), &time = form.Get<TDateTimePicker>("Time");
        date.DateTime = TTemps(2014, 5, 1, 12, 34, 56);
        // The date picker keeps the day and puts the time at 3:00.
        EXPECT_EQ(TTemps(date.DateTime), TTemps(2014, 5, 1, 3, 0, 0)) << zone;
        time.DateTime = TTemps(2014, 5, 1, 8, 5, 9);
        auto& text = dynamic_cast<TEdit&>(time.ChildControls()[0]);
        EXPECT_TRUE(text.Text == "08:05:09");
        EXPECT_EQ(form.Heard(), "Time~");
        // Only the time is taken from the text; the date stays 1 May. Seconds may be left out, as
        // below.
        text.Text = "9:30:00";
        EXPECT_EQ(TTemps(time.DateTime), TTemps(2014, 5, 1, 9, 30, 0));
        text.Text = "7:45";
        EXPECT_EQ(TTemps(time.DateTime), TTemps(2014, 5, 1, 7, 45, 0));
        EXPECT_EQ(time.Refused(), "");
        text.Text = "soon";
        // Unreadable text falls back to the time last assigned, 8:05:09, not to the last readable
        // one, 7:45, and Refused tells what was turned down.
        EXPECT_EQ(TTemps(time.DateTime), TTemps(2014, 5, 1, 8, 5, 9));
        EXPECT_EQ(time.Refused(), "soon");
        time.SetKind(dtkDate);
        EXPECT_FALSE(text.Visible);

        form.Show();  // a calendar that is opened and closed changes no date: 1 May isn't 5 January
        auto& picker = dynamic_cast<wxDatePickerCtrl&>(date.ChildControls()[1]);
        dynamic_cast<wxComboCtrl&>(*picker.GetChildren().front()).Popup();
        ASSERT_TRUE(date.IsListOpen());
        date.CloseList();
        EXPECT_EQ(TTemps(date.DateTime), TTemps(2014, 5, 1, 3, 0, 0));
    }
    // The zone belongs to the whole process, so it is removed for later tests; tzset makes the C
    // library notice.
    unsetenv("TZ");
    tzset();
}

}  // namespace
