#pragma once
#include <memory>
#include <vector>

#include "online/friends/TFrMessage.h"

class ChatLook;
class TCFrame_Chat;

// The talk with one friend: those of the messages of TFriends that concern him, in the order of time, painted
// as speech bubbles. Main thread only.
//
// Heights are kept, and only bubbles in sight are painted: the cost of a picture doesn't grow with the talk.
class TFriendChat : public TElementoGPS {
public:
    enum Part : int { PART_None = -1, PART_Message = 1, PART_Link = 2 };

    explicit TFriendChat(TFriend& parent);
    ~TFriendChat() override;

    TCFrame_Chat* frame = nullptr;  // that shows it; only compared here
    int scrollTo = 0;               // the message that is to be brought into view once; 0: none

    TFriend* GetParentFriend() const;
    int getNumMessages() const { return int(messages_.size()); }
    TFrMessage& getMessage(int i) { return *messages_[size_t(i)]; }

    void SetEditTextNotSent(const DString& text);  // what the user typed, and hasn't sent
    DString GetEditTextNotSent() const;

    void PutLoadingMsg();                    // older messages are being fetched
    void QuitaLoading();                     // ... and have come
    void ShowFailure(const DString& error);  // ... and couldn't be had

    // Paints from `y` on, in an area that may be higher than what is seen of it; `y` becomes the end of the
    // last message. No message is lower than `minimumHeight`.
    void Pinta(IDC& dc, const TRectIG& area, int minimumHeight, int& y);
    // These two as it was last painted. False: that message isn't here, or was never painted.
    bool GetBubble(const TFrMessage& message, int& top, int& bottom) const;
    void GetMsgAt(int x, int y, int& index, int& part) const;

    bool TieneHijos() const override { return !messages_.empty(); }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;

private:
    friend class TFriends;
    friend class TFrMessage;
    void SetMessages(std::vector<TFrMessage*> messages);  // puts the placeholder in front
    ChatLook& InitObjs();
    void Measure(IDC& dc, const TRectIG& area, int minimumHeight);

    std::vector<TFrMessage*> messages_;  // not owned
    // of each message, from the first one's on, and the last one's end; empty: not known
    std::vector<int> tops_;
    int measuredFor_ = 0, start_ = 0;
    std::unique_ptr<TFrMessageLoading> loading_, formerLoading_;
    std::unique_ptr<ChatLook> look_;
};
