object Form_Notificaciones: TForm_Notificaciones
  ClientWidth = 260
  ClientHeight = 20
  object Timer: TTimer { Enabled = False; Interval = 50; OnTimer = TimerTimer }
end
