/*
 * Tests settings objects that attach themselves to a TConfiguracion under a section and a key, and
 * are kept in an ini file. Init reads the file over the shipped defaults, assignments change
 * memory, and Flush or destruction writes the changes back. Most tests seed gps.ini with raw text,
 * act through the objects and compare the resulting text exactly, line ends and order included.
 * Others cover several instances, threads and killed processes that share one file.
 */
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <thread>

#include "files/Warning_VarnoGPS.h"
#include "files/ini/TConfigRecent.h"
#include "files/ini/TConfiguracion.h"
#include "files/ini/TvarConfig.h"
#include "support/WithFolders.h"

namespace {

// The two forms of Ini go straight to gps.ini without passing through the settings, so a mistake
// in reading can't hide one in writing.
class Settings : public WithFolders {
protected:
    std::string Ini() const { return Lee(appdata / "gps.ini"); }
    void Ini(const std::string& texto) const { PutFile(appdata / "gps.ini", texto); }
};

// Each member attaches itself to the base, which is built before it. Members are also destroyed
// before the base, so their values must outlive them to be saved at the end.
struct IniSettings : TConfiguracion {
    TintConfig num{true, "General", "num", *this, 7};
    TintConfigRange range{true, "General", "rango", *this, 250, 0, 1000};
    TcolorConfig color{true, "General", "color", *this, 0xFF};
    TboolConfig si{true, "General", "si", *this, true};
    TfloatConfig real{true, "General", "real", *this, 0.5f};
    TstringConfig texto{true, "Files", "texto", *this, "defecto"};
    TTempsConfig fecha{true, "Files", "fecha", *this, TTemps(2000, 1, 1, 0, 0, 0)};
    TDifTempsConfig duracion{true, "Files", "duracion", *this};
    // With false as first argument, the value lives in memory only and is never written.
    TintConfig loose{false, "General", "suelto", *this, 3};

    IniSettings() : TConfiguracion("gps.ini") {}
};

TEST_F(Settings, EveryKindSurvivesARestart) {
    {
        IniSettings a;
        a.Init();
        EXPECT_EQ(a.num + a.range + a.loose, 260);
        EXPECT_EQ(a.texto, "defecto");
        a.num = -12;
        // Assignment limits the value to the range 0 to 1000, so 1000 is kept.
        a.range = 5000;
        a.color = 0x00FF8000;
        a.si = false;
        a.real = 0.25f;
        // A line break would end the entry in the file. It is stored as U+2028 and comes back as
        // "\r\n", even though a lone "\n" went in. The final space survives as well.
        a.texto = "Vielha=Aran; \"x\"\nsegunda ñ ";
        a.fecha = TTemps(2024, 2, 29, 23, 59, 58);
        a.duracion = TDifTemps(-90.25);
        a.loose = 4;
        EXPECT_EQ(a.range, 1000);
        EXPECT_EQ(a.real.Inverse(), 4);
    }
    // Nobody called Flush: the end of the block saved this. `suelto` is missing because it isn't
    // kept.
    EXPECT_EQ(Ini(),
              "[General]\r\nnum=-12\r\nrango=1000\r\ncolor=0x00FF8000\r\nsi=0\r\nreal=0.2500000000\r\n"
              "[Files]\r\ntexto=Vielha=Aran; \"x\"\u2028segunda ñ \r\nfecha=2024-02-29 "
              "23:59:58\r\nduracion=-90.250\r\n");
    IniSettings a;
    a.Init();
    EXPECT_EQ(a.num, -12);
    EXPECT_EQ(a.range, 1000);
    EXPECT_EQ(a.color, 0x00FF8000);
    EXPECT_FALSE(a.si);
    EXPECT_EQ(a.real, 0.25f);
    EXPECT_STREQ(a.texto.c_str(), "Vielha=Aran; \"x\"\r\nsegunda ñ ");
    EXPECT_TRUE(a.fecha.ReadValT() == TTemps(2024, 2, 29, 23, 59, 58));
    EXPECT_EQ(a.duracion.ReadValT().segs, -90.25);
    EXPECT_EQ(a.loose, 3);
}

TEST_F(Settings, ReadsWhatOthersWrote) {
    // This is the layer beneath gps.ini, used for keys the user's file doesn't have.
    PutFile(datos / "gps.default", "[General]\nnum=1\nrango=2\n[Files]\ntexto=fabrica\n");
    // The literal is split because a following "a" would be read as another digit of \xF1. That
    // byte is Latin-1, yet the setting returns UTF-8.
    Ini("; mine\n[General]\nnum=99\nrango=5000\nunknown line\ncolor=255\n\n[Files]\ntexto=Espa\xF1"
        "a\n[Other]\nk=v\n[General]\nnum=0x10");  // people add lines at the end
    {
        IniSettings a;
        a.Init();
        // General appears twice and the last num wins; 0x10 is read as 16.
        EXPECT_EQ(a.num, 16);
        EXPECT_EQ(a.range, 5000);  // only what is assigned is limited
        EXPECT_EQ(a.color, 255);
        EXPECT_EQ(a.texto, "España");
        a.real = 2;
        a.num = 5;
    }
    // The change goes to the num that won, and the new key to the end of that same section.
    // Comments, unknown lines and foreign sections stay, with line ends made uniform.
    EXPECT_EQ(Ini(),
              "; mine\r\n[General]\r\nnum=99\r\nrango=5000\r\nunknown line\r\ncolor=255\r\n\r\n"
              "[Files]\r\ntexto=España\r\n[Other]\r\nk=v\r\n"
              "[General]\r\nnum=5\r\nreal=2.0000000000\r\n");

    Ini("[General]\nnum=3\n");
    PutFile(appdata / "gps.ini2", "[General]\nnum=4\n");  // a save that was interrupted
    IniSettings a;
    a.Init();
    // The leftover gps.ini2 is preferred to gps.ini and is gone after loading.
    EXPECT_EQ(a.num, 4);
    EXPECT_EQ(a.range, 2);
    EXPECT_EQ(a.texto, "fabrica");
    EXPECT_FALSE(std::filesystem::exists(appdata / "gps.ini2"));

    // A file that isn't the program's own has no second layer.
    TConfiguracion otra((appdata / "gps.ini").c_str());
    TintConfig range(true, "General", "rango", otra, 11);
    otra.Init();
    EXPECT_EQ(range, 11);
}

TEST_F(Settings, BeforeInitAndWithoutFileChangesStayInMemory) {
    Ini("[General]\nnum=3\nsi=0\n");
    IniSettings a;
    EXPECT_EQ(a.num, 7);
    a.si = true;
    a.Init();
    // A setting read or assigned before Init keeps its value through it: num was read, si was
    // assigned. Only ReInitElems brings in the file's values, and then the assigned si is lost.
    EXPECT_EQ(a.num, 7);
    EXPECT_TRUE(a.si);
    a.ReInitElems();
    EXPECT_EQ(a.num, 3);
    EXPECT_FALSE(a.si);

    // With true there is no file behind the settings, so Flush creates none.
    TConfiguracion sin("nada.ini", true);
    TintConfig n(true, "A", "n", sin, 1);
    sin.Init();
    n = 2;
    sin.Flush();
    EXPECT_EQ(n, 2);
    EXPECT_FALSE(std::filesystem::exists(appdata / "nada.ini"));
}

TEST_F(Settings, IsReachedBySectionAndKey) {
    Ini("[General]\nnum=3\n[Vehicles]\n12=Furgoneta\n");
    IniSettings a;
    // A second setting with the same section and key doesn't take over; num, attached first, goes
    // on answering.
    TintConfig second(true, "General", "num", a, 100);
    a.Init();
    DString t;
    EXPECT_TRUE(a.GetValorStr("General", "num", t));
    EXPECT_EQ(t, "3");
    EXPECT_TRUE(a.SetValorStr("General", "num", "8"));
    EXPECT_EQ(a.num, 8);
    EXPECT_TRUE(a.SetValorStr("General", "rango", "-4"));
    EXPECT_EQ(a.range, 0);

    // The result tells whether a setting object has this key, not whether there is a value: it is
    // false here, yet the text is filled in.
    EXPECT_FALSE(a.GetValorStr("Vehicles", "12", t));
    EXPECT_EQ(t, "Furgoneta");
    EXPECT_FALSE(a.SetValorStr("Vehicles", "13", "Moto"));
    EXPECT_EQ(TstringConfig("Vehicles", "13", a), "Moto");
    EXPECT_FALSE(a.GetValorStr("Vehicles", "14", t));
    EXPECT_EQ(t, "");
    // Written as it stands, this key would open a section and overwrite num, so it is dropped.
    a.SetValorStr("Vehicles", "x\n[General]\nnum", "666");  // no name for a key
    a.Flush();
    EXPECT_EQ(Ini(), "[General]\r\nnum=8\r\nrango=0\r\n[Vehicles]\r\n12=Furgoneta\r\n13=Moto\r\n");
}

TEST_F(Settings, GoesBackToDefaults) {
    PutFile(datos / "gps.default", "[General]\ncolor=5\n");
    Ini("[General]\nnum=3\nrango=4\n");
    IniSettings a;
    a.Init();
    EXPECT_TRUE(a.SetValorDefault("General", "num"));
    EXPECT_FALSE(a.SetValorDefault("General", "nada"));
    a.color = 6;
    // The default comes from gps.default, 5, and not from the 0xFF in the code.
    a.SetValorDefault("General", "color");
    EXPECT_EQ(a.color, 5);
    // A new default doesn't touch a stored value, so rango stays at 4. Nothing is stored for
    // texto, which follows at once.
    a.ChangeDefault("General", "rango", "8");
    a.ChangeDefault("Files", "texto", "other");
    EXPECT_EQ(a.range, 4);
    EXPECT_EQ(a.texto, "other");
    a.Flush();
    // Going back to a default still writes it, so num=7 and color=5 appear.
    EXPECT_EQ(Ini(), "[General]\r\nnum=7\r\nrango=4\r\ncolor=5\r\n");

    PutFile(raiz / "semilla.ini", "[General]\nsi=0\n");
    DString seed((raiz / "semilla.ini").c_str()), none;
    // Drops the user's values and starts from the given file. rango falls to 8, the default
    // changed above, and only the seed's own key is saved.
    a.SetByDefault(seed);
    EXPECT_EQ(a.range, 8);
    EXPECT_FALSE(a.si);
    a.Flush();
    EXPECT_EQ(Ini(), "[General]\r\nsi=0\r\n");
    a.SetByDefault(none);
    EXPECT_TRUE(a.si);
    a.num = 1;
    a.Flush();
    EXPECT_EQ(Ini(), "[General]\r\nnum=1\r\n");
}

TEST_F(Settings, TellsWhoListens) {
    Ini("[General]\nnum=2\n");
    IniSettings a;
    std::vector<int> heardOnes;
    a.Listen(a.num, [&] { heardOnes.push_back(a.num); });
    a.Init();
    a.num = 3;
    a.num = 3;
    a.SetValorStr("General", "num", "4");
    a.ReInitElems();
    DString none;
    a.SetByDefault(none);
    // Assigning 3 again is silent because nothing changes. Reloading and resetting may call with
    // the same value again, hence 4 and 7 twice.
    EXPECT_EQ(heardOnes, (std::vector{2, 3, 4, 4, 7, 7}));
    EXPECT_EQ(a.File(), (appdata / "gps.ini").c_str());
}

TEST_F(Settings, TheFirstOfEqualNamesAnswers) {
    TConfiguracion c("", true);
    std::vector<std::unique_ptr<TintConfig>> equal;
    for (int i = 0; i < 4; ++i) equal.push_back(std::make_unique<TintConfig>(true, "A", "n", c, i));
    DString t;
    // Takes out one from the middle first, then the head twice. The answer goes 0, 0, 1, 3, since
    // the oldest one left answers.
    for (const int removed : {2, 0, 1, 3}) {
        const int primero = removed == 2 || removed == 0 ? 0 : removed;
        EXPECT_TRUE(c.GetValorStr("A", "n", t));
        EXPECT_EQ(t.atoi(), primero);
        equal[removed].reset();
    }
    EXPECT_FALSE(c.GetValorStr("A", "n", t));
}

TEST_F(Settings, SettingsTakeValuesNotKeys) {
    IniSettings a;
    a.Init();
    TintConfig otro(true, "General", "otro", a, 1);
    TstringConfig copia(true, "Files", "copia", a);
    // Copies the value only: otro keeps its own key, as the saved file shows.
    otro = a.num;
    copia = a.texto;
    DString t;
    t = a.texto;
    t << a.texto << a.num;
    EXPECT_EQ(t, "defectodefecto7");
    EXPECT_TRUE(copia == a.texto && a.texto == DString("defecto") && DString("defecto") == a.texto);
    a.Flush();
    EXPECT_EQ(Ini(), "[General]\r\notro=7\r\n[Files]\r\ncopia=defecto\r\n");
}

TEST_F(Settings, TwoCopiesOfTheProgramKeepEachOthersChanges) {
    Ini("[General]\r\nnum=1\r\nrango=2\r\n[Files]\r\ntexto=a\r\n");
    IniSettings one, other;
    // Both load before either saves, so each holds values that the other is about to change.
    one.Init(), other.Init();
    one.num = 10;
    one.Flush();
    // Only what this copy changed is written, so its old num=1 doesn't undo the 10 already saved.
    other.range = 20;
    other.Flush();
    one.texto = "b";
    one.Flush();
    EXPECT_EQ(Ini(), "[General]\r\nnum=10\r\nrango=20\r\n[Files]\r\ntexto=b\r\n");

    other.num = 11, other.range = 21, other.texto = "c";
    other.Flush();
    // The whole section goes out as `one` has it: num=10 and also rango=2, which it never touched.
    // texto is in another section and keeps the other copy's "c".
    one.WriteTogether("General");  // what `one` has left as it was, too
    one.Flush();
    EXPECT_EQ(Ini(), "[General]\r\nnum=10\r\nrango=2\r\n[Files]\r\ntexto=c\r\n");
}

TEST_F(Settings, WarnsOnceWhenItCannotBeSaved) {
    std::vector<std::string> avisos;
    // This callback is global and refers to a local vector, so it is taken out again before the
    // test ends.
    CallbackWarningsVarnoGPS.Func = [&](int, const char* texto, int) { avisos.emplace_back(texto); };
    // A plain file stands where a folder is needed, so gps.ini can't be created.
    PutFile(raiz / "fichero", "");
    TConfiguracion c((raiz / "fichero/gps.ini").c_str());
    TintConfig n(true, "A", "n", c);
    c.Init();
    n = 1;
    c.Flush();
    n = 2;
    c.Flush();
    CallbackWarningsVarnoGPS.Func = nullptr;
    EXPECT_EQ(n, 2);
    ASSERT_EQ(avisos.size(), 1u);
    EXPECT_NE(avisos[0].find("gps.ini"), std::string::npos) << avisos[0];
}

// Both keys always change together, so a file with two values was cut or mixed.
TEST_F(Settings, AKilledProgramLeavesAWholeFile) {
    for (int i = 0; i < 30; ++i) {
        const pid_t hijo = fork();
        ASSERT_GE(hijo, 0);
        // The child never leaves its loop, so it can't run on into the remaining tests. Only the
        // signal ends it.
        if (hijo == 0) {
            TConfiguracion c("gps.ini");
            c.Init();
            for (int n = 0;; ++n) {
                // Round and counter make each pair unique, and the 3000 letters make each save
                // long enough to be interrupted.
                const std::string valor =
                    std::to_string(i) + "." + std::to_string(n) + std::string(3000, 'x');
                c.SetValorStr("A", "uno", valor.c_str());
                c.SetValorStr("Z", "dos", valor.c_str());
                c.Flush();
            }
        }
        // Waits between 3000 and 11999 microseconds, different each round: for i = 10, 9770 % 9000
        // is 770, so 3770. The kill thus lands at varying points of a save.
        usleep(3000 + 977 * i % 9000);
        kill(hijo, SIGKILL);
        // The child must be gone before its file is read.
        waitpid(hijo, nullptr, 0);

        TConfiguracion c("gps.ini");
        c.Init();
        DString first, other_;
        c.GetValorStr("A", "uno", first);
        c.GetValorStr("Z", "dos", other_);
        // Two empty texts also pass, as when the child dies before its first save.
        ASSERT_EQ(first, other_);
    }
}

TEST_F(Settings, ManyThreadsReadAndAssign) {
    Ini("[General]\nnum=3\n[Files]\ntexto=abc\n");
    IniSettings a;
    a.Init();
    std::atomic<int> badOnes = 0;
    std::vector<std::thread> threads;
    for (int h = 0; h < 8; ++h)
        threads.emplace_back([&, h] {
            // All threads may ask for num at the same moment. Seeing 7, the default, would mean
            // that one got in before the file's 3 was loaded.
            if (a.num == 7) ++badOnes;
            for (int i = 0; i < 2000; ++i) {
                a.real = static_cast<float>(h);
                a.texto = std::string(1 + i % 50, static_cast<char>('a' + h)).c_str();
                const DString t = a.texto.d_str();
                // Each text repeats a single letter, so one mixed from two threads has fewer of
                // its first letter than its length.
                if (t.Cuenta_Caracter(t[0]) != t.strlen()) ++badOnes;
            }
        });
    for (std::thread& h : threads) h.join();
    EXPECT_EQ(badOnes, 0);
    DString saved;
    a.Flush();
    IniSettings b;
    b.Init();
    EXPECT_EQ(b.texto, a.texto.c_str());
    EXPECT_EQ(b.real, a.real.GetValor());
}

TEST_F(Settings, RecentNamesAreTenNewestFirst) {
    Ini("[Files]\nRecent=uno,,dos\n");
    TConfiguracion c("gps.ini");
    int menus = 0;
    {
        TConfigRecent r(true, "Recent", c, "WGS 84", 'T');
        EXPECT_STREQ(r[0], "WGS 84");
        c.Init();
        // The list was already read before Init, so the file's names come in only with this call.
        c.ReInitElems();
        // Empty names in the file leave no gap: uno is first and dos second.
        EXPECT_STREQ(r[1], "dos");
        EXPECT_STREQ(r[2], "");
        EXPECT_EQ(r.Numero(), 10);
        EXPECT_THROW(r[10], TXErrorVectoresDG);
        r.FuncMenu = [&] { ++menus; };
        // Letter case is ignored, so this moves dos to the front and keeps its old spelling.
        r.Nuevo_Archivo("DOS");
        r.Nuevo_Archivo("");
        r.Nuevo_Archivo("/a/Vielha, Aran.trk");
        r.Nuevo_Archivo("5\" pipe, \"new\".wpt");
        r.Saca_Archivo("UNO");
        // The empty name is ignored without a call; the other three additions and the removal make
        // four.
        EXPECT_EQ(menus, 4);
        DString t;
        EXPECT_TRUE(c.GetValorStr("Files", "Recent", t));
        // Names with a comma or a quote are quoted, with inner quotes doubled. There are always
        // ten fields, the unused ones empty.
        EXPECT_EQ(t, "\"5\"\" pipe, \"\"new\"\".wpt\",\"/a/Vielha, Aran.trk\",dos,,,,,,,");
    }
    // The list object is new but the configuration is the same, and the names are still there
    // without a reload.
    TConfigRecent r(true, "Recent", c);
    EXPECT_STREQ(r[0], "5\" pipe, \"new\".wpt");
    EXPECT_STREQ(r[1], "/a/Vielha, Aran.trk");
    EXPECT_STREQ(r[2], "dos");
    // Eleven names into ten places: "0" drops out, leaving "10" first and "1" last.
    for (int i = 0; i < 11; ++i) r.Nuevo_Archivo(std::to_string(i).c_str());
    EXPECT_STREQ(r[0], "10");
    EXPECT_STREQ(r[9], "1");
    r.Clear();
    EXPECT_STREQ(r[0], "");
    c.Flush();
    EXPECT_EQ(Ini(), "[Files]\r\nRecent=,,,,,,,,,\r\n");
}

}  // namespace
