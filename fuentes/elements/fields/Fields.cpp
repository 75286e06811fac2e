/*
 * Answers questions about a data field by its number: its name in several lengths, its hint, its
 * magnitude and unit, and the room it takes on the screen. Built-in fields are read from the fixed
 * table; numbers from CAMPO_FirstRegistered on belong to a list that is made at its first use and
 * grows while the program runs. WholeName gathers a name from either source, and Nombre_Campo cuts
 * it to the length asked for. A registered field's number is its place in that list plus
 * CAMPO_FirstRegistered, so the list may grow but must not be reordered.
 */
#include "elements/fields/Fields.h"

#include <algorithm>
#include <utility>

#include "base/Pace.h"
#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "elements/fields/FieldFormat.h"
#include "elements/fields/FieldTable.h"
#include "settings/TConfig.h"

namespace {

struct FieldText {
    TEnumCampo field;
    LanguageText text;
};

// Null tells Abreviacion_Campo and Hint_Campo to fall back on the field's own name.
const char* FindText(std::span<const FieldText> table, TEnumCampo field) {
    for (const auto& [c, text] : table)
        if (c == field) return text;
    return nullptr;
}

constexpr auto kTexts = TIdiomaDefGPS::DudazUZI;

// "Straight line from the first point to the...", "Length of the track over the ground,...",
// "Length of the track divided by its whole...", "Length of the track with its climbs and...",
// "Average cadence measured by the sensor", "Highest cadence measured by the sensor",
// "Average heart rate measured by the sensor", "Highest heart rate measured by the sensor",
// "Sum of all descents along the track", "Energy spent, estimated from the track and...",
// "Average speed measured by the wheel sensor", "Highest speed measured by the wheel sensor",
// "Minutes for each kilometre, stops included", "Length of the track divided by the moving...",
// "Minutes for each kilometre while moving", "Direction from the current position, from...",
// "The main map gives the view its projection", "The file that holds the map's picture",
// "How the map turns the round earth into a...", "Points whose place is known both on the..."
constexpr FieldText kHints[] = {{CAMPO_TrackStraightDistance, kTexts(357)},
                                {CAMPO_TrackDistance, kTexts(355)},
                                {CAMPO_TrackTotalClimb, kTexts(348)},  // "Sum of all climbs along the track"
                                {CAMPO_TrackAverageSpeed, kTexts(350)},
                                {CAMPO_TrackDistanceWithClimbs, kTexts(356)},
                                {CAMPO_TrackAverageCadence, kTexts(360)},
                                {CAMPO_TrackHighestCadence, kTexts(361)},
                                {CAMPO_TrackAverageHeartRate, kTexts(362)},
                                {CAMPO_TrackHighestHeartRate, kTexts(363)},
                                {CAMPO_TrackTotalDescent, kTexts(349)},
                                {CAMPO_TrackGroupEnergy, kTexts(354)},
                                {CAMPO_TrackAverageWheelSpeed, kTexts(358)},
                                {CAMPO_TrackHighestWheelSpeed, kTexts(359)},
                                {CAMPO_TrackPace, kTexts(352)},
                                {CAMPO_TrackAverageSpeedInMovement, kTexts(351)},
                                {CAMPO_TrackPaceInMovement, kTexts(353)},
                                {CAMPO_WaypointBearingToIt, kTexts(369)},
                                {CAMPO_MapIsMain, kTexts(364)},
                                {CAMPO_MapImageFile, kTexts(367)},
                                {CAMPO_MapProjection, kTexts(365)},
                                {CAMPO_MapDatum, kTexts(366)},  // "The model of the earth that the map's..."
                                {CAMPO_MapCalibrationPoints, kTexts(368)},
                                // "1: one way as it was drawn, -1: the other way,...", "From 0 (opaque)..."
                                {CAMPO_LineDirection, kTexts(372)},
                                {CAMPO_LineTransparency, kTexts(373)},
                                {CAMPO_LayerTransparency, kTexts(373)},
                                {CAMPO_MapTransparent, kTexts(374)}};  // "From 0 (invisible) to 255 (opaque)"

// Asked before the name itself, so a field listed here doesn't show the short part between its
// bars.
constexpr FieldText kAbbreviations[] = {
    {CAMPO_LegDistanceFromPreviousWaypoint, kTexts(375)},  // "From the previous"
    {CAMPO_DistanceFromPreviousPoint, kTexts(375)},        // "From the previous"
    {CAMPO_Temperature, kTexts(18)},                       // "Temp."
    {CAMPO_NavHighestSpeedAllowed, kTexts(371)},           // "Limit"
    {CAMPO_TrackPilot, kTexts(92)},                        // "Pilot"
    {CAMPO_TrackStartingPlace, kTexts(93)},                // "Place"
    {CAMPO_TrackFile, kTexts(91)},                         // "File"
    {CAMPO_TrackIcon, TIdiomaDefGPS::Vuelos(24)}};         // "Icon"

bool IsAttachmentsNumber(TEnumCampo field) {
    return field >= CAMPO_AttachmentSlot0 && field <= CAMPO_AttachmentSlot10;
}

// Before its "&" and "|" are looked at.
void WholeName(TEnumCampo field, DString& text) {
    text = "";
    // Names that depend on the user's settings are tried before the fixed table, which would
    // otherwise answer first.
    if ((field == CAMPO_VerticalSpeed || field == CAMPO_LiveVerticalSpeed) && Registro.EsVarnoGPS_Ulsen()) {
        text = PtrIdiomaDef->DudazUZI[23];  // "Vario"
    } else if (field == CAMPO_TrackEnd && Config->Tracks.Use_Flight_for_Track) {
        text = PtrIdiomaDef->Vuelos[158];  // "End"
    } else if (field >= CAMPO_NavDistanceToPoi1 && field <= CAMPO_NavDistanceToPoi5) {
        const auto& types = Config->TiempoReal.DistToNext_Poi_Types;
        // Without a type at this place the text stays empty and ends as "Error" with the field's
        // number.
        if (const int i = field - CAMPO_NavDistanceToPoi1; i < types.Numero()) text << "DistTo: " << types[i];
    } else if (IsAttachmentsNumber(field)) {
        // Slots count from 0, but the user sees the first as 1.
        text << PtrIdiomaDef->DudazUZI[91] << " " << field - CAMPO_AttachmentSlot0 + 1;  // "File"
    } else if (const FixedField* fixed = FindFixedField(field)) {
        const FieldName& n = fixed->nombre;
        text = n.section ? TIdiomaSeccion(n.section)[n.texto] : n.literal;
        if (field == CAMPO_DateUtc || field == CAMPO_TimeUtc) text << " (UTC)";
        // A row that has a name ends here, even if that name is empty; one without falls through
        // to the error text.
        if (n.section || n.literal) return;
    } else if (const TCampoRegistrado* r = RegisteredFields().Busca(field)) {
        text = r->nombre;
        // A registered command without a name of its own takes the command's.
        if (!text.strlen() && r->magnitud == MAG_CommandField && r->comando > 0) NomComanda(r->comando, text);
    }
    if (!text.strlen()) text << "Error (" << int(field) << ")";
}

TCamposRegistrados* registered = nullptr;

}  // namespace

// ---- Names

void Nombre_Campo(TEnumCampo field, DString& text, int form) {
    WholeName(field, text);
    if (IsAttachmentsNumber(field)) return;
    text.Elimina_Umpersand();
    const int slashes = text.Cuenta_Caracter('|');
    if (!slashes) return;
    // "full|third" or "full|short|third"
    const int part = slashes == 1 ? (form == 2 ? 1 : 0) : std::clamp(form, 0, 2);
    int start = 0;
    // Each round moves start past the next bar. For "Full|Short|F" and form 1, start is 5 and end
    // is 10, which gives "Short". The last part has no bar after it and runs to the end.
    for (int i = 0; i < part; i++) start = text.strchr(start, '|') + 1;
    const int end = text.strchr(start, '|');
    text = end < 0 ? text.SubString(start) : text.SubString(start, end);
}

// The key and the number are added only while EsModoProto holds. Fields that aren't registered
// have no key and get just the number.
void Nombre_Campo_Ex(TEnumCampo field, DString& text, bool withNumber) {
    Nombre_Campo(field, text);
    if (!EsModoProto()) return;
    if (const char* key = IDCampoRegistrado(field)) text << "  [" << key << "]";
    if (withNumber) text << " [" << int(field) << "]";
}

void Abreviacion_Campo(TEnumCampo field, DString& text) {
    constexpr std::pair<TEnumCampo, const char*> kLiterals[] = {{CAMPO_MouseCoordinates, " "},
                                                                {CAMPO_LegWptNumber, "#"},
                                                                {CAMPO_AlarmMaximumValue, "Max"},
                                                                {CAMPO_AlarmMinimumValue, "Min"}};
    for (const auto& [c, literal] : kLiterals)
        if (c == field) {
            text = literal;
            return;
        }
    if (const char* t = FindText(kAbbreviations, field))
        text = t;
    else
        Nombre_Campo(field, text, 1);
}

void Hint_Campo(TEnumCampo field, DString& text) {
    if (const char* t = FindText(kHints, field))
        text = t;
    else
        Nombre_Campo_Ex(field, text, false);
}

// ---- Values and their place on the screen

TEnumTipoMagnitudes Magnitud_Campo(TEnumCampo field) {
    if (field < CAMPO_FirstRegistered) {
        const FixedField* fixed = FindFixedField(field);
        return fixed ? fixed->magnitud : MAG_None;
    }
    const TCampoRegistrado* r = RegisteredFields().Busca(field);
    return r ? TEnumTipoMagnitudes(r->magnitud) : MAG_None;
}

// Knows the field but not its value: for a point 300 m away this may give kilometres, while
// FieldFormat writes metres. UnitShown answers for one number.
TEnumUnidades Unidad_Campo(TEnumCampo field) {
    switch (int(field)) {
        case CAMPO_TrackPace:
            return UnitOfPace();
        case CAMPO_NavDirectionOfNextPoint:
            return UNI_None;
        default:
            return UsersUnit(field, Magnitud_Campo(field));
    }
}

const char* Str_Unidad_Campo(TEnumCampo field) { return Unidades.Nombre_Unidad(Unidad_Campo(field)); }

int Decimales_Display_Campo(TEnumCampo field) {
    const TEnumTipoMagnitudes m = Magnitud_Campo(field);
    return m ? Unidades.Decimales_Display(m) : 1;
}

int IDicon_Campo(TEnumCampo field) {
    const FixedField* fixed = FindFixedField(field);
    return fixed ? fixed->icono : 0;
}

// Fields without a fixed row get 50, the same width that a row has by default.
int Espesor_Campo(TEnumCampo field) {
    const FixedField* fixed = FindFixedField(field);
    return fixed ? fixed->columnWidth : 50;
}

// The first test of the chain that fits decides, so a field that meets several takes the height of
// the earliest, and a new test has to be placed with care. label stays -1 except for colour
// scales.
TEnumTipoMagnitudes AlturaProps_Campo(TEnumCampo field, int& value, int& label) {
    const TEnumTipoMagnitudes m = Magnitud_Campo(field);
    const auto isOneOf = [field](auto... c) { return ((field == c) || ...); };
    value = 18;
    label = -1;
    if (isOneOf(CAMPO_TrackNotes, CAMPO_WaypointDescription, CAMPO_MapDescription)) {
        value = 80;
    } else if (m == MAG_ColourScale) {
        value = label = 180;
    } else if (m == MAG_FillStyle) {
        value = 40;
    } else if (isOneOf(CAMPO_MapMatrix, CAMPO_ProgramMatrix, CAMPO_PhotoPicture)) {
        value = 130;
    } else if (isOneOf(CAMPO_LayerTransparency, CAMPO_LayerFillStyle)) {
        value = 30;
    } else if (m == MAG_Icon3D) {
        value = 32;
    } else {
        // Just a starting height for coordinates: a match further down still replaces it.
        if (m == MAG_AngleCoordinate || m == MAG_ProjectedCoordinate) value = 32;
        if (isOneOf(CAMPO_PictureOfAuthor))
            value = 150;
        else if (isOneOf(CAMPO_NavPreview, CAMPO_NavElevationProfile2, CAMPO_MapDebugInfo, CAMPO_MapCopyright,
                         CAMPO_ProgramCopyright, CAMPO_ProgramPlugIns))
            value = 200;
        else if (m == MAG_Icon)
            value = isOneOf(CAMPO_MobileIcon) ? 40 : 32;
        else if (m == MAG_Picture)
            value = 100;
    }
    return m;
}

int Tipo_Archivo_Campo(TEnumCampo field) {
    constexpr int kAnyKind = 45, kSounds = 48, kMultimedia = 58;
    if (IsAttachmentsNumber(field)) return kMultimedia;
    if (field == CAMPO_AlarmSoundFile) return kSounds;
    const DString key = IDCampoRegistrado(field);
    // Registered alarm sounds are known just by these two words in their key, so the keys of new
    // ones must hold both.
    const bool sound = key.strstr("TiempoReal") > 0 && key.strstr("Nombre_Fitx_Alarma2") > 0;
    return sound ? kSounds : kAnyKind;
}

bool Es_Campo_Ok(TEnumCampo) { return true; }

// A cast to the enum checks nothing, so numbers outside these ranges are turned into MAG_None
// first. A new magnitude that lies outside them has to be added here, or it is lost.
TEnumTipoMagnitudes MagnitudeOfFile(int m) {
    const bool has = (m >= 0 && m <= MAG_Path + 1) || (m >= MAG_Memory && m <= MAG_Text) || m == MAG_Speed2 ||
                     (m >= MAG_EncryptedText && m <= MAG_Void) || m == 107;
    return has ? TEnumTipoMagnitudes(m) : MAG_None;
}

// ---- Registered fields

TCampoRegistrado* TCamposRegistrados::Busca(TEnumCampo field) {
    // Number 10000 is element 0. Lower numbers belong to the fixed table and give null here.
    const int i = field - CAMPO_FirstRegistered;
    return field >= CAMPO_FirstRegistered && Existe(i) ? &(*this)[i] : nullptr;
}

TCampoRegistrado* TCamposRegistrados::Busca(const char* key) {
    const auto place = keys_.find(key ? key : "");
    return place == keys_.end() ? nullptr : place->second;
}

// Gives the record that already has the key, or appends a new one, so a key keeps its number for
// as long as the list lives.
TCampoRegistrado& TCamposRegistrados::Register(const char* key) {
    if (TCampoRegistrado* r = Busca(key)) return *r;
    auto fresh = std::make_unique<TCampoRegistrado>();
    fresh->clave = key;
    // Taken before Anyade, while the count is still the place that the new record will get: with 3
    // in the list it gets 10003.
    fresh->id = CAMPO_FirstRegistered + Numero();
    Anyade(fresh.get());
    // Released once the list holds the pointer; until then fresh would free the record if Anyade
    // threw.
    TCampoRegistrado& r = *fresh.release();
    keys_.emplace(r.clave.c_str(), &r);
    return r;
}

TCamposRegistrados& RegisteredFields() {
    if (!registered) registered = new TCamposRegistrados;
    return *registered;
}

// The pointer is null before the list is deleted, so a later RegisteredFields starts an empty
// list. Records and keys handed out before are gone.
void Campos_DeleteGlobals() { delete std::exchange(registered, nullptr); }

TEnumCampo RegistraCampo(const char* key, const char* name, TEnumTipoMagnitudes quantity, int group,
                         int command, int show) {
    TCamposRegistrados& list = RegisteredFields();
    // The count tells whether Register made a record. For a known key just the magnitude is
    // renewed; name, group, command and show stay as they were first given.
    const int before = list.Numero();
    TCampoRegistrado& r = list.Register(key);
    r.magnitud = quantity;
    if (list.Numero() == before) return TEnumCampo(r.id);

    r.nombre = name;
    // A name that starts with "{" is kept untranslated too, because the substitution overwrites
    // nombre and Campos_ReTranslate needs the original after a change of language.
    if (r.nombre.strncmp("{") == 0) {
        r.nombre_sin_traducir = r.nombre;
        TIdiomaDef::Sustituye_Id_Idioma(r.nombre);
    }
    r.grupo = group;
    r.comando = command;
    r.mostrar = show;
    // The prefix of the key outranks the group that was passed: "Wpt:" gives OBJ_Waypoint whatever
    // group says.
    if (r.clave.strncmp("TrkPnt:") == 0)
        r.grupo = OBJ_TrackPoint;
    else if (r.clave.strncmp("Wpt:") == 0)
        r.grupo = OBJ_Waypoint;
    else if (r.clave.strncmp("Trk:") == 0)
        r.grupo = OBJ_Track;
    return TEnumCampo(r.id);
}

TEnumCampo BuscaCampoRegistrado(const char* key) {
    // A key that begins with a digit is taken as a field's number and isn't looked up: "12" gives
    // field 12 whether or not it exists. Keys to be registered therefore mustn't begin with one.
    if (key && Disdigit(*key)) return TEnumCampo(DString(key).atoi());
    const TCampoRegistrado* r = RegisteredFields().Busca(key);
    return r ? TEnumCampo(r->id) : CAMPO_None;
}

// The text belongs to the record and lasts no longer than the list, which Campos_DeleteGlobals
// deletes.
const char* IDCampoRegistrado(TEnumCampo field) {
    const TCampoRegistrado* r = RegisteredFields().Busca(field);
    return r ? r->clave.c_str() : nullptr;
}

int GetCommandCampoReg(TEnumCampo field) {
    const TCampoRegistrado* r = RegisteredFields().Busca(field);
    return r ? r->comando : -1;
}

int GetShowCampoReg(TEnumCampo field) {
    const TCampoRegistrado* r = RegisteredFields().Busca(field);
    return r ? r->mostrar : 1;
}

void Campos_ReTranslate() {
    for (TCampoRegistrado& r : RegisteredFields()) {
        if (!r.nombre_sin_traducir.strlen()) continue;
        // Starts again from the untranslated text, as nombre holds the words of the previous
        // language and has nothing left to replace.
        r.nombre = r.nombre_sin_traducir;
        TIdiomaDef::Sustituye_Id_Idioma(r.nombre);
    }
}
