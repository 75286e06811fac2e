#pragma once
#include <memory>
#include <vector>

#include "base/TStringNomFitx.h"
#include "geo/colours/TColorIG.h"
#include "geo/math/Vector3D.h"

class IDCOpenGL;
class TDibIGyMask;
class TElementoObj3D;
class TFicheroZKV;
class TListaIG;
class TMonitorProc;
class TObjeto3Dmatrix;
class TTexturas3Di;
struct TEstadoTexturas;

// What stops the reading of an object.
struct TXErrorObjeto3D {
    DString message;
};

// A small scene of faces and solids, for the icons of the 3D view (docs/objects-3d.md).
//
// Its own frame has z upwards, and things that move face along +x. It is recorded into a display list when
// first painted in a rendering context, so later changes don't show. Main thread only.
class TObjeto3D {
public:
    TObjeto3D();
    ~TObjeto3D();

    // ---- Reading. After a failure it holds what was read so far ----
    // "3di", "wrl" or "kml", and then NAME.EXT.matrix when there is one.
    bool Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor = nullptr);
    bool Lee_3DI(const TStringNomFitx& file, DString& error, TMonitorProc* monitor = nullptr);
    // `echo` may be null; it gets each line as it was understood.
    bool Lee_3DI(TFicheroZKV& input, TFicheroZKV* echo, DString& error, TMonitorProc* monitor = nullptr);
    bool Lee_WRL(const TStringNomFitx& file, DString& error, TMonitorProc* monitor = nullptr);
    // it stays empty
    bool Lee_KML(const TStringNomFitx& file, DString& error, TMonitorProc* monitor = nullptr);
    bool Lee_DWG(const TStringNomFitx&, DString&, TMonitorProc* = nullptr) { return false; }
    bool Activa_Textura(const DString& arguments, DString& error);
    static void Lee_Color(TColorIG& colour, const DString& text);  // "(r,g,b)"; else it throws

    // ---- Painting, in the matrices of the scene. Angles are radians ----
    // `heading` turns it about z, counter-clockwise from +x; `pitch` about x, by 60 degrees at most; half of
    // `roll` lifts its nose.
    void Pinta(const vector3D& position, IDCOpenGL& gl, float heading, float scale, float pitch,
               float verticalScale, float roll);
    void Pinta_Elementos(IDCOpenGL& gl);
    void Busca(IDCOpenGL& gl, const vector2D& pixel, int& line, int& point) const;  // -1: no vertex there
    bool TieneTransparencias() const { return transparent_; }
    void IncreInfoEstado(TEstadoTexturas& state) const;
    TDibIGyMask* GetIcon2D();  // NAME.EXT.bmp; null without it

    int Numero() const { return int(elements.size()); }

    std::vector<std::unique_ptr<TElementoObj3D>> elements;  // in the order of painting
    const std::unique_ptr<TTexturas3Di> textures;
    std::unique_ptr<TObjeto3Dmatrix> matrix;  // may be null
    TStringNomFitx file;
    vector3D centre{0, 0, 0};  // this point stands at the position
    double scale = 1;
    bool xFacesView = false, zFacesView = false;
    bool solid = true;  // else cones and cylinders are wires
    bool loadsTextures = true;
    vector2D entryPoint{0, 0};  // of a VRML file: latitude and longitude
    int selectedLine = -1, selectedPoint = -1;
    int pushes = 0;  // not yet undone, while it is read or painted

private:
    void Clear();
    void Record(IDCOpenGL& gl);

    std::unique_ptr<TListaIG> list_;
    std::unique_ptr<TDibIGyMask> icon_;
    bool transparent_ = false;
};

// An object that waits to be painted.
struct TObjetoZ {
    TObjeto3D* object = nullptr;
    vector3D position;
    double a = 0, b = 0, c = 0;
    vector3D labelPosition;
    DString label;
    double depth = 0;
};

// Objects by ascending depth.
class TListaObjetosZ : public std::vector<TObjetoZ> {
public:
    // Answers its index. The label counts only with its position.
    int Anyade(TObjeto3D* object, const vector3D& position, double a, double b, double c, double depth,
               const vector3D* labelPosition, const char* label);
};
