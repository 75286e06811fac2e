object Frame_Chat: TFrame_Chat
  Layout = loColumn
  Margin = 3
  object PanelDlg: TPanel
    Width = 160
    Height = 60
    Grow = True
    BevelOuter = bvNone
    object ScrollBarVert: TScrollBar { Width = 12; Height = 60; Align = alRight; Visible = False; OnChange = ScrollBarVertChange }
    object PaintBoxChat: TPaintBox
      Width = 148
      Height = 60
      Align = alClient
      OnPaint = PaintBoxChatPaint
      OnMouseDown = PaintBoxChatMouseDown
      OnMouseUp = PaintBoxChatMouseUp
      OnMouseMove = PaintBoxChatMouseMove
      OnMouseWheel = FrameMouseWheel
      OnContextPopup = PaintBoxChatContextPopup
      OnDragOver = PaintBoxChatDragOver
      OnDragDrop = PaintBoxChatDragDrop
    end
  end
  object PanelInf: TRowPanel
    object EditSendR: TEdit { Width = 80; Grow = True; OnKeyDown = EditSend0KeyDown }
    object BotSend: TButton { Caption = '{Q1}'; OnClick = BotSendClick }
  end
end
