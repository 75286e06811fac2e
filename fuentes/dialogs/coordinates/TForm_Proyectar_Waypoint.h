#pragma once
#include "elements/lifetime/RefElemento.h"
#include "geo/positions/TPuntoCoord.h"
#include "vcl/forms/Forms.h"

class TBaliza;
class TBalizas;
class TEdit;
class TLabel;
class TVisor_VarnoGPS;

// Makes a waypoint at a distance and bearing from another. It floats over the map, on which an arrow follows
// the typing.
class TForm_Proyectar_Waypoint : public TForm {
public:
    TForm_Proyectar_Waypoint() : TForm(nullptr) { Create_wx(); }
    void DeclareControls() override;

    static TForm_Proyectar_Waypoint* Of(TVisor_VarnoGPS& view, bool create);  // the view keeps one

    void Inicia(const TBaliza& origin, TBalizas& file, TVisor_VarnoGPS& view);
    void Pinta_Proy();

    TEdit *EditDistancia = nullptr, *EditRumbo = nullptr;
    TLabel* LabelUnitDist = nullptr;

private:
    void EditDistanciaChange(TvclObject*);
    void BotOkClick(TvclObject*);
    void BotCancelClick(TvclObject*);
    void FormCloseQuery(TvclObject*, bool& canClose);

    TVisor_VarnoGPS* view_ = nullptr;
    RefElemento file_;
    TPuntoCoord origin_, target_;
};
