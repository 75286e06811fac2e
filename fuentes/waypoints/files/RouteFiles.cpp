// Routes in files: RTE of three kinds, GPX, and the task of an IGC file.
#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "elements/filetypes/FileTypes.h"
#include "elements/filetypes/TElemsIO.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "files/TFicheroZKV.h"
#include "files/folders/SafePaths.h"
#include "files/markup/TGestorXML.h"
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "formats/gpx/XmlNames.h"
#include "formats/sentences/TComandaNMEA.h"
#include "formats/sentences/TErrorPr.h"
#include "formats/text/TLectorTXTMapsource.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "settings/TConfig.h"
#include "tracks/contest/TDatosOLC.h"
#include "waypoints/TBalizas.h"
#include "waypoints/files/WaypointLines.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kWgs84 = 0;
constexpr auto kNoRoutes = TIdiomaDefGPS::Rutas(20321);  // "There are no routes in this file"

// Takes the data of an R line: colour, name, width and number, in the order in which Guarda_RTE
// writes them. Words may be missing at the end; what they would have set keeps its value.
void TakeRouteLine(TRuta& route, const char* data) {
    enum { Colour, Name, Width, Number };
    const TPalabrasStr words(DString(data), ",", -1, true);
    if (words.Numero > Colour) route.color = uint32_t(std::atoi(words[Colour]));
    if (words.Numero > Name) {
        TItemXML name("name");
        name.Value = words[Name];
        // The name is decoded only after the line was split, because its own commas are coded in
        // the file so that they don't look like separators.
        name.Value.DescodificaComasRet();
        // A name that merely repeats what the file's name gives isn't kept. So nombre must be set
        // before the R line is read.
        if (name.Value != NameForFile(route.nombre)) KeepGpx(route, name);
    }
    // Held within 0 to 1000: 5000 becomes 1000, and -3 becomes 0.
    if (words.Numero > Width) route.width = std::clamp(std::atoi(words[Width]), 0, 1000);
    if (words.Numero > Number) route.number = std::atoi(words[Number]);
}

// Adds the vertex of a p line to the path of the waypoint read last. After a waypoint that
// couldn't be read lines.last is null, so its vertices are dropped instead of joining the path of
// the waypoint before it.
void TakeVertexLine(TRuta& route, const WaypointLineReader& lines, const char* data) {
    constexpr int kAltitude = 3;
    const TPalabrasStr words(DString(data), " ", kAltitude + 1);
    TPuntoCoord vertex;
    if (!lines.last || !vertex.Lee_Str(words, 0, lines.form) || !vertex.Rellenado()) return;
    if (lines.datum >= 0) vertex.Convierte_Datum(lines.datum, -1);
    vertex.alt = float(Datof(words[kAltitude]));
    // The first vertex creates the path. The index Numero() - 1 fits because lines.last is the
    // waypoint that was appended last.
    if (!lines.last->Polilinea) route.Inserta_Polilinea(new TPolilineaCoords, route.Numero() - 1, false);
    lines.last->Polilinea->AddVertex(vertex);
}

// Appends a waypoint whose position is given in the datum of the file. If the position isn't
// filled, the route stays as it was and the new waypoint is freed; otherwise the route takes it
// over. The altitude is set to kNoAltitude, since the callers have only latitude and longitude to
// give.
void AddWaypoint(TRuta& route, const TPuntoGrados& degrees, int datum, const char* name) {
    auto waypoint = std::make_unique<TBaliza>();
    waypoint->Coord = degrees;
    if (!waypoint->Coord.Rellenado()) return;
    waypoint->Coord.Convierte_Datum(datum, -1);
    waypoint->Coord.alt = TBaliza::kNoAltitude;
    waypoint->nombre = name;
    route.PrepararNuevoWpt(*waypoint);
    route.Anyade(*waypoint.release(), -1, false);
}

// The sentences of a route are numbered from 1.
bool TakeMagellanLegs(const char* line, const TBalizasBase& known, VectorP<TRuta>& routes) {
    TComandaNMEA sentence;
    TErrorPr reason;
    auto piece = std::make_unique<TRuta>();
    int total = 0, index = 0;
    try {
        if (!sentence.Lee(line, reason)) return false;
        sentence.Lee_Ruta_Mag(*piece, known, total, index, true);
    } catch (const TErrorPr&) {
        return false;
    }
    if (index == 1 || !routes.Numero())
        routes.Anyade(piece.release());
    else
        routes[routes.Numero() - 1].Anyade(*piece);
    return true;
}

// Saving it must not write over the claim.
bool Lee_Ruta_OLC(TRuta& route, const TStringNomFitx& file, DString& error) {
    if (!TDatosOLC(route).Lee_OLC(file, error)) return false;
    route.nombre = file;
    route.TeGuarde();
    route.bits.nuevo = true;
    return true;
}

bool IsMagellan(const char* options) {
    return DString(options).strstr(DString("/subtipo=") << int(ST_RTE_Magellan)) >= 0;
}

int TwoDigits(const DString& line, int at) { return line.Mid(at, 2).atoi(); }

}  // namespace

// ---- Reading

bool TRuta::Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    return LeeEx(file, error, monitor, false, nullptr);
}

bool TRuta::LeeEx(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, bool headerOnly,
                  const char*) {
    const TStringNomFitx file = name;  // it may be its own
    // Cleared for every format, so that an earlier reading of an OZI file doesn't keep GravateComo
    // from saving this one.
    readFromOzi = false;
    if (file.es_extension("GPX")) return Lee_GPX(file, error, monitor);
    if (file.es_extension("TXT")) return Lee_TXT(file, error);
    if (file.es_extension("OLC")) return Lee_Ruta_OLC(*this, file, error);
    if (!file.es_extension("RTE")) return UnknownFormat(file, error);
    // Set before the lines are read, because TakeRouteLine compares the name in the R line with
    // it.
    nombre = file;
    TFicheroZKV text;
    return OpenTextForReading(text, file, error) && Lee_RTE(text, error, monitor, headerOnly);
}

// The first line decides which of the three kinds of RTE this is. It has been taken from the file
// by then, so it is handed on to the reader of that kind, which would miss it otherwise.
bool TRuta::Lee_RTE(TFicheroZKV& file, DString& error, TMonitorProc* monitor, bool headerOnly) {
    DString first;
    file.get_linea_CR(first);
    readFromOzi = false;
    if (first.View().starts_with("OziExplorer")) return Lee_OZI(first, file, error);
    if (first.View().starts_with("$PMG")) return Lee_RTE_Magellan(first, file, error);
    ClearWaypoints();
    WaypointLineReader lines(*this, file, headerOnly);
    // WaypointLineReader passes on the lines that it doesn't know. Of these only R and p mean
    // something in a route; other letters are ignored.
    const bool read = lines.Read(first, error, monitor, [&](char letter, const char* data) {
        if (letter == 'R') TakeRouteLine(*this, data);
        if (letter == 'p') TakeVertexLine(*this, lines, data);
    });
    // The legs are measured once, after the last line, because p lines go on changing a path after
    // its waypoint was added. This happens for a reading that failed or was stopped too.
    MeasureLegs();
    return read;
}

// It keeps its name, and the others get numbered ones beside it. A file with several isn't saved over
// unasked.
bool TRuta::BecomeFirstOf(VectorP<TRuta>& routes) {
    // Routes without waypoints don't count. The loop runs backwards, so that removing one doesn't
    // shift those still to be checked.
    for (int i = routes.Numero() - 1; i >= 0; i--)
        if (!routes[i].Numero()) routes.Elimina(i);
    if (!routes.Numero()) return false;
    const TStringNomFitx name = nombre;
    *this = *std::unique_ptr<TRuta>(routes.Eliminado_Objeto(0));
    // The assignment also brought the name of the route that was read; the former name returns
    // unless it was empty.
    if (name.strlen()) nombre = name;
    TeGuarde();
    // With a single route bits.nuevo isn't set here; the callers decide on it afterwards.
    if (!routes.Numero()) return true;
    bits.nuevo = true;
    for (int i = 0; i < routes.Numero(); i++) {
        routes[i].nombre = nombre;
        // This route counts as number 1, so the others start at 2: of three routes in a file, the
        // two others get 2 and 3.
        routes[i].nombre.StrcatNom(DString(" ") << i + 2);
        routes[i].TeGuarde();
        routes[i].bits.nuevo = true;
    }
    otherRoutes = std::make_unique<VectorP<TRuta>>(std::move(routes));
    return true;
}

// A file may hold several routes: an R line begins one, and each W line adds a point to the
// latest. The datum from the header holds for all of them.
bool TRuta::Lee_OZI(const DString& firstLine, TFicheroZKV& file, DString& error) {
    enum { Name = 4, Lat, Lon };
    if (firstLine != "OziExplorer Route File Version 1.0")
        // "Unknown OziExplorer route format"
        return Fail(error, PtrIdiomaDef->DudazUZI[24302]);
    int datum = 0;
    if (!ReadOziHeader(file, datum, error)) return false;
    VectorP<TRuta> routes;
    for (DString line; file.get_linea_CR(line);) {
        const TPalabrasStr words(line, ",", -1, true);
        if (*words[0] == 'R') routes.Anyade(new TRuta);
        // Lon is 6, so a W line needs at least seven words. Shorter ones, and those before the
        // first R line, are passed over without a message.
        if (*words[0] != 'W' || words.Numero <= Lon || !routes.Numero()) continue;
        DString name = words[Name];
        name.Saca_Espacios_AntesDespues();
        // TPuntoGrados takes the longitude first, while the file has the latitude first.
        AddWaypoint(routes[routes.Numero() - 1], {Datof(words[Lon]), Datof(words[Lat])}, datum, name);
    }
    if (!BecomeFirstOf(routes)) return Fail(error, kNoRoutes.c_str());
    // Set after BecomeFirstOf, which assigns another route over this one. While it is set,
    // GravateComo refuses to write an RTE file over the same name, unless the user chose that
    // file.
    readFromOzi = true;
    bits.nuevo = true;
    return true;
}

// Works in a single pass, so the sentence of a route is read with just those waypoints at hand
// that came before it in the file. Sentences of other kinds are passed over and don't count as
// skipped.
bool TRuta::Lee_RTE_Magellan(const DString& firstLine, TFicheroZKV& file, DString& error) {
    TBalizas known;
    VectorP<TRuta> routes;
    int skipped = 0;
    DString line = firstLine;
    do {
        if (line.View().starts_with("$PMGNWPL")) skipped += !ReadMagellanWaypoint(line, known);
        if (line.View().starts_with("$PMGNRTE")) skipped += !TakeMagellanLegs(line, known, routes);
    } while (file.get_linea_CR(line));
    if (!BecomeFirstOf(routes)) return Fail(error, kNoRoutes.c_str());
    // BecomeFirstOf has made sure of at least one waypoint, so FinishReading doesn't fail here: it
    // adds a note on the skipped lines and marks the route as new.
    return !skipped || FinishReading(*this, skipped, file.Nombre(), error);
}

bool TRuta::Lee_GPX(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    VectorP<TElementoGPS> elements;
    TGestorGPXvarno reader;
    if (!reader.Lee(file, file, elements, error, monitor)) return false;
    // Asked before the routes are taken out of elements, which changes the count. Only a file with
    // one element that was read undamaged may be saved over without asking, since saving the route
    // would drop the rest.
    const bool alone = elements.Numero() == 1 && !reader.damaged;
    VectorP<TRuta> routes;
    // The index moves on only past an element that is no route, because taking one out brings the
    // next to the same place. With a track and two routes, i goes to 1 and stays there for both
    // routes.
    for (int i = 0; i < elements.Numero();)
        elements[i].Tipo() == OBJ_Route ? routes.Anyade(static_cast<TRuta*>(elements.Eliminado_Objeto(i)))
                                        : i++;
    // Set before BecomeFirstOf, which keeps this name and derives those of the other routes from
    // it.
    nombre = file;
    // "No rte sections in this file!"
    if (!BecomeFirstOf(routes)) return Fail(error, PtrIdiomaDef->Rutas[20320]);
    bits.nuevo = !alone;
    return true;
}

bool TRuta::Lee_TXT(const TStringNomFitx& file, DString& error) {
    if (!TLectorTXTMapsource::Lee(file, error, nullptr, this, nullptr)) return false;
    nombre = file;
    // GravateComo writes only GPX and RTE, so the route gets a name under which it can be saved.
    nombre.Cambia_Ext("RTE");
    TeGuarde();
    bits.nuevo = true;
    return true;
}

bool TRuta::Lee_GPX_gpx(TItemXML& gpx, DString& error) {
    TItemXML* first = gpx.Busca_Item("rte");
    // "There are no routes in this GPX file!"
    return first ? Lee_GPX_rte(*first, error) : Fail(error, PtrIdiomaDef->DudazUZI[24303]);
}

// Name, colour and the other parts of the route are taken first, then its points. NoteWaysOn comes
// last, when all the points are there.
bool TRuta::Lee_GPX_rte(TItemXML& rte, DString& error) {
    for (int i = 0; i < rte.Numero(); i++) Lee_SubItem_GPX(rte[i]);
    if (!Lee_GPX_wpt(rte, "rtept", error)) return false;
    NoteWaysOn(*this);
    return true;
}

// True only for the name element. Points are left to Lee_GPX_wpt; colour and width are taken out,
// and nearly all else is kept with the route so that AddKeptGpx can write it again.
bool TRuta::Lee_SubItem_GPX(TItemXML& item) {
    if (item.Nombre == "rtept") return false;
    if (item.Nombre == "extensions" || item.Nombre == kEnteredTag) {
        const TPalabrasStr line(item.Nombre == kEnteredTag ? item.Value : DString{item[kEnteredTag]}, ",");
        // The value is colour and width with a comma between, as FillRouteItem writes it; with
        // only one word neither is changed.
        if (line.Numero > 1) color = uint32_t(std::atoi(line[0])), width = std::atoi(line[1]);
    }
    if (item.Nombre != "name") {
        if (item.Nombre != kEnteredTag && !item.IsAttribute) KeepGpx(*this, item);
        return false;
    }
    KeepGpx(*this, item);
    // The name in the file counts only while the route has none, so a name that was set before the
    // reading stays.
    if (!nombre.strlen() && item.Value.strlen()) nombre = NameFromFile(item.Value);
    return true;
}

bool TRuta::LeeStream(TFicheroStreamElementoGPS& s) {
    if (s.formato == StreamText) return Lee_RTE(*s.fichero, s.error, nullptr, false);
    TItemXML gpx("gpx");
    return s.formato == StreamGpx && TGestorXML().Lee(*s.fichero, gpx, s.error) && Lee_GPX_gpx(gpx, s.error);
}

// ---- Writing

bool TRuta::GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                        const char* options) {
    TStringNomFitx file = name;
    file.Anyade_dir_sinotiene(Config->GetDirRutas());
    const bool rte = file.es_extension("RTE");
    // When the user has picked the file himself, writing over the OZI original is allowed.
    if (DString(options).strstr(kFileWasChosen) >= 0) readFromOzi = false;
    if (rte && readFromOzi && file.View() == nombre.View())
        return Fail(error,
                    "VarnoGPS cannot save routes in the OZI original format. To save in VarnoGPS format, "
                    "select 'Save Route As'");
    if (KeptGpx(*this, "name") && !GivenGpxName(*this, nombre).strlen()) {  // renamed within its file
        // The name is worked out before ForgetGpxName drops the one that was kept, and is then
        // kept in its place.
        const DString name = NameInGpx(*this, nombre);
        ForgetGpxName(*this), KeepGpxName(*this, name);
    }
    const NameOfNewFile renamed(*this, file);
    const TStringNomFitx former = std::exchange(nombre, file);  // the name is written into the file
    const bool saved = file.es_extension("GPX") ? Guarda_GPX(file, error, monitor)
                       : !rte                   ? UnknownFormat(file, error)
                       : IsMagellan(options)    ? Guarda_RTE_Magellan(file, error)
                                                : Guarda_RTE(file, error, monitor);
    // A failed save leaves the route under its former name.
    if (!saved) return nombre = former, false;
    // The saved file is no longer in the OZI format, so the next save may go to the same name.
    readFromOzi = false;
    NoteNameInFile(*this);
    TeGuarde();
    return true;
}

bool TRuta::Guarda_RTE(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    return WriteTextFile(file, error, [&](TFicheroZKV& text) { return Guarda_RTE(text, error, monitor); });
}

bool TRuta::Guarda_RTE(TFicheroZKV& file, DString&, TMonitorProc* monitor) {
    const EProyeccion form = WriteTextHeader(file);
    DString name = NameInGpx(*this, nombre);
    name.CodificaComasRet();
    file.fprintf("R  %d,%s,%d,%d\r\n", int(color.color), name.c_str(), width, number);
    // The extents stand before the first waypoint, so that a reading of the header alone can end
    // there.
    WriteExtentsLine(file, *this);
    TMonitorProc::Start(monitor, Numero());
    for (const TBaliza& waypoint : *this) {
        // The p lines must follow their waypoint at once, since TakeVertexLine adds them to the
        // waypoint read last.
        waypoint.Grava_Linea_WPT(file, form, -1, true);
        for (const TPuntoCoord& vertex :
             waypoint.Polilinea ? waypoint.Polilinea->Vertices() : std::span<TPuntoCoord>()) {
            DString position;
            vertex.Graba_Str(position, " ", form);
            file.fprintf("p  %s %.1f\r\n", position.c_str(), vertex.alt);
        }
        // A stop by the user counts as a failed write, which WriteTextFile passes on when it
        // closes the file.
        if (monitor && !monitor->Incre()) return false;
    }
    file.fprintf("\r\n\r\n");
    return true;
}

bool TRuta::Guarda_RTE_Magellan(const TStringNomFitx& file, DString& error) {
    TComandaNMEA_Tx sentence("PMGNRTE", "");
    DString legs;
    // Device names are given to a copy, so the route keeps its own. Both the waypoints and the
    // legs are written from this copy, so that the names in them agree.
    TRuta named;
    named = *this;
    GiveDeviceNames(named);
    sentence.Pon_Ruta_Mag(named, 1, 1);  // one sentence holds the whole route
    sentence.Forma_Str_Enviar(legs);
    return WriteMagellanFile(file,
                             "$PMGNFMT,%RTE,NUM_MSG,ID,FLAG,NUM,NAME,WPT_NAME1,ICON1,WPT_NAME2,ICON2,CHKSUM"
                             "%WPL,LAT,HEMI,LON,HEMI,ALT,UNIT,NAME,MSG,ICON,CHKSUM,%META,ASCII",
                             named, legs, error);
}

bool TRuta::Guarda_GPX(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    return WriteGpxFile(file, *this, error, monitor);
}

void FillRouteItem(TItemXML& rte, const TRuta& route, const TStringNomFitx& file) {
    rte.AddStr("name", NameInGpx(route, route.nombre));
    AddKeptGpx(rte, route);
    // Colour and width are written only if one differs from that of a new route, and then both
    // together, such as 255,3.
    if (const TRuta usual(nullptr); route.color != usual.color || route.width != usual.width)
        AddEntered(*rte.NewItem("extensions"), DString() << int(route.color.color) << ',' << route.width);
    ArrangeGpxItem(rte);
    for (int i = 0; i < route.Numero(); i++) {
        // The index that the new item will get, if AddWaypointItem adds one.
        const int next = rte.Numero();
        AddWaypointItem(rte, "rtept", route[i], file);
        if (rte.Existe(next)) DropOldWayOn(rte[next], route, i);
    }
}

bool TRuta::Guarda_GPX(TItemXML& rte, TMonitorProc* monitor) const {
    FillRouteItem(rte, *this);
    return !TMonitorProc::HayStop(monitor);
}

bool TRuta::GravaStream(TFicheroStreamElementoGPS& s) {
    if (s.formato == StreamText) return Guarda_RTE(*s.fichero, s.error, s.monitor);
    TItemXML gpx("gpx");
    Anyade_Items_GPX_Varno(gpx);
    return s.formato == StreamGpx && Guarda_GPX(*gpx.NewItem("rte"), s.monitor) &&
           TGestorXML().Guarda(*s.fichero, gpx, s.error);
}

// ---- The task of a flight

void TRuta::Guarda_Ruta_IGC_C(TFicheroZKV& file, const TTempsLocal& flight) const {
    constexpr int kIdLength = 4, kMostPoints = 99;
    const TTemps& t = declarationTime;
    DString id;
    // The number is filled up with zeros on the left: 12 becomes 0012. Of a longer one only the
    // first four characters are written below.
    id.rellena('0', std::max(kIdLength - taskId.strlen(), 0));
    // Lee_Ruta_IGC_C reads this line by fixed places, so no width may change. The C, the
    // declaration's date and time and the date of the flight take 19 characters; the number
    // follows at 19, the count at 23 and the name at 25. The count is held to 99 to keep to two
    // digits.
    file.fprintf("C%02d%02d%02d%02d%02d%02d%02d%02d%02d%s%02d%s\r\n", t.Dia, t.Mes, t.Anyo % 100, t.Hora,
                 t.Minuto, int(t.Segundo), flight.Dia, flight.Mes, flight.Anyo % 100,
                 (id << taskId.Mid(0, kIdLength)).c_str(), std::min(Numero(), kMostPoints),
                 nombre.nom_fitx_ext().c_str());
    for (const TBaliza& waypoint : *this) {
        TPuntoCoord position = waypoint.Coord;
        // Positions in IGC files are in WGS 84. Only the copy is converted, not the route's
        // waypoint.
        position.Convierte_Datum(-1, kWgs84);
        DString text;
        TPuntoGrados(position.Lon(), position.Lat()).A_Str_IGC(text);
        file.fprintf("C%s%s\r\n", text.c_str(), waypoint.nombre.c_str());
    }
}

// Must be called with first set for the opening line, which empties the route and fills in the
// declaration; each later call adds one point. The date of the flight and the count of points are
// in the line but aren't read.
void TRuta::Lee_Ruta_IGC_C(const DString& line, bool first) {
    enum {
        Day = 1,
        Month = 3,
        Year = 5,
        Hour = 7,
        Minute = 9,
        Second = 11,
        Id = 19,
        IdLength = 4,
        Text = 25,
        PointName = 18
    };
    TPuntoGrados degrees;
    DString ignored;
    if (first) {
        Vacia();
        // A line beginning with C050624101530 gives day 5, month 6, year 24 and the time 10:15:30.
        declarationTime =
            TTemps(TwoDigits(line, Year), TwoDigits(line, Month), TwoDigits(line, Day), TwoDigits(line, Hour),
                   TwoDigits(line, Minute), float(TwoDigits(line, Second)));
        taskId = line.Mid(Id, IdLength);
        nombre = line.strlen() > Text ? PlainFileName(line.View().substr(Text)) : DString();
    } else if (line.strlen() >= PointName && degrees.Lee_IGC(line.c_str() + 1, ignored) &&
               (degrees.x != 0 || degrees.y != 0)) {
        // The C and the position take 18 characters, so a line of just that length gives a point
        // without a name. Points at zero latitude and longitude aren't added.
        AddWaypoint(*this, degrees, kWgs84, line.SubString(PointName));
    }
    TeGuarde();
}
