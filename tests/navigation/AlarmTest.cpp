#include "../document/WithDocument.h"
#include "commands/Commands.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "navigation/fleet/TAlarmaCampo.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "settings/TConfig.h"
#include "waypoints/TBaliza.h"

namespace {

class Alarms : public WithDocument {};

TEST_F(Alarms, AnAlarmIsToldOnceUntilItsValueReturnsOrAllAreReset) {
    TControlFlota& fleet = document->Flota();
    TAlarmaCampo& alarm = fleet.Busca_o_Crea_Alarma(CAMPO_Speed);
    alarm.maximumOn = true, alarm.maximum = 5;
    alarm.command = CMD_NewSection;
    int told = 0;
    fleet.onCommand = [&](int, const char*) { told++; };
    const auto afterSpeed = [&](double metresPerSecond) {
        TValCampo value(metresPerSecond, "now", nullptr);
        fleet.Comprobar_Alarma(CAMPO_Speed, value, true, true);
        return told;
    };
    EXPECT_EQ(afterSpeed(4), 0);
    EXPECT_EQ(afterSpeed(6), 1);
    EXPECT_EQ(afterSpeed(7), 1);
    fleet.Reset_Todas_Alarmas();
    EXPECT_EQ(afterSpeed(7), 2);
    EXPECT_EQ(afterSpeed(7), 2);
    EXPECT_EQ(afterSpeed(4), 2);
    EXPECT_EQ(afterSpeed(6), 3);
}

// The arrival at a goal watches the same field as an anchor alarm.
TEST_F(Alarms, WhatNavigationWatchedIsTheUsersAgainAfterwards) {
    Config->SetValorStr(TAlarmaCampo::kSection, "301", "1,1,55,0,0,1,anchor.wav,0,0");
    Config->TiempoReal.Activated_Alarms = "301,";
    TControlFlota& fleet = document->Flota();
    TBaliza anchor(document->Balizas().padre);
    anchor.Coord.SetDegrees(3.6, 39.6);
    fleet.MovilPropio()->Ini_Navegacion(anchor);
    const TAlarmaCampo& alarm = *fleet.Busca_Alarma(CAMPO_NavDistanceToDestination);
    EXPECT_TRUE(alarm.minimumOn && !alarm.maximumOn);
    fleet.MovilPropio()->Reset_Navegacion();
    EXPECT_TRUE(alarm.maximumOn && alarm.soundOn && !alarm.minimumOn);
    EXPECT_EQ(alarm.maximum, 55);
    EXPECT_EQ(alarm.command, TAlarmaCampo::kNoCommand);
}

}  // namespace
