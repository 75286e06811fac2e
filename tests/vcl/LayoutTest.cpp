/*
 * Checks where controls end up when they are docked to a side, anchored to edges, scaled from
 * units to pixels, split into two panes or given another parent. A test builds a form, either bare
 * or from a text passed to Describe beforehand, changes a size or a visibility and compares
 * rectangles in pixels. Box is a plain panel that takes its docking and size as numbers, so
 * controls can be added without a description. Other tests follow who deletes child controls and
 * what becomes of properties set before there is a parent.
 */
#include "support/WithWindows.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TSplitter.h"
#include "vcl/controls/TextControls.h"

// A dialog without a description, 400 by 300 pixels.
class TForm_Layout : public TForm {
public:
    // HasDescription and Scale are set before Create_wx, so that they hold while the form is
    // built. The size follows by hand, as there is no description to give one.
    explicit TForm_Layout(float scale = 0) {
        HasDescription = false;
        Scale = scale;
        Create_wx();
        SetClientSize(400, 300);
    }
    void DeclareControls() override {}
};

class TForm_Anchors : public TForm {
public:
    // Create_wx is called here because in a base constructor the DeclareControls of this class
    // couldn't be reached yet. The pointers have had their nullptr by then, so what
    // DeclareControls stores in them stays.
    explicit TForm_Anchors(float scale) {
        Scale = scale;
        Create_wx();
    }
    void DeclareControls() override {
        A = GetVCL_control<TButton>("A");
        B = GetVCL_control<TButton>("B");
    }
    TButton *A = nullptr, *B = nullptr;
};

class TForm_Panes : public TForm {
public:
    TForm_Panes() { Create_wx(); }
    void DeclareControls() override {
        Splitter = GetVCL_control<TSplitter>("Splitter");
        A = GetVCL_control<TSplitter>("A");
        B = GetVCL_control<TSplitter>("B");
    }
    TSplitter *Splitter = nullptr, *A = nullptr, *B = nullptr;
};

namespace {

class Box : public wxPanel, public TwxVCLsize {
public:
    // Parent comes last: the place of the window is computed from DfmData, so align and size must
    // be there by then. The one size serves as width and height, and docking overrules the side
    // that runs along the edge. wxWidgets deletes child windows with their parent, so the tests
    // don't delete the boxes.
    Box(TForm& form, int align, int size, const char* type = "") : TwxVCLsize(this) {
        DfmData.Align = align;
        DfmData.Width = DfmData.Height = size;
        DfmData.ClassName = type;
        Parent = &form;
    }
    // The panel was default-constructed and gets its real window only here, the second step of
    // creation in wxWidgets.
    TvclObject* Creat(TControl* parent) override {
        const TRectwxDlg r(DfmData, *parent);
        wxPanel::Create(parent->Window(), GetID(), r.Pos(), r.Size());
        return this;
    }
};

class Layout : public WithWindows {};

TEST_F(Layout, AlignedControlsShareTheRoom) {
    TForm_Layout form;
    // Made in another order than they are laid out: top and bottom take the full width, left and
    // right the height between them, and the client gets the rest. With 30 + 40 above and 50 + 15
    // below, 165 of 300 remain; 10 on the left and 20 on the right leave 370 of 400.
    auto *client = new Box(form, 5, 10), *right = new Box(form, 4, 20), *left = new Box(form, 3, 10);
    auto *low = new Box(form, 2, 50), *bar = new Box(form, 2, 15, "TStatusBar");
    auto *top = new Box(form, 1, 30), *second = new Box(form, 1, 40);
    EXPECT_EQ(top->GetRect(), wxRect(0, 0, 400, 30));
    EXPECT_EQ(second->GetRect(), wxRect(0, 30, 400, 40));
    // The status bar goes to the very edge, 300 - 15 = 285, although low has the same alignment
    // and was made before it.
    EXPECT_EQ(bar->GetRect(), wxRect(0, 285, 400, 15));
    EXPECT_EQ(low->GetRect(), wxRect(0, 235, 400, 50));
    EXPECT_EQ(left->GetRect(), wxRect(0, 70, 10, 165));
    EXPECT_EQ(right->GetRect(), wxRect(380, 70, 20, 165));
    EXPECT_EQ(client->GetRect(), wxRect(10, 70, 370, 165));
    top->Visible = false;
    EXPECT_EQ(second->GetRect(), wxRect(0, 0, 400, 40));
    low->Height = 20;
    EXPECT_EQ(client->GetRect(), wxRect(10, 40, 370, 225));
    // A negative height takes no room and gives none back: the client gets 300 - 40 - 15 = 245,
    // not 265.
    low->Height = -20;  // what is left in too small a window
    EXPECT_EQ(client->GetRect(), wxRect(10, 40, 370, 245));
}

TEST_F(Layout, AnchoredControlsFollowTheirEdges) {
    // Also where the font makes units larger than pixels, and the anchored control would fall off the form.
    Describe({{"Unit_Form_Anchors.dfm",
               "object F: TForm_Anchors\nClientWidth = 300\nClientHeight = 200\n"
               "object A: TButton\nLeft = 200\nTop = 10\nWidth = 80\nHeight = 40\nAnchors = [akLeft, "
               "akRight, akTop]\nend\n"
               "object B: TButton\nLeft = 200\nTop = 120\nWidth = 80\nHeight = 40\nAnchors = [akRight, "
               "akBottom]\nend\nend\n"}});
    for (const float scale : {0.0f, 1.0f, -2.0f}) {
        TForm_Anchors form(scale);
        const int width = form.ClientWidth;
        const wxRect a = form.A->GetRect(), b = form.B->GetRect();
        EXPECT_GE(a.width, 80);
        // The described gap on the right is 300 - 200 - 80 = 20, a fifteenth of the width, and has
        // to keep that proportion when scaled. The 2 pixels allow for rounding.
        EXPECT_NEAR(width - a.x - a.width, width / 15.0, 2);
        form.SetClientSize(width + 100, form.ClientHeight + 50);
        // A holds on to left and right, so it widens by the 100. B holds on to right and bottom
        // only, so it moves by 100 and 50 and keeps its size.
        EXPECT_EQ(form.A->GetRect(), wxRect(a.x, a.y, a.width + 100, a.height)) << scale;
        EXPECT_EQ(form.B->GetRect(), wxRect(b.x + 100, b.y + 50, b.width, b.height)) << scale;

        // A place that code gives holds, and hidden ones follow, too.
        form.A->Width = 90;
        EXPECT_EQ(form.A->Width, 90);
        form.B->Visible = false;
        form.SetClientSize(width, form.ClientHeight - 50);
        form.B->Visible = true;
        EXPECT_EQ(form.B->GetRect(), b) << scale;
    }
}

TEST_F(Layout, UnitsBecomePixels) {
    TForm_Layout form;
    TDataDFM d;
    d.Left = 10, d.Top = 20, d.Width = 30, d.Height = 40;
    // A negative scale is a plain factor: -2 turns 10 into 20, and -1.5 turns it into 15. The
    // small positive 0.05 leaves the numbers as they are.
    for (const auto& [scale, expected] : std::vector<std::pair<float, wxRect>>{
             {-2.0f, {20, 40, 60, 80}}, {0.05f, {10, 20, 30, 40}}, {-1.5f, {15, 30, 45, 60}}}) {
        form.Scale = scale;
        const TRectwxDlg r(d, form);
        EXPECT_EQ(wxRect(r.Pos(), r.Size()), expected) << scale;
    }
}

TEST_F(Layout, ASplitterDividesTwoPanes) {
    Describe({{"Unit_Form_Panes.dfm",
               "object F: TForm_Panes\nClientWidth = 400\nClientHeight = 300\nobject Box: TSplitter\nWidth = "
               "400\nHeight = 300\n"
               "object Splitter: TSplitter\nWidth = 400\nHeight = 300\nend\nobject A: TSplitter\nend\nobject "
               "B: TSplitter\nend\n"
               "end\nend\n"}});
    TForm_Panes form;
    form.Show();
    Wait(100);
    ASSERT_TRUE(form.Splitter->IsSplit());
    // A and B are described beside the splitter, not inside it, and still become its panes. The
    // sash starts in the middle, 400 / 2 = 200.
    EXPECT_EQ(form.Splitter->GetWindow1(), form.A);
    EXPECT_EQ(form.Splitter->GetWindow2(), form.B);
    EXPECT_EQ(form.Splitter->GetSashPosition(), 200);
    form.A->Visible = false;
    EXPECT_FALSE(form.Splitter->IsSplit());
    form.A->Visible = true;
    EXPECT_TRUE(form.Splitter->IsSplit());

    // Now A starts hidden, so there is nothing to divide and B has the whole width until A is
    // shown.
    Describe({{"Unit_Form_Panes.dfm",
               "object F: TForm_Panes\nClientWidth = 400\nClientHeight = 300\nobject Box: TSplitter\n"
               "object Splitter: TSplitter\nend\nobject A: TSplitter\nVisible = False\nend\n"
               "object B: TSplitter\nend\nend\nend\n"}});
    TForm_Panes one;
    one.Show();
    Wait(100);
    EXPECT_EQ(one.B->Width, one.Splitter->GetClientSize().x);
    one.A->Visible = true;
    EXPECT_TRUE(one.Splitter->IsSplit());
}

TEST_F(Layout, AControlTakesItsChildrenWithIt) {
    struct Child : TControl {
        Child(TControl& parent, std::string name, std::string& out)
            : TControl(nullptr), name(name), out(out) {
            parent.Adopt(*this);
            parent.items_Anyade(*this);
        }
        // Runs before the base destructor, so a control writes its name ahead of the children it
        // takes along.
        ~Child() override { out += name; }
        std::string name;
        std::string& out;
    };
    // Declared outside the block, because the children still write to it while parent is
    // destroyed.
    std::string out;
    {
        TControl parent(nullptr);
        new Child(parent, "1", out);
        // Deleted by hand, this one must leave the parent's list, or it would be deleted twice. It
        // writes "2" at once; the end of the block adds "1", then "3" and its child "4", which
        // makes "2341".
        delete new Child(parent, "2", out);
        new Child(*new Child(parent, "3", out), "4", out);
        EXPECT_EQ(parent.ChildControls().Numero(), 2);
    }
    EXPECT_EQ(out, "2341");
}

TEST_F(Layout, AFormGrowsForAControl) {
    TForm_Layout form;
    auto* box = new Box(form, 0, 50);
    box->Left = 390;
    box->Top = 10;
    // The right edge needs 390 + 50 + 5 = 445, so the form widens. Downwards 10 + 50 and a margin
    // fit into 300, so the height stays.
    SetClientSize2(&form, box, 7, 5);
    EXPECT_EQ(form.GetClientSize(), wxSize(445, 300));
}

TEST_F(Layout, PropertiesAssignedEarlyCount) {
    TForm_Layout form;
    // Without a parent yet, the label has to keep these values itself and carry them over when
    // Parent is set.
    auto* label = new TLabel;
    label->Caption = "early";
    label->Left = 33;
    label->Width = 120;
    label->Enabled = false;
    label->Color = TColorIG(0x0000FF);
    label->Cursor = -7;
    EXPECT_EQ(label->Left, 33);
    label->Parent = &form;
    EXPECT_TRUE(label->Caption == "early");
    EXPECT_EQ(label->Left, 33);
    EXPECT_EQ(label->Width, 120);
    EXPECT_FALSE(label->Enabled);
    EXPECT_EQ(static_cast<TColorIG>(label->Color), TColorIG(0x0000FF));
    EXPECT_TRUE(label->GetCursor().IsOk());
    EXPECT_EQ(label->GetForm(), &form);

    auto *first = new Box(form, 0, 100), *second = new Box(form, 0, 100);
    // A second parent takes the label away from the first: it must be in one list of children
    // only.
    label->Parent = first;
    label->Parent = second;
    EXPECT_EQ(first->ChildControls().Numero(), 0);
    EXPECT_EQ(second->ChildControls().Busca_Numero(label), 0);
    EXPECT_EQ(label->GetParent(), second);
    // A width set by code counts even below the minimum size: 20, not 90.
    second->SetMinSize({90, 90});
    second->Width = 20;
    EXPECT_EQ(second->Width, 20);
}

}  // namespace
