object Form_Test_vRTF: TForm_Test_vRTF
  Layout = loRow
  Margin = 0
  object PaintBox: TPaintBox
    Width = 460
    Height = 380
    Grow = True
    OnPaint = PaintBoxPaint
    OnMouseWheel = FormMouseWheel
  end
  object ScrollBar1: TScrollBar { Width = 1; Height = 2; OnChange = ScrollBar1Change }
end
