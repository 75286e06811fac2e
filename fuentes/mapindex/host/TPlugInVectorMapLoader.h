#pragma once
#include "geo/projections/TProyeccion.h"
#include "plugins/Include_DLL_PlugInMapas.h"
#include "vectormaps/TVectorMapLoader.h"

// The loader of the vector files that a plug-in knows. A feature's `id_origen` is its number in the file.
// Whatever fails, no file stays open but that of a successful read with random access.
class TPlugInVectorMapLoader : public TVectorMapLoader {
public:
    TPlugInVectorMapLoader();
    ~TPlugInVectorMapLoader() override;

    bool Lee_Vectorial(const TStringNomFitx& file, const TProyeccion& projection, int datum, DString& error,
                       TMonitorProc* monitor, TCjtoPolilineasCoords& set, const char* options) override;
    bool SavingRandomAccess() const override { return map_.randomAccess != 0; }
    bool SavePolyline(TPolilineaCoords& feature, bool moreFollow, DString& error) override;
    bool DeletePolyline(TPolilineaCoords& feature, bool moreFollow, DString& error) override;
    bool Close(DString& error) override;
    // In the coordinates of the last read; without one, in degrees.
    bool GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                     TCjtoPolilineasCoords& set) override;

private:
    bool Open(const TStringNomFitx& file, const TVectorMapPlugIn& mode, DString& error);
    bool Write(const TPolilineaCoords& feature, int& number, DString& error);
    bool WriteAll(TCjtoPolilineasCoords& set, DString& error, TMonitorProc* monitor);
    bool FilesAreAsRead(DString& error) const;
    void NoteOwnWrite() const;

    TStringNomFitx table_;  // of a shapefile's rows; empty: none
    TVectorMapPlugIn map_;
    TProyeccion projection_;
    int datum_ = -1;
};

// The projection as vector files count in it: latitude and longitude in degrees, also for an empty one.
TProyeccion InFileUnits(TProyeccion projection);
TProyeccion ForDisplay(TProyeccion projection);  // ... and as views count: in metres
