#include "drawing/symbols/TCacheBMP.h"

#include <climits>
#include <cstring>

#include "drawing/TStandardIDCStyles.h"
#include "drawing/symbols/SymbolSettings.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"

TCacheBMP* CacheBMP = new TCacheBMP;

namespace {

// What names are compared by: without the final "/" of a folder.
std::string_view Nombre(const CDString& t) {
    std::string_view v = t.Vista();
    if (v.ends_with('/') || v.ends_with('\\')) v.remove_suffix(1);
    return v;
}

// Behind the last such character; 0 without one.
size_t Tras_Ultimo(std::string_view t, char c) {
    const void* sitio = t.empty() ? nullptr : memrchr(t.data(), c, t.size());
    return sitio ? size_t(static_cast<const char*>(sitio) - t.data()) + 1 : 0;
}

size_t Inicio_Nombre(std::string_view t) { return std::max(Tras_Ultimo(t, '/'), Tras_Ultimo(t, '\\')); }

std::string_view Sin_Extension(std::string_view t) {
    const size_t n = Tras_Ultimo(t, '.');
    return n == 0 || n - 1 <= Inicio_Nombre(t) ? t : t.substr(0, n - 1);
}

std::string_view Extension(std::string_view t) {
    const std::string_view resto = t.substr(Sin_Extension(t).size());
    return resto.empty() ? resto : resto.substr(1);
}

DString Intento(std::string_view extension) {
    DString t(extension.data(), int(extension.size()));
    t.A_Minusculas();
    return DString(".") << t << ";";
}

TStringNomFitx En_Simbolos(const char* carpeta, const char* fichero) {
    TStringNomFitx f = TStringNomFitx::Ret_Path_Exe();
    f << "symbols" << carpeta << fichero;
    return f;
}

// Where single symbols of a pack are read from: of a compiled one, from the zip beside it.
DString Pack_Legible(const DString& pack) {
    if (!TStringNomFitx(pack).es_extension("vbmp")) return pack;
    const TStringNomFitx zip = TCacheBMP::GetFitxZipSymbols(pack);
    return TFitxUtils::Verifica_Existencia_Archivo(zip) ? zip.nom_fitx_ext() : pack;
}

// The program's own symbols have a second size, under the same name below the folder "twice".
void AttachTwice(TDibIG& symbol) {
    const TStringNomFitx folder = En_Simbolos("", "");
    if (!symbol.nom_fitx.Vista().starts_with(folder.Vista())) return;
    std::string_view below = symbol.nom_fitx.Vista().substr(folder.Vista().size());
    if (below.starts_with('/')) below.remove_prefix(1);
    auto large = std::make_unique<TDibIGyMask>();
    DString error;
    if (large->Lee(En_Simbolos("twice", std::string(below).c_str()), error) &&
        large->Width() == 2 * symbol.Width() && large->Height() == 2 * symbol.Height())
        symbol.twice = std::move(large);
}

int Satura(long long n) { return int(std::min<long long>(n, INT_MAX)); }

}  // namespace

// Eight bytes at once: capitals look like small letters, and other letters than a to z are left out.
size_t TCacheBMP::THashNombre::operator()(std::string_view t) const {
    uint64_t h = t.size();
    const auto mezcla = [&h](const char* bytes, size_t n) {
        uint64_t x = 0;
        std::memcpy(&x, bytes, n);
        const uint64_t ajenas = (x & 0x8080808080808080) >> 7;
        h = (h ^ ((x | 0x2020202020202020) & ~(ajenas * 0xFF))) * 0x9E3779B97F4A7C15;
        h ^= h >> 32;
    };
    if (t.size() < 8) {
        if (!t.empty()) mezcla(t.data(), t.size());
        return h;
    }
    for (size_t i = 0; i + 8 < t.size(); i += 8) mezcla(t.data() + i, 8);
    mezcla(t.data() + t.size() - 8, 8);
    return h;
}

bool TCacheBMP::TIgualNombre::operator()(std::string_view a, std::string_view b) const {
    if (a.size() != b.size()) return false;
    if (std::memcmp(a.data(), b.data(), a.size()) == 0) return true;
    for (size_t i = 0; i < a.size(); i++) {
        const char x = a[i], y = b[i];
        if (x == y) continue;
        if ((x | y) & 0x80) return Dstrncmpi(a.data(), b.data(), int(a.size())) == 0;
        if ((x | 0x20) != (y | 0x20) || (x | 0x20) < 'a' || (x | 0x20) > 'z') return false;
    }
    return true;
}

int TElemDibCache::Memoria_Usada() const {
    return Satura((long long)(sizeof *this) + clave.memsize() + nombre.memsize() + dib.MemoriaUsada());
}

int TIndexBMP::Memoria_Usada() const {
    return int(sizeof *this) + nombre.memsize() + pack.memsize() + fichero.memsize();
}

TCacheBMP::TCacheBMP() = default;
TCacheBMP::~TCacheBMP() = default;

TElemDibCache& TCacheBMP::Guarda(const TStringNomFitx& clave, const char* nombre) {
    TElemDibCache& elem = *elems_.emplace_back(std::make_unique<TElemDibCache>());
    elem.clave = clave;
    elem.nombre = nombre;
    por_clave_.try_emplace(std::string(Nombre(clave)), &elem);
    por_nombre_.try_emplace(elem.nombre.Vista(), &elem);
    return elem;
}

TDibIGyMask* TCacheBMP::Carga_DIB_nomfitx(const TStringNomFitx& nombre, bool solo_cache, bool avisa) {
    const std::string_view entero = Nombre(nombre), clave = Sin_Extension(entero);
    if (clave.empty()) return nullptr;

    std::unique_lock lock(cerrojo_);
    TElemDibCache* elem = nullptr;
    for (;;) {
        if (const auto it = por_clave_.find(clave); it != por_clave_.end()) {
            elem = it->second;
            if (elem->cargado) return &elem->dib;
            if (elem->fallidas.strstr(Intento(Extension(entero))) >= 0) return nullptr;
        }
        if (solo_cache) return nullptr;
        if (leyendo_.emplace(clave).second) break;
        leido_.wait(lock);
    }

    lock.unlock();
    struct TFinLectura {
        TCacheBMP& cache;
        std::string_view clave;
        std::unique_lock<std::mutex>& lock;
        ~TFinLectura() {
            if (!lock.owns_lock()) lock.lock();
            cache.leyendo_.erase(cache.leyendo_.find(clave));
            cache.leido_.notify_all();
        }
    } fin{*this, clave, lock};

    TStringNomFitx fichero = nombre;
    if (SymbolSettings.Decodifica_Macros) SymbolSettings.Decodifica_Macros(fichero);
    const bool con_extension = clave.size() < entero.size();
    TDibIGyMask dib;
    DString error;
    bool leido = false;
    for (const char* ext : {"png", "bmp"}) {
        if (!con_extension) fichero.Cambia_Ext(ext);
        error = "";
        leido = dib.Lee(fichero, error);
        if (leido || con_extension) break;
    }
    if (leido) {
        AttachTwice(dib);
    } else {
        if (!avisa) return nullptr;
        Warning_VarnoGPS(40001, DString(error) << " " << nombre, 1);
    }

    lock.lock();
    if (!elem) {
        TStringNomFitx sin_extension = nombre;
        sin_extension.Elimina_Ultima_Extension();
        elem = &Guarda(sin_extension, nombre.nom_fitx_sinext());
    }
    if (!leido) {
        elem->fallidas << Intento(Extension(entero));
        if (!con_extension) elem->fallidas << Intento("png") << Intento("bmp");
        return nullptr;
    }
    elem->dib.Swap(dib);
    elem->dib.premultiplied = dib.premultiplied;
    elem->dib.turnable = dib.turnable;
    elem->cargado = true;
    return &elem->dib;
}

// The picture of a symbol that the index has.
TDibIGyMask* TCacheBMP::Simbolo(std::string_view nombre) {
    if (!indexado_) Crea_Index();
    const auto it = simbolos_.find(nombre);
    if (it == simbolos_.end()) return nullptr;
    TSimbolo& simbolo = it->second;
    const int cambios = SymbolSettings.cambios;
    if (simbolo.buscado != cambios) {
        simbolo.dib = Busca_Simbolo(simbolo);
        simbolo.buscado = cambios;
    }
    return simbolo.dib;
}

TDibIGyMask* TCacheBMP::Busca_Simbolo(const TSimbolo& simbolo) {
    const DString preferido = GetFitxZipSymbols(SymbolSettings.Pack()).nom_fitx_ext();
    for (const bool primero : {true, false})
        for (const int i : simbolo.entradas) {
            const TIndexBMP& entrada = index_[size_t(i)];
            const DString pack = Pack_Legible(entrada.pack);
            if ((Dstrcmpi(pack, preferido) == 0) != primero) continue;
            if (pack != entrada.pack)  // it may have been read whole
                if (TDibIGyMask* dib =
                        Carga_DIB_nomfitx(En_Simbolos(entrada.pack, entrada.fichero), true, false))
                    return dib;
            if (TDibIGyMask* dib = Carga_DIB_dezip(pack, entrada.fichero)) return dib;
        }
    return nullptr;
}

TDibIGyMask* TCacheBMP::Carga_DIB_searching(const TStringNomFitx& nombre, bool avisa) {
    if (nombre.Path_Absoluto())
        if (TDibIGyMask* dib = Carga_DIB_nomfitx(nombre, false, avisa)) return dib;
    std::string_view t = nombre.Vista();
    t.remove_prefix(Inicio_Nombre(t));
    const size_t punto = Tras_Ultimo(t, '.');
    if (punto <= 1) return Simbolo(t);
    TDibIGyMask* dib = Simbolo(t);  // "No. 5" has no extension
    return dib ? dib : Simbolo(t.substr(0, punto - 1));
}

TDibIGyMask* TCacheBMP::Carga_DIB_searching(const char* nombre) {
    return Carga_DIB_searching(TStringNomFitx(nombre), true);
}

TDibIGyMask* TCacheBMP::Carga_DIB_dezip(const char* pack, const char* nombre) {
    return Carga_DIB_nomfitx(En_Simbolos(pack, nombre), false, true);
}

TDibIGyMask* TCacheBMP::Carga_DIB_short(const char* nombre) {
    const std::lock_guard lock(cerrojo_);
    const auto it = por_nombre_.find(nombre ? nombre : "");
    return it == por_nombre_.end() ? nullptr : &it->second->dib;
}

TDibIGyMask* TCacheBMP::Carga_DIB_symbols_internal(const char* fichero) {
    return Carga_DIB_nomfitx(En_Simbolos("internal", fichero), false, true);
}

TDibIGyMask* TCacheBMP::Carga_DIB_symbols_skins(const char* fichero) {
    return Carga_DIB_nomfitx(En_Simbolos("skins", fichero), false, true);
}

// ---- The program's own marks ----

namespace {
enum TMarca {
    SHORTCUT,
    TUNNEL,
    PUNT_TRACK,
    STREET_ARROW,
    P_OVER,
    P_SELECTED,
    W_REPOSE,
    W_OVER,
    W_SELECTED,
    WF_REPOSE
};
constexpr const char* MARCAS[] = {"shortcut.png",   "tunnel.png",     "PuntTrack.png", "street_arrow.png",
                                  "p_over.png",     "p_selected.png", "w_repose.png",  "w_over.png",
                                  "w_selected.png", "wf_repose.png",  "wf_over.png",   "wf_selected.png"};
}  // namespace

// They are drawn at every point of a track, so even their names aren't looked up again.
TDibIGyMask* TCacheBMP::Marca(int cual) {
    TDibIGyMask* dib = marcas_[cual];
    if (!dib) marcas_[cual] = dib = Carga_DIB_symbols_internal(MARCAS[cual]);
    return dib;
}

TDibIGyMask* TCacheBMP::Carga_DIB_shortcut() { return Marca(SHORTCUT); }
TDibIGyMask* TCacheBMP::Carga_DIB_Tunnel() { return Marca(TUNNEL); }
TDibIGyMask* TCacheBMP::Carga_DIB_PuntTrack() { return Marca(PUNT_TRACK); }

TDibIGyMask* TCacheBMP::Carga_DIB_punt_track_signaled(bool waypoint) {
    return Marca(waypoint ? W_OVER : P_OVER);
}

TDibIGyMask* TCacheBMP::Carga_DIB_punt_track_selected(bool waypoint) {
    return Marca(waypoint ? W_SELECTED : P_SELECTED);
}

TDibIGyMask* TCacheBMP::Carga_DIB_BkWpt(int sel, bool pin, bool en_reposo) {
    const int estado = sel & 1 ? 2 : sel & 2 ? 1 : 0;
    return estado || en_reposo ? Marca((pin ? WF_REPOSE : W_REPOSE) + estado) : nullptr;
}

TDibIGyMask* TCacheBMP::Carga_DIB_StreetArrow(bool al_reves) {
    TDibIGyMask* flecha = Marca(STREET_ARROW);
    if (!flecha || !al_reves) return flecha;
    const std::lock_guard lock(cerrojo_);
    if (!flecha_al_reves_) {
        flecha_al_reves_ = std::make_unique<TDibIGyMask>(*flecha);
        flecha_al_reves_->FlipX();
    }
    return flecha_al_reves_.get();
}

TDibIG* TCacheBMP::GetPenStyleDibId(int estilo) { return StandardIDCStyles.GetDibLineStyleId(estilo, -1); }

TDibIGyMask* TCacheBMP::GetPenStyleDib(const TStringNomFitx& fichero) {
    return Carga_DIB_nomfitx(fichero, false, true);
}

// ---- Pictures made by others ----

TDibIGyMask* TCacheBMP::Carga_DIB_TDibIG(const TStringNomFitx& nombre, const TDibIGyMask& dib) {
    TStringNomFitx clave = nombre;
    clave.Elimina_Ultima_Extension();
    const std::lock_guard lock(cerrojo_);
    if (const auto it = por_clave_.find(Nombre(clave)); it != por_clave_.end()) return &it->second->dib;
    TElemDibCache& elem = Guarda(clave, nombre.nom_fitx_sinext());
    elem.dib = dib;
    if (elem.dib.nom_fitx.Vista() == nombre.Vista()) AttachTwice(elem.dib);  // not for a changed copy
    elem.cargado = true;
    return &elem.dib;
}

void TCacheBMP::SetDIB(const char* nombre, const TDibIG* dib) {
    if (!dib) return;
    const std::lock_guard lock(cerrojo_);
    if (por_nombre_.contains(nombre)) return;
    TElemDibCache& elem = Guarda(nombre, nombre);
    elem.dib.Asigna(*dib);
    elem.cargado = true;
}

int TCacheBMP::Memoria_Usada() {
    const std::lock_guard lock(cerrojo_);
    long long n = sizeof *this;
    for (const auto& elem : elems_) n += elem->Memoria_Usada();
    if (indexado_)
        for (const TIndexBMP& i : index_) n += i.Memoria_Usada();
    return Satura(n);
}
