#pragma once
#include <memory>

#include "document/collections/TVecBalizas.h"

class TCapasPolilineasMain;
class TGeoCode;
struct PoiFolders;

// Points of interest and speed cameras: waypoint files (TBalizasPOIs) that come from two folders.
//
// Sub-folders of the POI folder are categories. Each category and file is a layer, whose tick says whether it
// is shown; the two layer sets are kept in their folders. Reading again replaces what was read.
class TVecBalizasPOIs : public TVecBalizas {
public:
    explicit TVecBalizasPOIs(TElementoGPS* parent);
    ~TVecBalizasPOIs() override;

    void Init(TMonitorProc* monitor);  // reads both folders
    void Lee_Carpeta_POIs(TMonitorProc* monitor);
    void Lee_Carpeta_Radares(TMonitorProc* monitor);
    // Init on a worker; the files join on the main thread, and `done` is called then. It ends an earlier one.
    void InitInBackground(std::function<void()> done);

    TCapasPolilineasMain* PoiLayers() const { return poiLayers_.get(); }  // null until the folder is read
    TCapasPolilineasMain* CameraLayers() const { return cameraLayers_.get(); }
    void Pinta(IDCcoord& idc);

    // Appends the categories below one (0: the top ones), and the nearest points of its own file.
    void GetProximityPOIS(const TPuntoCoord& point, int category, VectorP<TGeoCode>& places,
                          VectorP<TElementoGPS>& categories);

    bool UseRecorded() const override { return false; }
    // the layer sets in use
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;

private:
    struct Job;
    void TakePois(PoiFolders& read);
    void TakeCameras(PoiFolders& read);
    TCapasPolilineasMain& Renew(const PoiFolders& read, bool cameras);
    void SaveLayers();

    std::unique_ptr<TCapasPolilineasMain> poiLayers_, cameraLayers_;
    std::unique_ptr<Job> job_;
};
