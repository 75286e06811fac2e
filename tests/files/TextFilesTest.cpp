// Small readers, checksums and warnings.
#include <gmock/gmock.h>
#include <thread>

#include "base/TVarnoUtils.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TDiccionarioZKV.h"
#include "files/translations/TFicheroIdioma.h"
#include "support/TestFolder.h"

using namespace std::string_literals;
using testing::ElementsAre;
using Nom = TStringNomFitx;

TEST(Dictionary, KeysAndValues) {
    const TestFolder c;
    TDiccionarioZKV d;
    DString error;
    // The mark at the start is dropped, and a key loses the blanks around it while a value keeps
    // them. The first = ends the key, so the second belongs to the value. Of two equal keys the
    // first wins: uno=2 changes nothing, whereas Uno is another key.
    ASSERT_TRUE(
        d.LeeFitx(c.Set("d", "\xEF\xBB\xBF uno \t= 1 = x \r\nuno=2\n=nada\na=\nsin\nUno=3\n"), error));
    EXPECT_STREQ(d["uno"], " 1 = x ");
    EXPECT_STREQ(d["Uno"], "3");
    EXPECT_STREQ(d["a"], "");
    d.Saca_EspaciosTabs_AntesDespues();
    EXPECT_STREQ(d["uno"], "1 = x");
    EXPECT_FALSE(d.LeeFitx(c / "falta", error));
    EXPECT_GT(error.strlen(), 0);

    EXPECT_TRUE(d.Lee_Lineas("screen=3.5\"\r\nname=\"a b\"\r\n"));
    EXPECT_STREQ(d["screen"], "3.5\"");
    EXPECT_STREQ(d["name"], "\"a b\"");

    EXPECT_TRUE(d.Lee_Lineas("p1=uno&p2=/dos&p4=no", "&"));
    // Reading new lines throws the old entries away; uno had a value from the first file. A
    // missing key reads as an empty text.
    EXPECT_STREQ(d["uno"], "");
    // An empty value for a key that doesn't exist changes nothing and answers false. For the
    // existing p4 it answers true.
    EXPECT_FALSE(d.SetItem("p3", ""));
    EXPECT_TRUE(d.SetItem("p3", "tres"));
    EXPECT_TRUE(d.SetItem("p4", ""));
    VectorS<DString> out;
    DString base = "/base/", prefijo = "p";
    // The keys p1 to p9 are tried. Relative folders get the base in front, /dos stays as it is,
    // and the emptied p4 and the missing numbers are left out.
    d.ListFolders(base, prefijo, out, 1, 9);
    ASSERT_EQ(out.Numero(), 3);
    EXPECT_STREQ(out[0], "/base/uno");
    EXPECT_STREQ(out[1], "/dos");
    EXPECT_STREQ(out[2], "/base/tres");
}

TEST(LanguageFile, ReadsUnicode) {
    const TestFolder c;
    // The same three lines in UTF-8, in UTF-8 with a mark and Windows line ends, and in UTF-16
    // with the low byte first. A line end after the last line makes no fourth one. The literals
    // are split after the marks because an a right behind \xBF would be read as another
    // hexadecimal digit.
    for (const std::string& bytes : {"a\xC3\xB1o\n\nfin"s,
                                     "\xEF\xBB\xBF"
                                     "a\xC3\xB1o\r\n\r\nfin\r\n"s,
                                     "\xFF\xFE"
                                     "a\0\xF1\0o\0\n\0\n\0f\0i\0n\0"s}) {
        TFicheroIdioma f;
        DString error, t;
        ASSERT_TRUE(f.AbreRead(c.Set("f", bytes), error));
        std::vector<std::string> lineas;
        while (!f.eof()) f >> t, lineas.push_back(t.c_str());
        EXPECT_THAT(lineas, ElementsAre("año", "", "fin"));
        // Reading on after the end clears the text and doesn't leave "fin" in it.
        f >> t;
        EXPECT_STREQ(t, "");
    }
}

// Digests from the tools md5sum and crc32.
TEST(Signatures, ChecksumsOfFiles) {
    const TestFolder c;
    const Nom f = c.Set("f", "123456789");
    unsigned crc = 0;
    EXPECT_TRUE(f.FileCrc32(crc, FCA_Compute, nullptr));
    EXPECT_EQ(crc, 0xCBF43926u);
    EXPECT_TRUE(f.FileCrc32(crc, FCA_Compute, nullptr, 4, 5));
    EXPECT_EQ(crc, 0x84B12BAEu);
    DString md5;
    EXPECT_TRUE(f.FileMd5(md5));
    EXPECT_STREQ(md5, "25F9E794323B453885F5181F1B624D0B");

    // The file has no checksum yet, so its last four bytes are plain text and can't match.
    EXPECT_FALSE(f.FileCrc32(crc, FCA_Check, nullptr));
    EXPECT_TRUE(f.FileCrc32(crc, FCA_Add, nullptr));
    // The sum is appended with its lowest byte first: 0xCBF43926 becomes 26 39 F4 CB.
    EXPECT_EQ(c.Lee("f"), "123456789\x26\x39\xF4\xCB");
    EXPECT_TRUE(f.FileCrc32(crc, FCA_Check, nullptr));
    // This digest is added behind the checksum and depends on the key, so another key must fail on
    // the same file.
    EXPECT_TRUE(f.FileMd5(md5, "clave", FCA_Add));
    EXPECT_TRUE(f.FileMd5(md5, "clave", FCA_Check));
    EXPECT_FALSE(f.FileMd5(md5, "otra", FCA_Check));
    // Three bytes are too few to hold a checksum of four.
    EXPECT_FALSE(c.Set("corto", "abc").FileCrc32(crc, FCA_Check, nullptr));
    EXPECT_FALSE((c / "falta").FileCrc32(crc, FCA_Compute, nullptr));
}

TEST(Signatures, TellWhetherACopyIsWhole) {
    const TestFolder c;
    const Nom f = c.Set("de/uno", "1");
    c.Set("de/sub/dos", "22");
    DString error;
    TFitxUtils::Crea_Carpeta(c / "a");
    // The list of signatures is made in the target folder first, then the sources are entered, and
    // after that the files are copied. Checks compare a copy with this list.
    TVarnoUtils::Crear_Signatures_File(c / "a");
    TVarnoUtils::Add_Item_Signatures_File(f);
    TVarnoUtils::Add_Item_Signatures_Folder(c / "de/sub", nullptr);
    // The file is signed but not copied yet, and a missing copy must not pass.
    EXPECT_FALSE(TVarnoUtils::Check_File_Signature(f, c / "a/uno", c / "a", error));
    ASSERT_TRUE(TFitxUtils::Copy_Carpeta(c / "de", c / "a", error, true));
    EXPECT_TRUE(TVarnoUtils::Check_File_Signature(f, c / "a/uno", c / "a", error));
    EXPECT_TRUE(TVarnoUtils::Check_Folder_Signature(c / "de/sub", c / "a/sub", c / "a", error, nullptr, 2));
    EXPECT_TRUE(TVarnoUtils::Check_Folder_Signature(c / "de", c / "a", c / "a", error, nullptr, 1));
    c.Set("de/sub/dos", "cambiado");  // the copy still has what was signed
    EXPECT_TRUE(TVarnoUtils::Check_Folder_Signature(c / "de/sub", c / "a/sub", c / "a", error, nullptr, 2));
    c.Set("a/sub/dos", "2");
    // Emptied so that the name found below can come just from the next check.
    error = "";
    EXPECT_FALSE(TVarnoUtils::Check_Folder_Signature(c / "de/sub", c / "a/sub", c / "a", error, nullptr, 2));
    EXPECT_GE(error.strstr("a/sub/dos"), 0);
    // The damaged dos doesn't have the extension gpx, so with that filter it no longer counts.
    EXPECT_TRUE(TVarnoUtils::Check_Folder_Signature(c / "de/sub", c / "a/sub", c / "a", error, "gpx", 2));
}

TEST(Warnings, ReachTheWindowUnlessIgnoredOrRepeated) {
    std::vector<std::pair<int, int>> seen;
    auto& w = CallbackWarningsVarnoGPS;
    // The receiver belongs to a global object and refers to a local list, so it must be taken out
    // again before the test ends.
    w.Func = [&](int codigo, const char*, int tipo) { seen.emplace_back(codigo, tipo); };
    Warning_VarnoGPS(1, "a", 1);
    Warning_VarnoGPS(1, "a", 1);
    Warning_VarnoGPS(1, "a", 4);  // held back: the same number just came
    Warning_VarnoGPS(2, "b", 4);
    Warning_VarnoGPS(3, "c", 3);
    // Ignoring is counted: after two calls of Ignora, one Debuga isn't enough and number 5 stays
    // silent until the second.
    w.Ignora(5);
    w.Ignora(5);
    Warning_VarnoGPS(5, "e", 1);
    w.Debuga(5);
    Warning_VarnoGPS(5, "e", 1);
    w.Debuga(5);
    // A warning from another thread must arrive too. The join makes sure that it is in the list
    // before the list is read.
    std::thread([] { Warning_VarnoGPS(5, "e", 1); }).join();
    w.Func = nullptr;
    // Number 1 comes twice with type 1, but its repetition with type 4 is missing. Type 4 reaches
    // the window as 1, and type 3 as 0.
    EXPECT_THAT(seen, ElementsAre(std::pair(1, 1), std::pair(1, 1), std::pair(2, 1), std::pair(3, 0),
                                  std::pair(5, 1)));
}
