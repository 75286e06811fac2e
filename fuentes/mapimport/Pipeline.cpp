// A job from its settings to the finished map.
#include "base/TRegistroUsuario.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "geocoding/builder/TIndiceGeoCodesMPVFCreator.h"
#include "mapimport/LevelFeeder.h"
#include "mapimport/TMapImport.h"
#include "maps/element/TMapa.h"
#include "routing/creation/TRedCreator.h"
#include "routing/network/TRedesMapa.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorial.h"
#include "vectormaps/fast/MpvfFormat.h"

// What a run builds in memory before the map is written. CreateNetworks sets index only with
// JOB_AddressIndex, so its users must allow for null. The index is given the detailed network and,
// as the last member, is destroyed before it.
struct TMapImport::Maps {
    TMapa places, settlements, mainRoads, borders;
    TRedesMapa networks;
    std::unique_ptr<TIndiceGeoCodesMPVFCreator> index;
};

namespace {

constexpr int kStartNotice = 10001, kNoticeKind = 2;

// A setting of the program that holds for one job.
class SettingForJob {
public:
    // An empty value leaves the setting alone, and then the destructor has nothing to put back.
    // former_ is read in the initializers, before the body overwrites the setting.
    SettingForJob(TstringConfig& setting, const DString& value)
        : setting_(value.strlen() ? &setting : nullptr), former_(setting.d_str()) {
        if (setting_) setting = value;
    }
    ~SettingForJob() {
        if (setting_) *setting_ = former_;
    }

private:
    TstringConfig* const setting_;
    const DString former_;
};

// If step throws, Stop isn't reached.
void Timed(TMapStats& stats, const std::function<void()>& step) {
    stats.Start();
    step();
    stats.Stop();
}

DString TimeText(const TTemps& time) {
    DString text;
    time.A_str_dd_mmm_aa__hora_mseg(text);
    return text;
}

}  // namespace

TMapImport::TMapImport(const TStringNomFitx& file, JobBit vendor, TMonitorProc& monitor)
    : JobSettings(file), monitor(monitor) {
    Set(vendor);
}

TMapImport::~TMapImport() = default;

// ---- Sources

// The pack of pictures stands in for the compiled one of its name.
TStringNomFitx TMapImport::IconFile() const {
    // The compiled file wins when both exist. With neither, a format version from WithIconFile on
    // fails the job, while an older one gets back the name of a file that isn't there.
    const TStringNomFitx named = Inside(Inside(config_path, "poi_icons"), poi_icons),
                         pack = WithExtension(named, "zip");
    if (!Exists(named) && Exists(pack)) return pack;
    if (!Exists(named) && version_mpvf >= mpvf::WithIconFile) FailMissingFile(named);
    return named;
}

void TMapImport::PrepareSources(TMapStats& stats) {
    CopiaArchivosConfiguracion();
    if (Has(JOB_KeepPreparedSources)) return;
    // The order matters: the first step moves newly delivered files into the source folders,
    // perhaps still packed, the second unpacks them, and the third joins what it finds unpacked.
    Timed(stats.Get("Preprocess"), [&] { UpgradeExternalFiles(); });
    Timed(stats.Get("Decompress"), [&] { Descomprime_Archivos_GZ(); });
    Timed(stats.Get("JoinFiles"), [&] { JoinFiles(); });
    monitor.Process = monitor.Detail = "";
}

void TMapImport::CheckSources() {
    // Only a job with JOB_Generic whose sources aren't in the Polish format can do without a road
    // map.
    if (!networkMap.strlen() && (!Has(JOB_Generic) || formatoFuentes == SourceFormat::Polish))
        FailJob(PtrIdiomaDef->Fendrilo[4]);  // "map.cfg names no road map (networkMap)"
    // Where the corners may be left out, Zone later derives them from the data.
    if (!zone.filled && !Has(JOB_TeleAtlas) && formatoFuentes != SourceFormat::OpenStreetMap)
        FailMissingKey(jobFile, "lat1, lon1, lat2, lon2");
    if (!UsesPlugInLayers()) {
        const TStringNomFitx file = LayersFile();
        // "The layer styles %s are missing"
        if (!Exists(file)) FailJob(WithNames(PtrIdiomaDef->Fendrilo[5], file.nom_fitx_ext()));
        DString error;
        Require(layerDefinition.Lee(file, error, &monitor), monitor, error);
    }
    // Without a road map networkFile stays empty, by which the network steps know that there is
    // nothing to build.
    if (networkMap.strlen()) networkFile = Calibrated(networkMap);
}

// ---- Networks and addresses

// As the job file names them.
static DString CornersOf(const TRectCoord& zone) {
    // The export gives west before south, but the job file puts latitude first, so the values
    // change places in the text. Five significant digits are shown: 41.38512 appears as 41.385.
    double west, south, east, north;
    zone.Exporta_LatLon84(west, south, east, north);
    return DString().Dsprintf("lat1=%.5g, lon1=%.5g, lat2=%.5g, lon2=%.5g", south, west, north, east);
}

void TMapImport::CreateDetailedNetwork(Maps& maps) {
    TRedMapa& network = maps.networks.GetRed(false);
    const bool indexesPlaces = maps.index && version_mpvf >= mpvf::WithDescription && Has(JOB_PoiIndex);
    // Without a network to build, no creator runs that could index the places, so they are added
    // to the index here. Otherwise the creator receives them through poiMaps.
    if (!networkFile.strlen() || (formatoFuentes == SourceFormat::OpenStreetMap && Has(JOB_NotRoutable))) {
        for (TMapa* places : {&maps.places, &maps.settlements})
            if (indexesPlaces) maps.index->AddPOIs(*places, monitor, Has(JOB_PoisByCategory));
        return;
    }
    const std::unique_ptr<TRedCreator> creator = GetNetworkCreator();
    creator->area = zone, creator->mapVersion = version_mpvf, creator->mapCodepage = outputCodepage;
    // The creator borrows the index; maps goes on owning it, and WriteMap needs it later.
    creator->indexBuilder = maps.index.get(), creator->indexFolder = workFolder;
    creator->indexVersion = TIndiceGeoCodesMPVFCreator::GetVersion(version_mpvf);
    creator->poisByLayer = Has(JOB_PoisByCategory);
    if (indexesPlaces) creator->poiMaps = {&maps.places, &maps.settlements};

    TMapa roads;  // only its name: the creator reads them itself
    roads.nombre = roads.GetMapaVectorialEd()->nombre = WorkFile(networkMap, GetMapExtension());
    monitor.Detail = "Creando RED0";
    DString error;
    const TRedCreator::Options options{TRedCreator::kAllLevels, DistMinRed, CutsAtIntersections(false),
                                       nodosCeldaRed0, Has(JOB_TrafficCodes)};
    const bool made = creator->Crea_InformacionRed(roads, network, monitor, options, error);
    // A lack of roads is told apart from other errors, because the user can mend it: the message
    // shows the corners if the job gave some.
    if (!made && error == TRedCreator::kNoRoads) {
        // "No road for routes lies between the corners of the job: ..."
        if (zone.filled) FailJob(WithNames(PtrIdiomaDef->Fendrilo[23029], CornersOf(zone)));
        FailJob(PtrIdiomaDef->Fendrilo[23045]);  // "The sources hold no road for routes..."
    }
    Require(made, monitor, error);
}

void TMapImport::CreateNetworks(Maps& maps) {
    using Index = TIndiceGeoCodesMPVFCreator;
    // Both networks get their version and codepage before the detailed one is handed to the index.
    for (const bool fast : {false, true})
        maps.networks.GetRed(fast).version = CalculaVersionRed(),
        maps.networks.GetRed(fast).codepage = outputCodepage;
    if (Has(JOB_AddressIndex)) {
        // Each product is the flag itself or 0, so the sum of bits holds just the options that the
        // job asks for.
        maps.index = SetCreatorIndex(Has(JOB_PostcodeIndex) * Index::PostcodesAsNames |
                                         Has(JOB_StreetsInBothAreas) * Index::StreetsInBothAreas,
                                     maps.networks.GetRed(false));
        maps.index->SetVersion(version_mpvf);
        maps.index->SetKeyboard(Keyboard);
        maps.index->countryNameAddition = addCountryName;
    }
    TMapStats& stats = stats_.Get("Network");
    stats.SumarizeIt(false);
    Timed(stats.Get("DetailedNetwork"), [&] { CreateDetailedNetwork(maps); });
    TMapStats& simplified = stats.Get("SimplifiedNetwork");
    // This comes after the detailed network. It is also handed mainRoads, which WriteMap draws
    // into the coarser levels.
    if (networkFile.strlen() && !Has(JOB_DetailedNetworkOnly))
        CreateSimplifiedNetwork(maps.mainRoads, maps.networks, simplified);
    simplified.Stop(), stats.Stop();
}

// ---- The map

TRectCoord TMapImport::Zone(Maps& maps) const {
    constexpr double kFarthestMercator = 72, kSouthernLimit = -71.999, kNorthernLimit = 71.9999,
                     kMarginDegrees = 0.0002;
    // Corners given by the job are taken as they are, without the margin and the limits below.
    // Otherwise the first filled extent counts: that of the data, then of the borders, then of the
    // places.
    if (zone.filled) return zone;
    TRectCoord found = dataExtent.filled ? dataExtent : FeaturesOf(maps.borders).extremos;
    if (!found.filled) found = FeaturesOf(maps.places).extremos;
    if (!found.filled) FailJob(PtrIdiomaDef->Fendrilo[12]);  // "The sources are empty: the map has no zone"
    double west, south, east, north;
    found.Exporta_LatLon84(west, south, east, north);
    // The margin keeps features on the very edge inside the map. Longitudes stop at 180 degrees,
    // so the margin can't carry the zone past the date line.
    west = std::max(west - kMarginDegrees, -180.0), east = std::min(east + kMarginDegrees, 180.0),
    south -= kMarginDegrees, north += kMarginDegrees;
    // In Mercator a latitude of 72 or more is drawn back to just below it: a north of 74.5 becomes
    // 71.9999, while 71.9 only gets its margin and stays at 71.9002.
    if (proyeccion.Get_Proyeccion() == PROY_Mercator) {
        if (south <= -kFarthestMercator) south = kSouthernLimit;
        if (north >= kFarthestMercator) north = kNorthernLimit;
    }
    found.Importa_LatLon84(west, south, east, north);
    return found;
}

void TMapImport::StartMap(TMapaVectorialFastCreator& writer, Maps& maps, const TStringNomFitx& file,
                          TParamsCreateVect& params) {
    constexpr double kNominalScale = 0.2;
    constexpr int kRoadMap = 1, kPlainMap = 2;
    const TRectCoord rect = Zone(maps);
    SetParams(params, TruncInt(rect.Ancho()), TruncInt(rect.Alto()));
    params.version = version_mpvf, params.iconFile = IconFile();
    // A map_type other than 0 wins. Without it the map is a road map only if the job is routable
    // and its networks are usable.
    params.flags = map_type ? map_type : Has(JOB_NotRoutable) || !maps.networks.EsOk() ? kPlainMap : kRoadMap;
    params.description = descripcion;
    writer.layers = layerDefinition;
    writer.layers.Reset_num_entidades();
    writer.layersName = nombre_capas, writer.codepage = outputCodepage, writer.nominalScale = kNominalScale;
    writer.internationalId = internationalId, writer.seriesId = serieId;
    writer.dropLanes = Has(JOB_NoLanes), writer.dropHeights = Has(JOB_NoHeights);
    // The writer gets bare pointers into maps and this object, so both must outlive its Cierra. A
    // job that isn't routable passes null for the networks.
    writer.addressIndex = maps.index.get(), writer.networks = Has(JOB_NotRoutable) ? nullptr : &maps.networks;
    writer.border = outline_.get(), writer.stats = &stats_;
    DString error;
    Require(writer.Crea(file, rect, proyeccion, error, params), monitor, error);
}

void TMapImport::WriteMap(Maps& maps, const TStringNomFitx& file, DString& report) {
    monitor.Process = PtrIdiomaDef->Fendrilo[11];  // "Writing the map"
    TMapaVectorialFastCreator writer;
    TParamsCreateVect params;
    // Crea opens the map in here, so this has to come before the feeder draws anything.
    StartMap(writer, maps, file, params);

    // An OpenStreetMap file is drawn as it is; other sources also through the maps that were made of them.
    const bool asItIs = formatoFuentes == SourceFormat::OpenStreetMap;
    const auto sourcesOf = [&](const DString& files, std::initializer_list<TMapa*> made) {
        LevelFeeder::Sources sources;
        for (const DString& name : WordsOf(files))
            sources.push_back({Calibrated(name), nullptr, name.Strcmpi(networkMap) ? -1 : 0});
        for (TMapa* map : made)
            if (!asItIs) sources.push_back({"", &FeaturesOf(*map)});
        return sources;
    };
    LevelFeeder feeder(*this, writer, params);
    TMapStats& stats = stats_.Get("Layers");
    Timed(stats.Get("Layer0"), [&] {
        // The finest level draws the road map itself, while the coarser ones below take the main
        // roads made from it.
        feeder.WriteFinestLevel(
            sourcesOf(asItIs ? mapListPoligons : DString(networkMap) << ',' << mapListPoligons,
                      {&maps.places, &maps.settlements, &maps.borders}));
    });
    feeder.WriteCoarserLevels(
        sourcesOf(mapListPoligonsFar, {&maps.mainRoads, &maps.settlements, &maps.borders}));
    stats.Stop();

    monitor.Detail = "";
    // GenerateMap stopped this entry before the networks were made. It is started again, so that
    // closing the map counts as processing.
    Timed(stats_.Get("Process"), [&] {
        Timed(stats_.Get("Process").Get("SaveMap_Head_Network_Geocoding"), [&] {
            DString error;
            Require(writer.Cierra(&monitor, error), monitor, error);
        });
    });
    // The counts are asked for after Cierra, since the feeder's are valid only once the map is
    // closed.
    writer.Guarda_Stats_Cabecera(report);
    feeder.Guarda_Stats(report);
}

void TMapImport::WriteReports(const TStringNomFitx& mapFile, DString report) {
    monitor.Process = "Guardando estadísticas";
    const TStringNomFitx folder = Inside(outputFolder, "Quality");
    const auto named = [&](const char* ending) {
        return Inside(folder, mapFile.nom_fitx_sinext() << ending);
    };
    MakeFolder(folder);
    // Stopping the root of the statistics yields the time of the whole job. The start isn't stored
    // but counted back from the end: an end at 12:30 after 45 minutes gives 11:45.
    const TDifTemps used(stats_.Stop());
    TTempsLocal end;
    end.Set_Ahora();
    DString duration;
    used.A_str_Hora(duration, true, true, true, false);
    report << "Started at " << TimeText(end - used) << " and ended at " << TimeText(end) << "\r\nTime used "
           << duration << "\r\n";
    for (const bool full : {false, true}) {
        // Outside the proto mode neither round runs, and the report goes out without these
        // statistics. The second round also needs JOB_FullStatistics.
        if (!EsModoProto() || (full && !Has(JOB_FullStatistics))) break;
        stats_.ToString(report, full);
        TFicheroZKV file;
        const TStringNomFitx name = named(full ? "_Full.xml" : ".xml");
        // The comma writes the statistics only once the file is open, and then lets the result of
        // closing it decide, so a failed close is reported too.
        if (!file.Abre(name, file.MF_Write | file.MF_Binary) || (stats_.ToXML(file, full), !file.CierraEx()))
            FailWriting(name);
    }
    WriteText(named(".mpvf_stats"), report);
}

// Runs the job from start to end. The settings come first, as everything else reads them; then the
// sources are gathered, places and networks made in memory, and the map written to a scratch file
// that takes its final place at the very end. mayDelete is the user's consent to lose files:
// without it, a job that puts folders at risk stops before the first download.
void TMapImport::GenerateMap(bool mayDelete) {
    TMapStats& process = stats_.Get("Process");
    monitor.Process = PtrIdiomaDef->Fendrilo[1];  // "Reading the job"
    Timed(process.Get("MapConfig"), [&] { LeeVersionIni(), LeeConfigData(), LeeMapConfig(); });
    if (const FileNames folders = JobSettings::FoldersAtRisk(); !mayDelete && !folders.empty())
        FailJob(
            WithNames(PtrIdiomaDef->Fendrilo[22505], folders[0]));  // "The job may not delete files in %s"
    // Both last until the function ends, on whatever way, so the whole job sees its own styles and
    // the next one the former values.
    const SettingForJob osmStyle(Config->Config.OSM_Config, OSMVectConfigFile),
        polishStyle(Config->Config.MP_Config, GarminVectConfigFile);
    if (!Has(JOB_KeepPreparedSources)) Timed(process.Get("Downloading"), [&] { DownloadFiles(); });
    // Downloads come before this, because it lists subfolders and fails on a source folder that
    // doesn't exist, and the download is what may create it.
    Prepara_Lista_Carpetas();
    if (Has(JOB_DecompressOnly)) {
        Warning_VarnoGPS(kStartNotice,
                         WithNames(PtrIdiomaDef->Fendrilo[2], jobFile.nom_fitx_sinext() << nombre_fecha),
                         kNoticeKind);  // "Unpacking %s"
        // PrepareSources also joins the files, so this kind of job ends with the joined sources in
        // the working folder, but no map.
        return PrepareSources(process);
    }

    SetMapName(outputFolder);
    nom_mapa = PlainFileName(nom_mapa.View());
    const TStringNomFitx mapFile = Inside(outputFolder, DString(nom_mapa) << ".vmap");
    // "Making the map %s"
    Warning_VarnoGPS(kStartNotice, WithNames(PtrIdiomaDef->Fendrilo[3], mapFile.nom_fitx_ext()), kNoticeKind);
    // The result is dropped. The call makes a missing icon file stop the job now rather than in
    // StartMap, after the long work.
    IconFile();
    PrepareSources(process);
    CheckSources();
    PrepareWorkFiles();

    // Places and settlements must be filled before CreateNetworks, which indexes them, and the
    // borders before WriteMap, whose zone may come from them.
    Maps maps;
    Crea_Mapa_PI(FeaturesOf(maps.places));
    Anyade_POI_Credito(FeaturesOf(maps.places));
    Save_Mapa_Debug(FeaturesOf(maps.places), "pois");
    Crea_Mapa_SM(FeaturesOf(maps.settlements));
    Save_Mapa_Debug(FeaturesOf(maps.settlements), Has(JOB_Generic) ? "localities" : "cities");
    process.Stop();
    CreateNetworks(maps);
    Crea_Mapa_Borde_Exterior(FeaturesOf(maps.borders));
    Save_Mapa_Debug(FeaturesOf(maps.borders), "limites");

    // The map grows in the working folder and is moved only when complete, so a failure on the way
    // leaves an earlier map of that name untouched.
    const TStringNomFitx scratch = Inside(workFolder, "unfinished");
    TFitxUtils::Borra_Carpeta(scratch);  // what a killed run has left
    MakeFolder(scratch);
    const TStringNomFitxDel unfinished = Inside(scratch, DString(nom_mapa) << ".part").c_str();
    DString report;
    WriteMap(maps, unfinished, report);
    unsigned checksum;
    // The checksum covers the closed file, so it is added after WriteMap and before the move.
    Require(unfinished.FileCrc32(checksum, FCA_Add, &monitor), monitor, "CRC32 not Added");
    WriteReports(mapFile, report);
    MoveOver(unfinished, mapFile);
    // The sources go last, when the map already stands in its place.
    if (Has(JOB_DeleteSources)) DeleteSources();
}
