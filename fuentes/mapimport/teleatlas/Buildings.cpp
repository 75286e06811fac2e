/*
 * Walls and outlines are matched by edges with exactly equal coordinates, so both maps must place
 * shared corners alike. The walls are copied to a new map and sorted, PassHeights writes the
 * heights into the copies, and the outlines then follow as roofs. The source maps are read but not
 * changed.
 */
#include "mapimport/teleatlas/Buildings.h"

#include "mapimport/TMapImport.h"
#include "maps/element/TMapa.h"
#include "vectormaps/TMapaVectorial.h"

namespace {

using Edge = std::array<int, 4>;

Edge EdgeOf(const TPuntoCoord& from, const TPuntoCoord& to) { return {from.lon, from.lat, to.lon, to.lat}; }

// -> how many walls got heights
int PassHeights(const TCjtoPolilineasCoords& outlines, TCjtoPolilineasCoords& walls, TMonitorProc& monitor) {
    // A wall is known by its first two points alone. If two walls share that edge, the first in
    // the list gets the heights. The pointers hold because no wall is added or moved while this
    // map is in use.
    std::map<Edge, TPolilineaCoords*> byFirstEdge;
    for (TPolilineaCoords& wall : walls.lineas)
        if (wall.puntos.Numero() > 1) byFirstEdge.try_emplace(EdgeOf(wall.puntos[0], wall.puntos[1]), &wall);
    int changed = 0;
    monitor.Start(outlines.Numero());
    for (const TPolilineaCoords& outline : outlines.lineas) {
        // An outline without attributes passes on the default heights, which replace the wall's
        // own and still count as a change.
        const TAttrLines heights = outline.attr_lines ? *outline.attr_lines : TAttrLines();
        for (int i = 1; i < outline.puntos.Numero(); i++) {
            // Walls may be drawn against the direction of the outline: a wall from (0,0) to (5,0)
            // is found for the edge from (5,0) to (0,0) at the second try.
            auto wall = byFirstEdge.find(EdgeOf(outline.puntos[i - 1], outline.puntos[i]));
            if (wall == byFirstEdge.end())
                wall = byFirstEdge.find(EdgeOf(outline.puntos[i], outline.puntos[i - 1]));
            if (wall == byFirstEdge.end()) continue;
            TAttrLines& own = wall->second->Act_AttrLines();
            own.altura = heights.altura, own.altura_techo = heights.altura_techo;
            changed++;
        }
        Advance(monitor);
    }
    return changed;
}

}  // namespace

void Crea_Mapa_Edificios_Teleatlas(const TStringNomFitx& jobFile, TMonitorProc& monitor) {
    const TDiccionarioZKV keys = ReadKeys(jobFile);
    const auto read = [&](TMapa& map, const char* key, const char* failure) {
        if (!keys[key].strlen()) FailMissingKey(jobFile, key);
        const TStringNomFitx file = Inside(jobFile.npath(), keys[key]);
        Require(map.LeeTot(file, &monitor) && map.GetMapaVectorialEd(), monitor, DString(failure) << file);
        return file;
    };
    TMapa outlineMap, wallMap;
    read(outlineMap, "src_dbf_1", "Error en mapa_3dbf ");
    // The walls are read within this line, after the outlines, and lend the new map their file
    // name.
    const TStringNomFitx target = WithExtension(read(wallMap, "src_dfc_1", "Error en mapa_3dfc "), "mpv");

    // In a map of their own: that of a shapefile would save each change at once.
    TMapa buildings;
    DString error;
    Require(
        buildings.Crea_Mapa_Vectorial(target.nom_fitx_ext(), error, nullptr, &FeaturesOf(wallMap).proyeccion),
        monitor, error);
    TCjtoPolilineasCoords& faces = FeaturesOf(buildings);
    faces.Append(FeaturesOf(wallMap));
    for (TPolilineaCoords& wall : faces.lineas)
        if (wall.nombre.strlen()) wall.nombre.Texto() << "||(0,0)|(1,0)|(1,1)|(0,1)";
    // This order also decides which of two walls with the same first edge gets the heights.
    faces.Reordena_Poligonos(faces.ByLatitude);
    // Without a match the job ends here, with no error and no file written.
    if (!PassHeights(FeaturesOf(outlineMap), faces, monitor)) return;

    for (const TPolilineaCoords& outline : FeaturesOf(outlineMap).lineas) {
        TPolilineaCoords& roof = faces.NewFeature();
        roof.CopyExactly(outline);
        // A roof is flat at the top of its building: an outline from 0 to 12 becomes a face with
        // both heights at 12.
        if (roof.attr_lines) roof.attr_lines->altura = roof.attr_lines->altura_techo;
    }
    // Comes after the last roof, so that the roofs are counted in.
    buildings.vectorMap->Crea_Rects(nullptr);
    Require(buildings.vectorMap->GravateComo(target, error, &monitor, nullptr), monitor, error);
}
