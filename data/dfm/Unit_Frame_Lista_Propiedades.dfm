object Frame_Lista_Propiedades: TFrame_Lista_Propiedades
  Layout = loColumn
  OnResize = FrameResize
  object StringGridProps: TStringGrid { Width = 440; Height = 400; Grow = True; FixedCols = 0; FixedRows = 0 }
end
