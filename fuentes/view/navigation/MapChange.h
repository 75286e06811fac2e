#pragma once

class TDatosMovilMovingMap;
class TGeoCode;
class TVisor_VarnoGPS;
struct TPuntoCoord;

// Opens the indexed map that suits a place, and puts it in front. True: another map is in front now. A map
// that can't be opened leaves the index.

// `mode`: a BestMapMode. On the roads an `address` that lies on an open map keeps that one.
bool Cambio_de_Plano(TVisor_VarnoGPS& view, const TPuntoCoord& place, bool automatic, int mode,
                     const TGeoCode* address = nullptr);
bool Cambio_de_Plano2(TVisor_VarnoGPS& view, const TPuntoCoord& corner, const TPuntoCoord& opposite);

// After a fix: also the elevation model, as far as the settings ask for them.
void Moving_Map_Cambio_de_Plano(TVisor_VarnoGPS& view, const TPuntoCoord& place,
                                TDatosMovilMovingMap& mobile);
