/*
 * Makes a projection behave like a value. def_ points to the definition in use, which may be the
 * private copy in own_ or a shared one from GestorProyecciones, and key_ remembers its number
 * there. Replacing the definition goes through Set. Changing a parameter goes through Own, which
 * clones a definition that has no private copy and forgets the number. Read-only calls use def_
 * directly, and most have a neutral answer when it is null.
 */
#include "geo/projections/TProyeccion.h"

#include "geo/GeoHooks.h"
#include "geo/positions/TPuntoCoordE.h"
#include "geo/projections/TGestorProyecciones.h"
#include "geo/projections/TListaProyecciones.h"
#include "geo/projections/kinds/LatLon.h"
#include "geo/projections/kinds/Mercator.h"
#include "geo/projections/kinds/TransverseMercator.h"
#include "geo/projections/kinds/UTM.h"

TProyeccion ProyeccionExport;
int DatumExport = -1;

// Clones the definition even if the source shares it, so later changes to one do not reach the
// other. The number is not copied; GetHandle finds it again.
TProyeccion& TProyeccion::operator=(const TProyeccion& p) {
    if (this == &p) return *this;
    Set(std::unique_ptr<TProyeccionVirtual>(p.def_ ? p.def_->CreaCopia() : nullptr));
    return *this;
}

// Takes over the new definition; null leaves the projection empty. The former private copy is
// freed here, so whatever is needed from it must be read before the call. The old number stood for
// the old definition and goes too.
void TProyeccion::Set(std::unique_ptr<TProyeccionVirtual> fresh) {
    own_ = std::move(fresh);
    def_ = own_.get();
    key_ = 0;
}

void TProyeccion::Vacia() { Set(nullptr); }

void TProyeccion::UseShared(unsigned short key) {
    def_ = GestorProyecciones.See(key);
    key_ = key;
}

// To be called before every change, because other holders may be using the shared definition. The
// number goes even if a private copy existed, since the caller is about to make it differ from
// what is registered. The result can be null, for a projection without definition.
TProyeccionVirtual* TProyeccion::Own() {
    if (def_ && !own_) Set(std::unique_ptr<TProyeccionVirtual>(def_->CreaCopia()));
    key_ = 0;
    return own_.get();
}

// A result of 0 is not remembered as an answer: without a definition, or with the table full, each
// call searches again.
int TProyeccion::GetHandle() const { return key_ ? key_.load() : GetHandle2(); }
int TProyeccion::GetHandle2() const { return key_ = GestorProyecciones.Busca_o_Crea(def_); }

bool TProyeccion::operator==(const TProyeccion& p) const {
    // The pointer test settles two empty projections and two that share a definition; parameters
    // are compared only after it.
    return def_ == p.def_ || (def_ && p.def_ && *def_ == *p.def_);
}

// Unless strict, two latitude/longitude projections match even if one counts in degrees and the
// other in metres.
bool Misma_Proy(const TProyeccion& a, const TProyeccion& b, bool strict) {
    return a == b || (!strict && a.Get_Proyeccion() == PROY_LatLon && b.Get_Proyeccion() == PROY_LatLon);
}

bool TProyeccion::GetUsaMetros() const { return Get_Proyeccion() != PROY_LatLon || def_->usesMetres; }

const TOffsetsProyeccion& TProyeccion::Offsets() const {
    // One neutral object serves all empty projections, so that a reference can be returned.
    static const TOffsetsProyeccion none;
    return def_ ? def_->offsets : none;
}

// Which projection

bool TProyeccion::Set_Proyeccion(EProyeccion code) {
    // The same kind keeps its parameters: asking for UTM again does not go back to the default
    // zone.
    if (def_ && def_->codigo == code) return true;
    std::unique_ptr<TProyeccionVirtual> fresh;
    switch (code) {
        case PROY_UTM:
            fresh = std::make_unique<TProyeccionUTM>(GeoHooks.Default_UTM_Zone);
            break;
        case PROY_LatLon:
        case PROY_LatLonDegrees:
            fresh = std::make_unique<TProyeccionLatLon>();
            break;
        case PROY_Mercator:
            fresh = std::make_unique<TProyeccionMercator>();
            break;
        case PROY_TransverseMercator:
            fresh = std::make_unique<TProyeccionTransversalMercator>();
            break;
        case PROY_Automatic:
            fresh = std::make_unique<TProyeccionDefault>();
            break;
        case PROY_Mercator_Elliptical:
            fresh = std::make_unique<TProyeccionMercatorElliptical>();
            break;
        default:
            // The remaining kinds are cloned from the list, so Init must have run. An unknown code
            // leaves the projection empty and returns false.
            if (const TProyeccionVirtual* p = ListaProyecciones->Proyeccion_Tipo(code))
                fresh.reset(p->CreaCopia());
    }
    Set(std::move(fresh));
    return def_;
}

namespace {

template <class T, class... Args>
std::unique_ptr<TProyeccionVirtual> New(Args... args) {
    return std::make_unique<T>(args...);
}

// What files call projections that have another name here.
std::unique_ptr<TProyeccionVirtual> ByForeignName(const CDString& name) {
    const auto isOneOf = [&name](auto... names) { return ((name == names) || ...); };
    // The bare "UTM" has to be caught here, before the prefix test below would pass an empty rest
    // to Lee_TXT.
    if (isOneOf("(UTM) Universal Transverse Mercator", "Universal Transverse Mercator", "UTM") ||
        name.strncmp("(UTM)") == 0)
        return New<TProyeccionUTM>();
    if (name.strncmp("UTM") == 0) {
        auto utm = std::make_unique<TProyeccionUTM>();
        // For "UTM 30N" the text passed on is " 30N".
        if (!utm->Lee_TXT(name.c_str() + 3)) return nullptr;
        return utm;
    }
    for (const auto& [prefix, north] : {std::pair("NUTM", true), {"SUTM", false}, {"MGA", false}}) {
        if (name.strncmp(prefix) != 0) continue;
        // "NUTM30" gives zone 30 north, "SUTM19" zone 19 south. Without digits atoi gives 0, which
        // the range test refuses.
        const int zone = name.SubString(static_cast<int>(std::strlen(prefix))).atoi();
        return zone >= 1 && zone <= 60 ? New<TProyeccionUTM>(zone, north) : nullptr;
    }
    if (isOneOf("Latitude/Longitude", "geographic", "GEOGRAPHIC", "GEODETIC"))
        return New<TProyeccionLatLon>();
    if (isOneOf("Mercator", "MERCATOR")) return New<TProyeccionMercator>();
    if (isOneOf("Transverse Mercator", "TRANSVERSE MERCATOR")) return New<TProyeccionTransversalMercator>();
    return nullptr;
}

}  // namespace

bool TProyeccion::Set_Proyeccion(const char* text) {
    const DString name(text);  // it may be a part of what goes now
    // Listed names and aliases go first; foreign names count only where none matches. If both
    // fail, the former definition is gone as well.
    const TProyeccionVirtual* known = ListaProyecciones->Proyeccion_Nombre(name);
    Set(known ? std::unique_ptr<TProyeccionVirtual>(known->CreaCopia()) : ByForeignName(name));
    return def_;
}

void TProyeccion::Set_Proyeccion_TM_en(double longitude) {
    auto tm = std::make_unique<TProyeccionTransversalMercator>();
    tm->datos.originLon = longitude;
    Set(std::move(tm));
}

// Replaces a transverse Mercator by UTM when its parameters are those of a UTM zone, and otherwise
// changes nothing.
void TProyeccion::Verifica_TM_a_UTM() {
    const auto* tm = dynamic_cast<const TProyeccionTransversalMercator*>(def_);
    if (!tm) return;
    const auto equal = [](double a, double b) { return std::fabs(a - b) < 1e-7; };
    const TDatosProyTransversalMercator& d = tm->datos;
    // An origin of -3 gives 30, 3 gives 31 and 177 gives 60. An origin of 0 gives 30.5, which is
    // no zone.
    const double zone = (d.originLon + 3) / 6 + 30;
    // Limited before rounding, so that any longitude gives a number that fits an int; values
    // outside 1 to 60 are refused below.
    const int number = static_cast<int>(std::lround(std::fmax(0, std::fmin(zone, 100))));
    // A false northing of 0 means north; the only other one accepted, 10000000, means south.
    const bool north = equal(d.falseNorthing, 0);
    if (!equal(d.originLat, 0) || !equal(d.falseEasting, 500000) || !equal(d.escala, 0.9996) ||
        !(north || equal(d.falseNorthing, 10000000)) || !equal(zone, number) || number < 1 || number > 60)
        return;
    auto utm = std::make_unique<TProyeccionUTM>(number, north);
    // Copied before Set, which may free the definition that tm points to.
    utm->offsets = tm->offsets;
    Set(std::move(utm));
}

// Its parameters

void TProyeccion::Set_Zona_UTM(const TZona& zone) {
    if (TProyeccionVirtual* p = Own()) p->Set_Zona_UTM(zone);
}

TZona TProyeccion::Get_Zona_UTM() const {
    TZona zone;
    if (def_) def_->Get_Zona_UTM(zone);
    return zone;
}

void TProyeccion::SetZonaOptima(const TPuntoCoord& point) {
    if (TProyeccionVirtual* p = Own()) p->SetZonaOptima(point);
}

void TProyeccion::SetUnidadMetros(bool metres) {
    // The kind is tested before Own, so that other projections are not cloned and keep their
    // number.
    if (Get_Proyeccion() == PROY_LatLon) Own()->SetUnidadMetros(metres);
}

// All changes of offsets in this class pass here, because withOffsets must be worked out again
// after each. Calcula_K relies on that flag.
void TProyeccion::ChangeOffsets(const std::function<void(TOffsetsProyeccion&)>& change) {
    TProyeccionVirtual* p = Own();
    if (!p) return;
    change(p->offsets);
    p->offsets.withOffsets = p->offsets.TieneOffsets();
}

void TProyeccion::Set_propz(double factor_z) {
    ChangeOffsets([=](TOffsetsProyeccion& o) { o.factor_z = static_cast<float>(factor_z); });
}
void TProyeccion::Set_unidad_z(TEnumUnidades unit) {
    ChangeOffsets([=](TOffsetsProyeccion& o) { o.zUnit = unit; });
}
void TProyeccion::Set_unidad_xy(TEnumUnidades unit) {
    ChangeOffsets([=](TOffsetsProyeccion& o) { o.xyUnit = unit; });
}
void TProyeccion::Set_offsets(const vector3D& v) {
    ChangeOffsets([=](TOffsetsProyeccion& o) { o.offsets = v; });
}
void TProyeccion::UseMetresForAltitudes() {
    // Resets only what concerns altitudes; the horizontal unit and shift stay.
    ChangeOffsets([](TOffsetsProyeccion& o) { o.zUnit = UNI_Metre, o.offsets.z = 0, o.factor_z = 1; });
}
void TProyeccion::ForgetOffsets() {
    ChangeOffsets([](TOffsetsProyeccion& o) { o = {}; });
}

void TProyeccion::ShiftToNewerOrigin(const vector2D& place) {
    // A copy, because Set_offsets below changes the object that Offsets refers to.
    const TOffsetsProyeccion present = Offsets();
    // An existing horizontal shift is kept, so a second call does not shift twice.
    if (!def_ || present.xyUnit != UNI_Metre || present.offsets.x || present.offsets.y) return;
    const vector2D more = def_->NewerOrigin(place);
    // The shift is the negated origin: (1000, 2000) gives offsets of -1000 and -2000, with z kept.
    if (more.x || more.y) Set_offsets({-more.x, -more.y, present.offsets.z});
}

void TProyeccion::GetParams(TParamsProy& parameters) {
    if (TProyeccionVirtual* p = Own()) p->GetParams(parameters, true);
}

bool TProyeccion::Calculos() {
    TProyeccionVirtual* p = Own();
    return p && p->Calculos();
}

bool TProyeccion::Verifica(DString& text) const { return def_ && def_->Verifica(text); }
bool TProyeccion::Proy_a_Str(const TPuntoProyZona& p, DString& t) const {
    return def_ && def_->Proy_a_Str(p, t);
}
bool TProyeccion::Str_a_Proy(const char* t, TPuntoProyZona& p) const {
    return def_ && def_->Str_a_Proy(t, p);
}
bool TProyeccion::Corta_Rect_Rejilla(TRectCoord& r) const { return def_ && def_->Corta_Rect_Rejilla(r); }

void TProyeccion::Calcula_K(const TPuntoCoord& p, double& kx, double& ky) const {
    kx = ky = 1;
    if (!def_) return;
    def_->Calcula_K(p, kx, ky);
    if (!def_->offsets.withOffsets) return;
    // The factors are multiplied by the metres in one horizontal unit: in feet, 0.9996 becomes
    // about 0.3047.
    const double metres = Unidades.Convierte(1, MAG_Distance, def_->offsets.xyUnit, UNI_Metre);
    kx *= metres, ky *= metres;
}

void TProyeccion::GetFalseNE(vector2D& v) const {
    v = {0, 0};
    if (def_) def_->GetFalseNE(v);
}
