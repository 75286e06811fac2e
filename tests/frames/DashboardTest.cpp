#include <wx/frame.h>

#include <numbers>

#include "document/TDatos_VarnoGPS_PC.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "frames/dashboard/TForm_Alarmas_Campos.h"
#include "frames/dashboard/TFrame_Visor_Campo.h"
#include "frames/dashboard/TFrame_Visor_Campos.h"
#include "frames/dashboard/TMapaSatelites.h"
#include "frames/dashboard/TRelojAnalogico.h"
#include "frames/dashboard/TileGrid.h"
#include "frames/shell/Appearance.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "settings/TConfig.h"
#include "support/WithForms.h"
#include "vcl/controls/TextControls.h"
#include "view/TVisor_VarnoGPSwx.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Satellite 4 is in two sentences and must count once, which makes seven in all. The GSA sentence
// lists those used for the fix: 4, 5, 12 and 24.
constexpr char kSky[] =
    "$GPGSV,2,1,07,04,62,290,44,05,21,045,60,09,08,180,,12,77,120,38*7A\r\n"
    "$GPGSV,2,2,07,24,35,250,31,25,14,320,22,29,48,075,41*4E\r\n"
    "$GNGSV,1,1,01,04,62,290,44*5D\r\n"
    "$GPGSA,A,3,04,05,,12,,,24,,,,,,2.5,1.3,2.1*30\r\n";

TEST(TileGrid, GrowsUntilAllHaveAPlace) {
    const std::vector<TSizeIG> seven(7, {1, 1}), tall = {{1, 1}, {2, 3}, {1, 1}};
    // Cells are 100 by 50, so 200 gives two columns, and seven tiles need four rows, more than the
    // panel shows. With 290 there are still two, as a column that is cut off does not count.
    EXPECT_EQ(PackTiles(seven, {100, 50}, {200, 100}).back(), TPointIG(0, 3));
    EXPECT_EQ(PackTiles(seven, {100, 50}, {290, 50}).back(), TPointIG(0, 3));  // none beside the panel
    EXPECT_THAT(PackTiles(tall, {100, 50}, {300, 100}),
                testing::ElementsAre(TPointIG(0, 0), TPointIG(1, 0), TPointIG(0, 1)));
    const std::vector<TSizeIG> tallLast = {{1, 1}, {1, 1}, {1, 1}, {1, 2}};
    // In order, the tile of two rows would come last and need a third row. Placed first, at the
    // left, it leaves room for the others within the two rows there are.
    EXPECT_THAT(PackTiles(tallLast, {100, 50}, {390, 100}).back(), TPointIG(0, 0));  // not beside the panel
}

TEST(Dial, PointsAlongItsScale) {
    // Angles run anticlockwise from the right, and the speed dial goes from 250 degrees down to 0.
    // The scale is chosen by the value, so 25 and 70 both point to the middle, on dials up to 50
    // and 140. A value of 50 already gets the larger dial.
    const std::tuple<TEnumCampo, double, double> cases[] = {
        {CAMPO_Speed, 0, 250},           {CAMPO_Speed, 25, 125},  {CAMPO_Speed, 70, 125},
        {CAMPO_Speed, 220, 0},           {CAMPO_Course, 90, 360}, {CAMPO_LiveVerticalSpeed, 0, 180},
        {CAMPO_LiveVerticalSpeed, 5, 15}};
    for (const auto& [field, value, degrees] : cases)
        EXPECT_NEAR(TRelojAnalogico::For(field, value)->ValToAng(value) * 180 / std::numbers::pi, degrees,
                    1e-9);
    EXPECT_EQ(TRelojAnalogico::For(CAMPO_Speed, 50)->maximum, 140);
    EXPECT_FALSE(TRelojAnalogico::For(CAMPO_LiveAltitude, 0));
}

TEST(Satellites, AreReadFromSentences) {
    TMapaSatelites sky;
    sky.Lee_Satelites(kSky);
    ASSERT_EQ(sky.satellites.size(), 7u);
    // Number, elevation and azimuth are followed by the strength, which is twice the figure
    // received and at most 100: 60 gives 100, and 41 gives 82. The last field tells whether the
    // satellite is used.
    EXPECT_THAT(sky.satellites[1], testing::FieldsAre(5, 21, 45, 100, true));
    EXPECT_THAT(sky.satellites[6], testing::FieldsAre(29, 48, 75, 82, false));
    EXPECT_TRUE(sky.fix3D);
    EXPECT_EQ(sky.pdop, 2.5);
    // in a gorge
    sky.Lee_Satelites("$GPGSV,1,1,02,04,62,290,44,05,21,045,*7A\r\n$GPGSA,A,1,,,,,,,,,,,,,,,*1E\r\n");
    EXPECT_EQ(sky.satellites.size(), 2u);
    EXPECT_FALSE(sky.hasFix);

    sky.Lee_Satelites("$ZKVSIRFGSV,0,12,7,nan,1e99,inf,1,0,1,1,1,1,8,500,-725,-3,0,");
    ASSERT_EQ(sky.satellites.size(), 2u);
    EXPECT_THAT(sky.satellites[0], testing::FieldsAre(7, 0, 1, 0, true));
    // Values out of range are brought into it: the elevation of 500 stops at 90, the azimuth of
    // -725 loses two full turns and is -5, and a negative strength becomes 0.
    EXPECT_THAT(sky.satellites[1], testing::FieldsAre(8, 90, -5, 0, false));
    sky.Lee_Satelites("");
    EXPECT_FALSE(sky.hasData || sky.hasFix);
}

class Dashboard : public WithForms {
protected:
    struct View : TVisor_VarnoGPSwx {
        bool Retorna_Val_Campo_Global1(TEnumCampo field, TValCampo& value, bool, bool) override {
            // Asking contains first keeps the map from growing by a lookup; the comma then stores
            // the value and yields true. A field that is not in the map is answered with false and
            // leaves the value alone.
            return values.contains(field) && (value = values[field], true);
        }
        std::map<TEnumCampo, TValCampo> values;
    };

    // To be called once by each test, as TearDown destroys the window made here. The settings are
    // written before the board is made because it takes its tiles from them; fields are numbers,
    // each followed by a comma.
    void Open(const char* fields) {
        ApplyAppearance();
        Config->TiempoReal.Campos_Status_MovingMap2 = fields;
        view = std::make_unique<View>();
        document = std::make_unique<TDatos_VarnoGPS_PC>(view.get());
        view->SetDatos(document.get());
        view->values = {{CAMPO_Speed, {42.5, "42.5 km/h", nullptr}},
                        {CAMPO_Course, {75, "75°", nullptr}},
                        {CAMPO_LiveVerticalSpeed, {-1.4, "-1.4 m/s", nullptr}},
                        {CAMPO_LiveAltitude, {1234, "1234 m, and far too wide", nullptr}},
                        {CAMPO_Coordinates, {0, "42°34'10.9\"N\t001°35'02.8\"E", nullptr}},
                        {CAMPO_SatellitesInView, {0, kSky, nullptr}}};
        window = new wxFrame(nullptr, wxID_ANY, "Dashboard", {0, 0}, {1160, 420});
        panels = std::make_unique<TGestorFormsPpal>(*window);
        panels->SetCentre(new TCFrame_Visor_Campos(*view));
        board = panels->Find<TCFrame_Visor_Campos>()->frame;
        window->Show();
        Wait(300);
    }
    // The panels hold on to the view and the window, so they go first. Night colours are in the
    // shared settings and have to be off again for the tests that follow.
    void TearDown() override {
        panels.reset();
        view.reset();
        document.reset();
        window->Destroy();
        Config->Windows.Vision_Nocturna = 0;
        ApplyAppearance();
        WithForms::TearDown();
    }

    wxFrame* window = nullptr;
    std::unique_ptr<View> view;
    std::unique_ptr<TDatos_VarnoGPS_PC> document;
    std::unique_ptr<TGestorFormsPpal> panels;
    TFrame_Visor_Campos* board = nullptr;
};

TEST_F(Dashboard, TilesMakeRoomForADialByDayAndNight) {
    Open("21,42,22,62,49,41,19,64,47,2606,314,");
    ASSERT_EQ(board->tiles.size(), 10u);
    // Three tiles become dials, which are three cells high. Init must bring them back as dials, so
    // their height is waited for before the overlaps are looked at.
    for (int i = 0; i < 3; i++) board->tiles[i]->MenuVisorRelojClick(nullptr);
    for (const int night : {0, 1}) {
        Config->Windows.Vision_Nocturna = night;
        ApplyAppearance();
        board->Init();
        EXPECT_TRUE(
            WaitUntil([&] { return board->tiles[0]->GetSize().y == 3 * TFrame_Visor_Campo::CellSize().y; }));
        Picture(*window, night ? "dashboard-night" : "dashboard-day");
        for (const auto* a : board->tiles)
            for (const auto* b : board->tiles) EXPECT_EQ(a->GetRect().Intersects(b->GetRect()), a == b);
    }
}

TEST_F(Dashboard, LikesToBeAsHighAsItsTilesNeed) {
    const wxSize cell = TFrame_Visor_Campo::CellSize();
    DString fields;
    for (const TEnumCampo field : {CAMPO_Speed, CAMPO_Course, CAMPO_LiveAltitude, CAMPO_LiveVerticalSpeed,
                                   CAMPO_Coordinates, CAMPO_TripDistance})
        fields << int(field) << ",";
    Open(fields);
    // Two pixels short of six columns still counts as six, so one row is enough. In three columns
    // there are two rows; in a single one six would be needed, but the board asks for no more than
    // three.
    for (const auto& [width, rows] : {std::pair(6 * cell.x - 2, 1), {3 * cell.x, 2}, {cell.x, 3}})
        EXPECT_EQ(board->HeightFor(width), rows * cell.y) << width;
    // Two columns need three rows and there is height for two, so a scroll bar has to take part of
    // the width.
    window->SetClientSize(2 * cell.x + cell.x / 2, 2 * cell.y);
    const wxWindow& scrolled = *board->tiles[0]->GetParent();
    EXPECT_TRUE(WaitUntil([&] { return scrolled.GetClientSize().x < scrolled.GetSize().x; }));  // by its bar
    int growths = 0;
    // The callback that was there is kept and put back later, since the counting one refers to a
    // local variable. Building the same tiles again must not call it; one more field must, and
    // just once.
    const auto panel = std::exchange(board->onTilesChanged, [&] { growths++; });
    board->Init();
    EXPECT_EQ(growths, 0) << "it stays as low as the user has left it";
    Config->TiempoReal.Campos_Status_MovingMap2 = fields << int(CAMPO_Compass) << ",";
    board->Init();
    EXPECT_EQ(growths, 1);
    board->onTilesChanged = panel;
    // Seven tiles of one cell would fit in two rows of six, so the third row comes from the
    // compass, which is higher than one cell.
    EXPECT_EQ(board->HeightFor(6 * cell.x), 3 * cell.y);
}

TEST_F(Dashboard, PlaceAndAltitudeOfTheMouseAreNotShownAsThoseOfTheGps) {
    Open(DString() << int(CAMPO_Coordinates) << "," << int(CAMPO_LiveAltitude) << ",");
    ASSERT_EQ(board->tiles.size(), 2u);
    // The view does have a value for both fields, so an empty label means that the tile has held
    // it back.
    for (const auto* tile : board->tiles) EXPECT_STREQ(tile->LabelValor, "");
}

TEST_F(Dashboard, WhoFollowsARouteSeesItsNextWaypoint) {
    Open("21,308,");
    // Rereads the settings as the running board does and gives the fields in the order of the
    // tiles.
    const auto fields = [&] {
        board->FollowSettings();
        std::vector<TEnumCampo> shown;
        for (const auto* tile : board->tiles) shown.push_back(tile->field);
        return shown;
    };
    TRuta route(nullptr);
    TDatosMovilMovingMap& mobile = *document->Flota().MovilSeleccionado(true);
    mobile.Ruta_Nav = &route;
    // The distance is added in front for as long as a route is followed. The next point was chosen
    // in the settings already and must not appear twice.
    EXPECT_THAT(fields(),
                testing::ElementsAre(CAMPO_NavDistanceToNextPoint, CAMPO_Speed, CAMPO_NavNextPoint));
    mobile.Navegacion_Ruteada = true;
    EXPECT_THAT(fields(), testing::ElementsAre(CAMPO_NavSymbol, CAMPO_NavDistanceToNextPoint, CAMPO_Speed,
                                               CAMPO_NavNextPoint));
    // Without a route the added tiles go, even though Navegacion_Ruteada is still set. It also
    // leaves the mobile without a pointer to the local route when the test ends.
    mobile.Ruta_Nav = nullptr;
    EXPECT_THAT(fields(), testing::ElementsAre(CAMPO_Speed, CAMPO_NavNextPoint));
}

TEST_F(Dashboard, TheNextSignpostHasItsLanesBelowIt) {
    Open("318,");
    view->values[CAMPO_NavDescriptionOfNextPoint].texto = "~412~1Vaduz";
    view->values[CAMPO_NavSignpost].texto = "#z1n1cB1D1f";
    board->Init();
    board->Actualiza();
    Wait(300);
    // The tile for the next point joins the text of the signpost to its own, and the lanes are
    // drawn from that one label.
    EXPECT_STREQ(board->tiles[0]->LabelValor, "~412~1Vaduz#z1n1cB1D1f");
    Picture(*window, "dashboard-lanes");
}

TEST_F(Dashboard, TheLimitOfAWayIsAskedForAsTheTileTellsIt) {
    Unidades.Cambia_Default_Unit(MAG_Distance, UNI_NauticalMile);
    Open("300,");
    // The form takes the unit the tile shows at the moment, but the limit is stored in metres: 0.5
    // nautical miles are 926 m, and near the point, where the tile has changed to metres, 50 stays
    // 50.
    for (const auto& [now, unit, shown, typed, metres] :
         {std::tuple(2.0, UNI_NauticalMile, "nm", "0.5", 926.0), {80.0, UNI_Metre, "m", "50", 50.0}}) {
        TValCampo& value = view->values[CAMPO_NavDistanceToNextPoint] = {now, "8", nullptr};
        value.unidad = unit;
        board->Actualiza();
        InForm<TForm_Alarmas_Campos>([&](auto& form) {
            Press(form, "CheckBoxMinimo");
            EXPECT_EQ(form.minimum.unit->Caption, shown);
            form.minimum.edit->Text = typed;
            Press(form, "BotOk");
        });
        board->tiles[0]->MenuVisorAlarmasClick(nullptr);
        TAlarmaCampo& alarm = *view->Datos().Flota().Busca_Alarma(CAMPO_NavDistanceToNextPoint);
        EXPECT_NEAR(alarm.minimum, metres, 1e-3);
        // The limit is switched off and saved so that the second round starts with the box
        // unticked; a press on a ticked one would clear it.
        alarm.minimumOn = false;
        alarm.Guarda();
        board->Init();
    }
}

TEST_F(Dashboard, ATileIsRedBeyondItsLimitAndSoundsOnce) {
    Open("21,");
    InForm<TForm_Alarmas_Campos>([](auto& form) {
        Press(form, "CheckBoxMaximo");
        Press(form, "CheckBoxSonidos");
        form.maximum.edit->Text = "100";
        Press(form, "BotOk");
    });
    TControlFlota& fleet = view->Datos().Flota();
    EXPECT_FALSE(fleet.Busca_Alarma(CAMPO_Speed));
    board->tiles[0]->MenuVisorAlarmasClick(nullptr);
    const TAlarmaCampo* const watched = fleet.Busca_Alarma(CAMPO_Speed);  // also without the panel
    EXPECT_TRUE(watched && watched->HasLimit());
    board->Init();  // from the settings
    TFrame_Visor_Campo& tile = *board->tiles[0];
    // A speed equal to the limit is still allowed. 100.1 starts the alarm and 120 only continues
    // it, so there is one sound for the two.
    for (const double speed : {100.0, 100.1, 120.0}) {
        view->values[CAMPO_Speed].valor = speed;
        board->Actualiza();
        EXPECT_EQ(tile.InAlarm(), speed > 100) << speed;
    }
    EXPECT_EQ(tile.alarmsSounded, 1);
    EXPECT_TRUE(WaitUntil([&] { return Color(tile, 150, 10) == TColoresIG::LtRed; }));

    // The speed is still the 120 of the last round, so after Init the tile is in alarm at once.
    // Its count starts at 0 and must stay there, because building the board again is no reason to
    // sound.
    Config->SetValorStr(TAlarmaCampo::kSection, "21", "1,1,10,0,0,1,offroute.wav,60,0");  // each minute
    board->Init();
    EXPECT_TRUE(board->tiles[0]->InAlarm());
    EXPECT_EQ(board->tiles[0]->alarmsSounded, 0) << "the fleet knows when it is due";
}

}  // namespace
