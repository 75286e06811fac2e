object Form_Opciones_New: TForm_Opciones_New
  Left = 0
  Top = 0
  ClientHeight = 400
  ClientWidth = 560
  OnClose = FormClose
  object StatusBar1: TStatusBar
    Left = 0
    Top = 384
    Width = 560
    Height = 16
  end
  object PanelInferior: TPanel
    Left = 0
    Top = 352
    Width = 560
    Height = 32
    Align = alBottom
    BevelOuter = bvNone
    object EditSearch: TEdit
      Left = 6
      Top = 6
      Width = 180
      Height = 20
      Anchors = [akLeft, akTop]
      OnChange = EditSearchChange
    end
    object BotHelp: TButton
      Left = 380
      Top = 4
      Width = 80
      Height = 24
      Anchors = [akTop, akRight]
      Visible = False
      OnClick = BotHelpClick
    end
    object BotonOk: TButton
      Left = 470
      Top = 4
      Width = 80
      Height = 24
      Anchors = [akTop, akRight]
      OnClick = BotonOkClick
    end
  end
  object Splitter1: TSplitter
    Left = 0
    Top = 0
    Width = 560
    Height = 352
  end
  object Panel1: TPanel
    Left = 0
    Top = 0
    Width = 180
    Height = 352
    Align = alLeft
    BevelOuter = bvNone
  end
  object Panel2: TPanel
    Left = 184
    Top = 0
    Width = 376
    Height = 352
    Align = alClient
    BevelOuter = bvNone
  end
end
