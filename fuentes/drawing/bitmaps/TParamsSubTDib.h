#pragma once
#include <cstdint>

#include "base/TStringNomFitx.h"
#include "drawing/bitmaps/TDibIG.h"

class IDC;
struct TMatriz3;

// One request for a part of a big image, and what came of it.
//
// It asks for a bitmap (`dib`) or to be painted (`idc`). Nothing here is owned.
struct TParamsSubTDib {
    TDibIG* dib = nullptr;
    IDC* idc = nullptr;
    bool zone_flag = false;  // for plug-ins
    TMonitorProc* monitor = nullptr;
    const TColorIG* color_transp = nullptr;
    bool multithread = true;  // missing cells may be left to reader threads; off: wait for them
    int pending = 0;          // out: cells still being read
    int nivel = -1;           // for single pixels
    DString texto_error, texto_estado;
    double proporcion = 1.0;  // out: how much of the area was there
    int dem_refresco_min = 0;
    int pintado = 0;                       // out: 1 `dib` was filled, 2 `idc` was painted into
    double dato_fuente = -1.0;             // out: the reader's resolution
    bool mostrar_estado = true;            // paint the error symbol over cells with a message
    TStringNomFitx* fitx_cache = nullptr;  // where a plug-in may leave the zone's file
    bool guardado_cache = false;           // out: it did
    bool solo_buscar = false;              // take only cells that are in memory
    bool byCopy = true;                    // plug-ins fill a bitmap of their own first
    bool usar_matriz = false;              // combine the view's matrix with the drawing
    int alpha = 255;
    int tipo_filtro = 1;  // handed to image filters as their mode
    void* datum = nullptr;
    float sesgo_nivel = 0;  // of the zoom level
    int orientacion_3d = 0;
    // view, inverse, OpenGL
    const TMatriz3 *matriz = nullptr, *matriz_pantalla = nullptr, *matriz_gl = nullptr;
    int modo_3d = 0;  // 0: 2D, 1: 3D in software, 2: 3D in OpenGL
    int valor = 0;
    void* AltServer = nullptr;  // heights, for 3D views
    float factor_zoom = 1.0f;
    vector2D puntos_3d[5];
    bool copyErrors = true;
    bool usar_madre = true;  // a coarser cell stands in for one that is missing
    char modo_color = ' ';
    int* nivel_forzado = nullptr;
};
