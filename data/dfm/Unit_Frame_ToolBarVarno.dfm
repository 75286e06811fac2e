object Frame_ToolBarVarno: TFrame_ToolBarVarno
  object PaintBox: TPaintBox
    Align = alClient
    OnPaint = PaintBoxPaint
    OnMouseDown = PaintBoxMouseDown
    OnMouseUp = PaintBoxMouseUp
    OnMouseMove = PaintBoxMouseMove
    OnMouseLeave = PaintBoxMouseLeave
    OnContextPopup = PaintBoxContextPopup
    OnDragOver = PaintBoxDragOver
    OnDragDrop = PaintBoxDragDrop
  end
  object TimerComandaPulsada: TTimer { Enabled = False; Interval = 30; OnTimer = TimerComandaPulsadaTimer }
end
