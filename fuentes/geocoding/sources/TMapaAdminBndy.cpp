/*
 * Finds the outline of an area by id or by name. Lee opens a shape file and enters the number of
 * each shape under its keys; Extract looks up the numbers and joins their shapes. Boundaries carry
 * both keys in their own table. Named places carry only a name and a street link, so LeeStreets
 * must run after Lee to lead from the link to the areas on both sides.
 */
#include "geocoding/sources/TMapaAdminBndy.h"

#include "base/TMonitorProc.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "polylines/feature/TPolilineaCoords.h"

namespace {
constexpr int kBoundaryWarning = 25014, kPlacesWarning = 25015, kStreetsWarning = 25016;
}

bool AreaShapes::Join(const std::vector<int>& parts, TPolilineaCoords& outline) const {
    // parts must not be empty. No list in the lookup tables is, as each is created along with its
    // first number.
    outline.CopyExactly(shapes.Shape(parts[0]));
    for (const int part : parts | std::views::drop(1)) outline.Anyade_Puntos_Final(shapes.Shape(part));
    return true;
}

bool AreaShapes::Extract(long long id, TPolilineaCoords& outline) const {
    return Exists(id) && Join(byId_.at(id), outline);
}

bool AreaShapes::Extract(const DString& name, TPolilineaCoords& outline) {
    const auto known = byName_.find(name.c_str());
    if (known == byName_.end()) return false;
    foundByName++;
    return Join(known->second, outline);
}

void TMapaAdminBndy::Lee(const TStringNomFitx& file, TMonitorProc& monitor, int codepage) {
    if (DString error; !shapes.Open(file, codepage, monitor, error))  // "File not found: %s"
        return Warning_VarnoGPS(kBoundaryWarning,
                                DString().Dsprintf(PtrIdiomaDef->DudazUZI[50], file.c_str()), 1);
    for (int i = 0; i < shapes.Count(); i++) {
        // An area with several polygons collects several shape numbers under one key, in file
        // order.
        byId_[shapes.table.Number(shapes.Row(i), "AREA_ID")].push_back(i);
        byName_[shapes.table.Text(shapes.Row(i), "POLYGON_NM").c_str()].push_back(i);
    }
}

void TMapaNamedPlc::Lee(const TStringNomFitx& file, TMonitorProc& monitor, int codepage) {
    // LeeStreets does nothing unless this has succeeded.
    if (DString error; !(read_ = shapes.Open(file, codepage, monitor, error)))  // "File not found: %s"
        return Warning_VarnoGPS(kPlacesWarning, DString().Dsprintf(PtrIdiomaDef->DudazUZI[50], file.c_str()),
                                1);
    for (int i = 0; i < shapes.Count(); i++) {
        byName_[shapes.table.Text(shapes.Row(i), "POI_NAME").c_str()].push_back(i);
        // If several places share a link, the first keeps it; the others can still be found by
        // name.
        byLink_.try_emplace(shapes.table.Number(shapes.Row(i), "LINK_ID"), i);
    }
}

// Of several places in an area, the first one counts.
void TMapaNamedPlc::LeeStreets(const TStringNomFitx& file, TMonitorProc& monitor) {
    if (!read_) return;
    monitor.Process = "Reading streets";
    SourceTable streets;
    if (!streets.Open(file, 0))  // "File not found: %s"
        return Warning_VarnoGPS(kStreetsWarning, DString().Dsprintf(PtrIdiomaDef->DudazUZI[50], file.c_str()),
                                1);
    monitor.Start(streets.Count());
    for (int row = 0; row < streets.Count(); row++, monitor.Incre()) {
        const auto place = byLink_.find(streets.Number(row, "LINK_ID"));
        if (place == byLink_.end()) continue;
        for (const char* side : {"L_AREA_ID", "R_AREA_ID"}) {
            // A new area starts with a list of one number, and a known one keeps the smaller. If
            // streets lead to place 7 and then to place 3, the list is {3}, so Extract by id
            // yields a single place here.
            int& first = byId_.try_emplace(streets.Number(row, side), 1, place->second).first->second[0];
            first = std::min(first, place->second);
        }
    }
}
