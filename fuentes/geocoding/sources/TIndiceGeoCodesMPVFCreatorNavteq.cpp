/*
 * Builds the area tree from the MtdArea table, with outlines from the AdminBndy and NamedPlc
 * shapefiles. The shapes are loaded first, since each area looks for its outline as its row is
 * read. A base name row becomes an area below the codes of the levels above it, and rows of other
 * types only add names. Areas that are refused or have no outline are counted and reported at the
 * end, and don't make the result false.
 */
#include "geocoding/sources/TIndiceGeoCodesMPVFCreatorNavteq.h"

#include "base/TMonitorProc.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "geocoding/sources/TMapaAdminBndy.h"
#include "polylines/feature/TPolilineaCoords.h"

using Creator = TIndiceGeoCodesMPVFCreatorNavteq;

namespace {

constexpr int kSourceLevels = 5;
constexpr int kNoTableWarning = 25013, kNoOutlineWarning = 25019, kByNameWarning = 25020,
              kNotAddedWarning = 25021;
// Our level for each of the source's.
constexpr std::array<int, kSourceLevels> kOfFourLevels{0, 1, 8, 9, 9}, kOfFiveLevels{0, 1, 7, 8, 9};

struct Outlines {
    std::array<TMapaAdminBndy, kSourceLevels> boundaries;
    TMapaNamedPlc places;
    int byStreet = 0, missing = 0;

    void Read(const TStringNomFitx& folder, int codepage, TMonitorProc& monitor) {
        for (int i = 0; i < kSourceLevels; i++)
            boundaries[i].Lee(SourceFile(folder, DString("AdminBndy") << i + 1 << ".shp"), monitor, codepage);
        places.Lee(SourceFile(folder, "NamedPlc.shp"), monitor, codepage);
        places.LeeStreets(SourceFile(folder, "Streets.dbf"), monitor);
    }

    void Find(AreaDescription& area, int sourceLevel) {
        TPolilineaCoords outline;
        const auto inBoundaries = [&](const auto& key) {
            return std::ranges::any_of(boundaries | std::views::drop(sourceLevel - 1),
                                       [&](TMapaAdminBndy& level) { return level.Extract(key, outline); });
        };
        // Ids are tried in all maps before names, which several areas may share. Boundaries are
        // searched from the area's own level down, so level 3 looks in AdminBndy3 to AdminBndy5.
        // The level must be 1 to 5 here, as it tells how many maps to skip. The increment is never
        // 0, so it counts a hit without changing the condition.
        if (inBoundaries(area.id) || (places.Extract(area.id, outline) && ++byStreet) ||
            inBoundaries(area.name) || places.Extract(area.name, outline))
            area.SetOutline(outline);
        else
            missing++;
    }

    void Report(int records) const {
        DString text;
        if (byStreet) text << "Idx NamedPlc " << byStreet << " areas.";
        text << "Encontrado poligono por nombre ";
        int byName = places.foundByName;
        for (int i = 0; i < kSourceLevels; i++)
            if (const int found = boundaries[i].foundByName)
                byName += found, text << "AdminBndy" << i + 1 << ' ' << found << " areas ";
        if (places.foundByName) text << "namedPlc " << places.foundByName << " areas ";
        if (byName) Warning_VarnoGPS(kByNameWarning, text << "Total " << byName << " areas ", 1);
        if (missing)
            Warning_VarnoGPS(kNoOutlineWarning,
                             DString("Not poligon found for  ") << missing << " areas of " << records, 1);
    }
};

// The cell passes through a number, so a code is spelt the same as an area's own and in the path
// of the areas below it.
DString AreaCode(SourceTable& table, int row, int sourceLevel) {
    return DString() << uint32_t(table.Number(row, DString("AREACODE_") << sourceLevel));
}

}  // namespace

int Creator::NumeroNivelesAdminPais(int countryCode) {
    constexpr int kWithFourLevels[] = {10, 16, 17, 20, 23, 44, 107, 108, 120};
    // A listed country is counted once, which gives 5 - 1 = 4. Others keep 5.
    return kSourceLevels - int(std::ranges::count(kWithFourLevels, countryCode));
}

bool Creator::CreateAdministrativeTree(TMonitorProc& monitor, TMapaVectorial*) {
    monitor.Detail = PtrIdiomaDef->Fendrilo[0];  // "Making the tree of areas"
    Outlines outlines;
    outlines.Read(folder, sourceCodepage_, monitor);
    monitor.Process = "Reading MtdArea";
    SourceTable table;
    if (const auto file = SourceFile(folder, "MtdArea.dbf"); !table.Open(file, sourceCodepage_)) {
        // "File not found: %s"
        Warning_VarnoGPS(kNoTableWarning, DString().Dsprintf(PtrIdiomaDef->DudazUZI[50], file.c_str()), 1);
        return false;
    }

    monitor.Start(table.Count());
    int added = 0, refused = 0;
    long long previous = 0;
    // The progress moves in the loop's head, so that rows left by continue count too.
    for (int row = 0; row < table.Count(); row++, monitor.Incre()) {
        AreaDescription area;
        area.id = table.Number(row, "AREA_ID"), area.name = table.Text(row, "AREA_NAME"),
        area.language = table.Text(row, "LANG_CODE");
        if (table.Text(row, "AREA_TYPE") != "B") {  // not its base name
            AddOtherName(area.id, area.name, area.language);
            continue;
        }
        // Clamping to 0 to 6 keeps wrong levels outside 1 to 5, and stops a huge value from
        // wrapping into that range in the cast.
        const int level = int(std::clamp<long long>(table.Number(row, "ADMIN_LVL"), 0, kSourceLevels + 1));
        // Repeated base rows are noticed only when they follow each other. A level 1 area that
        // AdminBndy1 doesn't have is left out without counting as refused.
        if (area.id == previous || (level == 1 && !outlines.boundaries[0].Exists(area.id))) continue;
        // Set before the level is checked, so that an area with a wrong level is refused once and
        // not for each repeated row.
        previous = area.id;
        if (level < 1 || level > kSourceLevels) {
            refused++;
            continue;
        }
        // Level 3 becomes 8 in country 20, which has four levels, and 7 in a country with five.
        area.level = (NumeroNivelesAdminPais(AreaCode(table, row, 1).atoi()) == kSourceLevels
                          ? kOfFiveLevels
                          : kOfFourLevels)[level - 1];
        area.code = AreaCode(table, row, level);
        outlines.Find(area, level);
        DString parentPath;
        // An area of level 3 below the codes 20 and 5 gets the path 20\5. For level 1 the loop
        // doesn't run and the path stays empty.
        for (int above = 1; above < level; above++)
            parentPath.AddCommaSical("\\"), parentPath << AreaCode(table, row, above);
        (Anyade_Area(area, parentPath) ? added : refused)++;
    }

    outlines.Report(table.Count());
    if (refused)
        Warning_VarnoGPS(
            kNotAddedWarning,
            DString("Not added ") << refused << " areas and " << added << " added of " << table.Count(), 1);
    return true;
}
