/*
 * Runs three choosers as a user would and checks what they leave in the caller's data. The action
 * for a dialog is handed to `InForm` before `Ejecuta` opens it, as the call comes back only with
 * the dialog's answer. The colour scale's frame needs no such step: it is built in a host form and
 * called directly.
 */
#include <fstream>

#include "dialogs/TForm_Show_Frame.h"
#include "dialogs/choosers/TForm_Seleccion_Baliza.h"
#include "dialogs/choosers/TForm_Seleccion_Campos.h"
#include "dialogs/choosers/TFrame_Seleccion_Campos.h"
#include "elements/colours/TColorVariableParams.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "frames/properties/TFrame_Edit_Color_Variable.h"
#include "support/WithForms.h"
#include "vcl/controls/TextControls.h"
#include "vcl/lists/Lists.h"
#include "waypoints/TBalizas.h"

namespace {

using Choosers = WithForms;

TEST_F(Choosers, FieldsChangeOnlyWithOk) {
    TCampos chosen, offered;
    chosen.Anyade(CAMPO_Speed)->ancho = 77;
    offered.Anyade(CAMPO_HeartRate);
    offered.Anyade(CAMPO_Speed);
    // Cancel comes first, on the same list: had it changed anything, the count after OK would be
    // wrong too.
    for (const bool ok : {false, true}) {
        InForm<TForm_Seleccion_Campos>([ok](auto& form) {
            form.frame->ListBoxCamposDisp->Selected[0] = true;
            form.frame->Selecciona_Items(0);
            Press(form, ok ? "BotOk" : "BotCancel");
        });
        EXPECT_EQ(TForm_Seleccion_Campos().Ejecuta(chosen, offered, true, false), ok);
        ASSERT_EQ(chosen.Numero(), ok ? 2 : 1);
    }
    EXPECT_EQ(chosen[0].campo, CAMPO_HeartRate);
    // The width shows that the old field was kept and not made anew.
    EXPECT_EQ(chosen[1].ancho, 77);
}

TEST_F(Choosers, AWaypointIsChosenAmongMany) {
    TBalizas file(nullptr);
    for (int i = 0; i < 1000; i++) file.Anyade().SetSubString(TBaliza::Name, DString("P") << i);
    InForm<TForm_Seleccion_Baliza>(
        [](auto& form) { form.ListBoxBalizas->ItemIndex = 777, Press(form, "BotOk"); });
    EXPECT_EQ(TForm_Seleccion_Baliza().Ejecuta(file, false), file.ElemN(777));
}

TEST_F(Choosers, AColourScaleTakesOnlyNumbersAndSoundFiles) {
    TColorVariableParams scale;
    scale.SetDegradadoNormal();
    scale.SetExtremos(0, 1234.9);
    const int steps = scale.degradado.Numero();
    TForm_Show_Frame host;
    // Declared after its host, so it is destroyed before it.
    TFrame_Edit_Color_Variable frame(&host);
    frame.Init(scale);
    const struct {
        const char* typed;
        double value;  // metres
        TEnumUnidades unit = UNI_Metre;
    } edits[] = {{nullptr, 1234.9}, {"high", 1234.9}, {"2000", 2000}, {"10000", 3048, UNI_Foot}};
    for (const auto& [typed, value, unit] : edits) {
        // The unit must be set before the row is opened, so that the text is in that unit.
        Unidades.Cambia_Default_Unit(MAG_Altitude, unit);
        frame.EditRow(0);
        if (typed) frame.EditAlt->Text = typed;
        frame.EndEdit();
        EXPECT_NEAR(scale.degradado[steps - 1].Value(), value, 1e-6);
    }
    // The unit outlives the test, so metres are put back.
    Unidades.Cambia_Default_Unit(MAG_Altitude, UNI_Metre);
    std::ofstream(folder + "bad.bin") << "no colours";
    frame.LoadFile((folder + "bad.bin").c_str());
    EXPECT_EQ(scale.degradado.Numero(), steps);
    // The one message is for the bad file; the word typed above gave none.
    EXPECT_EQ(messages.size(), 1u);
}

}  // namespace
