/*
 * Gives the file class a source in memory: the constructors open it over given bytes, a text or a
 * growing block, and Cierra_Retornando_Ptr copies out what was written and closes it.
 */
#include "files/io/TFicheroZKVdatos.h"

#include <cstring>

#include "files/io/ByteSources.h"

TFicheroZKVdatos::TFicheroZKVdatos(int mode, const void* data, int n) {
    if (n < 0) n = data ? static_cast<int>(std::strlen(static_cast<const char*>(data))) : 0;
    OpenSource(std::make_unique<MemorySource>(data, n), mode);
}

TFicheroZKVdatos::TFicheroZKVdatos(int mode, const CDString& text)
    : TFicheroZKVdatos(mode, text.c_str(), text.strlen()) {
    Codepage = text.GetCodepage();
}

TFicheroZKVdatos::TFicheroZKVdatos(int mode, DString&& text) : text_(std::move(text)) {
    // Opened over text_ and not the parameter, whose content has been moved away by now.
    OpenSource(std::make_unique<MemorySource>(text_.c_str(), text_.strlen()), mode);
    Codepage = text_.GetCodepage();
}

TFicheroZKVdatos::TFicheroZKVdatos(int mode, int step) {
    OpenSource(std::make_unique<MemorySource>(step > 0 ? step : 1000), mode);
}

FileBuffer TFicheroZKVdatos::Cierra_Retornando_Ptr(int& n) {
    n = 0;
    FileBuffer data;
    if (Abierto() && FlushWindow() && FileSize64() < 0x7fffffff) {
        n = FileSize();
        // n is at most 0x7ffffffe here, so n + 1 still fits an int.
        data = std::make_unique_for_overwrite<unsigned char[]>(n + 1);
        source_->Lee(0, data.get(), n);
        data[n] = 0;
    }
    CierraEx();
    return data;
}
