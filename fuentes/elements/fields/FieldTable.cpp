#include "elements/fields/FieldTable.h"

#include <algorithm>
#include <array>
#include <iterator>

namespace {

consteval TNombreCampo T(const char* seccion, short n) {
    return {TIdiomaDef::Seccion(std::string_view(seccion)).Letra, n, nullptr};
}
consteval TNombreCampo L(const char* texto) { return {0, 0, texto}; }
constexpr TNombreCampo sin_nombre;

constexpr TCampoFijo tabla[] = {
#define FIELD(constant, ...) {__VA_ARGS__},
#include "elements/fields/fields.def"
#undef FIELD
};

static_assert(std::ranges::adjacent_find(tabla, std::ranges::greater_equal(), &TCampoFijo::campo) ==
                  std::end(tabla),
              "The rows of fields.def stand in the order of their numbers, and each number stands once.");

constexpr int ultimo = std::end(tabla)[-1].campo;

// The row of each number from -1 on; none: -1.
constexpr auto filas = [] {
    std::array<short, ultimo + 2> f{};
    f.fill(-1);
    for (short i = 0; i < short(std::size(tabla)); i++) f[size_t(tabla[i].campo + 1)] = i;
    return f;
}();

}  // namespace

const TCampoFijo* Busca_Campo_Fijo(TEnumCampo campo) {
    if (campo < -1 || campo > ultimo) return nullptr;
    const short fila = filas[size_t(campo + 1)];
    return fila < 0 ? nullptr : &tabla[fila];
}
