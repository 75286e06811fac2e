object Frame_Opciones_Teclas: TFrame_Opciones_Teclas
  Layout = loColumn
  object PanelTrees: TRowPanel
    Grow = True
    object PanelIzquierda: TColumnPanel
      Grow = True
      object LabelTodos: TLabel { Caption = '{G78}'; Font.Style = [fsBold] }
      object EditBuscar: TEdit { OnChange = EditBuscarChange }
      object TreeViewDisponibles: TTreeView
        Grow = True
        Width = 230
        Height = 270
        ReadOnly = True
        DragMode = dmAutomatic
        OnDblClick = BotSeleccionarClick
        OnEndDrag = ListBoxDisponiblesEndDrag
      end
    end
    object PanelDerecha: TColumnPanel
      Grow = True
      object LabelDescripcion: TLabel { Caption = '{G79}'; Font.Style = [fsBold] }
      object ComboBoxBotones: TComboBox { OnChange = ComboBoxBotonesChange }
      object TreeViewBotones: TTreeView
        Grow = True
        Width = 262
        Height = 270
        ReadOnly = True
        DragMode = dmAutomatic
        PopupMenu = PopupMenuBotones
        OnDblClick = ListBoxBotonesDblClick
        OnEndDrag = TreeViewBotonesEndDrag
        OnContextPopup = ListBoxBotonesContextPopup
      end
    end
    object PanelActions: TColumnPanel
      object LabelActions: TLabel { Caption = ' ' }
      object BotSeleccionar: TButton { Width = 112; Caption = '{B14}'; OnClick = BotSeleccionarClick }
      object BotDeseleccionar: TButton { Width = 112; Caption = '{B15}'; OnClick = BotDeseleccionarClick }
      object BotSubir: TButton { Width = 112; Caption = '{H21517}'; OnClick = BotSubirClick }
      object BotBajar: TButton { Width = 112; Caption = '{H21518}'; OnClick = BotBajarClick }
      object BotSubmenu: TButton { Width = 112; Caption = '{G91}'; OnClick = MenuCrearSubmenuClick }
      object BotNombre: TButton { Width = 112; Caption = '{G93}'; OnClick = MenuCambiarNombreClick }
      object BotTecla: TButton { Width = 112; Caption = '{H21519}'; OnClick = ListBoxBotonesDblClick }
    end
  end
  object PanelInferior: TButtonsPanel
    object BotProto: TButton { Caption = '{H21520}'; OnClick = BotProtoClick }
    object BotLoadDefault: TButton { Caption = '{E53}'; OnClick = BotLoadDefaultClick }
    object BotCerrar: TButton { Kind = bkClose }
  end
  object PopupMenuBotones: TPopupMenu
    object MenuCrearSubmenu: TMenuItem { Caption = '{G91}'; OnClick = MenuCrearSubmenuClick }
    object MenuCambiarNombre: TMenuItem { Caption = '{G93}'; OnClick = MenuCambiarNombreClick }
    object MenuDefault: TMenuItem { Caption = '{H21521}'; OnClick = MenuDefaultClick }
    object MenuSetNovedadVersion: TMenuItem { Caption = '{H21522}'; OnClick = MenuSetNovedadVersionClick }
    object MenuParams: TMenuItem { Caption = '{H21523}'; OnClick = MenuParamsClick }
    object MenuIcono: TMenuItem { Caption = '{H21524}'; OnClick = MenuIconoClick }
    object MenuCambiarId: TMenuItem { Caption = '{H21525}'; OnClick = MenuCambiarIdClick }
    object MenuCopiar: TMenuItem { Caption = '{B5}'; OnClick = MenuCopiarClick }
    object MenuPegar: TMenuItem { Caption = '{H3908}'; OnClick = MenuPegarClick }
    object MenuQuitar: TMenuItem { Caption = '{B15}'; OnClick = BotDeseleccionarClick }
  end
  object PopupMenuProto: TPopupMenu
    object MenuExportXML: TMenuItem { Caption = '{H21526}'; OnClick = MenuExportXMLClick }
    object MenuImportXML: TMenuItem { Caption = '{H21527}'; OnClick = MenuImportXMLClick }
    object MenuSetThisAsDefault: TMenuItem { Caption = '{H21528}'; OnClick = BotSetThisAsDefaultClick }
    object MenuSetDefaultOnlyThis: TMenuItem { Caption = '{H21529}'; OnClick = MenuSetDefaultOnlyThisClick }
    object MenuConvert_vgd_xml: TMenuItem { Caption = '{H21530}'; OnClick = MenuConvert_vgd_xmlClick }
  end
end
