object Frame_Transparencia: TFrame_Transparencia
  Layout = loColumn
  object BoxAlpha: TScrollBox
    Grow = True
    Margin = 8
    object PanelAlpha: TRowPanel
      WordWrap = True
      object PaintBoxGraduado: TPaintBox { Width = 12; Height = 30; OnPaint = PaintBoxGraduadoPaint }
      object PanelSliders: TFieldsPanel
        Grow = True
        object LabelMap: TLabel { Caption = '{K10}' }
        object TrackBarTranspMapa: TTrackBar { Max = 255; Grow = True; OnChange = TrackBarTranspMapaChange }
        object LabelTrack: TLabel { Caption = '{H42}' }
        object TrackBarTranspTrack: TTrackBar { Max = 255; Grow = True; OnChange = TrackBarTranspTrackChange }
      end
      object CheckBoxMult: TCheckBox { Caption = '{H21505}'; OnClick = TrackBarTranspMapaChange }
    end
  end
end
