object Frame_Propiedades: TFrame_Propiedades
  Left = 0
  Top = 0
  Width = 260
  Height = 300
  OnResize = FrameResize
  OnMouseWheel = FrameMouseWheel
  object PanelNav2: TPanel
    Left = 0
    Top = 0
    Width = 260
    Height = 26
    Align = alTop
    BevelOuter = bvNone
    object PaintBoxNav: TPaintBox
      Left = 0
      Top = 0
      Width = 260
      Height = 26
      Align = alClient
      OnPaint = PaintBoxNavPaint
      OnMouseDown = PaintBoxNavMouseDown
      OnMouseMove = PaintBoxNavMouseMove
      OnMouseUp = PaintBoxNavMouseUp
      OnMouseLeave = FrameMouseLeave
      OnDblClick = PanelNavClick
    end
  end
  object ComboBoxMultiple: TComboBox
    Left = 0
    Top = 26
    Width = 260
    Height = 21
    Align = alTop
    Visible = False
    OnChange = ComboBoxMultipleChange
  end
  object PanelPaint: TPanel
    Left = 0
    Top = 47
    Width = 260
    Height = 253
    Align = alClient
    BevelOuter = bvNone
    Visible = False
    object ScrollBarProps: TScrollBar
      Left = 248
      Top = 0
      Width = 12
      Height = 253
      Align = alRight
      OnChange = ScrollBarPropsChange
    end
    object PaintBoxProps: TPaintBox
      Left = 0
      Top = 0
      Width = 248
      Height = 253
      Align = alClient
      OnPaint = PaintBoxPropsPaint
      OnMouseDown = PaintBoxPropsMouseDown
      OnMouseMove = PaintBoxPropsMouseMove
      OnMouseUp = PaintBoxPropsMouseUp
      OnMouseLeave = PaintBoxPropsMouseLeave
      OnDblClick = PaintBoxPropsDblClick
      OnContextPopup = PaintBoxPropsContextPopup
      OnDragOver = PaintBoxPropsDragOver
    end
  end
end
