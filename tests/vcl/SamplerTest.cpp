/*
 * Opens one form with many kinds of controls, read from a fixture, and uses it with simulated
 * mouse and keys. The controls' events lead to handlers that note the sender's name in a set or
 * count calls, and the tests wait for those traces, as input arrives through the event loop.
 * Further tests follow the focus through the tab order and compare the places of controls before
 * and after the window grows. Positions are taken from the letter height or from the controls
 * themselves, so they suit different font sizes.
 */
#include <fstream>
#include <set>
#include <sstream>

#include "support/WithWindows.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/TextControls.h"
#include "vcl/forms/FormGrammar.h"
#include "vcl/lists/ListView.h"
#include "vcl/lists/Lists.h"
#include "vcl/lists/StringGrid.h"
#include "vcl/lists/TreeView.h"
#include "vcl/tabs/PageControl.h"

// A form with every kind of control, as a user meets them. It also runs with large letters (GDK_DPI_SCALE).
class TForm_Sampler : public TForm {
public:
    TForm_Sampler() { Create_wx(); }
    void DeclareControls() override {
        DeclareEventVCL(&TForm_Sampler::Heard, "TForm_Sampler::Heard");
        DeclareEventVCL(&TForm_Sampler::Ticks, "TForm_Sampler::Ticks");
        DeclareEventVCL(&TForm_Sampler::Paints, "TForm_Sampler::Paints");
        DeclareEventVCL(&TForm_Sampler::Pressed, "TForm_Sampler::Pressed");
        // Gives the lists something to click on, since an event for a chosen item needs an item.
        for (const char* t : {"one", "two", "three"}) {
            Get<TCheckListBox>("CheckList").Items->Add(t);
            Get<TListBox>("List").Items->Add(t);
            Get<TComboBox>("Combo").Items->Add(t);
            Get<TListView>("View").Items.Add()->Caption = t;
        }
        // A first choice, so that a later step down in the combo is a change it can report.
        Get<TComboBox>("Combo").ItemIndex = 0;
        // The visible node hangs below a root with an empty text.
        auto* root = Get<TTreeView>("Tree").Items->AddChild(nullptr, "");
        Get<TTreeView>("Tree").Items->AddChild(root, "a node");
        Get<TStringGrid>("Grid").RowCount = 5;
        Get<TStringGrid>("Grid").Cells[1][1] = "a cell";
    }
    template <class T>
    T& Get(const char* name) {
        T* control = GetVCL_control<T>(name);
        EXPECT_TRUE(control) << name;
        return *control;
    }
    // Names stay in the set once heard, so a second use of the same control would prove nothing. A
    // sender that is no TControl makes the cast throw.
    void Heard(TvclObject* sender) { heard.insert(dynamic_cast<TControl&>(*sender).DfmData.Name.c_str()); }
    void Ticks(TvclObject*) { ticks++; }
    void Paints(TvclObject*) { paints++; }
    void Pressed(TvclObject* sender, TMouseButton, TShiftState, int, int) { Heard(sender); }

    std::set<std::string> heard;
    int ticks = 0, paints = 0;
};

namespace {

class Sampler : public WithWindows {
protected:
    // The text is kept as well as described, because a test searches it for the names of the
    // classes.
    void SetUp() override {
        WithWindows::SetUp();
        std::stringstream s;
        s << std::ifstream(TEST_FIXTURES "/Unit_Form_Sampler.dfm").rdbuf();
        text = s.str();
        Describe({{"Unit_Form_Sampler.dfm", text}});
    }
    std::string text;
};

TEST_F(Sampler, HoldsEveryKindOfControl) {
    TForm_Sampler form;
    // The space or line end after the name keeps it from matching as the start of a longer class
    // name.
    for (const std::string_view type : dfm::kClasses)
        EXPECT_THAT(text, testing::ContainsRegex(": " + std::string(type) + "[\n ]"));
    EXPECT_THAT(warnings, testing::IsEmpty());
}

TEST_F(Sampler, AnswersMouseAndKeyboard) {
    TForm_Sampler form;
    form.Show();
    wxUIActionSimulator user;
    ASSERT_TRUE(WaitUntil([&] { return form.IsActive(); }));  // before, it has no place on the screen
    Wait(300);
    // A click there, then a key if there is one; the control must have told it.
    const auto use = [&](const char* name, wxPoint at = {}, int key = 0) {
        const wxWindow& window = *form.Get<TControl>(name).Window();
        const wxSize size = window.GetSize();
        // An empty point means the middle of the control, so its corner 0, 0 can't be asked for.
        user.MouseMove(window.GetScreenPosition() + (at == wxPoint() ? wxPoint(size.x / 2, size.y / 2) : at));
        // Lets the control take notice of the mouse before the click, and of the click before a
        // key is sent.
        Wait();
        user.MouseClick();
        Wait();
        if (key) user.Char(key);
        EXPECT_TRUE(WaitUntil([&] { return form.heard.contains(name); })) << name;
    };
    auto& pages = form.Get<TPageControl>("Pages");
    for (const char* name : {"Label", "Button", "BitBtn", "Speed", "Check"}) use(name);
    // Clicking gives these the focus; the letter then changes their text.
    for (const char* name : {"Edit", "Mask", "Labeled", "Rich", "Memo"}) use(name, {}, 'x');
    EXPECT_TRUE(form.Get<TCheckBox>("Check").Checked);
    auto& group = form.Get<TRadioGroup>("Group");
    // The buttons are added while the form is shown. From index 0, the down key and space must
    // bring the choice to 1.
    for (const char* t : {"one", "two"}) group.Items->Add(t);
    group.ItemIndex = 0;
    Wait();
    group.SetFocus();
    user.Char(WXK_DOWN);
    user.Char(WXK_SPACE);
    EXPECT_TRUE(WaitUntil([&] { return group.ItemIndex == 1; }));

    // The controls on a page can be clicked only while that page is in front, so each group begins
    // with its page.
    pages.SetActivePageIndex(1);
    Wait(200);
    const int row = form.GetCharHeight();
    use("CheckList", {row / 2 + 4, row / 2 + 4});
    use("List", {row, row / 2});
    use("View", {row, 3 * row});
    // Starts to the right of the row labels, so that the click meets a cell.
    use("Grid", {form.Get<TStringGrid>("Grid").GetRowLabelSize() + row, 2 * row});
    use("Tree", {2 * row, row / 2});
    // Used by key alone, as a click would open its list.
    form.Get<TComboBox>("Combo").SetFocus();
    user.Char(WXK_DOWN);
    EXPECT_TRUE(WaitUntil([&] { return form.heard.contains("Combo"); }));

    pages.SetActivePageIndex(2);
    Wait(200);
    use("Track", {}, WXK_RIGHT);
    use("Scroll");
    use("Paint");
    EXPECT_GE(form.paints, 2);
    EXPECT_TRUE(WaitUntil([&] { return form.ticks > 0; }));
}

TEST_F(Sampler, TheTabKeyLeadsThroughTheControls) {
    TForm_Sampler form;
    form.Show();
    Wait(300);
    form.Get<TEdit>("Edit").SetFocus();
    wxUIActionSimulator user;
    const auto getsFocus = [&](const char* name) {
        return WaitUntil([&] { return wxWindow::FindFocus() == form.Get<TControl>(name).Window(); });
    };
    for (const char* name : {"Edit", "Mask", "Labeled", "Rich"}) {
        // Checked before each press, because the key goes to whatever has the focus at that
        // moment. The last Tab, from Rich, isn't followed further.
        EXPECT_TRUE(getsFocus(name)) << name;
        user.Char(WXK_TAB);
    }
    form.Get<TEdit>("Edit").SetFocus();
    EXPECT_TRUE(getsFocus("Edit"));
    form.Get<TEdit>("Edit").Enabled = false;  // whoever has the focus can't be left without keys
    EXPECT_TRUE(getsFocus("Mask"));
    {
        // While the second form is active, the first can't take the focus. It has to move on from
        // Mask when the question is gone, at the end of this block.
        TForm_Sampler question;
        question.Show();
        EXPECT_TRUE(WaitUntil([&] { return question.IsActive(); }));
        form.Get<TEdit>("Mask").Enabled = false;  // nor when it is told so behind a question
    }
    EXPECT_TRUE(getsFocus("Labeled"));
}

TEST_F(Sampler, GrowsWithItsWindow) {
    TForm_Sampler form;
    form.Show();
    Wait(300);
    const auto place = [&](const char* name) { return form.Get<TControl>(name).Window()->GetRect(); };
    struct {
        const char* name;
        // What is added to the old place: y moves the control down, width and height enlarge it.
        // Status, for example, goes down by 50 and widens by 100, while Edit stays as it was. The
        // x isn't used.
        wxRect grows;
        wxRect before = {};
    } controls[] = {{"Pages", {0, 0, 100, 50}},
                    {"Memo", {0, 0, 100, 0}},
                    {"View", {0, 0, 0, 50}},
                    {"Grid", {0, 0, 100, 50}},
                    {"Status", {0, 50, 100, 0}},
                    {"Tools", {0, 0, 100, 0}},
                    {"Edit", {}}};
    // Measured only after the form has been shown and laid out.
    for (auto& c : controls) c.before = place(c.name);
    // Nothing that is described beside another lies over it, whatever the font.
    EXPECT_FALSE(place("Memo").Intersects(place("Edit")));
    EXPECT_FALSE(place("Grid").Intersects(place("View")));
    form.SetClientSize(form.GetClientSize() + wxSize(100, 50));
    const wxWindow& sheet = *form.Get<TPageControl>("Pages").GetActivePage();
    // The old width is read when the lambda is made, after SetClientSize, so this counts on the
    // sheet following later, through the event loop. If it followed at once, the wait would look
    // for another 100.
    EXPECT_TRUE(WaitUntil([&, before = sheet.GetSize().x] { return sheet.GetSize().x == before + 100; }));
    for (const auto& c : controls) {
        const wxRect& b = c.before;
        EXPECT_EQ(place(c.name),
                  wxRect(b.x, b.y + c.grows.y, b.width + c.grows.width, b.height + c.grows.height))
            << c.name;
    }
}

}  // namespace
