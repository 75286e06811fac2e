// Saving a map: the choice of its writer, and the targets that are made of others.
#include "base/ErrorTexts.h"
#include "base/threads/MainThread.h"
#include "drawing/DrawingHooks.h"
#include "drawing/imagefiles/PngJpeg.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/filetypes/FileTypes.h"
#include "files/folders/FreeNames.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/FileTransaction.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/projections/WellKnownText.h"
#include "maps/element/Loading.h"
#include "maps/element/TMapa.h"
#include "maps/element/TVecSubMapas.h"
#include "maps/mapfiles/ImageMapFile.h"
#include "maps/mapfiles/MapLosses.h"
#include "maps/mapfiles/MapText.h"
#include "maps/raster/CellPixels.h"
#include "maps/rmap/TVisorVarnoGPSFormat.h"
#include "vectormaps/TMapaVectorial.h"
#include "vectormaps/fast/MpvfFormat.h"
#include "vectormaps/writer/Conversion.h"

namespace {

bool HasExtension(const TStringNomFitx& file, std::initializer_list<const char*> extensions) {
    return std::ranges::any_of(extensions,
                               [&](const char* extension) { return file.es_extension(extension); });
}

bool UnknownTarget(DString& error) {
    return Fail(error, PtrIdiomaDef->Mapas[50]);  // "The map can't be saved in that format"
}

bool IsImportable(const TStringNomFitx& file) {
    return HasExtension(file, {"dxf", "dwg"}) || PlugInFormats.EsFicheroVectImport(file);
}

// The part to be saved that the options name; empty: all.
TRectCoord WantedPart(const char* options) {
    constexpr double kLeastLatitude = 0.001;
    const auto number = [&](const char* key) { return DString(options).GetParam(key, " ").atof(); };
    TRectCoord part;
    if (std::abs(number("/lat1=")) >= kLeastLatitude)
        part.Importa_LatLon84(number("/lon1="), number("/lat1="), number("/lon2="), number("/lat2="));
    return part;
}

bool SaveAsMpv(TMapa& map, const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
               const char* options) {
    // "The map can't be saved in that format"
    if (!map.VectorialEditable()) return Fail(error, PtrIdiomaDef->Mapas[50]);
    const TRectCoord part = WantedPart(options);
    TMapaVectorial cut(nullptr);
    if (part.filled && !cut.CreaTrozo(*map.vectorMap, part, false, error, monitor)) return false;
    TMapaVectorialBase& saved = part.filled ? cut : *map.vectorMap;
    if (map.viewProjection) saved.Set_Proyeccion_Display(*map.viewProjection);
    saved.Crea_Rects(monitor);
    if (!saved.GravateComo(target, error, monitor, nullptr)) return false;
    if (part.filled) return true;
    map.Set_Extremos_Mapa_Vectorial();
    map.nombre = map.vectorFile = target;
    map.TeGuarde();
    return true;
}

// The map stays the one that can be edited: the fast map is a copy.
bool SaveAsFastMap(TMapa& map, const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                   const char* options) {
    TMapaVectorial* vectors = map.GetMapaVectorialEd();
    if (!vectors) return Fail(error, PtrIdiomaDef->Mapas[50]);  // "The map can't be saved in that format"
    TParamsCreateVect params;
    const int version = DString(options).GetParam("/version=", " ").atoi();
    params.version = version ? version : Get_version_mapa_vect_fast();
    params.textureFolder = DString(options).GetParam("/textures=", ";");
    const TProyeccion& own = map.viewProjection ? *map.viewProjection : vectors->Proyeccion_Display();
    const bool vague = own.Es_NULL() || (own.Get_Proyeccion() == PROY_UTM && own.Get_Zona_UTM() == TZona());
    return Crea_Vectorial_Fast(*vectors, target, vague ? TProyeccion(map.projection) : own, params,
                               WantedPart(options), error, monitor);
}

// For a file that goes with the map; what lies there already is another map's.
TStringNomFitx FreeNameFor(const TStringNomFitx& map, const char* extension) {
    TStringNomFitx name = map;
    name.Cambia_Ext(extension);
    if (!TFitxUtils::Verifica_Existencia_Archivo(name)) return name;
    return FreeNameBeside(name, PtrIdiomaDef->Mapas[20221]);  // "map"
}

bool StageMapFile(TMapa& map, const TStringNomFitx& target, FileTransaction& files, DString& error) {
    TFicheroZKV file;
    if (!file.Abre(files.Stage(target), kWriteText, &error)) return false;
    map.Guarda_IMP2(file, target);
    return CloseStaged(file, true, target, error);
}

// "tif" has "tfw", "jpeg" has "jgw".
TStringNomFitx WorldFileOf(TStringNomFitx image) {
    const std::string extension = image.extension().c_str();
    const char last = image.es_extension("tiff") ? 'f' : extension.back();
    image.Cambia_Ext(
        std::string{char(std::tolower(extension.front())), char(std::tolower(last)), 'w'}.c_str());
    return image;
}

// The world at its finest level would fill the disk, or the memory.
bool IsTooLarge(const TMapa& map, DString& error) {
    constexpr double kMostPixels = 450e6;
    if (map.ModoChartRemoto() == REMOTE_None || double(map.imageWidth) * map.imageHeight <= kMostPixels)
        return false;
    // "%s is too large to be saved whole...."
    error.Dsprintf(PtrIdiomaDef->Mapas[21959], map.nombre.nom_fitx_ext().c_str());
    return true;
}

bool SaveWithAlpha(const TDibIG& picture, const TStringNomFitx& target, DString& error,
                   TMonitorProc* monitor) {
    std::vector<uint8_t> bytes;
    TFicheroZKV file;
    if (!SavePng(picture, bytes, error, monitor) ||
        !file.Abre(target, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary, &error))
        return false;
    const bool whole = file.PonTokenBin(bytes.data(), int64_t(bytes.size()));
    return file.CierraEx(whole, &error) && whole;
}

bool IsSeeThrough(const TDibIG& dib) {
    constexpr uint32_t kOpaque = 0xFF000000;
    for (int y = 0; y < dib.mem->Rows(); y++) {
        const auto* row = reinterpret_cast<const uint32_t*>(dib.mem->Row(y));
        if (std::any_of(row, row + dib.Width(), [](uint32_t pixel) { return pixel < kOpaque; })) return true;
    }
    return false;
}

// Writers may change the depth of what they are given, so they get a copy.
bool CopyPixels(TDibIGformat& image, TDibIGformat& copy, bool withAlpha, DString& error,
                TMonitorProc* monitor) {
    TRectIG all(0, 0, image.Width(), std::abs(image.Height())), target = all;
    TParamsSubTDib params;
    params.dib = &copy;
    params.monitor = monitor;
    params.multithread = params.usar_madre = false;
    if (image.EsDinamico() ? image.Genera_SubTdib2(target, all, params)
                           : image.Genera_SubTdib_dir(target, all, copy)) {
        TDibIG plain;  // without alpha it lies on white
        if (copy.Bits_Per_Pixel() == 32 &&
            ConvertPixels(copy, {.bits = withAlpha && IsSeeThrough(copy) ? 32 : 24}, plain))
            copy.Swap(plain), copy.premultiplied = false;
        return true;
    }
    return Fail(error, params.texto_error.strlen()
                           ? params.texto_error.c_str()
                           : "Error saving map image. The map could bee too big to save");
}

// A script has turned or scaled it.
bool IsEdited(const TDibIGformat* image, const TStringNomFitx& file) {
    TDibIGformat stored;
    DString ignored;
    if (!image || image->EsDinamico() || !stored.Lee(file, ignored)) return false;
    const int width = image->Width(), height = std::abs(image->Height());
    if (stored.EsDinamico() || stored.Width() != width || std::abs(stored.Height()) != height) return true;
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            if (image->GetPixel(x, y) != stored.GetPixel(x, y)) return true;
    return false;
}

bool IsWritableImage(const TStringNomFitx& file) {
    return HasExtension(file, {"JPG", "PNG", "BMP"}) ||
           (DrawingHooks.EsFicheroRaster && DrawingHooks.EsFicheroRaster(file, true));
}

// An edited image is saved with the map file that names it; under another name it leaves the old map its own.
bool StageEditedImage(TMapa& map, const TStringNomFitx& target, FileTransaction& files, DString& error) {
    TStringNomFitx path;
    const bool fromElsewhere = map.remote || map.reloadPeriod > 0;
    if (fromElsewhere || !map.Obten_Path_Dib(path) || !TFitxUtils::Verifica_Existencia_Archivo(path) ||
        !IsEdited(map.image.get(), path))
        return true;
    const bool writable = IsWritableImage(path);
    if (!writable || target.View() != map.nombre.View())
        map.imageFile = path = FreeNameFor(target, writable ? path.extension().c_str() : "png");
    return map.GuardaComo_DIB(files.Stage(path), error, nullptr);
}

// What the image's own file can't hold goes into a map file beside it, which is read with the image.
bool SaveBesideImage(TMapa& map, DString& error, TMonitorProc* monitor) {
    const TStringNomFitx mapFile = MapFileOf(map.nombre);
    map.Crea_Matriz();
    if (!map.imageFile.strlen()) map.imageFile = map.nombre;
    FileTransaction files;
    if (IsEdited(map.image.get(), map.nombre) && !map.GuardaComo_DIB(files.Stage(map.nombre), error, monitor))
        return false;
    if (!StageMapFile(map, mapFile, files, error) || !files.Commit(error)) return false;
    map.TeGuarde();
    return true;
}

// Pictures of some kinds are copies: the map keeps its own file.
bool MayGoOnAs(TMapa& map, const TStringNomFitx& file) {
    const std::lock_guard change(ShownData);
    const TStringNomFitx own = std::exchange(map.nombre, file);
    const bool natural = map.NombreElemNatural();
    map.nombre = own;
    return natural;
}

// From now on it is the map that the new file holds.
void BecomeMapOf(TMapa& map, const TStringNomFitx& file) {
    const std::lock_guard change(ShownData);
    map.nombre = map.imageFile = file;
    map.imageXml = nullptr;
    map.remote = false;
    map.reloadPeriod = 0;
    map.TeGuarde();
}

}  // namespace

// A drawing, a grid, an elevation model or another picture of that name has its projection file there, or
// counts in degrees as it has none.
static bool ProjectionBelongsToOther(const TStringNomFitx& picture) {
    TStringNomFitx other;
    const auto isThere = [&](const char* extension) { return FindSideFile(picture, extension, other); };
    return std::ranges::any_of(std::initializer_list{"SHP", "HDR", "ASC", "AGR"}, isThere) ||
           std::ranges::any_of(std::initializer_list{"JPG", "JPEG", "PNG", "TIF", "TIFF", "BMP", "SID"},
                               [&](const char* extension) {
                                   return isThere(extension) && other.View() != picture.View() &&
                                          HasWorldFile(other);
                               });
}

bool SaveCalibrationOf(TMapa& map, const TStringNomFitx& picture, DString& error) {
    const TStringNomFitx mapFile = MapFileOf(picture), forGdal = DString(picture) << ".aux.xml";
    TStringNomFitx projection = picture;
    projection.Cambia_Ext("prj");
    const bool keepsProjection = ProjectionBelongsToOther(picture);
    FileTransaction files;
    TFicheroZKV text;
    if (!text.Abre(files.Stage(mapFile), kWriteText, &error)) return false;
    map.Guarda_IMP2(text, picture, true);
    if (!CloseStaged(text, true, mapFile, error) ||
        !map.Gravate_TFW(files.Stage(WorldFileOf(picture)), error))
        return false;
    DString unknown;  // not every projection has a form there
    TProyeccion told = map.projection;
    int datum = map.datum;
    ChooseForOthers(told, datum);
    const DString form = WellKnownText(told, datum, unknown);
    if (!form.strlen()) {  // what lies there is that of an older picture
        if (!keepsProjection) files.Remove(projection);
        files.Remove(forGdal);
        if (!files.Commit(error)) return false;
        // "Other programs won't find its place,..."
        AddNote(error = "", DString().Dsprintf(PtrIdiomaDef->Mapas[21913], told.Nombre_Trad()));
        return true;
    }
    const auto write = [&](const TStringNomFitx& name, const DString& content) {
        TFicheroZKV file;
        return file.Abre(files.Stage(name), TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary, &error) &&
               CloseStaged(file, file.PonTokenBin(content.c_str(), content.strlen()), name, error);
    };
    TItemXML described("PAMDataset");
    described.AddStr("SRS", form);
    DString xml;
    TGestorXML writer;
    writer.Header = false;  // GDAL finds nothing behind one
    return writer.Guarda_aStr(xml, described, error) && (keepsProjection || write(projection, form)) &&
           write(forGdal, xml) && files.Commit(error);
}

// A hyper map's file only names those of its layers: what was drawn on them goes there first.
static bool SaveDrawnLayers(TVecSubMapas& layers, const TStringNomFitx& target, DString& error,
                            TMonitorProc* monitor) {
    for (TMapa& layer : layers.maps) {
        if (layer.subMaps && !SaveDrawnLayers(*layer.subMaps, target, error, monitor)) return false;
        if (!layer.vectorMap || !layer.vectorMap->Modificado()) continue;
        const bool named = layer.nombre.Path_Absoluto() && !layer.bits.nuevo;
        if (!layer.GravateComo(named ? layer.nombre : FreeNameFor(target, "mpv"), error, monitor, nullptr))
            return false;
    }
    return true;
}

bool TMapa::GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                        const char* options) {
    const TStringNomFitx target = name;  // which may be this map's own
    {
        const std::lock_guard change(ShownData);
        MakeNamesAbsolute();
    }
    if (subMaps && HasExtension(target, {"IMP", "HMAP"}) &&
        !SaveDrawnLayers(*subMaps, target, error, monitor))
        return false;
    return vectorMap ? GravateComo_Vector(target, error, monitor, options)
                     : GravateComo_Raster(target, error, monitor, options);
}

bool TMapa::GravateComo_Raster(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                               const char* options) {
    const TStringNomFitx folder = target.npath();
    if (folder.es_extension("HMAP") && target.nom_fitx_ext() == kHyperMapMainFile)
        return Gravate_HMAP(folder, error, monitor);
    if (HasExtension(target, {"tfw", "jgw", "pgw", "sdw"})) return Gravate_TFW(target, error);
    const bool onlyNamesIt = target.View() == nombre.View() || HasExtension(target, {"IMP", "MAP"});
    if (!onlyNamesIt && IsTooLarge(*this, error)) return false;
    if (HasExtension(target, {"RMAP", "RTMAP"})) return GuardaComo_RMAP(target, error, monitor, options);
    if (target.es_extension("MAP")) return Gravate_MAP_ozi(target, error);
    if (target.es_extension("HMAP")) return Gravate_HMAP(target, error, monitor);
    if (IsWritableImage(target)) {
        const bool own = target.View() == nombre.View() && points.Numero() > 0;
        if (own) return SaveBesideImage(*this, error, monitor);
        const bool placed = !projection.Es_NULL() && Crea_Matriz();
        if (!GuardaComo_DIB(target, error, monitor) || (placed && !SaveCalibrationOf(*this, target, error)))
            return false;
        if (!MayGoOnAs(*this, target)) return true;
        BecomeMapOf(*this, target);
        DString ignored;  // the former image shows the same
        if (auto reopened = std::make_unique<TDibIGformat>(); reopened->Lee(target, ignored))
            TakeImage(std::move(reopened));
        return true;
    }
    // The definition of a web map has no place for what the user has changed.
    if (target.View() == nombre.View() && PlugInFormats.EsFicheroMapa(target))
        return SaveBesideImage(*this, error, monitor);
    return GravateComo_IMP2(target, error);
}

bool TMapa::GravateComo_IMP2(const TStringNomFitx& target, DString& error) {
    if (!target.es_extension("IMP")) return UnknownTarget(error);
    {
        const std::lock_guard change(ShownData);
        Crea_Matriz();
        Calculos_Mundiales();
    }
    FileTransaction files;
    const TStringNomFitx formerImage = imageFile;
    if (!StageEditedImage(*this, target, files, error) || !StageMapFile(*this, target, files, error) ||
        !files.Commit(error)) {
        imageFile = formerImage;
        return false;
    }
    const std::lock_guard change(ShownData);
    nombre = target;
    coarsestInFile = coarsestScale, finestInFile = finestScale;
    TeGuarde();
    return true;
}

bool TMapa::GuardaComo_RMAP(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                            const char* options) {
    if (!image) return Fail(error, PtrIdiomaDef->Mapas[20703]);  // "The map has no image"
    const DString calibration = Guarda_Calibracion_a_Str(target);
    const TVisorVarnoGPSFormat* const own = GetDib_rmap();
    const TStringNomFitx source = own && !own->Replaced() ? own->nombre : TStringNomFitx();
    const bool inPlace = source.View() == target.View() && !HasOption(options, "/zoom50");

    // The map's own reader stays with the threads that read from it.
    TVisorVarnoGPSFormat rmap;
    rmap.texto_final = calibration;
    if (!source.strlen()) {
        // a set doesn't tell its depth
        const int cells = GetDib_tiles() && !Es_Dem() ? CELL_Jpeg : CELL_Automatic;
        if (!rmap.Crea(*image, target, error, monitor, options, cells)) return false;
    } else if (!rmap.Abre(source, error) ||
               !(inPlace ? rmap.Guarda_Extra_Texto(calibration, error)
                         : rmap.GravateComo_rmap_a_rmap(target, error, monitor, options, &calibration))) {
        return false;
    }

    BecomeMapOf(*this, target);
    auto reopened = std::make_unique<TDibIGformat>();
    if (inPlace || !reopened->Lee(target, error)) return inPlace;
    TakeImage(std::move(reopened));
    if (imageWidth == rmap.width && imageHeight == std::abs(rmap.height)) return true;
    if (!HasOption(options, "/zoom50")) return true;
    return ResizeImage(rmap.width, std::abs(rmap.height), false, error) && AplicaFiltros() &&
           rmap.Guarda_Extra_Texto(Guarda_Calibracion_a_Str(target), error);
}

bool TMapa::GuardaComo_DIB(const TStringNomFitx& target, DString& error, TMonitorProc* monitor) {
    if (!image) return Fail(error, PtrIdiomaDef->Mapas[20703]);  // "The map has no image"
    TDibIGformat copy;
    if (!CopyPixels(*image, copy, target.es_extension("png"), error, monitor)) return false;
    return copy.Bits_Per_Pixel() == 32 ? SaveWithAlpha(copy, target, error, monitor)
                                       : copy.Guarda(target, error, monitor);
}

TStringNomFitx MapFileOf(const TStringNomFitx& file) {
    if (file.es_extension("rmap")) return file;
    TStringNomFitx usual = file, image;
    if (!FindSideFile(file, "imp", usual)) return usual.Cambia_Ext("imp"), usual;
    TMapa older;
    DString ignored;
    const bool own =
        older.LeeEx(usual, ignored, nullptr, true, nullptr) &&
        ((older.Obten_Path_Dib(image) && image.View() == file.View()) ||
         (older.vectorFile.strlen() && older.Pon_Path_Archivo_Mapa(older.vectorFile).View() == file.View()));
    return own ? usual : TStringNomFitx(DString(file) << ".imp");
}

bool TMapa::GravateComo_Vector(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                               const char* options) {
    if (HasExtension(target, {"MPV", "ZNA"})) return SaveAsMpv(*this, target, error, monitor, options);
    if (HasExtension(target, {"MPVF", "VMAP"})) return SaveAsFastMap(*this, target, error, monitor, options);
    // "The map can't be saved in that format"
    if (HasExtension(target, {"DBX", "TXT"})) return Fail(error, PtrIdiomaDef->Mapas[50]);
    if (IsImportable(target)) {
        if (!vectorFile.strlen()) vectorFile = target;
        return (target == nombre && !vectorMap->Modificado()) ||
               vectorMap->GravateComo(target, error, monitor, nullptr);
    }
    if (!target.es_extension("IMP")) return UnknownTarget(error);

    layersInFile |= HasNewLook(*this);
    // The vectors go first: the map file names them, and marks the map as saved. What was drawn on a map that
    // can only be read goes into a file of its own.
    const bool inNoFile =  // a new one has a name, but no folder
        vectorMap->VectorialEditable() && !nombre.Path_Absoluto() && nombre.strchr(':') < 0;
    const bool unsaved = inNoFile || vectorMap->Modificado() || vectorMap->bits.nuevo;
    const bool onlyRead = vectorMap->Modificado() && vectorMap->VectorialEditable() &&
                          !HasExtension(vectorFile, {"MPV", "ZNA", "SHP"});
    if (vectorFile.strlen() && !inNoFile ? onlyRead : !image || !vectorMap->EsVacia())
        vectorFile = FreeNameFor(target, "mpv");
    if ((inNoFile || vectorMap->Modificado()) && !image &&
        !explicitZone) {  // nobody has framed what was added
        vectorMap->Crea_Rects(monitor);
        Set_Extremos_Mapa_Vectorial();
    }
    const bool writable = HasExtension(vectorFile, {"MPV", "ZNA", "SHP"});
    return (!writable || !unsaved || vectorMap->GravateComo(vectorFile, error, monitor, nullptr)) &&
           GravateComo_IMP2(target, error);
}
