/*
 * Reads and writes the text lines that waypoint and route files share, and tells what a format
 * would lose of a list before it is saved. The reader goes through a file line by line: the letter
 * at the start chooses the meaning, header lines set code page, datum and form for the positions
 * after them, and later lines add to the waypoint read last. Lines that it doesn't know go to the
 * caller's function, which is how routes add their own. The writers open the file, have its
 * content written by a callback and close it whatever the result. Helpers for the OZI, Magellan
 * and GPX formats complete them.
 */
#include "waypoints/files/WaypointLines.h"

#include "base/ErrorTexts.h"
#include "base/TCodePageHelper.h"
#include "base/TMonitorProc.h"
#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "formats/gpx/XmlSink.h"
#include "formats/sentences/TComandaNMEA.h"
#include "formats/sentences/TErrorPr.h"
#include "geo/datums/TListaDatums.h"
#include "settings/TConfig.h"
#include "waypoints/TBalizas.h"
#include "waypoints/WaypointTexts.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Drops the letter and the blanks around the rest: "U  2" gives "2".
DString DataOf(const DString& line) {
    DString data = line.SubString(1);
    data.Saca_EspaciosTabs_AntesDespues();
    return data;
}

}  // namespace

WaypointLineReader::WaypointLineReader(TBalizasBase& list, TFicheroZKV& file, bool headerOnly)
    : list_(list), file_(file), headerOnly_(headerOnly) {}

WaypointLineReader::~WaypointLineReader() = default;

// The caller has already read the first line to find out the format, so it is passed in and
// handled before the next is fetched. A line goes to other only if TakeLine refuses it.
bool WaypointLineReader::Read(DString line, DString& error, TMonitorProc* monitor,
                              const std::function<void(char, const char*)>& other) {
    int known = 0, unknown = 0;
    do {
        const bool taken = line.strlen() && TakeLine(line, error);
        known += taken;
        // Empty lines count as neither known nor unknown.
        unknown += !taken && line.strlen();
        if (!taken && line.strlen() && other) other(line.c_str()[0], DataOf(line));
        ReportPosition(monitor, file_);
        // An unknown datum, an extension that can't be read or a stop by the user ends the reading
        // here, without FinishReading; waypoints added so far stay in the list.
        if (failed_ || TMonitorProc::HayStop(monitor)) return false;
    } while (!finished_ && file_.get_linea_CR(line));
    // A file of nothing but unknown lines is no empty one: it must not be saved over.
    return FinishReading(list_, known || other ? skipped_ : unknown, file_.Nombre(), error);
}

// True means that the letter belongs to this reader, not that its content was good: a bad waypoint
// shows in skipped_, and an error that ends the reading in failed_.
bool WaypointLineReader::TakeLine(const DString& line, DString& error) {
    switch (line[0]) {
        case 'B':
            // Holds for the lines read from here on. A name that isn't known gives 0 and leaves
            // the code page as it was.
            if (const int page = TCodePageHelper::CodepageNameToNum(DataOf(line))) file_.Codepage = page;
            return true;
        case 'G':
            datum = Datums->Obten_Datum_Str(DataOf(line));
            // Without the datum every position that follows would be misplaced, so the reading
            // ends.
            failed_ = datum < 0;
            // "Unknown datum: "
            if (failed_) error << PtrIdiomaDef->DudazUZI[56] << DataOf(line) << "\n" << file_.Nombre();
            return true;
        case 'U':
            form = EProyeccion(DataOf(line).atoi());
            return true;
        case 'z':
            // Extents matter only when the header alone is wanted; otherwise the line is accepted
            // and passed over.
            if (headerOnly_) TakeExtents(DataOf(line));
            return true;
        case 'W':
        case 'm':
            TakeWaypoint(line);
            return true;
        case 'w':
        case 't':
            // Style lines before the first waypoint fill a model, from which later W lines take
            // their properties. After it they belong to the waypoint read last, and are dropped if
            // that one couldn't be read.
            if (!begun_ && !model_) model_ = std::make_unique<TBaliza>();
            if (TBaliza* styled = begun_ ? last : model_.get()) styled->Lee_Linea_WPT_Ext(line);
            return true;
        case 'a':
            // Before the first waypoint these lines describe the list itself, later the waypoint
            // read last.
            if (!begun_) list_.Lee_Linea_Contenedor(line);
            if (last) last->Lee_Linea_Contenedor(line);
            return true;
        case 'e':
            if (line[1] == 'e' || !begun_) return true;
            // If the waypoint couldn't be read, a temporary one reads its extension, so that the
            // file moves past it and the reading can go on behind it.
            failed_ = !(last ? last->ReadExtension(file_, error) : TBaliza().ReadExtension(file_, error));
            return true;
        default:
            return false;
    }
}

void WaypointLineReader::TakeWaypoint(const DString& line) {
    auto waypoint = std::make_unique<TBaliza>();
    DString reason;
    const bool usual = line[0] == 'W';
    // The model comes first, so that what the line itself says can replace it. Lines with m don't
    // use the model.
    if (usual && model_) waypoint->Importa_Props(*model_);
    // Set even if the line turns out to be unreadable; otherwise the lines after it would be taken
    // for those of the list or the model.
    begun_ = true;
    last = nullptr;
    if (usual ? waypoint->Lee_Linea_WPT(line, datum, reason, form)
              : waypoint->Lee_Linea_m(line, datum, reason, form))
        list_.Anyade(*(last = waypoint.release()), -1, false);
    else
        skipped_++;
}

void WaypointLineReader::TakeExtents(const DString& data) {
    const TPalabrasStr edges(data, ",");
    // Only a line with four edges ends the reading. With any other number it goes on, and the
    // waypoints are read as usual.
    finished_ = edges.Numero == 4;
    if (finished_)
        list_.extremos.Importa_LatLon84(Datof(edges[0]), Datof(edges[1]), Datof(edges[2]), Datof(edges[3]));
}

bool OpenTextForReading(TFicheroZKV& file, const TStringNomFitx& name, DString& error) {
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error)) return false;
    // With neither a mark at the start nor a code page set, the text is taken for an old one,
    // until a B line says otherwise.
    if (!file.Lee_BOM() && !file.Codepage) file.Codepage = TCodePageHelper::OldTexts;
    return true;
}

void ReportPosition(TMonitorProc* monitor, TFicheroZKV& file) {
    if (!monitor) return;
    // The total is set at the first report, and again if the file has been read beyond it.
    if (monitor->Position < 0 || monitor->Numero < file.PosActual()) monitor->Numero = file.FileSize();
    monitor->Position = file.PosActual();
}

// Ends a reading and turns skipped lines into a message. With none skipped error isn't touched.
// Otherwise the list is marked as new; if it is empty the reading fails, else it succeeds with a
// note in error. Callers may thus find text in error although the result is true.
bool FinishReading(TBalizasBase& list, int skipped, const TStringNomFitx& file, DString& error) {
    list.TeGuarde();
    if (!skipped) return true;
    list.bits.nuevo = true;
    const DString told = DString().Dsprintf(WT_LinesSkipped.c_str(), file.c_str(), skipped);
    if (!list.Numero()) return Fail(error, told);
    AddNote(error = "", told);
    return true;
}

// Returns the form of the positions, in which the caller must write the lines that follow, as the
// reader expects them so. For form 0 there is no U line.
EProyeccion WriteTextHeader(TFicheroZKV& file) {
    const int form = Config->Coordenadas.Sistema_Guardar;
    if (const char* page = TCodePageHelper::CodepageNumToName(DUString::default_codepage); *page)
        file.fprintf("B  %s\r\n", page);
    file.fprintf("G  %s\r\n", Datums->Indica_Datum_Usado_Internal().c_str());
    if (form) file.fprintf("U  %d\r\n", form);
    return EProyeccion(form);
}

void WriteExtentsLine(TFicheroZKV& file, TElementoGPS& e) {
    TRectCoord extents;
    double west, south, east, north;
    // A list without extents gets no z line.
    if (!e.Incre_Extremos(extents)) return;
    extents.Exporta_LatLon84(west, south, east, north);
    file.fprintf("z  %.6f,%.6f,%.6f,%.6f\r\n", west, south, east, north);
}

bool WriteTextFile(const TStringNomFitx& name, DString& error, const std::function<bool(TFicheroZKV&)>& write,
                   bool withMark) {
    constexpr int kSafely = TFicheroZKV::MF_Write | TFicheroZKV::MF_Text | TFicheroZKV::MF_Safe;
    TFicheroZKV file;
    if (!file.Abre(name, kSafely | (withMark ? 0 : TFicheroZKV::MF_WithoutBom), &error)) return false;
    if (withMark) file.Guarda_BOM(DUString::default_codepage);
    const bool written = write(file);
    // CierraEx stands first, so that the file is closed after a failed write too, and is told of
    // the failure. Success needs both.
    return file.CierraEx(written, &error) && written;
}

namespace {

// What waypoints may have beside name, place and description.
enum Content : unsigned {
    HasFiles = 1,
    HasTimes = 2,
    HasTexts = 4,  // of other programs
    HasStyles = 8,
    HasPaths = 16,
    HasUnread = 32,
    HasLinks = 64,
    HasWarnings = 128,
    HasSymbols = 256,  // beside the usual one
    HasLetters = 512   // that devices don't know
};

// What the writers in WaypointWriters.cpp write of it.
constexpr std::pair<std::string_view, unsigned> kHeldByFormat[] = {
    {"GPX", ~0u},
    {"WPT", ~unsigned(HasTexts)},
    {"BWPT", HasFiles | HasLinks | HasWarnings | HasSymbols | HasLetters},
    {"KML", HasLinks | HasLetters},
    {"KMZ", HasLinks | HasLetters},
    {"UPT", HasSymbols}};

// Collects the bits over the whole list; a single waypoint is enough to set one. HasUnread and
// HasLetters aren't found here: the callers add them for the formats concerned.
unsigned ContentOf(const TBalizasBase& list) {
    const DString usualSymbol = Config->Balizas.Simbolo.d_str();
    unsigned content = 0;
    if (HasKeptGpx(list)) content |= HasTexts;
    for (const TBaliza& waypoint : list) {
        const char* const symbol = waypoint.GetSubString(TBaliza::Symbol);
        if (waypoint.TieneHijos()) content |= HasFiles;
        if (waypoint.Temps >= 1) content |= HasTimes;
        if (!HasUsualLook(waypoint) || waypoint.Fuente) content |= HasStyles;
        if (waypoint.Polilinea) content |= HasPaths;
        if (*waypoint.GetURL()) content |= HasLinks;
        if (HasWarning(waypoint)) content |= HasWarnings;
        if (*symbol && usualSymbol != symbol) content |= HasSymbols;
        const DString comment = waypoint.GetSubString(TBaliza::GpxComment);
        // A comment that only repeats the description isn't counted, as nothing is lost with it.
        if ((comment.strlen() && comment != waypoint.GetSubString(TBaliza::Description)) ||
            *waypoint.GetSubString(TBaliza::GpxType) || *waypoint.GetSubString(TBaliza::LinkText))
            content |= HasTexts;
    }
    return content;
}

DString NamesOf(unsigned content) {
    constexpr auto kTexts = TIdiomaDefGPS::DudazUZI;
    constexpr std::pair<unsigned, LanguageText> kNames[] = {
        {HasLetters, kTexts(20240)},              // "small letters and accents"
        {HasTimes, kTexts(20212)},                // "times"
        {HasLinks | HasWarnings, kTexts(20219)},  // "details of waypoints"
        {HasFiles, kTexts(20220)},                // "attached files"
        {HasTexts, kTexts(20222)},                // "what other programs have written"
        {HasStyles | HasSymbols, kTexts(20224)},  // "styles"
        {HasPaths, kTexts(20227)},                // "the way between the waypoints"
        {HasUnread, kTexts(20223)}};              // "parts of the file that this program..."
    DString names;
    for (const auto& [part, text] : kNames) {
        // Bits that share a text are named once: links and warnings together give "details of
        // waypoints" a single time.
        if (!(content & part)) continue;
        names.AddCommaSical(", ");
        names << text.c_str();
    }
    return names;
}

// One name that differs from its short form for devices is enough.
unsigned LettersOf(const TBalizasBase& list) {
    for (const TBaliza& waypoint : list)
        if (waypoint.nom_curt_GPS() != waypoint.nombre) return HasLetters;
    return 0;
}

}  // namespace

DString LostInWaypointFile(const TBalizas& list, const TStringNomFitx& file) {
    // Starts with all that the list has and strikes out what the format holds. For a WPT file only
    // HasTexts can remain of it; an extension that isn't in the table strikes out nothing.
    unsigned content = ContentOf(list);
    for (const auto& [extension, held] : kHeldByFormat)
        if (file.es_extension(extension.data())) content &= ~held;
    if (file.es_extension("UPT")) content |= LettersOf(list);
    const bool kml = file.es_extension("KML") || file.es_extension("KMZ");
    // The file had none, or holds them: they tell when the new ones were made.
    if (const TElementoGPS* const own = list.GetPersistentElem(); own && own->nombre == file)
        content &= ~unsigned(HasTimes);
    // Unread parts can be lost only when the file that the list came from is written over.
    if (file == list.nombre && ((kml && !IsOurExport(file)) || list.readFromOzi)) content |= HasUnread;
    return NamesOf(content);
}

DString LostInRouteFile(const TRuta& route, const TStringNomFitx& file, bool magellan) {
    const bool gpx = file.es_extension("GPX"), rte = file.es_extension("RTE");
    if (!gpx && !rte) return {};  // no file of routes: saving tells so
    // GPX loses only the paths, and a VarnoGPS RTE file only the texts of other programs. A
    // Magellan file keeps the symbols but loses all the rest, and letters that devices don't know
    // as well.
    unsigned content = ContentOf(route);
    if (gpx) content &= HasPaths;
    if (rte && !magellan) content &= HasTexts;
    if (rte && magellan) content = (content & ~unsigned(HasSymbols)) | LettersOf(route);
    if (route.readFromOzi && file == route.nombre) content |= HasUnread;
    return NamesOf(content);
}

bool WriteGpxFile(const TStringNomFitx& name, TElementoGPS& e, DString& error, TMonitorProc* monitor) {
    VectorP<TElementoGPS> one{1, 1, false};
    one.Anyade(e);
    return TGestorGPXvarno().Guarda(name, one, error, monitor);
}

bool UnknownFormat(const TStringNomFitx& file, DString& error) {
    // "Unknown file format: "
    error = PtrIdiomaDef->DudazUZI[24273];
    error << file;
    return false;
}

// Takes three lines from the file: the datum and two that are passed over. They are read even if
// the datum is unknown.
bool ReadOziHeader(TFicheroZKV& file, int& datum, DString& error) {
    DString line;
    file.get_linea_CR(line);
    datum = Datums->Obten_Datum_Str(line);
    if (datum < 0) error << PtrIdiomaDef->DudazUZI[56] << line;  // "Unknown datum: "
    for (int reserved = 2; reserved; reserved--) file.get_linea_CR(line);
    return datum >= 0;
}

// A sentence can fail by its result or by an exception; both give false, and the list gets
// nothing.
bool ReadMagellanWaypoint(const char* line, TBalizasBase& list) {
    TComandaNMEA sentence;
    TErrorPr reason;
    auto waypoint = std::make_unique<TBaliza>();
    try {
        if (!sentence.Lee(line, reason)) return false;
        sentence.Lee_Baliza_Mag(*waypoint);
    } catch (const TErrorPr&) {
        return false;
    }
    list.Anyade(*waypoint.release(), -1, false);
    return true;
}

bool WriteMagellanFile(const TStringNomFitx& name, const char* format, const TBalizasBase& list,
                       const DString& more, DString& error) {
    // Waypoints are written before more, which holds the legs of a route, because Lee_RTE_Magellan
    // needs them by the time it comes to the legs.
    const auto write = [&](TFicheroZKV& file) {
        file.fprintf("%s\r\n", format);
        for (const TBaliza& waypoint : list) {
            TComandaNMEA_Tx sentence("PMGNWPL", "");
            DString line;
            sentence.Pon_Baliza_Mag(waypoint);
            sentence.Forma_Str_Enviar(line);
            file.fprintf("%s", line.c_str());
        }
        file.fprintf("%s$PMGNCMD,END*3D\r\n", more.c_str());
        return true;
    };
    return WriteTextFile(name, error, write, false);
}
