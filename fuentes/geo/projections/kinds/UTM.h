#pragma once
#include "geo/positions/TPuntoUTM.h"
#include "geo/projections/TProyeccionVirtual.h"
#include "geo/projections/kinds/PerDatum.h"
#include "geo/projections/kinds/TransverseMercatorPlane.h"

// One UTM zone. With number 0 it has none yet and converts nothing: see SetZonaOptima.
class TProyeccionUTM : public TProyeccionVirtual {
public:
    explicit TProyeccionUTM(int number = 0, bool north = true);

    TZona zona;
    bool norte;  // goes with the zone's letter

    void Guarda_IMP(DString& text) const override;
    bool Lee_IMP(const TPalabrasStr& words) override;
    bool Lee_TXT(const char* text);  // "31N", "zone 23 S", "31T"
    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const override;
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const override;
    bool Project(std::span<const TPuntoCoord> points, std::span<vector2D> xy, int datum) const override;
    bool Coords_a_Proyeccion(const TPuntoCoordE& p, vector3D& v, int datum) const override;
    bool Proyeccion_a_Coords(const vector3D& v, TPuntoCoordE& p, int datum) const override;
    const char* Nombre_Trad() const override;
    DString Descripcion() const override;
    void GetParams(TParamsProy& p, bool) override;
    bool Calculos() override;
    void Set_Zona_UTM(const TZona& z) override;
    void Get_Zona_UTM(TZona& z) const override;
    bool Proyeccion_Con_Sistema_Publico() const override { return true; }
    bool Proyeccion_Publica(bool) const override { return true; }
    bool Proyeccion_a_ProyZona(const vector3D& v, TPuntoProyZona& p) const override;
    bool ProyZona_a_Proyeccion(const TPuntoProyZona& p, vector3D& v) const override;
    // Straight from its own zone, which may lie on the other side of the earth.
    bool ProyZona_a_Coords(const TPuntoProyZona& p, TPuntoCoordE& c, int datum) const override;
    int Usa_Str_Zonas() const override { return 1; }
    bool Usa_NS_Zona() const override { return true; }
    bool Corta_Rect_Rejilla(TRectCoord& r) const override;
    void SetZonaOptima(const TPuntoCoord& p) override;
    void GetFalseNE(vector2D& v) const override { v = {500000, norte ? 0.0 : 5000000.0}; }
    bool Get_Puntos_Comprovacion(VectorS<TPuntoGrados>&, VectorS<vector2D>&, int&) const override {
        return false;
    }
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionUTM(*this); }

private:
    const TransverseMercatorPlane* Plain(int datum) const;  // null without a zone
    TPuntoUTM InItsZone(const TPuntoProyZona& p) const;

    PerDatum<std::optional<TransverseMercatorPlane>> planes_;
};

// UTM in the zone that fits: for maps that the program makes by itself.
class TProyeccionDefault : public TProyeccionUTM {
public:
    TProyeccionDefault();

    bool Lee_IMP(const TPalabrasStr&) override { return true; }
    const char* Nombre_Trad() const override;
    void GetParams(TParamsProy& p, bool isPublic) override;
    bool Proyeccion_Con_Sistema_Publico() const override { return false; }
    bool Proyeccion_Publica(bool b) const override { return !b; }
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionDefault(*this); }
};

// The military grid: UTM points as one text, "31UDQ4825111932".
class TProyeccionMGRS : public TProyeccionUTM {
public:
    TProyeccionMGRS();

    const char* Nombre_Trad() const override { return "MGRS"; }
    bool Usa_Coords_Str() const override { return true; }
    bool Proy_a_Str(const TPuntoProyZona& p, DString& text) const override;
    // Blanks don't matter; 1 to 5 digits for each coordinate, whose square's south-west corner it gives.
    bool Str_a_Proy(const char* text, TPuntoProyZona& p) const override;
    // With the letters of a square behind the zone ("31UDQ"), x and y count from its corner.
    bool ProyZona_a_Coords(const TPuntoProyZona& p, TPuntoCoordE& c, int datum) const override;
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionMGRS(*this); }

    static void MGRSdigits(double v, int& hundreds, int& metres);  // whole 100 km, and the metres left
    static void MGRSletters(int zone, int east, int north, char& column, char& row);  // east, north: 100 km
    static double zdlMedianLat(char band);  // the middle of a latitude band; -2000: no such band
};
