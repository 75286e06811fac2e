/*
 * Works the docked panels and some dialogs from what the user does to what is stored or painted.
 * The fixture makes one wxFrame and a TGestorFormsPpal upon it, through which the panels are
 * opened and closed, while dialogs get their steps from InForm before they are run. The month of
 * the calendar and the 3D control are also tested without a window, by calling their mouse methods
 * on rectangles or on a picture. Files are written to the folder of the fixture and read back to
 * see what was kept.
 */
#include <wx/frame.h>

#include <fstream>

#include "commands/Commands.h"
#include "dialogs/TForm_Importar_TXT.h"
#include "dialogs/TForm_Test_vRTF.h"
#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/fields/Fields.h"
#include "files/Warning_VarnoGPS.h"
#include "formats/textimport/TSchemaImportDataGPS.h"
#include "frames/calendar/TCFrame_Calendario.h"
#include "frames/calendar/TFrame_Calendario.h"
#include "frames/pages/TCFrame_Edit_html.h"
#include "frames/pages/TFrame_Edit_html.h"
#include "frames/properties/ElementEditing.h"
#include "frames/simulator/TFrame_Control_Simulador.h"
#include "frames/warnings/TCFrame_Warnings.h"
#include "frames/warnings/TFrame_Warnings.h"
#include "support/TestElement.h"
#include "support/WithForms.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TRichEdit.h"
#include "vcl/dialogs/FileDialog.h"
#include "vcl/input/DragAndDrop.h"
#include "vcl/lists/Lists.h"
#include "vcl/lists/StringGrid.h"
#include "vcl/painting/TPaintBox.h"
#include "view/TViewControl3D.h"

namespace {

class Panels : public WithForms {
protected:
    void SetUp() override {
        WithForms::SetUp();
        window = new wxFrame(nullptr, wxID_ANY, "Panels", {20, 20}, {900, 420});
        frames.emplace(*window);
        window->Show();
    }
    void TearDown() override {
        // Answer is static and would outlive the test, along with what its function refers to.
        FileDialog::Answer = nullptr;
        // The manager was made upon the window, so it has to go first.
        frames.reset();
        delete window;
        WithForms::TearDown();
    }
    TStringNomFitx Write(const std::string& name, const std::string& bytes) const {
        // Binary mode keeps line ends and single bytes such as \xE9 as they are. The stream is a
        // temporary that closes at the end of this statement, so the file is complete when its
        // name is returned.
        std::ofstream(folder + name, std::ios::binary) << bytes;
        return TStringNomFitx((folder + name).c_str());
    }

    wxFrame* window = nullptr;
    // Optional, because it can only be made once the window exists and must be gone before the
    // window is.
    std::optional<TGestorFormsPpal> frames;
};

TEST_F(Panels, APageIsWrittenSavedAndShownTheSame) {
    std::filesystem::create_directory(folder + "pictures");
    TDibIGformat green;
    DString error;
    green.Crea(60, 40, 24);
    green.SetAllPixels({0, 200, 0});
    // The blank and the # in the name have to be escaped in the page, where they appear as %20 and
    // %23.
    ASSERT_TRUE(green.Guarda(TStringNomFitx((folder + "pictures/green #1.png").c_str()), error));
    const TStringNomFitx file = Write("page.html", "");
    TCFrame_Edit_html* panel = TCFrame_Edit_html::Open(*frames, file, nullptr);
    ASSERT_TRUE(panel);
    TFrame_Edit_html& editor = panel->Editor();
    Wait(200);
    EXPECT_FALSE(editor.Modified());

    wxKeyEvent letter(wxEVT_CHAR_HOOK);
    letter.m_keyCode = 'A';
    EXPECT_FALSE(editor.RichEdit->HandleWindowEvent(letter)) << "a key that the hook takes is never typed";

    // Takes the place of the file dialog: it adds the name of the picture and returns true, as if
    // the user had chosen it.
    FileDialog::Answer = [&](FileDialog& dialog) { return dialog.names.Anyade(green.nom_fitx), true; };
    editor.DoEjecutaComanda(CMD_EditorInsertImage);
    editor.RichEdit->SetInsertionPointEnd();
    editor.RichEdit->WriteText(wxString::FromUTF8("\nC:\\a <b> & é\n\nend"));
    // The picture takes position 0 and the line end position 1, so 2 to 6 covers the four
    // characters C:\a and nothing after them.
    editor.RichEdit->SetSelection(2, 6);
    // Undo takes back the last step only. The italics are gone from the markup below, while the
    // bold and both steps of size remain, the latter as ++++ before the text and ---- after it.
    for (const int command :
         {CMD_EditorBold, CMD_EditorLargerFont, CMD_EditorLargerFont, CMD_EditorItalic, CMD_EditorUndo})
        editor.DoEjecutaComanda(command);
    Picture(*window, "PageEditor");
    ExpectWellLaidOut(editor);
    // Closing the changed page asks whether to save it, and the file that is loaded below holds
    // what that wrote.
    EXPECT_TRUE(frames->Cierra_Frame_new(panel));
    EXPECT_THAT(messages, testing::ElementsAre("Save the changes to page.html?"));

    RichPage page;
    ASSERT_TRUE(page.Load(file, error)) << error.c_str();
    // The path of the picture is relative to the folder of the page, and the backslash of the text
    // is doubled, as a single one begins a command.
    EXPECT_STREQ(
        page.ToMarkup(),
        R"(\varnorichtext;\image:pictures/green%20%231.png|0|0;\n;\b;\fontsize:++++;C:\\a\-b;\fontsize:----; <b> & é\n;\n;end)");
    InForm<TForm_Test_vRTF>([](auto& viewer) {
        EXPECT_TRUE(WaitUntil([&] {
            return Compara_Colores(Color(*viewer.PaintBox, 40, 30), {0, 200, 0}, 10);
        }));
    });
    EXPECT_TRUE(TForm_Test_vRTF().ShowPage(file, error));
}

TEST_F(Panels, SavingOverWhatWouldBeLostAsksFirst) {
    // Answers No to the question that Save asks, so Save has to return false and leave the file
    // alone.
    messageAnswer = wxID_NO;
    for (const auto& [name, html] :
         {std::pair("table.htm", "<html><table><tr><td>1</td></tr></table></html>"),
          {"loose.htm", "<html><p>one<p>two</html>"}}) {
        messages.clear();
        const TStringNomFitx file = Write(name, html);
        TFrame_Edit_html& editor = TCFrame_Edit_html::Open(*frames, file, nullptr)->Editor();
        EXPECT_FALSE(editor.Save());
        EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("can't keep"))) << name;

        editor.RichEdit->WriteText("typed");  // the program ends: nobody can be asked
        editor.SaveUnasked();
        // SaveUnasked writes beside the file, under its name with " new" added.
        TStringNomFitx besideIt = file;
        besideIt.StrcatNom(" new");
        DString error;
        RichPage before, beside;
        ASSERT_TRUE(before.Load(file, error) && beside.Load(besideIt, error)) << error.c_str();
        // Still lossy, so the first file holds what it held before, and the typed word is only in
        // the second.
        EXPECT_TRUE(before.lossy);
        EXPECT_THAT(beside.ToMarkup().View(), testing::HasSubstr("typed"));
    }
}

TEST_F(Panels, ALongPageScrollsToItsEnd) {
    std::string text = "\\varnorichtext;\\center;\\b;Title\\-b;\\n;\\left;";
    for (int line = 0; line < 20000; line++)
        text += "Some words that fill a line of the page, and go on in the next one when it is narrow.\\n;";
    InForm<TForm_Test_vRTF>([](auto& viewer) {
        EXPECT_TRUE(WaitUntil([&] {
            // The key is sent again at each try, since a press that comes before the page is ready
            // could be lost.
            wxUIActionSimulator().Char(WXK_END);
            // The last line is large, has a red background and begins with two blanks. This point
            // near the left edge therefore falls on plain red and not on a letter.
            return Color(*viewer.PaintBox, 30, viewer.PaintBox->GetClientSize().y - 60) ==
                   TColorIG(255, 0, 0);
        }));
    });
    DString error;
    EXPECT_TRUE(TForm_Test_vRTF().ShowPage(Write("long.txt", text + "\\fontsize:100;\\bgcolor:#FF0000;  end"),
                                           error));
}

TEST_F(Panels, TheColumnsOfATableAreChosenOverItsPreview) {
    std::string table = "name;first;second\n";  // which tell no column
    // The single byte \xE9 is an é in Latin-1. The preview has to show it as the é of UTF-8.
    for (int line = 0; line < 250; line++) table += "Peak \xE9;2,5;41,25\r\n";
    TCampos offered;
    // The order counts: the choosers below pick from this list by index, where 1 is CAMPO_CoordX
    // and 2 is CAMPO_CoordY.
    for (const TEnumCampo field :
         {TSchemaImportDataGPS::kIgnored, CAMPO_CoordX, CAMPO_CoordY, CAMPO_WaypointName})
        offered.Anyade(field);
    TSchemaImportDataGPS schema;
    InForm<TForm_Importar_TXT>([](auto& form) {
        // The file has 251 lines, but the preview stops at 101 rows.
        EXPECT_EQ(form.StringGridFitx->RowCount, 101);
        EXPECT_STREQ(form.StringGridFitx->Cells[0][2].c_str(), "Peak é");
        ASSERT_EQ(form.Choosers().size(), 3u);
        form.Choosers()[1]->ItemIndex = 1;
        // Only one coordinate has been chosen, so the dialog stays open and shows the one message
        // that is counted below.
        Press(form, "BotOk");
        Press(form, "CheckBoxComa");
        // With the comma as a further separator, "Peak é;2,5;41,25" falls into Peak é, 2, 5, 41
        // and 25. The second press brings back three columns, and the choice made for column 1 is
        // still there.
        EXPECT_EQ(form.Choosers().size(), 5u);
        Press(form, "CheckBoxComa");
        form.Choosers()[2]->ItemIndex = 2;
        Press(form, "BotOk");
    });
    ASSERT_TRUE(TForm_Importar_TXT().Ejecuta("Import", Write("table.csv", table), offered, schema));
    EXPECT_EQ(messages.size(), 1u);
    EXPECT_STREQ(schema.separators, ";");
    EXPECT_EQ(std::pair(schema.fields.Busca(CAMPO_CoordX), schema.fields.Busca(CAMPO_CoordY)),
              std::pair(1, 2));
}

TEST_F(Panels, TheCalendarSelectsDaysAndStepsThroughMonths) {
    TCalendario calendar;
    calendar.Calcula_Rects({0, 0, 280, 300}, false);
    // Presses at one point, lets go at the other and tells the selected days as text, as in
    // "2024-1-1 to 10". Equal points make a click.
    const auto drag = [&](TPointIG from, TPointIG to, bool left = true) {
        bool changed = false;
        calendar.MouseDown(from.x, from.y, left);
        calendar.MouseUp(to.x, to.y, changed);
        TTemps first, last;
        calendar.GetIntervalSelect(first, last);
        return std::string(DString().Dsprintf("%d-%d-%d to %d", first.Anyo, first.Mes, first.Dia, last.Dia));
    };
    // Asks for the rectangle at each call, by row and column, so it follows the latest
    // Calcula_Rects.
    const auto cell = [&](int row, int column) { return calendar.GetRectDia(row, column).Centro(); };
    const TPointIG previous(20, 20), next(260, 20);
    calendar.SetFecha(TTemps(2024, 1, 31, 12, 0, 0));  // this month begins on a Monday
    // February has no 31st, so the day falls back to the 29th, the last of 2024. Going back to
    // January keeps the 29 and doesn't return to 31.
    EXPECT_EQ(drag(next, next), "2024-2-29 to 29");
    EXPECT_EQ(drag(previous, previous), "2024-1-29 to 29");
    // As January begins on a Monday, row 1 shows the last week of December and the 1st stands at
    // row 2, column 0. Row 3 begins with the 8th, so column 2 is the 10th. The drag runs
    // backwards, yet the first day comes out first.
    EXPECT_EQ(drag(cell(3, 2), cell(2, 0)), "2024-1-1 to 10");
    // The right button leaves the selection as it was.
    EXPECT_EQ(drag(cell(2, 3), cell(2, 3), false), "2024-1-1 to 10");
    EXPECT_EQ(drag(cell(1, 6), cell(1, 6)), "2023-12-31 to 31");
    calendar.Calcula_Rects({0, 0, 280, 120}, false);  // a low panel: the days can still be read
    EXPECT_GE(calendar.GetRectDia(1, 0).Alto(), 14);
}

TEST_F(Panels, AWaypointDroppedOnADayGetsItsDate) {
    struct Dated : TestElement {
        using TestElement::TestElement;
        // Only a call with mode 1 stores the day. Calls with another mode are told that a date
        // would be taken, and change nothing.
        bool SetElemTime(TTempsUTC& time, int mode) override { return mode == 1 ? (day = time.Dia) : true; }
        int day = 0;
    } waypoint("waypoint", nullptr, OBJ_Waypoint);
    auto* panel = new TCFrame_Calendario;
    frames->Muestra_Frame(panel, CMD_Calendar);
    auto& frame = dynamic_cast<TFrame_Calendario&>(*panel->GetFrame());
    frame.SetFecha(TTemps(2024, 1, 31, 12, 0, 0));
    // The rectangles have no useful size until the panel is laid out, and the drop is aimed at the
    // centre of one.
    ASSERT_TRUE(WaitUntil([&] { return frame.calendar.GetRectDia(2, 0).Ancho() > 20; }));
    Picture(*panel, "Calendar");
    // The same cell as in the test of the calendar, which is 10 January. The drag gives its place
    // in coordinates of the screen.
    const TPointIG place = frame.PaintBox->ClientToScreenV(frame.calendar.GetRectDia(3, 2).Centro());
    TDragDropDataZKV drag;
    drag.X = place.x, drag.Y = place.y, drag.source = &frame;
    DraggedElement = &waypoint;
    EXPECT_TRUE(panel->DragOver(drag));
    panel->DropFiles(drag);
    EXPECT_EQ(waypoint.day, 10);
}

// A neighbour takes half of its width, so that its controls need more lines.
TEST_F(Panels, AllOfASharedDockCanBeReached) {
    struct Neighbour : TFrameFlotante {
        void Construct() override {}
        void GetTitle(DString& title) override { title = "Neighbour"; }
        int GetDefaultPos() override { return 1; }
        void GetRecomendedSizes(int& width, int& height) override { width = 300, height = 50; }
    };
    auto* panel = new TCFrame_Control_Simulador;
    frames->Muestra_Frame(panel, CMD_Simulator3D);
    const auto* last = panel->frame->GetVCL_control<TCheckBox>("CheckBoxSimCoches");
    // Measures the panel twice, 100 ms apart, so a layout that is still moving doesn't pass. The
    // height must exceed 1, which rules out a panel not yet opened, and the last check box must
    // lie inside.
    const auto isWhole = [&] {  // and at rest
        const wxRect room = panel->GetScreenRect();
        Wait(100);
        return room.height > 1 && room == panel->GetScreenRect() && room.Contains(last->GetScreenRect());
    };
    ASSERT_TRUE(WaitUntil(isWhole));
    const int before = panel->GetSize().y;
    frames->Muestra_Frame(new Neighbour, CMD_LiveData);
    // The window is 900 wide, so less than 500 shows that the neighbour has taken its share. The
    // controls must then fit in the narrower room.
    EXPECT_TRUE(WaitUntil([&] { return panel->GetSize().x < 500 && isWhole(); }));
    Picture(*panel, "Simulator");
    frames->Cierra_Frame_new(frames->Busca(CMD_LiveData));
    // Once the neighbour has gone the panel must return to its former height and not keep the
    // extra lines.
    EXPECT_TRUE(WaitUntil([&] { return panel->GetSize().y == before; }));
}

TEST_F(Panels, IgnoringAWarningRemovesAllOfItsNumber) {
    for (const int number : {99001, 99002, 99001})
        TCFrame_Warnings::Report(*frames, number, DString("warning ") << number);
    auto& frame = dynamic_cast<TFrame_Warnings&>(*frames->Find<TCFrame_Warnings>()->GetFrame());
    // The test selects nothing in the list. The number to be ignored is 99001, which was reported
    // first and last, and both of its lines have to go.
    frame.MenuIgnorarClick(nullptr);
    EXPECT_EQ(wxJoin(frame.ListBoxWarnings->GetStrings(), ','), "warning 99002");
    EXPECT_TRUE(CallbackWarningsVarnoGPS.IsIgnored(99001));
}

TEST_F(Panels, EveryAreaOfThe3DControlHasItsCommand) {
    TViewControl3D control;
    TDibIGrasterizable picture;
    picture.Crea(120, 272);
    // Paints the control over a plain green ground. The scale also decides where the areas lie for
    // the mouse, so a paint comes before the presses that depend on it.
    const auto paint = [&](float screenScale = 1) {
        IDC dc;
        dc.BeginPaint(picture);
        dc.screen_scale = screenScale;
        dc.Borra_Fondo({90, 140, 90});
        control.Pinta(dc);
        dc.EndPaint();
    };
    paint();
    std::map<int, int> pixels;
    // Presses each pixel of the picture in turn and counts how many of them belong to each
    // command.
    for (int y = 0; y < 272; y++)
        for (int x = 0; x < 120; x++) control.MouseDown({x, y}), pixels[control.Pressed()]++;
    EXPECT_EQ(pixels.size(), 13u);  // with none
    for (const auto& [command, count] : pixels) EXPECT_GT(count, 500) << command;

    const TPointIG left(32, 128), right(88, 128);
    // These colours are of the first paint, made before the loop pressed anything.
    const TColorIG leftAtRest = picture.GetPixel(left.x, left.y),
                   rightAtRest = picture.GetPixel(right.x, right.y);
    EXPECT_TRUE(control.MouseDown(left));
    EXPECT_EQ(control.Pressed(), CMD_CursorLeft);
    paint();
    EXPECT_NE(picture.GetPixel(left.x, left.y), leftAtRest);
    EXPECT_EQ(picture.GetPixel(right.x, right.y), rightAtRest);
    EXPECT_TRUE(control.MouseUp(left));
    // This point near the corner belongs to no area.
    EXPECT_FALSE(control.MouseDown({21, 21}));
    paint(2);
    // At scale 2 the left arrow at (32, 128) is found at (64, 256).
    EXPECT_TRUE(control.MouseDown({2 * left.x, 2 * left.y}));
    EXPECT_EQ(control.Pressed(), CMD_CursorLeft);
}

}  // namespace
