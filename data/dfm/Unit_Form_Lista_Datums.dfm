object Form_Lista_Datums: TForm_Lista_Datums
  Layout = loColumn
  Caption = '{G38}'
  OnActivate = FormActivate
  OnCloseQuery = FormCloseQuery
  object StringGridDatums: TStringGrid
    Width = 720
    Height = 300
    Grow = True
    ColCount = 9
    FixedCols = 0
    OnSetEditText = StringGridDatumsSetEditText
  end
  object PanelButtons: TButtonsPanel
    object BotAnyadir: TButton { Caption = '{G39}'; OnClick = BotAnyadirClick }
    object BotEliminar: TButton { Caption = '{G41}'; OnClick = BotEliminarClick }
    object BotSalir: TButton { Kind = bkClose }
  end
end
