#pragma once
#include "vcl/forms/Forms.h"

class TDateTimePicker;
class TEdit;
class TLabel;
class TVolGPS;

// Asks for a local time of start and a speed, and gives the points of a track the times that follow from
// them.
class TForm_Tiempos_Tracks : public TForm {
public:
    explicit TForm_Tiempos_Tracks(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    bool Ejecuta(TVolGPS& track);  // false: cancelled, and nothing changed

    TDateTimePicker *DateTimePickerFecha = nullptr, *DateTimePickerHora = nullptr;
    TEdit* EditVelocidad = nullptr;
    TLabel* LabelUnitsVel = nullptr;

private:
    void BotOkClick(TvclObject*);

    double speed_ = 0;  // in the user's unit
};
