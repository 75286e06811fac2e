#pragma once
#include <optional>
#include <string_view>

#include "elements/fields/TCampos.h"

// The field that other programs mean by the heading of a column, in any of the usual languages: "timestamp",
// "ele", "Longitud (°)". Of those offered; CAMPO_None when it is `taken` already, but for descriptions, which
// several columns make up. `value` is one of the column, which may show that times come with their date.
std::optional<TEnumCampo> FieldOfHeading(std::string_view heading, std::string_view value,
                                         const TCampos& offered, const TCampos& taken);

// "ID", "Punkt": it names the points of a table that has no column of names.
bool IsNameIfNoneIs(std::string_view heading);
