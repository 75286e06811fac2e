/*
 * Sends a text with accents and a line break through the clipboard and back, starting wxWidgets
 * only if no program is there.
 */
#include <gtest/gtest.h>
#include <wx/app.h>
#include <wx/init.h>

#include "base/System.h"

namespace {

TEST(Sistema, CarriesTextThroughTheClipboard) {
    const bool withoutProgram = !wxTheApp;
    if (withoutProgram) {
        wxApp::SetInstance(new wxApp);
        int argc = 0;
        ASSERT_TRUE(wxEntryStart(argc, static_cast<char**>(nullptr)));
    }
    DString t("left alone");
    Clipboard_SetTextBuf("42° 30' N\nñandú");
    Clipboard_GetTextBuf(t);
    EXPECT_STREQ(t, "42° 30' N\nñandú");
    // Ends just what was started here.
    if (withoutProgram) wxEntryCleanup();
}

}  // namespace
