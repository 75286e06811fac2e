// A thermal in the 3D view: a tube around its axis, coloured by the climb.
#include "canvas/IDCcoord.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "elements/colours/TColorVariableParams.h"
#include "geo/positions/Distances.h"
#include "geo/projections/DateLine.h"
#include "settings/TConfig.h"
#include "tracks/flight/TTermica.h"

namespace {

constexpr int kSectors = 8;
constexpr int kView3D = 2;  // IDCcoord::modo

using Ring = std::array<TQuadProy::Corner, kSectors>;

// Gives the corners of a level octagon around the circle's centre, or nothing if one of them can't
// be projected.
std::optional<Ring> RingAround(const TPuntTermica& circle, const TColorIG& colour, const IDCcoord& dc) {
    Ring ring;
    for (int sector = 0; sector < kSectors; sector++) {
        TPuntoCoord place;
        // The corners are 45 degrees apart: sector 2 lies at a bearing of pi / 2.
        Calcula_Punto_con_Rumbo_y_Dist(circle.position, place, sector * 2 * M_PI / kSectors, circle.radius);
        // Keeps the longitudes of a ring across the date line next to each other.
        place = CountedFrom(place, circle.position.lon);
        place.alt = circle.position.alt;
        if (!dc.Coord_a_Proy(place, ring[sector].position)) return {};
        ring[sector].colour = colour;
    }
    return ring;
}

// False also when the upper circle isn't higher, since a distance is never below zero. A rise of
// 10 m allows a shift of less than 120 m.
bool RisesSteeply(const TPuntTermica& lower, const TPuntTermica& upper, const IDCcoord& dc) {
    constexpr double kMostLean = 12;  // metres sideways for one upwards
    vector3D a, b;
    return dc.Coord_a_Proy(lower.position, a) && dc.Coord_a_Proy(upper.position, b) &&
           distancia2D(a, b) < kMostLean * (b.z - a.z);
}

// Each corner gets the mean normal of the faces that meet there.
void SmoothNormals(std::vector<TQuadProy>& walls) {
    // Expects whole storeys of kSectors faces, in the order in which Calcula_Caras adds them.
    const int storeys = int(walls.size()) / kSectors;
    for (int i = 0; i < std::ssize(walls); i++) {
        vector3D around[3 * 3];  // row by row from below; this face is the middle one
        for (int k = 0; k < std::ssize(around); k++) {
            // Sectors wrap around, storeys don't. For face 8, in storey 1 and sector 0, k = 0
            // gives storey 0 and sector 7, and k = 5 gives storey 1 and sector 1. Adding kSectors
            // keeps the dividend from going negative at face 0.
            const int storey = i / kSectors + k / 3 - 1, sector = (i + kSectors + k % 3 - 1) % kSectors;
            // Beyond the lowest and highest storey a zero normal stands in, which adds no
            // direction of its own.
            around[k] = storey >= 0 && storey < storeys ? walls[storey * kSectors + sector].normal
                                                        : vector3D(0, 0, 0);
        }
        auto& corners = walls[i].corners;
        // The corners go round the face from the lower one on its own sector. Each takes the four
        // faces that share it: here those to the side and below. Only corner normals are written,
        // so the face normals read in later turns are unchanged.
        corners[0].normal = Calcula_Normal(around, 0, 1, 3, 4);
        corners[1].normal = Calcula_Normal(around, 1, 2, 4, 5);
        corners[2].normal = Calcula_Normal(around, 4, 5, 7, 8);
        corners[3].normal = Calcula_Normal(around, 3, 4, 6, 7);
    }
}

void PaintFace(IDCOpenGL& gl, const TQuadProy& face, bool lit) {
    constexpr int kAlpha = 0x64, kCorners = 4;
    vector3D positions[kCorners], normals[kCorners];
    TColorIG colours[kCorners];
    for (int k = 0; k < kCorners; k++) {
        const TQuadProy::Corner& corner = face.corners[k];
        positions[k] = corner.position, normals[k] = corner.normal, colours[k] = corner.colour;
        // The light changes a copy of the colour; the kept walls stay as they are for the next
        // painting.
        if (lit) gl.Modifica_Color_Luz(colours[k], corner.normal, true);
        SetAlphaColor(colours[k], kAlpha);
    }
    TTexturaIG plain;
    gl.Quad_Textura(kCorners, positions, normals, nullptr, plain, Config->_3D._3DRenderMode, colours, true,
                    nullptr);
}

}  // namespace

void TTermica::Calcula_Caras(const IDCcoord& dc) {
    constexpr double kLowEndOfScale = -0.5;  // m/s
    walls.clear();
    // Noted before the early return, so that an axis too short for walls isn't tried again at each
    // painting.
    walls_projection_ = dc.hProyeccion();
    if (axis.size() < 2) return;
    TColorVariableParams scale;
    scale.SetDegreadadoVario();
    // The strongest climb of this thermal is the upper end, so the same colour may mean another
    // climb in another thermal.
    scale.SetExtremos(kLowEndOfScale, std::ranges::max(axis, {}, &TPuntTermica::climb).climb);
    for (size_t k = 1; k < axis.size(); k++) {
        const TPuntTermica &a = axis[k - 1], &b = axis[k];
        const auto lower = RingAround(a, scale.ColorParam(a.climb), dc);
        const auto upper = RingAround(b, scale.ColorParam(b.climb), dc);
        // Skipping a pair leaves a gap in the tube; the other pairs are still drawn.
        if (!lower || !upper || !RisesSteeply(a, b, dc)) continue;
        for (int sector = 0; sector < kSectors; sector++) {
            const int next = (sector + 1) % kSectors;
            TQuadProy& face = walls.emplace_back();
            // SmoothNormals relies on this order: lower, lower next, upper next, upper. The last
            // sector closes the ring with sector 0.
            face.corners = {(*lower)[sector], (*lower)[next], (*upper)[next], (*upper)[sector]};
            face.Calcula_Normal_Central();
        }
    }
    // Has to wait for the central normals of all faces, as a corner also uses those of the storey
    // above.
    SmoothNormals(walls);
}

void TTermica::Pinta_Paredes(IDCcoord& dc) const {
    IDCOpenGL* gl = dc.InOpenGL();
    if (!gl || axis.empty()) return;
    const bool transparent = Config->_3D.TransparentThermals, lit = Config->_3D.Shading != 0;
    // A transparent thermal is painted only while the first point of its axis is within the
    // window. This is checked before blending is switched on, so the early return leaves no state
    // behind.
    if (transparent) {
        if (TPointIG pixel;
            !dc.cvar(axis[0].position, pixel) || !dc.GetClientRectV().Contains({pixel, pixel}))
            return;
        // Without the depth test the far walls show through the near ones.
        gl->SetBlend(true), gl->SetDepthTest(false);
    }
    for (const TQuadProy& face : walls) PaintFace(*gl, face, lit);
    if (transparent) gl->SetBlend(false), gl->SetDepthTest(true);
}

void TTermica::Pinta(IDCcoord& dc) {
    if (!Config->_3D.See_3d_Thermals || dc.modo != kView3D || !dc.InOpenGL()) return;
    dc.Set_Z_Level_OpenGL(1, 1);
    dc.InOpenGL()->LineWidth(1);
    // The walls are kept in projected coordinates, so they are worked out anew only when the
    // projection is another one.
    if (walls_projection_ != dc.hProyeccion()) Calcula_Caras(dc);
    Pinta_Paredes(dc);
    Dibuja_Triangulo(dc, TColoresIG::LtRed, TColoresIG::LtRed, false);
}
