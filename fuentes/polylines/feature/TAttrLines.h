#pragma once
#include <cstdint>

#include "geo/colours/TColorIG.h"

class TDibIGyMask;

// How a feature or the features of a layer are drawn. A new record has nothing set; what a feature leaves
// unset comes from its layer.
struct TAttrLines {
    static constexpr TColorIG kNoColour = 0xFFFFFFFF;
    static constexpr uint8_t kNoFillStyle = 255;
    static constexpr float kNoAltitude = -9999;
    static constexpr bool IsSet(TColorIG colour) { return colour.color < 0xFF000000; }
    static constexpr bool IsAltitude(double metres) { return metres > kNoAltitude + 1; }

    TColorIG color = kNoColour;  // of lines and outlines
    TColorIG color_relleno = kNoColour;
    uint8_t estilo_relleno = kNoFillStyle;  // see TBrushIG; from 128 on: unset
    int16_t estilo_linea = -1;              // see TStandardIDCStyles
    int16_t alfa = -1;                      // opacity of the fill, 1 to 254; anything else is opaque
    int ancho_pix = -1;                     // the least width
    float ancho_metros = -1;                // on the ground
    TDibIGyMask* icono = nullptr;           // the symbol cache's
    float max_mpix = 0;                     // drawn up to so many metres per pixel; 0: always
    float altura = kNoAltitude, altura_techo = kNoAltitude;  // base and top, metres

    int FillStyle() const { return int8_t(estilo_relleno); }  // negative: unset
    bool operator==(const TAttrLines& other) const;           // whatever the icons
};

// The font of a label.
struct TAttrFont {
    const char* fuente = nullptr;  // a constant text
    int16_t tamanyo = 0;           // metres on the ground
    int16_t angulo = 0;            // degrees
    uint8_t justificacion = 0;

    bool operator==(const TAttrFont&) const = default;
};
