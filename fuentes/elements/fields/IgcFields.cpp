// How IGC files name the fields that their points carry.
#include <string_view>

#include "elements/fields/FieldCatalogue.h"

static constexpr std::string_view kPrefix = "LXVG FIELD:";

void Guarda_LXVG_FIELD_Campo(TEnumCampo field, DString& line) {
    DString name;
    Nombre_Campo(field, name);
    line = kPrefix.data();
    line << IDCampoRegistrado(field) << "," << name << "," << int(Magnitud_Campo(field));
}

// "key,name,magnitude". A name may hold commas: the magnitude is then the last word.
TEnumCampo Lee_LXVG_FIELD_Campo(const DString& line) {
    if (line.strlen() <= int(kPrefix.size())) return kNoField;
    const TPalabrasStr words(line.SubString(int(kPrefix.size())), ",");
    const int n = words.Numero;
    if (n < 3) return kNoField;

    DString quantity = words[2];
    quantity.Saca_Returns_AntesDespues();
    quantity.Saca_Espacios_AntesDespues();
    const int last = quantity.is_numeric() ? 2 : n - 1;
    DString name = words[1];
    for (int i = 2; i < last; i++) name << "," << words[i];
    return RegistraCampo(words[0], name, MagnitudeOfFile(DString(words[last]).atoi()), -1, -1, 1);
}

namespace {
struct IgcCode {
    std::string_view code;
    int field;
};
// Of two codes for one field, the second is written.
constexpr IgcCode kCodes[] = {{"VAR", 10}, {"TAS", 4},  {"IAS", 4},  {"HDM", 16},  {"HDT", 16}, {"GSP", 3},
                              {"SIV", 13}, {"SIU", 13}, {"WDI", 9},  {"DST", 14},  {"WVE", 8},  {"TMP", 74},
                              {"ACX", 50}, {"ACY", 51}, {"ACZ", 52}, {"PUL", 376}, {"RPM", 377}};
}  // namespace

TEnumCampo Busca_Campo_IGC3(const DString& code) {
    for (const IgcCode& c : kCodes)
        if (c.code == code.View()) return TEnumCampo(c.field);
    return kNoField;
}

void Set_Campo_IGC3(TEnumCampo field, DString& code) {
    code = "XXX";
    for (const IgcCode& c : kCodes)
        if (c.field == field) code = c.code.data();
}
