#pragma once
#include <cstdint>

class DString;
class wxColour;
class wxColourData;

// A colour: 0xAABBGGRR, so red is 0x0000FF. Most colours carry alpha 0.
//
// A top byte of 0x80 plus an index, with nothing below, stands for a colour of the
// desktop theme; DescodificaColorSistema turns it into a plain one.
struct TColorIG {
    uint32_t color = 0;

    constexpr TColorIG() = default;
    constexpr TColorIG(uint32_t color) : color(color) {}
    constexpr TColorIG(int red, int green, int blue, int alpha = 0)
        : color(uint32_t(red & 255) | uint32_t(green & 255) << 8 | uint32_t(blue & 255) << 16 |
                uint32_t(alpha & 255) << 24) {}
    constexpr bool operator==(const TColorIG&) const = default;

    constexpr int Red() const { return color & 255; }
    constexpr int Green() const { return color >> 8 & 255; }
    constexpr int Blue() const { return color >> 16 & 255; }
    constexpr int Alpha() const { return color >> 24; }
    constexpr void SetAlpha(int a) { color = (color & 0xFFFFFF) | uint32_t(a & 255) << 24; }

    constexpr void Invierte_Rojo_Azul() { *this = TColorIG(Blue(), Green(), Red()); }  // alpha becomes 0
    void MultiplicaPor(float k);
    void SumaPor(int k);
    void SetRandom();

    int MediaGris() const;  // brightness, 0 to 254
    constexpr int MediaGrisQuick() const { return (Red() * 11 + Green() * 16 + Blue() * 5) >> 5; }
    bool EsGris(int tol) const;
    constexpr TColorIG Negative() const { return color ^ 0xFFFFFF; }
    TColorIG Negative2() const;   // red for greys, which have no good negative
    TColorIG OppositeBW() const;  // black or white, whichever contrasts

    void Set_Premultiplied();
    void Cancel_Premultiplied();
    uint16_t Col16bits(int format) const;  // 555, any other: 565

    void EncodeToString(DString& text) const;  // "#rrggbb"
    DString As0xStr() const;                   // "0xAABBGGRR"
    // From "#RRGGBB" or "AARRGGBB", whose alpha goes to *alpha; grey for a null text.
    void DecodeFromString(const char* text, int* alpha = nullptr);
    bool Lee_StrNom(const char* name);       // from an English name; false for an unknown one
    void GetColorName(DString& text) const;  // the name of a theme colour; else text stays

    void LeeColorSistemaWin(int index) { color = uint32_t(index | 0x80) << 24; }
    void DescodificaColorSistema();

    operator wxColour() const;  // these two, and the dialog's below, stand in vcl/
    void Set(const wxColour& c);
};

bool Compara_Colores(const TColorIG& a, const TColorIG& b, uint8_t tol);
// a·f + b·(1 - f), with alpha 0.
void Media_Colores(const TColorIG& a, const TColorIG& b, TColorIG& out, float f);

// 5 bits of red, 6 of green, 5 of blue.
struct TColorIG16 {
    uint16_t color = 0;

    // To and from pixels multiplied by their alpha.
    void MultiplicaPor8(int alpha);
    void DividePor8(int alpha);
};

// The named colours, and the presets that new tracks take in turn.
struct TColoresIG {
    static constexpr TColorIG White = 0xFFFFFF, LtGray = 0x999999, Gray = 0x777777, DarkGray = 0x777777,
                              LtRed = 0x0000FF, Black = 0x000000, LtGreen = 0x00FF00, LtBlue = 0xFF0000,
                              LtCyan = 0xFFFF00, Brown = 0x004080, Orange = 0x33CCFF, Yellow = 0x00FFFF,
                              DarkYellow = 0x007777, Magenta = 0xFF00FF, DarkGreen = 0x007700,
                              DarkRed = 0x000077, DarkBlue = 0x770000, DarkCyan = 0x777700,
                              clBtnFace = 0x777777, clHighlight = 0x770000, clHighlightText = 0xFFFFFF,
                              clMenuText = 0x000000;

    static constexpr TColorIG F_White() { return White; }
    static constexpr TColorIG F_Gray() { return Gray; }
    static constexpr TColorIG F_LtGray() { return LtGray; }
    static constexpr TColorIG F_LtRed() { return LtRed; }
    static constexpr TColorIG F_LtBlue() { return LtBlue; }
    static constexpr TColorIG F_LtGreen() { return LtGreen; }
    static constexpr TColorIG F_DarkGreen() { return DarkGreen; }
    static constexpr TColorIG F_DarkRed() { return DarkRed; }
    static constexpr TColorIG F_DarkBlue() { return DarkBlue; }
    static constexpr TColorIG F_LtCyan() { return LtCyan; }
    static constexpr TColorIG F_DarkCyan() { return DarkCyan; }
    static constexpr TColorIG F_Black() { return Black; }
    static constexpr TColorIG F_Brown() { return Brown; }
    static constexpr TColorIG F_Yellow() { return Yellow; }
    static constexpr TColorIG F_DarkYellow() { return DarkYellow; }
    static constexpr TColorIG F_Magenta() { return Magenta; }
    static constexpr TColorIG F_Orange() { return Orange; }
    static constexpr TColorIG F_clBtnFace() { return clBtnFace; }
    static constexpr TColorIG F_clHighlight() { return clHighlight; }
    static constexpr TColorIG F_clHighlightText() { return clHighlightText; }
    static constexpr TColorIG F_clMenuText() { return clMenuText; }

    // The presets, read and written as "RRGGBB,..." in hexadecimal of the colour's number.
    static TColorIG predeterminados[128];
    static int num_colores_predeterminados;  // in use, at most 16
    static int num_predeterminado_select;    // the next one to hand out

    static void Lee_Predeterminados(const char* text);
    static void Guarda_Prederminados(DString& text);
    static TColorIG Siguiente_Color_Predeterminado();      // a random one when there are no presets
    static TColorIG Siguiente_Color_Predeterminado_NoW();  // never white, when there is another

    // The presets as custom colours of the colour dialog, and back.
    static void ExportaCustomColors_Dialog(wxColourData& dialog);
    static void ImportaCustomColors_Dialog(const wxColourData& dialog);
};
