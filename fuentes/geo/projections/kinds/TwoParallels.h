#pragma once
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TDatosProyeccion.h"
#include "geo/projections/TProyeccionVirtual.h"

// The parameters that conic projections share, as map files, definition files and dialogs have them.

class ConicProjection : public TProyeccionVirtual {
public:
    double lon_origen = 0, lat_origen = 0;   // of the (false) origin, degrees
    double falso_este = 0, falso_norte = 0;  // metres

protected:
    using TProyeccionVirtual::TProyeccionVirtual;
};

// A conic projection whose cone is given by two standard parallels.
template <class Conic>
class TwoParallels : public Conic {
public:
    double paralelo1 = 10, paralelo2 = 20;  // degrees

    void Guarda_IMP(DString& texto) const override {
        this->GuardaValores(texto, {paralelo1, paralelo2, this->lat_origen, this->lon_origen,
                                    this->falso_este, this->falso_norte});
    }

    bool Lee_IMP(const TPalabrasStr& palabras) override {
        return this->LeeValores(palabras, {&paralelo1, &paralelo2, &this->lat_origen, &this->lon_origen,
                                           &this->falso_este, &this->falso_norte});
    }

    void GetParams(TParamsProy& p, bool) override {
        p.Anyade_Coord(paralelo1, "Lat Standard 1", true);
        p.Anyade_Coord(paralelo2, "Lat Standard 2", true);
        p.Anyade_Coord(this->lat_origen, "Origin Lat:", true);
        p.Anyade_Coord(this->lon_origen, "Origin Lon:", false);
        p.Anyade_Double(this->falso_este, "False Easting");
        p.Anyade_Double(this->falso_norte, "False Northing");
    }

    bool LeeDatosStandard(const TDatosProyeccion& datos, EProyeccion nuevo_codigo, DString& error) override {
        if (!this->LeeComun(datos, nuevo_codigo, TDatosProyeccion::CL_Todas, error)) return false;
        this->lon_origen = datos.lon_origen, this->lat_origen = datos.lat_origen;
        this->falso_este = datos.falso_este, this->falso_norte = datos.falso_norte;
        paralelo1 = datos.lat1, paralelo2 = datos.lat2;
        return this->Calculos();
    }

    bool Corta_Rect_Rejilla(TRectCoord& r) const override {
        const double c = (paralelo1 + paralelo2) / 2;
        r.Excluye_Lats(std::max(-90.0, c - 45), std::min(90.0, c + 45));
        return true;
    }

protected:
    using Conic::Conic;
};
