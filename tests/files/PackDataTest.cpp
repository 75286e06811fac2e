/*
 * Runs the packing tool over small data folders and over a changed copy of the program's own data.
 * In most tests the tool runs as a separate process through Pack, whose answer is the text of its
 * messages, and the packed files are then read from the out folder. The last two tests use the
 * Packing class directly, to look at its list of dependencies, its conversions and its archives. A
 * wrong source must be reported by file and line.
 */
#include "files/PackDataTool.h"
#include "files/archives/Zip.h"
#include "tools/PackData/PackData.h"

namespace {

TEST_F(PackDataTool, RefusesWrongTextsByFileAndLine) {
    // Four languages are declared, yet the good Menu.txt of this test has texts in two. English
    // and Español are required; the others may lag behind.
    PutFile(datos / "idioma/languages.txt",
            "0 \"English\" \"A\"\n1 \"Español\" \"A\"\n2 \"Français\" \"A\"\n3 \"Arabic\" \"A\" \"rtl\"\n");
    const struct {
        const char *fichero, *texto, *error;
    } cases[] = {
        {"idioma/Menu.txt", "# head\n7 \"a\" \"b\"\n7 \"c\" \"d\"\n",
         "Menu.txt:3: error: number 7 stands in line 2 too"},
        {"idioma/Menu.txt", "7 \"%d\" \"%s\"\n", "Menu.txt:1: error: the placeholders in Español"},
        {"idioma/Menu.txt", "7 \"a\"\n", "Menu.txt:1: error: no text in Español"},
        {"idioma/Menu.txt", "<<<<<<< HEAD\n", "Menu.txt:1: error: this line isn't"},
        {"idioma/Menu.txt", "7 \"a\" \"b\n", "Menu.txt:1: error: this line isn't"},
        {"idioma/Menus.txt", "", "Menus.txt:1: error: there is no section Menus"},
        {"../fuentes/a/b.cpp", "f(PtrIdiomaDef->Menu[1]);  // \"One map\", {H3}\ng(\"a{H2}\");",
         "b.cpp:2: error: data/idioma/Menu.txt has no text 2"},
        {"../fuentes/a/b.cpp", "const auto& t = PtrIdiomaDef->Menu;\n// \"One map\"\nf(a,\n  t[b ? 1 : 2]);",
         "b.cpp:4: error: data/idioma/Menu.txt has no text 2"},
        {"../fuentes/a/b.cpp", "\nf(PtrIdiomaDef->Menu[1]);  // \"One track\"\n",
         "b.cpp:2: error: a comment must say which text this is: // \"One map\""},
        {"../fuentes/a/b.cpp", "f(PtrIdiomaDef->Menu[n]);", "b.cpp:1: error: nobody sees which text this is"},
        {"../fuentes/a/fields.def", "FIELD(CAMPO_A, 1, T(\"Menu\", 2))", "Menu.txt has no text 2"},
        {"../fuentes/a/commands.def", "COMANDA(CMD_A, 733, \"A\", \"\", 1)",
         "commands.def:1: error: a command needs a translated name: \"{H2733}\""},
        {"../fuentes/a/commands.def", "COMANDA(CMD_A, 1, \"A map\", \"{H1}\", 1)",
         "commands.def:1: error: the text's English name is \"One map\""},
        {"y.vxml", "<Menu>\n<Item id=\"101\"/>  <!-- Zoom out -->\n", "y.vxml:2: error: a comment must say"},
        {"x.vxml", "<a b=\"{H4}\"/>\n", "x.vxml:1: error: data/idioma/Menu.txt has no text 4"},
    };
    for (const auto& c : cases) {
        // The good Menu.txt is put back first, because some cases overwrite it and the removal at
        // the end of the turn then takes it away.
        PutFile(datos / "idioma/Menu.txt", "1 \"One map\" \"Un mapa\"\n");
        PutFile(datos / c.fichero, c.texto);
        const std::string messages = Pack("Languages");
        EXPECT_NE(messages.find(c.error), std::string::npos) << messages;
        // One mistake must give exactly one message, without others that follow from it.
        EXPECT_EQ(std::count(messages.begin(), messages.end(), '\n'), 1) << messages;
        std::filesystem::remove(datos / c.fichero);
    }
}

// Each case changes one place in a copy of the program's own data; a file that isn't there is made.
TEST_F(PackDataTool, NamesTheLineOfAWrongSource) {
    // The cases write into this copy, so the program's own data stay as they are.
    std::filesystem::copy(SOURCE_DATA, datos, std::filesystem::copy_options::recursive);
    // The sources are looked for beside the data folder, so a link to the real ones is enough.
    std::filesystem::create_directory_symlink(SOURCE_DATA "/../fuentes", raiz / "fuentes");
    const char *const austria = "projections/VarnoProy_AustriaEast.dat", *const icons = "symbols/icons.txt";
    // Many of the wrong values are near misses: nan, which number parsers often accept, the letter
    // O for a zero, l for a 1, a colour one digit short, a name that differs from another in case
    // alone, and a byte of an older encoding in a UTF-8 file. Where isGood and bad are both empty,
    // the file itself is the mistake.
    const struct {
        const char *packer, *fichero, *isGood, *bad, *error;
    } cases[] = {
        {"Commands", "keys.vxml", "id=\"504\"", "id=\"99999\"", "no command 99999"},
        {"Commands", "main.vxml", "<Item id=\"502\"", "<<", "not well-formed"},
        {"Commands", "main.vxml", "id=\"502\"", "id=\"176\"", "nothing runs CMD_TestRasterizer"},
        {"Options", "options.vxml", "c2=\"Vision_Nocturna", "c2=\"x", "there is no such setting"},
        {"Datums", "datums.txt", "| 297 |", "| nan |", "this line isn't"},
        {"Datums", "datums.txt", "ED50;", "wgs84;", "wgs84 names another datum too"},
        {"HeightColours", "hipcolrs/default.txt", "#b9d69c", "#b9d69", "this isn't a height"},
        {"Projections", austria, "FE=0", "FE=O", "FE can't be O"},
        {"Projections", austria, "=Austria MGI", "=Austria MIG", "PREFERED_DATUM can't be"},
        {"Projections", austria, "VERIF_POINT", "POINT", "POINT has no meaning here"},
        {"Projections", "projections/Austria.dat", "", "", "the program only reads"},
        {"Languages", "idioma/Menu.txt", "página", "p\xE1gina", "isn't written in UTF-8"},
        {"Languages", "idioma/Menu.text", "", "", "files of this kind aren't packed from idioma"},
        {"Strips", "symbols/skins/buttons24/007-paste.svg", "<path", "<<", "not well-formed"},
        {"Symbols", "symbols/drawings.svg", "<g id=\"pin", "<<", "not well-formed"},
        {"Symbols", icons, "17x17 bmp", "17x17 jpg", "icons are png, bmp or gif"},
        {"Symbols", icons, "street_arrow ", "tunnel ", "tunnel stands twice"},
        {"Symbols", "symbols/LineStyles.txt", "1 DASH", "l DASH", "neither a number"},
    };
    for (const auto& c : cases) {
        const std::string texto = Lee(datos / c.fichero), before = texto.substr(0, texto.find(c.isGood));
        // The change is made in a temporary string; texto keeps the original for putting back.
        PutFile(datos / c.fichero, std::string(texto).replace(before.size(), strlen(c.isGood), c.bad));
        // Further messages may follow from the same mistake here, so just the first is compared.
        const std::string messages = Pack(c.packer), primero = messages.substr(0, messages.find('\n'));
        const std::string linea = std::to_string(std::ranges::count(before, '\n') + 1);
        EXPECT_TRUE(primero.starts_with((datos / c.fichero).string() + ':' + linea + ": error: "))
            << c.bad << primero;
        EXPECT_NE(primero.find(c.error), std::string::npos) << primero;
        // An empty text means that the case made the file, so it is removed. Otherwise the next
        // case would meet this mistake again.
        if (texto.empty())
            std::filesystem::remove(datos / c.fichero);
        else
            PutFile(datos / c.fichero, texto);
    }
}

TEST_F(PackDataTool, JoinsTextsByNumberInCompleteLanguages) {
    // Français has an empty text in both files below, so the whole language is left out of the
    // result, even its "c" for number 9.
    PutFile(datos / "idioma/languages.txt",
            "0 \"English\" \"A\"\n1 \"Español\" \"AÑ\"\n2 \"Français\" \"A\"\n3 \"Arabic\" \"B\" \"rtl\"\n");
    PutFile(datos / "idioma/Menu.txt",
            "10 \"say \\\"x\\\"\\n\" \"di \\\\ x\" \"\" \"y\"\n9 \"a\" \"b\" \"c\" \"d\"\n");
    PutFile(datos / "idioma/Fendrilo.txt", "0 \"=|;\" \"b\" \"\" \"c\"\n");
    EXPECT_EQ(Pack("Languages"), "");
    // The texts are sorted by number, so 9 comes before 10 though the source has them the other
    // way round. An escaped quote becomes a plain one, while \n and the doubled backslash stay
    // escaped. The text "=|;" needs no escape, since the first = already ends the key.
    EXPECT_EQ(Lee(raiz / "out/idioma.def"),
              "[Languages]\n0=English\nkeyboard.0=A\n1=Español\nkeyboard.1=AÑ\n3=Arabic|rtl\nkeyboard.3=B\n"
              "[A Fendrilo]\n0\n0==|;\n1=b\n3=c\n"
              "[H Menu]\n9\n0=a\n1=b\n3=d\n10\n0=say \"x\"\\n\n1=di \\\\ x\n3=y\n");
}

TEST_F(PackDataTool, CopiesWhatNoPackerTakes) {
    PutFile(datos / "gps.default", "[A]\nk=1\n");
    PutFile(datos / "sub/b.vxml", "<a/>");
    PutFile(datos / "CMakeLists.txt", "x");
    PutFile(datos / "idioma/Menu.txt", "x");
    EXPECT_EQ(Pack("Plain"), "");
    EXPECT_EQ(Lee(raiz / "out/gps.default"), "[A]\nk=1\n");
    EXPECT_EQ(Lee(raiz / "out/sub/b.vxml"), "<a/>");
    // Just gps.default and the folder sub are there; CMakeLists.txt and the idioma folder were
    // passed over.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(raiz / "out"), {}), 2);

    std::filesystem::remove(datos / "gps.default");
    EXPECT_EQ(Pack("Plain"), "");
    // When a source goes, the copy made by an earlier run must go with it.
    EXPECT_FALSE(std::filesystem::exists(raiz / "out/gps.default"));

    PutFile(datos / "sub/b.vxml", "<a>\n<b></a>");
    EXPECT_NE(Pack("Plain").find("b.vxml:2: error: mismatched tag"), std::string::npos);
    // A refused file doesn't replace its last good copy.
    EXPECT_EQ(Lee(raiz / "out/sub/b.vxml"), "<a/>");
    PutFile(datos / "sub/b.vxml", "<a/>");
    PutFile(datos / "gps.default", "[A]\nk=1\nk=2\n");
    EXPECT_NE(Pack("Plain").find("gps.default:3: error: this key stands twice"), std::string::npos);
}

TEST_F(PackDataTool, TellsTheBuildWhatToWatch) {
    PutFile(datos / "a.txt", "");
    // The blank in this folder's name, like the one in "b c.dat", must come out escaped in the
    // list, or make would take it for two names.
    Packing p(datos, raiz / "out", raiz / "a b/stamp");
    p.Write("b c.dat", p.Read("a.txt"));
    // A folder that doesn't exist counts as empty and doesn't fail the packing.
    EXPECT_TRUE(p.Files("missing").empty());
    EXPECT_TRUE(p.Finish());
    const std::string r = raiz;
    // The data folder itself is listed beside the file that was read. Its time changes when a file
    // is added, which the list of files alone wouldn't show.
    EXPECT_EQ(Lee(raiz / "a b/stamp.d"), r + "/a\\ b/stamp: \\\n " + r + "/data \\\n " + r +
                                             "/data/a.txt \\\n " + r + "/out/b\\ c.dat\n");
}

TEST_F(PackDataTool, MakesTheSameArchivesFromTheSameSources) {
    const std::string svg =
        R"(<svg xmlns="http://www.w3.org/2000/svg" width="2" height="2"><rect width="2" height="2" fill="#f00"/></svg>)";
    std::string zips[2];
    for (std::string& zip : zips) {
        // Whatever the first turn left beside the stamp goes, so the second turn has to make
        // everything anew.
        std::filesystem::remove_all(raiz / "packing");
        Packing p(datos, raiz / "out", raiz / "packing/stamp");
        const std::string png = p.Convert(svg, {"rsvg-convert", "-w", "24"});
        EXPECT_EQ(png.substr(1, 3), "PNG");
        // A PNG has its width in bytes 16 to 19, highest first, so 24 fits in the last of them.
        EXPECT_EQ(png[19], 24);  // its width
        EXPECT_EQ(p.Convert(svg, {"rsvg-convert", "-w", "24"}), png);
        p.WriteZip("symbols/a.zip", {{"b.png", png}, {"a/a.txt", "text"}});
        EXPECT_TRUE(p.Finish());
        zip = Lee(raiz / "out/symbols/a.zip");
    }
    // Zip entries have a field for the time, so the hour of packing must not get into them or the
    // two archives would differ.
    EXPECT_EQ(zips[0], zips[1]);
    VectorS<DString> names;
    EXPECT_TRUE(GetListaZip((raiz / "out/symbols/a.zip").c_str(), names));
    ASSERT_EQ(names.Numero(), 2);
    // The entries keep the order in which they were given; sorted, this one would come first.
    EXPECT_EQ(names[1], "a/a.txt");

    Packing p(datos, raiz / "out", raiz / "packing/stamp");
    // A converter that fails must throw, so that no broken picture gets into an archive.
    EXPECT_THROW(p.Convert("no picture", {"rsvg-convert"}), std::exception);
    EXPECT_THROW(p.Read("nothing.txt"), std::exception);
}

}  // namespace
