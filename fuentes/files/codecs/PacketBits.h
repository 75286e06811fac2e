#pragma once
#include "files/codecs/Compression.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

// Whole numbers packed bit by bit: map cells, elevation cells, address indexes.
//
// A field of n bits takes the next n free bits of little-endian 32-bit words, from the
// lowest up, and goes on in the next word. Unused bits are 0. Signed fields are two's
// complement. A field of 0 bits isn't there and reads as 0.
//
// What cannot be written throws a std::runtime_error with the reason.

// Gets the size of each series that has a name, for a map's statistics: its nominal width,
// how many values it has and the bytes they take.
using FuncStats = std::function<void(const char* name, int bits, int n, int bytes)>;

class TEncoderPacketBits {
public:
    class TSerie;

    void InitDynamic(int step);  // begins anew, with room for so many bytes; grows as needed
    void Alloc(int n);           // the same

    void CodificaBits2(int value, int bits, bool sign);
    void CodificaShort4o20(int value);              // 4 bits for 0 to 7, else 4 and its own, 15 at most
    void Codifica2o24dif(int value, int previous);  // 2 bits for previo ± 1; else 14, or 26 with the low 24
    TEncoderPacketBits& operator<<(TSerie&);        // in the shortest of its forms, read back

    static int CalcBitsDelta(int value, bool sign);  // bits that |value| needs, one more with sign; 0 for 0

    int TotalSizeBytes() const { return static_cast<int>((bits_ + 7) / 8); }
    FileBuffer EndDynamic(int& n);  // hands the bytes over and leaves the encoder empty

private:
    void Set(uint32_t value, int bits);

    std::vector<unsigned char> bytes_;  // always 8 zero bytes more than are used
    long long bits_ = 0;
};

// A column of values to be written as one block. The reader must know count and sign.
class TEncoderPacketBits::TSerie {
public:
    // width, the nominal width in bits, is only a hint. An unsigned series takes values with
    // the top bit set only when it is 32.
    TSerie(int n, int width, bool sign);
    TSerie& operator<<(int value) {
        values_.push_back(value);
        return *this;
    }
    void SetStats(FuncStats stats, const char* name);

private:
    friend class TEncoderPacketBits;
    std::vector<int> values_;
    int width_;
    bool sign_;
    FuncStats stats_;
    std::string name_;
};

// Reads from the caller's bytes, which must outlive it. Past their end every field is 0 and Failed() is true.
class TDecoderPacketBits {
public:
    TDecoderPacketBits(const void* data, int n);

    int DecodificaBits(int bits, bool sign);
    int DecodificaShort4o20();
    int Decodifica2o24dif(int previous);

    struct TSerieRead {
        int n = 0;  // set by the caller, as is signo
        bool sign = false;
        std::vector<int> values;
    };
    TDecoderPacketBits& operator>>(TSerieRead&);  // a damaged series sets Failed() and holds n zeros

    int BitPos() const { return static_cast<int>(pos_); }
    bool Failed() const { return failed_; }

private:
    friend class TEncoderPacketBits;
    uint32_t FetchValue(int bits);

    const unsigned char* data_;
    long long total_;  // bits
    long long pos_ = 0;
    bool failed_ = false;
};
