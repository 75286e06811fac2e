// How one waypoint looks: on the map, in hints, in lists and on paper.
#include <numbers>
#include <unordered_map>

#include "base/DecimalMark.h"
#include "base/Platform.h"
#include "canvas/IDCcoord.h"
#include "canvas/NightInk.h"
#include "canvas/PlainGround.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/GroundHeights.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/markup/HtmlText.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "geo/projections/DateLine.h"
#include "settings/TConfig.h"
#include "waypoints/PinnedSymbols.h"
#include "waypoints/TBaliza.h"
#include "waypoints/WaypointTools.h"

namespace {

// Works out where the symbol, background and label of a waypoint lie, and draws them. LayOut
// measures without drawing, and painting, hit tests, hints and MarkAround start from its Layout,
// so that what is clicked agrees with what is seen. On the map, Pinta asks PlaceShown for the
// place and hands the pixel to Pinta2w. PaintNames places the labels of many waypoints together so
// that they keep clear of each other, and leaves the sides it chose in sidesOfMovedNames, where
// later layouts find them. The last methods write waypoints into lists and onto paper.
constexpr int kLargestSymbol = 32, kMissingSymbol = 16, kSymbolMargin = 4, kLabelFrame = 2;
constexpr int kTransparentText = 4, kSeveralLines = 0x10, kNoAmpersand = 0x800;
constexpr int kSmallStockFont = 2, kFlagTreeIcon = 19;

// Where the pieces of a waypoint lie on the screen.
struct Layout {
    // Both are middles, not corners. They begin at the pixel of the waypoint, and a pin lifts them
    // above it by different amounts.
    TPointIG symbolAt, backgroundAt;
    const TDibIGyMask* background = nullptr;
    bool joined = false;  // the background holds the symbol
    bool symbolShown = false;
    int size = 0;  // of the symbol, before scaling
    int gap = 0;   // between its middle and the label
    TRectIG symbolBox, labelBox;
    // Empty when there is nothing to write; labelBox has then not been worked out.
    DString label;
};

// The left and top edges belong to the box, the right and bottom ones do not: a box from 0 to 10
// takes 0 to 9, and a box without width takes nothing.
bool Inside(const TRectIG& r, const TPointIG& p) {
    return p.x >= r.left && p.x < r.right && p.y >= r.top && p.y < r.bottom;
}

// The limit is compared after the conversion, so it is 10 of the user's units. Beyond it the
// number is rounded, 12.6 to 13 and -12.5 to -13; up to it the value keeps its fraction.
DString Obten_String_Altura(const TBaliza& w) {
    constexpr double kWholeFrom = 10;
    const double altitude = Unidades.Convierte_a_Usuario(w.Coord.alt, MAG_Altitude);
    DString text;
    std::abs(altitude) > kWholeFrom ? text << int(std::lround(altitude)) : text << altitude;
    return WithDecimalMark(text) << " " << Unidades.Nombre_Unidad_Mag(MAG_Altitude);
}

// `name` and `description` can only take parts away: each also needs its bit in Modo. Altitude and
// web address do not depend on them, so a label asked for without its description can still have
// several lines.
DString LabelText(const TBaliza& w, bool name, bool description) {
    DString text;
    // The separator is written only behind earlier text. A label whose name is hidden therefore
    // does not begin with blanks or an empty line.
    const auto add = [&](const char* separator, const char* piece) {
        if (*piece) text << (text.strlen() ? separator : "") << piece;
    };
    const bool named = name && w.Modo.Shows(ShowName);
    if (named) add("", w.nombre);
    if (w.Modo.Shows(ShowAltitude) && w.HasAltitude()) add("  ", Obten_String_Altura(w));
    // A description equal to the name is dropped only if the name has really been written;
    // otherwise it would be lost altogether.
    if (description && w.Modo.Shows(ShowDescription))
        if (const DString details = TextOfHtml(w.GetSubString(TBaliza::Description));
            !(named && w.nombre == details))
            add("\r\n", details);
    if (w.Modo.Shows(ShowUrl)) add("\r\n", w.GetURL());
    return text;
}

// The box is as wide as the widest line and as high as all lines together. "ab\r\ncd" is measured
// as "ab" and "cd", as the \r at the end of a line is not counted.
TSizeIG LabelSize(IDC& dc, const DString& text) {
    TSizeIG size;
    for (const auto words : std::views::split(text.View(), '\n')) {
        const std::string_view line(words.begin(), words.end());
        // An empty line is measured as a blank, and the count is kept at 1 or more, so that such a
        // line still adds its height.
        const TSizeIG extent = dc.GetTextExtent(line.empty() ? " " : line.data(),
                                                std::max(1, int(line.size()) - line.ends_with('\r')));
        size = {std::max(size.cx, extent.cx), size.cy + extent.cy};
    }
    return size;
}

// Starts with the box centred on `at` and then moves it along one axis, leaving `gap` pixels free.
// With `at` 100,100, a box of 40 by 10 and a gap of 12, the left edge comes to 112 on the right
// side and to 48 on the left, with the top at 95 in both cases. A value that matches none of the
// tests is treated as right.
TRectIG Posiciona_Rect_Texto(unsigned position, const TPointIG& at, const TSizeIG& box, int gap) {
    if (position == TextDefault) position = Config->Balizas.TextPos.GetValor();
    TPointIG corner(at.x - box.cx / 2, at.y - box.cy / 2);
    if (position == TextAbove)
        corner.y = at.y - gap - box.cy;
    else if (position == TextBelow)
        corner.y = at.y + gap;
    else if (position == TextLeft)
        corner.x = at.x - gap - box.cx;
    else if (position != TextCentred)
        corner.x = at.x + gap;
    return {corner, box};
}

// A pin stands on the place with its tip, and holds the symbol in its head.
void Calc_Pinta_SelecSenyal_2D(TBaliza& w, float scale, int selection, Layout& l) {
    // Has to come first: it loads w.Icono, which is used below wherever `pictured` is true.
    const bool pictured = w.Verifica_Carga_DIB();
    const unsigned style = w.Modo.FondoSimbolo == BackgroundDefault
                               ? unsigned(Config->Balizas.WptBackgroundMode.GetValor())
                               : w.Modo.FondoSimbolo;
    const bool pin = pictured && style == BackgroundPin;
    l.background = CacheBMP->Carga_DIB_BkWpt(selection, pin, pictured && style != BackgroundNone);
    l.size = pictured ? w.Icono->Width() : kMissingSymbol;
    if (l.background && pictured) {
        // A bitmap stored from the top down has a negative height, hence std::abs.
        const int width = l.background->Width(), height = std::abs(l.background->Height());
        // The head is taken as a circle as wide as the picture, at its top. For a pin of 32 by 48
        // at scale 1 the symbol goes up by 48 - 16 = 32, into the middle of the head, and the
        // background by 24, which puts its lower edge on the place. A picture that is not higher
        // than wide stays centred.
        if (pin && width < height) {
            l.symbolAt.y -= int((height - width / 2) * scale);
            l.backgroundAt.y -= int(height / 2 * scale);
        }
        l.size = std::max(l.size, width);
        // If no joined picture can be had, background and symbol stay separate and are painted one
        // after the other. `joined` tells Pinta2w not to paint the symbol a second time.
        if (const TDibIGyMask* both = pin ? PinnedSymbol(*l.background, *w.Icono) : nullptr) {
            l.background = both;
            l.joined = true;
        }
    }
    // From here on boxes and distances count with 32 at most, however large the pictures are.
    l.size = std::min(l.size, kLargestSymbol);
}

// Where names stand that had no room on their own side, as they were last painted. The mark of a selected
// waypoint lies over that picture. The keys are only compared: one may be gone. Main thread only.
std::unordered_map<const TBaliza*, unsigned> sidesOfMovedNames;

// The ground below the waypoints that 3D views have shown. To ask for thousands in each picture would keep a
// large model reading. Here, too, the keys are only compared.
struct KnownGround {
    int32_t lon, lat;
    unsigned due;  // tick from which it is asked again, as not all was read; 0: never
    float altitude;
};
std::unordered_map<const TBaliza*, KnownGround> knownGround;
// The height server and the count of changes for which knownGround was filled. If either differs,
// the whole table is dropped.
std::pair<const TAltServer*, unsigned> modelsOfKnownGround;

// Asks the server only for a waypoint that is new, has moved or is due again. A failure is kept as
// NaN, so a place without data is not asked for in each picture either.
float GroundBelow(const TBaliza& w, TAltServer& heights) {  // NaN: not known
    const std::pair<const TAltServer*, unsigned> models(&heights, GroundHeights::Changes());
    if (std::exchange(modelsOfKnownGround, models) != models) knownGround.clear();
    const auto [at, isNew] = knownGround.try_emplace(&w);
    KnownGround& known = at->second;
    const bool moved = known.lon != w.Coord.lon || known.lat != w.Coord.lat;
    // A new entry starts with zeros and would look unmoved for a waypoint at 0,0; isNew is needed
    // to tell the two apart.
    if (!isNew && !moved && !(known.due && GetTickCountAdv() >= known.due)) return known.altitude;
    // The server fills in a copy, so the altitude of the waypoint itself stays as it was.
    TPuntoCoord ground = w.Coord;
    int pending = 0;
    const bool found = heights.FillAltsCoord(ground, pending);
    // As long as parts are pending, even a height that was found is provisional and gets a time
    // for the next try.
    known = {w.Coord.lon, w.Coord.lat, pending > 0 ? GetTickCountAdv() + kGroundRetryMs : 0,
             found ? ground.alt : NAN};
    return known.altitude;
}

// The names in the picture, by the number of their label, as long as that is the same. Main thread only.
struct WrittenName {
    const TBaliza* waypoint;  // only compared
    DString text;
    TPointIG at;
    TRectIG box;
};
std::vector<WrittenName> writtenNames;

// Which another list has written there: that of a file may hold what a route was made from.
const WrittenName* NameThere(const IDC& dc, const DString& text, const TPointIG& at) {
    constexpr int kOnePlace = 2;  // pixels
    // The two lists can differ in length, so only the numbers they share are compared. An entry
    // left from an earlier picture counts only if the label of that number has the very same box,
    // and text and place must agree as well.
    for (int i = std::min(int(writtenNames.size()), dc.labels.Numero()); i-- > 0;)
        if (const WrittenName& name = writtenNames[size_t(i)];
            name.text == text && name.box == dc.labels[i] && DistanciaTx(name.at, at) <= kOnePlace)
            return &name;
    return nullptr;
}

// The side that PaintNames chose goes before the waypoint's own setting. What comes back may still
// be TextDefault, which Posiciona_Rect_Texto resolves.
unsigned SideOfName(const TBaliza& w) {
    const auto moved = sidesOfMovedNames.find(&w);
    return moved == sidesOfMovedNames.end() ? w.Modo.PosTexto : moved->second;
}

// Paints nothing, but may load the symbol and sets the font of dc. The symbol has to come before
// the label, because the label is placed from symbolAt and from the size found there.
Layout LayOut(TBaliza& w, IDCcoord& dc, const TPointIG& at, bool name, bool description, int selection) {
    Layout l;
    l.symbolAt = l.backgroundAt = at;
    l.symbolShown = w.Modo.Shows(ShowSymbol);
    const float scale = dc.screen_scale * Config->Balizas.Wpt_Icon_Scale;
    if (l.symbolShown) Calc_Pinta_SelecSenyal_2D(w, scale, selection, l);
    // Half the side of the symbol's box: a size of 32 at scale 1 gives (32 + 4) / 2 = 18. Without
    // a symbol the size is 0, which leaves 2.
    const int gap = int((l.size + kSymbolMargin) * scale / 2);
    // The box of a raised symbol is drawn down to the place itself, so that the shaft of a pin can
    // be hit too. The 1 is there because Inside leaves out the bottom edge.
    if (l.symbolShown)
        l.symbolBox = {l.symbolAt.x - gap, l.symbolAt.y - gap, l.symbolAt.x + gap,
                       std::max(l.symbolAt.y + gap, at.y + 1)};
    if (name || description) l.label = LabelText(w, name, description);
    if (!l.label.strlen()) return l;
    // LabelSize asks dc for the extents, so the font must be set before it.
    w.SetFont(dc);
    TSizeIG box = LabelSize(dc, l.label);
    // Room for the frame of a selected label. PaintLabel takes the same width off again before it
    // writes, so both must use kLabelFrame.
    if (selection) box = {box.cx + 2 * kLabelFrame, box.cy + 2 * kLabelFrame};
    l.gap = gap + int(dc.screen_scale);
    // Without a symbol the label takes its place and is centred on it, whatever side is set.
    l.labelBox = Posiciona_Rect_Texto(l.symbolShown ? SideOfName(w) : TextCentred, l.symbolAt, box, l.gap);
    return l;
}

// Must run before the symbol is painted, as it would otherwise cover it. The rings and the dot are
// only drawn when there is no background picture, and Selected goes before Pointed.
void Pinta_SelectOver(IDCcoord& dc, int selection, const Layout& l) {
    constexpr std::pair<int, TColorIG> kRings[] = {
        {10, TColoresIG::Black}, {12, TColoresIG::White}, {14, TColoresIG::Black}, {16, TColoresIG::White}};
    constexpr int kPointedRadius = 5;
    if (l.background) {
        dc.Pinta_Icono_2D(l.backgroundAt, *l.background, false, l.size);
    } else if (selection & TBaliza::Selected) {
        for (const auto& [radius, colour] : kRings) {
            dc.SetPen(colour);
            dc.Circle(l.backgroundAt, radius * dc.screen_scale);
        }
    } else if (selection & TBaliza::Pointed) {
        dc.SetBrush(TColoresIG::LtRed);
        dc.CircleSolid(l.backgroundAt, kPointedRadius * dc.screen_scale);
    }
}

void Pinta_Icono(const TBaliza& w, IDCcoord& dc, const TPointIG& at) {
    constexpr int kCrossArm = 3;
    if (w.Icono) {
        dc.Pinta_Icono_2D(at, *w.Icono, true);  // the pictures of turns are made for larger fields
    } else {
        dc.SetPen(NightInk(dc, w.TextColour()));
        dc.Cruz(at, int(kCrossArm * dc.screen_scale));
    }
}

// Works in layers: plate, text, frame. An alarm overrides the waypoint's own colours, and being a
// bit of `selection` it also brings the plate and the frame.
void PaintLabel(const TBaliza& w, IDC& dc, int selection, const Layout& l) {
    constexpr TColorIG kLightFrame = 0xCDCDCD, kDarkFrame = 0x6F6F6F;
    constexpr int kMiddleGrey = 128;
    const bool alarmed = selection & TBaliza::Alarmed;
    const TColorIG ink = alarmed              ? TColoresIG::White
                         : w.Modo.FondoTransp ? NightTextInk(dc, w.TextColour())
                                              : w.TextColour();
    const TColorIG paper = alarmed              ? TColoresIG::LtRed
                           : w.Modo.FondoTransp ? ink.OppositeBW()
                                                : w.BackgroundColour();
    TRectIG textBox = l.labelBox;
    // Any selection gets a plate, even where the text is otherwise transparent; the outline
    // further down is then left out.
    if (selection || !w.Modo.FondoTransp) {
        dc.SetPen(paper);
        dc.SetBrush(paper);
        dc.Rectangle(l.labelBox);
    }
    if (selection) textBox.Inflate(-kLabelFrame, -kLabelFrame);
    dc.SetBkColor(paper);
    dc.SetBkMode(kTransparentText);
    dc.SetTextAlign(0);
    const auto write = [&](const TColorIG& colour, int dx, int dy) {
        TRectIG box = textBox;
        box.Desplaza(dx, dy);
        dc.SetTextColor(colour);
        dc.DrawTextA(l.label, box, kSeveralLines | kNoAmpersand);
    };
    if (!selection && w.Modo.FondoTransp)  // so that it can be read on every map
        for (const int side : {-1, 1}) write(paper, side, 0), write(paper, 0, side);
    write(ink, 0, 0);
    if (!selection) return;
    // The frame contrasts with the plate: light on paper whose grey is below 128, dark on the
    // rest.
    dc.SetPen(paper.MediaGrisQuick() < kMiddleGrey ? kLightFrame : kDarkFrame);
    dc.Rectangle_Vacio(l.labelBox);
}

// Draws the circle as a polygon on the ground, from points at the true distance, so it follows the
// projection. A radius of up to 4 pixels is left out.
void Pinta_Radio(const TBaliza& w, IDCcoord& dc) {
    constexpr double kLeastPixels = 4, kFewestSides = 24, kMostSides = 2500;
    const double metres = w.Radio.AsFloat(), pixels = dc.Escala() * metres;
    if (pixels <= kLeastPixels) return;
    // One side for every two pixels of radius, within limits: 300 pixels give 150 sides, and 10
    // pixels still give 24.
    const int sides = int(std::clamp(pixels / 2, kFewestSides, kMostSides));
    std::vector<TPointIG> ring;
    // Runs one step beyond the last side. Through i % sides that step has bearing 0 again, so the
    // ring closes exactly on its first point.
    for (int i = 0; i <= sides; i++) {
        TPuntoCoord edge;
        Calcula_Punto_con_Rumbo_y_Dist(w.Coord, edge, 2 * std::numbers::pi * (i % sides) / sides, metres);
        // A point that cannot be projected is skipped, and a straight line then joins its
        // neighbours.
        if (TPointIG pixel; dc.cvar(CountedFrom(edge, w.Coord.lon), pixel)) ring.push_back(pixel);
    }
    dc.SetPen(Config->Balizas.Circle_Color.GetValor(),
              int(Config->Balizas.Circle_Thinkness * dc.screen_scale));
    dc.Polyline(ring.data(), int(ring.size()), nullptr, 1, dc.anti_aliasing);
}

// Tries the general search first and then the bare file name in the folder of the owner's file.
// That needs an owner with an absolute path; otherwise the answer is null.
TDibIGyMask* FindSymbol(const TStringNomFitx& name, const TElementoGPS* owner) {
    if (TDibIGyMask* found = CacheBMP->Carga_DIB_searching(name, false)) return found;
    if (!owner || !owner->nombre.Path_Absoluto()) return nullptr;
    TStringNomFitx beside = name.nom_fitx_ext();
    beside.Set_Path_del_Fitx(owner->nombre);
    return CacheBMP->Carga_DIB_nomfitx(beside, false, false);
}

// The joined picture is kept in the cache under the symbol's name and SubCodigo, so it is made
// once and waypoints alike in both share it.
TDibIGyMask* WithOverlay(const TBaliza& w, TDibIGyMask* symbol) {
    DString joined = w.GetSubString(TBaliza::Symbol);
    joined << "_" << w.SubCodigo;
    if (TDibIGyMask* known = CacheBMP->Carga_DIB_short(joined)) return known;
    // Starting from the symbol's own file name and changing only the stem makes the search begin
    // in the same folder with the same extension.
    TStringNomFitx name = symbol->nom_fitx;
    name.Set_nom_fitx_sinext(TStringNomFitx(w.GetSubString(TBaliza::Overlay)).nom_fitx_sinext());
    TDibIGyMask* overlay = CacheBMP->Carga_DIB_searching(name, false);
    // Pictures of different size cannot be laid over each other pixel by pixel; the plain symbol
    // is used instead.
    if (!overlay || overlay->Size() != symbol->Size()) return symbol;
    // The symbol belongs to the cache and is shared, so the overlay is blended into a copy.
    TDibIGyMask both = *symbol;
    both.BitBltAlpha(*overlay);
    return CacheBMP->Carga_DIB_TDibIG(joined, both);
}

// A key that is not registered gives an empty text, which AddDepths treats as no value.
DString RegisteredText(TBaliza& w, const char* key) {
    TValCampo value;
    TParamsRetValCampo how;
    const TEnumCampo field = BuscaCampoRegistrado(key);
    if (field != CAMPO_None) w.Retorna_Val_Campo_Global2(field, value, how);
    return value.texto;
}

void AddDepths(TBaliza& w, DString& hint) {
    const DString from = RegisteredText(w, "EXT/navionics:POI/DRVAL1"),
                  to = RegisteredText(w, "EXT/navionics:POI/DRVAL2");
    // A range needs both ends: 5 and 10 give " [5...10]", while one alone is left out. The contour
    // stands by itself.
    if (from.strlen() && to.strlen()) hint << " [" << from << "..." << to << "]";
    if (const DString contour = RegisteredText(w, "EXT/navionics:POI/VALDCO"); contour.strlen())
        hint << " [" << contour << "]";
}

// Builds a new list at each call, so a caller may remove fields from it without touching the
// settings.
TCampos SummaryFields() {
    TCampos fields;
    fields << Config->Campos.Campos_Resumen_Waypoint.d_str();
    return fields;
}

// An arrow at the left of `row`, which then begins behind it.
void PaintDirection(IDC& dc, TRectIG& row, double bearing) {
    constexpr int kIndent = 15, kGap = 5;
    const TDibIGyMask* arrow = CacheBMP->Carga_DIB_symbols_internal("commonMiniArrowDirection.png");
    if (!arrow) return;
    const TRectIG whole(0, 0, arrow->Width(), arrow->Height());
    // The arrow grows by whole multiples: a row of 40 over an arrow of 16 gives 2. In a lower row
    // it keeps its own size.
    const int times = std::max(row.Alto() / whole.Alto(), 1);
    const TRectIG box(row.left + kIndent, row.top, row.left + kIndent + whole.Ancho() * times, row.bottom);
    TMatriz3 turned;
    // The bearing must be in radians. Turning and enlarging share one matrix, and as that works
    // about the origin, the shift then brings the middle of the arrow to the middle of its box.
    const double c = std::cos(bearing) * times, s = std::sin(bearing) * times;
    turned.llena2D({c, s}, {-s, c});
    const vector2D shift = box.Centro().vec2D() - turned * whole.Centro().vec2D();
    turned.m[0][2] = shift.x, turned.m[1][2] = shift.y;
    const TAdvStetchDIBitsData how{
        .flags = TAdvStetchDIBitsData::Transparent, .color = {}, .matriz = &turned};
    dc.StretchDIBits_Adv(box, whole, *arrow, &how);
    row.left = box.right + kGap;
}

}  // namespace

// Loads the symbol on first use. A failure is remembered in IconoFallido, so that the files are
// not searched at each painting; whoever changes the symbol must clear both Icono and that mark to
// have it looked for again.
bool TBaliza::Verifica_Carga_DIB() {
    if (Icono || Modo.IconoFallido) return Icono;
    if (*GetSubString(Symbol)) Icono = FindSymbol(GetSubString(Symbol), padre);
    if (Icono && *GetSubString(Overlay)) Icono = WithOverlay(*this, Icono);
    Modo.IconoFallido = !Icono;
    return Icono;
}

TDibIG* TBaliza::GetIcon(int& index, TStringNomFitx& file) {
    index = -1;
    file = Verifica_Carga_DIB() ? Icono->nom_fitx.c_str() : "";
    return Icono;
}

// Falls back to a numbered tree icon when there is no picture. The null that is returned then
// tells the caller to go by `index`.
TDibIG* TRkBaliza::GetIcon(int& index, TStringNomFitx& file) {
    if (!TBaliza::GetIcon(index, file)) index = kFlagTreeIcon;
    return Icono;
}

void TBaliza::SetFont(IDC& dc) { dc.SetFont(Fuente ? *Fuente : Config->Balizas.Fuente.f2()); }
void TRkBaliza::SetFont(IDC& dc) { dc.SetFontStock(kSmallStockFont); }

// ---- On the map

TRectIG TBaliza::MarkAround(IDCcoord& dc, bool named, bool moved, bool described) {
    // Laid out around 0,0, so the result is relative to the pixel of the waypoint and has to be
    // moved there by the caller. It is measured as not selected, without the room for a frame.
    const Layout l = LayOut(*this, dc, {0, 0}, named, named && described, 0);
    if (!l.label.strlen()) return l.symbolBox;
    if (!l.symbolShown) return l.labelBox;
    TRectIG all = l.symbolBox;
    all.Crece_Incluyendo(l.labelBox);
    // Also covers the label on the right and the left, where PaintNames may move it; the places
    // above and below are not counted.
    if (moved)
        for (const unsigned side : {TextRight, TextLeft})
            all.Crece_Incluyendo(
                Posiciona_Rect_Texto(side, l.symbolAt, {l.labelBox.Ancho(), l.labelBox.Alto()}, l.gap));
    return all;
}

bool TBaliza::VisibleNivZoom(double pixelsPerMetre) const {
    return bits.visible && WithinZoomLimit(NivZoom.AsFloat(), pixelsPerMetre);
}

bool TBaliza::IsShown(double pixelsPerMetre, bool hideFound) const {
    return VisibleNivZoom(pixelsPerMetre) && !(hideFound && IsGeocacheFound());
}

// In metres, and 0 means no circle. A waypoint's own radius counts from above 0.1; below that the
// configured one is taken, but only if the waypoint has a Contenedor.
float TBaliza::CalculaRadioPintar() const {
    constexpr float kLeastRadius = 0.1f;
    if (!Modo.Shows(ShowCircle)) return 0;
    if (Radio.AsFloat() > kLeastRadius) return Radio.AsFloat();
    return Contenedor ? Config->Rutas.Radio_Default_Balizas_Ruta.GetValor() : 0;
}

// Only a 3D view with a height server can change the place. Ground that is not known is passed on
// as null, not as a height of 0.
TPuntoCoord PlaceShown(const IDCcoord& dc, const TBaliza& waypoint) {
    if (dc.modo != View3D || !dc.alt_server) return waypoint.Coord;
    const float ground = GroundBelow(waypoint, *dc.alt_server);
    return ShownOver(std::isnan(ground) ? nullptr : &ground, dc, waypoint.Coord,
                     waypoint.padre && waypoint.padre->Tipo() == OBJ_Route);
}

// Asks for no text, so LayOut stops after the symbol. The test pixel makes Pinta2w answer without
// painting.
bool SymbolCovers(IDCcoord& dc, TBaliza& waypoint, TPointIG pixel) {
    TPointIG at;
    return dc.cvar(PlaceShown(dc, waypoint), at, dc.modo == View3D) &&
           waypoint.Pinta2w(dc, at, 0, false, false, 0, false, &pixel);
}

int ReachIntoView(const IDCcoord& dc) {
    return int(float(dc.continued ? kLabelReach : kSymbolReach) * dc.screen_scale);
}

bool TBaliza::Visible(IDCcoord& dc) const {
    TPointIG at;
    // The margin adds the circle's radius in pixels to the reach of the symbol or label, so a
    // waypoint outside the window is still painted when part of it extends into view.
    return VisibleNivZoom(dc.Escala()) && dc.cvar(PlaceShown(dc, *this), at, dc.modo == View3D) &&
           dc.Punto_Visible(at, float(dc.Escala() * CalculaRadioPintar()) + float(ReachIntoView(dc)));
}

void TBaliza::Pinta(IDCcoord& dc, bool name, bool description, int selection, bool whole) {
    TPointIG at;
    if (Visible(dc) && dc.cvar(PlaceShown(dc, *this), at, dc.modo == View3D))
        Pinta2w(dc, at, TruncInt(dc.Escala() * CalculaRadioPintar()), name, description, selection, !whole);
}

void TBaliza::Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* sels) {
    Pinta(dc, true, true, sels ? sels->GetSelMask(this, -1) : 0);
}

// Has two uses. With `test` nothing is painted and the result says whether that pixel hits the
// symbol or the label; without it the waypoint is painted and the result is false. A selected
// waypoint is never reduced to the bare dot, but with `onlyDot` it still loses its name and
// description.
bool TBaliza::Pinta2w(IDCcoord& dc, const TPointIG& at, int radiusPixels, bool name, bool description,
                      int selection, bool onlyDot, TPointIG* test) {
    if (onlyDot && !test && !selection) {
        const int reach = dc.miniature ? 1 : 0;  // one pixel is lost in a picture without a map
        for (int y = -reach; y <= reach; y++)
            for (int x = -reach; x <= reach; x++) dc.SetPixel({at.x + x, at.y + y}, TextColour());
        return false;
    }
    const Layout l = LayOut(*this, dc, at, name && !onlyDot, description && !onlyDot, selection);
    if (test) return Inside(l.symbolBox, *test) || Inside(l.labelBox, *test);
    // The order makes the layers: circle, background, symbol, and the label on top.
    if (dc.modo != View3D && radiusPixels > 1 && Modo.Shows(ShowCircle) && Config->Balizas.Draw_Circle)
        Pinta_Radio(*this, dc);
    if (l.symbolShown) {
        Pinta_SelectOver(dc, selection, l);
        if (!l.joined) Pinta_Icono(*this, dc, l.symbolAt);
    }
    if (l.label.strlen()) PaintLabel(*this, dc, selection, l);
    return false;
}

// Gives back the waypoints whose names left their own side or found no room, whether or not they
// were written in the end.
std::vector<const TBaliza*> PaintNames(IDCcoord& dc, const std::vector<NamedWaypoint>& waypoints) {
    std::vector<Layout> layouts;
    // Everything is laid out before the first label is placed, because each label must avoid the
    // symbols of all the others. The old side is forgotten first, or LayOut would start from it
    // and not from the waypoint's own setting.
    for (const auto& [waypoint, at, selection] : waypoints) {
        sidesOfMovedNames.erase(waypoint);
        layouts.push_back(LayOut(*waypoint, dc, at, true, true, selection));
    }
    // Room means that no symbol of another waypoint and no earlier label is in the way.
    // InsertLabel must stay last, as it enters the box it accepts: one that meets a symbol may not
    // take up space.
    const auto hasRoom = [&](const Layout& own, const TRectIG& box) {
        TRectIG common;
        return std::ranges::none_of(layouts,
                                    [&](const Layout& l) {
                                        return &l != &own && l.symbolShown &&
                                               Interseccion_Rect(box, l.symbolBox, common);
                                    }) &&
               dc.InsertLabel(box);
    };
    std::vector<const TBaliza*> moved;
    // Selected waypoints go first, so that the others have to give way to them.
    for (const bool selected : {true, false})
        for (size_t i = 0; i < layouts.size(); i++) {
            const auto& [waypoint, at, selection] = waypoints[i];
            Layout& l = layouts[i];
            if ((selection != 0) != selected || !l.label.strlen()) continue;
            // The same text already stands here from another list, so it is not written again. If
            // that name was moved, its side is taken over, so that a later mark of this waypoint
            // lies over the written name.
            if (const WrittenName* name = selected ? nullptr : NameThere(dc, l.label, at)) {
                if (const auto aside = sidesOfMovedNames.find(name->waypoint);
                    aside != sidesOfMovedNames.end()) {
                    const unsigned side = aside->second;
                    sidesOfMovedNames[waypoint] = side;
                    moved.push_back(waypoint);
                }
                continue;
            }
            // hasRoom stands on the left so that it also runs for a selected waypoint, whose box
            // is then entered if it can be. Its label is written in any case.
            bool placed = hasRoom(l, l.labelBox) || selected;
            if (!placed) moved.push_back(waypoint);
            // The first round tries the whole text on the other sides. The second lays out anew
            // without the description, tries the waypoint's own side and then the others. If that
            // leaves the text as it was, another round would bring nothing.
            for (const bool described : {true, false}) {  // the name matters more
                if (placed) break;
                if (!described) {
                    const DString whole = l.label;
                    l = LayOut(*waypoint, dc, at, true, false, selection);
                    if (!l.label.strlen() || l.label == whole) break;
                    placed = hasRoom(l, l.labelBox);
                }
                for (const unsigned side : {TextRight, TextLeft, TextBelow, TextAbove}) {
                    // A label without a symbol stands on the place itself and has no sides to move
                    // to.
                    if (placed || !l.symbolShown) break;
                    const TRectIG box = Posiciona_Rect_Texto(side, l.symbolAt,
                                                             {l.labelBox.Ancho(), l.labelBox.Alto()}, l.gap);
                    // Out there one would read only the end of the note.
                    if (described && !dc.continued && box.left < dc.GetClientRectV().left) continue;
                    if (!(placed = hasRoom(l, box))) continue;
                    l.labelBox = box;
                    sidesOfMovedNames[waypoint] = side;
                }
            }
            if (!placed) continue;
            // Only if the last label of dc is this box was it really entered; that of a selected
            // waypoint without room was not. Resizing keeps the numbers equal to those of
            // dc.labels, drops what an earlier picture left behind, and fills gaps with empty
            // texts that match no label.
            if (const int labels = dc.labels.Numero(); labels > 0 && dc.labels[labels - 1] == l.labelBox) {
                writtenNames.resize(size_t(labels));
                writtenNames.back() = {waypoint, l.label, at, l.labelBox};
            }
            waypoint->SetFont(dc);  // all were laid out before
            PaintLabel(*waypoint, dc, selection, l);
        }
    return moved;
}

// Distance is 0 on a hit and INT_MAX if the place cannot be projected. Otherwise it is the sum of
// both offsets from the place: 3 across and 4 down give 7.
bool TBaliza::IsPointOver(IDCcoord& dc, const TPointIG& pixel, int& distance, bool named) {
    TPointIG at, test = pixel;
    distance = INT_MAX;
    if (!dc.cvar(PlaceShown(dc, *this), at, dc.modo == View3D)) return false;
    const bool over = Pinta2w(dc, at, 0, named, named, 0, false, &test);
    distance = over ? 0 : TruncInt(std::abs(double(at.x) - pixel.x) + std::abs(double(at.y) - pixel.y));
    return over;
}

// False means that nothing was painted, for want of a picture or of a projected place. When both
// bits are set, the mark for Selected is used.
bool TBaliza::Pinta_Icono_3D(IDCcoord& dc, int selection) {
    constexpr int kAsMark = 6;
    vector3D at;
    if (!Verifica_Carga_DIB() || !dc.Coord_a_Proy(PlaceShown(dc, *this), at)) return false;
    dc.PintaSenyal3D(at, *Icono, 0);
    TDibIG* mark = selection & Selected  ? CacheBMP->Carga_DIB_punt_track_selected(true)
                   : selection & Pointed ? CacheBMP->Carga_DIB_punt_track_signaled(true)
                                         : nullptr;
    if (mark) dc.PintaSenyal3D(at, *mark, kAsMark);
    return true;
}

void TBaliza::Pinta_Drag(IDCcoord& dc, const TPointIG& to, int, int) {
    dc.SetPen(RubberBandColour());
    if (TPointIG at; dc.cvar(PlaceShown(dc, *this), at)) dc.Line(at, to);
}

// Tells mainly what the label on the map leaves out: name and description come in only when Modo
// hides them, while position is given in any case. A Navionics point gets its name and depths
// alone, and p.screen is then left as it was.
void TBaliza::Hint_Elemento(THintElementoParams& p) {
    constexpr int kAnchorRight = 4, kAnchorDown = 8;
    DString& hint = p.texto = "";
    if (IsNavionicsPOI()) return AddDepths(*this, hint << nombre);
    DString position;
    Coord.Coord_a_String(position);
    if (!Modo.Shows(ShowName)) hint << nombre << "  ";
    if (HasAltitude()) hint << Obten_String_Altura(*this) << "  ";
    hint << position << "  ";
    if (*GetSubString(Description) && !Modo.Shows(ShowDescription))
        hint << "\r\n" << TextOfHtml(GetSubString(Description));
    if (padre && padre->nombre.strlen()) hint << "\r\n" << padre->nombre.nom_fitx_ext();
    // "To move it, drag it with Ctrl+Shift"
    if (p.idc && p.idc->modo != View3D && MovesOnMap(*this)) hint << "\r\n" << PtrIdiomaDef->Menu[2462];

    TPointIG at;
    if (!p.idc || !p.idc->cvar(PlaceShown(*p.idc, *this), at, p.idc->modo == View3D)) return;
    const Layout l = LayOut(*this, *p.idc, at, true, true, 0);
    // With the name above the symbol, a hint below the name would cover the symbol, so it is hung
    // under the symbol instead.
    const TRectIG& above = SideOfName(*this) == TextAbove && l.symbolShown ? l.symbolBox : l.labelBox;
    if (l.label.strlen()) p.screen = {above.left + kAnchorRight, above.bottom + kAnchorDown};
}

// ---- In lists and on paper

void TBaliza::Imprime_Datos(IDC& dc, const TPointIG& at, int positionColumn, int descriptionColumn) {
    // The height of a text line sets the size of the symbol. With 16 pixels the name begins 16 + 4
    // = 20 to the right; the other two columns are measured from at.x.
    const int side = dc.GetTextExtent("w").cy;
    if (Verifica_Carga_DIB())
        dc.StretchDIBits_Mask(TRectIG(at, TSizeIG{side, side}),
                              {0, 0, Icono->Width(), std::abs(Icono->Height())}, *Icono);
    DString position;
    Coord.Coord_a_String(position);
    dc.TextOut(at.x + side + side / 4, at.y, nombre);
    dc.TextOut(at.x + positionColumn, at.y, position);
    dc.TextOut(at.x + descriptionColumn, at.y, TextOfHtml(GetSubString(Description)));
}

bool TBaliza::Retorna_Descripcion_Listas(DString& text) {
    Obten_String_Campos(text, SummaryFields(), false);
    return true;
}

bool TBaliza::Pinta_Descripcion_Listas(IDC& dc, const TRectIG& r) {
    TCampos fields = SummaryFields();
    TRectIG row = r;
    TValCampo bearing;
    // The bearing goes into cosine and sine, so it is asked for in radians and not in the user's
    // unit.
    TParamsRetValCampo inRadians{.internacional = true};
    if (fields.Busca(CAMPO_WaypointRelativeBearing) >= 0 &&
        Retorna_Val_Campo_Global2(CAMPO_WaypointRelativeBearing, bearing, inRadians))
        PaintDirection(dc, row, bearing.valor);
    // Taken out even if no arrow could be drawn, so the bearing does not appear as text.
    fields.Elimina(CAMPO_WaypointRelativeBearing);
    // Runs backwards, so that removing a field does not shift those still to be looked at.
    for (int i = fields.Numero() - 1; i >= 0; i--) {  // an icon without a value says nothing
        TValCampo value;
        Retorna_Val_Campo_Global1(fields[i].campo, value, false, true);
        if (!value.texto.strlen()) fields.Elimina(i);
    }
    dc.SetBkMode(kTransparentText);
    Pinta_Lista_Campos(dc, row, fields);
    return true;
}

// In rows of the tree. It goes by the settings and not by the waypoint: with summary fields
// chosen, one whose fields are all empty still takes 2.6 rows.
double TBaliza::GetHeightOnTreeView() {
    constexpr double kWithSecondLine = 2.6;
    return Config->Campos.Campos_Resumen_Waypoint.d_str().strlen() ? kWithSecondLine : 1;
}
