object Form_MessageBox_Check: TForm_MessageBox_Check
  Layout = loColumn
  object Parrafada: TLabel { WordWrap = True; Width = 300 }
  object CheckBoxRepetir: TCheckBox { Caption = '{E39}' }
  object LabelSubCheckRepetir: TLabel { WordWrap = True; Width = 300 }
  object PanelButtons: TButtonsPanel
    object Bot1: TButton { Kind = bkOK }
    object Bot2: TButton { Caption = '{B8}'; ModalResult = 7 }
  end
end
