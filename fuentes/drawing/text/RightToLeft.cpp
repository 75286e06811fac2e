/*
 * Puts text with right-to-left letters into the shapes and the order in which it is drawn from
 * left to right. ShownLetters goes through both steps: ArabizeText picks the joined form of each
 * Arabic letter while its neighbours still stand in reading order, and only then does
 * HebrewizeText reverse the runs. The latter also gives each character's index in the text it
 * received.
 */
#include "drawing/text/RightToLeft.h"

#include <algorithm>

#include "base/TCodePageHelper.h"

namespace {

constexpr std::u16string_view theSet1 =
    u"\u062C\u062D\u062E\u0647\u0639\u063A\u0641\u0642\u062B\u0635\u0636"
    u"\u0637\u0643\u0645\u0646\u062A\u0644\u0628\u064A\u0633\u0634\u0638";
// These join only the letter before them, so the letter that follows starts afresh.
constexpr std::u16string_view theSet2 =
    u"\u0627\u0623\u0625\u0622\u062F\u0630\u0631\u0632\u0648\u0624\u0629\u0649";

constexpr char16_t kYehHamza = 0x0626, kLam = 0x0644, kAlef = 0x0627, kLamAlef = 0xFEFB;

// Where the display forms of each letter from U+0621 on begin: alone, final, and for those that join the next
// letter initial and medial.
struct TForms {
    char16_t first;
    uint8_t count;
};
constexpr TForms kForms1[] = {  // U+0621 to U+063A
    {0xFE80, 1}, {0xFE81, 2}, {0xFE83, 2}, {0xFE85, 2}, {0xFE87, 2}, {0xFE89, 4}, {0xFE8D, 2},
    {0xFE8F, 4}, {0xFE93, 2}, {0xFE95, 4}, {0xFE99, 4}, {0xFE9D, 4}, {0xFEA1, 4}, {0xFEA5, 4},
    {0xFEA9, 2}, {0xFEAB, 2}, {0xFEAD, 2}, {0xFEAF, 2}, {0xFEB1, 4}, {0xFEB5, 4}, {0xFEB9, 4},
    {0xFEBD, 4}, {0xFEC1, 4}, {0xFEC5, 4}, {0xFEC9, 4}, {0xFECD, 4}};
constexpr TForms kForms2[] = {  // U+0641 to U+064A
    {0xFED1, 4}, {0xFED5, 4}, {0xFED9, 4}, {0xFEDD, 4}, {0xFEE1, 4},
    {0xFEE5, 4}, {0xFEE9, 4}, {0xFEED, 2}, {0xFEEF, 2}, {0xFEF1, 4}};

const TForms* FormsOf(char16_t c) {
    if (c >= 0x0621 && c <= 0x063A) return &kForms1[c - 0x0621];
    if (c >= 0x0641 && c <= 0x064A) return &kForms2[c - 0x0641];
    return nullptr;
}

// Yeh with hamza joins both its neighbours, like yeh.
bool JoinsNext(char16_t c) { return ArabizeIsFromTheSet1(c) || c == kYehHamza; }
bool JoinsPrevious(char16_t c) { return JoinsNext(c) || ArabizeIsFromTheSet2(c); }

enum TKind { LeftToRight, RightToLeft, Digit, Neutral, End };

TKind KindOf(char32_t c) {
    // Digits are tested first, so that Arabic ones count as digits whatever IsRightToLeft says of
    // them; numbers keep their order inside a reversed run.
    if ((c >= U'0' && c <= U'9') || (c >= 0x0660 && c <= 0x0669) || (c >= 0x06F0 && c <= 0x06F9))
        return Digit;
    if (DUString::IsRightToLeft(c)) return RightToLeft;
    const bool letter = c < 0x80 ? (c | 0x20) >= U'a' && (c | 0x20) <= U'z'
                                 : c > 0xBF && c != 0xD7 && c != 0xF7 && !(c >= 0x2000 && c <= 0x206F);
    return letter ? LeftToRight : Neutral;
}

}  // namespace

bool ArabizeIsFromTheSet1(char16_t c) { return theSet1.find(c) != theSet1.npos; }
bool ArabizeIsFromTheSet2(char16_t c) { return theSet2.find(c) != theSet2.npos; }

int ArabizeText(std::u16string& text) {
    if (std::ranges::none_of(text, FormsOf)) return 0;
    std::u16string shaped;
    shaped.reserve(text.size());
    for (size_t i = 0; i < text.size(); i++) {
        const char16_t c = text[i], next = i + 1 < text.size() ? text[i + 1] : u'\0';
        const TForms* forms = FormsOf(c);
        if (!forms) {
            shaped += c;
            continue;
        }
        const bool before = i > 0 && JoinsNext(text[i - 1]), after = JoinsPrevious(next);
        // Lam and alef merge into one sign only when lam isn't joined from before; else each gets
        // its own form. Each merger makes the text one shorter.
        if (c == kLam && next == kAlef && !before) {
            shaped += kLamAlef;
            i++;
        } else if (forms->count == 1) {
            shaped += forms->first;
        } else {
            // Adds 1 when joined from before and 2 when joined to the next: beh between two
            // joining letters becomes 0xFE8F + 1 + 2 = 0xFE92. Letters with two forms ignore what
            // follows.
            shaped += char16_t(forms->first + before + (after && forms->count == 4 ? 2 : 0));
        }
    }
    const int shorter = int(text.size() - shaped.size());
    // Spaces fill the text up to its old length; the answer tells how many there are.
    shaped.resize(text.size(), u' ');
    text.swap(shaped);
    return shorter;
}

std::vector<TShownCharacter> HebrewizeText(std::u32string_view text, bool leftwards) {
    std::vector<TShownCharacter> shown;
    for (const char32_t c : text) shown.push_back({int(shown.size()), c});
    const auto kind = [&](size_t i) { return i < text.size() ? KindOf(text[i]) : End; };
    const auto turn = [&](size_t first, size_t end) {
        std::reverse(shown.begin() + long(first), shown.begin() + long(end));
    };
    // Behind the words of one direction, with the numbers that belong to them.
    const auto end_of_words = [&](size_t first, TKind other) {
        // Signs and spaces behind the last word stay out of the run. A ")" is let in if it follows
        // directly and its "(" is inside: with capitals for right-to-left letters, the run of "AB
        // (C) d" has 6 characters.
        size_t end = first, open = 0;
        for (size_t i = first; kind(i) != other && kind(i) != End; i++) {
            open += text[i] == U'(';
            const bool closes = text[i] == U')' && open && open-- && end == i;
            if (kind(i) != Neutral || closes) end = i + 1;
        }
        return end;
    };

    for (size_t first = 0; first < text.size(); first++) {
        if (!leftwards && kind(first) != RightToLeft) continue;
        const size_t end = leftwards ? text.size() : end_of_words(first, LeftToRight);
        // What keeps its order is turned here and once more with the whole run, which restores it.
        // With capitals as right-to-left letters, "abc DEF 12" becomes "abc DEF 21" and then "abc
        // 12 FED".
        for (size_t i = first; i < end; i++) {
            size_t last = i + 1;  // of what keeps its order
            if (kind(i) == LeftToRight) {
                last = end_of_words(i, RightToLeft);
            } else if (kind(i) == Digit) {  // with one sign between digits
                while (kind(last) == Digit || (kind(last) == Neutral && kind(last + 1) == Digit &&
                                               std::u32string_view(U".,:/+-").find(text[last]) != text.npos))
                    last++;
            } else {
                static constexpr std::u32string_view kBrackets = U"()[]<>{}";
                const size_t bracket = kBrackets.find(text[i]);
                // Partners are neighbours in kBrackets, so ^ 1 swaps 0 with 1 and 2 with 3. In a
                // reversed run a bracket must face the other way to enclose the same words.
                if (bracket != kBrackets.npos) shown[i].character = kBrackets[bracket ^ 1];
            }
            turn(i, last);
            i = last - 1;
        }
        // Must come last: the steps above rely on shown[i] still belonging to text[i].
        turn(first, end);
        first = end - 1;
    }
    return shown;
}

std::u16string ShownLetters(std::u16string text) {
    if (std::ranges::none_of(text, DUString::IsRightToLeft)) return text;
    // ArabizeText keeps the length, so it doesn't matter whether size() is taken before or after
    // that call.
    text.resize(text.size() - size_t(ArabizeText(text)));
    std::u16string shown;
    for (const TShownCharacter& letter : HebrewizeText(std::u32string(text.begin(), text.end()), false))
        shown += char16_t(letter.character);
    return shown;
}
