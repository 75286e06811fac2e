#pragma once
#include <string_view>

#include "base/DString.h"

// The texts that the user sees, by section and number, in the language of his choice.
//
// They come from `idioma.def` in the program's data folder; `data/idioma/` holds their sources. Write
// `PtrIdiomaDef->Menu[12]`, or "{H12}" inside a text that goes through `Sustituye_Id_Idioma`, and hold one in
// a constant or a table as `TIdiomaDefGPS::Menu(12)`. The build then checks that the text exists, and that a
// comment says which one it is. A translation always has the printf placeholders of the English text.
//
// Sections are lettered A to Z, languages numbered from 0. Texts may be read from any thread; the pointers
// stay valid until the program ends, in the old language after a change.

struct LanguageText;

class TIdiomaSeccion {
public:
    constexpr explicit TIdiomaSeccion(char letter) : Letter(letter) {}
    const char* operator[](int n) const;             // "_???_" when missing, which is logged once
    constexpr LanguageText operator()(int n) const;  // the same, looked up when it is used
    const char Letter;
};

// Which text: it is looked up when it is used, in the language of that moment.
struct LanguageText {
    const char* c_str() const { return TIdiomaSeccion(letter)[n]; }
    operator const char*() const { return c_str(); }
    constexpr LanguageText Next(int i) const { return {letter, n + i}; }  // of a series, such as the months

    char letter;
    int n;
};

constexpr LanguageText TIdiomaSeccion::operator()(int n) const { return {Letter, n}; }

// The words of common buttons, there even without a language file.
class TIdiomaWindows : public TIdiomaSeccion {
public:
    using TIdiomaSeccion::TIdiomaSeccion;

    static constexpr LanguageText Accept{'B', 0}, Cancel{'B', 1}, New{'B', 2}, Modify{'B', 3}, Close{'B', 4},
        Copy{'B', 5}, Delete{'B', 6}, Yes{'B', 7}, No{'B', 8}, Next{'B', 9}, Back{'B', 10}, Finish{'B', 11},
        Stop{'B', 12}, Browse{'B', 13}, Add{'B', 14}, Remove{'B', 15}, SelectUnselect{'B', 16};
};

class TIdiomaDef {
public:
    static bool Init2(int language, DString& error, int = -1, int = -1);  // loads the texts
    static void Cambia_Idioma(int language);
    static int Idioma();                           // the current one
    static int Numero_Idiomas();                   // of the file; some numbers in between may have no name
    static const char* Nombre_Idioma(int n = -1);  // in its own language; -1: the current one; "" when absent
    static const char* NomCurtIdioma2(int n = -1);  // "en", "es" …; -1: the one in the settings
    static bool IsRightToLeft();
    static const char16_t* GetKeyboard();               // letters that an on-screen keyboard offers
    static const char16_t* GetStaticCountryKeyboard();  // the same when nothing is known of the language

    // References in a text, such as "{E12}" for section E, text 12, and "{#}" for the number of the current
    // language. Unknown ones stay as they are.
    static void Sustituye_Id_Idioma(DString& text);
    // The same without touching the text; null when nothing was replaced. Valid until this thread's next
    // call.
    static const char* Sustituye_Id_Idioma_Fast(const DString& text);

    static constexpr TIdiomaSeccion Section(int n) {  // 0 = A; '?' stands for none
        return TIdiomaSeccion(n >= 0 && n < 26 ? static_cast<char>('A' + n) : '?');
    }
    static constexpr TIdiomaSeccion Section(std::string_view name) {
        for (int i = 0; i < 26; ++i)
            if (!name.empty() && name == kSections[i]) return Section(i);
        return Section(-1);
    }
    static constexpr const char* SectionName(char letter) {
        return letter >= 'A' && letter <= 'Z' ? kSections[letter - 'A'] : "";
    }

    // Text 1 of DudazUZI, the same in all languages and there even without a language file. `name` must
    // stay.
    static void SetProgramName(const char* name);

    // Filled by the upper rooms at start-up.
    static inline int (*LanguageFunction)() = nullptr;                  // the language in the settings
    static inline int (*FuncCodepage)() = nullptr;                      // code page of the file
    static inline void (*LoadedFunction)() = nullptr;                   // called after loading
    static inline void (*TextFunction)(char section, int n) = nullptr;  // called for each text that is read

private:
    // clang-format off
    static constexpr const char* kSections[26] = {  // A to Z
        "Fendrilo", "Windows", "Printer", "3D", "DudazUZI", "Fotos", "Opciones", "Menu", "Vuelos", "Rutas",
        "Mapas", "Balizas", "Relieves", "OLC", "Layers", "Video", "TrackServer", "MovingMap", "VarnoPocketComm",
        "", "", "", "", "", "Project1", "Comunicaciones"};
    // clang-format on
};

class TIdiomaDefGPS : public TIdiomaDef {
public:
    static constexpr TIdiomaSeccion Fendrilo{'A'}, Printer{'C'}, Section3D{'D'}, DudazUZI{'E'}, Fotos{'F'},
        Opciones{'G'}, Menu{'H'}, Vuelos{'I'}, Rutas{'J'}, Mapas{'K'}, Balizas{'L'}, Relieves{'M'}, OLC{'N'},
        Layers{'O'}, Video{'P'}, TrackServer{'Q'}, MovingMap{'R'}, VarnoPocketComm{'S'}, Project1{'Y'},
        Comunicaciones{'Z'};
    static constexpr TIdiomaWindows Windows{'B'};

    static const char* ProgramName() { return DudazUZI[1]; }
};

extern TIdiomaDefGPS* PtrIdiomaDef;
