#pragma once
#include <list>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

// The text of an ini file: lines `[Section]` and `key=value`.
//
// Names are exact, a value goes to the line's end, the first of two equal keys counts. All other lines, and
// the order, stay as they are. Texts are UTF-8; lines that aren't are read in the 8-bit page. A line end
// inside a value is kept as U+2028 and comes back as CR LF.
class TTextoIni {
public:
    explicit TTextoIni(std::string_view texto = {});

    // The value, until the next change of it; null without that key. `hueco` is room for one with line ends.
    const char* Lee(std::string_view seccion, std::string_view clave, std::string& hueco) const;
    // False: it said so already, or the names can't stand in such a file.
    bool Pon(std::string_view seccion, std::string_view clave, std::string_view valor);
    std::string Texto() const;

    // Since the last write, by section and key; `whole`: all of the text is to replace the file.
    struct Changes {
        std::map<std::pair<std::string, std::string>, std::string> values;
        bool whole = false;
    } changes;

private:
    struct Clave {
        std::string_view seccion, clave;
        bool operator==(const Clave&) const = default;
    };
    struct Linea {
        std::string texto;
        const std::string* seccion = nullptr;  // null: no `key=value`, or not the first one
        size_t largo_clave = 0;
        operator Clave() const { return {*seccion, std::string_view(texto).substr(0, largo_clave)}; }
    };
    struct Hash {
        using is_transparent = void;
        size_t operator()(const Clave& c) const;
        size_t operator()(const Linea* l) const { return (*this)(Clave(*l)); }
    };
    struct Igual {
        using is_transparent = void;
        bool operator()(const Linea* a, const Linea* b) const { return Clave(*a) == Clave(*b); }
        bool operator()(const Clave& a, const Linea* b) const { return a == Clave(*b); }
        bool operator()(const Linea* a, const Clave& b) const { return Clave(*a) == b; }
    };
    using Lineas = std::list<Linea>;

    Lineas lineas_;
    std::unordered_set<Linea*, Hash, Igual> claves_;
    std::unordered_map<std::string, Lineas::iterator> secciones_;  // the last line that says something
};
