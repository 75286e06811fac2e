/*
 * Reads a node's folders and replaces its children with what was found, using the former nodes
 * again where it can, so that pointers to them and their summaries survive. Run indexes the former
 * nodes by name, lists the folders, reads the track summaries in parallel, and only then takes the
 * tree's `mutex` to hand over the result. New nodes wait in `loose_` until Commit, so a scan that
 * gives way to somebody waiting leaves the list of children as it was. A stop through the monitor
 * still commits what was found. Leftover nodes are retired, not deleted at once.
 */
#include "document/folders/FolderScan.h"

#include <map>

#include "base/TMonitorProc.h"
#include "base/threads/Parallel.h"
#include "document/FileNameIndex.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/folders/TIteradorFitx.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/SportNames.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/CategoryFilters.h"
#include "tracks/fields/FieldTexts.h"

namespace {

// Counted per folder when the scan decides on date groups, and per group when one is divided
// further: 10 stay a plain list, 11 are grouped.
constexpr size_t kMostUngrouped = 10;
constexpr int kDayLevel = 2;

bool HasSummary(const TStringNomFitx& path) {
    return path.es_extension("TRK") || path.es_extension("BTRK") || path.es_extension("IGC");
}

bool KeepsActivity(const TStringNomFitx& file) {
    return file.es_extension("TRK") || file.es_extension("BTRK");
}

bool ReadTrack(TVolGPS& track, const TStringNomFitx& file, bool headerOnly) {
    try {
        DString error;
        if (!track.LeeEx(file, error, nullptr, headerOnly, nullptr)) return false;
    } catch (...) {  // a damaged file shows without a summary
        return false;
    }
    if (!KeepsActivity(file)) GuessActivity(track, file);
    return true;
}

// Both paths must be resolved already. The character after the prefix decides, so that `/a/bc`
// doesn't lie in `/a/b`; `/` needs its own case, as its only slash is part of the prefix.
bool LiesIn(std::string_view path, std::string_view folder) {
    return path.starts_with(folder) &&
           (path.size() == folder.size() || path[folder.size()] == '/' || folder == "/");
}

}  // namespace

FolderScan::FolderScan(TManagerFiles& node, TMonitorProc* monitor)
    : node_(node), root_(*node.raiz), tree_(*root_.shared_), monitor_(monitor) {
    const auto& folders = Config->Directorios;
    DString pois;
    passedOver_ = {ResolvedPath(folders.SpeedCams.d_str()), ResolvedPath(Config->GetDirPOIs(pois))};
    if (root_.tipo_raiz != OBJ_Track || folders.Hide_Recorded_Tracks)
        passedOver_.insert(ResolvedPath(folders.Recorded_Tracks4.d_str()));
    if (root_.withRoutes)
        for (const std::string& folder : SplitFolders(Config->GetDirRutas(true)))
            ofRoutes_.push_back(ResolvedPath(folder.c_str()));
    filtered_ = AnyCategoryFilter();
}

bool FolderScan::Stopped() const { return tree_.waiting || TMonitorProc::HayStop(monitor_); }

void FolderScan::Run(const std::vector<std::string>& folders) {
    // The children are read here without a lock: whoever changes them must hold `changing`, which
    // the caller has.
    NotePrevious(node_.hijos);
    NotePrevious(node_.reserva);
    bool large = false;
    for (const std::string& folder : folders) large |= size_t(ScanOne(folder)) > kMostUngrouped;
    ReadSummaries();
    const auto lock = node_.Lock();
    if (!tree_.waiting) {
        Commit(large);
        node_.hora_escaneo = double(std::time(nullptr));
        // A folder that changed after its reading began leaves the node unscanned, so the next
        // Scan reads it again.
        node_.escaneado =
            std::ranges::none_of(folders, [&](const auto& f) { return tree_.changedFolders.contains(f); });
    }
    for (auto& [key, gone] : loose_) tree_.Retire(std::move(gone));
    for (auto& [key, gone] : groups_) tree_.Retire(std::move(gone));
}

// Date groups are seen through, since they are built anew. An element that its node holds itself
// has no file to be found again, so the node goes straight to `found_`. Of two nodes with one name
// the first is kept, and the other is retired with the leftovers.
void FolderScan::NotePrevious(const Nodes& nodes) {
    for (const Node& node : nodes)
        if (node->tipo_nodo == TManagerFiles::NODE_DateGroup)
            NotePrevious(node->hijos);
        else if (node->elem_propio)
            found_.push_back(node.get());
        else
            previous_.emplace(node->nombre.View(), node.get());
}

// ---- Reading the folders

int FolderScan::ScanOne(const std::string& folder) {
    const bool onDisk = FactsOfFile(folder.c_str()).kind == FileFacts::Folder;  // else an archive or a server
    // Watching starts and the old mark goes before the listing, so that a change made while it
    // runs is marked anew and Run can see it.
    if (onDisk) tree_.Watch(folder);
    {
        const auto lock = node_.Lock();
        tree_.changedFolders.erase(folder);
    }
    const TStringNomFitx pattern = (folder + "/*.*").c_str();
    if (monitor_) monitor_->Process = pattern;
    int files = 0;
    for (TIteradorFitx entry(pattern, monitor_); !Stopped() && entry.Siguiente();) {
        // "Scanning: "
        if (monitor_) monitor_->Process = DString(PtrIdiomaDef->Fendrilo[23000]) << entry.nom_fitx_ext();
        const FileFacts facts =
            onDisk ? FactsOfFile(entry) : FileFacts{entry.IsFolder ? FileFacts::Folder : FileFacts::File};
        if (facts.kind == FileFacts::File) files += TakeFile(entry, facts);
        if (facts.kind == FileFacts::Folder) TakeFolder(entry, folder);
    }
    return files;
}

TManagerFiles& FolderScan::newSubItem(const TStringNomFitx& path, TManagerFiles::NodeKind kind) {
    // Taking the entry out of `previous_` keeps a node from being found twice, which Commit relies
    // on. A former node of another kind, such as a folder now replaced by a file, isn't used
    // again.
    if (const auto known = previous_.extract(path.View()); known && known.mapped()->tipo_nodo == kind)
        return *known.mapped();
    auto node = std::make_unique<TManagerFiles>(&root_, &node_);
    node->nombre = path;
    node->nom_mostrado = path.nom_fitx_ext();
    node->tipo_nodo = kind;
    node->tipo_objeto = root_.tipo_raiz;
    if (kind == TManagerFiles::NODE_Folder) node->bits.expandido = ListDirExpanded.IsDirExp(*node);
    return *loose_.emplace(node.get(), std::move(node)).first->second;
}

bool FolderScan::TakesRoutesOf(const TStringNomFitx& file) const {
    return root_.withRoutes && std::ranges::none_of(ofRoutes_, [&](const std::string& folder) {
               return LiesIn(ResolvedPath(file.npath()), folder);
           });
}

// An exchange file may hold tracks, routes or waypoints, so the extension doesn't settle its kind
// and the content is looked into. Two shortcuts save that reading: an unchanged file keeps the
// kind of its node, and one found useless before is skipped while its time and size are the same.
TTipoObjetoGPS FolderScan::KindOf(const TStringNomFitx& path, const FileFacts& facts,
                                  const TManagerFiles* unchanged) const {
    const TTipoObjetoGPS kind = TipoExtension(path, OBJ_None, TA_None, true);
    if (kind != OBJ_Exchange || root_.tipo_raiz == OBJ_None || root_.tipo_secundario == kind) return kind;
    if (unchanged) return unchanged->tipo_objeto;
    const auto before = tree_.unwanted.find(path.c_str());
    if (before != tree_.unwanted.end() && facts.changed && before->second.changed == facts.changed &&
        before->second.size == facts.size)
        return kind;
    // The root's own kind is tried first: a GPX file with both tracks and routes counts as a track
    // under a root of tracks.
    if (TGestorGPXvarno::Smell_GPX(path, root_.tipo_raiz)) return root_.tipo_raiz;
    if (TakesRoutesOf(path) && TGestorGPXvarno::Smell_GPX(path, OBJ_Route)) return OBJ_Route;
    tree_.unwanted[path.c_str()] = facts;
    return kind;
}

bool FolderScan::TakeFile(const TStringNomFitx& path, const FileFacts& facts) {
    const auto known = previous_.find(path.View());
    const bool unchanged = known != previous_.end() && facts.changed &&
                           known->second->changed_ == facts.changed && known->second->size_ == facts.size;
    const TTipoObjetoGPS kind = KindOf(path, facts, unchanged ? known->second : nullptr);
    if (root_.tipo_secundario == OBJ_FixSpeedcam &&
        (kind != OBJ_WaypointFile || path.nom_fitx_ext().strstr("-FixSpeedcam") < 0))
        return false;
    const bool second = (root_.tipo_secundario != OBJ_None && kind == root_.tipo_secundario) ||
                        (kind == OBJ_Route && TakesRoutesOf(path));
    if (!second && kind != root_.tipo_raiz && root_.tipo_raiz != OBJ_None) return false;

    // From here on `known` is invalid, since newSubItem takes its entry out of the map.
    TManagerFiles& entry = newSubItem(path, TManagerFiles::NODE_File);
    found_.push_back(&entry);
    const bool asFiltered = filtered_ && facts.changed && !HasSummary(path);
    // Another program's track that was listed while no filter was on has no summary; once a filter
    // is on, it is read although the file hasn't changed.
    if (unchanged && (entry.tipo_objeto != OBJ_Track || !asFiltered || entry.resumen)) return true;
    if (second) entry.tipo_objeto = kind;
    if (entry.tipo_objeto == OBJ_Track && (HasSummary(path) || asFiltered)) {
        toRead_.emplace_back(&entry, facts);
    } else {
        const auto lock = node_.Lock();
        entry.resumen.reset();  // of the file as it was
        entry.categories_.clear();
        entry.size_ = facts.size;
        entry.changed_ = facts.changed;
    }
    return true;
}

// On all cores: other programs' files are read whole. After a cancel the others are still unknown.
void FolderScan::ReadSummaries() {
    if (toRead_.empty()) return;
    DString scanning = PtrIdiomaDef->Fendrilo[23000];  // "Scanning: "
    scanning.Saca_Espacios_AntesDespues();
    if (monitor_) monitor_->Process = scanning;  // its percentage follows
    ParallelFor(
        toRead_.size(),
        [&](size_t i) {
            if (Stopped()) return;
            const auto& [entry, facts] = toRead_[i];
            ReadSummary(*entry);
            // Noted only after the reading: an entry that a stop has skipped keeps its former size
            // and time, so the next scan still finds it to be read.
            entry->size_ = facts.size;
            entry->changed_ = facts.changed;
        },
        monitor_);
}

void FolderScan::ReadSummary(TManagerFiles& entry) {
    const TElemsIO::Unattended askNothing;
    TVolGPS track(nullptr);
    const bool read = ReadTrack(track, entry.nombre, true);
    TCategoria& activity = *track.Category(CAMPO_CategoryActivity);
    if (read && activity.valor == kActivityWalking && !KeepsActivity(entry.nombre) &&
        track.puntos.Numero() <= 1) {  // whether it is too fast for a walk, only all of its points tell
        TVolGPS whole(nullptr);
        const bool opens = ReadTrack(whole, entry.nombre, false) && whole.con_posiciones;
        activity = opens ? whole.Category(CAMPO_CategoryActivity)->valor : -1;
    }
    const bool hasPoints = read && track.puntos.Numero() > 0;
    // The file is read before the lock is taken, so whoever looks at the tree waits only for the
    // copying.
    const auto lock = node_.Lock();
    entry.resumen = hasPoints ? std::make_unique<TVolGPSresum>(track) : nullptr;
    entry.categories_.clear();
    for (const TCategoria& category : track.categorias)
        if (read) entry.categories_.push_back(category);
    entry.coord_inicio = hasPoints ? track.puntos[0].Coord : TPuntoCoord();
}

// A link can lead back to a folder above it, and the tree would never end. A link in `/a/b` to
// `/a` is caught by the first test, as the parent `/a/b` lies in `/a`. The loop asks the same of
// the folders that the tree came through, which after a link may lie elsewhere.
bool FolderScan::LeadsBack(const std::string& resolved, const std::string& parent) const {
    if (LiesIn(ResolvedPath(parent.c_str()), resolved)) return true;
    for (auto* above = &node_; above; above = dynamic_cast<TManagerFiles*>(above->padre))
        if (above->tipo_nodo == TManagerFiles::NODE_Folder &&
            LiesIn(ResolvedPath(above->nombre.npath()), resolved))
            return true;
    return false;
}

void FolderScan::TakeFolder(const TStringNomFitx& path, const std::string& parent) {
    if (root_.tipo_secundario == OBJ_FixSpeedcam) return;
    const std::string resolved = ResolvedPath(path);
    if (passedOver_.contains(resolved) || LeadsBack(resolved, parent)) return;
    TManagerFiles& folder = newSubItem(path, TManagerFiles::NODE_Folder);
    // Only closed folders in an open node or in the root are looked into. Such a folder is closed
    // itself, so its own scan doesn't look further ahead; otherwise one scan could go on through
    // the whole disk.
    const bool looksAhead = !folder.bits.expandido && (node_.bits.expandido || &node_ == &root_);
    if (!looksAhead || HoldsSomething(folder)) found_.push_back(&folder);
}

// A folder that holds nothing, or only a folder that holds nothing, isn't worth a row.
bool FolderScan::HoldsSomething(TManagerFiles& folder) {
    const auto scan = [&](TManagerFiles& node) {
        if (const auto lock = node_.Lock(); tree_.changedFolders.contains(node.nombre.c_str()))
            node.escaneado = false;
        node.Scan(monitor_);
    };
    scan(folder);
    if (folder.hijos.size() != 1 || folder.hijos[0]->tipo_nodo == TManagerFiles::NODE_File)
        return !folder.hijos.empty();
    scan(*folder.hijos[0]);
    return !folder.hijos[0]->hijos.empty();
}

// ---- Giving the node its children

void FolderScan::Unpack(Nodes& nodes) {
    for (Node& node : std::exchange(nodes, {})) {
        if (node->tipo_nodo != TManagerFiles::NODE_DateGroup) {
            loose_.emplace(node.get(), std::move(node));
            continue;
        }
        // The children leave first, so a group is empty whether it is retired or used again by
        // TakeGroup.
        Unpack(node->hijos);
        if (Node twin = std::exchange(groups_[node->nom_mostrado.c_str()], nullptr))
            tree_.Retire(std::move(twin));
        groups_[node->nom_mostrado.c_str()] = std::move(node);
    }
}

void FolderScan::Commit(bool byDates) {
    // From here `loose_` owns the former nodes besides the new ones, so a node in `found_` can be
    // taken out of it whichever it was.
    Unpack(node_.hijos);
    Unpack(node_.reserva);
    if (byDates) {
        std::vector<std::pair<std::string, TManagerFiles*>> order;
        for (TManagerFiles* node : found_) {
            DString key = node->nombre;
            key.A_Mayusculas();
            order.emplace_back(key.c_str(), node);
        }
        std::ranges::stable_sort(
            order, std::greater(), [](const auto& entry) -> auto& { return entry.first; });
        std::ranges::copy(order | std::views::values, found_.begin());
    }
    for (TManagerFiles* node : found_) {
        node->padre = &node_;
        node_.hijos.push_back(std::move(loose_.extract(node).mapped()));
    }
    if (byDates) AgrupaPorFechas(node_, 0);
    for (const Node& child : node_.hijos) tree_.SetListed(*child, true);
}

void FolderScan::AgrupaPorFechas(TManagerFiles& node, int level) {
    std::map<int, Node, std::greater<>> byDate;
    Nodes undated;
    for (Node& child : std::exchange(node.hijos, {})) {
        DString label;
        const int date = TManagerFiles::GetLevelFechaValue(child->nom_mostrado, level, level == 0, label);
        // For `2024-05-12 Ride.trk` the levels give 2024, 5 and 12, and the groups show `2024`,
        // `2024-05` and `2024-05-12`. A name such as `2024 Alps.trk` gives 0 for the month, so it
        // stays directly in its year, behind the months.
        if (date <= 0) {
            undated.push_back(std::move(child));
            continue;
        }
        Node& group = byDate[date];
        if (!group) group = TakeGroup(node, level ? DString(node.nom_mostrado) << "-" << label : label);
        child->padre = group.get();
        group->hijos.push_back(std::move(child));
    }
    for (auto& [date, group] : byDate) {
        if (level < kDayLevel && group->hijos.size() > kMostUngrouped) AgrupaPorFechas(*group, level + 1);
        node.hijos.push_back(std::move(group));
    }
    std::ranges::move(undated | std::views::reverse, std::back_inserter(node.hijos));  // by name, from A to Z
}

// A former group with the same label is used again, so that it stays open and pointers to it hold.
// ListDirExpanded is asked only about a new one, because it forgets what it has answered.
FolderScan::Node FolderScan::TakeGroup(TManagerFiles& parent, const DString& shown) {
    auto former = groups_.extract(shown.c_str());
    Node group = former ? std::move(former.mapped()) : std::make_unique<TManagerFiles>(&root_, nullptr);
    group->padre = &parent;
    group->escaneado = true;
    if (former) return group;
    group->tipo_nodo = TManagerFiles::NODE_DateGroup;
    group->nom_mostrado = shown;
    group->bits.expandido = ListDirExpanded.IsDirExp(*group);
    return group;
}

int TManagerFiles::GetLevelFechaValue(const DString& name, int level, bool top, DString& label) {
    constexpr int kFirstYear = 1900, kLastYear = 2100, kMonthAt = 5, kDayAt = 8;
    if (level == 0) {
        const int year = name.SubString(0, 4).atoi();
        if (year < kFirstYear || year > kLastYear) return -1;
        label = year;
        return year;
    }
    if (top || level < 0 || level > kDayLevel) return -1;
    const int at = level == kDayLevel ? kDayAt : kMonthAt;
    label = name.SubString(at, at + 2);
    return label.atoi();
}
