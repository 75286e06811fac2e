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

// Keeps the order of the archive's list. CompilaZIP uses a picture's position here for both its
// strip and its name, so the two stay in step.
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
    int width = 0, height = 0;
    std::vector<DString> names;

    // Fills the members while reading and checks them only at the end, so after false they may
    // hold part of a pack and must not be used.
    bool Lee(const TStringNomFitx& file) {
        TFicheroZKV f;
        DString error, text;
        VectorS<DString> words;
        if (!f.Abre(file, 17) || !dib.Lee_VBMP(f, error, &text)) return false;
        text.Separa_En_Palabras("|", words);
        if (words.Numero() < 4 || words[0].atoi() != 1) return false;
        width = words[2].atoi();
        height = words[3].atoi();
        for (int i = 4; i < words.Numero(); i++) names.push_back(words[i]);
        // The names found, not just the stated count, decide how many rows are needed, because
        // LoadCompiled copies one strip per name: 3 names of height 16 need 48 rows. The height of
        // the picture counts without its sign, which only tells the direction of the rows.
        const long long n = (long long)names.size();
        return n >= words[1].atoi() && width > 0 && height > 0 && dib.Bits_Per_Pixel() == 16 &&
               width == dib.Width() && n * height <= std::abs((long long)dib.Height());
    }

    // One symbol follows the other without regard to the rows, which matters for odd widths only.
    size_t PixelCount() const { return size_t(width) * size_t(height); }
};

}  // namespace

bool TCacheBMP::IsPicture(const TStringNomFitx& name) {
    return name.es_extension("png") || name.es_extension("bmp");
}

// Only the bare name of the argument survives: "varnogps.vbmp" becomes varnogps.zip in the symbols
// folder, whether or not such a file exists.
TStringNomFitx TCacheBMP::GetFitxZipSymbols(const char* name) {
    TStringNomFitx f(name);
    f.Cambia_Ext("zip");
    f.Set_Path(SymbolsFolder());
    return f;
}

// ---- The index ----

void TCacheBMP::Index(const TStringNomFitx& entry, const TStringNomFitx& pack) {
    const DString name = entry.nom_fitx_sinext();
    // Taken before the push_back below, so this is the place the new entry is about to get.
    // Positions stay right when index_ grows, and a name found in two packs collects both, in the
    // order of indexing.
    symbols_[std::string(name.View())].entries.push_back(int(index_.size()));
    index_.push_back({LowerCase(name), LowerCase(pack.nom_fitx_ext()), entry});
}

void TCacheBMP::Crea_Index() {
    // A second thread waits here and then finds indexed_ set, so no pack is entered twice.
    const std::lock_guard one(indexing_);
    if (indexed_) return;
    TIteradorFitx it(SymbolsFolder() << "*.*");
    while (it.Siguiente()) {
        // A folder whose name ends in .zip is taken for an unpacked pack.
        if (it.IsFolder && it.es_extension("zip"))
            Anyade_Dir_Index(it);
        else if (!it.IsFolder && (it.es_extension("zip") || it.es_extension("vbmp")))
            Anyade_Zip_Index(it);
    }
    // Comes last because Simbolo tests it before taking the mutex; set earlier, it would let a
    // search into a half-filled index.
    indexed_ = true;
}

void TCacheBMP::Anyade_Dir_Index(const TStringNomFitx& folder) {
    TStringNomFitx all = folder;
    TIteradorFitx it(all << "*.*");
    while (it.Siguiente())
        if (!it.IsFolder && IsPicture(it)) Index(it.nom_fitx_ext(), folder);
}

void TCacheBMP::Anyade_Zip_Index(const TStringNomFitx& pack) {
    if (pack.es_extension("vbmp")) {
        CompiledPack compiled;
        if (!compiled.Lee(pack)) return;
        for (const DString& name : compiled.names) Index(name, pack);
        return;
    }
    TStringNomFitx compiled = pack;
    compiled.Cambia_Ext("vbmp");
    // A zip is left out when the compiled pack beside it can be read, since that one enters its
    // names on its own turn. The vbmp merely being there isn't enough: if it can't be read, the
    // zip's pictures are indexed.
    if (CompiledPack().Lee(compiled)) return;
    for (const TStringNomFitx& picture : PicturesOf(pack)) Index(picture, pack);
}

// ---- Whole packs ----

void TCacheBMP::CargaTodoZip(const char* pack) {
    const TStringNomFitx name(pack);
    if (!name.strlen()) return;
    TStringNomFitx zip = name, compiled = name;
    zip.Cambia_Ext("zip");
    compiled.Cambia_Ext("vbmp");
    const bool isCompiled = TFitxUtils::Verifica_Existencia_Archivo(compiled);
    const bool isZip = TFitxUtils::Verifica_Existencia_Archivo(zip);
    if (!isCompiled && !isZip && !TFitxUtils::Verifica_Existencia_Carpeta(zip)) return;
    // Remembered before loading, so a pack is gone through once even if that fails. A pack found
    // in none of the three forms has returned above and is looked for again next time.
    if (!packs_.insert(std::string(LowerCase(isCompiled ? name : zip).View())).second) return;

    if (isCompiled && LoadCompiled(name, compiled)) return;
    if (isZip) {
        ExecListaZip(zip, this, FuncReadZipFile);
        return;
    }
    TStringNomFitx all = zip;
    TIteradorFitx it(all << "*.*");
    while (it.Siguiente())
        if (!it.IsFolder && IsPicture(it)) Carga_DIB_nomfitx(it, false, false);
}

// Cuts the tall picture into single symbols. On false some may already be in the cache; that does
// no harm when CargaTodoZip turns to the zip, because Carga_DIB_TDibIG keeps what it has.
bool TCacheBMP::LoadCompiled(const TStringNomFitx& pack, const TStringNomFitx& compiled) {
    CompiledPack all;
    if (!all.Lee(compiled)) return false;
    const size_t n = all.PixelCount();
    const uint8_t *pixels = all.dib.GetBits(), *alphas = all.dib.transparency.get();
    for (size_t k = 0; k < all.names.size(); k++) {
        TDibIGyMask dib;
        if (!dib.Crea(all.width, -all.height, 16, alphas != nullptr)) return false;
        // Two bytes a pixel: with symbols of 16 by 16, n is 256 and symbol 3 starts at byte 1536
        // of the pixels, but at byte 768 of the alphas, which take one byte each.
        std::memcpy(dib.GetBits(), pixels + k * n * 2, n * 2);
        if (alphas) std::memcpy(dib.transparency.get(), alphas + k * n, n);
        dib.premultiplied = all.dib.premultiplied;
        TStringNomFitx name = pack;
        name << all.names[k];
        dib.nom_fitx = name;
        Carga_DIB_TDibIG(name, dib);
    }
    return true;
}

void TCacheBMP::FuncReadZipFile(void* cache, const TStringNomFitx& zip, const char* entry, int n,
                                const unsigned char* bytes) {
    static_cast<TCacheBMP*>(cache)->FuncReadZipFile2(zip, entry, n, bytes);
}

// Called for each entry while the archive is listed. One that is neither png nor bmp, or can't be
// decoded, is passed over without a message, and the rest of the pack still loads.
void TCacheBMP::FuncReadZipFile2(const TStringNomFitx& zip, const char* entry, int n,
                                 const unsigned char* bytes) {
    const TStringNomFitx file(entry);
    TDibIGyMask dib;
    DString error;
    if (file.es_extension("png")) {
        if (!DecodePng({bytes, size_t(n)}, dib, error)) return;
        dib.keyed = dib.Crea_Alphas_RightBottom(-1);
    } else {
        TFicheroZKVdatos f(17, bytes, n);
        if (!file.es_extension("bmp") || !dib.LeeBMP_Fzkv(f)) return;
    }
    // Must be the very name handed to Carga_DIB_TDibIG below, which looks for the double-size
    // picture only if the two agree.
    dib.nom_fitx = zip;
    dib.nom_fitx << entry;
    dib.LeeExtraData();
    Carga_DIB_TDibIG(dib.nom_fitx, dib);
}

// Writes the form that CompiledPack reads. The first picture sets the width, height and depth that
// the others must share; two of 16 by 16 give a text like "1|2|16|16|flag|buoy|".
bool TCacheBMP::CompilaZIP(const TStringNomFitx& zip, DString& error) {
    const std::vector<TStringNomFitx> pictures = PicturesOf(zip);
    if (pictures.empty()) {
        error = "Error opening zip file";
        return false;
    }
    TDibIG all;
    DString text;
    int width = 0, height = 0, bits = 0;
    size_t n = 0;
    for (size_t k = 0; k < pictures.size(); k++) {
        TStringNomFitx name = zip;
        name << pictures[k];
        TDibIGyMask dib;
        if (!dib.Lee(name, error)) return false;
        if (k == 0) {
            width = dib.Width();
            height = std::abs(dib.Height());
            bits = dib.Bits_Per_Pixel();
            n = size_t(width) * size_t(height);
            // Rows of a DIB are padded to four bytes. At 16 bits a width of 16 fills 32 bytes
            // exactly, but 15 leaves two spare bytes in each row, and the strips could no longer
            // be copied as plain runs of pixels.
            if (width & 1) {
                error = "Error: The width of the images must be even";
                return false;
            }
            // Checked in 64 bits before the int product on the next line is made, so that one
            // can't overflow.
            if ((long long)pictures.size() * height > INT_MAX ||
                !all.Crea(width, -int(pictures.size()) * height, 16)) {
                error = "Error: Too many images";
                return false;
            }
            if (bits == 32) all.CreaAlphaBuffer();
            text << "1|" << int(pictures.size()) << "|" << width << "|" << height << "|";
        }
        if (dib.Width() != width || std::abs(dib.Height()) != height || dib.Bits_Per_Pixel() != bits) {
            error = "Error: Not all images are same size and bpp";
            return false;
        }
        // The size check ignores the sign of the height, so pictures of both row directions get
        // here; they are brought to one direction before their bytes are stacked.
        dib.SetYDirection(false);
        if (bits == 32)
            dib.ConvertDIB_16xAlpha(true);
        else
            dib.ConvertDIB_Bits(16, 565);
        std::memcpy(all.GetBits() + k * n * 2, dib.GetBits(), n * 2);
        if (all.transparency && dib.transparency)
            std::memcpy(all.transparency.get() + k * n, dib.transparency.get(), n);
        text << pictures[k].nom_fitx_sinext() << "|";
    }
    all.premultiplied = all.transparency != nullptr;
    TStringNomFitx compiled = zip;
    compiled.Cambia_Ext("vbmp");
    TFicheroZKV f;
    if (!f.Abre(compiled, 18)) {
        error = "Error creating vbmp file";
        return false;
    }
    // The file is closed even when writing failed, and success needs both steps: CierraEx stands
    // first in the expression so that it isn't skipped.
    const bool written = all.Guarda_VBMP(f, error, &text);
    return f.CierraEx(written, &error) && written;
}

// Two extensions go, so "icons.tar.gz" unpacks into "icons". A folder already there counts as a
// failure and is left untouched. The flag belongs to the whole cache: after one failure every
// later call returns false at once, whatever the file.
bool TCacheBMP::Explode_Tar_Gz(const TStringNomFitx& file) {
    if (explodeFailed_) return false;
    TStringNomFitx folder = file;
    folder.Elimina_Ultima_Extension();
    folder.Elimina_Ultima_Extension();
    explodeFailed_ = TFitxUtils::Verifica_Existencia_Carpeta(folder) || !TFitxUtils::Crea_Carpeta(folder) ||
                     !Desen_TAR_GZ(file, folder);
    return !explodeFailed_;
}

// ---- Names for lists ----

const char* TCacheBMP::GetFriendlyName(const TStringNomFitx& icon) {
    TStringNomFitx key = icon, pack = icon.npath();
    key.Elimina_Ultima_Extension();
    TElemDibCache* elem = nullptr;
    {
        const std::lock_guard lock(lock_);
        const auto it = byKey_.find(key.View());
        if (it == byKey_.end()) return nullptr;
        elem = it->second;
    }
    if (!elem->shownName.strlen()) {
        // The insertion marks the pack before its index.csv is looked for, so a pack without one
        // isn't checked again for each symbol.
        if (csv_.insert(std::string(LowerCase(pack).View())).second) {
            TStringNomFitx name = pack;
            name << "index.csv";
            TFicheroZKV f;
            if (TFitxUtils::Verifica_Existencia_Archivo(name) && f.Abre(name, 9)) {
                DString line;
                // The first two lines are skipped as they hold no symbols, and an empty line ends
                // the list.
                for (int i = 0; f.get_linea(line) && line.strlen(); i++)
                    if (i >= 2) Parse_Line_FriendlyName(line, pack);
            }
        }
        const auto it = shown_.find(key.View());
        elem->shownName = it == shown_.end() ? icon.nom_fitx_sinext() : it->second;
    }
    const char* translated = TIdiomaDef::Sustituye_Id_Idioma_Fast(elem->shownName);
    return translated ? translated : elem->shownName.c_str();
}

DString TCacheBMP::ShownName(const TStringNomFitx& icon, const TDibIG* dib) {
    const char* friendly = dib ? GetFriendlyName(dib->nom_fitx) : nullptr;
    return friendly ? DString(friendly) : icon.nom_fitx_sinext();
}

// The first field is the symbol and the third its shown name: "buoy1,x,Red buoy" files "Red buoy"
// under the pack's path plus buoy1. GetFriendlyName searches without an extension, so the first
// field must have none. A later line for the same symbol wins.
void TCacheBMP::Parse_Line_FriendlyName(const DString& line, const TStringNomFitx& pack) {
    VectorS<DString> fields;
    line.Separa_En_Palabras(",", fields, 4, true);
    if (fields.Numero() < 3) return;
    for (DString& field : fields) {
        field.Saca_EspaciosTabs_AntesDespues();
        field.Saca_Comillas();
    }
    TStringNomFitx icon = pack;
    icon << fields[0];
    shown_.insert_or_assign(std::string(icon.View()), fields[2]);
}

// ---- Line styles ----

void TCacheBMP::LeeTexturasIDC() {
    TIteradorFitx it(SymbolsFolder() << "LineStyles.zip"
                                     << "*.*");
    while (it.Siguiente()) {
        const DString name = it.nom_fitx_sinext();
        DString number, style, error;
        TDibIGformat dib;
        if (!name.Separa_en_Dos_Por(number, style, '-') || number.atoi() <= 0 || !dib.Lee(it, error))
            continue;
        dib.ConvertDIB_32_24();
        dib.ConvertDIB_Grises();
        dib.is_mask = true;
        dib.nom_fitx = style;
        StandardIDCStyles.SetStandardPenStyle(number.atoi(), dib);
    }
}
