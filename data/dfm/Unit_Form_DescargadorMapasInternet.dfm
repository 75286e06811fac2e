object Form_DescargadorMapasInternet: TForm_DescargadorMapasInternet
  Caption = '{H2332}'
  Layout = loColumn
  object LabelDescripcion: TLabel { WordWrap = True }
  object LabelInternet2: TLabel { Font.Style = [fsUnderline]; Cursor = crHandPoint; OnClick = LabelInternet2Click }
  object ProgressBar1: TProgressBar { Width = 420 }
  object lblStatus: TLabel { }
  object PanelButtons: TButtonsPanel
    object BotonDescargar: TButton { Kind = bkOK; OnClick = BotonDescargarClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
  object TimerProceso: TTimer { Enabled = False; Interval = 100; OnTimer = TimerProcesoTimer }
end
