#include "online/WeatherReport.h"

#include <cmath>

#include "base/DecimalMark.h"
#include "base/TUnidades.h"
#include "files/translations/TIdiomaDef.h"
#include "online/JsonReading.h"

namespace {

constexpr double kKelvin = 273.15, kMphInMetresPerSecond = 0.44704;
constexpr int kHectopascal = 100;

// What the service tells, and how it becomes the international unit.
struct Measured {
    const char* key;
    LanguageText label;
    TEnumTipoMagnitudes magnitude;
    double factor = 1, offset = 0;
};
constexpr Measured kMeasured[] = {
    {"temp_c", TIdiomaDefGPS::Menu(40010), MAG_Temperature, 1, kKelvin},         // "Temperature"
    {"dewpoint_c", TIdiomaDefGPS::Menu(40011), MAG_Temperature, 1, kKelvin},     // "Dew point"
    {"wind_mph", TIdiomaDefGPS::Menu(40012), MAG_Speed, kMphInMetresPerSecond},  // "Wind"
    {"pressure_mb", TIdiomaDefGPS::Menu(40013), MAG_Pressure, kHectopascal},     // "Air pressure"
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
             << row.label.c_str() << ": " << WithDecimalMark(number) << " "
             << Unidades.Nombre_Unidad_Mag(row.magnitude);
        if (const DString from = JsonText(now, "wind_dir"); row.magnitude == MAG_Speed && from.strlen())
            text << ", " << from << " (" << std::lround(Value(now, "wind_degrees")) << "º)";
    }
    if (const DString humidity = JsonText(now, "relative_humidity"); humidity.strlen())
        text << "\n" << PtrIdiomaDef->Menu[40014] << ": " << humidity;  // "Humidity"
    return text;
}

}  // namespace

bool ReadWeather(const DString& reply, DString& text) {
    constexpr std::string_view kRefusal = "ERROR=";
    if (reply.View().starts_with(kRefusal)) return text = reply.SubString(int(kRefusal.size())), false;
    CJSON weather;
    const CJSON* now = weather.Parse(reply) ? weather.GetObjectItem("current_observation") : nullptr;
    // "The service knows no weather for this place."
    text = now ? Description(*now) : DString(PtrIdiomaDef->Menu[40015]);
    return now;
}
