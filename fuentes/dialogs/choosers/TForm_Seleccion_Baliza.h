#pragma once
#include "elements/lifetime/RefElemento.h"
#include "vcl/forms/Forms.h"

class TBaliza;
class TBalizas;
class TBalizasBase;
class TListBox;

// Asks for waypoints of a file. With `mayOpen` those of the other open files follow, also of tracks, and the
// user can open another one, whose waypoints then come first.
class TForm_Seleccion_Baliza : public TForm {
public:
    explicit TForm_Seleccion_Baliza(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    TBaliza* Ejecuta(TBalizas& source, bool mayOpen);  // one; null: cancelled
    // Any number; copies of them are appended to `target`. False: cancelled.
    bool Ejecuta(TBalizasBase& target, TBalizas& source, bool mayOpen);

    TListBox* ListBoxBalizas = nullptr;

private:
    bool Choose(TBalizas& source, bool mayOpen, bool several);
    TBaliza* WaypointOf(int line) const;
    void Fill(TElementoGPS& source);
    void BotAbrirClick(TvclObject*);
    void BotOkClick(TvclObject*);

    std::vector<RefElemento> files_;
    std::vector<std::pair<int, TBaliza*>> rows_;  // of each row: the file's number, and the waypoint
};
