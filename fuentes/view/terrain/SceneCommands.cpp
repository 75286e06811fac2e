// Switching between the flat map, the tilted one and the 3D view; the simulator.
#include "view/terrain/SceneCommands.h"

#include <limits>
#include <numeric>

#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dem3d/grid/TFiltroDibDem.h"
#include "dem3d/relief/TRelieves.h"
#include "dem3d/scene/TSimulador3D.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/mapset/TCjtoCharts.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "navigation/services/TKelmLogger.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/FieldTexts.h"
#include "tracks/sections/TTramoTrack.h"
#include "view/ViewAnimator.h"
#include "view/WindowCallbacks.h"
#include "view/commands/Edits.h"
#include "view/terrain/CameraGlide.h"
#include "view/terrain/Elevations.h"
#include "view/terrain/HeightServer.h"
#include "waypoints/TBalizas.h"

namespace {

using Call = const CommandCall&;

// The setting "Mode3Dbutton3": through which views the button steps.
enum ButtonSteps { STEPS_All = 1, STEPS_FlatAnd3D = 2, STEPS_ByMaps = 3, STEPS_FlatAndTilted = 4 };
// The tilt is an angle from the vertical view: 0.1 radians, some 6 degrees, still pass for flat.
constexpr float kTiltSpeed = 1, kTilted = 0.1f;  // radians per second; radians
constexpr float kChaseDistance = 150;            // metres, from which the vehicle is well seen
// Four times 150 makes 600 metres; farther away the user is taken to have chosen his own distance.
constexpr float kStillChasing = 4;               // times that: the user has zoomed a little

// STEPS_ByMaps is resolved here, so that callers meet just the concrete choices. With rasters open
// the tilted view is left out of the round, otherwise the button goes through all three.
int StepsOfButton(TVisor_VarnoGPS& view) {
    const int steps = Config->_3D.Mode3Dbutton3;
    if (steps != STEPS_ByMaps) return steps;
    return view.Datos().Mapas().HayRastersNoDems() ? STEPS_FlatAnd3D : STEPS_All;
}

// With STEPS_All the round is flat, tilted, 3D, flat. IsReal3DPosible stands last in the condition
// because it may open a model, which would be wasted when the steps exclude 3D.
int NextMode(TVisor_VarnoGPS& view, int shown, int steps) {
    if (shown == MODE_Flat) return steps == STEPS_FlatAnd3D ? MODE_3D : MODE_Tilted;
    return shown == MODE_Tilted && steps != STEPS_FlatAndTilted && IsReal3DPosible(view) ? MODE_3D
                                                                                         : MODE_Flat;
}

// Where no elevation model reaches, the ground is a plain at 0, and trips over land lie on it.
bool StandsAtAltitudes(bool onPlain, TVolGPS& track) {
    return track.Vuelo_con_Alturas() && !(onPlain && StaysOnGround(track));
}

// The lowest and the highest altitude of what the map shows.
class AltitudesInSight {
public:
    AltitudesInSight(bool onPlain, const TRectCoordf& seen) : onPlain_(onPlain), seen_(seen) {}

    void Add(TElementoGPS& e) {
        // A section adds just its own range of the track's points, while a whole track goes from 0
        // to its last point; for an empty track that is -1, and the loop over the points doesn't
        // run.
        if (auto* section = dynamic_cast<TTramoTrack*>(&e))
            return Add(*section->track, section->first, section->last);
        if (auto* track = dynamic_cast<TVolGPS*>(&e)) return Add(*track, 0, track->NumeroPuntos() - 1);
        if (auto* waypoint = dynamic_cast<TBaliza*>(&e)) return Add(*waypoint);
        // The file is asked for the waypoints inside the area instead of being walked through. The
        // `else` below belongs to this `if`, not to the loop.
        if (auto* file = dynamic_cast<TBalizasBase*>(&e))
            for (TBaliza* waypoint : file->WaypointsIn(seen_.w, seen_.s, seen_.e, seen_.n, false))
                Add(*waypoint);
        else if (TElementoGPS* const file = e.GetPersistentElem(); file && file != &e)
            Add(*file);
    }
    // The limits start inverted, lowest at the greatest float and highest at the least one, so
    // they stay crossed until the first altitude sets both. Middle() has a meaning only when this
    // is false; altitudes of 200 and 1000 give 600.
    bool Empty() const { return highest_ < lowest_; }
    float Middle() const { return std::midpoint(lowest_, highest_); }

private:
    void Add(TVolGPS& track, int first, int last) {
        TRectCoord extent;
        TRectCoordf covered;
        if (!StandsAtAltitudes(onPlain_, track) || !track.Incre_Extremos(extent)) return;
        covered.Importa_RectCoord(extent);
        // The box of the track is compared first, which spares walking the points of tracks that
        // lie elsewhere. Contact of the boxes isn't enough, though: a point counts only if it lies
        // inside the area itself.
        if (!covered.Rect_Contacto(seen_)) return;
        for (int i = std::max(first, 0); i <= last && track.puntos.Existe(i); i++)
            Add(track.puntos[i].Coord, track.puntos[i].Altura());
    }
    void Add(const TBaliza& waypoint) {
        if (waypoint.HasAltitude() && (!onPlain_ || Registro.EsVarnoGPS_Ulsen()))
            Add(waypoint.Coord, waypoint.Coord.alt);
    }
    void Add(const TPuntoCoord& place, float altitude) {
        if (!seen_.Punto_Interior(place)) return;
        lowest_ = std::min(lowest_, altitude), highest_ = std::max(highest_, altitude);
    }

    const bool onPlain_;
    const TRectCoordf seen_;
    float lowest_ = std::numeric_limits<float>::max(), highest_ = std::numeric_limits<float>::lowest();
};

// The middle altitude of what lies there of the element, else of all tracks and waypoints; 0 without any.
float AltitudeInSight(TVisor_VarnoGPS& view, bool onPlain, const TRectCoordf& area, TElementoGPS* first) {
    AltitudesInSight altitudes(onPlain, area);
    if (first) altitudes.Add(*first);
    for (const TTipoObjetoGPS kind : {OBJ_Track, OBJ_WaypointFile}) {
        // Tracks and waypoints aren't mixed: waypoint files are asked only when neither the
        // element nor the tracks gave an altitude.
        if (!altitudes.Empty()) break;
        VectorP<TElementoGPS> painted(10, 10, false);
        view.Datos().GetElemsPintar(kind, painted);
        for (TElementoGPS& e : painted) altitudes.Add(e);
    }
    return altitudes.Empty() ? 0 : altitudes.Middle();
}

// How far the camera must stand back for all that the flat map shows whole to stay in the tilted picture.
class DistanceForTilt {
public:
    explicit DistanceForTilt(TVisor_VarnoGPS& view)
        : document_(view.Datos()),
          camera_(view.idc),
          onPlain_(!view.Tool<HeightServer>().HasGroundAt(camera_.GetCoordCenter())),
          seen_(camera_.visible_rect),
          unturn_(TMatriz3Giro(camera_.map_angle - camera_.Rumbo())) {
        const TRectIG client = camera_.GetClientRect();
        // Degrees times pi/360 is half the field of view in radians. The result is how far from
        // the middle a point may lie per metre of depth: with a field of 60 degrees it would be
        // 0.97 * tan 30 = 0.56, so 56 metres at a depth of 100. The factor leaves a margin of 3
        // percent at the edge.
        slopeY_ = kWithinEdge * std::tan(IDCcoord::FieldOfView() * M_PI / 360);
        slopeX_ = slopeY_ * client.Ancho() / std::max(client.Alto(), 1);
    }

    void Add(TElementoGPS& e) {
        TRectCoord extent;
        // What reaches beyond the visible area is left out, or a large map seen in part would push
        // the camera back until it fitted whole.
        if (!e.Incre_Extremos(extent) || !extent.filled || !IsWhole(extent)) return;
        const auto corners = {extent.ExtremoSW(), extent.ExtremoSE(), extent.ExtremoNE(), extent.ExtremoNW()};
        if (auto* track = dynamic_cast<TVolGPS*>(&e)) {
            const bool flies = StandsAtAltitudes(onPlain_, *track);
            // A track that lies on the ground is given the height of the point looked at, so its
            // difference in height becomes 0.
            const auto altitude = [&](float own) { return flies ? own : camera_.target.z; };
            // The four corners at the lowest and the highest altitude enclose the track. If those
            // eight points need no more than the distance found so far, its points can't ask for
            // more. Otherwise they are walked one by one, because the box may be much larger than
            // the track itself.
            const bool boxFits = std::ranges::all_of(corners, [&](const TPuntoCoord& corner) {
                return DistanceFor(corner, altitude(track->altura_min)) <= metres_ &&
                       DistanceFor(corner, altitude(track->altura_max)) <= metres_;
            });
            if (boxFits) return;  // as it does for most of many tracks
            for (const TPuntVol& point : track->puntos) Add(point.Coord, altitude(point.Altura()));
            return;
        }
        // Other elements are judged by their corners at ground level. In the tilted map the
        // altitude plays no part in the distance, so the ground isn't asked for it.
        for (const TPuntoCoord& corner : corners)
            Add(corner, InSpace() ? document_.Altura_Suelo(corner, true, 0) : 0);
    }
    double Metres() const { return metres_; }

private:
    static constexpr double kWithinEdge = 0.97;

    bool InSpace() const { return camera_.modo == MODE_3D; }
    bool IsWhole(const TRectCoord& extent) const {
        return seen_.Punto_Interior(extent.ExtremoSW()) && seen_.Punto_Interior(extent.ExtremoNE());
    }
    void Add(const TPuntoCoord& place, double altitude) {
        metres_ = std::max(metres_, DistanceFor(place, altitude));
    }
    // The distance from the point looked at which the camera needs to have this place within the
    // picture. `nearer` is how much closer the place is to the camera than that point, `above` its
    // offset up or down in the picture. With cosine 0.8, sine 0.6, slope 0.56 and a place 100
    // metres towards the viewer at equal height, they are 60 and -80, which gives 60 + 80 / 0.56,
    // about 203 metres.
    double DistanceFor(const TPuntoCoord& place, double altitude) const {
        static const double kUp = std::cos(ViewAnimator::kDefaultTilt),
                            kAhead = std::sin(ViewAnimator::kDefaultTilt);
        vector3D at;
        // A place outside the projection asks for no distance, so it can't influence the maximum.
        if (!camera_.Coord_a_Proy(place, at)) return 0;
        // The turn brings the offset from the map's axes to those of the picture, where x runs
        // sideways and y away from the viewer.
        const vector2D flat = unturn_ * (at - camera_.target).vec2D();
        const double height = InSpace() ? (altitude - camera_.target.z) * Config->_3D.Z_Proportion : 0;
        const double nearer = height * kUp - flat.y * kAhead, above = flat.y * kUp + height * kAhead;
        return nearer + std::max(std::abs(flat.x) / slopeX_, std::abs(above) / slopeY_);
    }

    TDatos_VarnoGPS& document_;
    const IDC_VarnoGPS& camera_;
    const bool onPlain_;
    const TRectCoordf seen_;
    const TMatriz3 unturn_;
    double slopeX_, slopeY_, metres_ = 0;
};

// What the flat map's scale was before the camera stepped back, and is again if the user hasn't changed it.
struct StepBack {
    double scale = 0;
    float growth = 1;
};

void StepBackForTilt(TVisor_VarnoGPS& view) {
    IDC_VarnoGPS& camera = view.idc;
    // Cleared before the work, so that no old step remains on record when the camera can stay
    // where it is.
    view.Tool<StepBack>() = {};
    const double before = camera.Escala();
    TDatos_VarnoGPS& document = view.Datos();
    DistanceForTilt distance(view);
    for (const TTipoObjetoGPS kind : {OBJ_Track, OBJ_Route, OBJ_WaypointFile}) {
        VectorP<TElementoGPS> painted(10, 10, false);
        document.GetElemsPintar(kind, painted);
        for (TElementoGPS& e : painted) distance.Add(e);
    }
    for (int i = 0; i < document.Mapas().Numero(); i++)
        if (TMapa& map = *document.Mapas().ElemN(i); !map.backdrop && map.bits.visible) distance.Add(map);
    if (distance.Metres() <= camera.eye_distance) return;
    // A smaller scale means a more distant camera. With the eye at 1000 and 1250 needed the factor
    // is 0.8: a scale of 2 becomes 1.6, and the growth kept for the way back is 1.25.
    camera.Modifica_Escala(float(camera.eye_distance / distance.Metres()), nullptr);
    view.Tool<StepBack>() = {camera.Escala(), float(before / camera.Escala())};  // the scale has its limits
}

// The scale from which the camera came close to the simulator's vehicle, where maps are only a blur.
struct Chase {
    double scale = 0;          // 0: it didn't
    bool steppedBack = false;  // the scale was that of StepBack
};

void StartChase(TVisor_VarnoGPS& view) {
    IDC_VarnoGPS& camera = view.idc;
    const TSimulador3D& simulator = view.Datos().Simulator3D();
    // A camera that is within 150 metres already stays there, and then nothing is recorded to go
    // back to.
    if (!simulator.active || camera.modo != MODE_3D || camera.eye_distance <= kChaseDistance) return;
    // Both values are read before the camera moves, as the next call changes the scale.
    view.Tool<Chase>() = {camera.Escala(), view.Tool<StepBack>().scale == camera.Escala()};
    camera.Posiciona_Centro_y_Escala(simulator.position,
                                     float(camera.DistOjo_to_Pixelsmetro(kChaseDistance)));
}

// A scale that the user has chosen meanwhile stays.
void EndChase(TVisor_VarnoGPS& view) {
    IDC_VarnoGPS& camera = view.idc;
    // Taking the record out leaves an empty one, so a second call finds scale 0 and does nothing.
    const Chase chase = std::exchange(view.Tool<Chase>(), {});
    if (chase.scale <= 0 || camera.modo != MODE_3D) return;
    if (camera.eye_distance > kStillChasing * kChaseDistance) return;
    camera.Modifica_Escala(float(chase.scale / camera.Escala()), nullptr);
    // SetViewMode compares the scales for equality. The restored one may differ by rounding or by
    // a limit, so the record takes the value that really resulted.
    if (chase.steppedBack) view.Tool<StepBack>().scale = camera.Escala();
}

// The camera goes on looking at the same place.
void Enter3D(TVisor_VarnoGPS& view) {
    IDC_VarnoGPS& camera = view.idc;
    view.Tool<HeightServer>().ResetTimer();
    RegistraGPS("---> Entramos en modo 3D+");
    camera.modo = MODE_3D;
    // The height depends on the visible area, and must be known before the eye is calculated from
    // the point looked at.
    camera.target.z =
        AltitudeToLookAt(view, camera.GetCoordCenter(), camera.visible_rect, view.Datos().selected);
    camera.Calcula_Ojo();
    camera.Actualiza_Scrolls();
}

void SetViewMode(TVisor_VarnoGPS& view, int wanted) {
    IDC_VarnoGPS& camera = view.idc;
    ViewAnimator& animator = view.Tool<ViewAnimator>();
    // This has to come while `modo` is still the old one: EndChase restores the scale only in 3D.
    if (wanted != MODE_3D) EndChase(view);
    if (wanted == MODE_Flat) {
        // The step is undone only if the scale is exactly the one it left. An empty record holds
        // 0, which no scale in use equals.
        if (const StepBack back = view.Tool<StepBack>(); back.scale == camera.Escala())
            camera.Modifica_Escala(back.growth, nullptr);
        // The mode isn't changed here: the picture first has to tilt back, and meanwhile Get3DMode
        // reports flat.
        return animator.StartTilting(-kTiltSpeed);
    }
    // Read now, because `modo` is overwritten below.
    const bool flat = camera.modo == MODE_Flat;
    if (wanted == MODE_3D) {
        Enter3D(view);
    } else if (camera.modo == MODE_3D) {
        TVisorVarnoGPSFormat_Cache::Cierra_OpenGL();
        camera.Cancela_Vista_3D(false);
    }
    // The flat mode has returned above, so the preferred mode kept in the settings is the tilted
    // or the 3D one.
    Config->Vistas.Preferred_3Dmode = camera.modo = wanted;
    // After the mode and the height looked at are set, since the distance is measured with both.
    // The chase comes next because it notes whether the present scale is that of this step.
    if (flat) StepBackForTilt(view);
    if (wanted == MODE_3D) StartChase(view);
    // A view that is tilted already keeps its angle, unless it is just on its way to flat, which
    // is then reversed.
    if (camera.AnguloX() <= kTilted || animator.Flattening()) animator.StartTilting(kTiltSpeed);
}

// The parameter names the mode; without one it is the button's next.
void Click_Command_Vistas_3D(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    if (view.Visor2DVacio()) return;
    // Movements still under way are ended first, so that the new mode starts from a camera at
    // rest.
    view.Anula_ZoomPan();
    view.Tool<CameraGlide>().Finish();
    const int shown = Get3DMode(view), steps = StepsOfButton(view);
    // An empty parameter or a negative number leaves the choice to the button; numbers above
    // MODE_3D are cut to it.
    const bool named = *call.param && std::atoi(call.param) >= 0;
    int wanted = named ? std::min<int>(std::atoi(call.param), MODE_3D) : NextMode(view, shown, steps);
    if (wanted == MODE_3D && shown != MODE_3D && steps != STEPS_FlatAndTilted && !IsReal3DPosible(view) &&
        steps == STEPS_All)
        wanted = named ? MODE_Tilted : MODE_Flat;
    if (wanted == shown) return;
    // Asked only once 3D is really about to be entered, so other changes of mode work on a display
    // that can't show it.
    if (wanted == MODE_3D && !view.Tool<Scene3D>().isPossible())
        return view.ShowError(
            PtrIdiomaDef->Section3D[21316]);  // "The 3D view needs OpenGL, which doesn't..."
    KelmLogger->LogNavigationMode(wanted);
    SetViewMode(view, wanted);
    view.InvalidateAll();
    view.Actu_Checks_Global();
}

CommandState StateOf3DView(Call call) {
    const int shown = Get3DMode(call.view);
    return {!call.view.Visor2DVacio(), *call.param ? shown == std::atoi(call.param) : shown != MODE_Flat};
}

void Click_Command_Vistas3D_Simulador(CommandCall& call) {
    const auto& show = call.view.Window().onMuestraSimVuelo3D;
    if (!show) return;
    // The notice belongs to opening: it isn't shown while the simulator's frame is there, but the
    // callback runs in both cases.
    if (!call.view.isFrameOn(CMD_Simulator3D))
        ShowNotice(PtrIdiomaDef->Section3D[7],  // "The simulator flies a helicopter over the..."
                   Config->Windows.Mostras_Aviso_Simulador_3D);  // how it is steered
    show();
}

CommandState StateOfSimulator(Call call) {
    const bool open = call.view.isFrameOn(CMD_Simulator3D);
    // An open frame keeps the command enabled even when the view has become empty.
    return {call.view.Window().onMuestraSimVuelo3D && (open || !call.view.Visor2DVacio()), open};
}

void Click_Command_Vistas3D_VerSombras_Vuelo(CommandCall& call) {
    // Only 0 and 1 are swapped; another value stays as it is, as if the command hadn't been given.
    if (auto& mode = Config->_3D.Modo_Pintar_Track_Suelo_3D; mode == 0 || mode == 1) mode = 1 - mode;
    call.view.Invalidate(nullptr);
    call.view.Actu_Checks_Global();
}

bool ShadesMaps() {
    return Config->Mapa.DrawMapsShadingRelief && Config->DEM.Sombreado_Todo_DEM != LIGHT_None;
}

void Click_Command_Mapas_Ver_Sobreados_Dem(CommandCall& call) {
    const bool shaded = *call.param ? std::atoi(call.param) != 0 : !ShadesMaps();
    Config->Mapa.DrawMapsShadingRelief = shaded;
    // Shading needs a light as well as the switch. Switching on without one would show nothing, so
    // the north is chosen; switching off leaves the light for the next time.
    if (shaded && !ShadesMaps()) Config->DEM.Sombreado_Todo_DEM = LIGHT_North;
    call.view.Datos().Relieves().CancelaFiltros();
    call.view.Actu_Checks_Global();
    call.view.InvalidateAll();
}

}  // namespace

int Get3DMode(TVisor_VarnoGPS& view) {
    return view.Tool<ViewAnimator>().Flattening() ? int(MODE_Flat) : view.idc.modo;
}

float AltitudeToLookAt(TVisor_VarnoGPS& view, const TPuntoCoord& middle, const TRectCoordf& area,
                       TElementoGPS* first) {
    const bool onPlain = !view.Tool<HeightServer>().HasGroundAt(middle);
    // The highest of the three wins: ground at 300 and data around 1500 give 1500, while ground at
    // -20 without data gives 0.
    return std::max(
        {view.Datos().Altura_Suelo(middle, true, 0), AltitudeInSight(view, onPlain, area, first), 0.0f});
}

void StartSimulator3D(TVisor_VarnoGPS& view) {
    if (view.Visor2DVacio()) return;
    TSimulador3D& simulator = view.Datos().Simulator3D();
    view.Tool<HeightServer>();
    simulator.Empieza_3Dp(view.Tool<ViewAnimator>().Hora_Actual_Play(), view.idc);
    // After the start, because StartChase does nothing while the simulator is inactive, and moves
    // the camera to its position.
    StartChase(view);
    view.Datos().cameraAnchor = &simulator;
    view.idc.follow_suspended = 0;
    view.StartTimerPlay(true);
    view.Actu_Checks_Global();
}

bool AdvanceSimulator3D(TVisor_VarnoGPS& view) {
    TSimulador3D& simulator = view.Datos().Simulator3D();
    if (!simulator.active) return false;
    HeightServer& heights = view.Tool<HeightServer>();
    simulator.Avanza(view.Tool<ViewAnimator>().Hora_Actual_Play(), &heights);
    vector3D at;
    // The heights are watched around the vehicle as it moves; a position that can't be projected
    // ends the watch.
    heights.Watch(view.idc.Coord_a_Proy(simulator.position, at) ? std::optional(at.vec2D()) : std::nullopt);
    return true;
}

void StopSimulator3D(TVisor_VarnoGPS& view) {
    TDatos_VarnoGPS& document = view.Datos();
    TSimulador3D& simulator = document.Simulator3D();
    // Inactive before anything else, so that AdvanceSimulator3D has nothing more to do.
    simulator.active = simulator.recording = false;
    EndChase(view);
    view.Tool<HeightServer>().Watch(std::nullopt);
    simulator.track = nullptr;
    // Another element may have become the anchor meanwhile, and then it keeps the camera.
    if (document.cameraAnchor == &simulator) document.cameraAnchor = nullptr;
    view.Invalidate(nullptr);
}

CommandRows SceneCommands() {
    return {
        {CMD_View3D, TABLE_Global, Click_Command_Vistas_3D, StateOf3DView},
        {CMD_View3DWhileMoving, TABLE_Global, Click_Command_Vistas_3D, StateOf3DView},
        {CMD_Simulator3D, TABLE_Desktop, Click_Command_Vistas3D_Simulador, StateOfSimulator},
        {CMD_ShadowOfFlight, TABLE_Desktop, Click_Command_Vistas3D_VerSombras_Vuelo,
         [](Call) {
             return CommandState{true, Config->_3D.Modo_Pintar_Track_Suelo_3D != 0};
         }},
        {CMD_HillShading, TABLE_Global, Click_Command_Mapas_Ver_Sobreados_Dem,
         [](Call) {
             return CommandState{true, ShadesMaps()};
         }},
    };
}
