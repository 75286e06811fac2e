object Frame_Lista_Elementos: TFrame_Lista_Elementos
  Width = 300
  Height = 150
  object PanelBotonesUpDown: TPanel
    BevelOuter = bvNone
    Width = 34
    Height = 150
    Align = alLeft
    Visible = False
    object BotSubir: TButton { Caption = '▲'; Hint = '{H21602}'; Top = 0; Width = 34; Height = 26; Align = alTop; OnClick = BotSubirClick }
    object BotBajar: TButton { Caption = '▼'; Hint = '{H21603}'; Top = 26; Width = 34; Height = 26; Align = alTop; OnClick = BotBajarClick }
  end
  object PanelTabla: TPanel
    Width = 264
    Height = 150
    Align = alClient
    BevelOuter = bvNone
    object ScrollBarHorizontal: TScrollBar { Width = 264; Height = 12; Align = alBottom; Visible = False; OnChange = ScrollBarHorizontalChange }
    object ScrollBarVert: TScrollBar { Width = 12; Height = 150; Align = alRight; Visible = False; OnChange = ScrollBarVertChange }
    object PaintBoxTabla: TPaintBox
      Width = 264
      Height = 150
      Align = alClient
      OnPaint = PaintBoxTablaPaint
      OnResize = PaintBoxTablaResize
      OnMouseDown = PaintBoxTablaMouseDown
      OnMouseMove = PaintBoxTablaMouseMove
      OnMouseUp = PaintBoxTablaMouseUp
      OnMouseLeave = PaintBoxTablaMouseLeave
      OnMouseWheel = FrameMouseWheel
      OnDblClick = PaintBoxTablaDblClick
      OnContextPopup = PaintBoxTablaContextPopup
      OnDragOver = PaintBoxTablaDragOver
      OnKeyDown = PaintBoxKeyDown
      OnKeyUp = PaintBoxKeyUp
    end
  end
end
