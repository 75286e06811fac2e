object Form_LoginPasswordInputBox: TForm_LoginPasswordInputBox
  Caption = '{H527}'
  Layout = loColumn
  Width = 380
  object tabs: TColumnPanel
    object tabWelcome: TColumnPanel
      object lblWelcomeTitle: TLabel { Caption = '{H1098}'; Font.Style = [fsBold]; WordWrap = True }
      object lblWelcomeText: TLabel { Caption = '{H1097}'; WordWrap = True }
      object PanelWelcomeButtons: TButtonsPanel
        object btnRegister: TButton { Caption = '{H978}'; OnClick = btnRegisterClick }
        object btnLogin: TButton { Caption = '{H1102}'; OnClick = btnLoginClick }
      end
    end
    object tabLogin: TColumnPanel
      object lblMessage: TLabel { WordWrap = True }
      object PanelLogin: TFieldsPanel
        object lblServiceTitle: TLabel { Caption = '{H528}' }
        object lblServiceName: TLabel { Font.Style = [fsBold] }
        object lblLogin: TLabel { Caption = '{Z93}' }
        object txtLogin: TEdit { Grow = True }
        object lblPassword: TLabel { Caption = '{Z95}' }
        object txtPassword: TEdit { PasswordChar = '*' }
      end
      object chkRemember: TCheckBox { Caption = '{H529}' }
      object PanelLoginButtons: TButtonsPanel
        object btnLostPassword: TButton { Caption = '{H1099}'; OnClick = btnLostPasswordClick }
        object btnLoginOk: TButton { Kind = bkOK; OnClick = btnOkClick }
        object btnLoginCancel: TButton { Kind = bkCancel }
      end
    end
    object tabRegister: TColumnPanel
      object lblMessage2: TLabel { WordWrap = True }
      object PanelRegister: TFieldsPanel
        object lblServiceTitle2: TLabel { Caption = '{H528}' }
        object lblServiceName2: TLabel { Font.Style = [fsBold] }
        object lblName: TLabel { Caption = '{B19}' }
        object txtName: TEdit { Grow = True }
        object lblLastName: TLabel { Caption = '{N4}' }
        object txtLastName: TEdit { }
        object lblLogin2: TLabel { Caption = '{Z93}' }
        object txtLogin2: TEdit { }
        object lblPassword2: TLabel { Caption = '{Z95}' }
        object txtPassword2: TEdit { PasswordChar = '*' }
      end
      object chkNewsletter: TCheckBox { Caption = '{H976}' }
      object chkLegalConditions: TCheckBox { Caption = '{H975}'; OnClick = chkLegalConditionsClick }
      object PanelRegisterButtons: TButtonsPanel
        object btnRegisterOk: TButton { Kind = bkOK; OnClick = btnOkClick }
        object btnRegisterCancel: TButton { Kind = bkCancel }
      end
    end
  end
end
