/*
 * Exercises the system layer: event chains, version, user folders, volumes, machine data, programs
 * of the desktop and sound. Real programs and devices are replaced through environment variables,
 * by scripts in a folder put first in PATH and by a sound configuration that writes to a file.
 * HOME, XDG_DATA_HOME, XDG_CONFIG_HOME and PATH must be set, and the tests write and delete files
 * under these folders, so they should point to scratch ones.
 */
#include "base/System.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <future>
#include <iterator>
#include <string>
#include <thread>

#include "base/TRegistroUsuario.h"

namespace fs = std::filesystem;

namespace {

std::string Lee(const fs::path& f) {
    std::ifstream fichero(f, std::ios::binary);
    return {std::istreambuf_iterator<char>(fichero), {}};
}

template <class F>
bool Wait(F ready) {
    // Tries 500 times with 10 ms between, about 5 seconds in all. The condition is called again
    // until it holds, so one with effects repeats them.
    for (int i = 0; i < 500; ++i) {
        if (ready()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return false;
}

TEST(TFuncEvent, CopiesItsChainAndCalls) {
    static int calls;
    calls = 0;
    TFuncEvent e;
    e(nullptr);  // without a function: nothing
    int objeto = 5;
    e.Object = &objeto;
    e.Func = [](TParamsFuncEvent& p) {
        ++calls;
        p.Error << "/" << *static_cast<int*>(p.Object) << static_cast<const char*>(p.Param);
    };
    // The copy is made before the assignment, so the chain has two links and the second has no
    // next.
    e.Siguiente = new TFuncEvent(e);
    auto* copia = new TFuncEvent(e);
    // A copy gets its own following links, otherwise two events would share and delete the same
    // one.
    EXPECT_NE(copia->Siguiente, e.Siguiente);
    EXPECT_EQ(copia->Siguiente->Object, &objeto);
    *copia = *copia->Siguiente;  // a part of its own chain
    // The source was a link of the chain that the assignment replaces, so its contents had to be
    // taken over before the old links went.
    EXPECT_EQ(copia->Siguiente, nullptr);

    DString error("in");
    copia->DeletesItself = true;
    // The mark is not copied, since a copy may well not live on the heap.
    EXPECT_FALSE(TFuncEvent(*copia).DeletesItself);
    // The object deletes itself in this call and must not be used afterwards. The text grows from
    // "in" by "/", 5 and "x", once, because no link follows.
    copia->DoFunc(const_cast<char*>("x"), error);
    EXPECT_STREQ(error, "in/5x");
    EXPECT_EQ(calls, 1);
}

TEST(TRegistroUsuario, TellsTheVersion) {
    DString t;
    GetSWVersion(t, true);
    EXPECT_STREQ(t, "7.5.2");
    // The three numbers are joined as digits: 7.5.2 gives 752.
    EXPECT_EQ(Version_Programa_100(), 752);
    EXPECT_STREQ(GetPlatformName(), "mac");
    EXPECT_FALSE(EsModoProto());
    Registro.SetPrototypeMode(true);
    EXPECT_TRUE(EsModoProto());
    // The mode belongs to the global Registro, so it is set back for the tests that follow.
    Registro.SetPrototypeMode(false);
}

TEST(Sistema, KnowsTheUsersFolders) {
    const std::string home = getenv("HOME"), datos = getenv("XDG_DATA_HOME"),
                      config = getenv("XDG_CONFIG_HOME");
    SystemFolders c = GetSystemFolders();
    EXPECT_STREQ(c.appdata, (datos + "/VarnoGPS").c_str());
    EXPECT_STREQ(c.docs, (home + "/Documents").c_str());
    EXPECT_TRUE(fs::exists(c.program.c_str()));

    // The comment line is skipped, $HOME is replaced and the final slash dropped; an absolute path
    // is taken as it stands.
    std::ofstream(config + "/user-dirs.dirs")
        << "# comment\nXDG_DOCUMENTS_DIR=\"$HOME/Mis papeles/\"\nXDG_DESKTOP_DIR=\"/mesa\"\n";
    DString t;
    Mac_GetPathDocs(t);
    EXPECT_STREQ(t, (home + "/Mis papeles").c_str());
    Mac_GetPathDesktop(t);
    EXPECT_STREQ(t, "/mesa");
    // With the file gone the documents folder is again Documents under HOME, which other tests
    // expect.
    fs::remove(config + "/user-dirs.dirs");
}

TEST(Sistema, ListsMountedVolumes) {
    const fs::path base = fs::path(getenv("HOME")) / "cards";
    fs::create_directories(base / "b");
    fs::create_directories(base / "a");
    std::ofstream(base / "file") << "x";
    setenv("VARNOGPS_VOLUMES", base.c_str(), 1);
    VectorS<MountedVolume> v;
    ListMountedVolumes(v);
    unsetenv("VARNOGPS_VOLUMES");
    // Real volumes of the machine may follow, so the count is just a lower limit. The folders come
    // sorted although b was made first, and the plain file is left out.
    ASSERT_GE(v.Numero(), 2);
    EXPECT_STREQ(v[0].nombre, "a");
    EXPECT_STREQ(v[1].raiz, (base / "b/").c_str());
    // Shared memory is lost at a restart, so it does not count as a permanent disk, and neither
    // does a path that does not exist.
    EXPECT_FALSE(IsPermanentDisk("/dev/shm"));
    EXPECT_FALSE(IsPermanentDisk("/no/such/file"));
}

TEST(Sistema, IdentifiesTheMachineWithoutTellingItsId) {
    DString a, b;
    // The result tells whether the system had a full identifier of at least 32 characters. Without
    // one there is still a text of 20 characters, the same on each call.
    EXPECT_EQ(iPhoneMac_MachineId(a),
              fs::exists("/etc/machine-id") && fs::file_size("/etc/machine-id") >= 32);
    iPhoneMac_MachineId(b);
    EXPECT_STREQ(a, b);
    EXPECT_EQ(a.strlen(), 20);
    for (int i = 0; i < 20; ++i) EXPECT_TRUE(isupper(a[i]) || isdigit(a[i])) << a;

    bool external = false;
    int percentage = 0, estado = 0;
    EXPECT_TRUE(TBaterias::GetStatus(external, percentage, estado));
    EXPECT_TRUE(external || percentage >= 0);
    EXPECT_TRUE(TGestorRAM::HayMemoriaTotal(1e6));
    // Takes the place of the machine's memory: with 1e5 a request for 1e6 is refused. Zero goes
    // back to the real amount.
    TGestorRAM::Limit = 1e5;
    EXPECT_FALSE(TGestorRAM::HayMemoriaTotal(1e6));
    TGestorRAM::Limit = 0;
}

// Programs of the desktop are replaced by one that writes down its arguments.
TEST(Sistema, HandsFilesToTheDesktop) {
    const fs::path home = getenv("HOME");
    const fs::path bin = home / "bin", note = home / "note";
    fs::create_directories(bin);
    for (const char* program : {"xdg-open", "xdg-email"}) {
        // Written under another name and then renamed, so a test that waits for the note does not
        // find it half written.
        std::ofstream(bin / program) << "#!/bin/sh\nprintf '%s|' \"$@\" >" << note << ".part\nmv " << note
                                     << ".part " << note << "\n";
        fs::permissions(bin / program, fs::perms::owner_all);
    }
    const std::string before = getenv("PATH");
    setenv("PATH", (bin.string() + ":" + before).c_str(), 1);

    EXPECT_FALSE(Mac_ExecuteTask("", "", true));
    EXPECT_TRUE(Mac_ExecuteTask("", "http://x.invalid/?a=1&b=$(id); ls", true));
    // The shell characters arrive unchanged, because the address is passed as one argument and not
    // through a shell.
    EXPECT_EQ(Lee(note), "http://x.invalid/?a=1&b=$(id); ls|");
    EXPECT_TRUE(Mac_ExecuteTask("", "--version", true));
    // The added "./" keeps a file name that begins with a dash from being read as an option.
    EXPECT_EQ(Lee(note), "./--version|");

    // Wait looks for the note to appear, so the old one has to go first.
    fs::remove(note);
    Mac_SendMailFull("/tmp/a b.gpx", "who@example.invalid", "", "Hello");
    EXPECT_TRUE(Wait([&] { return fs::exists(note); }));
    // The subject is the file's name without its folder, and the address comes last, after the
    // options.
    EXPECT_EQ(Lee(note), "--utf8|--subject|a b.gpx|--body|Hello|--attach|/tmp/a b.gpx|who@example.invalid|");

    std::ofstream(bin / "xdg-email") << "#!/bin/sh\nexit 3\n";  // no mail program
    std::atomic<int> failures = 0;
    Mac_SendMail("/tmp/a.gpx", [&] { failures++; });
    EXPECT_TRUE(Wait([&] { return failures == 1; }));

    std::ofstream(bin / "xdg-open") << "#!/bin/sh\nexit 3\n";  // no browser
    std::promise<std::string> told;
    // Starting the browser succeeds, so the call returns true; its failure is known later and
    // arrives through this function.
    TellNotOpened = [&](const DString& address) { told.set_value(address.c_str()); };
    EXPECT_TRUE(Mac_ExecuteTask("", "http://x.invalid/", false));
    EXPECT_EQ(told.get_future().get(), "http://x.invalid/");
    // The function refers to the local promise, so it must not outlive this test.
    TellNotOpened = {};

    setenv("PATH", "/no/such/folder", 1);
    Mac_SendMail("/tmp/a.gpx", [&] { failures++; });
    // A program that cannot be found counts as a failure, just like one that ends with an error.
    EXPECT_TRUE(Wait([&] { return failures == 2; }));
    EXPECT_FALSE(Mac_ExecuteTask("", "file", true));
    setenv("PATH", before.c_str(), 1);
}

// A sound device that writes what it plays into a file.
TEST(Sistema, PlaysSoundsAtTheirVolume) {
    const fs::path home = getenv("HOME");
    const fs::path salida = home / "played.raw";
    std::ofstream(home / "asound.conf") << "pcm.!default { type file file \"" << salida.string()
                                        << "\" format raw slave.pcm { type null } }\n";
    setenv("ALSA_CONFIG_PATH", (home / "asound.conf").c_str(), 1);

    const int16_t muestras[] = {1000, -1000, 32767, -32768};
    // The length is given because the header contains zero bytes, at which a plain C string would
    // end.
    std::string wav(
        "RIFF\x2c\0\0\0WAVEfmt \x10\0\0\0\1\0\1\0\x40\x1f\0\0\x80\x3e\0\0\2\0\x10\0data\x08\0\0\0", 44);
    wav.append(reinterpret_cast<const char*>(muestras), sizeof muestras);
    std::ofstream(home / "a.wav", std::ios::binary) << wav;
    std::ofstream(home / "bad.wav") << "RIFF....WAVEdata";

    EXPECT_FALSE(iPhone_PlaySound("/no/such/file.wav", 50));
    EXPECT_FALSE(iPhone_PlaySound((home / "bad.wav").c_str(), 50));
    EXPECT_TRUE(iPhone_PlaySound((home / "a.wav").c_str(), 50));
    // The sound plays on after the call has returned, so the test waits for 8 bytes, that is four
    // samples of 2 bytes.
    EXPECT_TRUE(Wait([&] { return fs::exists(salida) && fs::file_size(salida) >= 8; }));
    const std::string played = Lee(salida);
    ASSERT_GE(played.size(), 8u);
    int16_t heard[4];
    std::memcpy(heard, played.data(), 8);
    // Volume 50 halves each sample, with 1 allowed for rounding. The extremes 32767 and -32768
    // must not overflow.
    EXPECT_NEAR(heard[0], 500, 1);
    EXPECT_NEAR(heard[1], -500, 1);
    EXPECT_NEAR(heard[2], 16383, 1);
    EXPECT_NEAR(heard[3], -16383, 1);
    // once the first has ended
    EXPECT_TRUE(Wait([&] { return iPhone_PlaySound((home / "a.wav").c_str(), 0); }));
}

}  // namespace
