/*
 * Runs the folder iterator, the name patterns, the file utilities and the archive reader against
 * real files on disk. Each test that touches the disk builds its own TestFolder, where `c / "x"`
 * gives the full name of x, and many fill it with the same small tree. The iterator's results are
 * gathered into plain lists, so that order and kind can be compared at once. Some tests change
 * state of the whole process, such as the program folders, the current folder or the effective
 * user, and must put it back before the next one runs.
 */
#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include "base/TMonitorProc.h"
#include "files/TFicheroZKV.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "files/io/DiskPath.h"
#include "support/TestFolder.h"

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;
using U = TFitxUtils;
using Nom = TStringNomFitx;

// Drains the iterator and marks folders with a final slash, so one list shows the order, the names
// and which entries are folders.
static std::vector<std::string> Names(const Nom& patron) {
    std::vector<std::string> r;
    for (TIteradorFitx it(patron); it.Siguiente();)
        r.push_back(it.nom_fitx_ext().c_str() + std::string(it.IsFolder ? "/" : ""));
    return r;
}

// The names cover the cases the tests need: an upper-case extension, a hidden file and a nested
// folder. Tests rely on the sizes too: Dos.GPX has 2 bytes and tres.gpx has 3.
static void MakeTree(const TestFolder& c) {
    c.Set("a/uno.gpx", "1");
    c.Set("a/Dos.GPX", "22");
    c.Set("a/.oculto", "3");
    c.Set("a/sub/tres.gpx", "333");
}

TEST(Iterator, WalksAFolderInOrder) {
    const TestFolder c;
    MakeTree(c);
    // Upper case sorts before lower case, folders are mixed in with files, and the hidden file is
    // left out.
    const std::vector<std::string> whole = {"Dos.GPX", "sub/", "uno.gpx"};
    // A bare folder name means its contents, and `*.*` also takes names without a dot, such as
    // sub. A backslash separates folders as a slash does.
    for (const char* patron : {"a", "a/", "a/*", "a/*.*", "a\\*.*"})
        EXPECT_EQ(Names(c / patron), whole) << patron;
    // Patterns respect letter case, so Dos.GPX is not taken.
    EXPECT_THAT(Names(c / "a/*.gpx"), ElementsAre("uno.gpx"));
    EXPECT_THAT(Names(c / "a/?o*"), ElementsAre("Dos.GPX"));
    EXPECT_THAT(Names(c / "a/uno.gpx"), ElementsAre("uno.gpx"));
    EXPECT_THAT(Names(c / "no/*"), IsEmpty());
    // With no match, the iterator still holds the pattern it was given.
    TIteradorFitx it(c / "a/nada*");
    EXPECT_FALSE(it.Siguiente());
    EXPECT_STREQ(it.c_str(), c / "a/nada*");

    // Siguiente2 gives the raw listing, with the dot entries and hidden files that Siguiente
    // skips.
    TIteradorFitx plain(c / "a");
    std::vector<std::string> r;
    for (bool carpeta; plain.Siguiente2(carpeta);) r.push_back(plain.nom_fitx_ext().c_str());
    EXPECT_THAT(r, ElementsAre(".", "..", ".oculto", "Dos.GPX", "sub", "uno.gpx"));
}

TEST(Iterator, Patterns) {
    // A star may have to give characters back. For "abcbd" and "a*b?", stopping at the first b
    // leaves "cbd" for a single `?`; only the second b, with d after it, fits. An empty name
    // matches `*` but not `?`, which needs one character.
    const struct {
        const char *nombre, *patron;
        bool matches;
    } cases[] = {{"abc", "*", true},   {"abc", "a*c", true},     {"abcbd", "a*b?", true},
                 {"abc", "ab", false}, {"ab", "abc", false},     {"", "*", true},
                 {"", "?", false},     {"aaab", "*a*ab*", true}, {"A", "a", false}};
    for (const auto& p : cases)
        EXPECT_EQ(MatchesPattern(p.nombre, p.patron), p.matches) << p.nombre << " " << p.patron;
}

TEST(FileUtils, AsksAboutFiles) {
    const TestFolder c;
    MakeTree(c);
    EXPECT_TRUE(U::Verifica_Existencia_Archivo(c / "a\\uno.gpx"));
    EXPECT_FALSE(U::Verifica_Existencia_Archivo(c / "a"));
    EXPECT_TRUE(U::Verifica_Existencia_Carpeta(c / "a"));
    EXPECT_FALSE(U::Verifica_Existencia_Carpeta(c / "a/uno.gpx"));
    EXPECT_FALSE(U::Verifica_Existencia_Carpeta(Nom()));
    // With true as second argument, a missing folder is made, parents included.
    EXPECT_TRUE(U::Verifica_Existencia_Carpeta(c / "nueva/honda", true));
    EXPECT_TRUE(c.Has("nueva/honda"));
    EXPECT_EQ(U::Tamanyo_Archivo_b(c / "a/sub/tres.gpx"), 3);
    // A missing file gives 0, the same answer as an empty one, so the size alone can't prove that
    // a file exists.
    EXPECT_EQ(U::Tamanyo_Archivo_b(c / "falta"), 0);
    // Only the low 32 bits of the size count: 4294967298 is 2 plus 2^32, so it agrees with the 2
    // bytes of Dos.GPX. A folder passes with a size it doesn't have.
    EXPECT_TRUE(U::Check_FileSize2(c / "a/Dos.GPX", 2 + (1LL << 32)));
    EXPECT_FALSE(U::Check_FileSize2(c / "a/Dos.GPX", 3));
    EXPECT_TRUE(U::Check_FileSize2(c / "a", 3));

    const timespec then[2] = {{1700000000, 0}, {1700000000, 0}};  // 2023-11-14 22:13:20 UTC
    utimensat(AT_FDCWD, c / "a/uno.gpx", then, 0);
    TTemps fecha;
    EXPECT_TRUE(U::Obten_Fecha(c / "a/uno.gpx", fecha));
    EXPECT_TRUE(fecha == TTemps(2023, 11, 14, 22, 13, 20));
    // A failure also clears the date, so the one read before can't be taken for this file's.
    EXPECT_FALSE(U::Obten_Fecha(c / "falta", fecha));
    EXPECT_TRUE(fecha.Es_NULL());

    EXPECT_FALSE(U::IsFileReadOnly(c / "a/uno.gpx"));
    fs::permissions((c / "a/uno.gpx").c_str(), fs::perms::owner_read);
    EXPECT_TRUE(U::IsFileReadOnly(c / "a/uno.gpx"));
}

// Workspaces and settings know it by its letters, in UTF-8.
TEST(FileUtils, AFileWhoseNameIsNotUtf8IsFound) {
    const TestFolder folder;
    // The bytes F1 and E9 are ñ and é in Latin-1, while the outer folder is in UTF-8. Each part of
    // the path therefore has to be matched on its own.
    folder.Set("ñ/ca\xF1on/\xE9t\xE9.trk", "x");
    EXPECT_EQ(U::Tamanyo_Archivo_b(folder / "ñ/cañon/été.trk"), 1);
    EXPECT_EQ(OriginalSpelling((folder / "ñ/cañon/été.trk").c_str()),
              folder.Ruta() + "/ñ/ca\xF1on/\xE9t\xE9.trk");
    // Once a file with the exact UTF-8 name exists, it wins over the Latin-1 one: the size goes
    // from 1 to 3.
    folder.Set("ñ/ca\xF1on/été.trk", "own");
    EXPECT_EQ(U::Tamanyo_Archivo_b(folder / "ñ/cañon/été.trk"), 3);
}

TEST(FileUtils, ShippedFilesInAnyLetterCase) {
    const TestFolder c;
    c.Set("datos/Symbols/Icono.PNG", "png");
    c.Set("otros/Icono.PNG", "png");
    // Letter case is ignored only below the folder set here. The same file under otros is not
    // found by a lower-case name.
    Nom::SetFolders("", c / "datos/", "", "", "", "");
    EXPECT_TRUE(U::Verifica_Existencia_Archivo(c / "datos/symbols/icono.png"));
    EXPECT_TRUE(TFicheroZKV().Abre(c / "datos\\SYMBOLS\\Icono.png", 17));
    EXPECT_FALSE(U::Verifica_Existencia_Archivo(c / "datos/symbols/otro.png"));
    EXPECT_FALSE(U::Verifica_Existencia_Archivo(c / "otros/icono.png"));
    // These folders are shared by the whole process, so later tests must not inherit a path into
    // this test's folder.
    Nom::SetFolders("", "", "", "", "", "");
}

TEST(FileUtils, FindsFiles) {
    const TestFolder c;
    MakeTree(c);
    c.Set("programas/sub.app", "");
    // The link leads back to folder a, so a search that followed it would go round in circles.
    fs::create_directory_symlink("..", (c / "a/sub/bucle").c_str());
    // Counts only the files directly inside, without sub or the hidden file. The recursive call
    // below adds tres.gpx and gives 3.
    EXPECT_EQ(U::Num_Files_Carpeta(c / "a"), 2);
    VectorS<Nom> files, carpetas;
    EXPECT_TRUE(U::Files_Carpeta(c / "a", files, true));
    EXPECT_EQ(files.Numero(), 3);
    Nom found;
    EXPECT_TRUE(Busca_Archivo_Carpetas(c / "", "tres.gpx", found));
    EXPECT_STREQ(found, c / "a/sub/tres.gpx");
    EXPECT_FALSE(Busca_Archivo_Carpetas(c / "", "cuatro.gpx", found));

    // The vector still holds three names, and the count below must come from Find_Files alone.
    files.Vacia();
    // The two vectors filled here are what Find_Dir_In_Files then uses to get from a file under a
    // to its counterpart under programas.
    EXPECT_TRUE(U::Find_Files(c / "a", c / "programas", "tres.gpx", files, carpetas));
    ASSERT_EQ(files.Numero(), 1);
    EXPECT_TRUE(U::Find_Dir_In_Files(c / "a/sub/tres.gpx", files, carpetas, found));
    EXPECT_STREQ(found, c / "programas/sub.app");
}

TEST(FileUtils, Deletes) {
    const TestFolder c;
    MakeTree(c);
    c.Set("fuera/queda", "");
    // Deleting folder a must remove this link and not what it leads to, which the last check
    // confirms.
    fs::create_directory_symlink((c / "fuera").c_str(), (c / "a/enlace").c_str());
    EXPECT_FALSE(U::Delete_File(c / "falta"));
    EXPECT_FALSE(U::Remove_Directory(c / "a"));
    // A folder name without a pattern deletes nothing, and neither does Remove_Directory while the
    // folder has contents.
    EXPECT_FALSE(U::Delete_Files(c / "a"));
    const fs::path here = fs::current_path();
    // If an empty name were taken as the current folder, the loss would stay within this test and
    // show up as a missing queda.
    fs::current_path((c / "fuera").c_str());
    EXPECT_FALSE(U::Delete_Files(Nom()));
    fs::current_path(here);
    EXPECT_TRUE(U::Delete_Files(c / "a/*.gpx"));
    // Nothing matches any more, and that counts as failure.
    EXPECT_FALSE(U::Delete_Files(c / "a/*.gpx"));
    EXPECT_THAT(Names(c / "a"), ElementsAre("Dos.GPX", "enlace/", "sub/"));
    TMonitorProc monitor;
    // Cancelled beforehand, so the deletion returns false and says why in `error`.
    monitor.Cancelar();
    DString error;
    EXPECT_FALSE(U::Borra_Carpeta(c / "a", error, &monitor));
    EXPECT_STREQ(error, "Operation canceled");
    EXPECT_TRUE(U::Borra_Carpeta(c / "a/"));
    EXPECT_FALSE(c.Has("a"));
    EXPECT_TRUE(c.Has("fuera/queda"));
}

TEST(FileUtils, CopiesAndMovesFiles) {
    const TestFolder c;
    const Nom de = c.Set("de", "nuevo"), a = c.Set("a", "viejo");
    DString error;
    // With false, an existing target is kept and the call still succeeds.
    EXPECT_TRUE(U::Copy(de, a, error, false));
    EXPECT_EQ(c.Lee("a"), "viejo");
    // Both texts have five bytes, and Backup_File judges by size, so it leaves the different
    // contents alone. Copy_File does replace them.
    EXPECT_TRUE(U::Backup_File(de, a));  // of the same size: nothing to do
    EXPECT_EQ(c.Lee("a"), "viejo");
    EXPECT_TRUE(U::Copy_File(de, a));
    EXPECT_EQ(c.Lee("a"), "nuevo");
    EXPECT_FALSE(U::Copy(c / "falta", a, error, true));
    EXPECT_FALSE(U::CopyFileEx_ZKV(de, c / "no/hay", nullptr, error));
    // Messages are added to `error`, not put in place of it, so both failures stand one after the
    // other.
    EXPECT_STREQ(
        error,
        ("File not found " + c.Ruta() + "/faltaCan't open file to write " + c.Ruta() + "/no/hay").c_str());
    // Opening a pipe to read would wait for a writer that never comes, so it has to be refused
    // first.
    ASSERT_EQ(mkfifo(c / "pipe", 0600), 0);
    EXPECT_FALSE(U::Copy_File(c / "pipe", a));
    TMonitorProc monitor;
    monitor.Cancelar();
    EXPECT_FALSE(U::Copy(de, c / "b", error, true, &monitor));
    // A cancelled copy leaves no partial target.
    EXPECT_FALSE(c.Has("b"));
    EXPECT_TRUE(U::Move_File(de, a));
    EXPECT_FALSE(c.Has("de"));
    EXPECT_FALSE(U::Move_File(de, a));
    EXPECT_EQ(c.Lee("a"), "nuevo");
}

TEST(FileUtils, MovesAcrossVolumes) {
    const TestFolder c;
    MakeTree(c);
    struct stat here, there;
    // A plain rename can't cross file systems. Two different device numbers are needed to reach
    // the path that copies and then deletes.
    if (stat("/dev/shm", &there) != 0 || stat(c.Ruta().c_str(), &here) != 0 || here.st_dev == there.st_dev)
        GTEST_SKIP() << "no second volume";
    // mkdtemp writes the final name over the X's, so it needs a buffer it can change.
    std::string otro = "/dev/shm/varnoXXXXXX";
    ASSERT_NE(mkdtemp(otro.data()), nullptr);
    EXPECT_TRUE(U::Move_File(c / "a", Nom((otro + "/b").c_str())));
    EXPECT_FALSE(c.Has("a"));
    EXPECT_EQ(fs::file_size(otro + "/b/sub/tres.gpx"), 3u);
    // Hidden files must travel too, since the source is deleted afterwards.
    EXPECT_TRUE(fs::exists(otro + "/b/.oculto"));
    c.Set("c/uno\\dos/tres", "3");  // a name that can't be walked: nothing is lost
    // On Linux a backslash may be part of a name, but here it is read as a separator, so this
    // folder would be looked for as uno/dos. The source may only go once everything has been
    // copied.
    EXPECT_FALSE(U::Move_File(c / "c", Nom((otro + "/c").c_str())));
    EXPECT_EQ(c.Lee("c/uno\\dos/tres"), "3");
    // This folder lies outside the TestFolder and must be removed by hand.
    fs::remove_all(otro);
}

TEST(FileUtils, CopiesFolders) {
    const TestFolder c;
    MakeTree(c);
    DString error;
    TMonitorProc monitor;
    // Copy_Carpeta wants an existing target, while XCopy below makes it along with its parents.
    EXPECT_FALSE(U::Copy_Carpeta(c / "a", c / "b", error, true));
    EXPECT_STREQ(error, ("Unknown path " + c.Ruta() + "/b").c_str());
    // The pattern selects files but not folders: sub is still entered, and Dos.GPX is left out for
    // its letter case.
    EXPECT_TRUE(U::XCopy(c / "a", c / "b/c", error, true, &monitor, "*.gpx"));
    EXPECT_DOUBLE_EQ(monitor.Porcentaje(), 100);
    EXPECT_THAT(Names(c / "b/c"), ElementsAre("sub/", "uno.gpx"));
    c.Set("b/c/uno.gpx", "otro");
    // With false, missing files are added and existing ones kept, so uno.gpx still says "otro".
    EXPECT_TRUE(U::Copy_Carpeta(c / "a/", c / "b/c/", error, false, &monitor, "Copying %s", "%s"));
    EXPECT_THAT(Names(c / "b/c"), ElementsAre("Dos.GPX", "sub/", "uno.gpx"));
    EXPECT_EQ(c.Lee("b/c/uno.gpx"), "otro");
    EXPECT_TRUE(U::XCopy(c / "a/uno.gpx", c / "b", error, true));
    EXPECT_EQ(c.Lee("b/uno.gpx"), "1");
    // A copy into its own subfolder would keep finding what it has just written. It is refused
    // before the target is made.
    EXPECT_FALSE(U::XCopy(c / "a", c / "a/sub/dentro", error, true));
    EXPECT_FALSE(c.Has("a/sub/dentro"));
}

TEST(FileUtils, AFolderThatCannotBeListedFailsTheCopy) {
    const TestFolder c;
    MakeTree(c);
    // The user switched to below must be able to enter this folder and create b in it.
    fs::permissions(c.Ruta(), fs::perms::all);
    fs::permissions((c / "a/sub").c_str(), fs::perms::none);
    DString error;
    const uid_t self = geteuid();  // root may read all
    // Root ignores permission bits, so it acts as user 65534 for the copy. For other users this
    // changes nothing.
    EXPECT_EQ(seteuid(self == 0 ? 65534 : self), 0);
    EXPECT_FALSE(U::XCopy(c / "a", c / "b", error, true));
    // Only the owner or root may change the permissions back, so this comes first.
    EXPECT_EQ(seteuid(self), 0);
    fs::permissions((c / "a/sub").c_str(), fs::perms::owner_all);
    EXPECT_STREQ(error, ("Can't read folder " + c.Ruta() + "/a/sub").c_str());
}

TEST(FileUtils, DiskSpace) {
    const TestFolder c;
    long long kb;
    // The path doesn't exist yet, so the answer comes from the volume it would be on.
    EXPECT_TRUE(U::Disk_Free(c / "aun/no/existe", kb));
    // Other programs write to the same disk between the two readings, hence the tolerance of a
    // million KB.
    EXPECT_NEAR(static_cast<double>(kb), static_cast<double>(fs::space(c.Ruta()).available / 1024), 1e6);
    EXPECT_TRUE(U::Allow_Disk_Space(c / "x", 1));
    EXPECT_FALSE(U::Disk_Free(Nom("FTP1:/x"), kb));
    EXPECT_EQ(kb, 0);
    EXPECT_FALSE(U::IsFilePermanentDisk(c / "x"));
    EXPECT_TRUE(U::IsFilePermanentDisk("/usr/bin/env"));
    EXPECT_TRUE(U::IsFilePermanentDisk("/usr/share/maps.zip!a.map"));  // inside an archive, or not yet made
    EXPECT_FALSE(U::IsFilePermanentDisk("http://a.invalid/x.gpx"));
}

TEST(FileUtils, SizesAsTexts) {
    DString t;
    // The unit changes at 3000 and the rest is cut off, not rounded: 3000 / 1024 is 2.93 and gives
    // "2 KB". MB is the last unit, so 5000000000 stays at 4768 MB.
    const std::pair<long long, const char*> cases[] = {{2999, "2999 bytes"},
                                                       {3000, "2 KB"},
                                                       {3071999, "2999 KB"},
                                                       {3072000, "2 MB"},
                                                       {5000000000, "4768 MB"}};
    for (const auto& [bytes, texto] : cases) {
        U::FileSizeToString(bytes, t);
        EXPECT_STREQ(t, texto);
    }
    EXPECT_STREQ(U::Get_Text_Smart_Size(1536), "1.50 (KB)");
    // Here the unit changes only above 1024, so exactly 1048576 bytes are still KB and one byte
    // more makes them MB.
    EXPECT_STREQ(U::Get_Text_Smart_Size(1048576), "1024.00 (KB)");
    EXPECT_STREQ(U::Get_Text_Smart_Size(1048577), "1.00 (MB)");
    // With true the number is already in KB: 3 x 2^30 KB are 3 TB.
    EXPECT_STREQ(U::Get_Text_Smart_Size(3.0 * (1LL << 30), true), "3.00 (TB)");
    TMonitorProc monitor;
    monitor.Start(2048);
    monitor.Incre(512);
    // The monitor's 512 of 2048 are taken as KB too, so each half of the text gets its own unit.
    U::Text_Proceso_Smart_Size(&monitor, "%s%s of %s%s.", t, true);
    EXPECT_STREQ(t, "512.00 (KB) of 2.00 (MB).");
}

TEST(FileUtils, LooksIntoArchives) {
    const TestFolder c;
    const Nom file = c / "datos/mapa.hmap";
    fs::create_directory((c / "datos").c_str());
    TArchivoMultipleWrite w;
    DString error;
    Nom saved;
    ASSERT_TRUE(w.Create(file, error));
    ASSERT_TRUE(w.AddFile("main.data", "hola", 4, saved, error));
    // Both AddFile calls share this variable, so the first result is cleared.
    saved = "";
    ASSERT_TRUE(w.AddFile("iconos/uno.png", "png", 3, saved, error));
    ASSERT_TRUE(w.CloseCreate(&error)) << error.c_str();

    // Each of these separators leads into the archive, and letter case in the member's name
    // doesn't matter.
    for (const char* nombre : {"/main.data", "\\main.data", "!main.data", "!/MAIN.data"}) {
        const Nom n((file.c_str() + std::string(nombre)).c_str());
        TFicheroZKV f;
        ASSERT_TRUE(f.Abre(n, 17, &error)) << error.c_str();
        EXPECT_TRUE(f.IsFilePersistent());
        DString t;
        f.Lee_Todo_Str(t);
        EXPECT_STREQ(t, "hola");
        EXPECT_TRUE(U::Verifica_Existencia_Archivo(n));
        EXPECT_TRUE(U::IsFileReadOnly(n));
        EXPECT_EQ(U::Tamanyo_Archivo_b(n), 4);
    }
    EXPECT_FALSE(U::Verifica_Existencia_Archivo(Nom(file) << "otro"));
    TFicheroZKV f;
    long long tam;
    // The archive itself is not a member and gives a negative position. For a member, the file is
    // also left at its first byte, as the fgetc below shows.
    EXPECT_LT(f.GetMultipleFilePos(file, tam), 0);
    EXPECT_EQ(f.GetMultipleFilePos(Nom(file) << "main.data", tam), 32);
    EXPECT_EQ(tam, 4);
    EXPECT_EQ(f.fgetc(), 'h');
    error = "";
    EXPECT_FALSE(TFicheroZKV().Abre(Nom(file) << "main.data", 18, &error));
    EXPECT_GE(error.strstr("can only be read"), 0);
    error = "";
    EXPECT_FALSE(TFicheroZKV().Abre(Nom(file) << "otro", 17, &error));
    EXPECT_GE(error.strstr("otro"), 0);

    // No folder was ever added: iconos comes from the member name "iconos/uno.png".
    EXPECT_THAT(Names(Nom(file) << "*"), ElementsAre("iconos/", "main.data"));
    EXPECT_THAT(Names(Nom(file) << "iconos/*.png"), ElementsAre("uno.png"));
    EXPECT_THAT(Names(Nom(file) << "iconos"), ElementsAre("uno.png"));
    EXPECT_THAT(Names(c / "datos/mapa.hmap!*.data"), ElementsAre("main.data"));
    // An exclamation mark in an ordinary file name must not be taken for the start of a member.
    c.Set("datos/hola!.gpx", "");
    EXPECT_THAT(Names(c / "datos/hola!.*"), ElementsAre("hola!.gpx"));
    EXPECT_TRUE(U::Verifica_Existencia_Carpeta(Nom(file) << "iconos"));
    EXPECT_FALSE(U::Verifica_Existencia_Carpeta(Nom(file) << "main.data"));

    Nom icono = Nom(file) << "iconos/uno.png";
    // ExtractFile changes the name it is given into that of the extracted file and keeps the
    // extension.
    EXPECT_TRUE(U::ExtractFile(icono, c / "temp"));
    c.Set("temp/mio.png", "x");
    EXPECT_EQ(fs::path(icono.c_str()).parent_path(), c.Ruta() + "/temp");
    EXPECT_TRUE(icono.es_extension("png"));
    EXPECT_EQ(U::Tamanyo_Archivo_b(icono), 3);
    // Only extracted files are removed; one that was put there by other means stays.
    U::EmptyExtractedFiles(c / "temp");
    EXPECT_THAT(Names(c / "temp"), ElementsAre("mio.png"));
}
