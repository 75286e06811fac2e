/*
 * Supplies the behaviour that projection definitions share, so that a subclass need only add its
 * own formulas between degrees and projected metres. Conversions of positions pass through degrees
 * on the requested datum and then through the subclass's Grados_a_Proyeccion or
 * Proyeccion_a_Grados. Comparison and dialogs reach the parameters through a TParamsProy list,
 * whose entries point into the definition instead of holding values. Copying, the self-test and
 * the reading of definition files build on the same virtual methods.
 */
#include "geo/projections/TProyeccionVirtual.h"

#include "geo/positions/TPuntoCoordE.h"
#include "geo/projections/TDatosProyeccion.h"

// Units must match exactly, while numbers have a tolerance of 0.001: a factor_z of 1.0005 still
// counts as plain metres, 0.3048 does not.
bool TOffsetsProyeccion::TieneOffsets() const {
    return xyUnit != UNI_Metre || zUnit != UNI_Metre || std::fabs(factor_z - 1) > 0.001 ||
           std::fabs(offsets.x) > 0.001 || std::fabs(offsets.y) > 0.001 || std::fabs(offsets.z) > 0.001;
}

bool TOffsetsProyeccion::operator==(const TOffsetsProyeccion& o) const {
    // Trusts the stored flags, not the values, so withOffsets has to be brought up to date after a
    // change to units or shift. With both flags down the numbers are not looked at.
    if (!withOffsets && !o.withOffsets) return true;
    return xyUnit == o.xyUnit && zUnit == o.zUnit && std::fabs(factor_z - o.factor_z) <= 0.001 &&
           std::fabs(offsets.x - o.offsets.x) <= 0.001 && std::fabs(offsets.y - o.offsets.y) <= 0.001 &&
           std::fabs(offsets.z - o.offsets.z) <= 0.001;
}

bool TParamProy::operator==(const TParamProy& p) const {
    if (tipo != p.tipo) return false;
    switch (tipo) {
        case Angulo:
        case Real:
            // A parameter whose pointer was not set equals nothing, not even itself. Angles and
            // reals may differ by 1e-6.
            return valor && p.valor && isLatitude == p.isLatitude && std::fabs(*valor - *p.valor) <= 1e-6;
        case Integer:
            return whole && p.whole && *whole == *p.whole;
        case NorteSur:
            return norte && p.norte && *norte == *p.norte;
        case Character:
            return character && p.character && *character == *p.character;
    }
    return false;
}

// Only the address of the value is kept, here as in the other Anyade methods, so the definition
// must outlive the list and an edit through the list changes it directly.
void TParamsProy::Anyade_Coord(double& value, const char* name, bool isLatitude) {
    TParamProy& p = Nuevo(TParamProy::Angulo, name);
    p.valor = &value, p.isLatitude = isLatitude;
}

void TParamsProy::Anyade_Double(double& value, const char* name) {
    Nuevo(TParamProy::Real, name).valor = &value;
}

void TParamsProy::Anyade_int(int& value, const char* name, int least, int most) {
    TParamProy& p = Nuevo(TParamProy::Integer, name);
    p.whole = &value, p.minimo = least, p.maximo = most;
}

void TParamsProy::Anyade_char(char& value, const char* name, int least, int most) {
    TParamProy& p = Nuevo(TParamProy::Character, name);
    p.character = &value, p.minimo = least, p.maximo = most;
}

void TParamsProy::Anyade_NS(bool& north, const char* name) {
    Nuevo(TParamProy::NorteSur, name).norte = &north;
}

TParamProy& TParamsProy::Nuevo(TParamProy::Tipo type, const char* name) {
    // The parameter lives on the heap and the list takes its pointer, so the reference given back
    // stays good for filling in the fields when the list grows.
    TParamProy* p = new TParamProy;
    p->tipo = type, p->nombre = name;
    Anyade(p);
    return *p;
}

bool TProyeccionVirtual::Coords_a_Proyeccion(const TPuntoCoordE& p, vector3D& v, int datum) const {
    try {
        TPuntoGrados g;
        if (!p.A_Grados(g, datum)) return false;
        // The altitude goes in first, so a subclass that writes only x and y still hands it on.
        v.z = g.alt;
        return Grados_a_Proyeccion(g, v, datum);
    } catch (...) {
        return false;
    }
}

bool TProyeccionVirtual::Proyeccion_a_Coords(const vector3D& v, TPuntoCoordE& p, int datum) const {
    TPuntoGrados g;
    g.alt = static_cast<float>(v.z);
    // Absurdly large x values are refused before the formulas see them. The caller's p is written
    // only after success.
    if (std::fabs(v.x) > 1e18 || !Proyeccion_a_Grados(v, g, datum)) return false;
    p = g;
    return true;
}

// Plain fallback that converts point by point. xy needs room for as many entries as points has. A
// failure doesn't end the loop, so each entry gets either its coordinates or NaN, and no points at
// all give true.
bool TProyeccionVirtual::Project(std::span<const TPuntoCoord> points, std::span<vector2D> xy,
                                 int datum) const {
    bool all = true;
    for (size_t i = 0; i < points.size(); i++) {
        vector3D v;
        const bool ok =
            points[i].Rellenado() && Grados_a_Proyeccion({points[i].Lon(), points[i].Lat()}, v, datum);
        xy[i] = ok ? v.vec2D() : vector2D(NAN, NAN);
        all = all && ok;
    }
    return all;
}

// Number 0 tells the caller that this projection has no UTM zone.
void TProyeccionVirtual::Get_Zona_UTM(TZona& zone) const { zone.numero = 0; }

bool TProyeccionVirtual::LeeDatosStandard(const TDatosProyeccion& data, EProyeccion newCode, DString&) {
    codigo = newCode;
    idName = data.nombre;
    return true;
}

bool TProyeccionVirtual::Proyeccion_a_ProyZona(const vector3D& v, TPuntoProyZona& p) const {
    p.x = v.x, p.y = v.y, p.z = v.z;
    return true;
}

bool TProyeccionVirtual::ProyZona_a_Proyeccion(const TPuntoProyZona& p, vector3D& v) const {
    v = {p.x, p.y, p.z};
    return true;
}

// Takes the zone text into account through ProyZona_a_Proyeccion first, so a subclass that
// overrides that step needn't override this one.
bool TProyeccionVirtual::ProyZona_a_Coords(const TPuntoProyZona& p, TPuntoCoordE& c, int datum) const {
    vector3D v(p);
    return ProyZona_a_Proyeccion(p, v) && Proyeccion_a_Coords(v, c, datum);
}

bool TProyeccionVirtual::Get_Puntos_Comprovacion(VectorS<TPuntoGrados>& degrees, VectorS<vector2D>& points,
                                                 int& datum) const {
    if (preferredDatum < 0) return false;
    datum = preferredDatum;
    VectorS<DString> t;
    checkPoints.Separa_En_Palabras(",;", t);
    // Each check point takes four words: the two of the position, then projected x and y. Ten
    // words give two points and the last two words are ignored. The points are appended to what
    // the lists already hold.
    for (int i = 0; i + 4 <= t.Numero(); i += 4) {
        TPuntoGrados g;
        DString error;
        if (!g.Lee_X_Y(t[i], t[i + 1], error)) return false;
        degrees.Anyade(g);
        points.Anyade(vector2D(t[i + 2].atof(), t[i + 3].atof()));
    }
    return t.Numero() >= 4;
}

TProyeccionVirtual* TProyeccionVirtual::CreaCopia() const {
    TProyeccionVirtual* p = Crea_Copia();
    p->offsets = offsets;
    // The flag is worked out anew from the copied values, since operator== relies on it and the
    // original's may be out of date.
    p->offsets.withOffsets = offsets.TieneOffsets();
    p->checkPoints = checkPoints;
    return p;
}

// Parameters are compared by position in the list, so GetParams has to add them in the same order
// for equal definitions.
bool TProyeccionVirtual::operator==(const TProyeccionVirtual& p) const {
    if (codigo != p.codigo || !(offsets == p.offsets)) return false;
    TParamsProy a, b;  // they point into the definitions, but only to be read
    const_cast<TProyeccionVirtual*>(this)->GetParams(a, false);
    const_cast<TProyeccionVirtual&>(p).GetParams(b, false);
    if (a.Numero() != b.Numero()) return false;
    for (int i = 0; i < a.Numero(); i++)
        if (!(a[i] == b[i])) return false;
    return true;
}

bool TProyeccionVirtual::Verifica(DString& text) const {
    VectorS<TPuntoGrados> degrees;
    VectorS<vector2D> points;
    int datum;
    if (!Get_Puntos_Comprovacion(degrees, points, datum) || degrees.Numero() != points.Numero()) {
        text = "Projection has no test points";
        return false;
    }
    // Takes the degrees of each check point forward and its x and y back, on the preferred datum,
    // and stops at the first conversion without a result. The text then names the direction that
    // failed.
    for (int i = 0; i < degrees.Numero(); i++) {
        vector3D v;
        TPuntoGrados g;
        if (!Grados_a_Proyeccion(degrees[i], v, datum)) {
            text = "Error en Grados_a_Proyeccion ";
            return false;
        }
        if (!Proyeccion_a_Grados(vector3D(points[i], 0), g, datum)) {
            text = "Error en Proyeccion_a_Grados";
            return false;
        }
    }
    text = "_!!!!";
    return true;
}

// Writes NaN for points that aren't filled in and leaves the other entries of xy as they are, so a
// subclass can combine it with a faster calculation of its own.
bool TProyeccionVirtual::MarkEmpty(std::span<const TPuntoCoord> points, std::span<vector2D> xy) {
    bool all = true;
    for (size_t i = 0; i < points.size(); i++) {
        if (points[i].Rellenado()) continue;
        xy[i] = {NAN, NAN};
        all = false;
    }
    return all;
}

void TProyeccionVirtual::SaveValues(DString& text, std::initializer_list<double> values) {
    for (const double v : values) text << v << ",";
}

bool TProyeccionVirtual::ReadValues(const TPalabrasStr& words, std::initializer_list<double*> values) {
    // Word 0 is not a value, so three values need at least four words. With too few, nothing has
    // been written yet.
    if (words.Numero <= static_cast<int>(values.size())) return false;
    int i = 0;
    for (double* v : values) *v = Datof(words[++i]);
    return Calculos();
}

bool TProyeccionVirtual::ReadShared(const TDatosProyeccion& data, EProyeccion newCode, int keys,
                                    DString& error) {
    // The masks must be identical: a key too many is refused just like a missing one, and the
    // definition is then left unchanged.
    if (data.keys != keys) {
        error = "parameter mask error";
        return false;
    }
    codigo = newCode;
    idName = data.nombre;
    preferredDatum = data.preferredDatum;
    publicSystem = true;
    return true;
}
