/*
 * Paints one sheet at a time with the view's own ViewPainter, into a picture that the caller
 * supplies. The constructor holds and blanks the view and may open a wait window; the destructor
 * undoes this, so the object should live as long as the whole job. Paint lends its monitor and the
 * sheet's wishes to the shared painter, takes them back, then looks at what the web maps reported.
 */
#include "view/export/SheetPainter.h"

#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/ViewPainter.h"

// An empty message, one of mere spaces and "Overzoom" don't count as missing tiles.
bool LacksTiles(const DString& message) {
    return message.View().find_first_not_of(' ') != std::string_view::npos && message != "Overzoom";
}

void TellTilesMissing() {
    constexpr int kWarningTilesMissing = 26010;
    // "Some tiles of a web map could not be fetched."
    Warning_VarnoGPS(kWarningTilesMissing, PtrIdiomaDef->Mapas[21905], 1);
}

SheetPainter::SheetPainter(TVisor_VarnoGPS& view, SheetContent content, int steps, const char* doing)
    : view_(view),
      content_(content),
      wasBlank_(view.Tool<ViewPainter>().blank),
      withWindow_(!Procesos_Lentos_On()) {
    view.Tool<ViewPainter>().HoldPicture();
    view.Tool<ViewPainter>().blank = true;
    monitor.Start(steps);
    window_.Texto = doing;
    window_.Titulo = PtrIdiomaDef->ProgramName();
    if (withWindow_) window_.StartWindow(&monitor);
}

// Puts back the earlier blank state rather than false, as the view may have been blank before.
SheetPainter::~SheetPainter() {
    if (withWindow_) window_.EndWindow(&monitor);
    view_.Tool<ViewPainter>().blank = wasBlank_;
    view_.Invalidate(nullptr);
}

bool SheetPainter::Paint(const Sheet& sheet, TDibIGrasterizable& picture, DString& error) {
    IDC_VarnoGPS dc;
    if (!picture.Crea(sheet.width, sheet.height) || !dc.BeginPaint(picture)) {
        error.Dsprintf(PtrIdiomaDef->Mapas[21903], sheet.width, sheet.height);  // "... can't be made."
        return false;
    }
    dc.flags = ViewPainter::kForFile;
    dc.fonts_enabled = view_.idc.fonts_enabled;
    sheet.Aim(dc);
    const std::vector<TMapa*> webMaps = view_.Datos().Mapas().GetChartsRemote();
    // Cleared so that what is read after painting stems from this sheet and not from an earlier
    // one.
    for (TMapa* map : webMaps) map->lastMessage = "";

    ViewPainter& painter = view_.Tool<ViewPainter>();
    // These fields belong to the view's painter, which outlives this call; they are reset right
    // after the painting, as the monitor and subject must not be left pointing at this job's
    // objects.
    painter.exportMonitor = &monitor;
    painter.exportLegend = sheet.legend;
    painter.exportSubject = sheet.subject;
    if (content_ == SheetContent::WholeView)
        painter.Pinta_Elementos_Fijos(dc);
    else
        painter.Pinta_Charts(dc);
    if (content_ == SheetContent::MapsAndData) painter.PaintData(dc);
    painter.exportMonitor = nullptr;
    painter.exportLegend = true;
    painter.exportSubject = nullptr;
    dc.EndPaint();

    // The web map that came with the program lies unseen where the user's own ones fill the sheet.
    const auto isHidden = [&](const vector2D& pixel) {
        TPuntoCoord place;
        sheet.projection.Proyeccion_a_Coords(sheet.PlaneAt(pixel), place, -1);
        return std::ranges::any_of(view_.Datos().Mapas().DisplayOrder(), [&](TMapa* map) {
            return !map->backdrop && !map->Es_Dem() && map->bits.visible && map->Punto_Interior(place, 0);
        });
    };
    const double right = sheet.width, bottom = sheet.height;
    // Five spots stand for the sheet. One of them without a visible map of the user's is enough
    // for the backdrop's missing tiles to count.
    const vector2D spots[] = {{0, 0}, {right, 0}, {right / 2, bottom / 2}, {0, bottom}, {right, bottom}};
    const bool allHidden = std::ranges::all_of(spots, isHidden);
    // Adds to what earlier sheets found; a later complete sheet doesn't clear it.
    for (const TMapa* map : webMaps)
        tilesMissing |= LacksTiles(map->lastMessage) && !(map->backdrop && allHidden);
    // Counts the step after the painting. A cancelled job returns false even though the picture
    // has been painted.
    if (monitor.Incre()) return true;
    error = PtrIdiomaDef->DudazUZI[81];  // "Cancelled by the user"
    return false;
}
