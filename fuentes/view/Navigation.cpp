// Where the camera looks: zooming, fitting data in, and the projection of the view.
#include <algorithm>
#include <numbers>
#include <optional>

#include "canvas/IDC_VarnoGPS.h"
#include "dem3d/relief/TRelieves.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "document/operations/FittedFiles.h"
#include "geo/projections/DateLine.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/sections/TTramoTrack.h"
#include "view/ExtentInView.h"
#include "view/FittedView.h"
#include "view/KeptView.h"
#include "view/MapScales.h"
#include "view/NorthUp.h"
#include "view/RoomForMarks.h"
#include "view/TPilaZoomsPrevios.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/terrain/CameraGlide.h"
#include "view/terrain/HeightServer.h"
#include "view/terrain/SceneCommands.h"

namespace {

constexpr float kZoomStep = 0.8f, kLargestHeldStep = 0.5f;
constexpr float kUsualSize = 1000;  // metres around a lone point
constexpr double kMargin = 0.9;
constexpr double kNearIsLarge = 1.3;  // how much wider than the middle of a tilted view its near edge looks
constexpr float kNoGround = -10000;
constexpr int kProjectionOfSetting = 3;  // "PrimaryMapMode"
constexpr int kBlankMapSide = 500;       // pixels, without a window
constexpr int kFollowCentred = 3;        // "CenterMode_MovingMap"

// The part of the window that an area fills.
double ShareOfWindow(const IDC_VarnoGPS& camera) {
    // In 3D this is 0.9 / 1.3, about 0.69 of the window, because the nearer ground looks wider
    // than the middle.
    return camera.modo == MODE_3D ? kMargin / kNearIsLarge : kMargin;
}

// At which all of the area is in sight, with the map turned by `heading`.
double CalculaEscalaMpix_Rect(const TRectCoord& area, const IDC_VarnoGPS& camera, float minimumSize,
                              double heading) {
    // Also the least answer, so callers can divide by it.
    constexpr double kUnknown = 1e-7;
    const TRectIG client = camera.GetClientRect();
    TRectIGd box;
    if (client.Ancho() <= 0 || client.Alto() <= 0 || !camera.Proyeccion() ||
        !camera.Proyeccion()->Coords_a_Proyeccion(area, box, -1))
        return kUnknown;
    // The width alone is tested, but both directions grow, by minimumSize on each side.
    if (box.Ancho() < minimumSize) box.Inflate(minimumSize, minimumSize);
    // The box that holds the turned area. An area of 2000 by 1000 metres in a window of 800 by 500
    // needs 2.5 metres per pixel with north up, by its width, and 4 after a quarter turn, by its
    // height.
    const double along = std::abs(std::cos(heading)), across = std::abs(std::sin(heading)),
                 width = box.Ancho() * along + box.Alto() * across,
                 height = box.Alto() * along + box.Ancho() * across;
    return std::max({width / client.Ancho(), height / client.Alto(), kUnknown});
}

void LookAt(IDC_VarnoGPS& camera, const TRectCoord& area, float scale, std::optional<float> altitude = {}) {
    TRectIGd box;
    // The middle on the plane is preferred to that of the coordinates, since a projection may
    // stretch one half more than the other; the latter serves if the area can't be projected.
    TPuntoCoord centre = area.Centro();
    if (const TProyeccion* projection = camera.Proyeccion();
        projection && projection->Coords_a_Proyeccion(area, box, -1))
        projection->Proyeccion_a_Coords(box.Centro(), centre, -1);
    if (altitude) centre.alt = *altitude;
    camera.Posiciona_Centro_y_Escala(centre, scale);
}

// Where the 3D view has to look to see what lies there, that of `first` before all.
std::optional<float> AltitudeIn3D(TVisor_VarnoGPS& view, TRectCoord area, TElementoGPS* first) {
    constexpr float kBorder = 10;  // metres; the outermost points lie on it
    if (view.idc.modo != MODE_3D) return std::nullopt;
    area.Expandete(kBorder);
    TRectCoordf covered;
    covered.Importa_RectCoord(area);
    return AltitudeToLookAt(view, area.Centro(), covered, first);
}

// The lowest and the highest altitude of what the 3D view shows in the air.
std::optional<std::pair<float, float>> AltitudesInAir(TElementoGPS& e, const IDC_VarnoGPS& camera) {
    const auto* section = camera.modo == MODE_3D ? dynamic_cast<TTramoTrack*>(&e) : nullptr;
    if (!section || !section->track->Vuelo_con_Alturas()) return std::nullopt;
    const SectionFigures f = section->Figures();
    return std::minmax(f.start.alt, f.end.alt);
}

// What is to be fitted in gets room for the symbols and names at its edges, and beside the legend of the
// colours, which stands at the right.
TRectCoord Framed(TVisor_VarnoGPS& view, const TRectCoord& given, const RoomForMarks& marks, bool northUp) {
    constexpr double kAlmostNorth = 0.1;
    // Brought to between -pi and pi, so that 6.25 radians becomes -0.033 and counts as almost
    // north.
    const double heading = northUp ? 0 : std::remainder(view.idc.Rumbo(), 2 * std::numbers::pi);
    if (view.idc.modo != MODE_Flat || std::abs(heading) > kAlmostNorth) return given;
    const double share = ShareOfLegend(view, view.idc.GetClientRect().Ancho());
    const TRectCoord area = marks.Around(view.idc, given, kMargin, share);
    if (share <= 0) return area;
    const TPuntoCoord west = area.ExtremoSW(), east = area.ExtremoNE();
    TPuntoCoord beyond = east;
    // With a share of 0.2, an area 10 degrees wide grows by 2.5 to the east; those are a fifth of
    // the 12.5 that are then fitted in.
    beyond.SetDegrees(east.Lon() + (east.Lon() - west.Lon()) * share / (1 - share), east.Lat());
    beyond.alt = east.alt;
    return {west, beyond};
}

bool AtZoomLimit(const IDC_VarnoGPS& camera) {
    return !camera.Is_Zoom_In_Enabled() || !camera.Is_Zoom_Out_Enabled();
}

void Zoom(TVisor_VarnoGPS& view, bool in, const TPointIG* p, bool push, float factor, int ms) {
    if (view.Visor2DVacio()) return;
    IDC_VarnoGPS& camera = view.idc;
    if (push) view.Empila_Vista_Previa();
    // A held zoom goes by the time passed: 100 ms at a divisor of 1 give 0.9, and from 500 ms on
    // it stays at 0.5. A negative factor without a time falls through to kZoomStep.
    if (factor < 0 && ms > 0)
        factor = std::max(1 - ms / (1000 * view.Datos().animator.speedDivisor), kLargestHeldStep);
    if (factor < 1e-6) factor = kZoomStep;
    const bool wasAtLimit = AtZoomLimit(camera);
    // A factor below 1 zooms in, so 0.8 inwards becomes 1.25 outwards. The point counts on a flat
    // map alone.
    camera.ZoomProp(in ? factor : 1 / factor, camera.modo == MODE_Flat ? p : nullptr, false);
    camera.Actualiza_Scrolls();
    // Both moments are tested, since reaching a limit and leaving it both change what is enabled.
    if (wasAtLimit || AtZoomLimit(camera)) view.Actu_Checks_Global();
    camera.DesactivaTemp_ModoDesplaza_MovingMap(HOLD_Zoom);
}

// In perspective the ground under the mouse stays there.
void ZoomAboutGround(TVisor_VarnoGPS& view, const TPointIG& mouse, float growth) {
    constexpr TTipoInvalidate kQuietly{.quietly = true};
    IDC_VarnoGPS& camera = view.idc;
    TPuntoCoord ground;
    vector3D place;
    // With no ground under the mouse, as in the sky, there is nothing to hold and the view stays.
    if (!view.GetCoordsPantallaSuperf(mouse, ground) || !camera.Coord_a_Proy(ground, place)) return;
    camera.ZoomAbout(place, growth, &kQuietly);
    camera.Realizado_Panning(true);
    camera.DesactivaTemp_ModoDesplaza_MovingMap(HOLD_Zoom);
}

}  // namespace

// ---- Zooming

void TVisor_VarnoGPS::ZoomDins(const TPointIG* p, bool push, float factor, int ms) {
    Zoom(*this, true, p, push, factor, ms);
}

void TVisor_VarnoGPS::ZoomFora(const TPointIG* p, bool push, float factor, int ms) {
    Zoom(*this, false, p, push, factor, ms);
}

void TVisor_VarnoGPS::ZoomWheel(int amount, const TPointIG& p, float factor) {
    const bool in = TruncInt(amount * double(Config->Vistas.Wheel_Scale)) >= 1;
    // While an element is followed and the position isn't held, the zoom ignores the mouse, so as
    // not to carry the element from its place.
    const bool aboutMouse =
        idc.follow_suspended & HOLD_Position || !Datos().cameraAnchor || Estado() == VIEW_Calibrating;
    if (factor < 0) factor = kZoomStep;
    if (aboutMouse && idc.modo != MODE_Flat)
        ZoomAboutGround(*this, p, in ? 1 / factor : factor);
    else
        Zoom(*this, in, aboutMouse ? &p : nullptr, false, factor, -1);
}

void TVisor_VarnoGPS::SetEscalaPorc(double share) {
    const double wanted = OwnScale(*this) * share;
    if (wanted < 1e-8) return;
    // With an own scale of 0.4, a share of 0.5 and a current scale of 0.1, wanted is 0.2 and the
    // factor 0.5, which zooms in.
    idc.ZoomProp(float(idc.Escala() / wanted), nullptr, true);
    idc.Actualiza_Scrolls();
}

void TVisor_VarnoGPS::Empila_Vista_Previa() {
    TPuntoCoord centre = idc.GetCoordCenter();
    // Outside 3D the view is stacked with the place under the middle of the window, and not at all
    // if there is none there.
    if (Visor2DVacio() || (idc.modo != MODE_3D && !idc.cvar_inv(idc.GetClientRect().Centro(), centre)))
        return;
    TPilaZoomsPrevios& previous = Tool<TPilaZoomsPrevios>();
    previous.Empila({centre, float(idc.Escala()), float(idc.Rumbo()), idc.modo});
    if (previous.Numero() == 1) Actu_Checks_Global();
}

// ---- Fitting data in

void TVisor_VarnoGPS::Incre_Extremos3(TRectCoord& area, bool bySettings) {
    if (idc.calibrating) Datos().Mapas().Incre_Extremos(area);
    Datos().Incre_Extremos(area, bySettings);
    idc.image_extent_coord = area;
}

void TVisor_VarnoGPS::VerTodo(bool holdFollow, bool animated) {
    Anula_ZoomPan();
    TRectCoord all;
    Incre_Extremos3(all, true);
    if (!all.filled) return;
    const std::vector<TElementoGPS*> files = FittedFiles(Datos(), true);
    if (!idc.calibrating && CrossesDateLine(all.ExtremoSW(), all.ExtremoNE()))
        if (const TRectCoord seen = ExtentInView(files); seen.filled) all = seen;
    Empila_Vista_Previa();
    Tool<NorthUp>().GoTo(all);
    const auto altitude = AltitudeIn3D(*this, all, nullptr);
    // Captured by value, because FittedView keeps these functions beyond this call and may run
    // them again when the window changes its size. The area and the marks stay; the frame around
    // them is worked out anew.
    const auto framed = [this, all, marks = RoomForMarks(idc, files)] {
        return Framed(*this, all, marks, true);
    };
    const auto scale = [this, framed, share = ShareOfWindow(idc)] {
        return float(share / CalculaEscalaMpix_Rect(framed(), idc, 0, 0));
    };
    if (animated && !idc.calibrating && !Visor2DVacio() &&
        Tool<CameraGlide>().Start(framed().Centro(), scale(), 0, altitude))
        return Tool<FittedView>().FitOnArrival([this, framed, scale] { LookAt(idc, framed(), scale()); });
    if (!idc.calibrating) idc.SetRumboVista(0);  // a photo stays upright
    idc.roll = 0;
    ZoomRect(all, -1, false, files);
    if (holdFollow) idc.DesactivaTemp_ModoDesplaza_MovingMap(HOLD_PositionAndZoom);
}

void TVisor_VarnoGPS::ZoomRect(TRectCoord area, float minimumSize, bool animated,
                               std::span<TElementoGPS* const> elements) {
    if (!area.filled) return;
    if (minimumSize < 0) minimumSize = kUsualSize;
    if (area.Solo_1_Punto()) area.Expandete(minimumSize);
    Tool<NorthUp>().GoTo(area);
    const auto framed = [this, area, marks = RoomForMarks(idc, elements)] {
        return Framed(*this, area, marks, false);
    };
    const auto altitude = AltitudeIn3D(*this, framed(), Datos().selected);
    const auto scale = [this, framed, share = ShareOfWindow(idc)](float least) {
        return float(share / CalculaEscalaMpix_Rect(framed(), idc, least, idc.Rumbo()));
    };
    const auto look = [this, framed, scale, altitude] {
        constexpr float kLeast = 1;  // metres
        // Set_Rect_Vista gets no heading or altitude, so a turned map or a 3D altitude goes
        // through LookAt.
        idc.Rumbo() == 0 && !altitude ? idc.Set_Rect_Vista(framed(), true)
                                      : LookAt(idc, framed(), scale(kLeast), altitude);
    };
    if (animated && !Visor2DVacio() &&
        Tool<CameraGlide>().Start(framed().Centro(), scale(minimumSize), kKeepHeading, altitude))
        return Tool<FittedView>().FitOnArrival(look);
    Tool<CameraGlide>().Finish();  // else it would go on to where it was flying
    Tool<FittedView>().Fit(idc, look);
    Invalidate(nullptr);
}

bool TVisor_VarnoGPS::Zoom_To_it(TElementoGPS* e, float metresPerPixel, float minimumSize, bool animated,
                                 bool northUp) {
    constexpr double kNoScale = 1e-5;
    if (!e) return false;
    TRectCoord extent = ExtentInView(*e);
    if (!extent.filled) {
        // An element that has no extent of its own may be open in the document under the same
        // name.
        TElementoGPS* opened = e->nombre.strlen() ? Datos().Busca_Elemento_GPS_nom(e->nombre) : nullptr;
        if (opened) extent = ExtentInView(*opened);
        if (!extent.filled) return false;
    }
    Tool<NorthUp>().GoTo(extent);
    const int height = idc.GetClientRect().Alto();
    // A wanted scale at which the extent is higher than the window gives way to fitting: 6000
    // metres in 600 pixels need 10 per pixel, so 5 becomes -1. The element's own scale, if it has
    // one, goes before both.
    double wanted = height > 1 && metresPerPixel < extent.Alto() / height ? -1 : metresPerPixel;
    if (e->GetScaleMPixZooms() > kNoScale) wanted = e->GetScaleMPixZooms();
    // At a given scale nothing has to be fitted in, so no element is passed for its marks.
    const std::span<TElementoGPS* const> fitted(&e, wanted <= kNoScale ? 1 : 0);
    const auto framed = [this, extent, marks = RoomForMarks(idc, fitted), northUp] {
        return Framed(*this, extent, marks, northUp);
    };
    const auto fitting = [this, framed, minimumSize, northUp] {
        const double heading = northUp ? 0 : idc.Rumbo();
        // Fitting stops at 1 metre per pixel, however small the extent.
        return std::max(CalculaEscalaMpix_Rect(framed(), idc, minimumSize, heading) / kMargin, 1.0);
    };
    const auto look = [this, framed, fitting] { LookAt(idc, framed(), float(1 / fitting())); };
    // Only a fitted view outside 3D is remembered for another size of the window; a given scale or
    // a 3D view is not.
    const bool in3D = idc.modo == MODE_3D, fits = wanted <= kNoScale && !in3D;
    if (wanted <= kNoScale) wanted = fitting() * (in3D ? kNearIsLarge : 1);

    const auto inAir = AltitudesInAir(*e, idc);
    const auto altitude = AltitudeIn3D(*this, framed(), e);
    if (inAir) {
        const double heading = northUp ? 0 : idc.Rumbo(), tilt = idc.AnguloX();
        const double depth =
            std::abs(extent.Alto() * std::cos(heading)) + std::abs(extent.Ancho() * std::sin(heading));
        const double rise = inAir->second - inAir->first;  // it may lean away, and look as long as both
        // At tilt 0, a rise of 1000 metres over a depth of 500 gives 650 for the leaning part, so
        // 1000 counts. In 600 pixels that is about 1.85 metres per pixel, and it can only widen
        // the view.
        const double looks = std::max(rise, (rise * std::sin(tilt) + depth * std::cos(tilt)) * kNearIsLarge);
        wanted = std::max(wanted, looks / std::max(height, 1) / kMargin);
    }

    Empila_Vista_Previa();
    const float scale = float(1 / wanted);
    if (animated) {
        // The camera gets there by following the glide, so following is switched on in the
        // settings. It stays on even if the glide then doesn't start.
        if (auto& follow = Config->TiempoReal.CenterMode_MovingMap; follow == 0) {
            follow = kFollowCentred;
            Actu_Checks_Global();
        }
        if (!Visor2DVacio() &&
            Tool<CameraGlide>().Start(framed().Centro(), scale, northUp ? 0 : kKeepHeading, altitude)) {
            if (fits) Tool<FittedView>().FitOnArrival(look);
            return true;
        }
    }
    Tool<CameraGlide>().Finish();
    if (northUp) idc.SetRumboVista(0);
    fits ? Tool<FittedView>().Fit(idc, look) : LookAt(idc, framed(), scale, altitude);
    return true;
}

bool TVisor_VarnoGPS::StartTransicionadorCoord(const TPuntoCoord& to, float scale, float heading) {
    return !Visor2DVacio() && Tool<CameraGlide>().Start(to, scale, heading);
}

void TVisor_VarnoGPS::SizeChanged() {
    idc.base_image_old = true;
    if (!idc.Proyeccion()) return;
    // DatosC is tested before Datos() is used, as there may be no document yet.
    const bool follows = DatosC && Datos().cameraAnchor && !idc.follow_suspended;
    if (idc.modo == MODE_3D) {
        if (follows) return;               // it stands where the camera holds it
        idc.Calcula_Escala_de_Dist_Ojo();  // the camera stays where it is
        return idc.PosicionaP(idc.target, nullptr, -1, &InvTodo);
    }
    // FitAgain refuses once the scale or the target differs from what it noted; the present target
    // and scale are then kept.
    if (follows || !Tool<FittedView>().FitAgain(idc)) idc.PosicionaP(idc.target, nullptr, -1, &InvTodo);
}

// ---- What the view shows

bool TVisor_VarnoGPS::Visor2DVacio() { return !idc.Proyeccion() || !DatosC || !Datos().Mapas().HayChart(); }

bool TVisor_VarnoGPS::Obten_Rect_Pantalla(TRectCoord& area, float share) {
    if (Visor2DVacio()) return false;
    TRectIG r = idc.GetClientRect();
    // At a share of 0.5 a window 1000 pixels wide loses 250 on each side. From 0.99 on the whole
    // window counts.
    if (share < 0.99) r.Inflate(TruncInt(r.Ancho() * (share - 1) / 2), TruncInt(r.Alto() * (share - 1) / 2));
    area.Vacia();
    for (const TPointIG& corner : {TPointIG(r.left, r.top), TPointIG(r.right, r.top),
                                   TPointIG(r.right, r.bottom), TPointIG(r.left, r.bottom)}) {
        TPuntoCoord place;
        if (!idc.cvar_inv(corner, place)) {  // the sky, or beyond the world's edge
            // The other corners can't bound the area then, so it becomes the whole world.
            area.SetAllWorld();
            break;
        }
        area.Incrementa(place);
    }
    return area.filled;
}

bool TVisor_VarnoGPS::GetCoordsPantallaSuperf(const TPointIG& pixel, TPuntoCoord& place) {
    if (Visor2DVacio()) return false;
    // With relief models the line of sight may meet a slope before the plane, so HeightServer
    // finds the ground; otherwise the plane gives the place and Altura_Suelo its height.
    if (idc.modo == MODE_3D && Datos().Relieves().HasModels()) {
        const bool found = Tool<HeightServer>().GroundInSight(pixel, place);
        place = WithinHalfTurn(place);
        return found;
    }
    if (!idc.cvar_inv(pixel, place)) return false;
    place = WithinHalfTurn(place);
    place.alt = Datos().Altura_Suelo(place, false, kNoGround);
    return true;
}

// ---- The projection

void TVisor_VarnoGPS::Set_IDC_Projection() {
    TProyeccion chosen;
    DString error;
    // The projection of the settings goes first, if it is chosen and can be read; then that of the
    // primary map. With neither, the camera keeps the one it has.
    if (Config->Mapa.PrimaryMapMode == kProjectionOfSetting &&
        chosen.Lee_IMP(Config->Mapa.PrimaryProjection.d_str(), error)) {
        idc.Set_Proyeccion(chosen);
    } else if (TMapa* primary = Datos().Mapas().HayChart() ? Datos().Mapas().Primario() : nullptr;
               primary && !ProjectionInView(*primary).Es_NULL()) {  // an empty hyper map has none
        const TProyeccion& shown = ProjectionInView(*primary);
        // The addresses are compared: the map's angle holds for its own projection object, and
        // another one is shown with 0.
        idc.map_angle = &shown == &primary->GetProyeccionView() ? primary->Get_Angulo_Proy_BMP() : 0;
        idc.Set_Proyeccion(shown);
    }
    idc.Calcula_Matrices();
    idc.base_image_old = true;
}

void TVisor_VarnoGPS::Calcula_Vistas_Chart_Primario(bool useView, const TPerfil& view, bool notify) {
    // Both are taken before the projection changes: the view for Restore, and a copy of the
    // projection to compare with, as the camera will then answer with the new one.
    KeptView before(idc);
    const TProyeccion former = idc.Proyeccion() ? *idc.Proyeccion() : TProyeccion();
    if (Datos().Mapas().HayChart())
        Set_IDC_Projection();
    else
        idc.Proyeccion_NULL();
    const bool restored = useView && Set_Vista_Perfil(view);
    // After a change of projection the scale of the profile could mean another size on the ground,
    // so the view from before is put in its place.
    if (restored && idc.modo == MODE_Flat && !(former == *idc.Proyeccion())) before.Restore();
    if (notify) Modificado_Objetos(false, nullptr, DM_Opened);
    if (!restored) VerTodo(false, false);
    Invalidate(nullptr);
}

bool TVisor_VarnoGPS::Recarga_Chart_Vacia(const TRectCoord& area, const TProyeccion* projection) {
    TRectIG client = idc.GetClientRect();
    if (client.Ancho() <= 0 || client.Alto() <= 0) client = {0, 0, kBlankMapSide, kBlankMapSide};
    TRectCoord covered = area;
    if (covered.Solo_1_Punto()) covered.Expandete(kUsualSize);
    auto blank = std::make_unique<TMapa>(&Datos().Mapas());
    DString error;
    // On success the collection owns the map, hence the release below; on failure the unique_ptr
    // deletes it and the view is left with no projection, for which Visor2DVacio answers true.
    if (!blank->Set_Vacia(covered, client.Ancho(), client.Alto(), projection) ||
        !Datos().Mapas().Anyade_Chart(blank.get(), error, nullptr, nullptr)) {
        idc.Proyeccion_NULL();
        return false;
    }
    blank.release();
    Set_IDC_Projection();
    return true;
}
