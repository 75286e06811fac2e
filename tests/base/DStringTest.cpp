/*
 * Pins down how the byte text DString grows, compares, searches, splits, converts and edits, along
 * with the free functions for numbers and comparisons and the notes in error texts. Many tests are
 * tables run by one loop, with the row's text printed when it fails. Elsewhere one text goes
 * through several steps, and a later check depends on the content, decimals or code page left by
 * the earlier ones, so the order of the lines matters. WithDecimalComma changes the locale of the
 * whole process and puts it back when it is destroyed.
 */
#include "base/DString.h"

#include <gtest/gtest.h>
#include <locale.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <limits>
#include <map>
#include <optional>

#include "base/ErrorTexts.h"
#include "base/TCodePageHelper.h"
#include "base/Vectors.h"

namespace {

// Copies the words into plain strings, so that a whole list can be compared and printed at once.
std::vector<std::string> Lista(const VectorS<DString>& v) {
    std::vector<std::string> s;
    for (int i = 0; i < v.Numero(); ++i) s.emplace_back(v[i].c_str());
    return s;
}

using Words = std::vector<std::string>;

TEST(DString, GrowsByAppending) {
    DString t;
    // Compares the pointers, not the contents: an empty text hands out the shared empty string.
    EXPECT_EQ(t.c_str(), CDString::Get_str_null());
    // The parts are a, b, -12, 7, 1 for true, and 1099511627776 for 2 to the 40th; the null
    // pointer adds nothing.
    t << "a" << 'b' << -12 << 7u << true << (1LL << 40) << std::numeric_limits<unsigned long long>::max()
      << ' ' << short{-3} << static_cast<const char*>(nullptr);
    EXPECT_STREQ(t.c_str(),
                 "ab-12711099511627776"
                 "18446744073709551615 -3");
    std::string equal;
    DString largo;
    // Makes 23890 bytes: 18890 digits and 5000 commas, enough to need more memory again and again.
    for (int i = 0; i < 5000; ++i) {
        largo << i << ',';
        equal += std::to_string(i) + ',';
    }
    EXPECT_EQ(largo.strlen(), static_cast<int>(equal.size()));
    EXPECT_EQ(largo, equal.c_str());
}

// A locale that writes "1,5", for as long as this lives.
class WithDecimalComma {
public:
    WithDecimalComma() {
        // mkdtemp writes the real name over the XXXXXX in folder_, so the calls below must come
        // after it.
        EXPECT_TRUE(mkdtemp(folder_));
        const std::string fuente = std::string(folder_) + "/fuente";
        std::ofstream(fuente)
            << "LC_NUMERIC\ndecimal_point \",\"\nthousands_sep \"\"\ngrouping -1\nEND LC_NUMERIC\n";
        // It complains of what else a locale has.
        EXPECT_NE(std::system(("localedef -c -i " + fuente + " " + folder_ + "/coma 2>/dev/null").c_str()),
                  -1);
        // The C library looks for locales in this folder, so it has to be set before setlocale.
        setenv("LOCPATH", folder_, 1);
        EXPECT_TRUE(setlocale(LC_NUMERIC, "coma"));
    }
    ~WithDecimalComma() {
        // Goes back to the C locale before its files are removed.
        setlocale(LC_NUMERIC, "C");
        unsetenv("LOCPATH");
        std::filesystem::remove_all(folder_);
    }

private:
    // Must be a writable array, as mkdtemp changes it; the 17 characters and their end fit in 32.
    char folder_[32] = "/tmp/localeXXXXXX";
};

TEST(DString, WritesDecimalsAsToldWhateverTheLocale) {
    // An optional, so that the locale can be ended in the middle of the test.
    std::optional<WithDecimalComma> withComma(std::in_place);
    char buf[8];
    // Proves that the comma is in force; without this the checks below could pass in the plain
    // locale.
    std::snprintf(buf, sizeof buf, "%.1f", 1.5);
    EXPECT_STREQ(buf, "1,5");
    DString t;
    t << 2.25 << ' ' << 0.05f << ' ' << -1e20;
    // One decimal is the default. 2.25 is an exact tie and goes to the even digit, 2.2, while
    // 0.05f is slightly above 0.05 and gives 0.1.
    EXPECT_EQ(t, "2.2 0.1 -100000000000000000000.0");
    t = "";
    t.SetPrecision_Floats(3);
    t << 1.0005 << ' ' << 2.5;
    t = DString("=");  // a new content keeps the decimals
    t << 1.23456;
    EXPECT_EQ(t, "=1.235");
    // A negative precision gives six decimals.
    t.SetPrecision_Floats(-1);
    t = "";
    t << 1.0 / 3;
    EXPECT_EQ(t, "0.333333");
    // The text is an argument of its own formatting, so it must be read before it is overwritten.
    EXPECT_EQ(t.Dsprintf("%.2f %s", 1.5, t.c_str()), "1.50 0.333333");
    EXPECT_EQ(t.Dsprintf("%0600d", 1).strlen(), 600);
    EXPECT_DOUBLE_EQ(Datof("1.5"), 1.5);
    // From here on the plain locale is back.
    withComma.reset();

    const std::pair<double, const char*> cases[] = {{0.1 + 0.2, "0.3"},  {100, "100"},
                                                    {-2.50, "-2.5"},     {0, "0"},
                                                    {1e-7, "0.0000001"}, {1234567.125, "1234567.125"}};
    for (auto [n, texto] : cases) {
        // 0.1 + 0.2 is 0.30000000000000004 as a double and must still print as 0.3; small numbers
        // get no exponent.
        t.Print_Float_NoZeros(n);
        EXPECT_EQ(t, texto);
    }
    const std::pair<double, const char*> digits[] = {
        {12.345, "12.35"}, {0.0123456, "0.01235"}, {123456, "123456"}, {7.5, "7.5"}};
    for (auto [n, texto] : digits) {
        // Four significant digits: zeros after the point don't count, so 0.0123456 gives 0.01235.
        // Digits before the point are not cut, and 123456 stays whole.
        t.Print_Float_Cifras(n, 4);
        EXPECT_EQ(t, texto);
    }
}

TEST(DString, ArgumentsMayPointIntoTheText) {
    DString t("hola mundo");
    // The source lies in the text's own memory, so assigning must not free or overwrite it before
    // it is copied.
    t = t.c_str() + 5;
    EXPECT_EQ(t, "mundo");
    // Five doublings of five letters: 5 * 32 = 160. The memory may move while the text is its own
    // source.
    for (int i = 0; i < 5; ++i) t << t;
    EXPECT_EQ(t.strlen(), 5 * 32);
    t = "abc";
    // Puts "abc" after the first letter of itself: a + abc + bc.
    t.Inserta(t, 1);
    EXPECT_EQ(t, "aabcbc");
    // The pattern is the text's own tail "bc", which the first replacement would change. It is
    // found at 2 and 4, so "aabcbc" becomes "aaxx".
    t.Sustituye(t.c_str() + 4, "x");
    EXPECT_EQ(t,
              "aax"
              "x");
    t = "clave;valor";
    // A zero shortens the text to 5, but the bytes behind it stay until the next change, so
    // "valor" can still be taken from 6.
    t[5] = 0;  // cut, and go on with the rest
    EXPECT_EQ(t.strlen(), 5);
    t = t.c_str() + 6;
    EXPECT_EQ(t, "valor");
    t.Set(t.c_str() + 1, 3);
    EXPECT_EQ(t, "alo");
    // Index 4 lies past the end at 3, and writing there must leave the zero at 3 in place.
    t[4] = 'x';
    EXPECT_EQ(t[3], 0);
    EXPECT_EQ(t.Set("abc", 2), "ab");
}

TEST(DString, CharactersAreWritable) {
    DString t;
    EXPECT_EQ(t[0], '\0');
    EXPECT_EQ(t.strlen(), 0);
    // Writing at the index just past the end makes the text one longer, so the length has to be
    // worked out from what was written.
    for (int i = 0; i < 1000; ++i) t[i] = static_cast<char>('a' + i % 26);
    EXPECT_EQ(t.strlen(), 1000);
    t << '!';
    EXPECT_EQ(t.strlen(), 1001);
    EXPECT_EQ(t.Ultimo_Caracter(), '!');
    // Cuts at 3; the next append must start there and not at the old end.
    t[3] = 0;
    EXPECT_EQ(t, "abc");
    t << "d";
    EXPECT_EQ(t, "abcd");
    // Overwrites the end mark at 4. A new one is needed at 5, or the rest of the former 1001
    // characters would show again.
    t[4] = 'e';  // nothing of the old text comes back
    EXPECT_EQ(t, "abcde");
    t.Ultimo_Caracter() = 'E';
    EXPECT_EQ(t, "abcdE");

    DString buffer;  // as a reading function fills it
    // Reserves the memory first, since the copies below write through a bare pointer and can't
    // make the text grow.
    buffer.Incre_A(100);
    EXPECT_GT(buffer.memsize(), 100);
    std::memcpy(&buffer[0], "datos leidos", 12);
    buffer[5] = '_';
    // Sets the end by hand, because memcpy copied 12 bytes and no zero.
    buffer[12] = 0;
    EXPECT_EQ(buffer, "datos_leidos");
    std::strcpy(&buffer[0], "una linea mas larga que la de antes");
    buffer = "";
    // The memory still holds 35 old letters, so a missing end mark would give a length other than
    // 20.
    for (int i = 0; i < 20; ++i) buffer[i] = 'x';
    EXPECT_EQ(buffer.strlen(), 20);  // nothing of the old text comes back
    DString vacio;
    EXPECT_EQ(vacio.Ultimo_Caracter(), '\0');
    // A const text can't grow, so an index outside it, on either side, reads as zero.
    const DString fijo("ab");
    EXPECT_EQ(fijo[-1], '\0');
    EXPECT_EQ(fijo[2], '\0');
    EXPECT_EQ(fijo[500], '\0');
}

TEST(DString, ComparesByBytes) {
    const DString a("a"), b("\xC3\xA9"), nothing;
    // The letter in b starts with byte C3, which is above 'a' when bytes are compared as unsigned.
    EXPECT_TRUE(a == "a" && "a" == a && a != b && a < b && "b" > a);
    // Empty and null count as equal, and come before a text with content.
    EXPECT_TRUE(nothing == "" && nothing == DString("") && nothing.Strcmp(nullptr) == 0 && nothing < a);
    EXPECT_LT(a.strncmp("abc"), 0);
    // Compares just as many bytes as the argument has, so this asks whether the text starts with
    // it.
    EXPECT_EQ(DString("abcd").strncmp("abc"), 0);
    // An empty text doesn't match even an empty beginning.
    EXPECT_NE(nothing.strncmp(""), 0);
    // Capitals and small letters are matched beyond ASCII too: C3 89 and C3 A9 are É and é.
    EXPECT_EQ(Dstrcmpi("\xC3\x89TOILE b", "\xC3\xA9toile B"), 0);
    EXPECT_LT(Dstrcmpi("abc", "ABD"), 0);
    EXPECT_GT(Dstrcmpi("ab_", "AB"), 0);
    EXPECT_LT(Dstrcmpi(nullptr, "A"), 0);
    EXPECT_EQ(Dstrncmpi("abcX", "ABCy", 3), 0);
    // A length of -1 stands for that of the second text, so the X is not looked at.
    EXPECT_EQ(Dstrncmpi("abcX", "ABC", -1), 0);
    EXPECT_LT(Dstrncmpi("abcX", "ABD", -1), 0);
    std::map<DString, int> m;
    m["b"] = 1, m[a] = 2;
    EXPECT_EQ(m.begin()->first, "a");
}

TEST(DString, FindsTexts) {
    const DString t("uno, dos; tres dos");
    // Positions are counted in bytes from 0, and -1 means not found.
    EXPECT_EQ(t.strstr("dos"), 5);
    EXPECT_EQ(t.strstr("DOS"), -1);
    EXPECT_EQ(t.search(BMString("tres dos")), 10);
    EXPECT_EQ(t.search(BMString("tres doz")), -1);
    EXPECT_EQ(t.strchr('d'), 5);
    EXPECT_EQ(t.strchr(6, 'd'), 15);
    EXPECT_EQ(t.strchr_inv('s'), 17);
    EXPECT_EQ(t.strchrs(4, ";,"), 8);
    // From the start it passes "uno", then the comma and the blank, and stops at 5. With nothing
    // but separators left, the next check gets -1.
    EXPECT_EQ(t.Obten_Siguiente_Palabra(" ,"), 5);
    EXPECT_EQ(DString("uno  ").Obten_Siguiente_Palabra(" "), -1);
    EXPECT_EQ(t.Cuenta_Caracter('s'), 3);

    const DString street("Avinguda d'Àlvaro Peña, 3");
    // The flags after the start are whole word, ignore case and ignore accents. À takes two bytes,
    // so "Peña" begins at 19 and not 18. With case ignored the pattern has to come in capitals, as
    // it is compared with the text's capitals.
    EXPECT_EQ(street.strstrpos("PENA", 0, false, true, true), 19);
    EXPECT_EQ(street.strstrpos("PEÑA", 0, false, true), 19);
    EXPECT_EQ(street.strstrpos("pena", 0, false, true, true), -1);  // the pattern is taken as it is
    // As a whole word this fails, because ñ follows and counts as a letter.
    EXPECT_EQ(street.strstrpos("PEN", 0, true, true, true), -1);
    EXPECT_EQ(street.strstrpos("A", 1, false, true), 7);
    // Folding depends on the code page: byte C1 is Á in 1252.
    EXPECT_EQ(DString("\xC1VILA", -1, 1252).strstrpos("AVILA", 0, false, true, true), 0);
    EXPECT_EQ(t.strstrpos("dos", 6, true), 15);
    EXPECT_EQ(t.strstrpos("os", 6, true), -1);  // the start lies within a word
    EXPECT_EQ(t.strstrpos("", 0), -1);
    EXPECT_EQ(DString().strstrpos("x"), -1);
}

TEST(DString, GivesParts) {
    const DString t("abcdef");
    EXPECT_EQ(t.SubString(2), "cdef");
    // The second number of SubString is an end that is left out. For Mid it is a count, and for
    // Mid2 the last index, which is included.
    EXPECT_EQ(t.SubString(2, 4), "cd");
    EXPECT_EQ(t.SubString(2, 99), "cdef");
    // A start outside the text, or an end before the start, gives an empty text and no error.
    EXPECT_EQ(t.SubString(-1, 3), "");
    EXPECT_EQ(t.SubString(7), "");
    EXPECT_EQ(t.SubString(4, 2), "");
    EXPECT_EQ(t.Mid(4, 5), "ef");
    // 1 + INT_MAX would overflow an int, so the count must be limited to what is left before it is
    // added.
    EXPECT_EQ(t.Mid(1, INT_MAX), "bcdef");
    EXPECT_EQ(t.Mid2(1, 3), "bcd");
    // A last index of -1 means up to the end.
    EXPECT_EQ(t.Mid2(1, -1), "bcdef");
    EXPECT_EQ(t.Mid2(3, 1), "");
    EXPECT_EQ(DString("/w 5 /h 7").GetParam("/w ", " "), "5");
    EXPECT_EQ(DString("?a=1&b=2").GetUrlParam("b="), "2");
    EXPECT_EQ(DString("?a=1&b=2").GetUrlParam("c="), "");
    // Takes the whole two-byte letter, not its first byte.
    EXPECT_EQ(DString("aé").GetNextChar(1), "é");
    EXPECT_EQ(DString("abc", 10), "abc");
    EXPECT_EQ(DString("abc", 2), "ab");
}

TEST(DString, ReadsNumbers) {
    const std::pair<const char*, double> decimals[] = {{"", 0},
                                                       {"12.5km", 12.5},
                                                       {"  -3", -3},
                                                       {".5", 0.5},
                                                       {"1,5", 1},
                                                       {"1.5e3x", 1500},
                                                       {"2E-2", 0.02},
                                                       {"este", 0},
                                                       {"-", 0},
                                                       {"1e999", std::numeric_limits<double>::infinity()},
                                                       {"1e-999", 0},
                                                       {"+7", 7},
                                                       {"nan", 0},
                                                       {"inf este", 0},
                                                       {"12.5 metres", 12.5}};
    // Reading stops at the first character that doesn't fit, so "1.5e3x" gives 1500. An e without
    // digits is no exponent, and the words nan and inf are not numbers, though a value too large
    // gives infinity.
    for (auto [t, n] : decimals) EXPECT_EQ(DString(t).atof(), n) << t;
    // -0 equals 0 in a comparison, so the sign has to be asked for.
    EXPECT_TRUE(std::signbit(Datof("-0")));
    EXPECT_EQ(Datof("1,5", true), 1.5);
    // The first separator met is the decimal one, so the point counts here and reading ends at the
    // comma.
    EXPECT_EQ(Datof("-1.234,5", true), -1.234);
    EXPECT_EQ(Datof("12,5 metre", true), 12.5);

    const std::tuple<const char*, int, long long> wholeSeconds[] = {
        {"", 0, 0},
        {"-12x", -12, -12},
        {"0x1F", 31, 31},
        {"x1", 0, 0},
        {"0xFFFFFFFF", -1, 0xFFFFFFFFLL},
        {"4278190335", -16776961, 4278190335LL},
        {"-123456789012345678", 1506741426, -123456789012345678LL}};
    for (auto [t, i, l] : wholeSeconds) {
        // atoi gives the low 32 bits of what atoi64 reads, without clamping: 4278190335 is
        // FF0000FF, which is -16776961 as an int.
        EXPECT_EQ(DString(t).atoi(), i) << t;
        EXPECT_EQ(DString(t).atoi64(), l) << t;
    }
    EXPECT_EQ(DString("0xff").ahextoi(), 255);
    EXPECT_EQ(DString("FF00FF00").ahextoi(), static_cast<int>(0xFF00FF00));
    EXPECT_EQ(DString("2*(3+1)").atof_formula(), 8);
    EXPECT_EQ(DString("2.5").atof_formula(), 2.5);
    EXPECT_TRUE(DString("-2.5").is_numeric());
    for (const char* t : {"", "-", ".", "1.2.3", "1a"}) EXPECT_FALSE(DString(t).is_numeric()) << t;
}

TEST(DString, SplitsIntoWords) {
    struct Case {
        const char* texto;
        // -1 sets no limit; otherwise the last word takes the rest with its separators, so
        // "a,b,c,d" with 2 gives "a" and "b,c,d".
        int max;
        // Whether empty words are kept. A separator at the very end adds none even then: ",a,,b,"
        // has four words.
        bool vacias;
        Words words;
    };
    const Case cases[] = {
        {"", -1, true, {}},
        {"a,b;c", -1, false, {"a", "b", "c"}},
        {",,a,,b,", -1, false, {"a", "b"}},
        {",a,,b,", -1, true, {"", "a", "", "b"}},
        {"a,\"b,c\",d", -1, false, {"a", "\"b,c\"", "d"}},
        {"a,b,c,d", 2, false, {"a", "b,c,d"}},
        {"a,,b,,c", 2, false, {"a", "b,,c"}},
        {"a,b", 5, false, {"a", "b"}},
    };
    VectorS<DString> v;
    for (const Case& c : cases) {
        EXPECT_TRUE(DString(c.texto).Separa_En_Palabras(",;", v, c.max, c.vacias, 1252));
        EXPECT_EQ(Lista(v), c.words) << c.texto;
        // The words take the code page given in the call.
        for (const DString& word : v) EXPECT_EQ(word.GetCodepage(), 1252);

        if (std::strchr(c.texto, '"')) continue;  // these know no quotes
        const DString t(c.texto);
        const TPalabrasStr p(t, ",;", c.max, c.vacias);
        Words cutWords;
        for (int i = 0; i < p.Numero; ++i) cutWords.emplace_back(p[i]);
        EXPECT_EQ(cutWords, c.words) << c.texto;
        // The index just past the last word can be read and gives an empty string.
        EXPECT_STREQ(p[p.Numero], "");
        // Built from a const text, the splitter must leave it whole, unlike Lee below.
        EXPECT_EQ(t, c.texto);
    }
    DString(" a b ; ;c").Separa_En_Palabras_SinEspacios(";", v);
    EXPECT_EQ(Lista(v), (Words{"a b", "c"}));
    v[0] = "x y";
    // The text to split is an element of the list that receives the words, so it must outlive the
    // clearing of that list.
    v[0].Separa_En_Palabras(" ", v);  // a text of the list itself
    EXPECT_EQ(Lista(v), (Words{"x", "y"}));

    DString many;
    for (int i = 0; i < 200; ++i) many << i << ' ';
    TPalabrasStr p;
    // Lee ends the words with zeros inside the text itself, so a second reading finds just the
    // first word, "0".
    EXPECT_EQ(p.Lee(many, " "), 200);
    EXPECT_STREQ(p[199], "199");
    EXPECT_EQ(p.Lee(many, " "), 1);  // it was cut in place

    DString k("k"), w("w");
    // A missing key or value makes it fail.
    EXPECT_FALSE(DString("=v2").Separa_Por_Asignacion(k, w));
    EXPECT_FALSE(DString("k=").Separa_Por_Asignacion(k, w));
    EXPECT_EQ(k, "k");
    // Splits at the first equals sign and keeps the blanks on both sides.
    EXPECT_TRUE(DString("a = b=c").Separa_Por_Asignacion(k, w));
    EXPECT_EQ(k, "a ");
    EXPECT_EQ(w, " b=c");
    // The text is also the target of its own first half, so both parts must be taken before it is
    // assigned.
    EXPECT_TRUE(w.Separa_en_Dos_Por(w, k, '='));
    EXPECT_EQ(w, " b");
    EXPECT_EQ(k, "c");
}

TEST(DString, Edits) {
    struct Case {
        const char* before;
        // A plain function pointer will do, because the lambdas capture nothing.
        void (*act)(DString&);
        const char* after;
    };
    // Replacing goes on behind what was put in, so "a" by "aa" in "aaa" ends after 3. The third
    // argument of the one-letter form is the start, so the point at 1 stays. Brackets are matched
    // in pairs: "(1,(2)) x" gives "1,(2)".
    const Case cases[] = {
        {"abcd", [](DString& t) { t.Elimina(1, 2); }, "ad"},
        {"abcd", [](DString& t) { t.Elimina(2, INT_MAX); }, "ab"},
        {"abcd", [](DString& t) { t.Elimina(9); }, "abcd"},
        {"abcd", [](DString& t) { t.SkipFirsts(3); }, "d"},
        {"abcd", [](DString& t) { t.SkipFirsts(9); }, ""},
        {"aéb", [](DString& t) { t.Reverse(); }, "béa"},
        {"abab", [](DString& t) { EXPECT_TRUE(t.Elimina_Caracter('b')); }, "aab"},
        {"abab", [](DString& t) { EXPECT_FALSE(t.Elimina_Caracter('x')); }, "abab"},
        {"abab", [](DString& t) { t.Elimina_Caracter_Todos('b'); }, "aa"},
        {"a-b c", [](DString& t) { t.Elimina_Caracteres_Todos("- "); }, "abc"},
        {"aéb", [](DString& t) { t.Elimina_Caracteres_128(); }, "ab"},
        {"x<br>y<br>", [](DString& t) { t.Elimina_Frase("<br>"); }, "xy"},
        {"&Archivo", [](DString& t) { t.Elimina_Umpersand(); }, "Archivo"},
        {"a.b.c", [](DString& t) { EXPECT_EQ(t.Sustituye('.', ',', 2), 1); }, "a.b,c"},
        {"aaa", [](DString& t) { EXPECT_EQ(t.Sustituye("a", "aa"), 3); }, "aaaaaa"},
        {"aaa", [](DString& t) { EXPECT_EQ(t.Sustituye("", "x"), 0); }, "aaa"},
        {"sol sola _sol", [](DString& t) { EXPECT_EQ(t.Sustituye("sol", "luz", true), 1); }, "luz sola _sol"},
        {"Él él", [](DString& t) { EXPECT_EQ(t.Sustituye("ÉL", "x", false, true), 2); }, "x x"},
        {" \ta ", [](DString& t) { t.Saca_Espacios_AntesDespues(); }, "\ta"},
        {" \ta ", [](DString& t) { t.Saca_EspaciosTabs_AntesDespues(); }, "a"},
        {"   ", [](DString& t) { t.Saca_EspaciosTabs_AntesDespues(); }, ""},
        {"\r\na b\n", [](DString& t) { t.Saca_Returns_AntesDespues(); }, "a b"},
        {" \"a\" ", [](DString& t) { EXPECT_TRUE(t.Saca_Comillas()); }, "a"},
        {"a'", [](DString& t) { EXPECT_FALSE(t.Saca_Comillas('\'')); }, "a"},
        {"\"", [](DString& t) { EXPECT_FALSE(t.Saca_Comillas()); }, "\""},
        {"(1,(2)) x", [](DString& t) { EXPECT_TRUE(t.Saca_Parententesis()); }, "1,(2)"},
        {"1) x", [](DString& t) { EXPECT_FALSE(t.Saca_Parententesis()); }, "1"},
        {"(1", [](DString& t) { EXPECT_FALSE(t.Saca_Parententesis()); }, "(1"},
        {"", [](DString& t) { t.AddCommaSical(); }, ""},
        {"a", [](DString& t) { t.AddCommaSical(); }, "a,"},
        {"a", [](DString& t) { t.rellena('-', 3); }, "---"},
        {"a", [](DString& t) { t = -5; }, "-5"},
    };
    for (const Case& c : cases) {
        DString t(c.before);
        c.act(t);
        EXPECT_EQ(t, c.after) << c.before;
        // Catches an edit that changes the bytes but leaves a stale length.
        EXPECT_EQ(t.strlen(), static_cast<int>(std::strlen(c.after)));
        DString vacio;
        // Rows that start empty are run again on a text that was never given content, which may
        // have no memory of its own.
        if (c.before[0]) continue;
        c.act(vacio);
        EXPECT_EQ(vacio, c.after);
    }
    DString a, b;
    a.RandomText(300);
    b.RandomText(300);
    // With 300 characters out of sixteen, two equal texts by chance are out of the question.
    EXPECT_NE(a, b);
    EXPECT_EQ(a.strlen(), 300);
    EXPECT_EQ(std::string(a).find_first_not_of("0123456789KLMNOP"), std::string::npos);
}

TEST(DString, CodesAndDecodes) {
    DString t("a,b\r\n100% ñ");
    // The percent sign is coded as well, or decoding could not tell a written %2C from a coded
    // comma.
    t.CodificaComasRet();
    EXPECT_EQ(t, "a%2Cb%0D%0A100%25 ñ");
    t.DescodificaComasRet();
    EXPECT_EQ(t, "a,b\r\n100% ñ");
    t = "%zz %00 5%";
    // What isn't two hex digits stays, and so does %00, which would cut the text; a lone percent
    // at the end goes.
    t.DescodificaComasRet();
    EXPECT_EQ(t, "%zz %00 5");
    t = "a b/ñ?%";
    // Leaves the slash, question mark and percent sign, so an address that is already coded isn't
    // coded twice.
    t.URLEncode();
    EXPECT_EQ(t, "a%20b/%C3%B1?%");
    t = "a b/ñ?";
    t.Codifica_String_url();
    EXPECT_EQ(t, "a%20b/ñ%3F");
    t = "a-/ñ";
    // Without the two flags the slash and the letters beyond ASCII are coded too.
    t.Codifica_String_url(false, false);
    EXPECT_EQ(t, "a-%2F%C3%B1");

    t = "\x01J\xFF";
    EXPECT_EQ(t.PasaHexL(2), "014A");
    t.PasaHex();
    EXPECT_EQ(t, "014AFF");
    int n = -1;
    t = "4142004a";
    EXPECT_TRUE(t.SacaHex(n));
    // The zero among the decoded bytes makes strlen useless here, so the count of 4 comes back
    // through n.
    EXPECT_EQ(n, 4);
    EXPECT_EQ(std::memcmp(t.c_str(), "AB\0J", 4), 0);
    EXPECT_EQ(t.PasaHexL(4), "4142004A");
    // An odd number of digits or a letter that is no hex digit fails and changes neither the text
    // nor n.
    for (const char* bad : {"123", "1G"}) {
        t = bad;
        EXPECT_FALSE(t.SacaHex(n));
        EXPECT_EQ(t, bad);
        EXPECT_EQ(n, 4);
    }
    // FF FF = 11111 11111 11111 1(0000)
    String_to_Cod5Str("\xFF\xFF", t);
    // The last bit is filled up with four zeros: 31, 31, 31 and 16, with digits for 0 to 9 and
    // letters from A = 10, so V and G.
    EXPECT_EQ(t, "VVVG");
    String_to_Cod5Str("", t);
    EXPECT_EQ(t, "");
}

TEST(DString, KnowsItsCodePage) {
    DString t(
        "Espa\xF1"
        "a",
        -1, 1252);
    // ChangeCodepage rewrites the bytes for the new page: ñ goes from one byte to two.
    t.ChangeCodepage(65001);
    EXPECT_EQ(t, "España");
    EXPECT_EQ(t.GetCodepage(), 65001);
    const DString copia(t);
    EXPECT_EQ(copia.GetCodepage(), 65001);
    t.ChangeCodepage(1200);
    // Six letters of two bytes; the length must not stop at the zero in each of them.
    EXPECT_EQ(t.strlen(), 12);
    DString joined("-> ");
    // The appended text is converted to the page of the one that receives it.
    joined << t;
    EXPECT_EQ(joined, "-> España");
    // Characters and numbers must go in as two bytes here, or the conversion back would come out
    // wrong.
    t << '!' << 5;
    t.ChangeCodepage(1252);
    EXPECT_EQ(t,
              "Espa\xF1"
              "a!5");
    t = "\xC3\xA9";
    t.SetCodepage(1, 65001);  // valid UTF-8 that was marked as 8-bit
    EXPECT_EQ(t, "é");
    t.SetCodepage(0);
    t.Lee_Unicode(u"Łódź", 3);
    EXPECT_EQ(t, "Łód");
    t.ChangeCodepage(1);
    // Ł has no place in the 8-bit page and becomes a question mark; ó is F3.
    EXPECT_EQ(t,
              "?\xF3"
              "d");
}

TEST(DString, ChangesLettersByCodePage) {
    struct Case {
        int cp;
        const char *texto, *capitals, *lowerCase, *withoutAccents;
    };
    // ß has no single capital and stays. In 1252 the capital of FF is 9F, and in 932 the byte 61
    // after 83 looks like an a but is half a character.
    const Case cases[] = {
        {0, "Éa ñÑ ß ψ Жю", "ÉA ÑÑ ß Ψ ЖЮ", "éa ññ ß ψ жю", "Ea nN ß ψ Жю"},
        {1252,
         "\xC9"
         "a \xF1 \xFF",
         "\xC9"
         "A \xD1 \x9F",
         "\xE9"
         "a \xF1 \xFF",
         "Ea n y"},
        {1251, "\xC6\xFE", "\xC6\xDE", "\xE6\xFE", "\xC6\xFE"},
        {932, "a\x83\x61", "A\x83\x61", "a\x83\x61", "a\x83\x61"},  // the second byte is no letter
        {0, "a\xFFz", "A\xFFZ", "a\xFFz", "a\xFFz"},                // nor are invalid bytes
    };
    for (const Case& c : cases) {
        DString t(c.texto, -1, c.cp);
        EXPECT_EQ(t.A_Mayusculas(), static_cast<int>(std::strlen(c.capitals)));
        EXPECT_EQ(t, c.capitals);
        // Assigning a plain string keeps the code page given at the start, which the next change
        // relies on.
        t = c.texto;
        t.A_Minusculas();
        EXPECT_EQ(t, c.lowerCase);
        t = c.texto;
        t.SimplificaAcentosEnyesEtc();
        EXPECT_EQ(t, c.withoutAccents);
    }
    DString t("straße œuvre");
    t.ExpandeEnyesStrassenEtc();
    EXPECT_EQ(t, "strasse oeuvre");
    t = "élan";
    t.Primera_Letra_Mayusculas();
    EXPECT_EQ(t, "Élan");
    t = "SAINT-ÉTIENNE du bois";
    // A letter after a hyphen counts as the start of a word too.
    t.ProperCase();
    EXPECT_EQ(t, "Saint-Étienne Du Bois");
}

TEST(ErrorText, NotesAreJoinedAndTakeTheReasonsPlace) {
    DString error;
    // Returns false, so a caller can fill in the reason and fail in one statement.
    EXPECT_FALSE(Fail(error, "wrong line ", "7"));
    // The old reason is one of the parts and must be read before the new text replaces it.
    EXPECT_FALSE(Fail(error, "tracks.txt: ", error));
    EXPECT_FALSE(IsNote(error));
    EXPECT_STREQ(NoteText(error), "tracks.txt: wrong line 7");
    // The first note takes the place of the reason; the next one is added on a new line.
    AddNote(error, "2 lines were left out");
    AddNote(error, "there are no times");
    EXPECT_TRUE(IsNote(error));
    EXPECT_STREQ(NoteText(error), "2 lines were left out\nthere are no times");
}

}  // namespace
