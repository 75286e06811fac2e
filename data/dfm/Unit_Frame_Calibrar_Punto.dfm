object Frame_Calibrar_Punto: TFrame_Calibrar_Punto
  Layout = loColumn
  object BoxPoint: TScrollBox
    Grow = True
    object LabelHint: TLabel { Caption = '{K20913}' }
    object PanelParts: TRowPanel
      WordWrap = True
      object PanelPixel: TFieldsPanel
        object LabelCoordBitmap: TLabel { Caption = '{K177}'; WordWrap = True; Font.Style = [fsBold] }
        object LabelX: TLabel { Caption = 'x' }
        object EditX: TEdit { Width = 70 }
        object LabelY: TLabel { Caption = 'y' }
        object EditY: TEdit { Width = 70 }
      end
      object PanelPosition: TColumnPanel
        Margin = 6
        inline Frame_Coordenadas: TFrame_Coordenadas { }
      end
      object PanelActions: TRowPanel
        WordWrap = True
        Grow = True
        object BotUsarWaypoint: TButton { Caption = '{K5}'; OnClick = BotUsarWaypointClick }
        object BotVerPunto: TButton { Caption = '{K4}'; OnClick = BotVerPuntoClick }
        object BotEliminarPunto: TButton { Caption = '{K46}'; OnClick = BotEliminarPuntoClick }
      end
    end
  end
end
