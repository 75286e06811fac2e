#pragma once
#include "canvas/TAltServer.h"

class TRelieves;
class TVisor_VarnoGPS;

// The heights of the open elevation models, as the 3D view of a controller asks for them. It never waits for
// a tile, and says when to ask again. Main thread only.
class HeightServer : public TAltServer {
public:
    explicit HeightServer(TVisor_VarnoGPS& view);  // it becomes that of the view's drawing context
    ~HeightServer() override;

    bool FillAltsHayDems() override;
    bool FillAltsProys(vector3D* points, int count, int& resolution) override;
    bool FillAltsCoord(TPuntoCoord& point, int& pending) override;
    bool HasGroundAt(const TPuntoCoord& place) override;
    bool GetCoordsPantallaSuperf(const TPointIG& pixel, TPuntoCoord& surface) override;
    bool FillAltsDem(TDibIG& grid, const TMatriz3& cellToView, int width, int height, int tileSize, int level,
                     unsigned& retry, int& resolution) override;

    bool GroundInSight(const TPointIG& pixel, TPuntoCoord& hit);  // the first that the line of sight meets
    void CalculaZonaVistas3D();                                   // what is seen, and how deep the scene is

private:
    TRelieves& Models();

    TVisor_VarnoGPS& view_;
};
