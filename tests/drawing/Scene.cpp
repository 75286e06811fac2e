/*
 * Paints one fixed picture through the IDC interface and lists the colours that some of its pixels
 * must have. PaintScene clears to white, then runs four helpers, each of which fills its own band
 * from the top down. SceneResources sets global folders, fonts and line textures, so it has to
 * live while the scene is painted. kScenePoints depends on the coordinates and colours in the
 * helpers: whoever moves a shape must work out its points again. ShowScene can store the result
 * for the eye.
 */
#include "drawing/Scene.h"

#include <cstdio>
#include <cstdlib>
#include <numbers>
#include <string>

#include "drawing/bitmaps/TDibIG.h"
#include "drawing/symbols/TCacheBMP.h"
#include "drawing/text/TFontRender.h"

namespace {

// Some entries of kScenePoints are blends worked out from these values. The definitions must also
// stay above that table, which copies them when it is initialised.
const TColorIG kRed(220, 30, 30), kGreen(30, 160, 60), kBlue(40, 70, 200), kYellow(250, 210, 60);

// A red arrow up to the left corner on yellow, with a blue foot: no turn of it looks like another.
void MakeSign(TDibIG& dib) {
    dib.Crea(32, -32, 24, 321);
    for (int y = 0; y < 32; y++)
        for (int x = 0; x < 32; x++) {
            // The foot wins over the arrow: (30, 30) is blue although x equals y there.
            const bool arrow = x + y < 20 || std::abs(x - y) < 4;
            dib.SetPixel(x, y, y >= 28 ? kBlue : arrow ? kRed : kYellow, -1);
        }
}

void Lines(IDC& dc) {
    int x = 20;
    // Twenty styles at a step of 46 put the last column at 20 + 19 * 46 = 894, where the thin line
    // ends at 914. One more would end at 960, just outside the picture.
    for (int style : {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 1235, 1236, 1237, 1238, 1240, 1241, 1242}) {
        const TPointIG zigzag[] = {{x, 20}, {x + 14, 90}, {x, 160}};
        const TPointIG thin[] = {{x, 170}, {x, 190}, {x + 20, 210}};
        // The brush shows between the strokes of a double line: style 6, the seventh column, is
        // expected to be yellow at (303, 50).
        dc.SetBrush(kYellow);
        dc.SetPen(kBlue, 10, style);
        dc.Polyline(zigzag, 3, nullptr, 10);
        dc.SetPen(kRed, 2, style);
        dc.Polyline(thin, 3, nullptr, 2);
        x += 46;
    }
    // Alpha 100 of 255 over white leaves red at 255 - 35 * 100 / 255, about 241, and green at 255
    // - 225 * 100 / 255, about 166, as kScenePoints has them for x = 240, between two zigzags.
    dc.SetPen(TColorIG(220, 30, 30, 100), 12);
    dc.Line(10, 120, 920, 120);

    const TPointIG wave[] = {{20, 225}, {120, 240}, {220, 225}, {320, 240}};
    // One colour for each point. In software a segment takes that of its end point, so the second
    // one is green at its middle, (170, 232).
    const TColorIG colours[] = {kRed, kRed, kGreen, kBlue};
    dc.SetPen(kRed, 6);
    dc.Polyline(wave, 4, colours, 6);
    const TPointIG smooth[] = {{340, 225}, {440, 240}, {540, 225}, {640, 240}};
    dc.SetPen(kBlue, 3);
    dc.Polyline(smooth, 4, nullptr, 3, true);
    const TPointIG river[] = {{660, 232}, {760, 238}, {900, 228}};
    const int widths[] = {2, 8, 20};
    dc.PolylineTrapz(river, widths, 3, false);
}

void Shapes(IDC& dc) {
    const TPointIG frame[] = {{20, 260}, {120, 260}, {120, 360}, {20, 360},  //
                              {50, 290}, {90, 290},  {90, 330},  {50, 330}};
    // Says how many points of the flat array belong to each ring. Both rings run the same way
    // round and yet the inner one must stay white, so the fill has to go by crossings, not by
    // direction.
    const int corners[] = {4, 4};
    dc.SetBrush(kGreen);
    dc.PolyPolygon(frame, corners, 2);

    // The last point repeats the first: the fill takes 10 points, while the outline needs all 11
    // to draw its last side.
    const TPointIG star[] = {{190, 260}, {205, 300}, {240, 300}, {212, 322}, {222, 360}, {190, 336},
                             {158, 360}, {168, 322}, {140, 300}, {175, 300}, {190, 260}};
    dc.SetBrush(kYellow);
    dc.AlphaBlend_Polygon_i(star, 10, 255);
    dc.SetPen(kRed, 2);
    dc.Polyline(star, 11, nullptr, 2);

    for (int style = 0; style < 8; style++) {
        dc.SetHatchBrush(kBlue, style);
        const int x = 260 + 45 * (style % 4), y = 260 + 55 * (style / 4);
        const TPointIG box[] = {{x, y}, {x + 40, y}, {x + 40, y + 45}, {x, y + 45}};
        dc.AlphaBlend_Polygon_i(box, 4, 255);
    }

    dc.SetBrush(kBlue);
    dc.CircleSolid({490, 310}, 45);
    dc.SetBrush(kYellow);
    dc.CircleSolid({490, 310}, 25, true);
    dc.SetPen(kRed, 1);
    dc.Circle(490, 310, 49);
    dc.Elipse({550, 280, 650, 340}, true);
    dc.SetBrush(kGreen);
    dc.Rectangle_Arrodonit({660, 260, 740, 305}, 20);
    dc.Rectangle_Arrodonit_Vacio({660, 315, 740, 360}, 20);
    dc.RectangleGradient({750, 260, 800, 360}, false, kYellow, kBlue);
    dc.SetPen(kBlue, 3);
    dc.SetBrush(kBlue);
    dc.Flecha({820, 350}, {870, 270}, 24, 24, true);
    dc.DobleFlecha({860, 350}, {940, 300}, 16, 16, false);

    // A veil over the lower halves, with a hole.
    const TPointIG veil[] = {{10, 340}, {600, 340}, {600, 370}, {10, 370},  //
                             {60, 345}, {80, 345},  {80, 365},  {60, 365}};
    dc.SetBrush(kRed);
    // Red at 128 over green gives (220 * 128 + 30 * 127) / 255 = 125 in the red channel, the value
    // expected at (40, 350).
    dc.AlphaBlend_PolyPolygon_i(veil, corners, 2, 128);
    dc.RectangleA({610, 340, 950, 370}, 64);
}

void Pictures(IDC& dc) {
    TDibIG sign;
    MakeSign(sign);
    const TRectIG all(0, 0, 32, 32);
    dc.StretchDIBits({20, 400, 52, 432}, all, sign);
    dc.SetHalftoneMode(false);
    dc.StretchDIBits({70, 400, 166, 496}, all, sign);
    dc.SetHalftoneMode(true);
    dc.StretchDIBits({180, 400, 276, 496}, all, sign);
    dc.StretchDIBits({290, 400, 322, 432}, {0, 0, 16, 16}, sign);

    TAdvStetchDIBitsData options;
    options.flags = TAdvStetchDIBitsData::Alpha;
    options.alpha = 128;
    dc.StretchDIBits_Adv({340, 400, 436, 496}, all, sign, &options);

    // The factors act from right to left: the sign is centred on the origin, scaled to 80 pixels,
    // turned by 30 degrees and moved to (510, 450). Its diagonal of about 113 fits the target of
    // 120.
    const TMatriz3 turned = TMatriz3Desp({510, 450}) * TMatriz3Giro(std::numbers::pi / 6) *
                            TMatrizEscala(2.5) * TMatriz3Desp({-16, -16});
    // Assigning instead of adding drops the Alpha flag, so the sign is opaque again although alpha
    // is still 128.
    options.flags = 0x20;
    options.matriz = &turned;
    dc.StretchDIBits_Adv({450, 390, 570, 510}, all, sign, &options);

    TMatriz3 tilted;  // the lower rows come nearer
    // The divisor becomes 1 - 0.006 * y. At the lower edge, y = 48 after scaling, it is 0.712 and
    // the sign is about 135 wide; at the upper edge it is 1.288 and the width about 75.
    tilted.m[2][1] = -0.006;
    tilted.projective = 1;
    const TMatriz3 road = TMatriz3Desp({690, 450}) * tilted * TMatrizEscala(3) * TMatriz3Desp({-16, -16});
    options.flags = 0x20 | TAdvStetchDIBitsData::Projective;
    options.matriz = &road;
    dc.StretchDIBits_Adv({580, 390, 800, 520}, all, sign, &options);

    // A red disc that fades towards its rim.
    TDibIG disc;
    disc.Crea(64, -64, 32, 321);
    // Opacity is 2 * (255 - 8 * r), clamped: full up to r = 15, 126 at r = 24 and 0 from r = 32
    // on.
    for (int y = 0; y < 64; y++)
        for (int x = 0; x < 64; x++)
            disc.SetPixel(x, y, kRed, std::clamp(int(2 * (255 - 8 * std::hypot(x - 32, y - 32))), 0, 255));
    dc.SetBrush(kGreen);
    dc.Rectangle({20, 530, 220, 560});
    dc.StretchDIBits_Transparent({20, 510, 84, 574}, {0, 0, 64, 64}, disc);
    dc.StretchDIBits_Transparent({90, 510, 218, 638}, {0, 0, 64, 64}, disc);

    // A mask of the letter L, in colours.
    TDibIG letter;
    letter.Crea(16, -24, 8);
    // In this mask 255 leaves what is beneath and 0 takes the chosen colour, so it starts empty
    // and the loops fill in the L.
    letter.SetAllBytes8(255);
    letter.is_mask = true;
    for (int y = 2; y < 22; y++)
        for (int x = 2; x < (y < 17 ? 7 : 14); x++) letter.SetPixel(x, y, 0);
    // Clears the flags and the matrix pointer left from the pictures above.
    options = {};
    options.flags = TAdvStetchDIBitsData::Colour;
    for (int i = 0; i < 3; i++) {
        options.color = i == 0 ? kBlue : i == 1 ? kRed : kGreen;
        dc.StretchDIBits_Adv({250 + 50 * i, 530, 282 + 50 * i, 578}, {0, 0, 16, 24}, letter, &options);
    }
}

// Names as a map has them, and lines from pictures.
void Names(IDC& dc) {
    const TPointIG street[] = {{20, 700}, {200, 700}, {300, 660}};
    dc.SetPen(kYellow, 14);
    dc.Polyline(street, 3, nullptr, 14);
    dc.SetBkMode(4);
    dc.SetTextColor(TColoresIG::Black);
    dc.SetFont("Arial", 15);
    dc.TextOut(30, 650, "Málaga, Łódź", 65001);
    dc.SetFont("Arial", 30, 0, 0, 0, 33);
    dc.SetTextColor(kBlue);
    dc.TextOut(30, 720, "Kilometre 12", 65001);
    dc.SetFont("Arial", 16);
    dc.SetTextColor(kRed);
    // Alignment, background mode and orientation stay in the context, so each is set back before
    // the texts that do not want it.
    dc.SetTextAlign(6);
    dc.TextOut(400, 650, "centred", 65001);
    dc.SetTextAlign(0);
    dc.SetBkColor(kYellow);
    dc.SetBkMode(5);
    dc.TextOut(370, 680, "on yellow", 65001);
    dc.SetBkMode(4);
    dc.SetFontOrientation(-90);
    dc.TextOut(340, 780, "upwards", 65001);
    dc.SetFontOrientation(0);
    TRectIG box(370, 710, 470, 780);
    dc.SetBrush(kGreen);
    dc.Rectangle(box);
    dc.SetTextColor(TColoresIG::White);
    dc.DrawTextA("in the middle of a box", -1, box, 1 + 4 + 16);

    int y = 655;
    for (int style : {14, 15, 16, 17, 18, 19}) {
        const TPointIG wide[] = {{500, y}, {640, y}, {700, y + 12}},
                       thin[] = {{720, y}, {860, y}, {920, y + 12}};
        dc.SetPen(kBlue, 12, style);
        dc.Polyline(wide, 3, nullptr, 12);
        dc.SetPen(kBlue, 4, style);
        dc.Polyline(thin, 3, nullptr, 4);
        y += 24;
    }
    dc.SetPen(kBlue);
}

}  // namespace

SceneResources::SceneResources() {
    // The folders come first, because the textures are then read through them.
    const TStringNomFitx nowhere("/nowhere/");
    TStringNomFitx::SetFolders(nowhere, BUILD_DATA, nowhere, nowhere, nowhere, nowhere);
    FontRender.Init();
    TCacheBMP::LeeTexturasIDC();
}

// What is released here is global, so two of these objects must not overlap: the end of one would
// take the styles and fonts from the other.
SceneResources::~SceneResources() {
    StandardIDCStyles.Deletea();
    FontRender.Delete();
    TStringNomFitx::SetFolders("", "", "", "", "", "");
}

// Fields are filled by position, so an entry that sets only_software must spell out the tolerance
// as well.
const std::vector<ScenePoint> kScenePoints = {
    {"a solid line", {23, 60}, kBlue},
    {"the inside of a double line", {303, 50}, kYellow, 4, true},  // OpenGL: from a picture
    {"a translucent line on white", {240, 120}, {241, 166, 166}},
    {"the second colour of a polyline", {170, 232}, kGreen, 4, true},  // OpenGL: a gradient
    {"the round end of a river", {906, 228}, kBlue},
    {"a polygon with a hole", {35, 300}, kGreen},
    {"its hole", {70, 310}, TColoresIG::White},
    {"a hollow polygon", {320, 280}, TColoresIG::White},
    {"a disc", {455, 310}, kBlue},
    {"a smooth disc", {490, 310}, kYellow},
    {"a veil over the polygon", {40, 350}, {125, 95, 45}},
    {"the hole in the veil", {70, 350}, kGreen},
    {"a fainter veil", {650, 365}, {246, 199, 199}},
    {"a picture", {25, 430}, kBlue},
    {"the same larger", {75, 490}, kBlue},
    {"its upper left part", {293, 403}, kRed},
    {"a translucent picture", {350, 490}, {147, 162, 227}},
    {"a turned picture", {493, 480}, kBlue},
    {"a fading disc over green", {154, 545}, kRed},
    {"what it leaves of the green", {215, 545}, kGreen},
    {"a letter in red", {307, 550}, kRed},
    {"beside the letter", {320, 545}, TColoresIG::White},
    {"a marked text", {371, 682}, kYellow},
};

void PaintScene(IDC& dc) {
    // Holes and hollow shapes are expected to show this white, and the translucent colours are
    // blended with it.
    dc.Clear(TColoresIG::White);
    Lines(dc);
    Shapes(dc);
    Pictures(dc);
    Names(dc);
}

void ShowScene(const TDibIG& dib, const char* name) {
    const char* folder = std::getenv("PICTURES");
    if (!folder) return;
    std::FILE* file = std::fopen((std::string(folder) + "/" + name + ".ppm").c_str(), "wb");
    if (!file) return;
    // Bitmaps may carry a negative height, as those created above do, but the PPM header needs a
    // positive one.
    const int height = std::abs(dib.Height());
    std::fprintf(file, "P6\n%d %d\n255\n", dib.Width(), height);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < dib.Width(); x++) {
            const TColorIG c = dib.GetPixel(x, y);
            for (int part : {c.Red(), c.Green(), c.Blue()}) std::fputc(part, file);
        }
    std::fclose(file);
}
