/*
 * Takes texts from DString to wxString and back, including an emoji, an empty text and bytes that
 * are not valid UTF-8.
 */
#include <gtest/gtest.h>
#include <wx/string.h>

#include "base/DString.h"
#include "base/TCodePageHelper.h"

namespace {

TEST(DStringWx, GoesToTheToolkitAndBack) {
    const wxString w = wxString::FromUTF8("Peñón 😀");
    DString t(w);
    EXPECT_EQ(t, "Peñón 😀");
    EXPECT_TRUE(wxString(t) == w);
    t << w;
    EXPECT_EQ(t.strlen(), 2 * DString(w).strlen());
    t = wxString();
    EXPECT_EQ(t, "");
    EXPECT_TRUE(wxString(t).empty());
    EXPECT_TRUE(wxString(DString("Pe\xF1"
                                 "a",
                                 -1, 1252)) == wxString::FromUTF8("Peña"));
    // no valid text: never lost whole
    EXPECT_TRUE(wxString(DString("Pe\xF1"
                                 "a")) == wxString::FromUTF8("Pe\xEF\xBF\xBD"
                                                             "a"));

    // A Cyrillic default must not harm the text. The setting is global, so it goes back to UTF-8
    // for later tests.
    DUString::default_codepage = 1251;
    t = w;
    EXPECT_TRUE(wxString(t) == w);
    DUString::default_codepage = 65001;
}

}  // namespace
