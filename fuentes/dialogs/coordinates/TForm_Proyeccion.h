#pragma once
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TProyeccion.h"
#include "vcl/forms/Forms.h"

class TFrame_Proyecciones;

// Asks for a projection and a datum.
class TForm_Proyeccion : public TForm {
public:
    explicit TForm_Proyeccion(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    // Both change only with OK; the datum may be null. `place` is where they are to be used.
    bool Ejecuta(TProyeccion& projection, int* datum, const TRectCoord& place = {});

    TFrame_Proyecciones* Frame_Proyecciones = nullptr;

private:
    void BotOkClick(TvclObject*);

    TProyeccion projection_;
    int datum_ = 0;
};
