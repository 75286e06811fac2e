object Frame_Edit_html: TFrame_Edit_html
  Layout = loColumn
  object PanelToolBar: TColumnPanel { }
  object RichEdit: TRichEdit { Grow = True; Width = 60; Height = 30 }
end
