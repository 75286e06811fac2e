/*
 * Keeps the colours in step with the setting for the night and the desktop's theme.
 * FollowAppearance ties both sources to one deferred refresh, which reads the theme, renews the
 * skin, and then hands the new colours to docks, buttons, panels and lists. The reading has to
 * come first, since ColourDocks and Recolour take their colours from CurrentTheme.
 */
#include "frames/shell/Appearance.h"

#include <wx/app.h>
#include <wx/aui/aui.h>
#include <wx/listctrl.h>
#include <wx/toplevel.h>

#include "canvas/TSkinVarnoGPS.h"
#include "frames/shell/MainWindow.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "settings/TConfig.h"
#include "vcl/toolkit/DesktopTheme.h"

namespace {

// What the toolkit paints by itself keeps the colours that it was made with.
void Recolour(wxWindow& window) {
    if (dynamic_cast<wxListCtrl*>(&window) || dynamic_cast<wxListCtrl*>(window.GetParent())) {  // its heading
        window.SetBackgroundColour(CurrentTheme.window);
        window.SetForegroundColour(CurrentTheme.text);
    }
    for (wxWindow* child : window.GetChildren()) Recolour(*child);
}

void ApplyToAllSoon() {
    // MainWindow is tested inside the deferred call, as the window may have gone between the
    // request and its turn.
    wxTheApp->CallAfter([] {
        if (!MainWindow) return;
        ApplyAppearance();
        ColourDocks(*MainWindow->Frames().Aui().GetArtProvider());
        MainWindow->Actu_Botones_Configurables();
        MainWindow->Frames().ForEach([](TFrameFlotante& panel) { panel.Actu_Paneles_Nocturno(); });
        for (wxWindow* window : wxTopLevelWindows) Recolour(*window), window->Refresh();
    });
}

}  // namespace

void ApplyAppearance() {
    ReadDesktopTheme(Config->Windows.Vision_Nocturna != 0);
    SkinVarnoGPS.Init(true);
}

void ColourDocks(wxAuiDockArt& art) {
    // Percentages for ChangeLightness, where 100 leaves a colour as it is and less darkens it:
    // active captions are a little darker than the panel, borders more so.
    constexpr int kActiveLightness = 92, kBorderLightness = 85;
    const wxColour panel = CurrentTheme.panel, text = CurrentTheme.text;
    for (const int id : {wxAUI_DOCKART_ACTIVE_CAPTION_COLOUR, wxAUI_DOCKART_ACTIVE_CAPTION_GRADIENT_COLOUR})
        art.SetColour(id, panel.ChangeLightness(kActiveLightness));
    for (const int id :
         {wxAUI_DOCKART_INACTIVE_CAPTION_COLOUR, wxAUI_DOCKART_INACTIVE_CAPTION_GRADIENT_COLOUR,
          wxAUI_DOCKART_BACKGROUND_COLOUR, wxAUI_DOCKART_SASH_COLOUR})
        art.SetColour(id, panel);
    for (const int id :
         {wxAUI_DOCKART_ACTIVE_CAPTION_TEXT_COLOUR, wxAUI_DOCKART_INACTIVE_CAPTION_TEXT_COLOUR})
        art.SetColour(id, text);
    art.SetColour(wxAUI_DOCKART_BORDER_COLOUR, panel.ChangeLightness(kBorderLightness));
}

void FollowAppearance(wxWindow& main) {
    Config->Listen(Config->Windows.Vision_Nocturna, ApplyToAllSoon);
    // Skip lets the toolkit's own handling of the event go on.
    main.Bind(wxEVT_SYS_COLOUR_CHANGED, [](wxSysColourChangedEvent& e) { ApplyToAllSoon(), e.Skip(); });
}
