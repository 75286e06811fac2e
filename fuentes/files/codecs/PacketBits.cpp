#include "files/codecs/PacketBits.h"

#include <endian.h>

#include <algorithm>
#include <array>
#include <bit>
#include <climits>
#include <cstring>
#include <stdexcept>

namespace {

constexpr int BITS_METODO = 3, BITS_ANCHO = 6, BITS_TIRADA = 5, BITS_INDICE = 4;
constexpr size_t MAX_DISTINTOS = 4096;

enum Metodo { Iguales, Directo, Pasos, CasiPequenyos, Tiradas, PocosValores };

// How many bits a value needs, in two's complement when signed; none for 0.
int Ancho(uint32_t v, bool signo) {
    if (!signo || v == 0) return std::bit_width(v);
    return std::bit_width(static_cast<int32_t>(v) < 0 ? ~v : v) + 1;
}

int ConSigno(uint32_t v, int bits) {
    if (bits == 0 || bits == 32) return static_cast<int>(v);
    uint32_t alto = 1u << (bits - 1);
    return static_cast<int>((v ^ alto) - alto);
}

// The distinct values of a series, up to MAX_DISTINTOS of them.
class Distintos {
public:
    explicit Distintos(size_t n)
        : tabla_(std::bit_ceil(2 * std::min(n, MAX_DISTINTOS) + 1)), lleno_(tabla_.size()) {}

    void Anyade(uint32_t v) {
        if (demasiados_) return;
        size_t i = (v * 2654435761u >> 7) & (tabla_.size() - 1);
        for (; lleno_[i]; i = (i + 1) & (tabla_.size() - 1))
            if (tabla_[i] == v) return;
        if (valores.size() == MAX_DISTINTOS) {
            demasiados_ = true;
            return;
        }
        lleno_[i] = true;
        tabla_[i] = v;
        valores.push_back(v);
    }
    bool Caben() const { return !demasiados_; }

    std::vector<uint32_t> valores;

private:
    std::vector<uint32_t> tabla_;
    std::vector<char> lleno_;
    bool demasiados_ = false;
};

// What one pass over a series tells: enough for the exact size of every method.
struct Medidas {
    int ancho = 0, ancho_primero = 0, ancho_paso = 0, ancho_pequenyo = 0, ancho_tirada = 0, ancho_indice = 0;
    std::vector<uint32_t> distintos;
    std::array<long long, 6> bits;
    Metodo mejor;

    Medidas(const std::vector<int>& valores, bool signo) {
        const long long n = static_cast<long long>(valores.size());
        std::array<long long, 33> con_ancho{};
        Distintos vistos(valores.size());
        long long tiradas = 0, tirada = 0, mas_larga = 0;
        uint32_t previo = 0;
        for (int valor : valores) {
            uint32_t v = static_cast<uint32_t>(valor);
            ++con_ancho[Ancho(v, signo)];
            if (tiradas == 0 || v != previo) {
                if (tiradas > 0) ancho_paso = std::max(ancho_paso, Ancho(v - previo, true));
                ++tiradas;
                tirada = 0;
                vistos.Anyade(v);
            }
            mas_larga = std::max(mas_larga, ++tirada);
            previo = v;
        }
        ancho_primero = Ancho(static_cast<uint32_t>(valores[0]), signo);
        for (int a = 0; a <= 32; ++a)
            if (con_ancho[a]) ancho = a;

        bits.fill(LLONG_MAX);
        if (tiradas == 1) bits[Iguales] = BITS_ANCHO + ancho;
        bits[Directo] = BITS_ANCHO + n * ancho;
        bits[Pasos] = 2 * BITS_ANCHO + ancho_primero + (n - 1) * ancho_paso;
        long long pequenyos = 0;
        for (int s = 0; s < ancho; ++s) {
            pequenyos += con_ancho[s];
            long long total = 2 * BITS_ANCHO + n + pequenyos * s + (n - pequenyos) * ancho;
            if (total < bits[CasiPequenyos]) bits[CasiPequenyos] = total, ancho_pequenyo = s;
        }
        ancho_tirada = std::bit_width(static_cast<uint64_t>(mas_larga - 1));
        bits[Tiradas] = BITS_ANCHO + BITS_TIRADA + tiradas * (ancho + ancho_tirada);
        if (vistos.Caben()) {
            distintos = std::move(vistos.valores);
            std::sort(distintos.begin(), distintos.end(), [signo](uint32_t a, uint32_t b) {
                return signo ? static_cast<int32_t>(a) < static_cast<int32_t>(b) : a < b;
            });
            const long long d = static_cast<long long>(distintos.size());
            ancho_indice = std::bit_width(static_cast<uint64_t>(d - 1));
            bits[PocosValores] = BITS_ANCHO + BITS_INDICE + ancho_indice + d * ancho + n * ancho_indice;
        }
        mejor = static_cast<Metodo>(std::min_element(bits.begin(), bits.end()) - bits.begin());
    }
};

}  // namespace

void TEncoderPacketBits::InitDynamic(int paso) {
    bytes_.assign(std::max(paso, 64), 0);
    bits_ = 0;
}

void TEncoderPacketBits::Alloc(int n) { InitDynamic(n + 8); }

void TEncoderPacketBits::Pon(uint32_t valor, int bits) {
    if (bits <= 0) return;
    size_t byte = static_cast<size_t>(bits_ >> 3);
    if (bytes_.size() < byte + 16) bytes_.resize(std::max(byte + 64, bytes_.size() * 2));
    uint64_t campo = valor & (~0ull >> (64 - bits)), palabra;
    std::memcpy(&palabra, &bytes_[byte], 8);
    palabra |= htole64(campo << (bits_ & 7));
    std::memcpy(&bytes_[byte], &palabra, 8);
    bits_ += bits;
}

void TEncoderPacketBits::CodificaBits2(int valor, int bits, bool) {
    if (bits < 0 || bits > 32) throw std::runtime_error("Error writing packet bits: bad width");
    Pon(static_cast<uint32_t>(valor), bits);
}

void TEncoderPacketBits::CodificaShort4o20(int valor) {
    if (valor >= 0 && valor <= 7) return Pon(valor, 4);
    const int ancho = std::max<int>(8, std::bit_width(static_cast<uint32_t>(valor)));
    if (ancho > 15) throw std::runtime_error("Error writing packet bits: value beyond 15 bits");
    Pon(ancho, 4);
    Pon(valor, ancho);
}

void TEncoderPacketBits::Codifica2o24dif(int valor, int previo) {
    const long long dif = static_cast<long long>(valor) - previo;
    if (dif == 1) return Pon(0, 2);
    if (dif == -1) return Pon(1, 2);
    if (dif >= -2047 && dif <= 2047) {
        Pon(2, 2);
        return Pon(static_cast<uint32_t>(dif), 12);
    }
    Pon(3, 2);
    Pon(valor, 24);
}

int TEncoderPacketBits::CalcBitsDelta(int valor, bool signo) {
    if (valor == 0) return 0;
    uint32_t v = static_cast<uint32_t>(valor);
    return std::bit_width(valor < 0 ? 0u - v : v) + (signo ? 1 : 0);
}

TEncoderPacketBits& TEncoderPacketBits::operator<<(TSerie& serie) {
    const std::vector<int>& valores = serie.valores_;
    const bool signo = serie.signo_;
    const int n = static_cast<int>(valores.size());
    const long long inicio = bits_;
    if (n > 0) {
        if (!signo && serie.ancho_ != 32 &&
            std::any_of(valores.begin(), valores.end(), [](int v) { return v < 0; }))
            throw std::runtime_error("Error, negative value for not signed serie");
        const Medidas m(valores, signo);
        if (bits_ + m.bits[m.mejor] + BITS_METODO > INT_MAX)
            throw std::runtime_error("Error writing packet bits serial. No algorithm found");

        Pon(m.mejor, BITS_METODO);
        switch (m.mejor) {
            case Iguales:
                Pon(m.ancho, BITS_ANCHO);
                Pon(valores[0], m.ancho);
                break;
            case Directo:
                Pon(m.ancho, BITS_ANCHO);
                for (int v : valores) Pon(v, m.ancho);
                break;
            case Pasos:
                Pon(m.ancho_primero, BITS_ANCHO);
                Pon(m.ancho_paso, BITS_ANCHO);
                Pon(valores[0], m.ancho_primero);
                for (int i = 1; i < n; ++i)
                    Pon(static_cast<uint32_t>(valores[i]) - static_cast<uint32_t>(valores[i - 1]),
                        m.ancho_paso);
                break;
            case CasiPequenyos:
                Pon(m.ancho_pequenyo, BITS_ANCHO);
                Pon(m.ancho, BITS_ANCHO);
                for (int v : valores) {
                    bool grande = Ancho(v, signo) > m.ancho_pequenyo;
                    Pon(grande, 1);
                    Pon(v, grande ? m.ancho : m.ancho_pequenyo);
                }
                break;
            case Tiradas:
                Pon(m.ancho, BITS_ANCHO);
                Pon(m.ancho_tirada, BITS_TIRADA);
                for (int i = 0, j; i < n; i = j) {
                    for (j = i + 1; j < n && valores[j] == valores[i];) ++j;
                    Pon(valores[i], m.ancho);
                    Pon(j - i - 1, m.ancho_tirada);
                }
                break;
            case PocosValores:
                Pon(m.ancho, BITS_ANCHO);
                Pon(m.ancho_indice, BITS_INDICE);
                Pon(static_cast<uint32_t>(m.distintos.size() - 1), m.ancho_indice);
                for (uint32_t v : m.distintos) Pon(v, m.ancho);
                for (int valor : valores) {
                    auto menor = [signo](uint32_t a, uint32_t b) {
                        return signo ? static_cast<int32_t>(a) < static_cast<int32_t>(b) : a < b;
                    };
                    auto i = std::lower_bound(m.distintos.begin(), m.distintos.end(),
                                              static_cast<uint32_t>(valor), menor);
                    Pon(static_cast<uint32_t>(i - m.distintos.begin()), m.ancho_indice);
                }
                break;
        }

        TDecoderPacketBits lector(bytes_.data(), TotalSizeBytes());
        lector.pos_ = inicio;
        TDecoderPacketBits::TSerieRead leida{n, signo, {}};
        lector >> leida;
        if (lector.Fallo() || lector.pos_ != bits_ || leida.valores != valores)
            throw std::runtime_error("Error writing packet bits serial");
    }
    if (serie.stats_)
        serie.stats_(serie.nombre_.c_str(), serie.ancho_, n, static_cast<int>((bits_ - inicio + 7) / 8));
    return *this;
}

TBuferFitx TEncoderPacketBits::EndDynamic(int& n) {
    n = TotalSizeBytes();
    TBuferFitx salida(new unsigned char[n + 1]);
    std::memcpy(salida.get(), bytes_.data(), n);
    salida[n] = 0;
    bytes_.clear();
    bits_ = 0;
    return salida;
}

TEncoderPacketBits::TSerie::TSerie(int n, int ancho, bool signo) : ancho_(ancho), signo_(signo) {
    valores_.reserve(std::clamp(n, 0, 1 << 20));
}

void TEncoderPacketBits::TSerie::SetStats(FuncStats stats, const char* nombre) {
    stats_ = std::move(stats);
    nombre_ = nombre ? nombre : "";
}

TDecoderPacketBits::TDecoderPacketBits(const void* datos, int n)
    : datos_(static_cast<const unsigned char*>(datos)), total_(datos && n > 0 ? n * 8LL : 0) {}

uint32_t TDecoderPacketBits::Coge(int bits) {
    if (bits <= 0) return 0;
    if (bits > 32 || bits > total_ - pos_) {
        fallo_ = true;
        pos_ = total_;
        return 0;
    }
    const long long byte = pos_ >> 3;
    uint64_t palabra = 0;
    if (byte + 8 <= total_ >> 3)
        std::memcpy(&palabra, datos_ + byte, 8);
    else
        std::memcpy(&palabra, datos_ + byte, (total_ >> 3) - byte);
    uint64_t campo = le64toh(palabra) >> (pos_ & 7);
    pos_ += bits;
    return static_cast<uint32_t>(campo & (~0ull >> (64 - bits)));
}

int TDecoderPacketBits::DecodificaBits(int bits, bool signo) {
    uint32_t v = Coge(bits);
    return signo && bits <= 32 ? ConSigno(v, std::max(bits, 0)) : static_cast<int>(v);
}

int TDecoderPacketBits::DecodificaShort4o20() {
    uint32_t v = Coge(4);
    return static_cast<int>(v <= 7 ? v : Coge(v));
}

int TDecoderPacketBits::Decodifica2o24dif(int previo) {
    uint32_t v = static_cast<uint32_t>(previo);
    switch (Coge(2)) {
        case 0:
            ++v;
            break;
        case 1:
            --v;
            break;
        case 2:
            v += static_cast<uint32_t>(ConSigno(Coge(12), 12));
            break;
        default:
            v = Coge(24);
    }
    return fallo_ ? 0 : static_cast<int>(v);
}

TDecoderPacketBits& TDecoderPacketBits::operator>>(TSerieRead& serie) {
    const int n = serie.n;
    std::vector<int>& valores = serie.valores;
    valores.clear();
    if (n <= 0) return *this;

    // What the bits that are left cannot hold is refused before memory is taken for it.
    auto ancho = [&] {
        int w = Coge(BITS_ANCHO);
        if (w > 32) fallo_ = true;
        return w;
    };
    auto cabe = [&](long long bits) {
        if (bits > total_ - pos_) fallo_ = true;
        return !fallo_;
    };
    const uint32_t metodo = Coge(BITS_METODO);
    const int w = ancho();
    switch (metodo) {
        case Iguales:
            if (cabe(w)) valores.assign(n, DecodificaBits(w, serie.signo));
            break;
        case Directo:
            if (!cabe(static_cast<long long>(n) * w)) break;
            valores.resize(n);
            for (int& v : valores) v = DecodificaBits(w, serie.signo);
            break;
        case Pasos: {
            const int d = ancho();
            if (!cabe(w + (n - 1LL) * d)) break;
            valores.resize(n);
            uint32_t v = static_cast<uint32_t>(DecodificaBits(w, serie.signo));
            valores[0] = static_cast<int>(v);
            for (int i = 1; i < n; ++i)
                valores[i] = static_cast<int>(v += static_cast<uint32_t>(DecodificaBits(d, true)));
            break;
        }
        case CasiPequenyos: {
            const int grande = ancho();
            if (!cabe(n)) break;
            valores.resize(n);
            for (int& v : valores) v = DecodificaBits(Coge(1) ? grande : w, serie.signo);
            break;
        }
        case Tiradas: {
            const int r = Coge(BITS_TIRADA);
            while (!fallo_ && valores.size() < static_cast<size_t>(n)) {
                const int v = DecodificaBits(w, serie.signo);
                const uint32_t mas = Coge(r);
                if (mas >= n - valores.size())
                    fallo_ = true;
                else
                    valores.insert(valores.end(), mas + 1LL, v);
            }
            break;
        }
        case PocosValores: {
            const int k = Coge(BITS_INDICE);
            const uint32_t distintos = Coge(k) + 1;
            if (!cabe(static_cast<long long>(distintos) * w + static_cast<long long>(n) * k)) break;
            std::vector<int> tabla(distintos);
            for (int& v : tabla) v = DecodificaBits(w, serie.signo);
            valores.resize(n);
            for (int& v : valores) {
                const uint32_t i = Coge(k);
                if (i < distintos)
                    v = tabla[i];
                else
                    fallo_ = true;
            }
            break;
        }
        default:
            fallo_ = true;
    }
    if (fallo_) {
        valores.assign(n, 0);
        pos_ = total_;
    }
    return *this;
}
