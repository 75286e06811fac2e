object Frame_Listas: TFrame_Listas
  Layout = loColumn
  Margin = 3
  object PanelSup: TRowPanel
    WordWrap = True
    object LabelSup: TLabel { Font.Style = [fsBold]; Grow = True }
    object ProgressBarWork: TProgressBar { Width = 100; Visible = False }
    object BotCancel: TLabel { Caption = '{B1}'; Font.Style = [fsUnderline]; Cursor = crHandPoint; Visible = False; OnClick = BotCancelClick }
    object StatusBarListas: TLabel { }
  end
  object Panel2: TPanel
    Width = 40
    Height = 20
    Grow = True
    BevelOuter = bvNone
    OnResize = Panel2Resize
    object PanelBots1: TPanel
      Align = alRight
      Visible = False
      BevelOuter = bvNone
      object PanelBots2: TPanel { Align = alClient; BevelOuter = bvNone }
      inline Frame_Buscar_String: TFrame_Buscar_String { Align = alClient; Visible = False }
    end
    inline Frame_Lista_Elementos: TFrame_Lista_Elementos { Align = alClient }
  end
  object TimerFollow: TTimer { Interval = 500; OnTimer = TimerFollowTimer }
end
