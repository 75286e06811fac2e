object Form_Proyeccion: TForm_Proyeccion
  Layout = loColumn
  Caption = '{G8}'
  inline Frame_Proyecciones: TFrame_Proyecciones { }
  object PanelButtons: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
