#include "files/io/TFicheroZKVdatos.h"

#include <cstring>

#include "files/io/ByteSources.h"

TFicheroZKVdatos::TFicheroZKVdatos(int modo, const void* datos, int n) {
    if (n < 0) n = datos ? static_cast<int>(std::strlen(static_cast<const char*>(datos))) : 0;
    Abre_Fuente(std::make_unique<TFuenteMemoria>(datos, n), modo);
}

TFicheroZKVdatos::TFicheroZKVdatos(int modo, const CDString& texto)
    : TFicheroZKVdatos(modo, texto.c_str(), texto.strlen()) {
    Codepage = texto.GetCodepage();
}

TFicheroZKVdatos::TFicheroZKVdatos(int modo, DString&& texto) : texto_(std::move(texto)) {
    Abre_Fuente(std::make_unique<TFuenteMemoria>(texto_.c_str(), texto_.strlen()), modo);
    Codepage = texto_.GetCodepage();
}

TFicheroZKVdatos::TFicheroZKVdatos(int modo, int paso) {
    Abre_Fuente(std::make_unique<TFuenteMemoria>(paso > 0 ? paso : 1000), modo);
}

TBuferFitx TFicheroZKVdatos::Cierra_Retornando_Ptr(int& n) {
    n = 0;
    TBuferFitx datos;
    if (Abierto() && Vacia_Ventana() && FileSize64() < 0x7fffffff) {
        n = FileSize();
        datos = std::make_unique_for_overwrite<unsigned char[]>(n + 1);
        fuente_->Lee(0, datos.get(), n);
        datos[n] = 0;
    }
    CierraEx();
    return datos;
}
