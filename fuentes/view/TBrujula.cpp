/*
 * Paints the compass rose and the scale bar over the map, and a turning compass model over the 3D
 * view. On the flat path the bar comes first, because its position also yields the square for the
 * rose, and the rose finds its angle by projecting two nearby places. Lengths come from the map
 * itself: two pixels are turned into places, and the distance between them is fitted to the figure
 * in the label. The 3D model is loaded when it is first needed and painted with matrices of its
 * own.
 */
#include "view/TBrujula.h"

#include <GL/gl.h>

#include "base/DecimalMark.h"
#include "base/TRegistroUsuario.h"
#include "base/TUnidades.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dem3d/objects/TObjeto3D.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/symbols/TCacheBMP.h"
#include "geo/positions/Distances.h"
#include "settings/NightColours.h"
#include "settings/TConfig.h"
#include "view/MapScales.h"
#include "view/ViewStates.h"

namespace {

enum RoseShown { ROSE_Never = 0, ROSE_WhenTurned = 1, ROSE_Always = 2 };  // "PintarBrujula"

constexpr double kLeastTurn = 0.1;
constexpr int kBarRow = 4, kTick = 5, kMargin = 20, kNominalLength = 100, kCells = 4;  // pixels
constexpr int kSecondLine = 25, kRatioToTheRight = 150;
constexpr int kSmallFont = 3, kTextWithBackground = 5;
constexpr float kDenseScreen = 1.1f;
constexpr double kPixelsPerMm = 96 / 25.4;  // at a screen scale of 1

void PaintBar(IDC& dc, const TPointIG& start, int length, int row, int tick) {
    for (int cell = 0; cell < kCells; cell++)
        for (const int line : {0, 1}) {
            const TColorIG colour = (cell + line) % 2 ? TColoresIG::White : TColoresIG::Black;
            dc.SetPen(colour);
            dc.SetBrush(colour);
            // Each edge is computed from the full length, so the rounding leaves no gaps: 90
            // pixels give edges at 0, 22, 45, 67 and 90.
            dc.Rectangle(TRectIG(start.x + cell * length / kCells, start.y + line * row,
                                 start.x + (cell + 1) * length / kCells, start.y + (line + 1) * row));
        }
    dc.SetPen(TColoresIG::Black);
    for (const int y : {start.y, start.y + row, start.y + 2 * row}) dc.Line(start.x, y, start.x + length, y);
    for (const int x : {start.x, start.x + length}) dc.Line(x, start.y - tick, x, start.y + 2 * row + tick);
}

// "1:25300"
DString Ratio(double metres, double millimetres) {
    // Later digits are cut, not rounded: 25345 becomes 253 with a unit of 100, hence 25300. A
    // result below 1 gives an empty text.
    constexpr long long kMostKept = 999;
    long long digits = (long long)(metres * 1002 / millimetres), unit = 1;
    while (digits > kMostKept) digits /= 10, unit *= 10;
    return digits > 0 ? DString("1:") << digits * unit : DString();
}

}  // namespace

// ---- The rose

void TBrujula::Pinta(IDCcoord& dc, const TRectIG& r, bool always) {
    constexpr double kStepSouth = 0.001, kSouthmost = -89.9;  // degrees
    TPuntoCoord centre, south;
    vector2D from, to;
    // Further south, the step below could leave the earth.
    if (!dc.cvar_inv(r.Centro(), centre) || centre.Lat() < kSouthmost) return;
    south.SetDegrees(centre.Lon(), centre.Lat() - kStepSouth);
    // Written as a negation so that NaN ends here too, like two places that fall on the same
    // point.
    if (!dc.cvar(centre, from) || !dc.cvar(south, to) || !((to - from).norma2() > 0)) return;
    // Screen rows grow downwards, so the angle is 0 when south lies straight below. With south to
    // the right it is a quarter turn. It is in radians, as is kLeastTurn, which is nearly 6
    // degrees.
    const double angle = std::atan2(to.x - from.x, to.y - from.y);
    if (always || std::abs(angle) >= kLeastTurn) Pinta(static_cast<IDC&>(dc), angle, r);
}

void TBrujula::Pinta(IDC& dc, double angle, const TRectIG& r) {
    TDibIGyMask* const picture =
        CacheBMP->Carga_DIB_symbols_internal(big_ ? "brujula128.bmp" : "brujula.png");
    if (!picture || picture->Width() < 1) return;
    // The height of a bitmap can be negative, which tells the order of its rows.
    const TRectIG source(0, 0, picture->Width(), std::abs(picture->Height()));
    TRectIG bounds;
    const TMatriz3RodAvd2 turn(r.Centro(), source, float(-angle), float(r.Ancho()) / float(source.Ancho()),
                               bounds);
    constexpr int kAlphaAtNight = 110;  // its white disc would dazzle
    // Paper keeps the full colours even when the screen uses those of the night.
    const bool night = NightColours() && !dc.IsPrinter();
    const TAdvStetchDIBitsData options{
        .flags = TAdvStetchDIBitsData::Transparent | (night ? TAdvStetchDIBitsData::Alpha : 0),
        .color = {},
        .alpha = night ? kAlphaAtNight : 255,
        .matriz = &turn};
    dc.StretchDIBits_Adv(bounds, source, *picture, &options);
}

// ---- The scale bar

void TBrujulaEscala::Pinta(IDC_VarnoGPS& dc, bool atLeft) {
    // This setting rules the rose as well, since both are painted from here.
    if (!Config->Vistas.Map_Scale_Roler) return;
    dc.Desactiva_Matrix4x4_OpenGL();
    TRectIG rose;
    Pinta_Escala(dc, rose, atLeft);
    if (const int shown = Config->Mapa.PintarBrujula; shown != ROSE_Never)
        rose_.Pinta(dc, rose, shown == ROSE_Always);
}

int TBrujulaEscala::Room(const IDC_VarnoGPS& dc) {
    // Both margins and the nominal length: 140 pixels at a screen scale of 1, 210 at 1.5.
    return int((2 * kMargin + kNominalLength) * dc.screen_scale);
}

bool TBrujulaEscala::Calcula_Distancia_Escala(DString& text, double& distance, const TPointIG& start,
                                              TPointIG& end, const IDCcoord& dc) {
    constexpr double kShortest = 0.0001;
    TPuntoCoord from, to;
    if (!dc.cvar_inv(start, from) || !dc.cvar_inv(end, to)) return false;
    const double measured = distance = Distancia(from, to);
    if (!(measured > kShortest)) return false;

    TEnumUnidades unit{};
    Unidades.Convierte_a_Longitud_Oportuna(distance, unit, text, true, 1, true);
    distance = Unidades.Convierte_a_Metrico(distance, MAG_Distance, unit);
    // The end moves so that the bar matches its label: if 100 pixels span 730 m and the label says
    // 500 m, 68 pixels remain.
    end.x = start.x + int((end.x - start.x) * distance / measured);
    return end.x > start.x;
}

void TBrujulaEscala::Pinta_Escala(IDC_VarnoGPS& dc, TRectIG& rose, bool atLeft) {
    const auto scaled = [&](int pixels) { return int(pixels * dc.screen_scale); };
    const TRectIG client = dc.GetClientRect();
    const int row = scaled(kBarRow), margin = scaled(kMargin), nominal = scaled(kNominalLength);
    const TPointIG start(atLeft ? client.left + margin : client.right - margin - nominal,
                         client.bottom - margin - row);
    // Set before any return, because the rose is painted even when no bar can be measured.
    rose = {start.x, start.y - margin - nominal, start.x + nominal, start.y - margin};

    // On a map of the world each latitude has a scale of its own: that of the middle counts.
    const int measuredRow = dc.modo == MODE_Flat ? client.top + client.Alto() / 2 : start.y;
    DString text;
    double metres = 0;
    const auto lengthFrom = [&](int x) {
        TPointIG end(x + nominal, measuredRow);
        return Calcula_Distancia_Escala(text, metres, {x, measuredRow}, end, dc) ? end.x - x : 0;
    };
    int length = lengthFrom(start.x);
    if (!length) length = lengthFrom(client.Centro().x - nominal / 2);  // the bar stands beside the world
    if (!length) return;
    PaintBar(dc, start, length, row, scaled(kTick));

    dc.ClearLabels();
    dc.SetFontStock(kSmallFont);
    dc.SetBkMode(kTextWithBackground);
    const bool night = NightColours();
    dc.SetBkColor(night ? TColoresIG::Black : TColoresIG::White);
    dc.SetTextColor(night ? TColoresIG::White : TColoresIG::Black);
    // Centred over the bar. At a screen scale of 1 the label starts 16 pixels above it, and the
    // second line, 25 further down, falls just under its two rows.
    const TPointIG label(start.x + (length - dc.GetTextExtent(text).cx) / 2, start.y + row - margin);
    dc.TextOut(label, text);

    const bool dense = dc.screen_scale > kDenseScreen;
    const int below = label.y + scaled(kSecondLine);
    const bool onPaper = dc.IsExportBMP();  // there it is written below the map
    if ((dense && !onPaper) || Registro.EsModoProto())
        dc.TextOut(label.x + (dense ? 0 : kRatioToTheRight), below,
                   Ratio(metres, length / (kPixelsPerMm * dc.screen_scale)));
    // The lower limit also keeps 1 / scale from dividing by zero. Half a pixel per metre reads
    // "2.00 m/pix", and 0.05 reads "20 m/pix".
    if (const double scale = PixelsPerMetre(dc, client.Alto() / 2); !dense && scale > 0.00001)
        dc.TextOut(label.x, below,
                   WithDecimalMark(DString().Dsprintf(scale > 0.1 ? "%.2f m/pix" : "%.0f m/pix", 1 / scale)));
}

// ---- In the 3D view

void TBrujula3D::Init() {
    TStringNomFitx file = "brujula.3di";
    file.Set_Path_ExeD("symbols/3D");
    model_ = std::make_shared<TObjeto3D>();
    // A model that can't be read leaves null, and Pinta then paints nothing.
    if (DString ignored; !model_->Lee(file, ignored)) model_ = nullptr;
}

void TBrujula3D::Pinta(IDC_VarnoGPS& dc) {
    constexpr double kNorthwards = 0.1, kCorner = -0.8, kSize = 0.02, kTallest = 500, kDegrees = 180 / M_PI;
    const int shown = Config->Mapa.PintarBrujula;
    if (shown == ROSE_Never ||
        (shown == ROSE_WhenTurned && std::abs(Diferencia_Rumbos(dc.Rumbo(), 0.0)) < kNorthwards))
        return;
    if (!model_) Init();
    const TRectIG client = dc.GetClientRect();
    if (!model_ || !dc.opengl || client.Ancho() <= 0) return;

    dc.Desactiva_Matrix4x4_OpenGL();
    IDCOpenGL::Push2Matrix_Identity1();
    dc.opengl->SetFog(false, {});
    // Without the old depths the terrain can't hide the model, so the scene has to be painted
    // before this.
    glClear(GL_DEPTH_BUFFER_BIT);
    glMatrixMode(GL_MODELVIEW);
    // OpenGL applies these to the model from the last to the first: mirror, turn by the course,
    // tilt, correct the proportions, move to the corner. In a window of 1600 by 800 the width is
    // halved, which keeps the rose round.
    glTranslated(kCorner, kCorner, 0);
    glScaled(double(client.Alto()) / client.Ancho(), 1, 1);
    glRotated(dc.AnguloX() * kDegrees, 1, 0, 0);
    glRotated(-dc.Rumbo() * kDegrees, 0, 0, 1);
    glScaled(1, 1, -1);
    // The smallest limit wins: a window 800 wide and 1600 high gives 0.3125 from the height limit
    // at a scale of 1, against 0.5 from the width.
    const double height = client.Alto(),
                 share = std::min({kTallest * dc.screen_scale / height, client.Ancho() / height, 1.0});
    model_->Pinta({0, 0, 0}, *dc.opengl, 0, float(kSize * share), 0, 1, 0);
    dc.opengl->SetDepthTest(false);
    dc.opengl->Pop2Matrix();
}
