/*
 * Gives tests an OpenGL context that paints into memory. The constructor goes from display to
 * surface to context, makes it current and only then prepares dc for painting. Any step that fails
 * leaves ok false, so a test has to check ok before it uses gl() or At. The destructor goes back
 * in the opposite order.
 */
#pragma once
#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GL/gl.h>

#include "drawing/IDC.h"
#include "drawing/opengl/IDCOpenGL.h"

// A rendering context without a screen, current while this object lives, and a drawing context that paints
// there.
class GLContext {
public:
    explicit GLContext(int width = 100, int height = 100) {
        display_ = eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
        const EGLint wanted[] = {EGL_SURFACE_TYPE,
                                 EGL_PBUFFER_BIT,
                                 EGL_RENDERABLE_TYPE,
                                 EGL_OPENGL_BIT,
                                 EGL_RED_SIZE,
                                 8,
                                 EGL_DEPTH_SIZE,
                                 24,
                                 EGL_NONE};
        const EGLint size[] = {EGL_WIDTH, width, EGL_HEIGHT, height, EGL_NONE};
        EGLConfig config = nullptr;
        EGLint found = 0;
        // eglBindAPI has to come before the context is created, because EGL otherwise makes one
        // for OpenGL ES. Leaving here keeps the surface and the context at their empty values.
        if (!eglInitialize(display_, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_API) ||
            !eglChooseConfig(display_, wanted, &config, 1, &found) || !found)
            return;
        surface_ = eglCreatePbufferSurface(display_, config, size);
        context_ = eglCreateContext(display_, config, EGL_NO_CONTEXT, nullptr);
        if (!eglMakeCurrent(display_, surface_, surface_, context_)) return;
        IDCOpenGL::Incrementa_idgl();

        dc.width = float(width);
        dc.height = float(height);
        DString error;
        ok = dc.BeginPaintDBuffer(0, this, 3, false) && dc.BeginOpenGL("test", error);
        dc.opengl_active = ok;
    }
    ~GLContext() {
        // Comes first, while the context is still current: OpenGL objects can only be released in
        // a current one.
        dc.Cerrar();
        // A context that is current isn't really destroyed until it is let go.
        eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
        eglDestroyContext(display_, context_);
        eglDestroySurface(display_, surface_);
    }

    IDCOpenGL& gl() { return *dc.opengl; }

    // What was painted so far; alpha 0.
    TColorIG At(int x, int y) {
        uint8_t c[4] = {};
        // OpenGL counts rows from the bottom and callers from the top: with a height of 100, y = 0
        // is row 99.
        glReadPixels(x, int(dc.height) - 1 - y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, c);
        return TColorIG(c[0], c[1], c[2]);
    }

    IDC dc;
    bool ok = false;

private:
    EGLDisplay display_ = EGL_NO_DISPLAY;
    EGLSurface surface_ = EGL_NO_SURFACE;
    EGLContext context_ = EGL_NO_CONTEXT;
};
