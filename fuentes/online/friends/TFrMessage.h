#pragma once
#include <memory>

#include "elements/TElementoGPS.h"
#include "online/friends/FriendsData.h"

class TFriend;
class TFriendChat;
class TFriends;
struct TPointIG;

// A message to or from a friend, as the chat shows it. All of them belong to TFriends. Main thread only.
class TFrMessage : public TElementoGPS {
public:
    TFrMessage(TFriends* friends, int serverId);
    ~TFrMessage() override;

    int localId = 0;   // the program's own number of a message that the user sends
    int serverId = 0;  // 0 until the service has taken it
    int sender = 0, receiver = 0;
    DString text;
    TFileAtach attachment;
    int type = MSG_Text;
    int status = 0;         // an EStatusMsgFr, or a number in between
    int pendingStatus = 0;  // one that the service has been asked for and hasn't confirmed yet
    DString errorText;      // why it couldn't be sent
    bool outgoing = false;  // to the friend whose chat shows it
    TTempsUTC time;         // of the service, or when the user sent it

    bool IsUnread() const { return status < MSG_Read && pendingStatus < MSG_Read; }
    bool RelacionadoConFriend(int id) const { return sender == id || receiver == id; }
    TFriend* GetFriend() const;  // who sent it; null: unknown
    virtual TDibIG* GetFriendIcon() const;

    // What opens at a click: the address of the attachment (`remote`), else the first link of the text. Only
    // web addresses count. False: nothing does.
    bool GetAtached(DString& address, bool& remote);

    // Lays the bubble out in `area`, whose bottom doesn't count, paints it unless it is only measured, and
    // answers its height in pixels.
    int PintaGloboChat(IDC& dc, const TRectIG& area, TFriendChat& chat, bool measureOnly);
    bool IsOnLink(const TPointIG& place) const;  // where it was last painted

    void Nom__Elemento(DString& name) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;
    bool GetElemTime(TTempsUTC& t) override { return t = time, time.Es_Valido(); }

private:
    friend class TFriendChat;
    class Bubble;
    void PrepareText();

    TFriends* const friends_;
    std::unique_ptr<Bubble> bubble_;  // what painting keeps
};

// Stands at the top of a chat while older messages are fetched.
class TFrMessageLoading : public TFrMessage {
public:
    explicit TFrMessageLoading(TFriendChat& chat);
    TDibIG* GetFriendIcon() const override { return nullptr; }
};
