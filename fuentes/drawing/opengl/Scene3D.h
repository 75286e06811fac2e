#pragma once
#include "base/Vectors.h"
#include "geo/colours/TColorIG.h"
#include "geo/math/Vector3D.h"

// What 3D drawing hands to IDCOpenGL beside points: fog, lights, recorded lists, coloured lines.

struct TFogOpenGL {
    int mode = 2;  // 0 exponential, 1 its square, 2 linear
    TColorIG color = TColoresIG::Gray;
    double density = 0.35;        // exponential
    double start = 1.0, end = 5;  // linear
};

// One parameter of a light (target GL_LIGHT0 and so on) or of the material (GL_FRONT, GL_FRONT_AND_BACK).
struct TLuzOpenGL {
    TLuzOpenGL() = default;
    TLuzOpenGL(int parameter, int target, const float* four_values);

    int parameter = 0, target = 0;
    float values[4] = {};
};

// A new list holds one light from above and a grey material.
class TLucesOpenGL : public VectorS<TLuzOpenGL> {
public:
    TLucesOpenGL();
    void Anyade(int parameter, int target, double a, double b, double c, double d);
};

// Drawing that OpenGL recorded, to be played again in the same rendering context.
class TListaIG {
public:
    TListaIG() = default;
    ~TListaIG() { Vacia(); }
    TListaIG(const TListaIG&) = delete;
    TListaIG& operator=(const TListaIG&) = delete;

    void Vacia();
    void CreaID2();    // asks for a name when there is none
    bool Has() const;  // false: to be recorded, for the first time or because the context is another one

    int name = -1;
    int generation = 0;  // of the rendering context
};

struct TColorF {
    float red = 0, green = 0, blue = 0;

    TColorF() = default;
    TColorF(const TColorIG& c) : red(c.Red() / 255.f), green(c.Green() / 255.f), blue(c.Blue() / 255.f) {}
};

struct vector3Dex : vector3D {
    TColorIG color;
    double parameter = 0;  // grows along the line
};

class TPolilinea3DEx : public VectorS<vector3Dex> {
public:
    using VectorS<vector3Dex>::VectorS;
    // What lies at x between points i and i + 1, but for its parameter. False: both are at one place.
    bool Interpola(int i, double x, vector3Dex& out) const;
};

struct TCalidadQuadText {
    double area = 0;  // twice that of the first triangle on the screen, in pixels
    double second = 0;
};
