#pragma once

class wxGLCanvas;

// The display can do OpenGL, and the driver for it loads. Asked once; the window needn't be seen.
bool OpenGLDriverLoads(wxGLCanvas& window);
