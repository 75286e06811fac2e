object Frame_Combo_Escala: TFrame_Combo_Escala
  object PanelEscala: TPaintBox
    Align = alClient
    OnPaint = PanelEscalaPaint
    OnMouseDown = PanelEscalaMouseDown
    OnMouseMove = FrameMouseMove
    OnMouseLeave = FrameMouseLeave
    OnDblClick = LabelComboEscalaDblClick
  end
end
