/*
 * Tests the live tracking protocol in two stages. TrackingReply and DropOld first get text and
 * records made by hand, with no connection. The Tracking fixture then starts services.py on a free
 * port, points the Live host at it, and connects, polls and downloads through the protocol
 * classes. Tell makes the same server expire its session, go down or change its senders, so its
 * state has to be set before the call under test.
 */
#include "WithServices.h"
#include "devices/TTracksDisp.h"
#include "net/TInternetZKV.h"
#include "online/tracking/TProtocolo_VTR_Broadcast.h"
#include "tracks/TVolGPS.h"

using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;

namespace {

// ---- What replies mean

constexpr char kPlace[] = "B00000000000400000000N4150000E0020000000500";  // 41.5, 2.0, 500 m

// An A field names the mobile for what follows, until the next A: the place goes to ana, the last
// record to pau. In kPlace the digits after N, 4150000, are 41.50000 degrees, those after E,
// 00200000, are 2.00000, and the last five are the altitude.
TEST(TrackingReply, GivesEachPositionAndAttributeToTheMobileNamedBefore) {
    const std::string text = std::string("STATUS=OK&M-&Aana\r\n") + kPlace +
                             "\r\nX904=Ana&Cana@x.org&Apau&Mhola&D01 0010&U2&G20&F400000060";
    const TrackingReply reply = TrackingReply::Read(text, "Brod");
    ASSERT_THAT(reply.records, SizeIs(5));
    const TDatosGPSActual &place = *reply.records[1], &name = *reply.records[2], &message = *reply.records[4];
    EXPECT_STREQ(place.Id_Movil, "ana");
    EXPECT_STREQ(place.Protocolo, "Brod");
    EXPECT_NEAR(place.Coord.Lat(), 41.5, 1e-4);
    EXPECT_NEAR(place.Coord.Lon(), 2, 1e-3);
    EXPECT_EQ(place.Coord.alt, 500);
    // Times in a reply count from kTrackingEpoch, those of a record from 1970. serverTime below
    // stays as it was sent, 60 seconds after this fix.
    EXPECT_EQ(place.Hora.Segs1970(), 400000000 + kTrackingEpoch);
    EXPECT_TRUE(place.Es_Posicion);
    EXPECT_FALSE(name.Es_Posicion);
    EXPECT_STREQ(name.Atributos, "PRMLP:X904=Ana");
    EXPECT_STREQ(Parsea_Atributos_VTR(reply.records[3]->Atributos.View(), true).value, "ana@x.org");
    EXPECT_STREQ(message.Id_Movil, "pau");
    EXPECT_STREQ(message.Mensaje, "Puerta 16");
    EXPECT_EQ(reply.users, 2);
    EXPECT_EQ(reply.period, 20u);
    EXPECT_EQ(reply.serverTime, 400000060u);
}

TEST(TrackingReply, PassesOverWhatIsDamaged) {
    const std::string place = kPlace;
    const auto with = [&](size_t at, const std::string& part) {
        return std::string(place).replace(at, part.size(), part);
    };
    // Counted from 0, N stands at 21 and E at 29, so these put a wrong letter there, a latitude of
    // 99 or a longitude of 199. A place cut to 40 characters is refused, while 41, with three of
    // the five altitude digits, still counts.
    for (const std::string& damaged :
         {place.substr(0, 40), with(21, "X"), with(29, "N"), with(22, "9900000"), with(30, "19900000"),
          std::string("B"), std::string("D"), std::string("?")})
        EXPECT_THAT(TrackingReply::Read("STATUS=OK&" + damaged + "&F1", "").records, SizeIs(0)) << damaged;
    EXPECT_THAT(TrackingReply::Read("STATUS=OK&" + place.substr(0, 41) + "&F1", "").records, SizeIs(1));
    EXPECT_FALSE(TrackingReply::Read("STATUS=OK&" + place, "").serverTime);
}

TEST(Broadcast, DropsWhatIsOldButNewsOfWhoIsStillThere) {
    const TTempsUTC fresh(2026, 12, 1, 12, 0, 0), old(2026, 12, 1, 10, 0, 0), oldest(2026, 12, 1, 11, 0, 0);
    const auto fixes = [&](std::initializer_list<std::tuple<const char*, const char*, TTempsUTC>> list) {
        TVecDatosGPSActual all;
        for (const auto& [id, message, time] : list) {
            TDatosGPSActual& fix = all.Ultimo();
            fix.Id_Movil = id, fix.Mensaje = message, fix.Hora = time;
            // A new vector is taken to hold one element already: each round fills the last and
            // appends a blank for the next, and EliminaUltim removes the blank left over. release
            // hands the element over to the vector.
            all.Anyade(std::make_unique<TDatosGPSActual>().release());
        }
        all.EliminaUltim();
        TProtocolo_VTR_Broadcast::DropOld(all, oldest);
        std::vector<std::string> left;
        for (const TDatosGPSActual& fix : all)
            left.push_back(std::string(fix.Id_Movil) + ":" + fix.Mensaje.c_str());
        return left;
    };
    // The limit is 11:00. Ana has a fix from 12:00, so her old message stays while one of her
    // empty records goes; pau, with nothing newer than 10:00, goes entirely.
    EXPECT_THAT(fixes({{"ana", "old", old}, {"ana", "", old}, {"pau", "old", old}, {"ana", "", fresh}}),
                ElementsAre("ana:", "ana:old"));
    EXPECT_THAT(fixes({{"ana", "1", old}, {"pau", "2", old}}), ElementsAre("ana:1"));
}

// ---- With a server

class Tracking : public WithServices {
protected:
    void SetUp() override {
        WithServices::SetUp();
        ASSERT_TRUE(server.Ready());
        SetHost("Live", address);
        Config->GPRS.GPRS_Sending_Timing = 0;
    }

    bool Connect() { return channel.ConectaP(monitor, port, version, ORDER_Live, true, error); }
    bool Poll() { return channel.Pregunta_Datos_Actual(fixes, port, false, error, monitor); }
    std::string Tell(const char* what) {
        DString reply, why;
        TInternetZKV().DescargaHTTP_ZKV_Str((address + "/test/" + what).c_str(), reply, why);
        return reply.c_str();
    }

    // Members are built in this order, and both address and server need the number.
    const int number = FreePort();
    const std::string address = "http://127.0.0.1:" + std::to_string(number);
    ServerProcess server{{"/usr/bin/python3", TEST_FIXTURES "/services.py", std::to_string(number)}, number};
    TProtocolo_VTR_Broadcast channel;
    TMonitorProc stop;
    TEventoGPSMonitor monitor{.Proc = &stop};
    TPuertoCom port;
    TDatosVersionGPS version;
    TVecDatosGPSActual fixes;
    TErrorPr error;
};

TEST_F(Tracking, FollowsAChannelThroughAnExpiredSessionAndABreak) {
    channel.Set_Canal("La cursa & més");
    ASSERT_TRUE(Connect()) << error.message.c_str();
    ASSERT_TRUE(Poll()) << error.message.c_str();
    std::set<std::string> senders;
    for (const TDatosGPSActual& fix : fixes) senders.insert(fix.Id_Movil.c_str());
    EXPECT_THAT(senders, SizeIs(3));
    // A whole day has 24 * 360 points in the download test below, so an hour of three senders is
    // about 1080, and 900 leaves some room.
    EXPECT_GT(fixes.Numero(), 3 * 300);  // the last hour
    EXPECT_EQ(channel.ConnectedUsers(), 3);
    EXPECT_THAT(Tell("seen"), AllOf(HasSubstr("getbroad.php"), HasSubstr("X611=La cursa & m")));

    Tell("expire");
    Config->GPRS.GPRS_Last_Time = 0;
    // The test does not call Connect again, so Poll itself has to get over the lost session.
    EXPECT_TRUE(Poll()) << error.message.c_str();
    Tell("down");
    EXPECT_FALSE(Poll());
    EXPECT_TRUE(error.serious);  // so the port goes on trying
    Tell("up");
    EXPECT_TRUE(Poll()) << error.message.c_str();

    const std::string log = Lee(appdata / "varnogps.log") + Lee(appdata / "regInterMLP.log");
    EXPECT_THAT(log, AllOf(HasSubstr("sid=***"), Not(HasSubstr("SID"))));
}

TEST_F(Tracking, AStopEndsTheWaitForNews) {
    ASSERT_TRUE(Connect() && Poll());
    Tell("senders?n=0");
    std::thread user([this] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        stop.Cancelar();
    });
    // An ASSERT here could leave before the join, and destroying a thread that was not joined ends
    // the program.
    EXPECT_FALSE(Poll());
    user.join();
    EXPECT_STREQ(error.message, "Error orden STOP");
}

TEST_F(Tracking, ListsAndDownloadsTheTracksOfAnAccount) {
    TProtocolo_VTR account;
    TVectorTracksDisp list;
    account.Obten_Lista_Tracks_Disponibles(port, list);
    // Three senders on each of seven days: index 4 = 3 + 1 is the second sender of the second day,
    // called sender1 as they count from 0.
    ASSERT_EQ(list.Numero(), 7 * 3);
    EXPECT_THAT(std::string(list[4].Nombre), HasSubstr(" -- sender1 x@example.org"));
    VectorP<TVolGPS> tracks;
    tracks.Anyade(std::make_unique<TVolGPS>().release());
    account.Bajar_Track(monitor, tracks, port, false, list[4].Numero);  // yesterday's of the second one
    ASSERT_EQ(tracks.Numero(), 1);
    EXPECT_EQ(tracks[0].NumeroPuntos(), 24 * 360);

    Tell("senders?n=0");
    EXPECT_THROW(account.Bajar_Track(monitor, tracks, port, false, 0), TErrorPr);
}

TEST_F(Tracking, AHostThatLeadsNowhereAndARefusedLoginAreFinal) {
    // Names under .invalid are reserved and never resolve. Unlike the break of a running channel
    // above, this leaves serious false, so it is not taken for something that passes with time.
    SetHost("Live", "live.varnogps.invalid");
    EXPECT_FALSE(Connect());
    EXPECT_FALSE(error.serious);
    EXPECT_THAT(std::string(error.message), HasSubstr("[Hosts] Live"));
    SetHost("Live", address);
    Config->GPRS.GPRS_User_Name = "nobody";
    EXPECT_FALSE(TProtocolo_VTR().ConectaP(monitor, port, version, ORDER_Live, true, error));
    EXPECT_FALSE(error.serious);
    EXPECT_STREQ(error.message, "405 EL CLIENTE NO ESTA EN LA BASE DE DATOS");
}

}  // namespace
