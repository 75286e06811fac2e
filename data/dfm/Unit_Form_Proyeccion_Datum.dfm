object Form_Proyeccion_Datum: TForm_Proyeccion_Datum
  Layout = loColumn
  object LabelInfoProyeccion: TLabel { Caption = '{K88}'; WordWrap = True }
  inline Frame_Proyecciones1: TFrame_Proyecciones { }
  object LabelExtension: TGroupBox
    Layout = loFields
    Caption = '{K89}'
    object LabelX: TLabel { Caption = 'x:' }
    object EditLeft: TEdit { Width = 100; ReadOnly = True }
    object LabelToX: TLabel { Behind = True; Caption = '–' }
    object EditRight: TEdit { Behind = True; Width = 100; ReadOnly = True }
    object LabelY: TLabel { Caption = 'y:' }
    object EditBottom: TEdit { Width = 100; ReadOnly = True }
    object LabelToY: TLabel { Behind = True; Caption = '–' }
    object EditTop: TEdit { Behind = True; Width = 100; ReadOnly = True }
  end
  object PanelChecks: TColumnPanel
    object CheckBoxImportWholeDir: TCheckBox { OnClick = CheckBoxImportWholeDirClick }
    object CheckBoxAllFilesInOne: TCheckBox { Caption = '{K98}'; OnClick = CheckBoxAllFilesInOneClick }
    object CheckBoxCreateLayerForFile: TCheckBox { Caption = '{K131}' }
  end
  object PanelInferior: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
