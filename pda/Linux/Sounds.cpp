// Plays WAV files in the background, one at a time.
#include <alsa/asoundlib.h>

#include <algorithm>
#include <atomic>
#include <bit>
#include <cstring>
#include <fstream>
#include <iterator>
#include <thread>
#include <vector>

#include "base/System.h"

namespace {

struct TSonido {
    unsigned frecuencia = 0, canales = 0;
    std::vector<int16_t> muestras;  // channel after channel, at their final volume
};

template <class T>
T Lee(const char* p) {
    T v;
    std::memcpy(&v, p, sizeof v);
    return v;
}

// One sample as -1..1. Samples of 8 bits have no sign.
double Muestra(const char* p, int bytes, bool real) {
    if (real) return Lee<float>(p);
    switch (bytes) {
        case 1:
            return (static_cast<uint8_t>(*p) - 128) / 128.0;
        case 2:
            return Lee<int16_t>(p) / 32768.0;
        case 3:
            return (Lee<uint16_t>(p) | p[2] * 65536) / 8388608.0;
        default:
            return Lee<int32_t>(p) / 2147483648.0;
    }
}

bool Lee_WAV(const TStringNomFitx& nombre, int volumen, TSonido& s) {
    std::ifstream fichero(nombre.c_str(), std::ios::binary);
    const std::vector<char> todo(std::istreambuf_iterator<char>(fichero), {});
    if (todo.size() < 12 || std::memcmp(todo.data(), "RIFF", 4) != 0 || std::memcmp(&todo[8], "WAVE", 4) != 0)
        return false;

    int formato = 0, bits = 0;
    for (std::size_t i = 12; i + 8 <= todo.size();) {
        const char* trozo = &todo[i];
        const std::size_t queda = todo.size() - i - 8;
        const std::size_t largo = std::min<std::size_t>(Lee<uint32_t>(trozo + 4), queda);
        const char* datos = trozo + 8;
        if (std::memcmp(trozo, "fmt ", 4) == 0 && largo >= 16) {
            formato = Lee<uint16_t>(datos);
            if (formato == 0xFFFE && largo >= 26) formato = Lee<uint16_t>(datos + 24);
            s.canales = Lee<uint16_t>(datos + 2);
            s.frecuencia = Lee<uint32_t>(datos + 4);
            bits = Lee<uint16_t>(datos + 14);
        } else if (std::memcmp(trozo, "data", 4) == 0) {
            const bool real = formato == 3 && bits == 32;
            const bool entero = formato == 1 && (bits == 8 || bits == 16 || bits == 24 || bits == 32);
            if ((!real && !entero) || s.canales < 1 || s.canales > 8 || s.frecuencia < 1000 ||
                s.frecuencia > 192000)
                return false;
            const int bytes = bits / 8;
            const double escala = 32767 * std::clamp(volumen, 0, 100) / 100.0;
            s.muestras.resize(largo / bytes / s.canales * s.canales);
            for (std::size_t m = 0; m < s.muestras.size(); ++m)
                s.muestras[m] = static_cast<int16_t>(
                    std::clamp(Muestra(datos + m * bytes, bytes, real), -1.0, 1.0) * escala);
            return true;
        }
        i += 8 + largo + (largo & 1);
    }
    return false;
}

// A machine without sound is no error to tell on the terminal.
void Calla(const char*, int, const char*, int, const char*, ...) {}

class TReproductor {
public:
    TReproductor() { snd_lib_error_set_handler(Calla); }
    ~TReproductor() {
        parar_ = true;
        if (hilo_.joinable()) hilo_.join();
    }

    bool Toca(const VectorS<TStringNomFitx>& ficheros, int volumen) {
        if (sonando_.exchange(true)) return false;
        std::vector<TSonido> sonidos;
        for (int i = 0; i < ficheros.Numero(); ++i) {
            TSonido s;
            if (Lee_WAV(ficheros[i], volumen, s)) sonidos.push_back(std::move(s));
        }
        if (sonidos.empty()) {
            sonando_ = false;
            return false;
        }
        if (hilo_.joinable()) hilo_.join();
        hilo_ = std::thread([this, sonidos = std::move(sonidos)] {
            for (const TSonido& s : sonidos) Toca(s);
            sonando_ = false;
        });
        return true;
    }

private:
    void Toca(const TSonido& s) {
        snd_pcm_t* salida;
        if (parar_ || snd_pcm_open(&salida, "default", SND_PCM_STREAM_PLAYBACK, 0) < 0) return;
        constexpr auto formato =
            std::endian::native == std::endian::little ? SND_PCM_FORMAT_S16_LE : SND_PCM_FORMAT_S16_BE;
        if (snd_pcm_set_params(salida, formato, SND_PCM_ACCESS_RW_INTERLEAVED, s.canales, s.frecuencia, 1,
                               100000) == 0) {
            const std::size_t total = s.muestras.size() / s.canales, paso = s.frecuencia / 20;
            for (std::size_t i = 0; i < total && !parar_;) {
                const auto escritas =
                    snd_pcm_writei(salida, &s.muestras[i * s.canales], std::min(paso, total - i));
                if (escritas >= 0)
                    i += escritas;
                else if (snd_pcm_recover(salida, static_cast<int>(escritas), 1) < 0)
                    break;
            }
            if (parar_)
                snd_pcm_drop(salida);
            else
                snd_pcm_drain(salida);
        }
        snd_pcm_close(salida);
    }

    std::thread hilo_;
    std::atomic<bool> sonando_ = false, parar_ = false;
};

TReproductor& Reproductor() {
    static TReproductor uno;
    return uno;
}

}  // namespace

bool iPhone_PlaySound(const TStringNomFitx& fichero, int volumen) {
    VectorS<TStringNomFitx> uno;
    uno.Anyade(fichero);
    return Reproductor().Toca(uno, volumen);
}

bool iPhone_PlaySounds(const VectorS<TStringNomFitx>& ficheros, int volumen) {
    return Reproductor().Toca(ficheros, volumen);
}
