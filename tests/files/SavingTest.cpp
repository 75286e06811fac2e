// What happens to the old file while a new one is written over it.
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>
#include <csignal>
#include <random>
#include <set>

#include "files/TFicheroZKV.h"
#include "files/io/FileTransaction.h"
#include "support/TestFolder.h"

namespace fs = std::filesystem;

// Saves the file again and again, each time longer or shorter and full of another byte.
[[noreturn]] static void WriteForever(const TStringNomFitx& nombre, int modo) {
    // Each file describes itself: the turn, the length, then that many bytes with the low byte of
    // the turn. A mixture of two turns or a file cut short can so be recognised.
    for (int i = 0;; ++i) {
        TFicheroZKV f;
        // _exit leaves without the clean-up that belongs to the parent process. It also ends the
        // child without a signal, which the parent takes for a failure.
        if (!f.Abre(nombre, modo)) _exit(1);
        // The length goes from 50000 to 290000 in seven steps and starts again, so the file
        // shrinks too. It is a multiple of 1000, as the pieces are.
        const int n = 50000 + i % 7 * 40000;
        f << i << n;
        const std::string piece(1000, static_cast<char>(i));
        for (int k = 0; k < n; k += 1000) f.PonTokenBin(piece.data(), 1000);
        if (!f.CierraEx()) _exit(2);
    }
}

// A file is whole when the bytes after the two numbers are as many as the second says and all
// equal the first. The 8 is the size of those two numbers.
static bool Integer(const TStringNomFitx& nombre) {
    TFicheroZKV f;
    if (!f.Abre(nombre, 17)) return false;
    int i, n;
    f >> i >> n;
    std::string rest(f.FileSize() - 8, 0);
    return static_cast<int>(rest.size()) == n && f.LeeTokenBin(rest.data(), n) &&
           rest == std::string(n, static_cast<char>(i));
}

TEST(Saving, KilledWriterLeavesAWholeFile) {
    // The fixed seed gives the same waiting times in each run, though not the same moments of
    // writing.
    std::mt19937 random(1);
    for (const int modo : {18, 274}) {
        const TestFolder carpeta;
        const TStringNomFitx nombre = carpeta / "f";
        {
            // An empty but valid file, so that a writer killed before its first save also leaves
            // something whole.
            TFicheroZKV f;
            ASSERT_TRUE(f.Abre(nombre, 18));
            f << 0 << 0;
        }
        int halfWay = 0;
        for (int round = 0; round < 60; ++round) {
            const pid_t hijo = fork();
            if (hijo == 0) WriteForever(nombre, modo);
            // The wait is under 12 milliseconds, so the kill may fall before, during or between
            // saves.
            usleep(random() % 12000);
            kill(hijo, SIGKILL);
            int fin;
            waitpid(hijo, &fin, 0);
            ASSERT_TRUE(WIFSIGNALED(fin)) << "the writer failed by itself";
            ASSERT_TRUE(Integer(nombre)) << "mode " << modo << ", try " << round;
            // f.$$$ holds the unfinished text. It isn't cleared between rounds, so the next writer
            // must also cope with one that a killed writer left.
            halfWay += carpeta.Has("f.$$$");
        }
        // Without this the test could pass with no kill during a save, and would have shown
        // nothing.
        EXPECT_GT(halfWay, 0) << "no writer was killed while it wrote";
    }
}

TEST(Saving, KeepsOrAbandons) {
    for (const int modo : {18, 274}) {
        const TestFolder carpeta;
        const TStringNomFitx old = carpeta.Set("viejo", "antes"), nuevo = carpeta / "nuevo";
        for (const TStringNomFitx& nombre : {old, nuevo}) {
            TFicheroZKV f;
            ASSERT_TRUE(f.Abre(nombre, modo));
            f << 'x';
            // Closing with false drops what was written: the old file keeps its text and the new
            // one never appears.
            EXPECT_TRUE(f.CierraEx(false));
        }
        EXPECT_EQ(carpeta.Lee("viejo"), "antes");
        EXPECT_EQ(carpeta.HowMany(), 1);
        // When an exception destroys the open file, the text is half done and must be dropped.
        try {
            TFicheroZKV f;
            f.Abre(old, modo);
            f << 'x';
            throw 1;
        } catch (int) {
        }
        EXPECT_EQ(carpeta.Lee("viejo"), "antes");
        {
            // Without an exception the destructor saves, even if nobody called CierraEx.
            TFicheroZKV f;
            f.Abre(old, modo);
            f << 'x';
        }
        EXPECT_EQ(carpeta.Lee("viejo"), "x");
        EXPECT_EQ(carpeta.HowMany(), 1);
    }
}

// The names that each folder had when it was flushed: those that a stick holds which is pulled out next.
static std::vector<std::set<std::string>> flushed;

// This takes the place of the C library's fsync for the calls of this program. When a folder is
// flushed, the names in it are noted before the real flush, which goes straight to the kernel
// because calling fsync would end up here again.
extern "C" int fsync(int file) {
    std::error_code none;
    // Just the descriptor is known here, and the link in /proc leads from it to the path.
    const fs::path path = fs::read_symlink("/proc/self/fd/" + std::to_string(file), none);
    if (fs::is_directory(path, none)) {
        flushed.emplace_back();
        for (const auto& entry : fs::directory_iterator(path))
            flushed.back().insert(entry.path().filename().string());
    }
    return int(syscall(SYS_fsync, file));
}

TEST(Saving, WhatIsSavedIsOnTheDiskUnderItsName) {
    const TestFolder carpeta;
    const TStringNomFitx old = carpeta.Set("viejo", "antes"), nuevo = carpeta / "nuevo";
    std::set<std::string> expected{"viejo"};
    for (const TStringNomFitx& nombre : {old, nuevo}) {
        flushed.clear();
        TFicheroZKV f;
        ASSERT_TRUE(f.Abre(nombre, 274) && f.CierraEx());
        expected.insert(nombre.nom_fitx_ext().c_str());
        // Exactly one flush of the folder, and at that moment the file already had its final name,
        // with no temporary one beside it. In the second turn that means viejo and nuevo.
        EXPECT_EQ(flushed, std::vector{expected});
    }

    flushed.clear();
    FileTransaction several;
    for (const char* const nombre : {"uno", "dos"}) {
        TFicheroZKV f;
        ASSERT_TRUE(f.Abre(several.Stage(carpeta / nombre), 18) && f.CierraEx());
    }
    DString error;
    EXPECT_TRUE(several.Commit(error)) << error.c_str();
    // Saving the two staged files flushes no folder by itself; both flushes belong to Commit.
    ASSERT_EQ(flushed.size(), 2);  // before and after the old copies go
    // Temporary names may still be there at the first flush, so it is checked for the two new
    // names alone.
    EXPECT_TRUE(flushed[0].contains("uno") && flushed[0].contains("dos"));
    expected.insert({"uno", "dos"});
    EXPECT_EQ(flushed[1], expected);
}

TEST(Saving, FullDiskKeepsTheOldFile) {
    const TestFolder carpeta;
    const TStringNomFitx nombre = carpeta.Set("f", "antes");
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // Just the soft limit is lowered. The hard one stays, or the old value couldn't be set again
    // below.
    const rlimit little{100000, before.rlim_max};
    // The signal for a file that grows too large would end the program. Ignored, it lets the write
    // fail with an error, as on a full disk.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &little);
    TFicheroZKV f;
    DString error;
    ASSERT_TRUE(f.Abre(nombre, 18));
    // These are 200000 bytes against a limit of 100000. The results of the writes aren't looked
    // at, so CierraEx has to report the failure.
    for (int i = 0; i < 200; ++i) f.PonTokenBin(std::string(1000, 'x').data(), 1000);
    const bool ok = f.CierraEx(true, &error);
    // The limit holds for the whole process, so it goes back before the checks.
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_FALSE(ok);
    EXPECT_GE(error.strstr("File too large"), 0) << error.c_str();
    EXPECT_EQ(carpeta.Lee("f"), "antes");
    EXPECT_EQ(carpeta.HowMany(), 1);
}

TEST(Saving, FollowsLinksAndKeepsPermissionsAndTags) {
    const TestFolder carpeta;
    const TStringNomFitx real = carpeta.Set("otra/real", "antes");
    // A new file renamed over the old one would have its own permissions and no tags, and a rename
    // over the link would replace the link. All of these have to be carried over.
    fs::permissions(real.c_str(), fs::perms(0640));
    fs::create_symlink("otra/real", (carpeta / "enlace").c_str());
    constexpr char kTags[] = "user.xdg.tags";
    const bool tagged = setxattr(real.c_str(), kTags, "sea", 3, 0) == 0;  // not on every disk
    TFicheroZKV f;
    ASSERT_TRUE(f.Abre(carpeta / "enlace", 18));
    f << 'x';
    EXPECT_TRUE(f.CierraEx());
    EXPECT_TRUE(fs::is_symlink((carpeta / "enlace").c_str()));
    EXPECT_EQ(carpeta.Lee("otra/real"), "x");
    EXPECT_EQ(fs::status(real.c_str()).permissions(), fs::perms(0640));
    // With size 0 the call answers just the length, 3 for "sea". Where the disk takes no tags it
    // answers -1.
    EXPECT_EQ(getxattr(real.c_str(), kTags, nullptr, 0), tagged ? 3 : -1);
}

TEST(Saving, KeepsPermissionsWhereItCannotKeepTheOwner) {
    if (geteuid() != 0) GTEST_SKIP() << "needs a second user";
    const TestFolder carpeta;
    const TStringNomFitx nombre = carpeta.Set("f", "antes");
    // The other user must be able to make files in the folder, or the save couldn't put a new file
    // there.
    fs::permissions(carpeta.Ruta(), fs::perms::all);
    fs::permissions(nombre.c_str(), fs::perms(0660));
    // An ordinary user can't give a file to root, so the owner must change here, while the
    // permissions should stay. The real user is still root, which allows the way back below.
    EXPECT_EQ(seteuid(65534), 0);  // still in the file's group
    TFicheroZKV f;
    EXPECT_TRUE(f.Abre(nombre, 18) && f.CierraEx());
    EXPECT_EQ(seteuid(0), 0);
    EXPECT_EQ(fs::status(nombre.c_str()).permissions(), fs::perms(0660));
}

TEST(Saving, SecondWriterIsRefused) {
    const TestFolder carpeta;
    const TStringNomFitx nombre = carpeta.Set("f", "antes");
    TFicheroZKV one, otro;
    DString error;
    ASSERT_TRUE(one.Abre(nombre, 18));
    one << 'x';
    // The refusal comes at opening, before the second writer has spent any work, and with a
    // reason.
    EXPECT_FALSE(otro.Abre(nombre, 18, &error));
    EXPECT_GE(error.strstr("it is being written"), 0);
    EXPECT_TRUE(one.CierraEx());
    // The same object can be used after its refusal, once the first writer is done.
    EXPECT_TRUE(otro.Abre(nombre, 18));
    otro.CierraEx(false);
    EXPECT_EQ(carpeta.Lee("f"), "x");
}

// Nobody but root may write everywhere, so the test gives that up for a while.
TEST(Saving, WritesInPlaceWithoutAccessToTheFolder) {
    const TestFolder carpeta;
    const TStringNomFitx nombre = carpeta.Set("f", "antes de todo");
    fs::permissions(nombre.c_str(), fs::perms(0666));
    // No file can be made in this folder now, but the file itself may be written, so the new text
    // has to go into the old file.
    fs::permissions(carpeta.Ruta(), fs::perms(0555));
    const uid_t self = geteuid();
    EXPECT_EQ(seteuid(self == 0 ? 65534 : self), 0);
    std::string abandoned, saved;
    {
        TFicheroZKV f;
        // The checks up to the return to root don't stop the test, or the rest would run with the
        // wrong user.
        EXPECT_TRUE(f.Abre(nombre, 18));
        f << 'x';
        f.CierraEx(false);
        abandoned = carpeta.Lee("f");
        EXPECT_TRUE(f.Abre(nombre, 18));
        f << 'x';
        EXPECT_TRUE(f.CierraEx());
        // "x" is far shorter than the old text, so writing in place must also cut the file.
        saved = carpeta.Lee("f");
    }
    EXPECT_EQ(seteuid(self), 0);
    // With write access back, the folder can be deleted after the test.
    fs::permissions(carpeta.Ruta(), fs::perms(0755));
    EXPECT_EQ(abandoned, "antes de todo");
    EXPECT_EQ(saved, "x");
}
