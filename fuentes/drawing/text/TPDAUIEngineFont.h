#pragma once
#include <cstdint>

#include "base/DString.h"

class TFicheroZKV;

// How a text is set into its rectangle. These are the bits of every `format` of the drawing context.
namespace TextFormat {
inline constexpr int kCenter = 0x1, kRight = 0x2, kMiddleVertical = 0x4, kBottom = 0x8;
inline constexpr int kBreakLines = 0x10;       // at line feeds, and where the rectangle ends
inline constexpr int kOnlyMeasure = 0x400;     // the rectangle becomes that of the text; nothing is drawn
inline constexpr int kEllipsis = 0x40000;      // what is too long ends in "..."
inline constexpr int kTightLine = 0x400000;    // the last line is as high as its letters
inline constexpr int kJustify = 0x800000;      // lines that were wrapped reach both edges
inline constexpr int kTellCursor = 0x1000000;  // tells TCursorTTF where each letter stands
}  // namespace TextFormat

// The font that a text is measured and drawn with: which one, how large, and how it is adorned.
struct TPDAUIEngineFont {
    TPDAUIEngineFont() = default;
    TPDAUIEngineFont(const char* name, int size) : name(name), size(size) {}
    TPDAUIEngineFont(const TPDAUIEngineFont& other, int size) : TPDAUIEngineFont(other) { this->size = size; }

    // The font of records without a name.
    static inline DString nameDefault;
    static const DString& NameDefault();  // "arial" until a manager chooses another

    bool equals(const TPDAUIEngineFont& other) const;

    // One field by its name, as written in files: ("Bold", "true"), ("Size", "14"). Others change nothing.
    void SetProperty(const char* key, const char* value);
    void OnSave(TFicheroZKV& file) const;
    void OnLoad(TFicheroZKV& file);  // the name is read, but the default one is taken

    DString name = NameDefault();
    int size = 12;  // pixels from line to line, at least
    bool bold = false, italic = false, underline = false;
    bool upper_case = false, lower_case = false;  // kept and saved only
    bool simplify_characters = false;             // "é" is drawn as "e"
    bool bordered = false;                        // a halo of one pixel, black or white
    bool shadowed = false;
    bool rich_text = false;        // set for each text that begins with the mark of rich text
    int16_t padding_ellipsis = 0;  // pixels left free behind "..."
    int16_t orientation = 0;       // 0, 90 downwards, -90 upwards; others draw no letters
};
