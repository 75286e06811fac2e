#pragma once
#include <functional>

#include "dialogs/FormFields.h"
#include "geo/positions/TPuntoCoordE.h"
#include "vcl/forms/Forms.h"

class TButton;
class TComboBox;
class TFrame_Coordenada_Angular;
class TLabel;

enum EModoFrameCoords : int {
    COORDS_Full = 0,
    COORDS_Compact = 1,  // without datum and altitude
    COORDS_Raw = 2,      // the point's x and y as they are, until the user chooses another system
    COORDS_CompactRaw = 3,
};

// The fields for a position with its altitude, in a coordinate system and datum that the user may change.
//
// Points come and go in the caller's datum, and are shown in it; without one they are internal points, shown
// in the datum of the settings. What the user didn't touch stays exact, through any change of system, datum
// or way of writing degrees. A negative system stands for that of the settings.
class TFrame_Coordenadas : public TFrame {
public:
    static constexpr float kNoAltitude = -9999;
    using GroundAltitude = std::function<float(const TPuntoCoord&)>;  // metres, or kNoAltitude

    explicit TFrame_Coordenadas(TControl* parent) : TFrame(parent) { Create_wx(parent); }
    void DeclareControls() override;

    // The last three are proposed for a point that isn't filled.
    void Activa(const TPuntoCoordE& point, EProyeccion system, bool focusAltitude, int datum,
                EModoFrameCoords mode = COORDS_Full, const TZona* zone = nullptr, char northSouth = 0,
                char eastWest = 0);
    void ReActiva(const TPuntoCoordE& point, EProyeccion system, int shownDatum);
    void SetProposed(bool proposed);  // as for an angle

    // `typed` gets x and y as they stand in the fields, also when they make no position.
    bool LeeE(TPuntoCoordE& point, bool messages, vector2D* typed = nullptr);
    bool Lee(TPuntoCoord& point, bool messages);
    bool Touched() const;  // the position's fields, since they were filled

    void Calcula_Alturas_Con(GroundAltitude ground);  // offers the button that asks it
    void Actu_Altura(double metres);
    EProyeccion GetSistemaActual() const { return system_; }
    void FocusPosition();

    // of the system, the zone or a coordinate, by the user
    std::function<void(TFrame_Coordenadas&)> onChange;

    TFrame_Coordenada_Angular *Frame_Coordenada_X_o_lat = nullptr, *Frame_Coordenada_Y_o_lon = nullptr;
    TComboBox *ComboBoxSistema = nullptr, *ComboBoxGGMMSS = nullptr, *ComboBoxDatums = nullptr,
              *ComboBoxNS_UTM = nullptr;
    TLabel *LabelDatum = nullptr, *StZona = nullptr, *LabelAltura = nullptr, *LabelMetrosZ = nullptr;
    TEdit *EditZona = nullptr, *EditAltura = nullptr;
    TButton* ButtonAlts = nullptr;

private:
    void EditZonaChange(TvclObject*);
    void ComboBoxNS_UTMChange(TvclObject*);
    void ButtonAltsClick(TvclObject*);
    void ComboBoxSistemaChange(TvclObject*);
    void ComboBoxGGMMSSChange(TvclObject*);
    void ComboBoxDatumsChange(TvclObject*);

    void FillChoices();
    void ShowControls();
    void ShowDegrees(const TPuntoCoordE& point);
    void ShowUtm(const TPuntoCoordE& point);
    void ShowProjected(const TPuntoCoordE& point);
    void ShowText(const TPuntoCoordE& point);
    void ShowPlane(const vector2D& xy, bool filled, const DString& zone);
    void ShowAgain(EProyeccion system, int shownDatum);
    void TakePasted(const TPuntoGrados& position);
    void ChooseHemisphereOfZone();
    bool ReadAltitude(float& metres, bool messages) const;
    bool ReadAxes(vector2D& xy, bool messages);
    bool ToPoint(const vector2D& xy, TPuntoCoordE& point, bool messages);
    bool ReadText(TPuntoProyZona& place, bool messages);
    bool ToUtmPoint(const vector2D& xy, TPuntoCoordE& point, bool messages);
    bool OneText() const;  // instead of two axes
    void Changed();

    TPuntoCoordE point_;  // as it was given
    int datum_ = 0, shownDatum_ = 0;
    int chosenDatum_ = 0;  // a system's own counts only as long as that is shown
    EProyeccion system_ = PROY_LatLon;
    std::vector<EProyeccion> systems_;  // of the choice
    bool compact_ = false, raw_ = false;
    TZona defaultZone_;
    char northSouth_ = 0, eastWest_ = 0;
    DString shownZone_;
    forms::NumberField altitude_;
    float exactAltitude_ = kNoAltitude;
    GroundAltitude ground_;
};
