/*
 * Builds the list of projections and finds entries by name, code or position. Init adds the
 * built-in kinds, then Lee_Dir_Projections appends those of the definition files, and the sort
 * comes last because it moves positions. Files of the second pattern copy a projection already in
 * the list, so built-in kinds must be there first. Lookups are linear and return pointers to the
 * list's own entries, which callers must clone before changing anything.
 */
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
struct StartUp {
    // Lower priorities run first, so the list object exists before GestorProyecciones, which has
    // 400. It stays empty until Init.
    StartUp() { ListaProyecciones = new TListaProyecciones; }
} startUp __attribute__((init_priority(300)));

// Counts the leading types in Init's AddAll call, from TProyeccionDefault to
// TProyeccionTransversalMercator, at positions 0 to 5. A change in their number or order there has
// to be matched here.
constexpr int kUnsorted = 6;  // the usual ones stay at the top

template <class... Kinds>
void AddAll(TListaProyecciones& list) {
    (list.Anyade(new Kinds), ...);
}

// A projection that a file derives from a built-in one.
TProyeccionVirtual* ReadDefinition(const TListaProyecciones& list, const TStringNomFitx& file,
                                   EProyeccion code, DString& error) {
    TDatosProyeccion data;
    if (!data.Lee(file, error)) return nullptr;
    // The list also holds what earlier files added, so a file can build on another one if that was
    // read before it.
    const TProyeccionVirtual* base = list.Proyeccion_Nombre(data.proyeccion);
    if (!base) {
        error = "Base projection not found: ";
        error << data.proyeccion;
        return nullptr;
    }
    // The copy brings the base's formulas and parameters; the listed base itself stays as it is.
    std::unique_ptr<TProyeccionVirtual> p(base->CreaCopia());
    if (!p->LeeDatosStandard(data, code, error)) return nullptr;
    p->offsets.xyUnit = data.xyUnit;
    // The unit was set directly, so the flag that sums up the offsets has to be worked out again.
    p->offsets.withOffsets = p->offsets.TieneOffsets();
    p->checkPoints = data.checkPoints;
    // Replaced even when the file gives none, so the base's other names do not pass to the derived
    // projection.
    p->otherNames = data.otherNames;
    p->fichero = file.nom_fitx_ext();
    return p.release();
}

}  // namespace

bool TListaProyecciones::Init(DString& error) {
    // Starting from an empty list lets a second call rebuild it without doubling the entries.
    Vacia();
    AddAll<TProyeccionDefault, TProyeccionUTM, TProyeccionLatLon, TProyeccionMercator,
           TProyeccionMercatorElliptical, TProyeccionTransversalMercator, TProyeccionLambert_2SP,
           TProyeccionLambert_1SP, TProyeccion_TM_BNG, TProyeccion_TM_Irish, TProyeccionLambert_I,
           TProyeccionLambert_II, TProyeccionLambert_III, TProyeccionLambert_IV, TProyeccionLambert_II_etendu,
           TProyeccionLambert_93, TProyeccionSuiza, TProyeccionPolyconic, TProyeccionAlbers,
           TProyeccionLambert_AzimuthalEqualArea, TProyeccionStereographic, TProyeccionEquirectangular,
           TProyeccionObliqueStereographic, TProyeccionMGRS>(*this);
    // Missing definition files are no failure: the warning is shown, the plain folder is tried,
    // and the built-in kinds remain usable.
    if (!Lee_Dir_Projections("projections.zip")) {
        Warning_VarnoGPS(58001, "Error: file projections.zip not found", 1);
        Lee_Dir_Projections("projections");
    }
    QuickSortF(kUnsorted, Numero() - 1, FuncComparaProysNom);

    // Equal names must be neighbours to be found, but the first six entries are not in name order.
    // Sorting pointers compares all of them and leaves the positions alone.
    std::vector<const TProyeccionVirtual*> all;
    for (const TProyeccionVirtual& p : *this) all.push_back(&p);
    std::sort(all.begin(), all.end(),
              [](auto* a, auto* b) { return FuncComparaProysNom(*a, *b, nullptr) < 0; });
    const auto doubled =
        std::adjacent_find(all.begin(), all.end(), [](auto* a, auto* b) { return a->idName == b->idName; });
    if (doubled == all.end()) return true;
    error = "Error: duplicated projections: ";
    error << doubled[0]->idName << " (" << doubled[0]->fichero << ")  (" << doubled[1]->fichero << ") ";
    return false;
}

bool TListaProyecciones::Lee_Dir_Projections(const char* folder) {
    int code = PROY_FirstOfFile;
    // New codes start above the highest one in use: with 1007 in the list, the next is 1008. This
    // keeps codes unique when another folder is read later.
    for (const TProyeccionVirtual& p : *this) code = std::max(code, p.codigo + 1);
    const auto files = [folder](const char* pattern) {
        TStringNomFitx t = TStringNomFitx::Ret_Path_Exe();
        return TIteradorFitx(t << folder << pattern);
    };
    bool has = false;
    // The flag is set in the loop's step, which continue reaches too, so a folder in which every
    // file fails still counts as having files.
    for (TIteradorFitx f = files("VarnoTMProy_*.dat"); f.Siguiente(); has = true) {
        auto p = std::make_unique<TProyeccion_TM_File>(static_cast<EProyeccion>(code));
        DString error;
        if (p->Lee(f, error)) {
            Anyade(p.release());
            // Only a projection that was added uses up a code; after a failure the next file gets
            // the same one.
            code++;
            continue;
        }
        DString notice = "Error reading TM proy:  ";
        Warning_VarnoGPS(58002, notice << f.c_str() << "\r\n " << error, 1);
    }
    // Runs second and goes on with the same count, so these files may name a projection of the
    // first loop as their base.
    for (TIteradorFitx f = files("VarnoProy_*.dat"); f.Siguiente(); has = true) {
        DString error;
        if (TProyeccionVirtual* p = ReadDefinition(*this, f, static_cast<EProyeccion>(code), error)) {
            Anyade(p);
            code++;
            continue;
        }
        DString notice = "Error reading projection: ";
        Warning_VarnoGPS(58003, notice << f.nom_fitx_ext() << " : " << error, 1);
    }
    return has;
}

const TProyeccionVirtual* TListaProyecciones::Proyeccion_Nombre(const char* name) const {
    // An empty name is refused before comparing, so it cannot match a projection whose own name or
    // alias is empty.
    if (!*name) return nullptr;
    for (const TProyeccionVirtual& p : *this) {
        // Case is ignored, and the first match in list order wins. An entry's other names are
        // tried before the next entry's main name.
        if (Dstrcmpi(p.Nombre_ID(), name) == 0 || Dstrcmpi(p.Nombre_Trad(), name) == 0) return &p;
        const TPalabrasStr others(p.otherNames, ";");
        for (int i = 0; i < others.Numero; i++)
            if (Dstrcmpi(others[i], name) == 0) return &p;
    }
    return nullptr;
}

const TProyeccionVirtual* TListaProyecciones::Proyeccion_Tipo(EProyeccion code) const {
    const int i = PosVec_EProyeccion(code);
    return i < 0 ? nullptr : &(*this)[i];
}

const TProyeccionVirtual* TListaProyecciones::Proyeccion_Config() const {
    // The setting is read anew at each call; a code that is not in the list gives null.
    return Proyeccion_Tipo(static_cast<EProyeccion>(GeoHooks.Sistema.load()));
}

int TListaProyecciones::PosVec_EProyeccion(EProyeccion code) const {
    for (int i = 0; i < Numero(); i++)
        if ((*this)[i].codigo == code) return i;
    return -1;
}

// In this group n must lie between 0 and Numero() - 1, so a -1 from PosVec_EProyeccion has to be
// caught first.
const char* TListaProyecciones::NomProyeccion(int n) const { return (*this)[n].Nombre_Trad(); }
EProyeccion TListaProyecciones::GetEProyeccion(int n) const { return (*this)[n].codigo; }
bool TListaProyecciones::Proyeccion_Con_Sistema_Publico(int n) const {
    return (*this)[n].Proyeccion_Con_Sistema_Publico();
}
bool TListaProyecciones::Proyeccion_Publica(int n, bool b) const { return (*this)[n].Proyeccion_Publica(b); }

int TListaProyecciones::FuncComparaProysNom(const TProyeccionVirtual& a, const TProyeccionVirtual& b, void*) {
    // Compares bytes, so capitals come before small letters. It uses Nombre_ID, the same key for
    // the sort and for the search for duplicates.
    return std::strcmp(a.Nombre_ID(), b.Nombre_ID());
}
