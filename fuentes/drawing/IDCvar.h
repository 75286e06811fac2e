#pragma once
#include "drawing/IDC.h"
#include "geo/views/ViewTransform.h"

// A drawing context that knows where its world lies on the screen.
//
// The context sets the matrices first, then draws; its pushes and pops balance within a paint.
class IDCvar : public IDC, public TInterfaceGraficoCVAR {
public:
    // For contexts whose matrices also go to OpenGL: with an offset in depth and fog, and the depth
    // level of what follows.
    virtual bool Activa_Matrix4x4_OpenGL(float, bool) { return false; }
    virtual void Desactiva_Matrix4x4_OpenGL() {}
    virtual void Set_Z_Level_OpenGL(int, int) {}

    // The pixels of a segment between two points of cvarw_matrix; false when it lies behind the viewer.
    bool ClipLineW(const vector3D& a, const vector3D& b, TPointIG& outA, TPointIG& outB);

    // Clips the polyline in the point buffer, with the answers of cvar_matrix in the auxiliary one.
    // The count may grow by one.
    void BuffersClipPerspectiveYDownW(int& count, int row, bool closed);

    // A polyline as wide on the ground as given, at least minWidth pixels.
    void PolylineGvar(const TPointIG* points, int count, float width, int minWidth);
};
