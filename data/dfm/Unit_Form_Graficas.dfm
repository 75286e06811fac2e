object Form_Graficas: TForm_Graficas
  Caption = '{H2703}'
  Layout = loColumn
  inline Frame_Graficas1: TFrame_Graficas_2011B { Grow = True; Width = 620; Height = 290 }
  object PanelButtons: TButtonsPanel
    object BotClose: TButton { Kind = bkClose }
  end
end
