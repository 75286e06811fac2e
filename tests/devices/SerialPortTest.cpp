/*
 * Runs the serial port class against a pseudo-terminal, from opening through large writes and
 * binary reads to an unplugged cable and a closed port.
 */
#include <thread>

#include "devices/ports/TRscombase.h"
#include "support/PseudoTerminal.h"
#include "support/WithSettings.h"

using SerialPort = WithSettings;

TEST_F(SerialPort, CarriesAllBytesBothWays) {
    PseudoTerminal cable;
    setenv("VARNOGPS_PORTS", cable.Path().c_str(), 1);
    TRscombase port;
    ASSERT_TRUE(port.Init(0, 38400, true));
    EXPECT_EQ(cable.Baud(), 38400);
    EXPECT_THROW(port.Init(0, 38400, false), TXErrorRScom);

    // Far more than a terminal buffers, so the other end must read while transmit is writing; line
    // feeds would reveal a translation of newlines.
    const std::string many(200'000, '\n');
    std::jthread device([&] { EXPECT_EQ(cable.Read(many.size()), many); });
    EXPECT_TRUE(port.transmit(many.c_str()));
    device.join();

    DString reply;
    EXPECT_EQ(port.recibe(10, reply), 0);
    cable.Write(std::string("a\0\r\3", 4));
    ASSERT_EQ(port.recibe(300, reply, 6), 4);
    EXPECT_EQ(std::string(reply.c_str(), 4), std::string("a\0\r\3", 4));

    cable.Unplug();
    EXPECT_EQ(port.recibe(60'000, reply), 0);
    EXPECT_FALSE(port.transmit("x", -1, false));
    port.Cierra();
    EXPECT_THROW(port.recibe(10, reply), TXErrorRScom);
    EXPECT_FALSE(Puerto_Disponible(0));
}
