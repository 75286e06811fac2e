object Form_Seleccionar_Tecla: TForm_Seleccionar_Tecla
  Layout = loFields
  Caption = '{E1}'
  object PanelComanda: TColumnPanel
    object LabelComanda: TLabel { Font.Style = [fsBold] }
  end
  object LabelTecla: TLabel { Caption = '{H21516}' }
  object HotKeyTecla: THotKey { Grow = True }
  object BotonPocket: TButton { Behind = True; Caption = '{H21532}'; OnClick = BotonPocketClick }
  object PanelButtons: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
