/*
 * Carries out requests that arrive as a number and one text of arguments joined by commas. A
 * switch picks the request. Requests with several values have the text split into words and check
 * or convert them before they touch the view, the camera or the settings, while those for a file
 * or an address use the text whole. The text is taken from the caller before the switch, so it is
 * used up whatever the number. The two address requests answer with their own success, and the
 * others with 1.
 */
#include "view/commands/NumberedInterface.h"

#include <ranges>

#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "geocoding/TGeoCode.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/fleet/TControlFlota.h"
#include "settings/TConfig.h"
#include "tracks/TTrackRutaBase.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/navigation/Guidance.h"
#include "view/navigation/RoadRequests.h"
#include "view/tools/FoundPlace.h"

namespace {

// Callers pass these values as plain numbers, so a name may change but its number may not. A
// number that is not listed goes on to the document.
enum Request {
    API_OpenFile = 6,
    API_Nothing = 8,
    API_CentreView = 14,
    API_GoToPoint = 17,
    API_GoToAddress = 19,
    API_ShowAddress = 20,
    API_NothingEither = 25,
    API_RoutingOption = 26,
    API_FollowFile = 28,
    API_CloseFile = 30,
};
// One bit, 65536, within the route parameters, whose other bits have to survive a change.
constexpr int kUnpavedRoads = 1 << 16;

std::vector<std::string> Words(std::string_view arguments) {
    std::vector<std::string> words;
    for (const auto word : std::views::split(arguments, ',')) words.emplace_back(word.begin(), word.end());
    // Padded to at least five words, so that the functions below can read words[0] to words[4]
    // without asking for the size. "10.5,45.2" gives two words and three empty ones; further words
    // are kept.
    words.resize(std::max<size_t>(words.size(), 5));
    return words;
}

void CentreView(IDC_VarnoGPS& camera, const std::vector<std::string>& words) {
    const double lon = std::atof(words[0].c_str()), lat = std::atof(words[1].c_str()),
                 scale = std::atof(words[2].c_str());
    // Written as the negation of what is allowed, because NaN fails each comparison and is thus
    // turned away too. Testing for lon > 180 would let it through.
    if (!(std::fabs(lon) <= 180 && std::fabs(lat) <= 90 && std::isfinite(scale))) return;
    camera.DesactivaTemp_ModoDesplaza_MovingMap(HOLD_Position);
    camera.Posiciona_Centro_y_Escala(TPuntoCoord(TPuntoGrados(lon, lat)), float(scale));
}

void GoToPoint(TVisor_VarnoGPS& view, const std::vector<std::string>& words) {
    const double lon = std::atof(words[0].c_str()), lat = std::atof(words[1].c_str());
    // atof reads an empty word as 0, so a missing latitude would lead to the equator. "10.5" alone
    // is therefore ignored.
    if (!words[1].empty() && std::fabs(lon) <= 180 && std::fabs(lat) <= 90)
        Moving_Map_Goto_Coords(view, TPuntoCoord(TPuntoGrados(lon, lat)), words[4].c_str());
}

bool UseAddress(TVisor_VarnoGPS& view, const DString& text, bool goThere) {
    // The map with the addresses has to be loaded before either way of using one; if that fails,
    // neither is tried.
    if (!Carga_Mapa_Vectorial_Routing(view, false, CONTENT_Addresses)) return false;
    TGeoCode address;
    address.Lee_StrParams(text);
    if (goThere) return Moving_Map_Goto_Geocode(view, address);
    // The position is read further down, so it is worked out first, and the view stays as it was
    // when the address can't be found.
    if (!ReCalcula_Coord_Geocode(view, address)) return false;
    DString name;
    address.A_StrTot(name);
    view.Tool<FoundPlace>().Show(address.position, name);
    view.idc.DesactivaTemp_ModoDesplaza_MovingMap(HOLD_Position);
    view.idc.Posiciona_Centro_y_Escala(address.position, float(view.Datos().Mapas().Escala_Dib_Mejor(0)));
    return true;
}

void SetRoutingOption(const std::vector<std::string>& words) {
    if (words[0] != "TiempoReal") return;
    const int value = std::atoi(words[2].c_str());
    auto& params = Config->Rutas.Params_Shortest_Route;
    if (words[1] == "Vehicle_TypeQ") Config->TiempoReal.Vehicle_Type = value;
    if (words[1] == "Shortest_RouteQ") Config->Rutas.Algorithm_Shortest_Route = value;
    // "TiempoReal,UnpavedQ,1" turns parameters of 5 into 65541, and the same with 0 turns them
    // back into 5.
    if (words[1] == "UnpavedQ") params = value ? params | kUnpavedRoads : params & ~kUnpavedRoads;
}

}  // namespace

int ExecVarnoGPSAPI(TVisor_VarnoGPS& view, int number, DString& arguments) {
    DString text = std::exchange(arguments, "");
    switch (number) {
        case API_OpenFile:
            view.Abre_Archivo(text, nullptr, "/mayrun");
            break;
        case API_CentreView:
            CentreView(view.idc, Words(text.View()));
            break;
        case API_RoutingOption:
            // The change is passed as a function, so that ChangeWayOfTravelling can do its own
            // work around it. It refers to the local text and can only run while this call lasts.
            ChangeWayOfTravelling(view, [&] { SetRoutingOption(Words(text.View())); });
            break;
        case API_CloseFile:
            // A name that isn't found is passed over, and the answer is still 1.
            if (TElementoGPS* e = view.Datos().Busca_Elemento_GPS_nom(text)) view.Elimina_Objeto(*e);
            break;
        case API_Nothing:
        case API_NothingEither:
            break;
        case API_GoToPoint:
            GoToPoint(view, Words(text.View()));
            break;
        case API_GoToAddress:
        case API_ShowAddress:
            // The bool becomes 1 or 0, so here the caller can learn of a failure.
            return UseAddress(view, text, number == API_GoToAddress);
        case API_FollowFile:
            view.Datos().Flota().Ini_Navegacion(dynamic_cast<TTrackRutaBase*>(view.Abre_Archivo(text)), 1,
                                                false);
            break;
        default:
            view.Datos().ExecVarnoGPSAPI_datos(number, text);
    }
    return 1;
}
