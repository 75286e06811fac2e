// The fields of a whole track: their values, and their edits.
#include "base/DecimalMark.h"
#include "base/Pace.h"
#include "base/TRegistroUsuario.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/attachments/TContenedorManager.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/gpx/XmlNames.h"
#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/TrackWidth.h"
#include "tracks/fields/FieldTexts.h"
#include "waypoints/routes/TRuta.h"

namespace {

using Number = std::optional<double>;

// Texts that are shown, and most of them edited, as they are.
struct TextField {
    TEnumCampo field;
    DString TrackHeader::*member;
    bool editable = true;
};
constexpr TextField kTextFields[] = {
    {CAMPO_TrackPilot, &TrackHeader::piloto},
    {CAMPO_TrackStartingPlace, &TrackHeader::despegue},
    {CAMPO_TrackSecondCrewMember, &TrackHeader::segundo_tripulante},
    {CAMPO_TrackNotes, &TrackHeader::comentarios},
    {CAMPO_TrackGpsModel, &TrackHeader::modelo_gps, false},
    {CAMPO_TrackSerialNumberOfGps, &TrackHeader::serie_gps, false},
    {CAMPO_TrackTypeOfAircraft, &TrackHeader::tipo_ala},
    {CAMPO_TrackRegistration, &TrackHeader::id_ala},
    {CAMPO_TrackPolar, &TrackHeader::nombre_polar},
    {CAMPO_TrackContestNumber, &TrackHeader::id_concurso},
    {CAMPO_TrackContestClass, &TrackHeader::clase_concurso},
    {CAMPO_TrackPressureSensor, &TrackHeader::sensor_presion, false},
    {CAMPO_TrackPlaceOfArrival, &TrackHeader::aterrizaje},
    {CAMPO_TrackTitle, &TrackHeader::nombre_corto},
    {CAMPO_ShownName, &TrackHeader::nombre_corto, false},
    {CAMPO_ElementLink, &TrackHeader::enlace},
};

const TextField* FindTextField(TEnumCampo field) {
    const TextField* row = std::ranges::find(kTextFields, field, &TextField::field);
    return row == std::end(kTextFields) ? nullptr : row;
}

bool IsOfOneSection(TEnumCampo field) {
    return IsOneOf(field, {CAMPO_TrackLineWidth, CAMPO_TrackColour, CAMPO_TrackWidthOnGround,
                           CAMPO_TrackBackgroundColour});
}

// Sections may have their own.
bool IsLook(TEnumCampo field) {
    return IsOneOf(field,
                   {CAMPO_TrackLineWidth, CAMPO_TrackColour, CAMPO_TrackWidthOnGround, CAMPO_TrackLineStyle});
}

bool NeedsTwoPoints(TEnumCampo field) {
    return IsOneOf(
        field,
        {CAMPO_TrackStraightDistance, CAMPO_TrackAltitudeFromStartToEnd, CAMPO_TrackAltitudeGainedOverStart,
         CAMPO_TrackAltitudeOfFirstPoint, CAMPO_TrackAltitudeOfSecondPoint, CAMPO_TrackSpeedInStraightLine,
         CAMPO_TrackVerticalSpeed, CAMPO_TrackGlideRatio, CAMPO_TrackGlideRatioInStraightLine,
         CAMPO_TrackSlope, CAMPO_TrackRecordingInterval});
}

bool NeedsSecondPass(TEnumCampo field) {
    return IsOneOf(
        field, {CAMPO_TrackHighestSpeed, CAMPO_TrackSteepestClimb, CAMPO_TrackSteepestDescent,
                CAMPO_TrackStoppedTime, CAMPO_TrackTimeInMovement, CAMPO_TrackClimbingTime, CAMPO_TrackEnergy,
                CAMPO_TrackAveragePower, CAMPO_TrackAveragePowerClimbing, CAMPO_TrackClimbingEnergy,
                CAMPO_TrackEstimatedEnergy, CAMPO_TrackEstimatedClimbingEnergy});
}

// What the user types for a flight that wasn't recorded.
bool IsTypedFigure(TEnumCampo field) {
    return IsOneOf(field,
                   {CAMPO_TrackHighestClimbRate, CAMPO_TrackHighestSinkRate, CAMPO_TrackStraightDistance,
                    CAMPO_TrackDuration, CAMPO_TrackHighestAltitude, CAMPO_TrackLowestAltitude,
                    CAMPO_TrackAltitudeOfFirstPoint, CAMPO_TrackAltitudeOfSecondPoint});
}

// What a planned track can't tell, nor one that was joined of others and ends before it begins.
bool IsMissingTime(const TVolGPS& track, TEnumCampo field) {
    if (!track.NumeroPuntos() || track.Duracion() > 0) return false;
    const bool backwards = track.Duracion() < 0,
               undated = track.sin_fecha || !track.Hora__Salida_Local().Es_Valido();
    switch (int(field)) {
        case CAMPO_TrackStart:
            return undated;
        case CAMPO_TrackEnd:
            return backwards ? !track.Hora__Llegada_Local().Es_Valido() : undated;
        case CAMPO_TrackDuration:
        case CAMPO_TrackTimeInMovement:
        case CAMPO_TrackStoppedTime:
        case CAMPO_TrackRecordingInterval:
            return backwards || undated;
        default:
            return false;
    }
}

bool FollowsFromTimes(TEnumCampo field) {
    const TEnumTipoMagnitudes kind = Magnitud_Campo(field);
    return kind == MAG_Speed || kind == MAG_Speed2 || kind == MAG_VerticalSpeed || kind == MAG_Power ||
           kind == MAG_Energy;
}

bool FollowsFromAltitudes(TEnumCampo field) {
    const TEnumTipoMagnitudes kind = Magnitud_Campo(field);
    return kind == MAG_Altitude || kind == MAG_VerticalSpeed || kind == MAG_Slope || kind == MAG_GlideRatio;
}

// Of who is carried, as by a car, or set no activity, it can't be told.
bool FollowsFromEffort(TEnumCampo field) {
    const TEnumTipoMagnitudes kind = Magnitud_Campo(field);
    return kind == MAG_Power || kind == MAG_Energy;
}

double Ratio(double dividend, double divisor, double least) {
    return std::abs(divisor) > least ? dividend / divisor : 0;
}

// ---- Values

bool IsKnown(double altitude) { return altitude > -1001; }

// Of a track with altitudes. A recording may end without any, but what was measured far from there tells
// nothing of its end.
double AltitudeAtEnd(const PointBlock& points) {
    constexpr double kNear = 200;  // metres
    const int to = points.LastFix();
    int last = to;
    while (last > points.FirstFix() && !IsKnown(points.AltitudeOf(points[last]))) last--;
    return Distancia(points[last].Coord, points[to].Coord) <= kNear ? points.AltitudeOf(points[last])
                                                                    : TPuntVol::kNoAltitude;
}

bool FollowsFromAltitudeAtEnd(TEnumCampo field) {
    return IsOneOf(
        field, {CAMPO_TrackAltitudeFromStartToEnd, CAMPO_TrackAltitudeOfSecondPoint, CAMPO_TrackVerticalSpeed,
                CAMPO_TrackGlideRatio, CAMPO_TrackGlideRatioInStraightLine, CAMPO_TrackSlope});
}

// Of a track of two points at least.
Number BetweenEnds(TVolGPS& track, TEnumCampo field) {
    const PointBlock& points = track.puntos;
    const int from = points.FirstFix(), to = points.LastFix();
    const bool altitudes = track.Vuelo_con_Alturas();
    int first = from;
    while (altitudes && first < to && !IsKnown(points.AltitudeOf(points[first]))) first++;
    const double departure = points.AltitudeOf(points[first]),
                 arrival = altitudes ? AltitudeAtEnd(points) : points.AltitudeOf(points[to]);
    const bool known = IsKnown(departure) && IsKnown(arrival);
    const double rise = known ? std::trunc(arrival) - std::trunc(departure) : 0;
    const double direct = std::max(Distancia(points[from].Coord, points[to].Coord), 0.0);
    const double straight = track.distancia_fija > 0.5 ? track.distancia_fija : direct;
    float highest, lowest;
    track.Calcula_Alturas_Max_Min(highest, lowest);
    switch (field) {
        case CAMPO_TrackStraightDistance:
            return straight;
        case CAMPO_TrackAltitudeFromStartToEnd:
            return known ? arrival - departure : 0;
        case CAMPO_TrackAltitudeGainedOverStart:
            return altitudes && IsKnown(departure) ? highest - departure : 0;
        case CAMPO_TrackAltitudeOfFirstPoint:
            return altitudes ? departure : 0;
        case CAMPO_TrackAltitudeOfSecondPoint:
            return altitudes && IsKnown(arrival) ? arrival : 0;
        case CAMPO_TrackSpeedInStraightLine:
            return track.Duracion() > 0.1 ? straight / track.Duracion() : 0;
        case CAMPO_TrackVerticalSpeed:
            return track.Duracion() > 1 ? rise / track.Duracion() : 0;
        case CAMPO_TrackGlideRatio:
            return Ratio(track.distancia, -rise, 1);
        case CAMPO_TrackGlideRatioInStraightLine:
            return Ratio(direct, -rise, 1);
        case CAMPO_TrackSlope:
            return Ratio(rise, track.distancia, 1);
        default:
            return {};
    }
}

// A track that is only a file's summary has its figures from there.
double Summarised(const TVolGPS& track, float summary, double computed) {
    return !track.NumeroPuntos() && summary >= 0 ? summary : computed;
}

Number Measured(TVolGPS& t, TEnumCampo field) {
    float highest, lowest;
    t.Calcula_Alturas_Max_Min(highest, lowest);
    switch (field) {
        case CAMPO_TrackHighestClimbRate:
            return t.Max_Vario();
        case CAMPO_TrackHighestSinkRate:
            return t.Min_Vario();
        case CAMPO_TrackDistance:
            return std::max(t.distancia, 0.0);
        case CAMPO_TrackDistanceWithClimbs:
            return std::max(t.distancia_3d, 0.0);
        case CAMPO_TrackDistanceOfTask:
            return t.tarea ? t.tarea->Distancia_Total() : 0;
        case CAMPO_TrackMeanPointDistance:
            return t.distancia_media;
        case CAMPO_TrackHighestAltitude:
            return highest;
        case CAMPO_TrackLowestAltitude:
            return lowest;
        case CAMPO_TrackAltitudeRange:
            return highest - lowest;
        case CAMPO_TrackTotalClimb:
            t.ascenso_acumulado = t.Calcula_Ascension_Acumulada(-1, -1, true);
            return Summarised(t, t.ascenso_resumen, t.ascenso_acumulado);
        case CAMPO_TrackTotalDescent:
            return Summarised(t, t.ascenso_resumen2, t.Calcula_Ascension_Acumulada(-1, -1, false));
        case CAMPO_TrackHighestSpeed:
            return t.velocidad_max;
        case CAMPO_TrackAverageSpeed:
        case CAMPO_TrackPace:
            return Summarised(t, t.vel_media_resumen2, t.Velocidad_Media(true));
        case CAMPO_TrackAverageSpeedInMovement:
        case CAMPO_TrackPaceInMovement:
            return Summarised(t, t.vel_media_resumen, t.Velocidad_Media(false));
        case CAMPO_TrackSteepestClimb:
            return t.pendiente_max;
        case CAMPO_TrackSteepestDescent:
            return t.pendiente_min;
        case CAMPO_TrackArea:
            return std::abs(t.Area_Track());
        case CAMPO_TrackThermals:
            return t.tramos->NumeroTermicas();
        case CAMPO_TrackAverageThermalRadius:
            return t.tramos->RadioMedio_Termicas();
        case CAMPO_TrackEnergy:
            return t.energia_fija > 0 ? t.energia_fija : t.energia;
        case CAMPO_TrackAveragePower:
            return Ratio(t.energia_fija > 0 ? t.energia_fija : t.energia_estimada,
                         std::max(t.Duracion().segs, 0.0), 1);
        case CAMPO_TrackAveragePowerClimbing:
            return Ratio(t.energia_estimada_subiendo, t.tiempo_subiendo, 1);
        case CAMPO_TrackClimbingEnergy:
            return t.energia_subiendo;
        case CAMPO_TrackEstimatedEnergy:
            return t.energia_estimada;
        case CAMPO_TrackEstimatedClimbingEnergy:
            return t.energia_estimada_subiendo;
        case CAMPO_TrackPower:
            return t.Calcula_Potencia_Tramo(0, t.NumeroPuntos() - 1);
        case CAMPO_TrackAverageCadence:
            return t.cadencia_media;
        case CAMPO_TrackHighestCadence:
            return t.cadencia_max;
        case CAMPO_TrackAverageHeartRate:
            return t.pulso_medio;
        case CAMPO_TrackHighestHeartRate:
            return t.pulso_max;
        case CAMPO_TrackAverageWheelSpeed:
            return t.vel_sensor_media;
        case CAMPO_TrackHighestWheelSpeed:
            return t.vel_sensor_max;
        default:
            return NeedsTwoPoints(field) ? BetweenEnds(t, field) : Number();
    }
}

Number Stored(TVolGPS& t, TEnumCampo field) {
    switch (int(field)) {
        case CAMPO_TrackNumberOfPoints:
        case CAMPO_TracksNumberOfPoints:
            return t.NumeroPuntos();
        case CAMPO_TracksNumberOfTracks:
            return 1;
        case CAMPO_TrackAircraftFlightNumber:
            return t.numero_132;
        case CAMPO_TrackLineWidth:
            return t.ancho;
        case CAMPO_TrackWidthOnGround:
            return std::max(t.ancho_metros, 0.0f);
        case CAMPO_TrackColour:
            return t.color.color;
        case CAMPO_TrackBackgroundColour:
            return int(t.color2.color);
        case CAMPO_TrackMovingWeight:
            return t.peso;
        case CAMPO_TrackAirDrag:
            return t.coef_arrastre;
        case CAMPO_TrackAge:
            return t.edad;
        case CAMPO_TrackVo2Max:
            return t.vo2max;
        case CAMPO_ElementMemoryInUse:
            return double(t.MemoriaUsada());
        case CAMPO_Visible:
            return int(t.bits.visible);
        case CAMPO_TrackFileVersion:
            return t.version_fichero;
        default:
            return {};
    }
}

Number Seconds(TVolGPS& t, TEnumCampo field) {
    switch (field) {
        case CAMPO_TrackDuration:
            return t.Duracion();
        case CAMPO_TrackStoppedTime:
            return t.tiempo_parado;
        case CAMPO_TrackTimeInMovement:
            return t.Duracion() - t.tiempo_parado;
        case CAMPO_TrackClimbingTime:
            return t.tiempo_subiendo;
        case CAMPO_TrackTimeInThermals:
            return t.tramos->TiempoTotal_Termica();
        default:
            return {};
    }
}

void DescribeTurns(const TVolGPS& track, TEnumCampo field, TValCampo& value) {
    int left, right;
    bool complete;
    track.Calcula_Vueltas(0, track.NumeroPuntos() - 1, left, right, complete);
    value.valor =
        (field != CAMPO_TrackTurnsToRight ? left : 0) + (field != CAMPO_TrackTurnsToLeft ? right : 0);
    value.texto << int(value.valor);
    if (!complete) value.texto << "  " << PtrIdiomaDef->Vuelos[119];  // "(too few points to be sure)"
}

void DescribeShare(double part, double whole, TValCampo& value) {
    value.valor = whole < 1 ? 0 : part * 100 / whole;
    value.texto << RoundIntI(value.valor) << "%";
}

bool DescribeTime(const TVolGPS& t, TEnumCampo field, TValCampo& value) {
    const auto describe = [&](const TTemps& time, const DString& text) {
        value.valor = time.Segs1970(), value.texto = text;
        return true;
    };
    if (field == CAMPO_TrackTimeZone)
        return value.valor = t.Hora_Local_Vol(), value.texto = TimeZoneText(t), true;
    if (!IsOneOf(field, {CAMPO_TrackDate, CAMPO_TrackStart, CAMPO_TrackEnd, CAMPO_TrackDateOfLastPoint}))
        return false;
    const TTempsLocal start = t.Hora__Salida_Local(), end = t.Hora__Llegada_Local();
    if (field == CAMPO_TrackStart) return describe(start, MomentText(start, Mismo_Dia(start, end)));
    if (field == CAMPO_TrackEnd) return describe(end, MomentText(end, Mismo_Dia(start, end)));
    if (t.sin_fecha || !start.Es_Valido()) return describe({}, PtrIdiomaDef->Vuelos[102]);  // "No date"
    return field == CAMPO_TrackDate ? describe(start, DateText(start)) : describe(end, DateText(end));
}

// The fields that make their own text.
bool Describe(TVolGPS& t, TEnumCampo field, TValCampo& value) {
    const auto yes_no = [&](bool yes) { value.valor = yes, value.texto = YesNoText(yes); };
    const TListaTramosVol& sections = *t.tramos;
    switch (field) {
        case CAMPO_TrackName:
            value.texto = t.IsFile() ? t.nombre : NameFromFile(t.FileOrName());
            break;
        case CAMPO_TrackFile:
            value.texto = t.FileOrName();
            break;
        case CAMPO_TrackRecordingInterval:
            value.valor = t.intervalo_medio;
            value.texto.Dsprintf(value.valor < 2.5 ? "%.1f s" : "%.0f s",
                                 value.valor < 2.5 ? value.valor : std::trunc(value.valor));
            value.texto = WithDecimalMark(value.texto);
            break;
        case CAMPO_TrackWithAltitudes:
            yes_no(t.Vuelo_3D());
            break;
        case CAMPO_TrackHasAltitudes:
            yes_no(t.Vuelo_con_Alturas());
            break;
        case CAMPO_TrackHasPositions:
            yes_no(t.con_posiciones);
            break;
        case CAMPO_TrackSigned:
            yes_no(t.Vuelo_Firmado());
            if (t.firma_propia) value.texto << "     (VarnoGPS)";
            break;
        case CAMPO_TrackIcon:
            value.texto = t.icono;
            value.dib = t.icono.strlen() ? CacheBMP->Carga_DIB_searching(t.icono, false) : nullptr;
            break;
        case CAMPO_TrackIcon3D:
            value.texto = t.icono_3d;
            break;
        case CAMPO_TrackShareOfTimeInThermals:
            if (t.Duracion() > 1) DescribeShare(sections.TiempoTotal_Termica(), t.Duracion(), value);
            break;
        case CAMPO_TrackThermalsToRight:
            DescribeShare(sections.TiempoTotal_Termica_Derecha(), sections.TiempoTotal_Termica(), value);
            break;
        case CAMPO_TrackThermalsToLeft:
            DescribeShare(sections.TiempoTotal_Termica_Izquierda(), sections.TiempoTotal_Termica(), value);
            break;
        case CAMPO_TrackExtraFields:
            for (const TCampoPuntVol& extra : t.campos_punto) {
                DString name;
                Nombre_Campo(extra.Campo, name);
                value.texto << (value.texto.strlen() ? ", " : "") << name;
            }
            break;
        case CAMPO_TrackLineStyle:
            value.valor = t.estilo_linea, value.texto = t.estilo_fichero, value.dib = t.estilo_dib;
            if (!value.texto.strlen()) DescribeLineStyle(t, value);
            break;
        case CAMPO_TrackTurns:
        case CAMPO_TrackTurnsToRight:
        case CAMPO_TrackTurnsToLeft:
            DescribeTurns(t, field, value);
            break;
        case CAMPO_TrackSex:
            value.valor = t.sexo;
            value.texto = t.sexo ? PtrIdiomaDef->Opciones[235] : PtrIdiomaDef->Opciones[92];  // female, male
            break;
        case CAMPO_WaypointAttachedFiles:
            DescribeAttachments(t.Contenedor.get(), value);
            break;
        default:
            return DescribeTime(t, field, value);
    }
    return true;
}

bool DistanceFromCentre(TVolGPS& track, TValCampo& value, TParamsRetValCampo& p) {
    TPuntoCoord centre;
    if (!track.NumeroPuntos() || !track.GetCoordProximityCenter(centre)) return false;
    value.valor = Distancia(centre, track.puntos[0].Coord);
    if (value.valor < 0)
        value.texto = "?";
    else
        track.Prepara_String_Campo(CAMPO_WaypointDistance, value, p);
    return true;
}

// ---- Edits

// Hours and minutes will do; a date may stand before them.
bool ReadStart(const DString& text, TTemps& time) {
    const std::string_view typed = text.View();
    DString hour(std::string(typed.substr(typed.find_last_of(' ') + 1)).c_str());
    if (hour.Cuenta_Caracter(':') == 1) hour << ":00";
    return time.Lee_Hora(hour) && time.Hora >= 0;
}

// False: the text is no time.
bool ShiftStart(TVolGPS& track, TEnumCampo field, const TValCampo& value) {
    const TTempsLocal start = track.Hora__Salida_Local();
    TTempsLocal moved = start;
    if (field == CAMPO_TrackStart ? !ReadStart(value.texto, moved)
        : value.texto.strlen()    ? !moved.Lee_Fecha_X(value.texto)
                                  : value.valor < 0)
        return false;
    if (field == CAMPO_TrackDate && !value.texto.strlen()) moved.Set_Fecha(TTemps(value.valor));
    if (track.NumeroPuntos() && track.Pregunta_Firma_Editable(true))
        track.Desplaza_Todo({0, 0}, 0, 0, TypedMoment(track, moved).Segs1970() - track.puntos.TimeAt(0));
    return true;
}

void SetTypedFigure(TVolGPS& track, TEnumCampo field, const TValCampo& value) {
    // A number is in the international unit already; a text is as the user typed it.
    const bool typed = value.texto.strlen() && std::abs(value.valor) < 0.0001;
    const float number = float(
        typed ? Unidades.Convierte_a_Metrico(Datof(value.texto, true), Magnitud_Campo(field)) : value.valor);
    TDifTemps duration;
    if (field == CAMPO_TrackHighestClimbRate) track.vario_max_fijo = number;
    if (field == CAMPO_TrackHighestSinkRate) track.vario_min_fijo = number;
    if (field == CAMPO_TrackStraightDistance) track.distancia_fija = number;
    if (field == CAMPO_TrackHighestAltitude) track.altura_max_fija = TruncInt(number);
    if (field == CAMPO_TrackLowestAltitude) track.altura_min_fija = TruncInt(number);
    if (field == CAMPO_TrackAltitudeOfFirstPoint) track.puntos[0].SetAltura(number);
    if (field == CAMPO_TrackAltitudeOfSecondPoint) track.puntos[1].SetAltura(number);
    if (field == CAMPO_TrackDuration && duration.Lee_Hora(value.texto))
        track.puntos[1].Temps = track.puntos[0].Temps + duration;
    track.TeModifique();
}

void SetLineStyle(TVolGPS& track, const TValCampo& value) {
    track.estilo_linea = RoundIntI(value.valor);
    const bool from_file = track.estilo_linea == TrackHeader::kStyleFromFile;
    track.estilo_fichero = from_file ? value.texto : DString();
    track.estilo_dib = from_file ? CacheBMP->GetPenStyleDib(value.texto) : nullptr;
}

// What no distance or time follows from. False: no such field.
bool SetDescription(TVolGPS& t, TEnumCampo field, const TValCampo& value) {
    TDifTemps offset;
    switch (field) {
        case CAMPO_TrackTimeZone:
            if (ReadTimeZone(value.texto, offset)) t.Set_Hora_Local(offset, false);
            return true;
        case CAMPO_TrackIcon:
            t.icono = value.texto;
            return true;
        case CAMPO_TrackIcon3D:
            t.icono_3d = TStringNomFitx(value.texto).nom_fitx_ext();
            return true;
        case CAMPO_TrackLineWidth:
            t.ancho = std::clamp(TruncInt(value.valor), 0, kWidestTrack);
            return true;
        case CAMPO_TrackColour:
            t.color = uint32_t(TruncInt64(value.valor));
            return true;
        case CAMPO_TrackBackgroundColour:
            t.color2 = uint32_t(TruncInt64(value.valor));
            return true;
        case CAMPO_TrackWidthOnGround:
            t.ancho_metros = value.valor > 0 ? float(value.valor) : -1;
            return true;
        case CAMPO_TrackLineStyle:
            SetLineStyle(t, value);
            return true;
        case CAMPO_WaypointAttachedFiles:
            return true;  // edited in place, by the element of that field
        default:
            break;
    }
    const TextField* row = FindTextField(field);
    if (!row || !row->editable) return false;
    DString text = value.texto;
    if (field == CAMPO_TrackTitle) {
        if (text == TitleOrGpxName(t)) return true;  // it stays as it is
        if (!text.strlen()) ForgetGpxName(t);        // else that would show again
        if (text == GivenGpxName(t, t.nombre)) text = "";
    }
    if (TVolGPS::IsSignedField(field) && t.*row->member != text) t.CancelaFirmaIGC_PropsPiloto();
    t.*row->member = text;
    return true;
}

// What the energy follows from, and the other categories. False: no such field.
bool SetProfile(TVolGPS& t, TEnumCampo field, const TValCampo& value) {
    switch (field) {
        case CAMPO_TrackMovingWeight:
            t.peso = value.valor;
            break;
        case CAMPO_TrackAirDrag:
            t.coef_arrastre = value.valor;
            break;
        case CAMPO_TrackAge:
            t.edad = TruncInt(value.valor);
            break;
        case CAMPO_TrackSex:
            t.sexo = TruncInt(value.valor);
            break;
        case CAMPO_TrackVo2Max:
            t.vo2max = value.valor;
            break;
        default:
            TCategoria* category = t.Category(field);
            if (!category) return false;
            category->multiple ? * category = value.texto : * category = TruncInt(value.valor);
    }
    t.recalcular_energia = true;
    t.Cache().ranges.clear();
    return true;
}

}  // namespace

TCategoria* TVolGPS::Category(TEnumCampo field) {
    for (TCategoria& category : categorias)
        if (category.campo == field) return &category;
    return nullptr;
}

bool TVolGPS::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    value.valor = 0, value.texto = "";
    if (field == CAMPO_TrackTitle) return value.texto = TitleOrGpxName(*this), true;
    if (const TextField* row = FindTextField(field)) return value.texto = this->*row->member, true;
    if (const TCategoria* category = Category(field)) {
        value.valor = category->valor;
        return category->Get_Descripcion(value.texto, p.categorias_numero), true;
    }
    if (cache_->in_job && (recalcular || NeedsSecondPass(field))) return false;
    CatchUp(*this);
    if (NeedsSecondPass(field)) UpdateEnergy();
    // "Variable"
    if (varios_tramos && IsOfOneSection(field)) return value.texto = PtrIdiomaDef->Menu[337], true;
    // "Too few points"
    if (puntos.Numero() < 2 && NeedsTwoPoints(field)) return value.texto = PtrIdiomaDef->Vuelos[20], true;
    if (IsMissingTime(*this, field)) return value.texto = "-", true;
    if (field == CAMPO_WaypointDistance) return DistanceFromCentre(*this, value, p);
    if (Describe(*this, field, value)) return true;
    if (const Number seconds = Seconds(*this, field))
        return value.valor = *seconds, value.texto = DurationText(*seconds), true;

    Number number = Stored(*this, field);
    if (!number) number = Measured(*this, field);
    if (!number) return false;
    value.valor = *number;
    const bool untold =
        (FollowsFromTimes(field) && IsMissingTime(*this, CAMPO_TrackDuration)) ||
        (FollowsFromAltitudes(field) && puntos.Numero() && !sin_track && !Vuelo_con_Alturas()) ||
        (FollowsFromAltitudeAtEnd(field) && puntos.Numero() > 1 && !IsKnown(AltitudeAtEnd(puntos))) ||
        FollowsFromEffort(field);
    if (!p.internacional && *number == 0 && untold) return value.texto = "-", true;
    value.texto << TruncInt(*number);  // for fields without a magnitude
    if (field == CAMPO_TrackPace || field == CAMPO_TrackPaceInMovement) value.unidad = UnitOfPace();
    Prepara_String_Campo(field, value, p);
    return true;
}

TElementoGPS* TVolGPS::Retorna_Val_Campo_Elemento(TEnumCampo field) {
    if (field != CAMPO_WaypointAttachedFiles) return TElementoGPS::Retorna_Val_Campo_Elemento(field);
    return TContenedorManager::GetGlobalContenedorManager(this, !EsSoloLectura());
}

bool TVolGPS::Campo_Global_Editable(TEnumCampo field) const {
    if (const TextField* row = FindTextField(field)) return row->editable;
    if (IsOfOneSection(field)) return !varios_tramos;
    if (TCategoria::IsCategory(field)) return field != CAMPO_CategoryTerrain;
    if (field == CAMPO_TrackDate || field == CAMPO_TrackStart)
        return Registro.EsVarnoGPS_Perdo() || sin_track;
    if (IsTypedFigure(field)) return sin_track;
    if ((field >= CAMPO_TrackGroupGeneral && field <= CAMPO_TrackGroupEnergy) ||
        IsOneOf(field, {CAMPO_TrackSensors, CAMPO_TrackCategories}))
        return false;
    return IsOneOf(field, {CAMPO_FileName, CAMPO_Visible, CAMPO_WaypointAttachedFiles, CAMPO_TrackAge,
                           CAMPO_TrackSex, CAMPO_TrackVo2Max, CAMPO_TrackAverageSpeed, CAMPO_TrackIcon,
                           CAMPO_TrackIcon3D, CAMPO_TrackLineStyle, CAMPO_TrackMovingWeight,
                           CAMPO_TrackAirDrag, CAMPO_TrackTimeZone}) ||
           TElementoGPS::Campo_Global_Editable(field);
}

// What changes the times, or how sections look, is undone with a copy of the whole track.
int TVolGPS::PuedeEmpilarPropUndo(TEnumCampo field) {
    enum { kTheField = 1, kTheElement = 2 };
    const bool whole =
        IsOneOf(field, {CAMPO_TrackDate, CAMPO_TrackStart, CAMPO_TrackTimeZone, CAMPO_TrackAverageSpeed}) ||
        (IsLook(field) && FindPoint(*this, TrackBox::kSectionStart, 0, INT_MAX) >= 0);
    return whole ? kTheElement : kTheField;
}

bool TVolGPS::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) {
    if (!ModifyButSections(field, value, error)) return false;
    if (!IsLook(field)) return true;
    for (int i = -1; (i = FindPoint(*this, TrackBox::kSectionStart, i + 1, INT_MAX)) >= 0;) {
        TDatosTramoTrack& section = *puntos[i].DatosTramo();
        if (field == CAMPO_TrackColour) section.Color = color, ForgetGivenColour(puntos[i]);
        if (field == CAMPO_TrackLineWidth) section.AnchoPx = -1;
        if (field == CAMPO_TrackWidthOnGround) section.AnchoM = -1;
        if (field == CAMPO_TrackLineStyle) section.TipoLinea = -1;
    }
    return true;
}

bool TVolGPS::ModifyButSections(TEnumCampo field, TValCampo& value, DString& error) {
    if (field == CAMPO_TrackColour && Config->Campos.Colorear != CAMPO_None) {
        error = PtrIdiomaDef->Vuelos[319];  // "Tracks are coloured by a value..."
        return false;
    }
    TDifTemps offset;
    if (field == CAMPO_TrackStart ? !ShiftStart(*this, field, value)
                                  : field == CAMPO_TrackTimeZone && !ReadTimeZone(value.texto, offset)) {
        // ""%s" is no time of day. Write hours and minutes, as in 09:30."
        error.Dsprintf(PtrIdiomaDef->Opciones[20111], value.texto.c_str());
        return false;
    }
    if (field == CAMPO_TrackStart) return true;
    if (field == CAMPO_Visible)
        bits.visible = value.valor > 0.5;
    else if (field == CAMPO_TrackDate)
        ShiftStart(*this, field, value);
    else if (field == CAMPO_TrackAverageSpeed)
        ModificaVelocidadTramo(-1, -1, float(value.valor));
    else if (sin_track && puntos.Numero() == 2 && IsTypedFigure(field))
        SetTypedFigure(*this, field, value);
    else if (SetDescription(*this, field, value) || SetProfile(*this, field, value)) {
        DropOutdatedSignature();
        if (!texto_firmado.strlen()) return MarkModified(), true;
        cache_->Changed(true);  // no unsaved change: the recorder's file has no place for it
        if (padre) padre->TeModifique();
    }
    return true;
}
