#include "drawing/text/RightToLeft.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr std::u16string_view theSet1 = u"\u062C\u062D\u062E\u0647\u0639\u063A\u0641\u0642\u062B\u0635\u0636"
                                        u"\u0637\u0643\u0645\u0646\u062A\u0644\u0628\u064A\u0633\u0634\u0638";
constexpr std::u16string_view theSet2 = u"\u0627\u0623\u0625\u0622\u062F\u0630\u0631\u0632\u0648\u0624\u0629\u0649";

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
        if (c == kLam && next == kAlef && !before) {
            shaped += kLamAlef;
            i++;
        } else if (forms->count == 1) {
            shaped += forms->first;
        } else {
            shaped += char16_t(forms->first + before + (after && forms->count == 4 ? 2 : 0));
        }
    }
    const int shorter = int(text.size() - shaped.size());
    shaped.resize(text.size(), u' ');
    text.swap(shaped);
    return shorter;
}

bool IsArabic(char32_t c) {
    const bool digit = (c >= 0x0660 && c <= 0x0669) || (c >= 0x06F0 && c <= 0x06F9);
    return (c >= 0x0600 && c <= 0x06FF && !digit) || (c >= 0xFB50 && c <= 0xFDFF) ||
           (c >= 0xFE70 && c <= 0xFEFE);
}
