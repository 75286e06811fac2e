#pragma once
#include "vcl/forms/Forms.h"

class TFrame_Graficas_2011B;
class TRuta;
class TVisor_VarnoGPS;
class TVolGPS;

// A modal window with the profile of one route or track, over its distance.
class TForm_Graficas : public TForm {
public:
    explicit TForm_Graficas(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    void Ejecuta(TVolGPS& track, TVisor_VarnoGPS& view);
    void Ejecuta(TRuta& route, TVisor_VarnoGPS& view);

    TFrame_Graficas_2011B* Frame_Graficas1 = nullptr;
};
