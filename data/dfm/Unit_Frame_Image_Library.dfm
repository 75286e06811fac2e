object Frame_Image_Library: TFrame_Image_Library
  Layout = loColumn
  Margin = 3
  object Panel1: TRowPanel
    WordWrap = True
    object ComboBoxSelectColection: TComboBox { Grow = True; OnChange = ComboBoxSelectColectionChange }
    object ButtonModo: TButton { Caption = '{Y2}'; OnClick = ButtonModoClick }
  end
  object ListView16: TListView { Width = 40; Height = 20; Grow = True; ViewStyle = vsList; DragMode = dmAutomatic; OnStartDrag = ListBoxEdgeStartDrag; OnEndDrag = ListBoxEdgeEndDrag }
  object ImageList32: TImageList { Width = 32; Height = 32 }
  object ImageList16: TImageList { Width = 20; Height = 20 }
end
