#pragma once
#include <array>

#include "charts/photos/Geotagging.h"
#include "vcl/forms/Forms.h"

class TButton;
class TCheckBox;
class TEdit;
class TPaintBox;
class TRadioButton;
class TTimer;

// Asks what is to be done with photos and a track and how wrong the camera's clock is, does it, and tells how
// many photos it has reached.
class TForm_wizard_fotos : public TForm {
public:
    explicit TForm_wizard_fotos(TControl* owner = nullptr);
    void DeclareControls() override;

    // True: it has run.
    bool Wizard_Importar_Coords_Track_a_Fotos(TVolGPS& track, TFotos& folder);  // without its sub-folders
    bool Wizard_Importar_Coords_Track_a_Foto(TVolGPS& track, TFoto& photo);

    const TDades& Done() const { return run_; }

private:
    enum Page { Welcome, Actions, ClockQuestion, Clock, Ready, kPages };

    bool Run(TVolGPS& track, std::vector<TFoto*> photos);
    void ShowPage(Page page);
    bool Actu_Hora();  // false: what is typed is no duration
    void Geotag();

    void SiguienteClick(TvclObject*);
    void AtrasClick(TvclObject*);
    void TimerTimer(TvclObject*) { Actu_Hora(); }
    void ImagePaint(TvclObject*);

    std::array<TControl*, kPages> pages_{};
    TButton *Siguiente = nullptr, *Atras = nullptr;
    TCheckBox *attach_ = nullptr, *place_ = nullptr, *clockBehind_ = nullptr;
    TRadioButton *clockRight_ = nullptr, *clockWrong_ = nullptr;
    TEdit *now_ = nullptr, *camera_ = nullptr, *difference_ = nullptr;
    TPaintBox* Image = nullptr;
    TTimer* Timer = nullptr;
    Page page_ = Welcome;
    TDades run_;
    TDifTemps behindUtc_;  // the clock with which the camera's is compared
};
