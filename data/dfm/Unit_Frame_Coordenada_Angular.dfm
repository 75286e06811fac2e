object Frame_Coordenada_Angular: TFrame_Coordenada_Angular
  Layout = loFields
  object St: TLabel { }
  object PanelEdits: TRowPanel
    object EditGr2: TEdit
      OnChange = EditGr2Change
      PopupMenu = PopupMenuEdits
      OnContextPopup = EditGr2ContextPopup
    end
    object LabelMetros: TLabel { }
    object EditMin: TEdit
      OnChange = EditMinChange
      PopupMenu = PopupMenuEdits
      OnContextPopup = EditGr2ContextPopup
    end
    object LabelMin: TLabel { Caption = ''' }
    object EditSeg: TEdit
      Width = 45
      OnChange = EditSegChange
      PopupMenu = PopupMenuEdits
      OnContextPopup = EditGr2ContextPopup
    end
    object LabelSeg: TLabel { Caption = '"' }
    object ComboBoxSigno: TComboBox { OnChange = EditMinChange }
  end
  object PopupMenuEdits: TPopupMenu
    object MenuCopy: TMenuItem { Caption = '{B24}'; OnClick = MenuCopyClick }
    object MenuPaste: TMenuItem { Caption = '{B26}'; OnClick = MenuPasteClick }
  end
end
