#pragma once
#include "base/TStringNomFitx.h"
#include "base/TUnidades.h"
#include "dialogs/FormFields.h"
#include "vcl/forms/Forms.h"

class TAlarmaCampo;
class TCheckBox;
class TLabel;
enum TEnumCampo : int;

// Asks for the limits of a field's alarm, in the user's units, and for its sound.
class TForm_Alarmas_Campos : public TForm {
public:
    static constexpr const char* kUsualSound = "field_alarm.wav";

    TForm_Alarmas_Campos() { Create_wx(); }
    void DeclareControls() override;

    // Changes and stores it after OK. `now`: the field's value, in its international unit.
    void Ejecuta(TAlarmaCampo& alarm, TEnumCampo field, bool withSound, double now = 0);

    struct Limit {
        TCheckBox* on = nullptr;
        TEdit* edit = nullptr;
        TLabel* unit = nullptr;
        forms::NumberField number;
        TEnumUnidades inUnit = UNI_None;
        double value = 0;
    } maximum, minimum;
    TCheckBox* CheckBoxSonidos = nullptr;

private:
    void Actu_Enables(TvclObject*);
    void BotSelectSonidoClick(TvclObject*);
    void BotOkClick(TvclObject*);

    TLabel* LabelNomSonido = nullptr;
    TStringNomFitx sound_;
};
