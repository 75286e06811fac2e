object Form_Lupa: TForm_Lupa
  BorderStyle = bsNone
  Width = 224
  Height = 224
  object PaintBoxLupa: TPaintBox { Align = alClient; OnPaint = PaintBoxLupaPaint; PopupMenu = PopupMenuLupa }
  object PopupMenuLupa: TPopupMenu
    object MenuPixels: TMenuItem { Caption = '{H21504}'; OnClick = MenuPixelsClick }
  end
end
