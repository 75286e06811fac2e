/*
 * Tests the settings as a whole: starting from damaged or unwritable files, keeping passwords,
 * profiles and editions, and passing values to and from other modules. A test assigns fields of
 * Config, then Flush or a new InitSettings brings them to the ini, where Ini shows the raw text
 * and Value a single entry. References into Config are taken anew after each InitSettings.
 * Registro, Unidades and the hooks are shared by all tests, so what a test changes there can reach
 * the next one.
 */
#include <sys/stat.h>

#include "base/System.h"
#include "base/TRegistroUsuario.h"
#include "base/TUnidades.h"
#include "files/Warning_VarnoGPS.h"
#include "geo/GeoHooks.h"
#include "support/WithSettings.h"

namespace {

using Settings = WithSettings;

TEST_F(Settings, ABadFileNeverKeepsTheProgramFromStarting) {
    const std::vector<std::string> damaged = {
        "",
        "\0\0\0\0",
        "[General\nnum_idioma=1",
        std::string(100000, '['),
        "\xFF\xFE[\0G\0",
        "=\n]\n[]\n=5\n",
        "[Com]\ntotal_puertos=99999\nconfig0=,,,\n[TiempoReal]\nXX_OffRoadOnRoadMode=7\nVehicle_Type=-5\n"
        "[Colores]\nBasic__Colors=,,zz\n"};
    for (const std::string& ini : damaged) {
        SCOPED_TRACE(ini.substr(0, 40));
        InitSettings(ini);
        // 1 is the default, which every damaged text must lead to.
        EXPECT_EQ(Config->General.voice, 1);
        EXPECT_EQ(Config->puertos[0].velocidad, -1);
        // None of the texts sets a theme. The last one has a mode and a vehicle out of range, 7
        // and -5, and ends with another default than the rest, but still with a valid one.
        EXPECT_STREQ(Config->Windows.UITheme.c_str(), ini.starts_with("[Com]") ? "gray" : "green");
        Config->General.voice = 2;
        InitSettings();
        // A bad file must not stay bad: a value changed after it was read is stored and found
        // again.
        EXPECT_EQ(Config->General.voice, 2);
    }
}

TEST_F(Settings, StartsWhereNothingCanBeWritten) {
    std::vector<std::string> avisos;
    // The callback holds a reference to the local avisos, so it has to be removed before the test
    // returns.
    CallbackWarningsVarnoGPS.Func = [&](int, const char* texto, int) { avisos.emplace_back(texto); };
    const Path fichero = raiz / "file";
    PutFile(fichero, "");
    // A plain file stands where folders are expected. Nothing can be created beneath it, whatever
    // rights the user has.
    TStringNomFitx::SetFolders(fichero.c_str(), fichero.c_str(), (fichero / "a").c_str(), fichero.c_str(), "",
                               "");
    InitSettings();
    Config->Crea_Carpetas(false);
    EXPECT_EQ(Config->General.voice, 1);
    EXPECT_STREQ(Config->GetDirVuelos(), "");
    Config->General.MyDruvelPass = "secreta";
    // The password can still be used in memory, although there is no folder in which a key or an
    // ini could be kept.
    EXPECT_STREQ(Config->General.MyDruvelPass, "secreta");
    Config->Flush();
    CallbackWarningsVarnoGPS.Func = nullptr;
    // Creating the folders and flushing both fail, but the user is told once and not at each
    // attempt.
    EXPECT_EQ(avisos.size(), 1u);
}

TEST_F(Settings, PasswordsAreNeverStoredInTheClear) {
    InitSettings("[Internet]\nProxy_Password=vieja\n[General]\nMyDruvelPass=vieja\n");
    auto& clave = Config->Internet.Proxy_Password;
    // A clear password from the file is accepted here, whereas MyDruvelPass refuses one and
    // becomes empty.
    EXPECT_STREQ(clave, "vieja");
    EXPECT_STREQ(Config->General.MyDruvelPass, "");  // was always enciphered
    // Reading is enough to replace the clear text: there is no assignment or Flush before this
    // check.
    EXPECT_EQ(Ini().find("Proxy_Password=vieja"), std::string::npos);

    clave = "ñandú \"1\"";
    Config->Flush();
    const std::string one = Ini();
    // The same text is assigned a second time so that only the enciphering can make the two files
    // differ. The quotes and the letters outside ASCII have to survive it too.
    clave = "ñandú \"1\"";
    Config->Flush();
    EXPECT_NE(Ini(), one);  // enciphered anew
    InitSettings();
    EXPECT_EQ(Value("Internet", "Proxy_Password"), "ñandú \"1\"");
    struct stat datos;
    ASSERT_EQ(stat((appdata / "gps.key").c_str(), &datos), 0);
    // Only the owner may read and write the key; the mask leaves out the bits that tell the kind
    // of file.
    EXPECT_EQ(datos.st_mode & 0777, 0600u);
}

TEST_F(Settings, PasswordsCopiedWithoutTheKeyAreAskedForAgain) {
    Config->Internet.Proxy_Password = "secreta";
    delete Config;
    const std::string ini = Ini();
    const Path otra = raiz / "other";
    // Only the ini is copied. gps.key stays in the old folder, so the enciphered password can't be
    // read in the new one.
    PutFile(otra / "gps.ini", ini);
    TStringNomFitx::SetFolders(raiz.c_str(), datos.c_str(), otra.c_str(), docs.c_str(), "", "");
    Config = new TConfig;
    Config->Init();
    // What can't be deciphered counts as no password, instead of giving garbage to whoever uses
    // it. A new one can be set at once.
    EXPECT_STREQ(Config->Internet.Proxy_Password, "");
    Config->Internet.Proxy_Password = "otra";
    EXPECT_STREQ(Config->Internet.Proxy_Password, "otra");
}

TEST_F(Settings, KindsThatHoldMoreThanANumber) {
    TPuntoCoord p = Config->TiempoReal.LastGPSPosition;
    EXPECT_NEAR(p.Lat(), 41.579224, 1e-6);
    EXPECT_NEAR(p.Lon(), 2.5383, 1e-6);
    EXPECT_EQ(p.alt, -9999);
    EXPECT_FALSE(TPuntoCoord(Config->GPRS.SortOrder.Coords).Rellenado());
    // SetDegrees takes the longitude first: -70.25 is the longitude, and Lat() gives -33.5.
    p.SetDegrees(-70.25, -33.5);
    p.alt = 500;
    Config->Balizas.Wpts_Sort.Set(707, -1, &p, 3);
    Config->TiempoReal.DistToNext_Poi_Types = "12,gas station";

    TFontIG fuente = Config->Balizas.Fuente.f();
    EXPECT_EQ(fuente.GetName(), "Arial");
    fuente.Create("Noto Sans", -20, 1, true);
    Config->Balizas.Fuente = fuente;
    // Changes the height only: after the new start the name and the weight are those of Create,
    // and the height is -16 instead of -20.
    Config->Balizas.Fuente.SetFontSize(-16);

    InitSettings();
    auto& orden = Config->Balizas.Wpts_Sort;
    p = orden.Coords;
    EXPECT_NEAR(p.Lat(), -33.5, 1e-6);
    EXPECT_NEAR(p.Lon(), -70.25, 1e-6);
    // The altitude isn't stored with the sort order: the 500 set above comes back as -9999, the
    // value for none.
    EXPECT_EQ(p.alt, -9999);
    // One sum stands for three fields: 707 for Campo, -1 for Direction and 3 for KindPos.
    EXPECT_EQ(orden.Campo + orden.Direction + orden.KindPos, 707 - 1 + 3);
    auto& tipos = Config->TiempoReal.DistToNext_Poi_Types;
    EXPECT_EQ(tipos.Numero(), 2);
    EXPECT_STREQ(tipos[1], "gas station");
    // Two elements have the indices 0 and 1; reading past them throws.
    EXPECT_THROW(tipos[2], TXErrorVectoresDG);
    fuente = Config->Balizas.Fuente.f();
    EXPECT_EQ(fuente.GetName(), "Noto Sans");
    EXPECT_EQ(fuente.lfHeight, -16);
    EXPECT_NE(fuente.lfWeight, 0);
}

TEST_F(Settings, ProfilesHaveValuesOfTheirOwn) {
    // A value has eight places. When fewer are written, the empty and the absent ones take the
    // first: "a||b" gives a, b, then a six times, at places counted without the gap's own value.
    // When all are written, an empty place stays empty, and a ninth is ignored.
    struct {
        const char* linea;
        const char* texts[8];
    } const cases[] = {
        {"a||b", {"a", "b", "a", "a", "a", "a", "a", "a"}},
        {"a||c|d|||g|h|", {"a", "", "c", "d", "", "", "g", "h"}},  // all places are told
        {"a|b|c|d|e|f|g|h|i", {"a", "b", "c", "d", "e", "f", "g", "h"}},
        {"", {"", "", "", "", "", "", "", ""}},
    };
    for (const auto& oneCase : cases) {
        InitSettings("[Windows]\nUITheme=" + std::string(oneCase.linea) + "\n");
        for (int i = 0; i < 8; ++i) {
            DString* t;
            // Place i belongs to mode i / 4 and vehicle i % 4: i = 6 is mode 1 and vehicle 2,
            // which is g in the second case.
            Config->Windows.UITheme.GetValor(t, i / 4, i % 4);
            EXPECT_EQ(*t, oneCase.texts[i]) << oneCase.linea << ' ' << i;
        }
    }
    auto& v = Config->TiempoReal;
    v.XX_OffRoadOnRoadMode = 1;
    v.Vehicle_Type = 1;
    EXPECT_FLOAT_EQ(v.MinSpeed_Moving2, 0.14f);
    // Goes to the place of mode 1 and vehicle 1 only, 1 * 4 + 1 = 5, the sixth in the line checked
    // below. Vehicle 3 keeps 0.14.
    v.MinSpeed_Moving2 = 2;
    Config->Windows.UITheme = "x|y";
    Config->Rutas.Show_Route_Overview = 0;  // the same for every vehicle
    v.Vehicle_Type = 3;
    EXPECT_FLOAT_EQ(v.MinSpeed_Moving2, 0.14f);
    EXPECT_EQ(Config->Rutas.Show_Route_Overview, 0);
    v.XX_OffRoadOnRoadMode = 0;
    // The vehicle is remembered for each mode: mode 0 still has 2, while the 3 chosen in mode 1
    // stays there.
    EXPECT_EQ(v.Vehicle_Type, 2);
    EXPECT_EQ(v.Vehicle_Type.GetValor(1), 3);
    SetBitConfig(Config->Rutas.Params_Shortest_Route, 16, 0);
    SetBitConfig(Config->Rutas.Params_Shortest_Route, 1, 1);
    // The default is 23 = 16 + 4 + 2 + 1. Clearing 16 leaves 7, and setting 1, which was set
    // already, changes nothing.
    EXPECT_EQ(Config->Rutas.Params_Shortest_Route, 23 - 16);
    Config->General.UseProfiles = 0;
    EXPECT_STREQ(v.Campos_Status_MapElements.c_str(), "500,501,502,503,504,505,506");
    v.CruiseSpeed = 9;
    Config->Flush();
    const std::string ini = Ini();
    EXPECT_NE(
        ini.find("MinSpeed_Moving2=0.1400000,0.1400000,0.1400000,0.1400000,0.1400000,2.0000000,0.1400000,"
                 "0.1400000,\r\n"),
        std::string::npos);
    // The bar separates the places, so one inside a value is stored as a slash: "x|y" becomes x/y,
    // after five bars for the five empty places before it.
    EXPECT_NE(ini.find("UITheme=|||||x/y|||\r\n"), std::string::npos);
    // With UseProfiles off, the 9 lands second last. In a list of eight that is place 6, mode 1
    // and vehicle 2, although the current mode is 0. The odd last digits come from storing floats.
    EXPECT_NE(ini.find("4.1599998,9.0000000,5.5500002,\r\n"), std::string::npos) << ini;
}

TEST_F(Settings, EachEditionBeginsAsItsUsersNeedIt) {
    enum { Car = 2, Boat = 3 };
    // An edition only supplies defaults, and what the ini says itself wins: Ulsen gives
    // TrackLegMode 1, but a stored 3 stays. In Vehicle_Type the first place counts off road and
    // the fifth on road, hence 2 and 1 in the last case.
    struct {
        const char* ini;
        int offRoad, onRoad, sections = 0;
    } const cases[] = {
        {"[General]\nEdition=Perdo\n", Car, Car},
        {"[General]\nEdition=Vuz\n", Boat, Car},
        {"[General]\nEdition=Ulsen\n", Car, Car, 1},
        {"[General]\nEdition=Ulsen\n[Tracks]\nTrackLegMode=3\n", Car, Car, 3},
        {"[General]\nEdition=Vuz\n[TiempoReal]\nVehicle_Type=2,2,2,2,1,2,2,2,\n", Car, 1},
    };
    for (const auto& c : cases) {
        InitSettings(c.ini);
        // Comes after InitSettings because the edition is named in the ini just loaded.
        Registro.ReadEdition();
        auto& live = Config->TiempoReal;
        EXPECT_EQ(live.Vehicle_Type, c.offRoad) << c.ini;
        EXPECT_FLOAT_EQ(live.CruiseSpeed, c.offRoad == Boat ? 5.55f : 22.22f);
        EXPECT_EQ(live.Campos_Status_MovingMap2.d_str().strstr("2603") > 0, Registro.EsVarnoGPS_Vuz());
        EXPECT_EQ(Config->Tracks.TrackLegMode, c.sections) << c.ini;
        DString astray;  // the alarm of who leaves his route
        Config->GetValorStr("Alarms", "317", astray);
        EXPECT_EQ(astray.View().starts_with("1,0,"), Registro.EsVarnoGPS_Ulsen()) << astray.c_str();
        live.XX_OffRoadOnRoadMode = 1;
        EXPECT_EQ(live.Vehicle_Type, c.onRoad) << c.ini;
    }
    // Registro outlives this test, and the last case has left it with another edition.
    Registro.SetEdition(TRegistroUsuario::Edition::Perdo);
}

TEST_F(Settings, LowerRoomsFollow) {
    InitSettings("[Coordenadas]\nDatum=4\n[Mapa]\nMaximum_MegaRAM_for_Maps=2\n");
    EXPECT_EQ(GeoHooks.Datum, 4);
    // The setting is in megabytes and the limit in bytes: 2 << 20 is 2097152.
    EXPECT_EQ(TGestorRAM::Limit, 2 << 20);
    Config->Coordenadas.Sistema = 0;
    // An assignment reaches the other module at once, without a Flush. The next lines go the
    // opposite way: a change made in GeoHooks or Unidades appears in Config.
    EXPECT_EQ(GeoHooks.Sistema, 0);
    GeoHooks.Set_Datum(5);
    EXPECT_EQ(Config->Coordenadas.Datum, 5);
    Unidades.Cambia_Default_Unit(MAG_Altitude, UNI_Foot);
    EXPECT_EQ(Config->Units.Unidad_Alturas, UNI_Foot);
    EXPECT_EQ(Unidades.Unidad_Por_Defecto(MAG_Altitude), UNI_Foot);
    Config->Colores.Basic__Colors = "0000FF";
    EXPECT_EQ(TColoresIG::num_colores_predeterminados, 1);

    DString login, machine;
    // There is no login until a user name is stored; from then on the machine's name comes along
    // with it.
    EXPECT_FALSE(Registro.GetDatosLogin(login, machine));
    Config->SetValorStr("Registro", "User_Login2", "ana");
    EXPECT_TRUE(Registro.GetDatosLogin(login, machine));
    EXPECT_EQ(login, "ana");
    EXPECT_EQ(machine.strncmp("Q-", 2), 0);
}

TEST_F(Settings, AllGoesBackToTheDefaults) {
    Config->General.voice = 5;
    Config->TiempoReal.CruiseSpeed = 3;
    Config->puertos[0].velocidad = 9600;
    // The ports are stored by a call of their own, so going back to the defaults has to reach them
    // as well as the plain fields.
    Config->puertos.Guarda();
    Config->Directorios.Vuelos.Texto = (raiz / "mine").c_str();
    Config->Crea_Carpetas(false);
    DString none;
    Config->SetByDefault(none);
    EXPECT_EQ(Config->General.voice, 1);
    EXPECT_FLOAT_EQ(Config->TiempoReal.CruiseSpeed, 22.22f);
    EXPECT_EQ(Config->puertos[0].velocidad, -1);
    EXPECT_EQ(Config->GetDirVuelos(), (docs / "VarnoGPS/tracks/").string());
    Config->Flush();
    // A default isn't written as voice=1: the entry disappears from the file.
    EXPECT_EQ(Ini().find("voice"), std::string::npos);
}

TEST_F(Settings, NightMakesTheMapBlack) {
    EXPECT_EQ(Config->ColorFondoMapa(), TColoresIG::White);
    Config->Windows.Vision_Nocturna = 1;
    // The colour follows the setting at the next call, with no new start.
    EXPECT_EQ(Config->ColorFondoMapa(), TColoresIG::Black);
}

}  // namespace
