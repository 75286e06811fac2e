object Form_Proyectar_Waypoint: TForm_Proyectar_Waypoint
  Caption = '{L46}'
  Layout = loFields
  OnCloseQuery = FormCloseQuery
  object LabelDistancia: TLabel { Caption = '{E20904}' }
  object EditDistancia: TEdit { Width = 80; OnChange = EditDistanciaChange }
  object LabelUnitDist: TLabel { Behind = True }
  object LabelRumbo: TLabel { Caption = '{E103}' }
  object EditRumbo: TEdit { Width = 80; OnChange = EditDistanciaChange }
  object LabelGrados: TLabel { Behind = True; Caption = '{E97}' }
  object PanelButtons: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel; OnClick = BotCancelClick }
  end
end
