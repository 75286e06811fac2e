/*
 * Drives Get_Nombre_Archivo without a real window: a function in FileDialog::Answer plays the
 * user, looks at what the dialog was given, picks names and accepts or cancels. The proposed name,
 * the chosen entry and the typed text together decide the final name and format, and the tests
 * follow that path through replacing, start folders and the lists of recent files. Questions and
 * warnings are collected by callbacks instead of being shown. These callbacks and the remembered
 * folders are global, so each test has to hand them back.
 */
#include "elements/filetypes/FileNameDialog.h"

#include <gmock/gmock.h>

#include "base/System.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "support/WithSettings.h"
#include "vcl/dialogs/FileDialog.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

class FileNames : public WithSettings {
protected:
    std::vector<std::string> questions, avisos;
    // What the message box returns: with 6 the existing file is replaced, with 7 the dialog opens
    // again.
    int answer = 6;

    void SetUp() override {
        WithSettings::SetUp();
        // Has to be in place before Init2 loads language 0, since the questions and warnings are
        // compared as English text.
        std::filesystem::copy(BUILD_DATA "/idioma.def", WithFolders::datos / "idioma.def");
        DString error;
        ASSERT_TRUE(PtrIdiomaDef->Init2(0, error));
        ElemsIO.SetCallbackMessageBox([this](const char* texto, const char* title, int) {
            questions.push_back(std::string(title) + ": " + texto);
            return answer;
        });
        CallbackWarningsVarnoGPS.Func = [this](int codigo, const char* texto, int) {
            avisos.push_back(std::to_string(codigo) + " " + texto);
        };
    }
    // The callbacks hold a pointer to this fixture, so they are removed before it goes. The
    // folders remembered from earlier dialogs are dropped too, or the next test would open in
    // them.
    void TearDown() override {
        FileDialog::Answer = nullptr;
        NomArchivos_SetCallbackFileOpen({});
        ElemsIO.SetCallbackMessageBox({});
        CallbackWarningsVarnoGPS.Func = nullptr;
        datos_dlg_archivos_DeleteGlobals();
        WithSettings::TearDown();
    }

    static void Choose(FileDialog& d, const std::string& nom) { d.names.Anyade(TStringNomFitx(nom.c_str())); }
};

TEST_F(FileNames, SavedNamesAndFormatsFitEachOther) {
    // One row is one dialog: what the caller proposes, what the dialog must show, what the user
    // then picks and types, and the name and format that must result. A subtipo of -1 leaves the
    // format open; a formato of -1 is expected from the kinds without a list of formats.
    const struct {
        const char* what;
        int tipo;
        const char* proposed;
        int subtipo;
        const char* shown;
        int entry;   // that it opens with
        int chosen;  // by the user
        const char* written;
        const char* nombre;
        int formato;
    } cases[] = {
        {"bare name", TA_Rutas, "", -1, "", 0, 0, "a", "a.rte", 800},
        {"format given", TA_Rutas, "", 803, "", 1, 1, "a", "a.gpx", 803},
        {"format of the name", TA_Rutas, "a.gpx", -1, "a.gpx", 1, 1, "a.gpx", "a.gpx", 803},
        {"unknown extension", TA_Rutas, "a.xyz", -1, "a", 0, 0, "a", "a.rte", 800},
        {"another format chosen", TA_Rutas, "a.rte", -1, "a.rte", 0, 1, "a.rte", "a.gpx", 803},
        {"another extension typed", TA_Rutas, "a.rte", -1, "a.rte", 0, 0, "a.gpx", "a.gpx", 803},
        {"only the stem replaced", TA_Rutas, "a.rte", -1, "a.rte", 0, 0, "b.gpx.rte", "b.gpx", 803},
        {"a stem with a dot", TA_Rutas, "a.gpx.rte", -1, "a.gpx.rte", 0, 0, "a.gpx.rte", "a.gpx.rte", 800},
        {"same extension, other format", TA_Rutas, "a.rte", -1, "a.rte", 0, 2, "a.rte", "a.rte", 804},
        {"a date at the end", TA_Rutas, "a.rte", -1, "a.rte", 0, 1, "28.12", "28.12.gpx", 803},
        {"a title", TA_Rutas, "To St. Anton", -1, "To St. Anton", 0, 0, "To St. Anton", "To St. Anton.rte",
         800},
        {"... no list", TA_Html, "", -1, "", 0, 0, "28.12", "28.12.html", -1},
        {"a format of others", TA_Recordings, "", -1, "", 0, 0, "a.kml", "a.kml", 0},
        {"all files, extension typed", TA_VuelosTexto, "", -1, "", 0, 3, "a.xyz", "a.xyz", 1000},
        {"all files, bare name", TA_VuelosTexto, "", -1, "", 0, 3, "a", "a", 1000},
        {"formats without a list", TA_Html, "a", -1, "a", 0, 0, "a", "a.html", -1},
        {"only the stem replaced, no list", TA_Html, "a.html", -1, "a.html", 0, 0, "b.html.html", "b.html",
         -1},
        {"any file", TA_Descarga, "a.xyz", -1, "a.xyz", 0, 0, "a.xyz", "a.xyz", -1},
        {"no file name's letters", TA_Rutas, "a:\"b\".rte", -1, "a__b_.rte", 0, 0, "a", "a.rte", 800},
        {"an address", TA_Rutas, "http://h/a.rte", -1, "", 0, 0, "a", "a.rte", 800},
    };
    // A newly chosen entry wins over an unchanged name: a.rte with entry 1 becomes a.gpx. A newly
    // typed extension wins over an unchanged entry: a.gpx with entry 0 gives format 803. In
    // "b.gpx.rte" only the stem was typed over, so the old .rte is dropped, but a.gpx.rte stays
    // whole when it was proposed that way. "28.12" and "To St. Anton" have dots that begin no
    // extension, so one is added.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        FileDialog::Answer = [&](FileDialog& d) {
            EXPECT_EQ(d.mode, FileDialog::Save);
            EXPECT_EQ(d.title, "Save it");
            EXPECT_EQ(d.name, c.shown);
            EXPECT_EQ(d.entry, c.entry);
            // The entry goes both ways: the dialog opens with the one suited to the proposal and
            // hands back the user's choice.
            d.entry = c.chosen;
            Choose(d, (raiz / c.written).string());
            return true;
        };
        TStringNomFitx nom(c.proposed);
        // Also goes both ways: the format wished for on entry, the one settled on afterwards.
        auto subtipo = ESubtipoArchivo(c.subtipo);
        EXPECT_TRUE(Get_Nombre_Archivo(ETipoArchivo(c.tipo), nom, GNA_Guardar, "&Save it", nullptr, nullptr,
                                       &subtipo));
        EXPECT_STREQ(nom.c_str(), (raiz / c.nombre).c_str());
        EXPECT_EQ(subtipo, c.formato);
    }
    EXPECT_THAT(questions, ElementsAre());
}

TEST_F(FileNames, AsksBeforeAFileIsReplaced) {
    PutFile(raiz / "a.rte", "old");
    int times = 0;
    FileDialog::Answer = [&](FileDialog& d) {
        // The bare "a" becomes a.rte, which exists, so the question comes only after the extension
        // is added. The second call finds that full name proposed and cancels.
        if (++times == 1) return Choose(d, (raiz / "a").string()), true;
        EXPECT_EQ(d.name, "a.rte");  // asked again
        EXPECT_EQ(d.folder, raiz.c_str());
        return false;
    };
    answer = 7;
    TStringNomFitx nom("b.rte");
    EXPECT_FALSE(Get_Nombre_Archivo(TA_Rutas, nom, GNA_Guardar, ""));
    EXPECT_EQ(times, 2);
    // After refusing and cancelling, the caller's name must be as it was.
    EXPECT_EQ(nom, "b.rte");
    EXPECT_THAT(questions, ElementsAre("VarnoGPSPerdo: a.rte exists already. Replace it?"));
    answer = 6;
    // Counted from zero again, so that the first call picks the file and the answer 6 lets it
    // through.
    times = 0;
    EXPECT_TRUE(Get_Nombre_Archivo(TA_Rutas, nom, GNA_Guardar, ""));
    EXPECT_EQ(nom, (raiz / "a.rte").c_str());
}

TEST_F(FileNames, OpensInTheRightFolder) {
    // Returns the folder the dialog opens in. The dialog is cancelled each time, so no folder is
    // remembered between calls and the proposed name must stay untouched.
    const auto en = [&](const char* proposed, const char* carpeta) {
        std::string abierto;
        FileDialog::Answer = [&](FileDialog& d) { return abierto = d.folder.c_str(), false; };
        TStringNomFitx nom(proposed);
        EXPECT_FALSE(Get_Nombre_Archivo(TA_Relieves, nom, GNA_Abrir, "", nullptr, carpeta));
        EXPECT_EQ(nom, proposed);
        return abierto;
    };
    const std::string one = (raiz / "one").string(), two = (raiz / "two").string();
    std::filesystem::create_directories(one);
    std::filesystem::create_directories(two);
    Config->Directorios.Maps2.Texto = ("/missing;" + two).c_str();
    PutFile(two + "/a.hdr", "x");
    // Of the configured folders the first that exists is taken, without a warning for /missing.
    EXPECT_EQ(en("", nullptr), two);
    // The caller's folder beats the configured ones, even though a.hdr lies in the other. An
    // address has no folder of its own, so it changes nothing, but a full path in the proposed
    // name beats the caller's folder.
    EXPECT_EQ(en("a.hdr", one.c_str()), one);
    EXPECT_EQ(en("http://host/a.hdr", one.c_str()), one);
    EXPECT_EQ(en((two + "/a.hdr").c_str(), one.c_str()), two);
    EXPECT_THAT(avisos, ElementsAre());
    // Unlike a configured folder, a missing one that the caller names is reported, and the dialog
    // gets no folder at all.
    EXPECT_EQ(en("", "/missing"), "");
    EXPECT_THAT(avisos, ElementsAre("36001 Folder does not exist: /missing"));

    Config->Directorios.Maps2.Texto = one.c_str();  // empty: the user's files are elsewhere
    DString documents;
    Mac_GetPathDocs(documents);
    std::filesystem::create_directories(documents.c_str());
    EXPECT_EQ(en("", nullptr), documents.c_str());
    // Accepting a file is what makes its folder remembered, and from then on it goes before the
    // configured one.
    FileDialog::Answer = [&](FileDialog& d) { return Choose(d, two + "/a.hdr"), true; };
    TStringNomFitx nom;
    EXPECT_TRUE(Get_Nombre_Archivo(TA_Relieves, nom, GNA_Abrir, ""));
    EXPECT_EQ(en("", nullptr), two);  // where he was last
}

TEST_F(FileNames, PreparesNamesWithoutADialog) {
    // Any dialog opened here fails the test: these modes must accept the name as it stands and
    // leave the recent files alone.
    FileDialog::Answer = [](FileDialog&) { return ADD_FAILURE(), false; };
    for (const auto modo : {GNA_Seleccionar, GNA_Destino}) {
        TStringNomFitx nom("/usr/share/a.hgt");
        EXPECT_TRUE(Get_Nombre_Archivo(TA_Descarga, nom, modo, ""));
        EXPECT_EQ(nom, "/usr/share/a.hgt");
    }
    EXPECT_STREQ(Config->Files.Recent[0], "");
    TStringNomFitx nom;
    // A kind that doesn't exist is refused with a message before any dialog opens.
    EXPECT_FALSE(Get_Nombre_Archivo(ETipoArchivo(999), nom, GNA_Abrir, ""));
    EXPECT_THAT(questions, ElementsAre("Unknown extension: "));
}

TEST_F(FileNames, RemembersFilesByKind) {
    FileDialog::Answer = [](FileDialog& d) {
        EXPECT_EQ(d.mode, FileDialog::OpenSeveral);
        for (const char* nom : {"/usr/share/a b.vdem", "/usr/share/b.igc", "/usr/share/c.gpx"})
            Choose(d, nom);
        return true;
    };
    TStringNomFitx nom;
    VectorS<TStringNomFitx> names;
    EXPECT_TRUE(Get_Nombre_Archivo(TA_General, nom, GNA_AbrirVarios, "", &names));
    // With several files the single name receives the last one, while the list gets all three.
    EXPECT_EQ(nom, "/usr/share/c.gpx");
    EXPECT_EQ(names.Numero(), 3);
    auto& f = Config->Files;
    // The newest comes first, so the file chosen first ends up third. Each file also goes into the
    // lists of its kind, and a .vdem counts both as a relief and as a map.
    EXPECT_STREQ(f.Recent[0], "/usr/share/c.gpx");
    EXPECT_STREQ(f.Recent[2], "/usr/share/a b.vdem");
    EXPECT_STREQ(f.Recent_Dems[0], "/usr/share/a b.vdem");
    EXPECT_STREQ(f.Recent_Maps[0], "/usr/share/a b.vdem");
    EXPECT_STREQ(f.Recent_Tracks[0], "/usr/share/b.igc");
    EXPECT_STREQ(f.Recent_Profiles[0], "/usr/share/c.gpx");
    const Path desktop = Path(getenv("XDG_DATA_HOME")) / "recently-used.xbel";
    // The desktop's own list holds addresses, so the space in the name has to be written as %20.
    EXPECT_THAT(Lee(desktop), HasSubstr("file:///usr/share/a%20b.vdem"));

    Config->General.SaveRecents = false;
    Nuevo_Archivo_Recent("/usr/share/d.rte");
    EXPECT_STREQ(f.Recent_Rtes[0], "");
    Config->General.SaveRecents = true;
    Nuevo_Archivo_Recent("/tmp/d.rte");  // gone tomorrow
    EXPECT_STREQ(f.Recent_Rtes[0], "");
    EXPECT_THAT(Lee(desktop), Not(HasSubstr("d.rte")));

    // A desktop list that can't be read is left exactly as it is, while the program's own list
    // still takes the file.
    PutFile(desktop, "damaged");
    Nuevo_Archivo_Recent("/usr/share/d.rte");
    EXPECT_STREQ(f.Recent_Rtes[0], "/usr/share/d.rte");
    EXPECT_EQ(Lee(desktop), "damaged");
    std::filesystem::remove(desktop);
}

TEST_F(FileNames, AWindowMayBringItsOwnDialog) {
    Config->Directorios.Perfiles.Texto = "/p1;/p2";
    Config->Directorios.Perfiles.Init(true);
    // Stands in for the whole dialog. The name arrives split into "a" and "kml", with entry 2
    // selected, and carpetas holds one folder list per format, each closed by a bar. Answering
    // with entry 1 and a bare "b" must give b.gpx, so the extension is still added after the
    // callback returns.
    NomArchivos_SetCallbackFileOpen([](TOpenFileNameVarno& d) {
        EXPECT_EQ(d.carpeta, "/p1;/p2");
        EXPECT_EQ(d.carpetas, "/p1;/p2|/p1;/p2|");
        EXPECT_EQ(d.extension, "kml");
        EXPECT_EQ(d.nombre, "a");
        EXPECT_EQ(d.indice, 2);
        EXPECT_FALSE(d.neverOtherFolders);
        // Without accepted the choice would not count; zoom travels back to the caller through its
        // pointer.
        d.accepted = d.zoom = true;
        d.indice = 1;
        d.chosen = "/usr/share/b";
    });
    TStringNomFitx nom("a.kml");
    ESubtipoArchivo subtipo = ST_All;
    bool zoom = false;
    EXPECT_TRUE(Get_Nombre_Archivo(TA_PerfilesGPX, nom, GNA_Guardar, "", nullptr, nullptr, &subtipo, {},
                                   nullptr, &zoom));
    EXPECT_EQ(nom, "/usr/share/b.gpx");
    EXPECT_EQ(subtipo, ST_GPX_Perfil);
    EXPECT_TRUE(zoom);
    DialogFormats f;
    Obten_Strings_Tipo(TA_PerfilesGPX, true, "", f);
    EXPECT_EQ(f.carpeta, "/usr/share");  // where the user was
}

}  // namespace
