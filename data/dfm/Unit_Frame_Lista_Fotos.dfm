object Frame_Lista_Fotos: TFrame_Lista_Fotos
  Width = 276
  Height = 150
  object ScrollBarListas: TScrollBar { Width = 12; Height = 150; Align = alRight; Visible = False; OnChange = ScrollBarListasChange }
  object PaintBoxListaFotos: TPaintBox
    Width = 264
    Height = 150
    Align = alClient
    OnPaint = PaintBoxListaFotosPaint
    OnMouseDown = PaintBoxListaFotosMouseDown
    OnDblClick = PaintBoxListaFotosDblClick
    OnMouseWheel = FrameMouseWheel
    OnContextPopup = ListBoxContextPopup
  end
end
