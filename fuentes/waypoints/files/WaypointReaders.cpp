// Waypoint files of all kinds are read.
#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "elements/attachments/TContenedor.h"
#include "elements/filetypes/FileTypes.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "files/TFicheroZKV.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/markup/TGestorXML.h"
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/TrackAltitudes.h"
#include "formats/container/TBinaryFormatParser.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "formats/gpx/XmlSink.h"
#include "formats/text/TLectorTXTMapsource.h"
#include "settings/TConfig.h"
#include "waypoints/TBalizas.h"
#include "waypoints/WaypointTexts.h"
#include "waypoints/files/WaypointLines.h"

namespace {

// Fills a waypoint list from a file. LeeEx calls LeeEx2, which picks a reader by the extension;
// for WPT and MRK text the first line then decides between three forms. Readers of other programs'
// positions convert them to the internal datum before they enter the list, and a damaged record
// tends to end as a note in `error`, not as a failure. After success LeeEx sets the read-only mark
// and drops derived data. Streams enter at LeeStream and pass by these last steps.
constexpr int kWgs84 = 0;

// Answers true so that a reader can end with it, or chain it after `&&` and have the marks set
// only when reading went well.
bool ReadAsForeign(TBalizas& list) {
    list.TeGuarde();
    list.bits.nuevo = true;
    return true;
}

}  // namespace

bool TBalizas::Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    return LeeEx(file, error, monitor, false, nullptr);
}

bool TBalizas::LeeEx(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, bool headerOnly,
                     const char* options) {
    // Lee_TXT gives `nombre` another extension. If `name` were a reference to it, the read-only
    // check below would look at a different file.
    const TStringNomFitx file = name;  // it may be its own
    if (!LeeEx2(file, error, monitor, headerOnly, options)) return false;
    if (TFitxUtils::IsFileReadOnly(file)) bits.solo_lectura = true;
    ForgetDerived();
    return true;
}

bool TBalizas::LeeEx2(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool headerOnly,
                      const char*) {
    // Cleared before the choice, since a list can be read again from another kind of file;
    // Lee_WPT_OZI sets it.
    readFromOzi = false;
    nombre = file;
    if (file.es_extension("WPT")) return Lee_WPT(file, error, monitor, headerOnly);
    if (file.es_extension("MRK"))  // is only read
        return Lee_WPT(file, error, monitor, headerOnly) && ReadAsForeign(*this);
    if (file.es_extension("BWPT")) return Lee_BWPT(file, error, monitor, headerOnly);
    if (file.es_extension("GPX") || file.es_extension("KMZ") || file.es_extension("KML"))
        return Lee_GPX(file, error, monitor);
    if (file.es_extension("LOC")) return Lee_LOC(file, error);
    if (file.es_extension("TXT")) return Lee_TXT(file, error);
    if (file.es_extension("UPT")) return Lee_UPT_Magellan(file, error);
    if (file.es_extension("GS"))
        return error.Dsprintf(WT_FormatNotSupported.c_str(), "GS", file.c_str()), false;
    // Plug-ins are asked after the built-in formats, so one that claims an extension handled above
    // isn't reached.
    if (PlugInFormats.EsFicheroWpts(file)) return Lee_Wpts_PlugIn(file, error, monitor);
    return UnknownFormat(file, error);
}

// ---- WPT and its relatives

bool TBalizas::Lee_WPT(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, bool headerOnly) {
    TFicheroZKV file;
    return OpenTextForReading(file, name, error) && Lee_WPT(file, error, monitor, headerOnly);
}

bool TBalizas::Lee_WPT(TFicheroZKV& file, DString& error, TMonitorProc* monitor, bool headerOnly) {
    DString first;
    // The first line is consumed to tell the forms apart, so it is handed on to the reader chosen.
    // Clearing comes after the file was opened: one that can't be opened leaves the old waypoints.
    // `headerOnly` matters just for the program's own form.
    file.get_linea_CR(first);
    ClearWaypoints();
    if (first.View().starts_with("OziExplorer")) return Lee_WPT_OZI(first, file, error, monitor);
    if (first.View().starts_with("$Format")) return Lee_WPT_fs(first, file, error, monitor);
    return WaypointLineReader(*this, file, headerOnly).Read(first, error, monitor);
}

bool TBalizasBase::Lee_Linea_Contenedor(const DString& line) {
    // A container is needed to try the line. If it was made for this and the line is refused, it
    // goes again; one that was there before stays, with what it holds.
    const bool had = bool(Contenedor), taken = CreateContenedor()->Lee_Linea_WPT_TRK_IGC(line);
    if (!taken && !had) DeleteContenedor();
    return taken;
}

bool TBalizas::Lee_WPT_OZI(const DString& firstLine, TFicheroZKV& file, DString& error,
                           TMonitorProc* monitor) {
    constexpr std::string_view kKnown[] = {"OziExplorer Waypoint File Version 1.1",
                                           "OziExplorer Waypoint File Version 1.0",
                                           "OziExplorer CE Waypoint File Version 1.0"};
    readFromOzi = true;
    // The whole line must match, so another version number is refused before any waypoint is read.
    if (!std::ranges::count(kKnown, firstLine.View()))
        // "Unknown OziExplorer waypoint format"
        return Fail(error, PtrIdiomaDef->DudazUZI[24301]);
    int datum = 0, skipped = 0;
    if (!ReadOziHeader(file, datum, error)) return false;
    for (DString line, reason; file.get_linea_CR(line); ReportPosition(monitor, file)) {
        if (TMonitorProc::HayStop(monitor)) return false;
        if (!line.strlen()) continue;
        auto waypoint = std::make_unique<TBaliza>(this);
        // The pointer owns the waypoint until the line is accepted; then the list takes it over. A
        // refused one is destroyed at the end of the turn and only counted.
        waypoint->Lee_OZI(line, datum, reason) ? Anyade(*waypoint.release(), -1, false) : skipped++;
    }
    return FinishReading(*this, skipped, file.Nombre(), error) && ReadAsForeign(*this);
}

bool TBalizas::Lee_WPT_fs(const DString& firstLine, TFicheroZKV& file, DString& error,
                          TMonitorProc* monitor) {
    // Four words are used but five are required: "A 31T 430000 4580000" has four, so its position
    // stays unset and the line is passed over without being counted.
    enum { Name, Zone, East, North, Words = 5 };
    if (firstLine != "$FormatUTM") return Fail(error, "VarnoGPS can only read fs-WPT files in $FormatUTM");
    for (DString line; file.get_linea_CR(line); ReportPosition(monitor, file)) {
        if (TMonitorProc::HayStop(monitor)) return false;
        const TPalabrasStr words(line, " ");
        TPuntoCoord position;
        if (words.Numero >= Words) position.Set_UTM(words[Zone], Datof(words[East]), Datof(words[North]));
        if (!position.Rellenado()) continue;
        position.Convierte_Datum(kWgs84, -1);
        position.alt = TBaliza::kNoAltitude;
        TBaliza& waypoint = Anyade();
        waypoint.Coord = position;
        waypoint.SetAllSubStrings(words[Name], nullptr, "Waypoint");
    }
    return ReadAsForeign(*this);
}

// ---- Other formats

bool TBalizas::Lee_BWPT(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool headerOnly) {
    TBinaryFormatParserRead container;
    int announced = 0;
    if (!container.OpenFileRead(file, error) || !container.InitRead(*this, error, extremos, announced))
        return false;
    // Leaves before the clearing, so with `headerOnly` the extents are renewed and the waypoints
    // stay as they were.
    if (headerOnly) return true;
    ClearWaypoints();
    TMonitorProc::Start(monitor, announced);
    DString reason;
    // The size of the list serves as the counter, which is why it must be empty at the start. An
    // announced count of 0 ends at once, as a success.
    while (Numero() < announced) {
        auto waypoint = std::make_unique<TBaliza>(this);
        if (!container.ReadObject(*waypoint, reason)) break;
        Anyade(*waypoint.release(), -1, false);
        if (monitor && !monitor->Incre()) return Fail(error, "Stop");
    }
    TeGuarde();
    if (Numero() >= announced) return true;
    // With 10 announced and 7 read, the note tells of 3 missing out of 10 and the list is kept,
    // marked as new. With none read the same text becomes the error.
    DString told =
        DString().Dsprintf(WT_RecordsMissing.c_str(), file.c_str(), announced - Numero(), announced);
    if (reason.strlen()) told << "\n" << reason;
    if (!Numero()) return Fail(error, told);
    AddNote(error = "", told);
    return ReadAsForeign(*this);
}

bool TBalizas::Lee_GPX(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    VectorP<TElementoGPS> elements;
    TGestorGPXvarno reader;
    reader.merge = false;
    if (!reader.Lee(file, file, elements, error, monitor)) return false;
    int lists = 0;
    bool withoutSymbols = true;  // which the reader has given them since
    for (TElementoGPS& e : elements) {
        if (e.Tipo() != OBJ_WaypointFile) continue;
        auto& list = static_cast<TBalizas&>(e);
        // Stays true only while each list found had nothing but default symbols; a single list
        // with its own makes it false.
        withoutSymbols &= list.defaultSymbols;
        Devora(list);
        lists++;
    }
    // "No waypoints sections in this file!" Without anything else it is a list that was left empty.
    if (!lists && elements.Numero()) return Fail(error, PtrIdiomaDef->Balizas[20320]);
    EndReadGPX();
    // Must follow EndReadGPX, which assigns the flag from the symbols it sees and so takes those
    // filled in by the reader for the file's own.
    defaultSymbols |= withoutSymbols;
    TeGuarde();
    const bool writesBack = file.es_extension("gpx") || IsOurExport(file);
    // Not new only if the format can be written back, the file held one element and nothing was
    // damaged. A GPX with a list and a track has two elements, so its list is new.
    bits.nuevo = !writesBack || elements.Numero() > 1 || reader.damaged;
    return true;
}

void TBalizas::EndReadGPX() {
    const DString usual = Config->Balizas.Simbolo.d_str();
    defaultSymbols = true;
    bool readOnly = false;
    // Two passes, because what the second does to the first waypoint depends on the last one too:
    // whether any has a symbol, and whether any is read-only. One that is read-only makes the list
    // and all the others so.
    for (const TBaliza& waypoint : *this) {
        const char* symbol = waypoint.GetSubString(TBaliza::Symbol);
        defaultSymbols = defaultSymbols && !*symbol;
        readOnly |= waypoint.bits.solo_lectura;
    }
    if (readOnly) bits.solo_lectura = true;
    for (TBaliza& waypoint : *this) {
        waypoint.bits.solo_lectura = readOnly;
        if (*waypoint.GetSubString(TBaliza::Symbol)) continue;
        // Noted before the usual symbol is put in, while the difference can still be seen. If 1 of
        // 3 waypoints has a symbol, the other 2 are noted; if none has, `defaultSymbols` says it
        // for all.
        if (!defaultSymbols) NoteWithoutSymbol(waypoint);
        waypoint.SetSubString(TBaliza::Symbol, usual);
    }
    Lee_Symbol_Global(nombre);
    ForgetDerived();
}

void TBalizas::Lee_Symbol_Global(const TStringNomFitx& file) {
    TStringNomFitx picture;
    // A picture found beside the file replaces the symbols of all waypoints, their own included,
    // so this has to run after the defaults are filled in.
    if (!file.Path_Absoluto() || !FindSideFile(file, "bmp", picture)) return;
    const DString symbol = picture.nom_fitx_sinext();
    for (TBaliza& waypoint : *this) waypoint.SetSubString(TBaliza::Symbol, symbol);
}

bool TBalizas::Lee_LOC(const TStringNomFitx& file, DString& error) {
    TItemXML root("loc");
    if (!TGestorXML().Lee(file, root, error)) return false;
    int unplaced = 0;
    for (int i = 0; i < root.Numero(); i++) {
        const TItemXML *name = root[i].Busca_Item("name"), *place = root[i].Busca_Item("coord");
        if (root[i].Nombre != "waypoint") continue;
        TPuntoCoord position;
        // Both values must hold digits before they are converted, so that an absent one isn't read
        // as a number. The point takes the longitude first.
        if (place && HasDigits((*place)["lat"]) && HasDigits((*place)["lon"]))
            position = TPuntoCoord(TPuntoGrados(Datof((*place)["lon"]), Datof((*place)["lat"])));
        if (!position.Rellenado()) {
            unplaced++;
            continue;
        }
        position.Convierte_Datum(kWgs84, -1);
        position.alt = TBaliza::kNoAltitude;
        TBaliza& cache = Anyade();
        // With the id "GC12" and the title "Old Mill" the name is GC12 and the title becomes the
        // description. Without an id the title is the name and the description stays empty.
        const char* code = name ? (*name)["id"] : "";
        const std::string title(Trimmed(root[i]["name"]));
        cache.Coord = position;
        cache.SetAllSubStrings(*code ? code : title.c_str(), *code ? title.c_str() : "", "traditional cache");
        if (const char* link = root[i]["link"]; *link) cache.SetURL(link);
    }
    NoteUnplacedWaypoints(error, file, unplaced);
    return ReadAsForeign(*this);
}

bool TBalizas::Lee_TXT(const TStringNomFitx& file, DString& error) {
    if (!TLectorTXTMapsource::Lee(file, error, this, nullptr, nullptr)) return false;
    nombre = file;
    // The list from "a.txt" is called "a.WPT" from here on, so that saving it doesn't aim at the
    // text file.
    nombre.Cambia_Ext("WPT");
    return ReadAsForeign(*this);
}

bool TBalizas::Lee_UPT_Magellan(const TStringNomFitx& name, DString& error) {
    TFicheroZKV file;
    if (!OpenTextForReading(file, name, error)) return false;
    int skipped = 0;
    bool mayBeEmpty = false;  // it says that it lists waypoints
    for (DString line; file.get_linea_CR(line);) {
        mayBeEmpty |= line.View().starts_with("$PMGNFMT,%WPL");
        if (line.View().starts_with("$PMGNWPL") && !ReadMagellanWaypoint(line, *this)) skipped++;
    }
    // An empty list is accepted if the format line announced waypoints and none was skipped. If
    // some were skipped and none remains, it is an error; if some remain, FinishReading turns the
    // count into a note.
    if (!Numero() && (skipped || !mayBeEmpty))
        return Fail(error, skipped ? "Error reading Magellan wpts file."
                                   : PtrIdiomaDef->Balizas[20321]);  // "There are no waypoints in this file"
    return FinishReading(*this, skipped, name, error);
}

bool TBalizas::LeeStream(TFicheroStreamElementoGPS& s) {
    // Text goes to the reader that works on an open file, so it may be in any form that one knows.
    // Of GPX just the "wpt" items are taken, and a binary stream is refused.
    if (s.formato == StreamText) return Lee_WPT(*s.fichero, s.error, s.monitor, false);
    TItemXML gpx("gpx");
    return s.formato == StreamGpx && TGestorXML().Lee(*s.fichero, gpx, s.error) &&
           Lee_GPX_wpt(gpx, "wpt", s.error);
}

bool TBalizas::ScanIfFileIsGeoCache(const TStringNomFitx& name) {
    constexpr size_t kLooked = 5000;
    if (name.es_extension("LOC")) return true;
    TFicheroZKV file;
    // Filled with zeros, so a short file, or one that can't be opened, finds no mark. Only the
    // first 5000 bytes count.
    std::string start(kLooked, '\0');
    if (file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary)) file.ReadUpTo(start.data(), kLooked);
    return start.find("groundspeak:") != start.npos || start.find("www.opencaching.") != start.npos;
}
