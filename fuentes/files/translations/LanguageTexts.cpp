#include "files/translations/LanguageTexts.h"

#include <zlib.h>

#include <charconv>
#include <filesystem>
#include <string_view>

#include "base/TCodePageHelper.h"
#include "base/TRegistra.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/translations/Placeholders.h"

static constexpr int kMaxNumber = 100000;

int LanguageTexts::Numero(std::string_view t) {
    int n = -1;
    const auto r = std::from_chars(t.data(), t.data() + t.size(), n);
    return r.ec == std::errc() && r.ptr == t.data() + t.size() && n < kMaxNumber ? n : -1;
}

static std::string WithoutSlashes(std::string_view t) {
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
class TextsReader {
public:
    explicit TextsReader(LanguageTexts& t) : t_(t) {}

    void Lee(std::string_view texto) {
        while (!texto.empty()) {
            const size_t fin = std::min(texto.find('\n'), texto.size());
            std::string_view linea = texto.substr(0, fin);
            texto.remove_prefix(std::min(fin + 1, texto.size()));
            if (linea.ends_with('\r')) linea.remove_suffix(1);
            if (!linea.empty() && linea[0] != ';') Line(linea);
        }
        Finish();
    }

private:
    void Line(std::string_view linea) {
        if (linea[0] == '[') {
            Finish();
            languages_ = linea == "[Languages]";
            letter_ =
                linea.size() > 2 && linea[1] >= 'A' && linea[1] <= 'Z' && linea[2] == ' ' ? linea[1] : 0;
            return;
        }
        const size_t equal = linea.find('=');
        if (languages_ && equal != linea.npos)
            return ReadLanguage(linea.substr(0, equal), linea.substr(equal + 1));
        if (equal == linea.npos) {
            Finish();
            number_ = LanguageTexts::Numero(linea);
        } else if (const int language = LanguageTexts::Numero(linea.substr(0, equal)); language == 0) {
            model_ = linea.substr(equal + 1);
            has_ = true;
        } else if (language == t_.idioma) {
            text_ = linea.substr(equal + 1);
        }
    }

    void ReadLanguage(std::string_view clave, std::string_view valor) {
        const bool keyboard = clave.starts_with("keyboard.");
        const int n = LanguageTexts::Numero(keyboard ? clave.substr(9) : clave);
        if (n < 0 || n > 99) return;
        if (n >= static_cast<int>(t_.languages.size())) t_.languages.resize(n + 1);
        LanguageTexts::Language& l = t_.languages[n];
        if (keyboard) {
            l.keyboard = TCodePageHelper::A_UTF16(valor, 65001);
        } else {
            l.rightToLeft = valor.ends_with("|rtl");
            l.nombre = valor.substr(0, valor.find('|'));
        }
    }

    // Stores the entry read until here.
    void Finish() {
        if (letter_ && number_ >= 0 && has_) {
            std::string model = WithoutSlashes(model_), texto = WithoutSlashes(text_);
            if (!texto.empty() && !SamePlaceholders(model.c_str(), texto.c_str())) {
                RegistraComun(("Translation with other placeholders: " + std::string(1, letter_) +
                               std::to_string(number_))
                                  .c_str());
                texto.clear();
            }
            std::vector<int>& v = t_.places[letter_ - 'A'];
            if (number_ >= static_cast<int>(v.size())) v.resize(number_ + 1, -1);
            v[number_] = static_cast<int>(t_.bloque.size());
            t_.bloque.append((texto.empty() ? model : texto).c_str()).append(1, '\0');
        }
        number_ = -1;
        has_ = false;
        model_ = text_ = {};
    }

    LanguageTexts& t_;
    bool languages_ = false, has_ = false;
    char letter_ = 0;
    int number_ = -1;
    std::string_view model_, text_;
};

}  // namespace

static bool ReadFile(const TStringNomFitx& nombre, std::string& bytes, DString& error) {
    TFicheroZKV f;
    if (!f.Abre(nombre, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, &error)) return false;
    bytes.resize(f.FileSize64());
    if (f.LeeTokenBin(bytes.data(), bytes.size())) return true;
    error << "Can't read file " << nombre.c_str();
    return false;
}

const char* LanguageTexts::Busca(char letter, int n) const {
    if (letter < 'A' || letter > 'Z' || n < 0) return nullptr;
    const std::vector<int>& v = places[letter - 'A'];
    return n < static_cast<int>(v.size()) && v[n] >= 0 ? bloque.data() + v[n] : nullptr;
}

bool LanguageTexts::Lee(int chosen, int codepage, DString& error) {
    TStringNomFitx nombre("idioma.def");
    nombre.Set_Path_Exe();
    std::error_code e;
    const auto fecha = std::filesystem::last_write_time(nombre.c_str(), e).time_since_epoch().count();
    const auto tam = std::filesystem::file_size(nombre.c_str(), e);
    const auto clave = [&] {
        return std::to_string(tam) + ' ' + std::to_string(fecha) + ' ' + std::to_string(codepage) + ' ' +
               std::to_string(idioma);
    };
    idioma = chosen;
    if (!e && ReadCache(clave())) return true;
    *this = {};
    idioma = chosen;

    std::string texto;
    if (!ReadFile(nombre, texto, error)) return false;
    if (texto.starts_with("\xEF\xBB\xBF")) texto.erase(0, 3), codepage = 65001;
    if (texto.starts_with("\xFF\xFE")) texto.erase(0, 2), codepage = 1200;
    if (codepage != 65001)
        texto = TCodePageHelper::FromUtf16(TCodePageHelper::A_UTF16(texto, codepage), 65001);
    TextsReader(*this).Lee(texto);
    if (idioma != 0 && !Offer(idioma)) {
        *this = {};
        TextsReader(*this).Lee(texto);
    }
    if (bloque.empty()) return error << "There are no texts in " << nombre.c_str(), false;
    if (!e) SaveCache(clave());
    return true;
}

// The cache: "FST1", the checksum of all that follows, and the key that says what it was made of.
static constexpr int kMark = 'F' | 'S' << 8 | 'T' << 16 | '1' << 24;

static TStringNomFitx CacheName() {
    TStringNomFitx nombre("idioma.fst");
    nombre.Set_Path_AppData();
    return nombre;
}

static unsigned Sum(const void* datos, size_t n) {
    return static_cast<unsigned>(crc32(0, static_cast<const Bytef*>(datos), static_cast<uInt>(n)));
}

void LanguageTexts::SaveCache(const std::string& clave) const {
    TFicheroZKVdatos m(TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary);
    m.LengthWidth = 4;
    m << clave.c_str() << static_cast<int>(languages.size());
    for (const Language& l : languages)
        m << l.nombre.c_str() << TCodePageHelper::FromUtf16(l.keyboard, 65001).c_str() << l.rightToLeft;
    for (const std::vector<int>& v : places) {
        m << static_cast<int>(v.size());
        for (const int place : v) m << place;
    }
    m << static_cast<int>(bloque.size());
    m.PonTokenBin(bloque.data(), bloque.size());
    int n = 0;
    const FileBuffer datos = m.Cierra_Retornando_Ptr(n);

    TFicheroZKV f;
    if (!datos || !f.Abre(CacheName(), TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary)) return;
    f << kMark << Sum(datos.get(), n);
    f.CierraEx(f.PonTokenBin(datos.get(), n));
}

bool LanguageTexts::ReadCache(const std::string& clave) {
    std::string bytes;
    DString nothing, texto;
    if (!ReadFile(CacheName(), bytes, nothing) || bytes.size() < 8) return false;
    TFicheroZKVdatos m(TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, bytes.data(),
                       static_cast<int>(bytes.size()));
    m.LengthWidth = 4;
    int n = 0;
    unsigned sum = 0;
    m >> n >> sum;
    if (n != kMark || sum != Sum(bytes.data() + 8, bytes.size() - 8)) return false;
    m >> texto;
    if (clave != texto.c_str()) return false;

    const auto count = [&] {
        m >> n;
        return n >= 0 && n < static_cast<int>(bytes.size());
    };
    if (!count()) return false;
    languages.resize(n);
    for (Language& l : languages) {
        m >> texto;
        l.nombre = texto.c_str();
        m >> texto >> l.rightToLeft;
        l.keyboard = TCodePageHelper::A_UTF16(texto.c_str(), 65001);
    }
    int ultimo = 0;
    for (std::vector<int>& v : places) {
        if (!count()) return false;
        v.resize(n);
        for (int& place : v) m >> place, ultimo = std::max(ultimo, place);
    }
    if (!count() || ultimo >= n) return false;
    bloque.resize(n);
    return m.LeeTokenBin(bloque.data(), n);
}
