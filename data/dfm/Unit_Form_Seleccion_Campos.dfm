object Form_Seleccion_Campos: TForm_Seleccion_Campos
  Layout = loColumn
  Caption = '{I43}'
  inline Frame_Seleccion_Campos1: TFrame_Seleccion_Campos { Grow = True }
  object PanelBots1: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
