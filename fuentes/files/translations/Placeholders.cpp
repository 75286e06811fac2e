#include "files/translations/Placeholders.h"

#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

// Kinds of the arguments, one text each: the length and the class of their conversion. What printf wouldn't
// understand counts as one too. `formato`: the text does go through printf.
static std::vector<std::string> Arguments(const char* t, bool formato) {
    std::vector<std::string> args;
    const auto put = [&](size_t lugar, std::string tipo) {
        if (lugar >= args.size()) args.resize(lugar + 1);
        args[lugar] += tipo;
    };
    size_t siguiente = 0;
    while ((t = std::strchr(t, '%'))) {
        if (*++t == '%') {
            ++t;
            continue;
        }
        if (!formato && (*t == ' ' || *t == 0)) continue;
        const size_t cifras = std::strspn(t, "0123456789");
        size_t lugar = 0;
        if (cifras && cifras < 3 && t[cifras] == '$') {
            lugar = std::atoi(t);
            t += cifras + 1;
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
        put(lugar ? lugar - 1 : siguiente++, tipo);
        if (*t) ++t;
    }
    return args;
}

bool SamePlaceholders(const char* modelo, const char* texto) {
    if (!std::strchr(modelo, '%') && !std::strchr(texto, '%')) return true;
    if (Arguments(modelo, false).empty()) return Arguments(texto, false).empty();
    return Arguments(modelo, true) == Arguments(texto, true);
}
