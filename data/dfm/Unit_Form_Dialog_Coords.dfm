object Form_Dialog_Coords: TForm_Dialog_Coords
  Layout = loColumn
  Caption = '{E21}'
  object LabelPunto: TLabel { WordWrap = True }
  inline Frame_Coordenadas1: TFrame_Coordenadas { }
  object PanelPk: TFieldsPanel
    object LabelPk: TLabel { }
    object EditPk: TEdit { Width = 70 }
  end
  object PanelButtons: TButtonsPanel
    object BotGeoCodeToCoords: TButton { Caption = '{H21613}'; OnClick = BotGeoCodeToCoordsClick }
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
