object Form_Esperar_URL: TForm_Esperar_URL
  Caption = '{E1}'
  Layout = loColumn
  object LabelSubtitulo: TLabel { WordWrap = True }
  object ProgressBar1: TProgressBar { Width = 360 }
  object LabelProgress: TLabel { }
  object PanelButtons: TButtonsPanel
    object BotCancelar: TButton { Kind = bkCancel; OnClick = BotCancelarClick }
  end
  object TimerProceso: TTimer { Enabled = False; Interval = 100; OnTimer = TimerProcesoTimer }
end
