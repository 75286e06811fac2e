#pragma once

class DString;
class IDC_VarnoGPS;
class TDatosGPSActual;
class TDatosMovilMovingMap;
class TElementoGPS;
class TVisor_VarnoGPS;

// The map view's share of live positions: it starts and stops the ports, and does what follows each fix.
//
// Fixes are also taken while a dialog is open, so nothing that follows a fix waits for the user: its boxes
// and commands are posted.

void ConnectMovingMap(TVisor_VarnoGPS& view);     // to its new document
void DisconnectMovingMap(TVisor_VarnoGPS& view);  // stops the ports, and saves the recordings

// ---- Ports
bool Inicia_Moving_Map(TVisor_VarnoGPS& view, int port, bool withoutRealTime);  // a switch; false: it failed
void Cierra_Moving_Map(TVisor_VarnoGPS& view, int port);
void Activa_Moving_Map(TVisor_VarnoGPS& view);  // the GPS on or off, with its panel
void Click_Command_MovingMap_Activar_GPS_2(TVisor_VarnoGPS& view);
void CloseLivePanels(TVisor_VarnoGPS& view);  // that have opened with live positions, once those have ended

// These show no box, and do nothing unless a receiver is set.
void StartMovingMap_Silent(TVisor_VarnoGPS& view, bool on = true);
void StartLivePositions(TVisor_VarnoGPS& view);  // ... with their panel, for what the user has asked for
void PostMessage_StopGPS(TVisor_VarnoGPS& view);
// Who needs the GPS's port for a while stops it, and starts it again if that answered true.
bool Cancela_Movingmap_Comm(TVisor_VarnoGPS& view, bool refresh = true);
void Reactiva_Movingmap_Comm(TVisor_VarnoGPS& view);

// ---- Mobiles
void SetSelectedMovile(TVisor_VarnoGPS& view, TDatosMovilMovingMap& mobile);  // the camera follows it
void Cierra_Movil(TVisor_VarnoGPS& view, TDatosMovilMovingMap* mobile);
bool Cierra_Movil(TVisor_VarnoGPS& view, const char* id);  // with its track; false: there is none

// ---- Fixes
void MsgTiempoReal(TVisor_VarnoGPS& view, unsigned code, unsigned port);  // kLiveMessage
bool Nuevo_Punto_Moving_Map(TVisor_VarnoGPS& view, TDatosMovilMovingMap* mobile, const TDatosGPSActual& fix,
                            bool process = true);
void LeeNuevoPunto_NMEA(TVisor_VarnoGPS& view, const DString& sentence);  // from elsewhere than a port
void Calculos_Nuevo_Punto_MovingMap(TVisor_VarnoGPS& view, TDatosMovilMovingMap& mobile);
bool ExtrapolatePosition(TVisor_VarnoGPS& view);  // between two fixes on a road; true: it goes on
void BeatMovingMap(TVisor_VarnoGPS& view);        // each second

// While positions come in, a map that is slow to paint is painted less often.
bool IsOkToRepaint(TVisor_VarnoGPS& view);
double Tiempo_Repintados_Recomendado(TVisor_VarnoGPS& view);  // seconds
bool Puedo_Repintar_Ahora(TVisor_VarnoGPS& view);

// For the developer: how far a new route is, the seconds until the view follows again, and the ports' state.
void PaintMovingMapState(TVisor_VarnoGPS& view, IDC_VarnoGPS& dc);

// ---- The document's life
void ForgetInMovingMap(TVisor_VarnoGPS& view, TElementoGPS* e);  // it goes, with all below it
// Before all is closed. False: it goes on. True: it does so, too, until StopMovingMap, as other questions
// follow.
bool AskToStopMovingMap(TVisor_VarnoGPS& view, bool leaving);
void StopMovingMap(TVisor_VarnoGPS& view);         // and saves the recordings
void StopMovingMapUnasked(TVisor_VarnoGPS& view);  // the session ends
void EmptyMovingMap(TVisor_VarnoGPS& view, bool closing);
