/*
 * Serves the program's texts in the chosen language, found by a section letter and a number. Init2
 * reads the whole language file, lets Lector build a Textos for one language, and publishes it
 * through an atomic pointer. Lookups read that pointer without a lock, so a Textos must not change
 * once Elige has published it. Tables stay in Cargados for good, which keeps handed out pointers
 * valid and lets Cambia_Idioma return to a language without reading the file again.
 */
#include "files/TIdiomaDef.h"

#include <array>
#include <atomic>
#include <charconv>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/TCodePageHelper.h"
#include "base/TRegistra.h"
#include "files/Placeholders.h"
#include "files/TFicheroZKV.h"

// The position is the number of the text in section B, so the order must stay: B0 is "&Aceptar".
static constexpr const char* botones[] = {"&Aceptar", "&Cancelar", "&Nuevo", "&Modificar", "&Cerrar",   "&Copiar",
                                          "&Eliminar", "&Si",      "&No",    "&Siguiente", "&Atras",    "&Terminar",
                                          "&Parar",    "&Explorar", "&Agregar", "&Quitar", "SelectUnselect"};

// Indexed by language number: 0 is "en", 1 is "es".
static constexpr const char* nombres_cortos[] = {"en", "es", "fr", "it", "de", "ja", "pt", "pl", "ca",
                                                 "ar", "eu", "zh", "tk", "fi", "he", "gl", "hu", "nl"};

static constexpr int max_numero = 100000;
static constexpr const char* sin_texto = "_???_";

namespace {

struct Lengua {
    std::string nombre;
    std::u16string teclado;
    bool derecha_a_izquierda = false;
};

// The texts of one language. They are never freed, so that nobody's pointer goes stale.
struct Textos {
    int idioma = 0;
    std::vector<Lengua> lenguas;
    // Texts one after another, each ended by a zero. Places in it are kept as offsets because the
    // block moves while it grows.
    std::string bloque;
    std::array<std::vector<int>, 26> lugares;  // in the block, by section and number; -1: none

    const char* Busca(char letra, int n) const {
        if (letra < 'A' || letra > 'Z' || n < 0) return nullptr;
        const std::vector<int>& v = lugares[letra - 'A'];
        return n < static_cast<int>(v.size()) && v[n] >= 0 ? bloque.data() + v[n] : nullptr;
    }
};

}  // namespace

static std::atomic<const Textos*> textos;

static int Numero(std::string_view t) {
    // The whole text must be the number: "12a", " 12", an empty text and 100000 all give -1. The
    // upper limit also bounds the tables that are sized by these numbers. Other negative numbers
    // come back as they are, so callers test for less than 0.
    int n = -1;
    const auto r = std::from_chars(t.data(), t.data() + t.size(), n);
    return r.ec == std::errc() && r.ptr == t.data() + t.size() && n < max_numero ? n : -1;
}

static std::string SinBarras(std::string_view t) {
    std::string r;
    for (size_t i = 0; i < t.size(); ++i) {
        // A backslash at the very end has nothing to escape and stays. Two backslashes before an n
        // give one backslash and the n, not a line end, as each pair is used up from the left.
        if (t[i] != '\\' || i + 1 == t.size()) r += t[i];
        else if (t[++i] == 'n') r += '\n';
        else if (t[i] == 't') r += '\t';
        else r += t[i];
    }
    return r;
}

// The whole language file in UTF-8.
static bool LeeFichero(std::string& texto, DString& error) {
    TStringNomFitx nombre("idioma.def");
    nombre.Set_Path_Exe();
    TFicheroZKV f;
    if (!f.Abre(nombre, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario, &error)) return false;
    texto.resize(f.FileSize64());
    if (!f.LeeTokenBin(texto.data(), texto.size())) {
        error << "Can't read file " << nombre.c_str();
        return false;
    }
    int cp = TIdiomaDef::FuncCodepage ? TIdiomaDef::FuncCodepage() : 65001;
    // A byte order mark counts more than the page that FuncCodepage gives.
    if (texto.starts_with("\xEF\xBB\xBF")) texto.erase(0, 3), cp = 65001;
    if (texto.starts_with("\xFF\xFE")) texto.erase(0, 2), cp = 1200;
    if (cp != 65001) texto = TCodePageHelper::De_UTF16(TCodePageHelper::A_UTF16(texto, cp), 65001);
    return true;
}

namespace {

// Reads the language file for one language.
class Lector {
public:
    explicit Lector(Textos& t) : t_(t) {}

    void Lee(std::string_view texto) {
        while (!texto.empty()) {
            const size_t fin = std::min(texto.find('\n'), texto.size());
            std::string_view linea = texto.substr(0, fin);
            texto.remove_prefix(std::min(fin + 1, texto.size()));
            if (linea.ends_with('\r')) linea.remove_suffix(1);
            if (!linea.empty() && linea[0] != ';') Linea(linea);
        }
        // No further line closes the last entry, so it is stored here.
        Acaba();
    }

private:
    void Linea(std::string_view linea) {
        if (linea[0] == '[') {
            // The open entry still belongs to the old section, so it must be stored before letra_
            // changes.
            Acaba();
            lenguas_ = linea == "[Languages]";
            // "[B Buttons]" gives the letter B. Any other form of header gives 0, and Acaba then
            // drops the entries below it.
            letra_ = linea.size() > 2 && linea[1] >= 'A' && linea[1] <= 'Z' && linea[2] == ' ' ? linea[1] : 0;
            return;
        }
        const size_t igual = linea.find('=');
        if (lenguas_ && igual != linea.npos) return LeeLengua(linea.substr(0, igual), linea.substr(igual + 1));
        // An entry is a line with its number, then lines of language and text: "12", "0=&Save",
        // "1=&Guardar". Language 0 is the model, which every entry needs. When language 0 itself
        // is loaded, texto_ stays empty and the model is used.
        if (igual == linea.npos) {
            Acaba();
            numero_ = Numero(linea);
        } else if (const int lengua = Numero(linea.substr(0, igual)); lengua == 0) {
            modelo_ = linea.substr(igual + 1);
            hay_ = true;
        } else if (lengua == t_.idioma) {
            texto_ = linea.substr(igual + 1);
        }
    }

    void LeeLengua(std::string_view clave, std::string_view valor) {
        const bool teclado = clave.starts_with("keyboard.");
        const int n = Numero(teclado ? clave.substr(9) : clave);
        if (n < 0 || n > 99) return;
        // Numbers that the file leaves out become languages without a name, which Init2 treats as
        // not offered.
        if (n >= static_cast<int>(t_.lenguas.size())) t_.lenguas.resize(n + 1);
        Lengua& l = t_.lenguas[n];
        if (teclado) {
            l.teclado = TCodePageHelper::A_UTF16(valor, 65001);
        } else {
            // "Hebrew|rtl" gives the name "Hebrew" and the direction from right to left.
            l.derecha_a_izquierda = valor.ends_with("|rtl");
            l.nombre = valor.substr(0, valor.find('|'));
        }
    }

    // Stores the entry read until here.
    void Acaba() {
        if (letra_ && numero_ >= 0 && hay_) {
            std::string modelo = SinBarras(modelo_), texto = SinBarras(texto_);
            // A translation whose placeholders differ from the model's is logged and replaced by
            // the model.
            if (!texto.empty() && !Mismos_Placeholders(modelo.c_str(), texto.c_str())) {
                RegistraComun(("Translation with other placeholders: " + std::string(1, letra_) + std::to_string(numero_)).c_str());
                texto.clear();
            }
            std::vector<int>& v = t_.lugares[letra_ - 'A'];
            if (numero_ >= static_cast<int>(v.size())) v.resize(numero_ + 1, -1);
            // When a number comes twice in a section, the later entry counts.
            v[numero_] = static_cast<int>(t_.bloque.size());
            t_.bloque.append((texto.empty() ? modelo : texto).c_str()).append(1, '\0');
        }
        numero_ = -1;
        hay_ = false;
        modelo_ = texto_ = {};
    }

    Textos& t_;
    bool lenguas_ = false, hay_ = false;
    char letra_ = 0;
    int numero_ = -1;
    std::string_view modelo_, texto_;
};

}  // namespace

const char* TIdiomaSeccion::operator[](int n) const {
    const Textos* t = textos.load(std::memory_order_acquire);
    const char* texto = t ? t->Busca(Letra, n) : nullptr;
    // The built-in buttons work even before a language file has been loaded.
    if (!texto && Letra == 'B' && n >= 0 && n < static_cast<int>(std::size(botones))) texto = botones[n];
    if (texto) {
        if (TIdiomaDef::FuncTexto) TIdiomaDef::FuncTexto(Letra, n);
        return texto;
    }
    static std::mutex cerrojo;
    static std::set<std::pair<char, int>> avisados;
    const std::lock_guard cierra(cerrojo);
    // Each missing text is logged once only, however often it is asked for.
    if (avisados.emplace(Letra, n).second)
        RegistraComun(("Missing text " + std::string(1, Letra) + std::to_string(n)).c_str());
    return sin_texto;
}

// Every language that was loaded, the latest last.
static std::vector<const Textos*>& Cargados() {
    // Made with new and never deleted, so the list isn't destroyed at the program's end while
    // other code may still ask for texts.
    static std::vector<const Textos*>& c = *new std::vector<const Textos*>;
    return c;
}
static std::mutex cargando;

static void Elige(const Textos* t) {
    // The new texts are in place before FuncCargado is called, so whoever it informs reads the new
    // language.
    textos.store(t, std::memory_order_release);
    if (TIdiomaDef::FuncCargado) TIdiomaDef::FuncCargado();
}

bool TIdiomaDef::Init2(int idioma, DString& error, int, int) {
    std::string fichero;
    if (!LeeFichero(fichero, error)) return false;
    if (idioma < 0 && FuncIdioma) idioma = FuncIdioma();
    auto lee = [&](int n) {
        auto t = std::make_unique<Textos>();
        t->idioma = n;
        Lector(*t).Lee(fichero);
        return t;
    };
    auto t = lee(idioma);
    const auto ofrecido = [&](int n) { return n >= 0 && n < static_cast<int>(t->lenguas.size()) && !t->lenguas[n].nombre.empty(); };
    // A language that the file doesn't name falls back to 0, so the table's idioma is always 0 or
    // a listed language.
    if (idioma != 0 && !ofrecido(idioma)) t = lee(0);
    {
        const std::lock_guard cierra(cargando);
        // The list gets the pointer while t still owns the table; if push_back throws, the table
        // is freed and nothing was published.
        Cargados().push_back(t.get());
    }
    Elige(t.release());
    return true;
}

void TIdiomaDef::Cambia_Idioma(int idioma) {
    const Textos* hallado = nullptr;
    {
        const std::lock_guard cierra(cargando);
        for (const Textos* t : Cargados())
            if (t->idioma == idioma) hallado = t;
    }
    DString error;
    // Outside the lock, since Init2 locks cargando itself and a std::mutex can't be locked twice
    // by one thread.
    if (hallado) Elige(hallado);
    else if (!Init2(idioma, error)) RegistraComun(error);
}

int TIdiomaDef::Idioma() {
    const Textos* t = textos;
    return t ? t->idioma : 0;
}

static const Lengua* LenguaNumero(int n) {
    const Textos* t = textos;
    if (!t) return nullptr;
    if (n < 0) n = t->idioma;
    return n < static_cast<int>(t->lenguas.size()) ? &t->lenguas[n] : nullptr;
}

int TIdiomaDef::Numero_Idiomas() {
    const Textos* t = textos;
    // The highest number plus one, so languages without a name are counted too.
    return t ? static_cast<int>(t->lenguas.size()) : 0;
}

const char* TIdiomaDef::Nombre_Idioma(int n) {
    const Lengua* l = LenguaNumero(n);
    return l ? l->nombre.c_str() : "";
}

const char* TIdiomaDef::NomCurtIdioma2(int n) {
    // Asks FuncIdioma before the loaded language; a number outside the list ends up as "en".
    if (n < 0) n = FuncIdioma ? FuncIdioma() : Idioma();
    return nombres_cortos[n > 0 && n < static_cast<int>(std::size(nombres_cortos)) ? n : 0];
}

bool TIdiomaDef::IsRightToLeft() {
    const Lengua* l = LenguaNumero(-1);
    return l && l->derecha_a_izquierda;
}

const char16_t* TIdiomaDef::GetStaticCountryKeyboard() { return u"ABCDEFGHIJKLMNOPQRSTUVWXYZ"; }

const char16_t* TIdiomaDef::GetKeyboard() {
    const Lengua* l = LenguaNumero(-1);
    return l && !l->teclado.empty() ? l->teclado.c_str() : GetStaticCountryKeyboard();
}

// The text that the inside of a pair of braces stands for; null when it is no reference.
static const char* Referencia(std::string_view r, std::string& numero) {
    // The digits live in the caller's string, so the pointer holds until they have been appended.
    if (r == "#") return (numero = std::to_string(TIdiomaDef::Idioma())).c_str();
    const Textos* t = textos;
    return t && r.size() > 1 ? t->Busca(r[0], Numero(r.substr(1))) : nullptr;
}

const char* TIdiomaDef::Sustituye_Id_Idioma_Fast(const DString& texto) {
    const std::string_view t = texto.c_str();
    thread_local std::string hecho;
    std::string nuevo, numero;
    size_t copiado = 0;
    for (size_t abre = 0; (abre = t.find('{', abre)) != t.npos;) {
        // abre now stands behind the brace, and without a reference the search goes on from there.
        // So in "{{B3}" the first brace leads nowhere and stays as text, while the second one is
        // found and {B3} replaced.
        const size_t cierra = t.find('}', ++abre);
        if (cierra == t.npos) break;
        const char* r = Referencia(t.substr(abre, cierra - abre), numero);
        if (!r) continue;
        nuevo.append(t.substr(copiado, abre - 1 - copiado)).append(r);
        copiado = abre = cierra + 1;
    }
    // After a replacement copiado is at least 1, so 0 means that nothing was replaced and the
    // caller keeps its own text.
    if (!copiado) return nullptr;
    // The result holds until the next replacement in the same thread.
    hecho = nuevo.append(t.substr(copiado));
    return hecho.c_str();
}

void TIdiomaDef::Sustituye_Id_Idioma(DString& texto) {
    if (const char* nuevo = Sustituye_Id_Idioma_Fast(texto)) texto = nuevo;
}

static TIdiomaDefGPS definiciones;
TIdiomaDefGPS* PtrIdiomaDef = &definiciones;
