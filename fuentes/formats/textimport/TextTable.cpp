/*
 * Turns text of differing encodings into UTF-8 rows, and the cells of a row into numbers, angles
 * and times. Open must come first, as it tells the encoding by the mark in the first bytes. Next
 * asks UpToRowEnd for the length of a row; this goes line by line through UpToLineEnd, which calls
 * Refill while no line end is buffered. Lengths count from next_, so they stay right when Refill
 * moves the text to the front of buffer_. The static functions keep no state: they work on the
 * views that the caller hands over.
 */
#include "formats/textimport/TextTable.h"

#include <charconv>
#include <cmath>

#include "base/TCodePageHelper.h"
#include "files/codecs/UTF8.h"
#include "formats/RecordText.h"
#include "geo/positions/TPuntoGrados.h"

namespace {

constexpr size_t kBlockBytes = 64 * 1024;
// The first is little-endian, so Refill swaps the bytes of the other order before it converts.
constexpr int kUtf16 = 1200, kUtf8 = 65001;

// Calls `piece` with what stands between the separators, the last one too.
template <class Piece>
void SplitAt(std::string_view text, std::string_view separators, size_t from, Piece piece) {
    size_t start = 0;
    bool quoted = false;
    // A quote that is open is closed by the next one, even behind a figure; only opening depends
    // on what stands in front. So in 41°23'45",2 the quote opens nothing and the comma still
    // splits. Separators before `from` count as text.
    for (size_t i = 0; i < text.size(); i++) {
        // Behind a figure it stands for seconds, or inches.
        if (text[i] == '"' && (quoted || i == 0 || text[i - 1] < '0' || text[i - 1] > '9')) quoted = !quoted;
        if (quoted || i < from || std::ranges::find(separators, text[i]) == separators.end()) continue;
        piece(text.substr(start, i - start), false);
        start = i + 1;
    }
    piece(text.substr(start), true);
}

// Whether a table's text, told piece by piece, stands within a cell in quotes.
class CellQuotes {
public:
    // Lasts from one Read to the next, so that a row can be told line by line.
    bool open = false;

    void Read(std::string_view text) {
        if (!open && text.find('"') == text.npos) return;
        // In "a""b" the second quote closes and the third, right behind it, opens again, so the
        // cell ends at the fourth. In 5" x the quote follows a figure and turns nothing.
        bool mayOpen = !open;  // at the beginning of a cell, and behind a quote: two of them mean one
        for (const char c : text) {
            const bool turns = c == '"' && (open || mayOpen);
            open ^= turns;
            mayOpen = turns || c == ',' || c == ';' || c == '\t' || (mayOpen && c == ' ');
        }
    }
};

// The whole text must be one number: "1,5" gives 1.5, but "1,234.5" becomes "1.234.5", where
// reading stops at the second point, and gives none. from_chars takes no "+", hence its removal,
// but does take "inf" and "nan", hence the last test.
std::optional<double> PlainNumber(std::string_view text) {
    char digits[40];
    if (text.starts_with('+')) text.remove_prefix(1);
    if (text.size() > sizeof digits) return {};
    const char* end = std::ranges::replace_copy(text, digits, ',', '.').out;
    double number = 0;
    const auto read = std::from_chars(digits, end, number);
    return read.ec == std::errc() && read.ptr == end && std::isfinite(number) ? std::optional(number)
                                                                              : std::nullopt;
}

}  // namespace

bool TextTable::Open(const TStringNomFitx& file, DString& error) {
    if (!file_.Abre(file, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, &error)) return false;
    char first[3];
    // A file of fewer than three bytes gives a shorter mark, which then matches less; a negative
    // result counts as nothing read.
    const std::string_view mark(first, std::max(file_.ReadUpTo(first, sizeof first), 0LL));
    encoding_ = mark.starts_with("\xFF\xFE") ? Utf16 : mark.starts_with("\xFE\xFF") ? Utf16BigEndian : Bytes;
    // The three bytes are consumed by now, so the file must go back: behind the mark, or to 0
    // without one.
    return file_.Posicionate(encoding_ != Bytes ? 2 : mark == "\xEF\xBB\xBF" ? 3 : 0);
}

double TextTable::Progress() {
    // The position is that of the last block read, so it runs ahead of the rows handed out. An
    // empty file is divided by 1.
    return double(file_.PosActual64()) / double(std::max(file_.FileSize64(), 1LL));
}

bool TextTable::Refill() {
    std::string block(kBlockBytes, '\0');
    block.resize(std::max(file_.ReadUpTo(block.data(), kBlockBytes), 0LL));
    if (encoding_ == Utf16BigEndian)
        for (size_t i = 0; i + 1 < block.size(); i += 2) std::swap(block[i], block[i + 1]);
    // converted_ is scratch space here and holds a converted row in Next, which is one reason why
    // a row lasts only until the next call.
    if (encoding_ != Bytes && TCodePageHelper::Convierte(block, kUtf16, kUtf8, converted_))
        block.swap(converted_);
    size_t kept = 0;
    for (const char c : block) {
        // afterReturn_ outlives the block, so "\r\n" gives one line end even when the two fall
        // into different blocks. In "\r\n\n" the last one is kept, as the character before it
        // wasn't a return.
        if (std::exchange(afterReturn_, c == '\r') && c == '\n') continue;
        const bool isControl = static_cast<unsigned char>(c) < ' ' && c != '\n' && c != '\t';
        block[kept++] = c == '\r' ? '\n' : isControl ? ' ' : c;
    }
    // Drops the rows already handed out. Views into buffer_ end here, and next_ becomes 0, so
    // callers must add their offsets to it anew.
    buffer_.erase(0, std::exchange(next_, 0));
    buffer_.append(block, 0, kept);
    // Judged by what was read, not by what was kept: a block with nothing but the "\n" of a "\r\n"
    // adds no text, yet isn't the end.
    return !block.empty();
}

size_t TextTable::UpToLineEnd(size_t from) {
    // Without a line end the search goes on until 64 KB or more are waiting; then, or at the end
    // of the file, all that is buffered passes as one line.
    size_t end = buffer_.find('\n', next_ + from);
    while (end == buffer_.npos && buffer_.size() - next_ < kBlockBytes && Refill())
        end = buffer_.find('\n', next_ + from);
    return std::min(end, buffer_.size()) - next_;
}

size_t TextTable::UpToRowEnd() {
    const size_t firstLine = UpToLineEnd(0);
    CellQuotes quotes;
    for (size_t from = 0, end = firstLine; cellsSpanLines_; from = end + 1, end = UpToLineEnd(from)) {
        quotes.Read(std::string_view(buffer_).substr(next_ + from, end - from));
        if (!quotes.open) return end;
        // False when no line end was found at `end` or 64 KB are reached with the quote still
        // open. The row is then its first line alone, and from there on quotes join no lines in
        // this file; otherwise each later row could swallow as much again.
        cellsSpanLines_ = next_ + end < buffer_.size() && end < kBlockBytes;  // one is never closed
    }
    return firstLine;
}

bool TextTable::Next(std::string_view& line) {
    afterEmptyLine = false;
    do {
        const size_t length = UpToRowEnd();
        // Tested only after UpToRowEnd, which fills the buffer: before the first call it is empty
        // as well.
        if (next_ == buffer_.size()) return false;
        line = std::string_view(buffer_).substr(next_, length);
        // The 1 is the line end. A last line may lack it: with "ab" left, 3 is cut to 2.
        next_ = std::min(next_ + line.size() + 1, buffer_.size());
        afterEmptyLine |= line.empty();
    } while (line.empty());
    // Decided for each row, so that one with old letters is converted while valid UTF-8 beside it
    // stays. If the conversion fails, the row is passed on unchanged.
    if (UTF8::ValidPart(line) < line.size() &&
        TCodePageHelper::Convierte(line, TCodePageHelper::OldTexts, kUtf8, converted_))
        line = converted_;
    return true;
}

void TextTable::Split(std::string_view line, std::string_view separators, std::string_view inner,
                      std::vector<std::string_view>& values) {
    values.clear();
    SplitAt(line, separators, 0, [&](std::string_view piece, bool last) {
        // "a;b;" gives two values, but "a;;b" gives three, so the columns behind an empty one keep
        // their places.
        if (piece.empty() && last) return;
        if (piece.empty() || inner.empty()) return values.push_back(piece);
        // With a blank as `inner`, " 5  6" gives " 5" and "6": the blank at 0 doesn't split, and
        // the empty value between the two others is dropped.
        SplitAt(piece, inner, 1, [&](std::string_view value, bool) {
            if (!value.empty()) values.push_back(value);
        });
    });
}

std::string_view TextTable::Unquoted(std::string_view value) {
    while (value.starts_with(' ')) value.remove_prefix(1);
    while (value.ends_with(' ')) value.remove_suffix(1);
    // A lone quote isn't a pair and stays. Blanks within the quotes stay too, as do doubled
    // quotes.
    const bool quoted = value.size() > 1 && value.starts_with('"') && value.ends_with('"');
    return quoted ? value.substr(1, value.size() - 2) : value;
}

std::optional<double> TextTable::Coordinate(std::string_view value, char decimal) {
    const size_t first = value.find_first_of(",."), last = value.find_last_of(",.");
    // With "." before decimals, the "," in "4,123,456.7" comes first and so must stand between
    // thousands. Without a known mark the value is first tried as it is.
    const bool grouped = decimal && first != value.npos && value[first] != decimal;
    if (const auto number = grouped ? PlainNumber(WithoutGroups(value, decimal)) : PlainNumber(value))
        return number;
    // But "41.123.456" is what a spreadsheet has made of degrees: its beginning is right.
    if (first == last || value[first] != value[last])
        if (const std::optional<double> number = PlainNumber(WithoutGroups(value, 0))) return number;
    // What is no number is prepared for Lee_Coord as an angle: with points for commas and a plain
    // minus sign.
    DString angle(value.data(), static_cast<int>(value.size())), letters, error;
    angle.Sustituye(',', '.');
    angle.Sustituye("\u2212", "-");
    for (const char c : value)
        if (const char capital = static_cast<char>(c & ~0x20); capital >= 'A' && capital <= 'Z')
            letters << capital;
    letters.Elimina_Frase("GR");
    if (letters.strlen() > 1) return {};  // such as the heading "X_WGS84"
    // The sign becomes a hemisphere: "-3°30'" is read as "3°30'S". What Lee_Coord says of latitude
    // isn't used, so the letter serves a longitude just as well.
    if (!letters.strlen()) angle << (angle.Elimina_Caracter('-') ? 'S' : 'N');
    bool latitude = false;
    double degrees = 0;
    return TPuntoGrados::Lee_Coord(angle, latitude, degrees, error) ? std::optional(degrees) : std::nullopt;
}

double TextTable::Number(std::string_view value, char decimal, size_t mostThousands) {
    // Most have nothing to group.
    const size_t end = value.find_first_not_of("-0123456789");
    // A short cut: "12.5" in a table with "." goes straight to PlainNumber, while "1,234.5" or
    // "12.5 m" takes the longer way below.
    if (end == value.npos ||
        (value[end] == decimal && value.find_first_not_of("0123456789", end + 1) == value.npos))
        if (const std::optional<double> number = PlainNumber(value)) return *number;
    return DString(WithoutGroups(value, decimal, mostThousands).c_str()).atof(true);
}

char TextTable::DecimalMark(std::string_view number, size_t mostThousands) {
    const size_t last = number.find_last_of(",.");
    if (last == number.npos) return 0;
    const char mark = number[last], other = mark == '.' ? ',' : '.';
    // Tries the other mark as the one before decimals. If the last mark survives that, as in
    // "1,5", it can't stand between thousands and is the decimal mark itself.
    if (WithoutGroups(number, other, mostThousands).find(mark) != std::string::npos) return mark;
    // In "1,234,567" the comma occurs twice and only groups, so decimals would have the point.
    // "1,234" can be read both ways and gives 0.
    return number.find(mark) < last ? other : '\0';
}

// Loggers write "240601" and "080500": in pairs of digits, but for the first.
static std::string WithMarks(std::string_view text, char mark, size_t fewest, size_t most) {
    const size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
    std::string marked(text);
    // Both callers ask for at least 5 digits, so `digits - 4` below doesn't wrap around.
    if (digits < fewest || digits > most || (digits < text.size() && !strchr(" .TZ", text[digits])))
        return marked;
    // From the back, so that the first mark doesn't shift the place of the second: "80500" becomes
    // "805:00", then "8:05:00".
    marked.insert(digits - 2, 1, mark);
    marked.insert(digits - 4, 1, mark);
    return marked;
}

// Also "8:05", and "8:05 PM" as tables write it in America.
static bool ReadHour(std::string_view text, TTemps& time) {
    std::string hour = WithMarks(text, ':', 5, 6);
    const size_t colon = hour.find(':');
    if (colon != hour.npos && hour.find(':', colon + 1) == hour.npos)
        hour.insert(std::min(hour.find_first_not_of("0123456789", colon + 1), hour.size()), ":00");
    // A copy, so that a text that is no hour leaves `time` as it was.
    TTemps read = time;
    if (!read.Lee_Hora(hour.c_str())) return false;
    // "8:05 PM" gives 8 % 12 + 12 = 20 and "12:05 AM" gives 0. Hours above 12 are left alone.
    const size_t half = hour.find_first_of("AaPp", colon);
    if (half != hour.npos && hour.find_first_of("Mm", half) != hour.npos && read.Hora <= 12)
        read.Hora = read.Hora % 12 + (hour[half] == 'P' || hour[half] == 'p' ? 12 : 0);
    time = read;
    return true;
}

// "1718265000" and "1718265000.25"; with three digits more the milliseconds since 1970.
static bool ReadSeconds(std::string_view text, TTemps& time) {
    constexpr size_t kSecondsDigits = 10, kMillisecondsDigits = 13;
    const size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
    // Exactly these lengths, so that a date such as "20240601" isn't taken for seconds.
    if (digits != kSecondsDigits && digits != kMillisecondsDigits) return false;
    const std::optional<double> number = PlainNumber(text);
    if (number) time = TTemps(digits == kSecondsDigits ? *number : *number / 1000);
    return number.has_value();
}

// As in "08:05:00+02:00".
static bool TakeZone(std::string_view zone, TTemps& time) {
    // Writes the time out as GPX text and reads it again with the zone in place of "Z", so that
    // Lee_Temps_GPX works out the shift and a change of day.
    std::string withZone(Set_Temps_GPX(time).View());
    withZone.back() = ' ';  // "Z"
    return Lee_Temps_GPX((withZone += zone).c_str(), time);
}

static bool ReadHourWithZone(std::string_view text, TTemps& time) {
    if (!ReadHour(text, time)) return false;
    // A sign counts only behind the first colon.
    const size_t zone = text.find_first_of("+-", text.find(':'));
    return zone == text.npos || TakeZone(text.substr(zone), time);
}

std::optional<bool> TextTable::MonthComesFirst(std::string_view date) {
    const auto number = [&date] {
        unsigned value = 0;
        const auto read = std::from_chars(date.data(), date.data() + date.size(), value);
        date.remove_prefix(size_t(read.ptr - date.data()));
        return value;
    };
    constexpr unsigned kMonths = 12;
    const unsigned first = number();
    if (!first) return {};  // a heading
    // "13/6/2024" and "2024-06-13" end here, as no month is above 12; so do dates with points.
    if (first > kMonths || (!date.starts_with('/') && !date.starts_with('-'))) return false;
    date.remove_prefix(1);
    const unsigned second = number();
    // "6/13/2024" gives true and "6/7/2024" none. A second part that isn't a number, as in
    // "6-Jun-2024", means the day came first.
    return second > kMonths ? std::optional(true) : second ? std::nullopt : std::optional(false);
}

bool TextTable::TellsZone(std::string_view text) {
    TTemps ignored;
    const auto has = [text](std::string_view sign, size_t from = 0) {
        return text.find(sign, from) != text.npos;
    };
    // "-" counts only behind a colon, since dates have it too. Seconds since 1970 need no zone.
    return has("UTC") || has("GMT") || has("+") || has("-", text.find(':')) || text.ends_with('Z') ||
           ReadSeconds(text, ignored);
}

bool TextTable::ReadTime(const DString& text, bool isDate, TTemps& time, bool monthFirst) {
    // An hour may come before its date, and then stands on the first day of 1970 until the date is
    // read.
    if (time.Es_NULL()) time = TTemps(1970, 1, 1, 0, 0, 0);
    if (!isDate) return ReadHourWithZone(text.View(), time);
    if (ReadSeconds(text.View(), time)) return true;
    // An hour that was read before may have gone over midnight by its zone.
    const double carried = std::floor(time.Segs1970() / kSecondsPerDay);
    const std::string date = WithMarks(text.View(), '-', 6, 8);
    if (!(date != text.View() ? time.Lee_Fecha_aaaa_mm_dd(date.c_str()) : time.Lee_Fecha_X(text)))
        return false;
    // "6/7/2024" is swapped when the table has months first. A date that tells its own order stays
    // as it was read.
    if (monthFirst && !MonthComesFirst(text.View())) std::swap(time.Dia, time.Mes);
    // "00:30+02:00" read first lands on 31 December 1969, so `carried` is -1 and the date goes
    // back a day. When `time` already held a real date, the number is far larger and is ignored.
    if (std::abs(carried) == 1) time = TTemps(time.Segs1970() + carried * kSecondsPerDay);
    // Searched behind the first digit, so that the "T" or the blank of a leading "Tue " isn't
    // taken for the start of the hour.
    const size_t end = text.View().find_first_of(" T", text.View().find_first_of("0123456789"));
    TTemps withHour = time;
    const size_t zone = text.View().find_first_of("+-", end);
    // Midnight is what tables write where the hour has a column of its own.
    if (end != std::string_view::npos && ReadHour(text.View().substr(end + 1), withHour) &&
        (withHour.Hora || withHour.Minuto || withHour.Segundo > 0))
        time = withHour;
    return zone == std::string_view::npos || TakeZone(text.View().substr(zone), time);
}
