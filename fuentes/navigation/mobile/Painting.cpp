// A mobile on the map, with the aids that are drawn around it.
#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "canvas/IDCcoord.h"
#include "canvas/NightInk.h"
#include "dem3d/objects/TObjeto3D.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/symbols/TCacheBMP.h"
#include "files/Warning_VarnoGPS.h"
#include "geo/projections/DateLine.h"
#include "navigation/mobile/MobileParts.h"
#include "settings/NightColours.h"
#include "tracks/painting/TDatosPintarTrack.h"

namespace {

// Flat and 3D painting part ways on this mode: the aids and the line on to the head are for the
// flat map only, the model for 3D only.
constexpr int kView3D = 2;  // the context's mode
// The first is 9600 hours, or 400 days, after which a friend isn't drawn at all. The second is ten
// minutes, after which a mobile other than the primary one loses its fix.
constexpr double kOldestFriend = 9600.0 * 3600, kSilentTooLong = 600;
constexpr int kIconSize = 32, kLeastWidthForLabel = 16, kLeastWidthForError = 20;
constexpr int kCrossSize = 25, kSelectionRadius = 15;
constexpr int kWithBackground = 5, kLabelFont = 2, kSelectedFontSize = 14;
constexpr int kNameWithTime = 2;  // "Add_Time_ActiveName"
constexpr int kDottedPen = 2;
// A circle at or above the first limit is left out, while a line above the second is cut short and
// keeps its direction.
constexpr double kLargestCircle = 10000, kLongestLine = 20000;  // pixels
constexpr int kWarningNoModel = 28001, kWarningNoIcon = 28002;

enum HeadingLine { HEADING_Pixels = 1, HEADING_Metres = 2, HEADING_Minutes = 3 };  // "Usar_Linea_Proa2"

// An absolute path is used as it stands, and another name is looked for inside movingmap.zip.
TStringNomFitx PreparaPathIconMovingMap(const char* name) {
    TStringNomFitx file = name;
    file.Anyade_Ext_sinohay("bmp");
    if (file.Path_Absoluto()) return file;
    return TCacheBMP::GetFitxZipSymbols("movingmap.zip") << file;
}

}  // namespace

// Lives for one call of Pinta. It holds references to the mobile and the canvas, and its place,
// pixel and scale hold for that moment only, so it must not be kept. Pinta fills the members by
// position, so their order matters.
class TDatosMovilMovingMap::Painter {
public:
    TDatosMovilMovingMap& m;
    IDCcoord& dc;
    const TPuntoCoord place;
    const vector2D at;   // its pixel
    const double scale;  // pixels a metre there

    void Pinta_Ultimo_Tramo();
    void Dibuja_Navegacion();
    void DibujaIconoMovil(bool selected, bool withName);
    void Aids();
    void Dibuja_Punto_Colision();
    void Dibuja_Viento();

private:
    bool Is3D() const { return dc.modo == kView3D; }
    bool IsBad();
    int Pinta_Bitmap_Girado(double angle);
    void Paint3D();
    void Label(bool selected, int width);
    void Rings();
    void Dibuja_Proa();
    void Dibuja_Radio_Giro();
    void Dibuja_Vectores_VelAcel();
    void Pinta_BMP_Extra(const char* name);

    vector2D Towards(double bearing) const;  // one pixel that way, as the map is turned and projected here
    void Line(const vector2D& from, const vector2D& to);
    void LineTo(const TPuntoCoord& target, const vector2D& there);  // whose pixel that is
    void Arrow(const vector2D& from, const vector2D& to, TColorIG colour, int width, int head);
    void Cross(const TPointIG& centre, TColorIG colour);
    // Callers give the radius without a sign, since a negative one would pass this test. A radius
    // that isn't a number fails it and draws nothing.
    void Ring(const vector2D& centre, double radius) {
        if (radius < kLargestCircle) dc.Circle(TPointIG(centre), float(radius));
    }
    int Scaled(double pixels) const { return int(pixels * dc.screen_scale); }
};

// Answers whether the mobile was drawn. Hora_Pintado is set even when it wasn't, but
// Punto_Pantalla only once the place has a usable pixel.
bool TDatosMovilMovingMap::Pinta(IDCcoord& dc, bool selected, bool withName) {
    Hora_Pintado = UltimoV().Temps;
    if (!IsVisible() || (Tipo_Movil == MOBILE_Friend && TiempoSinPaquete() > kOldestFriend)) return false;
    const TPuntoCoord place = Ultimo(true, SNAP_Both, true, dc.modo == kView3D);
    vector2D pixel;
    // The squared length stays below 1e16, so the pixel lies within 1e8 of the origin and fits an
    // int. The negated test also refuses a pixel that isn't a number.
    if (!dc.cvar(place, pixel) || !(pixel.norma2() < 1e16)) return false;
    Punto_Pantalla = TPointIG(pixel);
    // A selected or primary mobile goes on even when it is off the screen, as its lines and rings
    // may still reach into view. The others have a margin of 4 * 32 = 128 pixels.
    if (!selected && !EsPrimario() && !dc.Punto_Visible(Punto_Pantalla, 4 * kIconSize)) return false;

    Painter painter{*this, dc, place, pixel, dc.EscalaPuntY(Punto_Pantalla.y)};
    if (Wpt_Home) Wpt_Home->Pinta(dc);
    // The tracks and the navigation lines come before the icon, so that the icon lies on top of
    // them.
    painter.Pinta_Ultimo_Tramo();
    if (TDatosPintarTrack plain; Track_Extra) Track_Extra->Pinta(dc, plain);
    dc.Desactiva_Matrix4x4_OpenGL();
    painter.Dibuja_Navegacion();
    if (dc.modo != kView3D && (selected || IsOwnReceiver())) painter.Aids();
    painter.DibujaIconoMovil(selected, withName);
    painter.Dibuja_Punto_Colision();
    painter.Dibuja_Viento();
    return true;
}

void TDatosMovilMovingMap::Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* sels) {
    // Relies on the pixel that Pinta left in Punto_Pantalla, so it has to come after it.
    if (!sels || !sels->GetSelMask(this, -1) || !Activo || !Tiene_Posicion) return;
    dc.SetPen(TColoresIG::LtRed);
    dc.Circle(Punto_Pantalla, kSelectionRadius * dc.screen_scale);
}

// ---- Its icon

DString TDatosMovilMovingMap::GetIconName_2D() {
    const auto& live = Config->TiempoReal;
    // Only a mobile that isn't primary uses its own icon. The primary one takes the name from the
    // settings, and an empty name there ends in arrow.bmp.
    if (!EsPrimario() && Nom_Icono.strlen()) return Nom_Icono;
    const DString name =
        (Tipo_Movil == MOBILE_Player ? live.Nom_Bitmap_MovingMapAnim : live.Nom_Bitmap_MovingMap2).d_str();
    return name.strlen() ? name : DString("arrow.bmp");
}

void TDatosMovilMovingMap::Init_Bitmaps() {
    // The wanted name is remembered even if no file is found for it. GetIcon and DibujaIconoMovil
    // compare against it, so a missing icon is searched for once and not at each painting.
    Nom_Icono_Cargado = GetIconName_2D();
    const TStringNomFitx file = PreparaPathIconMovingMap(Nom_Icono_Cargado);
    Icono_2D = CacheBMP->Carga_DIB_searching(file, false);
    // The qualified call takes this class's own choice of name, so that a class that overrides it
    // still has an icon to fall back on.
    if (!Icono_2D)
        Icono_2D = CacheBMP->Carga_DIB_searching(
            PreparaPathIconMovingMap(TDatosMovilMovingMap::GetIconName_2D()), false);
    if (!Icono_2D) Warning_VarnoGPS(kWarningNoIcon, DString("Moving map icon not found: ") << file, 1);
}

TDibIG* TDatosMovilMovingMap::GetIcon(int& index, TStringNomFitx& file) {
    // Loads again only when the name has changed. The answer can be null, if neither search in
    // Init_Bitmaps found a picture.
    if (GetIconName_2D() != Nom_Icono_Cargado) Init_Bitmaps();
    index = -1;
    file = PreparaPathIconMovingMap(Nom_Icono_Cargado);
    return Icono_2D;
}

// A sender that has been silent for long has lost its fix.
bool TDatosMovilMovingMap::Painter::IsBad() {
    // More than a question: it alters the stored fix, which stays invalid until
    // LeeAtributosEntradasGPS puts a new one in its place. The comma makes both assignments depend
    // on the condition.
    if (m.HasFix() && !m.EsPrimario() && m.TiempoSinPaquete() > kSilentTooLong)
        m.Ultimo_Fix.Valido = false, m.Ultimo_Fix.Valor_Entero1 = 0;
    return !m.HasFix();
}

void TDatosMovilMovingMap::Painter::DibujaIconoMovil(bool selected, bool withName) {
    const bool bad = IsBad();
    // The yellow ring marks a received point, and is left out when the fix is bad.
    if (!bad && m.Punto_Recibido && Config->TiempoReal.MostrarPuntoRecibido) {
        dc.SetPen(TColoresIG::Yellow);
        Ring(at, Scaled(kCrossSize));
    }

    // In 3D and for the cross this stays at 32, which is enough for a label. A flat icon replaces
    // it with the width it was really painted at.
    int width = kIconSize;
    if (m.GetIconName_2D() != m.Nom_Icono_Cargado) m.Init_Bitmaps();
    if (Is3D()) {
        Paint3D();
    } else if (m.Icono_2D) {
        // Screen y grows downwards, hence the minus sign below: straight up, (0, -1), gives an
        // angle of 0, and to the right, (1, 0), gives a quarter turn. Icons that aren't turnable
        // stay upright.
        const vector2D ahead = Towards(m.Rumbo_Aparente());
        width = Pinta_Bitmap_Girado(m.Icono_2D->turnable ? std::atan2(ahead.x, -ahead.y) : 0);
    } else {
        // Without a picture the cross tells the state by its colour, so the error picture further
        // down isn't needed for it.
        const TColorIG colour = bad ? TColoresIG::LtRed : NightInk(dc, TColoresIG::Black);
        Cross(m.Punto_Pantalla, colour);
        dc.SetPen(colour);
        Ring(at, Scaled(kCrossSize));
    }
    // Small icons would vanish under the error picture or beside a label. With Cursor_Size 0.5 a
    // 32 pixel icon is 16 wide and gets neither; at 18 it would get the label alone.
    if (bad && (Is3D() || (m.Icono_2D && width > kLeastWidthForError))) Pinta_BMP_Extra("error.png");
    if (withName && width > kLeastWidthForLabel) Label(selected, width);
}

// Answers its width.
int TDatosMovilMovingMap::Painter::Pinta_Bitmap_Girado(double angle) {
    const TDibIGyMask& icon = *m.Icono_2D;
    // A DIB has a negative height when its rows are stored from the top down, so only its size
    // counts here.
    const TRectIG source(0, 0, icon.Width(), std::abs(icon.Height()));
    const double size = Config->TiempoReal.Cursor_Size;
    // If either side is over 32 the width becomes 32, otherwise it stays, and then the user's
    // factor applies. A 64 by 48 icon at 1.5 becomes 48 wide, a 24 by 24 icon at 1 stays 24. The
    // screen scale isn't in it yet, so callers compare it with unscaled limits.
    const int width =
        int((std::max(source.Ancho(), source.Alto()) > kIconSize ? kIconSize : source.Ancho()) * size);
    // An icon without width would divide by zero in the matrix below. The 0 also keeps the label
    // and the error picture away.
    if (width < 1 || source.Ancho() < 1) return 0;

    TRectIG upright;
    const TMatriz3RodAvd2 turn(m.Punto_Pantalla, source, float(angle),
                               float(Scaled(width)) / float(source.Ancho()), upright);
    // Makes room for the corners of a turned icon. A square of 32 turned by 45 degrees spans about
    // 45 pixels, and the box becomes 64. Height and width are swapped so that a long icon fits
    // after a quarter turn too.
    TRectIG bounds = upright;
    bounds.Inflate(upright.Alto() / 2, upright.Ancho() / 2);
    const TAdvStetchDIBitsData options{
        .flags = TAdvStetchDIBitsData::Transparent, .color = {}, .matriz = &turn};
    dc.StretchDIBits_Adv(bounds, source, icon, &options);
    return width;
}

void TDatosMovilMovingMap::Painter::Paint3D() {
    constexpr double kPixelsOfUnit = 3, kNearest = 10;
    constexpr int kLevel = 2;
    TStringNomFitx file;
    m.GetIconName_3D(file);
    // The model is kept between paintings and read again only when the file name changes. The name
    // is stored after a failed reading as well, so the warning comes once.
    if (!m.Objeto3D || m.Objeto3D->file != file) {
        m.Objeto3D = std::make_shared<TObjeto3D>();
        if (DString error; !m.Objeto3D->Lee(file, error)) Warning_VarnoGPS(kWarningNoModel, error, 1);
        m.Objeto3D->file = file;  // it isn't tried again
    }
    vector3D position;
    // The test of the scale also protects the division by it below. Nearer to the eye than
    // kNearest the model isn't painted at all.
    if (!dc.opengl || !(scale > 0) || !dc.Coord_a_Proy(place, position) ||
        distancia(position, dc.eye) < kNearest)
        return;
    // Noted before the level is set, so that the matrix is turned off afterwards only if the scene
    // wasn't in 3D already.
    const bool inScene = dc.modo3D;
    dc.Set_Z_Level_OpenGL(kLevel, 0);
    // A bearing runs clockwise from north, the model's angle the other way from east: north, 0,
    // becomes a quarter turn and east becomes 0. Dividing by the scale keeps the model the same
    // size at each zoom: at 0.5 pixels a metre one unit is 6 metres, which is 3 pixels.
    m.Objeto3D->Pinta(position, *dc.opengl, float(M_PI / 2 - m.Rumbo_Aparente()),
                      float(kPixelsOfUnit / scale * dc.screen_scale), m.Alabeo(),
                      1 / Config->_3D.Z_Proportion, 0);
    if (!inScene) dc.Desactiva_Matrix4x4_OpenGL();
}

void TDatosMovilMovingMap::Painter::Pinta_BMP_Extra(const char* name) {
    // A picture that can't be loaded is left out without a warning.
    if (const TDibIGyMask* picture = CacheBMP->Carga_DIB_symbols_internal(name))
        dc.Pinta_Icono_2D(m.Punto_Pantalla, *picture, false);
}

void TDatosMovilMovingMap::Painter::Label(bool selected, int width) {
    DString name;
    m.Nom__Elemento_InMap(name);
    // Without a name there is no label, and then a selected mobile doesn't show its last message
    // either.
    if (!name.strlen()) return;
    if (DString time; Config->TiempoReal.Add_Time_ActiveName == kNameWithTime) {
        TTempsLocal(m.UltimoV().Temps).A_str_Hora(time, true, true, true, false);
        name << "-" << time;
    }
    selected ? dc.SetFont("Arial", Scaled(kSelectedFontSize)) : dc.SetFontStock(kLabelFont);
    dc.SetBkMode(kWithBackground);
    dc.SetBkColor(selected ? TColoresIG::Yellow : TColoresIG::White);
    dc.SetTextColor(TColoresIG::Black);
    dc.SetTextAlign(0);
    if (selected) dc.ClearLabels();
    // Starts half an icon below the centre, just under the picture: a width of 32 at a screen
    // scale of 2 gives 32 pixels.
    const TPointIG corner = m.Punto_Pantalla + TPointIG(0, Scaled(width) / 2);
    dc.TextOut(corner, name);
    // The message goes one line lower, and the line height is that of the font chosen above.
    if (selected) dc.TextOut(corner.x, corner.y + dc.GetTextExtent("W").cy + 4, m.Ultimo_Mensaje);
}

// ---- Lines

vector2D TDatosMovilMovingMap::Painter::Towards(double bearing) const {
    // The direction is measured and not calculated: a point some 20 pixels ahead is projected, and
    // the difference is brought to length one. At 0.1 pixels a metre the step is 200 metres; at 4
    // it would be 5 and is raised to 10.
    constexpr double kStepPixels = 20;
    TPuntoCoord ahead;
    vector2D pixel;
    Calcula_Punto_con_Rumbo_y_Dist(place, ahead, bearing, std::clamp(kStepPixels / scale, 10.0, 10000.0));
    // At the same height, so that a difference in altitude doesn't bend the direction when it is
    // projected.
    ahead.alt = place.alt;
    // If the point can't be projected or falls on the same pixel, straight up is the answer, so
    // callers get a direction of length one in either case.
    if (!dc.cvar(CountedFrom(ahead, place.lon), pixel) || !((pixel - at).norma2() > 0)) return {0, -1};
    return (pixel - at) * (1 / std::sqrt((pixel - at).norma2()));
}

void TDatosMovilMovingMap::Painter::Line(const vector2D& from, const vector2D& to) {
    // Only the far end moves: a line of 80000 pixels is multiplied by 0.25 and ends at 20000. A
    // length of zero never reaches the division.
    const double length = std::sqrt((to - from).norma2());
    const vector2D end = length > kLongestLine ? from + (to - from) * (kLongestLine / length) : to;
    const TPointIG points[] = {TPointIG(from), TPointIG(end)};
    dc.Polyline(points, 2, nullptr, dc.pen_width, true);
}

// In two parts where the map ends at the 180th meridian.
void TDatosMovilMovingMap::Painter::LineTo(const TPuntoCoord& target, const vector2D& there) {
    if (!CrossesDateLine(place, target)) return Line(at, there);
    // The first point is on the mobile's side of the meridian and the second on the target's. Each
    // part is drawn between pixels of its own side, otherwise a line would run across the whole
    // map.
    const auto [end, start] = DateLineCrossing(place, target);
    vector2D leaves, returns;
    if (!dc.cvar(end, leaves) || !dc.cvar(start, returns)) return;
    Line(at, leaves), Line(returns, there);
}

void TDatosMovilMovingMap::Painter::Arrow(const vector2D& from, const vector2D& to, TColorIG colour,
                                          int width, int head) {
    // Also keeps a length of zero out of the division below.
    if (!((to - from).norma() > 1)) return;
    // For a head of 10 the barbs start 10 pixels back from the tip and 5 to either side. The loop
    // draws the shaft and both barbs, all ending at the tip.
    const vector2D back = (from - to) * (Scaled(head) / (to - from).norma()), aside(-back.y / 2, back.x / 2);
    dc.SetPen(colour, Scaled(width));
    for (const vector2D& end : {from, to + back + aside, to + back - aside}) Line(end, to);
}

void TDatosMovilMovingMap::Painter::Cross(const TPointIG& centre, TColorIG colour) {
    // The white cross is thinner and 5 pixels smaller, so the colour stays visible around it as an
    // edge.
    dc.SetPen(colour, Scaled(7));
    dc.Cruz(centre, Scaled(kCrossSize));
    dc.SetPen(TColoresIG::White, Scaled(3));
    dc.Cruz(centre, Scaled(kCrossSize - 5));
}

// What has been recorded since the whole track was last painted, and on to where it is now.
void TDatosMovilMovingMap::Painter::Pinta_Ultimo_Tramo() {
    TVolGPS* const track = m.Track_Grabacion;
    TDatosPintarTrack request{
        .guardar_pantalla = false, .con_iconos = false, .antialias = Config->Mapa.AntiAliasing};
    // The order matters: the precalculation and the use of the last point below need a track that
    // has points.
    if (!track || !track->bits.visible || !track->NumeroPuntos() || !track->PreCalculosPintar(request))
        return;
    const int last = track->NumeroPuntos() - 1;
    if (track->indice_pintado < last) {
        // Starts at the last painted point and not after it, so that the new piece joins the old
        // one: painted up to 40 with 45 as the last, it runs from 40 to 45. An index of -1 starts
        // at 0.
        request.inicio = std::max<double>(request.inicio, std::max(track->indice_pintado, 0));
        if (request.fin < 0) request.fin = last;
        track->Pinta(dc, request);
    }

    vector2D end;
    // From here on it is the line between the last recorded point and the mobile itself, which an
    // interrupted recording doesn't get.
    if (!m.head_ || m.interrupted_ || Is3D() || !dc.cvar(track->puntos[last].Coord, end)) return;
    // A section's own colour goes before that of the track.
    const TDatosTramoTrack* const section = track->puntos[track->Punto_Inicio_Tramo(last)].DatosTramo();
    dc.SetPen(section && section->Color != kNoColour ? section->Color : track->color,
              track->Espesor_Punto(dc, last, request));
    LineTo(track->puntos[last].Coord, end);
}

void TDatosMovilMovingMap::Painter::Dibuja_Navegacion() {
    constexpr double kShortestLine = 10, kPointerLength = 20;
    if (!m.Wpt_Destino) return;
    const TPuntoCoord& target = m.Wpt_Destino->Coord;
    vector2D there;
    // A target that can't be projected still gets a line, 20000 pixels long in the direction of
    // its bearing.
    if (!dc.cvar(target, there)) there = at + Towards(Demora_Coords(place, target, false)) * kLongestLine;
    // On a road route the straight line is left out, as it is within 10 pixels of the target,
    // counted across plus down.
    if (!(m.Ruta_Nav && m.Ruta_Nav->EsRutaOnRoad()) &&
        std::abs(there.x - at.x) + std::abs(there.y - at.y) > kShortestLine) {
        // "colour,width,style,kind,colour of the middle"
        const DString pen =
            (m.Cuenta_Fuera_Ruta ? Config->Colores.PenLineToWptOutErr : Config->Colores.PenLineToWptOut)
                .d_str();
        const TPalabrasStr words(pen, ",");
        // At least 2, so that half of it still leaves a width of 1 for the line in the middle.
        const int width = std::max(std::atoi(words[1]), 2);
        dc.SetPen(uint32_t(DString(words[0]).atoi()), Scaled(width));
        LineTo(target, there);
        // The same line again at half the width, which leaves the first colour as a border.
        dc.SetPen(uint32_t(DString(words[4]).atoi()), Scaled(width / 2));
        LineTo(target, there);
    }
    // Measured from the mobile's centre: 20 + 16 = 36 pixels, of which 20 stand out beyond an icon
    // of 32.
    if (const TBaliza* after = Registro.EsVarnoGPS_Ulsen() ? m.WaypointAhead(1) : nullptr)
        Arrow(
            at,
            at + Towards(Demora_Coords(place, after->Coord, false)) * Scaled(kPointerLength + kIconSize / 2),
            TColoresIG::Gray, 2, 10);
}

// ---- The aids of the flat view

void TDatosMovilMovingMap::Painter::Aids() {
    const auto& live = Config->TiempoReal;
    // The rings, the turning circle, the elastic line and the heading line all use this pen
    // without setting one. Dibuja_Proa may leave a dotted pen behind, so it comes after the
    // others, and the arrows that follow choose their own.
    const auto usePen = [&] {
        dc.SetPen(
            NightColours() ? TColoresIG::White : TColorIG(uint32_t(int(live.Color_Lineas_Aux_MovingMap))),
            Scaled(live.Grosor_Lineas_Aux_MovingMap));
    };
    usePen();
    Rings();
    Dibuja_Radio_Giro();
    if (live.Elastic_Line && m.mousePlace.Rellenado()) Line(at, m.Punto_Elastico.vec2D());
    Dibuja_Proa();
    Dibuja_Vectores_VelAcel();
}

void TDatosMovilMovingMap::Painter::Rings() {
    constexpr int kMostRings = 100;
    const auto& live = Config->TiempoReal;
    bool fixedIsFree = true;
    for (int i = 1;
         live.Usar_Anillo_Variable2 && i <= std::min<int>(live.Numero_Anillos_Variable2, kMostRings); i++) {
        const double radius = i * double(live.Radio_Anillo_Variable2);
        // The fixed ring is left out if a variable one lies within a metre of it. With variable
        // rings each 500 metres and a fixed one at 1000, the second ring already stands there.
        fixedIsFree &= std::abs(radius - live.Radio_Anillo_Fijo2) >= 1;
        Ring(at, radius * scale);
    }
    if (fixedIsFree && live.Usar_Anillo_Fijo2 && live.Radio_Anillo_Fijo2 >= 1)
        Ring(at, live.Radio_Anillo_Fijo2 * scale);
}

void TDatosMovilMovingMap::Painter::Dibuja_Proa() {
    constexpr double kUsualLength = 2000;
    const auto& live = Config->TiempoReal;
    const int mode = live.Usar_Linea_Proa2;
    if (m.Tipo_Movil == MOBILE_Friend) return;
    // The length in pixels: 2 minutes at a speed of 50 and 0.1 pixels a metre give 2 * 60 * 50 *
    // 0.1 = 600. With no mode set the usual length serves only the parallels.
    const double length = mode == HEADING_Minutes  ? live.Tiempo_Linea_Proa * 60 * m.Velocidad * scale
                          : mode == HEADING_Metres ? live.Distancia_Linea_Proa * scale
                          : mode == HEADING_Pixels ? double(live.Pixels_Linea_Proa)
                                                   : kUsualLength;
    const vector2D ahead = Towards(m.Rumbo_Real) * length;
    if (mode) {
        Line(at, at + ahead);
        // Keeps the end of the line as a place on the map, taken from the full length even where
        // Line cuts the drawing short.
        dc.cvar_inv(at + ahead, m.Fin_Linea_Proa);
    }
    // Parallels to the heading line that touch the fixed ring on both sides. They don't depend on
    // the mode, but they need that ring to be in use and small enough to be drawn.
    if (const double half = live.Radio_Anillo_Fijo2;
        live.Usar_Anillo_Fijo2 && live.Usar_Paralelas_Proa2 && half > 0.5 && half * scale < kLargestCircle)
        for (const double side : {-kRightAngle, kRightAngle}) {
            const vector2D start = at + Towards(m.Rumbo_Real + side) * (half * scale);
            Line(start, start + ahead);
        }
    // A negative Rumbo_Proa means there is no such heading to draw.
    if (!mode || m.Rumbo_Proa < 0) return;
    dc.SetPen(NightInk(dc, TColoresIG::Black), 1, kDottedPen);
    Line(at, at + Towards(m.Rumbo_Proa) * length);
}

void TDatosMovilMovingMap::Painter::Dibuja_Radio_Giro() {
    if (!Config->TiempoReal.Mostrar_Radio_Giro2 || m.Velocidad <= 1) return;
    m.Modo_Vuelo = true;
    // The sign chooses the side: -300 metres at 0.1 pixels a metre puts the centre 30 pixels to
    // the left, and the circles get radii of 30 and 29. The second one thickens the line inwards.
    const double radius = m.Radios_Giro[0] * scale;  // to the right
    if (!(std::abs(radius) > 1 && std::abs(radius) < kLargestCircle)) return;
    const vector2D centre = at + Towards(m.Rumbo_Real + kRightAngle) * radius;
    Ring(centre, std::abs(radius));
    Ring(centre, std::abs(radius) - 1);
}

void TDatosMovilMovingMap::Painter::Dibuja_Vectores_VelAcel() {
    constexpr double kPixelsPerSpeed = 4, kPixelsPerAcceleration = 50, kLeastAcceleration = 0.2,
                     kWildAcceleration = 200;
    constexpr int kHead = 8;
    if (!Config->TiempoReal.Mostrar_Vectores_Vel_Accel) return;
    m.Modo_Vuelo = true;
    const vector2D ahead = Towards(m.Rumbo_Real), right = Towards(m.Rumbo_Real + kRightAngle);
    // Four pixels for each unit of speed, so 30 gives an arrow of 120.
    if (m.Velocidad > 2)
        Arrow(at, at + ahead * (kPixelsPerSpeed * m.Velocidad), TColoresIG::LtCyan, 2, kHead);
    // A negative value turns the arrow round, to the back or to the left: -1.5 ahead gives 75
    // pixels backwards. Values up to 0.2 are too small to show, and those from 200 up are left out
    // as wild.
    for (const auto& [way, size] : {std::pair(ahead, m.Acel_Longitudinal), std::pair(right, m.Acel_Lateral)})
        if (std::abs(size) > kLeastAcceleration && std::abs(size) < kWildAcceleration)
            Arrow(at, at + way * (kPixelsPerAcceleration * size), TColoresIG::LtRed, 2, kHead);
}

// ---- For pilots

void TDatosMovilMovingMap::Painter::Dibuja_Punto_Colision() {
    TPointIG there;
    // The point must be valid, filled in and projectable, or nothing is drawn. If its picture is
    // missing, a cross takes its place.
    if (!m.Corte_DEM.valid || !m.Corte_DEM.groundPoint.Rellenado() ||
        !dc.cvar(m.Corte_DEM.groundPoint, there))
        return;
    if (const TDibIGyMask* marker = CacheBMP->Carga_DIB_symbols_internal("colision.bmp"))
        dc.Pinta_Icono_2D(there, *marker, false);
    else
        Cross(there, NightInk(dc, TColoresIG::Black));
}

void TDatosMovilMovingMap::Painter::Dibuja_Viento() {
    constexpr double kGap = 20, kPixelsPerSpeed = 16;
    constexpr int kHead = 16;
    if (!Registro.EsVarnoGPS_Ulsen() || !Config->TiempoReal.View_Wind_Arrow || !(m.Viento_Movil_Vel > 1))
        return;
    // The arrow lies on the side the wind comes from and points at the mobile. A wind of 5 starts
    // it 20 + 16 * 5 = 100 pixels away, and the tip stops at 20, clear of the icon.
    const vector2D upwind = Towards(m.Viento_Movil_Dir);
    const vector2D tail = at + upwind * Scaled(kGap + kPixelsPerSpeed * m.Viento_Movil_Vel),
                   tip = at + upwind * Scaled(kGap);
    // Black at double width first, so that the light arrow has a dark edge on any map.
    Arrow(tail, tip, TColoresIG::Black, 6, kHead);
    Arrow(tail, tip, TColoresIG::LtCyan, 3, kHead);
}
