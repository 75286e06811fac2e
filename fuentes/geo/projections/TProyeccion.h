#pragma once
#include <atomic>
#include <functional>
#include <memory>
#include <span>

#include "geo/positions/TZona.h"
#include "geo/projections/TProyeccionVirtual.h"

class TFicheroZKV;
class TStringNomFitx;
struct TMatriz3;
struct TRectIGd;

// A projection as maps, views, exports and dialogs hold it: between points on the ground and
// projected coordinates, in the units and with the shift that a map file asks for.
//
// A new one is empty and converts nothing. It has a definition of its own; copies are independent.
// Datums are positions in the datum list, -1 the internal one: they give the ellipsoid, points are
// expected on that datum already. Conversions answer false without a result. Any number of threads
// may convert at once; changes need the projection for themselves.
class TProyeccion {
public:
    TProyeccion() = default;
    TProyeccion(const TProyeccion& p) { *this = p; }
    TProyeccion& operator=(const TProyeccion& p);

    void Vacia();
    bool Es_NULL() const { return !def_; }
    bool operator==(const TProyeccion& p) const;  // the same projection, parameters, units and shift

    // A number below 65536 for this very definition, for those who store it by the thousand; it holds for
    // one run. 0 when empty. GetHandle2 looks it up anew.
    int GetHandle() const;
    int GetHandle2() const;

    // The definition, null when empty.
    const TProyeccionVirtual* Definition() const { return def_; }
    EProyeccion Get_Proyeccion() const { return def_ ? def_->codigo : PROY_None; }
    const char* Nombre_ID() const { return def_ ? def_->Nombre_ID() : ""; }
    const char* Nombre_Trad() const { return def_ ? def_->Nombre_Trad() : ""; }
    DString Descripcion() const { return def_ ? def_->Descripcion() : DString(); }
    int Datum_Preferido() const { return def_ ? def_->preferredDatum : -1; }
    bool GetUsaMetros() const;  // false only for latitude and longitude in degrees
    bool TieneOffsets() const { return def_ && def_->offsets.TieneOffsets(); }
    const TOffsetsProyeccion& Offsets() const;

    // These put another definition in place. False: there is none of that code or name, and it is empty now.
    bool Set_Proyeccion(EProyeccion code);  // stays as it is when it has the code already
    bool Set_Proyeccion(const char* name);  // also "UTM 31N", "SUTM33" and what map files call them
    bool Set_Proyeccion(int) = delete;
    void Set_Proyeccion_TM_en(double longitude);  // transverse Mercator with that central meridian
    void Verifica_TM_a_UTM();                     // a transverse Mercator that equals a UTM zone becomes it

    void Set_Zona_UTM(const TZona& zone);
    TZona Get_Zona_UTM() const;
    void SetZonaOptima(const TPuntoCoord& p);  // the UTM zone of the point
    void SetUnidadMetros(bool metres);         // latitude and longitude only
    void Set_propz(double factor_z);
    void Set_unidad_z(TEnumUnidades unit);
    void Set_unidad_xy(TEnumUnidades unit);
    void Set_offsets(const vector3D& v);
    void UseMetresForAltitudes();
    void ForgetOffsets();  // and the units: plain metres
    void ShiftToNewerOrigin(
        const vector2D& place);  // where such coordinates are of a newer edition of the grid
    // Its parameters, to be edited in place; Calculos() then, which is false when they make no sense.
    void GetParams(TParamsProy& parameters);
    bool Calculos();
    bool Verifica(DString& text) const;

    // z is the altitude, in the projection's unit and with its shift. -9999 stays: none.
    bool Coords_a_Proyeccion(const TPuntoCoord& p, vector3D& v, int datum) const;
    bool Coords_a_Proyeccion(const TPuntoCoord& p, vector2D& v, int datum) const;
    bool Coords_a_Proyeccion(const TPuntoCoordE& p, vector3D& v, int datum) const;
    // What reaches a pole ends in Mercator, which has none, where world maps do.
    bool Coords_a_Proyeccion(const TRectCoord& r, TRectIGd& v, int datum) const;
    double AltitudeInMetres(double stated) const;  // of a file that states its own beside x and y
    // Many points at once, several times as fast. Those without a place become NaN, and the answer false.
    bool Coords_a_Proyeccion(std::span<const TPuntoCoord> points, std::span<vector2D> xy, int datum) const;
    bool Proyeccion_a_Coords(const vector3D& v, TPuntoCoord& p, int datum) const;
    bool Proyeccion_a_Coords(const vector2D& v, TPuntoCoord& p, int datum) const;
    bool Proyeccion_a_Coords(const vector3D& v, TPuntoCoordE& p, int datum) const;
    bool Proyeccion_a_Coords(const TRectIGd& v, TRectCoord& r, int datum) const;
    // With the text of the zone or grid square, as the user reads and types them: in metres, without a shift.
    bool Coords_a_ProyZona(const TPuntoCoord& p, TPuntoProyZona& v, int datum) const;
    bool ProyZona_a_Coords(const TPuntoProyZona& v, TPuntoCoord& p, int datum) const;
    bool Proy_a_Str(const TPuntoProyZona& p, DString& text) const;  // as one text, where it has that form
    bool Str_a_Proy(const char* text, TPuntoProyZona& p) const;

    void Calcula_K(const TPuntoCoord& p, double& kx, double& ky) const;  // ground metres per projected unit
    bool Corta_Rect_Rejilla(TRectCoord& r) const;  // to where its coordinate grid is drawn; false: no limit
    void GetFalseNE(vector2D& v) const;
    bool Proyeccion_Con_Sistema_Publico() const { return def_ && def_->Proyeccion_Con_Sistema_Publico(); }
    bool Proyeccion_Publica(bool b) const { return def_ && def_->Proyeccion_Publica(b); }

    // In map files. Readers answer false with the reason. Guarda_IMP appends.
    void Guarda_IMP(DString& text) const;
    bool Lee_IMP(const char* text, DString& error);
    bool Guarda_Ozi(DString& name, DString& parameters, DString& error) const;
    bool Lee_OZI(const char* projection, const char* parameters, DString& error);
    void Guarda_ZNA(TFicheroZKV& file) const;
    void Lee_ZNA(TFicheroZKV& file);
    bool Grava_PRJ(const TStringNomFitx& name, DString& error, int datum) const;  // becomes NAME.PRJ
    bool Grava_PRJ(TFicheroZKV& file, DString& error, int datum) const;
    bool Lee_PRJ(const TStringNomFitx& name, DString& error, int& datum);
    bool Lee_PRJ(TFicheroZKV& file, DString& error, int& datum);
    bool Lee_PRJ_DEM(TFicheroZKV& file, DString& error, int& datum);  // lines of a key and its value
    bool Lee_PRJ_SHP(TFicheroZKV& file, DString& error, int& datum);  // well-known text
    // As other headers name them.
    bool Lee_ECW(const char* name, DString& error);
    bool Lee_DEM_HDR(const char* name, DString& error);
    bool Lee_DEM_AUX(const char* text, DString& error);

protected:
    // A definition of the registry, which stays there: it is copied before the first change.
    void UseShared(unsigned short key);

private:
    void Set(std::unique_ptr<TProyeccionVirtual> fresh);
    void ChangeOffsets(const std::function<void(TOffsetsProyeccion&)>& change);
    TProyeccionVirtual* Own();  // to change it; null when empty

    std::unique_ptr<TProyeccionVirtual> own_;
    const TProyeccionVirtual* def_ = nullptr;  // own_, or in the registry
    mutable std::atomic<int> key_{0};
};

// The projection behind a number that GetHandle gave.
class TProyeccionStock : public TProyeccion {
public:
    explicit TProyeccionStock(unsigned short key) { UseShared(key); }
};

// The same projection. Unless `strict`, degrees and metres of latitude and longitude are the same.
bool Misma_Proy(const TProyeccion& a, const TProyeccion& b, bool strict);

// The matrix that takes a rectangle from one projection and datum to another, as well as a matrix can:
// an affine one, or one through all four corners.
bool Crea_Matriz_Transf_Proys(const TRectIGd& r, const TProyeccion& from, int fromDatum,
                              const TProyeccion& to, int toDatum, TMatriz3& m, bool fourPoints);

// In what exported coordinates are written; the user chooses it before an export.
extern TProyeccion ProyeccionExport;
extern int DatumExport;
