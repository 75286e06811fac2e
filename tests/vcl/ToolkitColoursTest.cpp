/*
 * Checks colours going to and from wxWidgets, the custom colours of its dialog, and the system
 * colours in light and dark themes.
 */
#include <gtest/gtest.h>
#include <wx/colourdata.h>
#include <wx/settings.h>

#include "geo/colours/TColorIG.h"
#include "vcl/toolkit/DesktopTheme.h"

TEST(Colour, ToolkitColours) {
    // Red is the lowest byte, and the top byte is dropped.
    wxColour red = TColorIG(0x800000FF);
    EXPECT_EQ(red, wxColour(255, 0, 0));
    TColorIG back = 0x80000000;
    back.Set(wxColour(1, 2, 3));
    EXPECT_EQ(back, 0x030201);

    wxColourData dialog;
    TColoresIG::Lee_Predeterminados("0000FF,00FF00");
    TColoresIG::ExportaCustomColors_Dialog(dialog);
    EXPECT_EQ(dialog.GetCustomColour(0), red);
    dialog.SetCustomColour(15, wxColour(0, 0, 255));
    TColoresIG::ImportaCustomColors_Dialog(dialog);
    // Setting the last of the dialog's places makes all 16 count; those left unset are white.
    EXPECT_EQ(TColoresIG::num_colores_predeterminados, 16);
    EXPECT_EQ(TColoresIG::predeterminados[1], 0x00FF00);
    EXPECT_EQ(TColoresIG::predeterminados[2], TColoresIG::White);
    EXPECT_EQ(TColoresIG::predeterminados[15], 0xFF0000);
}

TEST(Colour, TheToolkitKnowsTheNightWhenItBeginsAndWhenItEnds) {
    // The second false shows that the dark colours do not linger.
    for (const bool night : {false, true, false}) {
        ReadDesktopTheme(night);
        const wxColour list = wxSystemSettings::GetColour(wxSYS_COLOUR_LISTBOX);
        EXPECT_EQ(list.GetLuminance() < 0.5, night);
        EXPECT_EQ(wxSystemSettings::GetColour(wxSYS_COLOUR_LISTBOXTEXT).GetLuminance() > 0.5, night);
    }
}
