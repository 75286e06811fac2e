#pragma once
#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

#include "base/TStringNomFitx.h"
#include "elements/lifetime/RefElemento.h"

class TBaliza;
class TVisor_VarnoGPS;

// Waypoints that went from one list into another file.
//
// When that is closed unsaved, they are back in the list: else they would be in neither file. One that saves
// itself keeps them on its disk until then. Where each is now its number tells,
// so undo and changes need no rules of their own; one that can't be found counts as where it was last.
class MovedWaypoints {
public:
    explicit MovedWaypoints(TVisor_VarnoGPS& view);
    ~MovedWaypoints();

    // Made before an element leaves its file. Only waypoints count.
    struct Leaving {
        explicit Leaving(TElementoGPS& e);

        RefElemento file, list, present;  // the last one: itself, or what was pasted for it
        ElementNumber number = 0;
        std::unique_ptr<TBaliza> waypoint;  // as it was there
    };
    void Arrived(const Leaving& from, TElementoGPS& as);  // itself, a copy, or what has taken it in

    void Cut(TElementoGPS& e);                    // one, or several; call it while they are in their file
    void Pasted(size_t which, TElementoGPS& as);  // of what was cut last
    // ... that isn't taken where it was pasted: the list that it goes back to. Null: it is somewhere.
    TElementoGPS* Refused(size_t which) const;
    void Copied();  // something else is pasted next

    void Settle();   // forgets those whose new file was saved or closed
    void GivenUp();  // ... it was closed by the user: they are back in their list, whichever it is
    // ... it will be closed unsaved, and the list is saved before.
    using GivenUpFor = std::function<bool(const TElementoGPS& file, const TElementoGPS& list)>;
    void ReturnThose(const GivenUpFor& isGivenUp);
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
    void Settle(bool givenUp);

    struct Moved {
        RefElemento own, place;  // its list, and the file where it is or was last
        std::unique_ptr<TBaliza> waypoint;
        std::vector<ElementNumber> numbers;  // of itself, and of what was pasted for it

        bool IsAway() const { return own && place && own != place; }
    };
    void Add(Moved moved);
    bool Locate(Moved& moved);  // false: its file is closed

    TVisor_VarnoGPS& view_;
    std::vector<Leaving> cut_;
    std::vector<Moved> moved_;
    std::unordered_map<ElementNumber, size_t> byNumber_;  // their places in `moved_`
    bool held_ = false;
};
