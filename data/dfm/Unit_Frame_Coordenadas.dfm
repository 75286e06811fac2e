object Frame_Coordenadas: TFrame_Coordenadas
  Layout = loFields
  object LabelSistema: TLabel { Caption = '{G8}' }
  object ComboBoxSistema: TComboBox { OnChange = ComboBoxSistemaChange }
  object ComboBoxGGMMSS: TComboBox { Behind = True; OnChange = ComboBoxGGMMSSChange }
  object LabelDatum: TLabel { Caption = '{G15}' }
  object ComboBoxDatums: TComboBox { OnChange = ComboBoxDatumsChange }
  object StZona: TLabel { Caption = '{E12}' }
  object EditZona: TEdit { Width = 50; OnChange = EditZonaChange }
  object ComboBoxNS_UTM: TComboBox { Behind = True; OnChange = ComboBoxNS_UTMChange }
  inline Frame_Coordenada_X_o_lat: TFrame_Coordenada_Angular { }
  inline Frame_Coordenada_Y_o_lon: TFrame_Coordenada_Angular { }
  object LabelAltura: TLabel { Caption = '{E20}' }
  object EditAltura: TEdit { Width = 70 }
  object LabelMetrosZ: TLabel { Behind = True }
  object ButtonAlts: TButton { Behind = True; Caption = '{E57}'; OnClick = ButtonAltsClick }
end
