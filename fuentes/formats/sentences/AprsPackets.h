#pragma once

class TDatosGPSActual;
class TErrorPr;
struct TConfigPuerto;

// Decodes one APRS packet, "STATION>DESTINATION,PATH:information": a plain, time-stamped, compressed or Mic-E
// position, an object, or an NMEA sentence. The fix gets the station, the position and the present time.
//
// False: it holds no position; with an error when its NMEA sentence is malformed.
bool Lee_Posicion_ID(const char* packet, TDatosGPSActual& fix, const TConfigPuerto& port, TErrorPr& error);
