#pragma once
#include "dialogs/search/FileSearch.h"
#include "vcl/forms/Forms.h"

class TEdit;
class TFileThumbPaintVarno;
class TFrame_PreVisualizacion;
class TImageList;
class TListView;
class TRadioButton;
class TVisor_VarnoGPS;

// Lists what lies around a point or bears a name, with a preview, for the user to choose some.
class TForm_Buscar_Prox : public TForm {
public:
    TForm_Buscar_Prox();
    ~TForm_Buscar_Prox() override;
    void DeclareControls() override;

    // `radius` in metres; `name` may be null. True: the chosen files are appended, and `area` has grown by
    // what is to be shown of them, but for maps. `place` gets the name of an address or place, which no
    // element shows.
    bool Ejecuta2(TVisor_VarnoGPS& view, const TPuntoCoord& point, VectorS<TStringNomFitx>& files,
                  float radius, const char* name, TRectCoord& area, DString& place);

    TListView* ListViewObjs = nullptr;

private:
    void Init_Dialog(const char* name);
    int Lee_Mascara_Checks() const;
    void Actu_Lista();
    void Rellena_Lista(const FoundItem* chosen);
    void FitColumns();
    void ShowLongTexts();
    const FoundItem* Selected() const;
    const FoundItem* NearestScale() const;

    void CheckBoxObjectsClick(TvclObject*);
    void BotScanClick(TvclObject*) { Actu_Lista(); }
    void EditSearchNameKeyDown(TvclObject*, unsigned short& key, TShiftState);
    void BotOkClick(TvclObject*);
    void PopupOpenMapFolderClick(TvclObject*);
    void ListViewObjsContextPopup(TvclObject*, const TPointIG&, bool& handled) { handled = !Selected(); }
    void ListViewObjsChange(TvclObject*, TListItem*, TItemChange);
    void ListViewObjsColumnClick(TvclObject*, TListColumn* column);
    void ListViewObjsCompare(TvclObject*, TListItem* a, TListItem* b, int, int& order);

    TEdit* EditSearchName = nullptr;
    TRadioButton *RadioButtonBuscarPosicion = nullptr, *RadioButtonBuscarEnTodo = nullptr;
    TImageList* ImageListKinds = nullptr;
    TFrame_PreVisualizacion* preview_ = nullptr;
    std::unique_ptr<TFileThumbPaintVarno> painter_;

    TVisor_VarnoGPS* view_ = nullptr;
    TPuntoCoord point_;
    float radius_ = 0;
    std::vector<FoundItem> results_;
    int sortColumn_ = -1;
    bool ascending_ = true;
};
