object Form_InputDialog: TForm_InputDialog
  Layout = loColumn
  Width = 300
  object LabelPregunta: TLabel { WordWrap = True }
  object EditRespuesta: TEdit { }
  object ComboBoxRespuesta: TComboBox { Style = csDropDown; Visible = False }
  object MemoRespuesta: TMemo { Grow = True; Visible = False }
  object PanelBottom: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
