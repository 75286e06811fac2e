/*
 * Checks which picture, caption and modal result a bitmap button ends up with, and that pressing
 * one closes its dialog. Two tests fill in a button by hand and attach it to an empty form; the
 * last one builds the form from a description and runs it modally.
 */
#include "vcl/controls/BitmapButton.h"

#include "drawing/text/TFontRender.h"
#include "support/WithWindows.h"

class TForm_Buttons : public TForm {
public:
    TForm_Buttons() { Create_wx(); }
    void DeclareControls() override {}
};

namespace {

// Two pixels, red and blue, side by side; the second is the transparent colour.
constexpr auto kGlyph =
    "00000000"
    "424D3E00000000000000360000002800000002000000010000000100180000000000080000000000000000000000"
    "0000000000000000"
    "0000FFFF00000000";

class Buttons : public WithWindows {
protected:
    static void ProgramData() {
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, BUILD_DATA, "", "", "");
        FontRender.Init();
    }
    void TearDown() override {
        FontRender.Delete();
        WithWindows::TearDown();
    }
};

TEST_F(Buttons, HaveThePictureAndTheResultOfTheirKind) {
    ProgramData();
    TForm_Buttons form;
    // A given result of 333 gives way to the kind's own, while 7 is kept; bkCustom has none of its
    // own and keeps 333. A glyph text too short to hold a picture leaves the kind's 16-pixel one.
    const struct {
        TBitBtnKind kind;
        const char* caption;
        const char* glyph;
        int given, width, result;
    } cases[] = {{bkOK, "", "", 333, 16, 1},
                 {bkCancel, "", "", 333, 16, 2},
                 {bkClose, "", "", 333, 16, 11},
                 {bkOK, "", "", 7, 16, 7},
                 {bkCustom, "", "", 333, 0, 333},
                 {bkCustom, "", kGlyph, 333, 2, 333},
                 {bkOK, "", "0000000012345", 333, 16, 1}};
    for (const auto& c : cases) {
        TBitBtn button;
        button.DfmData.ButtonKind = c.kind;
        button.DfmData.Caption = c.caption;
        button.DfmData.GlyphData = c.glyph;
        button.DfmData.ModalResult = c.given;
        // Set last, since the picture and the result checked below come from the DfmData filled in
        // before.
        button.Parent = &form;
        EXPECT_EQ(button.GetBitmapLabel().IsOk() ? button.GetBitmapLabel().GetWidth() : 0, c.width);
        EXPECT_EQ(button.GetBitmapDisabled().IsOk(), c.width == 16);
        EXPECT_EQ(button.ModalResult, c.result);
    }
}

TEST_F(Buttons, ShowTheirCaption) {
    ProgramData();
    TForm_Buttons form;
    TBitBtn button;
    button.DfmData.ButtonKind = bkOK;
    button.Parent = &form;
    button.Caption = "Accept";
    const int width = button.GetBitmapLabel().GetWidth();
    // The label holds both picture and caption: 16 pixels for the one and more than 30 for the
    // other, at the picture's height.
    EXPECT_GT(width, 16 + 30);
    EXPECT_EQ(button.GetBitmapLabel().GetHeight(), 16);
    EXPECT_EQ(DString(button.Caption), "Accept");
    button.Caption = "Accept the changes";
    EXPECT_GT(button.GetBitmapLabel().GetWidth(), width);
}

TEST_F(Buttons, CloseTheirDialog) {
    Describe({{"Unit_Form_Buttons.dfm", R"(object Form_Buttons: TForm_Buttons
  ClientWidth = 200
  ClientHeight = 100
  object Close: TBitBtn
    Width = 100
    Height = 40
    Kind = bkClose
  end
end
)"}});
    TForm_Buttons form;
    // ShowModal blocks until the dialog closes, so the press is queued before it.
    Later([&] { PressAt(*form.Busca_Control("Close")); });
    EXPECT_EQ(form.ShowModal(), 11);
}

}  // namespace
