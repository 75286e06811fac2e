// How a tile of the dashboard looks.
#include <numbers>

#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDCPaintBox.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "drawing/text/TPDAUIEngineFont.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "frames/dashboard/TFrame_Visor_Campo.h"
#include "frames/dashboard/TMapaSatelites.h"
#include "frames/dashboard/TRelojAnalogico.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "routing/guidance/TSignPostPaint.h"
#include "vcl/painting/SmoothShapes.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "view/TBrujula.h"

namespace {

// Only the title height goes through ScaledForText when a tile is painted; gap, corner and padding
// stay plain pixels.
constexpr int kGap = 2, kCorner = 5, kPadding = 6, kTitleHeight = 19;
constexpr int kTitleSize = 13, kValueSize = 28, kTextSize = 16;
constexpr double kQuarter = std::numbers::pi / 2, kDegreesOfQuarter = 90;
constexpr TColorIG kTrueWind(0x1C, 0xB5, 0xC9), kApparentWind(0x2F, 0x5F, 0xE1);

// As large as the room allows, in its own proportions.
void Pinta_Foto(IDC& dc, const TDibIG* picture, const TRectIG& room) {
    // A null picture is allowed and paints nothing. So does a picture or a room narrower than 10
    // pixels; heights aren't tested.
    constexpr int kSmallest = 10;
    if (!picture || picture->Width() < kSmallest || room.Ancho() < kSmallest) return;
    // The height can be negative, as in bitmaps whose rows are stored from the top down. The
    // source rectangle needs its size without the sign.
    const TRectIG whole(0, 0, picture->Width(), std::abs(picture->Height()));
    TRectIG place = room;
    place.Reduce_Copiando_Aspecto(whole);
    dc.SetHalftoneMode(true);
    dc.StretchDIBits_Transparent(place, whole, *picture);
}

// The lanes stand side by side along the bottom of the room, which they take from it. Digits part them; of
// one with several letters the arrow to be followed, a capital, is shown.
void PaintLanes(IDC& dc, const DString& text, TRectIG& room) {
    // Splitting "#a1Bc2" leaves "a" and "Bc". The smallest character of each piece is taken:
    // capitals sort before small letters, so the lanes become "aB".
    const TPalabrasStr letters(text, "#0123456789");
    std::string lanes;
    for (int i = 0; i < letters.Numero; i++) lanes += std::ranges::min(std::string_view(letters[i]));
    if (lanes.empty()) return;
    // Lanes are square, limited by half the height or by an equal share of the width. Three lanes
    // in a room of 120 by 50 get min(25, 40) = 25 pixels each.
    const int side = std::min(room.Alto() / 2, room.Ancho() / int(lanes.size()));
    // The room is shortened before the loop, so its new bottom is the top edge of the row of
    // lanes. The caller sees the change, as the room is passed by reference.
    room.bottom -= side;
    for (int left = room.left; const char lane : lanes) {
        Pinta_Foto(dc, TSignPostPaint::GetDibLaneInfoChar(lane),
                   TRectIG(left, room.bottom, left + side, room.bottom + side));
        left += side;
    }
}

// At the last tab, or else at the last blank.
void BreakBetweenCoordinates(std::string& text) {
    // With neither a tab nor a blank the text stays on one line.
    const size_t tab = text.rfind('\t'), place = tab == text.npos ? text.rfind(' ') : tab;
    if (place != text.npos) text[place] = '\n';
}

}  // namespace

// Paints the card, then the title, then the body within what the title leaves. An alarm swaps the
// colours of the whole tile.
void TFrame_Visor_Campo::PaintBoxCampoPaint(TvclObject*) {
    IDCPaintBox dc(PaintBoxCampo);
    const TileColours colours = inAlarm_ ? TileColours{TColoresIG::LtRed, TColoresIG::White}
                                         : TileColours{SkinVarnoGPS[TSkinVarnoGPS::BackgroundWin],
                                                       SkinVarnoGPS[TSkinVarnoGPS::TextWin]};
    // The clearing reaches the full client area, so the gap of 2 pixels around the card shows the
    // skin's background and not the card's colour.
    dc.Clear(SkinVarnoGPS[TSkinVarnoGPS::Background]);
    TRectIG card = dc.GetClientRect();
    card.Inflate(-kGap, -kGap);
    SmoothShapes(dc).RoundedBox(card, kCorner, colours.background, colours.Ink(0.18f));

    const TRectIG title(card.left + kPadding, card.top + 1, card.right - kPadding,
                        card.top + ScaledForText(kTitleHeight));
    DString name;
    Nombre_Campo(field, name);
    dc.SetTextColor(colours.Ink(inAlarm_ ? 1 : 0.65f));
    PaintFittedText(dc, name, title, kTitleSize, false, TextFormat::kMiddleVertical);

    // A tile one cell high gives up its bottom padding but for 1 pixel, which leaves more height
    // for the value.
    const TRectIG body(title.left, title.bottom, title.right, card.bottom - (cells.y > 1 ? kPadding : 1));
    dc.SetTextColor(colours.foreground);
    // Clipping keeps a body that is too large from spilling over the card's edge. It is pushed and
    // popped here because PaintBody returns from many places.
    dc.PushClipRect(card);
    PaintBody(dc, body, colours);
    dc.PopClipRect();
}

// Picks the painter by the field. The caller has already set the text colour, which the plain text
// and the signpost use unless they change it.
void TFrame_Visor_Campo::PaintBody(IDC& dc, const TRectIG& body, const TileColours& colours) {
    switch (field) {
        // For these three the body is left blank here; the card and title are still painted.
        case CAMPO_NavigationBar:
        case CAMPO_AltitudeGraph:
        case CAMPO_ArtificialHorizon:
            return;
        case CAMPO_SatellitesInView: {
            TMapaSatelites sky;
            // The satellites are read from the text of the label, so that text is data here and
            // isn't shown as such.
            sky.Lee_Satelites(LabelValor.View());
            return sky.Pinta(dc, body, colours);
        }
        case CAMPO_Compass:
            return Pinta_Brujula(dc, body);
        case CAMPO_Picture:
            // Without a mobile a null picture is passed on, which Pinta_Foto takes as nothing to
            // paint.
            return Pinta_Foto(dc, Mobile() ? Mobile()->Foto.get() : nullptr, body);
        case CAMPO_NavDirectionOfNextPoint:
            return Pinta_Flecha_Goto(dc, body, colours);
        case CAMPO_NavSymbol:
        case CAMPO_NavSymbolOfSecondNextPoint:
            return Pinta_Siguiente_Symbolo(dc, body);
        case CAMPO_NavDescriptionOfNextPoint:
            return Pinta_Signpost(dc, body);
        case CAMPO_SeaBoatWindPicture:
            return Pinta_Vientos_Barco(dc, body);
        default:
            return Pinta_Texto(dc, body, colours);
    }
}

void TFrame_Visor_Campo::Pinta_Texto(IDC& dc, const TRectIG& body, const TileColours& colours) {
    // A missing value counts as 0 for choosing the dial, but the dial itself gets value_ as it is
    // and can tell a missing value from a real 0.
    if (dial_)
        return TRelojAnalogico::For(field, value_.value_or(0))
            ->Pinta(dc, body, value_, Str_Unidad_Campo(field), colours);
    std::string text(LabelValor.View());
    // This must come before tabs are turned into blanks, since the break prefers the last tab.
    // "41.38 N\t2.17 E" becomes two lines; with the tab gone, the last blank would cut before the
    // "E".
    if (field == CAMPO_Coordinates || field == CAMPO_MouseCoordinates) BreakBetweenCoordinates(text);
    std::ranges::replace(text, '\t', ' ');
    // An absent value shows as a faint dash instead of the marker kNoValue.
    const bool empty = text.empty() || text == kNoValue;
    if (empty) dc.SetTextColor(colours.Ink(0.3f));
    // Text with a line break starts from the smaller size, 16 instead of 28, and may run over
    // several lines.
    const bool lines = text.find('\n') != text.npos;
    PaintFittedText(dc, empty ? "–" : text.c_str(), body, lines ? kTextSize : kValueSize, true,
                    TextFormat::kMiddleVertical | (lines ? TextFormat::kBreakLines : 0));
}

void TFrame_Visor_Campo::Pinta_Brujula(IDC& dc, const TRectIG& body) {
    if (TDatosMovilMovingMap* mobile = Mobile())
        TBrujula(true).Pinta(dc, mobile->Rumbo_Aparente(), body.RectCuadradoInscrito());
}

// 0 points up, 90 to the right.
void TFrame_Visor_Campo::Pinta_Flecha_Goto(IDC& dc, const TRectIG& body, const TileColours& colours) {
    // Angles are in radians: each wing lies 2.55, about 146 degrees, away from the tip. The notch
    // is a share of the length, measured backwards from the centre.
    constexpr double kShareOfRoom = 2.4, kWingAngle = 2.55, kNotch = 0.45;
    // Without a value, a mobile or a destination the body stays empty, rather than showing an
    // arrow that points nowhere.
    if (!value_ || !Mobile() || !Mobile()->Wpt_Destino) return;
    const vector2D centre = body.Centro().vec2D();
    // Turns clockwise degrees from the top into counterclockwise radians from the right: 0 gives a
    // quarter turn, 90 gives 0, 180 gives minus a quarter. In a body of 120 by 60 the tip lies 60
    // / 2.4 = 25 pixels from the centre.
    const double length = std::min(body.Ancho(), body.Alto()) / kShareOfRoom,
                 angle = kQuarter * (1 - *value_ / kDegreesOfQuarter);
    // The corners go round the outline: tip, one wing, notch, other wing. In another order the
    // edges would cross.
    SmoothShapes(dc).Polygon(
        {AngToPoint(centre, angle, length), AngToPoint(centre, angle + kWingAngle, length),
         AngToPoint(centre, angle, -length * kNotch), AngToPoint(centre, angle - kWingAngle, length)},
        colours.foreground);
}

void TFrame_Visor_Campo::Pinta_Siguiente_Symbolo(IDC& dc, const TRectIG& body) {
    if (!LabelValor.strlen()) return;
    // The picture is read only when the file name changes, not at each paint. The name is stored
    // before reading, so a file that fails isn't tried again until another name comes; symbol_ is
    // then null and nothing is painted.
    if (!(symbolFile_ == LabelValor)) {
        symbolFile_ = LabelValor;
        symbol_ = std::make_unique<TDibIGformat>();
        if (DString error; !symbol_->Lee(TStringNomFitx(symbolFile_), error)) symbol_.reset();
    }
    Pinta_Foto(dc, symbol_.get(), body);
}

void TFrame_Visor_Campo::Pinta_Signpost(IDC& dc, const TRectIG& body) {
    constexpr int kMargin = 2, kFontSize = 16, kGap = 2;
    TRectIG room = body;
    room.Inflate(-kMargin, -kMargin);
    DString text = LabelValor;
    const int lanes = text.strchr('#');
    // Text that starts with one of these marks is drawn as a sign; other text is written as plain
    // wrapped lines.
    if (std::ranges::any_of(std::array{"@", "~", "#", "¬"},
                            [&](const char* mark) { return text.View().starts_with(mark); })) {
        // The lanes are painted before the text is cut, as they are the part from '#' on:
        // "~A2#a1B" gives "#a1B" to the lanes and leaves "~A2" for the sign.
        if (lanes >= 0) PaintLanes(dc, text.SubString(lanes), room), text = text.SubString(0, lanes);
        TSignPostPaint sign;
        sign.NewSignPost(dc, text, nullptr, kFontSize, true, 0, kGap);
        return sign.Pinta(dc, {room.left, room.top}, false, false, dc.text_color, 0, kGap);
    }
    dc.SetFont(PanelFont(true));
    dc.DrawTextA(LabelValor, room, TextFormat::kBreakLines);
}

// The winds come from these directions, clockwise from the bow.
void TFrame_Visor_Campo::Pinta_Vientos_Barco(IDC& dc, const TRectIG& body) {
    constexpr int kFrom = 20, kTo = 50, kLineHeight = 16;
    PaintInstrumentPicture(dc, "boat_wind.bmp", body.RectCuadradoInscrito());
    const vector2D centre = body.Centro().vec2D();
    SmoothShapes shapes(dc);
    const auto paint = [&](TEnumCampo speed, TEnumCampo direction, TColorIG colour, int top) {
        const TValCampo blows = ValueOf(speed), from = ValueOf(direction);
        dc.SetTextColor(colour);
        PaintFittedText(dc, blows.texto, {body.left, top, body.right, top + kLineHeight}, kTextSize, true,
                        TextFormat::kCenter);
        // The speed is written even when the direction is unknown; only the line is then left out.
        if (!Mobile() || !blows.texto.strlen() || from.texto == kNoValue) return;
        // The direction is in radians here. Straight from the bow, 0, becomes a quarter turn and
        // points up; a quarter turn becomes 0 and points right. The line runs from 20 to 50 pixels
        // from the centre.
        shapes.Line(AngToPoint(centre, kQuarter - from.valor, kFrom),
                    AngToPoint(centre, kQuarter - from.valor, kTo), colour, 3);
    };
    paint(CAMPO_LiveWindSpeed, CAMPO_SeaWindFromBow, kTrueWind, body.top);
    paint(CAMPO_SeaApparentWindSpeed, CAMPO_SeaApparentWindFromBow, kApparentWind, body.bottom - kLineHeight);
}
