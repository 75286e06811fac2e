/*
 * Writes an HTML replay of tracks: Create fills a template with the sprites, the variables and the
 * pixel positions of the flights, saves it, and copies the fixed icons beside it.
 * Calcula_Tiempos_IniFin has to run before Rellena_Posiciones and TrackVariables, because it moves
 * the flights onto a shared time range and sets the start, end, interval and number of samples
 * that they use. The arrays of all flights get the same length, so one sample number fits them
 * all. Pilots and translated words go through Escaped, and the names of the picture and the
 * flights' icons through Address, before they reach the page.
 */
#include "charts/web/TPaginaAnimacion.h"

#include <cmath>
#include <sstream>

#include "charts/web/GifWriter.h"
#include "document/FileNameIndex.h"
#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/symbols/TCacheBMP.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "settings/TConfig.h"

namespace {

constexpr int kMostSamples = 3000, kUsualInterval = 10;
constexpr int kUtf16 = 1200;
constexpr double kDay = 86400;
constexpr char kDefaultIcon[] = "p1.gif";
// Sprites names nod.gif and att.gif in the page, and p1.gif is the answer of Crea_Icono_PNG when
// it has made no icon, so these three must stay in the list.
constexpr const char* kSupportFiles[] = {kDefaultIcon,    "nod.gif",      "att.gif",           "ico_ff.gif",
                                         "ico_first.gif", "ico_last.gif", "ico_pause.gif",     "ico_play.gif",
                                         "ico_rew.gif",   "ico_stop.gif", "ico_toggleloop.gif"};

TStringNomFitx Shipped(const char* name) {
    TStringNomFitx file(name);
    file.Set_Path_ExeD("symbols/web");
    return file;
}

TStringNomFitx Beside(const TStringNomFitx& page, const char* name) {
    TStringNomFitx file = page;
    file.Set_nom_fitx_ext(name);
    return file;
}

// Binary mode, because GIF data must arrive unchanged and Filled has already made the line ends of
// the page.
bool SaveBytes(const TStringNomFitx& name, const std::string& bytes, DString& error) {
    return SaveFile(name, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary, error,
                    [&](TFicheroZKV& file) { return file.PonTokenBin(bytes.data(), std::ssize(bytes)); });
}

// All but plain ASCII as character references.
std::string Escaped(DString text) {
    // From here on a unit takes two bytes, which is why the length is halved and the bytes can be
    // copied straight into `units`.
    text.ChangeCodepage(kUtf16);
    std::u16string units(size_t(text.strlen()) / 2, 0);
    std::memcpy(units.data(), text.c_str(), units.size() * 2);
    std::string out;
    for (size_t i = 0; i < units.size(); i++) {
        char32_t letter = units[i];
        // In hex, D83D DE00 gives 3D << 10 | 200 = F600, and 10000 more makes the code point
        // 1F600. The increment of `i` skips the second unit, which would otherwise come out as a
        // letter of its own.
        if ((letter & 0xFC00) == 0xD800 && i + 1 < units.size())  // a pair of surrogates
            letter = 0x10000 + ((letter & 0x3FF) << 10 | (units[++i] & 0x3FF));
        // Markup characters and both quotes take the number form too, so the result can stand
        // between tags as well as in a quoted attribute. An ampersand becomes number 38.
        if (letter >= ' ' && letter <= '~' && !std::strchr("<>&\"'", int(letter)))
            out += char(letter);
        else
            out += "&#" + std::to_string(unsigned(letter)) + ";";
    }
    return out;
}

std::string Address(DString file) {
    file.Codifica_String_url(false, false);
    return file.c_str();
}

// Whatever form the symbol has, painting it on black and on white tells its colours and its alpha.
std::string PixelsOf(const TDibIG& icon) {
    // The height can carry a sign, as in a DIB that stores its top row first; only its size
    // matters here.
    const TRectIG whole(0, 0, icon.Width(), std::abs(icon.Height()));
    TDibIGrasterizable onBlack, onWhite;
    for (TDibIGrasterizable* paper : {&onBlack, &onWhite}) {
        IDC dc;
        if (!paper->Crea(whole.right, whole.bottom) || !dc.BeginPaint(*paper)) return {};
        dc.Clear(paper == &onWhite ? TColoresIG::White : TColoresIG::Black);
        dc.StretchDIBits_Transparent(whole, whole, icon);
        dc.EndPaint();
    }
    std::string pixels;
    for (int y = 0; y < whole.bottom; y++)
        for (int x = 0; x < whole.right; x++) {
            const TColorIG dark = onBlack.GetPixel(x, y);
            // White paper adds 255 - alpha to what black paper shows, so the difference gives
            // alpha; green is measured for all three parts. Red 200 at alpha 128 shows about 100
            // on black, while green is 0 there and 127 on white: alpha is 255 - 127 + 0 = 128, and
            // red comes back as 100 * 255 / 128 = 199. The lower bound of 1 keeps the division
            // from a zero.
            const int alpha = std::clamp(255 - onWhite.GetPixel(x, y).Green() + dark.Green(), 1, 255);
            for (const int part : {dark.Red(), dark.Green(), dark.Blue()})
                pixels += char(std::min(part * 255 / alpha, 255));
            pixels += char(alpha);
        }
    return pixels;
}

// Answers the name of the GIF file beside the page.
DString Crea_Icono_PNG(const TStringNomFitx& wanted, const TStringNomFitx& page) {
    // The flight's own icon goes first, then the one in the settings. The first that loads
    // decides: if it can't be encoded or saved, the answer is the default icon and not the next
    // source.
    for (const TStringNomFitx& source :
         {wanted, TStringNomFitx(DString(Config->TiempoReal.Nom_Bitmap_MovingMapAnim))}) {
        const TDibIG* const icon = source.strlen() ? CacheBMP->Carga_DIB_searching(source, false) : nullptr;
        if (!icon) continue;
        DString name = source.nom_fitx_sinext() << ".gif", error;
        name.A_Minusculas();
        const std::string gif = EncodeGif(icon->Width(), std::abs(icon->Height()), PixelsOf(*icon));
        return !gif.empty() && SaveBytes(Beside(page, name), gif, error) ? name : DString(kDefaultIcon);
    }
    return kDefaultIcon;
}

// Looks at the folder, then at the source, and copies last, so `error` tells the first obstacle.
// When the page is made in the folder of the shipped files, source and target are one file, and
// this counts as done without a copy.
bool Copia_Archivo(const char* name, const TStringNomFitx& page, DString& error) {
    const TStringNomFitx source = Shipped(name), target = Beside(page, name);
    if (!page.npath().strlen())
        // "Error: there is no folder to write to."
        error = PtrIdiomaDef->DudazUZI[24270];
    else if (!TFitxUtils::Verifica_Existencia_Archivo(source))
        // "The file is missing: "
        error = DString(PtrIdiomaDef->DudazUZI[24268]) << source;
    else if (ResolvedPath(source) != ResolvedPath(target) && !TFitxUtils::Copy_File(source, target))
        // "Error copying the file: Copy_File("
        error = DString(PtrIdiomaDef->DudazUZI[24269])
                << source << " , " << target << ");   LastError()=1234";
    else
        return true;
    return false;
}

// Each "{{name}}" gets its value, in which nothing more is replaced, and each line ends in CR LF.
std::string Filled(std::string_view pattern, const std::map<std::string_view, std::string>& values) {
    std::string text, lines;
    // Only `pattern` is searched, and it loses its front at each turn, while values go to `text`;
    // that is why braces inside a value stay as they are. In "a{{x}}b", `open` is 1 and `close` is
    // 4, x is looked up, and "b" remains.
    for (size_t open; (open = pattern.find("{{")) != pattern.npos;) {
        // Without a closing pair, `close` falls back to the last two characters: the rest of the
        // pattern is dropped and the loop still ends.
        const size_t close = std::min(pattern.find("}}", open), pattern.size() - 2);
        const auto value = values.find(pattern.substr(open + 2, close - open - 2));
        // A name that `values` lacks leaves nothing in the page.
        text.append(pattern.substr(0, open)).append(value == values.end() ? "" : value->second);
        pattern.remove_prefix(close + 2);
    }
    for (const char letter : text.append(pattern)) (letter == '\n' ? lines += '\r' : lines) += letter;
    return lines;
}

}  // namespace

TPointIG TVolAnimacioWeb::Calcula_Posicion_Tiempo(double time) const {
    if (points.size() < 2 || time < points.front().time || time > points.back().time) return {-1, -1};
    // The first point at or after `time`. As the points are sorted, the one before it is earlier
    // than `time`, so the divisor below is above zero.
    const auto next = std::ranges::lower_bound(points, time, {}, &TPuntAnimacioWeb::time);
    if (next == points.begin()) return next->pixel;
    if (next == points.end() || next->time <= next[-1].time) return next[-1].pixel;
    const TPuntAnimacioWeb &a = next[-1], &b = *next;
    // Between x = 10 at 100 s and x = 30 at 110 s, the time 105 gives a share of 0.5 and x = 20.
    // Fractions of a pixel are cut off.
    const double share = (time - a.time) / (b.time - a.time);
    return {int(std::lerp(double(a.pixel.x), double(b.pixel.x), share)),
            int(std::lerp(double(a.pixel.y), double(b.pixel.y), share))};
}

// Chooses the time range of the page and shifts the points of the flights in place. False: no
// flight has a usable duration, and `samples_` keeps its value.
bool TPaginaAnimacion::Calcula_Tiempos_IniFin() {
    std::vector<TVolAnimacioWeb*> timed;
    // Flights of fewer than three points, or without duration, neither shape the range nor get
    // shifted.
    for (TVolAnimacioWeb& flight : flights_)
        if (flight.points.size() > 2 && flight.points.back().time > flight.points.front().time)
            timed.push_back(&flight);
    if (timed.empty()) return false;
    const auto start_of = [](const TVolAnimacioWeb* flight) { return flight->points.front().time; };
    const auto day_of = [&](const TVolAnimacioWeb* flight) { return std::floor(start_of(flight) / kDay); };
    // The latest start is the common one if flights are to start together, so shifts only go
    // forward. It also gives the day with which the others are compared.
    start_ = std::ranges::max(timed | std::views::transform(start_of));
    const double day = std::floor(start_ / kDay);
    const bool ofOneDay = std::ranges::all_of(timed, [&](auto* flight) { return day_of(flight) == day; });
    const bool together = Config->Play.Animation_Time_Mode != 0 || !ofOneDay;
    // On a shared clock the range begins with the earliest flight instead, and nothing is shifted.
    if (!together) start_ = std::ranges::min(timed | std::views::transform(start_of));
    end_ = start_;
    for (TVolAnimacioWeb* flight : timed) {
        const double later = together ? start_ - start_of(flight) : 0;
        for (TPuntAnimacioWeb& point : flight->points) point.time += later;
        // One shifted flight is enough to lose the clock, as its times are no longer those of the
        // day. Flights that start together anyway keep it.
        hasClock_ = hasClock_ && later == 0;
        end_ = std::max(end_, flight->points.back().time);
    }
    // Long ranges get a wider interval instead of more samples: 36000 s / 3000 = 12 s, while
    // anything up to 30000 s keeps 10 s.
    interval_ = std::max<long long>(kUsualInterval, (long long)std::ceil((end_ - start_) / kMostSamples));
    // One more than the intervals, for the sample at the start: 25 s make ceil(2.5) + 1 = 4
    // samples.
    samples_ = int(std::min(std::ceil((end_ - start_) / double(interval_)) + 1, double{kMostSamples}));
    return true;
}

// The last sample stands at the end itself, even off the grid. With a range of 25 s and an
// interval of 10, the samples are at 0, 10, 20 and 25 s after the start.
double TPaginaAnimacion::TimeOfSample(int sample) const {
    return sample == samples_ - 1 ? end_ : start_ + double(sample * interval_);
}

// This makes files as well as text: Crea_Icono_PNG saves the icon of each flight beside the page.
// The flight's index ends each id, and is the same index that Rellena_Posiciones puts into its
// arrays.
std::string TPaginaAnimacion::Sprites(const TStringNomFitx& page) const {
    std::ostringstream out;
    for (size_t i = 0; i < flights_.size(); i++) {
        const std::pair<const char*, std::string> pictures[] = {
            {"sprite", Address(Crea_Icono_PNG(flights_[i].icon, page))},
            {"nodesp", "nod.gif"},
            {"aterr", "att.gif"}};
        out << "   <!-- //track specific pilot " << i << " -->\n";
        for (const auto& [name, file] : pictures)
            out << "        <img id=\"" << name << i << "\"  class=\"" << name << "\" src=\"" << file
                << "\" height=\"32\" width=\"37\" alt=\"\">\n";
        out << "        <div id=\"tooltip" << i << "\" class=\"tooltip\"> " << Escaped(flights_[i].pilot)
            << " </div>\n";
    }
    return out.str();
}

// The values must be finished JavaScript: times in milliseconds, so an interval of 10 becomes
// 10000, and the language with its quotes.
std::string TPaginaAnimacion::TrackVariables() const {
    const std::pair<const char*, std::string> variables[] = {
        {"iMillisecondsFirstSample", (DString() << start_ * 1000).c_str()},
        {"iMillisecondsBetweenSamples", std::to_string(interval_ * 1000)},
        {"iSamplesPerTrack", std::to_string(samples_)},
        {"iTracks", std::to_string(flights_.size())},
        {"bHasClock", hasClock_ ? "true" : "false"},
        {"sLanguage", std::string("\"") + TIdiomaDef::NomCurtIdioma2(TIdiomaDef::Idioma()) + "\""}};
    std::string text;
    for (const auto& [name, value] : variables)
        text += "var " + (name + (" = " + value)) + ";           // track specific\n";
    return text;
}

// The first element is where the flight begins, the last one -1. Its landing has a sample of its own.
std::string TPaginaAnimacion::Rellena_Posiciones(size_t flight) const {
    const std::vector<TPuntAnimacioWeb>& points = flights_[flight].points;
    const double landing = points.empty() ? 0 : points.back().time;
    std::vector<TPointIG> pixels{{-1, -1}};
    for (int k = 0; k < samples_; k++) {
        const double time = TimeOfSample(k);
        // A flight that ends between two samples would vanish before reaching its last point. If
        // it lands at 25 s and the samples are at 20, 30 and 40, the one at 30 takes the position
        // of 25, and the one at 40 is (-1, -1).
        const bool landed = k > 0 && time > landing && TimeOfSample(k - 1) < landing;
        pixels.push_back(flights_[flight].Calcula_Posicion_Tiempo(landed ? landing : time));
        // Repeats until a sample lies within the flight, so element 0 takes the first position
        // found.
        if (pixels[0].x == -1) pixels[0] = pixels.back();
    }
    const std::string index = "[" + std::to_string(flight) + "] = ";
    std::string xs = "x" + index + "new Array (", ys = "y" + index + "new Array (";
    for (const TPointIG& p : pixels) {
        xs += std::to_string(p.x) + ",";
        ys += std::to_string(p.y) + ",";
    }
    // With the element in front and the closing -1, each array has `samples_` + 2 elements.
    return xs + "-1);\n" + ys + "-1);\n" + "despX" + index + "8;\n" + "despY" + index + "4;\n";
}

bool TPaginaAnimacion::Create(const TStringNomFitx& page, DString& error) {
    TFicheroZKV shipped;
    // The template is opened before anything is written, so a missing one leaves no files behind.
    if (!shipped.Abre(Shipped("replay.html"), TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, &error))
        return false;
    DString pattern;
    shipped.Lee_Todo_Str(pattern);
    // The result isn't needed: without a usable duration there are no samples, and the page is
    // still written, with arrays that hold no positions.
    Calcula_Tiempos_IniFin();
    std::string positions;
    for (size_t i = 0; i < flights_.size(); i++) positions += Rellena_Posiciones(i);
    const auto& words = PtrIdiomaDef->Vuelos;
    const std::string text =
        Filled(pattern.View(), {{"picture", Address(picture_)},
                                {"sprites", Sprites(page)},
                                {"variables", TrackVariables()},
                                {"positions", positions},
                                {"loading", Escaped(words[22620])},  // "Loading data, please wait ..."
                                {"toStart", Escaped(words[22621])},  // "Move to start"
                                {"rewind", Escaped(words[22622])},   // "Rewind"
                                {"forward", Escaped(words[22623])},  // "Forward"
                                {"toEnd", Escaped(words[22624])},    // "Move to end"
                                {"start", Escaped(words[22625])},    // "Start animation"
                                {"pause", Escaped(words[22626])},    // "Pause animation"
                                {"stop", Escaped(words[22627])},     // "Stop animation"
                                {"loop", Escaped(words[22628])},     // "Set loop mode"
                                {"once", Escaped(words[22629])},     // "Set normal mode"
                                {"speed", Escaped(words[22630])},    // "Speed:"
                                {"time", Escaped(words[22631])}});   // "Time:"
    // The page is saved first, and the copying stops at the first file that fails, whose message
    // is then in `error`. What has been written by then stays.
    return SaveBytes(page, text, error) && std::ranges::all_of(kSupportFiles, [&](const char* name) {
               return Copia_Archivo(name, page, error);
           });
}
