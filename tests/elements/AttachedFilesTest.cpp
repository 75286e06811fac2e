/*
 * Checks the attachments of an element: how their kind is found, when their warnings fire, and how
 * they survive being saved and read back. The fixture's container belongs to an element whose file
 * is trip/w.wpt in a temporary folder, and names are written relative to that file and resolved
 * against it. The round trips read into a second container, so that nothing left over in the first
 * can hide a loss. The text form is made of lines, the binary form of a stream with a version.
 */
#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/attachments/TContenedor.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/markup/TGestorXML.h"
#include "support/TestElement.h"
#include "support/WithTexts.h"

namespace {

class AttachedFiles : public WithTexts {
protected:
    // Declared before files, which points to it, so that it is destroyed after it.
    TestElement owner;
    TContenedor files{&owner};

    void SetUp() override {
        WithTexts::SetUp();
        owner.fichero = true;
        owner.nombre = (raiz / "trip/w.wpt").c_str();
    }
    TFitxCont& Add(const Path& name, ETiposFitxCont kind = TipoCont_Default, const char* comment = nullptr) {
        return *files.Anyade_Archivo(name.c_str(), comment, kind);
    }
    // Writes a real bitmap of the given size, for the cases where the kind depends on the pixels.
    Path Picture(const char* name, int width, int height) {
        TDibIGyMask picture;
        picture.Crea(width, height, 24, false);
        DString error;
        EXPECT_TRUE(picture.Save_BMP((raiz / name).c_str(), TColoresIG::White, error));
        return raiz / name;
    }
    // The parsed item lives only as long as this call, so the container has to keep what it needs
    // from it.
    void AddExtension(const char* xml) {
        TItemXML item;
        DString error;
        bool added = false;
        ASSERT_TRUE(TGestorXML().Lee_Str(xml, item, error));
        files.Anyade_Extension_GPX(item, 100, 200, added, error);
    }
    // Returns the bytes that GravaStream writes in the given version, as a string that the tests
    // can search, cut and alter.
    std::string Binary(int version) {
        TFicheroZKVdatos out(TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary);
        TFicheroStreamElementoGPS stream(out);
        stream.formato = 2;
        stream.version = version;
        EXPECT_TRUE(files.GravaStream(stream));
        int size = 0;
        const auto bytes = out.Cierra_Retornando_Ptr(size);
        return {reinterpret_cast<const char*>(bytes.get()), size_t(size)};
    }
    // Names in the stream are resolved below nom_fitx, so a file page.txt becomes
    // /d/w.bwpt/page.txt.
    static bool ReadBinary(TContenedor& into, const std::string& bytes, int version) {
        TFicheroZKVdatos in(TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, bytes.data(), int(bytes.size()));
        TFicheroStreamElementoGPS stream(in);
        stream.formato = 2;
        stream.version = version;
        stream.nom_fitx = "/d/w.bwpt";
        return into.LeeStream(stream);
    }
};

TEST_F(AttachedFiles, KindsComeFromSizeOrExtension) {
    // The widths stand on both sides of the limits: 44 is a logo, 45 to 199 a large logo, 200 a
    // photo. A picture that is missing on disk gets the unknown kind, while one with a web address
    // counts as a photo. The other kinds follow from the extension.
    const std::pair<Path, ETiposFitxCont> cases[] = {{Picture("a.bmp", 44, 20), TipoCont_Logo},
                                                     {Picture("b.bmp", 45, 20), TipoCont_Logo_Grande},
                                                     {Picture("c.bmp", 199, 100), TipoCont_Logo_Grande},
                                                     {Picture("d.bmp", 200, 100), TipoCont_Foto},
                                                     {raiz / "lost.JPG", TipoCont_Logo_Unknown},
                                                     {"http://127.0.0.1:9/hut.jpg", TipoCont_Foto},
                                                     {raiz / "x.mp4", TipoCont_Externo},
                                                     {raiz / "b.ogg", TipoCont_Sonido},
                                                     {raiz / "a.wav", TipoCont_Sonido}};
    for (const auto& [name, kind] : cases) Add(name);
    files.SmellFile();
    for (int i = 0; const auto& [name, kind] : cases) EXPECT_EQ(files.fitxers[i++].tipo_fitx, kind) << name;
    // The sound found is a.wav although b.ogg was added first. Asking for a video finds x.mp4,
    // whose own kind is external, but the stricter search below doesn't.
    EXPECT_EQ(files.Busca_Tipo(TipoCont_Sonido).nom_fitx_ext(), "a.wav");
    EXPECT_EQ(files.Busca_Tipo(TipoCont_Video).nom_fitx_ext(), "x.mp4");
    EXPECT_FALSE(files.F_Busca_Tipo(TipoCont_Video, false));
    // Several files could be played, so there is no single one. Once the sounds, the photo and the
    // unknown picture are gone, x.mp4 is left at index 3, behind the three logos.
    EXPECT_FALSE(files.F_Busca_Unico_Para_Play());
    for (const auto kind : {TipoCont_Sonido, TipoCont_Foto, TipoCont_Logo_Unknown}) files.Elimina_Tipo(kind);
    EXPECT_EQ(files.F_Busca_Unico_Para_Play(), &files.fitxers[3]);
    EXPECT_EQ(files.Comentario(), "a.bmp, b.bmp, c.bmp, x.mp4");
}

TEST_F(AttachedFiles, FilesOfPacksAreNotListed) {
    // Names inside a zip or tar are left out, and the name given twice is listed once.
    for (const char* name : {"/d/a.jpg", "/d/symbols.zip/start", "/d/en1.tar/arrive.mp3", "/d/a.jpg"})
        files.Anyade_Archivo(name, nullptr, TipoCont_Default);
    VectorS<TStringNomFitx> own, attached;
    files.Lista_Todos_Archivos(own, attached);
    ASSERT_EQ(attached.Numero(), 1);
    EXPECT_EQ(attached[0], "/d/a.jpg");
}

TEST_F(AttachedFiles, WarningsComeEarlyBySpeed) {
    // Three warnings, of which the one at 60 metres is marked as near.
    for (const float metres : {800.f, 300.f, 60.f}) files.avisos.Anyade(-1).setAviso(metres, metres < 100);
    bool near = true;
    float distance = 845;
    // At speed 10 a warning may come somewhat early: 845 is 45 metres ahead of the one at 800 and
    // too soon, 835 is 35 ahead and fires.
    EXPECT_FALSE(files.Avisar_Proximidad(distance, near, 10));
    // The assignment passes distance itself, not a copy, so the call can replace it with the
    // distance of the warning that fired, here 800.
    EXPECT_TRUE(files.Avisar_Proximidad(distance = 835, near, 10));
    EXPECT_TRUE(distance == 800 && !near);
    // At 150 the warning for 300 is long past and is dropped in silence, which leaves one. That
    // last one still fires at 30, although 60 is passed too.
    EXPECT_FALSE(files.Avisar_Proximidad(distance = 150, near, 10));  // long past the second one
    EXPECT_EQ(files.avisos.Numero(), 1);
    EXPECT_TRUE(files.Avisar_Proximidad(distance = 30, near, 10));  // the last one better late than never
    EXPECT_TRUE(distance == 60 && near);
    EXPECT_FALSE(files.Avisar_Proximidad(distance = 10, near, 10));
    files.avisos.Anyade(-1).setAviso(60, true);
    // At 5 metres even a new warning for 60 stays silent.
    EXPECT_FALSE(files.Avisar_Proximidad(distance = 5, near, 10));  // it may be past the turn
    files.avisos.Anyade(-1).setAviso(300, true);
    EXPECT_TRUE(files.Avisar_Proximidad(50));
    EXPECT_FALSE(files.Avisar_Proximidad(0));
}

TEST_F(AttachedFiles, LinesKeepAllAndFindFilesThatMovedWithTheirFolder) {
    for (const char* name : {"trip/photos/a.jpg", "trip/b,#1.htm", "trip/100%2C.wav"})
        PutFile(raiz / name, "x");
    Add(raiz / "trip/photos/a.jpg", TipoCont_Foto, "a,\"%\r\n");
    // The marker is kept apart from the name and joined to it by "#" in the line, so a "#" in the
    // name itself has to be escaped.
    Add(raiz / "trip/b,#1.htm").marcador = "sec2";
    Add(raiz / "trip/100%2C.wav");
    Add("/lost/c.wav");
    DString lines;
    files.Guarda_TRK(lines, false, owner.nombre, nullptr);
    // Names below the element's folder become relative and the lost one stays absolute. Commas are
    // escaped in names and comments because they separate the fields. A percent sign is escaped in
    // the comment but left as it is in a file name.
    EXPECT_EQ(
        lines,
        "a photos/a.jpg,1,2,0,a%2C\"%25%0D%0A\r\na b%2C%231.htm#sec2,0\r\na 100%2C.wav,0\r\na /lost/c.wav,0");

    // Moves the whole folder and tells the element its new place, so the relative names must now
    // lead to the moved files.
    std::filesystem::rename(raiz / "trip", raiz / "moved");
    owner.nombre = (raiz / "moved/w.wpt").c_str();
    TContenedor read(&owner);
    // The lines are read as const because they are compared once more below, after the round trip.
    const TPalabrasStr each(std::as_const(lines), "\r\n");
    for (int i = 0; i < each.Numero; i++) EXPECT_TRUE(read.Lee_Linea_WPT_TRK_IGC(each[i]));
    // Attachment lines begin with "a"; others are refused, so that the caller can tell them apart.
    EXPECT_FALSE(read.Lee_Linea_WPT_TRK_IGC("b x.jpg,0"));
    EXPECT_EQ(read.fitxers[1].nombre.c_str(), raiz / "moved/b,#1.htm");
    EXPECT_EQ(read.fitxers[0].comentario, "a,\"%\r\n");
    DString again;
    read.Guarda_TRK(again, false, owner.nombre, nullptr);
    EXPECT_EQ(again, lines);

    ASSERT_TRUE(read.Lee_Linea_WPT_TRK_IGC("a photos/a.jpg,1,9,0,"));  // saved while it couldn't be read
    EXPECT_EQ(read.fitxers[read.fitxers.Numero() - 1].tipo_fitx, TipoCont_Default);
}

TEST_F(AttachedFiles, WhatLayBesideTheFilesFolderIsFoundWhenBothMoved) {
    for (const char* name : {"photos/a/1.jpg", "photos/b/1.jpg", "2.jpg"}) PutFile(raiz / name, "x");
    // The old path is matched by its last folders: photos/b/1.jpg is found beside the element's
    // folder, not the file of the same name in photos/a. The second has no match and keeps its
    // name. The third shares nothing but a file name with 2.jpg, which isn't enough.
    for (const auto& [stored, found] :
         {std::pair<const char*, Path>("/old/photos/b/1.jpg", raiz / "photos/b/1.jpg"),
          {"/photos/c/1.jpg", "/photos/c/1.jpg"},
          {"/old/2.jpg", "/old/2.jpg"}}) {
        TContenedor read(&owner);
        EXPECT_TRUE(read.LeeStr(stored));
        EXPECT_EQ(read.fitxers[0].nombre.c_str(), found);
    }
}

TEST_F(AttachedFiles, ExtensionsOutliveTheirFileAndAreCopied) {
    AddExtension(
        "<a><b>x<c id=\"7\">y</c><d>&lt;li&gt;z&amp;ouml;&lt;/li&gt;&lt;li&gt;A&lt;/li&gt;</d>"
        "<d>2014-05-08T19:00:00Z</d></b></a>");
    // The XML item is gone by now, so the extension must not point to it any more.
    EXPECT_FALSE((*files.extensiones)[0].item);
    Add("/p/a.htm").marcador = "top";
    files.nombre_principal = "cache";
    TContenedor copy(nullptr);
    copy = files;
    EXPECT_TRUE(copy.fitxers[0].marcador == "top" && copy.nombre_principal == "cache");
    EXPECT_STREQ(copy.GetExtensionsGPX(), "a;");
    // ALL joins the texts in order and writes the time as day, month and year. The list in d is
    // unescaped twice, first as XML and then as HTML, which turns its items into lines. Of two
    // elements d the first is taken, and a missing one leaves the value as it was, "none".
    for (const auto& [key, text] : {std::pair{"EXT/a/b/ALL", "x\r\ny\r\nzö\nA\r\n08-05-2014\r\n\r\n"},
                                    {"EXT/a/b/d", "zö\nA"},
                                    {"EXT/a/e", "none"}}) {
        TValCampo value(0, "none", nullptr);
        TParamsRetValCampo p;
        copy.Retorna_Val_Campo_Global_ext(RegistraCampo(key, key, MAG_None, OBJ_Waypoint, -1, 1), value, p,
                                          nullptr);
        EXPECT_STREQ(value.texto, text) << key;
    }
}

TEST_F(AttachedFiles, BinaryFormStoresPlainNamesAndBearsDamage) {
    Add(Picture("logo.bmp", 8, 8), TipoCont_Logo, "é");
    Add("/p/page.html");
    AddExtension("<a>1</a>");
    // Version 4 writes the comment in a single-byte code page, where é is E9; in UTF-8 that byte
    // wouldn't occur in it.
    EXPECT_NE(Binary(4).find("\xE9"), std::string::npos);
    const std::string bytes = Binary(8);
    TContenedor read(nullptr);
    ASSERT_TRUE(ReadBinary(read, bytes, 8));
    // The folder is dropped from a stored name and the extension changed: bmp becomes vbmp and
    // html becomes txt.
    EXPECT_EQ(read.fitxers[0].nombre, "/d/w.bwpt/logo.vbmp");
    EXPECT_EQ(read.Descripcion(), "logo.vbmp, page.txt");
    EXPECT_EQ(read.ComentarioF(), "é");
    EXPECT_TRUE(read.Busca_ExtGPXtag("a"));

    TContenedor damaged(nullptr);
    // The length is given because the text ends in a zero byte, which would otherwise be lost.
    EXPECT_FALSE(ReadBinary(damaged, std::string("\x70\x11\x01\0", 4), 8));
    EXPECT_EQ(damaged.fitxers.Numero(), 0);
    std::string climbing = bytes;
    // Both names have eight characters, so the bytes around them stay valid and only the name is
    // tested. Its folder part is dropped and e.txt lands below /d/w.bwpt.
    ASSERT_TRUE(ReadBinary(damaged, climbing.replace(bytes.find("page.txt"), 8, "../e.txt"), 8));
    EXPECT_EQ(damaged.fitxers[1].nombre, "/d/w.bwpt/e.txt");
    EXPECT_FALSE(ReadBinary(damaged, bytes.substr(0, bytes.size() - 3), 8));
}

}  // namespace
