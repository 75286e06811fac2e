/*
 * Gathers the options of one map-making job from three key files and derives the map's name,
 * levels and format versions from them. LeeVersionIni comes first and sets maps_path and
 * config_path; LeeConfigData builds the source and format folders on those, and LeeMapConfig reads
 * from that format folder. A later file may replace a text or number, while option bits and layer
 * lists only grow. SetMapName and SetParams work on the result, so all three reads have to come
 * before them.
 */
#include "mapimport/JobSettings.h"

#include "files/ini/IniText.h"
#include "files/translations/TIdiomaDef.h"
#include "routing/network/TRedMapa.h"
#include "settings/TConfig.h"
#include "vectormaps/fast/MpvfFormat.h"
#include "vectormaps/writer/TParamsCreateVect.h"

namespace {

constexpr char kUsualLayers[] = "layers";
constexpr int kUsualCellMetres = 3000, kMostLevels = 10;

// Ties a key to an option bit. With whenZero false a value other than 0 sets the bit; with
// whenZero true a 0 or a missing key sets it, for keys that say what to leave out.
struct Switch {
    const char* key;
    JobBit bit;
    bool whenZero = false;
};

// CreaSoloRed0 and CloseVarnoOnEnd are also in the job file's table. Either file can switch them
// on, and neither can switch off what the other has set.
constexpr Switch kSeriesSwitches[] = {
    {"DecompressOnly", JOB_DecompressOnly},   {"AvoidCopyTempFiles", JOB_KeepPreparedSources},
    {"NotRoutableMap", JOB_NotRoutable},      {"SaveMPVMaps", JOB_SaveDebugMaps},
    {"CloseVarnoOnEnd", JOB_CloseProgram},    {"DeleteSources", JOB_DeleteSources},
    {"AvoidSHPDBFCheck", JOB_SkipTableCheck}, {"CreaSoloRed0", JOB_DetailedNetworkOnly}};
constexpr Switch kJobSwitches[] = {{"CopyAllLayers", JOB_AllLayersVisible},
                                   {"CreaSoloRed0", JOB_DetailedNetworkOnly},
                                   {"borraBarrios", JOB_DropNeighbourhoods},
                                   {"left_driving", JOB_LeftHandTraffic},
                                   {"ShowFullStats", JOB_FullStatistics},
                                   {"NoUsarCarriles", JOB_NoLanes},
                                   {"NoUsarInfoH", JOB_NoHeights},
                                   {"SpeedMPH", JOB_MilesPerHour},
                                   {"CloseVarnoOnEnd", JOB_CloseProgram},
                                   {"NoUsarIndicePOIs", JOB_PoiIndex, true},
                                   {"NoCargarGeocoding", JOB_AddressIndex, true},
                                   {"NoUsarTMC", JOB_TrafficCodes, true},
                                   {"NotUseZipIndex", JOB_PostcodeIndex, true},
                                   {"NotDuplicateFrontierStreets", JOB_StreetsInBothAreas, true},
                                   {"NoIndexPOIByCategory", JOB_PoisByCategory, true},
                                   {"NoEliminarIDRepetidas", JOB_DropRepeatedIds, true},
                                   {"NotUseSM", JOB_Submunicipalities, true}};
constexpr Switch kFormatSwitches[] = {{"Subcarpetas", JOB_Subfolders},
                                      {"UseCompatibleDBFHeads", JOB_CompatibleTables},
                                      {"NotRoutableMap", JOB_NotRoutable}};

// What a map's name says of its options.
constexpr Switch kNameParts[] = {{"_Little", JOB_ReducedEdition},
                                 {"_NoSimplifiedNetwotk", JOB_DetailedNetworkOnly},
                                 {"_NoPOIIdx", JOB_PoiIndex, true},
                                 {"_NoTMC", JOB_TrafficCodes, true},
                                 {"_NoGeoCoding", JOB_AddressIndex, true},
                                 {"_NoLanes", JOB_NoLanes},
                                 {"_NoHInfo", JOB_NoHeights},
                                 {"_NoZipIndex", JOB_PostcodeIndex, true},
                                 {"_NoDuplicatedStreets", JOB_StreetsInBothAreas, true},
                                 {"_NoRed", JOB_NotRoutable}};

// Set never clears a bit, so a key that is off here leaves a bit from an earlier file alone.
// NoUsarTMC=1 gives (false == true), which sets nothing; NoUsarTMC=0 gives (true == true), which
// sets JOB_TrafficCodes.
void SetSwitches(JobSettings& job, const TDiccionarioZKV& keys, std::span<const Switch> switches) {
    for (const Switch& s : switches) job.Set(s.bit, (keys[s.key].atoi() == 0) == s.whenZero);
}

// A missing or empty key leaves the text as it was, so defaults and values from an earlier file
// live on. ReadNumbers does the same, though a written 0 replaces the number.
void ReadTexts(const TDiccionarioZKV& keys, std::initializer_list<std::pair<const char*, DString*>> texts) {
    for (const auto& [key, text] : texts)
        if (const DString value = keys[key]; value.strlen()) *text = value;
}

void ReadNumbers(const TDiccionarioZKV& keys, std::initializer_list<std::pair<const char*, int*>> numbers) {
    for (const auto& [key, number] : numbers)
        if (const DString value = keys[key]; value.strlen()) *number = value.atoi();
}

// The values of "src1", "src2" and so on, up to the first that is missing.
std::vector<DString> Series(const TDiccionarioZKV& keys, const char* prefix) {
    std::vector<DString> values;
    // The next key's number follows from the count of values found, so a gap ends the series: of
    // src1, src2 and src4 only the first two are read.
    for (DString value; (value = keys[DString(prefix) << values.size() + 1]).strlen();)
        values.push_back(value);
    return values;
}

}  // namespace

void FailMissingKey(const TStringNomFitx& file, const char* key) {
    FailJob(WithNames(PtrIdiomaDef->Fendrilo[10], file.nom_fitx_ext(), key));  // "%s lacks the setting %s"
}

// The path is made absolute at once, so a later change of the working folder can't move the job.
// jobFolder is computed from jobFile, which therefore has to stay declared before it.
JobSettings::JobSettings(const TStringNomFitx& file)
    : jobFile(std::filesystem::absolute(PathOf(file)).lexically_normal().c_str()),
      jobFolder(jobFile.npath()) {}

// ---- Reading

void JobSettings::LeeVersionIni() {
    const TStringNomFitx file = Inside(jobFolder, "version.ini");
    const TDiccionarioZKV keys = ReadKeys(file);
    ReadTexts(keys, {{"descripcion", &descripcion},
                     {"nombre_fecha", &nombre_fecha},
                     {"nombre_capas", &nombre_capas},
                     {"layers", &layers},
                     {"urlSource", &urlSource},
                     {"OSMVectConfigFile", &OSMVectConfigFile},
                     {"GarminVectConfigFile", &GarminVectConfigFile},
                     {"creditText", &creditText}});
    version_mpvf = std::max(version_mpvf, keys["version_mpvf"].atoi());
    // Written as flag#layers: "1#12,15" marks the reduced edition and leaves out layers 12 and 15.
    // The layers are left out even when the flag is 0.
    const std::vector<DString> reduced = WordsOf(keys["LittleVersion"], "#");
    Set(JOB_ReducedEdition, !reduced.empty() && reduced[0].atoi());
    if (reduced.size() > 1) AddNumbers(reduced[1], capasNoUsar);
    SetSwitches(*this, keys, kSeriesSwitches);
    if (!(serieId = keys["serieId"].atoi())) FailMissingKey(file, "serieId");
    if (creditText.strlen()) creditPlace.SetDegrees(keys["creditLon"].atof(), keys["creditLat"].atof());

    const DString maps = keys["maps_path"], configuration = keys["config_path"];
    // Relative paths count from the job's folder. Without maps_path the folder's name comes from
    // nombre_fecha, so "Q1" leads to "src_Q1"; the source folders of LeeConfigData are then looked
    // up in it.
    maps_path = Inside(jobFolder, maps.strlen() ? maps : DString("src_") << nombre_fecha);
    config_path = configuration.strlen() ? Inside(jobFolder, configuration)
                                         : Inside(TStringNomFitx::Ret_Path_Exe(), "mapfactory");
    numbersFile =
        Inside(configuration.strlen() ? config_path : TStringNomFitx(TStringNomFitx::Ret_Path_AppData()),
               "autonum.ini");
}

void JobSettings::ReadSwitches(TDiccionarioZKV& keys) {
    // The keys are forced before SetSwitches sees them, because a bit that is set can't be taken
    // back afterwards. The reduced edition thus overrides what the job file says.
    if (Has(JOB_ReducedEdition))
        for (const char* key : {"NoUsarIndicePOIs", "NoUsarTMC", "NoUsarCarriles", "NoUsarInfoH",
                                "NotUseZipIndex", "NotDuplicateFrontierStreets"})
            keys.SetItem(key, "1");
    SetSwitches(*this, keys, kJobSwitches);
}

// Runs for the job file and for map.cfg, and the lists add up. The switches have to be read first,
// since JOB_DetailedNetworkOnly decides whether the last two lists count.
void JobSettings::ReadLayerLists(const TDiccionarioZKV& keys) {
    AddNumbers(keys["capasNoUsar"], capasNoUsar);
    AddNumbers(keys["borderLayers"], borderLayers);
    if (Has(JOB_DetailedNetworkOnly)) return;
    AddNumbers(keys["capasRed1"], capasRed1);
    AddNumbers(keys["funcClassRed1"], funcClassRed1);
}

void JobSettings::LeeConfigData() {
    constexpr double kNoLatitude = 0.001;
    TDiccionarioZKV keys = ReadKeys(jobFile);
    layers = layers.strlen() ? layers : DString(kUsualLayers);
    ReadTexts(keys, {{"nom_mapa", &nom_mapa},
                     {"Keyboard", &Keyboard},
                     {"NotAddCountryGeocode", &NotAddCountryGeocode},
                     {"layers", &layers},
                     {"poi_icons", &poi_icons},
                     {"mapDetailedBorder", &mapDetailedBorder},
                     {"POIMapFormat", &POIMapFormat},
                     {"addCountryName", &addCountryName}});
    ReadNumbers(keys, {{"pinceladas", &pinceladas},
                       {"codepage", &codepage},
                       {"outputCodepage", &outputCodepage},
                       {"internationalId", &internationalId},
                       {"map_type", &map_type},
                       {"maxItems", &maxItems},
                       {"factorX", &factorX},
                       {"factorY", &factorY},
                       {"IntermodeRed0", &IntermodeRed0},
                       {"IntermodeRed1", &IntermodeRed1}});
    if (keys["DistMinRed"].strlen()) DistMinRed = float(keys["DistMinRed"].atof());
    ReadSwitches(keys);
    ReadLayerLists(keys);
    descripcion.Sustituye("%1", keys["descripcion"]);
    if (outputCodepage < 1) outputCodepage = codepage;
    // LevelFeeder divides the rows by pinceladas, so 0 must not get through.
    pinceladas = std::max(pinceladas, 1);
    // The job can raise the version but not lower it: 20 in version.ini and 18 here stay 20, and
    // nothing goes below the default 17.
    version_mpvf = std::max(version_mpvf, keys["version_mpvf"].atoi());
    // A lat1 within 0.001 degrees of zero, which is also what a missing key gives, counts as no
    // zone.
    if (std::abs(keys["lat1"].atof()) > kNoLatitude)
        zone.Importa_LatLon84(keys["lon1"].atof(), keys["lat1"].atof(), keys["lon2"].atof(),
                              keys["lat2"].atof());
    if (const DString name = keys["proyeccion"]; !name.strlen() || !proyeccion.Set_Proyeccion(name))
        proyeccion.Set_Proyeccion(PROY_Mercator);
    proyeccion.SetUnidadMetros(true);

    for (const auto& [prefix, folders] :
         {std::pair("src", &sourceFolders), {"sro", &replacedFolders}, {"sra", &additionalFolders}})
        for (const DString& folder : Series(keys, prefix)) folders->push_back(Inside(maps_path, folder));
    // An entry with a scheme of its own is taken whole; others are appended to urlSource.
    for (const DString& url : Series(keys, "sri"))
        sourceUrls.push_back(url.strstr("://") > 0 ? url : DString(urlSource) << url);

    if (!keys["cfgPath"].strlen()) FailMissingKey(jobFile, "cfgPath");
    formatsFolder = Inside(Inside(config_path, "Formats"), keys["cfgPath"]);
    if (!internationalId) FailMissingKey(jobFile, "internationalId");
    if (!Keyboard.strlen()) FailMissingKey(jobFile, "Keyboard");
    // "Maps can only be made while the program's..."
    if (Config->Coordenadas.Datum != 0) FailJob(PtrIdiomaDef->Fendrilo[9]);
    // "Only the versions 15 to 26..."
    if (version_mpvf > mpvf::Newest) FailJob(DString("version_mpvf: ") << PtrIdiomaDef->Mapas[21401]);
}

void JobSettings::LeeMapConfig() {
    const TStringNomFitx file = Inside(formatsFolder, "map.cfg");
    const TDiccionarioZKV keys = ReadKeys(file);
    ReadTexts(keys, {{"mapList", &mapList},
                     {"mapListAux", &mapListAux},
                     {"mapListPoligons", &mapListPoligons},
                     {"mapListPoligonsFar", &mapListPoligonsFar},
                     {"mapListBorders", &mapListBorders},
                     {"mapListPOIs", &mapListPOIs},
                     {"simplifiedMapList", &simplifiedMapList},
                     {"mapListConfigFiles", &mapListConfigFiles},
                     {"additionalMapList", &additionalMapList},
                     {"networkMap", &networkMap},
                     {"theMap", &theMap},
                     {"POIMap", &POIMap},
                     {"localityMap", &localityMap},
                     {"roadRestrictionsMap", &roadRestrictionsMap},
                     {"administrativeTree", &administrativeTree},
                     {"cityCenter", &cityCenter},
                     {"NombresParciales", &NombresParciales}});
    ReadNumbers(keys, {{"nodosCeldaRed0", &nodosCeldaRed0}, {"nodosCeldaRed1", &nodosCeldaRed1}});
    // A positive factor from the job file wins, then a positive one from map.cfg, then 3000
    // metres. SetParams divides by both, so neither may stay 0.
    for (const auto& [key, factor] : {std::pair("factorX", &factorX), {"factorY", &factorY}})
        if (*factor < 1) *factor = keys[key].atoi() > 0 ? keys[key].atoi() : kUsualCellMetres;
    SetSwitches(*this, keys, kFormatSwitches);
    ReadLayerLists(keys);
    for (const auto& [name, format] : {std::pair("MP", SourceFormat::Polish),
                                       {"TXT", SourceFormat::Text},
                                       {"OSM", SourceFormat::OpenStreetMap}})
        if (!keys["formatoFuentes"].Strcmpi(name)) formatoFuentes = format;
    if (formatoFuentes == SourceFormat::Polish && !theMap.strlen()) FailMissingKey(file, "theMap (MP)");
    // Levels after capa10 are dropped. With no levels at all, SetParams takes its usual ones.
    levels = Series(keys, "capa");
    if (levels.size() > kMostLevels) levels.resize(kMostLevels);
}

// ---- What follows from them

void JobSettings::SetMapName(const TStringNomFitx& folder) {
    // Each call appends to nom_mapa, so a job may make only one. "Iberia" with nombre_fecha "Q1",
    // version 17 and CreaSoloRed0=1 as its only switch becomes "IberiaQ1_V17_NoSimplifiedNetwotk",
    // and then "_1" if no number is stored or taken.
    if (!nom_mapa.strlen()) nom_mapa = jobFile.nom_fitx_ext();
    nom_mapa << nombre_fecha << "_V" << version_mpvf;
    for (const Switch& part : kNameParts)
        if (Has(part.bit) != part.whenZero) nom_mapa << part.key;
    if (maxItems > 0) nom_mapa << "_r" << maxItems;

    DString text;
    ReadText(numbersFile, text);
    IniText numbers(text.View());
    // There is one count for each nombre_fecha, and it holds the next number to use. If
    // numbersFile can't be read, counting starts at 1.
    const DString key = DString("Autonum_") << nombre_fecha;
    std::string room;
    const char* stored = numbers.Lee("Name", key.View(), room);
    int number = stored ? DString(stored).atoi() : 1;
    // the count may have been lost
    while (Exists(Inside(folder, DString(nom_mapa) << "_" << number << ".vmap"))) number++;
    // Adding 1LL makes the sum a long long, so the highest int doesn't overflow. The number is
    // used up from here on, even if no map comes of it.
    numbers.Set("Name", key.View(), std::to_string(number + 1LL));
    MakeFolder(numbersFile.npath());
    WriteText(numbersFile, numbers.Texto().c_str());
    nom_mapa << "_" << number;
}

// Needs LeeMapConfig to have run, as factorX and factorY start at 0 and are divisors here.
void JobSettings::SetParams(TParamsCreateVect& params, int width, int height) const {
    constexpr size_t kAlwaysMade = 5;
    constexpr int kFewCells = 4;  // across and down together: no coarser level is needed
    const std::vector<DString> usual = {"15.3,1", "46,9", "150,27", "500,81", "10000,250", "10000000,2500"};
    const int across = std::max(width / factorX, 1), down = std::max(height / factorY, 1);
    double reached = 0;
    int cells = 0;
    for (size_t i = 0; const DString& level : levels.empty() ? usual : levels) {
        const std::vector<DString> words = WordsOf(level);
        const int divisor = words.size() == 2 ? words[1].atoi() : 0;
        // Catches a wrong count of words as well as a divisor below 1, before the divisions
        // further down. The index isn't raised yet, so the message counts from 1.
        if (divisor < 1)  // "Level %d of the map isn't written as two..."
            FailJob(DString().Dsprintf(PtrIdiomaDef->Fendrilo[23044], int(i) + 1));
        // The first five levels are made in any case, a later one only if the level before it has
        // more than 4 cells across and down together. With 1000 by 1000 cells, divisor 250 gives 4
        // + 4 = 8, so the sixth is made; with 500 by 500 it gives 2 + 2 = 4, so it isn't.
        if (i++ < kAlwaysMade || cells > kFewCells)
            params.Anyade(reached, words[0].atof(), across / divisor, down / divisor);
        // Each level starts at the scale where the one before it ended: 0 to 15.3, then 15.3 to
        // 46.
        reached = words[0].atof(), cells = across / divisor + down / divisor;
    }
    params.allLayersVisible = Has(JOB_AllLayersVisible);
    params.codingMode = GetCodif();
}

// The fraction is cut off: 55 miles per hour are 88.51 km/h and give 88.
int JobSettings::InKmh(int speed) const {
    constexpr double kKilometresPerMile = 1.609344;
    return Has(JOB_MilesPerHour) ? int(speed * kKilometresPerMile) : speed;
}

int JobSettings::GetCodif() const {
    return version_mpvf < mpvf::WithBitHeads ? CellFormat::Zipped : CellFormat::Plain;
}

// Above WithBitHeads the network has fine speeds, and at it AlwaysPacked. Below it come signposts,
// except for 17, the lowest version that the reading lets through.
int JobSettings::CalculaVersionRed() const {
    constexpr int kOldestMap = 17;
    if (version_mpvf >= mpvf::WithBitHeads)
        return version_mpvf > mpvf::WithBitHeads ? TRedMapa::WithFineSpeeds : TRedMapa::AlwaysPacked;
    return version_mpvf == kOldestMap ? TRedMapa::Oldest : TRedMapa::WithSignposts;
}

// The enum's value is the index, so this list has to keep the order of SourceFormat.
const char* JobSettings::GetMapExtension() const {
    return std::array{"shp", "mp", "txt", "osm"}[size_t(formatoFuentes)];
}

bool JobSettings::UsesPlugInLayers() const {
    return formatoFuentes == SourceFormat::OpenStreetMap && layers == kUsualLayers;
}

FileNames JobSettings::FoldersAtRisk() const {
    const bool upgrades = additionalMapList.strlen() && !Has(JOB_KeepPreparedSources);
    FileNames folders;
    // Folders below the job's are left out, but the job's folder itself is kept, as LiesBelow is
    // false for it. A folder that is in two lists appears twice.
    const auto add = [&](const FileNames& some) {
        std::ranges::copy_if(some, back_inserter(folders),
                             [&](const TStringNomFitx& folder) { return !LiesBelow(folder, jobFolder); });
    };
    // An upgrade puts the main source folders at risk only when there are additional ones; the
    // replaced and additional folders are at risk either way.
    if (Has(JOB_DeleteSources) || (upgrades && !additionalFolders.empty())) add(sourceFolders);
    if (Has(JOB_DeleteSources) || upgrades) add(replacedFolders), add(additionalFolders);
    return folders;
}
