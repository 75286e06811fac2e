#include "files/io/TFicheroZKVdatos.h"

#include <cstring>

#include "files/io/ByteSources.h"

TFicheroZKVdatos::TFicheroZKVdatos(int modo, const void* datos, int n) {
    if (n < 0) n = datos ? static_cast<int>(std::strlen(static_cast<const char*>(datos))) : 0;
    OpenSource(std::make_unique<MemorySource>(datos, n), modo);
}

TFicheroZKVdatos::TFicheroZKVdatos(int modo, const CDString& texto)
    : TFicheroZKVdatos(modo, texto.c_str(), texto.strlen()) {
    Codepage = texto.GetCodepage();
}

TFicheroZKVdatos::TFicheroZKVdatos(int modo, DString&& texto) : text_(std::move(texto)) {
    OpenSource(std::make_unique<MemorySource>(text_.c_str(), text_.strlen()), modo);
    Codepage = text_.GetCodepage();
}

TFicheroZKVdatos::TFicheroZKVdatos(int modo, int paso) {
    OpenSource(std::make_unique<MemorySource>(paso > 0 ? paso : 1000), modo);
}

FileBuffer TFicheroZKVdatos::Cierra_Retornando_Ptr(int& n) {
    n = 0;
    FileBuffer datos;
    if (Abierto() && FlushWindow() && FileSize64() < 0x7fffffff) {
        n = FileSize();
        datos = std::make_unique_for_overwrite<unsigned char[]>(n + 1);
        source_->Lee(0, datos.get(), n);
        datos[n] = 0;
    }
    CierraEx();
    return datos;
}
