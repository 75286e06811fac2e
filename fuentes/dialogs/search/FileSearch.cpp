#include "dialogs/search/FileSearch.h"

#include <set>

#include "base/TMonitorProc.h"
#include "base/threads/Parallel.h"
#include "base/threads/TProcesosLentos.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "geocoding/TypedAddress.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "waypoints/TBalizas.h"

namespace {

// A file of several kinds of data may be any of them.
int KindsOf(const TItemElemRectRet& item) {
    switch (item.kind) {
        case OBJ_Track:
            return FIND_Tracks;
        case OBJ_Route:
            return FIND_Routes;
        case OBJ_WaypointFile:
            return FIND_WaypointFiles;
        case OBJ_Exchange:
            return FIND_Tracks | FIND_Routes | FIND_WaypointFiles;
        case OBJ_PhotoFolder:
            return FIND_Photos;
        case OBJ_Dem:
        case OBJ_ElevationModel:
            return FIND_ElevationModels;
        default:
            return item.remote ? FIND_WebMaps : FIND_Maps;
    }
}

// An address names its map by the bare file name.
TStringNomFitx FileOf(TDatos_VarnoGPS& document, const TGeoCode& address) {
    TStringNomFitx file = address.source;
    for (const TMapa* map : document.Mapas().DisplayOrder())
        if (map->nombre.nom_fitx_ext() == file.nom_fitx_ext()) return map->nombre;
    if (!file.Path_Absoluto() && !document.Mapas().mapIndex->Busca_Mapa_ConNombre(file)) return {};
    return file;
}

// The user's own, and those of the open maps. A search stops at the first map that answers.
std::set<DString> CountriesOf(TDatos_VarnoGPS& document) {
    std::set<DString> countries{Config->Mapa.DefaultCountry.d_str()};
    for (const TMapa& map : document.Mapas().OpenMaps())
        for (int i = 0; map.vectorMap && i < map.vectorMap->countries.Numero(); i++) {
            DString country = map.vectorMap->countries[i];
            country.ChangeCodepage(DString().GetCodepage());
            countries.insert(country);
        }
    return countries;
}

void FindAddresses(TDatos_VarnoGPS& document, TGeoCode query, SearchKinds sort,
                   std::vector<FoundItem>& found) {
    constexpr int kMostAddresses = 100;
    VectorP<TGeoCode> addresses(kMostAddresses, kMostAddresses);
    for (const DString& country : CountriesOf(document)) {
        DString nextLetters;
        query.country = country;
        document.Geocode_a_Coords(query, addresses, SEARCH_Positions, kMostAddresses, nextLetters);
    }
    std::set<std::tuple<DString, int, int>> known;  // several countries may have led to one place
    for (const TGeoCode& address : addresses) {
        if (address.IsMoreMarker() || found.size() >= FileSearch::kMostResults) continue;
        DString text;
        address.A_StrTot(text);
        const DString& named = address.poi_name.strlen() ? address.poi_name : text;
        if (!known.emplace(named, address.position.lon, address.position.lat).second) continue;
        FoundItem& item = found.emplace_back();
        item.file = FileOf(document, address);
        item.kind = OBJ_Address;
        item.sort = sort;
        item.name = text;
        if (address.position.Rellenado()) item.extent.Incrementa(address.position);
    }
}

// The first reading that leads anywhere counts. A street alone is sought in the town around the point.
void FindTypedAddress(TDatos_VarnoGPS& document, const FileSearch::Question& question,
                      std::vector<FoundItem>& found) {
    constexpr float kRoadsAround = 500;  // metres
    std::vector<TGeoCode> readings = ReadTypedAddress(question.name);
    TGeoCode here;
    if (question.point.Rellenado() &&
        document.Coords_a_Geocode(question.point, kRoadsAround, here, REVERSE_WithArea) && here.city.strlen())
        for (const TGeoCode& nearby : ReadTypedAddress(DString(question.name) << ", " << here.city))
            readings.push_back(nearby);
    const size_t before = found.size();
    for (const TGeoCode& reading : readings) {
        if (found.size() > before) return;
        FindAddresses(document, reading, FIND_Addresses, found);
    }
}

}  // namespace

std::vector<FoundItem> FileSearch::Run(TDatos_VarnoGPS& document, const Question& question) {
    const TIndiceMapas& index = *document.Mapas().mapIndex;
    const bool named = question.name.strlen() > 0;
    std::vector<FoundItem> found;
    for (const TItemElemRectRet& item :
         index.Busca_Lista_Objetos_En(question.point, question.name, named ? -1 : question.radius)) {
        const int kinds = KindsOf(item);
        if (kinds & question.kinds && TFitxUtils::Verifica_Existencia_Archivo(item.file))
            found.push_back({item, {}, SearchKinds(kinds & -kinds)});
    }
    if (!named) return found;

    if (question.kinds & FIND_Waypoints) {
        std::vector<TIndexElemRect> files;
        for (const TIndexElemRect* entry : index.Busca_Lista_Objetos_EnK(question.point, nullptr, -1))
            if (entry->kind == OBJ_WaypointFile || entry->kind == OBJ_Exchange) files.push_back(*entry);
        DString capitals = question.name, error;
        capitals.A_Mayusculas();
        std::function<void(TMonitorProc*)> job = [&](TMonitorProc* m) {
            FindWaypoints(files, capitals, found, m);
        };
        const auto func_Actu_Lista = [](void* data, DString&, TMonitorProc* monitor) {
            return (*static_cast<decltype(job)*>(data))(monitor), true;
        };
        Ejecuta_Proceso_Lento(func_Actu_Lista, &job, error, PtrIdiomaDef->DudazUZI[182],  // "Search"
                              PtrIdiomaDef->ProgramName());
    }
    if (question.kinds & FIND_Addresses) FindTypedAddress(document, question, found);
    if (question.kinds & FIND_Places) {
        TGeoCode query;
        query.poi_name = question.name;
        FindAddresses(document, query, FIND_Places, found);
    }
    return found;
}

void FileSearch::FindWaypoints(const std::vector<TIndexElemRect>& files, const DString& name,
                               std::vector<FoundItem>& found, TMonitorProc* monitor) {
    ReadChanged(files, monitor);
    DString capitals;
    for (const TIndexElemRect& entry : files) {
        const auto file = known_.find(entry.file.c_str());
        if (file == known_.end()) continue;
        for (const Waypoint& waypoint : file->second.waypoints) {
            if (found.size() >= kMostResults) return;
            (capitals = waypoint.text).A_Mayusculas();
            if (capitals.strstr(name) < 0) continue;
            FoundItem& item = found.emplace_back();
            item.file = entry.file;
            item.kind = OBJ_Waypoint;
            item.date = entry.date;
            item.sort = FIND_Waypoints;
            item.name = waypoint.text;
            item.extent.Incrementa(waypoint.position);
        }
    }
}

// On all cores. After a cancel some are still unknown.
void FileSearch::ReadChanged(const std::vector<TIndexElemRect>& files, TMonitorProc* monitor) {
    std::vector<std::pair<std::string, KnownFile>> changed;
    for (const TIndexElemRect& entry : files) {
        std::error_code gone;
        KnownFile now{std::filesystem::last_write_time(entry.file.c_str(), gone),
                      std::filesystem::file_size(entry.file.c_str(), gone),
                      {}};
        const auto before = known_.find(entry.file.c_str());
        if (!gone && before != known_.end() && before->second.changed == now.changed &&
            before->second.size == now.size)
            continue;
        if (before != known_.end()) known_.erase(before);
        if (!gone) changed.emplace_back(entry.file.c_str(), std::move(now));
    }
    std::vector<char> read(changed.size());
    ParallelFor(
        changed.size(),
        [&](size_t i) {
            auto& [name, file] = changed[i];
            if (monitor) monitor->Detail = TStringNomFitx(name.c_str()).nom_fitx_ext();
            file.waypoints = WaypointsOf(name.c_str());
            read[i] = true;
        },
        monitor);
    for (size_t i = 0; i < changed.size(); i++)
        if (read[i]) known_.insert(std::move(changed[i])), filesRead++;
}

std::vector<FileSearch::Waypoint> FileSearch::WaypointsOf(const TStringNomFitx& file) {
    const TElemsIO::Unattended askNothing;
    TBalizas read;
    DString error;
    if (!read.Lee(file, error, nullptr)) return {};
    std::vector<Waypoint> waypoints;
    waypoints.reserve(size_t(read.Numero()));
    for (const TBaliza& waypoint : read) {
        DString text = waypoint.nombre;
        if (const char* description = waypoint.GetSubString(TBaliza::Description); *description)
            text << "  " << description;
        waypoints.push_back({std::move(text), waypoint.Coord});
    }
    return waypoints;
}
