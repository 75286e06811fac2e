object Form_Propiedades_Subtrack: TForm_Propiedades_Subtrack
  Layout = loColumn
  Caption = '{H88}'
  inline Frame_Lista_Propiedades1: TFrame_Lista_Propiedades { Grow = True }
  object Panel1: TButtonsPanel
    object BotImprimir: TButton { Caption = '{C6}'; OnClick = BotImprimirClick }
    object BotExportar: TButton { Caption = '{H51}'; OnClick = BotExportarClick }
    object BotCerrar: TButton { Kind = bkClose }
  end
end
