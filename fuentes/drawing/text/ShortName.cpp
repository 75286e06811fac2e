/*
 * Fits names into a width by measuring them in the context's current font. ShortNameBelow may
 * first drop the beginning shared with the name above, then hands over to ShortName, which bisects
 * over the number of characters kept. ShrinkLetters keeps the text whole and lowers the context's
 * font size instead, which stays lowered afterwards.
 */
#include "drawing/text/ShortName.h"

#include "drawing/IDC.h"

DString ShortName(IDC& dc, const DString& name, int width) {
    if (width <= 0 || dc.GetTextExtent(name).cx <= width) return name;
    std::vector<int> starts;  // of its characters
    // Bytes 10xxxxxx continue a UTF-8 character, so a cut at one of these starts never splits a
    // letter.
    for (int i = 0; i < name.strlen(); i++)
        if ((name.View()[size_t(i)] & 0xC0) != 0x80) starts.push_back(i);
    const int count = int(starts.size());
    const auto keeping = [&](int kept) {
        // Of 5 kept characters (15 + 4) / 5 = 3 come from the end and 2 from the front.
        const int atEnd = (kept * 3 + 4) / 5;  // the end tells more
        const int head = starts[size_t(kept - atEnd)], tail = starts[size_t(count - atEnd)];
        return name.SubString(0, head) << "\u2026" << name.SubString(tail);
    };
    starts.push_back(name.strlen());
    int least = 1, most = std::max(count - 1, 1);
    while (least < most) {
        // Rounded up: with least 3 and most 4 a middle of 3 that fits would repeat for ever.
        const int middle = (least + most + 1) / 2;
        (dc.GetTextExtent(keeping(middle)).cx <= width ? least = middle : most = middle - 1);
    }
    return keeping(least);
}

DString ShortNameBelow(IDC& dc, const DString& above, const DString& name, int width) {
    constexpr std::string_view kSeparators = " -_";
    const std::string_view text = name.View(), common = above.View();
    if (common.empty() || !text.starts_with(common) || dc.GetTextExtent(name).cx <= width)
        return ShortName(dc, name, width);
    // A name that went on as a word would be cut in front and in the middle.
    const size_t rest = text.find_first_not_of(kSeparators, common.size());
    // Below "2021", "2021-10" becomes "10", but "20211" has no separator there and stays whole.
    const bool wholeWords = rest != text.npos && rest > common.size();
    return ShortName(dc, wholeWords ? name.SubString(int(rest)) : name, width);
}

void ShrinkLetters(IDC& dc, int room, const std::function<int()>& width) {
    constexpr double kSmallest = 0.7;
    const int least = int(dc.font_size * kSmallest);
    while (dc.font_size > least && width() > room) dc.font_size--;
}

void ShrinkLetters(IDC& dc, int room, const DString& text) {
    ShrinkLetters(dc, room, [&] { return dc.GetTextExtent(text).cx; });
}
