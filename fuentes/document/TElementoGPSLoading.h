#pragma once
#include <functional>

#include "base/TMonitorProc.h"
#include "base/threads/TProcesosLentos.h"
#include "elements/TElementoGPS.h"

// Stands in the data tree, and shows the progress, while a job lists the children of another element.
// Deleting it cancels the job and waits for its end.
class TElementoGPSLoading : public TElementoGPS {
public:
    TElementoGPSLoading(TElementoGPS& target, TElementoGPS* parent);

    TElementoGPS& target;
    TMonitorProc monitor;
    TProcesosLentosCB job;  // not yet started

    bool Retorna_Descripcion_Listas(DString& text) override;
    bool Pinta_TreeItem(IDC& dc, TRectIG& rect) override;
    TDibIG* GetIcon(int& icon, TStringNomFitx& file) override;
    DString Caption() const;  // what it does, and how far it is
};
