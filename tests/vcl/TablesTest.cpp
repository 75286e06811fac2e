/*
 * Drives list views, string grids, list boxes and combo boxes on a real form, partly through their
 * properties and partly with simulated mouse and keys. A test writes the form as text, builds
 * TForm_Tables from it and fetches the controls by name. The form's handlers append short marks to
 * one string, which Heard() returns and empties, so each check sees just the events since the one
 * before. Input arrives asynchronously: show the form, wait, send input and wait again before
 * looking at the results.
 */
#include "support/WithWindows.h"  // before the settings: their texts compare with any class that is known

#include "base/TUnidades.h"
#include "files/ini/TConfigRecent.h"
#include "files/ini/TConfiguracion.h"
#include "geo/GeoHooks.h"
#include "geo/datums/TListaDatums.h"
#include "vcl/lists/ListView.h"
#include "vcl/lists/Lists.h"
#include "vcl/lists/StringGrid.h"
#include "vcl/painting/TCanvas.h"

// A list view, a grid, list and combo boxes, each made from a description.
class TForm_Tables : public TForm {
public:
    TForm_Tables() { Create_wx(); }
    void DeclareControls() override {
        // Descriptions name a handler without its class, as in OnKeyDown = Key, although it is
        // declared here with it.
        DeclareEventVCL(&TForm_Tables::Clicks, "TForm_Tables::Clicks");
        DeclareEventVCL(&TForm_Tables::Key, "TForm_Tables::Key");
        DeclareEventVCL(&TForm_Tables::Paint, "TForm_Tables::Paint");
    }
    template <class T>
    T& Get(const char* name) {
        // The name has to stand in the form's description with this type, since the expectation
        // does not stop the return below it.
        T* control = GetVCL_control<T>(name);
        EXPECT_TRUE(control) << name;
        return *control;
    }
    void Clicks(TvclObject*) { heard += "!"; }
    void Chosen(TvclObject*) { heard += "~"; }
    void Double(TvclObject*) { heard += "2"; }
    void Leaves(TvclObject*) { heard += ">"; }
    void Key(TvclObject*, unsigned short& key, TShiftState) {
        heard += "k" + std::to_string(key);
        // The key comes by reference, and zero tells the caller that it has been used. The mark is
        // written first, so it still shows the code as it came.
        if (takesEscape && key == WXK_ESCAPE) key = 0;
    }
    bool takesEscape = false;
    void Head(TvclObject*, TListColumn* column) { heard += "|" + std::to_string(column->Index); }
    void Cell(TvclObject*, int column, int row, DString text) {
        heard += std::to_string(column) + "," + std::to_string(row) + "=" + text.c_str();
    }
    // Sorts upwards by the ints behind Data, so an item needs Data set before it is compared. For
    // 3 against 1 the result is 2, which puts the 3 lower.
    void Compare(TvclObject*, TListItem* a, TListItem* b, int, int& result) {
        result = *static_cast<int*>(a->Data) - *static_cast<int*>(b->Data);
    }
    // Fills the whole item with one flat colour, so that a test can read the state from a single
    // pixel: green when the state is exactly 1, red for anything else. Without a canvas set it
    // draws on that of the control called List.
    void Paint(TControl*, int, const TRectIG& rect, TOwnerDrawState state) {
        IDCdir dc;
        dc.SetCanvas(canvas ? canvas : Get<TListBox>("List").Canvas);
        dc.SetPen(state == 1 ? TColoresIG::LtGreen : TColoresIG::LtRed);
        dc.SetBrush(state == 1 ? TColoresIG::LtGreen : TColoresIG::LtRed);
        dc.Rectangle(rect);
    }
    // Lends the combo box's canvas to Paint and takes it back at once; if it stayed set, the next
    // item of the list box would be drawn on the combo box. The field combo must be filled before
    // the first painting.
    void PaintCombo(TControl* control, int item, const TRectIG& rect, TOwnerDrawState state) {
        canvas = combo->Canvas;
        Paint(control, item, rect, state);
        canvas = nullptr;
    }
    TComboBox* combo = nullptr;
    TCanvas* canvas = nullptr;
    std::string Heard() { return std::exchange(heard, {}); }
    std::string heard;
};

namespace {

class TablesTest : public WithWindows {
protected:
    // Takes the controls with the last one left open: the first end added here closes that
    // control, the second the form. Where there are two controls, the text closes the first
    // itself.
    static void Describe(const std::string& object) {
        WithWindows::Describe(
            {{"Unit_Form_Tables.dfm",
              "object F: TForm_Tables\nClientWidth = 600\nClientHeight = 400\n" + object + "end\nend\n"}});
    }
    // The place is counted from the window's top left corner. The wait after the move lets the
    // window notice the pointer before the button goes down, and the last one lets the handlers
    // run before the caller checks.
    static void PressOn(const wxWindow& window, int x, int y, bool twice = false) {
        wxUIActionSimulator mouse;
        mouse.MouseMove(window.GetScreenPosition() + wxPoint(x, y));
        Wait();
        twice ? mouse.MouseDblClick() : mouse.MouseClick();
        Wait(100);
    }
};

// Left without its end, so that tests can append more properties, such as the view style or the
// columns.
constexpr auto kView = R"(object List: TListView
Width = 400
Height = 200
OnKeyDown = Key
)";

TEST_F(TablesTest, ColumnsComeFromTheDescription) {
    // Without a description of columns the view makes two of its own. Size gives no width and is
    // expected to be 80 wide.
    const std::vector<std::pair<std::string, std::string>> cases = {
        {"", "Columna 1,Columna 2,"},
        {"Columns = <\nitem\nCaption = 'Name'\nWidth = 80\nend\nitem\nCaption = 'Size'\nend\nitem\nCaption = "
         "'Date'\nWidth = 30\nend>\n",
         "Name:80,Size:80,Date:30,"}};
    for (const auto& [columns, expected] : cases) {
        Describe(kView + ("ViewStyle = vsReport\n" + columns));
        TForm_Tables form;
        auto& list = form.Get<TListView>("List");
        std::string got;
        for (int i = 0; i < list.GetColumnCount(); i++) {
            wxListItem head;
            head.SetMask(wxLIST_MASK_TEXT);
            list.GetColumn(i, head);
            got += head.GetText();
            // The view's own columns are compared by caption alone.
            if (!columns.empty()) got += ":" + std::to_string(list.GetColumnWidth(i));
            got += ",";
        }
        EXPECT_EQ(got, expected);
        list.Columns[1].Caption = "Other";
        wxListItem head;
        head.SetMask(wxLIST_MASK_TEXT);
        list.GetColumn(1, head);
        EXPECT_EQ(head.GetText(), "Other");
        // Neither case has a column 7, and writing to it must do no harm.
        list.Columns[7].Caption = "Nowhere";
    }
}

TEST_F(TablesTest, ItemsKeepTheirLineThroughSorting) {
    Describe(kView + std::string("ViewStyle = vsReport\n"));
    TForm_Tables form;
    auto& list = form.Get<TListView>("List");
    list.OnCompare.AddEvent_RunTime(&TForm_Tables::Compare);
    list.OnChange.AddEvent_RunTime(&TForm_Tables::Chosen);
    list.OnDblClick.AddEvent_RunTime(&TForm_Tables::Double);
    list.OnColumnClick.AddEvent_RunTime(&TForm_Tables::Head);
    // The items hold pointers to these ints, so the loop below has to run over references, not
    // copies.
    int numbers[] = {3, 1, 2};
    for (int& n : numbers) {
        TListItem* item = list.Items.Add();
        item->Caption = DString() << n;
        item->Data = &n;
    }
    list.AlphaSort();
    // Sorting moves the lines but not the entries of Items, which stay in the order of adding. The
    // entry for 3 is still Items[0] while its line is 2, the last one.
    EXPECT_EQ(list.GetItemText(0), "1");
    TListItem* three = list.Items[0];
    EXPECT_EQ(three->Row(), 2);
    three->SubItems.Add("third");
    // The caption fills column 0 and the first of the subitems column 1. The second has no column
    // left, and adding it must still be allowed.
    three->SubItems.Add("of no column");
    EXPECT_EQ(list.GetItemText(2, 1), "third");

    form.Show();
    Wait(200);
    wxRect r;
    list.GetItemRect(0, r);
    PressOn(list, r.x + 10, r.y + r.height / 2);
    ASSERT_EQ(list.Selected, list.Items[1]);
    EXPECT_EQ(form.Heard(), "~");
    wxUIActionSimulator keys;
    keys.Char(WXK_DOWN);
    EXPECT_TRUE(WaitUntil([&] { return list.Selected == list.Items[2]; }));
    // Handlers get the code 40 for the down key, not the toolkit's own WXK_DOWN.
    EXPECT_EQ(form.Heard(), "k40~");
    keys.Char(WXK_RETURN);
    Wait(100);
    // This reads as k13 followed by 2: the return key is heard and then counts as a double click.
    EXPECT_EQ(form.Heard(), "k132");
    // The first line begins at r.y, so half of that lies in the middle of the headings.
    PressOn(list, r.x + 100, r.y / 2);
    EXPECT_EQ(form.Heard(), "|1");
    keys.Char('A', wxMOD_CONTROL);
    EXPECT_TRUE(WaitUntil([&] { return list.GetSelectedItemCount() == 3; }));
    // The control key may leave a mark of its own first, so the end alone is compared. One change
    // is heard for the whole selection, not one for each item.
    EXPECT_THAT(form.Heard(), testing::EndsWith("k65~"));
    // Selecting through the property drops the other two lines.
    list.Selected = three;
    EXPECT_TRUE(list.IsSelected(2));
    EXPECT_EQ(list.GetSelectedItemCount(), 1);
    list.Items.Clear();
    EXPECT_FALSE(list.Selected);
}

TEST_F(TablesTest, TheViewChangesItsStyle) {
    Describe(kView);
    TForm_Tables form;
    auto& list = form.Get<TListView>("List");
    TListItem* item = list.Items.Add();
    item->Caption = "a";
    item->SubItems.Add("b");
    form.Show();
    // The round begins and ends with the report, so it also shows that the subitem is back in
    // column 1 after styles that display no columns.
    for (const TViewStyle style : {vsReport, vsList, vsSmallIcon, vsIcon, vsReport}) {
        list.ViewStyle = style;
        Wait();
        EXPECT_EQ(list.GetItemText(0), "a");
    }
    EXPECT_TRUE(list.InReportView());
    EXPECT_EQ(list.GetItemText(0, 1), "b");
}

TEST_F(TablesTest, AGridCountsItsHeadings) {
    Describe(
        "object Grid: TStringGrid\nWidth = 400\nHeight = 200\nColCount = 3\nOnKeyDown = Key\nend\nobject "
        "Other: TListBox\nTop = 300\n");
    TForm_Tables form;
    auto& grid = form.Get<TStringGrid>("Grid");
    grid.RowCount = 11;
    // Row and column counts include the heading here, but not in the toolkit: 11 rows become 10
    // and 3 columns become 2.
    EXPECT_EQ(grid.GetNumberRows(), 10);
    EXPECT_EQ(grid.GetNumberCols(), 2);
    // Cells takes the column first and counts the headings as 0. So [0][3] is the label of the
    // toolkit's row 2, [2][0] the label of its column 1, and [1][3] its cell at row 2, column 0.
    grid.Cells[0][3] = "row";
    grid.Cells[2][0] = "column";
    // Writing to the corner must leave the labels of both headings alone.
    grid.Cells[0][0] = "nothing";
    grid.Cells[1][3] = 7;
    EXPECT_EQ(grid.GetRowLabelValue(2), "row");
    EXPECT_EQ(grid.GetColLabelValue(1), "column");
    EXPECT_EQ(grid.GetCellValue(2, 0), "7");
    EXPECT_STREQ(grid.Cells[1][3].c_str(), "7");
    EXPECT_STREQ(grid.Cells[2][0].c_str(), "column");
    grid.RowCount = 9;  // the first ones go
    // Going from 10 to 8 rows of the toolkit takes the first two away, so the 7 moves up from row
    // 2 to row 0.
    EXPECT_EQ(grid.GetCellValue(0, 0), "7");
    grid.Row = 2;
    // Setting the row alone puts the cursor in the first column after the heading.
    EXPECT_EQ(grid.Col, 1);
    grid.Col = 2;
    EXPECT_EQ(grid.Row, 2);
    EXPECT_EQ(grid.GetGridCursorCol(), 1);
    // Column 0 is the heading, so its width is that of the row labels. The first real column then
    // runs from 44 to 44 + 55 = 99.
    grid.ColWidths[0] = 44;
    grid.ColWidths[1] = 55;
    EXPECT_EQ(grid.GetRowLabelSize(), 44);
    const TRectIG r = grid.CellRect(1, 1);
    EXPECT_EQ(TPointIG(r.left, r.top), TPointIG(44, grid.GetColLabelSize()));
    EXPECT_NEAR(r.right, 99, 1);  // the line is no part of it

    grid.OnClick.AddEvent_RunTime(&TForm_Tables::Clicks);
    grid.OnSetEditText.AddEvent_RunTime(&TForm_Tables::Cell);
    form.Show();
    Wait(200);
    PressOn(grid, r.left + 10, r.top + 8);
    EXPECT_EQ(form.Heard(), "!");
    EXPECT_EQ(grid.Row, 1);
    // This option must not open the cells for editing; goEditing below does.
    grid.Options << static_cast<TGridOption>(4);
    EXPECT_FALSE(grid.IsEditable());
    grid.Options << goEditing;
    wxUIActionSimulator keys;
    keys.Char(WXK_DOWN);
    Wait();
    // Moving by key gives no click, unlike in a list box.
    EXPECT_EQ(form.Heard(), "k40");
    for (const int c : {int{'9'}, int{WXK_RETURN}}) keys.Char(c), Wait(100);
    // The digit opens the cell's field and the return key stores it. The handler gets column and
    // row counted with the headings, here 1 and 2; the keys leave marks around it.
    EXPECT_THAT(form.Heard(), testing::HasSubstr("1,2=9"));
    // Added after the edit, so that just the move to the other control is heard.
    TOnEventMng(&grid, eOnExit).AddEvent_RunTime(&TForm_Tables::Leaves);
    form.Get<TListBox>("Other").SetFocus();
    Wait();
    EXPECT_EQ(form.Heard(), ">");
}

TEST_F(TablesTest, AGridWithoutHeadingsCountsAsTheToolkit) {
    Describe("object Grid: TStringGrid\nFixedCols = 0\nFixedRows = 0\n");
    TForm_Tables form;
    auto& grid = form.Get<TStringGrid>("Grid");
    grid.RowCount = 2;
    // The two rows appear in the toolkit once there are columns to hold them, so the order of the
    // two counts must not matter.
    EXPECT_EQ(grid.GetNumberRows(), 0);
    grid.ColCount = 2;
    EXPECT_EQ(grid.GetNumberRows(), 2);
    EXPECT_EQ(grid.GetRowLabelSize() + grid.GetColLabelSize(), 0);
    // With no headings the numbers are not shifted: [1][1] is the toolkit's cell 1, 1.
    grid.Cells[1][1] = "x";
    EXPECT_EQ(grid.GetCellValue(1, 1), "x");
}

TEST_F(TablesTest, AListBoxSelectsOneOrMore) {
    Describe("object List: TListBox\nWidth = 200\nHeight = 200\nOnClick = Clicks\nOnKeyDown = Key\n");
    TForm_Tables form;
    auto& list = form.Get<TListBox>("List");
    int data = 0;
    for (const char* t : {"a", "b", "c", "d"}) list.Items->Add(t);
    list.Items->SetClientData(2, &data);
    // The selection and the data belong to the item, not to its number. Here c goes from 2 to 1
    // when a is deleted, and back to 2 when e is put in front. Deleting c itself leaves nothing
    // selected, and e, b, d remain.
    list.ItemIndex = 2;
    list.Items->Delete(0);
    EXPECT_EQ(list.ItemIndex, 1);
    EXPECT_EQ(list.Items->InsertObject(0, "e"), 0);
    EXPECT_EQ(list.ItemIndex, 2);
    EXPECT_EQ(list.Items->GetClientData(2), &data);
    list.Items->Delete(2);
    EXPECT_EQ(list.ItemIndex, -1);
    EXPECT_EQ(list.Items->GetString(2), "d");

    form.Show();
    Wait(200);
    list.OnDblClick.AddEvent_RunTime(&TForm_Tables::Double);
    const int row = list.GetItemRect(0).height;
    wxUIActionSimulator keys;
    // Clicks the first line, then the second with the control key held, and tells which of the two
    // are selected. A single selection keeps just the second, a multiple one both.
    const auto both = [&] {
        PressOn(list, 20, row / 2);
        keys.KeyDown(WXK_CONTROL);
        PressOn(list, 20, row + row / 2);
        keys.KeyUp(WXK_CONTROL);
        Wait();
        return std::make_pair<bool, bool>(list.Selected[0], list.Selected[1]);
    };
    EXPECT_EQ(both(), std::make_pair(false, true));
    // A click, the control key with its code 308, and another click.
    EXPECT_EQ(form.Heard(), "!k308!");
    list.MultiSelect = true;
    EXPECT_EQ(both(), std::make_pair(true, true));
    list.MultiSelect = false;
    form.Heard();
    keys.Char(WXK_DOWN);
    Wait();
    EXPECT_EQ(list.ItemIndex, 2);
    // Moving the selection by key is heard as a click too.
    EXPECT_EQ(form.Heard(), "k40!");
    for (const char letter : {'e', 'd'}) {  // one goes on below what is selected
        // From d, the last item, the search for e wraps round to the first; d is then found
        // further down.
        keys.Char(letter);
        Wait();
        EXPECT_EQ(list.GetString(static_cast<unsigned>(list.ItemIndex)), letter);
    }
    list.Items->Add("d e");
    // The keys are joined to the text "d e", which is item 3. Searched alone, the last letter
    // would lead to item 0.
    for (const char letter : {'d', ' ', 'e'}) keys.Char(letter), Wait();
    EXPECT_EQ(list.ItemIndex, 3);
    list.MultiSelect = true;
    list.ItemIndex = -1;
    keys.Char('A', wxMOD_CONTROL);
    Wait();
    EXPECT_EQ(list.GetSelectedCount(), 4);
    list.MultiSelect = false;
    form.Heard();
    PressOn(list, 20, row / 2, true);
    // A double click is heard as one click and one double click, not as two clicks.
    EXPECT_EQ(form.Heard(), "!2");
    list.Items->Clear();
    // With no items left, none of these keys may select anything.
    for (const int key : {WXK_HOME, WXK_END, WXK_PAGEDOWN, WXK_SPACE}) keys.Char(key), Wait();
    EXPECT_EQ(list.ItemIndex, -1);
}

TEST_F(TablesTest, AComboBoxOffersItsItems) {
    Describe("object Combo: TComboBox\nWidth = 200\nHeight = 24\nend\nobject Other: TListBox\nTop = 300\n");
    TForm_Tables form;
    auto& combo = form.Get<TComboBox>("Combo");
    int data = 0;
    combo.Items->Add("a", &data);
    combo.Items->Add("b");
    combo.Items->BeginUpdate();
    EXPECT_EQ(combo.Items->Add("c"), 2);
    EXPECT_EQ(combo.Items->Add("d"), 3);
    EXPECT_EQ(combo.Items->InsertObject(0, "first"), 0);
    // Added items wait for EndUpdate, though their places 2 and 3 are returned at once, while
    // InsertObject takes effect immediately. So a, b and first make 3 here, and c and d bring it
    // to 5.
    EXPECT_EQ(combo.Items->GetCount(), 3);
    combo.Items->EndUpdate();
    EXPECT_EQ(combo.Items->GetCount(), 5);
    EXPECT_EQ(combo.Items->GetClientData(1), &data);
    EXPECT_EQ(combo.Items->GetClientData(4), nullptr);
    // The order is now first, a, b, c, d.
    combo.ItemIndex = 3;
    EXPECT_TRUE(combo.Text == "c");

    combo.OnChange.AddEvent_RunTime(&TForm_Tables::Chosen);
    combo.OnExit.AddEvent_RunTime(&TForm_Tables::Leaves);
    combo.OnKeyDown.AddEvent_RunTime(&TForm_Tables::Key);
    form.Show();
    Wait(200);
    combo.SetFocus();
    Wait();
    // Drops the marks of showing the form and taking the focus.
    form.Heard();
    combo.DropDownCount = 3;
    PressAt(combo);
    ASSERT_TRUE(WaitUntil([&] { return combo.DroppedDown; }));
    // Five items are there, but the list that drops down may show no more than three, so it must
    // be lower than five lines of text.
    EXPECT_LT(combo.GetPopupWindow()->GetSize().y, 5 * combo.GetCharHeight());
    wxUIActionSimulator keys;
    // The list opens on item 3, so one step down and the return key choose item 4.
    keys.Char(WXK_DOWN);
    Wait(100);
    keys.Char(WXK_RETURN);
    EXPECT_TRUE(WaitUntil([&] { return !combo.DroppedDown; }));
    EXPECT_EQ(combo.ItemIndex, 4);
    EXPECT_THAT(form.Heard(), testing::HasSubstr("~"));
    form.Get<TListBox>("Other").SetFocus();
    Wait();
    EXPECT_EQ(form.Heard(), ">");
}

TEST_F(TablesTest, UnitsAndDatumsAreChosen) {
    Describe("object Combo: TComboBox\n");
    TForm_Tables form;
    auto& combo = form.Get<TComboBox>("Combo");
    const auto distance = MAG_Distance;
    Unidades.Rellena_Combo(&combo, distance, UNI_Mile);
    EXPECT_EQ(Unidades.Lee_Combo(&combo, distance, false), UNI_Mile);
    combo.ItemIndex = -1;
    // With nothing selected there is no unit to return.
    EXPECT_EQ(Unidades.Lee_Combo(&combo, distance, true), UNI_None);

    TConfiguracion settings("", true);
    TConfigRecent recent(true, "Recent_Datums", settings, "WGS 84");
    // The hook is global and points to a local object; it has to be cleared at the end, or later
    // tests would reach an object that is gone.
    GeoHooks.Recent_Datums = &recent;
    TListaDatums datums;
    datums.Crea_Nuevo("Mars");
    datums.Rellena_Combo(&combo, 1);
    EXPECT_EQ(combo.ItemIndex, 2);  // after the recent one and a line
    EXPECT_EQ(datums.Lee_Combo(&combo), 1);
    // Choosing a datum puts it in front of the recent ones.
    EXPECT_STREQ(recent[0], "Mars");
    // Entry 1 is the dividing line, which stands for no datum.
    combo.ItemIndex = 1;
    EXPECT_EQ(datums.Lee_Combo(&combo), -1);
    GeoHooks.Recent_Datums = nullptr;
}

TEST_F(TablesTest, TheFormPaintsItems) {
    Describe(
        "object List: TListBox\nWidth = 200\nItemHeight = 20\nOnDrawItem = Paint\nend\n"
        "object Bare: TListBox\nTop = 300\nOnDrawItem = Paint\n");
    TForm_Tables form;
    auto& list = form.Get<TListBox>("List");
    // The item height of 20 sets the size of the font. The box below gives no height and must
    // still have a usable font.
    EXPECT_EQ(list.GetFont().GetPointSize(), 13);
    EXPECT_GT(form.Get<TListBox>("Bare").GetFont().GetPointSize(), 0);
    TComboBox* combo = form.combo = new TComboBox;
    combo->Style = csOwnerDrawFixed;
    combo->ItemHeight = 30;
    // This combo box has no parent yet, so the handler is passed together with its form.
    combo->OnDraw.AddEvent_RunTime(UEventFuncts(&TForm_Tables::PaintCombo, &form));
    combo->Parent = &form;
    combo->Width = 200, combo->Height = 30, combo->Top = 150;
    for (TwxvclItemsA* items : {list.Items, combo->Items})
        for (const char* t : {"a", "b"}) items->Add(t);
    list.ItemIndex = combo->ItemIndex = 1;
    form.Show();
    Wait(300);
    const int row = list.GetItemRect(0).height;
    // Green is selected; a closed combo box is so only while it has the focus.
    EXPECT_EQ(Color(list, 100, row / 2), TColoresIG::LtRed);
    EXPECT_EQ(Color(list, 100, row + row / 2), TColoresIG::LtGreen);
    EXPECT_EQ(Color(*combo, 100, 15), TColoresIG::LtRed);
    combo->SetFocus();
    Wait(100);
    EXPECT_EQ(Color(*combo, 100, 15), TColoresIG::LtGreen);
}

TEST_F(TablesTest, AnEditableComboBoxTakesTexts) {
    Describe("object Nothing: TListBox\n");
    TForm_Tables form;
    auto* combo = new TComboBox;
    combo->Style = csDropDown;
    combo->OnKeyDown.AddEvent_RunTime(UEventFuncts(&TForm_Tables::Key, &form));
    combo->OnExit.AddEvent_RunTime(UEventFuncts(&TForm_Tables::Leaves, &form));
    TOnEventMng(combo, eOnDragDrop).AddEvent_RunTime(UEventFuncts(&TForm_Tables::Clicks, &form));
    combo->Parent = &form;
    // The handler for dropping was added before the parent was set, and the drop target must be
    // there straight after.
    EXPECT_TRUE(combo->GetDropTarget());
    combo->Width = 200, combo->Height = 30, combo->Top = 200;
    form.Show();
    Wait(200);
    combo->SetFocus();
    Wait();
    form.Heard();
    wxUIActionSimulator().Char('x');
    EXPECT_TRUE(WaitUntil([&] { return combo->Text == "x"; }));
    // The handler gets 88, the code of the capital X, while the text receives the small letter.
    EXPECT_EQ(form.Heard(), "k88");
    form.Get<TListBox>("Nothing").SetFocus();
    Wait();
    EXPECT_EQ(form.Heard(), ">");
}

// A field that hears keys may have a use for it.
TEST_F(TablesTest, EscapeClosesTheDialogFromAnyFieldThatLeavesIt) {
    Describe(
        "object Field: TEdit\nWidth = 200\nHeight = 30\nOnKeyDown = Key\nend\nobject Grid: TStringGrid\n");
    TForm_Tables form;
    auto& field = form.Get<TEdit>("Field");
    form.takesEscape = true;
    bool stayed = false;
    // Queued before ShowModal, which does not return until the form closes; the steps run while it
    // waits.
    Later([&] {
        wxUIActionSimulator keys;
        field.SetFocus();
        Wait();
        keys.Char(WXK_ESCAPE);
        Wait(100);
        // Key has set the first escape to zero, so the dialog must still be open.
        stayed = form.IsModal();
        form.takesEscape = false;
        keys.Char(WXK_ESCAPE);
        Wait(100);
        // Closes the form if the second escape did not, as the test would otherwise hang. The
        // extra word makes the last check fail.
        if (form.IsModal()) form.heard += "open", form.Close();
    });
    form.ShowModal();
    EXPECT_TRUE(stayed);
    EXPECT_EQ(form.Heard(), "k27k27");
}

TEST_F(TablesTest, EscapeEndsTheEditOfACellNotTheDialog) {
    Describe("object Grid: TStringGrid\nWidth = 300\nHeight = 200\nColCount = 3\n");
    TForm_Tables form;
    auto& grid = form.Get<TStringGrid>("Grid");
    grid.RowCount = 50;
    grid.Options << goEditing;
    bool edits = false, open = false;
    Later([&] {
        wxUIActionSimulator keys;
        grid.SetFocus();
        Wait();
        keys.Char('5');
        Wait(100);
        // Typing a digit is enough to open the cell's field.
        edits = grid.IsCellEditControlShown();
        keys.Char(WXK_ESCAPE);
        Wait(100);
        // Both must hold after the escape: the field is gone and the dialog still runs.
        open = form.IsModal() && !grid.IsCellEditControlShown();
        grid.GoToCell(40, 0);  // the toolkit would complain of the hidden field
        if (form.IsModal()) form.Close();
    });
    form.ShowModal();
    EXPECT_TRUE(edits);
    EXPECT_TRUE(open);
}

}  // namespace
