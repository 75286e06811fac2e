/*
 * Turns the sections of the text into a flat list of areas that point to their parents by id. The
 * constructor skips to the first section; GetAdminAreas then fetches one section after another as
 * keys and values and passes each to the reader for its header. line_ always holds the next line
 * not yet used, and an empty one means the end of the file. maps_ goes up with each [IMG ID] and
 * enters into every id, so that section has to come before the areas of its map.
 */
#include "geocoding/sources/TMpReader.h"

#include "base/TCodePageHelper.h"
#include "base/TMonitorProc.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TRectCoord.h"
#include "polylines/feature/TPolilineaCoords.h"

using namespace addressindex;

namespace {

constexpr int kLongestLine = 10'000'000, kMostMaps = 255, kMapShift = 18, kEightBitPage = 1;
constexpr float kCityRadius = 10000;  // metres around a city that has only one point

// The number behind the prefix; empty when the key doesn't begin so.
std::optional<int> NumberOf(const DString& key, std::string_view prefix) {
    // Case is ignored. "Region12" with prefix "Region" gives 12. A key without digits behind the
    // prefix gives 0, not empty, which lets NextSection recognise any line that begins with
    // "[END".
    if (key.strlen() < std::ssize(prefix) || Dstrncmpi(key, prefix.data(), int(prefix.size()))) return {};
    return key.SubString(int(prefix.size())).atoi();
}

// "(lat,lon),(lat,lon,alt)"
void AddPoints(const DString& list, TPolilineaCoords& outline) {
    // Each piece still has its opening bracket and perhaps a comma in front, so these separate the
    // values too. The list has latitude first, while TPuntoGrados is given longitude first.
    const TPalabrasStr points(list, ")");
    for (int i = 0; i < points.Numero; i++) {
        DString point = points[i];
        if (const TPalabrasStr values(point, "(, "); values.Numero >= 2)
            if (const TPuntoCoord place(
                    TPuntoGrados(Datof(values[1]), Datof(values[0]), float(Datof(values[2]))));
                place.Rellenado())
                outline.AddVertex(place);
    }
}

}  // namespace

// A region or city is a name and the number of its parent, on two lines whose keys end in the same number.
struct TMpReader::RecordForm {
    const char *nameKey, *parentKey;
    AreaType type, parentType;
    int level;
};

TMpReader::TMpReader(const TStringNomFitx& name, int codepage, TMonitorProc& monitor)
    : monitor_(monitor), codepageGiven_(codepage) {
    monitor.Process = PtrIdiomaDef->Mapas[250];  // "Reading the vector map"
    if (!file_.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text))
        throw std::runtime_error((DString("Error reading file ") << name).c_str());
    // A code page found on opening wins over the given one, and that over the default. ReadImgId
    // may still change it, but only if none was given.
    if (!file_.Codepage) file_.Codepage = codepage ? codepage : kEightBitPage;
    monitor.Start(file_.FileSize());
    do file_.get_linea(line_, kLongestLine);
    while (line_.strlen() && !line_.View().starts_with('['));
}

// The number fills the low 16 bits, the type the next two, and the count of maps the rest. City 5
// of map 1 is 262144 + 131072 + 5 = 393221. A larger number would run into the type, hence the
// check.
int TMpReader::GetNodeId(int number, AreaType type, int maps) {
    if (number < 0 || number > UINT16_MAX) throw std::runtime_error("Invalid region Id");
    return maps << kMapShift | type | number;
}

bool TMpReader::GetAdminAreas(std::vector<Area>& areas) {
    monitor_.Detail = PtrIdiomaDef->Fendrilo[15];  // "Reading the areas"
    Lines lines;
    for (DString header; NextSection(lines, header);) {
        if (header == "[Countries]") ReadCountries(lines);
        if (header == "[Regions]") ReadRecords(lines, {"Region", "CountryIdx", Region, Country, RegionLevel});
        if (header == "[Cities]") ReadRecords(lines, {"City", "RegionIdx", City, Region, CityLevel});
        if (header == "[POI]" || header == "[RGN20]") ReadCitiePOI(lines, header == "[RGN20]");
        if (header == "[IMG ID]") ReadImgId(lines);
    }
    // The areas read before an error are handed over too. areas_ is given away, so this works once
    // for each reader.
    areas = std::move(areas_);
    return !error.strlen();
}

// Starts with the header in line_ and leaves the line behind the end mark there. The end of the
// file between sections returns false without an error; inside a section it is an error.
bool TMpReader::NextSection(Lines& lines, DString& header) {
    if (!line_.strlen()) return false;
    if (!line_.View().starts_with('[')) return error << "Error: Line with not [", false;
    header = line_;
    lines.clear();
    while (file_.get_linea(line_, kLongestLine), !line_.View().starts_with('[')) {
        if (!line_.strlen()) return error << "EOF not expected", false;
        // Lines that assign nothing are passed over.
        if (DString key, value; line_.Separa_Por_Asignacion(key, value))
            lines.emplace_back(std::move(key), std::move(value));
    }
    if (!NumberOf(line_, "[END")) return error << "[END] expected in block " << header, false;
    file_.get_linea(line_, kLongestLine);
    const int position = file_.PosActual();
    // The monitor gets the bytes since the last report, not the position itself.
    monitor_.Incre(position - std::exchange(reported_, position));
    return true;
}

void TMpReader::ReadImgId(const Lines& lines) {
    if (++maps_ > kMostMaps) throw std::runtime_error("Too much prefixes");
    // A code page found here applies to lines read from now on; this section and the header of the
    // next are already in memory.
    for (const auto& [key, value] : lines)
        if (!codepageGiven_ && !key.Strcmpi("CodePage") && value.atoi() > 0 &&
            TCodePageHelper::AbreCodepage(value.atoi()))
            file_.Codepage = value.atoi();
}

void TMpReader::Name(Area& area, int id, int level, const DString& label) const {
    area.id = id, area.code = id, area.level = level;
    // The name ends before the first "[" or "~": "Springfield~[0x1e]IL" becomes "Springfield".
    // Without either, find_first_of gives the largest size_t, and the minimum is the whole length.
    area.name = DString(label, int(std::min<size_t>(label.View().find_first_of("[~"), label.strlen())));
    area.name.Saca_Espacios_AntesDespues();
}

void TMpReader::Add(const Area& area) {
    if (area.level == RootLevel) return;  // it has had no name
    // If an id comes twice, both areas are listed, but points go to the first.
    byId_.try_emplace(area.id, areas_.size());
    areas_.push_back(area);
}

void TMpReader::ReadCountries(const Lines& lines) {
    for (const auto& [key, value] : lines)
        if (const auto number = NumberOf(key, "Country")) {
            Area country;
            Name(country, GetNodeId(*number, Country, maps_), CountryLevel, value);
            Add(country);
        }
}

// A record that names no parent has that of the one before it.
void TMpReader::ReadRecords(const Lines& lines, const RecordForm& form) {
    Area pending;
    std::optional<int> previous;
    for (const auto& [key, value] : lines) {
        const auto named = NumberOf(key, form.nameKey),
                   number = named ? named : NumberOf(key, form.parentKey);
        if (!number) continue;
        // A change of number ends a record, so its two lines may come in either order. Region1,
        // CountryIdx1, Region2 adds region 1 on reaching Region2.
        if (previous && previous != number) Add(pending);
        previous = number;
        if (named)
            Name(pending, GetNodeId(*number, form.type, maps_), form.level, value);
        else
            pending.parentId = GetNodeId(value.atoi(), form.parentType, maps_);
    }
    // The last record has no successor to trigger its adding. In a section without records,
    // pending is nameless and Add drops it.
    Add(pending);
}

void TMpReader::ReadCitiePOI(const Lines& lines, bool isCity) {
    // Stays at the end unless CityIdx names a city read earlier, so [Cities] must precede the
    // points.
    auto known = byId_.end();
    DString points;
    for (const auto& [key, value] : lines) {
        if (key == "City") isCity = value == "Y" || value == "y";
        if (key == "CityIdx") known = byId_.find(GetNodeId(value.atoi(), City, maps_));
        if (key == "Data0") points = value;
    }
    if (!isCity || known == byId_.end()) return;
    Area& city = areas_[known->second];
    // Points add to those from earlier entries, so a city may gather its outline from several
    // sections.
    TPolilineaCoords outline = city.outline ? *city.outline : TPolilineaCoords();
    AddPoints(points, outline);
    city.SetOutline(outline);
    // A single point spans no area, so its rectangle is widened by 10000 metres. With more points
    // the one from SetOutline stays.
    if (outline.Vertices().size() != 1) return;
    TRectCoord around(outline.Vertices()[0], outline.Vertices()[0]);
    around.Expandete(kCityRadius);
    city.rect.Importa_RectCoord(around);
}
