#pragma once
#include <filesystem>
#include <string>
#include <unordered_map>

#include "mapindex/index/TIndiceMapas.h"

class TDatos_VarnoGPS;

// Finds what the user may want to open or to go to: the files of the map index and those that are open, the
// waypoints in them, addresses and places.

// The bits of the setting `Search_Objects`.
enum SearchKinds : int {
    FIND_Maps = 1,
    FIND_Tracks = 2,
    FIND_ElevationModels = 4,
    FIND_WaypointFiles = 8,
    FIND_Routes = 16,
    FIND_Photos = 32,
    FIND_WebMaps = 64,
    FIND_Waypoints = 128,
    FIND_Addresses = 256,
    FIND_Places = 512,
};

struct FoundItem : TItemElemRectRet {
    DString name;  // of what was found within the file; empty: the file itself
    SearchKinds sort = FIND_Maps;
    double distance = -1;  // metres from the place of the search; negative: unknown

    DString GetNom() const {
        if (name.strlen()) return name;
        return title.strlen() ? DString(title) << " (" << file.nom_fitx_ext() << ")" : file.nom_fitx_ext();
    }
};

// It remembers the waypoints of the files that it has read: a further search reads only those that changed.
class FileSearch {
public:
    struct Question {
        TPuntoCoord point;
        float radius = -1;  // metres; negative, or with a name: anywhere. Else the nearest come first
        DString name;       // as it was typed; without one only files are found
        int kinds = ~0;
    };
    static constexpr size_t kMostResults = 1000;  // no waypoint, address or place is added beyond them

    // Main thread; files are read behind the wait window. What is gone or damaged is passed over. What has
    // the words as they were typed comes first.
    std::vector<FoundItem> Run(TDatos_VarnoGPS& document, const Question& question);

    // Any thread, but one at a time.
    void FindWaypoints(const std::vector<TIndexElemRect>& files, const SoughtName& sought,
                       std::vector<FoundItem>& found, TMonitorProc* monitor);
    int filesRead = 0;

private:
    struct Waypoint {
        DString text;  // name, two blanks, description
        TPuntoCoord position;
    };
    struct KnownFile {
        std::filesystem::file_time_type changed;
        uintmax_t size = 0;
        std::vector<Waypoint> waypoints;
    };
    void ReadChanged(const std::vector<TIndexElemRect>& files, TMonitorProc* monitor);
    std::vector<FoundItem> Collect(TDatos_VarnoGPS& document, const Question& question);
    static void Measure(TDatos_VarnoGPS& document, const TPuntoCoord& from, std::vector<FoundItem>& found);
    static std::vector<Waypoint> WaypointsOf(const TStringNomFitx& file);
    static void AddWaypoints(TElementoGPS& element, std::vector<Waypoint>& waypoints);

    std::unordered_map<std::string, KnownFile> known_;
    std::unordered_map<std::string, std::vector<Waypoint>> openNow_;
};
