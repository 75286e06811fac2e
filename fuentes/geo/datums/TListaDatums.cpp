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
    Publish({wgs84});
    firstUser_ = 1;
}

TListaDatums::~TListaDatums() = default;

TDatum* TListaDatums::Nuevo() { return datums_.emplace_back(std::make_unique<TDatum>()).get(); }

void TListaDatums::Publish(Pointers nueva) {
    lists_.push_back(std::make_unique<const Pointers>(std::move(nueva)));
    list_.store(lists_.back().get(), std::memory_order_release);
}

bool TListaDatums::Existe(int i) const {
    if (i == -1) i = GeoHooks.Datum;
    return i >= 0 && EverywhereAlike(i) < Numero();
}

TDatum* TListaDatums::At(int i, int errorCode) const {
    const Pointers& lista = Lista();
    if (static_cast<size_t>(i) < lista.size()) return lista[static_cast<size_t>(i)];  // projections ask a lot
    if (i < 0 || !Existe(i)) Error_Vectores_DG_i(0, errorCode);
    TDatum* datum = lista[static_cast<size_t>(EverywhereAlike(i))];
    return datum->byRegion ? datum->byRegion.get() : datum;
}

const TDatum* TListaDatums::operator[](int i) const { return At(i == -1 ? GeoHooks.Datum.load() : i, 9); }
TDatum* TListaDatums::operator[](int i) { return At(i < 0 ? GeoHooks.Datum.load() : i, 7); }

int TListaDatums::EverywhereAlike(int datum) const { return datum % kFirstByRegion; }

int TListaDatums::ByRegion(int datum) const {
    return datum >= 0 && datum < Numero() && See(datum).byRegion ? kFirstByRegion + datum : datum;
}

bool TListaDatums::Lee(DString& error) {
    Pointers lista;
    file_ = "datumsb.dat";
    file_.Set_Path_Exe();
    DString reason;
    if (!ReadRecords(file_, lista, reason)) {
        error = "Error reading file DATUMSB.DAT ";
        error << reason;
        return false;
    }
    const int firstUser = static_cast<int>(lista.size());
    userFile_ = "datumsbp.dat";
    userFile_.Set_Path_AppData();
    ReadRecords(userFile_, lista, reason);
    ReadGrids(lista);
    ReadRegions(lista);

    // The settings go on naming the same datums; one that is gone becomes WGS 84.
    const auto follow = [&](int i) {
        const int everywhere = EverywhereAlike(i);
        const size_t n = static_cast<size_t>(everywhere);
        const DString nombre = Existe(i) ? See(everywhere).nombre : DString();
        if (n < lista.size() && (!nombre.strlen() || lista[n]->nombre == nombre)) return i;
        const auto it = std::find_if(lista.begin(), lista.end(),
                                     [&nombre](const TDatum* d) { return d->nombre == nombre; });
        return it == lista.end() ? 0 : static_cast<int>(it - lista.begin());
    };
    const int internalDatum = GeoHooks.Datum, shown = GeoHooks.DatumDisplay;
    const int newInternal = follow(internalDatum), newShown = shown == -1 ? -1 : follow(shown);
    Publish(std::move(lista));
    firstUser_ = firstUser;
    if (newInternal != internalDatum) GeoHooks.Set_Datum(newInternal);
    if (newShown != shown) GeoHooks.Set_DatumDisplay(newShown);
    return true;
}

bool TListaDatums::LeeBin(const TStringNomFitx& fichero, DString& error) {
    Pointers lista = Lista();
    const bool ok = ReadRecords(fichero, lista, error);
    Publish(std::move(lista));
    return ok;
}

bool TListaDatums::ReadRecords(const TStringNomFitx& nombre, Pointers& lista, DString& error) {
    TFicheroZKV fichero;
    if (!fichero.Abre(nombre, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary)) {
        error = "Error opening ";
        error << nombre.nom_fitx_ext();
        return false;
    }
    int version = 0, n = 0;
    fichero >> version >> n;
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
        if (!datum->LeeBin(fichero, error, version)) return false;
        // One that makes no sense keeps its place: those behind it are known by number.
        if (!datum->Calcula()) error = "inv_v error in datumsb.dat";
        lista.push_back(datums_.emplace_back(std::move(datum)).get());
    }
    return true;
}

// Each grid that leads to datum 0 goes to the datum it comes from.
void TListaDatums::ReadGrids(const Pointers& lista) {
    TStringNomFitx patron("*.gsb");
    patron.Set_Path_ExeD("datumgrids");
    TIteradorFitx it(patron);
    while (it.Siguiente()) {
        auto grid = std::make_unique<TDatumFileNTV2>();
        DString error;
        if (!grid->Lee(it, error)) {
            Warning_VarnoGPS(44001, error, 1);
            continue;
        }
        const int de = Busca(lista, grid->fromSystem), a = Busca(lista, grid->toSystem);
        if (de < 0 || a != 0) {
            error.Dsprintf(de < 0 ? "File %s not useful, first datum %s not found in the list."
                                  : "File %s not useful, second datum %s not WGS84.",
                           it.nom_fitx_ext().c_str(), (de < 0 ? grid->fromSystem : grid->toSystem).c_str());
            Warning_VarnoGPS(44002, error, 1);
            continue;
        }
        lista[static_cast<size_t>(de)]->grid = std::move(grid);
    }
}

bool TListaDatums::GuardaBin(const TStringNomFitx& nombre, int primero, int ultimo) const {
    TFicheroZKV fichero;
    if (!fichero.Abre(nombre, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe))
        return false;
    fichero.Version = kFileVersion;
    fichero << kFileVersion << ultimo - primero + 1;
    for (int i = primero; i <= ultimo; i++) See(i).GuardaBin(fichero);
    return fichero.CierraEx();
}

bool TListaDatums::Guarda() {
    TStringNomFitx nombre("datumsbp.dat");
    nombre.Set_Path_AppData();
    DString error;
    return GuardaBin(nombre, firstUser_, Numero() - 1) && Lee(error);
}

// "European_1950.gsb" holds the shifts of European 1950 by region.
void TListaDatums::ReadRegions(const Pointers& lista) {
    TStringNomFitx pattern("*.gsb");
    pattern.Set_Path_ExeD("datumgrids/regions");
    TIteradorFitx it(pattern);
    while (it.Siguiente()) {
        DString name = it.nom_fitx_sinext(), error;
        auto grid = std::make_unique<TDatumFileNTV2>();
        const int i = Busca(lista, name);
        if (i <= 0 || lista[static_cast<size_t>(i)]->grid || !grid->Lee(it, error)) continue;
        TDatum& datum = *lista[static_cast<size_t>(i)];
        datum.byRegion = std::make_unique<TDatum>(datum);
        name.Sustituye('_', ' ');
        datum.byRegion->nombre = name << kByRegion;
        datum.byRegion->grid = std::move(grid);
    }
}

void TListaDatums::Obten_Str(DString& texto, int i) const { texto = See(i).nombre; }
DString TListaDatums::Indica_Datum_Usado_Internal() const { return Actual()->nombre; }
DString TListaDatums::Indica_Datum_Usado_Display() const { return See(GeoHooks.DatumDisplay).nombre; }

void TListaDatums::Indica_Datum_Usado_Internal(TFicheroZKV& fichero) const {
    fichero.fprintf("G  %s\r\n", Actual()->nombre.c_str());
}

int TListaDatums::Obten_Datum_Str(const char* nombre) const {
    DString name = nombre;
    const bool byRegion = name.Sustituye(kByRegion, "") > 0;
    int datum = Busca(Lista(), name);
    if (const TPalabrasStr words(name, " "); datum < 0 && words.Numero == 5)
        datum =
            OfFigures({Datof(words[0]), Datof(words[1]), Datof(words[2]), Datof(words[3]), Datof(words[4])});
    return byRegion ? ByRegion(datum) : datum;
}

int TListaDatums::OfFigures(const std::array<double, 5>& figures) const {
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

int TListaDatums::Busca(const Pointers& lista, const char* nombre) {
    DString t(nombre);
    t.Saca_Espacios_AntesDespues();
    t.Sustituye('_', ' ');
    if (!t.strlen()) return -1;
    if (t == "Europeo 1979") t = "European 1979";
    if (t == "WGS84" || t == "WGS-84" || t == "World Geodetic System 1984") t = "WGS 84";
    if (t.strncmp("Auto Shift") == 0) return GeoHooks.Datum;

    auto find = [&lista](auto matches) {
        auto it = std::find_if(lista.begin(), lista.end(), [&](const TDatum* d) { return matches(*d); });
        return it == lista.end() ? -1 : static_cast<int>(it - lista.begin());
    };
    int i = find([&t](const TDatum& d) {
        if (Equals(d.nombre, t)) return true;
        for (const DString& otro : d.otherNamesList)
            if (Equals(otro, t)) return true;
        return false;
    });
    return i >= 0 ? i : find([&t](const TDatum& d) { return Equals(d.ecwName, t); });
}

int TListaDatums::Obten_Datum_Geotiff(const char* nombre) const {
    DString t(nombre);
    for (const char* prefijo : {"GCS_", "Datum_", "D_"})
        if (t.strncmp(prefijo) == 0) t.SkipFirsts(static_cast<int>(std::strlen(prefijo)));
    return Obten_Datum_Str(t);
}

int TListaDatums::Datum_Top_a_ZKV(int codigo) const {
    for (int i = 0; i < Numero(); i++)
        if (See(i).codigo == codigo) return i;
    return -1;
}

int TListaDatums::Crea_Nuevo(const char* nombre) {
    Pointers lista = Lista();
    TDatum* d = Nuevo();
    *d = *lista[0];
    d->nombre = nombre;
    lista.push_back(d);
    Publish(std::move(lista));
    return Numero() - 1;
}

bool TListaDatums::Elimina(int i) {
    const int internalDatum = GeoHooks.Datum, shown = GeoHooks.DatumDisplay;
    if (i <= 0 || i >= Numero() || i == EverywhereAlike(internalDatum)) return false;
    Pointers lista = Lista();
    lista.erase(lista.begin() + i);
    Publish(std::move(lista));
    if (i < firstUser_) firstUser_--;
    if (EverywhereAlike(internalDatum) > i) GeoHooks.Set_Datum(internalDatum - 1);
    if (const int n = EverywhereAlike(shown); n >= i) GeoHooks.Set_DatumDisplay(n == i ? 0 : shown - 1);
    return true;
}

bool TListaDatums::Vacate(int i) {
    if (i <= 0 || i >= Numero() || i == EverywhereAlike(GeoHooks.Datum)) return false;
    Pointers list = Lista();
    list[i] = Nuevo();
    Publish(std::move(list));
    if (EverywhereAlike(GeoHooks.DatumDisplay) == i) GeoHooks.Set_DatumDisplay(0);
    return true;
}

void TListaDatums::Opciones(std::vector<Opcion>& opciones) const {
    opciones.clear();
    if (TConfigRecent* recent = GeoHooks.Recent_Datums) {
        recent->ReadRecents();
        for (int i = 0; i < recent->Numero(); i++) {
            const char* nombre = (*recent)[i];
            const int d = Obten_Datum_Str(nombre);
            if (d >= 0 && See(d).Valido()) opciones.push_back({d, nombre});
        }
    }
    if (!opciones.empty()) opciones.push_back({-1, "-----------"});
    const auto desde = static_cast<ptrdiff_t>(opciones.size());
    for (int i = 0; i < Numero(); i++)
        for (const int datum : std::set{i, ByRegion(i)})
            if (See(datum).Valido()) opciones.push_back({datum, See(datum).nombre});
    std::stable_sort(opciones.begin() + desde, opciones.end(),
                     [](const Opcion& a, const Opcion& b) { return a.texto < b.texto; });
}
