#pragma once

class TDatosMovilMovingMap;
class TElementoGPS;
class TRuta;
class TVisor_VarnoGPS;

// A computed road route knows the turns of its first legs only. The others get theirs as they are needed.

void DetailAhead(TVisor_VarnoGPS& view, const TDatosMovilMovingMap& mobile,
                 TRuta& route);                                    // and what is in sight
void Start_Thread_Detallado(TVisor_VarnoGPS& view, TRuta& route);  // details the rest of it in the background
void Stop_Thread_Detallado(TVisor_VarnoGPS& view);
// A file, a list and the tree need all turns of a road route, also of what hasn't been in sight. Does nothing
// with other elements.
void DetailWhole(TVisor_VarnoGPS& view, TElementoGPS& e);
