/*
 * Warns of waypoints and speed cameras as the selected mobile comes near them, and closes their
 * pictures as it leaves. Search gathers what is in range and may warn, and Update compares that
 * with `near_`, the set of the time before: newcomers sound, pop up and play their attachments.
 * `passedOver_` and `way_` hold the cameras that were withheld and the route at that time, on
 * which the next decision rests. `shown_` holds attachments that have played, until ShowAgain lets
 * them play again. The elements are kept by references that may have become null, and are tested
 * before use.
 */
#include "view/navigation/ProximityAlarms.h"

#include "base/TRegistra.h"
#include "document/collections/TVecBalizasPOIs.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "files/markup/HtmlText.h"
#include "files/translations/TIdiomaDef.h"
#include "navigation/services/TThreadPitidos.h"
#include "view/Messages.h"
#include "view/WindowCallbacks.h"
#include "view/attachments/Attachments.h"
#include "view/navigation/Guidance.h"
#include "view/navigation/LiveParts.h"
#include "waypoints/TBalizas.h"

namespace {

// A waypoint's own attachments come before those of its file; null if neither has any.
TContenedor* AttachmentsOf(TBaliza& waypoint) {
    if (TContenedor* own = waypoint.GetContenedor()) return own;
    return waypoint.GetPadre() ? waypoint.GetPadre()->GetContenedor(-1) : nullptr;
}

void Play(TVisor_VarnoGPS& view, TContenedor& attached, RunFiles which, bool camera) {
    const auto& live = Config->TiempoReal;
    // The alarm sound has been started just before. If the camera's sole attachment is that same
    // file, it would be heard twice.
    if (const TFitxCont* only = camera && live.Waypoint_Alarm ? attached.F_Busca_Unico_Para_Play() : nullptr)
        if (live.Nombre_Fitx_Alarma_Radar.d_str() == only->nombre.nom_fitx_ext())
            return;  // it has just sounded
    DString untold;
    Ejecuta_Contenedor(view, attached, camera ? RUN_Alarm : RUN_Proximity, untold, which);
}

void Ejecuta_Alarma_Baliza(bool camera) {
    const auto& live = Config->TiempoReal;
    if (live.Waypoint_Alarm)
        ThreadPitidos->Ejecuta_WAV(
            (camera ? live.Nombre_Fitx_Alarma_Radar : live.Nombre_Fitx_Alarma2).d_str(), WAV_Alarm);
}

// For other programs.
void SaveNearWaypoints(const std::vector<TBaliza*>& inRange) {
    TStringNomFitx file = "DRUVEL_WPT_ACTUAL.wpt";
    file.Set_Path_Exe_o_AppData();
    // An empty range removes the file, so that other programs don't go on reading waypoints that
    // have been left behind.
    if (inRange.empty()) return void(TFitxUtils::Delete_File(file));
    TBalizas copies;
    for (const TBaliza* waypoint : inRange) copies.Anyade() = *waypoint;
    DString error;
    copies.GravateComo(file, error);
}

DString Question() {
    TStringNomFitx file = "autoplay.txt";
    DString text;
    if (TFicheroZKV input;
        file.Set_Path_Exe() && input.Abre(file, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text))
        input.Lee_Todo_Str(text);
    GetTextFile(file, text);
    return text;
}

}  // namespace

static bool IsCamera(TBaliza& waypoint) { return waypoint.GetPadre() && waypoint.GetPadre()->IsRadar(); }

// Routes and the user's own files hold copies of others' waypoints, of speed cameras too.
static bool IsSamePlace(const TBaliza& a, const TBaliza& b) {
    // The latitudes are compared first because that is cheap: 1e-5 degrees are about 1.1 m, so
    // this excludes nothing that lies within a metre. Two points with different names stay two,
    // even at one spot.
    constexpr double kMetres = 1, kDegrees = 1e-5;
    return &a == &b || (std::abs(a.Coord.Lat() - b.Coord.Lat()) < kDegrees && a.nombre == b.nombre &&
                        Distancia(a.Coord, b.Coord) < kMetres);
}

// Compares places, not addresses, so that a copy from another file isn't news.
static bool IsAmong(const std::vector<ElementRef<TBaliza>>& known, const TBaliza& waypoint) {
    return std::ranges::any_of(known, [&](const ElementRef<TBaliza>& one) {
        return one.get() && IsSamePlace(*one.get(), waypoint);
    });
}

// Who leaves his road route soon gets another one.
static bool IsGuidedByRoad(const Mobile& mobile) {
    // A short stray from the route still counts as guided, up to 9 in the count; from 10 on the
    // route no longer decides which cameras warn.
    constexpr int kFixesToNewRoute = 10;
    return mobile.Ruta_Nav && (mobile.Ruta_Nav->EsRutaOnRoad() || mobile.Navegacion_Ruteada) &&
           mobile.Cuenta_Fuera_Ruta < kFixesToNewRoute;
}

// Infinite for a camera that wasn't withheld, so that the distance test in MayWarn lets it through
// at once.
double ProximityAlarms::MetresWhenPassedOver(const TBaliza& camera) const {
    const auto it =
        std::ranges::find_if(passedOver_, [&](const PassedOver& one) { return one.camera.get() == &camera; });
    return it == passedOver_.end() ? INFINITY : it->metres;
}

// While he is guided, those count that his route passes. Once he has arrived, he hears of the others if they
// are close, or when he drives on towards them.
bool ProximityAlarms::MayWarn(const Mobile& mobile, const TBaliza& camera) const {
    // Without a route, a camera withheld at 1000 m warns from 750 m, and one withheld at 240 m
    // from 200, as 180 would be less than kClose.
    constexpr double kClose = 200, kMuchNearer = 0.75;  // metres, and a share of them
    if (AwaitsRoads(view_)) return false;
    if (const double metres = MetresWhenPassedOver(camera);
        !mobile.Ruta_Nav &&
        Distancia(mobile.UltimoV().Coord, camera.Coord) > std::max(kClose, kMuchNearer * metres))
        return false;
    // On an unchanged route a camera that warns already goes on doing so, even when it is passed
    // and no longer ahead. With a new route it is judged again.
    if (!IsGuidedByRoad(mobile) || (mobile.Ruta_Nav == way_ && IsAmong(near_, camera))) return true;
    // Measured along the route; the camera's own radius can widen the reach but not narrow it.
    const double ahead = DistanceAhead(view_, mobile, camera),
                 reach = std::max(std::abs(Config->TiempoReal.DefaultRADAR_radius), camera.Radio.AsFloat());
    return ahead >= 0 && ahead < reach;
}

// Each place once, as a camera if it is one.
std::vector<TBaliza*> ProximityAlarms::Search(const TPuntoCoord& place, Mobile& mobile) {
    VectorS<TBaliza*> found;
    view_.Datos().Busca_Proximidad(place, mobile.Rumbo_Real, mobile.Velocidad, mobile.Dist_Proximidad, found);
    std::vector<TBaliza*> inRange;
    std::vector<PassedOver> passedOver;
    // Cameras first: a copy of one in a route or another file then meets it in `inRange` and is
    // dropped, so that the place warns as a camera.
    for (const bool cameras : {true, false})
        for (TBaliza* waypoint : found) {
            const auto isIt = [&](TBaliza* other) { return IsSamePlace(*other, *waypoint); };
            if (IsCamera(*waypoint) != cameras || std::ranges::any_of(inRange, isIt)) continue;
            if (!cameras || MayWarn(mobile, *waypoint)) {
                inRange.push_back(waypoint);
                continue;
            }
            mobile.Dist_Proximidad = -1;
            // Without a route the earlier distance is kept. If it were renewed, a camera withheld
            // at 1000 m would at 900 m get a limit of 675 instead of 750, and the limit would
            // recede before the driver.
            passedOver.push_back({waypoint, mobile.Ruta_Nav ? Distancia(place, waypoint->Coord)
                                                            : MetresWhenPassedOver(*waypoint)});
        }
    // Replaced only now, as the loop still reads the former list and the former route through
    // MayWarn.
    passedOver_ = std::move(passedOver);
    way_ = mobile.Ruta_Nav;
    return inRange;
}

// Takes all that Search finds; the other variant thins it out first.
void ProximityAlarms::Verifica_Proximidad_Moving_Map_Ex(const TPuntoCoord& place, Mobile& mobile) {
    Update(Search(place, mobile), &mobile);
}

void ProximityAlarms::Verifica_Proximidad_Moving_Map(const TPuntoCoord& place, Mobile& mobile) {
    std::vector<TBaliza*> inRange = Search(place, mobile);
    // Of the waypoints that aren't cameras, three sorts stay: the one on the route, the nearest
    // other one, and those that warn already. If A warns and B comes closer, both remain.
    TBaliza *const onRoute = Fleet(view_).Busca_Proximidad(), *nearest = nullptr;
    for (TBaliza* waypoint : inRange)
        if (waypoint != onRoute && !IsCamera(*waypoint) &&
            (!nearest || Distancia(place, waypoint->Coord) < Distancia(place, nearest->Coord)))
            nearest = waypoint;
    // Each camera warns, as the next may stand close behind. What comes nearer takes nothing away from one
    // that warns already.
    std::erase_if(inRange, [&](TBaliza* waypoint) {
        return waypoint != onRoute && waypoint != nearest && !IsCamera(*waypoint) &&
               !IsAmong(near_, *waypoint);
    });
    Update(inRange, &mobile);
}

void ProximityAlarms::EndWithPosition() {
    const Mobile* const mobile = SelectedMobile(view_);
    // A friend's position doesn't count as one's own. Update clears `live_`, so this runs once and
    // not again until a mobile has been given.
    if (live_ && (!mobile || !mobile->EsActivo() || mobile->Tipo_Movil == MOBILE_Friend)) {
        Update({}, nullptr);
        for (TBalizas& file : view_.Datos().POIs()) file.lastNear.clear();
    }
}

// Takes the waypoint as near without an alarm, so that the next Update doesn't treat it as new.
// Attachments that have played already are noted, for ShowAgain to reset them.
void ProximityAlarms::Knows(TBaliza& waypoint) {
    near_.emplace_back(&waypoint);
    if (TContenedor* const attached = waypoint.GetContenedor(); attached && attached->ya_ejecutado)
        shown_.emplace_back(attached);
}

void ProximityAlarms::ShowAgain() {
    for (const auto& attached : std::exchange(shown_, {}))
        if (attached) attached->ya_ejecutado = false;
}

bool ProximityAlarms::IsCameraNear() const {
    return std::ranges::any_of(near_, [](const auto& one) { return one.get() && IsCamera(*one.get()); });
}

// The waypoint itself, or its file, which all its speed cameras share.
static TElementoGPS* OwnerOfPicture(TBaliza& waypoint) {
    return waypoint.GetContenedor() || !AttachmentsOf(waypoint) ? &waypoint : waypoint.GetPadre();
}

static void Sale_Proximidad_Moving_Map(TVisor_VarnoGPS& view, TBaliza& waypoint,
                                       const std::vector<TBaliza*>& inRange) {
    RegistraComun(DString("TVisor_VarnoGPS_Comun::Sale_Proximidad_Moving_Map ") << waypoint.nombre);
    TElementoGPS* const owner = OwnerOfPicture(waypoint);
    // Cameras of one file may share its picture: it stays open while another of them is in range.
    if (std::ranges::any_of(inRange, [&](TBaliza* other) { return OwnerOfPicture(*other) == owner; })) return;
    view.Post([&view, shown = RefElemento(owner)] {  // its picture closes, which may only be about to open
        if (shown && view.Window().onVisualizaMedia) view.Window().onVisualizaMedia(shown, "");
    });
}

static DString DistanceText(TVisor_VarnoGPS& view, const Mobile& mobile, const TBaliza& camera) {
    // Along the route while he is guided and it leads there, otherwise in a straight line.
    const double ahead = IsGuidedByRoad(mobile) ? DistanceAhead(view, mobile, camera) : -1;
    TValCampo away(ahead >= 0 ? ahead : Distancia(mobile.UltimoV().Coord, camera.Coord), "", nullptr);
    TParamsRetValCampo withUnit{.con_unidad = true};
    view.Prepara_String_Campo(CAMPO_NavDistanceToNextNotice, away, withUnit);
    return away.texto;
}

// `mobile` may be null only with an empty `inRange`, as a newcomer needs it.
void ProximityAlarms::Update(const std::vector<TBaliza*>& inRange, const Mobile* mobile) {
    live_ = mobile;
    const auto before = std::exchange(near_, {inRange.begin(), inRange.end()});
    // Catches a change in number; one waypoint replaced by another is caught in the loop below.
    bool changed = before.size() != inRange.size();
    for (TBaliza* waypoint : inRange)
        if (!IsAmong(before, *waypoint)) {
            changed = true;
            Entra_Proximidad_Moving_Map(*mobile, *waypoint);
        }
    // Leaving goes by address, while entering goes by place. If a copy takes over from its twin,
    // no new alarm sounds, but the twin still leaves.
    for (const auto& left : before)
        if (TBaliza* waypoint = left.get(); waypoint && !std::ranges::count(inRange, waypoint))
            Sale_Proximidad_Moving_Map(view_, *waypoint, inRange);
    if (changed && Config->TiempoReal.SaveNearWaypoints) SaveNearWaypoints(inRange);
}

void ProximityAlarms::Entra_Proximidad_Moving_Map(const Mobile& mobile, TBaliza& waypoint) {
    const auto& live = Config->TiempoReal;
    RegistraComun(DString("TVisor_VarnoGPS_Comun::Entra_Proximidad_Moving_Map ") << waypoint.nombre);
    TContenedor* const attached = AttachmentsOf(waypoint);
    // While the file for other programs is written, a waypoint without attachments gives neither
    // sound nor popup.
    if (live.SaveNearWaypoints && !attached) return;

    const bool camera = IsCamera(waypoint);
    // Whole km/h; zero means that there is no limit, and then the description is shown instead.
    const int limit = int(waypoint.Modo.Velocidad * TModoPresentacion::kKmhPerSpeed);
    Ejecuta_Alarma_Baliza(camera);
    DString what = TextOfHtml(waypoint.GetSubString(TBaliza::Description));
    if (limit) what = DString() << limit << " km/h";
    if (camera) what << (what.strlen() ? ", " : "") << DistanceText(view_, mobile, waypoint);
    if (!what.strlen()) what = PtrIdiomaDef->MovingMap[22264];  // "close by"
    // A waypoint without a name is called by its number in the file, counted from 1: index 4 gives
    // 5.
    DString name = waypoint.nombre;
    if (const auto* all = dynamic_cast<TBalizasBase*>(waypoint.GetPadre()); all && !name.strlen())
        name << all->Busca(&waypoint) + 1;
    view_.Datos().AlertPopup(name, what, "", 0);

    if (!attached || attached->ya_ejecutado || !attached->Hay_Tipo_Diferente_Para_Play(TipoCont_Logo_Grande))
        return;
    // The navigation says the sound of a route's waypoint itself, when it is passed.
    const TTrackRutaBase* const line = mobile.Ruta_Nav;
    // Index 0, the first waypoint of the line, isn't taken as one of the route here.
    const bool ofRoute = line && !line->EsRutaOnRoad() && line->waypoint_holder->Busca(&waypoint) > 0;
    // No sound for who drives well below the limit: with a limit of 90 and a margin of 10, 20 m/s
    // are 72 km/h, and 90 >= 82 keeps it silent; at 25 m/s, 90 >= 100 fails and it sounds. A
    // negative margin turns this off.
    const bool withoutSounds = ofRoute || (limit && live.SpeedAlertRadar >= 0 &&
                                           limit >= mobile.Velocidad * kKmhPerMs + live.SpeedAlertRadar);
    if (live.AskForPlayAttached &&
        (attached->F_Busca_Tipo(TipoCont_Video, true) || attached->F_Busca_Tipo(TipoCont_Sonido, true)))
        AskAndPlay(*attached, withoutSounds, camera);
    else
        Play(view_, *attached, withoutSounds ? FILES_WithoutSounds : FILES_All, camera);
    // Only what has really been marked as played is noted; Play may have returned early.
    if (attached->ya_ejecutado) shown_.emplace_back(attached);
}

void ProximityAlarms::AskAndPlay(TContenedor& attached, bool withoutSounds, bool camera) {
    Play(view_, attached, FILES_OnlyUnasked, camera);
    // Marked before the answer, so that coming near again doesn't ask a second time. It stays
    // marked if he declines.
    attached.ya_ejecutado = true;
    view_.Post([=, this, asked = ElementRef(&attached)] {
        // Tested again after the box, as the attachments may go while it waits for the user.
        if (!asked || !AskYesNo(Question()) || !asked) return;
        asked->ya_ejecutado = false;
        Play(view_, *asked, withoutSounds ? FILES_WithoutSounds : FILES_ButUnasked, camera);
        asked->ya_ejecutado = true;
    });
}
