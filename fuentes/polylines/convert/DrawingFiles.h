#pragma once
#include <functional>

#include "base/TStringNomFitx.h"

class TMonitorProc;
struct TDibujoVectorial;

// Drawings as the files of CAD and GIS programs, which plug-ins write. Their host hands in how at start.
inline std::function<bool(const TStringNomFitx&, const TDibujoVectorial&, DString& error, TMonitorProc*)>
    SaveDrawingByPlugIn;

bool Guarda_Dibujo_Vectorial(const TStringNomFitx& file, const TDibujoVectorial& drawing, DString& error,
                             TMonitorProc* monitor);

// The message for a format that needs a plug-in which isn't there; it names the format.
DString GetErrorAcad(const TStringNomFitx& file);
bool NeedsMissingPlugIn(const TStringNomFitx& file);
