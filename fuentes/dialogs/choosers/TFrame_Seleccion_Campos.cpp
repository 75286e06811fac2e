/*
 * Moves fields between a list of those on offer and a list of those chosen, whose lines carry the
 * number of their field as data. Activa fills both lists and keeps a pointer to the caller's
 * fields, which must therefore live until Lee has run. Until then changes stay in the lists; Lee
 * builds the new choice from the lines and puts it in place of the old. Dragging ends in the same
 * methods as the buttons.
 */
#include "dialogs/choosers/TFrame_Seleccion_Campos.h"

#include <ranges>
#include <set>

#include "canvas/TSkinVarnoGPS.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "files/translations/TIdiomaDef.h"
#include "vcl/lists/Lists.h"

namespace {

void AddField(TListBoxIconos& lines, int position, TEnumCampo field, bool withNumber) {
    DString name;
    Nombre_Campo_Ex(field, name, withNumber);
    // The points under the mouse have these, too.
    if (field == CAMPO_TrackDate) name << " (" << PtrIdiomaDef->Vuelos[4] << ")";  // "Track"
    if (field == CAMPO_GroundAltitudeUnderCursor)
        name = PtrIdiomaDef->DudazUZI[21040];  // "Ground altitude at the mouse"
    // The field goes along as data: Selecciona_Items recognises duplicates by it, and Lee rebuilds
    // the choice from it.
    lines.Anyade_Imagen(position, name, IDicon_Campo(field), field);
}

}  // namespace

TFrame_Seleccion_Campos::TFrame_Seleccion_Campos(TControl* parent) : TFrame(parent) {
    Create_wx(parent);
    // The list boxes are null until Create_wx has made the controls, so dragging is set up after
    // it. Fields dropped on the chosen list go to its end, wherever the mouse is.
    AllowDragging(*ListBoxCamposDisp, *ListBoxCampos, [this] { Selecciona_Items(-1); });
    AllowDragging(*ListBoxCampos, *ListBoxCamposDisp, [this] { BotonDeseleccionarClick(nullptr); });
}

void TFrame_Seleccion_Campos::DeclareControls() {
    using F = TFrame_Seleccion_Campos;
    Find(ListBoxCamposDisp, "ListBoxCamposDisp");
    Find(ListBoxCampos, "ListBoxCampos");
    DeclareEventVCL(&F::BotSeleccionarClick, "TFrame_Seleccion_Campos::BotSeleccionarClick");
    DeclareEventVCL(&F::BotonDeseleccionarClick, "TFrame_Seleccion_Campos::BotonDeseleccionarClick");
    DeclareEventVCL(&F::BotArribaClick, "TFrame_Seleccion_Campos::BotArribaClick");
    DeclareEventVCL(&F::BotAbajo2Click, "TFrame_Seleccion_Campos::BotAbajo2Click");
    DeclareEventVCL(&F::ListBoxCamposDispDrawItem, "TFrame_Seleccion_Campos::ListBoxCamposDispDrawItem");
    DeclareEventVCL(&F::ListBoxCamposDrawItem, "TFrame_Seleccion_Campos::ListBoxCamposDrawItem");
    DeclareEventVCL(&F::ListBoxCamposKeyDown, "TFrame_Seleccion_Campos::ListBoxCamposKeyDown");
}

void TFrame_Seleccion_Campos::Activa(TCampos& chosen, const TCampos& offered, bool refuseEmpty,
                                     bool allowEmpty) {
    chosen_ = &chosen;
    refuseEmpty_ = refuseEmpty && !allowEmpty;
    SkinVarnoGPS.InitPropiedades();
    // Init also empties the list, so Activa can be called again for another choice.
    offeredLines_.Init(ListBoxCamposDisp, &SkinVarnoGPS.fields);
    chosenLines_.Init(ListBoxCampos, &SkinVarnoGPS.fields);

    // The offer is sorted in a copy, and a field that it holds twice gets one line. The chosen
    // fields below keep their own order, since that is part of the choice.
    TCampos sorted = offered;
    sorted.ReordenaAlpha();
    std::set<TEnumCampo> listed;
    for (const TDatosCampo& field : sorted)
        if (listed.insert(field.campo).second) AddField(offeredLines_, -1, field.campo, false);
    for (const TDatosCampo& field : chosen) AddField(chosenLines_, -1, field.campo, true);
}

bool TFrame_Seleccion_Campos::Lee() {
    // A refusal comes before anything is taken out of chosen_, so the caller's fields are still
    // whole.
    if (chosenLines_.Items().empty() && refuseEmpty_) return false;
    TCampos fields;
    for (const auto& line : chosenLines_.Items()) {
        // A field that was chosen before is moved over with its settings; a new one starts afresh.
        // If A and B were chosen and the lines now read B, C, A, then B and A are the old objects
        // and C is new. A line with negative data that isn't found is dropped.
        const int before = chosen_->Busca(TEnumCampo(line.data));
        if (before >= 0)
            fields.Anyade(chosen_->Eliminado_Objeto(before));
        else if (line.data >= 0)
            fields.Anyade(TEnumCampo(line.data));
    }
    *chosen_ = std::move(fields);
    return true;
}

void TFrame_Seleccion_Campos::Selecciona_Items(int position) {
    for (const int line : offeredLines_.Selected()) {
        const int field = offeredLines_.Items()[size_t(line)].data;
        // Fields that are already chosen are passed over, so selecting them again adds no second
        // line.
        if (std::ranges::count(chosenLines_.Items(), field, &TListBoxIconos::TItemListBoxIconos::data))
            continue;
        AddField(chosenLines_, position, TEnumCampo(field), true);
        // Moving on keeps the order of several fields: X and Y inserted at 2 end up at 2 and 3.
        // Without it Y would push X down. -1 stays, as each goes to the end.
        if (position >= 0) position++;
    }
}

void TFrame_Seleccion_Campos::BotonDeseleccionarClick(TvclObject*) {
    const std::vector<int> lines = chosenLines_.Selected();
    for (auto line = lines.rbegin(); line != lines.rend(); ++line) chosenLines_.Elimina(*line);
}

void TFrame_Seleccion_Campos::Invierte(int from, int to) {
    // Nothing happens for the first line upwards (`to` is -1), for the last one downwards (`to` is
    // the size) or without a selection (`from` is -1).
    if (std::min(from, to) < 0 || size_t(to) >= chosenLines_.Items().size()) return;
    chosenLines_.Intercambia(from, to);
    // The selection follows the field, so that pressing the button again moves the same one
    // further.
    ListBoxCampos->ItemIndex = to;
}

void TFrame_Seleccion_Campos::ListBoxCamposKeyDown(TvclObject*, unsigned short& key, TShiftState) {
    if (key == WXK_DELETE) BotonDeseleccionarClick(nullptr);
}

void TFrame_Seleccion_Campos::ListBoxCamposDispDrawItem(TControl*, int line, const TRectIG& r,
                                                        TOwnerDrawState state) {
    offeredLines_.DrawItem(line, r, state);
}

void TFrame_Seleccion_Campos::ListBoxCamposDrawItem(TControl*, int line, const TRectIG& r,
                                                    TOwnerDrawState state) {
    chosenLines_.DrawItem(line, r, state);
}

// A press on a selected line may begin a drag of all of them: only its release selects it alone.
void TFrame_Seleccion_Campos::AllowDragging(TListBox& source, TListBox& target,
                                            std::function<void()> dropped) {
    const auto overTarget = [&](const wxMouseEvent& e) {
        // The mouse position is relative to the source, so both are compared in screen
        // coordinates.
        return target.GetScreenRect().Contains(source.ClientToScreen(e.GetPosition()));
    };
    source.Bind(wxEVT_LEFT_DOWN, [this, &source](wxMouseEvent& e) {
        const int line = source.VirtualHitTest(e.GetY());
        // With a modifier key, or beside the lines, no drag begins and the list handles the press
        // as usual.
        pressedLine_ = line < 0 || e.HasAnyModifiers() ? std::nullopt : std::optional(line);
        // A press that is held back below doesn't reach the list's own handling, so the focus is
        // set here.
        source.wxVListBox::SetFocus();
        e.Skip(!pressedLine_ || !source.Selected[line]);
    });
    source.Bind(wxEVT_MOTION, [this, &source, overTarget](wxMouseEvent& e) {
        source.SetCursor(pressedLine_ && e.LeftIsDown() && overTarget(e) ? wxCursor(wxCURSOR_HAND)
                                                                         : wxNullCursor);
        e.Skip();
    });
    source.Bind(wxEVT_LEFT_UP, [this, &source, overTarget, dropped](wxMouseEvent& e) {
        source.SetCursor(wxNullCursor);
        // Taking the value also ends the press, so a release without a press before it neither
        // drops nor selects.
        if (const auto line = std::exchange(pressedLine_, {}))
            overTarget(e) ? dropped() : source.SetSelection(*line);
        e.Skip();
    });
}
