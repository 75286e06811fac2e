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
        const char c = static_cast<char>(f.fgetc());
        if (raw || f.eof() || !c || !std::strchr(" \t\r\n", c)) return c;
    }
}

bool TGestorWKT::VerificaFloat(const DString& texto) {
    const std::string_view numero = texto.View();
    double read;
    const auto [fin, problem] = std::from_chars(numero.data(), numero.data() + numero.size(), read);
    return problem == std::errc() && fin == numero.data() + numero.size() && std::isfinite(read);
}

bool TGestorWKT::LeeToken(TFicheroZKV& f, DString& texto, Token& tipo, DString& error) {
    texto = "";
    if (f.eof()) return Fail(error, "EOF");
    char c = LeeCarac(f, false);
    tipo = c == '[' ? Abre : c == ']' ? Cierra : c == ',' ? Separador : c == '"' ? Texto : Word;
    if (tipo == Texto) {
        while (!f.eof()) {
            if ((c = LeeCarac(f, true)) == '"') return true;
            texto << c;
        }
        return Fail(error, "EOF");
    }
    if (tipo != Word) return true;
    for (;; c = LeeCarac(f, false)) {
        if (c == '"') return Fail(error, "Syntax error");
        if (c == ',' || c == '[' || c == ']') break;
        texto << c;
        if (f.eof()) return Fail(error, "EOF");
    }
    f.Unget(c);
    if (VerificaFloat(texto)) tipo = Numero;
    return true;
}

bool TGestorWKT::Lee(TFicheroZKV& f, TItemXML& node, DString& error) {
    DString nombre;
    Token tipo;
    if (!LeeToken(f, nombre, tipo, error)) return false;
    return tipo == Word ? ReadNode(f, nombre, node, 1, error) : Fail(error, kBadOrder);
}

bool TGestorWKT::ReadNode(TFicheroZKV& f, const DString& nombre, TItemXML& node, int nivel, DString& error) {
    DString t;
    Token tipo;
    if (nivel > kMaxLevels) return Fail(error, "Too many levels in WKT");
    if (!LeeToken(f, t, tipo, error)) return false;
    if (tipo != Abre) return Fail(error, kBadOrder);
    if (!LeeToken(f, t, tipo, error)) return false;
    if (tipo != Texto && tipo != Numero) return Fail(error, kBadOrder);
    node.Nombre = nombre;
    node.Value = t;
    for (bool primero = true;; primero = false) {
        if (!LeeToken(f, t, tipo, error)) return false;
        if (tipo == Cierra) return true;
        if (tipo == Separador) continue;
        if (primero || tipo == Abre) return Fail(error, kBadOrder);
        const char next = tipo == Word ? LeeCarac(f, false) : '\0';
        if (tipo == Word) f.Unget(next);
        if (next != '[')  // the word of AXIS["Easting",EAST] is a value too
            node.AddStr(tipo == Numero ? "float" : "value", t);
        else if (!ReadNode(f, t, *node.NewItem(""), nivel + 1, error))
            return false;
    }
}
