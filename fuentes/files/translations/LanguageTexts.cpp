#include "files/translations/LanguageTexts.h"

#include <zlib.h>

#include <charconv>
#include <filesystem>
#include <string_view>

#include "base/TCodePageHelper.h"
#include "base/TRegistra.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/translations/Placeholders.h"

static constexpr int max_numero = 100000;

int TextosIdioma::Numero(std::string_view t) {
    int n = -1;
    const auto r = std::from_chars(t.data(), t.data() + t.size(), n);
    return r.ec == std::errc() && r.ptr == t.data() + t.size() && n < max_numero ? n : -1;
}

static std::string SinBarras(std::string_view t) {
    std::string r;
    for (size_t i = 0; i < t.size(); ++i) {
        if (t[i] != '\\' || i + 1 == t.size())
            r += t[i];
        else if (t[++i] == 'n')
            r += '\n';
        else if (t[i] == 't')
            r += '\t';
        else
            r += t[i];
    }
    return r;
}

namespace {

// Reads the language file for one language.
class Lector {
public:
    explicit Lector(TextosIdioma& t) : t_(t) {}

    void Lee(std::string_view texto) {
        while (!texto.empty()) {
            const size_t fin = std::min(texto.find('\n'), texto.size());
            std::string_view linea = texto.substr(0, fin);
            texto.remove_prefix(std::min(fin + 1, texto.size()));
            if (linea.ends_with('\r')) linea.remove_suffix(1);
            if (!linea.empty() && linea[0] != ';') Linea(linea);
        }
        Acaba();
    }

private:
    void Linea(std::string_view linea) {
        if (linea[0] == '[') {
            Acaba();
            lenguas_ = linea == "[Languages]";
            letra_ = linea.size() > 2 && linea[1] >= 'A' && linea[1] <= 'Z' && linea[2] == ' ' ? linea[1] : 0;
            return;
        }
        const size_t igual = linea.find('=');
        if (lenguas_ && igual != linea.npos)
            return LeeLengua(linea.substr(0, igual), linea.substr(igual + 1));
        if (igual == linea.npos) {
            Acaba();
            numero_ = TextosIdioma::Numero(linea);
        } else if (const int lengua = TextosIdioma::Numero(linea.substr(0, igual)); lengua == 0) {
            modelo_ = linea.substr(igual + 1);
            hay_ = true;
        } else if (lengua == t_.idioma) {
            texto_ = linea.substr(igual + 1);
        }
    }

    void LeeLengua(std::string_view clave, std::string_view valor) {
        const bool teclado = clave.starts_with("keyboard.");
        const int n = TextosIdioma::Numero(teclado ? clave.substr(9) : clave);
        if (n < 0 || n > 99) return;
        if (n >= static_cast<int>(t_.lenguas.size())) t_.lenguas.resize(n + 1);
        TextosIdioma::Lengua& l = t_.lenguas[n];
        if (teclado) {
            l.teclado = TCodePageHelper::A_UTF16(valor, 65001);
        } else {
            l.derecha_a_izquierda = valor.ends_with("|rtl");
            l.nombre = valor.substr(0, valor.find('|'));
        }
    }

    // Stores the entry read until here.
    void Acaba() {
        if (letra_ && numero_ >= 0 && hay_) {
            std::string modelo = SinBarras(modelo_), texto = SinBarras(texto_);
            if (!texto.empty() && !Mismos_Placeholders(modelo.c_str(), texto.c_str())) {
                RegistraComun(("Translation with other placeholders: " + std::string(1, letra_) +
                               std::to_string(numero_))
                                  .c_str());
                texto.clear();
            }
            std::vector<int>& v = t_.lugares[letra_ - 'A'];
            if (numero_ >= static_cast<int>(v.size())) v.resize(numero_ + 1, -1);
            v[numero_] = static_cast<int>(t_.bloque.size());
            t_.bloque.append((texto.empty() ? modelo : texto).c_str()).append(1, '\0');
        }
        numero_ = -1;
        hay_ = false;
        modelo_ = texto_ = {};
    }

    TextosIdioma& t_;
    bool lenguas_ = false, hay_ = false;
    char letra_ = 0;
    int numero_ = -1;
    std::string_view modelo_, texto_;
};

}  // namespace

static bool LeeFichero(const TStringNomFitx& nombre, std::string& bytes, DString& error) {
    TFicheroZKV f;
    if (!f.Abre(nombre, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario, &error)) return false;
    bytes.resize(f.FileSize64());
    if (f.LeeTokenBin(bytes.data(), bytes.size())) return true;
    error << "Can't read file " << nombre.c_str();
    return false;
}

const char* TextosIdioma::Busca(char letra, int n) const {
    if (letra < 'A' || letra > 'Z' || n < 0) return nullptr;
    const std::vector<int>& v = lugares[letra - 'A'];
    return n < static_cast<int>(v.size()) && v[n] >= 0 ? bloque.data() + v[n] : nullptr;
}

bool TextosIdioma::Lee(int elegido, int codepage, DString& error) {
    TStringNomFitx nombre("idioma.def");
    nombre.Set_Path_Exe();
    std::error_code e;
    const auto fecha = std::filesystem::last_write_time(nombre.c_str(), e).time_since_epoch().count();
    const auto tam = std::filesystem::file_size(nombre.c_str(), e);
    const auto clave = [&] {
        return std::to_string(tam) + ' ' + std::to_string(fecha) + ' ' + std::to_string(codepage) + ' ' +
               std::to_string(idioma);
    };
    idioma = elegido;
    if (!e && LeeCache(clave())) return true;
    *this = {};
    idioma = elegido;

    std::string texto;
    if (!LeeFichero(nombre, texto, error)) return false;
    if (texto.starts_with("\xEF\xBB\xBF")) texto.erase(0, 3), codepage = 65001;
    if (texto.starts_with("\xFF\xFE")) texto.erase(0, 2), codepage = 1200;
    if (codepage != 65001)
        texto = TCodePageHelper::De_UTF16(TCodePageHelper::A_UTF16(texto, codepage), 65001);
    Lector(*this).Lee(texto);
    if (idioma != 0 && !Ofrece(idioma)) {
        *this = {};
        Lector(*this).Lee(texto);
    }
    if (bloque.empty()) return error << "There are no texts in " << nombre.c_str(), false;
    if (!e) GuardaCache(clave());
    return true;
}

// The cache: "FST1", the checksum of all that follows, and the key that says what it was made of.
static constexpr int marca = 'F' | 'S' << 8 | 'T' << 16 | '1' << 24;

static TStringNomFitx NombreCache() {
    TStringNomFitx nombre("idioma.fst");
    nombre.Set_Path_AppData();
    return nombre;
}

static unsigned Suma(const void* datos, size_t n) {
    return static_cast<unsigned>(crc32(0, static_cast<const Bytef*>(datos), static_cast<uInt>(n)));
}

void TextosIdioma::GuardaCache(const std::string& clave) const {
    TFicheroZKVdatos m(TFicheroZKV::MF_Escribe | TFicheroZKV::MF_Binario);
    m.AnchoLongitud = 4;
    m << clave.c_str() << static_cast<int>(lenguas.size());
    for (const Lengua& l : lenguas)
        m << l.nombre.c_str() << TCodePageHelper::De_UTF16(l.teclado, 65001).c_str() << l.derecha_a_izquierda;
    for (const std::vector<int>& v : lugares) {
        m << static_cast<int>(v.size());
        for (const int lugar : v) m << lugar;
    }
    m << static_cast<int>(bloque.size());
    m.PonTokenBin(bloque.data(), bloque.size());
    int n = 0;
    const TBuferFitx datos = m.Cierra_Retornando_Ptr(n);

    TFicheroZKV f;
    if (!datos || !f.Abre(NombreCache(), TFicheroZKV::MF_Escribe | TFicheroZKV::MF_Binario)) return;
    f << marca << Suma(datos.get(), n);
    f.CierraEx(f.PonTokenBin(datos.get(), n));
}

bool TextosIdioma::LeeCache(const std::string& clave) {
    std::string bytes;
    DString nada, texto;
    if (!LeeFichero(NombreCache(), bytes, nada) || bytes.size() < 8) return false;
    TFicheroZKVdatos m(TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario, bytes.data(),
                       static_cast<int>(bytes.size()));
    m.AnchoLongitud = 4;
    int n = 0;
    unsigned suma = 0;
    m >> n >> suma;
    if (n != marca || suma != Suma(bytes.data() + 8, bytes.size() - 8)) return false;
    m >> texto;
    if (clave != texto.c_str()) return false;

    const auto cuenta = [&] {
        m >> n;
        return n >= 0 && n < static_cast<int>(bytes.size());
    };
    if (!cuenta()) return false;
    lenguas.resize(n);
    for (Lengua& l : lenguas) {
        m >> texto;
        l.nombre = texto.c_str();
        m >> texto >> l.derecha_a_izquierda;
        l.teclado = TCodePageHelper::A_UTF16(texto.c_str(), 65001);
    }
    int ultimo = 0;
    for (std::vector<int>& v : lugares) {
        if (!cuenta()) return false;
        v.resize(n);
        for (int& lugar : v) m >> lugar, ultimo = std::max(ultimo, lugar);
    }
    if (!cuenta() || ultimo >= n) return false;
    bloque.resize(n);
    return m.LeeTokenBin(bloque.data(), n);
}
