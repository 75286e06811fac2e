// TRK, the program's own text format for a track: its header records, and the file as a whole.
#include "base/ErrorTexts.h"
#include "base/TCodePageHelper.h"
#include "base/TMonitorProc.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "formats/FileWork.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/trk/TrkHeader.h"
#include "formats/trk/TrkPoints.h"
#include "geo/datums/TListaDatums.h"
#include "tracks/TVolGPS.h"
#include "tracks/TrackWidth.h"
#include "tracks/fields/FieldTexts.h"

namespace {

constexpr int kShortestPointLine = 30;
// A header-only read gives up waiting for a point with a position once it has this many points.
constexpr int kPointsTriedForHeader = 21;
// LeeResumen_TRK must return at least this number for a header-only read to end early.
constexpr int kFieldsOfBounds = 4;
constexpr size_t kTextsOfDevice = 2;  // the first of kRecorderTexts

// One text field and the letters that begin its record. The writer puts out the whole of `start`,
// while the reader compares just its first character, so a letter must be unique in the three
// tables, case included, and must not be one that ReadRecord or EnteredReader::Read handles
// itself.
struct TextRecord {
    std::string_view start;
    TrackText text;
};

// In the order of the file, where other records stand between the three groups.
constexpr TextRecord kRecorderTexts[] = {
    {"P  ", TextOf<&TrackHeader::modelo_gps>}, {"Q  ", TextOf<&TrackHeader::id_gps>},
    {"N  ", TextOf<&TrackHeader::piloto>},     {"I  ", TextOf<&TrackHeader::icono>},
    {"b  ", TextOf<&TrackHeader::icono_3d>},   {"D  ", TextOf<&TrackHeader::despegue>},
    {"d  ", TextOf<&TrackHeader::aterrizaje>},
};
constexpr TextRecord kNameTexts[] = {
    {"Z  ", TextOf<&TrackHeader::segundo_tripulante>},
    {"R  ", TextOf<&TrackHeader::nombre_polar>},
    {"s  ", TextOf<&TrackHeader::nombre_corto>},
    {"l  ", TextOf<&TrackHeader::enlace>},
};
constexpr TextRecord kContestTexts[] = {
    {"j ", TextOf<&TrackHeader::id_concurso>}, {"k ", TextOf<&TrackHeader::clase_concurso>},
    {"g ", TextOf<&TrackHeader::id_ala>},      {"e ", TextOf<&TrackHeader::tipo_ala>},
    {"f ", TextOf<&TrackHeader::id_usuario>},
};

// ---- Writing

void AddTexts(RecordText& text, const TVolGPS& track, std::span<const TextRecord> records) {
    // An empty text gets no record, so reading the file leaves that field as it was. The
    // const_cast is there because the accessor takes a track it may change; here the value is only
    // read.
    for (const TextRecord& record : records)
        if (const DString& value = record.text(const_cast<TVolGPS&>(track)); value.strlen())
            (text << record.start).OneLine(value.View()) << kLineEnd;
}

DString SpanText(const TDifTemps& span) {
    DString text;
    span.A_str_Hora(text, true, true, true, false);
    return text;
}

// Datum and coordinate form have to come before the first T line, since the reader applies them to
// each point as it reads it and does not go back to earlier ones.
void AddCoordinateSystem(RecordText& text, EProyeccion form) {
    if (const char* page = TCodePageHelper::CodepageNumToName(DUString::default_codepage); *page)
        text << "B  " << page << kLineEnd;
    text << "G  " << Datums->Actual()->nombre.View() << kLineEnd << "U  " << int(form) << kLineEnd;
}

void AddLineStyle(RecordText& text, const TVolGPS& track) {
    DString pen = track.estilo_fichero;
    // The reader splits this record at blanks, so a blank in the pen's file name would shift the
    // words after it. "my pen.bmp" is stored as "my*pen.bmp", and ReadPen turns the asterisk back.
    // The quotes keep an empty name as a word of its own, so that color2 stays the eighth.
    pen.Sustituye(' ', '*');
    text << "C  " << track.color.Red() << ' ' << track.color.Green() << ' ' << track.color.Blue() << ' '
         << track.ancho << ' ';
    (text.Fixed(track.ancho_metros, 1) << ' ' << track.estilo_linea << " \"").OneLine(pen.View());
    text << "\" " << track.color2.As0xStr().View() << kLineEnd;
}

void AddLocalTime(RecordText& text, const TVolGPS& track) {
    // Without this record hora_local_fijada stays false on reading, because Lee_TRK clears it
    // first.
    if (track.hora_local_fijada) text << "L  " << SpanText(track.hora_local).View() << kLineEnd;
}

// The values have no labels, so their order is the format: ReadInstrumentValues takes the same
// nine by position.
void AddInstrumentValues(RecordText& text, const TVolGPS& track) {
    (text << "V  ").Fixed(track.vario_min_fijo, 1) << ' ';
    text.Fixed(track.vario_max_fijo, 1) << ' ' << track.numero_132 << ' ' << track.altura_max_fija << ' '
                                        << track.entero_trk << ' ' << track.altura_min_fija << ' ';
    text.Fixed(track.distancia_fija, 1) << ' ';
    text.Fixed(track.energia_fija, 1) << ' ' << track.distancias_leidas << kLineEnd;
}

void AddDescription(RecordText& text, DString description) {
    // The pair goes first; otherwise its two characters would become two line breaks. After both
    // replacements only '\n' divides lines.
    description.Sustituye("\r\n", "\n");
    description.Sustituye('\r', '\n');
    // Each line becomes an M record, empty ones too: "a\n\nb" gives three. A break at the very end
    // adds none, since nothing is left after it.
    for (std::string_view rest = description.View(); !rest.empty();) {
        const std::string_view line = rest.substr(0, rest.find('\n'));
        text << "M  " << line << kLineEnd;
        rest = From(rest, line.size() + 1);
    }
}

// Six fields divided by '|', because the date and the time span may hold blanks. The point count
// at the end lets ReadFlags reserve room before the points arrive.
void AddFlags(RecordText& text, const TVolGPS& track) {
    DString date;
    track.fecha_trk.A_str_dd_mmm_aa__hora(date);
    text << "E " << track.sin_fecha << '|' << track.tiempos_reales << '|' << date.View() << '|'
         << SpanText(track.dif_trk).View() << '|' << track.sin_track << '|' << track.NumeroPuntos()
         << kLineEnd;
}

void AddPointFields(RecordText& text, const TVolGPS& track) {
    const TCamposPuntVol fields = track.campos_punto.Declarable(false);
    if (fields.Numero() == 0) return;
    DString record;
    fields.Set_CampoI_IGC(record);
    text << "i " << record.View() << kLineEnd;
}

// Pairs of field and value divided by blanks, so field 3 with value 1 is written as "3:1 ".
void AddCategories(RecordText& text, const TVolGPS& track) {
    if (track.categorias.Numero() == 0) return;
    text << "c ";
    for (const TCategoria& category : track.categorias)
        text << int(category.campo) << ':' << category.valor << ' ';
    text << kLineEnd;
}

// Nothing shows it, but a GPX file made from this one has it again.
void AddGivenName(RecordText& text, const TVolGPS& track) {
    if (const DString name = GivenGpxName(track, track.nombre); name.strlen())
        (text << "n  ").OneLine(name.View()) << kLineEnd;
}

void AddHeader(RecordText& text, TVolGPS& track, EProyeccion form) {
    AddCoordinateSystem(text, form);
    AddTexts(text, track, kRecorderTexts);
    AddLineStyle(text, track);
    AddLocalTime(text, track);
    AddInstrumentValues(text, track);
    AddDescription(text, track.comentarios);
    AddTexts(text, track, kNameTexts);
    AddGivenName(text, track);
    AddFlags(text, track);
    AddPointFields(text, track);
    AddTexts(text, track, kContestTexts);
    AddCategories(text, track);
}

// ---- Reading

// The records that a user's edits make.
class EnteredReader {
public:
    // Serves two callers: TrkReader, for the letters it does not handle itself, and
    // ReadEnteredRecords, for lines kept outside a TRK file. `file` gives the folder for relative
    // pen names.
    EnteredReader(TVolGPS& track, const TStringNomFitx& file, bool headerOnly)
        : track_(track), file_(file), headerOnly_(headerOnly) {}

    void Read(char letter, std::string_view value) {
        switch (letter) {
            case 'C':
                return ReadLineStyle(ToText(value));
            case 'L':
                // The flag takes the result of the parse, so it tells whether the record held a
                // time that could be read.
                track_.hora_local_fijada = track_.hora_local.Lee_Hora(ToText(value));
                return;
            case 'c':
                return ReadCategories(value);
            case 'm':
                track_.LeePerfil_TRK(ToText(value));
                return;
            default:
                ReadText(letter, value);
        }
    }

private:
    // A letter found in no table changes nothing and is no error. When a record is repeated, the
    // last one stands.
    void ReadText(char letter, std::string_view value) {
        using Group = std::span<const TextRecord>;
        for (const Group group : {Group(kRecorderTexts), Group(kNameTexts), Group(kContestTexts)})
            for (const TextRecord& record : group)
                if (record.start[0] == letter) record.text(track_) = ToText(value);
    }

    // Each word is used only if it is there, so a short record leaves the later fields alone: "255
    // 0 0 3" sets the colour and the width in pixels and nothing else.
    void ReadLineStyle(const DString& value) {
        const TPalabrasStr words(value, " ,");
        if (words.Numero > 2)
            track_.color = TColorIG(ParseInt(words[0]), ParseInt(words[1]), ParseInt(words[2]));
        if (words.Numero > 3) track_.ancho = std::min(ParseInt(words[3]), kWidestTrack);
        if (words.Numero > 4) track_.ancho_metros = float(ParseReal(words[4]));
        if (words.Numero > 5) track_.estilo_linea = ParseInt(words[5]);
        if (words.Numero > 6) ReadPen(words[6]);
        if (words.Numero > 7) track_.color2 = uint32_t(DString(words[7]).atoi64());
    }

    // Takes a copy, since the name is changed in steps: quotes off, asterisks back to blanks, and
    // a relative name placed in the folder of the file. An empty name keeps the pen the track has.
    // A header-only read stores the name but does not fetch the bitmap.
    void ReadPen(TStringNomFitx pen) {
        pen.Saca_Comillas();
        if (!pen.strlen()) return;
        pen.Sustituye('*', ' ');
        if (!pen.Path_Absoluto()) pen.Set_Path_del_Fitx(file_);
        track_.estilo_fichero = pen;
        if (CacheBMP && !headerOnly_) track_.estilo_dib = CacheBMP->GetPenStyleDib(pen);
    }

    // Changes the values of categories the track already has and adds none. Words beyond the 32nd
    // are not read, and a word without ':' is skipped.
    void ReadCategories(std::string_view value) {
        std::string_view words[32], parts[2];
        for (const std::string_view word : std::span(words, SplitAtBlanks(value, words))) {
            if (SplitFields(word, ':', parts) < 2) continue;
            for (TCategoria& category : track_.categorias)
                if (category.campo == ParseInt(parts[0])) category.valor = ParseInt(parts[1]);
            // Set once an activity is named with a value of 0 or more. A negative value does not
            // count as naming one, and a later pair cannot clear the flag.
            track_.namesActivity |= ParseInt(parts[0]) == CAMPO_CategoryActivity && ParseInt(parts[1]) >= 0;
        }
    }

    TVolGPS& track_;
    const TStringNomFitx file_;
    const bool headerOnly_;
};

// Reads the file in one pass. G and U set the shift and form in points_ for the T lines that
// follow, and records such as t, A and a belong to the point read last, so the order of lines
// carries meaning.
class TrkReader {
public:
    TrkReader(TVolGPS& track, TFicheroZKV& file, TMonitorProc* monitor, bool headerOnly)
        : track_(track),
          file_(file),
          lines_(file, monitor),
          entered_(track, file.Nombre(), headerOnly),
          headerOnly_(headerOnly) {}

    // An F line ends the data. Only an unknown datum or a cancelled read returns false; bad points
    // and an early end of the file leave a note in `error` and still return true.
    bool Read(DString& error) {
        while (lines_.Next()) {
            const char letter = lines_.Line()[0];
            if (letter == 'F') break;
            if (letter != 'T') {
                if (!ReadRecord(lines_.Text(), error)) return false;
                continue;
            }
            ReadPoint(error);
            // In a full read summaryFields_ stays 0, so this is never true and the loop goes on to
            // the end. A header-only read that stops here skips the steps after the loop.
            if (HeaderIsComplete()) return EndHeader();
        }
        if (lines_.Cancelled()) return FailAsCancelled(error);
        if (aberrant_) AddNote(error, "There are some aberrant points in this track");
        MoveBreaksToSections(track_);
        return true;
    }

private:
    void ReadPoint(DString& error) {
        // The point is added before its line is parsed. If parsing fails in the middle of the
        // file, the point stays in the track and aberrant_ is set.
        const bool read = points_.Lee_de_TRK(lines_.Line(), track_.puntos.Anyade());
        if (read && !points_.WasShort()) return;
        // A last line that was cut off may still parse, but with fewer words than the one before
        // or with a number cut short. Such a point is taken out again instead of being counted as
        // aberrant.
        if (lines_.Unfinished()) {
            track_.puntos.EliminaUltim();
            NoteEarlyEnd(error, file_.Nombre());
        } else if (!read) {
            aberrant_ = true;
        }
    }

    // Tested after each T line, so a header-only read ends at the first point with a position, or
    // at the 21st point if none so far has one. Either way the summary must have been read before.
    bool HeaderIsComplete() const {
        const int count = track_.NumeroPuntos();
        return summaryFields_ >= kFieldsOfBounds && count > 0 &&
               (track_.puntos.Last().Coord.Rellenado() || count >= kPointsTriedForHeader);
    }

    bool EndHeader() {
        // If the summary gave no time here, the time of the last point read stands in for it.
        if (track_.salida_resumen.Es_NULL()) track_.salida_resumen = TTemps(track_.puntos.Last().Temps);
        return true;
    }

    bool ReadRecord(const DString& line, DString& error) {
        // Skipping two characters and trimming suits both record starts, the letter with one blank
        // and with two.
        const std::string_view value = Trimmed(From(line.View(), 2));
        switch (line[0]) {
            case 'G':
                return ReadDatum(value, error);
            case 'U':
                points_.form = EProyeccion(ParseInt(value));
                break;
            case 'V':
                ReadInstrumentValues(value);
                break;
            case 'M':
                track_.comentarios.AddCommaSical("\r\n");
                // Not the trimmed value: just one separating blank more is dropped, so a
                // description line keeps its own indentation.
                track_.comentarios << ToText(From(line.View(), line[2] == ' ' ? 3 : 2));
                break;
            case 'E':
                ReadFlags(value);
                break;
            case 'n':
                KeepGpxName(track_, ToText(value));
                break;
            case 'i':
                track_.extra.i_record = ToText(value);
                track_.campos_punto.Lee_CampoI_IGC(track_.extra.i_record);
                break;
            case 'z':
                // A full read passes over the summary; LeeFitx calls Recalculate afterwards.
                if (headerOnly_) summaryFields_ = track_.LeeResumen_TRK(ToText(value));
                break;
            case 't':
                // The record describes the point before it, so one that comes ahead of all points
                // has no owner and is ignored.
                if (track_.NumeroPuntos())
                    TrkPointReader::Lee_de_TRK_Extra(line.View(), track_.puntos.Last());
                break;
            case 'A':
            case 'a':
                ReadAttachment(line);
                break;
            default:
                entered_.Read(line[0], value);
        }
        return true;
    }

    bool ReadDatum(std::string_view name, DString& error) {
        const int datum = Datums->Obten_Datum_Str(ToText(name));
        // Without a known datum the positions could not be converted, so the whole read fails
        // instead of placing the track wrongly.
        if (datum < 0) return FailWithUnknownDatum(error, name);
        points_.shift = DatumShift(datum, kInternalDatum);
        return true;
    }

    // Values are taken in groups, at 2, 5, 7 and 9 words. A record of six words sets the first
    // five values and leaves the sixth unused.
    void ReadInstrumentValues(std::string_view value) {
        std::string_view words[9];
        const size_t count = SplitAtBlanks(value, words);
        if (count < 2) return;
        track_.vario_min_fijo = float(ParseReal(words[0]));
        track_.vario_max_fijo = float(ParseReal(words[1]));
        if (count < 5) return;
        track_.numero_132 = ParseInt(words[2]);
        track_.altura_max_fija = ParseInt(words[3]);
        track_.entero_trk = ParseInt(words[4]);
        if (count < 7) return;
        track_.altura_min_fija = ParseInt(words[5]);
        track_.distancia_fija = float(ParseReal(words[6]));
        if (count < 9) return;
        track_.energia_fija = float(ParseReal(words[7]));
        track_.distancias_leidas = ParseInt(words[8]) != 0;
    }

    void ReadFlags(std::string_view value) {
        std::string_view words[6];
        const size_t count = SplitFields(value, '|', words);
        if (count < 2) return;
        track_.sin_fecha = ParseInt(words[0]) != 0;
        track_.tiempos_reales = ParseInt(words[1]) != 0;
        if (count < 5) return;
        // The date goes through a temporary, so text that is unreadable or no valid date keeps the
        // date the track has.
        if (TTemps date; date.Lee_Fecha_mmm_Hora(ToText(words[2])) && date.Es_Valido())
            track_.fecha_trk = date;
        track_.dif_trk.Lee_Hora(ToText(words[3]));
        track_.sin_track = ParseInt(words[4]) != 0;
        // The count comes from the file and may be wrong, so it passes through Plausible, with the
        // shortest line a point can take, before room is reserved.
        if (!headerOnly_) track_.puntos.Num_Maximo(lines_.Plausible(ParseInt(words[5]), kShortestPointLine));
    }

    void ReadAttachment(const DString& line) {
        // Position in the file decides the owner: before the first T line an attachment belongs to
        // the track, after it to the latest point. For a point the case of the letter is passed on
        // as well.
        if (track_.NumeroPuntos() == 0)
            track_.Lee_Linea_Contenedor(line);
        else
            track_.puntos.Last().Lee_Contenedor(line, &track_, line[0] == 'A');
    }

    TVolGPS& track_;
    TFicheroZKV& file_;
    LineReader lines_;
    EnteredReader entered_;
    TrkPointReader points_;
    const bool headerOnly_;
    int summaryFields_ = 0;
    bool aberrant_ = false;
};

}  // namespace

DString EnteredRecords(const TVolGPS& track, const TStringNomFitx& file) {
    RecordText text;
    // Leaves out the P and Q records, which tell of the device and not of what a user entered.
    AddTexts(text, track, std::span(kRecorderTexts).subspan(kTextsOfDevice));
    AddLineStyle(text, track);
    AddLocalTime(text, track);
    AddTexts(text, track, kNameTexts);
    AddCategories(text, track);
    DString profile;
    track.GeneraPerfil_TRK(profile);
    const TrackHeader usual;
    const auto profileOf = [](const TrackHeader& h) { return std::tie(h.peso, h.edad, h.sexo, h.vo2max); };
    // The profile is written only if one of its four values differs from that of a new
    // TrackHeader, so that defaults do not pass for something entered.
    if (profileOf(track) != profileOf(usual)) text << "m  " << profile.View() << kLineEnd;
    DString files;
    if (track.Contenedor) track.Contenedor->Guarda_TRK(files, false, file, nullptr);
    return ToText(text.View()) << files;
}

// Categories are compared with those of a new track. An activity of walking, or a negative one,
// counts as assumed and does not make the result true by itself.
bool HasEnteredDetails(const TVolGPS& track) {
    TVolGPS plain;
    for (const TCategoria& category : track.categorias) {
        const bool assumed = category.campo == CAMPO_CategoryActivity &&
                             (category.valor == kActivityWalking || category.valor < 0);
        if (!assumed && category.valor != plain.Category(category.campo)->valor) return true;
    }
    return track.piloto.strlen() || track.segundo_tripulante.strlen() || track.despegue.strlen() ||
           track.aterrizaje.strlen() || track.enlace.strlen() || track.nombre_polar.strlen();
}

void ReadEnteredRecords(TVolGPS& track, const DString& records, const TStringNomFitx& file) {
    // The letters that EnteredRecords writes, apart from 'a', which has its own branch below. A
    // record added there has to be added here too, or it is dropped on reading. P, Q and the
    // contest letters are kept out, so such lines cannot replace the track's own values.
    constexpr std::string_view kEntered = "NIbDdZRslCLcm";
    EnteredReader reader(track, file, false);
    for (std::string_view rest = records.View(); !rest.empty();) {
        const std::string_view line = rest.substr(0, rest.find('\n'));
        rest = From(rest, line.size() + 1);
        if (line.starts_with("a ")) track.Lee_Linea_Contenedor(ToText(line));
        // A record needs more than two characters after trimming, so one without a value does not
        // empty the field.
        if (const std::string_view record = Trimmed(line);
            record.size() > 2 && kEntered.find(record[0]) != std::string_view::npos)
            reader.Read(record[0], Trimmed(record.substr(2)));
    }
}

bool TVolGPS::Guarda_TRK(TFicheroZKV& file, TMonitorProc* monitor) {
    if (bits.save_prohibido) return false;
    const EProyeccion form = TrkCoordinateForm();
    RecordText text;
    AddHeader(text, *this, form);
    text << "z  ";
    // The place in the file where the summary text begins, right after "z  ". The text so far is
    // still in memory, so its size is added: with the file at 0 and 400 bytes waiting, it is 400.
    // This must stay ahead of the summary being added and of any write.
    if (file.IsFilePersistent()) pos_resumen = file.PosActual() + int(text.Size());

    DString lines;
    GeneraResumen_TRK(lines);
    GeneraPerfil_TRK(lines << "\r\nm  ");
    // Track attachments have to be written before the first T line, or the reader would give them
    // to a point.
    if (Contenedor) Contenedor->Guarda_TRK(lines, false, file.Nombre(), nullptr);
    text << lines.View() << kLineEnd;

    const TrkPointWriter writer(file.Nombre(), form, TrkPointWriter::kDecimals);
    StepCounter progress(monitor, NumeroPuntos());
    for (const TPuntVol& point : puntos) {
        writer.Crea_Str_TRK(text, point);
        // Text gathers in memory and goes to the file in portions; a failed write and a cancelled
        // save both return false.
        if (!text.WriteWhenFull(file) || !progress.Step()) return false;
    }
    return text.WriteTo(file);
}

bool TVolGPS::Lee_TRK(TFicheroZKV& file, DString& error, TMonitorProc* monitor, bool header_only) {
    // Records that are absent change nothing, and M records add to the description, so what the
    // track held before has to be cleared here.
    recalcular = true;
    hora_local_fijada = false;
    comentarios = "";
    return TrkReader(*this, file, monitor, header_only).Read(error);
}

bool TVolGPS::LeeFitx(TFicheroZKV& trk, DString& error, TMonitorProc* monitor) {
    if (!Lee_TRK(trk, error, monitor, false)) return false;
    // Needed because the full read ignored the stored summary.
    Recalculate();
    return true;
}
