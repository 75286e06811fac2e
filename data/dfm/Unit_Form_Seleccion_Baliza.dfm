object Form_Seleccion_Baliza: TForm_Seleccion_Baliza
  Layout = loColumn
  Caption = '{L8}'
  object ListBoxBalizas: TListBox { Width = 340; Height = 280; Grow = True; OnDblClick = BotOkClick }
  object BotAbrir: TButton { Caption = '{L10}'; OnClick = BotAbrirClick }
  object Panel1: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
