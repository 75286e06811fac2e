#include "files/translations/Placeholders.h"

#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

// Kinds of the arguments, one text each: the length and the class of their conversion. What printf wouldn't
// understand counts as one too. `formato`: the text does go through printf.
static std::vector<std::string> Arguments(const char* t, bool formato) {
    std::vector<std::string> args;
    const auto put = [&](size_t place, std::string tipo) {
        if (place >= args.size()) args.resize(place + 1);
        args[place] += tipo;
    };
    size_t siguiente = 0;
    while ((t = std::strchr(t, '%'))) {
        if (*++t == '%') {
            ++t;
            continue;
        }
        if (!formato && (*t == ' ' || *t == 0)) continue;
        const size_t digits = std::strspn(t, "0123456789");
        size_t place = 0;
        if (digits && digits < 3 && t[digits] == '$') {
            place = std::atoi(t);
            t += digits + 1;
        }
        t += std::strspn(t, "-+ #0'");
        for (; *t && std::strchr("0123456789.*", *t); ++t)
            if (*t == '*') put(siguiente++, "*");
        const size_t largo = std::strspn(t, "hlLqjzt");
        std::string tipo(t, largo);
        t += largo;
        if (tipo[0] == 'h') tipo = "";
        if (*t && std::strchr("diouxXc", *t))
            tipo += 'd';
        else if (*t && std::strchr("eEfFgGaA", *t))
            tipo = tipo == "L" ? "Lf" : "f";
        else if (*t && std::strchr("spn", *t))
            tipo += *t;
        else if (formato)
            tipo = "?";
        else
            continue;
        put(place ? place - 1 : siguiente++, tipo);
        if (*t) ++t;
    }
    return args;
}

bool SamePlaceholders(const char* model, const char* texto) {
    if (!std::strchr(model, '%') && !std::strchr(texto, '%')) return true;
    if (Arguments(model, false).empty()) return Arguments(texto, false).empty();
    return Arguments(model, true) == Arguments(texto, true);
}
