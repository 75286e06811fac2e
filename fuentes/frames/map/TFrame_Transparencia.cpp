/*
 * Lets the user set the opacity of one map and the transparency shared by the tracks. Init copies
 * the present values into the controls; the change handlers write them back to the map or the
 * configuration and redraw the view. Panel and frame each hold a reference to the map, and the
 * panel asks the view whether that map still counts before using it. A change of the data either
 * refreshes the controls or, when the map is gone, closes the panel.
 */
#include "frames/map/TFrame_Transparencia.h"

#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/IDCPaintBox.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "view/TVisor_VarnoGPS.h"

namespace {

constexpr int kFaintestTrack = 254, kWhite = 255;

}  // namespace

TFrame_Transparencia::TFrame_Transparencia(TControl* parent, TVisor_VarnoGPS& view)
    : TFrame(parent), view_(view) {
    Create_wx(parent);
}

void TFrame_Transparencia::DeclareControls() {
    Find(TrackBarTranspMapa, "TrackBarTranspMapa");
    Find(TrackBarTranspTrack, "TrackBarTranspTrack");
    Find(CheckBoxMult, "CheckBoxMult");
    Find(LabelMap, "LabelMap");
    Find(PaintBoxGraduado, "PaintBoxGraduado");
    DeclareEventVCL(&TFrame_Transparencia::TrackBarTranspMapaChange,
                    "TFrame_Transparencia::TrackBarTranspMapaChange");
    DeclareEventVCL(&TFrame_Transparencia::TrackBarTranspTrackChange,
                    "TFrame_Transparencia::TrackBarTranspTrackChange");
    DeclareEventVCL(&TFrame_Transparencia::PaintBoxGraduadoPaint,
                    "TFrame_Transparencia::PaintBoxGraduadoPaint");
}

TMapa* TFrame_Transparencia::Map() const { return dynamic_cast<TMapa*>(static_cast<TElementoGPS*>(map_)); }

void TFrame_Transparencia::Init(TMapa& map) {
    map_ = &map;
    // Multiplying has no field of its own: it is the special value kMultiply in `opacity`.
    CheckBoxMult->Checked = map.opacity == TMapa::kMultiply;
    // The slider counts transparency, the reverse of opacity, so an opaque map stands at 0. An
    // opacity above kOpaque would give a negative position and is held at 0.
    TrackBarTranspMapa->Position = std::max(TMapa::kOpaque - map.opacity, 0);
    TrackBarTranspMapa->Enabled = !CheckBoxMult->Checked;
    TrackBarTranspTrack->Position = Config->Tracks.TrackTransparency2;
    DString caption = PtrIdiomaDef->Mapas[10];  // "Map:"
    // "Map:" becomes "Map".
    caption.Elimina_Caracter_Todos(':');
    LabelMap->Caption = caption;
}

void TFrame_Transparencia::TrackBarTranspMapaChange(TvclObject*) {
    TMapa* const map = Map();
    if (!map) return;
    // Check box and slider are read together. Clearing the box therefore brings back the opacity
    // that the slider still stands at.
    map->opacity = CheckBoxMult->Checked ? TMapa::kMultiply : TMapa::kOpaque - TrackBarTranspMapa->Position;
    map->RecalcTransparente();
    TrackBarTranspMapa->Enabled = !CheckBoxMult->Checked;
    view_.InvalidateAll();
}

void TFrame_Transparencia::TrackBarTranspTrackChange(TvclObject*) {
    // The last step is cut off: a position of 255 is stored as 254.
    Config->Tracks.TrackTransparency2 = std::min<int>(TrackBarTranspTrack->Position, kFaintestTrack);
    view_.InvalidateAll();
}

void TFrame_Transparencia::PaintBoxGraduadoPaint(TvclObject*) {
    IDCPaintBox dc(PaintBoxGraduado);
    const TRectIG all = dc.GetClientRect();
    for (int y = 0; y < all.bottom; y++) {
        // Black at the top, lighter downwards. With a height of 100, row 50 gets 50 * 255 / 100 =
        // 127 and row 99 gets 252. A box without height never enters the loop, so there is no
        // division by zero.
        const int grey = y * kWhite / all.bottom;
        dc.SetBrush(TColorIG(grey, grey, grey));
        dc.Rectangle(TRectIG(0, y, all.right, y + 1));
    }
}

// ---- The panel

void TCFrame_Transparencia::EvMuestraFrameTransparencias(TGestorFormsPpal& panels, TVisor_VarnoGPS& view) {
    if (auto* open = panels.Find<TCFrame_Transparencia>()) {
        panels.Cierra_Frame_new(open);
    } else if (TCjtoCharts& maps = view.Datos().Mapas(); maps.HayChart()) {
        auto* map = dynamic_cast<TMapa*>(view.GetObjetoSeleccionado());
        // A selected map counts only while it is in the display order; otherwise the front map is
        // taken.
        if (!map || !std::ranges::count(maps.DisplayOrder(), map)) map = maps.MapaDelantero();
        maps.Pon_Delante(map);
        view.Modificado_Objetos(false, nullptr);
        panels.Muestra_Frame(new TCFrame_Transparencia(view, *map), CMD_TransparencyOfMaps);
    }
    view.Actu_Checks_Global();
}

TCFrame_Transparencia::TCFrame_Transparencia(TVisor_VarnoGPS& view, TMapa& map) : view_(view), map_(&map) {}

// A closed map lives on for a while, for undo.
TMapa* TCFrame_Transparencia::Map() const {
    // The view decides, not a null test, since the reference can outlive the map's closing. The
    // static_cast holds because map_ is set only from a TMapa.
    return view_.Verifica_Objeto(map_) ? static_cast<TMapa*>(static_cast<TElementoGPS*>(map_)) : nullptr;
}

void TCFrame_Transparencia::Construct() {
    frame = new TFrame_Transparencia(this, view_);
    if (TMapa* map = Map()) frame->Init(*map);
}

void TCFrame_Transparencia::GetTitle(DString& title) {
    title = PtrIdiomaDef->Mapas[92];  // "Transparency"
    if (DString name; Map()) {
        Map()->Nom__Elemento(name);
        title << ": " << name;
    }
}

void TCFrame_Transparencia::GetRecomendedSizes(int& width, int& height) {
    constexpr int kHeight = 122;
    width = 0;
    height = ScaledForText(kHeight);
}

void TCFrame_Transparencia::Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) {
    // Runs for a change of whatever element, so an opacity altered elsewhere reaches the slider
    // too.
    Map() ? frame->Init(*Map()) : CloseFrame8_delay();
}

void TCFrame_Transparencia::TranslateTexts() {
    frame->TranslateCaptions();
    // After the captions, because Init sets the map's label again without its colon.
    if (TMapa* map = Map()) frame->Init(*map);
}
