object Form_Connect_iPhone: TForm_Connect_iPhone
  Layout = loColumn
  Width = 380
  object LabelHelp: TLabel { WordWrap = True }
  object PanelAddress: TFieldsPanel
    object LabelIPAddress: TLabel { Caption = '{Z94}' }
    object EditIPAddress: TEdit { }
    object LabelPassword: TLabel { Caption = '{Z95}' }
    object EditPassword: TEdit { PasswordChar = '*' }
  end
  object CheckBoxReconectBonjour: TCheckBox { Caption = '{Z100}'; Visible = False }
  object PanelButtons: TButtonsPanel
    object BotBack: TButton { Behind = True; Visible = False; OnClick = BotBackClick }
    object BotNext: TButton { Kind = bkOK; OnClick = BotNextClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
