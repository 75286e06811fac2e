object Form_Importar_TXT: TForm_Importar_TXT
  Layout = loColumn
  object GroupBoxSeparadores: TGroupBox
    Layout = loRow
    Caption = '{L47}'
    object CheckBoxComa: TCheckBox { Caption = ','; Width = 45; OnClick = CheckBoxClick }
    object CheckBoxPuntoyComa: TCheckBox { Caption = ';'; Width = 45; OnClick = CheckBoxClick }
    object CheckBoxTAB: TCheckBox { Caption = 'Tab'; Width = 60; OnClick = CheckBoxClick }
    object CheckBoxEspacio: TCheckBox { Caption = '{L20901}'; OnClick = CheckBoxClick }
  end
  object GroupBoxColumnas: TGroupBox
    Layout = loColumn
    Caption = '{L48}'
    Grow = True
    object PanelCombos: TPanel { BevelOuter = bvNone; Height = 28 }
    object StringGridFitx: TStringGrid { Width = 560; Height = 220; Grow = True; ColCount = 1; FixedCols = 0 }
  end
  object CheckBoxSeparadorTramos: TCheckBox { Caption = '{L20902}' }
  object PanelProto: TRowPanel
    object BotSave: TButton { Caption = '{L20903}'; OnClick = BotSaveClick }
    object ButtonLoad: TButton { Caption = '{L20904}'; OnClick = ButtonLoadClick }
  end
  object PanelButtons: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
