object Form_Importar_Unidades_Offsets: TForm_Importar_Unidades_Offsets
  Layout = loFields
  Caption = '{K90}'
  object LabelUnidadesXY: TLabel { Caption = '{K134}' }
  object ComboBoxUnidadesXY: TComboBox { }
  object LabelOffsetX: TLabel { Caption = '{K20902}' }
  object EditOffsetX: TEdit { }
  object LabelOffsetY: TLabel { Caption = '{K20903}' }
  object EditOffsetY: TEdit { }
  object LabelUnidadesZ: TLabel { Caption = '{G45}' }
  object ComboBoxUnidadesZ: TComboBox { }
  object LabelOffsetZ: TLabel { Caption = '{K20904}' }
  object EditOffsetZ: TEdit { }
  object PanelButtons: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
