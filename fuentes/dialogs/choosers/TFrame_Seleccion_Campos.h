#pragma once
#include "dialogs/choosers/TListBoxIconos.h"
#include "vcl/forms/Forms.h"

class TCampos;

// Two lists, of the fields that are offered and of those that are chosen. Buttons, double clicks and dragging
// move fields between them.
class TFrame_Seleccion_Campos : public TFrame {
public:
    explicit TFrame_Seleccion_Campos(TControl* parent);
    void DeclareControls() override;

    // An empty choice is refused when `refuseEmpty` is set and `allowEmpty` isn't.
    void Activa(TCampos& chosen, const TCampos& offered, bool refuseEmpty, bool allowEmpty);
    // writes the choice into `chosen`, where fields that stay keep their settings; false: refused
    bool Lee();
    void Selecciona_Items(int position);  // adds the selected fields there; -1: at the end

    TListBox *ListBoxCamposDisp = nullptr, *ListBoxCampos = nullptr;

private:
    void BotSeleccionarClick(TvclObject*) { Selecciona_Items(-1); }
    void BotonDeseleccionarClick(TvclObject*);
    void BotArribaClick(TvclObject*) { Invierte(chosenLines_.GetSelIndex(), chosenLines_.GetSelIndex() - 1); }
    void BotAbajo2Click(TvclObject*) { Invierte(chosenLines_.GetSelIndex(), chosenLines_.GetSelIndex() + 1); }
    void ListBoxCamposDispDrawItem(TControl*, int line, const TRectIG& r, TOwnerDrawState state);
    void ListBoxCamposDrawItem(TControl*, int line, const TRectIG& r, TOwnerDrawState state);
    void ListBoxCamposKeyDown(TvclObject*, unsigned short& key, TShiftState);
    void Invierte(int from, int to);
    void AllowDragging(TListBox& source, TListBox& target, std::function<void()> dropped);

    TListBoxIconos offeredLines_, chosenLines_;
    TCampos* chosen_ = nullptr;
    bool refuseEmpty_ = false;
    std::optional<int> pressedLine_;  // while the button is down on a line
};
