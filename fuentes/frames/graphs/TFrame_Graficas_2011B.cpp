/*
 * Joins the chart model to its paint box, toolbar and mouse. Crea_DetallesVuelos turns the
 * elements into series, but rebuilds them only when a description of their contents differs from
 * the last one. Handlers mostly change the model or a flag and then invalidate; the paint handler
 * settles the axis, applies a pending zoom and asks for further paints while the model is
 * animating. Points found under the mouse go on to the view, so that map, status bar and graphs
 * agree on what is pointed at and selected.
 */
#include "frames/graphs/TFrame_Graficas_2011B.h"

#include <sstream>

#include "canvas/TSkinVarnoGPS.h"
#include "dialogs/FormFields.h"
#include "dialogs/choosers/TForm_Seleccion_Campos.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/FileCollection.h"
#include "document/collections/TTablaProximidades.h"
#include "drawing/IDCPaintBox.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/EachOf.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/Menus.h"
#include "frames/toolbars/TFrame_ToolBarVarno.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "vcl/painting/TPaintBox.h"
#include "view/StatusTexts.h"
#include "view/tools/ViewMouse.h"
#include "waypoints/TBaliza.h"

namespace {

constexpr int kWheelNotch = 120, kTurnPerPixel = 10;
constexpr int kLabelSize = 14, kTitleSize = 16;
constexpr int kDistanceOnX = 1;   // ParamX_Graficas
constexpr int kLongestClick = 2;  // pixels

// The two lists run in parallel: points[i] is the place on the track of waypoints[i]. Both stay
// empty for elements that aren't tracks.
struct Graphed {
    TTrackRutaBase* element;
    VectorP<TBaliza> waypoints{10, 10, false};
    VectorS<int> points = {};
};

// Differs whenever the graphs would, but for changes of the tracks' points.
std::string DescribeContents(std::vector<Graphed>& all) {
    std::ostringstream text;
    TCampos fields;
    fields << Config->Campos.Graficas;
    // Distance is added even if the user didn't choose it, so that a change of its unit alters the
    // description too.
    fields.Anyade(CAMPO_DistanceFromStart);
    for (const TDatosCampo& field : fields) text << field.campo << Str_Unidad_Campo(field.campo) << ' ';
    text << int(Config->Graficas.IgnorarDia) << bool(Config->Tracks.Draw_LandAltitude_Graph);
    for (Graphed& graphed : all) {
        text << '|' << graphed.element->color.color;
        if (const auto* track = dynamic_cast<TVolGPS*>(graphed.element))
            text << ' ' << track->Hora_Local_Vol();
        for (int i = 0; i < graphed.points.Numero(); i++) {
            int index;
            TStringNomFitx file;
            TBaliza& waypoint = graphed.waypoints[i];
            text << ' ' << graphed.points[i] << waypoint.nombre.View() << waypoint.GetIcon(index, file);
        }
    }
    return text.str();
}

// In the dark a white sheet would blind whoever reads the map beside it.
TVarnoCharts::Colours PanelColours() {
    // A light skin keeps the default colours of the charts.
    if (!SkinVarnoGPS.IsDark()) return {};
    const TColorIG paper = SkinVarnoGPS[TSkinVarnoGPS::BackgroundWin],
                   ink = SkinVarnoGPS[TSkinVarnoGPS::TextWin];
    const auto mixed = [&](float share) {
        TColorIG colour;
        Media_Colores(ink, paper, colour, share);
        return colour;
    };
    return {.paper = paper,
            .ink = ink,
            .grid = mixed(0.12f),
            .band = mixed(0.05f),
            .hint = mixed(0.15f),
            .hintEdge = mixed(0.35f),
            .waypointLine = mixed(0.35f),
            .inkInTitles = 0.5f};
}

double PlayedTime(TVisor_VarnoGPS* view) {
    // 0 stands for no track being played, which lets FollowTracks notice the start and end of
    // playing as a change of time.
    return view && view->Datos().GetAnimationTrack() ? view->Datos().animator.tiempo.Segs1970() : 0;
}

}  // namespace

TFrame_Graficas_2011B::TFrame_Graficas_2011B(TControl* parent) : TFrame(parent) {
    Create_wx(parent);
    toolbar_ = new TFrame_ToolBarVarno(GetVCL_control<TControl>("PanelToolBar"));
    toolbar_->SetVertical(true);
    toolbar_->onCommand = [this](int command, const char*) { DoEjecutaComanda(command); };
    toolbar_->onState = [this](int command, const char*) {
        // The first value is the same for all commands; the second marks the button of the current
        // axes, or of the window zoom while that is on. Adding zoomAxes_ to the first command
        // works only while the enum and the commands keep the same order.
        return CommandState{true, command == CMD_ZoomBothAxes + int(zoomAxes_) ||
                                      (command == CMD_ZoomToPartOfGraph && windowZoom_)};
    };
    // The settings are written from this frame's own state, not read into it.
    Config->Graficas.Graficas_Zooming_Axis = int(zoomAxes_);
    Config->Graficas.Graficas_Zooming_Ventana = windowZoom_;
    Actu_Botones();
}

void TFrame_Graficas_2011B::DeclareControls() {
    using Self = TFrame_Graficas_2011B;
    Find(PaintBoxGraficas, "PaintBoxGraficas");
    DeclareEventVCL(&Self::PaintBoxGraficasPaint, "TFrame_Graficas_2011B::PaintBoxGraficasPaint");
    DeclareEventVCL(&Self::PaintBoxGraficasMouseDown, "TFrame_Graficas_2011B::PaintBoxGraficasMouseDown");
    DeclareEventVCL(&Self::PaintBoxGraficasMouseMove, "TFrame_Graficas_2011B::PaintBoxGraficasMouseMove");
    DeclareEventVCL(&Self::PaintBoxGraficasMouseUp, "TFrame_Graficas_2011B::PaintBoxGraficasMouseUp");
    DeclareEventVCL(&Self::PaintBoxGraficasContextPopup,
                    "TFrame_Graficas_2011B::PaintBoxGraficasContextPopup");
    DeclareEventVCL(&Self::FrameMouseWheel, "TFrame_Graficas_2011B::FrameMouseWheel");
    DeclareEventVCL(&Self::FrameMouseLeave, "TFrame_Graficas_2011B::FrameMouseLeave");
}

// ---- What is shown

void TFrame_Graficas_2011B::Crea_DetallesVuelos(const std::vector<TTrackRutaBase*>& elements,
                                                TVisor_VarnoGPS& view, const TTablaProximidades* waypoints) {
    view_ = &view;
    std::vector<Graphed> all;
    std::string numbers;
    for (TTrackRutaBase* element : elements) {
        // Hidden elements get no series and no part in the description, so showing or hiding one
        // leads to a rebuild.
        if (!::IsShown(*element)) continue;
        Graphed& graphed = all.emplace_back(Graphed{element});
        if (const auto* track = dynamic_cast<TVolGPS*>(element); track && waypoints)
            waypoints->GetWptsTrack(*track, graphed.waypoints, graphed.points);
        // The blank keeps lists apart that would otherwise read alike: 1 and 12 against 11 and 2.
        numbers += std::to_string(NumberOfElement(element)) + ' ';
    }
    // Another set of elements empties the model altogether. This also clears contents_, so the
    // comparison below is sure to differ and the series are built again. elements_ must be set
    // afterwards, as the clearing wipes it.
    if (numbers != elements_) Borra_Graficas();
    elements_ = numbers;
    // The new description is stored and the old one compared in one step. If they are equal the
    // series stay, and only Follow below takes account of the tracks' points.
    if (const std::string contents = DescribeContents(all); std::exchange(contents_, contents) != contents) {
        model.RemoveSeries();
        for (const Graphed& graphed : all)
            model.addVuelo(*graphed.element, graphed.waypoints, graphed.points);
        // The new series don't know the selection yet, so it is fetched from the view.
        Set_Seleccionado(view.GetObjetoSeleccionado(), int(view.selectedPart));
    }
    TFontIG labels, titles;
    labels.Create(kPanelFace, kLabelSize, 1, false);
    titles.Create(kPanelFace, kTitleSize, 1, true);
    model.setFont(labels, titles);
    model.Follow();
    PaintBoxGraficas->Invalidate();
}

void TFrame_Graficas_2011B::ShowAlone(TElementoGPS& chosen) {
    // Only remembers the elements. The zoom itself waits for the next paint, which first settles
    // the X axis.
    const std::vector<TElementoGPS*> all = EachOf(chosen);
    wanted_.assign(all.begin(), all.end());
}

void TFrame_Graficas_2011B::Borra_Graficas() {
    model.Vacia();
    // With the description gone, the next Crea_DetallesVuelos builds the series even for the same
    // tracks.
    elements_ = contents_ = "";
}

void TFrame_Graficas_2011B::FollowTracks() {
    // Repaints only if the model reports a change or the played time has moved since the last
    // paint, so it can be called often at little cost.
    if (model.Follow() || PlayedTime(view_) != playedTime_) PaintBoxGraficas->Invalidate();
}

void TFrame_Graficas_2011B::Set_Senyalado(TElementoGPS* element, int point) {
    const bool isTrack = element && element->Tipo() == OBJ_Track;
    // Anything but a track takes the mark away: null and -1 mean no point.
    model.pintaMosca(isTrack ? element : nullptr, isTrack ? point : -1);
    PaintBoxGraficas->Invalidate();
}

void TFrame_Graficas_2011B::Set_Seleccionado(TElementoGPS* element, int point) {
    const std::vector<TElementoGPS*> chosen = element ? EachOf(*element) : std::vector<TElementoGPS*>();
    // The element may stand for several; the first track among them is selected. The point index
    // counts only if that track is the element itself, otherwise -1 is passed. With no track at
    // all the earlier selection stays.
    const auto track = std::ranges::find(chosen, OBJ_Track, &TElementoGPS::Tipo);
    if (track == chosen.end()) return;
    model.setSelectedObj(*track, *track == element ? point : -1);
    PaintBoxGraficas->Invalidate();
}

void TFrame_Graficas_2011B::PaintBoxGraficasPaint(TvclObject*) {
    playedTime_ = PlayedTime(view_);
    if (view_) model.ShowPlayed(view_->Datos().GetAnimationTrack(), view_->Datos().animator.tiempo);
    const int axis = Config->Graficas.ParamX_Graficas;
    // A negative setting means automatic: time if all series have times, else distance. One series
    // without times is thus enough to put distance on the axis.
    const bool automatic = axis < 0;
    model.changeAxisX(automatic ? !model.AllHaveTimes() : axis == kDistanceOnX);
    if (automatic) Config->Graficas.ParamX_Graficas = axis;  // it stays so until the user changes the axis
    // Taking the list leaves wanted_ empty, so the zoom is applied once and later paints don't
    // undo what the user does next.
    const std::vector<RefElemento> wanted = std::exchange(wanted_, {});
    model.ZoomToSeriesOf({wanted.begin(), wanted.end()});
    IDCPaintBox dc(PaintBoxGraficas);
    model.colours = PanelColours();
    dc.Clear(model.colours.paper);
    switch (model.Pinta(dc, dc.GetClientRect())) {
        case TVarnoCharts::Animating:
        case TVarnoCharts::SwitchedToX1:
        case TVarnoCharts::SwitchedToX2:
        case TVarnoCharts::DroppedY2:
            // These results call for another picture. It is asked for after this handler has
            // returned, not from within the paint.
            CallAfter([this] { PaintBoxGraficas->Invalidate(); });
            break;
        default:
            // Once the picture has settled, the curves may have moved under a mouse that stands
            // still, so the point beneath it is looked up again. While the model is animating the
            // flag stays set and waits.
            if (std::exchange(pointAgain_, false) && model.HasMouse())
                CallAfter([this] { PointAt(last_), PaintBoxGraficas->Invalidate(); });
            break;
    }
}

// ---- Commands

void TFrame_Graficas_2011B::Actu_Botones() {
    TVectorComandas commands;
    for (const int command : {CMD_ZoomIn, CMD_ZoomOut, CMD_WholeGraph, CMD_ZoomToPartOfGraph, CMD_Separator,
                              CMD_ZoomBothAxes, CMD_ZoomXAxis, CMD_ZoomYAxis})
        commands.Anyade_Comanda(command);
    toolbar_->UseSkinColors();
    toolbar_->Crea_Botones(0, TFrame_ToolBarVarno::kFixedSet, &commands, view_);
}

void TFrame_Graficas_2011B::DoEjecutaComanda(int command) {
    if (command == CMD_ZoomIn || command == CMD_ZoomOut) {
        // The buttons zoom by one notch of the wheel, with no place given.
        ZoomByWheel(command == CMD_ZoomIn ? kWheelNotch : -kWheelNotch, nullptr);
    } else if (command == CMD_WholeGraph) {
        model.resetZoom();
    } else if (command == CMD_ZoomToPartOfGraph) {
        // The setting is a copy; windowZoom_ is what the mouse handlers and the button go by.
        Config->Graficas.Graficas_Zooming_Ventana = windowZoom_ = !windowZoom_;
    } else if (command >= CMD_ZoomBothAxes && command <= CMD_ZoomYAxis) {
        // The enum must list the axes in the order of the commands, as the difference is cast
        // straight to it.
        zoomAxes_ = ZoomAxes(command - CMD_ZoomBothAxes);
        Config->Graficas.Graficas_Zooming_Axis = int(zoomAxes_);
    }
    toolbar_->Actu_Botones();
    PaintBoxGraficas->Invalidate();
}

bool TFrame_Graficas_2011B::Ejecuta_Comanda(int command, const char*) {
    if (command == CMD_SaveGraphAsImage)
        SaveScreenshot();
    else if (command >= CMD_ZoomBothAxes && command <= CMD_WholeGraph)
        DoEjecutaComanda(command);
    else
        return false;
    return true;
}

void TFrame_Graficas_2011B::SaveScreenshot() {
    TDibIGformat picture;
    // The picture is made before the dialog opens, at the size the graphs have now. A failure is
    // told only after a file was chosen; cancelling stays silent.
    const bool painted = model.PaintPicture(picture, model.getWidth(), model.getHeight());
    PaintBoxGraficas->Invalidate();
    DString title, error;
    NomComanda(CMD_SaveGraphAsImage, title);
    TStringNomFitx file;
    if (!Get_Nombre_Archivo(TA_ImagenExportar, file, GNA_Guardar, title)) return;
    // "The picture %s can't be made."
    if (!painted || !picture.Guarda(file, error))
        forms::ShowError(error.strlen() ? error : forms::Filled(PtrIdiomaDef->Menu[21700], file));
}

void TFrame_Graficas_2011B::abreSeleccionEjeY() {
    TCampos offered;
    offered.Set_Campos_Disponibles_Grafica();
    // The frame may be destroyed while the modal dialog is open. After it closes, no member may be
    // touched until this reference has been checked.
    const wxWeakRef<wxWindow> alive(this);
    if (!TForm_Seleccion_Campos().EditSetting(Config->Campos.Graficas, offered, false) || !alive) return;
    model.Reload();
    model.resetZoom();
    PaintBoxGraficas->Invalidate();
    if (view_) view_->Datos_Modificados(nullptr);  // the panel brings the waypoints back
    TCampos chosen;
    chosen << Config->Campos.Graficas;
    constexpr int kMostShown = 2;
    // More fields can be chosen than a graph shows at once, so the user is told when there are
    // over two.
    if (chosen.Numero() > kMostShown)
        forms::ShowNote(PtrIdiomaDef->Menu[867]);  // "A graph shows two fields..."
}

// ---- The mouse

void TFrame_Graficas_2011B::ZoomByWheel(int turn, const TPointIG* at) {
    // A graph without width can't be zoomed, and the division below would be by zero.
    if (model.getWidth() <= 0) return;
    // The vertical step follows the shape of the graph. One notch of 120 gives dx = 12; at 600 by
    // 200 pixels dy = 12 * 200 / 600 = 4. The first division is in whole numbers, so a turn under
    // 10 gives no zoom.
    const auto dx = float(turn / kTurnPerPixel), dy = dx * float(model.getHeight()) / float(model.getWidth());
    model.setZoom(zoomAxes_ == OnlyY ? 0 : dx, zoomAxes_ == OnlyX ? 0 : dy, at, at ? at->x : 0,
                  at ? at->y : 0);
    // The zoom shifts the curves under the mouse, so its point must be found again after the
    // paint.
    if (at) last_ = *at, pointAgain_ = true;
    PaintBoxGraficas->Invalidate();
}

void TFrame_Graficas_2011B::FrameMouseWheel(TvclObject*, TShiftState, int turn, TPointIG& screen,
                                            bool& handled) {
    const TPointIG p = PaintBoxGraficas->ScreenToClientV(screen);
    // A turn outside the graphs is left unhandled for others.
    handled = p.x >= 0 && p.y >= 0 && p.x <= model.getWidth() && p.y <= model.getHeight();
    // A negative wheel scale in the settings reverses the direction.
    if (handled) ZoomByWheel(double(Config->Vistas.Wheel_Scale) < 0 ? -turn : turn, &p);
}

void TFrame_Graficas_2011B::PaintBoxGraficasMouseDown(TvclObject*, TMouseButton button, TShiftState, int x,
                                                      int y) {
    PaintBoxGraficas->SetFocus();
    press_ = last_ = {x, y};
    // Window zoom turns each button into a band selection; otherwise the middle button draws a
    // band, the right one zooms and the left one pans.
    drag_ = windowZoom_ || button == MouseMiddle ? Drag::Band : button == MouseRight ? Drag::Zoom : Drag::Pan;
    if (drag_ == Drag::Band) {
        // Both corners start at the press, so the band begins empty instead of showing the last
        // one.
        model.setSelIniPos(x, y);
        model.setSelFinPos(x, y);
        model.setPintaSelect(true);
    } else if (drag_ == Drag::Pan && model.getObjectOnCoords(x, y) == TVarnoCharts::XTitle) {
        // The axis switches on the press already. ClickOn therefore leaves this title out on
        // release.
        model.changeAxisX();
    }
    PaintBoxGraficas->Invalidate();
}

TElementoGPS* TFrame_Graficas_2011B::LivingParent(const TPuntoGraf& point) const {
    // A point found in the model may belong to an element that is gone, so the view confirms the
    // pointer before it is used. Without a view the answer is null.
    return view_ && view_->Verifica_Objeto(point.parent) ? point.parent : nullptr;
}

void TFrame_Graficas_2011B::PaintBoxGraficasMouseMove(TvclObject*, TShiftState, int x, int y) {
    model.setPintaBolita(true);
    model.setActualCoords(x, y);
    // Moves are relative to the last place, so last_ may be updated only after the drag has been
    // applied.
    if (drag_ == Drag::Pan) model.setMove(x - last_.x, y - last_.y);
    // Dragging left or down gives positive steps, right or up negative ones.
    if (drag_ == Drag::Zoom) model.setZoom(float(last_.x - x), float(y - last_.y), false, -1, -1);
    if (drag_ == Drag::Band) model.setSelFinPos(x, y);
    last_ = {x, y};
    PointAt(last_);
    PaintBoxGraficas->Invalidate();
}

void TFrame_Graficas_2011B::PointAt(const TPointIG& p) {
    // At the place of the last click the search is the one SelectAt makes, so pointing there
    // agrees with what was selected. If it finds nothing, the other search is tried.
    TPuntoGraf point = model.findPuntoCoords(p.x, p.y, p == chosen_);
    if (!point.parent) point = model.findPuntoCoords(p.x, p.y, false);
    model.pintaMosca(point.parent, point.position);
    TElementoGPS* const element = LivingParent(point);
    if (!view_) return;
    view_->Tool<ViewMouse>().inside = false;  // a menu may have kept from the map that the mouse left it
    view_->SetObjetoSenyalado(element, point.position);
    // The status bar tells of this place, too.
    if (const TPuntoCoord* place = element ? element->CoordPtr(point.position) : nullptr)
        view_->Datos().raton = *place;
    view_->Tool<StatusTexts>().Actu_Barras_Status();
}

// False: there is no point, and what the panels show stays selected.
bool TFrame_Graficas_2011B::SelectAt(const TPointIG& p) {
    const TPuntoGraf point = model.findPuntoCoords(p.x, p.y, true);
    TElementoGPS* const element = LivingParent(point);
    // The place is kept even if no point is found.
    chosen_ = p;
    if (!element) return false;
    model.setSelectedObj(element, point.position);
    if (view_) view_->SetObjetoSeleccionado(element, point.position, true);
    return true;
}

void TFrame_Graficas_2011B::ClickOn(TVarnoCharts::Area area) {
    if (area == TVarnoCharts::Y1Title || area == TVarnoCharts::Y2Title)
        PostExecuteF(&TFrame_Graficas_2011B::AskForFields);
    else if (area == TVarnoCharts::Y1Labels || area == TVarnoCharts::Y2Labels)
        model.changeAxisY(area == TVarnoCharts::Y1Labels);
    else if (area != TVarnoCharts::XTitle)
        SelectAt(last_);
}

void TFrame_Graficas_2011B::PaintBoxGraficasMouseUp(TvclObject*, TMouseButton button, TShiftState, int x,
                                                    int y) {
    // The drag ends here whatever follows, so later moves of the mouse no longer pan or zoom.
    const Drag drag = std::exchange(drag_, Drag::None);
    last_ = {x, y};
    // Up to 2 pixels on each axis still count as a click: from (100, 50) to (102, 49) is one, to
    // (103, 50) is a drag.
    const bool click = std::abs(x - press_.x) <= kLongestClick && std::abs(y - press_.y) <= kLongestClick;
    model.setPintaSelect(false);
    if (drag == Drag::Band && !click) {
        model.setSelFinPos(x, y);
        model.zoomToSelection();
    } else if (drag == Drag::Band && button == MouseMiddle) {
        // A middle click without a band shows the whole graph again.
        model.resetZoom();
    } else if (drag == Drag::Pan && click) {
        ClickOn(model.getObjectOnCoords(x, y));
    } else if (drag == Drag::Band && model.findPuntoCoords(x, y, true).parent) {
        // In window zoom a click draws no useful band, so it selects a point if there is one.
        SelectAt(last_);
    }
    pointAgain_ = true;
    PaintBoxGraficas->Invalidate();
}

void TFrame_Graficas_2011B::FrameMouseLeave(TvclObject*) {
    model.mouseLeave();
    if (view_) {
        // The view is told too, otherwise the map would go on marking the last point.
        view_->SetObjetoSenyalado(nullptr, -1);
        view_->Tool<StatusTexts>().Actu_Barras_Status();
    }
    PaintBoxGraficas->Invalidate();
}

// The commands of a point act on the selection. The window of graphs gets no commands from the main window,
// so the graph's own is run from here.
void TFrame_Graficas_2011B::PaintBoxGraficasContextPopup(TvclObject*, const TPointIG& p, bool& handled) {
    handled = true;
    // The press of the right button began a zoom. It is ended before the menu opens, or moves
    // after the menu could go on zooming.
    drag_ = Drag::None;
    model.setPintaSelect(false);
    // Success means that LivingParent had a view to ask, so view_ can be used here without a test.
    if (SelectAt(p)) {
        // This object lives until the menu has been run, as the return expression is evaluated
        // before locals are destroyed.
        ViewMouse::ContextMenu menuPlace(view_->Tool<ViewMouse>());
        menuPlace.SetPlaceOnTrack(
            model.PlaceAt(p.x, view_->GetObjetoSeleccionado(), int(view_->selectedPart)));
        TVectorComandas commands;
        view_->SetMenuPopup1(commands, CME_List, nullptr);
        commands.SetComandaDefault(CMD_ZoomToThisPoint);
        return ExecContextMenu(PaintBoxGraficas, this, commands, p, view_);
    }
    DString name;
    NomComanda(CMD_SaveGraphAsImage, name);
    wxMenu menu;
    menu.Append(wxID_HIGHEST, name);
    // Without a point, saving the picture is the sole entry. Closing the menu returns another id
    // and does nothing.
    if (PaintBoxGraficas->GetPopupMenuSelectionFromUser(menu, p.x, p.y) == wxID_HIGHEST) SaveScreenshot();
}
