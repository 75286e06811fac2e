#include "drawing/opengl/TTexturasCondenadas.h"

#include <GL/gl.h>

void TTexturasCondenadas::CondenaTextura(unsigned name) {
    TCriticalSectionZKVEntra lock(crit_);
    if (!abandonada_) names_.push_back(name);
}

void TTexturasCondenadas::Borra_Texturas_Condenadas() {
    TCriticalSectionZKVEntra lock(crit_);
    if (names_.empty()) return;
    glDeleteTextures(GLsizei(names_.size()), names_.data());
    names_.clear();
}

void TTexturasCondenadas::Olvida() {
    TCriticalSectionZKVEntra lock(crit_);
    names_.clear();
}

void TTexturasCondenadas::Abandona() {
    TCriticalSectionZKVEntra lock(crit_);
    abandonada_ = true;
    names_ = {};
}

int TTexturasCondenadas::Numero() {
    TCriticalSectionZKVEntra lock(crit_);
    return int(names_.size());
}

TTexturasCondenadas& TexturasCondenadas() {
    // Never destroyed: bitmaps of static objects drop their textures later than any static would live.
    static TTexturasCondenadas& list = *new TTexturasCondenadas;
    return list;
}

void ZkvOpenGL_DeleteTexture(int name) { TexturasCondenadas().CondenaTextura(unsigned(name)); }
