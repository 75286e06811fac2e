/*
 * Turns KML ground overlays into calibrated maps, in two stages. Lee_KML_GroundOverlay reads the
 * box and the turn and lays out a map for a picture of assumed size, keeping only the picture's
 * name. Post_Process_KMZ later opens the pictures through FitToPicture, which resizes each map to
 * the real width and height. It then drops maps whose picture failed, except a lone local one, and
 * gathers two or more under one parent map.
 */
#include "maps/mapfiles/KmlOverlays.h"

#include <numbers>

#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "geo/math/Matrices.h"
#include "maps/element/TMapa.h"
#include "net/http/HttpTransfer.h"

namespace {

constexpr int kAssumedSide = 1024;  // pixels, until the picture is opened
constexpr double kRadiansPerDegree = std::numbers::pi / 180;

// A side without text makes the box incomplete, and rect is then left untouched.
bool Lee_KML_LatLonBox(const TItemXML& box, TRectCoord& rect) {
    for (const char* side : {"north", "south", "east", "west"})
        if (!*box[side]) return false;
    rect.Importa_LatLon84(ParseReal(box["west"]), ParseReal(box["south"]), ParseReal(box["east"]),
                          ParseReal(box["north"]));
    return true;
}

// The sides tell where the picture would lie before it is turned about its middle, in degrees to the left.
bool Place(TMapa& map, const TRectCoord& rect, double turn) {
    TProyeccion degrees;
    degrees.Set_Proyeccion(PROY_LatLon);
    if (!turn) return map.Set_Vacia2(rect, kAssumedSide, kAssumedSide, degrees);
    const TPuntoCoord southWest = rect.ExtremoSW(), northEast = rect.ExtremoNE();
    const vector2D middle((southWest.Lon() + northEast.Lon()) / 2, (southWest.Lat() + northEast.Lat()) / 2);
    // The turn needs equal units both ways, so longitudes are shrunk before it and stretched back
    // after. With the middle at 10, 60 a degree of longitude counts 0.5: a north-east corner at
    // 12, 61 lies (1, 1) away, a quarter turn to the left makes that (-1, 1), and the corner lands
    // at 8, 61.
    const double narrowing = std::cos(middle.y * kRadiansPerDegree);  // of a degree of longitude
    // Takes the longitude of one point and the latitude of the other, so (northEast, southWest)
    // gives the south-east corner.
    const auto corner = [&](const TPuntoCoord& lon, const TPuntoCoord& lat) {
        const vector2D out = TMatriz3Giro(turn * kRadiansPerDegree) *
                             vector2D((lon.Lon() - middle.x) * narrowing, lat.Lat() - middle.y);
        return TPuntoCoord(TPuntoGrados(middle.x + out.x / narrowing, middle.y + out.y));
    };
    constexpr double kSide = kAssumedSide;
    // Pixel rows count downwards, so the south-west corner is at (0, 1024) and the north-east one
    // at (1024, 0). The third corner carries the turn, which two couldn't tell from another shape
    // of box.
    if (!map.Set_Vacia3(corner(southWest, southWest), {0, kSide}, corner(northEast, northEast), {kSide, 0},
                        corner(northEast, southWest), {kSide, kSide}, degrees))
        return false;
    map.imageWidth = map.imageHeight = kAssumedSide;
    return true;
}

bool FitToPicture(TMapa& map, DString& error, TMonitorProc* monitor) {
    // The height may be negative, as in bitmaps stored from the top row down, hence the absolute
    // value below.
    TMonitorProcHijo part(monitor, 1);
    return map.Crea__TDib(error, true, monitor ? &part : nullptr, nullptr) && map.image &&
           map.ResizeImage(map.image->Width(), std::abs(map.image->Height()), false, error);
}

}  // namespace

std::unique_ptr<TElementoGPS> Lee_KML_GroundOverlay(const TItemXML& overlay, const TStringNomFitx& picture) {
    const TItemXML* box = overlay.Busca_Item("LatLonBox");
    TRectCoord rect;
    if (!box || !Lee_KML_LatLonBox(*box, rect)) return nullptr;
    auto map = std::make_unique<TMapa>();
    if (!Place(*map, rect, ParseReal((*box)["rotation"]))) return nullptr;
    map->placeholder = false;
    map->nombre = map->imageFile = picture;
    return map;
}

bool Post_Process_KMZ(VectorP<TElementoGPS>& elements, DString& error, TMonitorProc* monitor) {
    const auto isMap = [](const TElementoGPS& e) { return e.Tipo() == OBJ_Map; };
    const auto countMaps = [&] {
        int maps = 0;
        for (const TElementoGPS& e : elements) maps += isMap(e);
        return maps;
    };
    // Counted before anything is removed, so the last of several maps isn't taken for a lone one
    // further down.
    const int count = countMaps();
    bool waits = !TMonitorProc::HayStop(monitor);  // for what is on the web
    if (waits) TMonitorProc::Start(monitor, count);
    DString missing;  // the first picture that isn't there
    for (int i = 0; i < elements.Numero(); i++) {
        if (!isMap(elements[i])) continue;
        auto& map = static_cast<TMapa&>(elements[i]);
        const bool onWeb = IsWebAddress(map.imageFile.View());
        DString reason;
        // Once the wait is cancelled, web pictures are skipped and local ones are still opened,
        // but without the monitor.
        if ((waits || !onWeb) && FitToPicture(map, reason, waits ? monitor : nullptr)) continue;
        // Cancelling during a local picture ends everything; during a web one it only clears waits
        // below.
        if (waits && TMonitorProc::HayStop(monitor) && !onWeb) return FailAsCancelled(error);
        waits = waits && !TMonitorProc::HayStop(monitor);
        if (!onWeb && count < 2) continue;  // it is told when the map is shown
        if (!onWeb && !missing.strlen()) missing = reason;
        // "The link %s wasn't followed."
        AddNote(error,
                onWeb ? DString().Dsprintf(PtrIdiomaDef->Vuelos[20503], map.imageFile.c_str()) : reason);
        // The next element moves into this place, so the index steps back to meet it.
        elements.Elimina(i--);
    }

    if (missing.strlen() && !elements.Numero()) return Fail(error, missing);
    // Counted again, since removals may have left a single map, which stays as it is.
    if (countMaps() < 2) return true;
    auto all = std::make_unique<TMapa>();
    for (int i = 0; i < elements.Numero(); i++) {
        TParamsInsertaHijo atEnd;
        // An inserted map now belongs to the parent, so its place is emptied without deleting it
        // or shifting the rest, and i stays valid. Compacta closes the gaps afterwards. A map that
        // can't be inserted stays in the list.
        if (isMap(elements[i]) && all->Inserta_Hijo(elements[i], atEnd, error))
            elements.Elimina_sinDesp_sinDelete(i);
    }
    elements.Compacta();
    elements.Anyade(all.release());
    return true;
}
