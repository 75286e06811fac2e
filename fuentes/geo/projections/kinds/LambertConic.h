#pragma once
#include "geo/projections/kinds/PerDatum.h"
#include "geo/projections/kinds/TwoParallels.h"

// The Lambert conformal conic projections: by one standard parallel and a scale, by two parallels, and the
// zones of France.
class TBaseLambert : public ConicProjection {
public:
    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const override;
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const override;
    bool Calculos() override;
    bool Proyeccion_Con_Sistema_Publico() const override { return publicSystem; }
    bool Proyeccion_Publica(bool) const override { return true; }

protected:
    using ConicProjection::ConicProjection;

    // The cone on one ellipsoid: a parallel lies at r = k t^n from the tip.
    struct Cone {
        double e = 0, n = 0, k = 0;
        double r0 = 0;     // the origin's
        double t_min = 0;  // what lies nearer to the north pole has no place
        double Calcula_r(double t) const { return k * std::pow(t, n); }
    };
    static double Calcula_m(double phi, double e2);  // radius of a parallel, with the semi-major axis 1
    virtual bool ComputeCone(const TDatum& d, Cone& c) const = 0;
    bool SetCone(const TDatum& d, Cone& c, double n, double m, double t, double scale) const;

private:
    const Cone* GetCone(int datum) const;
    PerDatum<Cone> cones_;
};

class TProyeccionLambert_1SP : public TBaseLambert {
public:
    TProyeccionLambert_1SP();
    double escala = 1;

    void Guarda_IMP(DString& text) const override;
    bool Lee_IMP(const TPalabrasStr& words) override;
    void GetParams(TParamsProy& p, bool) override;
    bool LeeDatosStandard(const TDatosProyeccion& data, EProyeccion code, DString& error) override;
    void GetFalseNE(vector2D& v) const override { v = {falseEasting, falseNorthing}; }
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionLambert_1SP(*this); }

protected:
    bool ComputeCone(const TDatum& d, Cone& c) const override;
};

class TProyeccionLambert_2SP : public TwoParallels<TBaseLambert> {
public:
    TProyeccionLambert_2SP();

    bool Lee_OZI(const TPalabrasStr& words) override;
    bool LeeParametros_E00(const DString& text, DString& error);  // "49/1|44/1|3/1|..."
    const char* Nombre_Trad() const override;
    void GetParams(TParamsProy& p, bool isPublic) override;
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionLambert_2SP(*this); }

protected:
    bool ComputeCone(const TDatum& d, Cone& c) const override;
};

// The zones of France have fixed parameters: map files don't hold them, the user can't change them.
class LambertFranceProjection : public TProyeccionLambert_2SP {
public:
    void Guarda_IMP(DString&) const override {}
    bool Lee_IMP(const TPalabrasStr&) override { return true; }
    bool Lee_OZI(const TPalabrasStr&) override { return true; }
    const char* Nombre_Trad() const override { return name_; }
    void GetParams(TParamsProy&, bool) override {}
    bool Proyeccion_Con_Sistema_Publico() const override { return true; }
    TProyeccionVirtual* Crea_Copia() const override { return new LambertFranceProjection(*this); }

protected:
    struct FrenchZone {
        double parallel1, parallel2, originLat, originLon, falseEasting, falseNorthing;
    };
    LambertFranceProjection(EProyeccion code, const char* name, const char* datum, const FrenchZone& zone);

    DString name_;  // as shown
};

struct TProyeccionLambert_I : LambertFranceProjection {
    TProyeccionLambert_I();
};
struct TProyeccionLambert_II : LambertFranceProjection {
    TProyeccionLambert_II();
};
struct TProyeccionLambert_III : LambertFranceProjection {
    TProyeccionLambert_III();
};
struct TProyeccionLambert_IV : LambertFranceProjection {
    TProyeccionLambert_IV();
};
struct TProyeccionLambert_II_etendu : LambertFranceProjection {
    TProyeccionLambert_II_etendu();
};
struct TProyeccionLambert_93 : LambertFranceProjection {
    TProyeccionLambert_93();
};
