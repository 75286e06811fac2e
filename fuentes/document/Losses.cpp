/*
 * Works out what an element would lose if it were written to a given file, and which save dialog
 * suits it. LossesOf goes through LossesByKind, which hands each kind to its own function; for
 * sets and multiple selections LossesOfMembers calls LossesOf again for each member and merges the
 * answers. These are names separated by commas, and an empty text means that no loss is known.
 * ArchiveShownBy looks for a KMZ whose entries are still quoted in an element's texts.
 */
#include "document/Losses.h"

#include <algorithm>
#include <ranges>
#include <set>
#include <string>
#include <vector>

#include "elements/EachOf.h"
#include "elements/filetypes/Losses.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/archives/Zip.h"
#include "files/folders/SafePaths.h"
#include "files/io/FileStamps.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/TrackContent.h"
#include "formats/gpx/XmlSink.h"
#include "maps/element/TMapa.h"
#include "maps/mapfiles/MapLosses.h"
#include "tracks/TVolGPS.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "waypoints/TBalizas.h"
#include "waypoints/files/WaypointLines.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Of all that an element holds, each thing once.
DString LossesOfMembers(TElementoGPS& set, const TStringNomFitx& file, const char* options) {
    // A vector and not a set, so that the names stay in the order in which they were found.
    std::vector<std::string> lost;
    const auto add = [&](const DString& names) {
        // An answer is itself a list, so it is split before it is compared: "maps, routes"
        // followed by "routes, attached files" gives "maps, routes, attached files".
        for (const auto part : std::views::split(names.View(), std::string_view(", ")))
            if (const std::string name(part.begin(), part.end());
                !name.empty() && std::ranges::find(lost, name) == lost.end())
                lost.push_back(name);
    };
    const bool severalFiles = set.Tipo() == OBJ_Multiple;  // each under its own name
    VectorP<TElementoGPS> members(10, 10, false);
    set.ObtenHijos_Adv(members, nullptr);
    for (TElementoGPS& member : members) {
        TStringNomFitx itsOwn = file;
        // Each member is judged against a file of its own name, in the same folder and format. One
        // without a name is judged against `file` itself.
        if (const DString base = member.nombre.nom_fitx_sinext(); severalFiles && base.strlen())
            itsOwn.Set_nom_fitx_sinext(base);
        add(LossesOf(member, itsOwn, options));
        // In one common file a map is missing as a whole, whatever LossesOf has said about its
        // parts.
        if (member.Tipo() == OBJ_Map && !severalFiles) add(PtrIdiomaDef->DudazUZI[20228]);  // "maps"
        // What follows concerns only routes that share one file which isn't GPX.
        if (member.Tipo() != OBJ_Route || severalFiles || file.es_extension("GPX")) continue;
        add(PtrIdiomaDef->DudazUZI[20241]);  // "routes", which KML has as places and a line
        VectorS<TStringNomFitx> own, attached;
        member.Lista_Todos_Archivos(own, attached);
        if (attached.Numero()) add(PtrIdiomaDef->DudazUZI[20220]);  // "attached files"
    }
    // "parts of the file that this program doesn't read"
    if (set.Tipo() == OBJ_ElementSet && !file.es_extension("GPX") && file == set.nombre && !IsOurExport(file))
        add(PtrIdiomaDef->DudazUZI[20223]);
    DString all;
    for (const std::string& name : lost) {
        all.AddCommaSical(", ");
        all << name.c_str();
    }
    return all;
}

// `<img src="images/my%20hut.jpg">`
bool QuotesOneOf(const std::set<std::string_view>& names, DString text) {
    // Either kind of quote may enclose an address, so one kind is turned into the other and a
    // single split finds both. `text` is a copy, and the caller's stays as it was. The example
    // above gives three pieces, the middle one being the address; the others are tried too and
    // just match no entry.
    text.Sustituye("'", "\"");
    for (const auto part : std::views::split(text.View(), '"')) {
        const std::string address = std::string(kFileScheme) + std::string(part.begin(), part.end());
        if (names.contains(PathOf(address.c_str()).View())) return true;
    }
    return false;
}

// Only such a one can be named by a MAP file, which is for other programs. A tiled set has no file of its
// own.
bool IsPictureOfOthers(const TStringNomFitx& image) {
    return std::ranges::any_of(std::initializer_list{"PNG", "JPG", "TIF", "BMP", "GIF"},
                               [&](const char* extension) { return image.es_extension(extension); });
}

}  // namespace

ETipoArchivo DialogForSaving(TElementoGPS& e) {
    // The cast gives null for an OBJ_Map that isn't a TMapa, which then gets the general answer
    // like the other kinds.
    const auto* const map = e.Tipo() == OBJ_Map ? dynamic_cast<const TMapa*>(&e) : nullptr;
    if (!map) return TElemsIO::Tipo_Archivo_Elemento(e);
    if (map->subMaps) return TA_HyperMaps;
    if (map->vectorMap) return map->vectorMap->EsFast() ? TA_CalibracionIMP : TA_MapasVectoriales;
    if (map->ModoChartRemoto() != REMOTE_None) return TA_CalibracionIMP;
    DString name, parameters, ignored;
    // Guarda_Ozi is called for its answer alone; the three texts are dropped.
    return IsPictureOfOthers(map->imageFile) && map->projection.Guarda_Ozi(name, parameters, ignored)
               ? TA_Mapas
               : TA_MapasConvertir;
}

static DString LossesByKind(TElementoGPS& e, const TStringNomFitx& file, const char* options) {
    switch (e.Tipo()) {
        case OBJ_Track:
            return LostInTrackFile(static_cast<TVolGPS&>(e), file);
        case OBJ_WaypointFile:
            return LostInWaypointFile(static_cast<TBalizas&>(e), file);
        case OBJ_Route: {
            const DString magellan = DString("/subtipo=") << int(ST_RTE_Magellan);
            // strstr answers a position here, so 0 counts as found.
            return LostInRouteFile(static_cast<TRuta&>(e), file, DString(options).strstr(magellan) >= 0);
        }
        case OBJ_Map:
            return LostInMapFile(static_cast<TMapa&>(e), file);
        case OBJ_ElementSet:
        case OBJ_Multiple:
            return LossesOfMembers(e, file, options);
        default:
            return {};
    }
}

DString LossesOf(TElementoGPS& e, const TStringNomFitx& file, const char* options) {
    DString lost = LossesByKind(e, file, options);
    const char* const unread = PtrIdiomaDef->DudazUZI[20223];  // "parts of the file that this program..."
    // Only writing over the element's own file can drop what was left unread in it.
    // LossesOfMembers may have named this already, hence the search before it is added.
    if (file == e.nombre && FileStamps::HasUnread(file) && lost.strstr(unread) < 0)
        lost.AddCommaSical(", "), lost << unread;
    return lost;
}

TStringNomFitx ArchiveShownBy(TElementoGPS& e) {
    for (TElementoGPS* one : OneByOne(e)) {
        const TElementoGPS* const file = one->GetPersistentElem();
        VectorS<DString> entries;
        // An archive that can't be listed is passed over like an element without a KMZ.
        if (!file || !file->nombre.es_extension("KMZ") || !GetListaZip(file->nombre, entries)) continue;
        // The views point into `entries`, which must stay unchanged as long as `names` is used.
        std::set<std::string_view> names;
        for (const DString& entry : entries) names.insert(entry.View());
        if (const auto* const track = dynamic_cast<const TVolGPS*>(one);
            track && QuotesOneOf(names, track->comentarios))
            return file->nombre;
        // Not an alternative to the test above: a track that is also a list has its waypoints
        // searched when its comments quote nothing.
        if (const auto* const list = dynamic_cast<const TBalizasBase*>(one))
            for (const TBaliza& waypoint : *list)
                if (QuotesOneOf(names, waypoint.GetSubString(TBaliza::Description))) return file->nombre;
    }
    return {};
}
