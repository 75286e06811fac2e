/*
 * Answers height queries of the 3D drawing from the open elevation models. The object hangs itself
 * into the view's drawing context and takes itself out again when destroyed. A query at a
 * coordinate takes the height that is at hand, tries to bridge a hole if there is none, and passes
 * on how much is still pending. The grid for a raster cell does the same at each sample and turns
 * pending data into a time for the next try. The depth of the scene is derived from the same
 * models, so it follows the terrain in sight.
 */
#include "view/terrain/HeightServer.h"

#include "canvas/IDC_VarnoGPS.h"
#include "dem3d/relief/TRelieves.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/bitmaps/TDibIG.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPS.h"

namespace {

constexpr unsigned kRetryMs = 300;

// Into how many steps a raster cell is cut, and how many metres one of them is.
struct Sampling {
    int across = 0, down = 0, spacing = 0;
};

// Starts with 32 steps per tile and halves them until a step is 5 metres or more, or one step is
// left. A cell as large as its tile and 100 metres wide begins with 32 steps of 3 metres and ends
// with 16 of 6.
Sampling CalculaMatrizFillDems(const TMatriz3& cellToView, int width, int height, int tileSize) {
    constexpr int kStepsOfTile = 32, kLeastSpacing = 5;
    const double metres = distancia(cellToView * vector2D(0, 0), cellToView * vector2D(width, 0));
    Sampling s{std::max(kStepsOfTile * width / tileSize, 1), std::max(kStepsOfTile * height / tileSize, 1)};
    // The spacing is assigned inside the condition, so it is worked out again after a halving and
    // fits the final number of steps.
    while ((s.spacing = TruncInt(metres / s.across)) < kLeastSpacing && s.across >= 2)
        s.across /= 2, s.down = std::max(s.down / 2, 1);
    return s;
}

}  // namespace

HeightServer::HeightServer(TVisor_VarnoGPS& view) : view_(view) { view.idc.alt_server = this; }

// The context holds a plain pointer, which would dangle if it weren't cleared here; the view must
// therefore outlive this object.
HeightServer::~HeightServer() { view_.idc.alt_server = nullptr; }

TRelieves& HeightServer::Models() { return view_.Datos().Relieves(); }

// The document is tested first, because Models() goes through it.
bool HeightServer::FillAltsHayDems() { return view_.DatosC && Models().HasModels(); }

bool HeightServer::FillAltsCoord(TPuntoCoord& point, int& pending) {
    pending = 0;
    float height = view_.DatosC ? Models().HeightSoFar(point, 0, Tdem::kHole, pending) : Tdem::kHole;
    if (height == Tdem::kHole && view_.DatosC) height = Models().HeightAcrossHole(point, Tdem::kHole);
    if (height <= Tdem::kHole) return false;
    point.alt = height;
    return true;
}

// Pending data count as ground although the height isn't known yet, so a place isn't taken for a
// plain just because its tile is late.
bool HeightServer::HasGroundAt(const TPuntoCoord& place) {
    constexpr int kCoarse = 1000;  // metres
    int pending = 0;
    return FillAltsHayDems() && (Models().HeightSoFar(place, kCoarse, Tdem::kHole, pending) > Tdem::kHole ||
                                 pending > 0 || Models().HeightAcrossHole(place, Tdem::kHole) > Tdem::kHole);
}

bool HeightServer::FillAltsProys(vector3D* points, int count, int& resolution) {
    const TProyeccion* const projection = view_.idc.Proyeccion();
    TPuntoCoord place;
    if (count < 1 || !projection || !projection->Proyeccion_a_Coords(*points, place, -1) ||
        !FillAltsCoord(place, resolution))
        return false;
    points->z = place.alt;
    return true;
}

// Each sample is asked of the whole set, so cells meet exactly, also where two models do.
bool HeightServer::FillAltsDem(TDibIG& grid, const TMatriz3& cellToView, int width, int height, int tileSize,
                               int, unsigned& retry, int& resolution) {
    const TProyeccion* const projection = view_.idc.Proyeccion();
    if (!projection || tileSize <= 0 || !FillAltsHayDems() || !Models().Son_Todos_DEMS()) return false;
    const Sampling steps = CalculaMatrizFillDems(cellToView, width, height, tileSize);
    // One sample more than steps, so that both edges of the cell are sampled: 32 steps give 33
    // columns, the first at 0 and the last at `width`.
    if (!grid.Crea(steps.across + 1, -(steps.down + 1), 16)) return false;
    resolution = steps.spacing;

    const float bottom = float(int(Config->_3D.BottomAltitude3D));
    bool complete = true;
    for (int row = 0; row <= steps.down; row++) {
        auto* const out = reinterpret_cast<int16_t*>(grid.mem->Row(row));
        for (int column = 0; column <= steps.across; column++) {
            const vector2D pixel(double(column) * width / steps.across, double(row) * height / steps.down);
            float ground = bottom;
            int pending = 0;
            if (TPuntoCoord place;
                projection->Proyeccion_a_Coords(vector3D(cellToView * pixel, 0), place, -1)) {
                // The hole value keeps "no height here" apart from a real low height; only then is
                // the hole bridged, with the bottom altitude as the last resort.
                ground = Models().HeightSoFar(place, resolution, Tdem::kHole, pending);
                if (ground == Tdem::kHole) ground = Models().HeightAcrossHole(place, bottom);
            }
            complete &= pending <= 0;
            // Clamped before the cast, since a float beyond the range of 16 bits can't be
            // converted reliably.
            out[column] = int16_t(std::min<float>(std::max(ground, bottom), INT16_MAX));
        }
    }
    // One pending sample is enough to ask for the whole grid again 300 ms later; 0 means that it
    // is final.
    retry = complete ? 0 : GetTickCountAdv() + kRetryMs;
    return true;
}

bool HeightServer::GetCoordsPantallaSuperf(const TPointIG& pixel, TPuntoCoord& surface) {
    return view_.GetCoordsPantallaSuperf(pixel, surface);
}

// A hill may stand above the horizon, so the line is taken from the camera, not from the flat ground.
bool HeightServer::GroundInSight(const TPointIG& pixel, TPuntoCoord& hit) {
    const IDC_VarnoGPS& camera = view_.idc;
    const vector4D ahead = camera.screen_to_world4 * vector4D{double(pixel.x), double(pixel.y), 0, 1};
    if (!camera.Proyeccion() || ahead.w == 0) return false;
    // The division by w turns the homogeneous result into a point in space; with w at 0 there is
    // none, hence the test above.
    const vector3D through = vector3D(ahead.x, ahead.y, ahead.z) / ahead.w;
    return Models().Calcula_Punto_Colision(camera.eye, through, *camera.Proyeccion(), hit);
}

void HeightServer::CalculaZonaVistas3D() {
    constexpr float kNearChange = 0.1f, kFarChange = 1;
    IDC_VarnoGPS& camera = view_.idc;
    const float nearBefore = camera.near_distance, farBefore = camera.far_distance;
    camera.CalculaZonaRect0();
    if (camera.modo != MODE_3D) return;
    float low = 0, high = 0;
    TRectCoord seen;
    TRectCoordi area;
    camera.limited_rect.Exporta_RectCoord(seen);
    area.Importa_RectCoord(seen);
    if (FillAltsHayDems() && Models().Obten_Extremos_Alturas_Rect(low, high, area))
        camera.CalculaZonaRectA(TruncInt(std::min<double>(low, camera.eye.z)),
                                TruncInt(std::min<double>(high, camera.eye.z)));
    // The matrices are renewed only for a noticeable change of depth: more than 0.1 for the near
    // distance or 1 for the far one.
    if (std::fabs(camera.near_distance - nearBefore) > kNearChange ||
        std::fabs(camera.far_distance - farBefore) > kFarChange)
        camera.Calcula_Matrices();
}
