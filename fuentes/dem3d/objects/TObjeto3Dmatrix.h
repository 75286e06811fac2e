#pragma once
#include <vector>

#include "base/TStringNomFitx.h"
#include "geo/math/Matrices.h"

// One line of a matrix file.
struct TTransformacionMat3D {
    enum Kind { Nothing, Translation, Scale, Turn } kind = Nothing;
    vector3D vector{0, 0, 0};  // the translation, or the axis of length 1
    double value = 0;          // the scale, or radians

    void Lee(const DString& line);  // what makes no sense is Nothing
    DString Guarda() const;
    void GetMatrix(TMatriz4& matrix) const;
    const char* nom() const;
};

// What places a 3D object within its own frame: the file NAME.EXT.matrix beside it. The last line acts first.
class TObjeto3Dmatrix {
public:
    TObjeto3Dmatrix() { Calcula(); }
    bool Lee(const TStringNomFitx& objectFile);  // false: there is none
    bool Guarda(const TStringNomFitx& objectFile);
    void Calcula();  // after a change of the steps
    void Vacia();

    TStringNomFitx file;
    std::vector<TTransformacionMat3D> steps;
    TMatriz4 matrix;
    double columns[16];  // as OpenGL takes it
};
