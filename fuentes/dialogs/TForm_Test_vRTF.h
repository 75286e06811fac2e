#pragma once
#include <memory>
#include "vcl/forms/Forms.h"

class PagePainter;
class TPaintBox;
class TScrollBar;
class TStringNomFitx;

// Shows a page (HTML, rich text or plain text) as a device would, with the pictures of its folder.
class TForm_Test_vRTF : public TForm {
public:
    explicit TForm_Test_vRTF(TControl* owner = nullptr);
    ~TForm_Test_vRTF() override;
    void DeclareControls() override;

    // false: it can't be read, and nothing is shown
    bool ShowPage(const TStringNomFitx& file, DString& error);

    TPaintBox* PaintBox = nullptr;
    TScrollBar* ScrollBar1 = nullptr;

private:
    void PaintBoxPaint(TvclObject*);
    void ScrollBar1Change(TvclObject*);
    void FormMouseWheel(TvclObject*, TShiftState, int rotation, TPointIG&, bool& handled);
    void OnKey(wxKeyEvent& e);
    void ScrollTo(int offset);

    std::unique_ptr<PagePainter> page_;
    int offset_ = 0, height_ = 0;  // pixels
};
