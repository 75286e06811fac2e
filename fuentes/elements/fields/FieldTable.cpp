#include "elements/fields/FieldTable.h"

#include <algorithm>
#include <array>
#include <iterator>

namespace {

consteval FieldName T(const char* section, short n) {
    return {TIdiomaDef::Section(std::string_view(section)).Letter, n, nullptr};
}
consteval FieldName L(const char* texto) { return {0, 0, texto}; }
constexpr FieldName kNoName;

constexpr FixedField kTable[] = {
#define FIELD(constant, ...) {__VA_ARGS__},
#include "elements/fields/fields.def"
#undef FIELD
};

static_assert(std::ranges::adjacent_find(kTable, std::ranges::greater_equal(), &FixedField::campo) ==
                  std::end(kTable),
              "The rows of fields.def stand in the order of their numbers, and each number stands once.");

constexpr int kLast = std::end(kTable)[-1].campo;

// The row of each number from -1 on; none: -1.
constexpr auto kRows = [] {
    std::array<short, kLast + 2> f{};
    f.fill(-1);
    for (short i = 0; i < short(std::size(kTable)); i++) f[size_t(kTable[i].campo + 1)] = i;
    return f;
}();

}  // namespace

const FixedField* FindFixedField(TEnumCampo campo) {
    if (campo < -1 || campo > kLast) return nullptr;
    const short fila = kRows[size_t(campo + 1)];
    return fila < 0 ? nullptr : &kTable[fila];
}
