#pragma once
#include "vcl/forms/Forms.h"

class TCampos;
class TFrame_Seleccion_Campos;
class TstringConfig;
class TstringConfigRtng;

// Asks which data fields a place of the program is to show, and in which order:
//
//     if (TForm_Seleccion_Campos().Ejecuta(chosen, offered, true, false)) ...
//
// All operations answer true for OK, and change nothing otherwise.
class TForm_Seleccion_Campos : public TForm {
public:
    explicit TForm_Seleccion_Campos(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    // An empty choice keeps the dialog open when `refuseEmpty` is set and `allowEmpty` isn't.
    bool Ejecuta(TCampos& chosen, const TCampos& offered, bool refuseEmpty, bool allowEmpty);

    // These edit a setting.
    bool EditSetting(TstringConfig& setting, const TCampos& offered, bool allowEmpty);
    bool Ejecuta_Barra_Status1();
    bool Ejecuta_Barra_MovingMap();
    bool Ejecuta_Hint_Vuelos();
    bool Ejecuta_Hint_Mapas();
    bool Ejecuta_Generico(const TstringConfig& offered, TstringConfigRtng& chosen);

    TFrame_Seleccion_Campos* frame = nullptr;

private:
    void BotOkClick(TvclObject*);
    bool EditText(DString& text, const TCampos& offered, bool allowEmpty);
    bool EditBar(TstringConfig& setting, const TCampos& offered);
};
