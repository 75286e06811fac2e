/*
 * Models each drawing command as a class that reads its arguments once and can then be painted
 * again and again. The base class holds what the pieces share: points, colour, width, texture, and
 * the helpers for splitting text, shading and picking. Many derived classes only demand another
 * number of fields and inherit the painting, so a change in a parent's Pinta reaches them as well.
 * Push and pop pieces work through a counter in the owner and affect the pieces that come after
 * them.
 */
#pragma once
#include <vector>

#include "base/DString.h"
#include "geo/colours/TColorIG.h"
#include "geo/math/Matrices.h"

class IDCOpenGL;
class TObjeto3D;
class TTextura3Di;
class TTexturaIG;

// The pieces of a 3D object: faces, solids, lines, and changes of the matrix. Swept surfaces:
// TElementoQuads.h.
//
// Lee takes the arguments of a 3DI command. It throws TXErrorObjeto3D to stop the reading, or appends to
// `error` to have only this piece left out.
class TElementoObj3D {
public:
    explicit TElementoObj3D(TObjeto3D* owner) : owner(owner) {}
    virtual ~TElementoObj3D() = default;

    // Call it once, on a fresh piece: several versions append to `points`, and a second call would
    // add to the old ones.
    virtual void Lee(const DString& arguments, DString& error) = 0;
    // `selectedPoint` is an index in `points` unless a piece counts otherwise; one out of range,
    // such as -1, marks nothing.
    virtual void Pinta(IDCOpenGL& gl, bool selected, int selectedPoint) = 0;
    // True with the index in `point` when one of the points is near the pixel. Pieces that keep
    // this version are never found by a point.
    virtual bool Busca(IDCOpenGL& /*gl*/, const vector2D& /*pixel*/, int& /*point*/) const { return false; }

    static vector3D Lee_Punto(const DString& text);  // "[x,y,z]"; anything else is the origin

    // Not owned, and used while reading and painting, so it must outlive the piece.
    TObjeto3D* owner;
    // The order has meaning: normals, box faces, texture coordinates and the index from Busca rely
    // on it.
    std::vector<vector3D> points;
    TColorIG colour;
    int width = 1;
    int line = -1;                   // of the file
    // A swept surface needs it set before Lee, which makes texture coordinates only when there is
    // one.
    TTextura3Di* texture = nullptr;  // the owner's

protected:
    // At most `most` fields; the last one takes the rest.
    static std::vector<DString> Fields(const DString& text, const char* separator, int most = -1);
    // Throws `complaint` when there are fewer than `count` fields; callers can then index up to
    // count - 1 without checking.
    static std::vector<DString> Exactly(int count, const DString& text, const char* complaint);
    bool Busca_punts(IDCOpenGL& gl, const vector2D& pixel, int& point) const;
    void Pinta_Punt_Select(IDCOpenGL& gl, int point) const;  // nothing for one that it hasn't
    void SetShadedColour(IDCOpenGL& gl, const vector3D& normal, bool twoSided) const;
    void PaintFace(IDCOpenGL& gl, const std::vector<vector2D>& textureCoordinates) const;  // too few: plain
    TTexturaIG* Texture(IDCOpenGL& gl) const;                                              // null without one
};

// Those whose points can be picked.
class PickableElement : public TElementoObj3D {
public:
    using TElementoObj3D::TElementoObj3D;
    bool Busca(IDCOpenGL& gl, const vector2D& pixel, int& point) const override {
        return Busca_punts(gl, pixel, point);
    }
};

class TElementoTriang3D : public PickableElement {
public:
    using PickableElement::PickableElement;
    void Lee(const DString& arguments, DString&) override {
        ReadCorners(3, arguments, "More parameters needed in Triangle");
    }
    void Pinta(IDCOpenGL& gl, bool selected, int selectedPoint) override;

    // Of length 1, on the side from which the corners run counterclockwise.
    vector3D normal;

protected:
    // `count` must be at least 3, because the normal comes from the first three corners.
    void ReadCorners(int count, const DString& arguments, const char* complaint);
};

class TElementoQuad3D : public TElementoTriang3D {
public:
    using TElementoTriang3D::TElementoTriang3D;
    // The inherited Pinta knows a quad by its four points, and only then uses the texture.
    void Lee(const DString& arguments, DString&) override { ReadCorners(4, arguments, "Error reading Quad"); }
};

// Convex; the VRML reader fills it.
class TElementoPolygon3D : public TElementoObj3D {
public:
    using TElementoObj3D::TElementoObj3D;
    // No text to parse: points, normal and texture coordinates are filled in directly.
    void Lee(const DString&, DString&) override {}
    void Pinta(IDCOpenGL& gl, bool, int) override;

    vector3D normal{0, 0, 1};
    // One for each point, in the same order.
    std::vector<vector2D> textureCoordinates;
};

class TElementoCono3D : public PickableElement {
public:
    using PickableElement::PickableElement;
    void Lee(const DString& arguments, DString&) override {
        ReadTube(Exactly(4, arguments, "Error reading Cone"));
    }
    void Pinta(IDCOpenGL& gl, bool selected, int selectedPoint) override;

    // The first belongs to points[0], the second to points[1].
    double radius[2] = {};

protected:
    // Needs three fields at least: both ends and a radius. The last field is the radius at the
    // second end.
    void ReadTube(const std::vector<DString>& fields);
};

class TElementoCylinder3D : public TElementoCono3D {
public:
    using TElementoCono3D::TElementoCono3D;
    void Lee(const DString& arguments, DString&) override {
        ReadTube(Exactly(3, arguments, "Error reading Cylinder"));
    }
};

class TElementoElipsoide3D : public PickableElement {
public:
    using PickableElement::PickableElement;
    void Lee(const DString& arguments, DString&) override;
    void Pinta(IDCOpenGL& gl, bool selected, int) override;

    // radii.x goes with firstAxis and radii.y with secondAxis. A sphere reads no axes and is
    // painted with these defaults.
    vector3D radii{0, 0, 0}, firstAxis{1, 0, 0}, secondAxis{0, 1, 0};
};

class TElementoEsfera3D : public TElementoElipsoide3D {
public:
    using TElementoElipsoide3D::TElementoElipsoide3D;
    void Lee(const DString& arguments, DString&) override;
};

class TElementoPrisma3D : public TElementoObj3D {
public:
    using TElementoObj3D::TElementoObj3D;
    void Lee(const DString& arguments, DString&) override;
    void Pinta(IDCOpenGL& gl, bool, int) override;

protected:
    // Appends the eight corners in the order that the faces in Pinta count on.
    void SetBox(const vector3D& centre, const vector3D& size);
};

class TElementoCubo3D : public TElementoPrisma3D {
public:
    using TElementoPrisma3D::TElementoPrisma3D;
    void Lee(const DString& arguments, DString&) override;
};

class TElementoLinea : public PickableElement {
public:
    using PickableElement::PickableElement;
    void Lee(const DString& arguments, DString&) override;
    void Pinta(IDCOpenGL& gl, bool selected, int selectedPoint) override;
};

class TElementoCircle : public TElementoObj3D {
public:
    using TElementoObj3D::TElementoObj3D;
    void Lee(const DString& arguments, DString&) override;
    void Pinta(IDCOpenGL& gl, bool selected, int) override;

    // The centre is kept apart because `points` holds only the rim; a selected disc draws its
    // spokes from it.
    vector3D centre, normal;
};

class TElementoDisco : public TElementoCircle {
public:
    using TElementoCircle::TElementoCircle;
    void Pinta(IDCOpenGL& gl, bool selected, int) override;
};

// Changes the matrix for what follows, up to its TElementoPop.
class TElementoPush : public TElementoObj3D {
public:
    using TElementoObj3D::TElementoObj3D;
    void Pinta(IDCOpenGL& gl, bool, int) override;
    // Each Lee of the push pieces ends here, so that a matrix is never set without its level being
    // counted.
    void SetPushMatrix(const TMatriz4& value);  // throws when they are nested too deeply

    TMatriz4 matrix;
};

class TElementoPushScale : public TElementoPush {
public:
    using TElementoPush::TElementoPush;
    void Lee(const DString& arguments, DString&) override;
};

class TElementoPushTrans : public TElementoPush {
public:
    using TElementoPush::TElementoPush;
    void Lee(const DString& arguments, DString&) override {
        // A text that isn't a vector reads as the origin, and so moves nothing.
        SetPushMatrix(TMatriz4Desp(Lee_Punto(arguments)));
    }
};

class TElementoPushTurn : public TElementoPush {
public:
    using TElementoPush::TElementoPush;
    void Lee(const DString& arguments, DString&) override;
};

// Closes the latest open push, once in the count of the reading and again on the OpenGL stack at
// each painting.
class TElementoPop : public TElementoObj3D {
public:
    using TElementoObj3D::TElementoObj3D;
    void Lee(const DString&, DString&) override;
    void Pinta(IDCOpenGL& gl, bool, int) override;
};
