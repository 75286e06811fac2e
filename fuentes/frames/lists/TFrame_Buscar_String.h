#pragma once
#include <functional>

#include "vcl/forms/Forms.h"

class TButton;
class TCheckBox;
class TCheckListBox;
class TEdit;
class TLabel;

// The bar with which one finds a text in a list. It holds no data: its host searches, and tells it the
// result.
class TFrame_Buscar_String : public TFrame {
public:
    explicit TFrame_Buscar_String(TControl* parent) : TFrame(parent) { Create_wx(parent); }
    void DeclareControls() override;

    // Bit i modulo 64 of `columns` is set for the ticked column i.
    std::function<void(const DString& text, bool onlyResults, unsigned long long columns)> onTextoModif;
    std::function<void(int direction)> onBuscarSiguiente;
    std::function<void()> onBuscarCerrar;

    void Init(const DString& title, const VectorS<DString>& columns);  // empty, with the focus
    void SetColumns(const VectorS<DString>& columns);                  // all ticked; it searches again
    void ShowResult(int count, int current, bool final);               // `current` counts from 1

    TEdit* EditSearch = nullptr;
    TCheckBox* CheckBoxViewOnlyResults = nullptr;
    TLabel* LabelResult = nullptr;

private:
    void EditSearchChange(TvclObject*);
    void EditSearchKeyDown(TvclObject*, unsigned short& key, TShiftState shift);
    void Button_NextClick(TvclObject*) { onBuscarSiguiente(1); }
    void Button_PreviousClick(TvclObject*) { onBuscarSiguiente(-1); }
    void ButtonCerrarClick(TvclObject*) { onBuscarCerrar(); }
    unsigned long long LeeMaskCampos() const;

    TLabel* LabelTittle = nullptr;
    TButton *Button_Previous = nullptr, *Button_Next = nullptr;
    TCheckListBox* CheckListBoxCampos = nullptr;
};
