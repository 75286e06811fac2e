#pragma once
#include "files/TFicheroZKV.h"
#include "files/archives/TArchivoMultiple.h"

// An open archive: what it holds, and the bytes of one entry after another.
//
//     if (lector.AbreEntrada(entrada, error)) {
//         while ((n = lector.Lee(buf, tam)) > 0) ...
//         if (lector.CierraEntrada(error)) ...    // only now it is known to be whole
//     }
class LectorArchivo {
public:
    LectorArchivo();
    ~LectorArchivo();
    LectorArchivo(const LectorArchivo&) = delete;
    LectorArchivo& operator=(const LectorArchivo&) = delete;

    // conocido: the archive's directory when somebody has read it before.
    bool Abre(const TStringNomFitx& archivo, DString& error,
              std::shared_ptr<const TDirectorioArchivo> conocido = nullptr);
    const std::shared_ptr<const TDirectorioArchivo>& Directorio() const { return directorio_; }

    bool AbreEntrada(const TEntradaArchivo& entrada, DString& error);
    long long Sitio() const;                // where its bytes stand in the archive; -1: they are compressed
    long long Lee(void* buf, long long n);  // 0 at the end or when the rest is damaged
    bool CierraEntrada(DString& error);     // false: not read to its end, or damaged

    // All of it into a new file, which is gone again when something fails.
    bool Extrae(const TEntradaArchivo& entrada, const TStringNomFitx& destino, DString& error,
                TMonitorProc* = nullptr);

private:
    class Inflador;
    bool Falla(DString& error, const char* motivo) const;

    TFicheroZKV fichero_;
    std::shared_ptr<const TDirectorioArchivo> directorio_;
    std::unique_ptr<Inflador> inflador_;
    TEntradaArchivo entrada_;
    long long leido_ = 0;
    uint32_t crc_ = 0;
};

// A name that nobody has, in the program's temporary folder or, where that isn't set, the system's.
TStringNomFitx Nombre_Temporal();
