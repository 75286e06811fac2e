#pragma once
#include "elements/fields/TCampos.h"
#include "vcl/forms/Forms.h"

class TFrame_Lista_Propiedades;
class TVisor_VarnoGPS;
class TVolGPS;

// The figures of one stretch of several tracks, side by side.
class TForm_Propiedades_Subtrack : public TForm {
public:
    TForm_Propiedades_Subtrack();
    ~TForm_Propiedades_Subtrack() override;
    void DeclareControls() override;
    static TForm_Propiedades_Subtrack* Of(TVisor_VarnoGPS& view, bool create);  // the view's own, or null

    // Stays open, with the stretch that is marked in the view, of all its tracks.
    void Activa(TVisor_VarnoGPS& view);
    void Actualiza();  // the marks have moved

    void Ejecuta(VectorP<TVolGPS>& stretches);  // modal; it forgets them afterwards

    TFrame_Lista_Propiedades* list = nullptr;

private:
    void ShowStretchesOfView();
    void Actualiza(VectorP<TVolGPS>& stretches);
    void Export(const char* title);
    void BotImprimirClick(TvclObject*);
    void BotExportarClick(TvclObject*);

    TVisor_VarnoGPS* view_ = nullptr;
    TCampos fields_;
    VectorP<TVolGPS> stretches_;
};
