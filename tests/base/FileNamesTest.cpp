/*
 * Feeds literal paths to the file-name class and compares the text that comes out, from taking a
 * name apart to rewriting it, comparing it and moving it to the program's folders. Tests with a
 * table run one loop over its rows, so a new rule mostly needs just a new row. The tests of
 * program folders and temporary names share static folders set through SetFolders, and the volume
 * test uses an environment variable. Both are put back afterwards, because other tests in the same
 * process count on finding them unset. HOME has to be set, since expected paths are built from it.
 */
#include "base/TStringNomFitx.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <string>

namespace fs = std::filesystem;
using Nom = TStringNomFitx;

namespace {

// The program's folders for the time of a test.
struct TestFolders {
    // Initialised before the constructor body, which builds two of the folders from it. A null
    // from getenv could not be made into a path, hence the need for HOME.
    const fs::path raiz = fs::path(getenv("HOME")) / "nombres";
    TestFolders() {
        // The tests below show the order: the first folder answers Set_Path_ExeF, the second
        // Set_Path_Exe, the third Set_Path_AppData and the sixth SetTempFile. With the fourth and
        // fifth empty, GetMyDocsPath still gives Documents under HOME.
        Nom::SetFolders("/opt/varno/bin/", "/opt/varno/share/data", (raiz / "appdata").c_str(), "", "",
                        (raiz / "temp").c_str());
    }
    // Runs also when an ASSERT leaves the test early, so the folders don't leak into a test that
    // expects none.
    ~TestFolders() { Nom::SetFolders("", "", "", "", "", ""); }
};

// The last slash or backslash ends the folder, and the last dot of what follows begins the
// extension. So "/a.d/b" has no extension, nor has ".profile", whose dot comes first. "To St.
// Anton" and "Walk 28.12" show that a dot inside a title is not taken for one either.
TEST(TStringNomFitx, TakesNamesApart) {
    const struct {
        const char *nombre, *carpeta, *withSlash, *ext, *withoutExt, *extension;
        int niveles;
    } cases[] = {
        {"/a/b/c.tar.gz", "/a/b", "/a/b/", "c.tar.gz", "c.tar", "gz", 2},
        {"a\\b.txt", "a", "a\\", "b.txt", "b", "txt", 1},
        {"b", "", "", "b", "b", "", 0},
        {"/a.d/b", "/a.d", "/a.d/", "b", "b", "", 1},
        {".profile", "", "", ".profile", ".profile", "", 0},
        {"a/", "a", "a/", "", "", "", 1},
        {"/b.x", "", "/", "b.x", "b", "x", 0},
        {"To St. Anton", "", "", "To St. Anton", "To St. Anton", "", 0},
        {"Walk 28.12", "", "", "Walk 28.12", "Walk 28.12", "", 0},
        {"", "", "", "", "", "", 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.nombre);
        const Nom n(c.nombre);
        EXPECT_STREQ(n.npath(), c.carpeta);
        // Unlike npath, this keeps the separator as written, "a\" for "a\b.txt". It also tells the
        // root from no folder: "/b.x" gives "/" here, but an empty npath.
        EXPECT_STREQ(n.Obten_Carpeta(), c.withSlash);
        EXPECT_STREQ(n.nom_fitx_ext(), c.ext);
        EXPECT_STREQ(n.nom_fitx_sinext(), c.withoutExt);
        EXPECT_STREQ(n.extension(), c.extension);
        // Counts named folders: "/a/b/c.tar.gz" gives 2, while "/b.x" gives 0 because the root has
        // no name.
        EXPECT_EQ(n.Obten_Num_Carpetas(), c.niveles);
    }
    EXPECT_TRUE(Nom("a.TXT").es_extension("txt"));
    EXPECT_TRUE(Nom("a").es_extension(""));
    // Letter case is ignored, and "tiff" also passes for "TIF".
    EXPECT_TRUE(Nom("a.tiff").es_extension("TIF"));
    EXPECT_FALSE(Nom("a.jpeg").es_extension("tif"));
    // A '!' parts an archive from the member inside it, and the main file is what stands before
    // it.
    EXPECT_STREQ(Nom("/a/b.zip!c.txt").MainFile(), "/a/b.zip");
    Nom padre;
    DString last;
    // The final slash does not count as an empty last part: "/a/b/" splits into "/a/", with its
    // slash, and "b", without one.
    EXPECT_TRUE(Nom("/a/b/").Separa_Carpeta_Padre_y_Esta(padre, last));
    EXPECT_STREQ(padre, "/a/");
    EXPECT_STREQ(last, "b");
    EXPECT_FALSE(Nom("").Separa_Carpeta_Padre_y_Esta(padre, last));
}

// With <<, a text joins as a further path part and gets a slash where one is lacking, so two '/'
// in a row leave a single one. A number is appended bare and the chain goes on as plain text:
// "/a/b" << 5 << "c" gives "/a/b5c". Texto() also appends without a slash.
TEST(TStringNomFitx, ChangesNames) {
    const struct {
        const char* before;
        // Holding the call in the row lets methods with different arguments share one loop. In the
        // row Set_Path(n) the argument is the very object being changed, so its old text must
        // still be readable while the new one is built: "/a/b.txt" becomes "/a/b.txt/b.txt".
        std::function<void(Nom&)> change;
        const char* after;
    } cases[] = {
        {"/a/b.txt", [](Nom& n) { n.Cambia_Ext("gpx"); }, "/a/b.gpx"},
        {"/a.d/b", [](Nom& n) { n.Cambia_Ext(".gpx"); }, "/a.d/b.gpx"},
        {"/a/b.txt", [](Nom& n) { n.Cambia_Ext(""); }, "/a/b"},
        {"b.c", [](Nom& n) { n.Anyade_Ext_sinohay("gpx"); }, "b.c"},
        {"b", [](Nom& n) { n.Anyade_Ext_sinohay("gpx"); }, "b.gpx"},
        {"b.c.d", [](Nom& n) { n.Elimina_Ultima_Extension(); }, "b.c"},
        {"/a/b.txt", [](Nom& n) { n.StrcatNom("_2"); }, "/a/b_2.txt"},
        {"/a/b.txt", [](Nom& n) { n.Set_nom_fitx_ext("c.d"); }, "/a/c.d"},
        {"/a/b.txt", [](Nom& n) { n.Set_nom_fitx_sinext("c"); }, "/a/c.txt"},
        {"/a/b.txt", [](Nom& n) { n.Set_Path("/c/"); }, "/c/b.txt"},
        {"/a/b.txt", [](Nom& n) { n.Set_Path(""); }, "b.txt"},
        {"/a/b.txt", [](Nom& n) { n.Set_Path(n); }, "/a/b.txt/b.txt"},
        {"x", [](Nom& n) { n.Set_Path_y_Fitx("/a", "b"); }, "/a/b"},
        {"b", [](Nom& n) { n.Anyade_dir_sinotiene("/a"); }, "/a/b"},
        {"c/b", [](Nom& n) { n.Anyade_dir_sinotiene("/a"); }, "c/b"},
        {"/a/b", [](Nom& n) { n.Set_Final_Slash(); }, "/a/b/"},
        {"", [](Nom& n) { n.Set_Final_Slash(); }, ""},
        {"a\\b/c", [](Nom& n) { n.Arregla_dir_carac(); }, "a/b/c"},
        {"C:/a:b*?/\"c\"\n<d>|", [](Nom& n) { n.Filtra_Path_Special_Chars(); }, "C:/ab/cd"},
        {"/a/b", [](Nom& n) { n << "c" << DString("/d") << '/' << '/'; }, "/a/b/c/d/"},
        {"", [](Nom& n) { n << "c"; }, "c"},
        {"/a/b", [](Nom& n) { n.Texto() << ".x"; }, "/a/b.x"},
        {"/a/b", [](Nom& n) { n << 5 << "c"; }, "/a/b5c"},
    };
    for (const auto& c : cases) {
        Nom n(c.before);
        c.change(n);
        EXPECT_STREQ(n, c.after) << c.before;
    }
}

// With keep the last part is a file that stays at the end while its folder changes; without it the
// whole name is the folder. For "/a/c/b.txt" and "../d/./e/" the folder goes from /a/c to /a, /a/d
// and /a/d/e. An absolute name stops at its root, also at "FTP1:/", whereas a relative one keeps
// the ".." it cannot resolve.
TEST(TStringNomFitx, ChangesFolderLikeAShell) {
    const struct {
        const char *before, *carpeta;
        bool keep;
        const char* after;
    } cases[] = {
        {"/a/b.txt", "c", true, "/a/c/b.txt"},
        {"/a/b.txt", "symbols\\internal", true, "/a/symbols/internal/b.txt"},
        {"/a/c/b.txt", "../d/./e/", true, "/a/d/e/b.txt"},
        {"/a/b.txt", "../../..", true, "/b.txt"},
        {"/a/b.txt", "/c", true, "/c/b.txt"},
        {"b.txt", "c", true, "c/b.txt"},
        {"b.txt", "../..", true, "../../b.txt"},
        {"/a/", "c", true, "/a/c/"},
        {"/a/b", "c", false, "/a/b/c"},
        {"/a/b", "..", false, "/a"},
        {"/a", "..", false, "/"},
        {"FTP1:/a/b", "../..", true, "FTP1:/b"},
    };
    for (const auto& c : cases)
        EXPECT_STREQ(Nom(c.before).cd(c.carpeta, c.keep), c.after) << c.before << " " << c.carpeta;
}

TEST(TStringNomFitx, MakesNamesRelativeAndAbsolute) {
    for (const char* name : {"/a", "$(VarnoGPSApp)/a", "C:\\a", "C:", "FTP1:/a", "http://a"})
        EXPECT_TRUE(Nom(name).Path_Absoluto()) << name;
    // The root alone does not count as absolute. A colon after more than a device name, as in a
    // time of day, does not make a name absolute, nor does a '$' without its parenthesis.
    for (const char* name : {"/", "a/b", "2021-10-30 12:34:56.jpg", "$a.jpg"})
        EXPECT_FALSE(Nom(name).Path_Absoluto()) << name;

    // A null relative means that the name does not lie under the folder of ref and must stay as it
    // is. Whole folder names are compared, so /ab is not under /a, and letter case counts here,
    // unlike in operator==.
    const struct {
        const char *nombre, *ref, *relative;
    } cases[] = {
        {"/a/b/c.trk", "/a/x.cjt", "b/c.trk"}, {"/a/c.trk", "/a/x.cjt", "c.trk"},
        {"/ab/c.trk", "/a/x.cjt", nullptr},    {"/A/c.trk", "/a/x.cjt", nullptr},
        {"c.trk", "/a/x.cjt", nullptr},
    };
    for (const auto& c : cases) {
        Nom n(c.nombre);
        EXPECT_EQ(n.Quita_Path_ifposible(Nom(c.ref)), c.relative != nullptr) << c.nombre;
        EXPECT_STREQ(n, c.relative ? c.relative : c.nombre);
        // Undoes the step above: "b/c.trk" beside /a/x.cjt becomes "/a/b/c.trk" again. A name that
        // stayed absolute is left alone, and a bare "c.trk" lands in /a.
        n.Set_Path_del_Fitx(Nom(c.ref));
        EXPECT_STREQ(n, c.nombre[0] == '/' ? c.nombre : "/a/c.trk");
    }
    Nom above("../c.trk");
    // The ".." is resolved against the folder of the reference, /a/b, and not merely joined to it.
    above.Set_Path_del_Fitx(Nom("/a/b/x.cjt"));
    EXPECT_STREQ(above, "/a/c.trk");

    int n = 0;
    EXPECT_TRUE(Nom("/A/b/").Es_Archivo_Hijo("/a/B/c/d", n));
    // The number is where the rest begins: "/a/B" takes 4 characters, so index 4 is the slash
    // before "c/d". The final slash of the parent is not counted.
    EXPECT_EQ(n, 4);
    EXPECT_FALSE(Nom("/a/b").Es_Archivo_Hijo("/a/bc", n));
    EXPECT_FALSE(Nom("").Es_Archivo_Hijo("/a", n));
    Nom dentro("/a/B/c/d");
    EXPECT_TRUE(dentro.Resta_Path("/a/b"));
    EXPECT_STREQ(dentro, "c/d");
    // The name is now "c/d", which no longer begins with the folder, so a second subtraction must
    // refuse.
    EXPECT_FALSE(dentro.Resta_Path("/a/b"));
}

TEST(TStringNomFitx, ComparesAsFileNames) {
    // Equality ignores letter case and a final slash, whichever side is the plain text.
    EXPECT_TRUE(Nom("/a/B") == Nom("/A/b/"));
    EXPECT_TRUE(Nom("/a/B") == DString("/A/b/"));
    EXPECT_TRUE(DString("/A/b/") == Nom("/a/B"));
    EXPECT_TRUE(Nom("/a/B") == "/a/b");
    EXPECT_TRUE(Nom("/a/B") != "/a/bc");
    // Compares the folders alone: x and y differ, yet both lie in the same folder.
    EXPECT_TRUE(MismoPath("/a/b/x", "/a/B/y"));
    EXPECT_FALSE(MismoPath("/a/b/x", "/a/y"));

    VectorP<Nom> lista;
    lista.Anyade(new Nom("/a/x"));
    lista.Anyade(new Nom("/a/Y"));
    // Extracting takes the element out of the list and hands it to the caller, who has to delete
    // it; the unique_ptr does so here. The count falls from 2 to 1, and a second search for the
    // same name gives null.
    const std::unique_ptr<Nom> found(Extract_ElemNom_VectorP(lista, "/a/y"));
    ASSERT_TRUE(found);
    EXPECT_STREQ(*found, "/a/Y");
    EXPECT_EQ(lista.Numero(), 1);
    EXPECT_FALSE(Extract_ElemNom_VectorP(lista, "/a/y"));
}

TEST(TStringNomFitx, GoesToTheProgramsFolders) {
    Nom n("x.txt");
    // Has to come before TestFolders: with no folders set the call must fail and leave the name
    // untouched, and coding the name must change nothing.
    EXPECT_FALSE(n.Set_Path_Exe());
    EXPECT_STREQ(n, "x.txt");
    n.CodificaNomFitx();
    EXPECT_STREQ(n, "x.txt");

    const TestFolders carpetas;
    EXPECT_TRUE(n.Set_Path_Exe());
    EXPECT_STREQ(n, "/opt/varno/share/data/x.txt");
    n.CodificaNomFitx();
    // The macro stands for the parent of the data folder, /opt/varno/share, which is why "/data"
    // remains in the coded name.
    EXPECT_STREQ(n, "$(VarnoGPSApp)/data/x.txt");
    n.DescodificaNomFitx();
    EXPECT_STREQ(n, "/opt/varno/share/data/x.txt");
    EXPECT_TRUE(n.Set_Path_ExeD("symbols\\a"));
    EXPECT_STREQ(n, "/opt/varno/share/data/symbols/a/x.txt");
    EXPECT_TRUE(n.Set_Path_ExeF());
    EXPECT_STREQ(n, "/opt/varno/bin/x.txt");
    n.Set_Path_AppData();
    EXPECT_STREQ(n, (carpetas.raiz / "appdata/x.txt").c_str());
    Nom carpeta;
    carpeta.Set_Path_AppData();
    // Compared with == instead of as text, so a final slash on the folder makes no difference.
    EXPECT_TRUE(carpeta == (carpetas.raiz / "appdata").c_str());
    DString docs, nombre;
    EXPECT_TRUE(Nom::GetMyDocsPath(docs, nombre));
    EXPECT_STREQ(docs, (std::string(getenv("HOME")) + "/Documents").c_str());
    EXPECT_STREQ(nombre, "Docs");
}

TEST(TStringNomFitx, FindsTemporaryNames) {
    Nom a, b;
    EXPECT_FALSE(a.SetTempFile());
    const TestFolders carpetas;
    ASSERT_TRUE(a.SetTempFile());
    ASSERT_TRUE(b.SetTempFile());
    // Neither name is written to in between, so the difference cannot come from finding the first
    // file filled.
    EXPECT_STRNE(a, b);
    EXPECT_EQ(a.nom_fitx_ext().strlen(), 10);
    EXPECT_STREQ(a.npath(), (carpetas.raiz / "temp").c_str());
    // After these two calls the temp folder has to exist, since the stream below makes a file but
    // no folders.
    EXPECT_TRUE(a.Verifica_Existencia_Carpeta(true));
    EXPECT_FALSE(a.Verifica_Existencia_Carpeta());

    {
        // The object removes the file when it goes out of scope, which is the reason for the inner
        // block. It takes the name before the file exists, so the name alone has to be enough for
        // the deletion.
        TStringNomFitxDel deleted;
        deleted = a;
        std::ofstream(a.c_str()) << "x";
        chmod(a, 0400);
        a.Quita_Solo_Lectura();
        struct stat datos;
        ASSERT_EQ(stat(a, &datos), 0);
        // The mask drops the file-type bits. Starting from 0400, just the owner gains the right to
        // write, and group and others still have none.
        EXPECT_EQ(datos.st_mode & 0777, 0600u);
    }
    EXPECT_FALSE(fs::exists(a.c_str()));

    ASSERT_TRUE(a.SetTempPath());
    EXPECT_EQ(a[a.strlen() - 1], '/');
    EXPECT_FALSE(a.Verifica_Existencia_Carpeta());
}

TEST(TStringNomFitx, KnowsVolumes) {
    const fs::path base = fs::path(getenv("HOME")) / "volumes";
    fs::create_directories(base / "GARMIN/Garmin");
    // Makes each folder inside base count as a mounted volume, so the test needs no real card.
    setenv("VARNOGPS_VOLUMES", base.c_str(), 1);
    const std::string raiz = (base / "GARMIN/").string();
    const Nom fichero((raiz + "Garmin/a.gpx").c_str());
    EXPECT_STREQ(fichero.Obten_Unidad(), "GARMIN");
    EXPECT_STREQ(fichero.Obten_Unidad_Formateada(false), raiz.c_str());
    // With true the whole name comes back, with false just the root of its volume.
    EXPECT_STREQ(fichero.Obten_Unidad_Formateada(true), fichero);
    Nom n("/home/x");
    n.Set_Path_Volume("GARMIN");
    // An absolute name is dropped in favour of the root of the volume, while the relative one
    // below is kept under that root and gets a final slash.
    EXPECT_STREQ(n, raiz.c_str());
    Nom relative("Garmin\\Maps");
    relative.Arregla_dir_carac();
    relative.Set_Path_Volume("GARMIN");
    EXPECT_STREQ(relative, (raiz + "Garmin/Maps/").c_str());
    // Unset before the last checks, which test the names under /Volumes.
    unsetenv("VARNOGPS_VOLUMES");

    EXPECT_STREQ(Nom("/Volumes/CARD/a/b").Obten_Unidad(), "CARD");
    EXPECT_STREQ(Nom("/Volumes/CARD/a/b").Obten_Unidad_Formateada(false), "/Volumes/CARD/");
    // A bare word counts as the name of a volume, while a path outside the volumes gives an empty
    // one.
    EXPECT_STREQ(Nom("CARD").Obten_Unidad(), "CARD");
    EXPECT_STREQ(Nom("/home/x").Obten_Unidad(), "");
}

TEST(TStringNomFitx, TurnsIntoFileAddresses) {
    Nom n("/a/b c.png");
    n.Codifica_file_url();
    // The space is not escaped, so this is a path with a prefix and not a strictly encoded
    // address.
    EXPECT_STREQ(n, "file:///a/b c.png");
    n.Descodifica_file_url();
    EXPECT_STREQ(n, "/a/b c.png");
    Nom unidad("C:\\a.png");
    unidad.Codifica_file_url();
    EXPECT_STREQ(unidad, "file:///C:/a.png");
    unidad.Descodifica_file_url();
    // The way back does not restore the backslash: "C:\a.png" returns as "C:/a.png".
    EXPECT_STREQ(unidad, "C:/a.png");
}

}  // namespace
