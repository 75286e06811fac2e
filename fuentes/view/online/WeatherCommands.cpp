// The weather where the user has clicked, as a weather service reports it.
#include <cmath>

#include "base/TUnidades.h"
#include "files/translations/TIdiomaDef.h"
#include "online/JsonReading.h"
#include "settings/HostSettings.h"
#include "view/Messages.h"
#include "view/commands/CommandRow.h"
#include "view/commands/Web.h"

namespace {

constexpr double kKelvin = 273.15, kMphInMetresPerSecond = 0.44704;
constexpr int kHectopascal = 100;

// What the service tells, and how it becomes the international unit.
struct Measured {
    const char* key;
    int label;
    TEnumTipoMagnitudes magnitude;
    double factor = 1, offset = 0;
};
constexpr Measured kMeasured[] = {
    {"temp_c", 40010, MAG_Temperatura, 1, kKelvin},             // "Temperature"
    {"dewpoint_c", 40011, MAG_Temperatura, 1, kKelvin},         // "Dew point"
    {"wind_mph", 40012, MAG_Velocidad, kMphInMetresPerSecond},  // "Wind"
    {"pressure_mb", 40013, MAG_Presion, kHectopascal},          // "Air pressure"
};

// Some services write numbers as texts.
double Value(const CJSON& object, const char* key) {
    const DString text = JsonText(object, key);
    return text.strlen() ? text.atof() : object.GetObjectValueDouble(key);
}

DString Description(const CJSON& now) {
    DString text;
    if (const CJSON* place = now.GetObjectItem("display_location"))
        text << JsonText(*place, "full") << "\n\n";
    text << JsonText(now, "weather");
    for (const Measured& row : kMeasured) {
        if (!now.GetObjectItem(row.key)) continue;
        DString number;
        number.Dsprintf(
            "%.*f", std::max(Unidades.Decimales_Display(row.magnitude), 0),
            Unidades.Convierte_a_Usuario(Value(now, row.key) * row.factor + row.offset, row.magnitude));
        text << "\n"
             << PtrIdiomaDef->Menu[row.label] << ": " << number << " "
             << Unidades.Nombre_Unidad_Mag(row.magnitude);
        if (const DString from = JsonText(now, "wind_dir"); row.magnitude == MAG_Velocidad && from.strlen())
            text << ", " << from << " (" << std::lround(Value(now, "wind_degrees")) << "º)";
    }
    if (const DString humidity = JsonText(now, "relative_humidity"); humidity.strlen())
        text << "\n" << PtrIdiomaDef->Menu[40014] << ": " << humidity;  // "Humidity"
    return text;
}

void Click_Command_Vistas_Weather_Current_Position(CommandCall& call) {
    DString error, reply;
    TPuntoCoord place;
    if (IsMissing(HOST_Weather, &error) || IsMissing(HOST_WeatherKey, &error))
        return call.view.ShowError(error);
    if (!call.view.GetClickCoord(place)) return;
    constexpr int kInternal = -1, kWGS84 = 0;
    place.Convierte_Datum(kInternal, kWGS84);
    DString position;
    position.Dsprintf("%.8f,%.8f", place.Lat(), place.Lon());
    const DString url = HostAddress(HOST_Weather) << "/api/" << HostValue(HOST_WeatherKey)
                                                  << "/geolookup/conditions/q/" << position << ".json";
    if (!DownloadInternetUrl_String_Dialog(url, reply, PtrIdiomaDef->Menu[218], &error))  // "Downloading..."
        return call.view.ShowError(error);

    constexpr std::string_view kRefusal = "ERROR=";
    if (reply.Vista().starts_with(kRefusal))
        return call.view.ShowError(reply.SubString(int(kRefusal.size())));
    CJSON weather;
    const CJSON* now = weather.Parse(reply) ? weather.GetObjectItem("current_observation") : nullptr;
    if (!now)
        return call.view.ShowError(
            PtrIdiomaDef->Menu[40015]);  // "The service knows no weather for this place."
    ShowMessage(Description(*now), MB_Information);
}

}  // namespace

CommandRows WeatherCommands() {
    return {{CMD_WeatherHere, TABLE_Global, Click_Command_Vistas_Weather_Current_Position, WithMap}};
}
