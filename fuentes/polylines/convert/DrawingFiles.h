#pragma once
#include <functional>

#include "files/io/FileTransaction.h"
#include "geo/projections/TProyeccion.h"

class TMonitorProc;
class TRectCoord;
struct TDibujoVectorial;

// Drawings as the files of CAD and GIS programs, which plug-ins write. Their host hands in how at start.
inline std::function<bool(const TStringNomFitx&, const TDibujoVectorial&, DString& error, TMonitorProc*)>
    SaveDrawingByPlugIn;

bool Guarda_Dibujo_Vectorial(const TStringNomFitx& file, const TDibujoVectorial& drawing, DString& error,
                             TMonitorProc* monitor);

// In what to write data of that extent: what the user has chosen, or else degrees.
TProyeccion ProjectionForExport(const TStringNomFitx& file, const TRectCoord& extent);
// What such a file can hold of a projection; without one, degrees.
TProyeccion ProjectionInFile(TProyeccion projection, int datum, const TStringNomFitx& file,
                             const TRectCoord& extent);

// A shapefile: its shapes, their index, table and projection, which take their places together.
class ShapefileParts {
public:
    explicit ShapefileParts(const TStringNomFitx& shapes) : shapes_(shapes) {}

    bool Write(const TDibujoVectorial& drawing, const TProyeccion& projection, int datum, DString& error,
               TMonitorProc* monitor);
    TStringNomFitx Part(const char* extension) const;  // in the letter case that it has, or will get

    DString prj;            // empty: made of the projection and the datum
    FileTransaction files;  // to stage the table in, and to commit

private:
    const TStringNomFitx shapes_;
};

// The message for a format that needs a plug-in which isn't there; it names the format.
DString GetErrorAcad(const TStringNomFitx& file);
bool NeedsMissingPlugIn(const TStringNomFitx& file);
