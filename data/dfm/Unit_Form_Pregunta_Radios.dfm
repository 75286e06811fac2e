object Form_Pregunta_Radios: TForm_Pregunta_Radios
  Layout = loColumn
  Width = 260
  object LabelPregunta: TLabel { WordWrap = True }
  object RadioGroup: TRadioGroup { }
  object PanelButtons: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
