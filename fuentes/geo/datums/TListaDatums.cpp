/*
 * Keeps the numbered list of datums that the program looks up, and finds datums by name, code or
 * figures. A change of the list builds a new vector of pointers and hands it to Publish, which
 * swaps it in atomically for the readers behind Lista. Lee fills the list from the shipped file,
 * then the user's, attaches the grids and carries the settings over. datums_ owns the objects and
 * lists_ the old lists, and neither shrinks, so pointers stay valid. Numbers from kFirstByRegion
 * on stand for the regional variant held inside the plain datum.
 */
#include "geo/datums/TListaDatums.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TIteradorFitx.h"
#include "files/ini/TConfigRecent.h"
#include "geo/GeoHooks.h"
#include "geo/datums/TDatumFileNTV2.h"

TListaDatums* Datums;

namespace {

// Other globals may ask for datums before main.
struct StartUp {
    StartUp() { Datums = new TListaDatums; }
} startUp __attribute__((init_priority(300)));

constexpr int kFileVersion = 3;
constexpr int kMaxRecords = 1000;

// The datums by region follow far behind the others, so that the user's keep their numbers.
constexpr int kFirstByRegion = 10 * kMaxRecords;

bool Equals(const DString& a, const char* b) { return a.Strcmpi(b) == 0; }

}  // namespace

TListaDatums::TListaDatums() : file_("datumsb.dat"), userFile_("datumsbp.dat") {
    TDatum* wgs84 = Nuevo();
    wgs84->nombre = "WGS 84";
    wgs84->codigo = 0;
    wgs84->inv_f = 298.257223563;
    wgs84->a = 6378137;
    wgs84->Calcula();
    // Published at once, because Lista() dereferences the pointer without a test for null.
    Publish({wgs84});
    firstUser_ = 1;
}

TListaDatums::~TListaDatums() = default;

TDatum* TListaDatums::Nuevo() { return datums_.emplace_back(std::make_unique<TDatum>()).get(); }

void TListaDatums::Publish(Pointers fresh) {
    // Old lists are kept, as another thread may still be walking one. The release store below
    // pairs with the acquire in Lista(), so whoever sees the pointer sees the finished list.
    lists_.push_back(std::make_unique<const Pointers>(std::move(fresh)));
    list_.store(lists_.back().get(), std::memory_order_release);
}

bool TListaDatums::Existe(int i) const {
    if (i == -1) i = GeoHooks.Datum;
    return i >= 0 && EverywhereAlike(i) < Numero();
}

TDatum* TListaDatums::At(int i, int errorCode) const {
    const Pointers& list = Lista();
    // The cast turns a negative number into a huge one, so a single comparison covers both ends.
    if (static_cast<size_t>(i) < list.size()) return list[static_cast<size_t>(i)];  // projections ask a lot
    if (i < 0 || !Existe(i)) Error_Vectores_DG_i(0, errorCode);
    TDatum* datum = list[static_cast<size_t>(EverywhereAlike(i))];
    return datum->byRegion ? datum->byRegion.get() : datum;
}

// The const form takes only -1 for the internal datum, so -2 is an error; the other form takes
// every negative number for it.
const TDatum* TListaDatums::operator[](int i) const { return At(i == -1 ? GeoHooks.Datum.load() : i, 9); }
TDatum* TListaDatums::operator[](int i) { return At(i < 0 ? GeoHooks.Datum.load() : i, 7); }

int TListaDatums::EverywhereAlike(int datum) const { return datum % kFirstByRegion; }

int TListaDatums::ByRegion(int datum) const {
    // With a regional variant 3 becomes 10003; without one the number comes back as it is, and so
    // does -1.
    return datum >= 0 && datum < Numero() && See(datum).byRegion ? kFirstByRegion + datum : datum;
}

bool TListaDatums::Lee(DString& error) {
    // Built apart and published at the end, so that a failure on the shipped file leaves the
    // current list in use.
    Pointers list;
    file_ = "datumsb.dat";
    file_.Set_Path_Exe();
    DString reason;
    if (!ReadRecords(file_, list, reason)) {
        error = "Error reading file DATUMSB.DAT ";
        error << reason;
        return false;
    }
    const int firstUser = static_cast<int>(list.size());
    userFile_ = "datumsbp.dat";
    userFile_.Set_Path_AppData();
    ReadRecords(userFile_, list, reason);
    // Grids come before regions, because ReadRegions passes over datums that already have a grid.
    ReadGrids(list);
    ReadRegions(list);

    // The settings go on naming the same datums; one that is gone becomes WGS 84.
    const auto follow = [&](int i) {
        const int everywhere = EverywhereAlike(i);
        const size_t n = static_cast<size_t>(everywhere);
        const DString name = Existe(i) ? See(everywhere).nombre : DString();
        // Before the first load only datum 0 exists, so a setting of 5 has no name to compare and
        // keeps its number if the new list reaches that far. A regional 10003 stays too if datum 3
        // has the same name in both lists.
        if (n < list.size() && (!name.strlen() || list[n]->nombre == name)) return i;
        const auto it =
            std::find_if(list.begin(), list.end(), [&name](const TDatum* d) { return d->nombre == name; });
        return it == list.end() ? 0 : static_cast<int>(it - list.begin());
    };
    const int internalDatum = GeoHooks.Datum, shown = GeoHooks.DatumDisplay;
    // Must run before Publish: follow takes the old names through See, which reads the published
    // list.
    const int newInternal = follow(internalDatum), newShown = shown == -1 ? -1 : follow(shown);
    Publish(std::move(list));
    firstUser_ = firstUser;
    if (newInternal != internalDatum) GeoHooks.Set_Datum(newInternal);
    if (newShown != shown) GeoHooks.Set_DatumDisplay(newShown);
    return true;
}

bool TListaDatums::LeeBin(const TStringNomFitx& file, DString& error) {
    Pointers list = Lista();
    const bool ok = ReadRecords(file, list, error);
    // Published even after a failure, so the records read before it stay in the list.
    Publish(std::move(list));
    return ok;
}

bool TListaDatums::ReadRecords(const TStringNomFitx& name, Pointers& list, DString& error) {
    TFicheroZKV file;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary)) {
        error = "Error opening ";
        error << name.nom_fitx_ext();
        return false;
    }
    int version = 0, n = 0;
    file >> version >> n;
    if (version < 1 || version > kFileVersion) {
        error = "Version error in datumsb.dat";
        return false;
    }
    if (n < 0 || n > kMaxRecords) {
        error = "n error in datumsb.dat";
        return false;
    }
    for (int i = 0; i < n; i++) {
        auto datum = std::make_unique<TDatum>();
        if (!datum->LeeBin(file, error, version)) return false;
        // One that makes no sense keeps its place: those behind it are known by number.
        if (!datum->Calcula()) error = "inv_v error in datumsb.dat";
        list.push_back(datums_.emplace_back(std::move(datum)).get());
    }
    return true;
}

// Each grid that leads to datum 0 goes to the datum it comes from.
void TListaDatums::ReadGrids(const Pointers& list) {
    TStringNomFitx pattern("*.gsb");
    pattern.Set_Path_ExeD("datumgrids");
    TIteradorFitx it(pattern);
    while (it.Siguiente()) {
        auto grid = std::make_unique<TDatumFileNTV2>();
        DString error;
        if (!grid->Lee(it, error)) {
            Warning_VarnoGPS(44001, error, 1);
            continue;
        }
        const int from = Busca(list, grid->fromSystem), to = Busca(list, grid->toSystem);
        if (from < 0 || to != 0) {
            error.Dsprintf(from < 0 ? "File %s not useful, first datum %s not found in the list."
                                    : "File %s not useful, second datum %s not WGS84.",
                           it.nom_fitx_ext().c_str(), (from < 0 ? grid->fromSystem : grid->toSystem).c_str());
            Warning_VarnoGPS(44002, error, 1);
            continue;
        }
        list[static_cast<size_t>(from)]->grid = std::move(grid);
    }
}

bool TListaDatums::GuardaBin(const TStringNomFitx& name, int first, int last) const {
    TFicheroZKV file;
    if (!file.Abre(name, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe)) return false;
    file.Version = kFileVersion;
    // Without user's datums Guarda passes last = first - 1, which writes a count of 0 and no
    // records.
    file << kFileVersion << last - first + 1;
    for (int i = first; i <= last; i++) See(i).GuardaBin(file);
    return file.CierraEx();
}

bool TListaDatums::Guarda() {
    TStringNomFitx name("datumsbp.dat");
    name.Set_Path_AppData();
    DString error;
    // Only a file that was written is read back; the list then holds new objects, while older
    // pointers still show the former ones.
    return GuardaBin(name, firstUser_, Numero() - 1) && Lee(error);
}

// "European_1950.gsb" holds the shifts of European 1950 by region.
void TListaDatums::ReadRegions(const Pointers& list) {
    TStringNomFitx pattern("*.gsb");
    pattern.Set_Path_ExeD("datumgrids/regions");
    TIteradorFitx it(pattern);
    while (it.Siguiente()) {
        DString name = it.nom_fitx_sinext(), error;
        auto grid = std::make_unique<TDatumFileNTV2>();
        const int i = Busca(list, name);
        // Datum 0, unknown names and datums with a grid of their own are passed over before the
        // file is opened.
        if (i <= 0 || list[static_cast<size_t>(i)]->grid || !grid->Lee(it, error)) continue;
        TDatum& datum = *list[static_cast<size_t>(i)];
        datum.byRegion = std::make_unique<TDatum>(datum);
        name.Sustituye('_', ' ');
        datum.byRegion->nombre = name << kByRegion;
        datum.byRegion->grid = std::move(grid);
    }
}

void TListaDatums::Obten_Str(DString& text, int i) const { text = See(i).nombre; }
DString TListaDatums::Indica_Datum_Usado_Internal() const { return Actual()->nombre; }
DString TListaDatums::Indica_Datum_Usado_Display() const { return See(GeoHooks.DatumDisplay).nombre; }

void TListaDatums::Indica_Datum_Usado_Internal(TFicheroZKV& file) const {
    file.fprintf("G  %s\r\n", Actual()->nombre.c_str());
}

int TListaDatums::Obten_Datum_Str(const char* fullName) const {
    DString name = fullName;
    // The suffix is taken off for the search and answered at the end with the regional number, if
    // there is one.
    const bool byRegion = name.Sustituye(kByRegion, "") > 0;
    int datum = Busca(Lista(), name);
    // Five words are read as figures only when no name matches, so a datum whose name has five
    // words is still found by it.
    if (const TPalabrasStr words(name, " "); datum < 0 && words.Numero == 5)
        datum =
            OfFigures({Datof(words[0]), Datof(words[1]), Datof(words[2]), Datof(words[3]), Datof(words[4])});
    return byRegion ? ByRegion(datum) : datum;
}

int TListaDatums::OfFigures(const std::array<double, 5>& figures) const {
    // Tolerances in the order of own: a dx of -87.05 matches -87, one of -87.2 doesn't.
    constexpr std::array<double, 5> kSame{0.5, 1e-4, 0.1, 0.1, 0.1};
    for (int i = 0; i < Numero(); i++) {
        const TDatum& d = See(i);
        const std::array own{d.a, d.inv_f, d.dx, d.dy, d.dz};
        size_t same = 0;
        while (same < own.size() && std::fabs(own[same] - figures[same]) < kSame[same]) same++;
        if (same == own.size() && d.Valido()) return i;
    }
    return -1;
}

int TListaDatums::Busca(const Pointers& list, const char* name) {
    DString t(name);
    t.Saca_Espacios_AntesDespues();
    t.Sustituye('_', ' ');
    // An empty text would match vacant datums and those without an ECW name.
    if (!t.strlen()) return -1;
    if (t == "Europeo 1979") t = "European 1979";
    if (t == "WGS84" || t == "WGS-84" || t == "World Geodetic System 1984") t = "WGS 84";
    if (t.strncmp("Auto Shift") == 0) return GeoHooks.Datum;

    auto find = [&list](auto matches) {
        auto it = std::find_if(list.begin(), list.end(), [&](const TDatum* d) { return matches(*d); });
        return it == list.end() ? -1 : static_cast<int>(it - list.begin());
    };
    int i = find([&t](const TDatum& d) {
        if (Equals(d.nombre, t)) return true;
        for (const DString& other : d.otherNamesList)
            if (Equals(other, t)) return true;
        return false;
    });
    // ECW names count only if no name or other name in the whole list fits, so one of them can't
    // hide a later datum's real name.
    return i >= 0 ? i : find([&t](const TDatum& d) { return Equals(d.ecwName, t); });
}

int TListaDatums::Obten_Datum_Geotiff(const char* name) const {
    DString t(name);
    // "GCS_European_1950" becomes "European_1950", and Busca turns the underscore into a blank.
    for (const char* prefix : {"GCS_", "Datum_", "D_"})
        if (t.strncmp(prefix) == 0) t.SkipFirsts(static_cast<int>(std::strlen(prefix)));
    return Obten_Datum_Str(t);
}

int TListaDatums::Datum_Top_a_ZKV(int code) const {
    for (int i = 0; i < Numero(); i++)
        if (See(i).codigo == code) return i;
    return -1;
}

int TListaDatums::Crea_Nuevo(const char* name) {
    Pointers list = Lista();
    TDatum* d = Nuevo();
    *d = *list[0];
    d->nombre = name;
    list.push_back(d);
    Publish(std::move(list));
    return Numero() - 1;
}

bool TListaDatums::Elimina(int i) {
    const int internalDatum = GeoHooks.Datum, shown = GeoHooks.DatumDisplay;
    if (i <= 0 || i >= Numero() || i == EverywhereAlike(internalDatum)) return false;
    Pointers list = Lista();
    // Only the pointer leaves the list; the datum stays in datums_ for those who still hold it.
    list.erase(list.begin() + i);
    Publish(std::move(list));
    if (i < firstUser_) firstUser_--;
    // After removing 3, an internal datum 5 becomes 4 and 10005 becomes 10004.
    if (EverywhereAlike(internalDatum) > i) GeoHooks.Set_Datum(internalDatum - 1);
    // A display datum of -1 lies below i and stays; the removed one itself falls back to 0.
    if (const int n = EverywhereAlike(shown); n >= i) GeoHooks.Set_DatumDisplay(n == i ? 0 : shown - 1);
    return true;
}

bool TListaDatums::Vacate(int i) {
    if (i <= 0 || i >= Numero() || i == EverywhereAlike(GeoHooks.Datum)) return false;
    Pointers list = Lista();
    // A fresh TDatum has no name and a = 0, so it isn't valid; later numbers don't move, and the
    // old object isn't touched.
    list[i] = Nuevo();
    Publish(std::move(list));
    if (EverywhereAlike(GeoHooks.DatumDisplay) == i) GeoHooks.Set_DatumDisplay(0);
    return true;
}

void TListaDatums::Opciones(std::vector<Opcion>& options) const {
    options.clear();
    if (TConfigRecent* recent = GeoHooks.Recent_Datums) {
        recent->ReadRecents();
        for (int i = 0; i < recent->Numero(); i++) {
            const char* name = (*recent)[i];
            const int d = Obten_Datum_Str(name);
            if (d >= 0 && See(d).Valido()) options.push_back({d, name});
        }
    }
    if (!options.empty()) options.push_back({-1, "-----------"});
    // Sorting starts here, which leaves the recent ones and the line at the top in their order.
    const auto from = static_cast<ptrdiff_t>(options.size());
    // The set holds one entry where ByRegion gives i itself and two, such as 3 and 10003, where a
    // regional variant exists.
    for (int i = 0; i < Numero(); i++)
        for (const int datum : std::set{i, ByRegion(i)})
            if (See(datum).Valido()) options.push_back({datum, See(datum).nombre});
    std::stable_sort(options.begin() + from, options.end(),
                     [](const Opcion& a, const Opcion& b) { return a.texto < b.texto; });
}
