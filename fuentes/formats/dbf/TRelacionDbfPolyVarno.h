#pragma once

#include <vector>

#include "base/DString.h"
#include "elements/fields/FieldNumber.h"

// Which column of a table, or which two joined, give one attribute of a feature, and how their values are
// translated. A first column that begins with "#" is a constant text.
struct TRelacionDbfPolyVarno {
    struct TTablaRels {
        DString from, to;
    };

    TEnumCampo field = kNoField, secondField = kNoField;  // of the columns, once they are linked
    DString column, secondColumn;                         // in capitals
    std::vector<TTablaRels> table;

    void Init(const DString& columns, const DString& pairs);  // "NAME|NUMBER" and "F=1,T=2"
    // False: the table has no translation, not even one for "EMPTY VALUE" or "NOT FOUND VALUE".
    bool TranslateData(DString& value) const;
};
