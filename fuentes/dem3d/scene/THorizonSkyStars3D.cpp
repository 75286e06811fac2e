/*
 * Fills the view above the horizon in bands, from the horizon upwards: the sky itself, a gradient
 * into black, then black. Pinta drives it: it loads the picture if one is wanted, hands the lower
 * colour to the fog and paints the bands in that order, as a later band may cover part of an
 * earlier one. The two horizon colours come from the settings, the night or the picture's own edge
 * pixels, so the picture must be loaded before they are asked for.
 */
#include "dem3d/scene/THorizonSkyStars3D.h"

#include <numbers>

#include "canvas/IDC_VarnoGPS.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "maps/raster/CellPixels.h"
#include "maps/raster/RequestModes.h"
#include "settings/TConfig.h"

namespace {

constexpr TColorIG kNightSky = 0x320000;

TColorIG Plain(TColorIG colour) { return colour.SetAlpha(0), colour; }

}  // namespace

// Both are defined here because the header just declares TDibIG, and unique_ptr needs the complete
// type to destroy it.
THorizonSkyStars3D::THorizonSkyStars3D() = default;
THorizonSkyStars3D::~THorizonSkyStars3D() = default;

int THorizonSkyStars3D::GetTipoFondo3D() {
    return Config->Windows.Vision_Nocturna != 0 ? SKY_Night : int(Config->_3D.Tipo_Fondo_3D);
}

bool THorizonSkyStars3D::ShowsPicture() const {
    return GetTipoFondo3D() == SKY_Picture && picture_ && picture_->GetBits();
}

TColorIG THorizonSkyStars3D::ColorHorizInferior() const {
    if (GetTipoFondo3D() == SKY_Night) return kNightSky;
    return ShowsPicture() ? lower_ : TColorIG(Config->_3D.Color_Degradado_Abajo4.GetValor());
}

TColorIG THorizonSkyStars3D::ColorHorizSuperior() const {
    if (GetTipoFondo3D() == SKY_Gradient) return Config->_3D.Color_Degradado_Arriba4.GetValor();
    // Without a gradient or a readable picture both colours are the same.
    return ShowsPicture() ? upper_ : ColorHorizInferior();
}

void THorizonSkyStars3D::Recarga_Dib() { picture_ = nullptr; }

void THorizonSkyStars3D::Carga_DibCielo() {
    TStringNomFitx file = Config->_3D.Dibujo_Fondo_3D.d_str();
    // Stores the new name and compares the old one in one go. This must come before the path is
    // completed below, as the name is kept as the settings give it.
    if (std::exchange(pictureName_, file.c_str()) != file.View()) Recarga_Dib();
    if (picture_) return;
    // The empty picture is set before reading, so a failure leaves it non-null and isn't repeated
    // at each painting.
    picture_ = std::make_unique<TDibIG>();
    if (!file.Path_Absoluto()) file.Set_Path_ExeD("symbols/sky");
    TDibIGformat read;
    if (DString ignored; !read.Lee(file, ignored, nullptr, "/notiles") || !read.GetBits()) return;
    read.SetYDirection(false);
    upper_ = Plain(ColourAt(read, 0, 0));
    lower_ = Plain(ColourAt(read, 0, std::abs(read.Height()) - 1));
    picture_->Swap(read);
    picture_->keep_depth = 1;
}

void THorizonSkyStars3D::Pinta(IDC_VarnoGPS& view) {
    constexpr int kOverlap = 5;  // the ground is painted over it
    if (GetTipoFondo3D() == SKY_Picture) Carga_DibCielo();
    const TColorIG lower = view.fog_color = ColorHorizInferior();
    if (view.modo == VIEW_Flat || view.horizon_row <= 0) return;
    TRectIG sky = view.GetClientRect();
    sky.bottom = view.horizon_row + (view.modo == VIEW_Scene ? kOverlap : 0);
    view.SetPen(lower, 1);
    view.SetBrush(lower);
    Pinta_Cielo_Rect(view, sky, view.stratosphere_row);
    // With rows 200 for the horizon, 80 for the stratosphere and 30 for space, the sky takes 80 to
    // 200, the gradient 30 to 80 and black what is above 30.
    if (view.stratosphere_row > 0) Pinta_Estratosfera(view, sky, view.stratosphere_row, view.space_row);
    if (view.stratosphere_row > 0 && view.space_row > 0) Pinta_Ionosfera_Negra(view, sky, view.space_row);
    if (view.modo != VIEW_Scene) PaintHaze(view, sky.bottom);
}

void THorizonSkyStars3D::Pinta_Cielo_Rect(IDC_VarnoGPS& view, const TRectIG& sky, int top) const {
    const TRectIG area(sky.left, top, sky.right, sky.bottom);
    if (GetTipoFondo3D() == SKY_Gradient)
        view.RectangleGradient(area, true, ColorHorizSuperior(), ColorHorizInferior());
    else if (ShowsPicture() && area.Alto() > 0)
        Pinta_Cielo_BMP(view, area);
    else
        view.Rectangle(sky);
}

void THorizonSkyStars3D::Pinta_Cielo_BMP(IDC_VarnoGPS& view, const TRectIG& area) const {
    constexpr int kRepeats = 4;  // in a whole turn
    // The fraction of a repeat becomes a shift to the right, and a second copy fills the gap at
    // the left. At 45 degrees `turns` is 0.5, so in a width of 900 the copies start at 450 and
    // -450. Taking off the floor keeps the shift positive for negative angles too.
    const double turns = kRepeats * (view.Rumbo() - view.map_angle) / (2 * std::numbers::pi);
    const int shift = int(area.Ancho() * (turns - std::floor(turns)));
    const TRectIG whole(0, 0, picture_->Width(), std::abs(picture_->Height()));
    for (const int move : {shift, shift - area.Ancho()}) {
        TRectIG target = area;
        target.Desplaza(move, 0);
        if (target.right > area.left) view.StretchDIBits(target, whole, *picture_);
    }
}

void THorizonSkyStars3D::Pinta_Estratosfera(IDC_VarnoGPS& view, const TRectIG& sky, int bottom,
                                            int top) const {
    view.RectangleGradient({sky.left, top, sky.right, bottom}, true, TColoresIG::Black, ColorHorizSuperior());
}

void THorizonSkyStars3D::Pinta_Ionosfera_Negra(IDC_VarnoGPS& view, const TRectIG& sky, int bottom) {
    view.SetPen(TColoresIG::Black);
    view.SetBrush(TColoresIG::Black);
    view.Rectangle(TRectIG(sky.left, sky.top, sky.right, bottom));
}

void THorizonSkyStars3D::PaintHaze(IDC_VarnoGPS& view, int horizon) const {
    constexpr float kDenseScreen = 1.9f;
    // The haze takes 15 rows with steps of 16 and 31 rows with steps of 8, so it doesn't look
    // thinner on a dense screen.
    const int fading = view.screen_scale > kDenseScreen ? 8 : 16;
    const TRectIG client = view.GetClientRect();
    view.SetPen(ColorHorizInferior(), 1);
    for (int y = horizon, alpha = 255 - fading; alpha > 0 && y < client.bottom; y++, alpha -= fading)
        view.LineAlpha(client.left, y, client.right, y, alpha);
}
