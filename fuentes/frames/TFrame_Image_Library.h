#pragma once
#include "frames/shell/TGestorFormsPpal.h"

class TComboBox;
class TIconLibraryImageVarno;
class TImageList;
class TListView;
class TVisor_VarnoGPS;

// The symbols of one collection, by name, to be dragged onto the map, a row of a list or a node of the tree.
class TFrame_Image_Library : public TFrame {
public:
    TFrame_Image_Library(TControl* parent, TVisor_VarnoGPS& view);
    ~TFrame_Image_Library() override;
    void DeclareControls() override;
    // a zip file of the folder "symbols", without its extension
    void Actu_List_View(const DString& collection);
    void TranslateTexts();  // the names of the symbols too

    TListView* ListView16 = nullptr;

private:
    void ButtonModoClick(TvclObject*);
    void ComboBoxSelectColectionChange(TvclObject*);
    void ListBoxEdgeStartDrag(TvclObject*, TDragObject*&);
    void ListBoxEdgeEndDrag(TvclObject*, TvclObject*, int, int) { EndLoan(); }
    void EndLoan();

    TVisor_VarnoGPS& view_;
    TComboBox* ComboBoxSelectColection = nullptr;
    TImageList *ImageList32 = nullptr, *ImageList16 = nullptr;
    std::vector<std::unique_ptr<TIconLibraryImageVarno>> images_;
    TElementoGPS *lent_ = nullptr, *lentBefore_ = nullptr;  // to the document, during a drag
};

// ... as a panel.
class TCFrame_Image_Library : public TFrameFlotante {
public:
    explicit TCFrame_Image_Library(TVisor_VarnoGPS& view) : view_(view) {}
    void Construct() override { frame_ = new TFrame_Image_Library(this, view_); }
    void GetTitle(DString& title) override;
    int GetDefaultPos() override { return 1; }
    void GetRecomendedSizes(int& width, int& height) override { width = 360, height = 240; }
    TFrame* GetFrame() override { return frame_; }
    void TranslateTexts() override { frame_->TranslateTexts(); }

private:
    TVisor_VarnoGPS& view_;
    TFrame_Image_Library* frame_ = nullptr;
};
