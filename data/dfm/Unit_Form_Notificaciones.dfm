object Form_Notificaciones: TForm_Notificaciones
  BorderStyle = bsToolWindow
  ClientWidth = 260
  ClientHeight = 20
  object Timer: TTimer { Enabled = False; Interval = 50; OnTimer = TimerTimer }
end
