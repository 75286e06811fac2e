#include "geo/projections/TGestorWKT.h"

#include "files/TFicheroZKV.h"
#include "files/markup/TItemXML.h"

namespace {

constexpr int max_niveles = 64;

bool Falla(DString& error, const char* motivo) {
    error = motivo;
    return false;
}

constexpr const char* orden_malo = "Token type error reading WKT";

}  // namespace

char TGestorWKT::LeeCarac(TFicheroZKV& f, bool crudo) {
    for (;;) {
        const char c = static_cast<char>(f.fgetc());
        if (crudo || f.eof() || !c || !std::strchr(" \t\r\n", c)) return c;
    }
}

bool TGestorWKT::VerificaFloat(const DString& texto) {
    int puntos = 0;
    for (const char c : texto.Vista()) {
        if (!Disdigit(c) && c != '-' && c != '.') return false;
        puntos += c == '.';
    }
    return puntos <= 1;
}

bool TGestorWKT::LeeToken(TFicheroZKV& f, DString& texto, Token& tipo, DString& error) {
    texto = "";
    if (f.eof()) return Falla(error, "EOF");
    char c = LeeCarac(f, false);
    tipo = c == '[' ? Abre : c == ']' ? Cierra : c == ',' ? Separador : c == '"' ? Texto : Palabra;
    if (tipo == Texto) {
        while (!f.eof()) {
            if ((c = LeeCarac(f, true)) == '"') return true;
            texto << c;
        }
        return Falla(error, "EOF");
    }
    if (tipo != Palabra) return true;
    for (;; c = LeeCarac(f, false)) {
        if (c == '"') return Falla(error, "Syntax error");
        if (c == ',' || c == '[' || c == ']') break;
        texto << c;
        if (f.eof()) return Falla(error, "EOF");
    }
    f.Unget(c);
    if (VerificaFloat(texto)) tipo = Numero;
    return true;
}

bool TGestorWKT::Lee(TFicheroZKV& f, TItemXML& nodo, DString& error) {
    DString nombre;
    Token tipo;
    if (!LeeToken(f, nombre, tipo, error)) return false;
    return tipo == Palabra ? LeeNodo(f, nombre, nodo, 1, error) : Falla(error, orden_malo);
}

bool TGestorWKT::LeeNodo(TFicheroZKV& f, const DString& nombre, TItemXML& nodo, int nivel, DString& error) {
    DString t;
    Token tipo;
    if (nivel > max_niveles) return Falla(error, "Too many levels in WKT");
    if (!LeeToken(f, t, tipo, error)) return false;
    if (tipo != Abre) return Falla(error, orden_malo);
    if (!LeeToken(f, t, tipo, error)) return false;
    if (tipo != Texto && tipo != Numero) return Falla(error, orden_malo);
    nodo.Nombre = nombre;
    nodo.Valor = t;
    for (bool primero = true;; primero = false) {
        if (!LeeToken(f, t, tipo, error)) return false;
        if (tipo == Cierra) return true;
        if (tipo == Separador) continue;
        if (primero || tipo == Abre) return Falla(error, orden_malo);
        if (tipo != Palabra)
            nodo.AddStr(tipo == Texto ? "value" : "float", t);
        else if (!LeeNodo(f, t, *nodo.NewItem(""), nivel + 1, error))
            return false;
    }
}
