#include "formats/FileReading.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "base/TMonitorProc.h"
#include "elements/ElementFactory.h"
#include "elements/filetypes/FileTypes.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/TFicheroZKV.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/RecordText.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "formats/gpx/XmlSink.h"
#include "formats/text/ElevationPoints.h"
#include "formats/text/TextTracks.h"
#include "geo/positions/TRectCoord.h"
#include "net/TInternetZKV.h"
#include "net/http/HttpTransfer.h"

namespace {

// What a program writes into a pipe, until it closes it.
bool CopyPipe(const TStringNomFitx& pipe, const TStringNomFitx& copy, DString& error, TMonitorProc* monitor) {
    constexpr int kStepMs = 100, kMostSilentSteps = 100;
    const int from = open(pipe.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    std::ofstream to(copy.c_str(), std::ios::binary);
    ssize_t size = -1;
    for (int silent = 0; from >= 0 && silent < kMostSilentSteps && to && !TMonitorProc::HayStop(monitor);) {
        char bytes[1 << 16];
        pollfd waiting{from, POLLIN, 0};
        silent += poll(&waiting, 1, kStepMs) == 0;
        size = ::read(from, bytes, sizeof bytes);
        if (size == 0) break;
        if (size > 0) to.write(bytes, size), silent = 0;
    }
    if (from >= 0) close(from);
    if (size == 0 && to.flush()) return true;
    if (!TMonitorProc::HayStop(monitor)) error = PtrIdiomaDef->DudazUZI[20805];  // "The file can't be read."
    return false;
}

// Lists that may be filled later are no data yet.
bool HoldsPositions(TElementoGPS& e) {
    TRectCoord extent;
    return (e.Tipo() != OBJ_Track && e.Tipo() != OBJ_Route && e.Tipo() != OBJ_WaypointFile) ||
           (e.Incre_Extremos(extent) && extent.filled);
}

bool IsOneOf(const TStringNomFitx& name, std::initializer_list<const char*> extensions) {
    return std::ranges::any_of(extensions,
                               [&](const char* extension) { return name.es_extension(extension); });
}

// "HFDTE150723", "B2359504510123N..."; the first line names the recorder: "AXXX001".
bool IsIgcRecord(std::string_view line, bool first) {
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    const auto isCode = [&](char c) { return isDigit(c) || (c >= 'A' && c <= 'Z'); };
    const bool header = line[0] == 'H';
    if (header || line[0] == 'A') {
        const std::string_view code = From(line, header ? 2 : 1, 3);
        return (header || first) && code.size() == 3 && std::ranges::all_of(code, isCode);
    }
    return line.size() > 2 && isDigit(line[1]) && isDigit(line[2]);
}

// "G  WGS 84"; prose may begin with a single letter, too. Files of other programs begin with their name.
bool IsOwnRecord(std::string_view line, bool first) {
    return From(line, 1, 2) == "  " || (first && (line.starts_with("OziExplorer") || line.starts_with('$')));
}

// What a failed download leaves is a web page or a message, whatever its name: not one of its lines belongs
// to the format. Where positions were found, one does, but the reader of CMP takes any line for its values.
bool IsRubbish(const TStringNomFitx& name, bool holdsPositions) {
    const bool igc = name.es_extension("igc"), loc = name.es_extension("loc"),
               own = IsOneOf(name, {"trk", "rte", "wpt", "mrk"}), cmp = name.es_extension("cmp"),
               text = cmp || IsOneOf(name, {"aprs", "hrm", "log", "nmea", "plt"});
    TFicheroZKV file;
    if (!(igc || loc || own || text) || (holdsPositions && (loc || (text && !cmp))) ||
        !file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text))
        return false;
    file.Lee_BOM();
    bool first = true;
    for (DString read; file.get_linea_CR(read);) {
        const std::string_view line = read.View();
        if (line.empty()) continue;
        if (first && !loc && line.starts_with('<')) return true;
        if (holdsPositions && !cmp) return false;
        if (text || (loc   ? line.find("<loc") != line.npos
                     : igc ? IsIgcRecord(line, first)
                           : IsOwnRecord(line, first)))
            return false;
        first = false;
    }
    return !first;
}

bool FailAsRubbish(const TStringNomFitx& name, DString& error) {
    // "%s is damaged, or of another kind than its name says."
    error.Dsprintf(PtrIdiomaDef->DudazUZI[24167], name.nom_fitx_ext().c_str());
    return false;
}

bool FailWithoutPositions(const TStringNomFitx& name, DString& error) {
    error.Dsprintf(PtrIdiomaDef->Vuelos[20502], name.nom_fitx_ext().c_str());  // "%s holds no positions."
    return false;
}

// Fetched once, with progress, however often its reader opens it. It can't be saved where it came from.
bool ReadCopy(TTipoObjetoGPS kind, const TStringNomFitx& address, const char* options,
              VectorP<TElementoGPS>& read, DString& error, TMonitorProc* monitor) {
    const TStringNomFitx name = PlainFileName(address.View().substr(0, address.View().find('?')));
    const TStringNomFitx copy = GestorArchivosTemporales.Nuevo(name);
    const bool fetched = IsWebAddress(address.View())
                             ? TInternetZKV().DescargaHTTP_ZKV_File(address, copy, error, monitor)
                             : CopyPipe(address, copy, error, monitor);
    if (!fetched || TMonitorProc::HayStop(monitor)) return false;
    const bool ok = ReadFile(kind, copy, options, read, error, monitor);
    error.Sustituye(copy, address);  // the user knows only that one
    if (!ok) return false;
    bool holdsAny = false;
    for (TElementoGPS& e : read) holdsAny |= HoldsPositions(e);
    if (!holdsAny) return FailWithoutPositions(name, error);
    for (TElementoGPS& e : read) {
        if (e.nombre == copy) e.nombre = address;
        e.bits.nuevo = true;
    }
    return true;
}

}  // namespace

TTipoObjetoGPS KindByContent(const TStringNomFitx& name, TTipoObjetoGPS byExtension) {
    if (!name.es_extension("txt") || IsWebAddress(name.View())) return byExtension;
    if (IsSentenceLog(name)) return OBJ_Track;
    if (byExtension != OBJ_Map) return byExtension;
    if (IsElevationPoints(name)) return OBJ_ElevationModel;
    TFicheroZKV file;
    DString line;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text)) return byExtension;
    file.Lee_BOM();
    if (file.get_linea(line); line.View().starts_with("Grid\t")) return OBJ_Exchange;
    for (; line.strlen(); file.get_linea(line))
        if (Trimmed(line.View()).starts_with("AC ")) return OBJ_Map;  // an airspace
    return OBJ_TextFile;
}

// Other maps find their picture, or their table, beside their address.
static bool IsWholeMap(const TStringNomFitx& address) {
    const int query = address.strchr('?');
    const TStringNomFitx name = address.SubString(0, query < 0 ? INT_MAX : query);
    return !name.es_extension("shp") &&
           (PlugInFormats.EsFicheroMapa(name) || PlugInFormats.EsFicheroVectImport(name));
}

// Each reader takes its own records.
static bool ReadMapSourceText(const TStringNomFitx& name, VectorP<TElementoGPS>& read, DString& error,
                              TMonitorProc* monitor) {
    for (const TTipoObjetoGPS kind : {OBJ_WaypointFile, OBJ_Route, OBJ_Track}) {
        std::unique_ptr<TElementoGPS> e(CreateElement(kind, nullptr));
        TRectCoord extent;
        if (e && e->Lee(name, error, monitor) && e->Incre_Extremos(extent) && extent.filled)
            read.Anyade(e.release());
    }
    return read.Numero() > 0 || (!error.strlen() && FailWithoutPositions(name, error));
}

bool ReadFile(TTipoObjetoGPS kind, const TStringNomFitx& name, const char* options,
              VectorP<TElementoGPS>& read, DString& error, TMonitorProc* monitor) {
    std::error_code ignored;
    if (IsWebAddress(name.View()) ? kind != OBJ_Map || IsWholeMap(name)
                                  : std::filesystem::is_fifo(name.c_str(), ignored))
        return ReadCopy(kind, name, options, read, error, monitor);
    if (kind == OBJ_Exchange && name.es_extension("txt"))
        return ReadMapSourceText(name, read, error, monitor);
    if (kind == OBJ_Exchange) {
        TGestorGPXvarno reader;
        const bool ok = reader.Lee(name, name, read, error, monitor);
        // What can't be written back whole asks for a name when it is saved.
        const bool writesBack = !reader.damaged && (name.es_extension("gpx") || IsOurExport(name));
        for (TElementoGPS& part : read) part.bits.nuevo = !writesBack || part.Tipo() == OBJ_Map;
        // An empty one of one's own takes what comes; another program's is of no use.
        return ok && (read.Numero() || name.es_extension("gpx"));
    }
    std::unique_ptr<TElementoGPS> e(CreateElement(kind, nullptr));
    if (!e) {
        error = PtrIdiomaDef->DudazUZI[20205];  // "This kind of file can't be opened"
        return false;
    }
    if (!ElemsIO.Abre_Elemento_noTh(*e, name, options, error, monitor)) {
        if (error.strlen() && IsRubbish(name, false)) FailAsRubbish(name, error);
        return false;
    }
    // A saved list without points has its heading; a log that was cut off at once has nothing. Any text may
    // have been taken for a list.
    if ((name.es_extension("txt") || std::filesystem::file_size(name.c_str(), ignored) == 0) &&
        !HoldsPositions(*e))
        return FailWithoutPositions(name, error);
    if (IsRubbish(name, HoldsPositions(*e))) return FailAsRubbish(name, error);
    read.Anyade(e.release());
    return true;
}
