#pragma once
#include <memory>
#include <vector>

#include "drawing/imagefiles/TDibIGformat.h"
#include "drawing/opengl/TTexturaIG.h"

class IDCOpenGL;

// A picture on the faces of a 3D object. It keeps its bitmap, for each new rendering context needs it again.
class TTextura3Di {
public:
    ~TTextura3Di();
    bool Lee(const TStringNomFitx& name, DString& error, bool loadBitmap);  // sides of 32, 64 ... 1024
    void CambiaBMP32alpha();
    void CargaTextura(IDCOpenGL& gl);  // unless this context has it
    int Size() const { return texture.size > 0 ? texture.size : bitmap_.Width(); }

    TStringNomFitx file;
    TTexturaIG texture;
    int value = -1;

private:
    void Release();

    TDibIGformat bitmap_;
    int generation_ = 0;  // of the rendering context
};

// The textures of one object, each file once.
class TTexturas3Di {
public:
    TTextura3Di* TextActivada() const { return active_; }  // may be null
    // `name` is relative to the object's file, in any letter case. `clamp`: it doesn't repeat.
    bool ActivaTexturaBMP(const char* name, const TStringNomFitx& objectFile, bool transparent, int value,
                          bool clamp, DString& error, bool loadBitmap);

    std::vector<std::unique_ptr<TTextura3Di>> all;

private:
    TTextura3Di* active_ = nullptr;
};
