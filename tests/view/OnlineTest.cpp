/*
 * Drives the online commands through a view with a map and checks what they say and what they
 * leave behind. A typical test writes host names or account data into the global Config, runs a
 * command, and then reads the collected messages, the state of a button or the fleet of mobiles.
 * The live channel is tried against a small server started on this machine, whose port has to be
 * in the settings before the command runs. The friends are merged from news built by hand, so
 * sorting, following and appointments need no server.
 */
#include "WithMovingMap.h"
#include "devices/TListaProtocolos.h"
#include "elements/fields/Fields.h"
#include "online/friends/TFriends.h"
#include "online/friends/TManagerCita.h"
#include "support/TestServer.h"
#include "view/options/RowNumbers.h"
#include "view/options/TCampoConfigRaro.h"

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class Online : public WithMovingMap {
protected:
    static void SetHost(const char* key, const std::string& value) {
        Config->SetValorStr("Hosts", key, value.c_str());
    }
};

TEST_F(Online, WithoutServersEachCommandNamesTheMissingSettingAtOnce) {
    Show<TVolGPS>(SavedTrack("a.gpx"));
    const std::tuple<int, const char*, const char*> cases[] = {
        {CMD_SignInToMyDruvel, "", "[Hosts] Web"},
        {CMD_ForgottenPassword, "", "[Hosts] Web"},
        {CMD_ShareTrack, "", "[Hosts] Web"},
        {CMD_WeatherHere, "", "[Hosts] Weather"},
        {CMD_LiveChannels, "", "[Hosts] Hal"},
        {CMD_LiveChannels, "race", "[Hosts] Live"},
        {CMD_ConnectWithFriends, "", "[GPRS] GPRS_Friends_Sending_Host__"},
        {CMD_JoinFriendsService, "", "[GPRS] GPRS_Friends_Sending_Host__"},
    };
    // The list is emptied before every command, and ElementsAre with one matcher allows exactly
    // one message, so a second complaint fails as surely as none. The trace adds the command's
    // number to a failure.
    for (const auto& [command, param, setting] : cases) {
        SCOPED_TRACE(command);
        messages.clear();
        Run(command, param);
        EXPECT_THAT(messages, ElementsAre(HasSubstr(setting)));
    }
    // With the host filled in, the same command gets past its first check and stops at the next
    // missing setting.
    SetHost("Weather", "http://127.0.0.1:9");
    messages.clear();
    Run(CMD_WeatherHere);
    EXPECT_THAT(messages, ElementsAre(HasSubstr("[Hosts] WeatherKey")));
}

TEST_F(Online, TheOptionsTellWhoIsLoggedIn) {
    const TCampoConfigRaro row(ROW_FriendsAccount, 0, "Friends", CAMPO_None, view.get());
    DString who;
    EXPECT_FALSE(row.GetLoginCredentials("Amigos", who));
    Config->GPRS.GPRS_Sending_Email = "anna@example.org";
    Config->GPRS.GPRS_Sending_Config_Ok = true;
    // The account counts as logged in once the address is there and the flag is set; only then can
    // the row be deleted, too.
    EXPECT_TRUE(row.GetLoginCredentials("Amigos", who) && row.EsDeletable());
    EXPECT_STREQ(who, "anna@example.org");
}

TEST_F(Online, AChannelShowsItsSendersAndLeavesTheSettingsAsTheyWere) {
    // The port is picked first because both the server's arguments and the host setting need the
    // same number.
    const int port = FreePort();
    ServerProcess server{
        {"/usr/bin/python3", TEST_FIXTURES "/../../online/fixtures/services.py", std::to_string(port)}, port};
    ASSERT_TRUE(server.Ready());
    SetHost("Live", "http://127.0.0.1:" + std::to_string(port));
    // A value that differs from the 0 expected during the channel, so that putting it back can be
    // seen at the end.
    Config->TiempoReal.CambioMapa_MovingMap = 2;
    LProtocolos->Init();
    Run(CMD_LiveChannels, "race");
    const auto tracked = [&] {
        int count = 0;
        // The track is tested for null before its points are counted; the bool then adds 0 or 1.
        for (TDatosMovilMovingMap& mobile : Fleet())
            count += mobile.Track_Grabacion && mobile.Track_Grabacion->NumeroPuntos() > 300;
        return count;
    };
    // Positions arrive while the loop handles the timer message and the posted work. It ends as
    // soon as three tracks are long enough, or after 200 rounds with 50 ms of sleep in each, about
    // ten seconds.
    for (int i = 0; i < 200 && tracked() < 3; i++, std::this_thread::sleep_for(std::chrono::milliseconds(50)))
        MsgTiempoReal(*view, LIVE_Position, PORT_Friends), RunPosted();
    EXPECT_EQ(tracked(), 3);
    EXPECT_TRUE(view->Obten_Estado_Boton_2(CMD_LiveChannels).checked);
    EXPECT_FALSE(view->Obten_Estado_Boton_2(CMD_ConnectWithFriends).checked);
    Run(CMD_ConnectWithFriends);  // there is no server for it
    EXPECT_TRUE(Fleet().EsActivoAmigos());
    EXPECT_EQ(Config->TiempoReal.Animacion_Retardada.ReadValT().segs, 120);
    EXPECT_EQ(int(Config->TiempoReal.CambioMapa_MovingMap), 0);

    // Without a parameter the command closes the running channel, and both settings return to
    // their values from before: a delay of 0 and map change 2.
    Run(CMD_LiveChannels);  // ends it
    EXPECT_FALSE(Fleet().EsActivoAmigos());
    EXPECT_EQ(Config->TiempoReal.Animacion_Retardada.ReadValT().segs, 0);
    EXPECT_EQ(int(Config->TiempoReal.CambioMapa_MovingMap), 2);
}

TEST_F(Online, FriendsStayAsTheUserHasSortedThemAndTheViewFollowsOne) {
    TFriends& friends = TFriends::Of(*document);
    friends.Set_vFriend_MessageLoadingFriends();
    FriendsNews news;
    // The first round finds no list and creates it, the second appends to it. Pau is nearer (10
    // against 20) and comes first, so only sorting by name puts Eva on top.
    for (const auto& [id, name, distance] : {std::tuple(1, "Pau", 10), std::tuple(2, "Eva", 20)})
        (news.friends ? *news.friends : news.friends.emplace())
            .push_back({.id = id,
                        .telephone = name,
                        .name = name,
                        .hisMode = SHARE_On,
                        .distance = distance,
                        .position = At({1000.0 * id, 0}),
                        .positionTime = double(std::time(nullptr))});
    friends.Merge(std::move(news), false);
    // The reference is taken before the sort and used until the end; for it to mean Eva
    // throughout, sorting must leave the entry at its address.
    TFriend& eva = *friends.BuscaFriendMID(2);
    const DString byName = DString() << int(CAMPO_ShownName);
    view->Ejecuta_Comanda_Obj(CMD_SortBy, &eva, false, byName);
    friends.SortBy_Config();  // as after every reply
    EXPECT_STREQ(friends.Friends()[0].nombre, "Eva");
    view->SetObjetoSeleccionado(&friends, -1, true);
    EXPECT_TRUE(view->Obten_Estado_Boton_2(CMD_SortBy, byName).checked);

    Show<TVolGPS>(SavedTrack("a.gpx"));
    view->Ejecuta_Comanda_Obj(CMD_AnchorHere, &eva);
    EXPECT_EQ(document->cameraAnchor, &eva);

    TBalizas* const file = new TBalizas(nullptr);
    AddWaypoint(*file, "Hut", 2, 41);
    Save(file, docs / "places.wpt");
    // The order of the two selections matters: the waypoint is chosen first and the friend after
    // it, yet the appointment must still take the waypoint as its place.
    view->SetObjetoSeleccionado(&Show<TBalizas>((docs / "places.wpt").c_str())[0], -1, true);
    view->SetObjetoSeleccionado(&eva, -1, true);  // as her menu does
    view->Ejecuta_Comanda_Obj(CMD_SendAppointment, &eva);
    EXPECT_STREQ(TManagerCita::GetGlobalManagerCita().place.city, "Hut");

    messages.clear();
    view->Ejecuta_Comanda_Obj(CMD_NavigateToFriend, &eva);
    EXPECT_THAT(messages, ElementsAre(HasSubstr("Find the GPS")));
}

}  // namespace
