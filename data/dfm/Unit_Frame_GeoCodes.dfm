object Frame_GeoCodes: TFrame_GeoCodes
  Layout = loFields
  object LabelPais: TLabel { Caption = '{E275}' }
  object ComboBoxPais: TComboBox { OnChange = BotCalculaSitiosClick }
  object LabelCity: TLabel { Caption = '{E279}' }
  object EditCity: TEdit { OnChange = BotCalculaSitiosClick; OnKeyDown = EditKeyDown }
  object LabelStreetName: TLabel { Caption = '{E21601}' }
  object EditStreetName: TEdit { OnChange = BotCalculaSitiosClick; OnKeyDown = EditKeyDown }
  object LabelNumber: TLabel { Caption = '{E21602}' }
  object EditNumber: TEdit { Width = 60; OnChange = BotCalculaSitiosClick; OnKeyDown = EditKeyDown }
  object LabelPostCode: TLabel { Behind = True; Caption = '{E280}' }
  object EditPostCode: TEdit { Behind = True; Width = 70; Grow = True; OnChange = BotCalculaSitiosClick; OnKeyDown = EditKeyDown }
  object BotCalculaSitios: TButton { Behind = True; Caption = '{E182}'; OnClick = BotCalculaSitiosClick }
  object PanelResults: TColumnPanel
    Grow = True
    object LabelResults: TLabel { Caption = '{E21603}' }
    object LabelKeyboardPDA: TLabel { Behind = True; Grow = True }
    object ListViewResults: TListBox { Width = 480; Height = 200; Grow = True; OnDblClick = BotOkClick }
  end
  object PanelButtons: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
