object Form_Anillo_Variable: TForm_Anillo_Variable
  Layout = loFields
  Caption = '{H2211}'
  object LabelRadio: TLabel { Caption = '{R44}' }
  object EditRadio: TEdit { Width = 80 }
  object LabelUnidad: TLabel { Behind = True }
  object LabelNumeroAnillos: TLabel { Caption = '{R45}' }
  object EditNumeroAnillos: TEdit { Width = 80 }
  object PanelButtons: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
