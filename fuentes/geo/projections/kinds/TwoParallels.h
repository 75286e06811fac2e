/*
 * Gives a conic projection its parameters and the ways to save, read, show and set them.
 * ConicProjection holds the origin and the false coordinates. TwoParallels sits on top of a class
 * derived from it, adds the parallels and leaves the mathematics to that class, calling Calculos
 * once standard data are in place.
 */
#pragma once
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TDatosProyeccion.h"
#include "geo/projections/TProyeccionVirtual.h"

// The parameters that conic projections share, as map files, definition files and dialogs have them.

class ConicProjection : public TProyeccionVirtual {
public:
    double originLon = 0, originLat = 0;         // of the (false) origin, degrees
    double falseEasting = 0, falseNorthing = 0;  // metres

protected:
    using TProyeccionVirtual::TProyeccionVirtual;
};

// A conic projection whose cone is given by two standard parallels.
template <class Conic>
class TwoParallels : public Conic {
public:
    double parallel1 = 10, parallel2 = 20;  // degrees

    void Guarda_IMP(DString& text) const override {
        // Lee_IMP reads in this same order, latitude before longitude; keep both alike. The base
        // depends on the template argument, so its members are found only through this->.
        this->SaveValues(text, {parallel1, parallel2, this->originLat, this->originLon, this->falseEasting,
                                this->falseNorthing});
    }

    bool Lee_IMP(const TPalabrasStr& words) override {
        return this->ReadValues(words, {&parallel1, &parallel2, &this->originLat, &this->originLon,
                                        &this->falseEasting, &this->falseNorthing});
    }

    void GetParams(TParamsProy& p, bool) override {
        p.Anyade_Coord(parallel1, "Lat Standard 1", true);
        p.Anyade_Coord(parallel2, "Lat Standard 2", true);
        p.Anyade_Coord(this->originLat, "Origin Lat:", true);
        p.Anyade_Coord(this->originLon, "Origin Lon:", false);
        p.Anyade_Double(this->falseEasting, "False Easting");
        p.Anyade_Double(this->falseNorthing, "False Northing");
    }

    bool LeeDatosStandard(const TDatosProyeccion& data, EProyeccion newCode, DString& error) override {
        if (!this->ReadShared(data, newCode, TDatosProyeccion::CL_All, error)) return false;
        this->originLon = data.originLon, this->originLat = data.originLat;
        this->falseEasting = data.falseEasting, this->falseNorthing = data.falseNorthing;
        parallel1 = data.lat1, parallel2 = data.lat2;
        return this->Calculos();
    }

    bool Corta_Rect_Rejilla(TRectCoord& r) const override {
        // The limits lie 45 degrees either side of the middle latitude, cut at the poles:
        // parallels 10 and 20 give -30 and 60, while 60 and 70 give 20 and 90 rather than 110.
        const double c = (parallel1 + parallel2) / 2;
        r.Excluye_Lats(std::max(-90.0, c - 45), std::min(90.0, c + 45));
        return true;
    }

protected:
    using Conic::Conic;
};
