// The data fields of a waypoint.
#include <numbers>

#include "base/TRegistroUsuario.h"
#include "drawing/TFontIG.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/TCoordsManager.h"
#include "elements/attachments/TContenedorManager.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TCamposXML.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBaliza.h"
#include "waypoints/TGeocache_Visits.h"
#include "waypoints/WaypointTexts.h"
#include "waypoints/WaypointTools.h"

namespace {

// These go into the tipo of a value. Number takes 0 to mean that tipo stays as it is.
enum ValueKind { KindNumber = 1, KindSymbol = 4, KindColour = 16 };

constexpr double kKmhPerMetreASecond = 3.6, kDegreesPerRadian = 180 / std::numbers::pi;
// The zoom limit is stored a hundred times as large as it is shown: 250 is shown as 2.5.
constexpr double kZoomPerMetre = 100;
// The positions offered run from TextDefault to TextRight, without TextCentred. The fastest speed
// is the largest number that the four bits of Velocidad hold, 15 steps of 10 or 150 km/h.
constexpr int kTextPositions = 5, kBackgrounds = 4, kFastestSpeed = 15;
constexpr int kFirstSilentManoeuvre = 801, kLastSilentManoeuvre = 802;

constexpr std::pair<TEnumCampo, EWaypointParts> kShowFields[] = {
    {CAMPO_WaypointShowName, ShowName},     {CAMPO_WaypointShowDescription, ShowDescription},
    {CAMPO_WaypointShowSymbol, ShowSymbol}, {CAMPO_WaypointShowAltitude, ShowAltitude},
    {CAMPO_WaypointShowLink, ShowUrl},      {CAMPO_WaypointShowCircle, ShowCircle}};

// The fields of the groups for when CamposXML has none of its own; see AnyadeSubCampos. Their
// order here is the order in which they are added.
const std::map<TEnumCampo, std::vector<TEnumCampo>> kGroups = {
    {CAMPO_WaypointGroupGeneral, {CAMPO_WaypointName, CAMPO_WaypointDescription, CAMPO_WaypointLink}},
    {CAMPO_WaypointGroupPosition,
     {CAMPO_WaypointAltitude, CAMPO_WaypointDistance, CAMPO_WaypointBearingToIt, CAMPO_ProximityRadius,
      CAMPO_WaypointBearing}},
    {CAMPO_WaypointGroupStyle,
     {CAMPO_WaypointFont, CAMPO_WaypointIcon, CAMPO_WaypointTextColour, CAMPO_WaypointBackgroundColour,
      CAMPO_WaypointTextPosition, CAMPO_WaypointSymbolBackground}},
    {CAMPO_WaypointGroupShow,
     {CAMPO_WaypointShowName, CAMPO_WaypointShowDescription, CAMPO_WaypointShowAltitude,
      CAMPO_WaypointShowSymbol, CAMPO_WaypointShowCircle, CAMPO_WaypointShowLink, CAMPO_WaypointZoomLevel}},
    {CAMPO_WaypointGroupDebug, {CAMPO_WaypointSpeed, CAMPO_WaypointCameraFacing}}};

// Both ends belong to a range, and what lies between them follows from the order of TEnumCampo. A
// field inserted there inside a range becomes editable without a change here.
constexpr std::pair<TEnumCampo, TEnumCampo> kEditableRanges[] = {
    {CAMPO_Description, CAMPO_Description},
    {CAMPO_NavSymbol, CAMPO_NavSymbol},
    {CAMPO_NavIcon, CAMPO_NavNextSymbol},
    {CAMPO_WaypointName, CAMPO_WaypointIcon},
    {CAMPO_WaypointCoordinates, CAMPO_WaypointTextPosition},
    {CAMPO_WaypointFont, CAMPO_WaypointShowCircle},
    {CAMPO_WaypointBearing, CAMPO_WaypointTime},
    {CAMPO_ProximityRadius, CAMPO_ProximityRadius},
    {CAMPO_CoordLatitude, CAMPO_CoordLongitude},
    {CAMPO_CoordAltitude, CAMPO_CoordAltitude},
    {CAMPO_FileName, CAMPO_FileName},
    {CAMPO_ElementFile, CAMPO_ElementFile},
    {CAMPO_ElementLink, CAMPO_ElementLink},
    {CAMPO_AttachmentSlot0, CAMPO_AttachmentSlot10}};

// Null tells the caller that the field isn't one of these switches. StyleValue and SetStyle both
// ask here first, so one row in the table serves reading and changing.
const EWaypointParts* PartShownBy(TEnumCampo field) {
    const auto* row = std::ranges::find(kShowFields, field, &std::pair<TEnumCampo, EWaypointParts>::first);
    return row == std::end(kShowFields) ? nullptr : &row->second;
}

bool IsVisitField(TEnumCampo field) {
    return field >= CAMPO_WaypointVisit && field <= CAMPO_WaypointVisitComment;
}
const char* Transparent() { return PtrIdiomaDef->DudazUZI[54]; }  // "Transparent"
// The texts follow one another from WT_Default in the order of EPosicionTextoBaliza. Higher
// numbers are held at TextRight, so that Next isn't asked for a text beyond it.
const char* PositionText(unsigned i) { return WT_Default.Next(int(std::min<unsigned>(i, TextRight))); }
// BackgroundDefault has the last number but shares the text of the default position; the others
// follow one another from WT_NoBackground.
const char* BackgroundText(unsigned i) {
    return i == BackgroundDefault ? WT_Default : WT_NoBackground.Next(int(i));
}
const char* ExtensionsOf(TBaliza& w) { return w.Contenedor ? w.Contenedor->GetExtensionsGPX() : nullptr; }

// A value marked as metres is taken as it stands. Others are in the user's unit and are converted
// by the magnitude of the field.
double Metres(TEnumCampo field, const TValCampo& value) {
    return value.unidad == UNI_Metre ? value.valor
                                     : Unidades.Convierte_a_Metrico(value.valor, Magnitud_Campo(field));
}

// ---- Reading

enum class Answer { None, AsItIs, ToBeFormatted, Unknown };

// Leaves the text to Retorna_Val_Campo_Global2, which has Prepara_String_Campo write it from the
// number.
Answer Number(TValCampo& value, double number, int kind = 0) {
    value.valor = number;
    if (kind) value.tipo = kind;
    return Answer::ToBeFormatted;
}

// Returns AsItIs although it sets a number too, so that the text given here isn't replaced by a
// formatted number.
Answer Text(TValCampo& value, const char* text, double number = 0, int kind = 0) {
    value.texto = text;
    Number(value, number, kind);
    return Answer::AsItIs;
}

Answer SymbolValue(TBaliza& w, TValCampo& value) {
    // Must come before Icono is read, which may be null until then and even afterwards. Without a
    // picture the text is the name of the symbol.
    w.Verifica_Carga_DIB();
    value.dib = w.Icono;
    return Text(value, w.Icono ? w.Icono->nom_fitx.c_str() : w.GetSubString(TBaliza::Symbol), 0, KindSymbol);
}

Answer LargeSymbolValue(TBaliza& w, TEnumCampo field, TValCampo& value) {
    // An attached large picture goes before the waypoint's own symbol. CAMPO_NavNextSymbol does
    // without that second choice: with nothing attached its text and picture stay empty, which is
    // also how SetStyle leaves it after an empty text.
    if (const TFitxCont* own =
            w.Contenedor ? w.Contenedor->F_Busca_Tipo(TipoCont_Logo_Grande, false) : nullptr) {
        value.texto = own->nombre;
        value.objeto = value.dib = CacheBMP->Carga_DIB_searching(own->nombre, true);
    } else if (field != CAMPO_NavNextSymbol && w.Verifica_Carga_DIB()) {
        value.texto = w.Icono->nom_fitx;
        value.objeto = value.dib = w.Icono;
    }
    // For these manoeuvres the picture stays and just the number tells them apart.
    if (w.Codigo >= kFirstSilentManoeuvre && w.Codigo <= kLastSilentManoeuvre) value.valor = -1;
    return Answer::AsItIs;
}

Answer StyleValue(TBaliza& w, TEnumCampo field, TValCampo& value) {
    if (const EWaypointParts* part = PartShownBy(field))
        return Number(value, w.Modo.Shows(*part), KindColour);
    switch (field) {
        case CAMPO_WaypointIcon:
        case CAMPO_NavIcon:
            return SymbolValue(w, value);
        case CAMPO_NavSymbol:
        case CAMPO_NavRadarIcon:
        case CAMPO_NavNextSymbol:
            return LargeSymbolValue(w, field, value);
        case CAMPO_WaypointZoomLevel:
            if (w.NivZoom.AsFloat() <= 0) return Text(value, PtrIdiomaDef->DudazUZI[143]);  // "No limit"
            return Number(value, w.NivZoom.AsFloat() / kZoomPerMetre);
        case CAMPO_WaypointTextColour:
            return Number(value, w.TextColour().color, KindColour);
        case CAMPO_WaypointBackgroundColour:
            // The -1 makes the value fit for SetStyle, which takes a negative number as
            // transparent even if the text differs.
            return w.Modo.FondoTransp ? Text(value, Transparent(), -1, KindColour)
                                      : Number(value, w.BackgroundColour().color, KindColour);
        case CAMPO_WaypointSymbolBackground:
            return Text(value, BackgroundText(w.Modo.FondoSimbolo), w.Modo.FondoSimbolo);
        case CAMPO_WaypointTextPosition:
            return Text(value, PositionText(w.Modo.PosTexto), w.Modo.PosTexto);
        case CAMPO_WaypointFont:
            // The font still belongs to the waypoint; whoever changes it gives SetStyle another
            // one to copy. The number carries the text colour, because SetStyle sets font and
            // colour from the same value.
            value.objeto = w.Fuente.get();
            return Text(value, w.Fuente ? w.Fuente->GetName() : DString(PositionText(TextDefault)),
                        w.TextColour().color, KindSymbol);
        default:
            return Answer::Unknown;
    }
}

Answer RelativeValue(TBaliza& w, TEnumCampo field, TValCampo& value) {
    TPuntoCoord user;
    // None ends the search with false. Unknown would send the field on to the other readers, which
    // can't answer it either.
    if (!w.GetCoordProximityCenter(user)) return Answer::None;
    if (field == CAMPO_WaypointDistance) {
        const double distance = Distancia(user, w.Coord);
        // A negative distance is no distance, so a question mark is shown instead of a number.
        return distance < 0 ? Text(value, "?") : Number(value, distance);
    }
    const double bearing = Demora_Coords(user, w.Coord, false);
    // Starts at 0, so that the difference is still taken from a defined heading if
    // GetCurrentBearing sets none.
    float heading = 0;
    w.GetCurrentBearing(heading);
    return Number(value,
                  field == CAMPO_WaypointBearingToIt ? bearing : Diferencia_Rumbos(bearing, double(heading)));
}

Answer PlaceValue(TBaliza& w, TEnumCampo field, TValCampo& value) {
    switch (field) {
        case CAMPO_WaypointCoordinates:
            w.Coord.Coord_a_String(value.texto);
            value.objeto = &w.Coord;
            return Answer::AsItIs;
        case CAMPO_WaypointLongitude:
            w.Coord.Coord_a_String_X(value.texto);
            return Answer::AsItIs;
        case CAMPO_WaypointLatitude:
            w.Coord.Coord_a_String_Y(value.texto);
            return Answer::AsItIs;
        case CAMPO_WaypointAltitude:
            // A missing altitude counts as answered: the value stays cleared, and no number such
            // as 0 is shown in its place.
            return w.HasAltitude() ? Number(value, w.Coord.alt) : Answer::AsItIs;
        case CAMPO_ProximityRadius:
            return Number(value, w.Radio.AsFloat(), KindNumber);
        case CAMPO_WaypointBearing:
            // The -1 stands for no bearing. SetPlace turns it back into kNoHeading, so a value
            // that was read can be set again unchanged.
            return w.GetRumbo() < 0 ? Text(value, "", -1) : Number(value, w.GetRumbo());
        case CAMPO_WaypointSpeed:
            // The steps of 10 km/h become metres a second: 9 is 90 km/h, and 90 / 3.6 gives 25.
            // With 0 there is no limit and the value stays empty.
            return w.Modo.Velocidad
                       ? Number(value, w.Modo.Velocidad * w.Modo.kKmhPerSpeed / kKmhPerMetreASecond)
                       : Answer::AsItIs;
        case CAMPO_WaypointCameraFacing:
            value.texto << int(w.Modo.RadarFrente);
            return Number(value, w.Modo.RadarFrente);
        case CAMPO_WaypointDistance:
        case CAMPO_WaypointBearingToIt:
        case CAMPO_WaypointRelativeBearing:
            return RelativeValue(w, field, value);
        default:
            return Answer::Unknown;
    }
}

Answer TimeValue(TBaliza& w, TEnumCampo field, TValCampo& value) {
    if (field != CAMPO_WaypointDateAndTime && field != CAMPO_WaypointDate && field != CAMPO_WaypointTime)
        return Answer::Unknown;
    // Below 1 the waypoint has no time, and its text stays empty instead of showing a date at the
    // start of the count.
    if (w.Temps < 1) return Answer::AsItIs;
    const TTempsLocal local(w.Temps);
    value.valor = local.Segs1970();
    if (field == CAMPO_WaypointDateAndTime) local.A_str_aaaa_mm_dd_hora(value.texto);
    if (field == CAMPO_WaypointDate) local.A_str_dd_mm_aaaa(value.texto);
    if (field == CAMPO_WaypointTime) local.A_str_Hora(value.texto, true, true, true, false);
    return Answer::AsItIs;
}

Answer TextValue(TBaliza& w, TEnumCampo field, TValCampo& value) {
    // The log finds the visit by the waypoint's name, which must therefore be the code of the
    // geocache.
    if (IsVisitField(field)) return geocache_visits.Retorna_Val_Campo(w.nombre, field, value), Answer::AsItIs;
    switch (field) {
        case CAMPO_Description:
        case CAMPO_WaypointName:
        case CAMPO_Name:
        case CAMPO_FileName:
            w.Nom__Elemento(value.texto);
            return Answer::AsItIs;
        case CAMPO_WaypointDescription:
            return Text(value, w.GetSubString(TBaliza::Description));
        case CAMPO_WaypointSymbolName:
            return Text(value, w.GetSubString(TBaliza::Symbol));
        case CAMPO_WaypointLink:
        case CAMPO_ElementLink:
            return Text(value, w.GetURL());
        case CAMPO_ElementFile:
            return Text(value, w.padre ? w.padre->nombre.nom_fitx_ext() : DString());
        case CAMPO_ElementMemoryInUse:
            return Text(value, DString() << w.MemoriaUsada(), double(w.MemoriaUsada()));
        case CAMPO_WaypointAttachmentToPlay:
            // A large picture by itself is nothing to play, so the value stays empty. With other
            // files attached the answer is that of CAMPO_WaypointAttachedFiles.
            if (!w.Contenedor || !w.Contenedor->Hay_Tipo_Diferente_Para_Play(TipoCont_Logo_Grande))
                return Answer::AsItIs;
            [[fallthrough]];
        case CAMPO_WaypointAttachedFiles:
            // This is the waypoint's own container and not a copy. SetText knows it again by its
            // address and then copies nothing.
            value.objeto = w.Contenedor.get();
            return Text(value, w.Contenedor ? w.Contenedor->Descripcion() : DString());
        default:
            return Answer::Unknown;
    }
}

// ---- Changing; false: not such a field

bool SetStyle(TBaliza& w, TEnumCampo field, TValCampo& value) {
    if (const EWaypointParts* part = PartShownBy(field))
        return w.Modo.Show(*part, value.AsInteger() & 1), true;
    // Made for whatever field comes, but used just by the cases of the colours and the font.
    const TColorIG colour(uint32_t(value.AsInteger()));
    switch (field) {
        case CAMPO_WaypointIcon:
        case CAMPO_WaypointSymbolName:
        case CAMPO_NavIcon: {
            // The texts for no symbol clear the name. Otherwise a path is cut down to the file's
            // name without its extension, which is how the symbol is stored.
            const bool none = value.texto == WT_NoIcon.c_str() || value.texto == WT_None.c_str();
            w.SetSubString(TBaliza::Symbol, none ? DString() : TStringNomFitx(value.texto).nom_fitx_sinext());
            return true;
        }
        case CAMPO_NavNextSymbol:
            // The old picture goes first, so that the new one replaces it instead of joining it.
            // An empty text just removes.
            w.CreateContenedor()->Elimina_Tipo(TipoCont_Logo_Grande);
            if (value.texto.strlen()) w.Contenedor->Anyade_Archivo(value.texto, "", TipoCont_Logo_Grande);
            return true;
        case CAMPO_WaypointZoomLevel:
            w.NivZoom.Set(float(value.texto.atof(true) * kZoomPerMetre));
            return true;
        case CAMPO_WaypointFont:
            // The waypoint gets a copy of its own, so the caller keeps the font it passed. Null
            // takes the waypoint's font away. The case then runs on into the text colour, which
            // comes in the number of the same value.
            w.Fuente = value.objeto ? std::make_unique<TFontIG>(*static_cast<const TFontIG*>(value.objeto))
                                    : nullptr;
            [[fallthrough]];
        case CAMPO_WaypointTextColour:
            w.SetTextColour(colour);
            return true;
        case CAMPO_WaypointBackgroundColour:
            // Either sign will do: the text as picked from a list, or the negative number that
            // StyleValue gives. The stored colour isn't touched then and is there again if the
            // label gets its background back.
            w.Modo.FondoTransp = value.texto == Transparent() || value.valor < 0;
            if (!w.Modo.FondoTransp) w.SetBackgroundColour(colour);
            return true;
        case CAMPO_WaypointSymbolBackground:
            w.Modo.FondoSimbolo = value.AsInteger();
            return true;
        case CAMPO_WaypointTextPosition:
            // Chosen by the text and not by the number. A text that matches none leaves the
            // position as it was, yet the field counts as handled.
            for (unsigned i = 0; i < kTextPositions; i++)
                if (value.texto == PositionText(i)) w.Modo.PosTexto = i;
            return true;
        default:
            return false;
    }
}

bool SetPlace(TBaliza& w, TEnumCampo field, TValCampo& value) {
    constexpr double kLowest = -500, kHighest = 12'000, kLargestRadius = 1e6;
    switch (field) {
        case CAMPO_WaypointCoordinates:
            if (value.objeto) w.Coord = *static_cast<const TPuntoCoord*>(value.objeto);
            return true;
        case CAMPO_WaypointAltitude:
            // An emptied field takes the altitude away, which differs from setting 0. Others are
            // held between -500 and 12,000 metres, after the conversion, so the limits are the
            // same in the user's other units.
            w.Coord.alt = value.IsEmptied() ? TBaliza::kNoAltitude
                                            : float(std::clamp(Metres(field, value), kLowest, kHighest));
            return true;
        case CAMPO_WaypointAltitudeAboveSeaLevel:
            w.Coord.alt = float(Unidades.Convierte_a_Metrico(value.texto.atof(true), MAG_Altitude));
            return true;
        case CAMPO_ProximityRadius:
            w.Radio.Set(float(std::clamp(Metres(field, value), 0.0, kLargestRadius)));
            return true;
        case CAMPO_WaypointBearing:
            // The value is in radians and is stored in steps of two degrees: 3.0 is 171.9 degrees,
            // rounded to 172 and stored as 86. The remainder turns a rounded 360 into 0. The
            // largest result is 179, so a bearing can't be mistaken for kNoHeading, 255.
            w.Modo.Rumbo = value.valor < -0.5
                               ? w.Modo.kNoHeading
                               : std::lround(Normaliza_AnguloRad(value.valor) * kDegreesPerRadian) % 360 /
                                     w.Modo.kDegreesPerHeading;
            return true;
        case CAMPO_WaypointSpeed:
            // The reverse of PlaceValue: 25 metres a second are 90 km/h, stored as 9. The limits
            // keep the result within the four bits; 200 km/h would otherwise need 20 and is stored
            // as 15.
            w.Modo.Velocidad = std::clamp<long>(
                std::lround(value.valor * kKmhPerMetreASecond / w.Modo.kKmhPerSpeed), 0, kFastestSpeed);
            // The picture held is dropped, so that none from before the change is kept.
            w.Icono = nullptr;
            return true;
        case CAMPO_WaypointCameraFacing:
            w.Modo.RadarFrente = value.AsInteger() & 1;
            return true;
        default:
            return false;
    }
}

bool SetTime(TBaliza& w, TEnumCampo field, TValCampo& value) {
    if (field != CAMPO_WaypointDate && field != CAMPO_WaypointTime) return false;
    // Temps is in UTC, but the user edits local time. The half that isn't edited must be kept in
    // local time, as the dates may differ: two hours ahead of UTC, 23:30 on the 1st is 01:30 on
    // the 2nd. So the way goes to local time, through the change and back.
    TTemps local = TTempsLocal(w.Temps), utc;
    field == CAMPO_WaypointDate ? local.Set_Fecha(TTemps(value.valor)) : local.Set_Hora(TTemps(value.valor));
    Pasa_a_UTC(local, utc);
    w.Temps = utc;
    return true;
}

bool SetText(TBaliza& w, TEnumCampo field, TValCampo& value) {
    switch (field) {
        case CAMPO_Description:
        case CAMPO_WaypointName:
        case CAMPO_FileName:
            w.nombre = value.texto;
            return true;
        case CAMPO_WaypointDescription:
            w.SetSubString(TBaliza::Description, value.texto);
            return true;
        case CAMPO_WaypointLink:
        case CAMPO_ElementLink:
            w.SetURL(value.texto);
            return true;
        case CAMPO_WaypointAttachedFiles:
            // Copies the files into the waypoint's container, which is made if need be. Given its
            // own container back, or null, it leaves the files alone.
            if (value.objeto && value.objeto != w.Contenedor.get())
                *w.CreateContenedor() = *static_cast<TContenedor*>(value.objeto);
            return true;
        default:
            return false;
    }
}

// The altitude of a track's mark is that of the point, unless it lies beside the line.
void PassAltitudeOn(TRkBaliza& mark) {
    TElementoGPS* track = mark.GetPadreTipo(OBJ_Track);
    // Codigo is the index of the mark's point in the track; a negative one means that the mark has
    // none.
    if (mark.Codigo < 0 || !track) return;
    TPuntVol& point = static_cast<TVolGPS*>(track)->puntos[mark.Codigo];
    if (!(mark.Coord == point.Coord)) return;
    TValCampo metres(mark.Coord.alt, DString() << mark.Coord.alt, nullptr);
    DString ignored;
    // Goes through the point's own method, with the altitude in metres as number and text. The
    // error text is dropped, so the mark keeps its new altitude even if the point refuses it.
    point.Modifica_Campo_Global2(CAMPO_Altitude, metres, ignored);
}

}  // namespace

// Asks the four readers in turn until one knows the field. Fields of legs then go to the parent
// with this waypoint's index, and what is left goes to the attachments. The value is cleared
// first, since readers leave what they don't have untouched.
bool TBaliza::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    ClearValue(value);
    for (const auto ask : {TextValue, PlaceValue, StyleValue, TimeValue}) {
        const Answer answer = ask(*this, field, value);
        if (answer == Answer::ToBeFormatted) Prepara_String_Campo(field, value, p);
        // Replaces the text that PlaceValue wrote in the user's own format.
        if (field == CAMPO_WaypointCoordinates && p.internacional)  // not on the datum shown
            Coord.Coord_a_String(value.texto, false, Config->Coordenadas.Datum);
        // None is an answer too, but gives false: the field is known and has no value now.
        if (answer != Answer::Unknown) return answer != Answer::None;
    }
    if (field >= CAMPO_LegDistanceFromPreviousWaypoint && field <= CAMPO_LegGlideRatio &&
        field != CAMPO_LegWaypoints) {
        const int i = padre ? padre->Indice_Subobjeto(this) : -1;
        return i >= 0 && padre->Retorna_Val_Campo_Punto(field, i, value, p);
    }
    return Contenedor && Contenedor->Retorna_Val_Campo_Global_ext(field, value, p, nullptr);
}

// The mark's own answers come first. What a waypoint can't answer is asked of the track for the
// point at which the mark stands.
bool TRkBaliza::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    if (TBaliza::Retorna_Val_Campo_Global2(field, value, p)) return true;
    TElementoGPS* track = GetPadreTipo(OBJ_Track);
    return Codigo >= 0 && track && track->Retorna_Val_Campo_Punto(field, Codigo, value, p);
}

bool TBaliza::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) {
    // Visits are kept in their own log, so the waypoint isn't marked as modified.
    if (IsVisitField(field)) return geocache_visits.Modifica_Campo(nombre, field, value, error);
    if (field == CAMPO_ElementFile) {
        // The new parent comes as a pointer or as its address in the number. It is looked up among
        // the elements of the main window before the waypoint moves to it.
        auto* file = value.objeto ? static_cast<TElementoGPS*>(value.objeto)
                                  : reinterpret_cast<TElementoGPS*>(uintptr_t(value.valor));
        return file && GetMain()->Busca_Elemento_GPS(*file) && ChangeParent(*file);
    }
    const bool isName = field == CAMPO_Description || field == CAMPO_WaypointName || field == CAMPO_FileName;
    if (isName && IsNamedByListing()) {
        // "The name of a geocache comes from its listing and can't be changed."
        error = PtrIdiomaDef->Balizas[22611];
        return false;
    }
    // Stops at the first setter that takes the field. True means that the field was known, even if
    // its value was ignored, as with an unknown text position.
    const bool known = std::ranges::any_of(std::array{SetText, SetPlace, SetStyle, SetTime},
                                           [&](auto set) { return set(*this, field, value); });
    if (known) TeModifique();
    // Must follow the setters, because PassAltitudeOn reads the new altitude from the mark's
    // Coord.
    if (auto* mark = dynamic_cast<TRkBaliza*>(this); mark && known && field == CAMPO_WaypointAltitude)
        PassAltitudeOn(*mark);
    return known;
}

bool TBaliza::Campo_Global_Editable(TEnumCampo field) const {
    const TEnumTipoMagnitudes magnitude = ::Magnitud_Campo(field);
    // True even for a read-only waypoint: a group just holds other fields, and the other two open
    // managers, which Retorna_Val_Campo_Elemento tells whether changes are allowed.
    if (magnitude == MAG_GroupField || field == CAMPO_WaypointCoordinates ||
        field == CAMPO_WaypointAttachedFiles)
        return true;
    if (padre && padre->EsSoloLectura()) return false;  // its file wouldn't keep the change
    // Stands before the look at solo_lectura, as the log takes the visit and the waypoint itself
    // stays as it is.
    if (field == CAMPO_WaypointVisit || field == CAMPO_WaypointVisitComment) return true;
    const auto holds = [field](const auto& range) { return field >= range.first && field <= range.second; };
    return !bits.solo_lectura &&
           (std::ranges::any_of(kEditableRanges, holds) || magnitude == MAG_CommandField);
}

TElementoGPS* TBaliza::Retorna_Val_Campo_Elemento(TEnumCampo field) {
    if (TElementoGPS* e = TElementoGPS::Retorna_Val_Campo_Elemento(field)) return e;
    // The base class is asked first. The managers get the waypoint they work on and, as a flag,
    // whether it may be changed.
    if (field == CAMPO_WaypointAttachedFiles)
        return TContenedorManager::GetGlobalContenedorManager(this, !EsSoloLectura());
    if (field == CAMPO_WaypointCoordinates)
        return TCoordsManager::GetGlobalCoordsManager(Coord, this, !EsSoloLectura(), HasAltitude());
    return nullptr;
}

void TBaliza::Obten_Campos_Props(TCampos& fields) {
    const auto add = [&](std::initializer_list<TEnumCampo> some) {
        for (TEnumCampo field : some) fields.Anyade(field);
    };
    // Waypoints of a track get a short fixed list, without asking CamposXML.
    if (padre && (padre->Tipo() == OBJ_Track || padre->Tipo() == OBJ_TrackPoint)) {
        add({CAMPO_WaypointName, CAMPO_WaypointDescription});
        if (*GetURL()) add({CAMPO_WaypointLink});
        const auto* const mark = dynamic_cast<const TRkBaliza*>(this);
        if (!mark || !mark->EsInioFin()) add({CAMPO_WaypointCoordinates});  // those stand where the line ends
        add({CAMPO_NavIcon, CAMPO_WaypointAltitude, CAMPO_NavNextSymbol, CAMPO_WaypointAttachedFiles});
    } else if (CamposXML.Obten_Campos_Props(fields, OBJ_Waypoint, -1, ExtensionsOf(*this))) {
        // The list from CamposXML is for waypoints in general, so the logs are taken out again
        // where there is no geocache.
        if (!IsGeoCache()) fields.Elimina(BuscaCampoRegistrado("WPT:logs"));
    } else {
        add({CAMPO_WaypointGroupGeneral, CAMPO_WaypointCoordinates, CAMPO_WaypointGroupPosition,
             CAMPO_WaypointGroupStyle, CAMPO_WaypointGroupShow, CAMPO_WaypointAttachedFiles});
        if (Registro.EsModoProto()) add({CAMPO_WaypointGroupDebug});
    }
    // Comes last, so that it finds the groups added by whichever branch was taken.
    InflaSubCampos(fields);
}

// The XML goes before the built-in table, so it can redefine a group. False means that neither
// knows the group.
bool TBaliza::AnyadeSubCampos(TCampos& fields, TEnumCampo group) {
    if (CamposXML.Obten_SubCampos_Props(group, fields, OBJ_Waypoint, -1, ExtensionsOf(*this))) return true;
    const auto found = kGroups.find(group);
    if (found == kGroups.end()) return false;
    for (TEnumCampo field : found->second) fields.Anyade(field);
    return true;
}

void TBaliza::Obten_Campos_Listas(TCampos& fields) {
    fields.Anyade(CAMPO_WaypointName);
    // In a route the two distances take the place of the description.
    if (esDeRuta()) fields.Anyade(CAMPO_LegDistanceFromPreviousWaypoint);
    fields.Anyade(esDeRuta() ? CAMPO_LegDistanceFromStart : CAMPO_WaypointDescription);
}

bool TBaliza::Hay_Lista_Campo(TEnumCampo field) {
    return ::Magnitud_Campo(field) == MAG_Color || TElementoGPS::Hay_Lista_Campo(field);
}

// Each choice carries the number that is stored and the text shown. SetStyle takes a background by
// its number but a position by its text, so the texts must come from the same functions as there.
bool TBaliza::Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) {
    if (field == CAMPO_WaypointSymbolBackground)
        for (unsigned i = 0; i < kBackgrounds; i++)
            choices.Anyade(new TValCampo(i, BackgroundText(i), nullptr));
    else if (field == CAMPO_WaypointTextPosition)
        for (unsigned i = 0; i < kTextPositions; i++)
            choices.Anyade(new TValCampo(i, PositionText(i), nullptr));
    else if (field == CAMPO_WaypointVisit)
        TGeocache_Visits::GetListaStatus(choices);
    else
        return TElementoGPS::Get_Lista_Campo(dc, field, choices);
    return true;
}
