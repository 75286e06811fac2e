/*
 * Reads one relation's column names and value pairs from text, then translates table cells by
 * exact match.
 */
#include "formats/dbf/TRelacionDbfPolyVarno.h"

#include "formats/FileWork.h"
#include "formats/RecordText.h"

void TRelacionDbfPolyVarno::Init(const DString& columns, const DString& pairs) {
    std::string_view names[2];
    const size_t count = SplitFields(columns.View(), '|', names);
    column = ToText(Trimmed(names[0]));
    if (count > 1) secondColumn = ToText(Trimmed(names[1]));
    column.A_Mayusculas();
    secondColumn.A_Mayusculas();

    table.clear();
    const TPalabrasStr parts(pairs, ",");
    for (int i = 0; i < parts.Numero; i++)
        if (DString from, to; DString(parts[i]).Separa_Por_Asignacion(from, to))
            table.push_back({ToText(Trimmed(from.View())), ToText(Trimmed(to.View()))});
}

bool TRelacionDbfPolyVarno::TranslateData(DString& value) const {
    if (table.empty()) return true;
    // Only what stands before the first ";" or ":" is looked up, and `value` stays cut like that
    // even when nothing matches.
    value = ToText(Trimmed(value.View().substr(0, value.View().find_first_of(";:"))));
    const char *forEmpty = "", *forOthers = "";
    for (const TTablaRels& pair : table) {
        if (pair.from == value) return value = pair.to, true;
        if (pair.from == "EMPTY VALUE") forEmpty = pair.to;
        if (pair.from == "NOT FOUND VALUE") forOthers = pair.to;
    }
    // An empty cell falls back on "EMPTY VALUE" and, without that, on "NOT FOUND VALUE". With
    // "F=1,NOT FOUND VALUE=9" a cell "X" becomes "9".
    const char* fallback = !value.strlen() && *forEmpty ? forEmpty : forOthers;
    if (*fallback) value = fallback;
    return *fallback != 0;
}
