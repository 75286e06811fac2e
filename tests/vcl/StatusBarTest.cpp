/*
 * Checks a status bar whose panels come into being when they are used, and one panel that is
 * painted by a handler instead of showing text. Such a panel has a paint box of its own, laid over
 * its field; a new text must lead to a new paint, and a new window size must move the box along.
 */
#include "vcl/controls/StatusBar.h"

#include "support/WithWindows.h"
#include "vcl/painting/TPaintBox.h"

class TForm_Status : public TForm {
public:
    TForm_Status() { Create_wx(); }
    void DeclareControls() override {
        Barra = GetVCL_control<TStatusBar>("Barra");
        Barra->OnDrawPanel.AddEvent_RunTime(&TForm_Status::Draw);
    }
    void Draw(TStatusBar* bar, TStatusPanel* panel, const TRectIG& r) {
        drawn = panel->Text;
        // Draws on the bar's canvas, with r as the place of the panel.
        IDCdir dc;
        dc.SetCanvas(bar->Canvas);
        dc.SetPen(TColoresIG::LtRed);
        dc.SetBrush(TColoresIG::LtRed);
        dc.Rectangle(r);
    }
    TStatusBar* Barra = nullptr;
    DString drawn;
};

namespace {

TEST_F(WithWindows, StatusBarWithTextsAndAPaintedPanel) {
    Describe({{"Unit_Form_Status.dfm", R"(object Form_Status: TForm_Status
  ClientWidth = 300
  ClientHeight = 100
  object Barra: TStatusBar
    Align = alBottom
  end
end
)"}});
    TForm_Status form;
    TStatusBar& bar = *form.Barra;
    // Naming item 1 is enough to make panels 0 and 1, the former with an empty text.
    bar.Panels.Items[1].Text = "second";
    EXPECT_EQ(bar.GetFieldsCount(), 2);
    EXPECT_EQ(DString(bar.Panels.Items[0].Text), "");
    EXPECT_EQ(bar.GetStatusText(1), "second");
    TStatusPanel& painted = bar.Panels.Items[2];
    painted.Style = TStatusPanelStyle::OwnerDraw;
    form.Show();
    const auto over_field = [&] {
        wxRect field;
        // GetFieldRect gives the field's place within the bar, the same coordinates as those of
        // the box, which is the bar's child.
        return bar.GetFieldRect(2, field) && painted.Box()->GetRect() == field;
    };
    EXPECT_TRUE(WaitUntil([&] { return Color(*painted.Box(), 5, 5) == TColoresIG::LtRed; }));
    EXPECT_TRUE(over_field());
    painted.Text = "new";
    EXPECT_TRUE(WaitUntil([&] { return form.drawn == "new"; }));
    form.SetClientSize(500, 100);
    EXPECT_TRUE(WaitUntil(over_field));
    // The last row of a form 100 high is 99.
    EXPECT_EQ(bar.GetRect().GetBottom(), 99);
    painted.Style = TStatusPanelStyle::Text;
    // Back to text, the panel gives up its box, and no window may remain in the bar.
    EXPECT_EQ(painted.Box(), nullptr);
    EXPECT_TRUE(bar.GetChildren().empty());
}

}  // namespace
