object Form_Esperar_Proceso: TForm_Esperar_Proceso
  Left = 0
  Top = 0
  BorderStyle = bsDialog
  ClientHeight = 120
  ClientWidth = 320
  OnCloseQuery = FormCloseQuery
  object PanelSuperior: TPanel
    Left = 0
    Top = 0
    Width = 320
    Height = 28
    Align = alTop
    BevelOuter = bvNone
    object LabelDescripcion: TLabel
      Left = 12
      Top = 10
      Width = 296
      Height = 14
      Anchors = [akLeft, akTop, akRight]
      WordWrap = True
    end
  end
  object PanelInferior: TPanel
    Left = 0
    Top = 84
    Width = 320
    Height = 36
    Align = alBottom
    BevelOuter = bvNone
    object BotCancelar: TButton
      Left = 228
      Top = 4
      Width = 80
      Height = 24
      Anchors = [akTop, akRight]
      OnClick = BotCancelarClick
    end
  end
  object PanelMonitores: TPanel
    Left = 0
    Top = 28
    Width = 320
    Height = 56
    Align = alClient
    BevelOuter = bvNone
  end
  object TimerVentanaEsperar: TTimer
    Enabled = False
    Interval = 200
    OnTimer = TimerVentanaEsperarTimer
  end
end
