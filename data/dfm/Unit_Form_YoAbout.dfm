object Form_YoAbout: TForm_YoAbout
  Layout = loColumn
  Caption = '{H40}'
  OnActivate = FormActivate
  object ImageFondoVarnoGPS: TImage { Height = 1; OnPaint = OnPaintImage; OnMouseDown = ImageFondoVarnoGPSMouseDown }
  object LabelError: TLabel { WordWrap = True }
  object LabelVersion: TLabel { Font.Style = [fsBold] }
  object LabelBuild: TLabel { }
  object LabelFecha: TLabel { Behind = True }
  object Label_Yo: TLabel { Caption = '{H20900}'; WordWrap = True; Width = 300 }
  object Label_WEB: TLabel { Font.Style = [fsUnderline]; Cursor = crHandPoint; OnClick = Label_WEBClick }
  object Label_WEB_Support: TLabel { Font.Style = [fsUnderline]; Cursor = crHandPoint; OnClick = Label_WEB_SupportClick }
  object LabelEmail: TLabel { Font.Style = [fsUnderline]; Cursor = crHandPoint; OnClick = LabelEmailClick }
  object Label_EULA: TLabel { Caption = '{H708}'; Font.Style = [fsUnderline]; Cursor = crHandPoint; OnClick = Label_EULAClick }
  object PanelButtons: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnKeyDown = FormKeyDown }
  end
end
