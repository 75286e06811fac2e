/*
 * Keeps one friend's talk as a column of bubbles and paints the part of it that is in sight.
 * SetMessages takes the list and forgets the layout; the next Pinta has Measure rebuild it as
 * running sums of heights, then paints from the first visible message down. GetBubble and GetMsgAt
 * answer from that same layout and from where the last Pinta began, so they find nothing until the
 * talk has been painted again. While older messages are being fetched, a placeholder is the first
 * element of the list, and the methods that touch it rely on that place.
 */
#include "online/friends/TFriendChat.h"

#include "commands/Commands.h"
#include "drawing/IDC.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "online/friends/ChatLook.h"
#include "online/friends/TFriend.h"

// ---- The look

ChatLook::ChatLook() : states_(CacheBMP->Carga_DIB_symbols_skins("chat_messages_status")) {
    constexpr int kBorder = 10, kTextSize = 16, kSmallSize = 10;
    textFont.Create("Arial", kTextSize, 1, false);
    linkFont.Create("Arial", kTextSize, 1, false, 0, true);
    smallFont.Create("Arial", kSmallSize, 1, false);
    const TDibIGyMask* const skin = CacheBMP->Carga_DIB_symbols_skins("chat_bubble");
    if (!skin) return;
    // The flip is done on a copy, so the skin in the cache stays as it was. Both bubbles keep
    // pointers to these two members.
    picture_ = mirroredPicture_ = *skin;
    mirroredPicture_.FlipX();
    bubble_.dib = &picture_;
    mirroredBubble_.dib = &mirroredPicture_;
    bubble_.Init(kBorder);
    mirroredBubble_.Init(kBorder);
}

void ChatLook::PaintBubble(IDC& dc, const TRectIG& place, bool mirrored, const TColorIG& plain) const {
    if (HasBubble()) return (mirrored ? mirroredBubble_ : bubble_).Pinta(dc, place, false);
    dc.SetPen(plain);
    dc.SetBrush(plain);
    dc.Rectangle(place);
}

// The strip's cells are squares as wide as it is high, drawn at half size. With a height of 40 and
// scale 1, cell 2 is read from x 80 to 120 and drawn 20 by 20 around `middle`; 20 is returned, or
// 0 without a strip.
int ChatLook::PaintStatus(IDC& dc, int cell, int middle, int top, float scale) const {
    const int size = states_ ? std::abs(states_->Height()) : 0, shown = int(float(size) * scale);
    if (size)
        dc.StretchDIBits_Transparent({middle - shown / 4, top, middle + shown / 4, top + shown / 2},
                                     {cell * size, 0, (cell + 1) * size, size}, *states_);
    return shown / 2;
}

// ---- The talk

TFriendChat::TFriendChat(TFriend& parent) : TElementoGPS(OBJ_FriendChat, &parent) {}

// Defined here because the header only declares ChatLook, and destroying `look_` needs the whole
// type.
TFriendChat::~TFriendChat() = default;

ChatLook& TFriendChat::InitObjs() {
    if (!look_) look_ = std::make_unique<ChatLook>();
    return *look_;
}

TFriend* TFriendChat::GetParentFriend() const { return static_cast<TFriend*>(padre); }

void TFriendChat::SetEditTextNotSent(const DString& text) { GetParentFriend()->unsentText = text; }
DString TFriendChat::GetEditTextNotSent() const { return GetParentFriend()->unsentText; }

// Expects a list without the placeholder, or it would be in it twice.
void TFriendChat::SetMessages(std::vector<TFrMessage*> messages) {
    if (loading_) messages.insert(messages.begin(), loading_.get());
    messages_ = std::move(messages);
    for (size_t i = 0; i < messages_.size(); i++) messages_[i]->place_ = int(i);
    tops_.clear();
}

void TFriendChat::PutLoadingMsg() {
    std::vector<TFrMessage*> messages = messages_;
    // The old placeholder must leave the copy before it is destroyed below.
    if (loading_) messages.erase(messages.begin());
    formerLoading_.reset();
    loading_ = std::make_unique<TFrMessageLoading>(*this);
    SetMessages(std::move(messages));
}

void TFriendChat::QuitaLoading() {
    if (!loading_) return;
    // It is kept, not destroyed, so that Busca_Elemento_GPS still knows it; with `loading_` null,
    // SetMessages doesn't put it in front again.
    formerLoading_ = std::move(loading_);
    SetMessages({messages_.begin() + 1, messages_.end()});
    scrollTo = getNumMessages() - 1;
}

void TFriendChat::ShowFailure(const DString& error) {
    if (!loading_) return;
    loading_->SetText(error);
    tops_.clear();
}

// ---- Painting

void TFriendChat::Measure(IDC& dc, const TRectIG& area, int minimumHeight) {
    constexpr int kScaleSteps = 100;  // widths and scales that differ have different keys
    // A width of 320 at scale 1.5 gives 1 + 320000 + 150 = 320151.
    const int key = 1 + area.Ancho() * 10 * kScaleSteps + int(dc.GetFontScreenScale() * kScaleSteps);
    if (!tops_.empty() && key == measuredFor_) return;
    measuredFor_ = key;
    // Heights of 30 and 50 give 0, 30, 80: one entry more than there are messages.
    tops_.assign(1, 0);
    tops_.reserve(messages_.size() + 1);
    for (TFrMessage* message : messages_) {
        if (message->heightKey_ != key) {
            message->height_ =
                message->PintaGloboChat(dc, {area.left, 0, area.right, minimumHeight}, *this, true);
            message->heightKey_ = key;
        }
        tops_.push_back(tops_.back() + message->height_);
    }
}

void TFriendChat::Pinta(IDC& dc, const TRectIG& area, int minimumHeight, int& y) {
    Measure(dc, area, minimumHeight);
    start_ = y;
    y += tops_.back();
    // With tops 0, 30, 80 and 40 pixels hidden, the first top beyond is 80, so painting starts one
    // before it, at message 1. A talk that begins below the area's top would give -1, hence the
    // maximum with 0.
    const auto hidden = std::ranges::upper_bound(tops_, area.top - start_);
    for (size_t i = size_t(std::max<ptrdiff_t>(hidden - tops_.begin() - 1, 0)); i < messages_.size(); i++) {
        const int top = start_ + tops_[i];
        if (top >= area.bottom) break;
        messages_[i]->PintaGloboChat(dc, {area.left, top, area.right, top + minimumHeight}, *this, false);
    }
}

bool TFriendChat::GetBubble(const TFrMessage& message, int& top, int& bottom) const {
    const size_t place = size_t(message.place_);
    // `place_` is just the index last written, so the pointer is compared too.
    if (place >= messages_.size() || messages_[place] != &message || place + 1 >= tops_.size()) return false;
    top = start_ + tops_[place];
    bottom = start_ + tops_[place + 1];
    return true;
}

void TFriendChat::GetMsgAt(int x, int y, int& index, int& part) const {
    index = -1;
    part = PART_None;
    // With tops 0, 30, 80, a height of 30 belongs to message 1, while 80 is past the end and hits
    // nothing.
    const auto below = std::ranges::upper_bound(tops_, y - start_);
    if (below == tops_.begin() || below == tops_.end()) return;
    index = int(below - tops_.begin()) - 1;
    part = messages_[size_t(index)]->IsOnLink(x, y) ? PART_Link : PART_Message;
}

// ---- As an element

int TFriendChat::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    for (TFrMessage* message : messages_) children.Anyade(message);
    return getNumMessages();
}

bool TFriendChat::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return &e == this || &e == loading_.get() || &e == formerLoading_.get() ||
           std::ranges::find(messages_, &e) != messages_.end();
}

int TFriendChat::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    menu.Anyade_Comanda(CMD_SendMessage);
    return true;
}
