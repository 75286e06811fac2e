#pragma once
#include "frames/shell/TGestorFormsPpal.h"

class TFrame_Visor_Campo;
class TScrollBox;
class TVisor_VarnoGPS;

// The dashboard: a tile for each of the live fields that the user has chosen, in a grid that follows its
// size. While a mobile is guided, its next turn or waypoint stands before them.
//
// The values are read every four seconds, and whenever `Actualiza` is called for a new position; those of the
// mouse at every beat of the timer.
class TFrame_Visor_Campos : public TFrame {
public:
    TFrame_Visor_Campos(TControl* parent, TVisor_VarnoGPS& view);  // which outlives it
    void DeclareControls() override;

    void Init();            // makes the tiles anew, from the settings
    void FollowSettings();  // ... when the fields have been chosen elsewhere, or the guidance begins or ends
    void Actualiza();
    void Actu_Paneles_Nocturno();
    void TilesChanged();  // their sizes
    int TallestTile() const;
    int HeightFor(int width) const;  // that shows all tiles, but for those of very many
    void PupupCamposSeleccionarClick(TvclObject*);

    std::vector<TFrame_Visor_Campo*> tiles;  // its child windows
    std::function<void()> onTilesChanged;

private:
    enum class Guidance { None, Waypoints, Turns, TurnsAndSigns };
    Guidance GuidanceNow() const;
    std::vector<TSizeIG> TileSizes(int columns) const;       // none wider than those
    std::vector<wxRect> PlacesIn(const wxSize& room) const;  // of the tiles
    void Reubica();
    void TimerActuTimer(TvclObject*);
    void pPupupCamposSeleccionarClick(void*);

    TScrollBox* PanelCampos = nullptr;
    TVisor_VarnoGPS& view_;
    DString shownFields_;                 // the setting that the tiles were made from
    Guidance guidance_ = Guidance::None;  // ... and for what of it they have tiles
    double lastRefresh_ = 0;              // tick count
};

// Its panel, which grows when it gets more tiles.
class TCFrame_Visor_Campos : public TFrameFlotante {
public:
    explicit TCFrame_Visor_Campos(TVisor_VarnoGPS& view) : view_(view) {}
    void Construct() override;
    void GetTitle(DString& title) override;
    int GetDefaultPos() override { return 1; }
    void GetRecomendedSizes(int& width, int& height) override;
    TFrame* GetFrame() override { return frame; }
    void OnSize() override;
    void Actu_Paneles_Nocturno() override { frame->Actu_Paneles_Nocturno(); }
    void Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) override {
        frame->CallAfter(&TFrame_Visor_Campos::FollowSettings);  // one way may just be replacing another
    }
    void TranslateTexts() override;

    TFrame_Visor_Campos* frame = nullptr;

private:
    void MakeRoom();

    TVisor_VarnoGPS& view_;
    bool isOpen_ = false;
    int roomBefore_ = 0, grownTo_ = 0;  // its height, before and after it has made room for more tiles
};
