// Loading a map's content, and what is done with its image.
#include "canvas/IDCcoord.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/element/BackgroundReload.h"
#include "maps/element/Loading.h"
#include "maps/element/TVecSubMapas.h"
#include "maps/raster/HalvedImages.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "maps/rmap/TVisorVarnoGPSFormat.h"
#include "maps/tilesets/TManagerTileList.h"
#include "maps/tilesets/TRasterFileTilesMultLayer.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorialBase.h"

namespace {

constexpr float kJustOpened = 0.0001f;  // of `completion`
constexpr int kHalfTransparent = 128;
constexpr double kHyperMapSide = 10000;
// Above this an image held whole in memory also counts as worth paging.
constexpr long long kPageableBytes = 8'000'000;

// Names the disk must not be searched for. The scheme mark has to follow at least one character,
// since position 0 does not count.
bool IsAddress(const TStringNomFitx& name) { return name.strstr("://") > 0 || !name.strncmp("vgfile:"); }

// What readers of marine charts and web maps are told.
DString ReaderOptions(const char* given) {
    // Adds the present language, the ship's draught and the chart switches to the caller's
    // options. They are taken from the settings at the moment of the call.
    DString language = TIdiomaDef::NomCurtIdioma2(), options = given;
    language.A_Mayusculas();
    options << " /lang=" << language << " /depth=" << float(Config->TiempoReal.CaladoBarco)
            << " /depthUnit=meters";
    if (Config->Windows.Vision_Nocturna != 0) options << " /nightMode";
    if (Config->Mapa.ShowSeabedAreas) options << " /seabedAreas";
    return options;
}

// The reader behind the image, or behind its cache, when it is of that class.
template <class Reader>
Reader* ReaderOf(const TDibIGformat* image) {
    // Gives a borrowed pointer that ends with the image, or null if there is no image or its
    // reader is of another class. A cache is looked through once, to the reader it feeds from.
    TVisorGrandesBitmaps* reader = image ? image->largeImage : nullptr;
    if (const auto* cached = dynamic_cast<TVisorVarnoGPSFormat_Cache*>(reader)) reader = cached->fuente.get();
    return dynamic_cast<Reader*>(reader);
}

// Walks the whole tree, children first, and rewrites only relative "filename" values, so a second
// pass changes nothing more.
void MakeTileNamesAbsolute(TItemXML& item, const TStringNomFitx& owner) {
    for (int i = 0; i < item.Numero(); i++) MakeTileNamesAbsolute(item[i], owner);
    TStringNomFitx name = item.Value;
    name.Arregla_dir_carac();
    if (item.Nombre != "filename" || name.Path_Absoluto()) return;
    DString folder = owner.Obten_Carpeta();
    // A name with a percent sign is a pattern, so percent signs in the folder must be doubled to
    // stay literal: folder "/a%b/" with "%d.png" becomes "/a%%b/%d.png".
    if (name.strchr('%') >= 0) folder.Sustituye("%", "%%");
    item.Value = folder << name;
}

}  // namespace

// ---- Names

TStringNomFitx TMapa::Pon_Path_Archivo_Mapa(const TStringNomFitx& named) const {
    TStringNomFitx path = named;
    // Empty names and addresses come back untouched, and a file that is found wins over the guess
    // below.
    if (!named.strlen() || IsAddress(named) || FindNamedFile(nombre, named.View(), path)) return path;
    path.Arregla_dir_carac();
    // An absolute name that was not found probably comes from another machine; only its last part
    // is kept and looked for beside the map: "C:/maps/sheet.png" in "/data/a.map" becomes
    // "/data/sheet.png". The result need not exist.
    if (path.Path_Absoluto() || named[1] == ':') path = path.nom_fitx_ext();
    path.Set_Path_del_Fitx(nombre);
    return path;
}

// The result tells whether the map names an image file at all, not whether that file exists.
bool TMapa::Obten_Path_Dib(TStringNomFitx& path) const {
    path = imageFile.es_extension("top50") ? imageFile : Pon_Path_Archivo_Mapa(imageFile);
    return imageFile.strlen() > 0;
}

// Relative names are resolved against the map's own name, so this has to run while nombre still
// holds the place they refer to.
void TMapa::MakeNamesAbsolute() {
    if (TStringNomFitx path; Obten_Path_Dib(path)) imageFile = path;
    vectorFile = Pon_Path_Archivo_Mapa(vectorFile);
    if (imageXml) MakeTileNamesAbsolute(*imageXml, nombre);
}

// ---- Loading

bool TMapa::ContentLoaded() const {
    // A map is loaded when its children are and when each kind of content it names is there; a map
    // that names no image or vectors has nothing to wait for.
    for (int i = 0; subMaps && i < subMaps->maps.Numero(); i++)
        if (!subMaps->maps[i].ContentLoaded()) return false;
    const bool namesImage = imageFile.strlen() || imageXml || imageXmlText.strlen();
    // A vector map marked as fast or still empty does not count as the loaded content.
    const bool holdsVectors = vectorsLoaded_ || (vectorMap && !vectorMap->EsFast() && !vectorMap->EsVacia());
    return (image || !namesImage) && (holdsVectors || !vectorFile.strlen());
}

// Reads map and content in the foreground; the caller learns of a failure but not its reason.
bool TMapa::LeeTot(const TStringNomFitx& file, TMonitorProc* monitor) {
    DString error;
    return Lee(file, error, monitor) && LeeImagen(true, error, monitor, nullptr);
}

// Even with force, an image already held is kept by Crea__TDib unless the options ask for a
// reload.
bool TMapa::LeeImagen(bool force, DString& error, TMonitorProc* monitor, const char* options) {
    if (!force && (image || vectorMap)) return true;
    if (!Crea__TDib(error, false, monitor, options)) return false;
    // GetManagerTiles creates the manager on demand, so the test must come before tileManager is
    // used.
    if (Config->Mapa.Draw_Map_File_Tiles && GetManagerTiles()) tileManager->ScanAllTiles(monitor);
    return true;
}

bool TMapa::Click_Command_Popup_Mapas_Recargar(DString& error) {
    // The option works twice: it passes the check for an existing image in Crea__TDib, and for an
    // image file it goes on to the reader.
    return Crea__TDib(error, true, nullptr, "/forceReload");
}

// Loads what is absent: the children if there are any, otherwise the image and then the vectors. A
// failure in the vectors leaves the new image in place.
bool TMapa::Crea__TDib(DString& error, bool inBackground, TMonitorProc* monitor, const char* options) {
    if (HasOption(options, "/noimage")) return true;
    // Noted before the outcome is known, so a failed load also makes ReloadWhenDue wait a full
    // period.
    lastLoad.Set_Ahora();
    if (HasSubMaps()) return LoadSubMaps(error, inBackground, monitor);

    // A description of the image takes precedence over a file name.
    if (!image || HasOption(options, "/forceReload")) {
        if (imageXml || imageXmlText.strlen()) {
            if (!LoadDescribedImage(error, options)) return false;
        } else if (imageFile.strlen() && !Lee_Raster(error, inBackground, monitor, options)) {
            return false;
        }
    }
    if (vectorFile.strlen() && !Lee_Vectorial(error, inBackground, monitor, true)) return false;
    if (HasOption(options, "/novisible")) bits.visible = false;
    return true;
}

// Goes on after a failure so that the other children still load; error ends up with the last
// reason. Children already loaded are skipped, which makes a repeated call cheap.
bool TMapa::LoadSubMaps(DString& error, bool inBackground, TMonitorProc* monitor) {
    bool loaded = true;
    for (TMapa& map : subMaps->maps) {
        DString reason;
        if (map.ContentLoaded() || map.Crea__TDib(reason, inBackground, monitor, nullptr)) continue;
        error = reason;
        loaded = false;
    }
    return loaded && FrameSubMaps();
}

// Gives the parent an empty frame of 10000 by 10000 pixels around all children, in the projection
// of the first. It needs their extents and so runs only after all have loaded.
bool TMapa::FrameSubMaps() {
    TRectCoord extent;
    return Incre_Extremos(extent) &&
           Set_Vacia(extent, kHyperMapSide, kHyperMapSide, &subMaps->maps[0].projection);
}

bool TMapa::LoadDescribedImage(DString& error, const char* options) {
    // The text is parsed once and then dropped in favour of the tree. If parsing fails the text
    // stays, and a later call tries again.
    if (!imageXml) {
        auto parsed = std::make_unique<TItemXML>();
        if (!TGestorXML().Lee_Str(imageXmlText, *parsed, error)) return false;
        imageXml = std::move(parsed);
        imageXmlText = "";
    }
    // The old image goes before the new one is read, so a failure from here on leaves the map
    // without an image.
    Delete_Dib();
    auto loaded = std::make_unique<TDibIGformat>();
    if (!loaded->Lee_XML(*imageXml, nombre, error, options)) {
        // Supplies a message where the reader gave none.
        if (!error.strlen()) error = DString("Error in <BitmapData> of ") << nombre;
        return false;
    }
    TakeImage(std::move(loaded));
    return true;
}

bool TMapa::Lee_Raster(DString& error, bool inBackground, TMonitorProc* monitor, const char* options) {
    TStringNomFitx path;
    if (!Obten_Path_Dib(path)) return false;
    Delete_Dib();
    error = "";
    // Only plain files are checked beforehand, and a folder of that name will do as well.
    // Addresses and top50 names go straight to the reader.
    if (!IsAddress(path) && !path.es_extension("top50") && !TFitxUtils::Verifica_Existencia_Archivo(path) &&
        !TFitxUtils::Verifica_Existencia_Carpeta(path.npath())) {
        error.Dsprintf("Error: Raster image file not found: %s (map %s)", imageFile.c_str(),
                       nombre.nom_fitx_ext().c_str());
        return false;
    }

    auto loaded = std::make_unique<TDibIGformat>();
    const DString readerOptions = ReaderOptions(options);
    // The lambda refers to locals of this method, so reading must be over when RunLoading returns,
    // also when it works in the background.
    const auto read = [&](DString& reason, TMonitorProc* progress) {
        return loaded->Lee(path, reason, progress, readerOptions);
    };
    if (!RunLoading(path, read, error, inBackground, monitor)) {
        // The reason is copied because formatting the message overwrites error. With a monitor the
        // bare reason is left as it is.
        const DString reason = error;
        // "Can't open %s."
        if (!monitor) error.Dsprintf(PtrIdiomaDef->Mapas[26], path.c_str()) << " " << reason;
        return false;
    }
    TakeImage(std::move(loaded));
    return true;
}

// Makes a finished image the map's own; every successful read of an image ends here. The map is
// blocked while the image is replaced and its filters are set.
void TMapa::TakeImage(std::unique_ptr<TDibIGformat> loaded) {
    Delete_Dib();
    const TThreadBlockElem block(*this, true, "TMapa::TakeImage");
    image = std::move(loaded);
    if (image->EsDinamico()) completion = kJustOpened;
    // A size already known is kept even if the file differs, because calibration points and zone
    // are expressed in its pixels.
    if (imageWidth <= 0 || imageHeight <= 0)
        imageWidth = image->Width(), imageHeight = std::abs(image->Height());
    AplicaFiltros();
}

// Also drops a reload under way, even when there is no image, so that its result cannot arrive
// later and replace newer content.
void TMapa::Delete_Dib() {
    reload_ = nullptr;
    if (!image && !tileManager) return;
    const TThreadBlockElem block(*this, true, "TMapa::Delete_Dib");
    // The manager goes first because it refers to the reader inside the image. The halved copies
    // are found by the image's address and must be forgotten while that address is still its own.
    tileManager = nullptr;
    halved::Forget(image.get());
    image = nullptr;
}

// Meant to be called again and again: one call starts a background read when the period has
// passed, a later one collects it. In between, the old image stays in use and no second read
// begins.
void TMapa::ReloadWhenDue() {
    TTempsUTC now;
    now.Set_Ahora();
    TStringNomFitx path;
    // Moving reload_ out first matters, since TakeImage goes through Delete_Dib, which clears it.
    if (reload_ && reload_->Ended()) {
        // After a failure the old image stays for another period.
        std::unique_ptr<TDibIGformat> loaded = std::exchange(reload_, nullptr)->Take(lastMessage);
        if (loaded) TakeImage(std::move(loaded));
        lastLoad = now;
    } else if (!reload_ && reloadPeriod > 0 && !lastLoad.Es_NULL() && now - lastLoad > reloadPeriod &&
               Obten_Path_Dib(path)) {
        reload_ = std::make_unique<BackgroundReload>(path, ReaderOptions("/forceReload"));
    }
}

// ---- Its pixels

bool TMapa::AplicaFiltros() {
    // The halved copies were made with the former look.
    halved::Forget(image.get());
    if (!image) return true;
    const bool clipped = explicitZone && zonePixels.Numero() > 0;
    // Colour and clipping need an image drawn by parts, so any other is first split into cells; if
    // that fails the filters are not applied. The image is asked again below because the split can
    // change the answer.
    if ((transparentColour != kNoColour || clipped) && !image->EsDinamico() && !image->FragmentaEnCeldas())
        return false;
    if (image->EsDinamico()) {
        image->SetTransparentColor({uint32_t(transparentColour), colourTolerance,
                                    clipped ? &zonePixels : nullptr,
                                    // the printed coordinates stand beside the sheet
                                    beingCalibrated || calibrationDisplay ? kHalfTransparent : 0});
    }
    RecalcTransparente();
    return true;
}

// Images of 32 bits count as transparent because they can carry an alpha channel.
void TMapa::RecalcTransparente() {
    transparent =
        opacity != kOpaque || transparentColour != kNoColour || (image && image->Bits_Per_Pixel() == 32);
}

// Goes from cheap to costly: the loaded image, the file extension, and only then the header on
// disk. An unreadable header leaves the former depth.
void TMapa::Verifica_Bits_Per_Pixel() {
    TStringNomFitx path;
    int width, height, depth;
    if (image)
        bitsPerPixel = image->Bits_Per_Pixel();
    else if (imageFile.es_extension("JPG"))
        bitsPerPixel = 24;
    else if (imageFile.es_extension("GIF"))
        bitsPerPixel = 8;
    else if (!Obten_Path_Dib(path) || !TFitxUtils::Verifica_Existencia_Archivo(path))
        bitsPerPixel = 0;
    else if (TDibIGformat::Lee_Cabecera_File(path, width, height, depth))
        bitsPerPixel = depth;
}

// Without resample only the pixel grid of the map changes and the picture keeps its own size; with
// it the picture is scaled too, which an image drawn by parts does not allow.
bool TMapa::ResizeImage(int width, int height, bool resample, DString& error) {
    if (width == imageWidth && height == imageHeight) return true;
    if (!image || (resample && image->EsDinamico())) {
        error = image ? "dib->EsDinamico()" : "!dib";
        return false;
    }
    if (std::min({width, height, imageWidth, imageHeight}) <= 0) {
        // "The image is empty"
        error = PtrIdiomaDef->DudazUZI[24255];
        return false;
    }
    halved::Forget(image.get());
    if (resample && !image->Resize(width, height, error, true)) return false;

    // Must be taken before the size is overwritten. Going from 2000 to 1000 pixels gives 0.5, and
    // a point at 300 moves to 150.
    const vector2D factor(double(width) / imageWidth, double(height) / imageHeight);
    imageWidth = width, imageHeight = height;
    for (TPuntoUnion& point : points)
        if (point.Correcto()) point.pixel = {point.pixel.x * factor.x, point.pixel.y * factor.y};
    for (vector2D& vertex : zonePixels) vertex = {vertex.x * factor.x, vertex.y * factor.y};
    // The matrix comes after the points have moved, and the zone after the matrix, through which
    // its pixels become coordinates.
    Crea_Matriz();
    zonePixels.Numero() ? ZonaUtil_a_Coords() : CreaPoligonoZonaUtil();
    return true;
}

// One vector child is enough for a no, while a map without an image counts as grey.
bool TMapa::EsSoloGrises() const {
    if (vectorMap) return false;
    for (int i = 0; subMaps && i < subMaps->maps.Numero(); i++)
        if (!subMaps->maps[i].EsSoloGrises()) return false;
    return !image || image->EsSoloGrises();
}

bool TMapa::DibPaginable() const {
    return image && (image->EsDinamico() || image->MemoriaUsada() > kPageableBytes);
}

// ---- Memory

long long TMapa::Memoria_Estimada() {
    constexpr int kUnknownDepth = 3;
    // Zero means there is nothing to count here. A figure already known, zero or more, goes before
    // any estimate.
    if (Es_Vacio() || remote) return 0;
    if (memoryUse >= 0) return memoryUse;
    if (vectorMap) return vectorMap->Memoria_Estimada(false);
    const TStringNomFitx& file = imageFile.strlen() ? imageFile : nombre;
    // These formats are read piece by piece, so the whole picture is not charged to memory.
    for (const char* readByCells : {"ECW", "SID", "JP2", "RMAP", "RTMAP", "TIF"})
        if (file.es_extension(readByCells)) return 0;
    if (imageWidth <= 0 || imageHeight <= 0) return 0;
    // Computed in double because the product can pass the range of int: 50000 by 50000 is already
    // 2.5 thousand million. An image of 1000 by 1000 at 24 bits gives 3000000 bytes.
    return TruncInt64(double(imageWidth) * imageHeight * (bitsPerPixel > 0 ? bitsPerPixel : kUnknownDepth) /
                      8);
}

// Adds the real use of a loaded image or, on request, an estimate. Vectors and children are left
// out of that estimate because they are added on their own below, children by recursion.
long long TMapa::Memoria_Total_Usada(bool estimate) {
    long long bytes = static_cast<long long>(sizeof *this + zoneCoords->MemoriaUsada() +
                                             size_t(zonePixels.Numero()) * sizeof(vector2D) +
                                             size_t(points.Numero()) * sizeof(TPuntoUnion));
    if (image)
        bytes += image->MemoriaUsada();
    else if (estimate && !vectorMap && !subMaps)
        bytes += Memoria_Estimada();
    if (vectorMap) bytes += vectorMap->Memoria_Estimada(false);
    for (int i = 0; subMaps && i < subMaps->maps.Numero(); i++)
        bytes += subMaps->maps[i].Memoria_Total_Usada(estimate);
    return bytes;
}

// ---- Its readers and tiles

TVisorVarnoGPSFormat* TMapa::GetDib_rmap() const { return ReaderOf<TVisorVarnoGPSFormat>(image.get()); }

TRasterFileTilesMultLayer* TMapa::GetDib_tiles() const {
    return ReaderOf<TRasterFileTilesMultLayer>(image.get());
}

bool TMapa::TieneTilesPublic() const { return GetDib_tiles() != nullptr; }

// Created on first use and kept until Delete_Dib. The result is null for an image that is not made
// of tiles, so callers must test it.
TManagerTileList* TMapa::GetManagerTiles() {
    if (!tileManager && TieneTilesPublic())
        tileManager = std::make_unique<TManagerTileList>(*this, *GetDib_tiles(), Escala_Mpix());
    return tileManager.get();
}

// Does not create the manager: until GetManagerTiles has run, no tile is found.
TElementoGPS* TMapa::BuscaTile_En(const TPuntoCoord& point, IDCcoord&) {
    vector2D pixel;
    if (!tileManager || !Coord_a_bitmap(point, pixel)) return nullptr;
    return tileManager->BuscaTile_En({TruncInt(pixel.x), TruncInt(pixel.y)});
}

// Adds nothing to found when there is no manager or the screen rectangle cannot be turned into
// image pixels.
void TMapa::BuscaTiles_En(const TRectIG& screen, IDCcoord& idc, VectorP<TElementoGPS>& found) {
    if (TRectIG pixels; tileManager && ScreenRect_To_BmpRect(idc, screen, pixels))
        tileManager->BuscaTiles_En(pixels, found);
}
