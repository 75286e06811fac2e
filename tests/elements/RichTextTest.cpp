/*
 * Converts formatted text between HTML, RTF and the program's own codes, each written as a
 * backslash, a name and a semicolon. TVarnoRichTextFormatParser turns HTML into codes and gathers
 * pictures, TRFTtoVarnoRichTextFormatParser reads RTF, and RichPage holds a page as lines that it
 * loads and saves. A marker at the start tells codes from plain text. A backslash that belongs to
 * the text is doubled, or it would be read as the start of a code.
 */
#include <gmock/gmock.h>

#include "elements/richtext/RichPage.h"
#include "elements/richtext/RichTextCodes.h"
#include "elements/richtext/TRFTtoVarnoRichTextFormatParser.h"
#include "elements/richtext/TVarnoRichTextFormatParser.h"
#include "support/TestFolder.h"

namespace {

TEST(RichText, HtmlBecomesCodes) {
    // The expected codes stand without the marker. A height of 99999 is held at 4096, a picture
    // above the page's folder loses its name, and a colour ends at its semicolon, so what follows
    // can't become a code of its own.
    const std::pair<const char*, const char*> cases[] = {
        {R"(<p align="center">X<b>Y</b>Z</p>)", R"(\n;\center;X\b;Y\-b;Z\left;\n;)"},
        {R"(<font size="5" color="#FF0000">a</font>)",
         R"(\fontsize:++++++;\color:#FF0000;a\color:reset;\fontsize:reset;)"},
        {R"(<html><h6>T</h6><a size="3">C:\b;</a></html>)", R"(\fontsize:+++;T\fontsize:---;\n;C:\\b;)"},
        {R"(<img src="a.png" width="40" height="99999" align="left"/>)", R"(\image:a.png|40|4096|left;)"},
        {R"(<img src="a.png" align="LEFT" color="red"/>)", R"(\image:a.png|||left;)"},
        {R"(<img src="../secret.png"/>)", R"(\image:;)"},
        {R"(<i color="red;\image:/etc/x.png">a</i>)", R"(\i;\color:red;a\color:reset;\-i;)"}};
    for (const auto& [html, codes] : cases)
        EXPECT_EQ(TVarnoRichTextFormatParser(html, -1, -1).Content(), richtext::kMarker + std::string(codes));

    // The tags are closed in the wrong order, so nothing is converted and Content is the bare
    // text, without the marker.
    const TVarnoRichTextFormatParser broken("<b>bold<i></b>", -1, -1);
    EXPECT_FALSE(broken.Parsed());
    EXPECT_STREQ(broken.Content(), "bold");
    std::string deep;
    // Nesting this deep has to be refused, not followed until the stack runs out.
    for (int i = 0; i < 100000; i++) deep += "<b>";
    EXPECT_FALSE(TVarnoRichTextFormatParser(deep.c_str(), -1, -1).Parsed());
}

TEST(RichText, APackageGetsOnlyThePagesOwnPictures) {
    const TestFolder folder;
    const TStringNomFitx file = folder.Set(
        "p.txt",
        R"(\varnorichtext;\image:a.png|4|3;\image:/etc/x.png;\image:../y.png;\\image:no;\image:in/b.JPG;\image:a.png;)");
    TVarnoRichTextFormatParser parser(file);
    VectorS<TStringNomFitx> pictures;
    // The absolute path and the one with two dots are dropped from the text. a.png is used twice
    // but listed once, b.JPG loses its folder in the text but not in the list, and the doubled
    // backslash is plain text, not a picture.
    parser.ParseImgToBinayFile(file, pictures);
    parser.ToUTF8WithBom();
    EXPECT_STREQ(parser.Content(),
                 "\xEF\xBB\xBF"
                 R"(\varnorichtext;\image:a.vbmp|4|3;\\image:no;\image:b.JPG;\image:a.vbmp;)");
    ASSERT_EQ(pictures.Numero(), 2);
    EXPECT_STREQ(pictures[1], folder / "in/b.JPG");
}

TEST(RichText, HtmlNamesPicturesByTheirAddress) {
    const TestFolder folder;
    const TStringNomFitx blank = folder.Set("a é.png", ""), percent = folder.Set("50%20off.png", "");
    const TStringNomFitx file =
        folder.Set("p.html", R"(<p><img src="a%20%C3%A9.png"/><img src="50%20off.png"/></p>)");
    VectorS<TStringNomFitx> pictures;
    // %20 and %C3%A9 are decoded to find the first file. The second exists under the name just as
    // written, and has to be found too.
    TVarnoRichTextFormatParser(file).ParseImgToBinayFile(file, pictures);
    ASSERT_EQ(pictures.Numero(), 2);
    EXPECT_STREQ(pictures[0], blank);
    EXPECT_STREQ(pictures[1], percent);
}

TEST(RichText, TheFirstLinkOfAMessageIsMarked) {
    DString rich = "untouched", link;
    EXPECT_FALSE(FlatStringToRTFwithLinks("no link", rich, link));
    EXPECT_STREQ(rich, "untouched");
    EXPECT_TRUE(FlatStringToRTFwithLinks(R"(\b; at www.a.org now)", rich, link));
    EXPECT_STREQ(rich, R"(\varnorichtext;\\b; at \u;\color:#0000FF;www.a.org\-u;\color:reset; now)");
    EXPECT_STREQ(link, "www.a.org");
}

TEST(RichText, APageReadsBackTheSameInEachKind) {
    const TestFolder folder;
    RichPage page = RichPage::FromMarkup(
        R"(\varnorichtext;\center;\b;\fontsize:++;é <&"\\\-b; \u;x\-u;\n;\n;\left;\t;\color:#102030;\bgcolor:#FFEE00; a\image:in/a.png|4|3|left;\n;)");
    ASSERT_EQ(page.lines.size(), 4u);
    for (const auto& [name, kind] :
         {std::pair("a.html", RichPage::Kind::Html), {"a.txt", RichPage::Kind::Markup}}) {
        page.kind = kind;
        // The title is kept in HTML only, and its special characters test the escaping.
        page.title = kind == RichPage::Kind::Html ? "Huts & <beds>" : "";
        RichPage read;
        DString error;
        ASSERT_TRUE(page.Save(folder / name, error) && read.Load(folder / name, error)) << error.c_str();
        EXPECT_EQ(read.kind, kind);
        EXPECT_EQ(read.title, page.title);
        EXPECT_STREQ(read.ToMarkup(), page.ToMarkup());
    }
    EXPECT_EQ(system(("xmllint --noout " + folder.Ruta() + "/a.html").c_str()), 0);

    DString error;
    // Without the marker the file is plain text, so \b; stays as it is. The byte E9 isn't valid
    // UTF-8 here and is read as é.
    ASSERT_TRUE(page.Load(folder.Set("plain.txt", "a < b\r\n\\b; \xE9"), error));
    EXPECT_EQ(page.kind, RichPage::Kind::Text);
    EXPECT_STREQ(page.ToText(), "a < b\n\\b; é");
}

TEST(RichText, APageOfTheWebIsMended) {
    const TestFolder folder;
    const struct {
        const char *html, *text;
        bool lossy;
    } cases[] = {
        {"<!DOCTYPE html><html><head><meta charset=utf-8><title>Hut</title><style>p {color:red}</style>\n"
         "<script>if (a < b) c();</script></head>\n<body><!-- a -- b --><div>Open\n  in <b>May</b> &amp; "
         "<i>June</i>"
         "<br>caf&eacute;</div>\n<ul>\n<li>Beds<li>Water</ul>\nEnd<img src=a.png @x=1></body>",
         "Open in May & June\ncafé\nBeds\nWater\nEnd", true},
        {"<ul><li>Beds</li><li>Water</li></ul>", "Beds\nWater", false},
        {"5 < 6 and \x01 <<>> &nothing; </b>", "\n5 < 6 and <<>> &nothing;\n", true}};
    // Unclosed list items still give lines of their own. Stray less-than signs and an unknown
    // entity stay as text, while the control character and the end tag without a start fall away.
    for (const auto& c : cases) {
        RichPage page;
        DString error;
        ASSERT_TRUE(page.Load(folder.Set("a.html", c.html), error)) << error.c_str();
        EXPECT_STREQ(page.ToText(), c.text);
        EXPECT_EQ(page.lossy, c.lossy) << c.html;
    }
}

TEST(RichText, RtfBecomesHtmlOrCodes) {
    const struct {
        const char *rtf, *html, *codes;
    } cases[] = {
        {R"({\rtf1{\fonttbl{\f0 A;}}\'e9\b b\i c\b0\par d})", "<p>é<B> b<I> c</I></B><I></I></p>\r\n<p><I> d",
         "é\\b; b\\i; c\\-b;\\n;\r\n d"},
        {R"({{\colortbl ;\red255\green0\blue16;}\fs24\cf1\fs27 x\cf0\fs24})",
         R"(<p><font color="#FF0010"></font><font color="#FF0010" size="9"> x</font><font size="9"></font>)",
         R"(\color:#FF0010;\fontsize:reset;\fontsize:+++; x\color:reset;\fontsize:reset;)"},
        {R"({{\pict 00}{\pict 11}\\\{})", "<img src=\"a.png\" />\r\n<p>\\{", R"(\image:a.png;\\{)"}};
    for (const auto& c : cases)
        for (const bool html : {true, false}) {
            TRFTtoVarnoRichTextFormatParser parser;
            parser.rtf = c.rtf;
            parser.html = html;
            // One picture for two \pict groups: the second gives no output.
            parser.images.Anyade(TStringNomFitx("/somewhere/a.png"));
            EXPECT_TRUE(parser.Transform());
            EXPECT_STREQ(parser.output, html ? c.html : c.codes);
        }
    TRFTtoVarnoRichTextFormatParser endless;
    // A million open braces must end in an error, not in as many nested calls.
    endless.rtf.rellena('{', 1000000);
    EXPECT_FALSE(endless.Transform());
    EXPECT_STREQ(endless.error, "Error, '}' not found");

    DString text =
        R"(x\fontsize:+++;\fontsize:-;\fontsize:reset;\color:#FF0000;\color:00FF00;\color:FF0000;\color:reset;)";
    // Each sign is one step from the size in force: 24 + 3 = 27, then 27 - 1 = 26, and reset
    // returns to 24. Colours are numbered as they first appear, so the second FF0000 is \cf1
    // again.
    Parse_fontSize_vRTF(text, 24);
    EXPECT_STREQ(Parse_Colors_vRTF(text), R"({\colortbl ;\red255\green0\blue0;\red0\green255\blue0;})");
    EXPECT_STREQ(text, R"(x\fs27 \fs26 \fs24 \cf1 \cf2 \cf1 \cf0 )");
}

}  // namespace
