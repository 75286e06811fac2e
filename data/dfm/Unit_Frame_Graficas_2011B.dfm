object Frame_Graficas_2011B: TFrame_Graficas_2011B
  Layout = loRow
  Margin = 0
  object PanelToolBar: TRowPanel { Margin = 0 }
  object PaintBoxGraficas: TPaintBox
    Grow = True
    Width = 100
    Height = 60
    OnPaint = PaintBoxGraficasPaint
    OnMouseDown = PaintBoxGraficasMouseDown
    OnMouseMove = PaintBoxGraficasMouseMove
    OnMouseUp = PaintBoxGraficasMouseUp
    OnMouseLeave = FrameMouseLeave
    OnMouseWheel = FrameMouseWheel
    OnContextPopup = PaintBoxGraficasContextPopup
  end
end
