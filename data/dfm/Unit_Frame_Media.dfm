object Frame_Media: TFrame_Media
  Layout = loColumn
  Margin = 0
  object PaintBox: TPaintBox
    Grow = True
    Width = 60
    Height = 60
    PopupMenu = PopupMenuMark
    OnPaint = PaintBoxPaint
    OnContextPopup = PaintBoxContextPopup
  end
  object PopupMenuMark: TPopupMenu
    object MenuSetMarkPos: TMenuItem { Caption = '{F21706}'; OnClick = MenuSetMarkPosClick }
    object MenuRemoveMark: TMenuItem { Caption = '{F21707}'; OnClick = MenuRemoveMarkClick }
  end
end
