object Form_Propiedades: TForm_Propiedades
  Left = 0
  Top = 0
  ClientHeight = 420
  ClientWidth = 340
  object PanelInferior: TPanel
    Left = 0
    Top = 384
    Width = 340
    Height = 36
    Align = alBottom
    BevelOuter = bvNone
    object BotOk: TButton
      Left = 250
      Top = 6
      Width = 80
      Height = 24
      Anchors = [akTop, akRight]
    end
    object BotCancel: TButton
      Left = 160
      Top = 6
      Width = 80
      Height = 24
      Anchors = [akTop, akRight]
      ModalResult = 2
    end
  end
  object PanelProps: TPanel
    Left = 0
    Top = 0
    Width = 340
    Height = 384
    Align = alClient
    BevelOuter = bvNone
  end
end
