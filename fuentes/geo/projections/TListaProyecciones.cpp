#include "geo/projections/TListaProyecciones.h"

#include <algorithm>

#include "files/Warning_VarnoGPS.h"
#include "files/folders/TIteradorFitx.h"
#include "geo/GeoHooks.h"
#include "geo/projections/TDatosProyeccion.h"
#include "geo/projections/kinds/Albers.h"
#include "geo/projections/kinds/LambertAzimuthal.h"
#include "geo/projections/kinds/LambertConic.h"
#include "geo/projections/kinds/LatLon.h"
#include "geo/projections/kinds/Mercator.h"
#include "geo/projections/kinds/Polyconic.h"
#include "geo/projections/kinds/Stereographic.h"
#include "geo/projections/kinds/SwissGrid.h"
#include "geo/projections/kinds/TransverseMercator.h"
#include "geo/projections/kinds/UTM.h"

TListaProyecciones* ListaProyecciones;

namespace {

// Other globals may ask for projections before main.
struct TArranque {
    TArranque() { ListaProyecciones = new TListaProyecciones; }
} arranque __attribute__((init_priority(300)));

constexpr int sin_ordenar = 6;  // the usual ones stay at the top

template <class... Clases>
void Anyade_Todas(TListaProyecciones& lista) {
    (lista.Anyade(new Clases), ...);
}

// A projection that a file derives from a built-in one.
TProyeccionVirtual* Lee_Definicion(const TListaProyecciones& lista, const TStringNomFitx& fichero,
                                   EProyeccion codigo, DString& error) {
    TDatosProyeccion datos;
    if (!datos.Lee(fichero, error)) return nullptr;
    const TProyeccionVirtual* base = lista.Proyeccion_Nombre(datos.proyeccion);
    if (!base) {
        error = "Base projection not found: ";
        error << datos.proyeccion;
        return nullptr;
    }
    std::unique_ptr<TProyeccionVirtual> p(base->CreaCopia());
    if (!p->LeeDatosStandard(datos, codigo, error)) return nullptr;
    p->offsets.unidad_xy = datos.unidad_xy;
    p->offsets.con_offsets = p->offsets.TieneOffsets();
    p->puntos_comprobacion = datos.puntos_comprobacion;
    p->otros_nombres = datos.otros_nombres;
    p->fichero = fichero.nom_fitx_ext();
    return p.release();
}

}  // namespace

bool TListaProyecciones::Init(DString& error) {
    Vacia();
    Anyade_Todas<TProyeccionDefault, TProyeccionUTM, TProyeccionLatLon, TProyeccionMercator,
                 TProyeccionMercatorElliptical, TProyeccionTransversalMercator, TProyeccionLambert_2SP,
                 TProyeccionLambert_1SP, TProyeccion_TM_BNG, TProyeccion_TM_Irish, TProyeccionLambert_I,
                 TProyeccionLambert_II, TProyeccionLambert_III, TProyeccionLambert_IV,
                 TProyeccionLambert_II_etendu, TProyeccionLambert_93, TProyeccionSuiza, TProyeccionPolyconic,
                 TProyeccionAlbers, TProyeccionLambert_AzimuthalEqualArea, TProyeccionStereographic,
                 TProyeccionEquirectangular, TProyeccionObliqueStereographic, TProyeccionMGRS>(*this);
    if (!Lee_Dir_Projections("projections.zip")) {
        Warning_VarnoGPS(58001, "Error: file projections.zip not found", 1);
        Lee_Dir_Projections("projections");
    }
    QuickSortF(sin_ordenar, Numero() - 1, FuncComparaProysNom);

    std::vector<const TProyeccionVirtual*> todas;
    for (const TProyeccionVirtual& p : *this) todas.push_back(&p);
    std::sort(todas.begin(), todas.end(),
              [](auto* a, auto* b) { return FuncComparaProysNom(*a, *b, nullptr) < 0; });
    const auto doble = std::adjacent_find(todas.begin(), todas.end(),
                                          [](auto* a, auto* b) { return a->nombre_id == b->nombre_id; });
    if (doble == todas.end()) return true;
    error = "Error: duplicated projections: ";
    error << doble[0]->nombre_id << " (" << doble[0]->fichero << ")  (" << doble[1]->fichero << ") ";
    return false;
}

bool TListaProyecciones::Lee_Dir_Projections(const char* carpeta) {
    int codigo = PROY_Primera_De_Fichero;
    for (const TProyeccionVirtual& p : *this) codigo = std::max(codigo, p.codigo + 1);
    const auto ficheros = [carpeta](const char* patron) {
        TStringNomFitx t = TStringNomFitx::Ret_Path_Exe();
        return TIteradorFitx(t << carpeta << patron);
    };
    bool hay = false;
    for (TIteradorFitx f = ficheros("VarnoTMProy_*.dat"); f.Siguiente(); hay = true) {
        auto p = std::make_unique<TProyeccion_TM_File>(static_cast<EProyeccion>(codigo));
        DString error;
        if (p->Lee(f, error)) {
            Anyade(p.release());
            codigo++;
            continue;
        }
        DString aviso = "Error reading TM proy:  ";
        Warning_VarnoGPS(58002, aviso << f.c_str() << "\r\n " << error, 1);
    }
    for (TIteradorFitx f = ficheros("VarnoProy_*.dat"); f.Siguiente(); hay = true) {
        DString error;
        if (TProyeccionVirtual* p = Lee_Definicion(*this, f, static_cast<EProyeccion>(codigo), error)) {
            Anyade(p);
            codigo++;
            continue;
        }
        DString aviso = "Error reading projection: ";
        Warning_VarnoGPS(58003, aviso << f.nom_fitx_ext() << " : " << error, 1);
    }
    return hay;
}

const TProyeccionVirtual* TListaProyecciones::Proyeccion_Nombre(const char* nombre) const {
    if (!*nombre) return nullptr;
    for (const TProyeccionVirtual& p : *this) {
        if (Dstrcmpi(p.Nombre_ID(), nombre) == 0 || Dstrcmpi(p.Nombre_Trad(), nombre) == 0) return &p;
        const TPalabrasStr otros(p.otros_nombres, ";");
        for (int i = 0; i < otros.Numero; i++)
            if (Dstrcmpi(otros[i], nombre) == 0) return &p;
    }
    return nullptr;
}

const TProyeccionVirtual* TListaProyecciones::Proyeccion_Tipo(EProyeccion codigo) const {
    const int i = PosVec_EProyeccion(codigo);
    return i < 0 ? nullptr : &(*this)[i];
}

const TProyeccionVirtual* TListaProyecciones::Proyeccion_Config() const {
    return Proyeccion_Tipo(static_cast<EProyeccion>(GeoHooks.Sistema.load()));
}

int TListaProyecciones::PosVec_EProyeccion(EProyeccion codigo) const {
    for (int i = 0; i < Numero(); i++)
        if ((*this)[i].codigo == codigo) return i;
    return -1;
}

const char* TListaProyecciones::NomProyeccion(int n) const { return (*this)[n].Nombre_Trad(); }
EProyeccion TListaProyecciones::GetEProyeccion(int n) const { return (*this)[n].codigo; }
bool TListaProyecciones::Proyeccion_Con_Sistema_Publico(int n) const {
    return (*this)[n].Proyeccion_Con_Sistema_Publico();
}
bool TListaProyecciones::Proyeccion_Publica(int n, bool b) const { return (*this)[n].Proyeccion_Publica(b); }

int TListaProyecciones::FuncComparaProysNom(const TProyeccionVirtual& a, const TProyeccionVirtual& b, void*) {
    return std::strcmp(a.Nombre_ID(), b.Nombre_ID());
}
