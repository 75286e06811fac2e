#pragma once
#include "drawing/IDC.h"

// One picture with all that a drawing context draws, to be painted by every back end and looked at.
inline constexpr int kSceneWidth = 960, kSceneHeight = 800;
void PaintScene(IDC& dc);

// The program's own fonts and line styles, while it lives.
struct SceneResources {
    SceneResources();
    ~SceneResources();
};

// Pixels that a person would expect of it, away from edges.
struct ScenePoint {
    const char* what;
    TPointIG at;
    TColorIG color;
    int tolerance = 4;           // of each channel
    bool only_software = false;  // OpenGL draws it in another way
};
extern const std::vector<ScenePoint> kScenePoints;

// Writes NAME.ppm into the folder that the environment variable PICTURES names, if there is one.
void ShowScene(const TDibIG& dib, const char* name);
