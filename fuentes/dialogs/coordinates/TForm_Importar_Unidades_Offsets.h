#pragma once
#include "dialogs/FormFields.h"
#include "geo/math/Vector3D.h"
#include "vcl/forms/Forms.h"

class TComboBox;
class TProyeccion;

// Asks in which units a file's projected coordinates stand, and how far they are shifted.
class TForm_Importar_Unidades_Offsets : public TForm {
public:
    explicit TForm_Importar_Unidades_Offsets(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    bool Ejecuta(TProyeccion& projection);  // changes it only with OK

    TComboBox *ComboBoxUnidadesXY = nullptr, *ComboBoxUnidadesZ = nullptr;
    TEdit *EditOffsetX = nullptr, *EditOffsetY = nullptr, *EditOffsetZ = nullptr;

private:
    void BotOkClick(TvclObject*);

    forms::NumberField x_, y_, z_;
    vector3D offsets_;
};
