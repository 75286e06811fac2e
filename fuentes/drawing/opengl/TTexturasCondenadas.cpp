/*
 * Gathers texture names under a lock and hands them to OpenGL in one call, so that whoever drops a
 * bitmap needs no rendering context. After Abandon, names are no longer taken, and nothing undoes
 * that.
 */
#include "drawing/opengl/TTexturasCondenadas.h"

#include <GL/gl.h>

void TTexturasCondenadas::CondenaTextura(unsigned name) {
    TCriticalSectionZKVEntra lock(lock_);
    if (!abandoned_) names_.push_back(name);
}

void TTexturasCondenadas::Borra_Texturas_Condenadas() {
    TCriticalSectionZKVEntra lock(lock_);
    if (names_.empty()) return;
    glDeleteTextures(GLsizei(names_.size()), names_.data());
    names_.clear();
}

// Makes no OpenGL call: in a new context the same numbers may name other textures.
void TTexturasCondenadas::Forget() {
    TCriticalSectionZKVEntra lock(lock_);
    names_.clear();
}

void TTexturasCondenadas::Abandon() {
    TCriticalSectionZKVEntra lock(lock_);
    abandoned_ = true;
    names_ = {};
}

int TTexturasCondenadas::Numero() {
    TCriticalSectionZKVEntra lock(lock_);
    return int(names_.size());
}

TTexturasCondenadas& TexturasCondenadas() {
    // Never destroyed: bitmaps of static objects drop their textures later than any static would live.
    static TTexturasCondenadas& list = *new TTexturasCondenadas;
    return list;
}

void ZkvOpenGL_DeleteTexture(int name) { TexturasCondenadas().CondenaTextura(unsigned(name)); }
