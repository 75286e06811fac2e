/*
 * Holds the font record's default name, its comparison and its two ways in and out: text
 * properties by key, and a binary record by position. The default name is shared by all records
 * and filled in when it is found empty. OnSave and OnLoad have to name the same fields in the same
 * order, since the record carries no keys.
 */
#include "drawing/text/TPDAUIEngineFont.h"

#include "files/TFicheroZKV.h"

const DString& TPDAUIEngineFont::NameDefault() {
    // Unloading the fonts empties the name, and the next call fills it again.
    if (!nameDefault.strlen()) nameDefault = "arial";
    return nameDefault;
}

bool TPDAUIEngineFont::equals(const TPDAUIEngineFont& o) const {
    // A new field belongs here too, or fonts that differ only in it would count as equal.
    return name == o.name && size == o.size && bold == o.bold && italic == o.italic &&
           underline == o.underline && upper_case == o.upper_case && lower_case == o.lower_case &&
           simplify_characters == o.simplify_characters && bordered == o.bordered && shadowed == o.shadowed &&
           rich_text == o.rich_text && padding_ellipsis == o.padding_ellipsis && orientation == o.orientation;
}

void TPDAUIEngineFont::SetProperty(const char* key, const char* value) {
    static constexpr std::pair<std::string_view, bool TPDAUIEngineFont::*> kFlags[] = {
        {"Bold", &TPDAUIEngineFont::bold},
        {"Italic", &TPDAUIEngineFont::italic},
        {"Underline", &TPDAUIEngineFont::underline},
        {"UpperCase", &TPDAUIEngineFont::upper_case},
        {"Lowercase", &TPDAUIEngineFont::lower_case},
        {"SimplifyCharacters", &TPDAUIEngineFont::simplify_characters},
        {"Bordered", &TPDAUIEngineFont::bordered},
        {"Shadowed", &TPDAUIEngineFont::shadowed},
        {"RichText", &TPDAUIEngineFont::rich_text},
    };
    const std::string_view k = key ? key : "";
    const DString text(value);
    // Keys must match to the letter, as in "Lowercase" beside "UpperCase". A value other than
    // "true", such as "1", clears the flag.
    for (const auto& [name, flag] : kFlags)
        if (k == name) this->*flag = text == "true";
    // Reads leading digits, "14px" as 14; a text without a number gives 0.
    const int number = int(std::strtol(text, nullptr, 10));
    if (k == "Size") size = number;
    if (k == "PaddingEllipsis") padding_ellipsis = int16_t(number);
    if (k == "Orientation") orientation = int16_t(number);
}

void TPDAUIEngineFont::OnSave(TFicheroZKV& file) const {
    // The size takes one byte, which holds 0 to 255.
    file << name << uint8_t(size) << bold << italic << underline << upper_case << lower_case
         << simplify_characters << orientation << bordered << shadowed << rich_text << padding_ellipsis;
}

void TPDAUIEngineFont::OnLoad(TFicheroZKV& file) {
    DString stored;
    uint8_t stored_size = 0;
    // The stored name has to be read although it isn't used, or the fields behind it would be read
    // from the wrong place.
    file >> stored >> stored_size >> bold >> italic >> underline >> upper_case >> lower_case >>
        simplify_characters >> orientation >> bordered >> shadowed >> rich_text >> padding_ellipsis;
    name = NameDefault();
    size = stored_size;
}
