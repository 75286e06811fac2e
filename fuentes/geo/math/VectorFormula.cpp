/*
 * Reads a vector from text, leaving v alone if ReadComponents fails.
 */
#include "base/TLectorFormulas.h"
#include "geo/math/Vector3D.h"

bool TLectorFormulas::Lee_Vector(const DString& t, vector3D& v, bool) {
    double p[3];
    if (ReadComponents(t, p)) v = vector3D(p[0], p[1], p[2]);
    return true;
}
