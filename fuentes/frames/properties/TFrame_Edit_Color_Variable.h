#pragma once
#include <functional>

#include "vcl/forms/Forms.h"

class TColorVariableParams;
class TEdit;
class TStringGrid;
class TStringNomFitx;

// Edits the steps of a colour scale, the highest at the top. Each change counts at once, and is stored.
class TFrame_Edit_Color_Variable : public TFrame {
public:
    explicit TFrame_Edit_Color_Variable(TControl* parent);
    void DeclareControls() override;

    void Init(TColorVariableParams& scale);  // it outlives the frame
    std::function<void()> onChange;
    void EditRow(int row);  // opens the box over its value
    bool EndEdit();         // false: the text is no number, and the step stays as it was
    void LoadFile(const TStringNomFitx& file);

    TStringGrid* StringGridColors = nullptr;
    TEdit* EditAlt = nullptr;

private:
    void StringGridColorsDblClick(TvclObject*);
    void EditAltExit(TvclObject*) { EndEdit(); }
    void EditAltKeyDown(TvclObject*, unsigned short& key, TShiftState);
    void PopupDeleteItemClick(TvclObject*);
    void PopupSetAsDefaultClick(TvclObject*);
    void PopupSaveColorsAsClick(TvclObject*);
    void PopupLoadColorsClick(TvclObject*);
    int Row_a_Color(int row) const;
    void Fill();
    void Change(const std::function<void()>& change);  // under the scale's lock

    TColorVariableParams* scale_ = nullptr;
    int editedRow_ = -1;
};
