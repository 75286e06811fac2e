/*
 * Brings names and typed text into the forms in which they are compared, and matches typed words
 * against a name. Append makes both basic forms, the normalised one of the keys and the folded
 * one. The Without functions take folded text and loosen it further, while SpellingsOf goes back
 * from one normalised text to several possible keys. TakeWord cuts the words on which AfterWords
 * works, and the rest of a name that AfterWords returns can feed NextCharacters. Both sides of a
 * comparison must go through the same steps in the same code page.
 */
#include "geocoding/index/SearchText.h"

#include "base/TCodePageHelper.h"

namespace addressindex {

namespace {
constexpr int kUtf8 = 65001;
constexpr std::string_view kPair = "SS";

// Relies on a signed char, where bytes from 0x80 up are negative. A true result also means that
// the char may go to std::isalpha or serve as an index below 128.
bool IsAscii(char c) { return c >= 0; }

// "’", which maps have and keyboards lack. Empty: the code page lacks it too.
std::string_view CurlyApostrophe(int codepage) {
    constexpr int kFirstWindowsPage = 1250, kLastWindowsPage = 1258;
    if (codepage == kUtf8) return "\xE2\x80\x99";
    return codepage >= kFirstWindowsPage && codepage <= kLastWindowsPage ? "\x92" : "";
}

std::string_view FirstLetter(std::string_view text, int codepage) {
    return text.substr(0, TCodePageHelper::CharacterBytes(text.data(), int(text.size()), codepage));
}

bool IsLetterAlone(std::string_view text, size_t at) {
    return IsAscii(text[at]) && std::isalpha(text[at]) && (!at || text[at - 1] == ' ' || text[at - 1] == '-');
}

// macOS writes the accents of file names as marks behind their letters: U+0300 to U+036F.
void DropMarks(std::string& text, size_t from) {
    // In UTF-8 the marks are CC 80 to CC BF and CD 80 to CD AF. So each CC counts, but a CD needs
    // a second byte below B0: CD B0 is U+0370, a Greek letter.
    constexpr char kLead = '\xCC', kLastLead = '\xCD', kEnd = '\xB0';
    // After an erasure `at` stays, so several marks behind one letter all go.
    for (size_t at = from; at + 1 < text.size();)
        if (text[at] == kLead || (text[at] == kLastLead && text[at + 1] < kEnd))
            text.erase(at, 2);
        else
            at++;
}

}  // namespace

// Adds to what `out` holds already. In plain ASCII there is nothing to simplify or expand, so the
// short way gives the same text for both forms.
static void Append(std::string& out, std::string_view text, int codepage, bool folded) {
    if (std::ranges::all_of(text, IsAscii)) {
        for (const char c : text) out += c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
        return;
    }
    DString letters = InPage(text, codepage);
    letters.A_Mayusculas();
    letters.SimplificaAcentosEnyesEtc();
    if (folded) letters.ExpandeEnyesStrassenEtc();
    letters.A_Mayusculas();
    const std::string_view curly = CurlyApostrophe(codepage);
    // The steps below work from here on, so what the caller had in `out` before is left as it was.
    const size_t start = out.size();
    out += letters.View();
    if (folded && codepage == kUtf8) DropMarks(out, start);
    // An empty `curly` would be found at each place and add apostrophes without end, hence the
    // test.
    for (size_t at = start; !curly.empty() && (at = out.find(curly, at)) != std::string::npos; at++)
        out.replace(at, curly.size(), "'");
}

std::string Normalised(std::string_view text, int codepage) {
    std::string out;
    Append(out, text, codepage, false);
    return out;
}

void AppendFolded(std::string& out, std::string_view text, int codepage) {
    Append(out, text, codepage, true);
}

std::string Folded(std::string_view text, int codepage) {
    std::string out;
    AppendFolded(out, text, codepage);
    return out;
}

// Looks at the last letter kept, so "AEE" becomes "A". Names with a true "AE" lose it too
// ("MICHAEL" is "MICHAL"), so both texts compared must go through here.
std::string WithoutUmlautE(std::string_view folded) {
    std::string out;
    for (const char c : folded)
        if (c != 'E' || out.empty() || std::string_view("AOU").find(out.back()) == std::string_view::npos)
            out += c;
    return out;
}

std::string WithoutGaps(std::string_view folded) {
    // At the start `i - 1` and `i - 2` wrap round to huge values, which the size test turns into
    // "no letter". So "P.ZZA" loses its dot, while "ST.ANNA" keeps it because two letters stand
    // before it.
    const auto isLetter = [&](size_t at) {
        return at < folded.size() && (!IsAscii(folded[at]) || std::isalpha(folded[at]));
    };
    std::string out;
    for (size_t i = 0; i < folded.size(); i++) {
        const bool isGap = (folded[i] == '.' || folded[i] == '-') && isLetter(i - 1) && !isLetter(i - 2) &&
                           isLetter(i + 1) && isLetter(i + 2);
        if (!isGap) out += folded[i];
    }
    return out;
}

// Also changes texts without particles, since words are joined again by single blanks and other
// signs between them vanish: "D. JOAO" gives "D JOAO". A text of particles alone comes out empty.
std::string WithoutParticles(std::string_view folded) {
    constexpr std::string_view kParticles[] = {"DE", "DO", "DA", "DOS", "DAS", "DEL", "DI", "DU", "DES"};
    std::string out;
    for (std::string_view word = TakeWord(folded); !word.empty(); word = TakeWord(folded))
        if (!std::ranges::count(kParticles, word)) out.append(out.empty() ? "" : " ").append(word);
    return out;
}

// A code page has the letter if it still folds to "SS" after the conversion.
std::string SharpS(int codepage) {
    DString letter = InPage("\xC3\x9F", kUtf8);
    letter.ChangeCodepage(codepage);
    return Folded(letter.View(), codepage) == kPair ? Normalised(letter.View(), codepage) : "";
}

std::vector<std::string> SpellingsOf(const std::string& normalised, int codepage) {
    constexpr size_t kMost = 8;
    std::vector<std::string> all{Folded(normalised, codepage)};
    // Each text is changed only behind its last "ß", so no combination comes twice: "GROSSE
    // STRASSE" gives "GROßE STRASSE" and "GROSSE STRAßE", and the first of these gives "GROßE
    // STRAßE". Without a "ß", npos + 1 is 0, the start. The limit is tested before each text, so
    // the last one may exceed it.
    if (const std::string sharp = SharpS(codepage); !sharp.empty())
        for (size_t i = 0; i < all.size() && all.size() < kMost; i++)
            for (size_t at = all[i].rfind(sharp) + 1; (at = all[i].find(kPair, at)) != std::string::npos;
                 at++)
                all.push_back(std::string(all[i]).replace(at, kPair.size(), sharp));
    if (std::ranges::find(all, normalised) == all.end()) all.push_back(normalised);
    // Earlier maps have "L’ESCALA" in their keys, where others have a blank.
    std::string curly = normalised;
    // Goes from the last blank to the first. A longer apostrophe then shifts no place still to
    // come, and in "D L X" the "L" still has its blank in front when it is tested.
    if (const std::string_view apostrophe = CurlyApostrophe(codepage); !apostrophe.empty())
        for (size_t gap = curly.size(); gap && (gap = curly.rfind(' ', gap - 1)) != std::string::npos;)
            if (gap && IsLetterAlone(curly, gap - 1)) curly.replace(gap, 1, apostrophe);
    if (curly != normalised) all.push_back(curly);
    return all;
}

std::string KeyWords(std::string_view normalised) {
    std::string words;
    bool gap = false;
    for (const char c : normalised) {
        if (c == ' ' || c == '\'' || c == '(' || c == ')') {
            // A gap is written only before a further word, so the result has no blank at either
            // end: "L'ESCALA (GIRONA)" is "L ESCALA GIRONA".
            gap = !words.empty();
            continue;
        }
        if (std::exchange(gap, false)) words += ' ';
        words += c;
    }
    return words;
}

// The blank at the end tells the finished word "SAN " from the beginning of "SANTA".
std::string TypedWords(std::string_view normalised) {
    std::string words = KeyWords(normalised);
    if (!words.empty() && normalised.ends_with(' ')) words += ' ';
    return words;
}

// Bytes of other letters than English ones count as letters.
static bool IsInWord(char c) { return !IsAscii(c) || std::isalnum(c); }

std::string_view TakeWord(std::string_view& text) {
    const auto start = std::ranges::find_if(text, IsInWord),
               end = std::find_if_not(start, text.end(), IsInWord);
    const std::string_view word(start, end);
    text = {end, text.end()};
    return word;
}

bool HasMoreWords(std::string_view rest) {
    return std::any_of(std::ranges::find_if_not(rest, IsInWord), rest.end(), IsInWord);
}

// Where a typed word ends in a name that begins with its letters, perhaps in several words. 0: it doesn't.
static size_t EndOfWord(std::string_view name, std::string_view typed) {
    // Signs between words are passed over just before a letter is compared. "WIENERSTR" thus ends
    // at 10 in "WIENER STRASSE", and "ASSE" is left.
    size_t end = 0;
    for (const char letter : typed) {
        while (end < name.size() && !IsInWord(name[end])) end++;
        if (end == name.size() || name[end++] != letter) return 0;
    }
    return end;
}

// Where the letters of a short word end in another that begins like it: "RD" in "ROAD". 0: they aren't there.
static size_t EndOfLetters(std::string_view word, std::string_view letters, int codepage) {
    constexpr int kMostLetters = 4;
    size_t end = 0;
    for (int count = 0; !letters.empty(); count++) {
        const std::string_view letter = FirstLetter(letters, codepage);
        const size_t at = word.find(letter, end);
        // The first letter must begin the word, and a fifth one is too many. For "RD" in "ROAD", R
        // is at 0 and D at 3, so the end is 4.
        if (at == word.npos || (!count && at) || count == kMostLetters) return 0;
        end = at + letter.size();
        letters.remove_prefix(letter.size());
    }
    return end;
}

std::optional<std::string_view> AfterWords(std::string_view name, std::string_view typed, bool byLetters,
                                           int codepage) {
    bool anyBegins = false;
    for (std::string_view wanted = TakeWord(typed); !wanted.empty(); wanted = TakeWord(typed)) {
        for (size_t end = 0; !end;) {
            std::string_view after = name;
            // `from` runs to the end of the name, so a typed word may go on into the next ones.
            // What is left of a word stays in `name`, so "WIENER STR" also fits "WIENERSTRASSE".
            const std::string_view word = TakeWord(after), from(word.begin(), name.end());
            if (word.empty()) return {};
            end = EndOfWord(from, wanted);
            anyBegins |= end > 0;
            if (!end && byLetters) end = EndOfLetters(word, wanted, codepage);
            name = end ? from.substr(end) : after;
        }
    }
    // A text without words, or one matched by abbreviations alone, counts as no match.
    return anyBegins ? std::optional(name) : std::nullopt;
}

void NextCharacters::AddFirstOf(std::string_view text) {
    if (IsAscii(text[0])) {
        ascii_[size_t(text[0])] = true;
        return;
    }
    const std::string_view letter = FirstLetter(text, codepage_);
    if (!others_.contains(letter)) others_.emplace(letter);
}

void NextCharacters::AddAll(DString text) {
    text.ChangeCodepage(codepage_);
    for (std::string_view rest = text.View(); !rest.empty();
         rest.remove_prefix(FirstLetter(rest, codepage_).size()))
        AddFirstOf(rest);
}

DString NextCharacters::Text() const {
    std::string all;
    // ASCII characters come first, in the order of their codes, and a zero byte is left out.
    for (size_t c = 1; c < ascii_.size(); c++)
        if (ascii_[c]) all += char(c);
    for (const std::string& letter : others_) all += letter;
    DString text = InPage(all, codepage_);
    text.ExpandeEnyesStrassenEtc();
    return text;
}

}  // namespace addressindex
