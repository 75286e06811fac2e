#pragma once
#include <string>
#include <string_view>

class DString;
class TStringNomFitx;

// Code pages and letters.
//
// A code page is a number: 1200 UTF-16 (little endian), 65001 UTF-8, others as Windows numbers them. 0, 2 and
// negative ones mean the program's own page. 1 is the 8-bit page of old binary files and of GPS devices:
// writing it gives Windows-1252, with "?" for what it lacks; reading it takes valid UTF-8 as UTF-8 and
// anything else as Windows-1252. No page needs a file. All functions may be called from any thread.
struct TCodePageHelper {
    // For reading text files that don't tell their page: valid UTF-8 as UTF-8, and anything else as Windows
    // wrote it in the country of this computer.
    static constexpr int OldTexts = 3;
    static void SetCountry(const char* locale);  // "pl_PL.UTF-8"; Western until then

    static int CodepageNameToNum(const char* name);  // any case; 0 for an unknown name
    static const char* CodepageNumToName(int cp);    // 65001 -> "UTF-8"; "" when it has none
    static int Normalise(int cp);                    // the program's page as its own number
    static bool AbreCodepage(int cp);                // whether texts can be converted from and to it
    static bool AbreCodepage(const TStringNomFitx& file, int cp);  // the same: no file is read

    // The page that bytes are to be read with: page 1 and the program's own are decided here.
    static int ReadingPage(std::string_view t, int cp);
    // Bytes of a text: up to its zero, or at most n unless n < 0. UTF-16 may hold zero bytes.
    static int Length(const char* t, int n, int cp);

    // Bytes that mean nothing in their page come out as U+FFFD, characters that a page lacks as "?".
    static std::u16string A_UTF16(std::string_view t, int cp);
    static std::string FromUtf16(std::u16string_view t, int cp);
    // false, with `out` untouched, when the bytes are the same in both pages
    static bool Convierte(std::string_view t, int from, int to, std::string& out);

    // One letter, for Latin, Greek and Cyrillic; others stay as they are.
    static char32_t Upper(char32_t c);
    static char32_t Lower(char32_t c);
    static char32_t WithoutAccent(char32_t c);  // "é" -> "e", "ñ" -> "n"
    static const char* Expanded(char32_t c);    // "ß" -> "ss", "æ" -> "ae"; null for other letters

    // Changes each letter of n bytes in place, -> the new length, which is never greater. What isn't valid in
    // the page or has no such letter there stays. `sameLength` leaves the letters that would shorten it.
    static int ChangeLetters(char* t, int n, int cp, char32_t (*letter)(char32_t), bool sameLength = false);
    static void ToUpperCase(char* t, int from, int n);        // n bytes, in the program's page, same length
    static int CharacterBytes(const char* t, int n, int cp);  // of the first character of n > 0 bytes

    static void Init();
    static void DeleteGlobals();  // closes the converters of the calling thread
};

// A UTF-16 text, as fonts and the layout of lines need it. Positions and lengths count units.
class DUString {
public:
    static int default_codepage;  // the program's: 65001 until the language sets another

    DUString(const char* t = "", int n = -1, int cp = 0);  // n bytes; -1: up to the zero
    explicit DUString(std::u16string t) : text_(std::move(t)) {}

    const char16_t* c_str() const { return text_.c_str(); }
    char16_t& operator[](int i) { return text_[i]; }
    char16_t operator[](int i) const { return text_[i]; }
    int wcslen() const { return static_cast<int>(text_.size()); }
    int strlen() const { return wcslen(); }
    static int wcslen(const char16_t* t) { return static_cast<int>(std::char_traits<char16_t>::length(t)); }
    int to_UTF16(char16_t* buf) const;  // copies it with its final zero, -> length
    DString Texto(int cp = 0) const;    // back to bytes

    void insertAt(int i, char16_t c);
    void Reverse(int first, int last);  // both included, cut to the text

    // From the order of reading to that of display: reverses everything, then turns the runs of other
    // scripts than Hebrew and Arabic back. Both ends included.
    void ReverseFrase() { ReverseFrase(0, wcslen() - 1); }
    void ReverseFrase(int from, int end);
    static bool IsRightToLeft(char32_t c) {  // Hebrew and Arabic
        return (c >= 0x590 && c <= 0x6FF) || (c >= 0xFB10 && c <= 0xFDFF) || (c >= 0xFE70 && c <= 0xFEFE);
    }

private:
    std::u16string text_;
};
