object Form_Tiempos_Tracks: TForm_Tiempos_Tracks
  Layout = loFields
  Caption = '{E1}'
  object LabelFecha: TLabel { Caption = '{N15}' }
  object DateTimePickerFecha: TDateTimePicker { Kind = dtkDate; Width = 110 }
  object LabelHora: TLabel { Caption = '{I12}' }
  object DateTimePickerHora: TDateTimePicker { Kind = dtkTime; Width = 110 }
  object LabelVelocidad: TLabel { Caption = '{E5}' }
  object EditVelocidad: TEdit { Width = 110 }
  object LabelUnitsVel: TLabel { Behind = True }
  object PanelButtons: TButtonsPanel
    object BotOk: TButton { Kind = bkOK; OnClick = BotOkClick }
    object BotCancel: TButton { Kind = bkCancel }
  end
end
