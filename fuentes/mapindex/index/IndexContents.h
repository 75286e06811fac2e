#pragma once
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "geo/positions/TRectCoord.h"
#include "mapindex/index/TChartIndex.h"
#include "tracks/TVolGPSresum.h"

class TDemIndex;

// What a map index holds, how it is found on the disk, and how it is kept between runs.

// A file of tracks, routes or waypoints.
struct TIndexElemRect {
    TStringNomFitx file;
    TTipoObjetoGPS kind = OBJ_None;
    TRectCoord extent;
    TTempsUTC date;                       // of the file, when it was read
    std::optional<TVolGPSresum> summary;  // of a track
    DString title;                        // what its tracks and routes are called, where that isn't its name
    int tracks = 0, routes = 0, waypointFiles = 0;  // that it holds
};

// A country that a vector map covers.
struct TPaisIndice {
    DString name, displayName;
    TStringNomFitx file;
    int internationalId = 0, seriesId = 0;
};

// Isn't tried again until it changes, or the user asks for a scan.
struct UnreadableMap {
    TStringNomFitx file;
    TTempsUTC date;  // of the file, when it was tried
};

// What a folder held when it was last listed.
struct ListedFolder {
    std::filesystem::file_time_type changed;
    std::string real;  // its path without links
    std::vector<std::string> inside;
};
using ListedFolders = std::unordered_map<std::string, ListedFolder>;

// A copy shares the map entries, so a scan can work on one while the index is shown.
struct IndexContents {
    std::vector<std::shared_ptr<TChartIndex>> maps;  // in the order of TChartBase
    std::vector<TIndexElemRect> objects;
    std::vector<TPaisIndice> countries;
    std::vector<std::shared_ptr<TDemIndex>> models;  // by path
    std::vector<UnreadableMap> unreadable;
    ListedFolders mapFolders, objectFolders;  // of this run

    void SortMaps();
    void SortModels();
    std::shared_ptr<TDemIndex> Model(const TStringNomFitx& file) const;  // null: none
};

// ---- Scanning (IndexScan.cpp) ----

bool Extension_Mapa_Soportada(const TStringNomFitx& file);
bool EsFitxRelieve(const TStringNomFitx& file);

// Reads a map's header, and appends its countries; null: it can't be read.
std::shared_ptr<TChartIndex> ReadIndexEntry(const TStringNomFitx& file, std::vector<TPaisIndice>& countries,
                                            DString& error);

struct ScanResult {
    bool changed = false;
    std::vector<DString> failures;  // a line for each map that gave a reason
};

// Brings `contents` up to date with the folders, reading only what is new or changed. After a cancel it is as
// it was. Any thread.
ScanResult ScanFiles(IndexContents& contents, const std::vector<DString>& mapFolders,
                     const std::vector<DString>& objectFolders, bool readHeaders, TMonitorProc* monitor);
// The same, listing only folders that have changed since they were last listed. Where this run hasn't listed
// any, that is `indexed`. A file that was changed in its place is left for the next scan.
ScanResult ScanChangedFolders(IndexContents& contents, const std::vector<DString>& mapFolders,
                              const std::vector<DString>& objectFolders,
                              std::filesystem::file_time_type indexed, TMonitorProc* monitor);

// ---- "indexmap.dat" (IndexFile.cpp; docs/map-index.md) ----

enum class IndexFileState {
    // Outdated: of another language or other borders
    Read,
    Absent,
    Outdated,
    Damaged
};

// all or nothing
IndexFileState Abre_Fichero_Indice(const TStringNomFitx& file, IndexContents& contents, DString& error);
bool Guarda_Fichero_Indice(const TStringNomFitx& file, const IndexContents& contents, DString& error);
