/*
 * Builds, at compile time, the table of built-in fields from fields.def and an index from field
 * numbers to rows, so that FindFixedField answers without a search.
 */
#include "elements/fields/FieldTable.h"

#include <algorithm>
#include <array>
#include <iterator>

namespace {

consteval FieldName T(const char* section, short n) {
    return {TIdiomaDef::Section(std::string_view(section)).Letter, n, nullptr};
}
consteval FieldName L(const char* text) { return {0, 0, text}; }
constexpr FieldName kNoName;

constexpr FixedField kTable[] = {
#define FIELD(constant, ...) {__VA_ARGS__},
#include "elements/fields/fields.def"
#undef FIELD
};

static_assert(std::ranges::adjacent_find(kTable, std::ranges::greater_equal(), &FixedField::campo) ==
                  std::end(kTable),
              "The rows of fields.def stand in the order of their numbers, and each number stands once.");

// The rows ascend, as asserted above, so the last one has the highest number.
constexpr int kLast = std::end(kTable)[-1].campo;

// The row of each number from -1 on; none: -1.
constexpr auto kRows = [] {
    // Numbers from -1 to kLast need kLast + 2 places: field -1 is at 0, field 5 at 6.
    std::array<short, kLast + 2> f{};
    f.fill(-1);
    for (short i = 0; i < short(std::size(kTable)); i++) f[size_t(kTable[i].campo + 1)] = i;
    return f;
}();

}  // namespace

const FixedField* FindFixedField(TEnumCampo field) {
    if (field < -1 || field > kLast) return nullptr;
    const short row = kRows[size_t(field + 1)];
    return row < 0 ? nullptr : &kTable[row];
}
