/*
 * Checks how a gradient turns numbers into colours. The tests set the extremes first and then ask
 * for colours, exactly or through the quick path for whole numbers, which needs InitFast before
 * it. The rest save height colours to disk and read them back, and paint a legend into a bitmap to
 * look at single pixels.
 */
#include <gtest/gtest.h>

#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "elements/colours/TColorVariableHipsometrico.h"
#include "support/WithTexts.h"

namespace {

class Colores : public WithTexts {};
constexpr TColorIG kBlue(0, 0, 255), kCyan(0, 255, 255), kYellow(255, 255, 0), kRed(255, 0, 0);

TEST_F(Colores, SpreadBetweenTheExtremes) {
    TColorVariableParams c;
    // The larger extreme may come first: the six values still rise from 100 to 600.
    c.SetExtremos(600, 100);
    for (int i = 0; i < 6; i++) EXPECT_DOUBLE_EQ(c.degradado[i].Value(), 100 + 100 * i);
    EXPECT_EQ(c.ColorParam(50), kBlue);
    EXPECT_EQ(c.ColorParam(600), kRed);
    // 150 is halfway from blue at 100 to cyan at 200, so green is 127.5, cut to 127.
    EXPECT_EQ(c.ColorParam(150), TColorIG(0, 127, 255));

    c.SetDegreadadoVario();
    c.SetExtremos(-3, 5);
    EXPECT_EQ(c.ColorParam(-3), kBlue);
    // The colours jump at zero: just below it green is 255 * 2.9999 / 3, cut to 254, while zero
    // itself is yellow.
    EXPECT_EQ(c.ColorParam(-0.0001), TColorIG(0, 254, 255));
    EXPECT_EQ(c.ColorParam(0), kYellow);
    EXPECT_EQ(c.ColorParam(5), kRed);
    c.degradado.Vacia();
    EXPECT_EQ(c.ColorParam(1), TColorIG());
}

TEST_F(Colores, OfWholeNumbersAreNearlyTheSame) {
    TColorVariableParams c;
    for (const auto& [low, alto] : {std::pair(0, 500), {-9000, 32000}, {0, 100}}) {
        c.SetDegradadoNormal();
        c.SetExtremos(low, alto);
        c.InitFast();
        std::vector<int16_t> values;
        // The step grows with the range, 2 for 0 to 500 and 137 for -9000 to 32000, and the upper
        // bound keeps the values within int16_t.
        for (int v = low - 5; v < std::min(alto + 5, 32767); v += 1 + (alto - low) / 300)
            values.push_back(int16_t(v));
        std::vector<TColorIG> fila(values.size());
        c.ColourRow(values, fila.data());
        const int tolerancia = alto - low < 200 ? 13 : 5;  // the colours of a segment begin at whole numbers
        for (size_t i = 0; i < fila.size(); i++) {
            EXPECT_EQ(fila[i], c.ColorParamFi(values[i]));
            const TColorIG exacto = c.ColorParam(values[i]);
            EXPECT_NEAR(fila[i].Red(), exacto.Red(), tolerancia) << values[i];
            EXPECT_NEAR(fila[i].Green(), exacto.Green(), tolerancia) << values[i];
            EXPECT_NEAR(fila[i].Blue(), exacto.Blue(), tolerancia) << values[i];
        }
    }
}

TEST_F(Colores, OfAFewWholeNumbersStayColours) {
    TColorVariableParams c;
    c.SetExtremos(0, 7);
    c.InitFast();
    // Six colours over 0 to 7 are 1.4 apart. Green at 2.8 and yellow at 4.2 begin at 2 and 4 once
    // cut to whole numbers, which leaves 3 halfway between them with a red of 127.
    EXPECT_EQ(c.ColorParamFi(2), TColorIG(0, 255, 0));
    EXPECT_EQ(c.ColorParamFi(3), TColorIG(127, 255, 0));
}

TEST_F(Colores, OfHeightsAreKeptInAFile) {
    TColorVariableHipsometrico c;
    c.Lee();  // there is none
    EXPECT_EQ(c.degradado.Numero(), 9);
    std::filesystem::copy(BUILD_DATA "/default.hipcolrs", datos / "default.hipcolrs");
    const std::string ofProgram = Lee(datos / "default.hipcolrs");
    c.Lee();
    DString error;
    ASSERT_TRUE(c.Guarda(error)) << error.c_str();
    EXPECT_EQ(Lee(appdata / "default.hipcolrs"), ofProgram);

    c.SetDegreadadoVario();
    c.SetExtremos(1, 2);
    ASSERT_TRUE(c.Guarda(error));
    TColorVariableHipsometrico otro;
    otro.Lee();
    EXPECT_EQ(otro.degradado.Numero(), 4);
    EXPECT_EQ(otro.maximo, 2);
    // Saving goes to appdata and leaves the copy in datos alone; reading prefers the one in
    // appdata, hence the 4 colours above.
    EXPECT_EQ(Lee(datos / "default.hipcolrs"), ofProgram);
    otro.SetDefault();
    EXPECT_EQ(otro.degradado.Numero(), 11);

    const std::string isGood = Lee(appdata / "default.hipcolrs");
    // One has another first byte, the other breaks off after 60 bytes. Both must leave the
    // gradient empty, not half filled.
    const std::pair<std::string, const char*> badOnes[] = {{"\2" + isGood.substr(1), "Version error in "},
                                                           {isGood.substr(0, 60), "Error reading "}};
    for (const auto& [bytes, texto] : badOnes) {
        PutFile(datos / "bad", bytes);
        EXPECT_FALSE(c.LeeBin((datos / "bad").c_str(), error));
        EXPECT_EQ(error.strstr(texto), 0) << error.c_str();
        EXPECT_EQ(c.degradado.Numero(), 0);
    }
}

TEST_F(Colores, HaveALegend) {
    TColorVariableParams c;
    c.SetExtremos(0, 100);
    const TRectIG r(0, 0, 100, 266);
    // 100 units take the 200 pixels from 233 up to 33, so 10 is drawn at 233 - 20 = 213.
    EXPECT_EQ(c.ParamAPixY(r, 100, 0), 33);
    EXPECT_EQ(c.ParamAPixY(r, 0, 0), 233);
    EXPECT_EQ(c.ParamAPixY(r, 100, 2), 10);
    DString t;
    c.GetStringYLegend(TEnumCampo(6), 12.3, 1, t);
    EXPECT_STREQ(t, "12");
    c.GetStringYLegend(TEnumCampo(2), 1700000000, 60, t);  // 2023-11-14 22:13:20
    EXPECT_STREQ(t, "22:13:20");
    c.GetStringYLegend(TEnumCampo(2), 1700000000, 86400, t);
    EXPECT_STREQ(t, "14-11-2023");

    TDibIGrasterizable paper;
    ASSERT_TRUE(paper.Crea(100, 266));
    IDC idc;
    ASSERT_TRUE(idc.BeginPaint(paper));
    idc.Clear(0xFFFFFF);
    c.Pinta_Escala_Colores(idc, r, TEnumCampo(6), 0, nullptr);
    const auto en = [&](int x, int y) { return TColorIG(idc.GetPixel(TPointIG(x, y)).color & 0xFFFFFF); };
    EXPECT_EQ(en(80, 233), kBlue);
    EXPECT_GT(en(80, 36).Red(), 250);
    EXPECT_EQ(en(72, c.ParamAPixY(r, 10, 0)), TColorIG());  // a tick
    EXPECT_EQ(en(60, 240), TColorIG(0xFFFFFF));
    idc.EndPaint();
}

}  // namespace
