/*
 * Feeds short pieces of form description to the line parser and checks the fields that come out.
 * Lee writes the text to a file in the home folder, reads it back line by line and returns the
 * filled TDataDFM. The last test lays one such record over another, as happens with a frame inside
 * a form.
 */
#include "vcl/forms/FormDescription.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "files/TFicheroZKV.h"

namespace {

// What the lines say, read as the body of an object.
TDataDFM Lee(const std::string& lines) {
    const std::string name = std::string(getenv("HOME")) + "/x.dfm";
    std::ofstream(name) << lines;
    TFicheroZKV file;
    EXPECT_TRUE(file.Abre(name.c_str(), 9));
    TDataDFM d;
    // The parser gets the file as well as the line, because lists and pictures go on over further
    // lines that it reads by itself.
    for (DString line; file.get_linea_CR(line);) d.Parse_DFM_Line(line, file);
    return d;
}

TEST(FormDescription, ReadsTexts) {
    // A closing quote comes off even alone, while a lone opening one stays, and doubled quotes are
    // not joined. The first equals sign splits the line, so "Caption=x=y" gives "x=y". Names must
    // match in case: "caption" sets nothing.
    const struct {
        const char *line, *caption;
    } cases[] = {{"Caption = ' a b '", "a b"},
                 {"Caption = a b", "a b"},
                 {"Caption = 'it''s'", "it''s"},
                 {"Caption = only end'", "only end"},
                 {"Caption = 'only start", "'only start"},
                 {"Caption=x=y", "x=y"},
                 {"caption = 'x'", ""},
                 {"= 'x'", ""}};
    for (const auto& c : cases) EXPECT_STREQ(Lee(c.line).Caption, c.caption) << c.line;
    // Unlike Caption, this one keeps its quotes.
    EXPECT_STREQ(Lee("PasswordChar = '*'").PasswordChar, "'*'");
}

TEST(FormDescription, ReadsNumbersWordsAndSets) {
    const TDataDFM d =
        Lee("Visible = false\nWordWrap = true\nReadOnly = True\nClientWidth = 300\nWidth = 320\nHeight = 7\n"
            "ClientHeight = 9\nAnchors = [akLeft, akRight]\nColor = clBtnFace\nFont.Color = "
            "clBtnFace\nFont.Style = [fsUnderline]\n"
            "BevelOuter = bvSpace\nAlign = alClient\nPadding.Right = 4\nKind = bkClose\nCursor = "
            "crSizeNS\nOnClick = A\nOnClick = B\n"
            "MultiSelectStyle = [msControlSelect, msShiftSelect]\nDragMode = dmAutomatic\nLeft = -3px\n");
    EXPECT_TRUE(d.Visible);  // only "False" clears it, and only "True" sets the next
    EXPECT_FALSE(d.WordWrap);
    EXPECT_TRUE(d.ReadOnly);
    EXPECT_EQ(d.ClientWidth, 300);
    EXPECT_EQ(d.Width, 320);
    // ClientHeight writes to the same field as Height, so the later line wins, while the two
    // widths are kept apart.
    EXPECT_EQ(d.Height, 9);
    EXPECT_TRUE(d.Anchors.left && d.Anchors.right && !d.Anchors.top && !d.Anchors.bottom);
    // The same word gives another value by field: clBtnFace is -1 here and 255 as the font's
    // colour.
    EXPECT_EQ(d.Color, -1);
    EXPECT_EQ(d.FontColor, 255);
    EXPECT_EQ(d.FontStyle, 4);
    EXPECT_EQ(d.BevelOuter, 2);
    EXPECT_EQ(d.Align, 5);
    EXPECT_EQ(d.Padding.right, 4);
    EXPECT_EQ(d.ButtonKind, 6);
    EXPECT_EQ(d.Cursor, -11);
    EXPECT_EQ(d.Events.Numero(), 2);
    // Both OnClick lines are stored; the search returns the first.
    EXPECT_STREQ(d.BuscaEvento(eOnClick)->Name, "A");
    EXPECT_TRUE(d.MultiSelectStyle);
    EXPECT_EQ(d.DragMode, 1);
    EXPECT_EQ(d.Left, -3);
    EXPECT_EQ(Lee("Color = clBlue").Color, 0x770000);
    EXPECT_EQ(Lee("Color = 16777215").Color, 255);
}

TEST(FormDescription, ReadsColumnsAndPictures) {
    const TDataDFM d = Lee(
        "Columns = <\n  item\n  Caption = 'a'\n  Width = 5\nend>\nGlyph.Data = {\n 42 4D\n0A}\nTop = 3\n");
    // Column lines are trimmed and joined with line breaks, without the closing "end>". Picture
    // lines are joined directly, so "42 4D" and "0A" become "42 4D0A". Top shows that reading goes
    // on properly after both.
    EXPECT_STREQ(d.Columns, "<\r\nitem\r\nCaption = 'a'\r\nWidth = 5");
    EXPECT_STREQ(d.GlyphData, "42 4D0A");
    EXPECT_EQ(d.Top, 3);
}

TEST(FormDescription, AnEmbeddedObjectTakesPlaceAndHandlers) {
    TDataDFM frame = Lee("Caption = 'own'\nLeft = 1\nColor = clBlue\nOnChange = Own\nOnExit = Own\n");
    const TDataDFM around = Lee("Left = 7\nAlign = alTop\nColor = clGreen\nOnChange = Around\n");
    // Place and alignment come from the surrounding record, while caption and colour stay the
    // frame's own. Handlers are merged apart: OnChange is replaced, and OnExit, which the outer
    // record lacks, remains.
    frame << around;
    frame.ImportaEventos(around);
    EXPECT_STREQ(frame.Caption, "own");
    EXPECT_EQ(frame.Left, 7);
    EXPECT_EQ(frame.Align, 1);
    EXPECT_EQ(frame.Color, 0x770000);
    EXPECT_STREQ(frame.BuscaEvento(eOnChange)->Name, "Around");
    EXPECT_STREQ(frame.BuscaEvento(eOnExit)->Name, "Own");
}

}  // namespace
