#pragma once
#include <charconv>
#include <string_view>

#include "base/ErrorTexts.h"
#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/math/Vector2D.h"

// What the readers and writers of grid files share.
namespace gridtext {

constexpr int kWgs84 = 0;  // datum
constexpr int kReadingText = TFicheroZKV::MF_Read | TFicheroZKV::MF_Text;
constexpr int kReadingBytes = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary;
constexpr int kWritingBytes = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary;

// "Cancelled by the user"
inline bool Cancelled(DString& error) { return Fail(error, PtrIdiomaDef->DudazUZI[81]); }

// The number that a text begins with, "nan" too; 0 without one.
inline double Number(std::string_view text) {
    double value = 0;
    if (text.starts_with('+')) text.remove_prefix(1);
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

// A trimmed header line as its first word in capitals, and the rest. False: it has no second word.
inline bool SplitKey(const DString& line, DString& key, DString& value) {
    const int blank = line.strchrs(0, " \t");
    if (blank <= 0) return false;
    key = line.SubString(0, blank);
    key.A_Mayusculas();
    value = line.SubString(blank);
    value.Saca_EspaciosTabs_AntesDespues();
    return value.strlen() > 0;
}

// In cells, from the place that the keys name to a node: corners are those of the cell around it.
inline void TakeInset(const DString& key, vector2D& inset) {
    constexpr double kToTheMiddle = 0.5;
    if (key == "XLLCORNER") inset.x = kToTheMiddle;
    if (key == "YLLCORNER") inset.y = kToTheMiddle;
}

}  // namespace gridtext
