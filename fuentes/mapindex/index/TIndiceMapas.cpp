/*
 * Builds the catalogue of maps, elevation models and data files, keeps it current and answers
 * look-ups by name. A scan collects its settings in a Build, works on a copy of the contents, on
 * the caller's thread or on a worker, and hands the result to Adopt, which swaps the contents and
 * rebuilds the tables by path and by place. Adding or removing a single map goes the same way:
 * copy, change, Adopt, then Store if the file already holds the index. The look-ups use the table
 * by path or walk the contents in their order.
 */
#include "mapindex/index/TIndiceMapas.h"

#include "base/Meanwhile.h"
#include "base/TRegistra.h"
#include "base/threads/TProcesosLentos.h"
#include "elements/lifetime/TTablaLinksElemGPS.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/TDemIndex.h"
#include "settings/TConfig.h"

namespace {

enum IndexWarning { WARNING_Unreadable = 24001, WARNING_Unwritable = 24002, WARNING_DamagedMaps = 24003 };

TStringNomFitx IndexFile() {
    TStringNomFitx file = "indexmap.dat";
    file.Set_Path_AppData();
    return file;
}

void Append(const VectorS<DString>& folders, std::vector<DString>& to) {
    for (const DString& folder : folders) to.push_back(folder);
}

// Without a file that was read, a scan is due unless the interval is kNever or more. An interval
// under one second makes it due each time. Otherwise the last scan must be older than the
// interval, as at 90000 seconds with 86400 set, or the flag for the next time must be on.
bool ScanIsDue(bool fileRead) {
    constexpr double kNever = 22895000;  // seconds
    const double interval = TDifTemps(Config->Mapa.Scan_forMaps_Interval);
    TTemps now;
    now.Set_Ahora();
    return (!fileRead && interval < kNever) || interval < 1 ||
           TimeDifference(now, Config->Mapa.LastTime_Scan_forMaps) > interval ||
           Config->Mapa.Scan_forMaps_NextTime;
}

// Goes by the age of the last scan, so the settings' clock and the file system's need not share a
// starting point. The fraction is cut and a second added, which leans to the early side: an age of
// 12.7 seconds goes 13 back.
std::filesystem::file_time_type LastScan() {
    TTemps now;
    now.Set_Ahora();
    const double seconds = TimeDifference(now, Config->Mapa.LastTime_Scan_forMaps);
    return std::filesystem::file_time_type::clock::now() - std::chrono::seconds(int64_t(seconds) + 1);
}

// One message, however many.
void ReportFailures(const std::vector<DString>& failures) {
    constexpr size_t kMostShown = 5;
    constexpr int kLongestReason = 300;
    if (failures.empty()) return;
    DString text = PtrIdiomaDef->Mapas[21101];  // "Maps that could not be read and are not in..."
    text.Sustituye("%d", DString() << failures.size());
    // With 8 failures the heading says 8, five lines follow and dots end the text.
    for (size_t i = 0; i < std::min(failures.size(), kMostShown); i++)
        text << "\n" << failures[i].SubString(0, kLongestReason);
    Warning_VarnoGPS(WARNING_DamagedMaps, text << (failures.size() > kMostShown ? "\n..." : ""), 1);
}

// The key for comparisons that ignore folder and case. It returns a string of its own, since
// `name` ends with the call.
std::string Lowered(const TStringNomFitx& file) {
    DString name = file.nom_fitx_ext();
    name.A_Minusculas();
    return name.c_str();
}

}  // namespace

// The work of Crea_Indice that any thread may do.
struct TIndiceMapas::Build {
    static bool Run(void* data, DString&, TMonitorProc* monitor) {
        Build& build = *static_cast<Build*>(data);
        // This branch leaves `scanned` false, so Scan doesn't note it as the last full scan.
        if (build.onlyChanged) {
            build.result = ScanChangedFolders(build.contents, build.mapFolders, build.objectFolders,
                                              LastScan(), monitor);
            return true;
        }
        if (build.readsFile) build.ReadFile();
        // Forgets which files could not be read, so that a forced scan starts without that list.
        if (build.force) build.contents.unreadable.clear();
        // When no scan is due, the contents stay as they were copied or read from the file, and
        // Scan still adopts them.
        if (!build.force && !ScanIsDue(build.fileRead)) return true;
        build.result =
            ScanFiles(build.contents, build.mapFolders, build.objectFolders, build.readsHeaders, monitor);
        // A cancelled scan doesn't count: its contents are adopted, but neither written to the
        // file nor given a time, so the next one can still be due.
        build.scanned = !TMonitorProc::HayStop(monitor);
        return true;
    }

    void ReadFile() {
        DString reason, line = IndexFile();
        const IndexFileState state = Abre_Fichero_Indice(IndexFile(), contents, reason);
        fileRead = state == IndexFileState::Read;
        RegistraComun(fileRead ? line << " ok" : line << " FAILS: " << reason, true);
        // By now `line` holds the path, the failure and its reason, since << appends in place.
        // Other failures than damage only go to the log.
        if (state == IndexFileState::Damaged) Warning_VarnoGPS(WARNING_Unreadable, line, 1);
    }

    IndexContents contents;
    std::vector<DString> mapFolders, objectFolders;
    bool onlyChanged = false, force = false, readsHeaders = true, readsFile = false, fileRead = false,
         scanned = false;
    ScanResult result;
};

TIndiceMapas::TIndiceMapas(TElementoGPS* parent) : TElementoGPS(OBJ_None, parent) {}

TIndiceMapas::~TIndiceMapas() {
    // Entries are shared, so one may outlive the index; without this its `padre` would point at
    // freed memory.
    for (const auto& map : contents_.maps) map->padre = nullptr;
    for (const auto& model : contents_.models) model->padre = nullptr;
}

bool TIndiceMapas::Crea_Indice(TMonitorProc* monitor, bool force) { return Scan(monitor, force, false); }

void TIndiceMapas::NoticeNewFiles() {
    // Before the first build there is nothing to compare with, and an index with its own folders
    // isn't followed.
    if (built && !folders.strlen()) Scan(nullptr, false, true);
}

bool TIndiceMapas::Scan(TMonitorProc* monitor, bool force, bool onlyChanged) {
    // A second scan inside the first would start from the old contents, and whichever was adopted
    // last would undo the other.
    if (building_) return false;
    const Meanwhile noOther(building_, true);
    const bool isMain = !folders.strlen();
    const IndexContents shown = contents_;  // what goes is deleted on this thread
    // An index with its own folders is forced, as the times in the settings concern the main one.
    // The file is read just for the main index's first build; after that `fileRead` starts from
    // `stored_`, so it still says whether the file holds the index.
    Build build{shown,   {},    {}, onlyChanged, force || !isMain, readsHeaders, isMain && !built,
                stored_, false, {}};
    if (auto& settings = Config->Directorios; isMain) {
        nombre = Config->GetDirMapas();
        Append(settings.Maps2, build.mapFolders);
        for (const TConfigDirs* kind : {&settings.Vuelos, &settings.Balizas, &settings.Rutas})
            if (Config->General.Scan_Trks_Wpts_Rtes) Append(*kind, build.objectFolders);
    } else {
        VectorS<DString> own;
        folders.Separa_En_Palabras_SinEspacios(",;", own);
        Append(own, build.mapFolders);
    }

    if (DString ignored; monitor)
        Build::Run(&build, ignored, monitor);
    else
        Ejecuta_Proceso_Lento(Build::Run, &build, ignored, PtrIdiomaDef->Mapas[21104],
                              PtrIdiomaDef->ProgramName());  // "Looking for maps"

    // Reached also when the scan was cancelled or not due, because the contents may have just come
    // from the file.
    Adopt(std::move(build.contents));
    built = true;
    stored_ = isMain && build.fileRead;
    ReportFailures(build.result.failures);
    // The quick scan updates a file that already holds the index, without a message on failure,
    // and then leaves by the next line because `scanned` is false.
    if (onlyChanged && build.result.changed && stored_) Store(false);
    if (!isMain || !build.scanned) return build.scanned;
    // An index that isn't in the file is written even if the scan found nothing new.
    if (build.result.changed || !stored_) Store(true);
    TTemps now;
    now.Set_Ahora();
    Config->Mapa.LastTime_Scan_forMaps = now;
    Config->Mapa.Scan_forMaps_NextTime = false;
    return true;
}

// The entry of a changed map takes over the link to the open one.
void TIndiceMapas::Adopt(IndexContents contents) {
    // After the swap the parameter owns the former contents. That keeps alive the entries that
    // `former` points at, and the names that its keys view, until the function ends.
    std::swap(contents_, contents);
    const auto former = std::exchange(byPath_, {});
    entries_.clear();
    std::vector<BoxIndex::Entry> boxes;
    for (const auto& map : contents_.maps) {
        const auto old = former.find(map->nombre.View());
        // An entry that was kept is the same object and has its link already; only a different
        // object for the same path needs it handed over.
        if (old != former.end() && old->second != map.get() && old->second->loaded) {
            map->loaded = old->second->loaded;
            TTablaLinksElemGPS::Linka(map.get(), map->loaded);
        }
        map->padre = this;
        // The key is a view into the entry's own name, so that name must not change while the
        // entry is in the table.
        byPath_[map->nombre.View()] = map.get();
        entries_.insert(map.get());
        // The number is the map's position in `contents_.maps`, so the boxes must be built anew
        // whenever that order changes.
        boxes.push_back({map->box, boxes.size()});
    }
    boxes_.Build(boxes);
    // Of a map's editions the newest is asked first.
    std::ranges::stable_sort(contents_.countries, std::greater(), [&](const TPaisIndice& country) {
        // Needs `byPath_` as filled above. A country whose map isn't in the index counts as 0,
        // behind the dated ones. BuscaMapaPais_Ids takes the first match and so gets the newest.
        const TChartIndex* const map = BuscaChartNom(country.file);
        return map ? map->fileDate.Segs1970() : 0;
    });
    for (const auto& model : contents_.models) {
        model->padre = this;
        entries_.insert(model.get());
    }
}

DString TIndiceMapas::WhatItHolds() const {
    int tracks = 0, routes = 0, waypointFiles = 0;
    for (const TIndexElemRect& entry : contents_.objects)
        tracks += entry.tracks, routes += entry.routes, waypointFiles += entry.waypointFiles;
    const auto& texts = PtrIdiomaDef->Mapas;
    DString all;
    for (const auto& [text, count] : {std::pair(texts[21961], MapCount()),      // "maps: %d"
                                      std::pair(texts[21962], ModelCount()),    // "elevation models: %d"
                                      std::pair(texts[21963], tracks),          // "tracks: %d"
                                      std::pair(texts[21964], routes),          // "routes: %d"
                                      std::pair(texts[21965], waypointFiles)})  // "waypoint files: %d"
        if (count) all << (all.strlen() ? ", " : "") << DString().Dsprintf(text, count);
    return all;
}

void TIndiceMapas::Store(bool report) {
    DString error;
    // A failed write clears `stored_`: single changes then stop trying to write, and the next full
    // scan tries again.
    stored_ = Guarda_Fichero_Indice(IndexFile(), contents_, error);
    if (!stored_ && report) Warning_VarnoGPS(WARNING_Unwritable, error, 1);
}

void TIndiceMapas::Anyade_Chart_Lista_Marcos(const TStringNomFitx& name, bool keepKnown) {
    const TStringNomFitx file = name;  // it may be an entry's own
    if (keepKnown && BuscaChartDemNom(file)) return;
    if (EsFitxRelieve(file)) return Anyade_Chart_Lista_DEMs(file);
    // All changes go into a copy, so a file that can't be read leaves the index as it was, its
    // country included.
    IndexContents changed = contents_;
    std::erase_if(changed.countries,
                  [&](const TPaisIndice& country) { return country.file.View() == file.View(); });
    DString ignored;
    const auto entry = ReadIndexEntry(file, changed.countries, ignored);
    if (!entry) return;
    // A map file takes the place of other entries with the same image. An entry whose own path is
    // its image's does not, or adding a bare image would push out the map files that calibrate it.
    const bool replaces =
        !keepKnown && !entry->imageKey.empty() && TChartIndex::KeyOf(entry->nombre) != entry->imageKey;
    std::erase_if(changed.maps, [&](const auto& map) {
        return map->nombre.View() == entry->nombre.View() || (replaces && map->imageKey == entry->imageKey);
    });
    // Relies on the maps being sorted by their operator<, and keeps them so; an equal one stays
    // ahead of the new entry.
    changed.maps.insert(
        std::ranges::upper_bound(changed.maps, entry, [](const auto& a, const auto& b) { return *a < *b; }),
        entry);
    Adopt(std::move(changed));
    // For a file under one of the map folders the flag makes ScanIsDue say yes at the next check,
    // whatever the interval.
    for (const DString& folder : Config->Directorios.Maps2)
        if (TStringNomFitx(file).Resta_Path(folder)) Config->Mapa.Scan_forMaps_NextTime = true;
    if (stored_) Store(false);
}

void TIndiceMapas::Elimina_Chart(const TStringNomFitx& file) {
    const TElementoGPS* entry = BuscaChartDemNom(file);
    if (!entry) return;
    IndexContents changed = contents_;
    std::erase_if(changed.countries,
                  [&](const TPaisIndice& country) { return country.file.View() == file.View(); });
    std::erase_if(changed.maps, [&](const auto& map) { return map.get() == entry; });
    std::erase_if(changed.models, [&](const auto& model) { return model.get() == entry; });
    // `file` may be the name of the entry that goes, and `entry` may be freed here, so neither is
    // used afterwards.
    Adopt(std::move(changed));
    if (stored_) Store(false);
}

void TIndiceMapas::Ignorar_Mapa_en_MovingMap(const TStringNomFitx& file) {
    // The mark is set on the entry itself, without Adopt and without writing the file.
    if (TChartIndex* entry = BuscaChartNom(file))
        entry->failedToOpen = true;
    else if (TDemIndex* model = BuscaDEMNom(file))
        model->ignored = true;
}

void TIndiceMapas::Vacia() {
    Adopt({});
    // The file on disk is left alone, and with `built` false the main index reads it again at the
    // next Crea_Indice.
    built = stored_ = false;
}

void TIndiceMapas::Cambia_Datums_Todo(int from, int to) {
    for (const auto& map : contents_.maps) map->Cambia_Datums_Todo(from, to);
    for (const auto& model : contents_.models) model->Cambia_Datums_Todo(from, to);
    for (TIndexElemRect& entry : contents_.objects) entry.extent.Convierte_Datum(from, to);
}

// ---- By name

TChartIndex* TIndiceMapas::BuscaChartNom(const TStringNomFitx& file) const {
    const auto found = byPath_.find(file.View());
    return found == byPath_.end() ? nullptr : found->second;
}

bool TIndiceMapas::Busca_Mapa_ConNombre(TStringNomFitx& file) const {
    const std::string wanted = Lowered(file);
    for (const auto& map : contents_.maps) {
        // An empty name must find nothing, or it would match the first map that has no image file.
        if (wanted.empty() || (Lowered(map->nombre) != wanted && Lowered(map->imageFile) != wanted)) continue;
        file = map->nombre;
        return true;
    }
    return false;
}

void TIndiceMapas::Busca_Mapa_ConNombre_Map(const TStringNomFitx& folder, VectorP<TMapa>& found) {
    // Forced, so that the list doesn't depend on whether a scan is due.
    if (!built) Crea_Indice(nullptr, true);
    for (const auto& map : contents_.maps | std::views::reverse)
        if (map->nombre.Obten_Carpeta() == folder) found.Anyade(map.get());
}

void TIndiceMapas::FiltraArchivosDlgAbrir(VectorS<TStringNomFitx>& files) const {
    std::unordered_map<std::string, const TChartIndex*> byName;
    // Where maps share a bare name, the first in the index keeps it.
    for (const auto& map : contents_.maps)
        for (const TStringNomFitx* name : {&map->nombre, &map->imageFile})
            if (name->strlen()) byName.try_emplace(Lowered(*name), map.get());
    std::unordered_set<const TChartIndex*> offered;
    // The insertion fails when the map was already offered: of "a.map" and its image "a.png" the
    // one listed second is marked. Files that the index doesn't know stay as they are.
    for (TStringNomFitx& file : files)
        if (const auto map = byName.find(Lowered(file));
            map != byName.end() && !offered.insert(map->second).second)
            file[0] = '*';
}

void TIndiceMapas::GetCountryList(VectorS<DString>& names) const {
    // A multiset keeps equal names, so the list is as long as GetCountryListCount says.
    std::multiset<DString> sorted;
    for (const TPaisIndice& country : contents_.countries) sorted.insert(country.displayName);
    names.Vacia();
    for (const DString& name : sorted) names.Anyade(name);
}

std::vector<TStringNomFitx> TIndiceMapas::BuscaMapaPais(const char* name) const {
    std::vector<TStringNomFitx> files;
    for (const TPaisIndice& country : contents_.countries)
        if (!country.name.Strcmpi(name) || !country.displayName.Strcmpi(name)) files.push_back(country.file);
    return files;
}

bool TIndiceMapas::BuscaMapaPais_Ids(int internationalId, int seriesId, TStringNomFitx& file) const {
    // Without a match `file` keeps what it held.
    for (const TPaisIndice& country : contents_.countries)
        if (country.internationalId == internationalId && country.seriesId == seriesId)
            return file = country.file, true;
    return false;
}

bool TIndiceMapas::HayMapasRutablesOnRoad() const {
    // Before the index is built, routable maps can't be ruled out, so the answer is yes.
    return !built ||
           std::ranges::any_of(contents_.maps, [](const auto& map) { return map->kind & MAPKIND_Routable; });
}

long long TIndiceMapas::Memoria_Total_Lista_Mapas() const {
    // Models are counted at a flat size, so ten add 3200 bytes; maps report their own.
    constexpr long long kBytesOfModel = 320;
    long long bytes = kBytesOfModel * ModelCount();
    for (const auto& map : contents_.maps) bytes += map->Memoria_Total_Usada(false);
    return bytes;
}
