/*
 * Drives real drags with a simulated mouse over a form with two buttons and looks at what the
 * application's drag handlers receive. Pressing the first button starts the drag inside its mouse
 * handler, either as a text from a control or as files from a plain toolkit source. The fixture's
 * OnDragOver notes the last place asked about and answers with accepts, and OnDrop keeps what was
 * dropped. Drag returns once the form has counted the end, after which the tests compare the
 * notes.
 */
#include "vcl/input/DragAndDrop.h"

#include <wx/dnd.h>
#include <wx/uiaction.h>

#include "support/MouseDrag.h"
#include "vcl/controls/Buttons.h"

class TForm_Drag : public TForm {
public:
    TForm_Drag() { Create_wx(); }
    void DeclareControls() override {
        From = GetVCL_control<TButton>("From");
        To = GetVCL_control<TButton>("To");
        DeclareEventVCL(&TForm_Drag::Press, "TForm_Drag::Press");
        DeclareEventVCL(&TForm_Drag::End, "TForm_Drag::End");
        DeclareEventVCL(&TForm_Drag::Over, "TForm_Drag::Over");
        DeclareEventVCL(&TForm_Drag::Drop, "TForm_Drag::Drop");
    }
    void Press(TvclObject*, TMouseButton, TShiftState, int, int) {
        // BeginDrag reports its end through OnEndDrag. The file source has no such event, but
        // DoDragDrop returns only when the drag is over, so the end is counted right after it.
        if (!from_outside) return From->BeginDrag(false, -1, text);
        wxFileDataObject files;
        files.AddFile("/maps/a.gpx");
        files.AddFile("/maps/b c.gpx");
        wxDropSource(files, this).DoDragDrop(wxDrag_AllowMove);
        ended++;
    }
    void End(TvclObject*, TvclObject* target, int x, int y) {
        EXPECT_EQ(target, nullptr);
        EXPECT_EQ(TPointIG(x, y), TPointIG(-10000, -10000));
        ended++;
    }
    // Only a leave that comes with x at -1000 counts, the mark of a pointer that is over no place
    // in the control.
    void Over(TvclObject*, TvclObject*, int x, int, TDragState state, bool&) {
        if (state == TDragState::Leaves && x == -1000) left++;
    }
    void Drop(TvclObject*, TvclObject*, int, int) { dropped++; }
    TButton *From = nullptr, *To = nullptr;
    const char* text = "a text";
    bool from_outside = false;
    int ended = 0, left = 0, dropped = 0;
};

namespace {

class Drags : public WithWindows {
protected:
    void SetUp() override {
        WithWindows::SetUp();
        Describe({{"Unit_Form_Drag.dfm", R"(object Form_Drag: TForm_Drag
  ClientWidth = 300
  ClientHeight = 100
  object From: TButton
    Width = 80
    Height = 80
    OnMouseDown = Press
    OnEndDrag = End
  end
  object To: TButton
    Left = 150
    Width = 80
    Height = 80
    OnDragOver = Over
    OnDragDrop = Drop
  end
end
)"}});
        form = std::make_unique<TForm_Drag>();
        Application->OnDragOver = [this](TDragDropDataZKV& record) {
            EXPECT_EQ(record.kind, TDragDropDataZKV::Over);
            source = record.source;
            over = {record.X, record.Y};
            record.accept = accepts;
        };
        Application->OnDrop = [this](TDragDropDataZKV& record) {
            kind = record.kind;
            text = record.text;
            point = {record.X, record.Y};
            for (const TStringNomFitx& file : record.files) files.push_back(file.c_str());
            record.accept = true;
        };
        form->Show();
        Wait();
    }
    void TearDown() override {
        // Both handlers capture the fixture, so they are taken away before it ends.
        Application->OnDragOver = Application->OnDrop = nullptr;
        form.reset();
        WithWindows::TearDown();
    }
    // A point 30 pixels in from the corner, well inside the 80 by 80 buttons.
    static wxPoint Middle(wxWindow& w) { return w.GetScreenPosition() + wxPoint(30, 30); }
    // Presses on the first button, whose handler starts the drag, and goes along these points.
    void Drag(std::vector<wxPoint> way) {
        wxPoint at = Middle(*form->From);
        wxUIActionSimulator mouse;
        mouse.MouseMove(at);
        Wait();
        std::vector<wxPoint> steps;
        for (const wxPoint& to : way) {
            // Ten even steps for each leg: from x = 30 to x = 180 the pointer moves 15 pixels at a
            // time and ends exactly on the goal.
            for (int i = 1; i <= 10; i++) steps.push_back(at + (to - at) * i / 10);
            at = to;
        }
        // Cleared first, or the place and the leave noted by an earlier drag would count as an
        // arrival at once.
        over = {};
        form->left = 0;
        const auto arrived = [this, at] { return over == TPointIG(at.x, at.y) || form->left; };
        // Queued before the press, since the press handler starts the drag and the moves have to
        // come while it runs.
        Later([=] { DragMouse(steps, arrived); });
        const int before = form->ended;
        mouse.MouseDown();
        EXPECT_TRUE(WaitUntil([&] { return form->ended > before; }));
        Wait(700);
    }

    TPointIG over;  // the last place that was asked about
    std::unique_ptr<TForm_Drag> form;
    bool accepts = true;
    TvclObject* source = nullptr;
    int kind = 0;
    DString text;
    TPointIG point;
    std::vector<std::string> files;
};

TEST_F(Drags, BringATextFromOneControlToAnother) {
    const wxPoint to = Middle(*form->To);
    Drag({to});
    EXPECT_EQ(source, form->From);
    EXPECT_EQ(kind, TDragDropDataZKV::Text);
    EXPECT_EQ(text, "a text");
    EXPECT_EQ(point, TPointIG(to.x, to.y));

    kind = 0;
    accepts = false;
    // The way goes over the second button and back, so a refusing target must see a leave and no
    // drop.
    Drag({to, Middle(*form->From)});
    EXPECT_EQ(kind, 0);
    EXPECT_GE(form->left, 1);

    kind = 0;
    // A null text still arrives as a drop of kind Text, with an empty string.
    form->text = nullptr;
    accepts = true;
    Drag({to});
    EXPECT_EQ(kind, TDragDropDataZKV::Text);
    EXPECT_EQ(text, "");
}

TEST_F(Drags, BringFilesFromOutside) {
    form->from_outside = true;
    Drag({Middle(*form->To)});
    EXPECT_EQ(source, nullptr);
    EXPECT_EQ(kind, TDragDropDataZKV::Files);
    EXPECT_THAT(files, testing::ElementsAre("/maps/a.gpx", "/maps/b c.gpx"));
    EXPECT_EQ(form->left, 0);
}

}  // namespace
