object Form_Alternativas_Ruta: TForm_Alternativas_Ruta
  Layout = loColumn
  Caption = '{J20900}'
  object ListBoxAlternativas: TListBox
    Grow = True
    OnClick = ListBoxAlternativasClick
    OnDblClick = ListBoxAlternativasDblClick
  end
end
