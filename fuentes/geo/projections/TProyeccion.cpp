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

TProyeccion& TProyeccion::operator=(const TProyeccion& p) {
    if (this == &p) return *this;
    Pon(std::unique_ptr<TProyeccionVirtual>(p.def_ ? p.def_->CreaCopia() : nullptr));
    return *this;
}

void TProyeccion::Pon(std::unique_ptr<TProyeccionVirtual> nueva) {
    propia_ = std::move(nueva);
    def_ = propia_.get();
    clave_ = 0;
}

void TProyeccion::Vacia() { Pon(nullptr); }

void TProyeccion::Usa_Comun(unsigned short clave) {
    def_ = GestorProyecciones.Ver(clave);
    clave_ = clave;
}

TProyeccionVirtual* TProyeccion::Propia() {
    if (def_ && !propia_) Pon(std::unique_ptr<TProyeccionVirtual>(def_->CreaCopia()));
    clave_ = 0;
    return propia_.get();
}

int TProyeccion::GetHandle() const { return clave_ ? clave_.load() : GetHandle2(); }
int TProyeccion::GetHandle2() const { return clave_ = GestorProyecciones.Busca_o_Crea(def_); }

bool TProyeccion::operator==(const TProyeccion& p) const {
    return def_ == p.def_ || (def_ && p.def_ && *def_ == *p.def_);
}

bool Misma_Proy(const TProyeccion& a, const TProyeccion& b, bool estricto) {
    return a == b || (!estricto && a.Get_Proyeccion() == PROY_LatLon && b.Get_Proyeccion() == PROY_LatLon);
}

bool TProyeccion::GetUsaMetros() const { return Get_Proyeccion() != PROY_LatLon || def_->usa_metros; }

const TOffsetsProyeccion& TProyeccion::Offsets() const {
    static const TOffsetsProyeccion ninguno;
    return def_ ? def_->offsets : ninguno;
}

// Which projection

bool TProyeccion::Set_Proyeccion(EProyeccion codigo) {
    if (def_ && def_->codigo == codigo) return true;
    std::unique_ptr<TProyeccionVirtual> nueva;
    switch (codigo) {
        case PROY_UTM:
            nueva = std::make_unique<TProyeccionUTM>(GeoHooks.Default_UTM_Zone);
            break;
        case PROY_LatLon:
        case PROY_LatLonGrados:
            nueva = std::make_unique<TProyeccionLatLon>();
            break;
        case PROY_Mercator:
            nueva = std::make_unique<TProyeccionMercator>();
            break;
        case PROY_TransversalMercator:
            nueva = std::make_unique<TProyeccionTransversalMercator>();
            break;
        case PROY_Automatica:
            nueva = std::make_unique<TProyeccionDefault>();
            break;
        case PROY_Mercator_Elliptical:
            nueva = std::make_unique<TProyeccionMercatorElliptical>();
            break;
        default:
            if (const TProyeccionVirtual* p = ListaProyecciones->Proyeccion_Tipo(codigo))
                nueva.reset(p->CreaCopia());
    }
    Pon(std::move(nueva));
    return def_;
}

namespace {

template <class T, class... Args>
std::unique_ptr<TProyeccionVirtual> Nueva(Args... args) {
    return std::make_unique<T>(args...);
}

// What files call projections that have another name here.
std::unique_ptr<TProyeccionVirtual> Por_Nombre_Ajeno(const CDString& nombre) {
    const auto es = [&nombre](auto... nombres) { return ((nombre == nombres) || ...); };
    if (es("(UTM) Universal Transverse Mercator", "Universal Transverse Mercator", "UTM") ||
        nombre.strncmp("(UTM)") == 0)
        return Nueva<TProyeccionUTM>();
    if (nombre.strncmp("UTM") == 0) {
        auto utm = std::make_unique<TProyeccionUTM>();
        if (!utm->Lee_TXT(nombre.c_str() + 3)) return nullptr;
        return utm;
    }
    for (const auto& [prefijo, norte] : {std::pair("NUTM", true), {"SUTM", false}, {"MGA", false}}) {
        if (nombre.strncmp(prefijo) != 0) continue;
        const int zona = nombre.SubString(static_cast<int>(std::strlen(prefijo))).atoi();
        return zona >= 1 && zona <= 60 ? Nueva<TProyeccionUTM>(zona, norte) : nullptr;
    }
    if (es("Latitude/Longitude", "geographic", "GEOGRAPHIC", "GEODETIC")) return Nueva<TProyeccionLatLon>();
    if (es("Mercator", "MERCATOR")) return Nueva<TProyeccionMercator>();
    if (es("Transverse Mercator", "TRANSVERSE MERCATOR")) return Nueva<TProyeccionTransversalMercator>();
    return nullptr;
}

}  // namespace

bool TProyeccion::Set_Proyeccion(const char* texto) {
    const DString nombre(texto);  // it may be a part of what goes now
    const TProyeccionVirtual* conocida = ListaProyecciones->Proyeccion_Nombre(nombre);
    Pon(conocida ? std::unique_ptr<TProyeccionVirtual>(conocida->CreaCopia()) : Por_Nombre_Ajeno(nombre));
    return def_;
}

void TProyeccion::Set_Proyeccion_TM_en(double longitud) {
    auto tm = std::make_unique<TProyeccionTransversalMercator>();
    tm->datos.lon_origen = longitud;
    Pon(std::move(tm));
}

void TProyeccion::Verifica_TM_a_UTM() {
    const auto* tm = dynamic_cast<const TProyeccionTransversalMercator*>(def_);
    if (!tm) return;
    const auto igual = [](double a, double b) { return std::fabs(a - b) < 1e-7; };
    const TDatosProyTransversalMercator& d = tm->datos;
    const double zona = (d.lon_origen + 3) / 6 + 30;
    const int numero = static_cast<int>(std::lround(std::fmax(0, std::fmin(zona, 100))));
    const bool norte = igual(d.falso_norte, 0);
    if (!igual(d.lat_origen, 0) || !igual(d.falso_este, 500000) || !igual(d.escala, 0.9996) ||
        !(norte || igual(d.falso_norte, 10000000)) || !igual(zona, numero) || numero < 1 || numero > 60)
        return;
    auto utm = std::make_unique<TProyeccionUTM>(numero, norte);
    utm->offsets = tm->offsets;
    Pon(std::move(utm));
}

// Its parameters

void TProyeccion::Set_Zona_UTM(const TZona& zona) {
    if (TProyeccionVirtual* p = Propia()) p->Set_Zona_UTM(zona);
}

TZona TProyeccion::Get_Zona_UTM() const {
    TZona zona;
    if (def_) def_->Get_Zona_UTM(zona);
    return zona;
}

void TProyeccion::SetZonaOptima(const TPuntoCoord& punto) {
    if (TProyeccionVirtual* p = Propia()) p->SetZonaOptima(punto);
}

void TProyeccion::SetUnidadMetros(bool metros) {
    if (Get_Proyeccion() == PROY_LatLon) Propia()->SetUnidadMetros(metros);
}

void TProyeccion::Cambia_Offsets(const std::function<void(TOffsetsProyeccion&)>& cambia) {
    TProyeccionVirtual* p = Propia();
    if (!p) return;
    cambia(p->offsets);
    p->offsets.con_offsets = p->offsets.TieneOffsets();
}

void TProyeccion::Set_propz(double factor_z) {
    Cambia_Offsets([=](TOffsetsProyeccion& o) { o.factor_z = static_cast<float>(factor_z); });
}
void TProyeccion::Set_unidad_z(TEnumUnidades unidad) {
    Cambia_Offsets([=](TOffsetsProyeccion& o) { o.unidad_z = unidad; });
}
void TProyeccion::Set_unidad_xy(TEnumUnidades unidad) {
    Cambia_Offsets([=](TOffsetsProyeccion& o) { o.unidad_xy = unidad; });
}
void TProyeccion::Set_offsets(const vector3D& v) {
    Cambia_Offsets([=](TOffsetsProyeccion& o) { o.offsets = v; });
}

void TProyeccion::GetParams(TParamsProy& parametros) {
    if (TProyeccionVirtual* p = Propia()) p->GetParams(parametros, true);
}

bool TProyeccion::Calculos() {
    TProyeccionVirtual* p = Propia();
    return p && p->Calculos();
}

bool TProyeccion::Verifica(DString& texto) const { return def_ && def_->Verifica(texto); }
bool TProyeccion::Proy_a_Str(const TPuntoProyZona& p, DString& t) const {
    return def_ && def_->Proy_a_Str(p, t);
}
bool TProyeccion::Str_a_Proy(const char* t, TPuntoProyZona& p) const {
    return def_ && def_->Str_a_Proy(t, p);
}
bool TProyeccion::Corta_Rect_Rejilla(TRectCoord& r) const { return def_ && def_->Corta_Rect_Rejilla(r); }

void TProyeccion::Calcula_K(const TPuntoCoord& p, double& kx, double& ky) const {
    kx = ky = 1;
    if (def_) def_->Calcula_K(p, kx, ky);
}

void TProyeccion::GetFalseNE(vector2D& v) const {
    v = {0, 0};
    if (def_) def_->GetFalseNE(v);
}
