#include "maps/mapfiles/KmlOverlays.h"

#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/markup/TItemXML.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "maps/element/TMapa.h"

namespace {

constexpr int kAssumedSide = 1024;  // pixels, until the picture is opened

bool Lee_KML_LatLonBox(const TItemXML& box, TRectCoord& rect) {
    for (const char* side : {"north", "south", "east", "west"})
        if (!*box[side]) return false;
    rect.Importa_LatLon84(ParseReal(box["west"]), ParseReal(box["south"]), ParseReal(box["east"]),
                          ParseReal(box["north"]));
    return true;
}

bool FitToPicture(TMapa& map, DString& error, TMonitorProc* monitor) {
    TMonitorProcHijo part(monitor, 1);
    return map.Crea__TDib(error, true, monitor ? &part : nullptr, nullptr) && map.image &&
           map.ResizeImage(map.image->Width(), std::abs(map.image->Height()), false, error);
}

}  // namespace

std::unique_ptr<TElementoGPS> Lee_KML_GroundOverlay(const TItemXML& overlay, const TStringNomFitx& picture) {
    const TItemXML* box = overlay.Busca_Item("LatLonBox");
    TRectCoord rect;
    if (!box || !Lee_KML_LatLonBox(*box, rect)) return nullptr;
    TProyeccion degrees;
    degrees.Set_Proyeccion(PROY_LatLon);
    auto map = std::make_unique<TMapa>();
    if (!map->Set_Vacia2(rect, kAssumedSide, kAssumedSide, degrees)) return nullptr;
    map->placeholder = false;
    map->nombre = map->imageFile = picture;
    return map;
}

bool Post_Process_KMZ(VectorP<TElementoGPS>& elements, DString& error, TMonitorProc* monitor) {
    std::vector<int> maps;
    for (int i = 0; i < elements.Numero(); i++)
        if (elements[i].Tipo() == OBJ_Map) maps.push_back(i);
    if (maps.size() < 2) {
        DString later;  // is told when the map is shown
        for (const int i : maps) FitToPicture(static_cast<TMapa&>(elements[i]), later, monitor);
        return !TMonitorProc::HayStop(monitor) || FailAsCancelled(error);
    }

    auto all = std::make_unique<TMapa>();
    TMonitorProc::Start(monitor, int(maps.size()));
    for (const int i : maps) {
        DString reason;
        const bool fits = FitToPicture(static_cast<TMapa&>(elements[i]), reason, monitor);
        if (TMonitorProc::HayStop(monitor)) return FailAsCancelled(error);
        if (!fits) return Fail(error, reason);
    }
    for (const int i : maps) {
        TParamsInsertaHijo atEnd;
        if (all->Inserta_Hijo(elements[i], atEnd, error)) elements.Elimina_sinDesp_sinDelete(i);
    }
    elements.Compacta();
    elements.Anyade(all.release());
    return true;
}
