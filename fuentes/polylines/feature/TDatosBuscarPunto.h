#pragma once
#include <cstdint>

#include "geo/positions/TPuntoCoord.h"

// What is asked, and what is found, in a search for the nearest point of a line, track, route or map.
//
// The search turns `dist_max` into map units in place: set it again before the next one.
struct TDatosBuscarPunto {
    enum Flags : int {
        Vertices = 1,
        Segments = 2,
        WantPosition = 4,         // fills `punto` and `rumbo`
        WantDistance = 8,         // ... and `dist_origen`
        SegmentsIfNoVertex = 16,  // fills `rumbo`, too
    };

    // ---- Asked ----
    int ini_rango = 0, fin_rango = -1;  // of a track's points
    unsigned short proyeccion = 0;      // TProyeccion::GetHandle; 0: search in degrees
    int flags = 0;
    float dist_max = -1;  // metres; negative: 10
    float dist_max_grados = -1;
    float dist_max2 = 0;     // squared, in map units
    float dist_rumbo = 100;  // the heading is taken so many metres ahead; up to 1: that of the segment
    float dist_ref = 0;      // expected distance along a track
    int valor_aux = 0;
    uint8_t marca1 = 0;  // a polygon is also found by its inside
    uint8_t marca2 = 0;
    float rumbo_ref = -1;  // of who searches; negative: none

    // ---- Found; -1: none ----
    int idx_poli = -1, idx_poli2 = -1;  // the feature, and its cell in a map that has cells
    int idx_punto = -1;
    int idx_segmento = -1;  // by its first vertex
    TPuntoCoord punto;
    float dist_origen = 0;  // metres from the first vertex
    float rumbo = -1;       // radians
    uint8_t rumbo_ok = 1;

    void CalcDistMax();
};
