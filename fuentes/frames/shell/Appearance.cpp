#include "frames/shell/Appearance.h"

#include <wx/app.h>
#include <wx/toplevel.h>

#include "canvas/TSkinVarnoGPS.h"
#include "frames/shell/MainWindow.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "settings/TConfig.h"
#include "vcl/toolkit/DesktopTheme.h"

namespace {

void ApplyToAllSoon() {
    wxTheApp->CallAfter([] {
        if (!VentanaPrincipal) return;
        const bool wasDark = CurrentTheme.IsDark();
        ApplyAppearance();
        if (wasDark != CurrentTheme.IsDark()) VentanaPrincipal->Actu_Botones_Configurables();
        VentanaPrincipal->Frames().ParaCada([](TFrameFlotante& panel) { panel.Actu_Paneles_Nocturno(); });
        for (wxWindow* window : wxTopLevelWindows) window->Refresh();
    });
}

}  // namespace

void ApplyAppearance() {
    ReadDesktopTheme(Config->Windows.Vision_Nocturna != 0);
    SkinVarnoGPS.Init(true);
}

void FollowAppearance(wxWindow& main) {
    Config->Escucha(Config->Windows.Vision_Nocturna, ApplyToAllSoon);
    main.Bind(wxEVT_SYS_COLOUR_CHANGED, [](wxSysColourChangedEvent& e) { ApplyToAllSoon(), e.Skip(); });
}
