// IGC, the format of flight recorders: its header records, the program's own L records, and the file as a
// whole.
#include <algorithm>
#include <cmath>

#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "files/io/TFicheroZKVdatos.h"
#include "formats/FileWork.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/igc/IgcPoints.h"
#include "formats/igc/IgcSignature.h"
#include "tracks/TVolGPS.h"
#include "tracks/TrackWidth.h"
#include "tracks/flight/WindPass.h"
#include "waypoints/routes/TRuta.h"

namespace {

// OwnPart cuts kOwn.size() characters off a line with either prefix, so a prefix of another length
// would shift the keys that follow it.
constexpr std::string_view kOwn = "LXVG     ", kFormerOwn = "LVARNOGPS";  // of the same length
constexpr std::string_view kPilotNote = "LPLT", kGpxName = "GPXNAME";
constexpr std::string_view kOwnZone = "TZO", kRecordersZone = "TZN";
// A fix takes 35 characters and at least one for the line end; ReadTrackNote uses this size to
// judge how many points a file can hold.
constexpr int kShortestFix = 36, kUsualLineWidth = 2, kSecondsPerHour = 3600;
// Indices into extra.headers, for records that are saved again as they were read. ReadHeader fills
// Uninterpreted, ReadTrackNote fills Further, KeepRecord fills BeforeFixes, and the C records go
// to Task.
enum KeptHeaders { Uninterpreted, Further, BeforeFixes, Task };

// One table serves both directions. AddTexts writes the whole start, while the reader compares a
// part of it: characters 2 to 4 of an H record ("PLT" in "HFPLTPilot:"), or the first four of the
// program's own records.
struct TextRecord {
    std::string_view start;
    TrackText text;
};

constexpr TextRecord kPilot = {"HFPLTPilot:", TextOf<&TrackHeader::piloto>};
constexpr TextRecord kSiteAndGlider[] = {
    {"HFSITSite:", TextOf<&TrackHeader::despegue>},
    {"HPGTYGliderType:", TextOf<&TrackHeader::tipo_ala>},
    {"HPGIDGliderID:", TextOf<&TrackHeader::id_ala>},
};
constexpr TextRecord kContest[] = {
    {"HFCIDCOMPETITIONID:", TextOf<&TrackHeader::id_concurso>},
    {"HFCCLCOMPETITIONCLASS:", TextOf<&TrackHeader::clase_concurso>},
};
constexpr TextRecord kOptionalHeaders[] = {
    {"HFSCMSecondCrewMember:", TextOf<&TrackHeader::segundo_tripulante>},
    {"HFPRSPRESSALTSENSOR:", TextOf<&TrackHeader::sensor_presion>},
};
// These follow kOwn.
constexpr TextRecord kIcons[] = {
    {"ICON:", TextOf<&TrackHeader::icono>},
    {"3DICON:", TextOf<&TrackHeader::icono_3d>},
};
// The first four letters must differ from those of the other own settings, since ReadOwnSetting
// looks no further: LINK passes beside LINETYPE because K differs from E.
constexpr TextRecord kOwnTexts[] = {
    {"EMAIL:", TextOf<&TrackHeader::email>},
    {"USERID:", TextOf<&TrackHeader::id_usuario>},
    {"POLAR:", TextOf<&TrackHeader::nombre_polar>},
    {"LANDING:", TextOf<&TrackHeader::aterrizaje>},
    {"SHORTNAME:", TextOf<&TrackHeader::nombre_corto>},
    {"LINK:", TextOf<&TrackHeader::enlace>},
};

using Records = std::span<const TextRecord>;

// Skips the H and the letter of the source, so that "HFPLTPilot:" gives "PLT".
std::string_view CodeOf(std::string_view header) { return From(header, 2, 3); }

// ---- Writing

void AddTexts(RecordText& text, TVolGPS& track, Records records, bool alsoEmpty,
              std::string_view prefix = {}) {
    // With alsoEmpty a record goes out even if the track has no value for it; otherwise an empty
    // text leaves no line.
    for (const TextRecord& record : records)
        if (const DString& value = record.text(track); alsoEmpty || value.strlen())
            (text << prefix << record.start).OneLine(value.View()) << kLineEnd;
}

// A record that was read goes back as it was, less the space around it. A new one starts with
// AXVG, by which ReadRecord and IsRecordersOwn tell a file that this program has written.
void AddRecorder(RecordText& text, const TVolGPS& track) {
    if (track.extra.a_record.strlen()) {
        text << Trimmed(track.extra.a_record.View()) << kLineEnd;
        return;
    }
    (text << "AXVG").OneLine(track.serie_gps.View()).OneLine(track.modelo_gps.View());
    if (track.id_gps.strlen()) (text << '|').OneLine(track.id_gps.View());
    text << kLineEnd;
}

// Most recorders have a record of their own for the time zone, which goes with it.
void AddUninterpreted(RecordText& text, const TVolGPS& track, const RecordText& zone) {
    const TPalabrasStr lines(track.extra.headers[Uninterpreted], "\r\n");
    for (int i = 0; i < lines.Numero; i++) {
        const std::string_view line = lines[i];
        // The name before the colon stays and the value gives way to the zone of the track, so
        // that this record can't contradict the HFTZO record above it.
        if (CodeOf(line) == kRecordersZone)
            text << line.substr(0, line.find(':')) << ':' << zone.View() << kLineEnd;
        else
            text << line << kLineEnd;
    }
}

void AddHeaders(RecordText& text, TVolGPS& track) {
    AddTexts(text, track, {&kPilot, 1}, true);
    // The track keeps its offset with the opposite sign to the file's, so it is turned here, and
    // turned back in ReadHeader.
    const int seconds = -RoundIntI(track.Hora_Local_Vol());
    RecordText zone;
    // Whole hours are written as an integer and others as a fraction: 7200 s gives 2, while 19800
    // s leaves 1800 over and is written from 5.5.
    seconds % kSecondsPerHour ? zone.Fixed(double(seconds) / kSecondsPerHour, 2)
                              : zone << seconds / kSecondsPerHour;
    text << "HFTZOTimezone:" << zone.View() << kLineEnd;
    AddTexts(text, track, kSiteAndGlider, true);
    text << "HFDTM100DATUM:WGS-1984" << kLineEnd;
    AddTexts(text, track, kContest, true);
    AddTexts(text, track, kOptionalHeaders, false);
    AddUninterpreted(text, track, zone);
    // The recorder's L records must come before AddOwnRecords: in a rewritten file IsRecordersOwn
    // stops recognising them after the first of the program's own records.
    text << track.extra.headers[Further].View();
}

void AddOwnRecords(RecordText& text, TVolGPS& track) {
    AddTexts(text, track, kIcons, false, kOwn);
    // Three digits for each part, because ReadOwnSetting cuts the value at 0, 3 and 6 without
    // separators.
    const TColorIG colour = track.color;
    (text << kOwn << "COLOR:").Padded(colour.Red(), 3).Padded(colour.Green(), 3).Padded(colour.Blue(), 3)
        << kLineEnd;
    if (track.ancho != kUsualLineWidth) text << kOwn << "WIDTH:" << track.ancho << kLineEnd;
    if (track.ancho_metros > 0) (text << kOwn << "WIDT_M:").Fixed(track.ancho_metros, 1) << kLineEnd;
    if (track.estilo_linea > 0) text << kOwn << "LINETYPE:" << track.estilo_linea << kLineEnd;
    AddTexts(text, track, kOwnTexts, false, kOwn);
    if (const DString name = GivenGpxName(track, track.nombre); name.strlen())
        (text << kOwn << kGpxName << ':').OneLine(name.View()) << kLineEnd;
    // A line of the description becomes an L record without a prefix, and ReadTrackNote takes the
    // L off again.
    const TPalabrasStr description(std::as_const(track.comentarios), "\r\n");
    for (int i = 0; i < description.Numero; i++) text << 'L' << description[i] << kLineEnd;
}

void AddContents(RecordText& text, TVolGPS& track, const IgcPointWriter& writer, const TStringNomFitx& file) {
    DString lines = DString("LXVG POINTSCOUNT:") << track.NumeroPuntos() << "\r\nLXVG COORDBOX:";
    track.GeneraResumen_TRK(lines);
    if (track.Contenedor) track.Contenedor->Guarda_IGC(lines, false, file, nullptr);
    writer.AddDeclaration(lines);
    text << lines.View() << kLineEnd << track.extra.headers[BeforeFixes].View();
}

// Replays kept C records through the parser that reads a file. Just the first line gets the flag
// that begins a task, as ReadRecord does with inTask_.
void ReadTask(TRuta& task, const DString& records) {
    const TPalabrasStr lines(records, "\r\n");
    for (int i = 0; i < lines.Numero; i++) task.Lee_Ruta_IGC_C(lines[i], i == 0);
}

// As it was declared, with the places that it doesn't name; unless it has changed since.
bool WriteTask(const TVolGPS& track, TFicheroZKV& file) {
    // The kept records are parsed again and compared with the present task, so that what the
    // parser rounds or leaves out doesn't count as a change.
    const DString& records = track.extra.headers[Task];
    TRuta declared(nullptr);
    ReadTask(declared, records);
    bool same = declared.Numero() == track.tarea->Numero() && declared.nombre == track.tarea->nombre;
    for (int i = 0; same && i < declared.Numero(); i++) {
        const TBaliza &then = declared[i], &now = (*track.tarea)[i];
        same = then.Coord == now.Coord && then == now;
    }
    // A task made in the program has no kept records; it is written from its places even if it
    // equals the empty one parsed here.
    if (same && records.strlen()) return file.PonTokenBin(records.c_str(), records.strlen());
    track.tarea->Guarda_Ruta_IGC_C(file, track.Hora__Salida_Local());
    return true;
}

// Speeds and winds get columns where points have them. A recording that runs keeps those that its file began
// with.
void DeclareMeasured(TVolGPS& track) {
    // Climb rates get a fourth place for the sign that Set_Valor_Str puts before them: 5.2 m/s is
    // written as +052.
    constexpr int kDigits = 3, kWithSign = 4;
    if (track.en_vivo || !track.ultimo_guardado.Es_NULL()) return;
    const auto any = [&](auto has) { return std::ranges::any_of(track.puntos, has); };
    const auto declare = [&](TEnumCampo field) { track.campos_punto.Anyade(field, kDigits); };
    const bool air = HasOwnAirSpeeds(track), wind = HasOwnWinds(track);
    // A field that is already declared isn't written twice, since Declarable keeps one column for
    // a field.
    if (any([](const TPuntVol& point) { return HasClimbRate(point); }))
        track.campos_punto.Anyade(CAMPO_VerticalSpeed, kWithSign);
    if (any([](const TPuntVol& point) { return point.Estado.satellites > 0; })) declare(CAMPO_Satellites);
    if (any([](const TPuntVol& point) { return point.VelSuelo > 0; })) declare(CAMPO_GroundSpeed);
    if (any([](const TPuntVol& point) { return point.Estado.heading != TFlagsPunt::kNoHeading; }))
        declare(CAMPO_Heading);
    if (air) declare(CAMPO_AirSpeed);
    if (wind) declare(CAMPO_WindDirection), declare(CAMPO_WindSpeed);
}

// All but the security record.
bool Guarda_IGC_2(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    track.VerificaCamposExtra();
    DeclareMeasured(track);
    // The header carries the date of the first point, and the writer starts from the same time, so
    // the first fix doesn't bring a second date record.
    const double start = track.NumeroPuntos() ? std::floor(track.puntos[0].Temps) : 0;
    // The writer lays out its columns here, so DeclareMeasured has to come before it.
    IgcPointWriter writer(file.Nombre(), track.campos_punto, start, track.extra.i_record);

    RecordText text;
    AddRecorder(text, track);
    AddIgcDate(text, start);
    AddHeaders(text, track);
    AddOwnRecords(text, track);
    // The headers must reach the file now, because WriteTask writes to the file directly and not
    // through text.
    if (!text.WriteTo(file)) return false;
    if (track.tarea && !WriteTask(track, file)) return false;
    AddContents(text, track, writer, file.Nombre());

    StepCounter progress(monitor, track.NumeroPuntos());
    for (TPuntVol& point : track.puntos) {
        writer.Guarda_IGC(text, point);
        // Writing in portions keeps the text small however many points the track has.
        if (!text.WriteWhenFull(file)) return false;
        if (!progress.Step()) return FailAsCancelled(error);
    }
    DString version;
    GetSWVersion(version, true);
    return (text << kOwn << "VERSION:" << version.View() << kLineEnd).WriteTo(file);
}

// ---- Reading

std::string_view AfterColon(std::string_view line) {
    // Only the first colon splits the line, so a value such as +05:30 stays whole.
    const size_t colon = line.find(':');
    return colon == line.npos ? std::string_view() : Trimmed(line.substr(colon + 1));
}

// Recorders write it as 5.5 or +05:30.
double ZoneSeconds(std::string_view value) {
    TDifTemps zone;
    // A value that Lee_Hora refuses is read as hours: 5.5 gives 19800 seconds.
    return zone.Lee_Hora(std::string(value).c_str()) ? zone.segs : ParseReal(value) * kSecondsPerHour;
}

// What follows the prefix of one of the program's L records; "" for any other.
std::string_view OwnPart(std::string_view line) {
    return line.starts_with(kOwn) || line.starts_with(kFormerOwn) ? line.substr(kOwn.size())
                                                                  : std::string_view();
}

void AddLine(DString& text, std::string_view line) {
    text.AddCommaSical("\r\n");
    text << ToText(line);
}

// A column of zeros is one that the recorder didn't measure.
void DropUnmeasuredAltitudes(TVolGPS& track) {
    const auto measured = [&](float TPuntVol::*altitude) {
        // One altitude other than 0 anywhere in the track keeps the column, including the zeros in
        // it.
        return std::ranges::any_of(track.puntos, [&](const TPuntVol& point) { return point.*altitude != 0; });
    };
    const bool barometric = measured(&TPuntVol::AlturaBaro), gps = measured(&TPuntVol::AlturaGPS);
    const AltitudeSource source = ChosenAltitudeSource();
    for (TPuntVol& point : track.puntos) {
        if (!barometric) point.AlturaBaro = kMissingAltitude;
        if (!gps) point.AlturaGPS = point.Coord.alt = kMissingAltitude;
        // Missing values must be marked before this, because the point picks its altitude from the
        // columns that are left.
        point.Coord.alt = point.Altura(source);
    }
}

// Some recorders fill the wide columns of speeds with hundredths, which only their size betrays.
void ScaleSpeedsInHundredths(TVolGPS& track) {
    constexpr float kImpossibleSpeed = 500;  // m/s
    const auto faster = [&](float speed) {
        return std::ranges::count_if(
            track.puntos, [=](const TPuntVol& p) { return std::max(p.VelSuelo, p.VelAire()) > speed; });
    };
    // At least a quarter of the points that move must be impossibly fast, so a few bad values
    // don't shrink a good track: with 400 moving points it takes 100. A speed of 10 m/s in
    // hundredths arrives as 1000 and becomes 10 again.
    if (const auto impossible = faster(kImpossibleSpeed); !impossible || impossible < faster(0) / 4) return;
    for (TPuntVol& point : track.puntos) {
        // A negative ground speed, which stands for none, stays negative.
        point.VelSuelo /= 100;
        point.SetAirSpeed(point.VelAire() / 100);
    }
}

// Reads a file in one pass, choosing by the first letter of a line. What a record belongs to
// depends on the state: after a fix, notes and unknown records go to the last point, before it to
// the track. The object holds references to the track and the file and serves for one reading.
class IgcReader {
public:
    IgcReader(TVolGPS& track, TFicheroZKV& file, TMonitorProc* monitor, bool headerOnly)
        : track_(track), file_(file), lines_(file, monitor), headerOnly_(headerOnly) {}

    // Leaves after the first good fix if only the header is wanted. A fix that can't be read is
    // counted and passed over, but one without a date before it ends the reading, as a B record
    // has just the time of day.
    bool Read(DString& error) {
        while (lines_.Next()) {
            if (lines_.Line()[0] != 'B') {
                ReadRecord(lines_.Text());
            } else if (!points_.HasDate()) {
                error = "Record HFDTE is necessary in the file to select a date";
                return false;
            } else if (ReadFix(error) && headerOnly_) {
                // Without a summary in the file, the first fix gives the start time.
                if (track_.salida_resumen.Es_NULL())
                    track_.salida_resumen = TTemps(track_.puntos.Last().Temps);
                return true;
            }
        }
        // The loop ends in the same way when the user cancels, so that is asked before the points
        // are finished.
        if (lines_.Cancelled()) return FailAsCancelled(error);
        NoteSkippedLines(error, file_.Nombre(), skipped_, "Error reading IGC points");
        // False too if there was no B record, as the two lengths then keep their different initial
        // values.
        track_.b_longitud_fija = shortest_ == longest_;

        DropUnmeasuredAltitudes(track_);
        // Speeds come from declared columns, so without columns there is nothing to scale.
        if (track_.campos_punto.Numero()) ScaleSpeedsInHundredths(track_);
        MoveBreaksToSections(track_);
        // Comes last because it reads the file again from its beginning.
        if (track_.firmado) CheckSignature();
        return true;
    }

private:
    bool ReadFix(DString& error) {
        const std::string_view line = lines_.Line();
        // The point is parsed in its place in the track, and taken out again below if the line is
        // no good.
        const bool read = points_.Lee_de_IGC(line, track_.puntos.Anyade(), track_.campos_punto);
        // A last line shorter than an earlier one may still parse, but its columns would be
        // incomplete. The comparison needs longest_ as it was before this line.
        const bool cut = (!read || line.size() < longest_) && lines_.Unfinished();
        shortest_ = std::min(shortest_, line.size());
        longest_ = std::max(longest_, line.size());
        if (read && !cut) return afterFix_ = true;
        track_.puntos.EliminaUltim();
        // A broken end is reported by itself; other bad lines are counted for one message at the
        // end.
        cut ? NoteEarlyEnd(error, file_.Nombre()) : void(skipped_++);
        return false;
    }

    void ReadRecord(const DString& line) {
        switch (line[0]) {
            case 'A':
                return ReadRecorder(line);
            case 'H':
                return ReadHeader(line);
            case 'I':
                track_.extra.i_record = DString(line) << "\r\n";
                // Columns are kept as text for another recorder's file, or if one of them has no
                // field of its own. HasUnknownColumn looks at i_record, which must be set first.
                if (!track_.extra.a_record.View().starts_with("AXVG") || HasUnknownColumn())
                    points_.KeepColumns(ColumnsOf(line));
                // By now declared_ must hold the LXVG FIELD records, to which the column codes
                // with > refer.
                return track_.campos_punto.Lee_CampoI_IGC(line, &declared_);
            case 'C':
                if (!track_.tarea) track_.tarea = std::make_unique<TRuta>(&track_);
                track_.extra.headers[Task] << line << "\r\n";
                // exchange gives false for the first C record alone, which thus begins the task.
                return track_.tarea->Lee_Ruta_IGC_C(line, !std::exchange(inTask_, true));
            case 'G':
                track_.firmado = true;
                track_.registro_g << line;
                return;
            case 'L':
                return afterFix_ ? ReadPointNote(line) : ReadTrackNote(line);
            default:
                return KeepRecord(line);
        }
    }

    // A second column of the same field counts as unknown too, because ColumnsOf gives it no
    // field.
    bool HasUnknownColumn() const {
        return std::ranges::any_of(ColumnsOf(track_.extra.i_record),
                                   [](const IgcColumn& column) { return column.field == CAMPO_None; });
    }

    // Of satellites, events and slow sensors: it stays with the fix before it.
    void KeepRecord(const DString& line) {
        if (headerOnly_) return;
        if (afterFix_)
            KeepIgcRecord(track_.puntos.Last(), line.View());
        else
            track_.extra.headers[BeforeFixes] << line << "\r\n";
    }

    // A recording that is continued has a second header.
    void ReadRecorder(const DString& line) {
        // The extras are cleared before a_record is set, and the following L records count as
        // notes of the track again. The points read so far remain.
        if (afterFix_) afterFix_ = false, track_.comentarios = "", track_.extra = {};
        track_.extra.a_record = DString(line) << "\r\n";
        const bool withMaker = line.View().starts_with("AXXX") || line.View().starts_with("AXVG");
        // AXXX and AXVG are skipped whole, but of other records only the A, so the maker's code
        // stays in the model: AABC123 gives ABC123, and AXVGModel|17 gives Model with the id 17.
        const std::string_view recorder = Trimmed(From(line.View(), withMaker ? 4 : 1));
        const size_t bar = recorder.find('|');
        track_.modelo_gps = ToText(recorder.substr(0, bar));
        if (bar != recorder.npos) track_.id_gps = ToText(recorder.substr(bar + 1));
    }

    void ReadHeader(const DString& line) {
        const std::string_view code = CodeOf(line.View()), value = AfterColon(line.View());
        if (code == "DTE") return points_.ReadDate(line.View());
        if (code == "DTM") return;
        // A recorder says 0 until somebody sets its zone.
        if (const double zone = ZoneSeconds(value);
            code == kOwnZone || (code == kRecordersZone && zone != 0)) {
            // A recorder's zone is stored here and then goes on to Uninterpreted, so that saving
            // can put the current zone into it. The program's own is not kept, since AddHeaders
            // writes it anew.
            track_.hora_local = -zone;
            track_.hora_local_fijada = true;
            if (code == kOwnZone) return;
        }
        // Only the three-letter code counts, not the source letter or the long name: HFPLT and
        // HOPLT both give the pilot.
        for (const Records group :
             {Records(&kPilot, 1), Records(kSiteAndGlider), Records(kContest), Records(kOptionalHeaders)})
            for (const TextRecord& record : group)
                if (record.start.substr(2, 3) == code) return void(record.text(track_) = ToText(value));
        track_.extra.headers[Uninterpreted] << line << "\r\n";
    }

    void ReadTrackNote(const DString& line) {
        const std::string_view text = line.View(), value = AfterColon(text);
        // Set before the tests below, so IsRecordersOwn already sees the current line.
        afterOwn_ |= !OwnPart(text).empty();
        if (text.starts_with("LXVG FIELD")) {
            TCamposPuntVol::Lee_Field_CampoI_IGC(line, declared_);
        } else if (text.starts_with("LXVG POINTSCOUNT")) {
            // The count only reserves room, within what the size of the file allows; the points
            // themselves come from the B records.
            if (!headerOnly_) track_.puntos.Num_Maximo(lines_.Plausible(ParseInt(value), kShortestFix));
        } else if (text.starts_with("LXVG COORDBOX")) {
            if (headerOnly_) track_.LeeResumen_TRK(ToText(value));
        } else if (OwnPart(text).starts_with("TRA")) {
            track_.Lee_Linea_Contenedor(line);
        } else if (IsRecordersOwn(text)) {
            track_.extra.headers[Further] << line << "\r\n";
        } else if (!ReadOwnSetting(OwnPart(text), value)) {
            // A line that nothing above recognises becomes part of the description, without its L.
            AddLine(track_.comentarios, text.substr(1));
        }
    }

    // Its settings, under its maker's code: they go back into the file, but are no notes of the pilot.
    // In a file that this program has written that code follows ours, and the notes follow our records.
    bool IsRecordersOwn(std::string_view text) const {
        const std::string_view recorder = track_.extra.a_record.View();
        const bool rewritten = recorder.starts_with("AXVG");
        // In a rewritten file the maker's code follows AXVG, otherwise the A. After AABC123, the
        // record LABCVOLUME:3 is the recorder's own. A shorter A record names no maker.
        const std::string_view maker = From(recorder, rewritten ? 4 : 1, 3);
        return !(rewritten && afterOwn_) && OwnPart(text).empty() && maker.size() == 3 &&
               From(text, 1, 3) == maker;
    }

    bool ReadOwnSetting(std::string_view own, std::string_view value) {
        // Four letters decide here, before the settings below are tried.
        for (const Records group : {Records(kIcons), Records(kOwnTexts)})
            for (const TextRecord& record : group)
                if (own.starts_with(record.start.substr(0, 4)))
                    return record.text(track_) = ToText(value), true;
        // 255128000 gives red 255, green 128 and blue 0.
        if (own.starts_with("COLOR"))
            track_.color = TColorIG(ParseInt(From(value, 0, 3)), ParseInt(From(value, 3, 3)),
                                    ParseInt(From(value, 6, 3)));
        else if (own.starts_with("WIDTH"))
            track_.ancho = std::min(ParseInt(value), kWidestTrack);
        else if (own.starts_with("WIDT_M"))
            track_.ancho_metros = float(ParseReal(value));
        else if (own.starts_with("LINETYPE"))
            track_.estilo_linea = ParseInt(value);
        else if (own.starts_with(kGpxName))
            KeepGpxName(track_, ToText(value));
        else if (own.starts_with("CATEGORIES"))
            ReadCategories(value);
        else
            return own.starts_with("VERSION");
        // True means that the line is dealt with. VERSION is recognised and dropped, while an
        // unknown key gives false and ends in the description.
        return true;
    }

    void ReadCategories(std::string_view numbers) {
        for (TCategoria& category : track_.categorias) {
            // A number counts only with a comma after it: "3,0," sets the first two categories and
            // leaves the others.
            const size_t comma = numbers.find(',');
            if (comma == numbers.npos) return;
            category.valor = ParseInt(numbers.substr(0, comma));
            numbers.remove_prefix(comma + 1);
        }
    }

    // The recorder's own data, often a line for each second, say nothing to a person: they are only kept.
    void ReadPointNote(const DString& line) {
        TPuntVol& point = track_.puntos.Last();
        // A key has three letters: TRX is the style of the section, TRA and TTA are attachments,
        // and TRC is a line of its name. A pilot's note keeps its PLT in the name, by which
        // AddSection writes it back as LPLT.
        const std::string_view own = OwnPart(line.View()), key = own.substr(0, 3), value = From(own, 3);
        if (key == "TRX")
            IgcPointReader::Lee_de_IGC_Extra(value, point);
        else if (key == "TRA" || key == "TTA")
            point.Lee_Contenedor(line, &track_, key == "TTA");
        else if (own.empty() ? line.View().starts_with(kPilotNote) : !own.starts_with("VERSION"))
            AddLine(point.CreateSectionData().Nombre, key == "TRC" ? value : line.View().substr(1));
        else if (own.empty())
            KeepRecord(line);
    }

    // Another party's can't be checked: its file is kept as it is.
    void CheckSignature() {
        std::string whole(size_t(file_.FileSize()), '\0');
        if (!file_.LeeBytesPos(0, whole.data(), std::ssize(whole)))
            return track_.CancelaFirmaIGC_ModifPuntos();
        if (!track_.EsFirma_Varno_GPS()) return track_.KeepSignedText(whole);
        // The G records are checked against the part of the bytes that they sign, not against the
        // parsed track.
        track_.firma_propia = TFirmaVarnoIGC::Verifica_Firma_Fichero(
            whole.data(), int(SignedPart(whole).size()), track_.registro_g);
        if (track_.firma_propia) return;
        RegistraComun(DString("Detected modified VarnoGPS IGC file ")
                      << file_.Nombre() << " " << track_.registro_g);
        // After a failed check the points stay, but the track goes on as an unsigned one.
        track_.firmado = false;
        track_.registro_g = "";
    }

    TVolGPS& track_;
    TFicheroZKV& file_;
    LineReader lines_;
    IgcPointReader points_;
    // In the order of their records, since a column refers to a field by its number.
    TCampos declared_;
    const bool headerOnly_;
    // A fix was read since the last A record; a C record was read; one of the program's own L
    // records was read.
    bool afterFix_ = false, inTask_ = false, afterOwn_ = false;
    size_t shortest_ = SIZE_MAX, longest_ = 0;  // of the B records
    int skipped_ = 0;
};

}  // namespace

bool TVolGPS::Guarda_IGC(TFicheroZKV& file, DString& error, bool sign, TMonitorProc* monitor) {
    // Wrapped in a function so that WriteSigned can run the same writing that an unsigned file
    // gets.
    const auto write = [&] { return Guarda_IGC_2(*this, file, error, monitor); };
    if (!sign) return write();
    DropOutdatedSignature();
    // Kept text goes out byte for byte, because its signature covers the exact bytes and not the
    // values.
    if (texto_firmado.strlen()) return file.PonTokenBin(texto_firmado.c_str(), texto_firmado.strlen());
    return WriteSigned(*this, file, write);
}

bool TVolGPS::Lee_IGC(TFicheroZKV& file, DString& error, TMonitorProc* monitor, bool header_only) {
    // What an earlier reading left must go, as registro_g and the extras are appended to. The
    // points aren't cleared here.
    texto_firmado = registro_g = "";
    hora_local_fijada = firmado = firma_propia = false;
    signed_points = 0;
    extra = {};
    recalcular = true;
    return IgcReader(*this, file, monitor, header_only).Read(error);
}

bool TVolGPS::Set_IGC(const DString& text, DString& error, TMonitorProc* monitor) {
    TFicheroZKVdatos file(kReadText, text);
    if (!Lee_IGC(file, error, monitor, false)) return false;
    // The text is handed over whole, whether or not it had a G record.
    KeepSignedText(text.View());
    return true;
}
