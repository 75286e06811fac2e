/*
 * Shows the texts its caller hands over as a list and reports clicks as row indexes through
 * onSelect and onTake. Activa does not wait for an answer: it runs with `refill` for a new set of
 * texts, and without it to move the selection alone.
 */
#include "dialogs/tracks/TForm_Alternativas_Ruta.h"

#include "vcl/lists/Lists.h"
#include "vcl/toolkit/TopWindows.h"

void TForm_Alternativas_Ruta::DeclareControls() {
    Find(ListBoxAlternativas, "ListBoxAlternativas");
    DeclareEventVCL(&TForm_Alternativas_Ruta::ListBoxAlternativasClick,
                    "TForm_Alternativas_Ruta::ListBoxAlternativasClick");
    DeclareEventVCL(&TForm_Alternativas_Ruta::ListBoxAlternativasDblClick,
                    "TForm_Alternativas_Ruta::ListBoxAlternativasDblClick");
}

void TForm_Alternativas_Ruta::Activa(const VectorS<DString>& alternatives, int selected, bool refill) {
    TwxvclItemsA& items = *ListBoxAlternativas->Items;
    if (refill) {
        items.Clear();
        items.BeginUpdate();
        for (const DString& text : alternatives) items.Add(text);
        items.EndUpdate();
        // Asked before Show, which would make it true in any case. A window that is already open
        // stays where it is.
        const bool appears = !IsShown();
        Show();
        if (appears) LeaveMapFree();
    }
    // Checked against the rows now in the list; an index outside them leaves the selection alone.
    if (selected >= 0 && selected < items.GetCount()) ListBoxAlternativas->ItemIndex = selected;
}

// The junction is in the middle of the map.
void TForm_Alternativas_Ruta::LeaveMapFree() {
    if (!GetParent()) return;
    const wxSize size = GetSize();
    // The corner less the size is the window's top left: a parent ending at (1000, 800) puts a
    // window of 300 x 200 at (700, 600).
    Move(PulledIntoScreens({GetParent()->GetScreenRect().GetBottomRight() - size, size}, *GetParent()));
}

void TForm_Alternativas_Ruta::ListBoxAlternativasClick(TvclObject*) {
    if (onSelect && ListBoxAlternativas->ItemIndex >= 0) onSelect(ListBoxAlternativas->ItemIndex);
}

void TForm_Alternativas_Ruta::ListBoxAlternativasDblClick(TvclObject*) {
    if (onTake && ListBoxAlternativas->ItemIndex >= 0) onTake(ListBoxAlternativas->ItemIndex);
}
