/*
 * Converts between degrees and UTM metres in one zone, given by a number and a hemisphere. The
 * plane for a datum is worked out from zona and kept in planes_, so a change of zone has to be
 * followed by Calculos or go through Set_Zona_UTM, which empty it. The hemisphere is held twice,
 * in norte and in the letter of zona, and these two methods bring them in line. Points that carry
 * a zone of their own are counted over into this one when they become plane positions.
 */
#include "geo/projections/kinds/UTM.h"

#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoCoordE.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/kinds/TransverseMercatorPlane.h"

namespace {

constexpr double kFalseNorthingSouth = 10000000;

const char* ZoneText() { return PtrIdiomaDef->DudazUZI[12]; }  // "Zone"

// The same place as the zone counts it.
bool InZone(TPuntoUTM& u, const TZona& zone) {
    DString error;
    // Another zone has another central meridian, so x and y must be calculated anew; within the
    // same one a shift of y is enough.
    if (!(u.zona == zone)) return Convierte_Zona__UTM(u, zone, error);
    // Southern zones give the equator 10000000: a northern point with y -500 becomes 9999500
    // there, and the opposite change subtracts. This needs the old u.zona, so it comes before the
    // assignment.
    u.y += (zone.Es_Sur() - u.zona.Es_Sur()) * kFalseNorthingSouth;
    u.zona = zone;
    return true;
}

}  // namespace

TProyeccionUTM::TProyeccionUTM(int number, bool north)
    : TProyeccionVirtual(PROY_UTM), zona(number, north ? 'T' : 'D'), norte(north) {
    idName = "UTM";
}

const TransverseMercatorPlane* TProyeccionUTM::Plain(int datum) const {
    const auto* plain = planes_.See(datum, [this](const TDatum& d, auto& fresh) {
        TDatosProyTransversalMercator data;
        // Zone 31 gets the central meridian 31 * 6 - 183 = 3.
        data.Set_UTM(zona);
        fresh.emplace(d, data);
        // Number 0 means that no zone is set, so there is no plane.
        return zona.numero != 0;
    });
    return plain ? &**plain : nullptr;
}

bool TProyeccionUTM::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const TransverseMercatorPlane* plain = Plain(datum);
    return plain && plain->ToPlane(g.x, g.y, v.x, v.y);
}

bool TProyeccionUTM::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const TransverseMercatorPlane* plain = Plain(datum);
    g.alt = static_cast<float>(v.z);
    return plain && plain->A_Grados(v.x, v.y, g.x, g.y);
}

bool TProyeccionUTM::Project(std::span<const TPuntoCoord> points, std::span<vector2D> xy, int datum) const {
    const TransverseMercatorPlane* plain = Plain(datum);
    return plain && plain->ToPlane(points, xy) ? MarkEmpty(points, xy)
                                               : TProyeccionVirtual::Project(points, xy, datum);
}

bool TProyeccionUTM::Coords_a_Proyeccion(const TPuntoCoordE& p, vector3D& v, int datum) const {
    // The short way holds just for UTM points on the internal datum; when the zone is the same it
    // spares the detour through degrees.
    if (p.Tipo() != PROY_UTM || datum != -1) return TProyeccionVirtual::Coords_a_Proyeccion(p, v, datum);
    TPuntoUTM u;
    if (!p.A_UTM(u) || zona.numero == 0 || !InZone(u, zona)) return false;
    v.x = u.x, v.y = u.y;
    return true;
}

bool TProyeccionUTM::Proyeccion_a_Coords(const vector3D& v, TPuntoCoordE& p, int) const {
    p = TPuntoUTM(v.x, v.y, zona, static_cast<float>(v.z));
    return true;
}

void TProyeccionUTM::Guarda_IMP(DString& text) const {
    text << static_cast<int>(zona.numero) << (norte ? ",N," : ",S,");
}

bool TProyeccionUTM::Lee_IMP(const TPalabrasStr& words) {
    if (words.Numero < 2) return false;
    const int n = DString(words[1]).atoi();
    // A number of 0 or less leaves an existing zone alone, and its hemisphere too.
    if (n <= 0 && zona.numero > 0) return true;
    if (n > 60) return false;
    zona.numero = static_cast<int8_t>(n);
    if (words.Numero > 2) norte = words[2][0] != 's' && words[2][0] != 'S';
    return Calculos();
}

// The letter after the number: N and S are hemispheres, any other one is a latitude band.
bool TProyeccionUTM::Lee_TXT(const char* text) {
    // "UTM zone 31 N" shrinks to "UTM31N", of which the number 31 and the letter N are taken.
    DString t(text);
    t.A_Mayusculas();
    t.Elimina_Frase("ZONE");
    t.Elimina_Caracteres_Todos(" _\t");
    int number = 0, i = 0;
    while (t[i] && !Disdigit(t[i])) i++;
    // Stops once the number reaches 100, so a long row of digits can't overflow and fails the
    // range check below.
    for (; Disdigit(t[i]) && number < 100; i++) number = number * 10 + (t[i] - '0');
    if (number < 1 || number > 60) return false;
    zona = TZona(number, t[i]);
    // As a band, S lies north of the equator, so the hemisphere S needs its own test. Calculos
    // then sets the letter from norte.
    norte = t[i] != 'S' && !zona.Es_Sur();
    return Calculos();
}

const char* TProyeccionUTM::Nombre_Trad() const { return PtrIdiomaDef->Mapas[19]; }  // "UTM"

DString TProyeccionUTM::Descripcion() const {
    DString translatedZone = ZoneText(), t = Nombre_Trad();
    translatedZone.Elimina_Umpersand();
    t << " " << translatedZone << " " << static_cast<int>(zona.numero);
    if (!norte) t << " South";
    return t;
}

void TProyeccionUTM::GetParams(TParamsProy& p, bool) {
    p.Anyade_char(reinterpret_cast<char&>(zona.numero), ZoneText(), 1, 60);
    p.Anyade_NS(norte, PtrIdiomaDef->DudazUZI[21013]);  // "Hemisphere"
}

bool TProyeccionUTM::Calculos() {
    planes_.Vacia();
    zona.Set_Letra_NS(norte ? 'N' : 'S');
    return true;
}

void TProyeccionUTM::Set_Zona_UTM(const TZona& z) {
    zona = z;
    norte = !z.Es_Sur();
    // Not through Calculos, which would replace the letter of z by one made from norte.
    planes_.Vacia();
}

void TProyeccionUTM::Get_Zona_UTM(TZona& z) const {
    z = zona;
    if (!z.letter) z.letter = norte ? 'T' : 'D';
}

bool TProyeccionUTM::Proyeccion_a_ProyZona(const vector3D& v, TPuntoProyZona& p) const {
    // Works on a copy, because the letter depends on the y of this point and zona has to stay as
    // it is.
    TZona z = zona;
    z.Set_Letra_UTMs(v.y, norte);
    static_cast<vector3D&>(p) = v;
    p.zona = z.Str();
    p.norte = norte;
    return true;
}

// Without a zone in the text it is this one.
TPuntoUTM TProyeccionUTM::InItsZone(const TPuntoProyZona& p) const {
    TPuntoUTM u(p.x, p.y, TZona(p.zona), static_cast<float>(p.z));
    if (!u.zona.numero) u.zona.numero = zona.numero;
    u.zona.Set_Letra_NS(p.norte ? 'N' : 'S');
    return u;
}

bool TProyeccionUTM::ProyZona_a_Proyeccion(const TPuntoProyZona& p, vector3D& v) const {
    TPuntoUTM u = InItsZone(p);
    if (!zona.numero || !InZone(u, zona)) return false;
    v = {u.x, u.y, p.z};
    return true;
}

bool TProyeccionUTM::ProyZona_a_Coords(const TPuntoProyZona& p, TPuntoCoordE& c, int) const {
    // Unlike ProyZona_a_Proyeccion this keeps the zone of the text, and fails only if neither the
    // text nor this projection has a number.
    c = InItsZone(p);
    return c.zona.numero;
}

bool TProyeccionUTM::Corta_Rect_Rejilla(TRectCoord& r) const {
    const double meridian = 6 * zona.numero - 183;
    r.Excluye_Longs(meridian - 40.1, meridian + 50.1);
    return true;
}

void TProyeccionUTM::SetZonaOptima(const TPuntoCoord& p) {
    TPuntoUTM u;
    if (!p.A_UTM(u)) return;
    u.zona.numero = std::clamp<int8_t>(u.zona.numero, 1, 60);  // 0 and 61 stand for 180 degrees west and east
    Set_Zona_UTM(u.zona);
}

TProyeccionDefault::TProyeccionDefault() {
    codigo = PROY_Automatic;
    idName = "Automatic";
}

const char* TProyeccionDefault::Nombre_Trad() const { return PtrIdiomaDef->Mapas[74]; }  // "Automatic (UTM)"

void TProyeccionDefault::GetParams(TParamsProy& p, bool isPublic) {
    if (!isPublic) TProyeccionUTM::GetParams(p, isPublic);
}
