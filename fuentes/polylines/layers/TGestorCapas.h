#pragma once
#include <map>
#include <vector>

#include "elements/lifetime/RefElemento.h"
#include "polylines/layers/TCapasPolilineasMain.h"

// Lets maps that name the same layer file share one list of layers, and owns those lists.
//
// A shared list's parent is one of the maps that use it. Main thread only.
class TGestorCapas : public VectorP<TCapasPolilineasMain> {
public:
    TGestorCapas() : VectorP(4, 4) {}
    ~TGestorCapas();

    // Reads the layer block at the file's position into `*layers`, a list on the heap whose parent is the
    // map. That may be deleted, and a shared one put in its place.
    bool Lee(TFicheroZKV& file, const TStringNomFitx& mapFile, TCapasPolilineasMain** layers, DString& error,
             const char* icons, TMonitorProc* monitor);
    // The map no longer uses the list; one that still does becomes its parent. False: it isn't shared, and is
    // the caller's to delete.
    bool Descarga(TCapasPolilineasMain* layers, const TElementoGPS* map = nullptr);
    void DescargaNoUsados();

    bool GuardaCambiosCapas(TCapasPolilineasMain* layers, DString& error);
    bool Transforma_Capas_a_VlayB_Externo(TCapasPolilineasMain* layers, DString& error);  // then it is shared

private:
    void Share(TCapasPolilineasMain& layers, TElementoGPS* map);

    std::map<const TCapasPolilineasMain*, std::vector<RefElemento>> users_;
};

extern TGestorCapas GestorCapas;
