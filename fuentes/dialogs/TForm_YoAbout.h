/*
 * Declares the about dialog, which is filled when it is activated and can be ended by a key or by
 * a click on its picture.
 */
#pragma once
#include "drawing/imagefiles/TDibIGformat.h"
#include "vcl/forms/Forms.h"

class TImage;
class TLabel;

// The program's picture, version and links: `TForm_YoAbout().ShowModal()`. Links to servers that nobody runs
// (settings/ServiceHosts.h) aren't shown.
class TForm_YoAbout : public TForm {
public:
    explicit TForm_YoAbout(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    // DeclareControls looks these up by name; until it has run they are null.
    TImage* ImageFondoVarnoGPS = nullptr;
    TLabel *LabelVersion = nullptr, *LabelBuild = nullptr, *LabelFecha = nullptr, *LabelError = nullptr,
           *Label_Yo = nullptr;
    TLabel *Label_WEB = nullptr, *Label_WEB_Support = nullptr, *LabelEmail = nullptr, *Label_EULA = nullptr;

private:
    void FormActivate(TvclObject*);
    void FormKeyDown(TvclObject*, unsigned short& key, TShiftState);
    void OnPaintImage(TvclObject*);
    void ImageFondoVarnoGPSMouseDown(TvclObject*, TMouseButton, TShiftState, int, int) { Finish(); }
    void Label_WEBClick(TvclObject*);
    void Label_WEB_SupportClick(TvclObject*);
    void LabelEmailClick(TvclObject*);
    void Label_EULAClick(TvclObject*);

    // FormActivate calls all three: LoadPicture first, the other two once the texts are set.
    void LoadPicture();
    void ShowLinks();
    void SetColours();

    // Filled by LoadPicture and read again at each paint, so it has to stay for as long as the
    // form is shown.
    TDibIGformat picture_;
};
