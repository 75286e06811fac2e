/*
 * Tests which folders the settings end up with, how file names are tied to them, and which files
 * are remembered or opened. InitSettings takes a settings text, Crea_Carpetas then settles the
 * folders and creates them, and the getters or Directorios show the result.
 * Codifica_MacrosVarnoGPS puts a macro in place of a folder in a name and
 * Decodifica_MacrosVarnoGPS undoes it, both in the string they are given. The home folder and the
 * command line outlast a test, so the tests that change them reset them.
 */
#include "settings/CommandLine.h"
#include "support/WithSettings.h"

namespace {

class Folders : public WithSettings {
protected:
    // The documents folder may be the program's own already.
    void Docs(const Path& d) {
        TStringNomFitx::SetFolders(raiz.c_str(), datos.c_str(), appdata.c_str(), d.c_str(), "",
                                   (raiz / "tmp").c_str());
    }
};

TEST_F(Folders, EveryFolderSettingGetsAFolder) {
    for (const Path& d : {docs, raiz / "VarnoGPS"}) {
        Docs(d);
        InitSettings("");
        // A documents folder already named VarnoGPS is used as it is; the other gets a VarnoGPS
        // folder within.
        const std::string own = (d == docs ? docs / "VarnoGPS" : d).string();
        Config->Crea_Carpetas(false);
        auto& c = Config->Directorios;
        const struct {
            const char* valor;
            std::string carpeta;
        } cases[] = {
            {c.Mapas, own + "/maps/"},
            {Config->GetDirMapas(), own + "/maps/"},
            {Config->GetDirVuelos(true), own + "/tracks/"},
            {Config->GetDirWpts(), own + "/waypoints/"},
            {Config->GetDirRutas(), own + "/waypoints/"},
            {Config->GetDirFotos(), own + "/waypoints/"},
            {c.Recorded_Tracks4, own + "/tracks/"},
            {c.dir_downloads, own + "/downloads/"},
            {c.Temporal, own + "/temp/"},
            {c.SpeedCams, own + "/Radars/"},
            {c.IconosBalizas_Tot_2, datos.string() + "/symbols/"},
            {c.CacheWebMaps, appdata.string() + "/temp/cache/"},
            {c.dir_fonts_extended, d.string() + "/VarnoGPS/AppData"},
        };
        for (const auto& oneCase : cases) {
            EXPECT_EQ(oneCase.valor, oneCase.carpeta);
            EXPECT_TRUE(std::filesystem::is_directory(oneCase.carpeta)) << oneCase.carpeta;
        }
        EXPECT_EQ(Config->symbols3DFolder, (datos / "symbols/3D/").c_str());
    }
}

TEST_F(Folders, ListsHoldSeveralFolders) {
    const std::string a = raiz / "a", b = raiz / "b;c";
    // The ';' separates folders, so a name that holds one is quoted, and the blank entry drops
    // out: `b` ends up at index 1. Nothing can be created under /proc, so Temporal falls back to
    // its default.
    InitSettings("[Directorios]\nVuelos=" + a + ";  ;\"" + b +
                 "\"\nTemporal=/proc/nothing\ndir_maps_inst2=D:\\x\n");
    Config->Crea_Carpetas(false);
    EXPECT_TRUE(std::filesystem::is_directory(a) && std::filesystem::is_directory(b));
    EXPECT_EQ(Config->GetDirVuelos(), a);
    auto& tracks = Config->Directorios.Vuelos;
    tracks.Guarda();
    EXPECT_EQ(Config->GetDirVuelos(true), a + ";\"" + b + '"');
    tracks.Init(true);
    EXPECT_EQ(tracks[1], b.c_str());
    EXPECT_EQ(Config->Directorios.Temporal, (docs / "VarnoGPS/temp/").c_str());
    EXPECT_EQ(Config->Directorios.Maps2[1], "D:/maps");
    EXPECT_STREQ(Config->Directorios.dir_maps_inst2, "");

    // With true, folders already set give way to the defaults.
    Config->Crea_Carpetas(true);
    EXPECT_EQ(Config->GetDirVuelos(), (docs / "VarnoGPS/tracks/").string());
}

TEST_F(Folders, MacrosStandForFoldersThatMove) {
    Docs(raiz / "VarnoGPS");
    InitSettings("[Directorios]\nMaps2=" + (raiz / "maps").string() + "/;" + (raiz / "more").string() + "\n");
    Config->Crea_Carpetas(false);
    // The closest folder wins: a.png lies under both `datos` and its symbols folder and gets the
    // macro of the latter. A null means that no macro fits and the name stays as it is.
    const struct {
        Path real;
        const char* withMacro;
    } cases[] = {
        {raiz / "maps/x.map", "$(VarnoGPSMaps)/x.map"},
        {raiz / "maps2/x.map", "$(VarnoGPSAppMain)/maps2/x.map"},  // not in "maps"
        {raiz / "maps", "$(VarnoGPSMaps)"},
        {datos / "symbols/a.png", "$(VarnoGPSSymbols)/a.png"},
        {datos / "symbols.zip", "$(VarnoGPS)/symbols.zip"},
        {appdata / "a", "$(VarnoGPSData)/a"},
        {raiz / "VarnoGPS/tracks/t.trk", "$(VarnoGPSTracks)/t.trk"},
        {raiz / "VarnoGPS/Radars/r.csv", "$(VarnoGPSRadars)/r.csv"},
        {"/elsewhere/x", nullptr},
    };
    for (const auto& oneCase : cases) {
        TStringNomFitx nombre(oneCase.real.c_str());
        EXPECT_EQ(Config->Codifica_MacrosVarnoGPS(nombre), oneCase.withMacro != nullptr);
        EXPECT_STREQ(nombre.c_str(), oneCase.withMacro ? oneCase.withMacro : oneCase.real.c_str());
        EXPECT_EQ(Config->Decodifica_MacrosVarnoGPS(nombre), oneCase.withMacro != nullptr);
        EXPECT_STREQ(nombre.c_str(), oneCase.real.c_str());
    }
    // A macro whose folder is empty cannot be resolved, and the name stays whole, backslash
    // included.
    TStringNomFitx download("$(VarnoGPSDownloads)\\x");
    Config->Directorios.dir_downloads = "";
    EXPECT_FALSE(Config->Decodifica_MacrosVarnoGPS(download));
    EXPECT_STREQ(download.c_str(), "$(VarnoGPSDownloads)\\x");
}

TEST_F(Folders, ComeAlongToAnotherHome) {
    // A copy, as setenv may overwrite what getenv points to; the last line needs it.
    const std::string home = getenv("HOME"), old = "/home/who-left";
    setenv("HOME", raiz.c_str(), 1);
    // The part of `appdata` below `raiz`, so that the same path can be hung under either home.
    const std::string cache = appdata.string().substr(raiz.string().size()) + "/temp/cache/";
    // Only a path that starts with the old home is moved; /mnt/home/who-left/b/ has it in the
    // middle and stays.
    InitSettings("[Directorios]\nCacheWebMaps=" + old + cache + "\nVuelos=" + old + "/a/;/mnt" + old +
                 "/b/;\"" + old + "/c;d\"\n");
    EXPECT_EQ(Config->Directorios.CacheWebMaps, (raiz.string() + cache).c_str());
    EXPECT_EQ(Config->GetDirVuelos(true),
              raiz.string() + "/a/;/mnt" + old + "/b/;\"" + raiz.string() + "/c;d\"");
    PutFile(raiz / "walks/walk.trk", "");
    // InitSettings runs after the first round, so the second shows that the old home is still
    // known after a restart.
    for (int start = 0; start < 2; start++, InitSettings()) {
        TStringNomFitx there((old + "/walks/walk.trk").c_str()), nowhere((old + "/rides/ride.trk").c_str());
        EXPECT_TRUE(Config->Decodifica_MacrosVarnoGPS(there));
        EXPECT_EQ(there, (raiz / "walks/walk.trk").c_str());
        EXPECT_FALSE(Config->Decodifica_MacrosVarnoGPS(nowhere));
        EXPECT_EQ(nowhere, (old + "/rides/ride.trk").c_str());
    }
    setenv("HOME", home.c_str(), 1);
}

TEST_F(Folders, RecentFilesLeaveOutWhatNobodyOpens) {
    Config->Crea_Carpetas(false);
    auto& f = Config->Files;
    const std::string temporal = Config->Directorios.Temporal.c_str();
    // The newest goes first: a.trk, then the map ahead of it, then A.TRK, which matches a.trk
    // without regard to case and brings that entry to the front in its first spelling. The zip,
    // the name without extension and the empty one add nothing.
    for (const char* nombre : {"/t/a.trk", "/t/x.zip", "/t/none", "/t/Vielha, Aran.map", "/t/A.TRK", ""})
        f.Nuevo_Archivo(nombre, true);
    f.Nuevo_Archivo((temporal + "b.trk").c_str(), false);
    EXPECT_STREQ(f.Recent[0], "/t/a.trk");
    EXPECT_STREQ(f.Recent[1], "/t/Vielha, Aran.map");
    EXPECT_STREQ(f.Recent[2], "");
    EXPECT_STREQ(f.Last_Track, "/t/A.TRK");
    EXPECT_STREQ(f.Last_Maps, "/t/Vielha, Aran.map");
    f.Nuevo_Archivo("/t/x.zip", false);
    InitSettings();
    EXPECT_STREQ(Config->Files.Recent[0], "/t/x.zip");
    EXPECT_STREQ(Config->Files.Recent[2], "/t/Vielha, Aran.map");
    EXPECT_STREQ(Config->Files.Recent_Datums[0], "WGS 84");

    EXPECT_EQ(&Config->GetConfigRecent("Maps"), &Config->Files.Recent_Maps);
    EXPECT_EQ(&Config->GetConfigRecent("x"), &Config->Files.Recent);
    EXPECT_EQ(&Config->GetConfigRecent(""), &Config->Files.Recent);
    Config->ClearRecents();
    EXPECT_STREQ(Config->Files.Recent[0], "");
    EXPECT_EQ(Value("Files", "Recent_Datums"), ",,,,,,,,,");
}

TEST_F(Folders, TheCommandLineNamesFiles) {
    // The literal is split after \xF1 because the next a would count as a hex digit. That byte is
    // a Latin-1 ñ, and the name comes out in UTF-8.
    std::string args[] = {"program",
                          "-x",
                          "/a/Espa\xF1"
                          "a.trk",
                          "b.trk",
                          "",
                          "/c.map"};
    std::vector<char*> argv;
    for (std::string& a : args) argv.push_back(a.data());
    VectorS<TStringNomFitx> files;
    EXPECT_FALSE(GetFiles_CmdLine(files));
    EXPECT_FALSE(Ejecuta_CmdLineP(static_cast<int>(argv.size()), argv.data()));
    EXPECT_TRUE(GetFiles_CmdLine(files));
    ASSERT_EQ(files.Numero(), 2);
    EXPECT_STREQ(files[0].c_str(), "/a/España.trk");
    Ejecuta_CmdLineP(0, nullptr);

    testing::internal::CaptureStdout();
    EXPECT_FALSE(WritesHelp(static_cast<int>(argv.size()), argv.data()));
    args[1] = "--help";
    // Assigning may move the string's buffer, so the pointer is fetched again.
    argv[1] = args[1].data();
    EXPECT_TRUE(WritesHelp(static_cast<int>(argv.size()), argv.data()));
    // Both calls are captured together, so this also shows that the first wrote nothing ahead of
    // the help.
    EXPECT_TRUE(testing::internal::GetCapturedStdout().starts_with("Usage: "));
}

}  // namespace
