/*
 * Checks the language texts that TIdiomaDef loads from idioma.def and hands out through
 * PtrIdiomaDef, and that a translation takes the same printf arguments as its model. The Idioma
 * tests write a definition file, load it with Init2 under a language number and read texts back by
 * section and number. These tables are static, so a test must load its own file before it reads.
 */
#include <zlib.h>

#include <fstream>
#include <map>
#include <regex>

#include "base/TCodePageHelper.h"
#include "base/threads/TProcesosLentos.h"
#include "files/translations/Placeholders.h"
#include "files/translations/TIdiomaDef.h"
#include "files/translations/Told.h"
#include "support/WithFolders.h"

namespace {

class Idioma : public WithFolders {};

// A bare number opens a text and number=text lines give it by language; language 0 serves where
// another is absent. The literal is raw, so the loader must turn its backslash and n into a line
// break.
constexpr char kFile[] = R"(; a comment
[Languages]
0=English
1=Español
keyboard.1=ABCÑ
9=العربية|rtl
[E DudazUZI]
1
0=VarnoGPS
12
0=Open %s\nnow
1=Abrir %s
9=%d افتح
13
0=100% sure
1=100 % seguro
81
0=Stopped
1=Parado
[H Menu]
7
0=Yes
1=Sí
)";

TEST_F(Idioma, GivesTextsInTheLanguageChosen) {
    PutFile(datos / "idioma.def", kFile);
    DString error;
    ASSERT_TRUE(TIdiomaDef::Init2(0, error)) << error.c_str();
    // Kept through the change of language below, because a text already handed out must stay
    // readable.
    const char* english = PtrIdiomaDef->DudazUZI[12];
    EXPECT_STREQ(english, "Open %s\nnow");
    EXPECT_STREQ(TIdiomaDef::GetKeyboard() == TIdiomaDef::GetStaticCountryKeyboard() ? "same" : "", "same");

    TIdiomaDef::Cambia_Idioma(1);
    EXPECT_STREQ(PtrIdiomaDef->DudazUZI[12], "Abrir %s");
    EXPECT_STREQ(PtrIdiomaDef->DudazUZI[13], "100 % seguro");
    EXPECT_STREQ(TProcesosLentos::CancelledText().c_str(), "Parado");
    EXPECT_STREQ(TIdiomaDef::Section("DudazUZI")[1], "VarnoGPS");  // not translated
    // Sections also go by number, counted from A as 0: H is 7.
    EXPECT_STREQ(TIdiomaDef::Section(7)[7], "Sí");
    // A number the section lacks gives a marker text, not a null pointer.
    EXPECT_STREQ(PtrIdiomaDef->Menu[8], "_???_");
    EXPECT_STREQ(PtrIdiomaDef->Menu[-1], "_???_");
    EXPECT_STREQ(PtrIdiomaDef->Windows.Cancel, "&Cancelar");
    EXPECT_STREQ(english, "Open %s\nnow");  // still there
    // The highest number, 9, plus one; the gaps between have empty names.
    EXPECT_EQ(TIdiomaDef::Numero_Idiomas(), 10);
    EXPECT_STREQ(TIdiomaDef::Nombre_Idioma(), "Español");
    EXPECT_STREQ(TIdiomaDef::Nombre_Idioma(2), "");
    EXPECT_STREQ(TIdiomaDef::NomCurtIdioma2(), "es");
    EXPECT_STREQ(TIdiomaDef::NomCurtIdioma2(14), "he");
    EXPECT_STREQ(TIdiomaDef::NomCurtIdioma2(18), "en");
    EXPECT_TRUE(std::u16string(TIdiomaDef::GetKeyboard()) == u"ABCÑ");

    TIdiomaDef::Cambia_Idioma(9);
    EXPECT_TRUE(TIdiomaDef::IsRightToLeft());
    EXPECT_STREQ(TIdiomaDef::Nombre_Idioma(), "العربية");
    EXPECT_STREQ(PtrIdiomaDef->DudazUZI[12], "Open %s\nnow");  // other placeholders would crash the caller

    TIdiomaDef::Cambia_Idioma(2);  // not in the file
    EXPECT_EQ(TIdiomaDef::Idioma(), 0);
}

TEST_F(Idioma, KnowsTheReasonsOfThisRoom) {
    const std::regex row(R"re(24(?:19|20|21)\d "(.*?)" "(.*?)")re");
    std::ifstream source(SOURCE_DATA "/idioma/DudazUZI.txt");
    std::string file = "[Languages]\n0=English\n1=Español\n[E DudazUZI]\n";
    std::map<std::string, std::string> spanish;
    std::smatch parts;
    for (std::string line; std::getline(source, line);) {
        if (!std::regex_match(line, parts, row)) continue;
        // A row 24190 "Stop" "Alto" would become text 24190 with 0=Stop and 1=Alto.
        file += line.substr(0, line.find(' ')) + "\n0=" + parts.str(1) + "\n1=" + parts.str(2) + "\n";
        spanish[parts.str(1)] = parts.str(2);
    }
    PutFile(datos / "idioma.def", file);
    DString error;
    ASSERT_TRUE(TIdiomaDef::Init2(1, error)) << error.c_str();
    // Without this, an unreadable source would leave the loop below with nothing to check.
    EXPECT_FALSE(spanish.empty());
    for (const auto& [english, text] : spanish) EXPECT_EQ(Told(english.c_str()), text);
    EXPECT_STREQ(Told("something else"), "something else");
}

TEST_F(Idioma, ReplacesReferencesInsideTexts) {
    PutFile(datos / "idioma.def", kFile);
    DString error;
    ASSERT_TRUE(TIdiomaDef::Init2(1, error)) << error.c_str();
    // Null means that nothing was replaced: H8 has no text, T no section, h is lower case and the
    // last brace never closes.
    const struct {
        const char *texto, *expected;
    } cases[] = {
        {"{H7}", "Sí"}, {"a {H7}{#}_8:86", "a Sí1_8:86"}, {"{H8} {T1} {h7} {H} {} {H7", nullptr},
        {"{#x}", "1"},  {"{ {E1} }", "{ VarnoGPS }"},     {"", nullptr},
    };
    for (const auto& c : cases) {
        DString t(c.texto);
        const char* r = TIdiomaDef::Sustituye_Id_Idioma_Fast(t);
        if (c.expected)
            EXPECT_STREQ(r, c.expected);
        else
            EXPECT_EQ(r, nullptr) << c.texto;
        TIdiomaDef::Sustituye_Id_Idioma(t);
        EXPECT_STREQ(t.c_str(), c.expected ? c.expected : c.texto);
    }
}

TEST_F(Idioma, ReadsOtherCodingsAndMistrustsItsCache) {
    DString error;
    const std::u16string ancho = TCodePageHelper::A_UTF16(kFile, 65001);
    PutFile(datos / "idioma.def",
            "\xFF\xFE" + std::string(reinterpret_cast<const char*>(ancho.data()), 2 * ancho.size()));
    ASSERT_TRUE(TIdiomaDef::Init2(1, error)) << error.c_str();
    EXPECT_STREQ(PtrIdiomaDef->Menu[7], "Sí");

    const std::string cache = Lee(appdata / "idioma.fst");
    ASSERT_GT(cache.size(), 100u);
    // Each copy has its last byte changed, so even the full length fails its checksum; the load
    // must fall back to idioma.def and write the same cache again.
    for (const size_t cut : {cache.size(), cache.size() - 20, size_t{3}}) {
        std::string otra = cache.substr(0, cut);
        otra.back() ^= 1;
        PutFile(appdata / "idioma.fst", otra);
        ASSERT_TRUE(TIdiomaDef::Init2(1, error)) << error.c_str();
        EXPECT_STREQ(PtrIdiomaDef->Menu[7], "Sí");
        EXPECT_EQ(Lee(appdata / "idioma.fst"), cache);
    }
    // With a right checksum, and the last text's place far outside.
    std::string forged = cache;
    const int place = 1 << 30;
    const size_t afterMenu = forged.find("VarnoGPS") - 4 - 4 * ('Z' - 'H');
    std::memcpy(&forged[afterMenu - 4], &place, 4);
    // The sum covers everything from byte 8 on and is kept at byte 4, so it is taken after the
    // place is forged.
    const unsigned sum = crc32_z(0, reinterpret_cast<const Bytef*>(&forged[8]), forged.size() - 8);
    std::memcpy(&forged[4], &sum, 4);
    PutFile(appdata / "idioma.fst", forged);
    ASSERT_TRUE(TIdiomaDef::Init2(1, error)) << error.c_str();
    EXPECT_STREQ(PtrIdiomaDef->Menu[7], "Sí");

    // The changed definition must win over the cache, and language 1 falls back to 0.
    PutFile(datos / "idioma.def", "[H Menu]\n7\n0=Aye\n");
    ASSERT_TRUE(TIdiomaDef::Init2(1, error)) << error.c_str();
    EXPECT_STREQ(PtrIdiomaDef->Menu[7], "Aye");
}

TEST_F(Idioma, SaysWhatFileIsMissingOrHoldsNoTexts) {
    for (const char* bytes : {static_cast<const char*>(nullptr), "", "<html>\n</html>"}) {
        if (bytes) PutFile(datos / "idioma.def", bytes);
        DString error;
        EXPECT_FALSE(TIdiomaDef::Init2(0, error));
        EXPECT_GE(error.strstr("idioma.def"), 0) << error.c_str();
    }
}

TEST(Placeholders, MustTakeTheSameArguments) {
    // What counts is the type and order of the arguments, not width or spelling. A blank is a
    // flag, so "% de" holds a conversion that takes an int, and so does "% off".
    const struct {
        const char *model, *texto;
        bool equal;
    } cases[] = {
        {"%s of %d", "%d de %s", false},
        {"%s of %d", "%2$d de %1$s", true},
        {"%5.1f km", "%f km", true},
        {"%d", "%ld", false},
        {"%d", "%u", true},
        {"%d%%", "%d %%", true},
        {"%d %%", "%d % de", false},
        {"50% off", "50 % de menos", true},
        {"Slope", "Pendiente %s", false},
        {"%*d", "%d", false},
        {"%s", "", false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(SamePlaceholders(c.model, c.texto), c.equal) << c.model << " / " << c.texto;
}

}  // namespace
