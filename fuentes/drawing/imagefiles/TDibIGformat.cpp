// Reading and writing of image files by their kind.
#include "drawing/imagefiles/TDibIGformat.h"

#include <unistd.h>

#include <cstdlib>
#include <cstring>

#include "base/TMonitorProc.h"
#include "base/threads/TProcesosLentos.h"
#include "drawing/DrawingHooks.h"
#include "drawing/imagefiles/OfferedMemory.h"
#include "drawing/imagefiles/PngJpegReader.h"
#include "files/TFicheroZKV.h"
#include "files/archives/Zip.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/io/DiskPath.h"
#include "files/io/TFicheroZKV_FTP.h"
#include "files/markup/TItemXML.h"

namespace {
constexpr int kModeRead = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary;
constexpr int kModeWrite = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary;
// Width and height of a DEM9 picture in pixels; both the reading and the writing hold to it.
constexpr int kDem9Side = 128;
constexpr int kCell = 256;  // of readers that don't say

// Finds the word anywhere in the options, so a longer word that begins with it counts too. Null
// options have no words.
bool Has(const char* options, const char* word) { return options && std::strstr(options, word); }

// The name by which the reader is chosen; the file keeps its own.
TStringNomFitx Choosing_Name(const TStringNomFitx& name, const char* options) {
    // With "/ftype=png;" in the options, map.php is chosen for as map.png: the value ends at a
    // semicolon, a space or a line end. The sizeof counts the closing zero of the key, hence the 1
    // taken off.
    constexpr char kKey[] = "/ftype=";
    TStringNomFitx chosen = name;
    if (const char* at = options ? std::strstr(options, kKey) : nullptr) {
        at += sizeof kKey - 1;
        chosen.Cambia_Ext(DString(at, int(std::strcspn(at, ";\r\n "))));
    }
    return chosen;
}

bool Is_Any(const TStringNomFitx& name, std::initializer_list<const char*> extensions) {
    return std::any_of(extensions.begin(), extensions.end(),
                       [&](const char* e) { return name.es_extension(e); });
}

bool Is_Photo(const TStringNomFitx& name) { return Is_Any(name, {"jpg", "jpeg"}); }

// Only these two go to Download; an FTP path is recognised later, in ReadByPlugIn.
bool Is_URL(const TStringNomFitx& name) { return !name.strncmp("http://") || !name.strncmp("https://"); }

// Without the hook no extension belongs to a plug-in, and the readers and writers built in here
// get their turn.
bool By_PlugIn(const TStringNomFitx& name, bool write) {
    return DrawingHooks.EsFicheroRaster && DrawingHooks.EsFicheroRaster(name, write);
}

// Has to list the same extensions as Lee2, because Lee uses it to decide whether a downloaded file
// needs "/ftype=png" to find a reader.
bool Has_Reader(const TStringNomFitx& name) {
    return Is_Any(name, {"bmp", "vbmp", "dem9", "rmap", "vdem", "rtmap", "rmapf", "rmapt", "rtile"}) ||
           By_PlugIn(name, false) || PngJpegReader::IsExtension(name);
}

std::unique_ptr<TVisorGrandesBitmaps> New_Reader(const TStringNomFitx& chosen) {
    // The plug-in is asked first, so it can also take over png or jpg; whatever it doesn't claim
    // goes to PngJpegReader.
    if (By_PlugIn(chosen, false) && DrawingHooks.NewPlugInReader) return DrawingHooks.NewPlugInReader();
    return std::make_unique<PngJpegReader>();
}

// The cell cache around a reader, or the reader itself where there is none.
std::unique_ptr<TVisorGrandesBitmaps> With_Cache(std::unique_ptr<TVisorGrandesBitmaps> reader,
                                                 const CellCacheParams& params) {
    return DrawingHooks.NewCellCache ? DrawingHooks.NewCellCache(std::move(reader), params)
                                     : std::move(reader);
}

bool Read_Whole(TFicheroZKV& file, int64_t size, std::vector<uint8_t>& bytes) {
    bytes.resize(size_t(size));
    return file.LeeTokenBin(bytes.data(), size);
}

// A file or its folder that goes away with the picture that reads from it.
struct TemporaryCopy {
    TStringNomFitx folder, file;

    // Runs when the last shared pointer to the copy goes, and removes the folder together with the
    // file in it. An empty folder name means that none was set up.
    ~TemporaryCopy() {
        if (folder.strlen()) TFitxUtils::Borra_Carpeta(folder);
    }
};

// The order of the members matters: they are destroyed from last to first, so the name on offer
// goes before the bytes it refers to.
struct OfferedBytes {
    std::vector<uint8_t> bytes;
    std::unique_ptr<OfferedMemory> name;
};

// Fetches a picture from a server into a file of its own.
bool Download(const TStringNomFitx& url, TStringNomFitx& file, DString& error, TMonitorProc* monitor,
              bool again) {
    // With a downloads folder, an address gets a lasting file name there and is fetched once;
    // without a folder, or without a usable name, the picture goes to a temporary file.
    const TStringNomFitx folder =
        DrawingHooks.DownloadsFolder ? DrawingHooks.DownloadsFolder() : TStringNomFitx();
    if (folder.strlen()) {
        // The query isn't part of the name: an address ending in /map.png?v=2 gives map.png.
        DString path = url.SubString(0, int(std::strcspn(url.c_str(), "?#")));
        TStringNomFitx own = path.SubString(path.strchr_inv('/') + 1);
        own.Filtra_Path_Special_Chars();
        // An address that ends in a slash leaves an empty name, and the two dotted names would
        // mean a folder instead of a file.
        if (own.strlen() && !(own == "..") && !(own == ".")) {
            // The hash covers the whole address with its query, as 8 hexadecimal digits, so that
            // map.png?v=1 and map.png?v=2 get files of their own.
            own.StrcatNom(
                DString().Dsprintf("_%08zx", std::hash<std::string_view>()(url.View()) & 0xFFFFFFFF));
            own.Set_Path(folder);
            file = own;
            // The file name is already set at this point, so a forced reload downloads to the same
            // place as before.
            if (!again && TFitxUtils::Verifica_Existencia_Archivo(file)) return true;
        }
    }
    if (!DrawingHooks.HttpDownload) {
        error = "Downloads are not available";
        return false;
    }
    // The temporary file keeps the extension of the address, since the reader is chosen by it.
    if (!file.strlen()) {
        const TStringNomFitx path = url.SubString(0, int(std::strcspn(url.c_str(), "?#")));
        file = GestorArchivosTemporales.Nuevo(path.extension().c_str());
    }
    return DrawingHooks.HttpDownload(url.c_str(), file, error, monitor);
}
}  // namespace

// Reverses the four bytes, so 0x01020304 becomes 0x04030201. Lee_RAS needs it because the numbers
// in its header have their high byte first.
void FlipaLong(uint32_t& value) { value = __builtin_bswap32(value); }

// ---- Reading

bool TDibIGformat::Lee(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                       const char* options) {
    TStringNomFitx file = name;  // the caller may give this picture's own name
    // Owns the text that options may point to further down, so it has to live until the last Lee2
    // is done.
    DString asPicture;
    Deletea();
    // Recorded before file becomes the local copy, so that a downloaded picture is named here by
    // its address.
    nom_fitx = file;
    if (Is_URL(file)) {
        TStringNomFitx local;
        if (!Download(file, local, error, monitor, Has(options, "/forceReload"))) return false;
        file = local;
        // Map services name a program: the reader of PNG looks at what came, and reads JPEG and GIF too.
        if (!Has_Reader(Choosing_Name(file, options)))
            options = (asPicture << (options ? options : "") << " /ftype=png").c_str();
    }
    bool read = Lee2(file, error, monitor, options);
    bool memory = OfferedMemory::IsName(file);
    // A file that can't be read may be a packed one, so it is unpacked and tried once more. The
    // second try has an error text of its own: if it fails too, the caller gets the first text,
    // which is about the file asked for.
    if (!read && !memory && !TMonitorProc::HayStop(monitor) && !file.es_extension("vbmp")) {
        const TStringNomFitx folder =
            DrawingHooks.TemporaryFolder ? DrawingHooks.TemporaryFolder() : TStringNomFitx();
        auto unpacked = std::make_shared<TZiperReaderT>(file, true, true, folder.c_str());
        if (unpacked->abierto) {
            DString second;
            read = Lee2(unpacked->nom_fitx, second, monitor, options);
            if (read) error = "";
            // A picture read in pieces goes on needing the unpacked file, so it keeps it;
            // otherwise the unpacked file is let go at the end of this block.
            if (read && EsDinamico()) source_ = std::move(unpacked);
        }
    }
    if (!read) {
        // The name is added only when the text doesn't mention it yet.
        if (error.strlen() && error.strstr(file.nom_fitx_ext()) < 0) error << " " << file;
        return false;
    }
    if (!memory && Is_Photo(file)) LeeOrientacion_Exif(file);
    return true;
}

// Picks one reader by the extension, or by that given in /ftype=, but hands on the true name, by
// which the file is opened. The formats read here come before the plug-ins. An unknown extension
// gives an error, after which Lee may still try to unpack the file.
bool TDibIGformat::Lee2(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                        const char* options) {
    TStringNomFitx chosen = Choosing_Name(name, options);
    if (Is_Any(chosen, {"bmp", "vbmp", "dem9"})) {
        // These three kinds are loaded whole, so a caller that accepts only paged pictures has to
        // be refused.
        if (Has(options, "/onlyPaged")) {
            error = errOnlyPaged;
            return false;
        }
        if (chosen.es_extension("bmp")) return ReadFile_BMP(name, error, monitor);
        return chosen.es_extension("vbmp") ? Lee_VBMP(name, error) : Lee_DEM9(name, error);
    }
    if (Is_Any(chosen, {"rmap", "vdem", "rtmap", "rmapf"}))
        return Lee_VarnoGPS_Format(name, error, monitor, options);
    if (Is_Any(chosen, {"rmapt", "rtile"})) return Lee_Tiles_Format(name, nullptr, error, monitor, options);
    if (By_PlugIn(chosen, false) || PngJpegReader::IsExtension(chosen))
        return ReadByPlugIn(name, error, monitor, options);
    error = DString("Unknown bitmap file extension: ") << name;
    return false;
}

// Plug-ins open files on disk, and memory: the rest is brought there first and stays as long as it is read
// from.
bool TDibIGformat::ReadByPlugIn(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                                const char* options) {
    if (OfferedMemory::IsName(name)) return Lee_PlugIn(name, error, monitor, options);
    TFicheroZKV file;
    long long size = 0;
    // For a file inside an archive this also gives its size and leaves the file ready to be read
    // at the right place, which is why Abre is called only for the others.
    bool packed = file.GetMultipleFilePos(name, size) >= 0;
    bool remote = TFicheroZKV_FTP::SmellFTPPath_ZKV(name, nullptr);
    // A plain file on disk can be opened by name, so it isn't copied.
    if (!packed && !remote && access(DiskPath(name).c_str(), F_OK) == 0)
        return Lee_PlugIn(name, error, monitor, options);
    if (!packed) {
        if (!file.Abre(name, kModeRead, &error, monitor)) return false;
        size = file.FileSize64();
    }
    auto memory = std::make_shared<OfferedBytes>();
    if (!Read_Whole(file, size, memory->bytes)) {
        error = DString("Can't read file ") << name;
        return false;
    }

    bool read;
    std::shared_ptr<void> source;
    if (remote) {
        // The copy has a folder to itself and can therefore keep its name, whose extension the
        // reader is chosen by.
        auto copy = std::make_shared<TemporaryCopy>();
        if (!copy->folder.SetTempPath() || !TFitxUtils::Crea_Carpeta(copy->folder)) return false;
        copy->file = name.nom_fitx_ext();
        copy->file.Set_Path(copy->folder);
        TFicheroZKV out;
        if (!out.Abre(copy->file, kModeWrite, &error) || !out.PonTokenBin(memory->bytes.data(), size) ||
            !out.CierraEx(true, &error))
            return false;
        // The bytes are on disk now; freeing them here avoids holding them while the picture is
        // decoded.
        memory = nullptr;
        read = Lee_PlugIn(copy->file, error, monitor, options);
        // This has to happen while the copy exists: if the picture doesn't keep it as its source,
        // the folder is removed on return.
        if (read && Is_Photo(copy->file)) LeeOrientacion_Exif(copy->file);
        source = std::move(copy);
    } else {
        // The name on offer refers to these bytes, so the vector must not change its size from
        // here on. Moving the shared pointer below leaves them where they are.
        memory->name =
            std::make_unique<OfferedMemory>(memory->bytes.data(), memory->bytes.size(), name.extension());
        read = Lee_PlugIn(memory->name->Nombre(), error, monitor, options);
        source = std::move(memory);
    }
    // Only a picture that is read in pieces keeps its source. For one already loaded, the memory
    // or the temporary folder goes when this method returns.
    if (EsDinamico()) source_ = std::move(source);
    return read;
}

bool TDibIGformat::Lee_PlugIn(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                              const char* options) {
    std::unique_ptr<TVisorGrandesBitmaps> reader = New_Reader(Choosing_Name(name, options));
    if (!reader->Abre(name, error, true, options, monitor)) return false;
    // Only tests that the file can be opened: the reader is dropped and no pixels are loaded.
    if (Has(options, "/nobits")) return true;
    // /notiles outweighs both /forcetiles and the settings of the cache. Together with /onlyPaged
    // it ends in the error below, as a whole picture isn't a paged one.
    bool forced = Has(options, "/forcetiles"), whole = Has(options, "/notiles");
    CellCacheParams params;
    bool cached = DrawingHooks.Usar_Cache_Params && DrawingHooks.Usar_Cache_Params(*reader, params);
    if ((cached || forced) && !whole) {
        // If one side is missing both are replaced: 512 x 0 becomes 256 x 256.
        if (params.celda_ancho <= 0 || params.celda_alto <= 0) params.celda_ancho = params.celda_alto = kCell;
        // a web map: what lies behind shows through
        if (params.usa_cache_disco) params.muestra_error = false;
        reader = With_Cache(std::move(reader), params);
    } else if (Has(options, "/onlyPaged")) {
        error = errOnlyPaged;
        return false;
    }
    // The picture owns the reader from here on, with or without a cache around it, and both ways
    // of loading below work through it.
    SetReader(std::move(reader));
    if (whole) return Carga_GranBitmapEntero(name, error, monitor);
    return Lee_GranBitmap(name, error, monitor, forced ? 1 : 0, options);
}

bool TDibIGformat::Lee_VBMP(const TStringNomFitx& name, DString& error) {
    TFicheroZKV file;
    return file.Abre(name, kModeRead, &error) && TDibIG::Lee_VBMP(file, error);
}

bool TDibIGformat::Lee_DEM9(const TStringNomFitx& name, DString& error) {
    TFicheroZKV file;
    std::vector<uint8_t> bytes;
    if (!file.Abre(name, kModeRead, &error)) return false;
    if (!Read_Whole(file, file.FileSize64(), bytes)) {
        error = "Error reading dem9 file";
        return false;
    }
    // The decoder fills a bitmap that must exist beforehand, top-down with 16 bits. If it fails,
    // the second Deletea makes sure that no half-filled picture stays behind.
    Deletea();
    if (DrawingHooks.DecodificaDEM9 && Crea(kDem9Side, -kDem9Side, 16) &&
        DrawingHooks.DecodificaDEM9(bytes.data(), int(bytes.size()), *this))
        return true;
    Deletea();
    error = "Error decompressing DEM9";
    return false;
}

bool TDibIGformat::Lee_VarnoGPS_Format(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                                       const char* options) {
    if (!DrawingHooks.NewRmapReader) {
        error = DString("Unknown bitmap file extension: ") << name;
        return false;
    }
    std::unique_ptr<TVisorGrandesBitmaps> reader = DrawingHooks.NewRmapReader();
    // Opened just to learn the size of its tiles, so that a cache cell matches a tile of the file,
    // and closed again before the cache takes the reader over. In Lee_PlugIn the reader is handed
    // over open.
    if (!reader->Abre(name, error, true, nullptr, nullptr)) return false;
    TSizeIG tile = reader->GetTileSize(false);
    reader->Deletea();
    CellCacheParams params;
    params.quality = 0.75;
    params.celda_ancho = tile.cx, params.celda_alto = tile.cy;
    params.progressBars = false;
    SetReader(With_Cache(std::move(reader), params));
    bool forced = Has(options, "/forcetiles");
    // /nocache counts only when neither the header alone nor tiles are asked for.
    bool whole = Has(options, "/nocache") && !Has(options, "/OnlyHeader") && !forced;
    return Lee_GranBitmap(name, error, monitor, whole ? 2 : forced ? 1 : 0, options);
}

bool TDibIGformat::Lee_Tiles_Format(const TStringNomFitx& name, TItemXML* item, DString& error,
                                    TMonitorProc* monitor, const char* options) {
    if (!DrawingHooks.OpenTiles) {
        error = DString("Unknown bitmap file extension: ") << name;
        return false;
    }
    std::unique_ptr<TVisorGrandesBitmaps> reader = DrawingHooks.OpenTiles(name, item, error);
    if (!reader) return false;
    // In these cases the reader is attached without a cache and nothing is loaded here; otherwise
    // the cells of the cache take the size of the tiles.
    if (reader->RecomendableLeerloTodo() || Has(options, "/OnlyHeader") || Has(options, "/nocache")) {
        reader->attached = true;
        SetReader(std::move(reader));
        return true;
    }
    TSizeIG tile = reader->GetTileSize(false);
    CellCacheParams params;
    params.quality = 0.75;
    params.celda_ancho = tile.cx, params.celda_alto = tile.cy;
    params.progressBars = params.muestra_error = false;
    SetReader(With_Cache(std::move(reader), params));
    return Lee_GranBitmap(name, error, monitor, 0, options);
}

bool TDibIGformat::Lee_XML(TItemXML& item, const TStringNomFitx& name, DString& error, const char* options) {
    // Accepts only an rtile element with exactly one item, which describes the tiles. Anything
    // else gives false and leaves the error text as it was.
    return item.Nombre == "rtile" && item.Numero() == 1 &&
           Lee_Tiles_Format(name, &item[0], error, nullptr, options);
}

// Reads a header of eight numbers, a palette stored as three planes and then the rows from the top
// down. The sizes are checked against the file before memory is taken for the pixels, and each
// failure leaves an empty picture.
bool TDibIGformat::Lee_RAS(const TStringNomFitx& name, DString& error, TMonitorProc* monitor) {
    constexpr uint32_t kMagic = 0x59A66A95, kStandard = 1;
    TFicheroZKV file;
    if (!file.Abre(name, kModeRead, &error)) return false;
    Deletea();
    auto fail = [&](const char* text) {
        Deletea();
        error = DString("Error reading RAS: ") << text;
        return false;
    };
    uint32_t header[8] = {};
    file.LeeTokenBin(header, sizeof header);
    for (uint32_t& value : header) FlipaLong(value);
    auto [magic, width, height, depth, length, type, map_type, map_length] = header;
    if (magic != kMagic) return fail("Wrong Magic number");
    if (type != kStandard) return fail("Wrong Type");
    // The length counts the bytes of all three planes: 768 means 256 colours, the most that the
    // arrays below can hold.
    int colors = int(map_length / 3);
    uint8_t map[3][256] = {};
    if (colors > 256) return fail("Wrong Colour map");
    for (uint8_t* plane : map)
        if (!file.LeeTokenBin(plane, colors)) return fail("Wrong Colour map");
    uint32_t palette[256];
    for (int i = 0; i < 256; i++) palette[i] = TColorIG(map[2][i], map[1][i], map[0][i]).color;
    // The length of a row comes from the file, as rows may be padded. It must hold all the pixels,
    // so 101 pixels of 8 bits need at least 101 bytes, and must not exceed a row of the bitmap,
    // because each row is read straight into it.
    int row = height ? int(length / height) : 0;
    if (!width || !height || width > INT32_MAX || height > INT32_MAX || NColors(int(depth)) < 0 ||
        length > uint64_t(file.FileSize64() - file.PosActual64()) ||
        uint64_t(row) * 8 < uint64_t{width} * depth || row > ScanBytes(int(width), int(depth)))
        return fail("Wrong Size");
    if (!Crea(int(width), -int(height), int(depth), colors, colors ? palette : nullptr))
        return fail("Wrong Size");
    TMonitorProc::Start(monitor, int(height));
    for (int y = 0; y < int(height); y++) {
        if (!file.LeeTokenBin(mem->Row(y), row)) return fail("Wrong Size");
        // A cancelled reading leaves an empty picture and no error text, which tells it from a
        // damaged file.
        if (monitor && !monitor->Incre()) return Deletea(), false;
    }
    return true;
}

// Gives the size and depth without loading the pixels into this picture. Kinds other than bmp,
// vbmp and those of the plug-ins or PngJpegReader give false.
bool TDibIGformat::Lee_Cabecera_File(const TStringNomFitx& name, int& width, int& height, int& bits,
                                     const char* options) {
    if (name.es_extension("bmp")) return Lee_Cabecera_File_BMP(name, width, height, bits);
    if (name.es_extension("vbmp")) return Lee_Cabecera_File_VBMP(name, width, height, bits);
    return (By_PlugIn(name, false) || PngJpegReader::IsExtension(name)) &&
           Lee_PlugIn_Cabecera(name, width, height, bits, options);
}

bool TDibIGformat::Lee_PlugIn_Cabecera(const TStringNomFitx& name, int& width, int& height, int& bits,
                                       const char* options) {
    DString error;
    std::unique_ptr<TVisorGrandesBitmaps> reader = New_Reader(name);
    if (!reader->Abre(name, error, true, options, nullptr)) return false;
    // The values are the reader's: the height is negative for a top-down picture, and a JPEG
    // opened with /x= and /y= may already report its reduced size.
    width = reader->width, height = reader->height, bits = reader->Bits_Per_Pixel();
    return true;
}

// ---- Writing

bool TDibIGformat::Guarda(const TStringNomFitx& name, DString& error, TMonitorProc* monitor) {
    TStringNomFitx file = name;
    if (!Guarda2(file, error, monitor)) return false;
    // The picture takes the new name only after the saving has succeeded; a failed one leaves the
    // old name.
    nom_fitx = file;
    if (Is_Photo(file)) GuardaOrientacion_Exif(file);
    return true;
}

bool TDibIGformat::Guarda2(const TStringNomFitx& name, DString& error, TMonitorProc* monitor) {
    const TRelojTierra busy;
    // Comes before the test for premultiplied pictures, so this format is the only one that
    // accepts them.
    if (name.es_extension("vbmp")) return Guarda_VBMP(name, error);
    if (premultiplied) {
        error = "Cannot save PreMultiplied Images";
        return false;
    }
    // Has to come before the conversions, which are meant for colours: Lee_DEM9 makes pictures of
    // 16 bits, and the compressor should get them as they are.
    if (name.es_extension("dem9")) return Guarda_DEM9(name, error);
    // These work on this picture itself and not on a copy, so its depth may be different after
    // saving.
    ConvertDIB_32_24();
    ConvertDIB_16_24();
    ConvertDIB_48_24();
    if (name.es_extension("bmp")) {
        TFicheroZKV file;
        // A picture without pixels skips the opening, so no file is created for it, and ends in
        // the general error below.
        if (GetBits() && !file.Abre(name, kModeWrite, &error, monitor)) return false;
        const bool whole = GetBits() && Save_BMP_FicheroZKV(file, true, monitor);
        if (whole && file.CierraEx(true, &error)) return true;
        file.CierraEx(false, &error);
        if (!error.strlen()) error = "Error saving the BMP file";
        return false;
    }
    if (By_PlugIn(name, true) || PngJpegReader::IsExtension(name)) return Guarda_PlugIn(name, error, monitor);
    // Reached only when no plug-in writes these two kinds; the result is false, with no text set
    // here.
    if (Is_Any(name, {"ecw", "jp2"})) return false;
    if (name.es_extension("rmap") && DrawingHooks.Guarda_Formato_VarnoGPS)
        return DrawingHooks.Guarda_Formato_VarnoGPS(*this, name, error, monitor);
    error = DString("Error saving image: Extension not recognized: ") << name.nom_fitx_ext();
    return false;
}

bool TDibIGformat::Guarda_VBMP(const TStringNomFitx& name, DString& error) const {
    TFicheroZKV file;
    if (!file.Abre(name, kModeWrite, &error)) return false;
    bool whole = TDibIG::Guarda_VBMP(file, error);
    // CierraEx stands first so that the file is closed even after a failed write; it is told
    // whether the contents are whole.
    return file.CierraEx(whole, &error) && whole;
}

bool TDibIGformat::Guarda_DEM9(const TStringNomFitx& name, DString& error) {
    std::vector<uint8_t> bytes;
    // Rows may run either way, hence the absolute height. The compression is finished before the
    // file is opened, so a picture of the wrong size leaves an older file of that name as it was.
    if (Width() != kDem9Side || std::abs(Height()) != kDem9Side || !DrawingHooks.CompressDem9 ||
        !DrawingHooks.CompressDem9(*this, bytes))
        return false;
    TFicheroZKV file;
    if (!file.Abre(name, kModeWrite)) {
        error = DString("Error: Cannot create file: ") << name.nom_fitx_ext();
        return false;
    }
    bool whole = file.PonTokenBin(bytes.data(), int64_t(bytes.size()));
    return file.CierraEx(whole, &error) && whole;
}

bool TDibIGformat::Guarda_PlugIn(const TStringNomFitx& name, DString& error, TMonitorProc* monitor) {
    if (!GetBits()) {
        error = "Error in TDibIGformat::Guarda_PlugIn map with no bits";
        return false;
    }
    // As in reading, the plug-in goes first, even for png and jpg if it claims them.
    if (By_PlugIn(name, true) && DrawingHooks.Guarda_Raster)
        return DrawingHooks.Guarda_Raster(*this, name, error, monitor);
    std::vector<uint8_t> bytes;
    // The picture is encoded in memory before the file is opened, so a failed or cancelled
    // encoding doesn't touch a file that already has this name.
    if (!(name.es_extension("png") ? SavePng : SaveJpeg)(*this, bytes, error, monitor)) return false;
    TFicheroZKV file;
    if (!file.Abre(name, kModeWrite, &error)) return false;
    bool whole = file.PonTokenBin(bytes.data(), int64_t(bytes.size()));
    return file.CierraEx(whole, &error) && whole;
}
