#pragma once
#include <optional>

#include "frames/dashboard/Instruments.h"
#include "navigation/fleet/TAlarmaCampo.h"
#include "vcl/forms/Forms.h"

class TDatosMovilMovingMap;
class TDibIGformat;
class TFrame_Visor_Campos;
class TPaintBox;
class TValCampo;
class TVisor_VarnoGPS;

// One tile of the dashboard: a live field as text, as a dial or as its own picture.
//
// It is red while the value lies beyond a limit of its alarm. Its mode and alarm are kept in the settings.
class TFrame_Visor_Campo : public TFrame {
public:
    TFrame_Visor_Campo(TControl* parent, TFrame_Visor_Campos& dashboard, TVisor_VarnoGPS& view,
                       TEnumCampo field);
    ~TFrame_Visor_Campo() override;
    void DeclareControls() override;

    static wxSize CellSize();   // of the smallest tile
    void Actualiza();           // reads the value and checks the alarm
    bool FollowsMouse() const;  // it has another value at any moment
    bool InAlarm() const { return inAlarm_; }

    void MenuVisorDigitalClick(TvclObject*);
    void MenuVisorRelojClick(TvclObject*);
    void MenuVisorAlarmasClick(TvclObject*);
    void MenuVisorResetearValorClick(TvclObject*);
    void MenuVisorCopiarClick(TvclObject*);
    void MenuVisorSelecCamposClick(TvclObject*);

    const TEnumCampo field;
    wxSize cells;  // how many it takes
    DString LabelValor;
    int alarmsSounded = 0;

private:
    TValCampo ValueOf(TEnumCampo field) const;
    TDatosMovilMovingMap* Mobile() const;
    bool Campo_Ok_Reloj() const;
    void SetMode(bool dial);
    void ShowMode();
    void Verifica_Alarma(const TValCampo& now);

    // TilePainting.cpp
    void PaintBoxCampoPaint(TvclObject*);
    void PaintBody(IDC& dc, const TRectIG& body, const TileColours& colours);
    void Pinta_Texto(IDC& dc, const TRectIG& body, const TileColours& colours);
    void Pinta_Brujula(IDC& dc, const TRectIG& body);
    void Pinta_Flecha_Goto(IDC& dc, const TRectIG& body, const TileColours& colours);
    void Pinta_Siguiente_Symbolo(IDC& dc, const TRectIG& body);
    void Pinta_Signpost(IDC& dc, const TRectIG& body);
    void Pinta_Vientos_Barco(IDC& dc, const TRectIG& body);

    TPaintBox* PaintBoxCampo = nullptr;
    TFrame_Visor_Campos& dashboard_;
    TVisor_VarnoGPS& view_;
    TAlarmaCampo alarm_{TAlarmaCampo::kSection};
    std::optional<double> value_;  // in the user's units
    bool dial_ = false, inAlarm_ = false;
    double lastSound_ = -1e9;               // tick count
    DString symbolFile_;                    // that `symbol_` was read from
    std::unique_ptr<TDibIGformat> symbol_;  // null: it didn't read
};
