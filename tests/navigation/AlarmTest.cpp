#include "../document/WithDocument.h"
#include "commands/Commands.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "navigation/fleet/TAlarmaCampo.h"
#include "navigation/fleet/TControlFlota.h"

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

}  // namespace
