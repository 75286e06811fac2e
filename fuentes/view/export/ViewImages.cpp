/*
 * Writes maps to image files. Exporta_Imagen_Ex and flat views in ExportView go through
 * WriteSheet, which paints a sheet band by band, hands the rows to an ImageFile and closes it at
 * the end. CreateView2D first works out a sheet around one element, with room for names and
 * legend, and then exports it. CreateTileWMS takes another path: it reads pixels straight from a
 * map's image, with no painting.
 */
#include "view/export/ViewImages.h"

#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/element/TMapa.h"
#include "maps/raster/CellPixels.h"
#include "settings/NightColours.h"
#include "view/RoomForMarks.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/ViewPainter.h"
#include "view/commands/CommandFields.h"
#include "view/export/ImageFile.h"
#include "waypoints/TBalizas.h"
#include "waypoints/WaypointTools.h"

namespace {

constexpr int kBandPixels = 12'000'000, kWholeViewPixels = 100'000'000;
constexpr int kLabelRows = 64;  // painted beyond a band, so that symbols and texts go on across its edges

// For a width of 5000, 12 million pixels allow 2400 rows, cut to 9 * 256 = 2304. A whole view gets
// 19968, since its compass and scale would otherwise come again in each band. Very wide sheets
// still get 256 rows. The width must not be zero.
int RowsOfBand(const Sheet& sheet, SheetContent content) {
    const int rows = (content == SheetContent::WholeView ? kWholeViewPixels : kBandPixels) / sheet.width;
    return std::max(rows / ImageFile::kBandUnit, 1) * ImageFile::kBandUnit;
}

bool NothingToShow(DString& error) {
    error = PtrIdiomaDef->DudazUZI[68];  // "Open a map or some data first."
    return false;
}

// The key's case doesn't matter, but "=" must follow it at once: "WIDTH=256" answers width,
// "widths=3" doesn't. The size is compared first so that the index stays inside the text. A
// missing key gives an empty text, which atoi reads as 0.
std::string RequestValue(const DString& request, std::string_view key) {
    for (const std::string& pair : CommandFields(request.View(), '&'))
        if (pair.size() > key.size() && pair[key.size()] == '=' &&
            !strncasecmp(pair.c_str(), key.data(), key.size()))
            return pair.substr(key.size() + 1);
    return "";
}

// The pixels between two corners in degrees, rows counted as the image stores them. False: not on the image.
bool PartOfImage(const TMapa& map, const std::vector<std::string>& box, TRectIG& part) {
    constexpr size_t kNumbers = 4;
    if (!map.image || box.size() != kNumbers) return false;
    TRectCoord area;
    area.Importa_LatLon84(atof(box[0].c_str()), atof(box[1].c_str()), atof(box[2].c_str()),
                          atof(box[3].c_str()));
    vector2D a, b;
    if (!map.Coord_a_bitmap(area.ExtremoSW(), a) || !map.Coord_a_bitmap(area.ExtremoNE(), b)) return false;
    const int rows = std::abs(map.image->Height());
    // Corners may lie half a pixel outside, which allows for rounding at the image's edges.
    const TRectIGd image(-0.5, map.image->Width() + 0.5, rows + 0.5, -0.5);
    if (!image.Contains(a) || !image.Contains(b)) return false;
    // With a positive height the rows are counted from the other end: of 1000 rows, 200 becomes
    // 800.
    if (map.image->Height() > 0) a.y = rows - a.y, b.y = rows - b.y;
    const TRectIGd exact(a, b);
    // In the exact rectangle top is the larger y, while in pixels it is the first row, so the two
    // change places.
    part = {int(std::lround(exact.left)), int(std::lround(exact.bottom)), int(std::lround(exact.right)),
            int(std::lround(exact.top))};
    // A box smaller than a pixel still gets one: 10.2 to 10.4 rounds to 10 and 10, and becomes 10
    // to 11. At the image's far edge this can stick out, so the clipping follows and the last test
    // refuses what is left empty.
    part.right = std::max(part.right, part.left + 1), part.bottom = std::max(part.bottom, part.top + 1);
    part.ClipWith({0, 0, map.image->Width(), rows});
    return part.Ancho() > 0 && part.Alto() > 0;
}

// The area in which the pins and names of the places along a line are whole, whatever list has them.
// `margin`: a share of its size.
TRectCoord WithPlaces(TVisor_VarnoGPS& view, TElementoGPS& element, const TRectCoord& area, double margin,
                      const Sheet& sheet) {
    TRectCoord around = area;
    around.Expandete(float(area.Tamanyo() * margin));
    const TPuntoCoord low = around.ExtremoSW(), high = around.ExtremoNE();
    std::vector<TElementoGPS*> places;
    TVecBalizas& lists = view.Datos().Balizas();
    for (const TBalizas& list : lists) {
        if (!IsShown(list)) continue;
        const auto near = list.WaypointsIn(low.Lon(), low.Lat(), high.Lon(), high.Lat());
        // A list with more places here than kMostWithLabels adds none of them, rather than the
        // first few.
        if (near.size() <= kMostWithLabels)
            std::ranges::copy_if(near, std::back_inserter(places), [&](const TBaliza* place) {
                return around.Punto_Interior(place->Coord);  // not only its circle
            });
    }
    if (!lists.Busca_Elemento_GPS(element)) places.push_back(&element);  // with places of its own
    IDC_VarnoGPS paper;
    paper.fonts_enabled = view.idc.fonts_enabled;
    // This context serves for measuring alone; it is aimed at the sheet so that marks have the
    // size they will have there.
    sheet.Aim(paper);
    // The third value is the area's share once a margin is added on both sides: with 0.06, 1 /
    // 1.12 = 0.89.
    return RoomForMarks(paper, places)
        .Around(paper, area, 1 / (1 + 2 * margin), ShareOfLegend(view, sheet.width));
}

bool WriteSheet(TVisor_VarnoGPS& view, const Sheet& sheet, SheetContent content, const TStringNomFitx& file,
                DString& error) {
    if (view.Visor2DVacio()) return NothingToShow(error);
    ImageFile image;
    if (!image.Create(file, sheet, content != SheetContent::WholeView, error)) return false;
    // Rounds up: 5000 rows in bands of 2304 make 3, the last one shorter.
    const int rows = RowsOfBand(sheet, content), bands = (sheet.height + rows - 1) / rows;
    // A single band has no inner edges and needs no extra rows.
    const int beyond = bands > 1 ? kLabelRows : 0;
    SheetPainter painter(view, content, bands, file.nom_fitx_ext());
    TDibIGrasterizable picture;
    for (int top = 0; top < sheet.height; top += rows) {
        const int bottom = std::min(top + rows, sheet.height);
        // The second band of 2304 rows covers 2240 to 4672; Add skips the first 64 and takes 2304
        // to 4608. The first and last bands stick out of the sheet by as much, so the offset is
        // the same for each.
        Sheet band = sheet.Part({0, top - beyond, sheet.width, bottom + beyond});
        band.sharedRows = beyond;
        // Leaving without Close keeps an older file of that name as it was.
        if (!painter.Paint(band, picture, error) || !image.Add(picture, beyond, bottom - top, error))
            return false;
    }
    // Missing tiles bring a warning, not a failure: the image is still completed.
    if (painter.tilesMissing) TellTilesMissing();
    return image.Close(error, &painter.monitor);
}

}  // namespace

bool Exporta_Imagen_Ex(TVisor_VarnoGPS& view, const Sheet& sheet, SheetContent content,
                       const TStringNomFitx& file, DString& error) {
    // Lives until the file is written. ExportView calls WriteSheet directly and so goes without
    // it.
    const DayColours forAll;
    return WriteSheet(view, sheet, content, file, error);
}

bool ExportView(TVisor_VarnoGPS& view, const TStringNomFitx& file, DString& error) {
    if (view.Visor2DVacio()) return NothingToShow(error);
    // A flat view is painted anew as a sheet; other modes are saved as a screenshot.
    if (view.idc.modo == MODE_Flat)
        return WriteSheet(view, Sheet::OfView(view.idc), SheetContent::WholeView, file, error);
    const TRelojTierra busy;
    TDibIGformat picture;
    if (view.Tool<ViewPainter>().Screenshot(picture)) return picture.Guarda(file, error);
    const TRectIG size = view.idc.GetClientRect();
    error.Dsprintf(PtrIdiomaDef->Mapas[21903], size.Ancho(), size.Alto());  // "... can't be made."
    return false;
}

bool CreateView2D(TVisor_VarnoGPS& view, TElementoGPS& element, const TStringNomFitx& file, int width,
                  int height, DString& error) {
    constexpr double kMargin = 0.06, kAroundPoint = 250;  // a share of its size; metres
    TRectCoord extent;
    TRectIGd box;
    if (view.Visor2DVacio() || !element.Incre_Extremos(extent) || !extent.filled ||
        !view.idc.Proyeccion()->Coords_a_Proyeccion(extent, box, -1))
        return NothingToShow(error);
    const bool wasVisible = element.bits.visible;
    // A hidden element is shown for the export. No return may come between here and the line that
    // restores the flag, or the element would stay visible.
    element.bits.visible = true;
    extent = WithPlaces(view, element, extent, kMargin,
                        Sheet::Fitting(*view.idc.Proyeccion(), box, width, height));
    // The extent has grown by the places' marks, so the box has to be projected again.
    view.idc.Proyeccion()->Coords_a_Proyeccion(extent, box, -1);
    const double size = std::max(box.Ancho(), box.Alto());
    // An extent of 1000 m gets 60 m on each side. One of 100 m gets 250 - 50 = 200, and a point
    // 250, so the longer side never falls below 500 m.
    const double margin = std::max(size * kMargin, kAroundPoint - size / 2);
    box.Inflate(margin, margin);
    const double legend = ShareOfLegend(view, width);
    // Widens the box on the right so that the legend has its share of the new width: with 0.2 the
    // box grows by a quarter, which is a fifth of the result. The share must stay below 1.
    box.right += box.Ancho() * legend / (1 - legend);
    Sheet sheet = Sheet::Fitting(*view.idc.Proyeccion(), box, width, height);
    sheet.subject = &element;
    const bool made = Exporta_Imagen_Ex(view, sheet, SheetContent::WholeView, file, error);
    element.bits.visible = wasVisible;
    return made;
}

bool CreateTileWMS(TMapa& map, const DString& request, const TStringNomFitx& file, DString& error) {
    constexpr int kLongestSide = 16384;
    const int width = atoi(RequestValue(request, "width").c_str()),
              height = atoi(RequestValue(request, "height").c_str());
    TRectIG part, target(0, 0, width, height);
    // Absent or unreadable sizes arrive as 0 and are refused here, before any picture is made. The
    // upper limit bounds the memory that a request can ask for.
    if (std::min(width, height) <= 0 || std::max(width, height) > kLongestSide ||
        !PartOfImage(map, CommandFields(RequestValue(request, "bbox"), ','), part))
        return false;
    TDibIGformat read, tile;
    TParamsSubTDib params;
    params.dib = &read;
    params.multithread = params.usar_madre = false;
    if (!(map.image->EsDinamico() ? map.image->Genera_SubTdib2(target, part, params)
                                  : map.image->Genera_SubTdib_dir(target, part, read))) {
        error = params.texto_error;
        return false;
    }
    // Each step runs if the one before it worked, so the file is written last, from a picture
    // already converted and brought to the requested size.
    return ConvertPixels(read, {}, tile) && tile.Resize(width, height, error, true) &&
           tile.Guarda(file, error);
}
