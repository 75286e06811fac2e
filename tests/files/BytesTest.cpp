/*
 * Checks the codecs that work on raw bytes and bits: compression, digests, encryption, rows of
 * bits and packed bit fields. Several tests go round, encoding and then decoding, and fixed byte
 * strings pin the layout where a round trip alone would hide an error made on both sides. Plain
 * packed fields carry no width or sign, so the decoder must ask for them in the order and with the
 * sizes that the encoder used.
 */
#include <gmock/gmock.h>

#include <climits>
#include <random>

#include "files/codecs/Compression.h"
#include "files/codecs/MD5.h"
#include "files/codecs/PacketBits.h"
#include "files/codecs/TCryptZKV.h"
#include "files/codecs/TVectorBits.h"

using testing::ElementsAre;

static std::string Hex(const void* datos, int n) {
    std::string t;
    for (int i = 0; i < n; ++i) {
        const unsigned char b = static_cast<const unsigned char*>(datos)[i];
        t += "0123456789ABCDEF"[b >> 4], t += "0123456789ABCDEF"[b & 15];
    }
    return t;
}

TEST(Bytes, CompressedBlocksComeBack) {
    for (const std::string& texto : {std::string(), std::string("a"), std::string(100000, 'x')}) {
        // done goes in as the room and comes back as the length, so the substr below cuts at what
        // was really unpacked. The spare byte gives even the empty text some room.
        int n = 0, done = static_cast<int>(texto.size()) + 1;
        const FileBuffer bloque = Enzipa_MEM_MEM(texto.data(), static_cast<int>(texto.size()), n);
        ASSERT_TRUE(bloque);
        std::string readTime(done, '\0');
        ASSERT_TRUE(Desenzipa_MEM_MEM_Adv(1, bloque.get(), n, readTime.data(), done));
        EXPECT_EQ(readTime.substr(0, done), texto);

        // No room, or cut: refused, and the length stays.
        int little = static_cast<int>(texto.size()) - 1;
        EXPECT_FALSE(Desenzipa_MEM_MEM(bloque.get(), n, readTime.data(), little));
        int place = static_cast<int>(readTime.size());
        EXPECT_FALSE(Desenzipa_MEM_MEM(bloque.get(), n - 1, readTime.data(), place));
        EXPECT_EQ(place, static_cast<int>(readTime.size()));
    }
    int n = 7;
    EXPECT_FALSE(Enzipa_MEM_MEM("a", -1, n));
    EXPECT_EQ(n, 7);
}

// RFC 1321, A.5
TEST(Bytes, MD5) {
    // Sixteen bytes and a closing zero, which the second check prints as the last 00. A length of
    // -1 measures the text; 0 is taken as it stands, so "abcdef" gives the digest of no bytes.
    char digest[17];
    MD5_String("abc", -1, digest);
    EXPECT_EQ(Hex(digest, 16), "900150983CD24FB0D6963F7D28E17F72");
    MD5_String("abcdef", 0, digest);
    EXPECT_EQ(Hex(digest, 17), "D41D8CD98F00B204E9800998ECF8427E00");
}

// The published vectors for keys of 256 bits, with an initial vector of zeros: ECB, tests 1 and 3.
TEST(Cipher, IsTwofish) {
    // Thirty-two digits stand for a 16-byte block. They go ahead of the encrypted block as its
    // initial vector, which is why 64 digits in give only 32 out.
    const std::string zero(32, '0');
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"", "57FF739D4DC92C1BD7FC01700CC8216F", "00000000000000000000000000000000"},
        {"\x57\xFF\x73\x9D\x4D\xC9\x2C\x1B\xD7\xFC\x01\x70\x0C\xC8\x21\x6F",
         "90afe91bb288544f2c32dc239b2635e6", "D43BB7556EA32E46F2A282B7D45B4E0D"},
    };
    for (const auto& [key, encrypted, plain] : cases) {
        TCryptZKV digit("TwoFish");
        digit.Carga_Llave(key);
        std::vector<unsigned char> bytes;
        ASSERT_TRUE(digit.Desencripta((zero + encrypted).c_str(), bytes));
        EXPECT_EQ(Hex(bytes.data(), static_cast<int>(bytes.size())), plain);
    }
}

TEST(Cipher, TextsComeBack) {
    for (const char* nombre : {"TwoFish", "TwoFishBase64"}) {
        TCryptZKV digit(nombre);
        digit.Carga_Llave("una llave");
        for (const char* texto : {"x", "dieciséis letras", "una contraseña de más de dieciséis letras"}) {
            DString one, two, plain("antes");
            ASSERT_TRUE(digit.Encripta(texto, one) && digit.Encripta(texto, two));
            EXPECT_STRNE(one, two);
            ASSERT_TRUE(digit.Desencripta(one, plain));
            EXPECT_STREQ(plain, texto);
            EXPECT_EQ(TCryptZKV::LooksEncrypted(one), !std::strcmp(nombre, "TwoFish"));
        }
        DString plain("antes");
        // An empty text succeeds and leaves the target as it was, so true doesn't mean that plain
        // was filled.
        EXPECT_TRUE(digit.Desencripta("", plain));
        EXPECT_STREQ(plain, "antes");
        EXPECT_FALSE(digit.Desencripta("no es nada", plain));
        // Forty As are good digits in both notations, but make 20 bytes in hexadecimal and 30 in
        // Base64: no whole number of 16-byte blocks.
        EXPECT_FALSE(digit.Desencripta(std::string(40, 'A').c_str(), plain));
    }
    DString t;
    EXPECT_FALSE(TCryptZKV("crypt23").Encripta("a", t));
    EXPECT_FALSE(TCryptZKV::LooksEncrypted("cafe"));
}

TEST(Bits, ARowOfBits) {
    TVectorBits bits;
    EXPECT_FALSE(bits.ImportaStrHex("0g"));
    EXPECT_TRUE(bits.ImportaStrHex("05F0"));
    EXPECT_EQ(bits.Numero(), 16);
    std::string texto;
    // Runs one place past both ends, where the answer must be 0. Inside, a byte gives its lowest
    // bit first: 05 reads 10100000.
    for (int i = -1; i <= 16; ++i) texto += bits[i] ? '1' : '0';
    EXPECT_EQ(texto,
              "010100000"
              "000011110");
}

TEST(Bits, FieldsFillWordsFromTheLowestBit) {
    TEncoderPacketBits e;
    e.InitDynamic(4);
    e.CodificaBits2(5, 3, false);  // 101
    e.CodificaBits2(-2, 4, true);  // 1110
    e.CodificaBits2(123, 0, false);
    e.CodificaBits2(0x12345678, 32, false);
    EXPECT_EQ(e.TotalSizeBytes(), 5);
    e.CodificaShort4o20(7);    // 0111
    // The four bits 1001 read 9, the count of bits that follow: 300 is 256 + 32 + 8 + 4 and needs
    // nine.
    e.CodificaShort4o20(300);  // 1001, 100101100
    e.Codifica2o24dif(11, 10);
    e.Codifica2o24dif(9, 10);
    e.Codifica2o24dif(-100, 10);
    e.Codifica2o24dif(5000000, 10);
    int n;
    const FileBuffer bytes = e.EndDynamic(n);
    EXPECT_EQ(n, (39 + 4 + 13 + 2 + 2 + 14 + 26 + 7) / 8);
    // 0x12345678 << 7 | 14 << 3 | 5, little end first; then the 4 bits of 7
    EXPECT_EQ(Hex(bytes.get(), 5), "753C2B1A89");

    TDecoderPacketBits d(bytes.get(), n);
    EXPECT_EQ(d.DecodificaBits(3, false), 5);
    EXPECT_EQ(d.DecodificaBits(4, true), -2);
    EXPECT_EQ(d.DecodificaBits(0, true), 0);
    EXPECT_EQ(d.DecodificaBits(32, false), 0x12345678);
    EXPECT_EQ(d.BitPos(), 39);
    EXPECT_EQ(d.DecodificaShort4o20(), 7);
    EXPECT_EQ(d.DecodificaShort4o20(), 300);
    EXPECT_EQ(d.Decodifica2o24dif(10), 11);
    EXPECT_EQ(d.Decodifica2o24dif(10), 9);
    EXPECT_EQ(d.Decodifica2o24dif(10), -100);
    EXPECT_EQ(d.Decodifica2o24dif(10), 5000000);
    EXPECT_FALSE(d.Failed());
    // 100 of the 104 bits are used up, so a read of 32 fails and gives 0 instead of part of a
    // value.
    EXPECT_EQ(d.DecodificaBits(32, true), 0);
    EXPECT_TRUE(d.Failed());
    EXPECT_THROW(e.CodificaShort4o20(1 << 15), std::runtime_error);
    // Value, bits with sign, bits without. The sign adds one bit except to 0; without it the
    // absolute value counts, so -3 takes 2 like 3.
    for (const auto& [valor, with, sin] :
         {std::tuple{0, 0, 0}, {1, 2, 1}, {3, 3, 2}, {-3, 3, 2}, {19998, 16, 15}}) {
        EXPECT_EQ(TEncoderPacketBits::CalcBitsDelta(valor, true), with) << valor;
        EXPECT_EQ(TEncoderPacketBits::CalcBitsDelta(valor, false), sin) << valor;
    }
}

static std::vector<int> Repeat(int n, const std::function<int(int)>& f) {
    std::vector<int> v(n);
    for (int i = 0; i < n; ++i) v[i] = f(i);
    return v;
}

// The first three bits name the form: 0 one value for all, 1 values in full, 2 a first value and
// differences, 3 a bit per value that picks one of two widths, 4 runs, 5 a table and indexes. The
// sums below are a fixed head plus contents: 100000, 100003 and so on cost 15, then 17 for the
// first value and 3 for each of 999 differences. An empty series writes nothing, not even a form.
TEST(Bits, ASeriesTakesItsShortestForm) {
    std::mt19937 random(1);
    auto large = [&random](int bits) { return static_cast<int>(random() >> (32 - bits)); };
    // Series, signed, form (the first 3 bits), bits in all
    const std::tuple<std::vector<int>, bool, int, int> cases[] = {
        {{}, false, -1, 0},
        {Repeat(1000, [](int) { return 0; }), false, 0, 9},
        {Repeat(1000, [](int) { return -5; }), true, 0, 9 + 4},
        {{1, 2, 0, 3}, false, 1, 9 + 8},
        {Repeat(1000, [](int i) { return 100000 + 3 * i; }), false, 2, 15 + 17 + 999 * 3},
        {Repeat(100, [](int i) { return 1000 * (i + 1) + i % 2; }), true, 2, 15 + 11 + 99 * 11},
        {Repeat(1000, [&](int i) { return i == 500 ? 1 << 30 : i % 2 * large(9); }), false, 3,
         15 + 1000 + 999 * 9 + 31},
        {Repeat(1000, [](int i) { return i / 250 * 77; }), false, 4, 14 + 4 * (8 + 8)},
        {Repeat(1000, [](int i) { return i * i % 3 ? 1 << 20 : 7; }), false, 5, 13 + 1 + 2 * 21 + 1000},
        {Repeat(5000, [&](int) { return large(32); }), true, 1, 9 + 5000 * 32},
        {{INT_MIN, INT_MAX, INT_MIN}, true, 2, 15 + 32 + 4},  // differences wrap around
    };
    for (const auto& [values, sign, form, bits] : cases) {
        TEncoderPacketBits e;
        e.InitDynamic(64);
        // One bit goes ahead so that the series starts off a byte boundary; hence the shift by 1
        // and the bits + 1 in the checks below.
        e.CodificaBits2(1, 1, false);
        TEncoderPacketBits::TSerie series(static_cast<int>(values.size()), 20, sign);
        std::string seen;
        series.SetStats(
            [&](const char* nombre, int ancho, int n, int bytes) {
                seen = std::string(nombre) + " " + std::to_string(ancho) + " " + std::to_string(n) + " " +
                       std::to_string(bytes);
            },
            "SerieX");
        for (int v : values) series << v;
        e << series;
        e.CodificaBits2(0x2A5, 10, false);
        EXPECT_EQ(seen, "SerieX 20 " + std::to_string(values.size()) + " " + std::to_string((bits + 7) / 8))
            << form;

        int n;
        const FileBuffer bytes = e.EndDynamic(n);
        TDecoderPacketBits d(bytes.get(), n);
        if (form >= 0) {
            EXPECT_EQ(bytes[0] >> 1 & 7, form);
        }
        d.DecodificaBits(1, false);
        // Length and sign are not in the stream: the reader has to be told what the writer knew.
        TDecoderPacketBits::TSerieRead leida{static_cast<int>(values.size()), sign, {}};
        d >> leida;
        EXPECT_EQ(d.BitPos(), bits + 1) << form;
        EXPECT_EQ(leida.values, values) << form;
        EXPECT_EQ(d.DecodificaBits(10, false), 0x2A5) << form;

        // Cut: no value is invented, whatever is missing.
        for (int cut = 0; cut < std::min(n - 2, 40) && form >= 0; ++cut) {
            TDecoderPacketBits shortened(bytes.get(), cut);
            shortened.DecodificaBits(1, false);
            shortened >> leida;
            EXPECT_TRUE(shortened.Failed()) << form << " " << cut;
            // leida still held the good values: a failed read must replace them with zeros and
            // keep the size.
            EXPECT_EQ(leida.values, std::vector<int>(values.size())) << form;
        }
    }
    TEncoderPacketBits e;
    TEncoderPacketBits::TSerie badSeries(1, 20, false), good(1, 32, false);
    // As an unsigned number -1 needs all 32 bits: declared 20 wide it is refused, declared 32 wide
    // it fits.
    badSeries << -1, good << -1;
    EXPECT_THROW(e << badSeries, std::runtime_error);
    EXPECT_NO_THROW(e << good);
}

TEST(Bits, DamagedSeriesNeverReadOutside) {
    std::mt19937 random(7);
    // Lengths of 0 to 23 bytes against 1 to 50 values: the pairs repeat after 600 rounds, so each
    // meets over thirty different fillings.
    for (int i = 0; i < 20000; ++i) {
        unsigned char bytes[24];
        for (unsigned char& b : bytes) b = static_cast<unsigned char>(random());
        // the address checker guards its end
        const std::unique_ptr<unsigned char[]> exact(new unsigned char[i % 24]);
        std::copy_n(bytes, i % 24, exact.get());
        TDecoderPacketBits d(exact.get(), i % 24);
        TDecoderPacketBits::TSerieRead leida{1 + i % 50, i % 2 == 0, {}};
        d >> leida;
        ASSERT_EQ(leida.values.size(), static_cast<size_t>(leida.n));
    }
}
