object Form_MessageBoxEx: TForm_MessageBoxEx
  Layout = loColumn
  Width = 280
  object lbText: TLabel { WordWrap = True }
  object PanelButtons: TButtonsPanel
    object Button4: TButton { OnClick = Button4Click }
    object Button3: TButton { OnClick = Button3Click }
    object Button2: TButton { OnClick = Button2Click }
    object Button1: TButton { OnClick = Button1Click }
  end
end
