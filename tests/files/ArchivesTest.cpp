/*
 * The tests read and write zip, tar, gzip and a multi-file format with an index of its own, mostly
 * by opening paths that go on inside an archive. MakeZip builds archives byte by byte, which
 * allows forms that a normal writer wouldn't produce, such as false sizes or names that climb out
 * of the folder. Lee returns either the content or an error text, so one comparison covers success
 * and failure. The shared vMultipleFiles holds what is known of archives already opened, so some
 * tests empty it after rewriting a file under the same name.
 */
#include <gmock/gmock.h>

#include <archive.h>
#include <archive_entry.h>
#include <zlib.h>
#include <clocale>

#include "base/TMonitorProc.h"
#include "files/TFicheroZKV.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/archives/TZipWrite.h"
#include "files/archives/Zip.h"
#include "support/TestFolder.h"

using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;

static const TStringNomFitx zip(TEST_FIXTURES "/example.zip"), tgz(TEST_FIXTURES "/example.tar.gz");
// The phrase has 13 bytes and is repeated 100 times, which gives the 1300 bytes that the listing
// tests expect.
static const std::string kWords = [] {
    std::string t;
    for (int i = 0; i < 100; ++i) t += "uno dos tres ";
    return t;
}();

static std::string Lee(const TStringNomFitx& nombre) {
    TFicheroZKV f;
    DString error;
    if (!f.Abre(nombre, 17, &error)) return "error: "s + error.c_str();
    // The string gets its full size before reading, because the bytes are written straight into
    // its buffer.
    std::string t(f.FileSize64(), '\0');
    EXPECT_TRUE(f.LeeTokenBin(t.data(), static_cast<long long>(t.size())));
    return t;
}

static std::vector<std::string> Names(const VectorS<DString>& v) {
    std::vector<std::string> n;
    for (int i = 0; i < v.Numero(); ++i) n.emplace_back(v[i].c_str());
    return n;
}

// A zip as any program may have written it, of stored entries; `declares` is the size that the directory
// tells, `largo` puts the entry's place where zips beyond 4 GB have it.
struct Entry {
    std::string nombre, datos;
    // -1 stands for the true size; another value goes into the headers in its place, while the
    // data stays as it is.
    long long declares = -1;
    bool largo = false;
};
// Local headers and data go straight into `t`, while the directory grows aside because it must
// follow the last entry. Each entry notes its start before it is appended; the end record then
// tells where the directory begins and how long it is.
static std::string MakeZip(const std::vector<Entry>& entries) {
    std::string t, directory;
    auto put = [](std::string& s, uint64_t v, int n) {
        // Numbers are written as their lowest `n` bytes, least significant first, as the zip
        // format asks, whatever the machine's own byte order.
        for (int i = 0; i < n; ++i) s += static_cast<char>(v >> (8 * i));
    };
    for (const Entry& e : entries) {
        const size_t pos = t.size();
        const uint32_t crc =
            static_cast<uint32_t>(crc32(0, reinterpret_cast<const Bytef*>(e.datos.data()), e.datos.size()));
        // These 26 bytes are the same in the local header and in the directory record, so they are
        // built once. The packed size is always the true one; the unpacked size is the declared
        // one, and so a false value appears in both places.
        std::string comun;
        put(comun, 20, 2), put(comun, 0, 4), put(comun, 0x58650000, 4);
        put(comun, crc, 4), put(comun, e.datos.size(), 4),
            put(comun, e.declares < 0 ? e.datos.size() : e.declares, 4);
        put(comun, e.nombre.size(), 2), put(comun, 0, 2);
        t += "PK\3\4" + comun + e.nombre + e.datos;
        // The local header has already been appended with no extra bytes, so this changes the
        // directory's copy alone. The 17 bytes are an unrelated field of 5, which a reader has to
        // skip, and a field of 4 + 8 with the position.
        if (e.largo) comun[comun.size() - 2] = 17;  // bytes of the extra fields
        // The `s` suffix is needed for literals with zero bytes; as plain C strings they would end
        // at the first zero.
        directory += "PK\1\2\x14\0"s + comun + std::string(10, '\0');
        // The largest 32-bit number tells a reader to take the position from the 64-bit extra
        // field.
        put(directory, e.largo ? UINT32_MAX : pos, 4);
        directory += e.nombre;
        if (e.largo) directory += "\7\0\1\0x\1\0\x08\0"s, put(directory, pos, 8);
    }
    const size_t pos = t.size();
    t += directory + "PK\5\6\0\0\0\0"s;
    put(t, entries.size(), 2), put(t, entries.size(), 2), put(t, directory.size(), 4), put(t, pos, 4),
        put(t, 0, 2);
    return t;
}

TEST(Archives, FilesInsideOpenUnderEveryFormOfTheirName) {
    // The archive name may be followed by a slash, a backslash, "!" or "!/", and upper and lower
    // case don't matter inside.
    for (const char* rest : {"/carpeta/Palabras.txt", "!carpeta/Palabras.txt", "!/carpeta/Palabras.txt",
                             "\\carpeta\\Palabras.txt", "/CARPETA/palabras.TXT"}) {
        TStringNomFitx nombre = zip;
        nombre.Texto() << rest;
        EXPECT_EQ(Lee(nombre), kWords) << rest;
    }
    // A folder can't be opened as a file, a missing name fails, and ".." isn't resolved, although
    // on disk the third path would lead back to the archive itself.
    for (const char* rest : {"/carpeta", "/no", "/../example.zip"}) {
        TStringNomFitx nombre = zip;
        nombre.Texto() << rest;
        EXPECT_THAT(Lee(nombre), HasSubstr("error: ")) << rest;
    }
    EXPECT_TRUE(vMultipleFiles.Activo());
}

TEST(Archives, AZipIsListedAndUnpacked) {
    VectorS<DString> names, extracted;
    VectorS<long long> sizes;
    ASSERT_TRUE(GetListaZipZSize(zip, names, sizes));
    EXPECT_THAT(Names(names), ElementsAre("carpeta/", "carpeta/Palabras.txt", "suelto.bin", "doc.kml"));
    EXPECT_EQ(sizes[1], 1300);
    EXPECT_TRUE(Verifica_ZIP(zip));

    const TestFolder carpeta;
    DString error;
    TMonitorProc monitor;
    EXPECT_FALSE(Verifica_ZIP_Unzipped(zip, carpeta.Ruta().c_str()));
    ASSERT_TRUE(Desen_ZIP_Monitor(zip, carpeta.Ruta().c_str(), error, &monitor, &extracted)) << error.c_str();
    EXPECT_TRUE(Verifica_ZIP_Unzipped(zip, carpeta.Ruta().c_str()));
    EXPECT_EQ(carpeta.Lee("carpeta/Palabras.txt"), kWords);
    // Three files are extracted, but the monitor reaches 4 because the folder entry counts as
    // progress too.
    EXPECT_EQ(extracted.Numero(), 3);
    EXPECT_EQ(monitor.Position, 4);

    TStringNomFitx entry("DOC.KML"), salida = carpeta / "otro.xml";
    EXPECT_TRUE(Desenzipa(zip, entry, salida));
    EXPECT_EQ(carpeta.Lee("otro.xml"), "<kml>añadido</kml>");
    // With a folder as destination and an unknown entry the call fails. The extra `true` below
    // accepts another file instead: the name of the first file is written back into `entry`, and
    // the file is saved in the folder under its bare name.
    entry = "no", salida = carpeta / "";
    EXPECT_FALSE(Desenzipa(zip, entry, salida));
    EXPECT_TRUE(Desenzipa(zip, entry, salida, true));
    EXPECT_STREQ(entry, "carpeta/Palabras.txt");
    EXPECT_EQ(carpeta.Lee("Palabras.txt"), kWords);

    EXPECT_TRUE(Smell_StrInZIP(zip, "kml", "<kml>"));
    // "dos" does occur in the archive, but in the text file; the search looks just at entries with
    // the extension given.
    EXPECT_FALSE(Smell_StrInZIP(zip, "kml", "dos"));
    std::string seen;
    EXPECT_EQ(ExecListaZip(zip, &seen,
                           [](void* v, const TStringNomFitx&, const char* e, int n, const unsigned char*) {
                               *static_cast<std::string*>(v) += e + std::to_string(n) + " ";
                           }),
              3);
    // The folder isn't passed to the callback, hence three calls. The last size is 19 for 18
    // letters, since "ñ" takes two bytes.
    EXPECT_EQ(seen, "carpeta/Palabras.txt1300 suelto.bin256 doc.kml19 ");
}

TEST(Archives, HugeAndEmptyZipsAreUnderstood) {
    const TestFolder carpeta;
    // Entry "b" has its position in the 64-bit field, so reading it shows that the field is found
    // behind the unrelated one.
    const TStringNomFitx zip = carpeta.Set("a.zip", MakeZip({{"a", "hola"}, {"b", "adios", -1, true}}));
    EXPECT_EQ(Lee(carpeta / "a.zip/b"), "adios");
    EXPECT_TRUE(Verifica_ZIP(zip));

    VectorS<DString> names;
    DString error;
    const TStringNomFitx vacio = carpeta.Set("vacio.zip", MakeZip({}));
    // Listing an empty zip answers false because there are no names, yet unpacking it succeeds:
    // nothing to do is no error.
    EXPECT_FALSE(GetListaZip(vacio, names));
    EXPECT_TRUE(Desen_ZIP_Monitor(vacio, carpeta.Ruta().c_str(), error, nullptr)) << error.c_str();
}

TEST(Archives, AZipMayNameTheFolderItWasMadeIn) {
    const TestFolder carpeta;
    // The entry "./" is the destination folder itself and must be accepted, unlike names that
    // climb above it.
    const TStringNomFitx zip = carpeta.Set("a.zip", MakeZip({{"./", ""}, {"./a", "hola"}}));
    DString error;
    EXPECT_TRUE(Desen_ZIP_Monitor(zip, carpeta.Ruta().c_str(), error, nullptr)) << error.c_str();
    EXPECT_EQ(carpeta.Lee("a"), "hola");
}

TEST(Archives, AReaderKeepsItsFileAsLongAsItLives) {
    const TestFolder carpeta;
    std::filesystem::copy(zip.c_str(), carpeta.Ruta() + "/pack.zip");
    TStringNomFitx fichero;
    {
        // The readers unpack into the test folder and remove their files when destroyed. The inner
        // block ends them before the count below, which must find nothing but pack.zip.
        const TZiperReaderT one(carpeta / "pack.zip!doc.kml", false, false, carpeta.Ruta().c_str());
        // Here the path says "pack" without its extension, and the reader still finds pack.zip, as
        // `zipName` shows.
        const TZiperReaderT two(carpeta / "pack/suelto.bin", true, true, carpeta.Ruta().c_str());
        ASSERT_TRUE(one.abierto && two.abierto);
        EXPECT_STREQ(one.nom_fitx.nom_fitx_ext(), "temp.kml");
        EXPECT_STREQ(two.nom_fitx.nom_fitx_ext(), "suelto.bin");
        EXPECT_STREQ(two.zipName, carpeta / "pack.zip");
        EXPECT_EQ(Lee(one.nom_fitx), "<kml>añadido</kml>");
        EXPECT_FALSE(TZiperReaderT(carpeta / "pack/suelto.bin", false, true, "").abierto);
    }
    EXPECT_EQ(carpeta.HowMany(), 1);
}

TEST(Archives, WhatIsZippedIsTheSameEachTimeAndReadsElsewhere) {
    const TestFolder carpeta;
    VectorS<TStringNomFitx> files;
    VectorS<DString> entries;
    files.Anyade(carpeta.Set("a.txt", kWords));
    files.Anyade(carpeta.Set("b.txt", ""));
    entries.Anyade(DString("uno/año.txt"));
    entries.Anyade(DString("vacío"));
    ASSERT_TRUE(Enzipa(carpeta / "1.zip", files, entries));
    // The source file gets another time between the two runs. The archives must still be equal
    // byte for byte, so file times can't be part of what is written. The second call also passes
    // the lists in the other order.
    std::filesystem::last_write_time(carpeta.Ruta() + "/a.txt", std::filesystem::file_time_type());
    ASSERT_TRUE(Enzipa(carpeta / "2.zip", entries, files));
    EXPECT_EQ(carpeta.Lee("1.zip"), carpeta.Lee("2.zip"));

    // libarchive converts entry names to the current locale, so a UTF-8 one is needed to get "año"
    // back; the "C" locale is restored at the end.
    setlocale(LC_CTYPE, "C.UTF-8");
    archive* a = archive_read_new();
    archive_read_support_format_zip(a);
    ASSERT_EQ(archive_read_open_filename(a, carpeta / "1.zip", 4096), ARCHIVE_OK);
    archive_entry* e;
    ASSERT_EQ(archive_read_next_header(a, &e), ARCHIVE_OK);
    EXPECT_STREQ(archive_entry_pathname(e), "uno/año.txt");
    EXPECT_EQ(archive_entry_mode(e), 0100644u);
    std::string readTime(2000, '\0');
    // The buffer is larger than the 1300 bytes expected, so surplus data would show; it is then
    // cut to the number of bytes read.
    readTime.resize(archive_read_data(a, readTime.data(), readTime.size()));
    EXPECT_EQ(readTime, kWords);
    archive_read_free(a);
    setlocale(LC_CTYPE, "C");

    // A failure leaves the archive that was there.
    files.Anyade(carpeta / "no");
    entries.Anyade(DString("no"));
    EXPECT_FALSE(Enzipa(carpeta / "2.zip", files, entries));
    EXPECT_EQ(carpeta.Lee("1.zip"), carpeta.Lee("2.zip"));
    EXPECT_FALSE(Enzipa(carpeta / "3.zip", files[0], "../fuera"));
    // The four are the two texts and the first two archives, so the refused name left neither
    // 3.zip nor a temporary file behind.
    EXPECT_EQ(carpeta.HowMany(), 4);
}

TEST(Archives, MayLieInOneAnother) {
    const TestFolder carpeta;
    const std::string inner = MakeZip({{"files/a.txt", "hola"}}), own = MakeZip({{"in.zip", inner}});
    // Three archives lie in one another: out.zip holds own.kmz, which holds in.zip, which holds
    // the text. Both ways of writing the path must reach it.
    carpeta.Set("out.zip", MakeZip({{"maps/own.kmz", own}, {"b.txt", "adios"}}));
    EXPECT_EQ(Lee(carpeta / "out.zip!/maps/own.kmz!/in.zip!/files/a.txt"), "hola");
    EXPECT_EQ(Lee(carpeta / "out.zip/maps/own.kmz/in.zip/files/a.txt"), "hola");
    EXPECT_THAT(Lee(carpeta / "out.zip!/b.txt!/a.txt"), HasSubstr("error"));
    EXPECT_THAT(Lee(carpeta / "out.zip!/maps/gone.kmz!/a.txt"), HasSubstr("has no file"));
    // The outer file is rewritten under the same name, so whatever was kept from the inner
    // archives must not be used again.
    carpeta.Set("out.zip",
                MakeZip({{"maps/own.kmz", MakeZip({{"in.zip", MakeZip({{"files/a.txt", "new"}})}})}}));
    EXPECT_EQ(Lee(carpeta / "out.zip!/maps/own.kmz!/in.zip!/files/a.txt"), "new");
}

TEST(Archives, HostileZipsAreRefusedByName) {
    const TestFolder carpeta;
    const std::string isGood = MakeZip({{"a.txt", "hola"}, {"b.txt", "adios"}});
    std::string kDamaged = isGood;
    // One data byte changes while all sizes stay right, so the checksum alone can reveal it. The
    // name of the entry is "b.txt", so the first "adios" found is its data.
    kDamaged[isGood.find("adios")] = 'X';
    // Each case gives a label, the bytes and a part of the message expected. The cut of 30 bytes
    // takes the whole end record of 22 and the last 8 of the directory; the cut to 20 bytes leaves
    // less than one local header.
    const std::tuple<const char*, std::string, const char*> cases[] = {
        {"climbs", MakeZip({{"a.txt", "hola"}, {"../fuera.txt", "x"}}), "unsafe file name ../fuera.txt"},
        {"climbs with backslashes", MakeZip({{"a\\..\\..\\fuera.txt", "x"}}), "unsafe file name"},
        {"absolute", MakeZip({{"/tmp/fuera.txt", "x"}}), "unsafe file name"},
        {"drive", MakeZip({{"C:\\fuera.txt", "x"}}), "unsafe file name"},
        {"unpacks to more than it can", MakeZip({{"a.txt", "hola", 4000000000}}), "damaged"},
        {"says more than it holds", MakeZip({{"a.txt", "hola", 1000}}), "damaged"},
        {"says less than it holds", MakeZip({{"a.txt", "hola", 3}}), "damaged"},
        {"changed", kDamaged, "b.txt: it is damaged"},
        {"cut", isGood.substr(0, isGood.size() - 30), "damaged"},
        {"cut at the start", isGood.substr(0, 20), "damaged"},
        {"no zip", std::string(600, 'x'), "it is no archive"},
        {"empty", "", "it is no archive"},
    };
    for (const auto& [what, bytes, reason] : cases) {
        const TStringNomFitx bad = carpeta.Set("malo.zip", bytes);
        // The destination lies two levels down, so a file that climbs out would still land inside
        // the test folder, where the checks below look for it.
        std::filesystem::create_directories(carpeta.Ruta() + "/sub/destino");
        // Each round writes another archive under the same name; a directory kept from the round
        // before would answer for the wrong bytes.
        vMultipleFiles.Vacia();
        DString error;
        EXPECT_FALSE(Desen_ZIP_Monitor(bad, (carpeta.Ruta() + "/sub/destino").c_str(), error, nullptr))
            << what;
        EXPECT_THAT(error.c_str(), testing::AllOf(HasSubstr("malo.zip"), HasSubstr(reason))) << what;
        EXPECT_FALSE(carpeta.Has("fuera.txt") || carpeta.Has("sub/fuera.txt")) << what;
        // The damaged or later entry must not remain on disk, not even in part; "a.txt" before it
        // isn't checked.
        EXPECT_FALSE(carpeta.Has("sub/destino/b.txt")) << what;
        std::filesystem::remove_all(carpeta.Ruta() + "/sub");
    }
}

TEST(Archives, AHugeEntryIsReadFromAnywhere) {
    const TestFolder carpeta;
    // This is 70 MiB of one letter with a distinct end, so a read near the end can't succeed by
    // returning bytes from elsewhere.
    std::string bytes(70 << 20, 'x');
    bytes += "the end";
    TZipWrite writer;
    DString error;
    ASSERT_TRUE(writer.Create(carpeta / "a.zip", error));
    ASSERT_TRUE(writer.AddFile("grande", bytes.data(), static_cast<int>(bytes.size()), error));
    // A second entry of the same name is refused, and the archive can still be finished with the
    // first.
    EXPECT_FALSE(writer.AddFile("grande", "", 0, error));
    ASSERT_TRUE(writer.CloseCreate());
    TFicheroZKV f;
    ASSERT_TRUE(f.Abre(carpeta / "a.zip/grande", 17, &error)) << error.c_str();
    EXPECT_EQ(f.FileSize64(), static_cast<long long>(bytes.size()));
    char fin[3];
    // Reading jumps to the last three bytes and then back to offset 5, so entries have to allow
    // moves in both directions.
    EXPECT_TRUE(f.LeeBytesPos(static_cast<long long>(bytes.size()) - 3, fin, 3));
    EXPECT_EQ(std::string(fin, 3), "end");
    EXPECT_TRUE(f.Posicionate64(5));
    EXPECT_EQ(f.fgetc(), 'x');
}

TEST(Archives, TarAndGzipAreUnpacked) {
    const TestFolder carpeta;
    // The name has 124 letters, more than the 100 bytes of the name field in a tar header, so it
    // must be read from an extension record.
    const std::string largo = [] {
        std::string t;
        for (int i = 0; i < 30; ++i) t += "long";
        return t + ".txt";
    }();
    ASSERT_TRUE(Desen_TAR_GZ(tgz, carpeta.Ruta().c_str()));
    EXPECT_EQ(carpeta.Lee("grid/height.hdr"), "rows 2\n");
    EXPECT_EQ(carpeta.Lee("grid/" + largo), "a name of more than 100 letters");
    // symlink_status looks at the link itself. A plain exists() would follow it and report a
    // dangling link as absent.
    EXPECT_FALSE(std::filesystem::exists(std::filesystem::symlink_status(carpeta.Ruta() + "/link")));
    EXPECT_FALSE(Desen_TAR_GZ(tgz, (carpeta.Ruta() + "/no").c_str()));

    // This step removes the gzip layer alone, and the resulting tar can then be opened by path
    // like a zip.
    ASSERT_TRUE(Desen_GZ(tgz, carpeta / "t.tar"));
    EXPECT_EQ(Lee(carpeta / ("t.tar/grid/" + largo)), "a name of more than 100 letters");
    ASSERT_TRUE(Desen_TAR(carpeta / "t.tar", "grid/height.hdr", carpeta / "h"));
    EXPECT_EQ(carpeta.Lee("h"), "rows 2\n");

    ASSERT_TRUE(Desen_TAR_GZ(TEST_FIXTURES "/sparse.tar.gz", carpeta.Ruta().c_str()));  // tar --sparse
    // The file holds 3 bytes and a hole; the hole must come back as zeros, up to 100000 bytes in
    // all.
    EXPECT_TRUE(carpeta.Lee("sp") == "abc" + std::string(99997, '\0'));

    // Cut or changed anywhere, it is no success; nor is a file that isn't packed at all.
    const std::string bytes = [] {
        std::ifstream f(tgz, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(f), {});
    }();
    // The cuts fall in the 8-byte trailer, in the middle of the data and inside the 10-byte
    // header. None may leave an output file from Desen_GZ.
    for (const size_t n : {bytes.size() - 4, bytes.size() / 2, size_t{5}}) {
        carpeta.Set("malo.gz", bytes.substr(0, n));
        EXPECT_FALSE(Desen_GZ(carpeta / "malo.gz", carpeta / "nuevo")) << n;
        EXPECT_FALSE(carpeta.Has("nuevo")) << n;
        EXPECT_FALSE(Desen_TAR_GZ(carpeta / "malo.gz", carpeta.Ruta().c_str())) << n;
    }
}

TEST(Archives, AMultiFileArchiveHasThisForm) {
    const TestFolder carpeta;
    TArchivoMultipleWrite file;
    // The date is stored in the index, as its last eight bytes below show, so it is fixed to make
    // the bytes comparable.
    file.FixedDate = 1;
    DString error;
    TStringNomFitx saved;
    ASSERT_TRUE(file.Create(carpeta / "a.hmap", error));
    ASSERT_TRUE(file.AddFile("x", "x", 1, saved, error));
    ASSERT_TRUE(file.CloseCreate(&error)) << error.c_str();
    // The index holds the number of entries, then for this one the length of its name, the name,
    // position, size, checksum and date, with the lowest byte first.
    std::string indice =
        "\1\0\0\0"
        "\1\0x\0"
        "\x20\0\0\0\0\0\0\0"
        "\1\0\0\0\0\0\0\0"
        "\x83\x16\xDC\x8C"
        "\1\0\0\0\0\0\0\0"s;
    const uint32_t crc =
        static_cast<uint32_t>(crc32(0, reinterpret_cast<const Bytef*>(indice.data()), indice.size()));
    indice.append(reinterpret_cast<const char*>(&crc), 4);
    // The head takes 16 + 4 + 4 + 8 = 32 bytes, so the data "x" begins at 0x20 and the index at
    // 0x21. The checksum of the index comes last.
    EXPECT_EQ(carpeta.Lee("a.hmap"),
              "VarnoGPS.MULTI\0\0"
              "\1\0\0\0"
              "\0\0\0\0"
              "\x21\0\0\0\0\0\0\0"
              "x"s +
                  indice);
}

TEST(Archives, AMultiFileArchiveKeepsFilesOfManyOrigins) {
    const TestFolder carpeta;
    const TStringNomFitx photo = carpeta.Set("sub/foto.png", "png"), mapa = carpeta.Set("mapa.imp", "mapa");
    const TStringNomFitx destino = carpeta.Set("a.hmap", "old");
    DString error;
    {
        TArchivoMultipleWrite file;
        TStringNomFitx saved, relative("capas\\foto.png");
        // Adding fails as long as no archive has been created.
        EXPECT_FALSE(file.AddFile(photo, saved, error));
        ASSERT_TRUE(file.Create(destino, error));
        // `saved` is empty here, so the bare file name is used and written back. A name given by
        // the caller is kept, with its backslash turned into a slash.
        EXPECT_TRUE(file.AddFile(photo, saved, error));
        EXPECT_STREQ(saved, "foto.png");
        EXPECT_TRUE(file.AddFile(photo, relative, error));
        EXPECT_STREQ(relative, "capas/foto.png");
        TFicheroZKV f;
        ASSERT_TRUE(f.Abre(mapa, 17));
        EXPECT_TRUE(file.AddFile("mainfile.imp", f, "", error));
        // Names are compared without regard to case, so this replaces "foto.png". That is why the
        // directory has 3 entries at the end and reading "foto.png" gives "nueva".
        EXPECT_TRUE(file.AddFile("FOTO.png", "nueva", 5, saved, error));
        saved = "../fuera";
        EXPECT_FALSE(file.AddFile(photo, saved, error));
        // Until CloseCreate the old archive stays readable under its name; the new one takes its
        // place when it is complete.
        EXPECT_EQ(carpeta.Lee("a.hmap"), "old");
        EXPECT_TRUE(file.CloseCreate(&error));

        // The writer is destroyed with this second archive unfinished, and the finished one must
        // survive, as the reads after the block show.
        ASSERT_TRUE(file.Create(destino, error));  // never finished
    }
    EXPECT_EQ(Lee(carpeta / "a.hmap/mainfile.imp"), "mapa");
    EXPECT_EQ(Lee(carpeta / "a.hmap\\capas\\foto.png"), "png");
    EXPECT_EQ(Lee(carpeta / "a.hmap/foto.png"), "nueva");
    EXPECT_EQ(vMultipleFiles.Directory(destino)->Entradas().size(), 3u);

    TFicheroZKV f;
    long long tam = 0;
    // The data lies behind the 32-byte head, and the file is left positioned at its first byte, so
    // the next read gives the "n" of "nueva".
    EXPECT_GT(f.GetMultipleFilePos(carpeta / "a.hmap/foto.png", tam), 32);
    EXPECT_EQ(tam, 5);
    EXPECT_EQ(f.fgetc(), 'n');
    f.CierraEx();

    // Whatever byte of the index is changed, the archive isn't used.
    const std::string isGood = carpeta.Lee("a.hmap");
    long long indice;
    // Byte 24 of the head, after 16 + 4 + 4, holds the position of the index as eight bytes.
    std::memcpy(&indice, &isGood[24], 8);
    for (size_t i = indice; i < isGood.size(); ++i) {
        std::string bad = isGood;
        // XOR with a value other than zero changes the byte in every case. The list of known
        // archives is then emptied, so that the changed index is really read.
        bad[i] ^= 0x41;
        carpeta.Set("a.hmap", bad);
        vMultipleFiles.Vacia();
        EXPECT_EQ(vMultipleFiles.Directory(destino, &error), nullptr) << i;
    }
    EXPECT_THAT(error.c_str(), HasSubstr("a.hmap: the index is damaged"));
}
