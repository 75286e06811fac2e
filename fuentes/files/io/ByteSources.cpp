#include "files/io/ByteSources.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>

#include "files/io/DiskPath.h"
#include "files/io/FileStamps.h"

namespace {

bool Escribe_Todo(int fd, long long pos, const void* buf, long long n) {
    const char* p = static_cast<const char*>(buf);
    while (n > 0) {
        const ssize_t k = pwrite(fd, p, n, pos);
        if (k < 0 && errno == EINTR) continue;
        if (k <= 0) return false;
        p += k, pos += k, n -= k;
    }
    return true;
}

// How the bytes reach their name when the file is closed.
enum class Entrega {
    Directa,  // they are there already
    Mueve,    // from NAME.$$$
    Copia,    // from a nameless file: the folder lets nobody make one beside it
};

class TFuenteDisco : public TFuenteBytes {
public:
    ~TFuenteDisco() override {
        if (fd_ >= 0) ::close(fd_);
    }

    bool Abre(const std::string& ruta, int modo);
    long long Tamanyo() override;
    long long Lee(long long pos, void* buf, long long n) override;
    bool Escribe(long long pos, const void* buf, long long n) override;
    bool Corta(long long tam) override;
    bool Cierra(bool guardar, DString& error) override;

private:
    bool Abre_Nuevo();
    bool Abre_Temporal();
    bool Copia_a_Destino();

    int fd_ = -1, modo_ = 0;
    std::string destino_, temporal_;
    Entrega entrega_ = Entrega::Directa;
    struct stat viejo_ {};  // the file that is replaced or lengthened
    bool existe_ = false, seguro_ = false;
};

bool TFuenteDisco::Abre(const std::string& ruta, int modo) {
    destino_ = ruta;
    seguro_ = modo & TFicheroZKV::MF_Seguro;
    modo_ = modo;
    existe_ = stat(ruta.c_str(), &viejo_) == 0;
    if (existe_ && S_ISDIR(viejo_.st_mode)) return errno = EISDIR, false;
    if (existe_ && S_ISFIFO(viejo_.st_mode)) return errno = ESPIPE, false;  // opening it would wait for ever

    const bool en_sitio = modo & (TFicheroZKV::MF_EnSitio | TFicheroZKV::MF_Anyade);
    const bool escribe = en_sitio || modo & TFicheroZKV::MF_Escribe;
    if (escribe && existe_ && Solo_Lectura(ruta.c_str())) return errno = EACCES, false;
    if (escribe && !en_sitio && (!existe_ || S_ISREG(viejo_.st_mode))) return Abre_Nuevo();

    int como = O_CLOEXEC | (escribe ? O_RDWR : O_RDONLY);
    if (escribe && !(modo & TFicheroZKV::MF_Lee)) como |= O_CREAT;
    if (modo & TFicheroZKV::MF_Escribe) como |= O_TRUNC;
    fd_ = ::open(ruta.c_str(), como, 0666);
    return fd_ >= 0;
}

bool TFuenteDisco::Abre_Nuevo() {
    if (char* real = realpath(destino_.c_str(), nullptr)) destino_ = real, std::free(real);
    temporal_ = destino_ + ".$$$";
    entrega_ = Entrega::Mueve;
    if (Abre_Temporal()) return true;
    if (errno == EWOULDBLOCK) return false;
    if (!existe_) {  // there may be room for NAME, but not for the longer one
        entrega_ = Entrega::Directa;
        fd_ = ::open(destino_.c_str(), O_RDWR | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
        return fd_ >= 0;
    }

    const char* tmp = std::getenv("TMPDIR");
    temporal_ = std::string(tmp && *tmp ? tmp : "/tmp") + "/varnogpsXXXXXX";
    entrega_ = Entrega::Copia;
    fd_ = mkostemp(temporal_.data(), O_CLOEXEC);
    return fd_ >= 0 && unlink(temporal_.c_str()) == 0;
}

// Makes NAME.$$$, or takes over one that a killed program left. The lock tells it from one that is being
// written.
bool TFuenteDisco::Abre_Temporal() {
    for (;;) {
        fd_ = ::open(temporal_.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0666);
        if (fd_ < 0) return false;
        struct stat abierto, ahora;
        if (flock(fd_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
            ::close(fd_), fd_ = -1;
            return errno = EWOULDBLOCK, false;
        }
        // It may have been moved to its final name in between; that file must not be touched.
        if (fstat(fd_, &abierto) == 0 && stat(temporal_.c_str(), &ahora) == 0 &&
            abierto.st_ino == ahora.st_ino && abierto.st_dev == ahora.st_dev)
            return ftruncate(fd_, 0) == 0;
        ::close(fd_);
    }
}

long long TFuenteDisco::Tamanyo() {
    struct stat st;
    return fstat(fd_, &st) == 0 ? st.st_size : 0;
}

long long TFuenteDisco::Lee(long long pos, void* buf, long long n) {
    long long hecho = 0;
    while (hecho < n) {
        const ssize_t k = pread(fd_, static_cast<char*>(buf) + hecho, n - hecho, pos + hecho);
        if (k < 0 && errno == EINTR) continue;
        if (k < 0) return hecho ? hecho : -1;
        if (k == 0) break;
        hecho += k;
    }
    return hecho;
}

bool TFuenteDisco::Escribe(long long pos, const void* buf, long long n) {
    return Escribe_Todo(fd_, pos, buf, n);
}

bool TFuenteDisco::Corta(long long tam) { return ftruncate(fd_, tam) == 0; }

bool TFuenteDisco::Copia_a_Destino() {
    const int a = ::open(destino_.c_str(), O_WRONLY | O_CLOEXEC);
    if (a < 0) return false;
    const long long n = Tamanyo();
    // The room first: a full disk must not cost the old content.
    bool bien = n <= viejo_.st_size || (errno = posix_fallocate(a, 0, n)) == 0;
    if (!bien && ftruncate(a, viejo_.st_size) != 0) errno = ENOSPC;
    std::vector<char> buf(1 << 18);
    for (long long pos = 0; bien && pos < n;) {
        const long long k = Lee(pos, buf.data(), buf.size());
        bien = k > 0 && Escribe_Todo(a, pos, buf.data(), k);
        pos += k;
    }
    bien = bien && ftruncate(a, n) == 0 && (!seguro_ || fsync(a) == 0);
    return ::close(a) == 0 && bien;
}

bool TFuenteDisco::Cierra(bool guardar, DString& error) {
    errno = 0;
    const bool mueve = entrega_ == Entrega::Mueve;
    bool bien = true;
    if (guardar && entrega_ == Entrega::Copia) bien = Copia_a_Destino();
    if (guardar && mueve && existe_) {
        // As far as the system lets us: a memory card knows neither.
        if (fchown(fd_, viejo_.st_uid, viejo_.st_gid) != 0 && fchown(fd_, -1, viejo_.st_gid) != 0) errno = 0;
        if (fchmod(fd_, viejo_.st_mode & 07777) != 0) errno = 0;
    }
    if (guardar && seguro_) bien = bien && fsync(fd_) == 0;
    if (!guardar && modo_ & TFicheroZKV::MF_Anyade && existe_) bien = ftruncate(fd_, viejo_.st_size) == 0;

    // The lock stays until the file has its name.
    const int cerrojo = mueve ? fcntl(fd_, F_DUPFD_CLOEXEC, 0) : -1;
    bien = ::close(fd_) == 0 && bien;
    fd_ = -1;
    if (guardar && bien && mueve) bien = rename(temporal_.c_str(), destino_.c_str()) == 0;
    const int motivo = errno;
    if (mueve && !(guardar && bien)) unlink(temporal_.c_str());
    if (!guardar && !mueve && !existe_) unlink(destino_.c_str());
    if (cerrojo >= 0) ::close(cerrojo);
    if (constexpr int escribe = TFicheroZKV::MF_Escribe | TFicheroZKV::MF_EnSitio | TFicheroZKV::MF_Anyade;
        modo_ & escribe)
        FileStamps::Renew(destino_);
    if (!bien) error << std::strerror(motivo);
    return bien;
}

}  // namespace

std::unique_ptr<TFuenteBytes> Abre_Fuente_Disco(const std::string& ruta, int modo, int& motivo) {
    auto fuente = std::make_unique<TFuenteDisco>();
    if (fuente->Abre(ruta, modo)) return fuente;
    motivo = errno;
    return nullptr;
}

long long TFuenteMemoria::Lee(long long pos, void* buf, long long n) {
    n = std::clamp(n_ - pos, 0LL, n);
    if (n) std::memcpy(buf, datos_ + pos, n);
    return n;
}

bool TFuenteMemoria::Escribe(long long pos, const void* buf, long long n) {
    if (!escribible_) return false;
    if (pos + n > n_) Corta(pos + n);
    std::memcpy(escrito_.data() + pos, buf, n);
    return true;
}

bool TFuenteMemoria::Corta(long long tam) {
    if (!escribible_) return false;
    escrito_.resize(tam);
    datos_ = escrito_.data();
    n_ = tam;
    return true;
}
