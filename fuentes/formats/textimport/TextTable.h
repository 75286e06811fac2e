#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/DecimalMark.h"
#include "base/TTemps.h"
#include "files/TFicheroZKV.h"

// Reads a table in a text file line by line, in constant memory, as UTF-8. A cell in double quotes may go on
// over several lines.
//
// The file may be UTF-8, UTF-16 with its mark, or of 8-bit letters, with any line ends. Empty lines are
// passed over. Binary data comes as lines too: cut at 64 KB, with blanks for the control characters.
class TextTable {
public:
    bool Open(const TStringNomFitx& file, DString& error);
    bool Next(std::string_view& line);  // valid until the next call; false at the end
    bool afterEmptyLine = false;        // Next has passed over some
    double Progress();                  // 0 to 1

    // Splits at each of `separators`, keeping empty values but for a last one; then each piece at runs of
    // `inner`, though not at its very start. Nothing splits between double quotes, which stay.
    static void Split(std::string_view line, std::string_view separators, std::string_view inner,
                      std::vector<std::string_view>& values);
    static std::string_view Unquoted(std::string_view value);  // and without blanks around it
    // A number with "." or "," before its decimals, maybe with marks between its thousands, or an angle with
    // its hemisphere; none for words. `decimal`: the mark before the decimals of a table in metres, or 0.
    static std::optional<double> Coordinate(std::string_view value, char decimal = 0);
    // Its leading number, which may have marks between its thousands. `decimal`: the mark before the decimals
    // of its table, or 0. `mostThousands`: as for WithoutGroups.
    static double Number(std::string_view value, char decimal, size_t mostThousands = kGroupOfThousands);
    // The mark before decimals, if the number can't be read otherwise; else 0.
    static char DecimalMark(std::string_view number, size_t mostThousands = kGroupOfThousands);
    // Puts a date or a time of day into `time`: they may come in either order, and a date may bring its time.
    // `monthFirst` is for dates that can be read both ways.
    static bool ReadTime(const DString& text, bool isDate, TTemps& time, bool monthFirst = false);
    // Also the heading of a column may: "Time (UTC)".
    static bool TellsZone(std::string_view dateOrTime);
    static std::optional<bool> MonthComesFirst(std::string_view date);  // none if it doesn't tell

private:
    bool Refill();
    // From next_, without the line end. The first leaves out as many bytes.
    size_t UpToLineEnd(size_t from);
    size_t UpToRowEnd();

    TFicheroZKV file_;
    enum { Bytes, Utf16, Utf16BigEndian } encoding_ = Bytes;
    std::string buffer_, converted_;
    size_t next_ = 0;
    bool afterReturn_ = false, cellsSpanLines_ = true;
};
