/*
 * Turns numbers in international units into the texts that a user reads, and typed texts back into
 * numbers. FieldFormat looks up unit, decimals and mark once in its constructor. Format then
 * converts with ToUnit, asks Decimals for the places and writes the figure, in that order, because
 * the places depend on the unit chosen. Two numbers travel together: val.valor is converted
 * without rounding, while n is bent towards what reads well. TypedNumber and InInternationalUnit
 * go the other way.
 */
#include "elements/fields/FieldFormat.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/DecimalMark.h"
#include "base/Pace.h"
#include "elements/TElementoGPS.h"
#include "elements/fields/Fields.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/math/Rounding.h"
#include "settings/TConfig.h"

constexpr double kFloatError = 1e-4;  // 75 degrees come back from a float of radians as 74.99999

bool IsNavigationDistance(TEnumCampo field) {
    switch (int(field)) {
        case CAMPO_NavDistanceToNextPoint:
        case CAMPO_NavDistanceToDestination:
        case CAMPO_NavDistanceToRoute:
        case CAMPO_NavDistanceToPartner:
        case CAMPO_NavDistanceToNextNotice:
        case CAMPO_WaypointDistance:
            return true;
        default:
            return field >= CAMPO_NavDistanceToPoi1 && field <= CAMPO_NavDistanceToPoi5;
    }
}

bool IsStretchDistance(TEnumCampo field) {
    return field == CAMPO_LegDistanceFromPreviousWaypoint || field == CAMPO_DistanceFromPreviousPoint;
}

TEnumUnidades UnitBesideRoute(TEnumUnidades ofUser) {
    if (ofUser == UNI_Mile) return UNI_Foot;
    return ofUser == UNI_Kilometre || ofUser == UNI_NauticalMile ? UNI_Metre : ofUser;
}

TEnumTipoMagnitudes MagnitudeShown(TEnumCampo field, TEnumTipoMagnitudes magnitude) {
    if (field == CAMPO_SeaDepth) return MAG_Depth;
    const bool isWay = magnitude == MAG_Radio && (IsNavigationDistance(field) || IsStretchDistance(field));
    return isWay ? MAG_Distance : magnitude;
}

TEnumUnidades UsersUnit(TEnumCampo field, TEnumTipoMagnitudes magnitude) {
    if (field == CAMPO_MapReloadEvery) return UNI_Minute;
    const TEnumUnidades ofUser = Unidades.Unidad_Por_Defecto(MagnitudeShown(field, magnitude));
    const bool isSmall = field == CAMPO_TrackPositionError || field == CAMPO_GridCellSize;
    return isSmall ? UnitBesideRoute(ofUser) : ofUser;
}

// Runs a whole Format, drops the text and reads the unit that ToUnit left in the value. con_unidad
// has to be set: without it UnitFor keeps the distance to the destination in the long unit.
TEnumUnidades UnitShown(TEnumCampo field, double international) {
    TValCampo value(international, "", nullptr);
    FieldFormat(field, Magnitud_Campo(field), {.con_unidad = true}).Format(value);
    return TEnumUnidades(value.unidad);
}

static DString Ungrouped(const DString& text, TEnumTipoMagnitudes magnitude) {
    if (magnitude != MAG_Altitude) return text;
    return WithoutGroups(text.View(), DecimalMark(), kThousandsOfHeight).c_str();
}

bool StartsNumber(const DString& typed, TEnumTipoMagnitudes magnitude) {
    const DString t = Ungrouped(typed, magnitude);
    constexpr const char* kDigits = "0123456789";
    const std::string_view text = t.View();
    const auto skip = [&](size_t from, const char* letters) {
        return std::min(text.find_first_not_of(letters, from), text.size());
    };
    size_t i = skip(0, " ");
    if (t[int(i)] == '-' || t[int(i)] == '+') i++;
    const size_t whole = skip(i, kDigits);
    const bool fraction = t[int(whole)] == '.' || t[int(whole)] == ',';
    const size_t end = fraction ? skip(whole + 1, kDigits) : whole;
    // A mark adds one character that isn't a digit, so "." alone fails: its length 1 isn't more
    // than 1. The digit test looks beyond spaces and marks: in "3 000" the figure ends at 1, the
    // skip goes on to 2, and the 0 there refuses the text.
    return end - i > size_t(fraction) && !Disdigit(t[int(skip(end, " .,'"))]);
}

constexpr int kSecondsInMinute = 60;

// Reads the number, then takes what follows the figure as the name of a unit. When the number has
// to be converted, texto is rewritten too, so that both tell the same.
TValCampo TypedNumber(const DString& written, TEnumCampo field, TEnumTipoMagnitudes magnitude) {
    const DString text = Ungrouped(written, magnitude);
    TValCampo typed(text.atof(true), text, nullptr);
    const size_t figure = std::min(text.View().find_first_not_of(" +-0123456789.,:"), text.View().size());
    DString name = text.SubString(int(figure));
    name.Saca_EspaciosTabs_AntesDespues();
    const TEnumUnidades ofUser = UsersUnit(field, magnitude), unit = Unidades.Busca_Unidad(name);
    if (ofUser == UNI_None) return typed;  // a text
    const size_t colon = text.View().find(':');
    // Without a colon, find gives npos, which isn't below figure. With "5:30" the first atof gives
    // 5 and the second 30, so the pace is 5 + 30 / 60 = 5.5.
    if (IsPace(unit == UNI_None ? ofUser : unit) && colon < figure) {
        typed.valor += text.SubString(int(colon) + 1).atof(true) / kSecondsInMinute;  // a pace of "5:30"
        typed.texto.Dsprintf("%.10g", typed.valor);
    }
    if (unit == UNI_None || unit == ofUser) return typed;
    TEnumUnidades other = UNI_None;
    // Looks for the unit among those of the magnitude, up to the UNI_None that ends the list. A
    // unit of another quantity isn't there, and the number is then kept without a conversion.
    for (int i = 0; (other = Unidades.UnitInList(magnitude, i)) != UNI_None && other != unit;) i++;
    if (other == UNI_None) return typed;
    typed.valor = Unidades.Convierte(typed.valor, magnitude, unit, ofUser);
    typed.texto.Dsprintf("%.10g", typed.valor);
    return typed;
}

double InInternationalUnit(TEnumCampo field, const TValCampo& written) {
    const int unit = written.unidad == UNI_None ? -1 : written.unidad;
    return Unidades.Convierte_a_Metrico(written.valor, Magnitud_Campo(field), TEnumUnidades(unit));
}

// Format leaves these values as they came, so their text has to be ready before.
static bool KeepsText(TEnumTipoMagnitudes m) {
    switch (m) {
        case MAG_TimeOfDay:
        case MAG_Date:
        case MAG_Coordinate:
        case MAG_CommandField:
        case MAG_Projection:
            return true;
        default:
            return Unidades.IsMagnitudeString(m);
    }
}

FieldFormat::FieldFormat(TEnumCampo field, TEnumTipoMagnitudes quantity, const TParamsRetValCampo& p)
    : field_(field),
      magnitude_(MagnitudeShown(field, quantity)),
      p_(p),
      isText_(KeepsText(quantity)),
      navigation_(IsNavigationDistance(field)) {
    if (isText_ || quantity == MAG_Boolean) return;
    ofUser_ = UsersUnit(field, quantity);
    international_ = Unidades.Unidad_Internacional(magnitude_);
    decimals_ = Unidades.Decimales_Display(magnitude_);
    digits_ = Unidades.Cifras_Display(magnitude_);
    if (!p.internacional) mark_ = DecimalMark();
    if (navigation_) fewDigitsFrom_ = Config->TiempoReal.XX_OffRoadOnRoadMode == 0 ? 1000 : 5;
}

// n is still in the international unit. Users of kilometres change to metres below 1000, others to
// the smaller unit below 500. The distance to the destination stays in the long unit when no unit
// is written, as the reader couldn't tell 800 m from 800 km.
TEnumUnidades FieldFormat::UnitFor(double n) const {
    if (!navigation_ && !IsStretchDistance(field_)) return ofUser_;
    const double shortest = ofUser_ == UNI_Kilometre ? 1000 : 500;
    const bool mayDiffer = p_.con_unidad || field_ != CAMPO_NavDistanceToDestination;
    return mayDiffer && std::abs(n) < shortest ? UnitBesideRoute(ofUser_) : ofUser_;
}

// Converts the value, and n, which may have been rounded for the eye.
void FieldFormat::ToUnit(TValCampo& val, double& n) const {
    int& unit = val.unidad;
    const bool wantsMetres = unit == UNI_Metre;
    if (unit == UNI_None || unit == -1) unit = UnitFor(n);
    // n is still in seconds: 90 stays 90 seconds, 3000 become 50 minutes, and from 4000 on hours
    // are kept.
    if (unit == UNI_Hour) unit = std::abs(n) < 120 ? UNI_Second : std::abs(n) < 4000 ? UNI_Minute : UNI_Hour;
    constexpr double kKilometre = 1000, kReadsAsKilometre = 951;  // to the nearest hundred
    // 951 + 49 makes 1000, so from there on the cut to hundreds would write "1000 m". Both the
    // unit and n change, and 960 m become 1 km.
    if (navigation_ && unit == UNI_Metre && std::abs(n) >= kReadsAsKilometre && std::abs(n) <= kKilometre)
        unit = UNI_Kilometre, n = std::copysign(kKilometre, n);
    if (unit == UNI_Metre && (navigation_ || IsStretchDistance(field_)) && std::abs(n) > kKilometre)
        unit = UNI_Kilometre;
    // Decimals cuts to whole hundreds above 500, and 49 more turns that cut into a rounding: 760
    // becomes 809 and then 800, 740 becomes 789 and then 700. val.valor isn't touched.
    if (navigation_ && (wantsMetres || unit == UNI_Metre) && std::abs(n) > 500)
        n += std::copysign(49, n);  // to the nearest hundred
    const auto a = TEnumUnidades(unit);
    if (a != international_) {
        const double exact = Unidades.Convierte(val.valor, magnitude_, international_, a);
        // Compared before val.valor is overwritten: an n that nothing changed takes the same
        // converted number.
        n = n == val.valor ? exact : Unidades.Convierte(n, magnitude_, international_, a);
        val.valor = exact;
    }
    constexpr double kFullTurn = 360, kRoundsToIt = kFullTurn - 0.5;
    if (a == UNI_Degree && n >= kRoundsToIt && n <= kFullTurn + kFloatError) n = 0;  // north is 000
}

// The limits lie a little below 10, 100 and 1000, where rounding adds a figure: 9.9996 with three
// places would read "10.000", so it gets two and reads "10.00". Numbers up to 1, and negative
// ones, take of_short_ones.
int DecimalsOfWay(double n, int unit, int of_short_ones) {
    const auto reads = [n](double least) { return n >= least * (1 - 0.5e-4); };  // once it is rounded
    const int decimals = !(n > 1) ? of_short_ones : reads(1000) ? 0 : reads(100) ? 1 : reads(10) ? 2 : 3;
    return unit == UNI_Metre || unit == UNI_Foot ? std::min(decimals, 1) : decimals;
}

// A later rule overrides an earlier one, so their order matters. n is a reference because ways and
// depths are also cut here, not just given their places.
int FieldFormat::Decimals(double& n, int unit) const {
    const double size = std::abs(n);
    int d = decimals_;
    if (magnitude_ == MAG_Speed && size > 10) d = 0;
    if (field_ == CAMPO_NavTimeToPartner && unit == UNI_Second) d = 0;
    if (magnitude_ == MAG_Distance || magnitude_ == MAG_Radio) d = DecimalsOfWay(n, unit, d);
    if (magnitude_ == MAG_Area && !p_.internacional) d = std::min(d, DecimalsOfWay(size, unit, d));
    if (navigation_) {
        const bool small = unit == UNI_Metre || unit == UNI_Foot;
        constexpr double kReadsAsOne = 0.995, kTwentieth = 0.05;  // 4.96 would be "5.0" before "5"
        d = small || size >= fewDigitsFrom_ - kTwentieth ? 0 : size < kReadsAsOne ? 2 : 1;
        // Up to 500 m the cut goes to tens, 347 to 340; above it to hundreds, for which ToUnit has
        // already added 49.
        if (unit == UNI_Metre && size > 99) {
            const int step = size > 500 ? 100 : 10;
            n = std::trunc(n / step) * step;
        }
    }
    if (field_ == CAMPO_TrackPositionError || field_ == CAMPO_NavHeartRatePercentOfMaximum ||
        field_ == CAMPO_NavHeartRatePercentOfReserve)
        d = 0;
    if (magnitude_ == MAG_MapScale && size < 10) d = size < 1 ? 2 : 1;
    if (magnitude_ == MAG_Depth) {                          // never more water than there is
        constexpr double kTenths = 10, kMillimetre = 0.01;  // 230 feet come back as 229.99999
        // WriteFigure rounds to the nearest, so the cut has to come first: 12.38 goes 123.81, 123,
        // 12.3, and isn't written as 12.4.
        n = std::floor(n * kTenths + kMillimetre) / kTenths;
        d = 1;
    }
    return d;
}

// Never "-0".
static double Rounded(double n, int decimals) {
    const double scale = std::pow(10.0, decimals), whole = std::round(n * scale);
    return whole == 0 ? 0 : whole / scale;
}

void WriteFigure(DString& text, double n, int decimals, char mark, TEnumTipoMagnitudes magnitude) {
    if (decimals < 0) {
        text << n;
        return;
    }
    n = Rounded(n, decimals);
    char t[400];
    const char* end = std::to_chars(t, t + sizeof t, n, std::chars_format::fixed, decimals).ptr;
    // to_chars writes a point whatever the locale. In "12.34" it is at 5 - 2 - 1 = 2. Infinity and
    // NaN are written as words and have none.
    if (decimals > 0 && std::isfinite(n)) t[end - t - decimals - 1] = mark;
    const bool keepsPlaces = magnitude == MAG_Distance || magnitude == MAG_Area || magnitude == MAG_Depth;
    if (decimals == 1 && end - t >= 3 && end[-1] == '0' && !keepsPlaces) end -= 2;
    text.Anyade(t, size_t(end - t));
}

// Of a journey. One of them more or less matters: 5.2 km are 5.
static bool IsLongUnit(int unit) {
    return unit == UNI_Kilometre || unit == UNI_Mile || unit == UNI_NauticalMile;
}

DString MinutesAndSeconds(double minutes) {
    // Rounded to whole seconds before the split: 5.9999 minutes are 360 seconds and read 6:00,
    // where rounding the seconds alone would give 5:60.
    const long long seconds = std::llround(minutes * kSecondsInMinute);
    return DString().Dsprintf("%lld:%02lld", seconds / kSecondsInMinute, seconds % kSecondsInMinute);
}

void FieldFormat::Format(TValCampo& val) const {
    if (isText_) return;
    if (magnitude_ == MAG_Boolean) {
        val.texto = val.valor > 0.5 ? PtrIdiomaDef->Windows.Yes : PtrIdiomaDef->Windows.No;
        val.texto.Elimina_Umpersand();
        return;
    }
    double n = val.valor;
    if (!p_.internacional) ToUnit(val, n);
    val.texto = "";
    if (!std::isfinite(n)) return;
    if (magnitude_ == MAG_MapScale && ofUser_ == UNI_MapScale) val.texto = "1:";
    const int decimals = Decimals(n, val.unidad);
    // From val.valor, since n may carry the 49 m of ToUnit: 5470 m asked for in metres make n
    // 5.519, which would round to 6, though 5.47 is nearer to 5.
    if (decimals == 0 && IsLongUnit(val.unidad)) n = std::round(val.valor);
    // Fields with a fixed number of digits are cut, not rounded, after a nudge of kFloatError:
    // 74.99999 with three digits gives "075".
    if (IsPace(val.unidad) && !p_.internacional && !FiguresForPrograms::Wanted())
        val.texto << MinutesAndSeconds(n);
    else if (digits_ > 0)
        val.texto << DString().Dsprintf("%0*d", digits_, TruncInt(n + std::copysign(kFloatError, n)));
    else
        WriteFigure(val.texto, n, decimals, mark_, p_.internacional ? MAG_None : magnitude_);
    if (!p_.con_unidad) return;
    const TEnumUnidades unit = p_.internacional ? international_ : TEnumUnidades(val.unidad);
    val.texto << (unit == UNI_Degree ? "" : " ") << Unidades.Nombre_Unidad(unit);  // 90°, but 90 m
}

void TElementoGPS::Prepara_String_Campo_S(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p,
                                          TEnumTipoMagnitudes quantity) {
    FieldFormat(field, quantity, p).Format(val);
}

void TElementoGPS::Prepara_String_Campo(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p) {
    Prepara_String_Campo_S(field, val, p, Magnitud_Campo(field));
}
