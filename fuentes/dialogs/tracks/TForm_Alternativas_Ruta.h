#pragma once
#include <functional>
#include "vcl/forms/Forms.h"

class TListBox;

// Lists the roads that leave a junction, beside the map: a click selects one there, a double click takes it.
class TForm_Alternativas_Ruta : public TForm {
public:
    explicit TForm_Alternativas_Ruta(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    // `refill` lists the texts anew and shows the window. -1: none is selected.
    void Activa(const VectorS<DString>& alternatives, int selected, bool refill);

    std::function<void(int index)> onSelect, onTake;
    TListBox* ListBoxAlternativas = nullptr;

private:
    void LeaveMapFree();
    void ListBoxAlternativasClick(TvclObject*);
    void ListBoxAlternativasDblClick(TvclObject*);
};
