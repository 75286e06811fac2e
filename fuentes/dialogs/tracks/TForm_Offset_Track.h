#pragma once
#include <array>
#include "dialogs/FormFields.h"
#include "vcl/forms/Forms.h"

struct TDifTemps;
struct vector2D;

// Asks how far a track or a map is to be shifted: metres east and north, metres up, and seconds.
class TForm_Offset_Track : public TForm {
public:
    explicit TForm_Offset_Track(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    // The values change only with OK. They begin at 0, unless `fromGiven`.
    bool Ejecuta(vector2D& xy, double& altitude, double& barometric, TDifTemps& time, const char* title,
                 bool askAltitude, bool askBarometric, bool askTime, bool fromGiven);

    TEdit *EditX = nullptr, *EditY = nullptr, *EditAlt = nullptr, *EditAltBaro = nullptr,
          *EditTemps = nullptr;

private:
    void BotOkClick(TvclObject*);

    std::array<forms::NumberField, 5> fields_;
};
