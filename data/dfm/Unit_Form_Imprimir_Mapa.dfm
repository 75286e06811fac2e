object Form_Imprimir_Mapa: TForm_Imprimir_Mapa
  Layout = loColumn
  Caption = '{C6}'
  OnClose = FormClose
  object PanelSize: TColumnPanel
    object RadioButtonFitToPaper: TRadioButton { Caption = '{K95}'; OnClick = RadioButtonFitToPaperClick }
    object RadioButtonWithScale: TRadioButton { Caption = '{K96}'; OnClick = RadioButtonWithScaleClick }
    object LabelUnoDosPuntos: TLabel { Behind = True; Caption = '1:' }
    object ComboBoxScale: TComboBox
      Behind = True
      Style = csDropDown
      OnChange = ComboBoxScaleChange
      OnMouseWheel = FormMouseWheel
    end
    object CheckBoxMultiplesPaginas: TCheckBox { Caption = '{C11}'; OnClick = CheckBoxMultiplesPaginasClick }
  end
  object RadioGroupOrientacion: TRadioGroup { Caption = '{C7}'; Layout = loRow; OnClick = RadioGroupOrientacionClick }
  object BotonSelectImpresora: TButton { Caption = '{C10}'; OnClick = BotonSelectImpresoraClick }
  object LabelError: TLabel { WordWrap = True; Width = 200; Height = 30 }
  object PanelButtons: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
