// The weather where the user has clicked, as a weather service reports it.
#include "files/translations/TIdiomaDef.h"
#include "online/WeatherReport.h"
#include "settings/HostSettings.h"
#include "view/Messages.h"
#include "view/commands/CommandRow.h"
#include "view/commands/Web.h"

namespace {

// Each failure ends the command through ShowError, except a missing click position, which ends it
// silently.
void Click_Command_Vistas_Weather_Current_Position(CommandCall& call) {
    DString error, reply, text;
    TPuntoCoord place;
    // The || stops at the first setting that is missing, so error speaks of that one alone.
    if (IsMissing(HOST_Weather, &error) || IsMissing(HOST_WeatherKey, &error))
        return call.view.ShowError(error);
    if (!call.view.GetClickCoord(place)) return;
    constexpr int kInternal = -1, kWGS84 = 0;
    // Changes place itself, so it must come before the position is formatted; the eight decimals
    // below keep about a millimetre of latitude.
    place.Convierte_Datum(kInternal, kWGS84);
    DString position;
    position.Dsprintf("%.8f,%.8f", place.Lat(), place.Lon());
    const DString url = HostAddress(HOST_Weather) << "/api/" << HostValue(HOST_WeatherKey)
                                                  << "/geolookup/conditions/q/" << position << ".json";
    if (!DownloadInternetUrl_String_Dialog(url, reply, PtrIdiomaDef->Menu[218], &error))  // "Downloading..."
        return call.view.ShowError(error);
    // text serves both outcomes: the report when ReadWeather succeeds, the reason when it does
    // not.
    if (!ReadWeather(reply, text)) return call.view.ShowError(text);
    ShowMessage(text, MB_Information);
}

}  // namespace

CommandRows WeatherCommands() {
    return {{CMD_WeatherHere, TABLE_Global, Click_Command_Vistas_Weather_Current_Position, WithMap}};
}
