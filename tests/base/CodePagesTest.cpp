/*
 * Checks the conversions between byte texts in numbered code pages and UTF-16, and the wide text
 * class DUString built for such texts. The tables are run in both directions where a conversion
 * can be undone, and the losing cases stand apart with the substitute they must give. The country
 * set for old texts is state shared by later calls, so the loop over countries sets it before
 * converting.
 */
#include "base/TCodePageHelper.h"

#include <gtest/gtest.h>

#include <thread>

#include "base/DString.h"

namespace {

using Helper = TCodePageHelper;

TEST(TCodePageHelper, KnowsPagesByNameAndNumber) {
    // Unknown names, an empty one and null give 0 instead of an error; a bare number counts if the
    // page exists.
    const std::pair<const char*, int> cases[] = {
        {"UTF-8", 65001},      {"utf8", 65001}, {"Windows-1252", 1252}, {"cp1250", 1250},
        {"ISO-8859-1", 28591}, {"932", 932},    {"klingon", 0},         {"", 0},
        {nullptr, 0},          {"cp99999", 0}};
    for (auto [nombre, cp] : cases)
        EXPECT_EQ(Helper::CodepageNameToNum(nombre), cp) << (nombre ? nombre : "null");
    EXPECT_STREQ(Helper::CodepageNumToName(65001), "UTF-8");
    EXPECT_STREQ(Helper::CodepageNumToName(0), "UTF-8");
    EXPECT_STREQ(Helper::CodepageNumToName(12345), "");
    EXPECT_TRUE(Helper::AbreCodepage(1251));
    EXPECT_FALSE(Helper::AbreCodepage(12345));
}

TEST(TCodePageHelper, ConvertsBothWays) {
    // Byte 81 has no letter in 1252 and passes as U+0081, so the way back restores it. Page 1200
    // is UTF-16 with the low byte first, hence the zero bytes and the explicit length 4.
    const std::tuple<int, std::string, std::u16string> cases[] = {
        {65001, "a\xC3\xB1\xE2\x82\xAC\xF0\x9F\x98\x80", u"añ€😀"},
        {1252, "\x80 \xF1 \x81", u"€ ñ \x81"},
        {1251, "\xCC\xEE\xF1\xEA\xE2\xE0", u"Москва"},
        {932, "\x93\x8C\x8B\x9E", u"東京"},
        {1200, std::string("a\0\xF1\0", 4), u"añ"},
    };
    for (const auto& [cp, bytes, texto] : cases) {
        EXPECT_EQ(Helper::A_UTF16(bytes, cp), texto) << cp;
        EXPECT_EQ(Helper::FromUtf16(texto, cp), bytes) << cp;
    }
    // The emoji is two UTF-16 units but becomes one question mark: substitutes are counted by
    // character.
    EXPECT_EQ(Helper::FromUtf16(u"aЖ😀b", 1252), "a??b");
    // Page 932 has Cyrillic letters, so this one is kept as two bytes, while ñ on the next check
    // is lost.
    EXPECT_EQ(Helper::FromUtf16(u"aЖb", 932),
              "a\x84\x47"
              "b");
    EXPECT_EQ(Helper::FromUtf16(u"añb", 932), "a?b");
    // overlong, cut and lone bytes
    EXPECT_EQ(Helper::A_UTF16("\xC0\x80x\xE2\x82", 65001), u"\xFFFD\xFFFDx\xFFFD\xFFFD");
    // In 932 the byte 81 opens a pair, and here the text ends before the second byte.
    EXPECT_EQ(Helper::A_UTF16("a\x81", 932), u"a\xFFFD");
    EXPECT_EQ(Helper::FromUtf16(std::u16string(1, char16_t(0xD800)), 65001), "\xEF\xBF\xBD");
    // the 8-bit page of devices takes what it gets
    EXPECT_EQ(Helper::A_UTF16("\xC3\xB1", 1), u"ñ");
    // F1 followed by a plain letter is not valid UTF-8, so the byte is read as a letter of its
    // own.
    EXPECT_EQ(Helper::A_UTF16("\xF1o", 1), u"ño");
    EXPECT_EQ(Helper::FromUtf16(u"ñЖ", 1), "\xF1?");
    // old text files are of this country, unless they are in UTF-8
    const std::pair<const char*, std::u16string> countries[] = {
        {"ru_RU.UTF-8", u"с"}, {"cs_CZ", u"ń"}, {"en_GB", u"ñ"}, {nullptr, u"ñ"}};
    // The same byte F1 is с, ń or ñ depending on the country, but C3 B1 is valid UTF-8 and gives ñ
    // in each of them.
    for (const auto& [locale, text] : countries) {
        Helper::SetCountry(locale);
        EXPECT_EQ(Helper::A_UTF16("\xF1", Helper::OldTexts), text);
        EXPECT_EQ(Helper::A_UTF16("\xC3\xB1", Helper::OldTexts), u"ñ");
    }
    // Converts on a second thread, which is joined before the globals are deleted.
    std::thread([] { EXPECT_EQ(Helper::A_UTF16("\x93\x8C", 932), u"東"); }).join();
    Helper::DeleteGlobals();
    // A conversion after the deletion must work again, so what was freed has to be made anew.
    EXPECT_EQ(Helper::A_UTF16("\x93\x8C", 932), u"東");
}

TEST(TCodePageHelper, CapitalsInPlaceKeepTheLength) {
    std::string t = "xñandú ı";
    // The capital of ı is I, one byte instead of two, so it stays as it is; ñ and ú keep two
    // bytes.
    Helper::ToUpperCase(t.data(), 1, static_cast<int>(t.size()) - 1);
    EXPECT_EQ(t, "xÑANDÚ ı");
}

TEST(DUString, HoldsWideTexts) {
    // The 3 leaves the z out.
    DUString u("ab\xF1z", 3, 1252);
    EXPECT_EQ(u.wcslen(), 3);
    u.insertAt(1, u'-');
    u[0] = u'A';
    EXPECT_EQ(std::u16string(u.c_str()), u"A-bñ");
    char16_t buf[8];
    EXPECT_EQ(u.to_UTF16(buf), 4);
    EXPECT_EQ(std::u16string(buf), u"A-bñ");
    EXPECT_EQ(u.Texto(), "A-bñ");
    // The end 99 lies past the text and is taken as its last character.
    u.Reverse(1, 99);
    EXPECT_EQ(std::u16string(u.c_str()), u"Añb-");
}

TEST(DUString, TurnsRightToLeftTextsIntoDisplayOrder) {
    // Right-to-left runs are turned round and change places with the Latin ones, which keep their
    // own order: the Hebrew word after "km 12 " moves to the front. The two halves of an emoji
    // must stay in order too.
    const std::pair<std::u16string, std::u16string> cases[] = {
        {u"שלום", u"םולש"},       {u"שלABC", u"ABCלש"}, {u"km 12 של", u"לשkm 12 "},
        {u"latin 😀", u"latin 😀"}, {u"ש😀", u"😀ש"},       {u"", u""},
    };
    for (const auto& [reading, screen] : cases) {
        DUString u(reading);
        u.ReverseFrase();
        EXPECT_EQ(std::u16string(u.c_str()), screen);
    }
    DUString u(std::u16string(u"אב\nגד"));
    // Both ends are included: 0 to 1 and 3 to 4 turn the two lines and leave the line break at 2
    // alone.
    u.ReverseFrase(0, 1);
    u.ReverseFrase(3, 4);
    EXPECT_EQ(std::u16string(u.c_str()), u"בא\nדג");
}

}  // namespace
