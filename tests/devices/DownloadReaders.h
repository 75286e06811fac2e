/*
 * Runs the decoders that downloads use over given bytes and drops what they read, so that only
 * errors show. A sentence is tried with every reader, whatever its kind, and refusals are caught
 * here. For a packet they pass on to the caller.
 */
#pragma once
#include <functional>

#include "devices/TEventoGPSMonitor.h"
#include "devices/mlr/TPaqueteMLR.h"
#include "devices/ports/TPuertoCom.h"
#include "formats/sentences/TComandaNMEA.h"
#include "formats/sentences/TErrorPr.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

// What downloads read, for tests that hand them damaged forms of it.

inline void ReadDownloadedSentence(const std::string& line) {
    TBaliza waypoint;
    TPuntVol point;
    TBalizas places;
    TRuta route;
    TComandaNMEA sentence;
    int total = 0, index = 0;
    const std::function<void()> readers[] = {
        [&] { sentence.Lee_Baliza_Mag(waypoint); },
        [&] { sentence.Lee_Baliza_MLR(waypoint); },
        [&] { sentence.Lee_Baliza_Galileo(waypoint); },
        [&] { sentence.Lee_Punt_Track_Mag(point); },
        [&] { sentence.Lee_Punt_Track_MLR(point, index); },
        [&] { sentence.Lee_Ruta_Mag(route, places, total, index, true); },
        [&] { sentence.Lee_Ruta_MLR(route, places, total, index); }};
    for (const auto& read : readers) {
        try {
            // The line is parsed anew for each reader, because the one before may have used up its
            // fields.
            if (TErrorPr problem; sentence.Lee(line.c_str(), problem)) read();
        } catch (const TErrorPr&) {
        }
    }
}

inline void ReadMlrPacket(TPuertoCom& port, TEventoGPSMonitor& monitor) {
    TPaqueteMLR packet;
    packet.Lee(port, monitor, true);
    TPuntVol point;
    TBaliza waypoint;
    // Each record is read both as a track point and as a waypoint, though it can be only one.
    for (const TDatoMLR& record : packet.records)
        record.Lee_Punto_Track(point, false), record.Lee_Baliza(waypoint);
}
