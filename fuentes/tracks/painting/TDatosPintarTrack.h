#pragma once
#include "geo/colours/TColorIG.h"

// How a track is to paint itself. The painting may change the request.
//
// A position is the index of a point plus the fraction of the way to the next one; negative values mean
// "none", or "as the track has it".
struct TDatosPintarTrack {
    enum : int { kSelected = 0x01, kPointed = 0x02, kMarked = 0x04, kEdited = 0x08, kNavigated = 0x10 };

    int grosor_extra = 0;  // pixels added to the width
    int grosor = -1;
    float grosor_metros = -1;
    double inicio = -1, fin = -1;     // the positions between which it is painted
    const TColorIG* color = nullptr;  // in the place of all others; the caller's
    bool guardar_pantalla = true;     // the track remembers where on the screen it lies
    int estilo = -1;
    bool con_puntos = false;  // a marker at each vertex
    bool con_iconos = true;   // of the waypoints at its points
    int resalte = 0;          // the bits above
    int punto_senyalado = -1;
    int sel_primero = -1, sel_ultimo = -1;
    double subtrack_inicio = -1, subtrack_fin = -1;
    int alfa = 255;  // 0 and beyond 255: opaque, too
    bool antialias = false;
    bool marcar_seleccionados = false;  // frames the points that have their `selected` flag
};
