#pragma once
#include "vcl/forms/Forms.h"

class TButton;
class TLabel;
class TVolGPS;

// Completes a track with what a second recording of the same trip holds, after asking how their clocks match.
// The second one is never changed.
class TForm_Unir_Tracks : public TForm {
public:
    explicit TForm_Unir_Tracks(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    enum Mode { WithAltitudes = 1, SensorsOnly = 2 };
    bool Execute(TVolGPS& target, const TVolGPS& source, int mode);  // false: cancelled, and nothing changed

    TLabel* LabelDescripcion = nullptr;
    TButton* BotonUnirSincronizado = nullptr;

private:
    enum class Match { Automatically, ByStart, ByEnd, AsTheyAre };
    void BotonUnirSincronizadoClick(TvclObject*) { Une_Tracks(Match::Automatically); }
    void BotonUnirInicioClick(TvclObject*) { Une_Tracks(Match::ByStart); }
    void BotonUnirFinalClick(TvclObject*) { Une_Tracks(Match::ByEnd); }
    void BotonUnirTalCualClick(TvclObject*) { Une_Tracks(Match::AsTheyAre); }
    void Une_Tracks(Match match);

    TVolGPS *target_ = nullptr, *source_ = nullptr;  // the source is a copy
    int mode_ = WithAltitudes;
};
