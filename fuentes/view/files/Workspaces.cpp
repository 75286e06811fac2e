// Saving and opening workspaces.
#include <algorithm>
#include <cerrno>
#include <climits>
#include <deque>
#include <filesystem>
#include <map>
#include <ranges>
#include <set>
#include <sstream>

#include "canvas/IDC_VarnoGPS.h"
#include "charts/photos/TFotos.h"
#include "document/FileNameIndex.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/TPerfil.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecRutas.h"
#include "document/collections/TVecVuelos.h"
#include "elements/filetypes/LinksBeside.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/GuidanceMark.h"
#include "settings/TConfig.h"
#include "tracks/BoxTree.h"
#include "tracks/TVolGPS.h"
#include "tracks/TrackCache.h"
#include "vectormaps/TMapaVectorial.h"
#include "view/CameraFollow.h"
#include "view/FittedView.h"
#include "view/NorthUp.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/ViewAnimator.h"
#include "view/WindowCallbacks.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/files/Backdrops.h"
#include "view/files/Saving.h"
#include "view/terrain/SceneCommands.h"
#include "view/tools/Removals.h"
#include "waypoints/TBalizas.h"

namespace {

// Turns what is open into a workspace, a list of files with their looks and the view, and back
// again. Saving goes through List for each kind of file but maps, which OpenMaps gathers; then
// come the display order and the files that AbsentFiles noted at opening. Opening completes the
// names, opens sets before the rest, applies the looks, then settles order, main map, projection
// and finally the view, each step needing those before it. The automatic workspace is moved aside
// while it is tried, so that a start that fails finds it a step further on.
constexpr int kWarningNotRead = 26004, kWarningNotSaved = 33004;

// Such names bypass TPerfil both ways: Guarda_Perfil writes waypoints, routes and tracks through
// the GPX code, and Abrir_Perfil opens the file like any other, without view, looks or order.
bool IsExchangeFile(const TStringNomFitx& name) {
    return name.es_extension("gpx") || name.es_extension("kmz") || name.es_extension("kml");
}

TStringNomFitx AutomaticName() {
    TStringNomFitx name("default.cjt");
    name.Set_Path_AppData();
    return name;
}

// Where it lies: in its place, while it is opened, and when that failed or is tried for the last time.
std::array<TStringNomFitx, 3> PlacesOfAutomatic() {
    // The index counts the tries: OpenAutomaticWorkspace looks for the first name that exists and
    // moves the file on to a later one.
    std::array places = {AutomaticName(), AutomaticName(), AutomaticName()};
    places[1].Cambia_Ext("cjtold");
    places[2].Cambia_Ext("cjtold_Err");
    return places;
}

// Held by a copy of the program until it is clear that what it opens doesn't crash it.
std::unique_ptr<FolderLock> TryToStart(bool& othersDo) {
    TStringNomFitx folder("starting");
    folder.Set_Path_AppData();
    TFitxUtils::Crea_Carpeta(folder);
    auto lock = FolderLock::TryLock(folder);
    // Only a lock held elsewhere counts as another start. If the folder can't be made or locked
    // for some other reason, this start goes on as if it were alone. errno must be read before
    // another call can change it.
    othersDo = !lock && errno == EWOULDBLOCK;
    return lock;
}

using NamedMembers = std::vector<std::pair<std::string, TElementoGPS*>>;

// Members are counted kind by kind, because saving a set sorts them so.
void NameMembers(TElementoGPS& e, std::map<std::string, int>& counts, NamedMembers& named) {
    static const std::map<TTipoObjetoGPS, std::string> kKinds = {
        {OBJ_Track, "trk"}, {OBJ_Route, "rte"}, {OBJ_WaypointFile, "wpt"}, {OBJ_Map, "map"}};
    auto* set = dynamic_cast<TConjuntoElemsGPS*>(&e);
    for (int i = 0; set && i < set->Numero(); i++) {
        TElementoGPS* member = set->ElemN(i);
        const std::string kind = kKinds.contains(member->Tipo()) ? kKinds.at(member->Tipo()) : "cjt";
        // A member is named before its own members, and the counts run on through nested sets. A
        // set with a track, a set holding one track, and another track gives trk1, cjt1, trk2,
        // trk3.
        named.emplace_back(kind + std::to_string(++counts[kind]), member);
        NameMembers(*member, counts, named);
    }
}

// Photos go by their path below the folder, as "Alps/a.jpg", not by a count, so that a photo added
// or removed on disk doesn't shift the names of the others.
void NamePhotos(TFotos& folder, const std::string& path, NamedMembers& named) {
    for (int i = 0; i < folder.Numero(); i++) {
        TElementoGPS* const member = folder.ElemN(i);
        const std::string name = path + member->nombre.nom_fitx_ext().c_str();
        named.emplace_back(name, member);
        if (auto* below = dynamic_cast<TFotos*>(member)) NamePhotos(*below, name + "/", named);
    }
}

// Saving and opening both take their names from here, so a change in the naming would detach the
// looks in workspaces already written. The element itself isn't among its members.
NamedMembers MembersOf(TElementoGPS& e) {
    std::map<std::string, int> counts;
    NamedMembers named;
    NameMembers(e, counts, named);
    if (auto* folder = dynamic_cast<TFotos*>(&e)) NamePhotos(*folder, "", named);
    return named;
}

// The waypoints of a list, which may come back in another order: "@42.60142 1.54820 Nest". `within` names the
// list in its set.
void NoteHiddenWaypoints(TElementoGPS& e, const std::string& within, std::vector<std::string>& hidden) {
    const auto* const list = dynamic_cast<TBalizas*>(&e);
    for (int i = 0; list && i < list->Numero(); i++)
        if (const TBaliza& waypoint = (*list)[i]; !waypoint.bits.visible)
            hidden.push_back(within + DString()
                                          .Dsprintf("@%.5f %.5f %s", waypoint.Coord.Lat(),
                                                    waypoint.Coord.Lon(), waypoint.nombre.c_str())
                                          .c_str());
}

void HideWaypoints(TElementoGPS& e, const std::string& within, const std::vector<std::string>& hidden) {
    constexpr double kSamePlace = 2e-5;  // degrees: files round
    auto* const list = dynamic_cast<TBalizas*>(&e);
    // The keys are views into the strings of `hidden`, which must outlive this map. It is a
    // multimap because several waypoints may share a name.
    std::multimap<std::string_view, std::pair<double, double>> places;
    for (const std::string& note : hidden) {
        double lat = 0, lon = 0;
        int name = 0;
        // The "@" belongs to the prefix, so that "wpt1" doesn't take the notes of "wpt12". %n
        // doesn't count in the result, hence 2. In "@42.60142 1.54820 Nest" it gives 17; one more
        // for the blank, and the name starts at 18.
        if (list && note.starts_with(within + "@") &&
            std::sscanf(note.c_str() + within.size(), "@%lf %lf%n", &lat, &lon, &name) == 2)
            places.emplace(std::string_view(note).substr(within.size() + size_t(name) + 1),
                           std::pair(lat, lon));
    }
    // Places are filled only when there is a list, so this test also guards the pointer.
    for (int i = 0; !places.empty() && i < list->Numero(); i++) {
        TBaliza& waypoint = (*list)[i];
        const auto [first, last] = places.equal_range(waypoint.nombre.View());
        // Name and place must both match. Five decimals alone can be off by 0.5e-5 degrees:
        // 42.601424 is noted as 42.60142, which is 0.4e-5 away and well within the limit.
        if (std::any_of(first, last, [&](const auto& known) {
                return std::abs(known.second.first - waypoint.Coord.Lat()) < kSamePlace &&
                       std::abs(known.second.second - waypoint.Coord.Lon()) < kSamePlace;
            }))
            waypoint.bits.visible = false;
    }
}

// Those whose files a workspace lists, as TPerfil::Lists().
std::array<TElementoGPS*, TPerfil::kLists> Collections(TDatos_VarnoGPS& document) {
    // Guarda_Perfil and Abrir_Perfil pair these by index with `hidden`, so another order here
    // would hide the wrong kind. Both pass over a null entry.
    return {&document.Mapas(),
            document.Collection(OBJ_ElevationModelSet),
            &document.Tracks(),
            &document.Balizas(),
            &document.Rutas(),
            &document.ElementSets(),
            document.Collection(OBJ_PhotoSet)};
}

std::vector<TDatosTramoTrack*> SectionsOf(const TVolGPS& track) {
    std::vector<TDatosTramoTrack*> sections;
    // The search starts at point 0 and goes on behind each find until FindPoint gives a negative
    // index. The pointers stay the track's own.
    for (int i = -1; (i = FindPoint(track, TrackBox::kSectionStart, i + 1, INT_MAX)) >= 0;)
        sections.push_back(track.puntos[i].DatosTramo());
    return sections;
}

// The track's own, then those of its sections; "-" for one that has the track's.
DString ColoursOf(const TVolGPS& track) {
    DString all, colour;
    track.color.EncodeToString(all);
    for (const TDatosTramoTrack* section : SectionsOf(track)) {
        section->Color.EncodeToString(colour);
        // The "-" holds the section's position, so that colours can be matched by index.
        // SetColours splits at blanks, so an encoded colour must not contain any.
        all << " " << (section->Color == kNoColour ? "-" : colour.c_str());
    }
    return all;
}

// Sections that the file has no longer, or now has more of, keep the colours that they were read with.
void SetColours(TVolGPS& track, const DString& all) {
    std::istringstream words(all.c_str());
    std::string own;
    // An entry without colours leaves the track as it was read.
    if (!(words >> own)) return;
    track.color.DecodeFromString(own.c_str());
    const std::vector<std::string> colours(std::istream_iterator<std::string>(words), {});
    if (colours.empty()) return;
    const std::vector<TDatosTramoTrack*> sections = SectionsOf(track);
    // The sizes are compared in the loop's condition: if they differ, no section is touched,
    // though the track's own colour is set already. With two sections, "c0 - c2" clears the first
    // and gives the second c2.
    for (size_t i = 0; colours.size() == sections.size() && i < sections.size(); i++) {
        // Cleared first, because the file may have given the section a colour that "-" has to take
        // away.
        sections[i]->Color = kNoColour;
        if (colours[i] != "-") sections[i]->Color.DecodeFromString(colours[i].c_str());
    }
}

// It stays listed while its disk is gone. The file of new waypoints has none before the first of them.
bool HasHadFile(const TElementoGPS& e) {
    // It takes both flags to tell that an element was never written: a new one without changes
    // counts as having a file.
    return !(e.bits.nuevo && e.bits.modificado) && !(e.Tipo() == OBJ_WaypointFile && !e.Numero());
}

// Members of sets come back with their set. `recorded`: also the track that is being recorded.
void List(TElementoGPS* collection, TPerfil::Files& list, bool recorded = false) {
    for (int i = 0; collection && i < collection->Numero(); i++) {
        TElementoGPS* e = collection->ElemN(i);
        // An element whose parent is something other than this collection is left to the entry of
        // its set; listed here too, it would be opened twice.
        if (!e || (e->padre && e->padre != collection)) continue;
        const auto* track = dynamic_cast<TVolGPS*>(e);
        if (track && ((track->en_vivo && !recorded) || track->Vuelo_De_Libro())) continue;
        list.push_back({.name = e->nombre, .visible = bool(e->bits.visible), .absent = HasHadFile(*e)});
        if (track) list.back().colour = ColoursOf(*track);
        for (const auto& [name, member] : MembersOf(*e)) {
            // Whole members and single waypoints share this list. "wpt1" hides the member,
            // "wpt1@..." one waypoint in it.
            if (!member->bits.visible) list.back().hiddenMembers.push_back(name);
            NoteHiddenWaypoints(*member, name, list.back().hiddenMembers);
            if (const auto* part = dynamic_cast<TVolGPS*>(member))
                list.back().memberColours[name] = ColoursOf(*part);
        }
        NoteHiddenWaypoints(*e, "", list.back().hiddenMembers);
        if (const auto* folder = dynamic_cast<TFotos*>(e)) list.back().removedMembers = folder->Removed();
        // The active element changes places with the first entry, and the one that was first takes
        // its position: A, B, then C as the active one gives C, B, A, and a later D is appended
        // behind them.
        if (!collection->IsActiveElem(*e)) continue;
        list.back().main = true;
        std::swap(list.front(), list.back());
    }
}

DString FilterOf(const TMapa& map) {
    const auto* const vectors = dynamic_cast<const TMapaVectorial*>(map.vectorMap.get());
    // Maps without vector data give an empty filter, which ActuElemsVisiblePerfil takes as none to
    // set.
    return vectors ? vectors->filter : DString();
}

// Gives the entries their whole names.
void Complete(TPerfil::Files& list, const char* folder) {
    for (TFitxPerfil& entry : list) {
        // Macros go first, since one may stand for a whole path. Later steps look for elements by
        // these names, so they have to be complete before anything is opened.
        Config->Decodifica_MacrosVarnoGPS(entry.name);
        if (!entry.name.Path_Absoluto()) entry.name = TStringNomFitx(folder) << entry.name;
    }
}

// Devices and pipes, which may never end, open only where the user names them.
bool IsThere(const TFitxPerfil& entry) {
    using std::filesystem::file_type;
    std::error_code ignored;
    // status() follows links, so a link to a device is refused as well. With the error code it
    // doesn't throw, and a missing file goes on to the tests below.
    const file_type kind = std::filesystem::status(entry.name.c_str(), ignored).type();
    if (kind == file_type::character || kind == file_type::fifo || kind == file_type::socket) return false;
    return TFitxUtils::Verifica_Existencia_Archivo(entry.name) ||
           TFitxUtils::Verifica_Existencia_Carpeta(entry.name);
}

void ActuElemsVisiblePerfil(TDatos_VarnoGPS& document, const TPerfil::Files& list) {
    for (const TFitxPerfil& entry : list) {
        // An entry that asks for nothing special is passed over without a search. A field that is
        // newly applied below must be tested here too, or it would be ignored on entries that are
        // otherwise plain.
        if (entry.visible && entry.transparency == -1 && entry.hiddenMembers.empty() &&
            entry.removedMembers.empty() && !entry.colour.strlen() && entry.memberColours.empty() &&
            !entry.filter.strlen())
            continue;
        TElementoGPS* e = document.Busca_Elemento_GPS_nom(entry.name);
        if (!e) e = document.Mapas().Busca_Mapa(entry.name);  // within a set
        if (!e) continue;
        if (e->bits.visible != entry.visible) e->Modifica_Visible(entry.visible);
        if (auto* folder = dynamic_cast<TFotos*>(e)) folder->Remove(entry.removedMembers);
        HideWaypoints(*e, "", entry.hiddenMembers);
        const std::set hidden(entry.hiddenMembers.begin(), entry.hiddenMembers.end());
        for (const auto& [name, member] : MembersOf(*e)) {
            // Members are only ever hidden here, not shown: one that isn't listed keeps the state
            // in which it was read.
            if (hidden.contains(name)) member->Modifica_Visible(false);
            HideWaypoints(*member, name, entry.hiddenMembers);
            const auto colour = entry.memberColours.find(name);
            if (auto* track = dynamic_cast<TVolGPS*>(member); track && colour != entry.memberColours.end())
                SetColours(*track, colour->second);
        }
        if (auto* track = dynamic_cast<TVolGPS*>(e)) SetColours(*track, entry.colour);
        auto* const map = dynamic_cast<TMapa*>(e);
        if (map && entry.transparency >= 0) {
            // A value above the highest mode in the file is brought down to it; negative ones mean
            // that none was given and don't get here.
            map->opacity = std::min(entry.transparency, int(TMapa::kMultiply));
            map->RecalcTransparente();
        }
        if (auto* vectors = map ? dynamic_cast<TMapaVectorial*>(map->vectorMap.get()) : nullptr;
            vectors && entry.filter.strlen())
            vectors->SetQuery_DBF(entry.filter, nullptr);
    }
}

// Also between the maps and the elevation models, which have a list each, and the backdrops.
void NotePlaces(const TCjtoCharts& maps, TPerfil& workspace) {
    for (TPerfil::Files* list : {&workspace.maps, &workspace.elevations})
        for (TFitxPerfil& entry : *list) {
            // The place is the index among all maps together: with A, an elevation model and B in
            // this order, they get 0, 1 and 2, though the model is in the other list. An entry
            // without an open map keeps the place it had.
            const auto& order = maps.DisplayOrder();
            const auto named = [&](const TMapa* map) { return map->nombre == entry.name; };
            const auto found = std::ranges::find_if(order, named);
            if (found != order.end()) entry.place = int(found - order.begin());
        }
}

// Other maps stay where they are.
void TakePlaces(TCjtoCharts& maps, const TPerfil& workspace) {
    std::vector<TMapa*> order = maps.DisplayOrder();
    std::map<int, TMapa*> placed;
    // Pointers to the slots in `order` that listed maps hold now; `order` must not grow while they
    // are in use. A slot is added only when its place was new to `placed`, which keeps both
    // equally long.
    std::vector<TMapa**> places;
    for (TMapa*& map : order)
        for (const TPerfil::Files* list : {&workspace.maps, &workspace.elevations})
            for (const TFitxPerfil& entry : *list)
                if (entry.place >= 0 && map->nombre == entry.name && placed.emplace(entry.place, map).second)
                    places.push_back(&map);
    // `placed` is sorted by place, so the slots are filled from front to back. If X, B, A lie
    // there, X isn't listed, A has place 0 and B place 1, slots 1 and 2 are refilled and give X,
    // A, B.
    for (size_t next = 0; const auto& [place, map] : placed) *places[next++] = map;
    // Each call puts a map before all others, so going from back to front leaves the first one in
    // front.
    for (TMapa* map : order | std::views::reverse) maps.Pon_Delante(map);
}

}  // namespace

// ---- Files that aren't there

void AbsentFiles::Note(TPerfil workspace) {
    for (size_t list = 0; list < workspace.Lists().size(); list++)
        for (size_t position = 0; TFitxPerfil & file : *workspace.Lists()[list]) {
            // `absent` is set afresh from the disk, whatever the workspace said. A file that is
            // there but is named in failed_ is noted too, with `absent` false.
            file.absent = !IsThere(file);
            if (file.absent || failed_.contains(file.name.c_str()))
                entries_.push_back({list, position, file});
            position++;
        }
    // Failures count for one opening only; the next must not note files for them.
    failed_.clear();
}

void AbsentFiles::Forget(const TStringNomFitx& name) {
    std::erase_if(entries_, [&](const Entry& entry) { return entry.file.name == name; });
}

// Entries of one opening are in the order of their positions, so each insertion makes the next
// position right. Of A, B, C, D only A and D are open: B goes in at 1, then C at 2, and the old
// order is back. If the list is shorter than the position, the entry goes to its end.
void AbsentFiles::AddTo(TPerfil& workspace) const {
    for (const Entry& entry : entries_) {
        TPerfil::Files& list = *workspace.Lists()[entry.list];
        const auto same = [&](const TFitxPerfil& file) { return file.name.View() == entry.file.name.View(); };
        if (std::ranges::none_of(list, same))
            list.insert(list.begin() + ptrdiff_t(std::min(entry.position, list.size())), entry.file);
    }
}

// ---- The view

// What the view would show if it hadn't been turned.
static bool RectWithNorthUp(IDC_VarnoGPS& idc, TRectCoord& area) {
    const TRectIG client = idc.GetClientRect();
    const TPointIG centre = client.Centro();
    const double sine = std::sin(idc.Rumbo()), cosine = std::cos(idc.Rumbo());
    area.Vacia();
    for (const int x : {client.left - centre.x, client.right - centre.x})
        for (const int y : {client.top - centre.y, client.bottom - centre.y}) {
            TPuntoCoord place;
            // Each corner is turned about the centre to the pixel where the place it would show
            // with north up lies now. At a heading of 90 degrees the corner (400, 300) from the
            // centre becomes (-300, 400). A corner without a place on the map ends the attempt.
            const vector2D turned(x * cosine - y * sine, y * cosine + x * sine);
            if (!idc.cvar_inv(TPointIG(turned + centre.vec2D()), place)) return false;
            area.Incrementa(place);
        }
    return area.filled;
}

bool TVisor_VarnoGPS::Guarda_Vista_Perfil(TPerfil& workspace) {
    // Without a rectangle on screen the workspace is marked as having no view, and the other
    // fields are left alone.
    if (!(workspace.viewValid = Obten_Rect_Pantalla(workspace.viewRect))) return false;
    workspace.mode3D = idc.modo;
    workspace.eye = idc.GetCoordEye();
    workspace.centre = idc.GetCoordCenter();
    const bool turned = Tool<CameraFollow>().HasTurned();
    workspace.heading = turned ? 0 : Tool<ViewAnimator>().FinalHeading();
    workspace.tilt = float(idc.AnguloX());
    // If the rectangle can't be worked out, the one taken from the turned screen stays.
    if (TRectCoord area; turned && idc.modo == MODE_Flat && RectWithNorthUp(idc, area))
        workspace.viewRect = area;
    return true;
}

bool TVisor_VarnoGPS::Set_Vista_Perfil(const TPerfil& workspace) {
    // The caller then shows everything instead.
    if (!workspace.viewValid || !idc.Proyeccion()) return false;
    Tool<NorthUp>().GoTo(workspace.viewRect);
    // The scene is asked only when 3D is wanted; where it isn't possible, the mode drops to
    // tilted. Lower modes pass through std::min unchanged.
    const int steepest = workspace.mode3D < MODE_3D || Tool<Scene3D>().isPossible() ? MODE_3D : MODE_Tilted;
    // The values are copied, so that the function doesn't depend on the workspace still being
    // there when Fit calls it.
    const auto look = [this, rect = workspace.viewRect, mode = std::min(workspace.mode3D, steepest),
                       eye = workspace.eye, centre = workspace.centre, heading = workspace.heading,
                       tilt = workspace.tilt] {
        if (!eye.Rellenado() || !centre.Rellenado()) return idc.Set_Rect_Vista(rect, false);
        idc.SetCenterPixel(idc.GetClientRect().Centro());
        idc.Set_Vista_3D(mode, eye, centre, heading, tilt);
        // It is as high as before, also in a projection that is scaled otherwise. In a narrower view its
        // sides would be missing. Of a continent no sides are known.
        constexpr double kAboutAsLarge = 0.97, kContinent = 1e6;  // metres
        if (mode != MODE_Flat || rect.Ancho() >= kContinent) return;
        const auto scaleBy = [&](double share) {
            idc.Posiciona_Centro_y_Escala(centre, float(idc.Escala() * share));
        };
        TRectCoord seen;
        // Small differences are let be. If 10 km are seen where 8 were saved, the share is 1.25,
        // above 1/0.97 or about 1.03, and the scale is multiplied by 1.25. At another heading the
        // heights can't be compared like this.
        if (heading == 0 && Obten_Rect_Pantalla(seen) && rect.Alto() > 0)
            if (const double share = seen.Alto() / rect.Alto();
                share < kAboutAsLarge || share > 1 / kAboutAsLarge)
                scaleBy(share);
        // Measured again, as the height may just have changed the scale. This step only makes the
        // scale smaller: 6 km seen of 12 saved halve it, while a view wider than before is kept.
        if (Obten_Rect_Pantalla(seen))
            if (const double share = seen.Ancho() / rect.Ancho(); share < kAboutAsLarge) scaleBy(share);
    };
    Tool<FittedView>().Fit(idc, look);
    Config->Vistas.Preferred_3Dmode = idc.modo;
    Invalidate(nullptr);
    Actu_Checks_Global();
    return true;
}

// ---- Saving

TPerfil OpenMaps(TVisor_VarnoGPS& view) {
    TPerfil workspace;
    view.Guarda_Vista_Perfil(workspace);
    const TMapa* const main = view.Tool<NorthUp>().MainMap();
    // Written from back to front: opening puts each listed map before the others, so the last
    // entry ends up in front. Elevation models go to a list of their own.
    for (TMapa* map : view.Datos().Mapas().DisplayOrder() | std::views::reverse)
        if (!map->Es_Vacio() && !map->Es_Dem())
            workspace.maps.push_back({.name = map->nombre,
                                      .visible = bool(map->bits.visible),
                                      .transparency = map->opacity,
                                      .absent = HasHadFile(*map),
                                      .main = map == main,
                                      .filter = FilterOf(*map)});
    return workspace;
}

bool TVisor_VarnoGPS::Guarda_Perfil(const TStringNomFitx& name, DString& error) {
    TDatos_VarnoGPS& document = Datos();
    if (IsExchangeFile(name)) {
        Tool<Removals>().Finish();
        VectorP<TElementoGPS> all(10, 10, false);
        for (FileCollection* files : std::initializer_list<FileCollection*>{
                 &document.Balizas(), &document.Rutas(), &document.Tracks()})
            for (int i = 0; i < files->Numero(); i++) all.Anyade(files->ElemN(i));
        // They last until the file is written, as they are destroyed after the returned call. A
        // deque doesn't move its elements when it grows.
        std::deque<LinksBeside> links;
        for (TElementoGPS& element : all) links.emplace_back(element, name);
        return TGestorGPXvarno().Guarda(name, all, error, nullptr);
    }
    TPerfil workspace = OpenMaps(*this);
    const TMapa* const main = Tool<NorthUp>().MainMap();
    // should the program not end as usual, or the trip have been stopped only to close all for a while
    List(&document.Tracks(), workspace.tracks, name == AutomaticName() || name.View().ends_with(kOpenAgain));
    List(&document.Balizas(), workspace.waypoints);
    List(&document.Rutas(), workspace.routes);
    List(&document.ElementSets(), workspace.sets);
    // For sets the mark that List gave is replaced by whatever ActiveIn says about the active
    // waypoint file; opening hands it back through SetActiveIn.
    for (TFitxPerfil& entry : workspace.sets)
        if (TElementoGPS* const set = document.Busca_Elemento_GPS_nom(entry.name))
            entry.main = document.Balizas().ActiveIn(*set);
    List(document.Collection(OBJ_ElevationModelSet), workspace.elevations);
    for (TFitxPerfil& entry : workspace.elevations) entry.main = main && main->nombre == entry.name;
    NotePlaces(document.Mapas(), workspace);
    List(document.Collection(OBJ_PhotoSet), workspace.photos);
    const auto collections = Collections(document);
    for (size_t i = 0; i < collections.size(); i++)
        workspace.hidden[i] = collections[i] && !collections[i]->bits.visible;
    // After the marks and places are set, so that these entries are written with the ones they
    // were noted with; the loop over the elevation models would wipe theirs.
    Tool<AbsentFiles>().AddTo(workspace);
    return workspace.GravateComo(name, error);
}

// ---- Opening

bool TVisor_VarnoGPS::Abrir_Perfil(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                                   bool clearFirst) {
    if (IsExchangeFile(name)) return Abre_Archivo(name);
    TPerfil workspace;
    // The workspace is read before anything is cleared: one that can't be read leaves the open
    // data alone. If clearing doesn't succeed, nothing is opened.
    if (!workspace.Abre(name, error) || (clearFirst && !Clear_All_b(false))) return false;
    return Abrir_Perfil(workspace, monitor);
}

bool TVisor_VarnoGPS::Abrir_Perfil(const TPerfil& workspace, TMonitorProc*) {
    TDatos_VarnoGPS& document = Datos();
    TPerfil found = workspace;
    // The folder is where relative names of that list belong. The order differs from that of
    // TPerfil::Lists(), so these pairs must not be used by index with `hidden`.
    const std::pair<TPerfil::Files*, const char*> lists[] = {
        {&found.maps, Config->GetDirMapas()},     {&found.tracks, Config->GetDirVuelos()},
        {&found.waypoints, Config->GetDirWpts()}, {&found.elevations, Config->GetDirMapas()},
        {&found.routes, Config->GetDirRutas()},   {&found.sets, Config->GetDirRutas()},
        {&found.photos, Config->GetDirFotos()}};
    for (const auto& [list, folder] : lists) Complete(*list, folder);
    found.TakeNewEditions();
    const auto open = [&](const auto& isWanted) {
        VectorS<TStringNomFitx> names;
        for (const auto& [list, folder] : lists)
            for (const TFitxPerfil& entry : *list)
                if (isWanted(*list, entry) && IsThere(entry)) names.Anyade(entry.name);
        Abre_Archivos(names, nullptr, OPEN_KeepView, ETipoArchivo(-1), "/norecent /passive /noDatosModif");
    };
    // Sets bring maps of their own, which are listed for how they look: their pictures can't be opened alone.
    const auto isSet = [&](const TPerfil::Files& list, const TFitxPerfil&) { return &list == &found.sets; };
    if (!found.sets.empty()) open(isSet);
    // Maps that a set has just brought are left out, which works only because sets were opened
    // first.
    open([&](const TPerfil::Files& list, const TFitxPerfil& entry) {
        return !isSet(list, entry) && !(&list == &found.maps && document.Mapas().Busca_Mapa(entry.name));
    });
    // After the opening, so that files which failed can be noted along with missing ones.
    Tool<AbsentFiles>().Note(found);

    for (const TFitxPerfil& entry : found.maps)
        if (TMapa* map = document.Mapas().Busca_Mapa(entry.name)) document.Mapas().Pon_Delante(map);
    for (const auto& [list, folder] : lists) ActuElemsVisiblePerfil(document, *list);
    const auto collections = Collections(document);
    // A kind without entries keeps its state. `visible` equal to `hidden` means that the state is
    // the opposite of what was saved, so it is switched.
    for (size_t i = 0; i < collections.size(); i++)
        if (collections[i] && !found.Lists()[i]->empty() && collections[i]->bits.visible == found.hidden[i])
            collections[i]->Modifica_Visible(!found.hidden[i]);
    document.ShowUnlistedKinds();
    // Not simply the first one: an empty active file isn't listed.
    for (const TPerfil::Files* list : {&found.waypoints, &found.sets})
        for (const TFitxPerfil& entry : *list)
            if (TElementoGPS* const file = entry.main ? document.Busca_Elemento_GPS_nom(entry.name) : nullptr)
                document.Balizas().SetActiveIn(*file, entry.main);
    Tool<NorthUp>().Forget();  // while the files were opened, all of them were shown
    KeepBackdropsBehind(*this);
    // After the backdrops were sent back, so that saved places have the last word; maps without
    // one stay where that step left them.
    TakePlaces(document.Mapas(), found);
    for (const TPerfil::Files* list : {&found.maps, &found.elevations})
        for (const TFitxPerfil& entry : *list)
            for (TMapa* map : std::vector(document.Mapas().DisplayOrder()))
                if (entry.main && map->nombre == entry.name) document.Mapas().Set_Primario(map);
    // The view comes after this, since Set_Vista_Perfil gives up without a projection.
    Set_IDC_Projection();
    Modificado_Objetos(false, nullptr, DM_Opened);
    if (!Set_Vista_Perfil(workspace)) VerTodo(false, false);
    return true;
}

// ---- The world behind all

void KeepBackdropsBehind(TVisor_VarnoGPS& view, const TMapa* main) {
    TCjtoCharts& maps = view.Datos().Mapas();
    // The slash at the end keeps a neighbouring folder whose name merely begins alike from
    // counting as the program's.
    const std::string programData = ResolvedPath(TStringNomFitx::Ret_Path_Exe()) + "/";
    std::vector<TMapa*> order = maps.DisplayOrder();
    for (TMapa* map : order)
        map->backdrop = map->nombre.strlen() && ResolvedPath(map->nombre).starts_with(programData);
    // The user's, then web maps and elevation models as they lie, then the offline world.
    const auto depth = [](const TMapa* map) {
        return map->backdrop && !map->ModoChartRemoto() ? 2 : int(map->backdrop || map->Es_Dem());
    };
    // Maps before the first backdrop aren't moved, and without a backdrop nothing is. With A, a
    // web backdrop, an offline one and B, A stays and the rest becomes B, web, offline.
    const std::ranges::subrange moved(std::ranges::find(order, true, &TMapa::backdrop), order.end());
    std::ranges::stable_sort(moved, {}, depth);
    // Each goes behind all others in turn, so the last one ends up rearmost.
    for (TMapa* map : moved) maps.Pon_Detras(map);
    KeepBackdropsFromLeading(view, main);
}

void KeepBackdropsFromLeading(TVisor_VarnoGPS& view, const TMapa* main) {
    TCjtoCharts& maps = view.Datos().Mapas();
    TMapa* primary = nullptr;
    // Finds the frontmost map that is neither an elevation model nor a backdrop; failing that, the
    // frontmost backdrop. Once an ordinary map is found, later ones don't replace it.
    for (TMapa* map : maps.DisplayOrder())
        if (!map->Es_Dem() && (!primary || (primary->backdrop && !map->backdrop))) primary = map;
    // The pointer is only compared, not followed, so it may belong to a map that has been closed
    // meanwhile.
    if (main && std::ranges::count(maps.DisplayOrder(), main)) return;
    // A backdrop may only stand in for the main map, where that one lies far off.
    const bool isMain = maps.HayChart() && view.Tool<NorthUp>().MainMap() == maps.Primario();
    if (primary && isMain && maps.Primario() != primary && maps.Primario()->backdrop)
        maps.Set_Primario(primary);
}

// ---- The automatic workspace

void OpenFactoryWorkspace(TVisor_VarnoGPS& view) {
    // A missing file is passed over silently; only one that can't be opened gives a warning. What
    // is open stays open.
    TStringNomFitx name("default0.cjt");
    DString error;
    if (name.Set_Path_Exe() && TFitxUtils::Verifica_Existencia_Archivo(name) &&
        !view.Abrir_Perfil(name, error, nullptr, false))
        Warning_VarnoGPS(kWarningNotRead, error, 1);
}

void OpenAutomaticWorkspace(TVisor_VarnoGPS& view) {
    const auto places = PlacesOfAutomatic();
    const size_t last = places.size() - 1;
    const auto place =
        size_t(std::ranges::find_if(places, TFitxUtils::Verifica_Existencia_Archivo) - places.begin());
    bool othersStart = false;
    auto starting = TryToStart(othersStart);
    // An automatic workspace gets two tries: the first moves it to "cjtold", the second to
    // "cjtold_Err", and a third start alone finds it there and takes the factory one. A normal end
    // writes "default.cjt" again, which is found first.
    if (place > last || (place == last && !othersStart)) return OpenFactoryWorkspace(view);
    if (place > 0) TFitxUtils::Move_File(places[place], places[0]);
    TPerfil workspace;
    DString error;
    const bool read = workspace.Abre(places[0], error);
    // Each start takes it a step further, but for those beside one that is still under way.
    const size_t next = othersStart ? std::max<size_t>(place, 1) : place + 1;
    AutomaticSaving& saving = view.Tool<AutomaticSaving>();
    saving.aside = places[read ? next : last];
    // Moved before its files are opened, so that a crash during that leaves it at the further
    // step. One that can't be read goes straight to the last.
    TFitxUtils::Move_File(places[0], saving.aside);
    if (!read) return Warning_VarnoGPS(kWarningNotRead, error, 1);
    saving.starting = std::move(starting);
    if (workspace.logBook.name.strlen()) Config->Logbook.Logbook_Name = workspace.logBook.name;
    view.Abrir_Perfil(workspace, nullptr);
}

void OpenFileOfNewWaypoints(TVisor_VarnoGPS& view) {
    if (!Config->Balizas.Use_Active_WPT_File) return;
    view.Datos().Balizas().Abre_Baliza_Active();
    view.Modificado_Objetos(false, nullptr);
}

void PutBackAutomaticWorkspace(TVisor_VarnoGPS& view) {
    const TStringNomFitx name = AutomaticName(), &aside = view.Tool<AutomaticSaving>().aside;
    // It doesn't replace a workspace that has been written in the meantime. Without a name in
    // `aside` there is nothing to move.
    if (aside.strlen() && !TFitxUtils::Verifica_Existencia_Archivo(name)) TFitxUtils::Move_File(aside, name);
}

// What was opened or saved since the workspace was written.
static void AddOpenData(TDatos_VarnoGPS& document, TPerfil& workspace) {
    const std::pair<TElementoGPS*, TPerfil::Files*> lists[] = {{&document.Tracks(), &workspace.tracks},
                                                               {&document.Balizas(), &workspace.waypoints},
                                                               {&document.Rutas(), &workspace.routes},
                                                               {&document.ElementSets(), &workspace.sets}};
    for (const auto& [collection, list] : lists) {
        TPerfil::Files open;
        List(collection, open);
        for (TFitxPerfil& entry : open) {
            // The marks of the workspace that was closed for a while stand; files opened since are
            // added without any. Names it already has keep their old entry.
            entry.main = false;
            const auto same = [&](const TFitxPerfil& known) { return known.name == entry.name; };
            if (std::ranges::none_of(*list, same)) list->push_back(entry);
        }
    }
}

// Gives an empty string when the workspace was written or wasn't to be, otherwise the error, after
// a warning has been shown.
DString SaveAutomaticWorkspace(TVisor_VarnoGPS& view) {
    view.Datos().Balizas().KeepNameOfActive();
    // Should that copy's guidance be cut short, the next start needs what it has open.
    if (GuidanceMark::IsElsewhere()) return PutBackAutomaticWorkspace(view), DString();
    if (!Config->Windows.Cargar_Ultimos_Objetos) return {};
    view.Datos().Balizas().LeaveActiveFileToSet();
    DString error;
    TPerfil closed;
    const TStringNomFitx& closedForNow = view.Tool<AutomaticSaving>().closedForNow;
    // While everything is closed for a while, that workspace is saved in place of the nearly empty
    // one on screen. If it can't be read or written, the usual saving below takes over.
    if (closedForNow.strlen() && closed.Abre(closedForNow, error)) {
        for (TPerfil::Files* list : closed.Lists())
            for (TFitxPerfil& entry : *list) entry.absent = true;
        AddOpenData(view.Datos(), closed);
        if (closed.GravateComo(AutomaticName(), error)) return {};
    }
    if (view.Guarda_Perfil(AutomaticName(), error)) return {};
    Warning_VarnoGPS(kWarningNotSaved, error, 1);
    PutBackAutomaticWorkspace(view);  // better the last one than none
    return error;
}
