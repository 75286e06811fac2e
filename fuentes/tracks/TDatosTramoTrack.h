#pragma once
#include <memory>

#include "base/DString.h"
#include "drawing/TPenIG.h"

class TContenedor;

// What the user chose for a section of a track. The point at which the section starts keeps it.
//
// Whatever isn't set is taken from the track. Copies are deep.
struct TDatosTramoTrack {
    TColorIG Color = kNoColour;
    DString Nombre;  // name and description; may hold line breaks
    int16_t AnchoPx = -1;
    float AnchoM = -1;
    int16_t TipoLinea = -1;
    std::unique_ptr<TContenedor> Contenedor;  // its attached files; may be null

    TDatosTramoTrack();
    TDatosTramoTrack(const TDatosTramoTrack& other);
    TDatosTramoTrack& operator=(const TDatosTramoTrack&) = delete;
    ~TDatosTramoTrack();

    bool IsSet() const;  // something differs from a new one
    size_t MemoriaUsada() const;
};
