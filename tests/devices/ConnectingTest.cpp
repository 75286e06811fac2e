// Ports, the list of protocols, the searches, and jobs that fail.
#include "devices/WithReceivers.h"
#include "devices/ports/TListaPuertosCOMM.h"
#include "mapindex/host/TListaMapasPlugIn.h"

namespace {

using Connecting = WithReceivers;

TEST_F(Connecting, PortsAreListedWithTheUsbLinkLast) {
    // The colon separates two ports, numbered 0 and 1. After the last comes the USB link, and
    // after that the count begins again at 0.
    setenv("VARNOGPS_PORTS", "/a:/b", 1);
    Config->Com.DescripcionPuerto = "/chosen";
    ListaPuertosCOM->Recalcula();
    EXPECT_EQ(ListaPuertosCOM->Puerto_Siguiente(1), PORT_USB);
    EXPECT_EQ(ListaPuertosCOM->Puerto_Siguiente(PORT_USB), 0);
    // Port 7 isn't in the list, so a search starts at 0, but its name is still the configured
    // path. GetStrPort appends, which is why both names end up in one string.
    EXPECT_EQ(ListaPuertosCOM->Puerto_Inicial(7), 0);
    DString paths;
    ListaPuertosCOM->GetStrPort(1, paths), ListaPuertosCOM->GetStrPort(7, paths);
    EXPECT_STREQ(paths, "/b/chosen");
}

TEST_F(Connecting, AFailureNamesThePortAndTheReason) {
    Plug("/dev/no-such-gps", "Garmin");
    EXPECT_FALSE(GetTracks());
    EXPECT_EQ(Said(), "The port /dev/no-such-gps cannot be opened (No such file or directory)");

    PseudoTerminal cable;
    Plug(cable.Path(), "Garmin");
    // The port is opened here first, so the download finds it busy.
    TRscombase holder;
    ASSERT_TRUE(holder.Init(0, 4800, false));
    EXPECT_FALSE(GetTracks());
    EXPECT_THAT(Said(), HasSubstr(cable.Path() + " cannot be opened (Device or resource busy)"));

    // Without any port, the advice depends on whether he has picked one: at first it is only that
    // nothing answers, and once the choice is saved the port is named.
    Plug("", "Auto-Detect");
    EXPECT_FALSE(GetTracks());
    EXPECT_THAT(Said(), HasSubstr("No device answers yet"));
    Config->puertos[0].Guarda(0);  // now he has chosen it
    EXPECT_FALSE(GetTracks());
    EXPECT_THAT(Said(), HasSubstr("COM1 cannot be opened"));

    Plug("", "NMEA", PORT_USB);
    // Sending waypoints fails on the USB link alone. A download of tracks fails earlier, because
    // this protocol has none over any link, and that reason comes first.
    EXPECT_FALSE(Protocolo.Enviar_Balizas(places));
    EXPECT_THAT(Said(), HasSubstr("does not admit USB"));
    EXPECT_FALSE(GetTracks());
    EXPECT_EQ(Said(), "The protocol NMEA cannot do this.");
}

TEST_F(Connecting, TheSearchFindsEachKindAtItsSpeedOnTheSecondPort) {
    const struct {
        const char* protocol;
        Talker device;
    } cases[] = {{"NMEA", {115200, NmeaSecond}}, {"Sirf", {19200, SirfSecond}}};
    for (const auto& [protocol, device] : cases) {
        PseudoTerminal silent;
        StandIn<Talker> receiver(device);
        // Both the first port and the configured protocol are wrong, so the search has to get past
        // a silent line and change the protocol.
        Plug(silent.Path() + ":" + receiver.Path(), "Magellan");
        reading = true, resumptions = 0;
        DString text;
        ASSERT_TRUE(Protocolo.AutodetectAndSave(0, text)) << text.c_str();
        EXPECT_EQ(text.c_str(), "A GPS has been found: " + std::string(protocol) + ", " + receiver.Path());
        EXPECT_STREQ(Config->puertos[0].protocolName, protocol);
        EXPECT_EQ(Config->puertos[0].velocidad, device.baud);
        // The search tries several speeds and ports, yet live reading is resumed once.
        EXPECT_EQ(resumptions, 1);
        // What was saved must be enough to connect without another search.
        EXPECT_TRUE(Protocolo.Activa_TiempoReal(0)) << Said();
    }
}

TEST_F(Connecting, AutoDetectFindsEachLiveProtocol) {
    const auto expect = [](const std::string& path, const char* name) {
        Plug(path, "Auto-Detect");
        Live live;
        ASSERT_TRUE(live.Connect() && live.Poll()) << name << live.error.message.c_str();
        EXPECT_STREQ(live.version.protocol, name);
        EXPECT_NEAR(live.Fix().Coord.Lat(), 41, 0.1);
    };
    for (const int baud : {4800, 9600, 38400, 115200})
        expect(StandIn<Talker>({baud, NmeaSecond}).Path(), "NMEA");
    expect(StandIn<Talker>({57600, SirfSecond}).Path(), "Sirf");
    expect(StandIn<Garmin>().Path(), "Garmin");
}

TEST_F(Connecting, AJobGoesOnPastCandidatesAndPortsThatDontAnswer) {
    StandIn<Magellan> unit;
    Plug("/dev/no-such-gps:" + unit.Path(), "Auto-Detect", PORT_Automatic);
    TDatosVersionGPS version;
    ASSERT_TRUE(Protocolo.Pregunta_Version(version)) << Said();
    EXPECT_STREQ(version.protocol, "Magellan");
    EXPECT_STREQ(version.version, "4.02 Stand-in");
    // The port that answered is remembered, so it is number 1 and not the one that failed to open.
    EXPECT_EQ(Config->puertos[0].firstPort, 1);
}

TEST_F(Connecting, ASearchThatFindsNothingTellsWhichPortItCouldNotOpen) {
    // One port opens but stays silent, the other is held by someone else. Only the second has a
    // reason worth telling, and it must survive the search through the first.
    PseudoTerminal silent, cable;
    Plug(silent.Path() + ":" + cable.Path(), "Auto-Detect", PORT_Automatic);
    TRscombase holder;
    ASSERT_TRUE(holder.Init(1, 4800, false));
    const std::string reason = cable.Path() + " cannot be opened (Device or resource busy)";
    Live live;
    EXPECT_FALSE(live.Connect());
    EXPECT_THAT(live.error.message.c_str(), HasSubstr(reason));
    DString text;
    EXPECT_FALSE(Protocolo.AutodetectAndSave(0, text));
    EXPECT_THAT(text.c_str(), HasSubstr(reason));
}

TEST_F(Connecting, ACancelEndsTheWaitOfEveryProtocol) {
    for (int i = 0; i < LProtocolos->Numero(); i++) {
        TProtocolo& protocol = (*LProtocolos)[i];
        // Protocols that aren't public or can't download tracks have no such wait to cancel.
        if (!protocol.Admites_Bajar_Track() || !protocol.Publico()) continue;
        PseudoTerminal silent;
        Plug(silent.Path(), protocol.NomProtocolo);
        TMonitorProc progress;
        // The thread is declared after progress and so is joined before progress is destroyed.
        const std::jthread user([&] { Line::Rest(100), progress.Cancelar(); });
        int number = TRACK_All;
        EXPECT_FALSE(Protocolo.Bajar_Track(tracks, true, number, &progress));
        // A cancel is the user's own wish, so it ends the job without a message.
        EXPECT_THAT(messages, IsEmpty()) << protocol.NomProtocolo.c_str();
    }
}

TEST_F(Connecting, APulledCableIsOneClearErrorAndTheNextJobWorks) {
    for (const char* protocol : {"NMEA", "Auto-Detect", "Sirf", "APRS"}) {
        StandIn<Talker> receiver;
        Plug(receiver.Path(), protocol);
        const std::jthread user([&] { Line::Rest(400), receiver.Unplug(); });
        messages.clear();
        EXPECT_FALSE(Protocolo.Activa_TiempoReal(0));
        // ElementsAre with one matcher demands exactly one message, and it has to name the port.
        EXPECT_THAT(messages, ElementsAre(HasSubstr(receiver.Path()))) << protocol;
    }
    StandIn<Talker> receiver({4800, NmeaSecond});
    Plug(receiver.Path(), "NMEA");
    EXPECT_TRUE(Protocolo.Activa_TiempoReal(0));
}

TEST_F(Connecting, APlugInsProtocolFollowsTheBuiltInOnesOnceAndWorks) {
    ASSERT_GE(ListaMapasPlugIn->Registra_DLL(DEVICE_PLUGIN, error), 0) << error.c_str();
    LProtocolos->Aynade_Protocolos_PlugIns();
    LProtocolos->Init();
    const int count = LProtocolos->Numero();
    // A second Init must not add the plug-in's protocol again.
    LProtocolos->Init();
    EXPECT_EQ(LProtocolos->Numero(), count);
    // The configured name is "Garmin", so the search takes no notice of case.
    EXPECT_EQ(TConfigPuerto::FindProtocol("garmin"), 1);
    EXPECT_EQ(LProtocolos->BuscaNom("Sample logger"), 18);

    StandIn<Talker> logger({9600, [](int) { return "version=Logger 2\n"; }});
    Plug(logger.Path(), "Sample logger");
    ASSERT_TRUE(GetTracks()) << Said();
    // The plug-in gives the first time in seconds, 1685620800, and the second as text. Both must
    // come out in the same form, and the 3600 seconds of the second as an hour.
    EXPECT_THAT(offered, ElementsAre("2023-06-01 12:00:00", "2023-06-02 09:30:00     01:00:00"));
    EXPECT_EQ(tracks[0].NumeroPuntos(), 2);
    EXPECT_THAT(tracks[0].modelo_gps.c_str(), HasSubstr("Logger 2"));
    ASSERT_TRUE(Protocolo.Bajar_Ruta(routes));
    // The plug-in hands over four points, two under the name A and two under B, and each name
    // becomes a route.
    ASSERT_EQ(routes.Numero(), 2);
    EXPECT_EQ(routes[1].Numero(), 2);
    EXPECT_TRUE(Protocolo.Enviar_Balizas(places));
    // The plug-in sends the bare names one after another, so nothing stands between them.
    EXPECT_THAT(logger.Now().heard, HasSubstr("HOMELAKEPEAK"));
    // The plug-in says that it can delete tracks but carries out nothing for it, so the general
    // message is all that can be told.
    EXPECT_FALSE(Protocolo.Borra_Track());  // without a reason
    EXPECT_EQ(Said(), "Communication with the device has failed.");
    ListaMapasPlugIn->Cierra();
}

}  // namespace
