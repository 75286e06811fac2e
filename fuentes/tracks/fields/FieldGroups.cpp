// Which fields of a track are shown where, and its summary in lists.
#include "base/TRegistroUsuario.h"
#include "canvas/NightInk.h"
#include "drawing/IDC.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCamposXML.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/FileTypes.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/fields/FieldTexts.h"

namespace {

// release() gives the new value up, so the list has to be its owner from here on. The unique_ptr
// guards nothing beyond this one expression.
void AddChoice(VectorP<TValCampo>& choices, int number, const char* text) {
    choices.Anyade(std::make_unique<TValCampo>(number, text, nullptr).release());
}

// Counts through the enum from kFirst to kLast, both included, so the categories must keep
// consecutive numbers with no other field between them.
void AddCategories(TCampos& fields) {
    for (int field = TCategoria::kFirst; field <= TCategoria::kLast; field++)
        fields.Anyade(TEnumCampo(field));
}

// One filled text of the four is enough. Obten_Campos_Props then keeps the IGC group for a track
// that has such data, even where that group isn't shown by default.
bool HasContestData(const TVolGPS& t) {
    return t.tipo_ala.strlen() || t.id_ala.strlen() || t.id_concurso.strlen() || t.clase_concurso.strlen();
}

// Goes by the extension of the name alone; the file isn't opened. The filter text is a by-product
// of the call that fills the list of formats, and isn't used.
ESubtipoArchivo FormatOf(const TStringNomFitx& name) {
    TVecDatosSubtipo formats;
    DString filter;
    Anyade_Filtros_Track(formats, filter, false, false);
    return formats.BuscaSubtipo_Por_Extension(name);
}

// The array starts at kFirst, so the number of the field has to be shifted by that before it is an
// index. An activity that isn't set comes out as -1, which lies below each real one.
int ActivityOf(const TVolGPS& track) {
    return track.categorias[CAMPO_CategoryActivity - TCategoria::kFirst].valor;
}

}  // namespace

// This isn't the opposite of IsFlight. With activity -1 and no aircraft, IsFlight is false, the
// test for an activity above 0 fails as well, and the edition decides: in the pilots' one such a
// track is neither a flight nor on the ground.
bool StaysOnGround(const TVolGPS& track) {
    return !IsFlight(track) && (ActivityOf(track) > 0 || !Registro.EsVarnoGPS_Ulsen());
}

// The range relies on the order in TrackActivity, where paragliding, hang gliding and flying are
// 19, 20 and 21; an activity put between them would count as a flight. A named aircraft wins over
// any activity: walking (4) with a registration is still a flight.
bool IsFlight(const TVolGPS& track) {
    const int activity = ActivityOf(track);
    return (activity >= kActivityParagliding && activity <= kActivityFlying) || track.tipo_ala.strlen() ||
           track.id_ala.strlen();
}

// A layout from CamposXML for this type and format replaces the built-in groups as a whole. Either
// way the groups are filled at the end by InflaSubCampos, so a group added here also needs its
// case in AnyadeSubCampos.
void TVolGPS::Obten_Campos_Props(TCampos& fields) {
    if (!CamposXML.Obten_Campos_Props(fields, Tipo(), FormatOf(nombre), nullptr)) {
        AddFields(fields, {CAMPO_TrackGroupGeneral, CAMPO_TrackGroupDateAndTime, CAMPO_TrackGroupPoints,
                           CAMPO_TrackGroupView, CAMPO_TrackGroupGps, CAMPO_TrackGroupDistances,
                           CAMPO_TrackGroupAltitudes, CAMPO_TrackGroupSpeeds});
        // Prototype mode is counted in here, whereas AnyadeSubCampos keeps the two apart to show
        // some fields in only one of them.
        const bool flying = Registro.EsVarnoGPS_Ulsen() || EsModoProto();
        AddFields(fields, {CAMPO_TrackGroupIgc}, flying || HasContestData(*this));
        AddFields(fields, {CAMPO_TrackThermals}, flying);
        AddFields(fields, {CAMPO_TrackPolar}, flying || nombre_polar.strlen());
        AddFields(fields, {CAMPO_TrackGroupEnergy}, Registro.EsVarnoGPS_Perdo() || EsModoProto());
        // One sensor with a maximum above 0 brings the group in; its case in AnyadeSubCampos then
        // lists just the sensors that have one.
        AddFields(fields, {CAMPO_TrackSensors}, vel_sensor_max > 0 || cadencia_max > 0 || pulso_max > 0);
        AddFields(fields, {CAMPO_WaypointAttachedFiles});
    }
    InflaSubCampos(fields);
}

void TVolGPS::Obten_Campos_Listas(TCampos& fields) { fields.Anyade(CAMPO_TrackFile); }

// Fills one group with its fields. A group defined in CamposXML is taken from there and nothing
// built in is added to it; false means that the field is no group known here.
bool TVolGPS::AnyadeSubCampos(TCampos& fields, TEnumCampo group) {
    if (CamposXML.Obten_SubCampos_Props(group, fields, Tipo(), 0, nullptr)) return true;
    const bool flying = Registro.EsVarnoGPS_Ulsen(), prototype = EsModoProto();
    const auto add = [&](std::initializer_list<TEnumCampo> more, bool wanted = true) {
        AddFields(fields, more, wanted);
    };
    switch (group) {
        case CAMPO_TrackThermals:
            add({CAMPO_TrackTimeInThermals, CAMPO_TrackShareOfTimeInThermals, CAMPO_TrackAverageThermalRadius,
                 CAMPO_TrackThermalsToRight, CAMPO_TrackThermalsToLeft});
            break;
        case CAMPO_TrackGroupGeneral:
            add({CAMPO_TrackName, CAMPO_TrackTitle});
            // "Recorded by"
            fields.Anyade(CAMPO_TrackPilot, IsFlight(*this) ? "" : PtrIdiomaDef->Vuelos[21908]);
            // A text that the track already holds shows its field in any edition, or the user
            // could neither see nor clear it. The place of arrival and the pressure sensor follow
            // the same rule.
            add({CAMPO_TrackSecondCrewMember}, flying || prototype || segundo_tripulante.strlen());
            add({CAMPO_TrackStartingPlace});
            add({CAMPO_TrackPlaceOfArrival}, flying || aterrizaje.strlen());
            add({CAMPO_TrackNotes});
            AddCategories(fields);
            add({CAMPO_TrackFileVersion}, prototype);
            add({CAMPO_ElementLink}, prototype || enlace.strlen());
            break;
        case CAMPO_TrackGroupDateAndTime:
            add({CAMPO_TrackDate, CAMPO_TrackStart, CAMPO_TrackEnd, CAMPO_TrackDuration, CAMPO_TrackTimeZone,
                 CAMPO_TrackStoppedTime, CAMPO_TrackTimeInMovement});
            add({CAMPO_TrackClimbingTime}, prototype);
            break;
        case CAMPO_TrackGroupPoints:
            add({CAMPO_TrackNumberOfPoints, CAMPO_TrackRecordingInterval, CAMPO_TrackExtraFields});
            break;
        case CAMPO_TrackGroupView:
            add({CAMPO_TrackLineWidth, CAMPO_TrackWidthOnGround, CAMPO_TrackColour, CAMPO_TrackLineStyle,
                 CAMPO_TrackIcon, CAMPO_TrackIcon3D});
            add({CAMPO_Visible}, prototype);
            break;
        case CAMPO_TrackGroupGps:
            add({CAMPO_TrackGpsModel});
            add({CAMPO_TrackPressureSensor}, flying || sensor_presion.strlen());
            add({CAMPO_TrackSerialNumberOfGps, CAMPO_TrackSigned});
            break;
        case CAMPO_TrackGroupDistances:
            add({CAMPO_TrackDistance, CAMPO_TrackDistanceWithClimbs, CAMPO_TrackStraightDistance,
                 CAMPO_TrackArea});
            break;
        case CAMPO_TrackGroupSpeeds:
            add({CAMPO_TrackAverageSpeed, CAMPO_TrackAverageSpeedInMovement, CAMPO_TrackHighestSpeed});
            // minutes per kilometre, which say nothing to a sailor
            add({CAMPO_TrackPace, CAMPO_TrackPaceInMovement},
                Unidades.Unidad_Por_Defecto(MAG_Speed) != UNI_Knot);
            add({CAMPO_TrackSpeedInStraightLine, CAMPO_TrackHighestClimbRate, CAMPO_TrackHighestSinkRate});
            // Goes by the fields that the points carry, while the group of sensors goes by the
            // maximum. A track may therefore list cadence in both places.
            add({CAMPO_TrackAverageCadence, CAMPO_TrackHighestCadence},
                campos_punto.Busca(CAMPO_Cadence) >= 0);
            break;
        case CAMPO_TrackGroupAltitudes:
            add({CAMPO_TrackWithAltitudes, CAMPO_TrackHighestAltitude, CAMPO_TrackLowestAltitude,
                 CAMPO_TrackAltitudeOfFirstPoint, CAMPO_TrackAltitudeOfSecondPoint,
                 CAMPO_TrackAltitudeGainedOverStart, CAMPO_TrackAltitudeFromStartToEnd,
                 CAMPO_TrackAltitudeRange, CAMPO_TrackTotalClimb, CAMPO_TrackTotalDescent});
            add({CAMPO_TrackSteepestClimb, CAMPO_TrackSteepestDescent}, Registro.EsVarnoGPS_Perdo());
            break;
        case CAMPO_TrackGroupIgc:
            add({CAMPO_TrackTypeOfAircraft, CAMPO_TrackRegistration, CAMPO_TrackContestNumber,
                 CAMPO_TrackContestClass});
            break;
        case CAMPO_TrackGroupEnergy:
            add({CAMPO_TrackMovingWeight});
            add({CAMPO_TrackAirDrag}, prototype);
            add({CAMPO_TrackAge, CAMPO_TrackSex, CAMPO_TrackVo2Max, CAMPO_TrackEstimatedEnergy,
                 CAMPO_TrackAveragePower, CAMPO_TrackAveragePowerClimbing});
            add({CAMPO_TrackAverageHeartRate, CAMPO_TrackHighestHeartRate},
                campos_punto.Busca(CAMPO_HeartRate) >= 0);
            break;
        case CAMPO_TrackSensors:
            add({CAMPO_TrackAverageWheelSpeed, CAMPO_TrackHighestWheelSpeed}, vel_sensor_max > 0);
            add({CAMPO_TrackAverageCadence, CAMPO_TrackHighestCadence}, cadencia_max > 0);
            add({CAMPO_TrackAverageHeartRate, CAMPO_TrackHighestHeartRate}, pulso_max > 0);
            break;
        // The general group holds the same categories. This case answers a list that names them as
        // a group of their own.
        case CAMPO_TrackCategories:
            AddCategories(fields);
            break;
        default:
            return false;
    }
    return true;
}

// Offers the values to choose from for one field. Fields that tracks don't treat themselves go to
// the base class, whose answer is returned.
bool TVolGPS::Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) {
    if (field == CAMPO_TrackSex) {
        // This branch empties the list first, so its two entries are the whole choice; the other
        // branches add to what is there.
        choices.Vacia();
        AddChoice(choices, 0, PtrIdiomaDef->Opciones[92]);   // "Male"
        AddChoice(choices, 1, PtrIdiomaDef->Opciones[235]);  // "Female"
    } else if (field == CAMPO_TrackLineStyle) {
        CacheBMP->Get_Lista_PenStyles(choices, false);
    } else if (TCategoria::IsCategory(field)) {
        // A TCategoria just made from the field has the number that stands for no choice, so
        // picking this entry takes the category off again.
        AddChoice(choices, TCategoria(field).valor, PtrIdiomaDef->Layers[18]);  // "Not set"
        TCategoria(field).Get_Lista_Campo(choices);
    } else {
        return TElementoGPS::Get_Lista_Campo(dc, field, choices);
    }
    return true;
}

// Each entry carries the number of its field as its value, so that a pick names the field
// directly, and CAMPO_None turns the colouring off.
void TVolGPS::Anyade_Campos_ColorVariable(VectorP<TValCampo>& choices) {
    // Has to come before the fields are gathered, or a field registered by it couldn't be among
    // them on the first call.
    RegisterTrackFields();
    AddChoice(choices, CAMPO_None, PtrIdiomaDef->Menu[66]);  // "No colouring"
    TCampos fields;
    fields.Set_Campos_Disponibles_Colorv();
    for (const TDatosCampo& entry : fields) {
        DString name;
        Nombre_Campo(entry.campo, name);
        AddChoice(choices, entry.campo, name);
    }
}

// ---- The summary

bool TVolGPS::Retorna_Descripcion_Listas(DString& text) {
    TCampos fields = FieldList(Config->Campos.Campos_Resumen_Track_);
    // The style is drawn as a sample by Pinta_Descripcion_Listas, so it has no place among the
    // texts.
    fields.Elimina(CAMPO_TrackLineStyle2);
    Obten_String_Campos(text, fields, true);
    return true;
}

// Draws the sample of the line at the left, if the setting asks for one, and writes the other
// fields into what remains of the rectangle.
bool TVolGPS::Pinta_Descripcion_Listas(IDC& dc, const TRectIG& r) {
    constexpr int kSampleLength = 30, kWidestSample = 16, kGap = 4, kTextWithoutBackground = 4;
    constexpr int kLastDashes = 5, kAlternating = 8, kWidestDashes = 2, kWidestAlternating = 4;
    TCampos fields = FieldList(Config->Campos.Campos_Resumen_Track_);
    TRectIG rest = r;
    if (fields.Busca(CAMPO_TrackLineStyle2) >= 0) {
        // The length follows the scale of the screen: 30 pixels at 1, 45 at 1.5.
        const int length = TruncInt(kSampleLength * dc.screen_scale), middle = r.Centro().y;
        const TPointIG sample[] = {{r.left, middle}, {r.left + length, middle}};
        // Dashes grow with the width: those of wide lines are longer than the sample.
        const bool dashed = estilo_linea > 0 && estilo_linea <= kLastDashes;
        const int widest = dashed                         ? kWidestDashes
                           : estilo_linea == kAlternating ? kWidestAlternating
                                                          : kWidestSample;
        TPenIG pen;
        pen.Create(NightInk(dc, color), std::min(ancho, widest), estilo_linea, estilo_dib);
        pen.fill_color = color2;
        dc.SetPen(pen);
        dc.LineHorizBmp(sample, estilo_linea, estilo_dib);
        // Moves the left edge past the sample, at scale 1 by 30 + 4 = 34 pixels, so that the texts
        // don't run over it.
        rest.left += length + kGap;
        fields.Elimina(CAMPO_TrackLineStyle2);
    }
    dc.SetBkMode(kTextWithoutBackground);
    Pinta_Lista_Campos(dc, rest, fields);
    return true;
}

// Tests the first character of the setting: an empty list of fields leaves one row for the name,
// anything else makes room for the summary.
double TVolGPS::GetHeightOnTreeView() {
    return *Config->Campos.Campos_Resumen_Track_.c_str() ? kRowsWithSummary : 1;
}
