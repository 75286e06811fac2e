#pragma once
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <wx/app.h>
#include <wx/uiaction.h>

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "vcl/forms/Forms.h"

// Tests of windows: the program's toolkit runs, a failed assertion of the toolkit fails the test, and forms
// find the descriptions that a test gives.
//
//     class TForm_Prueba : public TForm { ... };      // in the global namespace
//     TEST_F(WithWindows, ...) { Describe({{"Unit_Form_Prueba.dfm", R"(object ...)"}}); TForm_Prueba form;
//     ... }
class WithWindows : public testing::Test {
public:
    // What the data folder's archive of form descriptions holds from now on.
    static void Describe(const std::vector<std::pair<std::string, std::string>>& entries);
    static void Wait(int ms = 50);                             // lets the toolkit's events happen
    static bool WaitUntil(const std::function<bool()>& done);  // ... until then, 5 seconds at most
    // Does this later, also inside a dialog, menu or drag that the test runs meanwhile.
    static void Later(std::function<void()> action, int ms = 300);
    static void PressAt(const wxWindow& window, int button = wxMOUSE_BTN_LEFT);  // a real click in its middle
    static TColorIG Color(const wxWindow& window, int x, int y);  // what the screen shows there

    std::vector<std::string> warnings;  // "31001 text", since the test began

protected:
    void SetUp() override;
    void TearDown() override;
};
