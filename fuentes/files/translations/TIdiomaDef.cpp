#include "files/translations/TIdiomaDef.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/DecimalMark.h"
#include "base/TRegistra.h"
#include "base/threads/TProcesosLentos.h"
#include "files/translations/LanguageTexts.h"
#include "files/translations/Told.h"

// The position is the text's number in section B and must match the constants of TIdiomaWindows:
// Cancel is 1, SelectUnselect 16.
static constexpr const char* kButtons[] = {"&Aceptar", "&Cancelar",     "&Nuevo", "&Modificar", "&Cerrar",
                                           "&Copiar",  "&Eliminar",     "&Si",    "&No",        "&Siguiente",
                                           "&Atras",   "&Terminar",     "&Parar", "&Explorar",  "&Agregar",
                                           "&Quitar",  "SelectUnselect"};

// The position is the language number of `idioma.def`, so the order must stay: 9 is "ar".
static constexpr const char* kShortNames[] = {"en", "es", "fr", "it", "de", "ja", "pt", "pl", "ca",
                                              "ar", "eu", "zh", "tk", "fi", "he", "gl", "hu", "nl"};

// Of these, the ones that write "4.2"; the others write "4,2".
static constexpr std::string_view kWithPoint[] = {"en", "ja", "ar", "zh", "he"};

static constexpr const char* kNoText = "_???_";

static std::atomic<const LanguageTexts*> texts;
static std::atomic<const char*> programName;

void TIdiomaDef::SetProgramName(const char* name) { programName = name; }

static const char* Find(char letter, int n) {
    // The program's name goes before the language file, and needs none.
    if (letter == 'E' && n == 1 && programName) return programName;
    // Pairs with the release in Choose: a thread that sees the new pointer also sees the texts
    // behind it.
    const LanguageTexts* t = texts.load(std::memory_order_acquire);
    return t ? t->Busca(letter, n) : nullptr;
}

const char* TIdiomaSeccion::operator[](int n) const {
    const char* text = Find(Letter, n);
    if (!text && Letter == 'B' && n >= 0 && n < static_cast<int>(std::size(kButtons))) text = kButtons[n];
    if (text) {
        // Called for button words from the table too, but not for missing texts.
        if (TIdiomaDef::TextFunction) TIdiomaDef::TextFunction(Letter, n);
        return text;
    }
    static std::mutex lock;
    static std::set<std::pair<char, int>> warned;
    const std::lock_guard close(lock);
    // Before a set is loaded nothing is logged or remembered, so the same text can still be
    // reported once afterwards.
    if (texts && warned.emplace(Letter, n).second)
        RegistraComun(("Missing text " + std::string(1, Letter) + std::to_string(n)).c_str());
    return kNoText;
}

// The texts of DudazUZI from this number on.
static constexpr int kFirstTold = 24190;
// The position gives the number: "File not found" is at 14 and has number 24204. An entry put in
// between would shift all that follow.
static constexpr std::string_view kTold[] = {
    "it is a folder",
    "it is read-only",
    "it can only be read",
    "it is being written",
    "files inside archives can only be read",
    "There is no connection to the device",
    "it isn't on the device",
    "there is no temporary folder",
    "Operation canceled",
    "Can't delete",
    "Unknown path",
    "Can't open file to read",
    "Can't open file to write",
    "Error copying %s to %s",
    "File not found",
    "Can't read folder",
    "Can't create path",
    "Can't copy a folder into itself",
    "Not enough free space in",
    "it is no archive",
    "too many entries",
    "made by a newer program",
    "the zip directory is missing or damaged",
    "the zip directory is damaged",
    "the tar file is damaged",
    "the tar file is cut short",
    "it is damaged",
    "it is protected by a password",
    "it is packed in an unknown way",
    "the archive is cut short",
};

// Needs the exact English wording. A sentence that isn't listed or has no translation comes back
// as the same pointer.
const char* Told(const char* english) {
    const auto* const found = std::ranges::find(kTold, english);
    const char* const text =
        found == std::end(kTold) ? nullptr : Find('E', kFirstTold + int(found - std::begin(kTold)));
    return text ? text : english;
}

// Every language that was loaded, the latest last.
static std::vector<const LanguageTexts*>& Loaded() {
    // Allocated and not destroyed, so the list outlives the static objects that are torn down at
    // exit. Use it only while holding `loading`.
    static std::vector<const LanguageTexts*>& c = *new std::vector<const LanguageTexts*>;
    return c;
}
static std::mutex loading;

static void Choose(const LanguageTexts* t) {
    // Published before the callback, which can then read the new texts.
    texts.store(t, std::memory_order_release);
    if (TIdiomaDef::LoadedFunction) TIdiomaDef::LoadedFunction();
}

// A failed read returns before anything is published, so the current language stays. Each
// successful call adds another set, even for a language that is already loaded.
bool TIdiomaDef::Init2(int chosen, DString& error, int, int) {
    if (chosen < 0) chosen = LanguageFunction ? LanguageFunction() : 0;
    auto t = std::make_unique<LanguageTexts>();
    if (!t->Lee(chosen, FuncCodepage ? FuncCodepage() : 65001, error)) return false;
    {
        const std::lock_guard close(loading);
        // Entered while `t` still owns the set, so it isn't leaked if push_back throws.
        Loaded().push_back(t.get());
    }
    Choose(t.release());
    // Works out the mark at each call, so it follows a later change of language: 1 is "es" and
    // gives ',', 9 is "ar" and gives '.'.
    MarkOfLanguage = [] {
        const std::string_view language = NomCurtIdioma2(Idioma());
        return std::ranges::find(kWithPoint, language) == std::end(kWithPoint) ? ',' : '.';
    };
    // "Cancelled by the user"
    TProcesosLentos::CancelledText = [] { return DString(PtrIdiomaDef->DudazUZI[81]); };
    return true;
}

void TIdiomaDef::Cambia_Idioma(int language) {
    const LanguageTexts* found = nullptr;
    {
        const std::lock_guard close(loading);
        // No break: the set loaded last wins. Choose runs after the lock is released, so its
        // callback may load texts without a deadlock.
        for (const LanguageTexts* t : Loaded())
            if (t->idioma == language) found = t;
    }
    DString error;
    if (found)
        Choose(found);
    else if (!Init2(language, error))
        RegistraComun(error);
}

int TIdiomaDef::Idioma() {
    const LanguageTexts* t = texts;
    return t ? t->idioma : 0;
}

// Null when nothing is loaded or the number is too high; a language found here may still have an
// empty name.
static const LanguageTexts::Language* LanguageByNumber(int n) {
    const LanguageTexts* t = texts;
    if (!t) return nullptr;
    if (n < 0) n = t->idioma;
    return n < static_cast<int>(t->languages.size()) ? &t->languages[n] : nullptr;
}

int TIdiomaDef::Numero_Idiomas() {
    const LanguageTexts* t = texts;
    return t ? static_cast<int>(t->languages.size()) : 0;
}

const char* TIdiomaDef::Nombre_Idioma(int n) {
    const LanguageTexts::Language* l = LanguageByNumber(n);
    return l ? l->nombre.c_str() : "";
}

const char* TIdiomaDef::NomCurtIdioma2(int n) {
    // A negative number asks the settings first, unlike Nombre_Idioma, which takes the loaded
    // language. Numbers outside the table give "en".
    if (n < 0) n = LanguageFunction ? LanguageFunction() : Idioma();
    return kShortNames[n > 0 && n < static_cast<int>(std::size(kShortNames)) ? n : 0];
}

int LanguageNumber(const DString& shortName) {
    for (int n = 1; n < TIdiomaDef::Numero_Idiomas(); n++)
        if (*TIdiomaDef::Nombre_Idioma(n) && shortName == TIdiomaDef::NomCurtIdioma2(n)) return n;
    return 0;
}

bool TIdiomaDef::IsRightToLeft() {
    const LanguageTexts::Language* l = LanguageByNumber(-1);
    return l && l->rightToLeft;
}

const char16_t* TIdiomaDef::GetStaticCountryKeyboard() { return u"ABCDEFGHIJKLMNOPQRSTUVWXYZ"; }

const char16_t* TIdiomaDef::GetKeyboard() {
    const LanguageTexts::Language* l = LanguageByNumber(-1);
    return l && !l->keyboard.empty() ? l->keyboard.c_str() : GetStaticCountryKeyboard();
}

// The text that the inside of a pair of braces stands for; null when it is no reference.
static const char* Reference(std::string_view r, std::string& number) {
    if (r.starts_with('#')) return (number = std::to_string(TIdiomaDef::Idioma())).c_str();
    return r.size() > 1 ? Find(r[0], LanguageTexts::Numero(r.substr(1))) : nullptr;
}

const char* TIdiomaDef::Sustituye_Id_Idioma_Fast(const DString& text) {
    const std::string_view t = text.c_str();
    thread_local std::string done;
    std::string changed, number;
    size_t copied = 0;
    // With "Open" as H12, "a{H12}b" has `open` at 2 and `close` at 5: "a" and "Open" are appended,
    // `copied` becomes 6, and "b" follows after the loop. Inserted texts aren't searched again.
    // After an unknown reference the search goes on just behind its brace, so one nested inside is
    // still found.
    for (size_t open = 0; (open = t.find('{', open)) != t.npos;) {
        const size_t close = t.find('}', ++open);
        if (close == t.npos) break;
        const char* r = Reference(t.substr(open, close - open), number);
        if (!r) continue;
        changed.append(t.substr(copied, open - 1 - copied)).append(r);
        copied = open = close + 1;
    }
    // Still 0 only when nothing was replaced, since even "{#}" moves it to 3.
    if (!copied) return nullptr;
    done = changed.append(t.substr(copied));
    return done.c_str();
}

void TIdiomaDef::Sustituye_Id_Idioma(DString& text) {
    if (const char* fresh = Sustituye_Id_Idioma_Fast(text)) text = fresh;
}

static TIdiomaDefGPS definitions;
TIdiomaDefGPS* PtrIdiomaDef = &definitions;
