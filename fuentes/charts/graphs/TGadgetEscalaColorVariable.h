#pragma once
#include "drawing/TFontIG.h"
#include "geo/plane/TRectIG.h"

class IDC;
class TColorVariableParams;
class TValCampo;

// The legend at the right of the map while tracks are coloured by a field (Campos/Colorear): the field's
// name, its colours with their values, and a mark at the value of the track that is played.
class TGadgetEscalaColorVariable {
public:
    TGadgetEscalaColorVariable();

    bool shown = false;  // the view tells
    void Pinta(IDC& dc, const TColorVariableParams& colours, bool showValue, const TValCampo& value);
    bool Punt_Interior(const TPointIG& pixel) const;  // as it was last painted
    int Width() const { return shown ? title_.Ancho() : 0; }

private:
    TRectIG legend_, title_;
    TFontIG valueFont_, titleFont_;
};
