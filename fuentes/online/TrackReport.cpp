// The JSON document in which a track goes to a sharing service: its files, texts and figures, in
// international units.
#include <algorithm>
#include <cmath>

#include "base/TRegistroUsuario.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/markup/CJSON.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"

namespace {

// Number sends a value's `valor` and Text its `texto`. A row marked OfItsOwn needs a case in
// AddValue, or it falls to the default there and goes as text.
enum Kind { Number, Text, OfItsOwn };  // the last: the report takes it from elsewhere than the track's field

struct ReportField {
    TEnumCampo field;
    const char* key;
    // Rows of the table without a third entry are therefore sent as numbers.
    Kind kind = Number;
};

// The title gives the group's key in the document and the field by which it is found; its kind is
// not read.
struct ReportGroup {
    ReportField title;
    std::vector<ReportField> fields;
};

// The keys are what the services expect, misspellings too.
const std::vector<ReportGroup>& Groups() {
    // Built at the first call and then shared. The report, the descriptions and GetFieldType all
    // read this table, so a new row appears in each of them, in the order given here.
    static const std::vector<ReportGroup> kGroups = {
        {{CAMPO_TrackGroupGeneral, "general"},
         {{CAMPO_TrackName, "track_file_name", OfItsOwn},
          {CAMPO_TrackTitle, "title", OfItsOwn},
          {CAMPO_TrackPilot, "user_name", OfItsOwn},
          {CAMPO_TrackSecondCrewMember, "passenger", OfItsOwn},
          {CAMPO_TrackStartingPlace, "departure_name", OfItsOwn},
          {CAMPO_TrackNotes, "track_comments", OfItsOwn},
          {CAMPO_CategoryLanguage, "language"},
          {CAMPO_CategoryDifficulty, "dificulty"},
          {CAMPO_CategoryActivity, "activity"},
          {CAMPO_CategoryRating, "rating"},
          {CAMPO_CategoryCyclable, "cyclability"},
          {CAMPO_CategoryCircular, "circular"},
          {CAMPO_CategoryTerrain, "terrain", OfItsOwn}}},
        {{CAMPO_TrackGroupDateAndTime, "datetime"},
         {{CAMPO_TrackStart, "depart", OfItsOwn},
          {CAMPO_TrackEnd, "arrival", OfItsOwn},
          {CAMPO_TrackDuration, "duration"},
          {CAMPO_TrackTimeZone, "utc_to_lc", OfItsOwn},
          {CAMPO_TrackStoppedTime, "stop_time"},
          {CAMPO_TrackTimeInMovement, "movement_time"}}},
        {{CAMPO_TrackGroupPoints, "trackpoints"},
         {{CAMPO_TrackNumberOfPoints, "points_number", OfItsOwn},
          {CAMPO_TrackRecordingInterval, "recording_interval"},
          {CAMPO_TrackExtraFields, "extra_fields", Text}}},
        {{CAMPO_TrackGroupView, "view"},
         {{CAMPO_TrackLineWidth, "thickness", OfItsOwn},
          {CAMPO_TrackWidthOnGround, "real_width", OfItsOwn},
          {CAMPO_TrackColour, "color", OfItsOwn},
          {CAMPO_TrackLineStyle, "line_type", Text},
          {CAMPO_TrackIcon, "icon", Text},
          {CAMPO_TrackIcon3D, "3d_icon", Text},
          {CAMPO_Visible, "visible"}}},
        {{CAMPO_TrackGroupGps, "GPS"},
         {{CAMPO_TrackGpsModel, "gps_model", Text},
          {CAMPO_TrackSerialNumberOfGps, "gps_serial_number", Text},
          {CAMPO_TrackSigned, "icg_digital_signature", Text}}},
        {{CAMPO_TrackGroupDistances, "distances"},
         {{CAMPO_TrackDistance, "projected_distances"},
          {CAMPO_TrackDistanceWithClimbs, "distance_with_height"},
          {CAMPO_TrackStraightDistance, "linear_distance"},
          {CAMPO_TrackArea, "area"}}},
        {{CAMPO_TrackGroupSpeeds, "speeds"},
         {{CAMPO_TrackAverageSpeed, "mean_speed"},
          {CAMPO_TrackAverageSpeedInMovement, "mean_mov_speed"},
          {CAMPO_TrackHighestSpeed, "maximum_speed"},
          {CAMPO_TrackSpeedInStraightLine, "lineal_average_speed"}}},
        {{CAMPO_TrackGroupAltitudes, "altitudes"},
         {{CAMPO_TrackWithAltitudes, "3d_track", Text},
          {CAMPO_TrackHighestAltitude, "maximum_height"},
          {CAMPO_TrackLowestAltitude, "minimum_height"},
          {CAMPO_TrackAltitudeOfFirstPoint, "departure_altitude"},
          {CAMPO_TrackAltitudeOfSecondPoint, "arrival_altitude"},
          {CAMPO_TrackAltitudeGainedOverStart, "height_above_departure"},
          {CAMPO_TrackAltitudeFromStartToEnd, "height_departure_diff"},
          {CAMPO_TrackAltitudeRange, "maximum_height_diff"},
          {CAMPO_TrackTotalClimb, "accumulate_climb"},
          {CAMPO_TrackTotalDescent, "accumulate_desc"},
          {CAMPO_TrackHighestClimbRate, "max_vertical_speed"},
          {CAMPO_TrackHighestSinkRate, "min_vertical_speed"},
          {CAMPO_TrackSteepestClimb, "max_slope"},
          {CAMPO_TrackSteepestDescent, "min_slope"}}},
        {{CAMPO_TrackGroupEnergy, "energy"},
         {{CAMPO_TrackMovingWeight, "mass", OfItsOwn},
          {CAMPO_TrackAirDrag, "campvol_k_aire", OfItsOwn},
          {CAMPO_TrackEnergy, "energy"},
          {CAMPO_TrackClimbingEnergy, "energia_subidas"},
          {CAMPO_TrackEstimatedEnergy, "energia_estimada"},
          {CAMPO_TrackEstimatedClimbingEnergy, "energia_estimada_subidas"},
          {CAMPO_TrackAveragePower, "mean_power"},
          {CAMPO_TrackAveragePowerClimbing, "climbing_mean_power"}}},
        {{CAMPO_TrackSensors, "sensor"},
         {{CAMPO_TrackAverageWheelSpeed, "mean_speed_sensor"},
          {CAMPO_TrackHighestWheelSpeed, "max_speed_sensor"},
          {CAMPO_TrackAverageCadence, "mean_rpm"},
          {CAMPO_TrackHighestCadence, "maximum_rpm"},
          {CAMPO_TrackAverageHeartRate, "mean_heart_beat"},
          {CAMPO_TrackHighestHeartRate, "maximum_heart_beat"},
          {CAMPO_TrackPace, "pace"},
          {CAMPO_TrackPaceInMovement, "pace_in_movement"}}},
    };
    return kGroups;
}

// AddGroups writes these pairs as the "units" object: under each key the name of the magnitude's
// international unit, so that a receiver can read the figures.
constexpr std::pair<const char*, TEnumTipoMagnitudes> kUnits[] = {
    {"distance", MAG_Distance},
    {"altitud", MAG_Altitude},
    {"speed", MAG_Speed},
    {"short distance", MAG_Radio},
    {"acceleration", MAG_Acceleration},
    {"vertical-speed", MAG_VerticalSpeed},
    {"area", MAG_Area},
    {"energy", MAG_Energy},
    {"slope", MAG_Slope},
};

constexpr int kFullName = 0, kThirdName = 2;  // forms of Nombre_Campo

// The parent owns the new node from here on, so the reference is good as long as the tree is. Only
// the topmost node is held by a unique_ptr.
CJSON& Add(CJSON& parent, const char* key, CJSON* created) {
    parent.AddItemToObject(key, created);
    return *created;
}

void AddFieldName(CJSON& object, const char* key, TEnumCampo field, int form) {
    DString name;
    Nombre_Campo(field, name, form);
    object.AddStringToObject(key, name);
}

// Asks for the value in international units, whatever the user has chosen for display. Terrain
// alone is asked for as category numbers, because AddTerrain needs digits and not translated
// names.
TValCampo ValueOf(TVolGPS& track, TEnumCampo field) {
    TValCampo value;
    TParamsRetValCampo how{
        .internacional = true, .categorias_numero = field == CAMPO_CategoryTerrain, .lists = true};
    track.Retorna_Val_Campo_Global2(field, value, how);
    return value;
}

// A track may have several terrains, so they go as an array of numbers: the text "2,7" becomes the
// two items 2 and 7.
void AddTerrain(CJSON& list, TVolGPS& track) {
    const DString numbers = ValueOf(track, CAMPO_CategoryTerrain).texto;
    const TPalabrasStr words(numbers, ",");
    for (int i = 0; i < words.Numero; i++) list.AddItemToArray(CJSON::CreateNumber(DString(words[i]).atoi()));
}

// Adds one row of the table to its group. The two small functions write under the row's key, so
// each case below only has to say where its value comes from.
void AddValue(CJSON& group, TVolGPS& track, const ReportField& row) {
    const auto text = [&](const DString& value) { group.AddStringToObject(row.key, value); };
    const auto number = [&](double value) {
        // JSON has no way to write infinity or "not a number", so such results go as 0.
        group.AddNumberToObject(row.key, std::isfinite(value) ? value : 0);
    };
    // Plain numbers leave here; the switch sees only rows of kind Text and OfItsOwn.
    if (row.kind == Number) return number(ValueOf(track, row.field).valor);
    DString colour;
    switch (row.field) {
        case CAMPO_TrackName:
            return text(track.nombre.nom_fitx_ext());
        case CAMPO_TrackTitle:
            return text(track.nombre_corto);
        case CAMPO_TrackPilot:
            return text(track.Nom_Piloto());
        case CAMPO_TrackSecondCrewMember:
            return text(track.segundo_tripulante);
        case CAMPO_TrackStartingPlace:
            return text(track.despegue);
        case CAMPO_TrackNotes:
            return text(track.comentarios);
        case CAMPO_CategoryTerrain:
            return AddTerrain(Add(group, row.key, CJSON::CreateArray()), track);
        case CAMPO_TrackStart:
            return number(track.Hora__Salida_Local().Segs1970());
        case CAMPO_TrackEnd:
            return number(track.Hora__Llegada_Local().Segs1970());
        case CAMPO_TrackTimeZone:
            return number(track.Hora_Local_Vol());
        case CAMPO_TrackNumberOfPoints:
            return number(track.NumeroPuntos());
        case CAMPO_TrackLineWidth:
            return number(track.ancho);
        case CAMPO_TrackWidthOnGround:
            return number(track.ancho_metros);
        case CAMPO_TrackColour:
            // The comma keeps the order: EncodeToString fills `colour` first, then the text is
            // added.
            return track.color.EncodeToString(colour), text(colour);
        case CAMPO_TrackMovingWeight:
            return number(track.peso);
        case CAMPO_TrackAirDrag:
            return number(track.coef_arrastre);
        // The rows of kind Text arrive here and go with the wording that ValueOf returns.
        default:
            return text(ValueOf(track, row.field).texto);
    }
}

// A whole file in hexadecimal digits.
bool Encode(const TStringNomFitx& name, bool compress, DString& digits, DString* error) {
    // Each byte becomes two digits. The largest file, 536870911 bytes, gives 1073741822 of them,
    // which still fits an int with half its range to spare.
    constexpr int kLargest = INT_MAX / 4;
    TFicheroZKV file;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, error) || file.FileSize() > kLargest)
        return false;
    int size = file.FileSize();
    FileBuffer bytes = std::make_unique<unsigned char[]>(size_t(size));
    if (!file.LeeTokenBin(bytes.get(), size)) return false;
    // The file's own length is asked for again because `size` takes the length of the zipped
    // bytes, which the next line needs for the digits.
    if (compress) bytes = Enzipa_MEM_MEM_Adv(0, bytes.get(), file.FileSize(), size);
    // When zipping gives no buffer, the digits stay as they were and the function reports failure.
    if (bytes) digits = DString::Hexadecimal(bytes.get(), size);
    return bytes != nullptr;
}

// Goes through the points of the track and sends the files attached to their marks. Points without
// a mark, or with one that has no container, add nothing.
void AddAttachments(CJSON& list, TVolGPS& track) {
    for (TPuntVol& point : track.puntos) {
        const TContenedor* attached = point.Baliza() ? point.Baliza()->GetContenedor() : nullptr;
        for (int i = 0; attached && i < attached->fitxers.Numero(); i++) {
            const TStringNomFitx& name = attached->fitxers[i].nombre;
            DString digits;
            // A file that can't be read is left out without a message, and the report goes on with
            // the rest. The entry is made only after the reading, so none is left half filled.
            if (!Encode(name, false, digits, nullptr)) continue;
            CJSON* entry = CJSON::CreateObject();
            list.AddItemToArray(entry);
            entry->AddStringToObject("name_file", name.nom_fitx_ext());
            entry->AddStringToObject("data", digits);
            entry->AddStringToObject("file_extension", name.extension());
            // The position is that of the track's point to which the file is attached: x is the
            // longitude and y the latitude. Several files of one point share it.
            entry->AddNumberToObject("x", point.Coord.Lon());
            entry->AddNumberToObject("y", point.Coord.Lat());
        }
    }
}

// Writes each group of the table as an object under its title's key, and fills it row by row
// through AddValue.
void AddGroups(CJSON& report, TVolGPS& track) {
    for (const ReportGroup& group : Groups()) {
        CJSON& values = Add(report, group.title.key, CJSON::CreateObject());
        for (const ReportField& row : group.fields) AddValue(values, track, row);
        // The units and the attachments hang on the report itself and not on a group. Doing them
        // after the general group writes them once and places them right behind it. Without that
        // group in the table they would be missing.
        if (group.title.field != CAMPO_TrackGroupGeneral) continue;
        CJSON& units = Add(report, "units", CJSON::CreateObject());
        for (const auto& [key, magnitude] : kUnits)
            units.AddStringToObject(key, Unidades.Nombre_Unidad(Unidades.Unidad_Internacional(magnitude)));
        AddAttachments(Add(report, "atachments", CJSON::CreateArray()), track);
    }
}

void AddSender(CJSON& stats) {
    TTemps now;
    DString version;
    now.Set_Ahora();
    GetSWVersion(version, true);
    // The moment at which the report is made, unlike the "date" of the track, which is its start.
    stats.AddNumberToObject("date", now.Segs1970());
    stats.AddStringToObject("platform", GetPlatformName());
    stats.AddStringToObject("software", PtrIdiomaDef->ProgramName());
    stats.AddStringToObject("version", version);
}

}  // namespace

// Returns the key that the report uses, not a type: CAMPO_TrackDistance gives
// "projected_distances". Titles of groups are found as well as rows. A field outside the table
// gives "". The texts are literals, so the pointer stays good.
const char* TVolGPS::GetFieldType(TEnumCampo field) {
    for (const ReportGroup& group : Groups()) {
        if (group.title.field == field) return group.title.key;
        // Compares only the `field` of each row; the first match counts.
        const auto row = std::ranges::find(group.fields, field, &ReportField::field);
        if (row != group.fields.end()) return row->key;
    }
    return "";
}

void TVolGPS::Get_Descripcion(CJSON& object, TEnumCampo field) {
    // The key is the one the report uses, so a reader can put this name beside the value.
    // Categories take the third form of their name, other fields the full one.
    AddFieldName(object, GetFieldType(field), field, TCategoria::IsCategory(field) ? kThirdName : kFullName);
}

// Builds a tree with the same groups and row keys as the report, but with the translated name of
// each field in place of its value. It needs no figures of the track. The caller owns the result.
std::unique_ptr<CJSON> TVolGPS::Get_Descripciones() {
    std::unique_ptr<CJSON> all(CJSON::CreateObject());
    CJSON& track = Add(*all, "Track", CJSON::CreateObject());
    for (const ReportGroup& group : Groups()) {
        CJSON& names = Add(track, group.title.key, CJSON::CreateObject());
        for (const ReportField& row : group.fields) Get_Descripcion(names, row.field);
        // Comes after the rows and stands among them, so no row may use the key "group_name".
        AddFieldName(names, "group_name", group.title.field, kThirdName);
    }
    return all;
}

// Builds the whole document in memory and writes it to `target`. The three files named by the
// caller go into it as hexadecimal text, followed by the track's groups and the details of the
// sender.
bool TVolGPS::Guarda_JSON_REPORT(const TStringNomFitx& target, const TStringNomFitx& track_file,
                                 const DString& provider, const TStringNomFitx& graph,
                                 const TStringNomFitx& map_track, DString& error) {
    DString trackDigits, graphDigits, mapDigits;
    // All three files are read before anything is built, so a failure leaves `target` untouched;
    // the first one ends the row. The track and the map are zipped. The graph is a PNG, which is
    // compressed already.
    if (!Encode(track_file, true, trackDigits, &error) || !Encode(graph, false, graphDigits, &error) ||
        !Encode(map_track, true, mapDigits, &error))
        return false;

    const std::unique_ptr<CJSON> all(CJSON::CreateObject());
    CJSON& report = Add(*all, "Track", CJSON::CreateObject());
    report.AddStringToObject("track_file", trackDigits);
    report.AddStringToObject("graph", graphDigits);
    // This format and that of the map below are fixed texts, and the files aren't checked against
    // them. The caller must hand over a PNG and a GPX.
    report.AddStringToObject("graph_format", "png");
    report.AddStringToObject("track_on_map", mapDigits);
    report.AddStringToObject("track_on_map_format", "gpx");
    report.AddStringToObject("provider", provider);
    // A track without a date gets null, so that the receiver can tell it from one that starts at
    // second 0 of 1970.
    Track_sin_Fecha() ? report.AddNullToObject("date")
                      : report.AddNumberToObject("date", Hora__Salida_Local().Segs1970());
    report.AddNumberToObject("user_language", int(Config->General.num_idioma));
    AddGroups(report, *this);
    AddSender(Add(report, "UploadStats", CJSON::CreateObject()));

    DString text;
    // Printed without blanks or line breaks. The file digits make up twice the size of their
    // bytes, so the text can be long, and it exists beside the tree until the end.
    all->PrintUnformatted(text);
    // The result of the write is the result of the whole, and SaveFile gets `error` for its
    // reason. The lambda refers to `text`, which lives until SaveFile has returned.
    return SaveFile(target, kWritePlainText, error,
                    [&](TFicheroZKV& file) { return file.PonTokenBin(text.c_str(), text.strlen()); });
}
