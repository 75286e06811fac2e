object Form_Select_Track_Descargar: TForm_Select_Track_Descargar
  Layout = loColumn
  Caption = '{E1}'
  object LabelDescripcion: TLabel { Caption = '{Z21}'; WordWrap = True }
  object ListBoxTracks: TListBox { Grow = True; Height = 160; OnDblClick = BotDescargarClick }
  object PanelButtons: TButtonsPanel
    object BotDescargar: TButton { Kind = bkOK; Caption = '{K30}'; OnClick = BotDescargarClick }
    object BotDescargarTodos: TButton { Caption = '{Z69}'; OnClick = BotDescargarTodosClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
