// How the map view paints its tracks, and colours them by a field.
#include <unordered_set>

#include "base/Pace.h"
#include "base/TUnidades.h"
#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "elements/fields/Fields.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/TrackCache.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/ViewPainter.h"
#include "view/commands/PlayCommands.h"
#include "view/terrain/Elevations.h"

namespace {

// Paints tracks as one layer on the view, or singly on any other canvas, and keeps the colour
// scale they share. RequestFor decides for both Pinta_Vuelos and PaintHighlightedTrack whether a
// track shows and which stretch of it; the callers then add the highlights. The scale is brought
// up to date before the tracks are painted. A track still being recalculated is remembered, and
// TrackPending tells when it is ready to be painted.
constexpr int kOpaque = 255;

// A negative field means none, yet leg modes above kThermals need the scale as well.
bool Coloured() { return Config->Campos.Colorear >= 0 || Config->Tracks.TrackLegMode > TVolGPS::kThermals; }

}  // namespace

bool ViewPainter::VueloPintable(const TVolGPS& track) const {
    // With that setting, the track of a mobile shows only if its mobile is the selected one,
    // whatever its visible bit says. Tracks without a mobile still go by the bit.
    const auto* const selected = view_.Datos().Flota().MovilSeleccionado();
    if (track.datos_movil && selected && Config->TiempoReal.Select_Pintar_Track_MovingMap == 1)
        return track.datos_movil == selected;
    return track.bits.visible;
}

// Without highlights. False: nothing of it is to be seen.
bool ViewPainter::RequestFor(TVolGPS& track, TDatosPintarTrack& request) {
    TDatos_VarnoGPS& document = view_.Datos();
    // The mode of animation counts only while there is an animated track; otherwise tracks are
    // whole.
    const int shows = document.GetAnimationTrack() ? int(Config->Play.Modo_Animacion) : PLAY_WholeTracks;
    if (shows == PLAY_NoTracks || !VueloPintable(track)) return false;
    // Transparency 0 gives 256, cut to 255; 100 gives 156; 300 is raised to 1, so a track does not
    // vanish entirely.
    request.alfa = std::clamp(kOpaque + 1 - Config->Tracks.TrackTransparency2, 1, kOpaque);
    request.antialias = Config->Mapa.AntiAliasing;
    if (shows == PLAY_WhatWasPlayed || shows == PLAY_WhatIsToCome) {
        // A track without points has a last index of -1; the inner max keeps the bounds of the
        // clamp in order. With 100 points and the animation at 40, what was played is 0 to 40 and
        // what is to come 40 to 99.
        const double last = track.NumeroPuntos() - 1;
        const double now = std::clamp(track.Posicion_TiempoF(document.animator.TempsVol(track), true), 0.0,
                                      std::max(last, 0.0));
        request.inicio = shows == PLAY_WhatWasPlayed ? 0 : now;
        request.fin = shows == PLAY_WhatWasPlayed ? now : last;
    }
    if (const auto& stretch = view_.Tool<TIntervalSubtrack>(); !stretch.Es_NULL())
        track.Intervalo_a_Punts(stretch, request.subtrack_inicio, request.subtrack_fin);
    if (const auto* mobile = document.Flota().MovilSeleccionado(); mobile && mobile->Ruta_Nav == &track)
        request.resalte |= TDatosPintarTrack::kNavigated;
    return true;
}

int ViewPainter::Pinta_Vuelos(IDCcoord& dc) {
    Actu_Color_Variable_Tracks();
    std::unordered_set<const TElementoGPS*> selected;
    // The miniature shows no selection. Selected elements that are not tracks are left out here.
    if (!dc.miniature)
        for (const TElementoGPS& e : view_.Datos().selection.elems)
            if (view_.Datos().Tracks().Contains(&e)) selected.insert(&e);

    VectorP<TElementoGPS> visible(10, 100, false);
    // A track that is being exported is painted alone.
    if (exportSubject && exportSubject->Tipo() == OBJ_Track)
        visible.Anyade(exportSubject);
    else
        view_.Datos().GetElemsPintar(OBJ_Track, visible);
    std::vector<TrackLayer::Item> items;
    for (TElementoGPS& e : visible) {
        TrackLayer::Item item{static_cast<TVolGPS*>(&e), {}};
        if (!RequestFor(*item.track, item.request)) continue;
        item.request.guardar_pantalla = &dc == &view_.idc;
        if (selected.contains(&e)) {
            item.request.marcar_seleccionados = true;
            // Assigned, not added: the marks of a selection take the place of kNavigated.
            item.request.resalte = TDatosPintarTrack::kSelected | TDatosPintarTrack::kMarked;
        }
        if (&dc == &view_.idc) {
            // Kept for the view's own canvas only, so that painting a miniature or an export does
            // not disturb what the screen has noted.
            item.track->indice_pintado = item.track->NumeroPuntos() - 1;
            AwaitRecalculated(*item.track);
        }
        items.push_back(item);
    }
    if (&dc == &view_.idc)
        tracks_.Paint(dc, items);
    else
        for (TrackLayer::Item& item : items) item.track->Pinta(dc, item.request);
    return int(items.size());
}

void ViewPainter::PaintHighlightedTrack(TVolGPS& track) {
    TDatosPintarTrack request;
    // RequestFor sets inicio in the two modes that show part of a track, so highlights are painted
    // only over whole ones.
    if (!RequestFor(track, request) || request.inicio >= 0) return;
    AwaitRecalculated(track);
    if (&track == view_.Datos().selected) {
        request.resalte = TDatosPintarTrack::kSelected | TDatosPintarTrack::kMarked;
        request.sel_primero = int(view_.selectedPart);
        request.marcar_seleccionados = true;
    }
    if (&track == view_.Objeto_Senyalado) {
        // Added to the marks above, so a track both selected and pointed at shows both.
        request.resalte |= TDatosPintarTrack::kPointed;
        request.punto_senyalado = int(view_.pointedPart);
    }
    track.Pinta(view_.idc, request);
}

// The wait window lets the map be painted meanwhile, without the track.
void ViewPainter::AwaitRecalculated(TVolGPS& track) {
    if (!track.Cache().in_job) return;
    // One reference is kept: of several tracks in a job, the last one met is waited for.
    recalculated_ = &track;
    view_.StartTimerPlay(true);
}

bool ViewPainter::TrackPending(bool& repaint) {
    // True while the job runs and once more when it has ended; only that last time is repaint set.
    // After that the reference is empty and the answer is false.
    auto* const track = static_cast<TVolGPS*>(static_cast<TElementoGPS*>(recalculated_));
    if (!track) return false;
    if (track->Cache().in_job) return true;
    recalculated_ = {};
    return repaint = true;
}

// ---- Colours by value

// The range is looked for again only when a track, the field or its unit has changed.
void ViewPainter::Actu_Color_Variable_Tracks() {
    constexpr unsigned long long kMix = 1099511628211ull;
    const auto field = TEnumCampo(int(Config->Campos.Colorear));
    TColorVariableParams* const scale = Coloured() ? &colours : nullptr;
    // Multiplying before each addition makes the order of the tracks count, so two that swap
    // versions still give another number. Overflow is harmless, as unsigned numbers wrap.
    unsigned long long version = (field * kMix + Config->Tracks.TrackLegMode) * kMix;
    if (field >= 0) version += Unidad_Campo(field);
    for (TVolGPS& track : view_.Datos().Tracks()) {
        // Done on every call, before the early return, so that tracks lose the scale as soon as
        // colouring is switched off. They point to this painter's own colours and do not copy
        // them.
        track.color_scale = scale;
        if (scale) version = version * kMix + track.Version();
    }
    if (std::exchange(colouredVersion_, version) == version || !scale) return;
    // The colours of all tracks depend on the common limits, so one new extreme means computing
    // them anew for every track. If neither the limits nor the field changed, this is spared.
    const auto before = std::pair(colours.minimo, colours.maximo);
    const bool otherField = std::exchange(colouredField_, field) != field;
    Obten_Extremos_Colores_Vuelos();
    if (otherField || before != std::pair(colours.minimo, colours.maximo))
        for (TVolGPS& track : view_.Datos().Tracks()) track.PreCalculaColorVariable();
}

void ViewPainter::Obten_Extremos_Colores_Vuelos() {
    const auto field = TEnumCampo(int(Config->Campos.Colorear));
    // Reversed infinities let the first track with values set both ends: 200 to 900 and 350 to
    // 1200 give 200 to 1200. If no track has any they stay reversed, and both become 0.
    double lowest = HUGE_VAL, highest = -HUGE_VAL;
    for (TVolGPS& track : view_.Datos().Tracks())
        if (double low = 0, high = 0;
            field >= 0 && track.Retorna_Extremos_Campo(field, low, high, true, -1, -1)) {
            lowest = std::min(lowest, low);
            highest = std::max(highest, high);
        }
    if (lowest > highest) lowest = highest = 0;
    // Limits configured for the field may correct those found in the tracks, so they are applied
    // after the search.
    if (TAlarmaCampo limits("Colorv"); field >= 0) {
        limits.LeeConfig(field);
        limits.Corrige_Extremos(lowest, highest);
    }
    if (field == CAMPO_LiveSlope || field == CAMPO_VerticalSpeed || field == CAMPO_GlideRatio)
        colours.SetDegreadadoVario();
    else if (field == CAMPO_SpeedToFlyDifference)
        colours.SetDegradadoDifSpeedToFly();
    else
        colours.SetDegradadoNormal();
    const TEnumTipoMagnitudes magnitude = ::Magnitud_Campo(field);
    colours.SetExtremos(ShownOnScale(lowest, magnitude), ShownOnScale(highest, magnitude));
}

void ViewPainter::Set_ColorVariable(TEnumCampo field) {
    Config->Campos.Colorear = int(field);
    colouredVersion_ = 0;  // the user may have set other limits
    // These two fields need ground heights, which are loaded before the notice below has the
    // colours computed.
    if (field == CAMPO_GroundAltitude || field == CAMPO_HeightAboveGround)
        Carga_DEM_Para_Altura_Suelo_Track(view_);
    view_.Modificado_Objetos(false, nullptr);
    view_.Actu_Checks_Global();
}
