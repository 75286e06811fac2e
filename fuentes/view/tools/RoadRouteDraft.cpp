#include "view/tools/RoadRouteDraft.h"

#include "routing/search/TDadesCamiCurt.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/navigation/RoadRequests.h"
#include "waypoints/routes/TRuta.h"

// Without a way it keeps its start, and waits for another destination.
void RoadRouteDraft::WaypointAdded(TElementoGPS& edited) {
    if (&edited != route || edited.Numero() < 2) return;
    auto& draft = static_cast<TRuta&>(edited);
    TRuta found;
    SetRoadRouteStyle(found);
    TDadesCamiCurt request;
    request.Punto_Inicio = draft[0].Coord, request.Punto_Fin = draft[draft.Numero() - 1].Coord;
    request.Puntos_Detalle = 0;
    request.Ruta = &found;
    const bool arrived = BuscaTramoVectorial_Thr(view_, request);
    if (!route) return;
    view_.SetObjetoSeleccionado(&draft, arrived ? -1 : 0, true);
    if (arrived) {
        route = {};
        view_.Aborta2();
        draft.Swap(found);
        draft.color = found.color, draft.width = found.width, draft.widthMetres = found.widthMetres;
    } else {
        draft.Elimina_Baliza(draft.Numero() - 1);
    }
    draft.TeModifique();
    view_.Modificado_Objetos(false, &draft);
    view_.Muestra_Lista(&draft);
}
