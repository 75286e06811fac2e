object Form_Guardar_Todo: TForm_Guardar_Todo
  Layout = loColumn
  Caption = '{E1}'
  object LabelPregunta: TLabel { Caption = '{E179}'; WordWrap = True }
  object CheckListBoxArchivos: TCheckListBox { Width = 300; Height = 130; Grow = True }
  object PanelButtons: TButtonsPanel
    object BotSi: TButton { Kind = bkOK; Caption = '{B7}' }
    object BotNo: TButton { Caption = '{B8}'; OnClick = BotNoClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
