/*
 * Draws the roads that leave a junction as arrows and tells which one the pointer is on.
 * Calcula_PuntFin works out an arrow from the road's line and the view; painting uses it, and
 * Busca calls it again to compare the tips with a pixel, so hits match the picture as long as both
 * get the same view. Senyalado carries the choice from Pinta_MouseOver or SetSenyaladoPrioritario
 * to the next Pinta, and is an index into Alternativas or -1.
 */
#include "routing/search/TAlternativasRuta.h"

#include "base/DecimalMark.h"
#include "base/TRegistroUsuario.h"
#include "canvas/IDCcoord.h"
#include "canvas/TAltServer.h"
#include "geo/positions/Distances.h"
#include "maps/raster/RequestModes.h"
#include "routing/guidance/TSignPostPaint.h"

// ---- One road

DString TAlternativaRuta::Kilometres() const {
    // For example, 85 m gives 0.085, 450 m gives 0.45 and 12,340 m gives 12.3.
    const double km = Polilinea.longitud / 1000;
    return WithDecimalMark(DString().Dsprintf("%.*f", km < 0.1 ? 3 : km < 1 ? 2 : 1, km));
}

// The arrow points at where the road is some way ahead, not along its first bend.
bool TAlternativaRuta::Calcula_PuntFin(IDCcoord& idc, TPointIG& start, TPointIG& tip) const {
    constexpr double kAheadPixels = 100, kAheadMetres = 100, kArrowPixels = 40;
    const std::span<const TPuntoCoord> line = Polilinea.Vertices();
    vector2D from, ahead;
    if (line.size() < 2 || !idc.cvar(line[0], from)) return false;
    double metres = 0;
    for (size_t i = 1; i < line.size(); i++) {
        if (!idc.cvar(line[i], ahead)) return false;
        metres += Distancia(line[i - 1], line[i]);
        // Zoomed out, the pixels decide; zoomed in, the metres do. A road that ends before both
        // are reached aims at its last vertex.
        if (distancia(from, ahead) >= kAheadPixels && metres >= kAheadMetres) break;
    }
    vector2D along = ahead - from;
    start = TPointIG(from);
    tip = TPointIG(along.Normalizate() ? from + along * kArrowPixels : ahead);
    return true;
}

void TAlternativaRuta::Pinta(IDCcoord& idc, bool highlighted) {
    constexpr int kHeadLength = 15, kHeadWidth = 10, kOutlineWidth = 5, kArrowWidth = 3, kSignpostOffset = 50,
                  kSignpostLetters = 16;
    constexpr float kHeadAngle = std::numbers::pi / 8, kGroundWidth = 0.1f;
    TPointIG start, tip;
    if (!Calcula_PuntFin(idc, start, tip)) return;
    TAttrLines& style = Polilinea.Act_AttrLines();
    style.ancho_pix = 1, style.ancho_metros = kGroundWidth;
    Polilinea.Pinta(idc, highlighted ? PAINT_Highlighted : PAINT_Normal, -1, -1, nullptr, false);
    idc.Desactiva_Matrix4x4_OpenGL();
    // The wider white arrow goes first, so that a light rim stays around the narrower one on top.
    for (const auto& [colour, width] :
         {std::pair(TColoresIG::White, kOutlineWidth),
          std::pair(highlighted ? TColoresIG::LtRed : TColoresIG::Black, kArrowWidth)}) {
        idc.SetPen(colour, width);
        idc.SetBrush(colour);
        idc.Flecha(start, tip, kHeadLength, kHeadWidth, true, 0, -1, kHeadAngle);
    }
    if (!highlighted || !EsModoProto()) return;
    Pinta_Signpost(idc, start + TPointIG(kSignpostOffset, kSignpostOffset), Senyal, nullptr, false,
                   kSignpostLetters, false, TColoresIG::Black);
}

// ---- All of them

void TAlternativasRuta::Vacia() {
    Alternativas.Vacia();
    // Nodo and Id_Excluido keep their values. Pinta and GetCoordsView check that there are roads
    // before they use Nodo.
    Senyalado = Via_Origen = -1;
    Num_Vias = 0;
}

void TAlternativasRuta::Pinta(IDCcoord& idc) {
    constexpr float kDiscRadius = 7;
    if (!Alternativas.Numero()) return;
    if (int pending = 0; idc.modo == VIEW_Scene && idc.alt_server) ApoyaSuelo(*idc.alt_server, &pending);
    for (int i = 0; i < Alternativas.Numero(); i++)
        if (i != Senyalado) Alternativas[i].Pinta(idc, false);
    // Painted after the others, so that it lies on top where they overlap.
    if (Alternativas.Existe(Senyalado)) Alternativas[Senyalado].Pinta(idc, true);
    idc.SetPen(TColoresIG::White);
    idc.SetBrush(TColoresIG::Black);
    if (TPointIG at; idc.cvar(Nodo, at)) idc.CircleSolid(at, kDiscRadius);
}

// Adds the horizontal and vertical distances: 12 and 7 pixels off is a hit, 12 and 8 isn't. Where
// arrows crowd together the first road in the list wins, not the nearest.
int TAlternativasRuta::Busca(IDCcoord& idc, const TPointIG& pixel) const {
    constexpr int kReachPixels = 20;
    for (int i = 0; i < Alternativas.Numero(); i++)
        if (TPointIG start, tip;
            Alternativas[i].Calcula_PuntFin(idc, start, tip) &&
            std::abs(int64_t{tip.x} - pixel.x) + std::abs(int64_t{tip.y} - pixel.y) < kReachPixels)
            return i;
    return -1;
}

bool TAlternativasRuta::Pinta_MouseOver(IDCcoord& idc, const TPointIG& pixel) {
    const int pointed = Busca(idc, pixel);
    // The exchange stores the new road and hands back the old one, so a pointer that stays on the
    // same arrow causes no repaint.
    return std::exchange(Senyalado, pointed) != pointed;
}

void TAlternativasRuta::SetSenyaladoPrioritario() {
    const int count = Alternativas.Numero();
    // The first road, or the second if the first leads to the excluded node. A single road is
    // taken even then. Of several preferred roads the loop below leaves the last.
    Senyalado = !count ? -1 : count > 1 && Alternativas[0].Id_Nodo == Id_Excluido;
    for (int i = 0; i < count; i++)
        if (Alternativas[i].preferred && Alternativas[i].Id_Nodo != Id_Excluido) Senyalado = i;
}

void TAlternativasRuta::Convierte_Datum(int from, int to) {
    Nodo.Convierte_Datum(from, to);
    for (TAlternativaRuta& way : Alternativas)
        way.Polilinea.Cambia_Datums_Todo(from, to), way.Nodo_Fin.Convierte_Datum(from, to);
}

void TAlternativasRuta::ApoyaSuelo(TAltServer& heights, int* pending) {
    // Stands in as the counter when the caller passes none.
    int own = 0;
    heights.FillAltsCoord(Nodo, pending ? *pending : own);
    for (TAlternativaRuta& way : Alternativas) way.Polilinea.ApoyaSuelo(heights, pending);
}

bool TAlternativasRuta::GetCoordsView(int, TPuntoCoord& point, float& heading, bool& unturned, float& speed,
                                      EPreferedPosView& place, int, float&) {
    constexpr float kNoHeading = -10;
    if (!Nodo.Rellenado() || !Alternativas.Numero()) return false;
    // The zoom parameter is left as the caller set it.
    point = Nodo, heading = kNoHeading, unturned = true, speed = -1, place = POSV_Centre;
    return true;
}
