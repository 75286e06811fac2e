/*
 * Checks how TGestorXML turns XML into TItemXML trees and writes them out again, and how HTML is
 * reduced to plain text. Many tests go through Lee and Short, which make one string of a tree or
 * of an error, so that a single comparison covers structure, attributes and texts. The country
 * given to TCodePageHelper outlives a test, so one that sets it must put it back.
 */
#include <gmock/gmock.h>

#include "base/TCodePageHelper.h"
#include "base/TMonitorProc.h"
#include "files/TFicheroZKV.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/markup/HtmlText.h"
#include "files/markup/TGestorXML.h"
#include "support/TestFolder.h"

using namespace std::string_literals;
using testing::HasSubstr;

// The tree in short: name[@attribute=value child]text
static std::string Short(const TItemXML& item) {
    // Attributes are children as well, so they come inside the brackets: an item a with x=1 and
    // the text t gives a[@x=1]'t'. A nameless item, as mixed text makes, leaves just its quoted
    // value.
    std::string t = (item.IsAttribute ? "@" : "") + std::string(item.Nombre.c_str());
    if (item.IsAttribute) return t + "=" + item.Value.c_str();
    if (item.Numero() > 0) t += '[';
    for (int i = 0; i < item.Numero(); ++i) t += (i ? " " : "") + Short(item[i]);
    if (item.Numero() > 0) t += ']';
    return item.Value.strlen() > 0 ? t + "'" + item.Value.c_str() + "'" : t;
}

static std::string Lee(const std::string& texto, bool mixed = false) {
    TGestorXML manager;
    manager.MixedText = mixed;
    TItemXML raiz("otra");
    // The length is passed because a case below holds a zero byte, which would otherwise end the
    // text early.
    DString error, t(texto.c_str(), static_cast<int>(texto.size()));
    return manager.Lee_Str(t, raiz, error) ? Short(raiz) : "error: "s + error.c_str();
}

TEST(XML, ReadsTreesAndTexts) {
    // The columns are the document, its tree and its tree with MixedText, null where both are
    // alike. Without MixedText the pieces of text are joined in Value, so uno and tres give
    // unotres; with it a piece before a child becomes a nameless item and just the last stays in
    // Value.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"<a/>", "a", "a"},
        {"\r\n <?xml version='1.0'?><a x='1' y='&lt;&#xE9;'>\r\n  <b>t</b>\n <b> </b>\n</a>\n",
         "a[@x=1 @y=<é b't' b' ']", nullptr},
        {"<a>uno<b>dos</b>tres</a>", "a[b'dos']'unotres'", "a['uno' b'dos']'tres'"},
        {"<p>Una <b>palabra</b> <i>y</i>\n<u>otra</u></p>", "p[b'palabra' i'y' u'otra']'Una '",
         "p['Una ' b'palabra' ' ' i'y' u'otra']"},
        {"<a><![CDATA[1 < 2]]><!-- no --> &amp; 3</a>", "a'1 < 2 & 3'", nullptr},
        {"<a>\n</a>", "a", nullptr},
    };
    for (const auto& [texto, tree, mixed] : cases) {
        EXPECT_EQ(Lee(texto), tree);
        EXPECT_EQ(Lee(texto, true), mixed ? mixed : tree);
    }
}

TEST(XML, TextsArriveInUTF8) {
    const TestFolder carpeta;
    const std::string utf16 = [] {
        std::string t = "\xFF\xFE";
        for (char16_t c : u"<a>ñ€</a>"s) t += static_cast<char>(c), t += static_cast<char>(c >> 8);
        return t;
    }();
    // Null stands for the long texts, which are checked by their end alone. With the three bytes
    // of the opening tag, 131068 letters put the next byte at offset 131071, the last of a 128 KiB
    // block, so a two-byte letter there is split between blocks.
    const std::pair<std::string, const char*> cases[] = {
        {"<a>ñ€</a>", "ñ€"},
        {"\xEF\xBB\xBF<a>ñ€</a>", "ñ€"},
        {utf16, "ñ€"},
        {"<?xml version='1.0' encoding='ISO-8859-1'?><a>\xF1</a>", "ñ"},
        {"<?xml version='1.0' encoding='ISO-8859-1'?><a>ñ</a>", "ñ"},  // it says so, but isn't
        {"<?xml version='1.0' encoding='windows-1252'?><a>\xBBSpa\xDF\xAB</a>", "»Spaß«"},
        {"<?xml version='1.0' encoding='utf8'?><a>ñ</a>", "ñ"},
        {"<?xml version='1.0' encoding='utf-16'?><a>ñ</a>", "ñ"},
        {"<?xml version='1.0' encoding='ASCII'?><a>&#241;</a>", "ñ"},
        {"<?xml version='1.0' encoding='ANSI'?><a>\xF1</a>", "ñ"},
        {"<?xml version='1.0' encoding='windows-1251'?><a>\xC6</a>", "Ж"},
        {"<?xml version='1.0' encoding='Shift_JIS'?><a>a\x93\xFA\xB1</a>", "a日ｱ"},
        {"<a>\xF1\x80</a>", "ñ€"},  // 8-bit letters in what should be UTF-8
        {"\r\n<a>\xF1> \xF1ñ</a>", "ñ> ññ"},
        {"<a>" + std::string(300000, 'x') + "\xF1</a>", nullptr},  // found late
        {"<a>" + std::string(131068, 'x') + "\xF1</a>", nullptr},  // at a block's end
        {"<a>" + std::string(131068, 'x') + "ñ</a>", nullptr},     // cut by a block's end
    };
    for (const auto& [bytes, texto] : cases) {
        TGestorXML manager;
        TItemXML raiz;
        DString error;
        ASSERT_TRUE(manager.Lee(carpeta.Set("f.xml", bytes), raiz, error)) << error.c_str();
        EXPECT_STREQ(texto ? raiz.Value.c_str() : "", texto ? texto : "");
        EXPECT_TRUE(texto || std::string_view(raiz.Value.c_str()).ends_with("xñ"));
        EXPECT_EQ(raiz.Value.GetCodepage(), 65001);
    }
    EXPECT_EQ(Lee("<?xml version='1.0' encoding='utf-16'?><a>ñ</a>"), "a'ñ'");
    // Bytes that are not UTF-8 are read in the country's code page: B3 is ł in the Polish one,
    // while the valid ñ beside it stays.
    TCodePageHelper::SetCountry("pl_PL.UTF-8");
    EXPECT_EQ(Lee("<a>ñ\xB3</a>"), "a'ñł'");
    TCodePageHelper::SetCountry(nullptr);
}

TEST(XML, WhatIsWrittenReadsBackTheSame) {
    TItemXML raiz("gpx");
    raiz.AddStr("name", "<\"x\" & 'y'>\r\n\tñ ");
    raiz.AddStr("vacio", "");
    // The last argument false leaves an empty text out, so nada appears nowhere below.
    raiz.AddStr("nada", "", false, -1, false);
    raiz.AddStr("cita", "a\n\t\"b\"", true);
    raiz.AddStr("latin", DString("\xF1", -1, 1252));
    TItemXML* trk = raiz.NewItem("trk");
    trk->AddInt("n", -7, true);
    trk->AddIntHex("color", 0xFF00AB);
    trk->AddFloat("ele", 1.25f, 1);
    trk->AddTempsX("time", TTempsUTC(2024, 3, 5, 8, 5, 9));
    trk->AddStr("primero", "1", false, 0);
    trk->NewItem("mixto")->NewItem("b")->Value = "b";
    // Place 5 is mixto, after primero, n, color, ele and time. An item with both text and children
    // is written on one line, as added blanks would become part of its text.
    trk->at(5)->Value = " con texto ";

    TGestorXML manager;
    DString texto, error;
    ASSERT_TRUE(manager.Guarda_aStr(texto, raiz, error));
    // Line feed and tab become references in the attribute, where a reader would turn them into
    // blanks, and so does the carriage return in the text, which a reader would merge into the
    // line feed. 1.25 with one decimal gives 1.2.
    EXPECT_STREQ(texto,
                 "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"no\"?>\r\n"
                 "<gpx cita=\"a&#10;&#9;&quot;b&quot;\">\r\n"
                 "  <name>&lt;\"x\" &amp; 'y'&gt;&#13;\n\tñ </name>\r\n"
                 "  <vacio/>\r\n"
                 "  <latin>ñ</latin>\r\n"
                 "  <trk n=\"-7\">\r\n"
                 "    <primero>1</primero>\r\n"
                 "    <color>FF00AB</color>\r\n"
                 "    <ele>1.2</ele>\r\n"
                 "    <time>2024-03-05T08:05:09Z</time>\r\n"
                 "    <mixto><b>b</b> con texto </mixto>\r\n"
                 "  </trk>\r\n"
                 "</gpx>\r\n");
    TItemXML readTime;
    ASSERT_TRUE(manager.Lee_Str(texto, readTime, error));
    EXPECT_EQ(
        Short(readTime),
        "gpx[@cita=a\n\t\"b\" name'<\"x\" & 'y'>\r\n\tñ ' vacio latin'ñ' "
        "trk[@n=-7 primero'1' color'FF00AB' ele'1.2' time'2024-03-05T08:05:09Z' mixto[b'b']' con texto ']]");

    const TestFolder carpeta;
    manager.Header = false;
    EXPECT_TRUE(manager.Guarda(carpeta / "f.gpx", raiz, error));
    EXPECT_EQ(carpeta.Lee("f.gpx"), texto.c_str());
    EXPECT_FALSE(manager.Guarda(carpeta / "no/f.gpx", raiz, error));
    EXPECT_TRUE(manager.Guarda_aStr(texto, *raiz.at(1), error));
    EXPECT_STREQ(texto, "<vacio/>\r\n");
}

TEST(XML, NoNameOrTextMakesADocumentUnreadable) {
    TItemXML raiz("a");
    raiz.AddInt("n", 1, true);
    // A second attribute of the same name would make the document unreadable, so the first alone
    // is written.
    raiz.AddInt("n", 2, true);
    // A name may not begin with a digit, hence _3D, and U+FFFF is no XML character, so it is
    // dropped.
    raiz.AddStr("3D", "x\xEF\xBF\xBFy");
    raiz.AddStr("speed (km/h)", "1");
    raiz.AddStr("gpx:año-2.b", "2");
    raiz.AddStr("a\xF1o", "3");
    DString texto, error;
    ASSERT_TRUE(TGestorXML().Guarda_aStr(texto, raiz, error));
    EXPECT_EQ(Lee(texto.c_str()), "a[@n=1 _3D'xy' speed__km_h_'1' gpx:año-2.b'2' año'3']");
}

TEST(XML, ATreeIsSearchedAndCopied) {
    DString error;
    TItemXML raiz, copia;
    ASSERT_TRUE(TGestorXML().Lee_Str(
        "<a x='1'><b>1<c>hondo</c></b><c>llano</c><c time='2024-03-05T08:05:09Z'/></a>", raiz, error));
    EXPECT_STREQ(raiz["x"], "1");
    // The index looks among direct children, attributes included; Busca_Item goes depth first from
    // the item itself and so meets the inner c, hondo, before llano.
    EXPECT_STREQ(raiz["c"], "llano");
    EXPECT_STREQ(raiz["no"], "");
    EXPECT_EQ(raiz.Busca_Item("a"), &raiz);
    EXPECT_STREQ(raiz.Busca_Item("c")->Value, "hondo");
    EXPECT_EQ(raiz.Busca_Item("no"), nullptr);
    EXPECT_EQ(Busca_Item(nullptr, "a"), nullptr);
    EXPECT_EQ(raiz.CuentaItems("c"), 2);
    EXPECT_ANY_THROW(raiz[4]);
    EXPECT_EQ(raiz.at(-1), nullptr);
    TTempsUTC t;
    EXPECT_TRUE(raiz[3].GetValorTempsX("time", t));
    EXPECT_EQ(t.Segs1970(), 1709625909);
    EXPECT_FALSE(raiz[3].GetValorTempsX("no", t));

    raiz.CloneTo(copia);
    EXPECT_EQ(Short(copia), Short(raiz));
    // Seven items: a, x, b, the three c and time.
    EXPECT_GE(copia.MemoriaUsada(), 7 * static_cast<long long>(sizeof(TItemXML)));
    copia.Elimina(0);
    // A place outside is ignored, so one child of four is gone when the trees are swapped.
    copia.Elimina(9);
    copia.Swap(raiz);
    EXPECT_EQ(raiz.Numero(), 3);
    raiz.Vacia();
    EXPECT_EQ(Short(raiz), "");
}

TEST(XML, DamagedAndHostileDocumentsEndInAnError) {
    // r0 holds 1000 letters and each of r1 to r8 names the one before ten times, so r8 would grow
    // to 1000 times 10^8 letters.
    std::string laughs = "<!DOCTYPE a [<!ENTITY r0 \"" + std::string(1000, 'r') + "\">";
    for (int i = 1; i < 9; ++i) {
        laughs += "<!ENTITY r" + std::to_string(i) + " \"";
        for (int j = 0; j < 10; ++j) laughs += "&r" + std::to_string(i - 1) + ";";
        laughs += "\">";
    }
    std::string deep;
    for (int i = 0; i < 100000; ++i) deep += "<a>";
    // Each b takes a default attribute of 10000 letters: 1000 of them would make ten million out
    // of a short text.
    std::string attributes = "<!DOCTYPE a [<!ATTLIST b c CDATA '" + std::string(10000, 'c') + "'>]><a>";
    for (int i = 0; i < 1000; ++i) attributes += "<b/>";
    const std::pair<std::string, const char*> cases[] = {
        {"", "line 1"},
        {"hola", "line 1, column 1"},
        {"<a>\n<b></a>", "line 2, column 6"},
        {"<a x=1/>", "column 6"},
        {"<a>&nada;</a>", "undefined entity"},
        {"<a/><b/>", "column 5"},
        {"<a>"s + '\0' + "</a>", "column 4"},
        {laughs + "]><a>&r8;</a>", "amplification"},
        {attributes + "</a>", "too many default attributes"},
        {deep, "nested too deeply"},
    };
    for (const auto& [texto, reason] : cases) {
        EXPECT_THAT(Lee(texto), testing::AllOf(HasSubstr("error: XML error"), HasSubstr(reason)));
    }
    EXPECT_EQ(Lee("<!DOCTYPE a [<!ATTLIST a c CDATA '1'>]><a/>"), "a[@c=1]");
    // Nothing is fetched: the entity stays empty.
    EXPECT_EQ(Lee("<!DOCTYPE a [<!ENTITY x SYSTEM 'file:///etc/passwd'>]><a>&x;</a>"), "a");
    const TestFolder carpeta;
    TItemXML raiz;
    DString error;
    EXPECT_FALSE(TGestorXML().Lee(carpeta.Set("malo.gpx", "<gpx>"), raiz, error));
    EXPECT_THAT(error.c_str(), HasSubstr("malo.gpx"));
    TMonitorProc monitor;
    // Canceled before reading starts, so a well-formed document fails as well.
    monitor.Cancelar();
    error = "";
    EXPECT_FALSE(TGestorXML().Lee(carpeta.Set("bueno.gpx", "<gpx/>"), raiz, error, &monitor));
    EXPECT_STREQ(error, "Operation canceled");
}

TEST(XML, AnItemAmongOtherLinesIsReadAlone) {
    const TestFolder carpeta;
    TFicheroZKV f;
    // The closing signs inside the attribute and the comment must not end the item. The rest of
    // its last line is consumed with it, so the next line read is ee.
    ASSERT_TRUE(
        f.Abre(carpeta.Set("f.txt", "e\r\n<x a='>'><!-- > --><y>1</y></x>\r\nee\r\n<x/>\r\n<z/>\r\n"), 9));
    TGestorXML manager;
    DString linea, error;
    TItemXML item, x("x");
    f.get_linea(linea);
    ASSERT_TRUE(manager.LeeItem(f, item, error)) << error.c_str();
    EXPECT_EQ(Short(item), "x[@a=> y'1']");
    f.get_linea(linea);
    EXPECT_STREQ(linea, "ee");
    f.get_linea(linea);
    // LeeItem must begin with the line put back, not with the one after it.
    f.Unget(linea);
    EXPECT_TRUE(manager.LeeItem(f, x, error)) << error.c_str();
    // The name that x already has is the one required; an item without a name takes what comes.
    EXPECT_FALSE(manager.LeeItem(f, x, error));
    EXPECT_THAT(error.c_str(), HasSubstr("expected <x>, found <z>"));
    error = "";
    EXPECT_FALSE(manager.LeeItem(f, item, error));
    EXPECT_THAT(error.c_str(), HasSubstr("f.txt"));

    TFicheroZKVdatos g(10);
    EXPECT_TRUE(manager.GuardaItem(g, x, 1));
    int n;
    EXPECT_STREQ(reinterpret_cast<char*>(g.Cierra_Retornando_Ptr(n).get()), "  <x/>\r\n");
}

TEST(XML, ALongItemKeepsItsLetters) {
    std::string letters;
    for (int i = 0; i < 100000; ++i) letters += "€";
    TFicheroZKVdatos f(9, DString(("<a>" + letters + "</a>").c_str()));
    TItemXML item;
    DString error;
    ASSERT_TRUE(TGestorXML().LeeItem(f, item, error)) << error.c_str();
    EXPECT_TRUE(letters == item.Value.c_str());
}

// Points are objects; all that they hold is told and forgotten.
TEST(XML, CallbacksSeeEachItemOnce) {
    const std::string texto =
        "<gpx><metadata><name>\xF1\x80</name></metadata><trk n='1'><trkpt "
        "lat='2'><ele>3</ele><x><y/></x></trkpt></trk><rte/></gpx>";
    std::string seen;
    TGestorXML manager;
    manager.User = &seen;
    // The pointer returned marks an item as an object and comes back as padre for what lies
    // directly in it, shown by the plus sign; null leaves the item an ordinary one.
    manager.EvNewItem = [](void* user, void* padre, const TItemXML& item) -> void* {
        std::string& v = *static_cast<std::string*>(user);
        const bool objeto = item.Nombre == "trk" || item.Nombre == "trkpt";
        v += "<"s + item.Nombre.c_str() + (padre ? "+" : "") + " ";
        return objeto ? user : nullptr;
    };
    // Called for an object's attributes, without places, and for its finished children, with their
    // range of bytes in the file. consumido arrives true, and left so it keeps the item out of the
    // tree.
    manager.EvNewProp = [](void* user, void*, TItemXML& item, bool& consumido, long long ini, long long fin) {
        EXPECT_TRUE(consumido);
        *static_cast<std::string*>(user) +=
            Short(item) + ":" + std::to_string(ini) + "-" + std::to_string(fin) + " ";
        return 0;
    };
    manager.EvEndItem = [](void* user, void*) { *static_cast<std::string*>(user) += "end "; };
    const TestFolder carpeta;
    TItemXML raiz;
    DString error;
    TMonitorProc monitor;
    // Places are those in the file, also when letters before them had to be mended.
    ASSERT_TRUE(manager.Lee(carpeta.Set("f.gpx", texto), raiz, error, &monitor));
    EXPECT_EQ(monitor.Position, static_cast<int>(texto.size()));
    // From the first byte of the opening tag to just past the closing one. The two bytes F1 80
    // become five in UTF-8, so places counted in the mended text would lie three too far.
    auto place = [&](const char* de, const char* a) {
        return ":" + std::to_string(texto.find(de)) + "-" + std::to_string(texto.find(a) + std::strlen(a)) +
               " ";
    };
    // x is no object, so its child y is not told apart but arrives inside x. trkpt comes without
    // its children, as they were consumed before it ended.
    EXPECT_EQ(seen, "<gpx <metadata <name <trk @n=1:-1--1 <trkpt+ @lat=2:-1--1 <ele+ ele'3'" +
                        place("<ele", "</ele>") + "<x+ <y x[y]" + place("<x>", "</x>") + "trkpt" +
                        place("<trkpt", "</trkpt>") + "end <rte ");
    EXPECT_EQ(Short(raiz), "gpx[metadata[name'ñ€'] rte]");

    manager.EvEndItem = [](void*, void*) { throw std::runtime_error("stop"); };
    EXPECT_THROW(manager.Lee(carpeta / "f.gpx", raiz, error), std::runtime_error);
    manager.EvEndItem = nullptr;
    // With consumido set to false the items stay in the tree, though the attributes n and lat do
    // not.
    manager.EvNewProp = [](void*, void*, TItemXML&, bool& consumido, long long, long long) {
        return consumido = false, 0;
    };
    ASSERT_TRUE(manager.Lee(carpeta / "f.gpx", raiz, error));
    EXPECT_EQ(Short(raiz), "gpx[metadata[name'ñ€'] trk[trkpt[ele'3' x[y]]] rte]");
}

TEST(XML, APageIsShownAsAPersonReadsIt) {
    // Line breaks of the source shrink to blanks, br and blocks start new lines, and references
    // are decoded once. 146 is read as windows-1252, while D800, half a surrogate pair, stays as
    // written. The last case holds no complete HTML tag, so it comes back untouched, references
    // included.
    for (const auto& [page, shown] :
         {std::pair{"<div>Ahoj <b>PM</b></div>", "Ahoj PM"},
          {"A &amp; B<BR/><br>\n<img src='x.jpg'/>Open  daily", "A & B\nOpen daily"},
          {"<!DOCTYPE html><form><kbd>A</kbd> = <var>b</var></form><q>C</q>", "A = b\nC"},
          {"<table><tr><td>Beds</td><td>12</td></tr></table>", "Beds 12"},
          {"<style>b{}</style><!-- <b> --><?xml:namespace ns = x /><o:p>Hut</o:p>", "Hut"},
          {"<p>L&ouml;we&#46;&nbsp;5&euro; &#8211; it&#x2019;s&#146; &amp;lt; &no; &#xD800; A&B &#128512;",
           "Löwe. 5€ – it’s’ &lt; &no; &#xD800; A&B 😀"},
          {"The hut <closed>, 1 < 2\r\n&amp; more <b", "The hut <closed>, 1 < 2\r\n&amp; more <b"}})
        EXPECT_STREQ(TextOfHtml(page), shown);
}

TEST(XML, HTMLTagsAreTakenOut) {
    // A less-than sign before a blank opens no tag, a tag that never closes stays, and references
    // are not decoded here.
    for (const auto& [texto, clean] : {std::pair{"<b>uno</b> <a href='x'>dos</a><br/>", "uno dos"},
                                       {"1 < 2 > 0", "1 < 2 > 0"},
                                       {"a<!-- <b> -->c<d", "ac<d"},
                                       {"&nbsp;", "&nbsp;"}}) {
        DString t(texto);
        Remove_HTML_Tags_Str(t);
        EXPECT_STREQ(t, clean);
    }
    DString open;  // in one pass, or this would take minutes
    for (int i = 0; i < 200000; ++i) open << "<!--";
    Remove_HTML_Tags_Str(open);
    EXPECT_EQ(open.strlen(), 800000);
    TItemXML item("a");
    item.Value = "<i>1</i>";
    item.AddStr("b", "<i>2</i>");
    // The children are cleaned too, not just the item given.
    Remove_HTML_Tags(item);
    EXPECT_EQ(Short(item), "a[b'2']'1'");
}
