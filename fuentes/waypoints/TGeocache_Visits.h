#pragma once
#include <string>
#include <unordered_map>

#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

class TValCampo;
enum TEnumCampo : int;

// The user's log of visits to geocaches, by their codes: "geocache_visits.txt" in the waypoints folder.
//
// The file is read once, and again when it has changed; that is looked at twice a second at most. Main thread
// only.
class TGeocache_Visits {
public:
    // The fields of a waypoint's visit, its date and its comment.
    void Retorna_Val_Campo(const CDString& code, TEnumCampo field, TValCampo& value);
    // and saves
    bool Modifica_Campo(const CDString& code, TEnumCampo field, const TValCampo& value, DString& error);
    bool IsFound(const CDString& code);

    static void GetListaStatus(VectorP<TValCampo>& choices);
    static TStringNomFitx GetFileName();
    void Vacia() { *this = {}; }  // forgets what was read

private:
    struct Visit {
        std::string date, status, note;
    };

    const Visit& Lee_wpt(const CDString& code);
    bool Guarda_wpt(const std::string& code, const Visit& visit, DString& error);
    void Refresh();
    void TakeLine(std::string_view line);

    std::unordered_map<std::string, Visit> visits_;
    std::string stamp_;  // name, size and time of the file that was read
    unsigned lookedAt_ = 0;
    std::string lastWritten_;  // its line, the file's last, is replaced by the next one of the same code
    long long lastOffset_ = 0;
};
extern TGeocache_Visits geocache_visits;
