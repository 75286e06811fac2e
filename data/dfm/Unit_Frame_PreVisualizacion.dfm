object Frame_PreVisualizacion: TFrame_PreVisualizacion
  Layout = loColumn
  object ToolButtonPrev: TCheckBox { Caption = '{E183}'; OnClick = ToolButtonPrevClick }
  object PaintBox: TPaintBox { Width = 200; Height = 160; Grow = True; OnPaint = PaintBoxPaint }
  object TimerRepaint: TTimer { Enabled = False; OnTimer = TimerRepaintTimer }
end
