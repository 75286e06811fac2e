#pragma once
#include "geo/positions/TPuntoCoord.h"
#include "vcl/forms/Forms.h"

class TButton;
class TDatos_VarnoGPS;
class TEdit;
class TFrame_Coordenadas;
class TLabel;

// Asks for a position; true after OK, and only then the point changes. A negative datum is the internal one.
// With both a caption and a text it asks for a kilometre post, too. The document, if any, gives ground
// altitudes.
bool Ejecuta_TDialogUTM(TPuntoCoord& point, const char* subject, bool unused1, bool unused2,
                        bool focusAltitude, int datum = -1, const char* postCaption = nullptr,
                        DString* post = nullptr, TDatos_VarnoGPS* document = nullptr);

// Its window.
class TForm_Dialog_Coords : public TForm {
public:
    explicit TForm_Dialog_Coords(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    void Calcula_Alturas_Con(TDatos_VarnoGPS& document);  // offers the altitudes of its elevation models
    bool Ejecuta(TPuntoCoord& point, const char* subject, bool unused1 = false, bool unused2 = false,
                 bool focusAltitude = false, int datum = -1, const char* postCaption = nullptr,
                 DString* post = nullptr);

    TLabel *LabelPunto = nullptr, *LabelPk = nullptr;
    TEdit* EditPk = nullptr;
    TButton* BotGeoCodeToCoords = nullptr;  // in prototype mode
    TFrame_Coordenadas* Frame_Coordenadas1 = nullptr;

private:
    void BotGeoCodeToCoordsClick(TvclObject*);
    void BotOkClick(TvclObject*);

    TPuntoCoord point_;
    int datum_ = -1;
    TDatos_VarnoGPS* document_ = nullptr;
};
