// The figures of a track that files and lists keep without its points, and the profile of who made it.
#include <cmath>

#include "base/Pace.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "geo/plane/TRectIGd.h"
#include "tracks/TVolGPS.h"

namespace {

constexpr int kDecimals = 6;
constexpr int kSpareWidth = 32;  // lets the summary of a recording grow in place
// Stands right in front of the summary in the file. StoredWidth checks it before anything there is
// overwritten.
constexpr std::string_view kSummaryStart = "z  ";
// Goes in front of the values in GuardaBinIM and must equal their number; LeeBinIM refuses another
// count.
constexpr int kStoredValues = 9;

// clang-format off
enum Field : size_t {
    // This is the order in the text, and LeeResumen_TRK finds the values by it. A new figure can
    // only go behind Stopped, or summaries already stored would be read wrongly.
    West, South, East, North, Start, End, Distance, Distance3D, Climb, Descent, MovingSpeed, Speed, Stopped, FieldCount
};
// clang-format on

using Figures = std::array<double, FieldCount>;

// The track must have a point, as its first and last are read; both callers see to it.
Figures SummaryOf(TVolGPS& track) {
    Figures values{};
    track.UpdateEnergy();
    track.extremos.Exporta_LatLon84(values[West], values[South], values[East], values[North]);
    // The summary keeps whole seconds for start and end.
    values[Start] = std::floor(track.puntos[0].Temps);
    values[End] = std::floor(track.puntos.Last().Temps);
    values[Distance] = track.Distancia_Total();
    values[Distance3D] = track.Distancia_Total_xyz();
    values[Climb] = std::round(track.Calcula_Ascension_Acumulada(0, -1, true));
    values[Descent] = std::round(track.Calcula_Ascension_Acumulada(0, -1, false));
    values[MovingSpeed] = track.Velocidad_Media(false);
    values[Speed] = track.Velocidad_Media(true);
    values[Stopped] = TruncInt(track.tiempo_parado);
    return values;
}

RecordText SummaryText(const Figures& values, int decimals) {
    RecordText text;
    for (size_t field = 0; field < FieldCount; field++) {
        // Climb, descent and stopped time are whole numbers already, so they take no decimals even
        // when the others do.
        const bool whole = field == Climb || field == Descent || field == Stopped;
        text.Fixed(values[field], whole ? 0 : decimals) << ',';
    }
    return text;
}

// Of the summary that stands at that place; 0 when none does.
size_t StoredWidth(TFicheroZKV& file, int position) {
    char start[kSummaryStart.size()];
    // Reads the bytes in front of `position`, so that the loop below goes on with the first one of
    // the summary.
    if (!file.LeeBytesPos(position - int(sizeof start), start, sizeof start)) return 0;
    if (std::string_view(start, sizeof start) != kSummaryStart) return 0;
    size_t width = 0;
    for (; !file.eof(); width++)
        if (const char c = char(file.fgetc()); c == '\r' || c == '\n') return width;
    // A summary without a line end counts as none, and so nothing is written over it.
    return 0;
}

}  // namespace

void TVolGPS::GeneraResumen_TRK(DString& text) {
    if (NumeroPuntos() == 0) return;
    RecordText summary = SummaryText(SummaryOf(*this), kDecimals);
    const int length = int(summary.Size());
    // A first summary of 150 characters makes ancho_resumen 182, and the text is widened to that.
    // At 160 it still gets 182, so its length in the file needn't change. At 140 it gets 172, as
    // no more than 32 are spare.
    if (length > ancho_resumen) ancho_resumen = length + kSpareWidth;
    summary.Resize(size_t(std::min(ancho_resumen, length + kSpareWidth)));
    text << ToText(summary.View());
}

void TVolGPS::ActualizaResumen_TRK() {
    TFicheroZKV file;
    if (pos_resumen <= 0 || NumeroPuntos() == 0 || !file.Abre(nombre, kChangeInPlace)) return;
    // What follows in the file can't be moved, so the new text must have exactly the width of the
    // old one.
    const size_t width = StoredWidth(file, pos_resumen);
    const Figures values = SummaryOf(*this);
    // Gives up decimals until the text fits. If it doesn't even without them, or StoredWidth found
    // nothing and gave 0, the file stays as it is.
    for (int decimals = kDecimals; decimals >= 0; decimals--) {
        RecordText summary = SummaryText(values, decimals);
        if (summary.Size() > width) continue;
        summary.Resize(width);
        if (file.Posicionate(pos_resumen)) summary.WriteTo(file);
        return;
    }
}

int TVolGPS::LeeResumen_TRK(const DString& text) {
    std::string_view words[FieldCount];
    const size_t count = SplitFields(Trimmed(text.View()), ',', words);
    const auto value = [&](Field field) { return ParseReal(words[field]); };
    // Fewer than four values can't give the bounds, so the totals are marked as unknown instead of
    // keeping what they had. With 4 to 11 values only the bounds are taken, with 12 the times and
    // totals too, and with 13 also the stopped time.
    if (count <= North) {
        distancia = distancia_3d = velocidad_max = kUnknownTotal;
        ascenso_resumen = ascenso_resumen2 = vel_media_resumen = vel_media_resumen2 = kUnknownTotal;
        return int(count);
    }
    extremos.Importa_LatLon84(value(West), value(South), value(East), value(North));
    if (count > Speed) {
        salida_resumen = TTemps(value(Start));
        llegada_resumen = TTemps(value(End));
        distancia = value(Distance);
        distancia_3d = value(Distance3D);
        ascenso_resumen = float(value(Climb));
        ascenso_resumen2 = float(value(Descent));
        vel_media_resumen = float(value(MovingSpeed));
        vel_media_resumen2 = float(value(Speed));
    }
    if (count > Stopped) tiempo_parado = value(Stopped);
    return int(count);
}

void TVolGPS::GeneraPerfil_TRK(DString& text) const {
    RecordText profile;
    (profile.Fixed(peso, kDecimals) << ',' << edad << ',' << sexo << ',').Fixed(vo2max, kDecimals);
    // LeePerfil_TRK takes the four values back by their place.
    text << ToText(profile.View());
}

bool TVolGPS::LeePerfil_TRK(const DString& text) {
    std::string_view words[4];
    const size_t count = SplitFields(text.View(), ',', words);
    if (count > 0) peso = ParseReal(words[0]);
    // These two come together or not at all. What a short text leaves out keeps the value it had.
    if (count > 2) edad = ParseInt(words[1]), sexo = ParseInt(words[2]);
    if (count > 3) vo2max = ParseReal(words[3]);
    return count > 0;
}

// ---- Without the track

TDifTemps TVolGPSresum::Duracion() const {
    // Without both ends there is no duration, and the empty value stands for it;
    // Retorna_Val_Campo_Global2 shows "--" then.
    return salida.Es_Valido() && llegada.Es_Valido() ? llegada - salida : TDifTemps();
}

bool TVolGPSresum::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value,
                                             TParamsRetValCampo& p) const {
    switch (field) {
        case CAMPO_TrackDuration:
            value.valor = Duracion();
            value.texto = "--";
            if (salida.Es_Valido() && llegada.Es_Valido())
                Duracion().A_str_Hora(value.texto, true, true, true, false);
            // Duration and date have made their text already and return at once. The fields below
            // only set the number and get their text at the end.
            return true;
        case CAMPO_TrackDate:
            value.valor = salida.Segs1970();
            salida.A_str_dd_mm_aaaa(value.texto);
            return true;
        case CAMPO_TrackDistance:
            value.valor = distancia;
            break;
        case CAMPO_TrackDistanceWithClimbs:
            value.valor = distancia_3d;
            break;
        case CAMPO_TrackTotalClimb:
            value.valor = ascenso;
            break;
        case CAMPO_TrackTotalDescent:
            value.valor = ascenso2;
            break;
        case CAMPO_TrackPace:
        case CAMPO_TrackAverageSpeed:
            // Pace is handed on as the speed it comes from; the unit set below makes the text a
            // pace.
            value.valor = vel_media2;
            break;
        case CAMPO_TrackPaceInMovement:
        case CAMPO_TrackAverageSpeedInMovement:
            value.valor = vel_media;
            break;
        case CAMPO_TrackStoppedTime:
            value.valor = tiempo_parado;
            break;
        default:
            return false;
    }
    if (field == CAMPO_TrackPace || field == CAMPO_TrackPaceInMovement) value.unidad = UnitOfPace();
    // Compared with a margin, as the figures may have passed through float. Only the text says
    // "n/a": the number stays that of an unknown total.
    if (std::abs(value.valor - kUnknownTotal) < 0.0001)
        value.texto = "n/a";
    else
        TElementoGPS::Prepara_String_Campo_S(field, value, p, Magnitud_Campo(field));
    return true;
}

TFicheroZKV& TVolGPSresum::GuardaBinIM(TFicheroZKV& file) const {
    // The order is that of LeeBinIM, behind the count.
    return file << kStoredValues << float(salida.Segs1970()) << float(llegada.Segs1970()) << distancia
                << distancia_3d << ascenso << ascenso2 << vel_media << vel_media2 << float(tiempo_parado);
}

bool TVolGPSresum::LeeBinIM(TFicheroZKV& file) {
    int count = 0;
    file >> count;
    // Leaves the object unchanged, but the count has been consumed from the file.
    if (count != kStoredValues) return false;
    float start = 0, end = 0, stopped = 0;
    file >> start >> end >> distancia >> distancia_3d >> ascenso >> ascenso2 >> vel_media >> vel_media2 >>
        stopped;
    // A start of 0 or less stands for no time, and gives an empty one that Es_Valido can tell from
    // a real date.
    salida = start > 0 ? TTemps(double(start)) : TTemps();
    llegada = end > 0 ? TTemps(double(end)) : TTemps();
    tiempo_parado = stopped;
    return true;
}
