// Whole packs of symbols: what they hold, the compiled form, names for lists, line styles.

#include <cstdlib>
#include <cstring>

#include "drawing/TStandardIDCStyles.h"
#include "drawing/imagefiles/PngJpeg.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "drawing/symbols/TCacheBMP.h"
#include "files/archives/Zip.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/translations/TIdiomaDef.h"

namespace {

TStringNomFitx SymbolsFolder() {
    TStringNomFitx f = TStringNomFitx::Ret_Path_Exe();
    f << "symbols";
    return f;
}

DString LowerCase(DString t) {
    t.A_Minusculas();
    return t;
}

std::vector<TStringNomFitx> PicturesOf(const TStringNomFitx& zip) {
    VectorS<DString> entries;
    GetListaZip(zip, entries);
    std::vector<TStringNomFitx> pictures;
    for (const DString& e : entries)
        if (TCacheBMP::IsPicture(e)) pictures.push_back(e);
    return pictures;
}

// The compiled pack: its symbols stand one above the other in one picture, and its text is
// "1|count|width|height|name|name|...|".
struct CompiledPack {
    TDibIG dib;
    int ancho = 0, alto = 0;
    std::vector<DString> names;

    bool Lee(const TStringNomFitx& fichero) {
        TFicheroZKV f;
        DString error, texto;
        VectorS<DString> words;
        if (!f.Abre(fichero, 17) || !dib.Lee_VBMP(f, error, &texto)) return false;
        texto.Separa_En_Palabras("|", words);
        if (words.Numero() < 4 || words[0].atoi() != 1) return false;
        ancho = words[2].atoi();
        alto = words[3].atoi();
        for (int i = 4; i < words.Numero(); i++) names.push_back(words[i]);
        const long long n = (long long)names.size();
        return n >= words[1].atoi() && ancho > 0 && alto > 0 && dib.Bits_Per_Pixel() == 16 &&
               ancho == dib.Width() && n * alto <= std::abs((long long)dib.Height());
    }

    // One symbol follows the other without regard to the rows, which matters for odd widths only.
    size_t PixelCount() const { return size_t(ancho) * size_t(alto); }
};

}  // namespace

bool TCacheBMP::IsPicture(const TStringNomFitx& nombre) {
    return nombre.es_extension("png") || nombre.es_extension("bmp");
}

TStringNomFitx TCacheBMP::GetFitxZipSymbols(const char* nombre) {
    TStringNomFitx f(nombre);
    f.Cambia_Ext("zip");
    f.Set_Path(SymbolsFolder());
    return f;
}

// ---- The index ----

void TCacheBMP::Index(const TStringNomFitx& entry, const TStringNomFitx& pack) {
    const DString nombre = entry.nom_fitx_sinext();
    symbols_[std::string(nombre.View())].entries.push_back(int(index_.size()));
    index_.push_back({LowerCase(nombre), LowerCase(pack.nom_fitx_ext()), entry});
}

void TCacheBMP::Crea_Index() {
    const std::lock_guard one(indexing_);
    if (indexed_) return;
    TIteradorFitx it(SymbolsFolder() << "*.*");
    while (it.Siguiente()) {
        if (it.IsFolder && it.es_extension("zip"))
            Anyade_Dir_Index(it);
        else if (!it.IsFolder && (it.es_extension("zip") || it.es_extension("vbmp")))
            Anyade_Zip_Index(it);
    }
    indexed_ = true;
}

void TCacheBMP::Anyade_Dir_Index(const TStringNomFitx& carpeta) {
    TStringNomFitx all = carpeta;
    TIteradorFitx it(all << "*.*");
    while (it.Siguiente())
        if (!it.IsFolder && IsPicture(it)) Index(it.nom_fitx_ext(), carpeta);
}

void TCacheBMP::Anyade_Zip_Index(const TStringNomFitx& pack) {
    if (pack.es_extension("vbmp")) {
        CompiledPack compiled;
        if (!compiled.Lee(pack)) return;
        for (const DString& nombre : compiled.names) Index(nombre, pack);
        return;
    }
    TStringNomFitx compiled = pack;
    compiled.Cambia_Ext("vbmp");
    if (CompiledPack().Lee(compiled)) return;
    for (const TStringNomFitx& imagen : PicturesOf(pack)) Index(imagen, pack);
}

// ---- Whole packs ----

void TCacheBMP::CargaTodoZip(const char* pack) {
    const TStringNomFitx nombre(pack);
    if (!nombre.strlen()) return;
    TStringNomFitx zip = nombre, compiled = nombre;
    zip.Cambia_Ext("zip");
    compiled.Cambia_Ext("vbmp");
    const bool isCompiled = TFitxUtils::Verifica_Existencia_Archivo(compiled);
    const bool isZip = TFitxUtils::Verifica_Existencia_Archivo(zip);
    if (!isCompiled && !isZip && !TFitxUtils::Verifica_Existencia_Carpeta(zip)) return;
    if (!packs_.insert(std::string(LowerCase(isCompiled ? nombre : zip).View())).second) return;

    if (isCompiled && LoadCompiled(nombre, compiled)) return;
    if (isZip) {
        ExecListaZip(zip, this, FuncReadZipFile);
        return;
    }
    TStringNomFitx all = zip;
    TIteradorFitx it(all << "*.*");
    while (it.Siguiente())
        if (!it.IsFolder && IsPicture(it)) Carga_DIB_nomfitx(it, false, false);
}

bool TCacheBMP::LoadCompiled(const TStringNomFitx& pack, const TStringNomFitx& compiled) {
    CompiledPack all;
    if (!all.Lee(compiled)) return false;
    const size_t n = all.PixelCount();
    const uint8_t *pixels = all.dib.GetBits(), *alphas = all.dib.transparency.get();
    for (size_t k = 0; k < all.names.size(); k++) {
        TDibIGyMask dib;
        if (!dib.Crea(all.ancho, -all.alto, 16, alphas != nullptr)) return false;
        std::memcpy(dib.GetBits(), pixels + k * n * 2, n * 2);
        if (alphas) std::memcpy(dib.transparency.get(), alphas + k * n, n);
        dib.premultiplied = all.dib.premultiplied;
        TStringNomFitx nombre = pack;
        nombre << all.names[k];
        dib.nom_fitx = nombre;
        Carga_DIB_TDibIG(nombre, dib);
    }
    return true;
}

void TCacheBMP::FuncReadZipFile(void* cache, const TStringNomFitx& zip, const char* entry, int n,
                                const unsigned char* bytes) {
    static_cast<TCacheBMP*>(cache)->FuncReadZipFile2(zip, entry, n, bytes);
}

void TCacheBMP::FuncReadZipFile2(const TStringNomFitx& zip, const char* entry, int n,
                                 const unsigned char* bytes) {
    const TStringNomFitx fichero(entry);
    TDibIGyMask dib;
    DString error;
    if (fichero.es_extension("png")) {
        if (!DecodePng({bytes, size_t(n)}, dib, error)) return;
        dib.keyed = dib.Crea_Alphas_RightBottom(-1);
    } else {
        TFicheroZKVdatos f(17, bytes, n);
        if (!fichero.es_extension("bmp") || !dib.LeeBMP_Fzkv(f)) return;
    }
    dib.nom_fitx = zip;
    dib.nom_fitx << entry;
    dib.LeeExtraData();
    Carga_DIB_TDibIG(dib.nom_fitx, dib);
}

bool TCacheBMP::CompilaZIP(const TStringNomFitx& zip, DString& error) {
    const std::vector<TStringNomFitx> pictures = PicturesOf(zip);
    if (pictures.empty()) {
        error = "Error opening zip file";
        return false;
    }
    TDibIG all;
    DString texto;
    int ancho = 0, alto = 0, bits = 0;
    size_t n = 0;
    for (size_t k = 0; k < pictures.size(); k++) {
        TStringNomFitx nombre = zip;
        nombre << pictures[k];
        TDibIGyMask dib;
        if (!dib.Lee(nombre, error)) return false;
        if (k == 0) {
            ancho = dib.Width();
            alto = std::abs(dib.Height());
            bits = dib.Bits_Per_Pixel();
            n = size_t(ancho) * size_t(alto);
            if (ancho & 1) {
                error = "Error: The width of the images must be even";
                return false;
            }
            if ((long long)pictures.size() * alto > INT_MAX ||
                !all.Crea(ancho, -int(pictures.size()) * alto, 16)) {
                error = "Error: Too many images";
                return false;
            }
            if (bits == 32) all.CreaAlphaBuffer();
            texto << "1|" << int(pictures.size()) << "|" << ancho << "|" << alto << "|";
        }
        if (dib.Width() != ancho || std::abs(dib.Height()) != alto || dib.Bits_Per_Pixel() != bits) {
            error = "Error: Not all images are same size and bpp";
            return false;
        }
        dib.SetYDirection(false);
        if (bits == 32)
            dib.ConvertDIB_16xAlpha(true);
        else
            dib.ConvertDIB_Bits(16, 565);
        std::memcpy(all.GetBits() + k * n * 2, dib.GetBits(), n * 2);
        if (all.transparency && dib.transparency)
            std::memcpy(all.transparency.get() + k * n, dib.transparency.get(), n);
        texto << pictures[k].nom_fitx_sinext() << "|";
    }
    all.premultiplied = all.transparency != nullptr;
    TStringNomFitx compiled = zip;
    compiled.Cambia_Ext("vbmp");
    TFicheroZKV f;
    if (!f.Abre(compiled, 18)) {
        error = "Error creating vbmp file";
        return false;
    }
    const bool written = all.Guarda_VBMP(f, error, &texto);
    return f.CierraEx(written, &error) && written;
}

bool TCacheBMP::Explode_Tar_Gz(const TStringNomFitx& file) {
    if (explodeFailed_) return false;
    TStringNomFitx carpeta = file;
    carpeta.Elimina_Ultima_Extension();
    carpeta.Elimina_Ultima_Extension();
    explodeFailed_ = TFitxUtils::Verifica_Existencia_Carpeta(carpeta) || !TFitxUtils::Crea_Carpeta(carpeta) ||
                     !Desen_TAR_GZ(file, carpeta);
    return !explodeFailed_;
}

// ---- Names for lists ----

const char* TCacheBMP::GetFriendlyName(const TStringNomFitx& icono) {
    TStringNomFitx clave = icono, pack = icono.npath();
    clave.Elimina_Ultima_Extension();
    TElemDibCache* elem = nullptr;
    {
        const std::lock_guard lock(lock_);
        const auto it = byKey_.find(clave.View());
        if (it == byKey_.end()) return nullptr;
        elem = it->second;
    }
    if (!elem->shownName.strlen()) {
        if (csv_.insert(std::string(LowerCase(pack).View())).second) {
            TStringNomFitx nombre = pack;
            nombre << "index.csv";
            TFicheroZKV f;
            if (TFitxUtils::Verifica_Existencia_Archivo(nombre) && f.Abre(nombre, 9)) {
                DString linea;
                for (int i = 0; f.get_linea(linea) && linea.strlen(); i++)
                    if (i >= 2) Parse_Line_FriendlyName(linea, pack);
            }
        }
        const auto it = shown_.find(clave.View());
        elem->shownName = it == shown_.end() ? icono.nom_fitx_sinext() : it->second;
    }
    const char* translated = TIdiomaDef::Sustituye_Id_Idioma_Fast(elem->shownName);
    return translated ? translated : elem->shownName.c_str();
}

DString TCacheBMP::ShownName(const TStringNomFitx& icono, const TDibIG* dib) {
    const char* friendly = dib ? GetFriendlyName(dib->nom_fitx) : nullptr;
    return friendly ? DString(friendly) : icono.nom_fitx_sinext();
}

void TCacheBMP::Parse_Line_FriendlyName(const DString& linea, const TStringNomFitx& pack) {
    VectorS<DString> campos;
    linea.Separa_En_Palabras(",", campos, 4, true);
    if (campos.Numero() < 3) return;
    for (DString& campo : campos) {
        campo.Saca_EspaciosTabs_AntesDespues();
        campo.Saca_Comillas();
    }
    TStringNomFitx icono = pack;
    icono << campos[0];
    shown_.insert_or_assign(std::string(icono.View()), campos[2]);
}

// ---- Line styles ----

void TCacheBMP::LeeTexturasIDC() {
    TIteradorFitx it(SymbolsFolder() << "LineStyles.zip"
                                     << "*.*");
    while (it.Siguiente()) {
        const DString nombre = it.nom_fitx_sinext();
        DString numero, estilo, error;
        TDibIGformat dib;
        if (!nombre.Separa_en_Dos_Por(numero, estilo, '-') || numero.atoi() <= 0 || !dib.Lee(it, error))
            continue;
        dib.ConvertDIB_32_24();
        dib.ConvertDIB_Grises();
        dib.is_mask = true;
        dib.nom_fitx = estilo;
        StandardIDCStyles.SetStandardPenStyle(numero.atoi(), dib);
    }
}
