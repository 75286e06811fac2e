/*
 * Tests how ports, joysticks, the machine's name and the platform filter behave. Most tests change
 * Config, store it and call InitSettings again, so that the values they then check have gone
 * through the stored file. InitSettings with a text starts from that ini, without one it goes on
 * with what was stored. After each such call the tests reach ports through Config afresh and not
 * through an older reference.
 */
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/MachineId.h"
#include "settings/PlatformFilter.h"
#include "settings/TConfigJoystick.h"
#include "support/WithSettings.h"

namespace {

using PortsTest = WithSettings;

TEST_F(PortsTest, ReadsWhatIsStored) {
    InitSettings(
        "[Com]\ntotal_puertos=7\nconfig0=1,0,2,9600,-2,-2,0,0,NMEA,0\nconfig1=1,2,3,4,5,6,7\n"
        "config2=1,-103,4,-1,3,-2,5,12.25,,1\nconfig3=1,-102,0,-1,-2,-2,0,0,Garmin,1,4800\n");
    auto& p = Config->puertos;
    // Seven ports are announced but only config0 to config3 have a line, so four remain. The next
    // check finds the corrected number in the file before Guarda is called.
    EXPECT_EQ(p.Numero(), 4);
    EXPECT_NE(Ini().find("total_puertos=4"), std::string::npos);
    EXPECT_EQ(p[0].puerto, 0);
    EXPECT_EQ(p[0].velocidad, 9600);
    // The third field of config0 says 2, yet its name NMEA leads to 0. config2 has no name and
    // keeps the 4 of its third field.
    EXPECT_EQ(p[0].protocol, 0);
    EXPECT_EQ(p[0].protocolName, "NMEA");
    // config1 has seven fields where config0 has ten. It doesn't exist as a port but keeps its
    // place, so config2 is still p[2].
    EXPECT_FALSE(p.Existe(1));
    EXPECT_EQ(p[2].protocol, 4);
    EXPECT_EQ(p[2].altitudeOffset, 12.25);
    EXPECT_FALSE(p[2].ellipsoidAltitude);
    EXPECT_TRUE(p[3].ellipsoidAltitude);
    p.Guarda();
    InitSettings();
    // The eleventh field is optional: only config3 has one, and its 4800 must outlast Guarda and a
    // new start.
    EXPECT_EQ(Config->puertos[3].auxSpeed, 4800);
    EXPECT_EQ(Config->puertos[2].altitudeOffset, 12.25);
}

TEST_F(PortsTest, OtherSettingsOfADeviceChooseNoPort) {
    Config->puertos[1].datum = 7;
    Config->puertos.Guarda();
    InitSettings();
    EXPECT_EQ(Config->puertos[1].datum, 7);
    // Lee works on a temporary copy, so asking leaves Config as it is. A stored datum alone
    // doesn't make it return true; storing the port itself with Guarda(0), below, does.
    for (const int device : {0, 1}) EXPECT_FALSE(TConfigPuerto(Config->puertos[device]).Lee(device));

    Config->puertos[0].Guarda(0);  // the first port is chosen
    Config->puertos.Guarda();
    InitSettings();
    EXPECT_TRUE(TConfigPuerto(Config->puertos[0]).Lee(0));
    EXPECT_EQ(Config->puertos[0].puerto, 0);
}

TEST_F(PortsTest, ChangesAreStored) {
    auto& p = Config->puertos;
    TConfigPuerto::FindProtocol = [](const char* nombre) { return strcmp(nombre, "NMEA") ? -1 : 6; };
    TConfigPuerto::ProtocolName = [](int n) { return n == 6 ? "NMEA" : ""; };
    p.Anyade(*new TConfigPuerto, 2);
    p.Anyade(*new TConfigPuerto, 2);
    EXPECT_EQ(p.Numero(), 3);
    // Names count from one and ports from zero: COM3 gives 2 and com12 gives 11, in capitals or
    // not. A name without a number, or an unknown one such as tty, gives 0.
    const struct {
        const char* texto;
        int puerto;
    } cases[] = {{"COM3", 2}, {"com12", 11}, {"Usb", PORT_USB}, {"com", 0}, {"tty", 0}};
    for (const auto& oneCase : cases) {
        DString texto(oneCase.texto), nombre("NMEA");
        p.SetConfigComm(2, texto, nombre, 19200);
        EXPECT_EQ(p[2].puerto, oneCase.puerto);
        EXPECT_EQ(p[2].protocol, 6);
    }
    InitSettings();
    EXPECT_EQ(Config->puertos[2].velocidad, 19200);
    // The argument is itself an element of the list that is being cut down, so it has to arrive at
    // place 0 with its protocol name intact.
    Config->puertos.Solo_1_Puerto(Config->puertos[2]);
    EXPECT_EQ(Config->puertos.Numero(), 1);
    EXPECT_EQ(Config->puertos[0].protocolName, "NMEA");

    TStringNomFitx::SetFolders("", BUILD_DATA, appdata.c_str(), "", "", "");
    DString error;
    ASSERT_TRUE(TIdiomaDef::Init2(0, error)) << error.c_str();
    TConfigPuerto puerto;
    puerto.protocol = 6;
    for (const auto& [numero, final] : std::map<int, const char*>{
             {1, " COM2"}, {PORT_USB, " USB"}, {PORT_Internet, " Internet"}, {PORT_Automatic, " Detect"}}) {
        puerto.puerto = numero;
        const std::string t = puerto.Descripcion().c_str();
        EXPECT_NE(t.find("NMEA"), std::string::npos);
        EXPECT_NE(t.find(final), std::string::npos) << t;
    }
    // These hooks are static and outlive the test, so they are cleared for the tests that follow.
    TConfigPuerto::FindProtocol = nullptr;
    TConfigPuerto::ProtocolName = nullptr;
}

TEST_F(PortsTest, JoysticksTurnAxesIntoCommands) {
    TConfigJoystick j(1);
    const double axes[] = {0.5, -1, 0.25, 0, 0, 0.75};
    TDataJoystick d;
    j.TransfData(axes, 6, 2, d);
    // The results are twice what went in: 0.5 gives 1 and -1 gives -2. They stand at places 2 and
    // 3, though they came from axes 0 and 1.
    EXPECT_EQ(d.Axes, (std::array<double, 6>{0, 0, 1, -2, 0, 0}));
    EXPECT_EQ(j.Busca(CJ_Accelerate), 2);
    j.Axes = {0, 0, 0, CJ_MoveX, 0, CJ_MoveX};
    EXPECT_EQ(j.Get(CJ_MoveX, axes, 3), 0);
    j.Activa(false);
    j.PressedButtons[3] = 99;
    j.Graba();
    // Stored names count from one: Axes[3] is written as Axis4.
    EXPECT_EQ(Value("Joystick1", "Axis4"), "7");
    InitSettings();
    TConfigJoystick otro(1);
    EXPECT_FALSE(otro.Activado());
    EXPECT_TRUE(otro.ComandaActivada(CJ_MoveX));
    EXPECT_FALSE(otro.ComandaActivada(CJ_Turn));

    // Buttons 1 (lower) and 3 (higher): held, then let go
    otro.TransfDataB(0b111001, 0b000100, 6, d);
    // The first argument is the state now, the second the one before. Bit 0 is newly set, so
    // button 1 is both held and pressed; bit 2 has gone, so button 3 is released. Bit 3 is set
    // too, the place that got the command 99 above.
    EXPECT_TRUE(d.Held[CJB_Lower] && d.Pressed[CJB_Lower] && d.Released[CJB_Raise]);
    otro.TransfDataB(0b000001, 0b000001, 6, d);
    EXPECT_TRUE(d.Held[CJB_Lower]);
    // The same d is used again, so the flags of the previous call must be cleared: a button that
    // stays down is held but not pressed anew.
    EXPECT_FALSE(d.Pressed[CJB_Lower] || d.Released[CJB_Raise]);
}

TEST_F(PortsTest, TheMachineHasAName) {
    DString id, otra;
    Obten_ID_Maquina(id);
    EXPECT_EQ(id.strlen(), 23);
    EXPECT_EQ(id.strncmp("Q-", 2) + (id[7] != '-'), 0);
    otra = "mine";
    Set_ID_Maquina(otra);
    Obten_ID_Maquina(id);
    EXPECT_EQ(id, "mine");
    // A name such as "mine" must not stay behind: the settings tests expect one that begins with
    // Q-.
    Vacia_ID_Maquina();
}

TEST_F(PortsTest, EntriesForOtherPlatformsAreLeftOut) {
    // platform is a set of bits: 17 is 16 + 1 and passes, 1 alone doesn't. prodvers isn't read
    // that way, since 4 passes and 12, which is 8 + 4, fails.
    const struct {
        const char *nombre, *valor;
        bool passes;
    } cases[] = {{"platform", "16", true}, {"platform", "17", true}, {"platform", "1", false},
                 {"prodvers", "0", true},  {"prodvers", "4", true},  {"prodvers", "12", false},
                 {"prodvers", "2", false}, {"proto", "1", false},    {"adv", "3", true}};
    for (const auto& oneCase : cases) {
        TItemXML item("Property");
        item.AddStr(oneCase.nombre, oneCase.valor, true);
        EXPECT_EQ(VerificaPlataform(item), oneCase.passes) << oneCase.nombre << oneCase.valor;
    }
}

}  // namespace
