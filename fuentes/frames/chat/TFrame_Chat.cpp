/*
 * Shows the talk with one friend and sends him text, files and waypoints. The frame holds the
 * friend by a reference that can become empty, so Friend() and Chat() are asked anew at each use
 * and may give null. Painting drives the rest: it lays out the bubbles, measures the whole talk,
 * updates the scroll bar and only then brings a selected message into view, because the positions
 * of the bubbles come from the last painting. Scrolling therefore just changes offset_ and asks
 * for another painting. The floating panel wraps the frame, passes drags and selections on to it
 * and closes when the friend or his chat is gone.
 */
#include "frames/chat/TFrame_Chat.h"

#include "base/Meanwhile.h"
#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDCPaintBox.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/Menus.h"
#include "online/friends/TFriend.h"
#include "online/friends/TFriendChat.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/TextControls.h"
#include "vcl/input/DragAndDrop.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/online/FriendsCommands.h"

namespace {

constexpr int kLowestBubble = 32, kWheelStep = 96;
constexpr TCursor kArrow = 0, kLinkCursor = -7;
constexpr unsigned short kEnter = 13;

// Takes null as well, so that the result of LeeElementoDrag_VCL can be passed on unchecked.
bool CanBeSent(const TElementoGPS* e) { return e && (e->IsFile() || e->Tipo() == OBJ_Waypoint); }

}  // namespace

TFrame_Chat::TFrame_Chat(TControl* parent, TVisor_VarnoGPS& view, TFriend& with)
    : TFrame(parent), view_(view), friend_(&with) {
    Create_wx(parent);
    if (with.chat) EditSendR->Text = with.chat->GetEditTextNotSent();
}

TFrame_Chat::~TFrame_Chat() {
    if (!Chat()) return;
    // This has to come before the reset, after which Chat() gives null and the typed text could no
    // longer be handed over.
    Chat()->SetEditTextNotSent(DString(EditSendR->Text));
    Friend()->chat.reset();
}

void TFrame_Chat::DeclareControls() {
    using Self = TFrame_Chat;
    Find(PaintBoxChat, "PaintBoxChat");
    Find(ScrollBarVert, "ScrollBarVert");
    Find(EditSendR, "EditSendR");
    DeclareEventVCL(&Self::PaintBoxChatPaint, "TFrame_Chat::PaintBoxChatPaint");
    DeclareEventVCL(&Self::PaintBoxChatMouseDown, "TFrame_Chat::PaintBoxChatMouseDown");
    DeclareEventVCL(&Self::PaintBoxChatMouseUp, "TFrame_Chat::PaintBoxChatMouseUp");
    DeclareEventVCL(&Self::PaintBoxChatMouseMove, "TFrame_Chat::PaintBoxChatMouseMove");
    DeclareEventVCL(&Self::PaintBoxChatContextPopup, "TFrame_Chat::PaintBoxChatContextPopup");
    DeclareEventVCL(&Self::PaintBoxChatDragOver, "TFrame_Chat::PaintBoxChatDragOver");
    DeclareEventVCL(&Self::PaintBoxChatDragDrop, "TFrame_Chat::PaintBoxChatDragDrop");
    DeclareEventVCL(&Self::FrameMouseWheel, "TFrame_Chat::FrameMouseWheel");
    DeclareEventVCL(&Self::ScrollBarVertChange, "TFrame_Chat::ScrollBarVertChange");
    DeclareEventVCL(&Self::EditSend0KeyDown, "TFrame_Chat::EditSend0KeyDown");
    DeclareEventVCL(&Self::BotSendClick, "TFrame_Chat::BotSendClick");
}

TFriend* TFrame_Chat::Friend() const { return dynamic_cast<TFriend*>(static_cast<TElementoGPS*>(friend_)); }

TFriendChat* TFrame_Chat::Chat() const { return Friend() ? Friend()->chat.get() : nullptr; }

// ---- Painting

void TFrame_Chat::PaintBoxChatPaint(TvclObject*) {
    IDCPaintBox dc(PaintBoxChat);
    dc.screen_scale *= float(CurrentTheme.textScale);  // letters as large as the desktop's
    dc.Clear(SkinVarnoGPS.IsDark() ? SkinVarnoGPS[TSkinVarnoGPS::BackgroundWin] : TColoresIG::White);
    TFriendChat* const chat = Chat();
    if (!chat) return;
    // The chat's own request to show a message, where 0 stands for none. It is cleared below so
    // that it is obeyed once and not at each painting.
    if (chat->scrollTo > 0 && chat->scrollTo < chat->getNumMessages())
        selected_ = &chat->getMessage(chat->scrollTo);
    chat->scrollTo = 0;

    // Pinta starts at the top of the talk, which lies offset_ pixels above the box, and moves end
    // down past the last bubble. With an offset of 200 and a talk 900 high, end goes from -200 to
    // 700, and adding the offset gives 900 again.
    int end = -offset_;
    chat->Pinta(dc, dc.GetClientRect(), ScaledForText(kLowestBubble), end);
    contentHeight_ = offset_ + end;
    const int before = offset_;
    {
        // Setting the bar calls ScrollBarVertChange, which without this flag would scroll the talk
        // in the middle of its painting.
        const Meanwhile notByUser(updatingScrollBar_, true);
        dc.ActuScrollPostPaint(ScrollBarVert, contentHeight_, offset_);
    }
    // The update may have corrected the offset, and then the bubbles have just been drawn at the
    // old one.
    if (offset_ != before) PaintBoxChat->Invalidate();
    const std::array<int, 3> now{chat->getNumMessages(), PaintBoxChat->Height, contentHeight_};
    // The selected message is sought only after the count, the box or the talk has changed size.
    // Doing it at each painting would pull the user back whenever he scrolls away from it.
    if (std::exchange(painted_, now) != now) Visualiza_Select();
}

void TFrame_Chat::ScrollTo(int offset) {
    // A talk of 900 in a box of 300 can be scrolled from 0 to 600. The inner max gives 0 for a
    // talk shorter than the box, since clamp needs an upper limit that isn't below the lower one.
    offset_ = std::clamp(offset, 0, std::max(contentHeight_ - PaintBoxChat->Height, 0));
    PaintBoxChat->Invalidate();
}

void TFrame_Chat::Visualiza_Select() {
    auto* const message = dynamic_cast<TFrMessage*>(static_cast<TElementoGPS*>(selected_));
    int top = 0, bottom = 0;
    if (!message || !Chat() || !Chat()->GetBubble(*message, top, bottom)) return;
    const int height = PaintBoxChat->Height;
    // Puts the bottom of the bubble at the bottom of the box. With an offset of 100, a box of 300
    // and a bubble from 350 to 420, the new offset is 220. A bubble higher than the box shows its
    // end.
    if (top < 0 || bottom > height) ScrollTo(offset_ + bottom - height);
}

void TFrame_Chat::Set_Seleccionado(TElementoGPS& element) {
    if (!Chat() || !Chat()->Busca_Elemento_GPS(element)) return;
    selected_ = &element;
    painted_ = {};  // it may not have been painted yet
    PaintBoxChat->Invalidate();
}

// ---- Scrolling

void TFrame_Chat::ScrollBarVertChange(TvclObject*) {
    if (!updatingScrollBar_) ScrollTo(ScrollBarVert->Position);
}

void TFrame_Chat::FrameMouseWheel(TvclObject*, TShiftState, int turn, TPointIG&, bool& handled) {
    handled = true;
    // Only the direction of the turn counts, not its size: a negative one goes down towards the
    // newer end of the content.
    ScrollTo(offset_ + (turn < 0 ? kWheelStep : -kWheelStep));
}

// ---- Writing

void TFrame_Chat::BotSendClick(TvclObject*) {
    const DString text = EditSendR->Text;
    TFriend* const receiver = Friend();
    // When the message isn't sent, the text stays in the field and can be tried again.
    if (!receiver || !text.strlen() || !Friends_SendMessage(view_, *receiver, text, MSG_Text)) return;
    EditSendR->Text = DString();
}

void TFrame_Chat::EditSend0KeyDown(TvclObject*, unsigned short& key, TShiftState) {
    if (key != kEnter) return;
    // Clearing the key keeps the field from handling Enter itself.
    key = 0;
    BotSendClick(nullptr);
}

// ---- The mouse

TFrMessage* TFrame_Chat::MessageAt(int x, int y, int& part) const {
    // Stays -1 without a chat or when no bubble is hit, and the result is then null.
    int index = -1;
    part = TFriendChat::PART_None;
    if (Chat()) Chat()->GetMsgAt(x, y, index, part);
    return index >= 0 ? &Chat()->getMessage(index) : nullptr;
}

void TFrame_Chat::PaintBoxChatMouseDown(TvclObject*, TMouseButton, TShiftState, int x, int y) {
    TFrMessage* const message = MessageAt(x, y, pressedPart_);
    pressed_ = message;
    if (message) view_.SetObjetoSeleccionado(message, -1, true);
}

void TFrame_Chat::PaintBoxChatMouseUp(TvclObject*, TMouseButton, TShiftState, int x, int y) {
    int part = TFriendChat::PART_None;
    TFrMessage* const message = MessageAt(x, y, part);
    // A click needs the press and the release on the same part of the same message, so dragging
    // off a link cancels it. It is worked out before pressed_ is cleared.
    const bool clicked = message && message == pressed_ && part == pressedPart_;
    pressed_ = {};
    if (clicked && part == TFriendChat::PART_Link) Click_Command_Friends_DownloadAtach(view_, *message);
}

void TFrame_Chat::PaintBoxChatMouseMove(TvclObject*, TShiftState, int x, int y) {
    int part = TFriendChat::PART_None;
    MessageAt(x, y, part);
    PaintBoxChat->Cursor = part == TFriendChat::PART_Link ? kLinkCursor : kArrow;
}

void TFrame_Chat::PaintBoxChatContextPopup(TvclObject*, const TPointIG& p, bool& handled) {
    handled = true;
    TVectorComandas commands;
    view_.SetMenuPopup1(commands, CME_Tree, nullptr);
    if (commands.Numero()) ExecContextMenu(PaintBoxChat, this, commands, p, &view_);
}

void TFrame_Chat::PaintBoxChatDragOver(TvclObject*, TvclObject* source, int, int, TDragState, bool& accept) {
    accept = Friend() && CanBeSent(view_.LeeElementoDrag_VCL(source));
}

void TFrame_Chat::Drop(TvclObject* source) {
    TElementoGPS* const dropped = view_.LeeElementoDrag_VCL(source);
    if (!Friend() || !CanBeSent(dropped)) return;
    // The sending waits until the drop has been dealt with. By then the element, the friend or the
    // frame may be gone, so the task holds references that it checks again, and not the frame
    // itself.
    view_.Post([&view = view_, sent = RefElemento(dropped), with = friend_] {
        auto* const receiver = dynamic_cast<TFriend*>(static_cast<TElementoGPS*>(with));
        if (sent && receiver) Click_Command_Popup_SendTo_Friend_paso2(view, *sent, *receiver);
    });
}

// ---- The panel

void TCFrame_Chat::Open(TVisor_VarnoGPS& view, TFriend& with) {
    if (with.chat->frame) return with.chat->frame->frame->EditSendR->SetFocus();
    auto* const panel = new TCFrame_Chat(view, with);
    if (!view.Muestra_Frame(panel, CMD_Chat)) return;
    // Noted only once the panel is shown, as a later Open trusts this pointer to find the field to
    // focus.
    with.chat->frame = panel;
    panel->frame->EditSendR->SetFocus();
}

void TCFrame_Chat::GetTitle(DString& title) {
    title = PtrIdiomaDef->Menu[795];  // "Chat with"
    // Until Construct has made the frame, the friend given at the opening is used. Afterwards
    // friend_ may refer to somebody who no longer exists, so the frame is asked, which gives null
    // in that case.
    if (TFriend* with = frame ? frame->Friend() : &friend_) title << " " << with->GetName();
}

void TCFrame_Chat::Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) {
    // The closing is a delayed one, so the frame can still be used on the next line.
    if (!frame->Friend() || !frame->Friend()->chat) CloseFrame8_delay();
    frame->PaintBoxChat->Invalidate();
}

bool TCFrame_Chat::Takes(TDragDropDataZKV& drag) const {
    return frame->Friend() && CanBeSent(view_.LeeElementoDrag_VCL(drag.source));
}

bool TCFrame_Chat::DragOver(TDragDropDataZKV& drag) { return drag.accept = Takes(drag); }

bool TCFrame_Chat::DropFiles(TDragDropDataZKV& drag) {
    if (!Takes(drag)) return false;
    frame->Drop(drag.source);
    return true;
}
