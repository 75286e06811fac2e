/*
 * Loads the sheet index into a vector in file order, with a map from each code to its position, so
 * Lee has to run before a lookup can find anything. BuscaHoja gives out a pointer into that
 * vector: it lets a caller set the `used` flags that Reporta_Uso reads, and a later Lee may
 * invalidate it.
 */
#include "mapimport/sheets/THusoHojasCnig.h"

#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"

namespace {

constexpr int kCodeLength = 6, kNumberLength = 4;
// A south edge at or below this means that the coordinates aren't known, as 0 stands for none.
constexpr double kLeastLatitude = 1;

THusoHojaCnig SheetOf(const TPalabrasStr& fields) {
    enum Field { Code, Zone, South, North, West, East, AltimetryZone };
    constexpr int kFirstZone = 27, kFirstMainlandZone = 29, kUsualZone = 30, kLastZone = 31;
    constexpr double kMainlandWest = -11;
    THusoHojaCnig sheet;
    sheet.code = DString(fields[Code]).SubString(0, kCodeLength);
    sheet.zones.fill(DString(fields[Zone]).atoi());
    // A record needs six fields to have coordinates; a shorter one keeps its code and zone but
    // stays unplaced.
    if (fields.Numero <= East) return sheet;
    sheet.south = Datof(fields[South]), sheet.north = Datof(fields[North]), sheet.west = Datof(fields[West]),
    sheet.east = Datof(fields[East]);
    // A sheet west of 11° W can't lie in zone 29 or above, so its record contradicts itself. With
    // zone 30 and west -13.5, the planimetry gets zone 30, the latitudes go back to 0 and the next
    // line leaves the sheet unplaced.
    if (std::min(sheet.west, sheet.east) < kMainlandWest && sheet.zones[0] >= kFirstMainlandZone)
        sheet.zones[0] = kUsualZone, sheet.south = sheet.north = 0;
    sheet.placed = sheet.south > kLeastLatitude;
    if (const int zone = DString(fields[AltimetryZone]).atoi(); zone >= kFirstZone && zone <= kLastZone)
        sheet.zones[1] = zone;
    return sheet;
}

}  // namespace

void THusoHojasCnig::Lee(const TStringNomFitx& folder) {
    TFicheroZKV file;
    const TStringNomFitx name = Inside(folder, "hojas.txt");
    if (!file.Abre(name, file.MF_Read | file.MF_Text)) FailMissingFile(name);
    // The first empty line ends the index, even if records follow it.
    for (DString line; file.get_linea_CR(line) && line.strlen();) {
        const TPalabrasStr fields(std::as_const(line), "\t");
        if (fields.Numero < 2)  // "%s is damaged at record %s"
            FailJob(WithNames(PtrIdiomaDef->Fendrilo[22502], name, DString() << sheets_.size() + 1));
        sheets_.push_back(SheetOf(fields));
        // Positions are stored because push_back may move the sheets. Of two records with the same
        // code, the first is the one found.
        byCode_.try_emplace(sheets_.back().code.c_str(), sheets_.size() - 1);
    }
}

THusoHojaCnig* THusoHojasCnig::BuscaHoja(const TStringNomFitx& file) {
    // The index's codes are kept as written, so they must be in capitals there to be found.
    DString code = file.nom_fitx_sinext().Mid(1, kCodeLength);
    code.A_Mayusculas();
    const auto found = byCode_.find(code.c_str());
    return found == byCode_.end() ? nullptr : &sheets_[found->second];
}

int THusoHojasCnig::GetNumHoja(const TStringNomFitx& file) {
    return file.nom_fitx_sinext().Mid(1, kNumberLength).atoi();
}

DString THusoHojasCnig::Reporta_Uso() const {
    DString report;
    for (const bool altimetry : {false, true}) {
        DString codes;
        // Sheets without known coordinates are left out of the report, used or not.
        for (const THusoHojaCnig& sheet : sheets_)
            if (!sheet.used[altimetry] && sheet.south > kLeastLatitude) codes << sheet.code << ",";
        if (codes.strlen())
            report << "Hojas no encontradas " << (altimetry ? "ALTIM: " : "PLANIM: ") << codes << "\r\n";
    }
    return report;
}
