// OpenAir: airspaces with their classes, limits and outlines of points, arcs and circles.
#include <algorithm>

#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/TrackPoints.h"
#include "formats/zones/ZoneFiles.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

// clang-format off
enum Layer : int {
    // ClassA to ClassD are consecutive, 10031 to 10034. SetFloor tests them as a range, so a layer
    // put between them would be treated as one of these classes.
    NoLayer = 0, ControlZones = 10010, Restricted = 10020, ClassA = 10031, ClassB, ClassC, ClassD,
    NearTheGround = 10040, Danger = 10050, Prohibited = 10060
};
// clang-format on

struct AirspaceClass {
    std::string_view code;
    const char* name;
    Layer layer;
};

// The code must match in full. NoLayer gives the airspace a name but leaves its layer alone.
constexpr AirspaceClass kClasses[] = {
    {"R", "restricted", Restricted}, {"Q", "danger", Danger},
    {"P", "prohibited", Prohibited}, {"A", "Class A", ClassA},
    {"B", "Class B", ClassB},        {"C", "Class C", ClassC},
    {"D", "Class D", ClassD},        {"GP", "glider prohibited", NoLayer},
    {"CTR", "CTR", ControlZones},    {"W", "Wave Window", NoLayer},
};

// The floor limit is 555 feet, about 169 m: a floor at 500 ft counts as low, one at 600 ft
// doesn't.
constexpr double kMetresPerMile = 1852, kUnlimited = 20000, kLowFloor = 555 * kMetresPerFoot;
constexpr double kFinestScale = 500;  // pixels per metre
constexpr float kOpacity = 0.5f;

// "FL95", "2500ft MSL", "800 m", "GND", "UNL": in metres.
double LimitOf(std::string_view text) {
    // Feet are the rule: "FL95" is 9500 ft or 2895.6 m, and "2500ft MSL" is 762 m. Only a unit
    // that begins with M means metres, except MSL, which names the reference level and not a unit.
    DString capitals = ToText(text);
    capitals.A_Mayusculas();
    // From here on `text` looks into `capitals`, which has to live until the return.
    text = capitals.View();
    if (text.starts_with("UNL")) return kUnlimited;
    if (text.starts_with("FL")) return ParseReal(text.substr(2)) * 100 * kMetresPerFoot;
    const std::string_view unit = From(text, text.find_first_not_of("0123456789.+- "));
    const bool metres = unit.starts_with('M') && !unit.starts_with("MSL");
    return ParseReal(text) * (metres ? 1 : kMetresPerFoot);
}

// Takes "41:30:15 N" off the front.
bool TakeAngle(std::string_view& text, std::string_view hemispheres, double& degrees) {
    // The first character that can't belong to the number must be one of the two hemisphere
    // letters. On failure `text` and `degrees` stay as they were.
    const size_t letter = text.find_first_not_of("0123456789:. \t");
    std::string_view parts[3];
    if (letter == text.npos || hemispheres.find(text[letter]) == text.npos) return false;
    if (SplitFields(text.substr(0, letter), ':', parts) < 2) return false;
    // 41:30:15 gives 41 + 0.5 + 0.004167 = 41.504167. Two parts are enough, so the minutes can
    // have decimals in place of seconds.
    degrees = ParseInt(parts[0]) + ParseReal(parts[1]) / 60 + ParseReal(parts[2]) / 3600;
    // The second letter, S or W, is the negative one. Taking the sign from it also works for
    // 0:30:00 W, which is -0.5.
    if (text[letter] == hemispheres[1]) degrees = -degrees;
    // Leaves the rest for the next call, which reads the longitude behind the latitude.
    text.remove_prefix(letter + 1);
    return true;
}

// Builds one airspace at a time: "AC" starts it and the later commands change it until the next
// "AC". The centre and direction set by "V" are kept for the arcs that follow.
class OpenAirReader {
public:
    explicit OpenAirReader(TCjtoPolilineasCoords& features) : features_(features) {}

    void ReadLine(std::string_view line) {
        // Comments begin with "*" or ";" and are cut off first.
        line = Trimmed(line.substr(0, line.find_first_of("*;")));
        const std::string_view command = line.substr(0, 2), argument = Trimmed(From(line, 2));
        if (command == "AC") return Start(argument);
        // Stands before the test for an airspace, so a centre can be set ahead of the first one.
        // The blank is part of the command because commands are two characters long.
        if (command == "V ") return SetVariable(argument);
        if (!airspace_) return;
        if (command == "AY" && !airspace_->nombre.strlen()) SetClass(argument);  // of one without a class
        if (command == "AN") AddToName(argument);
        // The limit goes into the attributes as metres, and the line as it was written goes into
        // the name.
        if (command == "AH" && !argument.empty()) SetCeiling(LimitOf(argument)), AddToName(line);
        if (command == "AL") SetFloor(LimitOf(argument)), AddToName(line);
        if (command == "SB") SetFill(argument);
        if (command.starts_with('D')) AddOutline(command, argument);
    }

    // Files may leave out the side that leads back to the first point. An airway stays open.
    void CloseOutline() {
        if (!airspace_ || airway_ || airspace_->tipo != POLIL__LINEA) return;
        const std::span<const TPuntoCoord> outline = airspace_->Vertices();
        // Two points make only a line, so nothing is closed below three. The first point is copied
        // because the span looks into the same vertices that are being extended.
        if (outline.size() > 2 && outline.front() != outline.back())
            airspace_->AddVertex(TPuntoCoord(outline.front()));
    }

private:
    bool Lee_Coord_OpenAir(std::string_view text, TPuntoCoord& position) const {
        double latitude = 0, longitude = 0;
        return TakeAngle(text, "NS", latitude) && TakeAngle(text, "EW", longitude) &&
               ImportPosition(shift_, longitude, latitude, position) && position.Rellenado();
    }

    // Closes the airspace before this one, for the format has no command that ends it. Arcs run
    // clockwise again until a "V D=" says otherwise.
    void Start(std::string_view code) {
        CloseOutline();
        airspace_ = &features_.NewFeature();
        airway_ = false;
        clockwise_ = true;
        SetClass(code);
    }

    // An unknown code changes nothing, so the name stays empty and a later "AY" can still give the
    // class.
    void SetClass(std::string_view code) {
        const auto known = std::ranges::find(kClasses, code, &AirspaceClass::code);
        if (known == std::end(kClasses)) return;
        airspace_->nombre = known->name;
        if (known->layer != NoLayer) airspace_->capa_id = known->layer;
    }

    void SetVariable(std::string_view assignment) {
        std::string_view sides[2];
        if (SplitFields(assignment, '=', sides) < 2) return;
        if (Trimmed(sides[0]) == "D") clockwise_ = Trimmed(sides[1]).starts_with('+');
        // A centre that can't be read is cleared, so that arcs are left out instead of being drawn
        // round the previous one.
        if (Trimmed(sides[0]) == "X" && !Lee_Coord_OpenAir(sides[1], centre_)) centre_ = TPuntoCoord();
    }

    void AddToName(std::string_view text) {
        airspace_->nombre.AddCommaSical(" ");
        airspace_->nombre.Texto() << ToText(text);
    }

    void SetCeiling(double metres) { airspace_->Act_AttrLines().altura_techo = float(metres); }

    void SetFloor(double metres) {
        airspace_->Act_AttrLines().altura = float(metres);
        // Classes A to D that begin near the ground move to a layer of their own; restricted areas
        // and the rest keep theirs. The class must be known by now, so "AL" has to follow it.
        if (metres < kLowFloor && airspace_->capa_id >= ClassA && airspace_->capa_id <= ClassD)
            airspace_->capa_id = NearTheGround;
    }

    void SetFill(std::string_view colour) {
        std::string_view parts[3];
        if (SplitFields(colour, ',', parts) < 3) return;
        TAttrLines& style = airspace_->Act_AttrLines();
        style.color = TColoresIG::Black;
        style.color_relleno = TColorIG(ParseInt(parts[0]), ParseInt(parts[1]), ParseInt(parts[2]));
        // A negative first number, as in -1,-1,-1, means no fill. The airspace is then a line,
        // which CloseOutline still closes.
        airspace_->tipo = ParseInt(parts[0]) < 0 ? POLIL__LINEA : POLIL__POLIGONO;
    }

    void AddOutline(std::string_view command, std::string_view argument) {
        std::string_view parts[3];
        const size_t count = SplitFields(argument, ',', parts);
        TPuntoCoord from, to;
        // Once one "DY" is met, the outline stays open to the end of the airspace.
        airway_ |= command == "DY";
        if ((command == "DP" || command == "DY") && Lee_Coord_OpenAir(argument, from))
            airspace_->AddVertex(from);
        // Points are done by now. Circles and arcs need a centre and are skipped without one.
        if (!centre_.Rellenado()) return;
        // Radii are in nautical miles: 5 gives 9260 m. "DB" has points here and makes no use of
        // it.
        const double radius = ParseReal(parts[0]) * kMetresPerMile;
        if (command == "DC") airspace_->Anyade_Arco(centre_, true, radius, 0, 0);
        if (command == "DA" && count == 3)
            airspace_->Anyade_Arco(centre_, clockwise_, radius, ParseReal(parts[1]), ParseReal(parts[2]));
        if (command == "DB" && Lee_Coord_OpenAir(parts[0], from) && Lee_Coord_OpenAir(parts[1], to))
            airspace_->Anyade_Arco(centre_, clockwise_, from, to);
    }

    TCjtoPolilineasCoords& features_;
    const DatumShift shift_{kWgs84, kInternalDatum};
    TPolilineaCoords* airspace_ = nullptr;
    TPuntoCoord centre_;
    bool clockwise_ = true, airway_ = false;
};

// A layer without a fill takes that of its first filled airspace.
void AddLayers(TCjtoPolilineasCoords& features) {
    features.capas.Anyade(NearTheGround, true, 0, &TColoresIG::LtRed, &TColoresIG::LtRed, kOpacity);
    // Null colours leave these layers without a fill, for the last loop to find.
    for (const Layer layer : {Restricted, ControlZones, ClassA, ClassB, ClassC, ClassD, Danger, Prohibited})
        features.capas.Anyade(layer, true, 0, nullptr, nullptr, kOpacity);
    constexpr int kOfOtherClasses = 0;
    for (int i = 0; i < features.Numero(); i++)
        if (features[i].capa_id == kOfOtherClasses && !features.capas.Busca(kOfOtherClasses))
            features.capas.AddLayer(kOfOtherClasses).nombre =
                PtrIdiomaDef->DudazUZI[24304];  // "Other airspace"
    for (int i = 0; i < features.Numero(); i++) {
        const TAttrLines* style = features[i].attr_lines.get();
        TCapaPolilineas* layer = style ? features.capas.Busca(features[i].capa_id) : nullptr;
        // Once a layer has its fill the test fails for later airspaces, so the first one decides.
        // A black fill is passed over.
        if (layer && !TAttrLines::IsSet(layer->attr_dia.color_relleno) &&
            style->color_relleno != TColoresIG::Black)
            layer->attr_dia.color_relleno = style->color_relleno;
    }
}

}  // namespace

bool Lee_OpenAir(TCjtoPolilineasCoords& features, ZoneHeader& header, const TStringNomFitx& name,
                 DString& error, bool headerOnly, TMonitorProc* monitor) {
    if (headerOnly) return true;
    TFicheroZKV file;
    if (!file.Abre(name, kReadText, &error, monitor)) return false;
    LineReader lines(file, monitor);
    OpenAirReader reader(features);
    while (lines.Next()) reader.ReadLine(lines.Text().View());
    // The last airspace has no "AC" behind it that would close it.
    reader.CloseOutline();
    if (lines.Cancelled()) return FailAsCancelled(error);

    AddLayers(features);
    ArrangeInDegrees(features, monitor);
    header.projection = PROY_Mercator;  // degrees would stretch it
    header.airspaces = true;
    // The scale is in pixels per metre and is turned round: 0.002 becomes 500 metres per pixel.
    // Without a positive scale none is imposed.
    if (const double scale = features.Calcula_Escala(); scale > 0)
        header.metresPerPixel = 1 / std::min(scale, kFinestScale);
    return true;
}

void ArrangeInDegrees(TCjtoPolilineasCoords& features, TMonitorProc* monitor) {
    TProyeccion degrees;
    degrees.Set_Proyeccion(PROY_LatLon);
    features.Crea_Rects(monitor);
    features.Calcula_Puntos_Proy(static_cast<unsigned short>(degrees.GetHandle()));
}
