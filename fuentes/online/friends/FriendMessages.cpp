// The messages of TFriends.
#include <algorithm>

#include "base/TAppIcon.h"
#include "online/friends/TFriendChat.h"
#include "online/friends/TFriends.h"
#include "online/friends/TProtocolo_cPosServer.h"

static bool IsEarlier(const std::unique_ptr<TFrMessage>& a, const std::unique_ptr<TFrMessage>& b) {
    return a->time < b->time;
}

TFrMessage* TFriends::BuscaMensajeID(int serverId) {
    const auto found = messageById_.find(serverId);
    return found == messageById_.end() ? nullptr : found->second;
}

TFrMessage* TFriends::TakeNewMessage() { return BuscaMensajeID(std::exchange(newMessage_, 0)); }
TFrMessage* TFriends::TakeReadMessage() { return BuscaMensajeID(std::exchange(readMessage_, 0)); }

TFrMessage* TFriends::TakeFailedMessage() {
    while (!failedMessages_.empty()) {
        const auto found = messageByLocalId_.find(failedMessages_.front());
        failedMessages_.erase(failedMessages_.begin());
        if (found != messageByLocalId_.end()) return found->second;
    }
    return nullptr;
}

int TFriends::GetNumeroMensajesTotal() const {
    return int(std::ranges::count_if(messages_, [&](const auto& m) {
        return m->IsUnread() && m->receiver == own.id && m->sender != own.id;
    }));
}

void TFriends::UpdateIconBadget() { TAppIcon::SetBadgeNumber(GetNumeroMensajesTotal()); }

TFrMessage& TFriends::CreaMensajeEnviandoID0(int localId, const DString& text, ETypeMsgFr type,
                                             int receiver) {
    TFrMessage*& message = messageByLocalId_[localId];
    if (message) return *message;
    message = messages_.emplace_back(std::make_unique<TFrMessage>(this, 0)).get();
    message->localId = localId;
    message->status = MSG_Created;
    message->type = type;
    message->text = text;
    message->sender = own.id;
    message->receiver = receiver;
    return *message;
}

bool TFriends::LeeMensajes(int friendId, int count, DString& error, bool now) {
    return TProtocolo_cPosServer::Get().wGetMessages(friendId, count, error, now);
}

bool TFriends::DeleteMessages(TFriend& person, DString& error) {
    if (!TProtocolo_cPosServer::Get().wDeleteMessages(person.id, error)) return false;
    if (person.chat) person.chat->SetMessages({});
    const auto gone = std::ranges::stable_partition(
        messages_, [&](const auto& message) { return !message->RelacionadoConFriend(person.id); });
    for (auto& message : gone) {
        messageById_.erase(message->serverId);
        messageByLocalId_.erase(message->localId);
        Retire(std::move(message));
    }
    messages_.erase(gone.begin(), gone.end());
    return true;
}

// ---- Chats

void TFriends::SyncMsgChat(TFriend& person) {
    if (!person.chat) return;
    std::vector<TFrMessage*> his;
    for (const auto& message : messages_) {
        if (!message->RelacionadoConFriend(person.id)) continue;
        message->outgoing = message->receiver == person.id;
        his.push_back(message.get());
    }
    person.chat->SetMessages(std::move(his));
}

void TFriends::ActuChats(int friendId) {
    TFriend* const asked = friendId ? BuscaFriendMID(friendId) : nullptr;
    if (asked && asked->chat) {
        SyncMsgChat(*asked);
        asked->chat->QuitaLoading();
        return;
    }
    for (TFriend& person : friends_) SyncMsgChat(person);
    SyncMsgChat(all_);
}

void TFriends::ResetPendingMessages() {
    for (TFriend& person : friends_) person.ResetPendingMessages();
}

// ---- What the service has told

void TFriends::MergeMessages(std::vector<MessageRecord> list) {
    std::vector<int> turnedRead;
    for (MessageRecord& record : list) {
        TFrMessage*& message = messageById_[record.id];
        if (!message) {
            message = messages_.emplace_back(std::make_unique<TFrMessage>(this, record.id)).get();
            message->status = record.status;
            if (record.status >= MSG_Delivered && record.status < MSG_Read && record.sender != own.id)
                newMessage_ = record.id;
        }
        if (message->status <= MSG_Read && record.status == MSG_Read) {
            turnedRead.push_back(record.id);
            if (record.sender == own.id) readMessage_ = record.id;
        }
        message->Take(std::move(record));
    }
    if (!std::ranges::is_sorted(messages_, IsEarlier)) std::ranges::stable_sort(messages_, IsEarlier);
    TProtocolo_cPosServer::Get().SetMessageStatus(std::move(turnedRead), MSG_ReadAcknowledged);
}

void TFriends::MessageSent(int localId, int serverId, const DString& error, bool awaited) {
    const auto found = messageByLocalId_.find(localId);
    if (found == messageByLocalId_.end()) return;
    TFrMessage& message = *found->second;
    if (serverId) {
        message.serverId = serverId;
        const auto [known, isNew] = messageById_.try_emplace(serverId, &message);
        if (!isNew && known->second != &message) {  // a list that came meanwhile has brought it
            TFrMessage* const twice = std::exchange(known->second, &message);
            message.status = twice->status;
            const auto place = std::ranges::find(messages_, twice, &std::unique_ptr<TFrMessage>::get);
            Retire(std::move(*place));
            messages_.erase(place);
            ActuChats(0);
        }
    } else {
        message.status = MSG_Failed;
        message.errorText = error;
        if (!awaited) failedMessages_.push_back(localId);
        ActuChats(0);  // one with a file isn't in its chat yet
    }
    messagesVersion++;
}

void TFriends::MessagesFailed(int friendId, const DString& error) {
    TFriend* const person = BuscaFriendMID(friendId);
    if (!person || !person->chat) return;
    person->chat->ShowFailure(error);
    person->messagesAsked = false;  // they are, once the service answers again
    messagesVersion++;
}

void TFriends::StatusConfirmed(const std::vector<int>& messages, int status, bool ok) {
    for (const int id : messages) {
        TFrMessage* const message = BuscaMensajeID(id);
        if (!message) continue;
        if (ok) message->status = std::max(message->status, status);
        message->pendingStatus = 0;
    }
    messagesVersion++;
}
