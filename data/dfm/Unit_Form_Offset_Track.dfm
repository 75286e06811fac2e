object Form_Offset_Track: TForm_Offset_Track
  Layout = loFields
  object LabelX: TLabel { Caption = '{I20900}' }
  object EditX: TEdit { Width = 90 }
  object Labelmx: TLabel { Behind = True; Caption = 'm' }
  object LabelY: TLabel { Caption = '{I20901}' }
  object EditY: TEdit { Width = 90 }
  object Labelmy: TLabel { Behind = True; Caption = 'm' }
  object LabelAltura: TLabel { Caption = '{E89}' }
  object EditAlt: TEdit { Width = 90 }
  object Labelmz: TLabel { Behind = True; Caption = 'm' }
  object LabelAlturaBaro: TLabel { Caption = '{E90}' }
  object EditAltBaro: TEdit { Width = 90 }
  object Labelmbaro: TLabel { Behind = True; Caption = 'm' }
  object LabelTemps: TLabel { Caption = '{I79}' }
  object EditTemps: TEdit { Width = 90 }
  object Labels: TLabel { Behind = True; Caption = 's' }
  object PanelButtons: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
