#pragma once
#include "geo/math/Vector3D.h"
#include "vectormaps/cell/MapPlane.h"
#include "vectormaps/cell/TDibVect.h"

class TObjeto3D;

// The features of a cell in the plane of a view. It is kept with the cell until the view's projection
// changes.
//
// Each point is projected by itself, and long edges are divided on a lattice that all cells share: so
// neighbours meet without a gap in any projection, and edges follow the hills of a 3D view. The corners of
// buildings stay as they are stored. A feature that has no place there has no points.
struct TPantCoordsFast {
    struct Shape {
        int first = 0, count = 0;
        TRectIGd box;
        bool hasCuts = false;
        int rings = 1;  // with its holes
    };
    // What OpenGL draws of the cell in 3D, relative to `origin`; see CellScene.h.
    struct Mesh {
        std::vector<vector3Df> vertices;
        std::vector<uint32_t> colours;
    };
    struct TexturedMesh {
        std::vector<vector3Df> vertices;
        std::vector<vector2Df> texels;
    };
    struct Landmark {
        TObjeto3D* object;
        vector3D place;
    };
    // How much there is up to a building and with it.
    struct BuildingEnd {
        int vertices = 0, texturedVertices = 0;
        int faces = 0;  // a roof is one, a wall two
    };

    TPantCoordsFast(const TDibVect& cell, const MapPlane& plane, const TProyeccion& view, bool overHills);
    std::span<const vector2D> Points(int feature) const {
        return std::span(points).subspan(shapes[feature].first, shapes[feature].count);
    }

    int projection;             // the view's handle
    bool overHills;             // edges are divided even where the projection doesn't ask for it
    std::vector<Shape> shapes;  // one for each feature
    std::vector<vector2D> points;
    std::vector<bool> cutFollows;  // the edge from this point on is no outline
    std::vector<int16_t> ringOf;   // that edge belongs to this ring; -1: it is the way to a hole

    std::vector<float> ground;  // below each point, metres
    bool withModels = false, groundKnown = false;
    size_t sceneKey = 0;  // of the styles that the meshes were made with; 0: none yet
    vector2D origin;
    Mesh plain, faces, lines, buildings;  // the plain: areas of a vast cell, at sea level
    TexturedMesh textured;
    std::vector<BuildingEnd> buildingEnds;
    std::vector<Landmark> landmarks;
};
