/*
 * Fills the about dialog when it is activated: first the picture, read from the file that Registro
 * names, then version, build, edition and date, then the links and the colours. OnPaintImage draws
 * what LoadPicture left in picture_. A click on a link goes through Open to the main window's
 * command for web pages, while a key or a click on the picture ends the dialog.
 */
#include "dialogs/TForm_YoAbout.h"

#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "drawing/IDCPaintBox.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/MainWindow.h"
#include "settings/HostSettings.h"
#include "settings/TConfig.h"
#include "vcl/controls/TextControls.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"

namespace {

// Tests the host alone: the scheme and what follows the first slash are cut off, so that
// "web.invalid/help" is judged as "web.invalid" and fails. An empty address fails too.
bool LeadsSomewhere(std::string_view address) {
    if (const size_t scheme = address.find("://"); scheme != address.npos) address.remove_prefix(scheme + 3);
    return !address.empty() && !address.substr(0, address.find('/')).ends_with(".invalid");
}

// The main window carries out the command, so a click does nothing while there is no such window.
void Open(const char* address) {
    if (MainWindow) MainWindow->Ejecuta_Comanda(CMD_OpenWebPageInBrowser, address);
}

}  // namespace

void TForm_YoAbout::DeclareControls() {
    Find(ImageFondoVarnoGPS, "ImageFondoVarnoGPS");
    Find(LabelVersion, "LabelVersion");
    Find(LabelBuild, "LabelBuild");
    Find(LabelFecha, "LabelFecha");
    Find(LabelError, "LabelError");
    Find(Label_Yo, "Label_Yo");
    Find(Label_WEB, "Label_WEB");
    Find(Label_WEB_Support, "Label_WEB_Support");
    Find(LabelEmail, "LabelEmail");
    Find(Label_EULA, "Label_EULA");
    DeclareEventVCL(&TForm_YoAbout::FormActivate, "TForm_YoAbout::FormActivate");
    DeclareEventVCL(&TForm_YoAbout::FormKeyDown, "TForm_YoAbout::FormKeyDown");
    DeclareEventVCL(&TForm_YoAbout::OnPaintImage, "TForm_YoAbout::OnPaintImage");
    DeclareEventVCL(&TForm_YoAbout::ImageFondoVarnoGPSMouseDown,
                    "TForm_YoAbout::ImageFondoVarnoGPSMouseDown");
    DeclareEventVCL(&TForm_YoAbout::Label_WEBClick, "TForm_YoAbout::Label_WEBClick");
    DeclareEventVCL(&TForm_YoAbout::Label_WEB_SupportClick, "TForm_YoAbout::Label_WEB_SupportClick");
    DeclareEventVCL(&TForm_YoAbout::LabelEmailClick, "TForm_YoAbout::LabelEmailClick");
    DeclareEventVCL(&TForm_YoAbout::Label_EULAClick, "TForm_YoAbout::Label_EULAClick");
}

void TForm_YoAbout::FormActivate(TvclObject*) {
    LoadPicture();
    DString version = DString(PtrIdiomaDef->DudazUZI[4]) << ' ', date;  // "Version"
    Registro.GetStrVersion(version);
    TTemps day;
    GetVersionDate(day);
    day.A_str_dd_mm_aaaa(date);
    LabelVersion->Caption = version;
    // "Ulsen, for pilots", "Vuz, for sailors", "Perdo, for the land"
    const char* const edition = Registro.EsVarnoGPS_Ulsen() ? PtrIdiomaDef->DudazUZI[21033]
                                : Registro.EsVarnoGPS_Vuz() ? PtrIdiomaDef->DudazUZI[21034]
                                                            : PtrIdiomaDef->DudazUZI[21032];
    LabelBuild->Caption = DString(PtrIdiomaDef->Menu[1157])
                          << ' ' << GetBuildNumber() << "  (" << edition << ")";  // "Build"
    LabelFecha->Caption = date;
    ShowLinks();
    SetColours();
}

// Reads the picture and reserves room for it in the layout. When it can't be read, the image is
// hidden and the dialog goes on without it; the reason is shown only if EsModoProto() answers
// true.
void TForm_YoAbout::LoadPicture() {
    TStringNomFitx file;
    DString folder, error;
    unsigned textColour = 0;
    Registro.GetDatosPrograma(file, textColour, folder);
    file.Set_Path(folder);
    const bool read = picture_.Lee(file, error);
    ImageFondoVarnoGPS->Visible = read;
    if (!read) {
        if (Registro.EsModoProto()) LabelError->Caption = error;
        return;
    }
    // Width and Height count in units that grow with the letters; the picture doesn't.
    constexpr int kSample = 1000;
    // Converts a sample of 1000 units to pixels to learn the scale, separately across and down,
    // since the two can differ.
    const wxSize pixels = TRectwxDlg(kSample, kSample, *this).Size();
    // Turns pixels back into units: where 1000 units make 1500 pixels, a picture 600 pixels wide
    // needs 600 * 1000 / 1500 = 400. The division rounds down, and the added 1 keeps the room from
    // falling short of the picture.
    ImageFondoVarnoGPS->DfmData.LeastWidth = picture_.Width() * kSample / pixels.x + 1;
    // A bitmap whose rows run from the top down has a negative height, hence the abs here and
    // below.
    ImageFondoVarnoGPS->DfmData.LeastHeight = std::abs(picture_.Height()) * kSample / pixels.y + 1;

    constexpr int kSmallestFilling = 200;
    TStringNomFitx marker("noblend.dat");  // the picture reaches the window's edges
    marker.Set_Path_Exe();
    // The shorter side decides: a picture of 640 x 180 keeps the margin even when the marker file
    // exists, one of 640 x 400 loses it.
    if (std::min(picture_.Width(), std::abs(picture_.Height())) > kSmallestFilling &&
        TFitxUtils::Verifica_Existencia_Archivo(marker))
        DfmData.Margin = 0;
}

// Shows each configured address as the text of its label, and hides the label when LeadsSomewhere
// rejects it. The web and support clicks don't use these captions but ask HostAddress again; the
// mail click does read its caption.
void TForm_YoAbout::ShowLinks() {
    const std::pair<TLabel*, const char*> links[] = {{Label_WEB, TConfig::ServidorWeb()},
                                                     {Label_WEB_Support, HostValue(HOST_Support)},
                                                     {LabelEmail, HostValue(HOST_Contact)}};
    for (const auto& [label, address] : links) {
        label->Caption = address;
        label->Visible = LeadsSomewhere(address);
    }
    // The EULA page lies below the web host, so its link is shown or hidden together with the web
    // link.
    Label_EULA->Visible = Label_WEB->Visible;
}

void TForm_YoAbout::SetColours() {
    // The darker ones can be read on a light window.
    const bool onDark = CurrentTheme.IsDark();
    const TColorIG gold = onDark ? TColorIG(172, 145, 15) : TColorIG(120, 98, 0);
    const TColorIG blue = onDark ? TColorIG(115, 141, 193) : TColorIG(52, 82, 140);
    const bool isUlsen = Registro.EsVarnoGPS_Ulsen();
    for (TLabel* label : {LabelVersion, LabelBuild, Label_Yo, Label_WEB, Label_WEB_Support, Label_EULA})
        label->Font.Color = isUlsen ? blue : gold;
    // Unlike the labels above, this one isn't turned gold for the other editions; it keeps the
    // colour it has.
    if (isUlsen) LabelEmail->Font.Color = blue;
}

void TForm_YoAbout::OnPaintImage(TvclObject*) {
    IDCPaintBox dc(ImageFondoVarnoGPS);
    TColorIG background;
    background.Set(GetBackgroundColour());
    // The control can be larger than the picture, so the part left over needs the window's own
    // colour.
    dc.Borra_Fondo(background);
    const TRectIG whole(0, 0, picture_.Width(), std::abs(picture_.Height()));
    TRectIG place = whole;
    // Centres the picture across: 600 pixels in a control of 700 start at 50. In a control
    // narrower than the picture the max keeps the left edge at 0, so that only the right side is
    // lost.
    place.Desplaza(std::max(0, (ImageFondoVarnoGPS->Width - whole.right) / 2), 0);
    // Both rectangles have the same size, so the picture is drawn pixel for pixel, without
    // scaling.
    dc.StretchDIBits(place, whole, picture_);
}

void TForm_YoAbout::FormKeyDown(TvclObject*, unsigned short& key, TShiftState) {
    // A zero marks the key as handled, as is usual in the VCL; whichever key it was, the dialog
    // ends.
    key = 0;
    Finish();
}

void TForm_YoAbout::Label_WEBClick(TvclObject*) { Open(HostAddress(HOST_Web)); }
void TForm_YoAbout::Label_WEB_SupportClick(TvclObject*) { Open(HostAddress(HOST_Support)); }

void TForm_YoAbout::LabelEmailClick(TvclObject*) {
    const DString address = LabelEmail->Caption;
    // An @ after the first character makes it a mail address, which needs the mailto scheme. Other
    // text is opened as it stands, so the contact may be a web page as well.
    Open(address.strchr('@') > 0 ? DString("mailto:") << address : address);
}

void TForm_YoAbout::Label_EULAClick(TvclObject*) {
    // The configured language number goes along as the value of lang.
    Open(HostAddress(HOST_Web) << "/eula?&lang=" << Config->General.num_idioma.GetValor());
}
