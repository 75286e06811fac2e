#pragma once
#include "vcl/forms/Forms.h"

class TCFrame_Propiedades;
class TElementoGPS;
class TVisor_VarnoGPS;

// The properties of one element in a dialog, for what is to be filled in before it is used. The values are
// written as they are edited: after a cancel the caller drops the element, or what he changed.
class TForm_Propiedades : public TForm {
public:
    // False: cancelled. What is typed at once goes to `field`.
    static bool Ejecuta(TElementoGPS& e, TVisor_VarnoGPS* view, int field = -1);

    TForm_Propiedades(TElementoGPS& e, TVisor_VarnoGPS* view);
    void DeclareControls() override {}

    TCFrame_Propiedades* properties;
};
