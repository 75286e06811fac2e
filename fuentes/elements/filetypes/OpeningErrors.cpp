/*
 * Turns what a reader told about a file that failed to open into a text for the user. WhyNotOpened
 * tries the causes in a fixed order: a file that can't be read, a picture missing from a map, a
 * kind that is too new, and then whatever IsStumble recognises. A text that fits none of these
 * comes back unchanged, also when it is empty. The raw text goes to the log only when another one
 * takes its place on account of a stumble or a wrong HGT name.
 */
#include "elements/filetypes/OpeningErrors.h"

#include <algorithm>
#include <string>

#include "base/TRegistra.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"

namespace {

// Each is looked for anywhere in the text, so a short one here catches many messages.
constexpr const char* kStumbles[] = {
    "Error in ",       "Error reading",    "error reading",          "Error open",       "Error opening",
    "Error 1 ",        "Error de Parsing", "Error corrupt",          "Error: ",          "Wrong File Header",
    "Wrong HDR",       "corrupted",        "The picture is damaged", "GIF file ends",    "integrity failed",
    "Exception",       "seems not to be",  "doesn't correspond",     "does not specify", "kml file not found",
    "not well-formed", "Size error",       "ShapeType Error",        "EOF not expected", "Read error at ",
};

// That a map names; empty: it is there.
std::string MissingPicture(std::string_view told) {
    // The last " (map " counts, so a picture whose own name holds one stays whole: "Error: Raster
    // image file not found: a.png (map b.map)" gives "a.png".
    constexpr std::string_view kBefore = "Error: Raster image file not found: ", kAfter = " (map ";
    const size_t end = told.rfind(kAfter);
    if (!told.starts_with(kBefore) || end == told.npos) return {};
    return std::string(told.substr(kBefore.size(), end - kBefore.size()));
}

DString WithName(DString text, const char* name) {
    text.Sustituye("%s", name);
    return text;
}

bool IsStumble(const DString& told) {
    const auto isNoText = [](char c) {
        // Bytes above 0x7F are negative where char is signed; the test for c >= 0 keeps accented
        // letters from counting as control characters.
        return (c >= 0 && c < ' ' && c != '\n' && c != '\r' && c != '\t') || c == 0x7F;
    };
    return std::ranges::any_of(kStumbles, [&](const char* part) { return told.strstr(part) >= 0; }) ||
           std::ranges::any_of(told.View(), isNoText);  // it quotes the file
}

}  // namespace

DString WhyNotOpened(const TStringNomFitx& file, const DString& told) {
    const auto& texts = PtrIdiomaDef->DudazUZI;
    if (told.strlen() && TFitxUtils::Verifica_Existencia_Archivo(file) &&
        !TFicheroZKV().Abre(file, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary))
        return texts[20805];  // "The file can't be read."
    if (const std::string missing = MissingPicture(told.View()); !missing.empty())
        return WithName(texts[50], missing.c_str());  // "File not found: %s"
    if (const char* newerKind = texts[22601]; told.strstr(newerKind) >= 0)
        return DString(file.nom_fitx_ext()) << ": " << newerKind;  // "... Save the picture as PNG, ..."
    const bool wronglyNamed = told.strstr("Wrong HGT file name") >= 0;
    if (!wronglyNamed && !IsStumble(told)) return told;
    RegistraComun(told);
    // An address can't be looked up on the disk, so it is never reported as not found here.
    const bool onDisk = file.strstr("://") < 0;
    if (onDisk && !TFitxUtils::Verifica_Existencia_Archivo(file) &&
        !TFitxUtils::Verifica_Existencia_Carpeta(file))
        return WithName(texts[50], file);  // "File not found: %s"
    if (told.strstr("projection not compatible") >= 0)
        return PtrIdiomaDef->Mapas[76];  // "The map's projection isn't known to..."
    // "%s is damaged, or of another kind than...", "%s isn't named after its place..."
    return WithName(wronglyNamed ? texts[24168] : texts[24167], file.nom_fitx_ext());
}
