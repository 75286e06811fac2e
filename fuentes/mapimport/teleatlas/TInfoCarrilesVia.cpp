/*
 * Keeps what is known of each lane in one word, lane 1 first, and writes the lanes as a short text
 * for a turn. The four Anyade_Registro methods pass through Change, each touching bits of its own,
 * so the tables may come in any order. Get_Lane_Info reads the words once they are filled.
 */
#include "mapimport/teleatlas/TInfoCarrilesVia.h"

#include "mapimport/JobWork.h"

namespace {

// Bits 0 to 8 hold the arrows, 9 to 12 the divider, 13 and 14 the directions in which the lane is
// open, and 15 whether it ends.
constexpr int kArrows = 0x1FF, kHighestArrow = 0x100, kDividerShift = 9, kDividerTypes = 15;
constexpr int kOpenForwards = 1 << 13, kOpenBackwards = 1 << 14, kEnds = 1 << 15;
constexpr char kClosedLane = 'z';

// 0: it has none.
char GetLaneIcon(int arrows, bool selected) {
    // The place in this list gives the letter: arrows 3 are tenth, so 'j', or 'J' if selected. The
    // list ends at 'x', which leaves 'z' free for closed lanes.
    constexpr int kFromA[] = {0,   1,  2,  4,   8,  16,  32, 64,  128, 3,   5,  9,
                              129, 65, 33, 130, 68, 131, 69, 132, 66,  136, 34, 256};
    const auto found = std::ranges::find(kFromA, arrows);
    return found == std::end(kFromA) ? '\0' : char((selected ? 'A' : 'a') + (found - kFromA));
}

// Arrows without a letter are told one by one, from the highest; of a lane that isn't selected only until the
// rest has one.
void AddLetters(DString& text, int arrows, bool selected, std::map<int, int>& unknown) {
    if (const char letter = GetLaneIcon(arrows, selected)) return void(text << letter);
    unknown[arrows]++;
    // Arrows 7 have no letter. Unselected they give "dj": 'd' for 4, then 'j' for the remaining 3.
    // Selected they give "DCB", one letter for each arrow.
    for (int bit = kHighestArrow; bit; bit >>= 1) {
        if (!(arrows & bit)) continue;
        text << GetLaneIcon(bit, selected);
        arrows ^= bit;
        if (const char rest = GetLaneIcon(arrows, false); rest && !selected) return void(text << rest);
    }
}

char DividerDigit(int word, bool forwards) {
    enum Type { SolidOnTheLeft = 4, SolidOnTheRight, Last, None = kDividerTypes };
    int type = word >> kDividerShift & kDividerTypes;
    if (type > Last && type != None) FailJob(DString("Nonexistent lane separator ") << type);
    // Seen from the other direction left and right change places: 4 + 5 - 4 = 5.
    if (!forwards && (type == SolidOnTheLeft || type == SolidOnTheRight))
        type = SolidOnTheLeft + SolidOnTheRight - type;
    return char('0' + (type == None ? 0 : type));
}

}  // namespace

void TInfoCarrilesVia::Change(const DString& validity, int cleared, int set) {
    // The first character of the text isn't a lane: "R110" covers three lanes and marks the first
    // two. An empty text gives -1 and changes nothing, and a shorter one doesn't shrink the list.
    const int count = validity.strlen() - 1;
    if (count > std::ssize(words)) words.resize(count);
    for (int lane = 0; lane < count; lane++)
        if (validity[lane + 1] == '1') words[lane] = uint16_t((words[lane] & ~cleared) | set);
}

void TInfoCarrilesVia::Anyade_Registro_LL(const DString& validity, int type) {
    Change(validity, kDividerTypes << kDividerShift, (type & kDividerTypes) << kDividerShift);
}

void TInfoCarrilesVia::Anyade_Registro_LD(const DString& validity, int arrows) {
    // Nothing is cleared, so the arrows of several records add up.
    Change(validity, 0, arrows & kArrows);
}

void TInfoCarrilesVia::Anyade_Registro_LF(const DString& validity, int flow) {
    enum Flow { ClosedForwards = 2, ClosedBackwards, Closed };
    constexpr int kBoth = kOpenForwards | kOpenBackwards;
    // Any other flow opens the lane both ways.
    Change(validity, kBoth,
           flow == ClosedForwards    ? kOpenBackwards
           : flow == ClosedBackwards ? kOpenForwards
           : flow == Closed          ? 0
                                     : kBoth);
}

void TInfoCarrilesVia::Anyade_Registro_LE(const DString& validity, int laneEnd) {
    Change(validity, kEnds, laneEnd > 0 ? kEnds : 0);
}

DString TInfoCarrilesVia::Get_Lane_Info(const std::set<int>& selected, bool forwards,
                                        std::map<int, int>& unknown) const {
    const int count = int(words.size());
    // For selected lanes with arrows 3 and 1 this ends as 1, the arrow they share.
    int common = kArrows;  // of the selected lanes
    for (int lane = 0; lane < count; lane++)
        if (selected.contains(lane + 1)) common &= words[lane];

    DString text = "#";
    for (int k = 0; k < count; k++) {
        // Forwards, the lanes are written from the highest number down; backwards, from the first
        // up.
        const int lane = forwards ? count - 1 - k : k, arrows = words[lane] & kArrows;
        if (!(words[lane] & (forwards ? kOpenForwards : kOpenBackwards))) {
            text << kClosedLane;
        } else if (!selected.contains(lane + 1)) {
            AddLetters(text, arrows, false, unknown);
        } else {
            // With common 1, a lane with arrows 3 gives "cB": its other arrow in small letters,
            // then the shared one in capitals. If the selected lanes share none, each shows all
            // its own in capitals.
            if (common && arrows != common) AddLetters(text, arrows ^ common, false, unknown);
            AddLetters(text, common ? common : arrows, true, unknown);
        }
        // A divider is kept with the lower-numbered of the two lanes it parts. Of three lanes
        // forwards, the first written is words[2], and the divider after it comes from words[1].
        if (k < count - 1) text << DividerDigit(words[forwards ? lane - 1 : lane], forwards);
    }
    return text;
}
