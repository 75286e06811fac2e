/*
 * Gives tests a set of features, a view on it and short ways to build, find, change and read
 * features. Tests speak in whole metres from an origin; At turns these into geographic coordinates
 * through the UTM projection, and SpotOf and Pixel lead back to metres or on to the screen. Line
 * and Polygon put features into the shared set, which the view then paints and Pick searches.
 */
#pragma once
#include <gmock/gmock.h>

#include "base/TMonitorProc.h"
#include "canvas/IDC_VarnoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "settings/TConfig.h"
#include "support/Output.h"
#include "support/TestFolder.h"
#include "support/WithProjections.h"

using testing::ElementsAre;

// Whole metres east and north of a place on the central meridian of UTM 31N.
using Spot = std::pair<int, int>;
using Spots = std::vector<Spot>;

inline Spots Square(int west, int south, int side) {  // clockwise, closed
    return {{west, south},
            {west, south + side},
            {west + side, south + side},
            {west + side, south},
            {west, south}};
}

// A set, and a view of 800 x 600 pixels on it with the origin in its middle.
class WithFeatures : public WithProjections {
protected:
    // 500000 is the easting that UTM gives its central meridian, so east 0 lies exactly on it.
    static constexpr double kEast = 500000, kNorth = 4540000;

    WithFeatures() {
        set.proyeccion = utm;
        view.width = 800, view.height = 600;
        view.Set_Proyeccion(utm);
        view.Posiciona_Centro_y_Escala(At(0, 0), 1);
    }
    ~WithFeatures() override {
        view.Cerrar();
        // The new settings are in place before the old ones are deleted, so Config never points to
        // freed memory, and what a test changed doesn't reach the next one.
        delete std::exchange(Config, new TConfig);
    }

    TPuntoCoord At(double east, double north) const {
        TPuntoCoord p;
        utm.Proyeccion_a_Coords(vector2D(kEast + east, kNorth + north), p, -1);
        return p;
    }
    Spot SpotOf(const TPuntoCoord& p) const {
        vector2D v;
        utm.Coords_a_Proyeccion(p, v, -1);
        // Rounded, not cut off: 99.9999 after the way there and back must be 100 again.
        return {int(std::lround(v.x - kEast)), int(std::lround(v.y - kNorth))};
    }
    Spots SpotsOf(const TPolilineaCoords& feature) const {
        Spots spots;
        for (const TPuntoCoord& p : feature.Vertices()) spots.push_back(SpotOf(p));
        return spots;
    }
    TPointIG Pixel(double east, double north) const {
        vector2D pixel;
        view.cvar(At(east, north), pixel);
        return {int(std::lround(pixel.x)), int(std::lround(pixel.y))};
    }

    TPolilineaCoords& Line(const Spots& spots, int layer = 1, const char* name = "") {
        // The set keeps this very object, so the reference stays good for later changes and for
        // finding the feature by address. Only the layer's id is set here, not the pointer to the
        // layer.
        auto* line = new TPolilineaCoords;
        for (const auto& [east, north] : spots) line->AddVertex(At(east, north));
        line->capa_id = layer;
        line->nombre = name;
        set.Anyade(*line);
        return *line;
    }
    TPolilineaCoords& Polygon(const std::vector<Spots>& rings, int layer = 1) {
        TPolilineaCoords& polygon = Line({}, layer);
        polygon.tipo = POLIL__POLIGONO;
        for (const Spots& ring : rings) {
            for (const auto& [east, north] : ring) polygon.AddVertex(At(east, north));
            // With several rings each is ended after its vertices, which records where it stops. A
            // single ring needs no such counts.
            if (rings.size() > 1) polygon.PolyCounts_NewIsland();
        }
        // The vertices were added after the feature had joined the set, so it has to be told that
        // they changed.
        polygon.VerticesChanged();
        polygon.UseProjection(plane);
        return polygon;
    }
    static std::vector<int> Rings(const TPolilineaCoords& feature) {
        std::vector<int> counts;
        feature.ForEachRing([&](int, int count) { counts.push_back(count); });
        return counts;
    }
    std::vector<std::string> Names() const {
        std::vector<std::string> names;
        for (const TPolilineaCoords& feature : set.lineas) names.emplace_back(feature.nombre.View());
        return names;
    }
    // Returns the index of the feature found in the set, or -1 if there is none there.
    int Pick(double east, double north, float scale = 1, bool inside = false) {
        TDatosBuscarPunto search;
        search.proyeccion = plane;
        search.marca1 = inside;
        return int(set.Localiza_Polilinea(At(east, north), search, -1, scale));
    }
    // Returns whether the field took the value; some fields, such as a layer's type, read the text
    // instead of the number.
    bool Change(TElementoGPS& e, TEnumCampo field, double number, const char* text = "") {
        TValCampo value(number, text, nullptr);
        return e.Modifica_Campo_Global2(field, value, error);
    }
    static TValCampo Value(TElementoGPS& e, TEnumCampo field) {
        TValCampo value;
        e.Retorna_Val_Campo_Global1(field, value, true, false);
        return value;
    }

    const TProyeccion utm = Named("UTM 31N");
    // Initialised from utm, so it must stay declared after it.
    const unsigned short plane = static_cast<unsigned short>(utm.GetHandle());
    TestFolder files;
    TCjtoPolilineasCoords set;
    IDC_VarnoGPS view;
    TMonitorProc monitor;
    DString error;
};
