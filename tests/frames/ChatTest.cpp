/*
 * Tries the chat panel against a list of friends that lives in memory: records are merged into it
 * as if they had come from the server, and then the scrolling, the typed text and the sent
 * messages are looked at. The panel and the chat object of a friend belong together, as the chat
 * appears when the panel opens and is gone when it closes. Messages themselves stay with the
 * friends, so they can be added, sent and copied without a panel.
 */
#include "frames/chat/TFrame_Chat.h"

#include "base/System.h"
#include "commands/Commands.h"
#include "frames/WithMapFrame.h"
#include "online/friends/TFriendChat.h"
#include "online/friends/TFriends.h"
#include "vcl/controls/TextControls.h"
#include "view/WindowCallbacks.h"
#include "view/online/FriendsCommands.h"

namespace {

constexpr int kMe = 1000, kEva = 1001;

class Chat : public WithMapFrame {
protected:
    // The two callbacks join the view to the panels: one lets a command of the view show a panel,
    // the other passes a new selection on to the open panels, which is how the chat learns which
    // message to bring into sight.
    void SetUp() override {
        WithMapFrame::SetUp();
        view->Window().onMuestraFrame = [this](TFrameFlotante* panel, int command) {
            return panels->Muestra_Frame(panel, command);
        };
        view->Window().onCambiaObjoSelc = [this] {
            if (TElementoGPS* e = view->GetObjetoSeleccionado())
                panels->ForEach([&](TFrameFlotante& panel) { panel.Set_Seleccionado(*e, -1); });
        };
        Friends().Set_vFriend_MessageLoadingFriends();
        FriendsNews news;
        news.own.emplace().id = kMe;
        FriendRecord& eva = news.friends.emplace().emplace_back();
        eva.id = kEva, eva.telephone = "eva@example.org", eva.name = "Eva";
        Friends().Merge(std::move(news), false);
    }

    TFriends& Friends() { return TFriends::Of(*document); }
    TFriend& Eva() { return *Friends().BuscaFriendMID(kEva); }
    // The counter goes on from call to call, so ids start at 1 and never repeat within a test, and
    // times stay a minute apart. The number also ends the text, which keeps the messages apart.
    void Say(int from, int count, const char* text) {
        FriendsNews news;
        news.messages.emplace();
        for (int i = 0; i < count; i++, said++) {
            MessageRecord& message = news.messages->emplace_back();
            // The sum less the sender leaves the other of the two: 2001 - 1001 = 1000.
            message.id = said + 1, message.sender = from, message.receiver = kMe + kEva - from;
            message.status = MSG_Delivered;
            message.text = DString(text) << " " << said;
            message.time = TTempsUTC(TTemps64_UTC(1.7e9 + 60 * said));
        }
        Friends().Merge(std::move(news), true);
        Friends().ActuChats(kEva);
        view->Datos_Modificados(&Friends());
        Wait(300);
    }
    TFrame_Chat& Open() {
        Click_Command_Friends_Chat(*view, Eva());
        Wait(600);
        return *panels->Find<TCFrame_Chat>()->frame;
    }
    // To be called only while the panel is open and there is a message, since it goes through the
    // friend's chat.
    TElementoGPS* Last() { return &Eva().chat->getMessage(Eva().chat->getNumMessages() - 1); }
    // The whole bubble has to lie in the box; one cut off at an edge does not count.
    bool InSight(TFrame_Chat& frame, const TElementoGPS* message) {
        int top = 0, bottom = 0;
        return Eva().chat->GetBubble(dynamic_cast<const TFrMessage&>(*message), top, bottom) && top >= 0 &&
               bottom <= frame.PaintBoxChat->Height;
    }

    int said = 0;
};

TEST_F(Chat, ShowsTheTalkScrollsAndKeepsWhatWasTyped) {
    Say(kEva, 20, "Where are you? The hut is behind the second bridge.");
    Say(kMe, 2, "Nearly there");
    TFrame_Chat& frame = Open();
    Picture(*window, "chat");
    EXPECT_TRUE(InSight(frame, Last()));
    EXPECT_GT(frame.Offset(), 100);

    MoveTo(*frame.PaintBoxChat, 20, 20);
    const int before = frame.Offset();
    // Button 4 of X11 is the wheel turned up. The wheel acts on what is under the pointer, which
    // is why the pointer goes over the chat first; twenty steps are more than enough to reach the
    // top, where the offset stops at 0.
    ASSERT_EQ(system("xdotool click --repeat 20 --delay 10 4"), 0);  // the wheel, up
    Wait(200);
    EXPECT_LT(frame.Offset(), before);
    EXPECT_EQ(frame.Offset(), 0);
    EXPECT_FALSE(InSight(frame, Last()));

    Say(kEva, 1, "Hurry!");
    view->SetObjetoSeleccionado(Last(), -1, true);
    Wait(300);
    EXPECT_TRUE(InSight(frame, Last()));

    // The text is typed but not sent. Closing destroys the panel and the chat, so the draft has to
    // be kept elsewhere to be back in the new panel.
    frame.EditSendR->Text = DString("In ten min");
    panels->Cierra_Frame_new(panels->Find<TCFrame_Chat>());
    EXPECT_FALSE(Eva().chat);
    EXPECT_EQ(TextOf(Open().EditSendR), "In ten min");

    Friends().Desconectado();  // the panel goes with her
    view->Datos_Modificados(nullptr);
    Wait(300);
    EXPECT_FALSE(panels->Find<TCFrame_Chat>());
}

TEST_F(Chat, EnterSendsAndEmptiesTheField) {
    TFrame_Chat& frame = Open();
    frame.EditSendR->SetFocus();
    // Enter in an empty field must not send an empty message.
    wxUIActionSimulator().Char(WXK_RETURN);
    Wait(200);
    EXPECT_EQ(Friends().Messages().size(), 0u);
    frame.EditSendR->Text = DString("hola");
    wxUIActionSimulator().Char(WXK_RETURN);
    Wait(300);
    ASSERT_EQ(Friends().Messages().size(), 1u);
    EXPECT_STREQ(Friends().Messages()[0]->text, "hola");
    EXPECT_EQ(TextOf(frame.EditSendR), "");

    panels->Cierra_Frame_new(panels->Find<TCFrame_Chat>());
    TFrMessage* const sent = Friends_SendMessage(*view, Eva(), "by the menu", MSG_Text);
    ASSERT_TRUE(sent);
    EXPECT_FALSE(Eva().chat);  // her answer counts as seen only where it is
    TFrMessage* const next = Friends_SendMessage(*view, Eva(), "one more", MSG_Text);
    // Both are reported as failed by their local ids. TakeFailedMessage hands them out once each,
    // in the order they were sent, and then gives null.
    for (const TFrMessage* message : {sent, next})
        Friends().MessageSent(message->localId, 0, "No net", false);
    for (const TFrMessage* message : {sent, next}) EXPECT_EQ(Friends().TakeFailedMessage(), message);
    EXPECT_EQ(Friends().TakeFailedMessage(), nullptr);

    view->Ejecuta_Comanda_Obj(CMD_Copy, sent);
    DString copied;
    Clipboard_GetTextBuf(copied);
    EXPECT_STREQ(copied, "by the menu");
}

}  // namespace
