/*
 * Checks a tree view on a real form: walking its nodes, opening them, selecting, editing labels
 * and dragging. SetUp builds the same small tree for each test, with Tracks holding Monday and
 * Tuesday, and Maps beside it, under a root that is not displayed. The form's handlers store what
 * they are told in plain fields, which the tests read after they have waited for the events.
 */
#include "vcl/lists/TreeView.h"

#include <wx/uiaction.h>

#include "support/WithWindows.h"

class TForm_Tree : public TForm {
public:
    // The members have their defaults before this body runs, so the tree that DeclareControls
    // stores is not overwritten.
    TForm_Tree() { Create_wx(); }
    void DeclareControls() override {
        DataTree = GetVCL_control<TTreeView>("Arbol");
        DeclareEventVCL(&TForm_Tree::Changed, "TForm_Tree::Changed");
        DeclareEventVCL(&TForm_Tree::Opens, "TForm_Tree::Opens");
        DeclareEventVCL(&TForm_Tree::Edited, "TForm_Tree::Edited");
        DeclareEventVCL(&TForm_Tree::Dragged, "TForm_Tree::Dragged");
    }
    void Changed(TvclObject*) { changes++; }
    // Refuses the locked node alone; while locked is null every node may open.
    void Opens(TvclObject*, TTreeNode* node, bool& accept) { accept = node != locked; }
    void Edited(TvclObject*, TTreeNode*, DString& text) { edited = text; }
    void Dragged(TvclObject*, TvclObject* target, int, int) { drop = target; }
    TTreeView* DataTree = nullptr;
    TTreeNode* locked = nullptr;
    TvclObject* drop = nullptr;
    DString edited;
    int changes = 0;
};

namespace {

class TreesTest : public WithWindows {
protected:
    void SetUp() override {
        WithWindows::SetUp();
        Describe({{"Unit_Form_Tree.dfm", R"(object Form_Tree: TForm_Tree
  ClientWidth = 200
  ClientHeight = 200
  object Arbol: TTreeView
    Width = 100
    Height = 190
    DragMode = dmAutomatic
    OnChange = Changed
    OnExpanding = Opens
    OnEdited = Edited
    OnEndDrag = Dragged
  end
  object Bot: TButton
    Left = 110
    Width = 80
    Height = 60
  end
end
)"}});
        form = std::make_unique<TForm_Tree>();
        tree = form->DataTree;
        root = tree->Items->AddChild(nullptr, "");
        tracks = tree->Items->AddChild(root, "Tracks");
        monday = tree->Items->AddChild(tracks, "Monday");
        tree->Items->AddChild(tracks, "Tuesday");
        // Added without a parent like the first node, but as there is a root already, it becomes
        // that root's child.
        maps = tree->Items->AddChild(nullptr, "Maps");
        form->Show();
        Wait();
    }
    wxPoint Middle(TTreeNode* node) const {
        // The rectangle is relative to the tree, while the simulated mouse needs a place on the
        // screen.
        const TPointIG p = node->DisplayRect(true).Centro();
        return tree->ClientToScreen(wxPoint(p.x, p.y));
    }

    std::unique_ptr<TForm_Tree> form;
    TTreeView* tree = nullptr;
    TTreeNode *root = nullptr, *tracks = nullptr, *monday = nullptr, *maps = nullptr;
};

TEST_F(TreesTest, HoldNodes) {
    EXPECT_EQ(maps->Parent, root);
    // Counts the descendants at every depth: Tracks, Monday, Tuesday and Maps.
    EXPECT_EQ(root->Count, 4);
    EXPECT_EQ(DString(root->Text), "");
    EXPECT_EQ(DString(monday->Text), "Monday");
    // A closed node is stepped over together with its children; once it is open, Monday comes
    // next.
    EXPECT_EQ(tracks->GetNextVisible(), maps);
    EXPECT_EQ(maps->GetPrevVisible(), tracks);
    tracks->Expanded = true;
    EXPECT_EQ(tracks->GetNextVisible(), monday);
    EXPECT_EQ(DString(maps->GetPrevVisible()->Text), "Tuesday");
    EXPECT_EQ(monday->GetPrevVisible(), tracks);
    // The root is never visible, so Tracks is the first.
    EXPECT_EQ(tracks->GetPrevVisible(), nullptr);
    EXPECT_EQ(maps->GetNextVisible(), nullptr);
    EXPECT_EQ(tree->TopItem, tracks);
    const TPointIG p = monday->DisplayRect(true).Centro();
    EXPECT_EQ(tree->GetNodeAt(p.x, p.y), monday);
    tracks->Expanded = false;
    EXPECT_FALSE(tracks->Expanded);
    form->locked = tracks;
    tracks->Expand(false);
    // The handler refused, so the node stays closed.
    EXPECT_FALSE(tracks->Expanded);
    tracks->DeleteChildren();
    EXPECT_EQ(root->Count, 2);
    tree->Items->Clear();
    EXPECT_EQ(tree->Items->GetFirstNode(), nullptr);
}

TEST_F(TreesTest, BearKeysThatFoldWhileEmpty) {
    // Static because the handler below captures nothing, as it must to serve as a plain function
    // pointer.
    static int complaints;
    complaints = 0;
    const auto former = wxSetAssertHandler(
        [](const wxString&, int, const wxString&, const wxString&, const wxString&) { complaints++; });
    tree->Items->Clear();
    tree->Items->AddChild(nullptr, "");
    for (const int code : {'*', '-'}) {
        wxKeyEvent key(wxEVT_CHAR);
        key.m_keyCode = code;
        tree->GetEventHandler()->ProcessEvent(key);
    }
    wxSetAssertHandler(former);
    EXPECT_EQ(complaints, 0);
}

TEST_F(TreesTest, SelectOneNodeOrSeveral) {
    EXPECT_EQ(tree->CalcStyle(), 2569);
    tree->Selected = maps;
    EXPECT_EQ(tree->Selected, maps);
    EXPECT_EQ(form->changes, 1);
    tree->MultiSelect = true;
    // MultiSelect adds one bit: 2569 + 32 = 2601. The mask leaves out the higher flags.
    EXPECT_EQ(tree->GetWindowStyleFlag() & 0xFFF, 2601);
    tracks->Selected = true;
    // With several nodes selected there is no single one to return.
    EXPECT_EQ(tree->Selected, nullptr);
    ASSERT_EQ(tree->SelectionCount, 2u);
    // Maps was selected first, but the order is that of the tree from the top.
    EXPECT_EQ(tree->Selections[0], tracks);
    EXPECT_EQ(tree->Selections[1], maps);
    tree->Selected = tracks;
    EXPECT_EQ(tree->SelectionCount, 1u);
    tree->Selected = nullptr;
    EXPECT_EQ(tree->SelectionCount, 0u);
}

TEST_F(TreesTest, HaveTextsThatCanBeEdited) {
    wxUIActionSimulator keys;
    // Types a text into the label of Maps and ends with the given key. Returns false when no field
    // opens, as in a tree that is read only.
    const auto edit = [&](const char* text, int key) {
        form->edited = "";
        tree->EditLabel(maps->GetId());
        if (!tree->GetEditControl()) return false;
        tree->GetEditControl()->SetValue(text);
        Wait();
        keys.Char(key);
        Wait();
        return true;
    };
    EXPECT_TRUE(edit("Charts", WXK_RETURN));
    EXPECT_EQ(form->edited, "Charts");
    EXPECT_TRUE(edit("Nothing", WXK_ESCAPE));
    EXPECT_TRUE(edit("", WXK_RETURN));
    EXPECT_EQ(form->edited, "");
    // Neither the escape nor the empty text has replaced the label.
    EXPECT_EQ(DString(maps->Text), "Charts");
    tree->ReadOnly = true;
    EXPECT_FALSE(edit("", WXK_RETURN));
}

TEST_F(TreesTest, TellWhereANodeWasDropped) {
    wxUIActionSimulator mouse;
    const auto drag = [&](wxPoint to) {
        const wxPoint from = Middle(maps);
        mouse.MouseMove(from);
        Wait();
        mouse.MouseDown();
        Wait();
        // Goes in ten steps with pauses, because one jump might not be taken for a drag.
        for (int i = 1; i <= 10; i++) mouse.MouseMove(from + (to - from) * i / 10), Wait(60);
        mouse.MouseUp();
        Wait();
    };
    drag(Middle(tracks));
    EXPECT_EQ(form->drop, tree);
    auto* button = form->GetVCL_control<TControl>("Bot");
    drag(button->Window()->GetScreenPosition() + wxPoint(20, 20));
    // The target may be another control, not just the tree.
    EXPECT_EQ(form->drop, button);
}

}  // namespace
