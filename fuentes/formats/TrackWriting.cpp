// Saving a track: the writer for each extension, and the recording that grows in its file.
#include <algorithm>

#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/filetypes/FileTypeTable.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/FreeNames.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/FileStamps.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/PlugInTracks.h"
#include "formats/TrackContent.h"
#include "formats/TrackPoints.h"
#include "formats/gpx/GpxWriting.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "formats/gpx/XmlSink.h"
#include "formats/igc/IgcPoints.h"
#include "formats/igc/IgcSignature.h"
#include "formats/text/TextTracks.h"
#include "formats/trk/TrkPoints.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/WrittenPoints.h"

namespace {

// ---- Whole files

struct Request {
    TVolGPS& track;
    const TStringNomFitx& name;
    DString& error;
    TMonitorProc* monitor;
    const char* options;
};

template <auto write, int mode>
bool IntoOpenFile(const Request& r) {
    return SaveFile(r.name, mode, r.error,
                    [&](TFicheroZKV& file) { return std::invoke(write, r.track, file, r.error, r.monitor); });
}

bool WriteTrk(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    return track.Guarda_TRK(file, monitor) || (TMonitorProc::HayStop(monitor) && FailAsCancelled(error));
}

bool WriteIgc(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    return track.Guarda_IGC(file, error, true, monitor);
}

bool WriteGpx(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    return track.Guarda_GPX(file, error, monitor);
}

bool SaveBinary(const Request& r) {
    if (r.track.nombre.es_extension("BTRK") || !r.track.Modificado())
        return r.track.Guarda_BTRK(r.name, r.error, r.monitor, r.options);
    // "The file has changed. Save it in its own format before you save it as BTRK"
    r.error = PtrIdiomaDef->DudazUZI[24265];
    return false;
}

bool SaveKml(const Request& r) {
    VectorP<TElementoGPS> alone(1, 1, false);
    alone.Anyade(r.track);
    return TGestorGPXvarno().Guarda(r.name, alone, r.error, r.monitor);
}

bool Guarda_PlugIn(const Request& r) {
    if (PlugInFormats.EsFicheroTrack(r.name))
        return PlugInTracks.Guarda_Track(r.track, r.name, r.error, r.monitor);
    // "Unknown file format saving tracks: "
    r.error = DString(PtrIdiomaDef->DudazUZI[24266]) << r.name;
    return false;
}

struct Writer {
    std::string_view extension;
    bool (*write)(const Request&);
    unsigned holds = 0;  // of TrackContent
    bool own = false;    // the file becomes the track's
};

constexpr unsigned kProfile = HasTimes | HasAltitudes, kSports = kProfile | HasSensors;
constexpr unsigned kAllOfOurs = ~unsigned(HasWaypointDetails | HasGpxTexts | HasIgcTexts | HasDistances);
constexpr unsigned kCourse = kSports | HasUnplaced | HasDistances | HasNotes | HasWaypoints;
constexpr unsigned kDrawing = HasAltitudes | HasBreaks | HasNotes | HasWaypoints | HasPlaces;

constexpr auto kWriteCourse = IntoOpenFile<WriteCourse, kWritePlainText>;

constexpr Writer kWriters[] = {
    {"TRK", IntoOpenFile<WriteTrk, kWriteText>, kAllOfOurs | HasDistances, true},
    {"IGC", IntoOpenFile<WriteIgc, kWritePlainText>, kAllOfOurs | HasIgcTexts, true},
    {"BTRK", SaveBinary, kProfile | HasWaypoints | HasFiles | HasUnplaced, true},
    {"PLT", IntoOpenFile<Guarda_PLT, kWriteText>, kProfile | HasBreaks | HasPen, true},
    {"GPX", IntoOpenFile<WriteGpx, kWritePlainText>,
     ~unsigned(HasAirData | HasClimbRates | HasIgcTexts | HasUnplaced), true},
    {"LOG", IntoOpenFile<Guarda_LOG_Magellan, kWritePlainText>, kProfile, true},
    {"KML", SaveKml, kDrawing},
    {"KMZ", SaveKml, kDrawing},
    {"TCX", kWriteCourse, kCourse},
    {"CRS", kWriteCourse, kCourse},
    {"NMEA", IntoOpenFile<Guarda_NMEA, kWritePlainText>, kProfile},
    {"JSON", IntoOpenFile<Guarda_JSON, kWriteText>},
    {"BORDER", IntoOpenFile<Guarda_BORDER, kWriteText>},
};

static_assert(file_types::EveryTrackExtension(
                  [](std::string_view offered) {
                      return offered == "CSV" ||  // any element writes its fields
                             std::ranges::find(kWriters, offered, &Writer::extension) != std::end(kWriters);
                  },
                  file_types::SAVING),
              "The dialogs offer a format for saving tracks (kTrackSteps) that has no row in kWriters.");

Writer WriterFor(const TStringNomFitx& name) {
    for (const Writer& writer : kWriters)
        if (name.es_extension(writer.extension.data())) return writer;
    return {"", Guarda_PlugIn, kSports};
}

bool CanGrow(const TStringNomFitx& name) {
    return name.es_extension("TRK") || name.es_extension("IGC") || name.es_extension("GPX");
}

bool IsThinned(const TVolGPS& track) { return track.puntos_guardados > 0; }

bool HasPositions(const TVolGPS& track) {
    const ExportedPositions positions;
    return std::ranges::any_of(track.puntos,
                               [&](const TPuntVol& point) { return positions.Has(point.Coord); });
}

bool BecomesOwn(const TVolGPS& track, const TStringNomFitx& name) {
    // Of a recording only its file has all points.
    return WriterFor(name).own && (!IsThinned(track) || CanGrow(name));
}

// ---- Recordings

bool AppendLines(TVolGPS& track, TFicheroZKV& file, int first) {
    const std::span<TPuntVol> points = track.puntos.Block().subspan(size_t(first));
    RecordText text;
    if (track.nombre.es_extension("IGC")) {
        IgcPointWriter writer(file.Nombre(), track.campos_punto, track.ultimo_guardado.Segs1970(),
                              track.extra.i_record);
        for (TPuntVol& point : points) writer.Guarda_IGC(text, point);
    } else {
        const TrkPointWriter writer(file.Nombre(), TrkCoordinateForm(), TrkPointWriter::kLiveDecimals);
        for (const TPuntVol& point : points) writer.Crea_Str_TRK(text, point);
    }
    return text.WriteTo(file);
}

// A power cut or a full disk may have left half a line.
bool GoBehindLastLine(TFicheroZKV& file) {
    constexpr long long kLongestLine = 4096;
    const long long size = file.FileSize64(), start = std::max(size - kLongestLine, 0LL);
    std::string tail(size_t(size - start), '\0');
    if (!file.LeeBytesPos(start, tail.data(), std::ssize(tail))) return false;
    const size_t end = tail.find_last_of("\r\n");
    return end == tail.npos || end + 1 == tail.size() ||
           (file.Posicionate64(start + static_cast<long long>(end) + 1) && file.SetEndOfFile());
}

// The end of a file, to be put back when appending to it fails: what has been written would be written again.
struct FileEnd {
    static constexpr long long kLongestChange = 4096;  // that appending makes to what is there

    explicit FileEnd(TFicheroZKV& file) : start(std::max(file.FileSize64() - kLongestChange, 0LL)) {
        bytes.resize(size_t(file.FileSize64() - start));
        file.LeeBytesPos(start, bytes.data(), std::ssize(bytes));
    }
    void PutBack(const TStringNomFitx& name) const {
        TFicheroZKV file;
        if (file.Abre(name, kChangeInPlace) && file.Posicionate64(start) &&
            file.PonTokenBin(bytes.data(), std::ssize(bytes)))
            file.SetEndOfFile();
    }

    long long start;
    std::string bytes;
};

// Into a file that is there: the new points, or at first all of the track behind what the file holds.
bool Continue(TVolGPS& track, bool atFirst, DString& error) {
    const int first = atFirst ? 0 : PointsInFile(track);
    if (first >= track.NumeroPuntos()) return true;
    const bool trk = track.nombre.es_extension("TRK");
    TFicheroZKV file;
    if (!file.Abre(track.nombre, kChangeInPlace, &error)) return false;
    file.Separador = 0;
    const FileEnd before(file);
    const auto write = [&] {
        return !atFirst ? AppendLines(track, file, first)
               : trk    ? track.Guarda_TRK(file, nullptr)
                        : track.Guarda_IGC(file, error, false, nullptr);
    };
    bool written = false;
    if (track.nombre.es_extension("GPX"))
        written = AppendToGpx(file, track, first);
    else if (GoBehindLastLine(file))
        written = trk ? write() : AppendSigned(track, file, write);
    const bool closed = file.CierraEx(true, &error);
    if (closed && !written) TFicheroZKV::ComposeStringError(error, kWriteText, track.nombre);
    if (!closed || !written) {
        before.PutBack(track.nombre);
        track.firma_en_curso = nullptr;  // it has seen the lines that are gone again
        return false;
    }
    if (atFirst) track.puntos_guardados++;  // as after thinning, only the file has all points
    if (trk && !atFirst) track.ActualizaResumen_TRK();
    return true;
}

// The time of a point as its file has it, or just before.
double TimeInFile(const TVolGPS& track, const TPuntVol& point) {
    constexpr double kRounding = 0.06;  // but for IGC's whole seconds
    const double time = point.Temps;
    return track.nombre.es_extension("IGC") ? std::floor(time) : time - kRounding;
}

// Places and sections as the user has them now. Thinning leaves their points alone.
void TakeNotes(TVolGPS& track, int end, TVolGPS& stored) {
    PointBlock& points = stored.puntos;
    for (int k = 0; k < points.Numero(); k++) {
        if (StoredWaypoint(points[k])) points[k].QuitaContenedor();
        stored.CancelaCambioTramoTrackEn(k);
    }
    // A section starts with a copy of the point before.
    const auto hasCopy = [&](int k) {
        return k + 1 < points.Numero() && points[k + 1].Coord == points[k].Coord &&
               points[k + 1].Temps.segs == points[k].Temps.segs;
    };
    for (int i = 0, k = 0; i < end; i++) {
        TPuntVol& point = track.puntos[i];
        const bool isPlace = StoredWaypoint(point);
        if (!isPlace && !point.DatosTramo()) continue;
        while (k < points.Numero() && points[k].Temps < TimeInFile(track, point)) k++;
        if (k == points.Numero()) return;
        if (point.DatosTramo()) {
            if (hasCopy(k)) points[++k].Estado.joined = false;
            points[k].SetSectionData(std::make_unique<TDatosTramoTrack>(*point.DatosTramo()));
        }
        if (isPlace) points[k].QuitaContenedor(), TPuntVol::MueveContenedor(point, points[k]);
    }
}

// The track, led by the older points that only its file still has: those before the first that thinning has
// left alone.
bool Complete(const TVolGPS& track, TVolGPS& whole, DString& error) {
    TVolGPS stored;
    DString note;
    if (!stored.Lee(track.nombre, note, nullptr)) return Fail(error, note);
    int first = std::clamp(track.reduccion_ini + 1, 0, track.NumeroPuntos() - 1);
    const double start = TimeInFile(track, track.puntos[first]);
    while (first > 0 && track.puntos[first - 1].Temps >= start) first--;
    int older = stored.NumeroPuntos();
    while (older > 0 && stored.puntos[older - 1].Temps >= start) older--;
    stored.puntos.ReduceElementosA(older);
    TElementoGPS::TParamsClonate cloning{OBJ_Track, &whole};
    track.Clonate(cloning);
    TakeNotes(whole, first, stored);
    whole.ClearWaypoints();
    whole.puntos.EraseIf([=](int i) { return i < first; });  // which leave no gap or section to the next
    whole.puntos.Splice(0, stored.puntos);
    whole.RecalculateTodo();
    return true;
}

// More has changed than new points at the end: one was moved or deleted, or a clock that was ahead has
// sorted them in before others.
bool WriteAnew(TVolGPS& track, DString& error) {
    track.firma_en_curso = nullptr;  // it has seen the former lines
    const Writer writer = WriterFor(track.nombre);
    if (!IsThinned(track)) return writer.write({track, track.nombre, error, nullptr, nullptr});
    TVolGPS whole;
    if (!Complete(track, whole, error) || !writer.write({whole, track.nombre, error, nullptr, nullptr}))
        return false;
    track.pos_resumen = whole.pos_resumen;
    return true;
}

// Somebody else has changed its file, as another copy of the program that records into it, or that of another
// trip has come back with its stick. Or it is damaged, and holds more.
bool RecordBeside(TVolGPS& track, int keep, DString& error) {
    constexpr int kWarningChangedElsewhere = 17002;
    const TStringNomFitx theirs = track.nombre;
    TVolGPS whole;
    if (IsThinned(track) && !Complete(track, whole, error)) return false;
    const TStringNomFitx own = FreeNameBeside(theirs, PtrIdiomaDef->DudazUZI[20204]);  // "new"
    TVolGPS& written = IsThinned(track) ? whole : track;
    if (!WriterFor(own).write({written, own, error, nullptr, nullptr})) return false;
    track.nombre = own;
    track.firma_en_curso = nullptr;
    MarkWritten(track);
    // "%s is damaged, and stays as it is. What...", "%s has been changed by somebody else. What..."
    const char* const format = PtrIdiomaDef->DudazUZI[FileStamps::HasUnread(theirs) ? 20813 : 20811];
    const DString text =
        DString().Dsprintf(format, theirs.nom_fitx_ext().c_str(), own.nom_fitx_ext().c_str());
    Warning_VarnoGPS(kWarningChangedElsewhere, text, 1);
    return track.GravateAppendReduciendo(error, keep);
}

int ThinningStep() {
    switch (int(Config->TiempoReal.Track_Reduction)) {  // the percentage that goes
        case 0:
            return 1;
        case 50:
            return 2;
        case 90:
            return 10;
        case 95:
            return 20;
        default:
            return 5;
    }
}

// Points up to `reduccion_fin` may be thinned; up to `reduccion_ini` they have been.
void Thin(TVolGPS& track, int keep) {
    constexpr int kLeastBatch = 501;
    track.reduccion_fin = std::max(track.reduccion_fin, track.NumeroPuntos() - 1 - keep);
    const int done = track.reduccion_ini, due = std::min(track.reduccion_fin, track.NumeroPuntos() - 2);
    if (track.reduccion_fin - done < kLeastBatch) return;

    const TThreadBlockElem block(track, true, "GravateAppendReduciendo");
    const int step = ThinningStep();
    const int removed = ThinPoints(track, [&](int i) {
        return i > done && i <= due && i % step != 0 && !track.puntos[i].EsProtected();
    });
    track.reduccion_ini = track.reduccion_fin -= removed;
    track.puntos_guardados += removed;
    if (removed == 0) return;
    track.Post_DatosModificados(&track);
}

// Its disk is full, read-only or gone. In the last case the new file gets what is still known.
bool SaveElsewhere(const Request& r) {
    TVolGPS whole;
    TElementoGPS::TParamsClonate cloning{OBJ_Track, &whole};
    r.track.Clonate(cloning);
    r.error = "";
    ReadWhole(r.track, whole, r.error);
    if (!WriterFor(r.name).write({whole, r.name, r.error, r.monitor, r.options})) return false;
    r.track.pos_resumen = whole.pos_resumen;
    return true;
}

// Only its file has all its points.
bool SaveThinned(const Request& r) {
    constexpr int kKeptPoints = 100000;
    TVolGPS& track = r.track;
    const bool saved = track.GravateAppendReduciendo(r.error, kKeptPoints);
    if (r.name.View() == track.nombre.View()) return saved;
    if (!saved) return SaveElsewhere(r);
    if (r.name.es_extension(track.nombre.extension()))
        return TFitxUtils::Copy(track.nombre, r.name, r.error, true);
    TVolGPS whole;
    if (!Complete(track, whole, r.error)) return false;
    if (!whole.GravateComo(r.name, r.error, r.monitor, r.options)) return false;
    if (r.name.es_extension("TRK")) track.pos_resumen = whole.pos_resumen;
    return true;
}

}  // namespace

bool TVolGPS::GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                          const char* options) {
    if (bits.save_prohibido) {
        error = "datos.obj->bits.save_prohibido";
        return false;
    }
    const TStringNomFitx name = file;  // it may be the track's own
    const Writer writer = WriterFor(name);
    const Request request{*this, name, error, monitor, options};
    const bool thinned = IsThinned(*this);
    if (!(writer.holds & HasUnplaced) && NumeroPuntos() > 0 && !HasPositions(*this)) {
        // "None of its points has a position, and %s..."
        error.Dsprintf(PtrIdiomaDef->DudazUZI[20226], name.extension().c_str());
        return false;
    }
    const NameOfNewFile renamed(*this, name);
    if (!(thinned ? SaveThinned(request) : writer.write(request))) return false;
    if (!BecomesOwn(*this, name)) return true;

    nombre = name;
    if (!nombre_corto.strlen()) NoteNameInFile(*this);
    if (en_vivo || !ultimo_guardado.Es_NULL()) MarkWritten(*this);
    TeGuarde();
    return true;
}

bool TVolGPS::NombreElemNatural() const { return BecomesOwn(*this, nombre); }

// Sentences that receivers write, and that Guarda_LOG_Magellan doesn't.
static bool HasOtherSentences(const TStringNomFitx& log) {
    TFicheroZKV file;
    if (!file.Abre(log, kReadText)) return false;
    for (DString line; file.get_linea_CR(line);)
        if (line.strlen() && !line.View().starts_with("$PMGN")) return true;
    return false;
}

bool ReadWhole(const TVolGPS& track, TVolGPS& whole, DString& error) {
    return !IsThinned(track) || Complete(track, whole, error);
}

void TakeBackThinned(TVolGPS& track) {
    TVolGPS whole;
    DString error;
    if (!IsThinned(track)) return;
    if (!Complete(track, whole, error)) return RegistraComun(error);
    const TThreadBlockElem block(track, true, "TakeBackThinned");
    track.puntos.Vacia();
    track.puntos.Splice(0, whole.puntos);
    track.puntos_guardados = 0;
    track.reduccion_fin = track.reduccion_ini = track.indice_pintado = -1;
    track.RecalculateTodo();
    MarkWritten(track);
    track.Post_DatosModificados(&track);
}

DString LostInTrackFile(const TVolGPS& track, const TStringNomFitx& file) {
    const Writer writer = WriterFor(file);
    unsigned content = ContentOf(track);
    const bool oneLine = !track.nombre_corto.strlen() &&
                         track.comentarios.View().find_first_of(",\r\n") == std::string_view::npos;
    if (file.es_extension("PLT") && oneLine) content &= ~unsigned(HasNotes);  // that its header holds
    unsigned holds = writer.holds;
    if (file.es_extension("IGC") && StaysAsSigned(track)) holds &= ~unsigned(HasFiles);
    DString lost = NamesOf(content & ~holds);
    // Of a file that it doesn't write as its own the program hasn't read all.
    const bool foreign = !writer.own || (file.es_extension("LOG") && HasOtherSentences(file));
    if (foreign && file == track.nombre && !IsOurExport(file)) {
        lost.AddCommaSical(", ");
        lost << PtrIdiomaDef->DudazUZI[20223];  // "parts of the file that this program..."
    }
    return lost;
}

bool TVolGPS::GravateAppendReduciendo(DString& error, int keep) {
    if (bits.save_prohibido) return false;
    if (!CanGrow(nombre)) {
        if (!IsThinned(*this)) return GravateI(error, nullptr);
        error = DString("Error name in GravateAppendReduciendo ") << nombre;
        return false;
    }
    if (NumeroPuntos() == 0) return true;
    if (FileStamps::ChangedElsewhere(nombre) || FileStamps::HasUnread(nombre))
        return RecordBeside(*this, keep, error);

    const bool fileIsThere = TFitxUtils::Tamanyo_Archivo_b(nombre) > 0, isFirst = ultimo_guardado.Es_NULL();
    // One that was open before it went on: its file holds an earlier state.
    const bool wasRead = isFirst && FileStamps::IsRemembered(nombre);
    if (!(!fileIsThere ? WriterFor(nombre).write({*this, nombre, error, nullptr, nullptr})
          : wasRead || (!isFirst && EditedSinceWritten(*this)) ? WriteAnew(*this, error)
                                                               : Continue(*this, isFirst, error)))
        return false;
    TeGuarde();
    Thin(*this, keep);
    MarkWritten(*this);
    return true;
}
