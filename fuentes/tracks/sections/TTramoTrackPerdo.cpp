/*
 * Gives the user's sections and the legs of fixed size their name, icon, menu, fields and copy.
 * The look and the notes of a section live in the record of its first track point, which Datos()
 * reaches, so they outlast the section objects that the track makes anew. An edit writes to that
 * record and marks the track as modified. Where a section from point 0 has no record, the edit
 * goes to the track itself.
 */
#include "tracks/sections/TTramoTrackPerdo.h"

#include "base/DecimalMark.h"
#include "commands/Commands.h"
#include "elements/attachments/TContenedorManager.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCamposXML.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "tracks/TVolGPS.h"
#include "tracks/TrackWidth.h"
#include "tracks/fields/FieldTexts.h"

TTramoTrackPerdo::TTramoTrackPerdo(TVolGPS& owner, int from, int to, int n)
    : TTramoTrack(&owner, SECTION_User) {
    Init(from, to, n);
}

// Also runs on objects that served before, perhaps as a leg, so it resets what a leg sets: kind,
// remainder, the read-only bit and the name. A leg's maker must therefore set its own values after
// this call.
void TTramoTrackPerdo::Init(int from, int to, int n) {
    SetRange(from, to);
    kind = SECTION_User, number = n, remainder = 0;
    bits.solo_lectura = false;
    nombre = "";
}

// A leg carries its text in `nombre`. The user's section leaves that empty and gets its number,
// followed by the first line of its notes, cut at 50 letters.
void TTramoTrackPerdo::Nom__Elemento(DString& text) {
    constexpr int kLongestName = 50;
    text = WithDecimalMark(nombre);
    if (text.strlen()) return;
    text << PtrIdiomaDef->Vuelos[302] << " " << number;  // "Section"
    if (!Datos() || !Datos()->Nombre.strlen()) return;
    const DString& name = Datos()->Nombre;
    text << "  ";
    for (int at = 0, count = 0; name[at] && name[at] != '\r' && name[at] != '\n' && count < kLongestName;
         count++) {
        const DString letter = name.GetNextChar(at);
        text << letter;
        // A letter may take several bytes, so `at` moves by its length while `count` counts
        // letters. The minimum of 1 keeps the loop moving if an empty letter comes back.
        at += std::max(letter.strlen(), 1);
    }
}

TDibIG* TTramoTrackPerdo::GetIcon(int& index, TStringNomFitx& file) {
    index = kIconSection, file = "";
    return nullptr;
}

int TTramoTrackPerdo::PuedeCopiarCortarPegarBorrar() {
    constexpr int kCopyCutPaste = 7;
    return kCopyCutPaste;
}

int TTramoTrackPerdo::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    if (!(flags & CME_OnlyElement2) && flags & (CME_OnlyElement | kMenuOnlyProperties)) return false;
    if (flags & CME_OnlyElement2) return menu.Anyade_Comanda(CMD_Properties), true;
    for (const int command : {CMD_ZoomToElement, CMD_Properties, CMD_SaveSectionAs})
        menu.Anyade_Comanda(command);
    // The borders of automatic legs follow from the settings, so only the user's sections can be
    // deleted or joined.
    if (kind == SECTION_User)
        for (int command : {CMD_DeleteSection, CMD_JoinWithPreviousSection, CMD_JoinWithNextSection})
            menu.Anyade_Comanda(command);
    return false;
}

void TTramoTrackPerdo::Obten_Campos_Props(TCampos& fields) {
    // The list below is the fallback for when CamposXML supplies no fields for this type.
    if (CamposXML.Obten_Campos_Props(fields, Tipo(), 0, nullptr)) return;
    AddFields(fields,
              {CAMPO_TrackDuration, CAMPO_TrackDistance, CAMPO_TrackAverageSpeed, CAMPO_TrackTotalClimb,
               CAMPO_TrackTotalDescent, CAMPO_TrackAltitudeFromStartToEnd, CAMPO_TrackHeading,
               CAMPO_SectionHighestClimbRate, CAMPO_SectionHighestSinkRate, CAMPO_TrackVerticalSpeed});
    AddFields(fields,
              {CAMPO_TrackColour, CAMPO_TrackLineStyle, CAMPO_TrackLineWidth, CAMPO_TrackWidthOnGround},
              kind == SECTION_User);
    AddFields(fields,
              {CAMPO_TrackFirstPoint, CAMPO_TrackLastPoint, CAMPO_TrackNotes, CAMPO_WaypointAttachedFiles});
}

bool TTramoTrackPerdo::Campo_Global_Editable(TEnumCampo field) const {
    const bool own =
        IsOneOf(field, {CAMPO_TrackNotes, CAMPO_TrackAverageSpeed, CAMPO_TrackLineWidth, CAMPO_TrackColour,
                        CAMPO_TrackWidthOnGround, CAMPO_TrackLineStyle, CAMPO_WaypointAttachedFiles});
    return (own && !bits.solo_lectura) || TElementoGPS::Campo_Global_Editable(field);
}

bool TTramoTrackPerdo::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) {
    // The speed has no place in the record: the track applies it to the points from first to last.
    if (field == CAMPO_TrackAverageSpeed) {
        track->ModificaVelocidadTramo(first, last, float(value.valor));
        return true;
    }
    // Only notes create a missing record; the other fields use one that exists. Without a record,
    // a section from point 0 passes the edit to the track, and one that starts later refuses it.
    TDatosTramoTrack* own = field == CAMPO_TrackNotes ? MakeDatos() : Datos();
    if (!own) return first == 0 && track->ModifyButSections(field, value, error);
    switch (field) {
        case CAMPO_TrackNotes:
            own->Nombre = value.texto;
            track->con_descripciones |= own->Nombre.strlen() > 0;
            break;
        case CAMPO_TrackLineWidth:
            // Clamped before it is narrowed to 16 bits: 3.7 is stored as 3, and -5 as -1.
            own->AnchoPx = int16_t(std::clamp(TruncInt(value.valor), -1, kWidestTrack));
            break;
        case CAMPO_TrackColour:
            own->Color = uint32_t(TruncInt64(value.valor));
            break;
        case CAMPO_TrackWidthOnGround:
            own->AnchoM = float(value.valor);
            break;
        case CAMPO_TrackLineStyle:
            own->TipoLinea = int16_t(value.AsInteger());
            break;
        case CAMPO_WaypointAttachedFiles:
            break;  // edited in place, by the element of that field
        default:
            return false;
    }
    track->MarkModified();
    return true;
}

TElementoGPS* TTramoTrackPerdo::Retorna_Val_Campo_Elemento(TEnumCampo field) {
    if (field != CAMPO_WaypointAttachedFiles) return nullptr;
    return TContenedorManager::GetGlobalContenedorManager(this, !bits.solo_lectura);
}

// The caller owns the new track. The colour of the source is set first, because LeeHdrTramo0 may
// then replace it with the section's own.
TElementoGPS* TTramoTrackPerdo::CreaElementoToCopy(const char*) {
    auto copy = std::make_unique<TVolGPS>();
    copy->Asigna_Vuelo(*track, first, last, false);
    copy->color = track->color;
    copy->LeeHdrTramo0();
    copy->Recalculate();
    DString name;
    Nom__Elemento(name);
    TStringNomFitx suffix = DString(" ") << name;
    // The section's name becomes part of a file name, so a note such as "3/4" must turn into
    // "3-4".
    suffix.Sustituye('/', '-');
    suffix.Filtra_Path_Special_Chars();
    copy->nombre.StrcatNom(suffix);
    copy->bits.nuevo = true;
    return copy.release();
}
