// A map's vector data: making and loading it, and what is asked of it.
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/filetypes/FileTypes.h"
#include "files/folders/SafePaths.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/element/Loading.h"
#include "maps/element/TMapa.h"
#include "maps/mapfiles/MapLosses.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorial.h"
#include "vectormaps/fast/TMapaVectorialFastPlugIn.h"

namespace {

// Used by Set_Extremos_Mapa_Vectorial: an extent with a shorter side, down to a single point, is
// widened before it becomes a frame.
constexpr float kLeastSideMetres = 50;
constexpr double kUnknownSidePixels = 1000, kLeastMetresPerPixel = 1e-6;
constexpr int kFirstLayerId = 16378;

// The map's own, else the default one beside it, else the program's.
bool FindLayerStyles(const TStringNomFitx& mapFile, TStringNomFitx& styles) {
    TStringNomFitx beside = "default.vlay", shipped = beside;
    beside.Set_Path_del_Fitx(mapFile);
    shipped.Set_Path_Exe();
    // The order is the precedence: the search stops at the first file found, and styles then holds
    // its name.
    return FindSideFile(mapFile, "vlay", styles) || FindInAnyCase(beside, styles) ||
           FindInAnyCase(shipped, styles);
}

// A map that can be edited brings its own layers, which are styled afterwards.
bool ReadVectors(TMapa& map, DString& error, TMonitorProc* monitor, bool report) {
    TMapaVectorialBase& vectors = *map.vectorMap;
    const TStringNomFitx path = map.Pon_Path_Archivo_Mapa(map.vectorFile);
    // Shapes count as not editable here, so their styles are read before the data, as for fast
    // maps.
    const bool editable = vectors.VectorialEditable() && !path.es_extension("shp");
    TStringNomFitx styles;
    const bool styled = FindLayerStyles(map.nombre, styles);
    DString styleError;
    if (styled && !editable) {
        // Failing without a message isn't an error: the vectors are then read without those
        // styles.
        if (!vectors.Lee_VLAY(styles, styleError) && styleError.strlen()) {
            error = styleError;
            return false;
        }
        map.coarsestScale = vectors.GetFarZoomLevel();
    }
    // Once they are there, the map's own datum is that of its frame.
    const auto* const imported = dynamic_cast<const TMapaVectorial*>(&vectors);
    // A datum recorded at import comes first, because on a second reading the map's datum may
    // already be the frame's.
    const int datum = imported && imported->sourceDatum >= 0 ? imported->sourceDatum : map.datum;
    if (!vectors.Lee_Vectores(path, TProyeccion(map.projection), datum, error, monitor, nullptr))
        return false;

    // The order matters: the frame is made only if the vectors want one and no image provides it.
    // A failure to make it is let pass when the caller wants no report.
    const bool framed =
        !vectors.wantsRects || map.imageFile.strlen() || map.Set_Extremos_Mapa_Vectorial() || !report;
    if (!framed) error = PtrIdiomaDef->DudazUZI[21038];  // "The file holds nothing that can be drawn"
    // The layers exist only now that the data is read. A failure here doesn't undo the loading,
    // and its message isn't passed on.
    if (styled && editable) vectors.Lee_VLAY(styles, styleError);
    vectors.nombre = path;
    return framed;
}

}  // namespace

void TMapa::SetNewMapaVectorial() {
    // What is there is kept, so callers may ask again without losing data. Otherwise the file's
    // extension picks the class, and an editable map is made for whatever the fast kinds don't
    // claim.
    if (vectorMap) return;
    if (vectorFile.es_extension("mpvf") || vectorFile.es_extension("vmap"))
        vectorMap = std::make_unique<TMapaVectorialFast>(this);
    else if (PlugInFormats.EsFicheroVectFast(vectorFile))
        vectorMap = std::make_unique<TMapaVectorialFastPlugIn>(this);
    else
        vectorMap = std::make_unique<TMapaVectorial>(this);
}

bool TMapa::Set_Extremos_Mapa_Vectorial() {
    constexpr double kLargestSidePixels = 1e9;
    constexpr double kCoarsestMetresPerPixel = 1e5;  // lines from one continent to the next ask for more
    TRectCoord extent;
    // Without vectors, or with none that fill an extent, there is nothing to frame and the map
    // stays as it was.
    if (!vectorMap || !vectorMap->Incre_Extremos(extent) || !extent.filled) return false;
    if (extent.Ancho() < kLeastSideMetres || extent.Alto() < kLeastSideMetres)
        extent.Expandete(kLeastSideMetres);
    const double metres = std::min(vectorMap->Escala_Mpix(), kCoarsestMetresPerPixel);
    const auto pixels = [&](double side) {
        // Turns a side in metres into pixels: 20000 metres at 10 to the pixel make 2000. If the
        // scale or the side is of no use, 1000 is taken.
        return metres > kLeastMetresPerPixel && side > 0 ? std::clamp(side / metres, 1.0, kLargestSidePixels)
                                                         : kUnknownSidePixels;
    };

    // Set_Vacia frames the map as an empty one, so the names are kept aside and put back
    // afterwards.
    const TStringNomFitx name = nombre, ownImage = imageFile;
    const bool framed = Set_Vacia(extent, pixels(extent.Ancho()), pixels(extent.Alto()),
                                  viewProjection ? viewProjection.get() : &vectorMap->Proyeccion_Display());
    nombre = name;
    imageFile = ownImage;
    placeholder = false;
    // Near the poles the frame is in degrees; a fast map is still shown as it was made.
    if (vectorMap->EsFast() && !viewProjection &&
        projection.Get_Proyeccion() != vectorMap->Proyeccion_Display().Get_Proyeccion())
        viewProjection = std::make_unique<TProyeccion>(vectorMap->Proyeccion_Display());
    return framed;
}

bool TMapa::Lee_Vectorial(DString& error, bool inBackground, TMonitorProc* monitor, bool report) {
    SetNewMapaVectorial();
    const auto read = [&](DString& reason, TMonitorProc* progress) {
        // Put back whether or not the reading succeeds, so that opening a map doesn't leave it
        // marked as modified.
        const bool changed = bits.modificado;  // choosing its icons would mark it
        const bool done = ReadVectors(*this, reason, progress, report);
        bits.modificado = changed;
        return done;
    };
    // Fast maps are not loaded in the background even if asked. On failure the map isn't marked as
    // loaded, and its kind isn't worked out.
    if (!RunLoading(vectorFile, read, error, inBackground && !vectorMap->EsFast(), monitor)) return false;
    vectorsLoaded_ = true;
    if (monitor) kind = vectorMap->flags;
    CalcTipoMapa();
    CalcTipoMapaRouting();
    return true;
}

TMapaVectorial* TMapa::GetMapaVectorialEd() {
    // Makes an empty vector map only for a map that has no other content: no image, named or
    // loaded, and no maps within.
    if (!image && !subMaps && !imageFile.strlen()) SetNewMapaVectorial();
    // Null when there are no vectors or when they are of a kind that can't be edited as
    // TMapaVectorial, so callers must check.
    return dynamic_cast<TMapaVectorial*>(vectorMap.get());
}

TMapaVectorial* TMapa::Crea_Mapa_Vectorial(const TStringNomFitx& file, DString& error, const TRectCoord* rect,
                                           const TProyeccion* wanted) {
    auto made = std::make_unique<TMapaVectorial>(this);
    TMapaVectorial& vectors = *made;
    vectors.nombre = vectorFile = nombre = TStringNomFitx(file);
    vectors.datum = Config->Coordenadas.Datum;
    if (wanted) vectors.Set_Proyeccion_Display(*wanted);
    if (rect) vectors.extent = *rect;
    vectors.GetCapas()->Anyade("0", true, 0, &TColoresIG::Black, &TColoresIG::White, 0, kFirstLayerId);
    // Ownership passes to the map before the frame is made, because that works on vectorMap. The
    // reference stays good, as the object itself doesn't move.
    vectorMap = std::move(made);
    vectorsLoaded_ = true;
    // Without a rectangle an empty map has no extent yet, so only a given rectangle that can't be
    // framed is an error.
    if (!Set_Extremos_Mapa_Vectorial() && rect) {
        // "Error creating new vector map"
        error = PtrIdiomaDef->DudazUZI[24256];
        vectorMap = nullptr;
        return nullptr;
    }
    // Saved at once if the name has a full path. Otherwise, or if saving fails, the map stays
    // marked as new; it is returned all the same, with the reason in error.
    bits.nuevo = !nombre.Path_Absoluto() || !vectors.GravateComo(nombre, error, nullptr, nullptr);
    return &vectors;
}

TStringNomFitx TMapa::Get_Nom_Guardar_Como() const {
    TStringNomFitx name = nombre;
    // Changed limits or looks of an editable map go to an imp, whatever its present extension.
    if (VectorialEditable() && (HasNewLimits(*this) || HasNewLook(*this)))
        return name.Cambia_Ext("imp"), name;
    const auto has = [&](const char* extension) { return name.es_extension(extension); };
    // Maps whose data stays where it is, fast or remote, are saved as an imp; other vectors as an
    // mpv. So roads.mpvf becomes roads.imp, and track.shp becomes track.mpv.
    const bool onlyNamed = vectorMap ? vectorMap->EsFast() : ModoChartRemoto() != REMOTE_None;
    if ((vectorMap || onlyNamed) && !has("MPV") && !has("ZNA") && !has("IMP"))
        name.Cambia_Ext(onlyNamed ? "imp" : "mpv");
    if (!vectorMap && name.es_extension("MAP")) name.Cambia_Ext("imp");  // which holds all of a map
    // Maps inside an hmap are saved as that archive, which takes precedence over the extensions
    // chosen above.
    if (const TStringNomFitx archive = nombre.npath(); subMaps && archive.es_extension("hmap"))
        return archive;
    return name;
}

TStringNomFitx TMapa::GetPathIcons() { return vectorMap ? vectorMap->GetPathIcons() : TStringNomFitx(); }

bool TMapa::Busca_Objetos_en(const TPuntoCoord& point, float radius, VectorP<TElementoGPS>& found) {
    // What isn't shown can't be picked either.
    if (!bits.visible) return false;
    return vectorMap ? vectorMap->Busca_Objetos_en(point, radius, found)
                     : TChartBase::Busca_Objetos_en(point, radius, found);
}

bool TMapa::Coords_a_Geocode(const TPuntoCoord& point, double radius, TGeoCode& address, int mode,
                             unsigned short filter, float tolerance, float scale) {
    if (vectorMap) return vectorMap->Coords_a_Geocode(point, radius, address, mode, filter, tolerance, scale);
    // Without vectors only an image read by parts can answer, and largeImage is touched only after
    // that is known.
    return image && image->EsDinamico() && image->largeImage->Coords_a_Geocode(point, radius, address, mode);
}

int TMapa::Geocode_a_Coords(const TGeoCode& address, VectorP<TGeoCode>& results, int flags, int limit,
                            DString& error, const TPuntoCoord& near) {
    // Without vectors there is nothing to search: the count is 0, and neither results nor error is
    // touched.
    return vectorMap ? vectorMap->Geocode_a_Coords(address, results, flags, limit, error, near) : 0;
}
