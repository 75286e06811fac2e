#pragma once
#include "online/tracking/TProtocolo_VTR.h"

// "Varno-Broadcast": follows a public channel of the live-tracking server. Positions older than an hour are
// dropped.
class TProtocolo_VTR_Broadcast : public TProtocolo_VTR {
public:
    TProtocolo_VTR_Broadcast() : TProtocolo_VTR("Varno-Broadcast", "Brod") {}

    void Set_Canal(const DString& name);  // "": none

    bool Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool markOnly, TErrorPr& error,
                               TEventoGPSMonitor& monitor) override;

    // Attributes and messages of a mobile that has fresh positions are kept whatever their age, behind these.
    static void DropOld(TVecDatosGPSActual& fixes, const TTempsUTC& oldest);

protected:
    DString GetStrLoginVTR() const override;
};
