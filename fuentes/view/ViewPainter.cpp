/*
 * Paints the map view, its overview picture, and the same elements into other contexts for export.
 * Pinta2 is the whole paint of the window: it places the camera, starts OpenGL if needed, brings
 * the fixed elements from the kept base image or paints them anew, and lays highlights, legend and
 * tools on top. Painting the maps leaves in mapsPending_ whether some are still being read;
 * Unfinished then has the timer ask for further paints. Once blank is set, only a held picture or
 * the background colour is shown.
 */
#include "view/ViewPainter.h"

#include <GL/gl.h>

#include <algorithm>
#include <cstring>
#include <optional>

#include "base/Platform.h"
#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "canvas/IDC_VarnoGPS.h"
#include "charts/graphs/TGadgetEscalaColorVariable.h"
#include "charts/photos/TCjtoFotos.h"
#include "dem3d/scene/THorizonSkyStars3D.h"
#include "dem3d/scene/TSimulador3D.h"
#include "dialogs/coordinates/TForm_Proyectar_Waypoint.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizasPOIs.h"
#include "document/logbook/TLibro_de_Vuelos.h"
#include "drawing/MapNames.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/software/TRasterizerZKV.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TValCampo.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "navigation/fleet/TControlFlota.h"
#include "settings/NightColours.h"
#include "settings/TConfig.h"
#include "tracks/TDatosPuntoTrack.h"
#include "tracks/TVolGPS.h"
#include "view/CameraFollow.h"
#include "view/NorthUp.h"
#include "view/StatusTexts.h"
#include "view/TApuntadorMapa.h"
#include "view/TBrujula.h"
#include "view/TViewControl3D.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/WindowCallbacks.h"
#include "view/export/TMarcosPaginasPrint.h"
#include "view/navigation/LiveInput.h"
#include "view/terrain/HeightServer.h"
#include "view/tools/FoundPlace.h"
#include "view/tools/LineEditor.h"
#include "view/tools/RoadFollower.h"
#include "view/tools/TCursorFlechas.h"
#include "view/tools/TLineaMedicionDistancia.h"
#include "view/tools/TRectSelector.h"
#include "view/tools/TRejilla.h"
#include "view/tools/ViewMouse.h"

namespace {

// Stored in tr2d as a paint goes on, so that it tells which stage was reached last. No decision
// here depends on the numbers.
enum PaintStep {
    STEP_View = 11,
    STEP_OnTop = 13,
    STEP_Measuring = 15,
    STEP_Tools = 20,
    STEP_Miniature = 31,
    STEP_BaseImage = 41,
    STEP_Maps = 52,
    STEP_Tracks = 55,
    STEP_Waypoints = 56,
    STEP_Routes = 57,
    STEP_Others = 59,
    STEP_Grid = 62,
    STEP_Edited = 65,
    STEP_Done = 66,
};

// Goes into flags_pintar, and also decides whether the element is handed over as sel or as sel2.
enum PaintedAs : unsigned { AS_Selected = 1, AS_Pointed = 2 };
enum DragImage { DRAG_Moved = 1, DRAG_NextWaypoint = 2 };
constexpr int kTextWithBackground = 5;
constexpr int kIntoWindow = 3;
constexpr int kWarningOpenGL = 26001;
constexpr double kLoadingRepaintMs = 40;
constexpr float kLargestKeptScale = 1.1f;

// Of the base image; what is selected is painted over them.
struct NamesInView {
    std::optional<MapNames> names;
};

// It has its tick, and so has what it lies in.
bool IsTicked(TElementoGPS& e) {
    if (!e.bits.visible) return false;
    // The climb ends at the first ancestor whose visibility can't be changed; what lies above that
    // isn't asked. A data folder without its tick doesn't hide its contents here.
    for (TElementoGPS* above = e.padre; above && above->Visible_Modificable(); above = above->padre)
        if (!above->bits.visible && above->Tipo() != OBJ_DataFolder) return false;
    return true;
}

void PaintElement(TElementoGPS& e, IDCcoord& dc, PaintedAs as, long long part) {
    if (e.Tipo() == OBJ_WaypointFile) return;  // its names would stand there twice, side by side
    TTElementoGPS_Sels sels;
    (as == AS_Selected ? sels.sel : sels.sel2) = &e;
    sels.flags_pintar = as;
    sels.indice_sub = part;
    // The labels painted so far are forgotten, so that they can't keep those of the highlighted
    // element from being written.
    dc.ClearLabels();
    e.Pinta_Elemento(dc, nullptr, &sels);
}

void SetTextInBox(IDC_VarnoGPS& dc, int fontSize) {
    // Night colours are for the screen only: on paper the text stays black on white.
    const bool night = NightColours() && !dc.IsPrinter();
    dc.SetFont("Arial", int(fontSize * dc.screen_scale));
    dc.SetBkMode(kTextWithBackground);
    dc.SetBkColor(night ? TColoresIG::Black : TColoresIG::White);
    dc.SetTextColor(night ? TColoresIG::White : TColoresIG::Black);
}

// Each notice once, also when another one goes on after it: "© A" and "© A, B".
void AddNotice(VectorS<DString>& notices, const DString& notice) {
    // The comma added to both makes the match end at a whole name: "© A, B," starts with "© A,",
    // but "© AB," doesn't. Equal notices match too.
    const auto holds = [](const DString& whole, const DString& part) {
        return (DString(whole) << ",").View().starts_with((DString(part) << ",").View());
    };
    for (DString& other : notices) {
        if (holds(other, notice)) return;
        // The longer notice takes the place of the shorter one, so the order of the lines stays.
        if (holds(notice, other)) return void(other = notice);
    }
    notices.Anyade(notice);
}

// Whose maps they are, as the licences of web maps demand: small, in the lower right corner. Answers how high
// that is.
int PaintCredits(const TCjtoCharts& maps, IDC_VarnoGPS& dc) {
    constexpr int kFontSize = 11, kMargin = 3;
    VectorS<DString> lines;
    for (const TMapa* map : maps.GetChartsPintar()) {
        DString credit;
        int unused;
        if (!map->image || !map->image->TieneCopyright(unused, credit, nullptr, unused)) continue;
        VectorS<DString> parts;
        credit.Separa_En_Palabras_SinEspacios("|", parts);
        for (const DString& part : parts) AddNotice(lines, part);
    }
    if (!lines.Numero()) return 0;
    dc.Desactiva_Matrix4x4_OpenGL();
    SetTextInBox(dc, kFontSize);
    DString all;
    for (const DString& line : lines) {
        all.AddCommaSical(" | ");
        all << line;
    }
    const TRectIG client = dc.GetClientRect();
    // All on one line if that leaves room for the scale; otherwise each notice keeps a line of its
    // own.
    if (dc.GetTextExtent(all).cx < client.Ancho() - TBrujulaEscala::Room(dc)) {
        lines.Vacia();
        lines.Anyade(all);
    }
    int bottom = client.bottom - kMargin;
    for (int i = lines.Numero(); i-- > 0;) {
        const TSizeIG size = dc.GetTextExtent(lines[i]);
        dc.ClearLabels();  // none may push them out
        dc.TextOut(client.right - size.cx - kMargin, bottom -= size.cy, lines[i]);
    }
    return client.bottom - bottom;
}

// What the next click is for, where the mouse's shape doesn't tell.
void Repinta_Modo(TEnumEstadoWinMapa state, IDC_VarnoGPS& dc) {
    constexpr int kFontSize = 20, kCorner = 10;
    DString text;
    // "Each click makes a waypoint"
    if (state == VIEW_PlacingWaypoints)
        text = PtrIdiomaDef->Balizas[57];
    else if (state == VIEW_MeasuringFirst || state == VIEW_MeasuringSecond)
        text << PtrIdiomaDef->Menu[31] << ": " << PtrIdiomaDef->DudazUZI[3]  // "Measuring line", "Point"
             << (state == VIEW_MeasuringFirst ? " 1." : " 2.");
    else
        return;
    // The texts come from the menu, where & marks the shortcut letter.
    text.Elimina_Caracteres_Todos("&");
    SetTextInBox(dc, kFontSize);
    dc.ClearLabels();
    dc.TextOut(kCorner, kCorner, text);
}

void Pinta_GadgetEscalaColorVariable(TVisor_VarnoGPS& view, IDC& dc, TGadgetEscalaColorVariable& legend,
                                     const TColorVariableParams& colours) {
    // The legend is painted in any case. Its mark needs a played track with data at the animator's
    // time; without these, known is false.
    TDatos_VarnoGPS& document = view.Datos();
    TVolGPS* const played = document.Busca_Vuelo(document.GetAnimationTrack());
    TDatosPuntoTrack there;
    there.wanted = TDatosPuntoTrack::kField;
    there.field = TEnumCampo(int(Config->Campos.Colorear));
    const bool known = played && played->Datos_Por_Tiempo(document.animator.TempsVol(*played), there);
    TValCampo value;
    value.valor = there.field_value;
    TParamsRetValCampo inUserUnits;
    TElementoGPS::Prepara_String_Campo_S(there.field, value, inUserUnits, Magnitud_Campo(there.field));
    legend.Pinta(dc, colours, known, value);
}

}  // namespace

ViewPainter::ViewPainter(TVisor_VarnoGPS& view) : view_(view) {}
ViewPainter::~ViewPainter() = default;

// The order counts: camera and matrices first, then OpenGL, the overview, the fixed elements, and
// last what lies on top. When OpenGL can't be started, the paint is given up and another one asked
// for, which then goes the way of the software.
void ViewPainter::Pinta2() {
    IDC_VarnoGPS& dc = view_.idc;
    tr2d = STEP_View;
    CalculaVista();
    dc.miniature = false;
    // Where the window can't do OpenGL it has begun a picture in software.
    if (!dc.rasterizer && dc.IsOpenGLRequired() && !Inicia_Vista_3D_OpenGL()) return dc.Invalidate(nullptr);
    // blank is tested before the document is touched, so a held picture can be shown even without
    // one.
    if (blank && ShowHeldPicture()) return;
    if (blank || !view_.DatosC) return dc.Clear(Config->ColorFondoMapa());
    view_.Verifica_Objetos_SenySelec();
    tr2d = STEP_Miniature;
    Pinta_Miniatura();
    if (IsStereo())
        PaintStereoPair();
    else
        Pinta_Elementos_Fijos2();
    // Taken before Pinta_Objs_Encima, so that the tools don't get into the picture. The legend and
    // the credits belong in it and are therefore painted here as well. Setting screenshot_ back to
    // null tells the loop in Screenshot that its picture is there.
    if (screenshot_) {
        PaintLegendAndCredits();
        dc.SavePaintDBuffer(*std::exchange(screenshot_, nullptr), true);
    }
    tr2d = STEP_OnTop;
    Pinta_Objs_Encima();
    // Unfinished counts from the end of the paint, not its start, so slow paints still leave the
    // timer some time between them.
    lastPaintEnd = GetTickCountAdvD();
    view_.Tool<StatusTexts>().TellFailedMaps();
}

// Following may move the camera, so the matrices are calculated after it; the zone of the heights
// comes last, when the view is settled.
void ViewPainter::CalculaVista() {
    if (!blank) view_.Tool<NorthUp>().Look();
    if (view_.DatosC && !blank) view_.Tool<CameraFollow>().Recenter_CamaraExaclava();
    view_.idc.Calcula_Matrices();
    view_.Tool<HeightServer>().CalculaZonaVistas3D();
    view_.Tool<HeightServer>().ResetTimer();
}

// After a failure the view is flat, and painted in software.
bool ViewPainter::Inicia_Vista_3D_OpenGL() {
    static bool told = false;
    IDC_VarnoGPS& dc = view_.idc;
    DString error;
    dc.BeginPaintDBuffer(0, openGLWindow, kIntoWindow, false);
    if (!dc.BeginOpenGL("VarnoGPS", error)) {
        // All three are reset together: left in 3D, or with OpenGL still wanted in the settings,
        // the next paint would try to start it again.
        dc.opengl_active = false;
        dc.modo = MODE_Flat;
        Config->General.View2DOpenGL = false;
        // The user is told once in each run of the program, however often it fails.
        if (!std::exchange(told, true)) {
            RegistraGPS(error);
            Warning_VarnoGPS(kWarningOpenGL, "canceling OpenGL.2D, BeginOpenGL error", 0);
        }
        return false;
    }
    // Without a graphics card the program's own way of painting is faster. Even a single picture would leave
    // some 100 MB of textures behind in the heap.
    const auto* driver = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    // Only for the flat map, as 3D has no painting in software to fall back on here. A driver
    // without a name is taken for a real one.
    if (dc.modo == MODE_Flat && driver &&
        (std::strstr(driver, "llvmpipe") || std::strstr(driver, "softpipe"))) {
        RegistraGPS("canceling OpenGL.2D, generic driver.");
        Config->General.View2DOpenGL = false;
        dc.opengl->SetClearColor(Config->ColorFondoMapa());
        dc.opengl_active = false;
        return false;
    }
    dc.opengl_active = true;
    // The flat map is painted in layers, where what comes later covers what came before; only 3D
    // sorts by depth.
    dc.opengl->SetDepthTest(dc.modo == MODE_3D);
    return true;
}

// Paints until the picture has been taken and no maps are pending, or until patienceMs is over.
// There is at least one paint, even with a patience of 0. When time runs out with maps still
// missing, the last picture taken is the result. Needs paintNow, and puts the flags of the context
// back at the end.
bool ViewPainter::Screenshot(TDibIG& picture, int flags, double patienceMs) {
    constexpr int kPauseMs = 50;
    if (!paintNow) return false;
    const int before = std::exchange(view_.idc.flags, flags);
    const double start = GetTickCountAdvD();
    do {
        // A null pointer means that the last paint has taken its picture, or that this is the
        // first pass. The pause gives the readers time before the picture is taken anew over the
        // old one.
        if (!std::exchange(screenshot_, &picture)) Sleep(kPauseMs);
        view_.Invalidate(nullptr);
        paintNow();
    } while ((screenshot_ || mapsPending_) && GetTickCountAdvD() - start < patienceMs);
    // The picture belongs to the caller, so no later paint may find its address here.
    screenshot_ = nullptr;
    view_.idc.flags = before;
    return picture.Es_Ok();
}

bool ViewPainter::IsStereo() const { return view_.idc.modo == MODE_3D && view_.idc.IsStereo3DDouble(); }

// The picture of each eye is squeezed into one half of the window, as stereo screens take it.
void ViewPainter::PaintStereoPair() {
    IDC_VarnoGPS& dc = view_.idc;
    for (const auto prepare : {&IDC::Stereo3DPrepareLeft, &IDC::Stereo3DPrepareRight}) {
        (dc.*prepare)();
        dc.Calcula_Matrices();
        Pinta_Elementos_Fijos(dc);
        PaintHighlights();
    }
    // Back to the whole window: the eyes have left their own viewport and matrices, and what
    // follows would be painted into one half.
    dc.opengl->view_flag = 0;
    dc.opengl->SetViewport(dc.GetClientRect());
    dc.Calcula_Matrices();
}

// ---- The base image

// A picture that will be replaced at once isn't worth keeping. Reading one back from OpenGL is slow, so there
// it is kept only when the view has stood still for a paint.
void ViewPainter::Pinta_Elementos_Fijos2() {
    IDC_VarnoGPS& dc = view_.idc;
    // Taking the mark away here means that a change during this paint sets it again for the next
    // one.
    const bool changed = std::exchange(dc.base_image_old, false);
    if (changed) baseValid_ = false;
    tr2d = STEP_BaseImage;
    if (RestoreBaseImage()) return;
    Pinta_Elementos_Fijos(dc);
    // mapsPending_ comes from the painting just done, so a picture with gaps in its maps isn't
    // kept. A stale base image is replaced in software at once, in OpenGL only at the second
    // paint.
    const bool moving = dc.IsPanning() || mapsPending_ || (changed && dc.InOpenGL());
    if (Config->Mapa.Pintar_en_BitmapBase && dc.screen_scale <= kLargestKeptScale && dc.modo != MODE_3D &&
        !moving)
        KeepBaseImage();
}

void ViewPainter::KeepBaseImage() {
    // The texture was made from the old pixels, which are about to be replaced.
    base_.Deletea_Textura();
    baseValid_ = view_.idc.SavePaintDBuffer(base_, false);
    base_.keep_depth = 1;
}

// False means that nothing usable is kept and the caller has to paint. The size must still be that
// of the target: after the window has been resized, the picture is refused instead of stretched.
bool ViewPainter::RestoreBaseImage() {
    IDC_VarnoGPS& dc = view_.idc;
    // The height of a bitmap may be negative, depending on the order of its rows.
    const TRectIG whole(0, 0, base_.Width(), std::abs(base_.Height()));
    if (!baseValid_) return false;
    if (dc.InOpenGL()) return whole == dc.GetClientRect() && dc.StretchDIBits(whole, whole, base_);
    TRasterizerZKV16s* const target = dc.rasterizer;  // which may be wider than the window
    if (!target || target->width != whole.right || target->height != whole.bottom || !base_.blue_first)
        return false;
    // Row by row, for the target's rows may be longer than the picture is wide. The 64-bit product
    // keeps large offsets from overflowing.
    for (int y = 0; y < target->height; y++)
        std::memcpy(target->pixels + int64_t{y} * target->stride, base_.mem->Row(y),
                    target->width * sizeof(uint32_t));
    return true;
}

// Keeps what the window shows for the time when blank is set. It must be called before that, as it
// does nothing afterwards.
void ViewPainter::HoldPicture() {
    constexpr double kPatienceMs = 300;
    IDC_VarnoGPS& dc = view_.idc;
    // A valid base image will do, except in 3D: there none is kept while painting, so it could
    // only be an older picture.
    if (blank || (baseValid_ && dc.modo != MODE_3D) || view_.Visor2DVacio()) return;
    if (dc.InOpenGL())  // only a new painting tells what its window shows
        baseValid_ = Screenshot(base_, dc.flags, kPatienceMs);
    else
        KeepBaseImage();
    // The first ordinary paint afterwards throws the picture away and paints the elements anew.
    dc.base_image_old = true;  // highlights and tools may be in it
}

// Answers false if there is no picture or its size no longer fits; Pinta2 then clears the window.
bool ViewPainter::ShowHeldPicture() {
    if (view_.idc.modo == MODE_3D) view_.idc.Desactiva_Matrix4x4_OpenGL();
    return RestoreBaseImage();
}

// ---- The fixed elements

void ViewPainter::Pinta_Elementos_Fijos(IDC_VarnoGPS& dc, bool withCompass) {
    // paintTicks_ is a ring with the starts of the last paints: fixedPaints counts on, and the
    // remainder finds the oldest entry to overwrite. FramesPerSecond reads it.
    const double start = paintTicks_[fixedPaints++ % paintTicks_.size()] = GetTickCountAdvD();
    // For the view the names are kept as one of its tools, as the highlights are painted after
    // this method has ended. For another context they last only as long as the method.
    NamesInView ofOther;
    (&dc == &view_.idc ? view_.Tool<NamesInView>() : ofOther).names.emplace(dc);
    tr2d = STEP_Maps;
    Pinta_Charts(dc);
    // With no map in view, or while one is being calibrated, nothing more than the maps is
    // painted.
    if (view_.Visor2DVacio() || dc.calibrating) return;
    view_.Datos().Pinta_Relieve_Vect(dc);
    tr2d = STEP_Tracks;
    const int tracksPainted = Pinta_Vuelos(dc);
    tr2d = STEP_Waypoints;
    PaintWaypoints(dc);
    tr2d = STEP_Routes;
    Pinta_Rutas(dc);
    PaintPois(dc);
    if (TCjtoCharts& maps = view_.Datos().Mapas(); !dc.miniature && !dc.IsExportBMP())
        maps.mapIndex->Pintar_Marcos_Charts(dc, maps);
    tr2d = STEP_Others;
    Libro_de_Vuelos().Pinta(dc);
    TCjtoFotos::Of(view_.Datos()).Pinta(dc);
    view_.Datos().Simulator3D().Pinta(dc);
    tr2d = STEP_Grid;
    if (dc.modo == MODE_Flat && !dc.miniature) {
        const bool ofMap = Config->Mapa.Grid_with_Primary_Map_Datum;
        TRejilla().Pinta(dc, ofMap ? view_.Datos().Mapas().Primario()->datum
                                   : Config->Coordenadas.DatumDisplay.GetValor());
    }
    if (dc.modo == MODE_3D) view_.Tool<TBrujula3D>().Pinta(dc);
    if (withCompass && !dc.miniature && dc.modo != MODE_3D) TBrujulaEscala().Pinta(dc, true);
    if (&dc != &view_.idc && !dc.miniature) view_.Datos().Flota().Pinta(dc);  // in the view it lies on top
    // Covers the maps and the data, but not the legend, credits and selection below.
    lastPaintMs = GetTickCountAdvD() - start;
    // The overview needs none of what follows: no legend, credits or selection.
    if (dc.miniature) return;
    if (Registro.EsModoProto()) PaintDeveloperText(dc);
    view_.Tool<CameraFollow>().Pinta_Objeto_CamaraEx(dc);
    // The legend explains the colours of tracks, so it needs a track that was painted and a field
    // to colour by; a negative field means none.
    const bool withLegend = tracksPainted > 0 && Config->Campos.Colorear >= 0;
    if (&dc == &view_.idc)  // there it lies on top, for its mark moves while a track is played
        view_.Tool<TGadgetEscalaColorVariable>().shown = withLegend;
    else if (TGadgetEscalaColorVariable legend; withLegend && withCompass && exportLegend)
        Pinta_GadgetEscalaColorVariable(view_, dc, legend, colours);
    PaintCredits(view_.Datos().Mapas(), dc);
    PaintMultipleSelection(dc);
    tr2d = STEP_Done;
}

// The sky, and the plain on which the terrain stands.
void ViewPainter::Pinta_Horizonte(IDC_VarnoGPS& dc) {
    THorizonSkyStars3D& sky = view_.Tool<THorizonSkyStars3D>();
    dc.Clear(sky.ColorHorizInferior());
    sky.Pinta(dc);
    if (!dc.Activa_Matrix4x4_OpenGL(0, true)) return;
    // With the depth test off OpenGL writes no depth either, so the terrain painted afterwards
    // can't vanish behind the plain.
    dc.opengl->SetDepthTest(false);
    dc.Pinta_Horizonte_3Dm();
    dc.opengl->SetDepthTest(true);
}

void ViewPainter::Pinta_Charts(IDC_VarnoGPS& dc) {
    TCjtoCharts& maps = view_.Datos().Mapas();
    if (view_.Visor2DVacio()) return dc.Clear(Config->ColorFondoMapa());
    dc.SetPen(Config->ColorFondoMapa());
    dc.SetBrush(Config->ColorFondoMapa());
    dc.anti_aliasing = Config->Mapa.AntiAliasing;
    TMonitorProcHijo monitor(exportMonitor, 0);
    TParamsPintarCharts request;
    // In 3D the horizon is painted just before the maps and would be wiped out again.
    request.clearBackground = dc.modo != MODE_3D;
    // Left out while the map is being panned, when each picture is soon replaced.
    request.halftone =
        (Config->Mapa.DrawMapsShadingRelief || Config->Mapa.Pintar_mapas_halftone) && !dc.IsPanning();
    request.monitor = &monitor;
    if (dc.modo == MODE_3D) Pinta_Horizonte(dc);
    maps.Pinta(dc, request);
    // An export has no later paint to fill the gaps, so the maps are painted a second time. The
    // labels of the first time are forgotten, or they would be in the way of the same names now.
    if (dc.IsExportBMP() && request.pendingWork) {  // the readers have begun with all that is missing
        const int flags = std::exchange(dc.flags, dc.flags | kForPrinter);
        dc.ClearLabels();
        maps.Pinta(dc, request);
        dc.flags = flags;
    }
    if (dc.modo == MODE_Tilted) view_.Tool<THorizonSkyStars3D>().Pinta(dc);
    // Only the view itself may set mapsPending_. An export or the overview would otherwise start
    // the timer, or stop it, for maps that the window doesn't show.
    if (&dc != &view_.idc) return;
    mapsPending_ = request.pendingWork || TVisorVarnoGPSFormat_Cache::isBusy();
    if (mapsPending_) view_.StartTimerPlay(true);
}

// Sets repaint only when 40 ms have passed since the last paint, but answers true as long as maps
// are pending. With a paint that ended 25 ms ago, the timer goes on and nothing is painted yet.
// TrackPending stands first in the ||, so it is asked in either case.
bool ViewPainter::Unfinished(bool& repaint) {
    if (mapsPending_ && GetTickCountAdvD() - lastPaintEnd >= kLoadingRepaintMs) repaint = true;
    return TrackPending(repaint) || mapsPending_;
}

void ViewPainter::WatchLoadingMaps() {
    double progress = 0, download = 0;
    DString names;
    bool reloading = false;
    // reloading is filled in by the call on its left, so the order of the two matters.
    if (view_.Datos().Mapas().EstadoProcesos(progress, names, download, reloading) || reloading)
        view_.Invalidate(nullptr);
}

// The data without the maps, in the same order as in a full paint: what comes later lies on top.
void ViewPainter::PaintData(IDC_VarnoGPS& dc) {
    Pinta_Vuelos(dc);
    PaintWaypoints(dc);
    Pinta_Rutas(dc);
    PaintPois(dc);
}

void ViewPainter::PaintWaypoints(IDC_VarnoGPS& dc) {
    TDatos_VarnoGPS& document = view_.Datos();
    TTElementoGPS_Sels sels;
    // The overview doesn't show the multiple selection, but like the view it is told which
    // elements are being deleted.
    if (!dc.miniature) sels.multi = &document.selection.elems;
    sels.marcados = &document.beingDeleted;
    VectorP<TElementoGPS> files(10, 10, false);
    document.GetElemsPintar(OBJ_WaypointFile, files);
    dc.ClearLabels();  // the user's names may cover those of the map, but not each other
    for (TElementoGPS& file : files) file.Pinta_Elemento(dc, nullptr, &sels);
}

// Over the routes: a speed camera stands on the road, as they do.
void ViewPainter::PaintPois(IDCcoord& dc) {
    TVecBalizasPOIs& pois = view_.Datos().POIs();
    if (pois.bits.visible) pois.Pinta(dc);
}

void ViewPainter::Pinta_Rutas(IDCcoord& dc) {
    TTElementoGPS_Sels sels;
    sels.marcados = &view_.Datos().beingDeleted;
    VectorP<TElementoGPS> routes(10, 10, false);
    // When a track is the subject of an export, the routes are left out.
    if (!exportSubject || exportSubject->Tipo() != OBJ_Track) view_.Datos().GetElemsPintar(OBJ_Route, routes);
    for (TElementoGPS& route : routes) {
        // Held for one route at a time, while that route is painted.
        const TThreadBlockElem block(route, false, "TVisor_VarnoGPS_Comun::Pinta_Rutas");
        route.Pinta_Elemento(dc, nullptr, &sels);
    }
    dc.ClearLabels();  // what follows is written over them
}

// Tracks and waypoints show it as they are painted.
void ViewPainter::PaintMultipleSelection(IDCcoord& dc) {
    TElementoGPSMultipleProps& several = view_.Datos().selection;
    // A single selected element is left to Pinta_Objeto_Focus_Seleccionado.
    if (several.Numero() < 2) return;
    // Verifica_Objeto comes first, before anything is read from the element. If one of them is the
    // current one, it is painted as selected and the others as pointed at; with no current one,
    // all count as selected.
    for (TElementoGPS& e : several.elems)
        if (view_.Verifica_Objeto(&e) && IsTicked(e) && e.Tipo() != OBJ_Track && e.Tipo() != OBJ_Waypoint)
            PaintElement(e, dc, !several.actual || several.actual == &e ? AS_Selected : AS_Pointed, -1);
}

void ViewPainter::PaintDeveloperText(IDC_VarnoGPS& dc) {
    constexpr int kCorner = 30;
    dc.Desactiva_Matrix4x4_OpenGL();
    dc.SetPen(TColoresIG::LtRed);
    dc.Rectangle_Vacio(dc.GetClientRect());
    dc.SetBkMode(kTextWithBackground);
    dc.SetBkColor(TColoresIG::White);
    dc.SetTextColor(TColoresIG::Black);
    // lastPaintMs has just been set, so this is the time of the picture on which it is written.
    dc.TextOut(kCorner, kCorner, DString() << int(lastPaintMs) << " ms");
    PaintMovingMapState(view_, dc);
}

double ViewPainter::FramesPerSecond() const {
    // As many starts as the ring holds enclose one interval less: five starts within 200 ms are
    // four intervals, or 20 a second. An oldest entry of 0 shows that the ring isn't full yet;
    // then the rate is estimated from the duration of the last paint.
    const auto [oldest, newest] = std::ranges::minmax(paintTicks_);
    if (oldest > 0 && newest > oldest) return 1000.0 * (paintTicks_.size() - 1) / (newest - oldest);
    return lastPaintMs > 0 ? 1000 / lastPaintMs : 0;
}

// ---- What lies on top

void ViewPainter::Pinta_Objs_Encima() {
    IDC_VarnoGPS& dc = view_.idc;
    LineEditor& editor = view_.Tool<LineEditor>();
    const TPointIG& mouse = view_.Tool<ViewMouse>().mouse;
    dc.RestoreAll();
    tr2d = STEP_Edited;
    if (dc.calibrating || view_.Visor2DVacio()) return;
    // In stereo they have been painted already, once for each eye.
    if (!IsStereo()) PaintHighlights();
    view_.Tool<TMarcosPaginasPrint>().Pinta(dc);
    Repinta_Modo(view_.Estado(), dc);
    PaintLegendAndCredits();  // all this would hide them
    PaintDragged();
    view_.Tool<TLineaMedicionDistancia>().PintaMouseMove(dc, mouse);
    if (editor.lines) editor.PintaMouseMove(mouse);
    view_.Tool<FoundPlace>().Paint(dc);
    // The tools below belong to the map seen from above, so in 3D the paint ends with the
    // controls.
    if (dc.modo == MODE_3D) return view_.Tool<TViewControl3D>().Pinta(dc);
    if (auto* projecting = TForm_Proyectar_Waypoint::Of(view_, false)) projecting->Pinta_Proy();

    tr2d = STEP_Tools;
    view_.Tool<TApuntadorMapa>().Pinta(dc);
    const TColorIG ink = Config->Windows.Vision_Nocturna ? TColoresIG::White : TColoresIG::Black;
    dc.Pinta_Elementos_ZoomScrooll(ink);
    if (dc.button_down && dc.mode == TZoomScrolls::SELECT)
        dc.PaintRubberBand({view_.Tool<ViewMouse>().press, mouse}, ink, 1, true);
    view_.Tool<TRectSelector>().Pinta(dc);
    view_.Tool<TCursorFlechas>().Pinta(dc);
}

void ViewPainter::PaintLegendAndCredits() {
    IDC_VarnoGPS& dc = view_.idc;
    dc.Desactiva_Matrix4x4_OpenGL();
    if (auto& legend = view_.Tool<TGadgetEscalaColorVariable>(); legend.shown)
        Pinta_GadgetEscalaColorVariable(view_, dc, legend, colours);
    // The height is kept for others that have to stay clear of the credits.
    creditsHeight = PaintCredits(view_.Datos().Mapas(), dc);
}

// What is selected, pointed at, moving or measured, at its place in the landscape.
void ViewPainter::PaintHighlights() {
    IDC_VarnoGPS& dc = view_.idc;
    // The selected element comes before the one pointed at, which therefore lies on top where they
    // meet.
    Pinta_Objeto_Focus_Seleccionado();
    Pinta_Objeto_Focus_Senyalado();
    if (LineEditor& editor = view_.Tool<LineEditor>(); editor.lines) editor.PaintSelections();
    view_.Tool<RoadFollower>().Pinta_Alternativas_Ruta();
    view_.Datos().Flota().Pinta(dc);
    tr2d = STEP_Measuring;
    view_.Tool<TLineaMedicionDistancia>().Pinta(dc);
    if (dc.modo == MODE_3D) view_.Tool<TBrujula3D>().Pinta(dc);  // once more, for they have covered it
    dc.Desactiva_Matrix4x4_OpenGL();
}

void ViewPainter::Pinta_Objeto_Focus_Seleccionado() {
    TElementoGPS* e = view_.GetObjetoSeleccionado();
    // A multiple selection has its own painting in PaintMultipleSelection, and an element without
    // its tick isn't shown just because it is selected.
    if (!e || e->Tipo() == OBJ_Multiple || e->Tipo() == OBJ_Layer || !IsTicked(*e)) return;
    // While a line is being edited, the editor shows its selections itself.
    if (e->Tipo() == OBJ_Polyline && view_.Tool<LineEditor>().lines) return;
    if (auto* track = dynamic_cast<TVolGPS*>(e)) return PaintHighlightedTrack(*track);
    PaintElement(*e, view_.idc, AS_Selected, view_.selectedPart);
}

void ViewPainter::Pinta_Objeto_Focus_Senyalado() {
    TElementoGPS* e = view_.Objeto_Senyalado;
    // A map isn't highlighted under the mouse while something is being edited.
    if (!e || e->Tipo() == OBJ_Polyline || (e->Tipo() == OBJ_Map && view_.GetObjetoEditando())) return;
    if (auto* track = dynamic_cast<TVolGPS*>(e)) {
        // Selected and pointed at in one: Pinta_Objeto_Focus_Seleccionado has dealt with it
        // already.
        if (e != view_.GetObjetoSeleccionado()) PaintHighlightedTrack(*track);
    } else if (e != view_.GetObjetoSeleccionado()) {
        PaintElement(*e, view_.idc, AS_Pointed, view_.pointedPart);
    }
}

void ViewPainter::PaintDragged() {
    const ViewMouse& mouse = view_.Tool<ViewMouse>();
    TElementoGPS* const route = view_.GetObjetoEditando();
    // Either the dragged element, or the piece from the edited route to the mouse, never both; the
    // second only while the mouse is inside the window.
    if (TElementoGPS* e = mouse.dragged; view_.Verifica_Objeto(e))
        e->Pinta_Drag(view_.idc, mouse.mouse, mouse.draggedPart, DRAG_Moved);
    else if (view_.Estado() == VIEW_EditingRoute && route && mouse.inside)
        route->Pinta_Drag(view_.idc, mouse.mouse, mouse.WaypointToGoOnFrom(), DRAG_NextWaypoint);
    // Good for one paint only: whatever is dragged in must be set again before each paint, and
    // disappears by itself when that stops.
    if (TElementoGPS* e = std::exchange(draggedIn, {})) e->Pinta_Drag(view_.idc, draggedInAt, -1, DRAG_Moved);
}

void ViewPainter::Pinta_Cruz_Ajustes() {
    // Relies on the calibrating states standing next to each other in the enumeration.
    if (view_.Estado() < VIEW_Calibrating || view_.Estado() > VIEW_CalibratingLast || view_.Visor2DVacio())
        return;
    TMapa& map = *view_.Datos().Mapas().Primario();
    for (int i = 0; i < map.points.Numero(); i++) map.Pinta_Punto_Chart_Ex(view_.idc, i, false);
}

// ---- The overview

void ViewPainter::Pinta_Miniatura() {
    // Painted only when it is out of date, its window is open and there is some width to fill.
    if (!miniatureOld || !isFormMiniaturaOn || !isFormMiniaturaOn() || miniatureRect.Ancho() <= 0) return;
    if (!miniatureContext) miniatureContext = std::make_unique<IDC_VarnoGPS>();
    IDC_VarnoGPS& dc = *miniatureContext;
    // After a failure miniatureOld stays set, so the next paint tries again.
    if (!miniature.Crea(miniatureRect.Ancho(), miniatureRect.Alto()) || !dc.BeginPaint(miniature)) return;
    dc.width = float(miniatureRect.Ancho());
    dc.height = float(miniatureRect.Alto());
    dc.Clear(Config->ColorFondoMapa());
    if (const TProyeccion* projection = view_.idc.Proyeccion()) {
        TRectCoord all;
        view_.Incre_Extremos3(all, true);
        // The growth chooses what is shown: 0 or less takes in the maps too, up to 1 just the
        // extent of the view's contents, and above 1 a wider area around the same centre, as the
        // scale is divided by it. A scale of 3 with a growth of 1.5 becomes 2.
        if (miniatureGrowth <= 0) view_.Datos().Mapas().Incre_Extremos(all);
        dc.Set_Proyeccion(*projection);
        dc.map_angle = view_.idc.map_angle;
        dc.zoom_limits = false;
        dc.miniature = true;
        dc.Set_Rect_Vista(all, false);
        if (miniatureGrowth > 1)
            dc.Posiciona_Centro_y_Escala(dc.GetCoordCenter(), float(dc.Escala() / miniatureGrowth));
        dc.CalculaZonaRect0();
        Pinta_Elementos_Fijos(dc, false);
    }
    dc.EndPaint();
    // Reached without a projection as well: the overview is then only background, but counts as
    // painted.
    miniatureOld = false;
    if (view_.Window().onMiniature) view_.Window().onMiniature();
}
