// Files behind "FTP1:" names, on a server that stands in a map.
#include <gmock/gmock.h>
#include <map>
#include <thread>

#include "base/TMonitorProc.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "files/io/TFicheroZKV_FTP.h"
#include "support/TestFolder.h"

using testing::ElementsAre;
using Nom = TStringNomFitx;

namespace {

// A session whose disk is a map from full path to contents. Folders are keys with a closing "/"
// and no contents, the root has no key, and here ends in "/" too, so that a key's start can be
// compared with it directly. It registers itself when built, so a test just declares one and uses
// "FTP1:" names.
class Server : public FtpFileSession {
public:
    std::map<std::string, std::string> files;  // folders end in "/"
    std::string here = "/";
    // Shared between the test's thread and the reader's: slow holds a download in its loop, dentro
    // tells that it got there.
    std::atomic<bool> slow = false, dentro = false;
    TestFolder temporal;

    Server() {
        Nom::SetFolders("", "", "", "", "", temporal.Ruta().c_str());
        TFicheroZKV_FTP::Push_ZKVSesionFTP(this);
    }
    // Unregisters before the members go, so the global session doesn't point at a dead server.
    ~Server() override { TFicheroZKV_FTP::Push_ZKVSesionFTP(nullptr); }

    bool ChangeDir(const char* path, DString&, bool) override {
        const std::string r = path == std::string("/") ? "/" : path + std::string("/");
        return (r == "/" || files.count(r)) && (here = r, true);
    }
    bool GetCurrentDir(Nom& path, DString&, bool) override {
        return path = here == "/" ? "/" : here.substr(0, here.size() - 1).c_str(), true;
    }
    bool CreateDir(const char* path, DString&, bool) override {
        return files.emplace(path + std::string("/"), "").second;
    }
    bool ListaArchivos(VectorS<DString>& names) override {
        // Lists direct children only. With here at "/Data/", the key "/Data/Maps/" leaves "Maps/",
        // whose bar is last, and is given as "/Maps"; "/Data/Maps/uno" leaves "Maps/uno", whose
        // bar is in the middle, and is passed over.
        for (const auto& [n, bytes] : files) {
            const std::string rest =
                n.size() > here.size() && n.compare(0, here.size(), here) == 0 ? n.substr(here.size()) : "";
            const size_t bar = rest.find('/');
            if (!rest.empty() && bar == std::string::npos) names.Anyade(DString(rest.c_str()));
            // The check for empty is needed: size() - 1 would wrap round to npos and equal a bar
            // that wasn't found.
            if (!rest.empty() && bar == rest.size() - 1)
                names.Anyade(DString(("/" + rest.substr(0, bar)).c_str()));
        }
        return true;
    }
    bool Envia_Archivo(const Nom& local, const char* remote, DString&, TMonitorProc*, bool) override {
        std::ifstream f(local.c_str(), std::ios::binary);
        files[remote] = {std::istreambuf_iterator<char>(f), {}};
        return true;
    }
    bool Descarga_Archivo(const char* remote, Nom& local, DString&, TMonitorProc*, int*) override {
        std::ofstream(local.c_str(), std::ios::binary) << files.at(remote);
        return true;
    }
    bool Descarga_Archivo_Mem(const char* remote, void* buf, int n, long long pos, DString&,
                              TMonitorProc* monitor) override {
        dentro = true;
        // While slow stays set, the monitor is the one way out, so a caller must pass one then.
        while (slow)
            if (monitor->HayStop()) return false;
        return files.at(remote).copy(static_cast<char*>(buf), n, pos) == static_cast<size_t>(n);
    }
    long long GetFileSize(const char* remote, bool) override {
        // Asks count first, because files[remote] would create the missing file.
        return files.count(remote) ? static_cast<int>(files[remote].size()) : -1;
    }
    bool Allow_Disk_Space(int kb) override { return kb < 1000; }
    bool Delete(const char* remote, DString&) override { return files.erase(remote); }
    bool DeleteDir(const char* remote, DString&) override { return files.erase(remote + std::string("/")); }
};

}  // namespace

TEST(FTP, ReadsAndWrites) {
    Server s;
    s.files["/a.txt"] = std::string(200000, 'x') + "fin";
    TFicheroZKV f;
    ASSERT_TRUE(f.Abre(Nom("ftp1:\\a.txt"), 17));
    // The file has 200003 bytes, so this leaves the last x and "fin".
    EXPECT_TRUE(f.Posicionate(199999));
    DString t;
    f.Lee_Todo_Str(t);
    EXPECT_STREQ(t, "xfin");
    f.CierraEx();
    DString error;
    EXPECT_FALSE(f.Abre(Nom("FTP1:/falta"), 17, &error));
    EXPECT_GE(error.strstr("it isn't on the device"), 0);

    ASSERT_TRUE(f.Abre(Nom("FTP1:/b"), 18));
    f.PonTokenBin("uno", 3);
    // What is written reaches the server at the close, not before.
    EXPECT_EQ(s.files.count("/b"), 0u);
    EXPECT_TRUE(f.CierraEx());
    ASSERT_TRUE(f.Abre(Nom("FTP1:/b"), 20));
    f.PonTokenBin("dos", 3);
    EXPECT_TRUE(f.CierraEx());
    EXPECT_EQ(s.files["/b"], "unodos");
    ASSERT_TRUE(f.Abre(Nom("FTP1:/b"), 18));
    // Closing with false drops the writing: the server keeps its old contents although the file
    // was opened with 18.
    EXPECT_TRUE(f.CierraEx(false));
    EXPECT_EQ(s.files["/b"], "unodos");
    EXPECT_EQ(s.temporal.HowMany(), 0);
}

TEST(FTP, FoldersAndCopies) {
    Server s;
    const TestFolder c;
    c.Set("mapas/uno", "1");
    c.Set("mapas/sub/dos", "22");
    DString error;
    EXPECT_TRUE(TFitxUtils::XCopy(c / "mapas", Nom("FTP1:/Data/Maps"), error, true)) << error.c_str();
    EXPECT_EQ(s.files["/Data/Maps/sub/dos"], "22");
    EXPECT_TRUE(TFitxUtils::Verifica_Existencia_Carpeta(Nom("FTP1:/Data/Maps/")));
    EXPECT_FALSE(TFitxUtils::Verifica_Existencia_Carpeta(Nom("FTP1:/Otra")));
    EXPECT_TRUE(TFitxUtils::Verifica_Existencia_Archivo(Nom("FTP1:/Data/Maps/uno")));
    EXPECT_FALSE(TFitxUtils::Verifica_Existencia_Archivo(Nom("FTP1:/Data/Maps/none")));
    // Counts "uno" alone: neither the folder "sub" nor the file in it.
    EXPECT_EQ(TFitxUtils::Num_Files_Carpeta(Nom("FTP1:/Data/Maps")), 1);
    EXPECT_TRUE(TFitxUtils::XCopy(Nom("FTP1:/Data"), c / "vuelta", error, true)) << error.c_str();
    EXPECT_EQ(c.Lee("vuelta/Maps/sub/dos"), "22");
    // A server that renames nothing: the copy under other capitals may be the file itself.
    for (const char* name : {"FTP1:/Data/Maps/uno", "FTP1:/Data/Maps/UNO"})
        TFitxUtils::Move_File(Nom("FTP1:/Data/Maps/uno"), Nom(name));
    EXPECT_EQ(s.files["/Data/Maps/uno"], "1");
    EXPECT_TRUE(TFitxUtils::Move_File(Nom("FTP1:/Data/Maps/uno"), c / "uno"));
    EXPECT_EQ(c.Lee("uno"), "1");
    EXPECT_FALSE(TFitxUtils::Verifica_Existencia_Archivo(Nom("FTP1:/Data/Maps/uno")));
    EXPECT_TRUE(TFitxUtils::Borra_Carpeta(Nom("FTP1:/Data")));
    // DeleteDir erases a single key, so an empty map proves that the contents were deleted one by
    // one. The walk has to change folder to list it, and must end back at the root.
    EXPECT_TRUE(s.files.empty());
    EXPECT_EQ(s.here, "/");
    EXPECT_TRUE(TFitxUtils::Allow_Disk_Space(Nom("FTP1:/"), 999));
    EXPECT_FALSE(TFitxUtils::Allow_Disk_Space(Nom("FTP1:/"), 1000));
}

TEST(FTP, CancelEndsTheTransfer) {
    Server s;
    s.files["/a"] = "abc";
    s.slow = true;
    // Starts as true, so that the false below can only come from the thread.
    bool readTime = true;
    std::thread reader([&] {
        TFicheroZKV f;
        char c;
        readTime = f.Abre(Nom("FTP1:/a"), 17) && f.LeeTokenBin(&c, 1);
    });
    while (!s.dentro) std::this_thread::yield();
    // The transfer has the turn, and this needs none.
    EXPECT_TRUE(TFitxUtils::Verifica_Existencia_Archivo(Nom("FTP1:/a")));
    TFicheroZKV_FTP::Cancel_ZKVSesionFTP();
    // The thread uses readTime and the server by reference: it must end before either is looked at
    // or destroyed.
    reader.join();
    EXPECT_FALSE(readTime);
    DString error;
    // After the cancel nothing opens, yet the path is still recognised as one of the session's,
    // provided that "FTP1:" stands first.
    EXPECT_FALSE(TFicheroZKV().Abre(Nom("FTP1:/a"), 17, &error));
    EXPECT_NE(TFicheroZKV_FTP::SmellFTPPath_ZKV(Nom("FTP1:/a")), nullptr);
    EXPECT_EQ(TFicheroZKV_FTP::SmellFTPPath_ZKV(Nom("/FTP1:/a")), nullptr);
}
