#include "files/translations/TIdiomaDef.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/TRegistra.h"
#include "base/threads/TProcesosLentos.h"
#include "files/translations/LanguageTexts.h"

static constexpr const char* botones[] = {"&Aceptar", "&Cancelar",     "&Nuevo", "&Modificar", "&Cerrar",
                                          "&Copiar",  "&Eliminar",     "&Si",    "&No",        "&Siguiente",
                                          "&Atras",   "&Terminar",     "&Parar", "&Explorar",  "&Agregar",
                                          "&Quitar",  "SelectUnselect"};

static constexpr const char* nombres_cortos[] = {"en", "es", "fr", "it", "de", "ja", "pt", "pl", "ca",
                                                 "ar", "eu", "zh", "tk", "fi", "he", "gl", "hu", "nl"};

static constexpr const char* sin_texto = "_???_";

static std::atomic<const TextosIdioma*> textos;
static std::atomic<const char*> nombre_programa;

void TIdiomaDef::Pon_Nombre_Programa(const char* nombre) { nombre_programa = nombre; }

static const char* Busca(char letra, int n) {
    if (letra == 'E' && n == 1 && nombre_programa) return nombre_programa;
    const TextosIdioma* t = textos.load(std::memory_order_acquire);
    return t ? t->Busca(letra, n) : nullptr;
}

const char* TIdiomaSeccion::operator[](int n) const {
    const char* texto = Busca(Letra, n);
    if (!texto && Letra == 'B' && n >= 0 && n < static_cast<int>(std::size(botones))) texto = botones[n];
    if (texto) {
        if (TIdiomaDef::FuncTexto) TIdiomaDef::FuncTexto(Letra, n);
        return texto;
    }
    static std::mutex cerrojo;
    static std::set<std::pair<char, int>> avisados;
    const std::lock_guard cierra(cerrojo);
    if (textos && avisados.emplace(Letra, n).second)
        RegistraComun(("Missing text " + std::string(1, Letra) + std::to_string(n)).c_str());
    return sin_texto;
}

// Every language that was loaded, the latest last.
static std::vector<const TextosIdioma*>& Cargados() {
    static std::vector<const TextosIdioma*>& c = *new std::vector<const TextosIdioma*>;
    return c;
}
static std::mutex cargando;

static void Elige(const TextosIdioma* t) {
    textos.store(t, std::memory_order_release);
    if (TIdiomaDef::FuncCargado) TIdiomaDef::FuncCargado();
}

bool TIdiomaDef::Init2(int idioma, DString& error, int, int) {
    if (idioma < 0) idioma = FuncIdioma ? FuncIdioma() : 0;
    auto t = std::make_unique<TextosIdioma>();
    if (!t->Lee(idioma, FuncCodepage ? FuncCodepage() : 65001, error)) return false;
    {
        const std::lock_guard cierra(cargando);
        Cargados().push_back(t.get());
    }
    Elige(t.release());
    // "Cancelled by the user"
    TProcesosLentos::Texto_Cancelado = [] { return DString(PtrIdiomaDef->DudazUZI[81]); };
    return true;
}

void TIdiomaDef::Cambia_Idioma(int idioma) {
    const TextosIdioma* hallado = nullptr;
    {
        const std::lock_guard cierra(cargando);
        for (const TextosIdioma* t : Cargados())
            if (t->idioma == idioma) hallado = t;
    }
    DString error;
    if (hallado)
        Elige(hallado);
    else if (!Init2(idioma, error))
        RegistraComun(error);
}

int TIdiomaDef::Idioma() {
    const TextosIdioma* t = textos;
    return t ? t->idioma : 0;
}

static const TextosIdioma::Lengua* LenguaNumero(int n) {
    const TextosIdioma* t = textos;
    if (!t) return nullptr;
    if (n < 0) n = t->idioma;
    return n < static_cast<int>(t->lenguas.size()) ? &t->lenguas[n] : nullptr;
}

int TIdiomaDef::Numero_Idiomas() {
    const TextosIdioma* t = textos;
    return t ? static_cast<int>(t->lenguas.size()) : 0;
}

const char* TIdiomaDef::Nombre_Idioma(int n) {
    const TextosIdioma::Lengua* l = LenguaNumero(n);
    return l ? l->nombre.c_str() : "";
}

const char* TIdiomaDef::NomCurtIdioma2(int n) {
    if (n < 0) n = FuncIdioma ? FuncIdioma() : Idioma();
    return nombres_cortos[n > 0 && n < static_cast<int>(std::size(nombres_cortos)) ? n : 0];
}

bool TIdiomaDef::IsRightToLeft() {
    const TextosIdioma::Lengua* l = LenguaNumero(-1);
    return l && l->derecha_a_izquierda;
}

const char16_t* TIdiomaDef::GetStaticCountryKeyboard() { return u"ABCDEFGHIJKLMNOPQRSTUVWXYZ"; }

const char16_t* TIdiomaDef::GetKeyboard() {
    const TextosIdioma::Lengua* l = LenguaNumero(-1);
    return l && !l->teclado.empty() ? l->teclado.c_str() : GetStaticCountryKeyboard();
}

// The text that the inside of a pair of braces stands for; null when it is no reference.
static const char* Referencia(std::string_view r, std::string& numero) {
    if (r.starts_with('#')) return (numero = std::to_string(TIdiomaDef::Idioma())).c_str();
    return r.size() > 1 ? Busca(r[0], TextosIdioma::Numero(r.substr(1))) : nullptr;
}

const char* TIdiomaDef::Sustituye_Id_Idioma_Fast(const DString& texto) {
    const std::string_view t = texto.c_str();
    thread_local std::string hecho;
    std::string nuevo, numero;
    size_t copiado = 0;
    for (size_t abre = 0; (abre = t.find('{', abre)) != t.npos;) {
        const size_t cierra = t.find('}', ++abre);
        if (cierra == t.npos) break;
        const char* r = Referencia(t.substr(abre, cierra - abre), numero);
        if (!r) continue;
        nuevo.append(t.substr(copiado, abre - 1 - copiado)).append(r);
        copiado = abre = cierra + 1;
    }
    if (!copiado) return nullptr;
    hecho = nuevo.append(t.substr(copiado));
    return hecho.c_str();
}

void TIdiomaDef::Sustituye_Id_Idioma(DString& texto) {
    if (const char* nuevo = Sustituye_Id_Idioma_Fast(texto)) texto = nuevo;
}

static TIdiomaDefGPS definiciones;
TIdiomaDefGPS* PtrIdiomaDef = &definiciones;
