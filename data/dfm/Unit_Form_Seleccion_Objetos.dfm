object Form_Seleccion_Objetos: TForm_Seleccion_Objetos
  Layout = loColumn
  Caption = '{J20}'
  object ListBoxObjetos: TListBox { Width = 300; Height = 220; Grow = True; OnDblClick = BotOkClick }
  object BotAbrirOtro: TButton { Caption = '{J21}'; OnClick = BotAbrirOtroClick }
  object Panel1: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
