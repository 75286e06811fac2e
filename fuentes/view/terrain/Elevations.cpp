/*
 * Gets an elevation model opened from the map index when ground heights are needed and the open
 * models don't serve. The loaders ask the open models first, and turn to the index only for
 * uncovered ground; for an area the search is made at its centre. The functions for editing, for
 * the first track and for the 3D test choose the place and the `automatic` flag, and some add a
 * setting and a non-empty view as conditions. That flag reaches both the index search and the way
 * the file is opened.
 */
#include "view/terrain/Elevations.h"

#include "canvas/IDC_VarnoGPS.h"
#include "dem3d/relief/TRelieves.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "mapindex/index/TDemIndex.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "view/TVisor_VarnoGPS.h"

// One that can't be opened leaves the index, so that it isn't tried again.
bool OpenBestIndexedModel(TVisor_VarnoGPS& view, const TPuntoCoord& place, bool automatic) {
    TIndiceMapas& index = *view.Datos().Mapas().mapIndex;
    const int best = index.Busca_Mejor_DEM(place, automatic);
    if (best < 0) return false;
    const TStringNomFitx file = index.Model(best).nombre;
    // A model that is open already counts as success, which matters to callers that come here
    // without asking about coverage.
    if (view.Datos().Relieves().Busca_Relieve(file)) return true;
    TElementoGPS* const opened =
        automatic ? view.Abre_Archivo_noThread(file, nullptr, "/automaps") : view.Abre_Archivo(file);
    if (!opened) index.Elimina_Chart(file);
    // The cast gives null for a failed opening as well as for another kind of element, so neither
    // is touched.
    if (auto* relief = dynamic_cast<TRelieve*>(opened)) relief->openedAutomatically = automatic;
    return opened;
}

bool Carga_Mejor_DEM_Aqui(TVisor_VarnoGPS& view, const TPuntoCoord& place, bool automatic) {
    return view.Datos().Relieves().Punto_Cubierto(place) || OpenBestIndexedModel(view, place, automatic);
}

bool Carga_Mejor_DEM_Aqui(TVisor_VarnoGPS& view, const TRectCoord& area, bool automatic) {
    // An area that was never filled has no meaningful centre, so it opens nothing.
    return view.Datos().Relieves().Rect_Cubierto(area) ||
           (area.filled && OpenBestIndexedModel(view, area.Centro(), automatic));
}

bool Carga_Mejor_DEM_Aqui_I(TVisor_VarnoGPS& view) {
    return Config->DEM.Autorelieves_Editando && !view.Visor2DVacio() &&
           Carga_Mejor_DEM_Aqui(view, view.idc.GetCoordCenter(), true);
}

void Carga_DEM_Para_Altura_Suelo_Track(TVisor_VarnoGPS& view) {
    TElementoGPS* const first = view.Datos().Tracks().ElemN(0);
    if (TRectCoord extent; first && first->Incre_Extremos(extent)) Carga_Mejor_DEM_Aqui(view, extent, false);
}

bool IsReal3DPosible(TVisor_VarnoGPS& view) {
    return view.Datos().HayElementos3DReal() ||
           (Config->_3D.Autoload_3D_Map && !view.Visor2DVacio() &&
            Carga_Mejor_DEM_Aqui(view, view.idc.GetCoordCenter(), false));
}
