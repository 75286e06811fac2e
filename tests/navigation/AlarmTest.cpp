/*
 * Checks how often the fleet's alarms are told, with a counter in place of fleet.onCommand. The
 * first test feeds speeds straight to one alarm; the second feeds GPS fixes and lets the laps of
 * four modes set off the alarm on the section's name.
 */
#include "../document/WithDocument.h"
#include "commands/Commands.h"
#include "document/collections/TVecVuelos.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "navigation/fleet/TAlarmaCampo.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"

namespace {

class Alarms : public WithDocument {};

TEST_F(Alarms, AnAlarmIsToldOnceUntilItsValueReturnsOrAllAreReset) {
    TControlFlota& fleet = document->Flota();
    TAlarmaCampo& alarm = fleet.Busca_o_Crea_Alarma(CAMPO_Speed);
    alarm.maximumOn = true, alarm.maximum = 5;
    alarm.command = CMD_NewSection;
    int told = 0;
    fleet.onCommand = [&](int, const char*) { told++; };
    // Returns the running total, not whether this value was told.
    const auto afterSpeed = [&](double metresPerSecond) {
        TValCampo value(metresPerSecond, "now", nullptr);
        fleet.Comprobar_Alarma(CAMPO_Speed, value, true, true);
        return told;
    };
    EXPECT_EQ(afterSpeed(4), 0);
    EXPECT_EQ(afterSpeed(6), 1);
    EXPECT_EQ(afterSpeed(7), 1);
    fleet.Reset_Todas_Alarmas();
    // The speed is still above 5, but the reset makes the alarm forget that it was told. Without a
    // reset, it takes a fall to 4 before 6 is told again.
    EXPECT_EQ(afterSpeed(7), 2);
    EXPECT_EQ(afterSpeed(7), 2);
    EXPECT_EQ(afterSpeed(4), 2);
    EXPECT_EQ(afterSpeed(6), 3);
}

// He goes 100 m in 10 seconds.
TEST_F(Alarms, EachLapIsToldOnceWithASoundThatThermalsLack) {
    Config->TiempoReal.Intervalo_Grabacion = 0;
    Config->Vistas.Volumen_Mute = true;
    // At 10 m/s both 1000 m and 100 s are ten fixes long, as are the sections that the user ends
    // below. So 35 fixes hold three whole laps and an unfinished fourth.
    Config->Tracks.TrackLegDistanceInterval = 1000, Config->Tracks.TrackLegTimeInterval = 100;
    Config->Estado_Ploteo = 1;
    TControlFlota& fleet = document->Flota();
    fleet.Activate(-1, nullptr);
    // Declared outside the loop, so the time runs on from mode to mode and never goes back.
    TTempsUTC time = TTemps(2021, 7, 14, 10, 0, 0);
    for (const auto mode :
         {TVolGPS::kUserSections, TVolGPS::kThermals, TVolGPS::kDistanceLegs, TVolGPS::kTimeLegs}) {
        Config->Tracks.TrackLegMode = mode;
        TDatosMovilMovingMap& own = *fleet.MovilPropio();
        own.Configura_Vuelo_Moving_Map(nullptr);
        document->Tracks().Vacia();
        int told = 0;
        fleet.onCommand = [&](int, const char* field) {
            // field starts with a number in text form; commands for other fields aren't counted.
            told += std::atoi(field) == CAMPO_CurrentSectionName;
        };
        for (int i = 1; i <= 35; i++) {
            TDatosGPSActual fix;
            // 0.0009 degrees of latitude are about 100 m.
            fix.Coord = Place(2.1, 41.4 + i * 0.0009), fix.Coord.alt = 100;
            fix.Velocidad = 10, fix.Hora = time += 10;
            fix.Valido = true, fix.NumSatelites = 8, fix.Estado = TDatosGPSActual::kDataReceived;
            bool repaint = false, changed = false;
            fleet.AnyadePuntos(0, fix, repaint, changed);
            if (mode == TVolGPS::kUserSections && i % 10 == 0) own.Cambia_Ploteo();
        }
        EXPECT_EQ(told, mode == TVolGPS::kThermals ? 0 : 3) << mode;
        // The test doesn't set soundOn itself: it has to follow from the mode.
        EXPECT_EQ(fleet.OwnAlarm(CAMPO_CurrentSectionName).soundOn, mode != TVolGPS::kThermals) << mode;
    }
}

}  // namespace
