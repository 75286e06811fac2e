#include "files/ini/TConfigRecent.h"

#include <algorithm>

static constexpr int kNumRecent = 10;

// A name as it stands between the commas, and back.
static std::string WithQuotes(const char* nombre) {
    if (!strpbrk(nombre, ",\"")) return nombre;
    std::string t = "\"";
    for (const char* c = nombre; *c; ++c) t.append(*c == '"' ? 2 : 1, *c);
    return t + '"';
}

static void WithoutQuotes(DString& nombre) {
    if (nombre[0] != '"' || !nombre.Saca_Comillas()) return;
    nombre.Sustituye("\"\"", "\"");
}

TConfigRecent::TConfigRecent(bool linked, const char* clave, TConfiguracion& store, const char* defecto,
                             char letter)
    : Letter(letter), text_(linked, "Files", clave, store, defecto) {}

void TConfigRecent::ReadRecents() {
    const std::lock_guard close(lock_);
    DString texto = text_.d_str();
    if (!names_.empty() && texto == read_) return;
    VectorS<DString> words;
    texto.Separa_En_Palabras(",", words);
    names_.assign(kNumRecent, DString());
    for (int i = 0; i < std::min(words.Numero(), kNumRecent); ++i) {
        WithoutQuotes(words[i]);
        names_[i] = words[i];
    }
    read_ = std::move(texto);
}

const char* TConfigRecent::operator[](int i) {
    const std::lock_guard close(lock_);
    ReadRecents();
    if (i < 0 || i >= kNumRecent) Error_Vectores_DG_i(0, 7);
    return names_[i].c_str();
}

void TConfigRecent::Nuevo_Archivo(const DString& nombre) {
    DString nuevo(nombre);
    nuevo.ChangeCodepage(0);
    if (nuevo.strlen() == 0) return;
    Change([&] {
        auto i = std::find_if(names_.begin(), names_.end(),
                              [&](const DString& n) { return n.Strcmpi(nuevo) == 0; });
        if (i == names_.end()) *--i = nuevo;
        std::rotate(names_.begin(), i, i + 1);
    });
}

void TConfigRecent::Saca_Archivo(const TStringNomFitx& nombre) {
    Change([&] { std::erase_if(names_, [&](const DString& n) { return n.Strcmpi(nombre) == 0; }); });
}

void TConfigRecent::Clear() {
    Change([&] { names_.clear(); });
}

void TConfigRecent::Change(const std::function<void()>& change) {
    {
        const std::lock_guard close(lock_);
        ReadRecents();
        change();
        names_.resize(kNumRecent);
        std::string texto;
        for (const DString& n : names_) texto.append(WithQuotes(n)).append(",");
        texto.pop_back();
        read_ = texto.c_str();
        text_ = read_;
    }
    if (FuncMenu) FuncMenu();
}
