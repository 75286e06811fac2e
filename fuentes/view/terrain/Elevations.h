#pragma once

class TVisor_VarnoGPS;
struct TPuntoCoord;
struct TRectCoord;
struct TRectCoordi;

// Elevation models are opened from the map index when something needs heights.

// True: a model covers the place, or one was opened for it. `automatic`: the user is told and asked nothing,
// and models that he has closed before stay closed.
bool Carga_Mejor_DEM_Aqui(TVisor_VarnoGPS& view, const TPuntoCoord& place, bool automatic);
// any open one serves
bool Carga_Mejor_DEM_Aqui(TVisor_VarnoGPS& view, const TRectCoord& area, bool automatic);
bool Carga_Mejor_DEM_Aqui_I(TVisor_VarnoGPS& view);  // before editing: for the middle of the view, if wanted
// even if covered
bool OpenBestIndexedModel(TVisor_VarnoGPS& view, const TPuntoCoord& place, bool automatic);
void Carga_DEM_Para_Altura_Suelo_Track(TVisor_VarnoGPS& view);  // for the first track

bool IsReal3DPosible(TVisor_VarnoGPS& view);  // it may open a model

void FixDemHolesRect(TVisor_VarnoGPS& view, const TRectCoordi& area);  // of all open models
