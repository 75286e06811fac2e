#include "view/files/OpeningErrors.h"

#include <algorithm>
#include <fstream>

#include "base/TRegistra.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "view/Messages.h"

namespace {

constexpr const char* kStumbles[] = {
    "Error in ",       "Error reading",    "error reading",          "Error open",       "Error opening",
    "Error 1 ",        "Error de Parsing", "Error corrupt",          "Error: ",          "Wrong File Header",
    "Wrong HDR",       "corrupted",        "The picture is damaged", "GIF file ends",    "integrity failed",
    "Exception",       "seems not to be",  "doesn't correspond",     "does not specify", "kml file not found",
    "not well-formed", "Size error",       "ShapeType Error",
};

// What lies beside the file, or what it names.
bool IsMissingFile(const DString& told) {
    return told.View().starts_with("Error: ") && told.strstr(" not found") >= 0;
}

bool IsStumble(const DString& told) {
    const auto isNoText = [](char c) {
        return (c >= 0 && c < ' ' && c != '\n' && c != '\r' && c != '\t') || c == 0x7F;
    };
    return std::ranges::any_of(kStumbles, [&](const char* part) { return told.strstr(part) >= 0; }) ||
           std::ranges::any_of(told.View(), isNoText);  // it quotes the file
}

}  // namespace

DString WhyNotOpened(const TStringNomFitx& file, const DString& told) {
    const auto& texts = PtrIdiomaDef->DudazUZI;
    if (told.strlen() && TFitxUtils::Verifica_Existencia_Archivo(file) && !std::ifstream(file.c_str()))
        return texts[20805];  // "The file can't be read."
    const bool wronglyNamed = told.strstr("Wrong HGT file name") >= 0;
    if (!wronglyNamed && (IsMissingFile(told) || !IsStumble(told))) return told;
    RegistraComun(told);
    if (told.strstr("projection not compatible") >= 0)
        return PtrIdiomaDef->Mapas[76];  // "The map's projection isn't known to..."
    // "%s is damaged, or of another kind than...", "%s isn't named after its place..."
    return WithName(wronglyNamed ? texts[24168] : texts[24167], file.nom_fitx_ext());
}
