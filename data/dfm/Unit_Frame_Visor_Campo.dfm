object Frame_Visor_Campo: TFrame_Visor_Campo
  object PaintBoxCampo: TPaintBox { Align = alClient; OnPaint = PaintBoxCampoPaint; PopupMenu = PopupMenuVisorCampo }
  object PopupMenuVisorCampo: TPopupMenu
    object MenuVisorDigital: TMenuItem { Caption = '{H572}'; OnClick = MenuVisorDigitalClick }
    object MenuVisorReloj: TMenuItem { Caption = '{H573}'; OnClick = MenuVisorRelojClick }
    object MenuVisorAlarmas: TMenuItem { Caption = '{I162}'; OnClick = MenuVisorAlarmasClick }
    object MenuVisorResetearValor: TMenuItem { Caption = '{R58}'; OnClick = MenuVisorResetearValorClick }
    object MenuVisorCopiar: TMenuItem { Caption = '{B5}'; OnClick = MenuVisorCopiarClick }
    object MenuVisorSelecCampos: TMenuItem { Caption = '{I43}...'; OnClick = MenuVisorSelecCamposClick }
  end
end
