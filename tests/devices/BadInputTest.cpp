// Every decoder survives damaged forms of what its device sends.
#include "devices/DownloadReaders.h"
#include "devices/WithReceivers.h"
#include "devices/garmin/GarminLink.h"
#include "devices/garmin/TObjetoGarmin.h"
#include "support/Mutations.h"

namespace {

using namespace std::string_literals;

// Passing here means coming through: results aren't compared. Feed is for decoders that read from
// a port, and the tests of plain records, sentences or files call ForEachMutation themselves.
class BadInput : public WithReceivers {
protected:
    // The bytes come, and then the cable is pulled: nothing waits for a time-out.
    static void Feed(const std::string& valid, const std::function<void(Live&)>& read) {
        // Each mutation gets a fresh terminal and connection, so no state is left over from the
        // one before. A failed ASSERT in the lambda leaves only that mutation, not the loop.
        ForEachMutation(valid, 100, [&](const std::string& bytes) {
            PseudoTerminal cable;
            setenv("VARNOGPS_PORTS", cable.Path().c_str(), 1);
            Live live;
            ASSERT_TRUE(live.port.ConectaM(4800, 0, -1, live.error, TConfigPuerto()) && cable.Write(bytes));
            // Pulling the cable too early could lose bytes on their way, so it waits until they
            // are there.
            live.port.Await(bytes.size(), 1000);
            cable.Unplug();
            try {
                // A TErrorPr spoils one message, and the next read goes on behind it. A
                // TXErrorRScom means that the line is dead and ends the reading. The count of
                // bytes is the upper limit, so a decoder that returns without taking anything
                // can't loop for ever.
                for (size_t i = 0; i < bytes.size(); i++) {
                    try {
                        read(live);
                    } catch (const TErrorPr&) {
                    }
                }
            } catch (const TXErrorRScom&) {
            }
        });
    }
};

TEST_F(BadInput, OfLivePositions) {
    const std::pair<const char*, std::string> cases[] = {
        {"NMEA",
         NmeaSecond(1) + Sentence("GPGSA,A,3,04,05,,09,12,,,24,,,,,2.5,1.3,2.1") + Sentence("SDDBT,10,M,,")},
        {"Sirf", SirfSecond(1) + SirfPacket("\4" + std::string(187, '\2')) + SirfSecond(2)},
        {"APRS",
         "N0CALL>APRS:=/5L!!<*e7>7P[\r\nN0CALL>S32U6T:`(_fn\"Oj/\r\nN0CALL>APRS:!4903.50N/"
         "07201.75W-Test\r\n"}};
    // Otherwise most damaged sentences would fail at their checksum, and their fields would never
    // be parsed.
    Config->TiempoReal.Use_Checksum_NMEA = false;
    for (const auto& [protocol, bytes] : cases) {
        // No path is given, since Feed names the port of its own terminal for each mutation.
        Plug("", protocol);
        Feed(bytes, [](Live& live) { live.Poll(); });
    }
}

TEST_F(BadInput, OfGarminsFramesAndRecords) {
    using namespace garmin;
    // The second payload holds 0x10 and 0x03, the bytes that close a frame on Garmin's serial
    // link, so the handling of escaped bytes is damaged as well.
    Feed(Garmin::Frame({51, Garmin::Pvt(1)}) + Garmin::Frame({16, "\x10\x03"}),
         [](Live& live) { RecibeTh(live.port); });
    // One run of bytes is read as every record type in the list, whether it fits or not. The A's
    // and the final zero give the text fields something to find. A TErrorPr is a proper refusal,
    // and anything else thrown would fail the test.
    const auto survives = []<class Element>(std::initializer_list<int> numbers, Element&& element) {
        ForEachMutation(Garmin::Pvt(1) + std::string(70, 'A') + '\0', 100, [&](const std::string& bytes) {
            for (const int number : numbers) {
                try {
                    TObjetoGarmin{number, bytes} >> element;
                } catch (const TErrorPr&) {
                }
            }
        });
    };
    survives({D100, D103, D104, D107, D108, D109, D110, D150, D155}, TBaliza());
    survives({D300, D301, D302, D303, D304}, TPuntVol());
    survives({D310, D311}, TVolGPS());
    survives({D201, D202}, TRuta());
    survives({D600}, TTempsUTC());
    survives({D800, kSatelliteList}, TDatosGPSActual());
}

TEST_F(BadInput, OfTheSentencesOfDownloads) {
    for (const char* valid : {"$PMGNTRK,4100.000,N,00200.000,E,100,M,120000.00,A,,010623",
                              "$GPWPL,4100.000,N,00200.000,E,TR0001FA 000110 120010 010623",
                              "$PMGNRTE,1,1,c,3,HOME,LAKE,PEAK,HOME,LAKE"})
        ForEachMutation(valid, 100, ReadDownloadedSentence);
}

TEST_F(BadInput, OfMlrsPackets) {
    // Three packets, of which the middle one carries 40 bytes of data. The s suffix matters,
    // because the literal holds a zero byte that would end a plain C string.
    Feed("\x8B\1T\1DEBUTsums\x8B\2T\1\0\2"s + std::string(40, '\x91') + "\x8B\3T\1FIN",
         [](Live& live) { ReadMlrPacket(live.port, live.monitor); });
}

TEST_F(BadInput, OfAircotecsFlights) {
    // The code comes from the program's own table, so the undamaged text names a datum that it
    // knows.
    const std::string datum = DString().Dsprintf("%02X", Datums->See(0).codigo).c_str();
    const std::pair<const char*, std::string> cases[] = {
        {"Aircotec TOP Navigator TNCOM",
         "@tn..04D212..0723060112001210" + datum + std::string(46, '1') +
             "\r\n03C0F0FFD12007D00F5080..0C8..2\r\n123045145A....\r\n@EOF\r\n"},
        {"Aircotec XC Trainer MXP", "@xc1.204D2..230601120000" + datum +
                                        "0002..\r\n....03C0F0FFD12007D0..\r\n" +
                                        "....0010..0F03C0FF448007D0\r\n"}};
    for (const auto& [protocol, bytes] : cases) {
        Plug("", protocol);
        Feed(bytes, [](Live& live) {
            VectorP<TVolGPS> list;
            // The list is new at each read and starts with one empty track for the download to
            // fill.
            list.Anyade(new TVolGPS);
            LProtocolos->Actual()->Bajar_Track(live.monitor, list, live.port, true, TRACK_All);
        });
    }
}

TEST_F(BadInput, OfADisksDescription) {
    Plug("", "Garmin", PORT_USB);
    ForEachMutation(
        "<Device><MassStorageMode><DataType><Name>GPSData</Name><File><Location><Path>a/b</"
        "Path><FileExtension>"
        "GPX</FileExtension></Location><TransferDirection>InputOutput</TransferDirection></File></DataType>"
        "</MassStorageMode></Device>",
        50, [&](const std::string& bytes) {
            // A disk has no line to feed. The damaged description is put where the device keeps
            // it, and GetTracks has to find and read it there.
            PutFile(volumes / "G/Garmin/GarminDevice.xml", bytes);
            GetTracks();
        });
}

}  // namespace
