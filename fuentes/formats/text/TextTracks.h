#pragma once

#include "base/TStringNomFitx.h"

class TFicheroZKV;
class TMonitorProc;
class TVolGPS;

// The foreign text formats of tracks, in open files. Readers append points, and leave a note ("@...") in the
// error text when they pass over lines. Writers leave out points without a position.

// ---- OziTracks.cpp
bool Lee_OZI(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor, bool headerOnly);
bool Guarda_PLT(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor);

// ---- SentenceLogs.cpp
bool Lee_LOG_Magellan(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor);
bool Guarda_LOG_Magellan(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor);
bool Lee_NMEA(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor);
bool Guarda_NMEA(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor);  // a fix a second
bool IsSentenceLog(const TStringNomFitx& name);  // by its first lines, for names that don't tell
bool Lee_APRS(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor);

// ---- SensorLogs.cpp: values over time, without positions
bool Lee_CMP(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor);
bool Lee_Pulso_HRM(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor);
bool Lee_Pulso_CSV(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor);

// ---- OutlineExports.cpp: only the positions
bool Guarda_JSON(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor);
bool Guarda_BORDER(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor);
