object Frame_Visor_Campos: TFrame_Visor_Campos
  object PanelCampos: TScrollBox { Align = alClient; PopupMenu = PopupMenuCampos }
  object PopupMenuCampos: TPopupMenu
    object PupupCamposSeleccionar: TMenuItem { Caption = '{I43}...'; OnClick = PupupCamposSeleccionarClick }
  end
  object TimerActu: TTimer { Interval = 250; OnTimer = TimerActuTimer }
end
