object Frame_Buscar_String: TFrame_Buscar_String
  Layout = loColumn
  Margin = 4
  object LabelTittle: TLabel { Width = 10 }
  object EditSearch: TEdit { Behind = True; Width = 100; Grow = True; OnChange = EditSearchChange; OnKeyDown = EditSearchKeyDown }
  object CheckBoxViewOnlyResults: TCheckBox { Caption = '{E314}'; OnClick = EditSearchChange }
  object LabelResult: TLabel { Behind = True; Width = 80; Grow = True }
  object CheckListBoxCampos: TCheckListBox { Width = 100; Height = 40; Grow = True }
  object PanelSteps: TRowPanel
    object Button_Previous: TButton { Caption = '{E312}'; Grow = True; OnClick = Button_PreviousClick }
    object Button_Next: TButton { Caption = '{B9}'; Grow = True; OnClick = Button_NextClick }
    object ButtonCerrar: TButton { Caption = '{B4}'; Grow = True; OnClick = ButtonCerrarClick }
  end
end
