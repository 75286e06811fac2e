object Form_Alarmas_Campos: TForm_Alarmas_Campos
  Layout = loColumn
  Caption = '{E1}'
  object LabelCampo: TLabel { Font.Style = [fsBold] }
  object PanelLimites: TFieldsPanel
    object CheckBoxMaximo: TCheckBox { Caption = '{E87}'; Width = 85; OnClick = Actu_Enables }
    object EditMaximo: TEdit { Behind = True; Width = 80 }
    object LabelUnitMaximo: TLabel { Behind = True }
    object CheckBoxMinimo: TCheckBox { Caption = '{E88}'; Width = 85; OnClick = Actu_Enables }
    object EditMinimo: TEdit { Behind = True; Width = 80 }
    object LabelUnitMinimo: TLabel { Behind = True }
  end
  object PanelSonidos: TRowPanel
    object CheckBoxSonidos: TCheckBox { Caption = '{R39}'; Width = 85; OnClick = Actu_Enables }
    object BotSelectSonido: TButton { Caption = '{G98}'; OnClick = BotSelectSonidoClick }
    object LabelNomSonido: TLabel { }
  end
  object PanelButtons: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
