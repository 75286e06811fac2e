// The lines of a track in the 3D view: at their altitudes or on the ground, with a shadow.
#include "base/Platform.h"
#include "canvas/GroundLine.h"
#include "canvas/IDCcoord.h"
#include "canvas/TAltServer.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/symbols/TCacheBMP.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/painting/LinePainter.h"

namespace {

enum : int { kGlPoints = 0, kGlLineStrip = 3, kGlDouble = 0x140A };
constexpr int kPlainSign = 7;  // PintaSenyal3D: facing the eye, without a post, in its own size
constexpr size_t kMostMarkerIcons = 999;
constexpr unsigned kAskAgainAfter = 5000;  // milliseconds
// These stand in AlturaSuelo beside real heights, -1 while an answer is on its way and -2 when
// none is, so the test for an unknown ground compares with exactly these two.
constexpr float kNoAnswerYet = -1, kNoAnswer = -2;

// A strip for each stretch, over the hills between its vertices.
void DrawStrips(IDCcoord& dc, const Outline& outline, const std::vector<vector3D>& vertices,
                const std::vector<TColorIG>& colours) {
    const GroundLine ground(dc);
    size_t start = 0;
    // The loop runs one step past the end, so that the last strip is closed by the same code: with
    // starts at 0 and 3 among 6 vertices, k = 3 draws 0 to 2 and k = 6 draws 3 to 5.
    for (size_t k = 0; k <= vertices.size(); k++) {
        const bool placed = k < vertices.size() && !std::isnan(vertices[k].x);
        if (placed && !outline.vertices[k].starts) continue;
        if (k > start + 1) {
            std::vector<vector3D> strip(&vertices[start], &vertices[k - 1] + 1);
            std::vector<TColorIG> tints;
            if (!colours.empty()) tints.assign(&colours[start], &colours[k - 1] + 1);
            ground.Follow(strip, tints.empty() ? nullptr : &tints);
            dc.InOpenGL()->DrawElementsV_c(strip.data(), kGlDouble,
                                           tints.empty() ? nullptr : reinterpret_cast<int*>(tints.data()),
                                           int(strip.size()), kGlLineStrip);
        }
        // An unplaced vertex, its x not a number, ends a strip and belongs to none: if vertex 4 is
        // one, the next strip starts at 5.
        start = placed ? k : k + 1;
    }
}

// On the plain roads lie as high, and would show through.
int LevelOf(const ScreenTransform& view) { return view.OnPlain() ? 2 : 1; }

}  // namespace

bool LinePainter::StandsAtAltitudes() const { return !view_.OnPlain() && ::StandsAtAltitudes(track_); }

bool LinePainter::HasShadow() const {
    return Config->_3D.Modo_Pintar_Track_Suelo_3D != kAltitudesOrGround && StandsAtAltitudes();
}

// Asks for the ground under the point unless it is known. What its file tells stays, also below the sea.
double LinePainter::AlturaPunt3Dview(int i, bool ask_again) {
    constexpr float kLowestGround = -999;
    TPuntVol& point = track_.puntos[i];
    const float ground = point.AlturaSuelo;
    // Written as a negated comparison, the last test also takes a ground that is not a number for
    // unknown.
    const bool unknown = ground == kNoAnswerYet || ground == kNoAnswer || !(ground > kLowestGround);
    // The flag painted_ground is set where this method writes the height, so asking again replaces
    // its own earlier answers and leaves other known heights alone.
    if (dc_.alt_server && (unknown || (ask_again && point.Estado.painted_ground))) {
        TPuntoCoord place = point.Coord;
        int pending = 0;
        point.AlturaSuelo = dc_.alt_server->FillAltsCoord(place, pending) ? place.alt
                            : pending > 0                                 ? kNoAnswerYet
                                                                          : kNoAnswer;
        point.Estado.painted_ground = true;
        pending_ = std::max(pending_, pending);
    }
    return StandsAtAltitudes() || view_.OnPlain() ? view_.Height(point) : point.AlturaSuelo;
}

void LinePainter::DrawSolid(const Drawn& drawn) {
    const Outline& outline = drawn.outline;
    std::vector<vector3D> vertices;
    for (size_t k = 0; k < outline.vertices.size(); k++) {
        const auto [i, starts, fraction] = outline.vertices[k];
        double height = AlturaPunt3Dview(i, ask_again_);
        // Between two points the height is interpolated: heights 100 and 120 with fraction 0.25
        // give 105. A vertex at the last point must have fraction 0, or i + 1 would lie outside
        // the track.
        if (fraction > 0) height = std::lerp(height, AlturaPunt3Dview(i + 1, ask_again_), double(fraction));
        vertices.emplace_back(drawn.projected[k], height);
    }
    // With answers due, the track gets a deadline 5000 ms from now; a repeat that leaves none due
    // clears it with 0, and otherwise it stays as it was.
    if (pending_ > 0 || ask_again_)
        track_.plazo_suelo_3d = pending_ > 0 ? GetTickCount() + kAskAgainAfter : 0;

    IDCOpenGL& gl = *dc_.InOpenGL();
    dc_.Set_Z_Level_OpenGL(LevelOf(view_), 1);
    dc_.SetPen(drawn.style.Pen());
    gl.UsePen();
    gl.SetAntiAliasLines(request_.antialias);
    gl.SetBlend(drawn.style.alpha < 255 || request_.antialias);
    DrawStrips(dc_, outline, vertices, drawn.colours);
    gl.SetAntiAliasLines(false);

    if (HasShadow()) {
        std::vector<vector3D> shadow = vertices;
        for (size_t k = 0; k < shadow.size(); k++)
            shadow[k].z = track_.puntos[outline.vertices[k].index].AlturaSuelo;
        TColorIG colour = Config->Colores.Color_Track_Suelo.GetValor();
        colour.SetAlpha(drawn.style.alpha);
        gl.SetColor(colour);
        // This setting and the blending are GL state that outlasts the call, so both are put back
        // after use.
        gl.SetDepthFuncEqual(false);
        DrawStrips(dc_, outline, shadow, {});
        gl.SetDepthFuncEqual(true);
    }
    gl.SetBlend(false);

    if (!request_.con_puntos) return;
    // This must wait until the strips are drawn, because they pair vertices with the outline by
    // index and a removal would shift it.
    std::erase_if(vertices, [](const vector3D& v) { return std::isnan(v.x); });
    // Beyond 999 vertices, or without an icon, one batch of GL points replaces the separate icons.
    if (TDibIGyMask* icon = CacheBMP->Carga_DIB_PuntTrack(); icon && vertices.size() <= kMostMarkerIcons) {
        for (const vector3D& vertex : vertices) dc_.PintaSenyal3D(vertex, *icon, kPlainSign);
    } else {
        gl.SetColor(TColoresIG::Black);
        gl.LineWidth(3);
        gl.DrawElementsV_c(vertices.data(), kGlDouble, nullptr, int(vertices.size()), kGlPoints);
    }
}

void LinePainter::SolidSymbol(int i, bool pointed) {
    TDibIGyMask* icon = pointed ? CacheBMP->Carga_DIB_punt_track_signaled(false)
                                : CacheBMP->Carga_DIB_punt_track_selected(false);
    vector3D place;
    if (!icon || !dc_.Coord_a_Proy(track_.puntos[i].Coord, place)) return;
    // This call also asks for AlturaSuelo where it is unknown, and the line down to the ground
    // reads it afterwards.
    place.z = AlturaPunt3Dview(i, false);
    dc_.Set_Z_Level_OpenGL(LevelOf(view_), 1);
    dc_.PintaSenyal3D(place, *icon, kPlainSign);
    if (!StandsAtAltitudes()) return;
    dc_.SetPen(pointed ? TColoresIG::LtBlue : TColoresIG::LtRed);
    dc_.InOpenGL()->UsePen();
    dc_.InOpenGL()->Line(place, {place.x, place.y, track_.puntos[i].AlturaSuelo});
}
