object Frame_Proyecciones: TFrame_Proyecciones
  Layout = loColumn
  object PanelChoices: TFieldsPanel
    object LabelProyeccion: TLabel { Caption = '{K20}' }
    object ComboBoxProyecciones: TComboBox { OnChange = ComboBoxProyeccionesChange }
    object BotUnidades: TButton { Behind = True; Caption = '{K90}'; OnClick = BotUnidadesClick }
    object LabelDatum: TLabel { Caption = '{G15}' }
    object ComboBoxDatums: TComboBox { OnChange = ComboBoxDatumsChange }
  end
  object PanelOpcionesProys: TFieldsPanel { }
end
