// Tracks in element streams, and with them BTRK files; and the plain binary records of points.
#include <cmath>

#include "elements/attachments/TContenedor.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/TrackPoints.h"
#include "formats/container/TBinaryFormatParser.h"
#include "formats/gpx/GpxWriting.h"
#include "tracks/TVolGPS.h"
#include "tracks/TrackCache.h"

namespace {

enum StreamForm { Clipboard = 1, Binary = 2, Gpx = 3, Igc = 4, Trk = 5 };
// The header grows with the version: colour and width in each, categories from 9 on, and from 10
// on their values as int instead of 8 bits, and the two texts. WriteHeader and ReadHeader must
// test the same limits, as nothing in the stream marks what follows.
constexpr int kVersionWithCategories = 9, kVersionWithSummary = 10;
constexpr int kShortestBinaryPoint = 30;

long long BytesLeft(TFicheroZKV& file) { return file.FileSize64() - file.PosActual64(); }

void WriteHeader(TVolGPS& track, TFicheroZKV& file, int version) {
    // ReadHeader takes these values back in this same order.
    file << track.color.color << uint8_t(track.ancho);
    if (version < kVersionWithCategories) return;
    file << track.categorias.Numero();
    for (const TCategoria& category : track.categorias) {
        file << int(category.campo);
        version < kVersionWithSummary ? file << int8_t(category.valor) : file << category.valor;
    }
    if (version < kVersionWithSummary) return;
    DString summary, profile;
    track.GeneraResumen_TRK(summary);
    track.GeneraPerfil_TRK(profile);
    file << summary << profile;
}

bool ReadHeader(TVolGPS& track, TFicheroZKV& file, int version) {
    uint8_t width = 0;
    file >> track.color.color >> width;
    track.ancho = width;
    if (version < kVersionWithCategories) return true;
    int count = 0;
    file >> count;
    // No more categories can be stored than a track has, so a larger or negative count means
    // damaged data, and LeeStream reports it.
    if (count < 0 || count > track.categorias.Numero()) return false;
    for (int i = 0; i < count; i++) {
        int field = 0, value = 0;
        int8_t small = 0;
        file >> field;
        // Read even if no category of the track has this field; otherwise all that follows would
        // be read from the wrong place.
        version < kVersionWithSummary ? file >> small : file >> value;
        for (TCategoria& category : track.categorias)
            if (category.campo == field) category.valor = version < kVersionWithSummary ? small : value;
    }
    if (version < kVersionWithSummary) return true;
    DString summary, profile;
    file >> summary >> profile;
    track.LeeResumen_TRK(summary);
    track.LeePerfil_TRK(profile);
    return true;
}

// In front of the IGC file that the clipboard gets: such files don't keep them.
bool WriteCategories(const TVolGPS& track, TFicheroZKV& file) {
    // Only the values go out, in the order of track.categorias, without the fields they belong to.
    RecordText line;
    line << "LXVG     CATEGORIES:";
    for (const TCategoria& category : track.categorias) line << category.valor << ',';
    return (line << kLineEnd).WriteTo(file);
}

// Behind it: such files round places to 2 m, times to seconds and altitudes to metres, and have no distances.
// Who only reads IGC passes these lines over.
constexpr std::string_view kExactPoint = "LXVG     VERSION POINT:";

bool WriteExactPoints(const TVolGPS& track, TFicheroZKV& file) {
    RecordText lines;
    // One line for each point, in the order of the track, with seven values that TakeExactPoints
    // finds by their place. Nothing but this order and the time ties a line to its point.
    for (const TPuntVol& point : track.puntos) {
        lines << kExactPoint << point.Coord.lon << ',' << point.Coord.lat << ',';
        lines.Fixed(point.Coord.alt, 2) << ',';
        lines.Fixed(point.AlturaGPS, 2) << ',';
        lines.Fixed(point.AlturaBaro, 2) << ',';
        lines.Fixed(point.Temps, 3) << ',';
        lines.Fixed(point.DistAcum, 2) << kLineEnd;
        // Lets a long track go out in portions; the WriteTo behind the loop takes the rest.
        if (!lines.WriteWhenFull(file)) return false;
    }
    return lines.WriteTo(file);
}

void TakeExactPoints(TVolGPS& track, TFicheroZKV& file, long long start) {
    // From the start of the IGC text to the end of the file, as the exact lines stand behind it.
    std::string text(size_t(std::max(file.FileSize64() - start, 0LL)), '\0');
    if (!file.LeeBytesPos(start, text.data(), std::ssize(text))) return;
    size_t at = text.find(kExactPoint);
    for (TPuntVol& point : track.puntos) {
        if (at == text.npos) return;
        std::string_view words[7];
        const std::string_view line = std::string_view(text).substr(at + kExactPoint.size());
        // A line with fewer than seven values ends the exchange; the points before it keep their
        // exact values, the others those of the IGC text.
        if (SplitFields(line.substr(0, line.find('\r')), ',', words) < std::size(words)) return;
        const double time = ParseReal(words[5]);
        // IGC holds whole seconds, so a point at 10.4 s may come back as 10 and differs by 0.4.
        // More than 1 means that the line belongs to another point.
        if (std::abs(time - point.Temps) > 1) return;  // not that track's
        // Must be asked before the place changes: a waypoint that sat on the rounded point moves
        // with it below, while one that stood beside the track stays where it is.
        const bool onLine = point.Baliza() && !IsBeside(*point.Baliza(), point);
        point.Coord.lon = ParseInt(words[0]), point.Coord.lat = ParseInt(words[1]);
        point.Coord.alt = float(ParseReal(words[2])), point.AlturaGPS = float(ParseReal(words[3]));
        point.AlturaBaro = float(ParseReal(words[4])), point.Temps = time;
        point.DistAcum = ParseReal(words[6]);
        if (onLine) MoveWaypointToPoint(point);
        // One further than the last find, or the same line would serve each point.
        at = text.find(kExactPoint, at + 1);
    }
}

}  // namespace

// ---- Streams

bool TVolGPS::GravaStream(TFicheroStreamElementoGPS& s) {
    switch (s.formato) {
        case Clipboard:
            // The order matters: categories in front, then the IGC text, then the exact points
            // that LeeStream looks for behind it. The first part that fails ends the writing.
            return WriteCategories(*this, *s.fichero) && Guarda_IGC(*s.fichero, s.error, false, s.monitor) &&
                   WriteExactPoints(*this, *s.fichero);
        case Igc:
            return Guarda_IGC(*s.fichero, s.error, false, s.monitor);
        case Binary:
            // Only the header: the points have a GravaStream of their own.
            return WriteHeader(*this, *s.fichero, s.version), true;
        case Gpx:
            return WriteGpxTrackDocument(*s.fichero, *this, false, s.error, s.monitor);
        case Trk:
            return Guarda_TRK(*s.fichero, s.monitor);
        default:
            return false;
    }
}

// Gpx can be written but not read here; it ends in the default case.
bool TVolGPS::LeeStream(TFicheroStreamElementoGPS& s) {
    switch (s.formato) {
        case Clipboard:
        case Igc: {
            // Noted before Lee_IGC moves the position; the exact points are searched from here.
            const long long start = s.fichero->PosActual64();
            if (!Lee_IGC(*s.fichero, s.error, s.monitor, false)) return false;
            if (s.formato == Clipboard) TakeExactPoints(*this, *s.fichero, start);
            // Has to follow TakeExactPoints, which changes places, times and distances.
            Recalculate();
            return true;
        }
        case Binary:
            if (ReadHeader(*this, *s.fichero, s.version)) return true;
            s.error = "VarnoGPS Binary file: File is corrupted";
            return false;
        case Trk:
            return LeeFitx(*s.fichero, s.error, s.monitor);
        default:
            return false;
    }
}

bool TPuntVol::GravaStream(TFicheroStreamElementoGPS& s) {
    if (s.formato != Binary) return false;
    // A copy takes the datum of the stream, so that the point in memory stays on the internal one.
    TPuntoCoord position = Coord;
    position.Convierte_Datum(kInternalDatum, s.datum);
    const TBaliza* waypoint = StoredWaypoint(*this);
    const float altitude = IsAltitude(StoredAltitude(*this)) ? Coord.alt : kMissingAltitude;
    *s.fichero << position.lon << position.lat << altitude << Temps.segs << (waypoint != nullptr);
    if (!waypoint) return true;

    TContenedor attachments(nullptr);
    // Also a copy: the logo entry added below is for the stream only and mustn't end up among the
    // attachments of the waypoint.
    if (waypoint->Contenedor) attachments = *waypoint->Contenedor;
    Baliza_to_OldContenedor_Logo(*attachments.Anyade_Archivo("", nullptr, TipoCont_Logo));
    return attachments.GravaStream(s);
}

bool TPuntVol::LeeStream(TFicheroStreamElementoGPS& s) {
    if (s.formato != Binary) return false;
    bool hasWaypoint = false;
    *s.fichero >> Coord.lon >> Coord.lat >> Coord.alt >> Temps.segs >> hasWaypoint;
    // A stream may hold bits that are no finite number. They are replaced before anything is
    // worked out from them, and before Convierte_Datum gets the altitude.
    if (!std::isfinite(Temps.segs)) Temps = 0;
    if (!std::isfinite(Coord.alt)) Coord.alt = kMissingAltitude;
    Coord.Convierte_Datum(s.datum, kInternalDatum);
    if (!hasWaypoint) return true;
    // Fills the attachments first, then OldContenedor_to_Baliza brings what they hold into the
    // waypoint; the reverse of what GravaStream does.
    if (!CreateWaypoint().CreateContenedor()->LeeStream(s)) return false;
    OldContenedor_to_Baliza();
    return true;
}

// ---- BTRK

bool TVolGPS::Guarda_BTRK(const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                          const char* options) {
    TBinaryFormatParserSave container(file);
    // The container wants this order: InitSave, the track with its header, the points, EndSave.
    // After a failure or a cancel EndSave isn't reached.
    if (!container.InitSave(*this, error, options, Numero()) || !container.AddObject(*this, error))
        return false;
    StepCounter progress(monitor, NumeroPuntos());
    for (TPuntVol& point : puntos) {
        if (!container.AddObject(point, error)) return false;
        if (!progress.Step()) return FailAsCancelled(error);
    }
    return container.EndSave(error);
}

bool TVolGPS::Lee_BTRK(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool header_only) {
    TBinaryFormatParserRead container;
    int waypoints = 0;
    if (!container.OpenFileRead(file, error) || !container.InitRead(*this, error, extremos, waypoints) ||
        !container.ReadObject(*this, error))
        return false;

    DString damage;
    // Each round adds a point and reads into it, so the round that fails leaves one too many: with
    // three points in the file four are added, and EliminaUltim takes the last away. With
    // header_only the first point read ends it and stays.
    for (StepCounter progress(monitor, 0); container.ReadObjectPuntVol(puntos.Anyade(), damage);) {
        if (header_only) return true;
        if (!progress.Step()) return FailAsCancelled(error);
    }
    puntos.EliminaUltim();
    // Damage isn't a failure: the points before it are kept, `error` tells of the early end, and
    // the result is true.
    if (damage.strlen()) NoteEarlyEnd(error, file);
    // The summary in the header may have set these two. With points read they are emptied again;
    // header_only has returned before that and keeps them.
    if (NumeroPuntos() > 0) salida_resumen = llegada_resumen = {};
    return true;
}

// ---- Plain records

void TCamposPuntVol::Guarda_BIN(TFicheroZKV& file) const {
    // The count, then the number of each field as int. Lee_BIN of a point needs this same list,
    // since the values are stored without their names.
    file << Numero();
    for (const TCampoPuntVol& field : *this) file << int(field.Campo);
}

bool TCamposPuntVol::Lee_BIN(TFicheroZKV& file) {
    Vacia();
    int count = 0;
    file >> count;
    // Each field takes an int: with 40 bytes left, a count above 10 can't be true. This stops a
    // damaged count before the loop adds fields for it.
    if (count < 0 || count > BytesLeft(file) / int(sizeof(int))) return false;
    for (int field = 0; count > 0; count--) {
        file >> field;
        Anyade(TCampoPuntVol{TEnumCampo(field)});
    }
    return true;
}

void TPuntVol::Guarda_BIN(TFicheroZKV& file, EProyeccion form, const TCamposPuntVol& fields) {
    Coord.Graba(file, form);
    file << TTemps(Temps) << bool(Estado.joined);
    for (const TCampoPuntVol& field : fields) {
        TValCampo value;
        // A value that the point lacks is written as 0, so that the number of values stays that of
        // the fields.
        file << (Retorna_Val_Campo_Global1(field.Campo, value, true, false) ? value.valor : 0.0);
    }
    const TDatosTramoTrack* section = DatosTramo();
    const bool withSection = section && section->IsSet();
    // Tells Lee_BIN whether the four values of the section follow.
    file << withSection;
    if (withSection)
        file << section->Color.color << section->Nombre << section->AnchoPx << section->TipoLinea;
}

void TPuntVol::Lee_BIN(TFicheroZKV& file, EProyeccion form, const TCamposPuntVol& fields) {
    TTemps time;
    bool joined = true, withSection = false;
    Coord.Lee(file, form);
    file >> time >> joined;
    Temps = time;
    Estado.joined = joined;
    for (const TCampoPuntVol& field : fields) {
        TValCampo value;
        DString ignored;
        file >> value.valor;
        // A value that can't be set isn't a failure: the text about it is dropped, and the next
        // one is read from its right place.
        Modifica_Campo_Global2(field.Campo, value, ignored);
    }
    file >> withSection;
    // Section data is created only for a point that had it set.
    if (!withSection) return;
    TDatosTramoTrack& section = CreateSectionData();
    file >> section.Color.color >> section.Nombre >> section.AnchoPx >> section.TipoLinea;
}

bool TVolGPS::Guarda_Puntos_BIN(TFicheroZKV& file, EProyeccion form) {
    campos_punto.Guarda_BIN(file);
    file << NumeroPuntos();
    // The first point has nothing before it to be joined to. This changes the track itself, not
    // just what is written.
    if (NumeroPuntos() > 0) puntos[0].Estado.joined = false;
    for (TPuntVol& point : puntos) point.Guarda_BIN(file, form, campos_punto);
    return true;
}

bool TVolGPS::Lee_Puntos_BIN(TFicheroZKV& file, EProyeccion form) {
    int count = 0;
    if (!campos_punto.Lee_BIN(file)) return false;
    file >> count;
    // The same guard as for the fields: a count that the rest of the file can't hold is refused
    // before points are made.
    if (count < 0 || count > BytesLeft(file) / kShortestBinaryPoint) return false;
    for (; count > 0; count--) {
        TPuntVol point;  // has no track yet that each value would be told to
        point.Lee_BIN(file, form, campos_punto);
        puntos.Anyade(std::move(point));
    }
    // Only the stored values are in place now; the flag marks the track to be calculated anew.
    recalcular = true;
    return true;
}
