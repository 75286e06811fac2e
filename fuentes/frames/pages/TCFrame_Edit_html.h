#pragma once
#include "base/TStringNomFitx.h"
#include "elements/lifetime/RefElemento.h"
#include "frames/shell/TGestorFormsPpal.h"

class TFrame_Edit_html;

// The panel in which a page is edited. Closing it with changes asks whether to save them.
class TCFrame_Edit_html : public TFrameFlotante {
public:
    // Edits a file, in the place of the page that is being edited. `owner` holds the page, and may be null.
    // Null: the file can't be read, which the user has been told, or he keeps the other page.
    static TCFrame_Edit_html* Open(TGestorFormsPpal& frames, const TStringNomFitx& file, TElementoGPS* owner);

    TFrame_Edit_html& Editor() const { return *frame_; }

    void Construct() override;
    void SetFocus() override;
    void GetTitle(DString& title) override { title = file_.nom_fitx_ext(); }
    void Actu_Botones() override { TranslateTexts(); }
    int GetDefaultPos() override { return 2; }  // at the right
    TElementoGPS* GetMainElem() override { return owner_; }
    TFrame* GetFrame() override;
    void GetRecomendedSizes(int& width, int& height) override { width = 500, height = 300; }
    bool QueryClose() override;
    bool Ejecuta_Comanda(int command, const char*) override;
    void TranslateTexts() override;

private:
    TCFrame_Edit_html(const TStringNomFitx& file, TElementoGPS* owner) : file_(file), owner_(owner) {}

    TStringNomFitx file_;
    RefElemento owner_;
    TFrame_Edit_html* frame_ = nullptr;
};
