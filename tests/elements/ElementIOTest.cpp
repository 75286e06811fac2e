/*
 * Drives ElemsIO, which saves, opens, exports and copies elements, without showing a window. A
 * fake element notes the options it is given and returns the result and error that a test has set,
 * while the fixture answers message boxes and file dialogs from its own fields. A test sets those
 * answers, makes a call, and then looks at the files on disk, the marks on the element and the
 * messages collected. ElemsIO and the export projection are global, so what a test hooks into them
 * has to be taken out again afterwards.
 */
#include "elements/filetypes/TElemsIO.h"

#include <gmock/gmock.h>
#include <sys/mount.h>

#include "base/TMonitorProc.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "files/io/FileStamps.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TPuntoCoord.h"
#include "geo/projections/TProyeccion.h"
#include "support/TestElement.h"
#include "support/WithSettings.h"
#include "vcl/dialogs/FileDialog.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Notes how it is read and written. Its points are its children.
class File : public TestElement {
public:
    // The first holds the options of the last read or write, the second the text that the next one
    // will report.
    std::string opciones, error;
    bool ok = true, throws = false;
    TPuntoCoord place;
    VectorS<TStringNomFitx> attached;

    File(const char* nom, TTipoObjetoGPS tipo) : TestElement(nom, nullptr, tipo) {
        bits.modificado = true;
        fichero = true;
    }
    // Returns this element and not the new point, so chained calls add siblings.
    File& Point(double lon, double lat, const char* texto) {
        auto* p = new File(texto, OBJ_Waypoint);
        p->place.SetDegrees(lon, lat);
        p->padre = this;
        hijos.Anyade(p);
        return *this;
    }

    // Leaves the marks alone: where modificado is cleared after a save, ElemsIO has done it. The
    // error text is handed over even on success, which lets a test report a warning about a file
    // that was written.
    bool GravateComo(const TStringNomFitx& nom, DString& e, TMonitorProc*, const char* o) override {
        opciones = o ? o : "";
        e = error.c_str();
        if (ok) std::ofstream(nom.c_str()) << "saved";
        return ok;
    }
    // Throws an int, which a handler for std::exception would not catch. A normal read clears both
    // marks, so if they are set afterwards the caller has set them.
    bool LeeEx(const TStringNomFitx& nom, DString& e, TMonitorProc*, bool, const char* o) override {
        if (throws) throw 5;
        nombre = nom;
        opciones = o ? o : "";
        e = error.c_str();
        bits.modificado = bits.nuevo = false;
        return ok;
    }
    // A name ending in NMEA stands for a format that loses part of the element, so a save under it
    // must not count as the element's own.
    bool NombreElemNatural() const override { return !nombre.es_extension("NMEA"); }
    bool RequierePreguntarProy(const TStringNomFitx& name) const override {
        return name.es_extension("CSV") || name.es_extension("DXF");
    }
    void Lista_Todos_Archivos(VectorS<TStringNomFitx>&, VectorS<TStringNomFitx>& attachments) override {
        attachments = attached;
    }
    TElementoGPS* GetSubObjeto(int i) override { return ElemN(i); }
    // A negative index means the element's own place, and others mean that of a child, found by
    // asking the child with -1. An index without a child gives null.
    TPuntoCoord* CoordPtr(int i) override {
        return i < 0 ? &place : hijos.Existe(i) ? hijos[i].CoordPtr(-1) : nullptr;
    }
    static constexpr auto kHeading = TEnumCampo(2700);
    // The heading has a field nested below it, so the list has two entries at its top level and
    // not three.
    void Obten_Campos_Props(TCampos& c) override {
        c.Anyade(kHeading)->Anyade(TEnumCampo(24));
        c.Anyade(TEnumCampo(2701));
    }
    bool Retorna_Val_Campo_Punto(TEnumCampo, int i, TValCampo& v, TParamsRetValCampo&) override {
        v.texto = hijos[i].nombre;
        return true;
    }
    // The heading is accepted but has no text of its own.
    bool Retorna_Val_Campo_Global1(TEnumCampo field, TValCampo& v, bool, bool) override {
        if (field != kHeading) v.texto = nombre;
        return true;
    }
};

class TestElemsIO : public WithSettings {
protected:
    // Each is kept as its flags, a space and the text, for instance "16 Disk full", so one
    // comparison covers both the kind of box and its wording.
    std::vector<std::string> messages;
    // Given to every message box. 6 saves, 7 goes on without saving and 2 stops, as the first test
    // shows.
    int reply = 6;
    std::string chosen;  // in the next file dialog; empty: cancelled
    DString proposed;    // in the last one
    int entry = 0;

    void SetUp() override {
        WithSettings::SetUp();
        std::filesystem::copy(BUILD_DATA "/idioma.def", WithFolders::datos / "idioma.def");
        DString error;
        ASSERT_TRUE(PtrIdiomaDef->Init2(0, error));
        ElemsIO.SetCallbackMessageBox([this](const char* texto, const char*, int flags) {
            messages.push_back(std::to_string(flags) + " " + texto);
            return reply;
        });
        // Notes the proposed name before the chosen one is added. With nothing chosen the answer
        // is false, which is what a cancelled dialog gives.
        FileDialog::Answer = [this](FileDialog& d) {
            d.entry = entry;
            proposed = d.name;
            d.names.Anyade(TStringNomFitx(chosen.c_str()));
            return !chosen.empty();
        };
    }
    // The callbacks hold a pointer to this fixture, which is destroyed after each test while
    // ElemsIO lives on. The projection and datum go back too, or the next export would start from
    // the choice of this one.
    void TearDown() override {
        FileDialog::Answer = nullptr;
        ElemsIO.SetCallbackMessageBox({});
        ElemsIO.ChooseFields = nullptr;
        ElemsIO.ChooseProjection = nullptr;
        ElemsIO.TellSaved = nullptr;
        ProyeccionExport.Vacia();
        DatumExport = -1;
        WithSettings::TearDown();
    }
    std::string F(const char* nom) const { return (raiz / nom).string(); }
};

TEST_F(TestElemsIO, AsksBeforeChangesAreLost) {
    File e(F("a.trk").c_str(), OBJ_Track);
    // The answer that saves comes last, because it clears the mark and there would be nothing left
    // to ask about. The two before it leave the element modified for the next round.
    for (const auto& [button, follow, saved] :
         {std::tuple{2, false, false}, {7, true, false}, {6, true, true}}) {
        reply = button;
        EXPECT_EQ(ElemsIO.Guarda_Elemento_Preguntando(e), follow);
        EXPECT_EQ(!e.bits.modificado, saved);
    }
    ASSERT_EQ(messages.size(), 3u);
    EXPECT_EQ(messages[0], "35 " + F("a.trk") + " has changes that are not saved. Save them?");
    EXPECT_TRUE(ElemsIO.Guarda_Elemento_Preguntando(e));  // nothing to save

    // Saved without asking, until that fails once.
    messages.clear();
    // A failed automatic save shows its error and switches autoguardar off. The next attempt
    // therefore asks again, gets 6 and saves, which makes the second message.
    e.bits.autoguardar = e.bits.modificado = true;
    e.ok = false;
    e.error = "Disk full";
    EXPECT_FALSE(ElemsIO.Guarda_Elemento_Preguntando(e));
    EXPECT_THAT(messages, ElementsAre("16 Disk full"));
    EXPECT_FALSE(e.bits.autoguardar);
    e.ok = true;
    EXPECT_TRUE(ElemsIO.Guarda_Elemento_Preguntando(e));
    EXPECT_EQ(messages.size(), 2u);

    e.bits.save_prohibido = true;
    EXPECT_FALSE(ElemsIO.Guarda_Elemento(e));
    EXPECT_EQ(messages.back(), "16 datos.obj->bits.save_prohibido");
}

TEST_F(TestElemsIO, SavesUnderAnotherName) {
    File e(F("a.trk").c_str(), OBJ_Track);
    e.bits.nuevo = true;
    // A new element needs a name from the dialog even though it already carries one. Nothing is
    // chosen yet, so the save is given up.
    EXPECT_FALSE(ElemsIO.Guarda_Elemento(e));  // asks for a name: cancelled
    e.attached.Anyade(TStringNomFitx("/photos/x.jpg"));

    // A format that can't hold all: what the element was, it is still.
    chosen = F("a.nmea");
    EXPECT_TRUE(ElemsIO.Guarda_Elemento(e));
    EXPECT_EQ(e.opciones, std::string("/subtipo=8") + kFileWasChosen);
    EXPECT_EQ(Lee(chosen), "saved");
    EXPECT_EQ(e.nombre, F("a.trk").c_str());
    EXPECT_TRUE(e.bits.modificado && e.bits.nuevo);
    EXPECT_THAT(messages, ElementsAre());

    // The name is taken over only if the write succeeds; after this failure the element must still
    // be a.trk.
    chosen = F("b.trk");
    e.ok = false;
    EXPECT_FALSE(ElemsIO.Guarda_Elemento(e));
    EXPECT_EQ(e.nombre, F("a.trk").c_str());

    e.ok = true;
    std::filesystem::create_directories(F("sub"));
    // A name typed without an extension gets that of the element, so the file becomes b.trk. As
    // the folder changes as well, the user is told which attached files are left behind.
    chosen = F("sub/b");
    EXPECT_TRUE(ElemsIO.Guarda_Elemento(e));
    EXPECT_EQ(e.nombre, F("sub/b.trk").c_str());
    EXPECT_EQ(e.opciones, std::string("/subtipo=0") + kFileWasChosen);
    EXPECT_FALSE(e.bits.modificado || e.bits.nuevo);
    EXPECT_THAT(messages, ElementsAre("16 The file " + F("b.trk") + " can't be written",  // no reason given
                                      "64 These attached files stay in the old folder:\r\n/photos/x.jpg"));
}

TEST_F(TestElemsIO, TellsOfAFileThatSomebodyElseHasChanged) {
    for (const int answer : {ANSWER_Yes, ANSWER_No, ANSWER_Cancel}) {
        SCOPED_TRACE(answer);
        // Each round starts without the file, so that what the last one left behind cannot count
        // as somebody else's change.
        std::filesystem::remove(F("a.trk"));
        File e(F("a.trk").c_str(), OBJ_Track);
        // The second save finds the file that the first one wrote. It must not ask, since a save
        // remembers the state it leaves on disk.
        ASSERT_TRUE(ElemsIO.Guarda_Elemento(e) && ElemsIO.Guarda_Elemento(e));
        EXPECT_THAT(messages, ElementsAre());
        PutFile(F("a.trk"), "another's work");
        // Set for all three answers, though only No may use it. The proposed name stays empty when
        // the dialog was not opened, which tells the cases apart.
        chosen = F("b.trk");
        reply = answer;
        EXPECT_EQ(ElemsIO.Guarda_Elemento(e), answer != ANSWER_Cancel);
        EXPECT_EQ(Lee(F("a.trk")), answer == ANSWER_Yes ? "saved" : "another's work");
        // Both checks and tidies up: remove returns true only if the file was there, and the next
        // round needs it gone.
        EXPECT_EQ(std::filesystem::remove(F("b.trk")), answer == ANSWER_No);
        EXPECT_STREQ(proposed, answer == ANSWER_No ? "a-2.trk" : "");
        proposed = "";
        ASSERT_EQ(messages.size(), 1u);
        EXPECT_THAT(messages[0], testing::HasSubstr("a.trk has been changed by somebody else"));
        messages.clear();
    }
    File own(F("own.trk").c_str(), OBJ_Track);  // nobody is asked about what saves itself
    ASSERT_TRUE(ElemsIO.Guarda_Elemento(own));
    PutFile(F("own.trk"), "another's work");
    // With automatic saving the other's work is kept and this element moves on to a free name,
    // without any question.
    own.bits.autoguardar = own.bits.modificado = true;
    EXPECT_TRUE(ElemsIO.Guarda_Elemento_Preguntando(own));
    EXPECT_THAT(messages, ElementsAre());
    EXPECT_EQ(Lee(F("own.trk")), "another's work");
    EXPECT_EQ(own.nombre, F("own new.trk").c_str());
    EXPECT_EQ(Lee(F("own new.trk")), "saved");

    const std::string fresh = F("fresh.trk");
    // That a file is missing is also a state worth remembering: if it appears later, somebody else
    // has made it.
    FileStamps::Remember(fresh.c_str());  // it isn't there yet
    PutFile(fresh, "another's work");
    EXPECT_TRUE(FileStamps::ChangedElsewhere(fresh.c_str()));

    // Its disk may be gone, or not answer, when the state is noted.
    const std::string linked = F("stick/fresh.trk");
    std::filesystem::create_directory_symlink(F(""), F("stick"));
    FileStamps::Remember(linked.c_str());
    const DString note = FileStamps::Note(linked.c_str());
    // Removes just the link, not the folder behind it. The path no longer leads anywhere, yet Note
    // must give the same text as before.
    std::filesystem::remove(F("stick"));
    EXPECT_GT(note.strlen(), 0);
    EXPECT_EQ(FileStamps::Note(linked.c_str()), note);
}

TEST_F(TestElemsIO, AsksForAnotherNameWhenTheFolderHasGone) {
    std::filesystem::create_directory(F("tours"));
    File e(F("tours/a.trk").c_str(), OBJ_Track);
    // The element still points into the folder under its former name, so the write fails. The user
    // is told why and then gets the file dialog, and the save goes on there.
    std::filesystem::rename(F("tours"), F("old tours"));
    chosen = F("old tours/a.trk");
    EXPECT_TRUE(ElemsIO.Guarda_Elemento(e));
    EXPECT_EQ(e.nombre, chosen.c_str());
    EXPECT_THAT(messages, ElementsAre("64 The file " + F("tours/a.trk") +
                                      " can't be written: No such file or directory"));
}

TEST_F(TestElemsIO, WritesNothingIntoTheEmptyFolderOfAShareThatWentAway) {
    const std::string share = F("share"), name = share + "/a.trk";
    std::filesystem::create_directory(share);
    // Lays a file system in memory over the folder, to play the part of a network share. Mounting
    // needs privileges, hence the skip.
    if (mount("none", share.c_str(), "tmpfs", 0, "") != 0) GTEST_SKIP() << "only root may mount";
    PutFile(name, "old");
    FileStamps::Remember(name.c_str());
    // Detaches the share at once, and the empty folder beneath it shows again. Opening the old
    // name for writing would succeed there and put the file on the wrong disk, so Abre has to
    // notice that the device is another one.
    ASSERT_EQ(umount2(share.c_str(), MNT_DETACH), 0);
    TFicheroZKV file;
    DString error;
    EXPECT_FALSE(file.Abre(name.c_str(), TFicheroZKV::MF_Write | TFicheroZKV::MF_Text, &error));
    EXPECT_THAT(error.c_str(), testing::HasSubstr("No such device"));
    EXPECT_TRUE(std::filesystem::is_empty(share));
}

TEST_F(TestElemsIO, SavesSeveralThoughOneFails) {
    File a(F("a.trk").c_str(), OBJ_Track), b(F("b.trk").c_str(), OBJ_Track), c(F("c.trk").c_str(), OBJ_Track);
    // The list must not delete its elements, which are local variables here.
    VectorP<TElementoGPS> lista(3, 3, false);
    for (File* e : {&a, &b, &c}) lista.Anyade(e);
    b.ok = false;
    b.error = "Disk full";
    // One failure doesn't stop the rest: c comes after b and is saved all the same.
    EXPECT_FALSE(ElemsIO.Guarda_Elementos(lista, false));
    EXPECT_THAT(messages, ElementsAre("16 Disk full"));
    EXPECT_TRUE(!a.bits.modificado && b.bits.modificado && !c.bits.modificado);
    a.ok = false;
    a.error = "No room in " + F("a.trk");
    c.bits.modificado = true;
    messages.clear();
    EXPECT_FALSE(ElemsIO.Guarda_Elementos(lista, true));
    // Failures are gathered into one message. The error of a already names its file and stands as
    // it is, while that of b gets the file name put in front.
    EXPECT_THAT(messages, ElementsAre("16 No room in " + F("a.trk") + "\r\n" + F("b.trk") + ": Disk full"));
    EXPECT_FALSE(c.bits.modificado);
    b.error = "";  // a writer that doesn't say why
    a.bits.modificado = c.bits.modificado = true;
    EXPECT_FALSE(ElemsIO.SaveEach(lista, [](auto& e) { return ElemsIO.Guarda_Elemento_Preguntando(e); }));
    EXPECT_EQ(messages.back(),
              "16 No room in " + F("a.trk") + "\r\nThe file " + F("b.trk") + " can't be written");
    EXPECT_FALSE(c.bits.modificado);
    b.bits.nuevo = c.bits.modificado = true;  // that file is asked about last
    EXPECT_FALSE(ElemsIO.Guarda_Elementos(lista, true));
    EXPECT_FALSE(c.bits.modificado);
    EXPECT_EQ(messages.back(), "16 No room in " + F("a.trk"));
    a.ok = true;
    a.error = "";
    b.bits.nuevo = false;
    b.ok = true;
    // A leading @ marks a remark about a save that succeeded. It is cut off and shown with 64
    // instead of 16, and the call returns true.
    b.error = "@Without heights";
    messages.clear();
    EXPECT_TRUE(ElemsIO.Guarda_Elementos(lista, false));
    EXPECT_THAT(messages, ElementsAre("64 Without heights"));
}

TEST_F(TestElemsIO, AsksOnceAboutAllThatNeedAnotherName) {
    // Yes comes last because it writes b.trk, which the other rounds must not find on the disk.
    for (const int answer : {ANSWER_Cancel, ANSWER_No, ANSWER_Yes}) {
        File a(F("a.trk").c_str(), OBJ_Track), b(F("b.trk").c_str(), OBJ_Track),
            c(F("c.trk").c_str(), OBJ_Track);
        VectorP<TElementoGPS> lista(3, 3, false);
        for (File* e : {&a, &b, &c}) lista.Anyade(e);
        PutFile(F("a.trk"), "of another format");
        a.bits.nuevo = b.bits.nuevo = true;
        reply = answer;
        messages.clear();
        EXPECT_EQ(ElemsIO.Guarda_Elementos(lista, true), answer == ANSWER_Yes);
        ASSERT_EQ(messages.size(), 1u);
        // One question lists the two new elements. The third has its file already, so it is saved
        // without being named, whatever the answer.
        EXPECT_THAT(messages[0], HasSubstr("\r\na.trk\r\nb.trk\r\n"));
        EXPECT_FALSE(c.bits.modificado);
        for (const File* e : {&a, &b}) EXPECT_EQ(e->bits.modificado, answer != ANSWER_Yes);
        EXPECT_EQ(Lee(F("a.trk")), "of another format");
        // The name a.trk is taken by a file of another format, so the next free one is used and
        // that file keeps its content.
        EXPECT_EQ(a.nombre, F(answer == ANSWER_Yes ? "a-2.trk" : "a.trk").c_str());
    }
}

TEST_F(TestElemsIO, OpensFiles) {
    File e("", OBJ_Track);
    chosen = F("a.trk");
    EXPECT_TRUE(ElemsIO.Abre_Elemento_Preguntando(e));
    EXPECT_EQ(e.nombre, chosen.c_str());
    EXPECT_FALSE(e.bits.modificado);

    DString error;
    // What comes from a stream has no file of its own: the folder is dropped from the name, and
    // the element is marked as new and modified so that it isn't lost unsaved.
    EXPECT_TRUE(ElemsIO.Abre_Elemento(e, "ISTREAM:/mail/b.trk", error, true, "/x"));
    EXPECT_EQ(e.nombre, "b.trk");
    EXPECT_EQ(e.opciones, "/x");
    EXPECT_TRUE(e.bits.modificado && e.bits.nuevo);

    // A web address that can't be opened here gives false but no message box.
    EXPECT_FALSE(ElemsIO.Abre_Elemento_Msg(e, "http://host/a.trk"));
    EXPECT_THAT(messages, ElementsAre());
    e.throws = true;
    EXPECT_FALSE(ElemsIO.Abre_Elemento_Msg(e, "a.trk"));
    EXPECT_THAT(messages, ElementsAre("16 Undefined Exception reading a.trk"));
    TMonitorProc m;
    // The element still throws, so the exception has to be caught with a monitor passed along as
    // well.
    EXPECT_FALSE(ElemsIO.Abre_Elemento(e, "a.trk", error, true, nullptr, &m));
}

TEST_F(TestElemsIO, ExportsTables) {
    File track(F("a.trk").c_str(), OBJ_Track), waypoints(F("a.wpt").c_str(), OBJ_WaypointFile);
    for (File* e : {&track, &waypoints})
        e->Point(45, 22.5, "\"Home\", sweet\r\nhome").Point(-90, -45, "<b>Sea</b>");
    // Text with commas, quotes or line breaks is put in quotes, with its own quotes doubled, and
    // tags such as <b> are dropped. Longitude comes before latitude, both with seven decimals.
    const std::string home = "\"\"\"Home\"\", sweet\r\nhome\"", one = "45.0000000,22.5000000," + home,
                      two = "-90.0000000,-45.0000000,Sea";
    const std::string bom = "\xEF\xBB\xBF";
    chosen = F("t.csv");
    EXPECT_TRUE(ElemsIO.Guarda_Elemento_Como(track));
    EXPECT_EQ(Lee(chosen), bom + one + "\r\n" + two + "\r\n");
    EXPECT_TRUE(track.bits.modificado);
    EXPECT_TRUE(ElemsIO.Guarda_Elemento_Como(waypoints));
    // Waypoints have one more column than track points. It is empty here, which leaves the comma
    // at the end.
    EXPECT_EQ(Lee(chosen), bom + one + ",\r\n" + two + ",\r\n");

    ElemsIO.ChooseFields = [](TCampos& allChosen, const TCampos& available) {
        EXPECT_EQ(available.Numero(), 2);
        EXPECT_TRUE(allChosen.Numero() == 1 && allChosen[0].campo == CAMPO_PointCoordinates);  // proposed
        allChosen.Vacia();
        allChosen.Anyade(TEnumCampo(2701));
        return true;
    };
    ProyeccionExport.Set_Proyeccion("UTM 31N");
    EXPECT_TRUE(ElemsIO.Guarda_Elemento_Como(track));
    EXPECT_EQ(Lee(chosen), bom + home + "\r\nSea\r\n");
    ElemsIO.ChooseFields = [](TCampos&, const TCampos&) { return false; };
    // Cancelling the choice of fields must leave the old file whole, so it may not be opened for
    // writing before the user has chosen.
    PutFile(chosen, "old");
    EXPECT_FALSE(ElemsIO.Guarda_Elemento_Como(track));
    EXPECT_EQ(Lee(chosen), "old");

    messages.clear();
    EXPECT_FALSE(ElemsIO.Guarda_Elemento_CSV(F("missing/folder/t.csv").c_str(), track, {}));
    EXPECT_EQ(messages.size(), 1u);
    // This device can be opened but refuses every write for lack of space, so the failure comes
    // later than with the missing folder above. It must be reported too.
    EXPECT_FALSE(ElemsIO.Guarda_Elemento_CSV("/dev/full", track, {}));
    EXPECT_EQ(messages.size(), 2u);

    File mixed(F("a.gpx").c_str(), OBJ_ElementSet);
    mixed.Point(0, 0, "Home").hijos.Anyade(new File("t", OBJ_Track));
    EXPECT_FALSE(ElemsIO.Guarda_Elemento_Como(mixed));
    EXPECT_THAT(messages.back(), HasSubstr("t.csv can't hold waypoints, routes and tracks together"));
}

TEST_F(TestElemsIO, ProposesAProjectionForTheKindOfFile) {
    File waypoints(F("a.wpt").c_str(), OBJ_WaypointFile);
    waypoints.Point(3, 42, "Home");
    constexpr int kChosenDatum = 0;
    // The order matters, since each round starts from the choice made in the one before. A second
    // file of the same kind is offered that choice, Mercator. Going from DXF to CSV or back brings
    // the default of the kind again, as c.dxf shows.
    constexpr std::pair<const char*, EProyeccion> kProposed[] = {{"a.dxf", PROY_UTM},
                                                                 {"b.dxf", PROY_Mercator},
                                                                 {"a.csv", PROY_LatLon},
                                                                 {"b.csv", PROY_Mercator},
                                                                 {"c.dxf", PROY_UTM}};
    for (const auto& [file, proposed] : kProposed) {
        SCOPED_TRACE(file);
        ElemsIO.ChooseProjection = [proposed](const TStringNomFitx&, const TRectCoord&,
                                              TProyeccion& projection, int& datum) {
            EXPECT_EQ(projection.Get_Proyeccion(), proposed);
            EXPECT_EQ(datum, proposed == PROY_Mercator ? kChosenDatum : -1);
            datum = kChosenDatum;
            return projection.Set_Proyeccion(PROY_Mercator);
        };
        chosen = F(file);
        ElemsIO.Guarda_Elemento_Como(waypoints);
    }

    // Unasked a file takes the last choice, but no zone in which it doesn't lie.
    ProyeccionExport.Set_Proyeccion("UTM 52N");
    waypoints.place.SetDegrees(3, 42);
    chosen = F("a.wpt");
    ElemsIO.Guarda_Elemento_Como(waypoints);
    // Longitude 3 lies in the zone from 0 to 6 degrees: (3 + 180) / 6 = 30.5, cut to 30, plus 1 is
    // 31. Zone 52 is far from there and is replaced.
    EXPECT_EQ(ProyeccionExport.Get_Zona_UTM().numero, 31);
}

TEST_F(TestElemsIO, TellsWhereAnExportIs) {
    std::vector<std::string> told;
    ElemsIO.TellSaved = [&](const TStringNomFitx& file) { told.emplace_back(file.c_str()); };
    File tracks("", OBJ_TrackSet), track(F("a.trk").c_str(), OBJ_Track);
    track.padre = &tracks;
    track.Point(45, 22.5, "Home");
    for (const char* name : {"b.csv", "b.nmea", "b.trk"}) {  // the last is the track's own name from then on
        chosen = F(name);
        EXPECT_TRUE(ElemsIO.Guarda_Elemento_Como(track));
    }
    EXPECT_EQ(track.nombre, chosen.c_str());
    EXPECT_THAT(told, ElementsAre(F("b.csv"), F("b.nmea")));
    chosen = F("part.trk");
    // An element that had no file name yet is reported too, although .trk is its own format.
    File part("", OBJ_Track);
    EXPECT_TRUE(ElemsIO.Guarda_Elemento_Como(part));
    EXPECT_EQ(told.back(), chosen);
}

TEST_F(TestElemsIO, CopiesFiles) {
    PutFile(F("de/a.txt"), "new a");
    PutFile(F("de/b.txt"), "new b");
    PutFile(F("a/b.txt"), "old b");
    TDatosCopyToDevice d;
    for (const char* nom : {"de/sub", "de/a.txt", "de/b.txt", "de/missing.txt"}) {
        TStringNomFitxEnviar f(F(nom).c_str());
        f.destino = F("a").c_str();
        d.files.Anyade(f);
    }
    std::filesystem::create_directories(F("de/sub"));
    d.overwrite = false;
    DString error;
    // A missing source doesn't make the whole copy fail. The call returns true and the error text
    // tells of it, so a caller has to look at both.
    EXPECT_TRUE(ElemsIO.CopyFiles(d, "Copying", error));
    EXPECT_EQ(d.hechos, 3);
    EXPECT_GT(error.strlen(), 0);
    EXPECT_TRUE(std::filesystem::is_directory(F("a/sub")));
    EXPECT_EQ(Lee(F("a/a.txt")), "new a");
    EXPECT_EQ(Lee(F("a/b.txt")), "old b");
    d.overwrite = true;
    EXPECT_TRUE(ElemsIO.CopyFiles(d, "Copying", error));
    EXPECT_EQ(Lee(F("a/b.txt")), "new b");
}

TEST_F(TestElemsIO, ChoosesTheDialogOfAnElement) {
    // For maps and elevation models the extension decides as well as the type: a.3DR and a.hdr
    // lead to different dialogs. -1 means that there is none.
    const struct {
        const char* nom;
        TTipoObjetoGPS tipo;
        int dialog;
    } cases[] = {{"a.trk", OBJ_Track, 0},
                 {"a.rte", OBJ_Route, 5},
                 {"a.wpt", OBJ_WaypointFile, 4},
                 {"a.3DR", OBJ_ElevationModel, 15},
                 {"a.hdr", OBJ_ElevationModel, 16},
                 {"a.mpv", OBJ_Map, 24},
                 {"a.imp", OBJ_Map, 2},
                 {"a.vlay", OBJ_LayerList, 55},
                 {"a", OBJ_ImportScheme, 57},
                 {"a", OBJ_ElementSet, 59},
                 {"a", OBJ_Devices, -1},
                 {"a", OBJ_Multiple, -1}};
    for (const auto& c : cases) {
        File e(c.nom, c.tipo);
        EXPECT_EQ(TElemsIO::Tipo_Archivo_Elemento(e), c.dialog) << c.nom << " " << c.tipo;
    }
    // A multiple selection takes the dialog of what it holds, a route here; the empty one in the
    // table above has none.
    File several("", OBJ_Multiple);
    several.Anyade("a.rte", OBJ_Route);
    EXPECT_EQ(TElemsIO::Tipo_Archivo_Elemento(several), TA_Rutas);
}

}  // namespace
