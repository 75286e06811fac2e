#pragma once
#include <array>

#include "elements/lifetime/RefElemento.h"
#include "frames/shell/TGestorFormsPpal.h"

class TButton;
class TCFrame_Chat;
class TEdit;
class TFriend;
class TFriendChat;
class TFrMessage;
class TPaintBox;
class TScrollBar;
class TVisor_VarnoGPS;

// The talk with one friend: bubbles to scroll through, and a field to write in. Files and waypoints that are
// dropped on it are sent to him. Closing it keeps what was typed.
class TFrame_Chat : public TFrame {
public:
    TFrame_Chat(TControl* parent, TVisor_VarnoGPS& view, TFriend& with);
    ~TFrame_Chat() override;
    void DeclareControls() override;

    TFriend* Friend() const;                       // null once he is gone
    void Set_Seleccionado(TElementoGPS& element);  // brings a message of this talk into view
    void Drop(TvclObject* source);                 // sends what is dragged from there
    int Offset() const { return offset_; }

    TPaintBox* PaintBoxChat = nullptr;
    TEdit* EditSendR = nullptr;

private:
    TFriendChat* Chat() const;
    TFrMessage* MessageAt(int x, int y, int& part) const;
    void Visualiza_Select();
    void ScrollTo(int offset);

    void PaintBoxChatPaint(TvclObject*);
    void PaintBoxChatMouseDown(TvclObject*, TMouseButton, TShiftState, int x, int y);
    void PaintBoxChatMouseUp(TvclObject*, TMouseButton, TShiftState, int x, int y);
    void PaintBoxChatMouseMove(TvclObject*, TShiftState, int x, int y);
    void PaintBoxChatContextPopup(TvclObject*, const TPointIG& p, bool& handled);
    void PaintBoxChatDragOver(TvclObject*, TvclObject* source, int, int, TDragState, bool& accept);
    void PaintBoxChatDragDrop(TvclObject*, TvclObject* source, int, int) { Drop(source); }
    void FrameMouseWheel(TvclObject*, TShiftState, int turn, TPointIG&, bool& handled);
    void ScrollBarVertChange(TvclObject*);
    void EditSend0KeyDown(TvclObject*, unsigned short& key, TShiftState);
    void BotSendClick(TvclObject*);

    TVisor_VarnoGPS& view_;
    const RefElemento friend_;
    TScrollBar* ScrollBarVert = nullptr;
    int offset_ = 0;                // pixels of the talk above what is seen
    int contentHeight_ = 0;         // when it was last painted
    std::array<int, 3> painted_{};  // ... with so many messages, the height of the box, and that of them all
    RefElemento selected_;          // to be brought into view
    RefElemento pressed_;           // under the last press of the mouse
    int pressedPart_ = -1;
    bool updatingScrollBar_ = false;
};

// Its panel, which closes with the friend.
class TCFrame_Chat : public TFrameFlotante {
public:
    static void Open(TVisor_VarnoGPS& view, TFriend& with);  // whose chat exists; to write in it

    TCFrame_Chat(TVisor_VarnoGPS& view, TFriend& with) : view_(view), friend_(with) {}
    void Construct() override { frame = new TFrame_Chat(this, view_, friend_); }
    void GetTitle(DString& title) override;
    int GetDefaultPos() override { return 2; }  // at the right
    void GetRecomendedSizes(int& width, int& height) override { width = height = 300; }
    TFrame* GetFrame() override { return frame; }
    void Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) override;
    void Set_Seleccionado(TElementoGPS& element, long long) override { frame->Set_Seleccionado(element); }
    bool DragOver(TDragDropDataZKV& drag) override;
    bool DropFiles(TDragDropDataZKV& drag) override;

    TFrame_Chat* frame = nullptr;

private:
    bool Takes(TDragDropDataZKV& drag) const;

    TVisor_VarnoGPS& view_;
    TFriend& friend_;  // only to begin with
};
