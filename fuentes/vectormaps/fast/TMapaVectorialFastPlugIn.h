#pragma once
#include "vectormaps/fast/TMapaVectorialFast.h"

// A fast map whose features a plug-in delivers.
//
// They are asked for when it is opened, and become a fast map of the program's own in a temporary file: so
// they have levels and cells, however the plug-in keeps them.
class TMapaVectorialFastPlugIn : public TMapaVectorialFast {
public:
    using TMapaVectorialFast::TMapaVectorialFast;

    bool Lee_Cabecera(const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                      TPolilineaCoords& border, bool forIndex) override;
};
