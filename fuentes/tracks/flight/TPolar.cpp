/*
 * Reads a glider's measured points from a text file, fits a parabola of sink over airspeed to them
 * and answers the speeds that follow from it. Lee finds the file, fills the points, sorts them and
 * has Calcula_Grafica make the formula, on which Vel_McCready and CalculaPuntos depend. Speeds are
 * km/h inside the formula and sinks m/s, so results are converted at its borders. GetDefaultPolar
 * keeps one polar for each value of the setting.
 */
#include "tracks/flight/TPolar.h"

#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "settings/TConfig.h"

namespace {

constexpr double kKmhPerMs = 3.6;
constexpr std::string_view kPointKey = "Point=";
constexpr size_t kLeastSpeeds = 3;

TStringNomFitx PolarsOf(const DString& folder) {
    TStringNomFitx polars = folder;
    return polars << "polars";
}

TStringNomFitx FindPolar(const TStringNomFitx& name) {
    TStringNomFitx found = name;
    if (TFitxUtils::Verifica_Existencia_Archivo(name)) return found;
    // Only the plain file name counts here. The user's folder comes first, so a polar there hides
    // one of the same name in the program's.
    for (const DString& folder : {TStringNomFitx::Ret_Path_AppData(), TStringNomFitx::Ret_Path_Exe()})
        if (FindInAnyCase(PolarsOf(folder) << PlainFileName(name.View()), found)) break;
    return found;
}

// By least squares, around the mean speed, where the sums stay small.
std::optional<TFormulaParabolica> FitParabola(const std::vector<TPuntPolar>& points) {
    // Repeated speeds add weight but no shape: with only two different ones the divisor of `a`
    // below would be zero.
    std::set<double> speeds;
    for (const TPuntPolar& point : points) speeds.insert(point.speed);
    if (speeds.size() < kLeastSpeeds) return {};
    const double n = double(points.size());
    double mean = 0, x2 = 0, x3 = 0, x4 = 0, y = 0, xy = 0, x2y = 0;
    for (const TPuntPolar& point : points) mean += point.speed / n;
    for (const TPuntPolar& point : points) {
        const double x = point.speed - mean;
        x2 += x * x, x3 += x * x * x, x4 += x * x * x * x;
        y += point.sink, xy += x * point.sink, x2y += x * x * point.sink;
    }
    // With x around the mean its sum is zero, which leaves three short equations. For 80, 100 and
    // 120 km/h with sinks -0.6, -0.7 and -1.0, x2 is 800, x3 is 0 and x4 is 320000, so a =
    // -0.00025, slope = -0.01 and at_mean = -0.7.
    const double a = (x2y - x2 * y / n - x3 * xy / x2) / (x4 - x2 * x2 / n - x3 * x3 / x2);
    const double slope = (xy - a * x3) / x2, at_mean = (y - a * x2) / n;
    TFormulaParabolica parabola;
    parabola.a = a;
    // Multiplies out a * (v - mean)^2 + slope * (v - mean) + at_mean; the example gives b = 0.04
    // and c = -2.2.
    parabola.b = slope - 2 * a * mean;
    parabola.c = at_mean - slope * mean + a * mean * mean;
    return parabola;
}

}  // namespace

double TFormulaParabolica::VelMcCready(double m, double tail_wind) const {
    // Where the tangent touches, (2av + b)(v + tail_wind) = av² + bv + c + m. With a = -0.00025, c
    // = -2.2, m = -2 and no wind the radicand is 16800, so v is about 130 km/h.
    const double radicand = tail_wind * tail_wind - (b * tail_wind - c - m) / a;
    return radicand >= 0 ? std::max(std::sqrt(radicand) - tail_wind, 0.0) : 0;
}

void TPolar::Reordena_Puntos() { std::ranges::stable_sort(points, {}, &TPuntPolar::speed); }

void TPolar::Calcula_Grafica() {
    constexpr double kLeastBend = 1e-9;
    formula.reset();
    least_sink_speed = best_glide_speed = least_sink = best_glide_ratio = -1;
    const std::optional<TFormulaParabolica> fit = FitParabola(points);
    // A negative `c` gives c / a the sign that the root below needs. Written as a negation, the
    // test refuses NaN too.
    if (!fit || !(fit->a < -kLeastBend && fit->c < 0)) return;
    formula = std::make_unique<TFormulaParabolica>(*fit);
    least_sink_speed = fit->b / (-2 * fit->a);
    least_sink = fit->Eval(least_sink_speed);
    // The glide is best where the line from the origin touches the curve, at v² = c / a:
    // sqrt(8800), about 94 km/h, in the example, with a ratio of about 40.
    best_glide_speed = std::sqrt(fit->c / fit->a);
    if (const double sink = fit->Eval(best_glide_speed); sink < 0)
        best_glide_ratio = best_glide_speed / kKmhPerMs / -sink;
}

double TPolar::Vel_McCready(double climb, double course, double wind_speed, double wind_direction, double,
                            double) const {
    // A wind from straight ahead has the direction of the course, so its cosine is 1 and the tail
    // wind negative. A negative wind speed counts as no wind.
    const double tail_wind = -std::max(wind_speed, 0.0) * std::cos(wind_direction - course);
    return formula ? formula->VelMcCready(-climb, tail_wind * kKmhPerMs) / kKmhPerMs : 0;
}

void TPolar::CalculaPuntos(VectorS<vector2D>& curve) const {
    constexpr double kMargin = 5, kStep = 0.1, kFastest = 1000;  // km/h
    if (!formula) return;
    // Needs the points sorted, as the last one must be the fastest. 200 km/h gives 2000 steps,
    // from 5.1 to 205 km/h.
    const int steps = RoundIntI(std::min(points.back().speed, kFastest) / kStep);
    for (int i = 1; i <= steps; i++) {
        const double speed = kMargin + i * kStep;
        curve.Anyade(vector2D(speed, formula->Eval(speed)));
    }
}

bool TPolar::Lee(const TStringNomFitx& file, DString& error, TMonitorProc*) {
    nombre = FindPolar(file);
    TFicheroZKV text;
    if (!text.Abre(nombre, kReadText, &error)) return false;
    // The former points go only once the file is open, so a failed opening leaves them and their
    // formula.
    points.clear();
    LineReader lines(text, nullptr);
    for (lines.Next(); lines.Next();) {  // the first one tells the version
        std::string_view words[3];
        // The file gives the speed first, TPuntPolar the sink. Lines with another key or too few
        // fields are passed over.
        if (lines.Line().starts_with(kPointKey) &&
            SplitFields(lines.Line().substr(kPointKey.size()), ',', words) == std::size(words))
            points.push_back({ParseReal(words[1]), ParseReal(words[0]), ParseInt(words[2]) != 0});
    }
    Reordena_Puntos();
    Calcula_Grafica();
    bits.nuevo = false;
    return true;
}

bool TPolar::GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc*, const char*) {
    constexpr int kDecimals = 6;
    RecordText text;
    text << "version= 1 \r\n ";
    // The field order that Lee expects, such as "Point=80.000000,-0.600000,0".
    for (const TPuntPolar& point : points) {
        (text << kPointKey).Fixed(point.speed, kDecimals) << ',';
        text.Fixed(point.sink, kDecimals) << ',' << int(point.flag) << "\r\n ";
    }
    if (!SaveFile(file, kWritePlainText, error, [&](TFicheroZKV& out) { return text.WriteTo(out); }))
        return false;
    // Only a successful saving changes the name and the mark of being new.
    nombre = file;
    TeGuarde();
    bits.nuevo = false;
    return true;
}

void TPolar::Set_Default_New_Name() {
    TStringNomFitx pattern = PolarsOf(TStringNomFitx::Ret_Path_AppData());
    std::error_code told_on_saving;
    // Comes before the file pattern is appended, while `pattern` still names the folder. With the
    // error code it doesn't throw.
    std::filesystem::create_directories(pattern.c_str(), told_on_saving);
    SetNewNameAutoNumeric(pattern << "polar%d.pol");
}

TPolar* GetDefaultPolar(bool create) {
    // By the setting's value: whoever holds a former one may go on with it.
    static auto& DefaultPolar = *new std::map<std::string, std::unique_ptr<TPolar>>;
    // Held while reading too, so a second thread waits for the polar instead of reading it again.
    static std::mutex turn;
    const std::lock_guard guard(turn);
    const TStringNomFitx name = Config->Tracks.Default_Polar.d_str();
    std::unique_ptr<TPolar>& polar = DefaultPolar[name.c_str()];
    if (polar || !create) return polar.get();
    polar = std::make_unique<TPolar>();
    // A failed reading leaves a null entry, so the next call with `create` tries again.
    if (DString ignored; !polar->Lee(name, ignored)) polar.reset();
    return polar.get();
}
