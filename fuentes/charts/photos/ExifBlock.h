#pragma once
#include <array>

#include "charts/photos/TTifTag.h"

class TFicheroZKV;

// Where the EXIF segment of a JPEG file lies, from its marker on.
struct ExifSegment {
    long long start = 2, length = 0;  // a file without one gets it there
    uint16_t width = 0, height = 0;   // of the picture, in a file without one

    // Walks the segments before the picture. `block` becomes the TIFF structure, or stays empty.
    bool Find(TFicheroZKV& file, std::string& block, DString& error);
    static bool Wrap(const std::string& block, std::string& segment);  // false: it is too large for one
};

// The TIFF structure within an EXIF segment.
//
// Maker notes and directories that aren't understood hold offsets into it, so nothing in it ever moves:
// changed directories are appended, in its own byte order. What was appended at the last saving is written
// anew, so it doesn't grow from one to the next.
class ExifBlock {
public:
    // No bytes are an empty block. Every count and offset is checked; a failure leaves the tags read so far.
    bool Parse(std::string bytes, DString& error);

    std::vector<TTifTag> tags;  // in the order of the directories
    bool damaged = false;       // the values of some tag lie outside, and it was left out

    bool Empty() const { return bytes_.empty(); }
    std::string_view Thumbnail() const;  // a JPEG file, or nothing
    void Remove(ExifDirectory directory, uint16_t number);
    std::string Serialize() const;  // with the tags that are `changed`

private:
    uint32_t Number(size_t at, int size) const;
    std::string Encoded(uint32_t value, int size) const;
    bool Lee_Tags(ExifDirectory directory, uint32_t at, DString& error);
    size_t LastingSize() const;
    uint32_t Append(std::string& out, ExifDirectory directory, std::vector<TTifTag> entries,
                    size_t lasting) const;

    struct Place {
        uint32_t offset = 0, next = 0;  // 0: none
        bool shortened = false;
    };
    std::string bytes_;
    bool intel_ = true;
    std::array<Place, kExifDirectories> places_;
};

// Numbers of the GPS directory are apart; the main and the photo's directory share theirs. Null: there is
// none.
const TTifTag* FindTag(const std::vector<TTifTag>& tags, ExifDirectory directory, uint16_t number);
// One that exists stays in its directory.
void PutTag(std::vector<TTifTag>& tags, TTifTag tag);
