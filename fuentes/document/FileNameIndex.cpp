/*
 * Answers which open element belongs to a file, through a map from resolved paths to positions in
 * a list of the elements last visited. Find asks the map first; a miss, or a hit that no longer
 * fits, makes Update bring list and map in line with the open elements, and the map is asked once
 * more.
 */
#include "document/FileNameIndex.h"

#include <filesystem>

#include "elements/TElementoGPS.h"

std::string ResolvedPath(const TStringNomFitx& name) {
    TStringNomFitx path = name;
    path.Arregla_dir_carac();
    // A bare or relative name must not come to depend on the working directory.
    if (!path.View().starts_with('/')) return path.c_str();
    std::error_code error;
    std::string resolved = std::filesystem::weakly_canonical(path.c_str(), error);
    if (error) return path.c_str();
    // So "/a/new/" and "/a/new" compare equal; the root keeps its slash.
    if (resolved.size() > 1 && resolved.back() == '/') resolved.pop_back();
    return resolved;
}

bool SameFile(const TStringNomFitx& a, const TStringNomFitx& b) {
    return a.View() == b.View() || ResolvedPath(a) == ResolvedPath(b);
}

TElementoGPS* FileNameIndex::Find(const TStringNomFitx& name) {
    if (!name.strlen()) return nullptr;
    const std::string resolved = ResolvedPath(name);
    if (TElementoGPS* known = Known(resolved)) return known;
    Update();
    return Known(resolved);
}

TElementoGPS* FileNameIndex::Known(const std::string& resolved) const {
    const auto found = byPath_.find(resolved);
    if (found == byPath_.end()) return nullptr;
    const Entry& entry = entries_[found->second];
    // The pointer may be stale, so isOpen_ has to come before the name is read through it.
    return isOpen_(entry.element) && entry.element->nombre.View() == entry.name ? entry.element : nullptr;
}

void FileNameIndex::Update() {
    // Mostly nothing has changed, or files were added at the end.
    size_t same = 0;
    std::vector<TElementoGPS*> rest;
    forEach_([&](TElementoGPS& e) {
        if (rest.empty() && same < entries_.size() && entries_[same].element == &e &&
            entries_[same].name == e.nombre.View())
            same++;
        else
            rest.push_back(&e);
    });
    std::unordered_map<std::string, std::string> resolvedBefore;
    // Popping from the back keeps the positions below `same` valid. With A, B, C listed and B
    // closed, `same` is 1: B and C go, and C returns with the path it had. A path that points
    // below `same` belongs to an earlier element and stays.
    for (; entries_.size() > same; entries_.pop_back()) {
        Entry& last = entries_.back();
        if (const auto i = byPath_.find(last.resolved); i != byPath_.end() && i->second >= same)
            byPath_.erase(i);
        resolvedBefore.emplace(std::move(last.name), std::move(last.resolved));
    }
    for (TElementoGPS* e : rest) {
        const auto before = resolvedBefore.find(e->nombre.c_str());
        entries_.push_back({e, e->nombre.c_str(),
                            before != resolvedBefore.end() ? before->second : ResolvedPath(e->nombre)});
        byPath_.try_emplace(entries_.back().resolved, entries_.size() - 1);
    }
}
