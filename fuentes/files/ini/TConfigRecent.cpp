#include "files/ini/TConfigRecent.h"

#include <algorithm>

static constexpr int num_recientes = 10;

// A name as it stands between the commas, and back.
static std::string ConComillas(const char* nombre) {
    if (!strpbrk(nombre, ",\"")) return nombre;
    std::string t = "\"";
    for (const char* c = nombre; *c; ++c) t.append(*c == '"' ? 2 : 1, *c);
    return t + '"';
}

static void SinComillas(DString& nombre) {
    if (nombre[0] != '"' || !nombre.Saca_Comillas()) return;
    nombre.Sustituye("\"\"", "\"");
}

TConfigRecent::TConfigRecent(bool ligado, const char* clave, TConfiguracion& almacen, const char* defecto,
                             char letra)
    : Letra(letra), texto_(ligado, "Files", clave, almacen, defecto) {}

void TConfigRecent::ReadRecents() {
    const std::lock_guard cierra(cerrojo_);
    DString texto = texto_.d_str();
    if (!nombres_.empty() && texto == leido_) return;
    VectorS<DString> palabras;
    texto.Separa_En_Palabras(",", palabras);
    nombres_.assign(num_recientes, DString());
    for (int i = 0; i < std::min(palabras.Numero(), num_recientes); ++i) {
        SinComillas(palabras[i]);
        nombres_[i] = palabras[i];
    }
    leido_ = std::move(texto);
}

const char* TConfigRecent::operator[](int i) {
    const std::lock_guard cierra(cerrojo_);
    ReadRecents();
    if (i < 0 || i >= num_recientes) Error_Vectores_DG_i(0, 7);
    return nombres_[i].c_str();
}

void TConfigRecent::Nuevo_Archivo(const DString& nombre) {
    DString nuevo(nombre);
    nuevo.ChangeCodepage(0);
    if (nuevo.strlen() == 0) return;
    Cambia([&] {
        auto i = std::find_if(nombres_.begin(), nombres_.end(),
                              [&](const DString& n) { return n.Strcmpi(nuevo) == 0; });
        if (i == nombres_.end()) *--i = nuevo;
        std::rotate(nombres_.begin(), i, i + 1);
    });
}

void TConfigRecent::Saca_Archivo(const TStringNomFitx& nombre) {
    Cambia([&] { std::erase_if(nombres_, [&](const DString& n) { return n.Strcmpi(nombre) == 0; }); });
}

void TConfigRecent::Clear() {
    Cambia([&] { nombres_.clear(); });
}

void TConfigRecent::Cambia(const std::function<void()>& cambio) {
    {
        const std::lock_guard cierra(cerrojo_);
        ReadRecents();
        cambio();
        nombres_.resize(num_recientes);
        std::string texto;
        for (const DString& n : nombres_) texto.append(ConComillas(n)).append(",");
        texto.pop_back();
        leido_ = texto.c_str();
        texto_ = leido_;
    }
    if (FuncMenu) FuncMenu();
}
