/*
 * Writes a fast map from one in memory, in whole attempts. Crea_Vectorial_Fast settles the extent,
 * the projection and the levels; each attempt then creates the file, adds the features one by one
 * and closes it. If closing tells of a level that overflowed, the grid of that level is doubled
 * each way and all is written again.
 */
#include "vectormaps/writer/Conversion.h"

#include <filesystem>

#include "base/TMonitorProc.h"
#include "base/TRegistroUsuario.h"
#include "files/translations/TIdiomaDef.h"
#include "mapimport/TMapStats.h"
#include "vectormaps/writer/TMapaVectorialFastCreator.h"
#include "vectormaps/zones/TZonaMapa.h"

namespace {

constexpr float kMarginMetres = 10;  // the corners of cells are rounded
constexpr int kMostRefinements = 12;

// The least `zoom_dist` among the layers that reach kLeastBaseScale, or -1 when none does.
double FinestLayerScale(const TCapasPolilineas& layers) {
    double finest = -1;
    layers.ForEachLayer([&](const TCapaPolilineas& layer) {
        if (layer.zoom_dist >= TParamsCreateVect::kLeastBaseScale && (finest < 0 || layer.zoom_dist < finest))
            finest = layer.zoom_dist;
    });
    return finest;
}

bool AddFeatures(TMapaVectorialFastCreator& creator, const TCjtoPolilineasCoords& features, DString& error,
                 TMonitorProc* monitor) {
    TMonitorProc::Start(monitor, features.Numero());
    // "Making Level 0 (polygons) "
    if (monitor) monitor->Process = PtrIdiomaDef->DudazUZI[24294];
    // Ends at the first feature that is refused, or as soon as the monitor's answer is to stop; a
    // cancel adds no text to `error`.
    for (int i = 0; i < features.Numero(); i++)
        if (!creator.Anyade_Poly_a_MPVF(features, features[i], i, {}, error) ||
            (monitor && !monitor->Incre()))
            return false;
    // "Closing..."
    if (monitor) monitor->Process = PtrIdiomaDef->DudazUZI[24295];
    return true;
}

// For the map's makers: what takes how much room, in "Quality" beside the map. A map without it is complete.
void SaveStatistics(const TMapStats& stats, const TStringNomFitx& target) {
    TStringNomFitx report = target.npath();
    report << "/Quality";
    // Taken so that create_directories reports a failure here and doesn't throw. A report whose
    // file can't be opened is left out, and the conversion still counts as done.
    std::error_code failure;
    std::filesystem::create_directories(report.c_str(), failure);
    report << (DString(target.nom_fitx_sinext()) << ".xml");
    if (TFicheroZKV file; file.Abre(report, file.MF_Write | file.MF_Text)) stats.ToXML(file, false);
}

}  // namespace

bool Crea_Vectorial_Fast(TZonaMapa& source, const TStringNomFitx& target, const TProyeccion& wanted,
                         TParamsCreateVect params, TRectCoord part, DString& error, TMonitorProc* monitor) {
    const TCjtoPolilineasCoords& features = source.features;
    const bool whole = !part.filled;  // a network can't be cut
    if (whole && source.Incre_Extremos(part)) {
        double west, south, east, north;
        part.Exporta_LatLon84(west, south, east, north);
        // Metres into degrees of latitude: 10 m are about 0.00009. The limits below keep the
        // widened extent within the globe.
        const double margin = kMarginMetres / 111320;
        part.Importa_LatLon84(std::max(west - margin, -180.0), std::max(south - margin, -90.0),
                              std::min(east + margin, 180.0), std::min(north + margin, 90.0));
    }
    if (source.EsVacia() || !part.filled) {
        error = PtrIdiomaDef->Mapas[21402];  // "The map is empty, or has no extent..."
        return false;
    }
    TProyeccion projection = wanted;
    if (projection.Es_NULL()) projection.Set_Proyeccion(PROY_LatLon);
    // Levels that the caller gave are used as they are.
    if (params.levels.empty())
        params.CalculaParams(source.nombre, part, source.Numero_Puntos(0), FinestLayerScale(features.capas),
                             features.niveles);
    if (!params.iconFile.strlen()) params.iconFile = source.GetPathIcons();
    if (!params.description.strlen()) params.description = source.description;

    // Each round has a new creator, since a changed grid divides all the features anew. Counting
    // from 0 to kMostRefinements, there are 13 attempts at most.
    for (int refinements = 0;; refinements++) {
        TMapaVectorialFastCreator creator;
        TMapStats stats("Map", true);
        if (EsModoProto()) creator.stats = &stats;
        creator.layers = features.capas;
        creator.layers.Reset_num_entidades();
        // Left out for a part of the map, like the networks.
        creator.addressIndex = whole ? source.addressIndex.get() : nullptr;
        creator.networks = whole ? source.GetRedesMapa() : nullptr;
        creator.nominalScale = source.Escala_Mpix();
        if (!creator.Crea(target, part, projection, error, params) ||
            !AddFeatures(creator, features, error, monitor))
            return false;
        if (creator.Cierra(monitor, error)) {
            stats.Stop();
            if (EsModoProto()) SaveStatistics(stats, target);
            return true;
        }
        // Another round is for an overflow in computed levels; any other failure goes to the
        // caller with its text.
        if (creator.overflowedLevel < 0 || !params.computed || refinements == kMostRefinements) return false;
        TParamsCreateVectLevel& level = params.levels[creator.overflowedLevel];
        // A level of 8 by 8 becomes 16 by 16, four times as many; the other levels stay.
        level.across *= 2, level.down *= 2;
        // Otherwise a later success would leave the text of this round behind.
        error = "";
    }
}
