#pragma once
#include "base/TStringNomFitx.h"
#include "files/translations/TIdiomaDef.h"

class TCapaPolilineas;
class TCjtoPolilineasCoords;
class TMonitorProc;
class TPolilineaCoords;
class TProyeccion;

// Reads a foreign vector file into a set of features. Where the format allows it the file stays open
// afterwards, and single features are saved and deleted in place.
class TVectorMapLoader {
public:
    virtual ~TVectorMapLoader() = default;

    // `projection` and `datum` are those of the coordinates in the file.
    virtual bool Lee_Vectorial(const TStringNomFitx& file, const TProyeccion& projection, int datum,
                               DString& error, TMonitorProc* monitor, TCjtoPolilineasCoords& set,
                               const char* options) = 0;
    virtual bool SavingRandomAccess() const { return false; }
    // `moreFollow`: it may wait, and be written with the next ones. A failure of the last one may be theirs.
    virtual bool SavePolyline(TPolilineaCoords&, bool /*moreFollow*/, DString& /*error*/) { return false; }
    virtual bool DeletePolyline(TPolilineaCoords&, bool /*moreFollow*/, DString& /*error*/) { return false; }
    virtual bool SaveLayer(TCapaPolilineas&, DString& /*error*/) { return false; }
    virtual bool Close(DString& error) = 0;
    virtual bool GravateComo(const TStringNomFitx&, DString& error, TMonitorProc*, TCjtoPolilineasCoords&) {
        // "This map cannot be saved"
        error = PtrIdiomaDef->DudazUZI[24252];
        return false;
    }

    TStringNomFitx openFile;  // empty: none
};
