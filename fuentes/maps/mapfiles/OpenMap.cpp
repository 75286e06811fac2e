// Opening a map: the choice of its reader, and what completes it afterwards.
#include <filesystem>

#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "elements/filetypes/FileTypes.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "maps/element/TMapa.h"
#include "maps/mapfiles/ImageMapFile.h"
#include "maps/rmap/TVisorVarnoGPSFormat.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorialBase.h"

namespace {

// Caps a chain of map files that each open another one, even when no name comes twice.
constexpr size_t kDeepestNesting = 16;
constexpr double kLongestBorderSegment = 200000;

// Notes that this thread is reading a map file, to tell one that includes itself.
class ReadingFile {
public:
    explicit ReadingFile(const TStringNomFitx& file) {
        // Normalised, so that "maps/./a.imp" and "maps/a.imp" count as the same file. Nothing is
        // resolved on disk.
        const std::filesystem::path path = std::filesystem::path(file.c_str()).lexically_normal();
        loops = open_.size() >= kDeepestNesting || std::ranges::find(open_, path) != open_.end();
        // The path goes in even when `loops` is set, because the destructor pops one entry in
        // either case.
        open_.push_back(path);
    }
    ~ReadingFile() { open_.pop_back(); }

    bool loops;

private:
    // One list for each thread: two threads that read the same file at once are no loop.
    static inline thread_local std::vector<std::filesystem::path> open_;
};

bool HasExtension(const TStringNomFitx& file, std::initializer_list<const char*> extensions) {
    return std::ranges::any_of(extensions,
                               [&](const char* extension) { return file.es_extension(extension); });
}

// A web map's definition may have got another size since the map file was written: then its place counts, and
// the file's colours.
bool ReadMapFile(TMapa& map, const TStringNomFitx& file, DString& error, bool headerOnly,
                 const char* options) {
    if (!map.Lee_Chart_IMP(file, error, headerOnly, options)) return false;
    // A scratch map takes the definition as it is now, so that its size can be compared without
    // touching `map`. If the definition can't be found or read, what the map file says stays in
    // force and the reading still counts as a success.
    TMapa now;
    TStringNomFitx definition;
    DString ignored;
    bool projectionKnown = true;
    if (!map.remote || !map.Obten_Path_Dib(definition) ||
        !now.Lee_Chart_PlugIn(definition, ignored, projectionKnown) ||
        (now.imageWidth == map.imageWidth && now.imageHeight == map.imageHeight))
        return true;
    // The old points are in pixels of the former size and would put the map in the wrong place.
    // They go before the definition brings its own.
    map.points.Vacia();
    map.explicitZone = false;
    const bool placed = map.Lee_Chart_PlugIn(definition, error, projectionKnown) && projectionKnown;
    // The map keeps the name of its map file, not that of the definition just read.
    map.nombre = file;
    return placed;
}

bool ReadByKind(TMapa& map, const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                bool headerOnly, const char* options) {
    if (file.es_extension("IMP")) {
        // The image is loaded only for a full reading of a map without vectors; a header alone is
        // enough for those who just ask what the file names.
        return ReadMapFile(map, file, error, headerOnly, options) &&
               (headerOnly || map.vectorMap || map.LeeImagen(false, error, monitor, options));
    }
    const bool byPlugIn = PlugInFormats.EsFicheroMapa(file);
    if (byPlugIn || HasExtension(file, {"JPG", "PNG", "BMP"})) {
        // Plug-ins write no vectors but shapefiles: what is drawn on others needs a file of its own.
        map.bits.nuevo = PlugInFormats.EsFicheroVectImport(file) && !file.es_extension("shp");
        // A map file beside the picture comes before the plug-in's calibration and before a world
        // file. If it exists but can't be read, neither of them is tried.
        if (const TStringNomFitx own = MapFileOf(file); TFitxUtils::Verifica_Existencia_Archivo(own)) {
            const bool read = ReadMapFile(map, own, error, headerOnly, options);
            // The map goes under the picture's name again, although its data came from the map
            // file; saving under that name then writes beside the image.
            map.nombre = file;
            return read;
        }
        bool projectionKnown = true;
        // The world file is the way out only when the plug-in finds no calibration. If it finds
        // one with an unknown projection, the opening fails here.
        if (byPlugIn && map.Lee_Chart_PlugIn(file, error, projectionKnown)) return projectionKnown;
        return HasWorldFile(file) && PlaceByWorldFile(map, file, error);
    }
    if (file.es_extension("MAP")) return map.Lee_Chart_OZI(file, error);
    if (file.es_extension("HMAP")) return map.Lee_Mapa_HMAP(file, error, headerOnly);
    if (HasExtension(file, {"RMAP", "RTMAP"})) return map.ReadRmapChart(file, error);
    // "TOP50 maps can't be opened:"
    if (file.es_extension("TOP50")) return Fail(error, DString(PtrIdiomaDef->Mapas[20701]) << " " << file);
    if (PlugInFormats.EsFicheroVectImport(file)) {
        // As with pictures, a map file beside the drawing wins. It is read whole, even if only the
        // header was wanted.
        if (const TStringNomFitx own = MapFileOf(file); TFitxUtils::Verifica_Existencia_Archivo(own))
            return map.Lee_Chart_IMP(own, error, false, nullptr);
        if (!map.Lee_Hdr_Chart_Vectorial(file, error, monitor)) return false;
        // Marked as new, the map counts as unsaved when it is written to an IMP file, even if
        // nobody has changed it.
        map.bits.nuevo = !file.es_extension("shp");
        return true;
    }
    if (!HasExtension(file, {"MPV", "ZNA", "DBX", "TXT", "GML", "MPVF", "VMAP"}) &&
        !PlugInFormats.EsFicheroVectFast(file))
        return Fail(error, DString(PtrIdiomaDef->Mapas[24]) << " " << file);  // "Unknown kind of file:"
    if (!map.Lee_Hdr_Chart_Vectorial(file, error, monitor)) return false;
    map.bits.nuevo = !HasExtension(file, {"MPV", "ZNA"});
    return true;
}

bool Complete(TMapa& map, DString& error) {
    // A map without an image, such as a purely vectorial one, may do without the matrix; with an
    // image it is an error.
    if (!map.Crea_Matriz() && (map.imageFile.strlen() || map.imageXml))
        return Fail(error, "Error creating transformation matrix for this map");
    // A zone that came with the file, in pixels or in coordinates, is kept; only when both are
    // empty is one made up.
    if (map.zonePixels.Numero() || !map.zoneCoords->Vertices().empty())
        map.ZonaUtil_a_Coords();
    else
        map.CreaPoligonoZonaUtil();
    map.Calculos_Mundiales();
    map.CalcTipoMapa();
    // The limits as they are after reading. Saving to an IMP file sets them anew.
    map.coarsestInFile = map.coarsestScale, map.finestInFile = map.finestScale;
    return true;
}

}  // namespace

bool TMapa::Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    return LeeEx(file, error, monitor, false, nullptr);
}

bool TMapa::LeeEx(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, bool headerOnly,
                  const char* options) {
    const TStringNomFitx file = name;  // which may be this map's own
    const ReadingFile reading(file);
    // "The map file includes itself:"
    if (reading.loops) return Fail(error, DString(PtrIdiomaDef->Mapas[20702]) << " " << file);
    // The same object may be opened again. Vertices left from before would pass for the new file's
    // zone in `Complete`, and the readers only ever switch `explicitZone` on.
    zoneCoords->Vacia();
    zonePixels.Vacia();
    explicitZone = placeholder = false;
    imageWidth = imageHeight = -1;
    try {
        return ReadByKind(*this, file, error, monitor, headerOnly, options) && Complete(*this, error);
    } catch (const TXErrorVectoresDG& failure) {
        error = DString("Varno-GPS vector exception #") << failure.codigo << " opening " << file;
    } catch (const char* text) {
        error = text;
    } catch (...) {
        error = DString("Varno-GPS undefined exception ") << " opening " << file;
    }
    // Only exceptions get here: a reader that merely returns false has filled `error` itself, and
    // nothing is registered.
    RegistraComun(error, true);
    return false;
}

bool TMapa::ReadRmapChart(const TStringNomFitx& file, DString& error) {
    TVisorVarnoGPSFormat rmap;
    DString text;
    bool projectionKnown = true;
    if (!rmap.Abre(file, error) || !rmap.Lee_Extra_Texto(text, error) ||
        !Lee_Chart_IMP2_str(file, text, error, projectionKnown) || !projectionKnown)
        return false;
    // Set after the calibration text has been read, so that the image is the rmap itself, whatever
    // the text names.
    imageFile = file;
    imageXml = nullptr;
    return true;
}

bool TMapa::Lee_Chart_PlugIn(const TStringNomFitx& file, DString& error, bool& projectionKnown) {
    DString text;
    if (!ListaMapasPlugIn->GetCalibracionMapa(file, text, error) ||
        !Lee_Chart_IMP2_str(file, text, error, projectionKnown))
        return false;
    // Only points given as projected values in the elliptical Mercator need the steps below. After
    // the change of projection their coordinates must be worked out again from those values.
    if (!projectedPoints || projection.Get_Proyeccion() != PROY_Mercator_Elliptical) return true;
    FromUsualMercator(*this);
    return Calcula_Coordenadas_Calibracion(error);
}

bool TMapa::Lee_Hdr_Chart_Vectorial(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    if (!vectorMap) vectorFile = file;
    SetNewMapaVectorial();
    const bool imported = PlugInFormats.EsFicheroVectImport(file);
    // For an import only the projection is read at this stage; other kinds read their header,
    // which may also fill the zone.
    if (!(imported ? Lee_Mapa_Prj(file, error)
                   : vectorMap->Lee_Cabecera(file, error, monitor, *zoneCoords, EsSoloParaIndice()))) {
        // A half-read vector map must not stay, since other code takes a non-null `vectorMap` as
        // the sign of a vectorial map.
        vectorMap = nullptr;
        return false;
    }
    bits.nuevo = bits.nuevo || vectorMap->bits.nuevo;
    if (!zoneCoords->Vertices().empty()) zoneCoords->DetallaRectasInsertando(kLongestBorderSegment);
    kind = vectorMap->flags;
    CalcTipoMapa();

    // Another datum than the configured one is accepted as long as the vectors can be converted to
    // it.
    if (vectorMap->datum != Config->Coordenadas.Datum && !vectorMap->Puede_Canviar_Datum()) {
        DString datumName;
        if (Datums->Existe(vectorMap->datum)) Datums->Obten_Str(datumName, vectorMap->datum);
        error = PtrIdiomaDef->Mapas[200];  // "The map's datum is not the one that the..."
        if (datumName.strlen()) error << ": " << datumName;
        return false;
    }
    noEditableZones = vectorMap->noEditableZones;
    description = vectorMap->description;
    // Extents are asked only of maps whose header was read, not of imports.
    if (!imported && !Set_Extremos_Mapa_Vectorial()) return Fail(error, "Error 1 opening the MPV file");
    nombre = vectorFile = file;
    coarsestScale = vectorMap->GetFarZoomLevel();
    return true;
}
