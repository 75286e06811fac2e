#pragma once
#include "elements/fields/FieldCatalogue.h"
#include "files/translations/TIdiomaDef.h"

// What is fixed about each built-in field.

struct FieldName {
    char section = 0;  // a translated text; 0: `literal`
    short texto = 0;
    const char* literal = nullptr;  // null: the field has no name of its own
};

struct FixedField {
    short campo;
    FieldName nombre;
    TEnumTipoMagnitudes magnitud = MAG_None;
    signed char icono = 0;   // cell of the icon strip
    short columnWidth = 50;  // width in lists
};

const FixedField* FindFixedField(TEnumCampo field);  // null when there is none
