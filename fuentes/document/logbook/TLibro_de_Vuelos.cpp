/*
 * Keeps the flights of the log book in one in-memory list and answers lookups by scanning it. New
 * flights enter through `Anyade`, which the saving, empty-flight and fleet methods share, or
 * through `Lee_Lista` from a track index. `Actu_Meses` derives the tree of years and months from
 * that list; the months hold plain pointers to the flights, so the tree has to be cleared or
 * rebuilt when flights are removed. Ids come from a counter and outlive removals, while positions
 * in the list shift.
 */
#include "document/logbook/TLibro_de_Vuelos.h"

#include "base/TRegistra.h"
#include "base/threads/TProcesosLentos.h"
#include "commands/Commands.h"
#include "document/logbook/Aggregates.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "mapindex/index/IndexContents.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/FieldTexts.h"
#include "waypoints/TBasedatosLogbook.h"

namespace {

// A year up to and including this one counts as no date: a take-off in 1980 is skipped by
// `Hora_Primer_Track` and `Actu_Meses`, one in 1981 is used.
constexpr int kLastUndatedYear = 1980;

// Scans in the order of adding, so among several matches the flight added first wins. The position
// holds good until a flight is removed; keep the id to find a flight again later.
template <class Wanted>
int FirstFlight(const VectorP<TCabeceraVol>& flights, Wanted wanted) {
    for (int i = 0; i < flights.Numero(); i++)
        if (wanted(flights[i])) return i;
    return -1;
}

// Compares the part of the track's name before the bar with the book's name, with or without the
// prefix: "FBK:A.FBK|12" and "A.FBK|12" both belong to the book "A.FBK". Without a bar, `find`
// gives `npos` and `substr` keeps the whole name.
bool IsFlightOf(const TVolGPS& track, const TStringNomFitx& book) {
    constexpr std::string_view kPrefix = "FBK:";
    std::string_view name = track.nombre.View();
    if (name.starts_with(kPrefix)) name.remove_prefix(kPrefix.size());
    return track.Vuelo_De_Libro() && name.substr(0, name.find('|')) == book.View();
}

TTempsLocal Now() {
    TTempsLocal now;
    now.Set_Ahora();
    return now;
}

}  // namespace

// It is never destroyed: what elements tell of their end may be gone before it.
TLibro_de_Vuelos& Libro_de_Vuelos() {
    static TLibro_de_Vuelos& book = *new TLibro_de_Vuelos;
    return book;
}

TLibro_de_Vuelos::TLibro_de_Vuelos() : TElementoGPS(OBJ_LogBook, nullptr) {}
TLibro_de_Vuelos::~TLibro_de_Vuelos() { Cierra_(); }

// ---- Opening

bool TLibro_de_Vuelos::Init(DString& error) {
    // True comes back only when the book was open before the call; a fresh attempt answers false.
    // `Guarda` therefore goes on only with `open` already set.
    if (open) return true;
    open = LeeLibro(error);
    return false;
}

bool TLibro_de_Vuelos::LeeLibro(DString&) {
    // The name is filled in although the reading fails, because `IsFlightOf` and `Anyade` need it
    // to tell and name the flights of this book.
    Obten_Nom_Libro(nombre);
    return false;
}

// The configured name comes before the default one. The default is written back to the settings,
// so the next call finds it there and this `const` method can still change the configuration.
bool TLibro_de_Vuelos::Obten_Nom_Libro(TStringNomFitx& name) const {
    if (true_tracks) return name = "TRUE TRACKS!!!", true;
    name = Config->Logbook.Logbook_Name.d_str();
    if (name.strlen()) return true;
    name = "FLYBOOK.FBK";
    name.Set_Path_Exe();
    Config->Logbook.Logbook_Name = name;
    return true;
}

bool TLibro_de_Vuelos::Verifica_Libro_Vuelo() const {
    TStringNomFitx name;
    return Obten_Nom_Libro(name) && TFitxUtils::Verifica_Existencia_Archivo(name);
}

bool TLibro_de_Vuelos::Crea_Libro(DString& error) {
    error = "Internal error: Function canceled: TLibro_de_Vuelos::Crea_Libro  ";
    return false;
}

// The year tree goes before the flights because its months point to them. `next_id_` is left
// alone, so an id from before the closing is not given out again.
void TLibro_de_Vuelos::Cierra_() {
    if (file.Abierto()) file.CierraEx();
    open = false;
    years_.clear();
    flights.Vacia();
}

void TLibro_de_Vuelos::Lee_Lista() {
    // The id is the position in `track_index`, so entries of other kinds leave gaps: track,
    // waypoint, track gives the ids 0 and 2. Flights are appended to what the list holds already.
    for (int i = 0; true_tracks && i < std::ssize(track_index); i++) {
        const TIndexElemRect& entry = track_index[size_t(i)];
        if (entry.kind != OBJ_Track) continue;
        auto flight = std::make_unique<TCabeceraVol>(this);
        flight->Leer_Datos_Index(entry);
        flight->id = i, flight->nombre = entry.file;
        // Keeps the counter above the ids taken from the index, so `Busca_ID_Libre` does not hand
        // out one of them: after the ids 0 and 2 it goes on at 3.
        next_id_ = std::max(next_id_, i + 1);
        flights.Anyade(flight.release());
    }
}

void TLibro_de_Vuelos::SendOnClose() {
    if (database) database->sendOnClose = true;
}

// ---- Adding

bool TLibro_de_Vuelos::RefusesFlights(DString& error) const {
    if (trackserver_client) error = PtrIdiomaDef->Vuelos[126];  // "Flights can't be added to this log book."
    return trackserver_client;
}

// The steps depend on each other: the book's name must be known before `Modifica_Nombre_Vuelo`
// gets it, and the take-off site is sought before `Rellenate` gets the track. On a refusal `id`
// keeps its old value. The answer is 0 either way, so look at `error`.
int TLibro_de_Vuelos::Anyade(TVolGPS& track, DString& error, int& id, const char* mobile,
                             const TTempsLocal* date) {
    if (RefusesFlights(error)) return 0;
    if (!nombre.strlen()) Obten_Nom_Libro(nombre);
    if (!track.despegue.strlen()) Calcula_Nom_Despegue(track);
    auto flight = std::make_unique<TCabeceraVol>(this);
    flight->Rellenate(track, id = Busca_ID_Libre(), mobile, date);
    flight->Modifica_Nombre_Vuelo(track, nombre);
    flight->entered = Now();
    flight->editable = track.sin_track;
    // Asked before the flight joins the list, so the position follows the previous last flight.
    // Afterwards the new flight would be asked for what comes after itself.
    flight->data_position = Get_Posicion_Lista();
    flights.Anyade(flight.release());
    return 0;
}

bool TLibro_de_Vuelos::Guarda(TVolGPS& track, DString& error, int& id, bool, bool) {
    const TRelojTierra busy;
    if (!Init(error) || RefusesFlights(error)) return false;
    // A track that already bears this book's name is not added again; its id is looked up from the
    // name. Any other track is compared by time first, to keep the same flight from being logged
    // twice. The answer is false on each path: success shows in `id`, which is set only when the
    // flight was added or found.
    if (!IsFlightOf(track, nombre)) {
        // "The log book has this flight already."
        if (Busca(track) >= 0)
            error = PtrIdiomaDef->Vuelos[76];
        else
            Anyade(track, error, id, nullptr, nullptr);
    } else if (const int index = Busca_Pos(track.nombre); index >= 0) {
        id = flights[index].id;
    } else {
        error = DString("Saving Track: Track not found in the logbook nom=") << track.nombre;
        RegistraComun(error);
    }
    return false;
}

int TLibro_de_Vuelos::Anyade_Vuelo_Vacio(DString& error) {
    // Tested here as well because `Anyade` answers 0 both for a refusal and for a flight it took,
    // which leaves no way to tell them apart afterwards.
    if (RefusesFlights(error)) return 0;
    TTempsUTC now;
    now.Set_Ahora();
    TVolGPS track;
    track.Crea_Sin_Track(now, TCabeceraVol::kUnrecordedDuration);
    int id;
    Anyade(track, error, id, nullptr, nullptr);
    return -1;
}

// Makes sure that the mobile has an entry for that day: an existing one is left as it is,
// otherwise a flight without points is added.
bool TLibro_de_Vuelos::Abre_Vuelo_Flotas(const char* mobile, const TTempsLocal& day, TVolGPS& track,
                                         DString& error) {
    if (Busca_Pos_Flotas(mobile, day) >= 0) return false;
    TVolGPS empty;
    empty.otra_parte = track.otra_parte, empty.datos_movil = track.datos_movil;
    int id;
    Anyade(empty, error, id, mobile, &day);
    // `track` only lent this pointer, so `empty` must not hold it any more when it is destroyed at
    // the end of the method.
    empty.datos_movil = nullptr;
    return false;
}

// Takes the site of the first flight added that qualifies, not of the nearest: one 9 km away wins
// over a later one 1 km away. A negative distance does not count as near, nor does one of exactly
// 10000 metres. Only the first point of the track is compared, so a track without points gets no
// name.
bool TLibro_de_Vuelos::Calcula_Nom_Despegue(TVolGPS& track) const {
    constexpr double kSameSite = 10000;  // metres
    if (!track.NumeroPuntos()) return false;
    const int index = FirstFlight(flights, [&](const TCabeceraVol& flight) {
        const double metres = Distancia(flight.take_off_point, track.puntos[0].Coord);
        return flight.site.strlen() && metres >= 0 && metres < kSameSite;
    });
    if (index >= 0) track.despegue = flights[index].site;
    return index >= 0;
}

// ---- Finding

int TLibro_de_Vuelos::Busca(const TVolGPS& track) const {
    return FirstFlight(flights, [&](const TCabeceraVol& flight) { return flight.Pertenece_Vuelo(track); });
}

// "A.FBK|12" gives 12. A name without a bar gives -1, which is no id that this class hands out, so
// `Busca_Pos` then finds nothing.
int TLibro_de_Vuelos::Busca_Id_Nom(const TStringNomFitx& name) {
    const int bar = name.strchr('|');
    return bar < 0 ? -1 : name.SubString(bar + 1).atoi();
}

int TLibro_de_Vuelos::Busca_Pos(const TStringNomFitx& name) const {
    return Posicion_Vuelo(Busca_Id_Nom(name));
}

int TLibro_de_Vuelos::Posicion_Vuelo(int id) const {
    return FirstFlight(flights, [&](const TCabeceraVol& flight) { return flight.id == id; });
}

int TLibro_de_Vuelos::Busca_Pos_Flotas(const char* mobile, const TTempsLocal& day) const {
    return FirstFlight(flights, [&](const TCabeceraVol& flight) {
        return Mismo_Dia(flight.take_off, day) && flight.mobile == mobile;
    });
}

bool TLibro_de_Vuelos::Busca_Vuelos(const TVolGPS& track, DString& error) const {
    // Doubles as the sign that a flight was found: it stays empty until one matches.
    DString date;
    for (const TCabeceraVol& flight : flights)
        if (flight.Pertenece_Vuelo(track)) flight.take_off.A_Str_dd_mm_aa(date, "-");
    if (!date.strlen()) return false;
    // "%s overlaps the logged flight of %s."
    error.Dsprintf(PtrIdiomaDef->Vuelos[103], track.FileOrName().c_str(), date.c_str());
    return true;
}

// Only addresses are compared until one matches, so `e` may be null or an element of another kind.
TVolGPS* TLibro_de_Vuelos::TrackOf(const TElementoGPS* e) const {
    const int index = FirstFlight(flights, [&](const TCabeceraVol& flight) { return &flight == e; });
    return index < 0 ? nullptr : flights[index].Track();
}

// Take-offs in 1980, 2015 and 2009 give the one in 2009. Without a dated flight the answer is the
// current time.
TTempsLocal TLibro_de_Vuelos::Hora_Primer_Track() const {
    std::optional<TTempsLocal> first;
    for (const TCabeceraVol& flight : flights)
        if (flight.take_off.Anyo > kLastUndatedYear && (!first || flight.take_off < *first))
            first = flight.take_off;
    return first.value_or(Now());
}

int TLibro_de_Vuelos::Get_Posicion_Lista() const {
    // `Abierto` tells whether there are flights, not whether `open` is set, which is what keeps
    // the index from becoming -1 here.
    return Abierto() ? flights[flights.Numero() - 1].Pos_Siguiente() : kFirstDataPosition;
}

bool TLibro_de_Vuelos::Abre_Vuelo(const TStringNomFitx& name, TVolGPS&, DString& error, DString*) const {
    if (Busca_Pos(name) < 0) error = DString("Opening Track: Track not found in the logbook nom=") << name;
    return false;
}

bool TLibro_de_Vuelos::Abre_Vuelos_Fecha(const TTempsLocal& from, const TTempsLocal&, VectorP<TVolGPS>&,
                                         DString&) const {
    // Tracks cannot be read back, so the answer is true only when that day has no flight to open.
    return FirstFlight(flights,
                       [&](const TCabeceraVol& flight) { return Mismo_Dia(flight.take_off, from); }) < 0;
}

bool TLibro_de_Vuelos::Elimina_Vuelo_Flotas_Fecha(const TTempsLocal& day, DString&, TTempsLocal& latest) {
    constexpr int kEarliestYear = 2004, kEarliestMonth = 6;
    // Goes backwards because removing a flight moves the later ones down a place; going forwards
    // would skip the one after it.
    for (int i = flights.Numero() - 1; i >= 0; i--)
        if (Mismo_Dia(flights[i].take_off, day)) flights.Elimina(i);
    // Must follow the removal at once: the months still point to the flights that are gone. Their
    // lists are emptied without following those pointers.
    Actu_Meses();
    latest = Now();
    latest.Anyo = kEarliestYear, latest.Mes = kEarliestMonth;
    // The day of today may not exist in June: on the 31st the lower bound becomes 30 June 2004.
    // The loop below then raises it to the latest take-off that is left.
    latest.Dia = std::min(latest.Dia, TTemps::Dias_del_Mes(kEarliestMonth, kEarliestYear));
    for (const TCabeceraVol& flight : flights) latest = std::max(latest, flight.take_off);
    return true;
}

// ---- On the map

void TLibro_de_Vuelos::Pinta(IDCcoord& dc) const {
    if (!show_on_map) return;
    for (const TCabeceraVol& flight : flights) flight.Pinta(dc, flight.id == selected_id);
}

bool TLibro_de_Vuelos::Incre_Extremos(TRectCoord& r) {
    if (!show_on_map) return false;
    for (TCabeceraVol& flight : flights) flight.Incre_Extremos(r);
    return true;
}

int TLibro_de_Vuelos::FlightAt(const IDCcoord& dc, int tolerance, const TPointIG& pixel) const {
    if (!show_on_map) return -1;
    return FirstFlight(
        flights, [&](const TCabeceraVol& flight) { return flight.Localiza_Vuelo(dc, tolerance, pixel); });
}

int TLibro_de_Vuelos::Localiza_Vuelo(const IDCcoord& dc, int tolerance, const TPointIG& pixel) const {
    const int index = FlightAt(dc, tolerance, pixel);
    return index < 0 ? -1 : flights[index].id;
}

TCabeceraVol* TLibro_de_Vuelos::Busca_Objeto_en(const IDCcoord& dc, const TPointIG& pixel, int& part) {
    constexpr int kTolerance = 5;
    // The caller learns which flight was hit but no part of it: this stays -1 for a hit as well.
    part = -1;
    const int index = FlightAt(dc, kTolerance, pixel);
    return index < 0 ? nullptr : &flights[index];
}

// ---- As an element

// A year or month that still has flights stays the same element.
void TLibro_de_Vuelos::Actu_Meses() {
    // Works in three steps: empties the lists of the months, files the flights again, then drops
    // the periods that stayed empty. Clearing the whole map instead would destroy elements that
    // others may still refer to.
    for (auto& [number, year] : years_)
        for (auto& [its_number, month] : year.months) month.flights.clear();
    const TTempsLocal now = Now();
    for (TCabeceraVol& flight : flights) {
        const int year = flight.take_off.Anyo, month = flight.take_off.Mes;
        // Pairs compare the year first, then the month. With May 2024 as the present, June 2024 is
        // left out and December 2023 stays; a later day in May 2024 is still listed.
        if (year <= kLastUndatedYear || !flight.take_off.Es_Valido() ||
            std::pair(year, month) > std::pair(now.Anyo, now.Mes))
            continue;
        // `try_emplace` builds a year only when it is missing, and a `std::map` keeps its elements
        // in place while others come and go, so existing years keep their address.
        auto& months = years_.try_emplace(year, *this, year).first->second.months;
        months.try_emplace(month, *this, year, month).first->second.flights.push_back(&flight);
    }
    const auto is_empty = [](const auto& period) { return !period.second.TieneHijos(); };
    // Months go first, so that a year is tested after its empty months have left it.
    for (auto& [number, year] : years_) std::erase_if(year.months, is_empty);
    std::erase_if(years_, is_empty);
}

void TLibro_de_Vuelos::Nom__Elemento(DString& text) {
    text = display_name.strlen() ? display_name.c_str() : PtrIdiomaDef->Vuelos[21800];  // "Log book"
}

TDibIG* TLibro_de_Vuelos::GetIcon(int& index, TStringNomFitx& icon_file) {
    constexpr int kIconBook = 14;
    index = kIconBook, icon_file = "";
    return nullptr;
}

int TLibro_de_Vuelos::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    // Brings the tree up to date first, since adding a flight does not touch it. The children are
    // the elements held in `years_` themselves.
    Actu_Meses();
    for (auto& [number, year] : years_) children.Anyade(year);
    return int(years_.size());
}

// Only addresses are compared: `e` may be gone.
bool TLibro_de_Vuelos::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return &e == this ||
           std::ranges::any_of(years_, [&](const auto& year) { return year.second.Busca_Elemento_GPS(e); }) ||
           FirstFlight(flights, [&](const TCabeceraVol& flight) {
               return &flight == &e || flight.Track() == &e;
           }) >= 0;
}

bool TLibro_de_Vuelos::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    // Copies and elements other than tracks are ignored. The id is dropped and the answer is false
    // in each case, so a refusal shows only in `error`.
    if (int id; !p.copia && child.Tipo() == OBJ_Track) Guarda(static_cast<TVolGPS&>(child), error, id);
    return false;
}

int TLibro_de_Vuelos::PuedeCopiarCortarPegarBorrar() {
    constexpr int kPaste = 4;
    return kPaste;
}

int TLibro_de_Vuelos::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    menu.Anyade_Comanda(CMD_Properties);
    menu.Anyade_Comanda(CMD_ListOfPoints, false, PtrIdiomaDef->Menu[21601]);  // "List"
    menu.Anyade_Comanda(CMD_ShowInFileBrowser);
    return true;
}

void TLibro_de_Vuelos::AddAggregateFields(TCampos& fields) {
    AddFields(fields,
              {CAMPO_BookNumberOfTracks, CAMPO_BookHighestAltitude, CAMPO_BookHighestClimbRate,
               CAMPO_BookHighestSinkRate, CAMPO_BookTotalDuration, CAMPO_BookAverageDuration,
               CAMPO_BookHighestSpeed, CAMPO_BookAverageSpeed, CAMPO_BookDistance, CAMPO_BookTotalClimb});
}

bool TLibro_de_Vuelos::DescribeAggregate(TEnumCampo field, const TTemps& from, const TTemps& to,
                                         TValCampo& value, TParamsRetValCampo& p) const {
    // Emptied before the field is tested, so a caller that goes on after a false answer does not
    // show an old value.
    value.valor = 0, value.texto = "";
    if (!FindAggregate(field)) return false;
    double weight;
    Calcula_Valor_Barra3(field, from, to, value.valor, weight);
    Prepara_String_Campo_S(field, value, p, Magnitud_Campo(field));
    return true;
}

bool TLibro_de_Vuelos::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    // This span stands for the whole book; a take-off before 1992 falls outside it.
    return DescribeAggregate(field, {1992, 1, 1, 0, 0, 0}, {2992, 1, 1, 0, 0, 0}, value, p);
}

void TLibro_de_Vuelos::Hint_Elemento(THintElementoParams& p) {
    p.texto = display_name;
    // `p.indice` holds a flight's id, not its position. If that flight is gone, the hint is just
    // the book's name.
    if (const int index = Posicion_Vuelo(int(p.indice)); index >= 0)
        Obten_Str_Vuelo_Num(index, p.texto << " ", " ");
}

void TLibro_de_Vuelos::Obten_Str_Vuelo_Num(int index, DString& text, const char* separator) {
    // `index` must be a valid position, as it is not checked here.
    flights[index].Obten_Str_Vuelo_Num(text, hint_fields, separator);
}

bool Compon_Nombre_Trackserver(TStringNomFitx& name, const char* country, const TVolGPS& track) {
    constexpr std::pair<const char*, const char*> kCodes[] = {
        {"Paragliding", "PG"},    {"Parapente", "PG"},     {"Paramotor", "PM"},
        {"Hangliding", "HG"},     {"Mountain Bike", "MB"}, {"4x4", "4x4"},
        {"Trekking", "Trekking"}, {"Horse", "Horse"},      {"Quads", "Quads"}};
    // "Switzerland" with "Mountain Bike" becomes "swiss_MB.mdb", "New Zealand" with "Paragliding"
    // becomes "New_Zealand_PG.mdb". `name` is overwritten before the activity is known, so after a
    // false answer it holds just the country and an underscore.
    name = DString(Dstrcmpi(country, "switzerland") == 0 ? "swiss" : country) << "_";
    for (const auto& [activity, code] : kCodes) {
        if (track.tipo_ala.Strcmpi(activity) != 0) continue;
        name.Texto() << code << ".mdb";
        name.Sustituye(' ', '_');
        return true;
    }
    return false;
}
