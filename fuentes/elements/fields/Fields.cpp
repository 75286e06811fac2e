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
    TEnumCampo campo;
    LanguageText texto;
};

const char* FindText(std::span<const FieldText> table, TEnumCampo campo) {
    for (const auto& [c, texto] : table)
        if (c == campo) return texto;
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

constexpr FieldText kAbbreviations[] = {
    {CAMPO_LegDistanceFromPreviousWaypoint, kTexts(375)},  // "From the previous"
    {CAMPO_DistanceFromPreviousPoint, kTexts(375)},        // "From the previous"
    {CAMPO_Temperature, kTexts(18)},                       // "Temp."
    {CAMPO_NavHighestSpeedAllowed, kTexts(371)},           // "Limit"
    {CAMPO_TrackPilot, kTexts(92)},                        // "Pilot"
    {CAMPO_TrackStartingPlace, kTexts(93)},                // "Place"
    {CAMPO_TrackFile, kTexts(91)},                         // "File"
    {CAMPO_TrackIcon, TIdiomaDefGPS::Vuelos(24)}};         // "Icon"

bool IsAttachmentsNumber(TEnumCampo campo) {
    return campo >= CAMPO_AttachmentSlot0 && campo <= CAMPO_AttachmentSlot10;
}

// Before its "&" and "|" are looked at.
void WholeName(TEnumCampo campo, DString& texto) {
    texto = "";
    if ((campo == CAMPO_VerticalSpeed || campo == CAMPO_LiveVerticalSpeed) && Registro.EsVarnoGPS_Ulsen()) {
        texto = PtrIdiomaDef->DudazUZI[23];  // "Vario"
    } else if (campo == CAMPO_TrackEnd && Config->Tracks.Use_Flight_for_Track) {
        texto = PtrIdiomaDef->Vuelos[158];  // "End"
    } else if (campo >= CAMPO_NavDistanceToPoi1 && campo <= CAMPO_NavDistanceToPoi5) {
        const auto& tipos = Config->TiempoReal.DistToNext_Poi_Types;
        if (const int i = campo - CAMPO_NavDistanceToPoi1; i < tipos.Numero())
            texto << "DistTo: " << tipos[i];
    } else if (IsAttachmentsNumber(campo)) {
        texto << PtrIdiomaDef->DudazUZI[91] << " " << campo - CAMPO_AttachmentSlot0 + 1;  // "File"
    } else if (const FixedField* fijo = FindFixedField(campo)) {
        const FieldName& n = fijo->nombre;
        texto = n.section ? TIdiomaSeccion(n.section)[n.texto] : n.literal;
        if (campo == CAMPO_DateUtc || campo == CAMPO_TimeUtc) texto << " (UTC)";
        if (n.section || n.literal) return;
    } else if (const TCampoRegistrado* r = RegisteredFields().Busca(campo)) {
        texto = r->nombre;
        if (!texto.strlen() && r->magnitud == MAG_CommandField && r->comando > 0)
            NomComanda(r->comando, texto);
    }
    if (!texto.strlen()) texto << "Error (" << int(campo) << ")";
}

TCamposRegistrados* registro = nullptr;

}  // namespace

// ---- Names

void Nombre_Campo(TEnumCampo campo, DString& texto, int form) {
    WholeName(campo, texto);
    if (IsAttachmentsNumber(campo)) return;
    texto.Elimina_Umpersand();
    const int slashes = texto.Cuenta_Caracter('|');
    if (!slashes) return;
    // "full|third" or "full|short|third"
    const int part = slashes == 1 ? (form == 2 ? 1 : 0) : std::clamp(form, 0, 2);
    int inicio = 0;
    for (int i = 0; i < part; i++) inicio = texto.strchr(inicio, '|') + 1;
    const int fin = texto.strchr(inicio, '|');
    texto = fin < 0 ? texto.SubString(inicio) : texto.SubString(inicio, fin);
}

void Nombre_Campo_Ex(TEnumCampo campo, DString& texto, bool withNumber) {
    Nombre_Campo(campo, texto);
    if (!EsModoProto()) return;
    if (const char* clave = IDCampoRegistrado(campo)) texto << "  [" << clave << "]";
    if (withNumber) texto << " [" << int(campo) << "]";
}

void Abreviacion_Campo(TEnumCampo campo, DString& texto) {
    constexpr std::pair<TEnumCampo, const char*> kLiterals[] = {{CAMPO_MouseCoordinates, " "},
                                                                {CAMPO_LegWptNumber, "#"},
                                                                {CAMPO_AlarmMaximumValue, "Max"},
                                                                {CAMPO_AlarmMinimumValue, "Min"}};
    for (const auto& [c, literal] : kLiterals)
        if (c == campo) {
            texto = literal;
            return;
        }
    if (const char* t = FindText(kAbbreviations, campo))
        texto = t;
    else
        Nombre_Campo(campo, texto, 1);
}

void Hint_Campo(TEnumCampo campo, DString& texto) {
    if (const char* t = FindText(kHints, campo))
        texto = t;
    else
        Nombre_Campo_Ex(campo, texto, false);
}

// ---- Values and their place on the screen

TEnumTipoMagnitudes Magnitud_Campo(TEnumCampo campo) {
    if (campo < CAMPO_FirstRegistered) {
        const FixedField* fijo = FindFixedField(campo);
        return fijo ? fijo->magnitud : MAG_None;
    }
    const TCampoRegistrado* r = RegisteredFields().Busca(campo);
    return r ? TEnumTipoMagnitudes(r->magnitud) : MAG_None;
}

TEnumUnidades Unidad_Campo(TEnumCampo campo) {
    switch (int(campo)) {
        case CAMPO_TrackPace:
            return UnitOfPace();
        case CAMPO_NavDirectionOfNextPoint:
            return UNI_None;
        default:
            return UsersUnit(campo, Magnitud_Campo(campo));
    }
}

const char* Str_Unidad_Campo(TEnumCampo campo) { return Unidades.Nombre_Unidad(Unidad_Campo(campo)); }

int Decimales_Display_Campo(TEnumCampo campo) {
    const TEnumTipoMagnitudes m = Magnitud_Campo(campo);
    return m ? Unidades.Decimales_Display(m) : 1;
}

int IDicon_Campo(TEnumCampo campo) {
    const FixedField* fijo = FindFixedField(campo);
    return fijo ? fijo->icono : 0;
}

int Espesor_Campo(TEnumCampo campo) {
    const FixedField* fijo = FindFixedField(campo);
    return fijo ? fijo->columnWidth : 50;
}

TEnumTipoMagnitudes AlturaProps_Campo(TEnumCampo campo, int& valor, int& etiqueta) {
    const TEnumTipoMagnitudes m = Magnitud_Campo(campo);
    const auto es = [campo](auto... c) { return ((campo == c) || ...); };
    valor = 18;
    etiqueta = -1;
    if (es(CAMPO_TrackNotes, CAMPO_WaypointDescription, CAMPO_MapDescription)) {
        valor = 80;
    } else if (m == MAG_ColourScale) {
        valor = etiqueta = 180;
    } else if (m == MAG_FillStyle) {
        valor = 40;
    } else if (es(CAMPO_MapMatrix, CAMPO_ProgramMatrix, CAMPO_PhotoPicture)) {
        valor = 130;
    } else if (es(CAMPO_LayerTransparency, CAMPO_LayerFillStyle)) {
        valor = 30;
    } else if (m == MAG_Icon3D) {
        valor = 32;
    } else {
        if (m == MAG_AngleCoordinate || m == MAG_ProjectedCoordinate) valor = 32;
        if (es(CAMPO_PictureOfAuthor))
            valor = 150;
        else if (es(CAMPO_NavPreview, CAMPO_NavElevationProfile2, CAMPO_MapDebugInfo, CAMPO_MapCopyright,
                    CAMPO_ProgramCopyright, CAMPO_ProgramPlugIns))
            valor = 200;
        else if (m == MAG_Icon)
            valor = es(CAMPO_MobileIcon) ? 40 : 32;
        else if (m == MAG_Picture)
            valor = 100;
    }
    return m;
}

int Tipo_Archivo_Campo(TEnumCampo campo) {
    constexpr int kAnyKind = 45, kSounds = 48, kMultimedia = 58;
    if (IsAttachmentsNumber(campo)) return kMultimedia;
    if (campo == CAMPO_AlarmSoundFile) return kSounds;
    const DString clave = IDCampoRegistrado(campo);
    const bool sound = clave.strstr("TiempoReal") > 0 && clave.strstr("Nombre_Fitx_Alarma2") > 0;
    return sound ? kSounds : kAnyKind;
}

bool Es_Campo_Ok(TEnumCampo) { return true; }

TEnumTipoMagnitudes MagnitudeOfFile(int m) {
    const bool has = (m >= 0 && m <= MAG_Path + 1) || (m >= MAG_Memory && m <= MAG_Text) || m == MAG_Speed2 ||
                     (m >= MAG_EncryptedText && m <= MAG_Void) || m == 107;
    return has ? TEnumTipoMagnitudes(m) : MAG_None;
}

// ---- Registered fields

TCampoRegistrado* TCamposRegistrados::Busca(TEnumCampo campo) {
    const int i = campo - CAMPO_FirstRegistered;
    return campo >= CAMPO_FirstRegistered && Existe(i) ? &(*this)[i] : nullptr;
}

TCampoRegistrado* TCamposRegistrados::Busca(const char* clave) {
    const auto place = keys_.find(clave ? clave : "");
    return place == keys_.end() ? nullptr : place->second;
}

TCampoRegistrado& TCamposRegistrados::Register(const char* clave) {
    if (TCampoRegistrado* r = Busca(clave)) return *r;
    auto nuevo = std::make_unique<TCampoRegistrado>();
    nuevo->clave = clave;
    nuevo->id = CAMPO_FirstRegistered + Numero();
    Anyade(nuevo.get());
    TCampoRegistrado& r = *nuevo.release();
    keys_.emplace(r.clave.c_str(), &r);
    return r;
}

TCamposRegistrados& RegisteredFields() {
    if (!registro) registro = new TCamposRegistrados;
    return *registro;
}

void Campos_DeleteGlobals() { delete std::exchange(registro, nullptr); }

TEnumCampo RegistraCampo(const char* clave, const char* nombre, TEnumTipoMagnitudes magnitud, int grupo,
                         int comando, int mostrar) {
    TCamposRegistrados& lista = RegisteredFields();
    const int before = lista.Numero();
    TCampoRegistrado& r = lista.Register(clave);
    r.magnitud = magnitud;
    if (lista.Numero() == before) return TEnumCampo(r.id);

    r.nombre = nombre;
    if (r.nombre.strncmp("{") == 0) {
        r.nombre_sin_traducir = r.nombre;
        TIdiomaDef::Sustituye_Id_Idioma(r.nombre);
    }
    r.grupo = grupo;
    r.comando = comando;
    r.mostrar = mostrar;
    if (r.clave.strncmp("TrkPnt:") == 0)
        r.grupo = OBJ_TrackPoint;
    else if (r.clave.strncmp("Wpt:") == 0)
        r.grupo = OBJ_Waypoint;
    else if (r.clave.strncmp("Trk:") == 0)
        r.grupo = OBJ_Track;
    return TEnumCampo(r.id);
}

TEnumCampo BuscaCampoRegistrado(const char* clave) {
    if (clave && Disdigit(*clave)) return TEnumCampo(DString(clave).atoi());
    const TCampoRegistrado* r = RegisteredFields().Busca(clave);
    return r ? TEnumCampo(r->id) : CAMPO_None;
}

const char* IDCampoRegistrado(TEnumCampo campo) {
    const TCampoRegistrado* r = RegisteredFields().Busca(campo);
    return r ? r->clave.c_str() : nullptr;
}

int GetCommandCampoReg(TEnumCampo campo) {
    const TCampoRegistrado* r = RegisteredFields().Busca(campo);
    return r ? r->comando : -1;
}

int GetShowCampoReg(TEnumCampo campo) {
    const TCampoRegistrado* r = RegisteredFields().Busca(campo);
    return r ? r->mostrar : 1;
}

void Campos_ReTranslate() {
    for (TCampoRegistrado& r : RegisteredFields()) {
        if (!r.nombre_sin_traducir.strlen()) continue;
        r.nombre = r.nombre_sin_traducir;
        TIdiomaDef::Sustituye_Id_Idioma(r.nombre);
    }
}
