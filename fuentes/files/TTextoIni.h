#pragma once
#include <list>
#include <string>
#include <string_view>
#include <unordered_map>

// The text of an ini file: lines `[Section]` and `key=value`.
//
// Names are exact, a value goes to the line's end, the first of two equal keys counts. All other lines, and the
// order, stay as they are. Texts are UTF-8; lines that aren't are read in the 8-bit page. A line end inside a
// value is kept as U+2028 and comes back as CR LF.
class TTextoIni {
public:
    explicit TTextoIni(std::string_view texto = {});

    bool Lee(std::string_view seccion, std::string_view clave, std::string& valor) const;
    // False: it said so already, or the names can't stand in such a file.
    bool Pon(std::string_view seccion, std::string_view clave, std::string_view valor);
    std::string Texto() const;

private:
    using Lineas = std::list<std::string>;

    Lineas lineas_;
    std::unordered_map<std::string, Lineas::iterator> claves_;     // by section and key
    std::unordered_map<std::string, Lineas::iterator> secciones_;  // the last line that says something
};
