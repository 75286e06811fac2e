/*
 * Parses bracketed text by recursive descent, straight from the file. LeeCarac gives characters,
 * LeeToken groups them into tokens, and ReadNode builds one item and calls itself for nested ones.
 * One character of look-ahead is enough, and it goes back with Unget. On failure the item may be
 * partly filled.
 */
#include "geo/projections/TGestorWKT.h"

#include <charconv>
#include <cmath>

#include "base/ErrorTexts.h"
#include "files/TFicheroZKV.h"
#include "files/markup/TItemXML.h"

namespace {

constexpr int kMaxLevels = 64;

constexpr const char* kBadOrder = "Token type error reading WKT";

}  // namespace

char TGestorWKT::LeeCarac(TFicheroZKV& f, bool raw) {
    for (;;) {
        // The test for a zero character is needed because strchr also finds the terminator of its
        // list, which would make zero count as white space.
        const char c = static_cast<char>(f.fgetc());
        if (raw || f.eof() || !c || !std::strchr(" \t\r\n", c)) return c;
    }
}

// The whole text must be used up: "0.9996" passes, "0.9996m" does not. The finite test keeps "inf"
// and "nan" as words.
bool TGestorWKT::VerificaFloat(const DString& text) {
    const std::string_view number = text.View();
    double read;
    const auto [end, problem] = std::from_chars(number.data(), number.data() + number.size(), read);
    return problem == std::errc() && end == number.data() + number.size() && std::isfinite(read);
}

bool TGestorWKT::LeeToken(TFicheroZKV& f, DString& text, Token& type, DString& error) {
    text = "";
    if (f.eof()) return Fail(error, "EOF");
    char c = LeeCarac(f, false);
    type = c == '[' ? Abre : c == ']' ? Cierra : c == ',' ? Separador : c == '"' ? Texto : Word;
    if (type == Texto) {
        // Raw reading keeps blanks, commas and brackets inside the quotes.
        while (!f.eof()) {
            if ((c = LeeCarac(f, true)) == '"') return true;
            text << c;
        }
        return Fail(error, "EOF");
    }
    if (type != Word) return true;
    for (;; c = LeeCarac(f, false)) {
        if (c == '"') return Fail(error, "Syntax error");
        if (c == ',' || c == '[' || c == ']') break;
        text << c;
        // A word has to be followed by a bracket or comma, so the end of the file here means a
        // truncated text.
        if (f.eof()) return Fail(error, "EOF");
    }
    // The delimiter is a token of its own and must be there for the next call.
    f.Unget(c);
    if (VerificaFloat(text)) type = Numero;
    return true;
}

bool TGestorWKT::Lee(TFicheroZKV& f, TItemXML& node, DString& error) {
    DString name;
    Token type;
    if (!LeeToken(f, name, type, error)) return false;
    return type == Word ? ReadNode(f, name, node, 1, error) : Fail(error, kBadOrder);
}

bool TGestorWKT::ReadNode(TFicheroZKV& f, const DString& name, TItemXML& node, int level, DString& error) {
    DString t;
    Token type;
    // Bounds the recursion, so that deeply nested input cannot exhaust the stack.
    if (level > kMaxLevels) return Fail(error, "Too many levels in WKT");
    if (!LeeToken(f, t, type, error)) return false;
    if (type != Abre) return Fail(error, kBadOrder);
    if (!LeeToken(f, t, type, error)) return false;
    if (type != Texto && type != Numero) return Fail(error, kBadOrder);
    node.Nombre = name;
    node.Value = t;
    for (bool first = true;; first = false) {
        if (!LeeToken(f, t, type, error)) return false;
        if (type == Cierra) return true;
        if (type == Separador) continue;
        // Right after the first value only a comma or the closing bracket may come: ["a" "b"] is
        // refused.
        if (first || type == Abre) return Fail(error, kBadOrder);
        // A word is a child's keyword only if a bracket follows. The bracket goes back, since
        // ReadNode expects to read it itself.
        const char next = type == Word ? LeeCarac(f, false) : '\0';
        if (type == Word) f.Unget(next);
        if (next != '[')  // the word of AXIS["Easting",EAST] is a value too
            node.AddStr(type == Numero ? "float" : "value", t);
        else if (!ReadNode(f, t, *node.NewItem(""), level + 1, error))
            return false;
    }
}
