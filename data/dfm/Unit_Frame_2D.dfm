object Frame_2D: TFrame_2D
  Left = 0
  Top = 0
  Width = 600
  Height = 400
  object PanelToolBars: TPanel
    Left = 0
    Top = 0
    Width = 600
    Height = 26
    Align = alTop
    BevelOuter = bvNone
  end
  object Panel_Mapa: TPanel
    Left = 0
    Top = 26
    Width = 600
    Height = 374
    Align = alClient
    BevelOuter = bvNone
    object PanelScrollHoriz: TPanel
      Left = 0
      Top = 354
      Width = 600
      Height = 20
      Align = alBottom
      BevelOuter = bvNone
      object PanelHorizDerecha: TPanel
        Left = 580
        Top = 0
        Width = 20
        Height = 20
        Align = alRight
        BevelOuter = bvNone
      end
      object ScrollBarHorizontal: TScrollBar
        Left = 0
        Top = 0
        Width = 580
        Height = 20
        Align = alClient
        Max = 10000
        OnChange = ScrollBarHorizontalChange
      end
    end
    object ScrollBarVertical: TScrollBar
      Left = 580
      Top = 0
      Width = 20
      Height = 354
      Align = alRight
      Max = 10000
      OnChange = ScrollBarVerticalChange
    end
    object Panel_Mapa_2: TPanel
      Left = 0
      Top = 0
      Width = 580
      Height = 354
      Align = alClient
      BevelOuter = bvNone
      object PaintBoxGPS: TPaintBox
        Left = 0
        Top = 0
        Width = 580
        Height = 354
        Align = alClient
        OnResize = Panel_MapaResize
        OnPaint = PaintBoxGPSPaint
        OnMouseDown = PaintBoxGPSMouseDown
        OnMouseMove = PaintBoxGPSMouseMove
        OnMouseUp = PaintBoxGPSMouseUp
        OnMouseLeave = PaintBoxGPSMouseLeave
        OnDblClick = PaintBoxGPSDblClick
        OnContextPopup = PaintBoxGPSContextPopup
        OnDragOver = PaintBoxGPSDragOver
        OnDragDrop = PaintBoxGPSDragDrop
      end
    end
  end
end
