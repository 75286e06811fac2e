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

    // Changes it only with OK. `withAltitudes`: the file has some, so that their unit and shift matter.
    bool Ejecuta(TProyeccion& projection, bool withAltitudes);

    TComboBox *ComboBoxUnidadesXY = nullptr, *ComboBoxUnidadesZ = nullptr;
    TEdit *EditOffsetX = nullptr, *EditOffsetY = nullptr, *EditOffsetZ = nullptr;

private:
    void BotOkClick(TvclObject*);

    forms::NumberField x_, y_, z_;
    vector3D offsets_;
};
