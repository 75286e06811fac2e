object Form_Anillo_Fijo: TForm_Anillo_Fijo
  Layout = loFields
  Caption = '{H2212}'
  object LabelRadio: TLabel { Caption = '{R63}' }
  object EditRadio: TEdit { Width = 80 }
  object LabelUnidad: TLabel { Behind = True }
  object CheckBoxParalelas: TCheckBox { Caption = '{R64}' }
  object PanelButtons: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
