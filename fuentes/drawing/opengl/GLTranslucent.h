#pragma once
class IDCOpenGL;

// What is painted while it lives becomes translucent as a whole, however many layers it has.
class GLTranslucent {
public:
    GLTranslucent(IDCOpenGL& gl, int alpha);
    ~GLTranslucent();
    GLTranslucent(const GLTranslucent&) = delete;
    GLTranslucent& operator=(const GLTranslucent&) = delete;

private:
    IDCOpenGL& gl_;
    const int alpha_;
    unsigned before_ = 0;  // a texture: the picture as it was
};
