object Form_Show_Frame: TForm_Show_Frame
  Layout = loColumn
  Caption = '{E1}'
  object PanelFrame: TColumnPanel { Grow = True }
  object PanelBots: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
