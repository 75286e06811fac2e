#include "files/io/TFicheroZKV_FTP.h"

#include <algorithm>
#include <climits>
#include <mutex>

#include "base/TMonitorProc.h"
#include "files/io/ByteSources.h"

namespace {

// Stands in while no session is registered.
class TSinSesion : public TSesionFTPFitx {
    bool No(DString& error) { return error << "There is no connection to the device", false; }

public:
    bool ChangeDir(const char*, DString& error, bool) override { return No(error); }
    bool GetCurrentDir(TStringNomFitx&, DString& error, bool) override { return No(error); }
    bool CreateDir(const char*, DString& error, bool) override { return No(error); }
    bool ListaArchivos(VectorS<DString>&) override { return false; }
    bool Envia_Archivo(const TStringNomFitx&, const char*, DString& error, TMonitorProc*, bool) override {
        return No(error);
    }
    bool Descarga_Archivo(const char*, TStringNomFitx&, DString& error, TMonitorProc*, int*) override {
        return No(error);
    }
    bool Descarga_Archivo_Mem(const char*, void*, int, long long, DString& error, TMonitorProc*) override {
        return No(error);
    }
    long long GetFileSize(const char*, bool) override { return -1; }
    bool Allow_Disk_Space(int) override { return false; }
    bool Delete(const char*, DString& error) override { return No(error); }
    bool DeleteDir(const char*, DString& error) override { return No(error); }
};

TSinSesion sin_sesion;
std::atomic<TSesionFTPFitx*> registrada = nullptr;
std::recursive_mutex turno;  // held during each use of the session
std::mutex cerrojo_monitores;
std::vector<TMonitorProc*> monitores;  // of the transfers that run

TSesionFTPFitx* Sesion() {
    TSesionFTPFitx* s = registrada;
    return s ? s : &sin_sesion;
}

// Reads ranges of a file on the server.
class TFuenteFTP : public TFuenteBytes {
public:
    TFuenteFTP(const char* remoto, long long tam) : remoto_(remoto), tam_(tam) {}
    long long Tamanyo() override { return tam_; }
    long long Lee(long long pos, void* buf, long long n) override {
        n = std::clamp(tam_ - pos, 0LL, n);
        DString error;
        TTurnoFTP ahora;
        if (n && !ahora->Descarga_Archivo_Mem(remoto_, buf, static_cast<int>(n), pos, error, ahora.Monitor()))
            return -1;
        return n;
    }

private:
    DString remoto_;
    long long tam_;
};

// A temporary file that is sent when it is closed.
class TEnvioFTP : public TFuenteBytes {
public:
    TEnvioFTP(const char* remoto, const TStringNomFitx& local, std::unique_ptr<TFuenteBytes> fuente)
        : remoto_(remoto), fuente_(std::move(fuente)) {
        local_ = local;
    }
    long long Tamanyo() override { return fuente_->Tamanyo(); }
    long long Lee(long long pos, void* buf, long long n) override { return fuente_->Lee(pos, buf, n); }
    bool Escribe(long long pos, const void* buf, long long n) override {
        return fuente_->Escribe(pos, buf, n);
    }
    bool Corta(long long tam) override { return fuente_->Corta(tam); }
    bool Cierra(bool guardar, DString& error) override {
        if (!fuente_->Cierra(true, error)) return false;
        if (!guardar) return true;
        TTurnoFTP ahora;
        return ahora->Envia_Archivo(local_, remoto_, error, ahora.Monitor(), false);
    }

private:
    DString remoto_;
    TStringNomFitxDel local_;
    std::unique_ptr<TFuenteBytes> fuente_;
};

}  // namespace

void TFicheroZKV_FTP::Push_ZKVSesionFTP(TSesionFTPFitx* sesion) {
    const std::lock_guard cierre(turno);
    registrada = sesion;
}

void TFicheroZKV_FTP::Cancel_ZKVSesionFTP() {
    {
        const std::lock_guard cierre(cerrojo_monitores);
        registrada = nullptr;  // whoever waits for its turn finds no session any more
        for (TMonitorProc* m : monitores) m->Cancelar();
    }
    const std::lock_guard cierre(turno);
}

TSesionFTPFitx* TFicheroZKV_FTP::SmellFTPPath_ZKV(const TStringNomFitx& nombre, DString* remoto) {
    if (Dstrncmpi(nombre.c_str(), "FTP1:", 5) != 0) return nullptr;
    if (remoto) {
        *remoto = DString(nombre.c_str() + 5);
        remoto->Sustituye('\\', '/');
        while (remoto->strlen() > 1 && remoto->Ultimo_Caracter() == '/')
            remoto->Elimina(remoto->strlen() - 1);
    }
    return Sesion();
}

std::unique_ptr<TFuenteBytes> TFicheroZKV_FTP::Abre(const char* remoto, int modo, DString& error,
                                                    TMonitorProc* monitor) {
    TTurnoFTP ahora(monitor);
    const long long tam = ahora->GetFileSize(remoto, true);
    const bool escribe = modo & (TFicheroZKV::MF_Escribe | TFicheroZKV::MF_Anyade | TFicheroZKV::MF_EnSitio);
    if (tam < 0 && modo & TFicheroZKV::MF_Lee) {
        error << "it isn't on the device";
        return nullptr;
    }
    if (!escribe) return std::make_unique<TFuenteFTP>(remoto, tam);

    TStringNomFitx local;
    int motivo = 0;
    if (!local.SetTempFile()) {
        error << "there is no temporary folder";
        return nullptr;
    }
    if (tam >= 0 && !(modo & TFicheroZKV::MF_Escribe) &&
        !ahora->Descarga_Archivo(remoto, local, error, ahora.Monitor(), nullptr))
        return nullptr;
    auto fuente = Abre_Fuente_Disco(local.c_str(), TFicheroZKV::MF_Anyade, motivo);
    if (!fuente) {
        error << std::strerror(motivo);
        return nullptr;
    }
    return std::make_unique<TEnvioFTP>(remoto, local, std::move(fuente));
}

TTurnoFTP::TTurnoFTP(TMonitorProc* padre, int pasos) {
    turno.lock();
    monitor_ = std::make_unique<TMonitorProcHijo>(padre, pasos);
    const std::lock_guard cierre(cerrojo_monitores);
    sesion_ = Sesion();
    monitores.push_back(monitor_.get());
}

TTurnoFTP::~TTurnoFTP() {
    {
        const std::lock_guard cierre(cerrojo_monitores);
        std::erase(monitores, monitor_.get());
    }
    monitor_ = nullptr;
    turno.unlock();
}

bool TTurnoFTP::Entra(const TStringNomFitx& carpeta, TStringNomFitx& antes) {
    DString remoto, error;
    if (!TFicheroZKV_FTP::SmellFTPPath_ZKV(carpeta, &remoto)) return false;
    return sesion_->GetCurrentDir(antes, error, true) && sesion_->ChangeDir(remoto, error, true);
}

bool TTurnoFTP::Lista(const TStringNomFitx& carpeta, VectorS<DString>& nombres) {
    TStringNomFitx antes;
    DString error;
    if (!Entra(carpeta, antes)) return false;
    const bool bien = sesion_->ListaArchivos(nombres);
    sesion_->ChangeDir(antes, error, true);
    return bien;
}

bool TTurnoFTP::HayCarpeta(const TStringNomFitx& carpeta) {
    TStringNomFitx antes;
    DString error;
    return Entra(carpeta, antes) && sesion_->ChangeDir(antes, error, true);
}
