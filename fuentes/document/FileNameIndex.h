#pragma once
#include <functional>
#include <string>
#include <unordered_map>

#include "base/TStringNomFitx.h"

class TElementoGPS;

// The path that tells one file from another: absolute, without links, "." and "..". Letter case counts. A
// name that leads to no folder on this machine stays as it is.
std::string ResolvedPath(const TStringNomFitx& name);
bool SameFile(const TStringNomFitx& a, const TStringNomFitx& b);

// Finds open elements by their file. Elements change their names without telling anybody, so each answer is
// checked, and a name that isn't known has the names compared once; only those that changed are resolved.
class FileNameIndex {
public:
    using Visitor = std::function<void(TElementoGPS&)>;
    // `forEach` visits the open elements; of two with one file the first counts. `isOpen` bears stale
    // pointers.
    FileNameIndex(std::function<void(const Visitor&)> forEach,
                  std::function<bool(const TElementoGPS*)> isOpen)
        : forEach_(std::move(forEach)), isOpen_(std::move(isOpen)) {}

    TElementoGPS* Find(const TStringNomFitx& name);

private:
    struct Entry {
        TElementoGPS* element;
        std::string name, resolved;
    };
    TElementoGPS* Known(const std::string& resolved) const;
    void Update();

    std::function<void(const Visitor&)> forEach_;
    std::function<bool(const TElementoGPS*)> isOpen_;
    std::vector<Entry> entries_;  // in the order of the last visit
    std::unordered_map<std::string, size_t> byPath_;
};
