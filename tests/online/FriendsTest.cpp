/*
 * Tests the friends' model and the protocol that feeds it, in three ways: with a service that
 * keeps state behind an https front, with servers that give one fixed reply, and with the model
 * alone. In the first, the client's calls act for the user and the service's test pages for Eva.
 * Poll() runs one exchange and then takes the replies, after which the model can be looked at. The
 * protocol object is shared by the tests, so each one starts by disconnecting it and taking the
 * replies left over.
 */
#include "HttpsFront.h"
#include "WithServices.h"
#include "base/TMonitorProc.h"
#include "charts/photos/TJpegExif.h"
#include "drawing/DrawingHooks.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/fields/TValCampo.h"
#include "net/TInternetZKV.h"
#include "online/friends/FriendFields.h"
#include "online/friends/TFriendChat.h"
#include "online/friends/TFriends.h"
#include "online/friends/TProtocolo_cPosServer.h"
#include "tracks/TPuntVol.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// Shared by the tests and handed to most calls. SetUp() empties it, so a text left by one test
// can't satisfy the next.
DString error;

// In seconds: the tests take 60 off for a minute and 86400 for a day.
double Now() {
    TTemps64_UTC now;
    now.Set_Ahora();
    return now;
}

class WithFriends : public WithServices {
protected:
    void SetUp() override {
        WithServices::SetUp();
        service.Desconectado();
        // Comes after the disconnection and before the test makes its own requests, so the replies
        // thrown away here are old ones.
        service.TakeReplies();
        error = "";
    }
    void TearDown() override {
        // The exchange is ended while the friends, the view and the server still exist. As members
        // of the fixture they are destroyed only after TearDown() has returned.
        service.Fin_Pregunta_Datos_Actual();
        friends.Desconectado();
        WithServices::TearDown();
    }

    void UseHost(const std::string& address) { Config->GPRS.GPRS_Friends_Sending_Host__ = address.c_str(); }
    // Reads a field the way a list of properties would, by number and as text, so the tests see
    // what a user would see.
    std::string Value(TElementoGPS& e, FriendField field) {
        TValCampo value;
        TParamsRetValCampo how;
        e.Retorna_Val_Campo_Global2(FieldNumberOf(field), value, how);
        return value.texto.c_str();
    }

    TProtocolo_cPosServer& service = TProtocolo_cPosServer::Get();
    TFriends friends{&view, nullptr};
};

// ---- With a server that keeps state

class FriendsService : public WithFriends {
protected:
    void SetUp() override {
        WithFriends::SetUp();
        // The order matters: the service has to listen before nginx is put in front of it, and the
        // front's folder has to exist. A failed assertion leaves SetUp() at once, so the lines
        // below can count on both.
        ASSERT_TRUE(server.Ready());
        std::filesystem::create_directories(raiz / "nginx");
        front = std::make_unique<HttpsFront>((raiz / "nginx").string(), port);
        ASSERT_TRUE(front->Ready());
        // The client goes through https, while the test pages are asked directly at `address`.
        UseHost(front->Host());
        // Eva is registered before the user, and the tests count on her getting the id in kEva.
        Do("user?tel=eva@example.org&name=Eva");
        int number = 0;
        const DString code = "1234";
        // Registering goes step by step: the number is unknown at first, registering without a
        // code asks for one, and with the code it succeeds. Only then is the number put into the
        // settings, for Poll() to use.
        EXPECT_FALSE(service.wLogin("+34600100200", error, number));
        EXPECT_EQ(number, FRIENDS_UserUnknown);
        EXPECT_FALSE(service.wRegister("+34600100200", error, number, nullptr));
        EXPECT_EQ(number, FRIENDS_CodeNeeded);
        ASSERT_TRUE(service.wRegister("+34600100200", error, number, &code)) << error.c_str();
        Config->GPRS.GPRS_Sending_Email = "+34600100200";
        friends.Set_vFriend_MessageLoadingFriends();
    }

    // Asks a test page of the service. Success isn't checked here: a test that depends on the
    // reply looks at the text returned. The shared error is passed along, so read an earlier one
    // before calling this.
    std::string Do(const std::string& what) {
        TInternetZKV client;
        DString reply;
        client.DescargaHTTP_ZKV_Str((address + "/test/" + what).c_str(), reply, error);
        return reply.c_str();
    }
    // One exchange with the service, true if it worked. The fixes are emptied first and thus are
    // those of this round alone. What needs several rounds is written Poll() && Poll(), which
    // stops at the first failure.
    bool Poll() {
        TPuertoCom port;
        TErrorPr failure;
        TEventoGPSMonitor monitor;
        fixes.Vacia();
        const bool done = service.Pregunta_Datos_Actual(fixes, port, false, failure, monitor);
        service.TakeReplies();
        return done;
    }
    // Needs Eva in the list: the lookup gives null for an unknown id, and it isn't checked here.
    TFriend& Eva() { return *friends.BuscaFriendMID(kEva); }
    // The texts of the chat in the order shown, including rows that aren't messages, such as
    // "Loading...". The chat has to be opened with GetChat() first.
    std::vector<std::string> Talk() {
        std::vector<std::string> texts;
        for (int i = 0; i < Eva().chat->getNumMessages(); i++)
            texts.push_back(Eva().chat->getMessage(i).text.c_str());
        return texts;
    }

    static constexpr int kEva = 1001;
    // The order of these members counts: the address and the server are made from the port, and
    // the front, declared after the server, is stopped before it.
    const int port = FreePort();
    const std::string address = "http://127.0.0.1:" + std::to_string(port);
    ServerProcess server{{"/usr/bin/python3", TEST_FIXTURES "/friends.py", std::to_string(port)}, port};
    std::unique_ptr<HttpsFront> front;
    TVecDatosGPSActual fixes;
};

TEST_F(FriendsService, FriendsAreAddedSeenAndRemoved) {
    ASSERT_TRUE(Poll());
    EXPECT_TRUE(friends.IsLoaded());
    VectorS<TNewFriend> wanted;
    wanted.Anyade(TNewFriend{.telephone = "nobody@example.org"});
    EXPECT_FALSE(friends.CreateNewFriends(wanted, error));
    EXPECT_EQ(wanted[0].errorNumber, TNewFriend::Unknown);
    // The unknown one stays in the list, yet the call succeeds now that the other is found. Each
    // entry gets its own result: an error number in the first, the id in the second.
    wanted.Anyade(TNewFriend{.telephone = "eva@example.org"});
    ASSERT_TRUE(friends.CreateNewFriends(wanted, error)) << error.c_str();
    EXPECT_EQ(wanted[1].id, kEva);
    EXPECT_THAT(Names(friends), ElementsAre("Me +34600100200", "Eva"));

    // %2B is the plus sign of the number. A bare plus in a query would be read as a space.
    Do("friends?a=eva@example.org&b=%2B34600100200");
    Do("move?tel=eva@example.org&pos=2.5,41.7,800");
    ASSERT_TRUE(Poll());
    EXPECT_FALSE(Eva().ZoomToEnabled());  // she hasn't answered yet

    // Cleared so that Remove() can't rely on an own id learned in an earlier exchange.
    friends.own.id = 0;
    ASSERT_TRUE(friends.Remove(Eva(), error)) << error.c_str();
    EXPECT_EQ(friends.BuscaFriendMID(kEva), nullptr);
}

TEST_F(FriendsService, PositionsGoBothWaysWhileTheyAreShared) {
    Do("friends?a=eva@example.org&b=%2B34600100200");
    Do("move?tel=eva@example.org&pos=2.5,41.7,800");
    TPuntVol here;
    here.Coord.SetDegrees(2.1, 41.4);
    here.Temps.Set_Ahora();
    service.Post_MyPosition(here);  // nobody asks for it yet
    ASSERT_TRUE(Poll());
    EXPECT_THAT(Do("seen"), Not(HasSubstr("MyPosition")));
    // Eva's fix is the second of the two and carries her id, which ties it to the friend in the
    // model.
    ASSERT_EQ(fixes.Numero(), 2);
    EXPECT_EQ(fixes[1].friendId, kEva);
    EXPECT_NEAR(fixes[1].Coord.Lat(), 41.7, 1e-6);
    EXPECT_STREQ(fixes[1].Atributos, "vvvvvvX904=Eva*");
    EXPECT_TRUE(Eva().ZoomToEnabled());
    EXPECT_TRUE(Eva().EstaConectado());

    // The position posted before the first exchange wasn't sent. The same one is posted again now
    // that the service has been heard, and this time it arrives.
    service.Post_MyPosition(here);
    Config->GPRS.GPRS_Sending_Timing = 0;
    ASSERT_TRUE(Poll());
    EXPECT_THAT(Do("seen"), HasSubstr("MyPosition 2.100000,41.400000"));
    here.Coord.SetDegrees(2.2, 41.4);
    service.Post_MyPosition(here);
    // Drops the position that was posted but not yet sent. Its longitude, 2.2 and not 2.1, would
    // give it away in what the service has seen.
    service.ForgetMyPosition();
    ASSERT_TRUE(Poll());
    EXPECT_THAT(Do("seen"), Not(HasSubstr("MyPosition 2.200000")));

    // The mode is changed in the model first and sent by CommitToServer(), after which the friend
    // no longer counts as modified. The exchange below must not bring the old mode back.
    Eva().myMode = SHARE_Refused;
    ASSERT_TRUE(Eva().CommitToServer(error)) << error.c_str();
    EXPECT_FALSE(Eva().Modificado());
    Do("expire");  // the session is renewed unseen
    ASSERT_TRUE(Poll());
    EXPECT_EQ(Eva().myMode, SHARE_Refused);
    EXPECT_EQ(service.GetStatus(), TProtocolo_cPosServer::STATUS_Waiting);
}

TEST_F(FriendsService, MessagesGoBothWaysAndAreRead) {
    Do("friends?a=eva@example.org&b=%2B34600100200");
    Do("say?from=eva@example.org&to=%2B34600100200&text=Hello");
    ASSERT_TRUE(Poll() && Poll());
    // A new message is handed out once: the second call finds none, though the message still
    // counts as unread.
    ASSERT_NE(friends.TakeNewMessage(), nullptr);
    EXPECT_EQ(friends.TakeNewMessage(), nullptr);
    EXPECT_EQ(friends.GetNumeroMensajesTotal(), 1);

    ASSERT_NE(Eva().GetChat(error), nullptr);
    // Until the history has come, the chat shows a row that says so ahead of the messages already
    // known. The next exchange replaces it.
    EXPECT_THAT(Talk(), ElementsAre("Loading...", "Hello"));
    ASSERT_TRUE(Poll());
    EXPECT_THAT(Talk(), ElementsAre("Hello"));
    Eva().ResetPendingMessages();
    EXPECT_EQ(friends.GetNumeroMensajesTotal(), 0);  // before the service has heard of it

    // Long, and full of characters with a meaning in addresses or in XML: the equals sign, quotes,
    // angle brackets, the ampersand and a line end. The text has to come back unchanged.
    const std::string text = std::string(2000, '=') + " \"<&>\n";
    TFrMessage* const sent = Eva().wSendMessage(text.c_str(), MSG_Text, "", error);
    ASSERT_NE(sent, nullptr);
    ASSERT_TRUE(Poll() && Poll() && Poll());
    EXPECT_GT(sent->serverId, 0);
    EXPECT_EQ(sent->text, text.c_str());
    // The service's copy of the sent message must be joined to the one already here, not added to
    // it. There are still two, Hello and this one, and the pointer from wSendMessage() stays good
    // through the exchanges.
    EXPECT_EQ(friends.Messages().size(), 2u);
    // One's own message doesn't count as unread.
    EXPECT_EQ(Eva().unread, 0);
    Do("read?by=eva@example.org");
    Config->GPRS.GPRS_Sending_Timing = 0;
    ASSERT_TRUE(Poll() && Poll());
    // The news that Eva has read it leads to the very object that was sent, whose status has
    // changed too.
    EXPECT_EQ(friends.TakeReadMessage(), sent);
    EXPECT_EQ(sent->status, MSG_ReadAcknowledged);

    ASSERT_TRUE(friends.DeleteMessages(Eva(), error)) << error.c_str();
    EXPECT_THAT(friends.Messages(), IsEmpty());
}

TEST_F(FriendsService, FilesTravelWithMessagesAndAreShared) {
    Do("friends?a=eva@example.org&b=%2B34600100200");
    ASSERT_TRUE(Poll());
    // The space and the accented letter have to survive the upload, the address and the way back.
    PutFile(raiz / "walk é.gpx", "<gpx/>");
    const TStringNomFitx file = (raiz / "walk é.gpx").c_str();
    TFrMessage* const sent = Eva().wSendMessage("", MSG_File, file, error);
    ASSERT_NE(sent, nullptr) << error.c_str();
    ASSERT_TRUE(Poll() && Poll());
    DString url, content;
    bool remote = false;
    // The left side fills `remote` before the right side reads it, so the link must exist and lead
    // to the service, not to the local file.
    ASSERT_TRUE(sent->GetAtached(url, remote) && remote);
    EXPECT_STREQ(sent->attachment.name, "walk é.gpx");
    TInternetZKV().DescargaHTTP_ZKV_Str(url, content, error);
    EXPECT_STREQ(content, "<gpx/>");

    ASSERT_TRUE(friends.ShareFile(file, error)) << error.c_str();
    TElementoGPS& shared = Children(friends.myself)[0];
    EXPECT_THAT(Names(shared), ElementsAre("walk é.gpx"));
    // A copy, because the row it is taken from may go when the sharing ends. The row's own name
    // holds the address, while the list shows the file's name.
    const TStringNomFitx address = Children(shared)[0].nombre;
    ASSERT_TRUE(Children(shared)[0].Load());
    EXPECT_THAT(view.openedWith, Not(testing::HasSubstr("/mayrun")));  // a script doesn't run
    ASSERT_TRUE(friends.StopShareFile(address, error)) << error.c_str();
    EXPECT_EQ(friends.own.sharedFiles, 0);
    // Stopping twice is an error with a text of its own, and the count of shared files is 0 by
    // then.
    EXPECT_FALSE(friends.StopShareFile(address, error));
    EXPECT_STREQ(error, "There is no such file");
}

TEST_F(FriendsService, AUserCanLeaveWithoutHavingConnected) {
    friends.own = {};  // as after a start
    ASSERT_TRUE(friends.Unregister(2, error)) << error.c_str();
    // Both sides forget the user: the setting here is emptied, and the service no longer knows the
    // number.
    EXPECT_STREQ(Config->GPRS.GPRS_Sending_Email.d_str(), "");
    int number = 0;
    EXPECT_FALSE(service.wLogin("+34600100200", error, number));
    EXPECT_EQ(number, FRIENDS_UserUnknown);
}

TEST_F(FriendsService, TheOwnDataChangesOnlyWhenTheServiceAgrees) {
    TValCampo name(0, "Ana & co", nullptr);
    ASSERT_TRUE(friends.Modifica_Campo_Global2(FieldNumberOf(FF_Name), name, error)) << error.c_str();
    EXPECT_EQ(Value(friends.myself, FF_Name), "Ana & co");
    // From here on the service answers 503. The new name is refused, the old one stays in the
    // model, and the error names the host without its port.
    Do("down");
    TMonitorProc unused;
    name.texto = "Other";
    EXPECT_FALSE(friends.Modifica_Campo_Global2(FieldNumberOf(FF_Name), name, error));
    EXPECT_STREQ(error, "The friends' server localhost doesn't answer: HTTP 503");
    EXPECT_EQ(Value(friends, FF_Name), "Ana & co");
}

TEST_F(FriendsService, TheOwnPictureTellsNeitherPlaceNorTime) {
    // The drawing code gets its EXIF object from this hook.
    DrawingHooks.NewExif = [] { return std::make_unique<TJpegExif>(); };
    const TStringNomFitx photo = (docs / "me.jpg").c_str();
    for (const int width : {40, 1600}) {  // the second one is reduced
        TDibIGformat picture;
        ASSERT_TRUE(picture.Crea(width, width / 2, 24, 0));
        // Fills all the pixels, for a width of 40 that is 40 * 20 = 800, with noise from a
        // multiplication. The shift by 8 leaves the 24 bits of a colour. Noise compresses badly,
        // which makes the large picture a large file.
        for (int i = 0; i < width * width / 2; i++)
            picture.SetPixel(i % width, i / width, int(uint32_t(i) * 2654435761u >> 8));
        TJpegExif exif;
        // The picture has to be a file before tags can be put into it, so it is saved, opened for
        // its tags, and saved again with a place and an orientation.
        ASSERT_TRUE(picture.Guarda(photo, error) && exif.Abre(photo, error)) << error.c_str();
        exif.GuardaCoordinates(TPuntoCoord(TPuntoGrados(2, 41)));
        // In EXIF, 6 means that the picture has to be turned a quarter clockwise to be seen
        // upright.
        exif.SetOrientation(6);
        ASSERT_TRUE(exif.Guarda(photo, error)) << error.c_str();

        TValCampo chosen(0, photo, nullptr);
        ASSERT_TRUE(friends.Modifica_Campo_Global2(FieldNumberOf(FF_Icon), chosen, error)) << error.c_str();
        const TStringNomFitx seen = (docs / "seen.jpg").c_str();
        ASSERT_TRUE(TInternetZKV().DescargaHTTP_ZKV_File(friends.own.icon, seen, error)) << error.c_str();
        ASSERT_TRUE(exif.Abre(seen, error));
        // No tag at all may be left, the orientation included. The pixels themselves must have
        // been turned instead, so a picture twice as wide as high arrives higher than wide.
        EXPECT_TRUE(exif.Tags().empty());
        ASSERT_TRUE(picture.Lee(seen, error)) << error.c_str();
        // The height of a bitmap is negative when its rows run from the top down, hence abs().
        EXPECT_LT(picture.Width(), std::abs(picture.Height()));  // upright
    }
}

// ---- Whatever a server may say

TEST_F(WithFriends, AnUnreadableReplyChangesNothing) {
    constexpr const char* kUnreadable = "Format xml error reading response from AMIGOS server";
    // Replies that are empty, not XML, cut short, with letters in place of numbers, or without the
    // session's id. An error number alone is put into words, and an error text wins even when a
    // session id comes with it.
    const struct {
        const char *reply, *error;
    } cases[] = {{"", "No response from TCPosClient::TransRec"},
                 {"error=Closed", "error=Closed"},
                 {"<rx sid='7'><Friends><Friend mid='5'/>", kUnreadable},
                 {"<rx sid='7'><Friends><Friend mid='five'/></Friends></rx>", kUnreadable},
                 {"<rx sid='7'><Friends><Friend mid='5' time='soon'/></Friends></rx>", kUnreadable},
                 {"<rx sid='x'/>", kUnreadable},
                 {"<rx/>", "Error in Login response, no sid, no error"},
                 {"<rx nerror='2'/>", "nerror=2 => User unknown"},
                 {"<rx error='Full' sid='7'/>", "Full"}};
    FriendsNews known;
    friends.Set_vFriend_MessageLoadingFriends();
    // The broken replies speak of the same id 5 but give no name. Were one applied in part, Eva's
    // name would be lost from the list.
    known.friends = std::vector{FriendRecord{.id = 5, .telephone = "+34600", .name = "Eva"}};
    friends.Merge(known, false);
    for (const auto& c : cases) {
        const HttpServer server([&](const HttpRequest&) { return HttpReply{c.reply}; });
        UseHost(server.Url());
        int number = 0;
        EXPECT_FALSE(service.wLogin("+34600", error, number)) << c.reply;
        EXPECT_STREQ(error, c.error);
        EXPECT_THAT(Names(friends), Contains("Eva"));
    }
    // Names under .invalid never resolve. The error then tells which setting holds the host.
    UseHost("friends.invalid");
    int number = 0;
    EXPECT_FALSE(service.wLogin("+34600", error, number));
    EXPECT_THAT(error.c_str(), HasSubstr("[GPRS] GPRS_Friends_Sending_Host__"));
}

TEST_F(WithFriends, AnEmptyListEndsTheWaitForIt) {
    friends.Set_vFriend_MessageLoadingFriends();
    const int before = friends.friendsVersion;
    FriendsNews nobody;
    // An empty list isn't the same as no list: it says that the user has no friends, where an
    // absent one says nothing about them.
    nobody.friends.emplace();
    friends.Merge(std::move(nobody), false);
    EXPECT_GT(friends.friendsVersion, before);  // which the views look at
    EXPECT_EQ(Children(friends).Numero(), 1);   // the user
}

TEST_F(WithFriends, PositionsOffTheEarthAreDropped) {
    TPuntoCoord place;
    // The order is longitude, latitude and, if there is one, height. A nan has to be refused by
    // itself, since it compares as neither below nor above a limit. After all these the place is
    // still unset.
    for (const char* wrong : {"2.5", "2.5,91", "181,41", "x,41", "2.5,41,high", "nan,41", ""})
        EXPECT_FALSE(LeeCoordcPos(wrong, place)) << wrong;
    EXPECT_FALSE(place.Rellenado());
    // A space after the comma is accepted, and a missing height becomes 0.
    ASSERT_TRUE(LeeCoordcPos("2.5, 41.7", place));
    EXPECT_NEAR(place.Lon(), 2.5, 1e-6);
    EXPECT_EQ(place.alt, 0);
}

// ---- The model alone

TEST_F(WithFriends, LoginTextsAreTold) {
    const struct {
        const char *text, *result;
        int kind;
    } cases[] = {{"+34600100200", "+34600100200", LOGIN_Telephone},
                 {"0034600100200", "+34600100200", LOGIN_Telephone},
                 {"0600100200", "0600100200", LOGIN_Wrong},
                 {"+34600 100", "+34600 100", LOGIN_Wrong},
                 {"+123", "+123", LOGIN_Wrong},
                 {"", "", LOGIN_Wrong},
                 {"ana@example.org", "ana@example.org", LOGIN_Email},
                 {"ana@example.g", "ana@example.g", LOGIN_Wrong},
                 {"@example.org", "@example.org", LOGIN_Wrong},
                 {"fb/ana", "fb/ana", LOGIN_Social}};
    for (const auto& c : cases) {
        // A copy, because the check rewrites the text: the leading 00 of 0034600100200 becomes a
        // plus. A single 0 says nothing about the country and is refused as it stands.
        DString text = c.text;
        error = "";
        EXPECT_EQ(TProtocolo_cPosServer::ValidateLoginString(text, error), c.kind) << c.text;
        EXPECT_STREQ(text, c.result);
        // There is an error text exactly when the kind is LOGIN_Wrong.
        EXPECT_EQ(error.strlen() > 0, c.kind == LOGIN_Wrong) << c.text;
    }
}

TEST_F(WithFriends, RequestsAndUnreadMessagesComeFirst) {
    TFriend person(&friends, 5);
    person.connectionTime = Now() - 30;
    person.myMode = SHARE_Asked;
    // The lower value comes first. A request from someone heard of 30 seconds ago gives 430, 400
    // more than the seconds; a friend who shares, heard of 7200 seconds ago, gives 8200, 1000
    // more. Unread messages give a fixed 999, between the two. The 2 allows for the time the test
    // itself takes.
    EXPECT_NEAR(person.GetValorSortDefault(), 430, 2);
    person.myMode = SHARE_On;
    person.connectionTime = Now() - 7200;
    EXPECT_NEAR(person.GetValorSortDefault(), 8200, 2);
    person.unread = 1;
    EXPECT_EQ(person.GetValorSortDefault(), 999);

    // A position can be shown while he shares it and it isn't too old: 399 days pass and 400.1
    // don't.
    person.hisMode = SHARE_On;
    person.positionTime = Now() - 399 * 86400.0;
    EXPECT_TRUE(person.ZoomToEnabled());
    person.positionTime = Now() - 400.1 * 86400.0;
    EXPECT_FALSE(person.ZoomToEnabled());
}

TEST_F(WithFriends, AFriendWhoComesBackIsAnnouncedOnce) {
    friends.Set_vFriend_MessageLoadingFriends();
    // Merges a list with one friend, last heard of at the time given, and tells whether he is
    // announced as returned.
    const auto merge = [&](double heardOf) {
        FriendsNews news;
        news.friends = std::vector{FriendRecord{.id = 5, .connectionTime = heardOf}};
        friends.Merge(news, true);
        return friends.TakeReturnedFriend() != nullptr;
    };
    // Nothing is announced at first sight. Being heard of 2 minutes ago, after 31 minutes ago, is
    // a return; the next merge finds him already there.
    EXPECT_FALSE(merge(Now() - 31 * 60));
    EXPECT_TRUE(merge(Now() - 120));
    EXPECT_FALSE(merge(Now() - 60));

    FriendsNews gone;
    gone.friends.emplace();
    friends.Merge(gone, true);
    // Merge() only marks a friend who is no longer in the list, so pointers to him stay good until
    // Purge() removes him.
    EXPECT_TRUE(friends.BuscaFriendMID(5)->missing);
    friends.Purge();
    EXPECT_EQ(friends.BuscaFriendMID(5), nullptr);
}

}  // namespace
