#pragma once
#include "geo/math/Vector2D.h"
#include "geo/plane/TRectIG.h"

class TDibIG;

// What textures take, over several of them.
struct TEstadoTexturas {
    int loaded = 0;
    int resident = 0;  // in graphics memory
    double bytes = 0;
};

// An OpenGL texture, and where the points of a picture lie on it.
//
// All functions but `cvar` need the rendering context current, the destructor too when a texture is loaded.
// Nobody else deletes its name.
class TTexturaIG {
public:
    TTexturaIG() = default;
    ~TTexturaIG() { Vacia(); }
    TTexturaIG(const TTexturaIG&) = delete;
    TTexturaIG& operator=(const TTexturaIG&) = delete;

    void Vacia();
    void CreaID2();  // asks for a name when there is none
    // Loads the picture into its name: 0, or the error of OpenGL. It may change the picture's depth, the
    // order of its rows and its size to what is loaded.
    int CreateOpenGL(TDibIG& dib, int = 0);

    // From a point of the picture to the texture. False: nothing loaded, or outside of a clamped one.
    bool cvar(const vector2D& p, double& s, double& t) const;
    bool cvar(const vector2D& p, vector2D& st) const { return cvar(p, st.x, st.y); }
    void Obten_Rect_Extremos(vector2D (&corners)[4]) const;  // of the texture, in the picture

    double Memoria_Usada() const;
    bool EsResidente() const;
    void IncreInfoEstado(TEstadoTexturas& state) const;

    int kind = 0;  // 2: of two dimensions; others: of one
    int width = 0, height = 0;
    int size = 0;  // the side in texels; 0 and below: nothing loaded
    int origin_x = 0, origin_y = 0;
    double scale = 1;
    bool clamp = true;   // false: it repeats
    bool blend = false;  // while enabled, alpha counts and depth doesn't
    int bits = 0;        // per texel
    bool flip_y = true;
    bool flip_bitmap = true;  // pictures are loaded bottom row first
    unsigned name = 0;
};

// Whether both sides are powers of two between min and max; for Es2n2n also equal, and 2 at least.
bool Es2n2m(const TRectIG& rect, int max, int min);
bool Es2n2n(const TRectIG& rect, int max, int min);

// Set for good when the driver refuses other sides than powers of two: textures are then padded.
inline bool wFORCE_TEXTURES_2N2M = false;
int PowerOfTwoSide(int side);  // the smallest power of two that isn't below it
