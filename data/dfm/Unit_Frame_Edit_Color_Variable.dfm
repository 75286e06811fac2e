object Frame_Edit_Color_Variable: TFrame_Edit_Color_Variable
  Width = 280
  Height = 300
  object StringGridColors: TStringGrid { Width = 280; Height = 300; Align = alClient; FixedCols = 0; FixedRows = 0; OnDblClick = StringGridColorsDblClick; OnClick = EditAltExit }
  object EditAlt: TEdit { Width = 60; Height = 21; Visible = False; OnExit = EditAltExit; OnKeyDown = EditAltKeyDown }
  object PopupMenuColores: TPopupMenu
    object PopupDeleteItem: TMenuItem { Caption = '{B6}'; OnClick = PopupDeleteItemClick }
    object PopupSetAsDefault: TMenuItem { Caption = '{E53}'; OnClick = PopupSetAsDefaultClick }
    object PopupSaveColorsAs: TMenuItem { Caption = '{E190}'; OnClick = PopupSaveColorsAsClick }
    object PopupLoadColors: TMenuItem { Caption = '{E191}'; OnClick = PopupLoadColorsClick }
  end
end
