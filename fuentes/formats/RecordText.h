#pragma once

#include <charconv>
#include <concepts>
#include <span>
#include <string>
#include <string_view>

class CDString;
class TFicheroZKV;

// Numbers, words and times of text records, of which a file has millions: nothing here allocates for each, or
// depends on the locale.

inline constexpr double kSecondsPerDay = 86400;
inline constexpr double kMetresPerFoot = 0.3048;
inline constexpr std::string_view kLineEnd = "\r\n";

// A time in UTC, to the nearest millisecond.
struct CivilTime {
    int year, month, day, hour, minute, second, millisecond;

    explicit CivilTime(double secondsSince1970);
};

double StartOfDay(int year, int month, int day);  // in seconds since 1970

// The number that a text begins with, after blanks; 0 when there is none. Always finite.
double ParseReal(std::string_view text);
int ParseInt(std::string_view text);
double ParseClock(std::string_view text);   // "08:05:09.123", in seconds
double ParseIsoTime(const CDString& text);  // "2024-03-05T08:05:09Z", perhaps with a zone; 0: unreadable

std::string_view Trimmed(std::string_view text);
// never throws
std::string_view From(std::string_view text, size_t start, size_t count = std::string_view::npos);

// These fill `words` as far as it goes, and answer how many they filled.
size_t SplitAtBlanks(std::string_view text, std::span<std::string_view> words);  // no empty ones
size_t SplitFields(std::string_view text, char separator, std::span<std::string_view> words);  // as they are

// Text on its way into a file.
class RecordText {
public:
    RecordText& operator<<(std::string_view text) { return text_.append(text), *this; }
    RecordText& operator<<(const char* text) { return *this << std::string_view(text); }
    RecordText& operator<<(char c) { return text_.push_back(c), *this; }
    template <std::integral T>
    RecordText& operator<<(T number) {
        char digits[24];
        return *this << std::string_view(digits, std::to_chars(digits, std::end(digits), +number).ptr);
    }
    RecordText& operator<<(double) = delete;  // say how

    RecordText& Fixed(double number, int decimals);
    RecordText& Shortest(float number);          // that reads back the same
    RecordText& Padded(int number, int width);   // with zeros, behind the sign
    RecordText& OneLine(std::string_view text);  // line breaks become blanks

    RecordText& Date(const CivilTime& time);       // "05-MAR-24"
    RecordText& Clock(const CivilTime& time);      // "08:05:09"
    RecordText& IsoTime(double secondsSince1970);  // with milliseconds when it has some

    std::string_view View() const { return text_; }
    size_t Size() const { return text_.size(); }
    void Resize(size_t size, char fill = ' ') { text_.resize(size, fill); }
    void Clear() { text_.clear(); }

    // Both empty the text; the second only once it is large. False: the file takes no more.
    bool WriteTo(TFicheroZKV& file);
    bool WriteWhenFull(TFicheroZKV& file) { return text_.size() < kBlock || WriteTo(file); }

private:
    static constexpr size_t kBlock = 1 << 16;

    std::string text_;
};
