object Frame_Simulador_Routing: TFrame_Simulador_Routing
  Layout = loColumn
  object PanelControls: TScrollBox
    Grow = True
    Margin = 8
    Width = 150
    Height = 170
    object BotStart: TButton { Caption = '{H21506}'; Grow = True; OnClick = BotStartClick; OnDragOver = BotStartDragOver }
    object BotEnd: TButton { Caption = '{H191}'; Grow = True; OnClick = BotStartClick; OnDragOver = BotStartDragOver }
    object CheckBoxNoRetrys: TCheckBox { Caption = '{H21507}' }
    object CheckBoxPlay: TCheckBox { Caption = '{H21508}' }
    object BotSimular: TButton { Caption = '{J38}'; OnClick = BotSimularClick }
  end
end
