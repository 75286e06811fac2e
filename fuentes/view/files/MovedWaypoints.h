#pragma once
#include <memory>
#include <vector>

#include "base/TStringNomFitx.h"
#include "elements/lifetime/RefElemento.h"

class TBaliza;
class TVisor_VarnoGPS;

// Waypoints that were moved out of a file that saves itself, or into one, which undo may take them out of.
//
// On the disk that file keeps them until their new one is saved; else, should that never be, they would be in
// none. When the new file is closed unsaved, they are back.
class MovedWaypoints {
public:
    explicit MovedWaypoints(TVisor_VarnoGPS& view);
    ~MovedWaypoints();

    void Cut(TElementoGPS& e);        // one, or several; call it while they are in their file
    void Pasted(TElementoGPS& into);  // what was cut last
    void Copied();                    // something else is pasted next
    void Dragged(const TElementoGPS& e, TElementoGPS& from, TElementoGPS& into);
    void Settle();  // forgets those whose new file was saved or closed
    // Over a log-out, which keeps what isn't saved: else the next start would have them in both files.
    void Keep(const TStringNomFitx& list) const;
    void TakeUp(const TStringNomFitx& list);
    void Cambia_Datums_Todo(int from, int to);

    // For as long as it lives, their old files hold them. Around whatever saves.
    class InOldFiles {
    public:
        explicit InOldFiles(MovedWaypoints& moved, const TElementoGPS* only = nullptr);
        ~InOldFiles();
        InOldFiles(const InOldFiles&) = delete;
        InOldFiles& operator=(const InOldFiles&) = delete;

    private:
        MovedWaypoints& moved_;
        const bool first_;  // saving may ask, and others be saved meanwhile
        std::vector<std::pair<RefElemento, const TBaliza*>> added_;
    };

private:
    struct Moved {
        RefElemento from, into;
        std::unique_ptr<TBaliza> waypoint;
        int cutNumber = 0;    // 0: dragged
        bool isBack = false;  // in its old file, or moved on; undo may put it into that one again
    };

    void Note(const TBaliza& waypoint, TElementoGPS* from, TElementoGPS* into, int cutNumber);

    TVisor_VarnoGPS& view_;
    std::vector<Moved> cut_, moved_;
    int cutNumber_ = 0;
    bool held_ = false;
};
