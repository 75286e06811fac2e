/*
 * Drives the dialogs for coordinates, projections and datums as a user would and checks what
 * reaches the caller. Most tests first hand InForm a script and then call the function that opens
 * the dialog; the script types, chooses and presses buttons, and the expectations after the call
 * look at the results and the collected messages. The tests of a single angle need no script: they
 * put the frame on a host form and call Activa and Lee themselves. Config and Datums are shared by
 * the tests and the dialogs, so a setting that matters has to be made before the dialog opens.
 */
#include "base/System.h"
#include "dialogs/PropertyDialogs.h"
#include "dialogs/TForm_Show_Frame.h"
#include "dialogs/coordinates/TForm_Dialog_Coords.h"
#include "dialogs/coordinates/TForm_Lista_Datums.h"
#include "dialogs/coordinates/TForm_Proyeccion.h"
#include "dialogs/coordinates/TForm_Proyeccion_Datum.h"
#include "dialogs/coordinates/TFrame_Coordenada_Angular.h"
#include "dialogs/coordinates/TFrame_Coordenadas.h"
#include "dialogs/coordinates/TFrame_Proyecciones.h"
#include "elements/TCoordsManager.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "frames/properties/TPropertyEditorZKV.h"
#include "geo/datums/TListaDatums.h"
#include "geo/plane/TRectIGd.h"
#include "geo/positions/Distances.h"
#include "geo/projections/TListaProyecciones.h"
#include "settings/TConfig.h"
#include "support/WithForms.h"
#include "vcl/controls/Buttons.h"
#include "vcl/lists/Lists.h"
#include "vcl/lists/StringGrid.h"
#include "waypoints/TBaliza.h"

namespace {

using Coordinates = WithForms;

const char* NameOf(EProyeccion code) { return ListaProyecciones->Proyeccion_Tipo(code)->Nombre_Trad(); }

// Each value is shown in one format and read back untouched. 41.999999 lies only 0.0036 seconds
// below 42, so rounding to a tenth of a second must carry through to 42 00 00.0 and not stop at 41
// 59 60.0. In grads, -45 degrees become -45 * 400 / 360 = -50.
TEST_F(Coordinates, AnglesAreShownInTheUsersWay) {
    const struct {
        int format;
        EProyeccion system;
        double value;
        const char* shown;
    } cases[] = {{DEG_Seconds, PROY_LatLon, 41.999999, "42 00 00.0 N"},
                 {DEG_Minutes, PROY_LatLon, -12.5, "12 30.000  S"},
                 {DEG_Decimal, PROY_LatLon, -0.25, "0.250000   S"},
                 {DEG_Grads, PROY_LatLon, -45, "-50.0000000   "},
                 {DEG_Seconds, PROY_UTM, -100.2, "-100   "}};
    TForm_Show_Frame host;
    auto& angle = *new TFrame_Coordenada_Angular(&host);
    for (const auto& c : cases) {
        Config->Coordenadas.Modo_Grados_Min_Seg = c.format;
        angle.Activa(true, c.value, true, c.system);
        // Unused fields count as empty texts but their separating blanks remain, hence the three
        // blanks in "0.250000   S". Where the box for the sign is hidden, as with grads and
        // metres, the minus stays in the number.
        EXPECT_EQ(TextOf(angle.EditGr2) + " " + TextOf(angle.EditMin) + " " + TextOf(angle.EditSeg) + " " +
                      (angle.ComboBoxSigno->IsShown() ? TextOf(angle.ComboBoxSigno) : ""),
                  c.shown);
        double read = 0;
        EXPECT_TRUE(angle.Lee(read, true));
        // Compared without tolerance: an untouched field gives back the value that it was given,
        // not the rounded text. The last case shows -100 and still reads -100.2.
        EXPECT_EQ(read, c.value);
    }
}

// A case without a value has to be refused. Hemisphere letters may stand before or after the
// figures and in either case, and a comma serves as decimal sign: 41n 30 36,0 is 41 + 30/60 +
// 36/3600 = 41.51. A minus applies to the minutes too, so -3 30 is -3.5. Exactly 60 minutes are
// accepted and 60.1 are not; a bare 41 is refused for want of a sign or letter.
TEST_F(Coordinates, TypedLatitudesAreReadOrRefused) {
    const struct {
        const char *degrees, *minutes, *seconds;
        std::optional<double> value;
    } cases[] = {{"41n", "30", "36,0", 41.51}, {"-3", "30", "", -3.5},  {"41,5S", "", "", -41.5},
                 {"N10", "60", "", 11},        {"10N", "60.1", "", {}}, {"95N", "", "", {}},
                 {"41", "30", "", {}},         {"10N", "half", "", {}}, {"", "30", "", {}}};
    TForm_Show_Frame host;
    auto& angle = *new TFrame_Coordenada_Angular(&host);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.degrees);
        // Activated without a value, so nothing of the former case, such as its hemisphere, can
        // help the next one.
        angle.Activa(true, 0.0, false, PROY_LatLon);
        angle.EditGr2->Text = c.degrees;
        angle.EditMin->Text = c.minutes;
        angle.EditSeg->Text = c.seconds;
        double read = 0;
        messages.clear();
        EXPECT_EQ(angle.Lee(read, true), c.value.has_value());
        // A refused text leaves the caller's variable as it was, here 0.
        EXPECT_DOUBLE_EQ(read, c.value.value_or(0));
        // The bool converts to 0 or 1: one message for a refusal, none for a success.
        EXPECT_EQ(messages.size(), !c.value);
    }
}

// 41.375 is 41 degrees 22 minutes 30 seconds. Decimals typed into a field already tell the finer
// part, so the old finer fields must not be added: 42.5512 drops both minutes and seconds, and 7,5
// minutes drop the 30 seconds, which gives 41 + 7.5/60 = 41.125.
TEST_F(Coordinates, TypedDecimalsReplaceTheFinerFieldsOfTheFormerValue) {
    TForm_Show_Frame host;
    auto& angle = *new TFrame_Coordenada_Angular(&host);
    for (const auto& [field, typed, value] :
         {std::tuple{&TFrame_Coordenada_Angular::EditGr2, "42.5512", 42.5512},
          {&TFrame_Coordenada_Angular::EditMin, "7,5", 41.125}}) {
        angle.Activa(true, 41.375, true, PROY_LatLon);
        (angle.*field)->Text = typed;
        double read = 0;
        EXPECT_TRUE(angle.Lee(read, true));
        EXPECT_DOUBLE_EQ(read, value);
    }
}

// With a proposal, the first field typed into empties the finer ones, and later typing empties
// nothing more. So minutes 30 clear the seconds, and the degrees typed next leave that 30 alone;
// seconds typed first have nothing finer to clear, and the proposed 29 stays. A value that is not
// a proposal loses only what is typed over.
TEST_F(Coordinates, AProposalGivesWayToWhatIsTypedAndAnOwnValueStays) {
    constexpr auto Degrees = &TFrame_Coordenada_Angular::EditGr2,
                   Minutes = &TFrame_Coordenada_Angular::EditMin,
                   Seconds = &TFrame_Coordenada_Angular::EditSeg;
    const struct {
        bool proposed;
        // Pointers to members let a case name its fields in the order of typing before the frame
        // exists.
        std::vector<std::pair<TEdit * TFrame_Coordenada_Angular::*, const char*>> typed;
        const char* left;
    } cases[] = {{true, {{Degrees, "43"}}, "43  "},
                 {true, {{Minutes, "30"}, {Degrees, "43"}}, "43 30 "},
                 {true, {{Seconds, "0"}, {Degrees, "43"}}, "43 29 0"},
                 {false, {{Degrees, "43"}, {Minutes, "30"}}, "43 30 58.8"}};
    TForm_Show_Frame host;
    auto& angle = *new TFrame_Coordenada_Angular(&host);
    for (const auto& c : cases) {
        // The frame is used again for all cases, so both the flag and the value are set anew each
        // time.
        angle.SetProposed(c.proposed);
        angle.Activa(true, 42 + 29 / 60.0 + 58.8 / 3600, true, PROY_LatLon);
        for (const auto& [field, text] : c.typed) (angle.*field)->Text = text;
        EXPECT_EQ(TextOf(angle.EditGr2) + " " + TextOf(angle.EditMin) + " " + TextOf(angle.EditSeg), c.left);
    }
}

// The property holds a latitude only, yet a pasted position brings its longitude along. Without a
// paste, typing 42 over the degrees of 41.5 keeps the 30 minutes and gives 42.5. After the paste
// the fields stand at 12 degrees 30 minutes south, so the same typing gives -42.5, and the
// longitude becomes -77.25.
TEST_F(Coordinates, ALatitudeAmongThePropertiesIsTheTypedOne) {
    RegisterDialogs();
    for (const auto& [pasted, lon, lat] : {std::tuple{"", 2.0, 42.5}, {"12.5 S 77.25 W", -77.25, -42.5}}) {
        TPuntoCoord point(TPuntoGrados(2, 41.5));
        TCoordsManager& position = *TCoordsManager::GetGlobalCoordsManager(point, nullptr, true, false);
        TValCampo latitude;
        position.Retorna_Val_Campo_Global1(CAMPO_CoordLatitude, latitude, false, true);
        InForm<TForm_Show_Frame>([&](auto& form) {
            // The editor builds the frame itself, so the script has to look for it among the
            // children of the host's panel.
            for (wxWindow* child : form.PanelFrame->GetChildren()) {
                auto* angle = dynamic_cast<TFrame_Coordenada_Angular*>(child);
                if (!angle) continue;
                Clipboard_SetTextBuf(pasted);
                if (*pasted) angle->EditGr2->Paste();
                // Lets the paste take effect before the degrees are typed over; the other order
                // would test something else.
                Wait();
                angle->EditGr2->Text = "42";
            }
            Press(form, "BotOk");
        });
        ASSERT_TRUE(
            TPropertyEditorZKV::Dialogs[MAG_AngleCoordinate](position, CAMPO_CoordLatitude, latitude));
        DString error;
        // The dialog edits the field's value, so the point is examined only after that value has
        // been handed back to the manager.
        EXPECT_TRUE(position.Modifica_Campo_Global2(CAMPO_CoordLatitude, latitude, error));
        EXPECT_NEAR(point.Lat(), lat, 1e-6);
        EXPECT_NEAR(point.Lon(), lon, 1e-6);
    }
}

TEST_F(Coordinates, AWaypointKeepsTheAltitudeThatItsDialogShows) {
    RegisterDialogs();
    // The ground is given an altitude unlike the waypoint's own 1234. If moving the position
    // fetched the ground's altitude unasked, 2533 would turn up in the check below.
    TCoordsManager::Altura_Suelo = [](const TPuntoCoord&) { return 2533.f; };
    TBaliza waypoint;
    waypoint.Coord = TPuntoCoord(TPuntoGrados(2, 41.5));
    waypoint.Coord.alt = 1234;
    TValCampo position;
    position.objeto = &waypoint.Coord;
    InForm<TForm_Dialog_Coords>([](auto& form) {
        form.Frame_Coordenadas1->Frame_Coordenada_Y_o_lon->EditGr2->Text = "3";
        Press(form, "BotOk");
    });
    EXPECT_TRUE(TPropertyEditorZKV::Dialogs[MAG_Coordinate](waypoint, CAMPO_WaypointCoordinates, position));
    EXPECT_NEAR(waypoint.Coord.Lon(), 3, 1e-6);
    EXPECT_EQ(waypoint.Coord.alt, 1234);
    // The hook is static and would otherwise still answer in later tests.
    TCoordsManager::Altura_Suelo = nullptr;

    // Two waypoints in different places have no common position. The field is therefore empty, OK
    // does not close the dialog, and only Cancel ends it, so the call returns false and the
    // altitude is left alone.
    TBaliza elsewhere;
    elsewhere.Coord = TPuntoCoord(TPuntoGrados(2, 42));
    TElementoGPSMultipleProps several;
    for (TBaliza* e : {&waypoint, &elsewhere}) several.elems.Anyade(e);
    several.Retorna_Val_Campo_Global1(CAMPO_WaypointCoordinates, position, false, true);
    InForm<TForm_Dialog_Coords>([](auto& form) {
        EXPECT_EQ(TextOf(form.Frame_Coordenadas1->Frame_Coordenada_Y_o_lon->EditGr2), "");
        Press(form, "BotOk");  // is refused
        Press(form, "BotCancel");
    });
    EXPECT_FALSE(TPropertyEditorZKV::Dialogs[MAG_Coordinate](several, CAMPO_WaypointCoordinates, position));
    EXPECT_EQ(waypoint.Coord.alt, 1234);
}

// cs2cs +proj=utm +zone=31 +datum=WGS84 +to +proj=longlat +datum=WGS84 -f %.8f: 430000 4590000
TEST_F(Coordinates, APositionTypedInUtmSurvivesOtherSystemsAndDatums) {
    // The dots and commas typed here separate thousands: they mean 430000, 4590000 and an altitude
    // of 1234. The script then passes through other systems and datums, and the point must still
    // come out at the place first typed.
    TPuntoCoord point;
    InForm<TForm_Dialog_Coords>([](auto& form) {
        TFrame_Coordenadas& frame = *form.Frame_Coordenadas1;
        Choose(*frame.ComboBoxSistema, NameOf(PROY_UTM));
        frame.Frame_Coordenada_X_o_lat->EditGr2->Text = "430,000";
        frame.Frame_Coordenada_Y_o_lon->EditGr2->Text = "4.590.000";
        frame.EditAltura->Text = "1,234";
        frame.EditZona->Text = 31;
        Press(form, "BotOk");  // in which hemisphere?
        // The S is a latitude band, which lies north of the equator, and does not stand for south;
        // the box for the hemisphere must therefore turn to N.
        frame.EditZona->Text = "31S";
        EXPECT_THAT(TextOf(frame.ComboBoxNS_UTM), testing::StartsWith("N"));
        Wait();
        ExpectWellLaidOut(form);
        Picture(form, "Coords_UTM");
        Choose(*frame.ComboBoxSistema, NameOf(PROY_LatLon));
        // Kept for comparison: a change of datum has to convert the figures shown, not merely
        // relabel them.
        const std::string seconds = TextOf(frame.Frame_Coordenada_X_o_lat->EditSeg);
        for (const char* datum : {"CH-1903", "European 1950"}) Choose(*frame.ComboBoxDatums, datum);
        EXPECT_NE(TextOf(frame.Frame_Coordenada_X_o_lat->EditSeg), seconds);
        // The Swiss grid brings a datum of its own. On leaving it, the user's earlier choice has
        // to return.
        for (const EProyeccion system : {PROY_Swiss, PROY_UTM})
            Choose(*frame.ComboBoxSistema, NameOf(system));
        EXPECT_EQ(TextOf(frame.ComboBoxDatums), "European 1950");  // as the user chose
        Press(form, "BotOk");
    });
    ASSERT_TRUE(Ejecuta_TDialogUTM(point, "Go to", false, false, false));
    // Only the first OK, with a zone that lacks its letter, may have complained.
    EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("zone")));
    // The expected figures are on WGS 84 although the dialog closed on European 1950, so this also
    // covers the conversion back. 3e-7 degrees of latitude are about 3 cm.
    EXPECT_NEAR(point.Lon(), 2.16184084, 3e-7);
    EXPECT_NEAR(point.Lat(), 41.45853655, 3e-7);
    EXPECT_EQ(point.alt, 1234);
    EXPECT_STREQ(Config->Files.Recent_Datums[0], "European 1950");
    EXPECT_STRNE(Config->Files.Recent_Datums[1], "CH-1903");  // only passed over
}

// The zone field wants just the letters of the square. Taking NN out of the pasted reference and
// dropping 383 457 would join the new square to the old figures and move the point without a word,
// so OK must refuse and leave the dialog open for Cancel.
TEST_F(Coordinates, OfAWholeReferenceInTheZoneNotOnlyTheLettersAreTaken) {
    TPuntoCoord point(TPuntoGrados(-5.0036, 56.7969));
    InForm<TForm_Dialog_Coords>([](auto& form) {
        TFrame_Coordenadas& frame = *form.Frame_Coordenadas1;
        Choose(*frame.ComboBoxSistema, NameOf(PROY_BNG));
        frame.EditZona->Text = "NN 383 457";
        Press(form, "BotOk");
        Press(form, "BotCancel");
    });
    EXPECT_FALSE(Ejecuta_TDialogUTM(point, "Go to", false, false, false));
    EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("zone")));
}

TEST_F(Coordinates, AMilitaryPositionIsOneText) {
    TForm_Show_Frame host;
    auto& empty = *new TFrame_Coordenadas(&host);
    // Without a value the field must be empty, not hold the reference of some default position.
    empty.Activa({}, PROY_MGRS, false, -1);
    EXPECT_EQ(TextOf(empty.Frame_Coordenada_X_o_lat->EditGr2), "");
    TPuntoCoord point(TPuntoGrados(1.7, 42.5));
    InForm<TForm_Dialog_Coords>([](auto& form) {
        TFrame_Coordenadas& frame = *form.Frame_Coordenadas1;
        TEdit* const text = frame.Frame_Coordenada_X_o_lat->EditGr2;
        Choose(*frame.ComboBoxSistema, NameOf(PROY_MGRS));
        EXPECT_EQ(TextOf(text), "31TCH9318306111");
        // The one text already holds zone, square and both axes, so the second axis and the zone
        // have no field of their own.
        EXPECT_FALSE(frame.Frame_Coordenada_Y_o_lon->IsShown() || frame.EditZona->IsShown());
        const wxWindow& unit = *frame.Frame_Coordenada_X_o_lat->LabelMetros->Window();
        // The label of the unit moves when the system changes; the layout is judged only once it
        // lies wholly inside its parent.
        WaitUntil([&] { return wxRect(unit.GetParent()->GetClientSize()).Contains(unit.GetRect()); });
        ExpectWellLaidOut(form);
        Picture(form, "Coords_MGRS");
        // Three figures cannot be split evenly between easting and northing, so this OK is
        // refused, which accounts for the single message counted below.
        text->Text = "31T CH 723";
        Press(form, "BotOk");
        // Three figures for each axis count hundreds of metres: 723 becomes 72300 within the
        // square, shown as easting 372300, and 165 ends the northing 4716500.
        text->Text = "31T CH 723 165";
        Choose(*frame.ComboBoxSistema, NameOf(PROY_UTM));
        EXPECT_EQ(TextOf(frame.Frame_Coordenada_X_o_lat->EditGr2), "372300");
        EXPECT_EQ(TextOf(frame.Frame_Coordenada_Y_o_lon->EditGr2), "4716500");
        Press(form, "BotOk");
    });
    ASSERT_TRUE(Ejecuta_TDialogUTM(point, "Go to", false, false, false));
    EXPECT_EQ(messages.size(), 1u);
    EXPECT_NEAR(point.Lon(), 1.443605, 3e-6);
    EXPECT_NEAR(point.Lat(), 42.590355, 3e-6);
}

// The origin of the Swiss grid, as in PointsTest.cpp; in LV03, then in LV95.
TEST_F(Coordinates, APositionIsTypedOnTheDatumShown) {
    // Set before the dialog opens, which then starts in this system and on this datum.
    Config->Coordenadas.Sistema = PROY_Swiss;
    Config->Coordenadas.DatumDisplay = Datums->Obten_Datum_Str("CH-1903");
    // Both pairs mean one place, since LV95 adds 2,000,000 to the easting and 1,000,000 to the
    // northing of LV03.
    for (const auto& [x, y] : {std::pair{600000, 200000}, {2600000, 1200000}}) {
        TPuntoCoord point;
        InForm<TForm_Dialog_Coords>([&](auto& form) {
            TFrame_Coordenadas& frame = *form.Frame_Coordenadas1;
            EXPECT_EQ(TextOf(frame.ComboBoxDatums), "CH-1903");
            frame.Frame_Coordenada_X_o_lat->EditGr2->Text = x;
            frame.Frame_Coordenada_Y_o_lon->EditGr2->Text = y;
            // The switch converts the typed figures from the grid's datum as well. The point is
            // compared on WGS 84 below, within 5e-5 degrees, some 5 m.
            Choose(*frame.ComboBoxSistema, NameOf(PROY_LatLon));
            EXPECT_EQ(TextOf(frame.ComboBoxDatums), "WGS 84");  // the other was the grid's
            Press(form, "BotOk");
        });
        ASSERT_TRUE(Ejecuta_TDialogUTM(point, "", false, false, false));
        EXPECT_NEAR(point.Lon(), 7.438632, 5e-5);
        EXPECT_NEAR(point.Lat(), 46.951083, 5e-5);
    }
}

// Each change of system rewrites the fields with rounded figures. Were the point read back from
// them, digits such as those of -3.12345678 would be lost on the way, so the comparison allows no
// tolerance.
TEST_F(Coordinates, WhatIsNotTouchedStaysExact) {
    TPuntoCoord point(TPuntoGrados(-3.12345678, 51.87654321));
    point.alt = -2345.67f;
    const TPuntoCoord before = point;
    InForm<TForm_Dialog_Coords>([](auto& form) {
        TComboBox& systems = *form.Frame_Coordenadas1->ComboBoxSistema;
        for (const EProyeccion system : {PROY_UTM, PROY_MGRS, PROY_BNG, PROY_LatLon})
            Choose(systems, NameOf(system));
        Press(form, "BotOk");
    });
    ASSERT_TRUE(Ejecuta_TDialogUTM(point, "", false, false, false));
    EXPECT_EQ(point, before);
    EXPECT_EQ(point.alt, before.alt);
}

TEST_F(Coordinates, APastedPositionFillsBothAxes) {
    TPuntoCoord point;
    InForm<TForm_Dialog_Coords>([](auto& form) {
        Clipboard_SetTextBuf("12.5 S 77.25 W");
        // The text goes into the longitude's field although it begins with the latitude; the
        // letters, not the field, decide where each part belongs.
        form.Frame_Coordenadas1->Frame_Coordenada_Y_o_lon->EditGr2->Paste();
        Wait();
        Press(form, "BotOk");
    });
    ASSERT_TRUE(Ejecuta_TDialogUTM(point, "", false, false, false));
    EXPECT_EQ(point, TPuntoCoord(TPuntoGrados(-77.25, -12.5)));
}

// The first click gives the field the focus and selects all its figures, so that typing replaces
// them. A second click, once the field has the focus, only places the caret and must drop the
// selection.
TEST_F(Coordinates, AClickIntoAFieldSelectsItsFigures) {
    TPuntoCoord point(TPuntoGrados(3, 41));
    InForm<TForm_Dialog_Coords>([](auto& form) {
        TEdit& degrees = *form.Frame_Coordenadas1->Frame_Coordenada_Y_o_lon->EditGr2;
        Wait(200);  // until it takes clicks
        wxUIActionSimulator user;
        const auto clickAt = [&](const wxPoint& place) {
            user.MouseMove(degrees.GetScreenRect().GetPosition() + place);
            Wait(500);  // else two clicks are a double click
            user.MouseClick();
            Wait(100);
        };
        EXPECT_TRUE(WaitUntil([&] {  // it may not take clicks yet
            clickAt({8, 8});         // on its frame
            return degrees.HasFocus() && degrees.GetStringSelection() == "003";
        }));
        // The middle of the field, at half its width and height.
        clickAt(wxPoint(0, 0) + degrees.GetSize() / 2);
        EXPECT_TRUE(WaitUntil([&] { return degrees.GetStringSelection().empty(); }));  // the caret is between
    });
    Ejecuta_TDialogUTM(point, "", false, false, false);
}

TEST_F(Coordinates, AProjectionChangesOnlyWithOkAndKeepsItsDecimals) {
    TProyeccion projection;
    projection.Set_Proyeccion(PROY_TransverseMercator);
    TParamsProy parameters;
    projection.GetParams(parameters);
    // Ten decimals in each parameter reveal any rounding by the edit fields. The values are
    // written through pointers into the projection, so Calculos has to follow before the copy is
    // taken.
    for (TParamProy& parameter : parameters) *parameter.valor = 0.9996012717;
    projection.Calculos();
    const TProyeccion before = projection;
    int datum = 0;

    // OK without a change: the equality checked further down must hold after this as well as after
    // the refusal.
    InForm<TForm_Proyeccion>([](auto& form) { Press(form, "BotOk"); });
    EXPECT_TRUE(TForm_Proyeccion().Ejecuta(projection, &datum));
    // UTM zones end at 60, so 61 is answered with a message, Ejecuta returns false, and the
    // caller's projection must not have been touched by the choice of UTM.
    InForm<TForm_Proyeccion>([](auto& form) {
        Choose(*form.Frame_Proyecciones->ComboBoxProyecciones, NameOf(PROY_UTM));
        dynamic_cast<TEdit&>(
            *wxWindow::FindWindowByName(wxTextCtrlNameStr, form.Frame_Proyecciones->PanelOpcionesProys))
            .Text = 61;
        Press(form, "BotOk");
    });
    EXPECT_FALSE(TForm_Proyeccion().Ejecuta(projection, &datum));
    EXPECT_THAT(messages, testing::ElementsAre(testing::StartsWith("Wrong value for ")));
    EXPECT_TRUE(projection == before);

    // Leaving the Swiss grid for UTM has to bring WGS 84 back. The British grid chosen last brings
    // its own datum, so the number turns from 0, which is WGS 84, into the preferred one of that
    // projection.
    InForm<TForm_Proyeccion>([](auto& form) {
        TFrame_Proyecciones& frame = *form.Frame_Proyecciones;
        for (const EProyeccion kind : {PROY_Swiss, PROY_UTM})
            Choose(*frame.ComboBoxProyecciones, NameOf(kind));
        EXPECT_EQ(TextOf(frame.ComboBoxDatums), "WGS 84");
        Choose(*frame.ComboBoxProyecciones, NameOf(PROY_BNG));
        Press(form, "BotOk");
    });
    EXPECT_TRUE(TForm_Proyeccion().Ejecuta(projection, &datum));
    EXPECT_GT(datum, 0);
    EXPECT_EQ(datum, projection.Datum_Preferido());
}

TEST_F(Coordinates, WhoChoosesUtmIsOfferedTheZoneInWhichTheDataLie) {
    TProyeccion projection;
    projection.Set_Proyeccion(PROY_LatLon);
    TRectCoord capeTown;
    // West, south, east, north. The middle, 18.45 degrees east, falls into zone floor((18.45 +
    // 180) / 6) + 1 = 34, and the negative latitudes make it a southern one.
    capeTown.Importa_LatLon84(18.4, -34, 18.5, -33.9);
    InForm<TForm_Proyeccion>([](auto& form) {
        Choose(*form.Frame_Proyecciones->ComboBoxProyecciones, NameOf(PROY_UTM));
        Press(form, "BotOk");
    });
    EXPECT_TRUE(TForm_Proyeccion().Ejecuta(projection, nullptr, capeTown));
    EXPECT_EQ(projection.Get_Zona_UTM().numero, 34);
    EXPECT_TRUE(projection.Get_Zona_UTM().Es_Sur());
}

// The detour over UTM, which counts in metres, must lead back to the projection in degrees; the
// name is taken from the box beforehand so that the same entry is chosen again.
TEST_F(Coordinates, DegreesStayDegrees) {
    TProyeccion projection;
    projection.Set_Proyeccion(PROY_LatLonDegrees);
    InForm<TForm_Proyeccion>([](auto& form) {
        TComboBox& choice = *form.Frame_Proyecciones->ComboBoxProyecciones;
        const std::string degrees = TextOf(&choice);
        Choose(choice, NameOf(PROY_UTM));
        Choose(choice, degrees.c_str());
        Press(form, "BotOk");
    });
    EXPECT_TRUE(TForm_Proyeccion().Ejecuta(projection, nullptr));
    EXPECT_FALSE(projection.GetUsaMetros());
}

// One form serves all the calls, so whatever it keeps from one would show in the next.
TEST_F(Coordinates, TheImportForgetsHiddenBoxesAndDatumsOfFiles) {
    TForm_Proyeccion_Datum form;
    TProyeccion projection;
    int datum = -1;
    bool whole = false, one = false, layers = false;
    InForm<TForm>([](auto& f) {
        for (const char* name :
             {"CheckBoxImportWholeDir", "CheckBoxAllFilesInOne", "CheckBoxCreateLayerForFile", "BotOk"})
            Press(f, name);
    });
    EXPECT_TRUE(form.Ejecuta(projection, datum, "", {}, true, "/maps/a.shp", whole, one, layers, true, true));
    EXPECT_TRUE(whole && one && layers);
    // The three flags go in as true from the first call. They have to come out false because the
    // boxes are hidden this time and the user can neither see nor clear them.
    InForm<TForm>([](auto& f) { Press(f, "BotOk"); });
    EXPECT_TRUE(
        form.Ejecuta(projection, datum, "", {}, true, "/maps/a.shp", whole, one, layers, false, true));
    EXPECT_FALSE(whole || one || layers);

    // A datum that one file told is not proposed for the next.
    for (const auto& [told, proposed] : {std::pair{1, 1}, {-1, 0}}) {
        datum = told;
        InForm<TForm>([](auto& f) { Press(f, "BotOk"); });
        EXPECT_TRUE(
            form.Ejecuta(projection, datum, "", {}, true, "/maps/a.shp", whole, one, layers, false, true));
        EXPECT_EQ(datum, proposed);
    }
}

// The zone comes from the area on view if that is narrow: 1.5 degrees east lies in zone 31 and
// 79.4 west in zone 17, whatever was used last. A view across many zones tells nothing; then the
// zone of a last used UTM counts, here 30, or else the default zone 33.
TEST_F(Coordinates, MetresAreProposedInAZoneThatFits) {
    constexpr double kAll = 180, kAndorra = 1.5,
                     kToronto = -79.4;  // where one looks, at some 43 degrees north
    // Southern northings count down from 10,000,000 at the equator, so 9,900,000 lies about 100 km
    // south of it. That is why the second rectangle is proposed as 30 S although the last zone was
    // 30 N.
    const TRectIGd file(400000, 401000, 4701000, 4700000),
        nearlyAtTheEquator(400000, 401000, 9901000, 9900000);
    const char *degrees = "1,Latitude/Longitude,", *zone30 = "0,UTM,30,N", *mercator = "2,Mercator,";
    const struct {
        const char* last;
        double seen;
        TRectIGd edges;
        const char* proposed;
    } cases[] = {{degrees, kAndorra, file, "31 N"}, {degrees, kAll, file, "33 N"},
                 {zone30, kToronto, file, "17 N"},  {zone30, kAndorra, file, "31 N"},
                 {zone30, kAll, file, "30 N"},      {zone30, kAll, nearlyAtTheEquator, "30 S"},
                 {mercator, kToronto, file, "17 N"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.last + std::string(" ") + c.proposed);
        Config->Coordenadas.Default_Projection = c.last;
        Config->Coordenadas.Default_UTM_Zone = 33;
        TForm_Proyeccion_Datum form;
        // The value 180 is only a mark for the wide view of 120 degrees and is not used as a
        // longitude.
        if (c.seen == kAll)
            form.seen.Importa_LatLon84(-60, 41, 60, 44);
        else
            form.seen.Importa_LatLon84(c.seen - 0.1, 42.4, c.seen + 0.1, 42.6);
        TProyeccion projection;
        int datum = -1;
        bool whole = false, one = false, layers = false;
        InForm<TForm>([](auto& f) { Press(f, "BotOk"); });
        EXPECT_TRUE(
            form.Ejecuta(projection, datum, "", c.edges, false, "a.csv", whole, one, layers, false, false));
        const TZona zone = projection.Get_Zona_UTM();
        EXPECT_EQ(std::to_string(zone.numero) + (zone.Es_Sur() ? " S" : " N"), c.proposed);
    }
}

// Files around the old observatory of Bern, one after the other.
TEST_F(Coordinates, EachImportIsProposedOnTheDatumOfItsOwnGrid) {
    // The order of the files matters, because each import leaves its projection in Config for the
    // next. The Swiss grid is chosen by hand once and must be proposed unaided for the second
    // file, whose edges are in LV95; the degrees and the UTM metres that follow must not inherit
    // its datum.
    const struct {
        TRectIGd edges;
        const char* datum;
        bool choosesSwiss;
    } files[] = {{{599000, 601000, 201000, 199000}, "CH-1903", true},
                 {{2599000, 2601000, 1201000, 1199000}, "CH-1903", false},
                 {{7.428632, 7.448632, 46.961083, 46.941083}, "WGS 84", false},
                 {{380189, 382189, 5201911, 5199911}, "WGS 84", false}};
    const TPuntoCoord bern(TPuntoGrados(7.438632, 46.951083));
    for (const auto& file : files) {
        TForm_Proyeccion_Datum form;
        form.seen.Importa_LatLon84(7.3, 46.9, 7.5, 47);
        TProyeccion projection;
        int datum = -1;
        bool whole = false, one = false, layers = false;
        InForm<TForm_Proyeccion_Datum>([&](auto& f) {
            if (file.choosesSwiss) Choose(*f.Frame_Proyecciones1->ComboBoxProyecciones, NameOf(PROY_Swiss));
            Press(f, "BotOk");
        });
        EXPECT_TRUE(form.Ejecuta(projection, datum, "", file.edges, false, "a.shp", whole, one, layers, false,
                                 false));
        EXPECT_STREQ(Datums->See(datum).nombre, file.datum);
        TPuntoCoord place;
        // Each rectangle is centred on the observatory, as (599000 + 601000) / 2 = 600000 shows,
        // so a wrong projection, zone or datum would put the centre too far away.
        EXPECT_TRUE(projection.Proyeccion_a_Coords(file.edges.Centro(), place, datum));
        place.Convierte_Datum(datum, -1);
        EXPECT_LT(Distancia(place, bern), 10);
        const DString next = Config->Coordenadas.Default_Projection.d_str();
        EXPECT_FALSE(next.View().starts_with("1,"));  // nor are the degrees for the next scan
    }
}

TEST_F(Coordinates, DatumsKeepTheirNumbersWhenOthersAreDeleted) {
    // Row 0 of the grid holds the headings, so datum n stands in row n + 1. The two added datums
    // get the numbers first and first + 1, in rows first + 1 and first + 2.
    const int first = Datums->Numero();
    const auto edit = [](TStringGrid& grid, int column, int row, const char* text) {
        TwxvclEventParams p;
        p.X = column, p.Y = row, p.Text = text;
        grid.DoEvent(eOnSetEditText, nullptr, &p);
    };
    TForm_Lista_Datums list;
    // Protects the second new datum, as if something open were using it.
    list.inUse = [&](int datum) { return datum == first + 1; };
    InForm<TForm_Lista_Datums>([&](auto& form) {
        TStringGrid& grid = *form.StringGridDatums;
        edit(grid, 0, 1, "Not WGS 84");
        Press(form, "BotAnyadir"), Press(form, "BotAnyadir");
        edit(grid, 0, first + 2, "Mine");
        edit(grid, 1, first + 2, "637813");
        edit(grid, 3, first + 2, "-87,5");
        // This first removal meets the datum in use and is refused. The second one, on the row
        // above, succeeds and leaves the headings, the former datums and Mine: first + 2 rows.
        Press(form, "BotEliminar");
        grid.Row = first + 1;
        Press(form, "BotEliminar");
        EXPECT_EQ(grid.RowCount, first + 2);
    });
    list.ShowModal();
    EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("comes with the program"),
                                               testing::HasSubstr("in use"), testing::HasSubstr("Save")));
    DString error;
    // The list is read again, so the checks are about what was stored. Mine keeps the number first
    // + 1 although first is gone. The 637813 typed for it was not taken, and a is still 6378137,
    // while -87,5 arrived with its comma as decimal sign.
    ASSERT_TRUE(Datums->Lee(error));
    EXPECT_STREQ(Datums->See(0).nombre, "WGS 84");
    EXPECT_EQ(Datums->Obten_Datum_Str("New Datum"), -1);
    ASSERT_EQ(Datums->Obten_Datum_Str("Mine"), first + 1);
    EXPECT_EQ(std::pair(Datums->See(first + 1).a, Datums->See(first + 1).dx), std::pair(6378137.0, -87.5));
}

}  // namespace
