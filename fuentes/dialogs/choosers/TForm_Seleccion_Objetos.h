#pragma once
#include <vector>

#include "elements/lifetime/RefElemento.h"
#include "vcl/forms/Forms.h"

class TButton;
class TListBox;
class TVisor_VarnoGPS;

// Asks for one of the open routes or tracks, of which the user may open more, or for one of a list of
// elements. Indexes are -1, and elements null, when he cancels.
class TForm_Seleccion_Objetos : public TForm {
public:
    explicit TForm_Seleccion_Objetos(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    int EjecutaTracks(TVisor_VarnoGPS& view);  // among the open tracks
    TElementoGPS* EjecutaTrackRutas(TVisor_VarnoGPS& view);
    int EjecutaObjs(VectorP<TElementoGPS>& elements, const char* caption);

    TListBox* ListBoxObjetos = nullptr;

private:
    TElementoGPS* ChooseOpen(TVisor_VarnoGPS& view, bool routes, bool tracks);
    void AddLine(TElementoGPS& element);
    void Actu_ListBox();
    void BotAbrirOtroClick(TvclObject*);
    void BotOkClick(TvclObject*);

    TButton* BotAbrirOtro = nullptr;
    TVisor_VarnoGPS* view_ = nullptr;
    bool routes_ = false, tracks_ = false;
    std::vector<RefElemento> lines_;
};
