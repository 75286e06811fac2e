#pragma once
#include <type_traits>

#include "elements/fields/FieldCatalogue.h"
#include "geo/colours/TColorIG.h"
#include "geo/math/Rounding.h"

// A row of a table of data fields that are numbers of one record.
template <class Record>
struct NumberField {
    TEnumCampo field;
    double (*get)(const Record&);
    void (*set)(Record&, double);
};

// Whole numbers are cut, and wrap around in narrow members.
template <class T>
void StoreNumber(T& member, double value) {
    if constexpr (std::is_floating_point_v<T>)
        member = T(value);
    else if constexpr (std::is_same_v<T, TColorIG>)
        member = uint32_t(TruncInt64(value));
    else
        member = T(TruncInt64(value));
}

template <class Record, class T>
Record RecordOf(T Record::*);

// The row of a field that is a member as it stands.
template <auto member, class Record = decltype(RecordOf(member))>
constexpr NumberField<Record> MemberField(TEnumCampo field) {
    return {field,
            [](const Record& record) {
                if constexpr (requires { (record.*member).color; })
                    return double((record.*member).color);
                else
                    return double(record.*member);
            },
            [](Record& record, double value) { StoreNumber(record.*member, value); }};
}

template <class Record, size_t count>
const NumberField<Record>* FindField(const NumberField<Record> (&table)[count], TEnumCampo field) {
    for (const NumberField<Record>& row : table)
        if (row.field == field) return &row;
    return nullptr;
}
