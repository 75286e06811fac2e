/*
 * Follows friends into an open document: as mobiles of the fleet, as pictures, as guests of an
 * appointment and as a drawn chat. The tests work on the TFriends that belongs to the document.
 * The first one runs the service as a process of its own and takes its fixes through the fleet, so
 * positions travel the whole way in both directions. The others put records or messages straight
 * into the model with Merge() and then look at what is made of them.
 */
#include <gmock/gmock.h>

#include "../document/WithDocument.h"
#include "base/Platform.h"
#include "drawing/IDC.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "drawing/text/TFontRender.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "net/TInternetZKV.h"
#include "online/friends/FriendFields.h"
#include "online/friends/TFriendChat.h"
#include "online/friends/TFriends.h"
#include "online/friends/TManagerCita.h"
#include "online/friends/TProtocolo_cPosServer.h"
#include "support/TestServer.h"

namespace {

class FriendsOnMap : public WithDocument {
protected:
    void SetUp() override {
        WithDocument::SetUp();
        friends().Set_vFriend_MessageLoadingFriends();
    }
    TFriends& friends() { return TFriends::Of(*document); }
    TFriend& Add(FriendRecord record) {
        // Copied out first, because the record is moved into the news before the friend is looked
        // up by this id.
        const int id = record.id;
        FriendsNews news;
        for (TFriend& known : friends().Friends())
            news.friends.emplace().push_back({.id = known.id, .name = known.nombre.c_str()});
        (news.friends ? *news.friends : news.friends.emplace()).push_back(std::move(record));
        friends().Merge(std::move(news), false);
        return *friends().BuscaFriendMID(id);
    }
};

TEST_F(FriendsOnMap, TheFleetShowsWhomTheServiceNames) {
    const int port = FreePort();
    const std::string address = "http://127.0.0.1:" + std::to_string(port);
    const ServerProcess server({"/usr/bin/python3", TEST_FIXTURES "/friends.py", std::to_string(port)}, port);
    // Asks one of the service's test pages, which act for the other user or tell what the service
    // has received. It goes past the friends' protocol and returns the page's text.
    const auto tell = [&](const char* what) {
        DString reply;
        EXPECT_TRUE(TInternetZKV().DescargaHTTP_ZKV_Str((address + "/test/" + what).c_str(), reply, error));
        return std::string(reply.c_str());
    };
    tell("user?tel=eva@example.org&name=Eva");
    Config->GPRS.GPRS_Friends_Sending_Host__ = address.c_str();
    Config->GPRS.GPRS_Sending_Email = "ana@example.org";
    Config->GPRS.GPRS_Sending_Timing = 1;
    int number = 0;
    // Eva was made by a test page, but Ana registers through the client's own protocol. Only then
    // are the two made friends.
    ASSERT_TRUE(TProtocolo_cPosServer::Get().wRegister("ana@example.org", error, number, nullptr))
        << error.c_str();
    tell("friends?a=eva@example.org&b=ana@example.org");
    tell("move?tel=eva@example.org&pos=2.5,41.7,800");

    Config->puertos[PORT_Friends].protocolName = TProtocolo_cPosServer::kName;
    TControlFlota& fleet = document->Flota();
    fleet.Activa_Puerto(PORT_Friends, nullptr);
    // Waits for a condition while taking the fleet's fixes, since nothing else does so here. 500
    // rounds of 20 ms give it at least 10 seconds, and the condition is tried once more at the
    // end, so a success in the last round counts.
    const auto until = [&](const auto& done) {
        for (int i = 0; i < 500 && !done(); i++) {
            Sleep(20);
            bool changed = false;
            fleet.TakeFixes(PORT_Friends, changed);
        }
        return done();
    };
    // Looked up anew at each use, because the mobile doesn't exist before the first fixes and is
    // gone after the disconnection. A mobile of another type gives null too.
    const auto mobile = [&] {
        return dynamic_cast<TDatosMovilMovingMapFriend*>(fleet.Busca_Movil_Id("eva@example.org"));
    };
    // Waiting for the recorded track as well matters: the lines below use it without a check.
    ASSERT_TRUE(until([&] { return mobile() && mobile()->Track_Grabacion; }));
    TFriend& eva = *mobile()->person;
    EXPECT_EQ(eva.Mobile(), mobile());
    EXPECT_EQ(Names(eva).find("TrkAmigo- eva@example.org"), 0u);
    EXPECT_EQ(fleet.GetEstadoFriends(nullptr), 5);

    for (const char* place :
         {"move?tel=eva@example.org&pos=2.51,41.7,810", "move?tel=eva@example.org&pos=2.52,41.7,820"}) {
        Sleep(1100);  // the service knows whole seconds
        tell(place);
    }
    // Three points are the position told before the fleet was connected and the two moves of the
    // loop.
    EXPECT_TRUE(until([&] { return mobile()->Track_Grabacion->NumeroPuntos() >= 3; }));

    fleet.Activate(PORT_All, nullptr);
    TDatosGPSActual own;
    own.Valido = true;
    // A real fix and then a simulated one, told apart by their latitudes: 41.4 may reach the
    // service, 41.5 may not. The pause gives them different seconds.
    for (const bool simulated : {false, true}) {
        bool repaint = false, changed = false;
        own.Simulado = simulated;
        own.Coord = Place(2.1, simulated ? 41.5 : 41.4);
        own.Hora.Set_Ahora();
        fleet.AnyadePuntos(PORT_Gps, own, repaint, changed);
        Sleep(1100);
    }
    EXPECT_TRUE(
        until([&] { return tell("seen").find("MyPosition 2.100000,41.400000") != std::string::npos; }));
    // Looked at only after the real position has arrived. Before that, the absence of the
    // simulated one would prove nothing.
    EXPECT_EQ(tell("seen").find("41.500000"), std::string::npos);

    fleet.Desactivate(PORT_Friends);
    friends().Desconectado();
    EXPECT_EQ(mobile(), nullptr);
    EXPECT_FALSE(friends().IsShown());
}

TEST_F(FriendsOnMap, AFaceIsDownloadedAndABadOneGivesWayToThePlainOne) {
    TDibIGformat picture;
    picture.Crea(60, 40, 24);
    picture.SetAllPixels(TColoresIG::Yellow);
    ASSERT_TRUE(picture.Guarda((raiz / "face.png").c_str(), error));
    const std::string face = Lee(raiz / "face.png");
    // Each address but /face.png gets the first half of the same PNG, so /cut.png and /cut differ
    // only in having an extension.
    HttpServer server([&](const HttpRequest& r) {
        return r.target == "/face.png" ? HttpReply{face} : HttpReply{face.substr(0, face.size() / 2)};
    });
    const struct {
        const char* name;
        bool own;
    } cases[] = {{"/face.png", true}, {"/cut.png", false}, {"/cut", false}};
    int id = 0;
    for (const auto& c : cases) {
        const auto plain = friends().GetDibStatus0();
        // The count is taken before the picture is asked for, so a notice that comes at once isn't
        // missed. The wait below ends when the count changes, or after 300 rounds of 10 ms, about
        // 3 seconds.
        const int before = root.notices;
        // A new id each time gives a new friend, who has no picture from the case before.
        TFriend& person = Add({.id = ++id, .name = "Eva", .icon = server.Url(c.name).c_str()});
        person.GetDibCara(false);  // asks for it
        for (int i = 0; i < 300 && root.notices == before; i++) Sleep(10);
        EXPECT_EQ(person.GetDibCara(false) != plain, c.own) << c.name;
        int cell = 0;
        TStringNomFitx file;
        const TDibIG* const icon = person.GetIcon(cell, file);
        ASSERT_NE(icon, nullptr);
        EXPECT_EQ(icon->GetPixel(icon->Width() / 2, icon->Width() / 2).color == TColoresIG::Yellow.color,
                  c.own);
    }
    // One request for each case: a picture that turned out bad isn't asked for again by the later
    // calls of GetDibCara() and GetIcon().
    EXPECT_EQ(server.Requests().size(), std::size(cases));
}

TEST_F(FriendsOnMap, AnAppointmentTellsEachWhoIsInvited) {
    Add({.id = 12, .name = "Eva"});
    Add({.id = 34, .name = "Pau"});
    TManagerCita& meeting = TManagerCita::GetGlobalManagerCita();
    meeting.Reset(*document, friends().BuscaFriendMID(12));
    TCampos fields;
    meeting.Obten_Campos_Props(fields);
    // Field 1 is the row of Eva, the guest given to Reset(), and field 2 the row that offers those
    // who can still be invited. Only Pau is offered, and choosing him there invites him.
    ASSERT_EQ(fields.Numero(), 6);
    EXPECT_FALSE(meeting.PropiedadDeleteable(fields[1].campo));  // the only one
    VectorP<TValCampo> others;
    ASSERT_TRUE(meeting.Get_Lista_Campo(nullptr, fields[2].campo, others));
    ASSERT_EQ(others.Numero(), 1);
    ASSERT_TRUE(meeting.Modifica_Campo_Global2(fields[2].campo, others[0], error));
    EXPECT_EQ(meeting.Invited().size(), 2u);
    EXPECT_TRUE(meeting.PropiedadDeleteable(fields[1].campo));
    // Emptied so that the count is that of the next call alone. It stays 6 because Pau's row
    // replaces the one that offered him.
    fields.Vacia();
    meeting.Obten_Campos_Props(fields);
    EXPECT_EQ(fields.Numero(), 6);  // nobody is left to be invited

    // The date is given as midnight. Only its day may be taken over, so the text of the time must
    // be the same before and after.
    TValCampo time, date(TTempsUTC(2012, 5, 2, 0, 0, 0).Segs1970(), "2-5-2012", nullptr);
    TParamsRetValCampo how;
    meeting.Retorna_Val_Campo_Global2(FieldNumberOf(FF_Time), time, how);
    const DString before = time.texto;
    ASSERT_TRUE(meeting.Modifica_Campo_Global2(FieldNumberOf(FF_Date), date, error));
    meeting.Retorna_Val_Campo_Global2(FieldNumberOf(FF_Time), time, how);
    EXPECT_EQ(time.texto, before);

    // An appointment needs a place: the same one is refused without a position and accepted once
    // it has one.
    EXPECT_FALSE(meeting.Valida(error));
    meeting.place.position = Place(2.16871667, 41.3909333);
    EXPECT_TRUE(meeting.Valida(error));
    meeting.time = TTempsUTC(2012, 5, 2, 14, 30, 0);
    meeting.comment = "plaza";
    DString text;
    ASSERT_TRUE(meeting.CodificaTx(text, *friends().BuscaFriendMID(34)));
    // The position is written as degrees followed by minutes in thousandths. 0.3909333 of a degree
    // is 23.456 minutes, so the latitude becomes 4123456N; 0.16871667 is 10.123 minutes, which
    // gives 00210123E.
    EXPECT_STREQ(text, "to:34\r\npos:4123456N00210123E\r\ntime:2012-05-02T14:30:00Z\r\ntext:plaza");
    const DString readable = TManagerCita::Readable(text);
    EXPECT_THAT(readable.c_str(), testing::StartsWith("02-05-2012 "));
    EXPECT_THAT(readable.c_str(), testing::EndsWith("\nplaza"));
    // Nothing at all, a plain message, the right names with unreadable values, and the names in
    // another order: each gives an empty text, not half an appointment.
    for (const char* bad :
         {"", "plaza", "to:1\r\npos:x\r\ntime:y\r\ntext:z", "to:1\r\ntext:\r\ntime:\r\npos:"})
        EXPECT_STREQ(TManagerCita::Readable(bad), "") << bad;
    friends().Vacia();
    EXPECT_FALSE(meeting.CodificaTx(text, friends().myself));
}

TEST_F(FriendsOnMap, AChatLaysItsBubblesOutAndKnowsItsLinks) {
    TFriend& eva = Add({.id = 12, .name = "Eva"});
    friends().own.id = 7;
    FriendsNews news;
    const auto add = [&](int sender, const char* text) {
        const int number = news.messages ? int(news.messages->size()) : 0;
        (news.messages ? *news.messages : news.messages.emplace())
            .push_back({.id = number + 1,
                        .sender = sender,
                        .receiver = 19 - sender,
                        .status = MSG_Delivered,
                        .text = text,
                        .time = TTempsUTC(2024, 3, 5, 8, number % 60, 0)});
    };
    add(12, "See https://example.org/a");
    add(7, "\\varnorichtext;\\u;not a mark");
    for (int i = 0; i < 50; i++) add(12, "Hello");
    eva.messagesAsked = true;
    eva.GetChat(error);
    news.messagesWith = 12;
    friends().Merge(std::move(news), true);

    FontRender.Init();
    IDC dc;
    const TRectIG area(0, 0, 400, 300);
    ASSERT_TRUE(dc.BeginPaintDib(area));
    int end = 0, top = -1, bottom = -1, index = -1, part = 0;
    eva.chat->Pinta(dc, area, 32, end);
    // 52 messages at no less than 32 each make 1664, far more than the 300 of the area. The end is
    // thus that of the whole chat, not of the part that fits.
    EXPECT_GE(end, 52 * 32);
    ASSERT_TRUE(eva.chat->GetBubble(eva.chat->getMessage(51), top, bottom));
    EXPECT_EQ(bottom, end);

    bool linked = false;
    // Goes along one line through the first bubble. Some point of it must be the link, and the
    // whole width belongs to message 0, also beside the bubble.
    for (int x = 0; x < 400; x++) {
        eva.chat->GetMsgAt(x, 20, index, part);
        linked |= part == TFriendChat::PART_Link;
        EXPECT_EQ(index, 0);
    }
    EXPECT_TRUE(linked);
    DString address;
    bool remote = true;
    EXPECT_TRUE(eva.chat->getMessage(0).GetAtached(address, remote));
    EXPECT_STREQ(address, "https://example.org/a");
    EXPECT_FALSE(eva.chat->getMessage(1).GetAtached(address, remote));
    // Below the last bubble there is no message, which is told by -1.
    eva.chat->GetMsgAt(10, end + 5, index, part);
    EXPECT_EQ(index, -1);
    // Set the variable to a file name to look at the drawing; without it nothing is saved.
    if (const char* file = getenv("KEEP_PICTURES")) {
        TDibIGformat drawn;
        dc.EndPaintDib(drawn);
        drawn.Guarda(file, error);
    }
}

}  // namespace
