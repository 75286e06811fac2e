/*
 * Pins down how the file object writes and reads binary and text, on disk, in memory and from web
 * addresses. The mode given at opening decides the format: what 18 writes is read with 17, and
 * what 10 writes with 9. Tests with exact bytes fix the format itself; the others follow the
 * position, the line number and the end of the file as tokens, lines and pushed-back text go by. A
 * file on disk is closed before its contents are compared.
 */
#include "files/TFicheroZKV.h"

#include <gmock/gmock.h>

#include "base/TMonitorProc.h"
#include "base/TTemps.h"
#include "files/io/TFicheroZKVdatos.h"
#include "support/TestFolder.h"

using namespace std::string_literals;
using testing::ElementsAre;

// Runs f on a new file and returns the bytes that reached the disk. The close comes before Lee, as
// writes may still be held back until then.
static std::string Write(int modo, const std::function<void(TFicheroZKV&)>& f) {
    const TestFolder carpeta;
    TFicheroZKV fichero;
    EXPECT_TRUE(fichero.Abre(carpeta / "f", modo));
    f(fichero);
    EXPECT_TRUE(fichero.CierraEx());
    return carpeta.Lee("f");
}

TEST(File, WritesBinaryTokens) {
    const std::string bytes = Write(18, [](TFicheroZKV& f) {
        f << true << 'a' << static_cast<unsigned char>(200) << static_cast<short>(-2) << 0x01020304 << 5LL
          << 1.5f << -2.0;
        f << "añb" << DString("");
    });
    // Numbers go low byte first, so -2 as a short is FE FF. A text is a two-byte length, its bytes
    // and a zero that the length leaves out: "añb" counts 4, as ñ takes two bytes, and an empty
    // text is three zeros. The literals are split where a letter such as b would be read as one
    // more hexadecimal digit.
    EXPECT_EQ(bytes,
              "\x01"s
              "a"
              "\xC8"
              "\xFE\xFF"
              "\x04\x03\x02\x01"
              "\x05\0\0\0\0\0\0\0"
              "\0\0\xC0\x3F"
              "\0\0\0\0\0\0\0\xC0"
              "\x04\0a\xC3\xB1"
              "b\0"
              "\0\0\0"s);
}

TEST(File, ReadsBackWhatItWrites) {
    const TTemps when(2024, 3, 5, 8, 5, 9);
    for (const int ancho : {1, 2, 4}) {
        for (const int modo : {18, 10}) {
            TFicheroZKVdatos f(modo);
            f.LengthWidth = ancho;
            f << false << 'z' << static_cast<unsigned char>(255) << static_cast<unsigned short>(65535) << -7
              << 4000000000u << -9000000000000LL << 18000000000000000000ULL << 2.5f << -0.5 << when
              << TDifTemps(3.5) << "palabra" << 1;
            int n;
            const FileBuffer datos = f.Cierra_Retornando_Ptr(n);

            TFicheroZKVdatos g(modo == 18 ? 17 : 9, datos.get(), n);
            // The width isn't told by the data: with another value than the writer's, the text and
            // all behind it would be misread.
            g.LengthWidth = ancho;
            bool b;
            char c;
            unsigned char uc;
            unsigned short us;
            int i, ultimo;
            unsigned u;
            long long ll;
            unsigned long long ull;
            float fl;
            double d;
            TTemps t;
            TDifTemps difference;
            DString s;
            g >> b >> c >> uc >> us >> i >> u >> ll >> ull >> fl >> d >> t >> difference >> s >> ultimo;
            EXPECT_EQ(std::make_tuple(b, c, uc, us, i, u, ll, ull, fl, d, difference.segs),
                      std::make_tuple(false, 'z', 255, 65535, -7, 4000000000u, -9000000000000LL,
                                      18000000000000000000ULL, 2.5f, -0.5, 3.5))
                << modo;
            EXPECT_TRUE(t == when);
            EXPECT_STREQ(s, "palabra");
            EXPECT_EQ(ultimo, 1);
            // Text mode leaves a separator behind the last token, so there the end may not be
            // reached yet.
            EXPECT_TRUE(g.eof() || modo == 10);
            g >> ultimo;
            // Reading past the end gives 0 and doesn't leave the 1 from before.
            EXPECT_EQ(ultimo, 0);
        }
    }
}

TEST(File, WritesTextTokens) {
    // Without this flag the mark EF BB BF goes first, as the last check shows. Real numbers keep
    // one decimal, and -0.25, just halfway, comes out as -0.2.
    const int modo = 10 | TFicheroZKV::MF_WithoutBom;
    EXPECT_EQ(Write(modo, [](TFicheroZKV& f) { f << "a" << 12 << 3.14159 << 'c' << -0.25f; }),
              "a 12 3.1 c -0.2 ");
    EXPECT_EQ(Write(modo,
                    [](TFicheroZKV& f) {
                        f.Separador = 0;
                        f << "a" << 12 << "\r\n";
                        f.fprintf("%d|%s", 7, std::string(3000, 'x').c_str());
                    }),
              "a12\r\n7|" + std::string(3000, 'x'));
    EXPECT_EQ(Write(10, [](TFicheroZKV& f) { f.PonTokenBin("a", 1); }),
              "\xEF\xBB\xBF"
              "a");
}

TEST(File, DamagedTextLengthEndsTheFile) {
    const std::string bytes =
        "\xFF\x7F"
        "abc";
    // The length reads 7FFF, or 32767, with 3 bytes behind it. The text comes back empty, not cut
    // short, and the rest counts as used up.
    TFicheroZKVdatos f(17, bytes.data(), 5);
    DString t = "viejo";
    f >> t;
    EXPECT_STREQ(t, "");
    EXPECT_TRUE(f.eof());
}

// Collects the lines in one of two ways. get_linea_CR reports the end by its result, so empty
// lines are kept; get_linea skips blank lines, so an empty text is taken as the end. A VOID line
// also reads as empty and would stop the second loop early.
static std::vector<std::string> Lineas(const std::string& bytes, bool cr, int max = -1, int codepage = 0) {
    TFicheroZKVdatos f(9, bytes.data(), static_cast<int>(bytes.size()));
    f.Codepage = codepage;
    std::vector<std::string> lineas;
    DString t;
    if (cr)
        while (f.get_linea_CR(t)) lineas.push_back(t.c_str());
    else
        while (f.get_linea(t, max), t.strlen() > 0) lineas.push_back(t.c_str());
    EXPECT_TRUE(f.eof());
    return lineas;
}

TEST(File, MeaningfulLines) {
    EXPECT_THAT(Lineas("\xEF\xBB\xBF  uno \t\r\n\r\n;nada\n dos;resto\r\rtres", false),
                ElementsAre("uno", "dos", "tres"));
    // A zero or an FF byte ends a line just as a line break does.
    EXPECT_THAT(Lineas("a\0b\xFF"
                       "c\n"s,
                       false),
                ElementsAre("a", "b", "c"));
    // The limit of 5 includes the closing zero, so four letters fit; the rest of the line is
    // dropped, not given as the next one.
    EXPECT_THAT(Lineas("abcdef gh\nij\n", false, 5), ElementsAre("abcd", "ij"));
    // With no limit given, 20000 applies, closing zero included.
    EXPECT_THAT(Lineas(std::string(30000, 'x') + "\ny", false), ElementsAre(std::string(19999, 'x'), "y"));
    EXPECT_THAT(Lineas("se\xF1or\n", false, -1, 1), ElementsAre("señor"));
    EXPECT_THAT(Lineas("", false), ElementsAre());
    // across the blocks that are read at a time
    const std::string longForm(150000, 'z');
    EXPECT_THAT(Lineas("a\r\n" + longForm + ";" + longForm + "\r\nb\r\n", false, 10000000),
                ElementsAre("a", longForm, "b"));
}

TEST(File, LineNumbersAndVoid) {
    // The number returned is that of the line in the file, counting those skipped: "uno" is 1, the
    // blank and the comment are 2 and 3, "tres y medio" is 4. A line pushed back and read again
    // keeps its number.
    const std::string texto = "uno\n\n;x\r\ntres y medio\nVOID\nfin";
    TFicheroZKVdatos f(9, texto.data(), static_cast<int>(texto.size()));
    DString t;
    EXPECT_EQ(f.get_linea(t), 1);
    EXPECT_EQ(f.get_linea(t), 4);
    EXPECT_STREQ(t, "tres y medio");
    f.Unget(t);
    EXPECT_EQ(f.get_linea(t), 4);
    EXPECT_EQ(f.get_linea(t), 5);
    // VOID reads as an empty text before the end, so a caller needs eof() to tell the two apart.
    EXPECT_STREQ(t, "");
    EXPECT_FALSE(f.eof());
    EXPECT_EQ(f.get_linea(t), 6);
    EXPECT_STREQ(t, "fin");
}

TEST(File, AllLines) {
    EXPECT_THAT(Lineas("uno\r\n\r\n dos ;x\t\rtres\n\ncinco", true),
                ElementsAre("uno", "", "dos ;x", "tres", "", "cinco"));
    // Here zeros are dropped, while get_linea ends the line at them.
    EXPECT_THAT(Lineas("a\0b\0\n"s, true), ElementsAre("ab"));  // UTF-16 without a mark
    EXPECT_THAT(Lineas("\xFF\xFE"
                       "a\0\xF1\0\r\0\n\0b\0"s,
                       true),
                ElementsAre("añ", "b"));
    EXPECT_THAT(Lineas("\xFE\xFF\0a\0\xF1\0;\0x\0\n\0b"s, false), ElementsAre("añ", "b"));
}

TEST(File, PushesBack) {
    const std::string texto = "Nombre {\nresto\n";
    TFicheroZKVdatos f(9, texto.data(), static_cast<int>(texto.size()));
    DString t;
    f.get_linea(t);
    f.Unget("{");  // a line of its own: the one that it came from has ended
    // What is pushed back last is read first, so the pieces of "Nombre {" go back from right to
    // left.
    f.Unget("Nombre\r\n");
    f.get_linea(t);
    EXPECT_STREQ(t, "Nombre");
    f.get_linea(t);
    EXPECT_STREQ(t, "{");
    EXPECT_EQ(f.fgetc(), 'r');
    f.Unget('r');
    EXPECT_EQ(f.PosActual(), 9);
    f.Unget('x');
    f.get_linea(t);
    EXPECT_STREQ(t, "xresto");
    EXPECT_EQ(f.fgetc(), 255);
}

TEST(File, ALinePushedBackKeepsItsPlace) {
    const std::string texto = "uno\r\n  <a>1</a> \r\ndos";
    for (const char* givenBack : {"<a>1</a>", "<a>1</a>\r\n"}) {
        TFicheroZKVdatos f(9, texto.data(), static_cast<int>(texto.size()));
        DString t;
        f.get_linea(t);
        f.get_linea_CR(t);
        EXPECT_EQ(f.PosActual(), 18);
        f.Unget(givenBack);
        // Back to where the trimmed text began, after the two spaces. Taking its 8 letters from 18
        // would give 10, so the line's start has to be remembered.
        EXPECT_EQ(f.PosActual(), 7);
        EXPECT_EQ(f.get_linea(t), 2);
        EXPECT_STREQ(t, "<a>1</a>");
        EXPECT_EQ(f.get_linea(t), 3);
        f.Unget(t);
        EXPECT_EQ(f.PosActual(), 18);
        EXPECT_EQ(f.get_linea(t), 3);
    }
}

TEST(File, MarkIsSkippedByTextsOnly) {
    const TestFolder carpeta;
    const TStringNomFitx nombre = carpeta.Set("f", "\xEF\xBB\xBFhola");
    TFicheroZKV f;
    ASSERT_TRUE(f.Abre(nombre, 9));
    char three[3];
    // A read of raw bytes sees the mark. fgetc on the same file steps over it and sets Codepage
    // from it, and so gives 'h' from position 0.
    EXPECT_TRUE(f.LeeTokenBin(three, 3));
    EXPECT_EQ(std::string(three, 3), "\xEF\xBB\xBF");
    f.Posicionate(0);
    EXPECT_EQ(f.fgetc(), 'h');
    EXPECT_EQ(f.Codepage, 65001);
    EXPECT_TRUE(f.Lee_BOM());
    f.Posicionate(0);
    DString t;
    f.Lee_Todo_Str(t);
    EXPECT_STREQ(t, "hola");
}

TEST(File, ChangesInPlace) {
    const TestFolder carpeta;
    const TStringNomFitx nombre = carpeta.Set("f", "0123456789");
    TFicheroZKV f;
    ASSERT_TRUE(f.Abre(nombre, 145));
    f.Posicionate(3);
    // Reads and writes share one position. 'x' replaces the 3, fgetc takes the 4 and stands at 5,
    // and Skip(-5) returns to 0 for the 'y'. Writing at 12 in a file of 10 bytes fills 10 and 11
    // with zeros.
    f << 'x';
    EXPECT_EQ(f.fgetc(), '4');
    f.Skip(-5);
    f << 'y';
    EXPECT_EQ(f.fgetc(), '1');
    f.Posicionate64(12);
    f << 'z';
    EXPECT_EQ(f.FileSize(), 13);
    f.CierraEx();
    EXPECT_EQ(carpeta.Lee("f"), "y12x456789\0\0z"s);

    ASSERT_TRUE(f.Abre(nombre, 145));
    f.Posicionate(4);
    // Cuts at the current position, leaving "y12x" for the next writer to add to.
    EXPECT_TRUE(f.SetEndOfFile());
    f.CierraEx();
    ASSERT_TRUE(f.Abre(nombre, 20));
    f.PonTokenBin("fin", 3);
    f.CierraEx();
    EXPECT_EQ(carpeta.Lee("f"), "y12xfin");
}

// Bytes from ini up to fin, not included, move by shift; a fin of -1 means the end of the file.
// Moving 4 to the end by -2 gives "014567" and two zeros: the file keeps its size and what was
// left behind is cleared. Moving forward clears nothing and may lengthen the file, and since
// source and target overlap, a plain copy from the front would read bytes already overwritten. A
// target before 0 is refused and changes nothing.
TEST(File, MovesBytes) {
    const struct {
        long long ini, shift, fin;
        std::string stays;
    } cases[] = {{4, -2, -1, "014567\0\0"s},
                 {2, 3, -1, "0123423"s + "4567"},
                 {2, 3, 5, "01234234"},
                 {2, -1, 4, "023\0"s + "4567"},
                 {0, -1, -1, "01234567"}};
    for (const auto& c : cases) {
        const TestFolder carpeta;
        TFicheroZKV f;
        ASSERT_TRUE(f.Abre(carpeta.Set("f", "01234567"), 145));
        EXPECT_EQ(f.MoveBytesEnd(c.ini, c.shift, 2, c.fin), c.ini + c.shift >= 0);
        f.CierraEx();
        EXPECT_EQ(carpeta.Lee("f"), c.stays) << c.ini << " " << c.shift;
    }
}

TEST(File, BlocksWithMonitor) {
    const std::string datos(250000, 'd');
    TMonitorProc monitor;
    const TestFolder carpeta;
    TFicheroZKV f, g;
    ASSERT_TRUE(f.Abre(carpeta.Set("f", datos), 17));
    std::string readTime(datos.size(), 0);
    EXPECT_TRUE(f.LeeTokenBin(readTime.data(), readTime.size(), &monitor, 10000));
    EXPECT_EQ(readTime, datos);
    // One step a block: 250000 / 10000.
    EXPECT_EQ(monitor.Position, 25);
    EXPECT_FALSE(f.LeeTokenBin(readTime.data(), 1));
    f.Posicionate(100);
    ASSERT_TRUE(g.Abre(carpeta / "g", 18));
    EXPECT_TRUE(f.CopyFileData(g, datos.size() - 100, &monitor));
    EXPECT_FALSE(f.CopyFileData(g, 1));
    g.CierraEx();
    EXPECT_EQ(carpeta.Lee("g").size(), datos.size() - 100);
    f.Posicionate(0);
    // The data is all there, so the failure below comes from the cancelled monitor alone.
    monitor.Cancelar();
    EXPECT_FALSE(f.LeeTokenBin(readTime.data(), readTime.size(), &monitor, 10000));
}

TEST(File, HookSeesEveryByteWritten) {
    std::string seen;
    // A lambda that captures nothing turns into a plain function pointer, so its string has to
    // come through OutFunctionData. Returning n accepts the bytes; 0 makes the write fail.
    int (*const hook)(void*, char*, int) = [](void* datos, char* p, int n) {
        static_cast<std::string*>(datos)->append(p, n);
        return p[0] == '!' ? 0 : n;
    };
    const std::string all = Write(18, [&](TFicheroZKV& f) {
        f << 'a';
        // Set between two writes: 'a' must not reach the hook even if it is still waiting to be
        // written, nor 'd' after the hook is taken off.
        f.FuncOut = hook;
        f.OutFunctionData = &seen;
        f << 'b';
        f.PonTokenBin(std::string(100000, 'c').data(), 100000);
        f.FuncOut = nullptr;
        f << 'd';
    });
    EXPECT_EQ(seen, "b" + std::string(100000, 'c'));
    EXPECT_EQ(all, "a" + seen + "d");

    TFicheroZKVdatos f(18);
    f.FuncOut = hook;
    f.OutFunctionData = &seen;
    EXPECT_FALSE(f.PonTokenBin("!", 1));
    DString error;
    // A failed write isn't forgotten: the close reports it too.
    EXPECT_FALSE(f.CierraEx(true, &error));
}

TEST(File, VersionStandsFirst) {
    const TestFolder carpeta;
    TFicheroZKV f;
    ASSERT_TRUE(f.Abre(carpeta / "f", 18 | TFicheroZKV::MF_Version));
    f.SetVersion(3);
    f << 'a';
    f.CierraEx();
    // The version takes four bytes, low byte first, ahead of the data; opening with the same flag
    // reads it and leaves the position behind it.
    EXPECT_EQ(carpeta.Lee("f"), "\x03\0\0\0a"s);
    ASSERT_TRUE(f.Abre(carpeta / "f", 17 | TFicheroZKV::MF_Version));
    EXPECT_EQ(f.Version, 3);
    EXPECT_EQ(f.fgetc(), 'a');
}

TEST(File, SaysWhyItCannotOpen) {
    const TestFolder carpeta;
    const TStringNomFitx missing = carpeta / "falta", fijo = carpeta.Set("fijo", "x");
    // The administrator's account ignores permissions, so the two cases that write to this file
    // need an ordinary user.
    std::filesystem::permissions(fijo.c_str(), std::filesystem::perms::owner_read);
    const struct {
        TStringNomFitx nombre;
        int modo;
        const char* reason;
    } cases[] = {{missing, 17, "falta"},
                 {fijo, 18, "Permission denied"},
                 {fijo, 145, "Permission denied"},
                 {carpeta / "", 17, "Is a directory"},
                 {carpeta / "no/hay", 18, "No such file or directory"}};
    for (const auto& c : cases) {
        TFicheroZKV f;
        DString error;
        EXPECT_FALSE(f.Abre(c.nombre, c.modo, &error));
        EXPECT_GE(error.strstr(c.reason), 0) << error.c_str();
        EXPECT_GE(error.strstr(c.nombre), 0) << error.c_str();
    }
    TFicheroZKV f;
    DString error;
    EXPECT_TRUE(f.Abre(fijo, 17));
    // An object holds one file at a time: it has to be closed before it opens another, even the
    // same one.
    EXPECT_FALSE(f.Abre(fijo, 17, &error));
    EXPECT_STREQ(error, " file already opened.");
}

TEST(File, FetchesWebAddresses) {
    OpenHttp = [](const char* url, FileBuffer& datos, int& n, DString& error, TMonitorProc*) {
        // The error given here ends up behind the file's name in the message checked below.
        if (std::string(url) != "http://a/b") return error << "404", false;
        // Sets the length and allocates in one go; no closing zero is stored, so readers must go
        // by n.
        datos = std::make_unique<unsigned char[]>(n = 4);
        std::memcpy(datos.get(), "hola", 4);
        return true;
    };
    TFicheroZKV f;
    DString error, t;
    ASSERT_TRUE(f.Abre(TStringNomFitx("http://a/b"), 9));
    EXPECT_FALSE(f.IsFilePersistent());
    f.Lee_Todo_Str(t);
    EXPECT_STREQ(t, "hola");
    f.CierraEx();
    EXPECT_FALSE(f.Abre(TStringNomFitx("https://a/c"), 9, &error));
    EXPECT_STREQ(error, "Can't open file https://a/c: 404");
    // The hook is global and would otherwise answer in later tests.
    OpenHttp = nullptr;
}
