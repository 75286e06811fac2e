#include "elements/TElementoGPSMultipleProps.h"

#include <algorithm>

#include "base/TUnidades.h"
#include "base/threads/MainThread.h"
#include "elements/ElementFactory.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/LinksBeside.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TRectCoord.h"

TElementoGPSMultipleProps::TElementoGPSMultipleProps() : TElementoGPS(OBJ_Multiple, nullptr) {}

TTipoObjetoGPS TElementoGPSMultipleProps::Tipo_Obj_0() const {
    return elems.Numero() ? elems[0].Tipo() : OBJ_None;
}

bool TElementoGPSMultipleProps::Todos_Mismo_Tipo() const {
    for (const TElementoGPS& e : elems)
        if (e.bits.tipo != elems[0].bits.tipo) return false;
    return elems.Numero() > 0;
}

void TElementoGPSMultipleProps::Ordena_Menor_a_Mayor() {
    std::vector<std::pair<float, TElementoGPS*>> areas;
    for (TElementoGPS& e : elems) {
        TRectCoord r;
        const bool has = e.Incre_Extremos(r);
        areas.push_back({has ? float(r.Ancho() * r.Alto()) : 0, &e});
    }
    std::stable_sort(areas.begin(), areas.end(), [](auto& a, auto& b) { return a.first < b.first; });
    elems.Vacia(false);
    for (const auto& a : areas) elems.Anyade(a.second);
}

void TElementoGPSMultipleProps::Nom__Elemento(DString& texto) {
    if (elems.Numero() == 1) return elems[0].Nom__Elemento(texto);
    texto.Dsprintf(PtrIdiomaDef->DudazUZI[21035], elems.Numero());  // "%d elements"
}
int TElementoGPSMultipleProps::Numero() const { return elems.Numero(); }
int TElementoGPSMultipleProps::PuedeCopiarCortarPegarBorrar() { return 1 | 2 | 8; }
void TElementoGPSMultipleProps::Vacia() { elems.Vacia(false); }

bool TElementoGPSMultipleProps::IsFile() const {
    for (const TElementoGPS& e : elems)
        if (!e.IsFile()) return false;
    return true;
}

bool TElementoGPSMultipleProps::PermisoBorrarArchivo() {
    for (TElementoGPS& e : elems)
        if (!e.PermisoBorrarArchivo()) return false;
    return true;
}

bool TElementoGPSMultipleProps::Incre_Extremos(TRectCoord& r) {
    bool any = false;
    for (TElementoGPS& e : elems) any |= e.Incre_Extremos(r);
    return any;
}

void TElementoGPSMultipleProps::Pinta_Elemento(IDCcoord& idc, TParamsSubTDib* sub, TTElementoGPS_Sels* sels) {
    for (TElementoGPS& e : elems) e.Pinta_Elemento(idc, sub, sels);
}

int TElementoGPSMultipleProps::ObtenHijos_Adv(VectorP<TElementoGPS>& hijos, TObtenHijosParams*) {
    for (TElementoGPS& e : elems) hijos.Anyade(&e);
    return hijos.Numero();
}

void TElementoGPSMultipleProps::Lista_Todos_Archivos(VectorS<TStringNomFitx>& main,
                                                     VectorS<TStringNomFitx>& attachments) {
    for (TElementoGPS& e : elems) e.Lista_Todos_Archivos(main, attachments);
}

bool TElementoGPSMultipleProps::Load() {
    VectorP<TElementoGPS> copia(10, 10, false);  // loading may change the selection
    ObtenHijos_Adv(copia, nullptr);
    bool any = false;
    for (TElementoGPS& e : copia) any |= e.Load();
    return any;
}

int TElementoGPSMultipleProps::Dragable(int tipo, int indice) {
    int all = 3;
    for (TElementoGPS& e : elems) all &= e.Dragable(tipo, indice) | (e.nombre.npath().strlen() ? 1 : 0);
    return all;
}

// ---- Fields

void TElementoGPSMultipleProps::Obten_Campos_Props(TCampos& campos) {
    if (!elems.Numero()) return;
    elems[0].Obten_Campos_Props(campos);
    elems[0].InflaSubCampos(campos);
}

bool TElementoGPSMultipleProps::Campo_Global_Editable(TEnumCampo campo) const {
    return elems.Numero() && elems[0].Campo_Global_Editable(campo);
}

bool TElementoGPSMultipleProps::Campo_Global_Visible(TEnumCampo campo) const {
    return elems.Numero() && elems[0].Campo_Global_Visible(campo);
}

bool TElementoGPSMultipleProps::Retorna_Val_Campo_Global2(TEnumCampo campo, TValCampo& val,
                                                          TParamsRetValCampo& p) {
    bool has = false;
    for (TElementoGPS& e : elems) {
        TValCampo itsOwn;
        if (!e.Retorna_Val_Campo_Global2(campo, itsOwn, p)) continue;
        if (!has) val = itsOwn;
        const bool sameText = itsOwn.texto == val.texto;
        if (!sameText) val.texto = "";
        // What is painted would still show the first one's. A colour has no text.
        const bool otherColour = Magnitud_Campo(campo) == MAG_Color && itsOwn.AsInteger() != val.AsInteger();
        if (otherColour || (!sameText && HayPintaPropiedad(campo))) val.comun = false;
        has = true;
    }
    return has;
}

bool TElementoGPSMultipleProps::Get_Lista_Campo(IDCcoord* idc, TEnumCampo campo, VectorP<TValCampo>& values) {
    for (TElementoGPS& e : elems)
        if (e.Get_Lista_Campo(idc, campo, values)) return true;
    return false;
}

bool TElementoGPSMultipleProps::Modifica_Campo_Global2(TEnumCampo campo, TValCampo& val, DString& error) {
    bool any = false;
    for (TElementoGPS& e : elems) {
        TValCampo itsOwn = val;  // an element may change what it is given
        any |= e.Modifica_Campo_Global2(campo, itsOwn, error);
    }
    return any;
}

// ---- Files

bool TElementoGPSMultipleProps::GravateComo(const TStringNomFitx& nom, DString& error, TMonitorProc* m,
                                            const char* opciones) {
    std::vector<TStringNomFitx> dados;
    TStringNomFitx old;
    const auto occupied = [&](const TStringNomFitx& t, const TElementoGPS& de) {
        if (std::find(dados.begin(), dados.end(), t) != dados.end()) return true;
        // it may still be read
        for (const TElementoGPS& e : elems)
            if (&e != &de && e.nombre == t) return true;
        // A file that isn't its own: the user wasn't asked about it.
        return !(de.nombre == t) && FindReplaced(t, old);
    };
    for (TElementoGPS& e : elems) {
        const DString base = e.nombre.nom_fitx_sinext();
        TStringNomFitx itsOwn = nom;
        if (base.strlen()) itsOwn.Set_nom_fitx_sinext(base);
        const DString primero = itsOwn.nom_fitx_sinext();
        for (int n = 2; occupied(itsOwn, e); n++)
            itsOwn.Set_nom_fitx_sinext(DString(primero) << " (" << n << ")");
        dados.push_back(itsOwn);
        std::unique_lock change(ShownData);
        const LinksBeside links(e, itsOwn);
        change.unlock();
        const bool written = e.GravateComo(itsOwn, error, m, opciones);
        change.lock();
        if (!written) return false;
    }
    return true;
}

static constexpr const char* kMark = "TElementoGPSMultipleProps";

// The mark, int32 1 and int32 count; then for each element its kind and length, int32, and so many bytes that
// it wrote itself.
bool TElementoGPSMultipleProps::GravaStream(TFicheroStreamElementoGPS& s) {
    if (s.formato == 3) return false;
    TFicheroZKV& f = *s.fichero;
    f.SetTokenMode(true);
    f << kMark << 1 << elems.Numero();
    for (TElementoGPS& e : elems) {
        TFicheroZKVdatos memoria(TFicheroZKV::MF_Write | TFicheroZKV::MF_Text, 100000);
        TFicheroStreamElementoGPS itsOwn(s);
        itsOwn.fichero = &memoria;
        if (!e.GravaStream(itsOwn)) {
            s.error = itsOwn.error;
            return false;
        }
        int n = 0;
        const FileBuffer datos = memoria.Cierra_Retornando_Ptr(n);
        if (!datos) return false;
        f << int(e.bits.tipo) << n;
        if (!f.PonTokenBin(datos.get(), n)) return false;
    }
    return true;
}

bool TElementoGPSMultipleProps::LeeStream(TFicheroStreamElementoGPS& s) {
    if (s.formato == 3) return false;
    TFicheroZKV& f = *s.fichero;
    f.SetTokenMode(true);
    DString texto;
    f >> texto;
    if (!(texto == kMark)) return false;
    int version = 0, howMany = 0;
    f >> version >> howMany;
    std::vector<std::unique_ptr<TElementoGPS>> leidos;
    for (int i = 0; i < howMany && !f.eof(); i++) {
        int tipo = 0, largo = 0;
        f >> tipo >> largo;
        const long long fin = f.PosActual64() + largo;
        if (largo < 0 || fin > f.FileSize64()) return false;
        std::unique_ptr<TElementoGPS> e(CreateElement(TTipoObjetoGPS(tipo), this));
        std::vector<char> datos(e ? size_t(largo) : 0);
        if (e && f.LeeTokenBin(datos.data(), largo)) {
            TFicheroZKVdatos memoria(TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, datos.data(), largo);
            TFicheroStreamElementoGPS itsOwn(s);
            itsOwn.fichero = &memoria;
            if (e->LeeStream(itsOwn)) leidos.push_back(std::move(e));
        }
        f.Posicionate64(fin);
    }
    for (auto& e : leidos) elems.Anyade(e.release());
    return !leidos.empty();
}
