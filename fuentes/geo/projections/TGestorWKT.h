#pragma once
#include "base/DString.h"

class TFicheroZKV;
class TItemXML;

// Reads the "well-known text" in which other programs describe coordinate systems:
//
//     PROJCS["name",GEOGCS["name",...],PARAMETER["scale_factor",0.9996],UNIT["Meter",1]]
//
// A node becomes an item: its keyword the name, its first value the text. Nested nodes are its children,
// further values children named "value" (texts) and "float" (numbers).
class TGestorWKT {
public:
    enum Token { Word = 0, Abre = 1, Cierra = 2, Texto = 3, Separador = 4, Numero = 5 };

    bool Lee(TFicheroZKV& file, TItemXML& node, DString& error);  // one node with all in it
    bool LeeToken(TFicheroZKV& file, DString& text, Token& type, DString& error);
    char LeeCarac(TFicheroZKV& file, bool raw);      // crudo: white space counts
    static bool VerificaFloat(const DString& text);  // a number and nothing else

private:
    bool ReadNode(TFicheroZKV& file, const DString& name, TItemXML& node, int level, DString& error);
};
