#include "view/navigation/ProximityAlarms.h"

#include "base/TRegistra.h"
#include "elements/attachments/TContenedor.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "navigation/services/TThreadPitidos.h"
#include "view/Messages.h"
#include "view/WindowCallbacks.h"
#include "view/navigation/LiveParts.h"
#include "waypoints/TBalizas.h"

namespace {

TContenedor* AttachmentsOf(TBaliza& waypoint) {
    if (TContenedor* own = waypoint.GetContenedor()) return own;
    return waypoint.GetPadre() ? waypoint.GetPadre()->GetContenedor(-1) : nullptr;
}

bool IsWanted(ETiposFitxCont kind) {
    const auto& live = Config->TiempoReal;
    switch (kind) {
        case TipoCont_Sonido: return live.PlaySoundsAttached;
        case TipoCont_Foto: return live.PlayImagesAttached;
        case TipoCont_Video: return live.PlayVideosAttached;
        case TipoCont_Texto:
        case TipoCont_Html: return live.PlayTextsAttached;
        default: return false;
    }
}

void Ejecuta_Alarma_Baliza(bool camera) {
    const auto& live = Config->TiempoReal;
    if (live.Waypoint_Alarm)
        ThreadPitidos->Ejecuta_WAV((camera ? live.Nombre_Fitx_Alarma_Radar : live.Nombre_Fitx_Alarma2).d_str(), WAV_Alarm);
}

// For other programs.
void SaveNearWaypoints(const std::vector<TBaliza*>& inRange) {
    TStringNomFitx file = "DRUVEL_WPT_ACTUAL.wpt";
    file.Set_Path_Exe_o_AppData();
    if (inRange.empty()) return void(TFitxUtils::Delete_File(file));
    TBalizas copies;
    for (const TBaliza* waypoint : inRange) copies.Anyade() = *waypoint;
    DString error;
    copies.GravateComo(file, error);
}

DString Question() {
    TStringNomFitx file = "autoplay.txt";
    DString text;
    if (TFicheroZKV input; file.Set_Path_Exe() && input.Abre(file, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Texto)) input.Lee_Todo_Str(text);
    return text;
}

}  // namespace

void ProximityAlarms::Verifica_Proximidad_Moving_Map_Ex(const TPuntoCoord& place, Mobile& mobile) {
    VectorS<TBaliza*> found;
    view_.Datos().Busca_Proximidad(place, mobile.Rumbo_Real, mobile.Velocidad, mobile.Dist_Proximidad, found);
    std::vector<TBaliza*> inRange;
    for (TBaliza* waypoint : found)
        if (!std::ranges::count(inRange, waypoint)) inRange.push_back(waypoint);
    Update(inRange, mobile);
}

void ProximityAlarms::Verifica_Proximidad_Moving_Map(const TPuntoCoord& place, Mobile& mobile) {
    auto* const nearest = dynamic_cast<TBaliza*>(
        view_.Datos().Busca_Proximidad(place, mobile.Rumbo_Real, mobile.Velocidad, mobile.Dist_Proximidad));
    Update(std::vector<TBaliza*>(nearest ? 1 : 0, nearest), mobile);
}

void ProximityAlarms::Update(const std::vector<TBaliza*>& inRange, const Mobile& mobile) {
    const auto before = std::exchange(near_, {inRange.begin(), inRange.end()});
    bool changed = before.size() != inRange.size();
    for (TBaliza* waypoint : inRange)
        if (!std::ranges::count(before, waypoint, &ElementRef<TBaliza>::get)) {
            changed = true;
            Entra_Proximidad_Moving_Map(mobile, *waypoint);
        }
    // TODO(charts): Sale_Proximidad_Moving_Map closes the viewers of the waypoints that only `before` holds
    if (changed && Config->TiempoReal.SaveNearWaypoints) SaveNearWaypoints(inRange);
}

void ProximityAlarms::Entra_Proximidad_Moving_Map(const Mobile& mobile, TBaliza& waypoint) {
    const auto& live = Config->TiempoReal;
    RegistraComun(DString("TVisor_VarnoGPS_Comun::Entra_Proximidad_Moving_Map ") << waypoint.nombre);
    TContenedor* const attached = AttachmentsOf(waypoint);
    if (live.SaveNearWaypoints && !attached) return;

    const bool camera = waypoint.GetPadre() && waypoint.GetPadre()->IsRadar();
    const int limit = int(waypoint.Modo.Velocidad * TModoPresentacion::KmhPerSpeed);
    Ejecuta_Alarma_Baliza(camera);
    view_.Datos().AlertPopup(waypoint.nombre, limit ? (DString() << limit).c_str() : waypoint.GetSubString(TBaliza::Description),
                             limit ? "km/h" : "", 0);

    if (!attached || attached->ya_ejecutado || !attached->Hay_Tipo_Diferente_Para_Play(TipoCont_Logo_Grande)) return;
    const bool withinLimit = limit && live.SpeedAlertRadar >= 0 && limit >= mobile.Velocidad * kKmhPerMs + live.SpeedAlertRadar;
    if (live.AskForPlayAttached && (attached->F_Busca_Tipo(TipoCont_Video, true) || attached->F_Busca_Tipo(TipoCont_Sonido, true)))
        return AskAndPlay(*attached, withinLimit, camera);
    if (PlayAttachments(*attached, withinLimit ? WITHOUT_SOUNDS : ALL, camera) && !camera) attached->ya_ejecutado = true;
}

void ProximityAlarms::AskAndPlay(TContenedor& attached, bool withinLimit, bool camera) {
    PlayAttachments(attached, ONLY_UNASKED, camera);
    attached.ya_ejecutado = true;
    view_.Post([=, this, asked = ElementRef(&attached)] {
        if (asked && AskYesNo(Question()) && asked) PlayAttachments(*asked, withinLimit ? WITHOUT_SOUNDS : BUT_UNASKED, camera);
    });
}

bool ProximityAlarms::PlayAttachments(TContenedor& attached, Which which, bool asAlarm) {
    const DString unasked = Config->TiempoReal.AlarmWithoutAsk.d_str();
    VectorS<TStringNomFitx> sounds;
    bool shown = false;
    for (TFitxCont& file : attached.fitxers) {
        const ETiposFitxCont kind = file.tipo_fitx != TipoCont_Default ? file.tipo_fitx : file.CalculaTiposFitxCont();
        const bool isUnasked = !strcasecmp(DString(file.nombre.nom_fitx_ext()), unasked);
        if (which == ONLY_UNASKED ? !isUnasked : !IsWanted(kind) || (which == BUT_UNASKED && isUnasked)) continue;

        if (kind == TipoCont_Sonido) {
            if (which != WITHOUT_SOUNDS) sounds.Anyade(file.nombre);
        } else if (view_.Window().onVisualizaMedia) {
            shown = true;
            view_.Post([&view = view_, owner = RefElemento(attached.GetPadre()), name = file.nombre] {
                if (owner) view.Window().onVisualizaMedia(owner, name);
            });
        }
    }
    return (sounds.Numero() && ThreadPitidos->Ejecuta_WAVs(sounds, asAlarm ? WAV_Alarm : WAV_General)) || shown;
}
