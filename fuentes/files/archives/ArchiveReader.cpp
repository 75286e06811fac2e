#include "files/archives/ArchiveReader.h"

#include "base/TCodePageHelper.h"
#include "base/TMonitorProc.h"
#include "base/TTemps.h"
#include "files/archives/MultiFileFormat.h"
#include "files/archives/ZipCallbacks.h"
#include "files/codecs/DeflateLimit.h"
#include "files/codecs/UTF8.h"

#include <archive.h>
#include <archive_entry.h>
#include <endian.h>
#include <minizip/unzip.h>
#include <zlib.h>

#include <algorithm>
#include <climits>
#include <filesystem>
#include <numeric>

namespace {

constexpr size_t MAX_ENTRADAS = 100000;
constexpr int BLOQUE = 1 << 16;

// Old programs write names in the page of DOS.
DString Nombre_Entrada(std::string_view t) {
    std::string convertido;
    if (UTF8::Parte_Valida(t) < t.size())
        t = convertido = TCodePageHelper::De_UTF16(TCodePageHelper::A_UTF16(t, 437), 65001);
    return DString(t.data(), static_cast<int>(t.size()), 65001);
}

}  // namespace

// Reads directories of all kinds. What isn't as it should be throws the reason.
class LectorDirectorio {
public:
    static std::shared_ptr<TDirectorioArchivo> Lee(TFicheroZKV& fichero) {
        char inicio[512] = {};
        const long long n = fichero.LeeHasta(inicio, sizeof inicio);
        auto directorio = std::make_shared<TDirectorioArchivo>();
        if (std::memcmp(inicio, FormatoMultiple::MARCA, sizeof FormatoMultiple::MARCA) == 0) {
            directorio->tipo_ = TDirectorioArchivo::Tipo::Multiple;
            Lee_Multiple(fichero, *directorio);
        } else if (std::memcmp(inicio, "PK", 2) == 0) {
            directorio->tipo_ = TDirectorioArchivo::Tipo::Zip;
            const bool vacio = std::memcmp(inicio, "PK\5\6", 4) == 0;  // the end record alone
            if (!vacio) Lee_Zip(fichero, *directorio);
        } else if (n == sizeof inicio && std::memcmp(inicio + 257, "ustar", 5) == 0) {
            directorio->tipo_ = TDirectorioArchivo::Tipo::Tar;
            Lee_Tar(fichero, *directorio);
        } else {
            throw "it is no archive";
        }
        directorio->Indexa();
        return directorio;
    }

private:
    static void Anyade(TDirectorioArchivo& d, TEntradaArchivo&& entrada) {
        if (d.entradas_.size() == MAX_ENTRADAS) throw "too many entries";
        d.entradas_.push_back(std::move(entrada));
    }

    static void Lee_Multiple(TFicheroZKV& f, TDirectorioArchivo& d) {
        using namespace FormatoMultiple;
        constexpr const char* danyado = "the index is damaged";
        const long long total = f.FileSize64();
        int version = 0, reserva = 0, numero = 0;
        long long indice = 0;
        if (!f.Posicionate64(sizeof MARCA)) throw danyado;
        f >> version >> reserva >> indice;
        if (version != VERSION) throw "made by a newer program";
        if (indice < CABECERA || indice > total - 8 || total - indice > MAX_INDICE) throw danyado;

        std::vector<unsigned char> bytes(total - indice);
        if (!f.LeeBytesPos(indice, bytes.data(), static_cast<long long>(bytes.size()))) throw danyado;
        const size_t largo = bytes.size() - 4;
        uint32_t crc;
        std::memcpy(&crc, &bytes[largo], 4);
        if (le32toh(crc) != crc32_z(0, bytes.data(), largo)) throw danyado;

        size_t pos = 0;
        auto coge = [&](auto& v) {
            if (largo - pos < sizeof v) throw danyado;
            std::memcpy(&v, &bytes[pos], sizeof v);
            pos += sizeof v;
        };
        coge(numero);
        for (int i = 0; i < numero; ++i) {
            uint16_t n;
            coge(n);
            if (largo - pos < n + 1u) throw danyado;
            TEntradaArchivo e;
            e.Nombre = DString(reinterpret_cast<char*>(&bytes[pos]), n, 65001);
            pos += n + 1;
            coge(e.Pos), coge(e.Tamanyo), coge(e.Crc32), coge(e.Fecha);
            if (e.Pos < CABECERA || e.Tamanyo < 0 || e.Pos > indice || e.Tamanyo > indice - e.Pos)
                throw danyado;
            Anyade(d, std::move(e));
        }
    }

    static void Lee_Zip(TFicheroZKV& f, TDirectorioArchivo& d) {
        zlib_filefunc64_def funciones = Funciones_Zip(f);
        const std::unique_ptr<void, int (*)(void*)> zip(unzOpen2_64("", &funciones), unzClose);
        if (!zip) throw "the zip directory is missing or damaged";
        std::vector<char> nombre(65536), extra(65536);
        const long long total = f.FileSize64();
        int estado = unzGoToFirstFile(zip.get());
        for (; estado == UNZ_OK; estado = unzGoToNextFile(zip.get())) {
            unz_file_info64 info;
            unz64_file_pos sitio;
            if (unzGetCurrentFileInfo64(zip.get(), &info, nombre.data(), nombre.size(), extra.data(),
                                        extra.size(), nullptr, 0) != UNZ_OK ||
                unzGetFilePos64(zip.get(), &sitio) != UNZ_OK)
                throw "the zip directory is damaged";
            TEntradaArchivo e;
            e.Nombre = Nombre_Entrada({nombre.data(), strnlen(nombre.data(), info.size_filename)});
            e.Tamanyo = static_cast<long long>(info.uncompressed_size);
            e.Crc32 = static_cast<uint32_t>(info.crc);
            e.Comprimido = static_cast<long long>(info.compressed_size);
            e.Cabecera = Lee_Sitio(f, static_cast<long long>(sitio.pos_in_zip_directory),
                                   {extra.data(), info.size_file_extra});
            const tm_unz& t = info.tmu_date;
            TTemps utc;
            Pasa_a_UTC(
                TTemps(t.tm_year, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min, static_cast<float>(t.tm_sec)),
                utc);
            e.Fecha = static_cast<long long>(utc.Segs1970());
            if (info.compressed_size > static_cast<ZPOS64_T>(total) || !CanUnzipTo(e.Comprimido, e.Tamanyo))
                throw "the zip directory is damaged";
            Anyade(d, std::move(e));
        }
        if (estado != UNZ_END_OF_LIST_OF_FILE) throw "the zip directory is damaged";
    }

    // Where the entry begins, which the library keeps to itself. Beyond 4 GB the number is the
    // last of those in the extra field 1, behind the sizes that don't fit either.
    static long long Lee_Sitio(TFicheroZKV& f, long long registro, std::string_view extra) {
        uint32_t tamanyos[2], sitio;
        const long long pos = f.PosActual64();
        const bool bien = f.LeeBytesPos(registro + 20, tamanyos, sizeof tamanyos) &&
                          f.LeeBytesPos(registro + 42, &sitio, sizeof sitio) && f.Posicionate64(pos);
        if (!bien) throw "the zip directory is damaged";
        if (sitio != UINT32_MAX) return le32toh(sitio);
        const size_t antes = 8 * ((tamanyos[0] == UINT32_MAX) + (tamanyos[1] == UINT32_MAX));
        while (extra.size() >= 4) {
            uint16_t campo[2];
            std::memcpy(campo, extra.data(), 4);
            extra.remove_prefix(4);
            const size_t n = std::min<size_t>(le16toh(campo[1]), extra.size());
            uint64_t largo;
            if (le16toh(campo[0]) == 1 && n >= antes + sizeof largo) {
                std::memcpy(&largo, &extra[antes], sizeof largo);
                return static_cast<long long>(le64toh(largo));
            }
            extra.remove_prefix(n);
        }
        throw "the zip directory is damaged";
    }

    static void Lee_Tar(TFicheroZKV& f, TDirectorioArchivo& d) {
        struct Origen {
            TFicheroZKV& fichero;
            std::vector<char> bloque;
        } origen{f, std::vector<char>(BLOQUE)};
        f.Posicionate64(0);
        const std::unique_ptr<archive, int (*)(archive*)> tar(archive_read_new(), archive_read_free);
        archive_read_support_format_tar(tar.get());
        archive_read_set_read_callback(tar.get(), [](archive*, void* o, const void** datos) -> la_ssize_t {
            Origen& origen = *static_cast<Origen*>(o);
            *datos = origen.bloque.data();
            return origen.fichero.LeeHasta(origen.bloque.data(), BLOQUE);
        });
        archive_read_set_skip_callback(tar.get(), [](archive*, void* o, la_int64_t n) -> la_int64_t {
            TFicheroZKV& fichero = static_cast<Origen*>(o)->fichero;
            n = std::min<la_int64_t>(n, fichero.FileSize64() - fichero.PosActual64());
            return fichero.Skip(n) ? n : 0;
        });
        archive_read_set_callback_data(tar.get(), &origen);
        if (archive_read_open1(tar.get()) != ARCHIVE_OK) throw "the tar file is damaged";
        archive_entry* cabecera;
        int estado;
        while ((estado = archive_read_next_header(tar.get(), &cabecera)) == ARCHIVE_OK ||
               estado == ARCHIVE_WARN) {
            const auto tipo = archive_entry_filetype(cabecera);
            const char* nombre = archive_entry_pathname(cabecera);
            const bool enlace = archive_entry_hardlink(cabecera) || (tipo != AE_IFREG && tipo != AE_IFDIR);
            if (!nombre || enlace || archive_entry_sparse_count(cabecera) > 0) continue;
            TEntradaArchivo e;
            e.Nombre = Nombre_Entrada(nombre);
            e.Pos = archive_filter_bytes(tar.get(), 0);
            e.Tamanyo = archive_entry_size(cabecera);
            e.Fecha = archive_entry_mtime(cabecera);
            if (e.Tamanyo < 0 || e.Tamanyo > f.FileSize64() - e.Pos) throw "the tar file is cut short";
            Anyade(d, std::move(e));
        }
        if (estado != ARCHIVE_EOF) throw "the tar file is damaged";
    }
};

bool TEntradaArchivo::EsCarpeta() const { return Nombre.strlen() > 0 && Nombre[Nombre.strlen() - 1] == '/'; }

void TDirectorioArchivo::Indexa() {
    std::erase_if(entradas_, [this](TEntradaArchivo& e) {
        DString limpio = e.Nombre;
        const bool bueno = Limpia_Nombre_Entrada(limpio);
        if (bueno)
            e.Nombre = limpio;
        else if (malo_.strlen() == 0 && e.Nombre != "./")  // that one is the target folder itself
            malo_ = e.Nombre;
        return !bueno;
    });
    orden_.resize(entradas_.size());
    std::iota(orden_.begin(), orden_.end(), 0u);
    std::stable_sort(orden_.begin(), orden_.end(), [this](uint32_t a, uint32_t b) {
        return Dstrcmpi(entradas_[a].Nombre, entradas_[b].Nombre) < 0;
    });
}

const TEntradaArchivo* TDirectorioArchivo::Busca(const char* nombre) const {
    auto i = std::lower_bound(orden_.begin(), orden_.end(), nombre, [this](uint32_t a, const char* n) {
        return Dstrcmpi(entradas_[a].Nombre, n) < 0;
    });
    const TEntradaArchivo* primera = nullptr;
    for (; i != orden_.end() && Dstrcmpi(entradas_[*i].Nombre, nombre) == 0; ++i) {
        if (entradas_[*i].Nombre == nombre) return &entradas_[*i];
        if (!primera) primera = &entradas_[*i];
    }
    return primera;
}

// Unpacks what stands in the archive from a place on.
class LectorArchivo::Inflador {
public:
    Inflador(TFicheroZKV& fichero, long long comprimido)
        : fichero_(fichero), falta_(comprimido), entrada_(std::min<long long>(comprimido, 4 * BLOQUE)) {
        if (inflateInit2(&z_, -MAX_WBITS) != Z_OK) throw std::bad_alloc();
    }
    ~Inflador() { inflateEnd(&z_); }
    Inflador(const Inflador&) = delete;
    Inflador& operator=(const Inflador&) = delete;

    long long Lee(void* buf, long long n) {
        z_.next_out = static_cast<Bytef*>(buf);
        z_.avail_out = static_cast<uInt>(std::min<long long>(n, INT_MAX));
        const uInt pedido = z_.avail_out;
        for (int estado = Z_OK; estado == Z_OK && z_.avail_out > 0;) {
            if (z_.avail_in == 0) {
                const long long k = fichero_.LeeHasta(
                    entrada_.data(), std::min<long long>(falta_, static_cast<long long>(entrada_.size())));
                falta_ -= k;
                z_.next_in = entrada_.data();
                z_.avail_in = static_cast<uInt>(k);
            }
            estado = inflate(&z_, Z_NO_FLUSH);
        }
        return pedido - z_.avail_out;
    }

private:
    TFicheroZKV& fichero_;
    long long falta_;
    std::vector<Bytef> entrada_;
    z_stream z_{};
};

LectorArchivo::LectorArchivo() = default;
LectorArchivo::~LectorArchivo() = default;

bool LectorArchivo::Falla(DString& error, const char* motivo) const {
    error << fichero_.Nombre();
    if (entrada_.Nombre.strlen() > 0) error << ", " << entrada_.Nombre;
    error << ": " << motivo;
    return false;
}

bool LectorArchivo::Abre(const TStringNomFitx& archivo, DString& error,
                         std::shared_ptr<const TDirectorioArchivo> conocido) {
    if (!fichero_.Abre(archivo, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario, &error)) return false;
    try {
        directorio_ = conocido ? std::move(conocido) : LectorDirectorio::Lee(fichero_);
    } catch (const char* motivo) {
        return Falla(error, motivo);
    }
    return true;
}

bool LectorArchivo::AbreEntrada(const TEntradaArchivo& entrada, DString& error) {
    entrada_ = entrada;
    leido_ = 0;
    crc_ = 0;
    inflador_ = nullptr;
    if (directorio_->Clase() == TDirectorioArchivo::Tipo::Zip) {
        // Signature, version, flags, method, 16 bytes that the directory repeats, lengths of name and extra
        // field
        uint16_t cabecera[15];
        if (!fichero_.LeeBytesPos(entrada.Cabecera, cabecera, sizeof cabecera) ||
            std::memcmp(cabecera, "PK\3\4", 4) != 0)
            return Falla(error, "it is damaged");
        const int metodo = le16toh(cabecera[4]);
        if (le16toh(cabecera[3]) & 1) return Falla(error, "it is protected by a password");
        if (metodo != 0 && metodo != Z_DEFLATED) return Falla(error, "it is packed in an unknown way");
        entrada_.Pos = entrada.Cabecera + static_cast<long long>(sizeof cabecera) + le16toh(cabecera[13]) +
                       le16toh(cabecera[14]);
        if (metodo == Z_DEFLATED) inflador_ = std::make_unique<Inflador>(fichero_, entrada.Comprimido);
    }
    return fichero_.Posicionate64(entrada_.Pos) || Falla(error, "the archive is cut short");
}

long long LectorArchivo::Sitio() const { return inflador_ ? -1 : entrada_.Pos; }

long long LectorArchivo::Lee(void* buf, long long n) {
    n = std::min(n, entrada_.Tamanyo - leido_);
    if (n <= 0) return 0;
    n = inflador_ ? inflador_->Lee(buf, n) : fichero_.LeeHasta(buf, n);
    crc_ = static_cast<uint32_t>(crc32_z(crc_, static_cast<const Bytef*>(buf), n));
    leido_ += n;
    return n;
}

bool LectorArchivo::CierraEntrada(DString& error) {
    const bool sin_crc = directorio_->Clase() == TDirectorioArchivo::Tipo::Tar;
    if (leido_ < entrada_.Tamanyo || (crc_ != entrada_.Crc32 && !sin_crc))
        return Falla(error, "it is damaged");
    return true;
}

bool LectorArchivo::Extrae(const TEntradaArchivo& entrada, const TStringNomFitx& destino, DString& error,
                           TMonitorProc* monitor) {
    if (!AbreEntrada(entrada, error)) return false;
    TFicheroZKV salida;
    if (!salida.Abre(destino, TFicheroZKV::MF_Escribe | TFicheroZKV::MF_Binario, &error)) return false;
    std::vector<char> bloque(4 * BLOQUE);
    bool bien = true;
    for (long long n; bien && (n = Lee(bloque.data(), static_cast<long long>(bloque.size()))) > 0;) {
        bien = salida.PonTokenBin(bloque.data(), n);
        if (TMonitorProc::HayStop(monitor)) {
            error << "Operation canceled";
            salida.CierraEx(false);
            return false;
        }
    }
    // A failed write is told by closing.
    if (bien && !CierraEntrada(error)) {
        salida.CierraEx(false);
        return false;
    }
    return salida.CierraEx(true, &error);
}

TStringNomFitx Nombre_Temporal() {
    TStringNomFitx nombre;
    if (nombre.SetTempFile()) return nombre;
    std::error_code ec;
    DString azar;
    azar.RandomText(10);
    nombre = (std::filesystem::temp_directory_path(ec) / azar.c_str()).c_str();
    return nombre;
}
