object Frame_Calendario: TFrame_Calendario
  Layout = loColumn
  object PaintBox: TPaintBox
    Grow = True
    Width = 100
    Height = 100
    OnPaint = PaintBoxPaint
    OnMouseDown = PaintBoxMouseDown
    OnMouseUp = PaintBoxMouseUp
    OnMouseMove = PaintBoxMouseMove
    OnMouseLeave = PaintBoxMouseLeave
    OnDragOver = PaintBoxDragOver
  end
end
