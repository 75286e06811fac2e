/*
 * Declares a transverse Mercator with free parameters and, on top of it, a family whose parameters
 * are fixed: one read from a definition file and two national grids that name their squares by
 * letters. The fixed ones inherit the conversion between degrees and plane, and override the
 * methods that would save, read or show parameters. Planes are derived from datos and kept for
 * each datum, which ties the conversions to Calculos.
 */
#pragma once
#include "geo/projections/TProyeccionVirtual.h"
#include "geo/projections/kinds/PerDatum.h"
#include "geo/projections/kinds/TransverseMercatorPlane.h"

class TStringNomFitx;

// Transverse Mercator with any parameters.
class TProyeccionTransversalMercator : public TProyeccionVirtual {
public:
    explicit TProyeccionTransversalMercator(EProyeccion code = PROY_TransverseMercator);

    // Open to direct changes, but planes_ doesn't notice them: call Calculos afterwards.
    TDatosProyTransversalMercator datos;

    const char* Nombre_Trad() const override;
    void Guarda_IMP(DString& text) const override;
    bool Lee_IMP(const TPalabrasStr& words) override;
    bool Lee_OZI(const TPalabrasStr& words) override;
    bool Lee_Params_WKT(TItemXML& node, DString& error) override;
    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const override;
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const override;
    bool Project(std::span<const TPuntoCoord> points, std::span<vector2D> xy, int datum) const override;
    void GetParams(TParamsProy& p, bool isPublic) override;
    bool Calculos() override;
    bool LeeDatosStandard(const TDatosProyeccion& data, EProyeccion code, DString& error) override;
    bool Proyeccion_Con_Sistema_Publico() const override { return publicSystem; }
    bool Proyeccion_Publica(bool) const override { return true; }
    bool Corta_Rect_Rejilla(TRectCoord& r) const override;
    void GetFalseNE(vector2D& v) const override { v = {datos.falseEasting, datos.falseNorthing}; }
    // A class derived from this one needs its own version, or its copies would be plain objects of
    // this type.
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionTransversalMercator(*this); }

private:
    // Null when the datum has no usable plane, which the callers test first. The pointer leads
    // into planes_, so it mustn't be kept past Calculos.
    const TransverseMercatorPlane* Plain(int datum) const;
    PerDatum<std::optional<TransverseMercatorPlane>> planes_;
};

// One that the user can't change: neither map files nor dialogs have its parameters.
class FixedTransverseMercator : public TProyeccionTransversalMercator {
public:
    using TProyeccionTransversalMercator::TProyeccionTransversalMercator;

    void Guarda_IMP(DString&) const override {}
    // Nothing was written for these projections, so whatever words come are accepted and change
    // nothing.
    bool Lee_IMP(const TPalabrasStr&) override { return true; }
    bool Lee_OZI(const TPalabrasStr&) override { return true; }
    void GetParams(TParamsProy&, bool) override {}
    bool Proyeccion_Con_Sistema_Publico() const override { return true; }
};

// As a file "VarnoTMProy_*.dat" defines it. Lines are KEY=VALUE; what it leaves out keeps its default.
class TProyeccion_TM_File : public FixedTransverseMercator {
public:
    explicit TProyeccion_TM_File(EProyeccion code);

    // Meant for an object fresh from the constructor: on a second call the other names would be
    // appended to the first ones.
    bool Lee(const TStringNomFitx& name, DString& error);
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccion_TM_File(*this); }

private:
    bool ReadLine(const DString& line, int& keys, DString& error);
};

// The British National Grid. Squares of 100 km have two letters: "TG", 51409, 13177.
class TProyeccion_TM_BNG : public FixedTransverseMercator {
public:
    TProyeccion_TM_BNG();

    const char* Nombre_Trad() const override { return "BNG (British National Grid)"; }  // files have BGN
    int Usa_Str_Zonas() const override { return 2; }
    // In the National Grid the square TG begins at 600000 east and 300000 north, so the example
    // above is the point 651409, 313177 of the whole plane.
    bool Proyeccion_a_ProyZona(const vector3D& v, TPuntoProyZona& p) const override;
    bool ProyZona_a_Proyeccion(const TPuntoProyZona& p, vector3D& v) const override;
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccion_TM_BNG(*this); }
};

// The Irish Grid. Squares of 100 km have one letter.
class TProyeccion_TM_Irish : public FixedTransverseMercator {
public:
    TProyeccion_TM_Irish();

    int Usa_Str_Zonas() const override { return 2; }
    bool Proyeccion_a_ProyZona(const vector3D& v, TPuntoProyZona& p) const override;
    bool ProyZona_a_Proyeccion(const TPuntoProyZona& p, vector3D& v) const override;
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccion_TM_Irish(*this); }
};
