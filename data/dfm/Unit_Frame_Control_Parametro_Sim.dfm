object Frame_Control_Parametro_Sim: TFrame_Control_Parametro_Sim
  Layout = loRow
  Margin = 0
  object PaintBoxParam: TPaintBox
    Width = 70
    Height = 28
    Hint = '{D21310}'
    OnPaint = PaintBoxParamPaint
    OnDblClick = PaintBoxParamDblClick
    OnMouseDown = PaintBoxParamMouseDown
    OnMouseMove = PaintBoxParamMouseMove
    OnMouseUp = PaintBoxParamMouseUp
  end
  object EditValor: TEdit { Visible = False; Width = 80; OnExit = EditValorExit; OnKeyDown = EditValorKeyDown }
  object TimerSim: TTimer { Enabled = False; Interval = 30; OnTimer = TimerSimTimer }
end
