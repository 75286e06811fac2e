object Frame_Control_Simulador: TFrame_Control_Simulador
  Layout = loColumn
  Margin = 0
  object BoxControls: TScrollBox
    Grow = True
    Layout = loRow
    WordWrap = True
    Margin = 4
    object PanelSpeed: TColumnPanel
      object LabelSpeed: TLabel { Caption = '{E61}' }
      inline Frame_Control_Parametro_Sim_Speed: TFrame_Control_Parametro_Sim { }
    end
    object PanelAltitude: TColumnPanel
      object LabelAltitude: TLabel { Caption = '{D21311}' }
      inline Frame_Control_Parametro_Sim_Altura: TFrame_Control_Parametro_Sim { }
    end
    object PanelClimb: TColumnPanel
      object LabelClimb: TLabel { Caption = '{E102}' }
      inline Frame_Control_Parametro_Vario: TFrame_Control_Parametro_Sim { }
    end
    object PanelTurn: TColumnPanel
      object BotIzquierda: TButton { Caption = '{D21312}'; OnClick = BotIzquierdaClick }
      object BotDerecha: TButton { Caption = '{D21313}'; OnClick = BotDerechaClick }
    end
    object PanelChoices: TColumnPanel
      object CheckBoxCrearTrack: TCheckBox { Caption = '{D8}'; OnClick = BotCrearTrackClick }
      object CheckBoxSimCoches: TCheckBox { Caption = '{D11}'; OnClick = CheckBoxSimCochesClick }
    end
    object CheckBoxCentrado: TCheckBox { Visible = False; Caption = '{D21314}'; OnClick = CheckBoxCentradoClick }
    object BotCentrar: TButton { Visible = False; Caption = '{D21315}'; OnClick = BotCentrarClick }
    object LabelJoystick: TLabel { Visible = False; Caption = '{D13}' }
  end
end
