object Frame_Warnings: TFrame_Warnings
  Layout = loColumn
  object ListBoxWarnings: TListBox
    Grow = True
    Width = 20
    Height = 10
    PopupMenu = PopupMenuWarnings
    OnContextPopup = ListBoxWarningsContextPopup
  end
  object PopupMenuWarnings: TPopupMenu
    object MenuQuitar: TMenuItem { Caption = '{B15}'; OnClick = MenuQuitarClick }
    object MenuIgnorar: TMenuItem { Caption = '{B20901}'; OnClick = MenuIgnorarClick }
    object MenuDebugNextTime: TMenuItem { Caption = '{B20902}'; OnClick = MenuDebugNextTimeClick }
    object MenuClearAll: TMenuItem { Caption = '{B20903}'; OnClick = MenuClearAllClick }
    object MenuCopy: TMenuItem { Caption = '{B5}'; OnClick = MenuCopyClick }
    object MenuCopyAll: TMenuItem { Caption = '{B20904}'; OnClick = MenuCopyAllClick }
  end
end
