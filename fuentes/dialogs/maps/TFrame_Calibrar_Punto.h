#pragma once
#include "dialogs/FormFields.h"
#include "vcl/forms/Forms.h"

class TButton;
class TCFrame_Calibrar_Inferior;
class TFrame_Coordenadas;
struct TPuntoCoord;
struct TPuntoCoordE;
struct TPuntoUnion;
struct vector2D;

// The page of one calibration point: its pixel in the image, and its coordinates on the map's datum.
class TFrame_Calibrar_Punto : public TFrame {
public:
    explicit TFrame_Calibrar_Punto(TControl* parent) : TFrame(parent) { Create_wx(parent); }
    void DeclareControls() override;

    void Activa(TCFrame_Calibrar_Inferior& panel);  // which has it among its pages by then
    // Into the map's point. False: the point doesn't count, for it is incomplete or lies on another.
    bool Lee(bool messages);
    // A point without coordinates takes those that are offered, if any. False: refused.
    bool Click_Punto(const vector2D& pixel, const TPuntoCoord* offered);
    bool IsBlank() const;       // nothing of it has been given or typed
    bool IsUnfinished() const;  // what was typed can't be read, and stays for that
    void Actu_Coords();

    TEdit *EditX = nullptr, *EditY = nullptr;
    TButton* BotEliminarPunto = nullptr;
    TFrame_Coordenadas* Frame_Coordenadas = nullptr;

private:
    void BotUsarWaypointClick(TvclObject*);
    void BotVerPuntoClick(TvclObject*);
    void BotEliminarPuntoClick(TvclObject*);

    TPuntoUnion& Point() const;
    int Num_Punto_Frame() const;  // from 1
    void Actu_XY();
    bool Lee_XY(bool messages);
    bool ReadCoordinates(bool messages);
    void Take(const TPuntoCoord& place, bool proposed);  // on the internal datum
    bool LiesOnAnother(const vector2D& pixel, const TPuntoCoordE* coord, bool messages) const;

    TCFrame_Calibrar_Inferior* panel_ = nullptr;
    forms::NumberField x_, y_;
};
