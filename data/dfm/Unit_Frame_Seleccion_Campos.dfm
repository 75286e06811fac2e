object Frame_Seleccion_Campos: TFrame_Seleccion_Campos
  Layout = loRow
  object Panel1izq: TColumnPanel
    Grow = True
    object LabelDisponibles: TLabel { Caption = '{I45}' }
    object ListBoxCamposDisp: TListBox { Width = 210; Height = 280; Grow = True; OnDrawItem = ListBoxCamposDispDrawItem; OnDblClick = BotSeleccionarClick }
    object BotSeleccionar: TButton { Caption = '{B14}'; OnClick = BotSeleccionarClick }
  end
  object Panel2der: TColumnPanel
    Grow = True
    object LabelSeleccionados: TLabel { Caption = '{I44}' }
    object ListBoxCampos: TListBox { Width = 210; Height = 280; Grow = True; OnDrawItem = ListBoxCamposDrawItem; OnDblClick = BotonDeseleccionarClick; OnKeyDown = ListBoxCamposKeyDown }
    object BotonDeseleccionar: TButton { Caption = '{B15}'; OnClick = BotonDeseleccionarClick }
    object BotArriba: TButton { Behind = True; Caption = '{H21602}'; OnClick = BotArribaClick }
    object BotAbajo2: TButton { Behind = True; Caption = '{H21603}'; OnClick = BotAbajo2Click }
  end
end
