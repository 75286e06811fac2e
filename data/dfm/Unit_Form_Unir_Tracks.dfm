object Form_Unir_Tracks: TForm_Unir_Tracks
  Layout = loColumn
  object LabelDescripcion: TLabel { WordWrap = True; Width = 300 }
  object BotonUnirSincronizado: TButton { Caption = '{I177}'; Grow = True; OnClick = BotonUnirSincronizadoClick }
  object BotonUnirInicio: TButton { Caption = '{I178}'; Grow = True; OnClick = BotonUnirInicioClick }
  object BotonUnirFinal: TButton { Caption = '{I179}'; Grow = True; OnClick = BotonUnirFinalClick }
  object BotonUnirTalCual: TButton { Caption = '{I180}'; Grow = True; OnClick = BotonUnirTalCualClick }
  object PanelButtons: TButtonsPanel
    object BotCancel: TButton { Kind = bkCancel }
  end
end
