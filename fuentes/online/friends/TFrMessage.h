#pragma once
#include <array>

#include "elements/TElementoGPS.h"
#include "geo/plane/TRectIG.h"
#include "online/friends/FriendsData.h"

class TFriend;
class TFriendChat;
class TFriends;

// A message to or from a friend, as the chat shows it. All of them belong to TFriends. Main thread only.
class TFrMessage : public TElementoGPS {
public:
    TFrMessage(TFriends* friends, int serverId);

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

    void Take(MessageRecord record);
    void SetText(const DString& newText);
    DString Readable() const;  // the text, or what an appointment says
    bool IsUnread() const { return status < MSG_Read && pendingStatus < MSG_Read; }
    bool RelacionadoConFriend(int id) const { return sender == id || receiver == id; }
    TFriend* GetFriend() const;  // who sent it; null: unknown
    virtual TDibIG* GetFriendIcon() const;

    // What opens at a click: the address of the attachment (`remote`), else the first link of the text. Only
    // web addresses count. False: nothing does.
    bool GetAtached(DString& address, bool& remote);

    // Lays the bubble out in `area`, paints it unless it is only measured, and answers its height in pixels,
    // which is at least that of the area.
    int PintaGloboChat(IDC& dc, const TRectIG& area, TFriendChat& chat, bool measureOnly);
    bool IsOnLink(int x, int y) const;  // where it was last painted

    void Nom__Elemento(DString& name) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;
    bool GetElemTime(TTempsUTC& t) override { return t = time, time.Es_Valido(); }

private:
    friend class TFriendChat;
    struct Layout;

    void PrepareText();
    void PaintText(IDC& dc, const Layout& l);
    void PaintAttachment(IDC& dc, const Layout& l);
    void PaintTime(IDC& dc, const Layout& l);
    void PaintFace(IDC& dc, const Layout& l) const;

    TFriends* const friends_;
    bool prepared_ = false;
    DString rich_;  // what the bubble says, with its first web address marked; empty: the text
    DString link_;  // that address
    std::array<TRectIG, 3> linkAreas_;
    int place_ = -1, height_ = 0, heightKey_ = 0;  // in its chat
};

// Stands at the top of a chat while older messages are fetched.
class TFrMessageLoading : public TFrMessage {
public:
    explicit TFrMessageLoading(TFriendChat& chat);
    TDibIG* GetFriendIcon() const override { return nullptr; }
};
