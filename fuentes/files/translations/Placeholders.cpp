/*
 * Compares the printf arguments of two texts. Arguments walks from "%" to "%" and notes a kind for
 * each argument place, so numbered and plain placeholders end in the same list. SamePlaceholders
 * compares those lists, and reads more leniently when the model is plain text.
 */
#include "files/translations/Placeholders.h"

#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

// Kinds of the arguments, one text each: the length and the class of their conversion. What printf wouldn't
// understand counts as one too. `format`: the text does go through printf.
static std::vector<std::string> Arguments(const char* t, bool format) {
    std::vector<std::string> args;
    const auto put = [&](size_t place, std::string type) {
        // A place that is skipped stays "", so "%2$s" alone gives {"", "s"} and differs from "%s".
        if (place >= args.size()) args.resize(place + 1);
        args[place] += type;
    };
    size_t next = 0;
    while ((t = std::strchr(t, '%'))) {
        if (*++t == '%') {
            ++t;
            continue;
        }
        if (!format && (*t == ' ' || *t == 0)) continue;
        const size_t digits = std::strspn(t, "0123456789");
        size_t place = 0;
        if (digits && digits < 3 && t[digits] == '$') {
            place = std::atoi(t);
            t += digits + 1;
        }
        t += std::strspn(t, "-+ #0'");
        // Each "*" takes an argument of its own before the value: "%*d" gives {"*", "d"}.
        for (; *t && std::strchr("0123456789.*", *t); ++t)
            if (*t == '*') put(next++, "*");
        const size_t length = std::strspn(t, "hlLqjzt");
        std::string type(t, length);
        t += length;
        if (type[0] == 'h') type = "";
        if (*t && std::strchr("diouxXc", *t))
            type += 'd';
        else if (*t && std::strchr("eEfFgGaA", *t))
            type = type == "L" ? "Lf" : "f";
        else if (*t && std::strchr("spn", *t))
            type += *t;
        else if (format)
            type = "?";
        else
            continue;
        put(place ? place - 1 : next++, type);
        if (*t) ++t;
    }
    return args;
}

bool SamePlaceholders(const char* model, const char* text) {
    if (!std::strchr(model, '%') && !std::strchr(text, '%')) return true;
    if (Arguments(model, false).empty()) return Arguments(text, false).empty();
    // Read strictly, "5 % of %s" gives {"d", "s"}: the blank is a flag and "o" a conversion.
    return Arguments(model, true) == Arguments(text, true);
}
