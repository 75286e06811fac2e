object Frame_Calibrar_Inferior: TFrame_Calibrar_Inferior
  Layout = loColumn
  Margin = 6
  OnResize = FrameResize
  object PageControl_Calibrar: TPageControl
    Grow = True
    OnChange = PageControl_CalibrarChange
    OnChanging = PageControl_CalibrarChanging
    object TabSheet_Proyeccion: TTabSheet
      Layout = loColumn
      Caption = '{K20}'
      object BoxProjection: TScrollBox
        Grow = True
        inline Frame_Proyecciones: TFrame_Proyecciones { }
      end
    end
    object TabSheet_Marcos: TTabSheet
      Layout = loColumn
      Caption = '{K79}'
      object BotonStartMarcos: TButton { Caption = '{K80}'; OnClick = BotonStartMarcosClick }
      object LabelDescripcionMarcos: TLabel { Caption = '{K20964}'; WordWrap = True; Width = 150 }
    end
  end
  object Panel_Inferior: TButtonsPanel
    object BotAtras: TButton { Caption = '{B10}'; OnClick = BotAtrasClick }
    object BotSiguiente: TButton { Caption = '{B9}'; OnClick = BotSiguienteClick }
    object BotOk: TButton { Behind = True; Caption = '{E9}'; OnClick = BotOkClick }
    object BotCancelar: TButton { Kind = bkCancel; OnClick = BotCancelarClick }
  end
end
