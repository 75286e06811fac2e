// A million NMEA sentences beside gpsdecode, and what the program adds to the time that a line needs. A
// pseudo-terminal carries bytes in no time.
#include <benchmark/benchmark.h>

#include "devices/TListaProtocolos.h"
#include "devices/nmea/NmeaStream.h"
#include "devices/standins/StandIn.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "support/TestFolder.h"
#include "tracks/TVolGPS.h"

namespace {

constexpr int kSentences = 1'000'000, kSentencesASecond = 4;

// The first call writes 250,000 seconds of four sentences. The count is fixed before the loop,
// while the log is still empty; on later calls it is 0 and the text is returned as it is.
const std::string& Log() {
    static std::string log;
    for (int i = 0, count = log.empty() ? kSentences / kSentencesASecond : 0; i < count; i++)
        log += NmeaSecond(i);
    return log;
}

void Sentences(benchmark::State& state) {
    // One pass reads the stream to its end and it isn't rewound, which is why the benchmark has a
    // single iteration.
    std::istringstream in(Log());
    for (auto _ : state) {
        // The stream and the fix live through the whole log, so what one sentence leaves in them
        // is there for the next.
        NmeaStream stream;
        TDatosGPSActual fix;
        const TConfigPuerto port;
        TErrorPr error;
        int fixes = 0;
        for (std::string line; std::getline(in, line);)
            fixes += stream.Trata_Sentencia_NMEA(line.c_str(), fix, port, error);
        state.counters["fixes"] = fixes;
    }
}
BENCHMARK(Sentences)->Iterations(1)->Unit(benchmark::kMillisecond);

void SentencesByGpsd(benchmark::State& state) {
    const TestFolder folder;
    // The log is written to its file before the clock starts; the start of gpsdecode counts.
    const std::string command = std::string("gpsdecode > /dev/null < ") + folder.Set("log", Log()).c_str();
    for (auto _ : state)
        if (std::system(command.c_str())) state.SkipWithError("gpsdecode failed");
}
BENCHMARK(SentencesByGpsd)->Iterations(1)->Unit(benchmark::kMillisecond);

struct Connection {
    Connection(const std::string& path, const char* name, bool handshake) {
        // The 1 replaces the path left by an earlier connection, and this comes before the
        // connection is made.
        setenv("VARNOGPS_PORTS", path.c_str(), 1);
        settings.protocolName = name;
        LProtocolos->ConectaL(monitor, version, ORDER_None, 0, port, handshake, error, &settings);
    }
    bool Poll() {
        return LProtocolos->Of(settings).Pregunta_Datos_Actual(fixes, port, false, error, monitor);
    }

    TConfigPuerto settings;
    // The same monitor serves the connection and each Poll, so setting Cancelado on it from
    // another thread reaches a Poll under way.
    TEventoGPSMonitor monitor;
    TDatosVersionGPS version;
    TPuertoCom port;
    TErrorPr error;
    TVecDatosGPSActual fixes;
};

void LastByteToFix(benchmark::State& state) {
    PseudoTerminal cable;
    Connection live(cable.Path(), "NMEA", false);
    // The first sentence of the second, with its line break: find gives the break's place, and the
    // 1 keeps it in.
    const std::string sentence = NmeaSecond(0).substr(0, NmeaSecond(0).find('\n') + 1);
    // The bytes are written before the poll starts, so the time is that of the program and not of
    // a wait for data.
    for (auto _ : state)
        if (!cable.Write(sentence) || !live.Poll()) state.SkipWithError("no fix");
}
BENCHMARK(LastByteToFix)->Iterations(1000)->UseRealTime()->Unit(benchmark::kMillisecond);

// Cancelled after 10 ms.
void CancelOfASilentLine(benchmark::State& state) {
    PseudoTerminal cable;
    Connection live(cable.Path(), "NMEA", false);
    for (auto _ : state) {
        // The thread is joined when it goes out of scope at the end of the pass, so it never
        // touches the monitor after the connection is gone.
        const std::jthread user([&] { Line::Rest(10), live.monitor.Cancelado = true; });
        live.Poll();
    }
}
BENCHMARK(CancelOfASilentLine)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

// On the line they take 28 s, and the pauses 5 s more.
void AThousandGarminPoints(benchmark::State& state) {
    StandIn<Garmin> unit({.stored = {{6, std::vector<Garmin::Packet>(1000, {34, std::string(13, '\1')})}}});
    Connection link(unit.Path(), "Garmin", true);
    VectorP<TVolGPS> tracks;
    tracks.Anyade(new TVolGPS);
    for (auto _ : state)
        LProtocolos->Of(link.settings).Bajar_Track(link.monitor, tracks, link.port, true, TRACK_All);
}
BENCHMARK(AThousandGarminPoints)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
