#pragma once
#include <array>

#include "dem3d/objects/TElementoObj3D.h"

// Smooth surfaces that a profile sweeps: along a path, or round an axis.

// A profile or path. `scales`: one number for each point.
class TElementoPolilinea : public PickableElement {
public:
    using PickableElement::PickableElement;
    void Lee(const DString& text, DString& error) override;
    // point:scale:point ...
    bool LeeEscalar(const DString& text, std::vector<double>& scales, DString& error);
    void Pinta(IDCOpenGL& gl, bool, int selectedPoint) override;

    std::vector<double> Calcula_Distancias() const;  // of each point from the first, along it
    vector3D Calcula_Normal() const;                 // of the area that it goes round; not of length 1
    void Deforma(const vector3D& origin, const vector3D& offset, double factor);
    void Inserta_Interpolando(int first, int count, std::vector<double>& scales);  // before that point
};

using TQuadExtr = std::array<size_t, 4>;  // its corners among the points

class TElementoQuads : public TElementoObj3D {
public:
    using TElementoObj3D::TElementoObj3D;
    void Pinta(IDCOpenGL& gl, bool selected, int) override;

    std::vector<TQuadExtr> quads;
    std::vector<vector3D> normals;             // for each point
    std::vector<vector2D> textureCoordinates;  // the same, with a texture
    bool invertedNormals = false;

protected:
    // More sections where the scale changes sharply, which would bend the texture.
    static void Anyade_Puntos_AntiTrapecios(TElementoPolilinea& line, std::vector<double>& scales);
    // `along`: the distance of each section from the first.
    void Crea_Quads(const std::vector<TElementoPolilinea>& sections, const std::vector<double>& along);

    TElementoPolilinea profile_{owner};
};

class TElementoXtrusion : public TElementoQuads {
public:
    using TElementoQuads::TElementoQuads;
    void Lee(const DString& arguments, DString& error) override;
    void Pinta(IDCOpenGL& gl, bool selected, int selectedPoint) override;

private:
    TElementoPolilinea path_{owner};
    vector3D origin_;
};

class TElementoRevolution : public TElementoQuads {
public:
    using TElementoQuads::TElementoQuads;
    void Lee(const DString& arguments, DString& error) override;
    void Pinta(IDCOpenGL& gl, bool selected, int) override;

private:
    vector3D axisFrom_, axisTo_;
};
