/*
 * Answers the question dialogs as a user would, and checks what they hand back when agreed to and
 * what they leave alone when not. InForm takes the steps for the next dialog and so comes before
 * the call that runs it; a dialog that is run without such steps ends as closed or cancelled. The
 * window for printing a map and the one for news are kept as objects instead and driven directly.
 * Messages shown on the way are gathered in the fixture, and several results are read from the
 * shared Config.
 */
#include <wx/cmndata.h>

#include "base/TUnidades.h"
#include "devices/TTracksDisp.h"
#include "dialogs/TForm_Guardar_Todo.h"
#include "dialogs/TForm_InputDialog.h"
#include "dialogs/TForm_MessageBoxEx.h"
#include "dialogs/TForm_MessageBox_Check.h"
#include "dialogs/TForm_Notificaciones.h"
#include "dialogs/TForm_Pregunta_Radios.h"
#include "dialogs/coordinates/TForm_Anillo_Variable.h"
#include "dialogs/maps/ConvertMaps.h"
#include "dialogs/maps/PrinterSetup.h"
#include "dialogs/maps/TForm_Imprimir_Mapa.h"
#include "dialogs/tracks/TForm_Offset_Track.h"
#include "dialogs/tracks/TForm_Select_Track_Descargar.h"
#include "geo/math/Vector2D.h"
#include "settings/TConfig.h"
#include "support/TestElement.h"
#include "support/WithForms.h"
#include "vcl/TTimer.h"
#include "vcl/controls/Buttons.h"
#include "vcl/lists/Lists.h"

namespace {

using Questions = WithForms;

TEST_F(Questions, MessageBoxesAnswerWithTheirButton) {
    int answer = 0;
    InForm<TForm_MessageBoxEx>([](auto& form) {
        EXPECT_FALSE(form.Button4->Visible);  // it follows one without a caption
        Press(form, "Button2");
    });
    // The constructor itself runs the dialog and writes the number of the pressed button through
    // the pointer, here 2 for "Two".
    TForm_MessageBoxEx(nullptr, "Which?", "", &answer, 1, "One", "Two", nullptr, "Four");
    EXPECT_EQ(answer, 2);
    TForm_MessageBoxEx(nullptr, "Which?", "", &answer, 1, "One");
    // The 2 of the first box must not remain in answer when the second is closed without a button.
    EXPECT_EQ(answer, TForm_MessageBoxEx::kClosed);

    bool showAgain = true;
    TForm_MessageBox_Check box;
    // Ticking the box turns showAgain to false, even though the answer is No.
    InForm<TForm>([](auto& form) { Press(form, "CheckBoxRepetir"), Press(form, "Bot2"); });
    EXPECT_EQ(box.Ejecuta("Sure?", "", MB_YesNo | MB_Question, showAgain), ANSWER_No);
    EXPECT_FALSE(showAgain);
    EXPECT_EQ(box.Ejecuta("Sure?", "", MB_YesNo, showAgain), ANSWER_Cancel);  // not the answer of last time
}

TEST_F(Questions, ATextIsTypedWithTheKeyboardAlone) {
    DString name = "proposed";
    const auto type = [](TForm& form, const char* text, int key) {
        // The keys go to whatever window has the focus, so the dialog needs time to open and take
        // it.
        Wait(200);
        wxUIActionSimulator keys;
        keys.Text(text);
        keys.Char(key);
        EXPECT_TRUE(WaitUntil([&] { return !form.IsModal(); }));
    };
    // What is typed replaces the whole proposed text, and the blanks around it are cut off.
    InForm<TForm>([&](auto& form) { type(form, " ana ", WXK_RETURN); });
    EXPECT_TRUE(Execute_Dialog_Input("Name?", "", name));
    EXPECT_STREQ(name, "ana");
    VectorS<DString> choices;
    choices.Anyade(DString("one"));
    InForm<TForm>([&](auto& form) { type(form, "lost", WXK_ESCAPE); });
    EXPECT_FALSE(Execute_Dialog_Input("Name?", "", name, &choices));
    EXPECT_STREQ(name, "ana");
    // An empty answer counts as none, even with the OK button.
    InForm<TForm_InputDialog>([](auto& form) { form.EditRespuesta->Clear(), Press(form, "BotOk"); });
    EXPECT_FALSE(Execute_Dialog_Input("Name?", "", name));
}

TEST_F(Questions, OneOfManyMustBeChosen) {
    VectorS<DString> choices;
    for (const char* choice : {"metres", "feet", "yards"}) choices.Anyade(DString(choice));
    // With -1 no choice is marked at first, so the first press of BotOk has to leave the dialog
    // open.
    int chosen = -1;
    InForm<TForm_Pregunta_Radios>([](auto& form) {
        Press(form, "BotOk");
        EXPECT_TRUE(form.IsModal());
        form.RadioGroup->ItemIndex = 2;
        Press(form, "BotOk");
    });
    EXPECT_TRUE(TForm_Pregunta_Radios().Ejecuta(choices, chosen, "", "Which unit?"));
    EXPECT_EQ(chosen, 2);
}

TEST_F(Questions, WhatIsSavedUnaskedStaysInTheList) {
    TestElement silent("silent"), first("first"), second("second");
    silent.bits.autoguardar = true;
    silent.bits.nuevo = false;
    const auto left = [&](const char* button) {
        VectorP<TElementoGPS> list(3, 3, false);
        for (TElementoGPS* e : {&silent, &first, &second}) list.Anyade(e);
        // Unticks "first" and then presses the button. With BotSi the list keeps "silent" and
        // "second", with BotNo only "silent", and with BotCancel it stays whole.
        InForm<TForm_Guardar_Todo>(
            [=](auto& form) { form.CheckListBoxArchivos->Checked[0] = false, Press(form, button); });
        std::string names = TForm_Guardar_Todo().Ejecuta(list, true) ? "" : "cancelled";
        for (const TElementoGPS& e : list) names += std::string(" ") + e.nombre.c_str();
        return names;
    };
    EXPECT_EQ(left("BotSi"), " silent second");
    EXPECT_EQ(left("BotNo"), " silent");
    EXPECT_EQ(left("BotCancel"), "cancelled silent first second");
}

TEST_F(Questions, WhatIsNoNumberKeepsTheDialogOpen) {
    // The radius is typed in the default unit but stored in metres, so "2,5" becomes 2500.
    Unidades.Cambia_Default_Unit(MAG_Radio, UNI_Kilometre);
    InForm<TForm_Anillo_Variable>([](auto& form) {
        EXPECT_EQ(TextOf(form.EditRadio), "5");
        // More rings than are allowed: 25 is stored as 10.
        form.EditNumeroAnillos->Text = 25;
        // A number with its unit is refused just like an empty box or a word. Only a bare number
        // closes the dialog.
        for (const char* wrong : {"", "wide", "2 km"}) {
            form.EditRadio->Text = wrong;
            Press(form, "BotOk");
            EXPECT_TRUE(form.IsModal()) << wrong;
        }
        form.EditRadio->Text = "2,5";
        Press(form, "BotOk");
    });
    EXPECT_TRUE(TForm_Anillo_Variable().Ejecuta());
    EXPECT_EQ(Config->TiempoReal.Radio_Anillo_Variable2.GetValor(), 2500);
    EXPECT_EQ(Config->TiempoReal.Numero_Anillos_Variable2.GetValor(), 10);
}

TEST_F(Questions, OffsetsChangeOnlyWithOk) {
    vector2D xy(1.234, 2);
    double altitude = 3, barometric = 4;
    TDifTemps time = 5;
    const auto ask = [&] {
        return TForm_Offset_Track().Ejecuta(xy, altitude, barometric, time, "Shift", true, false, true, true);
    };
    InForm<TForm_Offset_Track>(
        [](auto& form) { form.EditY->Text = 7, form.EditTemps->Clear(), Press(form, "BotOk"); });
    EXPECT_FALSE(ask());
    EXPECT_EQ(xy.y, 2);
    InForm<TForm_Offset_Track>([](auto& form) { form.EditY->Text = "-7,5", Press(form, "BotOk"); });
    EXPECT_TRUE(ask());
    // Fields that weren't touched give back their old values exactly.
    EXPECT_EQ(std::tuple(xy.x, xy.y, barometric), std::tuple(1.234, -7.5, 4));
}

TEST_F(Questions, ATrackOfADeviceIsChosen) {
    TVectorTracksDisp tracks;
    tracks.Anyade(new TTracksDisp{"Monday", 17});
    tracks.Permite_Todos = true;
    int answer = 0;
    InForm<TForm_Select_Track_Descargar>([](auto& form) {
        // With a single track the button for all of them is hidden, although the list permits it.
        EXPECT_FALSE(form.BotDescargarTodos->Visible);
        form.ListBoxTracks->ItemIndex = 0;
        Press(form, "BotDescargar");
    });
    TForm_Select_Track_Descargar().Ejecuta(answer, tracks);
    // The answer is the number that the track carries, not its place 0 in the list.
    EXPECT_EQ(answer, 17);
    TForm_Select_Track_Descargar().Ejecuta(answer, tracks);
    EXPECT_EQ(answer, TForm_Select_Track_Descargar::kCancelled);
}

TEST_F(Questions, AMapIsPrintedAtTheScaleThatIsOfferedOrTyped) {
    TForm_Imprimir_Mapa form;
    std::vector<int> ends;
    form.onEnd = [&](int result) { ends.push_back(result); };
    // Refuses the scale 1000 only: the text is set first, and the comma then yields false.
    form.check = [&](DString& text) { return form.scale != 1000 || (text = "Too many pages", false); };
    form.scale = 24000;
    form.Init();
    Wait(200);
    ExpectWellLaidOut(form);
    Picture(form, "Form_Imprimir_Mapa");
    EXPECT_EQ(TextOf(form.ComboBoxScale), "24100");
    // The 24000 that was handed in grows by half a percent to 24120, and the box shows this
    // shortened to 24100. The exact value has to be kept, as the shown one is smaller.
    EXPECT_NEAR(form.scale, 24120, 1e-6);  // at 24100 a strip might be missing
    // A mark before three digits divides thousands, as in "25,000", while the comma of "12500,5"
    // is the decimal one. The smallest scale is 1000, to which "500" is raised, and "large" gives
    // 1000 too.
    for (const auto& [text, scale] : {std::pair("25,000", 25000.0),
                                      {"1.000.000", 1000000},
                                      {" 25.000 ", 25000},
                                      {"12500,5", 12500.5},
                                      {"500", 1000},
                                      {"large", 1000}}) {
        form.ComboBoxScale->SetValue(text);
        form.ComboBoxScale->DoEvent(eOnChange);
        EXPECT_EQ(form.scale, scale);
        if (scale == 1000) Press(form, "BotOk");
    }
    // BotOk was pressed for "500" and for "large", but only one message is expected, and neither
    // press ended the dialog.
    EXPECT_THAT(messages, testing::ElementsAre("Too many pages"));
    Press(form, "RadioButtonFitToPaper");
    EXPECT_EQ(form.scale, TForm_Imprimir_Mapa::kFitToPaper);
    Press(form, "BotOk");
    form.scale = 400;
    // Init makes the same form ready again, and a scale of 400 is raised to 1000 in the box.
    form.Init();
    EXPECT_EQ(TextOf(form.ComboBoxScale), "1000");
    form.Close();  // by the title bar
    // Two ends in all: OK with the map fitted to the paper, then the title bar, which counts as a
    // cancel.
    EXPECT_THAT(ends, testing::ElementsAre(ANSWER_Ok, ANSWER_Cancel));
}

TEST_F(Questions, PagesHaveTheSizeOfThePaperThatWasChosen) {
    // A reference to the shared page setup. The copy below is what puts it back at the end.
    wxPrintData& chosen = PageSetup().GetPrintData();
    const wxPrintData before = chosen;
    struct {
        wxPaperSize id;
        wxSize tenths;
        int across, down;
    } cases[] = {{wxPAPER_NONE, {-1, -1}, 297, 210},  // nothing chosen yet
                 {wxPAPER_A3, {-1, -1}, 420, 297},    // the toolkit's window tells only the name
                 {wxPAPER_NONE, {5000, 7000}, 700, 500}};
    for (const auto& c : cases) {
        chosen.SetPaperId(c.id);
        chosen.SetPaperSize(c.tenths);
        EXPECT_EQ(PaperSize(true).x, c.across);
        // PaperSize(true) is the page on its side, with the longer edge across. Upright, the
        // shorter edge is across.
        EXPECT_EQ(PaperSize(true).y, c.down);
        EXPECT_EQ(PaperSize(false).x, c.down);
    }
    chosen = before;
}

TEST_F(Questions, MapsAreNeverConvertedInVainOrOntoThemselves) {
    VectorS<TStringNomFitx> files;
    files.Anyade(TStringNomFitx((folder + "a.rmap").c_str()));
    EXPECT_FALSE(Convierte_Charts(files, "ecw"));
    // The only file already has the wanted format, so it is left out with a message, and this
    // counts as success.
    EXPECT_TRUE(Convierte_Charts(files, "rmap"));
    for (const char* name : {"b.tif", "c.tif"}) {
        // Two bytes begin a TIFF file but hold no map, so both conversions fail, and one message
        // names both files.
        std::ofstream(folder + name) << "II";
        files.Anyade(TStringNomFitx((folder + name).c_str()));
    }
    EXPECT_FALSE(Convierte_Charts(files, "rmap"));
    EXPECT_THAT(messages, testing::ElementsAre(
                              testing::HasSubstr("can't be written"), testing::HasSubstr("left out"),
                              testing::AllOf(testing::HasSubstr("b.tif"), testing::HasSubstr("c.tif"))));
}

TEST_F(Questions, NewsSlideUpAndDownAgainAndAgain) {
    TForm_Notificaciones news;
    // The second round uses the same object, to show that Reset and Start work again after the
    // window has hidden itself.
    for (int round = 0; round < 2; round++) {
        news.Reset();
        news.AnyadeTexto("A friend of yours has started to send her position from the mountains");
        news.AnyadeHiper("Show", "friend 7", true);
        news.Start();
        const auto holdsAll = [&] {
            int bottom = 0;
            for (TControl& line : news.ChildControls())
                if (&line != news.Timer) bottom = std::max(bottom, line.Window()->GetRect().GetBottom());
            return bottom < news.ClientHeight;
        };
        EXPECT_TRUE(WaitUntil(holdsAll));
        EXPECT_LT(news.ClientHeight, 100);  // two lines and a link
        ExpectWellLaidOut(news);
        EXPECT_TRUE(news.ReplaceText("She is there"));
        EXPECT_LT(news.ClientHeight, 40);
        const wxRect map(100, 50, 600, 300);  // a panel has opened below it
        news.PlaceIn(map);
        // The window slides, so it takes a while until its lower right corner meets that of the
        // map.
        EXPECT_TRUE(WaitUntil([&] { return news.GetRect().GetBottomRight() == map.GetBottomRight(); }));
        EXPECT_TRUE(WaitUntil([&] { return !news.IsShown(); }));
        // A hidden window refuses a new text, which tells the caller that it wasn't shown.
        EXPECT_FALSE(news.ReplaceText("Nobody reads this"));
    }
}

}  // namespace
