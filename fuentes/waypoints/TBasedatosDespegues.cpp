/*
 * Keeps a list of known take-off sites, which is loaded from its file on first use, and tells
 * which one is near a point, lists them by distance or adds another. Lookups and additions go
 * through Init, which loads once and then hands out the same list. An addition is saved at once,
 * unless loading went wrong.
 */
#include "waypoints/TBasedatosDespegues.h"

#include "base/DecimalMark.h"
#include "base/TUnidades.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/folders/TFitxUtils.h"
#include "geo/positions/Distances.h"
#include "waypoints/TBalizas.h"

TBasedatosDespegues BasedatosDespegues;

TBasedatosDespegues::TBasedatosDespegues() = default;
TBasedatosDespegues::~TBasedatosDespegues() = default;

TBalizas& TBasedatosDespegues::Init() {
    if (sites_) return *sites_;
    sites_ = std::make_unique<TBalizas>();
    TStringNomFitx name = "takeoffs.wpt";
    name.Set_Path_AppData();
    DString complaint;
    // A missing file isn't a failure: the first site added creates it. One that exists but can't
    // be read, or only with complaints, must not be overwritten by an incomplete list.
    readOnly_ = TFitxUtils::Verifica_Existencia_Archivo(name) &&
                (!sites_->Lee(name, complaint) || complaint.strlen());
    sites_->nombre = name;
    return *sites_;
}

bool TBasedatosDespegues::Obten_Despegue(const TPuntoCoord& point, DString& name) {
    constexpr double kReachMetres = 1000;
    const int nearest = Init().Localiza_Proxima_Baliza(point);
    // A site at 999 metres counts, one at exactly 1000 doesn't.
    if (nearest < 0 || Distancia(point, Init()[nearest].Coord) >= kReachMetres) return false;
    name = Init()[nearest].nombre;
    return true;
}

bool TBasedatosDespegues::Obten_Todos(VectorS<DString>& names, VectorS<DString>& lines,
                                      const TPuntoCoord& point, bool distanceFirst) {
    names.Vacia();
    lines.Vacia();
    Init().Ordena_Proximidad(point);
    for (const TBaliza& site : Init()) {
        DString distance, line;
        if (point.Rellenado())
            distance = WithDecimalMark(
                DString() << Unidades.Convierte_a_Usuario(Distancia(point, site.Coord), MAG_Distance));
        distance << " " << Unidades.Nombre_Unidad_Mag(MAG_Distance);
        // Either "Name", a tab and "2.5 km", or "2.5 km   Name"; without a point the latter is the
        // name alone.
        if (!distanceFirst)
            line << site.nombre << "\t" << distance;
        else
            (point.Rellenado() ? line << distance << "   " : line) << site.nombre;
        names.Anyade(site.nombre);
        lines.Anyade(line);
    }
    return names.Numero() > 0;
}

// The point plays no part, so a name can be added only once, wherever it lies.
bool TBasedatosDespegues::Busca_Despegue(const TPuntoCoord&, const char* name) {
    for (const TBaliza& site : Init())
        if (!site.nombre.Strcmp(name)) return true;
    return false;
}

void TBasedatosDespegues::Anyade_Despegue(const TPuntoCoord& point, const char* name) {
    if (Busca_Despegue(point, name)) return;
    TBaliza& site = Init().Anyade();
    site.nombre = name;
    site.Coord = point;
    Guarda();
}

void TBasedatosDespegues::Guarda() {
    DString error;
    // Uses sites_ directly, so Init must have run before.
    if (!readOnly_ && !sites_->GravateI(error, nullptr)) ElemsIO.MessageBoxIO2(false, error);
}
