#pragma once
#include "elements/fields/Fields.h"
#include "files/translations/TIdiomaDef.h"

// What is fixed about each built-in field.

struct TNombreCampo {
    char seccion = 0;  // a translated text; 0: `literal`
    short texto = 0;
    const char* literal = nullptr;  // null: the field has no name of its own
};

struct TCampoFijo {
    short campo;
    TNombreCampo nombre;
    TEnumTipoMagnitudes magnitud = MAG_Nula;
    signed char icono = 0;  // cell of the icon strip
    short espesor = 50;     // width in lists
};

const TCampoFijo* Busca_Campo_Fijo(TEnumCampo campo);  // null when there is none
