/*
 * Turns a symbol's name or a file path into a picture kept in memory. Carga_DIB_searching tries an
 * absolute path first and then the index, where FindSymbol picks the pack; reading ends up in
 * Carga_DIB_nomfitx, which lets one thread read a file while others wanting it wait. Guarda enters
 * each element in elems_, which owns it, and in the two maps by key and by short name, all under
 * lock_. Elements are allocated one by one, so the pictures handed out keep their addresses as the
 * cache grows. Pictures made elsewhere enter through Carga_DIB_TDibIG and SetDIB.
 */
#include "drawing/symbols/TCacheBMP.h"

#include <climits>
#include <cstring>
#include <filesystem>

#include "drawing/TStandardIDCStyles.h"
#include "drawing/symbols/SymbolSettings.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"

TCacheBMP* CacheBMP = new TCacheBMP;

namespace {

// What names are compared by: without the final "/" of a folder.
std::string_view NameOf(const CDString& t) {
    std::string_view v = t.View();
    if (v.ends_with('/') || v.ends_with('\\')) v.remove_suffix(1);
    return v;
}

// Behind the last such character; 0 without one.
size_t AfterLast(std::string_view t, char c) {
    const void* place = t.empty() ? nullptr : memrchr(t.data(), c, t.size());
    return place ? size_t(static_cast<const char*>(place) - t.data()) + 1 : 0;
}

size_t NameStart(std::string_view t) { return std::max(AfterLast(t, '/'), AfterLast(t, '\\')); }

// A dot counts only inside the last part of the path and not at its start: "a/b.png" gives "a/b",
// but "varnogps.zip/flag" and "a/.png" stay whole.
std::string_view WithoutExtension(std::string_view t) {
    const size_t n = AfterLast(t, '.');
    return n == 0 || n - 1 <= NameStart(t) ? t : t.substr(0, n - 1);
}

std::string_view Extension(std::string_view t) {
    const std::string_view rest = t.substr(WithoutExtension(t).size());
    return rest.empty() ? rest : rest.substr(1);
}

// The dot and semicolon fence the extension in, so searching failedExtensions for "pn" doesn't hit
// "png". No extension gives ".;", which can be remembered like the others.
DString Attempt(std::string_view extension) {
    DString t(extension.data(), int(extension.size()));
    t.A_Minusculas();
    return DString(".") << t << ";";
}

TStringNomFitx InSymbols(const char* folder, const char* file) {
    TStringNomFitx f = TStringNomFitx::Ret_Path_Exe();
    f << "symbols" << folder << file;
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
    const TStringNomFitx folder = InSymbols("", "");
    if (!symbol.nom_fitx.View().starts_with(folder.View())) return;
    std::string_view below = symbol.nom_fitx.View().substr(folder.View().size());
    if (below.starts_with('/')) below.remove_prefix(1);
    auto large = std::make_unique<TDibIGyMask>();
    DString error;
    if (large->Lee(InSymbols("twice", std::string(below).c_str()), error) &&
        large->Width() == 2 * symbol.Width() && large->Height() == 2 * symbol.Height())
        symbol.twice = std::move(large);
}

int Saturate(long long n) { return int(std::min<long long>(n, INT_MAX)); }

}  // namespace

// Eight bytes at once: capitals look like small letters, and other letters than a to z are left out.
size_t TCacheBMP::NameHash::operator()(std::string_view t) const {
    uint64_t h = t.size();
    const auto mix = [&h](const char* bytes, size_t n) {
        uint64_t x = 0;
        std::memcpy(&x, bytes, n);
        const uint64_t foreign = (x & 0x8080808080808080) >> 7;
        h = (h ^ ((x | 0x2020202020202020) & ~(foreign * 0xFF))) * 0x9E3779B97F4A7C15;
        h ^= h >> 32;
    };
    if (t.size() < 8) {
        if (!t.empty()) mix(t.data(), t.size());
        return h;
    }
    // The last eight bytes are mixed separately and may overlap the block before: 13 bytes are
    // taken as 0 to 7 and 5 to 12, so no shorter remainder has to be handled.
    for (size_t i = 0; i + 8 < t.size(); i += 8) mix(t.data() + i, 8);
    mix(t.data() + t.size() - 8, 8);
    return h;
}

bool TCacheBMP::NameEqual::operator()(std::string_view a, std::string_view b) const {
    if (a.size() != b.size()) return false;
    if (std::memcmp(a.data(), b.data(), a.size()) == 0) return true;
    for (size_t i = 0; i < a.size(); i++) {
        const char x = a[i], y = b[i];
        if (x == y) continue;
        // Beyond ASCII one bit no longer tells capitals from small letters, so the whole
        // comparison goes to Dstrncmpi.
        if ((x | y) & 0x80) return Dstrncmpi(a.data(), b.data(), int(a.size())) == 0;
        // The range test is needed because other characters also differ by 0x20 alone, such as "["
        // and "{".
        if ((x | 0x20) != (y | 0x20) || (x | 0x20) < 'a' || (x | 0x20) > 'z') return false;
    }
    return true;
}

int TElemDibCache::Memoria_Usada() const {
    return Saturate((long long)(sizeof *this) + clave.memsize() + nombre.memsize() + dib.MemoriaUsada());
}

int TIndexBMP::Memoria_Usada() const {
    return int(sizeof *this) + nombre.memsize() + pack.memsize() + fichero.memsize();
}

TCacheBMP::TCacheBMP() = default;
TCacheBMP::~TCacheBMP() = default;

// The caller holds lock_. An entry already in a map stays: with "flag" from two packs, the short
// name leads to the first and the second is reached by its key. The caller fills the picture and
// sets cargado.
TElemDibCache& TCacheBMP::Guarda(const TStringNomFitx& key, const char* name) {
    TElemDibCache& elem = *elems_.emplace_back(std::make_unique<TElemDibCache>());
    elem.clave = key;
    elem.nombre = name;
    byKey_.try_emplace(std::string(NameOf(key)), &elem);
    byName_.try_emplace(elem.nombre.View(), &elem);
    return elem;
}

// A symbol is the same in whatever form it comes, but two pictures of the user's may differ only in their
// extension.
bool TCacheBMP::IsAnotherPicture(std::string_view whole) const {
    const auto known = byKey_.find(WithoutExtension(whole));
    const std::string_view extension = Extension(whole);
    if (extension.empty() || known == byKey_.end() || !known->second->cargado) return false;
    std::error_code ignored;
    return !NameEqual()(extension, Extension(known->second->dib.nom_fitx.View())) &&
           std::filesystem::is_regular_file(whole, ignored);
}

// Null means no picture. With onlyCached nothing is read; without tell a failure is neither
// reported nor remembered, so the next call tries the file again.
TDibIGyMask* TCacheBMP::Carga_DIB_nomfitx(const TStringNomFitx& name, bool onlyCached, bool tell) {
    const std::string_view whole = NameOf(name);
    std::string_view key = WithoutExtension(whole);
    if (key.empty()) return nullptr;

    std::unique_lock lock(lock_);
    if (IsAnotherPicture(whole)) key = whole;
    TElemDibCache* elem = nullptr;
    // After each wait the search starts afresh: the other thread may have brought the picture, or
    // failed with a different extension, in which case this one takes over the reading.
    for (;;) {
        if (const auto it = byKey_.find(key); it != byKey_.end()) {
            elem = it->second;
            if (elem->cargado) return &elem->dib;
            // Only the same extension is refused: after a failed a.png, a.bmp still gets its try.
            if (elem->failedExtensions.strstr(Attempt(Extension(whole))) >= 0) return nullptr;
        }
        if (onlyCached) return nullptr;
        if (reading_.emplace(key).second) break;
        read_.wait(lock);
    }

    // Reading happens without the lock, so other symbols can be served meanwhile; the key in
    // reading_ keeps a second thread off this file.
    lock.unlock();
    struct ReadingEnd {
        TCacheBMP& cache;
        std::string_view key;
        std::unique_lock<std::mutex>& lock;
        // Runs on every way out, failures included; otherwise threads waiting for this key would
        // never wake. It is declared after the lock and so destroyed before it, which means the
        // mutex is still held here.
        ~ReadingEnd() {
            if (!lock.owns_lock()) lock.lock();
            cache.reading_.erase(cache.reading_.find(key));
            cache.read_.notify_all();
        }
    } atEnd{*this, key, lock};

    // Macros are resolved in a copy for reading only; the cache key stays the name as it was asked
    // for.
    TStringNomFitx file = name;
    if (SymbolSettings.DecodeMacros) SymbolSettings.DecodeMacros(file);
    const bool withExtension = !Extension(whole).empty();
    TDibIGyMask dib;
    DString error;
    bool readTime = false;
    // Without an extension png is tried before bmp; with one, only the named file.
    for (const char* ext : {"png", "bmp"}) {
        if (!withExtension) file.Cambia_Ext(ext);
        error = "";
        readTime = dib.Lee(file, error);
        if (readTime || withExtension) break;
    }
    if (readTime) {
        AttachTwice(dib);
    } else {
        if (!tell) return nullptr;
        Warning_VarnoGPS(40001, DString(error) << " " << name, 1);
    }

    lock.lock();
    // An element may exist already from a failed attempt with another extension, and is then used
    // again.
    if (!elem) {
        elem = &Guarda(DString(key.data(), int(key.size())), name.nom_fitx_sinext());
    }
    if (!readTime) {
        elem->failedExtensions << Attempt(Extension(whole));
        // A name without extension has tried both kinds, so ".;.png;.bmp;" is noted and a later
        // request for the png fails without touching the disk.
        if (!withExtension) elem->failedExtensions << Attempt("png") << Attempt("bmp");
        return nullptr;
    }
    elem->dib.Swap(dib);
    elem->dib.premultiplied = dib.premultiplied;
    elem->dib.turnable = dib.turnable;
    elem->dib.keyed = dib.keyed;
    elem->cargado = true;
    return &elem->dib;
}

// The picture of a symbol that the index has.
TDibIGyMask* TCacheBMP::Simbolo(std::string_view name) {
    if (!indexed_) Crea_Index();
    const auto it = symbols_.find(name);
    if (it == symbols_.end()) return nullptr;
    Symbol& known = it->second;
    // Read before the search: if the preferred pack changes meanwhile, the older number is stored
    // and the next call searches again. A symbol that wasn't found is remembered in the same way
    // until the number moves.
    const int changes = SymbolSettings.changes;
    if (known.lookedFor != changes) {
        known.dib = FindSymbol(known);
        known.lookedFor = changes;
    }
    return known.dib;
}

TDibIGyMask* TCacheBMP::FindSymbol(const Symbol& known) {
    const DString preferred = GetFitxZipSymbols(SymbolSettings.Pack()).nom_fitx_ext();
    // Two rounds over the same entries, first the preferred pack and then the others, each in
    // index order. Packs are compared after Pack_Legible, so varnogps.vbmp counts as varnogps.zip
    // when that zip exists. The first one to give a picture wins.
    for (const bool fromPreferred : {true, false})
        for (const int i : known.entries) {
            const TIndexBMP& entry = index_[size_t(i)];
            const DString pack = Pack_Legible(entry.pack);
            if ((Dstrcmpi(pack, preferred) == 0) != fromPreferred) continue;
            if (pack != entry.pack)  // it may have been read whole
                if (TDibIGyMask* dib = Carga_DIB_nomfitx(InSymbols(entry.pack, entry.fichero), true, false))
                    return dib;
            if (TDibIGyMask* dib = Carga_DIB_dezip(pack, entry.fichero)) return dib;
        }
    return nullptr;
}

// A path that gives no picture falls back to its bare name. "flag.png" is looked up whole and then
// as "flag"; without a dot, or with only a leading one, a single lookup is enough.
TDibIGyMask* TCacheBMP::Carga_DIB_searching(const TStringNomFitx& name, bool tell) {
    if (name.Path_Absoluto())
        if (TDibIGyMask* dib = Carga_DIB_nomfitx(name, false, tell)) return dib;
    std::string_view t = name.View();
    t.remove_prefix(NameStart(t));
    const size_t dot = AfterLast(t, '.');
    if (dot <= 1) return Simbolo(t);
    TDibIGyMask* dib = Simbolo(t);  // "No. 5" has no extension
    return dib ? dib : Simbolo(t.substr(0, dot - 1));
}

TDibIGyMask* TCacheBMP::Carga_DIB_searching(const char* name) {
    return Carga_DIB_searching(TStringNomFitx(name), true);
}

TDibIGyMask* TCacheBMP::Carga_DIB_dezip(const char* pack, const char* name) {
    return Carga_DIB_nomfitx(InSymbols(pack, name), false, true);
}

TDibIGyMask* TCacheBMP::Carga_DIB_short(const char* name) {
    const std::lock_guard lock(lock_);
    const auto it = byName_.find(name ? name : "");
    return it == byName_.end() ? nullptr : &it->second->dib;
}

TDibIGyMask* TCacheBMP::Carga_DIB_symbols_internal(const char* file) {
    return Carga_DIB_nomfitx(InSymbols("internal", file), false, true);
}

TDibIGyMask* TCacheBMP::Carga_DIB_symbols_skins(const char* file) {
    return Carga_DIB_nomfitx(InSymbols("skins", file), false, true);
}

// ---- The program's own marks ----

namespace {
enum Marker {
    SHORTCUT,
    TUNNEL,
    POINT_TRACK,
    STREET_ARROW,
    P_OVER,
    P_SELECTED,
    W_REPOSE,
    W_OVER,
    W_SELECTED,
    WF_REPOSE
};
// In the order of Marker, which indexes it. The last two have no enumerator: Carga_DIB_BkWpt
// reaches them as WF_REPOSE plus 1 or 2, so the order of rest, over and selected must be kept.
constexpr const char* kMarkers[] = {"shortcut.png",   "tunnel.png",     "PuntTrack.png", "street_arrow.png",
                                    "p_over.png",     "p_selected.png", "w_repose.png",  "w_over.png",
                                    "w_selected.png", "wf_repose.png",  "wf_over.png",   "wf_selected.png"};
}  // namespace

// They are drawn at every point of a track, so even their names aren't looked up again.
TDibIGyMask* TCacheBMP::Mark(int which) {
    TDibIGyMask* dib = markers_[which];
    // Only a picture that was found is kept; after null the next call asks the cache again.
    if (!dib) markers_[which] = dib = Carga_DIB_symbols_internal(kMarkers[which]);
    return dib;
}

TDibIGyMask* TCacheBMP::Carga_DIB_shortcut() { return Mark(SHORTCUT); }
TDibIGyMask* TCacheBMP::Carga_DIB_Tunnel() { return Mark(TUNNEL); }
TDibIGyMask* TCacheBMP::Carga_DIB_PuntTrack() { return Mark(POINT_TRACK); }

TDibIGyMask* TCacheBMP::Carga_DIB_punt_track_signaled(bool waypoint) {
    return Mark(waypoint ? W_OVER : P_OVER);
}

TDibIGyMask* TCacheBMP::Carga_DIB_punt_track_selected(bool waypoint) {
    return Mark(waypoint ? W_SELECTED : P_SELECTED);
}

TDibIGyMask* TCacheBMP::Carga_DIB_BkWpt(int marks, bool pin, bool atRest) {
    // Bit 0 wins over bit 1, so marks 3 gives state 2, the selected picture. A pin with marks 2
    // gives 9 + 1, which is wf_over.png. With neither bit set there is a picture only if atRest
    // asks for it.
    const int state = marks & 1 ? 2 : marks & 2 ? 1 : 0;
    return state || atRest ? Mark((pin ? WF_REPOSE : W_REPOSE) + state) : nullptr;
}

TDibIGyMask* TCacheBMP::Carga_DIB_StreetArrow(bool reversed) {
    // Fetched before lock_ is taken, because Mark may lock it too and a std::mutex can't be locked
    // twice by one thread. The mirrored arrow is a copy made once; the shared one stays unturned.
    TDibIGyMask* arrow = Mark(STREET_ARROW);
    if (!arrow || !reversed) return arrow;
    const std::lock_guard lock(lock_);
    if (!reversedArrow_) {
        reversedArrow_ = std::make_unique<TDibIGyMask>(*arrow);
        reversedArrow_->FlipX();
    }
    return reversedArrow_.get();
}

TDibIG* TCacheBMP::GetPenStyleDibId(int style) { return StandardIDCStyles.GetDibLineStyleId(style, -1); }

TDibIGyMask* TCacheBMP::GetPenStyleDib(const TStringNomFitx& file) {
    return Carga_DIB_nomfitx(file, false, true);
}

// ---- Pictures made by others ----

TDibIGyMask* TCacheBMP::Carga_DIB_TDibIG(const TStringNomFitx& name, const TDibIGyMask& dib) {
    TStringNomFitx key = name;
    key.Elimina_Ultima_Extension();
    const std::lock_guard lock(lock_);
    if (const auto it = byKey_.find(NameOf(key)); it != byKey_.end()) return &it->second->dib;
    TElemDibCache& elem = Guarda(key, name.nom_fitx_sinext());
    elem.dib = dib;
    if (elem.dib.nom_fitx.View() == name.View()) AttachTwice(elem.dib);  // not for a changed copy
    elem.cargado = true;
    return &elem.dib;
}

// Doesn't replace anything: if the short name is taken, even by a symbol read from a file, the
// call has no effect. The name serves as key and short name alike.
void TCacheBMP::SetDIB(const char* name, const TDibIG* dib) {
    if (!dib) return;
    const std::lock_guard lock(lock_);
    if (byName_.contains(name)) return;
    TElemDibCache& elem = Guarda(name, name);
    elem.dib.Asigna(*dib);
    elem.cargado = true;
}

int TCacheBMP::Memoria_Usada() {
    const std::lock_guard lock(lock_);
    long long n = sizeof *this;
    for (const auto& elem : elems_) n += elem->Memoria_Usada();
    // The index is filled under indexing_, not lock_, so it is counted only once it is complete.
    if (indexed_)
        for (const TIndexBMP& i : index_) n += i.Memoria_Usada();
    return Saturate(n);
}
