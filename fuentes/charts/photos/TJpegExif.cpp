/*
 * Reads the Exif tags of a JPEG file, answers questions about them, lets them be changed in memory
 * and writes them into a copy of the file. Abre fills tags_, without the data of large values;
 * later changes are flagged in the tags themselves, and removals are noted in removed_. SaveCopy
 * therefore reads the block of the source anew, applies both kinds of changes to it and copies the
 * rest of the file around it. Date, time zone, orientation, position and marked point aren't
 * stored separately, but translated from and to tags on each call.
 */
#include "charts/photos/TJpegExif.h"

#include <cmath>

#include "base/ErrorTexts.h"
#include "base/TTemps.h"
#include "charts/photos/ExifBlock.h"
#include "charts/photos/XmpPosition.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoCoord.h"

namespace {

constexpr int kRead = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary;
constexpr int kWrite = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe;
constexpr size_t kLargestKept = 2048;  // bytes of one tag
constexpr int kWgs84 = 0, kInternalDatum = -1;
constexpr float kLowestAltitude = -999, kNoAltitude = -9999;  // the first and less is none
constexpr char kCameraDatum[] = "WGS-84";

bool Open(TFicheroZKV& file, const TStringNomFitx& name, ExifSegment& segment, ExifBlock& block,
          DString& error) {
    std::string bytes;
    // "The file can't be read."
    if (!file.Abre(name, kRead)) return Fail(error, PtrIdiomaDef->DudazUZI[20805]);
    return segment.Find(file, bytes, error) && block.Parse(std::move(bytes), error);
}

std::string DateText(const TTemps& time) {
    DString text;
    time.A_str_aaaa_mm_dd_hora(text);
    text.Sustituye('-', ':');
    return text.c_str();
}

struct DateTag {
    ExifTag time, zone;
};

const DateTag* DateOf(const std::vector<TTifTag>& tags, TTempsLocal& date) {  // null: there is none
    static constexpr DateTag kDates[] = {{TAG_DateTimeOriginal, TAG_OffsetTimeOriginal},
                                         {TAG_DateTime, TAG_OffsetTime}};
    for (const DateTag& which : kDates) {
        const TTifTag* const tag = FindTag(tags, EXIF_Photo, which.time);
        // A date with month or day 0 doesn't count. `date` is assigned when a tag has passed, so
        // it stays untouched if none does, and the returned pair also names the zone tag that
        // belongs to this date.
        if (TTemps read;
            tag && read.Lee_Fecha_aaaa_mm_dd_hora(tag->data.c_str(), " :") && read.Mes && read.Dia)
            return date = read, &which;
    }
    return nullptr;
}

// It means the same in another block.
bool IsPortable(const TTifTag& tag) {
    // Such values hold offsets into their own block or file and would point to something else in
    // another one. The comparison of lengths below refuses tags whose data WithoutLargeValues has
    // cleared: 5000 bytes by type and count, but 0 at hand.
    constexpr uint16_t kWithOffsets[] = {TAG_ExifPointer, TAG_GpsPointer,   TAG_InteroperabilityPointer,
                                         TAG_MakerNote,   TAG_StripOffsets, TAG_SubDirectories};
    return tag.directory != EXIF_Thumbnail && tag.type != TTifTag::Directory &&
           tag.data.size() == tag.LenData() && !std::ranges::count(kWithOffsets, tag.number);
}

// What the standard demands of every block, with values that claim nothing.
void AddRequiredTags(std::vector<TTifTag>& tags, const ExifSegment& file) {
    constexpr uint16_t kNoUnit = 1, kCentred = 1, kUncalibrated = 0xFFFF;
    const auto code = [](ExifTag number, std::string_view bytes) {
        TTifTag tag = TTifTag::Text(EXIF_Photo, number, bytes);
        tag.type = TTifTag::Undefined;
        return tag;
    };
    // Tags that exist already are kept, and the gaps are filled. One value is given with a length
    // of 4, because its last byte is the closing zero of the literal, which would be left out
    // otherwise.
    for (const TTifTag& tag :
         {TTifTag::Rationals(EXIF_Main, TAG_XResolution, {1}),
          TTifTag::Rationals(EXIF_Main, TAG_YResolution, {1}),
          TTifTag::Shorts(EXIF_Main, TAG_ResolutionUnit, {kNoUnit}),
          TTifTag::Shorts(EXIF_Main, TAG_ChromaPositioning, {kCentred}), code(TAG_ExifVersion, "0232"),
          code(TAG_Components, {"\1\2\3", 4}), code(TAG_FlashpixVersion, "0100"),
          TTifTag::Shorts(EXIF_Photo, TAG_ColourSpace, {kUncalibrated})})
        if (!FindTag(tags, tag.directory, tag.number)) tags.push_back(tag);
    PutTag(tags, TTifTag::Shorts(EXIF_Photo, TAG_PictureWidth, {file.width}));
    PutTag(tags, TTifTag::Shorts(EXIF_Photo, TAG_PictureHeight, {file.height}));
}

bool AreOfTwoPhotos(const std::vector<TTifTag>& known, const std::vector<TTifTag>& now) {
    const TTifTag *before = FindTag(known, EXIF_Photo, TAG_DateTimeOriginal),
                  *after = FindTag(now, EXIF_Photo, TAG_DateTimeOriginal);
    // Without a date on both sides there is no verdict. A date that was changed here is expected
    // to differ from the one in the file, so it proves nothing either.
    return before && after && !before->changed && std::strcmp(before->data.c_str(), after->data.c_str());
}

std::vector<TTifTag> WithoutLargeValues(std::vector<TTifTag> tags) {
    for (TTifTag& tag : tags) {
        // The tag itself stays with its type and count, so it can still be found; SaveCopy gets
        // the data from the file. The flag is cleared below because the tags now match those of
        // the file.
        if (tag.data.size() > kLargestKept && tag.number != TAG_UserComment) {
            tag.data.clear();
            tag.data.shrink_to_fit();
        }
        tag.changed = false;
    }
    tags.shrink_to_fit();
    return tags;
}

}  // namespace

// ---- Files

bool TJpegExif::Abre(const TStringNomFitx& name, DString& error, std::vector<uint8_t>* thumbnail) {
    TFicheroZKV file;
    ExifSegment segment;
    ExifBlock block;
    const bool opened = Open(file, name, segment, block, error);
    // The thumbnail isn't kept in this object, so it is handed out here. After a failure, too, the
    // former tags and removals give way to what the block holds.
    if (thumbnail) thumbnail->assign(block.Thumbnail().begin(), block.Thumbnail().end());
    tags_ = WithoutLargeValues(std::move(block.tags));
    removed_.clear();
    return opened;
}

bool TJpegExif::SaveCopy(const TStringNomFitx& source, const TStringNomFitx& target, DString& error) {
    TFicheroZKV old;
    ExifSegment segment;
    ExifBlock block;
    // The source is read again because tags_ lacks the large values; a block made from tags_ alone
    // would lose them.
    if (!Open(old, source, segment, block, error)) return false;
    if (block.damaged) return Fail(error, PtrIdiomaDef->Fotos[21700]);  // "Its tags are damaged ..."
    // "It has another date than when it was opened, ..."
    if (AreOfTwoPhotos(tags_, block.tags)) return Fail(error, PtrIdiomaDef->Fotos[21711]);
    // Removals come before changes: a tag that was removed and then set again is in both lists and
    // has to end up in the file.
    for (const auto& [directory, number] : removed_) block.Remove(directory, number);
    for (TTifTag tag : tags_) {
        if (!tag.changed && !(block.Empty() && IsPortable(tag))) continue;
        tag.changed = true;
        PutTag(block.tags, std::move(tag));
    }
    if (block.Empty()) AddRequiredTags(block.tags, segment);
    PutTag(block.tags, TTifTag::Text(EXIF_Main, TAG_Software, "VarnoGPS"));
    std::string fresh;
    // "No room ..."
    if (!ExifSegment::Wrap(block.Serialize(), fresh)) return Fail(error, PtrIdiomaDef->Fotos[21701]);

    // A former position that other programs have written twice.
    const auto ofPosition = [](const TTifTag& tag) { return tag.changed && tag.directory == EXIF_Gps; };
    const bool moved = std::ranges::any_of(tags_, ofPosition) ||
                       std::ranges::any_of(removed_, [](auto& tag) { return tag.first == EXIF_Gps; });
    const std::vector<FilePart> outdated = moved ? XmpPositions(old) : std::vector<FilePart>();
    // Copies a range of the old file and puts blanks over the outdated parts, so that their length
    // stays the same. From 0 to 20000 with a part of 40 bytes at 9000, it copies 9000 bytes,
    // writes 40 blanks and goes on at 9040. The parts have to come in ascending order, as one that
    // starts before `from` is skipped.
    const auto copy = [&](TFicheroZKV& file, long long from, long long to) {
        for (const auto& [start, length] : outdated) {
            if (start < from || start >= to) continue;
            if (!old.Posicionate64(from) || !old.CopyFileData(file, start - from) ||
                !file.PonTokenBin(std::string(size_t(length), ' ').data(), length))
                return false;
            from = start + length;
        }
        return old.Posicionate64(from) && old.CopyFileData(file, to - from);
    };
    const long long end = segment.start + segment.length, size = old.FileSize64();
    const bool saved = SaveFile(target, kWrite, error, [&](TFicheroZKV& file) {
        // The old segment lies between the two copies and is replaced by the fresh one, whose
        // length may differ.
        const bool copied = copy(file, 0, segment.start) &&
                            file.PonTokenBin(fresh.data(), std::ssize(fresh)) && copy(file, end, size);
        // The copying is done, so the source needn't be held open while SaveFile finishes, which
        // matters if the target is the same file.
        old.CierraEx();
        return copied;
    });
    // After a failure tags_ and removed_ are as before, so the changes are still pending and a
    // later attempt includes them.
    if (!saved) return false;
    tags_ = WithoutLargeValues(std::move(block.tags));
    removed_.clear();
    return true;
}

// ---- Tags

bool TJpegExif::IsOfAnotherPhoto(const TJpegExif& file) const { return AreOfTwoPhotos(tags_, file.tags_); }

const TTifTag* TJpegExif::BuscaTag(ExifDirectory directory, uint16_t number) const {
    return FindTag(tags_, directory, number);
}

bool TJpegExif::IsChanged(ExifDirectory directory, uint16_t number) const {
    const TTifTag* const tag = BuscaTag(directory, number);
    return tag ? tag->changed : std::ranges::count(removed_, std::pair(directory, number)) > 0;
}

void TJpegExif::SetTag(TTifTag tag) { PutTag(tags_, std::move(tag)); }

bool TJpegExif::RemoveTag(ExifDirectory directory, uint16_t number) {
    const TTifTag* const tag = BuscaTag(directory, number);
    if (!tag) return false;
    // The pointer leads into tags_, so its distance from the start is the index. The pair is noted
    // because SaveCopy starts from the tags in the file, where this one still exists.
    tags_.erase(tags_.begin() + (tag - tags_.data()));
    removed_.emplace_back(directory, number);
    return true;
}

bool TJpegExif::GetDate(TTempsLocal& date, DString& error) const {
    // "The photo has no date (0x3201)"
    return DateOf(tags_, date) || Fail(error, PtrIdiomaDef->DudazUZI[24271]);
}

std::optional<TDifTemps> TJpegExif::GetTimeZone() const {
    TTempsLocal date;
    const DateTag* const dated = DateOf(tags_, date);
    const TTifTag* const zone = dated ? BuscaTag(EXIF_Photo, dated->zone) : nullptr;
    int hours = 0, minutes = 0;
    char side = 0;  // "+02:00"; blanks stand for an unknown one
    // All three fields have to be read: where blanks stand for the digits, %2d fails and there is
    // no zone.
    if (!zone || std::sscanf(zone->data.c_str(), "%c%2d:%2d", &side, &hours, &minutes) != 3) return {};
    if (side != '+' && side != '-') return {};
    const double ahead = hours * 3600 + minutes * 60;
    // The sign is turned: "+02:00" gives -7200 seconds, which is what has to be added to the local
    // time to get UTC.
    return TDifTemps(side == '+' ? -ahead : ahead);
}

std::optional<double> TJpegExif::GetSatelliteSeconds() const {
    const TTifTag* const tag = BuscaTag(EXIF_Gps, TAG_GpsTime);
    const std::vector<double> clock = tag ? tag->GetURationals() : std::vector<double>();
    if (clock.size() < 3) return {};
    // Counted from midnight: 12:30:15 gives 43200 + 1800 + 15 = 45015.
    const double seconds = clock[0] * 3600 + clock[1] * 60 + clock[2];
    return seconds ? std::optional(seconds) : std::nullopt;  // 0: they weren't heard
}

bool TJpegExif::SetDate(const TTempsLocal& date, DString&) {
    // Exif counts the closing zero as part of a text, so it is added to the value.
    SetTag(TTifTag::Text(EXIF_Photo, TAG_DateTimeOriginal, DateText(date) + '\0'));
    return true;
}

int TJpegExif::GetOrientation() const {
    const TTifTag* const tag = BuscaTag(EXIF_Main, TAG_Orientation);
    return tag ? int8_t(tag->GetValue()) : -1;
}

void TJpegExif::SetOrientation(char code) {
    SetTag(TTifTag::Shorts(EXIF_Main, TAG_Orientation, {uint16_t(code)}));
}

// ---- The position

bool TJpegExif::GetCoordinates(TPuntoCoord& position, DString& error) const {
    // The numbers are unsigned, so the letter has to tell the side of the globe; without it there
    // is no angle. Missing minutes or seconds become 0. The parts 40, 30 and 36 with S give 40 +
    // 0.5 + 0.01 = 40.51, and so -40.51.
    const auto angle = [this](ExifTag side, ExifTag value, char negative) -> std::optional<double> {
        const TTifTag *letter = BuscaTag(EXIF_Gps, side), *tag = BuscaTag(EXIF_Gps, value);
        std::vector<double> parts = tag ? tag->GetURationals() : std::vector<double>();
        if (!letter || !letter->data.c_str()[0] || parts.empty()) return {};
        parts.resize(3);
        const double degrees = parts[0] + parts[1] / 60 + parts[2] / 3600;
        return letter->data[0] == negative ? -std::abs(degrees) : degrees;
    };
    const auto latitude = angle(TAG_GpsLatitudeRef, TAG_GpsLatitude, 'S');
    const auto longitude = angle(TAG_GpsLongitudeRef, TAG_GpsLongitude, 'W');
    if (!latitude || !longitude) return Fail(error, "Error in the exif-GPS sections...");
    if (std::abs(*longitude) > 180 || std::abs(*latitude) > 90)
        return Fail(error, "Error in the GPS lat/lon values...");

    const TTifTag *height = BuscaTag(EXIF_Gps, TAG_GpsAltitude),
                  *below = BuscaTag(EXIF_Gps, TAG_GpsAltitudeRef);
    const bool hasHeight = height && !height->GetURationals().empty();
    double altitude = hasHeight ? height->GetURationals()[0] : kNoAltitude;
    if (hasHeight && below && below->GetValue() == 1) altitude = -altitude;

    const TTifTag* const named = BuscaTag(EXIF_Gps, TAG_GpsDatum);
    DString datumName = named ? named->data.c_str() : "";
    datumName.Saca_Espacios_AntesDespues();
    // A missing or blank name is taken as WGS-84. The position is assigned after this last check,
    // so a failed call leaves it as it was.
    const int datum = Datums->Obten_Datum_Str(datumName.strlen() ? datumName.c_str() : kCameraDatum);
    if (datum < 0) return Fail(error, DString("Unknown datum: ") << datumName);
    position = TPuntoGrados(*longitude, *latitude, float(altitude));
    position.Convierte_Datum(datum, kInternalDatum);
    return true;
}

bool TJpegExif::GuardaCoordinates(const TPuntoCoord& position) {
    const auto setAngle = [this](ExifTag side, ExifTag value, double degrees, char positive, char negative) {
        // 40.51 becomes 40, 30 and about 36: 0.51 * 60 = 30.6, and 0.6 * 60 = 36. The sign goes
        // into the letter, as the numbers can't hold it.
        const double whole = std::trunc(std::abs(degrees)), minutes = (std::abs(degrees) - whole) * 60;
        SetTag(TTifTag::Text(EXIF_Gps, side, std::string{degrees < 0 ? negative : positive, '\0'}));
        SetTag(TTifTag::Rationals(EXIF_Gps, value,
                                  {whole, std::trunc(minutes), (minutes - std::trunc(minutes)) * 60}));
    };
    TPuntoCoord place = position;
    place.Convierte_Datum(kInternalDatum, kWgs84);
    const auto ofLaterVersion = [](const TTifTag& tag) {
        return tag.directory == EXIF_Gps && tag.number >= TAG_GpsProcessingMethod;
    };
    // An existing version is kept. Otherwise it is 2.2 if there are tags from
    // TAG_GpsProcessingMethod on, which came with that version, and 2.0 if not.
    if (!BuscaTag(EXIF_Gps, TAG_GpsVersion))
        SetTag(TTifTag::Bytes(EXIF_Gps, TAG_GpsVersion,
                              {2, char(std::ranges::any_of(tags_, ofLaterVersion) ? 2 : 0), 0, 0}));
    setAngle(TAG_GpsLatitudeRef, TAG_GpsLatitude, place.Lat(), 'N', 'S');
    setAngle(TAG_GpsLongitudeRef, TAG_GpsLongitude, place.Lon(), 'E', 'W');
    // What was read without an altitude has 0.
    const bool known = position.alt != 0 || BuscaTag(EXIF_Gps, TAG_GpsAltitude);
    // An altitude of 0 is written if the photo has that tag already. At -999 or less both tags are
    // removed, or a former height would stay with the new position.
    if (known && position.alt > kLowestAltitude) {
        SetTag(TTifTag::Bytes(EXIF_Gps, TAG_GpsAltitudeRef, {position.alt < 0}));
        SetTag(TTifTag::Rationals(EXIF_Gps, TAG_GpsAltitude, {std::abs(position.alt)}));
    } else {
        RemoveTag(EXIF_Gps, TAG_GpsAltitudeRef);
        RemoveTag(EXIF_Gps, TAG_GpsAltitude);
    }
    SetTag(TTifTag::Text(EXIF_Gps, TAG_GpsDatum, kCameraDatum));
    return true;
}

void TJpegExif::RemoveCoordinates() {
    // Other GPS tags stay, such as the time that GetSatelliteSeconds reads.
    for (const ExifTag tag : {TAG_GpsLatitudeRef, TAG_GpsLatitude, TAG_GpsLongitudeRef, TAG_GpsLongitude,
                              TAG_GpsAltitudeRef, TAG_GpsAltitude, TAG_GpsDatum})
        RemoveTag(EXIF_Gps, tag);
}

// ---- The marked point

bool TJpegExif::LeeMarkPoint(TPointIG& point) const {
    const TTifTag* const tag = BuscaTag(EXIF_Photo, TAG_VARNOGPS_MARK);
    if (!tag || tag->type != TTifTag::Short || tag->count < 2) return false;
    point = {tag->GetValue(0), tag->GetValue(1)};
    return true;
}

bool TJpegExif::SetMarkPoint(const TPointIG& point) {
    // The tag holds 16 bits for each number, so both coordinates have to lie between 0 and 65535.
    SetTag(TTifTag::Shorts(EXIF_Photo, TAG_VARNOGPS_MARK, {uint16_t(point.x), uint16_t(point.y)}));
    return true;
}

void TJpegExif::Resize(int oldWidth, int oldHeight, int width, int height) {
    // The product is formed in 64 bits, as it may exceed an int. From 4000 x 3000 to 1000 x 750, a
    // mark at (1200, 900) moves to (300, 225). Without a mark, or with an old side of 0, nothing
    // is changed.
    if (TPointIG mark; oldWidth && oldHeight && LeeMarkPoint(mark))
        SetMarkPoint({int(int64_t{mark.x} * width / oldWidth), int(int64_t{mark.y} * height / oldHeight)});
}
