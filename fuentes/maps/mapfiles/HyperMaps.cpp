// Maps made of layers, and the archive that holds one with all its files.
#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "elements/ElementFactory.h"
#include "elements/filetypes/FileTypes.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/element/TVecSubMapas.h"
#include "maps/mapfiles/ImageMapFile.h"
#include "maps/mapfiles/MapText.h"

namespace {

// Without a map file of its own, a layer whose limit isn't above this counts as having none.
constexpr float kLeastLimit = 1e-6f;

std::vector<TStringNomFitx> LayerFiles(const TMapa& map, TStringNomFitx named) {
    named.Arregla_dir_carac();
    // A name without wildcards gives exactly one path, whether or not the file exists, so that
    // Lee_HLayer can report a missing one.
    if (!named.TieneHotkeys()) return {map.Pon_Path_Archivo_Mapa(named)};
    named.Set_Path_del_Fitx(map.nombre);
    DString pattern = named.nom_fitx_ext();
    pattern.A_Minusculas();
    std::vector<TStringNomFitx> files;
    TStringNomFitx folder = named.npath();
    FindInAnyCase(TStringNomFitx(folder), folder);
    folder << "*";
    for (TIteradorFitx file(folder); file.Siguiente();) {
        DString bare = file.nom_fitx_ext();
        bare.A_Minusculas();
        // Both sides are in lower case, so "*.IMP" also finds "a.imp". "*.*" takes every file,
        // even one whose name has no dot.
        if (!file.IsFolder && (pattern == "*.*" || MatchesPattern(bare, pattern))) files.emplace_back(file);
    }
    return files;
}

void AddLimit(TItemXML& layer, const char* key, float limit, float inItsFile, bool ownFileCounts) {
    // A layer with its own map file gets an entry only where the limit differs from that file's,
    // and then even a 0 is written, or the file's limit would come back on reading. Example: 0
    // against 5 in the file is written, while 0 without such a file is not.
    if (ownFileCounts ? limit != inItsFile : limit > kLeastLimit) layer.AddFloat(key, limit, 3);
}

// The files to be packed, by their names within the archive.
bool ListEntries(TMapa& map, const TStringNomFitx& base, std::vector<TStringNomFitx>& entries,
                 DString& error) {
    VectorS<TStringNomFitx> listed, attached, files;
    map.Lista_Todos_Archivos(listed, attached);
    for (const VectorS<TStringNomFitx>* list : {&listed, &attached}) {
        for (const TStringNomFitx& name : *list) {
            // The map's own file isn't packed: Gravate_HMAP writes it anew as the main file.
            if (name == map.nombre) continue;
            // A folder is replaced by the files in it. If it can't be listed its own name goes in.
            if (!TFitxUtils::Verifica_Existencia_Carpeta(name) ||
                !TFitxUtils::Files_Carpeta(name, files, true))
                files.Anyade(name);
        }
    }
    for (const TStringNomFitx& file : files) {
        const TStringNomFitx entry = RelativeTo(file, base);
        // A name that stays absolute can't be expressed from this base, so the attempt fails and
        // Gravate_HMAP tries its next candidate.
        if (entry.Path_Absoluto()) return Fail(error, DString("File with absolute path:") << entry);
        if (!TFitxUtils::Verifica_Existencia_Archivo(file))
            return Fail(error, DString("File not found: ") << entry);
        if (entry.es_extension("sid") || entry.es_extension("png") || entry.es_extension("tif"))
            // "An HMAP file can't hold %s. Close that map..."
            return Fail(error, DString().Dsprintf(PtrIdiomaDef->Mapas[22613], entry.c_str()));
        entries.push_back(entry);
    }
    // Layers may share files. Sorting comes first because std::unique drops only equal neighbours.
    std::ranges::sort(entries, {}, &TStringNomFitx::View);
    entries.erase(std::unique(entries.begin(), entries.end()), entries.end());
    return true;
}

bool IsPicture(const TStringNomFitx& file) {
    return file.es_extension("jpg") || file.es_extension("png") || file.es_extension("bmp");
}

bool AddText(TArchivoMultipleWrite& archive, const TStringNomFitx& entry, TMapa& map,
             const TStringNomFitx& target, DString& error) {
    TFicheroZKVdatos text(kWriteText);
    map.Guarda_IMP2(text, target);
    int length = 0;
    // The call closes the text and sets `length`, so it must come before AddFile uses both.
    // `bytes` holds the buffer until the archive has taken it.
    const FileBuffer bytes = text.Cierra_Retornando_Ptr(length);
    TStringNomFitx stored;
    return archive.AddFile(entry, bytes.get(), length, stored, error);
}

// A picture that was opened without a map file gets one, which tells where it lies.
bool AddCalibrations(TVecSubMapas& layers, const TStringNomFitx& base, TArchivoMultipleWrite& archive,
                     DString& error) {
    for (TMapa& map : layers.maps) {
        // Layers that are hyper maps themselves may hold pictures too, at any depth.
        if (map.subMaps && !AddCalibrations(*map.subMaps, base, archive, error)) return false;
        if (!IsPicture(map.nombre)) continue;
        const TStringNomFitx own = MapFileOf(map.nombre);
        if (!AddText(archive, RelativeTo(own, base), map, own, error)) return false;
    }
    return true;
}

// The lowest folder that holds all layers.
TStringNomFitx FolderOfAll(const TVecSubMapas& layers) {
    // Needs at least one map, which Gravate_HMAP checks beforehand.
    TStringNomFitx folder = layers.maps[0].nombre;
    const auto widenFor = [&](const TStringNomFitx& layer) {
        // Starts from a file's name and goes up until the layer lies below. "/a/b/x.imp" with
        // "/a/c/y.imp" ends at "/a". The added slash keeps "/a/b" from passing as the folder of
        // "/a/bc/y.imp". With nothing in common the result is empty.
        while (folder.strlen() && !layer.View().starts_with((DString(folder) << "/").View()))
            folder = folder.npath();
    };
    for (const TMapa& map : layers.maps) widenFor(map.nombre);
    for (const TElementoGPS& other : layers.others) widenFor(other.nombre);
    return folder;
}

}  // namespace

bool TMapa::Lee_Mapa_HMAP(const TStringNomFitx& file, DString& error, bool headerOnly) {
    TStringNomFitx main = file;
    main << kHyperMapMainFile;
    TMonitorProc monitor;
    return LeeEx(main, error, &monitor, headerOnly, nullptr);
}

bool TMapa::Lee_HiperMapLayers(const TItemXML& layers, bool headerOnly, const char* options, DString& error) {
    if (!subMaps) subMaps = std::make_unique<TVecSubMapas>();
    VectorP<TMapa>& maps = subMaps->maps;
    for (int i = 0; i < layers.Numero(); i++) {
        if (layers[i].Nombre != "HLayer") continue;
        // Settings apply to the maps of the "File" entry before them, so entries that precede it
        // have no effect. If two maps are there and a pattern brings three more, `first` is 2 and
        // the settings reach maps 2 to 4. Tracks don't lengthen `maps` and so take no settings.
        int first = maps.Numero();  // of those that the latest "File" brought
        for (int j = 0; j < layers[i].Numero(); j++) {
            const TItemXML& entry = layers[i][j];
            if (entry.Nombre == "File") {
                first = maps.Numero();
                for (const TStringNomFitx& file : LayerFiles(*this, entry.Value))
                    if (!Lee_HLayer(file, headerOnly, options, error)) return false;
            }
            for (int k = first; k < maps.Numero(); k++) {
                // This comes after the layer has been read, so it overrides the limits from the
                // layer's own file.
                if (entry.Nombre == "MaxZoomLevel") maps[k].coarsestScale = float(entry.Value.atof());
                if (entry.Nombre == "MinZoomLevel") maps[k].finestScale = float(entry.Value.atof());
                if (entry.Nombre == "visible") maps[k].bits.visible = entry.Value.atoi() & 1;
            }
        }
    }
    // Waits until all layers are in place, since the frame concerns them together.
    if (HasSubMaps()) FrameSubMaps();
    return true;
}

// Reads one file as a layer and hands it to the list that fits its class. It fails without adding
// anything if the type is unknown or the file can't be read.
bool TMapa::Lee_HLayer(const TStringNomFitx& file, bool headerOnly, const char* options, DString& error) {
    const TTipoObjetoGPS type = TipoExtension(file);
    std::unique_ptr<TElementoGPS> layer;
    if (type == OBJ_Map || IsPicture(file))
        layer = std::make_unique<TMapa>(this);
    else if (type == OBJ_Track || type == OBJ_WaypointFile || type == OBJ_ElevationModel ||
             type == OBJ_PhotoFolder)
        layer.reset(CreateElement(type, this));
    if (!layer) {
        return Fail(error, DString("Hipermap layer cannot be created: ")
                               << nombre << " unknown file type: " << file.nom_fitx_ext());
    }
    DString text;  // of what could be read only the notes count
    const bool read = layer->LeeEx(file, text, nullptr, headerOnly, options);
    if (!read || IsNote(text)) error = text;
    // A missing file is the better explanation and replaces whatever reason the reader gave; the
    // general text only fills in for an empty one.
    if (!read && !TFitxUtils::Verifica_Existencia_Archivo(file))
        // "File not found: %s"
        error.Dsprintf(PtrIdiomaDef->DudazUZI[50], file.nom_fitx_ext().c_str());
    else if (!read && !text.strlen())
        // "No calibration was found for the image"
        error << PtrIdiomaDef->Mapas[56] << ": " << file.nom_fitx_ext();
    if (!read) return false;

    if (!subMaps) subMaps = std::make_unique<TVecSubMapas>();
    layer->bits.solo_lectura = true;
    // The class decides and not the file type, as CreateElement returns just the common base. From
    // `release` on the list owns the layer.
    if (dynamic_cast<TMapa*>(layer.get()))
        subMaps->maps.Anyade(static_cast<TMapa*>(layer.release()));
    else
        subMaps->others.Anyade(layer.release());
    return true;
}

// The map must have `subMaps`. What is written here is read back by Lee_HiperMapLayers.
TItemXML HyperMapLayers(const TMapa& map, const TStringNomFitx& target) {
    TItemXML layers("HiperMapLayers");
    for (const TMapa& sub : map.subMaps->maps) {
        TItemXML& layer = *layers.NewItem("HLayer");
        // "File" has to be the first entry, because the reader applies the limits to the file
        // named before them.
        layer.AddStr("File", RelativeTo(sub.nombre, target));
        const bool ownFileCounts = sub.nombre.es_extension("imp");
        AddLimit(layer, "MaxZoomLevel", sub.coarsestScale, sub.coarsestInFile, ownFileCounts);
        AddLimit(layer, "MinZoomLevel", sub.finestScale, sub.finestInFile, ownFileCounts);
    }
    for (const TElementoGPS& other : map.subMaps->others)
        layers.NewItem("HLayer")->AddStr("File", RelativeTo(other.nombre, target));
    return layers;
}

bool TMapa::Gravate_HMAP(const TStringNomFitx& target, DString& error, TMonitorProc* monitor) {
    if (!subMaps || subMaps->maps.Numero() < 2)
        // "This is not a multi-layer map. Cannot be saved as hmap"
        return Fail(error, PtrIdiomaDef->DudazUZI[24251]);
    // Where not all lies below the map's own file, or it has none yet, names count from the layers' common
    // folder.
    std::vector<TStringNomFitx> entries;
    TStringNomFitx base, common = FolderOfAll(*subMaps);
    common << kHyperMapMainFile;
    DString firstError;
    // Each base is tried in turn until every file can be named from it. A failed attempt leaves
    // part of its list and a reason behind, hence the clearing at the start of each round.
    for (const TStringNomFitx& candidate : {nombre, common, target}) {
        entries.clear();
        error = "";
        if (!candidate.Path_Absoluto()) continue;
        if (ListEntries(*this, base = candidate, entries, error)) break;
        // If no base works, the reason for the first one tried is reported.
        if (!firstError.strlen()) firstError = error;
    }
    if (error.strlen()) return Fail(error, firstError);

    TArchivoMultipleWrite archive;
    if (!archive.Create(target, error)) return false;
    TMonitorProc::Start(monitor, int(entries.size()));
    for (TStringNomFitx& entry : entries) {
        TStringNomFitx file = entry;
        // Turns the name within the archive back into the path on disk, from the same base that
        // ListEntries used. `entry` itself stays relative as the stored name.
        file.Set_Path_del_Fitx(base);
        TMonitorProcHijo copying(monitor, 1);
        if (!archive.AddFile(file, entry, error, &copying)) return false;
    }

    // These texts are made from the maps in memory. The main file's names count from `base` too,
    // so they agree with the entries, and the archive is closed only if all went in.
    if (!AddCalibrations(*subMaps, base, archive, error) ||
        !AddText(archive, kHyperMapMainFile, *this, base, error) || !archive.CloseCreate(&error))
        return false;
    TeGuarde();
    return true;
}
