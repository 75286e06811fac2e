#pragma once
#include <span>

#include "base/DString.h"
#include "base/TUnidades.h"
#include "base/Vectors.h"
#include "geo/math/Vector3D.h"
#include "geo/projections/EProyeccion.h"

class TDatosProyeccion;
class TItemXML;
class TPalabrasStr;
struct TPuntoCoord;
struct TPuntoCoordE;
struct TPuntoGrados;
struct TPuntoProyZona;
struct TRectCoord;
struct TZona;

// Units and shift of the projected coordinates as a map file holds them.
struct TOffsetsProyeccion {
    TEnumUnidades xyUnit = UNI_Metre;
    TEnumUnidades zUnit = UNI_Metre;
    vector3D offsets{0, 0, 0};  // taken off the projected coordinates, in these units
    float factor_z = 1;         // altitudes times this are projected z
    bool withOffsets = false;   // what TieneOffsets() answered last

    bool TieneOffsets() const;  // anything but plain metres
    bool operator==(const TOffsetsProyeccion& o) const;
};

// One parameter of a projection as a dialog edits it: it points into the definition.
struct TParamProy {
    enum Tipo { Angulo = 1, Real = 2, Integer = 3, NorteSur = 4, Character = 5 };

    Tipo tipo = Real;
    double* valor = nullptr;  // Angulo, Real
    int* whole = nullptr;
    int minimo = 0, maximo = 0;  // Entero, Character
    bool isLatitude = false;     // Angulo
    DString nombre;
    void* control = nullptr;  // the dialog's
    bool* norte = nullptr;
    char* character = nullptr;

    bool operator==(const TParamProy& p) const;
};

class TParamsProy : public VectorP<TParamProy> {
public:
    TParamsProy() = default;
    void Anyade_Coord(double& value, const char* name, bool isLatitude);
    void Anyade_Double(double& value, const char* name);
    void Anyade_int(int& value, const char* name, int least, int most);
    void Anyade_char(char& value, const char* name, int least, int most);
    void Anyade_NS(bool& north, const char* name);

private:
    TParamProy& Nuevo(TParamProy::Tipo type, const char* name);
};

// The definition of a projection: names, parameters, and the way between degrees on a
// datum and projected x, y, z in metres. Every projection is a subclass.
//
// Datums are positions in the datum list, -1 the internal one; a projection takes its
// ellipsoid from there. Conversions answer false when there is no result; what they wrote
// then means nothing. Any number of threads may convert at once, also on different datums,
// while nobody changes the definition.
class TProyeccionVirtual {
public:
    explicit TProyeccionVirtual(EProyeccion code) : codigo(code) {}
    virtual ~TProyeccionVirtual() = default;

    EProyeccion codigo;
    bool usesMetres = true;  // false: latitude and longitude in degrees
    DString otherNames;      // separated by ";"
    DString fichero;         // the definition file, empty for built-in ones
    TOffsetsProyeccion offsets;
    bool publicSystem = false;  // belongs to a public grid system
    DString checkPoints;
    DString idName;
    int preferredDatum = -1;

    // Parameters as words of a map file, each followed by ",".
    virtual void Guarda_IMP(DString&) const {}
    virtual bool Lee_IMP(const TPalabrasStr&) { return true; }  // from word 1 on
    virtual bool Lee_OZI(const TPalabrasStr&) { return true; }
    virtual bool Lee_Params_WKT(TItemXML&, DString&) { return false; }

    virtual bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const = 0;
    virtual bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const = 0;
    // Many points at once. Those that have no place there become NaN, and the answer false.
    virtual bool Project(std::span<const TPuntoCoord> points, std::span<vector2D> xy, int datum) const;

    virtual const char* Nombre_ID() const { return idName; }
    virtual const char* Nombre_Trad() const { return idName; }
    virtual DString Descripcion() const { return Nombre_Trad(); }
    virtual void GetParams(TParamsProy&, bool) {}
    virtual bool Coords_a_Proyeccion(const TPuntoCoordE& p, vector3D& v, int datum) const;
    virtual bool Proyeccion_a_Coords(const vector3D& v, TPuntoCoordE& p, int datum) const;
    virtual bool Calculos() { return true; }  // after a change of the parameters
    virtual void Set_Zona_UTM(const TZona&) {}
    virtual void Get_Zona_UTM(TZona& zone) const;
    virtual void SetUnidadMetros(bool) {}
    virtual bool LeeDatosStandard(const TDatosProyeccion& data, EProyeccion code, DString& error);
    virtual bool Proyeccion_Con_Sistema_Publico() const { return false; }
    virtual bool Proyeccion_Publica(bool) const { return false; }  // offered to the user
    virtual bool Proyeccion_a_ProyZona(const vector3D& v, TPuntoProyZona& p) const;
    virtual bool ProyZona_a_Proyeccion(const TPuntoProyZona& p, vector3D& v) const;
    virtual bool ProyZona_a_Coords(const TPuntoProyZona& p, TPuntoCoordE& c, int datum) const;
    virtual int Usa_Str_Zonas() const { return 0; }  // 1: UTM zones, 2: letters of a national grid
    virtual bool Usa_Coords_Str() const { return false; }
    virtual bool Usa_NS_Zona() const { return false; }
    // Ground length of one projected unit along x and y.
    virtual void Calcula_K(const TPuntoCoord&, double& kx, double& ky) const { kx = ky = 1; }
    virtual bool Corta_Rect_Rejilla(TRectCoord&) const { return false; }  // limits of the coordinate grid
    virtual void SetZonaOptima(const TPuntoCoord&) {}
    virtual bool Proy_a_Str(const TPuntoProyZona&, DString&) const { return false; }
    virtual bool Str_a_Proy(const char*, TPuntoProyZona&) const { return false; }
    virtual void GetFalseNE(vector2D& v) const { v = {0, 0}; }
    // How much more the coordinates of a newer edition of the same grid have, if these are some.
    virtual vector2D NewerOrigin(const vector2D&) const { return {0, 0}; }
    virtual bool Get_Puntos_Comprovacion(VectorS<TPuntoGrados>& degrees, VectorS<vector2D>& points,
                                         int& datum) const;
    virtual TProyeccionVirtual* Crea_Copia() const = 0;

    TProyeccionVirtual* CreaCopia() const;  // with units, offsets and check points; the caller's
    bool operator==(const TProyeccionVirtual& p) const;
    bool Verifica(DString& text) const;  // the self-test with the check points

protected:
    static bool MarkEmpty(std::span<const TPuntoCoord> points, std::span<vector2D> xy);  // for Proyecta
    static void SaveValues(DString& text, std::initializer_list<double> values);
    // The words behind the first one; false when one is missing or the projection can't be worked out.
    bool ReadValues(const TPalabrasStr& words, std::initializer_list<double*> values);
    // What all definition files have in common. False: the file hasn't just these keys.
    bool ReadShared(const TDatosProyeccion& data, EProyeccion code, int keys, DString& error);
};
