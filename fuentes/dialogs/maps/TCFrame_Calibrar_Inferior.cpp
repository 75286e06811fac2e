/*
 * Calibrates the image of a map: the user gives places to some of its pixels, a projection and, if
 * wanted, an outline, while the view shows the result. Activate takes over a map, new or
 * calibrated before, and makes a page for each of its points. Leaving or changing a page leads to
 * Lee_Pagina, which reads it, renews the defaults and the other pages, and fits the map again. The
 * points live in the map itself, but projection_, datum_ and the outline being drawn belong to the
 * panel. Save writes the file, and Closing keeps the map or undoes everything, as saved_ and
 * before_ tell.
 */
#include "dialogs/maps/TCFrame_Calibrar_Inferior.h"

#include <algorithm>
#include <numbers>
#include <ranges>

#include "base/Meanwhile.h"
#include "canvas/IDC_VarnoGPS.h"
#include "commands/Commands.h"
#include "dialogs/coordinates/TFrame_Coordenadas.h"
#include "dialogs/coordinates/TFrame_Proyecciones.h"
#include "dialogs/maps/TFrame_Calibrar_Inferior.h"
#include "dialogs/maps/TFrame_Calibrar_Punto.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/TPerfil.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/MainWindow.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "mapindex/import/MapImport.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"
#include "vcl/forms/AutoLayout.h"
#include "vcl/tabs/PageControl.h"
#include "view/KeptView.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/ViewPainter.h"
#include "view/files/Saving.h"
#include "view/tools/ViewMouse.h"

// The frame of the image, which stands in for an outline, is not to become one.
static void RenewZone(TMapa& map) {
    if (!map.explicitZone) map.zonePixels.Vacia();
    map.CreaPoligonoZonaUtil();
}

static double Apart(const vector2D& a, const vector2D& b) { return std::hypot(a.x - b.x, a.y - b.y); }

// What calibrating changes in a map, copied. One copy, before_, serves to undo it all; another,
// begun_, to tell whether the user changed anything.
struct TCFrame_Calibrar_Inferior::Calibration {
    explicit Calibration(const TMapa& map)
        : projection(map.projection),
          datum(map.datum),
          fitMode(map.fitMode),
          offset(map.offset),
          projectedPoints(map.projectedPoints),
          explicitZone(map.explicitZone) {
        for (const TPuntoUnion& point : map.points) points.push_back(point);
        for (const vector2D& corner : map.zonePixels) zone.push_back(corner);
    }

    void Restore(TMapa& map) const {
        map.points.Vacia();
        // At with the index just past the end makes a new point, so this appends them one by one.
        for (const TPuntoUnion& point : points) map.points.At(map.points.Numero()) = point;
        map.projection = projection;
        map.datum = datum;
        map.fitMode = fitMode;
        map.offset = offset;
        map.projectedPoints = projectedPoints;
        map.zonePixels.Vacia();
        for (const vector2D& corner : zone) map.zonePixels.Anyade(corner);
        map.explicitZone = explicitZone;
        map.calibrationMode = false;
        DString error;
        // The matrix and the zone follow from what was put back and have to be computed again.
        // explicitZone must be in place by now, since RenewZone empties zonePixels without it.
        if (map.Calcula_Proyecciones_Calibracion(error) && map.Crea_Matriz()) RenewZone(map);
    }

    // Whether both would be saved alike. A point that is still empty isn't.
    bool operator==(const Calibration& other) const {
        constexpr double kSamePixel = 0.01, kSameMetre = 0.001;
        const auto placed = std::views::filter([](const TPuntoUnion& point) { return !point.VacioTodo(); });
        const auto alike = [](const TPuntoUnion& a, const TPuntoUnion& b) {
            return Apart(a.pixel, b.pixel) < kSamePixel &&
                   (a.coord.Rellenado() || b.coord.Rellenado()
                        ? a.coord == b.coord
                        : Apart(a.projected, b.projected) < kSameMetre);
        };
        const auto sameCorner = [](const vector2D& a, const vector2D& b) { return Apart(a, b) < kSamePixel; };
        // Points must match in order, and an outline counts only if it was drawn. fitMode, offset
        // and projectedPoints aren't compared: the panel changes these by itself. A pixel moved by
        // 0.005 is the same, one moved by 0.02 isn't.
        return projection == other.projection && datum == other.datum && explicitZone == other.explicitZone &&
               (!explicitZone || std::ranges::equal(zone, other.zone, sameCorner)) &&
               std::ranges::equal(points | placed, other.points | placed, alike);
    }

    std::vector<TPuntoUnion> points;
    TProyeccion projection;
    int datum;
    TModiTransf fitMode;
    vector2D offset;
    bool projectedPoints;
    std::vector<vector2D> zone;
    bool explicitZone;
};

struct TCFrame_Calibrar_Inferior::ViewBefore {
    explicit ViewBefore(IDC_VarnoGPS& camera)
        : place(camera), heading(float(camera.Rumbo())), held(camera.follow_suspended) {}

    void Restore(TVisor_VarnoGPS& view) {
        view.idc.SetRumboVista(heading);
        place.Restore();
        // Put back last, so that it has the kept value whatever turning and moving the view did to
        // it.
        view.idc.follow_suspended = held;
    }

    KeptView place;
    float heading;
    int held;  // what the user keeps the moving map from changing
};

namespace {

constexpr int kCornerRadius = 5;  // pixels of the window
constexpr int kFewestCorners = 3, kFewestPoints = 2;

// One pixel to the metre, in the projection that the view has meanwhile.
void ShowAsPlainImage(TMapa& map) {
    // Activate also goes by this flag: a map that comes with it set is new and has no earlier
    // calibration to return to.
    map.calibrationMode = true;
    map.projection = TProyeccion();
    map.projection.Set_Proyeccion(PROY_LatLon);
    map.Actu_Proyeccion_Calibrando();
}

// A map that was shifted lies elsewhere than its points say.
void PutOffsetIntoPoints(TMapa& map) {
    // The offset becomes zero as it is read, or it would count twice. With an offset of (10, -5),
    // a point at (1000, 2000) moves to (1010, 1995), and its coordinates, if it has any, are
    // computed anew from there.
    const vector2D offset = std::exchange(map.offset, {0, 0});
    if (offset.norma2() <= 0) return;
    for (TPuntoUnion& point : map.points) {
        if (!point.Correcto()) continue;
        point.projected = point.projected + offset;
        if (point.coord.Rellenado())
            map.projection.Proyeccion_a_Coords(vector3D(point.projected, 0), point.coord, map.datum);
    }
}

// What was read in one projection means nothing in another kind of it; the places do.
void CountByPlaces(TMapa& map) {
    // One complete point without coordinates is enough to keep counting in projected numbers,
    // since it has nothing else to offer.
    for (const TPuntoUnion& point : map.points)
        if (point.Correcto() && !point.coord.Rellenado()) return;
    map.projectedPoints = false;
}

// Which part of the image the window shows, so that it can show the same under another calibration.
class ImageInWindow {
public:
    ImageInWindow(const TMapa& map, const IDCcoord& idc) {
        // Two pixels of the image are remembered: the one in the middle of the window and the one
        // 200 window pixels to its right. Together they fix both place and scale.
        const vector2D middle = idc.GetClientRect().Centro().vec2D();
        known_ = map.CVar_WIN_a_BMP(idc, middle, middle_) &&
                 map.CVar_WIN_a_BMP(idc, middle + vector2D(kStep, 0), beside_);
    }

    bool ShowAgain(const TMapa& map, IDC_VarnoGPS& idc) const {
        TPuntoCoord middle, beside;
        vector3D a, b;
        if (!known_ || !map.bitmap_a_Coord(middle_, middle) || !map.bitmap_a_Coord(beside_, beside) ||
            !idc.Coord_a_Proy(middle, a) || !idc.Coord_a_Proy(beside, b))
            return false;
        const double metres = std::hypot(a.x - b.x, a.y - b.y);
        // If the two pixels now lie 400 metres apart, the scale becomes 200 / 400 = 0.5 window
        // pixels to the metre. At no distance there is no scale, and the caller shows the whole
        // map instead.
        if (metres > 0) idc.Posiciona_Centro_y_Escala(middle, float(kStep / metres));
        return metres > 0;
    }

private:
    static constexpr double kStep = 200;  // pixels of the window
    vector2D middle_, beside_;
    bool known_ = false;
};

char Side(double degrees, char negative, char positive) {
    constexpr double kNearZero = 0.01;
    // Close to the equator or the zero meridian the side is left open: a latitude of 0.005 gives
    // 0, one of -3.2 gives 'S'.
    return degrees < -kNearZero ? negative : degrees > kNearZero ? positive : 0;
}

}  // namespace

// ---- Opening and closing

TCFrame_Calibrar_Inferior* TCFrame_Calibrar_Inferior::Calibrar_Mapa(TVisor_VarnoGPS& view,
                                                                    const TStringNomFitx& image) {
    TCjtoCharts& maps = view.Datos().Mapas();
    auto fresh = std::make_unique<TMapa>(&maps);
    fresh->imageFile = image;
    fresh->nombre = MapFileFor(image);
    ShowAsPlainImage(*fresh);
    DString error;
    // Until this succeeds the map belongs to `fresh` and is deleted on failure. Afterwards the
    // collection has it, so `fresh` must let go.
    if (!maps.Anyade_Chart(fresh.get(), error, nullptr, nullptr)) {
        view.ShowError(error);
        return nullptr;
    }
    TMapa& map = *fresh.release();
    TCFrame_Calibrar_Inferior* panel = Ini_Revisa_Calibracion(view, map);
    if (!panel) maps.Cierra__Chart(&map, false);
    return panel;
}

TCFrame_Calibrar_Inferior* TCFrame_Calibrar_Inferior::Ini_Revisa_Calibracion(TVisor_VarnoGPS& view,
                                                                             TMapa& map) {
    // Showing the panel may close an earlier calibration, and that closes a new map which wasn't
    // saved. The reference turns empty then, while the address would still look valid.
    const RefElemento stillOpen = &map;
    auto* panel = new TCFrame_Calibrar_Inferior;  // the window's
    if (!view.Muestra_Frame(panel, 0)) return nullptr;
    if (!stillOpen) {  // it went with the calibration before
        panel->Close(true);
        return nullptr;
    }
    panel->Activate(map, view);
    return panel;
}

// Defined here and not in the class, because the pointers to Calibration and ViewBefore can be
// destroyed only where these types are complete.
TCFrame_Calibrar_Inferior::TCFrame_Calibrar_Inferior() = default;
TCFrame_Calibrar_Inferior::~TCFrame_Calibrar_Inferior() = default;

// Null once the map is gone. Anything that shows a message lets other events in, so callers ask
// again after it.
TMapa* TCFrame_Calibrar_Inferior::Map() const {
    return static_cast<TMapa*>(static_cast<TElementoGPS*>(map_));
}
TVisor_VarnoGPS& TCFrame_Calibrar_Inferior::View() const { return static_cast<TVisor_VarnoGPS&>(*view_); }

void TCFrame_Calibrar_Inferior::Construct() { frame_ = new TFrame_Calibrar_Inferior(*this); }
void TCFrame_Calibrar_Inferior::GetTitle(DString& title) {
    title = PtrIdiomaDef->Mapas[48];  // "Map calibration"
}
TFrame* TCFrame_Calibrar_Inferior::GetFrame() { return frame_; }

void TCFrame_Calibrar_Inferior::GetRecomendedSizes(int& width, int& height) {
    constexpr int kLinesOfText = 14, kRoomAround = 75;  // tabs, a hint, four fields and the buttons
    const wxWindow& main = *wxTheApp->GetTopWindow();
    width = 0;
    // The text height is brought to units that don't depend on the screen's scale: lines of 16
    // pixels give 14 * 16 + 75 = 299, and so do lines of 32 pixels at double scale.
    height = main.ToDIP(main.GetCharHeight() * kLinesOfText) + kRoomAround;
}

// Its fields and buttons need more room than a list that is open beside it.
static void WidenInItsRow(TCFrame_Calibrar_Inferior& panel) {
    constexpr int kShareOfRow = 400'000;  // the other panels have 100,000 each
    if (!MainWindow) return;
    wxAuiManager& docks = MainWindow->Frames().Aui();
    if (wxAuiPaneInfo& pane = docks.GetPane(&panel); pane.IsOk()) {
        // The pane is a reference into the manager, and Update makes the new share visible. Beside
        // one other panel it gets four fifths of the row.
        pane.dock_proportion = kShareOfRow;
        docks.Update();
    }
}

// How the view is turned to see a photo as it was taken, by its mark of orientation. Once the map is
// calibrated the view does so by itself.
static float UprightHeading(const TStringNomFitx& image) {
    constexpr float kQuarter = float(std::numbers::pi / 2);
    TDibIG photo;
    photo.LeeOrientacion_Exif(image);
    // Marks 3, 6 and 8 are the plain turns by a half and by a quarter to either side. The rest,
    // mirrored images among them, stay unturned.
    const int mark = photo.GetOrientation();
    return mark == 3 ? 2 * kQuarter : mark == 6 ? kQuarter : mark == 8 ? -kQuarter : 0;
}

void TCFrame_Calibrar_Inferior::Activate(TMapa& map, TVisor_VarnoGPS& view) {
    WidenInItsRow(*this);
    map_ = &map;
    view_ = &view;
    datum_ = -1;
    if (!map.calibrationMode) {
        // Copied before the offset goes into the points, so that undoing brings back both as they
        // were. Elsewhere an empty before_ means that the map is new.
        before_ = std::make_unique<Calibration>(map);
        seen_ = std::make_unique<ViewBefore>(view.idc);
        PutOffsetIntoPoints(map);
        projection_ = map.projection;
        datum_ = map.datum;
        projectionSettled_ = true;
    }
    ShowProjection();
    // Read back at once, so that datum_ holds what the list really shows. proposed_ keeps the
    // projection that nobody has chosen yet, from which GridChosen starts.
    frame_->Frame_Proyecciones->Lee(datum_, false);
    proposed_ = projection_;
    Calcula_datos_defecto();
    for (int i = 0; i < map.points.Numero(); i++) Anyade_Pagina(i);
    Set_Pagina_Activa(ProjectionPage);

    view.Aborta2();
    if (view.idc.modo != MODE_Flat) view.Ejecuta_Comanda(CMD_View3D, false, "0");
    view.SetEstado(VIEW_Calibrating);
    view.Datos().Mapas().Set_Primario(&map);
    // The view keeps this function with the panel's address in it; Closing has to take it away.
    view.Tool<ViewMouse>().takesClicks = [this](const TPointIG& window) { Click(window); };
    map.calibrationDisplay = true;
    map.AplicaFiltros();
    Recalcula_Pinta_Mapa(true);
    view.Modificado_Objetos(false, nullptr, DM_Opened);
    // Taken after the first fit, so that what opening itself did to the map isn't counted as a
    // change by the user.
    begun_ = std::make_unique<Calibration>(Present());
}

void TCFrame_Calibrar_Inferior::ShowProjection() {
    // The first Init may fill an empty projection with the one used last, and only then can
    // OwnDatum tell whether a datum goes with it. If none does, the second Init proposes the one
    // that Save remembered.
    frame_->Frame_Proyecciones->Init(projection_, datum_, false);
    if (datum_ < 0 && !OwnDatum(projection_))  // one sheet of a series lies as the other
        frame_->Frame_Proyecciones->Init(projection_, Config->Coordenadas.Datum_Import, false);
}

// As the pages and the outline say, whatever the map shows meanwhile.
TCFrame_Calibrar_Inferior::Calibration TCFrame_Calibrar_Inferior::Present() const {
    // The projection of the map can't be used: FitMap replaces it by plain degrees while there is
    // no valid fit. An outline still being drawn counts as FinEditMarcos would take it, so fewer
    // than three corners are none.
    Calibration present(*Map());
    present.projection = projection_;
    present.datum = datum_;
    if (Map()->beingCalibrated) {
        present.explicitZone = std::ssize(outline_) >= kFewestCorners;
        present.zone = outline_;
    }
    return present;
}

bool TCFrame_Calibrar_Inferior::IsChanged() {
    if (page_ == ProjectionPage) frame_->Frame_Proyecciones->Lee(datum_, false);
    TFrame_Calibrar_Punto* const page = ActivePoint();
    if (page) page->Lee(false);
    // Touched covers what was typed but can't be read yet, which the comparison of the points
    // wouldn't show.
    return !begun_ || (page && page->Frame_Coordenadas->Touched()) || !(Present() == *begun_);
}

void TCFrame_Calibrar_Inferior::TakeTyped() {
    Lee_Pagina(false);
    if (Map() && IsChanged()) Map()->TeModifique();
}

bool TCFrame_Calibrar_Inferior::QueryClose() {
    // "Leave the calibration without saving it?"
    return saved_ || !Map() || !IsChanged() || forms::AskCarefully(PtrIdiomaDef->Mapas[41]);
}

void TCFrame_Calibrar_Inferior::Closing() {
    if (!view_) return;
    TVisor_VarnoGPS& view = View();
    TMapa* const map = Map();
    // Both are emptied before the view and the document are changed, so that Datos_Modificados,
    // when it hears of these changes, returns at once.
    map_ = view_ = {};
    view.Tool<ViewMouse>().takesClicks = nullptr;
    view.idc.calibrating = false;
    view.idc.SetRumboVista(0);
    if (view.Estado() == VIEW_Calibrating) view.SetEstado(VIEW_Normal);
    // A new map that wasn't saved is closed. One that had a calibration gets it back unless the
    // new one was saved, and a saved one stays as fitted.
    if (map && !saved_ && !before_) {
        view.Datos().Mapas().Cierra__Chart(map, false);
    } else if (map) {
        if (!saved_) before_->Restore(*map);
        map->calibrationDisplay = map->beingCalibrated = false;
        map->selectedPoint = -1;
        map->AplicaFiltros();
    }
    // Only now does the map have its final projection, and the place kept in seen_ is put back
    // after that.
    view.Set_IDC_Projection();
    if (map && seen_) {
        seen_->Restore(view);
        if (saved_) ShowIfOutOfSight(view, *map);
    } else if (!saved_) {
        view.VerTodo(false, false);
    }
    view.Actu_Cursor_Arrow();
    view.Modificado_Objetos(false, nullptr, DM_Opened);
    // This runs when the panel is gone already, so the function takes copies and not the panel.
    // The saved map goes along as a reference that can turn empty in the meantime.
    if (openAgain.strlen())
        view.Post([&view, workspace = openAgain, made = RefElemento(saved_ ? map : nullptr),
                   wasOpen = before_ != nullptr] {
            // It waits while the next image is being calibrated.
            auto* next = MainWindow ? MainWindow->Frames().Find<TCFrame_Calibrar_Inferior>() : nullptr;
            if (next && next->Map()) return void(next->openAgain = workspace);
            OpenAgain(view, workspace, static_cast<TMapa*>(static_cast<TElementoGPS*>(made)), wasOpen);
        });
}

void TCFrame_Calibrar_Inferior::Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) {
    if (!view_ || View().Verifica_Objeto(Map())) return;
    if (TMapa* map = Map()) {  // it lives on, to be brought back
        if (before_) before_->Restore(*map);
        map->calibrationDisplay = map->beingCalibrated = false;
    }
    // With no map left, Closing neither closes nor restores it a second time. The closing itself
    // is delayed because this is still the document's notification.
    map_ = {};
    View().idc.calibrating = false;  // what is opened next is no plain image
    CloseFrame8_delay();
}

// So that the map doesn't come back a second time, as it was.
static void RenameIn(const TStringNomFitx& workspace, const TStringNomFitx& from, const TStringNomFitx& to) {
    TPerfil files;
    DString error;
    if (!files.Abre(workspace, error)) return;
    for (TFitxPerfil& map : files.maps)
        if (map.name == from) map.name = to;
    files.GravateComo(workspace, error);
}

void TCFrame_Calibrar_Inferior::Save() {
    if (!Map()) return;
    TMapa& map = *Map();
    // An empty page for one more point is no reason to refuse: it is read without messages, its
    // failure is ignored, and its point is removed below.
    const bool blank = ActivePoint() && ActivePoint()->IsBlank();
    if (!Lee_Pagina(!blank) && !blank) return;
    if (const auto left = std::ranges::find_if(pointPages, &TFrame_Calibrar_Punto::IsUnfinished);
        left != pointPages.end()) {
        Set_Pagina_Activa(FirstPointPage + int(left - pointPages.begin()));
        return void(Lee_Pagina(true));  // says what it lacks
    }
    // "The map needs at least two points, each..."
    if (!calibrated_) return forms::ShowError(PtrIdiomaDef->Mapas[43]);
    // From the last to the first, since each removal moves the later points down by one.
    for (int i = map.points.Numero() - 1; i >= 0; i--)
        if (map.points[i].VacioTodo()) EliminaPunto(i);
    for (int i = 0; i < map.points.Numero(); i++) {
        if (map.points[i].Correcto()) continue;
        Set_Pagina_Activa(FirstPointPage + i);
        return forms::ShowError(PtrIdiomaDef->Mapas[44]);  // "A calibration point is incomplete. Give it..."
    }
    const TStringNomFitx oldName = map.nombre;
    if (!map.nombre.es_extension("IMP"))
        map.nombre = MapFileFor(map.nombre.strlen() ? map.nombre : map.imageFile);
    // The map has its new name before it is written; if that fails, the old one returns and the
    // panel stays open. On success saved_ tells Closing to keep the calibration.
    saved_ = ElemsIO.Guarda_Elemento_Como(map, TA_CalibracionIMP);
    if (!saved_) {
        map.nombre = oldName;
        return;
    }
    Datums->Lee_Combo(frame_->Frame_Proyecciones->ComboBoxDatums);
    if (!OwnDatum(projection_)) Config->Coordenadas.Datum_Import = datum_;
    if (before_ && openAgain.strlen()) RenameIn(openAgain, oldName, map.nombre);
    forms::ShowNote(forms::Filled(PtrIdiomaDef->Mapas[9], map.nombre));  // "The calibration is saved as %s."
    View().Datos().Mapas().mapIndex->Anyade_Chart_Lista_Marcos(map.nombre, false);
    CloseFrame8_delay();
}

// ---- The pages

TFrame_Calibrar_Punto* TCFrame_Calibrar_Inferior::ActivePoint() const {
    // Null on the pages of the projection and the outline, so a result also means that pointPages
    // isn't empty.
    const int point = page_ - FirstPointPage;
    return point >= 0 && point < std::ssize(pointPages) ? pointPages[point] : nullptr;
}

int TCFrame_Calibrar_Inferior::IndexOf(const TFrame_Calibrar_Punto& page) const {
    return int(std::ranges::find(pointPages, &page) - pointPages.begin());
}

void TCFrame_Calibrar_Inferior::Anyade_Pagina(int point) {
    auto* sheet = new TTabSheet;  // the page control's
    sheet->DfmData.Layout = loColumn;
    sheet->Set_PageControl(frame_->PageControl_Calibrar);
    // Page i, point i of the map and tab FirstPointPage + i belong together. Pages must therefore
    // be added in the order of the points, as Activate and Next do.
    TFrame_Calibrar_Punto* page = pointPages.emplace_back(new TFrame_Calibrar_Punto(sheet));
    page->DfmData.Name = DString("Frame_Calibrar_Inferior_x") << point + 1;
    page->DfmData.Grow = true;
    page->Activa(*this);
    NamePointPages();
}

void TCFrame_Calibrar_Inferior::NamePointPages() {
    // Captions go by position: when the second of three points is removed, "Point 3" becomes
    // "Point 2".
    for (int i = 0; i < std::ssize(pointPages); i++)
        frame_->PageControl_Calibrar->Pages[FirstPointPage + i]->SetCaption(DString(PtrIdiomaDef->DudazUZI[6])
                                                                            << " " << i + 1);  // "Point"
}

void TCFrame_Calibrar_Inferior::Actu_Botones() {
    const bool last = ActivePoint() && ActivePoint() == pointPages.back();
    // "Another point", "Next"
    frame_->BotSiguiente->Caption = last ? PtrIdiomaDef->Mapas[40] : PtrIdiomaDef->Windows[9];
    frame_->BotAtras->Enabled = page_ > ProjectionPage;
    for (const TFrame_Calibrar_Punto* page : pointPages)
        page->BotEliminarPunto->Enabled = std::ssize(pointPages) > kFewestPoints;
}

void TCFrame_Calibrar_Inferior::TranslateTexts() {
    frame_->TranslateCaptions();
    for (TFrame_Calibrar_Punto* page : pointPages) page->TranslateCaptions();
    NamePointPages();
    Actu_Botones();
}

void TCFrame_Calibrar_Inferior::Set_Pagina_Activa(int page) {
    if (page < 0 || !Map()) return;
    page_ = page;
    {
        // Turning the page from here raises the same tab events as a click. While this is set,
        // TabLeft and TabEntered ignore them, and the page isn't read again.
        const Meanwhile notByUser(turningPages_, true);
        frame_->PageControl_Calibrar->SetActivePageIndex(page);
    }
    Actu_Botones();
    Map()->selectedPoint = page - FirstPointPage;
    View().Actu_Cursor_Arrow();
    View().Repaint();
}

void TCFrame_Calibrar_Inferior::TabLeft() {
    if (!turningPages_) Lee_Pagina(false);
}

void TCFrame_Calibrar_Inferior::TabEntered(int page) {
    if (!turningPages_) Set_Pagina_Activa(page);
}

void TCFrame_Calibrar_Inferior::Next() {
    if (!Lee_Pagina(true)) return;
    // On the second of two points `next` is 2, which no point has yet, so a third point and its
    // page are made. From any earlier page it only turns to the one that exists.
    if (const int next = page_ + 1 - FirstPointPage; next >= Map()->points.Numero()) {
        Map()->points.At(next).usable = false;
        Anyade_Pagina(next);
    }
    Set_Pagina_Activa(page_ + 1);
}

void TCFrame_Calibrar_Inferior::EliminaPunto() {
    if (!Map() || !ActivePoint() || Map()->points.Numero() <= kFewestPoints) return;
    // "Delete this calibration point?"
    if (!ActivePoint()->IsBlank() && !forms::AskCarefully(PtrIdiomaDef->Mapas[42])) return;
    // The map may have been closed while the question was open.
    if (!Map()) return;
    EliminaPunto(page_ - FirstPointPage);
    Recalcula_Pinta_Mapa(false);
}

void TCFrame_Calibrar_Inferior::EliminaPunto(int point) {
    const int page = FirstPointPage + point;
    TTabSheet* sheet = frame_->PageControl_Calibrar->Pages[page];
    pointPages.erase(pointPages.begin() + point);
    Map()->points.Elimina(point);
    {
        const Meanwhile notByUser(turningPages_, true);
        frame_->PageControl_Calibrar->RemovePage(sheet);
        // RemovePage only takes the sheet out of the control; Destroy is what ends it and the page
        // on it.
        sheet->Destroy();
        NamePointPages();
    }
    // The active page keeps its content or yields to the one before. With page 5 active, removing
    // 5 or 3 makes it 4, and removing 6 leaves it at 5.
    Set_Pagina_Activa(page_ >= page ? page_ - 1 : page_);
}

// ---- Reading them

bool TCFrame_Calibrar_Inferior::Lee_Pagina(bool messages) {
    if (!Map()) return false;
    bool read = true;
    if (page_ == ProjectionPage) {
        read = frame_->Frame_Proyecciones->Lee(datum_, false);
        if (!read && messages) forms::ShowError(PtrIdiomaDef->Mapas[45]);  // "The projection isn't valid"
    } else if (page_ == OutlinePage) {
        FinEditMarcos();
    } else {
        read = ActivePoint()->Lee(messages);
    }
    if (!Map()) return false;
    // All that follows runs even if the page couldn't be read, so that the view and the other
    // pages agree with what the map holds now. The active page is passed as the one to leave
    // alone.
    Calcula_datos_defecto();
    Actu_Sistema_Coordenadas_Frames(ActivePoint());
    Recalcula_Pinta_Mapa(false);
    return read;
}

void TCFrame_Calibrar_Inferior::ProjectionChosen() {
    // From here on the user has decided: GridChosen no longer replaces the projection, and the
    // proposed coordinate system follows it again.
    projectionSettled_ = true;
    defaults.chosen = false;
    Lee_Pagina(false);
}

// Who passed by the first page has told nothing there: the grid of the first point tells the datum.
void TCFrame_Calibrar_Inferior::GridChosen(EProyeccion grid) {
    if (!Map() || projectionSettled_) return;
    TProyeccion projection = proposed_;
    // A grid with a datum of its own becomes the projection. UTM on a proposal that brings its own
    // datum makes it the automatic one, and any other grid returns to the proposal.
    if (ListaProyecciones->Proyeccion_Tipo(grid)->preferredDatum >= 0)
        projection.Set_Proyeccion(grid);
    else if (grid == PROY_UTM && projection.Datum_Preferido() >= 0)  // as the sheet before had it
        projection.Set_Proyeccion(PROY_Automatic);
    if (projection == projection_) return;
    // Coordinates that were given already were read in the present datum, so it isn't changed
    // under them.
    for (const TPuntoUnion& point : Map()->points)
        if (point.coord.Rellenado()) return;
    projection_ = projection;
    datum_ = -1;
    ShowProjection();
    datum_ = Datums->Lee_Combo(frame_->Frame_Proyecciones->ComboBoxDatums, false);
    defaults.system = grid;
    defaults.chosen = true;
    Actu_Sistema_Coordenadas_Frames(nullptr);
}

void TCFrame_Calibrar_Inferior::Calcula_datos_defecto() {
    constexpr char kNorthernBand = 'T';
    if (!defaults.chosen) {
        const EProyeccion code = projection_.Get_Proyeccion();
        // as sea charts do
        const bool printsDegrees = code == PROY_Mercator || code == PROY_Mercator_Elliptical;
        // The points are asked in the projection's own system if it has a public one, except for
        // the two Mercator kinds, and otherwise in degrees.
        defaults.system = projection_.Proyeccion_Con_Sistema_Publico() && !printsDegrees ? code : PROY_LatLon;
        if (defaults.system == PROY_UTM) defaults.zone = projection_.Get_Zona_UTM();
        if (!defaults.zone.letter) defaults.zone.letter = kNorthernBand;
    }
    defaults.northSouth = defaults.eastWest = 0;
    const TPuntosUnion& points = Map()->points;
    TPuntoGrados first;
    // Only degrees get sides, and only once the first point is complete. At latitude 41.4 and
    // longitude -3.7 it proposes 'N' and 'W' for the others.
    if (defaults.system != PROY_LatLon || !points.Existe(0) || !points[0].Correcto() ||
        !points[0].coord.A_Grados(first, datum_))
        return;
    defaults.northSouth = Side(first.y, 'S', 'N');
    defaults.eastWest = Side(first.x, 'W', 'E');
}

// The active page keeps what the user is typing.
void TCFrame_Calibrar_Inferior::Actu_Sistema_Coordenadas_Frames(const TFrame_Calibrar_Punto* except) {
    for (TFrame_Calibrar_Punto* page : pointPages)
        if (page != except && !page->IsUnfinished()) page->Actu_Coords();
}

// ---- The map in the view

bool TCFrame_Calibrar_Inferior::FitMap() {
    TMapa& map = *Map();
    map.calibrationMode = false;
    // Compared before the next line overwrites the map's projection, which still tells in what the
    // projected numbers were read.
    if (projection_.Get_Proyeccion() != map.projection.Get_Proyeccion()) CountByPlaces(map);
    map.projection = projection_;
    map.datum = datum_;
    map.fitMode = MT_Turning;  // as the saved calibration is read again
    DString error;
    const bool fitted = map.Calcula_Proyecciones_Calibracion(error) && map.Crea_Matriz();
    // Without a valid fit the image must still be visible and take clicks, so it is shown by its
    // pixels. The zone is renewed in both cases.
    if (!fitted) ShowAsPlainImage(map);
    RenewZone(map);
    return fitted;
}

void TCFrame_Calibrar_Inferior::Recalcula_Pinta_Mapa(bool force) {
    TVisor_VarnoGPS& view = View();
    // Must be taken before FitMap, while window and image still go together by the former
    // calibration.
    const ImageInWindow shown(*Map(), view.idc);
    const bool wasCalibrated = std::exchange(calibrated_, FitMap());
    view.idc.calibrating = !calibrated_;
    // The pixels stay as they are stored: other programs count them, too.
    if (force || calibrated_ != wasCalibrated)
        view.idc.SetRumboVista(calibrated_ ? 0 : UprightHeading(Map()->imageFile));
    view.Set_IDC_Projection();
    // The whole map is shown at the start, when a valid calibration is lost, and when the former
    // part can't be found again. Otherwise ShowAgain has already moved the view, and the user
    // keeps his place while points are added.
    if (force || (wasCalibrated && !calibrated_) || !shown.ShowAgain(*Map(), view.idc)) {
        TRectCoord whole;
        Map()->Incre_Extremos(whole);
        view.ZoomRect(whole, 0, false);
    }
    view.Invalidate(nullptr);
}

void TCFrame_Calibrar_Inferior::Click(const TPointIG& window) {
    vector2D pixel;
    if (!Map() || !Map()->CVar_WIN_a_BMP(View().idc, window.vec2D(), pixel)) return;
    if (Map()->beingCalibrated) return ClickOutline(window, pixel);
    TPuntoCoord place;
    // The place comes from the calibration so far and is offered only when there is one. The page
    // decides whether it takes the click; if it does, the map is fitted again at once.
    const bool offered = calibrated_ && Map()->bitmap_a_Coord(pixel, place);
    if (ActivePoint() && ActivePoint()->Click_Punto(pixel, offered ? &place : nullptr)) Lee_Pagina(false);
}

void TCFrame_Calibrar_Inferior::Pinta_2D(IDCcoord& idc) {
    if (!Map()) return;
    View().Tool<ViewPainter>().Pinta_Cruz_Ajustes();
    std::vector<TPointIG> corners;
    for (const vector2D& pixel : outline_)
        if (vector2D window; Map()->CVar_BMP_a_WIN(idc, pixel, window)) corners.emplace_back(window);
    idc.SetPen(TColoresIG::LtRed, 2);
    idc.SetBrush(TColoresIG::White);
    // The remainder joins the last corner to the first. A corner that has no place in the window
    // is left out, and its neighbours are joined directly.
    for (size_t i = 0; i < corners.size(); i++) idc.Line(corners[i], corners[(i + 1) % corners.size()]);
    for (const TPointIG& corner : corners) idc.Circle(corner, kCornerRadius);
}

// ---- The outline

void TCFrame_Calibrar_Inferior::StartOutline() {
    if (!Map() || Map()->beingCalibrated) return;
    TMapa& map = *Map();
    // Only an outline that was drawn is taken up for editing; otherwise the user begins with none.
    if (map.explicitZone)
        for (const vector2D& corner : map.zonePixels) outline_.push_back(corner);
    map.beingCalibrated = true;
    map.AplicaFiltros();
    frame_->LabelDescripcionMarcos->Caption = PtrIdiomaDef->Mapas[20910];  // "Click the corners"
    frame_->BotonStartMarcos->Enabled = false;
    View().Actu_Cursor_Arrow();
    View().Invalidate(nullptr);
}

// A click on a corner removes it; any other makes one, in the edge that gets the least longer by it.
void TCFrame_Calibrar_Inferior::ClickOutline(const TPointIG& window, const vector2D& pixel) {
    const auto hit = std::ranges::find_if(outline_, [&](const vector2D& corner) {
        vector2D at;
        // Measured in the window and not in the image, so that a corner is equally easy to hit at
        // every zoom.
        return Map()->CVar_BMP_a_WIN(View().idc, corner, at) && Apart(at, window.vec2D()) <= kCornerRadius;
    });
    const auto detour = [&](size_t edge) {
        const vector2D &from = outline_[edge - 1], &to = outline_[edge % outline_.size()];
        // How much longer the outline gets with the pixel in this edge. For the edge from (0, 0)
        // to (10, 0), a pixel at (5, 0) adds nothing and one at (5, 5) adds 7.07 + 7.07 - 10 =
        // 4.14.
        return Apart(from, pixel) + Apart(pixel, to) - Apart(from, to);
    };
    // Starts with the edge that closes the outline, from the last corner to the first, where
    // inserting means appending. With no corner or just one the loop doesn't run, and detour isn't
    // asked about corners that don't exist.
    size_t best = outline_.size();
    for (size_t edge = 1; edge < outline_.size(); edge++)
        if (detour(edge) < detour(best)) best = edge;
    if (hit != outline_.end())
        outline_.erase(hit);
    else
        outline_.insert(outline_.begin() + best, pixel);
    View().Invalidate(nullptr);
}

void TCFrame_Calibrar_Inferior::FinEditMarcos() {
    TMapa& map = *Map();
    // The flag is cleared as it is read, so reading the page when nothing is being drawn changes
    // nothing.
    if (!std::exchange(map.beingCalibrated, false)) return;
    map.zonePixels.Vacia();
    map.explicitZone = std::ssize(outline_) >= kFewestCorners;
    if (map.explicitZone)
        for (const vector2D& corner : outline_) map.zonePixels.Anyade(corner);
    // Pinta_2D draws whatever is in here, and StartOutline adds to it, so it has to be empty once
    // the map has the corners.
    outline_.clear();
    map.CreaPoligonoZonaUtil();
    map.AplicaFiltros();
    frame_->LabelDescripcionMarcos->Caption =
        PtrIdiomaDef->Mapas[20964];  // "Only to leave out the margin..."
    frame_->BotonStartMarcos->Enabled = true;
}
