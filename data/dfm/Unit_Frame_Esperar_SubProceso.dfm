object Frame_Esperar_SubProceso: TFrame_Esperar_SubProceso
  Left = 0
  Top = 0
  Width = 320
  Height = 56
  object Panel_Subproceso: TPanel
    Left = 0
    Top = 0
    Width = 320
    Height = 56
    Align = alClient
    BevelOuter = bvNone
    object PanelBarraTemps: TPanel
      Left = 0
      Top = 30
      Width = 320
      Height = 22
      Align = alBottom
      BevelOuter = bvNone
      object ProgressBarProceso: TProgressBar
        Left = 12
        Top = 4
        Width = 236
        Height = 12
        Anchors = [akLeft, akTop, akRight]
        Max = 10000
      end
      object LabelTiempoFalta: TLabel
        Left = 256
        Top = 3
        Width = 52
        Height = 14
        Anchors = [akTop, akRight]
        Alignment = taRightJustify
      end
    end
    object LabelDescripcion2: TLabel
      Left = 12
      Top = 6
      Width = 296
      Height = 14
      Anchors = [akLeft, akTop, akRight]
      WordWrap = True
    end
  end
end
