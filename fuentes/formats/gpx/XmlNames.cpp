#include "formats/gpx/XmlNames.h"

#include <algorithm>
#include <cctype>
#include <string>

#include "files/markup/TItemXML.h"
#include "formats/RecordText.h"

TStringNomFitx NameFromFile(const CDString& text) {
    std::string name(Trimmed(text.Vista()));
    std::ranges::replace_if(
        name, [](char c) { return c == '/' || c == '\\'; }, '-');
    std::ranges::replace_if(
        name, [](unsigned char c) { return c < ' '; }, ' ');
    return name == "." || name == ".." ? "_" : name.c_str();
}

DString NameForFile(const TStringNomFitx& name) {
    constexpr int kLongestExtension = 4;
    const DString extension = name.extension();
    const bool real = extension.strlen() <= kLongestExtension &&
                      std::ranges::all_of(extension.Vista(), [](unsigned char c) { return std::isalpha(c); });
    return real ? name.nom_fitx_sinext() : name.nom_fitx_ext();
}

void AddEntered(TItemXML& extensions, const DString& lines) {
    TItemXML& entered = *extensions.NewItem(kEnteredTag);
    entered.AddStr("xmlns", "urn:varnogps:entered", true);
    entered.Valor = lines;
}
