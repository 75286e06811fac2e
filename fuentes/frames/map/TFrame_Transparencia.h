#pragma once
#include "elements/lifetime/RefElemento.h"
#include "frames/shell/TGestorFormsPpal.h"

class TCheckBox;
class TLabel;
class TMapa;
class TPaintBox;
class TTrackBar;
class TVisor_VarnoGPS;

// Two sliders for how transparent one map and all tracks are; at the left end they are opaque.
class TFrame_Transparencia : public TFrame {
public:
    TFrame_Transparencia(TControl* parent, TVisor_VarnoGPS& view);
    void DeclareControls() override;

    void Init(TMapa& map);
    TMapa* Map() const;  // null once it is closed

    TTrackBar *TrackBarTranspMapa = nullptr, *TrackBarTranspTrack = nullptr;
    TCheckBox* CheckBoxMult = nullptr;

private:
    void TrackBarTranspMapaChange(TvclObject*);
    void TrackBarTranspTrackChange(TvclObject*);
    void PaintBoxGraduadoPaint(TvclObject*);

    TLabel* LabelMap = nullptr;
    TPaintBox* PaintBoxGraduado = nullptr;
    TVisor_VarnoGPS& view_;
    RefElemento map_;
};

// Its panel, which closes with the map.
class TCFrame_Transparencia : public TFrameFlotante {
public:
    // Opens it for the selected map or else the first one, which comes to the front; closes it when it is
    // open.
    static void EvMuestraFrameTransparencias(TGestorFormsPpal& panels, TVisor_VarnoGPS& view);

    TCFrame_Transparencia(TVisor_VarnoGPS& view, TMapa& map);
    void Construct() override;
    void GetTitle(DString& title) override;
    int GetDefaultPos() override { return 1; }
    void GetRecomendedSizes(int& width, int& height) override;
    TFrame* GetFrame() override { return frame; }
    void Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) override;
    void TranslateTexts() override;

    TFrame_Transparencia* frame = nullptr;

private:
    TMapa* Map() const;

    TVisor_VarnoGPS& view_;
    RefElemento map_;
};
