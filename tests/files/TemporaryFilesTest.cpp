/*
 * Checks the folder of temporary files that each run of the program gets. The fixture supplies
 * what the manager needs through three functions: the base folder, the counter's value and a way
 * to store the next one. The tests then ask for names, end single files or all of them, and let a
 * second manager clear away the folders of runs that have died.
 */
#include "files/folders/TGestorArchivosTemporales.h"
#include "support/WithFolders.h"

namespace fs = std::filesystem;

class TemporaryFiles : public WithFolders {
protected:
    const Path base = raiz / "temp";
    int counter = 7;

    void Bind(TGestorArchivosTemporales& files) {
        files.Bind({[this] { return TStringNomFitx(base.c_str()); }, [this] { return counter; },
                    [this](int next) { counter = next; }});
    }
};

TEST_F(TemporaryFiles, GetFreeNamesInAPrivateFolderAndAreDeleted) {
    TGestorArchivosTemporales files;
    Bind(files);
    // RunFolder ends in a separator, so the first parent_path just takes that off.
    const Path run = Path(files.RunFolder().c_str()).parent_path();
    EXPECT_EQ(run.parent_path(), base);
    EXPECT_EQ(fs::status(run).permissions(), fs::perms::owner_all);
    PutFile(run / "TEMP7.gpx", "in use");
    const TStringNomFitx name = files.Nuevo("gpx");
    // The counter stands at 7, but TEMP7.gpx exists, so number 8 is used and 9 is stored for the
    // next name.
    EXPECT_EQ(name.c_str(), run / "TEMP8.gpx");
    EXPECT_EQ(counter, 9);
    // Of a name from outside just the last part is used, so it can't lead out of the run's folder.
    EXPECT_EQ(files.Nuevo(TStringNomFitx("../../etc/a.txt")).c_str(), run / "a.txt");

    PutFile(name.c_str(), "x");
    // Neither path was handed out by this manager: it skipped the first, and the second differs in
    // case. Fin must leave both files alone.
    files.Fin((run / "TEMP7.gpx").c_str());
    files.Fin((run / "temp8.gpx").c_str());
    EXPECT_TRUE(fs::exists(run / "TEMP7.gpx") && fs::exists(name.c_str()));
    files.Fin(name);
    EXPECT_FALSE(fs::exists(name.c_str()));
    files.Vacia();
    // Vacia clears the run's folder with all that is in it, even the TEMP7.gpx that the manager
    // never gave out.
    EXPECT_TRUE(fs::is_empty(base));
}

TEST_F(TemporaryFiles, OnlyFoldersOfDeadRunsAreRemoved) {
    TGestorArchivosTemporales living, starting;
    Bind(living);
    Bind(starting);
    const TStringNomFitx used = living.Nuevo("trk");
    for (const Path& file :
         {Path(used.c_str()), base / "varnogps-run-dead00/TEMP1.gpx", base / "holiday/a.jpg"})
        PutFile(file, "x");
    // The link has the name of a dead run but leads to foreign files. Following it would delete
    // the holiday picture.
    fs::create_directory_symlink(base / "holiday", base / "varnogps-run-link00");
    starting.RemoveDeadRuns();
    EXPECT_TRUE(fs::exists(used.c_str()) && fs::exists(base / "holiday/a.jpg"));
    EXPECT_FALSE(fs::exists(base / "varnogps-run-dead00"));
}
