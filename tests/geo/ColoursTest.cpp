/*
 * Checks how colours are computed, parsed, named, kept as presets and shaded, by comparing whole
 * 32-bit values. Red sits in the low byte, so text such as "#FF0000" becomes 0x0000FF. The preset
 * test works on a static list with a cursor, so its calls depend on their order and it empties the
 * list at the end.
 */
#include <gtest/gtest.h>

#include "base/DString.h"
#include "geo/colours/FillStyles.h"
#include "geo/colours/TColorIG.h"
#include "geo/colours/TLuzNormals.h"

// gtest finds this by argument-dependent lookup and uses it when a comparison fails; in hex the
// channels can be told apart.
void PrintTo(const TColorIG& c, std::ostream* o) { *o << std::hex << c.color; }

TEST(Colour, Channels) {
    auto with = [](TColorIG c, auto change) {
        change(c);
        return c;
    };
    EXPECT_EQ(with(0x80112233, [](auto& c) { c.Invierte_Rojo_Azul(); }), 0x00332211);
    EXPECT_EQ(with(0x00808080, [](auto& c) { c.MultiplicaPor(2); }), 0x00FFFFFF);
    // 0xF8 + 10 is 258 and stops at 255 instead of carrying into the next channel; the top byte
    // isn't touched.
    EXPECT_EQ(with(0xFF0000F8, [](auto& c) { c.SumaPor(10); }), 0xFF0A0AFF);
    EXPECT_EQ(with(0x00100505, [](auto& c) { c.SumaPor(-10); }), 0x00060000);
    EXPECT_EQ(with(0x80FF8000, [](auto& c) { c.Set_Premultiplied(); }), 0x807F4000);
    // Undoing the premultiplication loses a little: 255 went to 127 above, and 127 * 255 / 128
    // gives 253, or 0xFD.
    EXPECT_EQ(with(0x807F4000, [](auto& c) { c.Cancel_Premultiplied(); }), 0x80FD7F00);
    EXPECT_EQ(TColorIG(0xFFFFFF).MediaGris(), 254);
    EXPECT_EQ(TColoresIG::White.OppositeBW(), TColoresIG::Black);
    // The plain complement of 0x777777 is 0x888888, which could hardly be seen against it, so a
    // mid grey gets light red.
    EXPECT_EQ(TColorIG(0x777777).Negative2(), TColoresIG::LtRed);
    EXPECT_EQ(TColorIG(0xFF0000).Negative2(), 0x00FFFF);
    EXPECT_FALSE(TColorIG(0x808081).EsGris(0));
    EXPECT_TRUE(TColorIG(0x808081).EsGris(1));
    EXPECT_EQ(TColorIG(0xFFFFFF).Col16bits(565), 0xFFFF);
    EXPECT_EQ(TColorIG(0xFFFFFF).Col16bits(555), 0x7FFF);
    EXPECT_TRUE(Compara_Colores(0x01101010, 0x02111110, 1));
    // The top byte counts too: these two differ in nothing else, and a tolerance of 0 refuses
    // them.
    EXPECT_FALSE(Compara_Colores(0x01101010, 0x02101010, 0));
    TColorIG mixed;
    // The fraction is the weight of the first colour: 255 * 0.25 gives 0x3F in red, 255 * 0.75
    // gives 0xBF in blue.
    Media_Colores(0x0000FF, 0xFF0000, mixed, 0.25f);
    EXPECT_EQ(mixed, 0xBF003F);

    TColorIG16 half{0xFFFF};
    // The factor is in 256ths and each field is cut down: 31 becomes 15 and 63 becomes 31.
    // Dividing gives 30 and 62, not the original values.
    half.MultiplicaPor8(128);
    EXPECT_EQ(half.color, 15 << 11 | 31 << 5 | 15);
    half.DividePor8(128);
    EXPECT_EQ(half.color, 30 << 11 | 62 << 5 | 30);
}

TEST(Colour, Texts) {
    // An alpha of -1 means that the call left the variable alone; only the text with eight digits
    // sets it.
    struct {
        const char* text;
        uint32_t color;
        int alpha;
    } texts[] = {{"#FF0000", 0x0000FF, -1},
                 {" 80FF0000 ", 0x0000FF, 0x80},
                 {nullptr, 0x777777, -1},
                 {"#102030", 0x302010, -1}};
    for (const auto& t : texts) {
        int alpha = -1;
        TColorIG c;
        c.DecodeFromString(t.text, &alpha);
        EXPECT_EQ(c, t.color);
        EXPECT_EQ(alpha, t.alpha);
    }
    DString text;
    TColoresIG::LtRed.EncodeToString(text);
    EXPECT_STREQ(text.c_str(), "#ff0000");
    EXPECT_STREQ(TColorIG(0x12ABCDEF).As0xStr().c_str(), "0x12ABCDEF");

    TColorIG c;
    EXPECT_TRUE(c.Lee_StrNom("DARK RED"));
    EXPECT_EQ(c, 0x000077);
    EXPECT_FALSE(c.Lee_StrNom("Orange"));
    EXPECT_EQ(c, 0x000077);
}

TEST(Colour, DesktopTheme) {
    for (auto [index, plain] : {std::pair{13, 0xFF9933u}, {2, 0x0000FFu}, {15, 0x777777u}, {5, 0xFFFFFFu}}) {
        TColorIG c;
        c.LeeColorSistemaWin(index);
        c.DescodificaColorSistema();
        EXPECT_EQ(c, plain) << index;
    }
    TColorIG odd = 0x12345678, beyond = 0x40123456, plain = 0x123456;
    odd.DescodificaColorSistema();
    beyond.DescodificaColorSistema();
    EXPECT_EQ(odd, 0x0000FF);
    EXPECT_EQ(beyond, 0x40123456);

    DString name("mine");
    plain.GetColorName(name);
    EXPECT_STREQ(name.c_str(), "mine");
    // 0x8D is 0x80 plus 13, the index of COLOR_HIGHLIGHT in Windows.
    TColorIG(0x8D000000).GetColorName(name);
    EXPECT_STREQ(name.c_str(), "COLOR_HIGHLIGHT");
}

TEST(Colours, PresetsInTurn) {
    DString text;
    TColoresIG::Lee_Predeterminados("0000FF,FFFFFF");
    TColoresIG::Guarda_Prederminados(text);
    EXPECT_STREQ(text.c_str(), "0000FF,FFFFFF");
    // The three calls share a cursor over two colours: red, then white skipped and red again after
    // wrapping round, then white.
    EXPECT_EQ(TColoresIG::Siguiente_Color_Predeterminado(), 0x0000FF);
    EXPECT_EQ(TColoresIG::Siguiente_Color_Predeterminado_NoW(), 0x0000FF);  // white passed over
    EXPECT_EQ(TColoresIG::Siguiente_Color_Predeterminado(), 0xFFFFFF);
    TColoresIG::Lee_Predeterminados("");
    TColoresIG::Guarda_Prederminados(text);
    EXPECT_STREQ(text.c_str(), "");
    EXPECT_EQ(TColoresIG::Siguiente_Color_Predeterminado().Alpha(), 0);
}

TEST(LightNormals, ShadesByTheNormal) {
    TLuzNormals light;
    struct {
        vector3D normal;
        bool twoSided;
        uint32_t shaded;
    } faces[] = {{light.direction, false, 0x00747474},
                 {-light.direction, false, 0},
                 {-light.direction, true, 0x00747474},
                 {{1, 0, 0}, false, 0x00141414}};
    for (const auto& face : faces) {
        TColorIG c = 0x646464;
        // With twoSided a normal turned away shades like one facing the light; without it the face
        // goes black.
        light.Modifica_Color_Luz(c, face.normal, face.twoSided);
        EXPECT_EQ(c, face.shaded);
    }
    TColorIG roof = 0x646464;
    luz2.Modifica_Color_Luz(roof, {0, 0, 1}, false);
    EXPECT_EQ(roof, 0x4A4A4A);
}

TEST(Textures, AreAsManyAsTheFillStyles) {
    VectorS<DString> names;
    names.Anyade(DString("old"));
    RetornaStringTexturas(names);
    EXPECT_EQ(names.Numero(), 8);
}
