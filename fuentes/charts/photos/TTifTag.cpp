#include "charts/photos/TTifTag.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/DecimalMark.h"
#include "base/TCodePageHelper.h"
#include "geo/positions/TPuntoGrados.h"

namespace {

struct Name {
    uint16_t number;
    const char* text;
};

constexpr Name kGpsNames[] = {{0, "GPS-Version"},  {1, "GPS-Lat. Ref"},  {2, "GPS-Latitude"},
                              {3, "GPS-Lon. Ref"}, {4, "GPS-Longitude"}, {5, "GPS-Alt. Ref"},
                              {6, "GPS-Altitude"}, {7, "GPS-Timestamp"}, {18, "GPS-Datum"}};

constexpr Name kNames[] = {{259, "Compression"},
                           {270, "Image Description"},
                           {271, "Make"},
                           {272, "Model"},
                           {274, "Orientation"},
                           {282, "X Resolution"},
                           {283, "Y Resolution"},
                           {296, "Resolution Unit"},
                           {305, "Software Used"},
                           {306, "Date Time"},
                           {513, "JPEG Interchange Format"},
                           {514, "JPEG Interchange Format Length"},
                           {531, "YCBCRPositioning"},
                           {532, "Reference Black-White"},
                           {18246, "Rating"},
                           {33434, "ExposureTime"},
                           {33437, "Fnumber"},
                           {34665, "EXIF IFD Pointer"},
                           {34850, "Exposure Program"},
                           {34853, "GPS IFD Offset"},
                           {34855, "ISO Speed ratings"},
                           {36864, "EXIF Version"},
                           {36867, "Date Time Original"},
                           {36868, "Date Time Digitized"},
                           {37121, "Components configuration"},
                           {37122, "Compressed Bits per pixel"},
                           {37380, "Exposure Bias Value"},
                           {37381, "MAX Aperture Ratio Value"},
                           {37382, "Subject Distance"},
                           {37383, "METERING Mode"},
                           {37384, "Light source"},
                           {37385, "Flash"},
                           {37386, "Focal Length"},
                           {37500, "Make RNote"},
                           {37510, "User comments"},
                           {40091, "XP Tittle"},
                           {40092, "XP COMMENT"},
                           {40094, "XP ETIQUETA"},
                           {40095, "XP SUBJECT"},
                           {40209, "TAG_VARNOGPS_MARK"},
                           {40960, "Make Value"},
                           {40961, "Color Space"},
                           {40962, "Pixel XDimension"},
                           {40963, "Pixel YDimension"},
                           {40965, "Interoperability IFD Pointer"},
                           {41728, "File Source"},
                           {41729, "Scene Type"},
                           {41986, "Strip Byte Counts"},
                           {41989, "Strip Offsets"},
                           {41990, "Compression"}};

// With one of them a comment begins. Some programs leave it out, or empty.
constexpr std::string_view kAsciiCode("ASCII\0\0\0", 8), kUnicodeCode("UNICODE\0", 8),
    kNoCode("\0\0\0\0\0\0\0\0", 8);

template <class T>
T Element(const std::string& data, size_t i) {
    T value;
    std::memcpy(&value, data.data() + i * sizeof value, sizeof value);
    return value;
}

template <class T>
TTifTag Made(ExifDirectory directory, ExifTag number, TTifTag::Type type, std::span<const T> values) {
    return {.directory = directory,
            .number = number,
            .type = type,
            .count = uint32_t(values.size_bytes() / size_t(TTifTag::ElementSize(type))),
            .data = std::string(reinterpret_cast<const char*>(values.data()), values.size_bytes()),
            .changed = true};
}

DString EightBitText(const char* text) {  // in UTF-8 or, from older programs, in Latin letters
    return TCodePageHelper::FromUtf16(TCodePageHelper::A_UTF16(text, 1), DUString::default_codepage).c_str();
}

// Some programs don't keep to the byte order of the file. Most letters then look like multiples of 256.
DString UnicodeText(std::string_view bytes) {
    constexpr char16_t kByteOrderMark = 0xFEFF;
    std::u16string letters(bytes.size() / 2, 0);
    std::memcpy(letters.data(), bytes.data(), letters.size() * 2);
    const auto reversed = std::ranges::count_if(letters, [](char16_t c) { return c && !(c & 0xFF); });
    if (reversed * 2 > std::ssize(letters))
        for (char16_t& c : letters) c = char16_t(c << 8 | c >> 8);
    if (letters.starts_with(kByteOrderMark)) letters.erase(0, 1);
    DString text;
    text.Lee_Unicode(letters.c_str());
    return text;
}

DString CommentText(const std::string& data) {
    DString text;
    if (data.starts_with(kUnicodeCode))
        text = UnicodeText(std::string_view(data).substr(kUnicodeCode.size()));
    else if (data.starts_with(kAsciiCode) || data.starts_with(kNoCode))
        text = EightBitText(data.c_str() + kAsciiCode.size());
    text.Saca_Espacios_AntesDespues();
    return text;
}

DString RationalsText(const TTifTag& tag) {
    const bool angle =
        tag.directory == EXIF_Gps && (tag.number == TAG_GpsLatitude || tag.number == TAG_GpsLongitude);
    const DString signs[] = {DString(TPuntoGrados::CharGrados()) << " ", "' ", "'' "};
    const std::vector<double> values = tag.GetURationals();
    DString text;
    for (size_t i = 0; i < values.size(); i++) {
        if (i && !angle) text << " ";
        text << DString().Dsprintf(values[i] == std::trunc(values[i]) ? "%.0f" : "%.4f", values[i]);
        if (angle && i < std::size(signs)) text << signs[i];
    }
    return angle ? text : WithDecimalMark(text);
}

}  // namespace

TTifTag TTifTag::Text(ExifDirectory directory, ExifTag number, std::string_view text) {
    return Made<char>(directory, number, Ascii, text);
}

TTifTag TTifTag::Comment(std::string_view text) {
    const bool plain = std::ranges::none_of(text, [](char c) { return uint8_t(c) >= 0x80; });
    const std::u16string letters = TCodePageHelper::A_UTF16(text, 0);
    const std::string_view wide(reinterpret_cast<const char*>(letters.data()), letters.size() * 2);
    TTifTag tag = Text(EXIF_Photo, TAG_UserComment,
                       std::string(plain ? kAsciiCode : kUnicodeCode).append(plain ? text : wide));
    tag.type = Undefined;
    return tag;
}

TTifTag TTifTag::Bytes(ExifDirectory directory, ExifTag number, std::initializer_list<char> values) {
    return Made<char>(directory, number, Byte, values);
}

TTifTag TTifTag::Shorts(ExifDirectory directory, ExifTag number, std::initializer_list<uint16_t> values) {
    return Made<uint16_t>(directory, number, Short, values);
}

TTifTag TTifTag::Offset(ExifTag number, uint32_t value) {
    return Made<uint32_t>(EXIF_Main, number, Long, {&value, 1});
}

TTifTag TTifTag::Rationals(ExifDirectory directory, ExifTag number, std::initializer_list<double> values) {
    constexpr double kNearlyWhole = 1e-6, kLargest = 4e6;
    std::vector<uint32_t> halves;
    for (const double given : values) {
        const double value = given > 0 ? std::min(given, kLargest) : 0;
        const uint32_t denominator = value - std::trunc(value) < kNearlyWhole ? 1 : 1000;
        halves.insert(halves.end(), {uint32_t(value * denominator), denominator});
    }
    return Made<uint32_t>(directory, number, Rational, halves);
}

int TTifTag::ElementSize(uint16_t type) {
    constexpr int kSizes[] = {1, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4};
    return type < std::size(kSizes) ? kSizes[type] : type == Utf8;
}

void TTifTag::Flipa_Data() {
    const bool wide = number == TAG_UserComment && data.starts_with(kUnicodeCode);
    const int unit = wide ? 2 : ElementSize(type == Rational || type == SRational ? uint16_t{Long} : type);
    for (auto at = data.begin() + (wide ? std::ssize(kUnicodeCode) : 0); unit > 1 && data.end() - at >= unit;
         at += unit)
        std::reverse(at, at + unit);
}

int TTifTag::GetValue(size_t i) const {
    if ((i + 1) * size_t(ElementSize(type)) > data.size()) return -1;
    if (type == Byte || type == Ascii) return Element<int8_t>(data, i);
    if (type == Short) return Element<int16_t>(data, i);
    return type == Long || type == SLong || type == Directory ? Element<int32_t>(data, i) : -1;
}

std::vector<double> TTifTag::GetURationals() const {
    std::vector<double> values;
    const auto half = [this](size_t i) {
        return type == Rational ? double(Element<uint32_t>(data, i)) : double(Element<int32_t>(data, i));
    };
    for (size_t i = 0; (type == Rational || type == SRational) && i + 1 < data.size() / sizeof(uint32_t);
         i += 2)
        values.push_back(half(i + 1) ? half(i) / half(i + 1) : 0);
    return values;
}

DString TTifTag::StrDescriptDatos() const {
    DString text;
    if (number >= TAG_XPTitle && number <= TAG_XPSubject) {
        std::u16string letters;
        for (size_t i = 0; i < data.size() / 2; i++) letters += Element<char16_t>(data, i);
        text.Lee_Unicode(letters.c_str());
    } else if (type == Ascii || type == Utf8) {
        text = EightBitText(data.c_str());
    } else if (number == TAG_UserComment) {
        text = CommentText(data);
    } else if (type == Rational || type == SRational) {
        text = RationalsText(*this);
    } else if (type == Byte || type == Short || type == Long || type == SLong) {
        for (size_t i = 0; i < data.size() / size_t(ElementSize(type)); i++)
            text << (i ? "," : "") << GetValue(i);
    }
    return text;
}

DString TTifTag::TagName() const {
    const auto names =
        directory == EXIF_Gps ? std::span<const Name>(kGpsNames) : std::span<const Name>(kNames);
    const auto found = std::ranges::find(names, number, &Name::number);
    return found != names.end() ? DString(found->text) : DString().Dsprintf("tagid = 0x%04X", HeldNumber());
}
