/*
 * Writes the smaller pieces of the markup, checks picture names and reads text files as UTF-8.
 * AppendText is the counterpart of Walk, which turns a doubled backslash back into one;
 * FlatStringToRTFwithLinks uses it so that nothing in a plain text is taken for a code.
 */
#include "elements/richtext/RichTextCodes.h"

#include "files/TFicheroZKV.h"

namespace richtext {

void AppendText(DString& markup, std::string_view text) {
    // Each turn copies up to and including a backslash, then adds a second.
    for (size_t slash; (slash = text.find('\\')) != text.npos; text.remove_prefix(slash + 1))
        markup.Anyade(text.data(), slash + 1) << '\\';
    markup.Anyade(text.data(), text.size());
}

void AppendSizeSteps(DString& markup, int steps) {
    // 100 steps become codes of 48, 48 and 4 signs.
    for (int left = std::abs(steps); left > 0; left -= kLongestSizeStep)
        markup << "\\fontsize:"
               << std::string(std::min(left, kLongestSizeStep), steps > 0 ? '+' : '-').c_str() << ';';
}

bool ReadTextFile(const char* file, DString& text, DString& error) {
    constexpr int kUtf8 = 65001, kUtf8Or8bit = 1;
    TFicheroZKV source;
    if (!source.Abre(TStringNomFitx(file), TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error)) return false;
    source.Lee_Todo_Str(text);
    text.SetCodepage(source.Codepage ? text.GetCodepage() : kUtf8Or8bit, kUtf8);
    return true;
}

bool IsPictureName(std::string_view name) {
    if (name.empty() || name.starts_with('/') || name.find_first_of(":;|\\") != name.npos) return false;
    // The added slashes make ".." count only as a whole part: "a/../b" is refused, "a..b.png" is
    // not.
    return ("/" + std::string(name) + "/").find("/../") == std::string::npos;
}

}  // namespace richtext

bool FlatStringToRTFwithLinks(const DString& text, DString& rich, DString& link) {
    if (richtext::IsRich(text)) return true;
    const std::string_view plain = text.View();
    size_t start = plain.npos;
    for (const char* beginning : {"http://", "https://", "www."})
        if (start == plain.npos) start = plain.find(beginning);
    if (start == plain.npos) return false;
    const std::string_view address = plain.substr(start, plain.find_first_of(" \r\n\t", start) - start);

    DString marked(richtext::kMarker, -1, text.OwnCodepage());
    richtext::AppendText(marked, plain.substr(0, start));
    marked << "\\u;\\color:#0000FF;";
    richtext::AppendText(marked, address);
    marked << "\\-u;\\color:reset;";
    richtext::AppendText(marked, plain.substr(start + address.size()));
    link = DString(address.data(), static_cast<int>(address.size()), text.OwnCodepage());
    rich = std::move(marked);
    return true;
}
