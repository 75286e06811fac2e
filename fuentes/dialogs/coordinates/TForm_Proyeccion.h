#pragma once
#include "geo/projections/TProyeccion.h"
#include "vcl/forms/Forms.h"

class TFrame_Proyecciones;

// Asks for a projection and a datum.
class TForm_Proyeccion : public TForm {
public:
    explicit TForm_Proyeccion(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    bool Ejecuta(TProyeccion& projection, int* datum);  // both change only with OK; the datum may be null

    TFrame_Proyecciones* Frame_Proyecciones = nullptr;

private:
    void BotOkClick(TvclObject*);

    TProyeccion projection_;
    int datum_ = 0;
};
