object Form_wizard_fotos: TForm_wizard_fotos
  Caption = '{F16}'
  Layout = loColumn
  object Panel5: TRowPanel
    Grow = True
    object Image: TImage { Width = 104; Height = 150; OnPaint = ImagePaint }
    object PageControl: TColumnPanel
      Grow = True
      Width = 360
      Height = 150
      object TabSheet1: TColumnPanel
        object Benvinguts: TLabel { Caption = '{F9}'; WordWrap = True }
      end
      object TabSheet2: TColumnPanel
        object Label1: TLabel { Caption = '{F14}'; WordWrap = True }
        object foto: TCheckBox { Caption = '{F18}' }
        object track: TCheckBox { Caption = '{F17}' }
      end
      object TabSheet3: TColumnPanel
        object Label2: TLabel { Caption = '{F13}'; WordWrap = True }
        object RadioButton3: TRadioButton { }
        object RadioButton4: TRadioButton { Caption = '{F11}' }
      end
      object TabSheet4: TColumnPanel
        object Label3: TLabel { Caption = '{F12}'; WordWrap = True }
        object PanelClock: TFieldsPanel
          object Label6: TLabel { Caption = '{F3}' }
          object MaskEdit1: TMaskEdit { Width = 110 }
          object Label4: TLabel { }
          object Edit1: TEdit { Width = 110; ReadOnly = True }
          object Label5: TLabel { Caption = '{F2}' }
          object Edit3: TEdit { Width = 110; ReadOnly = True }
        end
        object CheckBox1: TCheckBox { Caption = '{F4}' }
      end
      object TabSheet5: TColumnPanel
        object finalitzar: TLabel { Caption = '{F21708}'; WordWrap = True }
      end
    end
  end
  object PanelButtons: TButtonsPanel
    object Atras: TButton { Behind = True; Caption = '{B10}'; OnClick = AtrasClick }
    object Siguiente: TButton { Kind = bkOK; OnClick = SiguienteClick }
    object Cancelar: TButton { Kind = bkCancel }
  end
  object Timer: TTimer { Enabled = False; Interval = 250; OnTimer = TimerTimer }
end
