/*
 * Fades several layers as one by mixing the former picture back over them. The constructor copies
 * the viewport into a texture, and the destructor draws that copy over the result with the weight
 * 255 - alpha. With alpha 64, the old picture counts 191/255 and the new one 64/255.
 */
#include "drawing/opengl/GLTranslucent.h"

#include "drawing/opengl/IDCOpenGL.h"

#include <GL/gl.h>

GLTranslucent::GLTranslucent(IDCOpenGL& gl, int alpha) : gl_(gl), alpha_(alpha) {
    GLint view[4];
    glGetIntegerv(GL_VIEWPORT, view);
    glGenTextures(1, &before_);
    glBindTexture(GL_TEXTURE_2D, before_);
    for (const GLenum size : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(GL_TEXTURE_2D, size, GL_NEAREST);
    glCopyTexImage2D(GL_TEXTURE_2D, 0, GL_RGB, view[0], view[1], view[2], view[3], 0);
    gl_.UnBindTexture();
}

// Lays the former picture over the new one, which changes nothing where they are the same.
GLTranslucent::~GLTranslucent() {
    // The attribute stack does not hold the matrices, so these are pushed and popped separately.
    glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_CURRENT_BIT | GL_TEXTURE_BIT);
    for (const GLenum effect : {GL_DEPTH_TEST, GL_CULL_FACE, GL_LIGHTING, GL_FOG}) glDisable(effect);
    IDCOpenGL::CancelClipRectXY();
    IDCOpenGL::Push2Matrix_Identity1();
    IDCOpenGL::PushMatrixTexture();
    glMatrixMode(GL_TEXTURE);
    glLoadIdentity();
    glMatrixMode(GL_MODELVIEW);
    gl_.SetBlend(true);
    glEnable(GL_TEXTURE_2D);
    glBindTexture(GL_TEXTURE_2D, before_);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    glColor4ub(255, 255, 255, GLubyte(255 - alpha_));
    glBegin(GL_QUADS);
    for (const auto& [x, y] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
        glTexCoord2i(x, y);
        // With identity matrices, -1 to 1 covers the whole viewport, so the copy lands on the
        // pixels it came from.
        glVertex2i(2 * x - 1, 2 * y - 1);
    }
    glEnd();
    IDCOpenGL::PopMatrixTexture();
    IDCOpenGL::Pop2Matrix();
    glPopAttrib();
    glDeleteTextures(1, &before_);
    gl_.UnBindTexture();
}
