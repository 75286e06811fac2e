// Finding the maps and data files of folders, and reading those that the index doesn't know yet.
#include "base/TMonitorProc.h"
#include "base/threads/Parallel.h"
#include "elements/ElementFactory.h"
#include "elements/filetypes/OpeningErrors.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileReading.h"
#include "formats/gpx/KeptGpx.h"
#include "mapindex/index/IndexContents.h"
#include "mapindex/index/TDemIndex.h"
#include "maps/mapfiles/ImageMapFile.h"
#include "tracks/TVolGPS.h"
#include "vectormaps/TMapaVectorialBase.h"

namespace {

using MapEntry = std::shared_ptr<TChartIndex>;

// Brings an index up to date with the folders on the disk. A FolderWalk lists the wanted files
// with their dates; Update then hands them to MapScan, ScanModels and ScanObjects, which keep the
// entries that still hold, read the other files in parallel and drop entries whose file isn't in
// the list. So a list must be complete: ScanChangedFolders adds the known files of folders that it
// didn't list. Both scans work on a copy of the contents and put it in place at the end, unless
// they were cancelled.
struct FoundFile {
    TStringNomFitx name;
    TTempsUTC date;
};

constexpr double kToleranceSeconds = 60;

// A file whose present date is unknown counts as changed. The direction doesn't matter: with 60
// seconds, a file 45 seconds older or newer than its entry is the same, one 61 seconds off isn't.
bool SameDate(const TTemps& stored, const TTemps& present, double tolerance = kToleranceSeconds) {
    return !present.Es_NULL() && std::abs(TimeDifference(stored, present)) <= tolerance;
}

// Lists each folder once, however it is linked, and none that is known and hasn't changed.
class FolderWalk {
public:
    FolderWalk(bool (*wanted)(const TStringNomFitx&), ListedFolders& known,
               std::optional<std::filesystem::file_time_type> indexed, TMonitorProc* monitor)
        : wanted_(wanted), known_(known), indexed_(indexed), monitor_(monitor) {}

    // Gives its list away, so a walk serves for one call; what was listed can still be asked
    // afterwards. Folders of one character, or that begin with '0', are passed over.
    std::vector<FoundFile> FilesOf(const std::vector<DString>& folders) {
        for (const DString& folder : folders)
            if (folder.strlen() > 1 && folder[0] != '0') Enter(folder);
        return std::move(found_);
    }
    // Counts folders whose files were looked at, not those that were gone through just for their
    // subfolders.
    bool AnyListed() const { return !listed_.empty(); }
    // What lies in a listed folder was found, or is gone. A map may be a folder itself.
    bool HasListedFolderOf(const TStringNomFitx& file) const {
        // Folders are kept with a slash at their end, so a map that is a folder itself is looked
        // up with one added. If the walk knows no such folder, the one that holds the file
        // decides.
        const std::string itself = file.c_str() + std::string("/");
        return listed_.contains(known_.contains(itself) ? itself : std::string(file.Obten_Carpeta().c_str()));
    }

private:
    void Enter(TStringNomFitx folder) {
        folder.Set_Final_Slash();
        std::error_code unreachable;
        const auto changed = std::filesystem::last_write_time(folder.c_str(), unreachable);
        const auto known = known_.find(folder.c_str());
        // A known folder that can't be reached now passes as unchanged, so that its entries stay
        // in the index.
        if (known != known_.end() && (unreachable || known->second.changed == changed)) {
            // The path without links tells whether the folder was already visited by another way,
            // which also ends circles of links.
            if (!entered_.insert(known->second.real).second) return;
            // Subfolders are entered even here, because a change inside one doesn't alter the date
            // of the folder above it. The list is copied since the calls write to known_.
            for (const std::string& inside : std::vector(known->second.inside)) Enter(inside.c_str());
            return;
        }
        // A folder is news if it has changed since this run listed it, if there is no date to go
        // by, or if it changed after that date. With an index of 10:00, an unknown folder last
        // changed at 9:00 gives its subfolders but no files, and one changed at 11:00 gives both.
        const bool isNews = known != known_.end() || !indexed_ || (!unreachable && changed > *indexed_);
        // Where the path can't be resolved, canonical sets the error instead of throwing, and the
        // folder is not noted as entered.
        ListedFolder now{changed, std::filesystem::canonical(folder.c_str(), unreachable), {}};
        if (!unreachable && !entered_.insert(now.real).second) return;
        if (isNews) listed_.insert(folder.c_str());
        for (TIteradorFitx entry(folder, monitor_); entry.Siguiente();) {
            if (isNews && !entry.IsFolder && wanted_(entry)) {
                FoundFile& file = found_.emplace_back(FoundFile{entry, {}});
                TFitxUtils::Obten_Fecha(file.name, file.date);
            }
            if (entry.IsFolder && entry.strstrpos("_RTMAP", 1, false, true) < 0)  // those hold tiles
                now.inside.push_back(entry.c_str());
        }
        // Copied because `now` is moved into known_, which the calls below may change.
        const std::vector<std::string> inside = now.inside;
        known_[folder.c_str()] = std::move(now);
        for (const std::string& each : inside) Enter(each.c_str());
    }

    bool (*wanted_)(const TStringNomFitx&);
    ListedFolders& known_;
    std::optional<std::filesystem::file_time_type> indexed_;  // older ones hold nothing new; none: all do
    TMonitorProc* monitor_;
    std::unordered_set<std::string> entered_, listed_;
    std::vector<FoundFile> found_;
};

// `read(i)` for each file, on all cores; nobody is asked anything meanwhile.
void ReadAll(const std::vector<FoundFile>& files, const char* doing, TMonitorProc* monitor,
             const std::function<void(size_t)>& read) {
    ParallelFor(
        files.size(),
        [&](size_t i) {
            // Made anew for each file, within the work that reads it.
            const TElemsIO::Unattended unattended;
            if (monitor)
                monitor->Detail = DString(doing) << " " << i + 1 << "/" << files.size() << " "
                                                 << files[i].name.nom_fitx_ext();
            // A file whose reading throws leaves its slot as it was. For a map without a reason
            // given, this means neither an entry nor a failure, so a later scan tries it again.
            try {
                read(i);
            } catch (...) {  // it costs only this file its entry
            }
        },
        monitor);
}

// ---- Maps

// A map that is a folder goes by the folder's name.
TStringNomFitx EntryName(const TStringNomFitx& file) {
    return file.nom_fitx_ext() == "mainfile.imp" ? TStringNomFitx(file.npath()) : file;
}

// "name.map: reason", whether or not the reason has the file's whole path at one of its ends.
DString NamedFailure(const TStringNomFitx& file, DString reason) {
    constexpr std::string_view kSeparators = " :\"";
    // The path goes first, so that "/m/a.map: bad header" becomes ": bad header". If WhyNotOpened
    // leaves that as it is, the separators are cut and the file's name is put in front: "a.map:
    // bad header".
    reason.Sustituye(file, "");
    reason = WhyNotOpened(file, reason);
    if (reason.strstr(file.nom_fitx_ext()) >= 0) return reason;
    const std::string_view text = reason.View().substr(0, reason.View().find(kForTheProgram));
    // With nothing but separators, start is the size and end is 0, as npos + 1 wraps round; the
    // length is then taken as 0. For ": " they are 2 and 0.
    const size_t start = std::min(text.find_first_not_of(kSeparators), text.size()),
                 end = text.find_last_not_of(kSeparators) + 1;
    return file.nom_fitx_ext() << ": "
                               << std::string(text.substr(start, end > start ? end - start : 0)).c_str();
}

// Serves for one Run. Files are read in parallel into slots of their own, but the entries are kept
// and added on the calling thread, so the sets of names and images need no lock.
class MapScan {
public:
    MapScan(IndexContents& contents, ScanResult& result) : contents_(contents), result_(result) {}

    void Run(std::vector<FoundFile> files, bool readHeaders, TMonitorProc* monitor) {
        const size_t known = contents_.maps.size();
        KeepUnchanged(files);
        // Fewer entries than before means that a map is gone or has changed, even if a new one
        // takes its place later.
        result_.changed |= contents_.maps.size() != known;
        // The image of a map that was kept needs no reading, for Add would turn it away.
        std::erase_if(
            files, [&](const FoundFile& file) { return byImage_.contains(TChartIndex::KeyOf(file.name)); });

        // Emptied here and filled again by KnownAsUnreadable, so files that are gone or have
        // changed drop out of the list.
        const auto unreadable = std::exchange(contents_.unreadable, {});
        std::erase_if(files, [&](const FoundFile& file) { return KnownAsUnreadable(file, unreadable); });

        // Has its full size from the start, so that the workers can write to it at the same time.
        std::vector<NewMap> read(files.size());
        ReadAll(files, PtrIdiomaDef->Mapas[54], monitor, [&](size_t i) {  // "Indexing maps: "
            NewMap& map = read[i];
            map.entry =
                readHeaders ? ReadIndexEntry(files[i].name, map.countries, map.error) : Unread(files[i]);
        });
        // Goes in the order of the files, not in that in which they were finished.
        for (NewMap& map : read)
            if (map.entry) Add(map);
        // Comes after all maps were added, because only then is it known which images have a map.
        // An image that can't be read as a map by itself is no failure if a map file uses it.
        for (size_t i = 0; i < files.size(); i++) {
            if (read[i].entry || !read[i].error.strlen() ||
                byImage_.contains(TChartIndex::KeyOf(files[i].name)))
                continue;
            result_.failures.push_back(NamedFailure(files[i].name, read[i].error));
            contents_.unreadable.push_back({files[i].name, files[i].date});
            result_.changed = true;
        }

        // Add leaves gaps so that the positions in byImage_ stay right. Once they are closed those
        // positions no longer hold, and SortMaps needs a list without null entries.
        std::erase(contents_.maps, nullptr);
        contents_.SortMaps();
        // Needed again for the countries of entries that Add has replaced.
        DropOrphanCountries();
    }

private:
    struct NewMap {
        MapEntry entry;
        std::vector<TPaisIndice> countries;
        DString error;
    };

    // Has just a name and a date. Its image key stays empty, so it takes no part in the choice
    // between an image and its map file.
    static MapEntry Unread(const FoundFile& file) {
        auto entry = std::make_shared<TChartIndex>();
        entry->nombre = EntryName(file.name);
        entry->fileDate = file.date;
        return entry;
    }

    // Besides telling, it puts a known file back on the list.
    bool KnownAsUnreadable(const FoundFile& file, const std::vector<UnreadableMap>& unreadable) {
        const auto known = std::ranges::find(unreadable, file.name.View(),
                                             [](const UnreadableMap& map) { return map.file.View(); });
        if (known == unreadable.end() || !SameDate(known->date, file.date)) return false;
        contents_.unreadable.push_back(*known);
        return true;
    }

    void Keep(MapEntry entry) {
        names_.insert(entry->nombre.c_str());
        // Must come before the push_back, when the size is still the position that the entry will
        // get.
        if (!entry->imageKey.empty()) byImage_[entry->imageKey] = contents_.maps.size();
        contents_.maps.push_back(std::move(entry));
    }

    // Leaves the files that are new or changed.
    void KeepUnchanged(std::vector<FoundFile>& files) {
        std::unordered_map<std::string, MapEntry> old;
        for (MapEntry& entry : std::exchange(contents_.maps, {})) old[entry->nombre.c_str()] = entry;
        std::erase_if(files, [&](const FoundFile& file) {
            // The index has a map that is a folder under the folder's name, while the walk found
            // the file inside.
            const auto known = old.find(EntryName(file.name).c_str());
            if (known == old.end() || !SameDate(known->second->fileDate, file.date)) return false;
            Keep(known->second);
            return true;
        });
        // Countries of changed maps must go before Add brings them again, or they would stand
        // there twice.
        DropOrphanCountries();
    }

    // An image has one entry; a map file for it wins over the bare image.
    void Add(NewMap& map) {
        if (names_.contains(map.entry->nombre.c_str())) return;
        // Keep doesn't store empty keys, so maps without an image are not found here and don't
        // push each other out.
        if (const auto shared = byImage_.find(map.entry->imageKey); shared != byImage_.end()) {
            MapEntry& other = contents_.maps[shared->second];
            // An entry whose own name gives its image key is the bare image. If "photo.tif" is
            // there, "photo.imp" replaces it; if "photo.imp" is there, "photo.tif" is dropped.
            if (TChartIndex::KeyOf(other->nombre) != other->imageKey ||
                !map.entry->nombre.es_extension("imp"))
                return;
            // Without its name in the set, the countries of the replaced entry become orphans and
            // are removed at the end of Run.
            names_.erase(other->nombre.c_str());
            other = nullptr;
        }
        Keep(map.entry);
        std::ranges::move(map.countries, std::back_inserter(contents_.countries));
        result_.changed = true;
    }

    void DropOrphanCountries() {
        std::erase_if(contents_.countries,
                      [&](const TPaisIndice& country) { return !names_.contains(country.file.c_str()); });
    }

    IndexContents& contents_;
    ScanResult& result_;
    std::unordered_set<std::string> names_;
    std::unordered_map<std::string, size_t> byImage_;  // positions among the maps
};

// ---- Elevation models

// A known one is kept whatever its date.
bool ScanModels(IndexContents& contents, std::vector<FoundFile> files, bool readHeaders,
                TMonitorProc* monitor) {
    std::vector<std::shared_ptr<TDemIndex>> models;
    std::erase_if(files, [&](const FoundFile& file) {
        const auto known = contents.Model(file.name);
        if (known) models.push_back(known);
        return known != nullptr;
    });
    const size_t kept = models.size(), before = contents.models.size();
    // The known models stay in front, and each new file has a slot behind them: with 4 kept, file
    // 0 goes to slot 4.
    models.resize(kept + files.size());
    ReadAll(files, PtrIdiomaDef->Mapas[54], monitor, [&](size_t i) {  // "Indexing maps: "
        const auto entry = std::make_shared<TDemIndex>();
        // A model that can't be read leaves its slot null, to be erased below. It isn't remembered
        // as unreadable, so a later scan tries it again.
        if (DString ignored; readHeaders && !entry->LeeSinAlturas(files[i].name, ignored)) return;
        entry->nombre = files[i].name;
        models[kept + i] = entry;
    });
    std::erase(models, nullptr);
    contents.models = std::move(models);
    contents.SortModels();
    // Comparing with the number kept also notices an exchange: of 5 models one is gone and one is
    // new, so there are 5 again, but 4 were kept.
    return kept != before || kept != contents.models.size();
}

// ---- Tracks, routes and waypoints

TTipoObjetoGPS KindOf(const TStringNomFitx& file) { return TipoExtension(file, OBJ_None, TA_None, true); }

bool IsObjectFile(const TStringNomFitx& file) {
    const TTipoObjetoGPS kind = KindOf(file);
    return kind == OBJ_Track || kind == OBJ_Route || kind == OBJ_WaypointFile || kind == OBJ_Exchange;
}

// For files that hold no summary of their track.
bool LooksAtAllPoints(TVolGPS& track) {
    DString ignored;
    // With fewer than two points in memory the file is read once more, with other options than in
    // ReadObject; otherwise the points are there and the values are just worked out anew.
    if (track.puntos.Numero() < 2) return track.LeeEx(track.nombre, ignored, nullptr, false, nullptr);
    track.Recalculate(true, false, true, nullptr);
    return true;
}

// What the tracks and routes of a file are called, unless that is the file's name.
DString TitleOf(const TStringNomFitx& file, const VectorP<TElementoGPS>& read) {
    DString all;
    for (const TElementoGPS& element : read) {
        const auto* const track = dynamic_cast<const TVolGPS*>(&element);
        const auto* const line = dynamic_cast<const TTrackRutaBase*>(&element);
        // A track is asked first, other lines after it. Elements that are neither, such as
        // waypoints, have no title and are passed over.
        const DString title = track ? TitleOrGpxName(*track) : line ? GivenGpxName(*line, file) : DString();
        constexpr int kLongest = 1000;  // of a file with very many
        // The length is checked before a title is added, so the text can pass the limit by one
        // title: 990 characters and one of 40 make 1032, and then no more are taken.
        if (!title.strlen() || title == file.nom_fitx_sinext() || all.strlen() > kLongest) continue;
        all << (all.strlen() ? ", " : "") << title;
    }
    return all;
}

std::optional<TIndexElemRect> ReadObject(const FoundFile& file) {
    TIndexElemRect entry{file.name, KindOf(file.name), {}, file.date, {}, {}};
    VectorP<TElementoGPS> read;
    DString ignored;
    // A file of one known kind is read by an element made for it. For an exchange file the list
    // stays empty, which sends it to ReadFile, as it may hold several elements.
    if (entry.kind != OBJ_Exchange) read.Anyade(CreateElement(entry.kind, nullptr));
    if (!(read.Numero() ? read[0].LeeEx(file.name, ignored, nullptr, true, nullptr)
                        : ReadFile(entry.kind, file.name, nullptr, read, ignored, nullptr)))
        return {};
    for (TElementoGPS& element : read) {
        element.Incre_Extremos(entry.extent);
        entry.tracks += element.Tipo() == OBJ_Track;
        entry.routes += element.Tipo() == OBJ_Route;
        entry.waypointFiles += element.Tipo() == OBJ_WaypointFile;
    }
    if (entry.kind == OBJ_Track) {
        auto& track = static_cast<TVolGPS&>(read[0]);
        // Must come before the summary is made, so that this is taken from the track after all its
        // points were looked at.
        if (!entry.extent.filled && LooksAtAllPoints(track)) track.Incre_Extremos(entry.extent);
        entry.summary.emplace(track);
    }
    entry.title = TitleOf(file.name, read);
    // A file that gives neither is left out of the index, and is read again by the next scan that
    // finds it in a listed folder.
    return entry.extent.filled || entry.summary ? std::optional(entry) : std::nullopt;
}

bool ScanObjects(std::vector<TIndexElemRect>& objects, std::vector<FoundFile> files, double tolerance,
                 TMonitorProc* monitor) {
    const std::vector<TIndexElemRect> old = std::exchange(objects, {});
    // The keys are views into the names in `old`, which therefore must stay unchanged for as long
    // as this map is used.
    std::unordered_map<std::string_view, const TIndexElemRect*> byName;
    for (const TIndexElemRect& entry : old) byName[entry.file.View()] = &entry;
    std::erase_if(files, [&](const FoundFile& file) {
        const auto known = byName.find(file.name.View());
        if (known == byName.end() || !SameDate(known->second->date, file.date, tolerance)) return false;
        objects.push_back(*known->second);
        return true;
    });
    const size_t kept = objects.size();

    std::vector<std::optional<TIndexElemRect>> read(files.size());
    ReadAll(files, PtrIdiomaDef->DudazUZI[186], monitor,
            [&](size_t i) { read[i] = ReadObject(files[i]); });  // "Indexing files"
    for (auto& entry : read)
        if (entry) objects.push_back(std::move(*entry));
    // Kept and newly read entries are mixed by path, so the order doesn't depend on which of them
    // were known.
    std::ranges::sort(objects, {}, [](const TIndexElemRect& entry) { return entry.file.View(); });
    return kept != old.size() || kept != objects.size();
}

}  // namespace

void IndexContents::SortMaps() {
    // Compares the maps themselves, not the pointers, so there must be no null entry.
    const auto before = [](const MapEntry& a, const MapEntry& b) { return *a < *b; };
    if (!std::ranges::is_sorted(maps, before)) std::ranges::stable_sort(maps, before);
}

bool Extension_Mapa_Soportada(const TStringNomFitx& file) {
    constexpr const char* kExtensions[] = {"IMP", "MAP", "TIF",  "ECW",  "MPV",  "MPR",
                                           "KAP", "DBX", "RMAP", "MPVF", "HMAP", "VMAP"};
    return std::ranges::any_of(kExtensions, [&](const char* e) { return file.es_extension(e); }) ||
           PlugInFormats.EsFicheroMapa(file);
}

bool EsFitxRelieve(const TStringNomFitx& file) {
    return file.es_extension("HDR") || file.es_extension("VDEM") || PlugInFormats.EsFicheroDEMf(file) ||
           PlugInFormats.EsFicheroDEMp(file);
}

MapEntry ReadIndexEntry(const TStringNomFitx& file, std::vector<TPaisIndice>& countries, DString& error) {
    auto entry = std::make_shared<TChartIndex>();
    TTempsUTC date;
    TFitxUtils::Obten_Fecha(file, date);  // before: a change meanwhile is noticed next time
    if (!entry->LeeEx(file, error, nullptr, true, "/ignorecrypt /nocache")) return nullptr;
    // Settle still sees the real path; the name under which the index keeps a map that is a folder
    // is set after it.
    entry->nombre = file;
    // The colour depth is looked up only where reading the map didn't give it, and not for remote
    // maps.
    if (entry->imageFile.strlen() && !entry->bitsPerPixel && !entry->remote) entry->Verifica_Bits_Per_Pixel();
    entry->Settle();
    entry->nombre = EntryName(file);
    entry->fileDate = date;
    // The drawing is needed here just for its countries, so it is moved out of the entry instead
    // of staying in the index.
    if (const auto vectors = std::move(entry->vectorMap)) {
        for (int i = 0; i < vectors->countries.Numero(); i++) {
            // Countries without a local name are shown by their plain one; both lists go by the
            // same position.
            const VectorS<DString>& shown =
                vectors->localCountries.Existe(i) ? vectors->localCountries : vectors->countries;
            countries.push_back({vectors->countries[i], shown[i], entry->nombre, vectors->internationalId,
                                 vectors->seriesId});
        }
    }
    return entry;
}

static bool IsMapOrModel(const TStringNomFitx& file) {
    return Extension_Mapa_Soportada(file) || EsFitxRelieve(file);
}

// All files that there are.
struct AllFiles {
    std::vector<FoundFile> maps, models, objects;

    AllFiles(const std::vector<FoundFile>& ofMapFolders, std::vector<FoundFile> ofOthers)
        : objects(std::move(ofOthers)) {
        // Maps are asked first, so a file that would pass for both a map and a model goes to the
        // maps.
        for (const FoundFile& file : ofMapFolders)
            (Extension_Mapa_Soportada(file.name) ? maps : models).push_back(file);
    }
};

// `tolerance`: for the dates of data files.
static ScanResult Update(IndexContents& contents, AllFiles files, double tolerance, bool readHeaders,
                         TMonitorProc* monitor) {
    ScanResult result;
    MapScan(contents, result).Run(std::move(files.maps), readHeaders, monitor);
    result.changed |= ScanModels(contents, std::move(files.models), readHeaders, monitor);
    result.changed |= ScanObjects(contents.objects, std::move(files.objects), tolerance, monitor);
    return result;
}

ScanResult ScanFiles(IndexContents& contents, const std::vector<DString>& mapFolders,
                     const std::vector<DString>& objectFolders, bool readHeaders, TMonitorProc* monitor) {
    IndexContents scanned = contents;
    // With no folder known, and no date given to the walks, every folder that can be listed is
    // listed anew.
    scanned.mapFolders.clear(), scanned.objectFolders.clear();
    AllFiles files(FolderWalk(IsMapOrModel, scanned.mapFolders, {}, monitor).FilesOf(mapFolders),
                   FolderWalk(IsObjectFile, scanned.objectFolders, {}, monitor).FilesOf(objectFolders));
    const ScanResult result = Update(scanned, std::move(files), kToleranceSeconds, readHeaders, monitor);
    // A cancelled scan may have left files unread, and these would look as if they were gone, so
    // the copy is thrown away.
    if (TMonitorProc::HayStop(monitor)) return {};
    contents = std::move(scanned);
    return result;
}

ScanResult ScanChangedFolders(IndexContents& contents, const std::vector<DString>& mapFolders,
                              const std::vector<DString>& objectFolders,
                              std::filesystem::file_time_type indexed, TMonitorProc* monitor) {
    IndexContents scanned = contents;
    const auto newerThan = [&](const ListedFolders& known) {
        // The date serves for the first listing of this run. Once some folders are known, one that
        // isn't must be new, and its files count however old the folder is.
        return known.empty() ? std::optional(indexed) : std::nullopt;
    };
    FolderWalk maps(IsMapOrModel, scanned.mapFolders, newerThan(scanned.mapFolders), monitor),
        objects(IsObjectFile, scanned.objectFolders, newerThan(scanned.objectFolders), monitor);
    AllFiles files(maps.FilesOf(mapFolders), objects.FilesOf(objectFolders));
    // With the 60 seconds of a full scan, a track saved again 30 seconds after its last saving
    // would pass as unchanged. This holds for data files; maps are compared with the wider
    // tolerance here too.
    constexpr double kSavedAgain = 1;  // seconds
    ScanResult result;
    if (maps.AnyListed() || objects.AnyListed()) {
        // Update drops whatever isn't in its lists. So known files of folders that weren't listed
        // are added with their stored dates, which makes them match their own entries without a
        // look at the disk.
        const auto keep = [](const FolderWalk& walk, std::vector<FoundFile>& list, const TStringNomFitx& file,
                             const TTempsUTC& date) {
            if (!walk.HasListedFolderOf(file)) list.push_back({file, date});
        };
        for (const auto& map : scanned.maps) keep(maps, files.maps, map->nombre, map->fileDate);
        for (const UnreadableMap& map : scanned.unreadable) keep(maps, files.maps, map.file, map.date);
        // Needs no date, since ScanModels finds known models by name.
        for (const auto& model : scanned.models) keep(maps, files.models, model->nombre, {});
        for (const TIndexElemRect& entry : scanned.objects)
            keep(objects, files.objects, entry.file, entry.date);
        result = Update(scanned, std::move(files), kSavedAgain, true, monitor);
    }
    if (TMonitorProc::HayStop(monitor)) return {};
    // Done even if nothing has changed, because the folders listed now are what the next call
    // compares with.
    contents = std::move(scanned);
    return result;
}
