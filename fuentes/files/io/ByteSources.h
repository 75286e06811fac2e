#pragma once
#include <memory>
#include <string>
#include <vector>

#include "files/TFicheroZKV.h"

// The bytes of a file on disk; `modo` is that of TFicheroZKV. Null with the system's error number:
// EWOULDBLOCK when somebody else is writing it.
std::unique_ptr<TFuenteBytes> Abre_Fuente_Disco(const std::string& ruta, int modo, int& motivo);

// Bytes in memory. Without `datos` it is written, and grows.
class TFuenteMemoria : public TFuenteBytes {
public:
    explicit TFuenteMemoria(long long reserva) { escrito_.reserve(reserva), escribible_ = true; }
    TFuenteMemoria(const void* datos, long long n)
        : datos_(static_cast<const unsigned char*>(datos)), n_(n) {}
    TFuenteMemoria(TBuferFitx suyos, long long n) : datos_(suyos.get()), n_(n), suyos_(std::move(suyos)) {}

    long long Tamanyo() override { return n_; }
    long long Lee(long long pos, void* buf, long long n) override;
    bool Escribe(long long pos, const void* buf, long long n) override;
    bool Corta(long long tam) override;

private:
    const unsigned char* datos_ = nullptr;
    long long n_ = 0;
    TBuferFitx suyos_;
    std::vector<unsigned char> escrito_;
    bool escribible_ = false;
};
