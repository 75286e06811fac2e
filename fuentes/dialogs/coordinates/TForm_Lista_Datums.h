#pragma once
#include <functional>
#include <vector>
#include "vcl/forms/Forms.h"

class TStringGrid;

// The table of datums, in which the user adds, edits and deletes datums of his own:
// `TForm_Lista_Datums().ShowModal()`.
//
// Changes count at once, and are written when he agrees on closing. No datum ever changes its number, and one
// that is in use isn't deleted.
class TForm_Lista_Datums : public TForm {
public:
    explicit TForm_Lista_Datums(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    void Actu_ListBox();

    std::function<bool(int datum)> inUse;  // by open data; the settings are asked anyway
    TStringGrid* StringGridDatums = nullptr;

private:
    void FormActivate(TvclObject*);
    void FormCloseQuery(TvclObject*, bool& canClose);
    void BotAnyadirClick(TvclObject*);
    void BotEliminarClick(TvclObject*);
    void StringGridDatumsSetEditText(TvclObject*, int column, int row, DString text);

    void ShowRow(int row);
    int DatumOfRow(int row) const;  // -1: none

    std::vector<int> datums_;  // of the rows below the heading
    bool changed_ = false;
};
