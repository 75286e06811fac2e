#pragma once
#include "base/DString.h"
#include "base/Vectors.h"

class TDibIG;
enum TEnumCampo : int;

// An element's answer for one field: a number, its text, perhaps a picture.
//
// Measured quantities stand in the international unit of the field's magnitude until they are formatted. The
// picture and the object belong to others.
class TValCampo {
public:
    TDibIG* dib = nullptr;   // an icon, the pattern of a line
    void* objeto = nullptr;  // what the value refers to, by the answering element: a container, a position
    int tipo = 0;            // 1 number, 2 text, 4 name of a symbol, 16 colour; 0 not told
    double valor = 0;
    DString texto;
    int unidad = 0;     // TEnumUnidades to show it in; 0 or -1: the user's
    int alarma = 0;     // 1 above its upper limit, -1 below the lower one
    bool comun = true;  // false: it differs between the elements that it stands for

    TValCampo() = default;
    TValCampo(double value, const char* text, TDibIG* dib) : dib(dib), valor(value), texto(text) {}

    int AsInteger() const;  // the nearest; a half goes down
    double AsDouble() const { return valor; }
    bool IsEmptied() const { return !valor && !texto.strlen(); }  // the user deleted a number; he typed no 0
    void Cambia_Unidades_SI(TEnumCampo field);  // of a number that the user typed in his unit

    static void OrdenaValCampo(VectorP<TValCampo>& list);  // by text
};

// How a value is wanted.
struct TParamsRetValCampo {
    bool internacional = false;  // in the international unit, not in the user's
    bool con_unidad = false;     // with the unit's name behind the number
    bool categorias_numero = false;
    bool lists = false;  // for a list or description
};

// Makes `a` stand for the element of `b` too: where they differ, `a` is no longer common. Answers whether it
// is.
bool Fusiona_ValCampos(TValCampo& a, const TValCampo& b);
