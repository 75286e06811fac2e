/*
 * Checks which kind of element a file name stands for, and which formats, filter text and start
 * folder a file dialog gets for each kind. Obten_Strings_Tipo fills one DialogFormats, whose list
 * and filter must describe the same entries in the same order. Plug-in functions, the prototype
 * mode of Registro and the folders set by the user are global and change these answers, so the
 * fixture resets them after each test.
 */
#include <gmock/gmock.h>

#include "base/TRegistroUsuario.h"
#include "elements/filetypes/FileTypes.h"
#include "files/translations/TIdiomaDef.h"
#include "support/WithSettings.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

class FileKinds : public WithSettings {
protected:
    void SetUp() override {
        WithSettings::SetUp();
        std::filesystem::copy(BUILD_DATA "/idioma.def", WithFolders::datos / "idioma.def");
        DString error;
        ASSERT_TRUE(PtrIdiomaDef->Init2(0, error));
    }
    void TearDown() override {
        datos_dlg_archivos_DeleteGlobals();
        PlugInFormats = {};
        Registro.SetPrototypeMode(false);
        WithSettings::TearDown();
    }

    // Expects the kind to be known. For kinds without formats, Obten_Strings_Tipo has to be called
    // directly.
    static DialogFormats Formats(int tipo, bool guardar = false, const char* proposed = "") {
        DialogFormats f;
        EXPECT_TRUE(Obten_Strings_Tipo(ETipoArchivo(tipo), guardar, proposed, f));
        return f;
    }
    static std::vector<int> Subtypes(const DialogFormats& f) {
        std::vector<int> v;
        for (const TDatosSubtipo& s : f.lista) v.push_back(s.subtipo);
        return v;
    }
    // Joins the extensions with commas and keeps their order, so a test can compare them as one
    // text.
    static std::string Extensions(const TDatosSubtipo& s) {
        std::string t;
        for (const DString& e : s.extensiones) t += std::string(t.empty() ? "" : ",") + e.c_str();
        return t;
    }
};

TEST_F(FileKinds, TellsWhichElementReadsAFile) {
    // Nothing else here claims .fit and .vwdem, so the results 0 and 6 for them rest on these two
    // functions.
    PlugInFormats.EsFicheroTrack = [](const TStringNomFitx& f) { return f.es_extension("fit"); };
    PlugInFormats.EsFicheroDEMp = [](const TStringNomFitx& f) { return f.es_extension("vwdem"); };
    // The dot makes the folder's name look like one with an extension, yet it must be recognised
    // as a folder.
    std::filesystem::create_directories(raiz / "photos.old");
    const std::string carpeta = (raiz / "photos.old").string();
    const struct {
        std::string nom;
        // A hint of -1 or a tipo of -1 means that none is given. They decide only where the
        // extension is open: a.txt is 8 by itself, 3 with hint 3 and 0 with kind 0, but a.wpt
        // stays 3 even with hint 0.
        int hint, tipo, es;
    } cases[] = {
        {"a.txt", -1, -1, 8},        {"a.txt", -1, 0, 0},
        {"a.txt", -1, 4, 3},         {"a.txt", 0, -1, 0},
        {"a.txt", 3, -1, 3},         {"a.txt", 48, -1, 15},
        {"a.html", 48, -1, 15},      {"a.html", -1, -1, -1},
        {"a.Igc ", -1, -1, 0},       {"a.wpt", -1, -1, 3},
        {"a.rte", -1, -1, 1},        {"a.xcjt", -1, -1, 19},
        {"a.kml", -1, -1, 49},       {"a.fit", -1, -1, 0},
        {"a.zna", -1, -1, 8},        {"a.vwdem", -1, -1, 6},
        {"a.hdr", -1, -1, 6},        {"a.jpg", -1, -1, 36},
        {carpeta, -1, -1, 35},       {"a.ogv", -1, -1, 37},
        {"a.ogg", -1, -1, 65},       {"a.pol", -1, -1, 13},
        {"a.vgs", -1, -1, 58},       {"a.nq_creatorb", -1, -1, 62},
        {"run.quality", -1, -1, 63}, {"a.wpt", 0, -1, 3},
        {"noextension", -1, -1, -1}, {"", -1, -1, -1},
        {"a.Jpeg", -1, -1, 36},
    };
    for (const auto& c : cases)
        EXPECT_EQ(TipoExtension(c.nom.c_str(), TTipoObjetoGPS(c.hint), ETipoArchivo(c.tipo)), c.es)
            << c.nom << " " << c.hint << " " << c.tipo;
    // With the last argument set, a folder is no longer an answer.
    EXPECT_EQ(TipoExtension(carpeta.c_str(), OBJ_None, TA_None, true), OBJ_None);
}

TEST_F(FileKinds, OffersTheFormatsOfEachKind) {
    // The leading -1 is the entry for all formats together, which is offered for opening only.
    // Saving also leaves out formats that can only be read here and adds two others, 305 and 4.
    EXPECT_THAT(Subtypes(Formats(TA_Balizas)), ElementsAre(-1, 700, 705, 710, 707, 702, 709, 706));
    EXPECT_THAT(Subtypes(Formats(TA_Balizas, true)), ElementsAre(700, 705, 710, 707, 305, 4));
    EXPECT_THAT(Subtypes(Formats(TA_RelievesDEM)), ElementsAre(-1, 500, 502, 503, 504));
    EXPECT_THAT(Subtypes(Formats(TA_Capas)), ElementsAre(1600));
    Registro.SetPrototypeMode(true);
    EXPECT_THAT(Subtypes(Formats(TA_Capas)), ElementsAre(1600, 1601));

    // Text files of maps can be opened, but not among "all maps".
    const DialogFormats maps = Formats(TA_Mapas);
    EXPECT_EQ(maps.lista[0].subtipo, ST_All);
    EXPECT_EQ(maps.lista[maps.lista.Numero() - 1].subtipo, ST_OpenAir);
    const std::string filtro = maps.filtro.c_str();
    // Cuts off everything from the second entry on, so that only the patterns of "all maps" are
    // searched.
    EXPECT_THAT(filtro.substr(0, filtro.find("|Maps")), Not(HasSubstr("*.TXT")));
    // Opening accepts both extensions, but a file is saved under the first alone.
    EXPECT_EQ(Extensions(maps.lista[maps.lista.Busca(ST_MPVF)]), "MPVF,VMAP");
    const DialogFormats vectorMaps = Formats(TA_MapasVectoriales, true);
    EXPECT_EQ(Extensions(vectorMaps.lista[vectorMaps.lista.Busca(ST_MPVF)]), "MPVF");

    // One format is not "all formats".
    TVecDatosSubtipo one;
    DString filter;
    one.AnyadeF(ST_BMP, filter);
    // With a single format no entry is put in front; that format just takes the label "Images".
    one.AnyadeTodosAlPrincipio("Images", filter);
    EXPECT_STREQ(filter, "Images (*.BMP)|*.BMP");
    PlugInFormats.GetListaFormatosRaster = [](TVecDatosSubtipo& lista, DString& filtro, bool writable) {
        // Holds for the opening dialog too: both calls below ask the plug-in for formats that can
        // be written.
        EXPECT_TRUE(writable);
        lista.AddPlugIn("WebP", "webp", "", filtro);
    };
    const DialogFormats pictures = Formats(TA_Imagenes);
    EXPECT_THAT(pictures.filtro.c_str(), testing::StartsWith("Images (*.bmp,*.png,*.jpg,*.webp)|*.BMP;"));
    // The plug-in's format gets the number 20000, and its extension must also appear in the entry
    // for all images.
    EXPECT_THAT(Subtypes(pictures), ElementsAre(-1, ST_BMP, 119, ST_JPG, 20000));
    EXPECT_THAT(Subtypes(Formats(TA_Imagenes, true)), ElementsAre(ST_BMP, 119, ST_JPG, 20000));
    EXPECT_THAT(Formats(TA_Vuelos).filtro.c_str(), testing::StartsWith("All known formats|*.TRK;*.IGC;"));
    EXPECT_THAT(Formats(TA_Pulsos).filtro.c_str(),
                testing::StartsWith("All known formats|*.HRM;*.CSV;*.TRK;"));

    // The first format gives the default extension, unless the proposed name brings a known one:
    // x.igc gives "igc".
    EXPECT_EQ(Formats(TA_Vuelos, true).extension, "TRK");
    EXPECT_EQ(Formats(TA_Vuelos, true, "x.igc").extension, "igc");
    // What opens as a track is among those of File, Open.
    const DialogFormats general = Formats(TA_General);
    EXPECT_EQ(general.indice, 2);
    EXPECT_THAT(Extensions(general.lista[general.lista.Busca(ST_Grupo_Vuelos)]),
                testing::AllOf(HasSubstr("TRK,IGC"), HasSubstr("NMEA"), HasSubstr("IGZ"), HasSubstr("GPX"),
                               Not(HasSubstr("TXT"))));
    DialogFormats f;
    for (const int no : {-1, 6, 61}) EXPECT_FALSE(Obten_Strings_Tipo(ETipoArchivo(no), false, "", f));
}

// Goes through every kind for opening and saving, with prototype formats included, to catch a
// filter that has come apart from its list.
TEST_F(FileKinds, FiltersAreWholeAndGoWithTheirFormats) {
    Registro.SetPrototypeMode(true);
    int tipos = 0;
    for (int tipo = 0; tipo <= 61; ++tipo)
        for (const bool guardar : {false, true}) {
            DialogFormats f;
            if (!Obten_Strings_Tipo(ETipoArchivo(tipo), guardar, "", f)) continue;
            // Adds one only in the saving round, so 52 is the number of kinds that can be saved. A
            // new kind changes it.
            tipos += guardar;
            VectorS<DString> parts;
            f.filtro.Separa_En_Palabras("|", parts, -1, true);
            EXPECT_THAT(f.filtro.c_str(), Not(HasSubstr("_???_"))) << tipo;
            // The filter alternates between a label and its patterns, split by bars, so an odd
            // number of parts means that one is missing. Patterns stand at 1, 3, 5 and so on.
            EXPECT_EQ(parts.Numero() % 2, 0) << tipo << f.filtro.c_str();
            for (int i = 1; i < parts.Numero(); i += 2)
                EXPECT_THAT(parts[i].c_str(), testing::AnyOf(testing::StartsWith("*."), "RUN.QUALITY"));
            // Some kinds have a filter but no list of formats; there is nothing to compare for
            // them.
            if (!f.lista.Numero()) continue;
            // One label and one pattern part belong to each format: three formats need six parts.
            EXPECT_EQ(parts.Numero(), 2 * f.lista.Numero()) << tipo;
            for (const TDatosSubtipo& s : f.lista) EXPECT_EQ(s.tipo, tipo);
        }
    EXPECT_EQ(tipos, 52);
}

TEST_F(FileKinds, FindsAFormatByExtension) {
    DialogFormats f = Formats(TA_Balizas);
    EXPECT_EQ(f.lista.BuscaSubtipo_Por_Extension("a.Kml"), ST_KMZ_Balizas);
    EXPECT_EQ(f.lista.BuscaSubtipo_Por_Extension("a.kml", TA_Balizas), ST_KMZ_Balizas);
    // The formats in this list belong to another kind, so the extension alone is not enough for a
    // match.
    EXPECT_EQ(f.lista.BuscaSubtipo_Por_Extension("a.kml", TA_Rutas), ST_All);
    EXPECT_EQ(f.lista.Busca_Por_Extension("a"), -1);  // though the first entry has an empty extension
    EXPECT_EQ(f.lista.Busca_Por_Extension("a.xyz"), -1);
}

TEST_F(FileKinds, OpensWhereTheUserWasLast) {
    Config->Directorios.Rutas.Texto = "/r1;/r2";
    Config->Directorios.Rutas.Init(true);
    Config->Directorios.Maps2.Texto = "/m1;/m2";
    Config->Directorios.Maps2.Init(true);
    // Routes open in the first configured folder, reliefs are given the whole list. The entries of
    // single formats keep the whole list for routes as well.
    EXPECT_EQ(Formats(TA_Rutas).carpeta, "/r1");
    EXPECT_EQ(Formats(TA_Relieves).carpeta, "/m1;/m2");
    EXPECT_EQ(Formats(TA_Scripts).carpeta, (WithFolders::datos / "scripts").c_str());
    EXPECT_EQ(Formats(TA_Rutas).lista[1].carpeta, "/r1;/r2");
    EXPECT_EQ(Formats(TA_Zip).carpeta, "");
    // The main folder serves the kinds that have no folder of their own, such as TA_Zip. A folder
    // set for the user replaces the configured one until the globals are deleted.
    Ini_Nom_Archivos("/main");
    Set_Dir_Usuario(TA_Rutas, "/mine");
    EXPECT_EQ(Formats(TA_Zip).carpeta, "/main");
    EXPECT_EQ(Formats(TA_Rutas).carpeta, "/mine");
    datos_dlg_archivos_DeleteGlobals();
    EXPECT_EQ(Formats(TA_Rutas).carpeta, "/r1");
}

}  // namespace
