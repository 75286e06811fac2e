#pragma once
#include "charts/photos/TFotoMark.h"
#include "elements/lifetime/RefElemento.h"
#include "frames/shell/TGestorFormsPpal.h"

class TDibIGformat;
class TMenuItem;
class TPaintBox;

// Shows one picture, upright and fitted, with the point that is marked on it. Its menu sets and removes the
// mark, which is written into the file at once.
class TFrame_Media : public TFrame {
public:
    explicit TFrame_Media(TControl* parent);
    ~TFrame_Media() override;
    void DeclareControls() override;

    // `element`: the photo, or what the file is attached to; may be null. An empty name shows the last file
    // again. False: it can't be shown, which the user has been told.
    bool Activate(const TStringNomFitx& file, TElementoGPS* element);
    // The same, but the caller tells him the `message`, if there is one, when he is done with the panel.
    bool Load(const TStringNomFitx& file, TElementoGPS* element, DString& message);
    bool ShowsPicture() const { return picture_ != nullptr; }
    TElementoGPS* Element() const { return element_; }
    const TFotoMark& Mark() const { return mark_; }
    void SetMarkAt(const TPointIG& pixel);
    void RemoveMark();

private:
    void MarkChanged(bool saved);

    void PaintBoxPaint(TvclObject*);
    void PaintBoxContextPopup(TvclObject*, const TPointIG& p, bool&);
    void MenuSetMarkPosClick(TvclObject*) { SetMarkAt(menuPoint_); }
    void MenuRemoveMarkClick(TvclObject*) { RemoveMark(); }

    TPaintBox* PaintBox = nullptr;
    TMenuItem *MenuSetMarkPos = nullptr, *MenuRemoveMark = nullptr;
    TStringNomFitx file_;
    RefElemento element_;
    std::unique_ptr<TDibIGformat> picture_;  // null: none is shown
    TFotoMark mark_;
    TPointIG menuPoint_{0, 0};
    TRectIG drawn_;
    DString lastMessage_;
};

class TCFrame_Media : public TFrameFlotante {
public:
    // An empty name closes the panel, if what it shows belongs to the element.
    static void EvVisualizaMedia(TGestorFormsPpal& panels, TElementoGPS* element, const TStringNomFitx& file);

    explicit TCFrame_Media(bool isSign) : isSign_(isSign) {}  // as that of a speed camera: the map matters
    void Construct() override { frame = new TFrame_Media(this); }
    void GetTitle(DString& title) override;
    int GetDefaultPos() override { return 3; }  // at the right, below
    void GetRecomendedSizes(int& width, int& height) override {
        width = isSign_ ? 300 : 600, height = isSign_ ? 300 : 450;
    }
    TFrame* GetFrame() override { return frame; }
    void Set_Seleccionado(TElementoGPS& element, long long) override;  // a chosen photo is shown

    TFrame_Media* frame = nullptr;

private:
    void CloseIfEmpty(void*);  // a good picture may have come meanwhile

    bool isSign_;
};
