object Form_Buscar_Prox: TForm_Buscar_Prox
  Layout = loColumn
  Caption = '{E182}'
  object PanelIntro: TFieldsPanel
    object GroupBoxName: TLabel { Caption = '{E282}' }
    object EditSearchName: TEdit { OnKeyDown = EditSearchNameKeyDown }
    object BotScan: TButton { Behind = True; Caption = '{E182}'; OnClick = BotScanClick }
    object GroupBoxDonde: TLabel { Caption = '{K183}' }
    object RadioButtonBuscarPosicion: TRadioButton { Caption = '{J41}'; OnClick = BotScanClick }
    object RadioButtonBuscarEnTodo: TRadioButton { Behind = True; Caption = '{H488}'; OnClick = BotScanClick }
    object GroupBoxQue: TLabel { Caption = '{K184}' }
    object PanelKinds: TRowPanel
      object PanelMaps: TColumnPanel
        object CheckBoxMapas: TCheckBox { Caption = '{K185}'; OnClick = CheckBoxObjectsClick }
        object CheckBoxInternetMaps: TCheckBox { Caption = '{K186}'; OnClick = CheckBoxObjectsClick }
        object CheckBoxRelieves: TCheckBox { Caption = '{H61}'; OnClick = CheckBoxObjectsClick }
      end
      object PanelFiles: TColumnPanel
        object CheckBoxTracks: TCheckBox { Caption = '{H42}'; OnClick = CheckBoxObjectsClick }
        object CheckBoxRutas: TCheckBox { Caption = '{H20}'; OnClick = CheckBoxObjectsClick }
        object CheckBoxWaypoints: TCheckBox { Caption = '{H17}'; OnClick = CheckBoxObjectsClick }
        object CheckBoxFotos: TCheckBox { Caption = '{H21605}'; Visible = False; OnClick = CheckBoxObjectsClick }
      end
      object PanelNames: TColumnPanel
        object CheckBoxWaypointIndiv: TCheckBox { Caption = '{G225}'; OnClick = CheckBoxObjectsClick }
        object CheckBoxGeocodes: TCheckBox { Caption = '{E274}'; OnClick = CheckBoxObjectsClick }
        object CheckBoxPOIS: TCheckBox { Caption = '{O80}'; OnClick = CheckBoxObjectsClick }
      end
    end
  end
  object Panel1: TRowPanel
    Grow = True
    object ListViewObjs: TListView
      Width = 420
      Height = 220
      Grow = True
      ViewStyle = vsReport
      PopupMenu = PopupMenu
      OnContextPopup = ListViewObjsContextPopup
      OnChange = ListViewObjsChange
      OnDblClick = BotOkClick
      OnColumnClick = ListViewObjsColumnClick
      OnCompare = ListViewObjsCompare
    end
    inline PanelPrev: TFrame_PreVisualizacion { }
  end
  object LabelFound: TLabel { Height = 15; Caption = '{E21612}'; WordWrap = True }
  object PanelInferior: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
  object ImageListKinds: TImageList { Width = 20; Height = 20 }
  object PopupMenu: TPopupMenu
    object PopupOpenMapFolder: TMenuItem { Caption = '{K105}'; OnClick = PopupOpenMapFolderClick }
  end
end
