#pragma once
#include <atomic>
#include <vector>

#include "base/threads/TCriticalSectionZKV.h"

// Names of OpenGL textures whose bitmaps are gone.
//
// Any thread condemns names; the painting thread deletes them all at the start of the next frame or when the
// 3D view closes, with the rendering context current.
class TTexturasCondenadas {
public:
    void CondenaTextura(unsigned name);
    void Borra_Texturas_Condenadas();
    void Forget();   // the rendering context that they belong to is gone
    void Abandon();  // painting has ended for good: names waiting and those to come are forgotten
    int Numero();    // names waiting

private:
    std::vector<unsigned> names_;
    bool abandoned_ = false;
    TCriticalSectionZKV lock_;
};

// Which rendering context textures belong to: counts up whenever the window system replaces it.
inline std::atomic<int> auto_idgl = 0;

TTexturasCondenadas& TexturasCondenadas();  // the one list, there at any time of the program

void ZkvOpenGL_DeleteTexture(int name);  // condemns it
