#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "base/DString.h"

enum ExifDirectory : uint8_t { EXIF_Main = 0, EXIF_Photo = 1, EXIF_Gps = 2, EXIF_Thumbnail = 3 };
inline constexpr int kExifDirectories = 4;

// The numbers of tags as they stand in files.
enum ExifTag : uint16_t {
    TAG_GpsVersion = 0,
    TAG_GpsLatitudeRef = 1,
    TAG_GpsLatitude = 2,
    TAG_GpsLongitudeRef = 3,
    TAG_GpsLongitude = 4,
    TAG_GpsAltitudeRef = 5,
    TAG_GpsAltitude = 6,
    TAG_GpsTime = 7,
    TAG_GpsDatum = 18,
    TAG_GpsProcessingMethod = 27,
    TAG_ImageDescription = 270,
    TAG_StripOffsets = 273,
    TAG_Orientation = 274,
    TAG_XResolution = 282,
    TAG_YResolution = 283,
    TAG_ResolutionUnit = 296,
    TAG_Software = 305,
    TAG_DateTime = 306,
    TAG_SubDirectories = 330,
    TAG_ThumbnailOffset = 513,
    TAG_ThumbnailLength = 514,
    TAG_ChromaPositioning = 531,
    TAG_ExifPointer = 34665,
    TAG_GpsPointer = 34853,
    TAG_ExifVersion = 36864,
    TAG_DateTimeOriginal = 36867,
    TAG_Components = 37121,
    TAG_OffsetTime = 36880,
    TAG_OffsetTimeOriginal = 36881,
    TAG_MakerNote = 37500,
    TAG_UserComment = 37510,
    TAG_XPTitle = 40091,
    TAG_XPSubject = 40095,
    TAG_VARNOGPS_MARK = 40209,
    TAG_FlashpixVersion = 40960,
    TAG_ColourSpace = 40961,
    TAG_PictureWidth = 40962,
    TAG_PictureHeight = 40963,
    TAG_InteroperabilityPointer = 40965,
};

// One entry of a directory of an EXIF block.
struct TTifTag {
    enum Type : uint16_t {
        Byte = 1,
        Ascii,
        Short,
        Long,
        Rational,
        SByte,
        Undefined,
        SShort,
        SLong,
        SRational,
        Float,
        Double,
        Directory,
        Utf8 = 129,
    };

    ExifDirectory directory = EXIF_Main;
    uint16_t number = 0, type = Byte;
    uint32_t count = 0;
    std::string data = {};  // in the machine's byte order; empty when it is too large to be kept in memory
    uint32_t offset = 0;    // of the values in their block; 0: in the entry itself, or not written yet
    bool changed = false;   // since it was read

    static TTifTag Text(ExifDirectory directory, ExifTag number, std::string_view text);
    static TTifTag Comment(std::string_view text);
    static TTifTag Bytes(ExifDirectory directory, ExifTag number, std::initializer_list<char> values);
    static TTifTag Shorts(ExifDirectory directory, ExifTag number, std::initializer_list<uint16_t> values);
    static TTifTag Offset(ExifTag number, uint32_t value);
    static TTifTag Rationals(ExifDirectory directory, ExifTag number, std::initializer_list<double> values);

    static int ElementSize(uint16_t type);  // 0: no such type
    uint64_t LenData() const { return uint64_t{count} * ElementSize(type); }
    void Flipa_Data();  // to the other byte order

    int GetValue(size_t i = 0) const;  // with its sign; -1: there is none, or it is no whole number
    std::vector<double> GetURationals() const;
    DString StrDescriptDatos() const;

    // Fields are keyed by the number with its two bytes exchanged, but for the GPS directory.
    uint16_t HeldNumber() const {
        return directory == EXIF_Gps ? number : uint16_t(number << 8 | number >> 8);
    }
    DString TagName() const;
};
