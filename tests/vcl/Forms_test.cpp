/*
 * Builds a form from a description held as text, runs it modally and presses its button from
 * within. Constructing the form fills its two control pointers and ties the OnClick name in the
 * description to BotOkClick, which counts the presses. The form looks its description up by file
 * name, so Describe has to come before the form.
 */
#include "Ventanas.h"
#include "vcl/Buttons.h"
#include "vcl/TextControls.h"

class TForm_Saludo : public TForm {
public:
    TForm_Saludo() { Create_wx(); }
    void DeclareControls() override {
        Texto = GetVCL_control<TLabel>("Texto");
        BotOk = GetVCL_control<TButton>("BotOk");
        DeclareEventVCL(&TForm_Saludo::BotOkClick, "TForm_Saludo::BotOkClick");
    }
    void BotOkClick(TvclObject* sender) {
        EXPECT_EQ(sender, BotOk);
        clicks++;
    }
    TLabel* Texto = nullptr;
    TButton* BotOk = nullptr;
    int clicks = 0;
};

namespace {

constexpr auto saludo = R"(object Form_Saludo: TForm_Saludo
  Caption = 'Greeting'
  ClientWidth = 300
  ClientHeight = 120
  object Texto: TLabel
    Left = 10
    Top = 10
    Caption = 'Good morning'
  end
  object BotOk: TButton
    Left = 200
    Top = 80
    Width = 80
    Height = 25
    Caption = 'OK'
    ModalResult = 1
    OnClick = BotOkClick
  end
end
)";

TEST_F(Ventanas, AFormRunsUntilItsButtonIsPressed) {
    Describe({{"Unit_Form_Saludo.dfm", saludo}});
    TForm_Saludo form;
    ASSERT_TRUE(form.Texto && form.BotOk);
    EXPECT_TRUE(form.Texto->Caption == "Good morning");
    EXPECT_TRUE(form.Caption == "Greeting");
    // Handed over first, since ShowModal doesn't return until the form closes. The 1 it returns is
    // the button's ModalResult.
    Despues([&] { Pulsa(*form.BotOk); });
    EXPECT_EQ(form.ShowModal(), 1);
    EXPECT_EQ(form.clicks, 1);
    EXPECT_THAT(warnings, testing::IsEmpty());
}

}  // namespace
