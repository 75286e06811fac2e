/*
 * Sorts road pieces into towns and named points into places, then turns the finished tree of areas
 * into a compiled index that the object adopts as its own. Pieces first wait in a buffer, and
 * HandOverStreets passes them to their towns in batches. Compiling happens once: it empties that
 * buffer, builds the bytes, keeps the names of the countries and then puts an empty tree in place
 * of the full one, so areas and streets must be in before it. Places live apart from the tree and
 * become bytes only in Guarda_Fitx_POIs.
 */
#include "base/TCodePageHelper.h"
#include "base/TMonitorProc.h"
#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "geocoding/builder/BuilderState.h"
#include "geocoding/index/SearchText.h"
#include "maps/element/TMapa.h"
#include "vectormaps/TMapaVectorial.h"
#include "vectormaps/fast/MpvfFormat.h"

using namespace addressindex;
using Creator = TIndiceGeoCodesMPVFCreator;

namespace {

// Used when the town or the piece has no rectangle to measure from.
constexpr double kUnknownDistance = 10000;  // of a postcode from the centre of its area
// Categories in this range take exactly four hexadecimal digits, as PlaceCollection writes them.
constexpr int kLowestCategory = 0x1000, kHighestCategory = 0xFFFF;

// Climbs from a district to its town. An area above town level comes back as it is; null and the
// root give null.
TAreaAdmin_CRT* TownOf(TAreaAdmin_CRT* area) {
    while (area && area->level > CityLevel) area = area->parent;
    return area && area->parent ? area : nullptr;
}

void CollectNames(const TAreaAdmin_CRT& area, int codepage, std::set<std::string>& names) {
    names.insert(Normalised(area.name.View(), codepage));
    for (const TAreaAdmin_CRT& child : area.children) CollectNames(child, codepage, names);
}

void AddAddition(DString& name, const DString& addition) {
    if (addition.strlen()) name << ' ' << addition;
}

}  // namespace

StreetPiece::StreetPiece(const TPolilineaCoords& road, int segmentId, int startNode)
    : segment{segmentId, startNode} {
    road.ExtraePrefixNomSuffix(prefix, name, suffix);
    for (DString* text : {&prefix, &name, &suffix}) {
        // What follows the first bar is dropped before the spaces are trimmed.
        if (const int details = text->strchr('|'); details >= 0) *text = text->SubString(0, details);
        text->Saca_Espacios_AntesDespues();
    }
    for (const TPuntoCoord& vertex : road.Vertices()) extent.Incrementa(vertex);
    // Without routing information the piece has no postcodes and its sides keep their defaults.
    if (const TExtRoutingInfo* info = road.ext_routing.get()) {
        segment.sides = {{{info->left_start_adress, info->left_end_adress},
                          {info->right_start_adress, info->right_end_adress}}};
        firstPostcode = info->left_postcode, secondPostcode = info->right_postcode;
    }
}

Creator::TIndiceGeoCodesMPVFCreator(TRedMapa* roads, int sourceCodepage, int codepage, const char* mapName,
                                    unsigned flags, const char* excludedCountries)
    : TIndiceGeoCodesMPVF(roads, codepage, mapName),
      sourceCodepage_(sourceCodepage),
      root_(std::make_unique<TAreaAdmin_CRT>()),
      state_(std::make_unique<State>()) {
    state_->flags = flags;
    VectorS<DString> names;
    // Converted first, so that the set holds the names in the index's own code page.
    InIndexPage(excludedCountries).Separa_En_Palabras_SinEspacios(",", names);
    for (const DString& name : names) state_->excludedCountries.insert(name.c_str());
}

Creator::~TIndiceGeoCodesMPVFCreator() = default;

int Creator::GetVersion(int mapVersion) {
    constexpr int kLastPlannedMap = 35;
    if (mapVersion < mpvf::WithIds || mapVersion > kLastPlannedMap) return WithSuffixes;
    // Index versions advance in step with map versions: a map two versions after WithIds gets
    // WithPostcodes + 2, unless Newest is lower. Maps outside the known range get WithSuffixes.
    return std::min<int>(WithPostcodes + mapVersion - mpvf::WithIds, Newest);
}

// The letters are read when the index is compiled, so a later call has no effect on it.
void Creator::SetKeyboard(const char* letters) { state_->keyboard = DUString(letters).c_str(); }

DString Creator::InIndexPage(const DString& text) const {
    DString converted = text;
    converted.ChangeCodepage(Codepage());
    return converted;
}

// ---- Streets

int16_t Creator::State::TypeList::FindOrAddType(std::string_view text) {
    // The number of a text is its place in texts, so the list must never be reordered. The 32768th
    // different text throws.
    const auto [known, isNew] = numbers_.try_emplace(std::string(text), int16_t(texts.size()));
    if (isNew) texts.emplace_back(text);
    if (texts.size() > INT16_MAX) throw std::runtime_error("A map may not have more than 32767 street types");
    return known->second;
}

bool Creator::Anyade_Tramo(const StreetPiece& piece, long long firstArea, long long secondArea, bool byId) {
    const auto find = [&](long long id) {
        return byId ? Busca_Area_Id64_f9(id, DeepestLevel) : Busca_Area_Id(DString() << int32_t(id));
    };
    TAreaAdmin_CRT* first = find(firstArea);
    // Equal ids are looked up once, and an unknown second area is left for AddToTowns to replace
    // with the first.
    return AddToTowns(piece, first, firstArea == secondArea ? first : find(secondArea));
}

bool Creator::Anyade_Tramo(const StreetPiece& piece, const DString& townPath) {
    return AddToTowns(piece, root_->Busca_Area_Path_Hijos(townPath.View()), nullptr);
}

// Finds the town on each side, queues the piece and adds the postcodes to the towns at once. Only
// an unknown first area makes it fail, and then nothing has been queued.
bool Creator::AddToTowns(const StreetPiece& piece, TAreaAdmin_CRT* first, TAreaAdmin_CRT* second) {
    first = TownOf(first), second = TownOf(second);
    if (!first) return false;
    if (!second) second = first;

    // The boroughs of a great city are no towns: their names tell its streets apart.
    DString suffix = InIndexPage(piece.suffix);
    // Puts the city in place of its borough and adds the borough's name to the street's suffix,
    // unless it is the same as the city's.
    const auto toGreatCity = [&](TAreaAdmin_CRT* town, bool named) {
        if (!town->parent->IsNQExceptcionNQ()) return town;
        if (named && town->name != town->parent->name) suffix.AddCommaSical(" "), suffix << town->name;
        return town->parent;
    };
    // Taken before the boroughs are replaced. With two boroughs of one city the suffix gets both
    // names, though both sides then become the same town; with one borough its name is added only
    // once.
    const bool twoTowns = first != second;
    first = toGreatCity(first, true);
    second = toGreatCity(second, twoTowns);

    State& state = *state_;
    // The names of all waiting pieces share one string, each closed by a zero byte. A piece stores
    // the offset where its name starts, so the size must be read before the name is appended.
    state.waiting.push_back({first, state.waitingNames.size(),
                             state.prefixes.FindOrAddType(InIndexPage(piece.prefix).View()),
                             state.suffixes.FindOrAddType(suffix.View()), piece.segment, piece.extent});
    state.waitingNames.append(InIndexPage(piece.name).View()).push_back('\0');
    // The copy points to the same name and types. Without the flag the street belongs to the first
    // town alone, yet the second may still receive its postcode below.
    if (second != first && state.flags & StreetsInBothAreas) {
        state.waiting.push_back(state.waiting.back());
        state.waiting.back().town = second;
    }
    // Handing over at a fixed number bounds the memory that waiting pieces take.
    if (state.waiting.size() >= State::kMostWaiting) HandOverStreets();

    const auto addPostcode = [&](TAreaAdmin_CRT& town, const DString& postcode) {
        if (!postcode.strlen()) return;
        const bool placed = town.rect.Lleno() && piece.extent.Lleno();
        town.Anyade_Zip(InIndexPage(postcode),
                        placed ? Distancia(town.rect.Centro(), piece.extent.Centro()) : kUnknownDistance);
    };
    addPostcode(*first, piece.firstPostcode);
    if (second != first && piece.secondPostcode != piece.firstPostcode)
        addPostcode(*second, piece.secondPostcode);
    return true;
}

void Creator::HandOverStreets() {
    State& state = *state_;
    std::vector<std::pair<TAreaAdmin_CRT*, size_t>> order;  // in a town, that of their arrival
    order.reserve(state.waiting.size());
    // The index is the second sort key, so pieces of one town keep the order in which they came.
    // That matters because Anyade_Tramo keeps a piece without numbers only if it is the street's
    // first. The order between towns follows their addresses and changes nothing, as each town
    // gets only its own pieces.
    for (const State::WaitingPiece& piece : state.waiting) order.emplace_back(piece.town, order.size());
    std::ranges::sort(order);
    for (const auto& [town, i] : order) {
        const State::WaitingPiece& piece = state.waiting[i];
        town->Anyade_Tramo({&state.waitingNames[piece.name], piece.prefix, piece.suffix}, piece.segment,
                           piece.extent);
    }
    state.waiting.clear(), state.waitingNames.clear();
}

// ---- Places

void Creator::AddPOI(const DString& name, int category, const TPuntoCoord& position) {
    const DString label = InIndexPage(name);
    // Only the part before a bar counts, and a name that is empty once normalised adds no place.
    std::string shown = Normalised(label.View().substr(0, label.View().find('|')), Codepage());
    if (!shown.empty()) state_->places.AddPOI(std::move(shown), category, position);
}

// Needs the tree of areas, so it must run before compiling: with an empty tree no settlement would
// be recognised as a known town.
void Creator::AddPOIs(TMapa& map, TMonitorProc& monitor, bool byLayer) {
    const TMapaVectorial* vectors = map.GetMapaVectorialEd();
    if (!vectors) return;
    std::set<std::string> towns;  // are found as such
    CollectNames(*root_, Codepage(), towns);
    // "Building the index of places"
    monitor.Detail = PtrIdiomaDef->DudazUZI[24286];
    monitor.Start(vectors->Numero());
    for (const TPolilineaCoords& feature : vectors->features.lineas) {
        monitor.Incre();
        if (feature.tipo != POLIL__PUNTO || !feature.nombre.strlen() || feature.Vertices().empty()) continue;
        if (byLayer && (feature.capa_id < kLowestCategory || feature.capa_id > kHighestCategory))
            throw std::runtime_error("POI con capa incorrecta. 0x1000 <= layerid <= 0x4000 " +
                                     std::to_string(feature.capa_id));
        // Both names are normalised in the same code page, so they compare as searches see them. A
        // settlement that no area is named after stays in as a place.
        if (IsSettlement(feature.capa_id) &&
            towns.contains(Normalised(InIndexPage(feature.nombre).View(), Codepage())))
            continue;
        // A point's last vertex gives its position.
        AddPOI(feature.nombre, byLayer ? feature.capa_id : -1, feature.Vertices().back());
    }
    monitor.Detail = "";
}

// ---- Compiling and writing

bool Creator::Crea_Estructura_Compilada(DString& error, int indexVersion) {
    if (indexVersion > Newest) return error << "err2 " << indexVersion << ',' << int(Newest), false;
    // A second call succeeds without doing anything, even if it asks for another version.
    if (state_->compiled) return true;
    // Pieces still in the buffer would be missing from the index otherwise.
    HandOverStreets();
    version = indexVersion > 0 ? indexVersion : Usual;
    const DString addition = InIndexPage(countryNameAddition);
    for (TAreaAdmin_CRT& country : root_->children) {
        if (country.level != CountryLevel || !country.name.strlen()) continue;
        AddAddition(country.name, addition);
        // Countries are copied because the tree is dropped below. The addition changes a country's
        // own name in the tree too, but its other names only in this copy.
        LocalizedNameList& names =
            state_->countries.emplace_back(LocalizedNameList{{country.name, country.language}});
        for (const LocalizedName& other : country.otherNames)
            AddAddition(names.emplace_back(other).name, addition);
    }
    // The input refers to the tree and the lists rather than copying them, so the tree may be
    // replaced only after this call.
    Adopt(CompileIndex({*root_, version, Codepage(), bool(state_->flags & PostcodesAsNames),
                        state_->prefixes.texts, state_->suffixes.texts, state_->keyboard},
                       state_->figures));
    state_->compiled = true;
    // The lookups are emptied along with the tree they serve.
    state_->byId = state_->byOtherId = state_->byIdEnd = {};
    state_->byCode = {};
    state_->waiting = {}, state_->waitingNames = {};
    root_ = std::make_unique<TAreaAdmin_CRT>();
    return true;
}

void Creator::CompileOnce() {
    // Uses the version set so far and turns a refusal into an exception, for callers that have no
    // error text to fill.
    if (DString error; !Crea_Estructura_Compilada(error, version)) throw std::runtime_error(error.c_str());
}

std::vector<LocalizedNameList> Creator::Countries() {
    CompileOnce();
    return state_->countries;
}

void Creator::Guarda_Fitx(TFicheroZKV& file, const FuncStats& stats) {
    CompileOnce();
    TIndiceGeoCodesMPVF::Guarda_Fitx(file);
    // The sizes were noted while compiling, in the order of the file.
    for (const auto& [name, bytes] : state_->figures.parts)
        if (stats) stats(name, 0, 0, bytes);
}

void Creator::Guarda_Fitx_POIs(TFicheroZKV& file, const TRectCoord& rect, const FuncStats& stats) {
    TRectCoordi corners;
    corners.Importa_RectCoord(rect);
    PlaceCollection::Section section;
    try {
        // The records' offsets are computed from the file's current position, so nothing may be
        // written between this and the loop below. Items are packed only if the index version is
        // at least WithPackedItems, so the version must be settled by now.
        section = state_->places.Serialize(file.PosActual64(), corners, version >= WithPackedItems);
    } catch (const std::exception& failure) {
        throw std::runtime_error(std::string("Error al generar el índice de POIs: ") + failure.what());
    }
    // The order must be that of Serialize, which places the records right after the head and the
    // tree right after the records.
    for (const auto& [name, bytes] :
         {std::pair{"Head", &section.head}, {"POIs", &section.records}, {"Index", &section.tree}}) {
        file.PonTokenBin(bytes->data(), std::ssize(*bytes));
        if (stats) stats(name, 0, 0, int(bytes->size()));
    }
    state_->figures.placesSize = std::ssize(section.head) + std::ssize(section.records);
    state_->figures.placeTreeSize = std::ssize(section.tree);
}

// Figures of the index stay zero until it is compiled, and the sizes of the places until
// Guarda_Fitx_POIs has run. The number of places counts each point added, including those that a
// rectangle later leaves out.
void Creator::GetStats(DString& text) const {
    const IndexFigures& f = state_->figures;
    const std::pair<const char*, long long> lines[] = {
        {"memused", f.tableSize},
        {"memdisk", f.size},
        {"numero_areas", f.areas},
        {"tamany_str_nom_areas", f.namesSize},
        {"numero_calles", f.streets},
        {"numero_grupos", f.groups},
        {"numero_prefixes", std::ssize(state_->prefixes.texts)},
        {"numero_suffixes", std::ssize(state_->suffixes.texts)},
        {"tamany_carrers", f.streetsSize},
        {"tamany_POI_data", f.placesSize},
        {"tamany_POI_idx", f.placeTreeSize},
        {"numero POI", state_->places.points},
        {"tamany_Area_idx", f.areaTreeSize}};
    for (const auto& [label, value] : lines) text << DString().Dsprintf("  %-20s:%lld\r\n", label, value);
}
