// How IGC files name the fields that their points carry.
#include <string_view>

#include "elements/fields/FieldCatalogue.h"

static constexpr std::string_view kPrefix = "LXVG FIELD:";

void Guarda_LXVG_FIELD_Campo(TEnumCampo campo, DString& linea) {
    DString nombre;
    Nombre_Campo(campo, nombre);
    linea = kPrefix.data();
    linea << IDCampoRegistrado(campo) << "," << nombre << "," << int(Magnitud_Campo(campo));
}

// "key,name,magnitude". A name may hold commas: the magnitude is then the last word.
TEnumCampo Lee_LXVG_FIELD_Campo(const DString& linea) {
    if (linea.strlen() <= int(kPrefix.size())) return kNoField;
    const TPalabrasStr words(linea.SubString(int(kPrefix.size())), ",");
    const int n = words.Numero;
    if (n < 3) return kNoField;

    DString magnitud = words[2];
    magnitud.Saca_Returns_AntesDespues();
    magnitud.Saca_Espacios_AntesDespues();
    const int last = magnitud.is_numeric() ? 2 : n - 1;
    DString nombre = words[1];
    for (int i = 2; i < last; i++) nombre << "," << words[i];
    return RegistraCampo(words[0], nombre, MagnitudeOfFile(DString(words[last]).atoi()), -1, -1, 1);
}

namespace {
struct IgcCode {
    std::string_view codigo;
    int campo;
};
// Of two codes for one field, the second is written.
constexpr IgcCode kCodes[] = {{"VAR", 10}, {"TAS", 4},  {"IAS", 4},  {"HDM", 16},  {"HDT", 16}, {"GSP", 3},
                              {"SIV", 13}, {"SIU", 13}, {"WDI", 9},  {"DST", 14},  {"WVE", 8},  {"TMP", 74},
                              {"ACX", 50}, {"ACY", 51}, {"ACZ", 52}, {"PUL", 376}, {"RPM", 377}};
}  // namespace

TEnumCampo Busca_Campo_IGC3(const DString& codigo) {
    for (const IgcCode& c : kCodes)
        if (c.codigo == codigo.View()) return TEnumCampo(c.campo);
    return kNoField;
}

void Set_Campo_IGC3(TEnumCampo campo, DString& codigo) {
    codigo = "XXX";
    for (const IgcCode& c : kCodes)
        if (c.campo == campo) codigo = c.codigo.data();
}
