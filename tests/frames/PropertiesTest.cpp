/*
 * Checks a table of property rows and the panel that shows an element's fields in it. The first
 * tests drive the table alone: rows are added, closed with Done, painted into a bitmap, and the
 * rectangles that painting leaves behind are then pressed, scrolled or measured. The Properties
 * tests show the panel in a real frame and work it through simulated clicks and keys, then compare
 * the element's values, the rows, the undo list and the messages. Waits stand between these steps
 * because the windows handle events and paint in their own time. A last test writes a small web
 * page and reads it back.
 */
#include "frames/WithPanels.h"

#include <fstream>

#include "base/System.h"
#include "commands/Commands.h"
#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "elements/TCoordsManager.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/FileNameDialog.h"
#include "frames/lists/TPaginaWEBTabla.h"
#include "frames/properties/TCFrame_Propiedades.h"
#include "frames/properties/TForm_Propiedades.h"
#include "frames/properties/TFrame_Propiedades.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoCoord.h"
#include "geo/positions/TPuntoGrados.h"
#include "geo/projections/TListaProyecciones.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "vcl/controls/Buttons.h"
#include "vcl/painting/TPaintBox.h"
#include "waypoints/TGeocache_Visits.h"

// ---- The table alone

class Table : public WithPanels {
protected:
    TPropertyTableZKV t;
    // Adds a row below the ones already there; nivel 0 is the outer level, and a row of level 1
    // belongs to the nearest row of level 0 above it. The parent and next-row links are checked
    // after Done, so the rows go in first.
    void Row(int campo, int nivel, const char* valor = "", bool editable = true) {
        TPropertyItemZKV& f = t.AddItem(nivel);
        f.campo = TEnumCampo(campo);
        f.nombre = "Field";
        f.valor = valor;
        f.hasValue = true;
        f.editable = editable;
    }
    // Painting is also what lays the table out, so the tests call this after a change and before
    // they read rectangles or the height in content.
    void Pinta(int ancho = 300, int alto = 200) {
        IDC dc;
        TDibIGrasterizable dib;
        dib.Crea(ancho, alto);
        dc.width = float(ancho), dc.height = float(alto);
        dc.BeginPaint(dib);
        t.Paint(dc);
        dc.EndPaint();
    }
    // Gives a point inside a zone as it was last painted. A zone that is not named here, such as
    // ZPI_Name, gives the middle of the whole row.
    TPointIG Middle(int fila, EZonasPropertyItem zona) {
        const TPropertyItemZKV& f = t.Items()[fila];
        return (zona == ZPI_Arrow    ? f.arrowRect
                : zona == ZPI_Value  ? f.valueRect
                : zona == ZPI_Delete ? f.deleteRect
                : zona == ZPI_Check  ? f.r_check
                : zona == ZPI_Edit   ? f.editRect
                                     : f.rowRect)
            .Centro();
    }
    // Both calls write to the same accion, so what the press reported is lost and the answer is
    // that of the release.
    int LetGo(const TPointIG& below, const TPointIG& above) {  // the action
        TEnumCampo campo;
        int accion;
        t.MouseDown(below, campo, accion);
        t.MouseUp(above, campo, accion);
        return accion;
    }
};

TEST_F(Table, FoldsGroupsAndPassesOverWhatTheyHide) {
    Pinta();
    // An empty table already counts 12 in its height, and the scrolling test below adds its rows
    // to the same 12.
    EXPECT_EQ(t.content, 12);
    // Rows 2 and 3 stand at level 1 and so belong to row 1. Row 4 is back at level 0, which makes
    // it the next one after row 1: siguiente goes from index 0 to index 3.
    Row(1, 0), Row(2, 1), Row(3, 1), Row(4, 0, "x");
    t.Done();
    Pinta();
    const int folded = t.content;
    EXPECT_EQ(t.Items()[1].padre, &t.Items()[0]);
    EXPECT_EQ(t.Items()[0].siguiente, &t.Items()[3]);
    EXPECT_FALSE(t.Item_Visible(t.Items()[1]));

    TEnumCampo campo;
    int expand;
    // The arrow acts on the press, without waiting for the release: 1 tells that the group was
    // opened, -1 that it was closed.
    EXPECT_TRUE(t.MouseDown(Middle(0, ZPI_Arrow), campo, expand));
    EXPECT_EQ(campo, 1);
    EXPECT_EQ(expand, 1);
    Pinta();
    // Two more rows of 22 make 44, a little over the 40 asked for.
    EXPECT_GT(t.content, folded + 40);
    t.MouseDown(Middle(0, ZPI_Arrow), campo, expand);
    EXPECT_EQ(expand, -1);
    // AP_Fold is reported and not carried out here: the group stays closed, or the next arrow key
    // would stop at row 2 instead of row 4.
    EXPECT_EQ(LetGo(Middle(0, ZPI_Name), Middle(0, ZPI_Name)), AP_Fold);  // as the whole heading does

    EXPECT_TRUE(t.KeyArrow(1));  // over the hidden ones
    EXPECT_EQ(t.GetSelected(), 4);
    // No row follows row 4, so the key is refused and the selection stays.
    EXPECT_FALSE(t.KeyArrow(10));
    EXPECT_EQ(t.GetSelected(), 4);
    // Two rows of 22 and the fixed 12 need 56, more than the 40 given, so there is something to
    // scroll.
    Pinta(300, 40);
    EXPECT_TRUE(t.MouseWheel(1));  // scrolls, and leaves the selection
    EXPECT_GT(t.scroll, 0);
    EXPECT_EQ(t.GetSelected(), 4);
    // Row 3 lies in the closed group, so choosing it by its number has to open the group as well.
    EXPECT_TRUE(t.SetSelected(TEnumCampo(3)));
    EXPECT_TRUE(t.Item_Visible(t.Items()[2]));
    EXPECT_FALSE(t.SetSelected(TEnumCampo(99)));
}

TEST_F(Table, ActsWhereThePressAndTheReleaseMeet) {
    // Row number and index differ by one, which is why the loop below expects fila + 1 as the
    // selected field.
    Row(1, 0, "text"), Row(2, 0), Row(3, 0, "www.example.com", false), Row(4, 0, "secret", false);
    t.Items()[0].deletable = true;
    t.Items()[1].check = 1;
    // Rows 3 and 4 are both links that cannot be edited; row 4 differs in being hidden, and that
    // outweighs the link: its first click gives AP_None.
    t.Items()[2].enlace = t.Items()[3].enlace = true;
    t.Items()[3].hidden = 1;
    t.Done();
    Pinta();
    const struct {
        int fila;
        EZonasPropertyItem zona;
        int accion;
    } cases[] = {{0, ZPI_Delete, AP_Delete}, {0, ZPI_Edit, AP_Edit},    {1, ZPI_Check, AP_Check},
                 {2, ZPI_Value, AP_Link},    {0, ZPI_Value, AP_Choose}, {3, ZPI_Value, AP_None}};
    for (const auto& c : cases) {
        const TPointIG p = Middle(c.fila, c.zona);
        EXPECT_EQ(LetGo(p, p), c.accion) << c.fila << " " << c.zona;
        EXPECT_EQ(t.GetSelected(), c.fila + 1);
        // The four rows end near 100, so a release at y 190 falls on none of them and the press
        // comes to nothing.
        EXPECT_EQ(LetGo(p, {5, 190}), 0);
    }
    EXPECT_EQ(t.Items()[3].GetValue(), "secret");  // the first click has shown it
}

TEST_F(Table, MovesItsSplitterAndGivesLongTextsTwoLines) {
    Row(1, 0, "A text that is much too long to stand beside the name of its field, so it goes below");
    Row(2, 0);
    t.Done();
    t.Resize({0, 0, 300, 200});
    Pinta();
    // More than two plain rows of 22: the name keeps a line and the text gets its own below it.
    EXPECT_GT(t.Items()[0].rowRect.Alto(), 44);
    EXPECT_EQ(t.Items()[1].rowRect.top, t.Items()[0].rowRect.bottom);
    EXPECT_EQ(t.Items()[1].rowRect.Alto(), 22);
    TEnumCampo campo;
    int n;
    // Without a button down, n tells whether the pointer is over the splitter, which starts in the
    // middle: 150 of 300.
    t.MouseMove({150, 100}, false, n);
    EXPECT_EQ(n, 1);
    t.MouseDown({150, 100}, campo, n);
    // The splitter follows the pointer but stops 20 short of either edge: -50 becomes 20, 500
    // becomes 280, and 120 is kept. Values begin 2 to the right of it, so the last case gives 122.
    for (const auto& [a, stays] : {std::pair{-50, 20}, {500, 280}, {120, 120}}) {
        EXPECT_TRUE(t.MouseMove({a, 100}, true, n));
        Pinta();
        EXPECT_EQ(t.Items()[1].valueRect.left, stays + 2);
    }
    t.MouseUp({120, 100}, campo, n);
    // With 301 characters the hint comes back empty. The text "before" is there to show that
    // DoShowHint overwrites its argument and doesn't just leave it alone.
    t.Items()[1].hint = std::string(301, 'x').c_str();
    DString hint = "before";
    t.MouseMove({30, t.Items()[1].rowRect.Centro().y}, false, n);
    t.DoShowHint(hint);
    EXPECT_EQ(hint, "");
}

TEST_F(Table, ShowsLongNamesWhole) {
    for (const bool tick : {true, false}) {
        Row(1, 0, "1234567.8 km/h", false);
        TPropertyItemZKV& row = t.Items()[t.Items().Numero() - 1];
        row.nombre = tick ? "Keep drawn points in view" : "Average speed in movement";
        // The bool becomes 1 or 0, so the first row has a tick box and the second has none; the
        // two share their width differently.
        row.check = tick;
    }
    t.Done();
    t.Resize({0, 0, 300, 200});
    Pinta();
    for (const TPropertyItemZKV& row : t.Items()) EXPECT_FALSE(row.name_cut);
    // However long the name is, the tick box has to stay inside the 300 of the table, where it can
    // be clicked.
    EXPECT_GT(t.Items()[0].r_check.right, 0);
    EXPECT_LT(t.Items()[0].r_check.right, 300);
    EXPECT_GT(t.Items()[1].rowRect.Alto(), 22);

    for (TPropertyItemZKV& row : t.Items()) row.nombre << " and everything else that is near its edge";
    // A row with a painter of its own, here one that draws nothing, must still grow with its name.
    t.Items()[1].paint = [](auto&&...) {};
    Pinta();
    for (const TPropertyItemZKV& row : t.Items()) {
        EXPECT_FALSE(row.name_cut);
        EXPECT_GT(row.rowRect.Alto(), 2 * 16);
    }
    EXPECT_LT(t.Items()[0].r_check.right, 300);
}

TEST_F(Table, ScrollsWithKeysThatComeFasterThanPaintings) {
    for (int i = 1; i <= 20; i++) Row(i, 0);
    t.Done();
    t.SetSelected(TEnumCampo(1));
    Pinta(300, 100);
    // No painting comes between these keys, so the table can't rely on rectangles from the last
    // painting to know where the next row lies.
    for (int i = 0; i < 10; i++) t.KeyArrow(1);
    // Ten keys lead from row 1 to row 11, whose bottom is at 12 + 11 * 22 = 254. With 100 in view
    // the scroll must be 154.
    EXPECT_EQ(t.scroll, 12 + 11 * 22 - 100);  // eleven rows below the frame's edge
}

// A click gives it the keys before it chooses a row.
TEST_F(Table, StaysWhereItWasScrolledToWhenItGetsTheKeys) {
    for (int i = 1; i <= 20; i++) Row(i, 0);
    t.Done();
    Pinta(300, 100);
    t.MouseWheel(1);
    // Painted again so that the rectangles follow the new scroll before a row is chosen by them.
    Pinta(300, 100);
    const int scroll = t.scroll;
    ASSERT_GT(scroll, 0);
    EXPECT_TRUE(t.SelectFirst());
    EXPECT_EQ(t.scroll, scroll);
    // The first row means the first that is wholly in view, not row 1: its top is not cut off, and
    // there is less than one row's height above it. So nothing has to scroll to show it.
    EXPECT_GE(t.Selected()->rowRect.top, 0);
    EXPECT_LT(t.Selected()->rowRect.top, t.Selected()->rowRect.Alto());
}

// ---- The panel

class Properties : public WithPanels {
protected:
    TCFrame_Propiedades* panel = nullptr;
    FieldsElement* e = nullptr;
    // The numbers that Campo gave to the fields in SetUp; they serve as keys both for the
    // element's values and for the rows of the table.
    int color, texto, si, percentage, fecha, lista, memo, icono, button;

    void SetUp() override {
        WithPanels::SetUp();
        e = &all->Nuevo("Morning ride.trk");
        all->Nuevo("Evening ride.trk");
        texto = e->Campo("Author", MAG_None, 0, "Ann");
        si = e->Campo("Shown", MAG_Boolean, 1, "Yes");
        color = e->Campo("Colour", MAG_Color, 0x0000FF, "255");
        const int grupo = e->Campo("More", MAG_GroupField, 0, "");
        percentage = e->Campo("Opacity", MAG_Percentage, 40, "40", grupo);
        // Dates are held as seconds from 1970: 365 days of 86400 seconds end that year and give 1
        // January 1971.
        fecha = e->Campo("Day", MAG_Date, 86400 * 365.0, "1971-01-01", grupo);
        memo = e->Campo("Notes", MAG_Memo, 0, "Along the river, then up to the old mill and back", grupo);
        lista = e->Campo("Fill", MAG_FillStyle, 3, "bsVertical", grupo);
        icono = e->Campo("Symbol", MAG_Icon, 0, "dot");
        button = e->Campo("Measure again", MAG_CommandField, 0, "");
        // The list of open groups holds field numbers with a comma after them. It is set before
        // Init, so the fields inside "More" have rows on the screen that the tests can click.
        Config->Campos.Campos_Expandidos_Props = (std::to_string(grupo) + ",").c_str();
        panel = new TCFrame_Propiedades;
        panel->Init(e, nullptr, false);
        ASSERT_TRUE(frames->Muestra_Frame(panel, 151));
        Wait(200);
    }
    TPaintBox& Box() { return *panel->frame->GetVCL_control<TPaintBox>("PaintBoxProps"); }
    // Searches the table at the time of the call, so ask again after a change instead of keeping
    // the reference. A missing row throws, which ends the test there.
    const TPropertyItemZKV& Row(int campo) {
        for (const TPropertyItemZKV& f : panel->table.Items())
            if (f.campo == campo) return f;
        throw std::runtime_error("no such row");
    }
    // Clicks where the row was last painted: the row must be in view, and a panel that has just
    // been given another element needs a Wait first.
    void ClickRow(const TRectIG& r) { Click(Box(), r.Centro().x, r.Centro().y); }
    void EditInPlace(int campo) { ClickRow(Row(campo).editRect); }
};

TEST_F(Properties, ShowsAllFieldsAndChangesThemWithTheMouse) {
    Foto("properties");
    // The ten calls of Campo in SetUp, with the group and the command counted as rows too.
    EXPECT_EQ(panel->table.Items().Numero(), 10);
    EXPECT_EQ(panel->nav.nombre, "Morning ride.trk");
    ClickRow(Row(si).r_check);
    EXPECT_EQ((*e)[si].valor, 0);
    // A check of 1 is a ticked box and 2 an empty one; 0 would mean that the row has no box.
    EXPECT_EQ(Row(si).check, 2);
    ClickRow(Row(button).editRect);
    EXPECT_TRUE(commands.empty());  // it names no command
    // Goes to the next element of the list, and the selection of the document has to go along.
    panel->BotDerClick();
    EXPECT_EQ(panel->elemento, &all->hijos[1]);
    EXPECT_EQ(datos->selected, &all->hijos[1]);
    panel->BotDerClick();  // the last one
    EXPECT_EQ(panel->elemento, &all->hijos[1]);
}

TEST_F(Properties, EditsTextsInPlace) {
    EditInPlace(texto);
    ASSERT_TRUE(panel->editor.IsActive());
    Foto("edit-text");
    // The old "Ann" is gone without being deleted, so the editor must open with its text selected.
    Keys("bob\n");
    EXPECT_FALSE(panel->editor.IsActive());
    EXPECT_STREQ((*e)[texto].texto, "bob");
    EXPECT_STREQ(Row(texto).valor, "bob");
    EXPECT_EQ(datos->undo.Numero(), 1);

    EditInPlace(texto);  // unchanged: nothing is written
    Keys("\n");
    EditInPlace(texto);
    Keys("lost\x1b");
    EXPECT_FALSE(panel->editor.IsActive());
    // The count is still that of "bob": neither Return on an unchanged text nor Escape reaches the
    // element.
    EXPECT_EQ(e->changes, 1);

    EditInPlace(memo);
    Keys("\n\n");  // to leave it, as a text of one line
    panel->EndEditors();
    EXPECT_EQ(e->changes, 1);
    EditInPlace(memo);
    // Kept for the second edit of the notes further down, so the editor has to use the same
    // control for both.
    auto* const text = dynamic_cast<wxTextCtrl*>(wxWindow::FindFocus());
    ASSERT_TRUE(text);
    // These pieces and the line break need more lines than the row had, so the control must grow
    // as one types. The two checks below compare the top of the first character and the bottom of
    // the last line with its bounds.
    for (const char* more : {" by the other bank", " where the ferry", " lands at noon", "\n", "and rain"})
        Keys(more);
    Foto("edit-notes");
    EXPECT_GE(text->PositionToCoords(0).y, 0);  // all of it is in sight
    EXPECT_LE(text->PositionToCoords(text->GetLastPosition()).y + text->GetCharHeight(), text->GetSize().y);
    Keys("\x1b");
    EXPECT_EQ(e->changes, 1);
    ClickRow(Row(memo).rowRect);
    Keys("s");
    EXPECT_TRUE(text->GetValue().EndsWith("mill and backs"));  // typed on its row, it goes on
    Keys("\x1b");

    ClickRow(Row(texto).rowRect);
    // Sent straight to the box, which lets the test set the modifiers by hand. Ctrl alone is a
    // shortcut and must not open the editor; Ctrl with Alt is how some keyboards type a letter.
    wxKeyEvent letter(wxEVT_CHAR);
    letter.m_uniChar = L'Ł';
    letter.SetControlDown(true);  // with Alt: AltGr
    Box().HandleWindowEvent(letter);
    EXPECT_FALSE(panel->editor.IsActive());
    letter.SetAltDown(true);
    Box().HandleWindowEvent(letter);
    Keys("-1\n");
    EXPECT_STREQ((*e)[texto].texto, "Ł-1");
    // On a row of one line the typed letter replaces the old text, whereas in the notes above it
    // was added at the end.
    Keys("c\n");  // typed on the row
    EXPECT_STREQ((*e)[texto].texto, "c");
    // The element now turns the change down with this message: both its value and the row must go
    // on showing "c".
    e->refusal = "Not that name";
    Keys("d\n");
    EXPECT_STREQ((*e)[texto].texto, "c");
    EXPECT_EQ(messages, std::vector<std::string>{"Not that name"});
    EXPECT_STREQ(Row(texto).valor, "c");
    e->refusal = "";
    EditInPlace(texto);  // what was typed is there again, to be mended
    // Moves behind the "d" that was refused, so that the "e" is added and doesn't replace a
    // selected text.
    wxUIActionSimulator().Char(WXK_END);
    Keys("e\n");
    EXPECT_STREQ((*e)[texto].texto, "de");

    // A local that the panel will point to, so the panel must be given e again before this test
    // ends.
    TVolGPS flight;
    flight.registro_g = "GABC";  // signed by its logger
    messages.clear();
    panel->Init(&flight, nullptr, false);
    Wait(100);
    ClickRow(Row(CAMPO_TrackGroupGeneral).rowRect);  // opens it
    ClickRow(Row(CAMPO_TrackTitle).rowRect);
    // The question comes with the first letter, and that letter must survive it: "n" and then
    // "oon" make "noon", with no second question at the end.
    Keys("n");
    EXPECT_EQ(messages.size(), 1u);  // before there is a text that No would throw away
    Keys("oon\n");
    EXPECT_EQ(messages.size(), 1u);
    EXPECT_STREQ(flight.nombre_corto, "noon");
    // Set again so that the next edit has a reason to ask.
    flight.registro_g = "GABC";
    // The last argument is the letter that opened the editor, so "M" followed by "oon" gives
    // "Moon".
    panel->editor.Activate({10, 10, 200, 30}, &flight, CAMPO_TrackStartingPlace, Box(), nullptr, 'M');
    Keys("oon\n");  // in a list where one may also type
    EXPECT_EQ(messages.size(), 2u);
    EXPECT_STREQ(flight.despegue, "Moon");
    TVolGPS other;
    TElementoGPSMultipleProps both;
    for (TVolGPS* one : {&flight, &other}) one->registro_g = "GABC", both.elems.Anyade(one);
    EXPECT_TRUE(TPropertyEditorZKV::Verifica_Elem_Modificable(&both, CAMPO_TrackPilot));
    EXPECT_EQ(messages.size(), 3u);  // one question for both
    // The flights and the group of both are locals of this test; the panel must let go of them
    // first.
    panel->Init(e, nullptr, false);
}

TEST_F(Properties, ChoosesFromListsAndSliders) {
    EditInPlace(color);
    Foto("edit-colour");
    Keys("\x1b");  // closes the list, and nothing is being chosen any more
    EXPECT_FALSE(panel->editor.IsActive());
    EXPECT_TRUE(Box().HasFocus());
    EditInPlace(color);
    Wait(200);
    const TRectIG row = Row(color).rowRect;
    // Five from the left edge is over the name, so this click falls on the same row but outside
    // its editor.
    Click(Box(), row.left + 5, row.Centro().y);  // beside the list
    EXPECT_FALSE(panel->editor.IsActive());
    EXPECT_TRUE(Box().HasFocus());
    EditInPlace(color);
    wxUIActionSimulator keyboard;
    keyboard.Char(WXK_UP, wxMOD_ALT);  // only closes the list
    Wait(200);
    EXPECT_TRUE(panel->editor.IsActive());
    keyboard.Char(WXK_TAB);
    Wait(200);
    EXPECT_FALSE(panel->editor.IsActive());
    EXPECT_TRUE(Box().HasFocus());
    // Opening and leaving the list in three ways, by Escape, by a click and by Tab, has written
    // nothing.
    EXPECT_EQ(e->changes, 0);
    EditInPlace(lista);
    Wait(200);
    Foto("edit-fill");
    // One step down from the value 3 gives 4. The stored text also changes to the name that the
    // list uses.
    keyboard.Char(WXK_DOWN);
    Wait();
    keyboard.Char(WXK_RETURN);
    Wait(200);
    panel->EndEditors();
    EXPECT_STREQ((*e)[lista].texto, "Falling lines");
    EXPECT_EQ((*e)[lista].valor, 4);
    EditInPlace(icono);
    Wait(200);
    Foto("edit-icon");
    // In the list of symbols a letter goes to a name that begins with it. The check compares that
    // one letter, so it holds whichever such symbol comes first.
    Keys("f\n");
    Wait(200);
    panel->EndEditors();
    EXPECT_STREQ(TStringNomFitx((*e)[icono].texto).nom_fitx_sinext().SubString(0, 1), "f");
    EditInPlace(percentage);
    Foto("edit-slider");
    keyboard.Char(WXK_RIGHT);
    Wait();
    // The slider writes while it is moved, so the value is there before the editor has ended.
    EXPECT_GT((*e)[percentage].valor, 40);
    EditInPlace(fecha);
    Foto("edit-date");
    panel->EndEditors();
}

TEST_F(Properties, IsUsedWithoutAMouse) {
    wxUIActionSimulator keyboard;
    // Presses the key as often as asked and returns the field selected afterwards, so one line can
    // both move and check.
    const auto press = [&](int key, int times = 1) {
        while (times--) keyboard.Char(key), Wait(60);
        return panel->GetSelCampo();
    };
    Box().SetFocus();
    Wait(200);
    Foto("keys");
    EXPECT_EQ(panel->GetSelCampo(), texto);  // the first row, as the keys go there
    // Three steps down from the author pass the tick box and the colour and reach the group. Its
    // number is local to SetUp, hence the way through the parent of the notes.
    EXPECT_EQ(press(WXK_DOWN, 3), Row(memo).padre->campo);
    EXPECT_EQ(press(WXK_LEFT), Row(memo).padre->campo);  // it closes the group
    EXPECT_FALSE(panel->table.Item_Visible(Row(memo)));
    // The four rows of the closed group are passed over, downwards here and upwards in the next
    // line.
    EXPECT_EQ(press(WXK_DOWN), icono);
    EXPECT_EQ(press(WXK_UP), Row(memo).padre->campo);
    press(WXK_RETURN);
    EXPECT_TRUE(panel->table.Item_Visible(Row(memo)));
    EXPECT_EQ(press(WXK_PAGEDOWN), button);
    EXPECT_EQ(press(WXK_DOWN), button);
    EXPECT_TRUE(Box().HasFocus());
    EXPECT_EQ(press(WXK_PAGEUP), texto);
    press(WXK_DOWN);
    press(WXK_SPACE);
    // Space does to the second row what a click on its tick box does: 1 becomes 0.
    EXPECT_EQ((*e)[si].valor, 0);
}

// What a slider or a date does until it ends is one step of undo.
TEST_F(Properties, ReturnKeepsAndEscapeGivesBack) {
    wxUIActionSimulator keyboard;
    const auto press = [&](int key, int modifiers = 0) { keyboard.Char(key, modifiers), Wait(60); };
    EditInPlace(percentage);
    press(WXK_RIGHT);
    // The undo step is there as soon as the slider has moved, not first when it ends.
    EXPECT_EQ(datos->undo.Numero(), 1);
    press(WXK_LEFT);
    press(WXK_RETURN);
    // Right and then left bring 40 back, so the step is taken out again and Undo won't have an
    // empty step to go through.
    EXPECT_EQ(datos->undo.Numero(), 0);  // it stands where it stood
    const double day = (*e)[fecha].valor;
    // The same edits run twice: Escape must bring back the old value and leave no step, Return
    // must keep the new one and leave exactly one. The flag kept stands for both results.
    for (const int end : {WXK_ESCAPE, WXK_RETURN}) {
        const bool kept = end == WXK_RETURN;
        EditInPlace(percentage);
        for (int i = 0; i < 3; i++) press(WXK_RIGHT);
        EXPECT_GT((*e)[percentage].valor, 42);
        press(end);
        EXPECT_FALSE(panel->editor.IsActive());
        EXPECT_EQ((*e)[percentage].valor > 42, kept);
        // The bool counts as 0 or 1. Undoing what is left then returns the slider to 40 for the
        // date and for the second round.
        EXPECT_EQ(datos->undo.Numero(), kept);
        while (datos->undo.Numero()) datos->undo.Undo();

        EditInPlace(fecha);
        // Selects the whole date, so that what is typed replaces it.
        press('A', wxMOD_CONTROL);
        for (const char c : std::string("05-03-2024")) press(c);
        Foto("edit-date");
        press(end);
        EXPECT_FALSE(panel->editor.IsActive());
        TTemps date((*e)[fecha].valor);
        // The date is typed with the day first, so 05-03 is March; given back, it is January 1971
        // again.
        EXPECT_EQ(date.Mes, kept ? 3 : 1);
        EXPECT_EQ((*e)[fecha].valor == day, !kept);
        EXPECT_EQ(datos->undo.Numero(), kept);
        while (datos->undo.Numero()) datos->undo.Undo();
    }
}

TEST_F(Properties, TellsWhatIsNoNumberAndNoDate) {
    const int width = e->Campo("Width", MAG_Counter, 3, "3");
    const int radius = e->Campo("Radius", MAG_Radio, 20, "20 m");
    // The two fields were added after the panel was filled; without this they would have no rows
    // to click.
    panel->Actu_Propiedades();
    Wait(200);
    wxUIActionSimulator keyboard;
    // Replaces the text of a field key by key, leaves it with Tab, and returns how many messages
    // that brought.
    const auto type = [&](int field, const char* text) {
        const size_t before = messages.size();
        const TValCampo old = (*e)[field];
        EditInPlace(field);
        keyboard.Char('A', wxMOD_CONTROL), Wait(60);
        for (; *text; text++) keyboard.Char(*text), Wait(60);
        EXPECT_EQ((*e)[field].valor, old.valor);  // nothing is written before the end
        keyboard.Char(WXK_TAB), Wait(200);
        return messages.size() - before;
    };
    // Letters, a number that mixes point and comma, and a day that February doesn't have: one
    // message for each, and the element is not touched.
    for (const auto& [field, wrong] : {std::pair{width, "ab"}, {width, "1.234,5"}, {fecha, "31-02-2024"}}) {
        EXPECT_EQ(type(field, wrong), 1) << wrong;
        EXPECT_EQ(e->changes, 0) << wrong;
    }
    EXPECT_EQ(type(fecha, ""), 0);  // told once only
    // The comma is taken as the decimal sign, so this is 2.5.
    EXPECT_EQ(type(width, "2,5"), 0);
    EXPECT_EQ((*e)[width].valor, 2.5);
    EXPECT_EQ(type(radius, "1,5 km"), 0);
    // The unit that was typed counts: 1.5 km are stored as 1500 metres.
    EXPECT_EQ((*e)[radius].valor, 1500);  // metres are shown
    // The year 96 is read as 1996, a leap year, so the 29th of February exists.
    EXPECT_EQ(type(fecha, "29-02-96"), 0);
    EXPECT_EQ(TTemps((*e)[fecha].valor).Anyo, 1996);
}

TEST_F(Properties, AsksForFiles) {
    const int fichero = e->Campo("Polar", MAG_FileName, 0, "/data/old.pol");
    panel->Actu_Propiedades();
    Wait();
    EXPECT_STREQ(Row(fichero).GetValue(), "old.pol");
    // Answers in place of the file dialog. It has to stay until the click has been dealt with, and
    // is then removed so that it can't answer for another test.
    NomArchivos_SetCallbackFileOpen([](TOpenFileNameVarno& d) {
        d.accepted = true;
        d.chosen = "/data/new.pol";
    });
    EditInPlace(fichero);
    NomArchivos_SetCallbackFileOpen({});
    EXPECT_STREQ((*e)[fichero].texto, "/data/new.pol");
    // The row shows the bare file name but keeps the whole path beside it.
    EXPECT_STREQ(Row(fichero).fullText, "/data/new.pol");
}

TEST_F(Properties, ADigitTypedOnACoordinateDoesNotVanishInItsDialog) {
    const int latitude = e->Campo("Latitude", MAG_AngleCoordinate, 41, "41");
    int opened = 0;
    // Counts its calls and returns false, so the dialog is taken as cancelled and the coordinate
    // stays as it is.
    const auto dialog = [&](TElementoGPS&, TEnumCampo, TValCampo&) { return opened++, false; };
    // Dialogs is shared by all editors, and the new entry refers to a local of this test, so the
    // old table must be put back at the end.
    const auto others = std::exchange(TPropertyEditorZKV::Dialogs, {{MAG_AngleCoordinate, dialog}});
    panel->Actu_Propiedades();
    Wait();
    ClickRow(Row(latitude).valueRect);
    // The click that selects the row may have opened the dialog already; what counts is what the
    // keys do from here on.
    opened = 0;
    Keys("4");
    EXPECT_EQ(opened, 0);
    Keys("\n");
    EXPECT_EQ(opened, 1);
    TPropertyEditorZKV::Dialogs = others;
}

TEST_F(Properties, EditsGoOnAfterOneThatThrew) {
    TPropertyEditorZKV& editor = panel->editor;
    const auto told = std::exchange(editor.onChange, [] { throw std::runtime_error("a panel failed"); });
    // The exception must reach the caller and still leave the editor ready for another edit; a
    // mark of "busy" left behind would block the next call.
    EXPECT_THROW(editor.PasteStr(*e, TEnumCampo(texto), "Bea"), std::runtime_error);
    editor.onChange = told;
    editor.PasteStr(*e, TEnumCampo(texto), "Cid");
    EXPECT_STREQ((*e)[texto].texto, "Cid");
}

TEST_F(Properties, CopiesPastesAndForgetsWhatIsDeleted) {
    ClickRow(Row(texto).valueRect);
    // The panel's commands are its own once it has the keys.
    EXPECT_TRUE(WaitUntil([&] { return panel->GetCommandState(1910, nullptr) > 0; }));
    // 1910 copies the value of the selected row, and 1908 below pastes the clipboard into it.
    EXPECT_TRUE(panel->Ejecuta_Comanda(1910, nullptr));
    DString copied;
    Clipboard_GetTextBuf(copied);
    EXPECT_EQ(copied, "Ann");
    Clipboard_SetTextBuf("12.5 km");
    EXPECT_TRUE(panel->Ejecuta_Comanda(1908, nullptr));
    EXPECT_STREQ((*e)[texto].texto, "12.5 km");
    all->hijos.EliminaP(e);
    // Tells the panels that the list has changed. By then the panel must have dropped both its
    // rows and its pointer to the removed element.
    datos->Modificado_Objetos(false, nullptr);
    EXPECT_EQ(panel->table.Items().Numero(), 0);
    EXPECT_EQ(panel->elemento, nullptr);
}

TEST_F(Properties, KeepsTheEditorOverItsValue) {
    EditInPlace(texto);
    const wxSize side = panel->frame->GetSize();
    // A wider frame moves the splitter and with it the value, so an open editor has to be placed
    // again.
    panel->frame->SetSize(side + wxSize(80, 0));
    Wait(200);
    const wxWindow* editor = Box().GetChildren().front();
    EXPECT_EQ(editor->GetPosition().x, Row(texto).valueRect.left);
}

// A place that is changed where it stands, and commands of its own.
class PlaceElement : public FieldsElement {
public:
    using FieldsElement::FieldsElement;
    // Longitude comes first here, then latitude and altitude: 1 east, 40 north, 1200 high.
    TPuntoCoord place{TPuntoGrados(1, 40, 1200)};
    // Clonate is const, so this must be mutable to note the latitude at the time of the copy. It
    // shows whether the copy for undo is made before the place is changed.
    mutable double copiedLat = 0;
    bool Clonate(TParamsClonate& p) const override {
        copiedLat = place.Lat();
        return FieldsElement::Clonate(p);
    }
    int SetMenuPopup(TVectorComandas& commands, EFlagsContextMenuElemGPS, int) override {
        return commands.Anyade_Comanda(2617), 1;
    }
};

// A line between two places, each with rows of its own.
class LineElement : public FieldsElement {
public:
    using FieldsElement::FieldsElement;
    TPuntoCoord ends[2] = {TPuntoCoord(TPuntoGrados(1, 40)), TPuntoCoord(TPuntoGrados(2, 41))};
    // The position of the field among campos picks the end, so a line needs its two fields in the
    // order of ends. The element returned comes from a shared manager, not from one that the line
    // owns.
    TElementoGPS* Retorna_Val_Campo_Elemento(TEnumCampo field) override {
        return TCoordsManager::GetGlobalCoordsManager(ends[campos.Busca(field)], this, true, false);
    }
};

class CacheElement : public FieldsElement {
public:
    using FieldsElement::FieldsElement;
    bool Hay_Lista_Campo(TEnumCampo) override { return true; }
    // The field offers the list of visit results, so its editor is a list and not a plain text.
    bool Get_Lista_Campo(IDCcoord*, TEnumCampo, VectorP<TValCampo>& choices) override {
        return TGeocache_Visits::GetListaStatus(choices), true;
    }
};

TEST_F(Properties, AVisitMayEndAsTheLastOneDid) {
    auto* cache = new CacheElement("GC1", all, OBJ_Waypoint);
    all->hijos.Anyade(cache);
    cache->campos.Anyade(CAMPO_WaypointVisit);
    cache->values[CAMPO_WaypointVisit] = TValCampo(0, "Found it", nullptr);
    panel->ReInit(cache);
    Wait(200);
    EditInPlace(CAMPO_WaypointVisit);
    Wait(200);
    wxUIActionSimulator keyboard;
    keyboard.Char(WXK_DOWN);
    Wait();
    keyboard.Char(WXK_RETURN);
    Wait(200);
    panel->EndEditors();
    // The chosen text equals the one that was already there, and still it has to reach the element
    // as a change.
    EXPECT_EQ(cache->changes, 1);
    EXPECT_STREQ((*cache)[CAMPO_WaypointVisit].texto, "Found it");
}

TEST_F(Properties, GoOnWithTheTrackThatIsBeingRecorded) {
    TVolGPS trip;
    trip.datos_movil = e;
    panel->Init(&trip, nullptr, false);
    Wait(100);
    ClickRow(Row(CAMPO_TrackGroupGeneral).rowRect);  // opens it
    // Set behind the panel's back, as no editor is involved; NewPosition is what makes the row
    // read it again.
    trip.nombre_corto = "noon";
    panel->NewPosition();
    EXPECT_STREQ(Row(CAMPO_TrackTitle).valor, "noon");
    panel->Init(e, nullptr, false);
}

TEST_F(Properties, MovesAnElementToAPastedPosition) {
    constexpr auto kPosition = TEnumCampo(705);
    auto* s = new PlaceElement("Spring", all, OBJ_Waypoint);
    all->hijos.Anyade(s);
    s->campos.Anyade(kPosition);
    s->values[kPosition].texto = "there";
    // The value carries a pointer to the place itself, so a paste changes the element's own
    // member.
    s->values[kPosition].objeto = &s->place;
    panel->ReInit(s);
    Wait(200);
    ClickRow(Row(kPosition).valueRect);
    Clipboard_SetTextBuf("nowhere");
    // The command counts as handled although the text is no position; it just changes nothing and
    // leaves no undo step.
    EXPECT_TRUE(panel->Ejecuta_Comanda(1908, nullptr));
    EXPECT_EQ(datos->undo.Numero(), 0);
    // Pasted text has the latitude first, the other way round from TPuntoGrados. It has no
    // altitude, so the 1200 must stay.
    Clipboard_SetTextBuf("41.5, 2.25");
    EXPECT_TRUE(panel->Ejecuta_Comanda(1908, nullptr));
    EXPECT_NEAR(s->place.Lat(), 41.5, 1e-6);
    EXPECT_NEAR(s->place.Lon(), 2.25, 1e-6);
    EXPECT_EQ(s->place.alt, 1200);
    EXPECT_TRUE(s->Modificado());
    EXPECT_EQ(datos->undo.Numero(), 1);
    EXPECT_NEAR(s->copiedLat, 40, 1e-6);  // what undo brings back

    // Builds the context menu of the panel's frame and tells whether a command is in it.
    const auto offers = [&](int command) {
        TVectorComandas commands;
        panel->frame->Carga_Menu_Popup(commands);
        return commands.Busca(TComandasVarnoGPS(command)) >= 0;
    };
    datos->selected = e;  // another one: its commands would hit that
    EXPECT_TRUE(offers(1908));
    // Pasting belongs to the panel and stays in the menu, but the element's own command is left
    // out while another element is selected.
    EXPECT_FALSE(offers(2617));
    datos->selected = s;
    EXPECT_TRUE(offers(2617));
}

TEST_F(Properties, APositionIsTypedWhereItStandsAlsoWithAnotherWindowOpen) {
    DString error;
    ASSERT_TRUE(Datums->Lee(error) && ListaProyecciones->Init(error)) << error.c_str();
    LineElement shown("shown", all), edited("edited", all);
    for (LineElement* line : {&shown, &edited})
        for (const char* end : {"From", "To"}) line->Campo(end, MAG_None, 0, "");
    TForm_Propiedades window(edited, nullptr);
    // The panel fills its rows after the window has, so a shared coordinates manager was last used
    // for the other line. The edits below go to the window's rows and must still change the line
    // that is edited.
    panel->Init(&shown, nullptr, true);
    int typed = 0;
    for (const TPropertyItemZKV& row : window.properties->table.Items())
        if (row.campo == CAMPO_CoordLatitude)
            panel->editor.PasteStr(*row.elemento, row.campo, typed++ ? "51 N" : "50 N");
    EXPECT_EQ(typed, 2);
    EXPECT_NEAR(edited.ends[0].Lat(), 50, 1e-6);
    EXPECT_NEAR(edited.ends[1].Lat(), 51, 1e-6);
    EXPECT_NEAR(shown.ends[0].Lat(), 40, 1e-6);
    EXPECT_NEAR(shown.ends[1].Lat(), 41, 1e-6);
    // Both lines are locals, so the panel goes back to e; then the shared list of projections is
    // emptied again.
    panel->Init(e, nullptr, false);
    ListaProyecciones->Vacia();
}

TEST_F(Properties, ShowsSeveralElementsAtOnce) {
    FieldsElement& otro = all->Nuevo("Third.trk");
    // With the same fields and values, the two elements can share their rows until one of them is
    // changed.
    otro.campos = e->campos;
    otro.values = e->values;
    datos->selection.elems.Anyade(e);
    datos->selection.elems.Anyade(&otro);
    panel->Set_Seleccionado(datos->selection, -1);
    Foto("properties-two");
    EditInPlace(texto);
    Keys("both\n");
    EXPECT_STREQ((*e)[texto].texto, "both");
    EXPECT_STREQ(otro[texto].texto, "both");

    EXPECT_TRUE(Row(icono).hasValue);
    otro.values[icono].texto = "flag";
    panel->Actu_Propiedades();
    EXPECT_FALSE(Row(icono).hasValue);  // the picture of the first would say that both have it

    const auto chooseTheNext = [&] {
        EditInPlace(lista);
        Wait(200);
        for (const int key : {WXK_DOWN, WXK_RETURN}) wxUIActionSimulator().Char(key), Wait(200);
        panel->EndEditors();
        return (*e)[lista].valor;
    };
    // An empty value makes the two differ, so the list opens with nothing chosen and one step down
    // takes its first entry. If it began at the value of e, the second round would end one entry
    // further than the first.
    otro.values[lista] = {};
    const float first = chooseTheNext();
    otro.values[lista] = {};
    EXPECT_EQ(chooseTheNext(), first);  // they differ: none is chosen, and both may get what the first has
    EXPECT_EQ(otro[lista].valor, first);

    datos->selection.elems.Vacia();
    panel->NothingSelected();
    EXPECT_EQ(panel->GetMainElem(), nullptr);
}

TEST_F(Properties, AsksInADialogUntilTheElementIsComplete) {
    e->invalid = "It needs a place";
    // Searches the open windows for the dialog, since Ejecuta creates it and the test has no
    // pointer to it.
    const auto ok = [] {
        for (wxWindow* w : wxTopLevelWindows)
            if (auto* f = dynamic_cast<TForm_Propiedades*>(w)) PressAt(*f->GetVCL_control<TButton>("BotOk"));
    };
    // Queued before Ejecuta, which doesn't return until the dialog closes. The first OK is refused
    // with the message and leaves the dialog open; once the element is valid, Return closes it.
    Later([&] {
        Foto("dialog");
        ok();
        EXPECT_EQ(messages, std::vector<std::string>{"It needs a place"});
        e->invalid = "";
        Later([] { wxUIActionSimulator().Char(WXK_RETURN); });  // no row is edited: it means OK
    });
    EXPECT_TRUE(TForm_Propiedades::Ejecuta(*e, nullptr));
}

TEST(WebPage, HoldsOneTable) {
    // The process number keeps test runs at the same time from writing to one file.
    const std::string file = testing::TempDir() + "one-table-" + std::to_string(getpid()) + ".html";
    TPaginaWEBTabla page("A < B", file.c_str());
    // The widths are shares of their sum: 30 of 40 gives 75% and 10 of 40 gives 25%.
    page.Anyade_Header("Name", 30);
    page.Anyade_Header("Value", 10);
    // A line with one text for two columns: the second cell is filled with a blank, as the third
    // part below expects.
    page.Anyade_Linea_Tabla("one");
    page.Anyade_Item_Tabla("Sea");
    // The lowest byte is red, so 0xFF8000 has red 00, green 80 and blue FF and is written as
    // #0080FF.
    page.AddColour(0xFF8000);
    page.Fin_Linea();
    page.Termina_Fichero();
    DString error;
    ASSERT_TRUE(page.Guarda(error));
    std::string texto;
    // The page holds no zero byte, so reading up to one takes in the whole file.
    std::getline(std::ifstream(file), texto, '\0');
    // Removed before the checks, so a failing one leaves no file behind.
    std::filesystem::remove(file);
    for (const char* part :
         {"<title>A &lt; B</title>\r\n", "   <td width=\"75%\">&nbsp;Name</td>\r\n",
          "<tr>\r\n   <td width=\"75%\">&nbsp;one</td>\r\n   <td width=\"25%\">&nbsp;</td>",
          "background:#0080FF", "</span> #0080FF</td>", "</table>\r\n</body>\r\n</html>\r\n"})
        EXPECT_NE(texto.find(part), texto.npos) << part << "\n" << texto;
}
