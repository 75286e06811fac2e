/*
 * Copies pictures into a drawing context, through OpenGL where it is active and can take them,
 * else through the software rasterizer. The public functions sort out size, alpha, orientation and
 * options, and their software path ends in BltDib, which has Wrap present the pixels to the
 * rasterizer, picks a mask and draws. Pictures with alphas must be premultiplied before they get
 * there. Although pictures come in as const, drawing may leave them premultiplied or converted, so
 * later users of the same picture see the change.
 */
#include <numbers>

#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/software/TRasterizerZKV.h"

namespace {

// Pictures are drawn multiplied by their alpha; those that the rasterizer can't read become 16 bits. Both
// change the picture, but not what it shows.
TDibIG& Changeable(const TDibIG& dib) { return const_cast<TDibIG&>(dib); }

// Tries the pixels as they are and converts only when the rasterizer refuses them. The lambda
// reads size, depth and bits anew on each call, so the second try sees the converted picture. A
// picture with `keep_depth` is never converted and simply fails.
bool Wrap(TDibIG& dib, TRasterizerZKV& source) {
    auto init = [&] {
        return source.InitEx(dib.Width(), std::abs(dib.Height()), 565, dib.GetBits(), dib.Bits_Per_Pixel(),
                             dib.GetPallete(), dib.GetNumColorsPallete());
    };
    if (!dib.GetBits()) return false;
    if (init()) return true;
    if (dib.keep_depth) return false;
    dib.SetYDirection(false);
    dib.ConvertDIB_48_24();
    dib.ConvertDIB_16xAlpha(true);
    // The listener hears of it even if the second try fails, because the pixels have changed by
    // then.
    if (dib.listener) dib.listener->DibIGModified(dib);
    return dib.Bits_Per_Pixel() == 16 && init();
}

// The turn that a photo's orientation asks for; mirrored ones aren't mirrored back.
TMatriz3 Upright(const TRectIG& dest, const TRectIG& source, int orientation) {
    // The product works from right to left: the source's centre goes to the origin, is turned,
    // scaled and moved to the target's centre. For orientations 6 and 8 the sides change places. A
    // 400 x 300 photo with orientation 6 in a 150 x 200 target gives 150/300 and 200/400, so the
    // scale is 0.5. Where the two ratios differ, their mean keeps the proportions. The source's
    // sides must not be 0.
    const double quarter = std::numbers::pi / 2;
    const bool lying = orientation == 6 || orientation == 8;
    const double angle = orientation == 3 ? 2 * quarter : orientation == 6 ? quarter : lying ? -quarter : 0;
    const double across = double(dest.Ancho()) / (lying ? source.Alto() : source.Ancho());
    const double down = double(dest.Alto()) / (lying ? source.Ancho() : source.Alto());
    return TMatriz3Desp(dest.Centro().vec2D()) * TMatrizEscala((across + down) / 2) * TMatriz3Giro(angle) *
           TMatriz3Desp(-source.Centro().vec2D());
}

}  // namespace

bool IDC::BltDib(const TRectIG& dest, const TRectIG& source, TDibIG& dib,
                 const TAdvStetchDIBitsData& options) {
    // Compares real pixels: 20 units at density 2 are 40 pixels, more than a source 32 wide, so
    // the double picture is used with a source 64 wide. With a matrix this is left out, since the
    // matrix counts in pixels of the single picture.
    if (dib.twice && dest.Ancho() * density > source.Ancho() && !options.matriz && !options.intMatrix) {
        if (dib.twice->Tiene_Alphas()) dib.twice->Set_PreMultiplied();
        return BltDib(dest, {2 * source.left, 2 * source.top, 2 * source.right, 2 * source.bottom},
                      *dib.twice, options);
    }
    TRasterizerZKV view;
    // Has to live until the end of the function, because `view` may read its pixels.
    TDibIG greys;
    TDibIG* picture = &dib;
    const bool tinted = options.flags & TAdvStetchDIBitsData::Colour && dib.Bits_Per_Pixel() <= 16;
    if (tinted && !dib.transparency && dib.Bits_Per_Pixel() != 8 && dib.ConvertDIB_Grises(greys))
        picture = &greys;
    if (!Wrap(*picture, view)) return false;

    const uint8_t* mask = picture->transparency.get();
    if (tinted) {
        // In a tinted picture of 8 bits the pixels themselves are the mask. The depth is asked
        // after Wrap, which may have made 16 bits of it.
        if (picture->Bits_Per_Pixel() == 8) mask = picture->GetBits();
        view.SetTextColor(options.color, true);
    } else if (picture->Bits_Per_Pixel() < 16) {
        mask = nullptr;
    }
    const int alpha = options.flags & TAdvStetchDIBitsData::Alpha ? options.alpha : 255;
    if (options.intMatrix) {
        TRectIG box = dest, part = source;
        return rasterizer->BltMatrix2(box, part, view, *options.intMatrix, mask, alpha);
    }
    // The matrix yields context units, so the density is multiplied in from the left and acts
    // last.
    if (options.matriz)
        return rasterizer->BltMatrix(Dense(dest), source, view, TMatrizEscala(density) * *options.matriz,
                                     mask, alpha);
    return rasterizer->Blt(Dense(dest), source, view, mask, alpha);
}

bool IDC::StretchDIBits(const TRectIG& dest, const TRectIG& source, const TDibIG& dib, int) {
    if (IDCOpenGL* gl = InOpenGL(); gl && !dib.EsDinamico())
        return gl->StretchDIBits(dest, source, dib, nullptr, -1);
    if (!rasterizer) return false;
    // No endless loop arises: the transparent variant goes on to BltDib and doesn't come back
    // here.
    if (dib.Tiene_Alphas()) return StretchDIBits_Transparent(dest, source, dib);
    return BltDib(dest, source, Changeable(dib), {});
}

bool IDC::StretchDIBits_Transparent(const TRectIG& dest, const TRectIG& source, const TDibIG& dib,
                                    const TColorIG*) {
    // Chosen before PrepareToPaint, so that only the picture that is really drawn gets prepared.
    if (dib.twice && dest.Ancho() * density > source.Ancho())
        return StretchDIBits_Transparent(
            dest, {2 * source.left, 2 * source.top, 2 * source.right, 2 * source.bottom}, *dib.twice);
    if (!Changeable(dib).PrepareToPaint(std::abs(dest.Ancho()), std::abs(dest.Alto()))) return false;
    if (IDCOpenGL* gl = InOpenGL(); gl && !dib.EsDinamico())
        return gl->StretchDIBits(dest, source, dib, nullptr, -1);
    if (!rasterizer) return false;
    if (dib.Tiene_Alphas()) Changeable(dib).Set_PreMultiplied();  // others could not be saved any more
    return BltDib(dest, source, Changeable(dib), {});
}

bool IDC::StretchDIBits_Mask(const TRectIG& dest, const TRectIG& source, const TDibIGyMask& dib) {
    return StretchDIBits_Transparent(dest, source, dib);
}

bool IDC::StretchDIBits_Adv(const TRectIG& dest, const TRectIG& source, const TDibIG& dib,
                            const TAdvStetchDIBitsData* given) {
    using TData = TAdvStetchDIBitsData;
    // Without flags the other options count for nothing, not even a matrix.
    if (!given || !given->flags) return StretchDIBits(dest, source, dib);
    // A copy, because the matrix pointer is changed below and the caller's options must stay as
    // they are.
    TData options = *given;
    TMatriz3 upright;
    if (options.flags & TData::Orient && !options.matriz && !options.intMatrix && dib.GetOrientation() > 1) {
        if (source.Ancho() <= 0 || source.Alto() <= 0) return false;
        upright = Upright(dest, source, dib.GetOrientation());
        options.matriz = &upright;
    }
    const bool turned = options.matriz || options.intMatrix || options.matriz_gl;
    const bool tinted = options.flags & TData::Colour, faint = options.flags & TData::Alpha;

    // A picture in strips is drawn strip by strip with the same matrix, shifted down by the rows
    // above. With strips of 256 rows and a source from 0 to 600, the second one gets the part from
    // -256 to 344 and a shift of 256. The first strip without pixels ends the loop, and the result
    // is true whatever the strips returned.
    if (FastCliping() && dib.strips.Numero() && options.matriz) {
        const TMatriz3 whole = *options.matriz;
        TRectIG part = source;
        int above = 0;
        for (const TDibIG& strip : dib.strips) {
            if (!strip.GetBits()) break;
            const int height = std::abs(strip.Height());
            const TMatriz3 lower = whole * TMatriz3Desp({0, double(above)});
            // Points to a matrix of this round only; the next round sets it again before it is
            // used.
            options.matriz = &lower;
            if (part.top < height && part.bottom > 0) StretchDIBits_Adv(dest, part, strip, &options);
            above += height;
            part.Desplaza(0, -height);
        }
        return true;
    }
    if (IDCOpenGL* gl = InOpenGL()) {
        const TColorIG* tint = tinted ? &options.color : nullptr;
        return turned ? gl->StretchDIBits_Adv(dest, source, dib, &options, tint)
                      : gl->StretchDIBits(dest, source, dib, tint, faint ? options.alpha : -1);
    }
    if (options.flags == TData::Transparent && !dib.Tiene_Alphas())
        return StretchDIBits_Transparent(dest, source, dib);
    if (!rasterizer) return false;
    // An alpha of 255 changes nothing, so such a picture takes the plain way.
    if (!turned && !tinted && !(faint && options.alpha != 255)) return StretchDIBits(dest, source, dib);

    if (dib.Tiene_Alphas()) Changeable(dib).Set_PreMultiplied();
    return BltDib(dest, source, Changeable(dib), options);
}

// Lays tiles of the texture side by side, as masks in the pen's colour. Only the first point's y
// counts. Without OpenGL or a usable texture the line is drawn as a polyline.
void IDC::LineHorizBmp(const TPointIG* p, int style, TDibIG* dib) {
    if (!InOpenGL()) return Polyline(p, 2, nullptr, pen_width);  // with the pen's style or picture
    TDibIG* texture = style > 6 && !dib ? StandardIDCStyles.GetDibLineStyleId(style, pen_width) : dib;
    if (!texture || !texture->Height()) return Polyline(p, 2, nullptr, pen_width);

    TRectIG line(p[0], TPointIG(p[1].x, p[0].y)), around = line;
    line.Inflate(0, pen_width / 2);
    around.Inflate(0, pen_width / 2 + 1);
    // The last tile usually sticks out at the right end; the clip cuts it off there.
    PushClipRect(around);
    // Tiles keep the texture's proportions: a pen of 8 and a texture of 64 x 16 give tiles 32
    // wide. At least 1 is needed, or the loop below would never end.
    const int height = std::abs(texture->Height()),
              tile = max_i(1, int(int64_t{pen_width} * texture->Width() / height));
    TAdvStetchDIBitsData options;
    options.flags = TAdvStetchDIBitsData::Colour;
    options.color = pen_color;
    // A pen less than 2 wide adds nothing when halved, and the rectangle would have no height.
    if (line.top == line.bottom) line.bottom++;
    for (int x = line.left; x < line.right; x += tile)
        StretchDIBits_Adv({x, line.top, x + tile, line.bottom}, {0, 0, texture->Width(), height}, *texture,
                          &options);
    PopClipRect();
}
