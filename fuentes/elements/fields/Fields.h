#pragma once
#include "elements/fields/FieldCatalogue.h"

// The constants of the built-in data fields. A new one compiles again whatever includes this header: a header
// that only holds a field's number includes FieldNumber.h, and one that asks for its name or unit
// FieldCatalogue.h.
enum TEnumCampo : int {
#define FIELD(constant, number, ...) constant = number,
#include "elements/fields/fields.def"
#undef FIELD
    CAMPO_FirstRegistered = 10000,  // the first registered one
};
