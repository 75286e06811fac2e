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

class Servidor : public TSesionFTPFitx {
public:
    std::map<std::string, std::string> ficheros;  // folders end in "/"
    std::string aqui = "/";
    std::atomic<bool> lento = false, dentro = false;
    TestFolder temporal;

    Servidor() {
        Nom::Set_Carpetas("", "", "", "", "", temporal.Ruta().c_str());
        TFicheroZKV_FTP::Push_ZKVSesionFTP(this);
    }
    ~Servidor() override { TFicheroZKV_FTP::Push_ZKVSesionFTP(nullptr); }

    bool ChangeDir(const char* ruta, DString&, bool) override {
        const std::string r = ruta == std::string("/") ? "/" : ruta + std::string("/");
        return (r == "/" || ficheros.count(r)) && (aqui = r, true);
    }
    bool GetCurrentDir(Nom& ruta, DString&, bool) override {
        return ruta = aqui == "/" ? "/" : aqui.substr(0, aqui.size() - 1).c_str(), true;
    }
    bool CreateDir(const char* ruta, DString&, bool) override {
        return ficheros.emplace(ruta + std::string("/"), "").second;
    }
    bool ListaArchivos(VectorS<DString>& nombres) override {
        for (const auto& [n, bytes] : ficheros) {
            const std::string resto =
                n.size() > aqui.size() && n.compare(0, aqui.size(), aqui) == 0 ? n.substr(aqui.size()) : "";
            const size_t barra = resto.find('/');
            if (!resto.empty() && barra == std::string::npos) nombres.Anyade(DString(resto.c_str()));
            if (!resto.empty() && barra == resto.size() - 1)
                nombres.Anyade(DString(("/" + resto.substr(0, barra)).c_str()));
        }
        return true;
    }
    bool Envia_Archivo(const Nom& local, const char* remoto, DString&, TMonitorProc*, bool) override {
        std::ifstream f(local.c_str(), std::ios::binary);
        ficheros[remoto] = {std::istreambuf_iterator<char>(f), {}};
        return true;
    }
    bool Descarga_Archivo(const char* remoto, Nom& local, DString&, TMonitorProc*, int*) override {
        std::ofstream(local.c_str(), std::ios::binary) << ficheros.at(remoto);
        return true;
    }
    bool Descarga_Archivo_Mem(const char* remoto, void* buf, int n, long long pos, DString&,
                              TMonitorProc* monitor) override {
        dentro = true;
        while (lento)
            if (monitor->HayStop()) return false;
        return ficheros.at(remoto).copy(static_cast<char*>(buf), n, pos) == static_cast<size_t>(n);
    }
    long long GetFileSize(const char* remoto, bool) override {
        return ficheros.count(remoto) ? static_cast<int>(ficheros[remoto].size()) : -1;
    }
    bool Allow_Disk_Space(int kb) override { return kb < 1000; }
    bool Delete(const char* remoto, DString&) override { return ficheros.erase(remoto); }
    bool DeleteDir(const char* remoto, DString&) override {
        return ficheros.erase(remoto + std::string("/"));
    }
};

}  // namespace

TEST(FTP, ReadsAndWrites) {
    Servidor s;
    s.ficheros["/a.txt"] = std::string(200000, 'x') + "fin";
    TFicheroZKV f;
    ASSERT_TRUE(f.Abre(Nom("ftp1:\\a.txt"), 17));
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
    EXPECT_EQ(s.ficheros.count("/b"), 0u);
    EXPECT_TRUE(f.CierraEx());
    ASSERT_TRUE(f.Abre(Nom("FTP1:/b"), 20));
    f.PonTokenBin("dos", 3);
    EXPECT_TRUE(f.CierraEx());
    EXPECT_EQ(s.ficheros["/b"], "unodos");
    ASSERT_TRUE(f.Abre(Nom("FTP1:/b"), 18));
    EXPECT_TRUE(f.CierraEx(false));
    EXPECT_EQ(s.ficheros["/b"], "unodos");
    EXPECT_EQ(s.temporal.Cuantos(), 0);
}

TEST(FTP, FoldersAndCopies) {
    Servidor s;
    const TestFolder c;
    c.Pon("mapas/uno", "1");
    c.Pon("mapas/sub/dos", "22");
    DString error;
    EXPECT_TRUE(TFitxUtils::XCopy(c / "mapas", Nom("FTP1:/Data/Maps"), error, true)) << error.c_str();
    EXPECT_EQ(s.ficheros["/Data/Maps/sub/dos"], "22");
    EXPECT_TRUE(TFitxUtils::Verifica_Existencia_Carpeta(Nom("FTP1:/Data/Maps/")));
    EXPECT_FALSE(TFitxUtils::Verifica_Existencia_Carpeta(Nom("FTP1:/Otra")));
    EXPECT_TRUE(TFitxUtils::Verifica_Existencia_Archivo(Nom("FTP1:/Data/Maps/uno")));
    EXPECT_EQ(TFitxUtils::Num_Files_Carpeta(Nom("FTP1:/Data/Maps")), 1);
    EXPECT_TRUE(TFitxUtils::XCopy(Nom("FTP1:/Data"), c / "vuelta", error, true)) << error.c_str();
    EXPECT_EQ(c.Lee("vuelta/Maps/sub/dos"), "22");
    EXPECT_TRUE(TFitxUtils::Move_File(Nom("FTP1:/Data/Maps/uno"), c / "uno"));
    EXPECT_EQ(c.Lee("uno"), "1");
    EXPECT_TRUE(TFitxUtils::Borra_Carpeta(Nom("FTP1:/Data")));
    EXPECT_TRUE(s.ficheros.empty());
    EXPECT_EQ(s.aqui, "/");
    EXPECT_TRUE(TFitxUtils::Allow_Disk_Space(Nom("FTP1:/"), 999));
    EXPECT_FALSE(TFitxUtils::Allow_Disk_Space(Nom("FTP1:/"), 1000));
}

TEST(FTP, CancelEndsTheTransfer) {
    Servidor s;
    s.ficheros["/a"] = "abc";
    s.lento = true;
    bool leido = true;
    std::thread lector([&] {
        TFicheroZKV f;
        char c;
        leido = f.Abre(Nom("FTP1:/a"), 17) && f.LeeTokenBin(&c, 1);
    });
    while (!s.dentro) std::this_thread::yield();
    TFicheroZKV_FTP::Cancel_ZKVSesionFTP();
    lector.join();
    EXPECT_FALSE(leido);
    DString error;
    EXPECT_FALSE(TFicheroZKV().Abre(Nom("FTP1:/a"), 17, &error));
    EXPECT_NE(TFicheroZKV_FTP::SmellFTPPath_ZKV(Nom("FTP1:/a")), nullptr);
    EXPECT_EQ(TFicheroZKV_FTP::SmellFTPPath_ZKV(Nom("/FTP1:/a")), nullptr);
}
