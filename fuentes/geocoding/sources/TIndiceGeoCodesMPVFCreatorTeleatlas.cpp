/*
 * Builds the area tree from the top down: the polygon maps run from country to district, so
 * parents are read before the areas beneath them. Further names and index areas follow, then
 * submunicipalities if they are wanted. Each step reads one source file through Source, which
 * calls a lambda for every row or shape. The lambda makes an AreaDescription and hangs it under a
 * parent, found by a path of codes or by an id. The steps share relations, which ties city centres
 * to area ids while the tree is being built.
 */
#include "geocoding/sources/TIndiceGeoCodesMPVFCreatorTeleatlas.h"

#include "base/TMonitorProc.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "geocoding/sources/SourceFiles.h"

using namespace addressindex;
using Creator = TIndiceGeoCodesMPVFCreatorTeleatlas;

namespace {

constexpr int kIndexAreaFeature = 9200, kContainment = 3, kSubmunicipalityClass = 10, kOrphansWarning = 28000;
constexpr int kProvinceLevel = 7;

// What a pass over a source file needs. It holds references to the folder and the monitor, so it
// must not outlive them; the callers use it as a temporary or a local.
struct Source {
    const TStringNomFitx& folder;
    int codepage;
    TMonitorProc& monitor;

    // visit(table, row)
    template <class Visit>
    void ForEachRow(const char* name, const char* step, Visit visit) const {
        SourceTable table;
        // A table that doesn't open ends the pass before the monitor is touched, so the caller
        // can't tell it from a table without rows.
        if (!table.Open(SourceFile(folder, name), codepage)) return;
        monitor.Process = step;
        monitor.Start(table.Count());
        for (int row = 0; row < table.Count(); row++, monitor.Incre()) visit(table, row);
        monitor.Process = "";
    }

    // visit(table, row, shape)
    template <class Visit>
    void ForEachShape(const char* name, const char* step, Visit visit) const {
        const TStringNomFitx file = SourceFile(folder, name);
        SourceShapes shapes;
        // Existence is tested first, so Open isn't tried on an absent file. The error text is
        // dropped: both cases simply give no visits.
        if (DString error;
            !TFitxUtils::Verifica_Existencia_Archivo(file) || !shapes.Open(file, codepage, monitor, error))
            return;
        monitor.Process = step;
        monitor.Start(shapes.Count());
        // The attributes are taken from row Row(i), not from row i, so visitors must use the row
        // they are given.
        for (int i = 0; i < shapes.Count(); i++, monitor.Incre())
            visit(shapes.table, shapes.Row(i), shapes.Shape(i));
        monitor.Process = "";
    }
};

AreaDescription NamedArea(SourceTable& table, int row, const char* idColumn, const char* languageColumn,
                          int level, const TPolilineaCoords& shape) {
    // The id column is read twice, as the number and as the text of the code; Anyade_Areas_Nivel
    // replaces that code afterwards. The name is trimmed here, before callers test it for
    // emptiness or compare it.
    AreaDescription area;
    area.id = table.Number(row, idColumn), area.code = table.Text(row, idColumn);
    area.name = table.Text(row, "NAME"), area.language = table.Text(row, languageColumn);
    area.name.Saca_EspaciosTabs_AntesDespues();
    area.level = level;
    area.SetOutline(shape);
    return area;
}

// Level 7 reads column ORDER07. A missing column gives an empty code instead of a failure, so a
// path built from these codes keeps its number of steps.
DString OrderCode(SourceTable& table, int row, int level) {
    const DString column = DString().Dsprintf("ORDER%02d", level);
    return table.Has(column) ? table.Text(row, column) : DString();
}

}  // namespace

bool Creator::CreateAdministrativeTree(TMonitorProc& monitor, TMapaVectorial*) {
    Anyade_Categoria_Area("Pais", CountryLevel);
    Anyade_Categoria_Area("Comunidad Autónoma", RegionLevel);
    Anyade_Categoria_Area("Provincia", kProvinceLevel);
    Anyade_Categoria_Area("Municipio", CityLevel);
    monitor.Detail = PtrIdiomaDef->Fendrilo[15];  // "Reading the areas"
    for (int level = CountryLevel; level <= DistrictLevel; level++) Anyade_Areas_Nivel(level, monitor);
    // Names refer to areas by ID, so each table of names comes after the areas it names: an.dbf
    // after the polygon levels, oanm.dbf after the index areas.
    AddAreasOtherNames("an.dbf", false, monitor);
    Anyade_Index_Areas(monitor);
    AddAreasOtherNames("oanm.dbf", true, monitor);
    if (useSubmunicipalities) Anyade_SM_como_A9(monitor);
    // The relations serve only while the tree is built; index areas and submunicipalities have
    // filled them.
    relations.clear();
    monitor.Detail = "";
    return true;
}

// The older indexes know no districts.
int Creator::StoredLevel(int level) const {
    // With an older version, level 9 is stored as CityLevel, and levels up to CityLevel stay as
    // they are. File names and ORDER columns go on using the level of the source.
    return version < WithAreaTree ? std::min<int>(level, CityLevel) : level;
}

// An unfilled mapRect sets no limit. The test needs area.rect, so the area must have its outline
// first.
bool Creator::OnTheMap(const AreaDescription& area) const {
    return !mapRect.filled || mapRect.Rect_Contacto(area.rect);
}

// Parents are found by a path of the codes of all levels above. At level 2, with ORDER00 "ESP" and
// ORDER01 "13", the path is "ESP\13\" and the area's own code comes from ORDER02. A country has an
// empty path.
void Creator::Anyade_Areas_Nivel(int level, TMonitorProc& monitor) {
    const auto add = [&](SourceTable& table, int row, const TPolilineaCoords& shape) {
        AreaDescription area = NamedArea(table, row, "ID", "NAMELC", StoredLevel(level), shape);
        // Only a country is dropped for want of a name; deeper areas stay in without one.
        if (!OnTheMap(area) || (level == CountryLevel && !area.name.strlen())) return;
        // This replaces the ID text from NamedArea, because the paths of the levels below are made
        // of ORDER codes.
        area.code = OrderCode(table, row, level);
        if (level >= CityLevel) area.relationId = table.Number(row, "CITYCENTER");
        DString parentPath;
        for (int above = CountryLevel; above < level; above++)
            parentPath << OrderCode(table, row, above) << '\\';
        Anyade_Area(area, parentPath);
    };
    Source{folder, sourceCodepage_, monitor}.ForEachShape(DString("a") << level << ".imp",
                                                          DString("Leyendo area nivel ") << level, add);
}

void Creator::AddAreasOtherNames(const char* name, bool ofIndexAreas, TMonitorProc& monitor) {
    Source{folder, sourceCodepage_, monitor}.ForEachRow(
        name, "Leyendo acronimos areas", [&](SourceTable& table, int row) {
            // For the index areas only rows of their feature type count; otherwise every row is
            // taken.
            if (!ofIndexAreas || table.Number(row, "FEATTYP") == kIndexAreaFeature)
                AddOtherName(table.Number(row, "ID"), table.Text(row, "NAME"), table.Text(row, "NAMELC"));
        });
}

// Turns parts of towns into areas of the district level, each under the town in AXID. The id is
// BUAID, while the row's own ID is the city centre that relations and postcodes go by.
void Creator::Anyade_SM_como_A9(TMonitorProc& monitor) {
    const auto add = [&](SourceTable& table, int row, const TPolilineaCoords& shape) {
        const AreaDescription area =
            NamedArea(table, row, "BUAID", "ARNAMELC", StoredLevel(DistrictLevel), shape);
        const long long centre = table.Number(row, "ID"), town = table.Number(row, "AXID"),
                        kind = table.Number(row, "ADMINCLASS");
        // A row of the submunicipality class is enough by itself. One of the city class counts
        // only if its name differs from the town's, or the town would get a child that repeats it.
        if (OnTheMap(area) && area.id > 0 && town > 0 &&
            (kind == kSubmunicipalityClass ||
             (kind == CityLevel && area.name != table.Text(row, "AXNAME")))) {
            Anyade_Area(area, town);
            relations.emplace(centre, area.id);
        }
        // This runs for every row, even one that added no area, so that areas tied to the same
        // centre still get the postcode.
        for (TAreaAdmin_CRT* related : SearchByCityCenter(centre, DeepestLevel))
            AddPostcode(*related, table.Text(row, "POSTCODE"));
    };
    Source{folder, sourceCodepage_, monitor}.ForEachShape("sm.imp", "Leyendo fichero SM Submunicipios", add);
}

// ---- The source's own index areas: named places that stand beside the administrative ones, or replace them

struct Creator::IndexAreas {
    struct Container {
        long long id;
        bool administrative;  // else an index area itself
    };
    // From the id of an index area to what contains it.
    std::unordered_map<long long, Container> containers;
    // One-way links, from ID to TOID; an area may have several.
    std::unordered_map<long long, std::vector<long long>> connections;
    std::vector<AreaDescription> areas;

    void LeeFicheroPP(const Source& source) {
        source.ForEachRow(
            "pp.dbf", "Leyendo fichero PP (Place within Place)", [&](SourceTable& table, int row) {
                // When a PLID occurs in several rows, try_emplace keeps the first container and
                // ignores the later ones.
                if (table.Number(row, "CLASS") == kContainment)
                    containers.try_emplace(table.Number(row, "PLID"),
                                           Container{table.Number(row, "BELPLID"),
                                                     table.Number(row, "BELPLTYP") != kIndexAreaFeature});
            });
    }

    void LeeFicheroCN(const Source& source) {
        source.ForEachRow("cn.dbf", "Leyendo fichero CN", [&](SourceTable& table, int row) {
            if (table.Number(row, "FEATTYP") == kIndexAreaFeature && table.Text(row, "TABEXT") == "OA06")
                connections[table.Number(row, "ID")].push_back(table.Number(row, "TOID"));
        });
    }

    // Directly or through others, the nearest first.
    std::vector<long long> ConnectedWith(long long id) const {
        // A breadth-first search. The loop goes by index because reached grows while it is walked,
        // and seen stops circles. With 1 linked to 2 and 3, and 2 linked to 4 and 1, the answer
        // for 1 is 2, 3, 4; the start itself is cut off at the end.
        std::vector<long long> reached{id};
        std::set<long long> seen{id};
        for (size_t i = 0; i < reached.size(); i++)
            if (const auto next = connections.find(reached[i]); next != connections.end())
                std::ranges::copy_if(next->second, back_inserter(reached),
                                     [&](long long other) { return seen.insert(other).second; });
        return {reached.begin() + 1, reached.end()};
    }
};

void Creator::LeeFicheroIndexAreas(IndexAreas& found, TMonitorProc& monitor) {
    const auto add = [&](SourceTable& table, int row, const TPolilineaCoords& shape) {
        // The level is INDORDER as it stands, without StoredLevel. Anyade_Index_Areas picks areas
        // by this value, so one outside the range from country to district is never placed.
        const AreaDescription area =
            NamedArea(table, row, "ID", "NAMELC", int(table.Number(row, "INDORDER")), shape);
        if (!OnTheMap(area) || !area.name.strlen()) return;
        found.areas.push_back(area);
        // The relation is entered before the area has a place in the tree; a centre of 0 means
        // none.
        if (const long long centre = table.Number(row, "CITYCENTER")) relations.emplace(centre, area.id);
    };
    Source{folder, sourceCodepage_, monitor}.ForEachShape("OA06.imp", "Leyendo fichero OA06(Index Areas)",
                                                          add);
}

// One whose container isn't in the tree is another id of an area that it is connected with; or else its
// container may be known under another id.
bool Creator::PlaceOrphan(const AreaDescription& area, const IndexAreas& found) {
    constexpr int kExactly = 0, kByItsEnd = 2;
    // Connections are tried before the container, so an area that is already in the tree gains an
    // id instead of a twin. The nearest connection found there wins.
    for (const long long other : found.ConnectedWith(area.id))
        if (TAreaAdmin_CRT* same = Busca_Area_Id64_f9(other, DeepestLevel))
            return AddOtherId(*same, area.id), true;
    const auto container = found.containers.find(area.id);
    if (container == found.containers.end()) return false;
    // An administrative container is searched for by the end of its id, one that is an index area
    // by its exact id.
    const TAreaAdmin_CRT* parent = SearchDuplicatedAreaId(
        container->second.id, area.level, container->second.administrative ? kByItsEnd : kExactly);
    return parent && Anyade_Area(area, parent->id);
}

void Creator::Anyade_Index_Areas(TMonitorProc& monitor) {
    const Source source{folder, sourceCodepage_, monitor};
    IndexAreas found;
    found.LeeFicheroPP(source);
    found.LeeFicheroCN(source);
    LeeFicheroIndexAreas(found, monitor);

    int lost = 0, lostTowns = 0;
    // Going level by level puts containers of higher levels into the tree before the areas inside
    // them.
    for (int level = CountryLevel; level <= DistrictLevel; level++) {
        // Orphans wait until the whole level has been tried, since the area they are connected
        // with, or their container, may come later in the same level.
        std::vector<const AreaDescription*> orphans;
        for (const AreaDescription& area : found.areas) {
            if (area.level != level) continue;
            const auto container = found.containers.find(area.id);
            if (container == found.containers.end() || !Anyade_Area(area, container->second.id))
                orphans.push_back(&area);
        }
        for (const AreaDescription* area : orphans)
            if (!PlaceOrphan(*area, found)) lost++, lostTowns += level >= kProvinceLevel;
    }
    if (lost)
        Warning_VarnoGPS(kOrphansWarning,
                         DString("Index Areas without parent: ") << lost << "  ||  (lvl >=7): " << lostTowns,
                         1);

    // Replaced areas go last, because until then index areas may still need them as parents.
    source.ForEachRow("ai.dbf", "Leyendo fichero AI (Areas replaced by Index Areas)",
                      [&](SourceTable& table, int row) { BorraArea(table.Number(row, "AREID")); });
}
