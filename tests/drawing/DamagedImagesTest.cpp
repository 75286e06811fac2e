/*
 * Damages picture files at random and checks that the loader either refuses them and leaves no
 * bits behind, or yields a bitmap whose pixels can be read and converted. Fixtures and freshly
 * saved pictures are kept in memory as bytes; a damaged copy is written to a file and loaded from
 * there. Most PNG files get new checksums between the damage and the writing.
 */
#include <gtest/gtest.h>
#include <zlib.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <random>

#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/imagefiles/OfferedMemory.h"
#include "drawing/imagefiles/TDibIGformat.h"

namespace {
using Bytes = std::vector<uint8_t>;

Bytes Read(const std::string& name) {
    std::ifstream file(name, std::ios::binary);
    return Bytes(std::istreambuf_iterator<char>(file), {});
}

// A few bytes or words changed, a piece left out, or the end cut off.
Bytes Damaged(Bytes bytes, std::mt19937& random) {
    // any(n) gives 0 to n - 1 and needs n above zero. The bytes must therefore not be empty on
    // entry, and each kind of damage leaves at least one of them.
    auto any = [&](size_t n) { return size_t(random() % n); };
    for (size_t i = any(4); i < 5; i++) {
        // headers more often
        size_t at = any(2) ? any(bytes.size()) : any(std::min<size_t>(bytes.size(), 100));
        switch (any(5)) {
            case 0:
                bytes[at] = uint8_t(random());
                break;
            case 1:
                bytes[at] ^= uint8_t(1 << any(8));
                break;
            case 2: {
                const uint32_t edges[] = {0, 1, 255, 256, 257, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 65536};
                uint32_t value = edges[any(9)];
                // Lowest byte first and cut at the end of the file: 256 is written as 0, 1, 0, 0.
                for (size_t k = at; k < std::min(at + 4, bytes.size()); k++, value >>= 8)
                    bytes[k] = uint8_t(value);
                break;
            }
            case 3:
                // Takes out 0 to 8 bytes and stops short of the end, so the file can't become
                // empty.
                bytes.erase(bytes.begin() + long(at),
                            bytes.begin() + long(at + any(std::min<size_t>(bytes.size() - at, 9))));
                break;
            case 4:
                if (!any(4)) bytes.resize(at + 1);
        }
    }
    return bytes;
}
// Right checksums, so that the damage reaches what lies behind them.
void Sign_PNG(Bytes& bytes) {
    auto word = [&](size_t at) {
        uint32_t value;
        memcpy(&value, &bytes[at], 4);
        return __builtin_bswap32(value);
    };
    for (size_t at = 8; at + 12 <= bytes.size();) {
        size_t size = word(at);
        // A damaged length may point past the end; the chunks from there on keep their old
        // checksums. The subtraction can't wrap, as at least 12 bytes are left here.
        if (size > bytes.size() - at - 12) break;
        // The checksum covers the type and the data but not the length, hence size + 4 bytes from
        // at + 4.
        uint32_t crc = __builtin_bswap32(uint32_t(crc32(0, &bytes[at + 4], uInt(size + 4))));
        memcpy(&bytes[at + 8 + size], &crc, 4);
        at += size + 12;
    }
}
}  // namespace

// Whatever a file holds: a picture that can be used, or an empty one. VARNO_DAMAGED_FILES gives another
// number of files of each kind.
TEST(DamagedImages, GiveErrors) {
    const char* wanted = std::getenv("VARNO_DAMAGED_FILES");
    int count = wanted ? std::atoi(wanted) : 150;
    std::string folder = std::string(std::getenv("HOME")) + "/damaged";
    std::filesystem::create_directories(folder);

    // The fixtures, and pictures of our own with more in them.
    std::vector<std::pair<std::string, Bytes>> files;
    for (auto& entry : std::filesystem::directory_iterator(TEST_FIXTURES "/images"))
        files.push_back({entry.path().extension().string(), Read(entry.path().string())});
    for (int bits : {8, 16, 24, 32}) {
        for (const char* extension : {".bmp", ".vbmp", ".png", ".jpg"}) {
            TDibIGformat dib;
            dib.Crea(37, -23, bits, 321);
            for (int i = 0; i < dib.BitsSize(); i++) dib.GetBits()[i] = uint8_t(i * i >> 5);
            // An alpha buffer of nothing but zeros does not come back from a .vbmp file, so one
            // entry gets another value.
            if (bits == 16) dib.CreaAlphaBuffer(), dib.transparency[5] = 7;
            DString error;
            std::string name = folder + "/whole" + extension;
            ASSERT_TRUE(dib.Guarda(name.c_str(), error)) << error.c_str();
            files.push_back({extension, Read(name)});
        }
    }

    std::mt19937 random(7);
    std::map<std::string, int> tried, refused;
    for (const char* extension : {".bmp", ".vbmp", ".png", ".jpg", ".ras"}) {
        std::vector<const Bytes*> kind;
        for (auto& [e, bytes] : files)
            if (e == extension) kind.push_back(&bytes);
        for (int i = 0; i < count; i++) {
            Bytes bytes = Damaged(*kind[size_t(i) % kind.size()], random);
            // PNG files 0, 4, 8 and so on keep their wrong checksums, so that this check is tried,
            // too.
            if (std::string(extension) == ".png" && i % 4) Sign_PNG(bytes);
            std::string name = folder + "/damaged" + extension;
            std::ofstream(name, std::ios::binary)
                .write(reinterpret_cast<const char*>(bytes.data()), long(bytes.size()));
            TDibIGformat dib;
            DString error;
            bool read = std::string(extension) == ".ras" ? dib.Lee_RAS(name.c_str(), error, nullptr)
                                                         : dib.Lee(name.c_str(), error);
            tried[extension]++;
            if (!read) {
                refused[extension]++;
                ASSERT_FALSE(dib.GetBits());
                continue;
            }
            // A damaged header can ask for a huge picture; above 16777216 bytes the conversions
            // are left out.
            if (dib.BitsSize() > 1 << 24) continue;
            // Every pixel can be asked for, and the conversions find a sound bitmap.
            TColorIG colour;
            dib.GetAllPixelsColor(colour);
            dib.ConvertDIB_Bits(32);
            dib.ConvertDIB_16xAlpha(true);
            dib.FlipY();
        }
    }
    // More than a tenth must be refused: of 150 files at least 16.
    for (auto& [extension, n] : tried) EXPECT_GT(refused[extension] * 10, n) << extension;
}
