// Opening a track: the reader for each extension, and what follows every reading.
#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/FileTypeTable.h"
#include "files/archives/Zip.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/PlugInTracks.h"
#include "formats/gpx/GpxReading.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "formats/gpx/XmlSink.h"
#include "formats/text/TLectorTXTMapsource.h"
#include "formats/text/TextTracks.h"
#include "formats/trk/TrkHeader.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/TrackTools.h"
#include "tracks/fields/FieldTexts.h"

namespace {

struct Request {
    // These are references, so a Request lives no longer than the call it is made for. `name` may
    // differ from the name of the track, as it does for a file unpacked from an archive.
    TVolGPS& track;
    const TStringNomFitx& name;
    DString& error;
    TMonitorProc* monitor;
    bool headerOnly;
};

// Readers pass over lines that they don't know. A track without points is a text all the same.
bool IsNoText(TFicheroZKV& file) {
    // Control characters below the tab don't belong in a text, so a single one among the first
    // bytes decides. A reader has already moved through the file, hence the return to its start.
    constexpr int kBytesTried = 1000, kFirstInTexts = '\t';
    file.Posicionate64(0);
    for (int i = 0; i < kBytesTried; i++)
        if (file.fgetc() < kFirstInTexts) return true;
    return false;
}

// Wraps a reader that wants an open file, so that it fits the table of readers. One that accepts
// `headerOnly` gets it, be it a method of the track or a free function. The others are called
// without it and read everything.
template <auto read>
bool FromOpenFile(const Request& r) {
    TFicheroZKV file;
    if (!file.Abre(r.name, kReadText, &r.error, r.monitor)) return false;
    bool found = false;
    if constexpr (std::is_invocable_v<decltype(read), TVolGPS&, TFicheroZKV&, DString&, TMonitorProc*, bool>)
        found = std::invoke(read, r.track, file, r.error, r.monitor, r.headerOnly);
    else
        found = read(r.track, file, r.error, r.monitor);
    // A reader that passes over unknown lines reports success even for binary data. Only a full
    // reading that ends without points is put to the test, since a header alone may well bring
    // none.
    if (!found || r.headerOnly || r.track.NumeroPuntos() > 0 || !IsNoText(file)) return found;
    // "%s holds no positions."
    r.error.Dsprintf(PtrIdiomaDef->Vuelos[20502], r.name.nom_fitx_ext().c_str());
    return false;
}

bool ReadBinary(const Request& r) { return r.track.Lee_BTRK(r.name, r.error, r.monitor, r.headerOnly); }
bool ReadXml(const Request& r) { return r.track.Lee_XML(r.name, r.error, r.monitor); }
bool ReadGpxTrack(const Request& r);
bool Lee_Fugawi_KK(const Request&) { return false; }

// The entry must have the name of the archive: flight.igz is searched for flight.igc. The
// temporary file is given back whether or not unpacking and reading succeed.
bool ReadZippedIgc(const Request& r) {
    TStringNomFitx entry = r.name.nom_fitx_ext();
    entry.Cambia_Ext("igc");
    TStringNomFitx unpacked = GestorArchivosTemporales.Nuevo("igc");
    const bool found = Desenzipa(r.name, entry, unpacked, true);
    if (!found) r.error = "Error unzipping file in IGZ";
    const bool read =
        found && FromOpenFile<&TVolGPS::Lee_IGC>({r.track, unpacked, r.error, r.monitor, r.headerOnly});
    GestorArchivosTemporales.Fin(unpacked);
    return read;
}

// The content decides here, not the extension: a log of sentences goes to the NMEA reader,
// anything else is read as Mapsource text. The latter takes the extension TRK, because no writer
// exists for TXT.
bool Lee_TXT(const Request& r) {
    if (IsSentenceLog(r.name)) return FromOpenFile<Lee_NMEA>(r);
    if (!TLectorTXTMapsource::Lee(r.name, r.error, nullptr, nullptr, &r.track)) return false;
    if (r.error.strlen()) AddNote(r.error, DString(r.error));  // of points that were dropped
    r.track.nombre.Cambia_Ext("TRK");
    return true;
}

// A plug-in either hands over points through the loader, which go into the track, or leaves an IGC
// text that is parsed afterwards. If it fails after some points have arrived, the opening still
// succeeds and carries a note; without points it fails.
bool Lee_Track_PlugIn(const Request& r) {
    if (PlugInFormats.EsFicheroTrack(r.name)) {
        TDataLoaderPlugIn loader = ReceiverOfPoints(r.track);
        *r.track.Category(CAMPO_CategoryActivity) = kActivityWalking;  // unless the file knows more
        DString igc;
        if (!PlugInTracks.Lee_Track(r.name, igc, r.error, loader)) {
            if (!r.track.NumeroPuntos()) return false;
            NoteEarlyEnd(r.error, r.name);  // what came before the damage is worth having
        } else if (igc.strlen() && !r.track.Set_IGC(igc, r.error, r.monitor)) {
            return false;
        }
        if (r.headerOnly || r.track.NumeroPuntos() > 0) return true;
        // "%s holds no positions."
        r.error.Dsprintf(PtrIdiomaDef->Vuelos[20502], r.name.nom_fitx_ext().c_str());
        return false;
    }
    // "Unknown file format opening track: "
    r.error = DString(PtrIdiomaDef->DudazUZI[24267]) << r.name;
    return false;
}

// One row of the table of formats. `writesBack` tells whether the track may be saved to the file
// it came from; LeeEx turns it into the first value of `bits.nuevo`.
struct Reader {
    std::string_view extension;
    bool (*read)(const Request&);
    bool writesBack;  // unless its reader finds otherwise
};

constexpr Reader kReaders[] = {
    {"TRK", FromOpenFile<&TVolGPS::Lee_TRK>, true},
    {"BTRK", ReadBinary, true},
    {"PLT", FromOpenFile<Lee_OZI>, true},
    {"IGC", FromOpenFile<&TVolGPS::Lee_IGC>, true},
    {"IGZ", ReadZippedIgc, false},
    {"GPX", ReadGpxTrack, true},
    {"KML", ReadXml, false},
    {"KMZ", ReadXml, false},
    {"TCX", ReadXml, false},
    {"CRS", ReadXml, false},
    {"CMP", FromOpenFile<Lee_CMP>, false},
    {"FugawiKK", Lee_Fugawi_KK, false},
    {"TXT", Lee_TXT, false},
    {"HRM", FromOpenFile<Lee_Pulso_HRM>, false},
    {"CSV", FromOpenFile<Lee_Pulso_CSV>, false},
    {"APRS", FromOpenFile<Lee_APRS>, false},
    {"NMEA", FromOpenFile<Lee_NMEA>, false},
    {"LOG", FromOpenFile<Lee_LOG_Magellan>, true},
};

static_assert(file_types::EveryTrackExtension([](std::string_view offered) {
                  return std::ranges::find(kReaders, offered, &Reader::extension) != std::end(kReaders);
              }),
              "The dialogs offer a format for opening tracks (kTrackSteps) that has no row in kReaders.");
// The counterpart of the check above, from rows to dialogs. EveryTrackExtension with "is
// different" is true only if no step offers the extension, so its negation means that at least one
// does.
constexpr bool IsOffered(const Reader& reader) {
    constexpr std::string_view kElsewhere[] = {"HRM", "CSV",
                                               "FugawiKK"};  // heart rates have their own dialog
    return std::ranges::count(kElsewhere, reader.extension) ||
           !file_types::EveryTrackExtension([&](auto offered) { return offered != reader.extension; });
}
static_assert(std::ranges::all_of(kReaders, IsOffered),
              "No file is opened by a row of kReaders: its format needs a row in kSubtypes and a step in "
              "kTrackSteps, both in FileTypeTable.h.");

// The extension is passed on as a plain C string, so the rows must hold literals, which end with a
// zero. Whatever has no row is left to the plug-ins, which also report unknown formats.
Reader ReaderFor(const TStringNomFitx& name) {
    for (const Reader& reader : kReaders)
        if (name.es_extension(reader.extension.data())) return reader;
    return {"", Lee_Track_PlugIn, false};
}

// What the first track of a file says of itself.
void TakeDescription(TVolGPS& track, const TVolGPS& first) {
    track.comentarios = first.comentarios;
    ReadEnteredRecords(track, EnteredRecords(first), track.nombre);
    track.namesActivity = first.namesActivity;
    if (first.Contenedor) *track.CreateContenedor(nullptr) = *first.Contenedor;
}

// A full reading takes the common XML path. For a header, the first track gives the description,
// later ones add their notes and files, and all their points are joined without the section data
// that Lee_XML creates.
bool ReadGpxTrack(const Request& r) {
    if (!r.headerOnly) return ReadXml(r);
    VectorP<TElementoGPS> elements;
    if (ReadGpx(r.name, XmlDialect::Gpx, elements, r.error, r.monitor, true) == XmlOutcome::Failed)
        return false;
    bool found = false;
    for (TElementoGPS& element : elements) {
        if (element.Tipo() != OBJ_Track) continue;
        auto& track = static_cast<TVolGPS&>(element);
        if (std::exchange(found, true))
            AddNotesAndFiles(r.track, track, true);
        else
            TakeDescription(r.track, track);
        track.ClearWaypoints();  // they leave with their points
        r.track.puntos.Splice(-1, track.puntos);
    }
    return found;
}

}  // namespace

bool TVolGPS::Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    return LeeEx(file, error, monitor, false, nullptr);
}

// Every opening passes through here: choose the reader, let it fill the track, then compact and
// recalculate unless only the header or "/noRecalc" was asked for.
bool TVolGPS::LeeEx(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool header_only,
                    const char* options) {
    const TStringNomFitx name = file;  // it may be the track's own
    const Reader reader = ReaderFor(name);
    nombre = name;
    recalcular = true;
    // Provisional, since a reader may still set it: a GPX file starts with false, but Lee_XML
    // makes it true if the file holds several elements.
    bits.nuevo = !reader.writesBack && !IsOurExport(name);
    // Kept apart from `error`, so that the caller's text is replaced only if the reader has
    // something to say. A message after a successful reading is a note, and also makes the track
    // ask for a name.
    DString message;
    const bool read = reader.read({*this, name, message, monitor, header_only});
    if (message.strlen()) error = message;
    const bool asksForName = bits.nuevo || message.strlen() > 0;
    if (!read) return bits.nuevo = true, false;

    if (!header_only && DString(options).strstr("/noRecalc") < 0) {
        puntos.Compacta();
        recalcular = true;
        Recalculate(true, false, true, monitor);
        // Cancelling at this stage fails the opening, though the points are already in the track.
        if (TMonitorProc::HayStop(monitor)) return FailAsCancelled(error);
    }
    TeGuarde();
    bits.nuevo = asksForName;
    return true;
}

// Joins all tracks of the file into this one, in their order, and leaves out its other elements.
bool TVolGPS::Lee_XML(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    VectorP<TElementoGPS> elements;
    if (!TGestorGPXvarno().Lee(file, file, elements, error, monitor, nullptr, "/noRecalc")) return false;
    int tracks = 0;
    for (TElementoGPS& element : elements) {
        if (element.Tipo() != OBJ_Track) continue;
        auto& track = static_cast<TVolGPS&>(element);
        if (tracks++ == 0)
            TakeDescription(*this, track);
        else
            AddNotesAndFiles(*this, track, true);
        // A section starts only between points. Tracks with 5, 0 and 4 points give one section, at
        // index 5, with the name and colour of the third; the empty one leaves no mark.
        if (NumeroPuntos() > 0 && track.NumeroPuntos() > 0) {
            track.puntos[0].Estado.joined = false;
            TDatosTramoTrack& section = track.puntos[0].CreateSectionData();
            section.Nombre = track.nombre;
            section.Color = track.color;
        }
        track.ClearWaypoints();  // they leave with their points
        puntos.Splice(-1, track.puntos);
    }
    for (TPuntVol& point : puntos)  // their first track goes
        if (TDatosTramoTrack* section = point.DatosTramo(); section && section->Contenedor)
            section->Contenedor->SetPadre(this);
    if (tracks == 0) {
        error = PtrIdiomaDef->Vuelos[20507];  // "No trk sections in this file!"
        return false;
    }
    VerificaCamposExtra();
    recalcular = true;
    // With other elements beside the tracks, the name changes as well, because this track can't
    // stand for the whole file. Two tracks and nothing else keep the name, but the next line still
    // marks them as new.
    if (tracks < elements.Numero()) nombre.Cambia_Ext("trk");
    if (elements.Numero() > 1) bits.nuevo = true;  // saving must not write over the others unasked
    return true;
}

// Gathers the track's own file and those attached to the track, its waypoints and its sections.
void TVolGPS::Lista_Todos_Archivos(VectorS<TStringNomFitx>& main, VectorS<TStringNomFitx>& attached) {
    main.Anyade(nombre);
    if (nombre.es_extension("btrk")) return;  // it holds them
    if (Contenedor) Contenedor->Lista_Todos_Archivos(main, attached);
    for (TPuntVol& point : puntos) {
        if (TContenedor* files = point.Baliza() ? point.Baliza()->GetContenedor() : nullptr)
            files->Lista_Todos_Archivos(main, attached);
        if (const TDatosTramoTrack* section = point.DatosTramo(); section && section->Contenedor)
            section->Contenedor->Lista_Todos_Archivos(main, attached);
    }
}

bool TVolGPS::GetTitulo(DString& text) {
    Nom__Elemento(text);
    return true;
}
